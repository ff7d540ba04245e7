#include "xml/exer/decode/match.hpp"

#include <algorithm>
#include <optional>

#include "core/call/call.hpp"
#include "core/table/types.hpp"
#include "xml/text/type_names.hpp"

namespace vyr::exer::decode {
namespace {

// Looks into UNTAGGED types. One that contains itself is entered once: the second time it could add no name.
class Search
{
public:
    enum class For : std::uint8_t
    {
        firstElement,
        anyNamed // an element of any component that has a name of its own
    };

    Search(const Decoder& decoder, const xml::Name& name, For what = For::firstElement)
        : decoder_{decoder}, name_{name}, takesWildcards_{what == For::firstElement}
    {
    }

    struct Path
    {
        const Type* type;
        const Path* outer;
    };

    bool inContent(const Type& type, const Path* outer = nullptr) const
    {
        for (const Path* step = outer; step; step = step->outer)
            if (step->type == &type) return false;
        const Path path{&type, outer};
        switch (type.plan->family) {
            case Family::structure:
            case Family::choice: return inComponents(type, path);
            case Family::setOf:
            case Family::sequenceOf: return inItems(type, path);
            case Family::boolean:
            case Family::enumerated: return isIdentifier(type);
            case Family::openType:
            case Family::any: return takesWildcards_;
            case Family::containing: return isContainedPdu(type);
            default: return false;
        }
    }

    bool inUnnamed(const Type& type, const Path* path = nullptr) const
    {
        return type.info.is(VYR_EXER_ANY_ELEMENT) ? takesWildcards_ && isAllowed(type, name_) : inContent(type, path);
    }

    // Whether the element may follow one component of a value.
    bool behind(const Type& type, std::size_t component) const
    {
        return inComponents(type, Path{&type, nullptr}, isInOrder(type) ? component + 1 : 0, component);
    }

private:
    static bool isInOrder(const Type& type) { return type.plan->family == Family::structure && type.isInOrder(); }

    bool inComponents(const Type& type, const Path& path, std::size_t first = 0, std::size_t excluded = none) const
    {
        if (type.info.is(VYR_EXER_USE_UNION, VYR_EXER_USE_QNAME)) return false;
        const bool endsAtRequired = takesWildcards_ && isInOrder(type);
        for (std::size_t index = first; index < type.components().size(); ++index) {
            if (!type.takesElements(index) || index == excluded) continue;
            const Component& component = type.firstComponent[index];
            if (component.isNamed ? name_.is(component.type->namespaceName, component.name) : inUnnamed(*component.type, &path))
                return true;
            if (endsAtRequired && component.isRequired) break;
        }
        return false;
    }

    bool inItems(const Type& list, const Path& path) const
    {
        const Type& item = *list.element;
        const bool isBare = item.info.has(VYR_EXER_BARE_ITEM) && item.plan->family != Family::null;
        if (isBare || item.info.is(VYR_EXER_UNTAGGED, VYR_EXER_ANY_ELEMENT)) return inUnnamed(item, &path);
        return name_.is(item.namespaceName, itemNameOf(decoder_, list));
    }

    bool isIdentifier(const Type& type) const
    {
        if (const VyrExerNamedValues* const named = type.info.namedValues())
            return exer::valueNamed(named, name_.text).has_value();
        return name_.text == "true" || name_.text == "false";
    }

    bool isContainedPdu(const Type& type) const
    {
        VyrGlobal& world = decoder_.world;
        const ContainedParts parts = containedParts(*world.walkTable, type.entry());
        const VyrTypeEntry* const entry = findContentsPdu(world, *world.walkTable, parts.pdu);
        if (parts.rules != -1 || !parts.decoded || !entry) return false;
        const Type& contained = decoder_.types.ofPdu(parts.pdu, planOf(world).of(*entry));
        return name_.is(contained.namespaceName, exer::viewOf(contained.info->name));
    }

    const Decoder& decoder_;
    const xml::Name& name_;
    const bool takesWildcards_;
};

// The CHOICEs whose alternatives are being looked into. Those of an item end with one without type.
struct Choices
{
    const Type* type;
    const Choices* outer;
};

Unknown unknownIn(const Type& type, const Choices* around);

// One that comes when a component of the structure is the next. nullopt: it is behind the structure.
std::optional<Unknown> unknownAt(const Type& type, std::size_t next, const Choices* around = nullptr)
{
    const Unknown extension = type.holder ? Unknown::kept : Unknown::dropped;
    const bool isExtensible = type.plan->isExtensible;
    if (!type.isInOrder()) {
        if (isExtensible) return extension;
        for (const Component& component : type.components())
            if (component.isRequired && !component.isNamed)
                if (const Unknown first = unknownIn(*component.type, around); first != Unknown::refused) return first;
        return std::nullopt;
    }

    const std::size_t insertionPoint = isExtensible ? type.insertionPoint() : none;
    Unknown early = Unknown::refused; // in a mandatory component that may have no elements
    for (; next < type.components().size() && next != insertionPoint; ++next) {
        const Component& component = type.firstComponent[next];
        if (!type.takesElements(next)) continue;
        const bool mayTakeIt = !component.isNamed && !component.plan->isOptional && !component.plan->isAddition;
        const Unknown answer = mayTakeIt ? unknownIn(*component.type, around) : Unknown::refused;
        if (component.isRequired) return answer != Unknown::refused ? answer : early;
        if (early == Unknown::refused) early = answer;
    }
    return next == insertionPoint ? std::optional{extension} : std::nullopt;
}

// Only looks into what a value must have, and once into the alternatives of a CHOICE, so it ends for recursive types.
Unknown unknownIn(const Type& type, const Choices* around)
{
    if (type.info.is(VYR_EXER_USE_TYPE, VYR_EXER_USE_UNION, VYR_EXER_USE_QNAME)) return Unknown::refused;
    switch (type.plan->family) {
        case Family::enumerated: return type.plan->isExtensible ? Unknown::expected : Unknown::refused;
        case Family::choice: {
            if (type.plan->isExtensible) return Unknown::expected;
            bool mustCome = true;
            for (const Choices* one = around; one; one = one->outer) {
                if (one->type == &type) return Unknown::refused;
                mustCome &= one->type != nullptr;
            }
            const Choices choices{&type, around};
            Unknown answer = Unknown::refused;
            for (const Component& alternative : type.components()) {
                if (!alternative.isElement || alternative.isNamed) continue;
                answer = std::max(answer, unknownIn(*alternative.type, &choices));
                if (mustCome && answer != Unknown::refused) return Unknown::expected;
            }
            return answer;
        }
        case Family::structure: return unknownAt(type, 0, around).value_or(Unknown::refused);
        default: return Unknown::refused;
    }
}

} // namespace

bool unnamedBeginsWith(const Decoder& decoder, const Type& type, const xml::Name& name)
{
    return Search{decoder, name}.inUnnamed(type);
}

bool contentBeginsWith(const Decoder& decoder, const Type& type, const xml::Name& name)
{
    return Search{decoder, name}.inContent(type);
}

bool hasElementNamed(const Decoder& decoder, const Type& type, const xml::Name& name)
{
    return Search{decoder, name, Search::For::anyNamed}.inContent(type);
}

bool isKnownAround(const ValueFrame& frame, const xml::Name& name)
{
    for (const ValueFrame* around = frame.around; around; around = around->around) {
        const Type& type = around->type;
        if (type.plan->family == Family::choice) continue; // its other alternatives can't follow
        if (type.plan->family == Family::structure
                ? Search{frame.decoder, name}.behind(type, around->part) || hasElementNamed(frame.decoder, type, name)
                : contentBeginsWith(frame.decoder, type, name))
            return true;
    }
    return false;
}

Unknown unknownIn(const Type& type) { return unknownIn(type, nullptr); }

Unknown unknownAround(const ValueFrame& frame)
{
    for (const ValueFrame* around = frame.around; around; around = around->around) {
        const Type& type = around->type;
        if (type.element && type.hasElement) { // begins the next item
            constexpr Choices item{nullptr, nullptr};
            return unknownIn(*type.element, &item);
        }
        if (type.plan->family != Family::structure) continue;
        if (const std::optional<Unknown> answer = unknownAt(type, around->part + 1)) return *answer;
    }
    return Unknown::refused;
}

const ValueFrame* expectingAround(const ValueFrame& frame)
{
    for (const ValueFrame* around = frame.around; around; around = around->around) {
        const Type& type = around->type;
        if (type.element && type.hasElement) return nullptr; // no other item must come
        if (type.plan->family != Family::structure) continue;
        if (const std::optional<Unknown> answer = unknownAt(type, around->part + 1))
            return *answer == Unknown::expected && type.isInOrder() ? around : nullptr;
    }
    return nullptr;
}

bool mayFollow(const ValueFrame& frame, const ValueFrame& last, const xml::Name& name)
{
    for (const ValueFrame* around = frame.around;; around = around->around) {
        const Type& type = around->type;
        if (type.plan->family == Family::structure ? Search{frame.decoder, name}.behind(type, around->part)
                                                   : type.element && contentBeginsWith(frame.decoder, type, name))
            return true;
        if (around == &last) return false;
    }
}

std::string_view itemNameOf(const Decoder& decoder, const Type& list)
{
    const Type& item = *list.element;
    if (item.info.has(VYR_EXER_OWN_NAME) || list.entry().subKind != 0) return list.itemName;
    const auto given = typeAttribute(decoder.world, item.entry(), TypeAttribute::elementName);
    if (!given) return list.itemName;
    return exer::viewOf(*given ? reinterpret_cast<const char*>(*given) : xmlTypeName(decoder.world, item.entry()));
}

} // namespace vyr::exer::decode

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

private:
    static bool isInOrder(const Type& type) { return type.plan->family == Family::structure && type.isInOrder(); }

    bool inComponents(const Type& type, const Path& path) const
    {
        if (type.info.is(VYR_EXER_USE_UNION, VYR_EXER_USE_QNAME)) return false;
        const bool endsAtRequired = takesWildcards_ && isInOrder(type);
        for (std::size_t index = 0; index < type.components().size(); ++index) {
            if (!type.takesElements(index)) continue;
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

std::string_view itemNameOf(const Decoder& decoder, const Type& list)
{
    const Type& item = *list.element;
    if (item.info.has(VYR_EXER_OWN_NAME) || list.entry().subKind != 0) return list.itemName;
    const auto given = typeAttribute(decoder.world, item.entry(), TypeAttribute::elementName);
    if (!given) return list.itemName;
    return exer::viewOf(*given ? reinterpret_cast<const char*>(*given) : xmlTypeName(decoder.world, item.entry()));
}

} // namespace vyr::exer::decode

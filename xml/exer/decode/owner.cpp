#include "xml/exer/decode/owner.hpp"

#include <algorithm>

#include "xml/exer/decode/match.hpp"

namespace vyr::exer::decode {
namespace {

Unknown unknownIn(const Component& component)
{
    if (!component.isElement || component.isNamed) return Unknown::refused;
    const Unknown unknown = component.type->unknown;
    const bool mayBeAbsent = unknown == Unknown::alternative ? !component.isMandatory : component.plan->isOptional;
    return mayBeAbsent ? std::min(unknown, Unknown::optional) : unknown;
}

Unknown unknownItem(const Type& list)
{
    const Type& item = *list.element;
    return item.hasElement && !item.info.has(VYR_EXER_BARE_ITEM) ? Unknown::refused : item.unknown;
}

// The component before which the value may have an extension; in a SET, before any.
std::size_t insertionPointOf(const Type& structure)
{
    if (!structure.plan->isExtensible) return none;
    return structure.isInOrder() ? structure.insertionPoint() : 0;
}

Unknown unknownInStructure(const Type& type)
{
    const std::size_t insertionPoint = insertionPointOf(type);
    Unknown found = Unknown::refused;
    for (std::size_t index = 0; index < type.components().size(); ++index) {
        if (index == insertionPoint) found = std::max(found, Unknown::extension);
        if (!type.takesElements(index)) continue;
        const Component& component = type.firstComponent[index];
        found = std::max(found, unknownIn(component));
        if (type.isInOrder() && component.isMandatory) return found;
    }
    return insertionPoint == type.components().size() ? std::max(found, Unknown::extension) : found;
}

struct Place
{
    const ValueFrame* value = nullptr; // nullptr: there is none
    std::size_t component = none;      // none: an extension of the value

    explicit operator bool() const { return value != nullptr; }
};

// The components that may come next, and what an unknown element can be among them.
class Places
{
public:
    // known: an element that stands here, or behind unknown ones.
    Places(const ValueFrame& value, std::size_t next, const std::uint8_t* seen, const xml::Name* known)
        : decoder_{value.decoder}, known_{known}, skips_{decoder_.has(VYR_SKIP_UNKNOWN_XML)}
    {
        bool mayEnd = passes(value, next, seen);
        for (const ValueFrame* around = value.around; mayEnd && around; around = around->around)
            mayEnd = passes(*around, around->part + 1, nullptr);
    }

    bool hasKnown() const { return hasKnown_; }
    bool areSeveral() const { return (required_ ? 1 : 0) + (extension_ ? 1 : 0) + (optional_ ? 1 : 0) > 1; }

    // isKnownLate: it can come only behind a component that an unknown element begins.
    Place best(bool isKnownLate = false) const
    {
        if (required_) return required_;
        return optional_ && (isKnownLate || !extension_) ? optional_ : extension_;
    }

private:
    static void keepFirst(Place& place, Place other) { place = place ? place : other; }

    // Whether what is behind the value may come next too.
    bool passes(const ValueFrame& value, std::size_t next, const std::uint8_t* seen)
    {
        const Type& type = value.type;
        if (type.element) return passesItem(value);
        if (type.plan->family != Family::structure) return true; // no other alternative follows
        return type.isInOrder() ? passesSequence(value, next) : passesSet(value, seen);
    }

    bool passesSequence(const ValueFrame& value, std::size_t next)
    {
        const Type& type = value.type;
        const std::size_t insertionPoint = insertionPointOf(type);
        if (skips_) keepFirst(extension_, {&value});
        for (; next < type.components().size(); ++next) {
            if (next == insertionPoint) keepFirst(extension_, {&value});
            if (!type.takesElements(next)) continue;
            const Component& component = type.firstComponent[next];
            const Unknown most = skips_ && !component.isRequired ? Unknown::optional : Unknown::alternative;
            if (!passes({&value, next}, std::min(unknownIn(component), most), beginsWithKnown(component))) return false;
            if (component.isRequired) return false;
            if (component.isMandatory) return true; // the sender knows an older version of this type
        }
        if (next == insertionPoint) keepFirst(extension_, {&value});
        return true;
    }

    // What has come is known only of the innermost value.
    bool passesSet(const ValueFrame& value, const std::uint8_t* seen)
    {
        const Type& type = value.type;
        const bool mayGrow = skips_ || type.plan->isExtensible;
        const Unknown most = mayGrow ? Unknown::refused : seen ? Unknown::alternative : Unknown::optional;
        bool mayEnd = true, lacksAddition = false;
        for (std::size_t index = 0; index < type.components().size(); ++index) {
            if (!type.takesElements(index) || (seen ? seen[index] != 0 : index == value.part)) continue;
            const Component& component = type.firstComponent[index];
            if (!passes({&value, index}, std::min(unknownIn(component), most), beginsWithKnown(component))) mayEnd = false;
            if (seen && component.isRequired) mayEnd = false;
            if (seen && component.isMandatory) lacksAddition = true;
        }
        // A sender that seems to know an older version of this type rather has an extension of one around it.
        if (mayGrow) keepFirst(lacksAddition && mayEnd && !skips_ ? optional_ : extension_, {&value});
        return mayEnd;
    }

    bool passesItem(const ValueFrame& list)
    {
        const TypePlan& item = *list.type.element->plan;
        const bool isOneElement = item.family == Family::choice || item.family == Family::enumerated;
        Unknown unknown = unknownItem(list.type);
        if (unknown != Unknown::alternative || !isOneElement || !list.type.hasElement)
            unknown = std::min(unknown, Unknown::optional);
        if (skips_ && !(unknown == Unknown::alternative && item.isExtensible)) unknown = Unknown::refused;
        const bool mayPass = passes({&list, 0}, unknown, known_ && contentBeginsWith(decoder_, list.type, *known_));
        if (skips_) keepFirst(extension_, {&list});
        return mayPass;
    }

    bool passes(Place place, Unknown unknown, bool isKnown)
    {
        hasKnown_ |= isKnown;
        if (unknown == Unknown::alternative && !(isKnown && (extension_ || optional_))) {
            keepFirst(required_, place);
            return false;
        }
        if (isKnown) unknown = std::min(unknown, Unknown::optional); // the unknown element may belong behind the known one
        if (unknown == Unknown::extension) keepFirst(extension_, place);
        if (unknown == Unknown::optional) keepFirst(optional_, place);
        return !isKnown;
    }

    bool beginsWithKnown(const Component& component) const { return known_ && beginsWith(decoder_, component, *known_); }

    const Decoder& decoder_;
    const xml::Name* const known_;
    const bool skips_;
    bool hasKnown_ = false;
    Place required_, extension_, optional_;
};

// The type whose elements are known here. An alternative may have grown by an element that another one has, so those don't
// count, unless the alternatives are being told apart by their elements, or everything unknown is dropped.
const Type& knownContent(const ValueFrame& value)
{
    const bool countsAll = value.decoder.isInAttempt() || value.decoder.has(VYR_SKIP_UNKNOWN_XML);
    const ValueFrame* whole = &value;
    for (const ValueFrame* around = value.around; around; around = around->around)
        if (countsAll || around->type.plan->family != Family::choice) whole = around;
    return whole->type;
}

// The next known element among those that share the pending one's parent. nullptr: there is none. The other unknown ones up to
// it get the same answer, or a long row of them would take quadratic time.
const xml::Name* nextKnown(Decoder& decoder, const Type& content)
{
    xml::Scanner& scanner = decoder.scanner;
    if (!decoder.unknownRun) decoder.unknownRun.emplace(decoder.world);
    UnknownRun& run = *decoder.unknownRun;
    const std::optional<std::uint64_t> begin = scanner.documentOffset();
    if (!begin || run.parent != &content || *begin < run.begin || *begin >= run.end) {
        xml::Bookmark here{scanner};
        const Restore elementsRead{decoder.elementsRead};
        do {
            decoder.skipElement();
            decoder.skipText();
        } while (scanner.isStartTag() && !hasElementNamed(decoder, content, scanner.tag().name));
        run.parent = &content;
        run.begin = begin.value_or(0);
        run.end = begin ? scanner.documentOffset().value_or(0) : 0;
        run.next.reset();
        if (scanner.isStartTag()) {
            run.next = scanner.tag().name;
            run.text.clear();
            run.text.append(asOctets(run.next->text));
            run.next->text = asText(run.text.octets());
        }
        here.rewind();
    }
    return run.next ? &*run.next : nullptr;
}

// Of a CHOICE that begins with the element.
Owner ownerInChoice(const ValueFrame& choice)
{
    const Type& type = choice.type;
    const bool skips = choice.decoder.has(VYR_SKIP_UNKNOWN_XML);
    if (type.plan->isExtensible) return {Owner::extension};

    std::size_t best = none, count = 0;
    const auto unknownAt = [&type](std::size_t index) { return unknownIn(type.firstComponent[index]); };
    for (std::size_t index = 0; index < type.components().size(); ++index) {
        if (unknownAt(index) == Unknown::refused) continue;
        if (best == none || unknownAt(index) > unknownAt(best)) best = index;
        ++count;
    }
    const xml::Name* const known =
        count > 1 || (count == 1 && skips) ? nextKnown(choice.decoder, knownContent(choice)) : nullptr;
    for (std::size_t index = 0; known && index < type.components().size(); ++index)
        if (unknownAt(index) != Unknown::refused && hasElementNamed(choice.decoder, *type.firstComponent[index].type, *known))
            return {Owner::component, index};
    if (best != none && (!skips || unknownAt(best) == Unknown::alternative)) return {Owner::component, best};
    return {skips ? Owner::extension : Owner::refused};
}

} // namespace

Unknown unknownIn(const Type& type)
{
    const bool isExtensible = type.plan->isExtensible;
    if (type.plan->family == Family::enumerated) return isExtensible ? Unknown::alternative : Unknown::refused;
    if (type.hasElement || type.info.is(VYR_EXER_USE_TYPE, VYR_EXER_USE_UNION, VYR_EXER_USE_QNAME)) return Unknown::refused;
    if (type.element) return unknownItem(type);
    if (type.plan->family == Family::structure) return unknownInStructure(type);
    if (type.plan->family != Family::choice) return Unknown::refused;
    if (isExtensible) return Unknown::alternative;
    Unknown best = Unknown::refused;
    for (const Component& alternative : type.components()) best = std::max(best, unknownIn(alternative));
    return best;
}

Owner ownerOf(const ValueFrame& value, std::size_t next, const std::uint8_t* seen)
{
    if (value.type.plan->family == Family::choice) return ownerInChoice(value);
    Decoder& decoder = value.decoder;
    const xml::Name& name = decoder.scanner.tag().name;
    const Places places{value, next, seen, &name};
    if (places.hasKnown()) return {Owner::endsValue};
    const Type& content = knownContent(value);
    if (hasElementNamed(decoder, content, name)) return {Owner::refused};

    Place place = places.best();
    if (const xml::Name* const known = places.areSeveral() ? nextKnown(decoder, content) : nullptr) {
        const Places before{value, next, seen, known};
        if (const Place fitting = before.best(!before.hasKnown())) place = fitting;
    }
    if (!place) return {Owner::refused};
    if (place.value != &value) return {Owner::endsValue};
    return place.component == none ? Owner{Owner::extension} : Owner{Owner::component, place.component};
}

} // namespace vyr::exer::decode

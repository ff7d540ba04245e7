#include "xml/exer/decode/owner.hpp"

#include <algorithm>
#include <array>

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

// What may come next, and the places that a new element can take there.
class Places
{
public:
    // known: the element that comes next, or behind the new ones.
    Places(const ValueFrame& value, std::size_t next, const std::uint8_t* seen, const xml::Name& known)
        : decoder_{value.decoder}, known_{known}, skips_{decoder_.has(VYR_SKIP_UNKNOWN_XML)}
    {
        bool mayEnd = passes(value, next, seen);
        for (const ValueFrame* around = value.around; mayEnd && around; around = around->around)
            mayEnd = passes(*around, around->part + 1, nullptr);
    }

    bool hasKnown() const { return hasKnown_; }

    bool areSeveral() const { return std::ranges::count(first_, true, &Place::operator bool) > 1; }

    // The type of the component that must come, or the list of the item, if a new element can be that.
    const Type* required() const
    {
        const Place place = of(Unknown::alternative);
        if (!place) return nullptr;
        const Type& type = place.value->type;
        return type.element ? &type : type.firstComponent[place.component].type;
    }

    // lacksComponent: one must stand before the next known element.
    Place best(bool lacksComponent = false) const
    {
        if (of(Unknown::alternative)) return of(Unknown::alternative);
        const Place extension = of(Unknown::extension), optional = of(Unknown::optional);
        return optional && (lacksComponent || !extension) ? optional : extension;
    }

private:
    Place of(Unknown kind) const { return first_[static_cast<std::size_t>(kind)]; } // the first one

    void add(Unknown kind, Place place)
    {
        if (kind != Unknown::refused && !of(kind)) first_[static_cast<std::size_t>(kind)] = place;
    }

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
        if (skips_) add(Unknown::extension, {&value});
        for (; next < type.components().size(); ++next) {
            if (next == insertionPoint) add(Unknown::extension, {&value});
            if (!type.takesElements(next)) continue;
            const Component& component = type.firstComponent[next];
            const Unknown most = skips_ && !component.isRequired ? Unknown::optional : Unknown::alternative;
            if (!passesComponent(value, next, most) || component.isRequired) return false;
            if (component.isMandatory) return true; // the sender knows an older version of this type
        }
        if (next == insertionPoint) add(Unknown::extension, {&value});
        return true;
    }

    // What has come is known only of the innermost value.
    bool passesSet(const ValueFrame& value, const std::uint8_t* seen)
    {
        const Type& type = value.type;
        const bool mayGrow = skips_ || type.plan->isExtensible;
        const Unknown most = mayGrow ? Unknown::refused : seen ? Unknown::alternative : Unknown::optional;
        bool mayEnd = true, lacksAny = false;
        for (std::size_t index = 0; index < type.components().size(); ++index) {
            if (!type.takesElements(index) || (seen && seen[index])) continue;
            mayEnd &= passesComponent(value, index, most);
            lacksAny |= seen && type.firstComponent[index].isMandatory;
        }
        // A sender that seems to know an older version of this type rather has an extension of one around it.
        if (mayGrow) add(lacksAny && !skips_ ? Unknown::optional : Unknown::extension, {&value});
        return mayEnd;
    }

    bool passesComponent(const ValueFrame& value, std::size_t index, Unknown most)
    {
        const Component& component = value.type.firstComponent[index];
        return passesPart({&value, index}, std::min(unknownIn(component), most), beginsWith(decoder_, component, known_));
    }

    bool passesItem(const ValueFrame& list)
    {
        const bool mayBeNew = list.type.hasElement && completesItem(*list.type.element);
        const Unknown most = mayBeNew ? Unknown::alternative : Unknown::optional;
        const bool mayEnd =
            passesPart({&list, 0}, std::min(unknownItem(list.type), most), contentBeginsWith(decoder_, list.type, known_));
        if (skips_) add(Unknown::extension, {&list});
        return mayEnd;
    }

    // Whether a new element is a whole item. If it may only begin one, it is rather dropped where that is allowed.
    bool completesItem(const Type& item) const
    {
        const auto isOneElement = [](const Type& type) {
            return type.plan->family == Family::choice || type.plan->family == Family::enumerated;
        };
        const auto isWhole = [&](const Component& one) {
            return unknownIn(one) == Unknown::refused || (isOneElement(*one.type) && one.type->plan->isExtensible);
        };
        return isOneElement(item) && (!skips_ || item.plan->isExtensible || std::ranges::all_of(item.components(), isWhole));
    }

    // A part that the known element begins may have its extensions behind that, so a place before it is better. Those have been
    // added by now: the order of the calls is that of the document.
    bool passesPart(Place place, Unknown unknown, bool isKnown)
    {
        hasKnown_ |= isKnown;
        const bool isFirstPlace = !of(Unknown::extension) && !of(Unknown::optional);
        const bool mustTakeIt = unknown == Unknown::alternative && (!isKnown || isFirstPlace);
        add(isKnown && !mustTakeIt ? std::min(unknown, Unknown::optional) : unknown, place);
        return !isKnown && !mustTakeIt;
    }

    const Decoder& decoder_;
    const xml::Name& known_;
    const bool skips_;
    bool hasKnown_ = false;
    std::array<Place, 4> first_; // by Unknown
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
//
// required: the type of what must come, or nullptr. Where new elements are dropped, one that it begins with is known even if
// only a wildcard takes it. The rest of a long row gets this answer too, though something else may have to come by then.
const xml::Name* nextKnown(Decoder& decoder, const Type& content, const Type* required)
{
    xml::Scanner& scanner = decoder.scanner;
    if (!decoder.unknownRun) decoder.unknownRun.emplace(decoder.world);
    UnknownRun& run = *decoder.unknownRun;
    const std::optional<std::uint64_t> begin = scanner.documentOffset();
    if (!begin || run.parent != &content || *begin < run.begin || *begin >= run.end) {
        xml::Bookmark here{scanner};
        const Restore elementsRead{decoder.elementsRead};
        const bool countsWildcards = required && decoder.has(VYR_SKIP_UNKNOWN_XML);
        const auto isKnown = [&](const xml::Name& name) {
            return hasElementNamed(decoder, content, name) || (countsWildcards && contentBeginsWith(decoder, *required, name));
        };
        do {
            decoder.skipElement();
            decoder.skipText();
        } while (scanner.isStartTag() && !isKnown(scanner.tag().name));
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
    const bool skips = choice.decoder.has(VYR_SKIP_UNKNOWN_XML), isExtensible = type.plan->isExtensible;
    const std::span<const Component> all = type.components();
    const auto mayBegin = [](const Component& alternative) { return unknownIn(alternative); };
    const auto best = std::ranges::max_element(all, {}, mayBegin);
    if (best == all.end() || mayBegin(*best) == Unknown::refused)
        return {isExtensible || skips ? Owner::extension : Owner::refused};
    const Type& content = knownContent(choice);
    const xml::Name* const known = nextKnown(choice.decoder, content, best->type);
    const bool isByWildcard = known && !hasElementNamed(choice.decoder, content, *known); // in the best one
    const auto fitting = isByWildcard ? best : std::ranges::find_if(all, [&](const Component& one) {
        return known && mayBegin(one) != Unknown::refused && hasElementNamed(choice.decoder, *one.type, *known);
    });
    const bool mayBeNew = isExtensible || (skips && mayBegin(*best) != Unknown::alternative);
    if (mayBeNew && (fitting == all.end() || Places{choice, 0, nullptr, *known}.hasKnown())) return {Owner::extension};
    return {Owner::component, static_cast<std::size_t>((fitting != all.end() ? fitting : best) - all.begin())};
}

} // namespace

Unknown unknownIn(const Type& type)
{
    const bool isExtensible = type.plan->isExtensible;
    if (type.plan->family == Family::enumerated) return isExtensible ? Unknown::alternative : Unknown::refused;
    // As an item of a list, a CHOICE may stand without its own element (VYR_EXER_BARE_ITEM). Callers rule out the others.
    if (type.hasElement && type.plan->family != Family::choice) return Unknown::refused;
    if (type.info.is(VYR_EXER_USE_TYPE, VYR_EXER_USE_UNION, VYR_EXER_USE_QNAME)) return Unknown::refused;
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
    const Places places{value, next, seen, name};
    if (places.hasKnown()) return {Owner::endsValue};
    const Type& content = knownContent(value);
    if (hasElementNamed(decoder, content, name)) return {Owner::refused};

    Place place = places.best();
    if (const xml::Name* const known = places.areSeveral() ? nextKnown(decoder, content, places.required()) : nullptr) {
        const Places before{value, next, seen, *known};
        if (const Place fitting = before.best(!before.hasKnown())) place = fitting;
    }
    if (!place) return {Owner::refused};
    if (place.value != &value) return {Owner::endsValue};
    return place.component == none ? Owner{Owner::extension} : Owner{Owner::component, place.component};
}

} // namespace vyr::exer::decode

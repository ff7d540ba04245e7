// What goes into a start tag after the name: attributes, nil, the type of an alternative.
#include <algorithm>

#include "xml/exer/encode/element.hpp"

namespace vyr::exer::encode {
namespace {

void putAttributeName(Encoder& encoder, const Binding& binding, std::string_view localName)
{
    // A declaration is itself an attribute of this start tag, so it has to be complete before the
    // blank and the name of the next one are written.
    encoder.namespaces.declare(binding);
    encoder.out.put(' ');
    put(encoder.out, binding.prefix, localName);
    encoder.out.put('=');
}

// ---- nil and type (X.693 33, 37, 38) ----

void writeNil(Encoder& encoder)
{
    const std::uint16_t control = encoder.table.controlNs;
    // Going through beginAttribute lets the check for repeated names see nil as well.
    beginAttribute(encoder, encoder.namespaces.ofAttribute(control), encoder.namespaces.uriOf(control), "nil");
    encoder.out.put("\"true\"");
}

void writeTypeAttribute(Encoder& encoder, const Component& alternative)
{
    // The attribute's value uses a prefix too, so that one is declared before the attribute
    // begins. The attribute needs a binding from ofAttribute, because an attribute without a
    // prefix is in no namespace, whereas an element may rely on a default one.
    const Binding binding = encoder.namespaces.ofElement(alternative.type->info->nsIndex);
    encoder.namespaces.declare(binding);
    putAttributeName(encoder, encoder.namespaces.ofAttribute(encoder.table.controlNs), "type");
    encoder.out.put('"');
    put(encoder.out, binding.prefix, alternative.name);
    encoder.out.put('"');
}

// The alternative of a union inside another value, when a type attribute could name it.
const Component* identifiableAlternative(const ValueFrame& frame)
{
    if (frame.type.plan->family != Family::choice) return nullptr;
    const Component* const alternative = findAlternative(frame.type, frame.at);
    // The default alternative is what a decoder assumes without a type attribute, so it needs no
    // identification and gives null.
    const bool isIdentifiable = alternative && !isDefaultAlternative(frame.type, *alternative) &&
                                mayIdentify(frame.encoder.world, frame.type, *alternative);
    return isIdentifiable ? alternative : nullptr;
}

// ---- SET and SEQUENCE ----

[[gnu::always_inline]] inline void writeAttribute(const ValueFrame& whole, const Component& component)
{
    Encoder& encoder = whole.encoder;
    ValueFrame frame{whole, *component.type, whole.at + component.plan->offset, inAttribute};
    // An omitted value still gets its attribute: a="" stands for the default, and a=" " for a
    // blank value that must be told from it.
    const bool isOmitted = frame.info()->extra && frame.info()->extra->defaultForEmpty && settleEmptiness(frame);
    // Prefixes used in the value have to be declared before the attribute is begun, since no
    // declaration fits between its quotes.
    if (frame.type.holdsQNames && !isOmitted) declareQNames(frame);

    // Without a namespace or tracking there is nothing to declare or compare, so the name is
    // written in one go.
    if (frame.nsIndex == none && !encoder.tracksAttributes) {
        putName(encoder.out, " ", {}, component.name, "=\"");
    } else {
        beginAttribute(encoder, encoder.namespaces.ofAttribute(frame.nsIndex), encoder.namespaces.uriOf(frame.nsIndex),
                       component.name);
        encoder.out.put('"');
    }
    if (!isOmitted)
        writeContent(frame);
    else if (frame.isBlank)
        encoder.out.put(' ');
    encoder.out.put('"');
}

// For a union that has no start tag of its own: the first content component, or the first component of that.
[[gnu::noinline]] void identifyHeldUnion(const ValueFrame& whole, Frame& part)
{
    const std::span<const Component> components = whole.type.components;
    const Component* content = nullptr;
    for (std::size_t i = 0; i < components.size(); ++i) {
        if (!components[i].isSent(whole.at) || components[i].isAttribute) continue;
        if (i == whole.info().anyAttributesIndex()) continue;
        content = &components[i];
        // The nil component is merely a candidate: the search goes on, and a later content
        // component replaces it.
        if (i != whole.info().nilIndex()) break;
    }
    if (!content) return;

    part.enter(*content->plan);
    const ValueFrame frame{whole, *content->type, whole.at + content->plan->offset, 0};
    const Component* alternative = identifiableAlternative(frame);
    if (frame.type.plan->family == Family::structure && !frame.type.components.empty()) {
        const Component& first = frame.type.components.front();
        // The first component of a structure, if sent, replaces the result for the structure
        // itself, which is null because that is no choice.
        if (first.isSent(frame.at))
            alternative = identifiableAlternative({frame, *first.type, frame.at + first.plan->offset, 0});
    }
    if (alternative && alternative->type->info.has(VYR_EXER_TYPE_ATTRIBUTE)) writeTypeAttribute(whole.encoder, *alternative);
}

// Without content there is no place for embedded values or an order. A single text that is the default is the exception.
[[gnu::noinline]] void checkLeadingLists(const ValueFrame& whole, Frame& part, bool isDefault)
{
    for (std::size_t i = 0; i < std::min(leadingComponents(whole.type), whole.type.components.size()); ++i) {
        const Component& list = whole.type.components[i];
        const bool isEmbedded = i == 0 && whole.info().is(VYR_EXER_EMBED_VALUES);
        // A default value comes with its single text in this list, so that text isn't surplus. An
        // order has no such exception.
        if (isEmbedded && isDefault) continue;
        part.enter(*list.plan);
        const ValueFrame frame{whole, *list.type, whole.at + list.plan->offset, 0};
        if (const std::uint64_t count = Elements{frame.value()}.count())
            whole.encoder.fail(isEmbedded ? Row::exerEmbeddedValuesCount : Row::exerOrderCount, count);
    }
}

// Whether the element stays empty with this component in it.
bool leavesEmpty(ValueFrame& whole, const Component& component, bool isDefault)
{
    // The tags of a component count as content, so the element isn't empty even if the component's
    // own value is.
    if (!component.type->info.is(VYR_EXER_UNTAGGED) && !whole.info().is(VYR_EXER_EMBED_VALUES)) return false;
    const ValueFrame frame{whole, *component.type, whole.at + component.plan->offset, 0};
    if (!addsNoContent(frame)) return false;
    // An empty element would be read as the default, which this value is not. It is marked blank
    // so that white space can tell the two apart, and it fails where white space isn't possible.
    if (whole.info().extra().defaultForEmpty && !isDefault) {
        if (!mayBeBlank(frame)) whole.encoder.fail(Row::exerDefaultForEmpty);
        whole.isBlank = true;
    }
    return true;
}

// For attributes that the value holds as text: none may have a name by which a decoder would read the element otherwise.
[[gnu::noinline]] void reserveNames(const ValueFrame& whole)
{
    Encoder& encoder = whole.encoder;
    const Info info = whole.info();
    // Reserved names go onto the stack that beginAttribute searches, so a later attribute with one
    // of them is reported as repeated although none was written.
    const auto reserve = [&encoder](std::uint16_t nsIndex, std::string_view localName) {
        encoder.attributeNames.push({encoder.namespaces.uriOf(nsIndex), localName});
    };
    for (const Component& component : whole.type.components) {
        if (component.plan->number == info.nilIndex() + 1u && component.isSent(whole.at))
            reserve(encoder.table.controlNs, "nil");
        // An absent attribute of the type counts too: text that used its name would make it appear
        // present to a decoder.
        if (component.isAttribute && !component.plan->isRemoved && !component.isSent(whole.at))
            reserve(component.type->nsIndex, component.name);
    }
    const bool isTyped = whole.parent && whole.parent->info().is(VYR_EXER_USE_TYPE);
    if (isTyped || info.has(VYR_EXER_HOLDS_UNION)) reserve(encoder.table.controlNs, "type");
}

[[gnu::noinline]] bool writeSequenceAttributes(ValueFrame& whole)
{
    Encoder& encoder = whole.encoder;
    const Type& type = whole.type;
    const Info info = type.info;
    const std::size_t leading = leadingComponents(type);
    // The comparison with the default is skipped for types that can't be empty and have neither
    // extra instructions nor leading lists.
    const bool isPlain = type.isNeverEmpty && !info->extra && leading == 0;
    bool isDefault = !isPlain && isDefaultForEmpty(whole);
    // This may replace whole.at, so it precedes the declarations and the loop, which read
    // components from there.
    if (type.plan->isExtensible && type.entry->flags & VYR_TYPE_ADDITIONS) checkAdditions(whole);
    if (type.holdsQNames && !isDefault) declareQNames(whole);

    Frame part{encoder.world, VYR_FRAME_FIELD};
    // Names are recorded only where some attributes come from the value as text or from unknown
    // additions. Otherwise the type fixes them. writeAttributes clears the flag when the start tag
    // is finished.
    if (type.startTagEnd != 0 && (info.has(VYR_EXER_HAS_ANY_ATTRIBUTES) || type.plan->isExtensible))
        encoder.tracksAttributes = true;
    if (leading == 0 && info.has(VYR_EXER_HOLDS_UNION)) identifyHeldUnion(whole, part);

    // A default value needs no further inspection, except that embedded values are compared by their text alone.
    const bool looksAtContent = isDefault == info.is(VYR_EXER_EMBED_VALUES);
    bool isOmitted = leading == 0 || isDefault;
    // The loop must pass startTagEnd to write all attributes. Beyond that it goes on only while
    // the content still seems empty, and the first component with content ends it.
    for (std::size_t i = leading; i < type.components.size() && (isOmitted || i < type.startTagEnd); ++i) {
        const Component& component = type.components[i];
        if (!component.isSent(whole.at)) {
            if (i != info.nilIndex()) continue;
            // An absent nil component means nil="true" and an element without content. The value
            // no longer counts as the default, so checkLeadingLists won't excuse embedded texts.
            writeNil(encoder);
            isOmitted = true;
            isDefault = false;
            continue;
        }
        part.enter(*component.plan);
        if (component.isAttribute && i != info.anyAttributesIndex()) {
            writeAttribute(whole, component);
        } else if (i == info.anyAttributesIndex()) {
            reserveNames(whole);
            ValueFrame list{whole, *component.type, whole.at + component.plan->offset, inAttribute};
            writeContent(list);
        } else if (component.plan->holdsUnknown) {
            reserveNames(whole);
            if (writeKeptAttributes({whole, *component.type, whole.at + component.plan->offset, inAttribute}))
                isOmitted = false;
        } else if (isOmitted && looksAtContent) {
            isOmitted = leavesEmpty(whole, component, isDefault);
        }
    }
    if (isOmitted && leading != 0) checkLeadingLists(whole, part, isDefault);
    // leavesEmpty may have set the mark before a later component turned out to have content, and
    // then no blank is wanted.
    whole.isBlank = whole.isBlank && isOmitted;
    return isOmitted;
}

// ---- CHOICE ----

// The unions among the alternatives of an enclosing CHOICE, from the innermost outwards.
struct UnionPath
{
    // The search follows outer links up to the outermost CHOICE and compares addresses, so it
    // recognizes the same type and not merely a similar one.
    bool has(const Type& type) const { return &type == &choice || (outer && outer->has(type)); }

    const Type& choice;
    const UnionPath* outer;
};

bool comesBefore(const Type& choice, std::uint32_t alternative, std::uint32_t other)
{
    for (std::uint32_t position = 0; position < choice.components.size(); ++position) {
        const std::uint32_t next = choice.info.alternativeAt(position);
        // Whichever of the two turns up first decides. With the order 2, 0, 1, alternative 2 comes
        // before 1, but 1 doesn't come before 0. An alternative doesn't come before itself.
        if (next == other || next == alternative) return next != other;
    }
    return false;
}

// Whether a decoder that looks for a type name would find another alternative than the one inside chosen.
bool findsNameFirst(const UnionPath& path, std::uint32_t chosen, std::string_view name)
{
    for (std::uint32_t i = 0; i < path.choice.components.size(); ++i) {
        const Component& alternative = path.choice.components[i];
        const Type& type = *alternative.type;
        if (alternative.plan->isRemoved) continue;
        if (type.plan->family == Family::choice && type.info.is(VYR_EXER_USE_UNION) && comesBefore(path.choice, i, chosen)) {
            // A CHOICE can contain itself through its alternatives, so types already on the path
            // aren't entered again. Without that the recursion wouldn't end.
            if (!path.has(type) && findsNameFirst({type, &path}, i, name)) return true;
        } else if (alternative.name == name) {
            return true;
        }
    }
    return false;
}

// The alternative shares the element of its CHOICE, so its attributes and its emptiness go into that start tag.
// Returns what the type attribute names.
const Component* lookIntoAlternative(ValueFrame& whole, const Component& alternative, bool isWanted, bool& isOmitted)
{
    ValueFrame frame{whole, *alternative.type, whole.at + alternative.plan->offset, 0};
    const Family family = frame.type.plan->family;
    if (family != Family::choice) {
        // A structure has attributes of its own, which go into the start tag that is still open.
        // Other types only tell whether their content is omitted.
        isOmitted = family == Family::structure ? writeSequenceAttributes(frame) : omitsContent(frame);
        whole.isBlank = frame.isBlank;
    } else if (const Component* const inner = identifiableAlternative(frame)) {
        // VYR_EXER_NO_NAME_CONFLICT spares the search. Otherwise a name that leads to another
        // alternative first is an error, because the value would be read back as a different one.
        if (!frame.info().has(VYR_EXER_NO_NAME_CONFLICT) &&
            findsNameFirst({whole.type, nullptr}, alternative.plan->number - 1, inner->name))
            whole.encoder.failWith(Row::exerUnionNameConflict, inner->name);
        return inner->type->info.has(VYR_EXER_TYPE_ATTRIBUTE) ? inner : isWanted ? &alternative : nullptr;
    }
    return isWanted && !isDefaultAlternative(whole.type, alternative) ? &alternative : nullptr;
}

[[gnu::noinline]] bool writeChoiceAttributes(ValueFrame& whole)
{
    const Info info = whole.info();
    const Component& alternative = alternativeOf(whole);
    const Type& type = *alternative.type;
    const bool isDefault = info.extra().defaultForEmpty && isDefaultForEmpty(whole);
    // An alternative with an element of its own has its attributes there, so nothing is left to
    // add to this start tag.
    if (!namesByType(whole.type) && !type.info.is(VYR_EXER_UNTAGGED)) return isDefault;

    bool isOmitted = isDefault;
    {
        // The block ends the frame of the alternative before declareQNames runs, which enters its
        // own frames starting from the CHOICE.
        Frame part{whole.encoder.world, VYR_FRAME_FIELD};
        part.enter(*alternative.plan);
        if (!info.extra().defaultForEmpty && type.info.is(VYR_EXER_UNTAGGED))
            isOmitted = addsNoContent({whole, type, whole.at + alternative.plan->offset, 0});

        const bool usesType = info.is(VYR_EXER_USE_TYPE);
        if (usesType || (info.is(VYR_EXER_USE_UNION) && mayIdentify(whole.encoder.world, whole.type, alternative))) {
            const bool isWanted = usesType || type.info.has(VYR_EXER_TYPE_ATTRIBUTE);
            const bool affectsStartTag = type.plan->family == Family::structure || type.info.extra().defaultForEmpty;
            // This is the answer when the alternative needs no closer look. lookIntoAlternative
            // may replace it with the alternative of an inner union, or with null.
            const Component* named = isWanted && !isDefaultAlternative(whole.type, alternative) ? &alternative : nullptr;
            if (info.has(VYR_EXER_HOLDS_UNION) || (usesType && affectsStartTag))
                named = lookIntoAlternative(whole, alternative, isWanted, isOmitted);
            if (named) writeTypeAttribute(whole.encoder, *named);
        }
    }
    if (whole.type.holdsQNames && !isOmitted) declareQNames(whole);
    return isOmitted;
}

} // namespace

void beginAttribute(Encoder& encoder, const Binding& binding, std::string_view uri, std::string_view localName)
{
    if (encoder.tracksAttributes) {
        // The search comes before the push, or each name would find itself. Names put there by
        // reserveNames are found in the same way.
        if (encoder.attributeNames.find(uri, localName) != NameStack::notFound)
            encoder.failWith(Row::exerAttributeRepeated, localName);
        encoder.attributeNames.push({uri, localName});
    }
    putAttributeName(encoder, binding, localName);
}

bool writeAttributes(ValueFrame& frame)
{
    // For these types the content needs no inspection, so the attributes are written directly and
    // the element counts as not omitted.
    if (frame.type.look == Look::forAttributes) {
        Frame part{frame.encoder.world, VYR_FRAME_FIELD};
        for (const Component& component : frame.type.components.first(frame.type.startTagEnd)) {
            if (!component.isAttribute || !component.isSent(frame.at)) continue;
            part.enter(*component.plan);
            writeAttribute(frame, component);
        }
        return false;
    }
    const Family family = frame.type.plan->family;
    if (family != Family::structure && family != Family::choice) {
        const bool isOmitted = omitsContent(frame);
        if (frame.type.holdsQNames && !isOmitted) declareQNames(frame);
        return isOmitted;
    }
    const bool isOmitted = family == Family::choice ? writeChoiceAttributes(frame) : writeSequenceAttributes(frame);
    // Both belong to a single start tag. Left as they are, they would make attributes of the
    // elements inside seem repeated.
    frame.encoder.tracksAttributes = false;
    frame.encoder.attributeNames.popTo(0);
    return isOmitted;
}

} // namespace vyr::exer::encode

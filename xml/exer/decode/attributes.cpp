// The attributes of a SEQUENCE or SET: ATTRIBUTE (X.693 20), ANY-ATTRIBUTES (18), nil (33), and those of newer versions.
#include "xml/exer/decode/kept_xml.hpp"
#include "xml/exer/decode/match.hpp"
#include "xml/exer/decode/structure.hpp"

namespace vyr::exer::decode {
namespace {

using State = xml::Attribute::State;

} // namespace

bool Structure::readAttributes(xml::Tag& tag)
{
    const std::size_t anyIndex = type_.info.anyAttributesIndex();
    std::optional<CollectedList> others;
    if (anyIndex != none) {
        others.emplace(decoder_, components_[anyIndex]);
        if (tag.attributes.size() > 1) scanner_.markRepeated(tag);
    }

    for (xml::Attribute& attribute : tag.attributes) {
        if (attribute.state != State::unused) continue;
        const xml::Name& name = attribute.name;
        const bool isControl = name.namespaceName && name.namespaceName == decoder_.types.controlNamespace;
        if (isControl && type_.info.is(VYR_EXER_USE_NIL) && name.local() == "nil") {
            if (!readNil(attribute)) return false;
        } else if (const std::size_t index = findAttribute(name); index < components_.size()) {
            if (!readAttribute(index, attribute)) return false;
        } else if (isControl) {
            continue; // "type" is for a CHOICE in the content; the others are hints for validators
        } else if (others && isAllowed(*others->component.type, name)) {
            part_.enter(*others->component.plan);
            if (attribute.isRepeated) return frame_.refuse(Row::exerAttributeRepeated, name);
            ValueFrame item{
                .decoder = decoder_, .type = others->elementType(), .place = others->add(), .attribute = &attribute};
            readAs(item, VYR_EXER_VARIANT_ANY_ATTRIBUTE);
        } else if (!passUnknown(attribute)) {
            return false;
        }
        attribute.state = State::used;
    }
    if (others && !isSeen(anyIndex) && (others->count() != 0 || !others->component.plan->mayBeAbsent)) completeList(*others);
    return true;
}

std::size_t Structure::findAttribute(const xml::Name& name) const
{
    // The records of a SEQUENCE and of a SET begin alike.
    const auto* const record = static_cast<const VyrExerQualifiedNames* const*>(type_.info->namedValues);
    if (record && *record) return lookUp(**record, name);
    for (const Component& component : components_) {
        const bool isAttribute = component.type->info.is(VYR_EXER_ATTRIBUTE) && !component.plan->isRemoved;
        if (isAttribute && name.is(component.type->namespaceName, component.name)) return component.plan->number - 1;
    }
    return none;
}

bool Structure::readNil(xml::Attribute& attribute)
{
    const std::string_view value = trimmed(scanner_.expandedValue(attribute));
    isNil_ = value == "true" || value == "1";
    if (!isNil_ && value != "false" && value != "0") return frame_.refuse(Row::exerBadNil);
    if (isNil_ && type_.info.nilIndex() != none) seen_[type_.info.nilIndex()] = 1;
    return true;
}

bool Structure::readAttribute(std::size_t index, const xml::Attribute& attribute)
{
    const Component& component = enter(index);
    if (isSeen(index)) return frame_.refuse(Row::exerAttributeRepeated, attribute.name);
    const xml::PushedText value{scanner_, attribute};
    scanner_.next();
    ValueFrame frame{decoder_, *component.type, value_ + component.plan->offset};
    if (frame_.isCandidate && Glance{frame}.rulesOut(frame.type, frame.place)) return false;
    if (!frame.fits(frame_.isCandidate)) return false;
    scanner_.skipSpace();
    if (!scanner_.isNothing()) return frame_.refuse(Row::exerBadAttributeCharacter);
    complete(index);
    return true;
}

bool Structure::passUnknown(xml::Attribute& attribute)
{
    if (skipsUnknown() || scanner_.isSchemaHint(attribute.name)) return true;
    if (!frame_.has(isGuessed)) {
        if (!type_.plan->isExtensible) return frame_.refuse(Row::exerUnknownAttribute, attribute.name);
        hasUnknown_ = true;
    }
    if (type_.holder) keepUnknown(attributeText(decoder_, attribute));
    return true;
}

} // namespace vyr::exer::decode

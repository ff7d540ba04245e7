#include "values/constraints/type_walker.hpp"

#include <algorithm>

#include "core/call/call.hpp"
#include "core/call/frame.hpp"
#include "core/model/components.hpp"
#include "core/model/contents.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "values/constraints/relation_scopes.hpp"
#include "values/oid/iri.hpp"

namespace vyr {
namespace {

// ---- What a type has to be checked for ----

// Universal tags of character strings.
enum StringTag : std::uint32_t
{
    objectDescriptor = 7,
    numericString = 18,
    printableString = 19,
    teletexString = 20,
    videotexString = 21,
    ia5String = 22,
    utcTime = 23,
    generalizedTime = 24,
    graphicString = 25,
    visibleString = 26,
    generalString = 27,
    oidIri = 35,
    relativeOidIri = 36
};

bool isCharacterString(const VyrTypeEntry& type)
{
    return type.kind >= VYR_KIND_CHAR_STRING_PAD && type.kind <= VYR_KIND_CHAR_STRING_UNBND;
}

bool isIri(const VyrTypeEntry& type)
{
    const bool holdsIri = type.subKind == oidIri || type.subKind == relativeOidIri;
    return holdsIri && isCharacterString(type) && type.kind != VYR_KIND_CHAR_STRING_PAD;
}

bool hasBuiltInAlphabet(const VyrTypeEntry& type)
{
    if (kindInfo(type).family != Family::characterString || type.flags & VYR_TYPE_ANY_ALPHABET) return false;
    return type.subKind == numericString || type.subKind == printableString || type.subKind == ia5String ||
           type.subKind == visibleString;
}

bool isListed(const Check& check, const VyrTypeEntry& enumerated)
{
    return !(enumerated.flags & VYR_TYPE_EXTENSIBLE) || check.isStrict();
}

// Most leaves have nothing that could be wrong, and need neither a frame nor a look.
bool nothingToCheck(const Check& check, const VyrTypeEntry& type)
{
    if (isConstrained(type)) return false;
    switch (kindInfo(type).family) {
        case Family::enumerated: return check.userFunctionsOnly || !isListed(check, type);
        case Family::characterString: return !isIri(type) && (check.userFunctionsOnly || !hasBuiltInAlphabet(type));
        case Family::structure: return type.kind != VYR_KIND_SET && type.kind != VYR_KIND_SEQUENCE;
        case Family::encodedOid:
        case Family::choice:
        case Family::setOf:
        case Family::sequenceOf:
        case Family::containing:
        case Family::openType: return false;
        default: return true;
    }
}

// ---- Leaves ----

void checkEncodedOid(Check& check, const Value& identifier)
{
    const Piece contents = onlyPiece(identifier, formOf(identifier.type));
    if (contents.missing()) raise(check.world, Row::nullInInput);
    if (contents.length > contents.units) raise(check.world, Row::sizeExceeded, contents.length);
    const bool isRelaxed = (check.world.internalFlags & VYR_IF_RELAXED) != 0;
    const bool endsInArc = contents.units != 0 && contents.data[contents.units - 1] & 0x80;
    if (endsInArc || (contents.units == 0 && !isRelaxed)) raise(check.world, Row::badObjectIdentifier, 0);
}

void checkIriText(Check& check, const Value& string)
{
    const Piece piece = onlyPiece(string, formOf(string.type));
    if (!piece.data) return;
    const std::string_view text{reinterpret_cast<const char*>(piece.data), static_cast<std::size_t>(piece.units)};
    const std::optional<IriFault> fault = findIriFault(text, iriForm(string.type.subKind));
    if (!fault) return;
    TextOut quoted = check.newText();
    quote(quoted, *fault);
    raise(check.world, fault->row, quoted.text().data());
}

void checkEnumerated(Check& check, const Value& enumerated)
{
    const VyrTypeEntry& type = enumerated.type;
    const EnumTable enumerators = enumTable(check.table, type);
    const std::int64_t number =
        enumerated.kind().isSigned ? enumerated.signedAt(0, type.lenWidth) : static_cast<std::int64_t>(enumerated.length());

    // The last enumerator of an addition stands for all that are not known.
    std::span<const std::int32_t> additions = enumerators.extension.values;
    if (!additions.empty()) additions = additions.first(additions.size() - 1);
    const auto among = [&](std::span<const std::int32_t> values) {
        return std::ranges::find(values, static_cast<std::int32_t>(number)) != values.end();
    };
    const auto count = static_cast<std::int64_t>(enumerators.root.values.size() + additions.size());
    const bool isKnown = check.table.flags & VYR_TABLE_ENUM_INDEXES ? number >= 0 && number < count
                                                                    : among(enumerators.root.values) || among(additions);
    if (!isKnown) raise(check.world, Row::notAmongEnumerated, number);
}

// ---- The walk ----

class TypeWalker
{
public:
    explicit TypeWalker(Check& check) : check_{check}, world_{check.world}, table_{check.table} {}

    // block: what the place lies in, for user functions.
    void walk(const VyrTypeEntry& type, const std::uint8_t* place, const std::uint8_t* block)
    {
        if (nothingToCheck(check_, type) || liesInOnlyRange(type, place)) return;
        Frame frame{world_, type};
        const Operand operand{valueIn(world_, type, place), type, false, place, block};
        const Value& value = operand.value;
        if (!value) raise(world_, Row::nullInInput);
        if (isBound(type) && walkBoundContents(value)) return;
        if (!check_.userFunctionsOnly && alwaysPasses(type)) return;

        const bool isScope = !check_.userFunctionsOnly && type.flags & (VYR_TYPE_SCOPE | VYR_TYPE_ELEMENT_SCOPE);
        if (isScope) RelationScopes::begin(check_, type);
        walkParts(operand, frame, type.flags & VYR_TYPE_POINTER ? value.at : block);
        if (isScope && type.flags & VYR_TYPE_ELEMENT_SCOPE) RelationScopes::end(check_, type);

        if (value.kind().family == Family::encodedOid) checkEncodedOid(check_, value);
        if (isIri(type)) checkIriText(check_, value);
        if (isConstrained(type)) checkOwnList(operand);
        if (isInPlace(value) && value.length() > roomInPlace(type)) raise(world_, Row::sizeExceeded, value.length());
        if (type.kind == VYR_KIND_OPEN_TYPE && !isConstrained(type)) checkOpenType(value);
        if (!check_.userFunctionsOnly) checkBuiltIn(value);
        if (isScope && !(type.flags & VYR_TYPE_ELEMENT_SCOPE)) RelationScopes::end(check_, type);
    }

private:
    // Most constraints are a single range of an INTEGER in place. Whatever is not in order is looked at once more, for the
    // message.
    bool liesInOnlyRange(const VyrTypeEntry& type, const std::uint8_t* place) const
    {
        if (kindInfo(type).family != Family::integer || type.flags & VYR_TYPE_POINTER || check_.userFunctionsOnly) return false;
        const VyrConstraintNode& node = firstNode(type.constraint);
        if (kindOf(node) != ConstraintKind::range || operatorOf(node) != ConstraintOperator::last) return false;
        const std::uint8_t* const bounds = addressIn(node);
        const int width = type.lenWidth;
        if (!kindInfo(type).isSigned) {
            const std::uint64_t number = loadUnsigned(place, width);
            return loadUnsigned(bounds, width) <= number && number <= loadUnsigned(bounds + width, width);
        }
        const std::int64_t number = loadSigned(place, width);
        return loadSigned(bounds, width) <= number && number <= loadSigned(bounds + width, width);
    }

    // ---- Parts ----

    void walkParts(const Operand& operand, Frame& frame, const std::uint8_t* block)
    {
        const Value& value = operand.value;
        switch (value.kind().family) {
            case Family::structure:
                if (nothingInParts(value.type)) return;
                for (const Component component : Components{value}) walkComponent(component, frame, block);
                return;
            case Family::choice:
                if (const Component chosen = chosenAlternative(value); chosen.field) walkComponent(chosen, frame, block);
                return;
            case Family::setOf:
            case Family::sequenceOf: return walkElements(operand, frame, block);
            case Family::containing: return walkContaining(value, frame, block);
            default: return;
        }
    }

    static bool nothingInParts(const VyrTypeEntry& type) { return type.kind != VYR_KIND_SET && type.kind != VYR_KIND_SEQUENCE; }

    void walkComponent(const Component& component, Frame& frame, const std::uint8_t* block)
    {
        const VyrFieldEntry& field = *component.field;
        if (component.state == Component::State::removed) return;
        if (field.flags & VYR_FIELD_REFERENCED && check_.scopes) {
            const Value value = component.present() ? component.value() : defaultOf(world_, field);
            check_.scopes->note(static_cast<std::uint16_t>(&field - table_.fields), value.at);
        }
        if (!component.present()) return;
        frame.descend(field, component.number);
        walk(*component.type, component.place, block);
    }

    void walkElements(const Operand& operand, Frame& frame, const std::uint8_t* block)
    {
        const Value& list = operand.value;
        const Elements elements{list};
        if (nothingToCheck(check_, elements.elementType()) || !mayHaveElements(operand)) return;
        const KindInfo& info = list.kind();
        const std::uint8_t* const array = elements.begin() != elements.end() ? elements.begin().place() : nullptr;
        std::int64_t number = 0;
        for (auto element = elements.begin(); element != elements.end(); ++element) {
            frame.descendToElement(++number);
            const std::uint8_t* const node = element.place() - list.type.dataOffset;
            walk(elements.elementType(), element.place(), isInPlace(list) ? block : info.links == Links::none ? array : node);
        }
    }

    static bool isInPlace(const Value& list) { return list.kind().isList() && list.kind().form == Form::varying; }

    // An array in place whose count its SIZE refuses has no elements that could be trusted. The list's own constraints say so.
    bool mayHaveElements(const Operand& operand)
    {
        const Value& list = operand.value;
        if (!isInPlace(list)) return true;
        if (list.length() > roomInPlace(list.type)) return false;
        if (!isConstrained(list.type) || list.type.flags & VYR_TYPE_EXTENSIBLE) return true;
        const VyrConstraintNode* node = &firstNode(list.type.constraint);
        // Only a SIZE that must hold says so: beside a union another part may allow the count.
        const auto mustHold = [&node] {
            return operatorOf(*node) == ConstraintOperator::last || operatorOf(*node) == ConstraintOperator::intersection;
        };
        while (kindOf(*node) == ConstraintKind::nested && mustHold()) node = &firstNode(indexIn(*node));
        if (kindOf(*node) != ConstraintKind::size || !mustHold()) return true;
        check_.begin();
        return checkSize(check_, operand, *node);
    }

    const VyrConstraintNode& firstNode(std::size_t list) const { return table_.constraints[skipMarkers(table_, list)]; }

    // The decoded form counts. The encoded one is looked at too, unless it has been given up.
    void walkContaining(const Value& value, Frame& frame, const std::uint8_t* block)
    {
        const ContainedParts parts = containedParts(table_, value.type);
        const std::uint8_t* decoded = nullptr;
        if (parts.decoded) {
            const VyrTypeEntry& type = table_.types[parts.decoded->type];
            decoded = value.follow(parts.decoded->offset, placeSize(type));
            if (decoded) {
                const InContents contents{world_, parts};
                frame.descend(*parts.decoded, 2);
                walk(type, decoded, decoded);
            }
        }
        const VyrTypeEntry& type = table_.types[parts.encoded->type];
        const std::uint8_t* const place = value.at + parts.encoded->offset;
        if (decoded && formOf(type) == Form::pointer && !loadPointer(place + type.dataOffset)) return;
        frame.descend(*parts.encoded, 1);
        walk(type, place, block);
    }

    // ---- Open types ----

    // Always of the one type that the specification names.
    static bool isBound(const VyrTypeEntry& type)
    {
        return type.kind == VYR_KIND_OPEN_TYPE_REF_A || type.kind == VYR_KIND_OPEN_TYPE_REF_B;
    }

    bool walkBoundContents(const Value& value)
    {
        if (!(check_.flags & DEFER)) return false;
        const std::uint8_t* const decoded = openTypeParts(value).decoded;
        if (!decoded) return false;
        const VyrTypeEntry* const type = findContentsPdu(world_, table_, value.type.index);
        if (!type) raise(world_, Row::badOpenTypePdu, value.type.index);
        const std::uint8_t* const place = value.mapped(decoded, placeSize(*type));
        walk(*type, place, place);
        return true;
    }

    void checkOpenType(const Value& value)
    {
        const OpenTypeParts parts = openTypeParts(value);
        if (parts.pdu != 0 && parts.decoded) checkContents(check_, value, parts.pdu, parts.decoded);
    }

    // ---- The type itself ----

    void checkOwnList(const Operand& operand)
    {
        check_.begin();
        if (!meetsList(check_, operand, operand.value.type.constraint)) check_.raisePending();
    }

    void checkBuiltIn(const Value& value)
    {
        const VyrTypeEntry& type = value.type;
        if (value.kind().family == Family::enumerated && isListed(check_, type)) checkEnumerated(check_, value);

        // Texts in files and other objects are not read for this.
        const bool hasOctets = !(type.flags & VYR_TYPE_OBJECT_HANDLE) || world_.block->state & VYR_STATE_STORED_ENCODING;
        if (!hasBuiltInAlphabet(type) || !hasOctets) return;
        check_.begin();
        if (!checkBuiltInAlphabet(check_, value)) check_.raisePending();
    }

    Check& check_;
    VyrGlobal& world_;
    const VyrControlTable& table_;
};

} // namespace

bool alwaysPasses(const VyrTypeEntry& type)
{
    if (kindInfo(type).isSegmented()) return true;
    if (type.kind == VYR_KIND_REAL_MIXED) return true;
    if (!isCharacterString(type)) return false;
    switch (type.subKind) {
        case objectDescriptor:
        case teletexString:
        case videotexString:
        case utcTime:
        case generalizedTime:
        case graphicString:
        case generalString: return true;
        default: return false;
    }
}

void checkValue(Check& check, const VyrTypeEntry& type, const std::uint8_t* place)
{
    TypeWalker{check}.walk(type, place, place);
}

} // namespace vyr

/*
 * Turns a Type, an ASN.1 type together with the shape of the C++ type that holds it, into its
 * entry in the control table. typeEntry fills what doesn't depend on the kind, describe hands the
 * entry to the function for the ASN.1 type, and constrain finishes it. Those functions choose the
 * kind from the shape and answer false when the shape can't hold the type; by then the entry may
 * be half filled, so the answer decides. Names, values and fields go into the builder's shared
 * records, and the entry keeps their indices. Types inside other types go back through the builder
 * by t.index or t.requirePdu.
 */
#include "tests/support/table_entries.hpp"

#include <algorithm>
#include <iterator>

#include "tests/support/table_bounds.hpp"
#include "tests/support/table_builder.hpp"
#include "tests/support/table_fields.hpp"
#include "tests/support/table_tags.hpp"

namespace vyr::test {

namespace {

bool isNumber(const Shape& shape) { return shape.form == Form::signedNumber || shape.form == Form::unsignedNumber; }
// Takes a null pointer too, as a shape need not have an element.
bool isOctet(const Shape* shape) { return shape && isNumber(*shape) && shape->size == 1; }

// Characters up to a NUL: in an array, or anywhere behind a pointer.
bool isText(const Type& type)
{
    // Behind a pointer the shape is that of the octet itself, so isPointer is what tells a text
    // from a single small number.
    return type.shape->form == Form::array ? isOctet(type.shape->element) : type.isPointer && isOctet(type.shape);
}

// ---- Strings ----

struct StringKinds
{
    // 0 means that no kind exists. Rows below leave members out to say so, and describeString then
    // refuses the shape.
    int counted = 0, varying = 0, array = 0;
};

// The kinds of a string in one piece, in linked segments, in doubly linked segments.
struct StringRow
{
    Asn1 type;
    StringKinds whole, linked, doublyLinked;
};

// describeString uses the row it finds without a check, so each type passed to it needs a row
// here. Empty braces stand for strings that can't come in segments; a huge INTEGER can only be
// counted.
constexpr StringRow stringRows[] = {
    {Asn1::bitString,
     {VYR_KIND_BIT_STRING_UNBND, VYR_KIND_BIT_STRING_VARYING, VYR_KIND_BIT_STRING_PAD},
     {VYR_KIND_BIT_STRING_LINK_UNBND, VYR_KIND_BIT_STRING_LINK_VARYING},
     {VYR_KIND_BIT_STRING_DLINK_UNBND, VYR_KIND_BIT_STRING_DLINK_VARYING}},
    {Asn1::octetString,
     {VYR_KIND_OCTET_STRING_UNBND, VYR_KIND_OCTET_STRING_VARYING},
     {VYR_KIND_OCTET_STRING_LINK_UNBND, VYR_KIND_OCTET_STRING_LINK_VARYING},
     {VYR_KIND_OCTET_STRING_DLINK_UNBND, VYR_KIND_OCTET_STRING_DLINK_VARYING}},
    {Asn1::restrictedString,
     {VYR_KIND_CHAR_STRING_UNBND, VYR_KIND_CHAR_STRING_VARYING, VYR_KIND_CHAR_STRING_NLLTRM},
     {VYR_KIND_CHAR_STRING_LINK_UNBND, VYR_KIND_CHAR_STRING_LINK_VARYING, VYR_KIND_CHAR_STRING_LINK_NLLTRM},
     {VYR_KIND_CHAR_STRING_DLINK_UNBND, VYR_KIND_CHAR_STRING_DLINK_VARYING, VYR_KIND_CHAR_STRING_DLINK_NLLTRM}},
    {Asn1::any, {VYR_KIND_ANY_UNBND, VYR_KIND_ANY_VARYING}, {VYR_KIND_ANY_LINK}, {VYR_KIND_ANY_DLINK}},
    {Asn1::objectIdentifier, {VYR_KIND_OBJID_ENCODED, VYR_KIND_OBJID_ENCODED}, {}, {}},
    {Asn1::relativeOid, {VYR_KIND_RELATIVE_OID_ENCODED, VYR_KIND_RELATIVE_OID_ENCODED}, {}, {}},
    {Asn1::integer, {VYR_KIND_HUGE_INTEGER}, {}, {}},
};

int kindOfPiece(const StringKinds& kinds, const Shape& piece)
{
    // A piece of anything wider than octets has no kind here; wide characters are dealt with
    // before, in describeCharacters.
    if (!isOctet(piece.element)) return 0;
    switch (piece.form) {
        case Form::counted: return kinds.counted;
        // Whether the room is fixed or trails behind the length makes no difference to the kind,
        // only to the bound.
        case Form::varying:
        case Form::trailing: return kinds.varying;
        case Form::array: return kinds.array;
        default: return 0;
    }
}

// Kind, length and data of any string. bound becomes the room for units in place, a NUL included.
bool describeString(const Type& type, Asn1 asn1, VyrTypeEntry& entry)
{
    const Shape& shape = *type.shape;
    // In a list the shape is that of the node and its element that of the piece in the node;
    // otherwise the string is its own piece.
    const bool isSegmented = shape.form == Form::list || shape.form == Form::doubleList;
    const Shape& piece = isSegmented ? *shape.element : shape;
    const StringRow& row = *std::find_if(std::begin(stringRows), std::end(stringRows),
                                         [asn1](const StringRow& candidate) { return candidate.type == asn1; });
    const StringKinds& kinds = shape.form == Form::list         ? row.linked
                               : shape.form == Form::doubleList ? row.doublyLinked
                                                                : row.whole;
    entry.kind = static_cast<std::uint32_t>(kindOfPiece(kinds, piece));
    entry.lenWidth = piece.lengthWidth != 0 ? piece.lengthWidth : 4; // bounds need one anyway
    // Two offsets add up for a segment: a piece 8 octets into its node with data 4 octets into the
    // piece gives 12. Without segments shape and piece are the same, and multiplying by false
    // keeps the 4 from counting twice.
    entry.dataOffset = static_cast<std::uint16_t>(shape.dataOffset * isSegmented + piece.dataOffset);
    // A capacity of 0 means no room in place, and bound keeps the -1 from typeEntry.
    if (piece.capacity != 0) entry.bound = static_cast<std::int32_t>(piece.capacity);
    return entry.kind != 0;
}

bool describeCharacters(const Type& type, VyrTypeEntry& entry)
{
    const Shape& shape = *type.shape;
    entry.subKind = type.universalTag;
    // Counted strings of wider elements hold one whole character per element, so they need no row
    // in stringRows.
    if (shape.form == Form::counted && !isOctet(shape.element)) {
        entry.kind = shape.element->size == 2 ? VYR_KIND_BMP_STRING : VYR_KIND_UNIVERSAL_STRING;
        entry.lenWidth = shape.lengthWidth;
        entry.dataOffset = shape.dataOffset;
        // The kind above was chosen by "2 or not 2"; this check refuses the other widths, and
        // elements that are no numbers.
        return isNumber(*shape.element) && (shape.element->size == 2 || shape.element->size == 4);
    }
    // Has to come before describeString, which would take a char array as well but knows nothing
    // of padding.
    if (isText(type)) {
        entry.kind = type.isPadded ? VYR_KIND_CHAR_STRING_PAD : VYR_KIND_CHAR_STRING_NLLTRM;
        entry.lenWidth = 4;
        // The NUL is part of the room: char[9] gives 9, while a char* has no capacity and stays
        // unbounded.
        if (shape.capacity != 0) entry.bound = static_cast<std::int32_t>(shape.capacity);
        return true;
    }
    return describeString(type, Asn1::restrictedString, entry);
}

bool describeBits(const Type& type, VyrTypeEntry& entry)
{
    // The bits lie in the integer itself, so its size takes the place of a length and gives the
    // bound: one octet has room for 8 bits.
    if (isNumber(*type.shape)) {
        entry.kind = VYR_KIND_BIT_STRING_INT;
        entry.lenWidth = static_cast<std::uint16_t>(entry.size);
        entry.bound = static_cast<std::int32_t>(8 * entry.size);
        return true;
    }
    const bool held = describeString(type, Asn1::bitString, entry);
    // describeString counted octets, but SIZE of a BIT STRING counts bits: 4 octets become 32. The
    // -1 for no bound must not be multiplied.
    if (entry.bound >= 0) entry.bound *= 8;
    return held;
}

// ---- Numbers ----

// The named values of an ENUMERATED, an INTEGER or a BIT STRING: their number, an array of them, the names.
template <class T>
std::uint16_t valueTable(TableRecords& records, const std::vector<NamedNumber>& named)
{
    const std::vector<T> numbers = [&named] {
        std::vector<T> all;
        for (const NamedNumber& one : named) all.push_back(static_cast<T>(one.number));
        return all;
    }();
    const bool withNames = (records.flags & VYR_TABLE_ENUM_NAMES) != 0;
    // All slots are taken at once so that they lie together: the number of values, the address of
    // their array, then the names if the table has them. Three values take 5 slots with names and
    // 2 without.
    const std::uint16_t slot = records.values.grow(2 + (withNames ? named.size() : 0));
    records.values[slot] = named.size();
    records.values[slot + 1] = records.address(numbers.data(), numbers.size());
    for (std::size_t i = 0; withNames && i < named.size(); ++i)
        records.values[slot + 2 + i] = reinterpret_cast<std::uintptr_t>(records.text(named[i].name));
    return slot;
}

// Named numbers and named bits, in integers as wide as the value's own or its length.
bool nameValues(TableRecords& records, const Type& type, VyrTypeEntry& entry)
{
    // With nothing named index stays 0.
    if (type.namedNumbers.empty()) return true;
    // Needs the lenWidth that describeInteger or describeBits has set, so it must run after them.
    switch (entry.lenWidth) {
        case 0: // a fixed BIT STRING has no length
        case 1: entry.index = valueTable<std::int8_t>(records, type.namedNumbers); break;
        case 2: entry.index = valueTable<std::int16_t>(records, type.namedNumbers); break;
        case 4: entry.index = valueTable<std::int32_t>(records, type.namedNumbers); break;
        default: entry.index = valueTable<std::int64_t>(records, type.namedNumbers); break;
    }
    // Nothing can fail here; the answer lets describe chain the call behind && so that it runs
    // only for a shape that fits.
    return true;
}

bool describeInteger(const Type& type, VyrTypeEntry& entry)
{
    const Shape& shape = *type.shape;
    if (!isNumber(shape)) {
        if (!describeString(type, Asn1::integer, entry)) return false;
        // For a huge INTEGER bound tells how to read the octets and not how many there are: 0 for
        // a magnitude, -1 for a number with a sign.
        entry.bound = type.isMagnitude ? 0 : -1;
        return true;
    }
    entry.kind = shape.form == Form::signedNumber ? VYR_KIND_INTEGER : VYR_KIND_INTEGER_UNSIGNED;
    entry.lenWidth = static_cast<std::uint16_t>(shape.size);
    return true;
}

bool describeEnumerated(TableRecords& records, const Type& type, VyrTypeEntry& entry)
{
    const Shape& shape = *type.shape;
    if (!isNumber(shape)) return false;
    entry.kind = shape.form == Form::signedNumber ? VYR_KIND_ENUMERATED : VYR_KIND_ENUMERATED_UNSIGNED;
    entry.lenWidth = static_cast<std::uint16_t>(shape.size);

    // PER counts the root in the order of its values (X.691 14.1).
    const Parts& parts = *type.parts;
    // A copy, since sorting must not change the order in the Type.
    std::vector<NamedNumber> root = parts.root;
    std::ranges::sort(root, {}, &NamedNumber::number);
    if (!parts.isExtensible) {
        entry.flags |= VYR_TYPE_SIZE_BOUNDED; // no other value is one
        entry.index = valueTable<std::int32_t>(records, root);
        return true;
    }
    // The last addition stands for all that a newer version may send.
    const std::int64_t last = std::int64_t{1} << (8 * std::min(shape.size, 4u) - 1);
    std::vector<NamedNumber> additions = parts.additions;
    // The greatest value that the C++ type holds, but at most that of 32 bits: 127 for one octet,
    // 32767 for two, 2147483647 for four or eight. One less than a power of two is taken from 64
    // bits because 1 << 31 would not fit 32.
    additions.push_back({"unknown", static_cast<std::int32_t>(last - 1)});
    entry.flags |= VYR_TYPE_EXTENSIBLE | VYR_TYPE_EXTENSION_ENUM;
    // Only the root's slot is kept. The additions are found by stepping over the root's table, so
    // nothing may add to the records' values between these two calls.
    entry.index = valueTable<std::int32_t>(records, root);
    valueTable<std::int32_t>(records, additions); // right behind it
    return true;
}

bool describeReal(const Type& type, VyrTypeEntry& entry)
{
    const Shape& shape = *type.shape;
    if (shape.form == Form::floating) {
        entry.kind = VYR_KIND_REAL;
        entry.lenWidth = static_cast<std::uint16_t>(shape.size);
        return true;
    }
    if (shape.form == Form::mixedReal) {
        entry.kind = VYR_KIND_REAL_MIXED;
        entry.lenWidth = shape.lengthWidth;
        entry.dataOffset = shape.dataOffset;
        return true;
    }
    // Whatever is left must be decimal text; isText decides at the end whether it is.
    entry.kind = VYR_KIND_REAL_DECIMAL;
    entry.lenWidth = sizeof(void*); // of the texts that bound it
    if (shape.capacity != 0) entry.bound = static_cast<std::int32_t>(shape.capacity);
    return isText(type);
}

bool describeTime(const Type& type, VyrTypeEntry& entry)
{
    if (type.shape->form == Form::time) {
        entry.kind = type.asn1 == Asn1::utcTime ? VYR_KIND_UTCTIME : VYR_KIND_GENERALIZEDTIME;
        // Of the types that come here, only UTCTime and GeneralizedTime can lie in memory as a
        // broken-down time. The others must be text.
        return type.asn1 != Asn1::time;
    }
    // As text, the two older types are plain character strings, told apart by the universal tag in
    // subKind.
    if (type.asn1 != Asn1::time) return describeCharacters(type, entry);

    // PER codes the text by its settings: a slot of its tables, and for DATE-TIME those of the two parts.
    struct Settings
    {
        // type is the universal tag. parts holds two slots in one number, the date's in the upper
        // octet and the time's in the lower.
        int type, slot, parts;
    };
    // DATE-TIME, tag 33, has slot 33 of its own and the parts 7 and 21, which are the slots of
    // DATE (31) and TIME-OF-DAY (32) in the same list. The search below takes for granted that the
    // tag is one of these five.
    constexpr Settings settings[] = {{14, 0, 0}, {31, 7, 0}, {32, 21, 0}, {33, 33, 7 << 8 | 21}, {34, 37, 0}};
    const auto row = std::find_if(std::begin(settings), std::end(settings),
                                  [&type](const Settings& candidate) { return candidate.type == type.universalTag; });
    entry.kind = VYR_KIND_TIME;
    entry.subKind = type.universalTag;
    entry.lenWidth = 4;
    entry.count = static_cast<std::uint32_t>(row->slot);
    entry.index = static_cast<std::uint16_t>(row->parts);
    return isText(type);
}

bool describeOid(const Type& type, VyrTypeEntry& entry)
{
    const Shape& shape = *type.shape;
    // Octets mean that the value is held as it is encoded, which is a matter for stringRows. Any
    // other element is one arc of the identifier.
    if (!shape.element || isOctet(shape.element)) {
        return shape.element && shape.form != Form::array && describeString(type, type.asn1, entry);
    }
    const bool isLinked = shape.form == Form::list;
    entry.kind = isLinked ? VYR_KIND_OBJID_LINK : shape.form == Form::counted ? VYR_KIND_OBJID_UNBND : VYR_KIND_OBJID_ARRAY;
    // The size of one arc, here and in lenWidth; the number of arcs is limited by bound.
    entry.count = shape.element->size;
    entry.lenWidth = static_cast<std::uint16_t>(shape.element->size);
    entry.dataOffset = shape.dataOffset;
    if (shape.capacity != 0) entry.bound = static_cast<std::int32_t>(shape.capacity);
    // Separate arcs are for OBJECT IDENTIFIER alone; a RELATIVE-OID must be held encoded. Unless
    // the arcs are linked, their count must be a two-octet number.
    return type.asn1 == Asn1::objectIdentifier && isNumber(*shape.element) && (isLinked || shape.lengthWidth == 2);
}

// ---- Types of other types ----

bool describeOpenType(TableBuilder& t, const Type& type, VyrTypeEntry& entry)
{
    const Shape& shape = *type.shape;
    entry.kind = VYR_KIND_OPEN_TYPE;
    entry.lenWidth = shape.lengthWidth;
    // count packs three numbers: the length's width from bit 0, the offset from bit 8, the
    // capacity from bit 16. Width 4, offset 8 and capacity 2 give 0x20804.
    if (shape.form == Form::describedOpenType)
        entry.count = shape.lengthWidth | std::uint32_t{shape.dataOffset} << 8 | shape.capacity << 16;
    // A deferred type looks like an open type in memory but takes its kind from the Type's own
    // number, and its index is that of the PDU made for the type it holds.
    if (type.asn1 == Asn1::deferred) {
        const Type& held = type.parts->types.front();
        entry.kind = static_cast<std::uint32_t>(type.parts->number);
        entry.index = static_cast<std::uint16_t>(t.requirePdu(held));
        // Bit 0: an implicit tag stands in place of the held type's outermost one.
        entry.dataOffset = !type.taggings.empty() && !type.taggings.front().isExplicit && !tagsOf(held).empty();
    }
    return shape.form == Form::openType || shape.form == Form::describedOpenType;
}

bool describeContaining(TableBuilder& t, const Type& type, VyrTypeEntry& entry)
{
    const Shape& shape = *type.shape;
    const Type& contained = type.parts->types[1];
    // With a decoded value beside it the string is only a part of the shape, its element;
    // otherwise the whole shape is the string.
    const bool hasDecoded = shape.form == Form::contained;
    const Type string = type.parts->types[0].heldIn(hasDecoded ? *shape.element : shape);
    entry.kind = VYR_KIND_CONTAINING;
    entry.bound = type.parts->number;
    entry.count = hasDecoded ? 2 : 1;
    // No length is meant here: the member carries the PDU index of the contained type.
    entry.lenWidth = static_cast<std::uint16_t>(t.requirePdu(contained));
    // Both fields are taken before any t.index below, which may add fields for the inner types and
    // so part them.
    entry.index = t.records().fields.grow(entry.count);
    t.records().fields[entry.index].type = t.index(string);
    t.records().fields[entry.index].presenceBit = -1;
    if (hasDecoded) {
        VyrFieldEntry& field = t.records().fields[entry.index + 1];
        field.offset = shape.dataOffset;
        field.type = t.index(contained); // the pointer leads to a value like that of a PDU
        field.presenceBit = -1;
    }
    return shape.form == Form::contained || shape.form == Form::counted;
}

bool describeList(TableBuilder& t, const Type& type, VyrTypeEntry& entry)
{
    const Shape& shape = *type.shape;
    const bool isSet = type.asn1 == Asn1::setOf;
    entry.lenWidth = shape.lengthWidth != 0 ? shape.lengthWidth : 4; // bounds need one anyway
    entry.dataOffset = shape.dataOffset;
    if (shape.capacity != 0) entry.bound = static_cast<std::int32_t>(shape.capacity);
    switch (shape.form) {
        case Form::counted: entry.kind = isSet ? VYR_KIND_SET_OF_UNBND : VYR_KIND_SEQUENCE_OF_UNBND; break;
        case Form::varying:
        // Both forms have their elements in place behind the count; only a capacity, if there is
        // one, sets a bound.
        case Form::trailing: entry.kind = isSet ? VYR_KIND_SET_OF_ARRAY : VYR_KIND_SEQUENCE_OF_ARRAY; break;
        case Form::list: entry.kind = isSet ? VYR_KIND_SET_OF_LINK : VYR_KIND_SEQUENCE_OF_LINK; break;
        case Form::doubleList: entry.kind = isSet ? VYR_KIND_SET_OF_DLINK : VYR_KIND_SEQUENCE_OF_DLINK; break;
        case Form::headedList:
            entry.kind = isSet ? VYR_KIND_SET_OF_DLINK_HDR : VYR_KIND_SEQUENCE_OF_DLINK_HDR;
            // This kind needs more of the whole table than its own entry, so the records are told.
            t.records().usesExtParms = true;
            break;
        default: return false;
    }
    // The shape's element is the C++ type of one element, so the ASN.1 element type is described
    // as held in that.
    const Type element = type.parts->types.front().heldIn(*shape.element);
    entry.count = shape.element->size;
    entry.index = t.index(element);
    if (!type.parts->elementName.empty()) {
        VyrFieldEntry named{};
        named.type = entry.index;
        named.flags = VYR_FIELD_NAMED;
        named.valueSlot = t.records().values.add(reinterpret_cast<std::uintptr_t>(t.records().text(type.parts->elementName)));
        // One more than the field's index, because 0 has to mean that the elements have no name:
        // field 0 is written as 1.
        entry.subKind = t.records().fields.add(named) + 1u;
    }
    return true;
}

bool describeStructure(TableBuilder& t, const Type& type, VyrTypeEntry& entry)
{
    // The components must be placed first: count, first field, tag lists and additions below are
    // all results of that.
    const Parts::Place& place = placeComponents(t, type);
    switch (type.asn1) {
        case Asn1::sequence: entry.kind = VYR_KIND_SEQUENCE; break;
        case Asn1::set: entry.kind = VYR_KIND_SET; break;
        case Asn1::embeddedPdv: entry.kind = VYR_KIND_EMBEDDED_PDV; break;
        case Asn1::characterString: entry.kind = VYR_KIND_CHARACTER_STRING; break;
        case Asn1::objectField: entry.kind = VYR_KIND_OBJECT_FIELD; break;
        // describe sends every type without a case of its own here, so CHOICE is what remains
        // after the others.
        default: entry.kind = VYR_KIND_CHOICE; break;
    }
    entry.lenWidth = type.shape->lengthWidth;
    entry.count = place.count;
    entry.index = place.firstField;
    entry.dataOffset = place.dataOffset;
    entry.subKind = place.tagLists;
    // Structures have no size to limit, so bound holds the number of extension additions and is 0,
    // not -1, when there are none.
    entry.bound = place.additions;
    if (place.isExtensible) entry.flags |= VYR_TYPE_EXTENSIBLE;
    if (place.additions != 0) entry.flags |= VYR_TYPE_ADDITIONS;
    // A CHOICE must also have a length width in its shape; the other structures do without.
    return type.shape->form == Form::structure && (type.asn1 != Asn1::choice || entry.lenWidth != 0);
}

bool describe(TableBuilder& t, const Type& type, VyrTypeEntry& entry)
{
    switch (type.asn1) {
        case Asn1::boolean:
            entry.kind = VYR_KIND_BOOLEAN;
            entry.lenWidth = 1;
            return isOctet(type.shape);
        case Asn1::null: entry.kind = VYR_KIND_NULL; return isOctet(type.shape);
        // A type field holds the index of a type, for which two octets are needed, no more and no
        // less.
        case Asn1::typeField: entry.kind = VYR_KIND_TYPE_FIELD; return isNumber(*type.shape) && entry.size == 2;
        // The names come second, as their integers take the width that the first call finds.
        case Asn1::integer: return describeInteger(type, entry) && nameValues(t.records(), type, entry);
        case Asn1::enumerated: return describeEnumerated(t.records(), type, entry);
        case Asn1::real: return describeReal(type, entry);
        case Asn1::bitString: return describeBits(type, entry) && nameValues(t.records(), type, entry);
        case Asn1::octetString:
        case Asn1::any: return describeString(type, type.asn1, entry);
        case Asn1::restrictedString: return describeCharacters(type, entry);
        case Asn1::objectIdentifier:
        case Asn1::relativeOid: return describeOid(type, entry);
        case Asn1::utcTime:
        case Asn1::generalizedTime:
        case Asn1::time: return describeTime(type, entry);
        case Asn1::openType:
        case Asn1::deferred: return describeOpenType(t, type, entry);
        case Asn1::containing: return describeContaining(t, type, entry);
        case Asn1::sequenceOf:
        case Asn1::setOf: return describeList(t, type, entry);
        default: return describeStructure(t, type, entry);
    }
}

} // namespace

VyrTypeEntry typeEntry(TableBuilder& t, const Type& type)
{
    VyrTypeEntry entry{};
    // 0 is a bound that a type can have, so "none" needs a number of its own. The functions below
    // leave it alone where the C++ type sets no limit.
    entry.bound = -1;
    // Before describe, which reads the size for bits in an integer and for type fields.
    entry.size = type.shape->size;
    entry.tagIndex = t.records().tagList(tagsOf(type));
    entry.name = type.name.empty() ? nullptr : t.records().text(type.name);
    // Assigned here and only added to in describe, so this has to stay ahead of it.
    entry.flags = static_cast<std::uint16_t>(type.flags | (type.isPointer ? VYR_TYPE_POINTER : 0) |
                                             (type.name.empty() ? VYR_TYPE_NO_NAME : 0));
    if (!describe(t, type, entry)) cannot("no kind holds such a type in this C++ type");
    // Last, because the data of constraints depends on the finished entry: numbers are written as
    // the type holds them, and a SIZE is weighed against the room already in bound, so that 8
    // octets of room with SIZE (1..4) end as 4.
    constrain(t, type, entry);
    return entry;
}

} // namespace vyr::test

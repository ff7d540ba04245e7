#include "fuzz/random_types.hpp"

#include <algorithm>
#include <string>
#include <vector>

namespace vyr::fuzz {
namespace {

using namespace vyr::test;

// Whatever a part is, it lies well at a multiple of 8.
constexpr std::uint32_t aligned(std::size_t offset) { return static_cast<std::uint32_t>((offset + 7) / 8 * 8); }

bool hasNoTag(const Type& type) { return type.universalTag == 0 && type.taggings.empty(); }

} // namespace

Type RandomTypes::make(int depth)
{
    const std::uint32_t what = random_.below(4);
    const bool isChoice = what == 0;
    const bool isExtensible = random_.chance(30);
    const std::uint32_t count = random_.below(7) + isChoice;
    const std::uint32_t firstAddition = isExtensible ? random_.below(count + 1) + isChoice : count + 1;

    // The presence map or the selector comes first.
    std::vector<Field> fields;
    std::uint32_t size = 8;
    for (std::uint32_t i = 0; i < count; ++i) {
        if (i == firstAddition) fields.push_back(table_.more());
        Type type = part(depth - 1);
        type = hasNoTag(type) || random_.chance(20) ? type.explicitTag(static_cast<int>(i))
                                                    : type.implicitTag(static_cast<int>(i));
        Field field;
        field.name = std::string{"f"}.append(std::to_string(i));
        field.flags = VYR_FIELD_NAMED;
        field.offset = isChoice ? 8 : size;
        if (!isChoice && (i >= firstAddition || random_.chance(30))) {
            if (random_.chance(70)) field.flags |= VYR_FIELD_OPTIONAL;
            field.presence = Presence{0x80000000U >> i};
        }
        const std::uint32_t end = field.offset + aligned(type.isPointer ? sizeof(void*) : type.shape->size);
        field.type = std::move(type);
        fields.push_back(std::move(field));
        size = std::max(size, end);
    }
    if (isExtensible && firstAddition >= count) fields.push_back(table_.more());

    const Shape& shape = keep({Form::structure, size, static_cast<std::uint16_t>(isChoice ? 2 : 4)});
    constexpr Asn1 kinds[] = {Asn1::choice, Asn1::set, Asn1::sequence, Asn1::sequence};
    constexpr int tags[] = {0, 17, 16, 16};
    return table_.structure(kinds[what], tags[what], std::string{"T"}.append(std::to_string(shapes_.size())), shape)
        .fields(std::move(fields));
}

Type RandomTypes::part(int depth)
{
    if (depth > 0 && random_.chance(40)) return behindPointer(random_.chance(50) ? make(depth) : list(depth));
    return simple();
}

Type RandomTypes::behindPointer(const Type& type)
{
    if (type.isPointer || random_.chance(60)) return type;
    return type.heldIn(keep({Form::pointer, sizeof(void*), 0, 0, 0, type.shape}));
}

Type RandomTypes::list(int depth)
{
    const Type element = part(depth - 1);
    const Shape& held = element.isPointer ? keep({Form::pointer, sizeof(void*), 0, 0, 0, element.shape}) : *element.shape;
    const Type type = random_.chance(50) ? table_.setOf(element) : table_.sequenceOf(element);
    using Array = Counted<std::uint64_t>;
    switch (random_.below(3)) {
        case 0: return type.heldIn(keep({Form::counted, sizeof(Array), 4, offsetof(Array, elements), 0, &held}));
        case 1: return type.heldIn(keep({Form::list, sizeof(void*), 0, aligned(sizeof(void*)), 0, &held}));
        default: return type.heldIn(keep({Form::doubleList, sizeof(void*), 0, aligned(2 * sizeof(void*)), 0, &held}));
    }
}

Type RandomTypes::simple()
{
    using Octets = Counted<std::uint8_t>;
    using Octets8 = Varying<std::uint8_t, 8>;
    const TableBuilder& t = table_;
    const Type types[] = {
        t.integer().as<std::int8_t>(),
        t.integer().as<std::int32_t>(),
        t.integer().as<std::int64_t>(),
        t.integer().range(0, 65535).as<std::uint16_t>(),
        t.integer().as<Octets>(),
        t.boolean().as<std::uint8_t>(),
        t.null().as<std::uint8_t>(),
        t.real().as<double>(),
        t.real().as<char*>(),
        t.real().as<MixedReal>(),
        t.bitString().as<std::uint16_t>(),
        t.bitString().as<Octets>(),
        t.bitString().as<Octets8>(),
        t.bitString().as<Node<Octets>*>(),
        t.octetString().as<Octets>(),
        t.octetString().as<Octets8>(),
        t.octetString().as<Node<Octets8>*>(),
        t.octetString().as<DoubleNode<Octets>*>(),
        t.ia5String().as<char*>(),
        t.ia5String().as<char[6]>(),
        t.utf8String().as<Counted<char>>(),
        t.utf8String().as<Varying<char, 8>>(),
        t.printableString().as<Node<char[4]>*>(),
        t.bmpString().as<Counted<std::uint16_t>>(),
        t.universalString().as<Counted<std::uint32_t>>(),
        t.objectIdentifier().as<Varying<std::uint32_t, 4, std::uint16_t>>(),
        t.objectIdentifier().as<Counted<std::uint32_t, std::uint16_t>>(),
        t.objectIdentifier().as<Node<std::uint32_t>*>(),
        t.objectIdentifier().as<Octets>(),
        t.relativeOid().as<Octets8>(),
        t.utcTime().as<VyrTimeStruct>(),
        t.generalizedTime().as<VyrTimeStruct>(),
        t.generalizedTime().as<char*>(),
        t.any().as<Octets>(),
        t.any().as<Octets8>(),
        t.openType().as<VyrOpenTypeValue>(),
    };
    return types[random_.below(std::size(types))];
}

} // namespace vyr::fuzz

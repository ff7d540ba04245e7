// What the control table says beside the form of a value.
#include "core/model/facts.hpp"

#include <gtest/gtest.h>

#include <memory>

#include "core/model/components.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

class Facts : public ::testing::Test
{
protected:
    Facts() { world.mmPlainHandles = 1; }

    // The Value refers to the argument instead of holding a copy. A temporary such as 1.5
    // therefore lasts just to the end of the full expression, and a Value made from one must not
    // be stored.
    template <class T>
    Value read(const Type& type, const T& value)
    {
        world.walkTable = &types.table();
        return valueAt(world, types.entry(type.as<T>()), &value);
    }

    TableBuilder types;
    VyrGlobal world{};
};

// The first list of enumerated is the root and the second the extension. Each has its own values,
// with names at the same indexes.
TEST_F(Facts, Enumerators)
{
    const Type type = types.enumerated({{"red", 0}, {"green", 5}}, {{"blue", 9}});
    const VyrTypeEntry& entry = types.entry(type.as<std::int32_t>());
    const EnumTable table = enumTable(types.table(), entry);
    ASSERT_EQ(table.root.values.size(), 2U);
    // The index is a position in the list, not the number of the enumerator: position 1 holds 5.
    EXPECT_EQ(table.root.values[1], 5);
    ASSERT_FALSE(table.extension.values.empty());
    EXPECT_EQ(table.extension.values[0], 9);
    ASSERT_TRUE(table.root.names);
    EXPECT_STREQ(reinterpret_cast<const char*>(table.root.names[1]), "green");
    EXPECT_STREQ(reinterpret_cast<const char*>(table.extension.names[0]), "blue");

    // Without a second list there is no extension, and its values must come back empty.
    const EnumTable closed = enumTable(types.table(), types.entry(types.enumerated({{"only", 3}}).as<std::uint8_t>()));
    EXPECT_EQ(closed.root.values.size(), 1U);
    EXPECT_TRUE(closed.extension.values.empty());
}

// For named numbers and bits, index 0 means none. An ENUMERATED always has a table, and the first slot may hold it.
TEST_F(Facts, EnumeratorsInTheFirstSlot)
{
    VyrTypeEntry entry = types.entry(types.enumerated({{"red", 0}, {"green", 5}}).as<std::int32_t>());
    VyrControlTable table = types.table();
    // Moves the start of the values forward by the old index while that index becomes 0, so the
    // entry still reaches the same cells. With an index of 6, cell 6 becomes cell 0. Both objects
    // are copies; the table of the builder keeps its start.
    table.values += std::exchange(entry.index, 0);
    const auto values = enumTable(table, entry).root.values;
    EXPECT_EQ(std::vector(values.begin(), values.end()), (std::vector{0, 5}));
}

TEST_F(Facts, OpenTypesInEitherLayout)
{
    std::uint8_t encoding[3]{};
    int decoded = 0;
    const Type open = types.openType();
    const Type number = types.integer().as<std::int32_t>();
    // The type must have a PDU number of its own, here 2, for the cases in which the value does
    // not bring one.
    types.noPdu().pdu(number);
    const Type bound = types.deferred(number);
    const VyrOpenTypeValue standard{7, 3, encoding, &decoded};
    const DescribedOpenType<> described{7, {3, encoding}, &decoded};
    // This number does not fit an int. It has to end at INT32_MAX, because cutting it to 32 bits
    // would give -1, which looks like a legitimate negative number.
    const DescribedOpenType<std::uint64_t> wide{UINT64_MAX, {3, encoding}, &decoded};
    const VyrOpenTypeValue negative{-7, 3, encoding, &decoded};
    // Zero counts as no number: the result is then the number of the bound type, or 0 if there is
    // none.
    const VyrOpenTypeValue unnumbered{0, 3, encoding, &decoded};
    const struct
    {
        const char* what;
        Value value;
        int pdu;
    } cases[] = {
        {"standard", read(open, standard), 7},
        {"described", read(open, described), 7},
        {"a number beyond any PDU", read(open, wide), INT32_MAX},
        {"a negative number", read(open, negative), -7},
        {"no number", read(open, unnumbered), 0},
        {"no number, but the type has one", read(bound, unnumbered), 2},
        {"the value's number before the type's", read(bound, standard), 7},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // Both layouts must come out as the same parts, so the checks below do not depend on the
        // case.
        const OpenTypeParts parts = openTypeParts(c.value);
        EXPECT_EQ(parts.pdu, c.pdu);
        EXPECT_EQ(parts.length, 3U);
        EXPECT_EQ(parts.encoding, encoding);
        EXPECT_EQ(parts.decoded, reinterpret_cast<const std::uint8_t*>(&decoded));
    }
}

TEST_F(Facts, Containing)
{
    const Type number = types.integer().as<std::int32_t>();
    const Type type = types.containing(types.octetString(), number, VYR_PER_ALIGNED);
    // This form has room for the encoding and for the decoded value, so both parts must be found.
    const VyrTypeEntry& both = types.entry(type.as<Contained<std::int32_t>>());
    const ContainedParts parts = containedParts(types.table(), both);
    EXPECT_EQ(parts.rules, VYR_PER_ALIGNED);
    EXPECT_EQ(parts.pdu, types.pduNumber(number));
    EXPECT_EQ(types.table().types[parts.encoded->type].kind, VYR_KIND_OCTET_STRING_UNBND);
    ASSERT_TRUE(parts.decoded);
    EXPECT_EQ(parts.decoded->offset, offsetof(Contained<std::int32_t>, decoded));

    // The same type, but stored as the encoding alone: there is no decoded member, which is
    // reported as a null pointer.
    const VyrTypeEntry& encodedOnly = types.entry(type.as<Counted<std::uint8_t>>());
    EXPECT_EQ(containedParts(types.table(), encodedOnly).decoded, nullptr);
}

TEST_F(Facts, Reals)
{
    char text[] = "1.5";
    const char inPlace[8] = "1.5";
    // Selector 1 stands for text and 0 for a number. Braces would initialize the number in the
    // union, so the text is assigned afterwards.
    MixedReal asText{1, {}};
    asText.text = text;
    MixedReal nothing{1, {}};
    nothing.text = nullptr;
    const Type real = types.real();
    EXPECT_EQ(realValue(read(real, 1.5)).number, 1.5);
    // The value 1.5 is exact in binary, so widening a float cannot make the comparison fail.
    EXPECT_EQ(realValue(read(real, 1.5F)).number, 1.5);
    EXPECT_EQ(realValue(read(real, MixedReal{0, {1.5}})).number, 1.5);
    EXPECT_EQ(realValue(read(real, asText)).text, "1.5");
    EXPECT_EQ(realValue(read(real, inPlace)).text, "1.5");
    // A null data pointer tells a missing text from an empty one, and the selector still says that
    // text was meant.
    EXPECT_EQ(realValue(read(real, nothing)).text.data(), nullptr);
    EXPECT_EQ(realValue(read(real, nothing)).selector, 1);
    // A selector other than 0 and 1 is passed on unchanged, so that the caller can react to it.
    EXPECT_EQ(realValue(read(real, MixedReal{3, {1.5}})).selector, 3);
}

// The used octets include the length in front, with any padding behind it, and end where the
// content ends. The capacity covers the data alone.
TEST_F(Facts, UsedAndAvailableOctets)
{
    const Type octets = types.octetString();
    const Type bits = types.bitString();
    const Type text = types.ia5String();
    const Type numbers = types.sequenceOf(types.integer());
    const Varying<std::uint8_t, 10> three{3, {}};
    // The length 300 is limited to the 10 octets of the array, so 14 octets are used, not 304.
    const Varying<std::uint8_t, 10> tooMany{300, {}};
    // Seventeen bits need three octets, the last of them for a single bit.
    const Varying<std::uint8_t, 10> seventeen{17, {}};
    const char shortText[8] = "ab";
    // All four characters are content. The search for a NUL has to stop at the end of the array,
    // so 4 octets are used, whereas "ab" takes 3 with its NUL.
    const char full[4] = {'a', 'b', 'c', 'd'};
    const Varying<std::int16_t, 6> elements{3, {}};
    // The length has 2 octets, but the arcs are aligned to 4. Two arcs thus use 4 + 8 octets, and
    // five give a capacity of 20.
    const Varying<std::uint32_t, 5, std::uint16_t> arcs{2, {}};
    const struct
    {
        const char* what;
        Value value;
        std::size_t used, capacity;
    } cases[] = {
        {"octets in place", read(octets, three), 4 + 3, 10},
        {"more than fit", read(octets, tooMany), 4 + 10, 10},
        {"bits in place", read(bits, seventeen), 4 + 3, 10},
        {"text", read(text, shortText), 3, 8},
        {"text without NUL", read(text, full), 4, 4},
        {"elements in place", read(numbers, elements), 4 + 6, 12},
        {"arcs in place", read(types.objectIdentifier(), arcs), 4 + 8, 20},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(usedOctets(c.value), c.used);
        EXPECT_EQ(capacityOctets(c.value.type), c.capacity);
    }
}

} // namespace
} // namespace vyr::test

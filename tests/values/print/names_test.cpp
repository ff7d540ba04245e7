// Values that have names in the control table.
#include <gtest/gtest.h>

#include "tests/values/print/printed.hpp"

namespace vyr::test {
namespace {

class PrintNames : public ::testing::Test
{
protected:
    // Prints the value in the C representation T. Each call adds another PDU to the builder that
    // the whole test shares, so the number of the new one is the count after adding, and the world
    // has to be made after that.
    template <class T>
    std::string text(const Type& type, const T& value)
    {
        World world(types.withoutPduTags().pdu(type.as<T>()));
        return printed(world, types.pduCount(), &value);
    }

    TableBuilder types;
};

TEST_F(PrintNames, Numbers)
{
    const Type type = types.integer().names({{"low", -1}, {"high", 200}});
    EXPECT_EQ(text(type, std::int16_t{-1}), "low");
    EXPECT_EQ(text(type, std::int64_t{200}), "high");
    EXPECT_EQ(text(type, std::uint8_t{200}), "high");
    // In one octet -1 is 0xFF, and so is 255. The names are compared in the size of the C type, so
    // the signed name also fits the unsigned value.
    EXPECT_EQ(text(type, std::uint8_t{255}), "low") << "the same octet in an unsigned type";
    EXPECT_EQ(text(type, std::int16_t{0}), "0");
}

TEST_F(PrintNames, Enumerators)
{
    const Type type = types.enumerated({{"red", 0}, {"green", 7}}, {{"blue", 9}});
    EXPECT_EQ(text(type, 7), "green");
    EXPECT_EQ(text(type, std::uint8_t{9}), "blue");
    EXPECT_EQ(text(type, 1), "vyr-unknown-enumerator");
}

TEST_F(PrintNames, EnumeratorsByPosition)
{
    // From here on the C value is the position in the list and not the number of the enumerator: 1
    // means green although green has the number 7.
    types.flags(VYR_TABLE_ENUM_INDEXES);
    const Type type = types.enumerated({{"red", 0}, {"green", 7}});
    EXPECT_EQ(text(type, 1), "green");
    EXPECT_EQ(text(type, 2), "vyr-unknown-enumerator");
    EXPECT_EQ(text(type, -1), "vyr-unknown-enumerator");
    // The positions run on into the additions, so blue is 2. An extensible type has one position
    // more for an enumerator that the receiver doesn't know, here 3; without additions the
    // position behind the last is already bad.
    const Type open = types.enumerated({{"red", 0}, {"green", 7}}, {{"blue", 9}});
    EXPECT_EQ(text(open, 1), "green");
    EXPECT_EQ(text(open, 2), "blue");
    EXPECT_EQ(text(open, 3), "unknown");
    EXPECT_EQ(text(open, 4), "vyr-unknown-enumerator");
}

TEST_F(PrintNames, Bits)
{
    const Type type = types.bitString().names({{"alpha", 0}, {"beta", 1}, {"gamma", 9}});
    // The count is in bits and replaces the length that pointingTo finds, so it also serves "\0",
    // whose octet is zero. The literals outlive the values that point to them.
    const auto bits = [](std::uint32_t count, const char* octets) {
        return Counted<std::uint8_t>{count, pointingTo<std::uint8_t>(octets).elements};
    };
    // Bits count from the highest of the first octet: 0x80 is bit 0, and 0x40 in the second octet
    // is bit 8 + 1 = 9.
    EXPECT_EQ(text(type, bits(10, "\x80\x40")), "{ alpha, gamma }");
    EXPECT_EQ(text(type, bits(3, "\x20")), "'001'B") << "bit 2 has no name";
    EXPECT_EQ(text(type, bits(8, "\0")), "{  }");
    // An integer counts from its highest bit too: 0x4000 is bit 1 and 0x0040 is bit 9, the same as
    // the two octets below.
    EXPECT_EQ(text(type, std::uint16_t{0x4040}), "{ beta, gamma }");
    const std::uint8_t fixed[] = {0x40, 0x40};
    EXPECT_EQ(text(type, fixed), "{ beta, gamma }");

    World world(types.pdu(type.as<Counted<std::uint8_t>>()));
    // The limit leaves room for alpha but not for beta as well; dots stand for all that is left
    // out.
    world.traceLimit = 8;
    const auto all = bits(10, "\xC0\x40");
    EXPECT_EQ(printed(world, types.pduCount(), &all), "{ alpha, ... }");
}

// The compiler may write a mask of the bits without name in place of the numbers.
TEST_F(PrintNames, BitsWithGaps)
{
    const Type type = types.bitString().as<std::uint16_t>();
    const std::uint8_t gaps[] = {0x60, 0x80}; // bits 1, 2 and 8
    TableRecords& records = types.records();
    const std::uint16_t slot = records.values.grow(4);
    records.values[slot] = 2 << 16 | 2;
    // The records keep bare addresses, so the mask has to stay alive while the worlds below print.
    records.values[slot + 1] = reinterpret_cast<std::uintptr_t>(gaps);
    // Names go in order to the bits that the mask leaves free: bit 0 gets the first, 1 and 2 are
    // skipped, and bit 3 gets the second.
    records.values[slot + 2] = reinterpret_cast<std::uintptr_t>("zero");
    records.values[slot + 3] = reinterpret_cast<std::uintptr_t>("three");
    records.types[types.index(type)].index = slot;

    EXPECT_EQ(text(type, std::uint16_t{0x9000}), "{ zero, three }");
    // Bits 1 and 8 are in the mask, and bit 4 lies behind the last name. Each one makes the whole
    // value appear as bits.
    for (const std::uint16_t unnamed : {0x4000, 0x0800, 0x0080}) EXPECT_EQ(text(type, unnamed).front(), '\'') << unnamed;
}

TEST_F(PrintNames, Identifiers)
{
    using Arcs = Varying<std::uint32_t, 4, std::uint16_t>;
    using Encoded = Counted<std::uint8_t>;
    const Arcs rsadsi{4, {1, 2, 840, 113549}};
    const Encoded three = pointingTo<std::uint8_t>("\3");
    const Node<std::uint32_t> second{nullptr, 3}, first{const_cast<Node<std::uint32_t>*>(&second), 1};
    const Node<std::uint32_t>* const list = &first;
    // The three names are stored in three representations. The lookup goes by the arcs, so a value
    // finds its name even when it is stored in another way, as the array {1, 3} finds the linked
    // "org".
    types.namedOid("third", types.relativeOid().as<Encoded>(), &three)
        .namedOid("rsadsi", types.objectIdentifier().as<Arcs>(), &rsadsi)
        .namedOid("org", types.objectIdentifier().as<Node<std::uint32_t>*>(), &list);

    const Type type = types.objectIdentifier();
    EXPECT_EQ(text(type, rsadsi), "{ 1 2 840 113549 }  -- rsadsi --");
    // 0x2A is 42 = 40 * 1 + 2 and gives the first two arcs. 86 48 is 6 * 128 + 72 = 840, and 86 F7
    // 0D is 113549.
    EXPECT_EQ(text(type, pointingTo<std::uint8_t>("\x2A\x86\x48\x86\xF7\x0D")), "{ 1 2 840 113549 }  -- rsadsi --");
    // The beginning of a named identifier isn't enough for its name.
    EXPECT_EQ(text(type, Arcs{3, {1, 2, 840}}), "{ 1 2 840 }");
    EXPECT_EQ(text(type, Arcs{2, {1, 3}}), "{ 1 3 }  -- org --");
    EXPECT_EQ(text(type, Arcs{0, {}}), "{ }");
    EXPECT_EQ(text(types.relativeOid(), three), "{ 3 }  -- third --");
    EXPECT_EQ(text(type, pointingTo<std::uint8_t>("\x2A\x86")), "'2A86'H") << "ends inside an arc";
    // An encoding without octets doesn't even hold the first arcs and is shown as octets, while a
    // list of no arcs prints as empty braces.
    EXPECT_EQ(text(type, Encoded{0, nullptr}), "''H");
}

} // namespace
} // namespace vyr::test

// Contents constraints as the BER decoder reads them: what a string contains is decoded too.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/ber/decoding_cases.hpp"
#include "tests/support/heap_use.hpp"

namespace vyr::test {
namespace {

using Bits = Counted<std::uint8_t>;
using Number = Contained<std::int32_t>;

// behind shows whether decoding goes on at the right octet after the string.
struct Around
{
    Number number;
    std::int32_t behind;
};

TEST(BerDecoderContained, readsTheContents)
{
    inAnyMemory([] {
        TableBuilder t;
        const Type number = t.containing(t.octetString(), t.integer().as<std::int32_t>());
        const Type around = t.sequence<Around>(
            "Around", {t.field("number", number, &Around::number), t.field("behind", t.integer(), &Around::behind)});
        World world(t.pdu(around), vyrLinkBer, vyrLinkDer);
        const int pdu = t.pduNumber(around);
        // Both hold 5 in a string and 7 behind it. The second has indefinite lengths, and its
        // string is cut between the tag and the length of the INTEGER inside: 02, then 01 05.
        for (const char* input : {"30 08 04 03 02 01 05 02 01 07", "30 80 24 80 04 01 02 04 02 01 05 00 00 02 01 07 00 00"}) {
            const auto value = world.decode<Around>(VYR_BER, hex(input), pdu);
            ASSERT_TRUE(value) << world.message();
            ASSERT_NE(value->number.decoded, nullptr);
            EXPECT_EQ(*value->number.decoded, 5);
            // The decoded value takes the place of the octets; the two are not both filled.
            EXPECT_EQ(value->number.encoded.elements, nullptr);
            EXPECT_EQ(value->behind, 7);
        }

        // Turns it round: the string stays as it came, 02 01 05, and is not decoded.
        vyrSetInternalFlags(&world, VYR_API_KEEP_CONTAINED);
        const auto value = world.decode<Around>(VYR_BER, hex("30 08 04 03 02 01 05 02 01 07"), pdu);
        ASSERT_TRUE(value) << world.message();
        EXPECT_EQ(value->number.decoded, nullptr);
        EXPECT_THAT(elementsOf(value->number.encoded), testing::ElementsAre(2, 1, 5));
    });
}

TEST(BerDecoderContained, refusesOtherContents)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type integer = t.integer().as<std::int32_t>();
    const Type octets = t.containing(t.octetString(), integer);
    const Type bits = t.containing(t.bitString(), integer, VYR_DER);
    cases.add<Number>("OCTET STRING", octets, "04 03 02 01 05");
    // The 00 in front is the count of unused bits and no part of the contents.
    cases.add<Contained<std::int32_t, Bits>>("BIT STRING", bits, "03 04 00 02 01 05");
    // Bits has no room for a decoded value, so 05 passes, although it is no encoding of an
    // INTEGER.
    cases.add<Bits>("no decoded form", octets, "04 01 05");
    cases.refuse<Number>("empty", octets, "04 00", "D0260E: Length of encoded data of ContentsConstraint is 0; check");
    cases.refuse<Number>("another type", octets, "04 03 04 01 05", VYR_RC_BAD_CHOICE_OR_TAG,
                         "D0034E: PDU number and input tags do not match");
    // 02 01 announces one octet of value, but the string ends there.
    cases.refuse<Number>("less than a value", octets, "04 02 02 01", VYR_RC_INPUT_TOO_SHORT, "D0081S: End of input reached");
    cases.run();
}

struct Nested
{
    std::uint16_t choice;
    union
    {
        std::uint8_t end;
        Contained<Nested>* inner;
    };
};

// A value may contain one of its own type, which contains one of its own type, ...
TEST(BerDecoderContained, nestsNoDeeperThanTheLimit)
{
    inAnyMemory([] {
        TableBuilder t;
        const Type nested = t.choice<Nested>("Nested");
        nested.fields(
            {t.field("inner", t.containing(t.octetString(), nested), &Nested::inner), t.field("end", t.null(), &Nested::end)});
        World world(t.pdu(nested), vyrLinkBer);
        // Builds from the inside out: NULL is level 1, and each round puts a string around what
        // there is. input(3) is 04 04 04 02 05 00. From 128 octets on the length takes the long
        // form, 82 and two octets.
        const auto input = [](int levels) {
            Octets octets = hex("05 00");
            while (--levels > 0) {
                const std::size_t size = octets.size();
                octets = (size < 128 ? Octets{4, static_cast<std::uint8_t>(size)}
                                     : Octets{4, 0x82, static_cast<std::uint8_t>(size >> 8), static_cast<std::uint8_t>(size)}) +
                         octets;
            }
            return octets;
        };
        // 64 levels are the most; 65 and 10,000 end with the same code.
        EXPECT_TRUE(world.decode<Nested>(VYR_BER, input(64), t.pduNumber(nested))) << world.message();
        EXPECT_FALSE(world.decode<Nested>(VYR_BER, input(65), t.pduNumber(nested)));
        EXPECT_EQ(world.code(), 109) << world.message();
        EXPECT_FALSE(world.decode<Nested>(VYR_BER, input(10'000), t.pduNumber(nested)));
        EXPECT_EQ(world.code(), 109) << world.message();
    });
}

// The string around each value comes in segments, and each level holds one copy of it.
TEST(BerDecoderContained, holdsEachLevelOnce)
{
    struct Branch
    {
        std::uint16_t choice;
        union
        {
            Counted<std::uint8_t> end;
            Contained<Branch> inner;
        };
    };
    TableBuilder t;
    const Type branch = t.choice<Branch>("Branch");
    branch.fields({t.field("end", t.octetString(), &Branch::end),
                   t.field("inner", t.containing(t.octetString(), branch).implicitTag(1), &Branch::inner)});
    World world(t.pdu(branch), vyrLinkBer);
    // Uses three length octets whatever the size: 50,000 becomes 83 00 C3 50.
    const auto segment = [](const Octets& octets) {
        const std::size_t size = octets.size();
        return Octets{4, 0x83, static_cast<std::uint8_t>(size >> 16), static_cast<std::uint8_t>(size >> 8),
                      static_cast<std::uint8_t>(size)} +
               octets;
    };
    Octets message = segment(Octets(50'000, 'x'));
    // The cut after nine octets goes through a string of the level inside, so that no level lies
    // in one piece. Each round adds 14 octets, which makes 50,845 in the end.
    for (int level = 0; level < 60; ++level)
        message =
            hex("A1 80") + segment({message.data(), 9}) + segment({message.data() + 9, message.size() - 9}) + hex("00 00");
    const HeapUse heap{world};
    EXPECT_TRUE(world.decode<Branch>(VYR_BER, message)) << world.message();
    // 60 copies, each at most as long as the message, stay below 80 times its size; two copies on
    // each level, about 120, would not.
    EXPECT_LT(heap.most(), 80 * message.size()); // each block has some room to spare
}

} // namespace
} // namespace vyr::test

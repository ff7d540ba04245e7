// Lists of SEQUENCEs. The BER decoder counts their elements first when it sees all octets at once, and otherwise grows the
// array: DecodingCases compares the two.
#include <gtest/gtest.h>

#include "tests/ber/decoding_cases.hpp"

namespace vyr::test {
namespace {

using Text = Counted<char>;

// X.690 8.1.3, for up to 65,535 octets.
Octets sequenceOf(const Octets& contents)
{
    // The length is cut to its two lowest octets, and the higher one picks the form. 13 octets of
    // contents give 30 0D, 200 give 30 81 C8, and 304 give 30 82 01 30. Anything longer than two
    // octets can express would lose its upper bits without notice.
    const auto low = static_cast<std::uint8_t>(contents.size());
    const auto high = static_cast<std::uint8_t>(contents.size() >> 8);
    return (high != 0 ? Octets{0x30, 0x82, high, low} : low >= 0x80 ? Octets{0x30, 0x81, low} : Octets{0x30, low}) + contents;
}

struct Record
{
    // Bit 0x80 belongs to level and bit 0x40 to mark, as the fields in recordIn say. The other
    // three components are mandatory and have no bit.
    std::uint8_t present;
    std::int32_t number;
    Text name;
    Counted<Text> keys;
    std::int32_t level;
    std::int32_t mark;
};

Type recordIn(TableBuilder& t)
{
    // The two tags look different on the wire. The implicit [0] replaces the INTEGER's own tag, so
    // level 4 is 80 01 04, while the explicit [1] wraps it, so mark 5 is A1 03 02 01 05.
    return t.sequence<Record>("Record",
                              {t.field("number", t.integer(), &Record::number), t.field("name", t.utf8String(), &Record::name),
                               t.field("keys", t.sequenceOf(t.octetString()), &Record::keys),
                               t.field("level", t.integer().implicitTag(0), &Record::level).defaultsTo(3).optional(0x80),
                               t.field("mark", t.integer().explicitTag(1), &Record::mark).optional(0x40)});
}

// It stands for number 1, name "a" and one key with the octet 07, in 13 octets altogether. The
// offsets that the tests below expect in bytesRead are counted from this layout.
const Octets plain = hex("30 0B 02 01 01 0C 01 61 30 03 04 01 07");

TEST(BerDecoderRecords, readsUnusualOnesAmongThem)
{
    const struct
    {
        const char* what;
        Octets record;
        Octets der; // when it differs
    } records[] = {
        {"like the others", plain},
        {"nothing in its string and list", hex("30 07 02 01 02 0C 00 30 00")},
        {"more than ASCII", hex("30 09 02 01 02 0C 02 C3 A4 30 00")},
        {"an optional component", hex("30 0A 02 01 02 0C 00 30 00 80 01 04")},
        {"the second of those", hex("30 0C 02 01 02 0C 00 30 00 A1 03 02 01 05")},
        {"a string in segments", hex("30 0A 02 01 02 2C 03 04 01 61 30 00"), hex("30 08 02 01 02 0C 01 61 30 00")},
        {"a list of indefinite length", hex("30 09 02 01 02 0C 00 30 80 00 00"), hex("30 07 02 01 02 0C 00 30 00")},
        {"of indefinite length", hex("30 80 02 01 02 0C 00 30 00 00 00"), hex("30 07 02 01 02 0C 00 30 00")},
        {"long lengths", hex("30 81 88 02 01 02 0C 81 80") + Octets(128, 'x') + hex("30 00")},
    };
    DecodingCases cases;
    const Type list = cases.types.sequenceOf(recordIn(cases.types));
    const int behindPointer = cases.types.requirePdu(list.as<Counted<Record>>());
    // The array in place has room for exactly the four records that the loop puts in each list.
    const int inPlace = cases.types.requirePdu(list.size(0, 4).as<Varying<Record, 4>>());
    for (const auto& [what, record, der] : records) {
        // An empty der means that the record already is what an encoder writes, so the same octets
        // serve as input and as expected result.
        const Octets& back = der.empty() ? record : der;
        // The unusual record stands first and last here, and in the middle in the next case.
        // Together they cover an odd element before, after and between ordinary ones, so nothing
        // that it leaves behind may affect its neighbours.
        cases.add(what, behindPointer, sequenceOf(record + plain + plain + record), sequenceOf(back + plain + plain + back));
        cases.add(what, inPlace, sequenceOf(plain + record + record + plain), sequenceOf(plain + back + back + plain));
    }
    cases.run();
}

// The decoder looks ahead for the end-of-contents octets, but only so far.
TEST(BerDecoderRecords, readsListsOfIndefiniteLength)
{
    // The same values as in plain, but the record and its keys both have indefinite length: the
    // first 00 00 ends the keys, the second the record. That is why the loop may expect one key in
    // every element.
    const Octets open = hex("30 80 02 01 01 0C 01 61 30 80 04 01 07 00 00 00 00");
    TableBuilder t;
    World world(t.pdu(t.sequenceOf(recordIn(t)).as<Counted<Record>>()), vyrLinkBer);
    Octets records;
    // Each pass decodes as many records as count says, beginning with none. The step adds an open
    // record after an even count and a plain one after an odd count, so both kinds of length
    // alternate in the list.
    for (std::uint32_t count = 0; count < 40; records = records + (count++ % 2 ? plain : open)) {
        // The plain record behind the end-of-contents octets does not belong to the list. If the
        // decoder ran past the end, count would be too great.
        const auto list = world.decode<Counted<Record>>(VYR_BER, hex("30 80") + records + hex("00 00") + plain);
        ASSERT_TRUE(list) << count << world.message();
        ASSERT_EQ(list->count, count);
        for (std::uint32_t i = 0; i < count; ++i) EXPECT_EQ(list->elements[i].keys.count, 1u) << i;
    }
}

TEST(BerDecoderRecords, fillsDefaultsAndSaysWhereItFails)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.sequenceOf(recordIn(t)).as<Counted<Record>>()), vyrLinkBer);
        const Octets three = plain + plain + plain;
        const auto list = world.decode<Counted<Record>>(VYR_BER, sequenceOf(three + three));
        ASSERT_TRUE(list) << world.message();
        // None of the six records contains level, so the default has to be filled in for each
        // element and not just for the first.
        for (std::uint32_t i = 0; i < 6; ++i) EXPECT_EQ(list->elements[i].level, 3) << i;

        // The list of keys holds an empty OCTET STRING and then 05 00, a NULL, where another OCTET
        // STRING has to come. The message counts elements from 1, so the record behind three good
        // ones is #4.
        const Octets wrongKey = hex("30 0B 02 01 01 0C 00 30 04 04 00 05 00");
        EXPECT_FALSE(world.decode<Counted<Record>>(VYR_BER, sequenceOf(three + wrongKey + plain)));
        EXPECT_NE(world.message().find("check field 'keys' (type: SEQUENCE OF) of element #4 (type: Record)"),
                  std::string::npos)
            << world.message();
    });
}

TEST(BerDecoderRecords, countsEveryLevelOfNesting)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.sequenceOf(recordIn(t)).as<Counted<Record>>()), vyrLinkBer);
        for (const Octets& input : {sequenceOf(plain), sequenceOf(plain + plain + plain + plain + plain)}) {
            // What is too deep has been read up to its contents.
            const std::size_t read[] = {4, 12, input.size()};
            // The list, the record and its keys are three levels. With limit 1 the decoder stops
            // behind the record's header, 2 + 2 = 4 octets in. With limit 2 it stops behind the
            // header of the keys, 4 + 3 + 3 + 2 = 12 octets in. With limit 3 it reads everything.
            for (const std::uint32_t limit : {1, 2, 3}) {
                vyrSetSeqSetNestingLimit(&world, limit);
                world.decode<Counted<Record>>(VYR_BER, input);
                EXPECT_EQ(world.code(), limit < 3 ? VYR_RC_SEQ_SET_NESTING : 0) << limit;
                EXPECT_EQ(world.bytesRead, read[limit - 1]) << limit;
                EXPECT_EQ(world.block->seqSetDepth, 0u) << "a failure leaves no level behind";
            }
        }
    });
}

TEST(BerDecoderRecords, saysHowFarItCameWhenMemoryEnds)
{
    TableBuilder t;
    World world(t.pdu(t.sequenceOf(recordIn(t)).as<Counted<Record>>()), vyrLinkBer);
    vyrSetDecodingFlags(&world, RESTRAIN);
    const auto failWith = [&](std::size_t room) {
        // The room is set anew before each attempt, and each attempt has to fail, so that
        // bytesRead tells which allocation no longer fitted.
        world.decLength = static_cast<std::uint32_t>(room);
        EXPECT_FALSE(world.decode<Counted<Record>>(VYR_BER, sequenceOf(plain + plain)));
        return world.bytesRead;
    };
    // Room for the list and both records, but for nothing they point to. The steps below add one
    // allocation each: the octets of the name, then the array for the single key. So the failure
    // moves from octet 10 to 12 and then to 15.
    const std::size_t records = sizeof(Counted<Record>) + 2 * sizeof(Record);
    const std::size_t name = 8; // the least that a block counts
    EXPECT_EQ(failWith(records), 10u) << "behind the name";
    EXPECT_EQ(failWith(records + name), 12u) << "before the keys";
    EXPECT_EQ(failWith(records + name + sizeof(Text)), 15u) << "behind the key";

    // Nothing is allocated for a list that lies too deep.
    vyrSetSeqSetNestingLimit(&world, 2);
    // With this room the decoder ran out of memory at the keys above. That it now reports the
    // nesting instead shows that the depth is checked before the array is allocated.
    failWith(records + name);
    EXPECT_EQ(world.code(), VYR_RC_SEQ_SET_NESTING);
}

// The place of such an element is a pointer, and too small for its value.
TEST(BerDecoderRecords, givesBlocksToEmptyElementsBehindPointers)
{
    struct Defaults
    {
        std::uint8_t present;
        std::int64_t first, second;
    };
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type defaults = t.sequence<Defaults>(
        "Defaults", {t.field("first", t.integer().implicitTag(0), &Defaults::first).defaultsTo(1).optional(0x80),
                     t.field("second", t.integer().implicitTag(1), &Defaults::second).defaultsTo(2).optional(0x40)});
    // Four SEQUENCEs without contents still have the values 1 and 2 to hold, so each needs a block
    // although no component was read.
    cases.add<Counted<Defaults*>>("SEQUENCEs", t.sequenceOf(defaults), "30 08 30 00 30 00 30 00 30 00");
    cases.add<Counted<Text*>>("strings", t.sequenceOf(t.octetString()), "30 05 04 00 04 01 07");
    cases.run();
}

} // namespace
} // namespace vyr::test

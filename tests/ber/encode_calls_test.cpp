// Around the encoding of a value: counting, buffers, files, failures.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "tests/ber/encoding_cases.hpp"
#include "tests/support/all_kinds.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/printed_by.hpp"

namespace vyr::test {
namespace {

constexpr std::uint32_t allRules[] = {VYR_BER, VYR_DER, VYR_CER};

// The level has the default 5 and counts as given when bit 0x80 of present is set. DER leaves out
// a level equal to the default while BER may write it, so one value has encodings of different
// lengths.
struct Flag
{
    static constexpr std::uint8_t levelPresent = 0x80;
    std::uint8_t present;
    std::int32_t level;
    std::uint8_t bits;
};

Type flag(TableBuilder& t)
{
    return t.sequence<Flag>("Flag", {t.field("level", t.integer(), &Flag::level).defaultsTo(5).optional(Flag::levelPresent),
                                     t.field("bits", t.bitString().names({{"one", 0}}), &Flag::bits)});
}

// Short values in large blocks take another way than all others. Both must lead to the same octets.
TEST(BerEncoder, writesEveryKindAlikeInBlocksOfAnySize)
{
    TableBuilder types;
    const AllKinds kinds(types);
    types.flags(VYR_TABLE_AUTO_OPEN_TYPES);
    // Makes its own World on each call, so that in the loop below the world is built after the
    // block manager has been put in place.
    const auto encodeAll = [&] {
        World world(types, vyrLinkBer, vyrLinkBerReal, vyrLinkDer, vyrLinkCer);
        std::vector<Octets> all;
        for (const std::uint32_t rules : allRules) {
            for (const std::uint32_t flags : {DEFINITE, INDEFINITE}) {
                vyrSetEncodingFlags(&world, flags | AUTOMATIC_ENCDEC | DEFER);
                vyrSetEncodingRules(&world, rules);
                for (const KindSample& sample : kinds.samples()) {
                    // Without memory of the caller's own, the encoder provides the output, which
                    // vyrFreeBuf gives back before the next sample.
                    VyrBuf buffer{};
                    const int code = vyrEncode(&world, sample.pdu, sample.value, &buffer);
                    Octets& octets = all.emplace_back(buffer.value, buffer.length);
                    // A failure becomes part of the result. The comparison thus also demands that
                    // a sample refused with one block size is refused with the same message for
                    // the others.
                    octets.failure = code == 0 ? "" : sample.name + ": " + world.message();
                    vyrFreeBuf(&world, buffer.value);
                }
            }
        }
        return all;
    };
    // The yardstick is encoded before a BlockManager is in use.
    const std::vector<Octets> expected = encodeAll();
    for (const std::size_t size : {0, 1, 3, 140}) {
        const BlockManager::InUse manager;
        BlockManager::outputBlock = size;
        EXPECT_EQ(encodeAll(), expected) << "blocks of " << size;
    }
}

TEST(BerEncoder, countsDerLikeBer)
{
    TableBuilder t;
    t.pdu(flag(t)).pdu(t.octetString().as<Counted<std::uint8_t>>());
    World world(t, vyrLinkBer, vyrLinkDer, vyrLinkCer);
    // Level is present and equals its default: as BER that is 30 07 02 01 05 03 02 07 80, nine
    // octets, and under DER the three octets of level go away.
    const Flag value{Flag::levelPresent, 5, 0x80};
    const auto count = [&](std::uint32_t rules, std::uint32_t flags) {
        vyrSetEncodingRules(&world, rules);
        vyrSetEncodingFlags(&world, flags);
        return vyrDetermineEncodingLength(&world, 1, &value);
    };
    EXPECT_EQ(count(VYR_BER, DEFINITE), 9u);
    EXPECT_EQ(count(VYR_BER, INDEFINITE), 11u);
    // Nine, although the encoding checked below has six: the count for DER does not take off the
    // default, so it is an upper bound and not the exact length. INDEFINITE makes no difference to
    // it, whereas CER gets its exact eight, 30 80 03 02 07 80 00 00.
    EXPECT_EQ(count(VYR_DER, DEFINITE), 9u);
    EXPECT_EQ(count(VYR_DER, 0), 9u);
    EXPECT_EQ(count(VYR_DER, INDEFINITE), 9u);
    EXPECT_EQ(count(VYR_CER, 0), 8u);
    EXPECT_EQ(world.encode(VYR_DER, value), hex("30 04 03 02 07 80"));

    // Strings are counted without being copied, also when the caller's buffer has no room.
    std::uint8_t octet = 0;
    // The large string claims 2,000,000,000 octets but has one behind it, so reading its contents
    // would run out of bounds.
    const Counted<std::uint8_t> bad{1, nullptr}, large{2000000000, &octet};
    vyrSetEncodingRules(&world, VYR_DER);
    // One octet for the tag, 84 and four octets for the length make the six beyond the contents.
    EXPECT_EQ(vyrDetermineEncodingLength(&world, 2, &large), 2000000006u);
    // A length of 0 tells of failure here, since a real encoding has at least a tag and a length.
    EXPECT_EQ(vyrDetermineEncodingLength(&world, 2, &bad), 0u);
    vyrSetEncodingFlags(&world, DETERMINE_ENC_LENGTH);
    // A buffer of length 0 would be too short for an encoding. With DETERMINE_ENC_LENGTH the call
    // succeeds all the same, sets the length and leaves the pointer alone.
    VyrBuf buffer{0, &octet};
    EXPECT_EQ(vyrEncode(&world, 2, &large, &buffer), 0);
    EXPECT_EQ(buffer.length, 2000000006u);
    EXPECT_EQ(buffer.value, &octet);
    vyrSetEncodingFlags(&world, 0);
    EXPECT_EQ(world.encode(VYR_DER, value), hex("30 04 03 02 07 80")); // the rules are still those
}

// Whoever asks for the length allocates as much.
TEST(BerEncoder, countsNoFewerOctetsThanDerTakes)
{
    using Octets = Counted<std::uint8_t>;
    struct Reading
    {
        char* level;
        Octets samples;
    };
    // Gathers the kinds of component whose DER may be longer than the value suggests, so that a
    // count that is too small for one of them shows up as a failed encoding.
    struct Holder
    {
        Octets octets;
        Contained<Reading> reading;
        Contained<Reading> basic; // ENCODED BY BER, whose lengths may be indefinite
        const char* date;
        Node<Octets>* segments;
    };
    TableBuilder t;
    const Type reading = t.sequence<Reading>(
        "Reading", {t.field("level", t.real(), &Reading::level), t.field("samples", t.octetString(), &Reading::samples)});
    t.pdu(t.sequence<Holder>(
        "Holder", {t.field("octets", t.octetString(), &Holder::octets),
                   t.field("reading", t.containing(t.octetString(), reading), &Holder::reading),
                   t.field("basic", t.containing(t.octetString(), reading, VYR_BER), &Holder::basic),
                   t.field("date", t.time(), &Holder::date), t.field("segments", t.bitString(), &Holder::segments)}));
    World world(t, vyrLinkBer, vyrLinkDer, vyrLinkBerReal);
    vyrSetEncodingRules(&world, VYR_DER);
    std::vector<std::uint8_t> octets(70'000, 'x');
    // The canonical form is longer than the text handed over: one character becomes five.
    char one[] = "1"; // 1.E+0 under DER
    // The sizes make the length of a string take one, three and four octets: 0A, 82 01 2C and 83
    // 01 11 70. The strings around the contained readings grow with them.
    for (const std::uint32_t size : {10u, 300u, 70'000u}) {
        Reading inner{one, {size, octets.data()}};
        // Under DER the year has a +, and the last component without segments is 03 01 00, not 23 00.
        const Holder value{{size, octets.data()}, {{}, &inner}, {{}, &inner}, "12024-05-06", nullptr};
        // The room is exactly what was counted, with nothing to spare. One octet too few in the
        // count makes the encoder run out of buffer and return a code other than 0.
        std::vector<std::uint8_t> room(vyrDetermineEncodingLength(&world, 1, &value));
        VyrBuf buffer{static_cast<std::uint32_t>(room.size()), room.data()};
        EXPECT_EQ(vyrEncode(&world, 1, &value, &buffer), 0) << size << ": " << world.message();
    }
}

TEST(BerEncoder, refusesEncodingsThatLengthsCannotTell)
{
    TableBuilder t;
    using Text = Counted<std::uint8_t>;
    t.pdu(t.sequenceOf(t.octetString()).as<Counted<Text>>());
    World world(t, vyrLinkBer);
    std::uint8_t octet = 0;
    // Each string alone can be told, but three times 2,000,000,006 is 6,000,000,018, beyond the
    // 4,294,967,295 that 32 bits hold. They share one octet, as counting does not read them.
    Text texts[] = {{2000000000, &octet}, {2000000000, &octet}, {2000000000, &octet}};
    const Counted<Text> value{3, texts};
    vyrSetEncodingFlags(&world, DETERMINE_ENC_LENGTH | DEFINITE);
    VyrBuf buffer{};
    EXPECT_EQ(vyrEncode(&world, 1, &value, &buffer), VYR_RC_LIMIT_EXCEEDED);
    EXPECT_THAT(world.message(), testing::HasSubstr("E0026S: Length too long: "));
}

// Converted to octets or added up, these lengths would wrap around to a few.
TEST(BerEncoder, refusesLengthsWhoseOctetsOverflow)
{
    using Bits = Counted<std::uint8_t, std::uint64_t>;
    using Wide = Counted<char32_t, std::uint64_t>;
    using Segment = Node<Counted<char, std::uint64_t>>;
    TableBuilder t;
    t.pdu(t.bitString().as<Bits>()).pdu(t.universalString().as<Wide>()).pdu(t.utf8String().as<Segment*>());
    World world(t, vyrLinkBer, vyrLinkDer, vyrLinkCer);
    std::uint8_t octet = 0;
    char32_t character = U'a';
    char text[] = "ab";
    // Declared before the first segment, which points to it. Added up in 64 bits, 2 and 2^64 - 1
    // would give 1.
    Segment second{nullptr, {UINT64_MAX, text}};
    Segment first{&second, {2, text}};
    for (const std::uint32_t rules : allRules) {
        // Rounding up to octets by adding 7 would wrap to 6, and a division by 8 would then leave
        // 0 octets.
        world.encode(rules, Bits{UINT64_MAX, &octet}, 1);
        EXPECT_EQ(world.code(), VYR_RC_LIMIT_EXCEEDED);
        // At four octets a character, 2^62 + 1 characters are 2^64 + 4 octets, which would wrap to
        // the 4 of a single character.
        world.encode(rules, Wide{(std::uint64_t{1} << 62) + 1, &character}, 2);
        EXPECT_THAT(world.message(), testing::HasSubstr("E0026S: Length too long: "));
        world.encode(rules, &first, 3);
        EXPECT_EQ(world.code(), VYR_RC_LIMIT_EXCEEDED);
    }
}

// Segments that share their data: 2^32 + 65,536 characters in 1 MB.
TEST(BerEncoder, refusesSegmentsThatAddressesCannotSpan)
{
    if (sizeof(std::size_t) != 4) GTEST_SKIP() << "here they would be joined, in 4 GiB";
    using Segment = Node<Counted<char>>;
    TableBuilder t;
    t.pdu(t.utf8String().as<Segment*>()).pdu(t.octetString().as<Node<Counted<std::uint8_t>>*>());
    World world(t, vyrLinkBer);
    const std::string shared(65536, 'x');
    std::vector<Segment> segments(65537);
    // The last segment gets an address behind the vector here, which the next line replaces by the
    // end of the list.
    for (Segment& segment : segments) segment = {&segment + 1, pointingTo(shared)};
    segments.back().next = nullptr;
    // The value of these PDUs is the pointer to the first segment, so the encoder is given the
    // address of this pointer.
    const Segment* const text = segments.data();
    for (const int pdu : {1, 2}) {
        // The octet strings go by way of DEBUGPDU, the text without flags, so that both ways have
        // to notice the sum. In 32 bits it would wrap to 65,536.
        vyrSetEncodingFlags(&world, pdu == 1 ? 0 : DEBUGPDU);
        VyrBuf output{};
        EXPECT_NE(vyrEncode(&world, pdu, &text, &output), 0);
    }
}

TEST(BerEncoder, choosesTheLengthsThatTheTypeAsksFor)
{
    inAnyMemory([] {
        TableBuilder t;
        const Type numbers = t.sequenceOf(t.integer());
        t.pdu(numbers.as<Counted<std::int8_t>>()).pdu(numbers.with(VYR_TYPE_DEFINITE).as<Counted<std::int8_t>>());
        World world(t, vyrLinkBer);
        // Without flags a list has an indefinite length unless its type carries VYR_TYPE_DEFINITE.
        EXPECT_EQ(world.encode(VYR_BER, Counted<std::int8_t>{}, 1), hex("30 80 00 00"));
        EXPECT_EQ(world.encode(VYR_BER, Counted<std::int8_t>{}, 2), hex("30 00"));
        vyrSetEncodingFlags(&world, DEFINITE | INDEFINITE);
        // INDEFINITE wins over DEFINITE and over the mark of the type as well.
        EXPECT_EQ(world.encode(VYR_BER, Counted<std::int8_t>{}, 2), hex("30 80 00 00"));
    });
}

TEST(BerEncoder, tellsWhatIsWrongWithACall)
{
    TableBuilder t;
    // The first type is PDU 1. The place that noPdu adds must not make 2 a valid number.
    t.pdu(t.integer().as<std::int32_t>()).noPdu();
    World world(t, vyrLinkBer);
    // The 0 in this list stands for 99, a number far behind the last.
    for (const int pdu : {0, 2, 3, -1}) {
        EXPECT_EQ(world.encode(VYR_BER, 5, pdu == 0 ? 99 : pdu).failure,
                  "code 3: E0003S: PDU number not in range: " + std::to_string(pdu == 0 ? 99 : pdu) + ".\n");
    }
    EXPECT_EQ(world.encode(VYR_DER, 5).failure, "code 23: E0103S: The requested encoding rules were not linked: 'DER'.\n");
    // The refused calls before must leave the world fit for use.
    EXPECT_EQ(world.encode(VYR_BER, 5), hex("02 01 05"));
}

TEST(BerEncoder, survivesBadPointers)
{
    TableBuilder t;
    struct Pair
    {
        std::int32_t number;
        Counted<std::uint8_t> text;
    };
    t.pdu(t.sequence<Pair>("Pair",
                           {t.field("number", t.integer(), &Pair::number), t.field("text", t.octetString(), &Pair::text)}));
    World world(t, vyrLinkBer);
    // Five octets are claimed at address 16, which a process does not normally have mapped, so
    // that reading them raises a signal inside the encoder.
    const Pair bad{5, {5, reinterpret_cast<std::uint8_t*>(16)}};
    vyrSetEncodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
    // With the flag set the signal ends as a failure of the call, and the message names the field
    // that was being encoded.
    EXPECT_THAT(world.encode(VYR_BER, bad).failure,
                testing::HasSubstr("signal 11; check field 'text' (type: OCTET STRING) of PDU #1 'Pair'"));
    // The same world goes on encoding afterwards. An empty string may have a null pointer and is
    // written as 04 00.
    EXPECT_EQ(world.encode(VYR_BER, Pair{5, {}}), hex("30 80 02 01 05 04 00 00 00"));
}

TEST(BerEncoder, leavesNothingBehindWhenMemoryIsShort)
{
    TableBuilder t;
    // DER wants the elements of a SET OF in the order of their encodings, so they cannot simply be
    // written as they come. The contained value of PDU 2 likewise has to be encoded before the
    // length of its string is known.
    const Type set = t.setOf(t.octetString());
    t.pdu(set.as<Counted<Counted<std::uint8_t>>>());
    t.pdu(t.containing(t.octetString(), t.integer().as<std::int32_t>()).as<Contained<std::int32_t>>());
    const std::string text(5000, 'x');
    Counted<std::uint8_t> strings[] = {pointingTo<std::uint8_t>(text), pointingTo<std::uint8_t>("a")};
    std::int32_t number = 5;
    const Counted<Counted<std::uint8_t>> list{2, strings};
    const Contained<std::int32_t> contained{{}, &number};
    for (const void* const value : {static_cast<const void*>(&list), static_cast<const void*>(&contained)}) {
        const int pdu = value == &list ? 1 : 2;
        const BlockManager::InUse manager;
        World world(t, vyrLinkBer, vyrLinkDer);
        vyrSetEncodingRules(&world, VYR_DER);
        EXPECT_EQ(world.encode(VYR_DER, Counted<Counted<std::uint8_t>>{}), hex("31 00")); // the world keeps its plan
        // Lets the first allocation fail, then the second and so on, until an encoding gets
        // through without reaching the one that was to fail. That last round must succeed, and it
        // ends the loop.
        for (long n = 1;; ++n) {
            // Taken anew in each round, because the world holds blocks of its own that are not
            // leaks.
            const std::size_t before = BlockManager::liveBlocks();
            VyrBuf buffer{};
            BlockManager::failAt = n;
            const int code = vyrEncode(&world, pdu, value, &buffer);
            // The manager sets failAt to 0 once the chosen allocation has been asked for; another
            // value means that the encoding needed fewer.
            const bool wasReached = BlockManager::failAt == 0;
            // Otherwise a count that is still running could hit an allocation made by vyrFreeBuf
            // or by the world's end.
            BlockManager::failAt = 0;
            if (!wasReached) {
                EXPECT_EQ(code, 0) << world.message();
                vyrFreeBuf(&world, buffer.value);
                break;
            }
            EXPECT_EQ(code, VYR_RC_OUT_OF_MEMORY) << "allocation " << n;
            EXPECT_EQ(BlockManager::liveBlocks(), before) << "allocation " << n;
        }
    }
}

TEST(BerEncoder, writesMarkedObjects)
{
    const std::string file = testing::TempDir() + "/contents_of_strings";
    // The temporary stream is closed at the end of this statement, so the contents are in the file
    // before the encoder opens it.
    std::ofstream{file} << "abc";
    char octets[] = "abc";
    TableBuilder t;
    // Marks a type as held by handle; the lambda of the same name further in makes the values for
    // such types.
    const auto held = [](const Type& type) { return type.with(VYR_TYPE_OBJECT_HANDLE); };
    const int octetString = t.requirePdu(held(t.octetString()).as<Counted<std::uint8_t>>());
    const int bitString = t.requirePdu(held(t.bitString()).as<Counted<std::uint8_t>>());
    const int any = t.requirePdu(held(t.any()).as<Counted<std::uint8_t>>());
    inAnyMemory([&] {
        World world(t, vyrLinkBer, vyrLinkDer, vyrLinkCer);
        void* const objects[] = {vyrMarkObj(&world, VYR_FILE, const_cast<char*>(file.c_str())),
                                 vyrMarkObj(&world, VYR_MEMORY, octets)};
        for (void* const object : objects) {
            // The handle stands where the pointer to the octets would be. The count is still the
            // caller's, in octets or, for a BIT STRING, in bits.
            const auto held = [object](std::uint32_t count) {
                return Counted<std::uint8_t>{count, static_cast<std::uint8_t*>(object)};
            };
            for (const std::uint32_t rules : allRules) {
                EXPECT_EQ(world.encode(rules, held(3), octetString), hex("04 03 61 62 63"));
                // 20 bits are three octets with 4 bits unused, and these are cleared: 63 becomes
                // 60.
                EXPECT_EQ(world.encode(rules, held(20), bitString), hex("03 04 04 61 62 60"));
                // An ANY is a whole encoding already, so its octets go out without a tag or
                // length.
                EXPECT_EQ(world.encode(rules, held(3), any), hex("61 62 63"));
            }
            // CER cuts strings of more than 1000 octets into segments. For a handle this is
            // refused, even before it matters that the object has just three octets.
            EXPECT_THAT(world.encode(VYR_CER, held(1001), octetString).failure, testing::HasSubstr("code 102: E0165S"));
            vyrUnmarkObj(&world, object);
        }
    });
    std::remove(file.c_str());
}

TEST(BerEncoder, refusesKindsThatItDoesNotKnow)
{
    struct Record
    {
        std::int32_t number;
    };
    TableBuilder t;
    const Type integer = t.integer().as<std::int32_t>();
    t.pdu(integer)
        .pdu(t.sequence<Record>("Record", {t.field("number", integer, &Record::number)}))
        .pdu(t.sequenceOf(integer).as<Counted<std::int32_t>>());
    std::int32_t number = 5;
    // Numbers up to 84 and those from 85 on are told apart by their codes. 256, 268 and 0x80000000
    // do not fit into an octet: cut down to one they would turn into 0, 12 and 0.
    const std::pair<std::uint32_t, const char*> kinds[] = {{49, "code 25: E0002S"},  {84, "code 25: E0002S"},
                                                           {85, "code 15: E0075S"},  {256, "code 15: E0075S"},
                                                           {268, "code 15: E0075S"}, {0x80000000, "code 15: E0075S"}};
    for (const auto& [kind, failure] : kinds) {
        // The three PDUs share this one record, so the changed kind is met at the top, in a
        // SEQUENCE and in a SEQUENCE OF. It has to be changed before the world is made from the
        // table.
        t.records().types[t.index(integer)].kind = kind;
        World world(t, vyrLinkBer);
        world.printStream = nullptr;
        // Definite, indefinite and traced encoding each have to notice the kind.
        for (const std::uint32_t flags : {DEFINITE, INDEFINITE, DEBUGPDU}) {
            SCOPED_TRACE(std::to_string(kind) + ", flags " + std::to_string(flags));
            vyrSetEncodingFlags(&world, flags);
            EXPECT_THAT(world.encode(VYR_BER, number).failure, testing::StartsWith(failure));
            EXPECT_THAT(world.encode(VYR_BER, Record{5}).failure, testing::StartsWith(failure));
            EXPECT_THAT(world.encode(VYR_BER, Counted<std::int32_t>{1, &number}).failure, testing::StartsWith(failure));
        }
    }
}

// X.690 9.2 is about strings only.
TEST(BerEncoder, tracesALongIntegerAsPrimitiveUnderCer)
{
    TableBuilder t;
    t.pdu(t.integer().as<Counted<std::uint8_t>>());
    World world(t, vyrLinkBer, vyrLinkCer);
    world.traceLimit = 4;
    vyrSetEncodingFlags(&world, DEBUGPDU);
    // One octet more than CER allows a string in a single piece. The leading 01 is needed for the
    // number, so none of the 1001 octets can be dropped.
    std::uint8_t octets[1001] = {1, 2};
    const Counted<std::uint8_t> number{1001, octets};
    EXPECT_EQ(printedBy(world, [&] { world.encode(VYR_CER, number); }),
              "INTEGER: tag = [UNIVERSAL 2] primitive; length = 1001\n  0x0102 ...\n");
}

// Contents are encoded first, by a call of their own, but their lines stand below that of their string.
TEST(BerEncoder, tracesContainedValuesOneLevelDeeper)
{
    TableBuilder t;
    t.pdu(t.containing(t.octetString(), t.integer().as<std::int32_t>()).as<Contained<std::int32_t>>());
    World world(t, vyrLinkBer);
    vyrSetEncodingFlags(&world, DEBUGPDU | DEFINITE);
    std::int32_t number = 5;
    const Contained<std::int32_t> value{{}, &number};
    // The string's length of 3 is that of the whole INTEGER, 02 01 05, and the line with it comes
    // first although the contents had to be encoded to know it.
    EXPECT_EQ(printedBy(world, [&] { world.encode(VYR_BER, value); }),
              "Contents Constraint: tag = [UNIVERSAL 4] primitive; length = 3\n"
              "  INTEGER: tag = [UNIVERSAL 2] primitive; length = 1\n"
              "    5\n");
}

} // namespace
} // namespace vyr::test

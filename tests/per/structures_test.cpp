// Extensions, open types, fragments, and input that asks for more than it brings.
#include <gmock/gmock.h>

#include <array>

#include "core/memory/manager.hpp"
#include "tests/per/fields.hpp"
#include "tests/support/heap_use.hpp"
#include "tests/support/printed_by.hpp"

namespace vyr::test {
namespace {

using Bytes = Counted<std::uint8_t>;
using std::int32_t, std::uint8_t;
using testing::HasSubstr;

// Tests the coder where structure matters more than single values: extensions, open types, lengths
// split into fragments, memory spent on short input with large counts, and the calls around
// coding. Types are described with a TableBuilder, and values are checked in both variants through
// CoderCases or through expectBothWays, which encodes, measures, decodes and compares.
// MessageTypes supplies a message whose code selects the type of its content, for several groups
// of tests. Expected encodings are written as fields: plain bits, x before hexadecimal octets, and
// a bar where the aligned variant pads to an octet.
constexpr std::uint32_t variants[] = {VYR_PER_ALIGNED, VYR_PER_UNALIGNED};

// ---- Extensions ----

struct Versioned
{
    // Bit 0x80 stands for first and 0x40 for second. The root component has no bit, since it is
    // mandatory.
    uint8_t present;
    bool root;
    bool first;
    uint8_t second;
    UnknownAdditions* unknown;
};

struct Either
{
    std::uint16_t choice;
    // The unknown alternative leads because braces initialise the first member of a union, as in
    // Either{2, {{70, encodings[0]}}}.
    union
    {
        UnknownAlternative unknown;
        bool flag;
    };
};

// Both additions have a presence bit, but differ in what its absence means. Without first, which
// is not optional, the value counts as one of an older version, and then second may not be present
// either. The optional second may be missing at any time.
Type versioned(TableBuilder& t, bool keepsUnknown)
{
    std::vector<Field> fields = {t.field("root", t.boolean(), &Versioned::root), t.more(),
                                 t.field("first", t.boolean(), &Versioned::first).present(0x80),
                                 t.field("second", t.null(), &Versioned::second).optional(0x40)};
    if (keepsUnknown) fields.push_back(t.unknown(&Versioned::unknown));
    return t.sequence<Versioned>("Versioned").fields(fields);
}

TEST(PerExtensions, additionsAreOpenTypes)
{
    CoderCases cases{"PER", "UPER"};
    const Type type = versioned(cases.types.automaticTags(), false);
    const Versioned withFirst{0x80, true, true};
    cases.add("none", type, Versioned{0, true}, both("0 1"));
    // Extension bit 1, root 1, then 0000001 for two additions, as the count is sent less one, and
    // the bits 11. Each addition follows with its length. The NULL has no bits of its own, yet
    // fills one zero octet, because an open type holds at least one.
    cases.add("one without bits", type, Versioned{0xC0, true, true}, both("1 1 0000001 11 | x01 x80 x01 x00"));
    cases.accept("of an older version", type, withFirst, both("1 1 0000000 1 | x01 x80"));
    // Four additions are announced, the first and the fourth present. The decoder knows two, so it
    // has to step over xABCD by its length and still deliver the same value as from the older
    // version.
    cases.accept("of a newer version", type, withFirst, both("1 1 0000011 1001 | x01 x80 x02 xABCD"));
    cases.refuseValue("behind a missing one", type, Versioned{0x40}, "not present: first");
    cases.refuse<Versioned>("behind a missing one", type, both("1 1 0000001 01 | x01 x00"), "not present: first");
    cases.refuse<Versioned>("longer than its value", type, both("1 1 0000000 1 | x02 x8000"), "D0037");
    // The length 0 leaves no bit for the BOOLEAN, so x80 behind it must not be read as its value.
    cases.refuse<Versioned>("shorter than its value", type, both("1 1 0000000 1 | x00 x80"), "'first'");
    // The third 1 says that the count doesn't fit into six bits and follows as a length: x8321 is
    // 0x321, or 801. Nothing comes after it, so the refusal rests on the count alone.
    cases.refuse<Versioned>("801 of them", type, both("1 1 1 | x8321"), VYR_RC_LIMIT_EXCEEDED, "additions: 801");
    cases.run();
}

TEST(PerExtensions, unknownOnesAreKeptAndWrittenBack)
{
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types.automaticTags();
    const Type type = versioned(t, true);
    const Type either =
        t.choice<Either>("Either", {t.field("flag", t.boolean(), &Either::flag), t.more(), t.unknown(&Either::unknown)});
    Bytes encodings[] = {pointingTo<uint8_t>("ab"), pointingTo<uint8_t>("c")};
    // The bits 0101 mark the second and the fourth of four unknown additions, so exactly two
    // encodings have to go with them. With one, as in miscounted, the encoder would have nothing
    // to write for the last bit.
    uint8_t presence = 0x50;
    UnknownAdditions kept{{4, &presence}, {2, encodings}}, miscounted{{4, &presence}, {1, encodings}};
    // With nothing kept, the field for unknown additions still takes one bit: 0000010 announces
    // three, and 100 says that just the first is there.
    cases.add("nothing kept", type, Versioned{0x80, true, true}, both("1 1 0000010 100 | x01 x80"));
    // Kept bits follow those of the known additions: 10 and 0101 make six, sent as 0000101.
    cases.add("two of four", type, Versioned{0x80, true, true, 0, &kept},
              both("1 1 0000101 10 0101 | x01 x80 x02 x6162 x01 x63"));
    // Index 70 is too large for the six bits of the short form, so a 1 follows the extension bit,
    // then the length x01 and the index x46.
    cases.add("an alternative", either, Either{2, {{70, encodings[0]}}}, both("1 1 | x01 x46 x02 x6162"));
    cases.refuseValue("fewer encodings than bits", type, Versioned{0x80, true, true, 0, &miscounted}, "E0037");

    // What XML keeps has no index, and would be taken for the first addition.
    const Type newer =
        t.choice<Either>("Newer", {t.more(), t.field("flag", t.boolean(), &Either::flag), t.unknown(&Either::unknown)});
    cases.refuseValue("an alternative without an index", newer, Either{2, {{0, encodings[0]}}}, "E0037E");
    // Index 0 belongs to flag in this type, so 1 is the lowest that an unknown alternative can
    // have here.
    cases.add("the next alternative", newer, Either{2, {{1, encodings[0]}}}, both("1 0 000001 | x02 x6162"));
    cases.run();
}

// The index counts from the first addition, so the size of the root is added to find the
// alternative. For 2^64 - 1 and a root of one, a 64-bit sum would wrap to 0 and select flag. The
// result must be choice 0 instead, which stands for no known alternative.
TEST(PerExtensions, anIndexNeverWrapsOntoTheRoot)
{
    TableBuilder t;
    PerWorld world{t.pdu(t.choice<Either>("Either", {t.field("flag", t.boolean(), &Either::flag), t.more()}))};
    const auto value = world.decode<Either>(VYR_PER_ALIGNED, aligned("1 1 | x08 xFFFFFFFFFFFFFFFF x01 x80"));
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ(value->choice, 0);
}

TEST(PerSequences, preamblesMayBeLongerThanAWord)
{
    struct Many
    {
        uint8_t present[16];
        bool flags[120];
    };
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types.automaticTags();
    std::vector<Field> fields;
    Many value{};
    std::string preamble, components;
    for (int i = 0; i < 120; ++i) {
        // C++ has no pointer to a member for a single array element. The cast therefore gives each
        // field the offset of the whole array, and the addition below moves it to element i, which
        // works because a bool takes one byte here.
        fields.push_back(t.field("flag" + std::to_string(i), t.boolean(), reinterpret_cast<bool Many::*>(&Many::flags))
                             .optional(Presence::bit(i)));
        fields.back().offset += i;
        preamble += i % 7 == 0 ? '1' : '0';
        // From here on just the 18 indices 0, 7, ... 119 are left. Their values alternate between
        // false and true, so a component that is read for the wrong bit of the preamble shows up.
        if (i % 7 != 0) continue;
        vyr_set_bit(value.present, i, sizeof value.present);
        components += (value.flags[i] = i % 2 != 0) ? '1' : '0';
    }
    cases.add("every seventh", t.sequence<Many>("Many").fields(fields), value, both(preamble + components));
    cases.run();
}

// ---- Open types and contained values ----

struct Entry
{
    int32_t code;
    std::uint16_t type;
};

struct Message
{
    int32_t code;
    // Holds either octets, as in {0, count, units}, or a decoded value with the number of its
    // type, as in {type, 0, nullptr, value}.
    VyrOpenTypeValue content;
    // Follows the content directly, so a coder that leaves the open type at the wrong bit gets
    // this one wrong.
    bool behind;
};

// Code 0 is for an OCTET STRING, code 1 for another Message.
struct MessageTypes
{
    // The message contains itself through its own object set, so it is created by name first and
    // gets its fields once the set exists. The types in the entries can be filled in last, because
    // they are numbers of PDUs that must be complete before they are registered.
    explicit MessageTypes(TableBuilder& t) : message{t.automaticTags().sequence<Message>("Message")}
    {
        t.flags(VYR_TABLE_AUTO_OPEN_TYPES);
        const Type entry = t.objectClass<Entry>("ENTRY").fields(
            {t.field("code", t.integer(), &Entry::code).with(VYR_FIELD_UNIQUE), t.field("Type", t.typeField(), &Entry::type)});
        // The set takes the addresses of entries that are still empty. They are members, so this
        // object has to stay in its place as long as the tables are in use.
        const ObjectSet set = t.objectSet(entry, {&entries[0], &entries[1]});
        message.fields({t.field("code", t.integer().range(0, 1), &Message::code),
                        t.field("content", t.openType().constrained(selectedBy(set, "Type", {{message, "code", "code"}})),
                                &Message::content),
                        t.field("behind", t.boolean(), &Message::behind)});
        // The message is registered before the string and so becomes PDU 1 where the table was
        // empty, a number that several tests write out.
        entries[1] = {1, static_cast<std::uint16_t>(t.requirePdu(message))};
        entries[0] = {0, static_cast<std::uint16_t>(t.requirePdu(t.octetString().as<Bytes>()))};
    }

    // Gives a message with a decoded value and no octets. Just the address is taken, so the value
    // must outlive the message, and it must have the type that the code selects.
    Message holding(uint8_t code, const void* value) const
    {
        return {code, {entries[code].type, 0, nullptr, const_cast<void*>(value)}, true};
    }

    Entry entries[2];
    Type message;
};

// Writes a part of the octets in the notation of the expected encodings: the one octet 0xAB gives
// " xAB ". For a count of 0 no x is written, as it would stand without digits.
std::string field(const Octets& octets, std::size_t first, std::size_t count)
{
    std::string digits = count != 0 ? " x" : "";
    for (std::size_t i = first; i < first + count; ++i)
        digits += {"0123456789ABCDEF"[octets[i] >> 4], "0123456789ABCDEF"[octets[i] & 15]};
    return digits + " ";
}

// The lengths that X.691 11.9.3.8 gives each of these numbers of units, and how many units follow each.
struct Fragments
{
    std::size_t total;
    std::vector<std::pair<const char*, std::size_t>> runs;

    // Puts each length in front of its share of the units. The exchange hands the old start to
    // field and moves on by count, so the counts must add up to the number of units.
    std::string around(const Octets& units) const
    {
        std::string fields;
        std::size_t first = 0;
        for (const auto& [length, count] : runs) fields += length + field(units, std::exchange(first, first + count), count);
        return fields;
    }
};

// A fragment's octet is C0 plus the number of 16K blocks, at most four, and a further length has
// to follow it. That is why exactly 16384 units end with x00. For 98500, xC4 covers 65536, xC2
// covers 32768 and x80C4 the last 196. aroundValuesInOpenTypes refers to these rows by index, so
// their order matters.
const Fragments fragmentCases[] = {
    {127, {{"x7F", 127}}},
    {128, {{"x8080", 128}}},
    {16383, {{"xBFFF", 16383}}},
    {16384, {{"xC1", 16384}, {"x00", 0}}},
    {65536, {{"xC4", 65536}, {"x00", 0}}},
    {65537, {{"xC4", 65536}, {"x01", 1}}},
    {98500, {{"xC4", 65536}, {"xC2", 32768}, {"x80C4", 196}}},
};

// As 251 doesn't divide a power of two, fragments begin with different octets: at 16384 the
// pattern stands at 69, at 65536 at 25. A fragment that is lost, repeated or swapped thus changes
// the data.
Octets pattern(std::size_t size)
{
    Octets octets(size);
    for (std::size_t i = 0; i < size; ++i) octets[i] = static_cast<uint8_t>(i % 251);
    return octets;
}

// Decodes the expected octets rather than those just encoded, so a mistake made in both directions
// can't cancel out. The length call isn't told the rules and relies on the encoding before it,
// which fixes their order. A failed ASSERT leaves this helper only, and the calling test goes on.
template <class T>
void expectBothWays(World& world, int pdu, const T& value, const std::string& fields)
{
    for (const std::uint32_t rules : variants) {
        const Octets expected = packed(fields, rules == VYR_PER_ALIGNED);
        EXPECT_EQ(world.encode(rules, value, pdu), expected);
        EXPECT_EQ(vyrDetermineEncodingLength(&world, pdu, &value), expected.size());
        const auto decoded = world.decode<T>(rules, expected, pdu);
        ASSERT_TRUE(decoded) << world.message();
        EXPECT_EQ(vyrGetBytesReadByDecoder(&world), expected.size());
        EXPECT_EQ(vyrCmpValue(&world, pdu, &value, &*decoded), 0);
    }
}

TEST(PerFragments, ofStringsListsAndOpenTypes)
{
    inAnyMemory([] {
        TableBuilder t;
        t.automaticTags()
            .pdu(between<Bytes>(t, t.octetString()))
            .pdu(between<Bytes>(t, t.sequenceOf(t.integer().range(0, 255))));
        t.pdu(between<VyrOpenTypeValue>(t, t.openType()));
        PerWorld world{t, STRICT_ENCODING_DECODING_RULES};
        for (const Fragments& fragments : fragmentCases) {
            SCOPED_TRACE(fragments.total);
            Octets units = pattern(fragments.total);
            const auto count = static_cast<std::uint32_t>(units.size());
            const std::string fields = "1 | " + fragments.around(units) + " 1";
            // An integer from 0 to 255 takes exactly eight bits, so a list of them and an OCTET
            // STRING have the same encoding. The leading bit moves all units off the octet
            // boundaries in the unaligned variant.
            for (const int pdu : {1, 2}) expectBothWays(world, pdu, Between<Bytes>{.value = {count, units.data()}}, fields);
            expectBothWays(world, 3, Between<VyrOpenTypeValue>{.value = {0, count, units.data()}}, fields);
        }
    });
}

// An OCTET STRING whose encoding has just these lengths.
TEST(PerFragments, aroundValuesInOpenTypes)
{
    inAnyMemory([] {
        TableBuilder t;
        const MessageTypes types{t};
        PerWorld world{t, AUTOMATIC_ENCDEC | STRICT_ENCODING_DECODING_RULES};
        // Each inner string is chosen so that together with its lengths it fills one of the rows
        // above. 126 units and x7E make 127 octets, row 0; 65533 units with one octet for xC3 and
        // two for xBFFD make 65536, row 4, which ends with an empty fragment.
        const std::pair<Fragments, int> cases[] = {
            {{126, {{"x7E", 126}}}, 0},
            {{127, {{"x7F", 127}}}, 1},
            {{16381, {{"xBFFD", 16381}}}, 2},
            {{16382, {{"xBFFE", 16382}}}, 3},
            {{65533, {{"xC3", 49152}, {"xBFFD", 16381}}}, 4},
            {{65534, {{"xC3", 49152}, {"xBFFE", 16382}}}, 5},
        };
        for (const auto& [inner, outer] : cases) {
            SCOPED_TRACE(inner.total);
            Octets units = pattern(inner.total);
            const Bytes string{static_cast<std::uint32_t>(units.size()), units.data()};
            expectBothWays(world, 1, types.holding(0, &string),
                           "0 | " + fragmentCases[outer].around(aligned(inner.around(units))) + " 1");
        }
    });
}

TEST(PerFragments, nestedInEachOtherTakeNoCopyForEachLevel)
{
    TableBuilder t;
    const MessageTypes types{t};
    Octets units = pattern(200'000);
    const Bytes string{static_cast<std::uint32_t>(units.size()), units.data()};
    std::array<Message, 40> levels;
    // The lowest level holds the string and each further one the message below it, by address. The
    // array doesn't grow, so these addresses stay valid.
    for (std::size_t i = 0; i < levels.size(); ++i)
        levels[i] = i == 0 ? types.holding(0, &string) : types.holding(1, &levels[i - 1]);
    for (const std::uint32_t rules : variants) {
        PerWorld world{t, AUTOMATIC_ENCDEC};
        const Octets encoding = world.encode(rules, levels.back());
        const HeapUse heap{world};
        const auto decoded = world.decode<Message>(rules, encoding);
        ASSERT_TRUE(decoded) << world.message();
        // Forty levels that each copied their content would take about forty times the encoding,
        // far above this bound of eight.
        EXPECT_LT(heap.most(), 8 * encoding.size());
        EXPECT_EQ(vyrCmpValue(&world, 1, &levels.back(), &*decoded), 0);
    }
}

// Fragments count bits, characters or octets of UTF-8, so they may end inside an octet of the value or inside a character.
TEST(PerFragments, countTheUnitsOfTheirString)
{
    using Wide = Counted<const char32_t>;
    Octets units = pattern(2049);
    // 16387 bits are 2048 octets and three bits more. These three are the 101 at the top of 0xA0,
    // and they follow the second length, x03.
    units.back() = 0xA0;
    // NumericString has eleven characters, the space first, so '7' has index 8 and takes four
    // bits. 16384 of them fill 8192 octets of 88, and two are left for the last length.
    const std::string digits(16386, '7');
    // In UTF-8 this is one octet for 'a' and two for each alpha, 16385 in all. The odd start makes
    // the first 16384 end after the CE of the last character, whose B1 comes behind the next
    // length.
    const std::u32string wide = U"a" + std::u32string(8192, U'α');
    inAnyMemory([&] {
        TableBuilder t;
        t.pdu(between<Bytes>(t, t.bitString())).pdu(between<Counted<char>>(t, t.numericString()));
        PerWorld world{t.pdu(between<Wide>(t, t.utf8String()))};
        expectBothWays(world, 1, Between<Bytes>{.value = {16387, units.data()}},
                       "1 | xC1" + field(units, 0, 2048) + "x03 101 1");
        expectBothWays(world, 2, Between<Counted<char>>{.value = pointingTo(digits)},
                       "1 | xC1" + repeated(8192, "88") + "x02 x88 1");
        expectBothWays(world, 3, Between<Wide>{.value = {8193, wide.data()}},
                       "1 | xC1 x61" + repeated(8191, "CEB1") + "xCE x01 xB1 1");
    });
}

// The nested call closes the input and opens it again while the decoder reads from the joined fragments.
TEST(PerFragments, ofAnAdditionMayHoldAContainedValue)
{
    struct Envelope
    {
        uint8_t present;
        Contained<Bytes> letter;
    };
    Octets units = pattern(20000);
    Bytes string{20000, units.data()};
    // Three layers of the same data, each with three more octets for its lengths: the string of
    // 20000, the OCTET STRING of 20003 that contains it, and the open type of 20006 around the
    // addition. The remainders behind the first 16384 are 3616, 3619 and 3622, or 0xE20, 0xE23 and
    // 0xE26.
    const Octets contents = aligned(Fragments{20000, {{"xC1", 16384}, {"x8E20", 3616}}}.around(units));
    const Octets addition = aligned(Fragments{20003, {{"xC1", 16384}, {"x8E23", 3619}}}.around(contents));
    const std::string fields = "1 1 0000000 1 | " + Fragments{20006, {{"xC1", 16384}, {"x8E26", 3622}}}.around(addition) + " 1";
    inAnyMemory([&] {
        TableBuilder t;
        const Type letter = t.automaticTags().containing(t.octetString(), t.octetString().named("Letter").as<Bytes>());
        const Type envelope =
            t.sequence<Envelope>("Envelope", {t.more(), t.field("letter", letter, &Envelope::letter).optional(0x80)});
        const int pdu = t.requirePdu(between<Envelope>(t, envelope));
        PerWorld world{t};
        expectBothWays(world, pdu, Between<Envelope>{.value = {0x80, {{}, &string}}}, fields);
    });
}

TEST(PerFragments, countAgainstTheMemoryLimit)
{
    TableBuilder t;
    const MessageTypes types{t};
    Octets input = hex("00");
    // Gives 32 full fragments and no final length. Since the units are C4 as well, the content
    // again reads as fragments of 64K when it is decoded as an OCTET STRING.
    for (int i = 0; i < 32; ++i) input = std::move(input) + hex("C4") + Octets(65536, 0xC4);
    for (const std::uint32_t decodesContents : {0u, unsigned{AUTOMATIC_ENCDEC}}) {
        PerWorld world{t, RESTRAIN | decodesContents};
        // The limit of 1000 lies far below the first fragment. The call has to fail for this
        // reason, and not because the input ends, which it would notice only after gathering two
        // megabytes.
        vyrSetDecodingLength(&world, 1000);
        const HeapUse heap{world};
        EXPECT_FALSE(world.decode<Message>(VYR_PER_ALIGNED, input));
        EXPECT_EQ(world.code(), VYR_RC_BUFFER_TOO_SMALL) << world.message();
        EXPECT_LT(heap.most(), input.size() + input.size() / 4); // the test's own copy of the input is among it
    }
}

TEST(PerFragments, ofAStoredEncodingAreTracedOneByOne)
{
    TableBuilder t;
    PerWorld world{t.pdu(t.openType().as<VyrOpenTypeValue>()), DEBUGPDU};
    Octets units = pattern(16385);
    const std::string trace = printedBy(world, [&] {
        world.encode(VYR_PER_ALIGNED, VyrOpenTypeValue{0, 16385, units.data()});
    });
    // Lengths in a trace are octets, a dot and the bits left over, so a full fragment shows as
    // 16384.0. The one unit beyond it has to come in a second fragment.
    EXPECT_THAT(trace, testing::StartsWith("OpenType [length = 16384.0 fragment = 1]"));
}

TEST(PerOpenTypes, holdACompleteEncoding)
{
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types;
    const MessageTypes types{t};
    const Bytes string = pointingTo<uint8_t>("ab");
    // The open type has a length of 3, for the string's own length x02 and its two octets.
    cases.add("named by its key", types.message, types.holding(0, &string), both("0 | x03 x026162 1"));
    cases.refuse<Message>("empty", types.message, both("0 | x00 1"), "D0090");
    // The outer length 2 covers x02 and x61 only. The string must not take its second octet from
    // behind the open type, though x62 is there.
    cases.refuse<Message>("a value that goes beyond it", types.message, both("0 | x02 x026162 1"), "D0037");
    cases.refuseValue("nothing", types.message, Message{}, "E0090");

    uint8_t five = 5;
    const Type small = t.integer().range(0, 7).named("Small").as<uint8_t>();
    // Five takes the bits 101. An OCTET STRING can hold whole octets only, so they are padded to
    // A0 with length 1, while the BIT STRING below keeps exactly three bits.
    addBetween(cases, "in an OCTET STRING", t.containing(t.octetString(), small), Contained<uint8_t>{{}, &five}, "| x01 xA0");
    addBetween(cases, "in a BIT STRING", t.containing(t.bitString(), small), Contained<uint8_t>{{}, &five}, "| x03 101");
    cases.run(AUTOMATIC_ENCDEC, AUTOMATIC_ENCDEC);
}

// ---- Hostile input ----

template <class T>
struct Twins
{
    T a, b;
};

// With the key behind the content, the decoder can't tell what the open types hold until it has
// read past them, and has to remember each one until then.
template <class Content>
struct BeforeKey
{
    Content content;
    int32_t key;
};

// With two octets each, notes may take more than the value. Just beyond a power of two, arrays that double are at their
// largest.
TEST(PerOpenTypes, thatWaitTakeMemoryInProportion)
{
    struct Entry
    {
        int32_t key;
        std::uint16_t type;
    } number{1, 0};
    using Open = VyrOpenTypeValue;
    TableBuilder t;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags();
    // The range from 1 to 1 leaves one value, so the key takes no bits. The input then consists of
    // counts and open types, and the key still selects the entry above.
    const Type octet = t.integer().range(0, 255).as<int32_t>(), one = t.integer().range(1, 1);
    number.type = static_cast<std::uint16_t>(t.requirePdu(octet));
    const Type entries = t.objectClass<Entry>("ENTRY").fields(
        {t.field("key", t.integer(), &Entry::key).with(VYR_FIELD_UNIQUE), t.field("Type", t.typeField(), &Entry::type)});
    const ObjectSet numbers = t.objectSet(entries, {&number});

    // SEQUENCE { content, key }, where the key selects what the open types in the content hold.
    const auto beforeKey = [&]<class Content>(const char* name, auto contentOf, const Content*) {
        const Type whole = t.sequence<BeforeKey<Content>>(name);
        const Type open = t.openType().constrained(selectedBy(numbers, "Type", {{whole, "key", "key"}}));
        return whole.fields(
            {t.field("content", contentOf(open), &BeforeKey<Content>::content), t.field("key", one, &BeforeKey<Content>::key)});
    };
    const auto itself = [](const Type& open) { return open; };
    // A fixed size of one needs no count, so such a list costs memory but not a single bit of
    // input.
    const auto single = [&](const Type& open) { return t.sequenceOf(open).size(1).as<Counted<Open>>(); };
    const auto twins = [&]<class T>(const Type& type, const T*) {
        return t.sequence<Twins<T>>("Twins", {t.field("a", type, &Twins<T>::a), t.field("b", type, &Twins<T>::b)});
    };
    using Four = Twins<Twins<Counted<Open>>>;
    using Sixteen = Twins<Twins<Four>>;
    const auto thirtyTwo = [&](const Type& open) { // components that take turns, each with a list
        const Type two = twins(single(open), static_cast<Counted<Open>*>(nullptr));
        // Every call of twins doubles the number of lists: two, four and eight here, then sixteen
        // and thirty-two.
        const Type eight = twins(twins(two, static_cast<Twins<Counted<Open>>*>(nullptr)), static_cast<Four*>(nullptr));
        return twins(twins(eight, static_cast<Twins<Four>*>(nullptr)), static_cast<Sixteen*>(nullptr));
    };
    const auto listOf = [&](auto element) { return [&t, element](const Type& open) { return t.sequenceOf(element(open)); }; };
    const Type item = beforeKey("Item", itself, static_cast<Open*>(nullptr));
    const Type singleItem = beforeKey("SingleItem", single, static_cast<Counted<Open>*>(nullptr));
    const auto lists = [&](const Type& open) { return t.sequenceOf(single(open)).size(256); };
    const Type listsItem = beforeKey("ListsItem", lists, static_cast<Counted<Counted<Open>>*>(nullptr));
    const std::pair<const char*, int> cases[] = {
        {"list", t.requirePdu(beforeKey("List", listOf(itself), static_cast<Counted<Open>*>(nullptr)))},
        {"a list each", t.requirePdu(beforeKey("Lists", listOf(single), static_cast<Counted<Counted<Open>>*>(nullptr)))},
        {"32 lists each", t.requirePdu(beforeKey("Many", listOf(thirtyTwo), static_cast<Counted<Twins<Sixteen>>*>(nullptr)))},
        {"a key each", t.requirePdu(t.sequenceOf(item).as<Counted<BeforeKey<Open>>>())},
        {"a list and a key each", t.requirePdu(t.sequenceOf(singleItem).as<Counted<BeforeKey<Counted<Open>>>>())},
        {"a key for 256 lists", t.requirePdu(t.sequenceOf(listsItem).as<Counted<BeforeKey<Counted<Counted<Open>>>>>())},
        {"fixed type", t.requirePdu(t.sequenceOf(t.openType().constrained(holds(octet))).as<Counted<Open>>())},
    };
    // Two octets form one open type: the length 01 and the value 05. Sixteen doublings give 65536
    // of them.
    Octets elements = hex("01 05");
    for (int doublings = 16; doublings > 0; --doublings) elements = elements + elements;
    for (const auto& [what, pdu] : cases) {
        const bool areMany = pdu == cases[2].second, areLists = pdu == cases[5].second;
        const Octets more{elements.data(), 64}; // for the last of 2049 elements, or one more after 64K
        // 88 01 announces 2049 elements with 32 open types each, 65568 in all, so the 64 octets of
        // more supply the last 32. 81 00 announces 256 elements of 256 lists, which the 65536 open
        // types fill exactly. Elsewhere C4 is followed by 01, for one element beyond 64K. Octets
        // left over at the end don't make the call fail.
        const Octets input =
            areMany ? hex("88 01") + elements + more : hex(areLists ? "81 00" : "C4") + elements + hex("01") + more;
        for (const std::uint32_t flags : {AUTOMATIC_ENCDEC, AUTOMATIC_ENCDEC | DONT_FREE_ENCODED}) {
            PerWorld world{t, flags};
            const HeapUse heap{world};
            EXPECT_TRUE(world.decode<Counted<char>>(VYR_PER_UNALIGNED, input, pdu)) << world.message();
            EXPECT_LT(heap.most(), 100 * input.size()) << what << " " << flags;
        }
    }
}

TEST(PerDecoder, spendsNothingOnMereCounts)
{
    struct Large
    {
        Varying<uint8_t, 1000> octets;
    };
    struct Tree
    {
        Tree* next;
    };
    TableBuilder t;
    const Type nulls = t.sequenceOf(t.null()), tree = t.sequence<Tree>("Tree");
    // The sequence is its own component, so it gets its fields after it has been created.
    tree.fields({t.field("next", tree, &Tree::next).optional()});
    t.pdu(t.sequenceOf(t.sequence<Large>("Large", {t.field("octets", t.octetString(), &Large::octets)})).as<Counted<Large>>());
    t.pdu(nulls.as<Bytes>()).pdu(t.sequenceOf(nulls.size(60000)).size(60000).as<Counted<Bytes>>()).pdu(tree);
    t.pdu(t.sequenceOf(t.sequence<Large>("Large", {t.field("octets", t.octetString(), &Large::octets)}))
              .size(0, 65535)
              .as<Counted<Large>>());
    // Each input promises far more than it brings. C4 00 announces 65536 elements with room for
    // 1000 octets each, about 65 MB, and FF FF does the same as a count of 16 bits. A thousand
    // times C4 stands for 65 million NULLs, and size 60000 twice for 3.6 billion without any
    // input. In the last one every bit opens another level of the tree, up to 8000.
    const std::tuple<int, Octets, int, const char*> cases[] = {
        {1, hex("C4 00"), VYR_RC_INPUT_TOO_SHORT, "'octets'"},
        {5, hex("FF FF 00"), VYR_RC_INPUT_TOO_SHORT, "'octets'"},
        {2, Octets(1000, 0xC4), 17, "D0063"},
        {3, hex("00"), 17, "D0063"},
        {4, Octets(1000, 0xFF), 109, "'next'"},
    };
    for (const auto& [pdu, input, code, message] : cases) {
        SCOPED_TRACE(pdu);
        PerWorld world{t};
        const HeapUse heap{world};
        EXPECT_FALSE(world.decode<uint8_t>(VYR_PER_UNALIGNED, input, pdu));
        EXPECT_EQ(world.code(), code);
        EXPECT_THAT(world.message(), HasSubstr(message));
        EXPECT_LT(heap.most(), 4u << 20);
    }
}

struct Empty
{
    uint8_t null;
};

template <class T>
struct Four
{
    // Pointers, so that each component takes a block of its own although it has no bits in the
    // encoding.
    T *a, *b, *c, *d;
};

// Each of them owns 20 blocks.
TEST(PerDecoder, countsElementsWithoutBitsWithAllTheirBlocks)
{
    using Inner = Four<Empty>;
    using Outer = Four<Inner>;
    TableBuilder t;
    const auto four = [&]<class T>(const char* name, const Type& part, T*) {
        return t.sequence<Four<T>>(name, {t.field("a", part, &Four<T>::a), t.field("b", part, &Four<T>::b),
                                          t.field("c", part, &Four<T>::c), t.field("d", part, &Four<T>::d)});
    };
    const Type empty = t.sequence<Empty>("Empty", {t.field("null", t.null(), &Empty::null)});
    const Type outer = four("Outer", four("Inner", empty, static_cast<Empty*>(nullptr)), static_cast<Inner*>(nullptr));
    t.pdu(t.sequenceOf(outer).as<Counted<Outer>>()).pdu(t.sequenceOf(outer).as<Node<Outer>*>());
    for (const int pdu : {1, 2}) {
        PerWorld world{t};
        const HeapUse heap{world};
        // Four fragments announce 262144 elements. Each has 4 inner values with 4 empty ones
        // apiece, so five octets would ask for more than five million blocks.
        EXPECT_FALSE(world.decode<uint8_t>(VYR_PER_UNALIGNED, hex("C4 C4 C4 C4 00"), pdu));
        EXPECT_THAT(world.message(), HasSubstr("D0063"));
        EXPECT_LT(heap.most(), 4u << 20);
        // 83 E8 is 1000 elements with 20000 blocks in all, which must still pass.
        EXPECT_TRUE(world.decode<uint8_t>(VYR_PER_UNALIGNED, hex("83 E8"), pdu)) << "a thousand";
    }
}

// Three octets could become 100 MB of XML.
TEST(PerDecoder, countsTheComponentsInElementsWithoutBits)
{
    TableBuilder t;
    const Type holder = t.sequence<Empty>("Empty", {t.field("null", t.null(), &Empty::null)});
    // The two lists differ in what an element contains. Sequences with a component are refused
    // from 65537 on (C4 01), while 262144 bare integers pass, so a count of elements alone doesn't
    // decide.
    t.pdu(t.sequenceOf(holder).as<Counted<Empty>>()).pdu(t.sequenceOf(t.integer().range(5, 5).as<uint8_t>()).as<Bytes>());
    PerWorld world{t};
    EXPECT_TRUE(world.decode<uint8_t>(VYR_PER_UNALIGNED, hex("C4 00"), 1)) << "2^16 of them; " << world.message();
    EXPECT_FALSE(world.decode<uint8_t>(VYR_PER_UNALIGNED, hex("C4 01"), 1));
    EXPECT_THAT(world.message(), HasSubstr("D0063"));
    EXPECT_TRUE(world.decode<uint8_t>(VYR_PER_UNALIGNED, hex("C4 C4 C4 C4 00"), 2)) << world.message();
}

// ---- Calls ----

TEST(PerCalls, aValueWithoutBitsIsOneOctet)
{
    TableBuilder t;
    PerWorld world{t.pdu(t.null().as<uint8_t>()).pdu(t.integer().range(0, 7).as<int32_t>()), STRICT_ENCODING_DECODING_RULES};
    EXPECT_EQ(world.encode(VYR_PER_ALIGNED, int32_t{5}), hex("A0"));
    EXPECT_EQ(vyrDetermineNumberOfPadBits(&world), 5u);
    // A complete encoding has at least one octet. The NULL leaves all its 8 bits as padding, the
    // integer above only 5, as 101 takes three.
    EXPECT_EQ(world.encode(VYR_PER_ALIGNED, uint8_t{}), hex("00"));
    EXPECT_EQ(vyrDetermineNumberOfPadBits(&world), 8u);

    vyrSetPresetDecFlags(&world, VYR_PRESET_UPDATE_INPUT);
    Octets two = hex("00 A0");
    VyrBuf input{2, two.data()};
    for (int pdu : {1, 2}) {
        void* value = nullptr;
        ASSERT_EQ(vyrDecode(&world, &pdu, &input, &value), 0) << world.message();
        // The input moves on by one octet with each value, so the numbers of the PDUs, 1 and 2,
        // equal the octets read so far. The second call starts where the first stopped.
        EXPECT_EQ(input.length, 2u - pdu);
        EXPECT_EQ(vyrDetermineNumberOfPadBits(&world), pdu == 1 ? 8u : 5u);
        vyrFreePDU(&world, pdu, value);
    }
}

TEST(PerCalls, elementsBeyondTheKeepCountTakeNoMemory)
{
    using List = Between<Counted<Bytes>>;
    TableBuilder t;
    t.pdu(between<Counted<Bytes>>(t, t.sequenceOf(t.octetString()).named("\001\001Strings")));
    std::string fields = "1 | x83E8";
    for (int i = 0; i < 1000; ++i) fields += " x8400" + repeated(1024);
    const Octets input = unaligned(fields + " 1");

    // Two octets less make the last of the thousand strings incomplete, so the failure comes after
    // all the others have been read.
    const Octets cut{input.data(), input.size() - 2};

    PerWorld world{t};
    // The entry at index 1 is no address but a number, here the count of elements to keep: two of
    // the thousand remain.
    const VyrRoutine functions[] = {nullptr, reinterpret_cast<VyrRoutine>(std::uintptr_t{2})};
    world.block->userFunctions = functions;
    const HeapUse heap{world};
    const auto value = world.decode<List>(VYR_PER_UNALIGNED, input);
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ(value->value.count, 2u);
    EXPECT_TRUE(value->behind);

    // A failure makes HeapUse look once more, behind all the elements. World holds a copy of the input.
    EXPECT_FALSE(world.decode<List>(VYR_PER_UNALIGNED, cut));
    // The input is about one megabyte and its copy is counted, so a quarter of that is left for
    // all else. Keeping the skipped strings would need another megabyte.
    EXPECT_LT(heap.most(), input.size() + input.size() / 4);
}

// Nothing may note a place in such an element, for its memory is gone before the call ends.
TEST(PerCalls, skippedElementsMayHoldOtherEncodings)
{
    struct Item
    {
        Message message;
        Contained<Bytes> contained;
        Node<Bytes>* strings;
    };
    // One item holds a message with "ab" in its open type, an OCTET STRING that contains "c", and
    // a list of "d" and "e". These are three different ways for an element to refer to other
    // memory.
    const std::string item = "0 | x03 x026162 1 | x02 x0163 x02 x0164 x0165 ";
    inAnyMemory([&] {
        TableBuilder t;
        const MessageTypes types{t};
        const Type element = t.sequence<Item>(
            "Item", {t.field("message", types.message, &Item::message),
                     t.field("contained", t.containing(t.octetString(), t.octetString().as<Bytes>()), &Item::contained),
                     t.field("strings", t.sequenceOf(t.octetString()), &Item::strings)});
        const int pdu = t.requirePdu(between<Counted<Item>>(t, t.sequenceOf(element).named("\001\001Items")));
        PerWorld world{t, AUTOMATIC_ENCDEC};
        const VyrRoutine functions[] = {nullptr, reinterpret_cast<VyrRoutine>(std::uintptr_t{1})};
        world.block->userFunctions = functions;

        const auto value =
            world.decode<Between<Counted<Item>>>(VYR_PER_ALIGNED, aligned("1 | x03 " + item + item + item + "1"), pdu);
        ASSERT_TRUE(value) << world.message();
        // Three items were read and one is kept, so the count is x01. The final bit shows that the
        // decoder stepped over the other two completely.
        EXPECT_EQ(world.encode(VYR_PER_ALIGNED, *value, pdu), aligned("1 | x01 " + item + "1"));
        // Equal octets don't prove that the content was decoded, as they could also have been
        // written back as they came. The pointer does.
        EXPECT_NE(value->value.elements[0].message.content.decoded, nullptr);
    });
}

TEST(PerCalls, tracesShowEachField)
{
    struct Reading
    {
        uint8_t present;
        int32_t level;
        bool absent;
        Counted<Counted<char>> names;
    };
    TableBuilder t;
    t.pdu(t.sequence<Reading>("Reading", {t.field("level", t.integer().range(0, 1000), &Reading::level),
                                          t.field("absent", t.boolean(), &Reading::absent).optional(0x80),
                                          t.field("names", t.sequenceOf(t.ia5String()), &Reading::names)}));
    PerWorld world{t, DEBUGPDU};
    Counted<char> name = pointingTo("ab");
    // The field count is 2 because absent is left out. The level takes 10 bits for 0 to 1000,
    // shown as 1.2, and two characters of 7 bits make 1.6. With one preamble bit and eight bits
    // each for the count and the string's length, the total is 41 bits, or 5.1.
    const std::string expected =
        "Reading SEQUENCE [fieldcount (not encoded) = 2]\n"
        "  level INTEGER [length (not encoded) = 1.2]\n"
        "    7\n"
        "  names SEQUENCE OF [count = 1]\n"
        "    IA5String [length = 1.6]\n"
        "      \"ab\"\n"
        "Total encoded length = 5.1\n";
    Octets encoding;
    EXPECT_EQ(printedBy(world,
                        [&] {
                            encoding = world.encode(VYR_PER_UNALIGNED, Reading{0, 7, false, {1, &name}});
                        }),
              expected);
    EXPECT_EQ(printedBy(world, [&] { world.decode<Reading>(VYR_PER_UNALIGNED, encoding); }), expected);
    EXPECT_THAT(printedBy(world,
                          [&] {
                              // 1001 is just above the range, so the trace has to name the field
                              // at which coding stopped.
                              world.encode(VYR_PER_UNALIGNED, Reading{0, 1001});
                          }),
                HasSubstr("  level INTEGER [encode/decode error]\n"));
}

TEST(PerCalls, tracesNoUnusedBits)
{
    TableBuilder t;
    PerWorld world{t.pdu(t.bitString().as<Counted<uint8_t>>()), DEBUGPDU};
    uint8_t bits[] = {0xAB, 0xCF};
    // Twelve bits end in the middle of 0xCF. Its lower half is not part of the value and has to
    // appear as 0.
    EXPECT_THAT(printedBy(world, [&] { world.encode(VYR_PER_ALIGNED, Counted<uint8_t>{12, bits}); }), HasSubstr("0xabc0"));
}

// ---- For generated code ----

TEST(PerSupport, answersAboutTypes)
{
    TableBuilder t;
    const Type number = t.integer().constrained(range(-10, 0) | range(5, 300)).extensible().as<std::int16_t>();
    const Type huge = t.integer().range(0, 300).extensible().as<Bytes>(), plain = t.integer().as<int32_t>();
    const Type bits = t.bitString().size(0, 9).as<Varying<uint8_t, 2>>();
    PerWorld world{t.pdu(number).pdu(huge).pdu(plain).pdu(bits)};
    std::int64_t lower = 0, upper = 0;
    // The bounds enclose both ranges, from -10 to 300, and say nothing of the gap between 0 and 5.
    // Hence -3 lies in the root below, while 3 does not.
    EXPECT_EQ(vyr_get_signed_bounds(&world, t.entry(number).constraint, &lower, &upper, 2), VYR_BOUNDS_RANGE);
    EXPECT_EQ(std::pair(lower, upper), std::pair(std::int64_t{-10}, std::int64_t{300}));
    EXPECT_EQ(inExtensionRoot(&world, &t.entry(number), -3), 1);
    EXPECT_EQ(inExtensionRoot(&world, &t.entry(number), 3), 0);
    EXPECT_EQ(inExtensionRoot(&world, &t.entry(bits), 10), 0);
    // The octets are read with the highest first: 01 2C is 300, the upper bound, and 01 2D is 301.
    EXPECT_EQ(vyrHugeInExtensionRoot(&world, &t.entry(huge), 2, hex("01 2C").data()), 1);
    EXPECT_EQ(vyrHugeInExtensionRoot(&world, &t.entry(huge), 2, hex("01 2D").data()), 0);
    EXPECT_EQ(vyrEstimatedSizeOf(&t.entry(bits)), 6u);
    // Counts the zeros in the first nine bits. 1010 0000 has six, and the ninth bit, the first of
    // FF, adds none.
    EXPECT_EQ(vyr_count_preamble_0(hex("A0 FF").data(), 9), 6u);
}

TEST(PerSupport, dswapOutLinksNewBlocksUnlessTheyAreSkipped)
{
    TableBuilder t;
    PerWorld world{t.pdu(t.octetString().as<Bytes>())};
    memory::beginCall(world);
    memory::beginDecodeMemory(world, nullptr, 0, nullptr);
    void *root = nullptr, *data = nullptr, *skipped = nullptr, *next = nullptr;
    auto* const value = static_cast<Bytes*>(dswapOut(&world, nullptr, &root, sizeof(Bytes), true, true));
    world.valueBase = value;
    // Base and offset tell dswapOut where the address of the next block belongs, here in the
    // elements of the value.
    world.valueOffset = offsetof(Bytes, elements);

    world.block->perBufferMode = 1;
    // While elements are skipped, two requests get the same memory, and nothing is written into
    // the value.
    EXPECT_EQ(dswapOut(&world, root, &skipped, 8, true, false), dswapOut(&world, nullptr, &next, 8, true, false));
    EXPECT_EQ(value->elements, nullptr);
    world.block->perBufferMode = 0;

    void* const contents = dswapOut(&world, next, &data, 1, true, false);
    EXPECT_EQ(value->elements, contents);
    // A size of 0 asks for no new block, but goes back to the one that root stands for.
    EXPECT_EQ(dswapOut(&world, data, &root, 0, false, false), value);
    // The count must agree with the block linked above before the value is handed to vyrFreePDU.
    value->count = 1;
    memory::memoryUsed(world, &root);
    memory::endCall(world);
    EXPECT_EQ(vyrFreePDU(&world, 1, root), 0);
}

TEST(PerSupport, aProgramsHandlerEndsTheTrappedCall)
{
    TableBuilder t;
    PerWorld world{t.pdu(t.boolean().as<bool>()), VYR_TRAP_ACCESS_VIOLATIONS};
    vyr_hdl_signal(11); // no call runs
    // The decoder asks this function for memory, so the handler is entered in the middle of a
    // running call, unlike the one above. The function that frees can be empty, because no block
    // is ever handed out.
    vyrSetUserMallocFreeRealloc(
        &world, [](VyrGlobal*, std::size_t) -> void* { return vyr_hdl_signal(11), nullptr; }, [](VyrGlobal*, void*) {},
        nullptr);
    EXPECT_FALSE(world.decode<bool>(VYR_PER_ALIGNED, hex("80")));
    EXPECT_EQ(world.code(), 14);
}

} // namespace
} // namespace vyr::test

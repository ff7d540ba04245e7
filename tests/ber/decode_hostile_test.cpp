// Encodings that are made to cost much, or to mean two things.
#include <gmock/gmock.h>

#include <cstdio>
#include <cstdlib>
#include <exception>

#include "core/table/plan.hpp"
#include "tests/ber/decoding_cases.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/heap_use.hpp"

namespace vyr::test {
namespace {

// Feeds handmade BER encodings to the decoder and checks that costly or ambiguous ones are refused
// early, with the right message and little memory. A test describes C types to a TableBuilder,
// registers them as PDUs, builds a World on that table and decodes by PDU number, counting from 1.
// Tests with many small inputs collect them in DecodingCases instead, where nothing is checked
// until run(). Long inputs come from repeated(), which joins count copies of an element. Limits,
// flags and edits to the table's records have to be in place before the decode that they are to
// affect.
Octets repeated(const Octets& element, std::size_t count)
{
    Octets all;
    while (count-- != 0) all.insert(all.end(), element.begin(), element.end());
    return all;
}

// One element takes 1000 characters in C, but its encoding may be two octets. Room taken for
// 50,000 announced elements would come to some 50 million octets.
struct Line
{
    Varying<char, 1000> text;
};

TEST(BerDecoderHostile, takesNoMemoryForElementsThatAreNone)
{
    TableBuilder t;
    const Type line = t.sequence<Line>("Line", {t.field("text", t.ia5String(), &Line::text)});
    t.withoutPduTags().pdu(t.sequenceOf(t.ia5String()).as<Counted<Varying<char, 1000>>>());
    World world(t.pdu(t.sequenceOf(line).as<Counted<Line>>()), vyrLinkBer);
    // Length 0x0186A0 is 100,000, just what 50,000 elements of two octets fill. The header is
    // consistent, so only the elements themselves can be the reason for the refusal.
    const Octets header = hex("30 83 01 86 A0");
    const HeapUse heap{world};
    EXPECT_FALSE(world.decode<char>(VYR_BER, header + repeated(hex("05 00"), 50'000), 1)) << "of another type";
    // An empty SEQUENCE has the right tag for Line, so this gets one step further than the NULLs
    // above and fails for want of the mandatory text.
    EXPECT_FALSE(world.decode<char>(VYR_BER, header + repeated(hex("30 00"), 50'000), 2)) << "without their component";
    EXPECT_LT(heap.most(), 1'000'000u);
}

TEST(BerDecoderHostile, keepsListsOfUnknownLengthWithinTheLimit)
{
    TableBuilder t;
    World world(t.pdu(t.sequenceOf(t.ia5String()).as<Counted<Varying<char, 1000>>>()), vyrLinkBer);
    // Each 16 00 is a valid empty IA5String, so nothing is wrong with the input but the size of
    // its value: 50,000 elements of 1000 characters. The indefinite length gives no count
    // beforehand, so the limit has to be applied while the list grows.
    const Octets input = hex("30 80") + repeated(hex("16 00"), 50'000) + hex("00 00");
    const HeapUse heap{world};
    vyrSetDecodingFlags(&world, RESTRAIN);
    vyrSetDecodingLength(&world, 64 * 1024);
    EXPECT_FALSE(world.decode<char>(VYR_BER, input, 1));
    // The code matters as much as the refusal: it shows that the limit of 64 KiB stopped the
    // decoder, not a fault in the encoding.
    EXPECT_EQ(world.code(), VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_LT(heap.most(), 1'000'000u);
}

TEST(BerDecoderHostile, collectsNoStringFarBeyondTheLimit)
{
    // Length 0x400000 is 4 MiB in one piece. The segmented form below holds the same amount as
    // 0x1000 segments of 0x400 octets, where no header announces the total.
    const Octets primitive = hex("04 83 40 00 00") + Octets(0x400000, 7);
    const Octets segmented = hex("24 80") + repeated(hex("04 82 04 00") + Octets(0x400, 7), 0x1000) + hex("00 00");
    // Declared ahead of the World, so it is destroyed after it.
    const BlockManager::InUse manager;
    TableBuilder t;
    t.withoutPduTags().pdu(t.octetString().as<Counted<std::uint8_t>>()).pdu(t.any().as<Counted<std::uint8_t>>());
    World world(t, vyrLinkBer);
    vyrSetDecodingFlags(&world, RESTRAIN);
    BlockManager::inputBlock = 4096;
    for (const int pdu : {1, 2}) {
        for (const Octets* const input : {&primitive, &segmented}) {
            // Set anew for each decode, so that all four combinations of type and form start from
            // the same limit.
            vyrSetDecodingLength(&world, 1000);
            EXPECT_FALSE(world.decode<char>(VYR_BER, *input, pdu));
            EXPECT_EQ(world.code(), VYR_RC_BUFFER_TOO_SMALL) << world.message();
            // The input has more than 4 million octets. Staying below 100,000 means that the
            // decoder gave up near the limit instead of reading the string to its end first.
            EXPECT_LT(world.bytesRead, 100'000u) << pdu;
        }
    }
}

// In present, 0x80 stands for a and 0x40 for b. The component first is mandatory and has no bit.
// Elements behind the extension marker that match no component go to unknown.
struct Keeping
{
    std::uint8_t present;
    std::int8_t first, a, b;
    UnknownAdditions* unknown;
};

// Kept, it would be that component to whoever decodes the DER encoding.
TEST(BerDecoderHostile, keepsNoAdditionThatPassesForAComponent)
{
    // The same cases run with and without componentTagsInExtParms(), because the outcome must not
    // depend on where the table keeps the tags.
    for (const bool hasTagLists : {true, false}) {
        DecodingCases cases;
        TableBuilder& t = cases.types;
        if (!hasTagLists) t.componentTagsInExtParms();
        const Type type = t.sequence<Keeping>("Keeping").fields({
            t.field("first", t.integer().implicitTag(7), &Keeping::first),
            t.field("a", t.integer().implicitTag(0), &Keeping::a).defaultsTo(1).present(0x80),
            t.more(),
            t.field("b", t.integer().implicitTag(1), &Keeping::b).optional(0x40),
            t.unknown(&Keeping::unknown),
        });
        // The first [0] holds 1, the DEFAULT, which DER leaves out. Were the second [0] kept as an
        // unknown addition, the DER encoding would hold only that one, and its reader would find a
        // = 9 where this decoder found 1.
        cases.refuse<Keeping>("a DEFAULT twice", type, "30 09 87 01 00 80 01 01 80 01 09", "D0047E: Tag not recognized: [0]");
        // Here a is absent and b has already been read when [0] arrives. The decoder must still
        // know the tags of components that it has passed.
        cases.refuse<Keeping>("behind the next one", type, "30 09 87 01 00 81 01 01 80 01 09",
                              "D0047E: Tag not recognized: [0]");
        // A second [7] may be kept: first is mandatory, so its own element stands ahead of the
        // addition in any valid encoding and is the one taken for it.
        cases.add<Keeping>("the tag of a mandatory component", type, "30 06 87 01 00 87 01 09");
        cases.run();
    }
}

struct TagOrAny
{
    std::uint16_t choice;
    std::int8_t high;
};

// Serves both PDUs, each using some of the members. Bit 0x80 means choice in "Before" and first in
// "Behind"; 0x40 means any.
struct WithAny
{
    std::uint8_t present;
    std::int8_t first;
    TagOrAny choice;
    Counted<std::uint8_t> any;
    std::int8_t last;
};

// An untagged ANY or open type takes an element only if no other component that may come has its tag.
TEST(BerDecoderHostile, givesAnAnyNoElementOfAnotherComponent)
{
    TableBuilder t;
    // Tag number 40 doesn't fit the short form, so it is encoded in two octets, 9F 28.
    const Type high = t.choice<TagOrAny>("High", {t.field("high", t.integer().implicitTag(40), &TagOrAny::high)});
    const Field first = t.field("first", t.integer().implicitTag(0), &WithAny::first).optional(0x80);
    auto any = t.field("any", t.any(), &WithAny::any);
    t.withoutPduTags();
    // Here any is mandatory and gets no presence bit, which is why present must be exactly 0x80
    // below. It becomes optional only for "Behind".
    t.pdu(t.sequence<WithAny>("Before", {t.field("choice", high, &WithAny::choice).optional(0x80), any}));
    t.pdu(t.sequence<WithAny>("Behind",
                              {first, any.optional(0x40), t.field("last", t.integer().implicitTag(1), &WithAny::last)}));
    World world(t, vyrLinkBer);

    // 9F 28 01 07 belongs to the CHOICE, although the ANY could hold it too. The ANY gets the
    // remaining 05 00, hence a count of 2.
    const auto before = world.decode<WithAny>(VYR_BER, hex("30 06 9F 28 01 07 05 00"), 1);
    EXPECT_TRUE(before && before->present == 0x80 && before->choice.high == 7 && before->any.count == 2) << world.message();
    // 81 is the tag of last. If the optional ANY took this element, the mandatory last would be
    // missing.
    const auto behind = world.decode<WithAny>(VYR_BER, hex("30 03 81 01 07"), 2);
    EXPECT_TRUE(behind && behind->present == 0 && behind->last == 7) << world.message();
    // 05 00 matches neither first nor last, so the ANY may have it, and 81 01 07 is left for last.
    const auto between = world.decode<WithAny>(VYR_BER, hex("30 05 05 00 81 01 07"), 2);
    EXPECT_TRUE(between && between->present == 0x40 && between->last == 7) << world.message();
}

// Relaxed decoding accepts a tag number below 31 in the long form. Tag 0 must not smuggle octets past the decoder that way.
TEST(BerDecoderHostile, skipsNoElementWithTagZeroSilently)
{
    struct One
    {
        std::int8_t a;
    };
    DecodingCases cases;
    TableBuilder& t = cases.types;
    t.withoutPduTags();
    const Field a = t.field("a", t.integer(), &One::a);
    // 1F 00 is tag 0 in the long form, followed by length 1 and the octet AA. The valid INTEGER
    // behind it would let the decoding succeed if the element were skipped.
    cases.refuse<One>("in a SEQUENCE", t.sequence<One>("Sequence", {a}), "30 07 1F 00 01 AA 02 01 05",
                      "D0028E: Non-standard EOC octets");
    // With length 0 the element is an end-of-contents mark in all but form, and this SEQUENCE's
    // sibling has a definite length, where none may come.
    cases.refuse<One>("in a SET", t.set<One>("Set", {a}), "31 06 1F 00 00 02 01 05", "D0058E: Expected tag, found EOC");
    // 1F 80 00 is tag 0 again, padded with a leading octet that adds only zero bits.
    cases.refuse<Counted<std::int8_t>>("in a list", t.sequenceOf(t.integer()), "30 08 1F 80 00 01 AA 02 01 05",
                                       "D0028E: Non-standard EOC octets");
    cases.run(VYR_RELAXED);
}

// Puts the tested value into a SEQUENCE as its only component. Value may be a struct with a count
// or a pointer to one.
template <class Value>
struct Holding
{
    Value value;
};

// The greatest length that the field holds, and one more. contents: gives that many octets, bits or elements.
template <class Value, class Contents>
void expectEdgeOfLengthField(const char* what, TableBuilder& t, const Type& type, std::uint8_t identifier, std::size_t most,
                             Contents contents)
{
    // Lengths from 0x80 up take three length octets, whether needed or not: 255 becomes 83 00 00
    // FF, which BER allows. That is enough for the longest input here, 65,536 numbers of three
    // octets, or 0x030000.
    const auto element = [](std::uint8_t first, const Octets& octets) {
        const auto octet = [&](int shift) { return static_cast<std::uint8_t>(octets.size() >> shift); };
        return (octets.size() < 0x80 ? Octets{first, octet(0)} : Octets{first, 0x83, octet(16), octet(8), octet(0)}) + octets;
    };
    const int pdu = t.requirePdu(t.sequence<Holding<Value>>(what, {t.field("value", type, &Holding<Value>::value)}));
    World world(t, vyrLinkBer);
    const auto decode = [&](std::size_t length) {
        return world.decode<Holding<Value>>(VYR_BER, element(0x30, element(identifier, contents(length))), pdu);
    };
    const auto longest = decode(most);
    ASSERT_TRUE(longest) << world.message();
    if constexpr (std::is_pointer_v<Value>)
        EXPECT_EQ(longest->value->count, most) << what;
    else
        EXPECT_EQ(longest->value.count, most) << what;
    // One more than the field holds. In an 8-bit field 256 would wrap to 0 and pass for an empty
    // value.
    EXPECT_FALSE(decode(most + 1)) << what;
    // The message must give the true length, 256 or 65536, not what is left of it in the field.
    EXPECT_THAT(world.message(), testing::StartsWith("D0027S: Size too long: " + std::to_string(most + 1)));
}

template <class Length>
void expectEdgesOfLengthFields()
{
    using Octet = std::uint8_t;
    constexpr std::size_t most = std::numeric_limits<Length>::max();
    const auto octets = [](std::size_t count) { return Octets(count, 'a'); };
    // The first octet counts the unused bits: negating the unsigned count modulo 8 gives 1 for 255
    // bits and 0 for 256. Both take 32 octets, so the limit has to be checked in bits. In 0x80
    // only the top bit is set, so unused bits are zero.
    const auto bits = [](std::size_t count) { return Octets{static_cast<Octet>(-count % 8)} + Octets((count + 7) / 8, 0x80); };
    const auto numbers = [](std::size_t count) { return repeated(hex("02 01 05"), count); };
    TableBuilder t;
    t.withoutPduTags();
    const Type list = t.sequenceOf(t.integer());
    expectEdgeOfLengthField<Counted<Octet, Length>>("Octets", t, t.octetString(), 0x04, most, octets);
    expectEdgeOfLengthField<Counted<Octet, Length>*>("PointedOctets", t, t.octetString(), 0x04, most, octets);
    expectEdgeOfLengthField<Trailing<char, Length>*>("TrailingText", t, t.utf8String(), 0x0C, most, octets);
    expectEdgeOfLengthField<Counted<Octet, Length>>("Bits", t, t.bitString(), 0x03, most, bits);
    expectEdgeOfLengthField<Counted<std::int16_t, Length>>("Array", t, list, 0x30, most, numbers);
    expectEdgeOfLengthField<Trailing<std::int16_t, Length>*>("TrailingArray", t, list, 0x30, most, numbers);
}

// A length that wrapped would leave a value that looks shorter than it is.
TEST(BerDecoderHostile, wrapsNoLengthField)
{
    expectEdgesOfLengthFields<std::uint8_t>();
    expectEdgesOfLengthFields<std::uint16_t>();
}

struct Listed
{
    std::uint8_t present;
    Node<std::int32_t>* list;
    std::int32_t z;
};

// Without a presence bit both are NULL, until the DEFAULT value is filled in.
TEST(BerDecoderHostile, tellsAnEmptyListFromAnAbsentOne)
{
    // The decoded list is compared with this address, so the value points at the DEFAULT itself.
    // It therefore has to outlive the decoded values.
    static Node<std::int32_t> seven{nullptr, 7};
    TableBuilder t;
    const Field list = t.field("list", t.sequenceOf(t.integer()).implicitTag(1), &Listed::list).defaultsTo(&seven);
    auto z = t.field("z", t.integer(), &Listed::z).present(0x80);
    t.withoutPduTags().pdu(t.sequence<Listed>("Optional", {list, z.optional()}));
    // The SET uses z after defaultsTo(3) and expects 3 as well: the call changes z itself, so the
    // order of these calls matters.
    t.pdu(t.sequence<Listed>("Default", {list, z.defaultsTo(3)})).pdu(t.set<Listed>("Set", {z, list}));
    inAnyMemory([&] {
        World world(t, vyrLinkBer);
        for (const int pdu : {1, 2, 3}) {
            const Octets tag{static_cast<std::uint8_t>(pdu == 3 ? 0x31 : 0x30)};
            // The first three hold an empty list, with both lengths definite, the outer indefinite
            // or the inner indefinite. The last two hold nothing. None has a z.
            for (const char* const rest : {"02 A1 00", "80 A1 00 00 00", "04 A1 80 00 00", "00", "80 00 00"}) {
                SCOPED_TRACE(testing::Message() << "PDU " << pdu << ", " << rest);
                const auto value = world.decode<Listed>(VYR_BER, tag + hex(rest), pdu);
                ASSERT_TRUE(value) << world.message();
                // A list that was sent empty stays NULL, and only an absent one gets the DEFAULT.
                EXPECT_EQ(value->list, std::strstr(rest, "A1") ? nullptr : &seven);
                EXPECT_EQ(value->z, pdu == 1 ? 0 : 3);
            }
        }
    });
}

TEST(BerDecoderHostile, servesNoKindBeyondTheLast)
{
    struct Pair
    {
        std::int32_t a;
    };
    TableBuilder t;
    const Type number = t.integer().as<std::int32_t>();
    t.pdu(number).pdu(t.sequence<Pair>("Pair", {t.field("a", number, &Pair::a)}));
    World world(t, vyrLinkBer);
    // Adding 256 leaves the low octet as it was, so a kind cut to eight bits would pass for
    // INTEGER again.
    t.records().types[t.index(number)].kind += 256;
    // Comes after the change and before the first decode, so that no plan made from the old record
    // is used.
    releasePlan(world);
    EXPECT_FALSE(world.decode<std::int32_t>(VYR_BER, hex("02 01 05")));
    EXPECT_FALSE(world.decode<Pair>(VYR_BER, hex("30 03 02 01 05")));
}

// Levels leave their frames linked when a failure unwinds them, so the message of a fault in a destructor must not follow them.
// In a process of its own, because the exception that was under way is never freed.
TEST(BerDecoderHostileDeathTest, readsNoUnwoundFramesAfterAFault)
{
    struct Inner
    {
        bool flag;
    };
    struct Outer
    {
        Inner* inner;
    };
    const auto decodeWithFault = [] {
        TableBuilder t;
        const Type inner = t.sequence<Inner>("Inner", {t.field("flag", t.boolean(), &Inner::flag)});
        t.pdu(t.sequence<Outer>("Outer", {t.field("inner", inner, &Outer::inner)}));
        const BlockManager::InUse manager;
        World world(t, vyrLinkBer);
        // A copy, so that only releaseHandle is replaced, and only for this World.
        VyrMemMgrTable faulting = *world.memMgr;
        faulting.releaseHandle = [](VyrGlobal* world, void* handle, int freeIt) {
            static bool hasFaulted = false;
            static volatile int* volatile nowhere = reinterpret_cast<int*>(16);
            // Faults once, and only while an exception unwinds the stack. Address 16 is not
            // mapped, and volatile keeps the compiler from dropping the write.
            if (std::uncaught_exceptions() != 0 && !std::exchange(hasFaulted, true)) *nowhere = 0;
            BlockManager::table()->releaseHandle(world, handle, freeIt);
        };
        world.memMgr = &faulting;
        vyrSetFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
        // Inner holds an INTEGER where a BOOLEAN is due, so the failure arises two levels deep and
        // unwinds both.
        world.decode<Outer>(VYR_BER, hex("30 05 30 03 02 01 00"));
        // The death test matches its pattern against what the child writes to stderr.
        std::fprintf(stderr, "%s\n", world.message().c_str());
        std::_Exit(0);
    };
    // With no semicolon allowed in between, the message must go straight to the PDU and name no
    // field of an unwound level.
    EXPECT_EXIT(decodeWithFault(), testing::ExitedWithCode(0), "D0014S[^;]*; check PDU #1\\.");
}

} // namespace
} // namespace vyr::test

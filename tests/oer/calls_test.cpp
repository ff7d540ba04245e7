// Whole calls in OER: linking, PDU numbers, traces, and what a hostile sender tries.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/base/errors.hpp"
#include "tests/support/heap_use.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/support/rules.hpp"
#include "tests/support/stack_use.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// Encodes and decodes whole values in OER and checks the octets, the error codes and messages, the
// input left over and the printed traces. A test describes its types with a TableBuilder, makes a
// World from them with the link function given here, and lets that world encode or decode. The
// later tests feed it lengths and counts far beyond the input, or deep nesting, and measure the
// heap or stack used or set a memory limit. Their inputs are written out in hex, so a change to a
// type must be followed in the octets.
LinkFunction oerFor(TableBuilder& t) { return linkOf(rulesNamed("OER"), t); }

struct Person
{
    Counted<char> name;
    std::int32_t age;
    // The room for two matches the size(0, 2) that personIn gives the field.
    Varying<bool, 2> flags;
};

Type personIn(TableBuilder& t)
{
    return t.sequence<Person>("Person",
                              {t.field("name", t.ia5String(), &Person::name), t.field("age", t.integer(), &Person::age),
                               t.field("flags", t.sequenceOf(t.boolean()).size(0, 2), &Person::flags)});
}

TEST(OerCalls, aKindWithoutRoutineFailsWhereItIsMet)
{
    TableBuilder t;
    World world(t.pdu(personIn(t)), oerFor(t), [](VyrGlobal* linked) {
        // Kinds and routines belong together by position, and the 2 passed below is the length of
        // these arrays. The integer kind is left out, so "name" still works and "age" is the first
        // field without a routine.
        const std::uint32_t kinds[] = {VYR_KIND_SEQUENCE, VYR_KIND_CHAR_STRING_UNBND};
        const VyrRoutine encoders[] = {reinterpret_cast<VyrRoutine>(_vyr_eo_seq),
                                       reinterpret_cast<VyrRoutine>(_vyr_eo_unbnd_char)};
        const VyrRoutine decoders[] = {reinterpret_cast<VyrRoutine>(_vyr_do_seq),
                                       reinterpret_cast<VyrRoutine>(_vyr_do_unbnd_char)};
        vyrLinkEOer(linked, 2, kinds, encoders);
        vyrLinkDOer(linked, 2, kinds, decoders);
    });
    const char* const message = "0002S: Data type has not been implemented yet; check field 'age'";
    world.encode(VYR_OER, Person{pointingTo("a"), 5, {}});
    EXPECT_THAT(world.message(), HasSubstr(message));
    // Name "a", age 5 and no flags: the octets are valid, so the missing routine is the one reason
    // to fail.
    EXPECT_FALSE(world.decode<Person>(VYR_OER, hex("01 61 01 05 01 00")));
    EXPECT_EQ(world.code(), 25);
    EXPECT_THAT(world.message(), HasSubstr(message));
}

TEST(OerCalls, theCallerGetsTheOuterPduAndTheNextMessage)
{
    TableBuilder t;
    const int null = t.requirePdu(t.null().as<std::uint8_t>());
    const int outer = t.requirePdu(t.containing(t.octetString(), t.integer().as<std::int32_t>()).as<Contained<std::int32_t>>());
    World world(t, oerFor(t));
    vyrSetEncodingRules(&world, VYR_OER);
    // With this preset vyrDecode moves input past what it has read, which lets the loop go on with
    // the same buffer.
    vyrSetPresetDecFlags(&world, VYR_PRESET_UPDATE_INPUT);
    // A NULL has no octets of its own in OER, so as a whole message it is sent as one filler octet
    // 00. The middle message is an octet string of two octets that contain the INTEGER 5.
    Octets messages = hex("00  02 01 05  00");
    VyrBuf input{5, messages.data()};

    for (const auto& [given, left] : {std::pair{null, 4u}, {outer, 1u}, {null, 0u}}) {
        int pdu = given;
        void* value = nullptr;
        ASSERT_EQ(vyrDecode(&world, &pdu, &input, &value), 0) << world.message();
        // The number must remain that of the outer type, although a contained INTEGER was decoded
        // on the way. vyrFreePDU below depends on it to free the right value.
        EXPECT_EQ(pdu, given);
        EXPECT_EQ(input.length, left);
        vyrFreePDU(&world, pdu, value);
    }
    int pdu = 0;
    void* value = nullptr;
    // The input is empty now, and that is an error of its own and not one more value.
    EXPECT_EQ(vyrDecode(&world, &pdu, &input, &value), 3);
}

TEST(OerCalls, anEmptyPduLeavesWhatIsNotItsFiller)
{
    TableBuilder t;
    World world(t.pdu(t.null().as<std::uint8_t>()), oerFor(t));
    // The first octet is 02 and not the filler 00, so it belongs to something else and must stay
    // unread.
    ASSERT_TRUE(world.decode<std::uint8_t>(VYR_OER, hex("02 01 05"))) << world.message();
    EXPECT_EQ(vyrGetBytesReadByDecoder(&world), 0u);
}

TEST(OerCalls, tracesUtf8AsItIsSent)
{
    TableBuilder t;
    World world(t.pdu(t.utf8String().as<Counted<char16_t>>()), oerFor(t));
    vyrSetFlags(&world, DEBUGPDU);
    // Two characters become three octets, as U+00E9 is C3 A9 in UTF-8. The trace has to show the
    // octets sent, not the characters.
    char16_t text[] = {'a', 0xE9};
    const auto showsOctets = testing::AllOf(HasSubstr("[length = 3]"), HasSubstr("0x61c3a9"));
    EXPECT_THAT(printedBy(world, [&] { world.encode(VYR_OER, Counted<char16_t>{2, text}); }), showsOctets);
    EXPECT_THAT(printedBy(world, [&] { world.decode<Counted<char16_t>>(VYR_OER, hex("03 61 C3 A9")); }), showsOctets);
}

TEST(OerCalls, tracesNoUnusedBits)
{
    TableBuilder t;
    World world(t.pdu(t.bitString().as<Counted<std::uint8_t>>()), oerFor(t));
    vyrSetFlags(&world, DEBUGPDU);
    // Twelve bits use only the upper half of 0xCF. Its lower half is no part of the value and must
    // appear as 0.
    std::uint8_t bits[] = {0xAB, 0xCF};
    EXPECT_THAT(printedBy(world, [&] { world.encode(VYR_OER, Counted<std::uint8_t>{12, bits}); }), HasSubstr("0xabc0"));
}

TEST(OerCalls, traces)
{
    TableBuilder t;
    World world(t.pdu(personIn(t)), oerFor(t));
    vyrSetEncodingFlags(&world, DEBUGPDU);
    vyrSetDecodingFlags(&world, DEBUGPDU);
    // The lengths in brackets count contents only. The total adds the length octets and the count
    // of the list: 3 for the name, 2 for the age and 3 for the flags make 8.
    const char* const trace =
        "Person SEQUENCE\n"
        "  name IA5String [length = 2]\n    \"Al\"\n"
        "  age INTEGER [length = 1]\n    -5\n"
        "  flags SEQUENCE OF\n    BOOLEAN [length = 1]\n      TRUE\n"
        "Total encoded length = 8\n";
    EXPECT_EQ(printedBy(world, [&] { world.encode(VYR_OER, Person{pointingTo("Al"), -5, {1, {true}}}); }), trace);
    EXPECT_EQ(printedBy(world, [&] { world.decode<Person>(VYR_OER, hex("02 41 6C 01 FB 01 01 FF")); }), trace);
    EXPECT_THAT(printedBy(world,
                          [&] {
                              // A count of 1 without a pointer makes the encoding fail in the
                              // middle of the name.
                              world.encode(VYR_OER, Person{{1, nullptr}, 0, {}});
                          }),
                HasSubstr("  name IA5String [encode/decode error]\n"));
    // The failure left the nested printing early, and yet the level must be back at 0, or later
    // traces would be indented.
    EXPECT_EQ(world.traceLevel, 0u);
}

// ---- A hostile sender ----

template <class T>
void expectRefusedCheaply(const Type& type, TableBuilder& t, const Octets& input, const char* message)
{
    // The type is added to the shared builder, so its number is passed to decode explicitly.
    const int pdu = t.requirePdu(type.as<T>());
    World world(t, oerFor(t));
    const HeapUse heap{world};
    EXPECT_FALSE(world.decode<T>(VYR_OER, input, pdu));
    EXPECT_THAT(world.message(), StartsWith(message));
    // The peak is far below what the inputs announce, so memory taken on the word of a length or
    // count would show here.
    EXPECT_LT(heap.most(), 4'000'000u);
}

TEST(OerCalls, takesNoMemoryForWhatIsOnlyAnnounced)
{
    TableBuilder t;
    // A count of eight octets, 2^64 - 1, which does not fit into 32 bits.
    const Octets count = hex("08 FF FF FF FF FF FF FF FF");
    // A length of 4,294,967,295 with only ten octets behind it.
    const Octets length = hex("84 FF FF FF FF") + Octets(10, '1');
    const Type nulls = t.sequenceOf(t.null());
    expectRefusedCheaply<Counted<std::int64_t>>(t.sequenceOf(t.integer()), t, count + hex("01 05"), "D0081S");
    // The count is 0x20000000. Times eight octets for an std::int64_t that makes exactly 2^32,
    // which would wrap to 0 in 32 bits.
    expectRefusedCheaply<Counted<std::int64_t>>(t.sequenceOf(t.integer()), t, hex("04 20 00 00 00 01 05"), "D0081S");
    // NULLs take no octets, so the end of the input cannot stop a large count. It needs a limit of
    // its own, with its own message.
    expectRefusedCheaply<Node<std::uint8_t>*>(nulls, t, count, "D0063S");
    expectRefusedCheaply<Counted<std::uint8_t>>(nulls, t, hex("03 01 00 01"), "D0063S");
    expectRefusedCheaply<Counted<std::uint8_t>>(t.octetString(), t, length, "D0081S");
    expectRefusedCheaply<char*>(t.ia5String(), t, length, "D0081S");
    expectRefusedCheaply<double>(t.real(), t, length, "D0081S");
    expectRefusedCheaply<VyrOpenTypeValue>(t.openType(), t, length, "D0081S");

    // 1000 lists announce 65,535 NULLs each, in 3,003 octets of input. At one octet per NULL the
    // values would take over 65 million octets, so the lists have to be counted together.
    Octets manyLists = hex("02 03 E8");
    for (int i = 0; i < 1000; ++i) manyLists = std::move(manyLists) + hex("02 FF FF");
    expectRefusedCheaply<Counted<Counted<std::uint8_t>>>(t.sequenceOf(nulls), t, manyLists, "D0063S");
}

// Each input ends early, which the decoder would report had it collected all that a stream brings before looking at the limit.
TEST(OerCalls, workingMemoryStaysWithinTheMemoryLimit)
{
    struct Keeping
    {
        std::uint8_t present;
        UnknownAdditions* unknown;
    };
    TableBuilder t;
    const int string = t.requirePdu(t.octetString().as<Counted<std::uint8_t>>());
    const int keeping = t.requirePdu(t.automaticTags().sequence<Keeping>("Keeping", {t.more(), t.unknown(&Keeping::unknown)}));
    World world(t, oerFor(t));
    vyrSetEncodingRules(&world, VYR_OER);

    struct Case
    {
        const char* what;
        int pdu;
        Octets input;
    } cases[] = {
        {"a string", string, hex("84 10 00 00 00") + Octets(100)},
        {"a bitmap of additions", keeping, hex("80 84 10 00 00 00 00") + Octets(100)},
        {"empty additions", keeping, hex("80 82 03 E9 00") + Octets(1000, 0xFF) + Octets(7000)},
    };
    for (auto& [what, pdu, octets] : cases) {
        for (const std::uint32_t flags : {0u, std::uint32_t{RESTRAIN}}) {
            vyrSetDecodingFlags(&world, flags);
            // The limit stays set in the world, so the run without RESTRAIN has to put it back to
            // 0.
            vyrSetDecodingLength(&world, flags ? 4000 : 0);
            VyrBuf input{static_cast<std::uint32_t>(octets.size()), octets.data()};
            void* value = nullptr;
            // The same input gives two different codes. Without a limit the decoder gets to the
            // end of the input; with 4000 octets it must stop at the limit before that.
            EXPECT_EQ(vyrDecode(&world, &pdu, &input, &value), flags ? VYR_RC_BUFFER_TOO_SMALL : codeOf(Row::endOfInput))
                << what << ": " << world.message();
        }
    }
}

// Puts the OER length in front: 5 octets get 05, 200 get 81 C8 and 300 get 82 01 2C. The contents
// may have at most 65,535 octets, as higher bits of the size are dropped.
Octets behindLength(const Octets& contents)
{
    const auto size = contents.size();
    const Octets length = size < 128   ? Octets{std::uint8_t(size)}
                          : size < 256 ? Octets{0x81, std::uint8_t(size)}
                                       : Octets{0x82, std::uint8_t(size >> 8), std::uint8_t(size)};
    return length + contents;
}

// Each level's length depends on all inside it.
TEST(OerCalls, additionsNestToTheLimit)
{
    struct Chain
    {
        std::uint8_t present;
        Chain* next;
        bool flag;
    };
    TableBuilder t;
    // The type has to exist before its fields are given, because one of them is of this same type.
    const Type chain = t.automaticTags().sequence<Chain>("Chain");
    chain.fields(
        {t.more(), t.field("next", chain, &Chain::next).optional(), t.field("flag", t.boolean(), &Chain::flag).optional(0x80)});
    World world(t.pdu(chain), oerFor(t));
    // 80 says that additions follow. 02 06 C0 is their bitmap: two octets, six unused bits, both
    // additions present. Then come the inner chain and the flag TRUE, each behind its length.
    const auto around = [](const Octets& inner) { return hex("80 02 06 C0") + behindLength(inner) + hex("01 FF"); };
    Octets deepest = hex("00");
    // 63 rounds around the innermost value make 64 levels, the deepest that is accepted. One level
    // more is refused below.
    for (int depth = 1; depth < 64; ++depth) deepest = around(deepest);

    const std::size_t stack = stackUsedBy([&] {
        const auto value = world.decode<Chain>(VYR_OER, deepest);
        ASSERT_TRUE(value) << world.message();
        // Encoding must give the same octets, so all 63 inner lengths have to come out right.
        EXPECT_EQ(world.encode(VYR_OER, *value), deepest);
    });
    EXPECT_LT(stack, stackBudget);
    EXPECT_FALSE(world.decode<Chain>(VYR_OER, around(deepest)));
    EXPECT_EQ(world.code(), 109);
}

} // namespace
} // namespace vyr::test

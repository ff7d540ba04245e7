// ANY, open types and types that are kept encoded, as the BER decoder reads them.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/ber/decoding_cases.hpp"

namespace vyr::test {
namespace {

// Checks how values are kept in encoded form: where such a value begins and ends, which octets are
// stored, and what happens when it is decoded after all. Most types put the value between two
// tagged INTEGERs, so an octet too many or too few upsets a neighbour. DecodingCases gathers
// inputs with the encoding or message they should yield, and run() takes the flags to decode with,
// so one set of cases can serve several modes. Tests of linked parts and of the application's word
// decode directly, because they inspect the C value.
struct Held
{
    std::int8_t before;
    Counted<std::uint8_t> any;
    std::int8_t behind;
};

TEST(BerDecoderAny, keepsOneEncoding)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const auto around = [&](const char* name, const Type& any) {
        return t.sequence<Held>(name,
                                {t.field("before", t.integer().implicitTag(0), &Held::before), t.field("any", any, &Held::any),
                                 t.field("behind", t.integer().implicitTag(1), &Held::behind)});
    };
    const Type untagged = around("Untagged", t.any());
    cases.add<Held>("untagged", untagged, "30 0B 80 01 01 04 03 01 02 03 81 01 02");
    // The first 00 00 closes the inner SET and only the second closes the ANY, so nesting has to
    // be followed. The ANY keeps its 13 octets as they came, indefinite lengths included; only the
    // SEQUENCE around it gets a definite length, 3 + 13 + 3 = 0x13.
    cases.add<Held>("untagged, nested indefinite lengths", untagged,
                    "30 80 80 01 01 30 80 31 80 00 00 30 03 02 01 05 00 00 81 01 02 00 00",
                    "30 13 80 01 01 30 80 31 80 00 00 30 03 02 01 05 00 00 81 01 02");
    // 9F 81 7F is tag number 1 * 128 + 127 = 255, and 82 00 03 is a length of 3 with a superfluous
    // zero. Both are kept as they are.
    cases.add<Held>("untagged, a long tag and length", untagged, "30 0F 80 01 01 9F 81 7F 82 00 03 01 02 03 81 01 02");

    const Type tagged = around("Tagged", t.any().explicitTag(5));
    cases.add<Held>("tagged", tagged, "30 0D 80 01 01 A5 05 04 03 01 02 03 81 01 02");
    // The end of contents belongs to the tag [5], not to the value, so just 05 00 is kept.
    cases.add<Held>("tagged, of indefinite length", tagged, "30 0C 80 01 01 A5 80 05 00 00 00 81 01 02",
                    "30 0A 80 01 01 A5 02 05 00 81 01 02");
    // The tag's length is right, but it covers two NULLs. The message says PDU #2 because "Tagged"
    // is the second type used, however many cases each has.
    cases.refuse<Held>(
        "two encodings", tagged, "30 0C 80 01 01 A5 04 05 00 05 00 81 01 02",
        "D0059E: The value is not an encoding of a single ASN.1 type; check field 'any' (type: ANY) of PDU #2 'Tagged'.");
    cases.refuse<Held>("two in an indefinite length", tagged, "30 80 80 01 01 A5 80 05 00 05 00 00 00 81 01 02 00 00",
                       "D0059E: The value is not an encoding");
    // The tag holds two octets, which is only the header 04 03. Trusting the inner length would
    // swallow the element of behind as contents.
    cases.refuse<Held>("more than the tag holds", tagged, "30 0A 80 01 01 A5 02 04 03 81 01 02",
                       "D0031S: Inconsistent lengths");
    cases.run();
}

TEST(BerDecoderAny, splitsLongEncodingsIntoLinkedParts)
{
    using Parts = Node<Counted<std::uint8_t>>*;
    inAnyMemory([] {
        TableBuilder t;
        t.withoutPduTags();
        World world(t.pdu(t.any().as<Parts>()).pdu(t.any().explicitTag(1).as<DoubleNode<Counted<std::uint8_t>>*>()),
                    vyrLinkBer);
        // The greatest size of a part in the first two decodes.
        world.blockSize = 2048;
        const Octets contents(4996, 'x');
        const auto parts = world.decode<Parts>(VYR_BER, hex("04 82 13 84") + contents);
        ASSERT_TRUE(parts) << world.message();
        std::vector<std::size_t> sizes;
        for (const auto* part = *parts; part; part = part->next) sizes.push_back(part->element.count);
        // The header has a part of its own, 4 octets. The contents follow: 2048 + 2048 + 900 =
        // 4996, or 0x1384.
        EXPECT_THAT(sizes, testing::ElementsAre(4, 2048, 2048, 900));

        using DoubleParts = DoubleNode<Counted<std::uint8_t>>*;
        const auto tagged = world.decode<DoubleParts>(VYR_BER, hex("A1 82 13 88 04 82 13 84") + contents);
        ASSERT_TRUE(tagged) << world.message();
        sizes.clear();
        for (const auto* part = *tagged; part; part = part->next) sizes.push_back(part->element.count);
        // Behind an explicit tag the inner header shares the first part with the contents: 2048 +
        // 2048 + 904 = 5000, the 0x1388 of the tag. The tag's own header is in no part.
        EXPECT_THAT(sizes, testing::ElementsAre(2048, 2048, 904));
        EXPECT_EQ((*tagged)->next->previous, *tagged);

        world.blockSize = 40; // less than a header may take
        // BC announces 60 length octets: 59 zeros and the 02. The header alone thus takes 62
        // octets and crosses from the first part into the second, and 01 02 are the contents.
        // Together they are 64, or 0x40, split as 40 + 24.
        const auto padded = world.decode<DoubleParts>(VYR_BER, hex("A1 40 04 BC") + Octets(59, 0) + hex("02 01 02"));
        ASSERT_TRUE(padded) << world.message();
        sizes.clear();
        for (const auto* part = *padded; part; part = part->next) sizes.push_back(part->element.count);
        EXPECT_THAT(sizes, testing::ElementsAre(40, 24));
    });
}

// The word behind the value is the application's. In an object it tells the encoder where to begin, so the third stands in.
TEST(BerDecoderOpenTypes, getTheApplicationsWord)
{
    // Adds room behind the value, so that the test can see which word was written.
    struct Longer
    {
        VyrOpenTypeValue value;
        std::uintptr_t words[3];
    };
    TableBuilder t;
    const Type open = t.openType().as<VyrOpenTypeValue>();
    const Type deferred = t.deferred(t.integer().as<int>()).as<VyrOpenTypeValue>();
    const std::pair<Type, int> cases[] = {
        {open, 0}, {open.with(VYR_TYPE_OBJECT_HANDLE), 2}, {deferred, 0}, {deferred.with(VYR_TYPE_OBJECT_HANDLE), 2}};
    for (const auto& [type, word] : cases) {
        const int pdu = t.withoutPduTags().requirePdu(type);
        // The record has to tell the larger size, since the table knows the type only as a
        // VyrOpenTypeValue.
        t.records().types[t.index(type)].size = sizeof(Longer);
        // word comes from a structured binding; the copy gives the lambda an ordinary variable to
        // capture.
        inAnyMemory([&, word = word] {
            World world(t, vyrLinkBer);
            vyrSetPresetDecFlags(&world, VYR_PRESET_USER_WORD);
            // All bits set, so it can't be mistaken for a word left at zero.
            world.block->openTypeExtra = UINTPTR_MAX;
            const auto longer = world.decode<Longer>(VYR_BER, hex("02 01 05"), pdu);
            ASSERT_TRUE(longer) << world.message();
            EXPECT_EQ(longer->words[word], UINTPTR_MAX) << "PDU " << pdu;
            // Encoding must give the same octets, so the word must not disturb the encoder either.
            EXPECT_EQ(world.encode(VYR_BER, *longer, pdu), hex("02 01 05"));
        });
    }
}

// A type constraint tells what they hold, so they need no scope.
TEST(BerDecoderOpenTypes, areDecodedAsTheirTypeConstraintSays)
{
    DecodingCases cases;
    TableBuilder& t = cases.types.flags(VYR_TABLE_AUTO_OPEN_TYPES);
    const Type list = t.sequenceOf(t.openType().constrained(holds(t.boolean().as<bool>())));
    using List = Counted<VyrOpenTypeValue>;
    cases.add<List>("two", list, "30 80 01 01 FF 01 01 00 00 00", "30 06 01 01 FF 01 01 00");
    // The first element is a good BOOLEAN and the second an INTEGER, so the constraint has to be
    // applied to each element.
    cases.refuse<List>("another type", list, "30 06 01 01 FF 02 01 00", VYR_RC_BAD_CHOICE_OR_TAG,
                       "D0034E: PDU number and input tags do not match");
    cases.run(AUTOMATIC_ENCDEC);
    // Keeping the encoded form beside the decoded value must not change any outcome.
    cases.run(AUTOMATIC_ENCDEC | DONT_FREE_ENCODED);
}

// The tags [0] and [9] of the neighbours differ from the [1] and [2] that the tests put on the
// value.
struct Deferring
{
    std::int8_t before;
    VyrOpenTypeValue value;
    std::int8_t behind;
};
struct Pair
{
    std::int8_t a, b;
};

TEST(BerDecoderDeferred, keepsACompleteEncoding)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type pair = t.sequence<Pair>("Pair", {t.field("a", t.integer(), &Pair::a), t.field("b", t.integer(), &Pair::b)});
    const auto around = [&](const char* name, const Type& type) {
        return t.sequence<Deferring>(
            name, {t.field("before", t.integer().implicitTag(0), &Deferring::before), t.field("value", type, &Deferring::value),
                   t.field("behind", t.integer().implicitTag(9), &Deferring::behind)});
    };
    const Type deferred = t.deferred(pair);
    cases.add<Deferring>("untagged", around("Untagged", deferred), "30 0E 80 01 01 30 06 02 01 01 02 01 02 89 01 02");
    cases.add<Deferring>("explicit", around("Explicit", deferred.explicitTag(1)),
                         "30 10 80 01 01 A1 08 30 06 02 01 01 02 01 02 89 01 02");
    // The implicit tag replaces the SEQUENCE's own, so A1 stands where 30 was and the length 06
    // stays. With an explicit tag, as above, the 30 06 remains inside.
    cases.add<Deferring>("implicit", around("Implicit", deferred.implicitTag(1)),
                         "30 0E 80 01 01 A1 06 02 01 01 02 01 02 89 01 02");
    // The explicit [2] goes around the implicit [1]: A2 08 holds A1 06, and the 30 appears
    // nowhere.
    cases.add<Deferring>("both", around("Both", deferred.implicitTag(1).explicitTag(2)),
                         "30 10 80 01 01 A2 08 A1 06 02 01 01 02 01 02 89 01 02");
    cases.run();
    // Decoded at once instead of kept, the values must still lead to the same encodings.
    cases.run(IGNORE_DEFER_DECODING);
}

// A value that is decoded at once must be there, like any other behind a tag.
TEST(BerDecoderDeferred, missesAValueThatItIsToDecode)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type deferring = t.sequence<Deferring>(
        "Deferring", {t.field("before", t.integer().implicitTag(0), &Deferring::before),
                      t.field("value", t.deferred(t.integer().as<int>()).explicitTag(1), &Deferring::value),
                      t.field("behind", t.integer().implicitTag(9), &Deferring::behind)});
    cases.add<Deferring>("there", deferring, "30 0B 80 01 01 A1 03 02 01 05 89 01 02");
    // Nothing is inside the tag, so the next octets are those of behind, which must not be taken
    // for the value.
    cases.refuse<Deferring>("empty", deferring, "30 08 80 01 01 A1 00 89 01 02", "D0031S: Inconsistent lengths");
    // Here the end of contents stands where the INTEGER's tag is due, hence another message than
    // for the definite length.
    cases.refuse<Deferring>("empty, of indefinite length", deferring, "30 0A 80 01 01 A1 80 00 00 89 01 02",
                            "D0058E: Expected tag, found EOC octets");
    // The first INTEGER is complete after three octets, but the tag holds six. The rest must not
    // be dropped silently.
    cases.refuse<Deferring>("two", deferring, "30 0E 80 01 01 A1 06 02 01 05 02 01 06 89 01 02",
                            "D0031S: Inconsistent lengths");
    cases.run(IGNORE_DEFER_DECODING);
}

} // namespace
} // namespace vyr::test

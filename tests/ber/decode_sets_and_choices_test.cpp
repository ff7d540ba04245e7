// SET and CHOICE as the BER decoder reads them (X.690 8.11 and 8.13).
#include <gtest/gtest.h>

#include <utility>

#include "tests/ber/decoding_cases.hpp"

namespace vyr::test {
namespace {

struct Set
{
    // These are the masks for present; the values lie in the members with a 1 in their name. The
    // component a is mandatory and has no mask.
    static constexpr std::uint8_t b = 0x80, c = 0x40, d = 0x20, e = 0x10, f = 0x08;
    std::uint8_t present;
    std::int8_t a1, b1, c1, d1, e1, f1;
};

// SET { a [0], b [1] OPTIONAL, c [2] DEFAULT 7, ..., d [3], [[ e [4], f [5] ]] }
Type setIn(TableBuilder& t, bool isExtensible)
{
    // A helper for the tags: each component is an INTEGER under an implicit tag, so the tag number
    // alone tells them apart in whatever order they come.
    const auto number = [&](int tag) { return t.integer().implicitTag(tag); };
    const auto a = t.field("a", number(0), &Set::a1);
    const auto b = t.field("b", number(1), &Set::b1).optional(Set::b);
    const auto c = t.field("c", number(2), &Set::c1).optional(Set::c).defaultsTo(7);
    if (!isExtensible) return t.set<Set>("Plain").fields({a, b, c});
    // Components behind more() are marked with present() instead of optional(): a sender of an
    // older version leaves them all out, but one that knows a later addition has to send the
    // earlier ones too. The tests below rely on this difference.
    return t.set<Set>("Set").fields(
        {a, b, c, t.more(), t.field("d", number(3), &Set::d1).present(Set::d),
         t.group({t.field("e", number(4), &Set::e1).present(Set::e), t.field("f", number(5), &Set::f1).present(Set::f)})});
}

TEST(BerDecoderSet, readsComponentsInAnyOrder)
{
    DecodingCases cases;
    const Type plain = setIn(cases.types, false);
    cases.add<Set>("in order", plain, "31 09 80 01 01 81 01 02 82 01 03");
    // The expected octets are sorted by tag, as DER wants it for a SET, while the input may have
    // any order.
    cases.add<Set>("in another order", plain, "31 09 82 01 03 80 01 01 81 01 02", "31 09 80 01 01 81 01 02 82 01 03");
    // c arrives with its default 7 and therefore vanishes from the expected octets, which hold a
    // alone.
    cases.add<Set>("of indefinite length", plain, "31 80 82 01 07 80 01 01 00 00", "31 03 80 01 01");
    cases.refuse<Set>("none", plain, "31 00", "D0049E: Field omitted: a; check PDU #1 'Plain'.");
    cases.refuse<Set>("one twice", plain, "31 06 80 01 01 80 01 02", "D0048E: Field repeated: a; check PDU #1 'Plain'.");
    // This type has no extension marker, so an unknown tag is an error. In the extensible type of
    // the next test, [6] is passed over.
    cases.refuse<Set>("unknown", plain, "31 06 80 01 01 83 01 02", "D0047E: Tag not recognized: [3]; check PDU #1 'Plain'.");
    cases.run();
}

TEST(BerDecoderSet, knowsWhatBelongsTogether)
{
    DecodingCases cases;
    const Type set = setIn(cases.types, true);
    // With a alone, d, e and f may all be missing, since nothing shows that the sender knew about
    // them.
    cases.add<Set>("of an older version", set, "31 03 80 01 01");
    cases.add<Set>("with the first addition", set, "31 06 83 01 02 80 01 01", "31 06 80 01 01 83 01 02");
    cases.add<Set>("with all", set, "31 0C 85 01 03 80 01 01 84 01 02 83 01 04", "31 0C 80 01 01 83 01 04 84 01 02 85 01 03");
    // The unknown [6] is skipped and not kept: the expected octets end with [5].
    cases.add<Set>("of a newer version", set, "31 0F 86 01 00 85 01 03 80 01 01 84 01 02 83 01 04",
                   "31 0C 80 01 01 83 01 04 84 01 02 85 01 03");
    // The group of e and f is complete, but d was added before it and has to be there as well.
    cases.refuse<Set>("a later addition", set, "31 09 80 01 01 84 01 02 85 01 03",
                      "D0088E: Mandatory extension field is not present: d; check PDU #1 'Set'.");
    // Here d is present, but a group comes whole or not at all, and f has come without e.
    cases.refuse<Set>("half a group", set, "31 09 80 01 01 83 01 02 85 01 03",
                      "D0095E: Mandatory field is not present in extension group: e; check PDU #1 'Set'.");
    // An unknown component shows that the sender has a newer version, and such a sender must know
    // d, e and f. The first of them is reported.
    cases.refuse<Set>("unknown, but this version's are missing", set, "31 06 80 01 01 86 01 02",
                      "D0088E: Mandatory extension field is not present: d");
    cases.run();
}

// Which components have come has to be noted, however many there are.
struct Many
{
    std::int8_t first;
    std::int8_t others[149];
};

template <std::size_t... i>
Type manyIn(TableBuilder& t, std::index_sequence<i...>)
{
    const auto number = [&t](std::size_t index) {
        // Every field is first described as Many::first and then moved by its index. This works
        // because the elements are one octet wide and others follows directly, so component n149
        // lands in others[148].
        Field field = t.field("n" + std::to_string(index), t.integer().implicitTag(static_cast<int>(index)), &Many::first);
        field.offset += static_cast<std::uint32_t>(index);
        return field;
    };
    return t.set<Many>("Many").fields({number(i)...});
}

TEST(BerDecoderSet, countsManyComponents)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(manyIn(t, std::make_index_sequence<150>{})), vyrLinkBer);
        // 0x024C is 588: 30 components of 3 octets, 97 of 4 and 22 of 5. Component n0 is left out
        // at first.
        Octets input = hex("31 82 02 4C");
        // The components come in falling order, and each has its own tag number as its value. So
        // 149 of the 150 are noted before the decoder finds that n0 is missing.
        for (int i = 149; i > 0; --i) {
            const auto tag = static_cast<std::uint8_t>(i);
            // Tags up to 30 fit into the first octet. Up to 127 one octet follows 9F, and from 128
            // on two do: 149 becomes 9F 81 15.
            if (i < 31)
                input = input + Octets{static_cast<std::uint8_t>(0x80 | tag), 1, tag};
            else if (i < 128)
                input = input + Octets{0x9F, tag, 1, tag};
            else
                input = input + Octets{0x9F, 0x81, static_cast<std::uint8_t>(tag - 128), 1, tag};
        }
        EXPECT_FALSE(world.decode<Many>(VYR_BER, input));
        EXPECT_EQ(world.message(), "D0049E: Field omitted: n0; check PDU #1 'Many'.\n");
        input = input + hex("80 01 00");
        // The three octets of n0 raise the length from 0x024C to 0x024F. Its low octet takes them
        // without a carry, so the high one can stay.
        input[3] += 3;
        const auto value = world.decode<Many>(VYR_BER, input);
        ASSERT_TRUE(value) << world.message();
        // The octet 0x95 is read as a signed number, so the value is 149 - 256 = -107. The cast
        // makes the comparison use the same one.
        EXPECT_EQ(value->others[148], static_cast<std::int8_t>(149));
    });
}

struct Choice
{
    // Says which member of the union is valid. It is 0 when the input held an alternative that the
    // type does not know and does not keep.
    std::uint16_t choice;
    union
    {
        std::int32_t number;
        bool flag;
        Counted<std::uint8_t> octets;
        UnknownAlternative unknown;
    };
};

TEST(BerDecoderChoice, readsTheAlternativeThatTheTagSays)
{
    struct Around
    {
        Choice choice;
        std::int8_t last;
    };
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type choice = t.choice<Choice>("Choice").fields({t.field("flag", t.boolean(), &Choice::flag),
                                                           t.field("number", t.integer(), &Choice::number),
                                                           t.field("octets", t.octetString().explicitTag(3), &Choice::octets)});
    cases.add<Choice>("8.13", choice, "01 01 FF");
    cases.add<Choice>("a tagged one", choice, "A3 03 04 01 AA");
    cases.add<Choice>("the same with indefinite length", choice, "A3 80 04 01 AA 00 00", "A3 03 04 01 AA");

    // A CHOICE has no tag of its own, so the tag [0] is put around whatever alternative comes: the
    // number 5 is A0 03 02 01 05.
    const Type around = t.sequence<Around>(
        "Around", {t.field("choice", choice.explicitTag(0), &Around::choice), t.field("last", t.integer(), &Around::last)});
    cases.add<Around>("with a tag of its own", around, "30 08 A0 03 02 01 05 02 01 06");
    // Behind the empty string 04 00 come two pairs of zeros, one for [3] and one for [0]. The last
    // pair, behind the INTEGER 6, ends the SEQUENCE.
    cases.add<Around>("indefinite lengths on all levels", around, "30 80 A0 80 A3 80 04 00 00 00 00 00 02 01 06 00 00",
                      "30 09 A0 04 A3 02 04 00 02 01 06");
    cases.refuse<Around>("no alternative", around, "30 08 A0 03 05 01 05 02 01 06",
                         "D0047E: Tag not recognized: [UNIVERSAL 5]; check field 'choice' (type: Choice) of PDU #2 'Around'.");
    // The first INTEGER already fills the CHOICE, so three octets are left over inside [0]. The
    // case after it has the opposite fault, a tag with no alternative in it.
    cases.refuse<Around>("two", around, "30 0B A0 06 02 01 05 02 01 05 02 01 06",
                         "D0031S: Inconsistent lengths; check field 'choice' (type: Choice) of PDU #2 'Around'.");
    cases.refuse<Around>("nothing", around, "30 05 A0 00 02 01 06", "D0031S: Inconsistent lengths");
    cases.run();
}

TEST(BerDecoderChoice, passesOverAlternativesOfNewerVersions)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type choice = t.choice<Choice>("Choice").fields({t.field("flag", t.boolean().implicitTag(1), &Choice::flag), t.more(),
                                                           t.field("number", t.integer().implicitTag(3), &Choice::number)});
    struct Around
    {
        Choice choice;
        std::int8_t last;
    };
    const Type around = t.sequence<Around>(
        "Around", {t.field("choice", choice.explicitTag(0), &Around::choice), t.field("last", t.integer(), &Around::last)});
    inAnyMemory([&] {
        World world(t.pdu(around), vyrLinkBer);
        const auto value = world.decode<Around>(VYR_BER, hex("30 08 A0 03 84 01 05 02 01 06"));
        ASSERT_TRUE(value) << world.message();
        EXPECT_EQ(value->choice.choice, 0);
        // The component behind the CHOICE shows that the unknown alternative was skipped by
        // exactly its length.
        EXPECT_EQ(value->last, 6);

        // Newer versions add alternatives behind the others.
        vyrSetDecodingFlags(&world, STRICT_ENCODING_DECODING_RULES);
        // Tag [4] lies above [3], the greatest one known here, so a newer version may have added
        // it. Tag [2] lies below [3], and with this flag it is refused.
        EXPECT_TRUE(world.decode<Around>(VYR_BER, hex("30 08 A0 03 84 01 05 02 01 06")));
        EXPECT_FALSE(world.decode<Around>(VYR_BER, hex("30 08 A0 03 82 01 05 02 01 06")));
        EXPECT_EQ(world.message(),
                  "D0047E: Tag not recognized: [2]; check field 'choice' (type: Choice) of PDU #1 'Around'.\n");
    });
}

TEST(BerDecoderChoice, keepsUnknownAlternatives)
{
    DecodingCases cases;
    TableBuilder& t = cases.types.withoutPduTags();
    const Type choice = t.choice<Choice>("Choice").fields(
        {t.field("flag", t.boolean().implicitTag(1), &Choice::flag), t.more(), t.unknown(&Choice::unknown)});
    cases.add<Choice>("known", choice, "81 01 FF");
    cases.add<Choice>("unknown", choice, "A5 03 02 01 05");
    // No other octets are given as the expected result: what is unknown is kept as it came, with
    // its indefinite length and its end-of-contents octets, and not rewritten as in the cases
    // above.
    cases.add<Choice>("of indefinite length", choice, "A5 80 02 01 05 00 00");
    cases.run();
}

} // namespace
} // namespace vyr::test

// SEQUENCE, CHOICE, lists and what lies behind a length in OER. The octets are worked out by hand from X.696.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/support/coder_cases.hpp"

namespace vyr::test {
namespace {

using Data = Counted<std::uint8_t>;

// The bits in present decide what is sent. A member may hold a number and still be left out
// because its bit is clear.
struct Extended
{
    static constexpr std::uint8_t bPresent = 0x80, cPresent = 0x40, dPresent = 0x20, ePresent = 0x10, fPresent = 0x08,
                                  gPresent = 0x04, nPresent = 0x02;
    std::uint8_t present;
    std::uint8_t a, b, c, d, e, f, g, n, z, old;
};

// SEQUENCE { a, b DEFAULT 7, ..., c, [[ d, e OPTIONAL ]], [[ f OPTIONAL, g DEFAULT 9 ]], n NULL, ..., z }
Type extendedIn(TableBuilder& t)
{
    // The range makes a component one octet without a length, so the expected octets can be
    // matched with the components by eye.
    const Type octet = t.automaticTags().integer().range(0, 255);
    // z stands behind the second marker and so belongs to the root: it is sent straight after a
    // and b. The additions are c, the two groups and n, which makes four bits in the bitmap.
    return t.sequence<Extended>("Extended")
        .fields({
            t.field("a", octet, &Extended::a),
            t.field("b", octet, &Extended::b).defaultsTo(7).present(Extended::bPresent),
            t.more(),
            t.field("c", octet, &Extended::c).present(Extended::cPresent),
            t.group({t.field("d", octet, &Extended::d).present(Extended::dPresent),
                     t.field("e", octet, &Extended::e).optional(Extended::ePresent)}),
            t.group({t.field("f", octet, &Extended::f).optional(Extended::fPresent),
                     t.field("g", octet, &Extended::g).defaultsTo(9).present(Extended::gPresent)}),
            t.field("n", t.null(), &Extended::n).optional(Extended::nPresent),
            t.more(),
            t.field("z", octet, &Extended::z),
        });
}

// The first octet holds the extension bit and the bit for b. If there are additions, the root is
// followed by a bitmap in the form of a BIT STRING and then by the additions, each behind a length
// by which a reader can skip it.
TEST(Oer, additionsAndGroups)
{
    CoderCases cases{"OER"};
    const Type type = extendedIn(cases.types);
    // b is 2 and not 7, g is 8 and not 9, so that both are really sent when their bits are set.
    const auto with = [](unsigned present) { return Extended{static_cast<std::uint8_t>(present), 1, 2, 3, 4, 5, 6, 8, 0, 26}; };
    cases.add("the root", type, with(0), "00 01 1A");
    cases.add("not the DEFAULT", type, with(Extended::bPresent), "40 01 02 1A");
    // 0x84 marks b and g as present, but both equal their defaults. The second group then has
    // nothing to send, so the extension bit and the bitmap disappear as well.
    cases.add("DEFAULT values are left out", type, Extended{.present = 0x84, .a = 1, .b = 7, .g = 9, .z = 26}, "00 01 1A");
    // 02 04 80 is the bitmap: two octets, 4 unused bits, and the first of the remaining four set,
    // for c.
    cases.add("an addition", type, with(Extended::cPresent), "80 01 1A 02 04 80 01 03");
    // 0x2C stands for d, f and g. A group is encoded like a SEQUENCE with a preamble of its own:
    // 00 because e is missing, and C0 for f and g.
    cases.add("two groups", type, with(0x2C), "80 01 1A 02 04 60 02 00 04 03 C0 06 08");
    cases.add("an addition without octets", type, with(Extended::nPresent), "80 01 1A 02 04 10 00");
    cases.accept("or with 00", type, with(Extended::nPresent), "80 01 1A 02 04 10 01 00");
    cases.accept("padding bits", type, with(0), "3F 01 1A");
    // 7 of the 8 bits are unused, so this bitmap ends with c and the set bits behind it don't
    // count. The additions beyond its end are absent.
    cases.accept("an older sender", type, with(Extended::cPresent), "80 01 1A 02 07 FF 01 03");
    // 16 bits less 7 make 9. The ninth is unknown to this type, and AA BB are skipped by their
    // length of 2.
    cases.accept("a newer one", type, with(Extended::cPresent), "80 01 1A 03 07 80 80 01 03 02 AA BB");
    cases.accept("no bitmap", type, with(0), "80 01 1A 01 00");

    // d isn't OPTIONAL within its group, so e can't be sent without it.
    cases.refuseValue("half a group", type, with(Extended::ePresent), "E0088E: Mandatory extension field is not present: d");
    // 5 unused bits are announced with no octet to take them from, so the number of bits would
    // fall below zero.
    cases.refuse<Extended>("fewer than no bits", type, "80 01 1A 01 05", "D0035E");
    cases.refuse<Extended>("octets left in an addition", type, "80 01 1A 02 04 80 02 03 00",
                           "D0031S: Inconsistent lengths; check field 'c'");
    // The group claims 2 octets: its preamble 80, which announces e, and d. The 05 lies outside,
    // so it must not be read as e.
    cases.refuse<Extended>("a group beyond its length", type, "80 01 1A 02 04 40 02 80 04 05", "check field 'e'");
    cases.refuse<Extended>("01 for nothing", type, "80 01 1A 02 04 10 01 01", "D0031S");
    cases.run();
}

TEST(Oer, fillsInDefaultValues)
{
    TableBuilder t;
    World world(t.pdu(extendedIn(t)), linkOf(rulesNamed("OER"), t));
    // There are three ways for g to be missing: no additions, a bitmap that ends before its group,
    // and the group sent with f alone.
    for (const char* input : {"00 01 1A", "80 01 1A 02 07 80 01 03", "80 01 1A 02 04 20 02 80 06"}) {
        const auto value = world.decode<Extended>(VYR_OER, hex(input));
        ASSERT_TRUE(value) << world.message();
        EXPECT_EQ(value->b, 7) << input;
        EXPECT_EQ(value->g, 9) << input;
        // The values are filled in but the bits stay clear, so a caller can still tell that they
        // weren't received.
        EXPECT_EQ(value->present & (Extended::bPresent | Extended::gPresent), 0);
    }
}

TEST(Oer, removedComponentsKeepTheirBits)
{
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types.automaticTags();
    const Type octet = t.integer().range(0, 255);
    // Removed components keep their bits in the preamble and in the bitmap. Without them the bits
    // behind would move up and no longer match what a peer with the full type sends.
    const Type type = t.sequence<Extended>("Shrunk").fields({
        t.field("old", octet, &Extended::old).removed(),
        t.field("b", octet, &Extended::b).optional(Extended::bPresent),
        t.more(),
        t.group({t.field("gone", octet, &Extended::a).removed().present(0x01),
                 t.field("d", octet, &Extended::d).present(Extended::dPresent)}),
        t.field("lost", octet, &Extended::z).removed().present(0x02),
    });
    // A0 is the extension bit, a 0 for old and a 1 for b. The bitmap has one bit for the group and
    // one for lost, and the preamble of the group is 00 because gone is clear.
    cases.add("all clear", type, Extended{.present = 0xA0, .b = 2, .d = 4}, "A0 02 02 06 80 02 00 04");
    cases.refuse<Extended>("in the root", type, "40 01",
                           "D0121E: Encoding contains a value for a removed field; check field 'old'");
    cases.refuse<Extended>("in a group", type, "80 02 06 80 03 80 01 04", "check field 'gone'");
    cases.refuse<Extended>("an addition", type, "80 02 06 40 01 01", "check field 'lost'");
    cases.run();
}

TEST(Oer, aPreambleOfMoreThanOneWord)
{
    // 17 octets hold 136 bits, enough for the 130 fields.
    struct Wide
    {
        std::uint8_t present[17];
        std::uint8_t number[130];
    };
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types.automaticTags();
    std::vector<Field> fields;
    for (int i = 0; i < 130; ++i) {
        // A pointer to member can't name an element of an array. The field is therefore made from
        // a member of Extended, and its name, offset and presence bit are then replaced by those
        // for Wide.
        Field field = t.field("n", t.integer().range(0, 255), &Extended::a).optional(Extended::bPresent);
        field.name += std::to_string(i);
        field.offset = static_cast<std::uint32_t>(offsetof(Wide, number) + i);
        field.presence = Presence::bit(i);
        fields.push_back(field);
    }
    Wide value{};
    // 63 and 64 lie on either side of a 64-bit boundary, and 129 is the last field. Bits count
    // from the top of an octet, as in the preamble: 129 is bit 1 of octet 16, hence the 40 at its
    // end.
    for (const int i : {63, 64, 129}) value.present[i / 8] |= 0x80 >> i % 8, value.number[i] = static_cast<std::uint8_t>(i);
    cases.add("130 bits", t.sequence<Wide>("Wide").fields(fields), value,
              "00 00 00 00 00 00 00 01 80 00 00 00 00 00 00 00 40  3F 40 81");
    cases.run();
}

// ---- CHOICE ----

struct Inner
{
    // Counts the alternatives from 1 in the order of the type. Decoding leaves 0 if it skipped one
    // that it doesn't know.
    std::uint16_t choice;
    std::int32_t number;
};

// In the type built from it below, two alternatives share the member inner, so only the selector
// tells them apart.
struct Outer
{
    std::uint16_t choice;
    union
    {
        bool flag;
        Inner inner;
        Contained<Inner> contained;
    };
};

// A tag octet has two bits for the class and six for the number. 63 in these six means that the
// number follows in groups of 7 bits, so 62 is the last that fits: 80 plus 3E is BE.
TEST(Oer, tagsOfAlternatives)
{
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    const auto number = [&](const char* name, Tag tag) { return t.field(name, t.integer().implicitTag(tag), &Inner::number); };
    const Type tags =
        t.choice<Inner>("Tags", {number("a", 62), number("b", 63), number("c", 128), t.more(), number("d", 16383)});
    cases.add("the highest in one octet", tags, Inner{1, 5}, "BE 01 05");
    cases.add("two octets", tags, Inner{2, 5}, "BF 3F 01 05");
    cases.add("three", tags, Inner{3, 5}, "BF 81 00 01 05");
    // 16383 is the highest number in two groups of 7 bits. An extension alternative has a length
    // between tag and value, by which a reader that doesn't know it can skip it.
    cases.add("an extension alternative", tags, Inner{4, 5}, "BF FF 7F 02 01 05");
    // The 80 is a leading group of zeros, so the number is still 62.
    cases.accept("a long form", tags, Inner{1, 5}, "BF 80 3E 01 05");
    cases.refuseValue("no alternative", tags, Inner{0, 5}, VYR_RC_BAD_CHOICE_OR_TAG, "selector: 0");
    cases.refuseValue("one too many", tags, Inner{5, 5}, VYR_RC_BAD_CHOICE_OR_TAG, "selector: 5");
    // The number is 2 to the power 21, which takes four octets behind the first.
    cases.refuse<Inner>("five octets", tags, "BF 81 80 80 00 00", "D0047E");
    const Type closed = t.choice<Inner>("Closed", {number("a", 1)});
    // Without an extension marker no length can be expected behind an unknown tag, so there is
    // nothing to skip by and it has to be an error.
    cases.refuse<Inner>("not extensible", closed, "82 01 05", "Tag not recognized: [2]");
    // 85 80 00 is 5 times 16384. The message has to give the number in full.
    cases.refuse<Inner>("a number that no table holds", closed, "BF 85 80 00 01 05", "Tag not recognized: [81920]");

    const Type root = t.choice<Inner>("Root", {number("a", 1), number("b", 2)});
    const Type added = t.choice<Inner>("Added", {number("c", 5), t.more(), number("d", 6)});
    const Type outer = t.choice<Outer>("Outer").fields({
        t.field("root", root, &Outer::inner),
        t.field("contained", t.containing(t.octetString(), root).implicitTag(3), &Outer::contained),
        t.more(),
        t.field("added", added, &Outer::inner),
    });
    // The contained form refers to this value by pointer, so it has to live until the cases have
    // run.
    Inner contents{2, 5};
    cases.add("an untagged CHOICE has one tag", outer, Outer{1, {.inner = {2, 5}}}, "82 01 05");
    // Inside the OCTET STRING the CHOICE is an encoding of its own and shows its tag again: 83 and
    // the length 3, then 82 01 05.
    cases.add("but its own where it is contained", outer, Outer{2, {.contained = {{}, &contents}}}, "83 03 82 01 05");
    cases.add("the tag comes before the length", outer, Outer{3, {.inner = {1, 5}}}, "85 02 01 05");
    // d is an extension of added, and added is one of outer. The inner length 02 covers the
    // INTEGER, the outer 03 covers that length as well, and the tag [6] stands before both.
    cases.add("and before both lengths", outer, Outer{3, {.inner = {2, 5}}}, "86 03 02 01 05");
    cases.run();
}

// Without a tag it would be read as another alternative. The lookup list gives it all tags that are not listed, as BER wants
// it.
TEST(Oer, refusesAnAlternativeWithoutATag)
{
    struct Either
    {
        std::uint16_t choice;
        union
        {
            std::int32_t number;
            Data any;
            VyrOpenTypeValue open;
        };
    };
    struct Around
    {
        std::uint16_t choice;
        Either inner;
    };
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types.anyOrder();
    const std::string encoding = '\1' + std::string(128, '\2');
    const Either ofAny{2, {.any = pointingTo<std::uint8_t>(encoding)}};
    Either ofOpenType{2, {}};
    ofOpenType.open = {0, 2, const_cast<char*>(encoding.data()), nullptr};
    const auto number = t.field("number", t.integer().implicitTag(1), &Either::number);
    const Type any = t.choice<Either>("WithAny", {number, t.field("any", t.any(), &Either::any)});
    const Type openType = t.choice<Either>("WithOpenType", {number, t.field("open", t.openType(), &Either::open)});
    // Here the CHOICE with the ANY is itself an untagged alternative, so the missing tag has to be
    // noticed through two levels.
    const Type around = t.choice<Around>("Around", {t.field("inner", any, &Around::inner)});
    const Type extensible = t.choice<Either>("Extensible", {number, t.field("any", t.any(), &Either::any), t.more()});

    const char* const message = "an alternative without a tag";
    cases.refuseValue("an ANY", any, ofAny, VYR_RC_BAD_REPRESENTATION, message);
    cases.refuseValue("an open type", openType, ofOpenType, VYR_RC_BAD_REPRESENTATION, message);
    cases.refuseValue("in an untagged CHOICE", around, Around{1, ofAny}, VYR_RC_BAD_REPRESENTATION, message);
    // Even the extension marker of the third type doesn't turn [2] into an unknown alternative
    // that may be skipped.
    for (const Type& type : {any, openType, extensible})
        cases.refuse<Either>("a tag that is not listed", type, "82 01 05", VYR_RC_BAD_REPRESENTATION, message);
    cases.refuse<Around>("a tag that is listed nowhere", around, "82 01 05", VYR_RC_BAD_REPRESENTATION, message);
    cases.run();
}

TEST(Oer, skipsUnknownAlternatives)
{
    // The member behind shows whether skipping stopped at the right octet.
    struct Followed
    {
        Inner inner;
        bool behind;
    };
    TableBuilder t;
    const Type inner = t.choice<Inner>("Inner", {t.field("a", t.integer().implicitTag(0), &Inner::number), t.more(),
                                                 t.field("b", t.integer().implicitTag(5), &Inner::number)});
    const Type followed = t.sequence<Followed>(
        "Followed", {t.field("inner", inner, &Followed::inner), t.field("behind", t.boolean(), &Followed::behind)});
    World world(t.pdu(followed), linkOf(rulesNamed("OER"), t));

    // [16384] is not [0]; [PRIVATE 1] is above [5], [APPLICATION 9] below.
    const std::pair<const char*, bool> tags[] = {
        {"86", true}, {"BF 81 80 00", true}, {"C1", true}, {"84", false}, {"49", false}};
    for (const auto& [tag, canBeNewer] : tags) {
        // The unknown alternative has the length 2 and the contents 00 00. The FF after them is
        // TRUE for behind.
        const Octets input = hex(tag) + hex("02 00 00 FF");
        // The round before has left the strict flag set, so it has to be taken off first.
        vyrSetDecodingFlags(&world, 0);
        const auto value = world.decode<Followed>(VYR_OER, input);
        ASSERT_TRUE(value) << world.message();
        EXPECT_EQ(value->inner.choice, 0);
        EXPECT_TRUE(value->behind);
        vyrSetDecodingFlags(&world, STRICT_ENCODING_DECODING_RULES);
        // Extension alternatives come in ascending order of their tags, so what a newer version
        // adds lies above [5]. Under the strict flag a lower tag can't be explained that way and
        // is refused instead of skipped.
        EXPECT_EQ(static_cast<bool>(world.decode<Followed>(VYR_OER, input)), canBeNewer) << tag;
    }
}

TEST(Oer, skipsUnknownAlternativesOfAnUntaggedChoice)
{
    TableBuilder t;
    const Type inner = t.choice<Inner>("Inner", {t.field("a", t.integer().implicitTag(0), &Inner::number), t.more()});
    const Type outer = t.choice<Outer>("Outer", {t.field("inner", inner, &Outer::inner)});
    World world(t.pdu(outer), linkOf(rulesNamed("OER"), t));
    // The subKind of the entry is where the list of this CHOICE starts in the shared array of
    // tags. The next line changes the list in place, which has to happen before the first
    // decoding.
    const std::uint16_t* const list = world.controlTable->tags + t.entry(outer).subKind;
    const_cast<std::uint16_t&>(list[1]) = 0; // the inner one takes any tag
    for (const char* const tag : {"81", "BF FF 7F", "BF 81 80 00"}) {
        // The tag belongs to neither CHOICE. The outer one has no extension marker, so it must
        // hand the tag on to the inner one, which skips the value by its length of 2.
        const auto value = world.decode<Outer>(VYR_OER, hex(tag) + hex("02 01 05"));
        ASSERT_TRUE(value) << tag << ": " << world.message();
        EXPECT_EQ(value->choice, 1);
        EXPECT_EQ(value->inner.choice, 0);
    }
}

// ---- What a newer version sends, kept and written back ----

TEST(Oer, keepsWhatItDoesNotKnow)
{
    struct Keeping
    {
        std::uint8_t present;
        bool known;
        UnknownAdditions* unknown;
    };
    struct Either
    {
        std::uint16_t choice;
        union
        {
            bool flag;
            UnknownAlternative unknown;
        };
    };
    // 0x50 begins with the bits 0101. Counted as four, two of them are set, which matches the two
    // encodings; counted as two, as in miscounted, one is set and an encoding is left over.
    std::uint8_t bits[] = {0x50};
    Data encodings[] = {pointingTo<std::uint8_t>("ab"), {}};
    UnknownAdditions kept{{4, bits}, {2, encodings}};
    UnknownAdditions miscounted{{2, bits}, {2, encodings}};

    CoderCases cases{"OER"};
    TableBuilder& t = cases.types.automaticTags();
    const Type keeping = t.sequence<Keeping>(
        "Keeping", {t.more(), t.field("known", t.boolean(), &Keeping::known).optional(0x80), t.unknown(&Keeping::unknown)});
    const Type either =
        t.choice<Either>("Either", {t.field("flag", t.boolean(), &Either::flag), t.more(), t.unknown(&Either::unknown)});
    // There are no root components, so the first octet holds nothing but the extension bit.
    cases.add("nothing", keeping, Keeping{0x80, true, nullptr}, "80 02 07 80 01 FF");
    // The unknown bits go behind the one for known: 1 and 0101 make five bits, which is A8 with 3
    // unused. The empty encoding still takes its length octet 00.
    cases.add("additions", keeping, Keeping{0x80, true, &kept}, "80 02 03 A8 01 FF 02 61 62 00");
    cases.refuseValue("more encodings than bits", keeping, Keeping{0, false, &miscounted}, "E0037E");
    cases.add("an alternative", either, Either{2, {.unknown = {0x81, encodings[0]}}}, "81 02 61 62");
    // The tag is kept as its octets in one integer, the first octet highest. BF 81 80 00 is the
    // number 16384 and fills the integer.
    cases.add("with a tag of four octets", either, Either{2, {.unknown = {0xBF818000, {}}}}, "BF 81 80 00 00");
    // None of these is exactly one OER tag. 80 is complete by itself, yet another octet follows;
    // BF 81 ends in a group that announces more; BF 01 01 goes on after its last group; BF has no
    // number behind it.
    for (const std::uint32_t tag : {0x8003u, 0x8081u, 0xBF81u, 0xBF0101u, 0xBFu})
        cases.refuseValue("with a tag that came by BER, or is cut off", either, Either{2, {.unknown = {tag, encodings[0]}}},
                          "E0037E");
    // Automatic tagging gives flag the tag [0], and both 80 and BF 00 mean [0]. A reader would
    // take the kept octets for the BOOLEAN.
    for (const std::uint32_t tag : {0x80u, 0xBF00u})
        cases.refuseValue("with the tag of a known one, in any form", either, Either{2, {.unknown = {tag, encodings[0]}}},
                          "E0037E");
    cases.run();
}

// ---- Lists ----

TEST(Oer, lists)
{
    using Few = Varying<bool, 2>;
    std::uint8_t zeros[300]{};
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    const Type flags = t.sequenceOf(t.boolean());
    // The number of elements is preceded by the number of its own octets, so 01 00 is a count of
    // zero in one octet.
    cases.add("none", flags, Counted<bool>{}, "01 00");
    cases.accept("a count of no octets", flags, Counted<bool>{}, "00");
    cases.add("300", t.setOf(t.integer().range(0, 9)), Counted<std::uint8_t>{300, zeros}, hex("02 01 2C") + Octets(300));
    // 300 NULLs add no octets, so the size of the input says nothing about whether the count is
    // plausible.
    cases.add("without octets", t.sequenceOf(t.null()), Counted<std::uint8_t>{300, zeros}, "02 01 2C");
    // Two elements exceed the size of 1, which an extensible type allows, and they fit the array
    // in the field. Three of them, further down, don't.
    cases.add("extensible, in place", flags.size(1, 1).extensible(), Few{2, {true, false}}, "01 02 FF 00");
    cases.refuseValue("more than there is room for", flags.size(0, 2), Few{3, {}}, VYR_RC_SIZE_EXCEEDED, "length of value = 3");
    cases.refuseValue("NULL with a count", flags, Counted<bool>{1, nullptr}, VYR_RC_NULL_IN_INPUT, "E0011S");
    cases.refuse<Few>("above the room", flags.size(1, 1).extensible(), "01 03 00 00 00", VYR_RC_CONSTRAINT_VIOLATED,
                      "length of value = 3");
    cases.refuse<Counted<bool>>("nine octets of count", flags, "09 00 00 00 00 00 00 00 00 00", "D0037E");
    // The first element is 01 05. The second has the length 0, and an INTEGER needs an octet. The
    // message counts elements from 1.
    cases.refuse<Counted<std::int32_t>>("names the element", t.sequenceOf(t.integer()), "01 02 01 05 00", "check element #2");
    cases.run(NOCONSTRAIN, NOCONSTRAIN);
}

TEST(Oer, holdsListsToTheirBounds)
{
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    const Type one = t.sequenceOf(t.boolean()).size(0, 1);
    // No elements follow the count. A check made after reading them would report missing input
    // instead of the size.
    cases.refuse<Node<bool>*>("before an element is read", one, "01 02", VYR_RC_CONSTRAINT_VIOLATED, "length of value = 2");
    cases.refuse<Counted<bool>>("also behind a pointer", one, "01 02", VYR_RC_CONSTRAINT_VIOLATED, "length of value = 2");
    cases.run();
}

// ---- Open types and CONTAINING ----

struct Pair
{
    std::uint8_t nothing;
    bool flag;
};

TEST(Oer, containedValues)
{
    using Number = Contained<std::int32_t>;
    using Nothing = Contained<std::uint8_t>;
    // The contained values are held by pointer, so they have to outlive the run at the end of the
    // test.
    std::int32_t five = 5;
    std::uint8_t null = 0;
    Pair pair{0, true};
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    const Type integer = t.integer().as<std::int32_t>();
    const Type octets = t.containing(t.octetString(), integer);
    const Type bits = t.containing(t.bitString(), integer);
    const Type empty = t.containing(t.octetString(), t.null().as<std::uint8_t>());
    const Type both =
        t.sequence<Pair>("Pair", {t.field("nothing", t.null(), &Pair::nothing), t.field("flag", t.boolean(), &Pair::flag)});
    cases.add("in octets", octets, Number{{}, &five}, "02 01 05");
    // A BIT STRING puts the octet for unused bits before the contents, and its length counts that
    // octet too.
    cases.add("in bits", bits, Number{{}, &five}, "03 00 01 05");
    cases.add("of a fixed size", t.containing(t.octetString().size(2), integer), Number{{}, &five}, "01 05");
    // A NULL on its own is encoded as the octet 00, and the length 01 counts it. In the BIT STRING
    // of the next case that one octet is the number of unused bits, with no contents behind it.
    cases.add("nothing", empty, Nothing{{}, &null}, "01 00");
    cases.add("nothing in bits", t.containing(t.bitString(), t.null().as<std::uint8_t>()), Nothing{{}, &null}, "01 00");
    cases.add("a NULL among others", t.containing(t.octetString(), both), Contained<Pair>{{}, &pair}, "01 FF");
    // Octets given in place of a decoded value are written as they stand, although 61 62 is no
    // INTEGER in OER.
    cases.add("no decoded form", octets, pointingTo<std::uint8_t>("ab"), "02 61 62");

    cases.refuseValue("another size", t.containing(t.octetString().size(3), integer), Number{{}, &five},
                      VYR_RC_CONSTRAINT_VIOLATED, "E0063S");
    cases.refuseValue("other rules", t.containing(t.octetString(), integer, VYR_DER), Number{{}, &five},
                      VYR_RC_BAD_REPRESENTATION, "ENCODED BY");
    // 02 01 05 is a sound INTEGER in DER. Contents under rules other than those of the outer
    // encoding are refused all the same, in both directions.
    cases.refuse<Number>("other rules", t.containing(t.octetString(), integer, VYR_DER), "03 02 01 05",
                         VYR_RC_BAD_REPRESENTATION, "ENCODED BY");
    // The contained value has to end exactly where its string does. Here 00 is left over, and in
    // the next case the INTEGER lacks its octet.
    cases.refuse<Number>("octets left", octets, "03 01 05 00", "D0355S");
    cases.refuse<Number>("too few", octets, "01 01 05", "D0355S");
    // One unused bit leaves 15, and an encoding consists of whole octets.
    cases.refuse<Number>("unused bits", bits, "03 01 01 04", "D0355S");
    cases.refuse<Nothing>("05 for nothing", empty, "01 05", "D0037E");
    cases.run(NOCONSTRAIN, NOCONSTRAIN);
}

TEST(Oer, leavesContainedValuesEncodedOnRequest)
{
    TableBuilder t;
    const Type bits = t.containing(t.bitString(), t.integer().as<std::int32_t>()).as<Contained<std::int32_t>>();
    World world(t.pdu(bits), linkOf(rulesNamed("OER"), t));
    vyrSetInternalFlags(&world, VYR_API_KEEP_CONTAINED);
    const auto value = world.decode<Contained<std::int32_t>>(VYR_OER, hex("03 00 01 05"));
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ(value->decoded, nullptr);
    // In a BIT STRING the count is in bits, so the two octets 01 05 make 16.
    EXPECT_EQ(value->encoded.count, 16u);
    // With no decoded form there, encoding has to work from the kept octets.
    EXPECT_EQ(world.encode(VYR_OER, *value), hex("03 00 01 05"));
}

TEST(Oer, openTypes)
{
    TableBuilder t;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES);
    // The number returned here is what a value carries to say which type its decoded form has.
    const int number = t.requirePdu(t.integer().as<std::int32_t>());
    const int nothing = t.requirePdu(t.null().as<std::uint8_t>());
    World world(t.pdu(t.openType().as<VyrOpenTypeValue>()), linkOf(rulesNamed("OER"), t));
    std::int32_t five = 5;
    const auto encode = [&](int pdu, void* decoded) {
        return world.encode(VYR_OER, VyrOpenTypeValue{pdu, 0, nullptr, decoded});
    };
    // The comma runs the encoding first and drops its result, so that the message is the one of
    // this call.
    const auto messageOf = [&](int pdu, void* decoded) { return encode(pdu, decoded), world.message(); };

    // These two checks have to come before AUTOMATIC_ENCDEC is set, because the flag changes their
    // outcome: with it the PDU number is accepted, and its absence gets E0142E instead of E0090E.
    EXPECT_THAT(messageOf(number, &five), testing::StartsWith("E0141E"));
    EXPECT_THAT(messageOf(0, &five), testing::StartsWith("E0090E"));
    vyrSetEncodingFlags(&world, AUTOMATIC_ENCDEC);
    EXPECT_EQ(encode(number, &five), hex("02 01 05"));
    // A NULL has no value to read, so a pointer to some other object does as well.
    EXPECT_EQ(encode(nothing, &five), hex("01 00"));
    EXPECT_THAT(messageOf(0, &five), testing::StartsWith("E0142E"));
    EXPECT_THAT(messageOf(number, nullptr), testing::StartsWith("E0090E"));
    EXPECT_THAT(messageOf(99, &five), testing::StartsWith("E0003S: PDU number not in range for an open type: 99"));

    // No decoding flag is set, so the contents stay encoded, without the length that stood before
    // them.
    const auto kept = world.decode<VyrOpenTypeValue>(VYR_OER, hex("02 01 05"));
    ASSERT_TRUE(kept) << world.message();
    EXPECT_EQ(Octets(kept->encoding, kept->length), hex("01 05"));

    // X.696 30: a NULL has no octets. Kept as the octet 00, it is an open type that can be sent on.
    const auto empty = world.decode<VyrOpenTypeValue>(VYR_OER, hex("00"));
    ASSERT_TRUE(empty) << world.message();
    EXPECT_EQ(Octets(empty->encoding, empty->length), hex("00"));
    // The kept 00 now counts as contents, so what arrived as 00 goes out as 01 00.
    EXPECT_EQ(world.encode(VYR_OER, *empty), hex("01 00"));
}

// An INTEGER needs its octet, also where an open type without octets is kept as the octet 00 and decoded from there.
TEST(Oer, openTypesWithoutOctetsHoldNoNumber)
{
    TableBuilder t;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags();
    const auto holderOf = [&](const Type& type) {
        return t.requirePdu(t.sequenceOf(t.openType().constrained(holds(type))).as<Counted<VyrOpenTypeValue>>());
    };
    const int nothing = holderOf(t.null().as<std::uint8_t>());
    const int number = holderOf(t.integer().range(0, 255).as<std::int32_t>());
    World world(t, linkOf(rulesNamed("OER"), t));
    // The results must not depend on whether DONT_FREE_ENCODED is set as well.
    for (const std::uint32_t flags : {AUTOMATIC_ENCDEC, AUTOMATIC_ENCDEC | DONT_FREE_ENCODED}) {
        vyrSetDecodingFlags(&world, flags);
        const auto decode = [&](const char* octets, int pdu) {
            return static_cast<bool>(world.decode<Counted<VyrOpenTypeValue>>(VYR_OER, hex(octets), pdu));
        };
        // The list has two open types, one without octets and one with the octet 00. Both mean
        // NULL.
        EXPECT_TRUE(decode("01 02 00 01 00", nothing)) << world.message();
        EXPECT_TRUE(decode("01 01 01 00", number)) << world.message();
        // The open type has the length 0. Kept as the octet 00 it would look just like the number
        // 0 of the case above, so the decoder has to remember that it was empty.
        EXPECT_FALSE(decode("01 01 00", number));
        EXPECT_EQ(world.code(), VYR_RC_INVALID_ENCODING);
    }
}

TEST(Oer, decodesDeferredTypesOnRequest)
{
    TableBuilder t;
    const Type deferred = t.deferred(t.integer().named("Number").as<std::int32_t>());
    World world(t.pdu(deferred.as<VyrOpenTypeValue>()), linkOf(rulesNamed("OER"), t));
    std::int32_t five = 5;
    // The PDU number is 0, unlike in an open type: which type a deferred one has is settled in the
    // table.
    const VyrOpenTypeValue value{0, 0, nullptr, &five};
    EXPECT_NE(world.encode(VYR_OER, value).failure, "");
    vyrSetEncodingFlags(&world, DEFER);
    EXPECT_EQ(world.encode(VYR_OER, value), hex("02 01 05"));

    const auto kept = world.decode<VyrOpenTypeValue>(VYR_OER, hex("02 01 05"));
    ASSERT_TRUE(kept) << world.message();
    EXPECT_EQ(Octets(kept->encoding, kept->length), hex("01 05"));
    // Without this flag a deferred type stays encoded, as kept has just shown. With it the
    // contents are decoded at once.
    vyrSetDecodingFlags(&world, IGNORE_DEFER_DECODING);
    const auto decoded = world.decode<VyrOpenTypeValue>(VYR_OER, hex("02 01 05"));
    // The result itself is tested first, since decoded may be read only if decoding succeeded.
    ASSERT_TRUE(decoded && decoded->decoded) << world.message();
    EXPECT_EQ(*static_cast<const std::int32_t*>(decoded->decoded), 5);
}

} // namespace
} // namespace vyr::test

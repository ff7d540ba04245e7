// SEQUENCE, CHOICE and lists: names, layout, DEFAULT values and extensions.
#include <gtest/gtest.h>

#include "tests/support/rules.hpp"
#include "tests/xml/xer/encode_cases.hpp"

namespace vyr::test {
namespace {

struct Figure
{
    std::uint16_t choice;
    union
    {
        std::int32_t radius;
        char point;
        std::int32_t former;
    };
};

Type shapeType(TableBuilder& t)
{
    return t.automaticTags().choice<Figure>(
        "Shape", {t.field("radius", t.integer(), &Figure::radius), t.field("point", t.null(), &Figure::point),
                  t.field("former", t.integer(), &Figure::former).removed()});
}

struct Drawing
{
    std::uint8_t present;
    Figure shape;
    std::uint8_t filled;
    std::int32_t* layer;
};

TEST(XerEncoder, laysOutComponentsAndAlternatives)
{
    XerCases cases;
    TableBuilder& t = cases.types;
    const Type shape = shapeType(t);
    const Type drawing =
        t.sequence<Drawing>("D", {t.field("shape", shape, &Drawing::shape).optional(0x80),
                                  t.field("filled", t.boolean(), &Drawing::filled).defaultsTo(1).optional(0x40),
                                  t.field("layer", t.integer(), &Drawing::layer)});
    static std::int32_t layer = 3;
    cases.add(drawing, Drawing{0x80, {1, {5}}, 0, &layer},
              "<D>\n  <shape>\n    <radius>5</radius>\n  </shape>\n  <layer>3</layer>\n</D>",
              "<D><shape><radius>5</radius></shape><filled><true/></filled><layer>3</layer></D>");
    cases.refuse(drawing, Drawing{}, VYR_RC_NULL_IN_INPUT,
                 "E0011S: Unexpected NULL pointer in input; check field 'layer' (type: INTEGER) of PDU");
    for (const std::uint16_t selector : {0, 3, 4})
        cases.refuse(drawing, Drawing{0x80, {selector}, 0, &layer}, VYR_RC_BAD_CHOICE_OR_TAG,
                     "selector: " + std::to_string(selector) + "; check field 'shape' (type: Shape) of PDU");

    static Figure shapes[] = {{1, {5}}, {2}, {9}};
    cases.add(t.sequenceOf(shape, "unused"), Counted<Figure>{2, shapes},
              "<SEQUENCE_OF>\n  <radius>5</radius>\n  <point/>\n</SEQUENCE_OF>",
              "<SEQUENCE_OF><radius>5</radius><point/></SEQUENCE_OF>");
    cases.refuse(t.sequenceOf(shape), Counted<Figure>{3, shapes}, VYR_RC_BAD_CHOICE_OR_TAG, "check element #3 (type: Shape)");
    cases.run();
}

TEST(XerEncoder, namesAndSortsItems)
{
    XerCases cases;
    TableBuilder& t = cases.types;
    static std::int32_t numbers[] = {9, 10, -1};
    cases.add(t.setOf(t.integer(), "n").named("L"), Counted<std::int32_t>{3, numbers},
              "<L>\n  <n>9</n>\n  <n>10</n>\n  <n>-1</n>\n</L>", "<L><n>-1</n><n>10</n><n>9</n></L>");
    cases.add(t.sequenceOf(t.integer()).named("L"), Counted<std::int32_t>{2, numbers},
              "<L>\n  <INTEGER>9</INTEGER>\n  <INTEGER>10</INTEGER>\n</L>", "<L><INTEGER>9</INTEGER><INTEGER>10</INTEGER></L>");
    cases.add(t.setOf(t.integer()).named("L"), Counted<std::int32_t>{}, "<L/>");

    // Sorted lists within a sorted list.
    static Node<std::uint8_t> no{nullptr, 0}, yes{&no, 1};
    static Node<Node<std::uint8_t>*> second{nullptr, &no}, first{&second, &yes};
    cases.add(t.setOf(t.setOf(t.boolean()), "i").named("L"), &first,
              "<L>\n  <i>\n    <true/><false/>\n  </i>\n  <i>\n    <false/>\n  </i>\n</L>",
              "<L><i><false/></i><i><false/><true/></i></L>");

    static std::uint8_t flags[12] = {};
    std::string nine;
    for (int i = 0; i < 9; ++i) nine += "<false/>";
    cases.add(t.sequenceOf(t.boolean()).named("L"), Counted<std::uint8_t>{11, flags},
              "<L>\n  " + nine + "\n  <false/><false/>\n</L>", "<L>" + nine + "<false/><false/></L>");
    cases.run();
}

// Names of up to 29 characters are copied in one piece.
TEST(XerEncoder, writesNamesOfAnyLengthAndMovesValuesThatDoNotFit)
{
    XerCases cases;
    for (const std::size_t length : {1, 28, 29, 30, 31, 36, 37}) {
        const std::string name(length, 'n'), start = "<" + name + ">", end = "</" + name + ">";
        cases.add(cases.types.integer().named(name), std::int32_t{123}, start + (length > 36 ? "\n  123\n" : "123") + end,
                  start + "123" + end);
        cases.add(cases.types.boolean().named(name), std::uint8_t{1}, start + (length > 34 ? "\n  <true/>\n" : "<true/>") + end,
                  start + "<true/>" + end);
    }
    cases.run();
}

struct Link
{
    Link* next;
};

// Otherwise each level would take more octets than the one around it.
TEST(XerEncoder, indentsOnlySoFar)
{
    TableBuilder t;
    const Type link = t.sequence<Link>("L");
    link.fields({t.field("n", link, &Link::next).optional()});
    t.pdu(link);
    for (const char* const name : {"XER", "E-XER"}) {
        World world(t, linkOf(rulesNamed(name), t));
        vyrSetSeqSetNestingLimit(&world, 0);
        const auto sizeOf = [&](std::size_t levels) {
            std::vector<Link> links(levels);
            for (std::size_t i = 1; i < levels; ++i) links[i - 1].next = &links[i];
            return world.encode(rulesNamed(name).number, links.front()).size();
        };
        const std::size_t size = sizeOf(400);
        EXPECT_GT(size, 0u) << world.message();
        EXPECT_EQ(sizeOf(600) - size, size - sizeOf(200)) << name;
    }
}

struct Versions
{
    std::uint8_t present;
    std::int8_t a, b, c, d, e;
};

TEST(XerEncoder, writesDefaultsOnlyOfTheValuesVersion)
{
    XerCases cases;
    TableBuilder& t = cases.types.automaticTags();
    using V = Versions;
    const Type n = t.integer();
    const Type type = t.sequence<V>(
        "V", {t.more(), t.field("a", n, &V::a).defaultsTo(1).optional(0x80),
              t.group({t.field("b", n, &V::b).defaultsTo(2).optional(0x40), t.field("c", n, &V::c).present(0x20)}),
              t.field("d", n, &V::d).defaultsTo(4).optional(0x10), t.field("e", n, &V::e).present(0x08)});
    cases.add(type, V{}, "<V/>", "<V><a>1</a></V>");
    cases.add(type, V{0x20}, "<V><c>0</c></V>", "<V><a>1</a><b>2</b><c>0</c><d>4</d></V>");
    cases.refuse(type, V{0x40}, "E0095E: Mandatory field is not present in extension group: c");
    cases.refuse(type, V{0x08}, "E0088E: Mandatory extension field is not present: c");
    cases.run(COMPACT_XER_ENCODING);
}

struct Older
{
    std::uint8_t present;
    std::int32_t a;
    UnknownAdditions unknown;
};

struct OlderChoice
{
    std::uint16_t choice;
    union
    {
        UnknownAlternative unknown;
        std::int32_t a;
    };
};

TEST(XerEncoder, writesKeptExtensionsWhenTheyAreElements)
{
    XerCases cases;
    TableBuilder& t = cases.types;
    const Type older =
        t.sequence<Older>("S", {t.field("a", t.integer(), &Older::a), t.more(), t.unknown(&Older::unknown).optional(0x80)});
    const Type choice =
        t.choice<OlderChoice>("C", {t.field("a", t.integer(), &OlderChoice::a), t.more(), t.unknown(&OlderChoice::unknown)});
    static Counted<std::uint8_t> kept[] = {pointingTo<std::uint8_t>("<b>1</b>"), pointingTo<std::uint8_t>("<c/>"),
                                           pointingTo<std::uint8_t>("\x81\x01\x05")};
    cases.add(older, Older{0x80, 7, {{}, {2, kept}}}, "<S>\n  <a>7</a>\n  <b>1</b>\n  <c/>\n</S>",
              "<S><a>7</a><b>1</b><c/></S>");
    cases.add(choice, OlderChoice{2, {{0, kept[0]}}}, "<C>\n  <b>1</b>\n</C>", "<C><b>1</b></C>");
    cases.refuse(older, Older{0x80, 7, {{}, {3, kept}}}, "E0037E");
    cases.refuse(choice, OlderChoice{2, {{0, kept[2]}}}, "E0037E");

    // What came by E-XER may have namespaces, which XER has not.
    const auto add = [&](const char* text, const std::string& sent) {
        cases.add(choice, OlderChoice{2, {{0, pointingTo<std::uint8_t>(text)}}}, "<C>\n  " + sent + "\n</C>",
                  "<C>" + sent + "</C>");
    };
    for (const char* const text : {"<b>1<c/>2</b>", "<b><c>1</c><d/><c>2</c></b>"}) add(text, text);
    add("<b xmlns='urn:n' xmlns:m='urn:m'><m:c>n:1</m:c><d xmlns=''/></b>", "<b><c>n:1</c><d/></b>");
    add("<n:b/>", "<b/>");
    for (const char* const known : {"<n:a/>", "<n:a xmlns:n='urn:n'>1</n:a>"})
        cases.refuse(choice, OlderChoice{2, {{0, pointingTo<std::uint8_t>(known)}}}, "E0037E");

    // No XER decoder can skip these.
    static std::pair<Counted<std::uint8_t>, const char*> foreign[] = {
        {pointingTo<std::uint8_t>("<b xmlns:n='urn:n' n:x='1'>1</b>"), "E0167E"},
        {pointingTo<std::uint8_t>("<_b/>"), "E0166E"},
        {pointingTo<std::uint8_t>("<b><c x='1'/></b>"), "E0167E"},
        {pointingTo<std::uint8_t>("<b><c.d/></b>"), "E0167E"},
        {pointingTo<std::uint8_t>("<b>1<c>2</c></b>"), "E0154E"},
        {pointingTo<std::uint8_t>("<b><c>2</c>1</b>"), "E0154E"},
        {pointingTo<std::uint8_t>("<b><![CDATA[1]]></b>"), "E0170E"},
        {pointingTo<std::uint8_t>("<b><?p?></b>"), "E0166E"}};
    for (auto& [element, message] : foreign) {
        cases.refuse(older, Older{0x80, 7, {{}, {1, &element}}}, message);
        cases.refuse(choice, OlderChoice{2, {{0, element}}}, message);
    }
    cases.run();
}

} // namespace
} // namespace vyr::test

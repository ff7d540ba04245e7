// Layout, and what is left out or stands for something that can't be shown.
#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <vector>

#include "tests/values/print/printed.hpp"

namespace vyr::test {
namespace {

struct Inner
{
    std::int32_t x;
};

// Brings together the ways in which a field can be absent: a bit in a mask, a null pointer, and
// removal from the type.
struct Outer
{
    // The bit of "present" that decides whether flag counts; the value in flag itself doesn't
    // matter while the bit is off.
    static constexpr std::uint8_t flagPresent = 0x80;
    std::uint8_t present;
    Inner inner;
    std::uint8_t flag;
    std::int32_t* level;
    // Null like level below, but this field isn't optional, so it has to show up in the text as a
    // fault in the value.
    std::int32_t* missing;
    std::int32_t removed;
    Counted<Inner> list;
    Counted<std::int32_t> numbers;
};

TEST(PrintStructures, Layout)
{
    TableBuilder t;
    t.automaticTags();
    const Type inner = t.sequence<Inner>("Inner", {t.field("x", t.integer(), &Inner::x)});
    const Type outer = t.sequence<Outer>("Outer").fields({
        t.field("inner", inner, &Outer::inner),
        t.field("flag", t.boolean(), &Outer::flag).optional(Outer::flagPresent),
        t.field("level", t.integer(), &Outer::level).optional(),
        t.field("missing", t.integer(), &Outer::missing),
        t.field("removed", t.integer(), &Outer::removed).removed(),
        t.field("list", t.sequenceOf(inner), &Outer::list).unnamed(),
        t.field("numbers", t.setOf(t.integer(), "number"), &Outer::numbers),
    });
    World world(t.pdu(outer));
    Inner elements[] = {{1}, {2}};
    std::int32_t numbers[] = {7, 8};
    // flag is 1 without its bit, level is null and removed is 9: all three stay out of the text.
    // missing leaves a mark instead, and the commas still fit the fields that remain.
    Outer value{0, {5}, 1, nullptr, nullptr, 9, {2, elements}, {2, numbers}};
    // Some lines end in a blank, such as "inner " and the heading, because the brace goes to the
    // next line. An editor that strips blanks at line ends would break the test.
    EXPECT_EQ(wholeText(world, 1, &value), R"(value Outer ::= 
{
  inner 
  {
    x 5
  },
  missing <<<<<<NULL>>>>>>,
  <anonymous> 
  {
    {
      x 1
    },
    {
      x 2
    }
  },
  numbers 
  {
    number 7,
    number 8
  }
}
)");

    // Both pointers lead to the first number, 7. A list without elements keeps its braces, unlike
    // an absent field.
    value = {Outer::flagPresent, {5}, 0, numbers, numbers, 9, {}, {}};
    EXPECT_EQ(printed(world, 1, &value), R"(
{
  inner 
  {
    x 5
  },
  flag FALSE,
  level 7,
  missing 7,
  <anonymous> 
  {
  },
  numbers 
  {
  }
})");
}

struct Choice
{
    // Counts the alternatives from 1 in the order of the table.
    std::uint8_t choice;
    union
    {
        Inner inner;
        std::uint8_t flag;
        std::int32_t removed;
        UnknownAlternative unknown;
    };
};

TEST(PrintStructures, Choices)
{
    TableBuilder t;
    t.automaticTags().withoutPduTags();
    World world(t.pdu(t.choice<Choice>("Choice").fields({
        t.field("inner", t.sequence<Inner>("Inner", {t.field("x", t.integer(), &Inner::x)}), &Choice::inner),
        t.field("flag", t.boolean(), &Choice::flag),
        t.field("removed", t.integer(), &Choice::removed).removed(),
        t.more(),
        t.unknown(&Choice::unknown),
    })));
    // Indexed by the selector. The extension marker takes no number of its own, so removed is 3,
    // the unknown alternative 4, and 5 lies beyond the end. A selector of 0 reads as unknown and
    // not as bad.
    const std::string_view texts[] = {
        "<unknown>", "inner : \n  {\n    x 0\n  }", "flag : FALSE", "removed : <removed>", "<unknown>", "<bad choice>"};
    for (std::uint8_t selector = 0; selector < std::size(texts); ++selector) {
        Choice value{};
        value.choice = selector;
        EXPECT_EQ(printed(world, 1, &value), texts[selector]) << int{selector};
    }
}

TEST(PrintStructures, OpenAndContainedTypes)
{
    struct Holder
    {
        VyrOpenTypeValue open;
        Contained<Inner> contained;
    };
    TableBuilder t;
    t.automaticTags().withoutPduTags();
    const Type inner = t.sequence<Inner>("Inner", {t.field("x", t.integer(), &Inner::x)});
    // Holder is PDU 1 and Inner PDU 2, which is the number that the open type below names.
    World world(
        t.pdu(t.sequence<Holder>("Holder", {t.field("open", t.openType(), &Holder::open),
                                            t.field("contained", t.containing(t.octetString(), inner), &Holder::contained)}))
            .pdu(inner));
    Inner x{5};
    // This single octet is no complete encoding of Inner. It is printed as a comment, and the
    // value behind CONTAINING comes from x.
    const auto octets = pointingTo<std::uint8_t>("\x30");
    Holder value{{2, 0, nullptr, &x}, {octets, &x}};
    EXPECT_EQ(printed(world, 1, &value), R"(
{
  open Inner : 
  {
    x 5
  },
  contained 
    -- '30'H
    CONTAINING
    {
      x 5
    }
})");
    // Without a number and octets the open type is unknown. The contained value has lost its
    // octets, so the comment line goes too.
    value = {{0, 0, nullptr, nullptr}, {{}, &x}};
    EXPECT_EQ(printed(world, 1, &value), R"(
{
  open <unknown>,
  contained 
    CONTAINING
    {
      x 5
    }
})");
    // There are two PDUs, so 99 has no type by which x could be read. The fault stays within the
    // field and the next one is still printed. A container with neither octets nor value shows an
    // empty string.
    value = {{99, 0, nullptr, &x}, {{}, nullptr}};
    EXPECT_EQ(printed(world, 1, &value), "\n{\n  open <error>,\n  contained \n    ''H\n}");
    value.open.pduNumber = -1;
    EXPECT_EQ(printed(world, 1, &value), "\n{\n  open <error>,\n  contained \n    ''H\n}");
}

// ---- Large values ----

TEST(PrintStructures, AMillionElements)
{
    TableBuilder t;
    World world(t.pdu(t.sequenceOf(t.integer()).as<Node<std::int32_t>*>()));
    std::vector<Node<std::int32_t>> nodes(1'000'000);
    for (std::size_t i = 0; i + 1 < nodes.size(); ++i) nodes[i].next = &nodes[i + 1];
    const Node<std::int32_t>* const list = nodes.data();
    // Each element takes five characters, two blanks, "0", a comma and a line end, and the last
    // one has no comma. The size of the literal includes its NUL, as the answer does.
    EXPECT_EQ(vyrDeterminePDUBufferLength(&world, 1, &list), std::size("value <anonymous> ::= \n{\n}\n") + 5'000'000 - 1);
}

struct Tree
{
    Tree* left;
};

TEST(PrintStructures, DeepNesting)
{
    TableBuilder t;
    // Named first and given its fields afterwards, because the field refers to the type itself.
    const Type tree = t.sequence<Tree>("Tree");
    tree.fields({t.field("left", tree, &Tree::left).optional()});
    World world(t.pdu(tree));
    std::vector<Tree> nodes(2000);
    for (std::size_t i = 0; i + 1 < nodes.size(); ++i) nodes[i].left = &nodes[i + 1];
    const std::string text = printed(world, 1, nodes.data());
    // One brace for each node, the last one included, whose null pointer leaves its braces empty.
    EXPECT_EQ(std::ranges::count(text, '{'), 2000);
    // After 2000 levels the indentation has to come back to exactly zero.
    EXPECT_TRUE(text.ends_with("\n  }\n}"));
}

} // namespace
} // namespace vyr::test

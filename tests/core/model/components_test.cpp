// Components of structures and alternatives of CHOICEs, with their states.
#include "core/model/components.hpp"

#include <gtest/gtest.h>

#include <string>

#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

struct Record
{
    // Bit 0x80 stands for maybe and bit 0x01 for addition. pointer needs no bit, since null
    // already means absent.
    std::uint8_t present;
    std::int32_t always;
    std::int32_t maybe;
    std::int32_t* pointer;
    std::int32_t gone;
    std::int32_t addition;
};

struct Extended
{
    std::uint8_t present;
    std::int32_t a;
    // Holds what a newer version sent; null when there was nothing.
    UnknownAdditions* unknown;
    std::int32_t b;
};

struct Choice
{
    std::uint16_t choice;
    union
    {
        // The first member, so Choice{1, {7}} sets this one.
        std::int32_t number;
        std::int32_t* pointer;
        std::int32_t gone;
        UnknownAlternative unknown;
    };
};

// Names of the components and the first letter of their states.
std::string states(const Value& structure, Order order = Order::forward)
{
    std::string result;
    for (const Component component : Components{structure, order}) {
        // Components without a name, such as the holder of unknown additions, show up as a
        // question mark.
        const char* const name = fieldName(structure.table(), *component.field);
        result += std::to_string(component.number) + (name ? name : "?") + ':';
        // Indexed by the numeric value of the state, so the letters have to stay in the order of
        // the enumerators.
        result += "parxu"[static_cast<int>(component.state)];
        result += ' ';
    }
    return result;
}

class Structures : public ::testing::Test
{
protected:
    Structures() { world.mmPlainHandles = 1; }

    template <class T>
    Value read(const Type& type, const T& value)
    {
        world.walkTable = &types.table();
        // Passes on the address of value. A temporary argument lives to the end of the caller's
        // full expression, which is long enough for states() but not for the body of a loop.
        return valueAt(world, types.entry(type), &value);
    }

    TableBuilder types;
    VyrGlobal world{};
};

TEST_F(Structures, PresenceIsTestedWhereItMayBeAbsent)
{
    const Type integer = types.automaticTags().integer();
    const Type type = types.sequence<Record>("Record").fields({
        types.field("always", integer, &Record::always),
        types.field("maybe", integer, &Record::maybe).optional(0x80),
        types.field("pointer", integer, &Record::pointer).optional(),
        types.field("gone", integer, &Record::gone).removed().unnamed(),
        types.more(),
        types.field("addition", integer, &Record::addition).present(0x01),
    });
    std::int32_t number = 5;
    // In a zeroed record both bits are clear and the pointer is null. The removed component
    // reports r whatever the record holds.
    EXPECT_EQ(states(read(type, Record{})), "1always:p 2maybe:a 3pointer:a 4?:r 5addition:a ");
    // 0x81 sets both presence bits, 0x80 and 0x01.
    EXPECT_EQ(states(read(type, Record{0x81, 1, 2, &number, 0, 3})), "1always:p 2maybe:p 3pointer:p 4?:r 5addition:p ");
    // Going backward reverses the order, but each component keeps the number it has going forward.
    EXPECT_EQ(states(read(type, Record{0x80, 1, 2, nullptr, 0, 3}), Order::backward),
              "5addition:a 4?:r 3pointer:a 2maybe:p 1always:p ");

    // A named variable, because the loop body below still reads from it.
    const Record record{0, 1, 0, &number, 0, 0};
    for (const Component component : Components{read(type, record)}) {
        if (component.number == 1) {
            EXPECT_EQ(component.value().load<std::int32_t>(), 1);
        }
        if (component.number == 3) {
            // value() leads through the pointer to the 5 it points at, although the component
            // itself is stored as an address.
            EXPECT_EQ(component.value().load<std::int32_t>(), 5);
        }
    }
    EXPECT_EQ(states(valueAt(world, types.entry(type), nullptr)), "") << "no value, no components";
}

// The holder is the last addition, and in a SEQUENCE more components of the root may follow it.
TEST_F(Structures, WhatANewerVersionSentIsToldApart)
{
    const Type type = types.sequence<Extended>("Extended")
                          .fields({
                              types.field("a", types.integer(), &Extended::a),
                              types.more(),
                              types.unknown(&Extended::unknown),
                              types.more(),
                              types.field("b", types.integer(), &Extended::b),
                          });
    UnknownAdditions additions{};
    // The holder counts as a component: it takes number 2, so b becomes 3.
    EXPECT_EQ(states(read(type, Extended{0, 1, &additions, 2})), "1a:p 2?:x 3b:p ");
    EXPECT_EQ(states(read(type, Extended{0, 1, nullptr, 2})), "1a:p 2?:a 3b:p ");

    // A copy, so that clearing the flag leaves the table of the builder as it was. Without the
    // flag the holder is no longer found, even though the type still has it.
    VyrControlTable forgetful = types.table();
    forgetful.flags &= ~VYR_TABLE_KEEP_UNKNOWN;
    EXPECT_EQ(unknownHolder(forgetful, types.entry(type)), nullptr);
}

TEST_F(Structures, ChosenAlternative)
{
    const Type type = types.choice<Choice>("Choice").fields({
        types.field("number", types.integer(), &Choice::number),
        types.field("pointer", types.integer().implicitTag(1), &Choice::pointer),
        types.field("gone", types.integer().implicitTag(2), &Choice::gone).removed(),
        types.more(),
        types.unknown(&Choice::unknown),
    });
    std::int32_t number = 5;
    // The selector counts the alternatives from 1 in the order they were declared, with the
    // removed one included: gone is 3 and the unknown holder 4.
    Choice choice{1, {7}};
    EXPECT_EQ(chosenAlternative(read(type, choice)).value().load<std::int32_t>(), 7);
    // Writing the pointer also makes it the active member of the union. The alternative is again
    // read through it, giving 5.
    choice.choice = 2, choice.pointer = &number;
    EXPECT_EQ(chosenAlternative(read(type, choice)).value().load<std::int32_t>(), 5);

    // Removed and unknown alternatives still have a field. 0 and selectors past the last
    // alternative have none and count as absent.
    const struct
    {
        std::uint16_t selector;
        Component::State state;
        bool hasField;
    } cases[] = {
        {0, Component::State::absent, false}, {1, Component::State::present, true}, {3, Component::State::removed, true},
        {4, Component::State::unknown, true}, {5, Component::State::absent, false}, {0xFFFF, Component::State::absent, false},
    };
    for (const auto& c : cases) {
        // Just the selector changes; the union keeps the pointer, since no value is read in this
        // loop.
        choice.choice = c.selector;
        const Component component = chosenAlternative(read(type, choice));
        EXPECT_EQ(component.state, c.state) << c.selector;
        EXPECT_EQ(component.field != nullptr, c.hasField) << c.selector;
        // The number is a signed 16-bit value, so the selector 0xFFFF comes back as -1.
        EXPECT_EQ(component.number, static_cast<std::int16_t>(c.selector)) << c.selector;
    }
}

} // namespace
} // namespace vyr::test

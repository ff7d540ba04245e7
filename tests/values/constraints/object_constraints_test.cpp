/*
 * Puts values to constraints that tie the components of a message to the rows of an object set:
 * memberOf allows what some row holds in a field, while selectedBy asks for what stands in the row
 * that the message's own key picks. The fixture describes rows, message and PDUs in a
 * TableBuilder, and check() puts one value through a fresh World made from it. Tests that need
 * other types add them to the builder before they make their World. Where a verdict depends on a
 * set, vyrInitObjectSetInfo must have received the flags of the sets first.
 */
#include "core/base/errors.hpp"
#include "tests/support/heap_use.hpp"
#include "tests/support/rules.hpp"
#include "tests/values/constraints/verdict.hpp"

namespace vyr::test {
namespace {

// One row of the object set. The type is a PDU number, so a row ties its code both to a level and
// to the type that the contents must have.
struct Entry
{
    Int code;
    Int level;
    std::uint16_t type;
};

struct Message
{
    VyrOpenTypeValue content; // before the component that it refers to
    Int level;
    Int code;
};

struct Batch
{
    Counted<Message> messages;
};

class InformationObjects : public testing::Test
{
protected:
    InformationObjects()
    {
        t.flags(VYR_TABLE_CONSTRAINTS).withoutPduTags();
        const Type integer = t.integer();
        // VYR_FIELD_UNIQUE marks code as the key of the class. The selectedBy constraints below
        // find their row by it, so two rows of a set must not share a code.
        const Type entries = t.objectClass<Entry>("ENTRY").fields({
            t.field("code", integer, &Entry::code).with(VYR_FIELD_UNIQUE),
            t.field("level", integer, &Entry::level),
            t.field("Type", t.typeField(), &Entry::type),
        });
        const ObjectSet set = t.objectSet(entries, {&number_, &small_});
        const Type& message = message_;
        // Each use names the field to compare with, and the key stays the same: the component code
        // of the message is matched with the field code of the rows. The message type must exist
        // by now, although it has no fields yet, because the constraint refers to it.
        const auto selected = [&](const char* field) { return selectedBy(set, field, {{message, "code", "code"}}); };
        message.fields({
            t.field("content", t.openType().constrained(selected("Type")).explicitTag(0), &Message::content),
            t.field("level", integer.constrained(selected("level")).implicitTag(1), &Message::level),
            t.field("code", integer.constrained(memberOf(set, "code")), &Message::code),
        });
        // Held as an unsigned octet, unlike the other integers here. This is why its violations
        // come out as VYR_RC_RANGE_UNSIGNED, and why its values cannot pass for an Int.
        const Type small = integer.as<std::uint8_t>().range(0, 9);
        // PDU numbers follow the order of these calls, beginning with 1. The enumeration Pdu and
        // the rows number_ and small_ rely on it, so a new PDU has to go after the last one.
        t.pdu(integer.as<Int>()).pdu(small).pdu(message);
        t.pdu(t.sequence<Batch>("Batch", {t.field("messages", t.sequenceOf(message), &Batch::messages)}));
        t.pdu(t.openType().as<VyrOpenTypeValue>().constrained(holds(small)));
    }

    enum Pdu : std::uint16_t
    {
        integerPdu = 1,
        smallPdu,
        messagePdu,
        batchPdu,
        fixedPdu
    };

    // The single word in setFlags serves the one set of the fixture. Tests that add a second set
    // cannot use it for that and pass an array of two to vyrInitObjectSetInfo instead. The world
    // lives no longer than the call, so pointers to the parameters stay good for as long as it
    // uses them.
    template <class T>
    int check(const T& value, int pdu, std::uint16_t setFlags = 0, std::uint32_t flags = STRICT_CONSTRAINT_CHECKING)
    {
        World world(t, vyrLinkConstraint);
        vyrInitObjectSetInfo(&world, &setFlags);
        vyrSetEncodingFlags(&world, flags);
        return vyrCheckConstraints(&world, pdu, &value);
    }

    // Gives an open type in its decoded form, without an encoding. It keeps the pointer as it is,
    // so the value must outlive the result and really have the type that the PDU number names.
    static VyrOpenTypeValue holding(int pdu, void* value) { return {.pduNumber = pdu, .decoded = value}; }

    Entry number_{1, 10, integerPdu}, small_{2, 20, smallPdu};
    // Lies far outside 0..9, so it can pass as integerPdu but not by the range of smallPdu.
    Int integer_ = 500;
    // The last value that smallPdu allows and the first that it does not.
    std::uint8_t good_ = 9, bad_ = 10;
    TableBuilder t;
    // Must be declared after t, which makes it: members are initialized in the order of their
    // declarations. The fields follow in the constructor, since their constraints refer back to
    // this type.
    Type message_ = t.sequence<Message>("Message");
};

TEST_F(InformationObjects, AllowTheValuesOfTheirFields)
{
    EXPECT_EQ(check(Message{holding(integerPdu, &integer_), 10, 1}, messagePdu), 0);
    EXPECT_EQ(check(Message{holding(smallPdu, &good_), 20, 2}, messagePdu), 0);
    // No row has the code 3, so memberOf fails and the result is the table error, not the relation
    // error.
    EXPECT_EQ(check(Message{holding(smallPdu, &good_), 20, 3}, messagePdu), VYR_RC_TABLE_CONSTRAINT);
    // Both values occur in the set, but not in one row: code 2 goes with level 20, and level 10
    // belongs to code 1. The next line does the same with the type in place of the level.
    EXPECT_EQ(check(Message{holding(smallPdu, &good_), 10, 2}, messagePdu), VYR_RC_RELATION_CONSTRAINT);
    EXPECT_EQ(check(Message{holding(integerPdu, &integer_), 20, 2}, messagePdu), VYR_RC_RELATION_CONSTRAINT);
    // The row agrees here. The check goes on into the contents and finds 10 where 0..9 is allowed.
    EXPECT_EQ(check(Message{holding(smallPdu, &bad_), 20, 2}, messagePdu), VYR_RC_RANGE_UNSIGNED);

    // An open type that is still encoded has no PDU number to compare with the row and no value to
    // look into. It passes even though its octet is the one that bad_ supplies.
    VyrOpenTypeValue encoded{.length = 1, .encoding = &bad_};
    EXPECT_EQ(check(Message{encoded, 20, 2}, messagePdu), 0);
}

TEST_F(InformationObjects, OfExtensibleSetsAllowOthers)
{
    const Message unknown{holding(integerPdu, &integer_), 30, 3};
    // An unknown code passes only when two things come together: the set is marked as extensible
    // and strict checking is off. Each of the next two lines takes one of them away and gets the
    // table error.
    EXPECT_EQ(check(unknown, messagePdu, VYR_SET_EXTENSIBLE, 0), 0);
    EXPECT_EQ(check(unknown, messagePdu, VYR_SET_EXTENSIBLE), VYR_RC_TABLE_CONSTRAINT);
    EXPECT_EQ(check(unknown, messagePdu, 0, 0), VYR_RC_TABLE_CONSTRAINT);

    // A code that is known goes with its own level.
    EXPECT_EQ(check(Message{holding(integerPdu, &integer_), 30, 1}, messagePdu, VYR_SET_EXTENSIBLE, 0),
              VYR_RC_RELATION_CONSTRAINT);
}

// Each element has its own code.
TEST_F(InformationObjects, AreLookedUpForEachElement)
{
    Message messages[] = {
        {holding(integerPdu, &integer_), 10, 1}, {holding(smallPdu, &good_), 20, 2}, {holding(integerPdu, &integer_), 10, 1}};
    EXPECT_EQ(check(Batch{{3, messages}}, batchPdu), 0);
    // The level 10 is right for the elements before and after this one, whose code is 1, but code
    // 2 needs 20. A row kept from a neighbouring element would let it pass.
    messages[1].level = 10;
    EXPECT_EQ(check(Batch{{3, messages}}, batchPdu), VYR_RC_RELATION_CONSTRAINT);
}

// What lies behind the code must not count: with urgent, its octet and the next one are 257.
TEST_F(InformationObjects, MayHoldTheirKeyInAnotherWidthThanTheMessage)
{
    struct Short
    {
        std::int8_t code;
        bool urgent;
        VyrOpenTypeValue content;
    };
    // The row with -1 needs the sign of the key to be carried over: an octet 0xFF read as 255
    // would match no row of this set.
    Entry many{257, 0, integerPdu}, unsaid{-1, 0, smallPdu};
    const Type entries = t.objectClass<Entry>("CODED").fields({
        t.field("code", t.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
        t.field("Type", t.typeField(), &Entry::type),
    });
    const ObjectSet set = t.objectSet(entries, {&many, &number_, &small_, &unsaid});
    const Type message = t.sequence<Short>("Short");
    message.fields({
        t.field("code", t.integer().constrained(memberOf(set, "code")), &Short::code),
        t.field("urgent", t.boolean(), &Short::urgent),
        t.field("content", t.openType().constrained(selectedBy(set, "Type", {{message, "code", "code"}})), &Short::content),
    });
    // The message becomes the last PDU, so pduCount() is its number in the checks below.
    t.flags(VYR_TABLE_CONSTRAINTS | VYR_TABLE_AUTO_OPEN_TYPES).pdu(message);
    World world(t, vyrLinkBer, vyrLinkConstraint);
    // One word for the set of the fixture and one for the set made here, both without
    // VYR_SET_EXTENSIBLE.
    const std::uint16_t closed[2] = {};
    vyrInitObjectSetInfo(&world, closed);
    vyrSetDecodingFlags(&world, AUTOMATIC_ENCDEC);
    vyrSetEncodingFlags(&world, AUTOMATIC_ENCDEC);
    for (const Short& sent : {Short{1, true, holding(integerPdu, &integer_)}, Short{2, true, holding(smallPdu, &good_)},
                              Short{-1, true, holding(smallPdu, &good_)}}) {
        SCOPED_TRACE(int{sent.code});
        EXPECT_EQ(vyrCheckConstraints(&world, t.pduCount(), &sent), 0);
        const auto received = world.decode<Short>(VYR_BER, world.encode(VYR_BER, sent));
        ASSERT_TRUE(received) << world.message();
        // BER does not transmit a PDU number. The decoder has to find it again by looking up the
        // received code, which for -1 must lead to smallPdu.
        EXPECT_EQ(received->content.pduNumber, sent.content.pduNumber);
    }
    const Short unknown{3, true, holding(smallPdu, &good_)};
    EXPECT_EQ(vyrCheckConstraints(&world, t.pduCount(), &unknown), VYR_RC_TABLE_CONSTRAINT);
}

// Neither is read as if it had the other's form.
TEST_F(InformationObjects, MatchNoKeyInAnotherForm)
{
    using Encoded = Counted<std::uint8_t>;
    using Arcs = Node<std::uint32_t>*;
    struct Named
    {
        Arcs id;
    };
    struct Reference
    {
        Encoded id;
    };
    // The list is linked from its end, so first leads to the arcs 1 and 3. The row and the value
    // checked last are the same object.
    Node<std::uint32_t> second{nullptr, 3}, first{&second, 1};
    Named named{&first};
    const Type names =
        t.objectClass<Named>("NAMED").fields({t.field("id", t.objectIdentifier(), &Named::id).with(VYR_FIELD_UNIQUE)});
    const ObjectSet set = t.objectSet(names, {&named});
    const Type id = t.objectIdentifier().constrained(memberOf(set, "id"));
    // Two sequences with the same constraint on id, one holding it as encoded octets and the other
    // as a list of arcs. Their order matters: the checks below count back from pduCount().
    t.pdu(t.sequence<Reference>("Reference", {t.field("id", id, &Reference::id)}));
    t.pdu(t.sequence<Named>("ByArcs", {t.field("id", id, &Named::id)}));
    World world(t, vyrLinkConstraint);
    const std::uint16_t closed[2] = {};
    vyrInitObjectSetInfo(&world, closed);
    // The octet 0x2B is 43, or 40 * 1 + 3, and so encodes the same identifier {1 3} as the row. It
    // is still refused, because the row holds arcs and nothing converts between the two forms.
    const Reference sameId{pointingTo<std::uint8_t>("\x2B")};
    EXPECT_EQ(vyrCheckConstraints(&world, t.pduCount() - 1, &sameId), VYR_RC_TABLE_CONSTRAINT);
    EXPECT_EQ(vyrCheckConstraints(&world, t.pduCount(), &named), 0);
}

TEST_F(InformationObjects, AreNotNeededForAFixedType)
{
    EXPECT_EQ(check(holding(smallPdu, &good_), fixedPdu), 0);
    EXPECT_EQ(check(holding(smallPdu, &bad_), fixedPdu), VYR_RC_RANGE_UNSIGNED);
    // The number 500 would break the range too, but the wrong PDU number is reported, as the
    // contents are not of the type that the constraint names.
    EXPECT_EQ(check(holding(integerPdu, &integer_), fixedPdu), VYR_RC_TYPE_CONSTRAINT);

    // A decoder may have met an open type without contents.
    World world(t, vyrLinkConstraint);
    world.callerIsDecoder = VYR_CALLER_DECODER;
    world.errorRoutine = failSilently;
    // Has neither a PDU number nor contents. For a caller that is marked as a decoder this passes,
    // although the constraint names a type.
    const VyrOpenTypeValue empty{};
    EXPECT_EQ(vyrConstrain(&world, fixedPdu, &empty, nullptr), 0);
}

TEST_F(InformationObjects, AreNotNeededToExcludeAType)
{
    const Type integer = t.integer().as<Int>();
    const int pdu = t.requirePdu(
        t.openType().as<VyrOpenTypeValue>().constrained(holds(integer).except(holds(t.boolean().as<std::uint8_t>()))));
    World world(t, vyrLinkBer, vyrLinkConstraint);
    vyrSetFlags(&world, AUTOMATIC_ENCDEC);
    const VyrOpenTypeValue value = holding(integerPdu, &integer_);
    const auto decoded = world.decode<VyrOpenTypeValue>(VYR_BER, world.encode(VYR_BER, value, pdu), pdu);
    ASSERT_TRUE(decoded) << world.message();
    EXPECT_EQ(decoded->pduNumber, integerPdu);

    // The BER encoding of the INTEGER 5. With no PDU number there is nothing to compare with
    // either type, so the value is accepted.
    std::uint8_t octets[] = {0x02, 0x01, 0x05};
    EXPECT_EQ(check(VyrOpenTypeValue{.length = 3, .encoding = octets}, pdu), 0) << "undecoded";
}

// The key selects the type that the contents are decoded as. They must not be taken for one that is held in another form.
TEST_F(InformationObjects, MayBeNarrowedToASubtype)
{
    struct Narrowed
    {
        Int code;
        VyrOpenTypeValue content;
    };
    const Type entries = t.objectClass<Entry>("CODED").fields({
        t.field("code", t.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
        t.field("Type", t.typeField(), &Entry::type),
    });
    // An Int with a range, which makes it a subtype of what code 1 selects. It is no subtype of
    // what code 2 selects, since that one is held in an octet.
    const Type narrowed = t.sequence<Narrowed>("Narrowed"), digit = t.integer().as<Int>().range(0, 9);
    const auto selected = selectedBy(t.objectSet(entries, {&number_, &small_}), "Type", {{narrowed, "code", "code"}});
    narrowed.fields({t.field("code", t.integer(), &Narrowed::code),
                     t.field("content", t.openType().constrained(selected & holds(digit)), &Narrowed::content)});
    t.flags(VYR_TABLE_CONSTRAINTS | VYR_TABLE_AUTO_OPEN_TYPES).pdu(narrowed);
    World world(t, vyrLinkBer, vyrLinkConstraint);
    const std::uint16_t closed[2] = {};
    vyrInitObjectSetInfo(&world, closed);
    vyrSetDecodingFlags(&world, AUTOMATIC_ENCDEC);
    // Code 1 selects integerPdu, and its contents must also fit digit. So 9 passes and 0A, which
    // is 10, fails on its value. With code 2 even 9 is refused, this time for its PDU number,
    // because an octet cannot be looked at as an Int.
    EXPECT_TRUE(world.decode<Narrowed>(VYR_BER, hex("30 06 02 01 01 02 01 09"))) << world.message();
    EXPECT_FALSE(world.decode<Narrowed>(VYR_BER, hex("30 06 02 01 01 02 01 0A")));
    EXPECT_EQ(detailOf(world.message()), "value = 10");
    EXPECT_FALSE(world.decode<Narrowed>(VYR_BER, hex("30 06 02 01 02 02 01 09")));
    EXPECT_EQ(detailOf(world.message()), "PDU number = 2");
}

// PER codes the contents by the constraint that selects their type, whatever others say of them.
TEST_F(InformationObjects, AndATypeConstraintBothHold)
{
    struct Narrowed
    {
        Int code;
        VyrOpenTypeValue content;
    };
    const Type integer = t.integer().as<Int>(), digit = integer.range(0, 9);
    // The row with code 3 selects digit itself, so the key gives a narrower type than the
    // constraint holds(integer) beside it.
    const Entry digits{.code = 3, .type = static_cast<std::uint16_t>(t.requirePdu(digit))};
    const Type entries = t.objectClass<Entry>("CODED").fields({
        t.field("code", t.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
        t.field("Type", t.typeField(), &Entry::type),
    });
    const ObjectSet set = t.objectSet(entries, {&number_, &digits});
    t.flags(VYR_TABLE_CONSTRAINTS | VYR_TABLE_AUTO_OPEN_TYPES);
    // Makes the same sequence twice, with the two constraints in either order. The first of them
    // decides how PER codes the contents, but both have to be met.
    const auto narrowedBy = [&](const char* name, const auto& both) {
        const Type narrowed = t.sequence<Narrowed>(name);
        const Constraint selected = selectedBy(set, "Type", {{narrowed, "code", "code"}});
        narrowed.fields({t.field("code", t.integer(), &Narrowed::code),
                         t.field("content", t.openType().constrained(both(selected, holds(integer))), &Narrowed::content)});
        return t.requirePdu(narrowed);
    };
    const int byKey = narrowedBy("ByKey", [](const Constraint& key, const Constraint& type) { return key & type; });
    const int byType = narrowedBy("ByType", [](const Constraint& key, const Constraint& type) { return type & key; });
    World world(t, linkOf(rulesNamed("PER"), t), vyrLinkConstraint);
    const std::uint16_t closed[2] = {};
    vyrInitObjectSetInfo(&world, closed);
    vyrSetFlags(&world, AUTOMATIC_ENCDEC);
    // Both encodings begin with code 3 in two octets. If the key selects, 0..9 takes four bits, so
    // after the length the octet 50 holds 5, and A0 holds 10. If the type constraint selects, the
    // integer has no range and carries its own length: 02 01 05. There 10 can be decoded as an
    // integer, and it is the row that refuses it.
    for (const auto& [pdu, valid, invalid] :
         {std::tuple{byKey, "01 03 01 50", "01 03 01 A0"}, std::tuple{byType, "01 03 02 01 05", "01 03 02 01 0A"}}) {
        SCOPED_TRACE(pdu == byKey ? "the key selects" : "the type constraint selects");
        const auto value = world.decode<Narrowed>(VYR_PER_UNALIGNED, hex(valid), pdu);
        ASSERT_TRUE(value) << world.message();
        EXPECT_EQ(vyrCheckConstraints(&world, pdu, &*value), 0);
        EXPECT_EQ(world.encode(VYR_PER_UNALIGNED, *value, pdu), hex(valid)) << world.message();
        EXPECT_FALSE(world.decode<Narrowed>(VYR_PER_UNALIGNED, hex(invalid), pdu));
    }
}

// In a union nothing is narrowed: a value need not belong to the other types as well.
TEST_F(InformationObjects, BelongToOneTypeOfAUnion)
{
    const Type integer = t.integer().as<Int>(), digit = integer.range(0, 9);
    const int either = t.requirePdu(t.openType().as<VyrOpenTypeValue>().constrained(holds(integer) | holds(digit)));
    EXPECT_EQ(check(holding(integerPdu, &integer_), either), 0);
    Int five = 5;
    EXPECT_EQ(check(holding(t.requirePdu(digit), &five), either), 0);
    // The number 5 would fit both types by its value, and 0..99 is a subtype of integer. Yet a
    // union compares the PDU number as it stands, and this one belongs to neither alternative.
    EXPECT_EQ(check(holding(t.requirePdu(integer.range(0, 99)), &five), either), VYR_RC_TYPE_CONSTRAINT);
}

// Decoders point an absent component at its DEFAULT in the control table, which may lie in read-only memory.
TEST_F(InformationObjects, LeaveDefaultValuesAsTheyAre)
{
    struct Holder
    {
        VyrOpenTypeValue* content;
    };
    // Constant initialization lets these objects lie in read-only memory, where a write would
    // trap. The casts below only serve members that are not const, so nothing may write through
    // them.
    static constinit const Int five = 5;
    static constinit const VyrOpenTypeValue byDefault{.pduNumber = integerPdu, .decoded = const_cast<Int*>(&five)};
    auto* const shared = const_cast<VyrOpenTypeValue*>(&byDefault);
    const Type content = t.openType().constrained(holds(t.integer().as<Int>()));
    t.pdu(t.sequence<Holder>("Holder", {t.field("content", content, &Holder::content).defaultsTo(shared)}));
    World world(t, vyrLinkBer, vyrLinkConstraint);
    vyrSetDecodingFlags(&world, AUTOMATIC_ENCDEC);
    // An empty SEQUENCE, so the component is absent and the decoder supplies the default. The
    // result must be the very pointer from the table and not a copy.
    const auto holder = world.decode<Holder>(VYR_BER, hex("30 00"));
    ASSERT_TRUE(holder) << world.message();
    EXPECT_EQ(holder->content, shared);
}

// Not even where they lack the PDU number that the key selects, as a part of another DEFAULT does here.
TEST_F(InformationObjects, LeavePartsOfDefaultValuesAsTheyAre)
{
    struct Holder
    {
        Message* message;
    };
    static constinit const Int five = 5;
    // Code 1 selects integerPdu, but content has no PDU number. Filling it in would mean writing
    // to the constant, so decoding and checking must both do without that.
    static constinit const Message byDefault{{.decoded = const_cast<Int*>(&five)}, 10, 1};
    auto* const shared = const_cast<Message*>(&byDefault);
    t.pdu(t.sequence<Holder>("Holder", {t.field("message", message_, &Holder::message).defaultsTo(shared)}));
    World world(t, vyrLinkBer, vyrLinkConstraint);
    const std::uint16_t closed = 0;
    vyrInitObjectSetInfo(&world, &closed);
    const auto holder = world.decode<Holder>(VYR_BER, hex("30 00"));
    ASSERT_TRUE(holder) << world.message();
    EXPECT_EQ(holder->message, shared);
    EXPECT_EQ(vyrCheckConstraints(&world, holder.pdu(), &*holder), 0);
}

struct Nest
{
    std::uint8_t present;
    Int code;
    VyrOpenTypeValue content;
};

// Were they checked for each constraint, 20 levels would take a million checks.
TEST_F(InformationObjects, HaveTheirContentsCheckedOnce)
{
    // Static, so that the lambda can count without a capture and remain convertible to a plain
    // function pointer.
    static int checks;
    const Constraint counted = userConstraint([](VyrGlobal*, const void*, void**) { return ++checks, 0; });
    // Puts two constraints on the same content in two ways: both on the open type, or the second
    // one from outside through the component of the sequence.
    for (const bool isOnOpenType : {true, false}) {
        TableBuilder types;
        types.flags(VYR_TABLE_CONSTRAINTS).withoutPduTags();
        const Entry itself{.code = 7, .type = 1};
        const ObjectSet set = types.objectSet(
            types.objectClass<Entry>("ENTRY").fields({types.field("code", types.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
                                                      types.field("Type", types.typeField(), &Entry::type)}),
            {&itself});
        const Type nest = types.sequence<Nest>("Nest");
        const Constraint selected = selectedBy(set, "Type", {{nest, "code", "code"}});
        const Constraint again = memberOf(set, "Type");
        const Type content = types.openType().constrained(isOnOpenType ? selected & again : selected);
        nest.fields({types.field("code", types.integer().constrained(counted), &Nest::code),
                     types.field("content", content, &Nest::content).optional(0x80)});
        types.pdu(isOnOpenType ? nest : nest.constrained(withSomeComponents({{"content", Rule::none, again}})));

        World world(types, vyrLinkConstraint);
        const std::uint16_t closed = 0;
        vyrInitObjectSetInfo(&world, &closed);
        // Twenty messages, each inside the one before. The vector gets its full size at once
        // because the loop below stores addresses of its elements. The last has no content, which
        // its cleared bit in present says.
        std::vector<Nest> levels(20, {0x80, 7, {.pduNumber = 1}});
        levels.back().present = 0;
        for (std::size_t i = 0; i + 1 < levels.size(); ++i) levels[i].content.decoded = &levels[i + 1];
        for (int turn = 0; turn < 2; ++turn) {
            checks = 0;
            EXPECT_EQ(vyrCheckConstraints(&world, 1, levels.data()), 0) << vyrGetErrMsg(&world);
            // One count for each level's code. Two visits to each content would double the work
            // from level to level: 1 + 2 + 4 and so on up to 2^19 make 1,048,575. The second turn
            // must count 20 again, so results are not carried over from one call to the next.
            EXPECT_EQ(checks, 20) << isOnOpenType;
        }
    }
}

struct Crowd
{
    Int code;
    Counted<VyrOpenTypeValue> contents;
};

// What waits for the end of its scope is listed at each level.
TEST_F(InformationObjects, OfManyLevelsHoldNoMemoryForGood)
{
    TableBuilder types;
    types.flags(VYR_TABLE_CONSTRAINTS).withoutPduTags();
    const Entry itself{.code = 7, .type = 1};
    const Type entries =
        types.objectClass<Entry>("ENTRY").fields({types.field("code", types.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
                                                  types.field("Type", types.typeField(), &Entry::type)});
    const ObjectSet set = types.objectSet(entries, {&itself});
    const Type crowd = types.sequence<Crowd>("Crowd");
    const Type content = types.openType().constrained(selectedBy(set, "Type", {{crowd, "code", "code"}}));
    types.pdu(crowd.fields({types.field("code", types.integer(), &Crowd::code),
                            types.field("contents", types.sequenceOf(content), &Crowd::contents)}));

    // Makes 45'000 contents. The first one at each level leads to the next level, and the others
    // point to a crowd without contents.
    constexpr std::size_t levels = 50, each = 900;
    Crowd nobody{7, {}};
    std::vector<Crowd> crowds(levels, nobody);
    std::vector<std::vector<VyrOpenTypeValue>> contents(levels, std::vector(each, holding(1, &nobody)));
    for (std::size_t i = 0; i < levels; ++i) {
        if (i + 1 < levels) contents[i][0].decoded = &crowds[i + 1];
        crowds[i].contents = {each, contents[i].data()};
    }
    World world(types, vyrLinkConstraint);
    const std::uint16_t closed = 0;
    vyrInitObjectSetInfo(&world, &closed);
    // Comes before HeapUse is made, so that what the world sets up at its first check does not
    // fall into the measured span.
    EXPECT_EQ(vyrCheckConstraints(&world, 1, &nobody), 0);
    const HeapUse heap{world};
    EXPECT_EQ(vyrCheckConstraints(&world, 1, crowds.data()), 0) << world.message();
    EXPECT_LT(heap.now(), 500'000);

    // The way to a violation leads through all of them.
    contents.back().back().pduNumber = 2;
    vyrSetInternalFlags(&world, VYR_API_CONSTRAINT_PATHS);
    EXPECT_EQ(vyrCheckConstraints(&world, 1, crowds.data()), VYR_RC_RELATION_CONSTRAINT);
    std::string way = "1";
    // At each of the first 49 levels the way goes through field 2, contents, and its element 1.
    // The last level adds element 900, whose PDU number has just been changed.
    for (std::size_t i = 1; i < levels; ++i) way += ".2.1";
    EXPECT_EQ(world.message(), way + ".2.900");
}

// The violation is found at the end of the message, and belongs to the component.
TEST_F(InformationObjects, AreNamedByTheComponentAtFault)
{
    World world(t, vyrLinkBer, vyrLinkConstraint);
    const std::uint16_t setFlags = 0;
    vyrInitObjectSetInfo(&world, &setFlags);
    // In the second message code 2 asks for level 20. The level comes before the code, so the
    // mismatch shows only once the code is known, and the error must still name the level.
    Message messages[] = {{holding(integerPdu, &integer_), 10, 1}, {holding(smallPdu, &good_), 10, 2}};
    world.encode(VYR_BER, Batch{{2, messages}});
    EXPECT_EQ(world.message(),
              "E0069S: Component relation constraint violated; check field 'level' (type: INTEGER) of element #2 (type: "
              "Message) of field 'messages' (type: SEQUENCE OF) of PDU #4 'Batch'.\n");
    vyrSetInternalFlags(&world, VYR_API_CONSTRAINT_PATHS);
    const Batch batch{{2, messages}};
    EXPECT_EQ(vyrCheckConstraints(&world, batchPdu, &batch), VYR_RC_RELATION_CONSTRAINT);
    // PDU 4, its field 1, element 2 and field 2, which is level: the same place that the text
    // above describes in words.
    EXPECT_EQ(world.message(), "4.1.2.2");
}

} // namespace
} // namespace vyr::test

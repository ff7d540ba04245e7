// Open types whose contents another component names, decoded along with the value.
#include <gmock/gmock.h>

#include "core/model/locked.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/small_coder.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

// An information object of the set that the tests search. code is the unique key, and type holds
// the PDU number of the type that belongs to it, so {1, integerPdu} makes code 1 select the
// INTEGER.
struct Entry
{
    std::int32_t code;
    std::uint16_t type;
};

// Message ::= SEQUENCE { code INTEGER DEFAULT 1, content [0] ENTRY.&Type ({Entries}{@code}), later INTEGER OPTIONAL }
struct Message
{
    // The fixture ties bit 0x80 to code, the component with a DEFAULT.
    std::uint8_t present;
    std::int32_t code;
    VyrOpenTypeValue content;
};

// The same with the code behind the content.
struct Letter
{
    std::uint8_t present;
    VyrOpenTypeValue content;
    std::int32_t code;
};

// A letter whose content may be a marked object.
struct Parcel
{
    VyrOpenTypeValue content;
    // Without a DEFAULT here, unlike in Letter, so the struct carries no present octet.
    std::int32_t code;
};

struct Bag
{
    Counted<Letter> letters;
};

struct Envelope
{
    // Encoded as an OCTET STRING whose contents are a Letter in turn. The tests reach that value
    // through letter.decoded.
    Contained<Letter> letter;
};

class Relations : public testing::Test
{
protected:
    // Builds one table for the whole fixture. The sequences that refer to their own code are
    // declared by name first and get their fields later, because the constraint on content needs
    // the type around it as its starting point.
    Relations()
    {
        types_.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags();
        const Type integer = types_.integer();
        const Type entries = types_.objectClass<Entry>("ENTRY").fields({
            types_.field("code", integer, &Entry::code).with(VYR_FIELD_UNIQUE),
            types_.field("Type", types_.typeField(), &Entry::type),
        });
        const ObjectSet all = types_.objectSet(entries, {&number_, &letter_, &message_});

        const Type message = types_.sequence<Message>("Message");
        const Type letter = types_.sequence<Letter>("Letter");
        // Makes the open type for content inside the given sequence. The object whose code equals
        // the component code of that sequence is looked up, and its Type field says what to
        // decode. The explicit tag 0 is the A0 in front of each content in the encodings below.
        const auto selected = [&](const Type& around) {
            return types_.openType().constrained(selectedBy(all, "Type", {{around, "code", "code"}})).explicitTag(0);
        };
        message.fields({
            types_.field("code", integer, &Message::code).defaultsTo(1).present(0x80),
            types_.field("content", selected(message), &Message::content),
        });
        letter.fields({
            types_.field("content", selected(letter), &Letter::content),
            types_.field("code", integer, &Letter::code).defaultsTo(1).present(0x80),
        });
        // PDU numbers follow the order of these calls: INTEGER 1, Letter 2, Message 3, then Bag 4,
        // Parcel 5 and Envelope 6. The enumeration below, the objects and the expected messages
        // count on it, so a new PDU belongs at the end.
        types_.pdu(integer.as<std::int32_t>()).pdu(letter).pdu(message);
        types_.pdu(types_.sequence<Bag>("Bag", {types_.field("letters", types_.sequenceOf(letter), &Bag::letters)}));
        const Type parcel = types_.sequence<Parcel>("Parcel");
        parcel.fields({
            types_.field("content", selected(parcel).with(VYR_TYPE_OBJECT_HANDLE), &Parcel::content),
            types_.field("code", integer, &Parcel::code),
        });
        types_.pdu(parcel);
        const Type contained = types_.containing(types_.octetString(), letter, VYR_DER);
        types_.pdu(types_.sequence<Envelope>("Envelope", {types_.field("letter", contained, &Envelope::letter)}));
    }

    // Must keep the order of the pdu calls in the constructor, starting from 1. Parcel and
    // Envelope are left out since no object or check needs their numbers by name.
    enum Pdu : std::uint16_t
    {
        integerPdu = 1,
        letterPdu,
        messagePdu,
        bagPdu
    };
    // The object set is built from the addresses of these members, so they stand before types_ and
    // are destroyed after it.
    Entry number_{1, integerPdu}, letter_{2, letterPdu}, message_{3, messagePdu};
    TableBuilder types_;
};

class RelatedWorld : public World
{
public:
    // Sets up a world for automatic decoding of open types. setFlags describes the one object set
    // of the table: 0 leaves it closed, VYR_SET_EXTENSIBLE lets a code pass that no object has.
    // The set is initialised in the body because setFlags_ gets its value after the base class is
    // constructed.
    explicit RelatedWorld(TableBuilder& types, std::uint32_t flags = AUTOMATIC_ENCDEC, std::uint16_t setFlags = 0)
        : World{types, vyrLinkBer, vyrLinkDer}, setFlags_{setFlags}
    {
        vyrSetDecodingFlags(this, flags);
        vyrInitObjectSetInfo(this, &setFlags_);
    }

private:
    std::uint16_t setFlags_;
};

// ... is 5 as an INTEGER, decoded in place of its encoding.
void expectFive(const VyrOpenTypeValue& content)
{
    // The number is that of the INTEGER in both this fixture's table and the one of
    // OutliveElementsWithin, which uses this check too. Length 0 and a null encoding show that the
    // encoded form was given up once the decoded value took its place.
    EXPECT_EQ(content.pduNumber, 1);
    EXPECT_EQ(content.length, 0u);
    EXPECT_EQ(content.encoding, nullptr);
    // Leaves this function before the null pointer would be read below. The calling test still
    // goes on, as a fatal assertion returns just from the function it stands in.
    ASSERT_TRUE(content.decoded);
    EXPECT_EQ(*static_cast<const std::int32_t*>(content.decoded), 5);
}

// The content was left as it came: PDU number 0 says that no type was settled, and the octets are
// those inside the explicit tag, without the A0 and its length.
void expectEncoded(const VyrOpenTypeValue& content, const Octets& encoding)
{
    EXPECT_EQ(content.pduNumber, 0);
    EXPECT_EQ(Octets(content.encoding, content.length), encoding);
    EXPECT_EQ(content.decoded, nullptr);
}

TEST_F(Relations, DecodeWhatTheComponentNamesWhereverItStands)
{
    inAnyMemory([&] {
        RelatedWorld world{types_};
        // Code 1 comes first (02 01 01), so the type is known when the content A0 03 02 01 05 is
        // met.
        const auto before = world.decode<Message>(VYR_BER, hex("30 08 02 01 01 A0 03 02 01 05"));
        ASSERT_TRUE(before) << world.message();
        expectFive(before->content);

        // Here the content arrives before its code. Its type can't be known until 02 01 01 has
        // been read, so the decoding has to be put off and caught up on afterwards.
        const auto behind = world.decode<Letter>(VYR_BER, hex("30 08 A0 03 02 01 05 02 01 01"));
        ASSERT_TRUE(behind) << world.message();
        expectFive(behind->content);
    });
}

// An absent component counts as its DEFAULT value. It is absent when the end of the value has come, and not before.
TEST_F(Relations, GoByDefaultValues)
{
    inAnyMemory([&] {
        RelatedWorld world{types_};
        // There is no code in these five octets, so its DEFAULT 1 selects the INTEGER.
        const auto message = world.decode<Message>(VYR_BER, hex("30 05 A0 03 02 01 05"));
        ASSERT_TRUE(message) << world.message();
        expectFive(message->content);

        // Two letters, one inside the other. The outer content must wait for code 2 at the very
        // end and not settle for the DEFAULT 1, which would take it for an INTEGER. The inner
        // letter, 30 05 A0 03 02 01 05, ends without a code, so there the DEFAULT does hold and
        // gives the 5.
        const auto letter = world.decode<Letter>(VYR_BER, hex("30 0C A0 07 30 05 A0 03 02 01 05 02 01 02"));
        ASSERT_TRUE(letter) << world.message();
        EXPECT_EQ(letter->content.pduNumber, letterPdu);
        expectFive(static_cast<const Letter*>(letter->content.decoded)->content);
    });
}

TEST_F(Relations, LeaveEncodedWhatNoObjectNames)
{
    inAnyMemory([&] {
        // Code 9 belongs to none of the three objects. Whether that is an error depends on the set
        // flags: the extensible set keeps the octets, the closed one fails the call.
        const Octets encoding = hex("30 08 02 01 09 A0 03 02 01 05");
        RelatedWorld open{types_, AUTOMATIC_ENCDEC, VYR_SET_EXTENSIBLE};
        const auto unknown = open.decode<Message>(VYR_BER, encoding);
        ASSERT_TRUE(unknown) << open.message();
        expectEncoded(unknown->content, hex("02 01 05"));

        RelatedWorld closed{types_};
        EXPECT_FALSE(closed.decode<Message>(VYR_BER, encoding));
        EXPECT_EQ(closed.code(), VYR_RC_OPEN_TYPE_AUTO);
        EXPECT_THAT(closed.message(), HasSubstr("PDU number not in range for an open type: 0"));

        // With no decoding flags the content stays encoded even though code 1 names an object, and
        // the closed set raises no error.
        RelatedWorld notAsked{types_, 0};
        const auto plain = notAsked.decode<Message>(VYR_BER, hex("30 08 02 01 01 A0 03 02 01 05"));
        ASSERT_TRUE(plain) << notAsked.message();
        expectEncoded(plain->content, hex("02 01 05"));
    });
}

TEST_F(Relations, KeepTheEncodingOnRequest)
{
    inAnyMemory([&] {
        // With DONT_FREE_ENCODED both forms are there at the same time, so expectFive, which wants
        // a null encoding, doesn't fit here.
        RelatedWorld world{types_, AUTOMATIC_ENCDEC | DONT_FREE_ENCODED};
        const auto message = world.decode<Message>(VYR_BER, hex("30 08 02 01 01 A0 03 02 01 05"));
        ASSERT_TRUE(message) << world.message();
        EXPECT_EQ(Octets(message->content.encoding, message->content.length), hex("02 01 05"));
        EXPECT_EQ(*static_cast<const std::int32_t*>(message->content.decoded), 5);
    });
}

TEST_F(Relations, MessagesNameTheWayToWhatIsDecodedLater)
{
    inAnyMemory([&] {
        RelatedWorld world{types_};
        // The content has the tag 04 of an OCTET STRING where code 1 calls for an INTEGER. The
        // mismatch shows up when the waiting content is decoded, after the code behind it, and the
        // message must still lead back through content to Letter.
        EXPECT_FALSE(world.decode<Letter>(VYR_BER, hex("30 08 A0 03 04 01 05 02 01 01"))); // no INTEGER
        EXPECT_THAT(world.message(),
                    EndsWith("PDU #1 (type: INTEGER) of field 'content' (type: OpenType) of PDU #2 'Letter'.\n"));
    });
}

// What waits in a contained value is decoded at the end of the outermost call, by the rules that hold there. Messages name the
// way from the outermost value on.
TEST_F(Relations, HoldInContainedValues)
{
    inAnyMemory([&] {
        RelatedWorld world{types_};
        // 04 0A wraps the ten octets of a Letter whose code again follows its content, so the
        // inner content is still waiting when the contained value has been read.
        const auto envelope = world.decode<Envelope>(VYR_BER, hex("30 0C 04 0A 30 08 A0 03 02 01 05 02 01 01"));
        ASSERT_TRUE(envelope) << world.message();
        ASSERT_TRUE(envelope->letter.decoded);
        expectFive(envelope->letter.decoded->content);

        // The same with tag 04 in place of the INTEGER's 02. The message passes through Letter as
        // well as the OCTET STRING field around it, up to PDU 6.
        EXPECT_FALSE(world.decode<Envelope>(VYR_BER, hex("30 0C 04 0A 30 08 A0 03 04 01 05 02 01 01")));
        EXPECT_THAT(world.message(),
                    EndsWith("PDU #1 (type: INTEGER) of field 'content' (type: OpenType) of PDU #2 (type: Letter) "
                             "of field 'letter' (type: Contents Constraint) of PDU #6 'Envelope'.\n"));
    });
}

// The memory manager makes an object of the encoding that is kept until then.
TEST_F(Relations, FreeWhatTheMemoryManagerHasKept)
{
    inAnyMemory([&] {
        RelatedWorld world{types_};
        const auto parcel = world.decode<Parcel>(VYR_BER, hex("30 08 A0 03 02 01 05 02 01 01"));
        ASSERT_TRUE(parcel) << world.message();
        expectFive(parcel->content);
    });
}

// A decoder that prints its messages goes on after lesser errors. The call fails all the same, and keeps its message.
TEST_F(Relations, FailInTheEndWhereTheDecoderGoesOn)
{
    inAnyMemory([&] {
        RelatedWorld world{types_, AUTOMATIC_ENCDEC | VYR_PRINT_MESSAGES};
        world.printStream = nullptr;
        // The INTEGER 5 takes two octets, 00 05, where one would do. BER forbids such a form, yet
        // the value can still be read, which makes it an error that the decoder may go on after.
        const Octets needlesslyLong = hex("30 09 A0 04 02 02 00 05 02 01 01");
        // Checks the state of the world right after a call, so it has to run before the next
        // decode. That the message still names content shows that the first error is not lost by
        // going on.
        const auto expectFailure = [&](bool succeeded) {
            EXPECT_FALSE(succeeded);
            EXPECT_EQ(world.code(), VYR_RC_INVALID_ENCODING);
            EXPECT_THAT(world.message(), HasSubstr("field 'content'"));
        };
        expectFailure(bool{world.decode<Letter>(VYR_BER, needlesslyLong)});
        // The letter has 11 octets, 0B, and with the tag and length of the OCTET STRING the
        // sequence has 13, 0D.
        expectFailure(bool{world.decode<Envelope>(VYR_BER, hex("30 0D 04 0B") + needlesslyLong)});
    });
}

// A memory fault leaves every scope open. The next call begins with none.
TEST_F(Relations, BeginAnewAfterAFault)
{
    // The set must be extensible here since the test adds an object to it at run time. The trap
    // turns the fault into a return code instead of ending the process.
    RelatedWorld world{types_, AUTOMATIC_ENCDEC | VYR_TRAP_ACCESS_VIOLATIONS, VYR_SET_EXTENSIBLE};
    Entry entry{9, integerPdu};
    ASSERT_EQ(vyrAddInfoObject(&world, 1, &entry), 0);
    void*& object = vyrGetInfoObjectSet(&world, 1)->object;
    // Address 16 is not a readable object, so looking up code 9 faults in the middle of decoding.
    // object is a reference into the set of this world, which is how the right pointer can be put
    // back later.
    void* const good = std::exchange(object, reinterpret_cast<void*>(16));
    const Octets message = hex("30 08 02 01 09 A0 03 02 01 05");
    EXPECT_FALSE(world.decode<Message>(VYR_BER, message));
    EXPECT_EQ(world.code(), VYR_RC_ACCESS_VIOLATION);
    // The fault now strikes within a contained value, with more scopes open than in the call
    // before.
    EXPECT_FALSE(world.decode<Envelope>(VYR_BER, hex("30 0C 04 0A 30 08 A0 03 02 01 05 02 01 09")));
    EXPECT_EQ(world.code(), VYR_RC_ACCESS_VIOLATION);

    object = good;
    // The same world and the same octets as in the first failing call. Success here shows that
    // nothing left over from the two faults is taken for a scope of this message.
    const auto decoded = world.decode<Message>(VYR_BER, message);
    ASSERT_TRUE(decoded) << world.message();
    expectFive(decoded->content);
}

TEST_F(Relations, LeaveNothingBehindWhenMemoryIsShort)
{
    const BlockManager::InUse manager;
    RelatedWorld world{types_};
    // A letter with code 2 holds another letter without a code, whose DEFAULT selects the INTEGER
    // 1000 (03 E8). Decoding it thus goes through waiting contents on two levels, and a failure
    // can strike in either.
    const Octets encoding = hex("30 0D A0 08 30 06 A0 04 02 02 03 E8 02 01 02");
    bool wasReached = true;
    // Lets the first allocation fail, then the second, and so on, until a run gets through without
    // reaching the failing one. That last run must succeed with code 0, and the earlier ones must
    // report that memory ran out.
    for (long n = 1; wasReached; ++n) {
        BlockManager::failAt = n;
        const auto letter = world.decode<Letter>(VYR_BER, encoding);
        // A failAt of 0 means that the failure took place. It has to be read before the reset
        // below, which keeps a failure not yet used from striking outside of the decode call.
        wasReached = BlockManager::failAt == 0;
        BlockManager::failAt = 0;
        ASSERT_EQ(world.code(), wasReached ? VYR_RC_OUT_OF_MEMORY : 0) << n << ": " << world.message();
    }
}

// Every element waits for its own code.
TEST_F(Relations, TellElementsOfListsApart)
{
    inAnyMemory([&] {
        RelatedWorld world{types_};
        // Of indefinite length: the list moves as it grows.
        Octets list = hex("30 80 30 80");
        // Odd elements hold the INTEGER 5 under code 1, even ones a letter under code 2 with the
        // INTEGER 1000 inside. Neighbours differ, so a content matched with the code of another
        // element would show.
        constexpr int count = 100;
        for (int i = 0; i < count; ++i) {
            list = list + (i % 2 ? hex("30 08 A0 03 02 01 05 02 01 01") : hex("30 0D A0 08 30 06 A0 04 02 02 03 E8 02 01 02"));
        }
        // Two pairs of zero octets end the list and then the Bag, both opened with length 80.
        const auto bag = world.decode<Bag>(VYR_BER, list + hex("00 00 00 00"));
        ASSERT_TRUE(bag) << world.message();
        ASSERT_EQ(bag->letters.count, static_cast<std::uint32_t>(count));
        for (int i = 0; i < count; ++i) {
            const VyrOpenTypeValue& content = bag->letters.elements[i].content;
            if (i % 2) {
                expectFive(content);
                continue;
            }
            // Must hold before the cast below, which takes the decoded value for a Letter.
            ASSERT_EQ(content.pduNumber, letterPdu);
            const VyrOpenTypeValue& inner = static_cast<const Letter*>(content.decoded)->content;
            ASSERT_EQ(inner.pduNumber, integerPdu);
            EXPECT_EQ(*static_cast<const std::int32_t*>(inner.decoded), 1000);
        }
    });
}

// The functions of open_types.h, called as its comments say.
TEST_F(Relations, ServeCodersOutsideOfTheLibrary)
{
    const VyrControlTable& table = types_.table();
    // PDU numbers start at 1 and pduMap at 0, hence the subtraction. type.index is the first field
    // of Letter, content, and code is the field right behind it.
    const VyrTypeEntry& type = table.types[table.pduMap[letterPdu - 1]];
    const VyrFieldEntry& content = table.fields[type.index];
    const VyrFieldEntry& code = (&content)[1];
    const SmallCoder::Hooks hooks;
    inAnyMemory([&] {
        World world{types_, SmallCoder::link};
        static constexpr std::uint16_t closed[] = {0};
        vyrInitObjectSetInfo(&world, closed);
        std::vector<int> found;
        SmallCoder::atValue = [&](VyrGlobal& decoding) {
            void* const letter = memory::allocHandle(decoding, sizeof(Letter));
            // Puts code 2 straight into the letter's memory. The functions under test are given
            // the handle and an offset, and read the value from there.
            store<std::int32_t>(Locked{decoding, letter}.at() + code.offset, 2);
            // Makes a reference from content, asks for the PDU number and releases the reference
            // again. It runs twice on the same letter, so a different answer can come just from
            // the scope set up in between.
            const auto find = [&] {
                void* const reference = vyrNewReferencing(&decoding, &table.types[content.type], letter, content.offset);
                found.push_back(vyrFindPduNumberOfOpenType(&decoding, reference));
                vyrFreeReferencing(&decoding, reference);
            };
            // No scope is open yet, so the answer is 0.
            find();
            vyrNewScopeInfo(&decoding, &type);
            // type.index + 1 is the field index of code in the table. Once it is registered in the
            // open scope, the search reads code 2 and finds letterPdu.
            vyrNewReferenced(&decoding, type.index + 1, &table.types[code.type], letter, code.offset);
            find();
            vyrEndScopeInfo(&decoding, &type);
            vyrFreeScopeStack(&decoding);
        };
        EXPECT_TRUE(world.decode<std::int32_t>(VYR_BER, hex("00 00 00 00 00 00 00 01"))) << world.message();
        EXPECT_EQ(found, (std::vector<int>{0, letterPdu})) << "without a scope there is nothing to refer to";
    });
}

// ---- References inside lists ----

// Part ::= SEQUENCE { content [0] ENTRY.&Type ({Entries}{@..code}) }
// Item ::= SEQUENCE { code INTEGER, parts SEQUENCE OF Part, content [0] ENTRY.&Type ({Entries}{@.code}) }
struct Part
{
    VyrOpenTypeValue content;
};
struct Item
{
    std::int32_t code;
    Counted<Part> parts;
    VyrOpenTypeValue content;
};
struct Order
{
    Counted<Item> items;
};

// Writes the length as a single octet, which is right for contents of up to 127 octets. The
// largest value built here has 54, so longer test data would need the long form.
Octets tlv(std::uint8_t tag, const Octets& contents)
{
    return Octets{tag, static_cast<std::uint8_t>(contents.size())} + contents;
}

TEST(ElementRelations, FindTheComponentOfTheirOwnElement)
{
    TableBuilder types;
    types.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags();
    // Each code equals its PDU number, so the tests can compare the number found with the code of
    // the item.
    Entry number{1, 1}, truth{2, 2};
    const Type entries = types.objectClass<Entry>("ENTRY").fields({
        types.field("code", types.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
        types.field("Type", types.typeField(), &Entry::type),
    });
    const ObjectSet all = types.objectSet(entries, {&number, &truth});
    const Type item = types.sequence<Item>("Item");
    // levels says how far out the code lies: 1 leads from a Part to the Item that holds it, 0
    // stays in the Item itself.
    const auto selected = [&](int levels) {
        const Reference code{item, "code", "code", ConstraintKind::outerReference, levels};
        return types.openType().constrained(selectedBy(all, "Type", {code})).explicitTag(0);
    };
    const Type part = types.sequence<Part>("Part", {types.field("content", selected(1), &Part::content)});
    item.fields({
        types.field("code", types.integer(), &Item::code),
        types.field("parts", types.sequenceOf(part.with(VYR_TYPE_SCOPE | VYR_TYPE_ELEMENT_SCOPE)), &Item::parts),
        types.field("content", selected(0), &Item::content),
    });
    const Type order = types.sequence<Order>("Order", {types.field("items", types.sequenceOf(item), &Order::items)});
    // PDU 1 and PDU 2 are both INTEGERs of different size. The content 02 01 05 suits either, so a
    // code taken from the wrong item doesn't fail the decoding but gives the wrong number.
    types.pdu(types.integer().as<std::int32_t>()).pdu(types.integer().as<std::int8_t>()).pdu(order.with(VYR_TYPE_SCOPE));

    const Octets content = tlv(0xA0, hex("02 01 05"));
    // Builds an item with its code, two parts and a content of its own, three open types that must
    // go by the same code.
    const auto itemOf = [&](std::uint8_t code) {
        const Octets parts = tlv(0x30, tlv(0x30, content) + tlv(0x30, content));
        return tlv(0x30, hex("02 01") + Octets{code} + parts + content);
    };
    const Octets encoding = tlv(0x30, tlv(0x30, itemOf(1) + itemOf(2)));
    inAnyMemory([&] {
        RelatedWorld world{types};
        const auto value = world.decode<Order>(VYR_BER, encoding);
        ASSERT_TRUE(value) << world.message();
        for (const Item& decoded : elementsOf(value->items)) {
            EXPECT_EQ(decoded.content.pduNumber, decoded.code);
            for (const Part& inner : elementsOf(decoded.parts)) EXPECT_EQ(inner.content.pduNumber, decoded.code);
        }
    });
}

struct Detail
{
    std::int32_t number;
};
struct DetailedItem
{
    std::int32_t code;
    Counted<Detail> details;
    VyrOpenTypeValue content;
};
struct DetailedOrder
{
    Counted<DetailedItem> items;
};

// Elements that ended in between don't part a component from its own element.
TEST(ElementRelations, OutliveElementsWithin)
{
    TableBuilder types;
    types.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags();
    Entry number{1, 1};
    const Type entries = types.objectClass<Entry>("ENTRY").fields({
        types.field("code", types.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
        types.field("Type", types.typeField(), &Entry::type),
    });
    const Type item = types.sequence<DetailedItem>("Item");
    // Refers to the code of the element itself, without levels to climb.
    const Reference code{item, "code", "code", ConstraintKind::elementReference};
    const Type detail = types.sequence<Detail>("Detail", {types.field("number", types.integer(), &Detail::number)});
    item.fields({
        types.field("code", types.integer(), &DetailedItem::code),
        types.field("details", types.sequenceOf(detail.with(VYR_TYPE_ELEMENT_SCOPE)), &DetailedItem::details),
        types.field("content", types.openType().constrained(selectedBy(types.objectSet(entries, {&number}), "Type", {code})),
                    &DetailedItem::content),
    });
    const Type order =
        types.sequence<DetailedOrder>("Order", {types.field("items", types.sequenceOf(item), &DetailedOrder::items)});
    types.pdu(types.integer().as<std::int32_t>()).pdu(order.with(VYR_TYPE_SCOPE));

    RelatedWorld world{types};
    // A single item: code 1, one detail with number 7, then the content, which has no tag of its
    // own here. The scope of the detail opens and ends between code and content, and no object has
    // the code 7.
    const Octets items = tlv(0x30, hex("02 01 01") + tlv(0x30, tlv(0x30, hex("02 01 07"))) + hex("02 01 05"));
    const auto whole = world.decode<DetailedOrder>(VYR_BER, tlv(0x30, tlv(0x30, items)));
    ASSERT_TRUE(whole) << world.message();
    expectFive(elementsOf(whole->items)[0].content);
}

} // namespace
} // namespace vyr::test

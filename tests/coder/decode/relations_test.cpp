// Open types whose contents another component names, decoded along with the value.
#include "coder/decode/relations.hpp"

#include <gmock/gmock.h>

#include <fstream>

#include "core/base/errors.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/locked.hpp"
#include "tests/ber/decoding_cases.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/heap_use.hpp"
#include "tests/support/small_coder.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

// A row of the object set: code is the unique key that the open types are selected by, and type is
// the PDU number of what such an open type holds.
struct Entry
{
    std::int32_t code;
    std::uint16_t type;
};

// Message ::= SEQUENCE { code INTEGER DEFAULT 1, content [0] ENTRY.&Type ({Entries}{@code}), later INTEGER OPTIONAL }
struct Message
{
    // Bit 0x80 tells whether code was in the encoding. Without it the DEFAULT value 1 decides what
    // the content is.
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
    std::int32_t code;
};

// A list of letters, so that several contents wait at the same time, each for the code of its own
// element.
struct Bag
{
    Counted<Letter> letters;
};

// The letter stands encoded inside an OCTET STRING. It is thus decoded by a call within the call
// for the envelope.
struct Envelope
{
    Contained<Letter> letter;
};

// Builds one table in which a code selects the type of an open type: 1 an INTEGER, 2 a Letter and
// 3 a Message. As letters and messages can be selected too, contents can nest to whatever depth a
// test wants.
class Relations : public testing::Test
{
protected:
    Relations()
    {
        types_.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags();
        const Type integer = types_.integer();
        const Type entries = types_.objectClass<Entry>("ENTRY").fields({
            types_.field("code", integer, &Entry::code).with(VYR_FIELD_UNIQUE),
            types_.field("Type", types_.typeField(), &Entry::type),
        });
        const ObjectSet all = types_.objectSet(entries, {&number_, &letter_, &message_});

        // Both sequences are made before their fields, because the constraint on content refers
        // back to the sequence around it.
        const Type message = types_.sequence<Message>("Message");
        const Type letter = types_.sequence<Letter>("Letter");
        // Gives an open type with tag [0] whose type is looked up in the object set by the
        // component code of the given sequence. Each sequence needs its own, since the constraint
        // names the sequence that code belongs to.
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
        // The order of the pdu() calls gives the PDU numbers from 1 on. The enumeration below and
        // the rows of the object set rely on it, so a new PDU belongs at the end.
        types_.pdu(integer.as<std::int32_t>()).pdu(letter).pdu(message);
        const Type bag = types_.sequence<Bag>("Bag", {types_.field("letters", types_.sequenceOf(letter), &Bag::letters)});
        types_.pdu(bag);
        const Type parcel = types_.sequence<Parcel>("Parcel");
        parcel.fields({
            types_.field("content", selected(parcel).with(VYR_TYPE_OBJECT_HANDLE), &Parcel::content),
            types_.field("code", integer, &Parcel::code),
        });
        types_.pdu(parcel);
        const Type contained = types_.containing(types_.octetString(), letter, VYR_DER);
        types_.pdu(types_.sequence<Envelope>("Envelope", {types_.field("letter", contained, &Envelope::letter)}));
        types_.pdu(types_.sequenceOf(contained).as<Counted<Contained<Letter>>>());
        types_.pdu(types_.containing(types_.octetString(), bag).as<Contained<Bag>>());
    }

    // Numbers as the constructor hands them out. They also occur literally in expected messages,
    // as in PDU #4 'Bag' and PDU #6 'Envelope'.
    enum Pdu : std::uint16_t
    {
        integerPdu = 1,
        letterPdu,
        messagePdu,
        bagPdu,
        parcelPdu,
        envelopePdu,
        envelopesPdu,
        wrappedBagPdu
    };
    // The object set is built from the addresses of these rows. Their initializers run before the
    // constructor's body, so the rows are filled in when it takes the addresses.
    Entry number_{1, integerPdu}, letter_{2, letterPdu}, message_{3, messagePdu};
    DecodingCases cases_;
    // Refers into cases_ and must therefore be declared after it. Tests that use cases_ and tests
    // that make their own world work on the same table.
    TableBuilder& types_ = cases_.types;
};

// A world with the BER and DER coders that decodes open types automatically unless told otherwise.
// The set flags decide what happens to a code that no object has: with 0 the call fails, with
// VYR_SET_EXTENSIBLE the content stays encoded.
class RelatedWorld : public World
{
public:
    explicit RelatedWorld(TableBuilder& types, std::uint32_t flags = AUTOMATIC_ENCDEC, std::uint16_t setFlags = 0)
        : World{types, vyrLinkBer, vyrLinkDer}, setFlags_{setFlags}
    {
        vyrSetDecodingFlags(this, flags);
        vyrInitObjectSetInfo(this, &setFlags_);
    }

private:
    // One entry is enough, as the tables used with this class have a single object set. It is a
    // member because its address is given to the world.
    std::uint16_t setFlags_;
};

// ... is 5 as an INTEGER, decoded in place of its encoding.
void expectFive(const VyrOpenTypeValue& content)
{
    // PDU number 1 is the INTEGER in the tables of these tests. Length and encoding must be empty,
    // because the decoded value takes the place of the encoding.
    EXPECT_EQ(content.pduNumber, 1);
    EXPECT_EQ(content.length, 0u);
    EXPECT_EQ(content.encoding, nullptr);
    // Ends this function before the pointer is read. The calling test goes on after it.
    ASSERT_TRUE(content.decoded);
    EXPECT_EQ(*static_cast<const std::int32_t*>(content.decoded), 5);
}

// The opposite state of an open type: no PDU number and no decoded value, just the octets of the
// content without the tag [0] around them.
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
        // The code 1 comes first, so the type is known when the content A0 03 02 01 05 is reached
        // and it can be decoded at once.
        const auto before = world.decode<Message>(VYR_BER, hex("30 08 02 01 01 A0 03 02 01 05"));
        ASSERT_TRUE(before) << world.message();
        expectFive(before->content);

        // Here the content is met before its code. It has to be kept until the letter ends, and is
        // then decoded as if the code had come first.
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
        const auto message = world.decode<Message>(VYR_BER, hex("30 05 A0 03 02 01 05"));
        ASSERT_TRUE(message) << world.message();
        expectFive(message->content);

        // The outer code is 2 and comes last. Were the default 1 assumed as soon as the content is
        // met, the inner letter would be taken for an INTEGER. The inner letter has no code at
        // all, so its own content does go by the default and is the INTEGER 5.
        const auto letter = world.decode<Letter>(VYR_BER, hex("30 0C A0 07 30 05 A0 03 02 01 05 02 01 02"));
        ASSERT_TRUE(letter) << world.message();
        EXPECT_EQ(letter->content.pduNumber, letterPdu);
        expectFive(static_cast<const Letter*>(letter->content.decoded)->content);
    });
}

TEST_F(Relations, LeaveEncodedWhatNoObjectNames)
{
    inAnyMemory([&] {
        // Code 9 is in none of the three objects.
        const Octets encoding = hex("30 08 02 01 09 A0 03 02 01 05");
        RelatedWorld open{types_, AUTOMATIC_ENCDEC, VYR_SET_EXTENSIBLE};
        const auto unknown = open.decode<Message>(VYR_BER, encoding);
        ASSERT_TRUE(unknown) << open.message();
        expectEncoded(unknown->content, hex("02 01 05"));

        // The same octets fail when the set is not extensible, because no PDU number is found and
        // 0 is out of range.
        RelatedWorld closed{types_};
        EXPECT_FALSE(closed.decode<Message>(VYR_BER, encoding));
        EXPECT_EQ(closed.code(), VYR_RC_OPEN_TYPE_AUTO);
        EXPECT_THAT(closed.message(), HasSubstr("PDU number not in range for an open type: 0"));

        // Without AUTOMATIC_ENCDEC even code 1, which does name an object, leaves the content
        // encoded.
        RelatedWorld notAsked{types_, 0};
        const auto plain = notAsked.decode<Message>(VYR_BER, hex("30 08 02 01 01 A0 03 02 01 05"));
        ASSERT_TRUE(plain) << notAsked.message();
        expectEncoded(plain->content, hex("02 01 05"));
    });
}

// The contents are decoded when the message has been read, and the allocator for them decodes others.
TEST_F(Relations, LeaveTheNumberOfOctetsRead)
{
    RelatedWorld world{types_};
    // Calls the decoder from within an allocation, which happens in the middle of the outer call.
    // The static flag stops the recursion: allocations made by the inner call find it set and go
    // straight to malloc. It is cleared again afterwards, so later allocations of the outer call
    // do the same.
    const auto allocate = [](VyrGlobal* own, std::size_t size) {
        static bool isInside = false;
        if (!std::exchange(isInside, true)) {
            unsigned char five[] = {2, 1, 5};
            VyrBuf input{sizeof five, five};
            int pdu = integerPdu;
            void* value = nullptr;
            EXPECT_EQ(vyrDecode(own, &pdu, &input, &value), 0);
            vyrFreePDU(own, pdu, value);
            isInside = false;
        }
        return std::malloc(size);
    };
    vyrSetUserMallocFreeRealloc(
        &world, allocate, [](VyrGlobal*, void* block) { std::free(block); }, nullptr);
    EXPECT_TRUE(world.decode<Letter>(VYR_BER, hex("30 08 A0 03 02 01 05 02 01 01"))) << world.message();
    // The letter has 2 octets of header and 8 of contents. Neither the 3 octets read by the inner
    // calls nor the second reading of the content may change that count.
    EXPECT_EQ(vyrGetBytesReadByDecoder(&world), 10u);
}

TEST_F(Relations, KeepTheEncodingOnRequest)
{
    inAnyMemory([&] {
        // With DONT_FREE_ENCODED the open type holds both forms, so expectFive, which wants the
        // encoding gone, can't be used here.
        RelatedWorld world{types_, AUTOMATIC_ENCDEC | DONT_FREE_ENCODED};
        const auto message = world.decode<Message>(VYR_BER, hex("30 08 02 01 01 A0 03 02 01 05"));
        ASSERT_TRUE(message) << world.message();
        EXPECT_EQ(Octets(message->content.encoding, message->content.length), hex("02 01 05"));
        EXPECT_EQ(*static_cast<const std::int32_t*>(message->content.decoded), 5);
    });
}

TEST_F(Relations, MessagesNameTheWayToWhatIsDecodedLater)
{
    {
        // Two letters, each in two others; the second one is damaged.
        const auto wrapped = [](const char* innermost) {
            // Puts octets into a letter of indefinite length: the first 00 00 ends the content, 02
            // 01 02 is code 2, which names a Letter, and the last 00 00 ends the letter around it.
            const auto inLetter = [](const Octets& what) { return hex("30 80 A0 80") + what + hex("00 00 02 01 02 00 00"); };
            return inLetter(inLetter(hex(innermost)));
        };
        // The innermost content of the second chain has tag 04 where an INTEGER needs 02. The
        // message goes outwards from there: the INTEGER, the innermost letter, the one around it,
        // then element 2 of the bag. The outermost letter is the element itself, so PDU #2 comes
        // up twice and not three times.
        RelatedWorld world{types_};
        world.decode<Bag>(VYR_BER, hex("30 80 30 80") + wrapped("30 05 A0 03 02 01 05") + wrapped("30 05 A0 03 04 01 05") +
                                       hex("00 00 00 00"));
        EXPECT_THAT(world.message(), testing::ContainsRegex("PDU #1 .*PDU #2 .*PDU #2 .* of element #2 .*PDU #4 'Bag'"));
    }
    inAnyMemory([&] {
        RelatedWorld world{types_};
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
        const auto envelope = world.decode<Envelope>(VYR_BER, hex("30 0C 04 0A 30 08 A0 03 02 01 05 02 01 01"));
        ASSERT_TRUE(envelope) << world.message();
        // The letter was decoded inside the OCTET STRING, and its content after that. Both have to
        // have reached the value that the outer call returns.
        ASSERT_TRUE(envelope->letter.decoded);
        expectFive(envelope->letter.decoded->content);

        // The same envelope with tag 04 in place of the INTEGER's 02. The error shows up after the
        // contained letter has been left, and the message must still name that letter and the
        // field it is in.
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

// What was kept is read where it lies, not from what follows in the file.
TEST_F(Relations, HoldInInputFromAFile)
{
    const std::string file = testing::TempDir() + "/two_parcels";
    // After the parcel of 10 octets comes the INTEGER 7. If the kept content were read from the
    // current position in the file, the result would be 7 and not 5.
    Octets parcels = hex("30 08 A0 03 02 01 05 02 01 01  02 01 07");
    // The stream is a temporary, so the file is written out and closed by the end of this
    // statement, before the decoder opens it.
    std::ofstream{file}.write(reinterpret_cast<const char*>(parcels.data()), static_cast<std::streamsize>(parcels.size()));
    RelatedWorld world{types_};
    ASSERT_EQ(vyrOpenDecoderInputFile(&world, file.c_str()), 0);
    // The name isn't needed once the file is open. Removing it here cleans up even if a later
    // assertion ends the test.
    std::remove(file.c_str());
    // The octet 00 would not do as a parcel. The decoder reads the open file and not this
    // argument.
    const auto parcel = world.decode<Parcel>(VYR_BER, hex("00"));
    ASSERT_TRUE(parcel) << world.message();
    expectFive(parcel->content);
    EXPECT_EQ(vyrCloseDecoderInputFile(&world), 0);
}

// Lists of indefinite length lie in working memory at first, which is gone when they fail.
TEST_F(Relations, EndCleanlyWhenDamaged)
{
    // DER leaves out a component that equals its default. Code 1 therefore goes, and the 8 octets
    // of contents in the letter become 5.
    const Octets letter = hex("30 08 A0 03 02 01 05 02 01 01"), letterInDer = hex("30 05 A0 03 02 01 05");
    const Octets bag = hex("30 80 30 80") + letter + letter + hex("00 00 00 00");
    // Two letters of 7 octets make 14, or 0E, for the list, and its header makes that 16, or 10,
    // for the bag. DER wants these definite lengths where the input has indefinite ones.
    const Octets bagInDer = hex("30 10 30 0E") + letterInDer + letterInDer;
    const Octets envelope = hex("04 0A") + letter, envelopeInDer = hex("04 07") + letterInDer;
    cases_.add("at once", messagePdu, hex("30 80 02 01 01 A0 80 02 01 05 00 00 00 00"), letterInDer);
    // A letter inside a message, both with contents that are decoded automatically. Code 2 is not
    // the default and stays, so input and DER are the same.
    const Octets both = hex("30 0C 02 01 02 A0 07") + letterInDer;
    cases_.add("one in the other", messagePdu, both, both);
    cases_.add("kept in an object", parcelPdu, letter, letter);
    cases_.add("in a list", bagPdu, bag, bagInDer);
    cases_.add("contained, in a list", envelopesPdu, hex("30 80") + envelope + envelope + hex("00 00"),
               hex("30 12") + envelopeInDer + envelopeInDer);
    // The bag of indefinite length has 28 octets, or 1C, and its DER form 18, or 12.
    cases_.add("in a list, contained", wrappedBagPdu, hex("04 1C") + bag, hex("04 12") + bagInDer);

    // Prepares each world of the cases with a closed object set and the constraint checker. There
    // is no print stream, so the run with VYR_PRINT_MESSAGES has nowhere to write.
    const auto setUp = [](World& world) {
        // Static, so that the address given to the world stays valid after this function has
        // returned.
        static constexpr std::uint16_t closed[] = {0};
        vyrInitObjectSetInfo(&world, closed);
        vyrLinkConstraint(&world);
        world.printStream = nullptr;
    };
    types_.flags(VYR_TABLE_CONSTRAINTS);
    // Goes through the cases with constraints checked, with them left out, and with the decoder
    // printing messages, which lets it go on after lesser errors.
    for (const std::uint32_t flags : {0, NOCONSTRAIN, VYR_PRINT_MESSAGES}) cases_.run(AUTOMATIC_ENCDEC | flags, setUp);
}

// By then the encoding has been taken out of the value.
TEST_F(Relations, LeaveNothingBehindWhenAConstraintIsViolated)
{
    types_.flags(VYR_TABLE_CONSTRAINTS);
    // Puts a checker that always fails into the table of function pointers, which is shared by the
    // whole program. Restore puts the former one back when the test ends, or later tests would
    // fail too. The function needs no return statement, since raise leaves it by the error.
    const Restore checker{pointerTbl.constrain, [](VyrGlobal* world, int, const void*, const VyrControlTable*) -> int {
                              raise(*world, Row::sizeOfString, 1);
                          }};
    inAnyMemory([&] {
        RelatedWorld world{types_};
        EXPECT_FALSE(world.decode<Letter>(VYR_BER, hex("30 08 A0 03 02 01 05 02 01 01")));
        EXPECT_EQ(world.code(), VYR_RC_CONSTRAINT_VIOLATED);
    });
}

// Each letter is decoded after the one around it has ended.
TEST_F(Relations, NestNoDeeperThanTheLimit)
{
    // Gives as many letters inside each other as levels says. The innermost, without a code, is
    // the first, and the loop adds the others: for 64 levels it runs 63 times. The INTEGER in the
    // innermost letter is not counted.
    const auto letters = [](int levels) {
        Octets octets = hex("30 05 A0 03 02 01 05");
        while (--levels > 0) octets = hex("30 80 A0 80") + octets + hex("00 00 02 01 02 00 00");
        return octets;
    };
    inAnyMemory([&] {
        RelatedWorld world{types_};
        // 64 letters are the most that are accepted, and one more gives the error. As the contents
        // wait for their codes, the depth must be carried along with what waits and can't be taken
        // from the calls in progress.
        EXPECT_TRUE(world.decode<Letter>(VYR_BER, letters(64))) << world.message();
        EXPECT_FALSE(world.decode<Letter>(VYR_BER, letters(65)));
        EXPECT_EQ(world.code(), 109) << world.message();
    });
}

TEST_F(Relations, TakeMemoryInProportionToWhatWaits)
{
    Octets chain = hex("30 05 A0 03 02 01 05");
    // Adds 11 octets for each of 59 letters to the innermost 7, so a chain has 656 octets and 60
    // letters. A hundred chains and the 8 octets around them make 65,608.
    for (int level = 1; level < 60; ++level) chain = hex("30 80 A0 80") + chain + hex("00 00 02 01 02 00 00");
    Octets bag = hex("30 80 30 80");
    for (int count = 0; count < 100; ++count) bag = bag + chain;
    bag = bag + hex("00 00 00 00");
    RelatedWorld world{types_};
    const HeapUse heap{world};
    EXPECT_TRUE(world.decode<Bag>(VYR_BER, bag)) << world.message();
    // The limit is about 3.3 million octets. It is given as a multiple of the input, so it follows
    // when the number or length of the chains is changed.
    EXPECT_LT(heap.most(), 50 * bag.size());
}

// Contained letters, whose content waits for its code: the decoder and the checker take notes of both.
TEST_F(Relations, HoldNoMemoryOfALargeMessageForGood)
{
    types_.flags(VYR_TABLE_CONSTRAINTS);
    RelatedWorld world{types_};
    vyrLinkConstraint(&world);
    // Repeats the letters by doubling: 15 doublings make 32,768 letters of 12 octets each. Only
    // success is passed on. The decoded value is a temporary, so it is gone before the heap is
    // measured.
    const auto decode = [&](Octets letters, int doublings) {
        while (doublings-- > 0) letters = letters + letters;
        return static_cast<bool>(world.decode<char>(VYR_BER, hex("30 80") + letters + hex("00 00"), envelopesPdu));
    };
    // The second has code 9, which is not in the closed set. Decoding fails there while many other
    // contents are still waiting, and their notes have to go as well.
    const Octets letter = hex("04 0A 30 08 A0 03 02 01 05 02 01 01"), unknown = hex("04 0A 30 08 A0 03 02 01 05 02 01 09");
    // A single letter first, so that what the world sets up in its first call is there before
    // HeapUse begins.
    EXPECT_TRUE(decode(letter, 0)) << world.message();
    const HeapUse heap{world};
    constexpr long most = 1'000'000; // an empty array of the memory manager may keep 1 MiB
    EXPECT_TRUE(decode(letter, 15)) << world.message();
    EXPECT_LT(heap.now(), most);
    EXPECT_FALSE(decode(unknown, 15));
    EXPECT_LT(heap.now(), most);
}

// What is left over is no sibling.
TEST_F(Relations, WantOneValueInWhatIsDecodedAtOnce)
{
    inAnyMemory([&] {
        RelatedWorld world{types_};
        // Messages are used because their code comes first and the content is decoded at once. In
        // order: a NULL follows the INTEGER within the 5 octets; the INTEGER needs 4 octets where
        // the tag [0] gives it 3; a NULL stands where the end of an indefinite length should be;
        // and the content is empty.
        const std::pair<const char*, const char*> cases[] = {
            {"30 0A 02 01 01 A0 05 02 01 05 05 00", "D0031S: Inconsistent lengths"},
            {"30 08 02 01 01 A0 03 02 02 05 06", "D0031S: Inconsistent lengths"},
            {"30 0C 02 01 01 A0 80 02 01 05 05 00 00 00", "D0050S: Expected EOC octets"},
            {"30 07 02 01 01 A0 80 00 00", "D0090E: Length of encoded data of OpenType is 0"},
        };
        for (const auto& [input, message] : cases) {
            EXPECT_FALSE(world.decode<Message>(VYR_BER, hex(input)));
            EXPECT_THAT(world.message(), testing::StartsWith(message)) << input;
        }
    });
}

// A decoder that prints its messages goes on after lesser errors. The call fails all the same, and keeps its message.
TEST_F(Relations, FailInTheEndWhereTheDecoderGoesOn)
{
    inAnyMemory([&] {
        RelatedWorld world{types_, AUTOMATIC_ENCDEC | VYR_PRINT_MESSAGES};
        world.printStream = nullptr;
        // The INTEGER 5 is written in two octets, 00 05, where one is enough. BER forbids that,
        // but the value is still clear, so a decoder that prints its messages can go on.
        const Octets needlesslyLong = hex("30 09 A0 04 02 02 00 05 02 01 01");
        const auto expectFailure = [&](bool succeeded) {
            EXPECT_FALSE(succeeded);
            EXPECT_EQ(world.code(), VYR_RC_INVALID_ENCODING);
            EXPECT_THAT(world.message(), HasSubstr("field 'content'"));
        };
        expectFailure(bool{world.decode<Letter>(VYR_BER, needlesslyLong)});
        // In the envelope the error occurs in what a contained letter left waiting. It must reach
        // the outer call, although the decoding of the letter itself had gone well.
        expectFailure(bool{world.decode<Envelope>(VYR_BER, hex("30 0D 04 0B") + needlesslyLong)});
    });
}

// A memory fault leaves every scope open. The next call begins with none.
TEST_F(Relations, BeginAnewAfterAFault)
{
    RelatedWorld world{types_, AUTOMATIC_ENCDEC | VYR_TRAP_ACCESS_VIOLATIONS, VYR_SET_EXTENSIBLE};
    // Code 9 isn't among the objects of the table, so the row added here at run time has to be
    // looked at to find it.
    Entry entry{9, integerPdu};
    ASSERT_EQ(vyrAddInfoObject(&world, 1, &entry), 0);
    void*& object = vyrGetInfoObjectSet(&world, 1)->object;
    // Address 16 can't be read, so comparing the code of this row causes the fault. The good
    // pointer is kept to repair the set later.
    void* const good = std::exchange(object, reinterpret_cast<void*>(16));
    const Octets message = hex("30 08 02 01 09 A0 03 02 01 05");
    EXPECT_FALSE(world.decode<Message>(VYR_BER, message));
    EXPECT_EQ(world.code(), VYR_RC_ACCESS_VIOLATION);
    // The second fault happens with a contained value in progress, so that more than one level is
    // left behind.
    EXPECT_FALSE(world.decode<Envelope>(VYR_BER, hex("30 0C 04 0A 30 08 A0 03 02 01 05 02 01 09")));
    EXPECT_EQ(world.code(), VYR_RC_ACCESS_VIOLATION);

    object = good;
    // The same world once more with the row repaired. Scopes or waiting contents left from the two
    // faults would show here as an error or a wrong content.
    const auto decoded = world.decode<Message>(VYR_BER, message);
    ASSERT_TRUE(decoded) << world.message();
    expectFive(decoded->content);
}

TEST_F(Relations, LeaveNothingBehindWhenMemoryIsShort)
{
    // Made before the world, so it is still in use when the world is destroyed.
    const BlockManager::InUse manager;
    RelatedWorld world{types_};
    const Octets encoding = hex("30 0D A0 08 30 06 A0 04 02 02 03 E8 02 01 02");
    // Makes the first allocation fail, then the second and so on. BlockManager sets failAt to 0
    // when it has failed, so a value that is still n means the call needed fewer than n
    // allocations. That call must succeed, and it ends the loop.
    bool wasReached = true;
    for (long n = 1; wasReached; ++n) {
        BlockManager::failAt = n;
        const auto letter = world.decode<Letter>(VYR_BER, encoding);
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
        constexpr int count = 100;
        for (int i = 0; i < count; ++i) {
            // Elements with an odd index hold the INTEGER 5 under code 1. The others hold, under
            // code 2, a letter with the INTEGER 1000 (03 E8). An element that took its neighbour's
            // code would be decoded as the wrong type.
            list = list + (i % 2 ? hex("30 08 A0 03 02 01 05 02 01 01") : hex("30 0D A0 08 30 06 A0 04 02 02 03 E8 02 01 02"));
        }
        const auto bag = world.decode<Bag>(VYR_BER, list + hex("00 00 00 00"));
        ASSERT_TRUE(bag) << world.message();
        ASSERT_EQ(bag->letters.count, static_cast<std::uint32_t>(count));
        for (int i = 0; i < count; ++i) {
            const VyrOpenTypeValue& content = bag->letters.elements[i].content;
            if (i % 2) {
                expectFive(content);
                continue;
            }
            // The inner letter has no code and goes by the default 1, even though the letter
            // around it has code 2.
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
    // PDU numbers begin at 1 and the map at 0. The index of a sequence is that of its first field,
    // so the content is at type.index and the code right behind it.
    const VyrTypeEntry& type = table.types[table.pduMap[letterPdu - 1]];
    const VyrFieldEntry& content = table.fields[type.index];
    const VyrFieldEntry& code = (&content)[1];
    const SmallCoder::Hooks hooks;
    inAnyMemory([&] {
        World world{types_, SmallCoder::link};
        static constexpr std::uint16_t closed[] = {0};
        vyrInitObjectSetInfo(&world, closed);
        std::vector<int> found;
        // Runs inside a decoding call, as the functions for scopes and references do nothing
        // outside of one. It plays the part of a generated decoder for a letter whose value it
        // makes itself.
        SmallCoder::atValue = [&](VyrGlobal& decoding) {
            void* const letter = memory::allocHandle(decoding, sizeof(Letter));
            // The letter is known by a handle, so it is locked to get an address for writing the
            // code. Code 2 names the Letter type.
            store<std::int32_t>(Locked{decoding, letter}.at() + code.offset, 2);
            // Makes a reference for the open type, asks for the PDU number and frees the reference
            // again. It is used twice with the same letter, so what differs is the scope alone.
            const auto find = [&] {
                void* const reference = vyrNewReferencing(&decoding, &table.types[content.type], letter, content.offset);
                found.push_back(vyrFindPduNumberOfOpenType(&decoding, reference));
                vyrFreeReferencing(&decoding, reference);
            };
            find();
            // A component has to be reported after its scope has begun and before the open type
            // asks for it. The field index type.index + 1 is how the code is recognized.
            vyrNewScopeInfo(&decoding, &type);
            vyrNewReferenced(&decoding, type.index + 1, &table.types[code.type], letter, code.offset);
            find();
            vyrEndScopeInfo(&decoding, &type);
            vyrFreeScopeStack(&decoding);
        };
        EXPECT_TRUE(world.decode<std::int32_t>(VYR_BER, hex("00 00 00 00 00 00 00 01"))) << world.message();
        EXPECT_EQ(found, (std::vector<int>{0, letterPdu})) << "without a scope there is nothing to refer to";
    });
}

// Notes tell places in 32 bits. An element beyond that is refused if a relation needs to come back to it, and read otherwise.
TEST_F(Relations, AreRefusedBeyondFourGiB)
{
    if (sizeof(std::size_t) == 4) GTEST_SKIP() << "no list is as long";
    const VyrControlTable& table = types_.table();
    const auto fieldsOf = [&](int pdu) { return table.fields + table.types[table.pduMap[pdu - 1]].index; };
    // Runs one reader inside a call, with an element that seems to lie the given number of octets
    // into its list. It returns the code the call ended with.
    const auto codeFrom = [&](std::uint32_t flags, std::uint64_t offset, const auto& read) {
        RelatedWorld world{types_};
        const int code = runCall(
            world, {Registry::berDecoder, Direction::decode}, flags,
            [&](Call&) {
                const Restore decodingFlags{world.nestedDecFlags, flags};
                ValueBuilder builder{world};
                std::uint8_t element[sizeof(Letter)] = {};
                // Moves the start of the list back by the offset instead of making a list of 4
                // GiB. The element itself is real, so it can be read.
                builder.block = {element, element - offset};
                vyrNewScopeInfo(&world, &table.types[table.pduMap[letterPdu - 1]]);
                read(builder, element);
            },
            [&](Call&) {});
        // The scope opened above is not ended by the reader, whether it fails or not, and must go
        // before the world does.
        vyrFreeScopeStack(&world);
        return code;
    };
    const auto noteKey = [&](const ValueBuilder& builder, const std::uint8_t* place) {
        const VyrFieldEntry& code = fieldsOf(letterPdu)[1];
        noteComponent(builder, code, table.types[code.type], place);
    };
    // The code of this letter hasn't been met yet, so the number is 0 and the open type would have
    // to wait, which takes a note of its place.
    const auto meetOpenType = [&](const ValueBuilder& builder, const std::uint8_t* place) {
        EXPECT_EQ(findContents(builder, table.types[fieldsOf(letterPdu)->type], place), 0);
    };
    // The first still fits into 32 bits, being 131,072 below the limit. The second is 8 octets
    // beyond it and, cut to 32 bits, would be mistaken for place 8 in the list.
    constexpr std::uint64_t near = 0xFFFE0000, far = (std::uint64_t{1} << 32) + 8;
    EXPECT_EQ(codeFrom(AUTOMATIC_ENCDEC, near, noteKey), 0);
    EXPECT_EQ(codeFrom(AUTOMATIC_ENCDEC, near, meetOpenType), 0);
    EXPECT_EQ(codeFrom(AUTOMATIC_ENCDEC, far, noteKey), VYR_RC_LIMIT_EXCEEDED);
    EXPECT_EQ(codeFrom(AUTOMATIC_ENCDEC, far, meetOpenType), VYR_RC_LIMIT_EXCEEDED);
    // Without automatic decoding no place has to be found again, so the same distance is no error.
    EXPECT_EQ(codeFrom(0, far, noteKey), 0);
    EXPECT_EQ(codeFrom(0, far, meetOpenType), 0);
}

TEST_F(Relations, DoNothingOutsideOfACall)
{
    RelatedWorld world{types_};
    const VyrControlTable& table = *world.controlTable;
    const VyrTypeEntry& type = table.types[table.pduMap[letterPdu - 1]];
    const VyrFieldEntry& content = table.fields[type.index];
    Letter letter{};
    // No call is in progress, so the scope doesn't begin and the code isn't noted. The reference
    // that is asked for next is therefore null.
    vyrNewScopeInfo(&world, &type);
    vyrNewReferenced(&world, type.index + 1, &table.types[(&content)[1].type], &letter, offsetof(Letter, code));
    EXPECT_EQ(vyrNewReferencing(&world, &table.types[content.type], &letter, content.offset), nullptr);
    vyrEndScopeInfo(&world, &type);
    vyrDecodeRestOfOpenType(&world);

    Contained<Bag> contained{};
    void* handle = nullptr;
    std::uint32_t size = 0, position = 0;
    const VyrTypeEntry& containing = table.types[table.pduMap[wrappedBagPdu - 1]];
    // The same functions are tried with a world that is between calls and with no world at all.
    // Both give null.
    for (VyrGlobal* const idle : {static_cast<VyrGlobal*>(&world), static_cast<VyrGlobal*>(nullptr)}) {
        EXPECT_EQ(vyrDecodeContainedType(idle, &containing, &handle, &size, &position, &contained, 0, 0, 0), nullptr);
        EXPECT_EQ(vyrOpenDecoderInput(idle, nullptr, nullptr), nullptr);
    }
}

// The PDU number takes two octets there too, whatever follows them.
TEST(ObjectsWithoutAType, StandForTheDefaultOfTheirClass)
{
    struct Sparse
    {
        // The bit 0x80 for the type is not set in the object, so its type counts as absent and the
        // 0 stored there is not used.
        std::uint8_t present;
        std::int32_t code;
        std::uint16_t type;
    } object{0, 1, 0};
    TableBuilder types;
    types.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags();
    Field type = types.field("Type", types.typeField(), &Sparse::type).defaultsTo(1).present(0x80);
    // Fills up the default with octets that are not zero. Reading more than the two octets of the
    // PDU number would then give something other than 1.
    type.defaultValue.resize(4, 0xFF);
    const Type entries = types.objectClass<Sparse>("ENTRY").fields(
        {types.field("code", types.integer(), &Sparse::code).with(VYR_FIELD_UNIQUE), type});
    const Type message = types.sequence<Message>("Message");
    const Constraint selected = selectedBy(types.objectSet(entries, {&object}), "Type", {{message, "code", "code"}});
    message.fields({types.field("code", types.integer(), &Message::code),
                    types.field("content", types.openType().constrained(selected), &Message::content)});
    RelatedWorld world{types.pdu(types.integer().as<std::int32_t>()).pdu(message)};
    const auto value = world.decode<Message>(VYR_BER, hex("30 06 02 01 01 02 01 05"));
    ASSERT_TRUE(value) << world.message();
    expectFive(value->content);
}

// ---- References inside lists ----

// Part ::= SEQUENCE { content [0] ENTRY.&Type ({Entries}{@..code}) }
// Item ::= SEQUENCE { code INTEGER, parts SEQUENCE OF Part, content [0] ENTRY.&Type ({Entries}{@.code}) }
struct Part
{
    VyrOpenTypeValue content;
};
// Its parts refer to the code of the item around them, and its own content to the same code one
// level nearer.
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

// Writes the length in a single octet, which is right for contents of up to 127 octets. The
// largest value made with it here has 56 octets in all.
Octets tlv(std::uint8_t tag, const Octets& contents)
{
    return Octets{tag, static_cast<std::uint8_t>(contents.size())} + contents;
}

TEST(ElementRelations, FindTheComponentOfTheirOwnElement)
{
    TableBuilder types;
    types.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags();
    // PDU 2 is an INTEGER as well, held in one octet. Both types accept 02 01 05, so a wrong code
    // doesn't fail but shows in the PDU number.
    Entry number{1, 1}, truth{2, 2};
    const Type entries = types.objectClass<Entry>("ENTRY").fields({
        types.field("code", types.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
        types.field("Type", types.typeField(), &Entry::type),
    });
    const ObjectSet all = types.objectSet(entries, {&number, &truth});
    const Type item = types.sequence<Item>("Item");
    // The level tells how many lists lie between the open type and the code: 0 for the content of
    // an item, 1 for that of a part.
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
    types.pdu(types.integer().as<std::int32_t>()).pdu(types.integer().as<std::int8_t>()).pdu(order.with(VYR_TYPE_SCOPE));

    const Octets content = tlv(0xA0, hex("02 01 05"));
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
            // Each row has the same number for code and type, so the PDU number must equal the
            // code of the item. A content that found the code of the other item would have 1 in
            // place of 2, or the reverse.
            EXPECT_EQ(decoded.content.pduNumber, decoded.code);
            for (const Part& inner : elementsOf(decoded.parts)) EXPECT_EQ(inner.content.pduNumber, decoded.code);
        }
    });
}

struct Detail
{
    std::int32_t number;
};
// The list of details stands between the code and the content, so its elements begin and end after
// the code was noted and before it is needed.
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
    // Refers to a component of the same element. The end of a detail must not make the decoder
    // take the item for another element than the one its code was noted in.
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
    // One item with code 1, a single detail with the number 7, and the content 5 without a tag
    // around it.
    const Octets items = tlv(0x30, hex("02 01 01") + tlv(0x30, tlv(0x30, hex("02 01 07"))) + hex("02 01 05"));
    const auto whole = world.decode<DetailedOrder>(VYR_BER, tlv(0x30, tlv(0x30, items)));
    ASSERT_TRUE(whole) << world.message();
    expectFive(elementsOf(whole->items)[0].content);
}

} // namespace
} // namespace vyr::test

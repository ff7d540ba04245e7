/*
 * Checks error reports from the row and its detail to the final text, the return code and the side
 * effects on the world. The fixture sets up a VyrGlobal by hand, with an allocator that counts
 * blocks and a linked list of frames that says which value is being worked on. Its message()
 * reports a row, catches the failure that ends the work, compares the code and reads the text
 * back. Further down, the API functions are called directly and hand back a code instead of
 * throwing, and the texts of the return codes are looked up.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <deque>
#include <set>
#include <string>
#include <vector>

#include "core/messages/format.hpp"
#include "vyr/flags.h"
#include "vyr/world_block.h"

namespace vyr {
namespace {

// A type record with components name (1), children (2) and one without a name (3).
struct Records
{
    // The table keeps its values as integers, so the names are stored as addresses. The valueSlot
    // of a field is the index into this array.
    std::uintptr_t names[2] = {address("name"), address("children")};
    // The third field points at the slot of "name" too but lacks the flag, so a message must show
    // its number and not that name.
    VyrFieldEntry fields[3] = {field(0, VYR_FIELD_NAMED), field(1, VYR_FIELD_NAMED), field(0, 0)};
    VyrTypeEntry person = type("Person", VYR_KIND_SEQUENCE);
    // Without a name of its own, this type appears in messages by its kind, as SEQUENCE OF.
    VyrTypeEntry children = type(nullptr, VYR_KIND_SEQUENCE_OF_UNBND);
    VyrTypeEntry text = type("Name", VYR_KIND_CHAR_STRING_NLLTRM);
    VyrControlTable table{};

    Records()
    {
        // The table points into this same object, so a copy of Records would still refer to the
        // arrays of the first one.
        table.fields = fields;
        table.values = names;
    }

private:
    static std::uintptr_t address(const char* text) { return reinterpret_cast<std::uintptr_t>(text); }
    static VyrFieldEntry field(std::uint16_t slot, std::uint8_t flags)
    {
        VyrFieldEntry entry{};
        entry.valueSlot = slot;
        entry.flags = flags;
        return entry;
    }
    static VyrTypeEntry type(const char* name, std::uint32_t kind)
    {
        VyrTypeEntry entry{};
        entry.name = name;
        entry.kind = kind;
        entry.flags = name ? 0 : VYR_TYPE_NO_NAME;
        return entry;
    }
};

// Counts down to the request that fails: 0 refuses the next one and lets later ones through, -1
// sets no limit. These counters are globals because the allocator hooks are plain function
// pointers and can't capture the fixture.
int allocationsLeft;
std::vector<std::size_t> allocated;
int blocks;

class Messages : public testing::Test
{
protected:
    Messages()
    {
        world.block = &block;
        world.controlTable = &records.table;
        // Messages start out in the world's own buffer; msgBuf is what may point elsewhere when a
        // text is too long for it.
        world.msgBuf = world.errMsg;
        world.errorRoutine = vyrDenError;
        world.libAlloc = [](std::size_t size) -> void* {
            // Recorded before the limit is tested, so a refused request is listed as well.
            allocated.push_back(size);
            if (allocationsLeft-- == 0) return nullptr;
            ++blocks;
            return std::malloc(size);
        };
        world.libFree = [](void* allocation) {
            --blocks;
            std::free(allocation);
        };
        allocationsLeft = -1;
        allocated.clear();
        blocks = 0;
    }
    ~Messages() override
    {
        // Gives back the block of a long message. After that the count has to be 0, so a leaked
        // block fails whichever test of the fixture caused it.
        free_ext_errMsg(&world);
        EXPECT_EQ(blocks, 0);
    }

    // Goes one value deeper. field and number say which component of it is being worked on.
    VyrFrame& enter(const VyrTypeEntry* type, const VyrFieldEntry* field = nullptr, int number = 0, int kind = VYR_FRAME_FIELD)
    {
        // The frame entered before becomes the outer one, so the list runs from the innermost
        // value outwards.
        return enter(VyrFrame{world.frames, field, type, number, kind});
    }
    VyrFrame& enter(const VyrFrame& frame)
    {
        // Frames point at each other, and tests keep references to them. A deque leaves its
        // elements in place when it grows at the end, where a vector would move them.
        world.frames = &frames.emplace_back(frame);
        return *world.frames;
    }

    // Reports the row and returns a copy of the text, which later reports can't change. The work
    // must end with the code of the row; a report that comes back yields 0 and fails the check.
    std::string message(Row row, Detail detail = {})
    {
        EXPECT_EQ(attempt([&] { report(world, row, detail); }), codeOf(row));
        return vyrGetErrMsg(&world);
    }

    // The code that ended the work, 0 when nothing did.
    template <class Work>
    static int attempt(Work&& work)
    {
        try {
            work();
            return 0;
        } catch (const CallFailure& failure) {
            // Other exceptions pass through and reach the test framework as failures.
            return failure.code;
        }
    }

    Records records;
    VyrGlobal world{};
    VyrWorldBlock block{};
    std::deque<VyrFrame> frames;
};

TEST_F(Messages, ShowDetailsByTheirKind)
{
    // The limit for text in a detail: 127 characters are shown whole, while 128 are cut to the
    // first 40 and an ellipsis.
    const std::string longest(127, 'x');
    const std::string tooLong(128, 'x');
    // The top two bits of a tag give its class and the rest its number, so 0x4000 | 300 reads as
    // APPLICATION 300 and 0x8003 as [3]. A character that can't be printed is shown as its four
    // octets: 0x1F600 gives 0, 1, 246, 0.
    const struct
    {
        Row row;
        Detail detail;
        std::string text;
    } cases[] = {
        {Row::nullInInput, {}, "E0011S: Unexpected NULL pointer in input.\n"},
        {Row::segmentBitsNotOctets, 3, "E0178E: The number of bits is not multiple of eight in the bitstring's segment #3.\n"},
        {Row::badChoiceSelector, -7, "E0009S: Out-of-range CHOICE selector: -7.\n"},
        {Row::unsignedTooLong, UINT64_MAX, "E0023E: Integer or enumerated value too long: 18446744073709551615.\n"},
        {Row::rangeReal, -0.5, "E0062S: Value range constraint violated, value = -0.500000.\n"},
        {Row::rangeReal, 1e21, "E0062S: Value range constraint violated, value = 1000000000000000000000.000000.\n"},
        {Row::rulesNotLinked, "OER", "E0103S: The requested encoding rules were not linked: 'OER'.\n"},
        {Row::rulesNotLinked, longest.c_str(), "E0103S: The requested encoding rules were not linked: '" + longest + "'.\n"},
        {Row::rulesNotLinked, tooLong.c_str(),
         "E0103S: The requested encoding rules were not linked: '" + tooLong.substr(0, 40) + "...'.\n"},
        {Row::badCharacter, 'q', "E0064S: Permitted alphabet constraint violated, bad character: 'q'.\n"},
        {Row::badCharacter, 0x7F, "E0064S: Permitted alphabet constraint violated, bad character: {0,0,0,127}.\n"},
        {Row::badCharacter, 0x1F600, "E0064S: Permitted alphabet constraint violated, bad character: {0,1,246,0}.\n"},
        {Row::tagMismatch, Detail::tag(0x8003), "E0033E: Tag mismatch or tag not expected: [3].\n"},
        {Row::tagMismatch, Detail::tag(0x4000 | 300, 0xC001),
         "E0033E: Tag mismatch or tag not expected: [APPLICATION 300] (expected tag [PRIVATE 1]).\n"},
        {Row::tagMismatch, Detail::tag(16, 0x8000),
         "E0033E: Tag mismatch or tag not expected: [UNIVERSAL 16] (expected tag [0]).\n"},
    };
    for (const auto& one : cases) EXPECT_EQ(message(one.row, one.detail), one.text);
}

TEST_F(Messages, NameComponentsInTheDetail)
{
    // With no frame there is nowhere to look up a name, so the bare number is shown.
    EXPECT_EQ(message(Row::fieldOmitted, 4), "E0049E: Field omitted: #4.\n");
    enter(&records.person, &records.fields[2], 3);
    EXPECT_EQ(message(Row::fieldOmitted, 3), "E0049E: Field omitted: #3.\n");
    enter(&records.person, &records.fields[0], 1);
    EXPECT_EQ(message(Row::fieldOmitted, 1), "E0049E: Field omitted: name.\n");

    const std::string longName(600, 'n');
    // A component name is cut at 40 characters as well. The ellipsis and the full stop of the
    // sentence make four dots.
    records.names[0] = reinterpret_cast<std::uintptr_t>(longName.c_str());
    EXPECT_EQ(message(Row::fieldOmitted, 1), "E0049E: Field omitted: " + longName.substr(0, 40) + "....\n");
}

// The place is named from the inside out, each component with its own type.
TEST_F(Messages, NameThePlaceInTheValue)
{
    world.pduNumber = 7;
    // A top frame without a number takes the one in world.pduNumber, and the name of the PDU comes
    // from the type of the next frame inside.
    enter(nullptr, nullptr, 0, VYR_FRAME_TOP);
    EXPECT_EQ(message(Row::nullInInput), "E0011S: Unexpected NULL pointer in input; check PDU #7.\n");
    VyrFrame& person = enter(&records.person);
    EXPECT_EQ(message(Row::nullInInput), "E0011S: Unexpected NULL pointer in input; check PDU #7 'Person'.\n");

    // Now the person is at its second component, in whose fifth element another person is at its
    // name. The type printed after a component is that of the next frame inside: 'children' gets
    // SEQUENCE OF, element #5 gets Person.
    person.field = &records.fields[1];
    person.number = 2;
    enter(&records.children, nullptr, 5, VYR_FRAME_ELEMENT);
    VyrFrame& child = enter(&records.person, &records.fields[0], 1);
    enter(&records.text);
    const std::string outer = " of element #5 (type: Person) of field 'children' (type: SEQUENCE OF) of PDU #7 'Person'.\n";
    EXPECT_EQ(message(Row::nullInInput), "E0011S: Unexpected NULL pointer in input; check field 'name' (type: Name)" + outer);
    EXPECT_EQ(message(Row::paddingNotZero),
              "E0263E: The padding bits are not zero; check the data before field 'name' (type: Name)" + outer);

    // A negative number puts the place behind the component, so -3 reads "the data after field
    // #3". Padding, above, is placed before the field by its row instead.
    child.field = &records.fields[2];
    child.number = -3;
    EXPECT_EQ(message(Row::nullInInput),
              "E0011S: Unexpected NULL pointer in input; check the data after field #3 (type: Name)" + outer);

    child.number = 0; // a value that is only passed on, such as the contents of a wrapper
    // The innermost step is left out, so the text goes on with the element. substr(3) drops the
    // leading " of".
    EXPECT_EQ(message(Row::nullInInput), "E0011S: Unexpected NULL pointer in input; check" + outer.substr(3));
    // Not every row names a place: this one ends after its detail although the frames are still
    // there.
    EXPECT_EQ(message(Row::rulesNotLinked, "OER"), "E0103S: The requested encoding rules were not linked: 'OER'.\n");
}

TEST_F(Messages, NameThePlaceThroughNestedCalls)
{
    // The numbers of the top frames win over this one: the message shows PDU #2 and #9 but no #1.
    world.pduNumber = 1;
    world.decoding = 1;
    enter(nullptr, nullptr, 9, VYR_FRAME_TOP);
    enter(&records.person, &records.fields[0], 1);
    // The outer call stops at a field that holds another PDU. Its innermost frame is kept here,
    // while the nested call starts a list of its own from null.
    block.outerFrames = &enter(&records.text, nullptr, 2, VYR_FRAME_PDU);

    world.frames = nullptr;
    enter(nullptr, nullptr, 2, VYR_FRAME_TOP);
    enter(&records.person, &records.fields[1], 2);
    enter(&records.children);
    // The place runs through the inner list to its top and then continues in the outer one, so PDU
    // #2 is itself located in field 'name' of PDU #9.
    EXPECT_EQ(message(Row::nullInInput),
              "D0011S: Unexpected NULL pointer in input; check field 'children' (type: SEQUENCE OF)"
              " of PDU #2 (type: Person) of field 'name' (type: Name) of PDU #9 'Person'.\n");
    block.outerFrames = nullptr;
}

TEST_F(Messages, TellThePositionInTheInput)
{
    world.decoding = 1;
    // A column without a line is a plain position, given in decimal and hexadecimal: 26 is 0x1a.
    // Once a line is set, both are shown as line and position.
    block.errorColumn = 26;
    EXPECT_EQ(message(Row::emptyAny), "D0089E: Length of encoded data of ANY is 0; check PDU at position 26 (0x1a).\n");
    block.errorLine = 3;
    EXPECT_EQ(message(Row::emptyAny), "D0089E: Length of encoded data of ANY is 0; check PDU at line 3 position 26.\n");
    world.pduNumber = 1;
    EXPECT_EQ(message(Row::emptyAny), "D0089E: Length of encoded data of ANY is 0; check PDU #1 at line 3 position 26.\n");

    // The constraint checker looks at a value, not at the input.
    world.internalFlags = VYR_IF_NO_POSITION;
    EXPECT_EQ(message(Row::emptyAny), "D0089E: Length of encoded data of ANY is 0; check PDU #1.\n");
    EXPECT_EQ(block.errorLine + block.errorColumn, 0u);
    world.internalFlags = 0;

    // Stands in for the real scanner: the pointer in exerScanner leads straight to an
    // InputPosition.
    scannerPosition = [](const void* scanner) { return *static_cast<const InputPosition*>(scanner); };
    InputPosition scanner{12, 34};
    block.exerScanner = &scanner;
    // The scanner is asked for its position just under VYR_EXER; with other rules in force it is
    // ignored, even though it is set.
    EXPECT_EQ(message(Row::emptyAny), "D0089E: Length of encoded data of ANY is 0; check PDU #1.\n");
    world.encRules = VYR_EXER;
    EXPECT_EQ(message(Row::emptyAny), "D0089E: Length of encoded data of ANY is 0; check PDU #1 at line 12 position 34.\n");
    // A global that outlives the fixture; left set, it would reach into the tests that follow.
    scannerPosition = nullptr;
}

class LongMessages : public Messages
{
protected:
    LongMessages()
    {
        world.pduNumber = 1;
        enter(nullptr, nullptr, 0, VYR_FRAME_TOP);
        // Thirty levels add 35 characters each, apart from the innermost with its shorter type
        // name, which makes the message 1113 characters long.
        for (int i = 0; i < 30; ++i) enter(&records.person, &records.fields[1], 2);
        enter(&records.text);
        // The innermost component has the type Name and is written here, so the loop starts at 1
        // and adds the other 29.
        whole = "E0011S: Unexpected NULL pointer in input; check field 'children' (type: Name) of";
        for (int i = 1; i < 30; ++i) whole += " field 'children' (type: Person) of";
        whole += " PDU #1 'Person'.\n";
    }

    std::string whole;
};

TEST_F(LongMessages, AreKeptWhole)
{
    EXPECT_EQ(message(Row::nullInInput), whole);
    // One request, rounded up to a multiple of 512 with room for the final zero: 1113 / 512 + 1 is
    // 3, so 1536 octets.
    EXPECT_EQ(allocated, std::vector{(whole.size() / 512 + 1) * 512});

    world.frames = nullptr;
    EXPECT_EQ(message(Row::nullInInput), "E0011S: Unexpected NULL pointer in input; check PDU #1.\n");
    // A short message goes back to the world's own buffer and the block of the long one is freed
    // at once, not at the end of the test.
    EXPECT_EQ(blocks, 0);
}

TEST_F(LongMessages, AreThereForTheHookAndStayBehindIt)
{
    // Static, because the hook is a plain function pointer and can't capture a local.
    static std::string heard;
    block.errorHook = [](VyrGlobal* world) {
        heard = vyrGetErrMsg(world);
        // Writes another error into errMsg from within the hook. The long message must come out
        // unharmed, both here and for the caller afterwards.
        vyr_apiError(world, world->errMsg, static_cast<int>(Row::nullArgument), 'E', nullptr);
    };
    EXPECT_EQ(message(Row::nullInInput), whole);
    EXPECT_EQ(heard, whole);
}

TEST_F(LongMessages, AreCutBetweenStepsWhereThereIsNoMemory)
{
    // Refuses the one block the long message needs.
    allocationsLeft = 0;
    block.errorHook = [](VyrGlobal*) { ADD_FAILURE() << "called for a message that was not written"; };
    // The code is that of the lack of memory, not of the row. Neither the hook nor firstError
    // hears of the original error.
    EXPECT_EQ(attempt([&] { raise(world, Row::nullInInput); }), VYR_RC_OUT_OF_MEMORY);
    EXPECT_EQ(world.firstError, 0u);

    const std::string cut = world.errMsg;
    ASSERT_TRUE(cut.ends_with("....\n")) << cut;
    // Without its last five characters, the ellipsis, full stop and newline, the cut text must be
    // an exact beginning of the whole one.
    EXPECT_EQ(cut.substr(0, cut.size() - 5), whole.substr(0, cut.size() - 5));
    // A step takes at most 35 characters, so a text cut between steps still comes this close to
    // 512 if as many steps as fit are kept.
    EXPECT_GT(cut.size(), 470u);
    EXPECT_LT(cut.size(), 512u);
}

TEST_F(Messages, FillTheBufferToItsEnd)
{
    // With a name one longer each time, the message passes from the world's own buffer into a block.
    world.pduNumber = 1;
    enter(nullptr, nullptr, 0, VYR_FRAME_TOP);
    // The text around the name has 59 characters, so the messages grow from 479 to 538 and cross
    // 512 on the way. An error by one at the end of the buffer would show at one of these lengths.
    for (std::size_t length = 420; length < 480; ++length) {
        const std::string name(length, 'T');
        records.person.name = name.c_str();
        // Keeps the top frame and drops the person of the previous round. world.frames must be set
        // back before enter, or the new frame would link to the dropped one.
        frames.resize(1);
        world.frames = &frames.front();
        enter(&records.person);
        EXPECT_EQ(message(Row::nullInInput), "E0011S: Unexpected NULL pointer in input; check PDU #1 '" + name + "'.\n");
    }
    // Some lengths needed a block and some of the 60 did not, so both sides of the limit were
    // really visited.
    EXPECT_FALSE(allocated.empty());
    EXPECT_LT(allocated.size(), 60u);
}

// ---- What else happens when an error is reported ----

struct Hooks
{
    // Must stay the first member: errorHookObject receives the address of the whole struct, and
    // the routine is called from its start.
    VyrErrorRoutine first;
    std::string log;
};

TEST_F(Messages, AreAnnouncedToTheApplication)
{
    static Hooks hooks;
    hooks = {[](VyrGlobal* world, int row, const void* detail) {
                 hooks.log += std::to_string(row) + ":" + std::to_string(*static_cast<const std::int64_t*>(detail));
                 // This routine runs before the text exists and gets the row and the bare detail.
                 // The errorHook below runs after it and finds the finished message.
                 EXPECT_STREQ(world->errMsg, "");
                 return 0;
             },
             ""};
    world.errorHookObject = &hooks;
    block.errorHook = [](VyrGlobal* world) { hooks.log += std::string{" then "} + vyrGetErrMsg(world); };

    message(Row::memoryManagerFailed, 11);
    EXPECT_EQ(hooks.log, "50:11 then E0087S: Undefined memory-management error 11.\n");
    // The row and the number of its detail stay in the world after the report, here 50 and 11.
    EXPECT_EQ(block.lastMessage, 50u);
    EXPECT_EQ(world.cstrMsgIndex, 11u);
}

TEST_F(Messages, KeepTheFirstCodeOfTheCall)
{
    // The code of a call is kept in one of two places: firstError for BER and its relatives and
    // for the XML rules, perFirstError for PER. ECN and OER leave both at 0.
    const struct
    {
        std::uint32_t rules;
        std::uint32_t first;
        std::uint32_t perFirst;
    } cases[] = {
        {VYR_BER, 5, 0},  {VYR_DER, 5, 0}, {VYR_CER, 5, 0},         {VYR_XER, 5, 0},           {VYR_CXER, 5, 0},
        {VYR_EXER, 5, 0}, {VYR_ECN, 0, 0}, {VYR_PER_ALIGNED, 0, 5}, {VYR_PER_UNALIGNED, 0, 5}, {VYR_OER, 0, 0},
    };
    for (const auto& one : cases) {
        world.encRules = one.rules;
        world.firstError = world.perFirstError = 0;
        message(Row::fieldRepeated, 1);
        // The second error must not replace the code of the first.
        message(Row::nullInInput);
        EXPECT_EQ(world.firstError, one.first) << one.rules;
        EXPECT_EQ(world.perFirstError, one.perFirst) << one.rules;
    }
}

TEST_F(Messages, LetABerDecodeGoOnWhileItPrints)
{
    char* printed = nullptr;
    std::size_t length = 0;
    world.printStream = open_memstream(&printed, &length);
    world.decoding = 1;
    world.internalFlags = VYR_IF_PRINT_ERRORS;

    // Yields 0 when report comes back, which means that decoding may go on.
    const auto reported = [&](Row row) { return attempt([&] { report(world, row, 1); }); };
    EXPECT_EQ(reported(Row::fieldRepeated), 0);
    // The error is remembered even though the decoder carries on.
    EXPECT_EQ(world.firstError, 5u);
    EXPECT_EQ(reported(Row::endOfInput), 4) << "a severe row";
    EXPECT_EQ(attempt([&] { raise(world, Row::fieldRepeated, 1); }), 5) << "raise never comes back";
    // Closing brings buffer and length up to date, so the text is compared after this. The buffer
    // itself is then freed by the caller.
    std::fclose(world.printStream);
    EXPECT_STREQ(printed,
                 "D0048E: Field repeated: #1.\n"
                 "D0081S: End of input reached before message was fully decoded.\n"
                 "D0048E: Field repeated: #1.\n");
    std::free(printed);
    world.printStream = nullptr;

    // From here on one condition at a time is broken, and each time the report ends the work with
    // code 5 again.
    world.decoding = 0;
    EXPECT_EQ(reported(Row::fieldRepeated), 5) << "an encoder";
    world.decoding = 1;
    // Adds the bit and keeps VYR_IF_PRINT_ERRORS, so that this bit alone makes the difference.
    world.internalFlags |= VYR_IF_NO_POSITION;
    EXPECT_EQ(reported(Row::fieldRepeated), 5) << "the constraint checker";
    world.internalFlags = 0;
    EXPECT_EQ(reported(Row::fieldRepeated), 5) << "no printing";
    world.internalFlags = VYR_IF_PRINT_ERRORS;
    world.encRules = VYR_PER_ALIGNED;
    EXPECT_EQ(reported(Row::fieldRepeated), 5) << "another decoder";
}

TEST_F(Messages, StayAwayFromSilentCalls)
{
    world.errorRoutine = failSilently;
    // The call still ends with the code of the row, which message() checks, but no text is
    // written.
    EXPECT_EQ(message(Row::nullInInput), "");

    world.errorRoutine = vyrDenError;
    // Nothing here catches the failure, so quietly has to keep it to itself, and it must put the
    // error routine back although the work was cut short.
    quietly(world, [&] { raise(world, Row::nullInInput); });
    EXPECT_STREQ(vyrGetErrMsg(&world), "");
    EXPECT_EQ(world.errorRoutine, &vyrDenError);
}

// ---- Outside of calls ----

TEST_F(Messages, OfApiFunctions)
{
    const std::int64_t number = -4;
    const std::string longText(600, 'x');
    EXPECT_EQ(vyr_apiError(&world, world.errMsg, 4, 'E', nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_STREQ(vyrGetErrMsg(&world), "E0006S: Unexpected NULL pointer as argument to encoder/decoder.\n");
    // The row decides how the untyped detail is read: as a 64-bit number for row 3, as text for
    // row 66. The letter becomes the first character of the message.
    EXPECT_EQ(vyr_apiError(&world, world.errMsg, 3, 'D', &number), VYR_RC_BAD_PDU_NUMBER);
    EXPECT_STREQ(vyrGetErrMsg(&world), "D0003S: PDU number not in range: -4.\n");
    EXPECT_EQ(vyr_apiError(&world, world.errMsg, 66, 'E', longText.c_str()), VYR_RC_POINTER_OR_TABLE_DLL);
    EXPECT_STREQ(vyrGetErrMsg(&world),
                 ("E0139S: Controltable shared library failed to load: '" + longText.substr(0, 40) + "...'.\n").c_str());
}

TEST_F(Messages, OfApiFunctionsArePrintedOnRequest)
{
    const auto prints = [&](int letter) {
        char* printed = nullptr;
        std::size_t length = 0;
        world.printStream = open_memstream(&printed, &length);
        vyr_apiError(&world, world.errMsg, 4, letter, nullptr);
        std::fclose(world.printStream);
        std::free(printed);
        // length is read after fclose, when the stream has written everything out.
        return length > 0;
    };
    EXPECT_FALSE(prints('E'));
    // The flags of the encoder count for the letter E and those of the decoder for D, so this one
    // leaves D silent.
    world.encFlags = DEBUGPDU;
    EXPECT_TRUE(prints('E'));
    EXPECT_FALSE(prints('D'));
    world.decFlags = DEBUGPDU;
    EXPECT_TRUE(prints('D'));
    world.encFlags = world.decFlags = 0;
    block.debugFlags = 0x40;
    EXPECT_TRUE(prints('E'));
}

TEST_F(Messages, WithoutACallOrAWorldEndNothing)
{
    world.errorRoutine = nullptr;
    EXPECT_EQ(vyrDenError(&world, 4, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_STREQ(vyrGetErrMsg(&world), "E0006S: Unexpected NULL pointer as argument to encoder/decoder.\n");

    // Has no block, control table or allocator, so the message has to make do with the buffer
    // inside the world.
    VyrGlobal blank{};
    EXPECT_EQ(vyrDenError(&blank, 4, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyr_apiError(&blank, blank.errMsg, 37, 'E', nullptr), VYR_RC_NO_CONTROL_TABLE);
    EXPECT_STREQ(vyrGetErrMsg(&blank), "E0073S: Attempt made to pass a NULL control table pointer.\n");
    free_ext_errMsg(&blank);

    // Without a world there is nowhere to write, so just the code comes back and the message is a
    // null pointer.
    EXPECT_EQ(vyrDenError(nullptr, 4, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyr_apiError(nullptr, nullptr, 4, 'E', nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrGetErrMsg(nullptr), nullptr);
    free_ext_errMsg(nullptr);
}

// ---- Return codes ----

TEST(ReturnCodes, AreExplained)
{
    EXPECT_STREQ(vyrDescribeReturnCode(nullptr, 0), "Success");
    EXPECT_STREQ(vyrDescribeReturnCode(nullptr, VYR_RC_OUT_OF_MEMORY), "Out of memory");
    EXPECT_STREQ(vyrDescribeReturnCode(nullptr, VYR_RC_ICONV_CLOSE), vyrDescribeReturnCode(nullptr, VYR_RC_ICONV_CLOSE_2));
    // Codes with no text, together with one value beyond either end of the range.
    const std::set<int> unused{-1, 95, 116, 118, 119, 124, 125, 126, 127, 128, 129, 131, VYR_RC_LAST + 1};
    for (int code = -1; code <= VYR_RC_LAST + 1; ++code)
        EXPECT_EQ(vyrDescribeReturnCode(nullptr, code) == nullptr, unused.contains(code)) << code;
}

TEST(ReturnCodes, MeanWhatTheCallerDid)
{
    VyrGlobal world{};
    // A zeroed callerIsDecoder selects the encoder's meaning, and the copier below shares it.
    EXPECT_STREQ(vyrDescribeReturnCode(&world, 9), "Choice selector is out of range");
    world.callerIsDecoder = VYR_CALLER_DECODER;
    EXPECT_STREQ(vyrDescribeReturnCode(&world, 9),
                 "The PDU number that you specified does not match the tag found in the encoded data");
    EXPECT_STREQ(vyrDescribeReturnCode(&world, 10),
                 "Implementation limit exceeded.  For example, an integer value was too great");
    world.callerIsDecoder = VYR_CALLER_COPIER;
    EXPECT_STREQ(vyrDescribeReturnCode(&world, 9), "Choice selector is out of range");
    // With no world to tell who called, both meanings are given in one text.
    EXPECT_STREQ(vyrDescribeReturnCode(nullptr, 9),
                 "Encoder: Choice selector is out of range.  Decoder: The PDU number that you specified does not match the tag "
                 "found in the encoded data");
}

} // namespace
} // namespace vyr

// The functions of print_value.h: where the text goes, and what they answer.
#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "tests/values/print/printed.hpp"

namespace vyr::test {
namespace {

// The C layout behind PDU 1. The name is a plain pointer, so a test can aim it at an address that
// can't be read.
struct Person
{
    char* name;
    std::int32_t age;
};

class PrintEntries : public ::testing::Test
{
protected:
    PrintEntries()
    {
        // The list is static and outlives the fixture, so lines heard by an earlier test would
        // otherwise still be in it.
        heard.clear();
        types.automaticTags().withoutPduTags();
        // The order of the calls gives the PDU numbers that the tests use: Person is 1, Age is 2
        // and the INTEGER without a name of its own is 3. Moving a line changes what the tests
        // print.
        types
            .pdu(types.sequence<Person>("Person", {types.field("name", types.ia5String(), &Person::name),
                                                   types.field("age", types.integer(), &Person::age)}))
            .pdu(types.integer().named("Age").as<std::int32_t>())
            .pdu(types.integer().as<std::int32_t>())
            .noPdu();
    }

    // Has the signature that vyrSetUserPrint expects. It formats each call into one entry of the
    // list, so a test sees how the text was divided into calls and not just the text. It answers
    // with the length, as printf does.
    static int hear(VyrGlobal*, const char* format, ...)
    {
        char text[2000];
        va_list arguments;
        va_start(arguments, format);
        const int length = std::vsnprintf(text, sizeof text, format, arguments);
        va_end(arguments);
        heard.emplace_back(text);
        return length;
    }
    // Static because the routine is a plain function that gets just the world and can't reach the
    // fixture.
    static inline std::vector<std::string> heard;

    char ann[4] = "Ann";
    Person person{ann, 41};
    const std::string text = "value Person ::= \n{\n  name \"Ann\",\n  age 41\n}\n";
    TableBuilder types;
};

TEST_F(PrintEntries, RoutinesHearWholeLines)
{
    World world(types);
    EXPECT_EQ(vyrPrintPDU(&world, 1, &person), 0) << "a new world prints nowhere";
    vyrSetUserPrint(&world, stdout, hear);
    EXPECT_EQ(vyrPrintPDU(&world, 1, &person), 0);
    // Each call brings at most one line together with its line end, and the opening brace comes in
    // a call of its own.
    const std::vector<std::string> lines = {"value Person ::= \n", "{\n", "  name \"Ann\",\n", "  age 41\n", "}\n"};
    EXPECT_EQ(heard, lines);
}

TEST_F(PrintEntries, Refusals)
{
    World world(types);
    // Taken from a world that works, so that in the calls below just the world or the number is at
    // fault.
    const VyrControlTable* const table = world.controlTable;
    EXPECT_EQ(vyrPrintPDU(nullptr, 1, &person), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrPrintPDU(&world, 1, nullptr), VYR_RC_BAD_ARGUMENT);
    // The table has values for 1 to 3. Negative numbers need a flag that isn't set here, and
    // INT32_MIN has no positive counterpart in 32 bits.
    for (const int pdu : {0, 4, 5, -1, INT32_MIN, INT32_MAX})
        EXPECT_EQ(vyrPrintPDU(&world, pdu, &person), VYR_RC_BAD_PDU_NUMBER) << pdu;
    EXPECT_EQ(printPDU(&world, 1, &person, nullptr), VYR_RC_NO_CONTROL_TABLE);
    EXPECT_EQ(printPDU(nullptr, 1, &person, table), VYR_RC_BAD_ARGUMENT);
    // The number is judged before the missing world: with 1 the same call is a bad argument, with
    // -1 a bad PDU number.
    EXPECT_EQ(printPDU(nullptr, -1, &person, table), VYR_RC_BAD_PDU_NUMBER);

    VyrGlobal notSetUp{};
    EXPECT_EQ(vyrPrintPDU(&notSetUp, 1, &person), VYR_RC_NO_CONTROL_TABLE);
    vyrInitRootContext(&notSetUp, table);
    EXPECT_NE(vyrPrintPDU(&notSetUp, 1, &person), 0);

    VyrBuf buffer{};
    EXPECT_EQ(vyrPrintPDUToBuffer(nullptr, 1, &person, &buffer), VYR_RC_BAD_ARGUMENT);
    // Zero is a bad argument here, while vyrPrintPDU answers it with a bad PDU number. The 5 below
    // gets the same code from both.
    EXPECT_EQ(vyrPrintPDUToBuffer(&world, 0, &person, &buffer), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrPrintPDUToBuffer(&world, 1, nullptr, &buffer), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrPrintPDUToBuffer(&world, 1, &person, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrPrintPDUToBuffer(&world, 5, &person, &buffer), VYR_RC_BAD_PDU_NUMBER);
    // The answer is a length, so 0 stands for failure; a printed text needs at least the octet for
    // its NUL.
    EXPECT_EQ(vyrDeterminePDUBufferLength(&world, 5, &person), 0u);
}

TEST_F(PrintEntries, PartsOfValues)
{
    World world(types);
    vyrSetUserPrint(&world, stdout, hear);
    // With this flag -2 selects the type of PDU 2, but prints it as part of a value: "Age : 5"
    // without "value", "::=" and a line end.
    vyrSetInternalFlags(&world, VYR_API_NEGATIVE_PDUS);
    const std::int32_t five = 5;
    EXPECT_EQ(vyrPrintPDU(&world, -2, &five), 0);
    EXPECT_EQ(vyrPrintPDU(&world, -3, &five), 0);
    EXPECT_EQ(heard, (std::vector<std::string>{"Age : 5", "INTEGER : 5"}));
}

TEST_F(PrintEntries, Buffers)
{
    World world(types);
    vyrSetUserPrint(&world, stdout, hear);
    EXPECT_EQ(wholeText(world, 1, &person), text);
    EXPECT_EQ(vyrDeterminePDUBufferLength(&world, 1, &person), text.size() + 1);

    // The text has 45 characters and needs 46 octets with its NUL. With 10 missing, 36 octets hold
    // the first 35 characters and a NUL, so even a cut text is terminated.
    for (const std::size_t missing : {0, 1, 10}) {
        std::vector<char> room(text.size() + 1 - missing, 'x');
        VyrBuf buffer{static_cast<std::uint32_t>(room.size()), reinterpret_cast<unsigned char*>(room.data())};
        EXPECT_EQ(vyrPrintPDUToBuffer(&world, 1, &person, &buffer), missing == 0 ? 0 : VYR_RC_BUFFER_TOO_SMALL);
        EXPECT_EQ(room.data(), text.substr(0, text.size() - missing));
    }
    char one[1] = {'x'};
    VyrBuf buffer{1, reinterpret_cast<unsigned char*>(one)};
    EXPECT_EQ(vyrPrintPDUToBuffer(&world, 1, &person, &buffer), VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_EQ(one[0], '\0');

    // Printing to a buffer bypasses the routine of the world, and the next call shows that the
    // routine is back in place afterwards.
    EXPECT_TRUE(heard.empty());
    vyrPrint(&world, "%d", 5);
    EXPECT_EQ(heard, std::vector<std::string>{"5"}) << "text goes where it went before";
}

TEST_F(PrintEntries, ABadPointerEndsTheCallOnly)
{
    World world(types);
    vyrSetUserPrint(&world, stdout, hear);
    vyrSetEncodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
    vyrSetDecodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
    // Not null, so it isn't taken for a missing value, but too low an address to be mapped, so
    // that reading it faults.
    person.name = reinterpret_cast<char*>(16);
    EXPECT_EQ(vyrPrintPDU(&world, 1, &person), VYR_RC_ACCESS_VIOLATION);
    EXPECT_EQ(heard.back(), "  name ") << "tells where the fault is";
    VyrBuf buffer{1, nullptr};
    EXPECT_EQ(vyrPrintPDUToBuffer(&world, 1, &person, &buffer), VYR_RC_ACCESS_VIOLATION);
    // Both calls ended inside the braces. An indentation left over from them would shift every
    // line of this text.
    person.name = ann;
    EXPECT_EQ(wholeText(world, 1, &person), text) << "the nesting begins anew";
}

} // namespace
} // namespace vyr::test

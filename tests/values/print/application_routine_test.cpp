// Types whose values the application prints itself.
#include <gtest/gtest.h>

#include <optional>

#include "tests/values/print/printed.hpp"

namespace vyr::test {
namespace {

// An empty optional means that the routine was called without a text, which differs from an empty
// text.
std::optional<std::string> shown; // to the application's routine

void show(VyrGlobal* world, const char* text)
{
    shown.reset();
    if (text) shown = text;
    // The angle brackets mark what the routine itself wrote, so a test can see its output in the
    // printed value.
    vyrPrint(world, "<%s>", text ? text : "none");
}

class PrintByApplication : public ::testing::Test
{
protected:
    // Attribute 4 alone is set, and its routine is number 0.
    static constexpr const char* name = "\x10\x40\x01Mine";
    // The cast merely hides the signature, as the table holds one pointer type for all routines;
    // show has to be called with the signature it was defined with.
    const VyrRoutine routines[2] = {nullptr, reinterpret_cast<VyrRoutine>(show)};

    // The text set before printing proves that the routine ran: were it not called, the output
    // would have to be "<never called>" to pass. An empty result thus means a call without text,
    // not a missing call.
    template <class T>
    std::optional<std::string> textOf(const Type& type, const T& value)
    {
        TableBuilder table;
        World world(table.pdu(type.named(name).as<T>()), vyrLinkOerReal);
        vyrInitUserFunctions(&world, routines);
        shown = "never called";
        const std::string text = printed(world, 1, &value);
        EXPECT_EQ(text, "<" + shown.value_or("none") + ">");
        return shown;
    }

    TableBuilder types;
};

TEST_F(PrintByApplication, GetsSimpleValuesAsText)
{
    const auto octets = [](std::string_view text) { return pointingTo<std::uint8_t>(text); };
    EXPECT_EQ(textOf(types.integer(), -5), "-5");
    EXPECT_EQ(textOf(types.integer(), std::uint64_t{UINT64_MAX}), "18446744073709551615");
    // An enumerated value arrives as its number, not as its name, and any boolean but 0 would be
    // TRUE by the usual rule, here 2.
    EXPECT_EQ(textOf(types.enumerated({{"red", 3}}), 3), "3");
    EXPECT_EQ(textOf(types.boolean(), std::uint8_t{2}), "TRUE");
    EXPECT_EQ(textOf(types.null(), std::uint8_t{0}), "NULL");
    EXPECT_EQ(textOf(types.real(), 1200.0), "12E2");
    EXPECT_EQ(textOf(types.octetString(), octets("\x0A\xFF")), "'0AFF'H");
    // With named bits the octet keeps its 8 bits; without names or a size the value 0 has no bits
    // at all.
    EXPECT_EQ(textOf(types.bitString().names({{"a", 0}}), std::uint8_t{0x80}), "'10000000'B");
    EXPECT_EQ(textOf(types.bitString(), std::uint8_t{0}), "''B");
    const std::uint8_t fixed[] = {0xAB, 0xC0};
    // The size cuts the 16 bits of 0xAB 0xC0 to 12, so the last four zeros are not shown.
    EXPECT_EQ(textOf(types.bitString().size(12), fixed), "'10101011 1100'B");
    EXPECT_EQ(textOf(types.objectIdentifier(), Varying<std::uint32_t, 2, std::uint16_t>{2, {2, 5}}), "{ 2 5 }");
    EXPECT_EQ(textOf(types.relativeOid(), octets("\x05")), "{ 5 }");
    // 7 milliseconds are written as ".007". In the next case an offset of -90 minutes becomes
    // "-0130", and a time with neither has no such endings.
    EXPECT_EQ(textOf(types.generalizedTime(), VyrTimeStruct{2024, 1, 2, 3, 4, 5, 7, 0, 0, 0}), "\"20240102030405.007\"");
    EXPECT_EQ(textOf(types.generalizedTime(), VyrTimeStruct{2024, 1, 2, 3, 4, 5, 7, -90, 0, 0}), "\"20240102030405.007-0130\"");
    EXPECT_EQ(textOf(types.utcTime(), VyrTimeStruct{24, 1, 2, 3, 4, 5, 0, 0, 0, 0}), "\"240102030405\"");
}

TEST_F(PrintByApplication, GetsCharactersAsText)
{
    // A control character is given by a pair of numbers, since it can't stand in a quoted string;
    // in the next case it splits the string into a list. Quotation marks within a string are
    // doubled.
    EXPECT_EQ(textOf(types.ia5String(), pointingTo("\t")), "{0,9}");
    EXPECT_EQ(textOf(types.ia5String(), pointingTo("A\tB")), R"({"A",{0,9},"B"})");
    EXPECT_EQ(textOf(types.ia5String(), pointingTo("")), R"("")");
    EXPECT_EQ(textOf(types.printableString(), pointingTo("a\"b")), R"("a""b")");
    EXPECT_EQ(textOf(types.utf8String(), pointingTo("caf\u00E9\n")), "\"caf\u00E9\n\"");
    // 0x263A is beyond the quoted characters and becomes four numbers, one for each octet: 0x26 is
    // 38 and 0x3A is 58.
    std::uint16_t bmp[] = {'"', 0x263A};
    EXPECT_EQ(textOf(types.bmpString(), Counted<std::uint16_t>{2, bmp}), R"({"""",{0,0,38,58}})");
    const std::string isLong(3000, 'x');
    EXPECT_EQ(textOf(types.ia5String(), pointingTo(isLong)), '"' + isLong + '"');
}

TEST_F(PrintByApplication, GetsHugeIntegersAsText)
{
    // The octets hold the number with the highest first, in two's complement unless isUnsigned is
    // set: 0x80 alone is 128 as a magnitude.
    const auto number = [&](std::string_view octets, bool isUnsigned = false) {
        const Type type = isUnsigned ? types.integer().magnitude() : types.integer();
        return textOf(type, pointingTo<std::uint8_t>(octets));
    };
    using namespace std::string_view_literals;
    EXPECT_EQ(number("\xFF\xFE"), "-2");
    EXPECT_EQ(number("\0\x80\0\0\0"sv), "2147483648");
    EXPECT_EQ(number("\xFF\x80\0\0\0"sv), "-2147483648");
    // The sv suffix is needed for the zero octets, at the first of which the literal would
    // otherwise end.
    EXPECT_EQ(number("\x01\0\0\0\0\0"sv), "0x010000000000");
    EXPECT_EQ(number("\xFF\0\0\0\0\0"sv), "0xff0000000000") << "-2^40";
    // The leading 0xFF is dropped because the next octet, 0x80, has the sign bit itself. In the
    // case before, the next octet is 0, so the 0xFF has to stay.
    EXPECT_EQ(number("\xFF\x80\0\0\0\0"sv), "0x8000000000");
    EXPECT_EQ(number("\x80", true), "128");
    EXPECT_EQ(number("\xFF\x80\0\0\0"sv, true), "0xff80000000");
    EXPECT_EQ(number(""), std::nullopt);
}

TEST_F(PrintByApplication, GetsNoTextOfOthers)
{
    // The routine runs for these too, but with a null pointer: lists, open types, times of this
    // kind and values that are absent have no text to offer.
    EXPECT_EQ(textOf(types.octetString(), static_cast<Node<Counted<std::uint8_t>>*>(nullptr)), std::nullopt);
    EXPECT_EQ(textOf(types.sequenceOf(types.integer()), Counted<std::int32_t>{}), std::nullopt);
    EXPECT_EQ(textOf(types.integer(), static_cast<std::int32_t*>(nullptr)), std::nullopt);
    EXPECT_EQ(textOf(types.openType(), VyrOpenTypeValue{}), std::nullopt);
    EXPECT_EQ(textOf(types.time(), const_cast<char*>("2024")), std::nullopt);
}

TEST_F(PrintByApplication, MarkedObjects)
{
    using Octets8 = Counted<std::uint8_t>;
    World world(types.pdu(types.octetString().with(VYR_TYPE_OBJECT_HANDLE).named(name).as<Octets8>()));
    vyrInitUserFunctions(&world, routines);
    std::uint8_t octets[] = {1, 2};
    char file[] = "/tmp/large";
    // The marks belong to a world, which has to exist before the values do, so textOf can't be
    // used here.
    const Octets8 inFile{2, static_cast<std::uint8_t*>(vyrMarkObj(&world, VYR_FILE, file))};
    const Octets8 inMemory{2, static_cast<std::uint8_t*>(vyrMarkObj(&world, VYR_MEMORY, octets))};
    // For an object in a file the routine gets the path; for one in memory it gets no text.
    EXPECT_EQ(printed(world, 1, &inFile), "</tmp/large>");
    EXPECT_EQ(printed(world, 1, &inMemory), "<none>");
    vyrFreeObjectStack(&world);
}

TEST_F(PrintByApplication, WithoutRoutines)
{
    World world(types.pdu(types.integer().named(name).as<std::int32_t>()));
    const std::int32_t five = 5;
    EXPECT_EQ(wholeText(world, 1, &five), "value Mine ::= 5\n");
}

TEST_F(PrintByApplication, WithoutMemory)
{
    World world(types.pdu(types.integer().named(name).as<std::int32_t>()));
    vyrInitUserFunctions(&world, routines);
    // The failing allocator is set after the routines, so the shortage concerns the printing
    // alone. Printing still returns 0, and the routine is called, but without the text.
    vyrSetUserMallocFreeRealloc(
        &world, [](VyrGlobal*, std::size_t) -> void* { return nullptr; }, nullptr, nullptr);
    const std::int32_t five = 5;
    shown = "never called";
    EXPECT_EQ(vyrPrintPDU(&world, 1, &five), 0);
    EXPECT_EQ(shown, std::nullopt);
}

} // namespace
} // namespace vyr::test

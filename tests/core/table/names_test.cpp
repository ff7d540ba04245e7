// Name strings with attributes, and the names of kinds.
#include <gtest/gtest.h>

#include "vyr/link.h"
#include "vyr/world_block.h"

namespace {

// User function n of the table below, as its number.
template <int n>
void numbered()
{
}

// A world with a few user functions at known numbers. It holds pointers into itself, so it is
// built in place and not copied.
struct Functions
{
    VyrRoutine table[256]{};
    VyrWorldBlock block{};
    VyrGlobal world{};

    Functions()
    {
        table[2] = numbered<2>;
        table[4] = numbered<4>;
        table[5] = numbered<5>;
        table[7] = numbered<7>;
        table[133] = numbered<133>;
        block.userFunctions = table;
        world.block = &block;
    }
};

TEST(NameString, PlainNameHasNoAttributes)
{
    const char* const name = "age";
    // Compares the addresses: a plain name is returned as it stands.
    EXPECT_EQ(name_of(name), name);
    EXPECT_STREQ(name_of(""), "");
    EXPECT_STREQ(name_of(nullptr), "<anonymous>");
    // vyrIsSetFlag must accept an empty and a null name too and answer 0.
    for (int16_t n = 0; n < 30; ++n) {
        EXPECT_EQ(vyrIsSetFlag(name, n), 0) << n;
        EXPECT_EQ(vyrIsSetFlag("", n), 0) << n;
        EXPECT_EQ(vyrIsSetFlag(nullptr, n), 0) << n;
    }
}

TEST(NameString, OneFunctionForAllAttributes)
{
    Functions functions;
    // The literal is split because the escape would take the a of age as another hex digit.
    const char* const name =
        "\x85"
        "age";
    EXPECT_STREQ(name_of(name), "age");
    EXPECT_TRUE(vyrIsSetFlag(name, 0));
    EXPECT_TRUE(vyrIsSetFlag(name, 31));
    // The single octet stands for whichever attribute is asked for, so 9 gives function 5.
    EXPECT_EQ(vyrGetUserFunction(&functions.world, name, 9), VyrRoutine{numbered<5>});
}

TEST(NameString, AttributesWithFunctionsOfTheirOwn)
{
    Functions functions;
    // Function numbers follow the attribute octets in the order of the set attributes: 133 for 0,
    // 2 for 2, 7 for 9 and 4 for 10. The 133 also covers a number above 127.
    const char* const name =
        "\x1A\x03"
        "\x81\x05"
        "\x02\x07\x04"
        "age"; // 0, 2, 9 and 10 are set
    EXPECT_STREQ(name_of(name), "age");
    // The twelfth element is left out and so is null, as attribute 11 is not set.
    const VyrRoutine expected[12] = {numbered<133>, nullptr, numbered<2>, nullptr,     nullptr,    nullptr,
                                     nullptr,       nullptr, nullptr,     numbered<7>, numbered<4>};
    for (int16_t n = 0; n < 12; ++n) {
        EXPECT_EQ(vyrIsSetFlag(name, n) != 0, expected[n] != nullptr) << n;
        EXPECT_EQ(vyrGetUserFunction(&functions.world, name, n), expected[n]) << n;
    }
}

TEST(NameString, AttributesInAThirdOctet)
{
    Functions functions;
    const char* const name =
        "\x11\x80\x40"
        "\x02\x07"
        "age"; // 3 and 11; the octet between says only that another follows
    EXPECT_STREQ(name_of(name), "age");
    for (int16_t n = 0; n < 30; ++n) EXPECT_EQ(vyrIsSetFlag(name, n) != 0, n == 3 || n == 11) << n;
    // Attribute 11 is the second one set, so the second function octet, 7, belongs to it.
    EXPECT_EQ(vyrGetUserFunction(&functions.world, name, 11), VyrRoutine{numbered<7>});
}

TEST(NameString, NothingFollowsAShortHeader)
{
    const char* const name =
        "\x0F\x01\x02\x03\x04"
        "age";
    EXPECT_STREQ(name_of(name), "age");
    // Attributes 0 to 3 are set; from 4 on the answer must be no, not something read from the
    // octets that follow.
    for (int16_t n = 0; n < 30; ++n) EXPECT_EQ(vyrIsSetFlag(name, n) != 0, n < 4) << n;
}

TEST(NameString, WorldWithoutFunctions)
{
    // The world has no block and so no table of functions; the answer is null, the same as without
    // a world.
    VyrGlobal world{};
    EXPECT_EQ(vyrGetUserFunction(&world,
                                 "\x85"
                                 "age",
                                 0),
              nullptr);
    EXPECT_EQ(vyrGetUserFunction(nullptr,
                                 "\x85"
                                 "age",
                                 0),
              nullptr);
}

TEST(TypeName, TellsTheStringType)
{
    // The kind decides first and subKind only refines it: INTEGER ignores 12, character strings go
    // by the number, and one without a name of its own, such as 28, falls back to Character
    // String.
    const struct
    {
        std::uint32_t kind, subKind;
        const char* name;
    } cases[] = {
        {VYR_KIND_INTEGER, 12, "INTEGER"},
        {VYR_KIND_CHAR_STRING_VARYING, 7, "ObjectDescriptor"},
        {VYR_KIND_CHAR_STRING_UNBND, 12, "UTF8String"},
        {VYR_KIND_CHAR_STRING_PAD, 18, "NumericString"},
        {VYR_KIND_CHAR_STRING_VARYING, 22, "IA5String"},
        {VYR_KIND_CHAR_STRING_LINK_NLLTRM, 24, "GeneralizedTime"},
        {VYR_KIND_CHAR_STRING_DLINK_UNBND, 27, "GeneralString"},
        {VYR_KIND_CHAR_STRING_NLLTRM, 36, "RELATIVE-OID-IRI"},
        {VYR_KIND_CHAR_STRING_VARYING, 28, "Character String"},
        {VYR_KIND_CHAR_STRING_VARYING, 0, "Character String"},
        {VYR_KIND_BMP_STRING, 30, "BMPString"},
        {VYR_KIND_BMP_STRING, 12, "UTF8String"},
        {VYR_KIND_UNIVERSAL_STRING, 22, "UniversalString"},
        {VYR_KIND_TIME, 14, "TIME"},
        {VYR_KIND_TIME, 31, "DATE"},
        {VYR_KIND_TIME, 34, "DURATION"},
        {VYR_KIND_TIME, 35, "TIME"},
        {VYR_KIND_OCTET_STRING_DLINK_VARYING, 0, "OCTET STRING"},
        {VYR_KIND_RELATIVE_OID_ENCODED, 0, "RELATIVE-OID"},
        {VYR_KIND_CONTAINING, 0, "Contents Constraint"},
        {52, 0, "not in use"},
        {VYR_KIND_SKIPPED, 0, "*SKIPPED*"},
        {4000, 0, "*SKIPPED*"},
    };
    for (const auto& c : cases) {
        VyrTypeEntry type{};
        type.kind = c.kind;
        type.subKind = c.subKind;
        EXPECT_STREQ(vyr_typename(&type), c.name) << c.kind << ' ' << c.subKind;
    }
}

TEST(TableLookup, AnswersWithinTheTable)
{
    VyrTypeEntry types[2]{};
    types[0].name =
        "\x85"
        "First";
    types[1].name = "Second";
    VyrControlTable table{};
    table.types = types;
    table.typeCount = 2;
    VyrGlobal world{};
    // No table is attached yet, so even index 0 has no name.
    EXPECT_EQ(vyrGetPDUName(&world, 0), nullptr);
    vyrInitRootContext(&world, &table);
    EXPECT_EQ(vyrGetPDUName(&world, 0), types[0].name) << "attributes included";
    EXPECT_STREQ(vyrGetPDUName(&world, 1), "Second");
    // The valid indexes are 0 and 1; 2 equals typeCount and is the first outside.
    EXPECT_EQ(vyrGetPDUName(&world, 2), nullptr);
    EXPECT_EQ(vyrGetPDUName(nullptr, 0), nullptr);
}

} // namespace

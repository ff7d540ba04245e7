/*
 * Tests the conversion of object identifiers between encoded octets and text, both dotted and in
 * braces, along with the relative kind. The helpers toText and toContents call a conversion with
 * no buffer, check what it says about the result, free the block and return a value that is easy
 * to compare. The fixture supplies the allocation routines, which can be made to fail. Other tests
 * bring their own buffers or wrong arguments and look at the codes directly.
 */
#include "vyr/oid.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include "vyr/memory.h"
#include "vyr/messages.h"
#include "vyr/world.h"

namespace vyr::test {
namespace {

using Octets = std::vector<std::uint8_t>;

// A world with nothing but the application's allocation routines.
class OidTest : public testing::Test
{
protected:
    OidTest()
    {
        // The lambdas capture nothing, so that they convert to function pointers. The switch for
        // failing allocations therefore sits in userVar of the world, which each allocation is
        // handed.
        manager_.getUserRoutines = [](VyrGlobal*, VyrUserMalloc* allocate, VyrUserFree* release, VyrUserRealloc*) {
            *allocate = [](VyrGlobal* world, std::size_t size) { return world->userVar ? nullptr : std::malloc(size); };
            *release = [](VyrGlobal*, void* block) { std::free(block); };
            return 0;
        };
        world.memMgr = &manager_;
    }

    void failAllocations() { world.userVar = 1; }

    // The text, or "code n".
    std::string toText(int (*convert)(VyrGlobal*, const VyrEncodedOid*, VyrBuf*), Octets contents)
    {
        const VyrEncodedOid oid{static_cast<std::uint16_t>(contents.size()), contents.data()};
        // With no buffer given, the conversion allocates one. The length of 7 is a wrong value on
        // purpose: success must replace it by the real length and failure by 0.
        VyrBuf text{7, nullptr};
        const int code = convert(&world, &oid, &text);
        std::string result = "code " + std::to_string(code);
        if (code == 0) {
            result = reinterpret_cast<const char*>(text.value);
            // The length includes the terminating zero: 4 for "0.6".
            EXPECT_EQ(text.length, result.size() + 1);
        } else {
            EXPECT_TRUE(text.length == 0 && !text.value);
        }
        vyrFree(&world, text.value);
        return result;
    }

    struct Contents
    {
        int code;
        Octets octets;
        friend bool operator==(const Contents&, const Contents&) = default;
    };
    Contents toContents(int (*convert)(VyrGlobal*, const char*, VyrEncodedOid*), const std::string& text)
    {
        VyrEncodedOid oid{7, nullptr};
        const int code = convert(&world, text.c_str(), &oid);
        const Contents result{code, {oid.value, oid.value + (oid.value ? oid.length : 0)}};
        // A block comes exactly with success, even for an empty result: "{ }" as a relative
        // identifier gives code 0, no octets and still a pointer.
        EXPECT_EQ(oid.value != nullptr, code == 0);
        vyrFree(&world, oid.value);
        return result;
    }

    VyrGlobal world{};

private:
    VyrMemMgrTable manager_{};
};

TEST_F(OidTest, ConvertsBothWays)
{
    const struct
    {
        Octets contents;
        std::string dotted;
        std::string value;
    } cases[] = {
        {{0x2A, 0x86, 0x48, 0x86, 0xF7, 0x0D}, "1.2.840.113549", "{ 1 2 840 113549 }"},
        {{0x06}, "0.6", "{ 0 6 }"},
        {{0x27}, "0.39", "{ 0 39 }"},
        {{0x4F}, "1.39", "{ 1 39 }"},
        {{0x50}, "2.0", "{ 2 0 }"},
        {{0x7F}, "2.47", "{ 2 47 }"},
        {{0x88, 0x37, 0x00}, "2.999.0", "{ 2 999 0 }"},
        {{0x00, 0x1A}, "0.0.26", "{ 0 0 26 }"},
        // The largest arc, alone and where 80 is added to it.
        {{0x2A, 0x81, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0x7F},
         "1.2.18446744073709551615",
         "{ 1 2 18446744073709551615 }"},
        {{0x82, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x4F}, "2.18446744073709551615", "{ 2 18446744073709551615 }"},
    };
    // The first two arcs share one number, 40 times the first plus the second: 0x4F is 79 and
    // gives 1.39, 0x50 is 80 and gives 2.0. Root 2 has no upper limit, so 2.999 becomes 1079,
    // which is 8 * 128 + 55 and is written as 0x88 0x37.
    for (const auto& [contents, dotted, value] : cases) {
        EXPECT_EQ(toText(vyrEncodedOidToDotVal, contents), dotted);
        EXPECT_EQ(toText(vyrEncodedOidToAsnVal, contents), value);
        EXPECT_EQ(toContents(vyrDotValToEncodedOid, dotted), (Contents{0, contents})) << dotted;
        EXPECT_EQ(toContents(vyrAsnValToEncodedOid, value), (Contents{0, contents})) << value;
    }
    // A relative identifier has no shared first number: 0x06 stays 6, and 0x88 0x37 is 1079 with
    // nothing taken off.
    const Octets relative{0x06, 0x88, 0x37};
    EXPECT_EQ(toText(vyrEncodedRelOidToDotVal, relative), "6.1079");
    EXPECT_EQ(toText(vyrEncodedRelOidToAsnVal, relative), "{ 6 1079 }");
    EXPECT_EQ(toContents(vyrDotValToEncodedRelOid, "6.1079"), (Contents{0, relative}));
    EXPECT_EQ(toContents(vyrAsnValToEncodedRelOid, "{ 6 1079 }"), (Contents{0, relative}));
}

TEST_F(OidTest, RefusesContentsThatAreNoIdentifier)
{
    // Code 5 stands for contents that are empty or break off within an arc, code 33 for a number
    // that is too large or too long. Ten octets of 0x80 before the last are borne, eleven are not.
    // Under root 2 the limit holds after 80 is taken off, so a final 0x4F passes in the test
    // above, where 0x50 fails here.
    const struct
    {
        Octets contents;
        std::string text;
    } cases[] = {
        {{}, "code 5"},
        {{0x2A, 0x86}, "code 5"},
        {{0x2A, 0x80, 0x80, 0x01}, "1.2.1"}, // octets that add nothing are borne, but not without end
        {{0x2A, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x01}, "1.2.1"},
        {{0x2A, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x01}, "code 33"},
        {{0x2A, 0x82, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x00}, "code 33"}, // 2^64
        {{0x82, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x50}, "code 33"},       // 2.2^64
        {{0x84, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x00}, "code 33"},
    };
    for (const auto& [contents, text] : cases) {
        EXPECT_EQ(toText(vyrEncodedOidToDotVal, contents), text) << testing::PrintToString(contents);
    }
}

TEST_F(OidTest, RefusesTextsThatAreNoIdentifier)
{
    const struct
    {
        const char* text;
        Contents expected;
    } cases[] = {
        {" {1}..2 . 840}{", {0, {0x2A, 0x86, 0x48}}}, // separators may stand anywhere
        {"01.002", {0, {0x2A}}},
        {"", {10, {}}},
        {"{ }", {10, {}}},
        {"1", {10, {}}},
        {"1.2x", {10, {}}},
        {"1.-2", {10, {}}},
        {"iso.2", {10, {}}},
        {"3.1", {33, {}}},
        {"1.40", {33, {}}},
        {"0.40", {33, {}}},
        {"0.0.0", {33, {}}},
        {"0.0.27", {33, {}}},
        {"1.0.0.0", {0, {0x28, 0x00, 0x00}}},
        {"2.18446744073709551616", {33, {}}},
        {"1.2.18446744073709551616", {33, {}}},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(toContents(vyrDotValToEncodedOid, text), expected) << text;
    // A relative identifier may be empty and is not bound by the rules for the roots.
    EXPECT_EQ(toContents(vyrAsnValToEncodedRelOid, "{ }"), (Contents{0, {}}));
    EXPECT_EQ(toContents(vyrAsnValToEncodedRelOid, "0.0.99"), (Contents{0, {0, 0, 99}}));
}

TEST_F(OidTest, KeepsWithinTheCallersBuffer)
{
    unsigned char contents[] = {0x2A, 0x86, 0x48};
    const VyrEncodedOid oid{sizeof contents, contents};
    char room[9] = "........";
    const auto convert = [&](std::uint32_t length) {
        VyrBuf text{length, reinterpret_cast<unsigned char*>(room)};
        const int code = vyrEncodedOidToDotVal(&world, &oid, &text);
        // The caller's length stays as it was, whether the text fits or is cut.
        EXPECT_EQ(text.length, length);
        return code;
    };
    // "1.2.840" needs 8 characters with its zero. Room for 4 gives "1.2" and code 1, and the dot
    // at index 4 shows that nothing was written beyond. This must be checked before the longer
    // conversions overwrite it.
    EXPECT_EQ(convert(4), 1);
    EXPECT_STREQ(room, "1.2");
    EXPECT_EQ(room[4], '.');
    EXPECT_EQ(convert(7), 1);
    EXPECT_STREQ(room, "1.2.84");
    EXPECT_EQ(convert(8), 0);
    EXPECT_STREQ(room, "1.2.840");

    unsigned char octets[4] = {9, 9, 9, 9};
    VyrEncodedOid out{2, octets};
    EXPECT_EQ(vyrDotValToEncodedOid(&world, "1.2.840", &out), 1);
    // Three octets are needed and two are offered, so the 9 behind them must survive. With room
    // for four, the length is set to the 3 in use.
    EXPECT_EQ(octets[2], 9);
    out.length = 4;
    EXPECT_EQ(vyrDotValToEncodedOid(&world, "1.2.840", &out), 0);
    EXPECT_EQ(out.length, 3);
    EXPECT_EQ(octets[3], 9);
}

TEST_F(OidTest, LongIdentifiersComeWhole)
{
    Octets contents{0x2A};
    std::string text = "1.2";
    // Both forms grow in step, one arc of 1079 at a time, up to 5001 octets.
    while (contents.size() < 5000) {
        contents.insert(contents.end(), {0x88, 0x37});
        text += ".1079";
    }
    EXPECT_EQ(toText(vyrEncodedOidToDotVal, contents), text);
    EXPECT_EQ(toContents(vyrDotValToEncodedOid, text), (Contents{0, contents}));
    // More octets than a VyrEncodedOid can count.
    while (text.size() < 250000) text += ".1079";
    EXPECT_EQ(toContents(vyrDotValToEncodedOid, text), (Contents{1, {}}));
}

TEST_F(OidTest, AnswersWrongUseAndMissingMemoryWithACode)
{
    unsigned char contents[] = {0x2A};
    const VyrEncodedOid oid{1, contents};
    const VyrEncodedOid hollow{1, nullptr};
    VyrBuf text{};
    VyrEncodedOid out{};
    EXPECT_EQ(vyrEncodedOidToDotVal(nullptr, &oid, &text), 6);
    EXPECT_EQ(vyrEncodedOidToDotVal(&world, nullptr, &text), 6);
    EXPECT_EQ(vyrEncodedOidToDotVal(&world, &oid, nullptr), 6);
    // A missing argument gives code 6, but contents without a pointer count as broken contents and
    // give 5.
    EXPECT_EQ(vyrEncodedOidToDotVal(&world, &hollow, &text), 5);
    EXPECT_EQ(vyrDotValToEncodedOid(nullptr, "1.2", &out), 6);
    EXPECT_EQ(vyrDotValToEncodedOid(&world, nullptr, &out), 6);
    EXPECT_EQ(vyrDotValToEncodedOid(&world, "1.2", nullptr), 6);

    // Failing can't be switched off again here, so this part comes last.
    failAllocations();
    EXPECT_EQ(toText(vyrEncodedOidToDotVal, {0x2A}), "code 8");
    EXPECT_EQ(toContents(vyrDotValToEncodedOid, "1.2"), (Contents{8, {}}));
}

} // namespace
} // namespace vyr::test

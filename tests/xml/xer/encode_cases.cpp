/*
 * Runs the collected cases and compares what the encoder writes with the expected text. For each
 * memory manager, run() builds a new world and sends every case through XER and then CXER.
 * xerText() turns a result or a failure into one string, so both are compared alike. Only a text
 * that matched goes on to the length checks, which take their buffer sizes from it.
 */
#include "tests/xml/xer/encode_cases.hpp"

#include <gmock/gmock.h>

#include "core/base/undo.hpp"
#include "tests/support/rules.hpp"

namespace vyr::test {
namespace {

// Uses the rules that xerText() has left set in the world. The text must not be empty, since
// length - 1 would wrap around.
void expectLength(World& world, int pdu, const void* value, const std::string& text)
{
    const auto length = static_cast<std::uint32_t>(text.size());
    std::vector<unsigned char> room(length);
    VyrBuf exact{length, room.data()};
    EXPECT_EQ(vyrEncode(&world, pdu, value, &exact), 0) << world.message();
    EXPECT_EQ(std::string(room.begin(), room.end()), text);
    VyrBuf tooSmall{length - 1, room.data()};
    EXPECT_EQ(vyrEncode(&world, pdu, value, &tooSmall), 1);

    // Later cases share this world, so the counting flag must not outlast this function.
    const Restore flags{world.encFlags, world.encFlags | DETERMINE_ENC_LENGTH};
    VyrBuf counted{};
    EXPECT_EQ(vyrEncode(&world, pdu, value, &counted), 0) << world.message();
    EXPECT_EQ(counted.length, length);
}

void expectOutcome(World& world, std::uint32_t rules, int pdu, const void* value, const XerCases::Outcome& expected, Line line)
{
    const testing::ScopedTrace trace{line.file, line.number, (rules == VYR_XER ? "XER: " : "CXER: ") + expected.text};
    const std::string text = xerText(world, rules, pdu, value);
    if (expected.code != 0) {
        EXPECT_THAT(text, testing::StartsWith("code " + std::to_string(expected.code) + ": "));
        EXPECT_THAT(text, testing::HasSubstr(expected.text));
        return;
    }
    // A mismatch returns here, as lengths taken from a wrong text would say nothing.
    ASSERT_EQ(text, expected.text);
    expectLength(world, pdu, value, text);
}

} // namespace

std::string xerText(World& world, std::uint32_t rules, int pdu, const void* value)
{
    // The empty buffer leaves the allocation to the encoder, so the result is copied and then
    // released through the same world.
    VyrBuf output{};
    vyrSetEncodingRules(&world, rules);
    if (const int code = vyrEncode(&world, pdu, value, &output)) return "code " + std::to_string(code) + ": " + world.message();
    const std::string text{reinterpret_cast<const char*>(output.value), output.length};
    vyrFreeBuf(&world, output.value);
    return text;
}

void XerCases::run(std::uint32_t flags, const std::function<void(World&)>& setUp)
{
    inAnyMemory([&] {
        if (testing::Test::HasFailure()) return; // would only be repeated
        World world{types, linkOf(rulesNamed("XER"), types)};
        vyrSetEncodingFlags(&world, flags | NO_XML_DECLARATION);
        if (setUp) setUp(world);
        for (const Case& one : cases_) {
            expectOutcome(world, VYR_XER, one.pdu, one.value, one.xer, one.line);
            expectOutcome(world, VYR_CXER, one.pdu, one.value, one.cxer, one.line);
        }
    });
}

} // namespace vyr::test

// The forms that only E-XER asks for. The others are tested through the XER encoder.
#include <gtest/gtest.h>

#include <cfloat>

#include "core/call/call.hpp"
#include "tests/support/world.hpp"
#include "xml/text/char_text.hpp"
#include "xml/text/number_text.hpp"
#include "xml/text/octet_text.hpp"

namespace vyr::test {
namespace {

// What is written, or the number of the message.
std::string written(const std::function<void(XmlWriter&)>& write)
{
    // The writer needs a world to run in, and a table with one BOOLEAN is enough; no value of that
    // type is encoded.
    TableBuilder t;
    World world{t.pdu(t.boolean().as<bool>()), vyrLinkBer};
    std::string text(400, '\0');
    // The blocks write straight into text, which therefore must not be resized before
    // finishDocument has told the length.
    OutputBlocks blocks{text.data(), static_cast<std::uint32_t>(text.size())};
    const auto work = [&](Call& call) {
        blocks.begin(call, true);
        XmlWriter out{world, blocks, 0};
        write(out);
        text.resize(static_cast<std::size_t>(out.finishDocument()));
    };
    const int code = runCall(
        world, {Registry::xerEncoder, Direction::encode}, 0, [&](Call& call) { work(call); },
        [&](Call&) { blocks.discard(world); });
    // Six characters hold the number with its severity letter, as in "E0175E", so one string
    // serves to compare both outcomes.
    return code == 0 ? text : world.message().substr(0, 6);
}

TEST(XmlText, FindsEverySpecialOctetWhereverItStands)
{
    for (std::size_t size = 1; size <= 34; ++size) {
        for (std::size_t at = 0; at < size; ++at) {
            for (int octet = 0; octet < 256; ++octet) {
                std::vector<std::uint8_t> text(size, 'x');
                text[at] = static_cast<std::uint8_t>(octet);
                // The range test must come first: strchr also finds the terminating null, so octet
                // 0 would otherwise count as one of the special characters.
                const bool isPlain = octet >= 0x20 && octet < 0x80 && !std::strchr("<>&\"", octet);
                ASSERT_EQ(isPlainText(text), isPlain) << octet << " at " << at << " of " << size;
            }
        }
    }
}

TEST(XmlText, StylesOfCharacters)
{
    const auto styled = [](std::string_view text, CharacterStyle style) {
        return written([&](XmlWriter& out) { writeCharacters(out, asOctets(text), false, style); });
    };
    // A parser turns a literal tab or line end in an attribute value into a space, so these are
    // written as character references.
    EXPECT_EQ(styled("\"\t\n\r", {.escapesQuote = true, .isAttribute = true}), "&quot;&#x9;&#xA;&#xD;");
    EXPECT_EQ(styled("\a", {.isAttribute = true}), "E0175E");
    EXPECT_EQ(styled("\a", {.refusesControls = true}), "E0175E");
    // A control character becomes an empty element, which an attribute cannot hold. The element
    // has to leave the default namespace, either by xmlns="" or, where a prefix is given, by that
    // prefix alone.
    EXPECT_EQ(styled("\a", {.leavesNamespace = true}), "<bel xmlns=\"\"/>");
    EXPECT_EQ(styled("\a", {.leavesNamespace = true, .controlPrefix = "c"}), "<c:bel/>");
}

TEST(XmlText, Base64)
{
    const auto base64 = [](std::string_view text, bool isUtf8) {
        return written([&](XmlWriter& out) { writeCharactersAsBase64(out, asOctets(text), isUtf8); });
    };
    for (const bool isUtf8 : {false, true}) { // RFC 4648 section 10
        EXPECT_EQ(base64("foob", isUtf8), "Zm9vYg==");
        EXPECT_EQ(base64("fooba", isUtf8), "Zm9vYmE=");
        EXPECT_EQ(base64("foobar", isUtf8), "Zm9vYmFy");
    }
    // The 48 zero octets give 64 times 'A'. Behind them 0xE9 is not yet UTF-8, so it is first
    // turned into C3 A9, which encodes as "w6k=".
    EXPECT_EQ(base64(std::string(48, '\0') + "\xE9", false), std::string(64, 'A') + "w6k=");
    // C0 80 is an overlong form of the null character and is refused when the text is said to be
    // UTF-8.
    EXPECT_EQ(base64("\xC0\x80", true), "E0120S");
    // The first is the euro sign, E2 82 AC in UTF-8; the second is a lone surrogate, which has no
    // UTF-8 form. A count of 1 stops before it, a count of 2 reaches it.
    const std::uint16_t wide[] = {0x20AC, 0xD800};
    const auto* const characters = reinterpret_cast<const std::uint8_t*>(wide);
    EXPECT_EQ(written([&](XmlWriter& out) { writeWideCharactersAsBase64(out, characters, 1, 2); }), "4oKs");
    EXPECT_EQ(written([&](XmlWriter& out) { writeWideCharactersAsBase64(out, characters, 2, 2); }), "E0175E");

    // One more than the 57 octets that fill a line of 76 characters, so the last octet gives
    // "/w==" on a line of its own once lines are broken.
    const std::vector<std::uint8_t> octets(58, 0xFF);
    EXPECT_EQ(written([&](XmlWriter& out) { writeBase64Lines(out, octets, 0); }), std::string(77, '/') + "w==");
    EXPECT_EQ(written([&](XmlWriter& out) { writeBase64Lines(out, octets, 4); }), "\n  " + std::string(76, '/') + "\n  /w==\n");
}

TEST(XmlText, FormsOfReals)
{
    // -DBL_MAX is finite, yet is expected as -INF.
    const std::pair<double, const char*> numbers[] = {
        {12.5, "12.5"}, {1E-5, "1E-05"}, {1E10, "1.0E10"}, {-2, "-2.0E0"}, {-DBL_MAX, "-INF"}};
    for (const auto& number : numbers)
        EXPECT_EQ(written([&](XmlWriter& out) { writeBinaryReal(out, number.first, 8, RealForm::modified); }), number.second);

    // Each text has its expected result in both forms, either output or a message number. 15E-3 is
    // normalized to 1.5E-2 in one and written out as 0.015 in the other, while minus zero and
    // NOT_A_NUMBER have no decimal form.
    const struct
    {
        const char *value, *modified, *decimal;
    } texts[] = {{"+1.50", "+1.50", "+1.50"}, {"15E-3", "1.5E-2", "0.015"},      {"-0.0", "-0.0", "E0243S"},
                 {"-0E1", "-0", "E0243S"},    {"NOT_A_NUMBER", "NaN", "E0244S"}, {"", "E0091E", "E0091E"}};
    for (const auto& text : texts) {
        EXPECT_EQ(written([&](XmlWriter& out) { writeDecimalReal(out, text.value, RealForm::modified); }), text.modified);
        EXPECT_EQ(written([&](XmlWriter& out) { writeDecimalReal(out, text.value, RealForm::decimal); }), text.decimal);
    }
}

} // namespace
} // namespace vyr::test

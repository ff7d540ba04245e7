/*
 * Checks the rules for names, URI references and the element names of control characters. Names
 * are tested against the exact fault reported, URIs only for being taken or refused, and control
 * names by converting there and back.
 */
#include "xml/text/xml_name.hpp"

#include <gtest/gtest.h>

#include "xml/text/control_names.hpp"

namespace vyr {
namespace {

TEST(XmlName, TellsWhatIsWrong)
{
    const struct
    {
        // An empty fault marks a good name. Broken UTF-8 is told apart from a complete character
        // that names may not contain, and a misplaced colon has faults of its own.
        std::string_view name;
        std::optional<Row> fault;
    } cases[] = {
        {"a:b", {}},
        {"_x-1.y", {}},
        {"\xC3\xA9t\xC3\xA9", {}},
        {"\xE4\xB8\x80", {}},
        {"a\xC2\xB7", {}},
        {"\xC2\xB7", Row::xmlBadNameCharacter}, // an Extender continues a name only
        {"a\xC3\x97", Row::xmlBadNameCharacter},
        {"", Row::xmlBadNameCharacter},
        {"1a", Row::xmlBadNameCharacter},
        {"a:1", Row::xmlBadNameCharacter},
        {"a b", Row::xmlBadNameCharacter},
        {"a@", Row::xmlBadNameCharacter},
        {"\xC1\x81", Row::xmlBadNameCharacter}, // an overlong "A"
        {"a\xF0\x90\x80\x80", Row::xmlBadNameCharacter},
        {"a\xA9", Row::xmlNameContinuationOctet},
        {"a\xC3", Row::xmlNameUnfinishedUtf8},
        {"\xE4\xB8z", Row::xmlNameUnfinishedUtf8},
        {":b", Row::xmlMissingPrefix},
        {"a:", Row::xmlMissingLocalPart},
        {"a:b:c", Row::xmlColonInLocalPart},
    };
    for (const auto& [name, fault] : cases) EXPECT_EQ(checkXmlName(name, Colon::afterPrefix), fault) << name;
    // Without prefixes even a well-placed colon is just a bad character.
    EXPECT_EQ(checkXmlName("a:b", Colon::never), Row::xmlBadNameCharacter);
    EXPECT_EQ(checkXmlName("ab", Colon::never), std::nullopt);
}

TEST(XmlName, UriReferences)
{
    // In "a/1:b" the colon comes after a slash and so ends no scheme; in "1a:b" it does, and a
    // scheme must begin with a letter.
    for (const char* uri : {"", "tag:x", "urn:a:", "x-1.+://h/p?q=%4a#f", "a/1:b", "relative"})
        EXPECT_TRUE(isValidUri(uri)) << uri;
    for (const char* uri : {":a", "a:", "1a:b", "a_b:c", "a b", "%4g", "a%4", "a#b#c", "a\"", "\xC3\xA9"})
        EXPECT_FALSE(isValidUri(uri)) << uri;
}

TEST(ControlNames, GoBothWays)
{
    // Runs past 0x1F, so that printable characters are seen to have no name that leads back to
    // them.
    for (std::uint8_t character = 0; character < 40; ++character) {
        const bool isText = character == '\t' || character == '\n' || character == '\r' || character >= ' ';
        EXPECT_EQ(controlCharacter(controlName(character)), isText ? std::nullopt : std::optional{character});
    }
    EXPECT_EQ(controlName(0x07), "bel");
    EXPECT_EQ(controlName(0x1C), "is4");
    EXPECT_EQ(controlCharacter("del"), std::nullopt);
}

} // namespace
} // namespace vyr

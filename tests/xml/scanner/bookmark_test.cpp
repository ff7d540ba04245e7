// Reading again.
#include "coder/decode/paused_input.hpp"
#include "tests/xml/scanner/scanner_cases.hpp"

namespace vyr::test {
namespace {

using xml::Bookmark;
using xml::Scanner;

// Holds what makes reading again difficult: an entity with an element and a nested entity inside,
// both kinds of line end, CDATA that ends in brackets, and a prefix that is declared again further
// in. The entity is used twice, once where p means urn:2 and once where it means urn:1.
const std::string document =
    "<!DOCTYPE a [<!ENTITY e 'x<p:f g=\"&h;\">&h;</p:f>y'><!ENTITY h 'i\nj'>]><a xmlns:p='urn:1'>\r\n"
    "<b xmlns:p='urn:2' c='1'>t<![CDATA[]]]]>&e;<p:d/></b>\r&e;<k xmlns='urn:3'><l/></k >\n<p:m/></a>";

// Up to so many steps, each with the position behind it.
std::string steps(Scanner& scanner, int count)
{
    std::string text;
    for (; count > 0 && scanner.depth() != 0; --count) {
        // The character is taken before next() moves on. Other items are both written and passed
        // by step().
        text += scanner.isCharacter() ? std::string{scanner.utf8()} : "";
        scanner.isCharacter() ? scanner.next() : void(text += step(scanner));
        // With the position in the text, a replay that delivers the right items at the wrong place
        // differs as well.
        text += "@" + std::to_string(scanner.position().line) + ":" + std::to_string(scanner.position().column);
    }
    return text;
}

TEST(XmlBookmark, WhatIsReadAgainIsTheSameFromAnyItemToAnyOther)
{
    inAnyMemory([] {
        ScannerWorld world;
        const Scanned straight =
            scan(world, document, [](Scanner& scanner) { return scanner.readProlog(), steps(scanner, 99); });
        ASSERT_EQ(straight.code, 0) << straight.text;
        // The document has about thirty items, so the last rounds set their bookmarks behind its
        // end, where steps() returns nothing.
        for (int before = 0; before < 36; ++before) {
            for (const int ahead : {0, 1, 2, 5, 12, 99}) {
                const auto work = [&](Scanner& scanner) {
                    scanner.readProlog();
                    std::string text = steps(scanner, before);
                    {
                        // Only the steps that are added to text count; the others are read ahead
                        // and taken back. With before = 3 and ahead = 5, items 1 to 3 are kept, 4
                        // to 8 are read and rewound, 4 is kept, 5 to 7 are read and rewound, and 5
                        // is kept. The second bookmark then starts at item 6.
                        Bookmark outer{scanner};
                        steps(scanner, ahead);
                        outer.rewind();
                        text += steps(scanner, 1);
                        Bookmark inner{scanner};
                        steps(scanner, 3);
                        inner.rewind();
                        text += steps(scanner, 1);
                    }
                    // This one begins while what the first has recorded is still being replayed.
                    Bookmark second{scanner};
                    steps(scanner, 7);
                    second.rewind();
                    return text + steps(scanner, 99);
                };
                EXPECT_EQ(scan(world, document, work).text, straight.text) << before << " " << ahead;
            }
        }
    });
}

TEST(XmlBookmark, LeadsOutOfAFailureInTheMiddleOfATag)
{
    const auto work = inContent([](Scanner& scanner) {
        xml::Tag& tag = scanner.tag();
        Bookmark bookmark{scanner};
        // The failure is expected, so the world's error routine is replaced for as long as this
        // object lives, and attempt() returns the code.
        const Restore silent{scanner.world().errorRoutine, failSilently};
        EXPECT_EQ(attempt([&] { rest(scanner); }), 5);
        bookmark.rewind();
        // The tag must be the same object again, with its attribute not yet used. The input breaks
        // off inside <f>, behind a declaration that binds p to urn:2, yet the tags read after the
        // rewind must resolve p to urn:1.
        EXPECT_EQ(&scanner.tag(), &tag);
        EXPECT_EQ(tag.attributes[0].state, xml::Attribute::State::unused);
        std::string text = step(scanner);
        text += step(scanner);
        return text + step(scanner);
    });
    expectScans(work, {{"<a><p:b xmlns:p='urn:1' c='2'><p:d/><p:e/></p:b><f xmlns:p='urn:2' xmlns='urn:3' <",
                        "<{urn:1}b c='2'><{urn:1}d/><{urn:1}e/>"}});
}

TEST(XmlBookmark, BringsBackAnEndTagThatFitsNothing)
{
    const auto work = inContent([](Scanner& scanner) {
        Bookmark bookmark{scanner};
        scanner.next();
        bookmark.rewind();
        // next() has moved on to </other> by then, so the name "first" can only come from what the
        // bookmark brought back.
        return std::string{scanner.tagName().text};
    });
    expectScans(work, {{"<a></first></other>", "first"}});
}

TEST(XmlBookmark, SurvivesAnInputThatIsClosedAndOpenedAgain)
{
    // Goes through the scanner to the input's handle, size and position, and has PausedInput
    // resume from them.
    const auto pause = [](Scanner& scanner) {
        scanner.lendInput([&](Input& input) {
            input.lend([&](void** handle, std::uint32_t* size, std::uint32_t* position) {
                return PausedInput{scanner.world(), handle, size, position}.resume();
            });
        });
    };
    const auto work = [&](Scanner& scanner) {
        scanner.readProlog();
        std::string text;
        while (scanner.depth() != 0) {
            Bookmark bookmark{scanner};
            // Each round reads up to four items ahead and keeps one. The input is paused both in
            // front of the rewind and behind it, so the recorded items must survive either way.
            steps(scanner, 4);
            pause(scanner);
            bookmark.rewind();
            pause(scanner);
            text += step(scanner);
        }
        return text;
    };
    inAnyMemory([&] {
        ScannerWorld world;
        const Scanned result = scan(world, document + "more", work);
        EXPECT_EQ(result.text, scan(world, document, transcript).text);
        // Neither reading ahead nor the pauses may take an octet of the "more" that follows the
        // root element.
        EXPECT_EQ(result.octetsRead, document.size());
    });
}

} // namespace
} // namespace vyr::test

// Characters, references, CDATA, comments, white space, and the positions that messages name.
#include "tests/support/block_manager.hpp"
#include "tests/xml/scanner/scanner_cases.hpp"

namespace vyr::test {
namespace {

using namespace std::string_literals;
using xml::Scanner;
using xml::WhiteSpace;

TEST(XmlContent, DeliversCharactersWhateverStandsForThem)
{
    // Line ends are normalized only where they stand literally: CR LF and a lone CR become one LF,
    // while &#13;&#10; stays CR LF. In "]]]]>" the first two brackets are content and the last two
    // belong to the end of the section.
    expectScans(transcript, {
                                {"<a>x&lt;&gt;&amp;&apos;&quot;y</a>", "<a>x<>&'\"y</>"},
                                {"<a>&#60;&#x3c;&#x3C;&#0065;&#x20AC;&#x10FFFF;</a>", "<a><<<A\xE2\x82\xAC\xF4\x8F\xBF\xBF</>"},
                                {"<a>&#59;x&#13;&#10;</a>", "<a>;x\r\n</>"},
                                {"<a>\xC2\x80\xE0\xA0\x80\xED\x9F\xBF\xF0\x90\x80\x80\x7F</a>",
                                 "<a>\xC2\x80\xE0\xA0\x80\xED\x9F\xBF\xF0\x90\x80\x80\x7F</>"},
                                {"<a>1\r\n2\r3\n\r\r\n4\t</a>", "<a>1\n2\n3\n\n\n4\t</>"},
                                {"<a>1<!-- a - b <c> -->2<!---->3</a>", "<a>123</>"},
                                {"<a>1<?p?>2<?p a>b ?"
                                 "?>3</a>",
                                 "<a>123</>"},
                                {"<a><![CDATA[<b>&amp;\r\n]]>x<![CDATA[]]></a>", "<a><b>&amp;\nx</>"},
                                {"<a><![CDATA[]x]]y]>]] ]]]]>z</a>", "<a>]x]]y]>]] ]]z</>"},
                            });
}

TEST(XmlContent, RefusesWhatIsNoCharacter)
{
    // An expectation that begins with "!" is a failure whose message must contain the rest. The
    // UTF-8 cases cover stray and missing continuation octets, forms longer than needed (C0 80 for
    // U+0000), surrogates (ED A0 80 for U+D800) and values above U+10FFFF (F4 90 80 80). The
    // reference &#4294967361; is 2^32 + 65, which would pass as "A" if the sum wrapped at 32 bits.
    // The document with a zero octet needs the s suffix, without which it would end there.
    expectScans(transcript, {
                                {"<a>\x01</a>", "!0196S: Illegal character in XML document: {0,0,0,1}"},
                                {"<a>\0</a>"s, "!0196S"},
                                {"<a>&#1;</a>", "!0196S"},
                                {"<a><![CDATA[\x1F]]></a>", "!0196S"},
                                {"<a>\x80</a>", "!0120S"},
                                {"<a>\xC3<b/></a>", "!0120S"},
                                {"<a>\xE2\x82", "!0120S"},
                                {"<a>\xC0\x80</a>", "!0120S"},
                                {"<a>\xE0\x9F\xBF</a>", "!0120S"},
                                {"<a>\xF0\x8F\xBF\xBF</a>", "!0120S"},
                                {"<a>\xED\xA0\x80</a>", "!0120S"},
                                {"<a>\xF4\x90\x80\x80</a>", "!0120S"},
                                {"<a>\xF8\x88\x80\x80\x80</a>", "!0120S"},
                                {"<a>&#;</a>", "!0190S"},
                                {"<a>&#x;</a>", "!0190S"},
                                {"<a>&#0;</a>", "!0190S"},
                                {"<a>&#x110000;</a>", "!0190S"},
                                {"<a>&#4294967361;</a>", "!0190S"},
                                {"<a>&#xD800;</a>", "!0190S"},
                                {"<a>&#xG;</a>", "!0189S: Illegal character in XML character reference: 'G'"},
                                {"<a>&#1a;</a>", "!0189S"},
                                {"<a>&#X41;</a>", "!0189S"},
                                {"<a>&#x41", "!0081S"},
                                {"<a>&;</a>", "!0192S"},
                                {"<a>&amp </a>", "!0192S"},
                                {"<a>& </a>", "!0248S"},
                                {"<a>&LT;</a>", "!0191S: Reference to unknown entity: 'LT'"},
                                {"<a>&p:q;</a>", "!0206S: Invalid character in a name: 'p:q'"},
                            });
    // nextAscii() reports an octet above 0x7F as an illegal character, 0196S, and not as broken
    // UTF-8, 0120S.
    expectScans(inContent([](Scanner& scanner) { return scanner.nextAscii(), ""; }), {{"<a>1\xF8</a>", "!0196S"}});
}

TEST(XmlContent, RefusesBrokenMarkup)
{
    // Two hyphens may stand in a comment only as part of its end, so "--->" is refused as well.
    // Input that ends too early has its own code inside CDATA, 0194S, while a comment gives the
    // general 0081S.
    expectScans(transcript, {
                                {"<a><!- x --></a>", "!0170E"},
                                {"<a><!-- a -- b --></a>", "!0170E"},
                                {"<a><!-- a ---></a>", "!0170E"},
                                {"<a><!-- a -", "!0081S"},
                                {"<a><![CDATE[]]></a>", "!0195S"},
                                {"<a><![CDATA x]]></a>", "!0195S"},
                                {"<a><![CDATA[x]", "!0194S"},
                                {"<a><![CDATA[x]]", "!0194S"},
                                {"<a><!DOCTYPE a></a>", "!0167E"},
                                {"<a><? x?></a>", "!0248S"},
                            });
    // The XML declaration looks like a processing instruction but is none, so it still passes with
    // this option.
    expectScans(transcript, {{"<a><?p?></a>", "!0280S"}, {"<?p?><a/>", "!0280S"}, {"<?xml version='1.0'?><a/>", "<a/>"}},
                {.options = xml::Options::refusesProcessingInstructions});
    expectScans(transcript, {{"<a><?p=1?></a>", "!0279S"}}, {.options = xml::Options::reportsComments});
}

ScannerWork inMode(WhiteSpace mode)
{
    return inContent([mode](Scanner& scanner) {
        std::string text;
        // The mode is set when the first character is already current. That is why the result for
        // drop below still begins with a tab, although later white space vanishes.
        scanner.setWhiteSpace(mode);
        for (; scanner.isCharacter(); scanner.nextInMode()) text += scanner.word();
        return text;
    });
}

TEST(XmlContent, TreatsWhiteSpaceAsTheModeSays)
{
    const std::string document = "<a>\t ab\t\ncd&#32;<!-- --> e  </a>";
    expectScans(inMode(WhiteSpace::keep), {{document, "\t ab\t\ncd  e  "}});
    expectScans(inMode(WhiteSpace::replace), {{document, "  ab  cd  e  "}});
    expectScans(inMode(WhiteSpace::drop), {{document, "\tabcde"}});
    expectScans(inMode(WhiteSpace::collapse), {
                                                  {document, " ab cd e "},
                                                  // The mode, and whether a space came last, outlast the end of an entity.
                                                  {"<!DOCTYPE a [<!ENTITY e 'b'>]><a>a &e; c</a>", "a b c"},
                                                  {"<!DOCTYPE a [<!ENTITY e 'b '>]><a>&e; \tc</a>", "b c"},
                                                  {"<a><![CDATA[]]  x]]></a>", "]] x"},
                                              });
}

TEST(XmlContent, ReadsAPushedTextAndGoesOnBehindIt)
{
    const auto pushing = [](xml::Syntax syntax) {
        return inContent([syntax](Scanner& scanner) {
            std::string text;
            {
                const xml::PushedText pushed{scanner, {"1\t&amp;&#9;<b/>", {7, 3}}, syntax};
                // The pushed text starts in front of its first item, so one next() is needed to
                // reach it.
                scanner.next();
                text = characters(scanner);
                if (scanner.isStartTag()) text += step(scanner);
                // The end of the pushed text shows as nothing, and the scanner does not run on
                // into the document by itself.
                EXPECT_TRUE(scanner.isNothing());
                EXPECT_EQ(scanner.position().line, 7u);
                // Positions count the text as written, not as delivered. The pushed text has 15
                // octets (1 + 1 + 5 + 4 + 4) and starts at column 3, which gives 18.
                EXPECT_EQ(scanner.position().column, 18u);
            }
            // By now the pushed text is gone, and the item that was current before it is current
            // again, so rest() delivers "xy" in full.
            return text + "|" + rest(scanner);
        });
    };
    expectScans(pushing(xml::Syntax::content), {{"<a>xy</a>", "1\t&\t<b/>|xy</>"}, {"<a></b>", "!name: 'b'"}});
    // With this syntax the same 15 octets are plain characters: references are not resolved and
    // <b/> is no tag.
    expectScans(pushing(xml::Syntax::characters), {{"<a></a>", "1\t&amp;&#9;<b/>|</>"}});
}

TEST(XmlContent, MessagesNameLineAndPosition)
{
    expectScans(transcript, {
                                {"<a>xy\x01", "!at line 1 position 6"},
                                {"<a>\r\n\r\n x\x01", "!at line 3 position 3"},
                                {"<a\r\n\r>\n<!--\n-->\x01", "!at line 5 position 4"},
                                {"<a>\n  <b></cd>", "!'cd'; check PDU at line 2 position 8"},
                                {"<a\n b='1\n2\x01'/>", "!at line 3 position 2"},
                                {"<!DOCTYPE a [\n<!ENTITY e 'x&#1;'>]>\n<a>&e;", "!at line 2 position 14"},
                                {"<!DOCTYPE a [<!ENTITY e '\n\n'>]><a>&e;\x01", "!at line 3 position 11"},
                                {"<a></" + repeated("n", 300) + ">", "!'" + repeated("n", 40) + "...'"},
                            });
    // Also those that are raised by code that knows no scanner.
    expectScans(inContent([](Scanner& scanner) -> std::string { raise(scanner.world(), Row::badUtf8); }),
                {{"\n<a>x", "!at line 2 position 4"}});

    ScannerWorld world;
    // A document may begin in the middle of something larger. The line stays 40, and the bad
    // character stands three octets behind the starting column: 10 + 3 = 13.
    world.block->errorLine = 40;
    world.block->errorColumn = 10;
    expectScan(world, {"<a>\x01", "!at line 40 position 13"}, transcript);
}

TEST(XmlContent, AFailedAttemptLeavesNoPosition)
{
    const auto work = inContent([](Scanner& scanner) -> std::string {
        {
            // The inner block puts the error routine back before the second failure, which must be
            // reported as usual.
            const Restore silent{scanner.world().errorRoutine, failSilently};
            EXPECT_EQ(attempt([&] { scanner.fail(Row::xmlEndTagMismatch, scanner.tag().name); }), 5);
        }
        characters(scanner);
        raise(scanner.world(), Row::badUtf8);
    });
    expectScans(work, {{"<a>x\ny</a>", "!at line 2 position 5"}});
}

// A socket would block, and the next message would lose its beginning.
TEST(XmlContent, ReadsNothingBehindTheRootElement)
{
    inAnyMemory([] {
        ScannerWorld world;
        // Only "<a>x</a >" may be read, which is 3 + 1 + 5 = 9 octets. The empty root element
        // below has 10.
        EXPECT_EQ(scan(world, "<a>x</a >\r\n<b/>", transcript).octetsRead, 9u);
        EXPECT_EQ(scan(world, "<a b='1'/><b/>", transcript).octetsRead, 10u);
    });
}

TEST(XmlContent, EveryCutDocumentAndEveryFailedAllocationEndsTheCall)
{
    // Combines a byte order mark, an XML declaration, a comment, a DTD with several kinds of
    // declaration, an entity with markup, CDATA and a two-octet character, so that cuts and failed
    // allocations fall into each of them.
    const std::string document =
        "\xEF\xBB\xBF<?xml version='1.0' encoding='UTF-8' standalone='no'?><!--c--><!DOCTYPE p:a PUBLIC 'p' 's' "
        "[<!ENTITY e '<b>&#65;</b>'><!ATTLIST a b CDATA '>'><!NOTATION n PUBLIC 'p'><?p?>]>"
        "<p:a xmlns:p='urn:p' p:b='&lt;'>&e;<![CDATA[]]]>\xC3\xA9</p:a>";
    inAnyMemory([&] {
        ScannerWorld world;
        expectScan(world, {document, "<{urn:p}a {urn:p}b='<'><b>A</>]\xC3\xA9</>"}, transcript);
        for (std::size_t size = 0; size < document.size(); ++size) {
            const int code = scan(world, document.substr(0, size), transcript).code;
            // A cut before the content starts is reported as input that is too short. A cut
            // directly behind the root's start tag gives code 5, and for later cuts any failure
            // will do.
            if (size <= document.find("&e;"))
                EXPECT_EQ(code, size == document.find("&e;") ? 5 : VYR_RC_INPUT_TOO_SHORT) << size;
            else
                EXPECT_NE(code, 0) << size;
        }
    });

    const BlockManager::InUse manager;
    BlockManager::inputBlock = 1;
    ScannerWorld world;
    // Lets the first allocation fail, then the second, and so on. failAt is back at 0 when the
    // failure has taken place, and the scan must then report it. Once the scan needs fewer
    // allocations than failing, failAt keeps its value, the scan must succeed and the loop ends.
    // The world is the same throughout, so each failure must leave it usable.
    for (long failing = 1; BlockManager::failAt == 0; ++failing) {
        BlockManager::failAt = failing;
        const int code = scan(world, document, transcript).code;
        EXPECT_EQ(code, BlockManager::failAt == 0 ? VYR_RC_OUT_OF_MEMORY : 0) << failing;
    }
    // The last round leaves its number behind, which would otherwise make an allocation fail in a
    // later test.
    BlockManager::failAt = 0;
}

} // namespace
} // namespace vyr::test

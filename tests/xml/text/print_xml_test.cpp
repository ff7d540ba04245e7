/*
 * Drives vyrPrintXML over text in memory and over chained blocks, and compares what the world
 * prints. Without indentation the text passes through almost unchanged; with it, markup is laid
 * out anew by depth. Further tests feed broken, very deep and very large input, and one lets the
 * encoder print its own output through a debug flag.
 */
#include <gmock/gmock.h>

#include "core/base/undo.hpp"
#include "core/model/held_data.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/support/rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

class PrintXml : public testing::Test
{
protected:
    // The text lies in memory of just its size, for the sanitizer.
    std::string printed(std::string_view text, bool isPretty)
    {
        const std::vector<char> exact(text.begin(), text.end());
        return printedBy(world, [&] { vyrPrintXML(&world, exact.data(), static_cast<std::uint32_t>(exact.size()), isPretty); });
    }

    // Must stand before world, which is built from it: members are initialized in the order of
    // declaration.
    TableBuilder t;
    World world{t.pdu(t.integer().named("N").as<std::int32_t>()), linkOf(rulesNamed("XER"), t)};
};

TEST_F(PrintXml, AsItIs)
{
    // The pair \r\n becomes one \n while a lone \r stays, and %s must come out as text, not act as
    // a format.
    EXPECT_EQ(printed("a%s\r\n\nb\rc\r", false), "a%s\n\nb\rc\r");
    const std::string line(5000, 'x');
    EXPECT_EQ(printed(line + "\n" + line.substr(0, 2048), false), line + "\n" + line.substr(0, 2048));
}

TEST_F(PrintXml, IndentedAnew)
{
    // Text before the first markup and anything from a second root on is dropped. A "]>" in quotes
    // does not end the DOCTYPE, white space between attributes shrinks but stays inside their
    // values, and an element that holds text gets no new lines within it.
    const std::pair<const char*, const char*> cases[] = {
        {"<?xml version=\"1.0\"?><r><a>1</a>   <b><c/></b\t></r>",
         "<?xml version=\"1.0\"?>\n<r>\n  <a>1</a>\n  <b>\n    <c/>\n  </b>\n</r>"},
        {"junk<!DOCTYPE r [<!ENTITY e \"]>\">]><r/><!-- c --><second/>", "<!DOCTYPE r [<!ENTITY e \"]>\">]>\n<r/>\n<!-- c -->"},
        {"<r\ta  =\n'x\t>' b=\"1\"\r\n/>", "<r a='x\t>' b=\"1\"/>"},
        {"<r><![CDATA[<a>]]>text\n</r>", "<r><![CDATA[<a>]]>text\n</r>"},
        {"<r><a>text\n</a></r>", "<r>\n  <a>text\n  </a>\n</r>"},
        {"no markup", ""},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(printed(text, true), expected);
}

TEST_F(PrintXml, SurvivesAnyText)
{
    // Takes each substring, so the text begins and breaks off inside every construct; here only
    // survival counts, not the output.
    const std::string whole = "<?x?><!DOCTYPE r [<!-- -->]>\r\n<r a='1'\t><![CDATA[]]></r></r><r";
    for (std::size_t start = 0; start < whole.size(); ++start)
        for (std::size_t size = 1; start + size <= whole.size(); ++size) printed(whole.substr(start, size), true);
    EXPECT_EQ(printed("<r><a b='", true), "<r>\n  <a b='");

    std::string deep;
    for (int i = 0; i < 200'000; ++i) deep += "<a>x";
    EXPECT_THAT(printed(deep, true), testing::StartsWith("<a>x<a>x"));
}

// Time or output in the square of the input would not end.
TEST_F(PrintXml, InProportionToTheText)
{
    // Only 16 octets are kept; adding what was missing gives the full length without storing it.
    const auto octetsPrinted = [&](const std::string& text) {
        char room[16];
        TextOut out{room};
        const PrintInto target{world, out};
        vyrPrintXML(&world, text.data(), static_cast<std::uint32_t>(text.size()), 1);
        return out.size() + out.missing();
    };
    std::string nested, spaced = "<r";
    for (int i = 0; i < 10'000; ++i) nested += "<a>";
    // Two more spaces at each of 10,000 levels would come to about 100 million octets; the limit
    // here is 3 million.
    EXPECT_LT(octetsPrinted(nested), 100 * nested.size());
    // Each "\t\ta" shrinks to " a": 2 + 300,000 * 2 + 1 = 600,003.
    for (int i = 0; i < 300'000; ++i) spaced += "\t\ta";
    EXPECT_EQ(octetsPrinted(spaced + ">"), 600'003u);
}

TEST_F(PrintXml, Chains)
{
    const auto block = [](const ObjectChain* next, std::string_view text) {
        return ObjectChain{
            next, {}, reinterpret_cast<const std::uint8_t*>(text.data()), static_cast<std::uint32_t>(text.size())};
    };
    // Declared from last to first, because each block takes the address of the one behind it.
    const ObjectChain third = block(nullptr, "<b><c/></b>"), second = block(&third, "\n\r"), first = block(&second, "<a>\r");
    VyrMemMgrTable chaining = *world.memMgr;
    chaining.chainKind = 4;
    chaining.testObj = [](VyrGlobal*, auto) -> decltype(chaining.testObj(nullptr, nullptr)) { return VYR_OBJECT_CHAIN; };
    chaining.getObj = [](VyrGlobal*, auto object) { return const_cast<void*>(object); };
    const Restore manager{world.memMgr, &chaining};
    // The \r that ends the first block and the \n that begins the second count as one line end.
    // Indentation is asked for in both calls, but only the single block gets it.
    EXPECT_EQ(printedBy(world, [&] { vyrPrintXML(&world, &first, 0, 1); }), "<a>\n\r<b><c/></b>\n");
    EXPECT_EQ(printedBy(world, [&] { vyrPrintXML(&world, &third, 0, 1); }), "<b>\n  <c/>\n</b>");
}

TEST_F(PrintXml, FromTheDebugFlags)
{
    vyrSetDebugFlags(&world, VYR_DEBUG_ENCODER_OUTPUT);
    EXPECT_EQ(printedBy(world, [&] { world.encode(VYR_CXER, std::int32_t{5}); }), "The encoder output:\n\n<N>5</N>\n");
}

} // namespace
} // namespace vyr::test

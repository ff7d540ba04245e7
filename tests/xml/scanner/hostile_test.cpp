// Documents that are made to cost much. Each would take minutes or gigabytes if its work were not bounded.
#include "tests/support/block_manager.hpp"
#include "tests/xml/scanner/scanner_cases.hpp"

namespace vyr::test {
namespace {

using xml::Scanner;

// Reads every item and keeps nothing.
std::string countTags(Scanner& scanner)
{
    std::size_t count = 0;
    // Stopping at nothing as well as at depth 0 lets a document whose elements are never closed
    // return its count instead of failing.
    for (scanner.readProlog(); scanner.depth() != 0 && !scanner.isNothing(); scanner.next()) {
        // Takes characters in runs, so long text does not cost one round of the loop per
        // character.
        if (scanner.isCharacter()) scanner.run();
        if (scanner.isStartTag()) count += 1 + scanner.tag().attributes.size();
        if (scanner.isEndTag()) scanner.closeElement(scanner.tag());
        // An empty element has no end tag that could close it, so it is discarded here.
        if (scanner.isStartTag() && scanner.tag().isEmpty) scanner.discardElement(scanner.tag());
    }
    return std::to_string(count);
}

// For example, numbered("<p", ":b/>", 2) gives "<p0:b/><p1:b/>".
std::string numbered(std::string_view before, std::string_view after, int count)
{
    std::string all;
    for (int number = 0; number < count; ++number) all.append(before).append(std::to_string(number)).append(after);
    return all;
}

// Eight levels with twenty references each.
std::string nestedEntities(std::string_view innermost)
{
    // Seven levels refer to the one below them, so a single &e8; expands to 20^7 = 1,280,000,000
    // uses of e1.
    std::string dtd = "<!DOCTYPE a [<!ENTITY e1 '" + std::string{innermost} + "'>";
    for (int level = 2; level <= 8; ++level)
        dtd += "<!ENTITY e" + std::to_string(level) + " '" + repeated("&e" + std::to_string(level - 1) + ";", 20) + "'>";
    return dtd + "]>";
}

TEST(XmlHostile, EntitiesEndAtTheBudget)
{
    ScannerWorld world;
    const std::string large = "<!DOCTYPE a [<!ENTITY e '" + repeated("x", 100'000) + "'>]>";
    // The innermost entity is empty here and yields no character at all, so the expansions
    // themselves must be charged. With 200 characters in it, as on the next line, the attribute
    // value would have 256 billion.
    expectScan(world, {nestedEntities("") + "<a>&e8;</a>", "!0197S"}, countTags);
    expectScan(world, {nestedEntities(repeated("x", 200)) + "<a b='&e8;'/>", "!0197S"}, countTags);
    // Without nesting, 100,000 references to 100,000 characters still make 10^10, and
    // captureContent() must stop before it has gathered them.
    expectScan(world, {large + "<a>" + repeated("&e;", 100'000) + "</a>", "!0197S"},
               [](Scanner& scanner) { return scanner.readProlog(), std::to_string(scanner.captureContent().size()); });
}

// A decoder measures the namespace of each name that it looks up, and copies that of each QName.
TEST(XmlHostile, UsesOfALongNamespaceNameEndAtTheBudget)
{
    ScannerWorld world;
    const auto document = [](const char* declaration, std::size_t length, const char* element) {
        return std::string{"<a "} + declaration + "='urn:" + std::string(length, 'x') + "'>" + repeated(element, 10'000) +
               "</a>";
    };
    // Ten thousand elements that each use a name of 100,000 octets come to about 10^9. With 1000
    // octets it is about ten million, which fits, and the count is then the root and its 10,000
    // children.
    expectScan(world, {document("xmlns", 100'000, "<b/>"), "!0197S"}, countTags);
    expectScan(world, {document("xmlns:p", 100'000, "<b p:c=''/>"), "!0197S"}, countTags);
    expectScan(world, {document("xmlns", 1000, "<b/>"), "10001"}, countTags);
}

TEST(XmlHostile, TheBudgetGrowsWithTheInputAndIsSpentForGood)
{
    const auto spend = [](std::uint64_t octets) {
        return [octets](Scanner& scanner) { return scanner.readProlog(), scanner.charge(octets), "spent"; };
    };
    // The budget is 64 MiB plus 100 for each octet read. "<a/>" has four octets, so 400 more can
    // be spent and 401 cannot; the spaces behind the root are not read and add nothing. "<ab/>"
    // has five octets and allows 500.
    expectScans(spend((64 << 20) + 400), {{"<a/>    ", "spent"}});
    expectScans(spend((64 << 20) + 401), {{"<a/>    ", "!0197S"}, {"<ab/>", "spent"}});

    const auto goOn = inContent([](Scanner& scanner) {
        xml::Bookmark bookmark{scanner};
        // The failure is caught, and the hundred characters read next would raise the limit by
        // 10,000. The budget must nevertheless stay overdrawn, and the scan must end with the
        // failure.
        EXPECT_NE(attempt([&] { scanner.charge((64 << 20) + 401); }), 0);
        characters(scanner);
        EXPECT_TRUE(scanner.isOverBudget());
        return bookmark.rewind(), "rewound";
    });
    expectScans(goOn, {{"<a>" + repeated("x", 100) + "</a>", "!0197S"}});
}

TEST(XmlHostile, NestedScannersShareTheBudget)
{
    ScannerWorld world;
    const auto work = [&](Scanner& outer) {
        outer.readProlog();
        Input empty{world};
        // Each charge of 40 MiB would fit on its own. The sum of 80 MiB exceeds the budget only
        // because what a scanner has spent still counts in its world after the scanner is gone.
        for (int count = 0; count < 2; ++count) Scanner{world, empty}.charge(40 << 20);
        return "spent";
    };
    expectScan(world, {"<a/>", "!0197S"}, work);
}

// Two tries at each of 64 levels.
void tryTwice(Scanner& scanner, int levels)
{
    // Each level reads what lies below it twice, so 64 levels would read the content 2^64 times.
    xml::Bookmark bookmark{scanner};
    for (int turn = 0; turn < 2; ++turn) {
        levels > 1 ? tryTwice(scanner, levels - 1) : scanner.skipContent();
        bookmark.rewind();
    }
}

TEST(XmlHostile, ReadingAgainEndsAtTheBudget)
{
    ScannerWorld world;
    const auto work = [](Scanner& scanner) { return scanner.readProlog(), tryTwice(scanner, 64), ""; };
    expectScan(world, {"<a>" + repeated("x", 10'000) + "</a>", "!0197S"}, work);
    // Here there is almost nothing to read again, so the rewinding itself must cost something, or
    // the tries would never end.
    expectScan(world, {"<a></a>", "!0197S"}, work);
}

TEST(XmlHostile, DeclarationsCopiedIntoEveryKeptElementEndAtTheBudget)
{
    ScannerWorld world;
    const auto work = [](Scanner& scanner) {
        // The callback does nothing, so the charge must come from forEachDeclaration() itself.
        // About 504,000 octets of names for each of 100,000 elements would make 50 billion.
        for (scanner.readProlog(); scanner.depth() != 0; step(scanner)) scanner.forEachDeclaration([](const auto&) {});
        return "";
    };
    const std::string declarations = numbered(" xmlns:p", "='urn:" + repeated("x", 500) + "'", 1000);
    expectScan(world, {"<a" + declarations + ">" + repeated("<b/>", 100'000) + "</a>", "!0197S"}, work);
}

TEST(XmlHostile, ManyNamesTakeLinearTime)
{
    static const VyrExerNamespace control[] = {{.name = "urn:c"}};
    const xml::ScannerSettings settings{.namespaces = control, .controlNamespace = control[0].name};
    constexpr int many = 100'000;
    std::string declarations;
    for (int number = 0; number < many; ++number)
        declarations += " xmlns:p" + std::to_string(number) + "='u:" + std::to_string(number) + "'";

    ScannerWorld world;
    // The attributes, prefixes and entities number 100,000 each. Comparing each with all those
    // before it would take about five billion steps. The expected count is the root plus 100,000
    // attributes or elements; namespace declarations are not counted.
    expectScan(world, {"<a xmlns:c='urn:c'" + numbered(" c:b", "=''", many) + "/>", "100001"}, countTags, settings);
    expectScan(world, {"<a" + declarations + ">" + numbered("<p", ":b/>", many) + "</a>", "100001"}, countTags);
    expectScan(
        world,
        {"<!DOCTYPE a [" + numbered("<!ENTITY e", " '<b/>'>", many) + "]><a>" + numbered("&e", ";", many) + "</a>", "100001"},
        countTags);
}

TEST(XmlHostile, AMillionOpenTagsNeedNoStack)
{
    ScannerWorld world;
    const std::string open = repeated("<a>", 1'000'000);
    expectScan(world, {open, "1000000"}, countTags);
    // discardElement() must look for the end tag and so fails when the input ends, while countTags
    // simply stops. Recursion would need a million frames in either case.
    expectScan(world, {open, "!0081S"}, [](Scanner& scanner) { return scanner.discardElement(scanner.readProlog()), ""; });
}

TEST(XmlHostile, ALongDocumentInBlocksNeedsNoMoreMemoryThanAShortOne)
{
    const BlockManager::InUse manager;
    BlockManager::inputBlock = 100;
    ScannerWorld world;
    const auto allocationsFor = [&](std::size_t count) {
        const auto work = inContent([](Scanner& scanner) {
            while (scanner.depth() != 0) {
                std::optional<xml::Bookmark> bookmark;
                // The bookmark lives for one round only, so what it has recorded can be given up
                // before the next. A document twenty times as long must therefore need exactly as
                // many allocations.
                if (!scanner.isEndTag()) bookmark.emplace(scanner);
                step(scanner);
            }
            return "";
        });
        const long before = BlockManager::allocations();
        expectScan(world, {"<a>" + repeated("<p:b xmlns:p='urn:1' c='&amp;'>text</p:b>", count) + "</a>", ""}, work);
        return BlockManager::allocations() - before;
    };
    EXPECT_EQ(allocationsFor(2000), allocationsFor(100));
}

} // namespace
} // namespace vyr::test

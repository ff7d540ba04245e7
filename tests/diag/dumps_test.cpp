/*
 * Captures what the dump functions print and compares it with the exact text. The helpers give
 * each dump a blank world, and the tests probe where runs of equal octets and long character data
 * begin to be shortened.
 */
#include "diag/harness/dumps.hpp"

#include <gmock/gmock.h>

#include "tests/support/printed_by.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using namespace std::string_literals;

std::string hexDump(std::string octets)
{
    VyrGlobal world{};
    const VyrBuf encoding{static_cast<std::uint32_t>(octets.size()), reinterpret_cast<unsigned char*>(octets.data())};
    return printedBy(world, [&] { harness::printHex(world, encoding); });
}

std::string xmlDump(std::string_view text)
{
    VyrGlobal world{};
    return printedBy(world, [&] { vyrPrintXmlEncodedMessage(&world, text.data(), static_cast<std::uint32_t>(text.size())); });
}

TEST(HarnessDumps, shortenRunsInLongEncodingsOnly)
{
    EXPECT_THAT(hexDump(std::string(1023, '\0')), testing::Not(testing::HasSubstr("length")));
    EXPECT_EQ(hexDump(std::string(2000, '\0')), "00...(length=2000)         \n");
    // The encoding has 1040 octets. A run of 13 is written out, while runs of 14 and 1000 shrink
    // to one octet and their length.
    EXPECT_EQ(hexDump(std::string(13, '\xAB') + std::string(14, '\x01') + "0123456789:" + std::string(1000, '\xFF') + "AB"),
              "ABABABAB ABABABAB ABABABAB AB01...(length=14)         30313233 34353637\n"
              "38393AFF...(length=1000)   4142\n");
}

TEST(HarnessDumps, showControlCharactersOfXml)
{
    // A literal lies in memory that can't be written.
    EXPECT_EQ(xmlDump({"<a>%s\t\0\x1B\r\n\xC3\xA9</a>\x07", 17}), "<a>%s\t\\x00\\x1B\r\n\xC3\xA9</a>\\x07");
    EXPECT_EQ(xmlDump(""), "");
}

TEST(HarnessDumps, cutLongCharacterDataButNoTag)
{
    // Exactly 1024 characters pass uncut. The second stretch has 1027 and loses its last three,
    // while the longer tag stays whole.
    const std::string data(1024, 'x');
    const std::string tag = "<a b='" + std::string(4500, 'y') + "'>";
    EXPECT_EQ(xmlDump(tag + data + "<b/>" + data + "z\x01z</a>"), tag + data + "<b/>" + data + "...</a>");
}

} // namespace
} // namespace vyr::test

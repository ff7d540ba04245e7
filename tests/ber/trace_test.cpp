// Traces of BER, DER and CER calls. Expected lines are worked out by hand from the values.
#include <gtest/gtest.h>

#include "tests/support/block_manager.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

struct Point
{
    std::int32_t x;
    Counted<char> label;
};

struct Record
{
    static constexpr std::uint8_t flagPresent = 0x80;
    std::uint8_t present;
    std::int32_t number; // [3] EXPLICIT
    std::uint8_t flag;
    Counted<Point> points;
};

class BerTraces : public testing::Test
{
protected:
    BerTraces()
    {
        const Type point = types.sequence<Point>(
            "Point", {types.field("x", types.integer(), &Point::x), types.field("label", types.ia5String(), &Point::label)});
        types.pdu(
            types.sequence<Record>("Record", {types.field("number", types.integer().explicitTag(3), &Record::number),
                                              types.field("flag", types.boolean(), &Record::flag).optional(Record::flagPresent),
                                              types.field("points", types.sequenceOf(point), &Record::points)}));
    }

    TableBuilder types;
    char label[3] = {'a', '\n', 'c'};
    Point points[2] = {{-1, {3, label}}, {300, {0, label}}};
    Record record{0, 5, 0, {2, points}};
};

constexpr const char* definite = R"(Record SEQUENCE: tag = [UNIVERSAL 16] constructed; length = 25
  number : tag = [3] constructed; length = 3
    INTEGER: tag = [UNIVERSAL 2] primitive; length = 1
      5
  points SEQUENCE OF: tag = [UNIVERSAL 16] constructed; length = 18
    Point SEQUENCE: tag = [UNIVERSAL 16] constructed; length = 8
      x INTEGER: tag = [UNIVERSAL 2] primitive; length = 1
        -1
      label IA5String: tag = [UNIVERSAL 22] primitive; length = 3
        "a?c"
    Point SEQUENCE: tag = [UNIVERSAL 16] constructed; length = 6
      x INTEGER: tag = [UNIVERSAL 2] primitive; length = 2
        300
      label IA5String: tag = [UNIVERSAL 22] primitive; length = 0
        ""
)";

constexpr const char* indefinite = R"(Record SEQUENCE: tag = [UNIVERSAL 16] constructed; length = indef
  number : tag = [3] constructed; length = indef
    INTEGER: tag = [UNIVERSAL 2] primitive; length = 1
      5
  EOC
  points SEQUENCE OF: tag = [UNIVERSAL 16] constructed; length = indef
    Point SEQUENCE: tag = [UNIVERSAL 16] constructed; length = indef
      x INTEGER: tag = [UNIVERSAL 2] primitive; length = 1
        -1
      label IA5String: tag = [UNIVERSAL 22] primitive; length = 3
        "a?c"
    EOC
    Point SEQUENCE: tag = [UNIVERSAL 16] constructed; length = indef
      x INTEGER: tag = [UNIVERSAL 2] primitive; length = 2
        300
      label IA5String: tag = [UNIVERSAL 22] primitive; length = 0
        ""
    EOC
  EOC
EOC
)";

TEST_F(BerTraces, showWhatIsEncodedAndDecoded)
{
    struct
    {
        std::uint32_t rules, flags;
        const char* expected;
    } constexpr cases[] = {
        {VYR_BER, DEFINITE, definite}, {VYR_BER, INDEFINITE, indefinite}, {VYR_DER, 0, definite}, {VYR_CER, 0, indefinite}};
    inAnyMemory([&] {
        World world(types, vyrLinkBer, vyrLinkDer, vyrLinkCer);
        for (const auto& c : cases) {
            SCOPED_TRACE(c.rules);
            vyrSetDecodingFlags(&world, DEBUGPDU);
            vyrSetEncodingFlags(&world, DEBUGPDU | c.flags);
            Octets octets;
            EXPECT_EQ(printedBy(world, [&] { octets = world.encode(c.rules, record); }), c.expected);
            EXPECT_EQ(printedBy(world, [&] { EXPECT_TRUE(world.decode<Record>(c.rules, octets)); }), c.expected);
            vyrSetEncodingFlags(&world, c.flags);
            vyrSetDecodingFlags(&world, 0);
            EXPECT_EQ(printedBy(world, [&] { EXPECT_TRUE(world.decode<Record>(c.rules, world.encode(c.rules, record))); }), "");
        }
    });
}

} // namespace
} // namespace vyr::test

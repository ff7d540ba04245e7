// OCTET STRING (SIZE (60..MAX)) (CONTAINING OCTET STRING): the length shows only when the contents are encoded.
#include "tests/support/for_all_rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using Bytes = Counted<std::uint8_t>;

struct Letter
{
    Contained<Bytes> text;
};

class ContainedSizes : public UnderRules
{
};

TEST_P(ContainedSizes, AreCheckedInBothDirections)
{
    TableBuilder t;
    t.flags(VYR_TABLE_CONSTRAINTS);
    const int contentsRules = rules().has(Rules::isXml) ? VYR_DER : -1; // an XML element has no length
    const Type text = t.containing(t.octetString().size(60, {}), t.octetString().as<Bytes>(), contentsRules);
    t.pdu(t.sequence<Letter>("Letter", {t.field("text", text, &Letter::text)}));
    World world{t, linkOf(rules(), t)};
    vyrLinkConstraint(&world);

    std::uint8_t octets[100] = {};
    for (const std::uint32_t length : {1u, 100u}) {
        SCOPED_TRACE(length);
        Bytes contents{length, octets};
        const Letter letter{{{}, &contents}};
        const int code = length == 1 ? VYR_RC_CONSTRAINT_VIOLATED : 0;
        vyrSetEncodingFlags(&world, rules().flags);
        world.encode(rules().number, letter);
        EXPECT_EQ(world.code(), code) << world.message();

        vyrSetEncodingFlags(&world, rules().flags | NOCONSTRAIN);
        const Octets unchecked = world.encode(rules().number, letter);
        if (!unchecked.failure.empty()) continue; // PER can't tell such a length
        world.decode<Letter>(rules().number, unchecked);
        EXPECT_EQ(world.code(), code) << world.message();
    }
}

INSTANTIATE_TEST_SUITE_P(, ContainedSizes, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

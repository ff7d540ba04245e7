// Additions and alternatives that a decoder has kept, sent on by other rules. The peer that sent them could choose their octets, so
// they must not turn into a known component.
#include "tests/support/for_all_rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

// SEQUENCE or SET { id [0] INTEGER OPTIONAL, ... }
struct Open
{
    std::uint8_t present;
    std::int32_t id;
    UnknownAdditions more;
};

// CHOICE { id [0] INTEGER, ... }
struct Choice
{
    std::uint16_t choice;
    union
    {
        std::int32_t id;
        UnknownAlternative unknown;
    };
};

// SEQUENCE { id [0] INTEGER OPTIONAL, either CHOICE { number [1] INTEGER, ... } }
struct Holder
{
    std::uint8_t present;
    std::int32_t id;
    Choice either;
};

class ForeignExtensions : public UnderRules
{
protected:
    ForeignExtensions()
    {
        const Type id = t.integer().implicitTag(0);
        t.withoutPduTags().pdus({
            t.sequence<Open>("Sequence", {t.field("id", id, &Open::id).optional(0x80), t.more(),
                                          t.unknown<Open>(&Open::more).present(0x40)}),
            t.set<Open>("Set", {t.field("id", id, &Open::id).optional(0x80), t.more(),
                                t.unknown<Open>(&Open::more).present(0x40)}),
            t.choice<Choice>("Choice", {t.field("id", id, &Choice::id), t.more(), t.unknown<Choice>(&Choice::unknown)}),
            t.sequence<Holder>("Holder", {t.field("id", id, &Holder::id).optional(0x80),
                                          t.field("either",
                                                  t.choice<Choice>("Either", {t.field("number", t.integer().implicitTag(1),
                                                                                      &Choice::id),
                                                                              t.more(), t.unknown<Choice>(&Choice::unknown)}),
                                                  &Holder::either)}),
        });
    }

    TableBuilder t;
};

TEST_P(ForeignExtensions, NeverPassForKnownComponents)
{
    if (rules().number == VYR_PER_ALIGNED || rules().number == VYR_PER_UNALIGNED) return; // additions have no names there
    const bool isXml = rules().has(Rules::isXml), isOer = rules().number == VYR_OER;
    World world{t, linkOf(rules(), t)};
    vyrSetEncodingFlags(&world, rules().flags);
    for (const bool isKnown : {true, false}) {
        SCOPED_TRACE(isKnown ? "the octets of a known component" : "others");
        const std::string xml = isKnown ? "<id>9</id>" : "<ie>9</ie>";
        Octets octets = isXml ? Octets(xml.data(), xml.size()) : hex(isKnown ? "80 01 09" : "85 01 09");
        Counted<std::uint8_t> encoding{static_cast<std::uint32_t>(octets.size()), octets.data()};
        std::uint8_t oneBit = 0x80;
        const UnknownAlternative unknown{isKnown ? 0x80u : 0x85u, encoding};
        const int code = isKnown ? VYR_RC_INVALID_ENCODING : 0;

        const Open open{0x40, 0, {{1, &oneBit}, {1, &encoding}}};
        for (const int pdu : {1, 2}) {
            world.encode(rules().number, open, pdu);
            EXPECT_EQ(world.code(), isOer ? 0 : code) << "PDU " << pdu; // OER goes by their number
        }
        world.encode(rules().number, Choice{2, {.unknown = unknown}}, 3);
        EXPECT_EQ(world.code(), code) << world.message();
        world.encode(rules().number, Holder{0, 0, {2, {.unknown = unknown}}}, 4);
        EXPECT_EQ(world.code(), isOer || isXml ? 0 : code) << world.message(); // there the CHOICE stands alone
    }
}

INSTANTIATE_TEST_SUITE_P(, ForeignExtensions, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

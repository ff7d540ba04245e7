// Additions, alternatives and deferred values that a decoder has kept, sent on by other rules. The peer that sent them could
// choose their octets, so they must not turn into another component.
#include "tests/support/for_all_rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

// SEQUENCE or SET { id [0] INTEGER OPTIONAL, ... }
struct Open
{
    // 0x80 stands for id and 0x40 for more, as the constructor of the fixture sets them.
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

// The tests name the PDUs by their order here: 1 is the SEQUENCE, 2 the SET, 3 the CHOICE and 4
// the SEQUENCE with a CHOICE inside. The three struct types have to match the fields described for
// them.
class ForeignExtensions : public UnderRules
{
protected:
    ForeignExtensions()
    {
        const Type id = t.integer().implicitTag(0);
        t.withoutPduTags().pdus({
            t.sequence<Open>("Sequence", {t.field("id", id, &Open::id).optional(0x80), t.more(),
                                          t.unknown<Open>(&Open::more).present(0x40)}),
            t.set<Open>("Set",
                        {t.field("id", id, &Open::id).optional(0x80), t.more(), t.unknown<Open>(&Open::more).present(0x40)}),
            t.choice<Choice>("Choice", {t.field("id", id, &Choice::id), t.more(), t.unknown<Choice>(&Choice::unknown)}),
            t.sequence<Holder>("Holder",
                               {t.field("id", id, &Holder::id).optional(0x80),
                                t.field("either",
                                        t.choice<Choice>("Either", {t.field("number", t.integer().implicitTag(1), &Choice::id),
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
    // In BER, 80 01 09 is [0] with the number 9, just what id would look like, and must be
    // refused. 85 01 09 has the tag [5], which no type here lists, and must pass. The XML names id
    // and ie play the same parts.
    for (const bool isKnown : {true, false}) {
        SCOPED_TRACE(isKnown ? "the octets of a known component" : "others");
        const std::string xml = isKnown ? "<id>9</id>" : "<ie>9</ie>";
        Octets octets = isXml ? Octets(xml.data(), xml.size()) : hex(isKnown ? "80 01 09" : "85 01 09");
        // This only points to octets, which therefore has to live until the last encoding of the
        // round.
        Counted<std::uint8_t> encoding{static_cast<std::uint32_t>(octets.size()), octets.data()};
        std::uint8_t oneBit = 0x80;
        const UnknownAlternative unknown{isKnown ? 0x80u : 0x85u, encoding};
        const int code = isKnown ? VYR_RC_INVALID_ENCODING : 0;

        // Only the bit for more is set, so id is absent. The additions are a bit string of one
        // bit, which is set, and a list of one encoding. If 80 01 09 were copied, a receiver would
        // find an id that the sender never set.
        const Open open{0x40, 0, {{1, &oneBit}, {1, &encoding}}};
        for (const int pdu : {1, 2}) {
            world.encode(rules().number, open, pdu);
            EXPECT_EQ(world.code(), isOer ? 0 : code) << "PDU " << pdu; // OER goes by their number
        }
        // The type has one known alternative, so 2 selects the unknown one.
        world.encode(rules().number, Choice{2, {.unknown = unknown}}, 3);
        EXPECT_EQ(world.code(), code) << world.message();
        // The CHOICE adds no tag of its own, so its alternative lies directly among the components
        // of the SEQUENCE. With the outer id absent, an alternative tagged 80 would be taken for
        // it.
        world.encode(rules().number, Holder{0, 0, {2, {.unknown = unknown}}}, 4);
        EXPECT_EQ(world.code(), isOer || isXml ? 0 : code) << world.message(); // there the CHOICE stands alone
    }
}

// SEQUENCE { id [0] INTEGER OPTIONAL, late Text OPTIONAL, after [2] INTEGER OPTIONAL }
struct Deferring
{
    // In the order of the components, the bits are 0x80, 0x40 and 0x20.
    std::uint8_t present;
    std::int32_t id;
    VyrOpenTypeValue late;
    std::int32_t after;
};

TEST_P(ForeignExtensions, DeferredValuesStayInTheirPlace)
{
    const bool isExer = rules().number == VYR_EXER;
    if (!isExer && !rules().has(Rules::hasTags)) return; // there nothing that is kept brings its own tag
    for (const bool isImplicit : {false, true}) {
        SCOPED_TRACE(isImplicit ? "[1] IMPLICIT Text" : "Text");
        TableBuilder types;
        types.withoutPduTags();
        const auto text = types.deferred(types.octetString().named("Text").as<Counted<std::uint8_t>>());
        const auto number = [&](int tag) { return types.integer().implicitTag(tag); };
        types.pdu(types.sequence<Deferring>(
            "Deferring", {types.field("id", number(0), &Deferring::id).optional(0x80),
                          types.field("late", isImplicit ? text.implicitTag(1) : text, &Deferring::late).optional(0x40),
                          types.field("after", number(2), &Deferring::after).optional(0x20)}));
        World world{types, linkOf(rules(), types)};
        // The flag is taken out of whatever the rules bring, so the codes expected below don't
        // depend on it.
        vyrSetEncodingFlags(&world, rules().flags & ~std::uint32_t{VYR_CHECK_STORED_XML});
        // Encodes a value in which only late is present, and that only as stored octets, with
        // nothing decoded. E-XER takes the first argument, the other rules the second.
        const auto codeFor = [&](std::string_view xml, const char* ber) {
            const Octets octets = isExer ? Octets(xml.data(), xml.size()) : hex(ber);
            Deferring value{0x40, 0, {}, 0};
            value.late.length = static_cast<std::uint32_t>(octets.size());
            value.late.encoding = const_cast<std::uint8_t*>(octets.data());
            world.encode(rules().number, value);
            return world.code();
        };
        EXPECT_EQ(codeFor("<late>09</late>", "04 01 09"), 0) << world.message();
        // The stored octets hold a second value behind the first: 82 01 09 is [2] with the number
        // 9. Copied whole, it would arrive as the component after, although its present bit is
        // clear.
        EXPECT_EQ(codeFor("<late>09</late><after>9</after>", "04 01 09 82 01 09"), VYR_RC_INVALID_ENCODING);
        if (!isExer && isImplicit) continue; // the tag is replaced
        // Here the stored octets are one complete value but carry the tag or name of id, which
        // comes before late and is absent, so a receiver would take them for id.
        EXPECT_EQ(codeFor("<id>9</id>", "80 01 09"), VYR_RC_INVALID_ENCODING);
    }
}

INSTANTIATE_TEST_SUITE_P(, ForeignExtensions, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

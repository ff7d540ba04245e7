// The recipe of docs/security.md works, and its traps are as it describes them.
#include "tests/docs/weather_world.hpp"
#include "tests/support/for_all_rules.hpp"
#include "tests/support/sweep.hpp"

namespace vyr::test {
namespace {

// Decodes with a sweep's world, and returns the code.
int codeOf(SweepWorld& world, int pdu, const Octets& input)
{
    void* value = nullptr;
    const int code = world.decodeInto(pdu, input, value);
    if (value) vyrFreePDU(&world, pdu, value);
    return code;
}

// Two PDUs with different tags.
struct TwoPdus
{
    TableBuilder t;
    const int number = t.requirePdu(t.integer().named("Number").as<std::int32_t>());
    const int octets = t.requirePdu(t.octetString().named("Octets").as<Counted<std::uint8_t>>());
    World world{t, vyrLinkBer};
};

TEST(Recipe, acceptsOneWholeMessage)
{
    for (const std::uint32_t rules : nineRules) {
        SCOPED_TRACE(rules);
        WeatherWorld world{rules};
        const Octets message = world.encode(fullReport);
        for (int time = 0; time < 2; ++time) {
            ASSERT_EQ(world.decodeByRecipe(message), 0) << vyrGetErrMsg(&world);
            EXPECT_EQ(vyrCmpValue(&world, Report_PDU, &fullReport, world.decoded()), 0);
        }
        EXPECT_EQ(world.decode(message + hex("41")), 0);
        EXPECT_EQ(world.decodeByRecipe(message + hex("41")), VYR_RC_INVALID_ENCODING);
        EXPECT_EQ(world.decoded(), nullptr);
        EXPECT_NE(world.decodeByRecipe(Octets{message.data(), message.size() - 1}), 0);
        EXPECT_EQ(world.decodeByRecipe(message + Octets(64 * 1024, ' ')), VYR_RC_LIMIT_EXCEEDED);
    }
}

TEST(Recipe, refusesAnotherPdu)
{
    TwoPdus pdus;
    Octets input = hex("04 01 05");
    EXPECT_EQ(pdus.world.decode<std::int32_t>(VYR_BER, input, pdus.number).pdu(), pdus.octets);

    void* value = nullptr;
    EXPECT_EQ(decodeUntrusted(&pdus.world, pdus.number, bufferOf(input), &value), VYR_RC_INVALID_ENCODING);
    EXPECT_EQ(value, nullptr);
}

TEST(Recipe, limitsTheMemoryOfAValue)
{
    TableBuilder t;
    const int pdu = t.requirePdu(t.sequenceOf(t.null()).named("Nulls").as<Counted<std::uint8_t>>());
    World world{t, vyrLinkPer};
    Octets input = Octets(8, 0xC4) + hex("00"); // eight fragments of 64K elements
    EXPECT_TRUE(world.decode<Counted<std::uint8_t>>(VYR_PER_UNALIGNED, input));

    void* value = nullptr;
    EXPECT_EQ(decodeUntrusted(&world, pdu, bufferOf(input), &value), VYR_RC_BUFFER_TOO_SMALL);
}

// On a bare socket: from the first octets if the length is definite, else by decoding as octets arrive.
TEST(Recipe, findsTheEndOfABerMessage)
{
    WeatherWorld world{VYR_BER};
    for (const std::uint32_t flags : {0, INDEFINITE}) {
        SCOPED_TRACE(flags);
        const Octets message = world.encode(fullReport, flags);
        Octets start{message.data(), 2};
        const VyrBuf buffer = bufferOf(start);
        EXPECT_EQ(vyrDetermineMessageLength(&world, &buffer), flags ? 0 : message.size());
        for (std::size_t length = 1; length < message.size(); ++length)
            EXPECT_EQ(world.decode(Octets{message.data(), length}), VYR_RC_INPUT_TOO_SHORT) << length;
        EXPECT_EQ(world.decode(message + message), 0);
        EXPECT_EQ(vyrGetBytesReadByDecoder(&world), message.size());
    }
}

TEST(Traps, eachDecodeOverwritesTheMemoryLimit)
{
    TwoPdus pdus;
    World& world = pdus.world;
    const auto decodes = [&](const Octets& input) { return bool{world.decode<Counted<std::uint8_t>>(VYR_BER, input)}; };
    vyrSetDecodingFlags(&world, RESTRAIN);
    vyrSetDecodingLength(&world, 1000);
    EXPECT_TRUE(decodes(hex("04 01 00")));
    EXPECT_FALSE(decodes(hex("04 64") + Octets(100, 0)));
    EXPECT_EQ(world.code(), VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_EQ(vyrGetDecodingLength(&world), 0u);
    EXPECT_FALSE(decodes(hex("04 01 00")));
}

TEST(Traps, derAndCerAreDecodedAsBer)
{
    const Octets der = hex("30 08 13 01 41 30 03 02 01 00");
    const std::pair<const char*, Octets> others[] = {
        {"an indefinite length", hex("30 80 13 01 41 30 03 02 01 00 00 00")},
        {"a length in the long form", hex("30 81 08 13 01 41 30 03 02 01 00")},
        {"a constructed string", hex("30 0A 33 03 04 01 41 30 03 02 01 00")},
        {"a component that equals its DEFAULT", hex("30 0B 13 01 41 0A 01 00 30 03 02 01 00")},
        {"an unknown addition", hex("30 0B 13 01 41 30 03 02 01 00 83 01 FF")},
    };
    for (const std::uint32_t rules : {VYR_DER, VYR_CER}) {
        WeatherWorld world{rules};
        const auto acceptsAsCanonical = [&](Octets input) {
            EXPECT_EQ(world.decodeByRecipe(input), 0) << vyrGetErrMsg(&world);
            return isCanonical(&world, Report_PDU, world.decoded(), bufferOf(input)) != 0;
        };
        EXPECT_EQ(acceptsAsCanonical(der), rules == VYR_DER);
        for (const auto& [what, octets] : others) EXPECT_FALSE(acceptsAsCanonical(octets)) << what;
    }
}

TEST(Traps, utf8IsCheckedForItsStructureOnly)
{
    TableBuilder t;
    t.flags(VYR_TABLE_CONSTRAINTS).requirePdu(t.utf8String().named("Text").as<Counted<char>>());
    World world{t, vyrLinkBer, vyrLinkConstraint};
    vyrSetDecodingFlags(&world, STRICT_ENCODING_DECODING_RULES);
    EXPECT_FALSE(world.decode<Counted<char>>(VYR_BER, hex("0C 02 C3 28")));
    for (const char* const input : {"0C 02 C0 AF", "0C 03 ED A0 80", "0C 05 F8 88 80 80 80", "0C 03 41 00 42"})
        EXPECT_TRUE(world.decode<Counted<char>>(VYR_BER, hex(input))) << input << ": " << world.message();
}

TEST(Traps, oerDoesNotCheckUtf8)
{
    TableBuilder t;
    t.flags(VYR_TABLE_CONSTRAINTS).requirePdu(t.utf8String().named("Text").as<Counted<char>>());
    World world{t, linkOf(rulesNamed("OER"), t), vyrLinkConstraint};
    EXPECT_TRUE(world.decode<Counted<char>>(VYR_OER, hex("02 C3 28"))) << world.message();
}

TEST(Traps, unknownAlternativesLeaveNoSelector)
{
    struct Either
    {
        std::uint16_t choice;
        std::int32_t number;
    };
    const std::string_view xml = "<Either><b>5</b></Either>";
    const std::pair<const char*, Octets> inputs[] = {{"BER", hex("81 01 05")},
                                                     {"UPER", hex("80 02 01 05")},
                                                     {"OER", hex("81 02 01 05")},
                                                     {"XER", Octets{xml.data(), xml.size()}}};
    for (const auto& [name, input] : inputs) {
        TableBuilder t;
        const int pdu =
            t.requirePdu(t.choice<Either>("Either", {t.field("a", t.integer().implicitTag(0), &Either::number), t.more()}));
        t.flags(VYR_TABLE_PDU_BEFORE_TAG);
        World world{t, linkOf(rulesNamed(name), t)};
        const auto either = world.decode<Either>(rulesNamed(name).number, input, pdu);
        ASSERT_TRUE(either) << name << ": " << world.message();
        EXPECT_EQ(either->choice, 0) << name;
    }
}

TEST(Traps, extensibleListsAreCutAtTheirBound)
{
    using Pair = Varying<std::int32_t, 2>;
    const std::string_view xml = "<Pair><n>1</n><n>2</n><n>3</n></Pair>";
    const std::pair<const char*, Octets> inputs[] = {{"BER", hex("30 09 02 01 01 02 01 02 02 01 03")},
                                                     {"XER", Octets{xml.data(), xml.size()}}};
    for (const auto& [name, input] : inputs) {
        TableBuilder t;
        t.requirePdu(t.sequenceOf(t.integer(), "n").size(1, 2).extensible().named("Pair").as<Pair>());
        World world{t, linkOf(rulesNamed(name), t)};
        const auto pair = world.decode<Pair>(rulesNamed(name).number, input);
        ASSERT_TRUE(pair) << world.message();
        EXPECT_EQ(pair->count, 2u) << name;
    }
}

class TrapsOfAllRules : public UnderRules
{
protected:
    TrapsOfAllRules() { t.automaticTags().flags(VYR_TABLE_CONSTRAINTS | VYR_TABLE_PDU_BEFORE_TAG); }

    TableBuilder t;
};

TEST_P(TrapsOfAllRules, decodersIgnoreStrictConstraintChecking)
{
    const int pdu = t.requirePdu(t.integer().range(0, 7).extensible().named("Small").as<std::int32_t>());
    const Sweep sweep{t, rules(), {}, 0, STRICT_CONSTRAINT_CHECKING};
    SweepWorld world{sweep};
    vyrLinkConstraint(&world);
    const std::int32_t outsideTheRoot = 8;
    EXPECT_EQ(codeOf(world, pdu, world.encoded(pdu, &outsideTheRoot)), 0) << world.message();
    EXPECT_EQ(vyrCheckConstraints(&world, pdu, &outsideTheRoot), VYR_RC_RANGE_SIGNED);
}

struct Entry
{
    std::int32_t code;
    std::uint16_t type;
};

struct Keyed
{
    std::int32_t code;
    VyrOpenTypeValue content;
};

TEST_P(TrapsOfAllRules, undecodedOpenTypesAreNotChecked)
{
    Entry entry{1, 0};
    const Type entryClass = t.objectClass<Entry>("ENTRY").fields(
        {t.field("code", t.integer(), &Entry::code).with(VYR_FIELD_UNIQUE), t.field("Type", t.typeField(), &Entry::type)});
    const ObjectSet entries = t.objectSet(entryClass, {&entry});
    const Type keyed = t.sequence<Keyed>("Keyed");
    keyed.fields({t.field("code", t.integer().constrained(memberOf(entries, "code")), &Keyed::code),
                  t.field("content", t.openType().constrained(selectedBy(entries, "Type", {{keyed, "code", "code"}})),
                          &Keyed::content)});
    const int pdu = t.requirePdu(keyed);
    const Type odd = t.integer().constrained(value(1) | value(3)).named("Odd").as<std::int32_t>();
    entry.type = static_cast<std::uint16_t>(t.requirePdu(odd));

    std::int32_t even = 2;
    const Keyed message{1, {entry.type, 0, nullptr, &even}};
    const auto codeWith = [&](std::uint32_t flags) {
        const Sweep sweep{t, rules(), {}, AUTOMATIC_ENCDEC | NOCONSTRAIN, flags};
        SweepWorld world{sweep};
        vyrLinkConstraint(&world);
        Octets octets = world.encoded(pdu, &message);
        if (!octets.failure.empty()) ADD_FAILURE() << octets.failure;
        return codeOf(world, pdu, octets);
    };
    EXPECT_EQ(codeWith(AUTOMATIC_ENCDEC), VYR_RC_CONSTRAINT_VIOLATED);
    EXPECT_EQ(codeWith(AUTOMATIC_ENCDEC | DONT_FREE_ENCODED), VYR_RC_CONSTRAINT_VIOLATED);
    EXPECT_EQ(codeWith(0), 0);
}

TEST(Traps, truncatedContentsAskForMoreInput)
{
    TableBuilder t;
    t.requirePdu(t.containing(t.octetString(), t.integer().as<std::int32_t>()).named("Wrapped").as<Contained<std::int32_t>>());
    World world{t, vyrLinkBer};
    EXPECT_TRUE(world.decode<Contained<std::int32_t>>(VYR_BER, hex("04 03 02 01 05"))) << world.message();
    EXPECT_FALSE(world.decode<Contained<std::int32_t>>(VYR_BER, hex("04 03 02 02 05")));
    EXPECT_EQ(world.code(), VYR_RC_INPUT_TOO_SHORT);
}

INSTANTIATE_TEST_SUITE_P(, TrapsOfAllRules, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

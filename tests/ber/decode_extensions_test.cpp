// Types that newer versions extend: what the BER decoder makes of elements that it does not know.
#include <gtest/gtest.h>

#include "tests/ber/decoding_cases.hpp"

namespace vyr::test {
namespace {

struct Extended
{
    // The four components that may be missing have a bit each; a, y and z have to come and have
    // none.
    static constexpr std::uint8_t bPresent = 0x80, cPresent = 0x40, dPresent = 0x20, ePresent = 0x10;
    std::uint8_t present;
    std::int8_t a, b, c, d, e, y, z;
};

// Whether a sender that knows b may still leave it out.
enum class Additions
{
    optional,
    mandatory
};

// SEQUENCE { a [0], ..., b [1], c [2] OPTIONAL, [[ d [3], e [4] ]], ..., y [8], z [9] }
Type extendedIn(TableBuilder& t, Additions additions)
{
    const auto number = [&](int tag) { return t.integer().implicitTag(tag); };
    // b has its bit in either case: an older sender does not know b, even where b is mandatory.
    auto b = t.field("b", number(1), &Extended::b).present(Extended::bPresent);
    if (additions == Additions::optional) b = b.optional();
    return t.sequence<Extended>("Extended")
        .fields({
            t.field("a", number(0), &Extended::a),
            t.more(),
            b,
            t.field("c", number(2), &Extended::c).optional(Extended::cPresent),
            t.group({
                t.field("d", number(3), &Extended::d).present(Extended::dPresent),
                t.field("e", number(4), &Extended::e).present(Extended::ePresent),
            }),
            t.more(),
            t.field("y", number(8), &Extended::y),
            t.field("z", number(9), &Extended::z),
        });
}

// Adds the cases that hold however the decoder learns the components' tags. What differs is the
// complaint when an unknown tag comes in place of the group, so the caller passes it as
// missingGroup.
void readSequences(DecodingCases& cases, const char* missingGroup)
{
    const Type extended = extendedIn(cases.types, Additions::optional);
    // line is handed on, so that a case carries the line of its own call and not one within this
    // lambda.
    const auto add = [&](const char* what, const char* input, const char* der = "", Line line = Line::here()) {
        cases.add<Extended>(what, extended, input, der, line);
    };
    const auto refuse = [&](const char* what, const char* input, const char* message, Line line = Line::here()) {
        cases.refuse<Extended>(what, extended, input, message, line);
    };
    add("of an older version", "30 09 80 01 01 88 01 08 89 01 09");
    add("of an older version with some additions", "30 0C 80 01 01 81 01 02 88 01 08 89 01 09");
    add("of this version", "30 12 80 01 01 81 01 02 83 01 02 84 01 04 88 01 08 89 01 09");
    // [5] comes where the additions end, in front of y, and is passed over: the second encoding
    // lacks it.
    add("of a newer version", "30 15 80 01 01 81 01 02 83 01 02 84 01 04 85 01 05 88 01 08 89 01 09",
        "30 12 80 01 01 81 01 02 83 01 02 84 01 04 88 01 08 89 01 09");
    // y lies behind the additions, yet [5] is still passed over in front of z. Under
    // STRICT_ENCODING_DECODING_RULES the same input is refused.
    add("unknown between the last two", "30 0C 80 01 01 88 01 08 85 01 02 89 01 09", "30 09 80 01 01 88 01 08 89 01 09");
    refuse("unknown behind all", "30 0C 80 01 01 88 01 08 89 01 09 85 01 02", "D0047E: Tag not recognized: [5]");
    // A sender that knows [5] also knows the older group and would have sent it.
    refuse("unknown, but the group is missing", "30 0C 80 01 01 85 01 02 88 01 08 89 01 09", missingGroup);
    // d and e are mandatory within their group, so d cannot come alone.
    refuse("half a group", "30 06 80 01 01 83 01 08",
           "D0095E: Mandatory field is not present in extension group: e; check PDU #1 'Extended'.");
    refuse("nothing behind the additions", "30 06 80 01 01 81 01 08", "D0049E: Field omitted: y");
}

TEST(BerDecoderExtensions, passesOverWhatItDoesNotKnow)
{
    DecodingCases cases;
    readSequences(cases, "D0047E: Tag not recognized: [5]");
    cases.run();
}

// The application gives the tags in place of the table.
TEST(BerDecoderExtensions, findsComponentsByTheirTagsAlone)
{
    DecodingCases cases;
    cases.types.componentTagsInExtParms();
    // The complaint names the component that was due: d, the first of the missing group, with tag
    // [3].
    readSequences(cases, "D0033E: Tag mismatch or tag not expected: [5] (expected tag [3]); check field 'd'");
    cases.run();
}

TEST(BerDecoderExtensions, missesAnAdditionThatNewerVersionsMustSend)
{
    DecodingCases cases;
    const Type extended = extendedIn(cases.types, Additions::mandatory);
    cases.add<Extended>("of an older version", extended, "30 09 80 01 01 88 01 08 89 01 09");
    // [3] shows a sender that is newer than b, and to such a sender b is mandatory. Its absence
    // makes the input wrong, while the older version above may lack it.
    cases.refuse<Extended>("a later addition", extended, "30 0C 80 01 01 83 01 02 88 01 08 89 01 09",
                           "D0047E: Tag not recognized: [3]");
    cases.refuse<Extended>("unknown", extended, "30 0C 80 01 01 85 01 02 88 01 08 89 01 09", "D0047E: Tag not recognized: [5]");
    cases.run();
}

TEST(BerDecoderExtensions, refusesUnknownComponentsBehindTheAdditionsUnderStrictRules)
{
    DecodingCases cases;
    const Type extended = extendedIn(cases.types, Additions::optional);
    // Without the strict flag this input is accepted, and [5] is dropped.
    cases.refuse<Extended>("between the last two", extended, "30 0C 80 01 01 88 01 08 85 01 02 89 01 09",
                           "D0047E: Tag not recognized: [5]");
    cases.run(STRICT_ENCODING_DECODING_RULES);
}

// X.680 25.6 and 52.7 keep the tags of additions apart from those of the optional components directly before them.
TEST(BerDecoderExtensions, ComponentsThatComeTooLateAreNoAdditions)
{
    struct Optional
    {
        // A null pointer marks what is absent, so there are no presence bits.
        std::int8_t *a, *b, *c;
    };
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const auto field = [&](const char* name, int tag, std::int8_t* Optional::*member) {
        return t.field(name, t.integer().implicitTag(tag), member).optional();
    };
    const Type atEnd = t.sequence<Optional>(
        "AtEnd", {field("a", 0, &Optional::a), field("b", 1, &Optional::b), field("c", 2, &Optional::c), t.more()});
    // The two marks enclose the place for additions, between a and b; behind b and c there is
    // none.
    const Type within = t.sequence<Optional>(
        "Within", {field("a", 0, &Optional::a), t.more(), t.more(), field("b", 1, &Optional::b), field("c", 2, &Optional::c)});
    cases.add<Optional>("an addition", atEnd, "30 09 80 01 01 82 01 03 85 01 00", "30 06 80 01 01 82 01 03");
    // Once the unknown [5] has come, a, b and c are over: [0] is another addition and not a, so
    // nothing is left to encode.
    cases.add<Optional>("an addition behind another", atEnd, "30 06 85 01 00 80 01 01", "30 00");
    // Here no unknown addition has come before [0]. Behind b it is an a that comes too late,
    // behind a it is a second a.
    for (const char* const late : {"30 06 81 01 01 80 01 01", "30 06 80 01 01 80 01 01"})
        cases.refuse<Optional>(late, atEnd, late, "D0047E: Tag not recognized: [0]");
    cases.refuse<Optional>("behind the insertion point", within, "30 06 82 01 01 81 01 01", "D0047E: Tag not recognized: [1]");
    cases.run();
}

// Known: V ::= SEQUENCE { id [0] INTEGER, level INTEGER OPTIONAL, ... }, or with level as an addition. Newer: flag BOOLEAN,
// size INTEGER behind it.
TEST(BerDecoderExtensions, AdditionsMayUseATagAgainBehindTheFirst)
{
    struct V
    {
        std::uint8_t present;
        std::int8_t id, level;
        UnknownAdditions* unknown;
    };
    // Bit 0 of form makes level an addition, and bit 1 adds a place for unknown ones; 3 has both.
    for (const unsigned form : {0, 1, 2, 3}) {
        const bool isAddition = form & 1, isKept = form & 2;
        DecodingCases cases;
        TableBuilder& t = cases.types;
        std::vector<Field> fields{t.field("id", t.integer().implicitTag(0), &V::id),
                                  t.field("level", t.integer(), &V::level).optional(0x80), t.more()};
        // The order becomes id, the extension mark, level.
        if (isAddition) std::swap(fields[1], fields[2]);
        if (isKept) fields.push_back(t.unknown(&V::unknown));
        const Type type = t.sequence<V>("V").fields(fields);
        // newer has id 7, a flag and size 9, but no level; full has level 3 in front of the flag.
        const char *const newer = "30 09 80 01 07 01 01 FF 02 01 09", *const full = "30 0C 80 01 07 02 01 03 01 01 FF 02 01 09";
        // The INTEGER 9 must not become level: the unknown BOOLEAN in front of it shows that the
        // place of level has gone by.
        cases.add<V>("without a level", type, newer, isKept ? newer : "30 03 80 01 07");
        cases.add<V>("with a level", type, full, isKept ? full : "30 06 80 01 07 02 01 03");
        // No unknown addition lies between the two INTEGERs, so the second is a repeated level and
        // not a size.
        cases.refuse<V>("a second level", type, "30 09 80 01 07 02 01 03 02 01 09",
                        "D0047E: Tag not recognized: [UNIVERSAL 2]");
        cases.run();
    }
}

// ---- Kept for the encoder ----

struct Keeping
{
    std::uint8_t present;
    std::int8_t a;
    UnknownAdditions* unknown;
};

TEST(BerDecoderExtensions, keepsUnknownAdditions)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const std::initializer_list<Field> fields = {t.field("a", t.integer().implicitTag(0), &Keeping::a), t.more(),
                                                 t.unknown(&Keeping::unknown)};
    const Type sequence = t.sequence<Keeping>("Sequence").fields(fields);
    cases.add<Keeping>("none", sequence, "30 03 80 01 01");
    // A primitive one, a constructed one with an INTEGER inside, and 9F 1F 00: tag number 31, the
    // least that needs a second tag octet, with no contents.
    cases.add<Keeping>("three", sequence, "30 0E 80 01 01 85 01 02 A6 03 02 01 07 9F 1F 00");
    cases.add<Keeping>("one with the tag of what holds them", sequence, "30 08 80 01 01 30 03 02 01 07");
    // The first 00 00 ends A6 and the second A5. The addition reaches to the second, and both
    // belong to what is kept.
    cases.add<Keeping>("of indefinite length", sequence, "30 0B 80 01 01 A5 80 A6 80 00 00 00 00");
    const Type set = t.set<Keeping>("Set").fields(fields);
    cases.add<Keeping>("in a SET", set, "31 09 80 01 01 85 01 02 86 01 03");
    // In a SET an addition may come before a. When encoded, the additions keep their order but go
    // behind a.
    cases.add<Keeping>("in front of the others", set, "31 09 85 01 02 80 01 01 86 01 03", "31 09 80 01 01 85 01 02 86 01 03");
    cases.run();
}

// What relays are made of. The holder of additions has tags in the table that no encoding shows.
TEST(BerDecoderExtensions, keepsAdditionsBesideADeferredValue)
{
    struct Body
    {
        std::int8_t number;
    };
    struct Either
    {
        std::uint16_t choice;
        union
        {
            Body body;
            UnknownAlternative unknown;
        };
    };
    struct Message
    {
        std::uint8_t present;
        std::int8_t id;
        VyrOpenTypeValue body;
        UnknownAdditions* unknown;
    };
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type body = t.sequence<Body>("Body", {t.field("number", t.integer(), &Body::number)});
    const Type either =
        t.choice<Either>("Either", {t.field("body", body, &Either::body), t.more(), t.unknown(&Either::unknown)});
    // A CHOICE has no tag of its own, so both types take the same octets: 30 03 02 01 05 is a Body
    // with number 5.
    for (const Type& type : {body.as<Body>(), either.as<Either>()}) {
        const Type message = t.sequence<Message>("Message").fields(
            {t.field("id", t.integer(), &Message::id), t.field("body", t.deferred(type), &Message::body).optional(0x80),
             t.more(), t.unknown(&Message::unknown)});
        cases.add<Message>("a body", message, "30 08 02 01 07 30 03 02 01 05");
        // 85 00, an addition with empty contents, has to be told from the body in front of it.
        cases.add<Message>("and an addition", message, "30 0A 02 01 07 30 03 02 01 05 85 00");
    }
    cases.run();
}

// AlgorithmIdentifier ::= SEQUENCE { algorithm OBJECT IDENTIFIER, parameters OPEN TYPE OPTIONAL, ... }
TEST(BerDecoderExtensions, keepsAdditionsOnlyBehindAnOpenTypeThatIsThere)
{
    struct Algorithm
    {
        std::uint8_t present;
        std::int8_t algorithm;
        VyrOpenTypeValue parameters;
        UnknownAdditions* unknown;
    };
    TableBuilder t;
    World world(t.pdu(t.sequence<Algorithm>("Algorithm")
                          .fields({t.field("algorithm", t.integer(), &Algorithm::algorithm),
                                   t.field("parameters", t.openType(), &Algorithm::parameters).optional(0x80), t.more(),
                                   t.unknown(&Algorithm::unknown)})),
                vyrLinkBer);
    // algorithm is 7, parameters a NULL, and 85 00 the addition.
    const Octets message = hex("30 07 02 01 07 05 00 85 00");
    const auto value = world.decode<Algorithm>(VYR_BER, message);
    ASSERT_TRUE(value) << world.message();
    // message has definite lengths, so the encoder is told to use them too, for the octets to
    // match.
    vyrSetEncodingFlags(&world, DEFINITE);
    EXPECT_EQ(world.encode(VYR_BER, *value), message);
    // unknown is copied as a pointer and still leads to the additions of value, which has to live
    // as long as the copy is in use.
    Algorithm withoutParameters = *value; // as other rules may bring it
    withoutParameters.present = 0;
    // An open type takes any tag. Without parameters, 85 00 would directly follow algorithm and be
    // read as the parameters, so the encoder has to fail.
    EXPECT_NE(world.encode(VYR_BER, withoutParameters).failure, "");
}

TEST(BerDecoderExtensions, keepsAsManyAdditionsAsCome)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.sequence<Keeping>("Keeping").fields(
                        {t.field("a", t.integer().implicitTag(0), &Keeping::a), t.more(), t.unknown(&Keeping::unknown)})),
                    vyrLinkBer);
        // 02 5B is 603: three octets for a and three for each of 200 additions.
        Octets input = hex("30 82 02 5B 80 01 01");
        // One tag serves for all 200, so none may replace another that has the same tag.
        for (int i = 0; i < 200; ++i) input = input + Octets{0x85, 0x01, static_cast<std::uint8_t>(i)};
        const auto value = world.decode<Keeping>(VYR_BER, input);
        ASSERT_TRUE(value) << world.message();
        ASSERT_TRUE(value->unknown);
        const UnknownAdditions& unknown = *value->unknown;
        EXPECT_EQ(unknown.presence.count, 200u);
        // One bit for each addition: 200 bits fill 25 octets.
        EXPECT_EQ(Octets(unknown.presence.elements, 25), Octets(25, 0xFF));
        ASSERT_EQ(unknown.additions.count, 200u);
        const auto& last = unknown.additions.elements[199];
        // Tag and length are kept with the contents; the last number is 199, which is C7.
        EXPECT_EQ(Octets(last.elements, last.count), hex("85 01 C7"));
    });
}

} // namespace
} // namespace vyr::test

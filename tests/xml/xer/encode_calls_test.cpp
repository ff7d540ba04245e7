// The call around the walk: document head, linking, user functions, traces.
#include <gmock/gmock.h>

#include "tests/support/printed_by.hpp"
#include "tests/support/rules.hpp"
#include "tests/xml/xer/encode_cases.hpp"

namespace vyr::test {
namespace {

using testing::HasSubstr;

const std::string declaration = R"(<?xml version="1.0" encoding="UTF-8"?>)";

TEST(XerEncoder, writesTheHeadOfTheDocument)
{
    // The steps share one world, so each expectation also depends on the settings made before it.
    TableBuilder t;
    World world{t.pdu(t.integer().named("N").as<std::int32_t*>()), linkOf(rulesNamed("XER"), t)};
    // The PDU's value is itself a pointer, so the encoder is given the address of `number` or
    // `none`. A null pointer inside is refused with code 11, and the same world must still encode
    // 5 afterwards.
    std::int32_t five = 5, *number = &five, *none = nullptr;
    EXPECT_THAT(xerText(world, VYR_XER, 1, &none), HasSubstr("code 11"));
    EXPECT_EQ(xerText(world, VYR_XER, 1, &number), declaration + "\n<N>5</N>");

    EXPECT_EQ(vyrSetXmlStylesheet(&world, "n.xsl"), 0);
    EXPECT_EQ(vyrSetXmlDTD(&world, "N", "n.dtd", VYR_DTD_SYSTEM), 0);
    // A refused call must leave the earlier setting alone: the doctype expected below is still the
    // one for N with n.dtd.
    EXPECT_EQ(vyrSetXmlDTD(&world, "M", nullptr, VYR_DTD_PUBLIC), 6);
    vyrSetInternalFlags(&world, VYR_API_XML_NEWLINE);
    const std::string doctype = R"(<!DOCTYPE N SYSTEM "n.dtd">)",
                      stylesheet = R"(<?xml-stylesheet type="text/xsl" href="n.xsl"?>)";
    // The doctype comes before the stylesheet although it was set later, and the newline flag adds
    // the final line break. With the same settings, CXER writes neither the head nor that break.
    EXPECT_EQ(xerText(world, VYR_XER, 1, &number), declaration + "\n" + doctype + "\n" + stylesheet + "\n<N>5</N>\n");
    EXPECT_EQ(xerText(world, VYR_CXER, 1, &number), "<N>5</N>");

    // The compact flag takes away the line breaks between the parts and the one at the end,
    // although the newline flag is still set. A null stylesheet removes the instruction, and the
    // second DTD call replaces the first.
    vyrSetEncodingFlags(&world, COMPACT_XER_ENCODING | NO_XML_DECLARATION);
    vyrSetXmlStylesheet(&world, nullptr);
    vyrSetXmlDTD(&world, "N", "id", VYR_DTD_PUBLIC);
    EXPECT_EQ(xerText(world, VYR_XER, 1, &number), R"(<!DOCTYPE N PUBLIC "id"><N>5</N>)");
    EXPECT_NE(vyrGetEncodingFlags(&world) & NO_XML_DECLARATION, 0);
}

TEST(XerEncoder, servesOnlyTheKindsThatWereLinked)
{
    TableBuilder t;
    t.pdu(t.integer().as<std::int32_t>()).pdu(t.boolean().as<std::uint8_t>());
    World world{t, linkOf(rulesNamed("XER"), t)};
    // PDU 1 reads this as a 32-bit integer and PDU 2 as a single byte. Zero gives 0 and false in
    // either case, whatever the byte order.
    const std::int32_t value = 0;
    EXPECT_EQ(xerText(world, VYR_CXER, 2, &value), "<BOOLEAN><false/></BOOLEAN>");

    // The two arrays belong together by position. Linking again replaces what the world was linked
    // with: BOOLEAN worked above, but its kind isn't in this list, so it now fails with code 25
    // while INTEGER still works.
    const std::uint32_t kinds[] = {VYR_KIND_INTEGER, 1000};
    const VyrRoutine routines[] = {reinterpret_cast<VyrRoutine>(_vyr_ex_int), reinterpret_cast<VyrRoutine>(_vyr_ex_bool)};
    vyrLinkEXer(&world, 2, kinds, routines);
    EXPECT_EQ(xerText(world, VYR_CXER, 1, &value), "<INTEGER>0</INTEGER>");
    EXPECT_THAT(xerText(world, VYR_CXER, 2, &value), HasSubstr("code 25: E0002S"));
    // Only two PDUs are registered, so number 3 is refused as a PDU, with another code than a kind
    // without a routine.
    EXPECT_THAT(xerText(world, VYR_CXER, 3, &value), HasSubstr("code 3: E0003S"));
}

// As many stars as the number says; a negative one is an error code.
int writeStars(VyrGlobal* world, const void* value, VyrXerUserText* text, VyrXerUserAlloc allocate)
{
    const std::int8_t count = *static_cast<const std::int8_t*>(value);
    // Zero returns success without allocating, which leaves the text empty and gives <Stars/>. For
    // -3 the result is 3, which turns up in the encoder's message.
    if (count <= 0) return -count;
    // The length has to be set before the call of allocate, which is told the size through `text`
    // and in no other way.
    text->length = static_cast<std::uint32_t>(count);
    std::memset(allocate(world, text), '*', text->length);
    return 0;
}

// Writes the one character that `unit` points to, or a question mark if the encoder has no unit to
// pass. The value itself is ignored, so the output shows just which context arrived.
int writeUnit(VyrGlobal* world, const void*, const void* unit, VyrXerUserText* text, VyrXerUserAlloc allocate)
{
    text->length = 1;
    *static_cast<char*>(allocate(world, text)) = unit ? *static_cast<const char*>(unit) : '?';
    return 0;
}

struct Measure
{
    // The bit 0x80 says that `unit` is there. Without it the default 'm' counts, not what the
    // member holds.
    std::uint8_t present;
    std::int8_t before, unit, after;
};

TEST(XerEncoder, followsTheAttributesOfNames)
{
    XerCases cases;
    TableBuilder& t = cases.types.automaticTags();
    const auto entry = [](auto what) { return reinterpret_cast<VyrRoutine>(what); };
    // Functions, numbers and a string share one table, hence the casts in `entry`. It is static so
    // that the lambda given to run(), which captures nothing, can name it.
    static const VyrRoutine entries[] = {nullptr, entry(writeStars), entry(writeUnit), entry(1), entry("Item"), entry(2)};
    const Type stars = t.integer().named("\x08\x01Stars");
    cases.add(stars, std::int8_t{3}, "<Stars>***</Stars>");
    cases.add(stars, std::int8_t{0}, "<Stars/>");
    cases.refuse(stars, std::int8_t{-3}, VYR_RC_SERIOUS_ERROR, "error code: 3");

    static std::int8_t two[] = {2};
    // add() copies just the bytes of this record, not the array behind it, so the array must live
    // until run() has finished.
    const Counted<std::int8_t> list{1, two};
    cases.add(t.sequenceOf(t.integer().named("\x10\x10\x04N")).named("L"), list, "<L><Item>2</Item></L>");
    // This header names one function. It is neither an element's name nor the number of a context.
    cases.add(t.sequenceOf(t.integer().named("\x81Stars")).named("L"), list, "<L><Stars>**</Stars></L>");

    using M = Measure;
    const Type inContext1 = t.integer().named("\x0C\x02\x03N"), inMissingContext = t.integer().named("\x0C\x02\x05N");
    // Places the same user-written type before and after the unit, to show that a context value is
    // known only once the encoder has passed it.
    const auto measure = [&](const Type& user) {
        return t.sequence<M>("M", {t.field("before", user, &M::before),
                                   t.field("unit", t.integer().named("\x02\x03U"), &M::unit).defaultsTo('m').optional(0x80),
                                   t.field("after", user, &M::after)});
    };
    // 's' is 115, which is the number written for the unit. `before` comes too early to know it
    // and gets the question mark, while `after` gets the s.
    cases.add(measure(inContext1), M{0x80, 0, 's'}, "<M><before>?</before><unit>115</unit><after>s</after></M>");
    // The unit is absent here. XER leaves it out and CXER writes the default, 109 for 'm', but
    // `after` receives the m under both.
    cases.add(measure(inContext1), M{}, "<M><before>?</before><after>m</after></M>",
              "<M><before>?</before><unit>109</unit><after>m</after></M>");
    // The two user types differ only in the context they ask for. Nothing provides this one, so
    // even `after` is called with a null unit.
    cases.add(measure(inMissingContext), M{0x80, 0, 's'}, "<M><before>?</before><unit>115</unit><after>?</after></M>");
    // The compact flag removes the layout of XER, so that one text can serve both rules. The user
    // functions are set up in the callback because run() makes a new world for each memory
    // manager.
    cases.run(COMPACT_XER_ENCODING, [](World& world) {
        static const VyrExtParms parms{.version = 15, .userFunctionCount = 2};
        vyrInitUserFunctions(&world, entries);
        vyrSetExtParms(&world, &parms);
    });
}

struct Traced
{
    Counted<char> name;
    Counted<double> weights;
    VyrTimeStruct at;
};

TEST(XerEncoder, tracesWhatItWrites)
{
    TableBuilder t;
    t.pdu(t.sequence<Traced>(
        "T", {t.field("name", t.ia5String(), &Traced::name), t.field("weights", t.sequenceOf(t.real()), &Traced::weights),
              t.field("at", t.utcTime(), &Traced::at)}));
    World world{t, linkOf(rulesNamed("XER"), t)};
    vyrSetEncodingFlags(&world, DEBUGPDU);
    double weight = 0.0;
    Traced value{pointingTo("a<b"), {1, &weight}, {99, 12, 31, 23, 59, 59, 0, 0, 1}};
    // The lengths in the trace are those of the values: a<b counts 3, although it is sent as
    // a&lt;b. Only the total counts the XML, whose 81 characters include the tags and the escape.
    EXPECT_EQ(printedBy(world, [&] { xerText(world, VYR_CXER, 1, &value); }),
              "T SEQUENCE\n"
              "  name IA5String [length = 3]\n"
              "    \"a<b\"\n"
              "  weights SEQUENCE OF\n"
              "    REAL [length = 1]\n"
              "      0\n"
              "  at UTCTime [length = 13]\n"
              "    \"991231235959Z\"\n"
              "Total encoded length = 81\n");
    // The failure happens inside the sequence, so the trace stops at the bad field without a
    // total. The level must still return to 0, or the next trace would start indented.
    value.at.month = 13;
    EXPECT_THAT(printedBy(world, [&] { xerText(world, VYR_CXER, 1, &value); }),
                testing::EndsWith("  at UTCTime [encode/decode error]\n"));
    EXPECT_EQ(world.traceLevel, 0);
}

// As it is read again: neither padding nor bits that don't belong to the value, and what XML can't hold in hexadecimal.
TEST(XerEncoder, tracesOnlyWhatItSends)
{
    using Octets8 = Counted<std::uint8_t>;
    struct Holder
    {
        Octets8 bits;
        Octets8 named;
        Contained<std::int32_t> contained;
        VyrOpenTypeValue open;
        char padded[4];
    };
    TableBuilder t;
    t.pdu(t.sequence<Holder>(
        "Holder", {t.field("bits", t.bitString(), &Holder::bits),
                   t.field("named", t.bitString().names({{"a", 0}}).size(3, 20), &Holder::named),
                   t.field("contained", t.containing(t.bitString(), t.integer().as<std::int32_t>(), VYR_PER_UNALIGNED),
                           &Holder::contained),
                   t.field("open", t.openType(), &Holder::open), t.field("padded", t.ia5String().padded(), &Holder::padded)}));
    // PER is linked as well because the contained type names unaligned PER as its rules.
    World world{t, linkOf(rulesNamed("PER"), t), linkOf(rulesNamed("XER"), t)};
    vyrSetEncodingFlags(&world, DEBUGPDU);
    std::uint8_t bits[] = {0xAB, 0xCF}, named[] = {0x81}, encoded[] = {0x01, 0x05, 0xFF}, open[] = {2, 1, 5};
    // Each value carries something that must not show. Of AB CF only 12 bits count, which leaves
    // abc0. The 7 named bits 1000000 lose their trailing zeros down to the minimum size of 3. The
    // 17 bits of 01 05 FF keep one bit of the last octet, 80. The two spaces only fill the fixed
    // width.
    const Holder value{{12, bits}, {7, named}, {{17, encoded}, nullptr}, {0, 3, open, nullptr}, {'a', 'b', ' ', ' '}};
    // The inner check makes sure that the trace belongs to an encoding that succeeded.
    EXPECT_EQ(printedBy(world, [&] { EXPECT_EQ(world.encode(VYR_XER, value).failure, ""); }),
              "Holder SEQUENCE\n"
              "  bits BIT STRING [length = 12]\n"
              "    0xabc0\n"
              "  named BIT STRING [length = 3]\n"
              "    0x80\n"
              "  contained Contents Constraint\n"
              "    contained BIT STRING [length = 17]\n"
              "      0x010580\n"
              "  open OpenType [length = 3]\n"
              "    0x020105\n"
              "  padded IA5String [length = 2]\n"
              "    \"ab\"\n"
              "Total encoded length = 196\n");
}

} // namespace
} // namespace vyr::test

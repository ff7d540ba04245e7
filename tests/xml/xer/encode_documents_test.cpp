// Whole documents of every kind of value, before an XML parser that knows nothing of ASN.1, and converted from and to DER.
#include <gmock/gmock.h>

#include <cstdlib>
#include <functional>
#include <utility>

#include "core/table/kind.hpp"
#include "tests/support/all_kinds.hpp"
#include "tests/support/rules.hpp"
#include "tests/xml/exer/xmllint.hpp"
#include "tests/xml/xer/encode_cases.hpp"

namespace vyr::test {
namespace {

using testing::HasSubstr;

// Sorts sample values into those that XML can show by itself and those that hold an encoding of
// their own, and gives the tests ways to convert them. Every test gets a new table and a new
// world, so settings made in one don't reach another.
class XerDocuments : public testing::Test
{
protected:
    struct Sample
    {
        std::string what;
        int pdu;
        // Only an address: the value must live as long as the fixture.
        const void* value;
    };

    XerDocuments()
    {
        // These are static because the samples keep their addresses after the constructor has
        // returned. The first holds what XML would take for markup, line ends that a parser would
        // normalize, and an octet beyond ASCII.
        static const Counted<char> markup = pointingTo("<a b=\"c\">&amp;]]>\r\n\t '\xE9\x7F"),
                                   control = pointingTo("a\x01z\x1B");
        static const Counted<char> utf8 = pointingTo("\xC3\xA9\xE2\x80\xA8\xF0\x9F\x98\x80 ");
        // Line separators, the last code point of all, and two characters that can't stand in XML
        // as they are.
        static std::uint32_t characters[] = {0x85, 0x2028, 0xFFFD, 0x10FFFF, '&', '\r'};
        static const Counted<std::uint32_t> wide{6, characters};
        const int general = t.requirePdu(t.string(27).named("General").as<Counted<char>>());
        samples = {{"markup", general, &markup},
                   {"control characters", general, &control},
                   {"UTF-8", t.requirePdu(t.utf8String().named("Text").as<Counted<char>>()), &utf8},
                   {"wide", t.requirePdu(t.universalString().named("Wide").as<Counted<std::uint32_t>>()), &wide}};

        // The world is built from the table, so it has to wait until the PDUs above are
        // registered. der() below already needs it.
        world.emplace(t, linkOf(rulesNamed("XER"), t));
        const auto isNotServed = [](const VyrTypeEntry& part) { return !rulesNamed("XER").serves(part); };
        const auto holdsEncoding = [](const VyrTypeEntry& part) {
            const Family family = kindInfo(part).family;
            return family == Family::any || family == Family::openType || family == Family::containing;
        };
        for (const KindSample& sample : kinds.samples()) {
            // DER serves as the test of validity: a value that it refuses can't be compared by its
            // DER encoding later on.
            const bool isValid = !der(sample.pdu, sample.value).starts_with("code ");
            // XML has one form for both bases of a REAL, so a double that could have been a decimal text comes back as one.
            const bool changesBase = sample.name.ends_with("REAL that may be text, but is none");
            // Looks at the parts of the type too, so that a sequence is left out if just one of
            // its fields has a kind that XER doesn't serve.
            const auto has = [&](const auto& isSuch) { return hasPart(*world->controlTable, t.entry(sample.type), isSuch); };
            if (isValid && !changesBase && !has(isNotServed))
                (has(holdsEncoding) ? holdingBer : samples).push_back({sample.name, sample.pdu, sample.value});
        }
        // Without these minimums, a filter that drops too much would leave the loops of the tests
        // with nothing to do, and they would pass.
        EXPECT_GT(samples.size(), 80);
        EXPECT_GT(holdingBer.size(), 8);
    }

    // xerText() takes any rules, not just those for XML. The world is left set to DER, so whoever
    // needs other rules next must set them again.
    std::string der(int pdu, const void* value) { return xerText(*world, VYR_DER, pdu, value); }

    // From or to DER. The message for a failure.
    std::string converted(decltype(vyrBinary2XML) convert, int pdu, std::string octets)
    {
        // The octets are passed by value because the buffer needs a pointer that isn't const.
        VyrBuf input{static_cast<std::uint32_t>(octets.size()), reinterpret_cast<unsigned char*>(octets.data())}, output{};
        if (convert(&*world, pdu, VYR_DER, &input, &output) != 0) return world->message();
        const std::string text{reinterpret_cast<const char*>(output.value), output.length};
        vyrFreeBuf(&*world, output.value);
        return text;
    }

    // The order matters: `kinds` is built from `t`, so `t` has to be declared first. The world is
    // optional because it can only be made in the constructor's body.
    TableBuilder t;
    const AllKinds kinds{t};
    std::optional<World> world;
    std::vector<Sample> samples;
    std::vector<Sample> holdingBer; // in an ANY, an open type or a CONTAINING value
};

TEST_F(XerDocuments, areWellFormed)
{
    std::vector<std::string> documents;
    for (const Sample& sample : samples) {
        for (const std::uint32_t rules : {VYR_XER, VYR_CXER}) {
            documents.push_back(xerText(*world, rules, sample.pdu, sample.value));
            // A refused value gives a text that starts with "code", so this names the sample
            // before the parser complains about the whole batch.
            EXPECT_THAT(documents.back(), testing::StartsWith("<")) << sample.what;
        }
    }
    // All documents go to the parser in one run, and it prints nothing if it has no complaint.
    EXPECT_EQ(xmllint("--noout", documents), "");
}

TEST_F(XerDocuments, areReadBackAfterAnotherToolHasFormattedThem)
{
    // The encoder writes no layout of its own here, so the white space that the decoder meets
    // between elements comes from the other tool.
    vyrSetEncodingFlags(&*world, COMPACT_XER_ENCODING);
    for (const Sample& sample : samples) {
        SCOPED_TRACE(sample.what);
        // xerText() leaves the world set to XER, and vyrDecode() relies on that since it is told
        // no rules. der() changes them, but only after decoding, and the next round sets them
        // again.
        std::string formatted = xmllint("--format", {xerText(*world, VYR_XER, sample.pdu, sample.value)});
        VyrBuf input{static_cast<std::uint32_t>(formatted.size()), reinterpret_cast<unsigned char*>(formatted.data())};
        int pdu = sample.pdu;
        void* value = nullptr;
        ASSERT_EQ(vyrDecode(&*world, &pdu, &input, &value), 0) << world->message() << formatted;
        // The two values lie in different memory, so they are compared by their DER encodings, of
        // which a value has just one.
        EXPECT_EQ(der(pdu, value), der(pdu, sample.value)) << formatted;
        vyrFreePDU(&*world, pdu, value);
    }
}

TEST_F(XerDocuments, goFromDerToXmlAndBack)
{
    for (const int rules : {VYR_XER, VYR_CXER}) {
        // Selects the XML side of both conversions. The binary side is passed with each call.
        vyrSetXMLEncodingRules(&*world, rules);
        for (const Sample& sample : samples) {
            SCOPED_TRACE(sample.what);
            const std::string original = der(sample.pdu, sample.value);
            const std::string xml = converted(vyrBinary2XML, sample.pdu, original);
            // The octets can be compared directly because DER has no second way to write the same
            // value.
            EXPECT_EQ(converted(vyrXML2Binary, sample.pdu, xml), original) << xml;
        }
    }
}

// A conversion is several calls, which have more in common than the value.
TEST_F(XerDocuments, areConvertedInCallbacksAsElsewhere)
{
    // Static, because the allocator is a plain function pointer: its lambda can't capture anything
    // but can use this.
    static std::function<void()> action;
    vyrSetUserMallocFreeRealloc(
        &*world,
        [](VyrGlobal*, std::size_t size) {
            // The action is taken out before it runs. It allocates memory itself, and would
            // otherwise start itself again without end.
            if (const auto now = std::exchange(action, nullptr)) now();
            return std::malloc(size);
        },
        [](VyrGlobal*, void* block) { std::free(block); }, nullptr);
    for (const Sample& sample : holdingBer) {
        SCOPED_TRACE(sample.what);
        const std::string original = der(sample.pdu, sample.value);
        // No action is set yet, so these two are undisturbed conversions to compare with. If one
        // fails, its message is compared instead, and it must be the same inside the callback.
        const std::string xml = converted(vyrBinary2XML, sample.pdu, original);
        const std::string binary = converted(vyrXML2Binary, sample.pdu, xml);
        std::string xmlInside, binaryInside;
        action = [&] {
            xmlInside = converted(vyrBinary2XML, sample.pdu, original);
            binaryInside = converted(vyrXML2Binary, sample.pdu, xml);
        };
        // Encoding allocates in the middle of its work, and there the callback runs both
        // conversions in the same world.
        der(sample.pdu, sample.value); // allocates its result
        // An empty action proves that the callback has run. Otherwise the comparisons below would
        // only look at empty strings.
        EXPECT_FALSE(action);
        EXPECT_EQ(xmlInside, xml);
        EXPECT_EQ(binaryInside, binary);
    }
}

TEST_F(XerDocuments, goFromTheOtherBinaryRulesToXmlAndBack)
{
    for (const char* const name : {"BER", "CER", "PER", "UPER", "OER"}) {
        const Rules& binary = rulesNamed(name);
        const auto rules = static_cast<int>(binary.number);
        // Each set of binary rules gets a world of its own, linked with XER beside it.
        World both{t, linkOf(binary, t), linkOf(rulesNamed("XER"), t)};
        // This counter hides the fixture's function of the same name, so the conversions below are
        // called directly.
        std::size_t converted = 0;
        for (const Sample& sample : samples) {
            SCOPED_TRACE(std::string{name} + ", " + sample.what);
            std::string original = xerText(both, binary.number, sample.pdu, sample.value);
            if (original.starts_with("code ")) continue; // these rules refuse the value
            VyrBuf input{static_cast<std::uint32_t>(original.size()), reinterpret_cast<unsigned char*>(original.data())}, xml{},
                back{};
            // Stops the test on failure, because the next call takes this output as its input.
            ASSERT_EQ(vyrBinary2XML(&both, sample.pdu, rules, &input, &xml), 0) << both.message();
            EXPECT_EQ(vyrXML2Binary(&both, sample.pdu, rules, &xml, &back), 0) << both.message();
            // These rules have more than one encoding for some values.
            const auto value = both.decode<char>(binary.number, Octets(back.value, back.length), sample.pdu);
            ASSERT_TRUE(value) << both.message();
            // So the value is compared and not the octets. The type char only gives the pointer a
            // type; the PDU number tells the encoder what is there.
            EXPECT_EQ(xerText(both, VYR_DER, sample.pdu, &*value), der(sample.pdu, sample.value));
            vyrFreeBuf(&both, xml.value);
            vyrFreeBuf(&both, back.value);
            ++converted;
        }
        // Refused values are skipped above, so this makes sure that enough of them were really
        // converted.
        EXPECT_GT(converted, 70u) << name;
    }
}

TEST_F(XerDocuments, carryTheEncodingsThatAValueHolds)
{
    vyrSetXMLEncodingRules(&*world, VYR_XER);
    for (const Sample& sample : holdingBer) {
        SCOPED_TRACE(sample.what);
        if (sample.what.ends_with("BIT STRING CONTAINING")) continue; // its bits are no encoding
        const std::string original = der(sample.pdu, sample.value);
        // The formatter may put white space around and inside the held contents, and the way back
        // must still give the original octets.
        const std::string formatted = xmllint("--format", {converted(vyrBinary2XML, sample.pdu, original)});
        EXPECT_EQ(converted(vyrXML2Binary, sample.pdu, formatted), original) << formatted;
    }
}

struct Envelope
{
    // `content` is an open type about which the table says nothing more, while the type of `later`
    // is known to the table as a deferred one.
    VyrOpenTypeValue content;
    VyrOpenTypeValue later;
};

class Conversion : public testing::Test
{
protected:
    Conversion()
    {
        // The tests refer to these types by number, in the order of registration: B is 1 and E is
        // 2.
        const Type number = t.integer().named("N").as<std::int32_t>();
        t.pdu(t.boolean().named("B").as<std::uint8_t>());
        t.pdu(t.sequence<Envelope>("E", {t.field("content", t.openType().explicitTag(0), &Envelope::content),
                                         t.field("later", t.deferred(number), &Envelope::later)}));
    }

    // The result as text, or the code and the message. The world's settings must be as before.
    static std::string converted(World& world, decltype(vyrBinary2XML) convert, int pdu, Octets octets)
    {
        // Neither side of the conversion uses CER, so a conversion that left its own rules behind
        // would show up in the comparison.
        vyrSetEncodingRules(&world, VYR_CER);
        const auto settings = [&] { return std::tuple{world.encRules, world.encFlags, world.decFlags, world.block->state}; };
        const auto before = settings();
        VyrBuf input{static_cast<std::uint32_t>(octets.size()), octets.data()}, output{};
        const int code = convert(&world, pdu, VYR_BER, &input, &output);
        // Checked before the code is looked at, because a failed conversion has to put the
        // settings back too.
        EXPECT_EQ(settings(), before);
        if (code != 0) return "code " + std::to_string(code) + ": " + world.message();
        const std::string text{reinterpret_cast<const char*>(output.value), output.length};
        vyrFreeBuf(&world, output.value);
        return text;
    }

    TableBuilder t;
};

TEST_F(Conversion, choosesTheXmlRules)
{
    World binaryOnly{t, vyrLinkBer};
    // Without any XML rules linked there is none to choose: the getter says -1 and a conversion
    // fails with code 22.
    EXPECT_EQ(vyrGetXMLEncodingRules(&binaryOnly), -1);
    EXPECT_THAT(converted(binaryOnly, vyrBinary2XML, 1, hex("01 01 FF")), HasSubstr("code 22"));

    World world{t, linkOf(rulesNamed("XER"), t)};
    // CER is no choice for the XML side. The refusal keeps the earlier selection, as the next line
    // shows.
    EXPECT_EQ(vyrSetXMLEncodingRules(&world, VYR_CER), 22);
    EXPECT_EQ(vyrGetXMLEncodingRules(&world), VYR_XER);
    EXPECT_EQ(vyrSetXMLEncodingRules(&world, VYR_CXER), 0);
    // PDU 0 names no type, so B is found by the tag 01 of the input. The last octet doesn't belong
    // to the value, which is why only 3 are reported as read.
    EXPECT_EQ(converted(world, vyrBinary2XML, 0, hex("01 01 FF 00")), "<B><true/></B>");
    EXPECT_EQ(vyrGetBytesReadByDecoder(&world), 3);
    // The length announces one octet of content, but the input ends before it.
    EXPECT_THAT(converted(world, vyrBinary2XML, 1, hex("01 01")), HasSubstr("code 4"));
}

TEST_F(Conversion, putsNoBinaryIntoXml)
{
    inAnyMemory([&] {
        World world{t, linkOf(rulesNamed("XER"), t)};
        vyrSetEncodingFlags(&world, COMPACT_XER_ENCODING | NO_XML_DECLARATION);
        // A sequence of 8 octets: A0 03 wraps the open type's 02 01 05, and 02 01 07 is the later
        // number. As nothing tells the type of the first, it appears as hexadecimal, while the
        // second becomes 7.
        const Octets input = hex("30 08 A0 03 02 01 05 02 01 07");
        EXPECT_EQ(converted(world, vyrBinary2XML, 2, input), "<E><content>020105</content><later>7</later></E>");
        vyrSetXMLEncodingRules(&world, VYR_CXER);
        // CXER has no hexadecimal form for an open type, so the same input is refused.
        EXPECT_THAT(converted(world, vyrBinary2XML, 2, input), HasSubstr("OpenTypes in HEX"));
    });
}

TEST_F(Conversion, putsOnlyWholeValuesIntoBer)
{
    inAnyMemory([&] {
        World world{t, linkOf(rulesNamed("XER"), t)};
        // With definite lengths the outer sequence comes out as 30 08, which the first expectation
        // relies on.
        vyrSetEncodingFlags(&world, DEFINITE);
        const auto withContent = [&](const std::string& content) {
            const std::string xml = "<E><content>" + content + "</content><later>7</later></E>";
            return converted(world, vyrXML2Binary, 2, Octets(xml.data(), xml.size()));
        };
        EXPECT_EQ(withContent("020105"), "\x30\x08\xA0\x03\x02\x01\x05\x02\x01\x07");
        // A whole value may have an indefinite length, even nested, or a tag and a length of
        // several octets. A failure would start with the letter c, so the first octet is enough to
        // see success.
        for (const char* whole : {"3080 3080 0000 0500 0000", "9F8148 8101 00"})
            EXPECT_EQ(withContent(whole)[0], 0x30) << whole;
        // In turn: markup, a value without its content, two values, an indefinite length without
        // its end, the same on a primitive type, an end marker alone, an unfinished tag, and a
        // length far beyond the input.
        for (const std::string& bad : std::vector<std::string>{"<N>5</N>", "0201", "05000500", "3080", "0480 0000", "0000",
                                                               "1F81", "0488FFFFFFFFFFFFFFFF"})
            EXPECT_THAT(withContent(bad), testing::AllOf(HasSubstr("code 5: E0037E"), HasSubstr("field 'content'"))) << bad;
    });
}

// Contents in XML are XML on both sides, so the element in their open type stays one.
TEST_F(Conversion, leavesContentsWithTheirOwnRulesAsTheyAre)
{
    const std::string_view document = "<O><N>5</N></O>";
    // The document has 15 characters, hence the length 0F. In XML its own characters appear in
    // hexadecimal, so 3C4F3E is <O>.
    const std::string ber = "\x04\x0F" + std::string{document}, xml = "<C>3C4F3E3C4E3E353C2F4E3E3C2F4F3E</C>";
    const Type o = t.openType().named("O").as<VyrOpenTypeValue>();
    const int pdu = t.requirePdu(t.containing(t.octetString(), o, VYR_XER).named("C").as<Contained<VyrOpenTypeValue>>());
    World world{t, linkOf(rulesNamed("XER"), t)};
    vyrSetEncodingFlags(&world, COMPACT_XER_ENCODING | NO_XML_DECLARATION);
    EXPECT_EQ(converted(world, vyrBinary2XML, pdu, Octets(ber.data(), ber.size())), xml);
    EXPECT_EQ(converted(world, vyrXML2Binary, pdu, Octets(xml.data(), xml.size())), ber);
}

// The setting concerns the application's own values. The result goes to others.
TEST_F(Conversion, decodesContainedValuesWhateverTheWorldKeeps)
{
    const Type number = t.integer().named("N").as<std::int32_t>();
    const int pdu = t.requirePdu(t.containing(t.octetString(), number).named("C").as<Contained<std::int32_t>>());
    World world{t, linkOf(rulesNamed("XER"), t)};
    const std::string_view xml = "<C><N>5</N></C>";
    const Octets input(xml.data(), xml.size());
    vyrSetEncodingFlags(&world, COMPACT_XER_ENCODING | NO_XML_DECLARATION);
    // Both settings go through the same world and must give the same results: the octet string 04
    // 03 holds the encoded 5, and the XML shows it as an element.
    for (const std::uint32_t setting : {0, VYR_API_KEEP_CONTAINED}) {
        vyrSetInternalFlags(&world, setting);
        EXPECT_EQ(converted(world, vyrXML2Binary, pdu, input), "\x04\x03\x02\x01\x05");
        EXPECT_EQ(converted(world, vyrBinary2XML, pdu, hex("04 03 02 01 05")), xml);
    }
}

struct Extended
{
    // The bit 0x80 stands for `unknown`, the one optional member.
    std::uint8_t present;
    std::int32_t id;
    Counted<std::uint8_t> any;
    VyrOpenTypeValue open;
    UnknownAdditions unknown;
};

// What a binary message holds is binary, even if it reads like markup: <id>9</id>.
TEST(BinaryContents, BecomeNoMarkup)
{
    for (const char* const xmlRules : {"XER", "E-XER"}) {
        for (const char* const name : {"PER", "UPER", "OER"}) {
            SCOPED_TRACE(std::string{name} + " and " + xmlRules);
            const std::uint32_t rules = rulesNamed(name).number;
            // The table is made anew for each pair of rules, as is the world that links just these
            // two.
            TableBuilder t;
            const Type octets = t.automaticTags().octetString();
            t.pdu(t.sequence<Extended>(
                "S", {t.field("id", t.integer(), &Extended::id), t.field("any", t.any(), &Extended::any),
                      t.field("open", t.openType(), &Extended::open), t.more(), t.unknown(&Extended::unknown).optional(0x80)}));
            World world{t, linkOf(rulesNamed(name), t), linkOf(rulesNamed(xmlRules), t)};
            vyrSetXMLEncodingRules(&world, static_cast<int>(rulesNamed(xmlRules).number));
            // Returns octets with the failure beside them, so that a message can be compared with
            // the result of the way back in one step.
            const auto converted = [&](decltype(vyrBinary2XML) convert, Octets input) {
                VyrBuf from{static_cast<std::uint32_t>(input.size()), input.data()}, to{};
                const int code = convert(&world, 1, static_cast<int>(rules), &from, &to);
                Octets output(to.value, to.length);
                if (code != 0) output.failure = vyrGetErrMsg(&world);
                vyrFreeBuf(&world, to.value);
                return output;
            };
            Counted<std::uint8_t> element = pointingTo<std::uint8_t>("<id>9</id>");
            // The same octets fill the ANY and the open type, while the real id is 1.
            Extended value{0, 1, element, {0, element.count, element.elements, nullptr}, {}};
            const Octets message = world.encode(rules, value);
            const Octets xml = converted(vyrBinary2XML, message);
            EXPECT_EQ(xml.failure, "");
            // An <id>9 in the document could only come from the contents, written there as they
            // are. A reader would then find a second id element.
            EXPECT_EQ(std::string(xml.begin(), xml.end()).find("<id>9"), std::string::npos);
            EXPECT_EQ(converted(vyrXML2Binary, xml), message);

            // An unknown addition has no name, so it can't be converted.
            std::uint8_t isThere = 0x80;
            value.present = 0x80;
            value.unknown = {{1, &isThere}, {1, &element}};
            EXPECT_THAT(converted(vyrBinary2XML, world.encode(rules, value)).failure,
                        HasSubstr("an unknown extension in a binary encoding"));
            // The other direction: <new/> stands where additions may follow but has no field in
            // the type. The contents before it are valid hexadecimal, so that the failure is about
            // the addition.
            const std::string_view newer = "<S><id>1</id><any>00</any><open>00</open><new/></S>";
            EXPECT_THAT(converted(vyrXML2Binary, {newer.data(), newer.size()}).failure,
                        HasSubstr("an unknown extension in XML"));
        }
    }
}

} // namespace
} // namespace vyr::test

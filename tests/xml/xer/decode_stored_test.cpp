// Values that hold another value or its encoding, as the XER decoder reads them.
#include <gmock/gmock.h>

#include "tests/xml/xer/decode_cases.hpp"

namespace vyr::test {
namespace {

using Bytes = Counted<std::uint8_t>;
using testing::HasSubstr;

// Checks how the XER decoder treats values that carry another value: elements of unknown type,
// deferred list items, and octet strings whose contents have a type of their own. Depending on
// type and flags, the result is the kept encoding, a decoded value, or both forms as input for the
// same value. Table-driven cases go through DecodeCases, while tests that look into the result,
// set flags on the way or encode it again build a World themselves.
Bytes bytes(std::string_view octets) { return pointingTo<std::uint8_t>(octets); }

// Gives a view into the decoded value without copying, so it must not outlive that value.
std::string_view encodingOf(const VyrOpenTypeValue& value)
{
    return {reinterpret_cast<const char*>(value.encoding), value.length};
}

TEST(XerDecoder, keepsAnElementOrOctetsOfUnknownType)
{
    DecodeCases cases{"XER"};
    const Type any = cases.types.any();
    // The blanks outside the element go, but everything from its first tag to its last is kept as
    // written, and the </A> that counts is found behind the comment.
    cases.accept(any, "\n <A> <B>1</B><!-- <C> --></A>\n", bytes("<A> <B>1</B><!-- <C> --></A>"));
    cases.accept(any, "<A/>", bytes("<A/>"));
    // Content without a tag is read as hexadecimal. Unlike in an OCTET STRING, an odd last digit
    // is filled up with a zero, so 1 becomes 10.
    cases.accept(any, " 0a 0B1", bytes("\x0A\x0B\x10"));
    cases.accept(any, " ", Bytes{});
    // The first character decides the form. An x starts neither, so the error names the type
    // itself; 0A has already chosen octets, so the later x is blamed on OCTET STRING.
    cases.refuse<Bytes>(any, "x<A/>", "of type 'T'");
    cases.refuse<Bytes>(any, "0Ax", "of type 'OCTET STRING'");
    cases.refuse<Bytes>(any, "<A/><A/>", "D0154E");
    cases.refuse<Bytes>(any, "<A><![CDATA[</A>]]></A>", "D0170E");
    cases.refuse<Bytes>(any, "<A><></A>", "D0166E");
    for (const char* const content : {"<A><B>1</B>x<C>2</C></A>", "<A<B/></A>", "<A></A/>", "<A/ >"})
        cases.refuse<Bytes>(any, content, "D0167E");
    cases.run();

    // Strict rules are set for a whole run, hence a second object. They refuse the empty content
    // that was accepted above.
    DecodeCases strict{"XER"};
    strict.refuse<Bytes>(strict.types.any(), "", "D0089E");
    strict.refuse<VyrOpenTypeValue>(strict.types.openType(), strict.emptyTag, "D0090E");
    strict.refuse<Counted<VyrOpenTypeValue>>(strict.types.sequenceOf(strict.types.openType(), "o"), "<o/><o><A/></o>",
                                             "D0090E");
    strict.run(0, STRICT_ENCODING_DECODING_RULES);
}

TEST(XerDecoder, putsAnElementIntoAMarkedObjectWhereTheTypeAsksForOne)
{
    TableBuilder t;
    t.pdu(t.any().named("T").with(VYR_TYPE_OBJECT_HANDLE).as<Bytes>());
    World world{t, linkOf(rulesNamed("XER"), t)};
    const Octets document = xml("<T><A>" + std::string(5000, 'x') + "</A></T>");
    const auto value = world.decode<Bytes>(VYR_XER, document);
    ASSERT_TRUE(value) << world.message();
    // The 5000 letters and the seven characters of the two tags.
    EXPECT_EQ(value->count, 5007u);
    EXPECT_EQ(world.encode(VYR_CXER, *value), document);
}

TEST(XerDecoder, keepsADeferredValueAsADocumentOfItsPdu)
{
    using List = Counted<VyrOpenTypeValue>;
    // Decodes a list whose items are deferred and compares the encodings they keep. The type comes
    // from a function because it has to be made by the builder that is created here.
    const auto expectKept = [](const auto& typeOf, const char* items, const std::vector<std::string_view>& expected) {
        TableBuilder t;
        const Type list = t.sequenceOf(t.deferred(typeOf(t)), "i").named("T").template as<List>();
        World world{t.pdu(list), linkOf(rulesNamed("XER"), t)};
        const auto value = world.decode<List>(VYR_XER, xml(DecodeCases::document(items)));
        ASSERT_TRUE(value) << world.message();
        std::vector<std::string_view> kept;
        for (const VyrOpenTypeValue& item : elementsOf(*value)) kept.push_back(encodingOf(item));
        EXPECT_EQ(kept, expected);
    };
    // The item's element is renamed from i to the name of its type, since the kept text must be
    // decodable alone. A BOOLEAN item has no element around it in the list, so one is added.
    expectKept([](TableBuilder& t) { return t.ia5String().named("S").as<char*>(); }, "<i> a<bel/></i><i/>",
               {"<S> a<bel/></S>", "<S/>"});
    expectKept([](TableBuilder& t) { return t.boolean().as<bool>(); }, "<true/> <false/>",
               {"<BOOLEAN><true/></BOOLEAN>", "<BOOLEAN><false/></BOOLEAN>"});
    expectKept([](TableBuilder& t) { return t.null().as<char>(); }, "<i/>", {"<NULL/>"});
}

TEST(XerDecoder, decodesADeferredValueAtOnceOnRequest)
{
    TableBuilder t;
    const Type flag = t.boolean().as<bool>();
    t.pdu(t.sequenceOf(t.deferred(flag)).named("T").as<Counted<VyrOpenTypeValue>>());
    World world{t, linkOf(rulesNamed("XER"), t)};
    vyrSetDecodingFlags(&world, IGNORE_DEFER_DECODING);
    const auto list = world.decode<Counted<VyrOpenTypeValue>>(VYR_XER, xml("<T><false/><true/></T>"));
    ASSERT_TRUE(list && list->count == 2) << world.message();
    EXPECT_EQ(list->elements[1].pduNumber, t.pduNumber(flag));
    // The value is already decoded, and the PDU number tells the reader which type the untyped
    // pointer leads to.
    EXPECT_TRUE(*static_cast<const bool*>(list->elements[1].decoded));
}

TEST(XerDecoder, readsContentsAsAnElementOrAsOctets)
{
    using Holder = Contained<std::int8_t>;
    DecodeCases cases{"XER"};
    TableBuilder& t = cases.types;
    const Type number = t.integer().named("N").as<std::int8_t>();
    const Type containing = t.containing(t.octetString(), number);
    static std::int8_t five = 5;
    cases.accept(containing, " <N>5</N> ", Holder{{}, &five});
    // The octets spell <N>5</N> followed by a blank and a line feed. White space may follow the
    // inner document, but the 78 of the next case, an x, may not.
    cases.accept(containing, "3C4E3E35 3C2F4E3E 200A", Holder{{}, &five});
    cases.refuse<Holder>(containing, "3C4E3E353C2F4E3E 2078", "D0355S");
    cases.refuse<Holder>(containing, "\n\n3C4E3E783C2F4E3E", "at line 3 position 5");
    cases.refuse<Holder>(containing, "<M>5</M>", "PDU number: 'M'");
    cases.refuse<Holder>(containing, cases.emptyTag, "D0260E");
    // The size applies to the inner encoding: <N>5</N> has exactly 8 octets and <N>55</N> has 9.
    // The truncation flag does not help, as a document cut short would be useless.
    const Type small = t.containing(t.octetString().size(0, 8).with(VYR_TYPE_TRUNCATE), number);
    cases.accept(small, "<N>5</N>", Holder{{}, &five});
    cases.refuse<Holder>(small, "<N>55</N>", VYR_RC_SIZE_EXCEEDED, "length of value = 9");
    cases.run(0, STRICT_ENCODING_DECODING_RULES);

    World world{t, linkOf(rulesNamed("XER"), t)};
    const int pdu = t.pduNumber(containing.named("T").as<Holder>());
    // CXER takes the contents as an element, so the hexadecimal form that XER has just accepted is
    // refused.
    EXPECT_FALSE(world.decode<Holder>(VYR_CXER, xml("<T>3C4E3E353C2F4E3E</T>"), pdu));
    EXPECT_THAT(world.message(), HasSubstr("XML encoding for contained type"));

    vyrSetInternalFlags(&world, VYR_API_KEEP_CONTAINED);
    const auto kept = world.decode<Holder>(VYR_XER, xml("<T> <N >5</N> </T>"), pdu);
    ASSERT_TRUE(kept) << world.message();
    // The blank inside the start tag is gone, so the kept text is written anew there and not a
    // plain copy of the input.
    EXPECT_EQ(textOf(kept->encoded), "<N>5</N>");
    EXPECT_EQ(kept->decoded, nullptr);
}

} // namespace
} // namespace vyr::test

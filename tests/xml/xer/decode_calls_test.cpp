// A call of the XER decoder as a whole: the head of the document, tags, PDU numbers, messages, traces, hostile input.
#include <gmock/gmock.h>

#include "core/base/access.hpp"
#include "tests/support/heap_use.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/xml/xer/decode_cases.hpp"

namespace vyr::test {
namespace {

using testing::HasSubstr;

TEST(XerDecoder, readsTheHeadOfADocumentAndItsTags)
{
    CoderCases cases{"XER"};
    const Type type = cases.types.integer().named("T");
    const std::string declaration = R"(<?xml version="1.0" encoding="UTF-8"?>)";
    // The delimiters hide where they must not count: "- >" in a comment, '>' in an instruction,
    // and '>' and an apostrophe inside the DOCTYPE. The backslash in "?\?>" keeps older compilers
    // from reading a trigraph.
    for (const std::string& head : {std::string{" \n"}, std::string{"<?xml  version=\"1.0\"\r\n encoding=\"UTF-8\" ?>"},
                                    declaration + "<!----><!-- <T>6</T> - > --><?style a>b?\?>",
                                    declaration + "<!DOCTYPE T SYSTEM \"a>b\" [<!-- it's > --><!ELEMENT T ANY>]>\n"})
        cases.accept(head, type, std::int8_t{5}, head + "<T>5</T>");

    // Each document comes with a part of its message. White space may stand before the root by
    // itself, but a comment needs the declaration first, and that must use double quotes and name
    // the encoding.
    const std::pair<std::string, const char*> wrong[] = {
        {"<?xml version='1.0' encoding='UTF-8'?><T>5</T>", "D0149E"},
        {"<?xml version=\"1.0\"?><T>5</T>", "D0149E"},
        {"\xEF\xBB\xBF<T>5</T>", "D0149E"},
        {"<!-- --><T>5</T>", "D0166E"},
        {declaration + "</T>", "D0149E"},
        {declaration + "<!-- a ---><T>5</T>", "D0170E"},
        {declaration + "<!- a --><T>5</T>", "D0170E"},
        {"<U>5</U>", "PDU number: 'U'"},
        {"<T>5</U>", "start-tag name: 'U'"},
        {"<T a='1'>5</T>", "D0167E"},
        {"<T>5</T/>", "D0167E"},
        {"<_T>5</_T>", "D0166E"},
        {"<T->5</T->", "tag name 'T-'"},
        {"<" + std::string(256, 'n') + ">", "D0151E"},
    };
    for (const auto& [document, message] : wrong) cases.refuse<std::int8_t>(document, type, document, 5, message);
    // With '<' in column 1, the 256 characters allowed fill columns 2 to 257, so the first one too
    // many is at 258.
    cases.refuse<std::int8_t>("a long name", type, "<" + std::string(300, 'n') + ">", VYR_RC_LIMIT_EXCEEDED,
                              "name = 256; check PDU #1 'T' at line 1 position 258");
    // The open comment swallows the end-tag, and the error is placed at the last of the 13 octets.
    cases.refuse<std::int8_t>("no end", type, "<T>5<!-- </T>", VYR_RC_INPUT_TOO_SHORT, "at line 1 position 13");
    cases.run();

    // The canonical rules allow nothing before the root, neither a declaration nor white space.
    CoderCases canonical{"CXER"};
    const Type same = canonical.types.integer().named("T");
    canonical.refuse<std::int8_t>("a declaration", same, declaration + "<T>5</T>", "D0166E");
    canonical.refuse<std::int8_t>("white space", same, "\n<T>5</T>", "whitespace not allowed");
    canonical.run();
}

// The value in memory for the type that recordIn describes; the fields are bound by member
// pointers, so both must change together.
struct Record
{
    Counted<char> name;
    Counted<std::int16_t> marks;
    double weight;
    Counted<std::uint8_t> id;
};

Type recordIn(TableBuilder& t)
{
    // The closing more() makes the type extensible, which lets unknown elements behind id be
    // skipped instead of refused.
    return t.sequence<Record>(
        "R", {t.field("name", t.ia5String(), &Record::name), t.field("marks", t.sequenceOf(t.integer()), &Record::marks),
              t.field("weight", t.real(), &Record::weight), t.field("id", t.objectIdentifier(), &Record::id), t.more()});
}

TEST(XerDecoder, namesComponentLineAndColumnAndStopsBehindTheRoot)
{
    TableBuilder t;
    t.pdu(recordIn(t));
    inAnyMemory([&] {
        World world{t, linkOf(rulesNamed("XER"), t)};
        // Line breaks inside a value count too. The 'x' stands on the fourth line behind two
        // spaces and the nine characters of <INTEGER>, so at position 12, and elements are
        // numbered from 1.
        EXPECT_FALSE(world.decode<Record>(VYR_XER, xml("<R><name>a\nb</name>\n<marks><INTEGER>1</INTEGER>\n  <INTEGER>x")));
        EXPECT_EQ(world.message(),
                  "D0155E: Expecting XML value of type 'INTEGER'; check element #2 (type: INTEGER) of field "
                  "'marks' (type: SEQUENCE OF) of PDU #1 'R' at line 4 position 12.\n");

        const std::string document = "<R><name/><marks/><weight>0</weight><id>1.2</id></R>";
        // Decoding ends with </R>. The unfinished second <R> does no harm, and the count of octets
        // read excludes even the line break before it.
        EXPECT_TRUE(world.decode<Record>(VYR_XER, xml(document + "\n<R>"))) << world.message();
        EXPECT_EQ(vyrGetBytesReadByDecoder(&world), document.size());
    });
}

TEST(XerDecoder, findsThePduByTheNameOfTheRootElement)
{
    TableBuilder t;
    // These get the numbers 1 to 3, of which 1 cannot be decoded as a PDU. The octets in front of
    // N are no part of the tag, which is plain <N>.
    t.noPdu().pdu(t.boolean().as<bool>()).pdu(t.integer().named("\x10\x10\x01N").as<std::int8_t>());
    World world{t, linkOf(rulesNamed("XER"), t)};
    // Gives the last type a second name: a root <Other> is found as PDU 3, just as <N> is.
    static const VyrRoutine names[] = {nullptr, reinterpret_cast<VyrRoutine>("Other")};
    vyrInitUserFunctions(&world, names);
    vyrSetEncodingRules(&world, VYR_XER);
    // Returns the number that was found, or the return code negated, so that one int tells both. A
    // pdu of 0 leaves the choice to the root element.
    const auto pduOf = [&](std::string document, int pdu = 0) {
        VyrBuf input{static_cast<std::uint32_t>(document.size()), reinterpret_cast<unsigned char*>(document.data())};
        void* value = nullptr;
        const int code = vyrDecode(&world, &pdu, &input, &value);
        if (code == 0) vyrFreePDU(&world, pdu, value);
        return code == 0 ? pdu : -code;
    };
    std::uint32_t features = 1 << 4;
    // The world keeps the address of features, so setting another bit below takes effect at once,
    // and the variable must outlive the calls.
    world.block->linkedRulesPtr = &features;
    EXPECT_EQ(pduOf("<N>1</N>"), -5);
    EXPECT_THAT(world.message(), HasSubstr("ambiguous PDU name: 'N'"));

    // The same document that was ambiguous before is now found by its name.
    features |= 1 << 6;
    EXPECT_EQ(pduOf("<BOOLEAN><true/></BOOLEAN>"), 2);
    EXPECT_EQ(pduOf("<N>1</N>"), 3);
    EXPECT_EQ(pduOf("<Other>1</Other>"), 3);
    EXPECT_EQ(pduOf("<Other>1</N>"), -5);
    // With the number given there is no search, and the second name that the search took is
    // refused.
    EXPECT_EQ(pduOf("<Other>1</Other>", 3), -5);
    EXPECT_EQ(pduOf("<M>1</M>"), -5);
    EXPECT_EQ(pduOf("<N>1</N>", 1), -3);
}

TEST(XerDecoder, takesZeroForTheFirstTypeWhenNumbersAreTypeIndexes)
{
    TableBuilder t;
    const Type first = t.integer().named("N").as<std::int8_t>();
    ASSERT_EQ(t.index(first), 0);
    World world{t.pdu(t.boolean().as<bool>()), linkOf(rulesNamed("XER"), t)};
    vyrSetInternalFlags(&world, VYR_API_TYPE_INDEXES);
    vyrSetEncodingRules(&world, VYR_XER);
    Octets document = xml("<N>5</N>");
    VyrBuf input{static_cast<std::uint32_t>(document.size()), document.data()};
    // Zero is a real index here, that of N, and not a request to search. The BOOLEAN is the PDU,
    // so mixing up the two numberings would show at once.
    int index = 0;
    void* value = nullptr;
    ASSERT_EQ(vyrDecode(&world, &index, &input, &value), 0) << world.message();
    EXPECT_EQ(*static_cast<const std::int8_t*>(value), 5);
    vyrFreePDU(&world, index, value);
}

TEST(XerDecoder, needsItsRoutinesAndATableWithNames)
{
    TableBuilder t;
    t.pdu(t.sequenceOf(t.integer()).named("T").as<Counted<std::int8_t>>());
    // Links the routine for SEQUENCE OF and none for INTEGER. An empty <T/> therefore decodes, and
    // the failure comes only with the first element.
    World world{t, linkOf(rulesNamed("XER"), t), [](VyrGlobal* starting) {
                    const std::uint32_t kind = VYR_KIND_SEQUENCE_OF_UNBND;
                    const auto routine = reinterpret_cast<VyrRoutine>(_vyr_dx_unbnd_seqof);
                    vyrLinkDXer(starting, 1, &kind, &routine);
                }};
    const auto codeOf = [&](const char* document) {
        return world.decode<Counted<std::int8_t>>(VYR_XER, xml(document)), world.code();
    };
    EXPECT_EQ(codeOf("<T/>"), 0);
    EXPECT_EQ(codeOf("<T><INTEGER>1</INTEGER></T>"), 25);
    // Names in the table are needed to match tags, so without this flag even <T/> fails, which had
    // decoded before.
    const_cast<VyrControlTable*>(world.controlTable)->flags &= ~VYR_TABLE_ENUM_NAMES;
    EXPECT_EQ(codeOf("<T/>"), 10);

    // The first octet is the most significant; after the call the two must read as 0x8040 in the
    // byte order of the machine.
    std::uint8_t octets[] = {0x80, 0x40};
    _vyr_dx_array_to_int(&world, octets, 2);
    EXPECT_EQ(load<std::uint16_t>(octets), 0x8040);
}

TEST(XerDecoder, tracesWhatItReads)
{
    TableBuilder t;
    World world{t.pdu(recordIn(t)), linkOf(rulesNamed("XER"), t)};
    vyrSetDecodingFlags(&world, DEBUGPDU);
    const Octets document =
        xml("<R><name>a&lt;</name><marks><INTEGER>-12</INTEGER><INTEGER>7 </INTEGER></marks>"
            "<weight>-0</weight><id>2.5.4</id></R>");
    // The lengths are those of the values, not of the document: "a&lt;" counts 2, and "7 " counts
    // 1 without its space. Only the total covers all 116 octets of the document.
    EXPECT_EQ(printedBy(world, [&] { world.decode<Record>(VYR_XER, document); }),
              "R SEQUENCE\n"
              "  name IA5String [length = 2]\n"
              "    \"a<\"\n"
              "  marks SEQUENCE OF\n"
              "    INTEGER [length = 3]\n"
              "      -12\n"
              "    INTEGER [length = 1]\n"
              "      7\n"
              "  weight REAL [length = 2]\n"
              "    -0\n"
              "  id OBJECT IDENTIFIER [length = 5]\n"
              "    { 2 5 4 }\n"
              "Total encoded length = 116\n");
}

// Adds whole pieces until the size is reached, so the result may be longer by less than one piece.
// An empty piece would loop forever.
std::string repeated(std::string_view piece, std::size_t octets = 1 << 20)
{
    std::string text;
    while (text.size() < octets) text += piece;
    return text;
}

// What took time in the square of the input would not end.
TEST(XerDecoder, takesAMegabyteOfAnythingInProportion)
{
    TableBuilder t;
    // Two PDUs are named T, so each input below carries its number instead of being found by name.
    t.pdu(recordIn(t)).pdu(t.integer().named("T").as<Counted<std::uint8_t>>()).pdu(t.any().named("T").as<Counted<char>>());
    // Left open behind the last known component, so that whatever follows is an unknown addition
    // to skip.
    const std::string known = "<R><name/><marks/><weight>0</weight><id>1.2</id>";
    // Each row gives the PDU number, the text and the expected code. <xyz> and </x1> both have
    // five octets, so 500,000 octets of each make 100,000 levels that close evenly; their names
    // differ, and 0 is still expected.
    const std::tuple<int, std::string, int> inputs[] = {
        {2, "<T>" + repeated("0") + "1</T>", 0},
        {2, "<T>" + repeated("9") + "</T>", 10},
        {1, "<R><name/><marks/><weight>" + repeated("1"), 5},
        {1, "<R><" + repeated("n"), 10},
        {1, "<R><name>" + repeated("&amp;<bel/>") + "</name>", 4},
        {1, "<R>" + repeated("<!--<-->"), 4},
        {1, known + repeated("<x/>") + "</R>", 0},
        {1, known + repeated("<xyz>", 500'000) + repeated("</x1>", 500'000) + "</R>", 0},
        {3, "<T>" + repeated("<x>"), 4},
    };
    for (const auto& [pdu, text, code] : inputs) {
        SCOPED_TRACE(text.substr(0, 70));
        World world{t, linkOf(rulesNamed("XER"), t)};
        const Octets input = xml(text);
        const HeapUse heap{world};
        world.decode<char>(VYR_XER, input, pdu);
        EXPECT_EQ(world.code(), code) << world.message();
        // Memory must stay in proportion as well: a buffer or stack may grow with the input, but
        // not beyond five times its size, even for input that is refused.
        EXPECT_LT(heap.most(), 5 * input.size());
    }
}

} // namespace
} // namespace vyr::test

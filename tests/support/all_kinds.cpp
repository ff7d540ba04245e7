#include "tests/support/all_kinds.hpp"

namespace vyr::test {
namespace {

using Octets8 = Counted<std::uint8_t>;

// Bits, most significant first; the rest of the last octet must not matter.
Octets8 bits(std::uint32_t count, const char* octets) { return {count, pointingTo<std::uint8_t>(octets).elements}; }

struct Record
{
    static constexpr std::uint8_t numberPresent = 0x80;
    std::uint8_t present;
    std::int32_t number;
    char* text;
    Octets8 octets;
    std::int16_t* level; // absent when NULL
    char* removed;       // from the specification, so it may lead nowhere
    std::int8_t last;
};

struct Choice
{
    std::uint16_t choice;
    union
    {
        std::int32_t number;
        char* text;
        Octets8 octets;
    };
    static Choice none() { return {0, {}}; }
    static Choice of(std::int32_t number)
    {
        Choice value{1, {}};
        value.number = number;
        return value;
    }
    static Choice of(const char* text)
    {
        Choice value{2, {}};
        value.text = const_cast<char*>(text);
        return value;
    }
};

char* text(const char* characters) { return const_cast<char*>(characters); }

} // namespace

AllKinds::AllKinds(TableBuilder& types) : types_{types}
{
    types.automaticTags().withoutPduTags();
    addNumbers();
    addBitStrings();
    addOctetStrings();
    addCharacterStrings();
    addIdentifiers();
    addTimes();
    addStructures();
    addLists();
    addEncodings();
}

void AllKinds::addSample(const std::string& name, const Type& type, const void* value, std::vector<const void*> equals,
                         std::vector<const void*> others)
{
    types_.pdu(type);
    samples_.push_back({name, type, types_.pduCount(), value, std::move(equals), std::move(others)});
}

void* AllKinds::keepOctets(const void* octets, std::size_t count)
{
    void* const block = memory_.emplace_back(count / sizeof(std::max_align_t) + 1).data();
    if (count != 0) std::memcpy(block, octets, count);
    return block;
}

void AllKinds::addNumbers()
{
    TableBuilder& t = types_;
    add<std::int8_t>("INTEGER, 1 octet", t.integer(), {{-5}, {5}});
    add<std::int32_t>("INTEGER", t.integer(), {{-5}, {251}, {5}});
    add<std::int64_t>("INTEGER, 8 octets", t.integer(), {{INT64_MIN}, {0}, {1}});
    add<std::uint16_t>("INTEGER, unsigned", t.integer().range(0, 65535), {{65535}, {255}});
    add<std::int32_t*>("INTEGER behind a pointer", t.integer(), {{keep(7)}, {keep(8)}, {nullptr}}, {{keep(7)}});
    add<Octets8>("INTEGER, huge", t.integer(), {{pointingTo<std::uint8_t>("\xFF\x80")}, {pointingTo<std::uint8_t>("\x80\x01")}},
                 {{pointingTo<std::uint8_t>("\x80")}, {pointingTo<std::uint8_t>("\xFF\xFF\x80")}});
    add<Octets8>("INTEGER, huge and unsigned", t.integer().magnitude(),
                 {{pointingTo<std::uint8_t>("\x80")}, {pointingTo<std::uint8_t>("\xFF\x80")}},
                 {{pointingTo<std::uint8_t>({"\0\x80", 2})}});
    add<std::int32_t>("ENUMERATED", t.enumerated({{"red", 0}, {"green", 1}}), {{1}, {0}});
    add<std::uint8_t>("ENUMERATED, unsigned", t.enumerated({{"red", 0}, {"green", 1}}), {{1}, {0}});
    add<std::uint8_t>("BOOLEAN", t.boolean(), {{1}, {0}}, {{2}, {0xFF}});
    add<std::uint8_t>("NULL", t.null(), {{0}}, {{1}});

    add<double>("REAL", t.real(), {{0.1}, {0.2}, {-0.1}});
    add<float>("REAL, 4 octets", t.real(), {{0.5}, {0}});
    add<char*>("REAL as text", t.real(), {{text("12.50")}, {text("12.51")}, {text("-12.5")}, {text("PLUS_INFINITY")}},
               {{text("125E-1")}, {text(" 12,5 ")}});
    MixedReal asText{1, {}};
    asText.text = text("0.1");
    MixedReal otherText{1, {}};
    otherText.text = text("0.2");
    MixedReal sameText{1, {}};
    sameText.text = text("1E-1");
    add<MixedReal>("REAL that may be text", t.real(), {{asText}, {otherText}, {{0, {0.1}}}}, {{sameText}});
    add<MixedReal>("REAL that may be text, but is none", t.real(), {{{0, {0.1}}}, {{0, {0.2}}}, {asText}});
}

void AllKinds::addBitStrings()
{
    TableBuilder& t = types_;
    const Type type = t.bitString();
    const Type named = type.names({{"first", 0}, {"third", 2}});
    using Bits = Varying<std::uint8_t, 3>;
    add<std::uint16_t>("BIT STRING in an integer", type, {{0xA000}, {0xA001}});
    add<std::uint8_t[2]>("BIT STRING, fixed", type.size(11), {{{0xAB, 0xC0}}, {{0xAB, 0xE0}}}, {{{0xAB, 0xDF}}});
    add<Octets8>("BIT STRING", type, {{bits(12, "\xAB\xC0")}, {bits(11, "\xAB\xC0")}, {bits(12, "\xAB\xD0")}, {{0, nullptr}}},
                 {{bits(12, "\xAB\xCF")}});
    add<Octets8>("BIT STRING with names", named, {{bits(4, "\xA0")}, {bits(5, "\xA8")}, {bits(2, "\x80")}},
                 {{bits(5, "\xA0")}, {bits(24, "\xA0\0\0")}, {bits(3, "\xBF")}});
    add<Bits>("BIT STRING in place", type, {{{12, {0xAB, 0xC0}}}, {{12, {0xAB, 0xD0}}}, {{0, {}}}}, {{{12, {0xAB, 0xCF, 1}}}});
    add<Bits>("BIT STRING in place, with names", named, {{{4, {0xA0}}}, {{5, {0xA8}}}}, {{{24, {0xA0, 0, 0}}}});
    add<Node<Octets8>*>(
        "BIT STRING, linked", type,
        {{linked<Octets8>({bits(8, "\xAB"), bits(4, "\xCF")})}, {linked<Octets8>({bits(3, "\xBF")})}, {nullptr}},
        {{linked<Octets8>({bits(3, "\xBF"), bits(9, "\x5E\0")})},
         {linked<Octets8>({{0, nullptr}, bits(8, "\xAB"), {0, nullptr}, bits(4, "\xC0")})}});
    add<Node<Bits>*>("BIT STRING, linked, in place", type,
                     {{linked<Bits>({{8, {0xAB}}, {4, {0xC0}}})}, {linked<Bits>({{8, {0xAB}}, {4, {0xD0}}})}},
                     {{linked<Bits>({{12, {0xAB, 0xC0}}})}});
    add<DoubleNode<Octets8>*>("BIT STRING, doubly linked", type, {{doublyLinked<Octets8>({bits(5, "\xB0")})}, {nullptr}},
                              {{doublyLinked<Octets8>({bits(3, "\xA0"), bits(2, "\x80")})}});
    add<DoubleNode<Bits>*>("BIT STRING, doubly linked, in place", type,
                           {{doublyLinked<Bits>({{5, {0xB0}}})}, {doublyLinked<Bits>({{3, {0xA0}}})}},
                           {{doublyLinked<Bits>({{3, {0xA0}}, {2, {0x80}}})}});
}

void AllKinds::addOctetStrings()
{
    using Octets4 = Varying<std::uint8_t, 4>;
    const auto octets = pointingTo<std::uint8_t>;
    const Type string = types_.octetString();
    for (const auto& [name, type] : {std::pair{"OCTET STRING", string}, std::pair{"ANY", types_.any()}}) {
        const std::string of = name;
        add<Octets8>(of, type, {{octets("\x04\x01x")}, {octets("\x04\x01y")}, {octets("\x04\x01")}, {{0, nullptr}}},
                     {{keep(std::array{octets("\x04\x01x")})->at(0)}});
        add<Octets4>(of + " in place", type, {{{3, {4, 1, 7}}}, {{3, {4, 1, 8}}}, {{4, {4, 1, 7, 0}}}}, {{{3, {4, 1, 7, 9}}}});
        add<Node<Octets8>*>(of + ", linked", type,
                            {{linked<Octets8>({octets("\x04\x01"), octets("x")})},
                             {linked<Octets8>({octets("\x04\x01y")})},
                             {linked<Octets8>({octets("\x04\x01")})},
                             {nullptr}},
                            {{linked<Octets8>({{0, nullptr}, octets("\x04\x01x"), {0, nullptr}})}});
        add<DoubleNode<Octets8>*>(of + ", doubly linked", type,
                                  {{doublyLinked<Octets8>({octets("\x04\x01"), octets("x")})},
                                   {doublyLinked<Octets8>({octets("\x04\x01y")})},
                                   {nullptr}},
                                  {{doublyLinked<Octets8>({octets("\x04"), octets("\x01x")})}});
    }
    add<Node<Octets4>*>("OCTET STRING, linked, in place", string,
                        {{linked<Octets4>({{2, {1, 2}}, {1, {3}}})}, {linked<Octets4>({{2, {1, 2}}, {1, {4}}})}},
                        {{linked<Octets4>({{3, {1, 2, 3}}})}});
    add<DoubleNode<Octets4>*>("OCTET STRING, doubly linked, in place", string,
                              {{doublyLinked<Octets4>({{2, {1, 2}}, {1, {3}}})}, {doublyLinked<Octets4>({{2, {1, 2}}})}},
                              {{doublyLinked<Octets4>({{3, {1, 2, 3}}})}});
    using Block = Trailing<std::uint8_t>;
    const auto block = [this](Varying<std::uint8_t, 8> octets) { return reinterpret_cast<Block*>(keep(octets)); };
    add<Block*>("OCTET STRING in a block of its own", string, {{block({6, {1, 2, 3, 4, 5, 6}})}, {block({5, {1, 2, 3, 4, 5}})}},
                {{block({6, {1, 2, 3, 4, 5, 6}})}});
}

void AllKinds::addCharacterStrings()
{
    TableBuilder& t = types_;
    const Type type = t.ia5String();
    using Text4 = Varying<char, 4>;
    using Characters = Counted<char>;
    add<char[4]>("IA5String, padded", type.padded(), {{{'a', 'b', ' ', ' '}}, {{'a', 'b', 'c', ' '}}});
    add<char[6]>("IA5String in an array", type, {{"ab"}, {"abc"}, {""}}, {{{'a', 'b', 0, 'x'}}});
    add<char*>("IA5String", type, {{text("a long text")}, {text("a long tex")}, {text("")}});
    add<Text4>("IA5String in place", type, {{{2, "ab"}}, {{2, "ac"}}, {{3, "ab"}}}, {{{2, "abc"}}});
    add<Characters>("IA5String with a length", type, {{pointingTo("ab")}, {pointingTo("ac")}, {{0, nullptr}}});
    add<Node<Characters>*>(
        "IA5String, linked", type,
        {{linked<Characters>({pointingTo("ab"), pointingTo("c")})}, {linked<Characters>({pointingTo("ab")})}},
        {{linked<Characters>({pointingTo("abc")})}});
    add<Node<Text4>*>("IA5String, linked, in place", type,
                      {{linked<Text4>({{2, "ab"}, {1, "c"}})}, {linked<Text4>({{2, "ab"}})}}, {{linked<Text4>({{3, "abc"}})}});
    using Segment = Held<char[4]>;
    const auto texts = [this](std::vector<Segment> segments) { return reinterpret_cast<Node<char[4]>*>(linked(segments)); };
    add<Node<char[4]>*>("IA5String, linked texts", type, {{texts({{"ab"}, {"c"}})}, {texts({{"ab"}})}}, {{texts({{"abc"}})}});
    const auto doubleTexts = [this](std::vector<Segment> segments) {
        return reinterpret_cast<DoubleNode<char[4]>*>(doublyLinked(segments));
    };
    add<DoubleNode<char[4]>*>("IA5String, doubly linked texts", type, {{doubleTexts({{"ab"}, {"c"}})}, {doubleTexts({{"ab"}})}},
                              {{doubleTexts({{"a"}, {"bc"}})}});
    add<DoubleNode<Characters>*>("IA5String, doubly linked", type,
                                 {{doublyLinked<Characters>({pointingTo("ab"), pointingTo("c")})}, {nullptr}},
                                 {{doublyLinked<Characters>({pointingTo("abc")})}});
    add<DoubleNode<Text4>*>("IA5String, doubly linked, in place", type,
                            {{doublyLinked<Text4>({{2, "ab"}, {1, "c"}})}, {nullptr}}, {{doublyLinked<Text4>({{3, "abc"}})}});

    using Wide = Counted<std::uint16_t>;
    add<Wide>("BMPString", t.bmpString(),
              {{{2, array<std::uint16_t>({0x3B1, 0x3B2})}}, {{2, array<std::uint16_t>({0x3B1, 0x3B3})}}, {{0, nullptr}}});
    using Wider = Counted<std::uint32_t>;
    add<Wider>("UniversalString", t.universalString(),
               {{{2, array<std::uint32_t>({0x3B1, 0x1F600})}}, {{2, array<std::uint32_t>({0x3B1, 0x1F601})}}, {{0, nullptr}}});
}

void AllKinds::addIdentifiers()
{
    TableBuilder& t = types_;
    const Type type = t.objectIdentifier();
    using Arcs = Varying<std::uint32_t, 4, std::uint16_t>;
    using ManyArcs = Counted<std::uint16_t, std::uint16_t>;
    using Encoded = Varying<std::uint8_t, 4>;
    add<Arcs>("OBJECT IDENTIFIER", type, {{{3, {1, 3, 6}}}, {{3, {1, 3, 7}}}, {{2, {1, 3}}}}, {{{3, {1, 3, 6, 1}}}});
    add<ManyArcs>("OBJECT IDENTIFIER behind a pointer", type,
                  {{{3, array<std::uint16_t>({1, 3, 6})}}, {{2, array<std::uint16_t>({1, 3})}}, {{0, nullptr}}});
    add<Node<std::uint32_t>*>("OBJECT IDENTIFIER, linked", type,
                              {{linked<std::uint32_t>({1, 3, 6})}, {linked<std::uint32_t>({1, 3})}, {nullptr}});
    add<Octets8>("OBJECT IDENTIFIER, encoded", type,
                 {{pointingTo<std::uint8_t>("\x2B\x06")}, {pointingTo<std::uint8_t>("\x2B")}});
    add<Encoded>("OBJECT IDENTIFIER, encoded in place", type, {{{2, {0x2B, 6}}}, {{1, {0x2B}}}}, {{{2, {0x2B, 6, 1}}}});
    add<Octets8>("RELATIVE-OID", t.relativeOid(), {{pointingTo<std::uint8_t>("\x03\x06")}, {pointingTo<std::uint8_t>("\x03")}});
    add<Encoded>("RELATIVE-OID in place", t.relativeOid(), {{{2, {3, 6}}}, {{1, {3}}}});
}

void AllKinds::addTimes()
{
    TableBuilder& t = types_;
    add<VyrTimeStruct>("UTCTime", t.utcTime(), {{{24, 2, 29, 10, 30, 0, 0, 0, 1, 0}}, {{24, 2, 29, 10, 30, 0, 0, 60, 0, 0}}},
                       {{{24, 2, 29, 10, 30, 0, 0, 0, 1, 9}}});
    add<VyrTimeStruct>("GeneralizedTime", t.generalizedTime(),
                       {{{2024, 2, 29, 10, 30, 0, 500, 0, 1, 0}}, {{2024, 2, 29, 10, 30, 0, 501, 0, 1, 0}}});
    add<char*>("UTCTime as text", t.utcTime(), {{text("2402291030Z")}, {text("2402291130+0100")}}, {{text("240229103000Z")}});
    add<char*>(
        "GeneralizedTime as text", t.generalizedTime(),
        {{text("20240229103000.123456Z")}, {text("20240229103000.123457Z")}, {text("20240229103000.123456")}, {text("now")}},
        {{text("20240229103000.1234560Z")}});
    add<char*>("TIME", t.time(), {{text("2024-02-29T10:30+01/P1M")}, {text("2024-02-29T10:30+02/P1M")}, {text("2024")}},
               {{text("2024-02-29T10:30+01:00/P0Y1M")}});
    add<char[12]>("DATE", t.date(), {{"2024-02-29"}, {"2024-02-28"}});
}

void AllKinds::addStructures()
{
    TableBuilder& t = types_;
    const std::initializer_list<Field> fields = {
        t.field("number", t.integer(), &Record::number).defaultsTo(5).present(Record::numberPresent),
        t.field("text", t.utf8String(), &Record::text),
        t.field("octets", t.octetString(), &Record::octets),
        t.field("level", t.integer(), &Record::level).optional(),
        t.field("removed", t.utf8String(), &Record::removed).removed(),
        t.field("last", t.integer(), &Record::last),
    };
    const Octets8 octets = pointingTo<std::uint8_t>("xy");
    char* const nowhere = reinterpret_cast<char*>(16);
    const Record record{0, 0, text("text"), octets, keep<std::int16_t>(1), nowhere, 0};
    const std::vector<Held<Record>> records = {
        {record},
        {{0x80, 6, text("text"), octets, record.level, nowhere, 0}},
        {{0, 0, text("texts"), octets, record.level, nowhere, 0}},
        {{0, 0, text("text"), octets, nullptr, nowhere, 0}},
        {{0, 0, text("text"), octets, record.level, nowhere, 1}},
    };
    const std::vector<Held<Record>> equals = {{{0x80, 5, text("text"), octets, keep<std::int16_t>(1), nullptr, 0}}};
    add("SEQUENCE", t.sequence<Record>("Sequence").fields(fields), records, equals);
    add("SET", t.set<Record>("Set").fields(fields), records, equals);
    add("EMBEDDED PDV", t.embeddedPdv<Record>("EmbeddedPdv").fields(fields), records, equals);
    add("CHARACTER STRING", t.characterString<Record>("CharacterString").fields(fields), records, equals);
    add<Record*>("SEQUENCE behind a pointer", t.sequence<Record>("Pointed").fields(fields), {{keep(record)}, {nullptr}},
                 {{keep(equals[0].value)}});

    add<Choice>("CHOICE",
                t.choice<Choice>("Choice").fields({
                    t.field("number", t.integer(), &Choice::number),
                    t.field("text", t.utf8String(), &Choice::text),
                    t.field("octets", t.octetString(), &Choice::octets),
                }),
                {{Choice::of("text")}, {Choice::of("texts")}, {Choice::of(5)}, {Choice::none()}});
}

void AllKinds::addLists()
{
    TableBuilder& t = types_;
    using Texts = std::vector<char*>;
    const Texts texts = {text("a"), text("b"), text("b")};
    const Texts others = {text("a"), text("b"), text("c")};
    const Texts shorter = {text("a"), text("b")};
    const Texts reordered = {text("b"), text("a"), text("b")};
    const auto addAll = [&](const std::string& name, const Type& type, bool isSet) {
        const auto forms = [&](const std::string& form, auto make) {
            using List = decltype(make(texts));
            const std::vector<Held<List>> order = {{make(reordered)}};
            std::vector<Held<List>> differ = {{make(texts)}, {make(others)}, {make(shorter)}, {make({})}};
            if (!isSet) differ.push_back(order[0]);
            add<List>(name + form, type, differ, isSet ? order : std::vector<Held<List>>{});
        };
        forms(" in place", [](const Texts& elements) {
            Varying<char*, 3> list{static_cast<std::uint32_t>(elements.size()), {}};
            std::copy(elements.begin(), elements.end(), list.elements);
            return list;
        });
        forms("", [this](const Texts& elements) {
            char** const array = static_cast<char**>(keepOctets(elements.data(), elements.size() * sizeof(char*)));
            return Counted<char*>{static_cast<std::uint32_t>(elements.size()), elements.empty() ? nullptr : array};
        });
        forms(", linked", [this](const Texts& elements) { return linked(elements); });
        forms(", doubly linked", [this](const Texts& elements) { return doublyLinked(elements); });
        forms(" with a header", [this](const Texts& elements) { return headed(elements); });
        forms(", linked, behind a pointer", [this](const Texts& elements) { return keep(linked(elements)); });
    };
    addAll("SEQUENCE OF", t.sequenceOf(t.ia5String()), false);
    addAll("SET OF", t.setOf(t.ia5String()), true);
}

void AllKinds::addEncodings()
{
    TableBuilder& t = types_;
    const auto octets = pointingTo<std::uint8_t>;
    const Type integer = t.integer().as<std::int32_t>();
    const int pdu = t.requirePdu(integer);
    const int pointerPdu = t.requirePdu(t.integer().as<std::int32_t*>());
    const auto encoded = [&](const char* contents) {
        return VyrOpenTypeValue{0, static_cast<std::uint32_t>(std::strlen(contents)), text(contents), nullptr};
    };
    const auto decoded = [&](int number) { return VyrOpenTypeValue{pdu, 0, nullptr, keep(number)}; };
    add<VyrOpenTypeValue>("open type, encoded", t.openType(),
                          {{encoded("\x02\x01\x05")}, {encoded("\x02\x01\x06")}, {decoded(5)}});
    add<VyrOpenTypeValue>("open type, decoded", t.openType(), {{decoded(5)}, {decoded(6)}, {encoded("\x02\x01\x05")}},
                          {{{pdu, 1, text("x"), keep(5)}}});
    add<VyrOpenTypeValue>("open type with a pointer", t.openType(),
                          {{{pointerPdu, 0, nullptr, keep(keep(5))}}, {{pointerPdu, 0, nullptr, keep(keep(6))}}});
    add<DescribedOpenType<>>(
        "open type with a layout of its own", t.openType(),
        {{{static_cast<std::uint16_t>(pdu), {}, keep(5)}}, {{0, {3, octets("\x02\x01\x06").elements}, nullptr}}});
    add<VyrOpenTypeValue>("deferred", t.deferred(integer), {{{0, 0, nullptr, keep(5)}}, {encoded("\x02\x01\x06")}},
                          {{decoded(5)}});
    add<VyrOpenTypeValue>("deferred, borrowed", t.deferred(integer, VYR_KIND_OPEN_TYPE_REF_B),
                          {{{0, 0, nullptr, keep(5)}}, {{0, 0, nullptr, keep(6)}}});

    const Type string = t.octetString();
    add<Contained<std::int32_t>>(
        "CONTAINING", t.containing(string, integer),
        {{{octets("\x02\x01\x05"), keep(5)}}, {{octets("\x02\x01\x06"), keep(6)}}, {{octets("y"), nullptr}}},
        {{{octets("y"), keep(5)}}});
    add<Octets8>("CONTAINING, encoded only", t.containing(string, integer), {{octets("x")}, {octets("y")}});
    add<Contained<std::int32_t>>("BIT STRING CONTAINING", t.containing(t.bitString(), integer, VYR_PER_UNALIGNED),
                                 {{{bits(4, "\xA0"), nullptr}}, {{bits(3, "\xA0"), nullptr}}});
}

} // namespace vyr::test

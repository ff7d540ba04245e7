// The examples of X.691, Annex A, in both variants.
#include <gtest/gtest.h>

#include "tests/per/fields.hpp"

namespace vyr::test {
namespace {

// Compares the coder's output with fixed octets, given as hexadecimal text with the aligned
// variant first and the unaligned one second. One builder makes the personnel record in three
// forms: plain, with constraints, and with constraints and extension markers. Three tests each
// pass a form and its octets to a checking function, which describes the type, fills in one and
// the same person and runs the case. The last test builds a type of its own, in which a CHOICE and
// a group of additions are extended at once.
struct Name
{
    const char *given, *initial, *family;
};

struct Child
{
    std::uint8_t present;
    Name name;
    const char* dateOfBirth;
    std::int32_t sex;
};

struct Personnel
{
    std::uint8_t present;
    Name name;
    std::int32_t number;
    const char *title, *dateOfHire;
    Name spouse;
    Counted<Child> children;
};

enum class Example
{
    plain,
    constrained,
    extensible
};

Type personnelType(TableBuilder& t, Example example)
{
    const bool isExtensible = example == Example::extensible;
    const auto limited = [&](const Type& plain, const Type& constrained) {
        return example == Example::plain ? plain : isExtensible ? constrained.extensible() : constrained;
    };
    // Additions are dropped unless the type is extensible, so sex is a component in that form
    // alone. The marker has to stand between root and additions, because what follows it is
    // encoded as an open type behind the whole root.
    const auto fields = [&](std::vector<Field> root, std::vector<Field> additions = {}) {
        if (!isExtensible) return root;
        root.push_back(t.more());
        root.insert(root.end(), additions.begin(), additions.end());
        return root;
    };
    const Type text = t.visibleString();
    // The index of a character follows the character codes, not this listing: '-' is 0, 'A' is 2
    // and 'J' is 11. With 54 characters the unaligned variant takes 6 bits for each, 001011 for
    // 'J', and the aligned one takes 8.
    const Type letters = text.from("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ-.");
    // A length from 1 to 64 travels as 6 bits holding one less. For "John" that is 000011, which
    // behind the presence bit 1 of the children gives the first octet 86.
    const Type word = limited(text, letters.size(1, 64));
    const Type date = limited(text, text.from("0123456789").size(8));
    const Type name = t.sequence<Name>("Name").fields(fields({
        t.field("givenName", word, &Name::given),
        t.field("initial", example == Example::plain ? text : letters.size(1), &Name::initial),
        t.field("familyName", word, &Name::family),
    }));
    // What is encoded is the position among the sorted values. Female, 2, has index 1 and becomes
    // the bits 01, seen as the last octet 40 of the aligned extensible record.
    const Type sex = t.enumerated({{"male", 1}, {"female", 2}, {"unknown", 3}});
    const Type child =
        t.set<Child>("ChildInformation")
            .fields(fields({t.field("name", name, &Child::name), t.field("dateOfBirth", date, &Child::dateOfBirth)},
                           {t.field("sex", sex, &Child::sex).optional(0x80)}));
    const Type children = isExtensible ? t.sequenceOf(child).size(2).extensible() : t.sequenceOf(child);
    // Fields are encoded in this order, so the number 51 (01 33) comes before the title (08 and
    // "Director").
    return t.set<Personnel>("PersonnelRecord")
        .fields(fields({
            t.field("name", name, &Personnel::name),
            t.field("number", isExtensible ? t.integer().range(0, 9999).extensible() : t.integer(), &Personnel::number),
            t.field("title", text, &Personnel::title),
            t.field("dateOfHire", date, &Personnel::dateOfHire),
            t.field("nameOfSpouse", name, &Personnel::spouse),
            t.field("children", children, &Personnel::children).optional(0x80),
        }));
}

void checkPersonnel(Example example, const Encodings& encodings)
{
    CoderCases cases{"PER", "UPER"};
    // Susan's sex is set in every form, but her presence bit only where the type has that
    // component.
    const std::uint8_t hasSex = example == Example::extensible ? 0x80 : 0;
    Child children[] = {{0, {"Ralph", "T", "Smith"}, "19571111"}, {hasSex, {"Susan", "B", "Jones"}, "19590717", 2}};
    const Personnel john{0x80, {"John", "P", "Smith"}, 51, "Director", "19710917", {"Mary", "T", "Smith"}, {2, children}};
    cases.add("John Smith", personnelType(cases.types.automaticTags(), example), john, encodings);
    cases.run(0, STRICT_ENCODING_DECODING_RULES);
}

TEST(PerExamples, aRecordWithoutConstraints)
{
    checkPersonnel(
        Example::plain,
        {"80044A6F 686E0150 05536D69 74680133 08446972 6563746F 72083139 37313039 3137044D 61727901 5405536D 69746802"
         "0552616C 70680154 05536D69 74680831 39353731 31313105 53757361 6E014205 4A6F6E65 73083139 35393037 3137",
         "824ADFA3 700D005A 7B74F4D0 02661113 4F2CB8FA 6FE410C5 CB762C1C B16E0937 0F2F2035 0169EDD3 D340102D 2C3B3868"
         "01A80B4F 6E9E9A02 18B96ADD 8B162C41 69F5E787 700C2059 5BF765E6 10C5CB57 2C1BB16E"});
}

TEST(PerExamples, aRecordWithConstraints)
{
    checkPersonnel(
        Example::constrained,
        {"864A6F68 6E501053 6D697468 01330844 69726563 746F7219 7109170C 4D617279 5410536D 69746802 1052616C 70685410"
         "536D6974 68195711 11105375 73616E42 104A6F6E 65731959 0717",
         "865D51D2 888A5125 F1809984 44D3CB2E 3E9BF90C B8848B86 7396E8A8 8A5125F1 81089B93 D71AA229 4497C632 AE222222"
         "985CE521 885D54C1 70CAC838 B8"});
}

TEST(PerExamples, aRecordWithExtensionMarkers)
{
    checkPersonnel(
        Example::extensible,
        {"40C04A6F 686E5008 536D6974 68000033 08446972 6563746F 72001971 0917034D 61727954 08536D69 74680100 52616C70"
         "68540853 6D697468 00195711 11820053 7573616E 42084A6F 6E657300 19590717 010140",
         "40CBAA3A 5108A512 5F180330 889A7965 C7D37F20 CB8848B8 19CE5BA2 A114A24B E3011372 7AE35422 94497C61 95711118"
         "22985CE5 21842EAA 60B832B2 0E2E0202 80"});
}

TEST(PerExamples, aRecordWithAdditionGroups)
{
    struct C
    {
        std::uint16_t choice;
        // Braces initialise the first member of a union, so e leads here and {2, {true}} can set
        // it, although d is alternative 1.
        union
        {
            bool e;
            std::int32_t d;
            const char* f;
        };
    };
    struct Ax
    {
        std::uint8_t present;
        std::uint8_t a;
        bool b;
        C c;
        const char* g;
        bool h;
        Counted<std::uint16_t> i;
        const char* j;
    };
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types.automaticTags();
    const Type c = t.choice<C>("C", {t.field("d", t.integer(), &C::d), t.more(), t.field("e", t.boolean(), &C::e),
                                     t.field("f", t.ia5String(), &C::f)});
    // Two markers enclose the additions, so i and j belong to the root and their presence bits
    // come before a.
    const Type ax = t.sequence<Ax>(
        "Ax",
        {t.field("a", t.integer().range(250, 253), &Ax::a), t.field("b", t.boolean(), &Ax::b), t.field("c", c, &Ax::c),
         t.more(), t.group({t.field("g", t.numericString().size(3), &Ax::g), t.field("h", t.boolean(), &Ax::h).optional(0x80)}),
         t.more(), t.field("i", t.bmpString(), &Ax::i).optional(0x40), t.field("j", t.printableString(), &Ax::j).optional()});
    // The first octet 9E is 1 for extended, 00 for i and j, 11 for 253 - 250, 1 for b, then 1 and
    // 0 to start the index of e among the additions. The group's 91A4 is 1 for h present, 0010
    // 0011 0100 for "123", and 1 for h.
    cases.add("all additions", ax, Ax{0x80, 253, true, {2, {true}}, "123", true}, {"9E000180 010291A4", "9E000600 040A4690"});
    // A group is present as soon as one member is, and then g, which isn't optional, must be there
    // too.
    cases.refuseValue("half a group", ax, Ax{0x80, 253, true, {2, {true}}, nullptr, true}, "extension group: g");
    cases.run(0, STRICT_ENCODING_DECODING_RULES);
}

} // namespace
} // namespace vyr::test

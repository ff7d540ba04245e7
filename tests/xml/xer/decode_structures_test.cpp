// How the XER decoder matches elements with components, alternatives and items, and what it does with those of newer versions.
#include <gmock/gmock.h>

#include "tests/xml/xer/decode_cases.hpp"

namespace vyr::test {
namespace {

// Checks how the XER decoder matches elements with the components of sequences and sets, with
// alternatives and with list items, and how it handles elements that the type does not know. Five
// is the common target: a set of presence bits and five small numbers, filled from content that a
// string such as "a b" describes. Structures prepares fields for it in required, optional and
// added variants, from which each test puts together a type. Later tests use their own structures
// to watch for writes past an array, large sets and unknown elements that are kept for encoding
// again.
struct Five
{
    std::uint8_t present;
    std::int8_t a, b, c, d, e;
};

// "a b": <a>1</a><b>1</b>
std::string elements(std::string_view names)
{
    std::string text;
    for (const char name : names)
        if (name != ' ') text += std::string{"<"} + name + ">1</" + name + ">";
    return text;
}

// Its refuse hides the one of the base class, so a case with literal XML has to call
// DecodeCases::refuse by its full name.
struct Structures : DecodeCases
{
    // The field members below are built before this body runs, so the request for automatic tags
    // comes after the fields but before the first type.
    explicit Structures(const char* rules) : DecodeCases{rules} { types.automaticTags(); }

    // The default argument is evaluated at the call, so the line passed on is that of the test and
    // not of this helper.
    void refuse(const Type& type, std::string_view names, const std::string& message, Line line = Line::here())
    {
        DecodeCases::refuse<Five>(type, elements(names), message, line);
    }
    Type sequence(std::initializer_list<Field> fields) { return types.sequence<Five>("T", fields); }
    FieldOf<std::int8_t> field(const char* name, std::int8_t Five::*member)
    {
        return types.field(name, types.integer(), member);
    }

    // The mark for a gap of extensions, shared by the types that need one.
    const Field more = types.more();
    FieldOf<std::int8_t> a = field("a", &Five::a), b = field("b", &Five::b), c = field("c", &Five::c), d = field("d", &Five::d),
                         e = field("e", &Five::e);
    // Each number is the component's bit in Five::present: 0x40 for b, 0x20 for c and 0x10 for d.
    // The optional ones may be missing freely; the added ones have a bit as well, but may be
    // missing only as a version that lacks them would leave them out.
    const Field maybeB = field("b", &Five::b).optional(0x40), maybeC = field("c", &Five::c).optional(0x20);
    const Field addedB = field("b", &Five::b).present(0x40), addedC = field("c", &Five::c).present(0x20),
                addedD = field("d", &Five::d).present(0x10);
};

TEST(XerDecoder, matchesTheComponentsOfASequenceInOrder)
{
    Structures s{"XER"};
    const Type plain = s.sequence({s.a, s.maybeB, s.d});
    s.accept(plain, "<a >1</a ><d>1</d>", Five{.a = 1, .d = 1});
    // Reading d passes over the optional b, and the decoder does not go back for it.
    s.refuse(plain, "a d b", "identifier: 'b'");
    s.refuse(plain, "d a", "Field omitted: a;");
    s.refuse(plain, "a b", "Field omitted: d;");
    // A closed type reports a second a as an unexpected element. The extensible one below has to
    // tell it from an unknown addition, so there it is called repeated.
    s.refuse(plain, "a a", "identifier: 'a'");
    s.DecodeCases::refuse<Five>(plain, "<a>5x</a><d>1</d>", "D0154E: Expecting XML end-tag; check field 'a'");
    s.DecodeCases::refuse<Five>(plain, "<a>5</d>", "start-tag name: 'd'");
    s.DecodeCases::refuse<Five>(plain, "x<a>5</a>", "D0149E");
    // The component a is complete and no other has begun, so the message points to the PDU rather
    // than to a field.
    for (const char* const next : {"x", "< d>", "<d x='1'/>", "<!d>"})
        s.DecodeCases::refuse<Five>(plain, std::string{"<a>5</a>"} + next, "; check PDU #1 'T'");
    s.refuse(s.sequence({s.a, s.field("b", &Five::b).removed()}), "a b", "D0121E");

    const Type extensible = s.sequence({s.a, s.maybeB, s.maybeC, s.more});
    s.accept(extensible, elements("a x y"), Five{.a = 1});
    s.refuse(extensible, "a a", "Field repeated: a;");
    s.refuse(extensible, "a c b", "Field repeated: b;");
    // The x could be an addition until c follows. A component of the root after it shows that x
    // stood in the wrong place, and so x is named, not c.
    s.refuse(extensible, "a x c", "identifier: 'x'");
    s.run();
}

TEST(XerDecoder, tellsOlderSendersFromWrongOnes)
{
    Structures s{"XER"};
    TableBuilder& t = s.types;
    // The additions b and c stand between two marks, and e belongs to the root again, so it is
    // required from old and new senders alike.
    const Type additions = s.sequence({s.a, s.more, s.addedB, s.addedC, s.more, s.e});
    s.accept(additions, elements("a e"), Five{.a = 1, .e = 1});
    // The decoder knows b and c, so x may follow them as something newer; 0x60 is the bits of
    // both.
    s.accept(additions, elements("a b c x e"), Five{0x60, 1, 1, 1, 0, 1});
    // Versions only append. A sender that knows c also knows b, so c without b comes from no
    // version. For the same reason x is refused below where c is missing before it.
    s.refuse(additions, "a c e", "extension field is not present: b;");
    s.refuse(additions, "a b x e", "identifier: 'x'");
    s.refuse(additions, "a b c x", "Field omitted: e;");
    s.refuse(additions, "a b c e x", "identifier: 'x'");

    const Type group = s.sequence({s.a, s.more, t.group({s.addedB, s.addedC}), s.addedD});
    s.accept(group, elements("a"), Five{.a = 1});
    // The components of a group were added together, so one without the other is wrong, whether
    // the content ends there or d follows.
    s.refuse(group, "a b", "in extension group: c;");
    s.refuse(group, "a b d", "in extension group: c;");
    s.refuse(group, "a c", "in extension group: b;");
    // The optional d shows that the second group is there, which requires the earlier b. That gap
    // is reported before the missing c.
    s.refuse(s.sequence({s.a, s.more, s.addedB, t.group({s.addedC, s.field("d", &Five::d).optional(0x10)})}), "a d",
             "extension field is not present: b;");

    // The first and the third group carry the same mark.
    const Type groups = s.sequence({s.a, s.more, t.group({s.addedB}), t.group({s.maybeC}), t.group({s.addedD}), s.more, s.e});
    s.accept(groups, elements("a b e"), Five{0x40, 1, 1, 0, 0, 1});
    s.run();
}

TEST(XerDecoder, takesTheComponentsOfASetInAnyOrderButNotUnderCxer)
{
    Structures s{"XER"};
    const Type set = s.types.set<Five>("T", {s.a, s.e, s.more, s.addedB, s.types.group({s.addedC, s.addedD})});
    // Even the unknown x may stand between known components, and 0x70 is the bits of b, c and d.
    // What is missing can be told only at the end of the set.
    s.accept(set, elements("d x e b a c"), Five{0x70, 1, 1, 1, 1, 1});
    s.refuse(set, "e a e", "Field repeated: e;");
    s.refuse(set, "e", "Field omitted: a;");
    s.refuse(set, "a e c d", "extension field is not present: b;");
    s.refuse(set, "a e b d", "in extension group: c;");
    s.refuse(s.types.set<Five>("T", {s.a}), "a x", "identifier: 'x'");
    s.run();

    Structures canonical{"CXER"};
    const Field defaulted = canonical.field("b", &Five::b).defaultsTo(7).present(0x40);
    const Type ordered = canonical.types.set<Five>("T", {canonical.a, defaulted, canonical.c});
    // CXER gives a set a fixed order, so it is matched like a sequence: b in front means that a
    // was left out.
    canonical.refuse(ordered, "b a c", "Field omitted: a;");
    // A missing component with a default is filled in by other rules, but here its value has to be
    // written out.
    canonical.refuse(ordered, "a c", "default value encoding should have been present");
    canonical.DecodeCases::refuse<Five>(canonical.sequence({canonical.maybeB}), "", "empty-element tag expected");
    canonical.run();
}

struct Wide
{
    std::int8_t numbers[130];
};

TEST(XerDecoder, keepsTrackOfALargeSet)
{
    TableBuilder t;
    t.automaticTags();
    std::vector<Field> fields;
    std::string backwards;
    for (std::uint32_t i = 0; i < std::size(Wide{}.numbers); ++i) {
        const std::string name = "a-name-of-many-letters-" + std::to_string(i);
        fields.push_back(t.field(name, t.integer(), &Five::a));
        // The field is made with a member of Five merely for its type. The numbers are one octet
        // each, so the index serves as the offset in Wide.
        fields.back().offset = i;
        // Inserting at the front puts component 129 first and 0 last, the reverse of the type's
        // order. The remainder keeps the values within an int8_t, so 129 carries 29.
        backwards.insert(0, "<" + name + ">" + std::to_string(i % 100) + "</" + name + ">");
    }
    World world{t.pdu(t.set<Wide>("T").fields(fields)), linkOf(rulesNamed("XER"), t)};
    const auto value = world.decode<Wide>(VYR_XER, xml("<T>" + backwards + "</T>"));
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ(value->numbers[129], 29);
    // The first >< is where component 129 ends and 128 begins, so the text from there lacks just
    // the highest component.
    EXPECT_FALSE(world.decode<Wide>(VYR_XER, xml("<T>" + backwards.substr(backwards.find("><") + 1) + "</T>")));
    EXPECT_THAT(world.message(), testing::HasSubstr("omitted: a-name-of-many-letters-129;"));
}

struct Either
{
    // Counts the alternatives from 1; 0 means an unknown one.
    std::uint8_t choice;
    union
    {
        std::int8_t number;
        char nothing;
        UnknownAlternative unknown;
    };
};

TEST(XerDecoder, readsAlternativesAndItems)
{
    DecodeCases cases{"XER"};
    TableBuilder& t = cases.types;
    const Field number = t.field("n", t.integer(), &Either::number), nothing = t.field("z", t.null(), &Either::nothing);
    const Type either = t.choice<Either>("T", {number, nothing});
    cases.refuse<Either>(either, cases.emptyTag, "D0149E");
    cases.refuse<Either>(either, "", "D0149E");
    cases.refuse<Either>(either, "<x/>", "identifier: 'x'");
    cases.refuse<Either>(either, "<n>5</z>", "start-tag name: 'z'");
    cases.refuse<Either>(either, "<z/><z/>", "D0154E");

    static Either both[] = {{2, {}}, {1, {5}}};
    cases.accept(t.sequenceOf(either), " <z></z> <n>5</n> ", Counted<Either>{2, both});
    static char nulls[2];
    // Items of type NULL go by the name of their type, so the identifier given to the list has no
    // effect.
    cases.accept(t.sequenceOf(t.null(), "ignored"), "<NULL></NULL><NULL/>", Counted<char>{2, nulls});
    cases.refuse<Counted<char>>(t.sequenceOf(t.null()), "<NULL/>xx", "D0149E");
    cases.refuse<Counted<char>>(t.sequenceOf(t.null()), "<NIL/>", "identifier: 'NIL'");
    cases.refuse<Counted<bool>>(t.sequenceOf(t.boolean()), "<true/>x", "D0155E");

    using Numbers = Counted<std::int8_t>;
    cases.refuse<Numbers>(t.sequenceOf(t.integer(), "n"), "<n>1</n><INTEGER>2</INTEGER>", "element type: 'INTEGER'");
    // The flag for truncation does not excuse a third item while constraints are checked.
    cases.refuse<Numbers>(t.sequenceOf(t.integer(), "n").size(1, 2).with(VYR_TYPE_TRUNCATE), elements("n n n"),
                          VYR_RC_CONSTRAINT_VIOLATED, "length of value = 3");
    static char* iri[] = {const_cast<char*>("/ISO")};
    cases.accept(t.sequenceOf(t.string(35)), "<OID-IRI>/ISO</OID-IRI>", Counted<char*>{1, iri});
    cases.run();
}

struct InPlace
{
    Varying<std::int8_t, 2> list;
    // Follows the list's array of two, so a third item written there would disturb it; reading 4
    // into it also shows that the decoder went on correctly after the dropped items.
    std::int8_t behind;
};

TEST(XerDecoder, dropsItemsOnlyWhereTheTypeOrTheApplicationAllowsIt)
{
    DecodeCases cases{"XER"};
    TableBuilder& t = cases.types;
    const auto holding = [&](const Type& list) {
        return t.sequence<InPlace>("T", {t.field("l", list, &InPlace::list), t.field("b", t.integer(), &InPlace::behind)});
    };
    const Type list = t.sequenceOf(t.integer(), "n").size(0, 2);
    const std::string three = "<l><n>1</n><n>2</n><n>3</n></l><b>4</b>";
    // Refused although NOCONSTRAIN is set, because the array has no room for a third item and
    // nothing permits dropping it.
    cases.refuse<InPlace>(holding(list), three, VYR_RC_CONSTRAINT_VIOLATED, "length of value = 3");
    cases.accept(holding(list.extensible()), three, InPlace{{2, {1, 2}}, 4});
    cases.accept(holding(list.named("\x01\x01KeepsOne")), three, InPlace{{1, {1}}, 4});
    // The application's limit of nine cannot exceed the room in the array, so two items remain.
    cases.accept(holding(list.named("\x01\x02KeepsNine")), three, InPlace{{2, {1, 2}}, 4});
    cases.run(0, NOCONSTRAIN, [](World& world) {
        // The table of user routines carries plain numbers here, 1 and 9, cast to the pointer
        // type.
        static const VyrRoutine limits[] = {nullptr, reinterpret_cast<VyrRoutine>(1), reinterpret_cast<VyrRoutine>(9)};
        vyrInitUserFunctions(&world, limits);
    });
}

TEST(XerDecoder, skipsWhatANewerVersionAdds)
{
    Structures s{"XER"};
    const Type type = s.sequence({s.a, s.more});
    // Skipping has to follow the nesting: the </x> in the comment does not end the element, and
    // <nul/> within text counts as a character, not as a child.
    s.accept(type, "<a>1</a><x> <y>a<nul/>b</y><!-- </x> --> <z/> </x><y/>", Five{.a = 1});
    for (const char* const mixed : {"<x>t<y>1</y></x>", "<x><y>1</y>t</x>"})
        s.DecodeCases::refuse<Five>(type, elements("a") + mixed, "D0154E");
    s.run();

    // CXER leaves out no DEFAULT value, but additions may precede it.
    Structures canonical{"CXER"};
    const Field defaulted = canonical.field("e", &Five::e).defaultsTo(7).present(0x08);
    const Type more = canonical.sequence({canonical.a, canonical.more, canonical.addedB, canonical.more, defaulted});
    // The unknown x stands in the gap before e and is dropped; 0x48 combines b's 0x40 with e's
    // 0x08.
    canonical.accept(more, elements("a b x e"), Five{0x48, 1, 1, 0, 0, 1});
    canonical.refuse(more, "a b x", "default value encoding should have been present");
    canonical.run();

    TableBuilder t;
    t.pdu(t.choice<Either>("T", {t.field("n", t.integer(), &Either::number), t.more()}));
    World world{t, linkOf(rulesNamed("XER"), t)};
    const auto value = world.decode<Either>(VYR_XER, xml("<T><x><n>1</n></x></T>"));
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ(value->choice, 0);
}

struct Keeping
{
    std::uint8_t present;
    Either either;
    UnknownAdditions unknown;
};

TEST(XerDecoder, keepsWhatANewerVersionAddsWhereTheTableSaysSo)
{
    // Sequences and sets take different paths through their components, but must keep unknown ones
    // alike.
    for (const bool isSet : {false, true}) {
        TableBuilder t;
        t.automaticTags();
        const Type either =
            t.choice<Either>("E", {t.field("n", t.integer(), &Either::number), t.more(), t.unknown(&Either::unknown)});
        t.pdu((isSet ? t.set<Keeping>("T") : t.sequence<Keeping>("T"))
                  .fields({t.field("e", either, &Keeping::either), t.more(), t.unknown(&Keeping::unknown).present(0x80)}));
        inAnyMemory([&] {
            World world{t, linkOf(rulesNamed("XER"), t)};
            // Without layout and declaration, the output can be compared with the input octet for
            // octet.
            vyrSetEncodingFlags(&world, COMPACT_XER_ENCODING | NO_XML_DECLARATION);
            const auto value = world.decode<Keeping>(VYR_XER, xml("<T><e><m /></e> <x ><y >1</y><!--/>--></x > <z/></T>"));
            ASSERT_TRUE(value) << world.message();
            // Start tags of the unknown elements lose their blanks, as do the gaps between
            // elements. What lies inside x is kept as written, down to the blank in its end tag.
            EXPECT_EQ(world.encode(VYR_XER, *value), xml("<T><e><m/></e><x><y >1</y><!--/>--></x ><z/></T>"));
            // The unknown elements x and z; the unknown alternative m is kept in either and not
            // counted here.
            EXPECT_EQ(value->unknown.presence.count, 2u);

            // Text beside a child element is refused here as well, though with another message
            // than when the element is skipped.
            EXPECT_FALSE(world.decode<Keeping>(VYR_XER, xml("<T><e><m/></e><x><y>1</y>t</x></T>")));
            EXPECT_THAT(world.message(), testing::HasSubstr("D0167E"));
        });
    }
}

} // namespace
} // namespace vyr::test

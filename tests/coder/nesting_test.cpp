// Under all rules, 64 levels of anything are coded on a small stack, and decoders refuse more.
#include <deque>

#include "tests/support/for_all_rules.hpp"
#include "tests/support/stack_use.hpp"
#include "tests/support/sweep.hpp"

namespace vyr::test {
namespace {

constexpr int limit = 64;

struct Link
{
    std::uint8_t present;
    Link* next;
};

struct Tree
{
    Counted<Tree> branches;
};

struct Branch
{
    std::uint16_t choice;
    union
    {
        Contained<Branch> contained;
        Branch* inner;
        std::uint8_t end;
    };
};

struct Entry
{
    std::int32_t code;
    std::uint16_t type;
};

struct Keyed
{
    std::uint8_t present;
    std::int32_t code;
    VyrOpenTypeValue content;
};

class Nesting : public UnderRules
{
protected:
    Nesting() { t.automaticTags().flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS | VYR_TABLE_PDU_BEFORE_TAG); }

    // around(inner) is a value that holds another one, some levels further in.
    template <class T>
    void check(const Type& type, T innermost, const std::function<T(T*)>& around, int levels = 1)
    {
        std::deque<T> values = {innermost};
        while (static_cast<int>(values.size()) <= limit / levels) values.push_back(around(&values.back()));
        check(t.requirePdu(type), &values[values.size() - 2], &values.back());
    }

    void checkLinks(const Type& type)
    {
        check<Link>(type, {}, [](Link* inner) { return Link{0, inner}; });
    }

    void checkTree(const std::function<Type(const Type&)>& listOf)
    {
        const Type tree = t.sequence<Tree>("Tree");
        tree.fields({t.field("branches", listOf(tree), &Tree::branches)});
        check<Tree>(
            tree, {},
            [](Tree* inner) {
                return Tree{{1, inner}};
            },
            2);
    }

    TableBuilder t;

private:
    void check(int pdu, const void* deepest, const void* tooDeep)
    {
        const Sweep sweep{t, rules(), {}, AUTOMATIC_ENCDEC, AUTOMATIC_ENCDEC};
        SweepWorld world{sweep};
        vyrLinkConstraint(&world);
        Octets octets;
        EXPECT_LT(stackUsedBy([&] { octets = world.encoded(pdu, deepest); }), stackBudget) << "encoding";
        ASSERT_EQ(octets.failure, "");
        if (rules().has(Rules::encodesOnly)) return;

        void* value = nullptr;
        EXPECT_LT(stackUsedBy([&] { world.decodeInto(pdu, octets, value); }), stackBudget) << "decoding";
        ASSERT_NE(value, nullptr) << world.message();
        EXPECT_EQ(vyrCmpValue(&world, pdu, deepest, value), 0);
        EXPECT_LT(stackUsedBy([&] { vyrFreePDU(&world, pdu, value); }), stackBudget) << "freeing";

        vyrSetSeqSetNestingLimit(&world, 0);
        octets = world.encoded(pdu, tooDeep);
        ASSERT_EQ(octets.failure, "");
        vyrSetSeqSetNestingLimit(&world, limit);
        int code = 0;
        EXPECT_LT(stackUsedBy([&] { code = world.decodeInto(pdu, octets, value = nullptr); }), stackBudget) << "refusing";
        EXPECT_EQ(code, 109) << world.message();
        EXPECT_EQ(value, nullptr);
    }
};

TEST_P(Nesting, ofSequences)
{
    const Type link = t.sequence<Link>("Link");
    checkLinks(link.fields({t.field("next", link, &Link::next).optional()}));
}

TEST_P(Nesting, ofSets)
{
    const Type link = t.set<Link>("Link");
    checkLinks(link.fields({t.field("next", link, &Link::next).optional()}));
}

TEST_P(Nesting, ofEmbeddedPdvs)
{
    const Type link = t.embeddedPdv<Link>("Link");
    checkLinks(link.fields({t.field("next", link, &Link::next).optional()}));
}

TEST_P(Nesting, ofCharacterStrings)
{
    const Type link = t.characterString<Link>("Link");
    checkLinks(link.fields({t.field("next", link, &Link::next).optional()}));
}

TEST_P(Nesting, ofAdditions)
{
    const Type link = t.sequence<Link>("Link");
    checkLinks(link.fields({t.more(), t.group({t.field("next", link, &Link::next).optional()})}));
}

TEST_P(Nesting, ofLists)
{
    checkTree([&](const Type& tree) { return t.sequenceOf(tree); });
}

TEST_P(Nesting, ofSortedLists)
{
    checkTree([&](const Type& tree) { return t.setOf(tree); });
}

TEST_P(Nesting, ofAddedAlternatives)
{
    const Type branch = t.choice<Branch>("Branch");
    branch.fields({t.field("end", t.null(), &Branch::end), t.more(), t.field("inner", branch, &Branch::inner)});
    check<Branch>(branch, {1, {}}, [](Branch* inner) { return Branch{.choice = 2, .inner = inner}; });
}

TEST_P(Nesting, ofContainedValues)
{
    const Type branch = t.choice<Branch>("Branch");
    branch.fields({t.field("end", t.null(), &Branch::end),
                   t.field("contained", t.containing(t.octetString(), branch), &Branch::contained)});
    check<Branch>(branch, {1, {}}, [](Branch* inner) { return Branch{2, {{{}, inner}}}; });
}

TEST_P(Nesting, ofOpenTypes)
{
    static const Entry itself{7, 1};
    const Type entryClass = t.objectClass<Entry>("ENTRY").fields(
        {t.field("code", t.integer(), &Entry::code).with(VYR_FIELD_UNIQUE), t.field("Type", t.typeField(), &Entry::type)});
    const ObjectSet entries = t.objectSet(entryClass, {&itself});
    const Type keyed = t.sequence<Keyed>("Keyed");
    const Type content = t.openType().constrained(selectedBy(entries, "Type", {{keyed, "code", "code"}}));
    keyed.fields({t.field("code", t.integer().constrained(memberOf(entries, "code")), &Keyed::code),
                  t.field("content", content, &Keyed::content).optional(0x80)});
    check<Keyed>(keyed, {0, 7, {}}, [](Keyed* inner) { return Keyed{0x80, 7, {itself.type, 0, nullptr, inner}}; });
}

INSTANTIATE_TEST_SUITE_P(, Nesting, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

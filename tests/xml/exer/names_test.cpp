// Name tables in all their forms, PDUs by name, and the prefixes that a program chooses.
#include <gtest/gtest.h>

#include "tests/support/rules.hpp"
#include "tests/support/table_names.hpp"
#include "tests/support/world.hpp"
#include "xml/exer/name_tables.hpp"

namespace vyr::test {
namespace {

using namespace std::string_view_literals;
using exer::none;

LinkFunction exerOf(TableBuilder& t) { return linkOf(rulesNamed("E-XER"), t); }

TEST(ExerNames, AreFoundWholeInEveryFormOfTable)
{
    TableRecords records;
    // Some names are the beginning of others ("a" and "ab", "b" and "ba"), and one has octets
    // above 0x7F, so that order and length both matter. The second table has a single entry, the
    // smallest one tested.
    const std::map<std::string, std::uint16_t> many = {{"a", 1}, {"ab", 2}, {"b", 3}, {"zed", 4}, {"\xC3\xA9", 5}, {"ba", 6}};
    for (const auto& names : {many, decltype(many){{"ab", 2}}}) {
        for (const bool hashed : {false, true}) {
            const VyrExerNameTable table = nameTable(records, names, hashed);
            for (const auto& [name, value] : names) EXPECT_EQ(exer::lookUp(table, name), value) << name;
            // None of these is in a table, though several come close: "abc" goes on behind "ab",
            // "ze" stops before the end of "zed", and "A" differs in case only. The literal
            // "ab\0"sv is three octets long, so a comparison that stops at a zero would wrongly
            // find "ab".
            for (const std::string_view name : {""sv, "abc"sv, "ze"sv, "A"sv, "ab\0"sv, "\xFF"sv})
                EXPECT_EQ(exer::lookUp(table, name), none) << name;
        }
    }
}

TEST(ExerNames, HashAsGeneratedTablesExpect)
{
    // "ab" with seed 5: ((5 + 2) * 2 ^ 0x61) * 2 ^ 0x62 = 188, which is 3 modulo 5.
    VyrExerHashedName entries[6];
    // Each slot that is not set below holds a name that does not match and has no successor, so a
    // search that starts in the wrong slot ends with none.
    std::ranges::fill(entries, VyrExerHashedName{"other", none, 0});
    // The first five entries are the slots of the hash, and the sixth is reached by a link only.
    // The search for "ab" starts at entry 3, finds "other" there, follows next to entry 5 and
    // returns its value, 42.
    entries[3].next = 5;
    entries[5] = {"ab", none, 42};
    const VyrExerHashedNames hashed{entries, 5, 5};
    EXPECT_EQ(exer::lookUp({VYR_EXER_HASHED_NAMES, &hashed}, "ab"), 42);
}

TEST(ExerNames, WideValuesAreNotNamedByTheirLowBits)
{
    const char* const byIndex[] = {"zero", "one"};
    const VyrExerNamedValue32 pairs[] = {{1, "one"}, {0xFFFFFFFF, "minusOne"}};
    const VyrExerNamedValues indexed{VYR_EXER_VALUES_BY_INDEX, 2, byIndex}, paired{VYR_EXER_VALUES_32, 2, pairs};
    EXPECT_STREQ(exer::nameOfValue(&indexed, 1), "one");
    // The low 16 bits of 0x10001 are 1, which would give "one" if the value were narrowed before
    // the comparison with the count.
    EXPECT_EQ(exer::nameOfValue(&indexed, 0x10001), nullptr);
    EXPECT_STREQ(exer::nameOfValue(&paired, UINT64_MAX), "minusOne");
    EXPECT_EQ(exer::nameOfValue(&paired, 0x100000001), nullptr);
}

TEST(ExerNames, IdentifyPdusWithAndWithoutATable)
{
    using enum ExerOptions::Lookups;
    for (const auto lookups : {compared, sorted, hashed}) {
        // With "Order" the same local name exists both in urn:a and without a namespace, so only
        // the namespace can tell the two PDUs apart. With "Other" the names differ as well.
        for (const char* const third : {"Order", "Other"}) {
            TableBuilder t;
            t.exer().lookups = lookups;
            const Type number = t.integer().as<int>();
            // The type marked noPdu() uses up number 2, which is why the PDUs expected below are
            // 1, 3 and 4. The last one has no name of its own and is found as INTEGER.
            t.pdu(number.named("Order").inNamespace("urn:a"))
                .noPdu()
                .pdu(number.xmlName(third))
                .pdu(number.inNamespace("urn:b"));
            World world(t, exerOf(t));
            const auto identify = [&world](const char* uri, const char* name) {
                int pdu = 0;
                const int code = vyrIdentifyPDUByEXERName(&world, uri, name, &pdu);
                return std::pair{code, pdu};
            };
            EXPECT_EQ(identify("urn:a", "Order"), std::pair(0, 1));
            EXPECT_EQ(identify(nullptr, third), std::pair(0, 3));
            EXPECT_EQ(identify("urn:b", "INTEGER"), std::pair(0, 4));
            // A name that fits no PDU gives code 5 and sets the number to -1, even if the name or
            // the namespace occurs in another combination. An empty name gives code 6, and the
            // number is 0 afterwards.
            EXPECT_EQ(identify("urn:b", "Order"), std::pair(5, -1));
            EXPECT_EQ(identify("urn:c", third), std::pair(5, -1));
            EXPECT_EQ(identify("urn:a", ""), std::pair(6, 0));
        }
    }
}

struct ExerPrefixes : testing::Test
{
    // The settings go into the builder before the table is linked. Calling this again replaces the
    // earlier world, so a reference from a previous call is no longer valid.
    World& start(std::uint32_t flags = 0, const char* base = "ns")
    {
        t.exer().flags = flags;
        t.exer().basePrefix = base;
        t.exer().namespaces = {{"urn:a", "a"}, {"urn:b", "b"}, {xmlNamespace}};
        return world.emplace(t.pdu(t.integer().as<int>()), exerOf(t));
    }
    // Folds the three outcomes into one string for comparison: "code N" for a failure, "default"
    // for a null prefix, and otherwise the prefix itself.
    static std::string prefixOf(VyrGlobal& world, const char* name)
    {
        const char* prefix = nullptr;
        const int code = vyrGetNamespacePrefix(&world, name, &prefix);
        return code ? "code " + std::to_string(code) : prefix ? prefix : "default";
    }

    TableBuilder t;
    // Declared after the builder, so the world is destroyed first.
    std::optional<World> world;
};

TEST_F(ExerPrefixes, AreCheckedAndBelongToOneWorld)
{
    World& w = start();
    EXPECT_EQ(prefixOf(w, "urn:a"), "a");
    EXPECT_EQ(vyrSetNamespacePrefix(&w, "urn:a", "p.1-_"), 0);
    for (const char* const bad : {"", "1a", "a:b", "a b", "_a", "xmlns"})
        EXPECT_EQ(vyrSetNamespacePrefix(&w, "urn:a", bad), VYR_RC_BAD_PREFIX) << bad;
    // "b" belongs to urn:b, and "p.1-_" is what urn:a itself has by now: setting the current
    // prefix again counts as a conflict too. This also shows that the refusals above changed
    // nothing.
    for (const char* const taken : {"b", "p.1-_"}) EXPECT_EQ(vyrSetNamespacePrefix(&w, "urn:a", taken), VYR_RC_PREFIX_IN_USE);
    for (const char* const name : {"urn:c", xmlNamespace}) {
        EXPECT_EQ(vyrSetNamespacePrefix(&w, name, "c"), VYR_RC_BAD_NAMESPACE);
        EXPECT_EQ(prefixOf(w, name), "code 112");
    }
    // A null prefix asks for the default namespace, which needs VYR_EXER_DEFAULT_ALLOWED. This
    // world was started without flags.
    EXPECT_EQ(vyrSetNamespacePrefix(&w, "urn:a", nullptr), VYR_RC_NO_DEFAULT_NAMESPACE);

    VyrGlobal copy;
    // The copy is made after urn:a was changed, so it starts with "p.1-_". Setting "q" in the copy
    // must then leave urn:b in the first world at "b".
    ASSERT_EQ(vyrDupWorld(&w, &copy), 0);
    EXPECT_EQ(vyrSetNamespacePrefix(&copy, "urn:b", "q"), 0);
    EXPECT_EQ(prefixOf(copy, "urn:a"), "p.1-_");
    EXPECT_EQ(prefixOf(w, "urn:b"), "b");
    vyrterm(&copy);
}

TEST_F(ExerPrefixes, OneNamespaceAtATimeIsTheDefault)
{
    World& w = start(VYR_EXER_DEFAULT_ALLOWED);
    EXPECT_EQ(vyrSetNamespacePrefix(&w, "urn:a", nullptr), 0);
    EXPECT_EQ(prefixOf(w, "urn:a"), "default");
    EXPECT_EQ(vyrSetNamespacePrefix(&w, "urn:b", nullptr), VYR_RC_PREFIX_IN_USE);
    // Giving urn:a a prefix frees the default, so the call for urn:b that was refused before now
    // succeeds.
    EXPECT_EQ(vyrSetNamespacePrefix(&w, "urn:a", "again"), 0);
    EXPECT_EQ(vyrSetNamespacePrefix(&w, "urn:b", nullptr), 0);
}

TEST_F(ExerPrefixes, TheBaseOfGeneratedOnesMovesOutOfTheWay)
{
    // The base changes only if the chosen prefix is the base followed by a number: "n" does not
    // clash with "ns", and the field stays empty. An empty base behaves as "ns". Otherwise the
    // last character moves on, from "9" to "a" and from "z" to "aa". "xmk" skips "xml", with which
    // no free prefix may begin. The long base is first cut to 15 characters, "cdefghijklmnopq",
    // whose last letter then becomes "r".
    const struct
    {
        const char *base, *chosen, *expected;
    } cases[] = {{"ns", "ns1", "nt"},
                 {"ns", "n", ""},
                 {"", "ns0", "nt"},
                 {"z", "z1", "aa"},
                 {"n9", "n90", "na"},
                 {"xmk", "xmk1", "xmm"},
                 {"cdefghijklmnopqrstu", "cdefghijklmnopqrstu1", "cdefghijklmnopr"}};
    for (const auto& [base, chosen, expected] : cases) {
        World& w = start(0, base);
        EXPECT_EQ(vyrSetNamespacePrefix(&w, "urn:b", chosen), 0);
        EXPECT_STREQ(w.block->basePrefix, expected);
    }
}

} // namespace
} // namespace vyr::test

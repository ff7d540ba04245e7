// What traces, debug output and messages say about the contents of open types and CONTAINING.
#include <gmock/gmock.h>

#include "tests/support/for_all_rules.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/support/world.hpp"
#include "vyr/debug.h"

namespace vyr::test {
namespace {

using testing::HasSubstr;
using testing::Not;

struct Entry
{
    std::int32_t id;
    std::uint16_t type;
};

struct Cause
{
    std::int32_t code;
    Counted<std::uint8_t> text;
};

// Item ::= SEQUENCE { id INTEGER, value ENTRY.&Type ({Entries}{@id}), wrapped OCTET STRING (CONTAINING Cause) }
struct Item
{
    std::int32_t id;
    VyrOpenTypeValue value;
    Contained<Cause> wrapped;
};

// The same with the id behind the value.
struct Trailer
{
    VyrOpenTypeValue value;
    std::int32_t id;
};

class TracedContents : public UnderRules
{
protected:
    TracedContents()
    {
        types_.flags(VYR_TABLE_AUTO_OPEN_TYPES).automaticTags().withoutPduTags();
        const Type integer = types_.integer();
        const Type entries = types_.objectClass<Entry>("ENTRY").fields({
            types_.field("id", integer, &Entry::id).with(VYR_FIELD_UNIQUE),
            types_.field("Type", types_.typeField(), &Entry::type),
        });
        const ObjectSet all = types_.objectSet(entries, {&entry_});
        const Type cause = types_.sequence<Cause>(
            "Cause", {types_.field("code", integer, &Cause::code), types_.field("text", types_.octetString(), &Cause::text)});
        const Type item = types_.sequence<Item>("Item");
        item.fields(
            {types_.field("id", integer, &Item::id),
             types_.field("value", types_.openType().constrained(selectedBy(all, "Type", {{item, "id", "id"}})), &Item::value),
             types_.field("wrapped", types_.containing(types_.octetString(), cause), &Item::wrapped)});
        const Type trailer = types_.sequence<Trailer>("Trailer");
        trailer.fields({types_.field("value", types_.openType().constrained(selectedBy(all, "Type", {{trailer, "id", "id"}})),
                                     &Trailer::value),
                        types_.field("id", integer, &Trailer::id)});
        types_.pdu(cause).pdu(item).pdu(trailer);
        world_.emplace(types_, linkOf(rules(), types_));
        static constexpr std::uint16_t closed[] = {0};
        vyrInitObjectSetInfo(&*world_, closed);
        vyrSetEncodingFlags(&*world_, rules().flags | AUTOMATIC_ENCDEC | DEBUGPDU);
        vyrSetDecodingFlags(&*world_, AUTOMATIC_ENCDEC | DEBUGPDU);
    }

    Octets encode() { return world_->encode(rules().number, item_); }

    Entry entry_{1, 1};
    Cause cause_{7, {}};
    const Item item_{1, {1, 0, nullptr, &cause_}, {{}, &cause_}};
    TableBuilder types_;
    std::optional<World> world_;
};

TEST_P(TracedContents, goByTheNameOfTheirComponent)
{
    if (rules().number == VYR_EXER) GTEST_SKIP() << "has no trace";
    Octets encoding;
    EXPECT_THAT(printedBy(*world_, [&] { encoding = encode(); }), HasSubstr("  value "));
    if (rules().has(Rules::encodesOnly)) return;
    EXPECT_THAT(printedBy(*world_, [&] { world_->decode<Item>(rules().number, encoding); }), HasSubstr("  value "));
}

TEST_P(TracedContents, areNoInputAndOutputOfTheirOwn)
{
    vyrSetDebugFlags(&*world_, VYR_DEBUG_ENCODED_VALUE | VYR_DEBUG_ENCODER_OUTPUT);
    const std::string output = printedBy(*world_, [&] { encode(); });
    for (const char* const title : {"The input to the encoder", "The encoder output"}) {
        EXPECT_THAT(output, HasSubstr(title));
        EXPECT_EQ(output.find(title), output.rfind(title)) << output;
    }
}

TEST_P(TracedContents, areNoComponentWithoutAName)
{
    if (rules().number == VYR_XER || rules().number == VYR_CXER) GTEST_SKIP() << "a string without data counts as empty";
    cause_.text = {3, nullptr};
    printedBy(*world_, [&] { encode(); });
    ASSERT_NE(world_->code(), 0);
    EXPECT_THAT(world_->message(), HasSubstr("field 'text'"));
    EXPECT_THAT(world_->message(), Not(HasSubstr("field #0")));
}

// Also when they wait for the id, and are decoded from a copy.
TEST_P(TracedContents, haveTheirLineOfTheDocument)
{
    if (!rules().has(Rules::isXml) || rules().number == VYR_CXER) GTEST_SKIP() << "has no lines";
    constexpr std::string_view document =
        "<Trailer>\n<value>\n\n<Cause>\n<code>seven</code><text/>\n</Cause></value>\n<id>1</id>\n</Trailer>";
    printedBy(*world_,
              [&] { EXPECT_FALSE(world_->decode<Trailer>(rules().number, Octets(document.data(), document.size()))); });
    EXPECT_THAT(world_->message(), HasSubstr("at line 5 "));
}

INSTANTIATE_TEST_SUITE_P(, TracedContents, testing::ValuesIn(allRules()), nameOfRules);

// The level of a BER trace is that of the value where it stopped.
TEST(TracesAfterAnError, beginAtTheLeft)
{
    for (const char* const name : {"BER", "PER", "OER", "XER", "CXER"}) {
        TableBuilder types;
        struct Text
        {
            Counted<std::uint8_t> text;
        };
        types.pdu(types.sequence<Text>("Text", {types.field("text", types.octetString(), &Text::text)}));
        const Rules& rules = rulesNamed(name);
        World world(types, linkOf(rules, types));
        vyrSetEncodingFlags(&world, rules.flags | DEBUGPDU);
        vyrSetDecodingFlags(&world, DEBUGPDU);
        const auto traces = [&] {
            return printedBy(world, [&] { world.decode<Text>(rules.number, world.encode(rules.number, Text{})); });
        };
        const std::string before = traces();
        printedBy(world, [&] { EXPECT_FALSE(world.decode<Text>(VYR_BER, hex("30 05 04 03 01"))); });
        EXPECT_EQ(traces(), before) << name;
    }
}

} // namespace
} // namespace vyr::test

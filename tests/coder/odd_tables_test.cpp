// A plan is made for all types of a table, used or not. So no entry may harm a call that codes another type.
#include <deque>

#include "tests/support/for_all_rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

class OddTables : public UnderRules
{
};

// Entries with nothing but a kind and a flag: index 0, no tags, no components, no constraints. Kind 0 without flags is the
// dummy type. Slot 0 of the value table belongs to somebody else, or the table lacks every array that it can do without.
TEST_P(OddTables, unusedEntriesOfAnyKindArePlanned)
{
    TableBuilder t;
    t.flags(VYR_TABLE_CONSTRAINTS).pdu(t.integer().as<std::int32_t>()).pdu(t.boolean().as<bool>());
    World world(t, linkOf(rules(), t), vyrLinkConstraint);
    const VyrControlTable* const original = world.controlTable;
    const Octets expected = world.encode(rules().number, std::int32_t{5});
    ASSERT_EQ(world.code(), 0) << world.message();

    static const std::uintptr_t names[] = {reinterpret_cast<std::uintptr_t>("a"), reinterpret_cast<std::uintptr_t>("b"), 0, 0};
    constexpr std::uint16_t flagsToTry[] = {0,
                                            VYR_TYPE_POINTER,
                                            VYR_TYPE_EXTENSIBLE,
                                            VYR_TYPE_EXTENSIBLE | VYR_TYPE_ADDITIONS,
                                            VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE | VYR_TYPE_FIXED_SIZE,
                                            VYR_TYPE_FIXED_SYNTAX | VYR_TYPE_NO_NAME | VYR_TYPE_SCOPE};
    std::vector<VyrTypeEntry> types(original->types, original->types + original->typeCount);
    std::deque<VyrControlTable> tables; // a world knows a table by its address
    for (std::uint32_t kind = 0; kind <= VYR_KIND_COUNT + 1; ++kind) {
        if (kind == VYR_KIND_CONTAINING) continue; // always has a field entry
        for (const std::uint16_t flags : flagsToTry) {
            for (const bool isBare : {false, true}) {
                SCOPED_TRACE(testing::Message{} << "kind " << kind << ", flags " << flags << ", bare " << isBare);
                VyrControlTable& table = tables.emplace_back(*original);
                const std::uint16_t width = isBare ? 0 : 4;
                types[table.pduMap[1]] = {.bound = isBare ? 0 : -1, .lenWidth = width, .flags = flags, .kind = kind};
                table.types = types.data();
                table.values = isBare ? nullptr : names;
                if (isBare) {
                    table.fields = nullptr;
                    table.constraints = nullptr;
                    if (!rules().has(Rules::hasTags)) table.tags = nullptr;
                }
                world.controlTable = &table;

                EXPECT_EQ(world.encode(rules().number, std::int32_t{5}), expected);
                const auto value = world.decode<std::int32_t>(rules().number, expected);
                EXPECT_TRUE(value && *value == 5 && vyrCheckConstraints(&world, 1, &*value) == 0) << world.message();
            }
        }
    }
    world.controlTable = original;
}

INSTANTIATE_TEST_SUITE_P(, OddTables, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

// The samples leave no kind out.
#include "tests/support/all_kinds.hpp"

#include <gtest/gtest.h>

#include <set>

#include "core/table/kind.hpp"

namespace vyr::test {
namespace {

TEST(AllKinds, HasEveryKind)
{
    TableBuilder types;
    const AllKinds kinds(types);
    std::set<std::uint32_t> there;
    for (const KindSample& sample : kinds.samples()) there.insert(types.entry(sample.type).kind);
    // Checks both ways: a kind of family none or classField must have no sample, and a kind of
    // another family must have one. As an EXPECT it goes on after a mismatch, so one run names
    // further gaps too.
    for (std::uint32_t kind = 0; kind < VYR_KIND_COUNT; ++kind) {
        const Family family = kindInfo(kind).family;
        const bool hasValues = family != Family::none && family != Family::classField;
        EXPECT_EQ(there.contains(kind), hasValues) << kind << ": " << kindInfo(kind).name;
    }
}

} // namespace
} // namespace vyr::test

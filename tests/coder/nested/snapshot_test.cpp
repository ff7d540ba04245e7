#include "coder/nested/snapshot.hpp"

#include <gtest/gtest.h>

#include "core/base/errors.hpp"
#include "tests/support/small_coder.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

const char* volatile badPointer = reinterpret_cast<const char*>(16);

TEST(Snapshot, PutsTheWorldBackHoweverItsScopeEnds)
{
    TableBuilder types;
    types.pdu(types.integer().as<std::int32_t>());
    World world(types, SmallCoder::link);
    vyrSetEncodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
    void (*const leaves[])() = {
        [] {},
        [] { unwind(VYR_RC_INVALID_ENCODING); },
        [] { static_cast<void>(*static_cast<const volatile char*>(badPointer)); },
    };
    std::vector<int> codes;
    for (void (*const leave)() : leaves) {
        const SmallCoder::Hooks hooks;
        SmallCoder::atValue = [&](VyrGlobal& encoding) {
            const Snapshot around{encoding};
            encoding.encRules = VYR_OER;
            encoding.userVar = 5;
            encoding.scopeCounter = 9;
            leave();
        };
        world.encode(VYR_BER, std::int32_t{1});
        codes.push_back(world.code());
        EXPECT_EQ(world.encRules, VYR_BER);
        EXPECT_EQ(world.userVar, 0u);
        EXPECT_EQ(std::exchange(world.scopeCounter, 0), 9u) << "numbers are not given twice";
    }
    EXPECT_EQ(codes, (std::vector<int>{0, VYR_RC_INVALID_ENCODING, VYR_RC_ACCESS_VIOLATION}));
}

} // namespace
} // namespace vyr::test

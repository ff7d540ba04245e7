// The notes of component relations, taken back to an earlier state as after a failed attempt.
#include <gmock/gmock.h>

#include "core/notes/references.hpp"
#include "core/notes/scopes.hpp"

namespace vyr {
namespace {

TEST(ForgottenNotes, AReferenceThatWasHiddenIsFoundAgain)
{
    References references;
    references.add(1, 5, {});
    for (std::uint32_t scope = 0; scope < 40; ++scope) references.add(scope, 5, {}); // the hash table grows meanwhile
    references.add(1, 5, {});
    references.shorten(1);
    EXPECT_EQ(references.find(1, 5), 0u);
    EXPECT_EQ(references.find(2, 5), References::none);
}

TEST(ForgottenNotes, EarlierOpenTypesGoOnWaiting)
{
    VyrGlobal world{};
    Scopes scopes;
    const auto waitInAndBesideTheScope = [&] {
        scopes.wait({}, true);
        scopes.wait({}, false);
    };
    scopes.begin(world, nullptr);
    waitInAndBesideTheScope();

    waitInAndBesideTheScope();
    scopes.begin(world, nullptr);
    waitInAndBesideTheScope();
    scopes.end(world, nullptr);
    scopes.shorten(2);

    scopes.wait({}, true);
    scopes.end(world, nullptr);
    std::vector<std::uint32_t> order;
    for (std::uint32_t i = scopes.firstReady(); i < scopes.openTypes().size() && order.size() < 9;
         i = scopes.openTypes()[i].next)
        order.push_back(i);
    EXPECT_THAT(order, testing::ElementsAre(1, 2, 0));
}

} // namespace
} // namespace vyr

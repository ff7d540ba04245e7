// The notes of component relations, taken back to an earlier state as after a failed attempt.
#include <gmock/gmock.h>

#include <tuple>

#include "core/notes/notes.hpp"
#include "vyr/world_block.h"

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

// Every element of a list may have a component that something in the scope refers to.
TEST(ForgottenNotes, ManyReferencesHoldNoMemoryForGood)
{
    WorldNotes notes;
    References& references = notes.references;
    references.add(1, 7, {});
    for (int element = 0; element < 10'000; ++element) references.add(2, 5, {});
    references.endScope(2);
    EXPECT_EQ(references.size(), 1u);
    EXPECT_EQ(references.find(1, 7), 0u);
    notes.forgetRelations();
    EXPECT_EQ(references.room(), 0u);
}

TEST(ForgottenNotes, EarlierOpenTypesGoOnWaiting)
{
    VyrGlobal world{};
    Scopes scopes;
    References references;
    const auto wait = [&](bool inScope) {
        scopes.wait({{.depth = static_cast<std::uint32_t>(scopes.openTypes().size())}}, inScope);
    };
    const auto waitInAndBesideTheScope = [&] {
        wait(true);
        wait(false);
    };
    scopes.begin(world, nullptr);
    waitInAndBesideTheScope();
    const OpenTypesMark mark = scopes.mark();

    waitInAndBesideTheScope();
    scopes.begin(world, nullptr);
    waitInAndBesideTheScope();
    scopes.end(world, nullptr, references);
    scopes.shorten(mark);

    wait(true);
    scopes.end(world, nullptr, references);
    std::vector<std::uint32_t> order;
    while (scopes.anyReady()) order.push_back(scopes.takeReady().depth);
    EXPECT_THAT(order, testing::ElementsAre(1, 2, 0));
}

// What they have in common is kept once.
TEST(WaitingOpenTypes, ComeBackAsTheyWere)
{
    Scopes scopes;
    const auto openType = [](std::uint32_t number) {
        const OpenTypeContext context{.text = {number % 3, 1}, .type = static_cast<std::uint16_t>(number % 2)};
        return WaitingOpenType{context, {nullptr, number}, {nullptr, 2 * number}, 3 * number};
    };
    for (std::uint32_t number = 0; number < 60; ++number) scopes.wait(openType(number), false);
    EXPECT_LT(scopes.openTypes().contexts(), 30u); // there are 6, and two might have the same hash
    for (std::uint32_t number = 0; number < 60; ++number) {
        ASSERT_TRUE(scopes.anyReady());
        const WaitingOpenType taken = scopes.takeReady(), expected = openType(number);
        EXPECT_TRUE(static_cast<const OpenTypeContext&>(taken) == expected) << number;
        EXPECT_EQ(std::tuple(taken.place.offset, taken.key.offset, taken.element), std::tuple(number, 2 * number, 3 * number));
    }
    EXPECT_FALSE(scopes.anyReady());
}

// Elements of a list share their frames, and so do the lists that were found in what the elements hold.
TEST(SavedPaths, ComeBackWithTheNumbersOfTheirElements)
{
    VyrWorldBlock block{};
    VyrGlobal world{};
    world.block = &block;
    VyrFrame top{nullptr, nullptr, nullptr, 0, VYR_FRAME_TOP}, list{&top, nullptr, nullptr, 0, VYR_FRAME_ELEMENT};
    VyrFrame element{&list, nullptr, nullptr, 0, VYR_FRAME_FIELD};
    const VyrTypeEntry type{};
    Paths paths;
    std::vector<Paths::Path> outer, inner;
    for (list.number = 1; list.number <= 3; ++list.number) {
        world.frames = &element;
        outer.push_back(paths.keep(world));
    }
    for (const Paths::Path& path : outer) {
        VyrFrame contents = paths.open(path, type);
        paths.continueFrom(path);
        contents.kind = VYR_FRAME_PDU;
        VyrFrame innerList{&contents, nullptr, nullptr, 0, VYR_FRAME_ELEMENT}, innerElement{&innerList};
        world.frames = &innerElement;
        const std::size_t elements = paths.elements();
        paths.keep(world); // in an attempt that fails
        paths.shorten(elements);
        for (innerList.number = 1; innerList.number <= 2; ++innerList.number) inner.push_back(paths.keep(world));
    }
    std::vector<std::pair<int, int>> numbers;
    for (const Paths::Path& path : inner) {
        const VyrFrame* const innerList = paths.open(path, type).parent;
        numbers.emplace_back(innerList->parent->parent->number, innerList->number);
    }
    const std::vector<std::pair<int, int>> expected{{1, 1}, {1, 2}, {2, 1}, {2, 2}, {3, 1}, {3, 2}};
    EXPECT_EQ(numbers, expected);
}

// Many lists have a single element, so first ones take no memory.
TEST(SavedPaths, ThroughListsWithinLists)
{
    constexpr int depth = 10;
    VyrWorldBlock block{};
    VyrGlobal world{};
    world.block = &block;
    VyrFrame top{nullptr, nullptr, nullptr, 0, VYR_FRAME_TOP}, lists[depth];
    for (int i = 0; i < depth; ++i) lists[i] = {i == 0 ? &top : &lists[i - 1], nullptr, nullptr, 1, VYR_FRAME_ELEMENT};
    VyrFrame element{&lists[depth - 1], nullptr, nullptr, 0, VYR_FRAME_FIELD};
    world.frames = &element;
    const auto goTo = [&](unsigned path) { // a bit for each list: its first element or its second
        for (int i = 0; i < depth; ++i) lists[i].number = path >> i & 1 ? 2 : 1;
    };
    Paths paths;
    std::vector<Paths::Path> kept;
    for (unsigned path = 0; path < 1 << depth; ++path) {
        goTo(path);
        kept.push_back(paths.keep(world));
        if (path == 0) {
            EXPECT_LE(paths.elements(), 1u);
        }
    }
    const VyrTypeEntry type{};
    for (unsigned path = 0; path < 1 << depth; ++path) {
        const VyrFrame* frame = paths.open(kept[path], type).parent;
        for (int i = depth; i-- > 0; frame = frame->parent) ASSERT_EQ(frame->number, path >> i & 1 ? 2 : 1) << path << ' ' << i;
    }
}

} // namespace
} // namespace vyr

// Lists of every form: reading them both ways, and building linked ones.
#include "core/model/elements.hpp"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "core/model/list_builder.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using Numbers = std::vector<std::int64_t>;

// A list to be read, with a label for failure messages. The place is borrowed, so the list itself
// must outlive this.
struct Held
{
    std::string what;
    const VyrTypeEntry* type;
    const void* place;
};

class Lists : public ::testing::Test
{
protected:
    // The C++ type of the argument selects the form in the table, while the element type stays
    // INTEGER. The address of the argument is kept, so a temporary must not be passed.
    template <class T>
    Held held(std::string what, const T& place)
    {
        return {std::move(what), &types.entry(types.sequenceOf(types.integer()).as<T>()), &place};
    }

    // The table has to be set before the walk begins. Tests that read inside beginCall and endCall
    // also end each walk with endValueWalk before the next one.
    Value read(VyrGlobal& world, const Held& list)
    {
        world.walkTable = &types.table();
        return beginWalk(world, *list.type, list.place);
    }

    TableBuilder types;
};

// Collects the elements as 64-bit numbers, whatever their width in memory. An element without a
// value, such as a NULL among pointers, becomes -1, which no list here contains as a number.
Numbers numbers(const Value& list, Order order = Order::forward)
{
    Numbers result;
    for (const Value element : Elements{list, order})
        result.push_back(element ? element.signedAt(0, element.type.lenWidth) : -1);
    return result;
}

TEST_F(Lists, EveryFormGivesTheSameElements)
{
    std::int32_t three[] = {1, 2, 3};
    std::int32_t* pointers[] = {&three[0], &three[1], &three[2]};
    Node<std::int32_t> n[3]{{&n[1], 1}, {&n[2], 2}, {nullptr, 3}};
    Node<std::int32_t*> np[3]{{&np[1], &three[0]}, {&np[2], &three[1]}, {nullptr, &three[2]}};
    // The members are next, previous and element, in this order.
    DoubleNode<std::int64_t> d[3]{{&d[1], nullptr, 1}, {&d[2], &d[0], 2}, {nullptr, &d[1], 3}};

    const Counted<std::int32_t> counted{3, three};
    const Counted<std::int32_t*, std::uint8_t> countedPointers{3, pointers};
    // The count is 3 although five elements are filled in; a reader that went by the room would
    // also return 4 and 5.
    const Varying<std::int16_t, 5> inPlace{3, {1, 2, 3, 4, 5}};
    const Varying<std::int16_t, 5>* const behindPointer = &inPlace;
    Node<std::int32_t>* const linked = n;
    Node<std::int32_t*>* const linkedPointers = np;
    DoubleNode<std::int64_t>* const doublyLinked = d;
    // A header holds the first node, the last node and the count.
    const ListHeader<std::int64_t> headed{&d[0], &d[2], 3};

    const Held cases[] = {
        held("counted", counted),
        held("counted pointers", countedPointers),
        held("in place", inPlace),
        held("in place, behind a pointer", behindPointer),
        held("linked", linked),
        held("linked pointers", linkedPointers),
        held("doubly linked", doublyLinked),
        held("with a header", headed),
    };
    // The world is made inside the body, so that a run starts without state from another, while
    // the lists stay the same.
    inAnyMemory([&] {
        World world(types);
        for (const Held& list : cases) {
            SCOPED_TRACE(list.what);
            memory::beginCall(world);
            const Value value = read(world, list);
            EXPECT_EQ(numbers(value), (Numbers{1, 2, 3}));
            // Going backward must also work for the singly linked forms, whose nodes have no way
            // back.
            EXPECT_EQ(numbers(value, Order::backward), (Numbers{3, 2, 1}));
            EXPECT_EQ(Elements{value}.count(), 3U);
            memory::endValueWalk(world, list.place);
            memory::endCall(world);
        }
    });
}

TEST_F(Lists, EmptyAndBrokenOnes)
{
    std::int32_t one = 1;
    std::int32_t* halfNull[] = {nullptr, &one};
    // The count claims 60000 elements where two fit. In a heap block of its own, a read past the
    // second one can be noticed by a sanitizer.
    const auto tooMany = std::make_unique<Varying<std::int16_t, 2>>(Varying<std::int16_t, 2>{60000, {1, 2}});
    const Counted<std::int32_t> empty{0, nullptr};
    const Counted<std::int32_t> unused{0, &one};
    // Seven elements are promised but there is no array. This must yield no elements and be
    // reported as missing, unlike the empty list with a null pointer above.
    const Counted<std::int32_t> missing{7, nullptr};
    // A null entry is still an element: it is counted and keeps its position, but has no value.
    const Counted<std::int32_t*> withNull{2, halfNull};
    Node<std::int32_t>* const noNodes = nullptr;
    // Here the pointer to the list is null, so there is not even a count to read.
    const Varying<std::int16_t, 2>* const absent = nullptr;
    const struct
    {
        Held list;
        Numbers elements;
        bool missing;
    } cases[] = {
        {held("more than fit", *tooMany), {1, 2}, false},
        {held("none", empty), {}, false},
        {held("none of the array", unused), {}, false},
        {held("a count without an array", missing), {}, true},
        {held("a NULL among the pointers", withNull), {-1, 1}, false},
        {held("no nodes", noNodes), {}, false},
        {held("no list", absent), {}, false},
    };
    World world(types);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.list.what);
        const Value value = read(world, c.list);
        EXPECT_EQ(numbers(value), c.elements);
        EXPECT_EQ(numbers(value, Order::backward), Numbers(c.elements.rbegin(), c.elements.rend()));
        // The count agrees with what the loop delivers, not with what the value claims: 2 instead
        // of 60000, and 0 instead of 7.
        EXPECT_EQ(Elements{value}.count(), c.elements.size());
        EXPECT_EQ(Elements{value}.missing(), c.missing);
    }
}

// Writers that work backwards meet a list inside an element of another one.
TEST_F(Lists, BackwardLoopsNest)
{
    using Inner = Node<std::int32_t>*;
    // Two separate chains, 1-2 and 3-4. The outer list refers to their heads, which gives {{1, 2},
    // {3, 4}}.
    Node<std::int32_t> n[4]{{&n[1], 1}, {nullptr, 2}, {&n[3], 3}, {nullptr, 4}};
    Node<Inner> outer[2]{{&outer[1], &n[0]}, {nullptr, &n[2]}};
    Node<Inner>* const list = outer;
    const Type type = types.sequenceOf(types.sequenceOf(types.integer()));
    // Put together by hand because held describes lists of integers, and this is a list of lists.
    const Held nested{"", &types.entry(type.as<Node<Inner>*>()), &list};
    World world(types);
    Numbers all;
    // The inner loop runs to its end between two steps of the outer one, so whatever the outer
    // loop keeps for its way back has to survive that.
    for (const Value inner : Elements{read(world, nested), Order::backward})
        for (const Value element : Elements{inner, Order::backward}) all.push_back(element.load<std::int32_t>());
    EXPECT_EQ(all, (Numbers{4, 3, 2, 1}));
}

TEST_F(Lists, BuilderSetsEveryLink)
{
    Node<std::int32_t>* linked = nullptr;
    DoubleNode<std::int32_t>* doublyLinked = nullptr;
    ListHeader<std::int32_t> headed{};
    // The addresses of the three heads are recorded here, not their contents, so the entries stay
    // right when the heads are reset or filled later.
    const Held lists[] = {held("linked", linked), held("doubly linked", doublyLinked), held("with a header", headed)};
    inAnyMemory([&] {
        // A run must start with empty heads, since nodes from an earlier run may no longer exist.
        linked = nullptr, doublyLinked = nullptr, headed = {};
        World world(types);
        memory::beginCall(world);
        // Decode memory has to be set up before allocDecoded is called for the nodes below.
        memory::beginDecodeMemory(world, nullptr, 0, nullptr);
        for (const Held& list : lists) {
            SCOPED_TRACE(list.what);
            // Casting the const away is allowed because the three heads are ordinary variables
            // that were not declared const.
            auto* const place = static_cast<std::uint8_t*>(const_cast<void*>(list.place));
            ListBuilder builder{world, *list.type, place};
            for (std::int32_t number = 1; number <= 3; ++number) {
                // The caller supplies memory of nodeSize octets; append links it in and returns
                // the place of its element, which is then filled.
                store<std::int32_t>(builder.append(memory::allocDecoded(world, builder.nodeSize())), number);
                // Reading between two steps shows that the chain is terminated after each append,
                // without a closing call to the builder.
                EXPECT_EQ(numbers(read(world, list)).size(), static_cast<std::size_t>(number)) << "complete after every step";
                memory::endValueWalk(world, list.place);
            }
            EXPECT_EQ(numbers(read(world, list)), (Numbers{1, 2, 3}));
            memory::endValueWalk(world, list.place);
            EXPECT_EQ(builder.count(), 3U);
        }
        memory::endCall(world);

        // The loop above checked the way forward; these checks follow the links back, from the
        // second node to the first and from the third to the second.
        for (const DoubleNode<std::int32_t>* const first : {doublyLinked, headed.first}) {
            EXPECT_EQ(first->previous, nullptr);
            EXPECT_EQ(first->next->previous, first);
            EXPECT_EQ(first->next->next->previous, first->next);
        }
        EXPECT_EQ(headed.last, headed.first->next->next);
        EXPECT_EQ(headed.count, 3U);
        // This comes last because the checks above still go through the nodes, even after the call
        // has ended.
        memory::freePartial(world, 1, nullptr);
    });
}

} // namespace
} // namespace vyr::test

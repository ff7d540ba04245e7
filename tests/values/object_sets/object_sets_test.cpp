/*
 * Exercises sets of information objects that a program may extend at run time: reading the list,
 * finding an object by its key, adding and removing. The fixture describes three sets in a type
 * table, and each test makes its own World from it. Reading the list works at once, but
 * vyrInitObjectSetInfo has to come before lookups and changes. The tests keep objects and keys in
 * local variables and compare results by address, so both must stay where they are while a world
 * refers to them.
 */
#include "vyr/object_sets.h"

#include <gmock/gmock.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <functional>
#include <vector>

#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using Oid = Counted<std::uint8_t>;

// Codes of operations in remote operations (X.880).
struct Code
{
    std::uint16_t choice;
    union
    {
        std::int32_t local;
        std::int32_t old;
        Oid global;
        char* name;
    };
};

Code local(std::int32_t number)
{
    Code code{1, {}};
    code.local = number;
    return code;
}
Code old(std::int32_t number)
{
    Code code{2, {}};
    code.old = number;
    return code;
}
Code global(std::string_view octets)
{
    Code code{3, {}};
    code.global = pointingTo<std::uint8_t>(octets);
    return code;
}
Code named(const char* name)
{
    Code code{4, {}};
    code.name = const_cast<char*>(name);
    return code;
}

struct Operation
{
    // The key is reached through a pointer, so the Code has to outlive the Operation and must not
    // move.
    Code* code;
    std::int32_t priority; // UNIQUE as well, but not the key
    std::uint16_t argument;
};

struct Symbol
{
    const char* name;
};

// Set 1 holds operations, set 2 symbols, whose key can't be looked up; set 3 is closed.
class ObjectSets : public testing::Test
{
protected:
    ObjectSets()
    {
        types_.anyOrder();
        const Type code = types_.choice<Code>("Code").fields({
            types_.field("local", types_.integer(), &Code::local),
            types_.field("old", types_.integer().implicitTag(1), &Code::old),
            types_.field("global", types_.objectIdentifier(), &Code::global),
            types_.field("name", types_.utf8String(), &Code::name),
        });
        const Type operations = types_.objectClass<Operation>("OPERATION")
                                    .fields({
                                        types_.field("code", code, &Operation::code).with(VYR_FIELD_UNIQUE),
                                        types_.field("priority", types_.integer(), &Operation::priority).with(VYR_FIELD_UNIQUE),
                                        types_.field("Argument", types_.typeField(), &Operation::argument),
                                    });
        const Type symbols = types_.objectClass<Symbol>("SYMBOL").fields({
            types_.field("name", types_.utf8String(), &Symbol::name).with(VYR_FIELD_UNIQUE),
        });
        // The order of these calls gives the sets their numbers, 1 to 3, which the tests use and
        // flags_ follows.
        types_.objectSet(operations, {&ping_, &pong_});
        types_.objectSet(symbols, {&plus_});
        types_.objectSet(operations, {&ping_});
        types_.pdu(types_.integer().as<std::int32_t>());
    }

    static std::vector<const void*> objectsIn(VyrGlobal& world, int set)
    {
        std::vector<const void*> objects;
        const VyrInfoObject* previous = nullptr;
        for (const VyrInfoObject* node = vyrGetInfoObjectSet(&world, set); node; node = node->next) {
            // Each node after the first must point back to the one just visited. The first is
            // exempt, since nothing has been collected yet. An empty set has no first node and
            // gives an empty list.
            EXPECT_TRUE(node->previous == previous || objects.empty()) << "the list does not lead back";
            objects.push_back(node->object);
            previous = node;
        }
        return objects;
    }

    TableBuilder types_;
    Code pingCode_ = local(1), pongCode_ = local(2);
    Operation ping_{&pingCode_, 10, 1}, pong_{&pongCode_, 20, 1};
    Symbol plus_{"plus"};
    // Entry i belongs to set i + 1. The 0 at the end leaves set 3 closed, so that adding to it is
    // refused.
    static constexpr std::uint16_t flags_[] = {VYR_SET_EXTENSIBLE, VYR_SET_EXTENSIBLE, 0};
};

TEST_F(ObjectSets, AreReadOnlyUntilTheWorldIsToldOfThem)
{
    World world(types_);
    EXPECT_THAT(objectsIn(world, 1), ElementsAre(&ping_, &pong_));
    // The object is in the list already, but a lookup finds nothing before vyrInitObjectSetInfo,
    // and adding is refused with a code of its own.
    EXPECT_EQ(vyrGetInfoObject(&world, 1, &pingCode_), nullptr);
    EXPECT_EQ(vyrAddInfoObject(&world, 1, &ping_), VYR_RC_VERSION_MISMATCH);

    EXPECT_EQ(vyrInitObjectSetInfo(&world, flags_), &world);
    EXPECT_EQ(vyrGetInfoObject(&world, 1, &pingCode_), &ping_);
}

TEST_F(ObjectSets, FindObjectsByKeysOfEveryForm)
{
    World world(types_);
    vyrInitObjectSetInfo(&world, flags_);
    std::vector<Code> codes{local(3), old(1), global("\x2A\x03"), global("\x2A\x04"), local(-1)};
    std::vector<Operation> operations;
    // The size before each insertion gives priorities 0 to 4. They must differ from each other and
    // from the 10 and 20 of the fixture, because this field is unique too.
    for (Code& code : codes) operations.push_back({&code, static_cast<std::int32_t>(operations.size()), 1});
    // Addresses are handed over only after the vector is complete; another push_back could move
    // the objects and leave the world with stale pointers.
    for (Operation& operation : operations) EXPECT_EQ(vyrAddInfoObject(&world, 1, &operation), 0);

    // The key is passed by value, so each lookup uses a copy at another address and can succeed
    // only by comparing contents.
    const auto find = [&](Code code) { return vyrGetInfoObject(&world, 1, &code); };
    const auto expectAll = [&] {
        EXPECT_EQ(find(local(1)), &ping_);
        EXPECT_EQ(find(old(1)), &operations[1]) << "another alternative with the same number";
        EXPECT_EQ(find(global("\x2A\x03")), &operations[2]);
        EXPECT_EQ(find(global("\x2A\x05")), nullptr);
        EXPECT_EQ(find(local(-1)), &operations[4]);
        EXPECT_EQ(find(Code{}), nullptr);
    };
    expectAll();

    // A key that can't be looked up: from now on the set is searched.
    Code name = named("stop");
    Operation stop{&name, 99, 1};
    EXPECT_EQ(vyrAddInfoObject(&world, 1, &stop), 0);
    // The same answers are expected again, now that they come from a search.
    expectAll();
    EXPECT_EQ(find(named("stop")), &stop);
    EXPECT_EQ(vyrAddInfoObject(&world, 1, &stop), VYR_RC_OBJECT_EXISTS);
    EXPECT_EQ(vyrRemoveInfoObject(&world, 1, &stop), 0);
    EXPECT_EQ(find(named("stop")), nullptr);
}

// A sender may choose a long key and have it looked up for thousands of open types. The first page can't be read here, nor what
// follows the second.
TEST_F(ObjectSets, DoNotReadALongKeyToItsEnd)
{
    World world(types_);
    vyrInitObjectSetInfo(&world, flags_);
    const auto page = static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
    // All three pages start without access and only the middle one is opened below, so a read
    // outside it ends the test at once with a signal.
    void* const pages = mmap(nullptr, 3 * page, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    ASSERT_NE(pages, MAP_FAILED);
    auto* const readable = static_cast<char*>(pages) + page;
    ASSERT_EQ(mprotect(readable, page, PROT_READ | PROT_WRITE), 0);
    std::memset(readable, 'x', page);

    Code number = local(3), name = named("stop");
    Operation indexed{&number, 3, 1}, searched{&name, 99, 1};
    ASSERT_EQ(vyrAddInfoObject(&world, 1, &indexed), 0);
    Code key = global("");
    // This key claims two pages and begins in the closed first one. No stored key has that length,
    // so the lookup must answer without reading a single octet of it.
    key.global = {static_cast<std::uint32_t>(2 * page), static_cast<std::uint8_t*>(pages)};
    EXPECT_EQ(vyrGetInfoObject(&world, 1, &key), nullptr);

    // This object comes after the first lookup on purpose: its name key makes the set one that is
    // searched, which is the other path to test.
    ASSERT_EQ(vyrAddInfoObject(&world, 1, &searched), 0);
    // The key now reads "stopxxxx" up to the end of the page, with no terminating zero. Comparing
    // it with "stop" has to end at the fifth character; measuring its length first would run into
    // the closed page.
    std::memcpy(readable + page - 8, "stop", 4);
    key = named(readable + page - 8);
    EXPECT_EQ(vyrGetInfoObject(&world, 1, &key), nullptr);
    munmap(pages, 3 * page);
}

TEST_F(ObjectSets, RefuseWhatDoesNotFitThem)
{
    World world(types_);
    vyrInitObjectSetInfo(&world, flags_);
    Code one = local(1), three = local(3), none{}, empty = global("");
    // Each object breaks one rule: sameKey repeats the code of ping_, samePriority the 20 of
    // pong_, withoutKey has a code with no alternative chosen, and emptyKey has an identifier of
    // no octets.
    Operation sameKey{&one, 1, 1}, samePriority{&three, 20, 1}, withoutKey{&none, 3, 1}, emptyKey{&empty, 4, 1};
    Symbol plus{"plus"};

    EXPECT_EQ(vyrAddInfoObject(nullptr, 1, &sameKey), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrAddInfoObject(&world, 1, nullptr), VYR_RC_BAD_ARGUMENT);
    // Set numbers run from 1 to 3, so 0 and 4 are the nearest wrong ones.
    EXPECT_EQ(vyrAddInfoObject(&world, 0, &sameKey), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrAddInfoObject(&world, 4, &sameKey), VYR_RC_BAD_ARGUMENT);
    // Set 3 holds only ping_, with code 1 and priority 10, so nothing clashes with code 3 and
    // priority 20. The refusal comes from the closed set alone.
    EXPECT_EQ(vyrAddInfoObject(&world, 3, &samePriority), VYR_RC_OBJECT_SET_CLOSED);
    EXPECT_EQ(vyrAddInfoObject(&world, 1, &sameKey), VYR_RC_OBJECT_EXISTS);
    EXPECT_EQ(vyrAddInfoObject(&world, 1, &samePriority), VYR_RC_OBJECT_EXISTS);
    EXPECT_EQ(vyrAddInfoObject(&world, 1, &withoutKey), VYR_RC_BAD_CHOICE_OR_TAG);
    EXPECT_EQ(vyrAddInfoObject(&world, 1, &emptyKey), VYR_RC_BAD_REPRESENTATION);
    // Adding compares keys by content, so a second Symbol named "plus" is a duplicate; removing
    // below asks for the very same object and does not find it.
    EXPECT_EQ(vyrAddInfoObject(&world, 2, &plus), VYR_RC_OBJECT_EXISTS);
    EXPECT_EQ(vyrRemoveInfoObject(&world, 1, &sameKey), VYR_RC_OBJECT_NOT_FOUND) << "an equal object is not the same";
    EXPECT_EQ(vyrRemoveInfoObject(&world, 2, &plus), VYR_RC_OBJECT_NOT_FOUND);
    EXPECT_THAT(objectsIn(world, 1), ElementsAre(&ping_, &pong_));

    // The relaxed flag gives up the check of the other unique fields, but the key must still be
    // unique.
    vyrSetDecodingFlags(&world, VYR_RELAXED);
    EXPECT_EQ(vyrAddInfoObject(&world, 1, &sameKey), VYR_RC_OBJECT_EXISTS);
    EXPECT_EQ(vyrAddInfoObject(&world, 1, &samePriority), 0);
}

// Objects come and go in an order in which records of the index share places.
TEST_F(ObjectSets, GrowAndShrink)
{
    World world(types_);
    vyrInitObjectSetInfo(&world, flags_);
    constexpr int count = 200;
    std::vector<Code> codes;
    // Codes and priorities from 100 to 299 stay clear of the objects in the fixture.
    for (int i = 0; i < count; ++i) codes.push_back(local(100 + i));
    std::vector<Operation> operations;
    for (int i = 0; i < count; ++i) operations.push_back({&codes[i], 100 + i, 1});

    for (int round = 0; round < 2; ++round) {
        for (Operation& operation : operations) ASSERT_EQ(vyrAddInfoObject(&world, 1, &operation), 0);
        // Half of the objects go, leaving gaps between the others. The loop below checks that
        // those with odd numbers are still found, and puts the even ones back, so that all 200 are
        // present when the round ends.
        for (int i = 0; i < count; i += 2) ASSERT_EQ(vyrRemoveInfoObject(&world, 1, &operations[i]), 0);
        for (int i = 0; i < count; ++i) {
            ASSERT_EQ(vyrGetInfoObject(&world, 1, &codes[i]), i % 2 ? &operations[i] : nullptr);
            ASSERT_EQ(vyrAddInfoObject(&world, 1, &operations[i]), i % 2 ? VYR_RC_OBJECT_EXISTS : 0);
        }
        for (Operation& operation : operations) ASSERT_EQ(vyrRemoveInfoObject(&world, 1, &operation), 0);
    }
    EXPECT_THAT(objectsIn(world, 1), ElementsAre(&ping_, &pong_));
    // Objects from the type table can be removed like added ones, and the emptied set must still
    // take an object and find it.
    EXPECT_EQ(vyrRemoveInfoObject(&world, 1, &ping_), 0);
    EXPECT_EQ(vyrRemoveInfoObject(&world, 1, &pong_), 0);
    EXPECT_THAT(objectsIn(world, 1), IsEmpty());
    EXPECT_EQ(vyrAddInfoObject(&world, 1, &pong_), 0);
    EXPECT_EQ(vyrGetInfoObject(&world, 1, &pongCode_), &pong_);
}

TEST_F(ObjectSets, OfOneWorldServeItsDuplicatesAndNoOther)
{
    Code three = local(3);
    Operation operation{&three, 3, 1};
    World other(types_);
    vyrInitObjectSetInfo(&other, flags_);
    VyrGlobal copy;
    {
        // This scope ends the world that added the object while its duplicate lives on. The
        // operation and its code are declared outside, so they outlast both.
        World world(types_);
        vyrInitObjectSetInfo(&world, flags_);
        ASSERT_EQ(vyrAddInfoObject(&world, 1, &operation), 0);
        ASSERT_EQ(vyrDupWorld(&world, &copy), 0);
    }
    EXPECT_EQ(vyrGetInfoObject(&copy, 1, &three), &operation) << "the world that added it has ended";
    EXPECT_EQ(vyrRemoveInfoObject(&copy, 1, &operation), 0);
    vyrterm(&copy);
    EXPECT_EQ(vyrGetInfoObject(&other, 1, &three), nullptr);

    ASSERT_EQ(vyrAddInfoObject(&other, 1, &operation), 0);
    // A second call starts over from the type table: what was added since the first is gone.
    vyrInitObjectSetInfo(&other, flags_);
    EXPECT_EQ(vyrGetInfoObject(&other, 1, &three), nullptr) << "begun anew";
}

// Each allocation in turn fails.
TEST_F(ObjectSets, StayWhole_WhenMemoryIsShort)
{
    static int left;
    // With left at n, the first n allocations succeed, the next fails, and later ones succeed
    // again because left is then negative. The counter is static so that the lambda needs no
    // capture and fits the function pointer.
    const auto allocate = [](std::size_t size) -> void* { return left-- == 0 ? nullptr : std::malloc(size); };
    Code three = local(3);
    Operation operation{&three, 3, 1};
    std::vector<int> codes;
    int allocations = 0;
    do {
        World world(types_);
        vyrInitObjectSetInfo(&world, flags_);
        void* (*const before)(std::size_t) = world.libAlloc;
        world.libAlloc = allocate;
        left = allocations++;
        codes.push_back(vyrAddInfoObject(&world, 1, &operation));
        // The usual routine returns before the lookups, so the shortage strikes the adding alone.
        world.libAlloc = before;
        // A failed addition must leave no trace of the new object, and the objects from before
        // must still be found.
        EXPECT_EQ(vyrGetInfoObject(&world, 1, &three), codes.back() == 0 ? &operation : nullptr);
        EXPECT_EQ(vyrGetInfoObject(&world, 1, &pingCode_), &ping_);
    } while (left < 0);
    EXPECT_THAT(codes, testing::Contains(VYR_RC_OUT_OF_MEMORY));
    EXPECT_THAT(codes, testing::Contains(VYR_RC_OBJECT_SET_COPY));
}

} // namespace
} // namespace vyr::test

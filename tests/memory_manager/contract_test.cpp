// What memory_manager.h promises, asked of the default manager and of the one that the tests of everything else run with.
#include <gtest/gtest.h>

#include <optional>
#include <random>

#include "tests/memory_manager/managed_world.hpp"
#include "tests/support/block_manager.hpp"
#include "vyr/messages.h"

using namespace vyr;
using namespace vyr::test;
using namespace std::string_literals;

namespace {

struct Setting
{
    const char* name;
    bool testManager;
    std::size_t block; // of input and output
};

void PrintTo(const Setting& setting, std::ostream* out) { *out << setting.name; }

class MemoryContract : public testing::TestWithParam<Setting>
{
protected:
    MemoryContract()
    {
        if (GetParam().testManager) {
            inUse_.emplace();
            BlockManager::inputBlock = BlockManager::outputBlock = GetParam().block;
        }
        world_.emplace();
        world_->blockSize = static_cast<std::uint32_t>(GetParam().block);
    }

    std::optional<BlockManager::InUse> inUse_;
    std::optional<ManagedWorld> world_;
    ManagedWorld& world() { return *world_; }
    const VyrMemMgrTable& mm() { return *world_->mm; }
};

INSTANTIATE_TEST_SUITE_P(Managers, MemoryContract,
                         testing::Values(Setting{"default", false, 0}, Setting{"defaultWithSmallBlocks", false, 3},
                                         Setting{"blocks", true, 0}, Setting{"octets", true, 1}, Setting{"triples", true, 3}),
                         testing::PrintToStringParamName());

// ---- Values ----

TEST_P(MemoryContract, ValueBlocksAreTheirOwnersFromMemoryUsedOn)
{
    std::vector<void*> blocks;
    void* value = nullptr;
    EXPECT_EQ(world().call([&] {
        mm().beginDecodeMemory(&world(), nullptr, 0, nullptr);
        for (std::size_t size = 0; size < 100; ++size) {
            blocks.push_back(mm().allocDecoded(&world(), size, size == 0));
            std::memset(world().at(blocks.back()), 'x', size);
        }
        value = blocks[0];
        EXPECT_GE(mm().memoryUsed(&world(), &value), 99u * 100 / 2);
    }),
              0);
    mm().freePartial(&world(), 1, value, nullptr); // a decode that fails before it begins a value may still ask for this
    EXPECT_EQ(*static_cast<char*>(blocks[99]), 'x');
    for (void* const block : blocks) mm().freeBuf(&world(), block);
}

TEST_P(MemoryContract, AFailedDecodeLeavesNothingOfItsValue)
{
    std::mt19937 random{1};
    EXPECT_EQ(world().call([&] {
        mm().beginDecodeMemory(&world(), nullptr, 0, nullptr);
        std::vector<void*> blocks;
        for (int count = 0; count < 2000; ++count) {
            blocks.push_back(mm().allocDecoded(&world(), 8, 0));
            if (count % 3 != 0) continue;
            std::swap(blocks[random() % blocks.size()], blocks.back());
            mm().releaseHandle(&world(), blocks.back(), 1);
            blocks.pop_back();
        }
        unwind(5);
    }),
              5);
    void* value = nullptr;
    mm().freePartial(&world(), 1, value, nullptr); // the leak check sees what this forgets, or frees twice
    EXPECT_EQ(mm().memoryUsed(&world(), &value), 0u);
}

TEST_P(MemoryContract, AValueKeepsWithinItsLimit)
{
    const std::uint32_t limit = 64;
    void* value = nullptr;
    int blocks = 0;
    EXPECT_EQ(world().call([&] {
        mm().beginDecodeMemory(&world(), nullptr, 0, &limit);
        for (; blocks < 4; ++blocks) value = mm().allocDecoded(&world(), 16, 0);
        mm().releaseHandle(&world(), value, 1); // what is freed is there again
        for (;; ++blocks) mm().allocDecoded(&world(), 16, 0);
    }),
              VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_EQ(blocks, 5);
    mm().freePartial(&world(), 1, nullptr, nullptr);
    mm().memoryUsed(&world(), &value);
}

TEST_P(MemoryContract, AValueMayLieInTheCallersArea)
{
    alignas(8) char area[100];
    std::memset(area, 'x', sizeof area);
    void* first = nullptr;
    void* second = nullptr;
    const auto isInside = [&](void* block) { return block >= area && block < area + sizeof area; };
    EXPECT_EQ(world().call([&] {
        mm().beginDecodeMemory(&world(), area + 1, 90, nullptr);
        first = mm().allocDecoded(&world(), 3, 1);
        second = mm().allocDecoded(&world(), 40, 0);
        EXPECT_TRUE(isInside(first) && isInside(second));
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(second) % 8, 0u);
        std::memset(world().at(second), 'y', 40);
        mm().releaseHandle(&world(), first, 1);
        mm().allocDecoded(&world(), 40, 0); // 8 + 40 + 40, and the start was not aligned
    }),
              VYR_RC_BUFFER_TOO_SMALL);
    EXPECT_EQ(area[99], 'x');
    mm().freePartial(&world(), 1, first, nullptr);
    mm().memoryUsed(&world(), &first);
}

TEST_P(MemoryContract, FreeingAValueInsideAWalkLeavesTheWalkAsItWas)
{
    static int visits;
    visits = 0;
    world().walkRoutine = [](VyrGlobal* world, int pdu, void* value, const VyrControlTable* table,
                             void (*visit)(VyrGlobal*, void*)) {
        world->walkCallback = visit;
        world->walkTable = table;
        ++visits;
        visit(world, value);
        return pdu;
    };
    void* value = nullptr;
    world().call([&] {
        mm().beginDecodeMemory(&world(), nullptr, 0, nullptr);
        value = mm().allocDecoded(&world(), 10, 1);
        mm().memoryUsed(&world(), &value);
    });
    const auto applications = [](VyrGlobal*, void*) {};
    const VyrControlTable tables[2] = {};
    world().walkCallback = applications;
    world().walkTable = &tables[0];
    EXPECT_EQ(mm().freePDU(&world(), 33, value, &tables[1]), 33);
    EXPECT_EQ(visits, 1);
    EXPECT_EQ(world().walkCallback, static_cast<void (*)(VyrGlobal*, void*)>(applications));
    EXPECT_EQ(world().walkTable, &tables[0]);
}

// ---- Calls ----

TEST_P(MemoryContract, CallBlocksAreZeroedHoweverOftenTheyAreUsed)
{
    for (int round = 0; round < 3; ++round) {
        EXPECT_EQ(world().call([&] {
            for (std::size_t size : {0, 1, 8, 63, 64, 65, 5136, 70000, 300000}) {
                void* const handle = mm().allocHandle(&world(), size);
                char* const octets = world().at(handle);
                EXPECT_EQ(std::count(octets, octets + size, 0), static_cast<std::ptrdiff_t>(size));
                std::memset(octets, 'x', size);
                if (size % 2 == (round & 1u)) mm().releaseHandle(&world(), handle, 1);
            }
        }),
                  0);
    }
}

TEST_P(MemoryContract, CallBlocksOutliveACallInsideTheirs)
{
    EXPECT_EQ(world().call([&] {
        void* const handle = mm().allocHandle(&world(), 10);
        std::strcpy(world().at(handle), "outer");
        VyrGlobal copy = world(); // as the comparator makes one
        mm().beginCall(&copy);
        std::memset(world().at(mm().allocHandle(&copy, 10)), 'x', 10);
        mm().endCall(&copy);
        EXPECT_STREQ(world().at(handle), "outer");
        mm().releaseHandle(&world(), handle, 1);
    }),
              0);
}

TEST_P(MemoryContract, CallBlocksCanBeFreedInAnyOrder)
{
    EXPECT_EQ(world().call([&] {
        std::vector<void*> handles;
        for (int count = 0; count < 3000; ++count) handles.push_back(mm().allocHandle(&world(), 16));
        std::shuffle(handles.begin(), handles.end(), std::mt19937{2});
        for (int count = 0; count < 2000; ++count) {
            mm().releaseHandle(&world(), handles.back(), 1);
            handles.pop_back();
        }
        for (void* const handle : handles) std::memset(world().at(handle), 'x', 16);
        mm().allocHandle(&world(), 16);
    }),
              0);
}

TEST_P(MemoryContract, ListNodesComeBackLastFirst)
{
    EXPECT_EQ(world().call([&] {
        void* const node = mm().allocHandle(&world(), 8);
        char other;
        mm().pushListNode(&world(), nullptr);
        mm().pushListNode(&world(), node);
        mm().pushListNode(&world(), &other);
        void* handle = nullptr;
        EXPECT_EQ(mm().popListNode(&world(), &handle, 1), &other);
        EXPECT_EQ(mm().popListNode(&world(), &handle, 8), world().at(node));
        EXPECT_EQ(handle, node);
        EXPECT_EQ(mm().popListNode(&world(), &handle, 8), nullptr);
        EXPECT_EQ(handle, nullptr);
    }),
              0);
}

// ---- Input ----

TEST_P(MemoryContract, InputCanBeReadInPartsAndLeftInTheMiddle)
{
    const std::string input = "abcdefgh";
    EXPECT_EQ(world().call([&] {
        Reader first{world(), input.data(), input.size()};
        EXPECT_EQ(first.read(5), "abcde");
        const void* rest;
        EXPECT_EQ(first.close(rest), 3);
        EXPECT_EQ(rest, input.data() + 5);

        Reader second{world(), rest, 3};
        EXPECT_EQ(second.read(100), "fgh");
        EXPECT_EQ(second.read(1), "");
        EXPECT_EQ(second.close(rest), 0);
        EXPECT_EQ(rest, input.data() + 8);
    }),
              0);
}

TEST_P(MemoryContract, StringsCanBeTakenFromTheInputWhole)
{
    const std::string input = "[hello, world]";
    void* text = nullptr;
    EXPECT_EQ(world().call([&] {
        mm().beginDecodeMemory(&world(), nullptr, 0, nullptr);
        Reader reader{world(), input.data(), input.size()};
        EXPECT_EQ(reader.read(1), "[");
        reader.take(text, 5);
        EXPECT_EQ(reader.read(2), ", ");
        reader.take(text, 5);

        // Octets that the decoder has noted are no input.
        void* noted = const_cast<char*>("....");
        std::uint32_t position = 1;
        std::uint32_t count = 2;
        void* state = nullptr;
        mm().addSegment(&world(), &noted, &text, &position, &count, &state);
        EXPECT_EQ(position, 3u);

        EXPECT_EQ(mm().completeSegment(&world(), &text), 0);
        EXPECT_EQ((std::string{world().at(text), 12}), "helloworld..");
        EXPECT_EQ(reader.read(9), "]");
        EXPECT_EQ(reader.close(), 0);
        mm().memoryUsed(&world(), &text);
    }),
              0);
    mm().freeDeferred(&world(), text);
}

// A length from a stranger is no reason to read on, or to allocate.
TEST_P(MemoryContract, AStringCannotGoBeyondTheInput)
{
    const std::string input = "abc";
    void* text = nullptr;
    EXPECT_EQ(world().call([&] {
        mm().beginDecodeMemory(&world(), nullptr, 0, nullptr);
        Reader reader{world(), input.data(), input.size()};
        reader.take(text, 0x7FFFFFFF);
    }),
              VYR_RC_INPUT_TOO_SHORT);
    mm().freePartial(&world(), 1, nullptr, nullptr);
    mm().memoryUsed(&world(), &text);
}

// ---- Output ----

TEST_P(MemoryContract, EncodingsOfAnySizeCanBeWrittenFromEitherEnd)
{
    for (const bool forward : {true, false}) {
        for (const std::size_t size : {1, 2, 3, 4, 100, 4095, 4096, 4097, 16384, 16385, 100000}) {
            if (GetParam().block == 1 && size > 5000) continue;
            std::string expected;
            for (std::size_t index = 0; index < size; ++index) expected += static_cast<char>(index % 251);
            EXPECT_EQ(world().call([&] {
                Writer writer{world(), forward};
                const std::string_view octets = expected;
                const std::size_t half = size / 2;
                writer.put(forward ? octets.substr(0, half) : octets.substr(half));
                writer.put(forward ? octets.substr(half) : octets.substr(0, half));
                const std::string_view encoding = writer.finish();
                EXPECT_TRUE(encoding == octets) << size;
                mm().freeBuf(&world(), const_cast<char*>(encoding.data()));
            }),
                      0);
        }
    }
}

TEST_P(MemoryContract, TheCallersBufferIsFilledAtTheEndThatIsWanted)
{
    for (const bool forward : {true, false}) {
        for (const bool keep : {true, false}) {
            char buffer[9] = "........";
            EXPECT_EQ(world().call([&] {
                Writer writer{world(), forward, buffer, 8};
                writer.put("abcde");
                const std::string_view encoding = writer.finish(keep);
                EXPECT_EQ(encoding, "abcde");
                EXPECT_EQ(encoding.data(), keep ? buffer : buffer + 3);
            }),
                      0);
            EXPECT_EQ(buffer[8], '\0');
        }
    }
}

TEST_P(MemoryContract, TheCallersBufferCanBeFullButNotOverfull)
{
    for (const bool forward : {true, false}) {
        char buffer[9] = "........";
        EXPECT_EQ(world().call([&] {
            Writer writer{world(), forward, buffer, 8};
            writer.put("abcdefgh");
            EXPECT_EQ(writer.finish(), "abcdefgh");
        }),
                  0);
        EXPECT_EQ(world().call([&] {
            Writer writer{world(), forward, buffer, 7};
            writer.put("abcdefgh");
        }),
                  VYR_RC_BUFFER_TOO_SMALL);
        void* handle = buffer;
        mm().discardOutput(&world());
        mm().discardOutput(&world());
        EXPECT_EQ(mm().finishOutput(&world(), &handle, 0, 0), 0u);
        EXPECT_EQ(handle, nullptr);
        EXPECT_EQ(buffer[8], '\0');
    }
}

TEST_P(MemoryContract, CountingWritesNoEncoding)
{
    world().encFlags = DETERMINE_ENC_LENGTH;
    EXPECT_EQ(world().call([&] {
        Writer writer{world(), false};
        EXPECT_EQ(writer.finish().data(), nullptr);
    }),
              0);
}

TEST_P(MemoryContract, ObjectsAreCopiedIntoTheOutput)
{
    const char octets[] = "0123456789";
    void* const token = mm().markObj(&world(), VYR_MEMORY, const_cast<char*>(octets));
    EXPECT_EQ(mm().testObj(&world(), token), VYR_MEMORY);
    EXPECT_EQ(mm().testObj(&world(), octets), VYR_OBJECT_NONE);
    EXPECT_EQ(mm().getObj(&world(), token), octets);
    for (const bool forward : {true, false}) {
        for (void* const object : {token, static_cast<void*>(const_cast<char*>(octets))}) {
            EXPECT_EQ(world().call([&] {
                EXPECT_EQ(mm().readObjectOctet(&world(), object, 7), '7');
                Writer writer{world(), forward};
                writer.put(forward ? "<" : ">");
                world().byteOffset = 2;
                writer.putObject(object, 6);
                world().byteOffset = 0;
                writer.put(forward ? ">" : "<");
                const std::string_view encoding = writer.finish();
                EXPECT_EQ(encoding, "<234567>");
                mm().freeBuf(&world(), const_cast<char*>(encoding.data()));
            }),
                      0);
        }
    }
    EXPECT_EQ(mm().unmarkObj(&world(), token), 0);
    EXPECT_EQ(mm().unmarkObj(&world(), token), VYR_RC_MM_UNKNOWN_OBJECT);
    EXPECT_EQ(mm().testObj(&world(), token), VYR_OBJECT_NONE);
}

// ---- Canonical order ----

struct Order
{
    std::vector<std::string> parts;
    std::string ordered;
    int mask = 0;
};

TEST_P(MemoryContract, PartsAreOrderedAsTheStandardSays)
{
    const Order orders[] = {
        {{"\x02\x01\x02", "\x02\x01\x01"}, "\x02\x01\x01\x02\x01\x02"},
        {{"b", "", "a", "c"}, "abc"},                                  // no part, no place
        {{"\x01\x02"s, "\x01"s, "\x01\x01"s}, "\x01\x01\x01\x01\x02"}, // X.690 11.6: the shorter is padded with 0
        {{"\xFF", "\x7F", "\x80"}, "\x7F\x80\xFF"},                    // octets, not characters
        {{"\xA1", "\x82", "\x30"}, "\x30\x82\xA1"},
        {{"\xA1", "\x82", "\x30"}, "\x30\xA1\x82", 0x20}, // X.690 10.3: by tag, constructed or not
        {{"long start, then b", "long start, then a", "long start"}, "long startlong start, then along start, then b"},
        {{"one"}, "one"},
        {{}, ""},
    };
    for (const bool forward : {true, false}) {
        for (const Order& order : orders) {
            EXPECT_EQ(world().call([&] {
                Writer writer{world(), forward};
                writer.put("(");
                writer.beginParts();
                for (const std::string& part : order.parts) {
                    writer.put(part);
                    if (&part != &order.parts.back()) writer.nextPart();
                }
                writer.endParts(order.mask);
                writer.put(")");
                const std::string_view encoding = writer.finish();
                EXPECT_EQ(encoding, forward ? "(" + order.ordered + ")" : ")" + order.ordered + "(");
                mm().freeBuf(&world(), const_cast<char*>(encoding.data()));
            }),
                      0);
        }
    }
}

TEST_P(MemoryContract, PartsMayContainCollections)
{
    char buffer[64];
    for (const bool forward : {true, false}) {
        for (void* const place : {static_cast<void*>(nullptr), static_cast<void*>(buffer)}) {
            EXPECT_EQ(world().call([&] {
                Writer writer{world(), forward, place, sizeof buffer};
                writer.beginParts();
                for (const std::string_view inner : {"zyx", "cab"}) {
                    writer.beginParts();
                    for (const char& part : inner) {
                        writer.put({&part, 1});
                        writer.nextPart(); // also after the last: that one is empty
                    }
                    writer.endParts(0);
                    writer.nextPart();
                }
                writer.put("mm");
                writer.endParts(0);
                const std::string_view encoding = writer.finish();
                EXPECT_EQ(encoding, "abcmmxyz");
                if (!place) mm().freeBuf(&world(), const_cast<char*>(encoding.data()));
            }),
                      0);
        }
    }
}

TEST_P(MemoryContract, ManyPartsAreOrdered)
{
    std::mt19937 random{3};
    const auto expectOrdered = [&](std::vector<std::string> parts, bool forward) {
        EXPECT_EQ(world().call([&] {
            Writer writer{world(), forward};
            writer.put("first");
            writer.beginParts();
            for (const std::string& part : parts) {
                writer.put(part);
                writer.nextPart();
            }
            writer.endParts(0);
            writer.put("last");
            const std::string_view encoding = writer.finish();
            std::ranges::sort(parts);
            std::string expected = forward ? "first" : "last";
            for (const std::string& part : parts) expected += part;
            expected += forward ? "last" : "first";
            EXPECT_TRUE(encoding == expected);
            mm().freeBuf(&world(), const_cast<char*>(encoding.data()));
        }),
                  0);
    };
    for (const bool forward : {true, false}) {
        for (const char* const ending : {"", "and", " and more"}) {
            std::vector<std::string> parts;
            for (int count = 0; count < 3000; ++count) parts.push_back(std::to_string(random() % 90000) + ending);
            expectOrdered(parts, forward);
            std::ranges::sort(parts);
            expectOrdered(parts, forward);
            std::ranges::reverse(parts);
            expectOrdered(parts, forward);
        }
    }
}

} // namespace

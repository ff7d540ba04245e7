// OBJECT IDENTIFIERs of every form as numbers.
#include "core/model/arcs.hpp"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using Numbers = std::vector<std::uint64_t>;

// Takes the Arcs by value, so the caller's own copy still stands at the beginning afterwards.
Numbers numbers(Arcs arcs)
{
    Numbers result;
    while (const auto arc = arcs.next()) result.push_back(*arc);
    return result;
}

TEST(Arcs, EveryFormGivesTheSameNumbers)
{
    std::uint32_t three[] = {1, 2, 840};
    // The same identifier in BER contents: 0x2A is 42, or 40 * 1 + 2, and 0x86 0x48 is 6 * 128 +
    // 72, or 840.
    std::uint8_t octets[] = {0x2A, 0x86, 0x48};
    Node<std::uint32_t> n[3]{{&n[1], 1}, {&n[2], 2}, {nullptr, 840}};
    const Counted<std::uint32_t, std::uint16_t> counted{3, three};
    // The 9 lies beyond the count of 3 and must not turn up among the numbers.
    const Varying<std::uint16_t, 8, std::uint16_t> inPlace{3, {1, 2, 840, 9}};
    const Counted<std::uint8_t> encoded{3, octets};
    const Varying<std::uint8_t, 8, std::uint16_t> encodedInPlace{3, {0x2A, 0x86, 0x48, 9}};
    // A linked value is the pointer to its first node, so the case needs a variable whose address
    // can serve as the place.
    Node<std::uint32_t>* const linked = n;

    TableBuilder types;
    const Type type = types.objectIdentifier();
    const struct
    {
        const char* what;
        const VyrTypeEntry* entry;
        const void* place;
    } cases[] = {
        {"counted", &types.entry(type.as<decltype(counted)>()), &counted},
        {"in place", &types.entry(type.as<decltype(inPlace)>()), &inPlace},
        {"linked", &types.entry(type.as<decltype(linked)>()), &linked},
        {"encoded", &types.entry(type.as<decltype(encoded)>()), &encoded},
        {"encoded in place", &types.entry(type.as<decltype(encodedInPlace)>()), &encodedInPlace},
    };
    inAnyMemory([&] {
        World world(types);
        for (const auto& c : cases) {
            SCOPED_TRACE(c.what);
            // Each form gets a call of its own. The table is set before the walk begins, and the
            // walk ends before its call does.
            world.walkTable = &types.table();
            memory::beginCall(world);
            const Value value = beginWalk(world, *c.entry, c.place);
            EXPECT_EQ(numbers(Arcs{value}), (Numbers{1, 2, 840}));
            EXPECT_EQ(countArcs(Arcs{value}), 3U);
            memory::endValueWalk(world, c.place);
            memory::endCall(world);
        }
    });
}

// X.690 8.19.4: the first two arcs a and b share the value 40a + b; only below a = 2 is b less than 40.
TEST(Arcs, Encoded)
{
    // 88 37 is 8 * 128 + 55 = 1079, which is 2 * 40 + 999. A relative identifier is not split, so
    // C2 7B stays 66 * 128 + 123 = 8571. The arc of 81, eight times FF and 7F has 1 + 9 * 7 = 64
    // bits, all set, the largest that fits. After an arc that overflows or breaks off nothing more
    // is delivered.
    const struct
    {
        Octets contents;
        bool relative;
        Numbers arcs;
        bool malformed;
    } cases[] = {
        {hex("00"), false, {0, 0}, false},
        {hex("27"), false, {0, 39}, false},
        {hex("28"), false, {1, 0}, false},
        {hex("4F"), false, {1, 39}, false},
        {hex("50"), false, {2, 0}, false},
        {hex("88 37 03"), false, {2, 999, 3}, false},    // the example of X.690 8.19.5
        {hex("C2 7B 03 02"), true, {8571, 3, 2}, false}, // and of 8.20.5
        {hex("2A 81 FF FF FF FF FF FF FF FF 7F"), false, {1, 2, UINT64_MAX}, false},
        {hex("2A 82 80 80 80 80 80 80 80 80 00 01"), false, {1, 2}, true}, // 2 to the 64th
        {hex("2A 86"), false, {1, 2}, true},
        {hex("86"), false, {}, true},
        {hex(""), false, {}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(::testing::PrintToString(c.contents));
        // A heap block of exactly this size lets a memory checker notice a read past the last
        // octet.
        const auto exact = std::make_unique<std::uint8_t[]>(c.contents.size());
        std::copy(c.contents.begin(), c.contents.end(), exact.get());
        Arcs arcs{std::span{exact.get(), c.contents.size()}, c.relative};
        EXPECT_EQ(numbers(arcs), c.arcs);
        // numbers() used up a copy, so this one is run to its end before it is asked whether the
        // contents were malformed.
        while (arcs.next()) {
        }
        EXPECT_EQ(arcs.malformed(), c.malformed);
    }
}

TEST(Arcs, BrokenValues)
{
    TableBuilder types;
    VyrGlobal world{};
    world.mmPlainHandles = 1;
    world.walkTable = &types.table();
    using InPlace = Varying<std::uint32_t, 2, std::uint16_t>;
    using Pointed = Counted<std::uint32_t, std::uint16_t>;
    // The count claims 500 but the array holds 2, so reading has to stop at the capacity.
    const auto tooMany = std::make_unique<InPlace>(InPlace{500, {1, 2}});
    const Pointed missing{3, nullptr};
    const Type type = types.objectIdentifier();

    EXPECT_EQ(numbers(Arcs{valueAt(world, types.entry(type.as<InPlace>()), tooMany.get())}), (Numbers{1, 2}));
    // Three arcs are announced behind a null pointer: none is delivered and the value counts as
    // malformed.
    Arcs none{valueAt(world, types.entry(type.as<Pointed>()), &missing)};
    EXPECT_EQ(none.next(), std::nullopt);
    EXPECT_TRUE(none.malformed());
}

} // namespace
} // namespace vyr::test

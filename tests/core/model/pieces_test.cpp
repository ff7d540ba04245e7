// Strings of every form, read as pieces.
#include "core/model/pieces.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "tests/support/world.hpp"
#include "vyr/coding.h"
#include "vyr/memory.h"
#include "vyr/settings.h"

namespace vyr::test {
namespace {

// A place that holds a string, with the type entry that describes it.
struct Held
{
    std::string what;
    const VyrTypeEntry* type;
    const void* place;
};

// Gives the tests one table builder, and with it the means to describe a string in any form and
// start a walk over it.
class Strings : public ::testing::Test
{
protected:
    // Here the caller names the type and the argument's C++ type adds the form. The address of the
    // argument is kept, so the string must outlive the result.
    template <class T>
    Held held(std::string what, const Type& type, const T& place)
    {
        return {std::move(what), &types.entry(type.as<T>()), &place};
    }

    Value read(VyrGlobal& world, const Held& string)
    {
        world.walkTable = &types.table();
        return beginWalk(world, *string.type, string.place);
    }

    TableBuilder types;
};

// Takes units as octets, which is right for 8-bit characters and octets but not for bits or wide
// characters.
std::string text(const Piece& piece)
{
    return {reinterpret_cast<const char*>(piece.data), static_cast<std::size_t>(piece.units)};
}

// The length leaves out the NUL of the literal. The const is cast away because Counted may hold a
// plain pointer; the tests just read through it.
template <class T>
Counted<T> counted(const char* text)
{
    return {static_cast<std::uint32_t>(std::strlen(text)), reinterpret_cast<T*>(const_cast<char*>(text))};
}

TEST_F(Strings, EveryFormGivesTheSameText)
{
    const Counted<char> pointed = counted<char>("abcdef");
    const Varying<char, 8> varying{6, "abcdef"};
    const char inPlace[8] = "abcdef";
    // Six characters fill the array without a NUL. The type is marked as padded below, so the
    // array's size is the length.
    const char full[6] = {'a', 'b', 'c', 'd', 'e', 'f'};
    const char* const behindPointer = inPlace;
    const Varying<char, 8>* const varyingBehindPointer = &varying;
    const Counted<std::uint8_t> octets = counted<std::uint8_t>("abcdef");
    const Varying<std::uint8_t, 6> octetsInPlace{6, {'a', 'b', 'c', 'd', 'e', 'f'}};

    // The middle segment is empty. It must still come out as a piece of its own, in both
    // directions.
    Node<Counted<char>> p[3]{{&p[1], counted<char>("ab")}, {&p[2], counted<char>("")}, {nullptr, counted<char>("cdef")}};
    DoubleNode<Varying<char, 4>> v[3]{{&v[1], nullptr, {2, "ab"}}, {&v[2], &v[0], {3, "cde"}}, {nullptr, &v[1], {1, "f"}}};
    Node<char[5]> t[2]{{&t[1], "abcd"}, {nullptr, "ef"}};
    DoubleNode<char[5]> d[2]{{&d[1], nullptr, "a"}, {nullptr, &d[0], "bcde"}};
    Node<Counted<std::uint8_t>> any[2]{{&any[1], counted<std::uint8_t>("abc")}, {nullptr, counted<std::uint8_t>("def")}};
    Node<Counted<char>>* const pointers = p;
    DoubleNode<Varying<char, 4>>* const varyings = v;
    Node<char[5]>* const texts = t;
    Node<Counted<std::uint8_t>>* const anys = any;
    // One level more than the list itself: the walk has to follow this pointer before it reaches
    // the head.
    Node<Counted<char>>* const* const listBehindPointer = &pointers;

    const Type characters = types.ia5String();
    const Held cases[] = {
        held("pointer", characters, pointed),
        held("in place", characters, varying),
        held("ended by a NUL", characters, inPlace),
        held("fixed", characters.padded(), full),
        held("text behind a pointer", characters, behindPointer),
        held("length and data behind a pointer", characters, varyingBehindPointer),
        held("octets", types.octetString(), octets),
        held("octets in place", types.octetString(), octetsInPlace),
        held("ANY", types.any(), octets),
        held("contents of an identifier", types.relativeOid(), octets),
        held("contents of an identifier in place", types.relativeOid(), octetsInPlace),
        held("segments with pointers", characters, pointers),
        held("segments with data", characters, varyings),
        held("segments with text", characters, texts),
        held("ANY in segments", types.any(), anys),
        held("segments behind a pointer", characters, listBehindPointer),
    };
    inAnyMemory([&] {
        World world(types);
        for (const Held& string : cases) {
            SCOPED_TRACE(string.what);
            memory::beginCall(world);
            std::vector<std::string> forward;
            std::vector<std::string> backward;
            const Value value = read(world, string);
            for (const Piece piece : Pieces{value}) forward.push_back(text(piece));
            // Each piece goes in at the front, so the vector equals the forward one exactly when
            // the pieces came in reverse order. The text inside a piece is not reversed.
            for (const Piece piece : Pieces{value, Order::backward}) backward.insert(backward.begin(), text(piece));
            std::string whole;
            for (const std::string& piece : forward) whole += piece;
            EXPECT_EQ(whole, "abcdef");
            EXPECT_EQ(backward, forward);
            EXPECT_EQ(totalUnits(value), 6U);
            // A contiguous string is a single piece, while each segmented case here has at least
            // two, so the number of pieces reveals the form.
            EXPECT_EQ(forward.size() > 1, value.kind().isSegmented());
            // The walk is ended before its call, and both before the next string begins its own.
            memory::endValueWalk(world, string.place);
            memory::endCall(world);
        }
    });
}

// The units of a piece are bits for BIT STRING and characters for text, not octets. Ten bits lie
// in two octets, and two wide characters in four.
TEST_F(Strings, UnitsAreBitsAndCharacters)
{
    const std::uint8_t bits[] = {0xA5, 0xC0};
    const Counted<const std::uint8_t> pointed{10, bits};
    const Varying<std::uint8_t, 4> inPlace{10, {0xA5, 0xC0}};
    const std::uint8_t fixed[2] = {0xA5, 0xC0};
    // Without a size constraint all bits of the integer count, here 8.
    const std::uint8_t one = 0xA5;
    // A bit string in an integer begins at the most significant bit. The data must read A5 C0 even
    // where memory holds the low octet first, and the size constraint limits it to 10 bits.
    const std::uint16_t two = 0xA5C0;
    const std::uint32_t four = 0xA5C00001;
    const std::uint64_t eight = 0xA5C0000000000001;
    const std::uint16_t wide[] = {'H', 'i'};
    const Counted<const std::uint16_t> bmp{2, wide};
    const struct
    {
        Held string;
        std::uint64_t units;
        Octets data;
    } cases[] = {
        {held("pointer", types.bitString(), pointed), 10, hex("A5 C0")},
        {held("in place", types.bitString(), inPlace), 10, hex("A5 C0")},
        {held("fixed", types.bitString().size(10), fixed), 10, hex("A5 C0")},
        {held("in an octet", types.bitString(), one), 8, hex("A5")},
        {held("in 16 bits", types.bitString().size(10), two), 10, hex("A5 C0")},
        {held("in 32 bits", types.bitString(), four), 32, hex("A5 C0 00 01")},
        {held("in 64 bits", types.bitString(), eight), 64, hex("A5 C0 00 00 00 00 00 01")},
        {held("wide characters", types.bmpString(), bmp), 2, Octets(wide, sizeof wide)},
    };
    World world(types);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.string.what);
        const Value value = read(world, c.string);
        for (const Piece piece : Pieces{value}) {
            EXPECT_EQ(piece.units, c.units);
            // octetsOf converts units to octets, rounding bits up, so the comparison covers
            // exactly the octets that carry content.
            EXPECT_EQ(Octets(piece.data, octetsOf(value.kind().unit, piece.units)), c.data);
        }
    }
}

// Each value stands in a block of exactly its size, so that a sanitizer hears of a read behind it.
TEST_F(Strings, BrokenValuesAreReadNoFartherThanTheirPlace)
{
    const auto tooLong = std::make_unique<Varying<char, 8>>(Varying<char, 8>{200, {'a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'}});
    // The largest possible length, for 16 bits of room. Rounding it up to octets in 32 bits would
    // wrap around to 0, so the limit has to hold without that.
    const auto bits = std::make_unique<Varying<std::uint8_t, 2>>(Varying<std::uint8_t, 2>{UINT32_MAX, {1, 2}});
    // No NUL lies within the four characters, so the search for one must end with the array.
    const std::unique_ptr<char[]> endless{new char[4]{'a', 'b', 'c', 'd'}};
    World world(types);

    for (const Piece piece : Pieces{read(world, held("", types.ia5String(), *tooLong))}) {
        EXPECT_EQ(text(piece), "abcdefgh");
        // The piece offers the eight characters that exist, while length keeps the 200 the value
        // claims, so a caller can notice the difference.
        EXPECT_EQ(piece.length, 200U);
        EXPECT_FALSE(piece.missing());
    }
    for (const Piece piece : Pieces{read(world, held("", types.bitString(), *bits))}) EXPECT_EQ(piece.units, 16U);
    // Built by hand because the characters are reached through a pointer to char, from which held
    // would deduce another form.
    const Held unended{"", &types.entry(types.ia5String().as<char[4]>()), endless.get()};
    EXPECT_EQ(totalUnits(read(world, unended)), 4U);
}

TEST_F(Strings, DataBehindAPointerMayExceedTheBound)
{
    // A length of four octets with twelve characters directly behind it, more than the upper bound
    // of 5 in the type.
    const std::unique_ptr<char[]> block{new char[sizeof(std::uint32_t) + 12]};
    storeInteger(block.get(), 4, 12);
    std::memcpy(block.get() + 4, "abcdefghijkl", 12);
    const Trailing<char>* const value = reinterpret_cast<Trailing<char>*>(block.get());
    World world(types);
    // Behind a pointer the block may be larger than the type suggests, so its length is believed
    // and not cut to 5.
    for (const Piece piece : Pieces{read(world, held("", types.ia5String().size(1, 5), value))}) EXPECT_EQ(piece.units, 12U);
}

TEST_F(Strings, NullPointersAreReported)
{
    // Five octets are announced but there is no data. The piece says so through missing and keeps
    // the 5 in length, while units is 0 so that nothing is read.
    const Counted<std::uint8_t> missing{5, nullptr};
    const Counted<std::uint8_t> empty{0, nullptr};
    const char* const absent = nullptr;
    Node<Counted<std::uint8_t>>* const noSegments = nullptr;
    World world(types);
    for (const Piece piece : Pieces{read(world, held("", types.octetString(), missing))}) {
        EXPECT_TRUE(piece.missing());
        EXPECT_EQ(piece.units, 0U);
        EXPECT_EQ(piece.length, 5U);
    }
    // Counted because the checks inside the loop would say nothing if no piece came.
    int pieces = 0;
    for (const Piece piece : Pieces{read(world, held("", types.octetString(), empty))}) {
        EXPECT_FALSE(piece.missing());
        ++pieces;
    }
    EXPECT_EQ(pieces, 1) << "an empty string is a piece";
    const Value nothing = read(world, held("", types.ia5String(), absent));
    // A null pointer to the text means there is no value at all, which differs from an empty
    // string.
    EXPECT_FALSE(nothing);
    EXPECT_EQ(totalUnits(nothing), 0U);
    EXPECT_EQ(totalUnits(read(world, held("", types.octetString(), noSegments))), 0U);
}

TEST_F(Strings, MarkedObjectsAreNotReadLikeMemory)
{
    World world(types);
    std::uint8_t octets[] = {1, 2, 3};
    char name[] = "some file";
    const Type type = types.octetString().with(VYR_TYPE_OBJECT_HANDLE);
    // The member that normally holds the data address holds the result of vyrMarkObj instead. For
    // an object in memory the piece must still lead to the octets.
    const Counted<std::uint8_t> inMemory{3, static_cast<std::uint8_t*>(vyrMarkObj(&world, VYR_MEMORY, octets))};
    const Counted<std::uint8_t> inFile{1000, static_cast<std::uint8_t*>(vyrMarkObj(&world, VYR_FILE, name))};
    // An ordinary pointer in a type that permits handles; it must be recognized as not marked.
    const Counted<std::uint8_t> plain{3, octets};
    // Kept for comparison at the end: finding out what a pointer stands for must leave the flags
    // of the world as they were.
    const std::uint32_t flags = world.decFlags;

    const Piece memory = onlyPiece(read(world, held("", type, inMemory)), vyr::Form::pointer);
    EXPECT_EQ(memory.object, VYR_MEMORY);
    EXPECT_EQ(Octets(memory.data, memory.units), hex("01 02 03"));

    const Piece file = onlyPiece(read(world, held("", type, inFile)), vyr::Form::pointer);
    EXPECT_EQ(file.object, VYR_FILE);
    // The content is not in memory, so there is no data pointer. The piece does not count as
    // missing, because held still carries the handle and length the 1000 octets.
    EXPECT_EQ(file.data, nullptr);
    EXPECT_EQ(file.length, 1000U);
    EXPECT_EQ(file.held, inFile.elements);
    EXPECT_FALSE(file.missing());

    EXPECT_EQ(onlyPiece(read(world, held("", type, plain)), vyr::Form::pointer).object, VYR_OBJECT_NONE);
    EXPECT_EQ(world.decFlags, flags);
    // Done after the last read, since the marked values above are of no use once the objects are
    // gone.
    vyrFreeObjectStack(&world);
}

} // namespace
} // namespace vyr::test

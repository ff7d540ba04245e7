// Values put together by an application, part by part.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <functional>
#include <optional>

#include "core/base/access.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

// Serves as the element of a list, as the decoded value of an open type and as a contained value.
struct Point
{
    std::int16_t x;
    std::int16_t y;
};

// Everything in it lies behind a pointer.
struct Person
{
    // Each member is a block of its own, so each can be filled by one builder call and be compared
    // and freed on its own.
    std::uint8_t* married;
    std::int16_t* house;
    std::int32_t* age;
    std::int64_t* number;
    float* size;
    double* weight;
    // Ends with a NUL and has no count; name holds the same ASN.1 type with a count.
    char* nick;
    Counted<char>* name;
    Counted<std::uint16_t>* bmp;
    Counted<std::uint32_t>* universal;
    Counted<std::uint8_t>* bits;
    Counted<Point>* path;
    VyrTimeStruct* born;
    VyrTimeStruct* seen;
    // open carries a decoded value and encodedOpen only octets. contained and encodedBits are
    // paired in the same way.
    VyrOpenTypeValue* open;
    VyrOpenTypeValue* encodedOpen;
    Contained<Point>* contained;
    Contained<Point>* encodedBits;
};

// Holds the same Person twice: expected() from static memory and build() from the library's
// builders. A change to one needs the same change in the other, or the comparison fails.
class Build : public testing::Test
{
protected:
    Build()
    {
        // The order matters: Point becomes PDU 1 and Person PDU 2, and the tests pass these
        // numbers as literals.
        types_.pdu(point_);
        types_.pdu(person_);
    }

    // Held by static memory, to compare with.
    static Person expected()
    {
        // All of this is static because the Person returned holds nothing but pointers to it. Such
        // a value must not be given to vyrFreePDU.
        static std::uint8_t married = 1, bits[] = {0xAB, 0xC0}, encoding[] = {5, 0};
        static std::int16_t house = -7;
        static std::int32_t age = 41;
        static std::int64_t number = 1LL << 40;
        static float size = 1.5;
        static double weight = 71.25;
        static char nick[] = "Annie";
        static std::uint16_t bmpText[] = {'A', 0x20AC};
        static std::uint32_t universalText[] = {'A', 0x1F600};
        static Point points[] = {{1, 2}, {3, 4}};
        static Counted<char> name = pointingTo("Ann");
        static Counted<std::uint16_t> bmp{2, bmpText};
        static Counted<std::uint32_t> universal{2, universalText};
        // The count is in bits: 12 bits are AB and the upper half of C0.
        static Counted<std::uint8_t> bitString{12, bits};
        static Counted<Point> path{2, points};
        // These are the texts in build() taken apart. "19840229103015.25+0100" has .25 seconds, so
        // 250 milliseconds, and an offset of 60 minutes. "241231235958Z" keeps its two-digit year
        // as 24, and its Z sets the flag that is 1 here.
        static VyrTimeStruct born{1984, 2, 29, 10, 30, 15, 250, 60, 0, 0}, seen{24, 12, 31, 23, 59, 58, 0, 0, 1, 0};
        // The first has PDU number 1 and the decoded Point {1, 2}, with no encoding. The second
        // has two octets of encoding, and neither number nor decoded value.
        static VyrOpenTypeValue open{1, 0, nullptr, points}, encodedOpen{0, 2, encoding, nullptr};
        // A part is given either decoded or encoded, and the other side stays empty. The decoded
        // one is the second point, {3, 4}.
        static Contained<Point> contained{{0, nullptr}, &points[1]}, encodedBits{{12, bits}, nullptr};
        return {&married,   &house,     &age,  &number, &size, &weight, nick,         &name,      &bmp,
                &universal, &bitString, &path, &born,   &seen, &open,   &encodedOpen, &contained, &encodedBits};
    }

    // The Person and its parts come from the world's memory, and one vyrFreePDU is to release them
    // together. That takes a world that is still running.
    static Person* build(VyrGlobal& world)
    {
        // Lends its static arrays as sources. They must not end up in the result itself, since
        // that is freed.
        const Person from = expected();
        const auto to = static_cast<Person*>(vyrGetInitializedMemory(&world, sizeof(Person)));
        // The builders return void*, so this casts to the type of the member. A builder that fails
        // leaves its member null, which the comparison with expected() then shows.
        const auto set = [](auto*& part, void* made) { part = static_cast<std::remove_reference_t<decltype(part)>>(made); };
        set(to->married, vyr__Bool_copy(&world, 1));
        set(to->house, vyr__Short_copy(&world, -7));
        set(to->age, vyr__Int_copy(&world, 41));
        set(to->number, vyr__LongLong_copy(&world, 1LL << 40));
        set(to->size, vyr__Float_copy(&world, 1.5));
        set(to->weight, vyr__Double_copy(&world, 71.25));
        set(to->nick, vyr__CharStr_copy(&world, "Annie"));
        set(to->name, vyr__UnbCharString_copy_nullterm(&world, "Ann"));
        set(to->bmp, vyr__BmpString_copy(&world, from.bmp->elements, 2));
        set(to->universal, vyr__UnivString_copy(&world, from.universal->elements, 2));
        set(to->bits, vyr__UnbBitStr_copy(&world, from.bits->elements, 12));
        set(to->path, vyr__UnbSeqOf_copy(&world, from.path->elements, 2, sizeof(Point)));
        set(to->born, vyr__GeneralizedTime_copy_nullterm(&world, "19840229103015.25+0100"));
        set(to->seen, vyr__UTCTime_copy_nullterm(&world, "241231235958Z"));
        set(to->open, vyr__OpenType_copy_decoded(&world, from.path->elements, 1, sizeof(VyrOpenTypeValue)));
        set(to->encodedOpen, vyr__OpenType_copy_encoded(&world, "\5\0", 2, sizeof(VyrOpenTypeValue)));
        set(to->contained, vyr__CC_copy_decoded(&world, &from.path->elements[1], 1));
        set(to->encodedBits, vyr__BitStrCC_copy_encoded(&world, "\xAB\xC0", 12));
        return to;
    }

    // Members are initialized in the order of declaration: both types are made by types_, and
    // person_ also uses point_, so the three must stay in this order.
    TableBuilder types_;
    Type point_ = types_.sequence<Point>(
        "Point", {types_.field("x", types_.integer(), &Point::x), types_.field("y", types_.integer(), &Point::y)});
    // The C++ member decides how a type is held: house, age and number are all integer(), in 2, 4
    // and 8 octets, and size and weight are both real(), as float and double.
    Type person_ = types_.sequence<Person>("Person").fields({
        types_.field("married", types_.boolean(), &Person::married),
        types_.field("house", types_.integer(), &Person::house),
        types_.field("age", types_.integer(), &Person::age),
        types_.field("number", types_.integer(), &Person::number),
        types_.field("size", types_.real(), &Person::size),
        types_.field("weight", types_.real(), &Person::weight),
        types_.field("nick", types_.utf8String(), &Person::nick),
        types_.field("name", types_.utf8String(), &Person::name),
        types_.field("bmp", types_.bmpString(), &Person::bmp),
        types_.field("universal", types_.universalString(), &Person::universal),
        types_.field("bits", types_.bitString(), &Person::bits),
        types_.field("path", types_.sequenceOf(point_), &Person::path),
        types_.field("born", types_.generalizedTime(), &Person::born),
        types_.field("seen", types_.utcTime(), &Person::seen),
        types_.field("open", types_.openType(), &Person::open),
        types_.field("encodedOpen", types_.openType(), &Person::encodedOpen),
        types_.field("contained", types_.containing(types_.octetString(), point_), &Person::contained),
        types_.field("encodedBits", types_.containing(types_.bitString(), point_), &Person::encodedBits),
    });
};

TEST_F(Build, AValueThatIsLikeADecodedOne)
{
    inAnyMemory([&] {
        // Made inside the function, so that each round's world starts and ends with that round's
        // memory manager.
        World world(types_);
        const Person like = expected();
        Person* const person = build(world);
        EXPECT_EQ(vyrCmpValue(&world, 2, &like, person), 0);
        // The count is 3 and leaves the NUL out, so the comparison above would not notice if it
        // were missing.
        EXPECT_STREQ(person->name->elements, "Ann") << "a NUL follows";
        EXPECT_EQ(vyrFreePDU(&world, 2, person), 0); // with BlockManager, a block left over fails the test
    });
}

TEST_F(Build, NumbersOfEveryWidth)
{
    World world(types_);
    // The upper and lower halves, FEFDFCFB and FAF9F8F8, differ, so a number cut to 32 bits or
    // with its halves swapped would show.
    const std::int64_t number = -0x0102030405060708;
    // The type of expected decides how many octets are read back, so the literals below name their
    // types. The cell is freed whether or not it matches.
    const auto is = [&](void* cell, auto expected) {
        const bool same = cell && load<decltype(expected)>(cell) == expected;
        vyrFreeMemory(&world, cell);
        return same;
    };
    EXPECT_TRUE(is(vyr__Char_copy(&world, -1), std::int8_t{-1}));
    EXPECT_TRUE(is(vyr__UChar_copy(&world, 255), std::uint8_t{255}));
    EXPECT_TRUE(is(vyr__UShort_copy(&world, 65535), std::uint16_t{65535}));
    EXPECT_TRUE(is(vyr__UInt_copy(&world, 4000000000), std::uint32_t{4000000000}));
    // Long means 32 bits here, even where the platform's long has 64.
    EXPECT_TRUE(is(vyr__Long_copy(&world, -5), std::int32_t{-5}));
    EXPECT_TRUE(is(vyr__ULong_copy(&world, 4000000000), std::uint32_t{4000000000}));
    EXPECT_TRUE(is(vyr__LongLong_copy(&world, number), number));
    EXPECT_TRUE(is(vyr__ULongLong_copy(&world, UINT64_MAX), UINT64_MAX));
    EXPECT_TRUE(is(vyr__Ptr_copy(&world, &world), static_cast<void*>(&world)));
}

TEST_F(Build, Times)
{
    World world(types_);
    // Digits of the fraction beyond the third are cut off, not rounded: .12345 gives 123, .0009
    // gives 0 and .999999999 gives 999. mindiff is in minutes with the sign of the offset, so
    // -0130 is -(60 + 30) = -90. The last three cases are refused: a year alone, month 13 and no
    // text.
    const struct
    {
        const char* text;
        int code, millisec, mindiff, utc;
    } cases[] = {
        {"20240102030405.5Z", 0, 500, 0, 1},
        {"20240102030405.12345", 0, 123, 0, 0},
        {"20240102030405.0009-0130", 0, 0, -90, 0},
        {"20240102030405.999999999+0001", 0, 999, 0, 1}, // +0001: as "Z"
        {"20240102030405", 0, 0, 0, 0},
        {"2024", VYR_RC_TIME_RANGE, 0, 0, 0},
        {"20241302030405Z", VYR_RC_TIME_RANGE, 0, 0, 0},
        {nullptr, VYR_RC_TIME_RANGE, 0, 0, 0},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.text ? one.text : "NULL");
        // Zeroed, because the memcmp below compares the whole struct, with any octets that no
        // field covers.
        VyrTimeStruct time{};
        ASSERT_EQ(vyr__GeneralizedTime_setv_nullterm(&world, &time, one.text), one.code);
        // The same text goes through both ways in: setv fills the caller's struct and answers with
        // a code, while copy allocates one and answers null on failure. They must agree on what is
        // valid and on the result.
        const auto made = static_cast<VyrTimeStruct*>(vyr__GeneralizedTime_copy_nullterm(&world, one.text));
        EXPECT_EQ(made != nullptr, one.code == 0);
        // A refused text has made nothing to look at or free.
        if (!made) continue;
        EXPECT_EQ(std::memcmp(made, &time, sizeof time), 0);
        EXPECT_TRUE(time.year == 2024 && time.month == 1 && time.day == 2);
        EXPECT_TRUE(time.hour == 3 && time.minute == 4 && time.second == 5);
        EXPECT_TRUE(time.millisec == one.millisec && time.mindiff == one.mindiff && time.utc == one.utc)
            << time.millisec << ' ' << time.mindiff << ' ' << int{time.utc};
        vyrFreeMemory(&world, made);
    }
    // A missing target gives the same code as a bad text.
    EXPECT_EQ(vyr__GeneralizedTime_setv_nullterm(&world, nullptr, cases[0].text), VYR_RC_TIME_RANGE);
    EXPECT_EQ(vyr__UTCTime_setv_nullterm(&world, nullptr, "240102030405Z"), VYR_RC_TIME_RANGE);
    // UTCTime has a year of two digits, so a text with four is refused.
    EXPECT_EQ(vyr__UTCTime_copy_nullterm(&world, "20240102030405Z"), nullptr);
}

TEST_F(Build, OpenTypesOfEveryLayout)
{
    // A layout of the application's own: a number, a field the library knows nothing of, then the
    // encoding and the decoded value. The builders learn the places from the size and offsets they
    // are given.
    struct Open
    {
        std::uint32_t pdu;
        std::uint32_t own;
        VyrLengthValue encoding;
        void* decoded;
    };
    World world(types_);
    const Point point{5, 6};
    // The width of the PDU number in octets, with odd values among them. Each must still give a
    // record that reads back as PDU 1.
    for (const std::uint32_t width : {0, 1, 2, 3, 4, 8}) {
        const auto made =
            static_cast<Open*>(vyr__NewOpenType_copy_decoded(&world, &point, 1, sizeof(Open), width, offsetof(Open, decoded)));
        ASSERT_TRUE(made);
        // At most four octets are read, since own begins right behind them.
        EXPECT_EQ(loadUnsigned(made, static_cast<int>(width < 4 ? width : 4)), 1u) << width;
        // Nobody gave these a value, so they have to be zero and not what the memory held before.
        EXPECT_TRUE(!made->own && !made->encoding.value);
        EXPECT_EQ(vyrCmpValue(&world, 1, &point, made->decoded), 0);
        // The value goes before the record, because the pointer to it lies in the record.
        vyrFreePDU(&world, 1, made->decoded);
        vyrFreeMemory(&world, made);
    }
    const auto encoded =
        static_cast<Open*>(vyr__NewOpenType_copy_encoded(&world, "\5", 2, sizeof(Open), offsetof(Open, encoding)));
    ASSERT_TRUE(encoded);
    // The literal "\5" has a NUL behind it, so a length of 2 takes the octets 05 00.
    EXPECT_EQ(encoded->encoding.length, 2u);
    EXPECT_EQ(std::memcmp(encoded->encoding.value, "\5", 2), 0);
    vyrFreeMemory(&world, encoded->encoding.value);
    vyrFreeMemory(&world, encoded);

    // A struct of the application begins with the record.
    const auto longer = static_cast<unsigned char*>(vyr__OpenType_copy_encoded(&world, nullptr, 0, 100));
    ASSERT_TRUE(longer);
    // No encoding was given, so all 100 octets must be zero, those past the library's own record
    // included.
    EXPECT_TRUE(std::all_of(longer, longer + 100, [](unsigned char octet) { return octet == 0; }));
    vyrFreeMemory(&world, longer);

    // Nothing is written beyond the size.
    EXPECT_EQ(vyr__NewOpenType_copy_encoded(&world, "\5", 2, 8, 8), nullptr);
    // In the call above, the encoding would begin at 8, just where the 8 octets end. Here the
    // offset is so large that adding to it in 32 bits wraps: UINT32_MAX + 8 is 7, which would seem
    // to fit into 8.
    EXPECT_EQ(vyr__NewOpenType_copy_decoded(&world, &point, 1, 8, 4, UINT32_MAX), nullptr);
}

TEST_F(Build, NothingFromNothing)
{
    World world(types_);
    VyrGlobal* const w = &world;
    // Only four octets long. The huge counts below must be refused before anything is read from
    // it.
    const Point point{};
    // A count of zero is a valid, empty value: the builder still allocates the record, with length
    // 0 and no elements, even when the source is null.
    for (void* const part : {
             vyr__UnbCharString_copy(w, nullptr, 0),
             vyr__UnbCharString_copy_nullterm(w, ""),
             vyr__UnbBitStr_copy(w, "\xFF", 0),
             vyr__UnbSeqOf_new(w, 0, 4, 1),
             vyr__OctStrCC_copy_encoded(w, nullptr, 0),
         }) {
        ASSERT_TRUE(part);
        const auto string = load<VyrLengthValue>(part);
        EXPECT_TRUE(string.length == 0 && !string.value);
        vyrFreeMemory(w, part);
    }
    // A null source with a count, or with no count to go by, gives null instead of an empty value.
    // The sizes in the second half come to 2^32, which is 0 in 32 bits: UINT32_MAX + 1 for the
    // NUL, 0x80000000 * 2, 0x40000000 * 4 and 0x10000 * 0x10000. Unchecked, they would lead to a
    // tiny block and a long copy.
    for (void* const part : {
             vyr__CharStr_copy(w, nullptr),
             vyr__UnbCharString_copy(w, nullptr, 3),
             vyr__UnbCharString_copy_nullterm(w, nullptr),
             vyr__UnbSeqOf_copy(w, nullptr, 2, 4),
             vyr__OpenType_copy_encoded(w, nullptr, 2, 0),
             vyr__OpenType_copy_decoded(w, &point, 77, 0), // no such PDU
             vyr__CC_copy_decoded(w, nullptr, 1),
             // Sizes that come to nothing in 32 bits.
             vyr__CharStr_new(w, UINT32_MAX),
             vyr__UnbCharString_copy(w, "x", UINT32_MAX),
             vyr__BmpString_copy(w, reinterpret_cast<const std::uint16_t*>(&point), 0x80000000),
             vyr__UnivString_copy(w, reinterpret_cast<const std::uint32_t*>(&point), 0x40000000),
             vyr__UnbSeqOf_copy(w, &point, 0x10000, 0x10000),
             vyr__UnbSeqOf_new(w, 0x10000, 0x10000, 1),
         }) {
        EXPECT_EQ(part, nullptr);
    }
}

TEST_F(Build, NothingIsLeftWhenAnAllocationFails)
{
    const BlockManager::InUse manager;
    // Optional, so that the world can be ended by hand at the bottom, while the manager is still
    // in use.
    std::optional<World> world{std::in_place, types_};
    VyrGlobal* const w = &*world;
    const Point points[] = {{1, 2}, {3, 4}};
    const std::function<void*()> builders[] = {
        [&] { return vyr__Int_copy(w, 1); },
        [&] { return vyr__CharStr_copy(w, "text"); },
        [&] { return vyr__UnbCharString_copy(w, "text", 4); },
        [&] { return vyr__UnbSeqOf_new(w, 2, 4, 0); },
        [&] { return vyr__GeneralizedTime_copy_nullterm(w, "20240102030405Z"); },
        [&] { return vyr__OpenType_copy_encoded(w, "x", 1, 0); },
        [&] { return vyr__OpenType_copy_decoded(w, points, 1, 0); },
        [&] { return vyr__NewOpenType_copy_encoded(w, "x", 1, 40, 8); },
        [&] { return vyr__NewOpenType_copy_decoded(w, points, 1, 40, 4, 8); },
        [&] { return vyr__OctStrCC_copy_encoded(w, "x", 1); },
        [&] { return vyr__CC_copy_decoded(w, points, 1); },
    };
    for (const auto& build : builders) {
        SCOPED_TRACE(&build - builders);
        // Taken anew for each builder, because the parts built earlier stay alive until the end.
        const std::size_t before = BlockManager::liveBlocks();
        void* part = nullptr;
        // Lets the first allocation fail, then the second, and so on until the builder gets
        // through. One that allocates twice fails at n = 1 and n = 2 and succeeds at n = 3.
        for (int n = 1; !part; ++n) {
            BlockManager::failAt = n;
            part = build();
            // failAt is back at 0 once the failure has struck. So a builder must return null
            // exactly when an allocation failed, and may not hide it.
            ASSERT_EQ(part == nullptr, BlockManager::failAt == 0) << n;
            // After a failure the count is back where it was, so blocks made before the failing
            // one have been freed. After a success it must differ.
            ASSERT_EQ(BlockManager::liveBlocks() == before, part == nullptr) << n;
        }
    }
    // The last builder succeeded with a failure still pending, which would otherwise hit some
    // later allocation.
    BlockManager::failAt = 0;
    // The world must end before the manager's blocks are cleared, as its own are among them.
    world.reset();
    BlockManager::reset(); // the parts that were built
}

} // namespace
} // namespace vyr::test

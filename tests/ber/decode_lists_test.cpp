// SET OF and SEQUENCE OF as the BER decoder reads them (X.690 8.10 and 8.12).
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/ber/decoding_cases.hpp"

namespace vyr::test {
namespace {

using testing::ElementsAre;
using Number = std::int16_t;

// Decodes SET OF and SEQUENCE OF into the C forms that a list can have, from counted arrays to
// linked nodes, and checks count, order, links and limits. Plain cases go into DecodingCases with
// the encoding expected back and are checked together by run(). Tests that look at the decoded
// value, or alter the World or its table, decode by themselves, many of them inside inAnyMemory().
// Definite and indefinite lengths are both covered, since only the former tells beforehand where a
// list ends.
TEST(BerDecoderLists, readsListsOfEveryForm)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    // The last parameter is there only to deduce List; callers pass a null pointer of the right
    // type. Trailing<Number>** makes List a Trailing<Number>*.
    const auto add = [&]<class List>(const char* what, const Type& type, const List*) {
        SCOPED_TRACE(what);
        const std::string name = what;
        cases.add<List>(name + ", empty", type, "30 00");
        cases.add<List>(name + ", empty of indefinite length", type, "30 80 00 00", "30 00");
        // The elements 3, 1, 2 are in no sorted order, so a list built back to front or sorted
        // would show.
        cases.add<List>(name, type, "30 09 02 01 03 02 01 01 02 01 02");
        cases.add<List>(name + ", of indefinite length", type, "30 80 02 01 03 02 01 01 02 01 02 00 00",
                        "30 09 02 01 03 02 01 01 02 01 02");
        // The first element is good, so the fault is met with a list already begun. The message is
        // cut before the PDU number, which differs from type to type.
        cases.refuse<List>(name + ", another element", type, "30 06 02 01 01 04 01 02",
                           "D0033E: Tag mismatch or tag not expected: [UNIVERSAL 4] (expected tag [UNIVERSAL 2]); check PDU #");
        // The list's five octets end right behind the second element's header, 02 02. The two
        // octets it asks for lie outside the list.
        cases.refuse<List>(name + ", an element too long", type, "30 05 02 01 01 02 02 02 01", "D0031S: Inconsistent lengths");
    };
    const Type numbers = t.sequenceOf(t.integer());
    add("count and pointer", numbers, static_cast<Counted<Number>*>(nullptr));
    // Has room for just the three elements of the longest good case.
    add("in place", numbers.size(0, 3), static_cast<Varying<Number, 3>*>(nullptr));
    add("behind a pointer", numbers, static_cast<Trailing<Number>**>(nullptr));
    add("linked", numbers, static_cast<Node<Number>**>(nullptr));
    add("linked both ways", numbers, static_cast<DoubleNode<Number>**>(nullptr));
    add("with a header", numbers, static_cast<ListHeader<Number>*>(nullptr));
    cases.run();
}

TEST(BerDecoderLists, linksNodesBothWays)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.sequenceOf(t.integer()).as<ListHeader<Number>>()), vyrLinkBer);
        const auto list = world.decode<ListHeader<Number>>(VYR_BER, hex("30 09 02 01 03 02 01 01 02 01 02"));
        ASSERT_TRUE(list) << world.message();
        EXPECT_EQ(list->count, 3u);
        EXPECT_EQ(list->first->previous, nullptr);
        EXPECT_EQ(list->first->next->previous, list->first);
        // Reached by way of the next pointers, so last must be the third node itself, not merely
        // one with an equal element.
        EXPECT_EQ(list->last, list->first->next->next);
        EXPECT_EQ(list->last->previous, list->first->next);
        EXPECT_EQ(list->last->element, 2);
    });
}

// What a type has no room for is an error, unless the type is extensible.
TEST(BerDecoderLists, keepsNoMoreElementsThanFit)
{
    using Array = Varying<Number, 3>;
    // behind follows the array directly, so an element written past the end would be likely to
    // show in it.
    struct Around
    {
        Array numbers;
        Number behind;
    };
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type numbers = t.sequenceOf(t.integer()).size(1, 3);
    const auto around = [&](const char* name, const Type& type) {
        return t.sequence<Around>(
            name, {t.field("numbers", type, &Around::numbers), t.field("behind", t.integer(), &Around::behind)});
    };
    // The inner length 0C covers four INTEGERs of three octets, one more than the array holds. The
    // 5 at the end belongs to behind.
    const char* const four = "30 11 30 0C 02 01 01 02 01 02 02 01 03 02 01 04 02 01 05";
    cases.refuse<Around>(
        "four", around("Fixed", numbers), four, VYR_RC_CONSTRAINT_VIOLATED,
        "D0063S: Size constraint violated, length of value = 4; check field 'numbers' (type: SEQUENCE OF) of PDU #1 "
        "'Fixed'.");
    // The fourth element is dropped but still has to be read past, or behind would not get its 5.
    // The lengths shrink by three, from 11 to 0E and from 0C to 09.
    cases.add<Around>("four, extensible",
                      around("Extensible", t.sequenceOf(t.integer()).constrained(sizeIs(range(1, 3).extensible()))), four,
                      "30 0E 30 09 02 01 01 02 01 02 02 01 03 02 01 05");
    // An array behind a pointer could hold four, so here the constraint alone forbids it. With the
    // indefinite length, the excess shows only as the elements come in.
    cases.refuse<Counted<Number>>("four behind a pointer", numbers, "30 80 02 01 01 02 01 02 02 01 03 02 01 04 00 00",
                                  VYR_RC_CONSTRAINT_VIOLATED, "D0063S: Size constraint violated, length of value = 4");
    cases.run();
}

// The application may name a number of elements to keep, but it can't make an array longer.
TEST(BerDecoderLists, keepsAsManyElementsAsTheApplicationWants)
{
    struct Around
    {
        Number first;
        Varying<Number, 3> numbers;
    };
    TableBuilder t;
    const Type numbers = t.sequenceOf(t.integer())
                             .size(0, 3)
                             .named(
                                 "\x01\x01"
                                 "Numbers");
    t.pdu(t.sequence<Around>("Around",
                             {t.field("first", t.integer(), &Around::first), t.field("numbers", numbers, &Around::numbers)}));
    inAnyMemory([&] {
        World world(t, vyrLinkBer);
        VyrRoutine functions[2]{};
        world.block->userFunctions = functions;
        for (const std::uintptr_t wanted : {2, 100}) {
            // The slot carries a plain number in place of a routine's address. 100 is more than
            // the array has room for.
            functions[1] = reinterpret_cast<VyrRoutine>(wanted);
            const auto value =
                world.decode<Around>(VYR_BER, hex("30 14 02 01 00 30 0F 02 01 01 02 01 02 02 01 03 02 01 04 02 01 05"));
            ASSERT_TRUE(value) << world.message();
            // The input has five elements. Wanting 2 keeps 2, and wanting 100 keeps the 3 that
            // fit. Neither is an error, unlike four elements in the fixed array of the test above.
            EXPECT_EQ(value->numbers.count, std::min<std::uintptr_t>(wanted, 3));
        }
    });
}

// Elements that hold others, in several blocks of memory, of definite and indefinite lengths.
TEST(BerDecoderLists, readsListsInLists)
{
    struct Row
    {
        std::uint8_t present;
        Counted<Counted<Number>> rows;
        Number* number;
    };
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type row = t.sequence<Row>("Row", {t.field("rows", t.setOf(t.sequenceOf(t.integer())), &Row::rows),
                                             t.field("number", t.integer(), &Row::number).optional()});
    const Type table = t.sequenceOf(row);
    using Table = Counted<Row>;
    // Three rows: one with an empty set; one whose set holds an empty list and the list 1, 2; one
    // with an empty set and the number 7. Empty lists thus stand both before and after filled
    // ones.
    const char* const definite = "30 19 30 02 31 00 30 0C 31 0A 30 00 30 06 02 01 01 02 01 02 30 05 31 00 02 01 07";
    cases.add<Table>("definite lengths", table, definite);
    // Ends of contents follow each other closely here, and each must close only the innermost open
    // level. The second row has a definite length around an indefinite one.
    cases.add<Table>(
        "indefinite lengths", table,
        "30 80 30 80 31 80 00 00 00 00 30 0E 31 80 30 00 30 06 02 01 01 02 01 02 00 00 30 80 31 00 02 01 07 00 00 00 00",
        definite);
    cases.run();
}

// What follows a list of indefinite length in the encoding around it costs the list nothing.
TEST(BerDecoderLists, takesNoMoreThanItsElements)
{
    TableBuilder t;
    World world(t.pdu(t.sequenceOf(t.sequenceOf(t.integer())).as<Counted<Counted<std::int64_t>>>()), vyrLinkBer);
    Octets lists;
    // Each inner list takes 7 octets, so 1000 of them make the 7000, or 0x1B58, of the header
    // below.
    for (int i = 0; i < 1000; ++i) lists = lists + hex("30 80 02 01 05 00 00");
    const auto value = world.decode<Counted<Counted<std::int64_t>>>(VYR_BER, hex("30 82 1B 58") + lists);
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ(value->count, 1000u);
    // Room for every octet still to come, at one octet each, would add up to 7 * (0 + ... + 999),
    // about 3.5 million. The bound leaves plenty for the 1000 numbers of eight octets.
    EXPECT_LT(world.decLength, 100000u);
}

// The C type of a NULL may be an octet or nothing at all.
TEST(BerDecoderLists, countsNullsThatTakeNoRoom)
{
    inAnyMemory([] {
        TableBuilder t;
        const Type nulls = t.sequenceOf(t.null()).as<Counted<std::uint8_t>>();
        World world(t.pdu(nulls), vyrLinkBer);
        VyrTypeEntry& list = t.records().types[t.index(nulls)];
        list.count = 0;
        // list.index leads to the element type. With size 0 the elements fill no memory, so their
        // number can't be derived from the room they take.
        t.records().types[list.index].size = 0;
        for (const char* const input : {"30 06 05 00 05 00 05 00", "30 80 05 00 05 00 05 00 00 00"}) {
            const auto value = world.decode<Counted<std::uint8_t>>(VYR_BER, hex(input));
            ASSERT_TRUE(value) << world.message();
            EXPECT_EQ(value->count, 3u);
            // The result is of indefinite length whichever form was read.
            EXPECT_EQ(world.encode(VYR_BER, *value), hex("30 80 05 00 05 00 05 00 00 00")) << world.message();
        }
    });
}

TEST(BerDecoderLists, readsThousandsOfElements)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.sequenceOf(t.integer()).as<Counted<Number>>()), vyrLinkBer);
        Octets elements;
        // Gives 256 + i in two octets: 01 00 for 0, and 0C B7, or 3255, for 2999. Starting at 256
        // keeps the first octet from being zero, which would be padding that an INTEGER may not
        // have.
        for (int i = 0; i < 3000; ++i)
            elements.insert(elements.end(), {2, 2, static_cast<std::uint8_t>(1 + i / 256), static_cast<std::uint8_t>(i)});
        // 3000 elements of four octets are 12,000, or 0x2EE0. The second form announces no length,
        // so the array has to grow without losing what it holds.
        for (const Octets& input : {hex("30 82 2E E0") + elements, hex("30 80") + elements + hex("00 00")}) {
            const auto list = world.decode<Counted<Number>>(VYR_BER, input);
            ASSERT_TRUE(list) << world.message();
            // Stops here on a wrong count, so the loop below reads no element that isn't there.
            ASSERT_EQ(list->count, 3000u);
            for (int i = 0; i < 3000; ++i) ASSERT_EQ(list->elements[i], 256 + i);
        }
    });
}

} // namespace
} // namespace vyr::test

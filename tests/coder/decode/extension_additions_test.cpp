/*
 * Checks that additions kept in encoded form are fetched by an index from 0, and that a bad
 * argument and a world without extension parameters give different codes.
 */
#include <gtest/gtest.h>

#include "tests/support/world.hpp"
#include "vyr/link.h"
#include "vyr/open_types.h"

namespace vyr::test {
namespace {

struct Grown
{
    std::uint8_t present;
    UnknownAdditions* unknown;
};

TEST(ExtensionAdditions, AreGivenByTheirNumber)
{
    TableBuilder types;
    types.pdu(types.sequence<Grown>("Grown").fields({types.more(), types.unknown(&Grown::unknown)}));
    World world(types);
    Octets first = hex("80 01 05"), second = hex("81 00");
    Counted<std::uint8_t> encodings[] = {{3, first.data()}, {2, second.data()}};
    // The list has two entries, so index 1 is the last and index 2 lies just past the end.
    const UnknownAdditions unknown{{}, {2, encodings}};

    VyrBuf addition{};
    EXPECT_EQ(vyrGetExtensionAddition(&world, nullptr, 0, &addition), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrGetExtensionAddition(&world, &unknown, 0, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrGetExtensionAddition(&world, &unknown, 1, &addition), 0);
    EXPECT_EQ(Octets(addition.value, addition.length), second);
    EXPECT_EQ(vyrGetExtensionAddition(&world, &unknown, 2, &addition), VYR_RC_BAD_ARGUMENT);
    // The addition still held the second encoding, so the failed call must have cleared it.
    EXPECT_EQ(addition.value, nullptr);

    vyrSetExtParms(&world, nullptr);
    EXPECT_EQ(vyrGetExtensionAddition(&world, &unknown, 1, &addition), VYR_RC_BAD_REPRESENTATION);
}

} // namespace
} // namespace vyr::test

/*
 * Runs handlerr inside an encode call and compares the return code and the start of the message
 * for several kinds of failure. The error ends the call, so the code comes back through runCall,
 * while outside a call handlerr simply returns.
 */
#include <gmock/gmock.h>

#include "core/call/call.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

TEST(Handlerr, EndsTheCallWithTheMessageOfItsKind)
{
    TableBuilder t;
    World world(t.pdu(t.integer().as<int>()), vyrLinkBer);
    // Joins code and message into one string, so a single prefix comparison checks both, as in "4
    // E0081S".
    const auto failure = [&world](int kind, const void* detail) {
        const int code = runCall(
            world, {Registry::berEncoder, Direction::encode}, 0, [&](Call&) { handlerr(&world, kind, detail); }, [](Call&) {});
        return std::to_string(code) + " " + world.message();
    };
    // For kind 12 the number picks the message: 1 gives E0131S, while 19 falls back to the
    // undefined error.
    const struct
    {
        int kind;
        std::int32_t number;
        const char* expected;
    } cases[] = {{0, 0, "4 E0081S"},
                 {4, 77, "8 E0008S: Out of memory; bytes requested: 77"},
                 {10, -3, "115 E0255S: Encoding compression/decompression error, code -3"},
                 {11, 0, "5 E0037E"},
                 {13, 9, "18 E0087S: Undefined memory-management error 9"},
                 {-1, 9, "18 E0087S"},
                 {12, 1, "86 E0131S"},
                 {12, 5, "136 E0342S"},
                 {12, 13, "85 E0125I"},
                 {12, 18, "146 E0351S"},
                 {12, 19, "18 E0087S: Undefined memory-management error 19"},
                 {12, 22, "130 E0353S"},
                 {12, 23, "18 E0087S"}};
    for (const auto& [kind, number, expected] : cases) EXPECT_THAT(failure(kind, &number), testing::StartsWith(expected));
    EXPECT_THAT(failure(8, "in.ber"), testing::StartsWith("86 E0131S: Can not open input file: 'in.ber'"));
    // A missing detail counts as number 0.
    EXPECT_THAT(failure(12, nullptr), testing::StartsWith("18 E0087S: Undefined memory-management error 0"));

    // With this bit set the number is changed before it is reported: 21 comes out as 14.
    world.compatFlags = 0x400000;
    const std::int32_t timeout = 21;
    EXPECT_THAT(failure(12, &timeout), testing::StartsWith("18 E0087S: Undefined memory-management error 14"));
    EXPECT_NO_THROW(handlerr(&world, 0, nullptr)) << "outside a call";
}

} // namespace
} // namespace vyr::test

/*
 * Checks that a value inside a CONTAINING string is encoded by a call in a world of its own, and
 * that a failure there reaches the call around it. The fixture encodes a plain INTEGER, and the
 * small coder's hook hands the test a CONTAINING value that belongs to the world then encoding.
 * The code and message of the outer call are copied into the fixture, because the world is gone
 * when the test looks at them. The last test uses the BER and PER coders instead and bounds the
 * memory that sixty nested levels take.
 */
#include <gmock/gmock.h>

#include "coder/encode/contained.hpp"
#include "core/call/call.hpp"
#include "tests/support/heap_use.hpp"
#include "tests/support/small_coder.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using testing::EndsWith;
using testing::StartsWith;

// A world that encodes an INTEGER. While it does, use gets a CONTAINING value, as the encoder of one would.
class ContainedEncodings : public testing::Test
{
protected:
    void whileEncoding(Type (TableBuilder::*string)() const, const std::function<void(const Value& letter)>& use)
    {
        TableBuilder types;
        const Type integer = types.integer().as<std::int32_t>();
        const Type letter = types.containing((types.*string)(), integer).as<Contained<std::int32_t>>();
        types.pdu(integer);
        const VyrTypeEntry& type = types.entry(letter);

        const SmallCoder::Hooks hooks;
        inAnyMemory([&] {
            World world(types, SmallCoder::link);
            std::int32_t number = 7;
            const Contained<std::int32_t> value{{}, &number};
            SmallCoder::atValue = [&](VyrGlobal& encoding) {
                // The world that encodes the contents reaches this hook too. Without the
                // comparison, use would run again for it and start yet another encoding.
                if (&encoding == &world) use(valueAt(world, type, &value));
            };
            world.encode(VYR_BER, number);
            code_ = world.code();
            message_ = world.message();
            EXPECT_EQ(value.encoded.elements, nullptr) << "the application's value has changed";
        });
    }

    int code_ = 0;
    std::string message_;
};

const Octets seven = hex("00 00 00 00 00 00 00 07"); // what the small coder makes of it

TEST_F(ContainedEncodings, CountInTheUnitOfTheirString)
{
    whileEncoding(&TableBuilder::octetString, [](const Value& letter) {
        const ContainedEncoding contents{letter};
        EXPECT_EQ(Octets(contents.data(), contents.length()), seven);
    });
    EXPECT_EQ(code_, 0) << message_;
    whileEncoding(&TableBuilder::bitString, [](const Value& letter) {
        const ContainedEncoding contents{letter};
        EXPECT_EQ(Octets(contents.data(), 8), seven);
        // A BIT STRING counts bits: the same 8 octets are 64 of them, hence the 8 written out
        // above.
        EXPECT_EQ(contents.length(), 64u);
    });
    EXPECT_EQ(code_, 0) << message_;
}

TEST_F(ContainedEncodings, FailTheCallAroundThemWithTheirMessage)
{
    whileEncoding(&TableBuilder::octetString, [](const Value& letter) {
        const VyrGlobal& outer = letter.world;
        const auto hook = std::exchange(SmallCoder::atValue, [&](VyrGlobal& world) {
            EXPECT_NE(&world, &outer);
            raise(world, Row::badCharacter, 'x');
        });
        // The error is held as a code so that the outer hook can be put back before unwind passes
        // it on to the outer call.
        const int code = attempt([&] { ContainedEncoding{letter}; });
        SmallCoder::atValue = hook;
        unwind(code);
    });
    EXPECT_EQ(code_, VYR_RC_CONSTRAINT_VIOLATED);
    EXPECT_THAT(message_, StartsWith("E0064S: Permitted alphabet constraint violated, bad character: 'x'; check"));
    EXPECT_THAT(message_, EndsWith("PDU #1 'INTEGER'.\n"));
}

struct Box
{
    std::uint8_t present;
    Contained<Box> inner;
};

// Each level is encoded by a world of its own.
TEST(DeepContainedEncodings, TakeLittleMemory)
{
    TableBuilder types;
    const Type box = types.sequence<Box>("Box");
    types.pdu(box.fields({types.field("inner", types.containing(types.octetString(), box), &Box::inner).optional(0x80)}));
    World world(types, vyrLinkBer, vyrLinkPer);
    std::vector<Box> boxes(60);
    // Each box points to the next. The last one stays zeroed, so its present bit is clear and the
    // chain ends there.
    for (std::size_t i = 1; i < boxes.size(); ++i) boxes[i - 1] = {0x80, {{}, &boxes[i]}};
    for (const std::uint32_t rules : {VYR_BER, VYR_PER_ALIGNED}) {
        const HeapUse heap{world};
        // More than one octet for each of the 60 levels shows that the chain was followed down to
        // its end.
        EXPECT_GT(world.encode(rules, boxes.front()).size(), 60u) << world.message();
        EXPECT_LT(heap.most(), 1'000'000u);
    }
}

} // namespace
} // namespace vyr::test

// With a negative PDU number a type routine prints or copies a value as a part of the call that runs.
#include <gmock/gmock.h>

#include "core/call/call.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

struct Choice
{
    std::uint16_t choice;
    Counted<char> text;
};

class InsideACall : public testing::Test
{
protected:
    InsideACall() { vyrSetInternalFlags(&world, VYR_API_NEGATIVE_PDUS); }

    // The work runs inside the first routine given to runCall, so a call is under way while it
    // prints or copies; the result is the code of runCall, which the tests compare with 0.
    int inCall(const std::function<void()>& work)
    {
        return runCall(
            world, {Registry::berEncoder, Direction::encode}, 0, [&](Call&) { work(); }, [](Call&) {});
    }

    TableBuilder t;
    World world{t.pdu(t.choice<Choice>("Choice", {t.field("text", t.ia5String(), &Choice::text)})), vyrLinkBer};
    const Choice good{1, pointingTo("hi")};
};

TEST_F(InsideACall, AValueIsPrintedAsInAnOpenType)
{
    const auto print = [&] { EXPECT_EQ(inCall([&] { vyrPrintPDU(&world, -1, &good); }), 0); };
    EXPECT_EQ(printedBy(world, print), "Choice : text : \"hi\"");
}

TEST_F(InsideACall, ACopyHasItsOwnBlocks)
{
    void* copy = nullptr;
    ASSERT_EQ(inCall([&] { vyrCpyValue(&world, -1, &good, &copy); }), 0);
    // The call has ended here, so the PDU goes by its plain number 1, where -1 named it inside.
    const Decoded<Choice> owned{world, 1, copy};
    EXPECT_EQ(textOf(owned->text), "hi");
    // Equal text would also come from a copy that shares the original's block; only different
    // addresses rule that out.
    EXPECT_NE(owned->text.elements, good.text.elements);
}

} // namespace
} // namespace vyr::test

// CONTAINING values, coded along with what holds them.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include <future>

#include "coder/nested/error_hook.hpp"
#include "core/base/errors.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/world.hpp"
#include "vyr/link.h"

namespace vyr::test {
namespace {

using testing::EndsWith;
using testing::StartsWith;

using Octet = std::uint8_t;

// Letter ::= SEQUENCE { before INTEGER, text OCTET STRING (CONTAINING Inner), behind INTEGER }
// Inner ::= SEQUENCE { number INTEGER, more OCTET STRING (CONTAINING OCTET STRING) OPTIONAL }
struct Inner
{
    std::int32_t number;
    // Null when the OPTIONAL component is absent. When present, it has both sides of Contained:
    // the encoded octets and a pointer to the decoded value.
    Contained<Counted<Octet>>* more;
};
struct Letter
{
    std::int32_t before;
    Contained<Inner> text;
    std::int32_t behind;
};

// The fixture defines Letter with contents nested two deep, and letter() writes its BER octets by
// hand around a given text. Only Letter is made a PDU explicitly; in messages Inner appears as PDU
// #2 and the innermost OCTET STRING as PDU #3.
class ContainedValues : public testing::Test
{
protected:
    ContainedValues()
    {
        const Type integer = types_.integer();
        const Type more = types_.containing(types_.octetString(), types_.octetString().as<Counted<Octet>>());
        const Type inner = types_.sequence<Inner>("Inner", {
                                                               types_.field("number", integer, &Inner::number),
                                                               types_.field("more", more, &Inner::more).optional(),
                                                           });
        types_.pdu(types_.sequence<Letter>(
            "Letter", {
                          types_.field("before", integer, &Letter::before),
                          types_.field("text", types_.containing(types_.octetString(), inner), &Letter::text),
                          types_.field("behind", integer, &Letter::behind),
                      }));
    }

    // A letter that holds this.
    static Octets letter(const Octets& text)
    {
        // The lengths take one octet each, so the text must be short enough to keep them below
        // 128. Ten octets of text give contents of 4 + 1 + 10 + 3 = 18, written 30 12, and 20
        // octets in all.
        const Octets contents = hex("02 01 01 04") + Octets{static_cast<Octet>(text.size())} + text + hex("02 01 09");
        return Octets{0x30, static_cast<Octet>(contents.size())} + contents;
    }

    TableBuilder types_;
};

TEST_F(ContainedValues, AreEncodedWithWhatHoldsThem)
{
    Octet seven = 7;
    Counted<Octet> innermost{1, &seven};
    Contained<Counted<Octet>> more{{}, &innermost};
    Inner inner{5, &more};
    const Letter value{1, {{}, &inner}, 9};
    inAnyMemory([&] {
        World world(types_, vyrLinkBer, vyrLinkDer);
        // The end of this lambda leaves the pointer null, so a further run has to set it again.
        innermost.elements = &seven;
        // From the outside in: 30 08 is Inner, 02 01 05 its number, 04 03 the string for more, and
        // 04 01 07 the contents of that.
        EXPECT_EQ(world.encode(VYR_DER, value), letter(hex("30 08 02 01 05 04 03 04 01 07")));
        // The nested encoding goes into the output and is not stored in the caller's value.
        EXPECT_EQ(more.encoded.elements, nullptr);

        // A count of 1 without elements is an error two levels down; its message must name the
        // fields all the way out to Letter.
        innermost.elements = nullptr;
        world.encode(VYR_DER, value);
        EXPECT_EQ(world.code(), VYR_RC_NULL_IN_INPUT);
        EXPECT_THAT(world.message(), StartsWith("E0011S: Unexpected NULL pointer in input; check field 'more'"));
        EXPECT_THAT(world.message(), EndsWith("of field 'text' (type: Contents Constraint) of PDU #1 'Letter'.\n"));
    });
}

// The nested call allocates from the handle too, so nothing is left when that is deleted.
TEST_F(ContainedValues, AreEncodedInTheActiveMemoryHandle)
{
    Inner inner{5, nullptr};
    const Letter value{1, {{}, &inner}, 9};
    inAnyMemory([&] {
        World world(types_, vyrLinkBer, vyrLinkDer);
        VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world, 4096);
        EXPECT_EQ(world.encode(VYR_DER, value), letter(hex("30 03 02 01 05")));
        vyrDeleteMemoryHandle(&world, handle);
    });
}

TEST_F(ContainedValues, AreNotEncodedWithoutAWorldOfTheirOwn)
{
    Inner inner{5, nullptr};
    World world(types_, vyrLinkBer, vyrLinkDer);
    // The allocator is replaced only after the world has been built, and put back before the
    // message is read and the world destroyed, so the failure falls into the encode call.
    const auto allocate = std::exchange(world.libAlloc, [](std::size_t) -> void* { return nullptr; });
    world.encode(VYR_DER, Letter{1, {{}, &inner}, 9});
    world.libAlloc = allocate;
    EXPECT_EQ(world.code(), VYR_RC_OUT_OF_MEMORY);
    EXPECT_THAT(world.message(), StartsWith("E0008S: Out of memory"));
}

TEST_F(ContainedValues, LeaveTheTraceFileOpen)
{
    Inner inner{5, nullptr};
    World world(types_, vyrLinkBer, vyrLinkDer);
    world.tempTraceFile = std::tmpfile();
    // fcntl gives -1 for a closed descriptor, so this shows whether the nested call closed the
    // stream of the outer world.
    const int descriptor = fileno(world.tempTraceFile);
    EXPECT_EQ(world.encode(VYR_DER, Letter{1, {{}, &inner}, 9}), letter(hex("30 03 02 01 05")));
    EXPECT_NE(fcntl(descriptor, F_GETFD), -1);
}

TEST_F(ContainedValues, AreDecodedInPlaceOfTheirEncoding)
{
    inAnyMemory([&] {
        World world(types_, vyrLinkBer, vyrLinkDer);
        const auto value = world.decode<Letter>(VYR_BER, letter(hex("30 08 02 01 05 04 03 04 01 07")));
        ASSERT_TRUE(value) << world.message();
        EXPECT_EQ(value->before, 1);
        EXPECT_EQ(value->behind, 9) << "the decoder goes on behind it";
        // Only one side of Contained stays filled: once decoded is set, the encoding is emptied.
        EXPECT_EQ(value->text.encoded.count, 0u);
        EXPECT_EQ(value->text.encoded.elements, nullptr);
        ASSERT_TRUE(value->text.decoded);
        EXPECT_EQ(value->text.decoded->number, 5);
        ASSERT_TRUE(value->text.decoded->more && value->text.decoded->more->decoded);
        EXPECT_EQ(*value->text.decoded->more->decoded->elements, 7);
        // 2 octets of header and 18 of contents: nested octets are counted once, not again for
        // each level.
        EXPECT_EQ(vyrGetBytesReadByDecoder(&world), 20u);
    });
}

TEST_F(ContainedValues, FailWithTheWholeWayInTheirMessage)
{
    inAnyMemory([&] {
        World world(types_, vyrLinkBer, vyrLinkDer);
        // The innermost contents are 02 01 07, an INTEGER where an OCTET STRING is due, so the
        // message starts at PDU #3 and works outwards.
        EXPECT_FALSE(world.decode<Letter>(VYR_BER, letter(hex("30 08 02 01 05 04 03 02 01 07"))));
        EXPECT_EQ(world.code(), VYR_RC_BAD_CHOICE_OR_TAG);
        EXPECT_THAT(world.message(),
                    EndsWith("PDU #3 (type: OCTET STRING) of field 'more' (type: Contents Constraint) of PDU #2 (type: "
                             "Inner) of field 'text' (type: Contents Constraint) of PDU #1 'Letter'.\n"));
    });
}

TEST_F(ContainedValues, FillTheirStringOnlyUnderStrictRules)
{
    // Inner ends after five octets, 30 03 02 01 05, and the string holds a sixth, 00.
    const Octets tooLong = letter(hex("30 03 02 01 05 00"));
    inAnyMemory([&] {
        World world(types_, vyrLinkBer, vyrLinkDer);
        EXPECT_TRUE(world.decode<Letter>(VYR_BER, tooLong)) << world.message();
        vyrSetDecodingFlags(&world, STRICT_ENCODING_DECODING_RULES);
        EXPECT_FALSE(world.decode<Letter>(VYR_BER, tooLong));
        EXPECT_EQ(world.code(), VYR_RC_INVALID_ENCODING);
        EXPECT_TRUE(world.decode<Letter>(VYR_BER, letter(hex("30 03 02 01 05")))) << world.message();
        EXPECT_FALSE(world.decode<Letter>(VYR_BER, letter({}))) << "nothing is no encoding";
        EXPECT_THAT(world.message(), testing::HasSubstr("0260E"));
    });
}

// A decoder that prints its messages shows as many as it can: those of the contents and those behind them.
TEST_F(ContainedValues, DoNotEndADecodeThatPrints)
{
    inAnyMemory([&] {
        World world(types_, vyrLinkBer, vyrLinkDer);
        // The hook is a lambda without captures, so the list it fills is static and has to be
        // cleared for each run.
        static std::vector<std::uint32_t> messages;
        messages.clear();
        world.block->errorHook = [](VyrGlobal* reporting) { messages.push_back(reporting->block->lastMessage); };
        world.printStream = nullptr;
        vyrSetDecodingFlags(&world, VYR_PRINT_MESSAGES);
        // 7 fits in one octet, so the leading 00 breaks the BER rule of shortest integers. One
        // such number lies in the contents and one behind them, which gives the two messages.
        const Octets needlesslyLong = hex("02 02 00 07");
        const Octets contents = hex("02 01 01 04 06 30 04") + needlesslyLong + needlesslyLong;
        EXPECT_FALSE(world.decode<Letter>(VYR_BER, Octets{0x30, static_cast<Octet>(contents.size())} + contents));
        EXPECT_EQ(world.code(), VYR_RC_INVALID_ENCODING);
        const auto row = static_cast<std::uint32_t>(Row::integerNeedlesslyLong);
        EXPECT_THAT(messages, testing::ElementsAre(row, row));

        EXPECT_FALSE(world.decode<Letter>(VYR_BER, hex("30 0E") + needlesslyLong + hex("04 05 30 03 02 01 05 02 01 09")));
        EXPECT_EQ(world.code(), VYR_RC_INVALID_ENCODING) << "good contents don't make up for what came before";
    });
}

// The decoder goes on in what the hook made of its input, not in the input.
TEST_F(ContainedValues, MayLieInCompressedInput)
{
    World world(types_, vyrLinkBer, vyrLinkDer);
    world.block->compressHooks.decompress = [](VyrGlobal*, unsigned char* output, std::uint32_t* length,
                                               const unsigned char* input, std::uint32_t inputLength, std::uintptr_t*) {
        // Flipping all bits undoes itself, so the loop below makes the compressed form with the
        // same operation.
        for (std::uint32_t i = 0; i < inputLength; ++i) output[i] = input[i] ^ 0xFF;
        *length = inputLength;
        return 0;
    };
    Octets compressed = letter(hex("30 08 02 01 05 04 03 04 01 07"));
    const auto size = static_cast<std::uint8_t>(compressed.size());
    for (std::uint8_t& octet : compressed) octet ^= 0xFF;
    vyrSetDecodingFlags(&world, COMPRESS);
    // The size stands twice in front, not flipped. A decoder that went on in the raw input behind
    // the contents would meet FD FE F6 in place of 02 01 09.
    const auto value = world.decode<Letter>(VYR_BER, Octets{size, size} + compressed);
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ(*value->text.decoded->more->decoded->elements, 7);
    EXPECT_EQ(value->behind, 9);
}

// An application may decode them itself, or follow how the library does it.
TEST_F(ContainedValues, AreShownToTheErrorHookObject)
{
    static Octets shown;
    static std::vector<int> told;
    ErrorHook hook{};
    hook.error = [](VyrGlobal*, int code, const void*) { return told.push_back(code), 0; };
    hook.notify = [](VyrGlobal*, int isOver) { told.push_back(isOver); };
    hook.decodeNested = [](VyrGlobal* world, int* pdu, VyrBuf* encoding, void** value) {
        // 2 is Inner. The hook supplies an empty Inner and does not decode the 5, so a number of 0
        // afterwards proves that its value was used.
        EXPECT_EQ(*pdu, 2);
        shown = Octets(encoding->value, encoding->length);
        *value = vyrGetInitializedMemory(world, sizeof(Inner));
        return 0;
    };
    World world(types_, vyrLinkBer);
    world.errorHookObject = &hook;
    const auto byHook = world.decode<Letter>(VYR_BER, letter(hex("30 03 02 01 05")));
    ASSERT_TRUE(byHook) << world.message();
    EXPECT_EQ(shown, hex("30 03 02 01 05"));
    EXPECT_EQ(byHook->text.decoded->number, 0);

    // With leavesNested set the library decodes the contents although decodeNested is still in
    // place, and with tracesNested set notify is called with 0 and then with 1.
    hook.leavesNested = hook.tracesNested = 1;
    world.printStream = nullptr;
    const auto byLibrary = world.decode<Letter>(VYR_BER, letter(hex("30 03 02 01 05")));
    ASSERT_TRUE(byLibrary) << world.message();
    EXPECT_EQ(byLibrary->text.decoded->number, 5);
    // The list was not emptied after the first decode, so this also shows that nothing was
    // reported then. The exchange empties it for the failing decode below.
    EXPECT_EQ(std::exchange(told, {}), (std::vector<int>{0, 1}));
    EXPECT_FALSE(world.decode<Letter>(VYR_BER, letter(hex("30 03 04 01 05"))));
    EXPECT_THAT(told, testing::Contains(VYR_RC_INVALID_ENCODING));
}

// The constraint checker still sees the encoding.
TEST_F(ContainedValues, KeepTheirEncodingUntilConstraintsAreChecked)
{
    static Octets seen;
    const VyrConstraintEntry check = [](VyrGlobal*, int, const void* value, const VyrControlTable*) {
        const auto& text = static_cast<const Letter*>(value)->text.encoded;
        // The octets are copied because the decoder drops the encoding once the check is over.
        seen = Octets(text.elements, text.count);
        return 0;
    };
    types_.flags(VYR_TABLE_CONSTRAINTS);
    const VyrConstraintEntry before = std::exchange(pointerTbl.constrain, check);
    World world(types_, vyrLinkBer, vyrLinkDer);
    const auto value = world.decode<Letter>(VYR_BER, letter(hex("30 03 02 01 05")));
    // The table outlives this test, so its entry is put back before an assertion can leave early.
    pointerTbl.constrain = before;
    ASSERT_TRUE(value) << world.message();
    EXPECT_EQ(seen, hex("30 03 02 01 05"));
    EXPECT_EQ(value->text.encoded.elements, nullptr);
}

TEST_F(ContainedValues, LeaveNothingBehindWhenMemoryIsShort)
{
    // Declared first, so it is destroyed after the world and is still in use when that goes.
    const BlockManager::InUse manager;
    World world(types_, vyrLinkBer, vyrLinkDer);
    const Octets encoding = letter(hex("30 08 02 01 05 04 03 04 01 07"));
    Octet seven = 7;
    Counted<Octet> innermost{1, &seven};
    Contained<Counted<Octet>> more{{}, &innermost};
    Inner inner{5, &more};
    const Letter value{1, {{}, &inner}, 9};
    const auto untilItSucceeds = [&](auto attempt) {
        bool wasReached = true;
        // Allocation 1 fails, then allocation 2, and so on; failAt turns 0 when the chosen one is
        // reached. If an attempt makes three, runs 1 to 3 must report VYR_RC_OUT_OF_MEMORY, and
        // run 4 must succeed and ends the loop.
        for (long n = 1; wasReached; ++n) {
            BlockManager::failAt = n;
            attempt();
            wasReached = BlockManager::failAt == 0;
            BlockManager::failAt = 0;
            ASSERT_EQ(world.code(), wasReached ? VYR_RC_OUT_OF_MEMORY : 0) << n << ": " << world.message();
        }
    };
    untilItSucceeds([&] { world.encode(VYR_DER, value); });
    untilItSucceeds([&] { world.decode<Letter>(VYR_BER, encoding); });
}

// The sender waits for an answer before it sends more.
TEST_F(ContainedValues, MayEndAMessageInAPipe)
{
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    const Octets message = hex("04 03 04 01 07");
    // The write end stays open: a decoder that asks for a sixth octet blocks instead of seeing the
    // end of the input.
    ASSERT_EQ(write(ends[1], message.data(), message.size()), 5);
    using Value = Contained<Counted<Octet>>;
    TableBuilder types;
    types.withoutPduTags().pdu(types.containing(types.octetString(), types.octetString().as<Counted<Octet>>()).as<Value>());
    World world(types, vyrLinkBer);
    ASSERT_EQ(vyrOpenDecoderInputFile(&world, ("/dev/fd/" + std::to_string(ends[0])).c_str()), 0);

    auto decoded = std::async(std::launch::async, [&] { return world.decode<Value>(VYR_BER, hex("00")); });
    EXPECT_EQ(decoded.wait_for(std::chrono::seconds{20}), std::future_status::ready) << "the decoder waits for more";
    // Closing the write end gives a waiting decoder its end of input, so get() can return even
    // when the expectation above has failed.
    close(ends[1]);
    EXPECT_TRUE(decoded.get()) << world.message();
    close(ends[0]);
}

} // namespace
} // namespace vyr::test

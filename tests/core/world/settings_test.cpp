/*
 * Checks how the settings of a world are stored, corrected and read back, and how the nesting
 * limits act. Setters mostly answer 0 or an error number, such as 6 where there is no usable
 * world. The fixture wires a block to a world by hand, so a test can choose which rules are linked
 * and which coders exist. The nesting tests build counted levels, catch the failure with attempt,
 * and then look at the depths kept in the block.
 */
#include "core/world/settings.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <initializer_list>
#include <optional>

#include "coder/decode/nesting.hpp"
#include "core/call/call.hpp"
#include "core/table/kind.hpp"
#include "vyr/coding.h"
#include "vyr/settings.h"

namespace vyr {
namespace {

constexpr std::uint32_t allOnes = ~std::uint32_t{0};

// These only have to be something other than null: the tests ask whether a coder is there, not
// what it does.
int encodeNothing(VyrGlobal*, int, const void*, VyrBuf*, std::uint32_t) { return 0; }
int decodeNothing(VyrGlobal*, int*, VyrBuf*, void**, std::uint32_t) { return 0; }

// A world as vyrinit leaves it, as far as settings go.
class Settings : public testing::Test
{
protected:
    Settings()
    {
        world.block = &block;
        world.errorRoutine = failSilently;
        block.linkedRulesPtr = &block.linkedRules;
        block.linkedRulesCount = 31;
    }

    // Replaces the earlier selection. The enumerator is the bit's number, so an enumerator of
    // value 3 stores 8.
    void setBits(std::initializer_list<RulesBit> bits)
    {
        block.linkedRules = 0;
        for (const RulesBit bit : bits) block.linkedRules |= 1u << static_cast<int>(bit);
    }

    VyrWorldBlock block{};
    VyrGlobal world{};
};

TEST_F(Settings, FlagsThatContradictEachOtherAreSettled)
{
    // Some flags exclude others and some bring others along: strict wins over relaxed, COMPRESS
    // adds DEFER, and TRAPPING is added to plain 0 but gives way to VYR_TRAP_ACCESS_VIOLATIONS.
    struct
    {
        std::uint32_t given, stored;
    } const cases[] = {
        {0, TRAPPING},
        {TRAPPING, TRAPPING},
        {VYR_TRAP_ACCESS_VIOLATIONS, VYR_TRAP_ACCESS_VIOLATIONS},
        {VYR_TRAP_ACCESS_VIOLATIONS | TRAPPING, VYR_TRAP_ACCESS_VIOLATIONS},
        {VYR_RELAXED, TRAPPING | VYR_RELAXED},
        {STRICT_ENCODING_DECODING_RULES | VYR_RELAXED, TRAPPING | STRICT_ENCODING_DECODING_RULES},
        {0x20020400, 0x20020000},
        {COMPRESS, COMPRESS | DEFER | TRAPPING},
    };
    for (const auto& [given, stored] : cases) {
        SCOPED_TRACE(given);
        EXPECT_EQ(vyrSetEncodingFlags(&world, given), 0);
        EXPECT_EQ(vyrGetEncodingFlags(&world), stored);
        EXPECT_EQ(vyrSetDecodingFlags(&world, given), 0);
        EXPECT_EQ(vyrGetDecodingFlags(&world), stored);
    }
    vyrSetEncodingFlags(&world, DEFINITE);
    vyrSetDecodingFlags(&world, IGNORE_PDU_TAG);
    // With different flags on the two sides, the common getter answers with both sets joined.
    EXPECT_EQ(vyrGetFlags(&world), std::uint32_t{DEFINITE | IGNORE_PDU_TAG | TRAPPING});
    EXPECT_EQ(vyrSetFlags(&world, NOCONSTRAIN), 0);
    EXPECT_EQ(vyrGetEncodingFlags(&world), std::uint32_t{NOCONSTRAIN | TRAPPING});
    EXPECT_EQ(vyrGetDecodingFlags(&world), std::uint32_t{NOCONSTRAIN | TRAPPING});
}

TEST_F(Settings, RulesRunWhenTheirBitIsSetAndTheirCoderIsThere)
{
    using enum RulesBit;
    struct
    {
        std::uint32_t rules;
        std::initializer_list<RulesBit> enough; // each of them alone
        VyrEncodeEntry VyrWorldBlock::*encode;
        VyrDecodeEntry VyrWorldBlock::*decode;
    } const cases[] = {
        {VYR_BER, {ber, der, cer}, &VyrWorldBlock::berEncode, &VyrWorldBlock::berDecode},
        {VYR_DER, {der}, &VyrWorldBlock::berEncode, &VyrWorldBlock::berDecode},
        {VYR_CER, {cer}, &VyrWorldBlock::berEncode, &VyrWorldBlock::berDecode},
        {VYR_PER_ALIGNED, {perAligned, perUnaligned}, &VyrWorldBlock::perEncode, &VyrWorldBlock::perDecode},
        {VYR_PER_UNALIGNED, {perAligned, perUnaligned}, &VyrWorldBlock::perEncode, &VyrWorldBlock::perDecode},
        {VYR_XER, {xer, cxer}, &VyrWorldBlock::xerEncode, &VyrWorldBlock::xerDecode},
        {VYR_CXER, {cxer}, &VyrWorldBlock::xerEncode, &VyrWorldBlock::xerDecode},
        {VYR_EXER, {exer}, &VyrWorldBlock::exerEncode, &VyrWorldBlock::exerDecode},
        {VYR_OER, {oer}, &VyrWorldBlock::oerEncode, &VyrWorldBlock::oerDecode},
    };
    for (const auto& [rules, enough, encode, decode] : cases) {
        // Each bit is tried alone. VYR_DER with bit ber fails even with a coder, while VYR_BER
        // with bit der succeeds, as der is in its list.
        for (const RulesBit bit : {ber, perAligned, perUnaligned, der, xer, cxer, cer, exer, oer}) {
            SCOPED_TRACE(testing::Message() << "rules " << rules << ", bit " << static_cast<int>(bit));
            const bool linked = std::ranges::find(enough, bit) != enough.end();
            setBits({bit});
            EXPECT_EQ(vyrSetEncodingRules(&world, rules), 23);
            EXPECT_EQ(vyrGetEncodingRules(&world), rules) << "stored all the same";
            // One direction is enough: first only the encoder is there, then only the decoder.
            // Both are null again before the next bit.
            block.*encode = encodeNothing;
            EXPECT_EQ(vyrSetEncodingRules(&world, rules), linked ? 0 : 23);
            block.*encode = nullptr;
            block.*decode = decodeNothing;
            EXPECT_EQ(vyrSetEncodingRules(&world, rules), linked ? 0 : 23);
            block.*decode = nullptr;
        }
    }
}

TEST_F(Settings, PerOfAnotherMakeNeedsNoCoder)
{
    setBits({RulesBit::foreignPer});
    EXPECT_EQ(vyrSetEncodingRules(&world, VYR_PER_ALIGNED), 0);
    EXPECT_EQ(vyrSetEncodingRules(&world, VYR_OER), 23);
    // As soon as perUnaligned is set as well, the missing coder counts again.
    setBits({RulesBit::foreignPer, RulesBit::perUnaligned});
    EXPECT_EQ(vyrSetEncodingRules(&world, VYR_PER_ALIGNED), 23);
}

TEST_F(Settings, RulesBitsBeyondTheArrayAreNotSet)
{
    block.oerEncode = encodeNothing;
    setBits({RulesBit::oer});
    // The bit is still set in the word, but a count of 4 ends the array before it, so it must not
    // count.
    block.linkedRulesCount = 4;
    EXPECT_EQ(vyrSetEncodingRules(&world, VYR_OER), 23);
    block.linkedRulesPtr = nullptr;
    EXPECT_EQ(vyrSetEncodingRules(&world, VYR_OER), 0) << "no array: everything is allowed";
}

TEST_F(Settings, RulesThatDoNotExistAreNotStored)
{
    vyrSetEncodingRules(&world, VYR_XER);
    // A refusal with 22 leaves VYR_XER in place, unlike the 23 above, which is answered although
    // the rules are stored.
    for (const std::uint32_t rules : {std::uint32_t{VYR_ECN}, std::uint32_t{10}, allOnes}) {
        EXPECT_EQ(vyrSetEncodingRules(&world, rules), 22);
    }
    EXPECT_EQ(vyrGetEncodingRules(&world), std::uint32_t{VYR_XER});
}

TEST_F(Settings, RuntimeVersionsAreKeptAsCompatibilityFlags)
{
    // Indexed by version. The getter works back from the flags, so each pattern must belong to one
    // version only.
    const std::uint32_t flags[] = {0, 0x280FF, 0x280FE, 0x28080, 0x28000, 0x20000};
    for (int version = 0; version <= 5; ++version) {
        EXPECT_EQ(vyrSetRuntimeVersion(&world, version), 0);
        EXPECT_EQ(vyrGetCompatibilityFlags(&world), flags[version]);
        EXPECT_EQ(vyrGetRuntimeVersion(&world), version);
    }
    // Versions outside 0 to 5 are refused with 6, and the 5 from the loop stays.
    EXPECT_EQ(vyrSetRuntimeVersion(&world, 6), 6);
    EXPECT_EQ(vyrSetRuntimeVersion(&world, -1), 6);
    EXPECT_EQ(vyrGetRuntimeVersion(&world), 5);
    // Flags that match no version's pattern exactly give -2, even if only one bit is off, as in
    // 0x28081 against 0x28080.
    for (const std::uint32_t odd : {0x1u, 0x8080u, 0x20080u, 0x28081u, 0xA80FEu}) {
        vyrSetCompatibilityFlags(&world, odd);
        EXPECT_EQ(vyrGetRuntimeVersion(&world), -2) << odd;
    }
}

TEST_F(Settings, OneStoreEach)
{
    EXPECT_EQ(vyrSetDecodingLength(&world, 500), 0);
    EXPECT_EQ(vyrGetDecodingLength(&world), 500u);
    EXPECT_EQ(vyrSetInternalFlags(&world, 0x412), 0);
    EXPECT_EQ(vyrGetInternalFlags(&world), 0x412u);
    // The setter answers with the flags as given, yet only the low part is kept: 0x70003 comes
    // back as 3.
    EXPECT_EQ(vyrSetPresetDecFlags(&world, 0x70003), 0x70003u);
    EXPECT_EQ(vyrGetPresetDecFlags(&world), 3u);
    EXPECT_EQ(vyrSetPrintIndent(&world, 4), &block);
    EXPECT_EQ(vyrGetPrintIndent(&world), 4u);
    EXPECT_EQ(vyrSetFormatterBufferSize(&world, 4000), 0);
    EXPECT_EQ(vyrGetFormatterBufferSize(&world), 4000u);
    // 256 has a zero low byte, so it would be lost if the value were cut to a byte; the getter
    // answers 1 for it.
    EXPECT_EQ(vyrSetCheckForMaxNesting(&world, 256), 0);
    EXPECT_EQ(vyrGetCheckForMaxNesting(&world), 1);
    EXPECT_EQ(vyrSetUserStack(&world, 0), 25);

    const VyrRoutine copy = [] {};
    const VyrRoutine compare = [] {};
    VyrRoutine found = nullptr;
    EXPECT_EQ(vyrSetUserFieldCpyCmp(&world, copy, compare), &world);
    EXPECT_EQ(vyrGetUserFieldCpyCmp(&world, nullptr, &found), &world);
    EXPECT_EQ(found, compare);
    EXPECT_EQ(vyrGetUserFieldCpyCmp(&world, &found, nullptr), &world);
    EXPECT_EQ(found, copy);
}

// What a program gets that sets up no world, or too late: an answer, never a crash.
TEST(SettingsWithoutWorld, AnswerThatThereIsNone)
{
    VyrGlobal blank{};
    // A zeroed world has no block and must get the same answers as no world at all.
    for (VyrGlobal* const world : {static_cast<VyrGlobal*>(nullptr), &blank}) {
        EXPECT_EQ(vyrSetEncodingRules(world, VYR_BER), 6);
        EXPECT_EQ(vyrSetConstructedNestingLimit(world, 1), 6);
        EXPECT_EQ(vyrGetConstructedNestingLimit(world), allOnes);
        EXPECT_EQ(vyrSetSeqSetNestingLimit(world, 1), 6);
        EXPECT_EQ(vyrGetSeqSetNestingLimit(world), allOnes);
        EXPECT_EQ(vyrSetCheckForMaxNesting(world, 1), 6);
        EXPECT_EQ(vyrGetCheckForMaxNesting(world), -1);
        EXPECT_EQ(vyrGetMaxNesting(world), allOnes);
        EXPECT_EQ(vyrSetPrintIndent(world, 1), nullptr);
        EXPECT_EQ(vyrGetPrintIndent(world), 0u);
        EXPECT_EQ(vyrSetFormatterBufferSize(world, 1), 6);
        EXPECT_EQ(vyrGetFormatterBufferSize(world), 0u);
        EXPECT_EQ(vyrDetermineNumberOfPadBits(world), allOnes);
        vyrResetNesting(world);
    }
    EXPECT_EQ(vyrGetEncodingRules(nullptr), allOnes);
    EXPECT_EQ(vyrSetEncodingFlags(nullptr, 0), 6);
    EXPECT_EQ(vyrGetEncodingFlags(nullptr), allOnes);
    EXPECT_EQ(vyrSetDecodingFlags(nullptr, 0), 6);
    EXPECT_EQ(vyrGetDecodingFlags(nullptr), allOnes);
    EXPECT_EQ(vyrSetFlags(nullptr, 0), 6);
    EXPECT_EQ(vyrGetFlags(nullptr), allOnes);
    EXPECT_EQ(vyrSetDecodingLength(nullptr, 0), 6);
    EXPECT_EQ(vyrGetDecodingLength(nullptr), allOnes);
    EXPECT_EQ(vyrSetCompatibilityFlags(nullptr, 0), 6);
    EXPECT_EQ(vyrGetCompatibilityFlags(nullptr), allOnes);
    EXPECT_EQ(vyrSetRuntimeVersion(nullptr, 1), 6);
    EXPECT_EQ(vyrGetRuntimeVersion(nullptr), -1);
    // This setter has no error number for a missing world: it returns the flags it was given.
    EXPECT_EQ(vyrSetPresetDecFlags(nullptr, 3), 3u);
    EXPECT_EQ(vyrGetPresetDecFlags(nullptr), allOnes);
    EXPECT_EQ(vyrSetInternalFlags(nullptr, 0), 6);
    EXPECT_EQ(vyrGetInternalFlags(nullptr), allOnes);
    EXPECT_EQ(vyrSetUserFieldCpyCmp(nullptr, nullptr, nullptr), nullptr);
    EXPECT_EQ(vyrGetUserFieldCpyCmp(nullptr, nullptr, nullptr), nullptr);
    EXPECT_EQ(vyrSetUserStack(nullptr, 0), 6);
    EXPECT_EQ(vyrSetTemporaryBuffer(nullptr, 0), 25);
    EXPECT_EQ(vyrGetBytesReadByDecoder(nullptr), allOnes);
    EXPECT_EQ(vyrCallerIsDecoder(nullptr), allOnes);
}

// ---- Nesting ----

int nest(VyrGlobal& world, std::uint32_t kind, int levels)
{
    // The optional keeps this level counted until the deeper calls have returned, so the levels
    // pile up. Kinds without parts leave it empty and add no depth.
    std::optional<NestedStructure> value;
    if (kindInfo(kind).hasParts()) value.emplace(world);
    return levels > 1 ? nest(world, kind, levels - 1) : 0;
}

TEST_F(Settings, ValuesNestUpToTheLimit)
{
    vyrSetSeqSetNestingLimit(&world, 2);
    for (const std::uint32_t kind : {VYR_KIND_SET, VYR_KIND_SEQUENCE, VYR_KIND_CHOICE, VYR_KIND_SEQUENCE_OF_UNBND,
                                     VYR_KIND_SET_OF_DLINK, VYR_KIND_SEQUENCE_OF_DLINK_HDR}) {
        EXPECT_EQ(attempt([&] { nest(world, kind, 2); }), 0) << kind;
        // The third level goes past the limit of 2; the depth must be back at 0 afterwards
        // although an error ended the nesting.
        EXPECT_EQ(attempt([&] { nest(world, kind, 3); }), 109) << kind;
        EXPECT_EQ(block.seqSetDepth, 0u);
    }
    for (const std::uint32_t kind : {VYR_KIND_ANY_UNBND, VYR_KIND_OCTET_STRING_UNBND, VYR_KIND_CONTAINING}) {
        EXPECT_EQ(attempt([&] { nest(world, kind, 3); }), 0) << kind;
    }
    // A limit of 0 means no limit.
    vyrSetSeqSetNestingLimit(&world, 0);
    EXPECT_EQ(attempt([&] { nest(world, VYR_KIND_SET, 1000); }), 0);
}

TEST_F(Settings, TheDeepestNestingIsRecordedOnRequest)
{
    // Nothing has asked for the record yet, so these nine levels do not show.
    nest(world, VYR_KIND_SET, 9);
    EXPECT_EQ(vyrGetMaxNesting(&world), 0u);
    vyrSetCheckForMaxNesting(&world, 1);
    nest(world, VYR_KIND_SET, 7);
    nest(world, VYR_KIND_SET, 3);
    EXPECT_EQ(vyrGetMaxNesting(&world), 7u);
}

TEST_F(Settings, AContainedValueGoesOnAtTheDepthAroundIt)
{
    vyrSetSeqSetNestingLimit(&world, 5);
    // The depth saved around the contained value is taken over by the reset: 3 plus 2 levels just
    // fits 5, 3 plus 3 does not.
    block.seqSetSavedDepth = 3;
    block.constructedDepth = 2;
    vyrResetNesting(&world);
    EXPECT_EQ(block.constructedDepth, 0u);
    EXPECT_EQ(attempt([&] { nest(world, VYR_KIND_SET, 2); }), 0);
    EXPECT_EQ(attempt([&] { nest(world, VYR_KIND_SET, 3); }), 109);
    // The saved depth was used up by the first reset, so this one starts from 0 and 5 levels fit.
    vyrResetNesting(&world);
    EXPECT_EQ(attempt([&] { nest(world, VYR_KIND_SET, 5); }), 0);
}

TEST_F(Settings, ConstructedStringsNestUpToTheirOwnLimit)
{
    vyrSetConstructedNestingLimit(&world, 2);
    // Both levels stay alive while inside runs, so a string made there is the third.
    const auto twoLevels = [&](auto&& inside) {
        const NestedString outer{world};
        const NestedString inner{world};
        inside();
    };
    EXPECT_EQ(attempt([&] { twoLevels([] {}); }), 0);
    // Constructed strings have an error number of their own, 108 instead of 109, and a separate
    // depth.
    EXPECT_EQ(attempt([&] { twoLevels([&] { const NestedString third{world}; }); }), 108);
    EXPECT_EQ(block.constructedDepth, 0u);
}

} // namespace
} // namespace vyr

/*
 * Drives vyrTest and the functions beside it with keyword texts, then compares what they print,
 * return and leave behind in the world. HarnessRuns uses one world with a small constrained
 * integer, HarnessMemory makes allocations fail one after another, and HarnessSteps goes through
 * the rule sets and works out the expected code without the harness first. Faulty or pretending
 * coders are swapped into function pointers of the world's block, so the harness runs unchanged
 * above them. The settings are global, and a text that names no step keeps the steps of an earlier
 * one.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <string>

#include "core/model/held_data.hpp"
#include "core/world/settings.hpp"
#include "tests/diag/fresh_settings.hpp"
#include "tests/support/all_kinds.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/support/rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

// The search resumes one character behind a match, so overlapping matches count: "aa" is found
// twice in "aaa".
int occurrences(std::string_view text, std::string_view word)
{
    int count = 0;
    for (auto at = text.find(word); at != text.npos; at = text.find(word, at + 1)) ++count;
    return count;
}

// The place where the world keeps the entry of a coder.
VyrEncodeEntry& encoderOf(VyrGlobal& world, std::uint32_t rules)
{
    VyrWorldBlock& block = *world.block;
    // The result refers to the slot itself, so a caller can exchange the encoder in place. The
    // slot is recognised by its content, the entry that coderEntries gives for these rules.
    for (VyrEncodeEntry* entry : {&block.berEncode, &block.perEncode, &block.xerEncode, &block.exerEncode, &block.oerEncode})
        if (*entry == coderEntries(block, rules).encode) return *entry;
    cannot("the rules are not linked");
}

// Puts a faulty encoder in front of the one of a world's rules. It flips the lowest bit of one octet.
class Spoiler
{
public:
    using Choice = std::function<unsigned char&(VyrBuf&)>;

    // Nothing puts the old encoder back, so the world stays spoiled for the rest of its life. A
    // second Spoiler on the same world and rules would take encode for the real encoder and
    // recurse without end.
    Spoiler(VyrGlobal& world, std::uint32_t rules, Choice choice)
    {
        real = std::exchange(encoderOf(world, rules), encode);
        choose = std::move(choice);
    }

private:
    static int encode(VyrGlobal* world, int pdu, const void* value, VyrBuf* output, std::uint32_t flags)
    {
        const int code = real(world, pdu, value, output, flags);
        // A failed encoding may have no octet to change, so its code is passed on untouched.
        if (code == 0) choose(*output) ^= 1;
        return code;
    }

    // Static, because the entry is a plain function pointer with no room for an object. A newer
    // Spoiler therefore takes over both members.
    static inline VyrEncodeEntry real;
    static inline Choice choose;
};

// The members depend on their order: types_ must exist before world_, whose initializer fills it
// through withAge.
class HarnessRuns : public FreshSettings
{
protected:
    // The upper bound of 120 is what tellOfAViolatedConstraint exceeds by one. The table carries
    // constraints and the world links vyrLinkConstraint, so the cc keyword has something to check.
    static TableBuilder& withAge(TableBuilder& t)
    {
        t.flags(VYR_TABLE_CONSTRAINTS);
        return t.pdu(t.integer().range(0, 120).as<std::int32_t>());
    }

    // Returns the printed text and leaves the result of vyrTest in code_. The default age 41 is
    // hexadecimal 29, hence the octets 020129 in the expected texts.
    std::string report(const char* settings, std::int32_t age = 41)
    {
        vyrSetTestFlags(settings);
        return printedBy(world_, [&] { code_ = vyrTest(&world_, 1, &age); });
    }

    TableBuilder types_;
    World world_{withAge(types_), linkOf(rulesNamed("BER"), types_), vyrLinkConstraint};
    // Run counter that the harness advances once a test has put its address into userVar. Without
    // that the reports say "Run 0".
    int runs_ = 0;
    // Starts at a value other than 0, so that a call that did not happen cannot pass for a
    // success.
    int code_ = -1;
};

TEST_F(HarnessRuns, reportEachPartOfAStep)
{
    // From here on runs are counted, so the first report says "Run 1" and the second "Run 2".
    world_.userVar = reinterpret_cast<std::uintptr_t>(&runs_);
    const std::int32_t age = 41;
    // The layout of the value is taken from vyrPrintPDU itself, so this test judges the frame
    // around it and not the printing of values.
    const std::string value = printedBy(world_, [&] { vyrPrintPDU(&world_, 1, &age); });
    // A decode made beforehand supplies the size that the report should name, which saves a fixed
    // number for the memory a decoded value takes.
    ASSERT_TRUE(world_.decode<std::int32_t>(VYR_BER, hex("02 01 29")));
    const std::string size = std::to_string(vyrGetDecodingLength(&world_));

    EXPECT_EQ(report("ber:nodebugpdu:ppdu:cc:copy"),
              "---------- Run 1 of the BER DEFINITE-Length Encoder ----------\n"
              "Flags passed: AUTOMATIC_ENCDEC+DEFINITE, NO BUFFER PROVIDED.\n"
              "\n\tUnencoded PDU...\n\n" +
                  value +
                  "\n\tChecking constraints...\n\n"
                  "Constraints checking succeeded\n"
                  "\nPDU successfully encoded, in 3 bytes:\n"
                  "020129\n"
                  "\n========== Run 1 of the BER Decoder for DEFINITE PDU ==========\n"
                  "Flags passed: AUTOMATIC_ENCDEC, NO BUFFER PROVIDED.\n"
                  "\nPDU successfully decoded, in " +
                  size +
                  " bytes\n"
                  "\n\tDecoded PDU...\n\n" +
                  value +
                  "\nCopying the Decoded PDU...\n"
                  "Comparing the Original and Copied PDUs...\n"
                  "Value comparison succeeded\n");
    EXPECT_EQ(code_, 0);

    // With buf a step makes two passes, one without and one with a buffer provided. That is why
    // the headings of iber and der are expected twice under the same run number.
    const std::string traced = report("iber:xer:der:trace:buf");
    for (const char* line :
         {"\n---------- Run 2 of the BER INDEFINITE-Length Encoder ----------\n",
          "\n\tTracing Information from the BER INDEFINITE-Length Encoder...\n\n",
          "\n========== Run 2 of the BER Decoder for INDEFINITE PDU ==========\n",
          "\n---------- Run 2 of the DER Encoder ----------\n", "\n\tTracing Information from the DER Encoder...\n\n",
          "\n========== Run 2 of the DER Decoder ==========\n"}) {
        EXPECT_EQ(occurrences(traced, line), 2) << line;
    }
    // Two steps with two passes each decode four times.
    EXPECT_EQ(occurrences(traced, "\n\tTracing Information from Decoder...\n\n"), 4);
    // The leading comma keeps "NO BUFFER PROVIDED" from matching. The encoder and the decoder of
    // two steps report a provided buffer once each, which makes four.
    EXPECT_EQ(occurrences(traced, ", BUFFER PROVIDED.\n"), 4);
    EXPECT_THAT(traced, Not(HasSubstr("XER"))) << "it is not linked";
    EXPECT_EQ(code_, 0);
}

TEST_F(HarnessRuns, canBeBriefOrQuiet)
{
    EXPECT_EQ(report("der:alt:nodebug"), "----- Run 0 encoder\n020129\n===== Run 0 decoder\n");
    // Quiet is set behind the parser's back and survives the next text, while alt does not: the
    // long heading returns, but flags, constraint checking and the decoder's part are left out.
    harness::settings.quiet = 1;
    EXPECT_EQ(report("der:cc"),
              "\n---------- Run 0 of the DER Encoder ----------\n"
              "\nPDU successfully encoded, in 3 bytes:\n020129\n");
}

TEST_F(HarnessRuns, leaveTheWorldAsItWas)
{
    // These three values differ from what the steps need, so a harness that forgot to restore one
    // of them would be noticed.
    vyrSetEncodingRules(&world_, VYR_CER);
    vyrSetFlags(&world_, RESTRAIN);
    world_.traceLimit = 9;
    report("ber:oer:alt");
    EXPECT_EQ(vyrGetEncodingRules(&world_), VYR_CER);
    EXPECT_EQ(vyrGetFlags(&world_), RESTRAIN | TRAPPING);
    EXPECT_EQ(world_.traceLimit, 9u);
    // No step is named here, so those of the previous text run again. The number after asn1chop
    // becomes the trace limit and stays in the world after the call.
    report("alt:asn1chop:50");
    EXPECT_EQ(world_.traceLimit, 50u) << "but for this";
}

TEST_F(HarnessRuns, skipCallsThatAreNotSelected)
{
    world_.userVar = reinterpret_cast<std::uintptr_t>(&runs_);
    // The variable has to be set before the first report, because its text is taken once. The 2 in
    // it selects the second run, so of the three calls below the middle one prints.
    setenv("VYR_TEST_RULES", "2:der:alt", 1);
    EXPECT_EQ(report(""), "");
    EXPECT_THAT(report(""), HasSubstr("----- Run 2 encoder\n"));
    EXPECT_EQ(report(""), "");
    // A null world is answered with 6 before anything is run.
    EXPECT_EQ(vyrTest(nullptr, 1, &runs_), 6);
}

TEST_F(HarnessRuns, compressWhenTheWorldCan)
{
    // Once compression is linked, a step repeats its passes with it. Two rule sets, with and
    // without a buffer, with and without compression, give 8 comparisons; the 4 compressed passes
    // name the flag for encoder and decoder, again 8.
    vyrLinkZlib(&world_);
    const std::string both = report("der:cer:copy:buf");
    EXPECT_EQ(code_, 0) << both;
    EXPECT_EQ(occurrences(both, "Value comparison succeeded"), 8);
    EXPECT_EQ(occurrences(both, "Flags passed: COMPRESS"), 8);

    // The compress keyword drops the uncompressed pass: one encoder line and one decoder line
    // remain, and both name the flag.
    const std::string compressed = report("der:compress");
    EXPECT_EQ(occurrences(compressed, "Flags passed: "), 2);
    EXPECT_EQ(occurrences(compressed, "Flags passed: COMPRESS"), 2);
}

TEST_F(HarnessRuns, tellOfAViolatedConstraint)
{
    // 121 lies just outside the range 0 to 120. The check reports it first, then the encoder
    // refuses the value as well.
    const std::string text = report("der:cc:buf:nodebug", 121);
    EXPECT_EQ(code_, VYR_RC_CONSTRAINT_VIOLATED);
    EXPECT_THAT(text,
                EndsWith(std::string{"VyrCheckConstraints failed with return code = 77\n1: "} +
                         vyrDescribeReturnCode(&world_, 77) + "\nEncoding failed with return code = 17\n" + world_.message()));
    // The failure ends the whole step, so the second pass that buf asks for does not begin.
    EXPECT_EQ(occurrences(text, "Encoder ---"), 1);
}

TEST_F(HarnessRuns, endAPassWhenThereIsNothingToLookAt)
{
    // With determine the length is reported but no octets follow, so there is nothing to decode,
    // compare or copy, and the result is still 0.
    EXPECT_THAT(report("der:determine:buf:copy:nodebug"), AllOf(EndsWith("encoded, in 3 bytes:\n"), Not(HasSubstr("Decoder"))));
    EXPECT_EQ(code_, 0);

    // Flipping the lowest bit turns the tag 02 of an INTEGER into 03, which the decoder must
    // refuse. The report has to end there, although ppdu and copy ask for more output.
    const Spoiler spoiler{world_, VYR_DER, [](VyrBuf& encoding) -> unsigned char& { return encoding.value[0]; }};
    const std::string text = report("der:nodetermine:ppdu:copy");
    EXPECT_NE(code_, 0);
    EXPECT_THAT(text, EndsWith("Decoding failed with return code = " + std::to_string(code_) + "\n" + world_.message()));
}

// The other entry points start from octets, decode them and hand the value to vyrTest. The world's
// own rules, here DER, govern that first decoding, whatever step the settings name.
TEST_F(HarnessRuns, beginWithAnEncoding)
{
    world_.userVar = reinterpret_cast<std::uintptr_t>(&runs_);
    vyrSetTestFlags("cer:alt:nodebug");
    vyrSetEncodingRules(&world_, VYR_DER);
    // This preset lets the decoder move the buffer past what it has read, which the checks of
    // length and pointer below rely on.
    vyrSetPresetDecFlags(&world_, VYR_PRESET_UPDATE_INPUT);
    // Two encodings in a row, of 41 and 7. The first takes the length from 6 to 3, the second to
    // 0.
    Octets octets = hex("02 01 29 02 01 07");
    VyrBuf buffer{6, octets.data()};
    const std::string text = printedBy(world_, [&] { vyrTestConcatenatedEncodings(&world_, 1, &buffer); });
    EXPECT_THAT(text, EndsWith("\n########## Run  2 of the DER Decoder ##########\n"
                               "Flags passed: NO FLAGS.\n\n"
                               "Encoding:\n020107\n"
                               "\n\tCall vyrTest() to check a decoded PDU... \n"
                               "----- Run 2 encoder\n020107\n===== Run 2 decoder\n"));
    EXPECT_EQ(buffer.length, 0u);
    EXPECT_EQ(buffer.value, octets.data() + 6);

    // The first buffer is cut off after two octets, the second is whole, and the third starts at
    // the length octet, so it opens with the wrong tag. Two of the three fail.
    VyrBuf several[] = {{2, octets.data()}, {3, octets.data()}, {3, octets.data() + 1}};
    int failures = 0;
    EXPECT_THAT(printedBy(world_, [&] { failures = vyrTestMultipleEncodings(&world_, 1, several, 3); }),
                HasSubstr("\nDecoder error code: 4\nD0"));
    EXPECT_EQ(failures, 2);
    // Two concatenated and three separate encodings count as runs, failed ones included. The
    // vyrTest call inside a run does not count again.
    EXPECT_EQ(runs_, 5);
}

TEST_F(HarnessRuns, sayWhyAnEncodingIsRefused)
{
    // 04 is the tag of an OCTET STRING where the type wants the 02 of an INTEGER.
    Octets octets = hex("04 01 29");
    VyrBuf buffer{3, octets.data()};
    int code = 0;
    const std::string text = printedBy(world_, [&] { code = vyrTestEncoding(&world_, 1, &buffer); });
    EXPECT_NE(code, 0);
    EXPECT_THAT(text, EndsWith("\nDecoder error code: " + std::to_string(code) + "\n" + world_.message()));
}

TEST_F(HarnessRuns, sayThatNothingWasTested)
{
    // The result is 0 as after a success, so this line is the sign that no step took place.
    EXPECT_EQ(report("xer"), "Nothing was tested: none of the chosen encoding rules is linked\n");
    EXPECT_EQ(code_, 0);
}

TEST_F(HarnessRuns, setNoLimitOfTheirOwn)
{
    // The restrain keyword must not make the extra work of copying and of a second pass with a
    // buffer fail.
    const std::string text = report("ber:restrain:copy:buf:nodebug");
    EXPECT_EQ(code_, 0) << text;
}

// No component tells the decoder what it holds, so it stays encoded. Under XER it then keeps the layout of the first encoding.
TEST_F(HarnessRuns, passAnOpenTypeThatComesBackEncoded)
{
    struct Number
    {
        std::int32_t value;
    };
    struct Box
    {
        VyrOpenTypeValue content;
    };
    TableBuilder t;
    // Number is added first and Box second, and vyrTest is asked for PDU 2, so the order of these
    // calls matters.
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES).pdu(t.sequence<Number>("Number", {t.field("value", t.integer(), &Number::value)}));
    t.pdu(t.sequence<Box>("Box", {t.field("content", t.openType(), &Box::content)}));
    Number five{5};
    // The content goes in as a pointer to a decoded Number but comes back encoded. The comparison
    // must still find the two forms equal.
    const Box value{{1, 0, nullptr, &five}};
    for (const char* const name : {"BER", "PER", "OER", "XER", "CXER"}) {
        World world{t, linkOf(rulesNamed(name), t)};
        // The name of the rules serves as the keyword too, since keywords are accepted in either
        // case.
        vyrSetTestFlags((std::string{rulesNamed(name).name} + ":copy:nodebug").c_str());
        int code = -1;
        const std::string text = printedBy(world, [&] { code = vyrTest(&world, 2, &value); });
        EXPECT_EQ(code, 0) << text;
        EXPECT_THAT(text, HasSubstr("Value comparison succeeded"));
    }
}

TEST_F(HarnessRuns, stopAtEncodingsThatAreNotConsumed)
{
    Octets octets = hex("02 01 29");
    VyrBuf buffer{3, octets.data()};
    // OER is not linked in this world, so not even a heading may appear.
    vyrSetEncodingRules(&world_, VYR_OER);
    EXPECT_EQ(printedBy(world_, [&] { vyrTestConcatenatedEncodings(&world_, 1, &buffer); }), "");

    // Static, because the replacement decoder must convert to a plain function pointer and so
    // cannot capture anything.
    static VyrDecodeEntry real;
    static std::uint32_t claimed;
    real =
        std::exchange(world_.block->berDecode, [](VyrGlobal* world, int* pdu, VyrBuf* in, void** value, std::uint32_t flags) {
            const int code = real(world, pdu, in, value, flags);
            world->bytesRead = claimed;
            return code;
        });
    vyrSetEncodingRules(&world_, VYR_BER);
    // A decoder that claims 0 octets would keep a loop in place for ever, and one that claims
    // 4294967295 of 3 would take the remaining length below zero. Either way the harness must stop
    // after one encoding.
    for (const std::uint32_t count : {0u, ~0u}) {
        claimed = count;
        EXPECT_EQ(occurrences(printedBy(world_, [&] { vyrTestConcatenatedEncodings(&world_, 1, &buffer); }), "Encoding:"), 1);
        EXPECT_EQ(buffer.length, 3u);
    }
}

// No memory manager of ours holds encodings as chains of blocks. Here manager and coder pretend to, with chains of one block.
TEST_F(HarnessRuns, provideAChainWhereEncodingsAreChains)
{
    // These are static because the lambdas below become plain function pointers. made is the chain
    // the encoder hands out, marked the one the harness announces through markObj.
    static const VyrMemMgrTable* plain;
    static CoderEntries real;
    static ObjectChain made;
    static ObjectChain* marked;
    plain = world_.memMgr;
    // Fetched before the entries are replaced below, otherwise the replacements would call
    // themselves.
    real = coderEntries(*world_.block, VYR_DER);

    VyrMemMgrTable chained = *plain;
    chained.chainKind = 4;
    // Two addresses count as chains: the coder's and the one marked at the moment. Other pointers,
    // null included, are no objects.
    chained.testObj = [](VyrGlobal*, const void* object) -> int {
        return object && (object == &made || object == marked) ? VYR_OBJECT_CHAIN : VYR_OBJECT_NONE;
    };
    chained.getObj = [](VyrGlobal*, void* object) { return object; };
    chained.markObj = [](VyrGlobal*, int kind, void* chain) -> void* {
        return marked = kind == VYR_OBJECT_CHAIN ? static_cast<ObjectChain*>(chain) : nullptr;
    };
    // The comma expression clears the mark and returns 0 as the result.
    chained.unmarkObj = [](VyrGlobal*, void*) { return marked = nullptr, 0; };
    // The argument is ignored, because it points to the static chain object. What was allocated is
    // the block inside it.
    chained.freeBuf = [](VyrGlobal* world, void*) { plain->freeBuf(world, const_cast<std::uint8_t*>(made.data)); };
    // The world outlives this local table, so its old manager must be back before chained goes
    // away.
    const Restore manager{world_.memMgr, &chained};

    // A buffer that holds a chain has length 0 and a value pointing to an ObjectChain. This
    // unpacks its single block for the real coder.
    static constexpr auto blockOf = [](const VyrBuf& buffer) {
        EXPECT_EQ(buffer.length, 0u);
        const auto& chain = *reinterpret_cast<const ObjectChain*>(buffer.value);
        return VyrBuf{chain.length, const_cast<std::uint8_t*>(chain.data)};
    };
    world_.block->berEncode = [](VyrGlobal* world, int pdu, const void* value, VyrBuf* output, std::uint32_t flags) {
        // A value already present is the caller's chain, whose block is filled. Otherwise the real
        // encoder allocates a block, and made is wrapped around it further down.
        VyrBuf block = output->value ? blockOf(*output) : VyrBuf{};
        // The same function also stands in for the XML encoder, so the real one must see DER for
        // the length of the call.
        const Restore rules{world->encRules, VYR_DER};
        const int code = real.encode(world, pdu, value, &block, flags);
        if (!output->value)
            output->value = reinterpret_cast<unsigned char*>(&(made = {.data = block.value, .length = block.length}));
        // The caller learns the number of octets here, even though value points to a chain.
        output->length = block.length;
        return code;
    };
    world_.block->berDecode = [](VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags) {
        VyrBuf block = blockOf(*input);
        const Restore rules{world->encRules, VYR_DER};
        return real.decode(world, pdu, &block, value, flags);
    };

    // The same octets pass for XML in a second step.
    world_.block->xerEncode = world_.block->berEncode;
    world_.block->xerDecode = world_.block->berDecode;
    world_.block->linkedRulesPtr = nullptr;

    const std::string text = report("der:xer:alt:copy:buf:nodebug");
    // Under XML the octets are printed as characters, and 29 is a closing parenthesis. Two passes
    // show them so, and two DER passes show them in hexadecimal.
    EXPECT_EQ(occurrences(text, "encoder\n\x02\x01)"), 2) << text;
    EXPECT_EQ(occurrences(text, "encoder\n020129\n"), 2) << text;
    EXPECT_EQ(occurrences(text, "Value comparison succeeded"), 4);
    // A chain that the harness marks must be unmarked by the time it returns.
    EXPECT_EQ(marked, nullptr);
}

using HarnessMemory = FreshSettings;

TEST_F(HarnessMemory, isAllGivenBackWhateverFails)
{
    // Declared ahead of the world, so that it is still in place when the world is destroyed.
    const BlockManager::InUse manager;
    TableBuilder t;
    World world(t.pdu(t.integer().as<std::int64_t>()), linkOf(rulesNamed("DER"), t));
    const std::int64_t number = 41;
    vyrSetTestFlags("der:copy:buf:nodebug");
    for (const int quiet : {0, 1}) {
        harness::settings.quiet = quiet;
        // One undisturbed run comes first, so that blocks the world keeps for good are part of the
        // count taken next.
        ASSERT_EQ(vyrTest(&world, 1, &number), 0);
        const std::size_t blocks = BlockManager::liveBlocks();
        // failAt falls back to 0 when the failure strikes. With 5 allocations, rounds 1 to 5 run
        // out of memory; in round 6 failAt keeps its 6, vyrTest returns 0 and the loop ends.
        for (long failing = 1; BlockManager::failAt == 0; ++failing) {
            BlockManager::failAt = failing;
            const int code = vyrTest(&world, 1, &number);
            EXPECT_EQ(code, BlockManager::failAt == 0 ? VYR_RC_OUT_OF_MEMORY : 0) << failing;
            EXPECT_EQ(BlockManager::liveBlocks(), blocks) << failing;
        }
        // Clears the failure that was not reached, which would otherwise hit the next user of the
        // manager and keep the second loop from starting.
        BlockManager::failAt = 0;
    }
}

// ---- Under all rules ----

class HarnessSteps : public FreshSettings
{
protected:
    static void selectStepOf(const Rules& rules, const char* checks)
    {
        // The number alone is not enough, since definite and indefinite BER share it; the
        // INDEFINITE flag tells their rows apart. A matching row must exist, because the result is
        // used as an index.
        const auto step = std::ranges::find_if(harness::stepTable, [&](const harness::Step& row) {
            return row.rules == rules.number && (row.encodingFlags & INDEFINITE) == (rules.flags & INDEFINITE);
        });
        // Must come first, as it would wipe out the checks and the step set after it.
        renew();
        vyrSetTestFlags(checks);
        harness::settings.addStep(static_cast<std::int32_t>(step - harness::stepTable));
    }

    // What vyrTest should answer, found without it.
    static int codeOfRoundTrip(World& world, const Rules& rules, const KindSample& sample)
    {
        vyrSetEncodingRules(&world, rules.number);
        // No step checks stored XML, so under E-XER an encoding that is no XML goes out as it is, and does not come back.
        vyrSetEncodingFlags(&world, (rules.flags & ~std::uint32_t{VYR_CHECK_STORED_XML}) | AUTOMATIC_ENCDEC);
        vyrSetDecodingFlags(&world, AUTOMATIC_ENCDEC);
        VyrBuf encoding{};
        void* decoded = nullptr;
        int pdu = sample.pdu;
        int code = vyrEncode(&world, pdu, sample.value, &encoding);
        if (code == 0) code = vyrDecode(&world, &pdu, &encoding, &decoded);
        vyrSetDecodingFlags(&world, DONT_DO_ENCODED | DONT_DO_DECODED); // open types may come back encoded
        // The harness forgives a difference under EXER, so the expectation leaves the comparison
        // out as well.
        if (code == 0 && rules.number != VYR_EXER) code = vyrCmpValue(&world, pdu, sample.value, decoded);
        if (decoded) vyrFreePDU(&world, pdu, decoded);
        vyrFreeBuf(&world, encoding.value);
        return code;
    }
};

// Some samples don't come back, such as a local time under DER. The coders' own tests judge that; the harness has to report it.
TEST_F(HarnessSteps, takeEveryKindThereAndBack)
{
    for (const Rules* rules : allRules()) {
        if (rules->has(Rules::encodesOnly)) continue;
        TableBuilder types;
        const AllKinds kinds(types);
        World world(types, linkOf(*rules, types));
        vyrSetInternalFlags(&world, VYR_API_FREE_BOUND_ENCODINGS);
        // The plus sign keeps the usual checks and adds the pass with a buffer for rules that can
        // fill one.
        selectStepOf(*rules, rules->has(Rules::fillsBuffer) ? "+buf" : "");
        std::size_t served = 0;
        std::size_t passed = 0;
        for (const KindSample& sample : kinds.samples()) {
            // Leaves out samples with any part that the rules do not serve, however deeply it is
            // nested.
            if (hasPart(*world.controlTable, types.entry(sample.type), std::not_fn(rules->serves))) continue;
            SCOPED_TRACE(rules->name + (", " + sample.name));
            const int expected = codeOfRoundTrip(world, *rules, sample);
            int code = -1;
            const std::string report = printedBy(world, [&] { code = vyrTest(&world, sample.pdu, sample.value); });
            EXPECT_EQ(code, expected) << report;
            EXPECT_THAT(report, HasSubstr(expected == 0 ? "Comparing the Original" : " failed with return code"));
            ++served;
            passed += code == 0;
        }
        // Agreement alone would also hold if both ways failed on everything. With 40 samples
        // served, at least 31 must pass, and with none served the test fails.
        EXPECT_GT(passed, served * 3 / 4) << rules->name;
    }
}

TEST_F(HarnessSteps, catchACoderThatSpoilsOneOctet)
{
    for (const Rules* rules : allRules()) {
        if (rules->has(Rules::encodesOnly)) continue;
        SCOPED_TRACE(rules->name);
        TableBuilder t;
        World world(t.pdu(t.utf8String().as<char*>()), linkOf(*rules, t));
        const char* const text = "a~b";
        selectStepOf(*rules, "");
        // Shows that the round trip works before it is spoiled, so the later difference is the
        // Spoiler's doing.
        ASSERT_EQ(vyrTest(&world, 1, &text), 0);

        // Picks the octet of b. In the DER encoding 0C 03 61 7E 62 the search ends without a match
        // at index 3, where the tilde is, and one further lies 62. Longer XML finds the tilde
        // itself. The encoding needs at least two octets.
        const auto behindTilde = [](VyrBuf& encoding) -> unsigned char& {
            return *(std::find(encoding.value, encoding.value + encoding.length - 2, '~') + 1);
        };
        const Spoiler spoiler{world, rules->number, behindTilde};
        // The flip turns b into c, which still decodes, so the comparison alone can notice it.
        // Under EXER the difference is printed but the result stays 0.
        const bool isForgiven = rules->number == VYR_EXER;
        EXPECT_THAT(
            printedBy(world, [&] { EXPECT_EQ(vyrTest(&world, 1, &text), isForgiven ? 0 : 1); }),
            EndsWith(std::string{"VyrCmpValue failed with return code = 1"} + (isForgiven ? ", skipped for EXER\n" : "\n")));
    }
}

TEST_F(HarnessSteps, showXmlAsText)
{
    TableBuilder t;
    World world(t.pdu(t.integer().as<std::int32_t>()), linkOf(rulesNamed("CXER"), t));
    const std::int32_t number = 41;
    const auto report = [&] { return printedBy(world, [&] { EXPECT_EQ(vyrTest(&world, 1, &number), 0); }); };
    vyrSetTestFlags("cxer:alt:nodebug");
    // The brief layout adds no line end after the XML, so the decoder's heading follows directly
    // on the closing tag.
    EXPECT_THAT(report(), testing::MatchesRegex("----- Run 0 encoder\n<[A-Za-z0-9]+>41</[A-Za-z0-9]+>===== Run 0 decoder\n"));
    // In quiet mode the decoder's heading is gone and the XML is closed with a line end.
    harness::settings.quiet = 1;
    EXPECT_THAT(report(), EndsWith(">\n"));
}

} // namespace
} // namespace vyr::test

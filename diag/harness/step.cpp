/*
 * Takes a value through a round trip: check constraints, encode, print the octets, decode, copy,
 * compare, free. Control nests rather than runs in sequence: encode() comes first, then examine()
 * prints and calls decode(), which calls copyAndCompare() while the encoding and the decoded value
 * still exist. Both passes share this path and differ by providesBuffers_, which decides who
 * supplies the memory. A failure is printed where it happens and left in code_, which run()
 * returns and which also decides whether a second pass follows.
 */
#include "diag/harness/step.hpp"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string_view>

#include "core/base/undo.hpp"
#include "core/messages/keep_message.hpp"
#include "core/model/held_data.hpp"
#include "diag/harness/dumps.hpp"
#include "diag/harness/settings.hpp"
#include "vyrapi.h"

namespace vyr::harness {
namespace {

// ---- Comparing encodings ----

std::string_view textOf(const VyrBuf& encoding) { return {reinterpret_cast<const char*>(encoding.value), encoding.length}; }

// Cuts off the text up to the end of the next tag, and the white space between that tag and another one.
std::string_view takeTag(std::string_view& xml)
{
    // Without a '>' find() gives npos, the minimum becomes size - 1, and the whole rest is taken,
    // so a loop over tags always ends.
    const std::string_view taken = xml.substr(0, std::min(xml.find('>'), xml.size() - 1) + 1);
    xml.remove_prefix(taken.size());
    const std::size_t next = xml.find_first_not_of(" \t\r\n");
    // From "<a> <b>" this leaves "<b>". In "<a> x</a>" the blank is content and stays, and so does
    // white space at the very end, which then counts as a difference.
    if (next != std::string_view::npos && xml[next] == '<') xml.remove_prefix(next);
    return taken;
}

// "<a><b/></a>" and "<a>\n  <b/>\n</a>" are equal: both yield "<a>", "<b/>", "</a>". Text is taken
// together with the tag after it, so differing content is found too.
bool isSameButForLayout(std::string_view one, std::string_view other)
{
    while (!one.empty() && !other.empty())
        if (takeTag(one) != takeTag(other)) return false;
    return one.empty() && other.empty();
}

// In the first pass the library allocates the encoding and the value. In the second, if one is asked for, they go into buffers
// of exactly the sizes that the first pass found.
class StepRun
{
public:
    StepRun(VyrGlobal& world, int pdu, const void* value, int run) : world_{world}, pdu_{pdu}, value_{value}, run_{run} {}

    int run()
    {
        firstPass();
        // Sizes from a failed pass are of no use, so any failure, even of a constraint, ends the
        // step here. A length of 0 leaves nothing to allocate.
        if (code_ == 0 && encodingLength_ != 0 && settings.has(VYR_TEST_BUFFERS)) secondPass();
        return code_;
    }

private:
    using Buffer = std::unique_ptr<void, void (*)(void*)>;

    void firstPass()
    {
        VyrBuf encoding{};
        if (!encode(encoding)) return;
        encodingLength_ = encoding.length;
        // Must be known before examine(), because printing, decoding and comparing treat a chain
        // differently from plain octets.
        isChain_ = vyrTestObj(&world_, encoding.value) == VYR_OBJECT_CHAIN;
        examine(encoding);
        vyrFreeBuf(&world_, encoding.value);
    }

    void secondPass()
    {
        // Set before encode(), whose title reports it, and read by decode() to choose its memory.
        providesBuffers_ = true;
        const Buffer buffer = allocate(encodingLength_);
        if (!buffer) return;
        const auto octets = static_cast<unsigned char*>(buffer.get());
        // The chain has this single block, which lies on the stack and points into buffer. Both
        // must outlive the use of the chain, so it is unmarked before they go out of scope.
        ObjectChain block{.data = octets, .length = encodingLength_};
        void* const chain = isChain_ ? vyrMarkObj(&world_, VYR_OBJECT_CHAIN, &block) : nullptr;
        if (isChain_ && !chain) {
            code_ = VYR_RC_OUT_OF_MEMORY;
            return;
        }
        // A chain is passed as its marked address with length 0, a plain buffer with its capacity
        // as the length.
        VyrBuf encoding = chain ? VyrBuf{0, static_cast<unsigned char*>(chain)} : VyrBuf{encodingLength_, octets};
        if (encode(encoding)) examine(encoding);
        if (chain) vyrUnmarkObj(&world_, chain);
    }

    // Memory comes from the world's own hook and goes back through its matching one. The failure
    // is already in code_, so callers just return.
    Buffer allocate(std::uint32_t size)
    {
        Buffer buffer{world_.allocHook(size), world_.freeHook};
        if (!buffer) code_ = VYR_RC_OUT_OF_MEMORY;
        return buffer;
    }

    // The result is the encoder's alone. A failed print or constraint check is recorded in code_,
    // but the value is encoded all the same.
    bool encode(VyrBuf& encoding)
    {
        printEncoderTitle();
        printValue("Unencoded", pdu_, value_);
        if (settings.has(VYR_TEST_CONSTRAINTS)) checkConstraints();
        if (settings.has(VYR_TEST_TRACE)) printEncoderTraceTitle();
        return coded("Encoding", vyrEncode(&world_, pdu_, value_, &encoding));
    }

    void examine(const VyrBuf& encoding)
    {
        if (!isBrief()) vyrPrint(&world_, "\nPDU successfully encoded, in %ld bytes:\n", static_cast<long>(encoding.length));
        if (!encoding.value || world_.encFlags & DETERMINE_ENC_LENGTH) return; // no octets are in memory
        printEncoding(encoding);
        // In quiet mode the step ends with the printed encoding, in both passes, and valueSize_
        // stays 0.
        if (!settings.quiet) decode(encoding);
    }

    void decode(const VyrBuf& encoding)
    {
        printDecoderTitle();
        // In the first pass area is null, so decoded starts as null and the decoder allocates. In
        // the second it has the size the first decoding reported.
        const Buffer area = providesBuffers_ ? allocate(valueSize_) : Buffer{nullptr, world_.freeHook};
        if (providesBuffers_ && !area) return;
        const std::uint32_t unlimited = world_.decFlags & RESTRAIN ? UINT32_MAX : 0;
        vyrSetDecodingLength(&world_, providesBuffers_ ? valueSize_ : unlimited);
        if (settings.has(VYR_TEST_TRACE)) vyrPrint(&world_, "\n\tTracing Information from Decoder...\n\n");
        // The decoder gets its own copy by pointer, since copyAndCompare() still needs the
        // encoding unchanged.
        VyrBuf input = encoding;
        if (isChain_) input.length = 0;

        // Passed by address, so the decoder can set another PDU number. From here on the decoded
        // value is handled by this number, not by pdu_.
        int pdu = pdu_;
        void* decoded = area.get();
        if (!coded("Decoding", vyrDecode(&world_, &pdu, &input, &decoded))) return;
        // The size that the second pass will allocate. If decoding failed, code_ prevents that
        // pass, so a stale size is not used.
        valueSize_ = vyrGetDecodingLength(&world_);
        if (!isBrief()) vyrPrint(&world_, "\nPDU successfully decoded, in %ld bytes\n", static_cast<long>(valueSize_));
        printValue("Decoded", pdu, decoded);
        if (settings.has(VYR_TEST_COPY)) copyAndCompare(pdu, decoded, encoding);
        // A provided area belongs to its Buffer and is freed at the end of the scope. Freeing the
        // value as well would release it twice.
        if (!providesBuffers_) release(pdu, decoded);
    }

    void checkConstraints()
    {
        if (!settings.quiet) vyrPrint(&world_, "\n\tChecking constraints...\n\n");
        const Restore paths{world_.apiFlags, world_.apiFlags | VYR_API_CONSTRAINT_PATHS};
        const int code = vyrCheckConstraints(&world_, pdu_, value_);
        // Fetched before succeeded() prints anything, and read through KeepMessage afterwards.
        const char* const text = vyrGetErrMsg(&world_);
        const KeepMessage message{world_};
        if (!succeeded("VyrCheckConstraints", code)) {
            const char* const path = message.safe(text);
            // With the path "a.b" the line reads "a.b: " and the description. An empty path drops
            // the colon too.
            vyrPrint(&world_, "%s%s%s\n", path, *path ? ": " : "", vyrDescribeReturnCode(&world_, code));
        } else if (!settings.quiet) {
            vyrPrint(&world_, "Constraints checking succeeded\n");
        }
    }

    void copyAndCompare(int pdu, const void* decoded, const VyrBuf& encoding)
    {
        vyrPrint(&world_, "\nCopying the Decoded PDU...\n");
        void* copy = nullptr;
        if (!succeeded("VyrCpyValue", vyrCpyValue(&world_, pdu, decoded, &copy))) return;

        vyrPrint(&world_, "Comparing the Original and Copied PDUs...\n");
        // A decoder may take the encoding for another PDU, by whose type the original must not be read.
        const int difference = pdu == pdu_ ? vyrCmpValue(&world_, pdu, value_, copy) : 1;
        // 0 means equal. Only a result of 1 gets the second chance; other codes are reported as
        // they are.
        if (difference == 0 || (difference == 1 && pdu == pdu_ && isSameButEncoded(copy, encoding))) {
            vyrPrint(&world_, "Value comparison succeeded\n");
        } else if (world_.encRules == VYR_EXER) { // encoding instructions such as WHITESPACE may change a value
            // Leaves code_ alone, so this difference doesn't fail the step or prevent the second
            // pass.
            vyrPrint(&world_, "VyrCmpValue failed with return code = %d, skipped for EXER\n", difference);
        } else {
            succeeded("VyrCmpValue", difference);
        }
        release(pdu, copy);
    }

    // A decoder that can't tell what an open type holds keeps its encoding, where the original may hold a value. All else must
    // be equal, and the copy must have the same encoding. But stored XML is not indented anew.
    bool isSameButEncoded(const void* copy, const VyrBuf& encoding)
    {
        // The octets of a chain are not contiguous at encoding.value, so textOf() can't view them.
        if (isChain_) return false;
        {
            const Restore flags{world_.decFlags, world_.decFlags | DONT_DO_ENCODED | DONT_DO_DECODED};
            if (vyrCmpValue(&world_, pdu_, value_, copy) != 0) return false;
        }
        // The other flags stay, because the octets are compared with those made under them.
        const Restore flags{world_.encFlags, world_.encFlags & ~std::uint32_t{DEBUGPDU}};
        VyrBuf again{};
        // The order matters: again is read after its encoding has succeeded, and the looser
        // comparison is tried for XML when the exact one fails. The buffer is freed whatever the
        // outcome.
        const bool isSame = vyrEncode(&world_, pdu_, copy, &again) == 0 &&
                            (textOf(again) == textOf(encoding) ||
                             (isXml(world_.encRules) && isSameButForLayout(textOf(again), textOf(encoding))));
        vyrFreeBuf(&world_, again.value);
        return isSame;
    }

    void release(int pdu, void* value) { succeeded("VyrFreePDU", vyrFreePDU(&world_, pdu, value)); }

    // ---- The report ----

    static bool isBrief() { return settings.has(VYR_TEST_BRIEF); }

    // Success never resets code_, and a later failure replaces an earlier one: if the comparison
    // gives 1 and freeing then gives 5, the step returns 5.
    bool succeeded(const char* what, int code)
    {
        if (code == 0) return true;
        vyrPrint(&world_, "%s failed with return code = %d\n", what, code);
        code_ = code;
        return false;
    }

    // Like succeeded(), and prints the coder's error message after a failure.
    bool coded(const char* what, int code)
    {
        // The message is fetched before succeeded() prints its own line, which must come first in
        // the report.
        const char* const text = vyrGetErrMsg(&world_);
        const KeepMessage message{world_};
        if (succeeded(what, code)) return true;
        vyrPrint(&world_, "%s", message.safe(text));
        return false;
    }

    void printValue(const char* state, int pdu, const void* value)
    {
        if (!settings.has(VYR_TEST_PRINT)) return;
        if (!isBrief()) vyrPrint(&world_, "\n\t%s PDU...\n\n", state);
        succeeded("VyrPrintPDU", vyrPrintPDU(&world_, pdu, value));
    }

    void printEncoding(const VyrBuf& encoding)
    {
        // XML encoded with COMPRESS goes to the hex dump, like the encodings of other rules and
        // empty ones.
        if (!isXml(world_.encRules) || encoding.length == 0 || world_.encFlags & COMPRESS) return printHex(world_, encoding);
        const auto text = reinterpret_cast<const char*>(encoding.value);
        // For a chain, encoding.value is the address of the chain object and not of text, so it
        // needs the other function.
        isChain_ ? vyrPrintXML(&world_, text, encoding.length, 0) : vyrPrintXmlEncodedMessage(&world_, text, encoding.length);
        if (settings.quiet) vyrPrint(&world_, "\n");
    }

    // Taken from the encoder's flags for the decoder's title too, as it describes the encoding
    // being read.
    const char* lengthForm() const { return world_.encFlags & DEFINITE ? "DEFINITE" : "INDEFINITE"; }

    void printEncoderTitle()
    {
        if (isBrief()) {
            vyrPrint(&world_, "----- Run %d encoder\n", run_);
            return;
        }
        if (world_.encRules == VYR_BER) {
            // A definite-length BER step as run 1 opens the report, so no blank line goes before
            // it.
            const char* const gap = run_ == 1 && world_.encFlags & DEFINITE ? "" : "\n";
            vyrPrint(&world_, "%s---------- Run %d of the BER %s-Length Encoder ----------\n", gap, run_, lengthForm());
        } else {
            vyrPrint(&world_, "\n---------- Run %d of the %s Encoder ----------\n", run_, rulesName(world_.encRules));
        }
        if (!settings.quiet) printFlags(world_.encFlags);
    }

    void printEncoderTraceTitle()
    {
        if (world_.encRules == VYR_BER) {
            vyrPrint(&world_, "\n\tTracing Information from the BER %s-Length Encoder...\n\n", lengthForm());
        } else {
            vyrPrint(&world_, "\n\tTracing Information from the %s Encoder...\n\n", rulesName(world_.encRules));
        }
    }

    void printDecoderTitle()
    {
        if (isBrief()) {
            vyrPrint(&world_, "===== Run %d decoder\n", run_);
            return;
        }
        if (world_.encRules == VYR_BER) {
            vyrPrint(&world_, "\n========== Run %d of the BER Decoder for %s PDU ==========\n", run_, lengthForm());
        } else {
            vyrPrint(&world_, "\n========== Run %d of the %s Decoder ==========\n", run_, rulesName(world_.encRules));
        }
        // Needs no test for quiet mode, in which decode() is not reached.
        printFlags(world_.decFlags);
    }

    void printFlags(std::uint32_t flags)
    {
        // Ends in ", NO BUFFER PROVIDED." in the first pass and ", BUFFER PROVIDED." in the
        // second. The temporary FlagsText lives until the call returns, so its pointer stays
        // valid.
        vyrPrint(&world_, "Flags passed: %s,%s BUFFER PROVIDED.\n", FlagsText{flags}.get(), providesBuffers_ ? "" : " NO");
    }

    VyrGlobal& world_;
    const int pdu_;
    const void* const value_;
    const int run_;

    // The last failure of either pass, 0 while there is none.
    int code_ = 0;
    bool providesBuffers_ = false;
    bool isChain_ = false; // the memory manager holds encodings as chains of blocks
    std::uint32_t encodingLength_ = 0;
    // Set by a successful decoding, then used as both the size and the decoding limit of the
    // provided area.
    std::uint32_t valueSize_ = 0;
};

} // namespace

// A new object for each step, so no size or code carries over from the one before.
int runStep(VyrGlobal& world, int pdu, const void* value, int run) { return StepRun{world, pdu, value, run}.run(); }

} // namespace vyr::harness

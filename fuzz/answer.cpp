/*
 * Decodes octets under a trial's options and aborts the process when the result contradicts itself
 * or doesn't survive encoding and decoding again. The constructor makes the settings that last;
 * decode() sets rules and flags, runs the decoder and leaves code, message and value behind. One
 * call of answer(), discard() or encodedBy() has to follow, which frees the value unless it lies
 * in the caller's area. answer() encodes it by each related set of rules, and comeBack() decodes
 * and compares. This happens in one world, so what it reports of a decoding is read before the
 * next one starts.
 */
#include "fuzz/answer.hpp"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <utility>

#include "fuzz/excuses.hpp"
#include "tests/support/printed_by.hpp"
#include "vyr/world_block.h"

namespace vyr::fuzz {
namespace {

using test::Rules;
using Octets = std::vector<std::uint8_t>;

std::uint32_t decodingFlags(const Trial& trial)
{
    constexpr std::pair<Option, std::uint32_t> flags[] = {
        {relaxed, VYR_RELAXED},
        {goesOn, VYR_PRINT_MESSAGES},
        {traced, DEBUGPDU},
        {strict, STRICT_ENCODING_DECODING_RULES},
        {anyPduTag, IGNORE_PDU_TAG},
        {unconstrained, NOCONSTRAIN},
        {keepsEncodings, DONT_FREE_ENCODED},
        {undeferred, IGNORE_DEFER_DECODING},
        {compressed, IGNORE_DEFER_DECODING}, // COMPRESS brings it along
    };
    // The one option that takes a flag away: open types are decoded unless it is set.
    std::uint32_t all = trial.has(leavesOpenTypes) ? 0 : AUTOMATIC_ENCDEC;
    for (const auto& [option, flag] : flags)
        if (trial.has(option)) all |= flag;
    return all;
}

void printOctets(const Octets& octets)
{
    for (const std::uint8_t octet : octets) std::fprintf(stderr, "%02X ", octet);
    std::fputc('\n', stderr);
}

} // namespace

// For rules other than BER the only element points to the argument, which has to outlive the
// result.
std::vector<const Rules*> relativesOf(const Rules& rules)
{
    if (rules.number != VYR_BER) return {&rules};
    std::vector<const Rules*> all = test::allRules();
    std::erase_if(all, [](const Rules* other) { return !other->has(Rules::hasTags); });
    return all;
}

void Answer::print() const
{
    std::fprintf(stderr, "code %d: %s\n%s", code, message.c_str(), printed.c_str());
    if (code != 0) return;
    std::fprintf(stderr, "%u octets, %u deep: %s\n", octetsRead, deepest, value.text.c_str());
    for (const Octets& encoding : encodings) printOctets(encoding);
}

// Keeps references to rules and trial, so both have to outlive the object.
Decoding::Decoding(const VyrControlTable& table, const Rules& rules, const Trial& trial) : rules_{rules}, trial_{trial}
{
    if (vyrinit(&world, &table) != 0) std::abort();
    // Static, so that the pointer given to the world stays valid after the constructor.
    static constexpr std::uint16_t closed = 0, extensible = VYR_SET_EXTENSIBLE;
    vyrInitObjectSetInfo(&world, trial.has(closedSet) ? &closed : &extensible);
    vyrSetInternalFlags(&world, VYR_API_FREE_BOUND_ENCODINGS | (trial.has(keepsContained) ? VYR_API_KEEP_CONTAINED : 0));
    vyrSetCheckForMaxNesting(&world, 1);
    if (trial.has(shallow)) {
        vyrSetSeqSetNestingLimit(&world, trial.structureLimit);
        vyrSetConstructedNestingLimit(&world, trial.stringLimit);
    }
    if (trial.has(shortParts)) world.blockSize = 40;
    if (trial.has(exactSizes)) vyrSetCompatibilityFlags(&world, VYR_COMPAT_EXACT_SIZES);
}

// From a copy of exactly that size, so that a sanitizer notices reading beyond it, and a value that points into it.
int Decoding::decodeCopy(std::span<const std::uint8_t> octets, void*& value)
{
    const auto copy = std::make_unique<std::uint8_t[]>(octets.size());
    std::ranges::copy(octets, copy.get());
    VyrBuf input{static_cast<std::uint32_t>(octets.size()), copy.get()};
    int number = pdu;
    return vyrDecode(&world, &number, &input, &value);
}

void Decoding::decode(std::span<const std::uint8_t> encoding, std::uint32_t moreFlags, std::span<std::uint8_t> area)
{
    answer_ = {};
    world.block->seqSetDeepest = 0; // it is that of all decodes so far
    // Null for an empty area, which makes the decoder allocate; any other pointer is the buffer it
    // decodes into.
    value_ = area.data();
    isInArea_ = !area.empty();
    if (isInArea_) vyrSetDecodingLength(&world, static_cast<std::uint32_t>(area.size()));
    use(rules_);
    vyrSetDecodingFlags(&world, decodingFlags(trial_) | moreFlags);
    answer_.printed = test::printedBy(world, [&] { answer_.code = decodeCopy(encoding, value_); });
    // moreFlags hold for the decoding above only, and later ones stay silent: comeBack() decodes
    // with what is set here.
    vyrSetDecodingFlags(&world, decodingFlags(trial_) & ~(DEBUGPDU | VYR_PRINT_MESSAGES));
    if (answer_.code != 0) answer_.message = vyrGetErrMsg(&world);
    // A success must have a value. A failure must have none, except that with an area value_ may
    // still point there.
    require(answer_.code == 0 ? value_ != nullptr : isInArea_ || !value_, "the code and the value don't agree");
    require(answer_.code == 0 || !answer_.message.empty(), "a failure without a message");
}

Answer Decoding::answer()
{
    if (answer_.code != 0) return answer_;
    look();
    for (const Rules* const rules : relativesOf(rules_)) answer_.encodings.push_back(encodeAndBack(*rules));
    return discard();
}

// Once for each decode(), as value_ keeps its pointer after the value is freed. An area belongs to
// the caller and isn't freed.
Answer Decoding::discard()
{
    if (answer_.code == 0 && !isInArea_) require(vyrFreePDU(&world, pdu, value_) == 0, "can't free the value");
    return answer_;
}

std::optional<Octets> Decoding::encodedBy(const Rules& other)
{
    if (answer_.code != 0) return std::nullopt;
    look();
    use(other);
    const std::optional<Octets> encoding = answer_.isValid ? encode(value_) : std::nullopt;
    // Encodings that the value holds are BER. They go out as they are, and may mean anything or nothing to the other rules.
    if (encoding && !answer_.value.hasEncodings) comeBack(other, *encoding);
    discard();
    return encoding;
}

void Decoding::look()
{
    answer_.octetsRead = vyrGetBytesReadByDecoder(&world);
    answer_.deepest = vyrGetMaxNesting(&world);
    answer_.value = imageOf(world, pdu, value_);
    answer_.isValid = vyrCheckConstraints(&world, pdu, value_) == 0;
}

void Decoding::use(const Rules& rules)
{
    vyrSetEncodingRules(&world, rules.number);
    // Without it encoders refuse what decoders take: a key that no object of an extensible set has.
    constexpr std::uint32_t unchecked = VYR_AUTO_ENCODE_WITHOUT_CHECKING_CONSTRAINT;
    // The encoders ignore constraints when the decoder did, else they would refuse values that it
    // let through.
    vyrSetEncodingFlags(&world,
                        rules.flags | AUTOMATIC_ENCDEC | DEFER | unchecked | (trial_.has(unconstrained) ? NOCONSTRAIN : 0));
}

// The result is a copy, so the encoder's buffer is freed here. After nullopt the world still holds
// the message that tells why.
std::optional<Octets> Decoding::encode(const void* value)
{
    VyrBuf buffer{};
    if (vyrEncode(&world, pdu, value, &buffer) != 0) return std::nullopt;
    Octets octets{buffer.value, buffer.value + buffer.length};
    vyrFreeBuf(&world, buffer.value);
    return octets;
}

Octets Decoding::encodeAndBack(const Rules& rules)
{
    use(rules);
    const std::optional<Octets> encoding = encode(value_);
    if (encoding)
        comeBack(rules, *encoding);
    else
        require(Excuses{*world.controlTable, rules, trial_, answer_}.forEncoder(vyrGetErrMsg(&world)),
                "can't encode what was decoded");
    return encoding.value_or(Octets{});
}

// Expects use(rules) to have been called. If the decoding fails, there is nothing to free;
// otherwise the second value is freed at the end and value_ stays.
void Decoding::comeBack(const Rules& rules, const Octets& encoding)
{
    const Excuses excuses{*world.controlTable, rules, trial_, answer_};
    void* again = nullptr;
    if (decodeCopy(encoding, again) != 0)
        return require(excuses.forDecoder(vyrGetErrMsg(&world)), "can't decode our own encoding", {encoding});
    // A failure gives no octets, which then differ from any encoding that isn't empty.
    const Octets second = encode(again).value_or(Octets{});
    const ValueImage image = imageOf(world, pdu, again);
    // Where the rules leave open types encoded that value_ may hold decoded, comparing the values
    // would tell nothing; the octets alone decide.
    const bool staysEncoded = !rules.has(Rules::decodesWaiting) && image.hasEncodings;
    const bool isEqual = staysEncoded || vyrCmpValue(&world, pdu, value_, again) == 0;
    if (second == encoding) {
        const bool isRight = isEqual || excuses.forOtherForm();
        if (!isRight)
            for (void* const value : {value_, again})
                std::fputs(test::printedBy(world, [&] { vyrPrintPDU(&world, pdu, value); }).c_str(), stderr);
        require(isRight, "another value comes back", {encoding});
    } else {
        // An encoding that an open type keeps beside its value is written as it was read.
        const bool wasKept = (answer_.value.hasBothForms || image.hasBothForms) && isEqual;
        require(wasKept || excuses.forChange(encoding, second), "another encoding comes back", {encoding, second});
    }
    vyrFreePDU(&world, pdu, again);
}

// Does nothing if holds is true, so callers pass their excuses as part of the condition. Otherwise
// it prints the evidence and ends the process.
void Decoding::require(bool holds, const char* what, std::initializer_list<Octets> encodings)
{
    if (holds) return;
    std::fprintf(stderr, "%s, rules %u: %s\n", what, world.encRules, vyrGetErrMsg(&world));
    for (const Octets& encoding : encodings) printOctets(encoding);
    answer_.print();
    std::abort();
}

} // namespace vyr::fuzz

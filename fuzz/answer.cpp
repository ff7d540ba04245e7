#include "fuzz/answer.hpp"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <utility>

#include "fuzz/value_image.hpp"
#include "tests/support/printed_by.hpp"

namespace vyr::fuzz {
namespace {

using Octets = std::vector<std::uint8_t>;

constexpr int pdu = 1;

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
    };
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

void Answer::print() const
{
    std::fprintf(stderr, "code %d: %s\n%s", code, message.c_str(), printed.c_str());
    if (code != 0) return;
    std::fprintf(stderr, "%u octets, %u deep: %s\n", octetsRead, deepest, value.c_str());
    for (const Octets& encoding : encodings) printOctets(encoding);
}

Decoding::Decoding(const VyrControlTable& table, const Trial& trial) : trial_{trial}
{
    if (vyrinit(&world, &table) != 0) std::abort();
    static constexpr std::uint16_t closed = 0, extensible = VYR_SET_EXTENSIBLE;
    vyrInitObjectSetInfo(&world, trial.has(closedSet) ? &closed : &extensible);
    vyrSetInternalFlags(&world, VYR_API_FREE_BOUND_ENCODINGS | (trial.has(keepsContained) ? VYR_API_KEEP_CONTAINED : 0));
    vyrSetDecodingFlags(&world, decodingFlags(trial));
    vyrSetEncodingFlags(&world, AUTOMATIC_ENCDEC | DEFER | (trial.has(unconstrained) ? NOCONSTRAIN : 0));
    vyrSetCheckForMaxNesting(&world, 1);
    if (trial.has(shortParts)) world.blockSize = 40;
    if (trial.has(exactSizes)) vyrSetCompatibilityFlags(&world, 0x100000);
}

// From a copy of exactly that size, so that a sanitizer notices reading beyond it, and a value that points into it.
int Decoding::decode(std::span<const std::uint8_t> octets, void*& value)
{
    const auto copy = std::make_unique<std::uint8_t[]>(octets.size());
    std::ranges::copy(octets, copy.get());
    VyrBuf input{static_cast<std::uint32_t>(octets.size()), copy.get()};
    int number = pdu;
    return vyrDecode(&world, &number, &input, &value);
}

void Decoding::decode(std::span<std::uint8_t> area)
{
    answer_ = {};
    value_ = area.data();
    isInArea_ = !area.empty();
    if (isInArea_) vyrSetDecodingLength(&world, static_cast<std::uint32_t>(area.size()));
    vyrSetEncodingRules(&world, VYR_BER);
    vyrSetSeqSetNestingLimit(&world, trial_.has(shallow) ? trial_.structureLimit : 64);
    vyrSetConstructedNestingLimit(&world, trial_.has(shallow) ? trial_.stringLimit : 10);
    answer_.printed = test::printedBy(world, [&] { answer_.code = decode(trial_.encoding, value_); });
    vyrSetDecodingFlags(&world, decodingFlags(trial_));
    if (answer_.code != 0) answer_.message = vyrGetErrMsg(&world);
    require(answer_.code == 0 ? value_ != nullptr : isInArea_ || !value_, "the code and the value don't agree");
    require(answer_.code == 0 || !answer_.message.empty(), "a failure without a message");
}

Answer Decoding::answer()
{
    if (answer_.code != 0) return answer_;
    answer_.octetsRead = vyrGetBytesReadByDecoder(&world);
    answer_.deepest = vyrGetMaxNesting(&world);
    answer_.value = imageOf(world, pdu, value_);
    vyrSetDecodingFlags(&world, decodingFlags(trial_) & ~(DEBUGPDU | VYR_PRINT_MESSAGES));
    answer_.encodings = {encodeAndBack(VYR_BER), encodeAndBack(VYR_DER), encodeAndBack(VYR_CER)};
    vyrSetDecodingFlags(&world, decodingFlags(trial_));
    if (!isInArea_) require(vyrFreePDU(&world, pdu, value_) == 0, "can't free the value");
    return answer_;
}

Octets Decoding::encode(const void* value)
{
    VyrBuf buffer{};
    if (vyrEncode(&world, pdu, value, &buffer) != 0) return {};
    Octets octets{buffer.value, buffer.value + buffer.length};
    vyrFreeBuf(&world, buffer.value);
    return octets;
}

Octets Decoding::encodeAndBack(std::uint32_t rules)
{
    vyrSetEncodingRules(&world, rules);
    const Octets first = encode(value_);
    if (first.empty()) return first; // decoders accept more than encoders write

    void* again = nullptr;
    if (decode(first, again) == 0) {
        const Octets second = encode(again);
        if (second != first) printOctets(first), printOctets(second);
        require(second == first, "another value comes back");
        vyrFreePDU(&world, pdu, again);
    } else {
        // What is kept encoded is written as it was read: by BER, and perhaps relaxed.
        const bool mayFail = trial_.has(relaxed | keepsEncodings) && rules != VYR_BER;
        if (!mayFail) printOctets(first);
        require(mayFail, "can't decode our own encoding");
    }
    return first;
}

void Decoding::require(bool holds, const char* what)
{
    if (holds) return;
    std::fprintf(stderr, "%s, rules %u: %s\n", what, world.encRules, vyrGetErrMsg(&world));
    answer_.print();
    std::abort();
}

} // namespace vyr::fuzz

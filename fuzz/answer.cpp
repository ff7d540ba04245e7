#include "fuzz/answer.hpp"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string_view>
#include <utility>

#include "tests/support/printed_by.hpp"
#include "vyr/world_block.h"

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
        {compressed, IGNORE_DEFER_DECODING}, // COMPRESS brings it along
    };
    std::uint32_t all = trial.has(leavesOpenTypes) ? 0 : AUTOMATIC_ENCDEC;
    for (const auto& [option, flag] : flags)
        if (trial.has(option)) all |= flag;
    return all;
}

// The text of a REAL that filled its array may be longer in the form that encoders give it: 1343893580 is 134389358.E1.
bool isRealTooLong(std::string_view message)
{
    const std::size_t type = message.find("(type: ");
    return message.starts_with("D0063") && type != message.npos && message.substr(type).starts_with("(type: REAL)");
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
    std::fprintf(stderr, "%u octets, %u deep: %s\n", octetsRead, deepest, value.text.c_str());
    for (const Octets& encoding : encodings) printOctets(encoding);
}

Decoding::Decoding(const VyrControlTable& table, const Trial& trial) : trial_{trial}
{
    if (vyrinit(&world, &table) != 0) std::abort();
    static constexpr std::uint16_t closed = 0, extensible = VYR_SET_EXTENSIBLE;
    vyrInitObjectSetInfo(&world, trial.has(closedSet) ? &closed : &extensible);
    vyrSetInternalFlags(&world, VYR_API_FREE_BOUND_ENCODINGS | (trial.has(keepsContained) ? VYR_API_KEEP_CONTAINED : 0));
    vyrSetEncodingFlags(&world, AUTOMATIC_ENCDEC | DEFER | (trial.has(unconstrained) ? NOCONSTRAIN : 0));
    vyrSetCheckForMaxNesting(&world, 1);
    if (trial.has(shallow)) {
        vyrSetSeqSetNestingLimit(&world, trial.structureLimit);
        vyrSetConstructedNestingLimit(&world, trial.stringLimit);
    }
    if (trial.has(shortParts)) world.blockSize = 40;
    if (trial.has(exactSizes)) vyrSetCompatibilityFlags(&world, 0x100000);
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
    value_ = area.data();
    isInArea_ = !area.empty();
    if (isInArea_) vyrSetDecodingLength(&world, static_cast<std::uint32_t>(area.size()));
    vyrSetEncodingRules(&world, VYR_BER);
    vyrSetDecodingFlags(&world, decodingFlags(trial_) | moreFlags);
    answer_.printed = test::printedBy(world, [&] { answer_.code = decodeCopy(encoding, value_); });
    vyrSetDecodingFlags(&world, decodingFlags(trial_) & ~(DEBUGPDU | VYR_PRINT_MESSAGES));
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
    answer_.encodings = {encodeAndBack(VYR_BER), encodeAndBack(VYR_DER), encodeAndBack(VYR_CER)};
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
    if (decodeCopy(first, again) != 0) {
        require(mayBeRefused(rules), "can't decode our own encoding", {first});
        return first;
    }
    const Octets second = encode(again);
    require(second == first || mayChange(rules), "another value comes back", {first, second});
    vyrFreePDU(&world, pdu, again);
    return first;
}

// ---- Why a value may not come back ----

// An unknown addition may have the tag of a component before it, though no specification allows that. It passes for that
// component when DER and CER leave the DEFAULT value out.
bool Decoding::mayBeMistaken(std::uint32_t rules) const { return rules != VYR_BER && answer_.value.hasUnknownBehindDefault; }

// An encoding that was kept is written as it was read: by BER, and perhaps with relaxed forms. A DEFAULT value that was filled
// in behind a pointer can't be told from one that came, and BER writes it without the rest of its group.
bool Decoding::mayBeRefused(std::uint32_t rules)
{
    const bool isAsRead = answer_.value.hasBothForms || trial_.has(relaxed);
    const std::string_view message = vyrGetErrMsg(&world);
    const bool beginsGroup = answer_.value.hasDefaultInGroup && message.starts_with("D0095");
    return (rules == VYR_BER ? beginsGroup : isAsRead) || mayBeMistaken(rules) || isRealTooLong(message);
}

// An open type that waited for its key keeps its encoding when objects were made of it. In the encoder's order of a SET the key
// may come first.
bool Decoding::mayChange(std::uint32_t rules) const
{
    return (answer_.value.hasBothForms && !trial_.has(keepsEncodings)) || mayBeMistaken(rules);
}

void Decoding::require(bool holds, const char* what, std::initializer_list<Octets> encodings)
{
    if (holds) return;
    std::fprintf(stderr, "%s, rules %u: %s\n", what, world.encRules, vyrGetErrMsg(&world));
    for (const Octets& encoding : encodings) printOctets(encoding);
    answer_.print();
    std::abort();
}

} // namespace vyr::fuzz

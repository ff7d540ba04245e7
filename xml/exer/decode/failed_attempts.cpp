#include "xml/exer/decode/failed_attempts.hpp"

#include <algorithm>
#include <cstring>

#include "xml/exer/decode/collected_list.hpp"

namespace vyr::exer::decode {
namespace {

// A key stands for a group of candidates. Its value is no pointer, but has a bit for each of them.
constexpr std::uint32_t groupSize = 8 * sizeof(void*);
std::uint32_t indexOf(const Component& candidate) { return candidate.plan->number - 1; }
std::uintptr_t bitOf(const Component& candidate) { return std::uintptr_t{1} << indexOf(candidate) % groupSize; }
std::uintptr_t bitsIn(const void* value) { return reinterpret_cast<std::uintptr_t>(value); }

} // namespace

// An UNTAGGED candidate leaves the elements that the values around it know to them, and shares their embedded texts. One with
// an element of its own does not depend on them.
xml::HashTable::Key FailedAttempts::keyOf(const ValueFrame& whole, const Component& candidate, std::uint64_t offset)
{
    const auto append = [this](auto part) { std::memcpy(key_.extend(sizeof part), &part, sizeof part); };
    const Decoder& decoder = whole.decoder;
    key_.clear();
    append(offset);
    append(decoder.scanner.character()); // or what else is pending
    append(static_cast<std::uint16_t>((whole.flags & (isItem | isTypeKnown)) | (decoder.flags & NOCONSTRAIN)));
    append(static_cast<std::uint16_t>(indexOf(candidate) / groupSize));
    if (!candidate.type->hasElement) {
        append(whole.embedded ? &whole.embedded->component : nullptr);
        for (const ValueFrame* around = whole.around; around; around = around->around) {
            append(&around->type);
            append(around->part);
        }
    }
    return {&whole.type, asText(key_.octets())}; // other types may have the candidates, with constraints of their own
}

bool FailedAttempts::contains(const ValueFrame& whole, const Component& candidate, std::uint64_t offset)
{
    return (bitsIn(failed_.find(keyOf(whole, candidate, offset))) & bitOf(candidate)) != 0;
}

// What is not remembered is tried again, within the scanner's budgets. Texts, which can fail at each octet, leave half of the
// memory to elements, whose levels multiply.
void FailedAttempts::add(const ValueFrame& whole, const Component& candidate, std::uint64_t offset)
{
    constexpr std::uint64_t allowance = 256 * 1024, perOctetRead = 32, perEntry = 160;
    xml::HashTable::Key key = keyOf(whole, candidate, offset);
    last_ = std::max(last_, offset);
    const std::uintptr_t others = bitsIn(failed_.find(key));
    if (others == 0) {
        const std::uint64_t size = perEntry + key.text.size();
        const std::uint64_t shares = whole.decoder.scanner.isStartTag() ? 2 : 1;
        if (memory_ + size > shares * (allowance + perOctetRead * last_)) return;
        memory_ += size;
        key.text = keys_.copy(key.text);
    }
    failed_[key] = reinterpret_cast<void*>(others | bitOf(candidate));
}

} // namespace vyr::exer::decode

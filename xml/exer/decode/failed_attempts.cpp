#include "xml/exer/decode/failed_attempts.hpp"

#include <algorithm>
#include <cstring>

#include "xml/exer/decode/collected_list.hpp"

namespace vyr::exer::decode {

// An UNTAGGED candidate leaves the elements that the values around it know to them, and shares their embedded texts. One with
// an element of its own does not depend on them.
xml::HashTable::Key FailedAttempts::keyOf(const ValueFrame& whole, const Component& candidate, std::uint64_t offset)
{
    const auto append = [this](auto part) { std::memcpy(key_.extend(sizeof part), &part, sizeof part); };
    const Decoder& decoder = whole.decoder;
    key_.clear();
    append(offset);
    append(decoder.scanner.character()); // or what else is pending
    append(whole.flags & (isItem | isTypeKnown));
    append(decoder.flags & NOCONSTRAIN);
    append(&whole.type); // several may have the candidate, with constraints of their own
    if (!candidate.type->hasElement) {
        append(whole.embedded ? &whole.embedded->component : nullptr);
        for (const ValueFrame* around = whole.around; around; around = around->around) {
            append(&around->type);
            append(around->part);
        }
    }
    return {&candidate, asText(key_.octets())};
}

bool FailedAttempts::contains(const ValueFrame& whole, const Component& candidate, std::uint64_t offset)
{
    return failed_.find(keyOf(whole, candidate, offset)) != nullptr;
}

// What is not remembered is tried again, within the scanner's budgets. Texts, which can fail at each octet, leave half of the
// memory to elements, whose levels multiply.
void FailedAttempts::add(const ValueFrame& whole, const Component& candidate, std::uint64_t offset)
{
    constexpr std::uint64_t allowance = 256 * 1024, perOctetRead = 32, perEntry = 160;
    xml::HashTable::Key key = keyOf(whole, candidate, offset);
    last_ = std::max(last_, offset);
    const std::uint64_t size = perEntry + key.text.size();
    const std::uint64_t shares = whole.decoder.scanner.isStartTag() ? 2 : 1;
    if (memory_ + size > shares * (allowance + perOctetRead * last_)) return;
    memory_ += size;
    key.text = keys_.copy(key.text);
    failed_[key] = this;
}

} // namespace vyr::exer::decode

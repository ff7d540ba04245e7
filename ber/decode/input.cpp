#include "ber/decode/input.hpp"

#include <algorithm>

#include "coder/decode/budgets.hpp"
#include "core/base/errors.hpp"

namespace vyr::ber::decode {

// ---- Unusual headers, and those that span blocks ----

Header Input::headerSlowPath()
{
    copySize_ = 0;
    const std::uint8_t first = headerOctet();
    const std::uint32_t tag = (first & 0xC0u) << 8 | ((first & 0x1F) == 0x1F ? highTag() : first & 0x1F);
    const Header header = Header::fromParts(tag | Header::copied << 16, anyLength()).withForm(first & 0x20);
    if (header.isStrayEnd()) report(world_, header.length() == 0 ? Row::tagExpectedFoundEoc : Row::nonStandardEoc);
    if (!header.constructed() && header.indefinite()) raise(world_, Row::primitiveIndefinite);
    return header;
}

std::uint8_t Input::headerOctet()
{
    if (copySize_ == longestHeader) raise(world_, Row::tagLeadingOctets, longestHeader);
    return copy_[copySize_++] = octet();
}

// X.690 8.1.2.4: base 128, the top bit set in all octets but the last.
std::uint16_t Input::highTag()
{
    std::uint8_t next = headerOctet();
    bool isNeedlesslyLong = next == 0x80;
    while (next == 0x80) next = headerOctet();

    std::uint32_t number = next & 0x7F;
    while (next & 0x80) {
        next = headerOctet();
        if (number <= highestTagNumber) number = number << 7 | (next & 0x7F);
    }
    if (number > highestTagNumber) {
        report(world_, Row::tagTooLong, number);
        number = highestTagNumber;
    }
    isNeedlesslyLong = isNeedlesslyLong || number < 31;
    if (isNeedlesslyLong && !(world_.internalFlags & VYR_IF_RELAXED)) report(world_, Row::tagNeedlesslyLong);
    return static_cast<std::uint16_t>(number);
}

// X.690 8.1.3. The long form may have any number of leading zeros.
std::uint32_t Input::anyLength()
{
    const std::uint8_t first = headerOctet();
    if (first < 0x80) return first;
    if (first == 0x80) return Header::indefiniteLength;
    std::uint32_t length = 0;
    for (int count = first & 0x7F; count > 0; --count) {
        if (length > 0xFFFFFF) raise(world_, Row::lengthTooLong, length);
        length = length << 8 | headerOctet();
    }
    if (length > INT32_MAX) raise(world_, Row::lengthTooLong, length);
    return length;
}

// ---- Octets that go into working memory ----

// A wrong length, and an input that ends within the limit, keep their own rows.
void Input::checkMemoryLimit(std::uint64_t collected, std::uint32_t length)
{
    const std::uint64_t most = mostCollected(world_);
    if (collected + length <= most || length > left()) return;
    skip(static_cast<std::uint32_t>(most - std::min(most, collected)));
    raiseMemoryLimit(world_);
}

void Input::collect(Scratch& scratch, std::uint32_t length)
{
    checkMemoryLimit(scratch.size(), length);
    vyr::Input::collect(scratch, length);
}

void Input::append(Scratch& scratch, Octets octets) const
{
    if (std::uint64_t{scratch.size()} + octets.size() > mostCollected(world_)) raiseMemoryLimit(world_);
    scratch.append(octets);
}

// ---- The end of constructed encodings ----

bool Input::endOfContents()
{
    if (at_ == end_) {
        if (beyond_ == 0) raise(world_, Row::eocExpected);
        refill();
    }
    if (*at_ != 0) return false;
    ++at_;
    if (left() == 0) raise(world_, Row::inconsistentLengths);
    if (octet() == 0) return true;
    report(world_, Row::nonStandardEoc);
    raise(world_, Row::eocExpected);
}

void Contents::endSlowPath(Input& input, bool isIndefinite)
{
    if (!isIndefinite) raise(input.world_, Row::inconsistentLengths);
    if (!input.endOfContents()) raise(input.world_, Row::eocExpected);
}

// ---- Counting elements ----

// Nested lists would each skim the same octets, so the number of headers is bounded; a longer list amortises growing its array.
// Under a memory limit the array always grows, so that the call fails at the element that breaks the limit.
std::uint64_t Input::countToEndOfContents() const
{
    constexpr int mostHeaders = 64;
    if (world_.block->budgets.memoryLimit != noMemoryLimit) return unknownCount;
    Skimmer elements{window()};
    std::uint64_t count = 0;
    for (int headers = 0, depth = 0; headers < mostHeaders && elements.hasHeader(); ++headers) {
        if (elements.identifier() == 0) {
            if (elements.firstLengthOctet() != 0) break;
            if (depth-- == 0) return count;
            elements.skipHeader();
            continue;
        }
        count += depth == 0;
        if (elements.firstLengthOctet() == 0x80 && (elements.identifier() & 0x1F) != 0x1F) {
            ++depth;
            elements.skipHeader();
        } else if (!elements.skipElement()) {
            break;
        }
    }
    return unknownCount;
}

} // namespace vyr::ber::decode

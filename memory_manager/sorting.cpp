#include "memory_manager/sorting.hpp"

#include <algorithm>
#include <bit>
#include <cstring>

#include "memory_manager/failures.hpp"
#include "memory_manager/manager.hpp"

namespace vyr::dmem {
namespace {

constexpr std::size_t startSize = sizeof(std::uint64_t);

// The first octets of a part, most significant first. A short one is padded with 0, as X.690 11.6 compares them.
std::uint64_t startOf(const unsigned char* octets, std::size_t size)
{
    std::uint64_t start = 0;
    if (size >= startSize) {
        std::memcpy(&start, octets, startSize);
        return std::endian::native == std::endian::little ? __builtin_bswap64(start) : start;
    }
    for (std::size_t index = 0; index < size; ++index) start |= std::uint64_t{octets[index]} << (56 - 8 * index);
    return start;
}

// For a component of a SET, where the tag alone decides (X.690 10.3). Of two numbers in the long form (8.1.2.4) the one with
// more octets is the greater, so their count goes in front of them.
std::uint64_t tagKeyOf(const unsigned char* octets, std::size_t size, unsigned ignoredBits)
{
    const std::uint64_t identifier = std::uint64_t{octets[0] & ~ignoredBits} << 56;
    if ((octets[0] & 0x1F) != 0x1F) return identifier;
    std::size_t count = 0;
    while (count + 1 < std::min(size, startSize) && octets[++count] & 0x80) continue;
    return identifier | std::uint64_t{count} << 48 | startOf(octets + 1, count) >> 16;
}

// The octets between two lengths of the output.
unsigned char* octetsBetween(std::uint64_t from, std::uint64_t to, std::span<unsigned char> output, bool backward)
{
    return output.data() + (backward ? output.size() - to : from);
}

// Sorts parts of up to 7 octets, as numbers of 8 with the size last. The numbers take the places of the bounds: a value decoded
// from a short message may have very many such elements.
void orderTiny(std::span<std::uint64_t> bounds, std::span<unsigned char> output, bool backward)
{
    unsigned char* place = octetsBetween(bounds.front(), bounds.back(), output, backward);
    const std::span parts = bounds.subspan(1);
    std::uint64_t from = bounds.front();
    for (std::uint64_t& part : parts) {
        const std::uint64_t to = part;
        part = startOf(octetsBetween(from, to, output, backward), to - from) | (to - from);
        from = to;
    }
    if (backward) std::ranges::reverse(parts); // as they lie in the output
    if (std::ranges::is_sorted(parts)) return;
    std::ranges::sort(parts);
    for (std::uint64_t part : parts)
        for (std::uint64_t size = part & 0xFF; size != 0; --size, part <<= 8) *place++ = static_cast<unsigned char>(part >> 56);
}

} // namespace

void Sorting::clear()
{
    bounds_.clear();
    collections_.clear();
    parts_.clear();
    sorted_.clear();
}

bool Sorting::begin(std::uint64_t length)
{
    if (!collections_.push(bounds_.size())) return false;
    if (bounds_.push(length)) return true;
    collections_.pop();
    return false;
}

// Empty parts are left out of the sort.
bool Sorting::endPart(std::uint64_t length) { return length == bounds_.back() || bounds_.push(length); }

void Sorting::end()
{
    bounds_.resize(collections_.back());
    collections_.pop();
    if (collections_.empty()) clear();
}

bool Sorting::precedes(const Part& a, const Part& b)
{
    if (a.start != b.start) return a.start < b.start;
    const std::size_t common = std::min(a.size, b.size);
    // Compares from the first octet on, so that components of a SET with equal tags still get a deterministic order.
    if (const int difference = std::memcmp(a.octets, b.octets, common)) return difference < 0;
    // A longer part that goes on with zeros equals the shorter one.
    return std::any_of(b.octets + common, b.octets + b.size, [](unsigned char octet) { return octet != 0; });
}

bool Sorting::order(std::span<unsigned char> output, bool backward, unsigned ignoredBits)
{
    const std::span bounds{bounds_.data() + collections_.back(), bounds_.end()};
    const std::size_t count = bounds.size() - 1;
    const std::size_t size = bounds.back() - bounds.front();
    const auto isLong = [](std::uint64_t from, std::uint64_t to) { return to - from >= startSize; };
    if (ignoredBits == 0 && std::ranges::adjacent_find(bounds, isLong) == bounds.end()) {
        orderTiny(bounds, output, backward);
        return true;
    }

    if (!parts_.resize(count)) return false;
    for (std::size_t index = 0; index < count; ++index) {
        const std::size_t partSize = bounds[index + 1] - bounds[index];
        const unsigned char* const octets = octetsBetween(bounds[index], bounds[index + 1], output, backward);
        const std::uint64_t start = ignoredBits != 0 ? tagKeyOf(octets, partSize, ignoredBits) : startOf(octets, partSize);
        parts_[backward ? count - 1 - index : index] = {start, octets, partSize};
    }
    if (std::ranges::is_sorted(parts_, precedes)) return true;

    std::ranges::sort(parts_, precedes);
    if (!sorted_.resize(size)) return false;
    unsigned char* place = sorted_.data();
    for (const Part& part : parts_) place = std::copy_n(part.octets, part.size, place);
    std::memcpy(octetsBetween(bounds.front(), bounds.back(), output, backward), sorted_.data(), size);
    return true;
}

namespace {

void outOfMemory(VyrGlobal& world) { fail(world, Failure::outOfMemory, sizeof(std::uint64_t)); }

} // namespace

unsigned char* sortBegin(VyrGlobal* world, void**, std::uint32_t used, std::uint32_t* size)
{
    Output& output = managerOf(*world).output;
    output.take(used);
    if (!output.sorting.begin(output.length())) outOfMemory(*world);
    return output.nextBlock(*world, *size);
}

unsigned char* sortNext(VyrGlobal* world, void**, std::uint32_t used, std::uint32_t* size)
{
    Output& output = managerOf(*world).output;
    output.take(used);
    if (!output.sorting.endPart(output.length())) outOfMemory(*world);
    return output.nextBlock(*world, *size);
}

// Only the innermost collection can be ended, so it needs no handle of its own.
void* sortFinish(VyrGlobal* world, void* handle, std::uint32_t used)
{
    Output& output = managerOf(*world).output;
    output.take(used);
    if (!output.sorting.endPart(output.length())) outOfMemory(*world);
    return handle;
}

void sortOrder(VyrGlobal* world, void*, int mask)
{
    Output& output = managerOf(*world).output;
    if (!output.sorting.order(output.octets(), output.isBackward(), static_cast<unsigned>(mask))) outOfMemory(*world);
}

unsigned char* sortResume(VyrGlobal* world, void**, void*, std::uint32_t* size)
{
    Output& output = managerOf(*world).output;
    output.sorting.end();
    return output.nextBlock(*world, *size);
}

} // namespace vyr::dmem

#include "fuzz/proportion.hpp"

#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>

#include "core/table/constraint_nodes.hpp"
#include "core/table/kind.hpp"
#include "fuzz/answer.hpp"
#include "fuzz/excuses.hpp"
#include "fuzz/mutations.hpp"

// Defined by the sanitizers' run-time library.
extern "C" [[gnu::weak, gnu::visibility("default")]] int __sanitizer_install_malloc_and_free_hooks(
    void (*)(const volatile void*, std::size_t), void (*)(const volatile void*));

namespace vyr::fuzz {
namespace {

using test::Rules;

// Working memory: to begin with; for each level, which may be a nested call; for each octet, of which each of 64 levels of
// encodings within encodings may keep a copy.
constexpr std::int64_t memoryForCall = 64 * 1024;
constexpr std::int64_t memoryForType = 1024; // the plans, which the first call makes
constexpr std::int64_t memoryForLevel = 8 * 1024;
constexpr std::int64_t memoryForOctet = 200; // an open type of two octets that waits for its key takes about 300
constexpr std::int64_t growth = 4;           // a list that doubles has its old and its new room at once, and then the final one
constexpr std::int64_t freeElements = 1 << 20; // the budget for elements and characters that take no bits

// Processor time, enough for a library with sanitizers and without optimisation.
constexpr double secondsForCall = 1;
constexpr double secondsForOctet = 100e-6;

// What a decode holds of the heap. Under a sanitizer that is all of malloc's; without one only what goes through the
// application's allocation routines, which leaves out the default memory manager's working memory.
struct Heap
{
    static inline std::int64_t held = 0, peak = 0;

    static void watch(VyrGlobal& world)
    {
        static const bool seesMalloc = __sanitizer_install_malloc_and_free_hooks &&
                                       __sanitizer_install_malloc_and_free_hooks(noteAllocation, noteRelease) != 0;
        if (!seesMalloc) vyrSetUserMallocFreeRealloc(&world, allocate, release, resize);
        held = peak = 0;
    }

private:
    static std::int64_t sizeOf(const volatile void* block)
    {
        return static_cast<std::int64_t>(malloc_usable_size(const_cast<void*>(block)));
    }
    static void noteAllocation(const volatile void* block, std::size_t) { peak = std::max(peak, held += sizeOf(block)); }
    static void noteRelease(const volatile void* block) { held -= sizeOf(block); }

    static void* resize(VyrGlobal*, void* block, std::size_t size)
    {
        noteRelease(block);
        void* const resized = std::realloc(block, size);
        noteAllocation(resized ? resized : block, size);
        return resized;
    }
    static void* allocate(VyrGlobal* world, std::size_t size) { return resize(world, nullptr, size); }
    static void release(VyrGlobal*, void* block)
    {
        noteRelease(block);
        std::free(block);
    }
};

struct Cost
{
    Answer answer;
    std::int64_t peak, ofValue, levels;
    double seconds;
};

Cost costOf(const VyrControlTable& table, const Rules& rules, const Trial& trial, std::uint32_t moreFlags = 0)
{
    Decoding decoding{table, rules, trial};
    vyrLinkZlib(&decoding.world);
    Heap::watch(decoding.world);
    const std::clock_t start = std::clock();
    decoding.decode(trial.encoding, moreFlags);
    const std::int64_t withValue = Heap::held;
    const std::int64_t levels = vyrGetMaxNesting(&decoding.world);
    const Answer answer = decoding.discard();
    return {answer, Heap::peak, withValue - Heap::held, levels, static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC};
}

// Under PER and OER. In doubt it may.
bool mayTakeNoBits(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const Bounds<std::uint64_t> bounds = sizeBounds(table, type);
    const bool isFixed = bounds.hasUpper && bounds.lower == bounds.upper;
    const VyrFieldEntry* const fields = table.fields + type.index;
    const auto isEmpty = [&](const VyrFieldEntry& field) {
        return (field.flags & VYR_FIELD_MAY_BE_ABSENT) != 0 || mayTakeNoBits(table, table.types[field.type]);
    };
    switch (kindInfo(type).family) {
        case Family::null: return true;
        case Family::structure:
        case Family::choice: return std::all_of(fields, fields + type.count, isEmpty);
        default: return isFixed;
    }
}

bool hasFreeElements(const VyrControlTable& table, const Rules& rules)
{
    if (rules.has(Rules::hasTags) || rules.has(Rules::isXml)) return false;
    return std::any_of(table.types, table.types + table.typeCount, [&](const VyrTypeEntry& type) {
        const bool hasOneLetter = kindInfo(type).family == Family::characterString && type.count == 1;
        return hasOneLetter || (kindInfo(type).isList() && mayTakeNoBits(table, table.types[type.index]));
    });
}

// The most that one element of any list can take, with all that is behind its pointers.
std::int64_t memoryForElement(const VyrControlTable& table)
{
    constexpr std::int64_t blockHeader = 64;
    std::int64_t sum = 0;
    for (const VyrTypeEntry& type : std::span{table.types, table.typeCount}) sum += type.size + blockHeader;
    return sum;
}

// How many of the first octets decide that an encoding is refused: the others can be anything.
std::int64_t decisiveOctets(const VyrControlTable& table, const Rules& rules, Trial trial, const Answer& refusal)
{
    const std::span<const std::uint8_t> encoding = trial.encoding;
    std::size_t least = 0, most = encoding.size();
    while (least < most) {
        const std::size_t middle = (least + most) / 2;
        std::vector<std::uint8_t> changed(encoding.size(), 0xFF);
        std::copy_n(encoding.begin(), middle, changed.begin());
        trial.encoding = changed;
        if (costOf(table, rules, trial).answer == refusal)
            most = middle;
        else
            least = middle + 1;
    }
    return static_cast<std::int64_t>(most);
}

[[noreturn]] void fail(const char* what, const Rules& rules, const Trial& trial, const Cost& cost)
{
    std::fprintf(stderr, "%s out of proportion, %s: %zu octets take %.2f s and %lld octets, %lld of them for the value\n", what,
                 rules.name, trial.encoding.size(), cost.seconds, static_cast<long long>(cost.peak),
                 static_cast<long long>(cost.ofValue));
    cost.answer.print();
    std::abort();
}

// Inputs that claim or stand for far more octets than they have.
void checkExpansion(const VyrControlTable& table, const Rules& rules, Trial trial, const std::vector<std::uint8_t>& input,
                    std::uint32_t moreFlags)
{
    constexpr std::int64_t allowance = 1 << 20;
    constexpr std::int64_t perOctet = 1100; // of zlib
    if (input.empty()) return;
    trial.encoding = input;
    const Cost cost = costOf(table, rules, trial, moreFlags);
    const std::int64_t expanded = allowance + perOctet * static_cast<std::int64_t>(input.size());
    if (cost.seconds > secondsForCall + 1e-6 * static_cast<double>(expanded)) fail("time", rules, trial, cost);
    if (cost.peak > growth * expanded + memoryForType * table.typeCount) fail("memory", rules, trial, cost);
}

std::vector<std::uint8_t> claimedAsCompressed(std::span<const std::uint8_t> octets)
{
    std::vector<std::uint8_t> input{0x8F, 0xFF, 0xFF, 0xFF, 0x7F}; // 4 GiB
    input.push_back(static_cast<std::uint8_t>(std::min<std::size_t>(octets.size(), 100) + 2));
    input.insert(input.end(), {0x78, 0x9C});
    input.insert(input.end(), octets.begin(), octets.begin() + std::min<std::ptrdiff_t>(std::ssize(octets), 100));
    return input;
}

} // namespace

void checkProportion(const VyrControlTable& table, const Rules& rules, const Trial& given)
{
    Trial trial = given;
    trial.options &= ~(traced | goesOn);
    if (trial.has(compressed)) {
        checkExpansion(table, rules, trial, claimedAsCompressed(trial.encoding), COMPRESS);
        if (rules.has(Rules::isXml)) checkExpansion(table, rules, trial, withEntities(trial.encoding), 0);
    }
    const Cost cost = costOf(table, rules, trial);
    const auto octets = static_cast<std::int64_t>(trial.encoding.size());
    const std::int64_t free = hasFreeElements(table, rules) ? freeElements : 0;
    if (cost.seconds > secondsForCall + secondsForOctet * static_cast<double>(octets + free / 8))
        fail("time", rules, trial, cost);

    const std::int64_t beyondWork = cost.peak - memoryForCall - memoryForType * table.typeCount - memoryForLevel * cost.levels -
                                    memoryForOctet * octets - growth * cost.ofValue;
    if (beyondWork <= 0) return;
    if (cost.answer.code == 0) fail("memory", rules, trial, cost);

    // The value is gone. It had an element for each bit at most; where elements have tags, only for those that were right.
    std::int64_t elements = 8 * octets + free;
    if (rules.has(Rules::hasTags)) elements = decisiveOctets(table, rules, trial, cost.answer) / 2;
    if (beyondWork > growth * elements * memoryForElement(table)) fail("memory", rules, trial, cost);
}

void checkProportionOfEncoding(const Rules& rules, std::size_t octetsDecoded, std::size_t octetsEncoded, double seconds)
{
    // XML writes the names and the layout of what takes two octets in BER, and the DEFAULT values of what takes none.
    constexpr std::size_t allowance = 1 << 20, perOctet = 1000;
    const bool isSmall = octetsEncoded <= allowance + perOctet * octetsDecoded;
    if (isSmall && seconds <= secondsForCall + secondsForOctet * static_cast<double>(octetsDecoded + octetsEncoded)) return;
    std::fprintf(stderr, "encoding out of proportion, %s: %zu octets decoded by BER become %zu in %.2f s\n", rules.name,
                 octetsDecoded, octetsEncoded, seconds);
    std::abort();
}

void checkProportionOfServices(const VyrControlTable& table, const Rules& rules, int pdu,
                               std::span<const std::uint8_t> encoding, std::span<const std::uint8_t> other)
{
    VyrGlobal world;
    if (vyrinit(&world, &table) != 0) std::abort();
    Heap::watch(world);
    const auto decode = [&](std::span<const std::uint8_t> octets) {
        VyrBuf input{static_cast<std::uint32_t>(octets.size()), const_cast<std::uint8_t*>(octets.data())};
        vyrSetEncodingRules(&world, VYR_BER);
        void* value = nullptr;
        int number = pdu;
        return vyrDecode(&world, &number, &input, &value) == 0 ? value : nullptr;
    };
    void* const value = decode(encoding);
    const std::int64_t ofValue = Heap::held;
    void* const same = value ? decode(other) : nullptr;

    const auto measure = [&](const char* what, auto work) { // which returns the octets that it hands out
        const std::int64_t before = Heap::peak = Heap::held;
        const std::clock_t start = std::clock();
        const auto octets = static_cast<std::int64_t>(work());
        const double seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
        const std::int64_t allowed = memoryForCall + memoryForType * table.typeCount +
                                     memoryForLevel * vyrGetMaxNesting(&world) + ofValue + growth * octets +
                                     20 * std::ssize(encoding);
        if (Heap::peak - before <= allowed && seconds <= secondsForCall + 1e-6 * static_cast<double>(ofValue + octets)) return;
        std::fprintf(stderr,
                     "%s out of proportion, %s: %zu octets of BER take %.2f s and %lld octets more than the value's %lld\n",
                     what, rules.name, encoding.size(), seconds, static_cast<long long>(Heap::peak - before),
                     static_cast<long long>(ofValue));
        std::abort();
    };
    if (same) {
        void* copy = nullptr;
        measure("copying", [&] { return vyrCpyValue(&world, pdu, value, &copy) == 0 ? ofValue : 0; });
        if (copy) vyrFreePDU(&world, pdu, copy);
        measure("comparing", [&] { return vyrCmpValue(&world, pdu, value, same) & 0; });
        measure("checking", [&] { return vyrCheckConstraints(&world, pdu, value) & 0; });
        VyrBuf output{};
        measure("printing", [&] { return vyrPrintPDUToBuffer(&world, pdu, value, &output), output.length; });
        vyrFreeBuf(&world, output.value);
        output = {};
        vyrSetEncodingRules(&world, rules.number);
        vyrSetEncodingFlags(&world, rules.flags | AUTOMATIC_ENCDEC | NOCONSTRAIN);
        measure("the length of the encoding", [&] { return vyrDetermineEncodingLength(&world, pdu, value) & 0; });
        measure("encoding", [&] { return vyrEncode(&world, pdu, value, &output), output.length; });
        vyrFreeBuf(&world, output.value);
    }
    for (void* const each : {value, same})
        if (each) measure("freeing", [&] { return vyrFreePDU(&world, pdu, each); });
    vyrterm(&world);
}

} // namespace vyr::fuzz

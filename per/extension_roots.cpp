/*
 * Decides whether a number, or the length of a value, lies in the extension root of a type's
 * constraints. The constraint nodes are walked recursively: lists combine the answers of their
 * nodes, and the value nodes at the bottom compare the number with their bounds. An answer can
 * also be missing, when no constraint applies; the isInRoot functions then say yes, while the two
 * functions outside the namespace return -1, next to 1 and 0. Each question needs a fresh
 * RootTest, since it gathers facts about its walk.
 */
#include "per/extension_roots.hpp"

#include <array>
#include <optional>
#include <utility>

#include "core/primitives/integers.hpp"
#include "core/table/constraint_nodes.hpp"
#include "core/table/kind.hpp"
#include "per/format.hpp"
#include "vyr/flags.h"
#include "vyr/per.h"

namespace vyr::per {
namespace {

// Any number as a huge one, so that signed, unsigned and huge numbers compare with each other.
class Number
{
public:
    // The same 64 bits can mean two numbers: all ones are -1 if signed and the largest 64-bit
    // number if not.
    Number(std::uint64_t bits, bool isSigned) : isSigned_{isSigned} { putBigEndian(octets_.data(), bits, 8); }
    HugeInteger huge() const { return {octets_, isSigned_}; }

private:
    std::array<std::uint8_t, 8> octets_;
    bool isSigned_;
};

class RootTest
{
public:
    using Answer = std::optional<bool>; // nullopt: no constraint applies to the number

    RootTest(const VyrControlTable& table, std::uint32_t compatFlags, const HugeInteger& number)
        : table_{table}, number_{number}, honoursExclusions_{(compatFlags & VYR_COMPAT_EXCLUSIONS_IN_ROOT) != 0}
    {
    }

    Answer of(const VyrTypeEntry& type)
    {
        const Family family = kindInfo(type).family;
        // For types that are not integers, the number is a length, and only what stands inside a
        // size constraint may judge it.
        const bool isLength = family != Family::integer && family != Family::hugeInteger;
        return table_.constraints ? ofList(type, type.constraint, isLength) : std::nullopt;
    }

    // Whether the answer came from one range at most.
    bool wasSimple() const { return valueNodes_ <= 1 && !hasExclusion_; }

private:
    // needsSize: the number is a length, and these nodes constrain the value that has it.
    Answer ofList(const VyrTypeEntry& type, std::size_t first, bool needsSize)
    {
        using enum ConstraintOperator;
        Answer all;
        ConstraintOperator next = marker;
        for (const VyrConstraintNode& node : ConstraintNodes{table_, first}) {
            // An operator stands on the node before the one it joins, so it is kept for the next
            // round. The first node gets marker.
            const ConstraintOperator joint = std::exchange(next, operatorOf(node));
            const bool excludes = joint == except || joint == allExcept;
            // Noted even where exclusions are not honoured, because wasSimple has to know of them.
            hasExclusion_ |= excludes;
            const Answer one = excludes && !honoursExclusions_ ? std::nullopt : ofNode(type, node, needsSize);
            if (!one) continue;
            if (excludes)
                all = all.value_or(true) && !*one;
            else if (!all)
                all = one;
            else if (joint != marker)
                all = joint == intersection ? *all && *one : *all || *one;
        }
        return all;
    }

    Answer ofNode(const VyrTypeEntry& type, const VyrConstraintNode& node, bool needsSize)
    {
        switch (kindOf(node)) {
            case ConstraintKind::singleValue:
            case ConstraintKind::range: return needsSize ? std::nullopt : ofValues(type, node);
            // Inside the size constraint, plain values and ranges apply to the length, hence
            // needsSize turns false.
            case ConstraintKind::size: return needsSize ? ofList(type, indexIn(node), false) : std::nullopt;
            case ConstraintKind::nested: return ofList(type, indexIn(node), needsSize);
            case ConstraintKind::extensible: return indexIn(node) != 0 ? ofList(type, indexIn(node), needsSize) : std::nullopt;
            case ConstraintKind::includedType: {
                const VyrTypeEntry& included = table_.types[indexIn(node)];
                // The included type is passed on as well, since its kind and lenWidth tell how its
                // bounds are stored.
                return ofList(included, included.constraint, needsSize);
            }
            default: return std::nullopt;
        }
    }

    Answer ofValues(const VyrTypeEntry& type, const VyrConstraintNode& node)
    {
        // Counted before any comparison, so the count does not depend on the outcome.
        ++valueNodes_;
        const std::uint8_t* const data = addressIn(node);
        const bool isRange = kindOf(node) == ConstraintKind::range;
        if (type.kind == VYR_KIND_HUGE_INTEGER) {
            // A range holds two pointers to constants, a single value the constant itself. A bound
            // without a constant leaves that side open.
            const auto lower = hugeConstant(type, isRange ? loadPointer(data) : data);
            const auto upper = isRange ? hugeConstant(type, loadPointer(data + sizeof(void*))) : lower;
            return (!lower || number_ >= *lower) && (!upper || number_ <= *upper);
        }
        if (type.lenWidth == 0) return std::nullopt;
        const auto at = [&type](const std::uint8_t* place) {
            return type.kind == VYR_KIND_INTEGER ? Number{static_cast<std::uint64_t>(loadSigned(place, type.lenWidth)), true}
                                                 : Number{loadUnsigned(place, type.lenWidth), false};
        };
        // Both bounds lie side by side: with lenWidth 2, the upper one starts at octet 2. A single
        // value serves as both.
        return number_ >= at(data).huge() && number_ <= at(isRange ? data + type.lenWidth : data).huge();
    }

    const VyrControlTable& table_;
    const HugeInteger number_;
    const bool honoursExclusions_;
    unsigned valueNodes_ = 0;
    bool hasExclusion_ = false;
};

Number numberOf(const VyrTypeEntry& type, std::uint64_t bits) { return {bits, type.kind == VYR_KIND_INTEGER}; }

int answerFor(VyrGlobal* world, const VyrTypeEntry* type, const HugeInteger& number)
{
    const VyrControlTable* const table = tableOf(world);
    const RootTest::Answer answer = table ? RootTest{*table, world->compatFlags, number}.of(*type) : std::nullopt;
    return answer ? *answer : -1;
}

} // namespace

bool isInRoot(const VyrGlobal& world, const VyrTypeEntry& type, const HugeInteger& number)
{
    // Needs walkTable to be set, unlike answerFor, which copes without a table.
    return RootTest{*world.walkTable, world.compatFlags, number}.of(type).value_or(true);
}

bool isInRoot(const VyrGlobal& world, const VyrTypeEntry& type, std::uint64_t number)
{
    return isInRoot(world, type, numberOf(type, number).huge());
}

// Testing the two ends is enough only for a single range. With 1..3 | 7..9, both 2 and 8 pass
// though 5 does not, so anything but a simple answer counts as no.
bool rootHoldsAll(const VyrControlTable& table, const VyrTypeEntry& type, std::uint64_t first, std::uint64_t last)
{
    const auto holds = [&](const Number& number) {
        RootTest test{table, 0, number.huge()};
        return test.of(type).value_or(true) && test.wasSimple();
    };
    return holds(numberOf(type, first)) && holds(numberOf(type, last));
}

} // namespace vyr::per

using namespace vyr;

int inExtensionRoot(VyrGlobal* world, const VyrTypeEntry* type, std::int64_t value)
{
    // For an unsigned type the bits are read as unsigned, so -1 is tested as the largest 64-bit
    // number.
    return type ? per::answerFor(world, type, per::numberOf(*type, static_cast<std::uint64_t>(value)).huge()) : -1;
}

int vyrHugeInExtensionRoot(VyrGlobal* world, const VyrTypeEntry* type, std::uint32_t length, const unsigned char* octets)
{
    return type && octets ? per::answerFor(world, type, {{octets, length}, isSigned(*type)}) : -1;
}

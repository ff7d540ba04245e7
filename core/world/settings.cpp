/*
 * Reads and writes the settings of a world, through two templates that take a pointer to the
 * member. Settings of the world itself need only a world, while those of its block also need the
 * block, which blockOf looks up. A missing record is passed on as null and turned into an error
 * code or a fallback value by set and get. Encoding and decoding flags are adjusted on the way in,
 * so a getter may return other flags than were set.
 */
#include "core/world/settings.hpp"

#include <algorithm>
#include <iterator>
#include <type_traits>

#include "vyr/messages.h"
#include "vyr/settings.h"

namespace vyr {
namespace {

// Most settings are a member of the world or of its block.

template <class Record, class T>
int set(Record* record, T Record::*member, std::type_identity_t<T> value)
{
    // Covers a null world and, through blockOf, a world without a block, so callers need no check
    // of their own.
    if (!record) return VYR_RC_BAD_ARGUMENT;
    record->*member = value;
    return 0;
}

// T comes from the member alone, so the fallback is converted to its type. For a 32-bit unsigned
// member the default is 0xFFFFFFFF, which a caller cannot tell from that value being stored.
template <class Record, class T>
T get(const Record* record, T Record::*member, std::type_identity_t<T> otherwise = static_cast<T>(-1))
{
    return record ? record->*member : otherwise;
}

VyrWorldBlock* blockOf(const VyrGlobal* world) { return world ? world->block : nullptr; }

// Resolves flags that contradict each other. TRAPPING is the older flag, of the opposite sense.
std::uint32_t settleFlags(std::uint32_t flags)
{
    // COMPRESS brings DEFER with it, and strict rules win over VYR_RELAXED if both are given.
    if (flags & COMPRESS) flags |= DEFER;
    if (flags & STRICT_ENCODING_DECODING_RULES) flags &= ~VYR_RELAXED;
    // TRAPPING is derived anew, whatever the caller passed: flags of 0 are stored as TRAPPING
    // alone. Settling flags a second time changes nothing, so a duplicate can pass them through
    // here again.
    return flags & VYR_TRAP_ACCESS_VIOLATIONS ? flags & ~TRAPPING : flags | TRAPPING;
}

// The compatibility flags of each release that vyrSetRuntimeVersion knows.
constexpr std::uint32_t releaseFlags[] = {0, 0x280FF, 0x280FE, 0x28080, 0x28000, 0x20000};

} // namespace

bool rulesLinked(const VyrGlobal& world, std::uint32_t rules)
{
    if (!world.block) return false;
    const auto any = [&](auto... bits) { return (isSet(*world.block, bits) || ...); };
    const bool coder = coderEntries(*world.block, rules).any();
    switch (rules) {
        // The DER or CER bit is enough for BER, but the BER bit does not serve DER or CER.
        case VYR_BER: return coder && any(RulesBit::ber, RulesBit::der, RulesBit::cer);
        case VYR_DER: return coder && any(RulesBit::der);
        case VYR_CER: return coder && any(RulesBit::cer);
        case VYR_PER_ALIGNED:
        // Either PER bit serves both variants, provided there are coder entries. With neither bit
        // set, foreignPer decides alone and the entries do not matter.
        case VYR_PER_UNALIGNED: return any(RulesBit::perAligned, RulesBit::perUnaligned) ? coder : any(RulesBit::foreignPer);
        // As with BER, the stricter form covers the general one: CXER serves XER, not the reverse.
        case VYR_XER: return coder && any(RulesBit::xer, RulesBit::cxer);
        case VYR_CXER: return coder && any(RulesBit::cxer);
        case VYR_EXER: return coder && any(RulesBit::exer);
        case VYR_OER: return coder && any(RulesBit::oer);
        default: return false;
    }
}

} // namespace vyr

using namespace vyr;

int vyrSetEncodingRules(VyrGlobal* world, std::uint32_t rules)
{
    if (!blockOf(world)) return VYR_RC_BAD_ARGUMENT;
    if (rules > VYR_OER || rules == VYR_ECN) return VYR_RC_UNKNOWN_RULES;
    // Stored before the check, so VYR_RC_RULES_NOT_LINKED still leaves the new rules in force. The
    // two earlier errors keep the old ones.
    world->encRules = rules;
    return rulesLinked(*world, rules) ? 0 : VYR_RC_RULES_NOT_LINKED;
}
std::uint32_t vyrGetEncodingRules(VyrGlobal* world) { return get(world, &VyrGlobal::encRules); }

int vyrSetEncodingFlags(VyrGlobal* world, std::uint32_t flags) { return set(world, &VyrGlobal::encFlags, settleFlags(flags)); }
std::uint32_t vyrGetEncodingFlags(VyrGlobal* world) { return get(world, &VyrGlobal::encFlags); }
int vyrSetDecodingFlags(VyrGlobal* world, std::uint32_t flags) { return set(world, &VyrGlobal::decFlags, settleFlags(flags)); }
std::uint32_t vyrGetDecodingFlags(VyrGlobal* world) { return get(world, &VyrGlobal::decFlags); }

int vyrSetFlags(VyrGlobal* world, std::uint32_t flags)
{
    const int result = vyrSetEncodingFlags(world, flags);
    // Fails only for a null world, which the first call has ruled out, so its result can be
    // ignored.
    if (result == 0) vyrSetDecodingFlags(world, flags);
    return result;
}
// Joins both directions, so a flag set for only one of them shows up too. For a null world the
// result is all ones.
std::uint32_t vyrGetFlags(VyrGlobal* world) { return vyrGetEncodingFlags(world) | vyrGetDecodingFlags(world); }

// A new length also resets reportedLength to 0.
int vyrSetDecodingLength(VyrGlobal* world, std::uint32_t length)
{
    set(world, &VyrGlobal::reportedLength, std::uintptr_t{0});
    return set(world, &VyrGlobal::decLength, length);
}
std::uint32_t vyrGetDecodingLength(VyrGlobal* world) { return get(world, &VyrGlobal::decLength); }

int vyrSetCompatibilityFlags(VyrGlobal* world, std::uint32_t flags) { return set(world, &VyrGlobal::compatFlags, flags); }
std::uint32_t vyrGetCompatibilityFlags(VyrGlobal* world) { return get(world, &VyrGlobal::compatFlags); }

int vyrSetRuntimeVersion(VyrGlobal* world, int version)
{
    // Keeps the index inside releaseFlags: version 3 selects 0x28080, version 6 is refused.
    if (version < 0 || version >= std::ssize(releaseFlags)) return VYR_RC_BAD_ARGUMENT;
    return set(world, &VyrGlobal::compatFlags, releaseFlags[version]);
}

int vyrGetRuntimeVersion(VyrGlobal* world)
{
    if (!world) return -1;
    const auto release = std::ranges::find(releaseFlags, world->compatFlags);
    // -2 means that the flags match no known release, as after vyrSetCompatibilityFlags with a
    // mixture of its own. -1 is kept for a null world.
    return release == std::end(releaseFlags) ? -2 : static_cast<int>(release - releaseFlags);
}

std::uint32_t vyrSetPresetDecFlags(VyrGlobal* world, std::uint32_t flags)
{
    set(world, &VyrGlobal::presetDecFlags, static_cast<std::uint16_t>(flags));
    // Returns the argument, not what was stored: of 0x12345 the world keeps 0x2345.
    return flags;
}
// The result for a null world has all 32 bits set, which no value stored by the setter can equal.
std::uint32_t vyrGetPresetDecFlags(VyrGlobal* world) { return world ? world->presetDecFlags : ~std::uint32_t{0}; }

// Works on apiFlags. The member internalFlags, which holds the marks of vyrLinkDer and vyrLinkCer,
// is not touched.
int vyrSetInternalFlags(VyrGlobal* world, std::uint32_t flags) { return set(world, &VyrGlobal::apiFlags, flags); }
std::uint32_t vyrGetInternalFlags(VyrGlobal* world) { return get(world, &VyrGlobal::apiFlags); }

int vyrSetConstructedNestingLimit(VyrGlobal* world, std::uint32_t limit)
{
    return set(blockOf(world), &VyrWorldBlock::constructedNestingLimit, limit);
}
std::uint32_t vyrGetConstructedNestingLimit(VyrGlobal* world)
{
    return get(blockOf(world), &VyrWorldBlock::constructedNestingLimit);
}

int vyrSetSeqSetNestingLimit(VyrGlobal* world, std::uint32_t limit)
{
    return set(blockOf(world), &VyrWorldBlock::seqSetNestingLimit, limit);
}
std::uint32_t vyrGetSeqSetNestingLimit(VyrGlobal* world) { return get(blockOf(world), &VyrWorldBlock::seqSetNestingLimit); }

int vyrSetCheckForMaxNesting(VyrGlobal* world, int on)
{
    return set(blockOf(world), &VyrWorldBlock::recordMaxNesting, on != 0);
}
int vyrGetCheckForMaxNesting(VyrGlobal* world)
{
    const VyrWorldBlock* const block = blockOf(world);
    // Three results: 1 for on, 0 for off, -1 without a block.
    return block ? block->recordMaxNesting != 0 : -1;
}
std::uint32_t vyrGetMaxNesting(VyrGlobal* world) { return get(blockOf(world), &VyrWorldBlock::seqSetDeepest); }

VyrWorldBlock* vyrSetPrintIndent(VyrGlobal* world, std::uint32_t columns)
{
    set(blockOf(world), &VyrWorldBlock::printIndent, columns);
    // There is no error code here: a null result tells the caller that nothing was set.
    return blockOf(world);
}
// Falls back to 0 columns, not to the usual all ones.
std::uint32_t vyrGetPrintIndent(VyrGlobal* world) { return get(blockOf(world), &VyrWorldBlock::printIndent, 0); }

int vyrSetFormatterBufferSize(VyrGlobal* world, std::uint32_t size)
{
    return set(blockOf(world), &VyrWorldBlock::formatterBufferSize, size);
}
std::uint32_t vyrGetFormatterBufferSize(VyrGlobal* world)
{
    return get(blockOf(world), &VyrWorldBlock::formatterBufferSize, 0);
}

VyrGlobal* vyrSetUserFieldCpyCmp(VyrGlobal* world, VyrRoutine copy, VyrRoutine compare)
{
    set(world, &VyrGlobal::userFieldCopy, copy);
    set(world, &VyrGlobal::userFieldCompare, compare);
    return world;
}

VyrGlobal* vyrGetUserFieldCpyCmp(VyrGlobal* world, VyrRoutine* copy, VyrRoutine* compare)
{
    if (!world) return nullptr;
    // Either output may be null if the caller wants only the other routine.
    if (copy) *copy = world->userFieldCopy;
    if (compare) *compare = world->userFieldCompare;
    return world;
}

// Sets nothing and reads none of the further arguments. The code only tells a null world from any
// other.
int vyrSetUserStack(VyrGlobal* world, ...) { return world ? VYR_RC_BAD_REPRESENTATION : VYR_RC_BAD_ARGUMENT; }
int vyrSetTemporaryBuffer(VyrGlobal*, ...) { return VYR_RC_BAD_REPRESENTATION; }

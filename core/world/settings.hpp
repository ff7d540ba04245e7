// Which encoding rules a world can run.
//
// A control table links rules in two steps: it sets their bit, and it calls the link function that stores the entries of their
// coder. BER, DER and CER share one coder, so do the two variants of PER, and XER and CXER.
#pragma once

#include <cstdint>

#include "vyr/settings.h"
#include "vyr/world_block.h"

namespace vyr {

// Bits of the array at VyrWorldBlock.linkedRulesPtr.
enum class RulesBit : int
{
    ber = 0,
    perAligned = 1,
    perUnaligned = 2,
    der = 3,
    xer = 4,
    cxer = 5,
    xerFindsPdus = 6, // a decoder may tell the PDU by the name of the root element
    cer = 7,
    exer = 8,
    foreignPer = 10, // PER that is not coded by an entry of ours
    oer = 12
};

// A bit beyond VyrWorldBlock.linkedRulesCount is not set.
inline bool isSet(const VyrWorldBlock& block, RulesBit bit)
{
    const int number = static_cast<int>(bit);
    if (!block.linkedRulesPtr) return true;
    return number <= block.linkedRulesCount && (block.linkedRulesPtr[number / 32] >> number % 32 & 1) != 0;
}

// The coder of some rules (VyrEncodingRules); either entry is NULL when it is not linked.
struct CoderEntries
{
    VyrEncodeEntry encode = nullptr;
    VyrDecodeEntry decode = nullptr;

    bool any() const { return encode || decode; }
};

inline CoderEntries coderEntries(const VyrWorldBlock& block, std::uint32_t rules)
{
    switch (rules) {
        case VYR_BER:
        case VYR_DER:
        case VYR_CER: return {block.berEncode, block.berDecode};
        case VYR_PER_ALIGNED:
        case VYR_PER_UNALIGNED: return {block.perEncode, block.perDecode};
        case VYR_XER:
        case VYR_CXER: return {block.xerEncode, block.xerDecode};
        case VYR_EXER: return {block.exerEncode, block.exerDecode};
        case VYR_OER: return {block.oerEncode, block.oerDecode};
        default: return {};
    }
}

// The answer that vyrSetEncodingRules gives. False for a world without a block and for rules that don't exist.
bool rulesLinked(const VyrGlobal& world, std::uint32_t rules);

} // namespace vyr

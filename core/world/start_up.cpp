/*
 * Turns raw memory into a usable world. vyrinit wipes it, gets a memory manager and lets setUp
 * allocate the block, check the control table, run the table's own init function, choose the
 * starting rules and build the plan. The order matters, because each step uses what the earlier
 * ones stored. When setUp returns a nonzero code, vyrinit releases what was built so far and
 * passes the code on.
 */
#include <bit>
#include <cstddef>
#include <cstring>
#include <new>

#include "core/base/globals.hpp"
#include "core/memory/manager_loading.hpp"
#include "core/table/per_alphabets.hpp"
#include "core/table/plan.hpp"
#include "core/world/life.hpp"
#include "core/world/settings.hpp"
#include "vyr/flags.h"
#include "vyr/messages.h"
#include "vyr/settings.h"

namespace vyr {
namespace {

constexpr std::uint32_t constructedNestingLimit = 10;
constexpr std::uint32_t seqSetNestingLimit = 64;
constexpr int firstLinkedRulesCount = 4;

// Takes bit numbers, not masks: mask(ber, der) is 1 << 0 | 1 << 3, which is 9.
constexpr std::uint32_t mask(auto... bits) { return ((1u << static_cast<int>(bits)) | ...); }

// BER, PER and DER are available unless the control table's flags say otherwise. The generated code brings a longer array of
// bits (vyrPrivateSetMoreFlags) when the specification uses other rules.
std::uint32_t firstLinkedRules(std::uint16_t tableFlags)
{
    using enum RulesBit;
    // The flags only take bits away. All four bits make 15; VYR_TABLE_NO_BER_PER clears bits 0 and
    // 1 and leaves 12, which is PER unaligned and DER.
    std::uint32_t rules = mask(ber, perAligned, perUnaligned, der);
    if (tableFlags & VYR_TABLE_NO_BER_DER) rules &= ~mask(ber, der);
    if (tableFlags & VYR_TABLE_NO_PER) rules &= ~mask(perAligned, perUnaligned);
    if (tableFlags & VYR_TABLE_NO_BER_PER) rules &= ~mask(ber, perAligned);
    if (tableFlags & VYR_TABLE_NO_BER_PER_DER) rules &= ~mask(ber, perAligned, der);
    return rules;
}

// Rules with a common coder count as one family, so BER with DER is no mixture. The values serve
// as bit numbers in chooseDefaultRules.
enum class Family
{
    ber,
    per,
    foreignPer,
    xer,
    exer,
    oer
};

struct DefaultRules
{
    RulesBit bit;
    VyrEncodingRules rules;
    Family family;
};

// A specification with several families of rules starts with BER when its coder is linked, any other with the first of these
// that is there.
constexpr DefaultRules preference[] = {
    {RulesBit::oer, VYR_OER, Family::oer},
    {RulesBit::ber, VYR_BER, Family::ber},
    {RulesBit::perAligned, VYR_PER_ALIGNED, Family::per},
    {RulesBit::der, VYR_DER, Family::ber},
    {RulesBit::perUnaligned, VYR_PER_UNALIGNED, Family::per},
    {RulesBit::xer, VYR_XER, Family::xer},
    {RulesBit::cxer, VYR_CXER, Family::xer},
    {RulesBit::cer, VYR_CER, Family::ber},
    {RulesBit::exer, VYR_EXER, Family::exer},
    {RulesBit::foreignPer, VYR_PER_ALIGNED, Family::foreignPer},
};

// Collects one bit per family and remembers the first linked row. With OER and BER linked, two
// families are found and BER wins although OER stands first in the table. With PER aligned and
// DER, BER is tried too; if that call refuses it, the first row found, PER aligned, is set.
void chooseDefaultRules(VyrGlobal& world)
{
    const DefaultRules* first = nullptr;
    std::uint32_t families = 0;
    for (const DefaultRules& candidate : preference) {
        if (!isSet(*world.block, candidate.bit)) continue;
        families |= mask(candidate.family);
        if (!first) first = &candidate;
    }
    if (std::popcount(families) > 1 && vyrSetEncodingRules(&world, VYR_BER) == 0) return;
    if (first) vyrSetEncodingRules(&world, first->rules);
}

int setUp(VyrGlobal& world, const VyrControlTable* table)
{
    world.pointerTable = &pointerTbl;
    world.critSect = &libraryLock();
    // The block is allocated through libAlloc and releaseWorld returns it through libFree, so both
    // are fixed before the first allocation.
    world.libAlloc = world.allocHook;
    world.libFree = world.freeHook;
    void* const memory = world.libAlloc(sizeof(VyrWorldBlock));
    if (!memory) return VYR_RC_OUT_OF_MEMORY;
    VyrWorldBlock& block = *new (memory) VyrWorldBlock{};
    world.block = &block;

    if (!table) return VYR_RC_NO_CONTROL_TABLE;
    if (table->version != VYR_TABLE_VERSION) return VYR_RC_VERSION_MISMATCH;
    // Saved before initFunc runs, so vyrterm can return to it whatever print function is set
    // later.
    world.defaultPrintFunc = world.printFunc;
    world.controlTable = table;
    block.ctFlags = table->flags;
    block.linkedRules = firstLinkedRules(table->flags);
    block.linkedRulesPtr = &block.linkedRules;
    block.linkedRulesCount = firstLinkedRulesCount;
    // The first rule bits are in place by now, because initFunc may link more rules. It returns
    // nothing, so its failure shows in firstError. The default rules are chosen after it for the
    // same reason.
    if (table->initFunc) table->initFunc(&world);
    if (world.firstError) return static_cast<int>(world.firstError);

    chooseDefaultRules(world);
    const bool per = isSet(block, RulesBit::perAligned) || isSet(block, RulesBit::perUnaligned);
    if (per && !(table->flags & VYR_TABLE_PER_PREBUILT)) buildPerAlphabets(*table);
    if (!makePlan(world)) return VYR_RC_OUT_OF_MEMORY;
    block.constructedNestingLimit = constructedNestingLimit;
    block.seqSetNestingLimit = seqSetNestingLimit;
    takeAllocHooks(world);
    return 0;
}

} // namespace

void clearWorld(VyrGlobal& world, std::uintptr_t userVar)
{
    // The wipe ends at the member unused; what lies from there on keeps its contents. The caller
    // passes userVar by value, so it survives the wipe.
    std::memset(static_cast<void*>(&world), 0, offsetof(VyrGlobal, unused));
    world.userVar = userVar;
}

} // namespace vyr

using namespace vyr;

int vyrinit(VyrGlobal* world, const VyrControlTable* controlTable)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    clearWorld(*world, _vyrSetGlobalUserVar ? 0 : world->userVar);
    world->encFlags = world->decFlags = TRAPPING;
    if (!switchManager(*world, 0, nullptr)) return VYR_RC_NO_MEMORY_MANAGER;
    const int code = setUp(*world, controlTable);
    if (code) releaseWorld(*world);
    return code;
}

std::uint32_t vyrGetVyrGlobalSize() { return sizeof(VyrGlobal); }

std::uint32_t vyrGetByteOffset(VyrGlobal* world) { return world ? world->byteOffset : ~std::uint32_t{0}; }

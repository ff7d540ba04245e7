// The constraint checker's entry points.
#include <algorithm>

#include "core/base/globals.hpp"
#include "core/base/text_out.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/call/deep_calls.hpp"
#include "core/memory/locked.hpp"
#include "values/constraints/candidate.hpp"
#include "values/constraints/kept.hpp"
#include "values/constraints/met_contents.hpp"
#include "values/constraints/type_walker.hpp"
#include "vyr/compare_copy.h"
#include "vyr/constraints.h"
#include "vyr/link.h"
#include "vyr/open_types.h"

namespace vyr {
namespace {

enum class Functions : bool
{
    all,
    usersOnly
};

// A check of one value, with relation scopes of its own. hasFailed: as for Check.
[[gnu::always_inline]] inline void runCheck(VyrGlobal& world, const CheckedType* types, const CheckedType& type,
                                            const std::uint8_t* place, MetContents& met, std::uint32_t flags,
                                            Functions functions, bool* hasFailed = nullptr, bool isInTable = false)
{
    // checkPdu() sends NULL here even for a type without work, so that it is refused whatever the
    // type.
    if (!place) raise(world, Row::nullInInput);
    // Declared before the Check and so destroyed after it: the Check first releases the scopes it
    // opened, then the surrounding scope becomes current again.
    const Restore scopes{world.currentScope};
    Check check{world, types, met, flags, functions == Functions::usersOnly, hasFailed};
    check.isInTable = isInTable;
    checkValue(check, type, place, place);
}

std::uint32_t flagsOf(const VyrGlobal& world)
{
    // vyrCheckConstraints() takes the second branch: it stores the union of both coders' flags in
    // nestedDecFlags before the check.
    return world.callerIsDecoder == VYR_CALLER_ENCODER ? world.encFlags : world.nestedDecFlags;
}

[[gnu::noinline]] void walkPdu(VyrGlobal& world, const CheckedType* types, const CheckedType& type, const void* value,
                               Functions functions, bool* hasFailed = nullptr)
{
    const Walked place{world, value, static_cast<std::uint32_t>(placeSize(*type.entry))};
    MetContents met{world};
    runCheck(world, types, type, place.at(), met, flagsOf(world), functions, hasFailed);
}

[[gnu::always_inline]] inline void checkPdu(VyrGlobal& world, const CheckedType* types, const VyrTypeEntry* type, int pdu,
                                            const void* value, Functions functions)
{
    if (!type) raise(world, Row::badOpenTypePdu, pdu);
    // types must be the plan of walkTable, since a type's position in that table is its index in
    // the plan. Whoever checks against another table switches walkTable first.
    const CheckedType& checked = types[type - world.walkTable->types];
    if (checked.hasWork || !value) walkPdu(world, types, checked, value, functions);
}

// For a table that is not the running call's.
[[gnu::noinline]] void constrainInTable(VyrGlobal& world, int pdu, const void* value, const VyrControlTable& table,
                                        Functions functions)
{
    const Restore walkTable{world.walkTable, &table};
    const VyrTypeEntry* const type = findPdu(world, table, pdu);
    if (&table == world.controlTable) return checkPdu(world, checkPlanOf(world), type, pdu, value, functions);

    // A user function may come here again, with yet another table.
    KeptByChecker& kept = keptByChecker(world);
    while (kept.foreignPlans.size() > kept.foreignPlansInUse) kept.foreignPlans.pop_back();
    // The count goes up before the plan is added, so a nested call doesn't drop a plan that is
    // being read. Afterwards only the count goes down, and the plan stays until a later call comes
    // by: with 1 in use and 2 kept, that call drops the second.
    const Restore inUse{kept.foreignPlansInUse, kept.foreignPlansInUse + 1};
    const CheckedType* const types = kept.foreignPlans.emplace_back(world, table).make();
    if (!types) raise(world, Row::outOfMemory);
    checkPdu(world, types, type, pdu, value, functions);
}

int constrain(VyrGlobal& world, int pdu, const void* value, const VyrControlTable* given, Functions functions)
{
    // The direct way needs the table to be both the world's own, which checkPlanOf() plans, and
    // the one being walked, by which checkPdu() indexes. They differ when a user function, called
    // during a check against another table, asks for the world's own.
    const VyrControlTable& table = given ? *given : *world.controlTable;
    if (&table != world.controlTable || &table != world.walkTable) [[unlikely]]
        constrainInTable(world, pdu, value, table, functions);
    else
        checkPdu(world, checkPlanOf(world), findPdu(world, table, pdu), pdu, value, functions);
    // A violation doesn't come back here, it is raised; so 0 is the one result.
    return 0;
}

// ---- vyrCheckConstraints ----

struct CodeOfRow
{
    Row row;
    int code;
};

// Inside a coder a violation is one code; here each constraint has its own.
constexpr CodeOfRow codes[] = {
    {Row::memoryFault, VYR_RC_ACCESS_VIOLATION},
    {Row::serializationFailed, VYR_RC_SERIALIZE_FAILED},
    {Row::outOfMemory, VYR_RC_OUT_OF_MEMORY},
    {Row::userConstraintFailed, VYR_RC_USER_CONSTRAINT},
    {Row::singleValueSigned, VYR_RC_SINGLE_SIGNED},
    {Row::singleValueUnsigned, VYR_RC_SINGLE_UNSIGNED},
    {Row::singleValueReal, VYR_RC_SINGLE_REAL},
    {Row::singleValueText, VYR_RC_SINGLE_REAL},
    {Row::singleValueString, VYR_RC_SINGLE_STRING},
    {Row::singleValueOther, VYR_RC_SINGLE_OTHER},
    {Row::singleValue, VYR_RC_SINGLE_STRUCTURED},
    {Row::rangeSigned, VYR_RC_RANGE_SIGNED},
    {Row::rangeUnsigned, VYR_RC_RANGE_UNSIGNED},
    {Row::rangeReal, VYR_RC_RANGE_REAL},
    {Row::rangeText, VYR_RC_RANGE_REAL},
    {Row::sizeOfString, VYR_RC_SIZE_OF_STRING},
    {Row::sizeOfList, VYR_RC_SIZE_OF_LIST},
    {Row::badCharacter, VYR_RC_ALPHABET_CONSTRAINT},
    {Row::absence, VYR_RC_ABSENCE_CONSTRAINT},
    {Row::presence, VYR_RC_PRESENCE_CONSTRAINT},
    {Row::tableConstraint, VYR_RC_TABLE_CONSTRAINT},
    {Row::relationConstraint, VYR_RC_RELATION_CONSTRAINT},
    {Row::relationWithoutUniqueField, VYR_RC_RELATION_CONSTRAINT},
    {Row::notAmongEnumerated, VYR_RC_ENUM_VALUE},
    {Row::typeConstraint, VYR_RC_TYPE_CONSTRAINT},
    {Row::badOpenTypePdu, VYR_RC_BAD_PDU_NUMBER},
    {Row::badObjectIdentifier, VYR_RC_LIMIT_EXCEEDED},
    {Row::nullInInput, VYR_RC_NULL_IN_INPUT},
    {Row::pattern, VYR_RC_PATTERN_CONSTRAINT},
    {Row::patternNotLinked, VYR_RC_PATTERN_NOT_LINKED},
    {Row::badOidIri, VYR_RC_BAD_OID_IRI},
    {Row::badOidIriArc, VYR_RC_BAD_OID_IRI},
};

int codeFor(Row row)
{
    // Several rows may share a code, as rangeReal and rangeText do. A row that isn't listed gets
    // the general code, so a new row needs a line in codes only if callers are to tell it apart.
    const auto* const found = std::ranges::find(codes, row, &CodeOfRow::row);
    return found != std::end(codes) ? found->code : VYR_RC_CONSTRAINT_VIOLATED;
}

// Numbers of the components and elements on the path to the invalid value, outermost first.
void putPath(TextOut& out, const VyrGlobal& world, const VyrFrame* frame)
{
    if (!frame || frame->kind == VYR_FRAME_TOP) {
        out << world.pduNumber;
        return;
    }
    // The recursion reaches the outermost frame before anything is written. For PDU 3, frame 5
    // inside frame 2 inside the top frame gives 3.2.5; a PDU frame, or one with number 0, adds
    // nothing.
    putPath(out, world, frame->parent);
    if (frame->kind != VYR_FRAME_PDU && frame->number != 0) out << '.' << frame->number;
}

void writePath(VyrGlobal& world)
{
    const VyrFrame* const innermost = world.frames;
    const VyrFrame* const start = innermost->kind == VYR_FRAME_TOP ? innermost : innermost->parent;
    free_ext_errMsg(&world);
    TextOut path{world.errMsg};
    putPath(path, world, start);
    if (!path.cut()) return;

    // Rounds up to a multiple of errMsg's size that is above the full length, so there is room to
    // spare even when the length is itself a multiple. If errMsg had 100 octets, 250 characters
    // would get 300, and so would exactly 200.
    const std::size_t size = (path.size() + path.missing()) / sizeof world.errMsg * sizeof world.errMsg + sizeof world.errMsg;
    auto* const grown = static_cast<char*>(world.libAlloc(size));
    world.block->extErrMsg = grown;
    if (!grown) {
        // A path cut short would name the wrong part, so without memory the text is left empty.
        world.errMsg[0] = '\0';
        return;
    }
    TextOut whole{{grown, size}};
    putPath(whole, world, start);
}

int failWithCode(VyrGlobal* world, int row, const void*)
{
    // The path is read from world->frames, so it has to be written before unwind(), which doesn't
    // return.
    if (world->apiFlags & VYR_API_CONSTRAINT_PATHS && world->frames) writePath(*world);
    unwind(codeFor(static_cast<Row>(row)));
}

} // namespace

bool candidateMeetsConstraints(VyrGlobal& world, const VyrTypeEntry& type, const std::uint8_t* value, OnViolation onViolation)
{
    const bool isWholeCheckerLinked = published(pointerTbl.constrain) != nullptr;
    // With neither entry linked every candidate passes. With just the user entry, only user
    // functions are evaluated.
    if (!isWholeCheckerLinked && !world.block->constraintEntry) return true;
    const CheckedType* const types = checkPlanOf(world);
    const CheckedType& checked = types[&type - world.walkTable->types];
    if (!checked.hasWork) return true;

    bool hasFailed = false;
    // Without &hasFailed a violation is raised and doesn't come back, so false is returned only
    // for OnViolation::answerFalse.
    walkPdu(world, types, checked, value, isWholeCheckerLinked ? Functions::all : Functions::usersOnly,
            onViolation == OnViolation::answerFalse ? &hasFailed : nullptr);
    return !hasFailed;
}

void checkContents(Check& check, const Value& openType, int pdu, const void* decoded)
{
    VyrGlobal& world = check.world;
    const VyrTypeEntry* const type = findContentsPdu(world, check.table, pdu);
    if (!type) raise(world, Row::badOpenTypePdu, pdu);
    if (decoded && !check.met.add(pdu, decoded)) return;

    // Messages name the value as a PDU of its own, inside the open type.
    const Restore kind{world.frames->kind, VYR_FRAME_PDU};
    // The current frame is relabelled, no new one is pushed. putPath() leaves out PDU frames, so
    // this number doesn't show in a path.
    const Restore number{world.frames->number, pdu};
    goDeeper(world, [&] {
        // This makes a new Check, so an EXCEPT around the open type has no effect inside. The
        // nullptr has a violation raised even where the outer check only notes its own.
        runCheck(world, check.types, check.types[type - check.table.types], openType.mapped(decoded, placeSize(*type)),
                 check.met, check.flags, check.userFunctionsOnly ? Functions::usersOnly : Functions::all, nullptr,
                 check.isInTable);
    });
}

} // namespace vyr

using namespace vyr;

int vyrConstrain(VyrGlobal* world, int pdu, const void* value, const VyrControlTable* table)
{
    if (!world || !world->errorRoutine)
        return vyrCheckConstraints(world, pdu, value); // outside a call nothing could catch a violation
    return constrain(*world, pdu, value, table, Functions::all);
}

static int vyrUserConstraintEntry(VyrGlobal* world, int pdu, const void* value, const VyrControlTable* table)
{
    // There is no fallback like that of vyrConstrain(), so this needs a running call whose error
    // routine takes the violation.
    return constrain(*world, pdu, value, table, Functions::usersOnly);
}

int vyrCheckConstraints(VyrGlobal* world, int pdu, const void* value)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (!world->block) return VYR_RC_NO_CONTROL_TABLE;
    // Comes before pdu and value are looked at, so for a table without this flag even a NULL value
    // gives 0.
    if (!(world->block->ctFlags & VYR_TABLE_CONSTRAINTS)) return 0;

    static constexpr CallKind kind{Registry::checker, Direction::service, Trap::unlessRefused, failWithCode};
    const Restore caller{world->callerIsDecoder, VYR_CALLER_CHECKER};
    const Restore flags{world->nestedDecFlags, world->encFlags | world->decFlags};
    // The body ends the memory call itself, and runCall() is given the same function. The flag
    // makes a second time do nothing, and likewise a cleanup that comes before beginCall() has
    // returned.
    bool inMemoryCall = false;
    auto endMemoryCall = [&](Call&) {
        if (std::exchange(inMemoryCall, false)) memory::endCall(*world);
    };
    return runCall(
        *world, kind, serviceFlags(*world),
        [&](Call& call) {
            // Set before the check because putPath() starts with pduNumber. A check without a
            // violation leaves errMsg empty.
            if (world->apiFlags & VYR_API_CONSTRAINT_PATHS) {
                world->errMsg[0] = '\0';
                world->pduNumber = pdu;
            }
            memory::beginCall(*world);
            inMemoryCall = true;
            constrain(*world, pdu, value, world->controlTable, Functions::all);
            endMemoryCall(call);
        },
        endMemoryCall);
}

// ---- Linking ----

void vyrLinkConstraint(VyrGlobal* world)
{
    // candidateMeetsConstraints() takes this pointer as the sign that all constraints are to be
    // evaluated; the entry in the world's block alone doesn't tell it so.
    publish(pointerTbl.constrain, vyrConstrain);
    publish(pointerTbl.compareObjects, vyrCmpObjects);
    world->block->constraintEntry = vyrConstrain;
    world->block->freeScopeStack = vyrFreeScopeStack;
}
void vyrLinkConstraintKestrinAware8(VyrGlobal* world) { vyrLinkConstraint(world); }

void vyrLinkUserConstraint(VyrGlobal* world)
{
    // pointerTbl.constrain is left as it is. If vyrLinkConstraint() has set it, candidates are
    // still checked against all constraints, although the block's entry now evaluates user
    // functions only.
    publish(vyrUserConstraintHook, vyrUserConstraintEntry);
    world->block->constraintEntry = vyrUserConstraintEntry;
    world->block->freeScopeStack = vyrFreeScopeStack;
}
void vyrLinkUserConstraintKestrinAware8(VyrGlobal* world) { vyrLinkUserConstraint(world); }

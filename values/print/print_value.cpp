// The entries of the value printer.
#include "vyr/print_value.h"

#include <cstdint>
#include <utility>

#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/manager.hpp"
#include "values/print/value_printer.hpp"

namespace vyr {
namespace {

enum class Heading : std::uint8_t
{
    whole, // value Name ::=
    part   // Name :
};

// Runs the printer in a call of its own and returns that call's result. The printer lives outside
// the functions given to runCall, so both can flush what it has buffered.
int printInCall(VyrGlobal& world, const VyrControlTable& table, const VyrTypeEntry& type, const void* value, Heading heading)
{
    static constexpr CallKind kind{Registry::printer, Direction::service, Trap::unlessRefused, failSilently};
    const Restore depth{world.printDepth};
    ValuePrinter printer{world};
    bool isWalking = false;
    const auto finish = [&] {
        // isWalking is cleared before endValueWalk runs, so the walk is ended at most once even if
        // finish runs twice, and not at all if beginValueWalk did not return.
        if (std::exchange(isWalking, false)) memory::endValueWalk(world, value);
        printer.out().flush();
    };
    return runCall(
        world, kind, serviceFlags(world),
        [&](Call&) {
            world.walkTable = &table;
            const void* const place = memory::beginValueWalk(world, value, static_cast<std::uint32_t>(placeSize(type)));
            isWalking = true;
            if (heading == Heading::part) {
                printer.printNamed(valueIn(world, type, place));
            } else {
                printer.out() << "value " << name_of(type.name) << " ::= ";
                printer.print(valueIn(world, type, place), ValuePrinter::Start::newLine);
                printer.out().endLine();
            }
            finish();
        },
        [&](Call&) { finish(); });
}

// Prints within a running call, which a failure ends.
int printInside(VyrGlobal& world, const VyrControlTable& table, const VyrTypeEntry& type, const void* value)
{
    // The running call may be using another table, which must be back in place when this returns.
    const Restore walkTable{world.walkTable, &table};
    ValuePrinter printer{world};
    const auto size = static_cast<std::uint32_t>(placeSize(type));
    printer.printNamed(valueIn(world, type, memory::readHandlePart(world, nullptr, value, size)));
    printer.out().flush();
    return 0;
}

} // namespace
} // namespace vyr

using namespace vyr;

// A negative number prints a part, -3 that of number 3, and needs VYR_API_NEGATIVE_PDUS. The table
// is checked first, so a null one outranks the other errors.
int printPDU(VyrGlobal* world, int pdu, const void* value, const VyrControlTable* table)
{
    if (!table) return VYR_RC_NO_CONTROL_TABLE;
    const bool isPart = pdu < 0;
    if (!world) return isPart ? VYR_RC_BAD_PDU_NUMBER : VYR_RC_BAD_ARGUMENT;
    if (isPart && !(world->apiFlags & VYR_API_NEGATIVE_PDUS)) return VYR_RC_BAD_PDU_NUMBER;
    // Negating as unsigned avoids signed overflow for the lowest int.
    const int number = isPart ? static_cast<int>(0u - static_cast<unsigned>(pdu)) : pdu;
    const VyrTypeEntry* const type = findContentsPdu(*world, *table, number);
    if (!type) return VYR_RC_BAD_PDU_NUMBER;
    if (!value) return VYR_RC_BAD_ARGUMENT;
    // With errorRoutine set, the part is printed within the call already running, and a failure
    // ends that call; otherwise it gets a call of its own.
    if (isPart && world->errorRoutine) return printInside(*world, *table, *type, value);
    return printInCall(*world, *table, *type, value, isPart ? Heading::part : Heading::whole);
}

// Unlike in printPDU, world and its controlTable must not be null here. An unknown number is
// reported before a null value.
int vyr::printCodedValue(VyrGlobal* world, int pdu, const void* value)
{
    const VyrTypeEntry* const type = findPdu(*world, *world->controlTable, pdu);
    if (!type) return VYR_RC_BAD_PDU_NUMBER;
    return value ? printInCall(*world, *world->controlTable, *type, value, Heading::whole) : VYR_RC_BAD_ARGUMENT;
}

int vyrPrintPDU(VyrGlobal* world, int pdu, const void* value)
{
    // A null table is left to printPDU, but a null world has to be caught before controlTable is
    // read from it.
    return world ? printPDU(world, pdu, value, world->controlTable) : VYR_RC_BAD_ARGUMENT;
}

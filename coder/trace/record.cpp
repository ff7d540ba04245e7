#include "coder/trace/record.hpp"

#include "core/base/errors.hpp"
#include "core/base/globals.hpp"
#include "core/model/components.hpp"
#include "vyr/flags.h"
#include "vyr/print.h"

namespace vyr {
namespace {

TracePrinter printerFor(std::uint32_t rules)
{
    const auto of = [](RulesFamily family) { return published(vyrTracePrinters[static_cast<int>(family)]); };
    switch (rules) {
        case VYR_BER:
        case VYR_DER:
        case VYR_CER: return of(RulesFamily::ber);
        case VYR_PER_ALIGNED:
        case VYR_PER_UNALIGNED: return of(RulesFamily::per);
        case VYR_XER:
        case VYR_CXER: return of(RulesFamily::xer);
        case VYR_EXER: return of(RulesFamily::exer);
        case VYR_OER: return of(RulesFamily::oer);
        default: return nullptr;
    }
}

// The frame that names the innermost value. What an open type holds goes by the name of the open type, which has no record.
const VyrFrame* namingFrame(const VyrGlobal& world)
{
    const VyrFrame* frame = world.frames ? world.frames->parent : nullptr;
    while (frame && frame->kind == VYR_FRAME_PDU && frame->parent && frame->type &&
           kindInfo(*frame->type).family == Family::openType)
        frame = frame->parent;
    return frame;
}

} // namespace

TraceRecord describeValue(const VyrGlobal& world, const VyrTypeEntry& type)
{
    TraceRecord record;
    if (const VyrFrame* const around = namingFrame(world)) {
        record.hidesNumber = around->kind != VYR_FRAME_FIELD;
        record.fieldNumber = static_cast<std::uint32_t>(around->number);
        if (around->field && !record.hidesNumber) record.fieldName = fieldName(*world.walkTable, *around->field);
    }
    if (type.name && !(type.flags & VYR_TYPE_NO_NAME)) record.typeName = name_of(type.name);
    record.kindName = vyr_typename(&type);
    record.isSkipped = type.kind == VYR_KIND_SKIPPED;
    record.countsRoot = (type.flags & VYR_TYPE_ADDITIONS) != 0;
    record.level = world.traceLevel;
    return record;
}

void printTrace(VyrGlobal& world, const TraceRecord& record)
{
    if (world.block->perBufferMode) return;
    const TracePrinter print = printerFor(world.encRules);
    if (!print) raise(world, Row::tracingNotLinked);
    print(&world, &record);
}

void traceValue(VyrGlobal& world, const VyrTypeEntry& type, TraceRecord::About about, std::int64_t value, const char* text)
{
    TraceRecord record = describeValue(world, type);
    record.about = about;
    record.value = value;
    record.text = text;
    printTrace(world, record);
}

void traceTotal(VyrGlobal& world, std::uint64_t length)
{
    printTrace(world, {.about = TraceRecord::About::total, .value = static_cast<std::int64_t>(length)});
}

void printTraceStart(VyrGlobal& world, const TraceRecord& record)
{
    if (record.level != 0) vyrPrint(&world, "%*s", static_cast<int>(2 * record.level), "");
    if (record.fieldName)
        vyrPrint(&world, "%s ", record.fieldName);
    else if (record.fieldNumber != 0 && !record.hidesNumber)
        vyrPrint(&world, "#%d ", static_cast<int>(record.fieldNumber));
}

} // namespace vyr

/*
 * Writes one TraceRecord through vyrPrint: the start of the line, a line for each outer tag, then
 * the names with the value's own tag, and last its text. printBerTrace sorts the tags into outer
 * and own, and printTag writes one with its form and length. Nothing is held between calls, so the
 * record must bring its level, tags and names along.
 */
#include "ber/trace/printer.hpp"

#include "coder/trace/record.hpp"
#include "core/table/tag_lookup.hpp"
#include "vyr/print.h"

namespace vyr::ber {
namespace {

void printTag(VyrGlobal& world, const TracedTag& tag, const char* form)
{
    static constexpr const char* classes[] = {"UNIVERSAL ", "APPLICATION ", "", "PRIVATE "};
    vyrPrint(&world, "tag = [%s%d] %s; length = ", classes[tag.tag >> 14], tagNumber(tag.tag), form);
    if (tag.length < 0)
        vyrPrint(&world, "indef");
    else
        vyrPrint(&world, "%ld", static_cast<long>(tag.length));
}

} // namespace

void printBerTrace(VyrGlobal* world, const void* what)
{
    const TraceRecord& record = *static_cast<const TraceRecord*>(what);
    const bool hasOwnTag = !record.isTagless && !record.tags.empty();
    // The bool subtracts 1 or 0: of two tags the first is outer and the last is printed beside the
    // kind, while a tagless record has both in around.
    const std::span<const TracedTag> around = record.tags.first(record.tags.size() - hasOwnTag);
    const bool isNumbered = record.fieldNumber != 0 && !record.hidesNumber;

    printTraceStart(*world, record);
    if (!around.empty() && isNumbered) vyrPrint(world, ": ");
    int indent = static_cast<int>(2 * record.level);
    for (const TracedTag& tag : around) {
        // Compared by address, so the loop must bind tag by reference.
        const bool isReplaced = record.isImplicit && &tag == &around.back();
        const char* const replaced = record.isPrimitive ? "IMPLICIT primitive" : "IMPLICIT constructed";
        printTag(*world, tag, isReplaced ? replaced : "constructed");
        indent += 2;
        vyrPrint(world, "\n%*s", indent, "");
    }
    if (record.typeName) vyrPrint(world, "%s ", record.typeName);
    if (record.kindName) vyrPrint(world, "%s", record.kindName);
    if (hasOwnTag) {
        if (record.kindName || isNumbered) vyrPrint(world, ": ");
        printTag(*world, record.tags.back(), record.isPrimitive ? "primitive" : "constructed");
    }
    if (*record.text) vyrPrint(world, "\n%*s%s", indent + 2, "", record.text);
    vyrPrint(world, "\n");
}

} // namespace vyr::ber

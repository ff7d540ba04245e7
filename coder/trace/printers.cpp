// The trace lines of PER, and of XER and OER.
#include "coder/trace/record.hpp"
#include "vyr/print.h"

namespace vyr {
namespace {

using About = TraceRecord::About;

// PER counts bits: whole octets, a point, the bits left.
struct Bits
{
    explicit Bits(std::int64_t bits) : octets{static_cast<long>(bits / 8)}, rest{static_cast<long>(bits % 8)} {}

    long octets;
    long rest;
};

void printNames(VyrGlobal& world, const TraceRecord& record)
{
    if (record.typeName) vyrPrint(&world, "%s ", record.typeName);
    if (record.kindName) vyrPrint(&world, "%s", record.kindName);
}

void printEnd(VyrGlobal& world, const TraceRecord& record)
{
    if (*record.text) vyrPrint(&world, "\n%*s%s", static_cast<int>(2 * record.level + 2), "", record.text);
    vyrPrint(&world, "\n");
}

// Prints the records that look the same under all rules. False: the record is not one of them.
bool printCommon(VyrGlobal& world, const TraceRecord& record)
{
    const bool hasFailed = record.value == TraceRecord::failed;
    if (record.about == About::notEncoded) {
        if (!hasFailed) vyrPrint(&world, " [not encoded]");
        return true;
    }
    if (hasFailed) {
        vyrPrint(&world, " [encode/decode error]");
        return true;
    }
    if (record.about == About::index) vyrPrint(&world, " [index = %d]", static_cast<int>(record.value));
    return record.about == About::index;
}

void printFragment(VyrGlobal& world, const TraceRecord& record)
{
    if (record.fragment == -1)
        vyrPrint(&world, "]");
    else
        vyrPrint(&world, " fragment = %d]", record.fragment);
}

void printPerNumber(VyrGlobal& world, const TraceRecord& record)
{
    if (printCommon(world, record)) return;
    const int value = static_cast<int>(record.value);
    const char* const mark = record.isEncoded ? "" : "(not encoded) ";
    switch (record.about) {
        case About::length: {
            const Bits length{record.value};
            vyrPrint(&world, " [length %s= %ld.%ld", mark, length.octets, length.rest);
            return printFragment(world, record);
        }
        case About::count: {
            vyrPrint(&world, " [count %s= %d", mark, value);
            return printFragment(world, record);
        }
        case About::fieldCount: {
            vyrPrint(&world, " [%sfieldcount (not encoded) = %d]", record.countsRoot ? "root " : "", value);
            return;
        }
        default: return;
    }
}

void printXerOerNumber(VyrGlobal& world, const TraceRecord& record)
{
    if (printCommon(world, record)) return;
    const long value = static_cast<long>(record.value);
    switch (record.about) {
        case About::length: vyrPrint(&world, " [length = %ld]", value); return;
        case About::encodedLength: vyrPrint(&world, "encoded [length = %ld]", value); return;
        case About::userLength: vyrPrint(&world, " [user formatted, length = %ld]", value); return;
        default: return;
    }
}

} // namespace

void printPerTrace(VyrGlobal* world, const void* what)
{
    const TraceRecord& record = *static_cast<const TraceRecord*>(what);
    if (record.about == About::total) {
        const Bits length{record.value};
        vyrPrint(world, "Total encoded length = %ld.%ld\n", length.octets, length.rest);
        return;
    }
    printTraceStart(*world, record);
    printNames(*world, record);
    if (!record.isSkipped) printPerNumber(*world, record);
    printEnd(*world, record);
}

void printXerOerTrace(VyrGlobal* world, const void* what)
{
    const TraceRecord& record = *static_cast<const TraceRecord*>(what);
    if (record.about == About::total) {
        vyrPrint(world, "Total encoded length = %ld\n", static_cast<long>(record.value));
        return;
    }
    printTraceStart(*world, record);
    if (record.about != About::encodedLength) printNames(*world, record);
    if (!record.isSkipped) printXerOerNumber(*world, record);
    printEnd(*world, record);
}

} // namespace vyr

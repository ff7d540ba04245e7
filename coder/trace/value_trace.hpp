// The lines that DEBUGPDU prints under OER and XER, in the order of the encoding. The innermost frame is that of the value.
//
//     if (decoder.trace) decoder.trace->leaf(type, 7, "TRUE");
#pragma once

#include <cstdint>

#include "coder/trace/record.hpp"
#include "coder/trace/text.hpp"
#include "core/table/plan.hpp"

namespace vyr {

class ValueTrace
{
public:
    using About = TraceRecord::About;

    explicit ValueTrace(VyrGlobal& world) : text{world}, world_{world} {}

    // A value that holds others. Their lines are indented until close.
    [[gnu::cold, gnu::noinline]] void open(const TypePlan& type, About about, std::uint64_t number)
    {
        print(type, about, number, "");
        ++world_.traceLevel;
    }
    void close() { --world_.traceLevel; }

    // length: of the contents, in octets; for a string it may be that in its own units.
    [[gnu::cold, gnu::noinline]] void leaf(const TypePlan& type, std::uint64_t length, const char* shown)
    {
        print(type, About::length, length, shown);
    }

    TraceText text;

private:
    void print(const TypePlan& type, About about, std::uint64_t number, const char* shown)
    {
        traceValue(world_, *type.entry, about, static_cast<std::int64_t>(number), shown);
    }

    VyrGlobal& world_;
};

} // namespace vyr

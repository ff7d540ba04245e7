// The lines that a decode with DEBUGPDU prints. The innermost frame is that of the value.
//
//     if (decoder.trace) decoder.trace->leaf(type, 7, "TRUE");
#pragma once

#include <cstdint>

#include "coder/trace/record.hpp"
#include "coder/trace/text.hpp"
#include "core/table/plan.hpp"

namespace vyr::xer::decode {

class Trace
{
public:
    using About = TraceRecord::About;

    explicit Trace(VyrGlobal& world) : text{world}, world_{world} {}

    // A value that holds others. Their lines are indented until close.
    void open(const TypePlan& type, About about, std::uint64_t number)
    {
        print(type, about, number, "");
        ++world_.traceLevel;
    }
    void close() { --world_.traceLevel; }

    // length: of the content in the document, or of a string in its units.
    void leaf(const TypePlan& type, std::uint64_t length, const char* shown) { print(type, About::length, length, shown); }

    TraceText text;

private:
    [[gnu::cold, gnu::noinline]] void print(const TypePlan& type, About about, std::uint64_t number, const char* shown)
    {
        traceValue(world_, *type.entry, about, static_cast<std::int64_t>(number), shown);
    }

    VyrGlobal& world_;
};

} // namespace vyr::xer::decode

// The lines that a call with DEBUGPDU prints, in both directions. The innermost frame is that of the value.
//
//     if (encoder.trace) encoder.trace->leaf(type, 1, "TRUE");
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "coder/trace/record.hpp"
#include "coder/trace/text.hpp"
#include "oer/plan.hpp"

namespace vyr::oer {

class Trace
{
public:
    using About = TraceRecord::About;

    explicit Trace(VyrGlobal& world) : world_{world}, text_{world} {}

    // A value that holds others. Their lines are indented until close.
    [[gnu::cold]] void open(const Type& type, About about, std::uint64_t value);
    void close() { --world_.traceLevel; }

    [[gnu::cold]] void leaf(const Type& type, std::uint64_t length, std::string_view text);
    [[gnu::cold]] void number(const Type& type, std::uint64_t length, std::uint64_t number, bool isSigned);
    [[gnu::cold]] void octets(const Type& type, Octets octets);
    [[gnu::cold]] void characters(const Type& type, Octets octets);
    [[gnu::cold]] void wideCharacters(const Type& type, const std::uint8_t* characters, std::uint64_t count);
    [[gnu::cold]] void identifier(const Type& type, Octets contents);

    static void total(VyrGlobal& world, std::uint64_t octets);

    // An error hook: the value that could not be encoded.
    static void failure(VyrGlobal* world);

private:
    void print(const Type& type, About about, std::uint64_t value, const char* text);

    VyrGlobal& world_;
    TraceText text_;
};

} // namespace vyr::oer

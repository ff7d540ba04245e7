// The trace of a BER, DER or CER encoding: each value with its tags and lengths, in the order of the encoding.
//
//     BerTrace trace{world};                    for the length of a call with DEBUGPDU
//
//     trace.begin({type, tags, true});          a SEQUENCE, say: what it holds follows, indented
//     trace.simple({type, tags, false}, value);
//     trace.end(1);                             its length was indefinite
//
// A value's component, element or PDU number is that of the frame around the innermost one (VyrGlobal.frames).
#pragma once

#include <cstdint>
#include <span>

#include "core/model/value.hpp"

namespace vyr {

struct TracedTag
{
    std::uint16_t tag;   // class << 14 | number
    std::int32_t length; // -1: indefinite
};

struct TracedElement
{
    const VyrTypeEntry& type;
    std::span<const TracedTag> tags; // outermost first
    bool constructed;                // the form of the innermost
};

class BerTrace
{
public:
    explicit BerTrace(VyrGlobal& world);
    ~BerTrace();
    BerTrace(const BerTrace&) = delete;
    BerTrace& operator=(const BerTrace&) = delete;

    void begin(const TracedElement& element);
    void end(int endsOfContents); // pairs of octets that closed it

    // A value without others in it, and how many of its elements did not fit.
    void simple(const TracedElement& element, const Value& value, std::uint64_t skipped = 0);

    // An element that is kept encoded, or nothing is kept of.
    void encoding(const TracedElement& element, std::span<const std::uint8_t> octets);
    void skipped(const TracedTag& tag, bool constructed);

private:
    VyrGlobal& world_;
    std::uint32_t level_ = 0;
};

} // namespace vyr

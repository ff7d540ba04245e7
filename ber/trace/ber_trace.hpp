// The trace of a BER, DER or CER encoding: each value with its tags and lengths, in the order of the encoding.
//
//     BerTrace trace{world};                    for the length of a call with DEBUGPDU
//
//     trace.begin({type, tags, true});          a SEQUENCE, say: what it holds follows, indented
//     trace.simple({type, tags, false}, value);
//     trace.end(1);                             its length was indefinite
//
// A value's component, element or PDU number is that of the frame around the innermost one (VyrGlobal.frames).
//
// Definite lengths are written from the end of an encoding to its start. Then lines come in that order too, and are kept:
//
//     BerTrace trace{world, Order::backward};
//     trace.beginParts({type, tags, true});     its lengths are not known yet
//     trace.simple({type, tags, false}, value);
//     trace.endParts({type, tags, true});
//     trace.printKept();
//
// The value in a CONTAINING string is encoded first, by a nested call. Its lines belong below that of the string:
//
//     const Restore outer{BerTrace::around, encoder.trace};
//     const ContainedEncoding contents{...};    its trace hands the lines over in place of printing them
#pragma once

#include <cstdint>
#include <span>

#include "coder/trace/record.hpp"
#include "coder/trace/text.hpp"
#include "core/model/value.hpp"

namespace vyr {

// The most tags of one value that a line shows: far more than any real type has.
inline constexpr std::size_t mostTracedTags = 24;

struct TracedElement
{
    const VyrTypeEntry& type;
    std::span<const TracedTag> tags; // outermost first
    bool constructed;                // the form of the innermost
};

class BerTrace
{
public:
    explicit BerTrace(VyrGlobal& world, Order order = Order::forward);
    BerTrace(const BerTrace&) = delete;
    BerTrace& operator=(const BerTrace&) = delete;

    void begin(const TracedElement& element);
    void end(int endsOfContents); // pairs of octets that closed it

    void beginParts(const TracedElement& element);
    void endParts(const TracedElement& element);

    // A value without others in it, and how many of its elements did not fit.
    void simple(const TracedElement& element, const Value& value, std::uint64_t skipped = 0);

    // An element that is kept encoded, or nothing is kept of.
    void encoding(const TracedElement& element, Octets octets);
    void skipped(const TracedTag& tag, bool constructed);

    void printKept();

    // Of the call around the one that begins, if it keeps its lines.
    [[gnu::tls_model("initial-exec")]] static constinit thread_local BerTrace* around;

private:
    struct Level;
    struct Kept;

    void addWhole(const TracedElement& element, const char* text);
    void printEnd(std::uint32_t level);
    void add(const TracedElement& element, const char* text);
    bool keepsForAround() const
    {
        return around && world_.block->nestedCall && order_ == Order::backward && around->order_ == Order::backward;
    }
    void add(const TraceRecord& record);
    void keep(const TraceRecord& record);
    void enter(const TracedElement& element);
    std::uint32_t leave();

    VyrGlobal& world_;
    const Order order_;
    BerTrace* const around_; // takes the kept lines
    TraceText text_;
    Level* inner_ = nullptr; // of the innermost value that is open
    Kept* kept_ = nullptr;   // the line that came last
};

} // namespace vyr

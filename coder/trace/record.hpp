// The trace record that a call with DEBUGPDU prints for each value that it encodes or decodes.
//
//     TraceText text{world};
//     TraceRecord record = describeValue(world, type);      the innermost frame of the world is the value's
//     record.about = TraceRecord::About::length;
//     record.value = bits;
//     record.text = text.hex(octets);
//     printTrace(world, record);
//
// Each family of encoding rules has its printer in vyrTracePrinters. Those of PER and of XER and OER are here; that of BER,
// which also shows tags, is in ber/trace.
#pragma once

#include <cstdint>
#include <span>

#include "vyr/messages.h"
#include "vyr/world.h"

namespace vyr {

struct TracedTag
{
    std::uint16_t tag;   // class << 14 | number
    std::int32_t length; // -1: indefinite
};

struct TraceRecord
{
    // The meaning of the member `value`.
    enum class About : std::uint8_t
    {
        fieldCount,
        count, // of elements
        index, // of an alternative
        notEncoded,
        length,        // PER: in bits
        total,         // of the whole encoding
        encodedLength, // XER and OER
        userLength     // XER and OER: of what the application has written
    };
    static constexpr std::int64_t failed = -1;

    const char* fieldName = nullptr;
    std::uint32_t fieldNumber = 0;
    bool hidesNumber = false; // PDUs and elements
    const char* typeName = nullptr;
    const char* kindName = nullptr;
    std::uint32_t level = 0;
    const char* text = ""; // the contents, in readable form
    bool isSkipped = false;

    About about = About::notEncoded;
    std::int64_t value = failed;
    std::int32_t fragment = -1;
    bool isEncoded = true;   // length and count: present in the encoding
    bool countsRoot = false; // fieldCount: without additions

    // BER. Outermost first; the last one is the type's own unless isTagless.
    std::span<const TracedTag> tags{};
    bool isTagless = false;
    bool isPrimitive = false;
    bool isImplicit = false; // the last tag replaces that of a stored encoding
};

// Component, type and level of the value whose frame is the innermost.
TraceRecord describeValue(const VyrGlobal& world, const VyrTypeEntry& type);

// Prints a record with the printer of the world's rules. Raises Row::tracingNotLinked when there is none.
void printTrace(VyrGlobal& world, const TraceRecord& record);

// describeValue and printTrace in one, for a record that needs nothing more.
[[gnu::cold]] void traceValue(VyrGlobal& world, const VyrTypeEntry& type, TraceRecord::About about, std::int64_t value,
                              const char* text = "");

// The last line of a trace: the length of the whole encoding, in octets or, for PER, in bits.
void traceTotal(VyrGlobal& world, std::uint64_t length);

// Whether a failure with this code may come from printing itself, so that no trace record must follow it.
constexpr bool forbidsPrinting(int code)
{
    const bool isOfStream = code >= 130 && code <= 150; // the codes for files and sockets
    return code == VYR_RC_SERIOUS_ERROR || code == VYR_RC_CODER_NOT_LINKED || isOfStream;
}

// Prints the start of a trace line: the indentation and the component.
void printTraceStart(VyrGlobal& world, const TraceRecord& record);

// Printers. record: a TraceRecord.
void printPerTrace(VyrGlobal* world, const void* record);
void printXerOerTrace(VyrGlobal* world, const void* record);

} // namespace vyr

// Decodes BER, DER and CER (X.690) into values as the control table describes them.
//
//     decoder.value(type, input.header(), place);
//
// value reads the further tags of a type and calls the reader of its kind (readers.hpp). Readers of SET, SEQUENCE, CHOICE and
// lists call it back for what they hold.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <utility>

#include "ber/decode/input.hpp"
#include "ber/trace/ber_trace.hpp"
#include "coder/decode/value_builder.hpp"
#include "core/base/access.hpp"
#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"
#include "vyr/flags.h"

namespace vyr::ber {

class Decoder;

using Reader = void(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place);

class Decoder : public ValueBuilder
{
public:
    Decoder(VyrGlobal& world, std::uint32_t flags);

    void inputOpened() { isQuick = input.staysInPlace() && memory::plainHandles(world) && !trace; }

    // Decodes a value whose first header has been read. place: where it lies, or the pointer to it; nullptr: it is the whole of
    // a PDU, and its reader makes the block (see root).
    void value(const VyrTypeEntry& type, Header header, std::uint8_t* place);

    // The same for a value whose tags have been read.
    void contents(const VyrTypeEntry& type, Header header, std::uint8_t* place);

    // Decodes a value that stands alone, as the application gets it, and gives its handle.
    void* wholeValue(const VyrTypeEntry& type, Header header);

    // Raises row 104 when a PDU's type does not begin with the tag read, unless IGNORE_PDU_TAG allows it.
    void checkTag(const VyrTypeEntry& type, Header header);

    // The contents of a value that must not be constructed, in one piece. Good until something else is read.
    std::span<const std::uint8_t> primitive(Header header)
    {
        if (header.constructed()) [[unlikely]]
            raise(world, Row::primitiveExpected);
        return input.contents(static_cast<std::uint32_t>(header.length()));
    }

    // Passes over an element whose header has been read.
    void skip(Header header);

    // Calls read with the header of the one element that lies inside an explicit tag (X.690 8.14.2).
    template <class Read>
    void inside(Header header, Read&& read)
    {
        if (!header.constructed()) raise(world, Row::constructedExpected);
        Contents contents{input, header.length()};
        Header inner;
        if (!contents.next(inner)) raiseEmptyTag(header);
        read(inner);
        contents.end();
    }

    // Whether the data of this string or open type become an object of the memory manager.
    bool makesObject(const VyrTypeEntry& type) const
    {
        return (type.flags & VYR_TYPE_OBJECT_HANDLE) != 0 && mayMakeObject(type);
    }

    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }

    const Plan& plan;
    const VyrControlTable& table;
    const VyrTypeEntry* const types;
    const std::uint16_t* const tags;
    const std::uint32_t flags; // of the call
    const bool relaxed;        // forms that are longer than need be pass
    bool isQuick = false;      // the quick way is open, see quick.hpp
    Input input;
    Scratch joined;                         // segments of a string, put together
    const VyrTypeEntry* untagged = nullptr; // the PDU's type, when its tag is not to be looked at

    // ---- Traces: traced.cpp ----

    std::optional<BerTrace> trace;
    std::uint64_t leftOut = 0; // octets of a string that its value has no room for

    // An open type whose value is decoded at once. Otherwise its encoding is shown.
    void traceOpened()
    {
        if (opening_) trace->begin(*std::exchange(opening_, nullptr));
    }
    // An element that is kept encoded in a block of the value.
    [[gnu::cold]] void traceKept(const VyrTypeEntry& type, Header header, void* block, std::uint32_t length);

private:
    [[gnu::cold]] bool mayMakeObject(const VyrTypeEntry& type) const;

    [[noreturn, gnu::cold]] void raiseEmptyTag(Header header);

    // Types with several tags, and all while the trace is on. tags: those that are still to be read.
    static Reader readTagged;
    void behindTags(std::span<const std::uint16_t> tags, const VyrTypeEntry& type, Header header, std::uint8_t* place);

    // The same for a value that is traced. seen: the tags read so far.
    class SeenTags;
    [[gnu::cold]] void traced(std::span<const std::uint16_t> tags, const VyrTypeEntry& type, Header header,
                              std::uint8_t* place);
    void tracedBehind(std::span<const std::uint16_t> tags, SeenTags& seen, const VyrTypeEntry& type, Header header,
                      std::uint8_t* place);
    void tracedRead(const TracedElement& element, Header header, std::uint8_t* place);
    void traceSimple(const TracedElement& element, std::uint8_t* place);

    const TracedElement* opening_ = nullptr;
};

} // namespace vyr::ber

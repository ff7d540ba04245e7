// Decodes BER, DER and CER (X.690) into values, walking by the plan (plan.hpp).
//
//     element      identifier | length | contents
//
//     identifier   cc f nnnnn                             class, form (1: constructed), tag number up to 30
//                  cc f 11111  1nnnnnnn ... 0nnnnnnn      a higher tag number, in base 128
//     length       0nnnnnnn                               short form
//                  1kkkkkkk  k octets                     long form
//                  10000000                               indefinite, constructed only: the contents end with 00 00
//     contents     primitive: the octets of the value
//                  constructed: elements. Those of a SEQUENCE, SET or list; the one inside an explicit tag; a string's segments
//
// Whoever reads a header finds the type that it belongs to, and hands both to the type's routine (readers.hpp):
//
//     const Contents contents = decoder.constructed(header);                in the routine of a SEQUENCE OF
//     while (const Header element = contents.next()) decoder.read(*type.berElement, element, list.next());
//
//     const Octets octets = decoder.primitive(header);                      in that of a simple type
//     store<bool>(Target{decoder, type, place}.at(), octets[0] != 0);
#pragma once

#include <cstdint>
#include <optional>
#include <utility>

#include "ber/decode/input.hpp"
#include "ber/decode/plan.hpp"
#include "ber/trace/ber_trace.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/value_builder.hpp"
#include "core/base/errors.hpp"
#include "vyr/flags.h"

namespace vyr::ber::decode {

// Reads the tags of a type one by one, then its contents. For types with more than two tags, for deferred types with more than
// one, and for every value of a traced call.
[[gnu::cold]] Reader readAllTags;

class Decoder : public ValueBuilder
{
public:
    Decoder(VyrGlobal& world, std::uint32_t flags)
        : ValueBuilder{world},
          table{*world.walkTable},
          flags{flags},
          input{world},
          joined{world},
          types_{typesOf(world)},
          depth_{world.block->seqSetDepth},
          outerDepth_{depth_},
          checksFromDepth_{world.block->recordMaxNesting ? 0 : world.block->seqSetNestingLimit - 1}
    {
        if (world.internalFlags & VYR_IF_TRACING) trace.emplace(world);
    }
    ~Decoder() { depth_ = outerDepth_; } // a failure skips ascend

    // header: the first of the value.
    void read(const Type& type, Header header, std::uint8_t* place)
    {
        if (trace) [[unlikely]]
            return readAllTags(*this, type, header, place);
        type.read(*this, type, header, place);
    }

    // A value that stands alone, as the application gets it; the result is its handle.
    void* readWhole(const Type& type, Header header)
    {
        return wholeValue(type, [&](std::uint8_t* place) { read(type, header, place); });
    }

    // Raises Row::pduTagMismatch when a PDU's type does not begin with the tag read, unless IGNORE_PDU_TAG allows it.
    void checkTag(const Type& type, Header header) const
    {
        if (header.tag() != type.outermostTag && type.outermostTag != 0 && !has(IGNORE_PDU_TAG))
            raise(world, Row::pduTagMismatch, Detail::tag(header.tag(), type.outermostTag));
    }

    // Around the contents of a SEQUENCE, SET, list or CHOICE. Raises Row::seqSetNesting beyond the nesting limit.
    void descend()
    {
        if (depth_ >= checksFromDepth_) [[unlikely]]
            checkNesting();
        ++depth_;
    }
    void ascend() { --depth_; }

    // The contents of a value that must not be constructed, in one piece. Valid until something else is read.
    Octets primitive(Header header)
    {
        if (header.constructed()) [[unlikely]]
            raise(world, Row::primitiveExpected);
        return input.contents(header.length());
    }

    [[gnu::always_inline]] Contents constructed(Header header)
    {
        if (!header.constructed()) [[unlikely]]
            raise(world, Row::constructedExpected);
        return {input, header};
    }

    // Calls read with the header of the one element inside an explicit tag (X.690 8.14.2).
    template <class Read>
    [[gnu::always_inline]] void insideTag(Header header, Read&& read)
    {
        const Contents contents = constructed(header);
        const Header inner = contents.next();
        if (!inner) raiseEmptyTag(header);
        read(inner);
        contents.end();
    }

    // Passes over an element whose header has been read.
    void skip(Header header);

    // Whether the data of this string or open type become an object of the memory manager.
    bool makesObject(const Type& type) const { return type.mayBeObject && allowsObject(type); }

    const Type& typeOf(const VyrTypeEntry& entry) const { return types_[&entry - table.types]; }
    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }
    bool isRelaxed() const { return (world.internalFlags & VYR_IF_RELAXED) != 0; } // needlessly long forms pass

    const VyrControlTable& table;
    const std::uint32_t flags; // of the call
    Input input;
    Scratch joined;                 // the segments of a constructed string
    const Type* untagged = nullptr; // the PDU's type under IGNORE_PDU_TAG

    // ---- Traces: tags.cpp ----

    std::optional<BerTrace> trace;
    std::uint64_t leftOut = 0;               // octets of a string that its value has no room for
    const TracedElement* openType = nullptr; // whose line waits until it is known whether its contents are decoded

    // The open type's contents are decoded at once. Otherwise the trace shows their encoding.
    void traceOpened()
    {
        if (openType) trace->begin(*std::exchange(openType, nullptr));
    }
    // An element that is kept encoded in a block of the value.
    [[gnu::cold]] void traceKept(const VyrTypeEntry& type, Header header, void* block, std::uint32_t length);

private:
    [[gnu::cold]] bool allowsObject(const Type& type) const;
    [[gnu::cold, gnu::noinline]] void checkNesting() const { const NestedStructure nested{world}; }
    [[noreturn, gnu::cold]] void raiseEmptyTag(Header header) const;

    const Type* const types_;
    std::uint32_t& depth_; // the world's
    const std::uint32_t outerDepth_;
    const std::uint32_t checksFromDepth_; // less deep, no limit is near and no depth is recorded
};

inline TracedTag tracedTag(Header header) { return {header.tag(), static_cast<std::int32_t>(header.length())}; }

} // namespace vyr::ber::decode

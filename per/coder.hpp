// The state that the PER encoder and decoder share, and their trace.
#pragma once

#include <cstdint>
#include <optional>

#include "coder/trace/record.hpp"
#include "coder/trace/text.hpp"
#include "core/base/undo.hpp"
#include "per/plan.hpp"
#include "vyr/flags.h"

namespace vyr {
struct RealContents;
}

namespace vyr::per {

// The lines that DEBUGPDU prints. Each is about the value whose frame is the innermost; the frames around it give its level.
class Trace
{
public:
    // The bits of a value itself, without length and padding.
    struct Field
    {
        std::uint64_t bits = 0;
        bool hasLength = false;
    };

    explicit Trace(VyrGlobal& world) : text{world}, world_{world} {}

    void value(const Type& type, Field field, const char* shown, std::int32_t fragment = -1) const;
    void number(const Type& type, Field field, std::uint64_t number);
    void string(const Type& type, Field field, const Fragment& fragment, const std::uint8_t* data);
    void encoding(const Type& type, Octets octets) { value(type, {8 * std::uint64_t{octets.size()}, true}, text.hex(octets)); }
    void real(const Type& type, Octets octets, const RealContents& contents);
    void structure(const Type& type, TraceRecord::About about, std::uint64_t number) const;
    void elements(const Type& type, const SizeRule& rule, const Fragment& fragment) const;
    void skipped(const Type& type) const;

    static void failure(VyrGlobal& world);
    static std::uint32_t level(const VyrGlobal& world);

    TraceText text;

private:
    VyrGlobal& world_;
};

class Coder
{
public:
    Coder(VyrGlobal& world, std::uint32_t flags)
        : world{world}, flags{flags}, isAligned{world.encRules != VYR_PER_UNALIGNED}, types_{typesOf(world, isAligned)}
    {
        if (has(DEBUGPDU)) trace.emplace(world);
    }
    Coder(const Coder&) = delete;
    Coder& operator=(const Coder&) = delete;

    const Type& typeOf(const VyrTypeEntry& entry) const { return types_[&entry - world.walkTable->types]; }
    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }
    bool isCompatible(std::uint32_t compatFlag) const { return (world.compatFlags & compatFlag) != 0; }

    // The alphabet of a string of this size; nullptr: its characters are sent as they are.
    const Alphabet* alphabetOf(const Type& type, const SizeRule& rule) const;
    bool ignoresAlphabet(const SizeRule& rule) const
    {
        return rule.isOutsideRoot && isCompatible(VYR_COMPAT_NO_ALPHABET_OUTSIDE_ROOT);
    }

    VyrGlobal& world;
    const std::uint32_t flags;
    const bool isAligned;
    Trace::Field lastNumber;
    std::optional<Trace> trace;

private:
    const Type* const types_;
};

// Routines that are linked one by one (REAL, the time types) take nothing but the world. They find their work at
// VyrGlobal.perFrames, which is nullptr at all other times.
template <class Work, class Routine, class... Arguments>
void callLinked(VyrGlobal& world, Work& work, Routine* routine, Arguments... arguments)
{
    const Restore current{world.perFrames, &work};
    routine(&world, arguments...);
}

template <class Work>
Work* linkedWork(VyrGlobal* world)
{
    return world ? static_cast<Work*>(world->perFrames) : nullptr;
}

} // namespace vyr::per

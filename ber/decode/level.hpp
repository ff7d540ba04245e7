// One level of nesting: the contents of a SEQUENCE, SET or list.
//
//     Level level{decoder, header};
//     NoUnwind<Frame> part{decoder.world, VYR_FRAME_FIELD};
//     while (const Header element = level.next(*part)) {
//         part->enter(component);
//         decoder.read(*component.ber, element, value + component.offset);
//     }
//     part.end();
//     level.leave();
//
// A function with a destructor to run costs a failure thousands of instructions of unwinding, and a sender chooses how many
// there are. So levels have none: after a failure the call resets the world's frames, and ~Decoder the depth.
#pragma once

#include <cstdint>
#include <utility>

#include "ber/decode/readers.hpp"
#include "coder/decode/relations.hpp"
#include "core/call/frame.hpp"

namespace vyr::ber::decode {

// A scope guard that is destroyed by end() and by nothing else. For guards whose work a failure makes needless.
template <class Guard>
class NoUnwind
{
public:
    template <class... Arguments>
    [[gnu::always_inline]] explicit NoUnwind(Arguments&&... arguments) : guard_{std::forward<Arguments>(arguments)...}
    {
    }
    ~NoUnwind() {}

    Guard& operator*() { return guard_; }
    Guard* operator->() { return &guard_; }
    void end() { guard_.~Guard(); }

private:
    union
    {
        Guard guard_;
    };
};

class Level
{
public:
    // Raises Row::seqSetNesting beyond the nesting limit.
    [[gnu::always_inline]] Level(Decoder& decoder, Header header) : decoder_{decoder}, contents_{enter(decoder, header)} {}

    // The header of the next element; none at the end. part: the frame of the components or elements.
    [[gnu::always_inline]] Header next(Frame& part) const
    {
        return contents_.next([&] { return nextSlowPath(decoder_, contents_.isIndefinite(), part); });
    }

    void leave() { decoder_.ascend(); }

private:
    [[gnu::always_inline]] static Contents enter(Decoder& decoder, Header header)
    {
        decoder.descend();
        return decoder.constructed(header);
    }

    // A message about a header names the enclosing value, not the component before it.
    [[gnu::noinline]] static Header nextSlowPath(Decoder& decoder, bool isIndefinite, Frame& part)
    {
        NoUnwind<OutsideParts> outside{part};
        const Header header = Contents::nextSlowPath(decoder.input, isIndefinite);
        outside.end();
        return header;
    }

    Decoder& decoder_;
    Contents contents_;
};

// ---- A SEQUENCE, SET or CHOICE that is held through a pointer, or is a scope of component relations ----

inline bool needsScope(const Type& type) { return type.isPointer || RelationScope::isNeeded(*type.entry); }

template <Reader* readInPlace>
[[gnu::noinline]] void readInGuardedScope(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Target target{decoder, type, place};
    const RelationScope scope{decoder.world, *type.entry};
    readInPlace(decoder, type, header, target.at());
}

// A block needs no unlocking after a failure when handles are addresses.
template <Reader* readInPlace>
void readInScope(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    if (RelationScope::isNeeded(*type.entry) || decoder.isMapped)
        return readInGuardedScope<readInPlace>(decoder, type, header, place);
    NoUnwind<Target> target{decoder, type, place};
    readInPlace(decoder, type, header, target->at());
    target.end();
}

template <Reader* readInPlace>
Reader* scoped(const Type& type)
{
    return needsScope(type) ? readInScope<readInPlace> : readInPlace;
}

} // namespace vyr::ber::decode

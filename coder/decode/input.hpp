// The octets that a decoder reads: a window over the memory manager's blocks.
//
//     const std::uint8_t first = input.octet();
//     const auto octets = input.contents(length);       in one piece, however many blocks they lie in
//
//     const Narrowed inside{input, length};             nothing reads beyond these octets until the scope ends
//     ...
//     if (input.left() != 0) ...
//
// The window is what is left of the current block, and no more of it than the innermost length allows. Reads inside it are
// inline and cost one comparison; moving to the next block and the end of the input are out of line. Nothing is allocated for
// octets that have not arrived.
//
// A decoder that keeps a cursor of its own (for bits, or for runs of text) takes window(), and calls continueAt before it
// refills, fails or lends the input.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

#include "coder/decode/decoder_input.hpp"
#include "coder/scratch.hpp"
#include "core/base/errors.hpp"
#include "vyr/world.h"

namespace vyr {

class Input
{
public:
    // overrun: the row for reading beyond a length. The end of the input itself is Row::endOfInput.
    explicit Input(VyrGlobal& world, Row overrun = Row::inconsistentLengths)
        : world_{world}, overrun_{overrun}, gathered_{world}
    {
    }
    // For octets in memory, which need no opening. overrun also tells of their end.
    Input(VyrGlobal& world, Row overrun, Octets octets) : Input{world, overrun}
    {
        at_ = block_ = octets.data();
        end_ = blockEnd_ = at_ + octets.size();
        beyond_ = 0;
    }
    ~Input()
    {
        if (isOpen_) closeAfterFailure();
    }
    Input(const Input&) = delete;
    Input& operator=(const Input&) = delete;

    // handle, length: the application's octets or marked object. close sets *handle to the unread rest, and returns the number
    // of octets left, or -1 when that is unknown.
    void open(void* handle, std::uint32_t length);
    std::int32_t close(void** handle);
    bool isOpen() const { return isOpen_; }

    // ---- Reading ----

    std::uint8_t octet()
    {
        if (at_ == end_) [[unlikely]]
            refill();
        return *at_++;
    }

    // The next octets in one piece. Valid until something else is read.
    Octets contents(std::uint32_t length)
    {
        if (length > ahead()) [[unlikely]]
            return gather(length);
        at_ += length;
        return {at_ - length, length};
    }

    void skip(std::uint32_t length)
    {
        if (length > ahead()) [[unlikely]]
            return skipFar(length);
        at_ += length;
    }

    // Appends the next octets to scratch. length is untrusted: it may exceed what the input holds.
    void collect(Scratch& scratch, std::uint32_t length);

    // For an empty window: moves to the next block, or ends the call. tryRefill returns false instead. Both may block on a
    // pipe, so ask only for octets that the message needs.
    [[gnu::cold]] void refill();
    [[gnu::cold]] bool tryRefill();

    // ---- The position ----

    Octets window() const { return {at_, end_}; }
    std::size_t ahead() const { return static_cast<std::size_t>(end_ - at_); }
    void continueAt(const std::uint8_t* at) { at_ = at; } // in the window, or in what has been read of its block

    // The octets are the application's own, all of them in one piece.
    bool staysInPlace() const { return staysInPlace_; }
    bool isInBlock(const std::uint8_t* octets, std::size_t size) const
    {
        return static_cast<std::size_t>(blockEnd_ - octets) >= size;
    }
    std::uint64_t position() const { return blockStartsAt_ + static_cast<std::uint64_t>(at_ - block_); }

    // Octets up to the end of the innermost length, whether the input holds them or not.
    std::uint64_t left() const { return ahead() + beyond_; }

    // ---- For the memory manager ----

    // Moves the next octets, or octets noted before, into one of its objects. *object: nullptr at first.
    void moveTo(void** object, std::uint32_t length);
    void addTo(void** object, Octets octets);

    // Lends the input to code that reads it through the memory manager: calls use(handle, size, position) for the current
    // block. use updates the three, and returns the address of the current block, or nullptr when that has not changed.
    template <class Use>
    void lend(Use&& use)
    {
        beginLending();
        endLending(static_cast<const std::uint8_t*>(use(&handle_, &blockSize_, &lentPosition_)));
    }

protected:
    friend class Narrowed;

    static constexpr std::uint64_t unlimited = INT64_MAX;

    // narrow returns how many octets of the enclosing length follow this one; pass that to widen.
    std::uint64_t narrow(std::size_t length)
    {
        const std::size_t inWindow = ahead();
        if (length > inWindow) [[unlikely]]
            return narrowFar(length);
        const std::uint64_t behind = inWindow - length + beyond_;
        end_ = at_ + length;
        beyond_ = 0;
        return behind;
    }
    bool widenInBlock(std::uint64_t behind)
    {
        if (beyond_ != 0 || behind > static_cast<std::size_t>(blockEnd_ - end_)) return false;
        end_ += behind;
        return true;
    }
    void widen(std::uint64_t behind)
    {
        if (!widenInBlock(behind)) setLeft(left() + behind);
    }
    [[gnu::cold]] std::uint64_t narrowFar(std::uint64_t length);

    void setLeft(std::uint64_t left)
    {
        const auto inBlock = static_cast<std::uint64_t>(blockEnd_ - at_);
        const std::uint64_t readable = left < inBlock ? left : inBlock;
        end_ = at_ + readable;
        beyond_ = left - readable;
    }

    // The window, and what follows it up to the end of the innermost length.
    const std::uint8_t* at_ = nullptr;
    const std::uint8_t* end_ = nullptr;
    const std::uint8_t* blockEnd_ = nullptr;
    std::uint64_t beyond_ = unlimited;

    // Where the PDU says that it ends. Reading beyond that has a row of its own.
    std::uint64_t pduEndsAt_ = unlimited;
    VyrGlobal& world_;

private:
    [[gnu::cold]] void closeAfterFailure() noexcept;
    [[gnu::cold]] Octets gather(std::uint32_t length);
    [[gnu::cold]] void skipFar(std::uint32_t length);
    void requireLeft(std::uint64_t length);

    // If the code that borrowed the input failed, its position is in lentPosition_.
    std::uint32_t blockPosition() const { return isLent_ ? lentPosition_ : static_cast<std::uint32_t>(at_ - block_); }
    void beginLending();
    void endLending(const std::uint8_t* block);

    // Sets the window within the current block.
    void useBlock(std::uint32_t position, std::uint64_t left)
    {
        at_ = block_ + position;
        blockEnd_ = block_ + blockSize_;
        setLeft(left);
    }

    // The block that the window lies in. Positions count from the start of the input.
    const std::uint8_t* block_ = nullptr;
    std::uint32_t blockSize_ = 0;
    std::uint64_t blockStartsAt_ = 0;

    void* handle_ = nullptr;
    std::uint32_t lentPosition_ = 0;
    Row overrun_;
    bool isLent_ = false;
    bool isOpen_ = false;
    bool hasEnded_ = false;
    bool staysInPlace_ = false;
    Scratch gathered_;
};

[[gnu::always_inline]] inline void Input::open(void* handle, std::uint32_t length)
{
    handle_ = handle;
    blockSize_ = length;
    isOpen_ = true;
    hasEnded_ = false;
    at_ = block_ = openDecoderInput(world_, &handle_, &blockSize_);
    staysInPlace_ = block_ == handle && blockSize_ == length;
    end_ = blockEnd_ = block_ + blockSize_;
    beyond_ = unlimited - blockSize_;
}

[[gnu::always_inline]] inline std::int32_t Input::close(void** handle)
{
    isOpen_ = false;
    const std::int32_t left = closeDecoderInput(world_, &handle_, blockPosition());
    *handle = handle_;
    return left;
}

// Limits the input to a length that the encoding states. A length beyond the enclosing one is refused at once.
class Narrowed
{
public:
    Narrowed(Input& input, std::uint32_t length) : Narrowed{input, length, input.overrun_} {}

    // overrun: the row for reading beyond these octets.
    Narrowed(Input& input, std::uint32_t length, Row overrun)
        : input_{input}, behind_{input.narrow(length)}, outerOverrun_{std::exchange(input.overrun_, overrun)}
    {
    }
    ~Narrowed()
    {
        input_.widen(behind_);
        input_.overrun_ = outerOverrun_;
    }
    Narrowed(const Narrowed&) = delete;
    Narrowed& operator=(const Narrowed&) = delete;

private:
    Input& input_;
    const std::uint64_t behind_;
    const Row outerOverrun_;
};

} // namespace vyr

#include "core/convert/stream.hpp"

#include <algorithm>
#include <span>
#include <utility>

#include "core/call.hpp"
#include "core/convert/faults.hpp"
#include "core/memory.hpp"
#include "core/undo.hpp"
#include "vyr/memory.h"

namespace vyr {
namespace {

using Octets = std::span<const std::uint8_t>;

[[noreturn]] void fail(VyrGlobal& world, ConversionFault fault) { unwind(reportConversion(world, fault, world.octetCount)); }

class StreamInput
{
public:
    StreamInput(VyrGlobal& world, const DataPlace& from)
        : world_{world}, handle_{from.buffer.value}, left_{from.buffer.length}, kind_{from.kind}
    {
    }

    // The first block, then the next; empty at the end.
    Octets next()
    {
        if (kind_ == VYR_FILE) return nextOfFile();
        if (left_ == 0) return {};
        const Octets block = kind_ == VYR_OBJECT_NONE ? Octets{static_cast<std::uint8_t*>(handle_), left_} : fetch();
        const std::size_t size = std::min<std::size_t>(block.size(), left_);
        left_ -= static_cast<std::uint32_t>(size);
        return block.first(size);
    }

    void close()
    {
        if (std::exchange(isOpen_, false)) memory::closeDecoderInput(world_, &handle_, 0);
    }

private:
    // A manager may report the end of a file like a failure.
    Octets nextOfFile()
    {
        Octets block;
        const int code = attempt([&] { block = fetch(); });
        if (code == 0) return block;
        if (code != VYR_RC_INPUT_TOO_SHORT && code != VYR_RC_BEYOND_INPUT_FILE) unwind(code);
        world_.errMsg[0] = '\0';
        return {};
    }

    Octets fetch()
    {
        std::uint32_t size = 0;
        if (isOpen_) {
            const std::uint8_t* const block = memory::nextInputBlock(world_, &handle_, &size);
            return {block, size};
        }
        isOpen_ = true; // to be closed also when opening fails
        const Restore flags{world_.decFlags, world_.decFlags | SMART_POINTER};
        size = left_;
        const std::uint8_t* const block = memory::openDecoderInput(world_, &handle_, &size);
        return {block, size};
    }

    VyrGlobal& world_;
    void* handle_;
    std::uint32_t left_; // octets; of no meaning for a file
    int kind_;
    bool isOpen_ = false;
};

// Goes into the buffer that the caller gives, or a new one, or piece by piece to the memory manager.
class StreamOutput
{
public:
    StreamOutput(VyrGlobal& world, const DataPlace& to)
        : world_{world},
          buffer_{to.buffer},
          room_{to.buffer.value ? to.buffer.length : 0},
          isObject_{to.kind != VYR_OBJECT_NONE}
    {
    }

    // mostOctets bounds the result; 0: nobody knows.
    void begin(std::uint64_t mostOctets)
    {
        if (isObject_ || mostOctets == 0) return beginObject();
        if (room_ != 0) return setBlock(buffer_.value, room_);
        if (world_.blockSize != 0 && mostOctets > world_.blockSize) fail(world_, ConversionFault::blockSizeTooSmall);
        if (mostOctets <= UINT32_MAX) made_ = vyrMalloc(&world_, static_cast<std::size_t>(mostOctets));
        if (!made_) fail(world_, ConversionFault::outOfMemory);
        setBlock(made_, static_cast<std::uint32_t>(mostOctets));
    }

    void operator()(std::uint8_t octet)
    {
        while (next_ == end_) makeRoom();
        *next_++ = octet;
    }

    void finish()
    {
        void* result = made_;
        std::uint32_t length = used();
        if (isOpen_) {
            length = memory::finishOutput(world_, &handle_, length, 1);
            isOpen_ = false;
            result = handle_;
        } else if (made_ && length == 0) {
            vyrFree(&world_, std::exchange(result, nullptr));
        }
        made_ = nullptr;
        buffer_.length = length;
        if (!isGiven()) buffer_.value = static_cast<std::uint8_t*>(result);
    }

    // Undoes all after a failure.
    void abandon()
    {
        if (!isGiven()) buffer_ = {};
        if (made_) vyrFree(&world_, std::exchange(made_, nullptr));
        if (!std::exchange(isOpen_, false)) return;
        memory::discardOutput(world_);
        memory::finishOutput(world_, &handle_, 0, 0);
    }

private:
    bool isGiven() const { return isObject_ || room_ != 0; }

    void beginObject()
    {
        const Restore flags{world_.decFlags, world_.decFlags | SMART_POINTER};
        handle_ = isGiven() ? buffer_.value : nullptr;
        std::uint32_t size = room_;
        isOpen_ = true;
        std::uint8_t* const block = memory::beginOutput(world_, &handle_, &size, true);
        setBlock(block, size);
    }

    void setBlock(void* block, std::uint32_t size)
    {
        block_ = next_ = static_cast<std::uint8_t*>(block);
        end_ = block_ + size;
    }

    std::uint32_t used() const { return static_cast<std::uint32_t>(next_ - block_); }

    void makeRoom()
    {
        if (!isOpen_) fail(world_, ConversionFault::bufferTooSmall);
        std::uint32_t size = 0;
        std::uint8_t* const block = memory::flushOutputBlock(world_, &handle_, used(), &size);
        setBlock(block, size);
    }

    VyrGlobal& world_;
    VyrBuf& buffer_;
    std::uint32_t room_; // in the caller's buffer
    bool isObject_;
    bool isOpen_ = false; // at the memory manager
    void* handle_ = nullptr;
    void* made_ = nullptr; // a buffer that is not the caller's yet
    std::uint8_t* block_ = nullptr;
    std::uint8_t* next_ = nullptr;
    std::uint8_t* end_ = nullptr;
};

} // namespace

int convertStream(VyrGlobal& world, const DataPlace& from, const DataPlace& to)
{
    // It traps no memory faults, so it stands in no list of running calls, whichever is named here.
    static constexpr CallKind kind{Registry::compression, Direction::service, Trap::onRequest, failConversion};
    const Restore encFlags{world.encFlags, 0};
    const Restore decFlags{world.decFlags, 0};
    const Restore position{world.octetCount, 0};
    StreamInput input{world, from};
    StreamOutput output{world, to};

    return runCall(
        world, kind, TRAPPING,
        [&](Call&) {
            memory::beginCall(world);
            FormReader reader{from.form};
            FormWriter writer{to.form};
            const auto convert = [&](int octet) {
                if (octet == FormReader::invalid) fail(world, ConversionFault::invalidInput);
                if (octet != FormReader::nothing) writer.put(static_cast<std::uint8_t>(octet), output);
            };
            Octets block = input.next();
            output.begin(FormWriter::sizeOf(FormReader::mostOctets(from.buffer.length, from.form), to.form));
            for (; !block.empty(); block = input.next()) {
                for (const std::uint8_t character : block) {
                    ++world.octetCount;
                    convert(reader.take(character));
                }
            }
            convert(reader.finish());
            writer.finish(output);
            input.close();
            output.finish();
            memory::endCall(world);
        },
        [&](Call&) {
            output.abandon();
            input.close();
            memory::endCall(world);
        });
}

} // namespace vyr

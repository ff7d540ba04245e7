#include "ber/encode/writer.hpp"

#include <algorithm>
#include <array>
#include <cstring>

#include "core/base/errors.hpp"
#include "core/base/undo.hpp"
#include "core/primitives/integers.hpp"
#include "vyr/flags.h"

namespace vyr::ber {
namespace {

// Identifier and length octets, one after the other.
class Header
{
public:
    Octets octets() const { return Octets{octets_}.first(size_); }

    // X.690 8.1.2.4: numbers from 31 on stand in octets of their own, seven bits each.
    void addIdentifier(std::uint16_t tag, bool isConstructed)
    {
        const unsigned number = tag & tagNumber;
        const unsigned first = (tag >> 8 & 0xC0) | (isConstructed ? 0x20 : 0);
        if (number < 31) return add(first | number);
        add(first | 0x1F);
        if (number >= 128) add(0x80 | number >> 7);
        add(number & 0x7F);
    }

    // X.690 8.1.3.5: the long form has the number of the length octets in front.
    void addLength(std::uint32_t length)
    {
        if (length < 128) return add(length);
        const int count = unsignedLength(length);
        add(0x80 | static_cast<unsigned>(count));
        putBigEndian(&octets_[size_], length, count);
        size_ += static_cast<std::size_t>(count);
    }

    void add(unsigned octet) { octets_[size_++] = static_cast<std::uint8_t>(octet); }

private:
    std::array<std::uint8_t, 8> octets_{};
    std::size_t size_ = 0;
};

} // namespace

void Output::begin(const Call& call, bool isForward)
{
    VyrGlobal& world = call.world;
    isCounted = (call.flags & DETERMINE_ENC_LENGTH) != 0;
    if (isCounted) handle = nullptr; // the caller's buffer needs no room for what is only counted
    if (!handle) size = 0;

    // The memory manager may send the outermost encoding into a file.
    const Restore decFlags{world.decFlags, call.nested ? world.decFlags : world.decFlags | SMART_POINTER};
    const int object = handle ? memory::testObj(world, handle) : VYR_OBJECT_NONE;
    if (object == VYR_FILE || object == VYR_SOCKET)
        keep = isForward;
    else if (handle)
        keep = isForward ? !(call.flags & BACK_ALIGN) : (call.flags & FRONT_ALIGN) != 0;
    isOpen = true;
    block = memory::beginOutput(world, &handle, &size, isForward);
}

void Output::discard(VyrGlobal& world)
{
    memory::discardOutput(world);
    if (isOpen) memory::finishOutput(world, &handle, 0, 0);
    isOpen = false;
}

template <Order order>
std::uint64_t Writer<order>::finish()
{
    const std::uint64_t length = passed_ + used();
    if (length > UINT32_MAX) raise(world_, Row::lengthTooLong, length);
    const std::uint32_t last = output_.isCounted ? 0 : static_cast<std::uint32_t>(used());
    const std::uint32_t finished = memory::finishOutput(world_, &output_.handle, last, output_.keep);
    output_.isOpen = false;
    return output_.isCounted ? length : finished;
}

template <Order order>
void Writer<order>::pass(std::uint64_t count)
{
    passed_ += count;
    start_ = isForward ? start_ - count : start_ + count;
    if (passed_ > UINT32_MAX) raise(world_, Row::lengthTooLong, passed_);
}

template <Order order>
template <class Change>
void Writer<order>::changeBlock(Change change)
{
    const std::size_t count = used();
    pass(count);
    useBlock(change(static_cast<std::uint32_t>(count), &output_.size));
}

template <Order order>
void Writer<order>::makeRoom()
{
    while (room() == 0) {
        changeBlock([this](std::uint32_t used, std::uint32_t* size) {
            return memory::flushOutputBlock(world_, &output_.handle, used, size);
        });
    }
}

// Octets that need not be written. Short values are, so the block begins anew.
template <Order order>
void Writer<order>::skip(std::uint64_t octets)
{
    pass(used() + octets);
    useBlock(begin_);
}

template <Order order>
void Writer<order>::put(Octets octets)
{
    if (output_.isCounted) return skip(octets.size());
    while (!octets.empty()) {
        if (room() == 0) makeRoom();
        const std::size_t count = std::min(room(), octets.size());
        const std::size_t rest = octets.size() - count;
        std::memcpy(take(count), octets.data() + (isForward ? 0 : rest), count);
        octets = octets.subspan(isForward ? count : 0, rest);
    }
}

template <Order order>
void Writer<order>::putLongHeader(std::uint16_t tag, bool isConstructed, std::uint64_t length)
{
    if (length > UINT32_MAX) raise(world_, Row::lengthTooLong, length);
    Header header;
    header.addIdentifier(tag, isConstructed);
    header.addLength(static_cast<std::uint32_t>(length));
    put(header.octets());
}

template <Order order>
void Writer<order>::putIdentifier(std::uint16_t tag, bool isConstructed)
{
    Header header;
    header.addIdentifier(tag, isConstructed);
    put(header.octets());
}

template <Order order>
void Writer<order>::putLongOpenHeader(std::uint16_t tag)
{
    Header header;
    header.addIdentifier(tag, true);
    header.add(0x80);
    put(header.octets());
}

template <Order order>
void Writer<order>::putObject(const void* object, std::uint32_t start, std::uint64_t count)
{
    if (output_.isCounted) return skip(count);
    pass(count);
    const Restore byteOffset{world_.byteOffset, start};
    changeBlock([&](std::uint32_t used, std::uint32_t* size) {
        std::uint8_t* const block = memory::copyObjectContents(world_, const_cast<void*>(object), &output_.handle, &used,
                                                               static_cast<std::uint32_t>(count));
        *size = used;
        return block;
    });
}

template <Order order>
void Writer<order>::beginParts()
{
    changeBlock(
        [this](std::uint32_t used, std::uint32_t* size) { return memory::sortBegin(world_, &output_.handle, used, size); });
}

template <Order order>
void Writer<order>::endPart()
{
    changeBlock(
        [this](std::uint32_t used, std::uint32_t* size) { return memory::sortNext(world_, &output_.handle, used, size); });
}

template <Order order>
void Writer<order>::endParts(bool byTag)
{
    constexpr int constructedBit = 0x20; // says nothing of the tag
    changeBlock([&](std::uint32_t used, std::uint32_t* size) {
        void* const parts = memory::sortFinish(world_, output_.handle, used);
        output_.handle = parts;
        memory::sortOrder(world_, parts, byTag ? constructedBit : 0);
        return memory::sortResume(world_, &output_.handle, parts, size);
    });
}

template class Writer<Order::forward>;
template class Writer<Order::backward>;

} // namespace vyr::ber

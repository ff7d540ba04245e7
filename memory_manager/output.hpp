// Encoder output.
//
// An encoding is collected in one region: the caller's buffer, or a buffer of the manager that is kept for the next encoding.
// The region's free part is the encoder's next block. With definite lengths an encoding is written backwards; then the octets
// lie at the region's end and blocks are filled from their ends. Either way the encoding is contiguous, and is copied once when
// finished, into a block of its size.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "memory_manager/sorting.hpp"
#include "platform/file.hpp"
#include "vyr/memory_manager.h"

namespace vyr::dmem {

class Output
{
public:
    Output() = default;
    Output(const Output&) = delete;
    Output& operator=(const Output&) = delete;
    ~Output();

    // handle, size: the caller's buffer, or nullptr. Returns the first block, and sets size to its size.
    unsigned char* begin(VyrGlobal& world, void* handle, std::uint32_t& size, bool backward);

    // Takes the octets that the encoder has written into its block.
    void take(std::uint32_t used);

    // Room for count more octets. False after a failure outside calls.
    bool makeRoom(VyrGlobal& world, std::uint64_t count);

    // A new block for the encoder: what is free, or VyrGlobal.blockSize octets of it. Of a caller's buffer it may be empty.
    unsigned char* nextBlock(VyrGlobal& world, std::uint32_t& size);

    // Ends the output: its length, and in handle the first octet.
    std::uint32_t finish(VyrGlobal& world, void*& handle, bool atFront);
    void discard();

    bool isBackward() const { return backward_; }
    std::span<unsigned char> octets() const { return {backward_ ? region_ + size_ - length_ : region_, length_}; }
    std::size_t length() const { return length_; }
    std::size_t free() const { return size_ - length_; }
    // The free octets next to those of the encoding, count of them.
    std::span<unsigned char> place(std::size_t count) const
    {
        return {backward_ ? region_ + free() - count : region_ + length_, count};
    }

    Sorting sorting;
    platform::File encoderFile; // see vyrOpenEncoderOutputFile

private:
    enum class Target : std::uint8_t
    {
        none, // there is no output
        count,
        memory,
        caller,
        file
    };

    // begin and finish are fast paths for plain memory. These two handle every case.
    unsigned char* beginAny(VyrGlobal& world, void* handle, std::uint32_t& size);
    std::uint32_t finishAny(VyrGlobal& world, void*& handle, bool atFront);

    bool mayRedirect(const VyrGlobal& world) const;
    void* findTarget(VyrGlobal& world, void* handle);
    void useCallersBuffer(void* buffer, std::uint32_t size);
    void useOwnRegion();
    std::uint32_t finishInBlock(VyrGlobal& world, void*& handle);
    bool widen(VyrGlobal& world, std::uint64_t count);
    bool writeOut(VyrGlobal& world, std::span<const unsigned char> octets);
    bool finishFile(VyrGlobal& world, std::span<const unsigned char> rest);
    unsigned char* placeFor(VyrGlobal& world, std::size_t size, bool atFront);
    void close();
    void reset() // the part of close that every output needs
    {
        target_ = Target::none;
        region_ = nullptr;
        size_ = length_ = 0;
    }

    Target target_ = Target::none;
    bool backward_ = false;
    bool compresses_ = false;

    unsigned char* region_ = nullptr; // own_, or the caller's buffer
    std::size_t size_ = 0;
    std::size_t length_ = 0; // octets in it
    unsigned char* own_ = nullptr;
    std::size_t ownSize_ = 0;

    unsigned char* caller_ = nullptr; // the caller's buffer
    std::uint32_t callerSize_ = 0;

    platform::File markedFile_;
    platform::File* file_ = nullptr; // one of the two files, while it is the target
    std::int64_t fileStart_ = 0;     // where the encoding begins in it
    std::uint64_t written_ = 0;      // octets of it in the file
};

unsigned char* beginOutput(VyrGlobal* world, void** handle, std::uint32_t* size, int forward);
unsigned char* flushOutputBlock(VyrGlobal* world, void** handle, std::uint32_t used, std::uint32_t* size);
unsigned char* copyObjectContents(VyrGlobal* world, void* object, void** handle, std::uint32_t* used, std::uint32_t count);
std::uint8_t readObjectOctet(VyrGlobal* world, void* object, std::uint32_t index);
std::uint32_t finishOutput(VyrGlobal* world, void** handle, std::uint32_t used, int keep);
void discardOutput(VyrGlobal* world);

} // namespace vyr::dmem

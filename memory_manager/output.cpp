#include "memory_manager/output.hpp"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "memory_manager/compression.hpp"
#include "memory_manager/failures.hpp"
#include "memory_manager/manager.hpp"
#include "memory_manager/objects.hpp"
#include "vyr/flags.h"

namespace vyr::dmem {

namespace {

constexpr std::size_t firstRegion = 2048;
constexpr std::size_t smallestWrite = 16384; // into a file, before the encoding ends

// For a finished encoding, from the application's allocator; nullptr after a failure outside calls.
unsigned char* newBlock(VyrGlobal& world, std::size_t size)
{
    void* const block = managerOf(world).allocate(&world, size);
    if (!block) fail(world, Failure::outOfMemory, static_cast<std::int64_t>(size));
    return static_cast<unsigned char*>(block);
}

} // namespace

Output::~Output() { std::free(own_); }

// Whether the output might be anything but plain memory: a file, compressed, or only counted.
inline bool Output::mayRedirect(const VyrGlobal& world) const
{
    return encoderFile || anyMarkedObject() || world.encFlags & (COMPRESS | DETERMINE_ENC_LENGTH);
}

inline void Output::useOwnRegion()
{
    target_ = Target::memory;
    region_ = own_;
    size_ = ownSize_;
}

inline void Output::useCallersBuffer(void* buffer, std::uint32_t size)
{
    target_ = Target::caller;
    region_ = caller_ = static_cast<unsigned char*>(buffer);
    size_ = callerSize_ = size;
}

inline unsigned char* Output::begin(VyrGlobal& world, void* handle, std::uint32_t& size, bool backward)
{
    backward_ = backward;
    if (target_ != Target::none || mayRedirect(world)) return beginAny(world, handle, size);
    if (handle) {
        if (size > INT32_MAX) return beginAny(world, handle, size);
        useCallersBuffer(handle, size);
    } else {
        if (ownSize_ == 0 || world.blockSize != 0) return beginAny(world, handle, size);
        useOwnRegion();
        size = static_cast<std::uint32_t>(size_);
    }
    return region_;
}

[[gnu::noinline]] unsigned char* Output::beginAny(VyrGlobal& world, void* handle, std::uint32_t& size)
{
    if (target_ != Target::none) discard();
    useOwnRegion();
    if (mayRedirect(world)) handle = findTarget(world, handle);
    if (handle) useCallersBuffer(handle, size);
    if (compresses_) { // into the caller's buffer only at the end
        region_ = own_;
        size_ = ownSize_;
    }
    return nextBlock(world, size);
}

// Finds out whether the output is a file or only to be counted. Otherwise: the caller's buffer, if there is one.
void* Output::findTarget(VyrGlobal& world, void* handle)
{
    if (world.encFlags & DETERMINE_ENC_LENGTH) {
        target_ = Target::count;
        return nullptr;
    }
    const MarkedObject object = markedObject(handle);
    compresses_ = (world.encFlags & COMPRESS) != 0 && !managerOf(world).inputs.anyMade();
    if (object.kind == VYR_MEMORY) return object.what;
    if (object.kind == VYR_FILE) {
        markedFile_ = platform::File::toWrite(static_cast<const char*>(object.what));
        file_ = &markedFile_;
    } else if (world.decFlags & SMART_POINTER && encoderFile) {
        file_ = &encoderFile;
    } else {
        return handle;
    }
    target_ = Target::file;
    fileStart_ = file_->place();
    if (!*file_) fail(world, Failure::outputFileNotOpened);
    return nullptr;
}

void Output::take(std::uint32_t used) { length_ += std::min<std::size_t>(used, free()); }

bool Output::makeRoom(VyrGlobal& world, std::uint64_t count)
{
    if (count <= free()) return true;
    if (region_ != own_) {
        fail(world, Failure::spaceFull, callerSize_);
        return false;
    }
    if (target_ == Target::file && length_ >= smallestWrite && !backward_ && !compresses_ && !sorting.running()) {
        if (!writeOut(world, octets())) return false;
        length_ = 0;
        if (count <= free()) return true;
    }
    return widen(world, count);
}

bool Output::widen(VyrGlobal& world, std::uint64_t count)
{
    const std::uint64_t least = length_ + count;
    const std::uint64_t size = std::max<std::uint64_t>({least, 2 * std::uint64_t{size_}, firstRegion});
    const bool possible = written_ + least <= UINT32_MAX && size <= PTRDIFF_MAX;
    const auto wider = possible ? static_cast<unsigned char*>(std::malloc(static_cast<std::size_t>(size))) : nullptr;
    if (!wider) {
        fail(world, Failure::outOfMemory, static_cast<std::int64_t>(least));
        return false;
    }
    if (length_ != 0) std::memcpy(backward_ ? wider + size - length_ : wider, octets().data(), length_);
    std::free(own_);
    region_ = own_ = wider;
    size_ = ownSize_ = size;
    return true;
}

unsigned char* Output::nextBlock(VyrGlobal& world, std::uint32_t& size)
{
    std::size_t most = INT32_MAX;
    if (region_ == own_) {
        const std::size_t wanted = std::min<std::size_t>(world.blockSize, keptOctets);
        if (wanted != 0) most = wanted;
        makeRoom(world, std::max<std::size_t>(wanted, 1));
    }
    const std::span block = place(std::min(free(), most));
    size = static_cast<std::uint32_t>(block.size());
    return block.data();
}

bool Output::writeOut(VyrGlobal& world, std::span<const unsigned char> octets)
{
    if (!file_->write(octets)) {
        fail(world, Failure::fileWriteFailed);
        return false;
    }
    written_ += octets.size();
    return true;
}

inline std::uint32_t Output::finish(VyrGlobal& world, void*& handle, bool atFront)
{
    if (length_ == 0 || compresses_ || sorting.running()) return finishAny(world, handle, atFront);
    if (target_ != Target::caller)
        return target_ == Target::memory ? finishInBlock(world, handle) : finishAny(world, handle, atFront);
    if (atFront == backward_) return finishAny(world, handle, atFront);

    // The encoding already lies where the caller wants it.
    const std::span encoding = octets();
    handle = encoding.data();
    reset();
    return static_cast<std::uint32_t>(encoding.size());
}

[[gnu::noinline]] std::uint32_t Output::finishInBlock(VyrGlobal& world, void*& handle)
{
    unsigned char* const block = newBlock(world, length_);
    if (!block) return 0;
    const auto length = static_cast<std::uint32_t>(length_);
    handle = std::memcpy(block, octets().data(), length);
    ownSize_ > keptOctets ? close() : reset();
    return length;
}

[[gnu::noinline]] std::uint32_t Output::finishAny(VyrGlobal& world, void*& handle, bool atFront)
{
    if (target_ == Target::none || target_ == Target::count || written_ + length_ == 0) {
        discard();
        handle = nullptr;
        return 0;
    }
    std::span<const unsigned char> encoding = octets();
    Converted converted;
    if (compresses_) {
        converted = compress(world, encoding);
        if (!converted.block) return 0;
        encoding = converted.octets;
    }
    std::size_t length = encoding.size();
    if (target_ == Target::file) {
        if (!finishFile(world, encoding)) return 0;
        length = written_;
    } else {
        unsigned char* const place = placeFor(world, length, atFront);
        if (!place) return 0;
        if (place != encoding.data()) std::memmove(place, encoding.data(), length);
        handle = place;
    }
    if (converted.block) managerOf(world).calls.release(converted.block);
    close();
    return static_cast<std::uint32_t>(length);
}

bool Output::finishFile(VyrGlobal& world, std::span<const unsigned char> rest)
{
    if (!writeOut(world, rest)) return false;
    if (file_ == &encoderFile || file_->close()) return true;
    fail(world, Failure::outputFileNotClosed);
    return false;
}

// Where an encoding of that size is to lie in the end; nullptr after a failure outside calls.
unsigned char* Output::placeFor(VyrGlobal& world, std::size_t size, bool atFront)
{
    if (target_ == Target::memory) return newBlock(world, size);
    if (size > callerSize_) {
        fail(world, Failure::spaceFull, callerSize_);
        return nullptr;
    }
    return atFront ? caller_ : caller_ + callerSize_ - size;
}

void Output::discard()
{
    if (file_) file_->cutOff(fileStart_);
    close();
}

void Output::close()
{
    reset();
    compresses_ = false;
    if (file_) {
        markedFile_.close();
        file_ = nullptr;
        written_ = 0;
    }
    if (sorting.running()) sorting.clear();
    if (ownSize_ > keptOctets) {
        std::free(own_);
        own_ = nullptr;
        ownSize_ = 0;
    }
}

unsigned char* beginOutput(VyrGlobal* world, void** handle, std::uint32_t* size, int forward)
{
    return managerOf(*world).output.begin(*world, *handle, *size, forward == 0);
}

unsigned char* flushOutputBlock(VyrGlobal* world, void**, std::uint32_t used, std::uint32_t* size)
{
    Output& output = managerOf(*world).output;
    output.take(used);
    output.makeRoom(*world, 1);
    return output.nextBlock(*world, *size);
}

namespace {

// Octets of a marked object, or of a string that is none.
class ObjectReader
{
public:
    ObjectReader(VyrGlobal& world, void* object, std::uint32_t start) : world_{world}
    {
        const MarkedObject marked = markedObject(object);
        if (marked.kind != VYR_FILE) {
            octets_ = static_cast<const unsigned char*>(marked.what ? marked.what : object) + start;
            return;
        }
        const auto name = static_cast<const char*>(marked.what);
        file_ = platform::File::toRead(name);
        if (!file_) {
            fail(world, Failure::inputFileNotOpened, name);
        } else if (start != 0 && !file_.skip(start)) {
            fail(world, Failure::fileReadFailed);
        }
    }

    void read(std::span<unsigned char> place)
    {
        if (octets_) {
            std::memcpy(place.data(), octets_, place.size());
            octets_ += place.size();
            return;
        }
        while (!place.empty()) {
            const std::int64_t count = file_.read(place);
            if (count <= 0) return fail(world_, Failure::fileReadFailed);
            place = place.subspan(static_cast<std::size_t>(count));
        }
    }

private:
    VyrGlobal& world_;
    const unsigned char* octets_ = nullptr;
    platform::File file_;
};

} // namespace

unsigned char* copyObjectContents(VyrGlobal* world, void* object, void**, std::uint32_t* used, std::uint32_t count)
{
    Output& output = managerOf(*world).output;
    output.take(*used);
    ObjectReader reader{*world, object, world->byteOffset};
    while (count != 0 && output.makeRoom(*world, output.isBackward() ? count : 1)) {
        const auto piece = static_cast<std::uint32_t>(std::min<std::size_t>(count, output.free()));
        reader.read(output.place(piece));
        output.take(piece);
        count -= piece;
    }
    return output.nextBlock(*world, *used);
}

std::uint8_t readObjectOctet(VyrGlobal* world, void* object, std::uint32_t index)
{
    unsigned char octet = 0;
    ObjectReader{*world, object, index}.read({&octet, 1});
    return octet;
}

std::uint32_t finishOutput(VyrGlobal* world, void** handle, std::uint32_t used, int keep)
{
    Output& output = managerOf(*world).output;
    output.take(used);
    return output.finish(*world, *handle, keep != 0);
}

void discardOutput(VyrGlobal* world) { managerOf(*world).output.discard(); }

} // namespace vyr::dmem

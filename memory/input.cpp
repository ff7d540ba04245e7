#include "memory/input.hpp"

#include <algorithm>
#include <new>

#include "memory/compression.hpp"
#include "memory/failures.hpp"
#include "memory/manager.hpp"
#include "memory/objects.hpp"
#include "vyr/flags.h"
#include "vyr/world_block.h"

namespace vyr::dmem {

Input* Inputs::find(const void* handle)
{
    for (std::size_t index = inputs_.size(); index-- > 0;) {
        if (inputs_[index].handle == handle && !inputs_[index].suspended) return &inputs_[index];
    }
    return nullptr;
}

Input* Inputs::findSuspended(const void* opened, bool made)
{
    for (std::size_t index = inputs_.size(); index-- > 0;) {
        Input& input = inputs_[index];
        if (input.suspended && input.opened == opened && (input.made != nullptr) == made) return &input;
    }
    return nullptr;
}

bool Inputs::anyMade()
{
    return std::ranges::any_of(inputs_, [](const Input& input) { return input.made && !input.suspended; });
}

void Inputs::drop(Input& input)
{
    if (input.ownsFile) delete input.file;
    input = inputs_.back();
    inputs_.pop();
}

void Inputs::clear()
{
    while (!inputs_.empty()) drop(inputs_.back());
}

namespace {

enum class Conversion
{
    none,
    compress,
    expand
};

// Only coders convert: the copier opens the strings of a value as input too.
Conversion conversionOf(const VyrGlobal& world)
{
    if (world.callerIsDecoder > 1) return Conversion::none;
    if (world.decoding) return world.decFlags & COMPRESS ? Conversion::expand : Conversion::none;
    return world.encFlags & COMPRESS ? Conversion::compress : Conversion::none;
}

void openMarkedFile(VyrGlobal& world, Input& input, const char* name)
{
    bool opened = false;
    try {
        input.file = new FileSource;
        input.ownsFile = true;
        opened = input.file->open(name);
    } catch (const std::bad_alloc&) {
        return fail(world, Failure::outOfMemory, sizeof(FileSource));
    }
    if (!opened) fail(world, Failure::inputFileNotOpened, name);
}

// Finds out where the octets come from.
void findSource(VyrGlobal& world, Input& input, std::uint32_t length)
{
    FileSource& decoderFile = managerOf(world).inputs.decoderFile;
    const MarkedObject object = markedObject(input.opened);
    if (object.kind == VYR_FILE) {
        openMarkedFile(world, input, static_cast<const char*>(object.what));
    } else if (object.kind == VYR_OBJECT_NONE && (world.decFlags & SMART_POINTER) && decoderFile.isOpen()) {
        input.file = &decoderFile;
    } else {
        input.block = static_cast<const unsigned char*>(object.what ? object.what : input.opened);
        input.size = length;
    }
}

// The compressed octets behind their header, and the header; none after a failure outside calls.
struct Compressed
{
    CompressedHeader header;
    Octets octets;
};

Compressed readCompressed(VyrGlobal& world, Input& input)
{
    const auto available = [&](std::uint64_t count) {
        if (!input.file) return Octets{input.block, input.size};
        input.file->fill(world, count);
        return input.file->unread();
    };
    CompressedHeader header;
    for (std::size_t count = 2; header.size == 0 && count <= CompressedHeader::mostOctets; ++count) {
        header = readHeader(available(count));
    }
    const std::uint64_t whole = std::uint64_t{header.size} + header.length;
    const Octets octets = available(whole);
    if (header.size == 0 || octets.size() < whole) {
        fail(world, Failure::endOfInput);
        return {};
    }
    return {header, octets.subspan(header.size, header.length)};
}

// The most memory that expanded input may take.
std::uint64_t expansionLimit(VyrGlobal& world)
{
    if (!(world.decFlags & RESTRAIN)) return UINT32_MAX;
    const ValueMemory& value = managerOf(world).value;
    return value.limit != ValueMemory::unlimited ? value.limit : world.decLength;
}

void convert(VyrGlobal& world, Input& input, Conversion conversion)
{
    Converted converted;
    if (conversion == Conversion::compress) {
        converted = compress(world, {input.block, input.size});
        input.rest = input.block + input.size;
    } else {
        const auto [header, octets] = readCompressed(world, input);
        if (header.size == 0) return;
        converted = expand(world, octets, header.plainLength, expansionLimit(world));
        const std::size_t used = header.size + header.length;
        if (input.file) {
            input.file->use(used);
        } else {
            input.rest = input.block + used;
            input.restSize = static_cast<std::uint32_t>(input.size - used);
        }
    }
    input.madeBlock = converted.block;
    input.made = converted.octets.data();
    input.madeSize = static_cast<std::uint32_t>(converted.octets.size());
}

void startWithMade(Input& input)
{
    input.handle = input.block = input.made;
    input.size = input.madeSize;
}

} // namespace

void advance(VyrGlobal& world, Input& input)
{
    if (!input.file || input.made) {
        input.block += input.size;
        input.size = 0;
        return;
    }
    input.file->use(input.size);
    input.size = 0;
    input.file->fill(world, 1);
    input.block = input.file->unread().data();
    input.size = static_cast<std::uint32_t>(input.file->unread().size());
}

unsigned char* openDecoderInput(VyrGlobal* world, void** handle, std::uint32_t* length)
{
    Inputs& inputs = managerOf(*world).inputs;
    const Conversion conversion = conversionOf(*world);
    Input* input = inputs.findSuspended(*handle, conversion != Conversion::none);
    if (input) {
        input->suspended = false;
        if (!input->made) advance(*world, *input);
    } else {
        // From here on the input is closed by the caller, or at the end of the call, also when opening fails.
        input = inputs.add({.opened = *handle, .handle = *handle});
        if (!input) {
            fail(*world, Failure::outOfMemory, sizeof(Input));
            return nullptr;
        }
        findSource(*world, *input, *length);
        if (conversion != Conversion::none) {
            convert(*world, *input, conversion);
        } else if (input->file) {
            advance(*world, *input);
            if (input->size == 0) fail(*world, Failure::endOfInputFile, input->file->name());
        }
    }
    if (input->made) startWithMade(*input);
    *handle = const_cast<void*>(input->handle);
    *length = input->size;
    return const_cast<unsigned char*>(input->block);
}

std::int32_t closeDecoderInput(VyrGlobal* world, void** handle, std::uint32_t position)
{
    Manager& manager = managerOf(*world);
    Input* const input = manager.inputs.find(*handle);
    if (!input) return -1;
    const std::uint32_t used = std::min(position, input->size);
    std::uint32_t left = input->size - used;
    *handle = const_cast<unsigned char*>(input->block + used);
    if (input->made) {
        *handle = const_cast<unsigned char*>(input->rest);
        left = input->restSize;
    }
    if (input->file) {
        if (!input->made) input->file->use(used);
        *handle = const_cast<void*>(input->opened);
        left = UINT32_MAX;
        input->size = 0;
    }
    if ((input->file || input->made) && manager.calls.running()) {
        input->suspended = true;
    } else {
        if (input->madeBlock) manager.calls.release(input->madeBlock);
        manager.inputs.drop(*input);
    }
    return static_cast<std::int32_t>(left);
}

unsigned char* nextInputBlock(VyrGlobal* world, void** handle, std::uint32_t* size)
{
    Input* const input = managerOf(*world).inputs.find(*handle);
    *size = 0;
    if (!input) return nullptr;
    advance(*world, *input);
    *size = input->size;
    return input->size ? const_cast<unsigned char*>(input->block) : nullptr;
}

} // namespace vyr::dmem

#include "memory_manager/input.hpp"

#include <algorithm>
#include <new>

#include "memory_manager/failures.hpp"
#include "memory_manager/manager.hpp"
#include "memory_manager/objects.hpp"
#include "vyr/flags.h"

namespace vyr::dmem {

Source::~Source()
{
    if (ownsFile) delete file;
}

Input* Inputs::find(const void* handle)
{
    for (std::size_t index = inputs_.size(); index-- > 0;) {
        Input& input = inputs_[index];
        if (input.handle == handle && !(input.source && input.source->suspended)) return &input;
    }
    return nullptr;
}

Input* Inputs::findSuspended(const void* opened, bool made)
{
    for (Input& input : inputs_) {
        const Source* const source = input.source;
        if (source && source->suspended && source->opened == opened && (source->made.block != nullptr) == made) return &input;
    }
    return nullptr;
}

bool Inputs::anyMade()
{
    return std::ranges::any_of(
        inputs_, [](const Input& input) { return input.source && input.source->made.block && !input.source->suspended; });
}

void Inputs::drop(Input& input)
{
    delete input.source;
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
    if (((world.decFlags | world.encFlags) & COMPRESS) == 0 || world.callerIsDecoder > VYR_CALLER_DECODER)
        return Conversion::none;
    if (world.decoding) return world.decFlags & COMPRESS ? Conversion::expand : Conversion::none;
    return world.encFlags & COMPRESS ? Conversion::compress : Conversion::none;
}

// Whether an input is a file: a marked one, or the one that the application has opened.
bool isFile(const VyrGlobal& world, const MarkedObject& object)
{
    if (object.kind != VYR_OBJECT_NONE) return object.kind == VYR_FILE;
    return world.decFlags & SMART_POINTER && managerOf(world).inputs.decoderFile.isOpen();
}

// False after a failure outside calls.
bool openFile(VyrGlobal& world, Source& source, const MarkedObject& object)
{
    if (object.kind != VYR_FILE) {
        source.file = &managerOf(world).inputs.decoderFile;
        return true;
    }
    const auto name = static_cast<const char*>(object.what);
    bool opened;
    try {
        source.file = new FileSource;
        source.ownsFile = true;
        opened = source.file->open(name, object.start);
    } catch (const std::bad_alloc&) {
        fail(world, Failure::outOfMemory, sizeof(FileSource));
        return false;
    }
    if (!opened) fail(world, Failure::inputFileNotOpened, name);
    return opened;
}

// The compressed octets of an input, and the header in front of them; of size 0 after a failure outside calls.
struct Compressed
{
    CompressedHeader header;
    Octets octets;
};

Compressed readCompressed(VyrGlobal& world, const Input& input)
{
    const auto available = [&](std::uint64_t count) {
        if (!input.source->file) return Octets{input.block, input.size};
        input.source->file->fill(world, count);
        return input.source->file->unread();
    };
    CompressedHeader header;
    for (std::size_t count = 2; header.size == 0 && count <= CompressedHeader::mostOctets; ++count) {
        header = readHeader(available(count));
    }
    const std::uint64_t whole = std::uint64_t{header.size} + header.length;
    const Octets octets = available(whole);
    if (header.size == 0 || octets.size() < whole) {
        FileSource* const file = input.source->file;
        file && file->unread().empty() ? fail(world, Failure::endOfInputFile, file->name()) : fail(world, Failure::endOfInput);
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

void convert(VyrGlobal& world, const Input& input, Conversion conversion)
{
    Source& source = *input.source;
    const Octets octets{input.block, input.size};
    if (conversion == Conversion::compress) {
        source.rest = octets.last(0);
        source.made = compress(world, octets);
        return;
    }
    const Compressed compressed = readCompressed(world, input);
    if (compressed.header.size == 0) return;
    const std::size_t used = compressed.header.size + compressed.header.length;
    if (!source.file) source.rest = octets.subspan(used);
    source.made = expand(world, compressed.octets, compressed.header.plainLength, expansionLimit(world));
    if (source.file) source.file->use(used);
}

// Opens a file, or an input to be converted. It is closed by the caller or at the end of the call, also after a failure.
void openSource(VyrGlobal& world, Input& input, const MarkedObject& object, Conversion conversion)
{
    input.source = new (std::nothrow) Source{.opened = input.handle};
    if (!input.source) return fail(world, Failure::outOfMemory, sizeof(Source));
    if (isFile(world, object) && !openFile(world, *input.source, object)) return;
    if (conversion != Conversion::none) return convert(world, input, conversion);
    advance(world, input);
    if (input.size == 0) fail(world, Failure::endOfInputFile, input.source->file->name());
}

// A hook's output is one block, which becomes the input's handle.
void useMade(Input& input)
{
    const auto octets = input.source->made.octets;
    input.handle = input.block = octets.data();
    input.size = static_cast<std::uint32_t>(octets.size());
}

void useUnread(Input& input)
{
    const Octets octets = input.source->file->unread();
    input.block = octets.data();
    input.size = static_cast<std::uint32_t>(octets.size());
}

// Opens an input of any kind, or resumes a suspended one.
[[gnu::noinline]] unsigned char* openAny(VyrGlobal* world, void** handle, std::uint32_t* length)
{
    Inputs& inputs = managerOf(*world).inputs;
    const Conversion conversion = conversionOf(*world);
    Input* input = inputs.findSuspended(*handle, conversion != Conversion::none);
    if (input) {
        input->source->suspended = false;
        // Nothing is read: the message may be complete, and a pipe would keep us waiting for the next one.
        if (!input->source->made.block) useUnread(*input);
    } else {
        const MarkedObject object = markedObject(*handle);
        const bool readsFile = isFile(*world, object);
        const auto octets = static_cast<const unsigned char*>(object.what ? object.what : *handle);
        input = inputs.add(readsFile ? Input{.handle = *handle} : Input{*handle, octets, *length});
        if (!input) {
            fail(*world, Failure::outOfMemory, sizeof(Input));
            return nullptr;
        }
        if (readsFile || conversion != Conversion::none) openSource(*world, *input, object, conversion);
    }
    if (input->source && input->source->made.block) useMade(*input);
    *handle = const_cast<void*>(input->handle);
    *length = input->size;
    return const_cast<unsigned char*>(input->block);
}

[[gnu::noinline]] std::int32_t closeAny(VyrGlobal* world, void** handle, std::uint32_t position)
{
    Manager& manager = managerOf(*world);
    Input* const input = manager.inputs.find(*handle);
    if (!input) return -1;
    Octets left = Octets{input->block, input->size}.subspan(std::min(position, input->size));
    Source* const source = input->source;
    if (source && source->made.block) left = source->rest;
    *handle = const_cast<unsigned char*>(left.data());
    if (source && source->file) {
        if (!source->made.block) source->file->use(input->size - left.size());
        input->size = 0;
        *handle = const_cast<void*>(source->opened);
        // With VYR_PRESET_UPDATE_INPUT the start position of a marked file advances too.
        const bool movesOn = world->presetDecFlags & VYR_PRESET_UPDATE_INPUT && world->callerIsDecoder == VYR_CALLER_DECODER;
        if (source->ownsFile && movesOn) moveStart(source->opened, source->file->position());
    }
    const std::int32_t result = source && source->file ? -1 : static_cast<std::int32_t>(left.size());
    if (source && manager.calls.running()) {
        source->suspended = true;
    } else {
        if (source) manager.calls.release(source->made.block);
        manager.inputs.drop(*input);
    }
    return result;
}

} // namespace

void advance(VyrGlobal& world, Input& input)
{
    FileSource* const file = input.source && !input.source->made.block ? input.source->file : nullptr;
    if (!file) {
        input.block += input.size;
        input.size = 0;
        return;
    }
    file->use(input.size);
    input.size = 0;
    file->fill(world, 1);
    useUnread(input);
}

unsigned char* openDecoderInput(VyrGlobal* world, void** handle, std::uint32_t* length)
{
    Inputs& inputs = managerOf(*world).inputs;
    const auto octets = static_cast<unsigned char*>(*handle);
    const bool isPlain = inputs.empty() && !((world->decFlags | world->encFlags) & COMPRESS) && !anyMarkedObject() &&
                         !inputs.decoderFile.isOpen();
    return isPlain && inputs.addPlain(octets, *length) ? octets : openAny(world, handle, length);
}

std::int32_t closeDecoderInput(VyrGlobal* world, void** handle, std::uint32_t position)
{
    const Input* const input = managerOf(*world).inputs.takePlain(*handle);
    if (!input) return closeAny(world, handle, position);
    const std::uint32_t read = std::min(position, input->size);
    *handle = const_cast<unsigned char*>(input->block) + read;
    return static_cast<std::int32_t>(input->size - read);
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

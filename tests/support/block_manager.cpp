/*
 * Gives the library a memory manager, as a table of functions, that makes misuse of memory show up
 * in tests. start attaches a Use to a world, and the table's functions keep that world's calls,
 * walks, inputs and output in it, while Memory is shared by all worlds. Values and call blocks
 * come from the arena as handles that can't be touched during calls and walks, so addressOf has to
 * be asked first. Input is handed over, and output collected, in blocks of a size the test picks.
 * InUse installs the table, and at its end checks that no world or block is left.
 */
#include "tests/support/block_manager.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <list>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "core/base/errors.hpp"
#include "core/memory/manager_loading.hpp"
#include "tests/support/block_arena.hpp"
#include "vyr/flags.h"
#include "vyr/messages.h"
#include "vyr/world_block.h"

namespace vyr::test {

std::size_t BlockManager::inputBlock;
std::size_t BlockManager::outputBlock;
long BlockManager::failAt;

namespace {

using Octets = std::basic_string_view<unsigned char>;

using Blocks = std::map<void*, std::size_t>; // with their sizes

struct Object
{
    int kind;
    void* what;
    std::string name;
    void* taken = nullptr; // a value block that belongs to the object
};

// All that any world got.
struct Memory
{
    BlockArena arena;                   // value blocks and call blocks
    std::map<void*, std::size_t> plain; // blocks that the application handles: encodings, and what it allocates itself
    std::list<Object> marked;           // their addresses are the tokens
    int worlds = 0;
    long allocations = 0;
};

Memory& memory()
{
    static Memory all;
    return all;
}

Object* markedObject(const void* token)
{
    // Compares addresses without reading behind token, so it can be asked of an arbitrary pointer.
    // A list keeps its elements where they are when others come and go, which lets an address
    // serve as token.
    const auto object = std::ranges::find(memory().marked, token, [](const Object& one) { return &one; });
    return object == memory().marked.end() ? nullptr : &*object;
}

bool mayAllocate()
{
    ++memory().allocations;
    // failAt counts down to the failure: with 3, two requests pass and the third fails. It then
    // rests at 0, so what follows succeeds again.
    return BlockManager::failAt == 0 || --BlockManager::failAt != 0;
}

void* allocatePlain(std::size_t size)
{
    if (!mayAllocate()) return nullptr;
    void* const block = std::malloc(size);
    memory().plain.emplace(block, size);
    return block;
}

void releasePlain(void* block)
{
    if (!block) return;
    if (memory().plain.erase(block) != 0) return std::free(block);
    ADD_FAILURE() << "freed what is no block, or is freed already: " << block;
}

void* resizePlain(void* block, std::size_t size)
{
    // Moves even when the block shrinks, so that a pointer kept to the old place is a dangling
    // one. When the new block can't be had, the old one stays as it was.
    void* const resized = allocatePlain(size);
    if (!resized || !block) return resized;
    std::memcpy(resized, block, std::min(size, memory().plain[block]));
    releasePlain(block);
    return resized;
}

int fail(VyrGlobal* world, Row row, std::int64_t detail = 0)
{
    if (world->errorRoutine) world->errorRoutine(world, static_cast<int>(row), &detail);
    return codeOf(row);
}

// ---- What a world's use of the manager consists of ----

using Part = std::basic_string<unsigned char>;

// A block is a buffer of exactly its size, so that reading beyond it, or in one that is used up, shows.
class Block
{
public:
    Block() = default;
    explicit Block(std::size_t size) : octets_{new unsigned char[size]}, size_{size} {}

    unsigned char* data() const { return octets_.get(); }
    std::size_t size() const { return size_; }

private:
    std::unique_ptr<unsigned char[]> octets_;
    std::size_t size_ = 0;
};

struct Input
{
    const unsigned char* handle;
    Octets left; // behind the current block
    Block block;

    void next()
    {
        // The old block is freed here, so pointers into it end with this call. With inputBlock 4,
        // ten octets come as blocks of 4, 4 and 2, and then as an empty one; with 0 they come as
        // one block.
        block = Block{BlockManager::inputBlock ? std::min(BlockManager::inputBlock, left.size()) : left.size()};
        std::copy_n(left.data(), block.size(), block.data());
        left.remove_prefix(block.size());
    }
};

struct Output
{
    bool open = false;
    bool forward = true;
    unsigned char* caller = nullptr;
    std::uint32_t callerSize = 0;
    Block block;
    Part octets; // of the part that is being written, or of all
    struct Collection
    {
        Part before;
        std::vector<Part> parts;
    };
    std::vector<Collection> collections;

    std::size_t length() const
    {
        std::size_t length = octets.size();
        for (const Collection& collection : collections) {
            length += collection.before.size();
            for (const Part& part : collection.parts) length += part.size();
        }
        return length;
    }
    void add(const Part& part) { forward ? octets.append(part) : octets.insert(0, part); }

    // What the encoder has written into its block.
    void take(std::uint32_t used)
    {
        EXPECT_LE(used, block.size()) << "more octets were written than the block has room for";
        used = std::min<std::uint32_t>(used, block.size());
        // A backward encoder fills the block from its end: with 10 octets of room and 3 used, they
        // are octets 7 to 9.
        add({forward ? block.data() : block.data() + block.size() - used, used});
        block = {};
    }
};

// What one world has going on. calls counts nested calls, and callBlocks, nodes, inputs and
// segments last until the outermost one ends; valueBlocks records the blocks of the value in the
// making, so that freePartial can release them.
struct Use
{
    int calls = 0;
    int walks = 0;
    Blocks callBlocks;

    bool building = false;
    Blocks valueBlocks; // since the value began
    std::uint64_t used = 0;
    std::uint64_t limit = UINT64_MAX;
    unsigned char* area = nullptr;
    std::uint32_t areaSize = 0;
    std::uint32_t areaUsed = 0;

    std::vector<void*> nodes;
    std::list<Input> inputs;
    std::list<Part> segments; // strings in the making
    Output output;
    std::int32_t minFileSize = 0;
    UserRoutines routines;
};

Use& useOf(VyrGlobal* world) { return *static_cast<Use*>(world->mmPrivate[2]); }

// ---- Blocks ----

void* allocateOwn(VyrGlobal*, std::size_t size) { return allocatePlain(size); }
void releaseAny(VyrGlobal* world, void* block);
void* resizeOwn(VyrGlobal*, void* block, std::size_t size) { return resizePlain(block, size); }

// Its addresses serve as a mark: allocateValue and releaseAny compare with them to see whether the
// application has set routines of its own.
constexpr UserRoutines ownRoutines{allocateOwn, releaseAny, resizeOwn};

void* allocateHandle(VyrGlobal* world, std::size_t size, Blocks& blocks)
{
    void* const handle = mayAllocate() ? memory().arena.allocate(std::max<std::size_t>(size, 1)) : nullptr;
    if (handle) {
        blocks.emplace(handle, size);
    } else {
        fail(world, Row::outOfMemory, static_cast<std::int64_t>(size));
    }
    return handle;
}

void* carve(VyrGlobal* world, Use& use, std::size_t size)
{
    // Rounds up to 8 octets: 13 takes 16, and 0 takes 8, so that empty blocks have addresses of
    // their own. Alignment also needs the offset that beginDecodeMemory starts areaUsed with.
    const std::size_t taken = (std::max<std::size_t>(size, 1) + 7) / 8 * 8;
    if (use.areaUsed + taken > use.areaSize) {
        fail(world, Row::outputBufferTooSmall, use.areaSize);
        return nullptr;
    }
    use.areaUsed += static_cast<std::uint32_t>(taken);
    return use.area + use.areaUsed - taken;
}

// Not zeroed, and so that whoever relies on that notices.
void* allocateValue(VyrGlobal* world, std::size_t size, int)
{
    Use& use = useOf(world);
    // Subtracting keeps the comparison from overflowing, as used + size could for a huge size. A
    // limit or an area that is too small is reported as the same error, with its size as detail.
    if (size > use.limit - use.used) {
        fail(world, Row::outputBufferTooSmall, static_cast<std::int64_t>(use.limit));
        return nullptr;
    }
    use.used += size;
    // The caller's area goes first while a value is being built, and nothing carved from it is
    // entered in valueBlocks, since its memory is the caller's.
    if (use.building && use.area) return carve(world, use, size);
    if (use.routines.allocate == ownRoutines.allocate) {
        void* const handle = allocateHandle(world, size, use.valueBlocks);
        if (handle) std::memset(memory().arena.address(handle), 'x', size);
        return handle;
    }

    // The application's routines are in use, an active memory handle perhaps.
    void* const block = use.routines.allocate(world, size);
    if (!block) {
        fail(world, Row::outOfMemory, static_cast<std::int64_t>(size));
        return nullptr;
    }
    use.valueBlocks.emplace(block, size);
    return std::memset(block, 'x', size);
}

bool unmark(VyrGlobal* world, const void* token)
{
    const Object* const object = markedObject(token);
    if (!object) return false;
    // Read before the removal, which destroys the object. Releasing comes last, so that the token
    // is gone when releaseAny is entered again for the block.
    void* const taken = object->taken;
    memory().marked.remove_if([&](const Object& other) { return &other == object; });
    releaseAny(world, taken);
    return true;
}

void releaseAny(VyrGlobal* world, void* block)
{
    Use& use = useOf(world);
    // Taken off the lists first, whichever kind of block it is, so that releaseAll and freePartial
    // can't meet it a second time.
    use.callBlocks.erase(block);
    if (const auto own = use.valueBlocks.find(block); own != use.valueBlocks.end()) {
        use.used -= own->second;
        use.valueBlocks.erase(own);
    }
    // The difference is unsigned, so a block before the area gives a huge number, and without an
    // area areaSize is 0 and nothing matches. Parts of the area are left alone, since they belong
    // to the caller's memory; area stays set after memoryUsed, so a finished value can be freed
    // too.
    const std::uintptr_t inArea = reinterpret_cast<std::uintptr_t>(block) - reinterpret_cast<std::uintptr_t>(use.area);
    if (!block || unmark(world, block) || inArea < use.areaSize) return;
    if (memory().arena.holds(block)) {
        EXPECT_TRUE(memory().arena.release(block)) << "freed what is no handle, or is freed already";
    } else if (use.routines.release == ownRoutines.release || memory().plain.contains(block)) {
        releasePlain(block);
    } else {
        use.routines.release(world, block);
    }
}

// Starts again from begin each time, because releaseAny takes the block out of this same map,
// which would spoil an iterator.
void releaseAll(VyrGlobal* world, Blocks& blocks)
{
    while (!blocks.empty()) releaseAny(world, blocks.begin()->first);
}

void* addressOf(const void* handle)
{
    // What lies outside the handles, null included, passes through unchanged, so callers need not
    // know which sort of pointer they hold. Inside, it must be the start of a live block, not a
    // place within one.
    const BlockArena& arena = memory().arena;
    if (!arena.holds(handle)) return const_cast<void*>(handle);
    EXPECT_TRUE(arena.owns(handle)) << "what is no handle, or that of a freed block, was to be followed";
    return arena.address(handle);
}

// ---- Calls and walks: handles can't be touched while they last ----

void begin(int& running)
{
    ++running;
    memory().arena.close();
}

bool end(int& running, const char* what)
{
    EXPECT_GT(running, 0) << what << " ended that had not begun";
    // Returns before the arena is opened, so that an end too many can't undo the close of another
    // call or walk.
    if (running == 0) return false;
    --running;
    memory().arena.open();
    return true;
}

void endCall(VyrGlobal* world)
{
    Use& use = useOf(world);
    // An inner call's end stops here: its blocks, inputs and segments stay until the outermost
    // call of the world ends.
    if (!end(use.calls, "a call") || use.calls != 0) return;
    releaseAll(world, use.callBlocks);
    use.nodes.clear();
    use.inputs.clear();
    use.segments.clear();
}

int freeValue(VyrGlobal* world, int pdu, void* value, const VyrControlTable* table)
{
    // Kept aside and put back afterwards, so that a free inside another walk leaves that walk its
    // callback and table. releaseAny is handed to the walk as the routine that frees the blocks.
    const auto callback = world->walkCallback;
    const VyrControlTable* const walked = world->walkTable;
    memory().arena.close();
    const int code = world->walkRoutine(world, pdu, value, table, releaseAny);
    memory().arena.open();
    world->walkCallback = callback;
    world->walkTable = walked;
    return code;
}

// ---- Input ----

Input* inputOf(VyrGlobal* world, const void* handle)
{
    // openInput puts new inputs in front, so when the same memory is open twice, the inner one is
    // found.
    for (Input& input : useOf(world).inputs) {
        if (input.handle == handle) return &input;
    }
    return nullptr;
}

unsigned char* openInput(VyrGlobal* world, void** handle, std::uint32_t* length)
{
    // A token gives way to the address of its object in the caller's handle. The later calls find
    // the input by that address, so the handle must stay as it is until closeInput.
    if (const Object* const object = markedObject(*handle)) *handle = addressOf(object->what);
    const auto octets = static_cast<const unsigned char*>(*handle);
    Input& input = useOf(world).inputs.emplace_front(Input{octets, {octets, *length}, {}});
    input.next();
    *length = static_cast<std::uint32_t>(input.block.size());
    return input.block.data();
}

std::int32_t closeInput(VyrGlobal* world, void** handle, std::uint32_t position)
{
    Input* const input = inputOf(world, *handle);
    EXPECT_TRUE(input) << "an input was closed that is not open";
    if (!input) return -1;
    EXPECT_LE(position, input->block.size()) << "more octets were read than the block has";
    // Octets handed out but not read count as left. With ten octets in blocks of 4, closing at
    // position 1 of the second block gives 3 unread and 2 behind it: the handle moves to octet 5,
    // and 5 is returned.
    const std::size_t unread = input->block.size() - std::min<std::size_t>(position, input->block.size());
    *handle = const_cast<unsigned char*>(input->left.data() - unread);
    const std::size_t left = input->left.size() + unread;
    useOf(world).inputs.remove_if([&](const Input& other) { return &other == input; });
    return static_cast<std::int32_t>(left);
}

unsigned char* nextInput(VyrGlobal* world, void** handle, std::uint32_t* size)
{
    Input* const input = inputOf(world, *handle);
    EXPECT_TRUE(input) << "a block was wanted of an input that is not open";
    if (input) input->next();
    *size = input ? static_cast<std::uint32_t>(input->block.size()) : 0;
    return *size ? input->block.data() : nullptr;
}

// Gathers the pieces of a string in a Part that the first call makes and later calls find through
// object. Nothing is allocated as a value before completeSegment, when the whole size is known.
unsigned char* takeSegment(VyrGlobal* world, void** handle, void** object, std::uint32_t* position, std::uint32_t* count)
{
    Input* const input = inputOf(world, *handle);
    if (!*object) *object = &useOf(world).segments.emplace_back();
    Part& segment = *static_cast<Part*>(*object);
    if (!input) { // octets that the decoder keeps itself
        segment.append(static_cast<const unsigned char*>(*handle) + *position, *count);
        *position += *count;
        return static_cast<unsigned char*>(*handle);
    }
    while (*count != 0) {
        if (*position == input->block.size()) {
            // octetCount takes in a block when it is used up, and position starts over. From
            // position 3 in blocks of 4, six octets are taken as 1, 4 and 1: octetCount grows by 8
            // and position ends at 1.
            world->octetCount += *position;
            *position = 0;
            input->next();
            if (input->block.size() == 0) {
                fail(world, Row::endOfInput);
                break;
            }
        }
        const std::size_t piece = std::min<std::size_t>(*count, input->block.size() - *position);
        segment.append(input->block.data() + *position, piece);
        *position += static_cast<std::uint32_t>(piece);
        *count -= static_cast<std::uint32_t>(piece);
    }
    *count = static_cast<std::uint32_t>(input->block.size());
    return input->block.data();
}

int completeSegment(VyrGlobal* world, void** object)
{
    const auto segment = static_cast<const Part*>(*object);
    if (!segment) return 0;
    void* const octets = allocateValue(world, segment->size(), 0);
    if (!octets) return VYR_RC_OUT_OF_MEMORY;
    std::memcpy(addressOf(octets), segment->data(), segment->size());
    *object = octets;
    return 0;
}

// ---- Output ----

unsigned char* nextOutput(VyrGlobal* world, std::uint32_t* size)
{
    Output& output = useOf(world).output;
    std::size_t room = BlockManager::outputBlock ? BlockManager::outputBlock : 4096;
    if (output.caller) room = std::min<std::size_t>(room, output.callerSize - output.length());
    // Writing into the caller's buffer is no allocation, so mayAllocate is asked only when there
    // is none.
    if (!output.caller && !mayAllocate()) {
        *size = 0;
        fail(world, Row::outOfMemory, static_cast<std::int64_t>(room));
        return nullptr;
    }
    output.block = Block{room};
    *size = static_cast<std::uint32_t>(room);
    return output.block.data();
}

unsigned char* beginOutput(VyrGlobal* world, void** handle, std::uint32_t* size, int forward)
{
    Output& output = useOf(world).output;
    EXPECT_FALSE(output.open) << "an output began before the last one ended";
    output = {};
    output.open = true;
    output.forward = forward != 0;
    const Object* const object = markedObject(*handle);
    output.caller = static_cast<unsigned char*>(object ? addressOf(object->what) : *handle);
    output.callerSize = *size;
    return nextOutput(world, size);
}

unsigned char* flushOutput(VyrGlobal* world, void**, std::uint32_t used, std::uint32_t* size)
{
    Output& output = useOf(world).output;
    EXPECT_TRUE(output.open) << "a block was given to no output";
    output.take(used);
    // A flush asks for further room, so a caller's buffer that is exactly full already counts as
    // too small.
    if (output.caller && output.length() == output.callerSize) fail(world, Row::outputBufferTooSmall, output.callerSize);
    return nextOutput(world, size);
}

std::uint32_t finishOutput(VyrGlobal* world, void** handle, std::uint32_t used, int keep)
{
    Output& output = useOf(world).output;
    if (output.open) output.take(used);
    const Part octets = std::move(output.octets);
    unsigned char* const caller = output.caller;
    const std::uint32_t callerSize = output.callerSize;
    output = {};
    if (octets.empty() || world->encFlags & DETERMINE_ENC_LENGTH) {
        *handle = nullptr;
        return 0;
    }
    // Without a caller's buffer the encoding gets a plain block that freeBuf takes back. In a
    // buffer of 100, an encoding of 30 goes to the front if keep is set, otherwise to the end,
    // from octet 70 on.
    unsigned char* const place = !caller ? static_cast<unsigned char*>(allocatePlain(octets.size()))
                                 : keep  ? caller
                                         : caller + callerSize - octets.size();
    if (!place) {
        fail(world, Row::outOfMemory, static_cast<std::int64_t>(octets.size()));
        return 0;
    }
    std::ranges::copy(octets, place);
    *handle = place;
    return static_cast<std::uint32_t>(octets.size());
}

// Of a marked object, or of plain memory.
Part contentsOf(const void* object, std::size_t start, std::size_t count)
{
    const Object* const marked = markedObject(object);
    if (!marked) return {static_cast<const unsigned char*>(addressOf(object)) + start, count};
    if (marked->kind == VYR_MEMORY) return {static_cast<const unsigned char*>(addressOf(marked->what)) + start, count};
    std::ifstream file{marked->name, std::ios::binary};
    const std::string text{std::istreambuf_iterator{file}, {}};
    // substr throws on a start beyond the end, hence the min; a count that reaches too far is cut
    // short. A file that can't be opened reads as empty.
    return Part{text.begin(), text.end()}.substr(std::min(start, text.size()), count);
}

unsigned char* copyObject(VyrGlobal* world, void* object, void**, std::uint32_t* used, std::uint32_t count)
{
    Output& output = useOf(world).output;
    output.take(*used);
    output.add(contentsOf(object, world->byteOffset, count));
    if (output.caller && output.length() > output.callerSize) {
        // Without this, the length would exceed callerSize, and the subtraction in nextOutput
        // would wrap below zero.
        output.octets.clear();
        fail(world, Row::outputBufferTooSmall, output.callerSize);
    }
    return nextOutput(world, used);
}

// ---- Sorting: the plain way, part by part ----

void endPart(Output& output, std::uint32_t used)
{
    output.take(used);
    // An empty part is dropped, so placeInSet can read the first octet of those that remain.
    if (!output.octets.empty()) output.collections.back().parts.push_back(std::move(output.octets));
    output.octets.clear();
}

unsigned char* beginSorting(VyrGlobal* world, void**, std::uint32_t used, std::uint32_t* size)
{
    Output& output = useOf(world).output;
    output.take(used);
    // What was written so far is set aside, so that octets holds just the part at hand. A
    // collection inside a part goes on top of the outer one's.
    output.collections.push_back({std::move(output.octets), {}});
    output.octets.clear();
    return nextOutput(world, size);
}

unsigned char* nextPart(VyrGlobal* world, void**, std::uint32_t used, std::uint32_t* size)
{
    endPart(useOf(world).output, used);
    return nextOutput(world, size);
}

void* finishSorting(VyrGlobal* world, void*, std::uint32_t used)
{
    endPart(useOf(world).output, used);
    return &useOf(world).output.collections.back();
}

// By the tag, whose number is the greater the more octets it has. Equal tags go by all octets.
auto placeInSet(const Part& part, int mask)
{
    std::size_t tagOctets = 1;
    // The tag 9F 81 05 has three octets, as the high bit says that one more follows. With a mask
    // of 0x20, first octets 0x30 and 0x10 rank the same, and what follows decides.
    if ((part[0] & 0x1F) == 0x1F)
        while (tagOctets < part.size() && part[tagOctets++] & 0x80) continue;
    return std::tuple{part[0] & ~mask, tagOctets, part.substr(1, tagOctets - 1), part};
}

void orderParts(VyrGlobal* world, void* collection, int mask)
{
    std::vector<Part>& parts = useOf(world).output.collections.back().parts;
    EXPECT_EQ(collection, &useOf(world).output.collections.back()) << "what was to be ordered is no collection";
    // Takes copies, since both are filled up with zeros to one length for the comparison, as DER
    // wants for a SET OF; the parts keep theirs. A mask of 0 compares by octets alone. Parts that
    // compare equal stay in the order written.
    std::ranges::stable_sort(parts, [&](Part a, Part b) {
        const std::size_t size = std::max(a.size(), b.size());
        a.resize(size);
        b.resize(size);
        return mask != 0 ? placeInSet(a, mask) < placeInSet(b, mask) : a < b;
    });
}

unsigned char* resumeOutput(VyrGlobal* world, void**, void*, std::uint32_t* size)
{
    Output& output = useOf(world).output;
    const Output::Collection collection = std::move(output.collections.back());
    output.collections.pop_back();
    output.octets = collection.before;
    Part parts;
    // Joined before they are added: a backward output puts what it gets in front, so adding them
    // one by one would reverse their order.
    for (const Part& part : collection.parts) parts += part;
    output.add(parts);
    return nextOutput(world, size);
}

// ---- The rest ----

int start(VyrGlobal* world)
{
    if (!mayAllocate()) return VYR_RC_OUT_OF_MEMORY;
    Use* const use = new Use;
    use->routines = ownRoutines;
    ++memory().worlds;
    void* (*const allocate)(VyrGlobal*, std::size_t) = allocateOwn;
    void (*const release)(VyrGlobal*, void*) = releaseAny;
    world->mmPrivate[0] = reinterpret_cast<void*>(allocate);
    world->mmPrivate[1] = reinterpret_cast<void*>(release);
    world->mmPrivate[2] = use;
    world->mmPlainHandles = 0;
    world->allocHook = allocatePlain;
    world->reallocHook = resizePlain;
    world->freeHook = releasePlain;
    return 0;
}

void stop(VyrGlobal* world)
{
    Use* const use = &useOf(world);
    EXPECT_EQ(use->calls, 0) << "a world ended inside a call";
    EXPECT_EQ(use->walks, 0) << "walks through values did not end";
    // Done before the Use is deleted, as releaseAny works on it. Value blocks are left: they may
    // outlive their world, and InUse reports those still there at its end.
    releaseAll(world, use->callBlocks);
    delete use;
    world->mmPrivate[2] = nullptr;
    --memory().worlds;
}

int notServed(VyrGlobal*, const char*) { return VYR_RC_BAD_REPRESENTATION; }
int notServed(VyrGlobal*, VyrBuf*) { return VYR_RC_BAD_REPRESENTATION; }
int notServed(VyrGlobal*) { return VYR_RC_BAD_REPRESENTATION; }
void notUsed() {}

const VyrMemMgrTable blockTable = {
    .init = start,
    .openDecoderInput = openInput,
    .closeDecoderInput = closeInput,
    .nextInputBlock = nextInput,
    .beginDecodeMemory =
        [](VyrGlobal* world, void* area, std::uint32_t size, const std::uint32_t* limit) {
            Use& use = useOf(world);
            use.building = true;
            // Forgotten, not freed: they are part of an earlier value, which may still be in use.
            use.valueBlocks.clear();
            use.used = 0;
            use.limit = limit ? *limit : UINT64_MAX;
            use.area = static_cast<unsigned char*>(area);
            use.areaSize = area ? size : 0;
            // Skips to the first address divisible by 8: an area at 0x1005 starts 3 octets in, at
            // 0x1008.
            use.areaUsed = static_cast<std::uint32_t>(-reinterpret_cast<std::uintptr_t>(area) % 8);
        },
    .takeSegment = takeSegment,
    .addSegment = [](VyrGlobal* world, void** handle, void** object, std::uint32_t* position, std::uint32_t* count,
                     void**) { return takeSegment(world, handle, object, position, count); },
    .completeSegment = completeSegment,
    .memoryUsed = [](VyrGlobal* world, void**) -> std::uint32_t {
        Use& use = useOf(world);
        use.building = false;
        // The value is finished and its blocks go with it, so a later freePartial must not find
        // them.
        use.valueBlocks.clear();
        use.limit = UINT64_MAX;
        return static_cast<std::uint32_t>(std::exchange(use.used, 0));
    },
    .allocDecoded = allocateValue,
    .beginCall = [](VyrGlobal* world) { begin(useOf(world).calls); },
    .pushListNode = [](VyrGlobal* world, void* node) { useOf(world).nodes.push_back(node); },
    .popListNode = [](VyrGlobal* world, void** handle, std::uint32_t) -> void* {
        std::vector<void*>& nodes = useOf(world).nodes;
        EXPECT_FALSE(nodes.empty()) << "more list nodes were popped than pushed";
        *handle = nodes.empty() ? nullptr : nodes.back();
        if (!nodes.empty()) nodes.pop_back();
        return *handle ? addressOf(*handle) : nullptr;
    },
    .endCall = endCall,
    .allocHandle = [](VyrGlobal* world, std::size_t size) { return allocateHandle(world, size, useOf(world).callBlocks); },
    .lockHandle = [](VyrGlobal*, void* handle) { return addressOf(handle); },
    .releaseHandle =
        [](VyrGlobal* world, void* handle, int freeIt) {
            if (freeIt) releaseAny(world, handle);
        },
    .freeDeferred = releaseAny,
    .freePDU = freeValue,
    .freePartial = [](VyrGlobal* world, int, void*, const VyrControlTable*) { releaseAll(world, useOf(world).valueBlocks); },
    .beginValueWalk = [](VyrGlobal* world, const void* value, std::uint32_t) -> void* {
        begin(useOf(world).walks);
        return addressOf(value);
    },
    .readHandlePart = [](VyrGlobal*, const void*, const void* part, std::uint32_t) { return addressOf(part); },
    .endValueWalk = [](VyrGlobal* world, const void*) { end(useOf(world).walks, "a walk through a value"); },
    .beginOutput = beginOutput,
    .flushOutputBlock = flushOutput,
    .copyObjectContents = copyObject,
    .finishOutput = finishOutput,
    .discardOutput = [](VyrGlobal* world) { useOf(world).output = {}; },
    .sortBegin = beginSorting,
    .sortNext = nextPart,
    .sortFinish = finishSorting,
    .sortOrder = orderParts,
    .sortResume = resumeOutput,
    .freeBuf = releaseAny,
    .readObjectOctet = [](VyrGlobal*, void* object, std::uint32_t index) -> std::uint8_t {
        const Part octet = contentsOf(object, index, 1);
        return octet.empty() ? 0 : octet[0];
    },
    .markObj = [](VyrGlobal* world, int kind, void* what) -> void* {
        if (kind != VYR_FILE && kind != VYR_MEMORY) {
            fail(world, Row::notImplementedYet);
            return nullptr;
        }
        Object& object = memory().marked.emplace_back(Object{kind, what, {}});
        if (kind == VYR_FILE) {
            // A copy, as the caller's string may go; what then points into this element, which the
            // list doesn't move.
            object.name = static_cast<const char*>(what);
            object.what = object.name.data();
        }
        Use& use = useOf(world);
        if (use.building) {
            // The block passes from the value to the token, and the token takes its place in
            // valueBlocks. freePartial then frees the token, and with it the block, once; left
            // listed as well, the block could be freed twice.
            if (use.valueBlocks.erase(what) != 0) object.taken = what;
            use.valueBlocks.emplace(&object, 0);
        }
        return &object;
    },
    .unmarkObj = [](VyrGlobal* world, void* object) -> int {
        if (!markedObject(object)) return VYR_RC_MM_UNKNOWN_OBJECT;
        releaseAny(world, object);
        return 0;
    },
    .getObj = [](VyrGlobal*, void* object) -> void* {
        const Object* const marked = markedObject(object);
        return marked ? addressOf(marked->what) : nullptr;
    },
    .testObj = [](VyrGlobal*, const void* object) -> int {
        const Object* const marked = markedObject(object);
        return marked ? marked->kind : VYR_OBJECT_NONE;
    },
    .freeObjectStack =
        [](VyrGlobal*) {
            memory().marked.clear();
            return 0;
        },
    .term = stop,
    .setTimeout = [](VyrGlobal*, int) -> int { return VYR_RC_BAD_REPRESENTATION; },
    .getBuffer = notServed,
    .setBuffer = notServed,
    .openDecoderInputFile = notServed,
    .closeDecoderInputFile = notServed,
    .openEncoderOutputFile = notServed,
    .closeEncoderOutputFile = notServed,
    .setMinFileSize = [](VyrGlobal* world, std::int32_t size) { return useOf(world).minFileSize = size, 0; },
    .getMinFileSize = [](VyrGlobal* world) { return useOf(world).minFileSize; },
    .setUserRoutines =
        [](VyrGlobal* world, VyrUserMalloc allocate, VyrUserFree release, VyrUserRealloc resize) {
            useOf(world).routines = {allocate, release, resize};
            return 0;
        },
    .getUserRoutines =
        [](VyrGlobal* world, VyrUserMalloc* allocate, VyrUserFree* release, VyrUserRealloc* resize) {
            // Setting again what was read here restores ownRoutines too, and with them the use of
            // the arena.
            const UserRoutines& routines = useOf(world).routines;
            if (allocate) *allocate = routines.allocate;
            if (release) *release = routines.release;
            if (resize) *resize = routines.resize;
            return 0;
        },
    .reserved = {notUsed, notUsed, notUsed, notUsed, notUsed, notUsed, notUsed, notUsed, notUsed, notUsed, notUsed},
    .chainKind = 0,
};

} // namespace

const VyrMemMgrTable* BlockManager::table() { return &blockTable; }
long BlockManager::allocations() { return memory().allocations; }
const void* BlockManager::readable(const void* handle) { return addressOf(handle); }

std::size_t BlockManager::liveBlocks() { return memory().arena.size() + memory().plain.size() + memory().marked.size(); }

void BlockManager::reset()
{
    Memory& all = memory();
    for (const auto& [block, size] : all.plain) std::free(block);
    all.plain.clear();
    all.marked.clear();
    all.arena.clear();
    all.allocations = 0;
    inputBlock = outputBlock = 0;
    failAt = 0;
}

BlockManager::InUse::InUse() : before_{builtInManager}
{
    // Resets the settings too, so inputBlock, outputBlock and failAt have to be set after an InUse
    // is made.
    reset();
    builtInManager = &blockTable;
}

BlockManager::InUse::~InUse()
{
    // The counts are taken before reset, which would hide what was left; builtInManager goes back
    // last.
    EXPECT_EQ(memory().worlds, 0) << "worlds are left that did not end";
    EXPECT_EQ(liveBlocks(), 0u) << "blocks are left";
    reset();
    builtInManager = before_;
}

} // namespace vyr::test

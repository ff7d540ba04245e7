/*
 * Makes deep copies of decoded values. copyValue copies the octets of a value into a new block,
 * which then still holds the original's pointers; ownParts picks the routine for the type, which
 * walks the original and puts pointers to new blocks into the copy. Parts that hold blocks
 * themselves come back through own, so nesting becomes recursion. The flags in leaveOut_ drop the
 * encoded or the decoded side of open types and contents. Blocks come from the world's allocation
 * hook, and a failed allocation raises instead of returning null.
 */
#include "values/copy/copier.hpp"

#include <algorithm>
#include <cstring>

#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/model/elements.hpp"
#include "core/model/list_builder.hpp"
#include "core/model/pieces.hpp"
#include "values/contents.hpp"
#include "vyr/compare_copy.h"
#include "vyr/flags.h"
#include "vyr/world_block.h"

namespace vyr {
namespace {

// What a memory manager may give for a marked object, in place of a name or an address: copies hold the same object.
void* const sharedObject = reinterpret_cast<void*>(1);

} // namespace

// For a type that is not a pointer, copy must already hold the original's octets, since ownParts
// replaces what refers to blocks and leaves the rest as it is.
[[gnu::always_inline]] inline void Copier::own(const TypePlan& type, const std::uint8_t* place, std::uint8_t* copy)
{
    return type.isPointer ? ownTarget(type, place, copy) : ownParts(type, place, copy);
}

void* Copier::copyAt(const VyrTypeEntry& entry, const std::uint8_t* place, bool root)
{
    const TypePlan& type = plan_.of(entry);
    if (!type.isPointer) return copyValue(type, place, root);
    // A pointer type gets a block for the pointer itself, and that one takes the root flag; the
    // value behind it is allocated without it.
    void* const block = allocate(sizeof(void*), root);
    const Locked copy{world_, block};
    // ownTarget stores the pointer only once the value is copied. Until then, or if it raises, the
    // block holds null and not stray octets.
    store<void*>(copy.at(), nullptr);
    ownTarget(type, place, copy.at());
    return block;
}

void Copier::ownAt(const VyrTypeEntry& type, const std::uint8_t* place, std::uint8_t* copy)
{
    own(plan_.of(type), place, copy);
}

void Copier::ownTarget(const TypePlan& type, const std::uint8_t* place, std::uint8_t* copy)
{
    const std::uint8_t* const target = valueAt(world_, *type.entry, place).follow(0, type.size);
    store<void*>(copy, target ? copyValue(type, target, false) : nullptr);
}

inline void* Copier::copyValue(const TypePlan& type, const std::uint8_t* at, bool root)
{
    // Only the used octets of such a value are copied, so its block may be smaller than the type
    // and must not be filled up to the declared size later.
    const bool mayVary = type.form == Form::varying || type.form == Form::text;
    const std::uint64_t octets = mayVary ? usedOctets(valueAt(world_, *type.entry, at)) : type.entry->size;
    void* const block = allocate(octets, root);
    const Locked copy{world_, block};
    copyShort(copy.at(), at, static_cast<std::size_t>(octets));
    if (type.blocks != Blocks::none) ownParts(type, at, copy.at());
    return block;
}

void Copier::ownParts(const TypePlan& type, const std::uint8_t* at, std::uint8_t* copy)
{
    if (type.blocks == Blocks::components) return ownComponents(type, at, copy);
    if (type.blocks == Blocks::alternative) return ownAlternative(type, at, copy);
    const Value value = valueAt(world_, *type.entry, at);
    switch (type.blocks) {
        case Blocks::data: return ownData(value, copy);
        case Blocks::realText: return ownRealText(value, copy);
        case Blocks::elements: return ownElements(*type.element, value, copy);
        case Blocks::array: return ownArray(*type.element, value, copy);
        case Blocks::list: return ownList(*type.element, value, copy);
        case Blocks::segments: return type.family == Family::objectIdentifier ? ownArcs(value, copy) : ownSegments(value, copy);
        case Blocks::dataNodes: return ownSegments(value, copy);
        case Blocks::openType: return ownOpenType(value, copy);
        case Blocks::containing: return ownContents(value, copy);
        default: return;
    }
}

// ---- Strings and the like ----

void Copier::ownData(const Value& string, std::uint8_t* copy)
{
    const VyrTypeEntry& type = string.type;
    void* data;
    if (string.kind().family == Family::objectIdentifier) {
        // The 16-bit count times the octets of one arc: 5 arcs of 4 octets give 20. The count is
        // widened first, so the product cannot overflow.
        const std::uint64_t octets = std::uint64_t{string.load<std::uint16_t>()} * type.count;
        data = copyOctets(string.follow(type.dataOffset, octets), octets);
    } else {
        const Piece piece = onlyPiece(string, Form::pointer);
        data = copyData({piece.data, piece.object}, piece.held, octetsOf(string.kind().unit, piece.length));
    }
    store<void*>(copy + type.dataOffset, data);
}

void Copier::ownRealText(const Value& real, std::uint8_t* copy)
{
    const RealValue value = realValue(real);
    if (value.selector != 1) return;
    // One more octet takes the terminating zero along.
    store<void*>(copy + real.type.dataOffset, copyOctets(value.text.data(), value.text.size() + 1));
}

void Copier::ownArcs(const Value& identifier, std::uint8_t* copy)
{
    const VyrTypeEntry& type = identifier.type;
    ListBuilder builder{world_, type, copy};
    // The first node is fetched before the head in the copy is cleared; the other way round, a
    // copy made over its own original would lose the list.
    const std::uint8_t* node = nextNode(identifier, identifier.at, builder.nodeSize());
    store<void*>(copy, nullptr);
    for (; node; node = nextNode(identifier, node, builder.nodeSize()))
        std::memcpy(builder.append(allocateZeroed(builder.nodeSize())), node + type.dataOffset, type.count);
}

// A segment is {links, length, data or the pointer to them}, or {links, text}.
void Copier::ownSegments(const Value& string, std::uint8_t* copy)
{
    const VyrTypeEntry& type = string.type;
    const Form form = formOf(type);
    const std::size_t links = linkOctets(world_, type);
    const Pieces pieces{string};
    auto segment = pieces.begin();
    store<void*>(copy, nullptr);
    ListBuilder builder{world_, type, copy};
    for (; segment != pieces.end(); ++segment) {
        const Piece piece = *segment;
        const std::uint64_t octets = octetsOf(string.kind().unit, piece.length);
        // Text has no length field and ends with a zero: 5 octets need 6, and the last stays zero
        // because the node comes zeroed and memcpy writes just 5.
        const std::uint64_t inPlace = form == Form::pointer ? sizeof(void*) : octets + (form == Form::text ? 1 : 0);
        std::uint8_t* const data = builder.append(allocateZeroed(type.dataOffset + inPlace));
        if (form != Form::text) storeInteger(data - type.dataOffset + links, type.lenWidth, piece.length);
        if (form == Form::pointer)
            store<void*>(data, copyData({piece.data, piece.object}, piece.held, octets));
        else
            std::memcpy(data, piece.data, octets);
    }
}

// ---- Structured values ----

[[gnu::noinline]] void Copier::ownComponents(const TypePlan& type, const std::uint8_t* structure, std::uint8_t* copy)
{
    if (type.family == Family::classField) return; // information objects belong to the control table
    // Only components that own blocks are chained here. Presence is read from the original; an
    // absent component keeps the octets that were copied with the structure.
    for (const ComponentPlan* owner = type.firstOwner; owner; owner = owner->nextOwner)
        if (owner->isPresent(structure)) own(*owner->type, structure + owner->offset, copy + owner->offset);
}

[[gnu::noinline]] void Copier::ownAlternative(const TypePlan& type, const std::uint8_t* choice, std::uint8_t* copy)
{
    // A selector of 0 wraps to 2^64-1 and fails the next test like one that is too large: with 3
    // alternatives, 3 gives position 2, while 4 gives 3 and is refused. The copy then keeps the
    // plain octets.
    const std::uint64_t position = loadUnsigned(choice, type.lengthWidth) - 1;
    if (position >= type.componentCount) return;
    const ComponentPlan& alternative = type.firstComponent[position];
    if (alternative.type->ownsBlocks && !alternative.isRemoved)
        own(*alternative.type, choice + alternative.offset, copy + alternative.offset);
}

[[gnu::noinline]] void Copier::ownElements(const TypePlan& element, const Value& list, std::uint8_t* copy)
{
    if (!element.ownsBlocks) return;
    const Elements elements{list};
    for (auto each = elements.begin(); each != elements.end(); ++each)
        own(element, each.place(), copy + (each.place() - list.at));
}

[[gnu::noinline]] void Copier::ownArray(const TypePlan& element, const Value& list, std::uint8_t* copy)
{
    const VyrTypeEntry& type = list.type;
    const Elements elements{list};
    if (elements.count() == 0) return store<void*>(copy + type.dataOffset, nullptr);

    const std::uint8_t* const first = elements.begin().place();
    // An overflowing product must not reach the allocation: 2^60 elements of 16 octets would wrap
    // to 0 and yield a null pointer. UINT64_MAX is above the limit in allocate, which raises
    // outOfMemory for it.
    const bool fits = elements.count() <= PTRDIFF_MAX / std::max(type.count, 1u);
    // NULLs may take no room. Their list has a block all the same, or they would be missing.
    void* const block = type.count != 0 ? copyOctets(first, fits ? elements.count() * type.count : UINT64_MAX) : allocate(0);
    store<void*>(copy + type.dataOffset, block);
    if (!element.ownsBlocks) return;
    const Locked array{world_, block};
    for (auto each = elements.begin(); each != elements.end(); ++each)
        own(element, each.place(), array.at() + (each.place() - first));
}

[[gnu::noinline]] void Copier::ownList(const TypePlan& element, const Value& list, std::uint8_t* copy)
{
    const VyrTypeEntry& type = list.type;
    const Elements elements{list};
    auto each = elements.begin();
    // Drops the links to the original's nodes that came with the copied octets. The iterator is
    // taken before this for the same reason as the first node in ownArcs.
    clearShort(copy, type.size);
    ListBuilder builder{world_, type, copy};
    for (; each != elements.end(); ++each) {
        std::uint8_t* const place = builder.append(allocateZeroed(builder.nodeSize()));
        copyShort(place, each.place(), type.count);
        if (element.ownsBlocks) own(element, each.place(), place);
    }
}

// ---- Encodings and what they hold ----

[[gnu::noinline]] void Copier::ownOpenType(const Value& openType, std::uint8_t* copy)
{
    const OpenTypeParts parts = openTypeParts(openType);
    const OpenTypeLayout layout = openTypeLayout(openType.type);
    // An encoding that is left out gets length 0 and a null pointer together, so that the two
    // agree.
    const std::uint32_t length = leaveOut_ & DONT_DO_ENCODED ? 0 : parts.length;
    store<std::uint32_t>(copy + layout.length, length);
    store<void*>(copy + layout.encoding,
                 length ? copyData(heldData(openType, parts.encoding, length), parts.encoding, length) : nullptr);

    void* decoded = nullptr;
    if (parts.decoded && !(leaveOut_ & DONT_DO_DECODED)) {
        // The type of the decoded value is found through parts.pdu. If that names none, the copy
        // ends here, as the value cannot be walked without its type. Unlike the contents in
        // ownContents, the value is copied as a root.
        const VyrTypeEntry* const type = findContentsPdu(world_, openType.table(), parts.pdu);
        if (!type) raise(world_, Row::openTypeCopyFailed);
        decoded = copyAt(*type, openType.mapped(parts.decoded, placeSize(*type)), true);
    }
    store<void*>(copy + layout.decoded, decoded);
    if (openType.type.count == 0) ownUserWord(openType, copy);
}

// The application may keep a word of its own after the parts of an open type.
void Copier::ownUserWord(const Value& openType, std::uint8_t* copy)
{
    // The flag takes precedence over the function, and its word comes from the world block, not
    // from the original. When neither is set, the octets copied with the value stay.
    if (world_.presetDecFlags & VYR_PRESET_USER_WORD) {
        const bool hasRoom = openType.type.size >= sizeof(VyrOpenTypeValue) + sizeof(std::uintptr_t);
        if (hasRoom) store<std::uintptr_t>(copy + sizeof(VyrOpenTypeValue), world_.block->openTypeExtra);
    } else if (world_.userFieldCopy) {
        const auto copyUserWord = reinterpret_cast<VyrUserFieldCopy>(world_.userFieldCopy);
        if (copyUserWord(&world_, openType.at, copy) != 0) raise(world_, Row::userFieldFunctionFailed);
    }
}

[[gnu::noinline]] void Copier::ownContents(const Value& containing, std::uint8_t* copy)
{
    const VyrControlTable& table = containing.table();
    const ContainedParts parts = containedParts(table, containing.type);
    const VyrTypeEntry& encodedType = table.types[parts.encoded->type];
    if (leaveOut_ & DONT_DO_ENCODED)
        std::memset(copy + parts.encoded->offset, 0, placeSize(encodedType));
    else
        ownAt(encodedType, containing.at + parts.encoded->offset, copy + parts.encoded->offset);
    if (!parts.decoded) return;

    const VyrTypeEntry& type = table.types[parts.decoded->type];
    const std::uint8_t* const decoded = containing.follow(parts.decoded->offset, placeSize(type));
    // The encoded part must be done by now: in this scope no data pointer counts as a marked
    // object, and its own may be one.
    const InContents contents{world_, parts};
    store<void*>(copy + parts.decoded->offset,
                 decoded && !(leaveOut_ & DONT_DO_DECODED) ? copyAt(type, decoded, false) : nullptr);
}

// ---- Blocks ----

// pointer: as the value holds it.
void* Copier::copyData(const HeldData& held, const std::uint8_t* pointer, std::uint64_t octets)
{
    // Empty data come out as null even for a marked object, because copyOctets returns null for a
    // count of 0.
    if (octets == 0 || held.object == VYR_OBJECT_NONE) return copyOctets(held.data, octets);

    const Restore flags{world_.decFlags, world_.decFlags | SMART_POINTER | OBJECT_HANDLE};
    if (held.object == VYR_MEMORY) return memory::markObj(world_, VYR_MEMORY, copyOctets(held.data, octets));
    void* const object = const_cast<std::uint8_t*>(pointer);
    // The memory manager decides: sharedObject makes the copy hold the same object as the
    // original, and any other result is what a new object is marked with.
    void* const what = memory::getObj(world_, object);
    return what == sharedObject ? object : memory::markObj(world_, held.object, what);
}

void* Copier::copyOctets(const void* octets, std::uint64_t count)
{
    if (!octets || count == 0) return nullptr;
    void* const block = allocate(count);
    copyShort(Locked{world_, block}.at(), static_cast<const std::uint8_t*>(octets), static_cast<std::size_t>(count));
    return block;
}

inline void* Copier::allocate(std::uint64_t octets, bool root)
{
    // Sizes above PTRDIFF_MAX are not passed to the hook. A null from it is a failure even for 0
    // octets, which ownArray requests for elements that take no room, so callers use the result
    // untested.
    void* const block = octets <= PTRDIFF_MAX ? world_.block->allocHooks.allocValue(&world_, octets, root) : nullptr;
    if (!block) raise(world_, Row::outOfMemory, octets);
    return block;
}

void* Copier::allocateZeroed(std::uint64_t octets)
{
    void* const block = allocate(octets);
    clearShort(Locked{world_, block}.at(), static_cast<std::size_t>(octets));
    return block;
}

} // namespace vyr

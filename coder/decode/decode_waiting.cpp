// After the PDU: decodes the open types that were left encoded because their selecting component had not been decoded yet, or
// because the application wants their encoding too.
#include "coder/decode/relations.hpp"
#include "coder/nested/error_hook.hpp"
#include "coder/nested/nested_decode.hpp"
#include "coder/nested/path_for_nested.hpp"
#include "core/base/call_report.hpp"
#include "core/base/errors.hpp"
#include "core/base/globals.hpp"
#include "core/memory/locked.hpp"
#include "core/model/facts.hpp"
#include "core/model/held_data.hpp"
#include "core/notes/notes.hpp"
#include "core/primitives/integers.hpp"
#include "core/table/constraint_nodes.hpp"
#include "vyr/flags.h"
#include "vyr/open_types.h"

namespace vyr {
namespace {

// The decoder that needs no nested call, for encodings that follow the rules of the call.
OpenTypeDecoder directDecoder(const VyrGlobal& world, const WaitingOpenType& openType)
{
    if (openType.rules != world.encRules || (world.errorHookObject && !openType.hadErrorHook)) return nullptr;
    switch (openType.rules) {
        case VYR_BER:
        case VYR_DER:
        case VYR_CER: return published(vyrOpenTypeDecoders.ber);
        case VYR_PER_ALIGNED:
        case VYR_PER_UNALIGNED: return published(vyrOpenTypeDecoders.per);
        default: return nullptr;
    }
}

struct Decoded
{
    int code;
    int pdu;
    void* value;
};

// A kept encoding of BER or XML is one element. Others end where the open type does, so octets may follow the value in it.
bool mayHaveRest(const WaitingOpenType& openType, std::uint32_t flags)
{
    const bool isPer = openType.rules == VYR_PER_ALIGNED || openType.rules == VYR_PER_UNALIGNED;
    return openType.rules == VYR_OER || (isPer && !(flags & VYR_RELAXED));
}

Decoded decodeByNestedCall(VyrGlobal& world, const WaitingOpenType& openType, int pdu, const VyrBuf& encoding,
                           std::uint32_t flags)
{
    VyrWorldBlock& block = *world.block;
    std::uint32_t state = block.state | VYR_STATE_DEFERRED_NESTED;
    if (world.decFlags & COMPRESS) state |= VYR_STATE_STORED_ENCODING;
    const Restore blockState{block.state, state};
    const Restore errorLine{block.errorLine, openType.text.line};
    const Restore errorColumn{block.errorColumn, openType.text.column};
    const PathForNested path{world};
    const auto rules = static_cast<std::int32_t>(openType.rules);
    ErrorHook noHook{};
    ErrorHook& hook = openType.hadErrorHook || !world.errorHookObject ? noHook : *errorHookOf(world);
    const Restore leavesNested{hook.leavesNested, 1};
    NestedResult result = decodeNested(world, rules, pdu, encoding, flags);
    if (result.code == VYR_RC_INPUT_TOO_SHORT) result.code = VYR_RC_INVALID_ENCODING; // the message itself is complete
    if (result.code != 0) failOrContinue(world, result.code, rules);
    if (result.code == 0 && mayHaveRest(openType, flags) && result.consumed != encoding.length)
        raise(world, Row::inconsistentLengths);
    return {result.code, pdu, result.value};
}

Decoded decodeContents(VyrGlobal& world, const WaitingOpenType& openType, int pdu, VyrBuf encoding, std::uint32_t flags)
{
    const OpenTypeDecoder decode = directDecoder(world, openType);
    if (!decode) return decodeByNestedCall(world, openType, pdu, encoding, flags);
    void* octets = encoding.value;
    void* value = nullptr;
    std::uint32_t objectFlag = 0;
    const int code = decode(&world, &pdu, &octets, &encoding.length, &value, &objectFlag, world.walkTable, flags);
    return {code, pdu, value};
}

void freePlainEncoding(VyrGlobal& world, void* encoding)
{
    const Restore decFlags{world.decFlags, world.decFlags & ~std::uint32_t{SMART_POINTER}};
    memory::freeBuf(world, encoding);
}

void decodeOpenType(VyrGlobal& world, const WaitingOpenType& openType, int pdu)
{
    const Locked block{world, openType.place.block};
    std::uint8_t* const at = block.at() + openType.place.offset;
    const VyrTypeEntry& type = world.walkTable->types[openType.type];
    const OpenTypeLayout layout = openTypeLayout(type);
    VyrBuf encoding{load<std::uint32_t>(at + layout.length), load<unsigned char*>(at + layout.encoding)};
    if (encoding.length == 0 || !encoding.value) return;

    void* const kept = encoding.value;
    std::uint32_t flags = world.nestedDecFlags & ~std::uint32_t{SMART_POINTER};
    int object = VYR_OBJECT_NONE;
    if (mayHoldObjects(world, type)) {
        const Restore decFlags{world.decFlags, world.decFlags | SMART_POINTER};
        object = memory::testObj(world, kept);
        if (object == VYR_FILE) encoding.length = 0;
    }
    // For plain octets the flag would open the application's input file in their place.
    if (object != VYR_OBJECT_NONE) flags |= SMART_POINTER;

    world.block->keepEncoding = 0;
    const Decoded contents = [&] {
        const Locked octets{world, object == VYR_OBJECT_NONE ? kept : nullptr};
        if (octets.at()) encoding.value = octets.at();
        if (openType.isEmpty) encoding.length = 0;
        return decodeContents(world, openType, pdu, encoding, flags);
    }();
    if (layout.pduWidth != 0)
        storeUnsigned(world, at, static_cast<int>(layout.pduWidth), static_cast<std::uint32_t>(contents.pdu));
    store<void*>(at + layout.decoded, contents.value);

    const bool isReplaced = contents.code == 0 && !world.block->keepEncoding && !(flags & DONT_FREE_ENCODED);
    world.block->keepEncoding = 0;
    if (!isReplaced) return;
    store<std::uint32_t>(at + layout.length, 0);
    store<void*>(at + layout.encoding, nullptr);
    if (flags & BUFFER_PROVIDED) return;
    // Plain octets are freed at once: each level of nested open types holds a copy of all the levels inside it.
    if (object == VYR_OBJECT_NONE)
        freePlainEncoding(world, kept);
    else
        notesOf(world).replacedObjects.push_back(kept);
}

// Under OER an open type stays encoded if its key follows it: programs rely on that.
bool staysEncoded(const VyrGlobal& world, const WaitingOpenType& openType)
{
    return world.encRules == VYR_OER && openType.isKeyBehind;
}

void decodeWaiting(VyrGlobal& world, const WaitingOpenType& openType)
{
    if (staysEncoded(world, openType)) return;
    Paths& paths = notesOf(world).paths;
    VyrFrame way = paths.open(openType.path(), world.walkTable->types[openType.type]);
    const Restore frames{world.frames, &way};
    const int pdu = contentsOf(world, openType);
    if (pdu == 0) return;
    way.kind = VYR_FRAME_PDU;
    way.number = pdu;
    paths.continueFrom(openType.path());
    if (openType.isUncheckable) raise(world, Row::xmlTagExpected);

    VyrWorldBlock& block = *world.block;
    const std::uint32_t stored = openType.inStoredEncoding ? VYR_STATE_STORED_ENCODING : 0;
    const Restore depth{block.seqSetDepth, openType.depth};
    const Restore state{block.state, (block.state & ~std::uint32_t{VYR_STATE_STORED_ENCODING}) | stored};
    decodeOpenType(world, openType, pdu);
}

} // namespace
} // namespace vyr

using namespace vyr;

void vyrDecodeRestOfOpenType(VyrGlobal* world)
{
    WorldNotes* const notes = isInCall(world) ? findNotes(*world) : nullptr;
    if (!notes) return;
    const Restore valueBase{world->decValueBase};
    const Restore pduNumber{world->pduNumber};
    const KeepReport report{*world}; // of the message: nested calls and callbacks make their own
    // The contents may hold waiting open types themselves, which come after all others.
    while (notes->scopes.anyReady()) {
        const WaitingOpenType openType = notes->scopes.takeReady();
        if (openType.place.block) decodeWaiting(*world, openType);
    }
}

void vyrFreeEncodedTypesList(VyrGlobal* world, std::uint8_t freeEncodings)
{
    WorldNotes* const notes = world ? findNotes(*world) : nullptr;
    if (!notes) return;
    const Restore decFlags{world->decFlags, world->decFlags | SMART_POINTER};
    for (void* const object : notes->replacedObjects) {
        if (!freeEncodings) break;
        if (world->callerIsDecoder != VYR_CALLER_ENCODER)
            memory::freeDeferred(*world, object);
        else
            memory::freeBuf(*world, object);
    }
    notes->forgetObjects();
}

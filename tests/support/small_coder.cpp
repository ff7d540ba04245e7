/*
 * Encodes and decodes values by walking their type entries, structures recursively and the leaves
 * as integers or text. encode and decode each hand runCall a body and a clean-up; flags and
 * pointers that the body sets on its way tell the clean-up how far it came and what is to be
 * undone. Output and Input pass the octets through blocks of the memory manager, so neither
 * direction needs the encoding in one piece. link enters both functions in a world, which has to
 * be done before that world can code with them.
 */
#include "tests/support/small_coder.hpp"

#include <algorithm>
#include <optional>
#include <utility>

#include "coder/check_constraints.hpp"
#include "coder/decode/nesting.hpp"
#include "core/call/call.hpp"
#include "core/call/frame.hpp"
#include "core/memory/locked.hpp"
#include "core/memory/manager.hpp"
#include "core/model/components.hpp"
#include "core/model/pieces.hpp"
#include "vyr/settings.h"

namespace vyr::test {

thread_local std::function<void(VyrGlobal&)> SmallCoder::atValue;
thread_local std::function<void(VyrGlobal&)> SmallCoder::atCleanUp;

namespace {

void call(const std::function<void(VyrGlobal&)>& hook, VyrGlobal& world)
{
    if (hook) hook(world);
}

// ---- Encoding ----

struct Output
{
    VyrGlobal& world;
    void* handle;
    std::uint32_t room;
    bool open = false;
    unsigned char* block = nullptr;
    std::uint32_t used = 0;

    void begin()
    {
        // Set before the call, so that the clean-up also discards an output whose beginning
        // failed.
        open = true;
        block = memory::beginOutput(world, &handle, &room, true);
    }
    void put(std::uint8_t octet)
    {
        // A full block is handed over only when another octet comes, so an encoding that just
        // fills its block leaves used == room for finish.
        if (used == room) {
            block = memory::flushOutputBlock(world, &handle, used, &room);
            used = 0;
        }
        block[used++] = octet;
    }
    std::uint32_t finish(int keep)
    {
        open = false;
        return memory::finishOutput(world, &handle, used, keep);
    }
};

void write(Output& output, const Value& value)
{
    Frame frame{output.world, value.type};
    if (!value) raise(output.world, Row::nullInInput);
    if (value.kind().family == Family::structure) {
        for (const Component component : Components{value}) {
            frame.descend(*component.field, component.number);
            if (component.field->flags & VYR_FIELD_MAY_BE_ABSENT) output.put(component.present());
            if (component.present()) write(output, component.value());
        }
        return;
    }
    call(SmallCoder::atValue, output.world);
    if (value.kind().family == Family::integer) {
        const std::int64_t number = value.signedAt(0, value.type.lenWidth);
        // Highest octet first, with the sign carried through all 8: 300 gives 00 00 00 00 00 00 01
        // 2C, and -1 gives eight times FF.
        for (int shift = 56; shift >= 0; shift -= 8) output.put(static_cast<std::uint8_t>(number >> shift));
        return;
    }
    for (const Piece text : Pieces{value}) {
        if (text.units > 255) raise(output.world, Row::sizeTooLong, text.units);
        output.put(static_cast<std::uint8_t>(text.units));
        std::for_each_n(text.data, text.units, [&](std::uint8_t octet) { output.put(octet); });
    }
}

int encode(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags)
{
    static constexpr CallKind kind{Registry::berEncoder, Direction::encode};
    Output output{*world, buffer->value, buffer->length};
    const void* walked = nullptr;
    return runCall(
        *world, kind, flags,
        [&](Call& call) {
            const VyrTypeEntry& type = resolvePdu(*world, pdu);
            call.top.number = pdu;
            // Checked ahead of output.begin(), so a value that fails its constraints leaves no
            // output to discard.
            checkConstraints(call, pdu, value);
            output.begin();
            // Noted before the walk begins, since the clean-up has to end it if anything from here
            // on raises.
            walked = value;
            write(output, valueIn(*world, type, memory::beginValueWalk(*world, value, placeSize(type))));
            buffer->length = output.finish(1);
            buffer->value = static_cast<unsigned char*>(output.handle);
            memory::endValueWalk(*world, value);
        },
        [&](Call&) {
            test::call(SmallCoder::atCleanUp, *world);
            if (walked) memory::endValueWalk(*world, walked);
            if (!output.open) return;
            memory::discardOutput(*world);
            output.finish(0);
        });
}

// ---- Decoding ----

struct Input
{
    VyrGlobal& world;
    void* handle;
    std::uint32_t size;
    bool open = false;
    const unsigned char* block = nullptr;
    std::uint32_t position = 0;
    std::uint32_t passed = 0;

    void begin()
    {
        open = true;
        block = memory::openDecoderInput(world, &handle, &size);
    }
    std::uint8_t get()
    {
        if (position == size) {
            passed += size;
            // Both are zero before the next block is fetched, so that close still counts right if
            // the fetch raises or the input has ended.
            position = size = 0;
            block = memory::nextInputBlock(world, &handle, &size);
            if (size == 0) raise(world, Row::endOfInput);
        }
        return block[position++];
    }
    void close()
    {
        open = false;
        // With blocks of 3 octets and 7 octets read, passed is 6 and position is 1, which makes 7.
        world.bytesRead = passed + position;
        memory::closeDecoderInput(world, &handle, position);
    }
};

// Value blocks are handles: written through Locked, one access at a time.
struct Place
{
    void* handle;
    std::size_t offset;

    Place at(std::size_t further) const { return {handle, offset + further}; }
    template <class Write>
    void write(VyrGlobal& world, Write&& write) const
    {
        const Locked block{world, handle};
        write(block.at() + offset);
    }
};

void readText(Input& input, const Place& pointer)
{
    const std::size_t length = input.get();
    const Place text{memory::allocDecoded(input.world, length + 1), 0};
    // The text is hung on the value before its octets are read; if the input ends amid them, the
    // block can be reached through the value that goes to memory::freePartial.
    pointer.write(input.world, [&](std::uint8_t* at) { store<void*>(at, text.handle); });
    for (std::size_t i = 0; i < length; ++i) {
        const std::uint8_t octet = input.get();
        text.at(i).write(input.world, [&](std::uint8_t* at) { *at = octet; });
    }
}

void read(Input& input, const VyrTypeEntry& type, const Place& place)
{
    VyrGlobal& world = input.world;
    std::optional<NestedStructure> nested;
    // Held until this call returns, and so over the calls of read for the components; types
    // without parts take none.
    if (kindInfo(type).hasParts()) nested.emplace(world);
    Frame frame{world, type};
    if (kindInfo(type).family == Family::structure) {
        for (std::uint32_t i = 0; i < type.count; ++i) {
            const VyrFieldEntry& field = world.walkTable->fields[type.index + i];
            frame.descend(field, i + 1);
            if ((field.flags & VYR_FIELD_MAY_BE_ABSENT) && input.get() == 0) continue;
            if (field.presenceBit >= 0) {
                place.write(world, [&](std::uint8_t* at) { setPresenceBit(at, field.presenceBit, type.lenWidth); });
            }
            read(input, world.walkTable->types[field.type], place.at(field.offset));
        }
        return;
    }
    call(SmallCoder::atValue, world);
    if (kindInfo(type).family != Family::integer) return readText(input, place);
    std::uint64_t number = 0;
    for (int i = 0; i < 8; ++i) number = number << 8 | input.get();
    // The octets 00 00 00 00 00 00 01 2C give 300. The width in memory is that of the type, not
    // the 8 octets of the encoding.
    place.write(world, [&](std::uint8_t* at) { storeInteger(at, type.lenWidth, number); });
}

int decode(VyrGlobal* world, int* pdu, VyrBuf* buffer, void** value, std::uint32_t flags)
{
    static constexpr CallKind kind{Registry::berDecoder, Direction::decode};
    Input input{*world, buffer->value, buffer->length};
    bool building = false;
    return runCall(
        *world, kind, flags,
        [&](Call& call) {
            vyrResetNesting(world);
            *pdu = pduToDecode(*world, *pdu);
            const VyrTypeEntry& type = resolvePdu(*world, *pdu);
            call.top.number = *pdu;

            // The caller's area is taken out of *value, which then stays null until the first
            // block is allocated, so the clean-up doesn't take the area for a value.
            void* const area = flags & BUFFER_PROVIDED ? std::exchange(*value, nullptr) : nullptr;
            // decLength is an input here, the size of the area or the limit under RESTRAIN, and
            // becomes the memory used at the end of a decode that succeeds.
            const std::uint32_t room = world->decLength;
            memory::beginDecodeMemory(*world, area, area ? room : buffer->length, flags & RESTRAIN ? &room : nullptr);
            building = true;
            input.begin();
            *value = memory::allocDecoded(*world, placeSize(type), true);
            read(input, type, {*value, 0});
            // Closed before the constraints are checked, so bytesRead is set even if they fail.
            // building stays true until after them, so the value is then freed.
            input.close();
            checkConstraints(call, *pdu, *value);
            world->decLength = memory::memoryUsed(*world, value);
            building = false;
        },
        [&](Call&) {
            test::call(SmallCoder::atCleanUp, *world);
            if (input.open) input.close();
            if (building) memory::freePartial(*world, *pdu, *value);
        });
}

} // namespace

void SmallCoder::link(VyrGlobal* world)
{
    world->block->berEncode = encode;
    world->block->berDecode = decode;
}

} // namespace vyr::test

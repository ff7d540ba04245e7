// ANY, open types and CONTAINING: values that hold a complete encoding, or a value to be encoded in its place.
#include <algorithm>

#include "ber/encode/stored.hpp"
#include "ber/encode/strings.hpp"
#include "ber/trace/ber_trace.hpp"
#include "coder/contents_type.hpp"
#include "coder/encode/contained.hpp"
#include "coder/encode/stored_ber.hpp"
#include "core/base/undo.hpp"
#include "core/call/frame.hpp"

namespace vyr::ber::encode {
namespace {

// ---- ANY ----

template <Order order>
[[gnu::noinline]] void putAnySlowPath(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece encoding = dataOf(encoder.valueOf(type, value), type.form);
    checkLength(encoder, type, encoding.length);
    if (encoding.length == 0) raise(encoder.world, Row::emptyAny);
    if (encoding.data) refuseStoredXml(encoder.world, encoding.octets());
    encoder.putConstructed(type.tags, [&] { putOctets(encoder, encoder.out, encoding, encoding.length); });
}

template <Form form, Order order>
void writeAny(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const auto [data, length] = plainData<form>(encoder, type, value);
    if (!data || length == 0 || *data == '<' || !encoder.isShort(type, length)) return putAnySlowPath(encoder, type, value);
    encoder.putShort(type, {data, length});
}

template <Order order>
void writeAnyList(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const std::size_t before = encoder.out.written();
    encoder.putConstructed(type.tags, [&] {
        for (const Piece encoding : Pieces{encoder.valueOf(type, value), order}) {
            if (encoding.length == 0) raise(encoder.world, Row::emptyAny);
            if (encoding.missing()) raise(encoder.world, Row::nullInInput);
            putOctets(encoder, encoder.out, encoding, encoding.length);
        }
    });
    if (encoder.out.written() == before) reportEmpty(encoder.world);
}

// ---- Open types ----

// The components of a value share one frame. Messages and traces of nested contents must not show the field and number that
// an earlier component has left in it.
void clearFrame(VyrGlobal& world)
{
    VyrFrame& frame = *world.frames;
    frame = {frame.parent, nullptr, frame.type, 0, VYR_FRAME_FIELD};
}

template <Order order>
void putDecoded(Encoder<order>& encoder, const Value& openType, const Type& contents, const std::uint8_t* decoded)
{
    clearFrame(encoder.world);
    const Frame frame{encoder.world, *contents.entry};
    encoder.write(contents, openType.mapped(decoded, placeSize(*contents.entry)));
}

template <Order order>
void putStored(Encoder<order>& encoder, const StoredEncoding& stored)
{
    if (stored.data && !isOneBerValue({stored.data, stored.length})) raise(encoder.world, Row::misencodedValue);
    stored.putTo(encoder.out);
}

template <Order order>
void writeOpenType(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const Value openType = encoder.valueOf(type, value);
    const OpenTypeParts parts = openTypeParts(openType);
    const std::size_t start = encoder.beginContents(type);
    if (parts.length != 0 && parts.encoding) {
        putStored(encoder, {openType, parts});
    } else {
        const Type& contents = encoder.typeOf(typeToEncode(world, parts, encoder.has(AUTOMATIC_ENCDEC)));
        putDecoded(encoder, openType, contents, parts.decoded);
    }
    encoder.endContents(type, start);
}

// A stored encoding begins with the tag of its type. Only that of a CHOICE may begin with any: newer versions may have added an
// alternative.
void refuseOtherTypes(const Context& context, const Type& openType, const Type& contents, Octets encoding)
{
    if (openType.tags.empty()) return refuseForeign(context, encoding);
    const bool hasTag = !isImplicit(openType) && !contents.tags.empty();
    if (!isOneBerValue(encoding) || (hasTag && contents.tags[0] != tagOf(encoding))) raise(context.world, Row::misencodedValue);
}

// An open type that is bound to one PDU type. Its last tags are those of that type, which a stored encoding has already. An
// implicit tag has replaced the first of them in the table, but not in the stored encoding.
template <Order order>
void writeBoundOpenType(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    constexpr bool isForward = order == Order::forward;
    VyrGlobal& world = encoder.world;
    const Value openType = encoder.valueOf(type, value);
    const OpenTypeParts parts = openTypeParts(openType);
    const Type& contents = encoder.typeOf(contentsType(world, type.entry->index));
    if (parts.length == 0 || !parts.encoding) {
        // Written forward, an implicit tag needs the stored identifier first, for its form.
        if (!encoder.has(DEFER)) raise(world, isForward && isImplicit(type) ? Row::emptyOpenType : Row::deferredWithoutLength);
        if (!parts.decoded) raise(world, Row::nullInInput);
        Type tagged = contents;
        tagged.setTags(type.tags);
        return putDecoded(encoder, openType, tagged, parts.decoded);
    }

    const StoredEncoding encoding{openType, parts};
    const Tags own = type.tags.first(type.tags.size() - std::min(type.tags.size(), contents.tags.size()));
    if (encoding.data) refuseOtherTypes(encoder, type, contents, {encoding.data, encoding.length});
    if (!isImplicit(type) || own.size() == type.tags.size())
        return encoder.putConstructed(own, [&] { encoding.putTo(encoder.out); });

    const StoredIdentifier stored = readIdentifier(world, encoding);
    const Header identifier{type.tags[own.size()], stored.isConstructed};
    encoder.putConstructed(own, [&] {
        if (isForward) encoder.put(identifier);
        encoding.putTo(encoder.out, stored.size);
        if (!isForward) encoder.put(identifier);
    });
}

// ---- CONTAINING ----

// The string that holds the encoding is written with the tags of the whole value, and has no frame or trace of its own.
template <Order order>
void writeContaining(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const Component& encoded = type.berComponents[0];
    Type string = *encoded.ber;
    string.setTags(type.tags);
    const std::uint8_t* const place = value + encoded.offset;
    const bool isDecoded = type.componentCount > 1 && loadPointer(value + type.berComponents[1].offset);
    if (!isDecoded || loadPointer(place + string.dataOffset)) return string.write(encoder, string, place);

    clearFrame(encoder.world);
    const Restore around{BerTrace::around, encoder.trace};
    const ContainedEncoding contents{encoder.valueOf(type, value)};
    checkLength(encoder, string, contents.length());
    if (string.unit == Unit::bit) return putLongBitString(encoder, string, contents.data(), contents.length());
    putLongString(encoder, string, {contents.data(), static_cast<std::size_t>(contents.length())});
}

} // namespace

Routine openTypeRoutine(const Type& type)
{
    switch (type.entry->kind) {
        case VYR_KIND_ANY_VARYING: return {writeAny<Form::varying>, writeAny<Form::varying>};
        case VYR_KIND_ANY_UNBND: return {writeAny<Form::pointer>, writeAny<Form::pointer>};
        case VYR_KIND_ANY_LINK:
        case VYR_KIND_ANY_DLINK: return {writeAnyList, writeAnyList};
        case VYR_KIND_OPEN_TYPE: return {writeOpenType, writeOpenType};
        case VYR_KIND_CONTAINING: return {writeContaining, writeContaining};
        default: return {writeBoundOpenType, writeBoundOpenType};
    }
}

// X.690 8.1.2
StoredIdentifier readIdentifier(VyrGlobal& world, const StoredEncoding& encoding)
{
    const auto octetAt = [&](std::uint32_t index) {
        if (index >= encoding.length) raise(world, Row::misencodedValue);
        if (encoding.data) return encoding.data[index];
        return memory::readObjectOctet(world, const_cast<std::uint8_t*>(encoding.held), encoding.start + index);
    };
    const std::uint8_t first = octetAt(0);
    const bool isConstructed = (first & 0x20) != 0;
    if ((first & 0x1F) != 0x1F) return {1, isConstructed};

    constexpr std::uint32_t mostBeforeLastOctet = 512;
    std::uint32_t size = 1;
    for (std::uint32_t number = 0;; number <<= 7) {
        const std::uint8_t octet = octetAt(size++);
        number |= octet & 0x7F;
        if (!(octet & 0x80)) return {size, isConstructed};
        if (number >= mostBeforeLastOctet) raise(world, Row::tagTooLong, number);
    }
}

// The error names the nearest enclosing component or, outside of any, the nearest alternative.
void reportEmpty(VyrGlobal& world)
{
    VyrFrame* holder = nullptr;
    for (VyrFrame* around = world.frames->parent; around->kind == VYR_FRAME_FIELD; around = around->parent) {
        const Family family = kindInfo(*around->type).family;
        if (family == Family::structure || (family == Family::choice && !holder)) holder = around;
        if (family == Family::structure) break;
    }
    if (!holder) return;
    world.frames = holder;
    raise(world, Row::emptyComponent, holder->number);
}

} // namespace vyr::ber::encode

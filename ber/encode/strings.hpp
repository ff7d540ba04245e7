// What the routines for strings, and for values that are held like strings, have in common.
//
//     const auto [data, units] = plainData<form>(encoder, type, value);      fast path
//     if (data) ...
//
//     const Piece data = dataOf(encoder.valueOf(type, value), type.form);    any form, with errors
//     checkLength(encoder, type, data.length);
//     putString(encoder, type, false, data.length, [&](auto& out) { putOctets(encoder, out, data, data.length); });
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "ber/encode/encoder.hpp"
#include "ber/string_types.hpp"
#include "core/base/errors.hpp"
#include "core/model/pieces.hpp"

namespace vyr::ber::encode {

// ---- Reading the value ----

struct PlainData
{
    const std::uint8_t* data;
    std::size_t units;
};

// The data of a string or an array, if they lie in ordinary memory and break no bound. Otherwise data is nullptr.
template <Form form>
PlainData plainData(const Context& context, const Type& type, const std::uint8_t* value)
{
    if constexpr (form == Form::text) {
        const std::uint64_t length = type.isPointer ? std::strlen(reinterpret_cast<const char*>(value))
                                                    : onlyPiece(context.valueOf(type, value), form).length;
        return {length < type.allowedLengths ? value : nullptr, static_cast<std::size_t>(length)};
    }
    const std::uint64_t units = loadUnsigned(value, type.lengthWidth);
    if (units >= type.allowedLengths || (form == Form::pointer && !context.hasPlainHandles)) return {};
    const std::uint8_t* const place = value + type.dataOffset;
    return {form == Form::pointer ? loadPointer(place) : place, static_cast<std::size_t>(units)};
}

// The data of a string that is not segmented, in memory or in a marked object. Raises Row::nullInInput for a NULL pointer.
inline Piece dataOf(const Value& string, Form form)
{
    const Piece data = onlyPiece(string, form);
    if (data.missing()) raise(string.world, Row::nullInInput);
    return data;
}

// The bound of a NUL-terminated text includes the NUL, unless it is 0.
constexpr bool countsNul(const VyrTypeEntry& type) { return kindInfo(type).form == Form::text && type.bound != 0; }

// Raises Row::sizeExceeded for more than fits in place and, unless the call checks nothing, for more than the type allows;
// Row::lengthTooLong for more than any encoding holds.
void checkBound(const Context& context, const VyrTypeEntry& type, std::uint64_t length);
inline void checkLength(const Context& context, const Type& type, std::uint64_t length)
{
    if (length >= type.allowedLengths) checkBound(context, *type.entry, length);
}

inline std::uint8_t octetAt(VyrGlobal& world, const Piece& piece, std::uint64_t index)
{
    if (piece.data) return piece.data[index];
    return memory::readObjectOctet(world, const_cast<std::uint8_t*>(piece.held), static_cast<std::uint32_t>(index));
}

// ---- Writing contents. Out is the encoder's output or CerSegments ----

// Cuts a long string into segments of 1000 contents octets and a last one (X.690 9.2).
class CerSegments
{
public:
    static constexpr std::uint64_t most = 1000;

    // units: octets or bits of the whole string.
    CerSegments(Encoder<Order::forward>& encoder, bool isBits, std::uint64_t units)
        : encoder_{encoder}, isBits_{isBits}, unusedBits_{isBits ? -units & 7 : 0}, left_{isBits ? (units + 7) / 8 : units}
    {
    }

    void put(std::uint8_t octet) { put(Octets{&octet, 1}); }
    void put(Octets octets);

private:
    Encoder<Order::forward>& encoder_;
    bool isBits_;
    std::uint64_t unusedBits_;
    std::uint64_t left_;     // octets for the segments that have not begun
    std::uint64_t room_ = 0; // in the current one
};

// One octet, and after it what putRest() puts.
template <Order order, class Out, class PutRest>
void putBehind(Out& out, std::uint8_t first, PutRest putRest)
{
    if (order == Order::forward) out.put(first);
    putRest();
    if (order == Order::backward) out.put(first);
}

// The first count octets of a piece. A marked object is copied from its file into the output.
template <Order order, class Out>
void putOctets(Encoder<order>& encoder, Out& out, const Piece& piece, std::uint64_t count)
{
    if (piece.data) return out.put(Octets{piece.data, static_cast<std::size_t>(count)});
    if (count != 0) encoder.out.putObject(piece.held, 0, count);
}

// The first count bits of a piece, with the unused ones cleared (X.690 11.2.1).
template <Order order, class Out>
void putBits(Encoder<order>& encoder, Out& out, const Piece& piece, std::uint64_t count)
{
    const auto putLastOctet = [&] {
        if (count % 8 != 0) out.put(static_cast<std::uint8_t>(octetAt(encoder.world, piece, count / 8) & 0xFF00 >> count % 8));
    };
    if (order == Order::backward) putLastOctet();
    putOctets(encoder, out, piece, count / 8);
    if (order == Order::forward) putLastOctet();
}

// ---- Writing whole values ----

// A string of any length, in segments where CER wants them. putData(out) puts its units octets or bits.
template <Order order, class PutData>
void putString(Encoder<order>& encoder, const Type& type, bool isBits, std::uint64_t units, PutData putData)
{
    const std::uint64_t length = isBits ? (units + 7) / 8 + 1 : units;
    if constexpr (order == Order::forward) {
        if (encoder.isCer() && length > CerSegments::most) {
            CerSegments segments{encoder, isBits, units};
            return encoder.putConstructed(type.tags, [&] { putData(segments); });
        }
    }
    const auto putAll = [&] { putData(encoder.out); };
    encoder.putPrimitive(type, length, [&] { isBits ? putBehind<order>(encoder.out, -units & 7, putAll) : putAll(); });
}

template <Order order>
[[gnu::noinline]] void putLongString(Encoder<order>& encoder, const Type& type, Octets contents)
{
    putString(encoder, type, false, contents.size(), [&](auto& out) { out.put(contents); });
}

template <Order order>
[[gnu::noinline]] void putLongBitString(Encoder<order>& encoder, const Type& type, const std::uint8_t* data, std::uint64_t bits)
{
    putString(encoder, type, true, bits, [&](auto& out) { putBits(encoder, out, Piece{data, bits, bits}, bits); });
}

// A primitive value whose contents octets are a marked object.
template <Order order>
[[gnu::noinline]] void putMarkedObject(Encoder<order>& encoder, const Type& type, const Piece& object)
{
    encoder.putPrimitive(type, object.length, [&] { putOctets(encoder, encoder.out, object, object.length); });
}

} // namespace vyr::ber::encode

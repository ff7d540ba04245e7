// Headers that are long or cross the end of a block, and the routines that every kind shares.
#include "ber/encode/encoder.hpp"

#include "core/base/errors.hpp"

namespace vyr::ber::encode {

// Puts single octets, so a header may be spread over two blocks. Forward starts with the high
// octet, backward with the low one: 0x3082 goes out as 82, then 30, and reads 30 82 in the
// finished output.
template <Order order>
[[gnu::noinline]] static void putAtEdge(BasicOutput<order>& out, Header header)
{
    for (unsigned done = 0; done != header.size; ++done)
        out.put(static_cast<std::uint8_t>(header.octets >> 8 * (order == Order::forward ? header.size - 1 - done : done)));
}

template <Order order>
void Encoder<order>::put(Header header)
{
    constexpr std::size_t word = sizeof header.octets;
    // A whole word is needed even for a header of 2 octets, since the stores below write all 8.
    if (out.room() < word) [[unlikely]]
        return putAtEdge(out, header);
    std::uint8_t* const place = out.take(header.size);
    // Forward, the header is moved to the front of the word: 0x3003 is shifted by 48 bits, and the
    // 6 zeros after it land in free room. Backward, the word ends where the header ends, and the
    // zeros lie in front of it.
    if constexpr (isForward)
        store<std::uint64_t>(place, fromBigEndian(header.octets << 8 * (word - header.size)));
    else
        store<std::uint64_t>(place + header.size - word, fromBigEndian(header.octets));
}

// Takes the shortest form of the length: 127 is 7F, 128 is 81 80, 300 is 82 01 2C. An identifier
// has at most 3 octets and a length at most 5, which just fit the 8 octets of a Header.
template <Order order>
void Encoder<order>::putHeader(std::uint16_t tag, bool isConstructed, std::uint64_t length)
{
    Header header{tag, isConstructed};
    const auto number = static_cast<std::uint32_t>(length);
    if (length <= 0x7F) {
        header.append(number);
    } else if (length <= 0xFF) {
        header.append(0x8100 | number, 2);
    } else if (length <= 0xFFFF) {
        header.append(0x820000 | number, 3);
    } else {
        if (length > UINT32_MAX) raise(world, Row::lengthTooLong, length);
        const unsigned count = length <= 0xFFFFFF ? 3 : 4;
        // Appended in two steps because up to 5 octets don't fit the 32 bits that append takes.
        // 70000 gives 83, then 01 11 70.
        header.append(0x80 | count);
        header.append(number, count);
    }
    put(header);
}

template <Order order>
std::size_t Encoder<order>::beginTags(Tags tags)
{
    // Backward, nothing can be put yet, as the lengths are known only after the contents. The
    // result then just marks where these began.
    if constexpr (isForward) {
        for (const std::uint16_t tag : tags) {
            Header header{tag, true};
            header.append(indefiniteLength);
            put(header);
        }
    }
    return out.written();
}

template <Order order>
void Encoder<order>::beginPrimitive(Tags tags, std::uint64_t length)
{
    if (tags.empty()) return;
    // The outer tags are constructed and may have indefinite lengths. The innermost is primitive,
    // which needs a definite one.
    beginTags(tags.first(tags.size() - 1));
    putHeader(tags.back(), false, length);
}

// isConstructed: the form of the innermost tag.
template <Order order>
void Encoder<order>::endTags(Tags tags, std::size_t start, bool isConstructed)
{
    // Goes from the innermost tag outward. Backward, written() includes the headers already put,
    // so 5 octets of contents with a header of 2 give the outer tag a length of 7. Forward, each
    // constructed tag gets its 00 00, and a primitive innermost one gets none.
    for (std::size_t level = tags.size(); level != 0; --level, isConstructed = true) {
        if constexpr (!isForward)
            putHeader(tags[level - 1], isConstructed, out.written() - start);
        else if (isConstructed)
            putHeader(0, false, 0); // end-of-contents
    }
}

template <Order order>
void Encoder<order>::endLongContents(const Type& type, std::size_t start)
{
    // The usual case of one tag written backward is done below without the loop, with the same
    // result as endTags.
    if (isForward || type.tags.size() != 1) return endTags(type.tags, start, true);
    putHeader(type.tags[0], true, out.written() - start);
}

template <Order order>
void Encoder<order>::putLongPrimitive(const Type& type, Octets contents)
{
    putPrimitive(type, contents.size(), [&] { out.put(contents); });
}

// The member templates are defined in this file, so both directions have to be instantiated here
// for other files to link.
template class Encoder<Order::forward>;
template class Encoder<Order::backward>;

const std::uint8_t* Context::pointedAt(const Type& type, const std::uint8_t* place) const
{
    const std::uint8_t* const value = valueOf(type, place).follow(0, type.size);
    // Callers get a pointer that is never null.
    if (!value) raise(world, Row::nullInInput);
    return value;
}

namespace {

template <Order order>
[[gnu::noinline]] void putMapped(Encoder<order>& encoder, const Type& type, const std::uint8_t* place)
{
    type.writeValue(encoder, type, encoder.pointedAt(type, place));
}

template <Order order>
void putPointed(Encoder<order>& encoder, const Type& type, const std::uint8_t* place)
{
    const std::uint8_t* const value = loadPointer(place);
    // The address is used directly only when handles are plain. NULL takes the other way too, so
    // that pointedAt raises the error.
    if (!value || !encoder.hasPlainHandles) return putMapped(encoder, type, place);
    type.writeValue(encoder, type, value);
}

template <Order order>
void refuse(Encoder<order>& encoder, const Type& type, const std::uint8_t*)
{
    // A kind below VYR_KIND_COUNT is known but has no routine. Any other number can't come from a
    // sound table.
    raise(encoder.world, type.entry->kind < VYR_KIND_COUNT ? Row::notImplementedYet : Row::corruptTable);
}

} // namespace

constinit const Routine writePointed{putPointed, putPointed};
constinit const Routine writeNotSupported{refuse, refuse};

} // namespace vyr::ber::encode

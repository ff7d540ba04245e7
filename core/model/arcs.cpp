/*
 * Reads object identifiers one arc at a time from an array, a linked list or encoded octets. The
 * constructor settles the form and sets the cursor, and each later call moves that cursor on. What
 * is left counts arcs in an array but octets in an encoding, while a list ends at its last node.
 */
#include "core/model/arcs.hpp"

#include <algorithm>

#include "core/model/nodes.hpp"
#include "core/model/pieces.hpp"

namespace vyr {

Arcs::Arcs(Octets contents, bool relative) : firstPair_{!relative}, at_{contents.data()}, left_{contents.size()} {}

Arcs::Arcs(const Value& value)
{
    // The defaults stay: an encoding of no octets, which yields no arcs and is not malformed.
    if (!value) return;
    const VyrTypeEntry& type = value.type;
    if (value.kind().family == Family::encodedOid) {
        const Piece contents = onlyPiece(value, formOf(type));
        malformed_ = !contents.data && contents.length != 0;
        firstPair_ = type.kind != VYR_KIND_RELATIVE_OID_ENCODED;
        at_ = contents.data;
        left_ = contents.units;
        return;
    }
    stride_ = type.count;
    width_ = type.lenWidth;
    if (value.kind().links != Links::none) {
        from_ = From::list;
        world_ = &value.world;
        type_ = &type;
        // The cursor starts at the list itself, not at a node, because nextInList steps on before
        // it reads.
        at_ = value.at;
        return;
    }
    from_ = From::array;
    left_ = value.load<std::uint16_t>();
    if (value.kind().form == Form::pointer) {
        at_ = value.follow(type.dataOffset, left_ * stride_);
        malformed_ = !at_ && left_ != 0;
        if (!at_) left_ = 0;
    } else {
        at_ = value.at + type.dataOffset;
        left_ = std::min(left_, roomInPlace(type));
    }
}

std::optional<std::uint64_t> Arcs::nextInList()
{
    if (!at_) return std::nullopt;
    at_ = nextNode(valueAt(*world_, *type_, at_), at_, type_->dataOffset + width_);
    if (!at_) return std::nullopt;
    return loadUnsigned(at_ + type_->dataOffset, width_);
}

// X.690 8.19: base 128, the top bit of an octet says that another follows; the first two arcs a and b are encoded as 40a + b.
std::optional<std::uint64_t> Arcs::nextEncoded()
{
    if (second_) {
        const std::uint64_t arc = *second_;
        second_.reset();
        return arc;
    }
    if (left_ == 0 || malformed_) return std::nullopt;

    std::uint64_t arc = 0;
    std::uint64_t bit65 = 0; // set only by 2 and a second arc close to 2^64
    std::uint8_t octet = 0x80;
    while (octet & 0x80) {
        // The shift below drops the top seven bits of arc. They must be zero, except that a first
        // pair may lose one, which bit65 keeps; after that no further octet fits.
        if (left_ == 0 || bit65 || arc >> 57 > (firstPair_ ? 1 : 0)) {
            malformed_ = true;
            return std::nullopt;
        }
        bit65 = arc >> 57;
        octet = *at_++;
        --left_;
        arc = arc << 7 | (octet & 0x7F);
    }
    if (!firstPair_) return arc;
    firstPair_ = false;
    // With bit65 the pair is 2^64 + arc, and taking off 80 leaves a 64-bit second arc only if arc
    // is below 80. For arc 79 the subtraction wraps to 2^64 - 1, as it should.
    malformed_ = bit65 && arc >= 80;
    if (malformed_) return std::nullopt;
    // The first arc is at most 2, so the rest goes to the second: octets 88 37 give 1079, hence 2
    // and 999.
    const std::uint64_t first = bit65 ? 2 : std::min<std::uint64_t>(arc / 40, 2);
    second_ = arc - 40 * first;
    return first;
}

std::uint64_t countArcs(Arcs arcs)
{
    std::uint64_t count = 0;
    while (arcs.next()) ++count;
    return count;
}

} // namespace vyr

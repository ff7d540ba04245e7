// OBJECT IDENTIFIER and RELATIVE-OID: arcs with dots between them (X.680 32.3).
//
//     1.2.840         iso(1).member-body(2).840         iso.member-body.840
//
// Only the top arcs can go by their name alone, and CXER allows no names.
#include <array>
#include <optional>

#include "coder/decode/placed_arcs.hpp"
#include "coder/decode/placed_list.hpp"
#include "coder/decode/placed_string.hpp"
#include "core/primitives/arc_octets.hpp"
#include "xml/text/arc_names.hpp"
#include "xml/xer/decode/decoder.hpp"

namespace vyr::xer::decode {
namespace {

// Reads an arc that does not begin with a digit: a name, or a name with its number in parentheses.
[[gnu::noinline]] std::uint64_t readNamedArc(Decoder& decoder, const Type& type, ArcPlace place)
{
    Reader& input = decoder.input;
    if (input.token != Token::text || !isAsciiLetter(input.character)) decoder.refuseValue(type);
    input.refuseIfCanonical(Canonical::numberForm);
    std::array<char, 32> room; // more than any name that counts
    std::size_t size = 0;
    // A longer name is read to its end but stored cut to 32 characters, which matches no known
    // name. That matters only if no number follows.
    for (; input.token == Token::text && continuesName[input.character]; input.look(Gap::inWord))
        if (size < room.size()) room[size++] = static_cast<char>(input.character);

    // A number in parentheses decides the arc, and the name before it is not compared with
    // anything.
    if (input.isAt('(')) {
        input.look(Gap::inWord);
        if (!input.isAtDigit()) decoder.refuseValue(type);
        const std::uint64_t arc = readNumber(decoder);
        if (!input.isAt(')')) decoder.refuseValue(type);
        // Goes past the ")", so that readEachArc finds either a dot or the end of the value.
        input.look(Gap::inWord);
        return arc;
    }
    if (const auto arc = arcNamed(place, {room.data(), size})) return *arc;
    if (place == ArcPlace::first) input.fail(Row::oidTooLarge, 0);
    decoder.refuseValue(type);
}

// Calls use(arc, index) for each arc, and returns their number.
template <class Use>
std::uint64_t readEachArc(Decoder& decoder, const Type& type, Use&& use)
{
    Reader& input = decoder.input;
    if (input.token != Token::start) decoder.refuseValue(type);
    const bool isRelative = type.entry->kind == VYR_KIND_RELATIVE_OID_ENCODED;
    // A relative identifier starts below the top, so the names of top arcs do not count there.
    ArcPlace place = isRelative ? ArcPlace::other : ArcPlace::first;
    // What is held encoded may have any third arc, as encoders write it.
    const std::uint64_t checkedArcs = isRelative ? 0 : type.family == Family::encodedOid ? 2 : 3;
    ArcRules rules;
    std::uint64_t count = 0;
    // Each round begins at the first character of an arc. After a final dot, as in "1.2.", there
    // is neither digit nor letter, and readNamedArc refuses the value.
    for (input.look();; input.look(Gap::inWord)) {
        const std::uint64_t arc = input.isAtDigit() ? readNumber(decoder) : readNamedArc(decoder, type, place);
        // The rules see the arcs in order, and no more than the first checkedArcs of them. A
        // relative identifier has none checked.
        if (const auto broken = count < checkedArcs ? rules.broken(arc) : std::nullopt) input.fail(Row::oidTooLarge, *broken);
        // Which names may come next depends on the arcs so far, so the place moves on even when an
        // arc was given as a number.
        place = placeAfter(place, arc);
        use(arc, count++);
        if (!input.isAt('.')) break;
    }
    // A single arc is enough for a relative identifier alone; the others need two, since the first
    // is encoded together with the second.
    if (count == 1 && !isRelative) input.fail(Row::oidTooLarge, type.family == Family::encodedOid ? 1 : 0);
    return count;
}

void appendArc(Scratch& contents, std::uint64_t arc)
{
    // Seven bits fit in one octet. From 128 on there are several: 840 becomes 86 48.
    if (arc < 0x80)
        *contents.extend(1) = static_cast<std::uint8_t>(arc);
    else
        contents.append(ArcOctets{arc}.octets());
}

struct Identifier
{
    Octets contents; // as in BER (X.690 8.19), in the decoder's scratch
    std::uint64_t arcs;
};

// The result points into the decoder's scratch. The caller must place it before another simple
// value is read, which would overwrite it.
Identifier readAsContents(Decoder& decoder, const Type& type, std::uint64_t mostOctets, std::uint64_t mostArcs)
{
    Reader& input = decoder.input;
    const bool isRelative = type.entry->kind == VYR_KIND_RELATIVE_OID_ENCODED;
    const std::uint64_t start = input.position();
    Scratch& contents = decoder.text;
    contents.clear();
    std::uint64_t first = 0;
    const std::uint64_t count = readEachArc(decoder, type, [&](std::uint64_t arc, std::uint64_t index) {
        if (index >= mostArcs) input.fail(Row::sizeOfString, index + 1);
        // The first arc is held back until the second arrives, as BER joins them into one number.
        if (index == 0 && !isRelative) {
            first = arc;
            return;
        }
        // Keeps the sum below from wrapping: after a first arc of 2, the second may be at most
        // UINT64_MAX - 80.
        if (arc > UINT64_MAX - 40 * first) input.fail(Row::arcTooLong, arc);
        // 1.2.840 gives 1 * 40 + 2 = 42, then 840: octets 2A 86 48. The exchange sets first to 0,
        // so the third and later arcs are added unchanged.
        appendArc(contents, arc + 40 * std::exchange(first, 0));
        if (contents.size() > mostOctets) input.fail(Row::sizeOfString, contents.size());
    });
    if (ValueTrace* const trace = decoder.trace) [[unlikely]] {
        // Takes off what the reader has read beyond the value: "</" at an end tag, otherwise one
        // character. It has to be done before finishWord.
        const std::uint64_t length = input.position() - start - (input.token == Token::end ? 2 : 1);
        trace->leaf(type, length,
                    type.family == Family::encodedOid ? trace->text.identifier(contents.octets(), isRelative)
                                                      : trace->text.arcs({contents.octets(), false}));
    }
    input.finishWord();
    return {contents.octets(), count};
}

} // namespace

void readEncodedOid(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    // Here the limit counts octets, in readArcs it counts arcs. The other limit is left open in
    // each case.
    placeString(decoder, type, place, readAsContents(decoder, type, decoder.limitOf(type, place), noBound).contents);
}

void readArcs(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const auto [contents, count] = readAsContents(decoder, type, noBound, decoder.limitOf(type, place));
    // True when the arcs have been stored already. Otherwise they are taken from the contents
    // again, one list item each, with the first two separated.
    if (placeShortArcs(decoder, type, place, contents, count)) return;
    PlacedList list{decoder, type, place, count};
    Arcs arcs{contents, false};
    while (const auto arc = arcs.next()) storeUnsigned(decoder.world, list.next(), type.entry->lenWidth, *arc, Row::arcTooLong);
    list.finish();
}

} // namespace vyr::xer::decode

// OBJECT IDENTIFIER and RELATIVE-OID (X.680 32.3): arcs between full stops, each a number, a known name, or name(number).
#include <algorithm>
#include <charconv>

#include "coder/decode/placed_list.hpp"
#include "coder/decode/placed_string.hpp"
#include "core/primitives/arc_octets.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/text/arc_names.hpp"
#include "xml/text/digit_reading.hpp"

namespace vyr::exer::decode {
namespace {

constexpr bool isLowerCase(std::uint32_t character) { return character - 'a' < 26; }

// Of an arc that a name alone may stand for, or of others, which have a number behind it.
constexpr bool isInName(std::uint32_t character, bool mayBeKnown)
{
    if (isLowerCase(character) || character == '-') return true;
    return !mayBeKnown && (isDecimalDigit(character) || character - 'A' < 26);
}

// Whether the standard limits the arc. What is held encoded may have any third one, as encoders write it.
bool hasRules(const Type& type, ArcPlace place)
{
    return place != ArcPlace::other && !(place == ArcPlace::underRecommendation && type.plan->family == Family::encodedOid);
}

class ArcReader
{
public:
    ArcReader(const ValueFrame& frame, ArcPlace first) : frame_{frame}, scanner_{frame.decoder.scanner}, place_{first}
    {
        scanner_.skipSpace();
    }

    bool hasMore() const { return hasMore_; }

    std::uint64_t next()
    {
        const std::uint64_t arc = isLowerCase(scanner_.character()) ? named() : number();
        if (hasRules(frame_.type, place_))
            if (const std::optional<int> rule = rules_.broken(arc)) scanner_.fail(Row::oidTooLarge, *rule);
        place_ = placeAfter(place_, arc);

        hasMore_ = scanner_.is('.');
        hasMore_ ? scanner_.nextAscii() : frame_.decoder.requireEndOfValue();
        return arc;
    }

private:
    [[noreturn]] void fail() const { frame_.decoder.fail(frame_.type); }

    std::uint64_t number() const
    {
        if (!isDecimalDigit(scanner_.character())) fail();
        std::uint64_t number = 0;
        for (; isDecimalDigit(scanner_.character()); scanner_.nextAscii()) {
            number = appendDigit(frame_.decoder.world, number, scanner_.character());
            scanner_.pass(appendDigits(number, asOctets(scanner_.ahead())));
        }
        return number;
    }

    std::uint64_t named() const
    {
        constexpr std::size_t longest = 23;
        const bool mayBeKnown = place_ != ArcPlace::other;
        char name[longest + 1];
        std::size_t length = 0;
        for (; isInName(scanner_.character(), mayBeKnown); length += length < longest + 1) {
            if (length <= longest) name[length] = static_cast<char>(scanner_.character());
            const bool isHyphen = scanner_.is('-');
            scanner_.nextAscii();
            if (mayBeKnown && isHyphen && !isLowerCase(scanner_.character()))
                scanner_.fail(Row::oidTooLarge, static_cast<int>(place_));
        }

        if (!scanner_.is('(')) {
            if (const std::optional<std::uint64_t> arc = arcNamed(place_, {name, length})) return *arc;
            if (place_ == ArcPlace::first && length <= longest) scanner_.fail(Row::oidTooLarge, 0);
            fail();
        }
        scanner_.nextAscii();
        const std::uint64_t arc = number();
        if (!scanner_.is(')')) fail();
        scanner_.nextAscii();
        return arc;
    }

    const ValueFrame& frame_;
    xml::Scanner& scanner_;
    ArcPlace place_;
    ArcRules rules_;
    bool hasMore_ = true;
};

// No identifier is cut: one that is too long is refused, whether the type is extensible or not.
std::uint64_t limitFor(const Decoder& decoder, const TypePlan& type, const std::uint8_t* place)
{
    const VyrTypeEntry& entry = *type.entry;
    const bool isBoundAbsolute = type.family == Family::encodedOid || type.form != Form::pointer;
    const bool isBounded = entry.flags & VYR_TYPE_SIZE_BOUNDED && entry.bound >= 0 &&
                           (isBoundAbsolute || (!type.isExtensible && !decoder.has(NOCONSTRAIN)));
    return std::min<std::uint64_t>(roomFor(type, place), isBounded ? entry.bound : longestValue);
}

void readArcs(ValueFrame& frame)
{
    if (takesDefault(frame)) return;
    Decoder& decoder = frame.decoder;
    const TypePlan& type = *frame.type.plan;
    const std::uint64_t limit = limitFor(decoder, type, frame.place);

    PlacedList list{decoder.builder, type, frame.place, PlacedList::unknownCount};
    for (ArcReader arcs{frame, ArcPlace::first}; arcs.hasMore();) {
        const std::uint64_t arc = arcs.next();
        if (list.count() == limit) decoder.scanner.fail(Row::sizeOfString, limit + 1);
        storeUnsigned(decoder.world, list.next(), type.entry->lenWidth, arc, Row::arcTooLong);
    }
    if (list.count() < 2) decoder.scanner.fail(Row::oidTooLarge, 0);
    list.finish();
}

void readEncoded(ValueFrame& frame)
{
    if (takesDefault(frame)) return;
    Decoder& decoder = frame.decoder;
    const bool isRelative = frame.type.entry().kind == VYR_KIND_RELATIVE_OID_ENCODED;
    Collected contents{decoder, decoder.text, limitFor(decoder, *frame.type.plan, frame.place)};
    const auto add = [&](std::uint64_t number) {
        const ArcOctets arc{number};
        for (const std::uint8_t octet : arc.octets()) contents.add(octet);
    };

    ArcReader arcs{frame, isRelative ? ArcPlace::other : ArcPlace::first};
    if (!isRelative) { // X.690 8.19.4
        const std::uint64_t first = 40 * arcs.next();
        if (!arcs.hasMore()) decoder.scanner.fail(Row::oidTooLarge, 1);
        const std::uint64_t second = arcs.next();
        if (second > UINT64_MAX - first) decoder.scanner.fail(Row::unsignedTooLong, second);
        add(first + second);
    }
    while (arcs.hasMore()) add(arcs.next());
    if (contents.isCut()) decoder.scanner.fail(Row::sizeOfString, contents.total());
    placeString(decoder.builder, *frame.type.plan, frame.place, contents.octets());
}

// ---- A text in one piece ----

// An arc at the front of a text, as ArcReader reads it.
std::optional<std::uint64_t> takeArc(std::string_view& text, ArcPlace place)
{
    const auto take = [&](char octet) {
        const bool isNext = text.starts_with(octet);
        text.remove_prefix(isNext);
        return isNext;
    };
    const bool isNamed = !text.empty() && isLowerCase(static_cast<std::uint8_t>(text[0]));
    if (isNamed) {
        const bool mayBeKnown = place != ArcPlace::other;
        const auto isOutside = [&](char octet) { return !isInName(static_cast<std::uint8_t>(octet), mayBeKnown); };
        const auto length = static_cast<std::size_t>(std::ranges::find_if(text, isOutside) - text.begin());
        const std::string_view name = text.substr(0, length);
        text.remove_prefix(length);
        if (mayBeKnown && (name.ends_with('-') || name.find("--") != name.npos)) return std::nullopt;
        if (!take('(')) return arcNamed(place, name);
    }
    std::uint64_t arc = 0;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), arc);
    if (fault != std::errc{}) return std::nullopt;
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
    return !isNamed || take(')') ? std::optional{arc} : std::nullopt;
}

} // namespace

bool isOidText(const Decoder& decoder, const Type& type, std::string_view word, const std::uint8_t* place)
{
    const bool isRelative = type.entry().kind == VYR_KIND_RELATIVE_OID_ENCODED;
    ArcPlace next = isRelative ? ArcPlace::other : ArcPlace::first;
    ArcRules rules;
    const bool isEncoded = type.plan->family == Family::encodedOid;
    const std::uint64_t most = isEncoded ? UINT64_MAX : UINT64_MAX >> (64 - std::clamp(8 * type.entry().lenWidth, 8, 64));
    std::uint64_t count = 0;
    for (;; word.remove_prefix(1)) {
        const std::optional<std::uint64_t> arc = takeArc(word, next);
        if (!arc || *arc > most || (hasRules(type, next) && rules.broken(*arc))) return false;
        next = placeAfter(next, *arc);
        ++count;
        if (!word.starts_with('.')) break;
    }
    return word.empty() && (isRelative || count >= 2) && (isEncoded || count <= limitFor(decoder, *type.plan, place));
}

} // namespace vyr::exer::decode

using namespace vyr::exer::decode;

void _vyr_dex_unbnd_objid(VyrExerDecFrame* frame) { readArcs(*frame); }
void _vyr_dex_array_objid(VyrExerDecFrame* frame) { readArcs(*frame); }
void _vyr_dex_link_objid(VyrExerDecFrame* frame) { readArcs(*frame); }
void _vyr_dex_encoded_objid(VyrExerDecFrame* frame) { readEncoded(*frame); }

/*
 * Builds random BER encodings of the first PDU type in a control table. BerText goes down through
 * the type: contents() makes what a value holds and calls value() for its parts, and wrap() puts a
 * tag and a length round that, so the octets grow from the inside out. Choices of the value and of
 * its spelling come from two generators, so berOfValue() can spell one value in several ways,
 * while randomBer() uses one generator for both. On the way down the members carry the current
 * information object, a pending key, the nesting depth and a budget of values.
 */
#include "fuzz/random_encoding.hpp"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

#include "ber/string_types.hpp"
#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "core/primitives/integers.hpp"
#include "core/table/constraint_nodes.hpp"
#include "core/table/kind.hpp"
#include "fuzz/random_types.hpp"

namespace vyr::fuzz {
namespace {

using test::Tag;
using Octets = std::vector<std::uint8_t>;

// Meant for one encoding: percentages, budget and first object are drawn on construction, and a
// second call of value() would go on with what the first left of the budget.
class BerText
{
public:
    struct Options
    {
        // Without mayBeWrong, isWrong() is false throughout and a key with a DEFAULT is not left
        // out by chance. isForXml changes what anything() makes.
        bool isForXml, mayBeWrong, mayBeLarge;
    };

    BerText(const VyrControlTable& table, Random& random, Random& spelling, const Options& options)
        : table_{table}, random_{random}, spelling_{spelling}, options_{options}
    {
    }

    Octets value(const VyrTypeEntry& type)
    {
        // Counts values at all depths and goes on below zero. Lists and nested encodings look at
        // it; a structure gets its components all the same.
        --valuesLeft_;
        bool isConstructed = false;
        Octets octets = contents(type, isConstructed);
        const auto tags = tagsOf(table_, type);
        // From the last tag, the innermost, outwards. That one takes its form from the contents,
        // which is why they are made first; each tag outside it holds a whole encoding and is
        // constructed. Without tags the contents stay as they are.
        for (std::size_t i = tags.size(); i != 0; --i, isConstructed = true) octets = wrap(tags[i - 1], isConstructed, octets);
        return octets;
    }

private:
    Octets contents(const VyrTypeEntry& type, bool& isConstructed)
    {
        const Family family = kindInfo(type).family;
        isConstructed = family == Family::structure || family == Family::setOf || family == Family::sequenceOf;
        switch (family) {
            case Family::structure: return components(type);
            case Family::choice: {
                const auto alternatives = fieldsOf(table_, type);
                // A CHOICE has no tag of its own, so a tag before it is explicit and holds the
                // whole alternative.
                isConstructed = true;
                const VyrFieldEntry chosen = random_.among(alternatives);
                return holdsUnknown(chosen) || isWrong() ? unknown() : value(table_.types[chosen.type]);
            }
            case Family::setOf:
            case Family::sequenceOf: return elements(type);
            case Family::any: isConstructed = true; return anything();
            case Family::openType:
                // The tags of a deferred type end with those of the type that it holds.
                if (type.kind != VYR_KIND_OPEN_TYPE) return contents(typeOfPdu(type.index), isConstructed);
                isConstructed = true;
                return pdu(pduIn(type));
            case Family::containing: {
                const ContainedParts parts = containedParts(table_, type);
                const bool hasBits = kindInfo(table_.types[parts.encoded->type]).family == Family::bitString;
                // An encoding fills whole octets, so within a BIT STRING it leaves 0 bits unused.
                return segmented(hasBits ? std::optional<std::uint8_t>{0} : std::nullopt, pdu(parts.pdu), isConstructed);
            }
            case Family::null: return {};
            case Family::boolean: return anyOctets(isWrong() ? 2 : 1);
            case Family::integer:
                // The exchange empties key_, so one INTEGER takes the key and later ones draw
                // their own numbers. It is written as a single octet: a key of 128 would read as
                // -128.
                if (const auto key = std::exchange(key_, std::nullopt)) return {*key};
                if (boundsNode(table_, type) && !isWrong()) return numberInRange(type);
                return number(type.lenWidth, kindInfo(type).isSigned);
            case Family::hugeInteger: return number(boundsNode(table_, type) && !isWrong() ? 9 : 20, type.bound < 0);
            // The explicit length keeps the zero octet; a string_view made from "\0" alone would
            // be empty.
            case Family::enumerated: return isWrong() ? number(type.lenWidth, true) : of({{"\0", 1}, "\x05"});
            case Family::real: return real();
            case Family::objectIdentifier:
            case Family::encodedOid: return arcs(type);
            case Family::timeStruct: return clockTime(type.kind == VYR_KIND_UTCTIME);
            case Family::timeText:
                if (type.subKind == 31) return of({"20240229", isWrong() ? "2024-02-29" : "19991231"});
                return type.subKind == 34 ? of({"1M", "T1.5S"}) : of({"2024-02-29T10:30+01:00", "P1M", "10:30"});
            default:
                // Random letters would hardly ever make a time or a path, so these strings come
                // from lists.
                if (holdsClockTime(type)) return clockTime(stringTag(type) == StringTag::utcTime);
                if (holdsIri(type)) return of({"/ISO/1", "/Example"});
                return string(type, isConstructed);
        }
    }

    // ---- Structures ----

    Octets components(const VyrTypeEntry& type)
    {
        std::vector<Octets> parts;
        const KeyedType* const outer = object_;
        // The key and the open types below use this same object, so that they match. The outer one
        // is put back at the end, for the fields that follow this structure.
        if (type.flags & (VYR_TYPE_SCOPE | VYR_TYPE_ELEMENT_SCOPE)) object_ = someObject();
        const std::uint32_t absence = isLarge_ ? 0 : random_.oneOf({0, 30, 60});
        for (const VyrFieldEntry& field : fieldsOf(table_, type)) {
            // At the deepest level pdu() would fill an open type with anything(). Leaving out an
            // optional one there ends a recursive type with a right value.
            const bool endsChain = nested_ == deepest_ && table_.types[field.type].kind == VYR_KIND_OPEN_TYPE;
            const bool mayBeAbsent = field.flags & VYR_FIELD_OPTIONAL && (endsChain || random_.chance(absence));
            const bool isAbsent = isRemoved(field) || (mayBeAbsent && !isNeededKey(field));
            // A mistake turns the decision round: a component that should be there is skipped, and
            // one that should be absent, even a removed one, is written.
            if (isAbsent != isWrong()) continue;
            if (holdsUnknown(field)) {
                for (std::uint32_t left = random_.below(4); left != 0; --left) parts.push_back(unknown());
                continue;
            }
            // Set anew for each field that gets here, so a key that an earlier field had no
            // INTEGER for does not slip into this one.
            key_ = field.flags & VYR_FIELD_REFERENCED ? key() : std::nullopt;
            parts.push_back(value(table_.types[field.type]));
        }
        object_ = outer;
        // Decoders have to accept an unknown component at the end of an extensible type; elsewhere
        // it is a mistake.
        if (type.flags & VYR_TYPE_EXTENSIBLE ? isUnusual() : isWrong()) parts.push_back(unknown());
        if (!parts.empty() && isWrong()) parts.push_back(random_.among(parts));
        // The order in a SET carries no meaning, so it belongs to the spelling. In other
        // structures a reversed order is a mistake, and part of the value's choices.
        if (type.kind == VYR_KIND_SET ? spelling_.chance(50) : isWrong()) std::ranges::reverse(parts);

        Octets all;
        for (const Octets& part : parts) append(all, part);
        return all;
    }

    Octets elements(const VyrTypeEntry& type)
    {
        Octets all;
        // The first unbounded list of a large encoding gets the flood. hasFlood_ is set before
        // flood() runs, so lists within the repeated element stay short.
        if (isLarge_ && type.bound < 0 && !std::exchange(hasFlood_, true)) return flood(type);
        const std::uint64_t least = sizeBounds(table_, type).lower;
        // When the budget is spent, a list still gets its least size: with SIZE (2..10), 7 wanted
        // and no budget left, it stops after 2.
        for (std::uint32_t i = 0, wanted = sized(type, type.bound, 13, 40); i < wanted && (valuesLeft_ > 0 || i < least); ++i)
            append(all, isWrong() ? anything() : value(table_.types[type.index]));
        return all;
    }

    // One element, or something else, over and over: memory and time that are out of proportion show on these.
    Octets flood(const VyrTypeEntry& list)
    {
        // Half the time a NULL of two octets, whatever the list holds, which makes 8,500 elements.
        // An empty element could not fill the list, so then nothing is repeated.
        const Octets element = random_.chance(50) ? Octets{0x05, 0x00} : value(table_.types[list.index]);
        Octets all;
        while (!element.empty() && all.size() < 17'000) append(all, element);
        return all;
    }

    // The same as count, but no less than the type asks for. Extensible sizes go beyond their root now and then.
    std::uint32_t sized(const VyrTypeEntry& type, std::int64_t bound, std::uint32_t usual, std::uint32_t most)
    {
        const std::uint32_t wanted = count(bound, usual, most);
        // Skips the lower bound too, so the result may lie on either side of the root: with 10
        // wanted it is 10 to 12, with 0 wanted it is 0 to 2.
        if (type.flags & VYR_TYPE_EXTENSIBLE && random_.chance(20)) return wanted + random_.below(3);
        return isWrong() ? wanted : std::max(wanted, static_cast<std::uint32_t>(sizeBounds(table_, type).lower));
    }

    // Of elements or units. Mostly up to usual; the bound is met often, and passed seldom.
    std::uint32_t count(std::int64_t bound, std::uint32_t usual, std::uint32_t most)
    {
        const std::uint32_t wanted = random_.below((random_.chance(8) ? most : usual) + 1);
        if (bound < 0) return wanted;
        // Cutting down to the bound is what makes it frequent: with usual 20 and bound 5, 16 of
        // the 21 usual draws give 5. A mistake goes exactly one beyond.
        return static_cast<std::uint32_t>(isWrong() ? bound + 1 : std::min<std::int64_t>(wanted, bound));
    }

    // What a newer version adds.
    Octets unknown() { return wrap(Tag::privateUse(29 + static_cast<int>(random_.below(4))).code, false, of({"new", ""})); }
    static bool holdsUnknown(const VyrFieldEntry& field) { return !(field.flags & VYR_FIELD_NAMED); }

    // ---- Encodings within others ----

    const VyrTypeEntry& typeOfPdu(int number) const { return table_.types[table_.pduMap[number - 1]]; }

    // What a constraint or the key near it names; 0: anything.
    int pduIn(const VyrTypeEntry& openType) const
    {
        if (!(openType.flags & VYR_TYPE_CONSTRAINED)) return 0;
        const VyrConstraintNode& constraint = table_.constraints[openType.constraint];
        // object_ also supplied the key nearby, so the contents are of the type that the key
        // stands for, unless key() gave another.
        return kindOf(constraint) == ConstraintKind::openTypePdu ? indexIn(constraint) : object_->pdu;
    }

    // Now and then one that no object has. With that of another object, the contents may be right by chance in one spelling.
    std::optional<std::uint8_t> key()
    {
        constexpr std::uint8_t noObjects = 42;
        if (isLarge_ || random_.chance(80)) return static_cast<std::uint8_t>(object_->key);
        // With no key, contents() draws an ordinary number in its place.
        return options_.mayBeWrong ? std::nullopt : std::optional{noObjects};
    }

    // Left out, it has its DEFAULT, and that may be the key of another object.
    bool isNeededKey(const VyrFieldEntry& field) const
    {
        return !options_.mayBeWrong && field.flags & VYR_FIELD_REFERENCED && field.flags & VYR_FIELD_DEFAULT;
    }

    Octets pdu(int number)
    {
        // The budget counts from the third level on. Small encodings end there anyway; in large
        // ones, with up to 60 levels, it keeps the branches from multiplying.
        if (number == 0 || nested_ == deepest_ || (nested_ >= 3 && valuesLeft_ < 0) || isWrong()) return anything();
        ++nested_;
        Octets octets = value(typeOfPdu(number));
        if (isWrong()) append(octets, anything());
        --nested_;
        return octets;
    }

    // Both texts are filled up with blanks to 32 octets, so that the short form of the length is
    // 0x20, a space; the tag octet 0x0A is the line end. Changing a text means counting again.
    Octets anything()
    {
        // As text this is a line end, a space and an element, so XML encoders can pass it on.
        if (options_.isForXml)
            return wrap(0x0A, false, of({"<any>1</any>                    ", "<a b='c'><d/>&lt;</a>           "}));
        if (random_.chance(70)) return wrap(random_.oneOf<std::uint16_t>({2, 4, 0x8005}), false, anyOctets(count(-1, 3, 150)));
        Octets all;
        // Ends by itself: three calls in ten get here and make one more on average.
        for (std::uint32_t left = random_.below(3); left != 0; --left) append(all, anything());
        return wrap(16, true, all);
    }

    const KeyedType* someObject()
    {
        // Walks 0 to count - 1 steps through the first set. That set must have an object, as the
        // list's head is read even for a count of 0, and object_ needs one from the start.
        const VyrInfoObject* object = table_.objectSets->first;
        for (std::uint32_t left = random_.below(table_.objectSets->count); left != 0; --left) object = object->next;
        return static_cast<const KeyedType*>(object->object);
    }

    // ---- Simple values ----

    // Of as few octets as can be, unless it is wrong. The first is one at which signs and widths turn.
    Octets number(std::uint32_t width, bool isSigned)
    {
        if (random_.chance(20)) return of({{"\0", 1}, "\x05"}); // DEFAULT values
        const bool isRight = !isWrong();
        Octets octets = anyOctets(isRight ? 1 + random_.below(width) : random_.below(11));
        if (octets.empty()) return octets;
        if (random_.chance(50)) octets[0] = random_.oneOf<std::uint8_t>({0, 1, 0x7F, 0x80, 0xFF});
        if (!isRight) return octets;
        // The zero in front keeps the number positive: FF becomes 00 FF, which is 255. Where it
        // isn't needed, as in 00 05, shortest() takes it off again.
        if (!isSigned) octets.insert(octets.begin(), 0);
        return shortest(std::move(octets));
    }

    // Mostly at one of the ends, or just beyond those of an extension root.
    Octets numberInRange(const VyrTypeEntry& type)
    {
        const bool isSigned = kindInfo(type).isSigned;
        // Both signs share unsigned arithmetic, which wraps round: from -10 to 10 the span is
        // still 20. Without an upper bound, 300 above the lower one serves as the end.
        const auto ends = [](auto bounds) {
            const auto lower = static_cast<std::uint64_t>(bounds.lower);
            return std::pair{lower, bounds.hasUpper ? static_cast<std::uint64_t>(bounds.upper) : lower + 300};
        };
        const auto [lower, upper] =
            isSigned ? ends(valueBounds<std::int64_t>(table_, type)) : ends(valueBounds<std::uint64_t>(table_, type));
        // Shifting by whole octets gives distances of each width: for 0 to 70,000 a shift by 8
        // leaves 273. As the span only shrinks, all four candidates stay within the bounds.
        const std::uint64_t span = (upper - lower) >> random_.below(8) * 8;
        std::uint64_t chosen = random_.oneOf({lower, upper, lower + span, lower + span / 100 * random_.below(100)});
        if (type.flags & VYR_TYPE_EXTENSIBLE && random_.chance(30)) chosen = upper + 1;

        // Nine octets, because an unsigned number from 2^63 up needs a zero before its eight.
        Octets octets = {static_cast<std::uint8_t>(isSigned && chosen >> 63 ? 0xFF : 0)};
        for (int shift = 56; shift >= 0; shift -= 8) octets.push_back(static_cast<std::uint8_t>(chosen >> shift));
        return shortest(std::move(octets));
    }

    // Drops a first octet that only repeats the sign of the next: 00 05 becomes 05, but 00 80
    // stays, since 80 alone is -128. One octet is left in any case.
    static Octets shortest(Octets number)
    {
        while (number.size() > 1 && number[0] == (number[1] < 0x80 ? 0 : 0xFF)) number.erase(number.begin());
        return number;
    }

    // X.690 8.5: nothing, binary, the special values, decimal.
    Octets real()
    {
        if (isWrong()) return anyOctets(random_.below(12));
        // An octal escape ends after three digits, so "\00312.E1" is the octet 3 and then the text
        // 12.E1; with \x the digits would join the escape.
        return of({"", "\x80\xFF\x05", {"\x80\0\x03", 3}, "\x40", "\x42", "\x43", "\00312.E1", "\0031.E0", "\001 12"});
    }

    Octets arcs(const VyrTypeEntry& type)
    {
        Octets octets = of({"\x2B\x06\x01", "\x2A\x86\x48", "\x55\x04\x03", "\x88\x37"});
        if (isWrong()) return anyOctets(random_.below(8));
        // Each octet 1 that is added is an arc of its own, so the identifier stays well formed
        // while it grows to 220 to 229 octets.
        if ((type.bound < 0 || type.bound > 200) && random_.chance(10)) octets.resize(220 + random_.below(10), 1);
        return octets;
    }

    Octets clockTime(bool isUtc)
    {
        if (isUtc) return of({"240229103000Z", "2402291030+0100"});
        return of({"20240229103000Z", "20240229103000.25Z", "20240229103000", "2024022910,5-0130"});
    }

    Octets string(const VyrTypeEntry& type, bool& isConstructed)
    {
        const KindInfo& kind = kindInfo(type);
        const bool isOfOneSegment = kind.links != Links::none && kind.form != Form::pointer;
        // A text form holds one character less than its bound: 11 allows 10. No bound, -1, becomes
        // -2 here, which count() still takes for none.
        const std::int64_t bound = isOfOneSegment ? -1 : type.bound - (kind.form == Form::text);
        const bool isFixed = type.flags & VYR_TYPE_FIXED_SIZE && !isWrong();
        const std::uint32_t units =
            isFixed ? static_cast<std::uint32_t>(bound) : sized(type, bound, 20, isLarge_ ? 40'000 : 300);
        if (kind.family == Family::octetString) return segmented(std::nullopt, anyOctets(units), isConstructed);
        if (kind.family != Family::bitString) return segmented(std::nullopt, characters(type, units), isConstructed);

        Octets bits = anyOctets((units + 7) / 8);
        // The unsigned negation rounds up to whole octets: 12 bits take 2 octets and leave 4
        // unused. A mistake may claim 8 or 9, more than an octet can leave.
        const auto unused = static_cast<std::uint8_t>(isWrong() ? random_.below(10) : -units % 8);
        // With 4 unused bits the mask is F0. BER ignores those bits, so leaving them random is
        // only another spelling.
        if (!bits.empty() && !isSpeltOddly()) bits.back() &= static_cast<std::uint8_t>(0xFF << unused);
        return segmented(unused, bits, isConstructed);
    }

    // UTF-8 counts in octets here, as its bound does.
    Octets characters(const VyrTypeEntry& type, std::uint32_t length)
    {
        const std::size_t width = type.subKind == 30 ? 2 : type.subKind == 28 ? 4 : 1;
        Octets octets(length * width);
        const bool hasAlphabet = type.constraint != 0 && type.index != 0;
        const std::uint8_t first = type.subKind == 18 ? '0' : 'A'; // a NumericString has digits
        // Letters run upwards from first, at most 4 of them under an alphabet, so they keep to it
        // if it begins at 'A', or at '0' for digits.
        const std::uint32_t letters = hasAlphabet    ? std::min<std::uint32_t>(table_.values[type.index], 4)
                                      : first == 'A' ? 26
                                                     : 10;
        // Sets the last octet of each character; those before it stay zero, as the high octets of
        // wide characters come first.
        for (std::size_t end = width; end <= octets.size(); end += width)
            octets[end - 1] = static_cast<std::uint8_t>(first + random_.below(letters));
        if (length != 0 && type.constraint == 0 && first == 'A' && random_.chance(20)) {
            const bool isPrintable = stringTag(type) == StringTag::printableString && !isWrong();
            const bool isVisible = stringTag(type) == StringTag::visibleString && !isWrong();
            // PrintableString allows an apostrophe but not '<', and VisibleString has no control
            // characters, so each gets one that is right for it.
            octets.back() = isPrintable ? '\''
                            : isVisible ? '<'
                                        : random_.oneOf<std::uint8_t>({' ', '<', '&', '\'', '\t', '\r', 0x07});
        }
        if (isUtf8String(type) && random_.chance(30)) {
            const Octets wide = of({"\xC3\xA9", "\xE2\x82\xAC", "\xF0\x9F\x99\x82"});
            // Overwrites as many one-octet letters as the character has octets, so the length
            // stays and no other character is cut. One that doesn't fit is left out.
            if (wide.size() <= length) std::ranges::copy(wide, octets.begin() + placeIn(length - wide.size()));
        }
        if (length != 0 && isWrong()) octets[placeIn(octets.size() - 1)] = random_.oneOf<std::uint8_t>({0, 0x80, 0xC3});
        return octets;
    }

    // In one piece, or in segments that may have segments. unusedBits: of a BIT STRING.
    Octets segmented(std::optional<std::uint8_t> unusedBits, Octets octets, bool& isConstructed)
    {
        // Each split makes two segments that may split again, each with at most 20 percent, so the
        // recursion dies out.
        isConstructed = isSpeltOddly();
        if (!isConstructed) {
            if (unusedBits) octets.insert(octets.begin(), *unusedBits);
            return octets;
        }
        const auto segment = [&](std::optional<std::uint8_t> unused, const Octets& part) {
            bool hasSegments = false;
            const Octets contents = segmented(unused, part, hasSegments);
            // Segments have the universal tag of their string kind, not that of the type; those of
            // character strings are OCTET STRINGs.
            return wrap(unusedBits ? ber::bitStringTag : ber::octetStringTag, hasSegments, contents);
        };
        // Keeps at least one octet of a BIT STRING for the last segment, whose unused bits need an
        // octet to lie in. The segments before it must have 0 unused.
        const std::size_t last = octets.size() - (unusedBits && !octets.empty());
        const auto middle = octets.begin() + spelling_.below(static_cast<std::uint32_t>(last + 1));
        Octets all = segment(unusedBits ? std::optional<std::uint8_t>{0} : std::nullopt, {octets.begin(), middle});
        append(all, segment(unusedBits, {middle, octets.end()}));
        return all;
    }

    // ---- Tags and lengths (X.690 8.1.2, 8.1.3) ----

    Octets wrap(std::uint16_t tag, bool isConstructed, const Octets& contents)
    {
        // The upper two bits of a tag are its class, the other 14 its number: 0x8005 is
        // context-specific 5 and gives the octet 85 when primitive.
        const unsigned number = tag & 0x3FFF;
        Octets all;
        const auto put = [&](std::size_t octet) { all.push_back(static_cast<std::uint8_t>(octet)); };
        put(tag >> 14 << 6 | (isConstructed ? 0x20 : 0) | std::min(number, 31u));
        // Numbers from 31 up follow in groups of 7 bits, of which two are enough for 14 bits: a
        // universal, primitive 200 becomes 1F 81 48.
        if (number >= 128) put(0x80 | number >> 7);
        if (number >= 31) put(number & 0x7F);

        const std::size_t length = contents.size();
        // Only a constructed encoding can do without a length, as its end is found by the two zero
        // octets after the last part.
        const bool isIndefinite = isConstructed && isSpeltOddly();
        if (isIndefinite) {
            put(0x80);
        } else if (length < 128 && !(isSpeltOddly() && spelling_.chance(30))) {
            put(length);
        } else {
            // BER allows zeros before a length: 200 is 81 C8, or 83 00 00 C8 with two more.
            int octets = unsignedLength(length) + (isSpeltOddly() ? static_cast<int>(spelling_.below(4)) : 0);
            put(0x80 | octets);
            while (octets-- != 0) put(std::uint64_t{length} >> 8 * octets);
        }
        append(all, contents);
        if (isIndefinite) append(all, {0, 0});
        return all;
    }

    // ---- Choices ----

    bool isUnusual() { return random_.chance(unusualPercent_); }  // but allowed
    // Must not draw from random_: that would shift all later draws, and two spellings would no
    // longer have the same value.
    bool isSpeltOddly() { return spelling_.chance(oddPercent_); } // and means the same
    bool isWrong() { return random_.chance(wrongPercent_); }
    std::uint32_t placeIn(std::size_t last) { return random_.below(static_cast<std::uint32_t>(last + 1)); }

    Octets anyOctets(std::uint32_t count)
    {
        Octets octets(count);
        for (std::uint8_t& octet : octets) octet = static_cast<std::uint8_t>(random_.below(256));
        return octets;
    }

    Octets of(std::initializer_list<std::string_view> some)
    {
        const std::string_view chosen = random_.among(some);
        return {chosen.begin(), chosen.end()};
    }

    static void append(Octets& all, const Octets& more) { all.insert(all.end(), more.begin(), more.end()); }

    const VyrControlTable& table_;
    Random& random_;
    Random& spelling_;
    const Options options_;
    // Members are initialised in this order, and most draw from a generator. isLarge_ has to come
    // before those that read it, and a new draw in between changes what a seed gives.
    const bool isLarge_ =
        options_.mayBeLarge && random_.chance(2); // with long lists and strings, and encodings deep within each other
    const int deepest_ = isLarge_ ? 60 : 3;
    bool hasFlood_ = false;
    // The same throughout an encoding: a long one would never be right if each part had its own chance.
    const std::uint32_t unusualPercent_ = random_.oneOf({0, 0, 3, 20});
    // Half of the encodings have no odd spelling at all.
    const std::uint32_t oddPercent_ = spelling_.oneOf({0, 0, 3, 20});
    // Draws nothing when mistakes are ruled out, so a seed gives different values with and without
    // mayBeWrong.
    const std::uint32_t wrongPercent_ = isLarge_ || !options_.mayBeWrong ? 0 : random_.oneOf({0, 0, 1, 6});
    int valuesLeft_ = random_.oneOf({30, 100, 400}); // then lists end
    const KeyedType* object_ = someObject();
    std::optional<std::uint8_t> key_; // the next INTEGER, if that is a key
    int nested_ = 0;
};

} // namespace

std::vector<std::uint8_t> randomBer(const VyrControlTable& table, Random& random, bool isForXml)
{
    // One generator serves as both, so a single seed settles everything, but the spelling can't be
    // changed alone.
    Octets octets = BerText{table, random, random, {.isForXml = isForXml, .mayBeWrong = true, .mayBeLarge = true}}.value(
        table.types[table.pduMap[0]]);
    // Decoders take shortcuts where more octets follow, as those of the next message.
    if (random.chance(30)) octets.resize(octets.size() + 8, 0xFF);
    return octets;
}

// Takes the generators as copies: the caller's don't move on, and the same pair gives the same
// octets again.
std::vector<std::uint8_t> berOfValue(const VyrControlTable& table, Random value, Random spelling, bool mayBeWrong)
{
    return BerText{table, value, spelling, {.isForXml = true, .mayBeWrong = mayBeWrong, .mayBeLarge = false}}.value(
        table.types[table.pduMap[0]]);
}

} // namespace vyr::fuzz

/*
 * Rules out types for a pending text without running their routines. Glance::rulesOut tries the
 * first character, then has look read the text once and rewind the scanner, and isNone picks the
 * test for the type's family, calling itself for lists, unions and contained types. A result of
 * true means that the text can't be a value; false only means that nothing was found against it,
 * so every doubt ends in false. The text lies in decoder.text, which the type routines use as
 * well, so a Glance is of use only until a value is read.
 */
#include "xml/exer/decode/glance.hpp"

#include <algorithm>
#include <charconv>

#include "coder/decode/nesting.hpp"
#include "core/model/huge_integer.hpp"
#include "core/table/string_types.hpp"
#include "core/table/types.hpp"
#include "values/oid/iri.hpp"
#include "values/time/clock_time.hpp"
#include "xml/exer/decode/attempt.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/digit_reading.hpp"
#include "xml/text/xml_name.hpp"

namespace vyr::exer::decode {
namespace {

// Whether the text of a value may begin with a character.
bool mayBeginWith(const Type& type, std::uint32_t character)
{
    // The range is tested before the cast, which would otherwise turn U+012B into 0x2B, a "+".
    const auto isAmong = [character](std::string_view set) {
        return character < 0x80 && set.find(static_cast<char>(character)) != set.npos;
    };
    // An identifier may begin with other characters than a number or truth value does, so names
    // switch the test off for integers and booleans.
    const bool hasNames = type.info->namedValues != nullptr;
    switch (type.plan->family) {
        case Family::integer: return hasNames || isDecimalDigit(character) || isAmong("+-");
        case Family::hugeInteger: return isDecimalDigit(character) || isAmong("+-");
        case Family::real: return isDecimalDigit(character) || isAmong("+-.IN");
        case Family::boolean: return hasNames || isAmong("tf01");
        case Family::timeStruct: return isDecimalDigit(character);
        default: return true;
    }
}

// Whether any text is a value of the type, so that none needs to be looked at.
bool takesAnyText(const Decoder& decoder, const Type& type, const std::uint8_t* place)
{
    const TypePlan& plan = *type.plan;
    // The limit equals longestValue only if neither the place nor a checked size constraint sets a
    // lower one.
    return plan.family == Family::characterString && isUtf8String(*plan.entry) && !type.info.is(VYR_EXER_BASE64) &&
           limitOf(decoder, plan, place) == longestValue;
}

// The octet goes through uint8_t because the predicates take 32 bits: where char is signed, 0xC3
// would arrive as 0xFFFFFFC3 and exceed any bound.
template <class Belongs>
bool areAll(std::string_view text, Belongs belongs)
{
    return std::ranges::all_of(text, [belongs](char octet) { return belongs(static_cast<std::uint8_t>(octet)); });
}

std::uint64_t lengthWithoutSpace(std::string_view text)
{
    return static_cast<std::uint64_t>(std::ranges::count_if(text, [](char octet) { return !isXmlSpace(octet); }));
}

// Calls isNone for each word until one is none.
template <class IsNone>
bool hasWrongWord(std::string_view text, IsNone&& isNone)
{
    // A text without words gives false, so an empty list is not ruled out here.
    while (!(text = trimmed(text)).empty()) {
        const std::string_view word = text.substr(0, text.find_first_of(xmlSpaces));
        if (isNone(word)) return true;
        text.remove_prefix(word.size());
    }
    return false;
}

// An identifier that comes as text. With TEXT it may have white space.
std::string_view identifierIn(std::string_view text, const Type& type)
{
    return type.info.has(VYR_EXER_TEXT) ? text : trimmed(text);
}

// Whether a value is one text, apart from identifiers that come as elements.
bool isText(const Type& type) { return !type.readsStartTag && (!type.isConstructed || (type.element && hasWords(type))); }

// Between "+" and "z" a reader of BASE64 ignores nothing.
bool isNoBase64(std::string_view text)
{
    std::size_t digits = 0, pads = 0;
    for (const char octet : text) {
        if (octet < '+' || octet > 'z') continue;
        const bool isDigit = base64Value(static_cast<std::uint8_t>(octet)) != noDigit;
        // After the first "=" only more of them may follow; before it, anything that is neither a
        // digit nor "=" rules the text out.
        if (isDigit ? pads != 0 : octet != '=') return true;
        ++(isDigit ? digits : pads);
    }
    // "QQ==" has 2 digits and 2 pads, which make a full group of 4, while "QQ=" makes 3 and is
    // ruled out. The last test catches a character that the loop passed over behind the pads, as
    // in "QQ==~".
    return pads > 2 || (digits + pads) % 4 != 0 || (pads != 0 && !trimmed(text).ends_with('='));
}

bool isNoTime(std::string_view text, TimeType type)
{
    const TimeText time{text, type};
    return time.count < 4 || findFieldFault(time.fields) || (time.decimalMark && time.fraction.empty()) || !time.endsWell(type);
}

bool isNoTimeStruct(std::string_view text, TimeType type, bool isConstrained)
{
    VyrTimeStruct time;
    // takeTime has to come first, since the text is then tested for a rest that belongs to no
    // time. Faults in the fields count only if constraints are checked.
    return !takeTime(text, type, time) || !text.empty() || (isConstrained && findFieldFault(fieldsOf(time)));
}

} // namespace

bool Glance::rulesOut(const Type& type, const std::uint8_t* place)
{
    if (takesAnyText(decoder_, type, place)) return false;
    const xml::Scanner& scanner = decoder_.scanner;
    // A leading space proves nothing, as many tests trim the text; it is left to isNone.
    if (scanner.isCharacter() && !scanner.isSpace() && !mayBeginWith(type, scanner.character())) return true;
    if (!hasLooked_) look();
    // Set anew for each type asked about. Once 64 calls of isNone are used up, further ones answer
    // false, which ends the recursion without ruling anything out.
    typesLeft_ = 64; // a union may contain itself
    return text_ && isNone(*text_, type, place);
}

// Reads the text and goes back. It stays unknown if it is long or ill-formed, or has elements in it.
void Glance::look()
{
    constexpr std::size_t longest = 4096;
    // Set before reading, so that a text that turned out long or ill-formed is not read again for
    // the next type.
    hasLooked_ = true;
    xml::Scanner& scanner = decoder_.scanner;
    Scratch& text = decoder_.text;
    text.clear();

    xml::Bookmark bookmark{scanner};
    int code;
    {
        // Replaced only within this block: an error in a mere look stays silent, and the caller's
        // routine is back before raiseIfFatal runs.
        const Restore<VyrErrorRoutine> errorRoutine{decoder_.world.errorRoutine, failSilently};
        code = attempt([&] {
            if (isElement_) decoder_.enter(scanner.tag());
            for (; scanner.isCharacter() && !(isWord_ && scanner.isSpace()); scanner.next()) {
                // One octet above the limit is enough to see that the text is too long, so a huge
                // word is not copied whole.
                text.append(asOctets(scanner.word().substr(0, longest + 1)));
                if (text.size() > longest) return;
            }
            // At a start tag the content goes on with an element, and the text alone would not
            // decide.
            if (!scanner.isStartTag()) text_ = asText(text.octets());
        });
    }
    // Other errors are dropped here and leave the text unknown; the type's own routine will meet
    // them when it reads the same place.
    if (code != 0) raiseIfFatal(decoder_, code);
    bookmark.rewind(0);
}

bool Glance::isNone(std::string_view text, const Type& type, const std::uint8_t* place)
{
    // An empty text stands for the default where the type has one, whatever the family's test
    // would say.
    if (typesLeft_-- <= 0 || (text.empty() && type.hasDefaultForEmpty)) return false;
    const TypePlan& plan = *type.plan;
    const std::string_view word = trimmed(text);
    switch (plan.family) {
        case Family::integer:
        case Family::hugeInteger: return isNoNumber(text, type, plan.family == Family::integer && type.info.namesAreText());
        case Family::enumerated: return isNoEnumerator(text, type);
        case Family::boolean: return !truthOf(type, identifierIn(text, type), true);
        case Family::real: return !isRealText(type, word);
        case Family::null: return !word.empty();
        case Family::objectIdentifier:
        case Family::encodedOid: return !isOidText(decoder_, type, word, place);
        case Family::timeStruct: return isNoTimeStruct(word, timeTypeOfStruct(type.entry()), !decoder_.has(NOCONSTRAIN));
        case Family::timeText:
        case Family::characterString: return isNoString(text, type, place);
        case Family::bitString: return isNoBitString(text, type, place);
        case Family::octetString: return isNoOctetString(text, type, place);
        // The contained value has no place yet, hence nullptr.
        case Family::containing: return !text.empty() && isNone(text, *type.firstComponent->type, nullptr);
        case Family::structure:
            if (type.info.is(VYR_EXER_USE_QNAME)) return !word.empty() && checkXmlName(word, Colon::afterPrefix);
            [[fallthrough]];
        case Family::choice:
        case Family::setOf:
        case Family::sequenceOf: return isNoneWithParts(text, type);
        default: return false;
    }
}

// Counts as a level of nesting, as if the value had been entered.
bool Glance::isNoneWithParts(std::string_view text, const Type& type)
{
    const VyrWorldBlock& block = *decoder_.world.block;
    // Tested before the level is entered. At the limit the answer is false, and the type's routine
    // decides.
    if (block.seqSetDepth > block.seqSetNestingLimit - 1) return false;
    const NestedStructure nested{decoder_.world};

    // One wrong word is enough: "1 x 3" is no list of integers because of the x.
    if (type.element && hasWords(type))
        return hasWrongWord(text, [&](std::string_view item) { return isNone(item, *type.element, nullptr); });
    if (type.info.is(VYR_EXER_USE_UNION)) {
        const auto isRuledOut = [&](const Component& alternative) {
            return !alternative.isElement || isNone(text, *alternative.type, nullptr);
        };
        // All alternatives must be ruled out, and an attribute might name one of them, so with
        // attributes the union stays possible.
        return !hasAttributes_ && std::ranges::all_of(type.components(), isRuledOut);
    }
    // The other constructed types hold their parts as elements, so text other than white space
    // rules them out, except under USE-TYPE.
    return type.plan->family == Family::structure ? isNoStructure(text, type)
                                                  : !isAllXmlSpace(text) && !type.info.is(VYR_EXER_USE_TYPE);
}

// The text is all that the element has in it.
bool Glance::isNoStructure(std::string_view text, const Type& type) const
{
    // With one of these, the text may belong to a component or order the others, so neither the
    // text nor a missing element proves anything.
    if (type.info.contentIndex() != none || type.embeddedIndex != none || type.orderIndex != none) return false;
    const auto isMissing = [this](const Component& component) {
        const bool isAttribute = component.type->info.is(VYR_EXER_ATTRIBUTE) && !component.plan->isRemoved;
        // No element is in the content, so a required one is missing for certain. A required
        // attribute is known to be missing only if the tag has none at all.
        return component.isRequired && component.isNamed && (component.isElement || (isAttribute && !hasAttributes_));
    };
    return !isAllXmlSpace(text) || std::ranges::any_of(type.components(), isMissing);
}

bool isNoValue(Decoder& decoder, const Type& type, const std::uint8_t* place)
{
    // The type is tested first, so that no Glance is made, and decoder.text not overwritten, for a
    // type whose value is more than a text.
    return type.hasElement && isText(type) && Glance{decoder}.rulesOut(type, place);
}

bool isNoValue(const ValueFrame& content)
{
    return isText(content.type) && Glance{content}.rulesOut(content.type, content.place);
}

// ---- Numbers and identifiers ----

// isAmongNames: they are read as a text, which may have a "+".
bool Glance::isNoNumber(std::string_view text, const Type& type, bool isAmongNames) const
{
    const VyrExerNamedValues* const names = isAmongNames ? type.info.namedValues() : nullptr;
    // Names come before the digits, since an identifier would fail every test below.
    if (names && exer::valueNamed(names, identifierIn(text, type))) return false;

    text = trimmed(text);
    const bool isModified = type.info.is(VYR_EXER_MODIFIED_ENCODINGS);
    const bool isNegative = text.starts_with('-');
    if (text.starts_with('+') && !isModified && !names) return true;
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);
    if (text.empty() || !areAll(text, [](std::uint32_t character) { return isDecimalDigit(character); })) return true;
    // Unless the encodings are modified, "007" and "-0" are ruled out and "0" is not.
    if (!isModified && text[0] == '0' && (isNegative || text.size() > 1)) return true;

    const TypePlan& plan = *type.plan;
    if (plan.family == Family::enumerated) return false; // may be held by its position, which is shorter
    const bool isZero = text.find_first_not_of('0') == text.npos;
    // A huge integer has no largest value here; only a negative number in an unsigned type is
    // ruled out, and "-0" is still zero.
    if (plan.family == Family::hugeInteger) return isNegative && !isZero && !isSigned(type.entry());
    // Two digits for each octet fit: 99 in one octet, 9999 in two, also with a minus if the type
    // is signed.
    if (text.size() <= 2u * plan.lengthWidth && (plan.isSigned || !isNegative)) return false; // a short number fits
    std::uint64_t number = 0;
    // Only digits are left, so this can fail only for a number above 64 bits.
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc{}) return true;
    if (isNegative && !plan.isSigned) return !isZero;
    // For one signed octet the shifts by 56 and 1 leave 127, and a negative number may go one
    // further, to 128. The clamp keeps the first shift between 0 and 56, since a shift by 64 is
    // undefined.
    const std::uint64_t most = UINT64_MAX >> (64 - std::clamp(8 * plan.lengthWidth, 8, 64)) >> plan.isSigned;
    return number > most + isNegative;
}

bool Glance::isNoEnumerator(std::string_view text, const Type& type) const
{
    const bool isNumber = type.info.is(VYR_EXER_USE_NUMBER);
    if (isNumber && isNoNumber(text, type, false)) return true;
    // An extensible type may get a value that the table doesn't know.
    if (type.plan->isExtensible) return false;
    if (!isNumber) return !exer::valueNamed(type.info.namedValues(), identifierIn(text, type));

    std::int64_t number = 0;
    text = trimmed(text);
    // from_chars takes a "-" but no "+".
    text.remove_prefix(text.starts_with('+'));
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc{}) return false;
    // The table holds 32 bits with a sign, so 4294967295 is also accepted for an entry of -1.
    const auto isIt = [number](std::int32_t one) { return number == one || number == static_cast<std::uint32_t>(one); };
    const EnumTable known = enumTable(*decoder_.world.walkTable, type.entry());
    return std::ranges::none_of(known.root.values, isIt) && std::ranges::none_of(known.extension.values, isIt);
}

// ---- Strings ----

bool Glance::isTooLong(std::uint64_t length, const Type& type, const std::uint8_t* place) const
{
    return !type.plan->isExtensible && length > limitOf(decoder_, *type.plan, place);
}

bool Glance::isNoBitString(std::string_view text, const Type& type, const std::uint8_t* place) const
{
    const VyrExerNamedValues* const names = type.info.namesAreText() ? type.info.namedValues() : nullptr;
    const std::string_view digits = trimmed(text);
    // The first character tells names from bits, as an identifier can't begin with a digit.
    if (names && !digits.starts_with('0') && !digits.starts_with('1'))
        return hasWrongWord(text, [names](std::string_view word) { return !exer::valueNamed(names, word); });
    if (!areAll(text, [](std::uint32_t character) { return character == '0' || character == '1' || isXmlSpace(character); }))
        return true;
    // With named bits, trailing zeros are not significant (X.680), so a text above the limit may
    // still be a value that fits.
    const bool hasNamedBits = type.entry().index != 0;
    return !hasNamedBits && isTooLong(lengthWithoutSpace(text), type, place);
}

bool Glance::isNoOctetString(std::string_view text, const Type& type, const std::uint8_t* place) const
{
    if (type.info.is(VYR_EXER_BASE64)) return isNoBase64(text);
    const bool isModified = type.info.is(VYR_EXER_MODIFIED_ENCODINGS);
    const auto mayStand = [isModified](std::uint32_t character) {
        // With modified encodings white space may stand around the digits, but not between them.
        return hexValue(character) != noDigit || (!isModified && isXmlSpace(character));
    };
    const std::uint64_t digits = lengthWithoutSpace(text);
    // Two digits make an octet: "0A 1B" has a length of 2, and "0A1" is ruled out for its odd
    // digit.
    return !areAll(isModified ? trimmed(text) : text, mayStand) || digits % 2 != 0 || isTooLong(digits / 2, type, place);
}

bool Glance::isNoString(std::string_view text, const Type& type, const std::uint8_t* place) const
{
    const VyrTypeEntry& entry = type.entry();
    if (type.readsStartTag) return false; // ANY-ELEMENT
    if (type.info.is(VYR_EXER_BASE64)) return isNoBase64(text);

    // Of a character's octets in UTF-8, the first is the highest.
    const bool isLatin1 = type.plan->unit == Unit::octet && !holdsUtf8(entry);
    // U+00FF, the last of Latin-1, is C3 BF in UTF-8, and U+FFFF, the last in 16 bits, is EF BF
    // BF.
    const std::uint32_t highest = isLatin1 ? 0xC3 : type.plan->unit == Unit::character2 ? 0xEF : 0xFF;
    if (!areAll(text, [highest](std::uint32_t octet) { return octet <= highest; })) return true;
    if (isTime(*type.plan)) {
        const std::string_view word = trimmed(text);
        const bool isChecked = type.plan->family != Family::timeText && !decoder_.has(NOCONSTRAIN);
        // A time is a single word; its fields are looked at only if the type is checked.
        return word.empty() || word.find_first_of(xmlSpaces) != word.npos || isTooLong(word.size(), type, place) ||
               (isChecked && isNoTime(word, timeType(entry.subKind)));
    }
    const bool collapses = type.info.is(VYR_EXER_WHITESPACE_COLLAPSE);
    // Octets of the form 10xxxxxx continue a character and are not counted. Where white space
    // collapses, none of it is counted, so the length is at most too low and no fitting text is
    // ruled out.
    const auto counts = [collapses](char octet) { return (octet & 0xC0) != 0x80 && !(collapses && isXmlSpace(octet)); };
    if (isTooLong(static_cast<std::uint64_t>(std::ranges::count_if(text, counts)), type, place)) return true;
    return holdsIri(entry) && !decoder_.has(NOCONSTRAIN) && findIriFault(text, iriForm(entry.subKind));
}

} // namespace vyr::exer::decode

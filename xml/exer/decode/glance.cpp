#include "xml/exer/decode/glance.hpp"

#include <algorithm>
#include <charconv>

#include "coder/decode/nesting.hpp"
#include "core/table/string_types.hpp"
#include "core/table/types.hpp"
#include "values/oid/iri.hpp"
#include "values/time/clock_time.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/digit_reading.hpp"
#include "xml/text/xml_name.hpp"

namespace vyr::exer::decode {
namespace {

// Whether the text of a value may begin with a character.
bool mayBeginWith(const Type& type, std::uint32_t character)
{
    const auto isAmong = [character](std::string_view set) {
        return character < 0x80 && set.find(static_cast<char>(character)) != set.npos;
    };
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

template <class Belongs>
bool areAll(std::string_view text, Belongs belongs)
{
    return std::ranges::all_of(text, [belongs](char octet) { return belongs(static_cast<std::uint8_t>(octet)); });
}

// Between "+" and "z" a reader of BASE64 ignores nothing.
bool isNoBase64(std::string_view text)
{
    std::size_t count = 0;
    for (const char octet : text) {
        if (octet < '+' || octet > 'z') continue;
        if (octet != '=' && base64Value(static_cast<std::uint8_t>(octet)) == noDigit) return true;
        ++count;
    }
    return count % 4 != 0;
}

bool isNoTime(std::string_view text, TimeType type)
{
    const TimeText time{text, type};
    return time.count < 4 || findFieldFault(time.fields) || (time.decimalMark && time.fraction.empty()) || !time.endsWell(type);
}

bool isNoIdentifier(std::string_view text, bool isRelative)
{
    constexpr std::string_view inArcs = "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ-().";
    return text.find_first_not_of(inArcs) != text.npos || text.ends_with('.') || (!isRelative && text.find('.') == text.npos);
}

bool isNoTimeStruct(std::string_view text, TimeType type, bool isConstrained)
{
    VyrTimeStruct time;
    return !takeTime(text, type, time) || !text.empty() || (isConstrained && findFieldFault(fieldsOf(time)));
}

} // namespace

// Looks again for each type: an attempt may have read on in between, and then another block of input is in the window.
bool Glance::rulesOut(const Type& type, const std::uint8_t* place) const
{
    constexpr std::size_t longest = 64;
    xml::Scanner& scanner = decoder_.scanner;
    if (scanner.isCharacter() && !scanner.isSpace() && !mayBeginWith(type, scanner.character())) return true;
    const auto text = isElement_ ? scanner.shortContent(longest) : scanner.shortText(longest, isWord_);
    return text && !(text->empty() && type.hasDefaultForEmpty) && rulesOut(*text, type, place);
}

bool Glance::rulesOut(std::string_view text, const Type& type, const std::uint8_t* place) const
{
    const TypePlan& plan = *type.plan;
    switch (plan.family) {
        case Family::integer:
        case Family::hugeInteger: return isNoNumber(text, type, plan.family == Family::integer && type.info.namesAreText());
        case Family::enumerated: return isNoEnumerator(text, type);
        case Family::boolean: return isNoBoolean(text, type);
        case Family::real: return !isRealText(type, text);
        case Family::null: return !text.empty();
        case Family::objectIdentifier:
        case Family::encodedOid: return isNoIdentifier(text, plan.entry->kind == VYR_KIND_RELATIVE_OID_ENCODED);
        case Family::timeStruct: return isNoTimeStruct(text, timeTypeOfStruct(type.entry()), !decoder_.has(NOCONSTRAIN));
        case Family::timeText:
        case Family::characterString: return isNoString(text, type, place);
        case Family::bitString: return isNoBitString(text, type, place);
        case Family::octetString:
            if (type.info.is(VYR_EXER_BASE64)) return isNoBase64(text);
            return text.size() % 2 != 0 || isTooLong(text.size() / 2, type, place) ||
                   !areAll(text, [](std::uint32_t character) { return hexValue(character) != noDigit; });
        case Family::containing: return !text.empty() && rulesOut(text, *type.firstComponent->type, nullptr);
        case Family::choice: return isNoneOfUnion(text, type);
        case Family::structure:
            return type.info.is(VYR_EXER_USE_QNAME) && !text.empty() && checkXmlName(text, Colon::afterPrefix);
        default: return false;
    }
}

// A union in a union. Those in there are left alone, since one may contain itself.
bool Glance::isNoneOfUnion(std::string_view text, const Type& type) const
{
    const auto isRuledOut = [&](const Component& alternative) {
        return !alternative.isElement || (alternative.type->plan->family != Family::choice &&
                                          !alternative.type->hasDefaultForEmpty && rulesOut(text, *alternative.type, nullptr));
    };
    const VyrWorldBlock& block = *decoder_.world.block;
    const bool isTooDeep = block.seqSetDepth > block.seqSetNestingLimit - 1;
    if (!type.info.is(VYR_EXER_USE_UNION) || hasAttributes_ || isTooDeep) return false;
    const NestedStructure nested{decoder_.world}; // counts as if it had been entered
    return std::ranges::all_of(type.components(), isRuledOut);
}

// ---- Numbers and identifiers ----

// isAmongNames: they are read as a text, which may have a "+".
bool Glance::isNoNumber(std::string_view text, const Type& type, bool isAmongNames) const
{
    const VyrExerNamedValues* const names = isAmongNames ? type.info.namedValues() : nullptr;
    if (names && exer::valueNamed(names, text)) return false;

    const bool isModified = type.info.is(VYR_EXER_MODIFIED_ENCODINGS);
    const bool isNegative = text.starts_with('-');
    if (text.starts_with('+') && !isModified && !names) return true;
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);
    if (text.empty() || !areAll(text, [](std::uint32_t character) { return isDecimalDigit(character); })) return true;
    if (!isModified && text[0] == '0' && (isNegative || text.size() > 1)) return true;

    const TypePlan& plan = *type.plan;
    if (plan.family != Family::integer) return false;
    if (text.size() <= 2u * plan.lengthWidth && (plan.isSigned || !isNegative)) return false; // a short number fits
    std::uint64_t number = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc{}) return true;
    if (isNegative && !plan.isSigned) return number != 0;
    const std::uint64_t most = UINT64_MAX >> (64 - std::clamp(8 * plan.lengthWidth, 8, 64)) >> plan.isSigned;
    return number > most + isNegative;
}

bool Glance::isNoEnumerator(std::string_view text, const Type& type) const
{
    if (type.plan->isExtensible) return false;
    if (!type.info.is(VYR_EXER_USE_NUMBER)) return !exer::valueNamed(type.info.namedValues(), text);
    if (isNoNumber(text, type, false)) return true;

    std::int64_t number = 0;
    text.remove_prefix(text.starts_with('+'));
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc{}) return false;
    const auto isNumber = [number](std::int32_t one) { return number == one || number == static_cast<std::uint32_t>(one); };
    const EnumTable known = enumTable(*decoder_.world.walkTable, type.entry());
    return std::ranges::none_of(known.root.values, isNumber) && std::ranges::none_of(known.extension.values, isNumber);
}

bool Glance::isNoBoolean(std::string_view text, const Type& type) const
{
    if (text == "0" || text == "1") return false;
    const VyrExerNamedValues* const names = type.info.namedValues();
    return names ? !exer::valueNamed(names, text) : text != "true" && text != "false";
}

// ---- Strings ----

bool Glance::isTooLong(std::uint64_t length, const Type& type, const std::uint8_t* place) const
{
    return !type.plan->isExtensible && length > limitOf(decoder_, *type.plan, place);
}

bool Glance::isNoBitString(std::string_view text, const Type& type, const std::uint8_t* place) const
{
    const bool isDigits = text.empty() || text[0] == '0' || text[0] == '1';
    if (!isDigits && type.info.namedValues() && type.info.namesAreText())
        return !exer::valueNamed(type.info.namedValues(), text);
    const bool hasNamedBits = type.entry().index != 0;
    return text.find_first_not_of("01") != text.npos || (!hasNamedBits && isTooLong(text.size(), type, place));
}

bool Glance::isNoString(std::string_view text, const Type& type, const std::uint8_t* place) const
{
    const VyrTypeEntry& entry = type.entry();
    if (type.readsStartTag) return false; // ANY-ELEMENT
    if (isTime(*type.plan)) {
        const bool isChecked = type.plan->family != Family::timeText && !decoder_.has(NOCONSTRAIN);
        return text.empty() || isTooLong(text.size(), type, place) || (isChecked && isNoTime(text, timeType(entry.subKind)));
    }
    if (type.info.is(VYR_EXER_BASE64)) return isNoBase64(text);

    const auto isFirstOctet = [](char octet) { return (octet & 0xC0) != 0x80; };
    const auto isBeyondLatin1 = [](char octet) { return static_cast<std::uint8_t>(octet) > 0xC3; };
    if (isTooLong(static_cast<std::uint64_t>(std::ranges::count_if(text, isFirstOctet)), type, place)) return true;
    if (type.plan->unit == Unit::octet && !holdsUtf8(entry) && std::ranges::any_of(text, isBeyondLatin1)) return true;
    return holdsIri(entry) && !decoder_.has(NOCONSTRAIN) && findIriFault(text, iriForm(entry.subKind));
}

} // namespace vyr::exer::decode

#include "fuzz/excuses.hpp"

#include <algorithm>
#include <set>
#include <string>
#include <utility>

#include "core/table/kind.hpp"

namespace vyr::fuzz {
namespace {

using test::Rules;

bool holds(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }
bool isCanonical(const Rules& rules) { return rules.number == VYR_DER || rules.number == VYR_CER; }

// message: of a failure; empty for a change.
bool isByDesign(const Excuses& in, std::string_view message)
{
    return std::ranges::any_of(in.rules.differences, [&](const Rules::Difference& difference) {
        if (message.empty() != difference.message.empty() || !holds(message, difference.message)) return false;
        return !difference.concerns ||
               std::ranges::any_of(in.answer.value.types, [&](const VyrTypeEntry* type) { return difference.concerns(*type); });
    });
}

// An ANY, an open type or a deferred value that came without octets is decoded unless the decoder is strict. OER writes 00.
bool isWithoutOctets(const Excuses& in, std::string_view message)
{
    if (in.trial.has(strict) || in.rules.number == VYR_OER) return false;
    return message.starts_with("E0089") || message.starts_with("E0090") || message.starts_with("E0011");
}

// With VYR_TABLE_ENUM_INDEXES one position stands for all the enumerators of newer versions.
bool hasUnknownEnumerator(const Excuses& in, std::string_view message)
{
    if (!(in.table.flags & VYR_TABLE_ENUM_INDEXES) || !message.starts_with("E0071")) return false;
    return std::ranges::any_of(in.answer.value.types, [](const VyrTypeEntry* type) {
        return kindInfo(*type).family == Family::enumerated && type->flags & VYR_TYPE_EXTENSIBLE;
    });
}

// Under NOCONSTRAIN the PER decoder lets lists and arrays with a block of their own exceed their bound. The constraint check
// misses that where the size is extensible, or the table lacks VYR_TABLE_CONSTRAINTS.
bool exceedsPerBound(const Excuses& in, std::string_view message)
{
    const bool isPer = in.rules.number == VYR_PER_ALIGNED || in.rules.number == VYR_PER_UNALIGNED;
    return isPer && in.trial.has(unconstrained) && message.starts_with("E0063");
}

// E-XER adds the namespace declarations in force to each element that it keeps, and attributes have no order.
std::string withoutDeclarations(Excuses::Encoding document)
{
    std::string all, part;
    std::multiset<std::string> parts; // of a tag: its name, with the text before it, and its attributes
    bool isInTag = false;
    char quote = 0;
    for (const char character : document) {
        if (quote)
            quote = character == quote ? 0 : quote;
        else if (isInTag && (character == '"' || character == '\''))
            quote = character;
        isInTag |= character == '<';
        part += character;
        if (!isInTag || quote || (character != ' ' && character != '/' && character != '>')) continue;
        part.pop_back();
        if (!part.starts_with("xmlns")) parts.insert(part);
        part.clear();
        if (character != '>') continue;
        for (const std::string& one : std::exchange(parts, {})) all += one + character;
        isInTag = false;
    }
    return all + part;
}

} // namespace

bool Excuses::forEncoder(std::string_view message) const
{
    const bool lacksAlternative = answer.value.hasSkippedAlternative && message.starts_with("E0009");
    // Decoders check constraints only on request, and encoders need some of them whatever the flags.
    const bool isViolated = !answer.isValid && holds(message, "constraint violated");
    return lacksAlternative || isViolated || hasUnknownEnumerator(*this, message) || isWithoutOctets(*this, message) ||
           exceedsPerBound(*this, message) || isByDesign(*this, message);
}

bool Excuses::forDecoder(std::string_view message) const
{
    const ValueImage& value = answer.value;
    // An encoding that was kept is written as it was read, and canonical rules want times in one form.
    const bool isTimeAsRead =
        isCanonical(rules) && value.hasBothForms && (message.starts_with("D0013") || message.starts_with("D0330"));
    // BER sends a DEFAULT value that looks present, and that may nest deeper than the input did.
    const bool isDeeper = value.hasSharedDefault && trial.has(shallow) && message.starts_with("D0185");
    // The checker skips an open type that kept its encoding. It keeps none once its key comes first.
    const bool wasUnchecked = value.hasBothForms && holds(message, "constraint violated") && holds(message, "OpenType");
    return isTimeAsRead || isDeeper || wasUnchecked || isByDesign(*this, message);
}

bool Excuses::forChange(Encoding sent, Encoding again) const
{
    // Without VYR_CHECK_STORED_XML, XER takes stored digits for the text to write.
    const bool isTakenForText = rules.number == VYR_XER && answer.value.hasHexAsEncoding;
    // A linked list without a presence bit is NULL when it came empty, which to an encoder means its DEFAULT.
    return answer.value.hasEmptyDefaultList || isTakenForText || isByDesign(*this, {}) ||
           (rules.number == VYR_EXER && withoutDeclarations(sent) == withoutDeclarations(again));
}

// Canonical rules sort the unknown additions of a SET, also in contents ENCODED BY them, and drop white space. In a text of
// fixed size, encoders take NULs at the end for filling, and decoders fill up with spaces. A mixed REAL gets special values as
// text, and a number in XML has no room for padding.
bool Excuses::forOtherForm() const
{
    const ValueImage& value = answer.value;
    const auto isFilledUp = [](const VyrTypeEntry* type) { return type->kind == VYR_KIND_CHAR_STRING_PAD; };
    const auto isForCanonical = [](const VyrTypeEntry* type) {
        return type->kind == VYR_KIND_CONTAINING && (type->bound == VYR_DER || type->bound == VYR_CER);
    };
    const bool mayReorder = isCanonical(rules) || rules.number == VYR_CXER || std::ranges::any_of(value.types, isForCanonical);
    return value.hasSpecialAsNumber || (rules.has(Rules::isXml) && value.hasPaddedArc) || (mayReorder && value.hasEncodings) ||
           std::ranges::any_of(value.types, isFilledUp) || isByDesign(*this, {});
}

} // namespace vyr::fuzz

#include "fuzz/excuses.hpp"

#include <algorithm>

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

// The decoder leaves an open type encoded when an extensible set has no object for its key. Under AUTOMATIC_ENCDEC encoders
// want its decoded value.
bool hasUnknownKey(const Excuses& in, std::string_view message)
{
    return in.answer.value.hasEncodings && message.starts_with("E0069");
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

} // namespace

// Decoders check constraints only on request, and encoders need some of them whatever the flags.
bool Excuses::forEncoder(std::string_view message) const
{
    const bool lacksAlternative = answer.value.hasSkippedAlternative && message.starts_with("E0009");
    return !answer.isValid || lacksAlternative || hasUnknownEnumerator(*this, message) || hasUnknownKey(*this, message) ||
           isWithoutOctets(*this, message) || exceedsPerBound(*this, message) || isByDesign(*this, message);
}

// An encoding that was kept is written as it was read: by BER, and perhaps with relaxed forms.
bool Excuses::forDecoder(std::string_view message) const
{
    const bool isAsRead = answer.value.hasBothForms || trial.has(relaxed);
    // BER sends a DEFAULT value that looks present, and that may nest deeper than the input did.
    const bool isDeeper = answer.value.hasSharedDefault && trial.has(shallow) && message.starts_with("D0185");
    // The checker skips an open type that kept its encoding. It keeps none once its key comes first.
    const bool wasUnchecked = answer.value.hasBothForms && holds(message, "constraint violated") && holds(message, "OpenType");
    return (isCanonical(rules) && isAsRead) || isDeeper || wasUnchecked || isByDesign(*this, message);
}

// An open type that waited for its key keeps its encoding when objects were made of it. In the encoder's order of a SET the key
// may come first. A linked list without a presence bit is NULL when it came empty, which to an encoder means its DEFAULT.
bool Excuses::forChange() const
{
    // A number in XML has no room for padding. Without VYR_CHECK_STORED_XML, XER takes stored digits for the text to write.
    if (rules.has(Rules::isXml) && answer.value.hasPaddedArc) return true;
    if (rules.number == VYR_XER && answer.value.hasHexAsEncoding) return true;
    // XER lays out a decoded open type, but writes a kept encoding as it stands.
    const auto mayKeepEncoding = [&](const VyrTypeEntry* type) {
        return type->kind == VYR_KIND_OPEN_TYPE && (trial.has(keepsEncodings) || type->flags & VYR_TYPE_OBJECT_HANDLE);
    };
    if (rules.number == VYR_XER && std::ranges::any_of(answer.value.types, mayKeepEncoding)) return true;
    // E-XER adds the namespace declarations in force to each element that it keeps.
    if (rules.number == VYR_EXER && answer.value.hasEncodings) return true;
    return (answer.value.hasBothForms && !trial.has(keepsEncodings)) || answer.value.hasEmptyDefaultList ||
           isByDesign(*this, {});
}

// Canonical rules sort the unknown additions of a SET. In a text of fixed size, encoders take NULs at the end for filling, and
// decoders fill up with spaces. A mixed REAL gets special values as text.
bool Excuses::forOtherForm() const
{
    if (answer.value.hasSpecialAsNumber) return true;
    const auto isFilledUp = [](const VyrTypeEntry* type) { return type->kind == VYR_KIND_CHAR_STRING_PAD; };
    return (isCanonical(rules) && answer.value.hasEncodings) || std::ranges::any_of(answer.value.types, isFilledUp);
}

} // namespace vyr::fuzz

// REAL, held as a number, as decimal text or as either: 1.5E3, <PLUS-INFINITY/>, and with MODIFIED-ENCODINGS also INF and +.5.
#include <cfloat>

#include "coder/decode/placed_real.hpp"
#include "core/primitives/digits.hpp"
#include "core/primitives/integers.hpp"
#include "values/real/special.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/text/digit_reading.hpp"

namespace vyr::exer::decode {
namespace {

enum class RealForm : std::uint8_t
{
    basic,
    modified, // X.693 26
    decimal   // X.693 22
};

struct RealText
{
    VyrRealSpecial special = VYR_REAL_ORDINARY; // an infinity or NOT-A-NUMBER
    std::string_view text;                      // of a number, as it was written
    bool isElement = false;
    bool hasWholeDigits = false;
    bool hasExponent = false;
    bool hasPaddedExponent = false;
    bool isZero = false;
};

constexpr std::size_t longest = 255; // text that is read

// ---- Reading ----

RealText readSpecialElement(const ValueFrame& frame)
{
    const std::optional<VyrRealSpecial> special = specialElement(frame.decoder.scanner.tag().name.text);
    if (!special) frame.decoder.fail(frame.type);
    frame.decoder.passEmptyElement();
    return {.special = *special, .isElement = true};
}

std::optional<RealText> parse(std::string_view text)
{
    if (text == "INF") return RealText{VYR_REAL_PLUS_INFINITY};
    if (text == "-INF") return RealText{VYR_REAL_MINUS_INFINITY};
    if (text == "NaN") return RealText{VYR_REAL_NOT_A_NUMBER};

    std::string_view rest = text;
    takeOneOf(rest, "+-");
    const std::string_view whole = takeAllDigits(rest);
    const std::string_view fraction = takeOneOf(rest, ".") ? takeAllDigits(rest) : std::string_view{};
    if (whole.empty() && fraction.empty()) return std::nullopt;

    RealText real{.text = text, .hasWholeDigits = !whole.empty(), .hasExponent = takeOneOf(rest, "eE") != 0};
    real.isZero = whole.find_first_not_of('0') == whole.npos && fraction.find_first_not_of('0') == fraction.npos;
    if (real.hasExponent) {
        takeOneOf(rest, "+-");
        const std::string_view exponent = takeAllDigits(rest);
        if (exponent.empty()) return std::nullopt;
        real.hasPaddedExponent = exponent.size() > 1 && exponent[0] == '0';
    }
    return rest.empty() ? std::optional{real} : std::nullopt;
}

// What is well-formed but not allowed.
std::optional<Row> findFault(const Type& type, const RealText& real, RealForm form)
{
    const bool isSpecial = real.special != VYR_REAL_ORDINARY;
    switch (form) {
        case RealForm::basic:
            if (!isSpecial && !real.hasWholeDigits) return Row::xmlValueExpected;
            if (isSpecial && !real.isElement) return Row::exerSpecialValueForbidden;
            if (real.text.starts_with('+')) return Row::exerPlusSignForbidden;
            if (real.hasPaddedExponent) return Row::exerExponentLeadingZeros;
            break;
        case RealForm::modified:
            if (real.isElement) return Row::exerEmptyRealForbidden;
            break;
        case RealForm::decimal:
            // The encoder leaves a number its exponent rather than write hundreds of zeros.
            if (real.hasExponent && type.entry().kind == VYR_KIND_REAL_DECIMAL) return Row::exerExponentForbidden;
            if (isSpecial) return Row::exerDecimalSpecialValue;
            break;
    }
    return std::nullopt;
}

RealText readNumber(const ValueFrame& frame)
{
    Decoder& decoder = frame.decoder;
    const std::string_view text = readAsciiWord(decoder, longest + 1);
    const std::optional<RealText> real = text.size() <= longest ? parse(text) : std::nullopt;
    if (!real) decoder.fail(frame.type);
    decoder.requireEndOfValue();
    return *real;
}

RealText readReal(const ValueFrame& frame, RealForm form)
{
    xml::Scanner& scanner = frame.decoder.scanner;
    scanner.skipSpace();
    RealText real = scanner.isStartTag() ? readSpecialElement(frame) : readNumber(frame);
    if (const std::optional<Row> fault = findFault(frame.type, real, form)) {
        if (*fault == Row::xmlValueExpected) frame.decoder.fail(frame.type);
        scanner.fail(*fault);
    }
    if (form == RealForm::decimal && real.isZero && real.text.starts_with('-')) real.text.remove_prefix(1);
    return real;
}

// ---- Storing ----

double numberFor(const ValueFrame& frame, const RealText& real, int width)
{
    if (real.special != VYR_REAL_ORDINARY) return numberOf(real.special);
    const std::optional<double> number =
        nearestReal(real.text.substr(real.text.starts_with('+')), static_cast<std::size_t>(width));
    if (!number) frame.decoder.scanner.fail(Row::realTooLarge);
    return *number;
}

std::string_view textFor(const RealText& real)
{
    return real.special == VYR_REAL_ORDINARY ? real.text : specialText(real.special);
}

void readAsNumber(ValueFrame& frame, RealForm form)
{
    const TypePlan& type = *frame.type.plan;
    const Target target{frame.decoder.builder, type, frame.place};
    const int width = static_cast<int>(type.size);
    storeReal(frame.decoder.world, target.at(), width, numberFor(frame, readReal(frame, form), width));
}

void readAsText(ValueFrame& frame, RealForm form)
{
    placeRealText(frame.decoder.builder, *frame.type.plan, frame.place, textFor(readReal(frame, form)));
}

bool isModified(const Type& type) { return type.info.is(VYR_EXER_MODIFIED_ENCODINGS); }
bool isDecimal(const Type& type) { return type.info.is(VYR_EXER_DECIMAL); }

RealForm formOf(const Type& type)
{
    return isDecimal(type) ? RealForm::decimal : isModified(type) ? RealForm::modified : RealForm::basic;
}

} // namespace

bool isRealText(const Type& type, std::string_view word)
{
    const std::optional<RealText> real = word.size() <= longest ? parse(word) : std::nullopt;
    if (!real || findFault(type, *real, formOf(type))) return false;
    const bool mayExceed = real->hasExponent || word.size() > FLT_MAX_10_EXP;
    return type.entry().kind != VYR_KIND_REAL || !mayExceed || nearestReal(word.substr(word.starts_with('+')), type.plan->size);
}

} // namespace vyr::exer::decode

using namespace vyr;
using namespace vyr::exer::decode;

void _vyr_dex_real(VyrExerDecFrame* frame)
{
    if (takesDefault(*frame)) return;
    if (isDecimal(frame->type)) return readAsNumber(*frame, RealForm::decimal); // no variant of its own
    readAs(*frame, isModified(frame->type) ? VYR_EXER_VARIANT_MODIFIED_REAL : VYR_EXER_VARIANT_REAL);
}

void _vyr_dex_normal_real(VyrExerDecFrame* frame) { readAsNumber(*frame, RealForm::basic); }
void _vyr_dex_modified_real(VyrExerDecFrame* frame) { readAsNumber(*frame, RealForm::modified); }

void _vyr_dex_char_real(VyrExerDecFrame* frame)
{
    if (takesDefault(*frame)) return;
    if (isDecimal(frame->type)) return readAs(*frame, VYR_EXER_VARIANT_DECIMAL_CHAR_REAL);
    readAs(*frame, isModified(frame->type) ? VYR_EXER_VARIANT_MODIFIED_CHAR_REAL : VYR_EXER_VARIANT_CHAR_REAL);
}

void _vyr_dex_normal_char_real(VyrExerDecFrame* frame) { readAsText(*frame, RealForm::basic); }
void _vyr_dex_modified_char_real(VyrExerDecFrame* frame) { readAsText(*frame, RealForm::modified); }
void _vyr_dex_decimal_char_real(VyrExerDecFrame* frame) { readAsText(*frame, RealForm::decimal); }

// Only "0" becomes a number, which the zeroed place holds already.
void _vyr_dex_mixed_real(VyrExerDecFrame* frame)
{
    if (takesDefault(*frame)) return;
    ValueBuilder& builder = frame->decoder.builder;
    const TypePlan& type = *frame->type.plan;
    const Target target{builder, type, frame->place};
    const std::string_view text = textFor(readReal(*frame, formOf(frame->type)));
    if (text == "0") return;
    store<void*>(target.at() + type.dataOffset, builder.copyOf(asOctets(text), 1));
    storeUnsigned(builder.world, target.at(), type.lengthWidth, 1);
}

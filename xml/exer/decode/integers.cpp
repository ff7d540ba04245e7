// INTEGER of any size, ENUMERATED, BOOLEAN and NULL: as digits, as an empty element, or as a word (TEXT, MODIFIED-ENCODINGS).
#include <algorithm>

#include "coder/decode/placed_string.hpp"
#include "coder/enumerator_positions.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/digit_reading.hpp"

namespace vyr::exer::decode {
namespace {

// How a number is written. Only MODIFIED-ENCODINGS allows more than one way (X.693 26.2).
struct Spelling
{
    void add(std::uint32_t digit)
    {
        hasLeadingZero |= hasDigits && isZero;
        hasDigits = true;
        isZero &= digit == '0';
    }

    void check(const ValueFrame& frame) const
    {
        if (!hasDigits) frame.decoder.fail(frame.type);
        if (frame.type.info.is(VYR_EXER_MODIFIED_ENCODINGS)) return;
        if (hasLeadingZero) frame.decoder.scanner.fail(Row::exerLeadingZerosForbidden);
        if (isNegative && isZero) frame.decoder.scanner.fail(Row::exerNegativeZeroForbidden);
    }

    bool isNegative = false;
    bool hasDigits = false;
    bool isZero = true;
    bool hasLeadingZero = false;
};

// Whether it is a minus.
[[gnu::always_inline]] inline bool takeSign(const ValueFrame& frame)
{
    xml::Scanner& scanner = frame.decoder.scanner;
    const bool isMinus = scanner.is('-');
    if (!isMinus && !scanner.is('+')) return false;
    if (!isMinus && !frame.type.info.is(VYR_EXER_MODIFIED_ENCODINGS)) scanner.fail(Row::exerPlusSignForbidden);
    scanner.nextAscii();
    return isMinus;
}

// Whether an identifier of a BOOLEAN or ENUMERATED comes as text. In attributes and among the words of a list, no element could
// stand, whatever the table says.
bool isIdentifierText(const ValueFrame& frame)
{
    const xml::Scanner& scanner = frame.decoder.scanner;
    return frame.type.info.namesAreText() || scanner.isInAttribute() || (frame.has(isItem) && scanner.isCharacter());
}

// ---- INTEGER and ENUMERATED ----

class IntegerReader
{
public:
    explicit IntegerReader(ValueFrame& frame)
        : frame_{frame},
          decoder_{frame.decoder},
          scanner_{decoder_.scanner},
          info_{frame.type.info},
          type_{*frame.type.plan},
          target_{decoder_.builder, type_, frame.place}
    {
    }

    void read()
    {
        const bool isNumbered = isEnumerated() && info_.is(VYR_EXER_USE_NUMBER);
        if (info_.namedValues() && !isNumbered && (isEnumerated() ? isIdentifierText(frame_) : info_.namesAreText())) {
            readText();
        } else if (scanner_.skipSpace(); scanner_.isStartTag()) {
            const xml::Name& name = scanner_.tag().name;
            if (!takeNamed(name)) takeUnknown(name);
            if (!frame_.isRefused) decoder_.passEmptyElement();
            return;
        } else {
            if (isEnumerated() && !isNumbered) decoder_.fail(frame_.type);
            spelling_.isNegative = takeSign(frame_);
            readDigits();
            storeNumber();
        }
        decoder_.requireEndOfValue();
    }

private:
    bool isEnumerated() const { return type_.family == Family::enumerated; }

    void addDigit(std::uint32_t digit)
    {
        magnitude_ = appendDigit(decoder_.world, magnitude_, digit);
        spelling_.add(digit);
    }

    [[gnu::always_inline]] void readDigits()
    {
        for (; isDecimalDigit(scanner_.character()); scanner_.nextAscii()) {
            addDigit(scanner_.character());
            // After the first digit that is not 0 the spelling is settled.
            if (!spelling_.isZero) scanner_.pass(appendDigits(magnitude_, asOctets(scanner_.ahead())));
        }
    }

    [[gnu::noinline]] void readText()
    {
        const xml::Text text = readToken(frame_, frame_.has(isItem) || !info_.has(VYR_EXER_TEXT));
        if (takeNamed(text)) return;
        if (isEnumerated()) return takeUnknown(text);

        std::string_view rest = trimmed(text.text);
        spelling_.isNegative = rest.starts_with('-');
        if (spelling_.isNegative || rest.starts_with('+')) rest.remove_prefix(1);
        for (const char digit : rest) {
            if (!isDecimalDigit(static_cast<std::uint8_t>(digit))) return takeUnknown(text);
            addDigit(static_cast<std::uint8_t>(digit));
        }
        storeNumber();
    }

    // The numbers of the table are taken as they are.
    bool takeNamed(const xml::Text& name) const
    {
        const std::optional<std::uint64_t> number = exer::valueNamed(info_.namedValues(), name.text);
        if (number) storeBits(*number);
        return number.has_value();
    }

    // An extensible ENUMERATED has a value that stands for the identifiers of newer versions.
    [[gnu::cold]] void takeUnknown(const xml::Text& name) const
    {
        if (info_.is(VYR_EXER_USE_NUMBER)) decoder_.fail(frame_.type);
        if (isEnumerated() && type_.isExtensible) {
            const VyrControlTable& table = *decoder_.world.walkTable;
            const KnownEnumerators known = knownByPosition(table, *type_.entry);
            if (holdsPosition(table, *type_.entry) && known.hasUnknown) return storeBits(known.count());
            const Enumerators additions = enumTable(table, *type_.entry).extension;
            if (!additions.values.empty()) return storeBits(static_cast<std::uint64_t>(additions.values.back()));
        }
        frame_.isRefused = !frame_.refuse(Row::exerNamedValueUnknown, name, xml::NameCheck::none);
    }

    void storeBits(std::uint64_t number) const
    {
        const int width = type_.lengthWidth;
        if (!std::has_single_bit(type_.lengthWidth) || width > 8) raiseUnknownWidth(decoder_.world, width);
        storeInteger(target_.at(), width, number);
    }

    [[gnu::always_inline]] void storeNumber() const
    {
        spelling_.check(frame_);
        VyrGlobal& world = decoder_.world;
        if (isEnumerated() && holdsPosition(*world.walkTable, *type_.entry)) return storePosition();
        if (!type_.isSigned && spelling_.isNegative && !spelling_.isZero) scanner_.fail(Row::negativeUnsigned);
        if (type_.isSigned && magnitude_ > std::uint64_t{INT64_MAX} + spelling_.isNegative)
            scanner_.fail(Row::unsignedTooLong, magnitude_);
        const std::uint64_t bits = spelling_.isNegative ? 0 - magnitude_ : magnitude_;
        const auto number = static_cast<std::int64_t>(bits);

        if (isEnumerated() && !type_.isExtensible) checkEnumerator(number);
        if (type_.isSigned)
            storeSigned(world, target_.at(), type_.lengthWidth, number);
        else
            storeUnsigned(world, target_.at(), type_.lengthWidth, bits);
    }

    // USE-NUMBER, for a value that holds the position of its enumerator.
    [[gnu::noinline]] void storePosition() const
    {
        const auto magnitude = static_cast<std::int64_t>(std::min<std::uint64_t>(magnitude_, INT64_MAX));
        storeBits(positionOfEnumerator(decoder_.world, *type_.entry, spelling_.isNegative ? -magnitude : magnitude));
    }

    // USE-NUMBER
    [[gnu::noinline]] void checkEnumerator(std::int64_t number) const
    {
        const auto isNumber = [&](std::int32_t known) {
            return number == (type_.isSigned ? std::int64_t{known} : std::int64_t{static_cast<std::uint32_t>(known)});
        };
        if (std::ranges::none_of(enumTable(*decoder_.world.walkTable, *type_.entry).root.values, isNumber))
            scanner_.fail(Row::notAmongEnumerated, number);
    }

    ValueFrame& frame_;
    Decoder& decoder_;
    xml::Scanner& scanner_;
    const Info info_;
    const TypePlan& type_;
    const Target target_;
    Spelling spelling_;
    std::uint64_t magnitude_ = 0;
};

void readHugeInteger(ValueFrame& frame)
{
    Decoder& decoder = frame.decoder;
    xml::Scanner& scanner = decoder.scanner;
    scanner.skipSpace();
    const bool hasSign = scanner.is('+') || scanner.is('-');
    Spelling spelling{.isNegative = takeSign(frame)};
    HugeFromDigits number;
    for (; isDecimalDigit(scanner.character()); scanner.nextAscii()) {
        spelling.add(scanner.character());
        number.add(decoder.world, static_cast<char>(scanner.character()));
    }
    if (!spelling.hasDigits && !hasSign) decoder.requireEndOfValue();
    spelling.check(frame);
    if (spelling.isNegative && !spelling.isZero && !isSigned(frame.type.entry())) scanner.fail(Row::negativeUnsigned);
    placeString(decoder.builder, *frame.type.plan, frame.place, number.octets(decoder.world, spelling.isNegative));
    decoder.requireEndOfValue();
}

// ---- BOOLEAN ----

bool requireTruth(ValueFrame& frame, const xml::Text& name, bool isText)
{
    const std::optional<bool> truth = truthOf(frame.type, name.text, isText);
    if (!truth) frame.isRefused = !frame.refuse(Row::exerBooleanUnknown, name, xml::NameCheck::none);
    return truth.value_or(false);
}

bool readBoolean(ValueFrame& frame)
{
    const Info info = frame.type.info;
    if (isIdentifierText(frame))
        return requireTruth(frame, readToken(frame, frame.has(isItem) || !info.has(VYR_EXER_TEXT)), true);

    Decoder& decoder = frame.decoder;
    decoder.scanner.skipSpace();
    if (!decoder.scanner.isStartTag()) decoder.fail(frame.type);
    const bool truth = requireTruth(frame, decoder.scanner.tag().name, false);
    if (!frame.isRefused) decoder.passEmptyElement();
    return truth;
}

} // namespace

std::optional<bool> truthOf(const Type& type, std::string_view name, bool isText)
{
    if (const VyrExerNamedValues* const names = type.info.namedValues()) {
        if (const std::optional<std::uint64_t> number = exer::valueNamed(names, name)) return *number != 0;
    } else if (name == "true" || name == "false") {
        return name.size() == 4;
    }
    if (isText && (name == "1" || name == "0")) return name == "1";
    return std::nullopt;
}

} // namespace vyr::exer::decode

using namespace vyr;
using namespace vyr::exer::decode;

void _vyr_dex_int(VyrExerDecFrame* frame)
{
    if (!takesDefault(*frame)) IntegerReader{*frame}.read();
}

void _vyr_dex_huge_int(VyrExerDecFrame* frame)
{
    if (!takesDefault(*frame)) readHugeInteger(*frame);
}

void _vyr_dex_bool(VyrExerDecFrame* frame)
{
    if (takesDefault(*frame)) return;
    const Target target{frame->decoder.builder, *frame->type.plan, frame->place};
    *target.at() = readBoolean(*frame);
}

// As a bare item of a list it is its own element.
void _vyr_dex_null(VyrExerDecFrame* frame)
{
    Decoder& decoder = frame->decoder;
    const Target target{decoder.builder, *frame->type.plan, frame->place};
    decoder.scanner.skipSpace();
    if (decoder.scanner.isCharacter()) decoder.fail(frame->type);
    if (frame->has(isItem) && decoder.scanner.isStartTag()) decoder.passEmptyElement();
}

// NULL, BOOLEAN, INTEGER, ENUMERATED and REAL.
#include "coder/encode/numbers.hpp"

#include <algorithm>

#include "coder/enumerator_positions.hpp"
#include "values/real/special.hpp"
#include "xml/exer/encode/encoder.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/ascii.hpp"
#include "xml/text/number_text.hpp"

namespace vyr::exer::encode {
namespace {

// The 64 bits don't tell their sign; the type does. With all bits set, the result is -1 for a
// signed type and 18446744073709551615 for an unsigned one.
IntegerText digitsOf(const ValueFrame& frame, std::uint64_t number)
{
    return frame.type.plan->isSigned ? IntegerText{static_cast<std::int64_t>(number)} : IntegerText{number};
}

// Compares with the root enumerators only, so an extensible type, whose value may lie outside
// them, isn't checked at all.
void checkEnumerator(const ValueFrame& frame, std::uint64_t number)
{
    if (frame.type.plan->isExtensible || !frame.encoder.isChecking()) return;
    // A negative enumerator may arrive widened with or without its sign: -1 matches both
    // 0xFFFFFFFF and 0xFFFFFFFFFFFFFFFF.
    const auto isIt = [number](std::int32_t value) {
        return number == static_cast<std::uint32_t>(value) || static_cast<std::int64_t>(number) == value;
    };
    if (std::ranges::none_of(enumTable(*frame.encoder.world.walkTable, *frame.type.entry).root.values, isIt))
        frame.encoder.fail(Row::notAmongEnumerated, number);
}

// Within an attribute or a list the text has to stay in its line, even if the output is laid out.
bool mayHaveOwnLine(const ValueFrame& frame) { return mayBreakLines(frame) && !frame.stands(inAttribute | inList); }

[[gnu::noinline]] void writeLaidOut(const ValueFrame& frame, std::uint64_t number)
{
    frame.encoder.out.putWord(digitsOf(frame, number).text(), frame.endTagLength());
}

// USE-NUMBER (X.693 34) sends the enumerator's number, also where the value holds its position.
[[gnu::noinline]] void writeEnumeratorNumber(const ValueFrame& frame, std::uint64_t held)
{
    VyrGlobal& world = frame.encoder.world;
    const bool isPosition = holdsPosition(*world.walkTable, *frame.type.entry);
    // The check compares enumerator numbers, so a position must not go through it; enumeratorAt
    // turns that into its number below.
    if (!isPosition) checkEnumerator(frame, held);
    const IntegerText digits = isPosition ? IntegerText{enumeratorAt(world, *frame.type.entry, static_cast<std::int64_t>(held))}
                                          : digitsOf(frame, held);
    if (mayHaveOwnLine(frame))
        frame.encoder.out.putWord(digits.text(), frame.endTagLength());
    else
        frame.encoder.out.putFew(asOctets(digits.text()));
}

// The last addition stands for all that the table does not know.
const char* nameOfUnknown(const ValueFrame& frame, std::uint64_t number)
{
    const Enumerators additions = enumTable(*frame.encoder.world.walkTable, *frame.type.entry).extension;
    // fail must not return here: without additions, the index below would wrap round to the
    // largest size.
    if (additions.values.empty() || !additions.names) frame.encoder.fail(Row::notAmongEnumerated, number);
    return name_of(reinterpret_cast<const char*>(additions.names[additions.values.size() - 1]));
}

void writeIdentifier(const ValueFrame& frame, std::string_view identifier)
{
    XmlWriter& out = frame.encoder.out;
    // The texts of TEXT may have spaces, and those of a LIST would fall apart.
    if (frame.stands(inList) && identifier.find_first_of(xmlSpaces) != identifier.npos) frame.encoder.fail(Row::exerListSpace);
    // An element can't stand in an attribute or a list, so there the name is written as text, just
    // as for types whose names are text.
    if (frame.info().namesAreText() || frame.stands(inAttribute | inList)) return writeText(frame, identifier);
    // In mixed content a line break would become part of the text around the element, so an
    // untagged value there is written without one.
    const bool keepsLine = out.isCompact() || (frame.stands(inMixedContent) && frame.name.empty());
    keepsLine ? out.emptyTag(identifier) : out.putEmptyElement(identifier, frame.endTagLength());
    // Reached only after an element, since names written as text have returned above. The next
    // embedded text belongs right behind that element.
    if (frame.embedded) writeNextText(*frame.embedded);
}

// Any byte other than 0 is true. VYR_EXER_BOOLEAN_DIGITS takes precedence over the type's own
// names, and these over the words true and false.
void writeBoolean(const ValueFrame& frame)
{
    const bool isTrue = *frame.at != 0;
    if (frame.info().has(VYR_EXER_BOOLEAN_DIGITS)) return frame.encoder.out.put(isTrue ? '1' : '0');
    const char* const own = frame.info().namedValues() ? nameOfValue(frame.info().namedValues(), isTrue) : nullptr;
    using namespace std::string_view_literals;
    writeIdentifier(frame, own ? own : isTrue ? "true"sv : "false"sv);
}

void writeRealAs(const ValueFrame& frame, RealForm form)
{
    const RealValue real = realValue(frame.value());
    // Selector 1 means that the number is held as text. A null pointer is an error even if the
    // length is 0.
    if (real.selector == 1 && !real.text.data()) frame.encoder.fail(Row::nullInInput);
    // In the normal form the infinities and not-a-number are written as elements, which need a
    // check where only text can stand. It comes before writeReal, so nothing of the number is out
    // yet.
    if (form == RealForm::normal && frame.stands(inAttribute | inList)) {
        const VyrRealSpecial special = real.selector == 1 ? specialNamed(real.text) : specialOf(real.number, real.width);
        const bool isElement =
            special == VYR_REAL_PLUS_INFINITY || special == VYR_REAL_MINUS_INFINITY || special == VYR_REAL_NOT_A_NUMBER;
        if (isElement) checkMarkupFits(frame);
    }
    writeReal(frame.encoder.out, real, form);
}

} // namespace
} // namespace vyr::exer::encode

using namespace vyr;
using namespace vyr::exer;
using namespace vyr::exer::encode;

// NULL has no content, so there is nothing to write.
void _vyr_eex_null(VyrExerEncFrame*) {}
// A second symbol for the same empty function. The alias needs its target defined in this
// translation unit, under exactly the linker name given in the string.
[[gnu::alias("_vyr_eex_null")]] void _vyr_run_MIRU_on_INTEL_X86_WINDOWS_AND_WINNT(VyrExerEncFrame*);

void _vyr_eex_bool(VyrExerEncFrame* frame) { writeBoolean(*frame); }

void _vyr_eex_int(VyrExerEncFrame* frame)
{
    const Info info = frame->info();
    // Named values alone don't select the identifier: they need VYR_EXER_MODIFIED_ENCODINGS too,
    // whereas VYR_EXER_TEXT is enough by itself.
    const bool isNamed = (info.namedValues() && info.is(VYR_EXER_MODIFIED_ENCODINGS)) || info.has(VYR_EXER_TEXT);
    callVariant(*frame, isNamed ? VYR_EXER_VARIANT_IDENTIFIER : VYR_EXER_VARIANT_NUMBER);
}

void _vyr_eex_enum(VyrExerEncFrame* frame)
{
    callVariant(*frame, frame->info().is(VYR_EXER_USE_NUMBER) ? VYR_EXER_VARIANT_NUMBER : VYR_EXER_VARIANT_IDENTIFIER);
}

// Serves ENUMERATED as well as INTEGER. The former goes first, because its value may be a position
// and may need a check.
void _vyr_eex_normal_int(VyrExerEncFrame* frame)
{
    XmlWriter& out = frame->encoder.out;
    const std::uint64_t number = numberIn(*frame->type.plan, frame->at);
    if (frame->type.plan->family == Family::enumerated)
        writeEnumeratorNumber(*frame, number);
    else if (mayHaveOwnLine(*frame))
        writeLaidOut(*frame, number);
    else if (frame->type.plan->isSigned)
        writeInteger(out, static_cast<std::int64_t>(number));
    else
        writeInteger(out, number);
}

void _vyr_eex_normal_enum(VyrExerEncFrame* frame)
{
    const Family family = frame->type.plan->family;
    if (family == Family::boolean) return writeBoolean(*frame);
    const std::uint64_t number = numberIn(*frame->type.plan, frame->at);
    const char* const identifier = nameOfValue(frame->info().namedValues(), number);
    // An INTEGER may hold a value that has no name, which then goes out as digits. For an
    // ENUMERATED, nameOfUnknown supplies the last addition or fails.
    if (!identifier && family == Family::integer) return frame->encoder.out.put(digitsOf(*frame, number).text());
    writeIdentifier(*frame, identifier ? identifier : nameOfUnknown(*frame, number));
}

// Hands over the whole value, as numberIn yields no more than 64 bits.
void _vyr_eex_huge_int(VyrExerEncFrame* frame) { writeHugeInteger(frame->encoder.out, frame->value()); }

void _vyr_eex_real(VyrExerEncFrame* frame)
{
    // Tested first, so decimal wins if the modified encodings are set too.
    if (frame->info().is(VYR_EXER_DECIMAL)) return writeRealAs(*frame, RealForm::decimal); // no variant of its own
    callVariant(*frame, frame->info().is(VYR_EXER_MODIFIED_ENCODINGS) ? VYR_EXER_VARIANT_MODIFIED_REAL : VYR_EXER_VARIANT_REAL);
}

void _vyr_eex_char_real(VyrExerEncFrame* frame)
{
    const Info info = frame->info();
    if (info.is(VYR_EXER_DECIMAL)) return callVariant(*frame, VYR_EXER_VARIANT_DECIMAL_CHAR_REAL);
    callVariant(*frame,
                info.is(VYR_EXER_MODIFIED_ENCODINGS) ? VYR_EXER_VARIANT_MODIFIED_CHAR_REAL : VYR_EXER_VARIANT_CHAR_REAL);
}

void _vyr_eex_mixed_real(VyrExerEncFrame* frame)
{
    const std::int64_t selector = loadSigned(frame->at, frame->type.plan->lengthWidth);
    // Has to come before the choice below, which would take any selector but 0 for characters.
    if (selector != 0 && selector != 1) frame->encoder.fail(Row::badMixedReal, selector);
    selector == 0 ? _vyr_eex_real(frame) : _vyr_eex_char_real(frame);
}

void _vyr_eex_normal_real(VyrExerEncFrame* frame) { writeRealAs(*frame, RealForm::normal); }
void _vyr_eex_modified_real(VyrExerEncFrame* frame) { writeRealAs(*frame, RealForm::modified); }
// The character forms can share these functions, because writeRealAs tells text from a binary
// number by the selector of the value.
void _vyr_eex_normal_char_real(VyrExerEncFrame* frame) { _vyr_eex_normal_real(frame); }
void _vyr_eex_modified_char_real(VyrExerEncFrame* frame) { _vyr_eex_modified_real(frame); }
void _vyr_eex_decimal_char_real(VyrExerEncFrame* frame) { writeRealAs(*frame, RealForm::decimal); }

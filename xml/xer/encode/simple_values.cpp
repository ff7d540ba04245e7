// Values whose content is one word or one empty element: BOOLEAN, INTEGER, ENUMERATED, REAL, times and identifiers.
#include <algorithm>

#include "coder/enumerator_positions.hpp"
#include "xml/text/number_text.hpp"
#include "xml/text/oid_text.hpp"
#include "xml/text/time_text.hpp"
#include "xml/xer/encode/encoder.hpp"

using namespace vyr;
using namespace vyr::xer::encode;

namespace {

template <class Number>
void writeNumber(const Element& element, Number number)
{
    Encoder& out = element.out;
    element.writeElement([&] {
        out.isCompact() ? writeInteger(out, number) : out.putWord(IntegerText{number}.text(), element.name->endTagLength());
    });
}

void writeIdentifier(const Element& element, std::string_view identifier)
{
    element.writeElement([&] { element.out.putEmptyElement(identifier, element.name->endTagLength()); });
}

// The name string at a position, nullptr when there is none.
const char* nameAt(const Enumerators& enumerators, std::size_t position)
{
    const bool isThere = enumerators.names && position < enumerators.values.size();
    return isThere ? reinterpret_cast<const char*>(enumerators.names[position]) : nullptr;
}

std::size_t positionIn(std::span<const std::int32_t> values, std::int32_t number)
{
    return static_cast<std::size_t>(std::ranges::find(values, number) - values.begin());
}

const char* enumeratorName(const EnumTable& table, std::int32_t number)
{
    if (const char* const name = nameAt(table.root, positionIn(table.root.values, number))) return name;
    // The last addition stands for all enumerators that the table does not know.
    const auto additions = table.extension.values;
    return additions.empty() ? nullptr : nameAt(table.extension, positionIn(additions.first(additions.size() - 1), number));
}

void writeAnyReal(const Element& real)
{
    const RealForm form = real.out.isCanonical ? RealForm::canonical : RealForm::normal;
    real.writeElement([&] { writeReal(real.out, realValue(real.value()), form); });
}

void writeAnyOid(const Element& oid)
{
    oid.writeElement([&] { writeObjectIdentifier(oid.out, oid.value()); });
}

} // namespace

void _vyr_ex_bool(VyrXerEncFrame* frame) { writeIdentifier(*frame, *frame->at ? "true" : "false"); }

void _vyr_ex_int(VyrXerEncFrame* frame)
{
    const TypePlan& type = *frame->type->plan;
    if (type.isSigned) return writeNumber(*frame, loadSigned(frame->at, type.lengthWidth));
    writeNumber(*frame, loadUnsigned(frame->at, type.lengthWidth));
}

void _vyr_ex_huge_int(VyrXerEncFrame* frame)
{
    const Value value = frame->value();
    if (!loadPointer(value.at + value.type.dataOffset)) raise(value.world, Row::misencodedValue);
    frame->writeElement([&] { writeHugeInteger(frame->out, value); });
}

void _vyr_ex_enum(VyrXerEncFrame* frame)
{
    const Value value = frame->value();
    std::int64_t number =
        value.kind().isSigned ? value.signedAt(0, value.type.lenWidth) : static_cast<std::int64_t>(value.length());
    if (holdsPosition(value.table(), value.type)) number = enumeratorAt(value.world, value.type, number);
    const char* const name = enumeratorName(enumTable(value.table(), value.type), static_cast<std::int32_t>(number));
    if (!name) raise(value.world, Row::notAmongEnumerated, number);
    writeIdentifier(*frame, name_of(name));
}

void _vyr_ex_real(VyrXerEncFrame* frame) { writeAnyReal(*frame); }
void _vyr_ex_char_real(VyrXerEncFrame* frame) { writeAnyReal(*frame); }
void _vyr_ex_mixed_real(VyrXerEncFrame* frame) { writeAnyReal(*frame); }

void _vyr_ex_utc_time(VyrXerEncFrame* frame)
{
    const TimeType type = timeTypeOfStruct(frame->type->entry());
    frame->writeElement([&] { writeTime(frame->out, load<VyrTimeStruct>(frame->at), type); });
}

void _vyr_ex_unbnd_objid(VyrXerEncFrame* frame) { writeAnyOid(*frame); }
void _vyr_ex_link_objid(VyrXerEncFrame* frame) { writeAnyOid(*frame); }
void _vyr_ex_encoded_objid(VyrXerEncFrame* frame) { writeAnyOid(*frame); }

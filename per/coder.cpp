#include "per/coder.hpp"

#include "coder/encode/filled_bits.hpp"
#include "per/string_types.hpp"
#include "values/real/contents.hpp"

namespace vyr::per {
namespace {

using About = TraceRecord::About;

TraceRecord describe(const VyrGlobal& world, const VyrTypeEntry& type, About about, std::int64_t value)
{
    TraceRecord record = describeValue(world, type);
    record.level = Trace::level(world);
    record.about = about;
    record.value = value;
    return record;
}

} // namespace

const Alphabet* Coder::alphabetOf(const Type& type, const SizeRule& rule) const
{
    if (ignoresAlphabet(rule) || (isTimeText(type) && isCompatible(VYR_COMPAT_TIME_TEXTS_AS_OCTETS))) return nullptr;
    return type.alphabet;
}

std::uint32_t Trace::level(const VyrGlobal& world)
{
    std::uint32_t level = world.traceLevel;
    for (const VyrFrame* around = world.frames->parent; around && around->kind != VYR_FRAME_TOP; around = around->parent)
        ++level;
    return level;
}

void Trace::value(const Type& type, Field field, const char* shown, std::int32_t fragment) const
{
    TraceRecord record = describe(world_, *type.entry, About::length, static_cast<std::int64_t>(field.bits));
    record.isEncoded = field.hasLength;
    record.text = shown;
    record.fragment = fragment;
    printTrace(world_, record);
}

void Trace::number(const Type& type, Field field, std::uint64_t number)
{
    const bool isUnsigned = type.entry->kind == VYR_KIND_INTEGER_UNSIGNED;
    value(type, field, isUnsigned ? text.number(number) : text.number(static_cast<std::int64_t>(number)));
}

// data: the fragment's units as the value holds them; as UTF-8 where they are sent so.
void Trace::string(const Type& type, Field field, const Fragment& fragment, const std::uint8_t* data)
{
    if (fragment.count == 0) return value(type, field, "", fragment.number);
    const auto count = static_cast<std::size_t>(fragment.count);
    const char* shown = nullptr;
    Scratch sent{world_};
    if (type.contents == Contents::wide)
        shown = text.characters(data, count, static_cast<std::size_t>(octetsOf(type.unit, 1)));
    else if (type.family == Family::encodedOid)
        shown = text.identifier({data, count}, type.entry->kind == VYR_KIND_RELATIVE_OID_ENCODED);
    else if (type.family == Family::characterString && !isUtf8(type))
        shown = text.quoted({reinterpret_cast<const char*>(data), count});
    else if (type.unit == Unit::bit)
        shown = text.hex({fillBits(sent, data, count, count), (count + 7) / 8});
    else
        shown = text.hex({data, count});
    value(type, field, shown, fragment.number);
}

void Trace::real(const Type& type, Octets octets, const RealContents& contents)
{
    const BinaryReal& binary = contents.binary;
    const char* const shown = contents.form == RealContents::Form::binary
                                  ? text.real(binary.isNegative, binary.mantissa, binary.exponent)
                              : contents.form == RealContents::Form::special ? specialNotation(specialNamed(contents.text))
                                                                             : text.plain(contents.text);
    value(type, {8 * std::uint64_t{octets.size()}, true}, shown ? shown : "0");
}

void Trace::structure(const Type& type, About about, std::uint64_t number) const
{
    printTrace(world_, describe(world_, *type.entry, about, static_cast<std::int64_t>(number)));
}

void Trace::elements(const Type& type, const SizeRule& rule, const Fragment& fragment) const
{
    TraceRecord record = describe(world_, *type.entry, About::count, static_cast<std::int64_t>(fragment.count));
    record.isEncoded = !rule.isFixed();
    record.fragment = fragment.number;
    printTrace(world_, record);
}

void Trace::skipped(const Type& type) const
{
    TraceRecord record = describe(world_, *type.entry, About::notEncoded, 0);
    record.isSkipped = true;
    record.text = "<skipped>";
    printTrace(world_, record);
}

void Trace::failure(VyrGlobal& world)
{
    if (const VyrTypeEntry* const type = world.frames->type)
        printTrace(world, describe(world, *type, About::length, TraceRecord::failed));
}

} // namespace vyr::per

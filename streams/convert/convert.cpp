/*
 * Converts data between binary, hexadecimal and base64. vyrConvertData checks the arguments and
 * settles the two forms, then takes one of two ways: convertMemory when both sides are plain
 * memory, convertStream when either is something else. convertMemory reads the input twice, first
 * to count the octets and reject invalid text, then to write, so a rejected text leaves the output
 * untouched. The caller's output record is reached by reference through DataPlace.
 */
#include "vyr/convert.h"

#include <cstring>
#include <optional>
#include <span>

#include "streams/convert/faults.hpp"
#include "streams/convert/stream.hpp"
#include "vyr/memory.h"
#include "vyr/messages.h"

using namespace vyr;

namespace {

// How many octets a text decodes to. nullopt: the text is invalid, and position tells where.
std::optional<std::uint64_t> countOctets(const VyrBuf& text, DataForm form, std::uint32_t& position)
{
    position = 0;
    if (form == VYR_FORM_BINARY) return text.length;
    FormReader reader{form};
    std::uint64_t count = 0;
    while (position < text.length) {
        // position moves on before the verdict, so it includes the character at fault: for "4G" in
        // hexadecimal it ends at 2.
        const int octet = reader.take(text.value[position++]);
        if (octet == FormReader::invalid) return std::nullopt;
        count += octet != FormReader::nothing;
    }
    // An odd hexadecimal digit still completes an octet: "ABC" counts as 2, AB and C0. A base64
    // text that stops within a group is invalid.
    const int last = reader.finish();
    if (last == FormReader::invalid) return std::nullopt;
    return count + (last != FormReader::nothing);
}

int convertMemory(VyrGlobal& world, const DataPlace& from, const DataPlace& to)
{
    std::uint32_t position;
    const auto octets = countOctets(from.buffer, from.form, position);
    if (!octets) return reportConversion(world, ConversionFault::invalidInput, position);
    // Exact, not a bound: 4 octets make (4 + 2) / 3 * 4 = 8 characters of base64.
    const std::uint64_t size = FormWriter::sizeOf(*octets, to.form);

    VyrBuf& output = to.buffer;
    const bool isGiven = output.length != 0 && output.value;
    if (isGiven && size > output.length) return reportConversion(world, ConversionFault::bufferTooSmall, 0);
    std::uint8_t* place = isGiven ? output.value : nullptr;
    // An empty result allocates nothing and has a null address. A size beyond 32 bits leaves place
    // null and is reported as lack of memory.
    if (!isGiven && size != 0) {
        if (size <= UINT32_MAX) place = static_cast<std::uint8_t*>(vyrMalloc(&world, static_cast<std::size_t>(size)));
        if (!place) return reportConversion(world, ConversionFault::outOfMemory, 0);
    }
    output = {static_cast<std::uint32_t>(size), place};

    // formOf turns equal forms into binary on both sides, so size is the input's length here.
    // memmove allows the two buffers to overlap.
    if (from.form == to.form) {
        std::memmove(place, from.buffer.value, static_cast<std::size_t>(size));
        return 0;
    }
    FormReader reader{from.form};
    FormWriter writer{to.form};
    const auto put = [&](std::uint8_t character) { *place++ = character; };
    const auto convert = [&](int octet) {
        if (octet != FormReader::nothing) writer.put(static_cast<std::uint8_t>(octet), put);
    };
    // convert doesn't look for FormReader::invalid, since countOctets has already accepted this
    // text.
    for (const std::uint8_t character : std::span{from.buffer.value, from.buffer.length}) convert(reader.take(character));
    convert(reader.finish());
    writer.finish(put);
    return 0;
}

// The DataForm with this number. When both sides have the same form, the data is copied as binary.
std::optional<DataForm> formOf(int number, int other)
{
    // Only the low octet of the number counts. From hexadecimal to hexadecimal both sides become
    // binary, so the text is copied without a check of its digits.
    const auto form = static_cast<DataForm>(number & 0xFF);
    if (form != VYR_FORM_BINARY && form != VYR_FORM_HEX && form != VYR_FORM_BASE64) return std::nullopt;
    return (other & 0xFF) == form ? VYR_FORM_BINARY : form;
}

} // namespace

int vyrConvertData(VyrGlobal* world, VyrBuf* input, int inputForm, VyrBuf* output, int outputForm)
{
    if (!world || !input || !output) return VYR_RC_BAD_ARGUMENT;
    const int inputKind = vyrTestObj(world, input->value);
    // A file is let through whatever its length says. Other empty input succeeds before the forms
    // are checked; the output's address stays as it is.
    if (inputKind != VYR_FILE && (input->length == 0 || !input->value)) {
        output->length = 0;
        return 0;
    }
    const auto from = formOf(inputForm, outputForm);
    const auto to = formOf(outputForm, inputForm);
    if (!from || !to) return reportConversion(*world, ConversionFault::unknownForm, 0);

    VyrBuf given = *input; // output may be the same record
    const DataPlace source{given, inputKind, *from};
    const DataPlace target{*output, vyrTestObj(world, output->value), *to};
    const bool inMemory = source.kind == VYR_OBJECT_NONE && target.kind == VYR_OBJECT_NONE;
    return inMemory ? convertMemory(*world, source, target) : convertStream(*world, source, target);
}

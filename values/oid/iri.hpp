// OID-IRI and RELATIVE-OID-IRI values: texts like /ISO/Member-Body/840, held as character strings in UTF-8.
//
// Coders call checkIri. The constraint checker, which reports faults in its own way, calls findIriFault.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "core/base/errors.hpp"
#include "core/base/text_out.hpp"
#include "core/table/string_types.hpp"

namespace vyr {

enum class Iri : std::uint8_t
{
    relative,
    absolute
};

// The form that a character string type holds.
constexpr Iri iriForm(std::uint32_t subKind) { return StringTag{subKind} == StringTag::oidIri ? Iri::absolute : Iri::relative; }

struct IriFault
{
    Row row;
    std::string_view quoted; // what the message shows: the whole value, or one arc of it
    std::size_t at;          // the place of the fault in there
};

std::optional<IriFault> findIriFault(std::string_view text, Iri form);

// Writes the quoted text, at most 127 characters; of a longer text, the part around the fault.
void quote(TextOut& out, const IriFault& fault);

// Reports a fault, if any. The report may return; the result is then false.
bool checkIri(VyrGlobal& world, std::string_view text, Iri form);

} // namespace vyr

// The lines that a call with DEBUGPDU prints, in both directions.
#pragma once

#include <cstdint>
#include <string_view>

#include "coder/trace/value_trace.hpp"
#include "oer/plan.hpp"

namespace vyr::oer {

class Trace : public ValueTrace
{
public:
    using ValueTrace::ValueTrace;

    [[gnu::cold]] void leaf(const Type& type, std::uint64_t length, std::string_view shown);
    [[gnu::cold]] void number(const Type& type, std::uint64_t length, std::uint64_t number, bool isSigned);
    [[gnu::cold]] void octets(const Type& type, Octets octets);
    [[gnu::cold]] void characters(const Type& type, Octets octets);
    [[gnu::cold]] void wideCharacters(const Type& type, const std::uint8_t* characters, std::uint64_t count);
    [[gnu::cold]] void identifier(const Type& type, Octets contents);

    // An error hook: the value that could not be encoded.
    static void failure(VyrGlobal* world);
};

} // namespace vyr::oer

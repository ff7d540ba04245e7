// The arcs of an OBJECT IDENTIFIER or RELATIVE-OID, whatever its form, as numbers.
//
//     Arcs arcs{value};
//     while (const auto arc = arcs.next()) ...
//     if (arcs.malformed()) ...
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "core/model/value.hpp"

namespace vyr {

class Arcs
{
public:
    explicit Arcs(const Value& value);

    // Contents octets of an encoding; relative: of a RELATIVE-OID, whose first arc stands alone.
    Arcs(std::span<const std::uint8_t> contents, bool relative);

    std::optional<std::uint64_t> next();

    // Encoded contents ended inside an arc, or an arc needs more than 64 bits. next() then gives nothing more.
    bool malformed() const { return malformed_; }

private:
    std::optional<std::uint64_t> nextEncoded();

    enum class From : std::uint8_t
    {
        array,
        list,
        encoding
    };
    From from_ = From::encoding;
    bool malformed_ = false;
    bool firstPair_ = false;              // the next octets hold the first two arcs in one
    std::optional<std::uint64_t> second_; // of that pair
    const Value* value_ = nullptr;
    const std::uint8_t* at_ = nullptr;
    std::uint64_t left_ = 0; // arcs or octets
    std::uint32_t stride_ = 0;
    std::uint16_t width_ = 0;
};

} // namespace vyr

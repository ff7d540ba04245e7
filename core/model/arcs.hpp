// The arcs of an OBJECT IDENTIFIER or RELATIVE-OID, whatever its form, as numbers.
//
//     Arcs arcs{value};
//     while (const auto arc = arcs.next()) ...
//     if (arcs.malformed()) ...
#pragma once

#include <cstdint>
#include <optional>

#include "core/base/octets.hpp"
#include "core/model/value.hpp"

namespace vyr {

class Arcs
{
public:
    explicit Arcs(const Value& value);

    // Contents octets of an encoding; relative: of a RELATIVE-OID, whose first arc stands alone.
    Arcs(Octets contents, bool relative);

    std::optional<std::uint64_t> next()
    {
        switch (from_) {
            case From::array: return nextInArray();
            case From::list: return nextInList();
            default: return nextEncoded();
        }
    }

    // Encoded contents ended inside an arc, an arc needs more than 64 bits, or the pointer to the arcs is NULL. next() then
    // gives nothing more.
    bool malformed() const { return malformed_; }

private:
    enum class From : std::uint8_t
    {
        array,
        list,
        encoding
    };

    std::optional<std::uint64_t> nextInArray()
    {
        if (left_ == 0) return std::nullopt;
        const std::uint64_t arc = loadUnsigned(at_, width_);
        if (--left_ != 0) at_ += stride_;
        return arc;
    }
    std::optional<std::uint64_t> nextInList();
    std::optional<std::uint64_t> nextEncoded();

    From from_ = From::encoding;
    bool malformed_ = false;
    bool firstPair_ = false;              // the next octets hold the first two arcs in one
    std::optional<std::uint64_t> second_; // of that pair
    const std::uint8_t* at_ = nullptr;
    std::uint64_t left_ = 0; // arcs or octets
    std::uint32_t stride_ = 0;
    std::uint16_t width_ = 0;
    VyrGlobal* world_ = nullptr; // for a list
    const VyrTypeEntry* type_ = nullptr;
};

// The number of arcs left, without moving on. Malformed contents count up to their fault.
std::uint64_t countArcs(Arcs arcs);

} // namespace vyr

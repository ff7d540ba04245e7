// A GeneralizedTime or UTCTime that is held as numbers, in the text form that encodings carry (X.680 46, 47).
//
//     const StructText text{world, value.load<VyrTimeStruct>(), TimeType::utc, {.isChecked = true, .isStrict = true}};
//     put(text.octets());                                    // 240229103000Z
//
// What can't be written ends the call.
#pragma once

#include <array>
#include <cstdint>

#include "core/base/octets.hpp"
#include "values/time/clock_time.hpp"

namespace vyr {

class StructText
{
public:
    struct Rules
    {
        bool isChecked;            // check the ranges of the fields
        bool isStrict;             // DER, CER: universal time only
        bool keepsSeconds = false; // XML: even where the world's compatibility flags leave them out
    };
    StructText(VyrGlobal& world, const VyrTimeStruct& time, TimeType type, Rules rules);

    Octets octets() const { return {reinterpret_cast<const std::uint8_t*>(text_.data()), size_}; }

private:
    void put(VyrGlobal& world, int field, int digits);
    void putFraction(VyrGlobal& world, int milliseconds);
    void putZone(VyrGlobal& world, const VyrTimeStruct& time, TimeType type, bool isStrict);

    std::array<char, 24> text_;
    std::size_t size_ = 0;
};

} // namespace vyr

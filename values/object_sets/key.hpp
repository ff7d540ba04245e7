// The key by which an information object is looked up: the value of its UNIQUE field.
//
// Numbers and encoded OBJECT IDENTIFIERs are keys, and CHOICEs of them: the codes of operations and errors, the numbers of
// protocol fields. Values of other types have no key and are compared one by one. Keys of the same number are equal, whatever
// the widths that it is held in.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/base/octets.hpp"
#include "core/model/value.hpp"

namespace vyr {

struct ObjectKey
{
    enum class Form : std::uint8_t
    {
        none, // the type has no keys
        badChoice,
        empty,
        number,
        negative,
        octets
    };

    Form form = Form::none;
    std::int64_t alternative = 0; // of a CHOICE
    std::uint64_t number = 0;
    Octets octets{}; // those of the value

    explicit operator bool() const { return form > Form::empty; }
    friend bool operator==(const ObjectKey& a, const ObjectKey& b)
    {
        return a.form == b.form && a.alternative == b.alternative && a.number == b.number &&
               std::ranges::equal(a.octets, b.octets);
    }
};

ObjectKey keyOf(const Value& value);

} // namespace vyr

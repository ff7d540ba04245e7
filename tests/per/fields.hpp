// Encodings written field by field, as the clauses of X.691 give them.
//
//     cases.add("outside the root", type, 9, both("1 | x01 x09"));
//
// A field is binary digits, or x and hexadecimal ones. A bar is where the aligned variant pads.
#pragma once

#include <sstream>
#include <string>

#include "tests/support/coder_cases.hpp"

namespace vyr::test {

inline Octets packed(const std::string& fields, bool isAligned)
{
    Octets octets;
    std::size_t count = 0;
    const auto put = [&](bool bit) {
        if (count % 8 == 0) octets.push_back(0);
        octets.back() |= static_cast<std::uint8_t>(bit << (7 - count++ % 8));
    };
    std::istringstream words{fields};
    for (std::string word; words >> word;) {
        if (word == "|") {
            while (isAligned && count % 8 != 0) put(false);
        } else if (word[0] == 'x') {
            for (const std::uint8_t octet : hex(word.substr(1)))
                for (int place = 7; place >= 0; --place) put((octet >> place & 1) != 0);
        } else {
            for (const char digit : word) put(digit == '1');
        }
    }
    return octets;
}

inline Octets aligned(const std::string& fields) { return packed(fields, true); }
inline Octets unaligned(const std::string& fields) { return packed(fields, false); }
inline Encodings both(const std::string& fields) { return {aligned(fields), unaligned(fields)}; }

// A field of count octets.
inline std::string repeated(std::size_t count, const std::string& octet = "5A")
{
    std::string field = count != 0 ? " x" : "";
    for (; count != 0; --count) field += octet;
    return field + " ";
}

// A value that begins inside an octet and has something behind it. Its encoding is "1 ... 1".
template <class T>
struct Between
{
    bool before = true;
    T value;
    bool behind = true;
};

template <class T>
Type between(TableBuilder& t, const Type& type)
{
    using B = Between<T>;
    return t.sequence<B>("Between", {t.field("before", t.boolean(), &B::before), t.field("value", type, &B::value),
                                     t.field("behind", t.boolean(), &B::behind)});
}

template <class T>
void addBetween(CoderCases& cases, const std::string& what, const Type& type, const T& value, const std::string& fields,
                Line line = Line::here())
{
    cases.add(what, between<T>(cases.types, type), Between<T>{.value = value}, both("1 " + fields + " 1"), line);
}

class PerWorld : public World
{
public:
    explicit PerWorld(TableBuilder& types, std::uint32_t flags = 0) : World{types, linkOf(rulesNamed("PER"), types)}
    {
        static constexpr std::uint16_t closedSets[8] = {};
        if (controlTable->objectSetCount != 0) vyrInitObjectSetInfo(this, closedSets);
        vyrSetFlags(this, flags);
    }
};

} // namespace vyr::test

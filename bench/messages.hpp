// The messages that are measured. Each is described for two forms in memory that have as little in common as can be, so that
// no coder is fast for one layout only.
#pragma once

#include <array>
#include <cstdint>

#include "tests/support/rules.hpp"

namespace vyr::bench {

using test::Counted;
using test::pointingTo;
using test::Rules;
using test::TableBuilder;
using test::Type;
using test::Varying;

struct Message
{
    using Describe = Type (*)(TableBuilder&, const Rules&);

    const char* name;
    Describe compact, linked;
    const void* value;         // in the compact form; the other one is decoded from its encoding
    bool countsValues = false; // its figures are also given for each value
};

Message oneInteger();
Message personnelRecord();
Message certificate();
Message smallRecords();
Message recordsWithAttributes();
Message signalling();

// ---- The forms ----

using Octets = Counted<std::uint8_t>;

// Components in place, lists as arrays, strings with their length.
struct Compact
{
    template <class T>
    using Part = T;
    template <class T>
    using List = Counted<T>;
    using Number = std::int32_t;
    using Text = Counted<char>;
    using OctetString = Octets;
};

// Components behind pointers, linked lists, texts that end with a NUL.
struct Linked
{
    template <class T>
    using Part = T*;
    template <class T>
    using List = test::Node<T>*;
    using Number = std::uint64_t;
    using Text = char*;
    using OctetString = test::Trailing<std::uint8_t>*;
};

template <class Form, class T>
using Part = typename Form::template Part<T>;
template <class Form, class T>
using List = typename Form::template List<T>;
template <class Form, class IfCompact, class IfLinked>
using Either = std::conditional_t<std::is_same_v<Form, Compact>, IfCompact, IfLinked>;

template <class T, std::size_t size>
Counted<T> listOf(std::array<T, size>& elements)
{
    return {size, elements.data()};
}

} // namespace vyr::bench

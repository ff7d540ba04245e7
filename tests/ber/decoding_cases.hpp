// Encodings with what the decoder makes of them, and what it makes of them when they are damaged.
//
//     DecodingCases cases;
//     TableBuilder& t = cases.types;
//     cases.add<Pair>("lengths longer than need be", pair, "30 82 00 03 02 81 01 05", "30 03 02 01 05");
//     cases.refuse<Pair>("nothing in it", pair, "30 00", "D0049E: Field omitted: a");
//     cases.run();
//
// A value is told by its DER encoding, which the tests of the encoder hold to the standard. Each encoding is also cut off
// behind each octet, and each octet is changed in many ways: then there must be a value or a code with a message, and the same
// whatever the memory manager and the size of its input blocks.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "tests/support/answers.hpp"
#include "tests/support/line.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {

class DecodingCases
{
public:
    TableBuilder types;

    // der: when it differs from the input.
    template <class T>
    void add(std::string what, const Type& type, const std::string& input, const std::string& der = {},
             Line line = Line::here())
    {
        cases_.push_back({std::move(what), types.requirePdu(type.as<T>()), hex(input), hex(der.empty() ? input : der), line});
    }

    // The same for a PDU that types knows already.
    void add(std::string what, int pdu, const Octets& input, const Octets& der, Line line = Line::here())
    {
        cases_.push_back({std::move(what), pdu, input, der, line});
    }

    // message: a part of what the world says then. Without a code it is VYR_RC_INVALID_ENCODING.
    template <class T>
    void refuse(std::string what, const Type& type, const std::string& input, int code, std::string message,
                Line line = Line::here())
    {
        refusals_.push_back({std::move(what), types.requirePdu(type.as<T>()), hex(input), code, std::move(message), line});
    }
    template <class T>
    void refuse(std::string what, const Type& type, const std::string& input, std::string message, Line line = Line::here())
    {
        refuse<T>(std::move(what), type, input, VYR_RC_INVALID_ENCODING, std::move(message), line);
    }

    // flags: decoding flags. setUp: what else a world needs.
    void run(std::uint32_t flags = 0, const std::function<void(World&)>& setUp = {}) const;

private:
    struct Case
    {
        std::string what;
        int pdu;
        Octets input;
        Octets der;
        Line line;
    };
    struct Refusal
    {
        std::string what;
        int pdu;
        Octets input;
        int code;
        std::string message;
        Line line;
    };

    std::vector<Case> cases_;
    std::vector<Refusal> refusals_;
};

} // namespace vyr::test

// Values with the octets that they become, tried out in every way that an encoding can be made.
//
//     EncodingCases cases;
//     TableBuilder& t = cases.types;
//     cases.add("128", t.integer(), std::int32_t{128}, "02 02 00 80");
//     cases.add("TRUE in a SEQUENCE", record, Record{true}, {"30 03 01 01 FF", "30 80 01 01 FF 00 00"});
//     cases.run();
//
// What the standard says stands in the cases. Four encodings of each value are compared with it: BER with definite and with
// indefinite lengths, DER and CER. Each is made with either memory manager, with output blocks of any size, and into buffers
// that are as long as the encoding. Then each is decoded, whole and damaged as decoding_cases.hpp tells.
#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "tests/support/line.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {

// Encodings in hexadecimal, first with definite lengths and then with indefinite ones. DER is like the former and CER like the
// latter unless they differ.
struct Expected
{
    Expected(const char* all) : Expected{all, all} {}
    Expected(const std::string& all) : Expected{all, all} {}
    Expected(std::string definite, std::string indefinite, std::string der = {}, std::string cer = {})
        : definite{std::move(definite)}, indefinite{std::move(indefinite)}, der{std::move(der)}, cer{std::move(cer)}
    {
    }

    std::string definite;
    std::string indefinite;
    std::string der;
    std::string cer;
};

// An array, which C++ would not copy alone.
template <class T, std::size_t N>
struct Array
{
    T elements[N];
};
template <class T, std::size_t N>
inline constexpr Shape shapeOf<Array<T, N>> = shapeOf<T[N]>;

class EncodingCases
{
public:
    TableBuilder types;

    template <class T>
    void add(std::string what, const Type& type, const T& value, const Expected& expected, Line line = Line::here())
    {
        cases_.push_back({std::move(what), types.requirePdu(type.as<T>()), copyOf(value), expected, line});
    }

    // The value can't be encoded. message: a part of what the world says then. rules: VyrEncodingRules, or all when negative.
    // Without a code it is VYR_RC_INVALID_ENCODING.
    template <class T>
    void refuse(std::string what, const Type& type, const T& value, int code, std::string message, int rules = -1,
                Line line = Line::here())
    {
        refusals_.push_back(
            {std::move(what), types.requirePdu(type.as<T>()), copyOf(value), code, std::move(message), rules, line});
    }
    template <class T>
    void refuse(std::string what, const Type& type, const T& value, std::string message, int rules = -1,
                Line line = Line::here())
    {
        refuse(std::move(what), type, value, VYR_RC_INVALID_ENCODING, std::move(message), rules, line);
    }

    // flags: more encoding flags for all encodings. setUp: what else a world needs.
    void run(std::uint32_t flags = 0, const std::function<void(World&)>& setUp = {});

private:
    using Holder = std::shared_ptr<const void>;

    struct Case
    {
        std::string what;
        int pdu;
        Holder value;
        Expected expected;
        Line line;
    };
    struct Refusal
    {
        std::string what;
        int pdu;
        Holder value;
        int code;
        std::string message;
        int rules;
        Line line;
    };

    template <class T>
    static Holder copyOf(const T& value)
    {
        return std::make_shared<const T>(value);
    }
    std::vector<Case> cases_;
    std::vector<Refusal> refusals_;
};

} // namespace vyr::test

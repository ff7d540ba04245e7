// A coder's own cases: values with the octets that the standard gives them, and what it must refuse.
//
//     CoderCases cases{"PER", "UPER"};
//     TableBuilder& t = cases.types;
//     cases.add("a range of 256", t.integer().range(0, 255), std::uint8_t{5}, "05");
//     cases.add("two letters", t.ia5String(), pointingTo("ab"), {"02 61 62", "02 C3 88"});
//     cases.accept("a length longer than need be", t.octetString(), pointingTo<std::uint8_t>("a"), "80 01 61");
//     cases.refuse<std::int32_t>("no contents", t.integer(), "00", "D0");
//     cases.refuseValue("no enumerator", t.enumerated({{"a", 0}}), std::int32_t{7}, "E0");
//     cases.run();
//
// An encoding is written in hexadecimal, under XML rules as its text, or given as Octets: one for each of the rules, or one for
// all. What the values point to must live until run() has ended. The cases go through all that sweep.hpp tells.
#pragma once

#include <cstddef>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

#include "tests/support/line.hpp"
#include "tests/support/rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {

class Encodings
{
public:
    struct One
    {
        One(const char* text) : text{text} {}
        One(std::string text) : text{std::move(text)} {}
        One(Octets octets) : octets{std::move(octets)} {}

        std::string text;
        std::optional<Octets> octets;
    };

    Encodings(const char* forAll);
    Encodings(const std::string& forAll);
    Encodings(const Octets& forAll);
    Encodings(std::initializer_list<One> forEach);
    Encodings(const Encodings&);
    ~Encodings();

    Octets of(const Rules& rules, std::size_t row) const;

private:
    std::vector<One> all_;
};

class CoderCases
{
public:
    CoderCases(std::initializer_list<const char*> rules);
    ~CoderCases();

    TableBuilder types;

    // The value is encoded so, and that is decoded to the value.
    template <class T>
    void add(const std::string& what, const Type& type, const T& value, const Encodings& encodings, Line line = Line::here())
    {
        addCase(Use::both, what, type.as<T>(), &value, sizeof value, encodings, line);
    }

    // Another sender may encode the value so.
    template <class T>
    void accept(const std::string& what, const Type& type, const T& value, const Encodings& encodings, Line line = Line::here())
    {
        addCase(Use::decoded, what, type.as<T>(), &value, sizeof value, encodings, line);
    }

    // The input can't be decoded. message: a part of what the world says then. Without a code, here and below, it is
    // VYR_RC_INVALID_ENCODING.
    template <class T>
    void refuse(const std::string& what, const Type& type, const Encodings& input, int code, const std::string& message,
                Line line = Line::here())
    {
        addCase(Use::badInput, what, type.as<T>(), nullptr, 0, input, line, code, message);
    }
    template <class T>
    void refuse(const std::string& what, const Type& type, const Encodings& input, const std::string& message,
                Line line = Line::here())
    {
        refuse<T>(what, type, input, VYR_RC_INVALID_ENCODING, message, line);
    }

    // The value can't be encoded.
    template <class T>
    void refuseValue(const std::string& what, const Type& type, const T& value, int code, const std::string& message,
                     Line line = Line::here())
    {
        addCase(Use::badValue, what, type.as<T>(), &value, sizeof value, "", line, code, message);
    }
    template <class T>
    void refuseValue(const std::string& what, const Type& type, const T& value, const std::string& message,
                     Line line = Line::here())
    {
        refuseValue(what, type, value, VYR_RC_INVALID_ENCODING, message, line);
    }

    // setUp: what else a world needs.
    void run(std::uint32_t encodingFlags = 0, std::uint32_t decodingFlags = 0, const std::function<void(World&)>& setUp = {});

private:
    enum class Use
    {
        both,
        decoded,
        badInput,
        badValue
    };
    struct Case;

    void addCase(Use use, const std::string& what, const Type& type, const void* value, std::size_t size,
                 const Encodings& encodings, Line line, int code = 0, const std::string& message = {});

    std::vector<const Rules*> rules_;
    std::vector<Case> cases_;
};

} // namespace vyr::test

// Values with the text that the XER encoder must write for them, whether or not a decoder would give the value back.
//
//     XerCases cases;
//     cases.add(t.boolean().named("B"), true, "<B><true/></B>");             under XER with layout, and under CXER
//     cases.add(type, value, "<S>\n  <a/>\n</S>", "<S><a/></S>");            where the two differ
//     cases.refuse(type, value, VYR_RC_SIZE_EXCEEDED, "0016S");
//     cases.run();
//
// Each case runs with either memory manager, in small blocks, into a buffer of just its size, and counted only.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tests/support/line.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {

class XerCases
{
public:
    // In place of a text: the value is refused.
    struct Outcome
    {
        Outcome(const char* text) : text{text} {}
        Outcome(std::string text) : text{std::move(text)} {}
        Outcome(int code, std::string message) : text{std::move(message)}, code{code} {}

        std::string text;
        int code = 0;
    };

    XerCases() { types.withoutPduTags(); }

    template <class T>
    void add(const Type& type, const T& value, const Outcome& xer, const Outcome& cxer, Line line = Line::here())
    {
        cases_.push_back({types.requirePdu(type.as<T>()), types.records().copy(&value, sizeof value), xer, cxer, line});
    }
    template <class T>
    void add(const Type& type, const T& value, const Outcome& both, Line line = Line::here())
    {
        add(type, value, both, both, line);
    }
    template <class T>
    void refuse(const Type& type, const T& value, int code, const std::string& message, Line line = Line::here())
    {
        add(type, value, Outcome{code, message}, line);
    }
    template <class T>
    void refuse(const Type& type, const T& value, const std::string& message, Line line = Line::here())
    {
        refuse(type, value, VYR_RC_INVALID_ENCODING, message, line);
    }

    void run(std::uint32_t flags = 0, const std::function<void(World&)>& setUp = {});

    TableBuilder types;

private:
    struct Case
    {
        int pdu;
        const void* value;
        Outcome xer, cxer;
        Line line;
    };
    std::vector<Case> cases_;
};

// The encoding as text, or the code and the message.
std::string xerText(World& world, std::uint32_t rules, int pdu, const void* value);

} // namespace vyr::test

// Documents for the XER decoder, each with its value or its message. The root element is <T>, and a case gives its content.
//
//     DecodeCases cases{"XER"};
//     cases.accept(cases.types.integer(), " 5 ", std::int8_t{5});
//     cases.refuse<std::int8_t>(cases.types.integer(), "+5", "D0155E");
//     cases.run();
#pragma once

#include <string>

#include "tests/support/coder_cases.hpp"

namespace vyr::test {

class DecodeCases : public CoderCases
{
public:
    using CoderCases::CoderCases;

    static constexpr const char* emptyTag = "/"; // as content: <T/>

    template <class T>
    void accept(const Type& type, const std::string& content, const T& value, Line line = Line::here())
    {
        CoderCases::accept(content, type.named("T"), value, document(content), line);
    }
    template <class T>
    void refuse(const Type& type, const std::string& content, int code, const std::string& message, Line line = Line::here())
    {
        CoderCases::refuse<T>(content, type.named("T"), document(content), code, message, line);
    }
    template <class T>
    void refuse(const Type& type, const std::string& content, const std::string& message, Line line = Line::here())
    {
        refuse<T>(type, content, VYR_RC_INVALID_ENCODING, message, line);
    }

    static std::string document(const std::string& content) { return content == emptyTag ? "<T/>" : "<T>" + content + "</T>"; }
};

inline Octets xml(std::string_view text) { return {text.data(), text.size()}; }

} // namespace vyr::test

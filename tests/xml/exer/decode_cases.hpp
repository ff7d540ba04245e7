// Cases for the E-XER decoder. Each type is called V, and each text is the content of <V>, unless it begins with "<V".
#pragma once

#include <string>

#include "tests/support/coder_cases.hpp"
#include "tests/support/kept_values.hpp"
#include "tests/xml/exer/documents.hpp"

namespace vyr::test {

// The value structs hold char*, so the const is cast away here. The result still points at the
// literal and must not be written through.
inline char* text(const char* literal) { return const_cast<char*>(literal); }
inline OctetString octets(const char* data, std::size_t size) { return pointingTo<std::uint8_t>({data, size}); }

// CoderCases is a private base, so a test reaches accept, refuse and run only in the forms below,
// which name the type V and complete the text. The using lets types through as well.
class DecodeCases : CoderCases, public KeptValues
{
public:
    DecodeCases() : CoderCases{"E-XER"} {}

    using CoderCases::types;

    template <class T>
    void accept(const std::string& what, const Type& type, const T& value, const std::string& content, Line line = Line::here())
    {
        CoderCases::accept(what, type.named("V"), value, document(content), line);
    }
    template <class T>
    void refuse(const std::string& what, const Type& type, const std::string& content, int code, const std::string& message,
                Line line = Line::here())
    {
        CoderCases::refuse<T>(what, type.named("V"), document(content), code, message, line);
    }
    template <class T>
    void refuse(const std::string& what, const Type& type, const std::string& content, const std::string& message,
                Line line = Line::here())
    {
        // A string in fourth place picks this overload, an int the one above, which then gets the
        // usual code.
        refuse<T>(what, type, content, VYR_RC_INVALID_ENCODING, message, line);
    }

    void run(std::uint32_t decodingFlags = 0, const std::function<void(World&)>& setUp = {})
    {
        CoderCases::run(AUTOMATIC_ENCDEC, decodingFlags, setUp);
    }

private:
    static std::string document(const std::string& content)
    {
        // "5" becomes "<V>5</V>", and empty content "<V></V>". Text starting with "<V " stays
        // whole, so a case can give attributes to the outer element.
        return content.starts_with("<V") ? content : "<V>" + content + "</V>";
    }
};

} // namespace vyr::test

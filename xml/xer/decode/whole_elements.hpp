// Elements whose type is not known, or not wanted: they are skipped, or copied as they stand.
//
// Mixed content is refused. An end tag may name another element than its start tag (see element_content.hpp).
#pragma once

#include <cstdint>
#include <string_view>

#include "xml/xer/decode/decoder.hpp"

namespace vyr::xer::decode {

// For the element whose first tag has been read.
void skipElement(Reader& input);

// Gathers an encoding, in a block of the value or in a marked object.
//
//     Capture capture{decoder};
//     capture.element();
//     target.setEncoding(capture.finish(), capture.length());
class Capture
{
public:
    explicit Capture(Decoder& decoder, bool makesObject = false);
    Capture(const Capture&) = delete;
    Capture& operator=(const Capture&) = delete;

    // The element that the current token opens. A tag that has been read is written anew from its name.
    void element();

    // What stands after the start tag that has been read. The token is then Token::end.
    void content();

    void tag(std::string_view opening, std::string_view name, std::string_view closing);

    // The handle of the encoding. The innermost frame is that of a value of the type.
    void* finish(const TypePlan& type);
    std::uint32_t length() const { return static_cast<std::uint32_t>(copy_.length); }

private:
    Token passTag();
    Token passToTagEnd(bool mayBeEmpty);
    void passContent();
    void passElement(Token first);

    Decoder& decoder_;
    Reader& input_;
    void* object_ = nullptr;
    Reader::Copy copy_;
    Octets inPlace_; // an element that stays in the input is not gathered first
};

} // namespace vyr::xer::decode

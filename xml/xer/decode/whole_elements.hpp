// Elements whose type is not known, or not wanted: they are skipped, or copied as they stand.
//
// Mixed content is refused. An end tag may name another element than its start tag.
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
    Decoder& decoder_;
    Reader& input_;
    void* object_ = nullptr;
    Reader::Copy copy_;
    Octets inPlace_; // an element that stays in the input is not gathered first
};

// ---- For the encoder ----
//
// These read well-formed text that a value holds as a decoder will read it, and raise the decoder's error.

enum class Receiver : std::uint8_t
{
    keepsIt, // as the value of an ANY or open type, so attributes pass
    any      // may also know its type, or skip it
};

// The text must be one element, with nothing but white space, comments and instructions around it.
void checkStored(VyrGlobal& world, std::string_view text, Receiver receiver);

// For a text that begins after the element's start tag: its content, which any receiver can read under another name.
std::string_view storedContent(VyrGlobal& world, std::string_view text);

} // namespace vyr::xer::decode

#include "coder/encode/stored_ber.hpp"

#include <string_view>

#include "core/base/errors.hpp"
#include "core/base/octets.hpp"
#include "core/table/tag_lookup.hpp"

namespace vyr {
namespace {

// Whether the text begins and ends as an element does, with or without an XML declaration.
bool isXmlElement(std::string_view text)
{
    text = text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
    return text.starts_with('<') && (text.ends_with("/>") || (text.ends_with('>') && text[text.rfind('<') + 1] == '/'));
}

// "<" is also the tag of a UniversalString in segments, and the next letter a length. But the segments are OCTET STRINGs, whose
// tag no name of an element holds as its second letter.
bool beginsElement(Octets octets)
{
    return octets.size() > 2 && octets[0] == '<' && octets[1] < 0x80 && octets[2] != 0x04 && octets[2] != 0x24;
}

} // namespace

// Contents of a definite length are skipped.
bool isOneBerValue(Octets octets)
{
    if (beginsElement(octets)) return false;
    std::uint64_t at = 0;
    const auto next = [&] { return at++ < octets.size() ? octets[static_cast<std::size_t>(at - 1)] : 0; };
    std::size_t indefinite = 0;
    do {
        const int identifier = next();
        for (bool more = (identifier & 0x1F) == 0x1F; more;) more = (next() & 0x80) != 0;
        const int first = next();
        std::uint64_t length = first < 0x80 ? first : 0;
        for (int i = 0x80; i < first && length <= octets.size(); ++i) length = length << 8 | next();
        if (length > octets.size()) return false;
        at += length;
        if (identifier == 0 && (first != 0 || indefinite-- == 0)) return false;
        if (first == 0x80 && !(identifier & 0x20)) return false;
        indefinite += first == 0x80;
    } while (indefinite != 0 && at < octets.size());
    return indefinite == 0 && at == octets.size();
}

std::uint16_t tagOf(Octets value)
{
    unsigned number = value[0] & 0x1F;
    if (number == 0x1F) {
        number = 0;
        std::size_t at = 1;
        do {
            if (number > highestTagNumber >> 7) return 0;
            number = number << 7 | (value[at] & 0x7F);
        } while (value[at++] & 0x80);
    }
    return static_cast<std::uint16_t>((value[0] & 0xC0) << 8 | number);
}

void refuseStoredXml(VyrGlobal& world, Octets octets)
{
    if (octets.empty() || octets[0] != '<') return;
    const std::string_view text = asText(octets);
    if (isXmlElement(text) && !isOneBerValue(octets)) raise(world, Row::misencodedValue);
}

} // namespace vyr

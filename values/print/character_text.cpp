/*
 * Turns character strings into value notation, reading characters that may run over the ends of
 * pieces. writeCharacters first runs through the whole string, because malformed UTF-8 is printed
 * as hexadecimal instead and text once written can't be taken back. Otherwise Writer goes through
 * it once to decide on braces and once more to write. Each pass works on its own copy of the
 * reader, so all start at the same place.
 */
#include "values/print/character_text.hpp"

#include "core/primitives/utf8.hpp"
#include "core/table/string_types.hpp"
#include "values/print/octet_text.hpp"

namespace vyr {
namespace {

constexpr bool canBeShown(std::uint32_t character) { return character >= 0x20 && character < 0x7F; }

class Writer
{
public:
    Writer(LineOut& out, const PrintStyle& style, Coding coding) : out_{out}, style_{style}, coding_{coding} {}

    void write(CharacterReader string);

private:
    // Both return false when there is no room left.
    bool show(char character);
    bool number(std::uint32_t character);

    bool isShown(std::uint32_t character) const { return style_.showsAll || canBeShown(character); }
    bool isList(CharacterReader string) const;
    void separate()
    {
        if (isFirst_) return;
        out_ << style_.comma;
        column_ += 2;
    }

    LineOut& out_;
    const PrintStyle& style_;
    Coding coding_;
    std::uint64_t column_ = 0;
    bool inQuotes_ = false;
    bool isFirst_ = true;
};

// Whether the string needs braces: a single quoted text or a single number has none.
bool Writer::isList(CharacterReader string) const
{
    bool hasText = false;
    int numbers = 0;
    while (const auto character = string.next()) {
        if (isShown(*character))
            hasText = true;
        else
            ++numbers;
        // Two stretches of text have a number between them, so hasText needs to count only once:
        // "ab", 13, "cd" reaches 2 at the 13.
        if (numbers + hasText > 1) return true;
    }
    return false;
}

void Writer::write(CharacterReader string)
{
    const bool list = isList(string);
    if (list) out_ << '{';
    bool hasRoom = true;
    while (const auto character = string.next()) {
        hasRoom = isShown(*character) ? show(static_cast<char>(*character)) : number(*character);
        if (!hasRoom) break;
        isFirst_ = false;
    }
    // With most at 5, plain1 becomes "plain ...", the dots inside the quotation marks; after a
    // number they stand outside.
    if (!hasRoom) out_ << (inQuotes_ ? " ..." : "...");
    if (inQuotes_) out_ << '"';
    if (hasRoom && isFirst_) out_ << "\"\"";
    if (list) out_ << '}';
}

bool Writer::show(char character)
{
    if (!inQuotes_) {
        separate();
        // Two columns, because a doubled quotation mark needs both: once the text is opened, its
        // first character is sure to fit.
        if (column_ + 2 > style_.most) return false;
        out_ << '"';
        inQuotes_ = true;
    }
    const bool isDoubled = character == '"';
    if (column_ + 1 + isDoubled > style_.most) return false;
    if (isDoubled) out_ << character;
    out_ << character;
    column_ += 1 + isDoubled;
    return true;
}

bool Writer::number(std::uint32_t character)
{
    if (inQuotes_) {
        out_ << '"';
        ++column_;
        inQuotes_ = false;
    }
    separate();

    std::array<char, 24> room;
    TextOut text{room};
    std::string_view before = "{";
    const int bits = coding_ == Coding::octets ? 4 : 8;
    // Goes from the highest part to the lowest: 13 in octets gives 0 and 13 by shifts of 4 and 0,
    // while 0x263A in the wider codings gives 0, 0, 38 and 58.
    for (int shift = coding_ == Coding::octets ? 4 : 24; shift >= 0; shift -= bits) {
        text << before << (character >> shift & ((1U << bits) - 1));
        before = style_.comma;
    }
    text << '}';
    // The number is put together aside first, so that it appears whole or not at all.
    if (column_ + text.size() > style_.most) return false;
    out_ << text.text();
    column_ += text.size();
    return true;
}

bool isMalformed(CharacterReader string)
{
    if (string.coding() != Coding::utf8) return false;
    while (string.next()) continue;
    // next gives nothing at the end as well as at a fault; only malformed tells the two apart.
    return string.malformed();
}

} // namespace

Coding codingOf(const VyrTypeEntry& type)
{
    switch (kindInfo(type).unit) {
        case Unit::character2: return Coding::characters2;
        case Unit::character4: return Coding::characters4;
        default: break;
    }
    return holdsUtf8(type) ? Coding::utf8 : Coding::octets;
}

std::optional<std::uint8_t> CharacterReader::octet()
{
    while (octets_.empty()) {
        if (pieces_.first == pieces_.end()) return std::nullopt;
        const Piece piece = *pieces_.first;
        ++pieces_.first;
        // A piece of 3 units holds 6 octets under characters2. In UTF-8 the units are octets
        // already, and the value of Coding::utf8 is no width.
        const std::uint64_t octets = coding_ == Coding::utf8 ? piece.units : piece.units * static_cast<std::uint64_t>(coding_);
        octets_ = {piece.data, static_cast<std::size_t>(octets)};
    }
    const std::uint8_t first = octets_.front();
    octets_ = octets_.subspan(1);
    return first;
}

std::optional<std::uint32_t> CharacterReader::next()
{
    std::array<std::uint8_t, longestUtf8> octets{};
    const auto first = octet();
    if (!first) return std::nullopt;
    octets[0] = *first;
    const int length = coding_ == Coding::utf8 ? utf8Length(*first) : static_cast<int>(coding_);
    // A character may go on in the next piece. Where the string ends too early, zeros fill up; 0
    // never continues a UTF-8 character, so one cut short counts as malformed.
    for (int i = 1; i < length; ++i) octets[static_cast<std::size_t>(i)] = octet().value_or(0);
    switch (coding_) {
        case Coding::octets: return octets[0];
        case Coding::characters2: return load<std::uint16_t>(octets.data());
        case Coding::characters4: return load<std::uint32_t>(octets.data());
        default: break;
    }
    Octets text{octets};
    const auto character = takeUtf8(text);
    malformed_ = !character;
    return character;
}

void writeCharacters(LineOut& out, const CharacterReader& string, const PrintStyle& style)
{
    if (!isMalformed(string)) return Writer{out, style, string.coding()}.write(string);
    // An even number of digits keeps octets whole: 7 becomes 6.
    HexText text{out, style.most / 2 * 2};
    for (const Piece piece : string.pieces()) text.add(piece.octets());
    text.end();
}

} // namespace vyr

#include "xml/text/writer.hpp"

#include <array>

namespace vyr {

[[gnu::noinline]] void XmlWriter::putFew(Octets octets) { put(octets); }

void XmlWriter::breakLine()
{
    static constexpr auto longest = [] {
        std::array<char, 1 + mostBlanks> text;
        text.fill(' ');
        text[0] = '\n';
        return text;
    }();
    lineStart_ = written() + 1;
    put({longest.data(), 1 + blanks()});
}

void XmlWriter::putWord(std::string_view word, std::size_t endTag)
{
    if (!isTooLong(word.size() + endTag)) return put(word);
    beginOwnLines();
    put(word);
    endOwnLines();
}

void XmlWriter::putEmptyElement(std::string_view name, std::size_t endTag)
{
    if (!isTooLong(name.size() + 3 + endTag)) return emptyTag(name);
    if (endTag == 0) {
        newLine();
        return emptyTag(name);
    }
    beginOwnLines();
    emptyTag(name);
    endOwnLines();
}

} // namespace vyr

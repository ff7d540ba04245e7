#include "xml/text/writer.hpp"

#include <array>

namespace vyr {

std::uint64_t XmlWriter::finishDocument()
{
    if (world_.apiFlags & VYR_API_XML_NEWLINE && !isCompact_) put('\n');
    if (written() > INT32_MAX) raise(world_, Row::lengthTooLong, std::uint64_t{written()});
    return finish();
}

[[gnu::noinline]] void XmlWriter::putFew(Octets octets) { put(octets); }

void XmlWriter::repeat(char character, std::uint64_t count)
{
    std::array<char, 32> run;
    run.fill(character);
    for (; count > run.size(); count -= run.size()) put({run.data(), run.size()});
    put({run.data(), static_cast<std::size_t>(count)});
}

void XmlWriter::breakLine()
{
    put('\n');
    lineStart_ = written();
    repeat(' ', blanks());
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

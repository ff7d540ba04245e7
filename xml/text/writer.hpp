// The output of the XER and E-XER encoders: an Output with tags, lines and the head of a document.
//
//     XmlWriter out{call.world, call.blocks, call.flags};
//     if (!call.isNested) out.writeHead();       <?xml version="1.0" encoding="UTF-8"?>
//     out.startTag("Person");                    <Person>
//     out.beginOwnLines();
//     out.emptyTag("retired");                     <retired/>
//     out.endOwnLines();
//     out.endTag("Person");                      </Person>
//     return out.finishDocument();
//
// With COMPACT_XER_ENCODING nothing here writes a line break or a blank. The texts of values are in number_text.hpp,
// char_text.hpp, octet_text.hpp, time_text.hpp and oid_text.hpp. Those that may move a value to lines of its own take endTag:
// the length of the end tag that will follow the value, 0 when there is none.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "coder/encode/output.hpp"
#include "xml/text/ascii.hpp"

namespace vyr {

class XmlWriter : public Output
{
public:
    // flags: of the call.
    XmlWriter(VyrGlobal& world, OutputBlocks& blocks, std::uint32_t flags)
        : Output{world, blocks}, flags_{flags}, isCompact_{(flags & COMPACT_XER_ENCODING) != 0}
    {
    }

    VyrGlobal& world() const { return world_; }
    bool has(std::uint32_t flag) const { return (flags_ & flag) != 0; }
    bool isCompact() const { return isCompact_; }

    // ---- The document ----

    // The XML declaration, then the DOCTYPE and stylesheet lines that the application has set.
    void writeHead();

    // Ends the output and returns the length of the encoding.
    std::uint64_t finishDocument()
    {
        if (world_.apiFlags & VYR_API_XML_NEWLINE && !isCompact_) put('\n');
        if (written() > INT32_MAX) raise(world_, Row::lengthTooLong, std::uint64_t{written()});
        return finish();
    }

    // ---- Tags ----

    void startTag(std::string_view name) { putBetween("<", name, ">"); }
    void endTag(std::string_view name) { putBetween("</", name, ">"); }
    void emptyTag(std::string_view name) { putBetween("<", name, "/>"); }

    void putBetween(std::string_view before, std::string_view text, std::string_view after)
    {
        put(before);
        put(text);
        put(after);
    }

    // put, out of line: for text in an array so small that the compiler would warn of the wide moves which put never makes
    // there.
    void putFew(Octets octets);

    // ---- Lines ----

    std::uint32_t indent = 0; // two for each level

    // The blanks that newLine writes. Limited, or deeply nested tags would take a quadratic number of them.
    std::uint32_t blanks(std::uint32_t deeper = 0) const { return std::min(indent + deeper, mostBlanks); }

    std::size_t column() const { return written() - lineStart_; }
    std::size_t lineWidth() const { return static_cast<std::size_t>(std::max<std::int64_t>(world_.traceLimit, 80)); }

    // Deeply indented lines still get 40 characters.
    std::size_t lineLimit() const { return std::max<std::size_t>(std::size_t{blanks()} + 40, lineWidth()); }
    bool isTooLong(std::uint64_t more) const { return !isCompact_ && column() + more > lineLimit(); }

    void newLine()
    {
        if (!isCompact_) breakLine();
    }

    // What is written between these stands one level deeper, and the end tag after it starts a line.
    void beginOwnLines()
    {
        indent += 2;
        newLine();
    }
    void endOwnLines()
    {
        indent -= 2;
        newLine();
    }

    // A value that is one word, on a line of its own when it would not fit this one.
    void putWord(std::string_view word, std::size_t endTag);

    // The same for a value that is an empty element: <true/>. Without an end tag it is an item of a list, and only starts a
    // line.
    void putEmptyElement(std::string_view name, std::size_t endTag);

private:
    static constexpr std::uint32_t mostBlanks = 256;

    void breakLine();

    std::size_t lineStart_ = 0;
    std::uint32_t flags_;
    bool isCompact_;
};

} // namespace vyr

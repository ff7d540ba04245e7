/*
 * Writes an XML document anew in another spelling that is to mean the same. One pass takes the
 * input from the front of rest_ and appends to all_: tags are taken apart and put together again,
 * text goes character by character. Random picks the variations within what the XmlFreedom allows,
 * so a seed repeats its spelling. The reader relies on well-formed input that has no comments or
 * CDATA sections of its own.
 */
#include "fuzz/respelling.hpp"

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

namespace vyr::fuzz {
namespace {

// Serves one document and one call of write(), which moves the result out. The views point into
// the document, so it must outlive the object.
class Speller
{
public:
    Speller(std::string_view document, XmlFreedom freedom, Random& random)
        : document_{document}, rest_{document}, freedom_{freedom}, random_{random}
    {
    }

    std::string write()
    {
        if (rest_.starts_with("<?")) all_ += take(rest_.find("?>") + 2);
        while (!rest_.empty()) {
            if (rest_.front() == '<') {
                writeTag(takeTag());
            } else {
                writeCharacter(true);
                // Text beside a tag rules out white space at the next one, where it would become
                // part of the text.
                isBehindComponent_ = false;
            }
        }
        return std::move(all_);
    }

private:
    struct Tag
    {
        std::string_view name;
        std::vector<std::pair<std::string_view, std::string_view>> attributes;
        bool isEnd, isEmpty;
    };

    // ---- Reading ----

    std::string_view take(std::size_t size)
    {
        // substr() cuts a size that is too large, so npos from a failed search takes all that is
        // left.
        const std::string_view taken = rest_.substr(0, size);
        rest_.remove_prefix(taken.size());
        return taken;
    }
    std::string_view takeUpTo(std::string_view octets) { return take(rest_.find_first_of(octets)); }

    Tag takeTag()
    {
        take(1);
        Tag tag{};
        tag.isEnd = rest_.starts_with('/');
        take(tag.isEnd);
        tag.name = takeUpTo(" \n/>");
        // White space is skipped only ahead of an attribute, so none may stand before the closing
        // "/" or ">".
        while (!rest_.starts_with('/') && !rest_.starts_with('>')) {
            take(rest_.find_first_not_of(" \n"));
            const std::string_view name = takeUpTo("=");
            take(1);
            const std::string_view quote = take(1);
            tag.attributes.emplace_back(name, takeUpTo(quote));
            take(1);
        }
        tag.isEmpty = rest_.starts_with('/');
        take(1 + tag.isEmpty);
        return tag;
    }

    // ---- Tags ----

    void writeTag(const Tag& tag)
    {
        const bool isComponent = tag.name.find_first_of("0123456789") != tag.name.npos; // as random_schema.cpp names them
        // Space goes only between two component tags, as in "<a1> <b2>" or "</b2> </a1>". Outside
        // the root element nothing is inserted.
        if (!open_.empty()) writeBetween(freedom_ != XmlFreedom::butNoSpace && isComponent && isBehindComponent_);

        // "<a1></a1>" counts as empty like "<a1/>". Its end tag is taken below, so nothing gets
        // between the two.
        const bool isEmpty = tag.isEmpty || (!tag.isEnd && rest_.starts_with("</"));
        if (tag.isEnd) {
            writeEndTag();
        } else {
            writeStartTag(tag);
            if (isEmpty && !tag.isEmpty) takeTag();
            // Under XER "<true/>" may be a value rather than an element without contents, so it
            // keeps its short form.
            const bool mayBeIdentifier = isXer() && tag.isEmpty;
            if (isEmpty && (mayBeIdentifier || random_.chance(50))) {
                all_ += "/>";
                open_.pop_back();
            } else {
                all_ += ">";
                if (isEmpty) writeEndTag();
            }
        }
        isBehindComponent_ = isComponent;
    }

    void writeEndTag()
    {
        // Repeats the name as the start tag had it, since renamed() could pick another prefix this
        // time.
        all_.append("</").append(open_.back()).append(spaceInside()).append(">");
        open_.pop_back();
    }

    void writeStartTag(const Tag& tag)
    {
        std::string declarations;
        // Must precede renamed() below, so that the root itself can use the new prefixes. Declared
        // there, they hold for the whole document.
        if (open_.empty())
            for (const auto& [name, value] : tag.attributes) declarations += secondPrefix(name, value);
        open_.push_back(renamed(tag.name));
        all_.append("<").append(open_.back()).append(declarations);
        for (const auto& [name, value] : tag.attributes) {
            all_.append(" ").append(space()).append(renamed(name)).append(space()).append("=").append(space());
            writeValue(value);
        }
        all_ += spaceInside();
    }

    // Declares another prefix for a namespace. QNames in values go on using the first one.
    std::string secondPrefix(std::string_view attribute, std::string_view value)
    {
        const std::string declaration = std::string{attribute} + "=";
        // A prefix declared twice may stand for two namespaces, and its second name would fit only
        // one.
        const bool isOnlyOne = document_.find(declaration) == document_.rfind(declaration);
        if (!attribute.starts_with("xmlns:") || !isOnlyOne || random_.chance(50)) return {};
        const std::string prefix = std::string{attribute.substr(6)} + ":";
        prefixes_.emplace_back(prefix, "other-" + prefix);
        return " xmlns:other-" + prefix.substr(0, prefix.size() - 1) + "=\"" + std::string{value} + "\"";
    }

    std::string renamed(std::string_view name)
    {
        for (const auto& [prefix, other] : prefixes_)
            if (name.starts_with(prefix) && random_.chance(50)) return other + std::string{name.substr(prefix.size())};
        return std::string{name};
    }

    // ---- Text ----

    void writeValue(std::string_view value)
    {
        // A value can't hold both quotes unescaped, as one of them enclosed it.
        const char quote = value.find('"') != value.npos || (value.find('\'') == value.npos && random_.chance(50)) ? '\'' : '"';
        // writeCharacter() reads from rest_, so the value takes its place until it is written.
        const std::string_view rest = std::exchange(rest_, value);
        all_ += quote;
        while (!rest_.empty()) writeCharacter(false);
        all_ += quote;
        rest_ = rest;
    }

    void writeCharacter(bool inContent)
    {
        // A reference such as "&amp;" is one unit, and is never split or escaped again.
        const std::string_view one = take(rest_.front() == '&' ? rest_.find(';') + 1 : 1);
        const bool isInside = (one.front() & 0xC0) == 0x80; // of a character in UTF-8
        // Without space, which would change the text. In "ä", octets C3 A4, markup may come before
        // C3 but not before A4.
        if (inContent && !isInside && !open_.empty() && !isXer()) writeBetween(false);
        // "A" may become "&#65;" or, in content only, a CDATA section.
        const bool isPlain = one.front() > ' ' && one.front() <= '~' && one.front() != '&' && one.front() != ']';
        if (!isPlain || isXer() || !random_.chance(10))
            all_ += one;
        else if (inContent && random_.chance(50))
            all_.append("<![CDATA[").append(one).append("]]>");
        else
            all_.append("&#").append(std::to_string(one.front())).append(";");
    }

    void writeBetween(bool maySpace)
    {
        if (!isXer() && random_.chance(4)) all_ += random_.oneOf({"<!---->", "<!-- <a>&b -->", "<?pi x='>'?>", "<![CDATA[]]>"});
        if (isXer() && maySpace && random_.chance(4)) all_ += "<!-- <a>&b -->";
        if (maySpace) all_ += space();
    }

    bool isXer() const { return freedom_ == XmlFreedom::betweenElements; }
    std::string spaceInside() { return isXer() ? "" : space(); } // of a tag
    std::string space() { return random_.chance(15) ? random_.oneOf({" ", "\n", "\r\n\t"}) : ""; }

    const std::string_view document_;
    std::string_view rest_;
    const XmlFreedom freedom_;
    Random& random_;
    std::string all_;
    std::vector<std::string> open_; // as their names were written
    std::vector<std::pair<std::string, std::string>> prefixes_;
    bool isBehindComponent_ = false; // its start tag or its end tag
};

} // namespace

std::string respelled(const std::string& document, XmlFreedom freedom, Random& random)
{
    return Speller{document, freedom, random}.write();
}

} // namespace vyr::fuzz

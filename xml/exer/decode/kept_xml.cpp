#include "xml/exer/decode/kept_xml.hpp"

#include <algorithm>

#include "core/base/reversed.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/xml_name.hpp"

namespace vyr::exer::decode {
namespace {

void requireProperName(const xml::Scanner& scanner, const xml::Name& name)
{
    if (const std::optional<Row> fault = checkXmlName(name.text, Colon::afterPrefix)) scanner.fail(*fault, name);
}

class XmlText
{
public:
    explicit XmlText(Decoder& decoder) : scanner_{decoder.scanner}, text_{decoder.text} { text_.clear(); }

    std::string_view view() const { return asText(text_.octets()); }
    std::size_t size() const { return text_.size(); }
    void clear() { text_.clear(); }

    template <class... Pieces>
    void add(const Pieces&... pieces)
    {
        (text_.append(asOctets(pieces)), ...);
    }

    void addValue(const xml::Attribute& attribute)
    {
        scanner_.writeQuoted(attribute, reinterpret_cast<char*>(text_.extend(xml::Scanner::quotedSize(attribute))));
    }

    // isAsWritten: only the tag's own declarations, and all in the order of the document. Otherwise both come newest first.
    void addStartTag(const xml::Tag& tag, bool isAsWritten)
    {
        add("<", tag.name.text);
        if (isAsWritten) {
            for (const xml::Declaration* own = tag.declarations; own; own = own->nextInTag) addDeclaration(*own);
            for (const xml::Attribute& attribute : tag.attributes) addAttribute(attribute);
        } else {
            scanner_.forEachDeclaration([this](const xml::Declaration& declaration) { addDeclaration(declaration); });
            addAttributes(tag);
        }
        add(tag.isEmpty ? "/>" : ">");
    }

    // With the declarations that this text needs. They are known when it is complete, and then move to their place.
    void addElement(const xml::Tag& tag, std::string_view content)
    {
        add("<", tag.name.text);
        const auto place = static_cast<std::ptrdiff_t>(size());
        addAttributes(tag);
        tag.isEmpty ? add("/>") : add(">", content, "</", tag.name.text, ">");
        const auto end = static_cast<std::ptrdiff_t>(size());
        scanner_.forEachDeclarationFor(tag, view(), [this](const auto& declaration) { addDeclaration(declaration); });
        std::rotate(text_.data() + place, text_.data() + end, text_.data() + size());
    }

private:
    void addAttributes(const xml::Tag& tag)
    {
        for (const xml::Attribute& attribute : Reversed{tag.attributes}) addAttribute(attribute);
    }

    void addAttribute(const xml::Attribute& attribute)
    {
        add(" ", attribute.name.text, "=");
        addValue(attribute);
    }

    void addDeclaration(const xml::Declaration& declaration)
    {
        add(declaration.prefix().empty() ? " xmlns" : " xmlns:", declaration.prefix(), "=\"");
        std::string_view name = exer::viewOf(declaration.namespaceName);
        for (std::size_t special; (special = name.find_first_of("&<\"")) != name.npos; name.remove_prefix(special + 1))
            add(name.substr(0, special), name[special] == '&' ? "&amp;" : name[special] == '<' ? "&lt;" : "&quot;");
        add(name, "\"");
    }

    xml::Scanner& scanner_;
    Scratch& text_;
};

struct ElementForm
{
    std::uint64_t limit = longestValue;
    std::size_t terminator = 0; // 1: messages count a NUL after the text
    bool isInPlace = false;     // the tags take their room first
    bool isAsWritten = false;   // VYR_EXER_RAW_COPY
};

// The content up to the end tag, as written. tags: octets of the start tag and the end tag.
std::string_view captureContent(Decoder& decoder, const ElementForm& form, std::uint64_t tags)
{
    const std::uint64_t placeRoom = form.limit - (form.isInPlace ? tags : 0);
    const std::uint64_t room = std::min(placeRoom, Collected::workingRoom(decoder.world));
    // An attempt knows the memory limit of the call, which ends it for good, by the code. The usual row for a place that is too
    // small has that code too, but another candidate may fit.
    const bool isMismatch = room == placeRoom && BlockLog::active(decoder.world);
    return decoder.scanner.captureContent(static_cast<std::size_t>(room),
                                          isMismatch ? Row::sizeOfString : Row::valueBufferTooSmall);
}

void requireRoom(const xml::Scanner& scanner, const ElementForm& form, std::uint64_t length)
{
    if (length > form.limit) scanner.fail(Row::sizeOfString, length + form.terminator);
}

void useTag(const xml::Scanner& scanner, xml::Tag& tag)
{
    requireProperName(scanner, tag.name);
    for (xml::Attribute& attribute : tag.attributes) attribute.state = xml::Attribute::State::used;
}

std::string_view anyElementText(Decoder& decoder, xml::Tag& tag, const ElementForm& form)
{
    xml::Scanner& scanner = decoder.scanner;
    useTag(scanner, tag);

    XmlText text{decoder};
    const auto verbatimTag = form.isAsWritten && (form.isInPlace || tag.isEmpty) ? scanner.verbatimTag(tag) : std::nullopt;
    verbatimTag ? text.add(*verbatimTag) : text.addStartTag(tag, form.isAsWritten);

    // A text that can't stand alone as written gets the declarations that it needs.
    const auto needsDeclarations = [&] { return form.isAsWritten && scanner.usesOuterPrefix(tag, text.view()); };
    const auto addAllDeclarations = [&] {
        text.clear();
        text.addStartTag(tag, false);
    };

    if (tag.isEmpty) {
        if (needsDeclarations()) addAllDeclarations();
        scanner.clear();
    } else {
        const std::uint64_t tags = std::uint64_t{text.size()} + tag.name.text.size() + 3;
        if (form.isInPlace) requireRoom(scanner, form, tags);
        const std::string_view content = captureContent(decoder, form, tags);
        if (const auto whole = form.isAsWritten && !form.isInPlace ? scanner.verbatimElement(tag) : std::nullopt) {
            text.clear();
            text.add(*whole);
        } else {
            text.add(content, "</", tag.name.text, ">");
        }
        if (needsDeclarations()) {
            addAllDeclarations();
            text.add(content, "</", tag.name.text, ">");
        }
    }
    requireRoom(scanner, form, text.size());
    return text.view();
}

void readAnyElement(ValueFrame& frame)
{
    Decoder& decoder = frame.decoder;
    const TypePlan& type = *frame.type.plan;
    const ElementForm form{
        .limit = limitOf(frame),
        .terminator = type.form == Form::text,
        .isInPlace = type.form != Form::pointer && !type.isPointer && frame.place,
        .isAsWritten = frame.type.info.has(VYR_EXER_RAW_COPY),
    };
    if (frame.has(atStartTag)) return placeText(decoder, type, frame.place, anyElementText(decoder, *frame.tag, form));

    // When the value is the content of another element, its own start tag has not been read yet.
    decoder.scanner.skipSpace();
    decoder.requireStartTag();
    xml::Tag& tag = decoder.scanner.tag();
    placeText(decoder, type, frame.place, anyElementText(decoder, tag, form));
    decoder.close(tag);
    decoder.scanner.next();
}

} // namespace

std::string_view openTypeText(Decoder& decoder, xml::Tag& tag) { return anyElementText(decoder, tag, {}); }

std::string_view elementText(Decoder& decoder, xml::Tag& tag)
{
    useTag(decoder.scanner, tag);
    const std::string_view content = tag.isEmpty ? std::string_view{} : captureContent(decoder, {}, 0);
    XmlText text{decoder};
    text.addElement(tag, content);
    if (tag.isEmpty) decoder.scanner.clear();
    requireRoom(decoder.scanner, {}, text.size());
    return text.view();
}

std::string_view attributeText(Decoder& decoder, const xml::Attribute& attribute)
{
    const xml::Name& name = attribute.name;
    requireProperName(decoder.scanner, name);
    XmlText text{decoder};
    if (name.namespaceName) {
        text.add(name.namespaceName, " ");
        decoder.scanner.chargeCopy(text.size());
    }
    text.add(name.local(), "=");
    text.addValue(attribute);
    return text.view();
}

} // namespace vyr::exer::decode

using namespace vyr;
using namespace vyr::exer::decode;

void _vyr_dex_anyel_nlltrm_char(VyrExerDecFrame* frame) { readAnyElement(*frame); }

void _vyr_dex_anyattr_nlltrm_char(VyrExerDecFrame* frame)
{
    Decoder& decoder = frame->decoder;
    if (!frame->attribute) decoder.fail(frame->type);
    const std::string_view text = attributeText(decoder, *frame->attribute);
    if (text.size() > limitOf(*frame)) decoder.scanner.fail(Row::sizeOfString, text.size());
    placeText(decoder, *frame->type.plan, frame->place, text);
}

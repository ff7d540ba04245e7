// A pull scanner for XML 1.0 with namespaces, in UTF-8: it delivers a document one item at a time.
//
//     Scanner scanner{world, input};
//     Tag& root = scanner.readProlog();
//     if (!root.isEmpty) {
//         for (scanner.next(); scanner.isCharacter(); scanner.next()) text.append(scanner.run());
//     }
//     scanner.closeElement(root);
//     scanner.finish();
//
// One item is pending at any time, and next replaces it:
//
//     <a x="1">   b &amp; <![CDATA[<]]>   <!-- c -->   <d/>        </a>     (nothing more)
//     start tag   characters              no item      start tag   end tag  end
//                                                      (isEmpty)
//
// Characters arrive as code points, with line ends normalised and references replaced. Comments, processing instructions and
// the bounds of CDATA sections and entities give no item. The scanner validates nothing and never opens what a document names.
//
// Every start tag opens an element, also that of an empty one. The caller ends it, before reading what follows it, with
// closeElement, endElement or discardElement. Only those compare an end tag with its start tag.
//
// A failure raises its message with line and position; the decoder raises its own through fail. While the world's error routine
// is failSilently, as during an attempt, no position is noted. After a failure only Bookmark::rewind and the destructor may be
// used.
//
// Time and memory are in proportion to the document. What is not taken fresh from the input (entities, text that is read again,
// declarations copied into kept elements, each use of a long namespace name) counts against a budget of 64 MiB and 100 for each
// octet read; see charge. An entity, and what is made of it, needs a total of 1 MiB and 100 for each octet read at most.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "core/base/undo.hpp"
#include "xml/scanner/namespace_scope.hpp"
#include "xml/scanner/reader.hpp"
#include "xml/scanner/reference.hpp"
#include "xml/scanner/tag.hpp"

namespace vyr::xml {

struct ScannerSettings
{
    std::span<const VyrExerNamespace> namespaces; // names are delivered with the addresses that they have here
    const char* controlNamespace = nullptr;       // of the nil and type identification attributes
    std::uint32_t flags = 0;                      // of the call: VYR_SKIP_UNKNOWN_XML, STRICT_ENCODING_DECODING_RULES
    std::uint32_t options = 0;                    // Options
};

class Scanner
{
public:
    // The input is open, and is read from where it stands. While the scanner lives it is the world's exerScanner, so it is a
    // local of decodeRoot, no member of the decoder. Lines are counted from VyrWorldBlock.errorLine and errorColumn when those
    // are set.
    Scanner(VyrGlobal& world, Input& input, const ScannerSettings& settings = {});

    // For the link function: lets messages that are raised without fail ask the running scanner for their position.
    static void link();

    // Reads all that precedes the root element. Its start tag is then pending.
    Tag& readProlog();

    // Leaves the input after the last octet read, for the caller to close it. The destructor does so too.
    void finish() { reader_.handBack(); }

    // ---- The pending item ----

    bool isCharacter() const { return item_ >= 0; }
    bool isSpace() const { return item_ == ' ' || item_ == '\n' || item_ == '\t' || item_ == '\r'; }
    bool is(char ascii) const { return item_ == ascii; }
    bool isTag() const { return item_ < nothing; }
    bool isStartTag() const { return item_ == startTagItem; } // or an empty-element tag
    bool isEndTag() const { return item_ == endTagItem; }
    bool isNothing() const { return item_ == nothing; } // the document or the pushed text has ended, or clear was called

    // Where no element can follow.
    bool isInAttribute() const { return reader_.source.syntax == Syntax::attributeValue; }

    // Not 0, no surrogate, no control character but TAB, LF and CR. When no character is pending: above 0x10FFFF.
    std::uint32_t character() const { return static_cast<std::uint32_t>(item_); }

    // Of the innermost open element: the pending start tag, if one is pending.
    Tag& tag() const { return *open_; }

    // Of the pending tag, whichever kind it is. That of an end tag has no namespace, and is valid until the next item is read.
    const Name& tagName() const { return isEndTag() ? endTag_ : open_->name; }

    // In the document, behind the pending item. Nothing in an entity or a pushed text.
    std::optional<std::uint64_t> documentOffset() const
    {
        const Source& source = reader_.source;
        if (source.origin != Source::Origin::document) return std::nullopt;
        return source.offset() - source.holdsBracket(); // it was only looked at
    }

    // Change the pending item without reading. A character that is set may be any.
    void clear() { item_ = nothing; }
    void setCharacter(std::uint32_t character) { item_ = static_cast<std::int32_t>(character); }

    // ---- Reading ----

    void next() { read(Row::badUtf8); }

    // The same, but quicker for a tag or a line end, and slower for text.
    void nextMarkup() { readSpecial(Row::badUtf8); }

    // For digits and other ASCII. Differs from next in the message for the octets F8 to FF: an illegal character, not bad
    // UTF-8.
    void nextAscii() { read(Row::xmlBadDocumentCharacter); }

    // The next item that is no white space; and the same only when white space is pending.
    void nextNonSpace();
    void skipSpace()
    {
        if (isSpace()) nextNonSpace();
    }

    // The next item, with white space treated as the mode says. Setting a mode that replaces applies it to the pending item
    // too.
    void setWhiteSpace(WhiteSpace mode);
    void nextInMode()
    {
        nextAscii();
        if (isSpace())
            applyWhiteSpaceMode();
        else
            reader_.source.isAfterSpace = false;
    }

    // The pending character in UTF-8 and, if it is ASCII, the plain ASCII characters that follow it in the window. These are
    // consumed: continue with next. Valid until then. word includes no spaces, so it suits every white-space mode.
    std::string_view run();
    std::string_view word();

    // The octets that follow the pending character in the window, for long runs of digits. pass consumes some that are letters
    // or digits; continue with next.
    std::string_view ahead() const
    {
        const Source& source = reader_.source;
        return {source.at, source.holdsBracket() ? source.at : source.end};
    }
    void pass(std::size_t count) { reader_.source.at += count; }

    // The pending ASCII character and the octets of ahead, in one piece. That character alone when it does not lie before them:
    // it may have come from a reference, or from a block that is gone.
    Octets atHand()
    {
        const Source& source = reader_.source;
        return asOctets(isInWindow() ? std::string_view{source.at - 1, source.end} : utf8());
    }

    // The pending character alone. Valid until this is called again, or run or word.
    std::string_view utf8();

    // Reads a name that begins with the pending character and resolves it like an element's; then reads the next item. The
    // name's text is valid until the next call of readQName, captureContent or expandedValue.
    Name readQName();

    // ---- Ending elements. None of these reads the item after the element, and no tag is pending afterwards ----

    // Unless the element is empty: skips pending white space and demands the element's end tag. Then endElement.
    void closeElement(Tag& tag)
    {
        if (!tag.isEmpty) requireEndTag(tag);
        endElement(tag);
    }
    void requireEndTag(const Tag& tag)
    {
        if (!isEndTag() || endTag_.text.data() != tag.name.text.data()) [[unlikely]]
            compareEndTag(tag);
    }

    // Raises for attributes that nobody has used, and for repeated ones of the control namespace. The tag's record is gone.
    void endElement(Tag& tag)
    {
        if (!tag.attributes.empty()) checkAttributes(tag, true);
        if (!reader_.has(Options::keepsScope)) closeScope(tag);
    }

    // Whether a value leaves a child element or an unknown attribute, which closeElement would refuse.
    [[gnu::cold]] bool hasMore(const Tag& tag) const;

    // For an element whose start tag was the last thing read: passes over its content, checks its end tag and ends it without
    // asking whether its attributes were used.
    void discardElement(Tag& tag);

    // Ends an element, and any that are still open in it, without a check.
    void closeScope(Tag& tag)
    {
        const std::size_t depth = tag.depth;
        while (open_->depth >= depth) pop();
        elements_.release(pinned_.page ? Arena::later(open_->end, pinned_) : open_->end);
        if (isTag()) clear();
    }

    // ---- Elements as text ----

    // After a start tag: reads the content without making items of it, up to the element's end tag, which is then pending.
    // Nested tags are counted, not compared, and characters are not checked: captured text may hold any octet, 0 too.
    void skipContent();

    // The same, and gives the content as it was written, with declared entities replaced and line ends normalised. More octets
    // than the limit raise the row. Valid until the next call of captureContent, readQName or expandedValue.
    std::string_view captureContent(std::size_t limit = SIZE_MAX, Row tooLong = Row::valueBufferTooSmall);

    // A start tag, and a whole element whose end tag was read last, exactly as they stand in the input. Nothing unless the text
    // lies in the current block and the document declares no entity. Valid until the next item is read.
    std::optional<std::string_view> verbatimTag(const Tag& tag) const { return verbatim(tag, tag.endOffset); }
    std::optional<std::string_view> verbatimElement(const Tag& tag) const { return verbatim(tag, lastTagEnd_); }

    // Whether the element's text, which was read last, has a prefix that only an element around it declares. In values anything
    // that looks like one counts.
    bool usesOuterPrefix(const Tag& tag, std::string_view text);

    // After the ">" of the last tag, counted like Tag::offset.
    std::uint64_t lastTagEnd() const { return lastTagEnd_; }

    // Calls visit(const Declaration&) for each declaration in force, the newest first, and charges their length.
    template <class Visit>
    void forEachDeclaration(Visit&& visit)
    {
        for (const Declaration* declaration = namespaces_.newest(); declaration; declaration = declaration->older) {
            const bool isInForce = declaration->declared->inForce == declaration;
            charge(isInForce ? writtenSize(*declaration) : 1);
            if (isInForce) visit(*declaration);
        }
    }

    // The same for those that the element's text needs to stand alone: its own, the default namespace, and all prefixes that
    // the text names.
    template <class Visit>
    void forEachDeclarationFor(const Tag& tag, std::string_view text, Visit&& visit)
    {
        if (!namespaces_.newest()) return;
        collectPrefixes(text);
        for (const Declaration* declaration = namespaces_.newest(); declaration; declaration = declaration->older) {
            const bool isOwn = declaration->depth >= tag.depth;
            charge(1);
            if (declaration->declared->inForce != declaration || !(isOwn || namespaces_.isUsed(*declaration))) continue;
            if (!isOwn) chargeCopy(writtenSize(*declaration));
            visit(*declaration);
        }
    }

    // ---- Attributes ----

    // The value with its references replaced and its white space as written. Valid as long as captureContent's result.
    std::string_view expandedValue(const Attribute& attribute);

    // The value as XML text again, in quotes: its size, and writing that many octets. The result is their end.
    static std::size_t quotedSize(const Attribute& attribute);
    char* writeQuoted(const Attribute& attribute, char* out) const;

    // Whether it only tells validators where the schema is, and the table does not know its namespace.
    bool isSchemaHint(const Name& attribute) const;

    // Sets isRepeated in each attribute that has the namespace and local name of an earlier one. Removed ones don't count.
    void markRepeated(Tag& tag);

    // ---- Errors ----

    // With the position of the octet read last.
    [[noreturn]] void fail(Row row, Detail detail = {}) const { reader_.fail(row, detail); }

    // With the item's position, and its first 128 octets as the detail.
    [[noreturn]] void fail(Row row, const Text& item, NameCheck check = NameCheck::qualified) const
    {
        reader_.fail(row, item, check);
    }

    InputPosition position() const { return reader_.source.position(); } // of the next octet
    InputPosition lastPosition() const { return reader_.lastPosition(); }

    // Counts work that the input's length does not bound. Beyond the budget this raises "Too complex XML document", and so does
    // every later charge and rewind: an attempt that fails so is not just a mismatch. Scanners of nested calls share the
    // budget.
    void charge(std::uint64_t octets) { reader_.charge(octets); }

    // Counts the memory of a value that the caller makes of the pending item, if that comes from an entity. A nested document
    // may consist of entities of the outermost one. Only needed when there have been any:
    //
    //     if (scanner.hasUsedEntities()) [[unlikely]]
    //         scanner.chargeValue(sizeOf(type));
    bool hasUsedEntities() const { return reader_.hasUsedEntities(); }
    void chargeValue(std::uint64_t octets);

    // Counts what a short name in the input adds to a value: the text of its namespace. Beyond 1 MiB and 100 for each octet
    // read the document is too complex. Names that documents use stay far below that.
    void chargeCopy(std::uint64_t octets) { reader_.chargeCopy(octets); }

    // For an attempt that has failed, with its cost and the octets that are read again. Failures multiply inside other attempts
    // and through entities, so there they have a tighter budget as well: about 8,000 that cost 128 octets, and four more for
    // each octet read.
    void chargeRetry(std::uint64_t octets, bool isInAttempt)
    {
        if (!isInAttempt && !reader_.hasUsedEntities()) return;
        if (!outermostReader_.affordsRetry(octets)) reader_.exhaustBudget();
    }
    bool isOverBudget() const { return reader_.isOverBudget(); }

    // ---- The rest of the call ----

    // Calls use(Input&) with the input standing after the last octet read, so that it may be closed and opened again there.
    template <class Use>
    void lendInput(Use&& use)
    {
        use(reader_.lend());
        reader_.takeBack();
    }

    VyrGlobal& world() const { return reader_.world; }
    const char* controlNamespace() const { return controlNamespace_; }
    std::size_t depth() const { return reader_.depth; }
    std::uint32_t options() const { return reader_.options; }
    void setOptions(std::uint32_t options) { reader_.options = options; }
    void setListener(Listener* listener) { reader_.listener = listener; }

private:
    friend class Bookmark;
    friend class PushedText;

    static constexpr std::int32_t nothing = -1;
    static constexpr std::int32_t startTagItem = -2;
    static constexpr std::int32_t endTagItem = -3;

    // content.cpp. impossibleLead: the message for the octets F8 to FF.
    void read(Row impossibleLead)
    {
        Source& source = reader_.source;
        if (source.at != source.end && isOf(*source.at, source.plainClass))
            item_ = *source.at++;
        else
            readSpecial(impossibleLead);
    }
    bool isInWindow() const
    {
        const Source& source = reader_.source;
        return item_ < 0x80 && source.at != source.begin && source.at[-1] == item_ && !source.holdsBracket();
    }
    void readSpecial(Row impossibleLead);
    [[gnu::noinline]] void readAny(Row impossibleLead);
    bool readBracket();
    void readLineEnd(char octet);
    void readUtf8(std::uint8_t lead, Row impossibleLead);
    void deliver(std::uint32_t character);
    bool readMarkup();
    void applyWhiteSpaceMode();
    template <class Class>
    std::string_view takeRun(Class belongs);

    // tag.cpp
    void readStartTag();
    void readEndTag();
    void readName(Name& name);
    [[gnu::noinline]] void readAnyName(Name& name);
    [[gnu::noinline]] void readAttributes(Tag& tag);
    [[gnu::noinline]] void resolveAttributes(Tag& tag);
    void readValue(Attribute& attribute, char quote);
    [[gnu::cold]] void gatherValue(Attribute& attribute, char quote);
    void resolveInValue(std::size_t start, InputPosition position, bool isFromEntity);
    [[gnu::noinline]] void readOtherEndTag();
    void finishEndTag();
    std::string_view expand(const Attribute& attribute, TextBuffer& buffer) const;
    void compareEndTag(const Tag& tag);
    bool isUnknown(const Attribute& attribute) const;
    void checkAttributes(Tag& tag, bool reportsUnused);
    void pop()
    {
        if (open_->declarations) namespaces_.leave(open_->declarations);
        open_ = open_->parent;
        --reader_.depth;
    }

    // bookmark.cpp
    Name lastingEndTag();

    // raw.cpp
    std::optional<std::string_view> verbatim(const Tag& tag, std::uint64_t end) const;
    static std::size_t writtenSize(const Declaration& declaration);
    void collectPrefixes(std::string_view text);

    Reader reader_;
    std::int32_t item_ = nothing;
    Tag* open_ = &document_;
    Name endTag_{};
    std::uint64_t lastTagEnd_ = 0;
    std::size_t scopeDepth_ = SIZE_MAX; // readQName ignores the declarations of deeper elements

    Arena elements_;     // the records of the open elements
    Arena::Mark pinned_; // what lies below it is needed by a bookmark
    Arena lasting_;
    Tag document_{}; // parent of the root element
    Namespaces namespaces_;
    Entities entities_;

    Scratch attributes_;   // of the tag that is being read
    TextBuffer markup_;    // the attribute value, comment or literal that is being read
    TextBuffer strayName_; // of an end tag that does not fit the innermost element
    TextBuffer result_;    // of readQName, captureContent and expandedValue
    std::uint8_t utf8_[6];

    const char* const controlNamespace_;
    const std::uint32_t flags_;
    Reader& outermostReader_; // of the scanners that are running
    const Restore<void*> running_;
};

// Reads a text in place of the document, to the end of the scope. Then the item is pending again that was pending before.
//
//     const PushedText value{scanner, attribute};
//     scanner.next();
//
// At the text's end nothing is pending. Its white-space mode begins as keep. It counts as one of the eight levels of entities.
class PushedText
{
public:
    PushedText(Scanner& scanner, const Text& text, Syntax syntax); // the text must last

    // A QName in the value is resolved in the attribute's own element, even when the start tag of a child has been read.
    PushedText(Scanner& scanner, const Attribute& attribute) : PushedText{scanner, attribute.value, Syntax::attributeValue}
    {
        scanner.scopeDepth_ = attribute.depth;
    }
    ~PushedText();
    PushedText(const PushedText&) = delete;
    PushedText& operator=(const PushedText&) = delete;

private:
    Scanner& scanner_;
    const std::size_t level_;
    const std::int32_t item_;
    const Name endTag_;
    const std::uint64_t lastTagEnd_;
    const std::size_t scopeDepth_;
};

// A saved scanner position, for backtracking.
//
//     Bookmark bookmark{scanner};
//     while (attempt([&] { decode(candidate); }) != 0) {
//         bookmark.rewind();
//         ...
//     }
//
// rewind brings back the pending item, the open elements with their records at the same addresses, the namespaces, the
// entities being read, the position, and the states of a pending start tag's attributes. When the bookmark ends, reading goes
// on where it stands. Bookmarks nest like scopes, with each other and with PushedText. Until the outermost ends, input that
// comes in blocks is kept in memory.
class Bookmark
{
public:
    explicit Bookmark(Scanner& scanner);
    ~Bookmark();
    Bookmark(const Bookmark&) = delete;
    Bookmark& operator=(const Bookmark&) = delete;

    // Charges the octets that are read again, so it may raise, and returns their number. An attempt that failed without reading
    // an octet has taken time too: costOfAttempt, in octets.
    std::uint64_t rewind(std::uint64_t costOfAttempt = 64);

private:
    void reopen(Tag& tag);

    Scanner& scanner_;
    const Source source_;
    std::span<const Source> suspended_;
    const std::int32_t item_;
    Tag& open_;
    const Name endTag_;
    const std::uint64_t lastTagEnd_;
    std::span<Attribute::State> states_;
    const Arena::Mark outerPinned_;
};

} // namespace vyr::xml

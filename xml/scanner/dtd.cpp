/*
 * Reads a document type declaration from the octets after "<!D" up to its closing ">", in one pass
 * and without going back. General entities are built in the arena and handed to Entities once
 * their declaration is complete, while notations and unparsed entities go to the listener, if
 * there is one. Element and attribute-list declarations are only stepped over. Literals are
 * gathered in a shared buffer and copied to the arena before the buffer is used again. Errors
 * leave by exception, with a message that follows the declaration being read.
 */
#include "xml/scanner/dtd.hpp"

#include "xml/scanner/markup.hpp"
#include "xml/text/xml_name.hpp"

namespace vyr::xml {
namespace {

bool isQuote(char octet) { return octet == '"' || octet == '\''; }

class DtdReader
{
public:
    DtdReader(Reader& reader, Entities& entities, Arena& lasting, TextBuffer& buffer)
        : reader_{reader}, entities_{entities}, lasting_{lasting}, buffer_{buffer}
    {
    }

    std::string_view doctype()
    {
        const std::string_view name = declaredName("OCTYPE").text;
        reader_.skipSpace();
        ExternalId id;
        if (reader_.need() == 'S' || reader_.need() == 'P') id = externalId(externalKeyword(), true);
        reader_.skipSpace();

        const bool hasSubset = reader_.skip('[');
        // Called before the subset is read, so that the events of its declarations fall between
        // dtdStarts and dtdEnds.
        if (reader_.listener) reader_.listener->dtdStarts(name, id, hasSubset);
        if (hasSubset) internalSubset();
        close();
        if (reader_.listener) reader_.listener->dtdEnds();
        return name;
    }

private:
    enum class External
    {
        systemId,
        publicId
    };

    // The message for a syntax error depends on the declaration that is being read.
    struct SyntaxError
    {
        Row row = Row::xmlBadDtd;
        std::optional<Text> entity;
    };

    [[noreturn]] void fail() const
    {
        // With an entity set, the message gets the position of the entity's name, not the place
        // that reading has reached.
        if (syntaxError_.entity) reader_.fail(syntaxError_.row, *syntaxError_.entity);
        reader_.fail(syntaxError_.row);
    }

    // For an octet that was only looked at. It is taken first, so that reading has passed it when
    // the position is noted; after take(), fail() alone will do.
    [[noreturn]] void refuse()
    {
        reader_.take();
        fail();
    }

    void keyword(std::string_view word)
    {
        // Also fails when the word runs on, as in "ENTITYx", because the reader looks for a
        // further name octet.
        if (!reader_.keyword(word)) fail();
    }

    void space()
    {
        if (!reader_.skipSpace()) refuse();
    }

    void close()
    {
        reader_.skipSpace();
        if (!reader_.skip('>')) refuse();
    }

    // The reader's name may lie in its block or in the buffer that gatherName clears, so it is
    // copied before reading goes on.
    Text lastingName()
    {
        const Text name = reader_.name();
        return {lasting_.copy(name.text), name.position};
    }

    Text declaredName(std::string_view restOfKeyword)
    {
        keyword(restOfKeyword);
        space();
        return lastingName();
    }

    std::string_view literal()
    {
        const char quote = reader_.take();
        if (!isQuote(quote)) fail();
        buffer_.clear();
        // Without a listener nobody sees the text: the literal is still read to its closing quote,
        // but the result is empty.
        for (char octet = reader_.take(); octet != quote; octet = reader_.take())
            if (reader_.listener) buffer_.append(octet);
        return lasting_.copy(buffer_.view());
    }

    External externalKeyword()
    {
        const char first = reader_.take();
        if (first != 'S' && first != 'P') fail();
        keyword(first == 'S' ? "YSTEM" : "UBLIC");
        return first == 'S' ? External::systemId : External::publicId;
    }

    // XML 1.0 4.2.2; a notation may do with a public identifier alone (4.7).
    ExternalId externalId(External kind, bool needsSystemId)
    {
        ExternalId id;
        if (kind == External::publicId) {
            space();
            id.publicId = literal();
        }
        // Noted, not yet demanded: a notation may end right after its public identifier, with or
        // without a space. A system identifier does need the space, so PUBLIC "p""s" is refused.
        const bool isSeparated = reader_.skipSpace();
        if (id.publicId && !needsSystemId && reader_.need() == '>') return id;
        if (!isSeparated) refuse();
        id.systemId = literal();
        return id;
    }

    // After "[".
    void internalSubset()
    {
        // Resetting syntaxError_ after each declaration keeps its row and entity name out of
        // errors in what follows.
        for (;; syntaxError_ = {}) {
            reader_.skipSpace();
            const char octet = reader_.take();
            if (octet == ']') return;
            if (octet == '%') reader_.fail(Row::xmlEntityNotSupported);
            if (octet != '<') fail();

            const char second = reader_.take();
            if (second == '?') readProcessingInstruction(reader_, reader_.name().text, buffer_);
            if (second == '!') declaration();
        }
    }

    // After "<!".
    void declaration()
    {
        switch (reader_.take()) {
            case '-': return readComment(reader_, buffer_);
            case 'A': return passOver("TTLIST");
            case 'N': return notation();
            // ENTITY and ELEMENT share the first letter, so the second one decides. As skip leaves
            // a wrong octet unread, this case ends in refuse and the default in fail.
            case 'E':
                if (reader_.skip('N')) return entity();
                if (reader_.skip('L')) return passOver("EMENT");
                refuse();
            default: fail();
        }
    }

    // A default value may hold a ">".
    void passOver(std::string_view restOfKeyword)
    {
        keyword(restOfKeyword);
        space();
        reader_.name();
        // In an attribute list, <!ATTLIST a b CDATA "x>y"> must end at the last ">", so quoted
        // text is passed over up to the same kind of quote.
        const bool hasLiterals = restOfKeyword == "TTLIST";
        for (char octet = reader_.take(); octet != '>'; octet = reader_.take())
            if (hasLiterals && isQuote(octet))
                while (reader_.take() != octet) continue;
    }

    void notation()
    {
        const Text name = declaredName("OTATION");
        syntaxError_ = {Row::xmlBadNotation};
        reader_.skipSpace();
        const ExternalId id = externalId(externalKeyword(), false);
        close();
        if (reader_.listener) reader_.listener->notationDeclared(name.text, id);
    }

    void entity()
    {
        keyword("TITY");
        space();
        if (reader_.skip('%')) reader_.fail(Row::xmlEntityNotSupported);
        const Text name = lastingName();
        // The check has already chosen the row, so NameCheck::none keeps fail from checking the
        // name again.
        if (const std::optional<Row> row = checkXmlName(name.text, Colon::never)) reader_.fail(*row, name, NameCheck::none);
        // Set only now, because from here on errors can name the entity.
        syntaxError_ = {Row::xmlIllFormedEntity, name};
        space();

        Entity& entity = lasting_.make<Entity>() = {.name = name.text};
        if (isQuote(reader_.need()))
            entity.replacement = entityValue();
        else
            externalEntity(entity);
        // Must succeed before the entity is declared, so an ill-formed declaration leaves no
        // entity behind.
        close();
        entities_.declare(entity);
    }

    void externalEntity(Entity& entity)
    {
        const External kind = externalKeyword();
        if (!reader_.has(Options::reportsExternalEntities)) reader_.fail(Row::xmlEntityNotSupported);
        entity.id = externalId(kind, true);
        reader_.skipSpace();
        if (!reader_.skip('N')) return;
        const Text notation = declaredName("DATA");
        if (reader_.listener) reader_.listener->unparsedEntityDeclared(entity.name, entity.id, notation.text);
    }

    // XML 1.0 4.5: character references are replaced now, entity references when the entity is used.
    Text entityValue()
    {
        const char quote = reader_.take();
        // Taken after the quote: pushEntity later starts the replacement text at this position, so
        // errors inside it point into the declaration.
        const InputPosition position = reader_.source.position();
        buffer_.clear();
        for (char octet = reader_.take(); octet != quote; octet = reader_.take()) {
            // A quote written as &#34; does not end the value, since the loop compares only octets
            // that it took itself. A CR before LF is dropped and a lone one becomes LF, while
            // &#13; stays a CR.
            if (octet == '&' && reader_.skip('#'))
                buffer_.appendUtf8(characterReference(reader_, [&] { return reader_.take(); }));
            else if (octet != '\r' || reader_.need() != '\n')
                buffer_.append(octet == '\r' ? '\n' : octet);
        }
        return {lasting_.copy(buffer_.view()), position};
    }

    Reader& reader_;
    Entities& entities_;
    Arena& lasting_;
    // Scratch space, cleared by each use; nothing may keep a view of it.
    TextBuffer& buffer_;
    SyntaxError syntaxError_;
};

} // namespace

std::string_view readDoctype(Reader& reader, Entities& entities, Arena& lasting, TextBuffer& buffer)
{
    return DtdReader{reader, entities, lasting, buffer}.doctype();
}

} // namespace vyr::xml

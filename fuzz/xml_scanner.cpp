// The XML scanner alone. An input is a document. Besides what the sanitizers find, these must hold:
//
//   - whole and in blocks it gives the same items, or the same message with the same position;
//   - looking ahead under a bookmark, in any way and into any failure, changes nothing of what is read afterwards;
//   - characters are valid UTF-8 without control characters;
//   - a document that can be read item by item can be skipped and captured, and all three end at the same octet.
#include <cstdio>
#include <cstdlib>
#include <functional>

#include "core/primitives/utf8.hpp"
#include "fuzz/target.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/table_builder.hpp"
#include "tests/xml/scanner/scanning.hpp"
#include "xml/scanner/sax_adapter.hpp"

namespace vyr::fuzz {
namespace {

using test::Scanned;
using xml::Scanner;

void require(bool holds, const char* what, const Scanned& one = {}, const Scanned& other = {})
{
    if (holds) return;
    std::fprintf(stderr, "%s\n%d %s\n%d %s\n", what, one.code, one.text.c_str(), other.code, other.text.c_str());
    std::abort();
}

// Reads as a decoder might: each item in one of the ways that there are for it.
class Walk
{
public:
    // The seed settles the choices. Two walks with one seed read a document in the same ways as
    // long as the scanner gives them the same items, which makes their texts comparable.
    Walk(Scanner& scanner, std::uint32_t seed) : scanner_{scanner}, random_{seed} {}

    std::string step()
    {
        if (scanner_.isCharacter()) return characters();
        // Seven in ten start tags, and whatever is neither a start tag nor a character, are read
        // item by item. For the other start tags the attributes are read first, and then the whole
        // element is passed at once.
        if (!scanner_.isStartTag() || random_.chance(70)) return test::step(scanner_);

        xml::Tag& tag = scanner_.tag();
        std::string text = startTag(tag);
        if (tag.isEmpty || random_.chance(50)) {
            scanner_.discardElement(tag);
        } else {
            text += scanner_.captureContent(random_.chance(10) ? 20 : SIZE_MAX);
            scanner_.closeElement(tag);
        }
        if (scanner_.depth() != 0) scanner_.next();
        return text;
    }

    // With levels at 2, up to two further bookmarks may be nested inside this one.
    void lookAhead(int levels)
    {
        const Restore silent{scanner_.world().errorRoutine, failSilently};
        xml::Bookmark bookmark{scanner_};
        // One or two tries of up to seven steps each, ended early by a failure or the end of the
        // root. The bookmark is rewound after each, but random_ isn't, so the second try draws new
        // choices.
        for (std::uint32_t tries = 1 + random_.below(2); tries > 0; --tries) {
            attempt([&] {
                for (std::uint32_t steps = random_.below(8); steps > 0 && scanner_.depth() != 0; --steps)
                    levels > 0 && random_.chance(20) ? lookAhead(levels - 1) : void(step());
            });
            bookmark.rewind();
        }
    }

private:
    std::string characters()
    {
        // The characters needn't form a name, so this leads into the scanner's errors too.
        if (random_.chance(5)) return test::expandedName(scanner_.readQName());
        using enum xml::WhiteSpace;
        scanner_.setWhiteSpace(random_.oneOf({keep, replace, collapse, drop}));
        std::string text;
        for (; scanner_.isCharacter(); scanner_.nextInMode()) {
            const std::uint32_t character = scanner_.character();
            // Below the space only what the scanner calls white space may come, such as a tab.
            // Surrogates and numbers above 0x10FFFF are no characters.
            require((character >= ' ' || scanner_.isSpace()) && character <= 0x10FFFF && !xml::isSurrogate(character),
                    "no character");
            text += scanner_.word();
        }
        require(countUtf8({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}).has_value(), "no UTF-8");
        return text;
    }

    std::string startTag(xml::Tag& tag)
    {
        std::string text;
        // Comes before the loop, which writes ! for an attribute marked as repeated.
        scanner_.markRepeated(tag);
        scanner_.forEachDeclaration([&](const xml::Declaration& declaration) { text += declaration.prefix(); });
        for (xml::Attribute& attribute : tag.attributes) {
            // The string has exactly the size that quotedSize gives, so writeQuoted has to stop
            // right at its end. If the two disagreed, octets would be missing or land outside the
            // string.
            std::string quoted(Scanner::quotedSize(attribute), '\0');
            require(scanner_.writeQuoted(attribute, quoted.data()) == quoted.data() + quoted.size(), "quoted size");
            text += quoted + (attribute.isRepeated ? "!" : "") + std::string{scanner_.expandedValue(attribute)};
            attribute.state = xml::Attribute::State::used;
        }
        return text;
    }

    Scanner& scanner_;
    Random random_;
};

test::ScannerWork walking(std::uint32_t seed, bool looksAhead)
{
    return [=](Scanner& scanner) {
        // Each scan makes its walks anew from the seed, so it starts with the same choices. ahead
        // has random numbers of its own, from ~seed: were they shared, looking ahead would change
        // what walk chooses afterwards, and the texts would differ without a fault of the scanner.
        Walk walk{scanner, seed}, ahead{scanner, ~seed};
        std::string text;
        for (scanner.readProlog(); scanner.depth() != 0; text += walk.step())
            if (looksAhead) ahead.lookAhead(2);
        return text;
    };
}

std::string listening(Scanner& scanner)
{
    const auto note = [](void* log, const char* text, std::size_t size) {
        return static_cast<std::string*>(log)->append(text, size), 0;
    };
    const auto name = [](void* log, const char* text) { return static_cast<std::string*>(log)->append(text), 0; };
    const xml::SaxHandlers handlers{.endDtd = name, .comment = note, .startEntity = name, .endEntity = name};
    const std::uint32_t features = 1;
    std::string log;
    // The adapter has to exist while transcript reads the document, and log has to outlive it. The
    // events are put behind all the items, so their order among the items isn't compared.
    xml::SaxAdapter sax{scanner, handlers, &log, {features, 1, 0, xml::Options::reportsExternalEntities}};
    const std::string items = test::transcript(scanner);
    return items + log;
}

class World : public VyrGlobal
{
public:
    World() : VyrGlobal{}
    {
        // The scanner's documents have nothing to do with these types, but vyrinit takes a table,
        // so it gets one with a single BOOLEAN. As a member it is still there when the destructor
        // calls vyrterm.
        table_.pdu(table_.boolean().as<std::uint8_t>());
        require(vyrinit(this, &table_.table({})) == 0, "no world");
    }
    ~World() { vyrterm(this); }

private:
    test::TableBuilder table_;
};

void check(std::string_view document)
{
    static World whole;
    const auto seed = static_cast<std::uint32_t>(std::hash<std::string_view>{}(document));
    const auto isTooComplex = [](const Scanned& result) { return result.code == codeOf(Row::xmlTooComplex); };

    const Scanned items = test::scan(whole, document, test::transcript);
    if (isTooComplex(items)) return;
    const Scanned walked = test::scan(whole, document, walking(seed, false));
    const Scanned heard = test::scan(whole, document, listening);
    const Scanned ahead = test::scan(whole, document, walking(seed, true));
    // Looking ahead may reach the limit of complexity where plain reading didn't, and that is
    // accepted.
    require(ahead == walked || isTooComplex(ahead), "looking ahead", walked, ahead);

    for (const bool captures : {false, true}) {
        const Scanned raw = test::scan(whole, document, [&](Scanner& scanner) {
            if (!scanner.readProlog().isEmpty) captures ? void(scanner.captureContent()) : scanner.skipContent();
            return "";
        });
        // Holds in one direction only: a document that fails item by item may still pass when it
        // is skipped or captured.
        require(items.code != 0 || (raw.code == 0 && raw.octetsRead == items.octetsRead), "raw content", items, raw);
    }

    const test::BlockManager::InUse manager;
    test::BlockManager::inputBlock = Random{seed}.oneOf({1u, 1u, 2u, 3u, 7u, 40u});
    // Made after the test manager and the block size are set, and destroyed before manager is, so
    // its whole life falls under the test manager.
    World inBlocks;
    const auto compare = [&](const Scanned& expected, const test::ScannerWork& work) {
        const Scanned result = test::scan(inBlocks, document, work);
        require(result == expected, "in blocks", expected, result);
    };
    compare(items, test::transcript);
    compare(heard, listening);
    compare(walked, walking(seed, false));

    // A block that looking ahead has fetched is not given back, so the input may end up further on.
    const Scanned aheadInBlocks = test::scan(inBlocks, document, walking(seed, true));
    require(aheadInBlocks.text == ahead.text, "looking ahead in blocks", ahead, aheadInBlocks);
}

// Documents that are well-formed as a rule.
class Writer
{
public:
    explicit Writer(Random& random) : random_{random} {}

    std::string document()
    {
        std::string text = maybe(10, "\xEF\xBB\xBF");
        if (random_.chance(50))
            text += "<?xml version='1.0'" + maybe(50, " encoding=\"UTF-8\"") + maybe(20, " standalone='yes'") + space() + "?>";
        text += space() + maybe(20, "<!-- c -->") + maybe(10, "<?p d?>");
        if (random_.chance(50)) text += doctype();
        // The root declares p and q, so the prefixes that element draws are bound everywhere below
        // it.
        return text + space() + element(4, " xmlns:p='urn:p' xmlns:q=\"urn:q\"") + space();
    }

    std::string fragment()
    {
        return one({"<", ">",    "</",           "/>",           "&",    ";",    "&#",    "&#x",   "'",     "\"",  "=",
                    ":", "]",    "]]>",          "<![CDATA[",    "<!--", "--",   "<?",    "?>",    "\r",    "\n",  " ",
                    "%", "\xC3", "\xED\xA0\x80", "\xEF\xBF\xBF", "&e0;", "&e2;", "&#38;", "&#60;", "xmlns", "xml", "<a>"});
    }

private:
    std::string one(std::initializer_list<const char*> some) { return random_.among(some); }
    std::string maybe(std::uint32_t percent, const char* text) { return random_.chance(percent) ? text : ""; }
    std::string space() { return one({"", "", "", " ", "\n", "\r\n\t"}); }

    // Entities with an even number hold text, the others elements too.
    std::string text(bool inContent)
    {
        std::string all;
        for (std::uint32_t count = random_.below(4); count > 0; --count) {
            // In an attribute value the lowest bit is cleared, so e3 becomes e2, since no element
            // may come in there. Clearing a bit can't raise the number, so the entity is a
            // declared one still.
            const std::uint32_t entity = random_.below(entities_) & (inContent ? ~0u : ~1u);
            if (entities_ != 0 && random_.chance(25)) all += "&e" + std::to_string(entity) + ";";
            all += one({"x", "some words", " ", "\t", "\n", "\r\n", "\r", "p:n", ">", "]", "&amp;", "&lt;", "&quot;", "&#65;",
                        "&#x20AC;", "&#9;", "&#13;", "\xC3\xA9", "\xF0\x9F\x98\x80"});
        }
        return all;
    }

    // levels bounds the nesting: a root with 4 has at most four further levels written below it,
    // not counting those that entities bring. The name is drawn once, for both tags.
    std::string element(int levels, const char* declarations = "")
    {
        const std::string name = one({"a", "b", "item", "p:a", "q:b", "\xC3\xA9l"});
        std::string all = "<" + name + declarations + maybe(10, " xmlns='urn:d'");
        if (!*declarations) all += maybe(10, " xmlns:p='urn:other'");
        for (const char* const attribute : {" id", " p:id", "\nq:x ", " xml:lang"})
            if (random_.chance(20)) all += std::string{attribute} + "='" + text(false) + "'";
        if (random_.chance(10)) all += " quoted=\"'" + text(false) + "\"";
        if (random_.chance(20)) return all + space() + "/>";

        all += space() + ">";
        for (std::uint32_t count = random_.below(5); count > 0; --count) {
            all += levels > 0 && random_.chance(45) ? element(levels - 1) : text(true);
            if (random_.chance(15))
                all += one({"<![CDATA[<&]]]>", "<![CDATA[]] \r\n]]>", "<!-- - <a> -->",
                            "<?p ?"
                            "?>"});
        }
        return all + "</" + name + space() + ">";
    }

    std::string doctype()
    {
        std::string all = "<!DOCTYPE a" + maybe(10, " SYSTEM 's'") + maybe(90, " ") + "[";
        // entities_ grows only after a declaration is written. While e2 is being written, text
        // draws from e0 and e1 alone, so no entity refers to itself, directly or through others.
        for (const std::uint32_t count = random_.below(5); entities_ < count; ++entities_) {
            all += "<!ENTITY e" + std::to_string(entities_) + " \"";
            // The literal stands in double quotes, so one inside is written as a reference:
            // quoted="x" becomes quoted=&#34;x&#34;. A parser replaces these when it reads the
            // declaration, so the element has its quotes again when the entity is used.
            for (const char octet : entities_ % 2 ? element(1) : text(false) + maybe(20, "'\""))
                all += octet == '"' ? "&#34;" : std::string{octet};
            all += "\">" + space();
            if (random_.chance(20))
                all += one({"<!ELEMENT z ANY>", "<!ATTLIST z y CDATA '>'>", "<!NOTATION n PUBLIC 'p'>", "<!--c-->"});
        }
        return all + maybe(2, "<!ENTITY u SYSTEM 's' NDATA n>") + "]>";
    }

    Random& random_;
    std::uint32_t entities_ = 0;
};

} // namespace

std::vector<std::uint8_t> randomInput(Random& random)
{
    Writer writer{random};
    std::string text = writer.document();
    // The 0 leaves some documents as they were written. A change may delete the last octets, and
    // then there is no position left to draw; hence the test for an empty text.
    for (std::uint32_t changes = random.oneOf({0u, 1u, 1u, 1u, 2u, 4u}); changes > 0 && !text.empty(); --changes) {
        const auto anywhere = [&] { return random.below(static_cast<std::uint32_t>(text.size())); };
        const std::size_t at = anywhere();
        switch (random.below(4)) {
            case 0: text.erase(at, 1 + random.below(3)); break;
            case 1: text[at] = static_cast<char>(random.below(256)); break;
            case 2: text.insert(at, text.substr(anywhere(), 12)); break;
            default: text.insert(at, writer.fragment());
        }
    }
    return {text.begin(), text.end()};
}

} // namespace vyr::fuzz

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    // Any octets will do, none at all included. A finding ends the process, so the result is 0
    // whenever this returns.
    vyr::fuzz::check({reinterpret_cast<const char*>(data), size});
    return 0;
}

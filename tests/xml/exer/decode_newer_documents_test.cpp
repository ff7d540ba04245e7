// Documents as published vocabularies have them: a track, a feed, a book and a page. They come from peers with a newer version
// of the schema, and an older one must find all that it knows in them.
#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "tests/support/rules.hpp"
#include "tests/support/world.hpp"
#include "tests/xml/exer/documents.hpp"

namespace vyr::test {
namespace {

// The older version's types, which may keep what they don't know.
class OlderPeer
{
public:
    // keepsUnknown only decides whether growing adds a field for unknown content. Both kinds of
    // peer share the tagging and the modified encodings.
    explicit OlderPeer(bool keepsUnknown) : keepsUnknown_{keepsUnknown} { t.automaticTags().exer().modifiedEncodings = true; }

    template <class T>
    Type sequence(const char* name, std::vector<Field> fields)
    {
        return t.sequence<T>(name).fields(growing<T>(std::move(fields)));
    }
    template <class T>
    Type choice(const char* name, std::vector<Field> fields)
    {
        // Untagged, so an alternative's element stands in the document without one for the choice
        // around it.
        return t.choice<T>(name).fields(growing<T>(std::move(fields))).untagged();
    }

    TableBuilder t;
    // Must stay below t, which makes it: members are initialized in the order they are declared.
    const Type text = t.utf8String();

private:
    template <class T>
    std::vector<Field> growing(std::vector<Field> fields)
    {
        // The marker goes behind the fields the older version knows, and the field for unknown
        // content behind the marker.
        fields.push_back(t.more());
        // This is a plain if, so &T::unknown is compiled for both peers and each T needs that
        // member. A peer that drops the unknown just leaves it undescribed.
        if (keepsUnknown_) fields.push_back(t.unknown(&T::unknown));
        return fields;
    }

    const bool keepsUnknown_;
};

// known: the document without what is new, as the older peer sends it on. One that keeps the new sends all as it came.
struct Newer
{
    std::string document, known;
};

// Decodes each document as both kinds of peer, encodes the value again and compares the text. The
// types are described anew for each peer, as describe builds them in that peer's own table. A
// failed decode ends the whole call, so later documents and the second peer are then not tried.
template <class T>
void expectRead(Type (*describe)(OlderPeer&), std::uint32_t decodingFlags, const std::vector<Newer>& documents)
{
    for (const bool keepsUnknown : {false, true}) {
        OlderPeer peer{keepsUnknown};
        // Braces evaluate from left to right, so describe has filled peer.t before linkOf gets it.
        World world{peer.t.pdu(describe(peer).as<T>()), linkOf(rulesNamed("E-XER"), peer.t)};
        // The result is compared character by character, and the expected texts have neither
        // indentation nor an XML declaration.
        vyrSetEncodingFlags(&world, COMPACT_XER_ENCODING | NO_XML_DECLARATION);
        vyrSetDecodingFlags(&world, decodingFlags);
        for (const auto& [document, known] : documents) {
            const auto value = world.decode<T>(VYR_EXER, Octets{document.data(), document.size()});
            ASSERT_TRUE(value) << document << "\n" << world.message();
            const Octets sent = world.encode(VYR_EXER, *value);
            // Any failure text goes in front of the output, so a failed encoding shows up in the
            // comparison. With VYR_SKIP_UNKNOWN_XML even the peer that could keep the unknown is
            // expected to send only what is known.
            EXPECT_EQ(sent.failure + std::string(sent.begin(), sent.end()),
                      keepsUnknown && decodingFlags == 0 ? document : known);
        }
    }
}

// ---- A track: points in a row, each with attributes and OPTIONAL elements ----

struct Point
{
    // Decimals are held as text here, though the type describes them as real numbers.
    char* latitude;
    char* longitude;
    char* elevation;
    char* time;
    UnknownAdditions* unknown;
};

struct Metadata
{
    char* name;
    char* time;
    UnknownAdditions* unknown;
};

struct Track
{
    char* version;
    Metadata* metadata;
    Counted<Point> points;
    UnknownAdditions* unknown;
};

Type track(OlderPeer& peer)
{
    TableBuilder& t = peer.t;
    const Type decimal = t.real().decimal();
    const Type point = peer.sequence<Point>(
        "Point", {t.field("lat", decimal.attribute(), &Point::latitude), t.field("lon", decimal.attribute(), &Point::longitude),
                  t.field("ele", decimal, &Point::elevation).optional(), t.field("time", peer.text, &Point::time).optional()});
    const Type metadata = peer.sequence<Metadata>("Metadata", {t.field("name", peer.text, &Metadata::name).optional(),
                                                               t.field("time", peer.text, &Metadata::time).optional()});
    // The list is untagged, so each pt stands directly in track and no element called points
    // appears.
    return peer.sequence<Track>("track", {t.field("version", peer.text.attribute(), &Track::version),
                                          t.field("metadata", metadata, &Track::metadata).optional(),
                                          t.field("points", t.sequenceOf(point, "pt").untagged(), &Track::points)});
}

// Without flags, what is new stands behind all known elements of its parent, or is an attribute
// such as origin. One peer has to drop it, the other to give it back as it came. In the last
// document metadata has only an unknown licence and so becomes empty, and the pt inside route must
// not be counted as a second point.
TEST(ExerNewerDocuments, ATrackHasMoreAtTheEndOfEachElement)
{
    expectRead<Track>(
        track, 0,
        {{R"(<track version="1.2" origin="x"><pt lat="1.5" lon="2"/></track>)",
          R"(<track version="1.2"><pt lat="1.5" lon="2"/></track>)"},
         {R"(<track version="1.2"><metadata><name>Tour</name><time>9</time></metadata><pt lat="1.5" lon="2"><ele>3.5</ele>)"
          R"(<speed>4</speed></pt><pt lat="1.5" lon="2"><speed>4</speed><course><time>8</time></course></pt></track>)",
          R"(<track version="1.2"><metadata><name>Tour</name><time>9</time></metadata><pt lat="1.5" lon="2"><ele>3.5</ele></pt>)"
          R"(<pt lat="1.5" lon="2"/></track>)"},
         {R"(<track version="1.2"><metadata><licence/></metadata><pt lat="1.5" lon="2"/><route><pt lat="8.5" lon="9"/></route>)"
          R"(<route/></track>)",
          R"(<track version="1.2"><metadata/><pt lat="1.5" lon="2"/></track>)"}});
}

// Here the unknown also stands before and between known elements: licence before time, course
// between ele and time. The pt in the second route lacks lat and lon, which a point must have, so
// route has to be skipped whole without reading its content as points.
TEST(ExerNewerDocuments, ATrackHasOthersElementsAnywhere)
{
    expectRead<Track>(
        track, VYR_SKIP_UNKNOWN_XML,
        {{R"(<track version="1.2"><route/><metadata><licence/><time>9</time></metadata><route/><pt lat="1.5" lon="2"><speed/>)"
          R"(<ele>3.5</ele><course/><time>8</time></pt><route><pt/></route><pt lat="1.5" lon="2"/><route/></track>)",
          R"(<track version="1.2"><metadata><time>9</time></metadata><pt lat="1.5" lon="2"><ele>3.5</ele><time>8</time></pt>)"
          R"(<pt lat="1.5" lon="2"/></track>)"}});
}

// ---- A feed: elements of several kinds in any order and number ----

struct Link
{
    char* target;
    char* relation;
    UnknownAdditions* unknown;
};

// Both id and title use text, so only choice tells them apart.
struct EntryPart
{
    std::uint16_t choice;
    union
    {
        char* text;
        Link link;
        UnknownAlternative unknown;
    };
};

// Has no unknown member because it is described by t.sequence and not through the peer. A new
// element in an entry is met by the choice in its list; the same holds for Feed.
struct Entry
{
    Counted<EntryPart> parts;
};

struct FeedPart
{
    std::uint16_t choice;
    union
    {
        char* text;
        Link link;
        Entry entry;
        UnknownAlternative unknown;
    };
};

struct Feed
{
    Counted<FeedPart> parts;
};

Type feed(OlderPeer& peer)
{
    TableBuilder& t = peer.t;
    const Type link = peer.sequence<Link>("Link", {t.field("href", peer.text.attribute(), &Link::target),
                                                   t.field("rel", peer.text.attribute(), &Link::relation).optional()});
    // The unnamed first parameter only carries the type: passing EntryPart{} or FeedPart{} lets
    // Part be deduced. The shared alternatives come first and those in more follow. Entry gets
    // none, so entries don't nest.
    const auto parts = [&]<class Part>(Part, const char* name, std::vector<Field> more) {
        std::vector<Field> fields = {t.field("id", peer.text, &Part::text), t.field("title", peer.text, &Part::text),
                                     t.field("link", link, &Part::link)};
        fields.insert(fields.end(), more.begin(), more.end());
        return t.sequenceOf(peer.choice<Part>(name, fields), "part").untagged();
    };
    const Type entry = t.sequence<Entry>("Entry", {t.field("parts", parts(EntryPart{}, "EntryPart", {}), &Entry::parts)});
    const Type all = parts(FeedPart{}, "FeedPart", {t.field("entry", entry, &FeedPart::entry)});
    return t.sequence<Feed>("feed", {t.field("parts", all, &Feed::parts)});
}

// The title inside author must not turn up as a second title of the feed, and type is dropped from
// a link that is otherwise kept. Categories stand before, between and behind the known parts of an
// entry, whose order must survive.
TEST(ExerNewerDocuments, AFeedHasMoreKindsOfElements)
{
    expectRead<Feed>(
        feed, VYR_SKIP_UNKNOWN_XML,
        {{R"(<feed><title>T</title><author><title>x</title></author><link href="a" type="b"/><entry><category term="x"/>)"
          R"(<id>1</id><category term="y"/><category/><title>E</title><link href="c" rel="d"><alt/></link></entry><rights/>)"
          R"(<entry><id>2</id><category/></entry></feed>)",
          R"(<feed><title>T</title><link href="a"/><entry><id>1</id><title>E</title><link href="c" rel="d"/></entry>)"
          R"(<entry><id>2</id></entry></feed>)"}});
}

// ---- A book: sections in sections, with blocks of several kinds ----

struct Block
{
    std::uint16_t choice;
    union
    {
        char* text;
        Counted<char*> items;
        UnknownAlternative unknown;
    };
};

struct Section
{
    char* title;
    Counted<Block> blocks;
    // Section is still incomplete here, so Counted can't hold its elements in place.
    Counted<Section> sections;
};

Type book(OlderPeer& peer)
{
    TableBuilder& t = peer.t;
    const Type block =
        peer.choice<Block>("Block", {t.field("para", peer.text, &Block::text), t.field("code", peer.text, &Block::text),
                                     t.field("list", t.sequenceOf(peer.text, "item"), &Block::items)});
    // Made by name first and given its fields afterwards, because its last field is a list of the
    // type itself.
    const Type section = t.sequence<Section>("section");
    return section.fields({t.field("title", peer.text, &Section::title),
                           t.field("blocks", t.sequenceOf(block, "block").untagged().size(1, {}), &Section::blocks),
                           t.field("sections", t.sequenceOf(section, "section").untagged(), &Section::sections)});
}

// A figure comes before the first block, two come in a row and one stands between the last block
// and the inner section. The title in the first must not be taken for the section's own. The index
// comes after the nested sections, where no block can follow.
TEST(ExerNewerDocuments, ABookHasMoreKindsOfBlocks)
{
    expectRead<Section>(
        book, VYR_SKIP_UNKNOWN_XML,
        {{"<section><title>A</title><figure><title>x</title></figure><para>1</para><figure/><figure/><code>2</code><figure/>"
          "<section><title>B</title><list><item>3</item><item>4</item></list></section><index/></section>",
          "<section><title>A</title><para>1</para><code>2</code>"
          "<section><title>B</title><list><item>3</item><item>4</item></list></section></section>"}});
}

// ---- A page: text with elements in it ----

struct Inline
{
    std::uint16_t choice;
    union
    {
        char* text;
        Link link;
        UnknownAlternative unknown;
    };
};

struct Paragraph
{
    Counted<char*> texts;
    Counted<Inline> inlines;
};

Type page(OlderPeer& peer)
{
    TableBuilder& t = peer.t;
    // Link serves again with another description: relation now holds an optional element called
    // text instead of the attribute rel.
    const Type link = peer.sequence<Link>("Link", {t.field("href", peer.text.attribute(), &Link::target),
                                                   t.field("text", peer.text, &Link::relation).optional()});
    const Type element = peer.choice<Inline>(
        "Inline",
        {t.field("b", peer.text, &Inline::text), t.field("i", peer.text, &Inline::text), t.field("a", link, &Inline::link)});
    // The texts are a list without an element name, as embedValues spreads them around the inlines
    // instead of writing them as elements. They have to be the first field for that.
    return t
        .sequence<Paragraph>("p", {t.field("texts", t.sequenceOf(peer.text), &Paragraph::texts),
                                   t.field("inlines", t.sequenceOf(element, "inline").untagged(), &Paragraph::inlines)})
        .embedValues();
}

// The text behind an element that is skipped goes with it, so that texts and elements still alternate.
TEST(ExerNewerDocuments, APageHasMoreKindsOfElementsInItsText)
{
    // What remains is three elements, b, i and a, with four texts around them: "Read ", " now",
    // "!" and an empty one at the end. Dropping only the break would leave " or " as a fifth text
    // with no element to separate it from " now".
    expectRead<Paragraph>(page, VYR_SKIP_UNKNOWN_XML,
                          {{R"(<p>Read <b>this</b> now<break/> or <i>never</i>!<a href="x"/></p>)",
                            R"(<p>Read <b>this</b> now<i>never</i>!<a href="x"/></p>)"}});
}

} // namespace
} // namespace vyr::test

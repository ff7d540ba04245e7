// Character strings in every form, as text or under BASE64; and the times and OID-IRIs that are held as such.
#include "coder/decode/placed_string.hpp"
#include "core/primitives/utf8.hpp"
#include "core/table/string_types.hpp"
#include "values/oid/iri.hpp"
#include "values/time/clock_time.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/text/control_names.hpp"

namespace vyr::exer::decode {
namespace {

// How a value holds its characters.
enum class Storage : std::uint8_t
{
    // The two forms with one-octet units come first, because addPending() recognises them by
    // storage_ <= Storage::octet.
    utf8,
    octet,
    twoOctets,
    fourOctets
};

Storage storageOf(const TypePlan& type)
{
    // Units wider than an octet settle the storage by themselves. For octets the table entry tells
    // UTF-8 from one octet per character.
    if (type.unit != Unit::octet) return type.unit == Unit::character2 ? Storage::twoOctets : Storage::fourOctets;
    return holdsUtf8(*type.entry) ? Storage::utf8 : Storage::octet;
}

// Collects the characters of one value in decoder.text, already in their storage form. One of the
// read methods has to run before place(), which hands the result to the builder. ASCII for
// one-octet units is added in runs, and other characters go singly through add().
class Characters
{
public:
    // The limit counts units and is turned into octets here: 10 becomes 40 for fourOctets, but
    // stays 10 for utf8, whose unit is the octet.
    Characters(ValueFrame& frame, Storage storage, std::uint64_t limit)
        : text{frame.decoder, frame.decoder.text, limit * widthOf(storage)},
          frame_{frame},
          scanner_{frame.decoder.scanner},
          storage_{storage}
    {
    }

    void readWord()
    {
        // Leading space is dropped, and the word ends at the next space or at markup, which stays
        // pending for the caller.
        scanner_.skipSpace();
        for (; scanner_.isCharacter() && !scanner_.isSpace(); scanner_.next()) addPending(&xml::Scanner::word);
    }

    void readContent(bool takesControls)
    {
        const Info info = frame_.type.info;
        // White space is replaced or collapsed only outside embedded text, which keeps it as it
        // came.
        if (info.is(VYR_EXER_WHITESPACE_REPLACE, VYR_EXER_WHITESPACE_COLLAPSE) && !frame_.has(isEmbedded))
            return readNormalised(info.is(VYR_EXER_WHITESPACE_COLLAPSE), takesControls);
        for (; isAtCharacter(takesControls); scanner_.next()) addPending(&xml::Scanner::run);
    }

    // RFC 3629 3 holds for these octets as for the document's.
    void readBase64()
    {
        // The decoded octets need a buffer of their own, since add() fills decoder.text while they
        // are still being read.
        Collected octets{frame_.decoder, frame_.decoder.octets};
        exer::decode::readBase64(frame_, octets);
        for (Octets rest = octets.octets(); !rest.empty();) {
            // The size before and after shows how many octets the character took. Comparing that
            // with utf8Size() refuses forms that are too long, such as C1 81 for A, which takes
            // two octets where one is enough.
            const std::size_t before = rest.size();
            const std::optional<std::uint32_t> character = takeUtf8(rest);
            // For twoOctets the bound here is still 0x10FFFF; add() then refuses what is above
            // 0xFFFF.
            const std::uint32_t most = storage_ == Storage::octet ? 0xFF : 0x10FFFF;
            if (!character || *character > most || xml::isSurrogate(*character) ||
                before - rest.size() != static_cast<std::size_t>(utf8Size(*character)))
                scanner_.fail(Row::badUtf8);
            add(*character);
        }
    }

    void place() const
    {
        const std::size_t width = widthOf(storage_);
        // Once text was cut, total() still counts everything that was read, so the real length can
        // be checked. Two characters of two octets each in UTF-8 give total 4 less 2 continuation
        // octets, hence 2 characters.
        if (text.isCut()) text.requireFit(frame_, (text.total() - continuationOctets_) / width);
        const Octets octets = text.octets();
        // The width is a power of two, so the shift divides by it: 12 octets of width 4 are
        // shifted by 2 and give 3 units. For UTF-8 the count is one of octets.
        placeString(frame_.decoder.builder, *frame_.type.plan, frame_.place, octets.size() >> std::countr_zero(width),
                    [octets](std::uint8_t* data) { copyShort(data, octets.data(), octets.size()); });
    }

    Collected text;

private:
    static constexpr std::size_t widthOf(Storage storage)
    {
        return storage == Storage::fourOctets ? 4 : storage == Storage::twoOctets ? 2 : 1;
    }

    // X.693 39
    [[gnu::noinline]] void readNormalised(bool collapses, bool takesControls)
    {
        // Leading space has to go before the mode is set, since collapsing would still leave one
        // space of it.
        if (collapses) scanner_.skipSpace();
        scanner_.setWhiteSpace(collapses ? xml::WhiteSpace::collapse : xml::WhiteSpace::replace);
        bool endsInSpace = false;
        for (; isAtCharacter(takesControls); scanner_.nextInMode()) {
            // Noted before addPending(), which may move the scanner along a run.
            endsInSpace = scanner_.isSpace();
            addPending(&xml::Scanner::word);
        }
        // The scanner is shared with the rest of the document, so its mode must be put back before
        // anything else is read.
        scanner_.setWhiteSpace(xml::WhiteSpace::keep);
        // Collapsing leaves at most one space at the end, so dropping one unit is enough: "a  b  "
        // is collected as "a b " and becomes "a b". The unit is 4 octets for fourOctets.
        if (collapses && endsInSpace) text.dropLast(widthOf(storage_));
    }

    bool isAtCharacter(bool takesControls) const
    {
        // This test can move the scanner: a control element is consumed and its character becomes
        // pending, so the loops handle it like one written directly.
        return scanner_.isCharacter() || (takesControls && scanner_.isStartTag() && takeControlElement());
    }

    // X.680 12.15.5: an element for a control character, like <bel/>, becomes the pending character.
    [[gnu::noinline]] bool takeControlElement() const
    {
        Decoder& decoder = frame_.decoder;
        xml::Tag& tag = scanner_.tag();
        const bool isQualified = frame_.type.info.has(VYR_EXER_QUALIFIED_CONTROLS);
        // Unless the type has VYR_EXER_QUALIFIED_CONTROLS, the element must have no namespace. On
        // a mismatch the tag stays pending and the text ends before it.
        if (tag.name.namespaceName != (isQualified ? decoder.types.controlCharactersNamespace : nullptr)) return false;
        const std::optional<std::uint8_t> character = controlCharacter(tag.name.local());
        if (!character) return false;
        decoder.enter(tag);
        scanner_.closeElement(tag);
        // Set after the element is closed, so that the caller's step to the next character goes on
        // behind the element.
        scanner_.setCharacter(*character);
        return true;
    }

    void addPending(std::string_view (xml::Scanner::*ascii)())
    {
        const std::uint32_t character = scanner_.character();
        // The subtraction is unsigned, so one comparison covers 1 to 0x7F: 0 wraps to 0xFFFFFFFF
        // and goes to add(), which checks whether the form may hold it.
        if (character - 1 < 0x7F && storage_ <= Storage::octet)
            text.addRun((scanner_.*ascii)());
        else
            add(character);
    }

    [[gnu::noinline]] void add(std::uint32_t character)
    {
        // UTF-8 and four-octet storage set no bound of their own here. A zero character is refused
        // for Form::text whatever the storage is.
        const std::uint32_t most = storage_ == Storage::octet ? 0xFF : storage_ == Storage::twoOctets ? 0xFFFF : UINT32_MAX;
        if (character > most || (character == 0 && frame_.type.plan->form == Form::text))
            scanner_.fail(Row::xmlBadStringCharacter, character);

        std::uint8_t octets[longestUtf8];
        std::size_t size = widthOf(storage_);
        if (storage_ == Storage::utf8) {
            size = static_cast<std::size_t>(putUtf8(character, octets));
            // Counts what goes beyond one octet per character, so that place() can recover the
            // number of characters: a three-octet character adds 2.
            continuationOctets_ += size - 1;
        } else {
            storeInteger(octets, static_cast<int>(size), character);
        }
        text.add({reinterpret_cast<const char*>(octets), size});
    }

    ValueFrame& frame_;
    xml::Scanner& scanner_;
    const Storage storage_;
    std::uint64_t continuationOctets_ = 0;
};

[[gnu::noinline]] void readTime(ValueFrame& frame)
{
    Decoder& decoder = frame.decoder;
    Characters time{frame, Storage::octet, limitOf(frame)};
    time.readWord();
    // An empty word is refused here, before anything is placed.
    if (time.text.total() == 0) decoder.fail(frame.type);
    time.place();
    // For an item of a list the space behind it is left to whoever reads the list.
    if (!frame.has(isItem)) decoder.scanner.skipSpace();
    // Values of Family::timeText are not checked here, and NOCONSTRAIN turns the check off for the
    // others.
    if (frame.type.plan->family == Family::timeText || decoder.has(NOCONSTRAIN)) return;
    checkTimeText(decoder.world, time.text.view(), timeType(frame.type.entry().subKind));
}

void readString(ValueFrame& frame)
{
    if (takesDefault(frame)) return;
    const TypePlan& type = *frame.type.plan;
    if (isTime(type)) return readTime(frame);

    Characters characters{frame, storageOf(type), limitOf(frame)};
    // Items of a list are separated by space, so an item ends there. Otherwise the whole content
    // is taken, with control elements unless the text is shared with an enclosing structure.
    if (frame.has(isItem))
        characters.readWord();
    else
        characters.readContent(!frame.has(isSharedText));
    characters.place();

    if (holdsIri(*type.entry) && !frame.decoder.has(NOCONSTRAIN))
        checkIri(frame.decoder.world, characters.text.view(), iriForm(type.entry->subKind));
}

void readBase64String(ValueFrame& frame)
{
    if (takesDefault(frame)) return;
    Characters characters{frame, storageOf(*frame.type.plan), limitOf(frame)};
    characters.readBase64();
    characters.place();
}

// Each BASE64 variant is followed by its text variant in the numbering.
void readVariant(ValueFrame& frame, int base64)
{
    // A type that reads the start tag itself takes the any-element variant, even if it is marked
    // as BASE64.
    const bool isAnyElement = frame.type.readsStartTag;
    readAs(frame, isAnyElement ? VYR_EXER_VARIANT_ANY_ELEMENT : frame.type.info.is(VYR_EXER_BASE64) ? base64 : base64 + 1);
}

} // namespace

bool isTime(const TypePlan& type)
{
    // A clock time counts only if its characters are held in place; the other forms are read as
    // ordinary strings.
    const bool isInPlace = type.form == Form::text || type.form == Form::varying;
    return type.family == Family::timeText || (isInPlace && holdsClockTime(*type.entry));
}

void Collected::overflow(std::string_view run)
{
    // If room_ is below limit_, it is the memory that ran out and not the length allowed for the
    // value, so reading fails instead of cutting.
    if (room_ < limit_) decoder_.scanner.fail(Row::outputBufferTooSmall, decoder_.world.block->budgets.memoryLimit);
    // total_ already includes run. With room_ 10, 8 octets held and a run of 5, total_ is 13 and
    // 13 - 5 equals 8, so 2 more octets are kept. Later runs no longer meet the test and are only
    // counted.
    const bool isFirstCut = total_ - run.size() == octets_.size();
    if (isFirstCut) octets_.append(asOctets(run.substr(0, static_cast<std::size_t>(room_) - octets_.size())));
}

xml::Text readToken(ValueFrame& frame, bool isWord)
{
    xml::Scanner& scanner = frame.decoder.scanner;
    if (isWord) scanner.skipSpace();
    // Taken after the space is skipped, so that for a word the position is that of the word
    // itself.
    const InputPosition position = scanner.lastPosition();
    Characters characters{frame, Storage::utf8, longestValue};
    isWord ? characters.readWord() : characters.readContent(false);
    // The view points into decoder.text, so it holds only until that buffer is used again, for
    // instance by readAsciiWord().
    return {characters.text.view(), position};
}

std::string_view readAsciiWord(Decoder& decoder, std::size_t most)
{
    xml::Scanner& scanner = decoder.scanner;
    decoder.text.clear();
    char* const word = reinterpret_cast<char*>(decoder.text.extend(most));
    std::size_t length = 0;
    // A word longer than most is cut and its rest stays pending: with most 4, "false" gives "fals"
    // and leaves the e. Callers can tell this from the scanner.
    for (; length < most && scanner.character() < 0x80 && !scanner.isSpace(); scanner.nextAscii())
        word[length++] = static_cast<char>(scanner.character());
    return {word, length};
}

void placeText(Decoder& decoder, const TypePlan& type, std::uint8_t* place, std::string_view text)
{
    // The same rule as in Characters::add(), for text that does not come through it.
    if (type.form == Form::text && text.find('\0') != text.npos) decoder.scanner.fail(Row::xmlBadStringCharacter, 0);
    placeString(decoder.builder, type, place, asOctets(text));
}

} // namespace vyr::exer::decode

using namespace vyr::exer::decode;

void _vyr_dex_unbnd_char(VyrExerDecFrame* frame) { readVariant(*frame, VYR_EXER_VARIANT_BASE64_UNBND_CHAR); }
void _vyr_dex_nlltrm_char(VyrExerDecFrame* frame) { readVariant(*frame, VYR_EXER_VARIANT_BASE64_NLLTRM_CHAR); }
void _vyr_dex_pad_char(VyrExerDecFrame* frame) { readVariant(*frame, VYR_EXER_VARIANT_BASE64_PAD_CHAR); }
void _vyr_dex_4byte_char(VyrExerDecFrame* frame) { readVariant(*frame, VYR_EXER_VARIANT_BASE64_WIDE_CHAR); }

// The forms share one routine, since storageOf() and placeString() take the differences from the
// plan of the type.
void _vyr_dex_normal_unbnd_char(VyrExerDecFrame* frame) { readString(*frame); }
void _vyr_dex_normal_nlltrm_char(VyrExerDecFrame* frame) { readString(*frame); }
void _vyr_dex_normal_pad_char(VyrExerDecFrame* frame) { readString(*frame); }
void _vyr_dex_normal_4byte_char(VyrExerDecFrame* frame) { readString(*frame); }

void _vyr_dex_base64_unbnd_char(VyrExerDecFrame* frame) { readBase64String(*frame); }
void _vyr_dex_base64_nlltrm_char(VyrExerDecFrame* frame) { readBase64String(*frame); }
void _vyr_dex_base64_pad_char(VyrExerDecFrame* frame) { readBase64String(*frame); }
void _vyr_dex_base64_4byte_char(VyrExerDecFrame* frame) { readBase64String(*frame); }

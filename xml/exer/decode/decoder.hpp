// The E-XER decoder (X.693 clauses 10 and 18 to 39): a recursive descent over the items of the XML scanner.
//
//     void _vyr_dex_null(VyrExerDecFrame* frame) { ... }     the routine of a kind; a variant is called through readAs
//
//     decoder.readElement(type, place);                      the pending start tag, the content, the end tag
//     scanner.next();
//
// A routine reads the content of a value, and whoever has read a start tag reads its end tag:
//
//     <price currency="EUR">12.50</price>
//                           ^    ^
//                           |    pending when the routine returns
//                           pending when it begins. After <price/> nothing is pending, and in an attribute value the end of
//                           the value is "nothing" too
//
// An UNTAGGED value, an item of a LIST and an attribute are read by the same routines; they just stop at the first item that is
// not theirs. Types with attributes begin one step earlier, at the start tag: see Type::readsStartTag.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "coder/decode/value_builder.hpp"
#include "coder/scratch.hpp"
#include "vyr/flags.h"
#include "xml/exer/decode/block_log.hpp"
#include "xml/exer/decode/failed_attempts.hpp"
#include "xml/exer/decode/plan.hpp"
#include "xml/scanner/scanner.hpp"

namespace vyr::exer::decode {

class Decoder;
class CollectedList;
struct Order;

enum FrameFlags : unsigned
{
    atStartTag = 0x1,   // the content has not been begun: call enterContent
    isItem = 0x2,       // of a LIST, or bare in a list of elements: white space ends it
    isSharedText = 0x4, // it is the text of an element that belongs to an enclosing value; no element stands for a character
    isEmbedded = 0x8,   // a text of EMBED-VALUES: WHITESPACE does not apply
    isGuessed = 0x10,   // the alternative taken for an unknown type name: what it does not know is no error
    isTypeKnown = 0x20  // an enclosing CHOICE has handled the type identification attribute
};

} // namespace vyr::exer::decode

struct VyrExerDecFrame
{
    vyr::exer::decode::Decoder& decoder;
    const vyr::exer::decode::Type& type;
    std::uint8_t* place;          // see ValueBuilder
    vyr::xml::Tag* tag = nullptr; // of the element whose content the value is; nullptr for attributes and items
    unsigned flags = 0;           // FrameFlags
    bool isCandidate = false;     // see fits
    bool isRefused = false;       // the type's routine found that the candidate does not fit
    vyr::exer::decode::CollectedList* embedded = nullptr; // takes the text after each child element (EMBED-VALUES)
    const vyr::exer::decode::Order* order = nullptr;      // the USE-ORDER of the enclosing SEQUENCE is about these components
    vyr::xml::Attribute* attribute = nullptr;             // for an item of ANY-ATTRIBUTES
    const VyrExerDecFrame* around = nullptr;              // of an UNTAGGED value: that among whose elements its own stand
    std::size_t part = 0;                                 // index of the UNTAGGED component that is being read

    bool has(unsigned flag) const { return (flags & flag) != 0; }
    void read()
    {
        isCandidate = false;
        type.read(this);
    }

    // The same for a candidate of an attempt (attempt.hpp) and for the values in it, which may be refused by a return in place
    // of an exception. False: return at once, with false, up to the attempt. Nothing but the attempt may go on reading.
    [[nodiscard]] bool fits(bool mayRefuse)
    {
        isCandidate = mayRefuse;
        type.read(this);
        return !isRefused;
    }

    // For a routine that finds an error: `return frame.refuse(row)`. False for a candidate's value; otherwise raises, as every
    // function called fail does.
    template <class... Details>
    [[nodiscard, gnu::cold]] bool refuse(vyr::Row row, const Details&... details) const;
};

namespace vyr::exer::decode {

using ValueFrame = VyrExerDecFrame;

// Elements in a row that the schema doesn't know, by their offsets in the document, and the known one behind them. See ownerOf.
struct UnknownRun
{
    explicit UnknownRun(VyrGlobal& world) : text{world} {}

    const Type* parent = nullptr;
    std::uint64_t begin = 0, end = 0;
    std::optional<xml::Name> next;
    Scratch text; // of its name
};

class Decoder
{
public:
    // flags: of the call. The input is open.
    Decoder(VyrGlobal& world, Input& input, std::uint32_t flags);

    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }

    // The element at the pending start tag as a PDU. No item is pending afterwards.
    void* readPdu(int pdu, const VyrTypeEntry& entry);
    void requireStartTag() const
    {
        if (!scanner.isStartTag()) scanner.fail(Row::xmlStartTagExpected);
    }

    // The element at the pending start tag, whose name has been matched. No item is pending afterwards.
    void readElement(const Type& type, std::uint8_t* place) { static_cast<void>(elementFits(type, place, false)); }

    // The same for a candidate: see ValueFrame::fits.
    [[nodiscard]] bool elementFits(const Type& type, std::uint8_t* place, bool mayRefuse)
    {
        constexpr std::uint64_t leastMemory = 64; // of a short string with its allocation, and for the time
        if (scanner.hasUsedEntities()) [[unlikely]]
            scanner.chargeValue(leastMemory + (type.plan->isPointer ? type.plan->size : 0));
        xml::Tag& tag = scanner.tag();
        ValueFrame frame{*this, type, place, &tag, type.readsStartTag ? atStartTag : 0u};
        if (!type.readsStartTag) enter(tag);
        frame.isCandidate = mayRefuse;
        type.read(&frame);
        if (frame.isCandidate && (frame.isRefused || scanner.hasMore(tag))) return false; // outside of attempts, a single test
        close(tag);
        return true;
    }

    void enter(const xml::Tag& tag) { tag.isEmpty ? scanner.clear() : scanner.next(); }
    void close(xml::Tag& tag)
    {
        scanner.closeElement(tag);
        ++elementsRead;
    }

    // At the pending start tag: consume an element that is only a name, like <true/>, or skip any element. Both read the next
    // item.
    void passEmptyElement();
    void skipElement();

    // The candidates are told apart by the elements that they know.
    bool isInAttempt() const { return BlockLog::active(world) || repeatsAttempt; }

    // After a PDU inside another value, which strict decoding wants to end there.
    void requireNoRest()
    {
        if (!(world.decFlags & STRICT_ENCODING_DECODING_RULES)) return;
        scanner.nextNonSpace();
        if (!scanner.isNothing()) scanner.fail(Row::containerLengthMismatch);
    }

    void skipText()
    {
        while (scanner.isCharacter()) scanner.next();
    }

    // Raises unless white space or markup ends the value that was read.
    void requireEndOfValue() const
    {
        if (scanner.isCharacter() && !scanner.isSpace()) scanner.fail(Row::exerBadCharacter, scanner.character());
    }

    // "Expecting XML value of type".
    [[noreturn, gnu::cold]] void fail(const Type& type) const;

    VyrGlobal& world;
    const Types& types;
    std::uint32_t flags;
    ValueBuilder builder;
    xml::Scanner scanner;

    Scratch text;   // of the one simple value that is being read
    Scratch octets; // what its BASE64 stands for

    std::uint64_t elementsRead = 0;
    std::uint64_t openTypesRead = 0;
    std::uint32_t openAttempts = 0;
    bool repeatsAttempt = false; // in the caller's area, after a dry run that succeeded
    std::optional<UnknownRun> unknownRun;
    std::optional<BlockLog> blockLog; // from the first attempt on
    std::optional<FailedAttempts> failedAttempts;
};

} // namespace vyr::exer::decode

template <class... Details>
bool VyrExerDecFrame::refuse(vyr::Row row, const Details&... details) const
{
    if (!isCandidate) decoder.scanner.fail(row, details...);
    return false;
}

namespace vyr::exer::decode {

inline void enterContent(ValueFrame& frame)
{
    if (!frame.has(atStartTag)) return;
    frame.flags &= ~unsigned{atStartTag};
    frame.decoder.enter(*frame.tag);
}

// Has the routine of a variant (VYR_EXER_VARIANT_...) read the value.
inline void readAs(ValueFrame& frame, int variant)
{
    reinterpret_cast<Routine>(frame.decoder.world.block->exerDecVariants[variant])(&frame);
}

// ---- DEFAULT-FOR-EMPTY (X.693 23) ----

// value: as the E-XER table holds it.
void copyDefault(Decoder& decoder, const Type& type, std::uint8_t* place, const void* value);

inline bool isContentEmpty(const xml::Scanner& scanner) { return scanner.isNothing() || scanner.isEndTag(); }

// If the content is empty, stores the DEFAULT-FOR-EMPTY value and returns true. White space is content.
inline bool takesDefault(ValueFrame& frame)
{
    if (!frame.type.hasDefaultForEmpty || !isContentEmpty(frame.decoder.scanner)) return false;
    copyDefault(frame.decoder, frame.type, frame.place, frame.type.info.extra().defaultForEmpty);
    return true;
}

// ---- Sizes ----

inline constexpr std::uint64_t longestValue = INT32_MAX;

// The most bits, characters or elements that a value may have: what its place has room for, and what the size constraint allows
// where the table asks decoders to check it.
inline std::uint64_t limitOf(const Decoder& decoder, const TypePlan& type, const std::uint8_t* place)
{
    constexpr unsigned checked = VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE;
    const VyrTypeEntry& entry = *type.entry;
    const std::uint64_t room = std::min(roomFor(type, place), longestValue);
    if ((entry.flags & (checked | VYR_TYPE_EXTENSIBLE)) != checked || entry.bound < 0 || decoder.has(NOCONSTRAIN)) return room;
    return std::min<std::uint64_t>(room, entry.bound - (type.form == Form::text && entry.bound > 0));
}
inline std::uint64_t limitOf(const ValueFrame& frame) { return limitOf(frame.decoder, *frame.type.plan, frame.place); }

} // namespace vyr::exer::decode

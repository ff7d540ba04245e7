// Walks a value and writes its encoding in BER, DER or CER (X.690).
//
//     const Frame frame{world, type};
//     Encoder<Order::backward> encoder{world, output, rules};
//     encoder.encode(type, place);
//     buffer->length = encoder.finish();
//
// One walker serves both directions. primitive and constructed put tags and lengths around contents, so the functions for the
// kinds of types know contents only. These stand in
//
//     values.hpp        simple values, components, alternatives, elements
//     strings.hpp       strings in one piece, and what is written like them
//     long_strings.hpp  strings in several pieces, of wide characters, in files, in the segments of CER
//     stored.hpp        what comes encoded: ANY, open types, contained values, additions that a decoder did not know
//     traced.hpp        traces of them all
//
// and encode_pdu.cpp has them all. kinds.hpp tells which function writes which kind.
//
// An ordinary value should cost a few dozen instructions. Therefore the functions take type and address in registers, write
// what is ordinary at once, and leave all else to functions of its own.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "ber/encode/fill.hpp"
#include "ber/encode/writer.hpp"
#include "ber/trace/ber_trace.hpp"
#include "coder/encode/stored_encoding.hpp"
#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"

namespace vyr::ber {

struct StoredIdentifier;

// What the encoding rules and the flags of a call ask for.
struct Rules
{
    bool isCer = false;
    bool isCanonical = false;       // DER or CER: no DEFAULT values, no zeros behind the last named bit
    bool isSorting = false;         // sets come in order. Not when octets are only counted
    bool hasCanonicalTexts = false; // times and decimal REALs: also when DER is counted, which goes by BER otherwise
    bool isChecking = true;         // values against what the table says of their types
    bool isAutomatic = false;       // open types are encoded from their decoded values,
    bool isDeferring = false;       // also those that belong to one type
};

template <Order order>
class Encoder
{
public:
    // trace: told of each value when it is not nullptr.
    Encoder(VyrGlobal& world, OutputBlocks& output, const Rules& rules, BerTrace* trace = nullptr)
        : out_{world, output},
          world_{world},
          table_{*world.walkTable},
          tags_{table_.tags},
          types_{table_.types},
          kinds_{trace                         ? tracedKinds
                 : memory::plainHandles(world) ? quickKinds
                                               : kinds},
          rules_{rules},
          trace_{trace}
    {
    }

    // place: where the value lies, or the pointer to it. The innermost frame of the world is the value's.
    void encode(const VyrTypeEntry& type, const std::uint8_t* place)
    {
        const std::uint8_t* const at = type.flags & VYR_TYPE_POINTER ? pointed(type, place) : place;
        if (type.kind >= VYR_KIND_COUNT) raiseCorruptTable();
        kinds_[type.kind](*this, type, at);
    }

    // Ends the output and returns the length of the encoding.
    std::uint64_t finish() { return out_.finish(); }

private:
    static constexpr bool isForward = order == Order::forward;
    using Tags = std::span<const std::uint16_t>; // outermost first

    // ---- Kinds ----

    using Encode = void (*)(Encoder& encoder, const VyrTypeEntry& type, const std::uint8_t* at);
    using Kinds = std::array<Encode, VYR_KIND_COUNT>;
    static const Kinds kinds;
    static const Kinds quickKinds;  // where a pointer in a value is the address of its data
    static const Kinds tracedKinds; // they encode a value by its kind, and trace it
    static constexpr Kinds listKinds();
    [[noreturn, gnu::noinline]] void raiseCorruptTable();

    template <auto encodeKind>
    static void run(Encoder& encoder, const VyrTypeEntry& type, const std::uint8_t* at)
    {
        (encoder.*encodeKind)(type, at);
    }

    [[gnu::noinline]] const std::uint8_t* pointed(const VyrTypeEntry& type, const std::uint8_t* place);
    Value valueOf(const VyrTypeEntry& type, const std::uint8_t* at) const { return valueAt(world_, type, at); }

    // ---- Tags and lengths ----

    // A primitive value of length octets. fill(place) writes them all when they are few, else write(out_, length) puts them.
    // What the two need is copied: two registers are enough for most.
    template <class Fill, class Write>
    void primitive(const VyrTypeEntry& type, std::uint64_t length, Fill fill, Write write)
    {
        const std::uint16_t* const tags = tags_ + type.tagIndex;
        const std::uint16_t tag = tags[1];
        if (*tags != 1 || !out_.takesShort(tag, length)) return longPrimitive(type, length, write);
        std::uint8_t* const place = out_.take(2 + static_cast<std::size_t>(length));
        out_.putShortHeader(place, tag, false, length);
        fill(place + 2);
    }
    template <class Fill>
    void primitive(const VyrTypeEntry& type, std::size_t length, Fill fill)
    {
        primitive(type, length, fill, [fill](auto& out, std::uint64_t count) { out.putFilled(count, fill); });
    }

    // Tags around the innermost are explicit, so they are constructed.
    template <class Write>
    [[gnu::noinline]] void longPrimitive(const VyrTypeEntry& type, std::uint64_t length, Write write)
    {
        const Tags tags = tagsOf(table_, type);
        if (tags.empty()) return write(out_, length);
        constructed(tags.first(tags.size() - 1), [&] {
            if constexpr (isForward) out_.putHeader(tags.back(), false, length);
            write(out_, length);
            if constexpr (!isForward) out_.putHeader(tags.back(), false, length);
        });
    }

    // Constructed contents are written between these two. endContents needs what beginContents gave.
    std::size_t beginContents(Tags tags)
    {
        if constexpr (isForward)
            for (const std::uint16_t tag : tags) out_.putOpenHeader(tag);
        return out_.written();
    }
    [[gnu::always_inline]] void endContents(Tags tags, std::size_t start)
    {
        if (isForward || tags.size() != 1) return endLevels(tags, start);
        out_.putHeader(tags[0], true, out_.written() - start);
    }
    [[gnu::noinline]] void endLevels(Tags tags, std::size_t start)
    {
        for (std::size_t i = tags.size(); i != 0; --i) {
            if constexpr (isForward)
                out_.putEnd();
            else
                out_.putHeader(tags[i - 1], true, out_.written() - start);
        }
    }

    // The same for contents that write puts. Without tags they stand alone, as those of most CHOICEs and open types do.
    template <class Write>
    void constructed(Tags tags, Write&& write)
    {
        const std::size_t start = beginContents(tags);
        write();
        endContents(tags, start);
    }
    template <class Write>
    void constructed(const VyrTypeEntry& type, Write&& write)
    {
        constructed(tagsOf(table_, type), write);
    }

    // ---- Simple values ----

    template <class Number>
    [[gnu::flatten]] void integer(const VyrTypeEntry& type, const std::uint8_t* at);
    template <std::integral Number>
    void putInteger(const VyrTypeEntry& type, Number number);
    template <std::integral Number>
    [[gnu::noinline]] void longInteger(const VyrTypeEntry& type, Number number, unsigned length);
    void enumerated(const VyrTypeEntry& type, const std::uint8_t* at);
    void hugeInteger(const VyrTypeEntry& type, const std::uint8_t* at);
    void boolean(const VyrTypeEntry& type, const std::uint8_t* at);
    void null(const VyrTypeEntry& type, const std::uint8_t* at);
    void real(const VyrTypeEntry& type, const std::uint8_t* at);
    void objectIdentifier(const VyrTypeEntry& type, const std::uint8_t* at);
    void encodedIdentifier(const VyrTypeEntry& type, const std::uint8_t* at);
    void clockTime(const VyrTypeEntry& type, const std::uint8_t* at);
    void timeText(const VyrTypeEntry& type, const std::uint8_t* at);
    void notSupported(const VyrTypeEntry& type, const std::uint8_t* at);

    // ---- Values that hold others ----

    void set(const VyrTypeEntry& type, const std::uint8_t* at);
    template <bool isOrdinary>
    void components(const VyrTypeEntry& type, const std::uint8_t* at);
    bool isLeftOut(const VyrTypeEntry& type, const std::uint8_t* at, const VyrFieldEntry& field);
    void checkAdditions(const Value& structure);
    void choice(const VyrTypeEntry& type, const std::uint8_t* at);
    template <Form form>
    void array(const VyrTypeEntry& type, const std::uint8_t* at);
    template <Form form>
    void setOfArray(const VyrTypeEntry& type, const std::uint8_t* at);
    [[gnu::noinline]] void list(const VyrTypeEntry& type, const std::uint8_t* at);

    // ---- Strings ----

    // Most strings are ordinary octets that lie in memory, where they belong: they are written at once. string looks closer.
    template <Form form>
    [[gnu::flatten]] void octetString(const VyrTypeEntry& type, const std::uint8_t* at);
    template <Form form>
    [[gnu::flatten]] void characterString(const VyrTypeEntry& type, const std::uint8_t* at);
    template <Form form>
    [[gnu::flatten]] void bitString(const VyrTypeEntry& type, const std::uint8_t* at);
    [[gnu::noinline]] void string(const VyrTypeEntry& type, const std::uint8_t* at);
    void bitsInInteger(const VyrTypeEntry& type, const std::uint8_t* at);

    void octets(const VyrTypeEntry& type, Octets contents);
    void bits(const VyrTypeEntry& type, const std::uint8_t* contents, std::uint64_t count);
    [[gnu::noinline]] void longBits(const VyrTypeEntry& type, const std::uint8_t* contents, std::uint64_t count);
    void checkCharacters(const VyrTypeEntry& type, Octets text);

    // The data of a string in one piece, there or in a marked object.
    Piece dataOf(const VyrTypeEntry& type, const std::uint8_t* at, Form form);
    // Reports a length that the type does not allow, or has no room for. A NUL takes room as well.
    void checkLength(const VyrTypeEntry& type, std::uint64_t length, bool hasNul = false)
    {
        if (type.bound >= 0 && length + hasNul > static_cast<std::uint64_t>(type.bound)) reportLength(type, length);
    }
    [[gnu::noinline]] void reportLength(const VyrTypeEntry& type, std::uint64_t length);

    [[gnu::noinline]] void longString(const VyrTypeEntry& type, const std::uint8_t* at);
    void wideString(const VyrTypeEntry& type, const std::uint8_t* at);
    void markedObject(const VyrTypeEntry& type, const Piece& object);
    Octets joined(const Value& string, std::uint64_t length);
    std::uint64_t usedBits(const Value& string);

    // pour(out) puts the contents octets. units: octets or bits.
    template <class Pour>
    [[gnu::noinline]] void pourString(const VyrTypeEntry& type, bool isBits, std::uint64_t units, Pour pour);
    template <class Out>
    void pourOctets(Out& out, const Piece& piece, std::uint64_t count);
    template <class Out>
    void pourBits(Out& out, const Piece& piece, std::uint64_t count);
    std::uint8_t octetAt(const Piece& piece, std::uint64_t index);

    // ---- Encodings ----

    void any(const VyrTypeEntry& type, const std::uint8_t* at);
    void anyList(const VyrTypeEntry& type, const std::uint8_t* at);
    void openType(const VyrTypeEntry& type, const std::uint8_t* at);
    void boundOpenType(const VyrTypeEntry& type, const std::uint8_t* at);
    void containing(const VyrTypeEntry& type, const std::uint8_t* at);
    const VyrTypeEntry& contentsType(int pdu);
    StoredIdentifier readIdentifier(const StoredEncoding& encoding);
    [[gnu::noinline]] void unknownAdditions(const VyrTypeEntry& type, const std::uint8_t* place, bool isSorted);
    void unknownAlternative(const Value& holder);
    void keptEncoding(const Value& encoding);
    Value keptIn(const Value& holder);
    void reportEmpty();
    void clearFrame();

    // ---- Traces ----

    void traced(const VyrTypeEntry& type, const std::uint8_t* at);
    void tracedHolder(const VyrTypeEntry& type, const std::uint8_t* at, Tags tags);
    void tracedLeaf(const VyrTypeEntry& type, const std::uint8_t* at, Tags tags);
    bool isInSegments(const Value& string, std::int64_t length) const;
    void traceKept(const VyrTypeEntry& type, Octets encoding);

    Writer<order> out_;
    VyrGlobal& world_;
    const VyrControlTable& table_;
    const std::uint16_t* const tags_;
    const VyrTypeEntry* const types_;
    const Kinds& kinds_;
    const Rules rules_;
    BerTrace* const trace_;
};

} // namespace vyr::ber

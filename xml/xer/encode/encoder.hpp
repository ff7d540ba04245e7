// The XER and CXER encoder. xer.hpp shows the format.
//
// A type routine gets a frame that tells type, value and element name, and writes the whole element:
//
//     void _vyr_ex_utc_time(VyrXerEncFrame* frame)
//     {
//         frame->writeElement([&] { writeTime(frame->out, ...); });
//     }
//
// The routine of a constructed type makes one frame for all its parts, and writes each with writePart.
#pragma once

#include <cstdint>
#include <cstring>
#include <optional>

#include "coder/trace/record.hpp"
#include "core/base/errors.hpp"
#include "core/model/pieces.hpp"
#include "xml/text/char_text.hpp"
#include "xml/text/type_names.hpp"
#include "xml/text/writer.hpp"
#include "xml/xer/encode/plan.hpp"

namespace vyr::xer::encode {

class Encoder : public XmlWriter
{
public:
    Encoder(VyrGlobal& world, OutputBlocks& blocks, std::uint32_t flags)
        : XmlWriter{world, blocks, world.encRules == VYR_CXER ? flags | COMPACT_XER_ENCODING : flags},
          isCanonical{world.encRules == VYR_CXER},
          isTracing{has(DEBUGPDU)},
          hasFastPaths{isCompact() && !isTracing},
          style{.referencesOctets = !isCanonical, .referencesWide = !isCompact(), .referencesCr = !isCanonical},
          types_{typesOf(world)}
    {
    }

    const Type& typeOf(const VyrTypeEntry& entry) const { return types_[&entry - world_.walkTable->types]; }

    // All three write nothing for an empty name.
    void open(const Name& name)
    {
        if (!name.isShort() || !hasReserve()) [[unlikely]]
            return putTag("<", name, ">");
        std::uint8_t* const at = take(name.text.size() + 2);
        at[0] = '<';
        std::memcpy(at + 1, name.endTag.data() + 2, name.endTag.size() - 2);
    }
    void close(const Name& name)
    {
        if (!name.isShort() || !hasReserve()) [[unlikely]]
            return putTag("</", name, ">");
        std::memcpy(take(name.text.size() + 3), name.endTag.data(), name.endTag.size());
    }
    void empty(const Name& name) { putTag("<", name, "/>"); }

    // Where a user function finds the last value of a type, by the number in the type's attribute. nullptr: there is no such.
    const void** context(std::uintptr_t number);

    const bool isCanonical;
    const bool isTracing;
    const bool hasFastPaths; // no lines to lay out, nothing to trace
    const CharacterStyle style;

private:
    void putTag(std::string_view before, const Name& name, std::string_view after);

    const Type* types_;
    const void** contexts_ = nullptr;
};

} // namespace vyr::xer::encode

struct VyrXerEncFrame
{
    vyr::Value value() const { return {out.world(), type->entry(), at}; }

    template <class Content>
    void writeElement(Content&& content) const
    {
        out.open(*name);
        content();
        out.close(*name);
    }
    void writeEmpty() const { out.empty(*name); }

    vyr::xer::encode::Encoder& out;
    const vyr::xer::encode::Type* type;
    const vyr::xer::encode::Name* name;
    const std::uint8_t* at; // the value itself, never a pointer to it
};

namespace vyr::xer::encode {

using Element = VyrXerEncFrame;

// ---- Parts: element.cpp ----

enum class Start : std::uint8_t
{
    sameLine,
    newLine // one level deeper; the writer of the enclosing end tag starts a new line
};

// The value in a place that holds it or the pointer to it. A NULL pointer ends the call.
inline const std::uint8_t* valueInPlace(Encoder& out, const Type& type, const std::uint8_t* place)
{
    if (!type.isPointer) return place;
    const void* const value = memory::readHandlePart(out.world(), place, loadPointer(place), type.plan->size);
    if (!value) raise(out.world(), Row::nullInInput);
    return static_cast<const std::uint8_t*>(value);
}

void writeLaidOut(Element& part, Start start);

// The part's frame for messages must be the innermost.
inline void writePart(Element& part, Start start)
{
    if (part.out.hasFastPaths) return part.type->write(&part);
    writeLaidOut(part, start);
}

// What a type is called as an item of a list and inside a CONTAINING value: the application may have given another name.
const Name& itemName(VyrGlobal& world, const Type& type, std::optional<Name>& room);

void writeNull(Element* element);

// ---- Lengths ----

[[gnu::cold]] void checkLongerThanLimit(Encoder& out, const Type& type, std::uint64_t length);

inline void checkLength(Encoder& out, const Type& type, std::uint64_t length)
{
    if (length > type.limit) [[unlikely]]
        checkLongerThanLimit(out, type, length);
}

// The data of a string, whose length is checked. A NULL pointer counts as the empty string.
inline Piece dataOf(const Element& string, Form form)
{
    const Piece piece = onlyPiece(string.value(), form);
    if (piece.units != piece.length) [[unlikely]] {
        if (piece.missing()) return {};
        if (!piece.data) raiseNoOctets(string.out.world(), piece.object);
    }
    checkLength(string.out, *string.type, piece.length);
    return piece;
}
inline Piece countedData(const Element& string)
{
    return string.type->plan->form == Form::pointer ? dataOf(string, Form::pointer) : dataOf(string, Form::varying);
}

// ---- strings.cpp: whole elements, whatever the frame's value holds ----

void writeOctetString(const Element& string, Octets octets);
void writeBitString(const Element& string, const std::uint8_t* bits, std::uint64_t count);
std::uint64_t sentBits(const Element& string, const std::uint8_t* bits, std::uint64_t count); // how many that writes

// ---- stored.cpp: unknown extensions of a type. holder: the component or alternative that keeps them ----

void writeUnknownAdditions(const Type& type, const Element& holder);
void writeUnknownAlternative(const Type& type, const Element& holder, Start start);

// ---- user_functions.cpp ----

void writeWithAttributes(Element* element);
void noteAbsent(Encoder& out, const Component& component);

// ---- trace.cpp: only while Encoder::isTracing ----

// Writes the element and prints its record.
void writeTraced(Element& element);

// The record of a constructed value. Those of its parts follow one level deeper.
void traceParts(const Element& whole, TraceRecord::About about, std::uint64_t number);

// The record of stored or user-made text.
void traceText(const Element& element, TraceRecord::About about, std::string_view text);

// The record of an OCTET STRING or BIT STRING that holds a value's encoding.
void traceString(const Element& string, const std::uint8_t* data, std::uint64_t length);

} // namespace vyr::xer::encode

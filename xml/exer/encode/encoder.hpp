// The E-XER encoder (X.693 clauses 8 and 16 to 39): its state, the frame that a type routine gets, and what they all share.
//
//     <s:order xmlns:s="urn:shop" id="7">     writeElement: line break, start tag, the type's routine, end tag
//       <codes>1 2 3</codes>                  a routine writes content only; for a part with an element of its own it calls
//       <note xsi:nil="true"/>                writeElement, for an attribute value or an item of a LIST writeContent
//     </s:order>
//
// The start tag (start_tag.cpp) looks ahead into the value: it writes the attributes, declares namespaces, and finds out
// whether there is content at all (emptiness.cpp). The routine of the type's kind may hand on to a variant that the
// instructions select.
#pragma once

#include <algorithm>
#include <optional>
#include <utility>

#include "coder/encode/encode_call.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "xml/exer/encode/namespaces.hpp"

namespace vyr::exer::encode {

class Encoder
{
public:
    explicit Encoder(EncodeCall& call)
        : world{call.world},
          flags{call.flags},
          table{*exerTableOf(world)},
          types{typesOf(world)},
          variants{world.block->exerEncVariants},
          out{world, call.blocks, call.flags},
          namespaces{world, out},
          attributeNames{world}
    {
    }

    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }
    bool isChecking() const { return !has(NOCONSTRAIN); }
    [[noreturn]] void fail(Row row, Detail detail = {}) const { raise(world, row, detail); }
    [[noreturn]] void failWith(Row row, std::string_view text) const; // shows its first 128 octets

    // Follows the pointer of a type that is held through one.
    const std::uint8_t* valueAt(const Type& type, const std::uint8_t* place) const
    {
        if (!type.isPointer) return place;
        const std::uint8_t* const at = valueIn(world, *type.entry, place).at;
        if (!at) fail(Row::nullInInput);
        return at;
    }

    VyrGlobal& world;
    const std::uint32_t flags;
    const VyrExerTable& table;
    const Types& types;
    const VyrRoutine* const variants;
    XmlWriter out;
    Namespaces namespaces;

    // Those of the open start tag, when a value names some of them.
    NameStack attributeNames;
    bool tracksAttributes = false;
};

// Where a value stands.
enum Context : unsigned
{
    inAttribute = 0x1,     // between the quotes
    inList = 0x2,          // an item of a LIST
    inMixedContent = 0x4,  // anywhere below EMBED-VALUES, where white space would become text
    inSharedElement = 0x8, // character data in the element of a SEQUENCE or union
    isEmbeddedText = 0x10,
    isAnyAttribute = 0x20, // an item of ANY-ATTRIBUTES
    isListElement = 0x40
};

class EmbeddedValues;
class ComponentOrder;

// Octets, characters or bits that the routine of a kind hands to its variant.
struct Item
{
    Octets octets() const { return {data, count}; }
    std::string_view text() const { return {reinterpret_cast<const char*>(data), count}; }

    const std::uint8_t* data;
    std::size_t count;
};

} // namespace vyr::exer::encode

struct VyrExerEncFrame
{
    using Type = vyr::exer::encode::Type;

    VyrExerEncFrame(vyr::exer::encode::Encoder& encoder, const Type& type, const std::uint8_t* at)
        : encoder{encoder}, type{type}, at{at}
    {
    }

    // A part of the parent's value. place: holds it, or the pointer to it.
    VyrExerEncFrame(const VyrExerEncFrame& parent, const Type& type, const std::uint8_t* place, unsigned context)
        : encoder{parent.encoder}, type{type}, at{encoder.valueAt(type, place)}, parent{&parent}, context{context}
    {
    }

    vyr::Value value() const { return {encoder.world, *type.entry, at}; }
    vyr::exer::Info info() const { return type.info; }
    bool stands(unsigned where) const { return (context & where) != 0; }
    std::size_t endTagLength() const
    {
        return name.empty() || type.isDeferred ? 0 : encoder.namespaces.ofElement(nsIndex).prefix.length() + name.size() + 3;
    }

    vyr::exer::encode::Encoder& encoder;
    const Type& type;
    const std::uint8_t* at;
    const VyrExerEncFrame* parent = nullptr;
    unsigned context = 0;
    bool hasChildElements = false; // so its end tag goes on a new line
    bool isBlank = false;          // empty, but one space tells it from the DEFAULT-FOR-EMPTY value
    std::uint16_t nsIndex = type.nsIndex;
    std::string_view name;                                 // of its element; empty: it has none
    vyr::exer::encode::Item item;                          // set by the routine of the kind
    vyr::exer::encode::EmbeddedValues* embedded = nullptr; // the texts that follow the elements at this level
    vyr::exer::encode::ComponentOrder* order = nullptr;    // USE-ORDER of the parent, for the component of USE-NIL
};

namespace vyr::exer::encode {

using ValueFrame = VyrExerEncFrame;

inline void callVariant(ValueFrame& frame, int slot) { reinterpret_cast<Routine>(frame.encoder.variants[slot])(&frame); }

// For an attribute value or an item of a LIST.
inline void writeContent(ValueFrame& frame)
{
    if (frame.info().is(VYR_EXER_USE_QNAME)) return callVariant(frame, VYR_EXER_VARIANT_QNAME);
    frame.type.write(&frame);
}

inline bool mayBreakLines(const ValueFrame& frame) { return !frame.encoder.out.isCompact() && !frame.stands(inMixedContent); }

// An item without an element of its own, for which its list has nevertheless begun a line.
inline bool isBareItem(const ValueFrame& frame)
{
    return frame.name.empty() && frame.parent && frame.parent->info().has(VYR_EXER_TAGGED_ITEMS) &&
           !frame.info().is(VYR_EXER_UNTAGGED);
}

// Whether the bound of a string or list counts also where memory would hold more.
inline bool checksSize(const VyrTypeEntry& entry, bool isChecking)
{
    constexpr unsigned bounded = VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE;
    return (entry.flags & (bounded | VYR_TYPE_EXTENSIBLE)) == bounded && entry.bound >= 0 && isChecking;
}
inline bool checksSize(const ValueFrame& frame) { return checksSize(*frame.type.entry, frame.encoder.isChecking()); }

// There is no markup between quotes, nor among the words of a LIST.
inline void checkMarkupFits(const ValueFrame& frame)
{
    if (frame.stands(inAttribute | inList)) frame.encoder.fail(Row::xmlBadStringCharacter, '<');
}

// ---- start_tag.cpp ----

// Writes from after the name up to the closing bracket, without it. Returns whether there is no content to write.
bool writeAttributes(ValueFrame& frame);

// Up to the "=". Declares the namespace, and refuses a second attribute of that name.
void beginAttribute(Encoder& encoder, const Binding& binding, std::string_view uri, std::string_view localName);

// ---- element_count.cpp ----

// How many elements the parts of a SEQUENCE or SET add to the one that they stand in. nullopt: only writing them tells.
std::optional<std::uint64_t> countElements(const ValueFrame& whole);

// ---- emptiness.cpp ----

inline ValueFrame partOf(const ValueFrame& whole, const Component& component)
{
    return {whole, *component.type, whole.at + component.plan->offset, 0};
}

// The component goes between the tags.
bool isContent(const ValueFrame& whole, std::size_t index);

// The value has no content.
bool isEmpty(VyrGlobal& world, const Type& type, const std::uint8_t* at);

// An UNTAGGED part adds nothing to the element that it stands in.
bool addsNoContent(const ValueFrame& frame);

// It equals its DEFAULT-FOR-EMPTY value; without one, it is empty. Of a SEQUENCE only the content counts.
bool isDefaultForEmpty(const ValueFrame& frame);

// Whether the content is left out, since it is empty or the default. Sets isBlank, and refuses what must not be empty.
bool settleEmptiness(ValueFrame& frame);
inline bool omitsContent(ValueFrame& frame)
{
    return !(frame.type.isNeverEmpty && !frame.info()->extra) && settleEmptiness(frame);
}

// The value writes nothing, and a decoder takes a single space for the same.
bool mayBeBlank(const ValueFrame& frame);

// ---- sequence.cpp ----

// The embedded values and the order.
inline std::size_t leadingComponents(const Type& sequence)
{
    return std::size_t{sequence.info.is(VYR_EXER_EMBED_VALUES)} + sequence.info.is(VYR_EXER_USE_ORDER);
}

void writeNextText(EmbeddedValues& embedded);
bool lacksElements(const EmbeddedValues& embedded); // so DEFAULT components are written
void checkAdditions(ValueFrame& frame);

// ---- choice.cpp ----

// nullptr when the selector names none.
inline const Component* findAlternative(const Type& choice, const std::uint8_t* at)
{
    const std::uint64_t index = loadUnsigned(at, choice.plan->lengthWidth) - 1;
    const bool exists = index < choice.components.size() && !choice.components[index].plan->isRemoved;
    return exists ? &choice.components[index] : nullptr;
}
const Component& alternativeOf(const ValueFrame& choice);

inline bool isDefaultAlternative(const Type& choice, const Component& alternative)
{
    return alternative.plan->number == choice.info.alternativeAt(0) + 1;
}

// Whether a type attribute may name this alternative of a union.
bool mayIdentify(const VyrGlobal& world, const Type& choice, const Component& alternative);

// ---- lists.cpp ----

// The count of a list that exceeds its bound, else 0. Such a count may be garbage: ask before reading any element.
std::uint64_t excessiveCount(const Type& type, const Value& list, bool isChecking);
void checkCount(const ValueFrame& list);

// ---- strings.cpp ----

// The data of a string in one piece, with its length checked.
Item checkedData(const ValueFrame& frame);
inline Item dataOf(const ValueFrame& frame)
{
    const TypePlan& plan = *frame.type.plan;
    if (plan.form == Form::pointer || plan.form == Form::varying) {
        const VyrTypeEntry& entry = *frame.type.entry;
        const std::uint64_t length = loadUnsigned(frame.at, plan.lengthWidth);
        const std::uint8_t* const place = frame.at + plan.dataOffset;
        const std::uint8_t* const data = plan.form == Form::pointer ? loadPointer(place) : place;
        const bool isAddress = memory::plainHandles(frame.encoder.world) && !(entry.flags & VYR_TYPE_OBJECT_HANDLE);
        if (data && isAddress && length <= std::min<std::uint32_t>(static_cast<std::uint32_t>(entry.bound), INT32_MAX))
            [[likely]]
            return {data, static_cast<std::size_t>(length)};
    } else if (plan.form == Form::text && frame.type.entry->bound < 0) {
        const Piece text = onlyPiece(frame.value(), Form::text);
        if (text.units == text.length) [[likely]]
            return {text.data, static_cast<std::size_t>(text.units)};
    }
    return checkedData(frame);
}

void writeText(const ValueFrame& frame, std::string_view utf8);

// ---- bits_and_octets.cpp ----

// The data in the frame's item as its BIT STRING or OCTET STRING.
void writeBitsOrOctets(ValueFrame& frame);

// ---- qname.cpp ----

// In the open start tag.
void declareQNames(const ValueFrame& frame);

// ---- kept_xml.cpp ----

// Unknown extensions. holder: the last addition or alternative. The first function returns whether there are elements too.
bool writeKeptAttributes(const ValueFrame& holder);
bool writeKeptElements(const ValueFrame& holder);
void writeKeptAlternative(const ValueFrame& holder);
std::uint64_t countKeptElements(const ValueFrame& holder);

// Whether a decoder may take the element for a known component or alternative. XML decoders keep none that is, and declare the
// namespaces of what they keep. But a sender of other rules can choose its octets.
bool isNamedLikeAComponent(const ValueFrame& whole, std::string_view element);

// ---- open_types.cpp ----

inline bool hasEncoding(const OpenTypeParts& parts) { return parts.encoding && parts.length != 0; }

// Whether a deferred alternative of USE-TYPE holds the element of its CHOICE, as decoders keep it. Without VYR_CHECK_STORED_XML
// it may also hold what stands in that element; anything else is refused.
bool isStoredWhole(const ValueFrame& choice, const Component& alternative);

// A CONTAINING value whose decoded form becomes part of this document.
bool isWrittenInline(VyrGlobal& world, const Type& containing, const std::uint8_t* at);

} // namespace vyr::exer::encode

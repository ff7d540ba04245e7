// The E-XER encoder's part of the plan: each type with its record of the E-XER table, its routine, and what follows from both.
#pragma once

#include <span>
#include <string_view>

#include "core/table/plan.hpp"
#include "vyr/exer_encoder.h"
#include "xml/exer/type_info.hpp"

namespace vyr::exer::encode {

using Routine = void (*)(VyrExerEncFrame*);

// Names in the plan are padded to this size, so that a short one can be copied with one fixed-size move.
inline constexpr std::size_t nameRoom = 32;

// When a start tag has to look into the value, for attributes or to learn that there is no content.
enum class Look : std::uint8_t
{
    never,
    ifFirstOctetIsZero, // that of a length, a text or the pointer to a first node
    forAttributes,      // and for nothing else: there is always content
    always
};

struct Type;

struct Component
{
    bool isSent(const std::uint8_t* value) const
    {
        if (isMandatory) return true;
        return !plan->isRemoved && plan->isPresent(value) && !(mayBeFilledIn && plan->pointsAtDefault(value));
    }

    const ComponentPlan* plan;
    const Type* type;
    std::string_view name;        // of its element or attribute, or in a type attribute
    std::string_view elementName; // empty when it is UNTAGGED or ANY-ELEMENT
    bool isMandatory;
    bool isAttribute;
    bool isAlwaysContent; // mandatory, and with no role in the start tag
    bool mayBeFilledIn;   // an addition that a decoder points at its DEFAULT although its group was absent
};

struct Type
{
    const TypePlan* plan;
    const VyrTypeEntry* entry;
    Info info;
    Routine write;             // the content
    std::string_view name;     // of an element that no identifier names
    std::string_view rootName; // of the element of a PDU
    std::uint16_t nsIndex;
    Look look;
    bool isOrdinary; // its element is just tags around content: no comments, no default, no XML that the value holds
    bool isPointer;
    bool isNeverEmpty;
    bool isDeferred;     // an open type bound to a PDU: what it holds brings the tags
    bool usesNamespaces; // a value or a part of it may change what the root element declares
    bool holdsQNames;    // in the character data of its own element

    // SET, SEQUENCE, CHOICE.
    std::span<const Component> components;
    std::uint32_t startTagEnd; // no component from here on adds to the start tag

    // SET OF, SEQUENCE OF.
    const Type* element;
    const VyrFieldEntry* itemField; // has the identifier of the items, if there is one
    std::string_view itemName;      // empty: the items have no element around them
    bool hasItemsOnOwnLines;
    bool mayRenameItems;
};

struct Types
{
    const Type& of(const VyrTypeEntry& entry) const { return byIndex[plan->of(entry).index]; }

    // A root value has the record at its PDU number.
    const Type& ofPdu(const VyrTypeEntry& entry, int pdu) const
    {
        return of(entry).plan->index == static_cast<std::uint32_t>(pdu) ? of(entry) : byPdu[static_cast<std::size_t>(pdu - 1)];
    }

    const Plan* plan;
    std::span<const Type> byIndex, byPdu;
};

const Types& typesOf(VyrGlobal& world);

// The component that a SEQUENCE writes without an element, because it is UNTAGGED or that of USE-NIL.
inline bool isInParentsElement(const Type& sequence, std::size_t index)
{
    const Info info = sequence.components[index].type->info;
    return !info.is(VYR_EXER_ATTRIBUTE) && (info.is(VYR_EXER_UNTAGGED) || index == sequence.info.nilIndex());
}

inline bool namesByType(const Type& choice) { return choice.info.is(VYR_EXER_USE_TYPE, VYR_EXER_USE_UNION); }

} // namespace vyr::exer::encode

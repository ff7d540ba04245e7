// The E-XER decoder's part of the plan: each type with its routine, its encoding instructions and its names.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string_view>

#include "core/table/plan.hpp"
#include "vyr/exer_decoder.h"
#include "xml/exer/type_info.hpp"

namespace vyr::exer::decode {

using exer::Info;
using exer::none;
using Routine = void (*)(VyrExerDecFrame*);

struct Component;

// What an element that the schema doesn't know may be at the beginning of a value without an element of its own. If it may be
// several, the last one counts. See ownerOf.
enum class Unknown : std::uint8_t
{
    refused,
    optional,   // part of a component that may be absent
    extension,  // of the value, or of one in it
    alternative // of a CHOICE, or identifier of an ENUMERATED, that must come
};

struct Type
{
    const VyrTypeEntry& entry() const { return *plan->entry; }
    std::span<const Component> components() const;

    // Whether a child element may belong to the component: it is no attribute, and no list that the decoder fills itself.
    bool takesElements(std::size_t index) const;

    // Whether the elements of a structure come in the order of its components.
    bool isInOrder() const { return plan->entry->kind != VYR_KIND_SET && orderIndex == none; }

    // Of an extensible SEQUENCE: the component before which newer versions put theirs.
    std::size_t insertionPoint() const;

    Routine read;
    const TypePlan* plan;
    Info info;
    const char* namespaceName; // of its element or attribute, at the address that the scanner delivers
    const Component* firstComponent;
    const Component* holder;     // of unknown extensions; nullptr: they are dropped
    const Type* element;         // of a list
    std::string_view itemName;   // of a list: what the elements of its items are called
    std::uint16_t embeddedIndex; // the components of EMBED-VALUES and USE-ORDER, or none
    std::uint16_t orderIndex;

    bool hasElement;    // it is not UNTAGGED
    bool readsStartTag; // its routine wants the scanner still at the start tag, where the element's own namespaces are in force
    bool isConstructed; // SET, SEQUENCE, CHOICE or a list
    bool hasDefaultForEmpty;
    Unknown unknown;
};

struct Component
{
    const ComponentPlan* plan;
    const Type* type;
    std::string_view name; // of its element or attribute
    bool isElement;        // no attribute, not removed, and not the holder
    bool isNamed;          // the name alone tells its element: it is neither UNTAGGED nor ANY-ELEMENT
    bool isMandatory;      // each value of this version has an element of it
    bool isRequired;       // in a SEQUENCE, no element of a later component can come before its own
};

inline std::span<const Component> Type::components() const { return {firstComponent, plan->componentCount}; }

inline bool Type::takesElements(std::size_t index) const
{
    return firstComponent[index].isElement && index != embeddedIndex && index != orderIndex;
}

// Components that aren't elements may stand anywhere.
inline std::size_t Type::insertionPoint() const
{
    const VyrExerSequenceInfo* const sequence = info.sequenceInfo();
    if (!sequence || !sequence->positions || sequence->positions[0].insertionPoint == none) return plan->componentCount;
    std::size_t point = sequence->positions[0].insertionPoint;
    while (point < plan->componentCount && !takesElements(point)) ++point;
    return std::min<std::size_t>(point, plan->componentCount);
}

struct Types
{
    // A root value has its record of the E-XER table at its PDU number, not at its type index.
    const Type& ofPdu(int pdu, const TypePlan& plan) const
    {
        const auto number = static_cast<std::size_t>(pdu);
        return plan.index == number ? byIndex[number] : byPdu[number];
    }

    std::span<const Type> byIndex;
    std::span<const Type> byPdu;
    const char* controlNamespace;           // of the attributes nil and type
    const char* controlCharactersNamespace; // of <bel/> and the like, where they are qualified
};

const Types& typesOf(VyrGlobal& world);

} // namespace vyr::exer::decode

// The XER encoder's part of the plan: for each type its routine and its limits, and every element name as a ready-made tag.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "core/table/plan.hpp"
#include "vyr/xer_encoder.h"

namespace vyr::xer::encode {

using Routine = void (*)(VyrXerEncFrame*);

// The name of an element. It is empty for a value without tags of its own: a BOOLEAN, ENUMERATED or CHOICE in a list.
struct Name
{
    Name() = default;
    explicit Name(std::string_view name);

    // Whether endTag holds the tag.
    bool isShort() const { return text.size() - 1 < endTag.size() - 3; }
    std::size_t endTagLength() const { return text.empty() ? 0 : text.size() + 3; }

    std::string_view text;
    std::array<char, 32> endTag{}; // "</name>", copied whole whatever its length
};

struct Component;

struct Type
{
    const VyrTypeEntry& entry() const { return *plan->entry; }
    std::span<const Component> components() const;

    Routine write;       // writes the whole element: writeByKind, unless the name string's attributes ask for more
    Routine writeByKind; // as linked
    const TypePlan* plan;
    const Component* firstComponent;
    const Type* element;
    const VyrFieldEntry* elementField; // names the elements of a list, or nullptr
    std::uint64_t room;                // strings, lists: the greatest length that the memory holds
    std::uint64_t limit;               // the same, or less where the size constraint is enforced
    std::uint64_t fewestBits;          // named bits have zeros at the end up to here
    bool isPointer;
    bool isUtf8;       // character strings: UTF8String and IRIs
    bool isClockTime;  // character strings: UTCTime and GeneralizedTime
    bool hasMandatory; // among its components, so no value is empty
    bool hasAdditions;
    bool mayRenameElements; // see itemName
    Name name;              // of the element of a PDU
    Name elementName;       // of the elements of a list
};

struct Component
{
    const ComponentPlan* plan;
    const Type* type;
    std::uint32_t offset;
    bool isMandatory;
    Name name;
};

inline std::span<const Component> Type::components() const { return {firstComponent, plan->componentCount}; }

// By type index.
const Type* typesOf(VyrGlobal& world);

} // namespace vyr::xer::encode

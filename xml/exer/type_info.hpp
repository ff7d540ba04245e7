// What the E-XER table says of a type, ready to use for the encoder and the decoder.
//
//     const Info info = infoOf(table, field.type);
//     if (info.is(VYR_EXER_ATTRIBUTE)) ...
//     if (info.has(VYR_EXER_OWN_NAME)) ...
//     if (const void* value = info.extra().defaultForEmpty) ...
#pragma once

#include <cstdint>
#include <span>

#include "core/table/fields.hpp"
#include "vyr/exer_table.h"
#include "vyr/world_block.h"

namespace vyr::exer {

inline constexpr std::uint16_t none = VYR_EXER_NONE;

// Two separate enumerations, so that a flag of one word can't be tested in the other.
class Info
{
public:
    constexpr Info() = default; // of a type without instructions
    constexpr Info(const VyrExerTypeInfo& record) : record_{&record} {}

    const VyrExerTypeInfo* operator->() const { return record_; }

    // Whether any of them is set.
    template <std::same_as<VyrExerInstructions>... More>
    bool is(VyrExerInstructions first, More... more) const
    {
        return (record_->flags0 & (static_cast<std::uint32_t>(first) | ... | more)) != 0;
    }
    template <std::same_as<VyrExerTypeFlags>... More>
    bool has(VyrExerTypeFlags first, More... more) const
    {
        return (record_->flags1 & (static_cast<std::uint32_t>(first) | ... | more)) != 0;
    }

    // An empty record when the type has none.
    const VyrExerTypeExtra& extra() const { return record_->extra ? *record_->extra : noExtra; }

    // Identifiers are character data, not empty elements (X.693 26.2, 31).
    bool namesAreText() const { return is(VYR_EXER_MODIFIED_ENCODINGS) || has(VYR_EXER_TEXT); }

    // By the role of the type; each may be nullptr.
    const VyrExerNamedValues* namedValues() const { return role<VyrExerNamedValues>(); }
    const VyrExerRestriction* restriction() const { return role<VyrExerRestriction>(); }
    const VyrExerSequenceInfo* sequenceInfo() const { return role<VyrExerSequenceInfo>(); }
    const VyrExerSetInfo* setInfo() const { return role<VyrExerSetInfo>(); }
    const VyrExerChoiceInfo* choiceInfo() const { return role<VyrExerChoiceInfo>(); }
    const VyrExerListInfo* listInfo() const { return role<VyrExerListInfo>(); }

    // ---- Components with a role in a SEQUENCE, from 0; none when the instruction is not there ----

    std::uint16_t nilIndex() const { return is(VYR_EXER_USE_NIL) ? extra().nilIndex : none; }
    std::uint16_t anyAttributesIndex() const { return has(VYR_EXER_HAS_ANY_ATTRIBUTES) ? extra().anyAttrIndex : none; }

    // That of USE-NIL, or the UNTAGGED one that is the element's character content.
    std::uint16_t contentIndex() const
    {
        return is(VYR_EXER_USE_NIL) || has(VYR_EXER_CONTENT_COMPONENT) ? extra().nilIndex : none;
    }

    std::uint16_t orderIndex() const
    {
        if (!is(VYR_EXER_USE_ORDER)) return none;
        return orderValues() ? orderValues()->orderIndex : std::uint16_t{is(VYR_EXER_EMBED_VALUES)};
    }

    // nullptr: the values of the order count the components after it.
    const VyrExerComponentList* orderValues() const { return has(VYR_EXER_ORDER_LEADS) ? nullptr : extra().components; }

    // ---- Alternatives under USE-TYPE and USE-UNION, from 0 ----

    // In the order in which a decoder tries them. That at position 0 needs no type attribute.
    std::uint32_t alternativeAt(std::uint32_t position) const
    {
        return has(VYR_EXER_ALTERNATIVE_ORDER) && extra().defaultAlt ? extra().defaultAlt[position] : position;
    }

    bool mayCarryTypeAttribute(std::uint32_t alternative) const
    {
        const VyrExerComponentList* const listed = extra().components;
        if (!listed) return !has(VYR_EXER_NO_TYPE_ATTRIBUTE);
        for (const std::uint16_t index : std::span{listed->indexes, listed->count})
            if (index == alternative) return true;
        return false;
    }

private:
    static constexpr VyrExerTypeInfo plain{.nsIndex = none};
    static constexpr VyrExerTypeExtra noExtra{.nilIndex = none, .anyAttrIndex = none};

    template <class Record>
    const Record* role() const
    {
        return static_cast<const Record*>(record_->namedValues);
    }

    const VyrExerTypeInfo* record_ = &plain;
};

// index: of a type, or the PDU number for a root value.
inline Info infoOf(const VyrExerTable& table, std::size_t index) { return table.records[index]; }

// nullptr until E-XER is linked.
inline const VyrExerTable* exerTableOf(const VyrGlobal& world)
{
    return world.block ? static_cast<const VyrExerTable*>(world.block->exerTable) : nullptr;
}

// The world's own entries once the program has set a prefix, else the table's. Their names are the table's in both.
inline std::span<const VyrExerNamespace> namespacesOf(const VyrGlobal& world)
{
    const VyrExerTable& table = *exerTableOf(world);
    const auto* const own = static_cast<const VyrExerNamespace*>(world.block->namespaces);
    return {own ? own : table.namespaces, static_cast<std::size_t>(table.nsCount)};
}

// For nsIndex, controlNs and rootNs; nullptr when they name none.
inline const char* namespaceName(const VyrExerTable& table, std::uint16_t index)
{
    return index < table.nsCount ? table.namespaces[index].name : nullptr;
}

} // namespace vyr::exer

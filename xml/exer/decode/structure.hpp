// What SEQUENCE and SET have in common: the attributes, reading one component, and what is left to do at the end.
//
//     if (!begin()) return false;
//     if (hasChildren_) { ... finds the component of each child element, and calls readComponent ... }
//     return finish();
//
// Functions marked [[nodiscard]] answer false when the value is a candidate that does not fit. Then it is left at once: see
// ValueFrame::fits.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>

#include "coder/decode/kept_additions.hpp"
#include "coder/decode/nesting.hpp"
#include "core/call/frame.hpp"
#include "xml/exer/decode/match.hpp"
#include "xml/exer/decode/owner.hpp"
#include "xml/exer/decode/parts.hpp"

namespace vyr::exer::decode {

class Structure
{
protected:
    explicit Structure(ValueFrame& frame);

    // Reads the attributes, and content that is one component as a whole.
    [[nodiscard]] bool begin();
    [[nodiscard]] bool finish();

    // Skips white space, to a child or the end of the content. Text is refused.
    [[nodiscard]] bool passSpace() const
    {
        if (scanner_.isTag()) return true;
        scanner_.skipSpace();
        return !scanner_.isCharacter() || frame_.refuse(Row::xmlTagExpected);
    }

    // At the component's first start tag.
    [[nodiscard, gnu::always_inline]] bool readComponent(std::size_t index)
    {
        const Component& component = enter(index);
        if (!component.type->hasElement) frame_.part = index;
        if (!readPart(frame_, *component.type, value_ + component.plan->offset)) return false;
        completeChild(index);
        return true;
    }

    // The same in an attempt. False: it does not fit, and the next candidate may be tried.
    bool tryComponent(std::size_t index);

    // next: the first component that may come, in a SEQUENCE.
    Owner ownerOfChild(std::size_t next = 0) const { return ownerOf(frame_, next, seen_); }

    // The pending element is an unknown extension: keeps or drops it.
    void passUnknown();

    // The pending element is neither a component nor an extension of this value. If it is misplaced, the value around an
    // UNTAGGED one finds that too, after this one's missing components have been reported.
    [[nodiscard]] bool endAtChild(const Owner& owner)
    {
        const bool mayEnd = frame_.has(isGuessed) || (!type_.hasElement && !frame_.isCandidate);
        return owner.what == Owner::endsValue || mayEnd || refuseChild();
    }

    [[nodiscard]] bool readFromEmptyContent(std::size_t index);

    // Like ValueFrame::refuse: false, or an error that names the pending element or the component.
    [[nodiscard, gnu::cold]] bool refuseChild();
    [[nodiscard, gnu::cold]] bool refuse(Row row, std::size_t index);

    bool isSeen(std::size_t index) const { return seen_[index] != 0; }
    bool isOpen(std::size_t index) const { return !isSeen(index) && type_.takesElements(index); }
    bool isMissing(std::size_t index) const;

    bool skipsUnknown() const { return decoder_.has(VYR_SKIP_UNKNOWN_XML); }

    ValueFrame& frame_;
    Decoder& decoder_;
    xml::Scanner& scanner_;
    const Type& type_;
    const std::span<const Component> components_;
    bool hasChildren_ = false; // child elements are for the derived reader to match

private:
    const Component& enter(std::size_t index)
    {
        const Component& component = components_[index];
        part_.enter(*component.plan);
        if (component.plan->isRemoved) [[unlikely]]
            scanner_.fail(Row::removedFieldValue);
        return component;
    }
    void complete(std::size_t index)
    {
        const ComponentPlan& component = *components_[index].plan;
        seen_[index] = 1;
        component.markPresent(value_);
        noteComponent(decoder_.builder, component, value_ + component.offset);
        part_.name(component.field, -std::int64_t{component.number});
    }
    void completeChild(std::size_t index)
    {
        complete(index);
        passPart(frame_, *components_[index].type);
        if (frame_.order) frame_.order->add(decoder_, static_cast<std::uint32_t>(index));
    }
    void completeList(CollectedList& list);
    void keepUnknown(std::string_view text);

    void beginLists();
    bool takeDefault(std::size_t content);
    [[nodiscard]] bool readContent(std::size_t index);
    [[nodiscard]] bool requireComponents();
    [[nodiscard]] bool require(std::size_t index, Row row);

    // attributes.cpp
    [[nodiscard]] bool readAttributes(xml::Tag& tag);
    std::size_t findAttribute(const xml::Name& name) const;
    [[nodiscard]] bool readNil(xml::Attribute& attribute);
    [[nodiscard]] bool readAttribute(std::size_t index, const xml::Attribute& attribute);
    [[nodiscard]] bool passUnknown(xml::Attribute& attribute);

    const NestedStructure nested_;
    const Target target_;
    std::uint8_t* const value_;
    const RelationScope scope_;
    Frame part_;

    std::array<std::uint8_t, 32> fewSeen_{};
    Scratch manySeen_;
    std::uint8_t* const seen_; // one octet for each component
    bool isNil_ = false;
    bool hasUnknown_ = false;   // the sender knows a newer version
    std::uint32_t skipped_ = 0; // elements, with VYR_SKIP_UNKNOWN_XML

    std::optional<CollectedList> embedded_;
    std::optional<CollectedList> orderList_;
    std::optional<Order> order_;
    std::optional<KeptAdditions> kept_;
};

void readSequence(ValueFrame& frame);
void readSet(ValueFrame& frame);

} // namespace vyr::exer::decode

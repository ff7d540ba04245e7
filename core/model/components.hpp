// The components of a SET or SEQUENCE and the alternative of a CHOICE, each with its state.
//
//     for (const Component component : Components{value})
//         if (component.present()) walk(component.value());
#pragma once

#include <cstdint>
#include <iterator>

#include "core/model/value.hpp"
#include "core/table/fields.hpp"

namespace vyr {

struct Component
{
    enum class State : std::uint8_t
    {
        present,
        absent,
        removed, // from the ASN.1 specification: there may be memory, but no value
        unknown  // present, and holds the encodings of unknown additions or of an unknown alternative
    };

    VyrGlobal& world;
    const VyrFieldEntry* field; // nullptr: a CHOICE without alternative, or with a selector that names none
    const VyrTypeEntry* type;
    const std::uint8_t* place;
    std::int64_t number; // from 1; the selector of a CHOICE
    State state;

    bool present() const { return state == State::present; }

    // There is memory to copy, compare or free, whatever it means.
    bool hasValue() const { return state == State::present || state == State::unknown; }
    Value value() const { return valueIn(world, *type, place); }
};

// Whether a component that is not removed is there: tested only where the specification lets it be absent.
inline bool isPresent(const Value& structure, const VyrFieldEntry& field)
{
    if ((field.flags & VYR_FIELD_MAY_BE_ABSENT) == 0) return true;
    if (field.presenceBit < 0) return loadPointer(structure.at + field.offset) != nullptr;
    return presenceBit(structure.at, static_cast<unsigned>(field.presenceBit), structure.type.lenWidth);
}

class Components
{
public:
    explicit Components(const Value& structure, Order order = Order::forward)
        : structure_{structure},
          types_{structure.table().types},
          first_{structure.table().fields + structure.type.index},
          unknown_{keepsUnknown(structure.table(), structure.type) ? unknownHolder(structure.table(), structure.type)
                                                                   : nullptr},
          order_{order}
    {
    }

    class Iterator
    {
    public:
        using value_type = Component;
        using difference_type = std::ptrdiff_t;

        Component operator*() const { return components_->at(position_); }
        Iterator& operator++()
        {
            ++position_;
            return *this;
        }
        void operator++(int) { ++position_; }
        friend bool operator==(const Iterator& a, const Iterator& b) { return a.position_ == b.position_; }

    private:
        friend Components;
        const Components* components_ = nullptr;
        std::uint32_t position_ = 0;
    };

    Iterator begin() const { return iterator(0); }
    Iterator end() const { return iterator(structure_ ? structure_.type.count : 0); }

private:
    Iterator iterator(std::uint32_t position) const
    {
        Iterator iterator;
        iterator.components_ = this;
        iterator.position_ = position;
        return iterator;
    }

    Component at(std::uint32_t position) const
    {
        const std::uint32_t index = order_ == Order::forward ? position : structure_.type.count - 1 - position;
        const VyrFieldEntry& field = first_[index];
        const std::uint8_t* const place = structure_.at + field.offset;
        return {structure_.world, &field, &types_[field.type], place, std::int64_t{index} + 1, stateOf(field)};
    }

    Component::State stateOf(const VyrFieldEntry& field) const
    {
        if (isRemoved(field)) return Component::State::removed;
        if (!isPresent(structure_, field)) return Component::State::absent;
        return &field == unknown_ ? Component::State::unknown : Component::State::present;
    }

    Value structure_;
    const VyrTypeEntry* types_;
    const VyrFieldEntry* first_;
    const VyrFieldEntry* unknown_;
    Order order_;
};

// The alternative that a CHOICE holds. Without one, and for a selector that names none, it is absent and has no field.
Component chosenAlternative(const Value& choice);

} // namespace vyr

// The components of a SET or SEQUENCE and the alternative of a CHOICE, each with its state.
//
//     for (const Component component : Components{value})
//         if (component.state == Component::State::present) walk(component.value());
#pragma once

#include <cstdint>
#include <iterator>

#include "core/model/value.hpp"

namespace vyr {

struct Component
{
    enum class State : std::uint8_t
    {
        present,
        absent,
        removed, // from the specification; there may be memory, but no value
        unknown  // holds the encodings of additions that the decoder did not know
    };

    VyrGlobal& world;
    const VyrFieldEntry* field; // nullptr: a CHOICE with no alternative, or a selector that names none
    const VyrTypeEntry* type;
    const std::uint8_t* place;
    State state;

    bool present() const { return state == State::present; }
    Value value() const { return valueIn(world, *type, place); }
    const char* name() const; // plain; nullptr when it has none
};

// The plain name of a component in a table; nullptr when it has none.
const char* fieldName(const VyrControlTable& table, const VyrFieldEntry& field);

// Whether a component is there: tested only where the specification lets it be absent.
bool isPresent(const Value& structure, const VyrFieldEntry& field);

// The component that holds unknown additions; nullptr when the type or the table keeps none.
const VyrFieldEntry* unknownHolder(const VyrControlTable& table, const VyrTypeEntry& type);

class Components
{
public:
    explicit Components(const Value& structure);

    class Iterator
    {
    public:
        using value_type = Component;
        using difference_type = std::ptrdiff_t;

        Component operator*() const;
        Iterator& operator++()
        {
            ++field_;
            return *this;
        }
        void operator++(int) { ++field_; }
        friend bool operator==(const Iterator& a, const Iterator& b) { return a.field_ == b.field_; }

    private:
        friend Components;
        const Components* owner_ = nullptr;
        const VyrFieldEntry* field_ = nullptr;
    };

    Iterator begin() const;
    Iterator end() const;

private:
    Value structure_;
    const VyrFieldEntry* first_;
    const VyrFieldEntry* unknown_;
};

// The alternative that a CHOICE holds: absent for selector 0, absent without a field for a selector beyond the last one.
Component chosenAlternative(const Value& choice);

} // namespace vyr

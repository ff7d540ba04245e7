// Puts decoded elements into a SET OF or SEQUENCE OF, or arcs into an OBJECT IDENTIFIER, in any form.
//
//     PlacedList list{builder, type, place, count};       or PlacedList::unknownCount
//     while (...) read(*type.element, list.next());
//     list.finish();
//
// An array gets its block at once when the count is stated and the call's budget allows it. Otherwise the elements are decoded
// into working memory that grows with them, and move into their block at the end; notes that point into them follow. So a place
// is valid only until the next one is requested. The next such list reuses the working memory.
//
// PlainArray and PlainNodes are used in the same way and keep their state in registers. They are for decoders that know the
// count and choose a routine by the type's form:
//
//     if (!List::admits(builder, type, place, count)) ...    PlacedList instead
#pragma once

#include <cstdint>
#include <optional>

#include "coder/decode/budgets.hpp"
#include "coder/decode/value_builder.hpp"
#include "coder/scratch.hpp"
#include "core/model/list_builder.hpp"

namespace vyr {

// The fast path for an array, in place or behind a pointer, whose count is stated.
class PlainArray
{
public:
    static bool isFormOf(const TypePlan& type) { return type.safeLengths != 0; }

    // For a type of this form. True also draws the array's size from the call's budget.
    static bool admits(ValueBuilder& builder, const TypePlan& type, const std::uint8_t* place, std::uint64_t count)
    {
        return count < type.safeLengths && place && builder.linksDirectly() &&
               (type.form != Form::pointer || mayAllocateAhead(builder.world, count * type.stride));
    }

    [[gnu::always_inline]] PlainArray(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::uint64_t count)
        : builder_{builder}, type_{type}, place_{place}, count_{count}, outer_{builder.block}, next_{place + type.dataOffset}
    {
        if (type.form != Form::pointer || count == 0) return;
        next_ = builder.linkZeroed(next_, static_cast<std::size_t>(count) * type.stride);
        builder.block = {next_, next_};
    }
    ~PlainArray() { builder_.block = outer_; }
    PlainArray(const PlainArray&) = delete;
    PlainArray& operator=(const PlainArray&) = delete;

    std::uint8_t* next() { return std::exchange(next_, next_ + type_.stride); }
    void finish() { storeInteger(place_, type_.lengthWidth, count_); }

private:
    ValueBuilder& builder_;
    const TypePlan& type_;
    std::uint8_t* const place_;
    const std::uint64_t count_;
    const Block outer_;
    std::uint8_t* next_;
};

// The fast path for a singly or doubly linked list without a header.
class PlainNodes
{
public:
    static bool isFormOf(const TypePlan& type)
    {
        return (type.links == Links::single || type.links == Links::both) && !type.isPointer;
    }
    static bool admits(const ValueBuilder& builder, const TypePlan&, const std::uint8_t*, std::uint64_t)
    {
        return builder.linksDirectly();
    }

    PlainNodes(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::uint64_t)
        : builder_{builder}, type_{type}, place_{place}, outer_{builder.block}, last_{place}
    {
    }
    ~PlainNodes() { builder_.block = outer_; }
    PlainNodes(const PlainNodes&) = delete;
    PlainNodes& operator=(const PlainNodes&) = delete;

    [[gnu::always_inline]] std::uint8_t* next()
    {
        last_ = append(builder_, type_, place_, last_);
        builder_.block = {last_, last_};
        return last_ + type_.dataOffset;
    }
    void finish() {}

    // Returns a new, zeroed node. last: the last node, or the list's place while there is none; both begin with the link to
    // set.
    [[gnu::always_inline]] static std::uint8_t* append(ValueBuilder& builder, const TypePlan& type, const std::uint8_t* place,
                                                       std::uint8_t* last)
    {
        std::uint8_t* const node = builder.linkZeroed(last, type.dataOffset + std::size_t{type.stride});
        if (type.links == Links::both && last != place) store<void*>(node + sizeof(void*), last);
        return node;
    }

private:
    ValueBuilder& builder_;
    const TypePlan& type_;
    std::uint8_t* const place_;
    const Block outer_;
    std::uint8_t* last_;
};

class PlacedList
{
public:
    static constexpr std::uint64_t unknownCount = UINT64_MAX;

    static bool admits(const ValueBuilder&, const TypePlan&, const std::uint8_t*, std::uint64_t) { return true; }

    // count: what the input claims, less the elements that the decoder will drop. next() may be called at most that often.
    [[gnu::always_inline]] PlacedList(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::uint64_t count)
        : builder_{builder}, type_{type}, place_{place}, outer_{builder.block}
    {
        const std::size_t size = static_cast<std::size_t>(count) * type.stride;
        if (type.form == Form::pointer && count < type.safeLengths && builder.linksDirectly() &&
            mayAllocateAhead(builder.world, size)) {
            left_ = places_ = count;
            if (count == 0) return;
            std::uint8_t* const array = next_ = builder.linkZeroed(place + type.dataOffset, size);
            builder.block = {array, array};
        } else if (type.form == Form::varying && place && !type.isPointer) {
            next_ = place + type.dataOffset;
            left_ = places_ = type.capacity;
        } else if (PlainNodes::isFormOf(type) && builder.linksDirectly()) {
            next_ = place;
            left_ = places_ = 0;
        } else if (count == unknownCount && isPlainPointer()) {
            beginGrowing();
        } else {
            begin(count);
        }
    }
    [[gnu::always_inline]] ~PlacedList() { builder_.block = outer_; }
    PlacedList(const PlacedList&) = delete;
    PlacedList& operator=(const PlacedList&) = delete;

    // The zeroed place of the next element. Raises Row::sizeOfString beyond roomFor(type, place); a decoder that drops such
    // elements, or reports another row, checks first.
    std::uint8_t* next()
    {
        if (left_ == 0) return nextElsewhere();
        --left_;
        return std::exchange(next_, next_ + type_.stride);
    }
    std::uint64_t count() const { return places_ - left_; }

    // Stores the count; Row::sizeTooLong when it is too great for its field.
    void finish()
    {
        if (count() < type_.safeLengths && !slow_) return storeInteger(place_, type_.lengthWidth, count());
        if (type_.links == Links::none) finishSlowPath();
    }

private:
    struct Growing
    {
        explicit Growing(VyrGlobal& world) : elements{world}, notes{world} {}
        Scratch elements;
        NotesSince notes;
        std::optional<std::size_t> octetsMoved; // once the elements lie in their array
    };

    // The state for all cases that the constructor doesn't handle inline.
    struct SlowPath
    {
        SlowPath(ValueBuilder& builder, std::uint8_t* place) : builder{builder}, value{nullptr, place} {}
        ~SlowPath();

        ValueBuilder& builder;
        Block value;           // where the count lies; with a handle when the value has a block of its own
        void* array = nullptr; // the block of the elements when they lie behind a pointer
        std::optional<ListBuilder> nodes;
        std::optional<Growing> growing;
    };

    // The count lies in place, the elements behind a pointer, and their block needs no mapping.
    bool isPlainPointer() const { return type_.form == Form::pointer && type_.safeLengths != 0 && builder_.linksDirectly(); }

    void begin(std::uint64_t count);
    void beginGrowing();
    void handOut(std::uint64_t count);
    void finishSlowPath();
    void makeArray(std::uint64_t count);
    std::uint8_t* nextElsewhere();
    std::uint8_t* nextNode();
    std::uint8_t* nextInScratch();
    void moveIntoArray();

    ValueBuilder& builder_;
    const TypePlan& type_;
    std::uint8_t* const place_;
    const Block outer_;
    std::uint8_t* next_;   // in an array, the next element; in a plain linked list, the last node
    std::uint64_t places_; // element places allocated so far
    std::uint64_t left_;   // of these, from next_ on
    std::optional<SlowPath> slow_;
};

// How many elements of a list the application wants to keep, where it says so: attribute 3 of the type's name.
std::optional<std::uint64_t> keepCount(VyrGlobal& world, const VyrTypeEntry& type);

} // namespace vyr

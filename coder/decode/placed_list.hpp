// Puts decoded elements into a SET OF or SEQUENCE OF, or arcs into an OBJECT IDENTIFIER, in any form.
//
//     PlacedList list{builder, type, place, count};       or PlacedList::unknownCount
//     while (...) read(*type.element, list.next());
//     list.finish();
//
// An array gets its block at once when the count is stated and the call's budget allows it. Otherwise the elements are decoded
// into working memory that grows with them, and move into their block at the end; notes that point into them follow. So a place
// is good only until the next one is asked for.
#pragma once

#include <cstdint>
#include <optional>

#include "coder/decode/budgets.hpp"
#include "coder/decode/value_builder.hpp"
#include "coder/scratch.hpp"
#include "core/model/list_builder.hpp"

namespace vyr {

class PlacedList
{
public:
    static constexpr std::uint64_t unknownCount = UINT64_MAX;

    // count: what the input claims, less the elements that the decoder will drop. No more than that may follow.
    PlacedList(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::uint64_t count)
        : builder_{builder}, type_{type}, place_{place}, outer_{builder.block}, value_{nullptr, place}
    {
        const bool isUsual = type.form == Form::pointer && count < type.safeLengths && builder.isPlain();
        const std::size_t size = static_cast<std::size_t>(count) * type.stride;
        if (!isUsual || !mayAllocateAhead(builder.world, size)) {
            begin(count);
        } else if (count != 0) {
            next_ = builder.linkPlain(place + type.dataOffset, size);
            clearShort(next_, size);
            builder.block = {next_, next_};
            inArray_ = count;
        }
    }
    ~PlacedList()
    {
        if (growing_) [[unlikely]]
            stopGrowing();
        builder_.block = outer_;
        if (memory::plainHandles(builder_.world)) return;
        builder_.endAccess(array_);
        builder_.endAccess(value_.handle);
    }
    PlacedList(const PlacedList&) = delete;
    PlacedList& operator=(const PlacedList&) = delete;

    // The zeroed place of the next element. Beyond roomFor(type, place): row 27; a decoder whose rules drop such elements, or
    // name another row, asks first.
    std::uint8_t* next()
    {
        if (count_ >= inArray_) return nextElsewhere();
        ++count_;
        return std::exchange(next_, next_ + type_.stride);
    }
    std::uint64_t count() const { return count_; }

    // Stores the count; row 99 when it is too great for its field.
    void finish()
    {
        if (count_ < type_.safeLengths && !growing_) return storeInteger(value_.at, type_.lengthWidth, count_);
        finishUnusual();
    }

private:
    struct Growing
    {
        explicit Growing(VyrGlobal& world) : elements{world}, notes{world} {}
        Scratch elements;
        NotesSince notes;
    };

    void begin(std::uint64_t count);
    void finishUnusual();
    void makeArray(std::uint64_t count);
    std::uint8_t* nextElsewhere();
    std::uint8_t* nextNode();
    std::uint8_t* nextInScratch();
    void moveIntoArray();
    void stopGrowing() noexcept;

    ValueBuilder& builder_;
    const TypePlan& type_;
    std::uint8_t* const place_;
    const Block outer_;
    Block value_{};         // where the count lies; with a handle when the value has a block of its own
    void* array_ = nullptr; // the block of the elements when they lie behind a pointer
    std::uint8_t* next_ = nullptr;
    std::uint64_t count_ = 0;
    std::uint64_t inArray_ = 0; // how many elements have their place from next_ on
    std::optional<ListBuilder> nodes_;
    std::optional<Growing> growing_;
};

// How many elements of a list the application wants to keep, where it says so: attribute 3 of the type's name.
std::optional<std::uint64_t> keepCount(VyrGlobal& world, const VyrTypeEntry& type);

} // namespace vyr

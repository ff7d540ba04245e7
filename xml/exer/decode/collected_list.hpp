// The list components that a SEQUENCE fills while it reads its other components: the texts of EMBED-VALUES, the order of
// USE-ORDER, and ANY-ATTRIBUTES.
//
//     CollectedList texts{decoder, component};
//     texts.addText();                          after each child element
//     texts.moveTo(value + offset);             at the end
#pragma once

#include <cstdint>

#include "xml/exer/decode/decoder.hpp"

namespace vyr::exer::decode {

class CollectedList
{
public:
    CollectedList(Decoder& decoder, const Component& component)
        : component{component}, decoder_{decoder}, elements_{decoder.world}
    {
    }
    ~CollectedList() { shorten(0); }

    const Type& elementType() const { return *component.type->element; }
    std::uint64_t count() const { return count_; }

    // The zeroed place of one more element, valid until the next.
    std::uint8_t* add();

    // Reads the pending characters, which may be none, as one more embedded text.
    void addText();

    // Forgets the later elements. Their blocks are the caller's to free.
    void shorten(std::uint64_t count);

    // Raises Row::sizeOfList when they are too many for the list.
    void moveTo(std::uint8_t* place);

    const Component& component;

private:
    Decoder& decoder_;
    Scratch elements_;
    std::uint64_t count_ = 0;
};

// USE-ORDER (X.693 35): a list of enumerators that name components.
struct Order
{
    void add(Decoder& decoder, std::uint32_t index) const;

    CollectedList& list;
    const VyrExerComponentList* values; // nullptr: the enumerators count the components from first on
    std::uint32_t first;
};

} // namespace vyr::exer::decode

/*
 * Gathers the length and pointer of each addition in working memory, already in the layout of the
 * value's list, and writes the holder only at the end. Both forms of finish go through storeAll,
 * which copies the entries into the value and then has its caller fill the bit map.
 */
#include "coder/decode/kept_additions.hpp"

#include <cstring>

#include "coder/decode/budgets.hpp"
#include "core/primitives/integers.hpp"

namespace vyr {

// listType_ is read through fields_ and entryType_ through listType_, so these members must stay
// declared in this order.
KeptAdditions::KeptAdditions(ValueBuilder& builder, const VyrTypeEntry& type, std::uint8_t* place)
    : builder_{builder},
      type_{type},
      place_{place},
      fields_{builder.world.walkTable->fields + type.index},
      listType_{builder.world.walkTable->types[fields_[1].type]},
      entryType_{builder.world.walkTable->types[listType_.index]},
      entries_{builder.world}
{
}

KeptAdditions::~KeptAdditions() { releaseWorkingMemory(builder_.world, entries_.size()); }

void KeptAdditions::add(void* encoding, std::uint32_t length)
{
    holdWorkingMemory(builder_.world, listType_.count); // an empty addition takes one octet of input and no block
    std::uint8_t* const entry = entries_.extend(listType_.count);
    storeUnsigned(builder_.world, entry, entryType_.lenWidth, length, Row::sizeTooLong);
    store<void*>(entry + entryType_.dataOffset, encoding);
}

template <class Fill>
void KeptAdditions::storeAll(std::uint64_t bitCount, Fill fill)
{
    VyrGlobal& world = builder_.world;
    const Target holder{builder_, type_, place_};

    std::uint8_t* const list = holder.at() + fields_[1].offset;
    // The scratch size is in octets: with entries of 16, a size of 48 stores a count of 3.
    storeUnsigned(world, list, listType_.lenWidth, entries_.size() / listType_.count, Row::sizeTooLong);
    store<void*>(list + listType_.dataOffset, builder_.copyOf(entries_.octets()));

    const VyrTypeEntry& bitsType = world.walkTable->types[fields_[0].type];
    std::uint8_t* const bits = holder.at() + fields_[0].offset;
    storeUnsigned(world, bits, bitsType.lenWidth, bitCount, Row::sizeTooLong);
    if (bitCount == 0) return;
    const std::size_t octets = builder_.checkedSize(octetsOf(Unit::bit, bitCount));
    const Target map{builder_, bits + bitsType.dataOffset, octets};
    fill(map.at(), octets);
}

void KeptAdditions::finish(Octets bitmap, std::uint64_t bitCount)
{
    // Copies as many octets as bitCount needs, whatever the bitmap's own size, so the bitmap must
    // have at least that many.
    storeAll(bitCount, [bitmap](std::uint8_t* map, std::size_t octets) { std::memcpy(map, bitmap.data(), octets); });
}

void KeptAdditions::finish()
{
    // Sets whole octets, so with 3 entries the bits after the third are set too.
    storeAll(entries_.size() / listType_.count, [](std::uint8_t* map, std::size_t octets) { std::memset(map, 0xFF, octets); });
}

} // namespace vyr

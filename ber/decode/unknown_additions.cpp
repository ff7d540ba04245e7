/*
 * Gathers the encodings of additions in a scratch list and at the end stores them in their
 * component, as a counted list next to a bit map. Field 0 of the component is the map and field 1
 * the list, whose entries hold a length and a handle. add appends one entry for each header, and
 * finish copies the list out, so it has to come after the last add.
 */
#include "ber/decode/unknown_additions.hpp"

#include <cstring>

#include "ber/decode/capture.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber {

// Each of these members is found through the ones before it, so their order in the class matters.
UnknownAdditions::UnknownAdditions(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* place)
    : decoder_{decoder},
      type_{type},
      place_{place},
      fields_{decoder.table.fields + type.index},
      listType_{decoder.table.types[fields_[1].type]},
      entryType_{decoder.table.types[listType_.index]},
      entries_{decoder.world}
{
}

void UnknownAdditions::add(Header header)
{
    const Encoding encoding = keepElement(decoder_, header);
    if (decoder_.trace) decoder_.traceKept(entryType_, header, encoding.handle, encoding.length);
    std::uint8_t* const entry = entries_.extend(listType_.count);
    storeUnsigned(decoder_.world, entry, entryType_.lenWidth, encoding.length, Row::sizeTooLong);
    store<void*>(entry + entryType_.dataOffset, encoding.handle);
}

void UnknownAdditions::finish()
{
    // extend adds listType_.count octets an entry, so 48 octets with entries of 16 make 3
    // additions.
    const std::size_t count = entries_.size() / listType_.count;
    const Target holder{decoder_, type_, place_};

    std::uint8_t* const list = holder.at() + fields_[1].offset;
    storeUnsigned(decoder_.world, list, listType_.lenWidth, count, Row::sizeTooLong);
    store<void*>(list + listType_.dataOffset, decoder_.copyOf(entries_.octets()));

    const VyrTypeEntry& bitsType = decoder_.table.types[fields_[0].type];
    std::uint8_t* const bits = holder.at() + fields_[0].offset;
    storeUnsigned(decoder_.world, bits, bitsType.lenWidth, count, Row::sizeTooLong);
    const Target map{decoder_, bits + bitsType.dataOffset, (count + 7) / 8};
    // Sets whole octets: 9 additions take 2, and the 7 bits beyond the count are set as well.
    std::memset(map.at(), 0xFF, (count + 7) / 8);
}

} // namespace vyr::ber

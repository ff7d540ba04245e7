// Open types and strings with a CONTENTS constraint: parts that hold a value of another type, encoded or decoded.
#include <algorithm>

#include "core/base/access.hpp"
#include "values/build/part.hpp"
#include "vyr/compare_copy.h"

using namespace vyr;

namespace {

// Both creators start from a zeroed block and fill one member, so the other form reads as absent:
// decoded is NULL after newEncodedContents, and encoded has length 0 after vyr__CC_copy_decoded.
struct ContainedValue
{
    VyrLengthValue encoded;
    void* decoded;
};

// length is in the units of the string, bits or octets, and is stored as given; size is the number
// of octets to copy.
void* newEncodedContents(VyrGlobal* world, std::uint32_t length, const void* octets, std::uint64_t size)
{
    Part<ContainedValue> string = newPart<ContainedValue>(world);
    return string && copyData(world, string->encoded, length, octets, size) ? string.release() : nullptr;
}

// The generated struct begins with this record and may go on after it.
Part<VyrOpenTypeValue> newOpenType(VyrGlobal* world, std::uint32_t size)
{
    // A size below that of the record is raised to it, so the callers can fill in the record
    // whatever size they were given.
    return newPart<VyrOpenTypeValue>(world, std::max<std::uint64_t>(size, sizeof(VyrOpenTypeValue)));
}

// A struct of size octets with room for a member at the offset.
Part<unsigned char> newStruct(VyrGlobal* world, std::uint32_t size, std::uint32_t offset, std::size_t memberSize)
{
    // The sum is formed in 64 bits: in 32 bits, offset 0xFFFFFFFC plus 8 would wrap to 4 and seem
    // to fit.
    const bool fits = std::uint64_t{offset} + memberSize <= size;
    // A member that doesn't fit gives an empty part, which the callers handle just like a lack of
    // memory.
    return fits ? newPart<unsigned char>(world, size) : Part<unsigned char>{nullptr, FreePart{world}};
}

} // namespace

void* vyr__OpenType_copy_encoded(VyrGlobal* world, const void* encoding, std::uint32_t length, std::uint32_t size)
{
    Part<VyrOpenTypeValue> openType = newOpenType(world, size);
    VyrLengthValue data;
    // The copy comes last because no Part owns it: nothing after it can fail, so it can't be left
    // behind. When the struct could not be had, no copy is made.
    if (!openType || !copyData(world, data, length, encoding, length)) return nullptr;
    openType->length = data.length;
    openType->encoding = data.value;
    return openType.release();
}

void* vyr__OpenType_copy_decoded(VyrGlobal* world, const void* value, std::int32_t pdu, std::uint32_t size)
{
    Part<VyrOpenTypeValue> openType = newOpenType(world, size);
    // vyrCpyValue puts the copy straight into the struct; if it fails, the part frees the struct
    // on return.
    if (!openType || vyrCpyValue(world, pdu, value, &openType->decoded) != 0) return nullptr;
    openType->pduNumber = pdu;
    return openType.release();
}

void* vyr__NewOpenType_copy_encoded(VyrGlobal* world, const void* encoding, std::uint32_t length, std::uint32_t size,
                                    std::uint32_t offset)
{
    Part<unsigned char> openType = newStruct(world, size, offset, sizeof(VyrLengthValue));
    VyrLengthValue data;
    if (!openType || !copyData(world, data, length, encoding, length)) return nullptr;
    store<VyrLengthValue>(openType.get() + offset, data);
    return openType.release();
}

void* vyr__NewOpenType_copy_decoded(VyrGlobal* world, const void* value, std::int32_t pdu, std::uint32_t size,
                                    std::uint32_t pduWidth, std::uint32_t offset)
{
    Part<unsigned char> openType = newStruct(world, size, offset, sizeof(void*));
    void* decoded = nullptr;
    if (!openType || vyrCpyValue(world, pdu, value, &decoded) != 0) return nullptr;
    // The PDU number stands at the start of the struct and takes at most 4 octets. They fit, since
    // newStruct has made sure of room for a whole pointer.
    storeInteger(openType.get(), static_cast<int>(std::min(pduWidth, 4u)), static_cast<std::uint32_t>(pdu));
    store<void*>(openType.get() + offset, decoded);
    return openType.release();
}

void* vyr__BitStrCC_copy_encoded(VyrGlobal* world, const void* octets, std::uint32_t bits)
{
    // Rounds up to whole octets: 10 bits give 17 / 8 = 2. The 64-bit sum keeps a count near the
    // 32-bit limit from wrapping.
    return newEncodedContents(world, bits, octets, (std::uint64_t{bits} + 7) / 8);
}

void* vyr__OctStrCC_copy_encoded(VyrGlobal* world, const void* octets, std::uint32_t length)
{
    return newEncodedContents(world, length, octets, length);
}

void* vyr__CC_copy_decoded(VyrGlobal* world, const void* value, std::int32_t pdu)
{
    Part<ContainedValue> string = newPart<ContainedValue>(world);
    return string && vyrCpyValue(world, pdu, value, &string->decoded) == 0 ? string.release() : nullptr;
}

/*
 * Puts a single number or pointer into a block of its own from the world's memory manager and
 * returns the block, or NULL when memory is out. The exported functions differ only in the type of
 * their parameter, which sets the size of the block through newNumber.
 */
#include <cstdint>
#include <cstring>

#include "vyr/build.h"
#include "vyr/memory.h"

namespace {

// Number is deduced from the argument, so changing a parameter type below changes the size of the
// block. The memory needn't be zeroed, because the copy fills all of it.
template <class Number>
void* newNumber(VyrGlobal* world, Number number)
{
    void* const cell = vyrGetMemory(world, sizeof number);
    return cell ? std::memcpy(cell, &number, sizeof number) : nullptr;
}

} // namespace

void* vyr__Bool_copy(VyrGlobal* world, std::uint8_t value) { return newNumber(world, value); }
void* vyr__Char_copy(VyrGlobal* world, std::int8_t value) { return newNumber(world, value); }
void* vyr__UChar_copy(VyrGlobal* world, std::uint8_t value) { return newNumber(world, value); }
void* vyr__Short_copy(VyrGlobal* world, std::int16_t value) { return newNumber(world, value); }
void* vyr__UShort_copy(VyrGlobal* world, std::uint16_t value) { return newNumber(world, value); }
void* vyr__Int_copy(VyrGlobal* world, std::int32_t value) { return newNumber(world, value); }
void* vyr__UInt_copy(VyrGlobal* world, std::uint32_t value) { return newNumber(world, value); }
void* vyr__Long_copy(VyrGlobal* world, std::int32_t value) { return newNumber(world, value); }
void* vyr__ULong_copy(VyrGlobal* world, std::uint32_t value) { return newNumber(world, value); }
void* vyr__LongLong_copy(VyrGlobal* world, std::int64_t value) { return newNumber(world, value); }
void* vyr__ULongLong_copy(VyrGlobal* world, std::uint64_t value) { return newNumber(world, value); }
// Copies the pointer itself, not what it points to.
void* vyr__Ptr_copy(VyrGlobal* world, void* value) { return newNumber(world, value); }
void* vyr__Float_copy(VyrGlobal* world, float value) { return newNumber(world, value); }
void* vyr__Double_copy(VyrGlobal* world, double value) { return newNumber(world, value); }

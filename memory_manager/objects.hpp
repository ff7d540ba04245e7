// Marked objects: tokens that stand in values and buffers in place of the address of octets.
//
// A value may be encoded by another world than the one that marked its objects, by a duplicate on another thread or by the one
// that encodes a contained value. So all worlds share one list of tokens. It is searched for every string that might be an
// object, which costs next to nothing while there are none.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "vyr/memory_manager.h"

namespace vyr::dmem {

struct Manager;

struct MarkedObject
{
    VyrObjectKind kind = VYR_OBJECT_NONE;
    void* what = nullptr;    // the octets in memory, or the name of the file
    std::uint64_t start = 0; // where in the file the next decode begins
};

extern std::atomic<std::size_t> markedObjects;

inline bool anyMarkedObject() { return markedObjects.load(std::memory_order_relaxed) != 0; }

MarkedObject lookUp(const void* token);
void moveStart(const void* token, std::uint64_t start);
bool remove(VyrGlobal& world, const void* token);

// What a token stands for; kind VYR_OBJECT_NONE for any other pointer, which is not read.
inline MarkedObject markedObject(const void* pointer) { return anyMarkedObject() ? lookUp(pointer) : MarkedObject{}; }

// Whether that was all there is to do. False when the pointer is a block, marked or not, which is still to be freed.
inline bool unmark(VyrGlobal& world, const void* pointer) { return anyMarkedObject() && remove(world, pointer); }

// Unmarks all objects that a program has marked in a world. Those in copies stay.
void unmarkAll(const VyrGlobal& world);

// At the end of a callback's call: what a program has marked during it ends with the outer manager's world.
void passMarksOn(const Manager& from, Manager& to);

// Unmarks the objects of the value that was built in a caller's area.
void unmarkInArea(const void* area);

void* markObj(VyrGlobal* world, int kind, void* what);
int unmarkObj(VyrGlobal* world, void* object);
void* getObj(VyrGlobal* world, void* object);
int testObj(VyrGlobal* world, const void* object);
int freeObjectStack(VyrGlobal* world);

} // namespace vyr::dmem

// The default memory manager (vyrdmem), and its state for one world. The library reaches it through the table in table.cpp;
// vyr/memory_manager.h defines the operations and their terms.
//
//     Manager& manager = managerOf(*world);
//     manager.calls     working memory of the running call        manager.inputs    decoder input
//     manager.value     the blocks of the value being built       manager.output    encoder output
//
// The state lies in memory of its own. The world holds only its address, because the library copies worlds octet by octet: a
// copy, or a world restored from one, continues with the same manager.
#pragma once

#include "memory_manager/calls.hpp"
#include "memory_manager/input.hpp"
#include "memory_manager/output.hpp"
#include "memory_manager/values.hpp"
#include "vyr/memory_manager.h"

namespace vyr::dmem {

struct UserRoutines
{
    VyrUserMalloc allocate;
    VyrUserFree release;
    VyrUserRealloc resize;
};

extern const UserRoutines plainRoutines; // malloc, free and realloc

struct Manager
{
    // In use: those of the application, or the plain ones while it has set NULL.
    VyrUserMalloc allocate;
    VyrUserFree release;

    ValueMemory value;
    CallMemory calls;
    Inputs inputs;
    Output output;

    UserRoutines userRoutines;
    std::int32_t minFileSize = 0;
    bool hasMarked = false; // an object that ends with the world
};

enum PrivateWord
{
    allocateWord = 0,
    freeWord = 1,
    managerWord = 2
};

inline Manager& managerOf(const VyrGlobal& world) { return *static_cast<Manager*>(world.mmPrivate[managerWord]); }

int init(VyrGlobal* world);
void term(VyrGlobal* world);

// settings.cpp
void useRoutines(Manager& manager, const UserRoutines& routines);
int setTimeout(VyrGlobal* world, int timeout);
int getBuffer(VyrGlobal* world, VyrBuf* buffer);
int setBuffer(VyrGlobal* world, VyrBuf* buffer);
int openDecoderInputFile(VyrGlobal* world, const char* name);
int closeDecoderInputFile(VyrGlobal* world);
int openEncoderOutputFile(VyrGlobal* world, const char* name);
int closeEncoderOutputFile(VyrGlobal* world);
int setMinFileSize(VyrGlobal* world, std::int32_t size);
std::int32_t getMinFileSize(VyrGlobal* world);
int setUserRoutines(VyrGlobal* world, VyrUserMalloc allocate, VyrUserFree release, VyrUserRealloc resize);
int getUserRoutines(VyrGlobal* world, VyrUserMalloc* allocate, VyrUserFree* release, VyrUserRealloc* resize);

} // namespace vyr::dmem

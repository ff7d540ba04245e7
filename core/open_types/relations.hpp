// Component relations while a value is decoded: which type an open type holds depends on another component.
//
// A decoder calls these only under AUTOMATIC_ENCDEC:
//
//     vyrNewScopeInfo(world, type);                        around each SET, SEQUENCE and CHOICE
//     vyrNewReferenced(world, field, type, block, offset); behind each component that carries VYR_FIELD_REFERENCED
//     vyrEndScopeInfo(world, type);
//
//     void* const reference = vyrNewReferencing(world, type, block, offset);        for each open type
//     if (const int pdu = vyrFindPduNumberOfOpenType(world, reference)) {
//         vyrFreeReferencing(world, reference);            its contents are known: decode them now
//     } else {
//         vyrStoreErrorInfo(*world);                       keep them encoded
//     }
//
//     vyrDecodeRestOfOpenType(world);                      at the end of the outermost call: those that are known by now
//     vyrFreeScopeStack(world);
//     vyrFreeEncodedTypesList(*world, succeeded);
#pragma once

#include <cstdint>

#include "vyr/world.h"

extern "C" {

VYR_API void vyrNewScopeInfo(VyrGlobal* world, const VyrTypeEntry* type);
VYR_API void vyrEndScopeInfo(VyrGlobal* world, const VyrTypeEntry* type);
VYR_API void vyrNewReferenced(VyrGlobal* world, std::uint16_t field, const VyrTypeEntry* type, void* block,
                              std::uint32_t offset);
VYR_API void* vyrNewReferencing(VyrGlobal* world, const VyrTypeEntry* type, void* block, std::uint32_t offset);
VYR_API int vyrFindPduNumberOfOpenType(VyrGlobal* world, void* reference);
VYR_API void vyrFreeReferencing(VyrGlobal* world, void* reference);
VYR_API void vyrDecodeRestOfOpenType(VyrGlobal* world);
VYR_API void vyrFreeScopeStack(VyrGlobal* world);

} // extern "C"

namespace vyr {

void vyrStoreErrorInfo(VyrGlobal& world);
void vyrFreeEncodedTypesList(VyrGlobal& world, bool freeEncodings);

} // namespace vyr

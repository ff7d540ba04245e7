/* Memory, files and marked objects.
 *
 * Without a world, and for a world without a memory manager (before vyrinit, after vyrterm), functions that return a code
 * answer 6 and 38, those that return a pointer NULL, and the others do nothing. */
#ifndef VYR_MEMORY_H
#define VYR_MEMORY_H

#include "memory_manager.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Frees a decoded value: 0, or a code. freePDU is the same with an argument that is not used. */
VYR_API int vyrFreePDU(VyrGlobal *world, int pdu, void *value);
VYR_API int freePDU(VyrGlobal *world, int pdu, void *value, void *spare);

/* Frees an encoding: the value member of a VyrBuf. Two names for one thing. */
VYR_API void vyrFreeBuf(VyrGlobal *world, void *encoding);
VYR_API void freeBUF(VyrGlobal *world, void *encoding);

/* The application's allocation routines (vyrSetUserMallocFreeRealloc), and calling them. What texts the library allocates for
 * the application is freed with vyrFree. */
VYR_API int vyrSetUserMallocFreeRealloc(VyrGlobal *world, VyrUserMalloc allocate, VyrUserFree release, VyrUserRealloc resize);
VYR_API int vyrGetUserMallocFreeRealloc(VyrGlobal *world, VyrUserMalloc *allocate, VyrUserFree *release,
                                        VyrUserRealloc *resize);
VYR_API void *vyrMalloc(VyrGlobal *world, size_t size);
VYR_API void vyrFree(VyrGlobal *world, void *block);

/* Blocks like those that decoded values consist of: they can be hung into a value and are then freed with it, else with
 * vyrFreeMemory. The second function fills them with zeros. NULL when there is no memory. */
VYR_API void *vyrGetMemory(VyrGlobal *world, uint32_t size);
VYR_API void *vyrGetInitializedMemory(VyrGlobal *world, uint32_t size);
VYR_API void vyrFreeMemory(VyrGlobal *world, void *block);

/* Plain malloc and free. vyrReallocMem always answers NULL. */
VYR_API void *vyrGetMem(size_t size);
VYR_API void vyrReleaseMem(void *block);
VYR_API void *vyrReallocMem(void *block, size_t size);

/* Gives the world another memory manager: kind 0 the default (vyrdmem), 5 the library called name. The others (1, 2, 4, 6)
 * are not shipped; they are looked for beside this library as libvyrfmem.so, libvyrsmem.so, libvyromem.so and libvyrpmem.so.
 * Returns its module, or NULL when it can't be loaded; the world then keeps the manager it had, unless the
 * new one was found and failed to start. Free values and encodings before, and set allocation routines of your own again. */
VYR_API void *vyrLoadMemoryManager(VyrGlobal *world, int kind, const char *name);

/* Marked objects: a value whose type allows it may hold what vyrMarkObj returns in place of the address of its octets.
 * kind VYR_FILE: object is the name of a file that holds them. kind VYR_MEMORY: object is their address. vyrTestObj
 * tells the kind of a pointer, vyrGetObj gives the name or the octets, vyrFreeObjectStack unmarks all. When
 * vyrMarkObj answers NULL, vyrGetErrMsg tells why; the default memory manager serves no other kinds, such as sockets.
 *
 * A marked file may also be the input of vyrDecode. Each decode begins at its start, unless vyrSkipPadBytes or a decode under
 * VYR_PRESET_UPDATE_INPUT has moved it on. */
VYR_API void *vyrMarkObj(VyrGlobal *world, int kind, void *object);
VYR_API int vyrUnmarkObj(VyrGlobal *world, void *object);
VYR_API void *vyrGetObj(VyrGlobal *world, void *object);
VYR_API int vyrTestObj(VyrGlobal *world, const void *object);
VYR_API int vyrFreeObjectStack(VyrGlobal *world);

/* While a decoder input file is open, vyrDecode reads from it; while an encoder output file is open, vyrEncode writes to it.
 * The input that vyrDecode is given is not read then, but its address must not be NULL. 0, or 54 to 60. */
VYR_API int vyrOpenDecoderInputFile(VyrGlobal *world, const char *name);
VYR_API int vyrCloseDecoderInputFile(VyrGlobal *world);
VYR_API int vyrOpenEncoderOutputFile(VyrGlobal *world, const char *name);
VYR_API int vyrCloseEncoderOutputFile(VyrGlobal *world);

/* For memory managers that put long decoded strings into files. The default one only stores the number, and keeps all strings
 * in memory. */
VYR_API int vyrSetMinFileSize(VyrGlobal *world, int32_t size);
VYR_API int32_t vyrGetMinFileSize(VyrGlobal *world);

/* Octets read from the input file ahead of the decoder: set gives the first ones, get what is left. 0, or 47 and 48. */
VYR_API int vyrGetBuffer(VyrGlobal *world, VyrBuf *buffer);
VYR_API int vyrSetBuffer(VyrGlobal *world, VyrBuf *buffer);

/* For sockets, which the default memory manager does not serve: 25. */
VYR_API int vyrSetTimeout(VyrGlobal *world, int timeout);

#ifdef __cplusplus
}
#endif
#endif

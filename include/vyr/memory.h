/* Memory, files and marked objects.
 *
 * When world is NULL, or has no memory manager (before vyrinit, after vyrterm), functions with a return code return
 * VYR_RC_BAD_ARGUMENT or VYR_RC_NO_MEMORY_MANAGER, functions that return a pointer return NULL, and the others do nothing. */
#ifndef VYR_MEMORY_H
#define VYR_MEMORY_H

#include "memory_manager.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Frees a decoded value. Returns 0 or a return code. freePDU is a synonym; spare is not used. */
VYR_API int vyrFreePDU(VyrGlobal *world, int pdu, void *value);
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API int freePDU(VyrGlobal *world, int pdu, void *value, void *spare);
#endif

/* Frees an encoding: the value member of a VyrBuf. freeBUF is a synonym. */
VYR_API void vyrFreeBuf(VyrGlobal *world, void *encoding);
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API void freeBUF(VyrGlobal *world, void *encoding);
#endif

/* Set, get and call the allocation functions that the world uses for the application's data. Strings that the library allocates
 * for the application are freed with vyrFree. */
VYR_API int vyrSetUserMallocFreeRealloc(VyrGlobal *world, VyrUserMalloc allocate, VyrUserFree release, VyrUserRealloc resize);
VYR_API int vyrGetUserMallocFreeRealloc(VyrGlobal *world, VyrUserMalloc *allocate, VyrUserFree *release,
                                        VyrUserRealloc *resize);
VYR_API void *vyrMalloc(VyrGlobal *world, size_t size);
VYR_API void vyrFree(VyrGlobal *world, void *block);

/* Allocate a block as decoders do. vyrFreePDU frees it if the value points to it; otherwise free it with vyrFreeMemory.
 * vyrGetInitializedMemory zeroes the block. NULL: out of memory. */
VYR_API void *vyrGetMemory(VyrGlobal *world, uint32_t size);
VYR_API void *vyrGetInitializedMemory(VyrGlobal *world, uint32_t size);
VYR_API void vyrFreeMemory(VyrGlobal *world, void *block);

/* Plain malloc and free. vyrReallocMem always returns NULL. */
VYR_API void *vyrGetMem(size_t size);
VYR_API void vyrReleaseMem(void *block);
VYR_API void *vyrReallocMem(void *block, size_t size);

/* Replaces the world's memory manager: kind 0 is the default (vyrdmem), 5 the shared library called name. Kinds 1, 2, 4 and 6
 * are not shipped; they are looked for in this library's directory as libvyrfmem.so, libvyrsmem.so, libvyromem.so and
 * libvyrpmem.so. Returns the module handle, or NULL when loading fails; the world then keeps its old manager, unless the new
 * one was found and failed to initialize. Free all values and encodings before this call, and set your own allocation functions
 * again after it. */
VYR_API void *vyrLoadMemoryManager(VyrGlobal *world, int kind, const char *name);

/* A marked object is a token that replaces the data pointer of a string whose type has VYR_TYPE_OBJECT_HANDLE. vyrMarkObj makes
 * one: for kind VYR_FILE object is the name of a file with the data, for VYR_MEMORY the address of the data. When it returns
 * NULL, vyrGetErrMsg says why; the default memory manager supports no other kinds, such as sockets. vyrTestObj returns the kind
 * of any pointer, vyrGetObj the file name or the address. The string's length says how much of the file is sent. BER, DER and
 * CER encode strings in marked files; XER and CXER only ANY and open types, OER only open types. Where a marked file can't be
 * encoded, the encoder returns VYR_RC_BAD_REPRESENTATION; under CER VYR_RC_OBJHANDLE_FRAGMENTED for a string of more than 1000
 * octets, which has to be sent in segments.
 *
 * A marked file may also be the input of vyrDecode. Each decode begins at the start of the file, unless vyrSkipPadBytes or a
 * decode under VYR_PRESET_UPDATE_INPUT has advanced the position. */
VYR_API void *vyrMarkObj(VyrGlobal *world, int kind, void *object);
VYR_API int vyrUnmarkObj(VyrGlobal *world, void *object);
VYR_API void *vyrGetObj(VyrGlobal *world, void *object);
VYR_API int vyrTestObj(VyrGlobal *world, const void *object);
VYR_API int vyrFreeObjectStack(VyrGlobal *world); /* unmarks all that the world has marked; copies of values keep their own */

/* While a decoder input file is open, vyrDecode reads from it; while an encoder output file is open, vyrEncode writes to it.
 * vyrDecode then ignores its input buffer, but input->value must not be NULL. After a refused message the file stands where the
 * decoder stopped, which is mostly amid that message. They return 0, or VYR_RC_INPUT_FILE_READ to
 * VYR_RC_OUTPUT_FILE_OPEN. In callbacks of a running call, vyrDecode and vyrEncode ignore these files. */
VYR_API int vyrOpenDecoderInputFile(VyrGlobal *world, const char *name);
VYR_API int vyrCloseDecoderInputFile(VyrGlobal *world);
VYR_API int vyrOpenEncoderOutputFile(VyrGlobal *world, const char *name);
VYR_API int vyrCloseEncoderOutputFile(VyrGlobal *world);

/* For memory managers that put long decoded strings into files. The default one only stores the number, and keeps all strings
 * in memory. */
VYR_API int vyrSetMinFileSize(VyrGlobal *world, int32_t size);
VYR_API int32_t vyrGetMinFileSize(VyrGlobal *world);

/* The read-ahead buffer of the decoder input file: vyrSetBuffer supplies octets to be decoded first, vyrGetBuffer returns those
 * that are left. They return 0, or VYR_RC_INITIAL_BUFFER_SET and VYR_RC_TRAILING_BUFFER_UNSET. */
VYR_API int vyrGetBuffer(VyrGlobal *world, VyrBuf *buffer);
VYR_API int vyrSetBuffer(VyrGlobal *world, VyrBuf *buffer);

/* For sockets. The default memory manager does not support them and returns VYR_RC_BAD_REPRESENTATION. */
VYR_API int vyrSetTimeout(VyrGlobal *world, int timeout);

#ifdef __cplusplus
}
#endif
#endif

/* Building values: allocates the parts that a struct points to, in the same way as decoders allocate them.
 *
 *     person->age = vyr__Int_copy(&world, 41);
 *     person->name = vyr__UnbCharString_copy_nullterm(&world, "Ann");
 *     ...
 *     vyrFreePDU(&world, Person_PDU, person);
 *
 * Every function returns the new part, or NULL when memory is exhausted, a pointer argument is NULL, a copy fails or a time is
 * invalid. vyrFreePDU frees a part with the value that points to it. A part that no value points to is freed with
 * vyrFreeMemory, one call for each of its blocks.
 */
#ifndef VYR_BUILD_H
#define VYR_BUILD_H

#include "values.h"

#ifdef __cplusplus
extern "C" {
#endif

/* A string or list that points to its data. The length counts characters of a BMPString or UniversalString, bits of a BIT
 * STRING, elements of a SEQUENCE OF, else octets. With length 0 the pointer is NULL. */
typedef struct VyrLengthValue
{
    uint32_t length;
    void *value;
} VyrLengthValue;

/* Scalars. "Int" and "Long" both mean 32 bits. */
VYR_API void *vyr__Bool_copy(VyrGlobal *world, uint8_t value);
VYR_API void *vyr__Char_copy(VyrGlobal *world, int8_t value);
VYR_API void *vyr__UChar_copy(VyrGlobal *world, uint8_t value);
VYR_API void *vyr__Short_copy(VyrGlobal *world, int16_t value);
VYR_API void *vyr__UShort_copy(VyrGlobal *world, uint16_t value);
VYR_API void *vyr__Int_copy(VyrGlobal *world, int32_t value);
VYR_API void *vyr__UInt_copy(VyrGlobal *world, uint32_t value);
VYR_API void *vyr__Long_copy(VyrGlobal *world, int32_t value);
VYR_API void *vyr__ULong_copy(VyrGlobal *world, uint32_t value);
VYR_API void *vyr__LongLong_copy(VyrGlobal *world, int64_t value);
VYR_API void *vyr__ULongLong_copy(VyrGlobal *world, uint64_t value);
VYR_API void *vyr__Ptr_copy(VyrGlobal *world, void *value);
VYR_API void *vyr__Float_copy(VyrGlobal *world, float value);
VYR_API void *vyr__Double_copy(VyrGlobal *world, double value);

/* NUL-terminated strings. vyr__CharStr_new returns an empty one with capacity for length characters. */
VYR_API void *vyr__CharStr_new(VyrGlobal *world, uint32_t length);
VYR_API void *vyr__CharStr_copy(VyrGlobal *world, const char *text);

/* These return a VyrLengthValue. The two UnbCharString functions append a NUL, which the length does not count. */
VYR_API void *vyr__UnbCharString_copy(VyrGlobal *world, const char *characters, uint32_t length);
VYR_API void *vyr__UnbCharString_copy_nullterm(VyrGlobal *world, const char *text);
VYR_API void *vyr__BmpString_copy(VyrGlobal *world, const uint16_t *characters, uint32_t count);
VYR_API void *vyr__UnivString_copy(VyrGlobal *world, const uint32_t *characters, uint32_t count);
VYR_API void *vyr__UnbBitStr_copy(VyrGlobal *world, const void *octets, uint32_t bits);
VYR_API void *vyr__UnbSeqOf_copy(VyrGlobal *world, const void *elements, uint32_t count, uint32_t elementSize);
VYR_API void *vyr__UnbSeqOf_new(VyrGlobal *world, uint32_t count, uint32_t elementSize, uint8_t zeroed);

/* VyrTimeStructs from strings such as 20240229103000.5Z and 2402291030Z. The setv functions fill an existing struct and return
 * 0, or VYR_RC_TIME_RANGE for an invalid string. */
VYR_API int vyr__GeneralizedTime_setv_nullterm(VyrGlobal *world, VyrTimeStruct *time, const char *text);
VYR_API int vyr__UTCTime_setv_nullterm(VyrGlobal *world, VyrTimeStruct *time, const char *text);
VYR_API void *vyr__GeneralizedTime_copy_nullterm(VyrGlobal *world, const char *text);
VYR_API void *vyr__UTCTime_copy_nullterm(VyrGlobal *world, const char *text);

/* Open types and contained values, made from an encoding or from a value. value is passed as for vyrCpyValue, and is copied.
 *
 * These two return a VyrOpenTypeValue; size is that of the generated struct, which may have further members. */
VYR_API void *vyr__OpenType_copy_encoded(VyrGlobal *world, const void *encoding, uint32_t length, uint32_t size);
VYR_API void *vyr__OpenType_copy_decoded(VyrGlobal *world, const void *value, int32_t pdu, uint32_t size);

/* Open types with another layout, in a struct of size octets. The PDU number is at offset 0 and has pduWidth octets (1, 2 or
 * 4). At offset is a VyrLengthValue with the encoding, or the pointer to the copied value. */
VYR_API void *vyr__NewOpenType_copy_encoded(VyrGlobal *world, const void *encoding, uint32_t length, uint32_t size,
                                            uint32_t offset);
VYR_API void *vyr__NewOpenType_copy_decoded(VyrGlobal *world, const void *value, int32_t pdu, uint32_t size, uint32_t pduWidth,
                                            uint32_t offset);

/* A BIT STRING or OCTET STRING with a CONTENTS constraint: a VyrLengthValue, then a pointer to the decoded value. */
VYR_API void *vyr__BitStrCC_copy_encoded(VyrGlobal *world, const void *octets, uint32_t bits);
VYR_API void *vyr__OctStrCC_copy_encoded(VyrGlobal *world, const void *octets, uint32_t length);
VYR_API void *vyr__CC_copy_decoded(VyrGlobal *world, const void *value, int32_t pdu);

#ifdef __cplusplus
}
#endif
#endif

/* Building values: parts that a struct can't hold in place, in the memory that decoded values lie in.
 *
 *     person->age = vyr__Int_copy(&world, 41);
 *     person->name = vyr__UnbCharString_copy_nullterm(&world, "Ann");
 *     ...
 *     vyrFreePDU(&world, Person_PDU, person);
 *
 * Every function returns a new part, or NULL: there is no memory, data is missing, or a copy or a time is wrong. A part is
 * freed with the value that it was put into; one that was put nowhere, with vyrFreeMemory, piece by piece.
 */
#ifndef VYR_BUILD_H
#define VYR_BUILD_H

#include "values.h"

#ifdef __cplusplus
extern "C" {
#endif

/* A string or list that points to its data. The length counts characters of a BMPString or UniversalString, bits of a BIT
 * STRING, elements of a SEQUENCE OF, else octets. Length 0 goes with a NULL pointer. */
typedef struct VyrLengthValue
{
    uint32_t length;
    void *value;
} VyrLengthValue;

/* Single numbers. An int and a long have 32 bits here, as INTEGERs of these types do. */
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

/* Texts that end with a NUL. The first is empty and has room for length characters. */
VYR_API void *vyr__CharStr_new(VyrGlobal *world, uint32_t length);
VYR_API void *vyr__CharStr_copy(VyrGlobal *world, const char *text);

/* VyrLengthValues. A NUL follows the characters of the first two. */
VYR_API void *vyr__UnbCharString_copy(VyrGlobal *world, const char *characters, uint32_t length);
VYR_API void *vyr__UnbCharString_copy_nullterm(VyrGlobal *world, const char *text);
VYR_API void *vyr__BmpString_copy(VyrGlobal *world, const uint16_t *characters, uint32_t count);
VYR_API void *vyr__UnivString_copy(VyrGlobal *world, const uint32_t *characters, uint32_t count);
VYR_API void *vyr__UnbBitStr_copy(VyrGlobal *world, const void *octets, uint32_t bits);
VYR_API void *vyr__UnbSeqOf_copy(VyrGlobal *world, const void *elements, uint32_t count, uint32_t elementSize);
VYR_API void *vyr__UnbSeqOf_new(VyrGlobal *world, uint32_t count, uint32_t elementSize, uint8_t zeroed);

/* VyrTimeStructs from texts such as 20240229103000.5Z and 2402291030Z. The first two fill one that is there, and return 0, or
 * 12 for a text that is no such time. */
VYR_API int vyr__GeneralizedTime_setv_nullterm(VyrGlobal *world, VyrTimeStruct *time, const char *text);
VYR_API int vyr__UTCTime_setv_nullterm(VyrGlobal *world, VyrTimeStruct *time, const char *text);
VYR_API void *vyr__GeneralizedTime_copy_nullterm(VyrGlobal *world, const char *text);
VYR_API void *vyr__UTCTime_copy_nullterm(VyrGlobal *world, const char *text);

/* Values that stand in another as an encoding or as a copy of value, which is given as for vyrCpyValue.
 *
 * Open types: a VyrOpenTypeValue, of size octets when the generated struct has more to it. */
VYR_API void *vyr__OpenType_copy_encoded(VyrGlobal *world, const void *encoding, uint32_t length, uint32_t size);
VYR_API void *vyr__OpenType_copy_decoded(VyrGlobal *world, const void *value, int32_t pdu, uint32_t size);

/* Open types of another layout, in a struct of size octets: the PDU number at its start, as wide as pduWidth says (1, 2, 4); at
 * the offset a VyrLengthValue with the encoding, or the pointer to the copy. */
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

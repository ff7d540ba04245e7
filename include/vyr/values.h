/* Representations of values that are the same for all specifications, and functions that read them.
 *
 * A value is an instance of the C type for its ASN.1 type; control_table.h lists the representation of each kind. All numbers
 * are in host byte order.
 */
#ifndef VYR_VALUES_H
#define VYR_VALUES_H

#include "control_table.h"

#ifdef __cplusplus
extern "C" {
#endif

/* An open type. It holds an encoding, a decoded value of the PDU pduNumber, or both.
 *
 * A type entry whose count is not 0 describes another layout. The low octet of count is the width of the PDU number, which is
 * at offset 0; the second octet is the offset of {length, encoding}; the third that of the pointer to the decoded value. */
typedef struct VyrOpenTypeValue
{
    int32_t pduNumber;
    uint32_t length;
    void *encoding;
    void *decoded;
} VyrOpenTypeValue;

/* UTCTime and GeneralizedTime. UTCTime has a year of two digits and no milliseconds. */
typedef struct VyrTimeStruct
{
    int16_t year;
    int16_t month;
    int16_t day;
    int16_t hour;
    int16_t minute;
    int16_t second;
    int16_t millisec;
    int16_t mindiff; /* minutes ahead of UTC */
    uint8_t utc;     /* not 0: the time is UTC and written with "Z" */
    uint8_t unused;
} VyrTimeStruct;

/* Read an integer of 1, 2, 4 or 8 octets at any address. */
VYR_API int64_t vyr_get_int(const void *address, int width);
VYR_API uint64_t vyr_get_uint(const void *address, int width);

/* Bit n of a presence map of width octets. Bit 0 is the most significant bit of a map of 1, 2 or 4 octets, read as one
 * integer; in a map of another width, the top bit of its first octet. */
VYR_API int vyr_check_bit(const void *map, int n, int width);
VYR_API void vyr_set_bit(void *map, int n, int width);

/* Gives the absent DEFAULT components of a SET or SEQUENCE their DEFAULT values. Their presence bits stay 0. If octetOrder is
 * not 0, the presence map is read as octets whatever its width. */
VYR_API void vyr_setDEFAULT(VyrGlobal *world, const VyrTypeEntry *type, void *value, int octetOrder);

/* Calls visit for every separately allocated block of a value, children before their parent and the value itself last, so visit
 * may free them. Decoded values of open types are freed by the memory manager instead. Returns 0, or:
 *   VYR_RC_BAD_ARGUMENT       world or visit is NULL
 *   VYR_RC_NO_CONTROL_TABLE   no control table
 *   VYR_RC_PARAMETER_RANGE    the PDU number is out of range
 *   VYR_RC_NO_MEMORY_MANAGER  no memory manager
 *   VYR_RC_SERIOUS_ERROR      the value is invalid, and the traversal stopped there */
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API int dpduWalk(VyrGlobal *world, int pdu, void *value, const VyrControlTable *table,
                     void (*visit)(VyrGlobal *world, void *block));
#endif

/* 1 (the default): dpduWalk visits open types. 0: it skips them. */
extern VYR_API int vyrFreeOpenTypeEncoding;

/* The number of characters in a UTF-8 string; 0 when it is empty or its lead and continuation octets don't match. Overlong
 * forms, surrogates and sequences of five or six octets are accepted. */
VYR_API uint32_t vyrCheckUTF8String(const unsigned char *text, uint32_t length);

/* The value of count big-endian octets in two's complement; the low 64 bits of a longer number. */
VYR_API int64_t vyr_twos_comp_int(const unsigned char *octets, int32_t count);

/* Character classes: _vyrCharFlags has these flags for each octet value. */
enum VyrCharClass
{
    VYR_CHAR_ASCII = 0x1,
    VYR_CHAR_CONTROL = 0x2,
    VYR_CHAR_DIGIT = 0x4,
    VYR_CHAR_LOWER = 0x8,
    VYR_CHAR_GRAPHIC = 0x10,
    VYR_CHAR_PRINTABLE = 0x20, /* graphic, or a space */
    VYR_CHAR_PUNCTUATION = 0x40,
    VYR_CHAR_SPACE = 0x80,
    VYR_CHAR_UPPER = 0x100,
    VYR_CHAR_HEX_DIGIT = 0x200,
    VYR_CHAR_BLANK = 0x400,
    VYR_CHAR_URI = 0x800
};
extern VYR_API const uint16_t _vyrCharFlags[256];

#ifdef __cplusplus
}
#endif
#endif

/* Return codes and messages.
 *
 * A function that fails returns one of the codes below; many different errors share a code. The error message says what exactly
 * went wrong, and where in the value or the encoding:
 *
 *     if (vyrDecode(&world, &pdu, &input, &value) != 0)
 *         fputs(vyrGetErrMsg(&world), stderr);
 *
 *     D0031S: Inconsistent lengths; check field 'number' (type: EmployeeNumber) of PDU #1 'PersonnelRecord'.
 *
 * A message starts with D when a decoder wrote it, else with E, and ends with a newline. It names the components from the
 * innermost outwards, then the position in the input if the decoder knows it.
 */
#ifndef VYR_MESSAGES_H
#define VYR_MESSAGES_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* vyrDescribeReturnCode explains each. */
enum VyrReturnCode
{
    VYR_RC_SUCCESS = 0,
    VYR_RC_BUFFER_TOO_SMALL = 1,
    VYR_RC_NEGATIVE_UNSIGNED = 2,
    VYR_RC_BAD_PDU_NUMBER = 3,
    VYR_RC_INPUT_TOO_SHORT = 4,
    VYR_RC_INVALID_ENCODING = 5,
    VYR_RC_BAD_ARGUMENT = 6,
    VYR_RC_VERSION_MISMATCH = 7,
    VYR_RC_OUT_OF_MEMORY = 8,
    VYR_RC_BAD_CHOICE_OR_TAG = 9,
    VYR_RC_LIMIT_EXCEEDED = 10,
    VYR_RC_NULL_IN_INPUT = 11,
    VYR_RC_TIME_RANGE = 12,
    VYR_RC_NO_INDEFINITE = 13,
    VYR_RC_ACCESS_VIOLATION = 14,
    VYR_RC_CORRUPT_TABLE = 15,
    VYR_RC_SIZE_EXCEEDED = 16,
    VYR_RC_CONSTRAINT_VIOLATED = 17,
    VYR_RC_SERIOUS_ERROR = 18,
    VYR_RC_SERIALIZE_FAILED = 19,
    VYR_RC_NO_CONTROL_TABLE = 20,
    VYR_RC_NULL_FUNCTION = 21,
    VYR_RC_UNKNOWN_RULES = 22,
    VYR_RC_RULES_NOT_LINKED = 23,
    VYR_RC_TRACE_WINDOW = 24,
    VYR_RC_BAD_REPRESENTATION = 25,
    VYR_RC_OID_NOT_LINKED = 26,
    VYR_RC_TRACE_FILE_OPEN = 27,
    VYR_RC_TRACE_FILE_BUSY = 28,
    VYR_RC_WRONG_CONTROL = 29,
    VYR_RC_TYPE_UNSUPPORTED = 30,
    VYR_RC_REAL_DLL = 31,
    VYR_RC_REAL_NOT_LINKED = 32,
    VYR_RC_PARAMETER_RANGE = 33,
    VYR_RC_COPIER_DLL = 34,
    VYR_RC_CHECKER_DLL = 35,
    VYR_RC_COMPARATOR_DLL = 36,
    VYR_RC_COMPARATOR_NOT_LINKED = 37,
    VYR_RC_NO_MEMORY_MANAGER = 38,
    VYR_RC_CODER_NOT_LINKED = 39,
    VYR_RC_USER_FIELD_FUNCTION = 40,
    VYR_RC_API_DLL = 41,
    VYR_RC_BER_DLL = 42,
    VYR_RC_PER_DLL = 43,
    VYR_RC_OPEN_TYPE_AUTO = 44,
    VYR_RC_MUTEX = 45,
    VYR_RC_TRACE_FILE_CLOSE = 46,
    VYR_RC_INITIAL_BUFFER_SET = 47,
    VYR_RC_TRAILING_BUFFER_UNSET = 48,
    VYR_RC_OBJECT_SET_COPY = 49,
    VYR_RC_OBJECT_EXISTS = 50,
    VYR_RC_UNIQUE_FIELD_MISSING = 51,
    VYR_RC_OBJECT_NOT_FOUND = 52,
    VYR_RC_OBJECT_SET_CLOSED = 53,
    VYR_RC_INPUT_FILE_READ = 54,
    VYR_RC_INPUT_FILE_BUSY = 55,
    VYR_RC_INPUT_FILE_CLOSE = 56,
    VYR_RC_INPUT_FILE_OPEN = 57,
    VYR_RC_OUTPUT_FILE_BUSY = 58,
    VYR_RC_OUTPUT_FILE_CLOSE = 59,
    VYR_RC_OUTPUT_FILE_OPEN = 60,
    VYR_RC_ICONV_CLOSE = 61,
    VYR_RC_ICONV_CLOSE_2 = 62,
    VYR_RC_ICONV_CALL = 63,
    VYR_RC_ICONV_OPEN = 64,
    VYR_RC_ICONV_OPEN_2 = 65,
    VYR_RC_TYPE_CONSTRAINT = 66,
    VYR_RC_ENUM_VALUE = 67,
    VYR_RC_RELATION_CONSTRAINT = 68,
    VYR_RC_TABLE_CONSTRAINT = 69,
    VYR_RC_PRESENCE_CONSTRAINT = 70,
    VYR_RC_ABSENCE_CONSTRAINT = 71,
    VYR_RC_ALPHABET_CONSTRAINT = 72,
    VYR_RC_SIZE_OF_LIST = 73,
    VYR_RC_SIZE_OF_STRING = 74,
    VYR_RC_RANGE_REAL = 75,
    VYR_RC_RANGE_UNSIGNED = 76,
    VYR_RC_RANGE_SIGNED = 77,
    VYR_RC_SINGLE_STRUCTURED = 78,
    VYR_RC_SINGLE_STRING = 79,
    VYR_RC_SINGLE_REAL = 80,
    VYR_RC_SINGLE_UNSIGNED = 81,
    VYR_RC_SINGLE_SIGNED = 82,
    VYR_RC_USER_CONSTRAINT = 83,
    VYR_RC_PER_TRACE_DLL = 84,
    VYR_RC_BEYOND_INPUT_FILE = 85,
    VYR_RC_NO_INPUT_DATA = 86,
    VYR_RC_NUB_TABLE = 87,
    VYR_RC_NUB_AUTO_OPEN_TYPE = 88,
    VYR_RC_NUB_RELAY_SAFE = 89,
    VYR_RC_NUB_DER = 90,
    VYR_RC_REAL_REPRESENTATION = 91,
    VYR_RC_NUB_REMOVE = 92,
    VYR_RC_NUB_OBJHANDLE = 93,
    VYR_RC_NUB_DEFER = 94,
    VYR_RC_NUB_TRUNCATE = 96,
    VYR_RC_POINTER_OR_TABLE_DLL = 97,
    VYR_RC_UNLOAD = 98,
    VYR_RC_XER_DLL = 99,
    VYR_RC_PATTERN_CONSTRAINT = 100,
    VYR_RC_PATTERN_NOT_LINKED = 101,
    VYR_RC_OBJHANDLE_FRAGMENTED = 102,
    VYR_RC_OID_TOO_LARGE = 103,
    VYR_RC_COMPILER_DLL = 104,
    VYR_RC_COMPILE_FAILED = 105,
    VYR_RC_COMPILER_OPTIONS = 106,
    VYR_RC_NUB_INT64 = 107,
    VYR_RC_CONSTRUCTED_NESTING = 108,
    VYR_RC_SEQ_SET_NESTING = 109,
    VYR_RC_EXER_DLL = 110,
    VYR_RC_NO_DEFAULT_NAMESPACE = 111,
    VYR_RC_BAD_NAMESPACE = 112,
    VYR_RC_BAD_PREFIX = 113,
    VYR_RC_PREFIX_IN_USE = 114,
    VYR_RC_COMPRESSION = 115,
    VYR_RC_NUB_COMPRESS = 117,
    VYR_RC_NUB_ZLIB = 120,
    VYR_RC_NO_ZLIB = 121,
    VYR_RC_BAD_OID_IRI = 122,
    VYR_RC_SINGLE_OTHER = 123,
    VYR_RC_SOCKET_READ_TIMEOUT = 130,
    VYR_RC_COMPILER_FILES = 132,
    VYR_RC_MM_INPUT_CLOSE = 133,
    VYR_RC_MM_OUTPUT_OPEN = 134,
    VYR_RC_MM_OUTPUT_CLOSE = 135,
    VYR_RC_MM_WRITE = 136,
    VYR_RC_MM_READ = 137,
    VYR_RC_MM_TEMP_FILE = 138,
    VYR_RC_MM_UNKNOWN_OBJECT = 139,
    VYR_RC_MM_DEFERRED_PART = 140,
    VYR_RC_MM_DEFERRED_BAD = 141,
    VYR_RC_MM_SOCKET_WRITE = 142,
    VYR_RC_MM_SOCKET_READ = 143,
    VYR_RC_SOCKET_DLL = 144,
    VYR_RC_SOCKET_FUNCTIONS = 145,
    VYR_RC_MM_BAD_SOCKET = 146,
    VYR_RC_SOCKET_WRITE_TIMEOUT = 147,
    VYR_RC_LAST = VYR_RC_SOCKET_WRITE_TIMEOUT
};

/* A constant description of a code; NULL for a number that is not a return code. world may be NULL; otherwise
 * VYR_RC_BAD_CHOICE_OR_TAG and VYR_RC_LIMIT_EXCEEDED are described for the world's last operation, encoding or decoding. */
VYR_API const char *vyrDescribeReturnCode(VyrGlobal *world, int code);

/* The message of the world's last failure; empty when there was none. It stays valid until the next call on the world. */
VYR_API const char *vyrGetErrMsg(VyrGlobal *world);

/* Frees a message that was longer than 512 octets. The library does so by itself. */
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API void free_ext_errMsg(VyrGlobal *world);
#endif

/* The message table. A message is identified by its row, the index in this table; the number in its text is unrelated. */
enum VyrMessageFlags
{
    VYR_MSG_DETAIL_MASK = 0xF, /* VyrMessageDetail */
    VYR_MSG_SEVERE = 0x20,     /* always ends the call */
    VYR_MSG_NO_PATH = 0x40     /* has no component path */
};

enum VyrMessageDetail
{
    VYR_DETAIL_NONE = 0,
    VYR_DETAIL_NAME_OR_NUMBER = 1, /* a 64-bit number of a component, shown by its name when it has one */
    VYR_DETAIL_TAG = 2,            /* 16 bits class << 14 | number, then 16 bits of an expected tag or 0 */
    VYR_DETAIL_SIGNED = 3,
    VYR_DETAIL_UNSIGNED = 4,
    VYR_DETAIL_REAL = 5,
    VYR_DETAIL_TEXT = 6,
    VYR_DETAIL_CHARACTER = 7,
    VYR_DETAIL_TEXT_TOO = 8 /* the same as VYR_DETAIL_TEXT; no row has it */
};

typedef struct VyrMessageRow
{
    const char *text;
    uint32_t code;
    uint32_t flags;
} VyrMessageRow;

extern VYR_API const VyrMessageRow vyrErrMsgs[308];

/* The error routine of encoders and decoders. Formats the message of a row and ends the running call. It does not return,
 * except after a row without VYR_MSG_SEVERE in a BER decode that prints its messages. Outside a call it returns the row's code.
 * detail points to 8 octets or to a string, as the row's VyrMessageDetail says. */
VYR_API int vyrDenError(VyrGlobal *world, int row, const void *detail);

/* Like vyrDenError, for a memory manager, with a kind of error in place of a row:
 *   0  end of input              5  unknown object            10  compression failed
 *   1  output buffer too small   6  anything else             11  misencoded value
 *   2  no octets requested       7  end of input file         12  a file or socket failed
 *   3  block too large           8  input file not opened
 *   4  out of memory             9  compression not linked
 * detail is a string for 7 and 8; otherwise NULL or the address of a 32-bit number, which for 12 identifies the failure. */
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API void handlerr(VyrGlobal *world, int kind, const void *detail);
#endif

/* Formats the message of a row outside a call into buffer, which must have 512 octets, and returns its code. letter is 'E' or
 * 'D'. */
VYR_API int vyr_apiError(VyrGlobal *world, char *buffer, int row, int letter, const void *detail);

#ifdef __cplusplus
}
#endif
#endif

#include "untrusted.h"

#include <string.h>

/* Choose these for your protocol. */
enum { LONGEST_MESSAGE = 64 * 1024, LARGEST_VALUE = 256 * 1024, DEEPEST_NESTING = 16 };

int decodeUntrusted(VyrGlobal *world, int expectedPdu, VyrBuf input, void **value)
{
    const uint32_t length = input.length;
    int pdu = expectedPdu;

    *value = NULL; /* anything else would be taken for a buffer to decode into */
    if (length > LONGEST_MESSAGE) return VYR_RC_LIMIT_EXCEEDED;

    /* Add VYR_AUTOMATIC_ENCDEC if your types have open types: else these stay encoded and unchecked. */
    vyrSetDecodingFlags(world, VYR_RESTRAIN | VYR_STRICT_ENCODING_DECODING_RULES);
    vyrSetDecodingLength(world, LARGEST_VALUE); /* before every decode */
    vyrSetSeqSetNestingLimit(world, DEEPEST_NESTING);

    const int code = vyrDecode(world, &pdu, &input, value);
    if (code != 0) return code;

    /* The sender may have chosen another PDU, or appended octets. */
    if (pdu == expectedPdu && vyrGetBytesReadByDecoder(world) == length) return 0;
    vyrFreePDU(world, pdu, *value);
    *value = NULL;
    return VYR_RC_INVALID_ENCODING;
}

int isCanonical(VyrGlobal *world, int pdu, const void *value, VyrBuf input)
{
    VyrBuf again = {0, NULL};
    if (vyrEncode(world, pdu, value, &again) != 0) return 0;

    const int isSame = again.length == input.length && memcmp(again.value, input.value, input.length) == 0;
    vyrFreeBuf(world, again.value);
    return isSame;
}

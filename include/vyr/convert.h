/* Conversion between binary data, hexadecimal text and base64 text.
 *
 *     VyrBuf text = {0, NULL};
 *     int code = vyrConvertData(&world, &encoding, VYR_FORM_BINARY, &text, VYR_FORM_BASE64);
 *     ...
 *     vyrFreeBuf(&world, text.value);
 */
#ifndef VYR_CONVERT_H
#define VYR_CONVERT_H

#include "base.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef enum VyrDataForm
{
    VYR_FORM_BINARY = 1,
    VYR_FORM_HEX = 2,   /* two digits per octet; an odd last digit is the high half of an octet */
    VYR_FORM_BASE64 = 4 /* RFC 4648, with padding */
} VyrDataForm;

/* Converts input into the buffer that output describes, or into a new one when output->value is NULL. On return output->length
 * is the length of the result; text is not NUL-terminated. If both forms are the same, the data is copied.
 *
 * White space in the input text is skipped. Anything after the padding of base64 text is ignored.
 *
 * Input and output may be files: value is then the result of vyrMarkObj for the file name. Files are converted in chunks.
 *
 * After a failure vyrGetErrMsg gives the position in the input. Returns 0, or:
 *   VYR_RC_BUFFER_TOO_SMALL    the buffer is too small
 *   VYR_RC_INVALID_ENCODING    the input is not valid in its form
 *   VYR_RC_BAD_ARGUMENT        an argument is NULL
 *   VYR_RC_OUT_OF_MEMORY       out of memory
 *   VYR_RC_BAD_REPRESENTATION  no such form
 *   VYR_RC_NO_INPUT_DATA       an input file can't be opened
 *   VYR_RC_SERIOUS_ERROR       any other file error */
VYR_API int vyrConvertData(VyrGlobal *world, VyrBuf *input, int inputForm, VyrBuf *output, int outputForm);

#ifdef __cplusplus
}
#endif
#endif

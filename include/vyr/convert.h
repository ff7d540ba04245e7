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
 * Returns 0, or: 1 the buffer is too small; 5 the input is not valid in its form; 6 an argument is NULL; 8 out of memory; 25 no
 * such form; 86 an input file can't be opened; 18 any other file error. vyrGetErrMsg gives the position in the input. */
VYR_API int vyrConvertData(VyrGlobal *world, VyrBuf *input, int inputForm, VyrBuf *output, int outputForm);

#ifdef __cplusplus
}
#endif
#endif

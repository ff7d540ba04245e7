/* Data as octets, as hexadecimal text, as base64 text: from each to each.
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
    VYR_FORM_HEX = 2,   /* two digits an octet; a lone last digit counts as the high one of an octet */
    VYR_FORM_BASE64 = 4 /* RFC 4648, with padding */
} VyrDataForm;

/* Converts input into the buffer that output names, or into a new one when it names none. output->length is that of the result
 * then; a text has no NUL at its end. With the same form twice the data is copied as it is.
 *
 * White space in texts is passed over. What follows the padding of a base64 text is not looked at.
 *
 * Either may be a file instead: value is then what vyrMarkObj made of its name, and the file is converted piece by piece.
 *
 * 0, or a code, and vyrGetErrMsg tells where in the input: 1 the buffer is too small; 5 the input is no such text; 6 an
 * argument is NULL; 8 no memory; 25 no such form; 86 an input file can't be opened; 18 another failure with a file. */
VYR_API int vyrConvertData(VyrGlobal *world, VyrBuf *input, int inputForm, VyrBuf *output, int outputForm);

#ifdef __cplusplus
}
#endif
#endif

/* Services for the XML encoding rules XER, CXER and E-XER: the document prolog, conversion from and to the binary rules, and
 * printing.
 *
 *     VyrBuf xml = {0, NULL};
 *     if (vyrBinary2XML(&world, Person_PDU, VYR_DER, &received, &xml) == 0) vyrPrintXML(&world, xml.value, xml.length, 1);
 *     vyrFreeBuf(&world, xml.value);
 */
#ifndef VYR_XML_H
#define VYR_XML_H

#include "base.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- The document prolog ----
 *
 * XER and E-XER write these lines after the XML declaration; CXER has no prolog. The strings are written as they are and not
 * copied: they must stay valid while the world encodes. Both return 0, or VYR_RC_BAD_ARGUMENT for a missing argument.
 */

/* <?xml-stylesheet type="text/xsl" href="href"?>. NULL removes the line. */
VYR_API int vyrSetXmlStylesheet(VyrGlobal *world, const char *href);

enum VyrDtdKind
{
    VYR_DTD_NONE = 0, /* removes the line */
    VYR_DTD_SYSTEM = 1,
    VYR_DTD_PUBLIC = 2 /* XML needs two literals here: pass both as one string, with `" "` between them */
};

/* <!DOCTYPE name SYSTEM "externalId">. kind: a VyrDtdKind. */
VYR_API int vyrSetXmlDTD(VyrGlobal *world, const char *name, const char *externalId, uint16_t kind);

/* ---- Conversion ---- */

/* The XML rules that conversions use: VYR_XER, VYR_CXER or VYR_EXER. Returns 0, VYR_RC_BAD_ARGUMENT for a NULL world,
 * VYR_RC_UNKNOWN_RULES for other rules. */
VYR_API int vyrSetXMLEncodingRules(VyrGlobal *world, int rules);

/* The default is the first of E-XER, XER and CXER that is linked. -1: none is; VYR_RC_BAD_ARGUMENT for a NULL world. */
VYR_API int vyrGetXMLEncodingRules(VyrGlobal *world);

/* Decode input and encode the value again into output, which is filled as by vyrEncode. With pdu 0 the decoder finds the type.
 * The world's encoding rules are not changed, and vyrGetBytesReadByDecoder tells how much of the input was read.
 *
 * An open type whose contents were not decoded (see AUTOMATIC_ENCDEC) goes into XML as hexadecimal digits, and these come back
 * as the same octets. XML that was not decoded cannot go into a binary encoding: VYR_RC_INVALID_ENCODING.
 *
 * Return the code of the step that failed, VYR_RC_BAD_ARGUMENT for a NULL world, VYR_RC_UNKNOWN_RULES when no XML rules are
 * linked. */
VYR_API int vyrBinary2XML(VyrGlobal *world, int pdu, int binaryRules, VyrBuf *input, VyrBuf *output);
VYR_API int vyrXML2Binary(VyrGlobal *world, int pdu, int binaryRules, VyrBuf *input, VyrBuf *output);

/* ---- Printing ---- */

/* Prints an XML encoding through vyrPrint: line by line as it is, or, when pretty is not 0, with each element on a line of its
 * own and indented by its depth, up to 128 levels. data may also be a chain of blocks, if the memory manager produces such
 * output. */
VYR_API void vyrPrintXML(VyrGlobal *world, const void *data, uint32_t length, unsigned char pretty);

#ifdef __cplusplus
}
#endif
#endif

/* Linking the XER and CXER decoder (X.693). Only control tables use this header.
 *
 * VyrControlTable.initFunc passes a routine for each kind of type that the table has:
 *
 *     static const uint32_t kinds[] = {VYR_KIND_INTEGER, VYR_KIND_SEQUENCE};
 *     static const VyrRoutine routines[] = {(VyrRoutine)_vyr_dx_int, (VyrRoutine)_vyr_dx_seq};
 *     vyrLinkDXer(world, 2, kinds, routines);
 *
 * A value of a kind without a routine fails with VYR_RC_BAD_REPRESENTATION. The table needs VYR_TABLE_ENUM_NAMES, else every
 * call fails with VYR_RC_LIMIT_EXCEEDED.
 *
 * With PDU number 0 the name of the root element selects the PDU, if bit 6 is among those given to vyrPrivateSetMoreFlags.
 *
 * The decoder reads the XML that X.693 lets an XER encoder write, in UTF-8: no attributes, no CDATA sections, no entities but
 * &amp; &lt; and &gt;. Comments, processing instructions and a DOCTYPE before the root element need the XML declaration.
 */
#ifndef VYR_XER_DECODER_H
#define VYR_XER_DECODER_H

#include "base.h"

#ifdef __cplusplus
extern "C" {
#endif

/* routines[i] handles kinds[i]. Both arrays are copied; if that runs out of memory, vyrinit returns VYR_RC_OUT_OF_MEMORY. */
VYR_API void vyrLinkDXer(VyrGlobal *world, uint16_t count, const uint32_t *kinds, const VyrRoutine *routines);

/* ---- Type routines, with the kinds that they handle. Only the decoder calls them; its structs are opaque. ---- */

typedef struct VyrXerDecoder VyrXerDecoder;
typedef struct VyrXerDecType VyrXerDecType;

VYR_API void _vyr_dx_null(VyrXerDecoder *, const VyrXerDecType *, void *place); /* NULL */
VYR_API void _vyr_dx_bool(VyrXerDecoder *, const VyrXerDecType *, void *place); /* BOOLEAN */
VYR_API void _vyr_dx_int(VyrXerDecoder *, const VyrXerDecType *, void *place); /* INTEGER, INTEGER_UNSIGNED */
VYR_API void _vyr_dx_huge_int(VyrXerDecoder *, const VyrXerDecType *, void *place); /* HUGE_INTEGER */
VYR_API void _vyr_dx_enum(VyrXerDecoder *, const VyrXerDecType *, void *place); /* ENUMERATED, ENUMERATED_UNSIGNED */
VYR_API void _vyr_dx_real(VyrXerDecoder *, const VyrXerDecType *, void *place); /* REAL */
VYR_API void _vyr_dx_char_real(VyrXerDecoder *, const VyrXerDecType *, void *place); /* REAL_DECIMAL */
VYR_API void _vyr_dx_mixed_real(VyrXerDecoder *, const VyrXerDecType *, void *place); /* REAL_MIXED */
VYR_API void _vyr_dx_unbnd_bit(VyrXerDecoder *, const VyrXerDecType *, void *place); /* BIT_STRING and OCTET_STRING */
VYR_API void _vyr_dx_pad_char(VyrXerDecoder *, const VyrXerDecType *, void *place); /* CHAR_STRING_PAD */
VYR_API void _vyr_dx_nlltrm_char(VyrXerDecoder *, const VyrXerDecType *, void *place); /* CHAR_STRING_VARYING, _NLLTRM, TIME */
VYR_API void _vyr_dx_unbnd_char(VyrXerDecoder *, const VyrXerDecType *, void *place); /* CHAR_STRING_UNBND */
VYR_API void _vyr_dx_4byte_char(VyrXerDecoder *, const VyrXerDecType *, void *place); /* BMP_STRING, UNIVERSAL_STRING */
VYR_API void _vyr_dx_utc_time(VyrXerDecoder *, const VyrXerDecType *, void *place); /* UTCTIME, GENERALIZEDTIME */
VYR_API void _vyr_dx_array_objid(VyrXerDecoder *, const VyrXerDecType *, void *place); /* OBJID_ARRAY */
VYR_API void _vyr_dx_link_objid(VyrXerDecoder *, const VyrXerDecType *, void *place); /* OBJID_LINK */
VYR_API void _vyr_dx_unbnd_objid(VyrXerDecoder *, const VyrXerDecType *, void *place); /* OBJID_UNBND */
VYR_API void _vyr_dx_encoded_objid(VyrXerDecoder *, const VyrXerDecType *, void *place); /* OBJID_ and RELATIVE_OID_ENCODED */
VYR_API void _vyr_dx_seq(VyrXerDecoder *, const VyrXerDecType *, void *place); /* SET, SEQUENCE, EMBEDDED_PDV,
                                                                                  CHARACTER_STRING */
VYR_API void _vyr_dx_choice(VyrXerDecoder *, const VyrXerDecType *, void *place); /* CHOICE */
VYR_API void _vyr_dx_unbnd_seqof(VyrXerDecoder *, const VyrXerDecType *, void *place); /* SET_OF, SEQUENCE_OF: _ARRAY, _UNBND */
VYR_API void _vyr_dx_link_seqof(VyrXerDecoder *, const VyrXerDecType *, void *place); /* _LINK */
VYR_API void _vyr_dx_dlink_seqof(VyrXerDecoder *, const VyrXerDecType *, void *place); /* _DLINK, _DLINK_HDR */
VYR_API void _vyr_dx_opentype(VyrXerDecoder *, const VyrXerDecType *, void *place); /* OPEN_TYPE, _REF_A, _REF_B, ANY_UNBND */
VYR_API void _vyr_dx_containing(VyrXerDecoder *, const VyrXerDecType *, void *place); /* CONTAINING */
VYR_API void _vyr_dx_not_supported(VyrXerDecoder *, const VyrXerDecType *, void *place); /* fails: VYR_RC_BAD_REPRESENTATION */

/* Converts a big-endian integer of 2 or 4 octets to host byte order, in place. A width of 3 ends the running call with
 * VYR_RC_CORRUPT_TABLE; other widths change nothing. */
VYR_API void _vyr_dx_array_to_int(VyrGlobal *world, void *octets, uint32_t width);

#ifdef __cplusplus
}
#endif
#endif

/* Linking the E-XER decoder. Only control tables use this header.
 *
 * VyrControlTable.initFunc passes a routine for each kind of type that the table has, and one for each variant
 * (VYR_EXER_VARIANT_...) that the encoding instructions of its types select.
 */
#ifndef VYR_EXER_DECODER_H
#define VYR_EXER_DECODER_H

#include "exer_table.h"

#ifdef __cplusplus
extern "C" {
#endif

/* routines[i] handles kinds[i], and variantRoutines[i] handles variants[i]. The table must outlive the world. */
VYR_API void vyrLink_DExer(VyrGlobal *world, const VyrExerTable *table, uint16_t count, const uint32_t *kinds,
                           const VyrRoutine *routines, uint16_t variantCount, const uint32_t *variants,
                           const VyrRoutine *variantRoutines);

/* The value being decoded. Opaque. */
typedef struct VyrExerDecFrame VyrExerDecFrame;

/* By kind: INTEGER and ENUMERATED, huge INTEGER, BOOLEAN, NULL; REAL, REAL_DECIMAL, REAL_MIXED. */
VYR_API void _vyr_dex_int(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_huge_int(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_bool(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_null(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_real(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_char_real(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_mixed_real(VyrExerDecFrame *frame);

/* Character strings: CHAR_STRING_UNBND; _NLLTRM, _VARYING and TIME; _PAD; BMP_STRING and UNIVERSAL_STRING. */
VYR_API void _vyr_dex_unbnd_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_nlltrm_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_pad_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_4byte_char(VyrExerDecFrame *frame);

/* BIT STRING and OCTET STRING in every form. */
VYR_API void _vyr_dex_unbnd_bit(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_unbnd_octet(VyrExerDecFrame *frame);

/* OBJID_UNBND, _ARRAY, _LINK; _ENCODED and RELATIVE_OID_ENCODED; UTCTIME and GENERALIZEDTIME. */
VYR_API void _vyr_dex_unbnd_objid(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_array_objid(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_link_objid(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_encoded_objid(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_utc_time(VyrExerDecFrame *frame);

/* SEQUENCE and SET; SET, which is also the variant for USE-ORDER; CHOICE. */
VYR_API void _vyr_dex_seq(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_set(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_choice(VyrExerDecFrame *frame);

/* SET OF and SEQUENCE OF: with a count and an array; the other three are synonyms for all linked lists. */
VYR_API void _vyr_dex_unbnd_seqof(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_link_seqof(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_dlink_seqof(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_normal_link_sof(VyrExerDecFrame *frame);

/* Open types and ANY; CONTAINING. */
VYR_API void _vyr_dex_opentype(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_containing(VyrExerDecFrame *frame);

/* Variants of strings and open types: without and with BASE64. */
VYR_API void _vyr_dex_normal_unbnd_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_base64_unbnd_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_normal_nlltrm_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_base64_nlltrm_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_normal_pad_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_base64_pad_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_normal_4byte_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_base64_4byte_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_normal_unbnd_octet(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_base64_unbnd_octet(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_normal_opentype(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_base64_opentype(VyrExerDecFrame *frame);

/* Variants of REAL: plain, with MODIFIED-ENCODINGS, with DECIMAL. */
VYR_API void _vyr_dex_normal_real(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_modified_real(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_normal_char_real(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_modified_char_real(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_decimal_char_real(VyrExerDecFrame *frame);

/* Variants: plain SEQUENCE; USE-QNAME; ANY-ELEMENT; an item of ANY-ATTRIBUTES. */
VYR_API void _vyr_dex_normal_seq(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_qname_seq(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_anyel_nlltrm_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_anyattr_nlltrm_char(VyrExerDecFrame *frame);

/* The default for every kind and variant without a routine: fails with VYR_RC_BAD_REPRESENTATION. */
VYR_API void _vyr_dex_not_supported(VyrExerDecFrame *frame);

#ifdef __cplusplus
}
#endif
#endif

/* The E-XER decoder as generated code links it. Programs call none of this.
 *
 * The control table's start-up routine names the routines that its types need: by the kind of the type, and by the variant that
 * the routine of a kind picks for the type's encoding instructions (VYR_EXER_VARIANT_...).
 */
#ifndef VYR_EXER_DECODER_H
#define VYR_EXER_DECODER_H

#include "exer_table.h"

#ifdef __cplusplus
extern "C" {
#endif

/* routines[i] serves kinds[i], and variantRoutines[i] serves variants[i]. The table must outlive the world. */
VYR_API void vyrLink_DExer(VyrGlobal *world, const VyrExerTable *table, uint16_t count, const uint32_t *kinds,
                           const VyrRoutine *routines, uint16_t variantCount, const uint32_t *variants,
                           const VyrRoutine *variantRoutines);

/* The value that a routine reads the content of. Only the library looks inside. */
typedef struct VyrExerDecFrame VyrExerDecFrame;

/* By kind: INTEGER and ENUMERATED, huge INTEGER, BOOLEAN, NULL; REAL as a number, as text, as either. */
VYR_API void _vyr_dex_int(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_huge_int(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_bool(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_null(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_real(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_char_real(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_mixed_real(VyrExerDecFrame *frame);

/* Character strings: behind a pointer; ended by a NUL, in place behind a length, and TIME; in a fixed array; of 2 or 4
 * octets a character. */
VYR_API void _vyr_dex_unbnd_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_nlltrm_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_pad_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_4byte_char(VyrExerDecFrame *frame);

/* BIT STRING and OCTET STRING in every form. */
VYR_API void _vyr_dex_unbnd_bit(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_unbnd_octet(VyrExerDecFrame *frame);

/* Identifiers as arcs behind a pointer, in place, linked, and as contents octets; times as VyrTimeStruct. */
VYR_API void _vyr_dex_unbnd_objid(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_array_objid(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_link_objid(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_encoded_objid(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_utc_time(VyrExerDecFrame *frame);

/* SEQUENCE and SET; SET, which is also the variant for USE-ORDER; CHOICE. */
VYR_API void _vyr_dex_seq(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_set(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_choice(VyrExerDecFrame *frame);

/* SET OF and SEQUENCE OF: counted; and three names for the linked forms. */
VYR_API void _vyr_dex_unbnd_seqof(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_link_seqof(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_dlink_seqof(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_normal_link_sof(VyrExerDecFrame *frame);

/* Open types and ANY; CONTAINING. */
VYR_API void _vyr_dex_opentype(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_containing(VyrExerDecFrame *frame);

/* Variants of strings: as text and under BASE64. */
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

/* Components in their order; USE-QNAME; ANY-ELEMENT; an item of ANY-ATTRIBUTES. */
VYR_API void _vyr_dex_normal_seq(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_qname_seq(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_anyel_nlltrm_char(VyrExerDecFrame *frame);
VYR_API void _vyr_dex_anyattr_nlltrm_char(VyrExerDecFrame *frame);

/* Stands in every slot that was left out: "Data type has not been implemented yet". */
VYR_API void _vyr_dex_not_supported(VyrExerDecFrame *frame);

#ifdef __cplusplus
}
#endif
#endif

/* Linking the E-XER encoder. Only control tables use this header.
 *
 * VyrControlTable.initFunc passes a routine for each kind of type that the table has, and one for each variant
 * (VYR_EXER_VARIANT_...) that the encoding instructions of its types select. examples/order_table.c shows it.
 */
#ifndef VYR_EXER_ENCODER_H
#define VYR_EXER_ENCODER_H

#include "exer_table.h"

#ifdef __cplusplus
extern "C" {
#endif

/* routines[i] handles kinds[i], and variantRoutines[i] handles variants[i]. The table must outlive the world. */
VYR_API void vyrLink_EExer(VyrGlobal *world, const VyrExerTable *table, uint16_t count, const uint32_t *kinds,
                           const VyrRoutine *routines, uint16_t variantCount, const uint32_t *variants,
                           const VyrRoutine *variantRoutines);

/* Does nothing: older generated code calls it. */
VYR_API void vyrLink_Exer(VyrGlobal *world);

/* The value being encoded. Opaque. */
typedef struct VyrExerEncFrame VyrExerEncFrame;

/* By kind: INTEGER, huge INTEGER, ENUMERATED, BOOLEAN, NULL; REAL, REAL_DECIMAL, REAL_MIXED. */
VYR_API void _vyr_eex_int(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_huge_int(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_enum(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_bool(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_null(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_real(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_char_real(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_mixed_real(VyrExerEncFrame *frame);

/* Character strings: CHAR_STRING_PAD; BMP_STRING and UNIVERSAL_STRING; all others and TIME. */
VYR_API void _vyr_eex_pad_char(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_4byte_char(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_unbnd_char(VyrExerEncFrame *frame);

/* BIT STRING of fixed size and with a length; OCTET STRING. */
VYR_API void _vyr_eex_pad_bit(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_unbnd_bit(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_unbnd_octet(VyrExerEncFrame *frame);

/* OBJID_ARRAY and _UNBND; _LINK; _ENCODED and RELATIVE_OID_ENCODED; UTCTIME and GENERALIZEDTIME. */
VYR_API void _vyr_eex_unbnd_objid(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_link_objid(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_encoded_objid(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_utc_time(VyrExerEncFrame *frame);

/* SET and SEQUENCE; CHOICE; SET OF and SEQUENCE OF as an array, a singly and a doubly linked list. */
VYR_API void _vyr_eex_seq(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_choice(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_unbnd_seqof(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_link_seqof(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_dlink_seqof(VyrExerEncFrame *frame);

/* Open types, including _REF_A and _REF_B; ANY; CONTAINING. */
VYR_API void _vyr_eex_opentype(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_unbnd_any(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_containing(VyrExerEncFrame *frame);

/* By variant: VYR_EXER_VARIANT_NUMBER and _IDENTIFIER. */
VYR_API void _vyr_eex_normal_int(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_normal_enum(VyrExerEncFrame *frame);

/* _UNBND_CHAR, _PAD_CHAR and _NLLTRM_CHAR; the same three with BASE64; _WIDE_CHAR; _BASE64_WIDE_CHAR. */
VYR_API void _vyr_eex_normal_unbnd_char(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_base64_unbnd_char(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_normal_4byte_char(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_base64_4byte_char(VyrExerEncFrame *frame);

/* _OCTET and _OPEN_TYPE; _BASE64_OCTET and _BASE64_OPEN_TYPE. */
VYR_API void _vyr_eex_normal_unbnd_octet(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_base64_unbnd_octet(VyrExerEncFrame *frame);

/* _ANY_ELEMENT, _ANY_ATTRIBUTE and _QNAME. Types that keep unknown extensions need the first two. */
VYR_API void _vyr_eex_anyel_nlltrm_char(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_anyattr_nlltrm_char(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_qname_seq(VyrExerEncFrame *frame);

/* _REAL to _DECIMAL_CHAR_REAL. */
VYR_API void _vyr_eex_normal_real(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_modified_real(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_normal_char_real(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_modified_char_real(VyrExerEncFrame *frame);
VYR_API void _vyr_eex_decimal_char_real(VyrExerEncFrame *frame);

/* The default for every kind and variant without a routine: fails with VYR_RC_BAD_REPRESENTATION. */
VYR_API void _vyr_eex_not_supported(VyrExerEncFrame *frame);

/* Does nothing, like _vyr_eex_null: generated code refers to it so that it links with no other library. */
VYR_API void _vyr_run_MIRU_on_INTEL_X86_WINDOWS_AND_WINNT(VyrExerEncFrame *frame);

#ifdef __cplusplus
}
#endif
#endif

/* The Octet Encoding Rules (X.696), for control tables. Programs only select VYR_OER with vyrSetEncodingRules.
 *
 * VyrControlTable.initFunc passes a routine for each kind of type that the table has:
 *
 *     static const uint32_t kinds[] = {VYR_KIND_INTEGER, VYR_KIND_SEQUENCE};
 *     static const VyrRoutine encoders[] = {(VyrRoutine)_vyr_eo_int, (VyrRoutine)_vyr_eo_seq};
 *     vyrLinkEOer(world, 2, kinds, encoders);
 *
 * The library copies both arrays. If that runs out of memory, vyrinit returns VYR_RC_OUT_OF_MEMORY.
 */
#ifndef VYR_OER_H
#define VYR_OER_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

VYR_API void vyrLinkEOer(VyrGlobal *world, uint16_t count, const uint32_t *kinds, const VyrRoutine *routines);
VYR_API void vyrLinkDOer(VyrGlobal *world, uint16_t count, const uint32_t *kinds, const VyrRoutine *routines);

/* Opaque. Only the library calls the routines below. */
typedef struct VyrOerEncoder VyrOerEncoder;
typedef struct VyrOerDecoder VyrOerDecoder;
typedef struct VyrOerType VyrOerType;

/* ---- Encoding, with the kinds (VYR_KIND_...) that each routine handles ---- */

VYR_API void _vyr_eo_int(VyrOerEncoder *, const VyrOerType *, const void *value);              /* INTEGER: 0, 55 */
VYR_API void _vyr_eo_huge_int(VyrOerEncoder *, const VyrOerType *, const void *value);         /* 62 */
VYR_API void _vyr_eo_enum(VyrOerEncoder *, const VyrOerType *, const void *value);             /* 6, 58 */
VYR_API void _vyr_eo_bool(VyrOerEncoder *, const VyrOerType *, const void *value);             /* 8 */
VYR_API void _vyr_eo_null(VyrOerEncoder *, const VyrOerType *, const void *value);             /* 5 */
VYR_API void _vyr_eo_real(VyrOerEncoder *, const VyrOerType *, const void *value);             /* 7 */
VYR_API void _vyr_eo_char_real(VyrOerEncoder *, const VyrOerType *, const void *value);        /* 59 */
VYR_API void _vyr_eo_mixed_real(VyrOerEncoder *, const VyrOerType *, const void *value);       /* 60 */
VYR_API void _vyr_eo_pad_bit(VyrOerEncoder *, const VyrOerType *, const void *value);          /* BIT STRING: 1, 2 */
VYR_API void _vyr_eo_unbnd_bit(VyrOerEncoder *, const VyrOerType *, const void *value);        /* 3, 4 */
VYR_API void _vyr_eo_unbnd_octet(VyrOerEncoder *, const VyrOerType *, const void *value);      /* 20, 21; ANY: 9, 10 */
VYR_API void _vyr_eo_pad_char(VyrOerEncoder *, const VyrOerType *, const void *value);         /* 22 */
VYR_API void _vyr_eo_unbnd_char(VyrOerEncoder *, const VyrOerType *, const void *value);       /* 23, 25 */
VYR_API void _vyr_eo_nlltrm_char(VyrOerEncoder *, const VyrOerType *, const void *value);      /* 24; TIME: 78 */
VYR_API void _vyr_eo_4byte_char(VyrOerEncoder *, const VyrOerType *, const void *value);       /* 53, 54 */
VYR_API void _vyr_eo_utc_time(VyrOerEncoder *, const VyrOerType *, const void *value);         /* 29, 30 */
VYR_API void _vyr_eo_unbnd_objid(VyrOerEncoder *, const VyrOerType *, const void *value);      /* 26, 28 */
VYR_API void _vyr_eo_link_objid(VyrOerEncoder *, const VyrOerType *, const void *value);       /* 27 */
VYR_API void _vyr_eo_encoded_objid(VyrOerEncoder *, const VyrOerType *, const void *value);    /* 63, 74 */
VYR_API void _vyr_eo_seq(VyrOerEncoder *, const VyrOerType *, const void *value);              /* 11, 12, 56, 57 */
VYR_API void _vyr_eo_choice(VyrOerEncoder *, const VyrOerType *, const void *value);           /* 13 */
VYR_API void _vyr_eo_array_seqof(VyrOerEncoder *, const VyrOerType *, const void *value);      /* 14, 17 */
VYR_API void _vyr_eo_unbnd_seqof(VyrOerEncoder *, const VyrOerType *, const void *value);      /* 16, 19 */
VYR_API void _vyr_eo_link_seqof(VyrOerEncoder *, const VyrOerType *, const void *value);       /* 15, 18, 47, 48, 76, 77 */
VYR_API void _vyr_eo_opentype(VyrOerEncoder *, const VyrOerType *, const void *value);         /* 51, 64, 65 */
VYR_API void _vyr_eo_containing(VyrOerEncoder *, const VyrOerType *, const void *value);       /* 75 */
/* All other kinds: fails with VYR_RC_BAD_REPRESENTATION. */
VYR_API void _vyr_eo_not_supported(VyrOerEncoder *, const VyrOerType *, const void *value);

/* ---- Decoding ---- */

VYR_API void _vyr_do_int(VyrOerDecoder *, const VyrOerType *, void *place);                    /* INTEGER: 0, 55 */
VYR_API void _vyr_do_huge_int(VyrOerDecoder *, const VyrOerType *, void *place);               /* 62 */
VYR_API void _vyr_do_enum(VyrOerDecoder *, const VyrOerType *, void *place);                   /* 6, 58 */
VYR_API void _vyr_do_bool(VyrOerDecoder *, const VyrOerType *, void *place);                   /* 8 */
VYR_API void _vyr_do_null(VyrOerDecoder *, const VyrOerType *, void *place);                   /* 5 */
VYR_API void _vyr_do_real(VyrOerDecoder *, const VyrOerType *, void *place);                   /* 7 */
VYR_API void _vyr_do_char_real(VyrOerDecoder *, const VyrOerType *, void *place);              /* 59 */
VYR_API void _vyr_do_mixed_real(VyrOerDecoder *, const VyrOerType *, void *place);             /* 60 */
VYR_API void _vyr_do_pad_bit(VyrOerDecoder *, const VyrOerType *, void *place);                /* BIT STRING: 1, 2 */
VYR_API void _vyr_do_unbnd_bit(VyrOerDecoder *, const VyrOerType *, void *place);              /* 3, 4 */
VYR_API void _vyr_do_unbnd_octet(VyrOerDecoder *, const VyrOerType *, void *place);            /* 20, 21; ANY: 9, 10 */
VYR_API void _vyr_do_pad_char(VyrOerDecoder *, const VyrOerType *, void *place);               /* 22 */
VYR_API void _vyr_do_unbnd_char(VyrOerDecoder *, const VyrOerType *, void *place);             /* 25 */
VYR_API void _vyr_do_nlltrm_char(VyrOerDecoder *, const VyrOerType *, void *place);            /* 23, 24; TIME: 78 */
VYR_API void _vyr_do_4byte_char(VyrOerDecoder *, const VyrOerType *, void *place);             /* 53, 54 */
VYR_API void _vyr_do_utc_time(VyrOerDecoder *, const VyrOerType *, void *place);               /* 29, 30 */
VYR_API void _vyr_do_array_objid(VyrOerDecoder *, const VyrOerType *, void *place);            /* 26 */
VYR_API void _vyr_do_unbnd_objid(VyrOerDecoder *, const VyrOerType *, void *place);            /* 28 */
VYR_API void _vyr_do_link_objid(VyrOerDecoder *, const VyrOerType *, void *place);             /* 27 */
VYR_API void _vyr_do_encoded_objid(VyrOerDecoder *, const VyrOerType *, void *place);          /* 63, 74 */
VYR_API void _vyr_do_seq(VyrOerDecoder *, const VyrOerType *, void *place);                    /* 11, 12, 56, 57 */
VYR_API void _vyr_do_choice(VyrOerDecoder *, const VyrOerType *, void *place);                 /* 13 */
VYR_API void _vyr_do_array_seqof(VyrOerDecoder *, const VyrOerType *, void *place);            /* 14, 17 */
VYR_API void _vyr_do_unbnd_seqof(VyrOerDecoder *, const VyrOerType *, void *place);            /* 16, 19 */
VYR_API void _vyr_do_link_seqof(VyrOerDecoder *, const VyrOerType *, void *place);             /* 15, 18, 47, 48, 76, 77 */
VYR_API void _vyr_do_opentype(VyrOerDecoder *, const VyrOerType *, void *place);               /* 51, 64, 65 */
VYR_API void _vyr_do_containing(VyrOerDecoder *, const VyrOerType *, void *place);             /* 75 */
/* All other kinds: fails with VYR_RC_BAD_REPRESENTATION. */
VYR_API void _vyr_do_not_supported(VyrOerDecoder *, const VyrOerType *, void *place);

#ifdef __cplusplus
}
#endif
#endif

/* Linking the XER and CXER encoder (X.693), and user encoding functions.
 *
 * VyrControlTable.initFunc passes a routine for each kind of type that the table has:
 *
 *     static const uint32_t kinds[] = {VYR_KIND_INTEGER, VYR_KIND_SEQUENCE};
 *     static const VyrRoutine routines[] = {(VyrRoutine)_vyr_ex_int, (VyrRoutine)_vyr_ex_seq};
 *     vyrLinkEXer(world, 2, kinds, routines);
 *
 * A value of a kind without a routine fails with VYR_RC_BAD_REPRESENTATION. NULL needs none.
 */
#ifndef VYR_XER_ENCODER_H
#define VYR_XER_ENCODER_H

#include "base.h"

#ifdef __cplusplus
extern "C" {
#endif

/* routines[i] handles kinds[i]. Both arrays are copied; if that runs out of memory, vyrinit returns VYR_RC_OUT_OF_MEMORY. */
VYR_API void vyrLinkEXer(VyrGlobal *world, uint16_t count, const uint32_t *kinds, const VyrRoutine *routines);

/* Does nothing. Generated code calls it beside vyrLinkEXer and vyrLinkDXer. */
VYR_API void vyrLinkXer(VyrGlobal *world);

/* ---- Type routines, with the kinds that they handle. Only the encoder calls them. ---- */

typedef struct VyrXerEncFrame VyrXerEncFrame;

VYR_API void _vyr_ex_bool(VyrXerEncFrame *frame);          /* BOOLEAN */
VYR_API void _vyr_ex_int(VyrXerEncFrame *frame);           /* INTEGER, INTEGER_UNSIGNED */
VYR_API void _vyr_ex_huge_int(VyrXerEncFrame *frame);      /* HUGE_INTEGER */
VYR_API void _vyr_ex_enum(VyrXerEncFrame *frame);          /* ENUMERATED, ENUMERATED_UNSIGNED */
VYR_API void _vyr_ex_real(VyrXerEncFrame *frame);          /* REAL */
VYR_API void _vyr_ex_char_real(VyrXerEncFrame *frame);     /* REAL_DECIMAL */
VYR_API void _vyr_ex_mixed_real(VyrXerEncFrame *frame);    /* REAL_MIXED */
VYR_API void _vyr_ex_pad_bit(VyrXerEncFrame *frame);       /* BIT_STRING_INT, BIT_STRING_PAD */
VYR_API void _vyr_ex_unbnd_bit(VyrXerEncFrame *frame);     /* BIT_STRING_UNBND, BIT_STRING_VARYING */
VYR_API void _vyr_ex_unbnd_octet(VyrXerEncFrame *frame);   /* OCTET_STRING_UNBND, OCTET_STRING_VARYING */
VYR_API void _vyr_ex_pad_char(VyrXerEncFrame *frame);      /* CHAR_STRING_PAD */
VYR_API void _vyr_ex_unbnd_char(VyrXerEncFrame *frame);    /* CHAR_STRING_VARYING, CHAR_STRING_UNBND */
VYR_API void _vyr_ex_nlltrm_char(VyrXerEncFrame *frame);   /* CHAR_STRING_NLLTRM, TIME */
VYR_API void _vyr_ex_4byte_char(VyrXerEncFrame *frame);    /* BMP_STRING, UNIVERSAL_STRING */
VYR_API void _vyr_ex_utc_time(VyrXerEncFrame *frame);      /* UTCTIME, GENERALIZEDTIME */
VYR_API void _vyr_ex_unbnd_objid(VyrXerEncFrame *frame);   /* OBJID_ARRAY, OBJID_UNBND */
VYR_API void _vyr_ex_link_objid(VyrXerEncFrame *frame);    /* OBJID_LINK */
VYR_API void _vyr_ex_encoded_objid(VyrXerEncFrame *frame); /* OBJID_ENCODED, RELATIVE_OID_ENCODED */
VYR_API void _vyr_ex_seq(VyrXerEncFrame *frame);           /* SET, SEQUENCE, EMBEDDED_PDV, CHARACTER_STRING */
VYR_API void _vyr_ex_choice(VyrXerEncFrame *frame);        /* CHOICE */
VYR_API void _vyr_ex_unbnd_seqof(VyrXerEncFrame *frame);   /* SET_OF and SEQUENCE_OF: _ARRAY, _UNBND */
VYR_API void _vyr_ex_link_seqof(VyrXerEncFrame *frame);    /* _LINK */
VYR_API void _vyr_ex_dlink_seqof(VyrXerEncFrame *frame);   /* _DLINK, _DLINK_HDR */
VYR_API void _vyr_ex_unbnd_any(VyrXerEncFrame *frame);     /* ANY_UNBND */
VYR_API void _vyr_ex_opentype(VyrXerEncFrame *frame);      /* OPEN_TYPE */
VYR_API void _vyr_ex_defer(VyrXerEncFrame *frame);         /* OPEN_TYPE_REF_A, OPEN_TYPE_REF_B */
VYR_API void _vyr_ex_containing(VyrXerEncFrame *frame);    /* CONTAINING */
VYR_API void _vyr_ex_not_supported(VyrXerEncFrame *frame); /* fails with VYR_RC_BAD_REPRESENTATION */

/* ---- User encoding functions ----
 *
 * Attribute 0 of a type's name string selects a function (vyrInitUserFunctions) that writes the content of the type's elements:
 *
 *     int writeAddress(VyrGlobal *world, const void *value, VyrXerUserText *text, VyrXerUserAlloc allocate)
 *     {
 *         char dotted[16];
 *         text->length = formatAddress(dotted, value);
 *         memcpy(allocate(world, text), dotted, text->length);
 *         return 0;
 *     }
 *
 * The text goes into the document as it is; a length of 0 gives an empty-element tag. The function returns 0; or a negative
 * number when the encoder must not free the text; or a positive one, which ends the call with VYR_RC_SERIOUS_ERROR and appears
 * in the message.
 *
 * With attribute 1 the function is a VyrXerUserEncoderInContext, and that attribute's entry is the number of a context, below
 * VyrExtParms.userFunctionCount. The context argument is the most recently encoded value of a type whose attribute 2 has the
 * same number; for an absent component it is its DEFAULT value, or NULL.
 */

typedef struct VyrXerUserText
{
    uint32_t length;
    void *handle; /* of the memory manager */
    int32_t status;
} VyrXerUserText;

/* Sets text->handle and returns a buffer of text->length octets. */
typedef void *(*VyrXerUserAlloc)(VyrGlobal *world, VyrXerUserText *text);

typedef int (*VyrXerUserEncoder)(VyrGlobal *world, const void *value, VyrXerUserText *text, VyrXerUserAlloc allocate);
typedef int (*VyrXerUserEncoderInContext)(VyrGlobal *world, const void *value, const void *context, VyrXerUserText *text,
                                          VyrXerUserAlloc allocate);

#ifdef __cplusplus
}
#endif
#endif

/* Encoding rules, and the flags of encoding and decoding.
 *
 * vyrSetEncodingFlags and vyrSetDecodingFlags set a world's flags for all later calls. Names that say "encoder" or
 * "decoder" act there only.
 */
#ifndef VYR_FLAGS_H
#define VYR_FLAGS_H

/* Encoding rules, for vyrSetEncodingRules. */
enum VyrEncodingRules
{
    VYR_BER = 0,
    VYR_PER_ALIGNED = 1,
    VYR_PER_UNALIGNED = 2,
    VYR_DER = 3,
    VYR_ECN = 4, /* no coder serves these */
    VYR_XER = 5,
    VYR_CXER = 6,
    VYR_CER = 7,
    VYR_EXER = 8,
    VYR_OER = 9
};

#define IGNORE_PDU_TAG 0x1                 /* BER decoder: an outer tag that does not fit the PDU is accepted */
#define DEBUGPDU 0x2                       /* print a trace of what is coded, and every message */
#define BUFFER_PROVIDED 0x4                /* set by vyrEncode and vyrDecode when the caller gives the memory */
#define RESTRAIN 0x8                       /* decoder: a value may use no more than the decoding length */
#define DEFINITE 0x10                      /* BER encoder: definite lengths */
#define INDEFINITE 0x20                    /* BER encoder: indefinite lengths */
#define DETERMINE_ENC_LENGTH 0x40          /* encoder: count the octets, write none */
#define FRONT_ALIGN 0x80                   /* BER encoder, definite lengths: start at the front of the caller's buffer */
#define BACK_ALIGN 0x100                   /* BER encoder, indefinite lengths: end at the back of the caller's buffer */
#define TRAPPING 0x200                     /* set: memory faults are not trapped. Set VYR_TRAP_ACCESS_VIOLATIONS to trap them */
#define VYR_RELAXED 0x400                  /* decoder: accept forms that are longer than need be; never under DER and CER */
#define NOCONSTRAIN 0x800                  /* no constraint check */
#define OBJECT_HANDLE 0x1000               /* for the memory manager: the data pointer may name a marked object */
#define AUTOMATIC_ENCDEC 0x2000            /* code the contents of open types along with the value */
#define VYR_PRINT_MESSAGES 0x4000          /* print every message */
#define VYR_SKIP_UNKNOWN_XML 0x10000       /* E-XER decoder: pass over elements and attributes of no component */
#define VYR_TRAP_ACCESS_VIOLATIONS 0x20000 /* a bad pointer in a value ends the call with 14, not the process */
#define DONT_FREE_ENCODED 0x40000          /* decoder: keep the encoding of an open type beside its decoded value */
#define DONT_DO_ENCODED 0x80000            /* copier, comparator: leave out the encoded form of open and contained types */
#define DONT_DO_DECODED 0x100000           /* copier, comparator: leave out their decoded form */
#define SMART_POINTER 0x200000             /* for the memory manager, for the length of one of its calls */
#define DEFER 0x400000                     /* encoder: write values that were kept encoded as they are */
#define IGNORE_DEFER_DECODING 0x400000     /* decoder: decode at once what the specification defers */
#define STRICT_CONSTRAINT_CHECKING 0x800000 /* extensible constraints and ENUMERATED types are checked as well */
#define VYR_AUTO_ENCODE_WITHOUT_CHECKING_CONSTRAINT 0x1000000
#define COMPACT_XER_ENCODING 0x2000000 /* XML encoder: no line breaks, no indentation */
#define NO_XML_DECLARATION 0x4000000
#define STRICT_PER_ENCODING_OF_DEFAULT_VALUES 0x8000000
#define VYR_CHECK_STORED_XML 0x10000000           /* XER encoder: stored XML text must be well formed */
#define STRICT_ENCODING_DECODING_RULES 0x20000000 /* decoder: every rule of the standard */
#define COMPRESS 0x40000000                       /* encodings travel compressed */
#define VYR_DECLARE_ALL_NAMESPACES 0x80000000u /* E-XER encoder: the root element declares all of the table, used or not */

/* vyrSetInternalFlags */
#define VYR_API_NEGATIVE_PDUS 0x1        /* the copier accepts negative PDU numbers */
#define VYR_API_TYPE_INDEXES 0x2         /* PDU numbers are type indexes */
#define VYR_API_NO_OBJECT_HANDLES 0x4    /* with the flag above: the freeing walk marks no object handles */
#define VYR_API_FREE_BOUND_ENCODINGS 0x8 /* the freeing walk visits encodings of kind 65 */
#define VYR_API_CONSTRAINT_PATHS 0x10    /* constraint messages carry a numeric component path */
#define VYR_API_KEEP_CONTAINED 0x20      /* the BER decoder leaves contained values encoded */
#define VYR_API_XML_NEWLINE 0x200        /* the XML encoders end with a newline */
#define VYR_API_VISITED_SET 0x400        /* the freeing walk passes over blocks of the world's pointer set */

/* vyrSetPresetDecFlags */
#define VYR_PRESET_UPDATE_INPUT 0x1 /* the input buffer afterwards describes what follows the PDU */
#define VYR_PRESET_TYPE_INDEXES 0x2 /* PDU numbers are type indexes */
#define VYR_PRESET_USER_WORD 0x4    /* open types carry a fifth word */

#endif

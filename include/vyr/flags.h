/* Encoding rules, and the flags of encoding and decoding.
 *
 * vyrSetEncodingFlags and vyrSetDecodingFlags set a world's flags for all later calls. A flag whose comment says "encoder" or
 * "decoder" has an effect only there.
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
    VYR_ECN = 4, /* not supported */
    VYR_XER = 5,
    VYR_CXER = 6,
    VYR_CER = 7,
    VYR_EXER = 8,
    VYR_OER = 9
};

/* vyrSetEncodingFlags, vyrSetDecodingFlags */
#define VYR_IGNORE_PDU_TAG 0x1              /* BER decoder: accept any outermost tag, unless a list of tags chooses the PDU */
#define VYR_DEBUGPDU 0x2                    /* print a trace of the encoding, and all error messages */
#define VYR_BUFFER_PROVIDED 0x4             /* set by vyrEncode and vyrDecode when the caller provides the memory */
#define VYR_RESTRAIN 0x8 /* decoder: limit the value's memory to vyrSetDecodingLength, set before each decode */
#define VYR_DEFINITE 0x10                   /* BER encoder: definite lengths */
#define VYR_INDEFINITE 0x20                 /* BER encoder: indefinite lengths */
#define VYR_DETERMINE_ENC_LENGTH 0x40       /* encoder: count the octets, write none */
#define VYR_FRONT_ALIGN 0x80                /* BER encoder, definite lengths: start at the front of the caller's buffer */
#define VYR_BACK_ALIGN 0x100                /* BER encoder, indefinite lengths: end at the back of the caller's buffer */
#define VYR_TRAPPING 0x200                  /* despite its name: do NOT trap memory faults; see VYR_TRAP_ACCESS_VIOLATIONS */
#define VYR_RELAXED 0x400                   /* decoder: accept non-minimal encodings; ignored under DER and CER */
#define VYR_NOCONSTRAIN 0x800               /* do not check constraints */
#define VYR_OBJECT_HANDLE 0x1000            /* tells the memory manager that a data pointer may be a marked object */
#define VYR_AUTOMATIC_ENCDEC 0x2000         /* also encode and decode the contents of open types */
#define VYR_PRINT_MESSAGES 0x4000           /* print all error messages */
#define VYR_SKIP_UNKNOWN_XML 0x10000        /* E-XER decoder: drop unknown attributes, and most unknown elements */
#define VYR_TRAP_ACCESS_VIOLATIONS 0x20000  /* a bad pointer in a value ends only the call: VYR_RC_ACCESS_VIOLATION */
#define VYR_DONT_FREE_ENCODED 0x40000       /* decoder: keep an open type's encoding; see docs/security.md */
#define VYR_DONT_DO_ENCODED 0x80000         /* copying, comparing: ignore the encoded form of open and contained types */
#define VYR_DONT_DO_DECODED 0x100000        /* copying, comparing: ignore their decoded form */
#define VYR_SMART_POINTER 0x200000          /* set by the library for the memory manager, see memory_manager.h */
#define VYR_DEFER 0x400000 /* encoder: also encode deferred values (VYR_KIND_OPEN_TYPE_REF_A) that have only a decoded form */
#define VYR_IGNORE_DEFER_DECODING 0x400000  /* decoder: decode deferred values instead of keeping their encoding */
#define VYR_STRICT_CONSTRAINT_CHECKING 0x800000 /* also check extensible constraints; decoders ignore it */
#define VYR_AUTO_ENCODE_WITHOUT_CHECKING_CONSTRAINT 0x1000000 /* encoder: accept a value that is in no extensible object set */
#define VYR_COMPACT_XER_ENCODING 0x2000000  /* XML encoder: no line breaks, no indentation */
#define VYR_NO_XML_DECLARATION 0x4000000    /* XML encoder: no <?xml ...?> */
#define VYR_STRICT_PER_ENCODING_OF_DEFAULT_VALUES 0x8000000 /* PER encoder: omit simple components that equal their DEFAULT */
#define VYR_CHECK_STORED_XML 0x10000000     /* XML encoder: check that the stored XML of an open type is well-formed */
#define VYR_STRICT_ENCODING_DECODING_RULES 0x20000000 /* decoder: stricter checks; they do not enforce DER or CER */
#define VYR_COMPRESS 0x40000000             /* compress the output, decompress the input; see compression.h */
#define VYR_DECLARE_ALL_NAMESPACES 0x80000000u /* E-XER encoder: the root element also declares unused namespaces */

/* The same flags without the prefix; comments and documents use these names. */
#ifndef VYR_PREFIXED_NAMES_ONLY
#define IGNORE_PDU_TAG VYR_IGNORE_PDU_TAG
#define DEBUGPDU VYR_DEBUGPDU
#define BUFFER_PROVIDED VYR_BUFFER_PROVIDED
#define RESTRAIN VYR_RESTRAIN
#define DEFINITE VYR_DEFINITE
#define INDEFINITE VYR_INDEFINITE
#define DETERMINE_ENC_LENGTH VYR_DETERMINE_ENC_LENGTH
#define FRONT_ALIGN VYR_FRONT_ALIGN
#define BACK_ALIGN VYR_BACK_ALIGN
#define TRAPPING VYR_TRAPPING
#define NOCONSTRAIN VYR_NOCONSTRAIN
#define OBJECT_HANDLE VYR_OBJECT_HANDLE
#define AUTOMATIC_ENCDEC VYR_AUTOMATIC_ENCDEC
#define DONT_FREE_ENCODED VYR_DONT_FREE_ENCODED
#define DONT_DO_ENCODED VYR_DONT_DO_ENCODED
#define DONT_DO_DECODED VYR_DONT_DO_DECODED
#define SMART_POINTER VYR_SMART_POINTER
#define DEFER VYR_DEFER
#define IGNORE_DEFER_DECODING VYR_IGNORE_DEFER_DECODING
#define STRICT_CONSTRAINT_CHECKING VYR_STRICT_CONSTRAINT_CHECKING
#define COMPACT_XER_ENCODING VYR_COMPACT_XER_ENCODING
#define NO_XML_DECLARATION VYR_NO_XML_DECLARATION
#define STRICT_PER_ENCODING_OF_DEFAULT_VALUES VYR_STRICT_PER_ENCODING_OF_DEFAULT_VALUES
#define STRICT_ENCODING_DECODING_RULES VYR_STRICT_ENCODING_DECODING_RULES
#define COMPRESS VYR_COMPRESS
#endif

/* vyrSetInternalFlags */
#define VYR_API_NEGATIVE_PDUS 0x1        /* vyrCpyValue and vyrPrintPDU accept negative PDU numbers */
#define VYR_API_TYPE_INDEXES 0x2         /* PDU numbers are type indexes, but not for functions that print values */
#define VYR_API_NO_OBJECT_HANDLES 0x4    /* with the flag above: dpduWalk expects no marked objects */
#define VYR_API_FREE_BOUND_ENCODINGS 0x8 /* dpduWalk also visits the encodings of VYR_KIND_OPEN_TYPE_REF_B */
#define VYR_API_CONSTRAINT_PATHS 0x10    /* constraint messages carry a numeric component path */
#define VYR_API_KEEP_CONTAINED 0x20      /* the BER decoder leaves contained values encoded */
#define VYR_API_XML_NEWLINE 0x200        /* the XML encoders end with a newline */
#define VYR_API_VISITED_SET 0x400        /* dpduWalk skips the blocks in the world's pointer set */

/* vyrSetCompatibilityFlags: each brings back one thing that older releases did. vyrSetRuntimeVersion sets those of a release;
 * 0x80 is one of theirs, and has no effect. */
enum VyrCompatibilityFlags
{
    VYR_COMPAT_INDEXES_AND_BOUNDED_TIMES = 0x1,   /* PER: wide characters go by index; time structs have a length in 11..22 */
    VYR_COMPAT_SHORT_GENERALIZED_TIME = 0x2,      /* binary encoders: a GeneralizedTime struct goes without seconds of 00 */
    VYR_COMPAT_SHORT_UTC_TIME = 0x4,              /* the same for UTCTime */
    VYR_COMPAT_ALL_KNOWN_MULTIPLIER = 0x8,        /* PER: the size constraint of any character string is visible */
    VYR_COMPAT_EMPTY_OPEN_TYPES = 0x10,           /* PER encoder: a value without bits has the length 0 in an open type */
    VYR_COMPAT_ANY_TIME_ZONE = 0x20,              /* DER, CER: any zone; encoders: of UTCTime; decoders: with ANY_TIME_FORM */
    VYR_COMPAT_CODES_WITHOUT_BASE = 0x40,         /* PER: wide characters count from the base of their alphabet */
    VYR_COMPAT_BRACED_REALS = 0x100,              /* GetDisplayValueOfFloatType: {mantissa 15, base 10, exponent -1} */
    VYR_COMPAT_KEEP_REAL_TEXTS = 0x400,           /* DER, CER and PER encoders: decimal texts keep their form */
    VYR_COMPAT_EXCLUSIONS_IN_ROOT = 0x800,        /* PER: EXCEPT narrows an extension root */
    VYR_COMPAT_NO_ALPHABET_OUTSIDE_ROOT = 0x1000, /* PER: the alphabet is for strings in the extension root only */
    VYR_COMPAT_TIME_TEXTS_AS_OCTETS = 0x2000,     /* PER: times held as texts go as octets */
    VYR_COMPAT_KEEP_AFTER_LAST = 0x4000,          /* BER decoder: keep also what follows a type's last component */
    VYR_COMPAT_ANY_TIME_FORM = 0x8000,            /* DER, CER: accept any form of a time struct, and "z" in a text */
    VYR_COMPAT_KEEP_TRAILING_ZEROS = 0x20000,     /* PER encoder: of named bits without a size constraint */
    VYR_COMPAT_OLD_OBJECT_RULES = 0x80000,        /* extensible sets: only coders accept unknown objects, also for known keys */
    VYR_COMPAT_EXACT_SIZES = 0x100000,            /* decoder: blocks of exact size; PER: check sizes even with NOCONSTRAIN */
    VYR_COMPAT_IDENTIFY_ALL_UNIONS = 0x200000,    /* E-XER encoder: a type attribute also for UNTAGGED and ATTRIBUTE unions */
    VYR_COMPAT_ONE_FILE_MESSAGE = 0x400000        /* one message for all failures of files and sockets */
};

/* vyrSetPresetDecFlags */
#define VYR_PRESET_UPDATE_INPUT 0x1 /* the input buffer moves behind the octets that were read, also after a failure */
#define VYR_PRESET_TYPE_INDEXES 0x2 /* PDU numbers are type indexes, also those in the control table */
#define VYR_PRESET_USER_WORD 0x4    /* open types have a fifth, pointer-sized member for the application */

#endif

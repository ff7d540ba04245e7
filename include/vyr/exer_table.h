/* The E-XER table: what XML encoding instructions (X.693 clauses 18 to 39) add to the control table.
 *
 * E-XER needs this table, also for a specification without instructions. VyrControlTable.initFunc passes it to vyrLink_EExer
 * and vyrLink_DExer. The library only reads it. It has one record, VyrExerTypeInfo, for each type:
 *
 *   a component, an alternative, an element   the record at its type index
 *   the root value, a value in an open type   the record at its PDU number
 *
 * So PDU n must be type n, and type 0 is a dummy. Two uses of an ASN.1 type with different instructions are two types. Indexes
 * of components count from 0; 0xFFFF (VYR_EXER_NONE) stands for none.
 */
#ifndef VYR_EXER_TABLE_H
#define VYR_EXER_TABLE_H

#include "base.h"

#ifdef __cplusplus
extern "C" {
#endif

#define VYR_EXER_NONE 0xFFFF

/* ---- Name tables: a 16-bit value for each name ---- */

typedef struct VyrExerName
{
    const char *name; /* NULL: the empty name, or no namespace */
    uint16_t value;
} VyrExerName;

typedef struct VyrExerSortedNames
{
    uint16_t count;
    const VyrExerName *entries; /* sorted as by strcmp, NULL first */
} VyrExerSortedNames;

typedef struct VyrExerHashedName
{
    const char *name;
    uint16_t next; /* next entry of the hash chain; VYR_EXER_NONE ends it */
    uint16_t value;
} VyrExerHashedName;

/* The chain of a name begins at entry h modulo size, where h starts as seed + length and becomes h * 2 ^ octet for each octet,
 * in 32 bits. */
typedef struct VyrExerHashedNames
{
    const VyrExerHashedName *entries;
    uint32_t seed;
    uint16_t size;
} VyrExerHashedNames;

enum VyrExerNameTableKind
{
    VYR_EXER_ONE_NAME = 0,     /* data: VyrExerName */
    VYR_EXER_SORTED_NAMES = 1, /* data: VyrExerSortedNames */
    VYR_EXER_HASHED_NAMES = 2  /* data: VyrExerHashedNames */
};

typedef struct VyrExerNameTable
{
    uint16_t kind; /* VyrExerNameTableKind */
    const void *data;
} VyrExerNameTable;

/* ---- Name tables for names with a namespace ---- */

typedef struct VyrExerListedNamespace
{
    const char *name; /* NULL: no namespace */
    uint16_t kind;    /* 0: value is the result for every name; 1: value is an index into VyrExerNamespaceList.names */
    uint16_t value;
} VyrExerListedNamespace;

typedef struct VyrExerNamespaceList
{
    uint32_t count;
    const VyrExerListedNamespace *entries;
    const VyrExerNameTable *names;
} VyrExerNamespaceList;

typedef struct VyrExerNameMeaning
{
    const char *namespaceName;
    uint32_t value;
} VyrExerNameMeaning;

/* For a set of names in which no local name occurs in two namespaces. */
typedef struct VyrExerDistinctNames
{
    VyrExerNameTable names; /* its values are indexes into meanings */
    const VyrExerNameMeaning *meanings;
} VyrExerDistinctNames;

enum VyrExerQualifiedNamesFlags /* with neither, data is VyrExerDistinctNames */
{
    VYR_EXER_BY_NAMESPACE = 0x1, /* data: VyrExerNamespaceList */
    VYR_EXER_ONE_NAMESPACE = 0x2 /* data: the VyrExerNameTable of namespaceName */
};

typedef struct VyrExerQualifiedNames
{
    uint32_t flags;
    const void *data;
    const char *namespaceName;
    uint16_t otherNamespace; /* the result for a namespace that the table does not have */
    uint16_t emptyName;      /* the result for an empty local name */
} VyrExerQualifiedNames;

/* ---- What VyrExerTypeInfo.namedValues points to, by the role of the type ---- */

typedef struct VyrExerNamedValue32
{
    uint32_t value;
    const char *name;
} VyrExerNamedValue32;

typedef struct VyrExerNamedValue64
{
    uint32_t low;
    uint32_t high;
    const char *name;
} VyrExerNamedValue64;

enum VyrExerNamedValuesForm
{
    VYR_EXER_VALUES_BY_INDEX = 0, /* entries: const char *, the names of 0, 1, 2 ... */
    VYR_EXER_VALUES_32 = 1,       /* entries: VyrExerNamedValue32 */
    VYR_EXER_VALUES_64 = 2        /* entries: VyrExerNamedValue64 */
};

/* ENUMERATED, INTEGER with named numbers, BIT STRING with named bits, BOOLEAN with other texts than true and false. */
typedef struct VyrExerNamedValues
{
    uint16_t form; /* VyrExerNamedValuesForm */
    uint16_t count;
    const void *entries;
    VyrExerNameTable names; /* its values are indexes into entries */
    uint32_t longestName;   /* in octets */
} VyrExerNamedValues;

#define VYR_EXER_EXCEPT 0x1

/* ANY-ELEMENT and ANY-ATTRIBUTES with FROM or EXCEPT. */
typedef struct VyrExerRestriction
{
    uint8_t flags;               /* VYR_EXER_EXCEPT: the namespaces listed are the forbidden ones */
    VyrExerNameTable namespaces; /* a NULL name is ABSENT; an entry with the value VYR_EXER_NONE is not listed */
} VyrExerRestriction;

enum VyrExerMatchFlags
{
    VYR_EXER_AMBIGUOUS = 0x2,     /* an element may begin more than one component: the decoder tries them in turn */
    VYR_EXER_INSERTION_ONLY = 0x4 /* in positions[0] of a SEQUENCE: only insertionPoint is given */
};

/* The XML elements that can occur when a given component of a SEQUENCE is the next one expected. */
typedef struct VyrExerPosition
{
    uint32_t flags;                     /* VyrExerMatchFlags */
    const VyrExerQualifiedNames *names; /* components by the names of their first elements; NULL: compare one by one */
    uint16_t insertionPoint;            /* in positions[0]: the component after the extension insertion point; VYR_EXER_NONE:
                                           the insertion point is at the end */
} VyrExerPosition;

/* SEQUENCE. */
typedef struct VyrExerSequenceInfo
{
    const VyrExerQualifiedNames *attributes; /* ATTRIBUTE components by name; NULL: compare one by one */
    const VyrExerPosition *positions;        /* one for each component, or NULL */
} VyrExerSequenceInfo;

/* SET, and a SEQUENCE whose components come as USE-ORDER says. */
typedef struct VyrExerSetInfo
{
    const VyrExerQualifiedNames *attributes;
    uint32_t flags; /* VyrExerMatchFlags */
    const VyrExerQualifiedNames *names;
} VyrExerSetInfo;

/* CHOICE. */
typedef struct VyrExerChoiceInfo
{
    uint32_t flags;                     /* VyrExerMatchFlags */
    const VyrExerQualifiedNames *names; /* alternatives by element name; under USE-TYPE and USE-UNION by type name */
    uint16_t emptyAlternative;          /* the one that empty content stands for */
} VyrExerChoiceInfo;

/* SET OF and SEQUENCE OF without ANY-ATTRIBUTES. */
typedef struct VyrExerListInfo
{
    uint32_t unused;
    const VyrExerQualifiedNames *names; /* the elements that may begin an UNTAGGED item, or NULL */
    uint32_t leastCount;                /* the least number of items to decode when an item can have empty content */
} VyrExerListInfo;

/* ---- The record of a type ---- */

/* CHOICE: the alternatives that may carry a type identification attribute. SEQUENCE: how USE-ORDER names the components. */
typedef struct VyrExerComponentList
{
    uint16_t count;
    uint16_t orderIndex;         /* the component that holds the order */
    const uint16_t *indexes;     /* of alternatives */
    const uint32_t *orderValues; /* for each component, the enumerated value that names it */
} VyrExerComponentList;

/* Rarely needed properties of a type. */
typedef struct VyrExerTypeExtra
{
    const char *beforeTag; /* PI-OR-COMMENT: written as they are */
    const char *beforeValue;
    const char *afterValue;
    const char *afterTag;
    const void *defaultForEmpty; /* DEFAULT-FOR-EMPTY: the address of the value; with VYR_TYPE_POINTER and for linked lists, the
                                    pointer itself. For a SEQUENCE: a value of its character content, or one EMBED-VALUES
                                    string */
    const VyrExerComponentList *components;
    uint16_t nilIndex;          /* the component of USE-NIL, or that of VYR_EXER_CONTENT_COMPONENT */
    uint16_t anyAttrIndex;      /* with VYR_EXER_HAS_ANY_ATTRIBUTES */
    const uint16_t *defaultAlt; /* with VYR_EXER_ALTERNATIVE_ORDER: all alternatives in the order in which a decoder tries
                                   them; the first needs no type identification attribute */
} VyrExerTypeExtra;

/* flags0: the final encoding instructions. */
enum VyrExerInstructions
{
    VYR_EXER_ANY_ATTRIBUTES = 0x1,
    VYR_EXER_ANY_ELEMENT = 0x2,
    VYR_EXER_ATTRIBUTE = 0x4,
    VYR_EXER_BASE64 = 0x8,
    VYR_EXER_DECIMAL = 0x10,
    VYR_EXER_EMBED_VALUES = 0x20,
    VYR_EXER_LIST = 0x40,
    VYR_EXER_MODIFIED_ENCODINGS = 0x80,
    VYR_EXER_UNTAGGED = 0x100,
    VYR_EXER_USE_NIL = 0x200,
    VYR_EXER_USE_NUMBER = 0x400,
    VYR_EXER_USE_ORDER = 0x800,
    VYR_EXER_USE_QNAME = 0x1000,
    VYR_EXER_USE_TYPE = 0x2000,
    VYR_EXER_USE_UNION = 0x4000,
    VYR_EXER_WHITESPACE_REPLACE = 0x8000,
    VYR_EXER_WHITESPACE_COLLAPSE = 0x10000
};

/* flags1: mostly facts derived from the instructions. */
enum VyrExerTypeFlags
{
    VYR_EXER_OWN_NAME = 0x1,              /* NAME: the record's name replaces the identifier or type name */
    VYR_EXER_HOLDS_UNION = 0x2,           /* the type attribute of a USE-UNION CHOICE inside goes into this start tag */
    VYR_EXER_HAS_ATTRIBUTES = 0x4,        /* a component is ATTRIBUTE or ANY-ATTRIBUTES */
    VYR_EXER_NO_TYPE_ATTRIBUTE = 0x8,     /* if extra->components is NULL: no alternative has a type attribute */
    VYR_EXER_NO_NAME_CONFLICT = 0x10,     /* a USE-UNION alternative of a USE-TYPE CHOICE: its type names need no check */
    VYR_EXER_CONTENT_COMPONENT = 0x40,    /* the component at nilIndex is the character content of the element */
    VYR_EXER_ORDER_LEADS = 0x80,          /* USE-ORDER: the order component is first, or follows the EMBED-VALUES component; its
                                             values number the later components from 0 */
    VYR_EXER_QUALIFIED_CONTROLS = 0x100,  /* elements for control characters are in the namespace at rootNs */
    VYR_EXER_HOLDS_QNAMES = 0x200,        /* the start tag declares the namespaces of QNames in the content */
    VYR_EXER_TEXT = 0x400,                /* TEXT; on a character string: no control characters */
    VYR_EXER_HAS_ANY_ATTRIBUTES = 0x800,  /* the component at anyAttrIndex */
    VYR_EXER_FILL_DEFAULTS = 0x2000,      /* the decoder gives absent DEFAULT components their values */
    VYR_EXER_FRESH_PREFIXES = 0x4000,     /* items of ANY-ATTRIBUTES never use the prefixes of the table */
    VYR_EXER_MAY_BE_EMPTY = 0x8000,       /* a value may be encoded as nothing at all */
    VYR_EXER_CHECKED = 0x10000,           /* PDUs: check constraints; E-XER ignores VYR_TABLE_CONSTRAINTS */
    VYR_EXER_OWNS_BLOCKS = 0x20000,       /* a value contains pointers to allocated memory */
    VYR_EXER_BARE_ITEM = 0x40000,         /* as a list item it has no enclosing element: <true/><false/> */
    VYR_EXER_TAGGED_ITEMS = 0x80000,      /* a list whose items have tags: any without LIST and ANY-ATTRIBUTES */
    VYR_EXER_TYPE_ATTRIBUTE = 0x100000,   /* an alternative of USE-UNION that is named by a type attribute */
    VYR_EXER_ALTERNATIVE_ORDER = 0x400000, /* defaultAlt is set */
    VYR_EXER_RAW_COPY = 0x1000000,        /* ANY-ELEMENT: the decoder may keep the element's text as it stands, which else has
                                             its attributes in reverse. It does so unless a prefix in it is declared outside.
                                             Such a text relies on the default namespace around it */
    VYR_EXER_KEEP_UNKNOWN_TYPE = 0x2000000, /* extensible USE-TYPE: an unknown type name is an unknown alternative */
    VYR_EXER_BOOLEAN_DIGITS = 0x8000000   /* BOOLEAN is written as 1 and 0 */
};

typedef struct VyrExerTypeInfo
{
    uint32_t flags0;  /* VyrExerInstructions */
    uint32_t flags1;  /* VyrExerTypeFlags */
    const char *name; /* of the element or attribute with VYR_EXER_OWN_NAME; always of a root element */
    uint16_t nsIndex; /* the name's namespace in VyrExerTable.namespaces */
    uint16_t unused1;
    const void *namedValues;       /* one of the records above, or NULL */
    const VyrExerTypeExtra *extra; /* or NULL */
    const void *unused2[2];
} VyrExerTypeInfo;

/* ---- The table ---- */

enum VyrExerNamespaceFlags
{
    VYR_EXER_NS_CHOSEN = 0x1,     /* the program has set the prefix */
    VYR_EXER_NS_RESERVED = 0x2,   /* the program can neither set nor get the prefix */
    VYR_EXER_NS_UNDECLARED = 0x4, /* never declared on the root element, as the namespace of the prefix xml */
    VYR_EXER_NS_RARE = 0x8        /* not declared by VYR_DECLARE_ALL_NAMESPACES */
};

typedef struct VyrExerNamespace
{
    uint16_t flags; /* VyrExerNamespaceFlags */
    uint16_t unused;
    const char *name;   /* name tables and restrictions should use this same pointer */
    const char *prefix; /* NULL: the default namespace */
} VyrExerNamespace;

enum VyrExerTableFlags
{
    VYR_EXER_NAMESPACE_MODE = 0x7,    /* a mask */
    VYR_EXER_DEFAULT_ALLOWED = 0x1,   /* the mode in which a namespace may be the default one: all elements are qualified */
    VYR_EXER_SEARCH_ROOT_NAMES = 0x8, /* without rootNames, PDUs are found by the names in their records */
    VYR_EXER_NO_ROOT_DEFAULT = 0x10   /* the root element's namespace is not made the default automatically */
};

typedef struct VyrExerTable
{
    uint32_t flags; /* VyrExerTableFlags */
    const void *unused1[2];
    const VyrExerTypeInfo *records;
    int32_t nsCount;
    const VyrExerNamespace *namespaces;
    const void *unused2[2];
    const VyrExerQualifiedNames *rootNames; /* PDU numbers by the name of the root element, or NULL */
    const void *unused3;
    const char *basePrefix; /* plus a number: the prefix of namespaces that occur only in values */
    uint16_t controlNs;     /* of the attributes nil and type. Without it the decoder knows neither, and ignores only
                               schemaLocation and noNamespaceSchemaLocation of http://www.w3.org/2001/XMLSchema-instance */
    uint16_t rootNs;        /* of the elements that stand for control characters; declared on every root element */
} VyrExerTable;

/* Variants, for the second list of routines that the link functions take. The routine of a kind selects the variant from the
 * type's encoding instructions. */
enum
{
    VYR_EXER_VARIANT_NUMBER = 0,
    VYR_EXER_VARIANT_IDENTIFIER = 1,
    VYR_EXER_VARIANT_BASE64_UNBND_CHAR = 2,
    VYR_EXER_VARIANT_UNBND_CHAR = 3,
    VYR_EXER_VARIANT_BASE64_OCTET = 4,
    VYR_EXER_VARIANT_OCTET = 5,
    VYR_EXER_VARIANT_BASE64_PAD_CHAR = 6,
    VYR_EXER_VARIANT_PAD_CHAR = 7,
    VYR_EXER_VARIANT_BASE64_NLLTRM_CHAR = 8, /* 8 and 9: also VYR_KIND_CHAR_STRING_VARYING */
    VYR_EXER_VARIANT_NLLTRM_CHAR = 9,
    VYR_EXER_VARIANT_ANY_ELEMENT = 10,
    VYR_EXER_VARIANT_BASE64_WIDE_CHAR = 11,
    VYR_EXER_VARIANT_WIDE_CHAR = 12,
    VYR_EXER_VARIANT_ORDERED_SEQUENCE = 13, /* decoder only */
    VYR_EXER_VARIANT_QNAME = 14,
    VYR_EXER_VARIANT_SEQUENCE = 15, /* decoder only */
    VYR_EXER_VARIANT_ANY_ATTRIBUTE = 16,
    VYR_EXER_VARIANT_BASE64_OPEN_TYPE = 18,
    VYR_EXER_VARIANT_OPEN_TYPE = 19, /* encoder: an encoding that is not XML */
    VYR_EXER_VARIANT_REAL = 20,
    VYR_EXER_VARIANT_MODIFIED_REAL = 21,
    VYR_EXER_VARIANT_CHAR_REAL = 22,
    VYR_EXER_VARIANT_MODIFIED_CHAR_REAL = 23,
    VYR_EXER_VARIANT_DECIMAL_CHAR_REAL = 24,
    VYR_EXER_VARIANT_COUNT = 26
};

/* ---- For programs ---- */

/* Finds the PDU whose root element has this name; namespaceName may be NULL. If there is none, returns VYR_RC_INVALID_ENCODING
 * and sets *pdu to -1. */
VYR_API int vyrIdentifyPDUByEXERName(VyrGlobal *world, const char *namespaceName, const char *localName, int *pdu);

/* Chooses the prefix that this world writes for a namespace of the table; NULL makes it the default namespace. The string is
 * not copied. It must be an ASCII name without a colon, neither xml nor xmlns, and not in use for another namespace. */
VYR_API int vyrSetNamespacePrefix(VyrGlobal *world, const char *namespaceName, const char *prefix);
VYR_API int vyrGetNamespacePrefix(VyrGlobal *world, const char *namespaceName, const char **prefix);

#ifdef __cplusplus
}
#endif
#endif

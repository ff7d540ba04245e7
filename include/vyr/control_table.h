/* The control table: what the ASN.1 compiler knows of an application's types, as plain data.
 *
 * A program does not write these records by hand. The compiler generates them together with the C structs of the
 * values, and the program hands the table to vyrinit. Every part of the library finds its way through a value by
 * them alone: a type entry says how a value of the type lies in memory, a field entry says where a component lies in
 * its parent. Sizes and offsets are in octets.
 *
 * The records are a binary interface. In a 32-bit program a type entry takes 40 octets, a field entry 12, a
 * constraint node 8; in a 64-bit program the pointers, and with them the records, grow.
 */
#ifndef VYR_CONTROL_TABLE_H
#define VYR_CONTROL_TABLE_H

#include "base.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Type kinds: one ASN.1 type in one memory representation ----
 *
 * "length", "count" and "selector" stand for an integer of lenWidth octets at the start of the value; "data" lies at
 * dataOffset. Lengths count bits in BIT STRINGs, characters in BMPString and UniversalString, octets elsewhere.
 */
enum
{
    VYR_KIND_INTEGER = 0,            /* signed integer of lenWidth octets */
    VYR_KIND_BIT_STRING_INT = 1,     /* bound bits in an unsigned integer of size octets */
    VYR_KIND_BIT_STRING_PAD = 2,     /* fixed octet array of bound bits, the first bit in the top of the first octet */
    VYR_KIND_BIT_STRING_UNBND = 3,   /* length, pointer to the octets */
    VYR_KIND_BIT_STRING_VARYING = 4, /* length, octets in place */
    VYR_KIND_NULL = 5,               /* nothing */
    VYR_KIND_ENUMERATED = 6,         /* signed integer of lenWidth octets */
    VYR_KIND_REAL = 7,               /* double (size 8) or float (size 4) */
    VYR_KIND_BOOLEAN = 8,            /* one octet, 0 is FALSE */
    VYR_KIND_ANY_VARYING = 9,        /* length, encoding in place */
    VYR_KIND_ANY_UNBND = 10,         /* length, pointer to the encoding */
    VYR_KIND_SET = 11,               /* presence map, components */
    VYR_KIND_SEQUENCE = 12,          /* presence map, components */
    VYR_KIND_CHOICE = 13,            /* selector (1 is the first alternative, 0 none), the alternative as data */
    VYR_KIND_SET_OF_ARRAY = 14,      /* count, elements in place */
    VYR_KIND_SET_OF_LINK = 15,       /* pointer to the first node {next, element as data} */
    VYR_KIND_SET_OF_UNBND = 16,      /* count, pointer to the elements */
    VYR_KIND_SEQUENCE_OF_ARRAY = 17,
    VYR_KIND_SEQUENCE_OF_LINK = 18,
    VYR_KIND_SEQUENCE_OF_UNBND = 19,
    VYR_KIND_OCTET_STRING_UNBND = 20,   /* length, pointer */
    VYR_KIND_OCTET_STRING_VARYING = 21, /* length, octets in place */
    VYR_KIND_CHAR_STRING_PAD = 22,      /* fixed array of bound characters */
    VYR_KIND_CHAR_STRING_VARYING = 23,  /* length, characters in place */
    VYR_KIND_CHAR_STRING_NLLTRM = 24,   /* text that ends with a NUL */
    VYR_KIND_CHAR_STRING_UNBND = 25,    /* length, pointer */
    VYR_KIND_OBJID_ARRAY = 26,          /* 16-bit count, arcs of lenWidth octets in place */
    VYR_KIND_OBJID_LINK = 27,           /* pointer to the first node {next, arc as data} */
    VYR_KIND_OBJID_UNBND = 28,          /* 16-bit count, pointer to the arcs */
    VYR_KIND_UTCTIME = 29,              /* VyrTimeStruct */
    VYR_KIND_GENERALIZEDTIME = 30,      /* VyrTimeStruct */

    /* Strings in linked segments; the value is a pointer to the first. A segment is {next, then as the name says}. */
    VYR_KIND_OCTET_STRING_LINK_UNBND = 31,
    VYR_KIND_OCTET_STRING_LINK_VARYING = 32,
    VYR_KIND_BIT_STRING_LINK_UNBND = 33,
    VYR_KIND_BIT_STRING_LINK_VARYING = 34,
    VYR_KIND_CHAR_STRING_LINK_VARYING = 35,
    VYR_KIND_CHAR_STRING_LINK_NLLTRM = 36,
    VYR_KIND_CHAR_STRING_LINK_UNBND = 37,

    /* The same with segments {next, previous, ...}. */
    VYR_KIND_OCTET_STRING_DLINK_UNBND = 38,
    VYR_KIND_OCTET_STRING_DLINK_VARYING = 39,
    VYR_KIND_BIT_STRING_DLINK_UNBND = 40,
    VYR_KIND_BIT_STRING_DLINK_VARYING = 41,
    VYR_KIND_CHAR_STRING_DLINK_VARYING = 42,
    VYR_KIND_CHAR_STRING_DLINK_NLLTRM = 43,
    VYR_KIND_CHAR_STRING_DLINK_UNBND = 44,

    VYR_KIND_ANY_LINK = 45,
    VYR_KIND_ANY_DLINK = 46,
    VYR_KIND_SET_OF_DLINK = 47, /* pointer to the first node {next, previous, element as data} */
    VYR_KIND_SEQUENCE_OF_DLINK = 48,
    VYR_KIND_OBJECT_FIELD = 49,     /* only in information object classes: an object of another class */
    VYR_KIND_TYPE_FIELD = 50,       /* only in information object classes: the 16-bit PDU number of a type */
    VYR_KIND_OPEN_TYPE = 51,        /* VyrOpenTypeValue */
    VYR_KIND_BMP_STRING = 53,       /* length, pointer to 2-octet characters */
    VYR_KIND_UNIVERSAL_STRING = 54, /* length, pointer to 4-octet characters */
    VYR_KIND_INTEGER_UNSIGNED = 55,
    VYR_KIND_EMBEDDED_PDV = 56,     /* as SEQUENCE */
    VYR_KIND_CHARACTER_STRING = 57, /* as SEQUENCE */
    VYR_KIND_ENUMERATED_UNSIGNED = 58,
    VYR_KIND_REAL_DECIMAL = 59,         /* decimal text that ends with a NUL */
    VYR_KIND_REAL_MIXED = 60,           /* selector; 1: pointer to decimal text as data, else a double as data */
    VYR_KIND_HUGE_INTEGER = 62,         /* length, pointer to big-endian two's-complement octets */
    VYR_KIND_OBJID_ENCODED = 63,        /* length and the contents octets of the BER encoding; bound -1: behind a pointer */
    VYR_KIND_OPEN_TYPE_REF_A = 64,      /* open type bound to the PDU number in index */
    VYR_KIND_OPEN_TYPE_REF_B = 65,      /* the same; the freeing walk leaves its encoding alone */
    VYR_KIND_RELATIVE_OID_ENCODED = 74, /* as 63 */
    VYR_KIND_CONTAINING = 75,           /* the encoded form and, with count 2 or more, a pointer to the decoded value */
    VYR_KIND_SET_OF_DLINK_HDR = 76,     /* {first node, last node, count}; offsets in VyrExtParms */
    VYR_KIND_SEQUENCE_OF_DLINK_HDR = 77,
    VYR_KIND_TIME = 78,    /* ISO 8601 text that ends with a NUL */
    VYR_KIND_SKIPPED = 84, /* the slot of per-kind tables for kinds they do not know */
    VYR_KIND_COUNT = 85
};

/* ---- Types ---- */

enum VyrTypeFlags
{
    VYR_TYPE_POINTER = 0x1,          /* the field holds the address of the value; NULL means absent */
    VYR_TYPE_OBJECT_HANDLE = 0x2,    /* the data may be a marked file or memory object instead of octets */
    VYR_TYPE_EXTENSIBLE = 0x4,       /* the type has an extension mark */
    VYR_TYPE_DEFINITE = 0x8,         /* BER writes it with definite lengths unless told otherwise */
    VYR_TYPE_SIZE_BOUNDED = 0x10,    /* no more than bound units fit */
    VYR_TYPE_NO_NAME = 0x20,         /* the type has no name of its own */
    VYR_TYPE_TRUNCATE = 0x40,        /* decoders drop what does not fit; an open type: a relation or type constraint */
    VYR_TYPE_PER_BOUNDS = 0x80,      /* the node at constraint holds the PER-visible bounds */
    VYR_TYPE_SCOPE = 0x100,          /* a scope of component relations begins here */
    VYR_TYPE_ELEMENT_SCOPE = 0x200,  /* each value is a relation scope of its own */
    VYR_TYPE_ROOT_SIZE = 0x400,      /* strings of an extensible type: PER compares the length with the extension root */
    VYR_TYPE_EXTENSION_ENUM = 0x800, /* ENUMERATED: a second enumerator table follows the first */
    VYR_TYPE_ADDITIONS = 0x800,      /* SET, SEQUENCE, CHOICE: bound is the number of extension additions */
    VYR_TYPE_FIXED_SIZE = 0x2000,    /* strings: all have bound units, so OER writes no length */
    VYR_TYPE_CANONICAL_SET = 0x2000, /* SET: the field entries stand in the order that DER wants */
    VYR_TYPE_ANY_ALPHABET = 0x4000,  /* character strings: nobody checks the characters */
    VYR_TYPE_FIXED_SYNTAX = 0x8000   /* EMBEDDED PDV, CHARACTER STRING: PER does not encode the first component */
};

typedef struct VyrTypeEntry
{
    int32_t bound;       /* upper bound or fixed size in the kind's unit, negative: none; CONTAINING: the contents'
                            encoding rules, -1 the outer ones */
    uint32_t tagIndex;   /* the type's tags in VyrControlTable.tags: a count, then the tags, outermost first */
    uint32_t subKind;    /* character strings: universal tag number; TIME: 14, 31 to 34; SET OF and SEQUENCE OF: 0, or 1 more
                            than the field entry that names an element; SET, SEQUENCE, CHOICE: tag lists, see below */
    const char *name;    /* name string: read it with name_of */
    uint32_t size;       /* octets of the value; of what it points to when it is held through a pointer */
    uint32_t count;      /* components or alternatives; octets of an element; width of an arc; 2: CONTAINING has a
                            decoded form; open types: 0 or the three offsets described at VyrOpenTypeValue */
    uint16_t lenWidth;   /* octets of the integer, length, count, selector or presence map */
    uint16_t dataOffset; /* where data, pointer or element lie */
    uint16_t flags;      /* VyrTypeFlags */
    uint16_t index;      /* first field entry; element type; ENUMERATED table or named values; PDU of a bound open type */
    uint32_t kind;       /* VYR_KIND_... */
    uint16_t constraint; /* first node in VyrControlTable.constraints */
    uint16_t unused;
} VyrTypeEntry;

/* ---- Components and alternatives ---- */

enum VyrFieldFlags
{
    VYR_FIELD_OPTIONAL = 0x1,    /* may be absent: OPTIONAL or DEFAULT */
    VYR_FIELD_NAMED = 0x2,       /* a name lies at valueSlot, before any DEFAULT value */
    VYR_FIELD_DEFAULT = 0x4,     /* with OPTIONAL: has a DEFAULT value; alone: removed from the specification */
    VYR_FIELD_ADDITION = 0x8,    /* extension addition */
    VYR_FIELD_REFERENCED = 0x10, /* a component relation refers to it */
    VYR_FIELD_UNIQUE = 0x40,     /* information object classes: the key field */
    VYR_FIELD_GROUP = 0x80,      /* member of an extension addition group */
    VYR_FIELD_MAY_BE_ABSENT = VYR_FIELD_OPTIONAL | VYR_FIELD_ADDITION | VYR_FIELD_GROUP
};

typedef struct VyrFieldEntry
{
    uint32_t offset;     /* of the component in its parent */
    uint16_t type;       /* index into VyrControlTable.types */
    int16_t presenceBit; /* in the parent's presence map; negative: a pointer, present when not NULL */
    uint16_t valueSlot;  /* in VyrControlTable.values: name (when named), then DEFAULT value */
    uint8_t flags;       /* VyrFieldFlags */
    uint8_t unused;
} VyrFieldEntry;

/* How decoders find a component by its tag. A lookup list in VyrControlTable.tags is a count, then pairs {tag, number of the
 * component} in the order of tags, where tag 0 stands for any other. subKind is the index of
 *   SET, CHOICE: one list for all components;
 *   SEQUENCE:    one index of a list for each component, of what may come when it is the next one. When the first list does not
 *                follow at once, the number of the component before which newer versions put theirs stands between. With any
 *                bit of 0xF800 in dataOffset: one tag a component in VyrExtParms.componentTags, then that number.
 * The low bits of a SET's or SEQUENCE's dataOffset count the components outside of additions that may be absent. */

/* ---- Constraints and named values ---- */

typedef struct VyrConstraintNode
{
    uint8_t op;   /* how the node combines with the next; 0 ends the list */
    uint8_t kind; /* 0 to 31 */
    uint16_t unused;
    uintptr_t data; /* an address, an index, or two 16-bit halves in the low 32 bits */
} VyrConstraintNode;

/* One component in WITH COMPONENTS. */
enum VyrComponentConstraintFlags
{
    VYR_COMPONENT_LAST = 0x1,       /* ends the list */
    VYR_COMPONENT_CONSTRAINED = 0x2 /* constraint is the component's own list of nodes */
};

typedef struct VyrComponentConstraint
{
    uint8_t presence; /* 0: nothing is said, 1 ABSENT, 2 PRESENT, 3 OPTIONAL */
    uint8_t flags;
    uint16_t field; /* index into VyrControlTable.fields */
    uint16_t constraint;
} VyrComponentConstraint;

typedef struct VyrNamedOidEntry
{
    const char *name;
    const void *value; /* an OBJECT IDENTIFIER value */
    uint16_t type;     /* of that value */
    uint16_t unused;
} VyrNamedOidEntry;

/* ---- Information object sets ---- */

/* An object: a value of the set's class, a SEQUENCE type whose fields are those of the class. */
typedef struct VyrInfoObject
{
    struct VyrInfoObject *next;
    void *object;
    struct VyrInfoObject *previous;
    uintptr_t unused;
} VyrInfoObject;

typedef struct VyrInfoObjectSet
{
    VyrInfoObject *first;
    uint16_t type; /* of the class */
    void *keys;    /* these two are the library's own: an index by the UNIQUE field, and its size */
    uint16_t keyCount;
    uint32_t unused[2];
    uint32_t count; /* kept for sets that change while the program runs */
} VyrInfoObjectSet;

/* ---- The table ----
 *
 * Names, DEFAULT values and enumerators stand in the value table, an array of pointer-sized slots:
 *   a component     its name, when it is named; then its DEFAULT value. What is held through a pointer, and the head of a
 *                   linked list of elements or arcs, stands in the slot itself; of other values the slot holds the address.
 *                   NULL is a value of zero octets.
 *   an ENUMERATED   the number of enumerators, the address of their values (int32_t) and, with VYR_TABLE_ENUM_NAMES, a name
 *                   for each. With VYR_TYPE_EXTENSION_ENUM the same again for those behind the extension mark.
 */

#define VYR_TABLE_VERSION 15
#define VYR_NO_TYPE 0xFFFF /* in pduMap: the number has no type */

enum VyrTableFlags
{
    VYR_TABLE_ENUM_NAMES = 0x1,   /* ENUMERATED tables carry identifiers */
    VYR_TABLE_ENUM_INDEXES = 0x2, /* ENUMERATED values are held as positions in their table */
    VYR_TABLE_NO_PER = 0x4,       /* 0x4, 0x8, 0x40, 0x80: encoding rules that start-up leaves out */
    VYR_TABLE_NO_BER_DER = 0x8,
    VYR_TABLE_CONSTRAINTS = 0x10,    /* values are checked before encoding and after decoding */
    VYR_TABLE_PDU_BEFORE_TAG = 0x20, /* BER decoders believe the caller's PDU number before the outer tag */
    VYR_TABLE_NO_BER_PER = 0x40,
    VYR_TABLE_NO_BER_PER_DER = 0x80,
    VYR_TABLE_PER_PREBUILT = 0x100,    /* the PER alphabet tables need not be built */
    VYR_TABLE_KEEP_UNKNOWN = 0x1000,   /* unknown extension additions stay in the value */
    VYR_TABLE_AUTO_OPEN_TYPES = 0x4000 /* AUTOMATIC_ENCDEC is allowed */
};

typedef struct VyrControlTable
{
    void (*initFunc)(VyrGlobal *world); /* calls the vyrLink... functions of what the specification needs */
    int32_t pduTagList;                 /* in tags: a count, then pairs {tag, PDU number} by tag; negative: none */
    uint16_t version;                   /* VYR_TABLE_VERSION */
    uint16_t flags;                     /* VyrTableFlags */
    uint16_t pduCount;                  /* PDU numbers run from 1 */
    uint16_t typeCount;
    const uint16_t *pduMap; /* type index of each PDU number, or VYR_NO_TYPE */
    const VyrTypeEntry *types;
    const VyrFieldEntry *fields;
    const uintptr_t *values; /* names, DEFAULT values, ENUMERATED tables, alphabets. Start-up writes into what alphabets
                                point to: the index tables of PER */
    const uint16_t *tags;    /* class << 14 | number */
    const VyrConstraintNode *constraints;
    const VyrComponentConstraint *componentConstraints;
    const VyrNamedOidEntry *namedOids;
    uint16_t namedOidCount;
    const VyrInfoObjectSet *objectSets;
    uint16_t objectSetCount;
} VyrControlTable;

/* ---- Reading the table ---- */

/* Name strings may begin with attributes, so read them through these. name_of gives the plain name ("<anonymous>" for
 * NULL), vyrIsSetFlag whether attribute n is set, vyrGetUserFunction the routine that belongs to a set attribute, from
 * the table given to vyrInitUserFunctions. */
VYR_API const char *name_of(const char *nameString);
VYR_API int vyrIsSetFlag(const char *nameString, int16_t n);
VYR_API VyrRoutine vyrGetUserFunction(VyrGlobal *world, const char *nameString, int16_t n);

/* The ASN.1 name of a type's kind: "INTEGER", "UTF8String", ... */
VYR_API const char *vyr_typename(const VyrTypeEntry *type);

/* The name string of the type at an index of the table, attributes included; NULL when there is none. */
VYR_API const char *vyrGetPDUName(VyrGlobal *world, uint16_t typeIndex);

/* Where the DEFAULT value of a field entry lies; NULL when it has none, or one of zero octets. */
VYR_API const void *vyrGetDefaultValue(VyrGlobal *world, uint32_t fieldIndex);

#ifdef __cplusplus
}
#endif
#endif

/* The control table: a description of an application's ASN.1 types and their C representation, as constant data.
 *
 * An ASN.1 compiler generates the table together with the C structs, or it is written by hand: docs/tables.md shows how, and
 * docs/table_reference.md has the details. The program passes the table to vyrinit. A type entry describes the representation
 * of one type, a field entry one component or alternative. Sizes and offsets are in octets. The library trusts the table and
 * does not validate it.
 *
 * The structs are a binary interface. In a 32-bit program a type entry takes 40 octets, a field entry 12, a constraint node 8;
 * in a 64-bit program they grow with their pointers.
 */
#ifndef VYR_CONTROL_TABLE_H
#define VYR_CONTROL_TABLE_H

#include "base.h"
#include "constraint_nodes.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Type kinds: one ASN.1 type in one memory representation ----
 *
 * "length", "count" and "selector" stand for an integer of lenWidth octets at the start of the value; the data or the pointer
 * to it is at dataOffset. Lengths count bits in BIT STRINGs, characters in BMPString and UniversalString, octets elsewhere.
 */
enum
{
    VYR_KIND_INTEGER = 0,            /* signed integer of lenWidth octets */
    VYR_KIND_BIT_STRING_INT = 1,     /* bound bits in an unsigned integer of size octets */
    VYR_KIND_BIT_STRING_PAD = 2,     /* fixed octet array of bound bits, the first bit in the top of the first octet */
    VYR_KIND_BIT_STRING_UNBND = 3,   /* length, pointer to the octets */
    VYR_KIND_BIT_STRING_VARYING = 4, /* length, octets inline */
    VYR_KIND_NULL = 5,               /* nothing */
    VYR_KIND_ENUMERATED = 6,         /* signed integer of lenWidth octets */
    VYR_KIND_REAL = 7,               /* double (size 8) or float (size 4) */
    VYR_KIND_BOOLEAN = 8,            /* one octet, 0 is FALSE */
    VYR_KIND_ANY_VARYING = 9,        /* length, encoding inline */
    VYR_KIND_ANY_UNBND = 10,         /* length, pointer to the encoding */
    VYR_KIND_SET = 11,               /* presence map, components */
    VYR_KIND_SEQUENCE = 12,          /* presence map, components */
    VYR_KIND_CHOICE = 13,            /* selector (1 is the first alternative, 0 none), the alternative as data */
    VYR_KIND_SET_OF_ARRAY = 14,      /* count, elements inline */
    VYR_KIND_SET_OF_LINK = 15,       /* pointer to the first node {next, element as data} */
    VYR_KIND_SET_OF_UNBND = 16,      /* count, pointer to the elements */
    VYR_KIND_SEQUENCE_OF_ARRAY = 17,
    VYR_KIND_SEQUENCE_OF_LINK = 18,
    VYR_KIND_SEQUENCE_OF_UNBND = 19,
    VYR_KIND_OCTET_STRING_UNBND = 20,   /* length, pointer */
    VYR_KIND_OCTET_STRING_VARYING = 21, /* length, octets inline */
    VYR_KIND_CHAR_STRING_PAD = 22,      /* fixed array of bound characters */
    VYR_KIND_CHAR_STRING_VARYING = 23,  /* length, characters inline */
    VYR_KIND_CHAR_STRING_NLLTRM = 24,   /* NUL-terminated string */
    VYR_KIND_CHAR_STRING_UNBND = 25,    /* length, pointer */
    VYR_KIND_OBJID_ARRAY = 26,          /* 16-bit count, arcs of lenWidth octets inline */
    VYR_KIND_OBJID_LINK = 27,           /* pointer to the first node {next, arc as data} */
    VYR_KIND_OBJID_UNBND = 28,          /* 16-bit count, pointer to the arcs */
    VYR_KIND_UTCTIME = 29,              /* VyrTimeStruct */
    VYR_KIND_GENERALIZEDTIME = 30,      /* VyrTimeStruct */

    /* Strings in linked segments; the value points to the first. A segment is {next, then as the kind's name ends}. */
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
    VYR_KIND_REAL_DECIMAL = 59,         /* decimal text, NUL-terminated */
    VYR_KIND_REAL_MIXED = 60,           /* selector; 1: pointer to decimal text as data, else a double as data */
    VYR_KIND_HUGE_INTEGER = 62,         /* length, pointer to big-endian two's-complement octets */
    VYR_KIND_OBJID_ENCODED = 63,        /* length and the contents octets of the BER encoding; bound -1: pointer to them */
    VYR_KIND_OPEN_TYPE_REF_A = 64,      /* VyrOpenTypeValue of the one PDU in index: deferred decoding */
    VYR_KIND_OPEN_TYPE_REF_B = 65,      /* the same. Set VYR_API_FREE_BOUND_ENCODINGS, or vyrFreePDU frees encodings only while
                                           the world's rules are XER or canonical XER */
    VYR_KIND_RELATIVE_OID_ENCODED = 74, /* as VYR_KIND_OBJID_ENCODED */
    VYR_KIND_CONTAINING = 75,           /* the encoded form and, with count 2 or more, a pointer to the decoded value */
    VYR_KIND_SET_OF_DLINK_HDR = 76,     /* {first node, last node, count}; offsets in VyrExtParms */
    VYR_KIND_SEQUENCE_OF_DLINK_HDR = 77,
    VYR_KIND_TIME = 78,    /* ISO 8601 text, NUL-terminated */
    VYR_KIND_SKIPPED = 84, /* not a type: the entry of routine tables for unknown kinds */
    VYR_KIND_COUNT = 85
};

/* ---- Types ---- */

/* Some bits have two names, for two meanings. */
enum VyrTypeFlags
{
    VYR_TYPE_POINTER = 0x1,       /* the parent holds a pointer to the value; NULL means absent */
    VYR_TYPE_OBJECT_HANDLE = 0x2, /* the data pointer may be a marked object, such as a file (memory.h) */
    VYR_TYPE_EXTENSIBLE = 0x4,    /* the type or its constraint has an extension marker */
    VYR_TYPE_DEFINITE = 0x8,      /* as a PDU, BER encodes it with definite lengths unless the flags have INDEFINITE */
    VYR_TYPE_SIZE_BOUNDED = 0x10, /* bound is the capacity or the largest size */
    VYR_TYPE_NO_NAME = 0x20,      /* the type has no name of its own */

    /* One bit with two effects: it can't be set for one without the other. */
    VYR_TYPE_CONSTRAINED = 0x40, /* the type has constraint nodes. Without this flag the checker ignores them */
    VYR_TYPE_TRUNCATE = 0x40,    /* with VYR_TYPE_SIZE_BOUNDED, encoders and decoders enforce bound themselves, unless their
                                    flags have NOCONSTRAIN. Decoders refuse a larger value; if the type is extensible, they
                                    may instead drop the excess (docs/table_reference.md) */

    VYR_TYPE_PER_BOUNDS = 0x80,      /* the first constraint node is VYR_CONSTRAINT_BOUNDS or _LOWER_BOUND */
    VYR_TYPE_SCOPE = 0x100,          /* the outermost type that a component relation constraint refers into */
    VYR_TYPE_ELEMENT_SCOPE = 0x200,  /* likewise, for a list element: each value is a scope of its own */
    VYR_TYPE_ROOT_SIZE = 0x400,      /* extensible strings: the extension marker is in the SIZE constraint */
    VYR_TYPE_EXTENSION_ENUM = 0x800, /* ENUMERATED: a table of additional enumerators follows that of the root */
    VYR_TYPE_ADDITIONS = 0x800,      /* SET, SEQUENCE, CHOICE: has extension additions; bound is their number */
    VYR_TYPE_FIXED_SIZE = 0x2000,    /* strings: the size is always bound, so OER encodes no length */
    VYR_TYPE_CANONICAL_SET = 0x2000, /* SET: the field entries are in DER's order, so the encoder need not sort */
    VYR_TYPE_ANY_ALPHABET = 0x4000,  /* character strings: the checker skips the alphabet of the string type itself */
    VYR_TYPE_FIXED_SYNTAX = 0x8000   /* EMBEDDED PDV, CHARACTER STRING: PER does not encode the first component */
};

/* The meaning of most members depends on the kind. */
typedef struct VyrTypeEntry
{
    int32_t bound;       /* capacity, largest or fixed size, in the unit of the length and including a terminating NUL;
                            negative: none. CONTAINING: the contents' encoding rules, -1 for those of the outer value */
    uint32_t tagIndex;   /* the type's tags in VyrControlTable.tags: a count, then the tags, outermost first */
    uint32_t subKind;    /* character strings: universal tag number; TIME: 14, 31 to 34; SET OF, SEQUENCE OF: 0, or 1 + the
                            index of a field entry that names the element; SET, SEQUENCE, CHOICE: lookup lists, see below */
    const char *name;    /* name string, see name_of */
    uint32_t size;       /* sizeof the value. With VYR_TYPE_POINTER: sizeof what the pointer points to, so 1 for a char *
                            that points to a NUL-terminated string without a bound */
    uint32_t count;      /* number of components or alternatives; sizeof an element or an arc. INTEGER: OER's fixed number of
                            octets << 16. Character strings: bits per character in unaligned PER. CONTAINING: 2 when it has
                            a decoded form. Open types: 0, or the layout described at VyrOpenTypeValue */
    uint16_t lenWidth;   /* sizeof the integer, length, count, selector or presence map. Also the width of each bound in
                            constraint nodes: set it even for a kind without a length, if the type has a SIZE constraint */
    uint16_t dataOffset; /* offset of the data, the pointer to it, the alternative, or the element in a list node */
    uint16_t flags;      /* VyrTypeFlags */
    uint16_t index;      /* first field entry; type of the element; in VyrControlTable.values: enumerators, named numbers,
                            named bits or alphabet; PDU number of VYR_KIND_OPEN_TYPE_REF_A and _B */
    uint32_t kind;       /* VYR_KIND_... */
    uint16_t constraint; /* first node in VyrControlTable.constraints, see constraint_nodes.h */
    uint16_t unused;
} VyrTypeEntry;

/* ---- Components and alternatives ---- */

enum VyrFieldFlags
{
    VYR_FIELD_OPTIONAL = 0x1,    /* may be absent: OPTIONAL or DEFAULT */
    VYR_FIELD_NAMED = 0x2,       /* values[valueSlot] is its name; a DEFAULT value follows the name */
    VYR_FIELD_DEFAULT = 0x4,     /* with OPTIONAL: has a DEFAULT value; alone: removed from the specification */
    VYR_FIELD_ADDITION = 0x8,    /* extension addition */
    VYR_FIELD_REFERENCED = 0x10, /* a component relation constraint refers to it */
    VYR_FIELD_UNIQUE = 0x40,     /* information object classes: the key field */
    VYR_FIELD_GROUP = 0x80,      /* member of an extension addition group; adjacent groups differ in VYR_FIELD_ADDITION */
    VYR_FIELD_MAY_BE_ABSENT = VYR_FIELD_OPTIONAL | VYR_FIELD_ADDITION | VYR_FIELD_GROUP
};

typedef struct VyrFieldEntry
{
    uint32_t offset;     /* of the component in its parent */
    uint16_t type;       /* index into VyrControlTable.types */
    int16_t presenceBit; /* in the parent's presence map, 0 for the most significant bit. Negative: none; a component that
                            may be absent is then a pointer, present when not NULL */
    uint16_t valueSlot;  /* in VyrControlTable.values: name (when named), then DEFAULT value */
    uint8_t flags;       /* VyrFieldFlags */
    uint8_t unused;
} VyrFieldEntry;

/* Lookup lists: how the BER and OER decoders find a component by its tag.
 *
 * A lookup list in VyrControlTable.tags is a count, then that many pairs {tag, component number}, sorted by tag. Component
 * numbers start at 1. Tag 0 matches any other tag. An untagged CHOICE has no tag of its own: it gets one pair for each tag that
 * its alternatives can begin with, all with the same component number. No list may be at index 0. subKind is the index of:
 *
 *   SET, CHOICE  one lookup list of all components.
 *   SEQUENCE     an array with the index of a lookup list for each component. That list has every component that can be next
 *                at this position: this one and, while they may be absent, the following ones. In an extensible SEQUENCE the
 *                array has one more entry: the number of the component after the extension insertion point. It is left out,
 *                and the insertion point is at the end, when the first list follows the array directly.
 *
 * A SEQUENCE with any bit of 0xF800 in dataOffset has no lists. subKind is then an index into VyrExtParms.componentTags, which
 * has one tag for each component, then the number for the insertion point. In a SET or SEQUENCE the low bits of
 * dataOffset count the OPTIONAL and DEFAULT components of the extension root. */

/* ---- Named values ---- */

/* vyrPrintPDU adds the name to an OBJECT IDENTIFIER that has this value. */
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
    void *keys;    /* these two are set by the library: an index by the UNIQUE field, and its size */
    uint16_t keyCount;
    uint32_t unused[2];
    uint32_t count; /* maintained for sets that change at run time */
} VyrInfoObjectSet;

/* ---- The table ----
 *
 * VyrControlTable.values is an array of pointer-sized slots with:
 *   for a component     its name, when it is named; then the address of its DEFAULT value. With VYR_TYPE_POINTER, and for a
 *                       linked list of elements or arcs, the slot holds the pointer itself. NULL stands for a value whose
 *                       octets are all zero.
 *   for an ENUMERATED   the number of enumerators, the address of their values (int32_t, ascending) and, with
 *                       VYR_TABLE_ENUM_NAMES, a name for each. With VYR_TYPE_EXTENSION_ENUM the same again for the additions,
 *                       followed by one more enumerator that stands for all unknown ones.
 *   for a character     PER's alphabet: the number of characters, the address of the characters (ascending), and the address
 *   string              of 129 writable octets for an index that vyrinit builds.
 */

#define VYR_TABLE_VERSION 15
#define VYR_NO_TYPE 0xFFFF /* in pduMap: the number has no type */

enum VyrTableFlags
{
    VYR_TABLE_ENUM_NAMES = 0x1,   /* ENUMERATED tables have identifiers. The XML decoders require this flag */
    VYR_TABLE_ENUM_INDEXES = 0x2, /* an ENUMERATED value is held as the index of its enumerator */
    VYR_TABLE_NO_PER = 0x4,       /* 0x4, 0x8, 0x40, 0x80: remove encoding rules from the default set */
    VYR_TABLE_NO_BER_DER = 0x8,
    VYR_TABLE_CONSTRAINTS = 0x10,    /* check values before encoding and after decoding; see constraint_nodes.h */
    VYR_TABLE_PDU_BEFORE_TAG = 0x20, /* the BER decoder takes the caller's PDU number, unless 0, instead of pduTagList's */
    VYR_TABLE_NO_BER_PER = 0x40,
    VYR_TABLE_NO_BER_PER_DER = 0x80,
    VYR_TABLE_PER_PREBUILT = 0x100,    /* the indexes of PER's alphabets are filled in already */
    VYR_TABLE_KEEP_UNKNOWN = 0x1000,   /* decoders store unknown extension additions in the value */
    VYR_TABLE_AUTO_OPEN_TYPES = 0x4000 /* AUTOMATIC_ENCDEC is allowed; VYR_TABLE_CONSTRAINTS allows it too */
};

typedef struct VyrControlTable
{
    void (*initFunc)(VyrGlobal *world); /* called by vyrinit; calls the link functions (link.h) */
    int32_t pduTagList;                 /* in tags: a lookup list of {outermost tag, PDU number}; negative: none */
    uint16_t version;                   /* VYR_TABLE_VERSION */
    uint16_t flags;                     /* VyrTableFlags */
    uint16_t pduCount;                  /* PDUs are the top-level types; their numbers start at 1 */
    uint16_t typeCount;
    const uint16_t *pduMap; /* pduMap[n - 1] is the type index of PDU n, or VYR_NO_TYPE */
    const VyrTypeEntry *types;
    const VyrFieldEntry *fields;
    const uintptr_t *values; /* names, DEFAULT values, enumerators, alphabets: see above */
    const uint16_t *tags;    /* a tag is class << 14 | number; class 0 UNIVERSAL, 1 APPLICATION, 2 context, 3 PRIVATE */
    const VyrConstraintNode *constraints;
    const VyrComponentConstraint *componentConstraints;
    const VyrNamedOidEntry *namedOids;
    uint16_t namedOidCount;
    const VyrInfoObjectSet *objectSets;
    uint16_t objectSetCount;
} VyrControlTable;

/* ---- Reading the table ---- */

/* The name of a type or component is a "name string": a C string that may have a binary prefix of numbered attributes. One that
 * begins with an ASCII letter has none. name_of returns the name without the prefix ("<anonymous>" for NULL), vyrIsSetFlag
 * whether attribute n is set, vyrGetUserFunction the entry of vyrInitUserFunctions's table that a set attribute selects.
 *
 * In a type's name string, each attribute has the index (below 128) of an entry of that table, which initFunc installs, see
 * print.h: a function, or a number or address that is cast to VyrRoutine. With \x01 for entry 1:
 *
 *     0  "\x08\x01" "Name"      a function that writes the content of XER elements, see xer_encoder.h
 *     1  "\x0C\x01\x02" "Name"  with attribute 0: that function's context
 *     2  "\x02\x01" "Name"      a type whose values are such a context
 *     3  "\x01\x01" "Name"      SEQUENCE OF, SET OF: how many elements the BER, PER and XER decoders keep. They drop the rest
 *     4  "\x10\x40\x01" "Name"  a function that prints the value, see print_value.h
 *     5  "\x10\x20\x01" "Name"  SEQUENCE with a second "...": the index, from 0, of the first component behind it. Without a
 *                               known addition in between, the XER decoder needs this to take unknown ones
 *     6  "\x10\x10\x01" "Name"  a text: what XML calls the type's elements in a list
 *
 * The bits 0x8 to 0x1 of the first octet are attributes 0 to 3. With 0x10 a second octet follows, in which 0x40 to 0x1 are
 * attributes 4 to 10. Then come the indexes, in the order of the attributes.
 *
 * A first octet of 0x80 or more sets every attribute and gives all of them the same function. It is then called for each of its
 * purposes, with different arguments: use the long form, which names the attribute, unless the function suits them all. */
#ifndef VYR_PREFIXED_NAMES_ONLY
VYR_API const char *name_of(const char *nameString);
#endif
VYR_API int vyrIsSetFlag(const char *nameString, int16_t n);
VYR_API VyrRoutine vyrGetUserFunction(VyrGlobal *world, const char *nameString, int16_t n);

/* The ASN.1 name of a type's kind: "INTEGER", "UTF8String", ... */
VYR_API const char *vyr_typename(const VyrTypeEntry *type);

/* The name string of the type at an index of the table, attributes included; NULL when there is none. */
VYR_API const char *vyrGetPDUName(VyrGlobal *world, uint16_t typeIndex);

/* The address of a field entry's DEFAULT value; NULL when it has none, or its slot is NULL. */
VYR_API const void *vyrGetDefaultValue(VyrGlobal *world, uint32_t fieldIndex);

#ifdef __cplusplus
}
#endif
#endif

/* Subtype constraints in the control table. Only control tables use this header.
 *
 * A type's constraints are a list of nodes in VyrControlTable.constraints. The list begins at index VyrTypeEntry.constraint and
 * ends with the node whose op is VYR_OP_END. For an INTEGER (0..120) in an int32_t:
 *
 *     static const int32_t ageRange[] = {0, 120};
 *     {VYR_OP_MARKER, VYR_CONSTRAINT_BOUNDS, 0, (uintptr_t)ageRange},     decides how PER and OER encode it
 *     {VYR_OP_END, VYR_CONSTRAINT_RANGE, 0, (uintptr_t)ageRange},         is checked
 *
 * The first node takes effect with VYR_TYPE_PER_BOUNDS in the type entry. The second is checked only when all of these hold,
 * and there is no error when one is missing:
 *
 *   - the type entry has VYR_TYPE_CONSTRAINED;
 *   - the control table has VYR_TABLE_CONSTRAINTS (E-XER: the PDU's record has VYR_EXER_CHECKED);
 *   - VyrControlTable.initFunc has called vyrLinkConstraint (vyrCheckConstraints works without that).
 */
#ifndef VYR_CONSTRAINT_NODES_H
#define VYR_CONSTRAINT_NODES_H

#include "base.h"

typedef struct VyrConstraintNode
{
    uint8_t op;   /* VyrConstraintOperator */
    uint8_t kind; /* VyrConstraintKind */
    uint16_t unused;
    uintptr_t data; /* by kind: an address, an index, or VYR_INDEX_PAIR */
} VyrConstraintNode;

/* Two 16-bit numbers as the data of a node. */
#define VYR_INDEX_PAIR(first, second) ((uintptr_t)(second) << 16 | (uintptr_t)(first))

/* How a node combines with the next one. To mix operators, put each group in a list of its own (VYR_CONSTRAINT_NESTED). */
enum VyrConstraintOperator
{
    VYR_OP_END = 0, /* the last node of its list */
    VYR_OP_INTERSECTION = 1,
    VYR_OP_UNION = 2,
    VYR_OP_EXCEPT = 3,     /* this node EXCEPT the next */
    VYR_OP_ALL_EXCEPT = 4, /* ALL EXCEPT the next; this node has the kind VYR_CONSTRAINT_NONE */
    VYR_OP_MARKER = 5      /* at the start of a list: a node for encoders and decoders, which the checker skips */
};

/* What a node constrains, and what its data is.
 *
 * A "list" is the index of a list's first node. A "range" is the address of {lower, upper}, both inclusive:
 *
 *     INTEGER                 two integers of the type's lenWidth octets
 *     sizes                   two unsigned integers of lenWidth octets. A type without a length field (NUL-terminated
 *                             string, linked list) must still set lenWidth for this
 *     VYR_KIND_HUGE_INTEGER   two pointers to values of the type; NULL for MIN or MAX
 *     VYR_KIND_REAL           two doubles or two floats, as the type
 *     REAL_DECIMAL, TIME      VyrTextRange
 */
enum VyrConstraintKind
{
    VYR_CONSTRAINT_NONE = 0,
    VYR_CONSTRAINT_SINGLE_VALUE = 1,        /* address of a value of the type, or of a size */
    VYR_CONSTRAINT_INCLUDED_TYPE = 2,       /* contained subtype: a type index */
    VYR_CONSTRAINT_RANGE = 3,               /* a range */
    VYR_CONSTRAINT_ALPHABET = 5,            /* FROM: address of {uint16_t count; uint8_t characters[count];} */
    VYR_CONSTRAINT_SIZE = 6,                /* SIZE: a list that constrains the size */
    VYR_CONSTRAINT_INNER_TYPE = 8,          /* WITH COMPONENT: a list that constrains each element */
    VYR_CONSTRAINT_COMPONENTS_FULL = 9,     /* WITH COMPONENTS: index of the first VyrComponentConstraint */
    VYR_CONSTRAINT_COMPONENTS_PARTIAL = 10, /* WITH COMPONENTS { ..., }: likewise */
    VYR_CONSTRAINT_NESTED = 11,             /* parentheses: a list */
    VYR_CONSTRAINT_USER_FUNCTION = 13,      /* CONSTRAINED BY: a VyrUserConstraint */
    VYR_CONSTRAINT_BOUNDS = 14,             /* marker: the PER-visible range of the value or the size */
    VYR_CONSTRAINT_LOWER_BOUND = 15,        /* marker: address of the lower bound, when there is no upper one */

    /* Table and component relation constraints (X.682 10). Fields are indexes into VyrControlTable.fields. */
    VYR_CONSTRAINT_OBJECT_SET = 16,        /* pair: field of the class; index into VyrControlTable.objectSets, from 0 */
    VYR_CONSTRAINT_RELATION = 17,          /* pair: a list of _REFERENCE nodes; index of an _OBJECT_SET node */
    VYR_CONSTRAINT_REFERENCE = 18,         /* pair: field of the referenced component; key field of the class */
    VYR_CONSTRAINT_ELEMENT_REFERENCE = 19, /* the same pair, for a component of the same list element */

    VYR_CONSTRAINT_EXTENSIBLE = 20,           /* "...": pair: list of the root; list of the additions, or 0 */
    VYR_CONSTRAINT_OPEN_TYPE_PDU = 21,        /* type constraint on an open type: a PDU number */
    VYR_CONSTRAINT_ALPHABET_WITH_BASE = 22,   /* FROM: address of a VyrAlphabetWithBase */
    VYR_CONSTRAINT_PATTERN = 23,              /* PATTERN: address of the compiled expression, an array of uint32_t */
    VYR_CONSTRAINT_OUTER_REFERENCE = 24,      /* as _REFERENCE, in an enclosing scope: address of a VyrOuterReference */
    VYR_CONSTRAINT_ALPHABET_WIDE = 25,        /* FROM: address of an alphabet as in alphabets.h */
    VYR_CONSTRAINT_TIME_SETTINGS = 26,        /* SETTINGS: pair: count; index in the table of property settings */
    VYR_CONSTRAINT_TIME_RECURRENCE = 27,      /* a range, as for sizes, of the digits of the number of recurrences */
    VYR_CONSTRAINT_TIME_DURATION = 28,        /* index of a constrained SEQUENCE type that describes VyrDuration */
    VYR_CONSTRAINT_RANGE_LOWER_EXCLUDED = 29, /* these three: a range with open ends; only TIME excludes them */
    VYR_CONSTRAINT_RANGE_UPPER_EXCLUDED = 30,
    VYR_CONSTRAINT_RANGE_BOTH_EXCLUDED = 31
};

/* A range of values that are held as strings. */
typedef struct VyrTextRange
{
    const char *lower;
    const char *upper;
} VyrTextRange;

/* A permitted alphabet within 256 consecutive code points: the characters base + offsets[i]. (VYR_CONSTRAINT_ALPHABET on a
 * BMPString or UniversalString holds offsets too, but takes the base from the type's PER alphabet.) */
typedef struct VyrAlphabetWithBase
{
    uint32_t base;
    uint16_t count;
    const uint8_t *offsets;
} VyrAlphabetWithBase;

typedef struct VyrOuterReference
{
    uint16_t component; /* field of the referenced component */
    uint16_t key;       /* key field of the class */
    uint16_t levels;    /* how many scopes further out the component is */
} VyrOuterReference;

/* Returns 0 when the value satisfies the constraint; any other result is a violation and appears in the error message. value is
 * the address of the member that holds the value: a char ** for a char *. *block is the start of the allocated block that
 * contains the value. */
typedef int (*VyrUserConstraint)(VyrGlobal *world, const void *value, const void **block);

/* ---- WITH COMPONENTS: one record for each component that it names, in the order of the components ---- */

enum VyrComponentPresence
{
    VYR_PRESENCE_UNSPECIFIED = 0, /* an OPTIONAL one may be absent; WITH COMPONENTS {a, b} needs PRESENT for b */
    VYR_PRESENCE_ABSENT = 1,
    VYR_PRESENCE_PRESENT = 2,
    VYR_PRESENCE_OPTIONAL = 3
};

enum VyrComponentConstraintFlags
{
    VYR_COMPONENT_LAST = 0x1,       /* the last record */
    VYR_COMPONENT_CONSTRAINED = 0x2 /* the member constraint is used */
};

typedef struct VyrComponentConstraint
{
    uint8_t presence;    /* VyrComponentPresence */
    uint8_t flags;       /* VyrComponentConstraintFlags */
    uint16_t field;      /* index into VyrControlTable.fields */
    uint16_t constraint; /* a list of nodes that constrains the component's value */
} VyrComponentConstraint;

#endif

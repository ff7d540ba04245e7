/* The control table of signalling.asn, for aligned and unaligned PER. The last part of docs/tables.md explains it. */
#include "signalling_table.h"

/* clang-format off */

#define COUNT(array) (sizeof(array) / sizeof *(array))
#define ADDRESS(object) (uintptr_t)(object)

/* ---- The class, its objects and their set ---- */

typedef struct Field
{
    uint16_t id;
    uint16_t value; /* a PDU number */
} Field;

static Field cellId = {21, CellId_PDU}, cellName = {82, CellName_PDU};
static VyrInfoObject objects[] = {{.object = &cellId, .next = &objects[1]}, {.object = &cellName}};
static VyrInfoObjectSet sets[] = {{.first = objects, .type = 13}}; /* FIELD */
static const uint16_t setFlags[] = {VYR_SET_EXTENSIBLE};

/* ---- Types ---- */

enum
{
    DUMMY, SETUP_REQUEST, CELL_ID, CELL_NAME, CELL_INFO, /* PDU n is type n */
    ITEMS, ITEM, ID, CRITICALITY, VALUE, NEIGHBOUR, OCTETS, BARRED, FIELD, FIELD_VALUE, TYPE_COUNT
};

enum { CONSTRAINED = VYR_TYPE_CONSTRAINED | VYR_TYPE_PER_BOUNDS, UNNAMED = VYR_TYPE_NO_NAME };

/* The nodes, below. The index of one is its offset, so a node that is added later moves no other. */
struct Constraints
{
    VyrConstraintNode id[2], items[2], size[1], cellId[2], value[1], selector[1], selected[1];
};
#define NODE(member) (offsetof(struct Constraints, member) / sizeof(VyrConstraintNode))

static const VyrTypeEntry types[TYPE_COUNT] = {
    [DUMMY]         = {.kind = VYR_KIND_NULL, .flags = UNNAMED, .size = 1},

    [SETUP_REQUEST] = {.kind = VYR_KIND_SEQUENCE, .name = "SetupRequest", .size = sizeof(SetupRequest),
                       .index = 0, .count = 2, .lenWidth = sizeof(uint8_t), .dataOffset = 1},
    [CELL_ID]       = {.kind = VYR_KIND_INTEGER_UNSIGNED, .name = "CellId", .size = sizeof(CellId),
                       .lenWidth = sizeof(CellId), .flags = CONSTRAINED, .constraint = NODE(cellId)},
    [CELL_NAME]     = {.kind = VYR_KIND_CHAR_STRING_UNBND, .name = "CellName", .size = sizeof(CellName), .bound = -1,
                       .lenWidth = sizeof(uint32_t), .dataOffset = offsetof(CellName, value),
                       .subKind = 12},                  /* UTF8String */
    [CELL_INFO]     = {.kind = VYR_KIND_SEQUENCE, .name = "CellInfo", .size = sizeof(CellInfo),
                       .index = 5, .count = 2},

    [ITEMS]         = {.kind = VYR_KIND_SEQUENCE_OF_UNBND, .size = sizeof(Items), .bound = 16,
                       .flags = VYR_TYPE_SIZE_BOUNDED | UNNAMED | CONSTRAINED, .constraint = NODE(items),
                       .lenWidth = sizeof(uint16_t), .dataOffset = offsetof(Items, value),
                       .index = ITEM, .count = sizeof(Item)},
    [ITEM]          = {.kind = VYR_KIND_SEQUENCE, .name = "Item", .size = sizeof(Item),
                       .index = 2, .count = 3,
                       .flags = VYR_TYPE_SCOPE},        /* value refers to id */
    [ID]            = {.kind = VYR_KIND_INTEGER_UNSIGNED, .size = sizeof(uint16_t), .lenWidth = sizeof(uint16_t),
                       .flags = UNNAMED | CONSTRAINED, .constraint = NODE(id)},
    [CRITICALITY]   = {.kind = VYR_KIND_ENUMERATED, .name = "Criticality", .size = sizeof(Criticality),
                       .lenWidth = sizeof(Criticality), .index = 8},
    [VALUE]         = {.kind = VYR_KIND_OPEN_TYPE, .size = sizeof(VyrOpenTypeValue), .bound = -1,
                       .lenWidth = sizeof(uint32_t),
                       .flags = UNNAMED | VYR_TYPE_CONSTRAINED, .constraint = NODE(value)},

    [NEIGHBOUR]     = {.kind = VYR_KIND_CONTAINING, .size = sizeof(Neighbour),
                       .flags = UNNAMED, .index = 7, .count = 2,
                       .lenWidth = CellInfo_PDU,        /* what it contains */
                       .bound = -1},                    /* in the rules of the message */
    [OCTETS]        = {.kind = VYR_KIND_OCTET_STRING_UNBND, .size = offsetof(Neighbour, decoded), .bound = -1,
                       .flags = UNNAMED, .lenWidth = sizeof(uint32_t), .dataOffset = offsetof(Neighbour, encoding)},
    [BARRED]        = {.kind = VYR_KIND_BOOLEAN, .size = 1, .lenWidth = 1, .flags = UNNAMED},

    [FIELD]         = {.kind = VYR_KIND_SEQUENCE, .name = "FIELD", .size = sizeof(Field),
                       .index = 9, .count = 2},
    [FIELD_VALUE]   = {.kind = VYR_KIND_TYPE_FIELD, .size = sizeof(uint16_t), .flags = UNNAMED},
};

static const uint16_t pduMap[] = {SETUP_REQUEST, CELL_ID, CELL_NAME, CELL_INFO};

/* ---- Components ---- */

enum { REQUIRED = VYR_FIELD_NAMED, OPTIONAL = VYR_FIELD_NAMED | VYR_FIELD_OPTIONAL };

static const VyrFieldEntry fields[] = {
    /*        offset                            type         bit slot flags */
    /*  0 */ {offsetof(SetupRequest, items),     ITEMS,       -1,  1, REQUIRED, 0},
    /*  1 */ {offsetof(SetupRequest, neighbour), NEIGHBOUR,    0,  2, OPTIONAL, 0},

    /*  2 */ {offsetof(Item, id),                ID,          -1,  3, REQUIRED | VYR_FIELD_REFERENCED, 0},
    /*  3 */ {offsetof(Item, criticality),       CRITICALITY, -1,  4, REQUIRED, 0},
    /*  4 */ {offsetof(Item, value),             VALUE,       -1,  5, REQUIRED, 0},

    /*  5 */ {offsetof(CellInfo, cell),          CELL_ID,     -1,  6, REQUIRED, 0},
    /*  6 */ {offsetof(CellInfo, barred),        BARRED,      -1,  7, REQUIRED, 0},

    /* the two forms of neighbour */
    /*  7 */ {0,                                 OCTETS,      -1,  0, 0, 0},
    /*  8 */ {offsetof(Neighbour, decoded),      CELL_INFO,   -1,  0, 0, 0},

    /* the class */
    /*  9 */ {offsetof(Field, id),               ID,          -1,  3, REQUIRED | VYR_FIELD_UNIQUE, 0},
    /* 10 */ {offsetof(Field, value),            FIELD_VALUE, -1,  5, REQUIRED, 0},
};

static const uint16_t tags[] = {0}; /* PER needs none */

static const int32_t criticalities[] = {Criticality_reject, Criticality_ignore, Criticality_notify};

static const uintptr_t values[] = {
    /*  0 */ 0,
    /*  1 */ ADDRESS("items"), ADDRESS("neighbour"), ADDRESS("id"), ADDRESS("criticality"), ADDRESS("value"),
    /*  6 */ ADDRESS("cell"), ADDRESS("barred"),
    /*  8 */ 3, ADDRESS(criticalities), ADDRESS("reject"), ADDRESS("ignore"), ADDRESS("notify"),
};

/* ---- Constraints ---- */

static const uint16_t idRange[] = {0, 65535}, itemsSize[] = {1, 16};
static const CellId cellIdRange[] = {0, 268435455};

static const struct Constraints constraints = {
    .id        = {{VYR_OP_MARKER, VYR_CONSTRAINT_BOUNDS,     0, ADDRESS(idRange)},
                  {VYR_OP_END,    VYR_CONSTRAINT_OBJECT_SET, 0, VYR_INDEX_PAIR(9, 0)}},  /* {Fields}: &id, set 0 */
    .items     = {{VYR_OP_MARKER, VYR_CONSTRAINT_BOUNDS,     0, ADDRESS(itemsSize)},
                  {VYR_OP_END,    VYR_CONSTRAINT_SIZE,       0, NODE(size)}},
    .size      = {{VYR_OP_END,    VYR_CONSTRAINT_RANGE,      0, ADDRESS(itemsSize)}},
    .cellId    = {{VYR_OP_MARKER, VYR_CONSTRAINT_BOUNDS,     0, ADDRESS(cellIdRange)},
                  {VYR_OP_END,    VYR_CONSTRAINT_RANGE,      0, ADDRESS(cellIdRange)}},
    .value     = {{VYR_OP_END,    VYR_CONSTRAINT_RELATION,   0, VYR_INDEX_PAIR(NODE(selector), NODE(selected))}},
    .selector  = {{VYR_OP_END,    VYR_CONSTRAINT_REFERENCE,  0, VYR_INDEX_PAIR(2, 9)}},  /* {@id}: Item's id, &id */
    .selected  = {{VYR_OP_END,    VYR_CONSTRAINT_OBJECT_SET, 0, VYR_INDEX_PAIR(10, 0)}}, /* {Fields}: &Value, set 0 */
};

/* ---- The table ---- */

static uint32_t encodingRules = 1 << 1 /* PER */ | 1 << 2 /* UPER */;

static void linkNeeded(VyrGlobal *world)
{
    vyrPrivateSetMoreFlags(world, 2, &encodingRules);
    vyrLinkPer(world);
    vyrLinkConstraint(world);
    vyrInitObjectSetInfo(world, setFlags);
}

const VyrControlTable signallingTable = {
    .initFunc = linkNeeded,
    .version = VYR_TABLE_VERSION,
    .flags = VYR_TABLE_CONSTRAINTS | VYR_TABLE_ENUM_NAMES,
    .pduCount = COUNT(pduMap), .pduMap = pduMap, .pduTagList = -1,
    .typeCount = TYPE_COUNT, .types = types,
    .fields = fields, .values = values, .tags = tags, .constraints = constraints.id,
    .objectSets = sets, .objectSetCount = COUNT(sets),
};

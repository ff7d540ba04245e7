/* The tables refer to each other by index: the numbers in front of the rows. */
#include "personnel_table.h"

/* clang-format off */

/* ---- Tags ----
 *
 * Lists of a count and what it counts. A type's own tags are such a list, outermost first. A SET, and each position of a
 * SEQUENCE, has a list of pairs by which a decoder finds the number of a component from its tag.
 */
#define UNIVERSAL(number) (number)
#define APPLICATION(number) (1 << 14 | (number))
#define CONTEXT(number) (2 << 14 | (number))

static const uint16_t tags[] = {
    /*  0 no tag           */ 0,
    /*  1 PDUs by tag      */ 1, APPLICATION(0), 1,

    /*  4 PersonnelRecord  */ 1, APPLICATION(0),
    /*  6 Name             */ 1, APPLICATION(1),
    /*  8 VisibleString    */ 1, UNIVERSAL(26),
    /* 10 EmployeeNumber   */ 1, APPLICATION(2),
    /* 12 title            */ 2, CONTEXT(0), UNIVERSAL(26),
    /* 15 dateOfHire       */ 2, CONTEXT(1), APPLICATION(3),
    /* 18 nameOfSpouse     */ 2, CONTEXT(2), APPLICATION(1),
    /* 21 children         */ 1, CONTEXT(3),
    /* 23 ChildInformation */ 1, UNIVERSAL(17),
    /* 25 dateOfBirth      */ 2, CONTEXT(0), APPLICATION(3),

    /* 28 in PersonnelRecord  */ 6, APPLICATION(1), 1, APPLICATION(2), 2, CONTEXT(0), 3,
                                     CONTEXT(1), 4, CONTEXT(2), 5, CONTEXT(3), 6,
    /* 41 in ChildInformation */ 2, APPLICATION(1), 1, CONTEXT(0), 2,
    /* 46 in Name             */ 49, 52, 55,
    /* 49 in Name from 1      */ 1, UNIVERSAL(26), 1,
    /* 52 in Name from 2      */ 1, UNIVERSAL(26), 2,
    /* 55 in Name from 3      */ 1, UNIVERSAL(26), 3,
};

/* ---- Names and DEFAULT values ---- */

static const PersonnelRecord_children noChildren;

/* The characters of VisibleString, and room for the index of them that vyrinit makes for PER. */
static const char visibleCharacters[] = " !\"#$%&'()*+,-./0123456789:;<=>?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\\]^_`"
                                        "abcdefghijklmnopqrstuvwxyz{|}~";
static unsigned char visibleIndex[129];

#define ADDRESS(object) (uintptr_t)(object)

static const uintptr_t values[] = {
    /*  0 unused */ 0,
    /*  1 */ ADDRESS("name"),
    /*  2 */ ADDRESS("number"),
    /*  3 */ ADDRESS("title"),
    /*  4 */ ADDRESS("dateOfHire"),
    /*  5 */ ADDRESS("nameOfSpouse"),
    /*  6 */ ADDRESS("children"), ADDRESS(&noChildren),
    /*  8 */ ADDRESS("dateOfBirth"),
    /*  9 */ ADDRESS("givenName"),
    /* 10 */ ADDRESS("initial"),
    /* 11 */ ADDRESS("familyName"),
    /* 12 VisibleString */ sizeof visibleCharacters - 1, ADDRESS(visibleCharacters), ADDRESS(visibleIndex),
};

/* ---- Components ----
 *
 * Those of a SET stand in the order of their tags, as DER and PER write them.
 */
enum
{
    NAMED = VYR_FIELD_NAMED,
    DEFAULT = VYR_FIELD_NAMED | VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT
};

static const VyrFieldEntry fields[] = {
    /*      offset,                                type, presence bit, value slot, flags */
    /*  0 */ {offsetof(PersonnelRecord, name),         2, -1,  1, NAMED, 0},
    /*  1 */ {offsetof(PersonnelRecord, number),       4, -1,  2, NAMED, 0},
    /*  2 */ {offsetof(PersonnelRecord, title),        5, -1,  3, NAMED, 0},
    /*  3 */ {offsetof(PersonnelRecord, dateOfHire),   6, -1,  4, NAMED, 0},
    /*  4 */ {offsetof(PersonnelRecord, nameOfSpouse), 7, -1,  5, NAMED, 0},
    /*  5 */ {offsetof(PersonnelRecord, children),     8,  0,  6, DEFAULT, 0},
    /*  6 */ {offsetof(ChildInformation, name),        2, -1,  1, NAMED, 0},
    /*  7 */ {offsetof(ChildInformation, dateOfBirth), 9, -1,  8, NAMED, 0},
    /*  8 */ {offsetof(Name, givenName),               3, -1,  9, NAMED, 0},
    /*  9 */ {offsetof(Name, initial),                 3, -1, 10, NAMED, 0},
    /* 10 */ {offsetof(Name, familyName),              3, -1, 11, NAMED, 0},
};

/* ---- Types ----
 *
 * TEXT is a VisibleString: characters of 7 bits behind a pointer.
 */
#define TEXT(tags, flags, name) \
    {-1, tags, 26, name, 1, 7, 0, 0, VYR_TYPE_POINTER | flags, 12, VYR_KIND_CHAR_STRING_NLLTRM, 0, 0}

static const VyrTypeEntry types[] = {
    /* bound, tags, tags of components, name, size, components, width of the presence map or number, offset of data, flags,
     * first component or element type, kind */
    /* 0 */ {-1, 4, 28, "PersonnelRecord", sizeof(PersonnelRecord), 6, 1, 0, VYR_TYPE_DEFINITE, 0, VYR_KIND_SET, 0, 0},
    /* 1 */ {-1, 23, 41, "ChildInformation", sizeof(ChildInformation), 2, 0, 0, 0, 6, VYR_KIND_SET, 0, 0},
    /* 2 */ {-1, 6, 46, "Name", sizeof(Name), 3, 0, 0, 0, 8, VYR_KIND_SEQUENCE, 0, 0},
    /* 3 VisibleString */ TEXT(8, VYR_TYPE_NO_NAME, NULL),
    /* 4 */ {-1, 10, 0, "EmployeeNumber", sizeof(EmployeeNumber), 0, sizeof(EmployeeNumber), 0, 0, 0, VYR_KIND_INTEGER, 0, 0},
    /* 5 title         */ TEXT(12, VYR_TYPE_NO_NAME, NULL),
    /* 6 dateOfHire    */ TEXT(15, 0, "Date"),
    /* 7 nameOfSpouse  */ {-1, 18, 46, "Name", sizeof(Name), 3, 0, 0, 0, 8, VYR_KIND_SEQUENCE, 0, 0},
    /* 8 children      */ {-1, 21, 0, NULL, sizeof(PersonnelRecord_children), sizeof(ChildInformation), sizeof(uint32_t),
                           offsetof(PersonnelRecord_children, value), VYR_TYPE_NO_NAME, 1, VYR_KIND_SEQUENCE_OF_UNBND, 0, 0},
    /* 9 dateOfBirth   */ TEXT(25, 0, "Date"),
};

static const uint16_t pduMap[] = {0};

/* clang-format on */

/* Bit numbers as in VyrWorldBlock.linkedRules. */
static uint32_t encodingRules = 1 << 0 /* BER */ | 1 << 1 | 1 << 2 /* PER */ | 1 << 3 /* DER */ |
                                1 << 4 | 1 << 5 /* XER, CXER */ | 1 << 7 /* CER */ | 1 << 12 /* OER */;

/* OER and XER get a routine for each kind of the types above. */
#define ROUTINE(name) (VyrRoutine)(name)
enum
{
    KIND_COUNT = 5
};
static const uint32_t kinds[KIND_COUNT] = {VYR_KIND_SET, VYR_KIND_SEQUENCE, VYR_KIND_SEQUENCE_OF_UNBND, VYR_KIND_INTEGER,
                                           VYR_KIND_CHAR_STRING_NLLTRM};
static const VyrRoutine oerEncoders[KIND_COUNT] = {ROUTINE(_vyr_eo_seq), ROUTINE(_vyr_eo_seq), ROUTINE(_vyr_eo_unbnd_seqof),
                                                   ROUTINE(_vyr_eo_int), ROUTINE(_vyr_eo_nlltrm_char)};
static const VyrRoutine oerDecoders[KIND_COUNT] = {ROUTINE(_vyr_do_seq), ROUTINE(_vyr_do_seq), ROUTINE(_vyr_do_unbnd_seqof),
                                                   ROUTINE(_vyr_do_int), ROUTINE(_vyr_do_nlltrm_char)};
static const VyrRoutine xerEncoders[KIND_COUNT] = {ROUTINE(_vyr_ex_seq), ROUTINE(_vyr_ex_seq), ROUTINE(_vyr_ex_unbnd_seqof),
                                                   ROUTINE(_vyr_ex_int), ROUTINE(_vyr_ex_nlltrm_char)};
static const VyrRoutine xerDecoders[KIND_COUNT] = {ROUTINE(_vyr_dx_seq), ROUTINE(_vyr_dx_seq), ROUTINE(_vyr_dx_unbnd_seqof),
                                                   ROUTINE(_vyr_dx_int), ROUTINE(_vyr_dx_nlltrm_char)};

/* vyrinit calls this. Each vyrLink... function brings in what a specification needs: its encoding rules, its checks. */
static void linkNeeded(VyrGlobal *world)
{
    vyrPrivateSetMoreFlags(world, 12, &encodingRules);
    vyrLinkBer(world);
    vyrLinkDer(world);
    vyrLinkCer(world);
    vyrLinkPer(world);
    vyrLinkEOer(world, KIND_COUNT, kinds, oerEncoders);
    vyrLinkDOer(world, KIND_COUNT, kinds, oerDecoders);
    vyrLinkEXer(world, KIND_COUNT, kinds, xerEncoders);
    vyrLinkDXer(world, KIND_COUNT, kinds, xerDecoders);
}

const VyrControlTable personnelTable = {
    .initFunc = linkNeeded,
    .pduTagList = 1,
    .version = VYR_TABLE_VERSION,
    .flags = VYR_TABLE_ENUM_NAMES, /* the XML decoders insist on it */
    .pduCount = 1,
    .typeCount = sizeof types / sizeof *types,
    .pduMap = pduMap,
    .types = types,
    .fields = fields,
    .values = values,
    .tags = tags,
};

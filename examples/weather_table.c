/* The control table of weather.asn, for all nine encoding rules. docs/tables.md goes through it from top to bottom. */
#include "weather_table.h"

/* clang-format off */

/* ---- Types ---- */

enum { DUMMY, REPORT, STATION, SKY, WIND, CALM, KNOTS, TEMPERATURES, CELSIUS, HUMIDITY, TYPE_COUNT };

/* CONSTRAINED goes with a .constraint that gives the type's first node in constraints; UNNAMED
   marks the entries that set no .name. */
enum { CONSTRAINED = VYR_TYPE_CONSTRAINED | VYR_TYPE_PER_BOUNDS, UNNAMED = VYR_TYPE_NO_NAME };
/* Puts n in the upper half of .count: OER_OCTETS(1) is 65536. One octet holds each INTEGER here,
   such as 1 to 200 unsigned or -90 to 60 signed. */
#define OER_OCTETS(n) ((n) << 16)

/* The enum above numbers the entries. What .index points into depends on the kind: fields for
   REPORT and WIND, values for STATION and SKY, types for TEMPERATURES. .tagIndex points to a count
   in tags, with the tags after it. Positions written as plain numbers must be corrected here when
   an element is inserted before them. */
static const VyrTypeEntry types[TYPE_COUNT] = {
    [DUMMY]        = {.kind = VYR_KIND_NULL, .flags = UNNAMED, .size = 1},

    [REPORT]       = {.kind = VYR_KIND_SEQUENCE, .name = "Report", .size = sizeof(Report), .tagIndex = 1,
                      .flags = VYR_TYPE_EXTENSIBLE | VYR_TYPE_ADDITIONS | VYR_TYPE_DEFINITE,
                      .index = 0, .count = 5,           /* its field entries */
                      .lenWidth = sizeof(uint8_t),      /* of the presence map */
                      .dataOffset = 2,                  /* OPTIONAL and DEFAULT components in the root */
                      .bound = 1,                       /* extension additions */
                      .subKind = 23},                   /* its lookup lists */

    [STATION]      = {.kind = VYR_KIND_CHAR_STRING_NLLTRM, .size = 1, .tagIndex = 3, .bound = -1,
                      .flags = VYR_TYPE_POINTER | UNNAMED | CONSTRAINED, .constraint = 0,
                      .lenWidth = sizeof(uint16_t),     /* of the bounds of SIZE */
                      .subKind = 19,                    /* PrintableString */
                      .index = 14, .count = 7},         /* PER: its alphabet, and bits per character */

    [SKY]          = {.kind = VYR_KIND_ENUMERATED, .name = "Sky", .size = sizeof(Sky), .tagIndex = 5,
                      .lenWidth = sizeof(Sky),
                      .index = 9},                      /* its enumerators */

    [WIND]         = {.kind = VYR_KIND_CHOICE, .name = "Wind", .size = sizeof(Wind), .tagIndex = 0,
                      .index = 5, .count = 2,           /* its field entries */
                      .lenWidth = sizeof(uint16_t), .dataOffset = offsetof(Wind, u),
                      .subKind = 18},                   /* its lookup list */
    [CALM]         = {.kind = VYR_KIND_NULL, .size = 1, .tagIndex = 7, .flags = UNNAMED},
    [KNOTS]        = {.kind = VYR_KIND_INTEGER_UNSIGNED, .size = 1, .lenWidth = 1, .tagIndex = 9,
                      .flags = UNNAMED | CONSTRAINED, .constraint = 6, .count = OER_OCTETS(1)},

    [TEMPERATURES] = {.kind = VYR_KIND_SEQUENCE_OF_ARRAY, .size = sizeof(Temperatures), .tagIndex = 1,
                      .flags = VYR_TYPE_SIZE_BOUNDED | UNNAMED | CONSTRAINED, .constraint = 3,
                      .lenWidth = sizeof(uint16_t), .dataOffset = offsetof(Temperatures, value),
                      .index = CELSIUS, .count = sizeof(Celsius),
                      .bound = 24},                     /* capacity of the array */
    [CELSIUS]      = {.kind = VYR_KIND_INTEGER, .name = "Celsius", .size = 1, .lenWidth = 1, .tagIndex = 11,
                      .flags = CONSTRAINED, .constraint = 8, .count = OER_OCTETS(1)},

    [HUMIDITY]     = {.kind = VYR_KIND_INTEGER_UNSIGNED, .size = 1, .lenWidth = 1, .tagIndex = 13,
                      .flags = UNNAMED | CONSTRAINED, .constraint = 10, .count = OER_OCTETS(1)},
};

/* PDU numbers start at 1, so Report_PDU is element 0. Another PDU also needs its tag and number in
   the list at tags[15]. */
static const uint16_t pduMap[] = {REPORT};

/* ---- Components and alternatives ---- */

enum
{
    REQUIRED = VYR_FIELD_NAMED,
    OPTIONAL = VYR_FIELD_NAMED | VYR_FIELD_OPTIONAL,
    /* A DEFAULT component is OPTIONAL too, and its default value follows its name in values: sky
       has slots 2 and 3. */
    DEFAULT  = VYR_FIELD_NAMED | VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT
};

/* Report's components come first, then Wind's alternatives in the order of choice, both at the
   offset of the one union. The bit counts from the top of present: 0 is 0x80, 2 is 0x20, and -1 is
   for what has none. The slot is the place of the name in values. */
static const VyrFieldEntry fields[] = {
    /*       offset                          type         bit slot flags */
    /* 0 */ {offsetof(Report, station),      STATION,      -1, 1, REQUIRED, 0},
    /* 1 */ {offsetof(Report, sky),          SKY,           0, 2, DEFAULT, 0},
    /* 2 */ {offsetof(Report, wind),         WIND,          1, 4, OPTIONAL, 0},
    /* 3 */ {offsetof(Report, temperatures), TEMPERATURES, -1, 5, REQUIRED, 0},
    /* 4 */ {offsetof(Report, humidity),     HUMIDITY,      2, 6, OPTIONAL | VYR_FIELD_ADDITION, 0},

    /* 5 */ {offsetof(Wind, u),              CALM,         -1, 7, REQUIRED, 0},
    /* 6 */ {offsetof(Wind, u),              KNOTS,        -1, 8, REQUIRED, 0},
};

/* ---- Names, DEFAULT values, enumerators, alphabets ---- */

#define ADDRESS(object) (uintptr_t)(object)

static const Sky defaultSky = Sky_clear;
static const int32_t skies[] = {Sky_clear, Sky_cloudy, Sky_rain};
/* The 74 characters stand in ascending order. 6 bits tell only 64 characters apart, hence the 7
   bits in STATION's entry. */
static const char printable[] = " '()+,-./0123456789:=?ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
/* Not const, since it is written at run time; all worlds with this table share it. */
static unsigned char printableIndex[129]; /* vyrinit fills it */

/* A slot holds a number or an address, depending on who refers to it: 9 starts with a count, then
   come the numbers of Sky and their names in the same order. A slot added in the middle moves the
   later ones, which fields and types refer to. */
static const uintptr_t values[] = {
    /*  0 */ 0,
    /*  1 */ ADDRESS("station"),
    /*  2 */ ADDRESS("sky"), ADDRESS(&defaultSky),
    /*  4 */ ADDRESS("wind"),
    /*  5 */ ADDRESS("temperatures"),
    /*  6 */ ADDRESS("humidity"),
    /*  7 */ ADDRESS("calm"),
    /*  8 */ ADDRESS("knots"),
    /*  9 */ 3, ADDRESS(skies), ADDRESS("clear"), ADDRESS("cloudy"), ADDRESS("rain"),
    /* 14 */ sizeof printable - 1, ADDRESS(printable), ADDRESS(printableIndex),
};

/* ---- Tags and lookup lists ---- */

#define UNIVERSAL(number) (number)
/* The class takes the upper two of 16 bits, so CONTEXT(1) is 0x8001. The universal class is 0 and
   leaves the bare number. */
#define CONTEXT(number) (2 << 14 | (number))

/* A lookup list is a count and pairs: a tag, and the number of the PDU, alternative or component
   it leads to. Report starts with the place of one list for each component that may come next. The
   list at sky reaches as far as temperatures, because sky and wind may be absent: tag 16 leads to
   component 4, past both. Wind has no tag of its own, so its alternatives' tags stand for it. */
static const uint16_t tags[] = {
    /*  0 no tag           */ 0,
    /*  1 SEQUENCE (OF)    */ 1, UNIVERSAL(16),
    /*  3 PrintableString  */ 1, UNIVERSAL(19),
    /*  5 ENUMERATED       */ 1, UNIVERSAL(10),
    /*  7 calm             */ 1, CONTEXT(0),
    /*  9 knots            */ 1, CONTEXT(1),
    /* 11 INTEGER          */ 1, UNIVERSAL(2),
    /* 13 humidity         */ 1, CONTEXT(2),

    /* 15 PDUs             */ 1, UNIVERSAL(16), Report_PDU,
    /* 18 Wind             */ 2, CONTEXT(0), 1, CONTEXT(1), 2,

    /* 23 Report           */ 29, 32, 41, 48, 51, /* insertion point: */ 6,
    /* 29  at station      */ 1, UNIVERSAL(19), 1,
    /* 32  at sky          */ 4, UNIVERSAL(10), 2, UNIVERSAL(16), 4, CONTEXT(0), 3, CONTEXT(1), 3,
    /* 41  at wind         */ 3, UNIVERSAL(16), 4, CONTEXT(0), 3, CONTEXT(1), 3,
    /* 48  at temperatures */ 1, UNIVERSAL(16), 4,
    /* 51  at humidity     */ 1, CONTEXT(2), 5,
};

/* ---- Constraints ---- */

static const uint16_t stationSize[] = {1, 8}, temperaturesSize[] = {1, 24};
/* Lower and upper bound, in elements as wide as the type's .lenWidth says: 200 fits uint8_t but
   not int8_t. */
static const uint8_t knotsRange[] = {1, 200}, humidityRange[] = {0, 100};
static const Celsius celsiusRange[] = {-90, 60};

/* A type's .constraint is the number of its marker, which shares its array of bounds with the
   range. A SIZE node gives the number of the node that the length must meet: temperatures start at
   3, node 4 leads to 5, and that allows 1 to 24. This 24, .bound in types and the array in
   Temperatures have to agree. */
static const VyrConstraintNode constraints[] = {
    /*  0 station      */ {VYR_OP_MARKER, VYR_CONSTRAINT_BOUNDS, 0, ADDRESS(stationSize)},
    /*  1              */ {VYR_OP_END,    VYR_CONSTRAINT_SIZE,   0, 2},
    /*  2              */ {VYR_OP_END,    VYR_CONSTRAINT_RANGE,  0, ADDRESS(stationSize)},
    /*  3 temperatures */ {VYR_OP_MARKER, VYR_CONSTRAINT_BOUNDS, 0, ADDRESS(temperaturesSize)},
    /*  4              */ {VYR_OP_END,    VYR_CONSTRAINT_SIZE,   0, 5},
    /*  5              */ {VYR_OP_END,    VYR_CONSTRAINT_RANGE,  0, ADDRESS(temperaturesSize)},
    /*  6 knots        */ {VYR_OP_MARKER, VYR_CONSTRAINT_BOUNDS, 0, ADDRESS(knotsRange)},
    /*  7              */ {VYR_OP_END,    VYR_CONSTRAINT_RANGE,  0, ADDRESS(knotsRange)},
    /*  8 Celsius      */ {VYR_OP_MARKER, VYR_CONSTRAINT_BOUNDS, 0, ADDRESS(celsiusRange)},
    /*  9              */ {VYR_OP_END,    VYR_CONSTRAINT_RANGE,  0, ADDRESS(celsiusRange)},
    /* 10 humidity     */ {VYR_OP_MARKER, VYR_CONSTRAINT_BOUNDS, 0, ADDRESS(humidityRange)},
    /* 11              */ {VYR_OP_END,    VYR_CONSTRAINT_RANGE,  0, ADDRESS(humidityRange)},
};

/* ---- The E-XER table ---- */

static const char *const skyNames[] = {"clear", "cloudy", "rain"};
/* Sorted by name, with each name's place in skyNames. The two orders happen to agree; a fourth
   value "fog" would have place 3 there, but stand before "rain" here. */
static const VyrExerName skiesByName[] = {{"clear", 0}, {"cloudy", 1}, {"rain", 2}};
static const VyrExerSortedNames sortedSkies = {3, skiesByName};
/* By index works because the values of Sky are 0, 1 and 2, the places of their names. longestName
   is the length of "cloudy". */
static const VyrExerNamedValues namedSkies = {
    .form = VYR_EXER_VALUES_BY_INDEX, .count = 3, .entries = skyNames,
    .names = {VYR_EXER_SORTED_NAMES, &sortedSkies}, .longestName = 6,
};

/* Has to be written out: an index left at 0 would mean the first namespace, which is
   controlNamespace. */
#define NO_NAMESPACE .nsIndex = VYR_EXER_NONE

static const VyrExerTypeInfo records[TYPE_COUNT] = {
    [REPORT]       = {NO_NAMESPACE, .name = "Report", .flags1 = VYR_EXER_CHECKED | VYR_EXER_FILL_DEFAULTS},
    [STATION]      = {NO_NAMESPACE},
    [SKY]          = {NO_NAMESPACE, .namedValues = &namedSkies},
    [WIND]         = {NO_NAMESPACE},
    [CALM]         = {NO_NAMESPACE},
    [KNOTS]        = {NO_NAMESPACE},
    [TEMPERATURES] = {NO_NAMESPACE, .flags1 = VYR_EXER_TAGGED_ITEMS},
    [CELSIUS]      = {NO_NAMESPACE, .name = "Celsius"},
    [HUMIDITY]     = {NO_NAMESPACE},
};

/* The attributes that any element may have: nil, type, schemaLocation. */
static const VyrExerNamespace controlNamespace = {.name = "http://www.w3.org/2001/XMLSchema-instance", .prefix = "xsi"};

static const VyrExerTable exerTable = {
    .flags = VYR_EXER_SEARCH_ROOT_NAMES, .records = records, .nsCount = 1, .namespaces = &controlNamespace,
    .basePrefix = "ns", .controlNs = 0, .rootNs = VYR_EXER_NONE,
};

/* ---- Linking ---- */

#define COUNT(array) (sizeof(array) / sizeof *(array))
#define R(routine) (VyrRoutine)_vyr_##routine

/* The n-th routine in each list by kind below serves the n-th kind here. NULL has to stay last,
   because xerEncoders ends before it. */
static const uint32_t kinds[] = {
    VYR_KIND_SEQUENCE, VYR_KIND_CHOICE, VYR_KIND_SEQUENCE_OF_ARRAY, VYR_KIND_CHAR_STRING_NLLTRM,
    VYR_KIND_ENUMERATED, VYR_KIND_INTEGER, VYR_KIND_INTEGER_UNSIGNED, VYR_KIND_NULL,
};
static const VyrRoutine
    oerEncoders[]  = {R(eo_seq), R(eo_choice), R(eo_array_seqof), R(eo_nlltrm_char),
                      R(eo_enum), R(eo_int), R(eo_int), R(eo_null)},
    oerDecoders[]  = {R(do_seq), R(do_choice), R(do_array_seqof), R(do_nlltrm_char),
                      R(do_enum), R(do_int), R(do_int), R(do_null)},
    xerEncoders[]  = {R(ex_seq), R(ex_choice), R(ex_unbnd_seqof), R(ex_nlltrm_char),
                      R(ex_enum), R(ex_int), R(ex_int)}, /* NULL needs none */
    xerDecoders[]  = {R(dx_seq), R(dx_choice), R(dx_unbnd_seqof), R(dx_nlltrm_char),
                      R(dx_enum), R(dx_int), R(dx_int), R(dx_null)},
    exerEncoders[] = {R(eex_seq), R(eex_choice), R(eex_unbnd_seqof), R(eex_unbnd_char),
                      R(eex_enum), R(eex_int), R(eex_int), R(eex_null)},
    exerDecoders[] = {R(dex_seq), R(dex_choice), R(dex_unbnd_seqof), R(dex_nlltrm_char),
                      R(dex_int), R(dex_int), R(dex_int), R(dex_null)};

static const uint32_t
    encoderVariants[] = {VYR_EXER_VARIANT_NLLTRM_CHAR, VYR_EXER_VARIANT_IDENTIFIER, VYR_EXER_VARIANT_NUMBER},
    decoderVariants[] = {VYR_EXER_VARIANT_NLLTRM_CHAR, VYR_EXER_VARIANT_SEQUENCE};
static const VyrRoutine
    variantEncoders[] = {R(eex_normal_unbnd_char), R(eex_normal_enum), R(eex_normal_int)},
    variantDecoders[] = {R(dex_normal_nlltrm_char), R(dex_normal_seq)};

/* Bit n stands for the encoding rules with number n, which makes 0x11BF. Static, since its address
   is handed to the world. */
static uint32_t encodingRules = 1 << 0 /* BER */ | 1 << 1 /* PER */ | 1 << 2 /* UPER */ | 1 << 3 /* DER */ |
    1 << 4 /* XER */ | 1 << 5 /* CXER */ | 1 << 7 /* CER */ | 1 << 8 /* E-XER */ | 1 << 12 /* OER */;

/* Reached through .initFunc of weatherTable. It tells the world which rules there are, then gives
   it their coders; a new bit above needs its link call here. */
static void linkNeeded(VyrGlobal *world)
{
    vyrPrivateSetMoreFlags(world, 12, &encodingRules);
    vyrLinkConstraint(world);
    vyrLinkBer(world);
    vyrLinkDer(world);
    vyrLinkCer(world);
    vyrLinkPer(world);
    vyrLinkEOer(world, COUNT(oerEncoders), kinds, oerEncoders);
    vyrLinkDOer(world, COUNT(oerDecoders), kinds, oerDecoders);
    vyrLinkEXer(world, COUNT(xerEncoders), kinds, xerEncoders);
    vyrLinkDXer(world, COUNT(xerDecoders), kinds, xerDecoders);
    vyrLink_EExer(world, &exerTable, COUNT(exerEncoders), kinds, exerEncoders,
                  COUNT(variantEncoders), encoderVariants, variantEncoders);
    vyrLink_DExer(world, &exerTable, COUNT(exerDecoders), kinds, exerDecoders,
                  COUNT(variantDecoders), decoderVariants, variantDecoders);
}

/* Only pduMap and types come with a count; an index into the other arrays has to be right by
   itself. */
const VyrControlTable weatherTable = {
    .initFunc = linkNeeded,
    .version = VYR_TABLE_VERSION,
    .flags = VYR_TABLE_CONSTRAINTS | VYR_TABLE_ENUM_NAMES,
    .pduCount = COUNT(pduMap), .pduMap = pduMap, .pduTagList = 15,
    .typeCount = TYPE_COUNT, .types = types,
    .fields = fields, .values = values, .tags = tags, .constraints = constraints,
};

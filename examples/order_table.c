/* The tables refer to each other by index. This one serves E-XER alone, so it has no tags. */
#include "order_table.h"

/* clang-format off */

/* A PDU has its E-XER record at its number, so Order must be type 1. */
enum { DUMMY, ORDER, NUMBER_ATTRIBUTE, URGENT, CUSTOMER, ITEMS, DELIVERY, TEXT_ATTRIBUTE, NAME, ITEM, SIZES, SIZE, QUANTITY,
       /* TYPE_COUNT stays last: it is 16 here and sizes both types and records. A new type goes
          before it and needs an entry in each. */
       NUMBER, WORD, DATE, TYPE_COUNT };

/* ---- The control table ---- */

static const int32_t words[] = {Quantity_all, Quantity_as_before};

/* An integer type, because the slots hold plain numbers as well as addresses. */
#define ADDRESS(object) (uintptr_t)(object)

/* Slots are found by position: fields name theirs in the fourth column, and WORD starts at 15. An
   entry inserted in the middle shifts all that follow, and those numbers must change with it. From
   slot 15 on come the count of words, their numbers, and their names in the same order as the
   numbers. */
static const uintptr_t values[] = {
    /*  0 unused */ 0,
    /*  1 */ ADDRESS("id"), ADDRESS("urgent"), ADDRESS("customer"), ADDRESS("items"), ADDRESS("delivery"),
    /*  6 */ ADDRESS("country"), ADDRESS("name"),
    /*  8 */ ADDRESS("article"), ADDRESS("sizes"), ADDRESS("quantity"),
    /* 11 */ ADDRESS("number"), ADDRESS("word"),
    /* 13 */ ADDRESS("content"),
    /* 14 */ ADDRESS("item"),
    /* 15 the ENUMERATED */ 2, ADDRESS(words), ADDRESS("all"), ADDRESS("as-before"),
};

/* An optional field has its name as well, so OPTIONAL contains the flag of NAMED. */
enum { NAMED = VYR_FIELD_NAMED, OPTIONAL = VYR_FIELD_NAMED | VYR_FIELD_OPTIONAL };

/* A type owns a run of rows, given by its first index and its count: Order has 0 to 4, Customer 5
   and 6, Item 7 to 9, Quantity 10 and 11, and delivery 12. Of the two optional fields, urgent has
   presence bit 0; content has -1, as its null pointer already says that it is absent. Both
   alternatives of Quantity have the same offset because they share a union. */
static const VyrFieldEntry fields[] = {
    /*        offset,                           type, presence bit, value slot, flags */
    /*  0 */ {offsetof(Order, id),               NUMBER_ATTRIBUTE, -1,  1, NAMED, 0},
    /*  1 */ {offsetof(Order, urgent),           URGENT,            0,  2, OPTIONAL, 0},
    /*  2 */ {offsetof(Order, customer),         CUSTOMER,         -1,  3, NAMED, 0},
    /*  3 */ {offsetof(Order, items),            ITEMS,            -1,  4, NAMED, 0},
    /*  4 */ {offsetof(Order, delivery),         DELIVERY,         -1,  5, NAMED, 0},
    /*  5 */ {offsetof(Customer, country),       TEXT_ATTRIBUTE,   -1,  6, NAMED, 0},
    /*  6 */ {offsetof(Customer, name),          NAME,             -1,  7, NAMED, 0},
    /*  7 */ {offsetof(Item, article),           TEXT_ATTRIBUTE,   -1,  8, NAMED, 0},
    /*  8 */ {offsetof(Item, sizes),             SIZES,            -1,  9, NAMED, 0},
    /*  9 */ {offsetof(Item, quantity),          QUANTITY,         -1, 10, NAMED, 0},
    /* 10 */ {offsetof(Quantity, u),             NUMBER,           -1, 11, NAMED, 0},
    /* 11 */ {offsetof(Quantity, u),             WORD,             -1, 12, NAMED, 0},
    /* 12 */ {offsetof(Order_delivery, content), DATE,             -1, 13, OPTIONAL, 0},
    /* 13 */ {0,                                 ITEM,             -1, 14, NAMED, 0}, /* names the items of a list */
};

/* Brings its own braces, as TEXT does, so an entry made with it can't add members. WORD needs an
   index and is therefore written out. */
#define SCALAR(kind_, type) \
    {.kind = kind_, .bound = -1, .size = sizeof(type), .lenWidth = sizeof(type), .flags = VYR_TYPE_NO_NAME}
/* The struct holds a pointer to the text, and size is that of one character, not of the pointer. */
#define TEXT(kind_, tag) {.kind = kind_, .subKind = tag, .bound = -1, .size = 1, .flags = VYR_TYPE_POINTER | VYR_TYPE_NO_NAME}
/* Has no braces, so that an entry can add members: Order, the one sequence with a presence bit,
   adds lenWidth. */
#define SEQUENCE(type, name_, first, count_) \
    .kind = VYR_KIND_SEQUENCE, .name = name_, .size = sizeof(type), .index = first, .count = count_
/* Two members have another meaning here than in a sequence: index is the type of the elements
   rather than a first field, and count is the size of one element in octets. lenWidth is the width
   of the list's own counter, and dataOffset leads to the pointer to its elements. */
#define LIST(type, element, elementType) \
    .kind = VYR_KIND_SEQUENCE_OF_UNBND, .bound = -1, .size = sizeof(type), .index = element, .count = sizeof(elementType), \
    .lenWidth = sizeof(uint32_t), .dataOffset = offsetof(type, value), .flags = VYR_TYPE_NO_NAME

/* ITEMS stores field 13, which names its items, as 14. That leaves 0 for a list such as SIZES,
   whose items have no name. */
static const VyrTypeEntry types[TYPE_COUNT] = {
    [DUMMY]            = SCALAR(VYR_KIND_NULL, char),
    [ORDER]            = {SEQUENCE(Order, "Order", 0, 5), .lenWidth = 1},
    [NUMBER_ATTRIBUTE] = SCALAR(VYR_KIND_INTEGER_UNSIGNED, uint32_t),
    [URGENT]           = SCALAR(VYR_KIND_BOOLEAN, uint8_t),
    [CUSTOMER]         = {SEQUENCE(Customer, "Customer", 5, 2)},
    [ITEMS]            = {LIST(Order_items, ITEM, Item), .subKind = 13 + 1},
    [DELIVERY]         = {SEQUENCE(Order_delivery, NULL, 12, 1), .flags = VYR_TYPE_NO_NAME},
    [TEXT_ATTRIBUTE]   = TEXT(VYR_KIND_CHAR_STRING_NLLTRM, 12),
    [NAME]             = TEXT(VYR_KIND_CHAR_STRING_NLLTRM, 12),
    [ITEM]             = {SEQUENCE(Item, "Item", 7, 3)},
    [SIZES]            = {LIST(Item_sizes, SIZE, int32_t)},
    [SIZE]             = SCALAR(VYR_KIND_INTEGER, int32_t),
    [QUANTITY]         = {.kind = VYR_KIND_CHOICE, .name = "Quantity", .size = sizeof(Quantity), .index = 10, .count = 2,
                          .lenWidth = sizeof(uint16_t), .dataOffset = offsetof(Quantity, u)},
    [NUMBER]           = SCALAR(VYR_KIND_INTEGER_UNSIGNED, uint32_t),
    [WORD]             = {.kind = VYR_KIND_ENUMERATED, .bound = -1, .size = sizeof(int32_t), .lenWidth = sizeof(int32_t),
                          .index = 15, .flags = VYR_TYPE_NO_NAME},
    [DATE]             = TEXT(VYR_KIND_TIME, 31),
};

/* Its length must agree with pduCount in orderTable. */
static const uint16_t pduMap[] = {ORDER};

/* ---- The E-XER table ---- */

enum { IN_ORDER, IN_PARTY, CONTROL, NONE = VYR_EXER_NONE };

/* The records refer to these by index. The prefixes are defaults: with an argument, order.c
   replaces the "o" of the first. The last namespace is the one that the nil attribute of an empty
   delivery belongs to. */
static const VyrExerNamespace namespaces[] = {
    [IN_ORDER] = {0, 0, "urn:example:order", "o"},
    [IN_PARTY] = {0, 0, "urn:example:party", "p"},
    [CONTROL]  = {0, 0, "http://www.w3.org/2001/XMLSchema-instance", "xsi"},
};

/* In the order of words, because the texts are looked up by index. */
static const char *const wordTexts[] = {"all", "as-before"};
/* The way back, from a text to its index. A new word goes in at its place in the alphabet, and its
   index follows wordTexts. */
static const VyrExerName wordsByName[] = {{"all", 0}, {"as-before", 1}};
static const VyrExerSortedNames sortedWords = {2, wordsByName};
static const VyrExerNamedValues namedWords = {VYR_EXER_VALUES_BY_INDEX, 2, wordTexts, {VYR_EXER_SORTED_NAMES, &sortedWords}, 9};

/* Which component is the character content. */
static const VyrExerTypeExtra firstIsContent = {.nilIndex = 0, .anyAttrIndex = NONE};
/* For Customer: component 0, the country, is an attribute, so the name at 1 is the content. In a
   delivery the content is component 0. */
static const VyrExerTypeExtra secondIsContent = {.nilIndex = 1, .anyAttrIndex = NONE};

/* Without braces like SEQUENCE, so that a record can add a name, extra or namedValues. */
#define RECORD(instructions, flags, in) .flags0 = VYR_EXER_MODIFIED_ENCODINGS | (instructions), .flags1 = (flags), .nsIndex = in

/* Parallel to types, with one record for each type number. The first item shows the effect: its
   article is an attribute, its sizes are one element with the text 38 40 42, and its quantity is
   plain 12 with no element for the alternative. ITEMS is untagged, so the item elements stand
   directly in the order, and the customer's name is directly the text of its element. */
static const VyrExerTypeInfo records[TYPE_COUNT] = {
    [DUMMY]            = {RECORD(0, 0, NONE)},
    [ORDER]            = {RECORD(0, VYR_EXER_OWN_NAME | VYR_EXER_HAS_ATTRIBUTES, IN_ORDER), .name = "order"},
    [NUMBER_ATTRIBUTE] = {RECORD(VYR_EXER_ATTRIBUTE, 0, NONE)},
    [URGENT]           = {RECORD(VYR_EXER_ATTRIBUTE, 0, NONE)},
    [CUSTOMER]         = {RECORD(0, VYR_EXER_HAS_ATTRIBUTES | VYR_EXER_CONTENT_COMPONENT, IN_PARTY), .extra = &secondIsContent},
    [ITEMS]            = {RECORD(VYR_EXER_UNTAGGED, VYR_EXER_TAGGED_ITEMS | VYR_EXER_MAY_BE_EMPTY, NONE)},
    [DELIVERY]         = {RECORD(VYR_EXER_USE_NIL, VYR_EXER_CONTENT_COMPONENT, IN_ORDER), .extra = &firstIsContent},
    [TEXT_ATTRIBUTE]   = {RECORD(VYR_EXER_ATTRIBUTE, 0, NONE)},
    [NAME]             = {RECORD(VYR_EXER_UNTAGGED, VYR_EXER_MAY_BE_EMPTY, NONE)},
    [ITEM]             = {RECORD(0, VYR_EXER_HAS_ATTRIBUTES, IN_ORDER)},
    [SIZES]            = {RECORD(VYR_EXER_LIST, 0, IN_ORDER)},
    [SIZE]             = {RECORD(0, 0, NONE)},
    [QUANTITY]         = {RECORD(VYR_EXER_USE_UNION, VYR_EXER_NO_TYPE_ATTRIBUTE, IN_ORDER)},
    [NUMBER]           = {RECORD(0, 0, NONE)},
    [WORD]             = {RECORD(0, 0, NONE), .namedValues = &namedWords},
    [DATE]             = {RECORD(0, 0, NONE)},
};

static const VyrExerTable exerTable = {
    .flags = VYR_EXER_DEFAULT_ALLOWED | VYR_EXER_SEARCH_ROOT_NAMES,
    .records = records,
    .nsCount = sizeof namespaces / sizeof *namespaces,
    .namespaces = namespaces,
    .basePrefix = "ns",
    .controlNs = CONTROL,
    .rootNs = NONE,
};

/* ---- The routines that these types need ---- */

#define ROUTINE(name) (VyrRoutine)(name)
/* For true arrays only; a pointer would give a wrong count without an error. */
#define COUNT(array) (sizeof(array) / sizeof *(array))

/* encoders and decoders run parallel to this list, and its count is passed for both. A new kind
   therefore needs an entry at the same place in all three. The kind of DUMMY is left out, since no
   field or list refers to that type. */
static const uint32_t kinds[] = {
    VYR_KIND_SEQUENCE, VYR_KIND_CHOICE, VYR_KIND_SEQUENCE_OF_UNBND, VYR_KIND_INTEGER, VYR_KIND_INTEGER_UNSIGNED,
    VYR_KIND_BOOLEAN, VYR_KIND_ENUMERATED, VYR_KIND_CHAR_STRING_NLLTRM, VYR_KIND_TIME,
};
static const VyrRoutine encoders[] = {
    ROUTINE(_vyr_eex_seq), ROUTINE(_vyr_eex_choice), ROUTINE(_vyr_eex_unbnd_seqof), ROUTINE(_vyr_eex_int),
    ROUTINE(_vyr_eex_int), ROUTINE(_vyr_eex_bool), ROUTINE(_vyr_eex_enum), ROUTINE(_vyr_eex_unbnd_char),
    ROUTINE(_vyr_eex_unbnd_char),
};
/* Signed and unsigned integers share a routine, as they do in encoders. Enumerations also use it
   here, although they have an encoder of their own. */
static const VyrRoutine decoders[] = {
    ROUTINE(_vyr_dex_seq), ROUTINE(_vyr_dex_choice), ROUTINE(_vyr_dex_unbnd_seqof), ROUTINE(_vyr_dex_int),
    ROUTINE(_vyr_dex_int), ROUTINE(_vyr_dex_bool), ROUTINE(_vyr_dex_int), ROUTINE(_vyr_dex_nlltrm_char),
    ROUTINE(_vyr_dex_nlltrm_char),
};

/* Parallel to variantEncoders in the same way, with a count separate from that of kinds. */
static const uint32_t encoderVariants[] = {VYR_EXER_VARIANT_NUMBER, VYR_EXER_VARIANT_IDENTIFIER, VYR_EXER_VARIANT_NLLTRM_CHAR};
static const VyrRoutine variantEncoders[] = {
    ROUTINE(_vyr_eex_normal_int), ROUTINE(_vyr_eex_normal_enum), ROUTINE(_vyr_eex_normal_unbnd_char),
};

/* This list differs from the one for encoding: it has a sequence, but no number or identifier. */
static const uint32_t decoderVariants[] = {VYR_EXER_VARIANT_SEQUENCE, VYR_EXER_VARIANT_NLLTRM_CHAR};
static const VyrRoutine variantDecoders[] = {ROUTINE(_vyr_dex_normal_seq), ROUTINE(_vyr_dex_normal_nlltrm_char)};

/* clang-format on */

/* Bit numbers as in VyrWorldBlock.linkedRules. */
static uint32_t encodingRules = 1 << 8 /* E-XER */;

/* Handed over as initFunc of orderTable. It registers the routines for E-XER and no other rules,
   so a type of a further kind also needs its routines in the lists above. */
static void linkNeeded(VyrGlobal *world)
{
    vyrPrivateSetMoreFlags(world, 12, &encodingRules);
    /* The kinds are the same in both calls, but the variants have their own lists and counts for
       each direction. */
    vyrLink_EExer(world, &exerTable, COUNT(kinds), kinds, encoders, COUNT(encoderVariants), encoderVariants, variantEncoders);
    vyrLink_DExer(world, &exerTable, COUNT(kinds), kinds, decoders, COUNT(decoderVariants), decoderVariants, variantDecoders);
}

/* The one object here that other sources can use, as the rest is static; order.c gives it to
   vyrinit. pduTagList is -1 because the table has no tags. */
const VyrControlTable orderTable = {
    .initFunc = linkNeeded,
    .pduTagList = -1,
    .version = VYR_TABLE_VERSION,
    .flags = VYR_TABLE_ENUM_NAMES,
    .pduCount = 1,
    .typeCount = TYPE_COUNT,
    .pduMap = pduMap,
    .types = types,
    .fields = fields,
    .values = values,
};

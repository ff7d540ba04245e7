/* What the ASN.1 compiler writes for order.xsd: C types, the control table, and the E-XER table that holds the encoding
 * instructions. Elements are in the namespace urn:example:order, unless they say otherwise.
 *
 *     Order ::= [NAME AS UNCAPITALIZED] SEQUENCE {
 *         id       [ATTRIBUTE] INTEGER (0..4294967295),
 *         urgent   [ATTRIBUTE] BOOLEAN OPTIONAL,
 *         customer [NAMESPACE AS "urn:example:party" PREFIX "p"] Customer,
 *         items    [UNTAGGED] SEQUENCE OF item Item,
 *         delivery [USE-NIL] SEQUENCE { content DATE OPTIONAL } }
 *
 *     Customer ::= SEQUENCE { country [ATTRIBUTE] UTF8String, name [UNTAGGED] UTF8String }
 *     Item     ::= SEQUENCE { article [ATTRIBUTE] UTF8String, sizes [LIST] SEQUENCE OF INTEGER, quantity Quantity }
 *     Quantity ::= [USE-UNION] CHOICE { number INTEGER (0..4294967295), word ENUMERATED { all, as-before } }
 *
 *     ENCODING-CONTROL XER
 *         GLOBAL-DEFAULTS MODIFIED-ENCODINGS
 *         GLOBAL-DEFAULTS CONTROL-NAMESPACE "http://www.w3.org/2001/XMLSchema-instance" PREFIX "xsi"
 */
#ifndef ORDER_TABLE_H
#define ORDER_TABLE_H

#include <vyrapi.h>

typedef struct Customer
{
    char *country;
    char *name;
} Customer;

enum
{
    Quantity_number_chosen = 1,
    Quantity_word_chosen = 2
};

enum
{
    Quantity_all = 0,
    Quantity_as_before = 1
};

typedef struct Quantity
{
    uint16_t choice;
    union
    {
        uint32_t number;
        int32_t word;
    } u;
} Quantity;

typedef struct Item_sizes
{
    uint32_t count;
    int32_t *value;
} Item_sizes;

typedef struct Item
{
    char *article;
    Item_sizes sizes;
    Quantity quantity;
} Item;

typedef struct Order_items
{
    uint32_t count;
    Item *value;
} Order_items;

typedef struct Order_delivery
{
    char *content; /* NULL: nil */
} Order_delivery;

#define Order_urgent_present 0x80

typedef struct Order
{
    uint8_t present;
    uint32_t id;
    uint8_t urgent;
    Customer customer;
    Order_items items;
    Order_delivery delivery;
} Order;

#define Order_PDU 1

extern const VyrControlTable orderTable;

#endif

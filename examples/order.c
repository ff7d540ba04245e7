/* Writes an order as the XML that order.xsd describes, and reads it back:
 *
 *     order | xmllint --schema order.xsd --noout -
 *
 * With an argument it is written on one line, and its namespace gets that prefix.
 */
#include <stdio.h>

#include "order_table.h"

static int32_t sizes[] = {38, 40, 42};

/* The quotes and, in the customer's name, the ampersand make the encoder escape characters. The
   buttons name no sizes, so their count is 0 and the pointer null: an empty list. */
static Item items[] = {
    {.article = "shirt \"Oslo\"", .sizes = {3, sizes}, .quantity = {Quantity_number_chosen, {.number = 12}}},
    {.article = "buttons", .quantity = {Quantity_word_chosen, {.word = Quantity_as_before}}},
};

/* The null pointer in delivery means that it has no content. */
static const Order order = {
    .present = Order_urgent_present,
    .id = 1047,
    .urgent = 1,
    .customer = {.country = "NO", .name = "Berg & Dahl"},
    .items = {2, items},
    .delivery = {NULL},
};

static int readBack(VyrGlobal *world, VyrBuf *document)
{
    int pdu = Order_PDU;
    void *decoded = NULL;
    int code = vyrDecode(world, &pdu, document, &decoded);

    if (code != 0) {
        fputs(vyrGetErrMsg(world), stderr);
        return code;
    }
    /* A difference is returned like an error code, so it too makes the program exit with 1. */
    code = vyrCmpValue(world, pdu, &order, decoded);
    if (code != 0) fputs("Read back, it is another order.\n", stderr);
    vyrFreePDU(world, pdu, decoded);
    return code;
}

int main(int argc, char **argv)
{
    VyrGlobal world;
    VyrBuf document = {0, NULL};
    int code = vyrinit(&world, &orderTable);

    if (code != 0) {
        fprintf(stderr, "vyrinit: %s\n", vyrDescribeReturnCode(NULL, code));
        return 1;
    }
    /* Both settings belong to the world, so they must come after vyrinit and before vyrEncode. */
    if (argc > 1) {
        vyrSetEncodingFlags(&world, COMPACT_XER_ENCODING);
        code = vyrSetNamespacePrefix(&world, "urn:example:order", argv[1]);
        if (code != 0) fprintf(stderr, "%s\n", vyrDescribeReturnCode(&world, code));
    }
    if (code == 0) {
        code = vyrEncode(&world, Order_PDU, &order, &document);
        if (code != 0) fputs(vyrGetErrMsg(&world), stderr);
    }
    /* code holds the first failure, and each later step runs only while it is 0. vyrterm is
       reached either way. */
    if (code == 0) {
        /* The length bounds the output, so the text needs no terminating NUL. */
        printf("%.*s\n", (int)document.length, (const char *)document.value);
        code = readBack(&world, &document);
        vyrFreeBuf(&world, document.value);
    }
    vyrterm(&world);
    return code != 0;
}

/* Sends a message of signalling.asn and reads it, as a base station would. */
#include <inttypes.h>
#include <stdio.h>

#include "signalling_table.h"

static void show(const Item *item)
{
    switch (item->value.pduNumber) {
        case CellId_PDU: printf("cell %" PRIu32 "\n", *(const CellId *)item->value.decoded); break;
        case CellName_PDU: {
            const CellName *name = item->value.decoded;
            printf("named %.*s\n", (int)name->length, name->value);
            break;
        }
        default: /* an id that this program doesn't know: criticality tells what to do */
            printf("unknown id %u, %s\n", item->id, item->criticality == Criticality_reject ? "refused" : "ignored");
    }
}

int main(void)
{
    CellId cell = 4711;
    CellName name = {5, "North"};
    const CellInfo neighbour = {4712, 1};
    unsigned char newer[] = {0x80};
    Item items[] = {
        {21, Criticality_reject, {.pduNumber = CellId_PDU, .decoded = &cell}},
        {82, Criticality_ignore, {.pduNumber = CellName_PDU, .decoded = &name}},
        {99, Criticality_ignore, {.length = sizeof newer, .encoding = newer}}, /* not in the set */
    };
    const SetupRequest request = {SetupRequest_neighbour_present, {3, items}, {.decoded = &neighbour}};

    VyrGlobal world;
    VyrBuf message = {0, NULL};
    int pdu = SetupRequest_PDU;
    void *decoded = NULL;
    if (vyrinit(&world, &signallingTable) != 0) return 1;
    vyrSetEncodingRules(&world, VYR_PER_ALIGNED);
    vyrSetEncodingFlags(&world, VYR_AUTOMATIC_ENCDEC | VYR_AUTO_ENCODE_WITHOUT_CHECKING_CONSTRAINT);
    vyrSetDecodingFlags(&world, VYR_AUTOMATIC_ENCDEC);

    int code = vyrEncode(&world, pdu, &request, &message);
    if (code == 0) code = vyrDecode(&world, &pdu, &message, &decoded);
    if (code == 0) {
        const SetupRequest *received = decoded;
        for (int i = 0; i < received->items.count; ++i) show(&received->items.value[i]);
        if (received->present & SetupRequest_neighbour_present)
            printf("next to cell %" PRIu32 "\n", received->neighbour.decoded->cell);
        vyrFreePDU(&world, pdu, decoded);
    } else {
        fputs(vyrGetErrMsg(&world), stderr);
    }
    vyrFreeBuf(&world, message.value);
    vyrterm(&world);
    return code != 0;
}

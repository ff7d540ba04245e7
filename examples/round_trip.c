#include <stdio.h>

#include "weather_table.h" /* the C types and the control table of weather.asn */

int main(void)
{
    const Report report = {.station = "EDDH", .temperatures = {3, {-2, 4, 7}}};
    VyrGlobal world; /* the library's state: one for each thread */
    VyrBuf encoding = {0, NULL};
    int pdu = Report_PDU;
    void *decoded = NULL;

    int code = vyrinit(&world, &weatherTable);
    if (code != 0) {
        fprintf(stderr, "vyrinit returns %d\n", code);
        return 1;
    }
    vyrSetEncodingRules(&world, VYR_PER_UNALIGNED);

    code = vyrEncode(&world, pdu, &report, &encoding);
    if (code == 0) code = vyrDecode(&world, &pdu, &encoding, &decoded);
    if (code == 0) {
        const Report *received = decoded;
        printf("%u octets: %s reports %d degrees\n", (unsigned)encoding.length, received->station,
               received->temperatures.value[0]);
        vyrFreePDU(&world, pdu, decoded);
    } else {
        fputs(vyrGetErrMsg(&world), stderr);
    }

    vyrFreeBuf(&world, encoding.value);
    vyrterm(&world);
    return code != 0;
}

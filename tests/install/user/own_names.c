/* A program may have the API's unprefixed names for its own: it compiles, and the library goes on calling its own functions. */
#define VYR_PREFIXED_NAMES_ONLY
#include <stdlib.h>

#include "weather_table.h"

enum { COMPRESS, RESTRAIN, NOCONSTRAIN };

static int pointerTbl; /* static: the dynamic linker would give the library this variable in place of its own */

/* Not static, so the linker exports them in place of the library's. */
void encode(void) { abort(); }
void decode(void) { abort(); }
void printPDU(void) { abort(); }
void freePDU(void) { abort(); }
void freeBUF(void) { abort(); }
void dpduWalk(void) { abort(); }
void name_of(void) { abort(); }
void free_ext_errMsg(void) { abort(); }

int main(void)
{
    Report report = {.station = "EDDH", .temperatures = {1, {7}}};
    VyrGlobal world;
    VyrBuf encoding = {0, NULL};
    int pdu = Report_PDU;
    void *decoded = NULL;

    if (vyrinit(&world, &weatherTable) != 0) return 1;
    vyrSetDecodingFlags(&world, VYR_AUTOMATIC_ENCDEC);
    if (vyrEncode(&world, pdu, &report, &encoding) != 0 || vyrDecode(&world, &pdu, &encoding, &decoded) != 0) return 2;
    if (vyrPrintPDU(&world, pdu, decoded) != 0 || vyrFreePDU(&world, pdu, decoded) != 0) return 3;
    vyrFreeBuf(&world, encoding.value);

    report.temperatures.value[0] = 127;
    if (vyrCheckConstraints(&world, pdu, &report) == 0) return 4;
    vyrterm(&world);
    return pointerTbl;
}

/* What scripts/demo shows: a value of weather.asn under all nine encoding rules, as XML, and two errors. */
#include <stdbool.h>
#include <stdio.h>

#include "weather_table.h"

/* The value that every step starts from. The array of temperatures lies inside the struct after
   its count, so copying the struct copies the numbers too. */
static const Report report = {
    .present = Report_sky_present | Report_wind_present,
    .station = "EDDH",
    .sky = Sky_rain,
    .wind = {Wind_knots, .u.knots = 18},
    .temperatures = {3, {-2, 4, 7}},
};

static const struct Rules
{
    /* For the XML rules showEncoding prints the size alone, as the octets are text; showXml prints
       one such text in full. */
    const char *name;
    uint32_t number;
    bool isXml;
} allRules[] = {
    {"UPER", VYR_PER_UNALIGNED, false}, {"PER", VYR_PER_ALIGNED, false}, {"OER", VYR_OER, false},
    {"BER", VYR_BER, false},            {"DER", VYR_DER, false},         {"CER", VYR_CER, false},
    {"CXER", VYR_CXER, true},           {"XER", VYR_XER, true},          {"E-XER", VYR_EXER, true},
};

/* Prints the library's message when a call has failed. */
static bool succeeded(VyrGlobal *world, int code)
{
    /* The two error steps expect this message, so there it is part of the output and no sign of
       trouble. */
    if (code != 0) printf("%s", vyrGetErrMsg(world));
    return code == 0;
}

/* The library allocates the encoding; the caller frees it with vyrFreeBuf. */
static bool encodeReport(VyrGlobal *world, uint32_t rules, const Report *value, VyrBuf *encoding)
{
    *encoding = (VyrBuf){0, NULL};
    /* When the rules themselves are refused, && stops before vyrEncode, and no message is printed. */
    return vyrSetEncodingRules(world, rules) == 0 && succeeded(world, vyrEncode(world, Report_PDU, value, encoding));
}

static bool decodesToReport(VyrGlobal *world, VyrBuf encoding)
{
    int pdu = Report_PDU;
    void *decoded = NULL;
    /* The encoding came by value, so whatever the decoder does to this struct, the caller keeps
       the pointer that it must free. */
    if (!succeeded(world, vyrDecode(world, &pdu, &encoding, &decoded))) return false;

    /* The comparison needs the decoded value, so its result is stored before the value is freed. */
    const bool isEqual = vyrCmpValue(world, pdu, &report, decoded) == 0;
    vyrFreePDU(world, pdu, decoded);
    return isEqual;
}

static bool showEncoding(VyrGlobal *world, const struct Rules *rules)
{
    VyrBuf encoding;
    if (!encodeReport(world, rules->number, &report, &encoding)) return false;

    printf("%-5s %3u octets", rules->name, (unsigned)encoding.length);
    for (uint32_t i = 0; i < encoding.length && !rules->isXml; i++) printf(i == 0 ? "  %02X" : " %02X", encoding.value[i]);
    putchar('\n');

    /* Kept in a variable, so that the buffer is freed whether or not the values are equal. */
    const bool isEqual = decodesToReport(world, encoding);
    vyrFreeBuf(world, encoding.value);
    return isEqual;
}

static bool showXml(VyrGlobal *world)
{
    VyrBuf xml;
    if (!encodeReport(world, VYR_XER, &report, &xml)) return false;
    printf("%.*s\n", (int)xml.length, (const char *)xml.value);
    vyrFreeBuf(world, xml.value);
    return true;
}

static bool showViolatedConstraint(VyrGlobal *world)
{
    /* A copy, because the shared report is const and later steps need it unchanged. */
    Report tooHot = report;
    tooHot.temperatures.value[1] = 75;

    VyrBuf encoding;
    /* Here a failed encoding is the success. If it goes through after all, there is a buffer to
       free and the step has failed. */
    if (!encodeReport(world, VYR_DER, &tooHot, &encoding)) return true;
    vyrFreeBuf(world, encoding.value);
    return false;
}

static bool showBrokenMessage(VyrGlobal *world)
{
    VyrBuf encoding;
    if (!encodeReport(world, VYR_DER, &report, &encoding)) return false;
    /* The octets before it are the tag and length of the report and the tag of station. "EDDH" has
       length 4; 0x7F claims 127, more than the message holds. */
    encoding.value[3] = 0x7F; /* the length of station */

    /* Also true if decoding succeeds but gives another value. */
    const bool isRefused = !decodesToReport(world, encoding);
    vyrFreeBuf(world, encoding.value);
    return isRefused;
}

int main(void)
{
    VyrGlobal world;
    const int code = vyrinit(&world, &weatherTable);
    if (code != 0) {
        /* There is no usable world after a failed vyrinit, so the code is described without one
           and vyrterm is not called. */
        fprintf(stderr, "vyrinit: %s\n", vyrDescribeReturnCode(NULL, code));
        return 1;
    }
    vyrSetUserPrint(&world, stdout, NULL);

    puts("--- A C struct, printed in ASN.1 value notation (the schema is examples/weather.asn)\n");
    bool ok = vyrPrintPDU(&world, Report_PDU, &report) == 0;

    puts("\n--- Encoded under nine encoding rules, decoded again and compared\n");
    /* &= doesn't short-circuit, unlike &&, so the remaining rules are still shown after one has
       failed. */
    for (size_t i = 0; i < sizeof allRules / sizeof *allRules; i++) ok &= showEncoding(&world, &allRules[i]);

    puts("\n--- The XER encoding\n");
    ok &= showXml(&world);

    puts("\n--- Encoding 75 degrees, where the schema allows -90..60\n");
    ok &= showViolatedConstraint(&world);

    puts("\n--- Decoding the DER message with one length octet changed\n");
    ok &= showBrokenMessage(&world);

    vyrterm(&world);
    if (!ok) fputs("The demo did not go as expected.\n", stderr);
    /* Turns success into exit status 0. */
    return !ok;
}

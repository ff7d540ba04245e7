/* The personnel record of X.690, Annex A, taken through the library: set a world up, print the record, encode and decode it
 * by all encoding rules, end the world.
 *
 * personnel_table.h and personnel_table.c stand for what the ASN.1 compiler generates; the rest is what an application
 * writes itself.
 */
#include <stdio.h>

#include "personnel_table.h"

static ChildInformation children[] = {
    {.name = {"Ralph", "T", "Smith"}, .dateOfBirth = "19571111"},
    {.name = {"Susan", "B", "Jones"}, .dateOfBirth = "19590717"},
};

static const PersonnelRecord record = {
    .present = PersonnelRecord_children_present,
    .name = {"John", "P", "Smith"},
    .title = "Director",
    .number = 51,
    .dateOfHire = "19710917",
    .nameOfSpouse = {"Mary", "T", "Smith"},
    .children = {2, children},
};

static const struct
{
    const char *name;
    uint32_t rules;
} encodingRules[] = {
    {"BER", VYR_BER}, {"DER", VYR_DER}, {"CER", VYR_CER}, {"PER", VYR_PER_ALIGNED},
    {"UPER", VYR_PER_UNALIGNED}, {"OER", VYR_OER}, {"XER", VYR_XER}, {"CXER", VYR_CXER},
};

static void printOctets(const VyrBuf *encoding)
{
    for (uint32_t i = 0; i < encoding->length; i++)
        printf("%02X%s", encoding->value[i], i % 32 == 31 || i + 1 == encoding->length ? "\n" : " ");
}

/* Encodes the record and decodes it again. Answers whether that gave the same record, or the rules are not linked. */
static int codeRecord(VyrGlobal *world, const char *name, uint32_t rules)
{
    VyrBuf encoding = {0, NULL};
    int pdu = PersonnelRecord_PDU;
    void *decoded = NULL;
    int same;

    if (vyrSetEncodingRules(world, rules) == VYR_RC_RULES_NOT_LINKED) {
        printf("\n%s is not linked.\n", name);
        return 1;
    }
    if (vyrEncode(world, pdu, &record, &encoding) != 0) {
        printf("\n%s: %s", name, vyrGetErrMsg(world));
        return 0;
    }
    printf("\n%s takes %u octets:\n", name, (unsigned)encoding.length);
    if (rules == VYR_XER || rules == VYR_CXER)
        printf("%.*s\n", (int)encoding.length, (const char *)encoding.value);
    else
        printOctets(&encoding);

    if (vyrDecode(world, &pdu, &encoding, &decoded) != 0) printf("%s", vyrGetErrMsg(world));
    same = decoded != NULL && vyrCmpValue(world, pdu, &record, decoded) == 0;
    printf("Decoded, they give %s record.\n", same ? "the same" : "another");

    vyrFreePDU(world, pdu, decoded);
    vyrFreeBuf(world, encoding.value);
    return same;
}

int main(void)
{
    VyrGlobal world;
    int code = vyrinit(&world, &personnelTable);
    int failures = 0;

    if (code != 0) {
        fprintf(stderr, "vyrinit: %s\n", vyrDescribeReturnCode(NULL, code));
        return 1;
    }
    printf("PDU %d is %s.\n", PersonnelRecord_PDU, name_of(vyrGetPDUName(&world, personnelTable.pduMap[0])));

    vyrSetUserPrint(&world, stdout, NULL);
    vyrPrintPDU(&world, PersonnelRecord_PDU, &record);

    for (size_t i = 0; i < sizeof encodingRules / sizeof *encodingRules; i++)
        failures += !codeRecord(&world, encodingRules[i].name, encodingRules[i].rules);

    vyrterm(&world);
    return failures != 0;
}

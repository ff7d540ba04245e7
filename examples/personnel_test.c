/* The personnel record through the test harness: by all rules that are linked, there and back, with a report.
 *
 *     personnel_test                      everything, on standard output
 *     personnel_test der:copy             settings as vyr/test_harness.h tells them
 *     personnel_test --window             in the trace window, until you close it
 */
#include <stdio.h>
#include <string.h>
#include <threads.h>

#include "personnel_table.h"

static ChildInformation children[] = {{.name = {"Ralph", "T", "Smith"}, .dateOfBirth = "19571111"}};

static const PersonnelRecord record = {
    .present = PersonnelRecord_children_present,
    .name = {"John", "P", "Smith"},
    .title = "Director",
    .number = 51,
    .dateOfHire = "19710917",
    .nameOfSpouse = {"Mary", "T", "Smith"},
    .children = {1, children},
};

int main(int argc, char **argv)
{
    VyrGlobal world;
    int runs = 0;
    int code = vyrWinit(&world, &personnelTable, NULL, NULL);

    if (code != 0) return 1;
    world.userVar = (uintptr_t)&runs;
    vyrSetUserPrint(&world, stdout, NULL);
    vyrSetTestFlagsEx(argc, argv); /* ignores the words that it doesn't know */
    if (argc > 1 && strcmp(argv[1], "--window") == 0 && vyrOpenTraceWindow(&world) != 0)
        fputs("There is no trace window; the report follows here.\n", stderr);

    code = vyrTest(&world, PersonnelRecord_PDU, &record);
    vyrPrintWin(&world, "\n%s\n", code == 0 ? "All steps succeeded." : vyrDescribeReturnCode(&world, code));

    while (world.traceWindow) {
        thrd_sleep(&(struct timespec){.tv_nsec = 20 * 1000 * 1000}, NULL);
        vyrPrintWin(&world, "%s", ""); /* lets the window answer its user */
    }
    vyrWterm(&world);
    return code != 0;
}

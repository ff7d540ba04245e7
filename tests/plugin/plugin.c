/* A library as a program might bring it: it has a control table, and a memory manager that is not complete. */
#include "vyrapi.h"

static const VyrControlTable controlTable = {.version = VYR_TABLE_VERSION, .pduCount = 3};

VYR_API const VyrControlTable *vyrGetHeader(int which) { return which == 0 ? &controlTable : 0; }

VYR_API VyrMemMgrTable memMgrTbl;

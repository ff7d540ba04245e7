/* What a program writes into exported variables reaches the library. */
#include "personnel_table.h"

int main(void)
{
    VyrGlobal world;

    _vyrSetGlobalUserVar = 0; /* vyrinit leaves userVar alone */
    world.userVar = 7;
    if (vyrinit(&world, &personnelTable) != 0 || world.userVar != 7) return 1;
    vyrterm(&world);
    return 0;
}

/* The library takes its memory manager from the folder where it really lies, also when it was loaded by a relative path, through
 * a link in another folder, and the working directory has changed since. The argument is the library's file. */
#include <dlfcn.h>
#include <libgen.h>
#include <stdlib.h>
#include <unistd.h>

#include "vyrapi.h"

int main(int argc, char **argv)
{
    char folder[] = "links-XXXXXX";
    int (*init)(VyrGlobal *, const VyrControlTable *);
    void *(*loadManager)(VyrGlobal *, int, const char *);
    VyrGlobal world;
    void *library, *manager;

    if (argc != 2 || !mkdtemp(folder) || chdir(folder) != 0 || symlink(argv[1], "libvyrapi.so") != 0) return 1;
    library = dlopen("./libvyrapi.so", RTLD_NOW);
    if (!library || unlink("libvyrapi.so") != 0 || chdir("..") != 0 || rmdir(folder) != 0) return 2;

    /* The manager is loaded before the table is looked at. */
    *(void **)&init = dlsym(library, "vyrinit");
    if (init(&world, NULL) != VYR_RC_NO_CONTROL_TABLE) return 3;

    /* So with a manager of another kind. */
    *(void **)&loadManager = dlsym(library, "vyrLoadMemoryManager");
    if (chdir(dirname(argv[1])) != 0 || symlink("libvyrdmem.so", "libvyrpmem.so") != 0) return 4;
    manager = loadManager(&world, 6, NULL);
    if (unlink("libvyrpmem.so") != 0 || !manager) return 5;
    world.memMgr->term(&world);
    return 0;
}

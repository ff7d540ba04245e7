// Which memory manager a world uses.
#pragma once

#include "vyr/memory_manager.h"

namespace vyr {

// A manager that is part of the program. While it is set, worlds that ask for the default manager get this one and no library
// is loaded. NULL unless a test sets it before it calls vyrinit.
extern const VyrMemMgrTable* builtInManager;

} // namespace vyr

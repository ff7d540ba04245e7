#include "core/memory_managers.hpp"

namespace vyr {

const VyrMemMgrTable* builtInManager;

} // namespace vyr

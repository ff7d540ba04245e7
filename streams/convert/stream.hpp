// Converting data that does not lie in memory as a whole: a file, or a marked object, on either side.
#pragma once

#include "streams/convert/forms.hpp"
#include "vyr/memory_manager.h"

namespace vyr {

// One side of a conversion. kind is what the memory manager says of the address: VYR_OBJECT_NONE for plain memory.
struct DataPlace
{
    VyrBuf& buffer;
    int kind;
    DataForm form;
};

int convertStream(VyrGlobal& world, const DataPlace& from, const DataPlace& to);

} // namespace vyr

// The process-wide lists of running calls that trap memory faults, one list for each entry.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

enum class Registry : std::uint8_t
{
    copier,
    comparator,
    checker,
    skipPadBytes,
    compression,
    berEncoder,
    printer,
    berDecoder,
    exerEncoder,
    exerDecoder,
    perCoder,
    xerEncoder,
    xerDecoder,
    oerDecoder,
    oerEncoder,
    count
};

// The newest call in a list; NULL when none runs.
VyrCallRegistration*& runningCalls(Registry registry);

// Puts the calling thread into a list for the length of a scope. Raises row 13 when the world knows no lock.
class Registration
{
public:
    Registration(VyrGlobal& world, Registry registry);
    ~Registration();
    Registration(const Registration&) = delete;
    Registration& operator=(const Registration&) = delete;

private:
    VyrCallRegistration entry_;
};

} // namespace vyr

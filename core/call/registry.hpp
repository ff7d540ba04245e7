// The process-wide lists of running calls that trap memory faults, one list for each entry point.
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

// Puts the calling thread into a list for the length of a scope. Raises Row::serializationFailed when the world has no lock.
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

// Process-wide state, shared by all worlds.
#pragma once

#include <atomic>
#include <mutex>
#include <type_traits>

#include "vyr/link.h"
#include "vyr/world.h"

namespace vyr {

// The one lock: for the lists of running calls, and for what start-up writes into a control table.
std::mutex& libraryLock();

// How a link function fills a library-wide slot (pointerTbl and those below) while other threads start or use their worlds.
// Only the first call writes, so a thread whose world has linked the slot may read it plainly. Not under libraryLock.
template <class T>
void publish(T& slot, std::type_identity_t<T> value)
{
    const std::lock_guard guard{libraryLock()};
    if (slot != value) std::atomic_ref{slot}.store(value, std::memory_order_release);
}

// Reads a slot that this world may not have linked: another thread may be publishing it right now.
template <class T>
T published(T& slot)
{
    return std::atomic_ref{slot}.load(std::memory_order_acquire);
}

// A printer for the trace records of one family of encoding rules; NULL until a link function installs one.
using TracePrinter = void (*)(VyrGlobal* world, const void* record);

enum class RulesFamily
{
    ber,
    per,
    xer,
    exer,
    oer,
    count
};

extern TracePrinter vyrTracePrinters[static_cast<int>(RulesFamily::count)];

// Decodes one stored encoding as a value of a PDU and updates the pointed-to arguments. Returns the decode's first error code.
using OpenTypeDecoder = int (*)(VyrGlobal* world, int* pdu, void** encoding, std::uint32_t* length, void** value,
                                std::uint32_t* objectFlag, const VyrControlTable* table, std::uint32_t flags);

struct OpenTypeDecoders
{
    OpenTypeDecoder ber;
    OpenTypeDecoder per;
};

extern OpenTypeDecoders vyrOpenTypeDecoders;

extern VyrConstraintEntry vyrUserConstraintHook;

} // namespace vyr

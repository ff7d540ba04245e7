// What all worlds share.
#pragma once

#include <mutex>

#include "vyr/link.h"
#include "vyr/world.h"

namespace vyr {

// The one lock: for the lists of running calls, and for what start-up writes into a control table.
std::mutex& libraryLock();

// A printer for the trace records of one family of encoding rules; NULL until a link function brings one.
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

// Decodes one stored encoding as a value of a PDU; the cells are updated. Returns the first code of the decode.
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

// REAL values are linked on their own: vyrLinkBerReal puts these two into pointerTbl, and the coder calls them there.
#pragma once

#include "core/base/errors.hpp"
#include "core/base/globals.hpp"
#include "values/real/contents.hpp"
#include "vyr/link.h"

namespace vyr::ber {

using EncodeReal = RealOctets (*)(const Value& real, DecimalStyle style);
using DecodeReal = RealContents (*)(VyrGlobal& world, Octets octets, RealRules rules);

inline EncodeReal realEncoder(VyrGlobal& world)
{
    if (!published(pointerTbl.berRealEncode)) raise(world, Row::realNotLinked);
    return reinterpret_cast<EncodeReal>(pointerTbl.berRealEncode);
}

inline DecodeReal realDecoder(VyrGlobal& world)
{
    if (!published(pointerTbl.berRealDecode)) raise(world, Row::realNotLinked);
    return reinterpret_cast<DecodeReal>(pointerTbl.berRealDecode);
}

} // namespace vyr::ber

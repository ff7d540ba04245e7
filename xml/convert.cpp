// Conversion between a binary encoding and an XML encoding: one decode and one encode on the world's own coders.
#include "core/base/undo.hpp"
#include "core/call/call_of_callback.hpp"
#include "core/world/program_settings.hpp"
#include "core/world/settings.hpp"
#include "vyr/coding.h"
#include "vyr/memory.h"
#include "vyr/messages.h"
#include "vyr/settings.h"
#include "vyr/xml.h"
#include "xml/stored_binary.hpp"

namespace vyr {
namespace {

bool isXml(int rules) { return rules == VYR_XER || rules == VYR_CXER || rules == VYR_EXER; }

int encodeAs(VyrGlobal& world, int rules, int pdu, const void* value, VyrBuf* output)
{
    if (const int code = vyrSetEncodingRules(&world, rules)) return code;
    if (const int code = isXml(rules) ? 0 : checkStoredAreBinary(world, pdu, value)) return code;
    return vyrEncode(&world, pdu, value, output);
}

int convert(VyrGlobal& world, int pdu, int fromRules, int toRules, VyrBuf* input, VyrBuf* output)
{
    const KeepSettings settings{world};
    const Restore rules{world.encRules};
    const std::uint32_t converting = isXml(fromRules) == isXml(toRules) ? 0 : VYR_STATE_CONVERTING;
    const Restore state{world.block->state, world.block->state | VYR_STATE_STORED_ENCODING | converting};

    // Nothing may stay encoded in the value: it would be in the wrong encoding rules.
    const Restore apiFlags{world.apiFlags, world.apiFlags & ~std::uint32_t{VYR_API_KEEP_CONTAINED}};
    const Restore decFlags{world.decFlags, (world.decFlags | IGNORE_DEFER_DECODING) & ~DONT_FREE_ENCODED};
    const Restore encFlags{world.encFlags, world.encFlags | DEFER | VYR_CHECK_STORED_XML};

    void* value = nullptr;
    if (const int code = vyrSetEncodingRules(&world, fromRules)) return code;
    if (const int code = vyrDecode(&world, &pdu, input, &value)) return code;

    const Restore bytesRead{world.bytesRead};
    world.block->state |= VYR_STATE_STORED_ENCODING; // a decode of contained values ends by clearing it
    int encoded;
    try {
        encoded = encodeAs(world, toRules, pdu, value, output);
    } catch (...) { // of a callback
        vyrFreePDU(&world, pdu, value);
        throw;
    }
    const int freed = vyrFreePDU(&world, pdu, value);
    return freed != 0 ? freed : encoded;
}

} // namespace
} // namespace vyr

using namespace vyr;

int vyrSetXMLEncodingRules(VyrGlobal* world, int rules)
{
    if (!world || !world->block) return VYR_RC_BAD_ARGUMENT;
    if (!isXml(rules)) return VYR_RC_UNKNOWN_RULES;
    world->block->xmlConvRules = static_cast<std::uint32_t>(rules);
    return 0;
}

int vyrGetXMLEncodingRules(VyrGlobal* world)
{
    if (!world || !world->block) return VYR_RC_BAD_ARGUMENT;
    VyrWorldBlock& block = *world->block;
    if (block.xmlConvRules == 0)
        block.xmlConvRules = isSet(block, RulesBit::exer)   ? VYR_EXER
                             : isSet(block, RulesBit::xer)  ? VYR_XER
                             : isSet(block, RulesBit::cxer) ? VYR_CXER
                                                            : 0;
    return block.xmlConvRules != 0 ? static_cast<int>(block.xmlConvRules) : -1;
}

int vyrBinary2XML(VyrGlobal* world, int pdu, int binaryRules, VyrBuf* input, VyrBuf* output)
{
    if (!world || !world->block) return VYR_RC_BAD_ARGUMENT;
    const int xmlRules = vyrGetXMLEncodingRules(world);
    if (xmlRules < 0) return VYR_RC_UNKNOWN_RULES;
    return asOneCall(*world, [&] { return convert(*world, pdu, binaryRules, xmlRules, input, output); });
}

int vyrXML2Binary(VyrGlobal* world, int pdu, int binaryRules, VyrBuf* input, VyrBuf* output)
{
    if (!world || !world->block) return VYR_RC_BAD_ARGUMENT;
    const int xmlRules = vyrGetXMLEncodingRules(world);
    if (xmlRules < 0) return VYR_RC_UNKNOWN_RULES;
    return asOneCall(*world, [&] {
        const struct Digits
        {
            ~Digits() { forgetDigits(world); }
            VyrGlobal& world;
        } digits{*world};
        return convert(*world, pdu, xmlRules, binaryRules, input, output);
    });
}

#include "coder/encode/encode_call.hpp"
#include "core/world/program_settings.hpp"
#include "xml/xer/encode/encoder.hpp"
#include "xml/xer/xer.hpp"

namespace vyr::xer::encode {
namespace {

// Inline, since a call takes 4% of a short document's instructions.
[[gnu::always_inline]] inline std::uint64_t writeDocument(EncodeCall& call)
{
    Encoder out{call.world, call.blocks, call.flags};
    std::optional<KeepSettings> settings;
    if (out.isTracing && !call.isNested) call.world.traceLevel = 0; // a failed call may have left any
    if (!out.isCanonical) {
        settings.emplace(call.world); // what follows changes the flags
        if (call.isNested)
            call.world.encFlags |= NO_XML_DECLARATION; // as writeHead does
        else
            out.writeHead();
    }
    const Type& type = out.typeOf(*call.type);
    Element root{out, &type, &type.name, valueInPlace(out, type, call.place)};
    writePart(root, Start::sameLine);
    const std::uint64_t length = out.finishDocument();
    if (out.isTracing && !call.isNested) traceTotal(call.world, length);
    return length;
}

} // namespace
} // namespace vyr::xer::encode

int vyr::vyrXerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags)
{
    static constexpr EncodeRules rules{Registry::xerEncoder};
    return EncodeCall{*world, rules, pdu, value, *buffer}.run(flags, xer::encode::writeDocument);
}

/*
 * Decodes a whole document. The entry function hands a set of rules to the shared decode call,
 * which runs PduDecoder. That reads the prolog up to the root tag, settles the type by the
 * caller's number or the root's name, reads the value and lets the scanner finish the input.
 */
#include "coder/decode/decode_call.hpp"
#include "core/call/frame.hpp"
#include "xml/exer/decode/decoder.hpp"
#include "xml/exer/exer.hpp"
#include "xml/exer/name_tables.hpp"

namespace vyr::exer::decode {
namespace {

int pduNamed(const Decoder& decoder, const xml::Name& name)
{
    const VyrGlobal& world = decoder.world;
    const int pdu = exer::findPdu(*world.walkTable, *exer::exerTableOf(world), exer::viewOf(name.namespaceName), name.local());
    // Zero and negative results both mean that no type has this name.
    if (pdu <= 0) decoder.scanner.fail(Row::xmlPduNameUnknown, name);
    return pdu;
}

struct PduDecoder
{
    explicit PduDecoder(DecodeCall& call) : input{call.world} {}

    void* decodeRoot(DecodeCall& call)
    {
        VyrGlobal& world = call.world;
        int pdu = call.pdu();
        if (pdu != 0) call.identified(pdu); // for the messages about the prolog

        Decoder decoder{world, input, call.flags};
        xml::Scanner& scanner = decoder.scanner;
        const xml::Tag& root = scanner.readProlog();
        if (!(world.walkTable->flags & VYR_TABLE_ENUM_NAMES)) scanner.fail(Row::xmlTableNotUsable);
        // A number of 0 leaves the choice to the root element, so this has to wait until its tag
        // has been read.
        if (pdu == 0) pdu = pduNamed(decoder, root.name);
        const VyrTypeEntry& type = call.identified(pdu);

        const Frame frame{world, type};
        void* const value = decoder.readPdu(pdu, type);
        // A nested call must use up its input, which is tested before the scanner finishes.
        if (call.isNested) decoder.requireNoRest();
        scanner.finish();
        return value;
    }

    Input input;
};

} // namespace
} // namespace vyr::exer::decode

int vyr::vyrExerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
{
    static constexpr DecodeRules rules{
        .registry = Registry::exerDecoder,
        .identifiesPdu = [](const VyrGlobal&) { return true; },
        .isChecked =
            [](const VyrGlobal& running, int number) {
                return exer::infoOf(*exer::exerTableOf(running), static_cast<std::size_t>(number)).has(VYR_EXER_CHECKED);
            },
    };
    return DecodeCall{*world, rules, *pdu, *input, *value}.run<exer::decode::PduDecoder>(flags);
}

// Raises an error as soon as it is called, so a document fails only when it reaches a value of
// such a type.
void _vyr_dex_not_supported(VyrExerDecFrame* frame) { frame->decoder.scanner.fail(vyr::Row::notImplementedYet); }

// The entry point of the E-XER decoder, and the function that links it.
#include "coder/decode/decode_call.hpp"
#include "coder/trace/record.hpp"
#include "core/base/globals.hpp"
#include "core/call/frame.hpp"
#include "core/world/kind_tables.hpp"
#include "xml/exer/decode/decoder.hpp"
#include "xml/exer/name_tables.hpp"

namespace vyr::exer::decode {
namespace {

int pduNamed(const Decoder& decoder, const xml::Name& name)
{
    const VyrGlobal& world = decoder.world;
    const int pdu = exer::findPdu(*world.walkTable, *exer::exerTableOf(world), exer::viewOf(name.namespaceName), name.local());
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
        if (pdu == 0) pdu = pduNamed(decoder, root.name);
        const VyrTypeEntry& type = call.identified(pdu);

        const Frame frame{world, type};
        void* const value = decoder.readPdu(pdu, type);
        if (call.isNested) decoder.requireNoRest();
        scanner.finish();
        return value;
    }

    Input input;
};

int vyrExerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
{
    static constexpr DecodeRules rules{
        .registry = Registry::exerDecoder,
        .identifiesPdu = [](const VyrGlobal&) { return true; },
        .isChecked =
            [](const VyrGlobal& running, int number) {
                return exer::infoOf(*exer::exerTableOf(running), static_cast<std::size_t>(number)).has(VYR_EXER_CHECKED);
            },
    };
    return DecodeCall{*world, rules, *pdu, *input, *value}.run<PduDecoder>(flags);
}

} // namespace
} // namespace vyr::exer::decode

using namespace vyr;

void _vyr_dex_not_supported(VyrExerDecFrame* frame) { frame->decoder.scanner.fail(Row::notImplementedYet); }

void vyrLink_DExer(VyrGlobal* world, const VyrExerTable* table, std::uint16_t count, const std::uint32_t* kinds,
                   const VyrRoutine* routines, std::uint16_t variantCount, const std::uint32_t* variants,
                   const VyrRoutine* variantRoutines)
{
    if (!world || !world->block || !table) return;
    const auto filler = reinterpret_cast<VyrRoutine>(_vyr_dex_not_supported);
    if (!linkKindTable(*world, &VyrWorldBlock::exerDecKinds, VYR_KIND_COUNT, filler, {kinds, count}, routines)) return;
    if (!linkKindTable(*world, &VyrWorldBlock::exerDecVariants, VYR_EXER_VARIANT_COUNT, filler, {variants, variantCount},
                       variantRoutines))
        return;
    world->block->exerTable = table;
    world->block->exerDecode = exer::decode::vyrExerDecodePDU;
    publish(vyrTracePrinters[static_cast<int>(RulesFamily::exer)], printXerOerTrace);
    xml::Scanner::link();
}

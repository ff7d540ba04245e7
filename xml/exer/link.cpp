/*
 * Connects E-XER coding to a world: the type table, the routines by kind and by variant, the PDU
 * entry points and the trace printer. Encoding and decoding are linked separately, so a program
 * can have one without the other. Both hand linkKindTable a not-supported routine as filler, and
 * both set their entry point only after the two kind tables have succeeded.
 */
#include "coder/trace/record.hpp"
#include "core/base/globals.hpp"
#include "core/world/kind_tables.hpp"
#include "vyr/exer_decoder.h"
#include "vyr/exer_encoder.h"
#include "xml/exer/exer.hpp"
#include "xml/scanner/scanner.hpp"

using namespace vyr;

void vyrLink_EExer(VyrGlobal* world, const VyrExerTable* table, std::uint16_t count, const std::uint32_t* kinds,
                   const VyrRoutine* routines, std::uint16_t variantCount, const std::uint32_t* variants,
                   const VyrRoutine* variantRoutines)
{
    publish(vyrTracePrinters[static_cast<int>(RulesFamily::exer)], printXerOerTrace);
    if (!world || !world->block) return;
    const auto filler = reinterpret_cast<VyrRoutine>(_vyr_eex_not_supported);
    world->block->exerTable = table;
    // The && stops at the first failure, so exerEncode is set only with both tables in place.
    // exerTable, stored above, stays even then.
    if (linkKindTable(*world, &VyrWorldBlock::exerEncKinds, VYR_KIND_COUNT, filler, {kinds, count}, routines) &&
        linkKindTable(*world, &VyrWorldBlock::exerEncVariants, VYR_EXER_VARIANT_COUNT, filler, {variants, variantCount},
                      variantRoutines))
        world->block->exerEncode = vyrExerEncodePDU;
}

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
    // Reached only with both tables linked: after a failure, exerTable and exerDecode keep what
    // they held before.
    world->block->exerTable = table;
    world->block->exerDecode = vyrExerDecodePDU;
    publish(vyrTracePrinters[static_cast<int>(RulesFamily::exer)], printXerOerTrace);
    xml::Scanner::link();
}

void vyrLink_Exer(VyrGlobal*) {}

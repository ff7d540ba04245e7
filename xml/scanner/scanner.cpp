/*
 * Sets a scanner up as the world's running one, so that nested scanners can consult the outermost
 * reader's entity use and messages can ask for a position.
 */
#include "xml/scanner/scanner.hpp"

#include "core/base/globals.hpp"
#include "vyr/world_block.h"

namespace vyr::xml {

// outermostReader_ is declared before running_, so it still finds the enclosing scanner in
// exerScanner, or takes this reader when there is none.
Scanner::Scanner(VyrGlobal& world, Input& input, const ScannerSettings& settings)
    : reader_{world, input},
      elements_{world},
      lasting_{world},
      namespaces_{reader_, lasting_, settings.namespaces},
      entities_{reader_},
      attributes_{world},
      markup_{world},
      strayName_{world},
      result_{world},
      controlNamespace_{settings.controlNamespace},
      flags_{settings.flags},
      outermostReader_{world.block->exerScanner ? static_cast<Scanner*>(world.block->exerScanner)->outermostReader_ : reader_},
      running_{world.block->exerScanner, this}
{
    reader_.options = settings.options;
    if (outermostReader_.hasUsedEntities()) reader_.noteEntities(); // its input may be made of them
    // While they are set, every message would name that place instead of asking the scanner.
    world.block->errorLine = world.block->errorColumn = 0;
}

void Scanner::chargeValue(std::uint64_t octets)
{
    const bool isNested = &outermostReader_ != &reader_;
    // Charges only when this input is inside an entity, or is nested in a document that has used
    // one.
    if (reader_.isInEntity() || (isNested && outermostReader_.hasUsedEntities())) reader_.spend(octets, true);
}

void Scanner::link()
{
    publish(scannerPosition, [](const void* scanner) { return static_cast<const Scanner*>(scanner)->lastPosition(); });
}

} // namespace vyr::xml

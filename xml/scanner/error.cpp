// The error routine of the scanner and of the E-XER decoder: gives a message its line and position.
#include "vyr/world_block.h"
#include "xml/scanner/reader.hpp"
#include "xml/text/xml_name.hpp"

namespace vyr::xml {
namespace {

// The message of a failed attempt is discarded, and its position must not leak into a later message.
bool isTentative(const VyrGlobal& world) { return world.errorRoutine == failSilently; }

void note(VyrGlobal& world, InputPosition position)
{
    if (isTentative(world)) return;
    world.block->errorLine = position.line;
    world.block->errorColumn = position.column;
}

} // namespace

void Reader::notePosition() const { note(world, lastPosition()); }

void Reader::fail(Row row, Detail detail) const
{
    notePosition();
    raise(world, row, detail);
}

void Reader::fail(Row row, const Text& item, NameCheck check) const
{
    if (check != NameCheck::none && !item.text.empty() && !isTentative(world))
        row = checkXmlName(item.text, check == NameCheck::noColon ? Colon::never : Colon::afterPrefix).value_or(row);
    constexpr std::size_t longest = 128;
    char shown[longest + 1];
    shown[item.text.copy(shown, longest)] = '\0';
    note(world, item.position);
    raise(world, row, shown);
}

void Reader::refuse(Row row)
{
    take();
    fail(row);
}

} // namespace vyr::xml

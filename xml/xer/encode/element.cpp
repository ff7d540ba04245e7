// What all elements have in common: tags, lines, names and limits.
#include "xml/xer/encode/encoder.hpp"

namespace vyr::xer::encode {

void Encoder::putTag(std::string_view before, const Name& name, std::string_view after)
{
    if (!name.text.empty()) putBetween(before, name.text, after);
}

void writeLaidOut(Element& part, Start start)
{
    Encoder& out = part.out;
    const std::uint32_t outer = out.indent;
    if (start == Start::newLine) {
        // The stored text of a deferred value was indented as a document of its own.
        const bool isDocument = isDeferred(part.type->entry());
        out.indent = isDocument ? 0 : outer + 2;
        out.newLine();
        if (isDocument) out.indent = outer;
    }
    out.isTracing ? writeTraced(part) : part.type->write(&part);
    out.indent = outer;
}

const Name& itemName(VyrGlobal& world, const Type& type, std::optional<Name>& room)
{
    const std::string_view name = alternativeName(world, type.entry());
    return name.empty() ? type.name : room.emplace(name);
}

void writeNull(Element* element) { element->writeEmpty(); }

void checkLongerThanLimit(Encoder& out, const Type& type, std::uint64_t length)
{
    if (length > type.room || !out.has(NOCONSTRAIN)) raise(out.world(), Row::sizeExceeded, length);
}

} // namespace vyr::xer::encode

void _vyr_ex_not_supported(VyrXerEncFrame* frame) { raise(frame->out.world(), vyr::Row::notImplementedYet); }

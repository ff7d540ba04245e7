// The prolog before the root element, and the application's settings for it.
#include "vyr/xml.h"
#include "xml/text/writer.hpp"

namespace vyr {
namespace {

// Lies in VyrWorldBlock.xmlHead. The texts are the application's.
struct HeadSettings
{
    const char* stylesheet;
    const char* doctypeName;
    const char* externalId;
    std::uint16_t doctypeKind;
};
static_assert(sizeof(HeadSettings) <= sizeof VyrWorldBlock::xmlHead);

HeadSettings settingsOf(const VyrGlobal& world) { return load<HeadSettings>(world.block->xmlHead); }
void keep(VyrGlobal& world, const HeadSettings& settings) { store<HeadSettings>(world.block->xmlHead, settings); }

// Out of line, since few documents have either.
[[gnu::noinline]] void writeReferences(XmlWriter& out, const HeadSettings& head)
{
    if (head.doctypeKind != VYR_DTD_NONE) {
        out.putBetween("<!DOCTYPE ", head.doctypeName, head.doctypeKind == VYR_DTD_SYSTEM ? " SYSTEM " : " PUBLIC ");
        out.putBetween("\"", head.externalId, "\">");
        out.newLine();
    }
    if (head.stylesheet) {
        out.putBetween(R"(<?xml-stylesheet type="text/xsl" href=")", head.stylesheet, "\"?>");
        out.newLine();
    }
}

} // namespace

void XmlWriter::writeHead()
{
    if (!has(NO_XML_DECLARATION)) {
        world_.encFlags |= NO_XML_DECLARATION; // for what user functions encode; the call puts the flags back
        put(xmlDeclaration);
        newLine();
    }
    const HeadSettings head = settingsOf(world_);
    if (head.doctypeKind != VYR_DTD_NONE || head.stylesheet) writeReferences(*this, head);
}

} // namespace vyr

int vyrSetXmlStylesheet(VyrGlobal* world, const char* href)
{
    if (!world || !world->block) return VYR_RC_BAD_ARGUMENT;
    vyr::HeadSettings head = vyr::settingsOf(*world);
    head.stylesheet = href;
    vyr::keep(*world, head);
    return 0;
}

int vyrSetXmlDTD(VyrGlobal* world, const char* name, const char* externalId, std::uint16_t kind)
{
    if (!world || !world->block || (kind != VYR_DTD_NONE && (!name || !externalId))) return VYR_RC_BAD_ARGUMENT;
    vyr::keep(*world, {vyr::settingsOf(*world).stylesheet, name, externalId, kind});
    return 0;
}

/*
 * Turns one value into an XML document. The exported function hands writeDocument to the shared
 * call object, which runs it. writeDocument writes the head unless the call is nested, chooses the
 * root's namespace and then writes the root element, whose start tag needs that choice.
 */
#include "core/world/program_settings.hpp"
#include "xml/exer/encode/element.hpp"
#include "xml/exer/exer.hpp"
#include "xml/exer/name_tables.hpp"

namespace vyr::exer::encode {
namespace {

bool isChecked(const VyrGlobal& world, int pdu)
{
    return exerTableOf(world) && infoOf(*exerTableOf(world), static_cast<std::size_t>(pdu)).has(VYR_EXER_CHECKED);
}

std::uint64_t writeDocument(EncodeCall& call)
{
    // This has to come before the Encoder, whose constructor dereferences the table pointer.
    if (!exerTableOf(call.world)) raise(call.world, Row::notImplementedYet);
    const KeepSettings settings{call.world}; // writeHead changes the flags
    Encoder encoder{call};
    if (!call.isNested) encoder.out.writeHead();

    const Type& type = encoder.types.ofPdu(*call.type, call.pdu);
    ValueFrame root{encoder, type, encoder.valueAt(type, call.place)};
    root.name = type.rootName;
    encoder.namespaces.chooseForRoot(encoder.types, type, root.at, call.has(VYR_DECLARE_ALL_NAMESPACES));
    writeAnyElement(root, false);
    return encoder.out.finishDocument();
}

} // namespace

void Encoder::failWith(Row row, std::string_view text) const
{
    char shown[129];
    // copy returns how many octets it took, at most 128, so the terminator still fits when the
    // text is longer.
    shown[text.copy(shown, sizeof shown - 1)] = '\0';
    fail(row, shown);
}

} // namespace vyr::exer::encode

int vyr::vyrExerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags)
{
    static constexpr EncodeRules rules{.registry = Registry::exerEncoder, .isChecked = exer::encode::isChecked};
    return EncodeCall{*world, rules, pdu, value, *buffer}.run(flags, exer::encode::writeDocument);
}

void _vyr_eex_not_supported(VyrExerEncFrame* frame) { frame->encoder.fail(vyr::Row::notImplementedYet); }

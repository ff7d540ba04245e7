// A call of the decoder: the head of the document, which PDU its root element is, and the position in messages.
#include "coder/decode/decode_call.hpp"
#include "core/call/frame.hpp"
#include "core/world/settings.hpp"
#include "xml/text/type_names.hpp"
#include "xml/xer/decode/decoder.hpp"
#include "xml/xer/xer.hpp"

namespace vyr::xer::decode {
namespace {

// The reader of the innermost XER decode: an error routine gets nothing but the world.
[[gnu::tls_model("initial-exec")]] constinit thread_local Reader* runningReader = nullptr;

// Installed as world.errorRoutine during a decode. It needs runningReader to be set, and stores
// line and column in the world block before it passes the error on.
int failAtPosition(VyrGlobal* world, int row, const void* detail)
{
    const TextPosition position = runningReader->textPosition();
    world->block->errorLine = position.line;
    world->block->errorColumn = position.column;
    return vyrDenError(world, row, detail);
}

// The type's name that equals the current tag's; empty when none does. Unlike the tag's it outlives the input block.
std::string_view acceptedName(Decoder& decoder, const Type& type, bool acceptsAlternativeName)
{
    const std::string_view other = acceptsAlternativeName ? alternativeNameOf(decoder.world, type) : std::string_view{};
    for (const std::string_view name : {type.tag.text, type.toleratedName, other})
        if (name == decoder.input.name) return name;
    return {};
}

void readRootTag(Reader& input)
{
    // Reading the tag turns Token::opening into start or empty and makes input.name available. A
    // tag that has been read already is left as it is, so a second call does no harm.
    if (input.token == Token::opening) input.readTag();
    if (input.token != Token::start && input.token != Token::empty) input.fail(Row::xmlStartTagExpected);
}

bool findsPdusByName(const VyrWorldBlock& block) { return block.linkedRulesPtr && isSet(block, RulesBit::xerFindsPdus); }

struct PduDecoder : Decoder
{
    explicit PduDecoder(DecodeCall& call) : Decoder{call.world, call.flags} {}

    // Settles the type first, from the call or from the root tag, because the frame and the choice
    // of names depend on it. Then the value is read, and at the end the rest of a contained input
    // is checked.
    void* decodeRoot(DecodeCall& call)
    {
        const VyrWorldBlock& block = *world.block;
        // Clears the number of an earlier call, so that it does not stand while the root element
        // is still being identified.
        world.pduNumber = 0;
        const bool isFoundByName = call.pdu() == 0 && !call.takesTypeIndex();
        if (!isFoundByName) call.identified(call.pdu());
        if (!(world.walkTable->flags & VYR_TABLE_ENUM_NAMES)) raise(world, Row::xmlTableNotUsable);

        // For contained values, lines and columns count on from the start of their string.
        input.countFrom(call.isNested && block.errorLine != 0 ? TextPosition{block.errorLine, block.errorColumn}
                                                              : TextPosition{1, 0});
        // The reader is set before the routine that uses it, and reverse destruction puts the old
        // routine back before the old reader. A nested decode thus hands both back to the outer
        // one.
        const Restore running{runningReader, &input};
        const Restore errorRoutine{world.errorRoutine, failAtPosition};
        if (call.isNested || input.isCanonical)
            input.look();
        else
            input.skipProlog();

        const VyrTypeEntry& entry = isFoundByName ? call.identified(findPduByName()) : *call.type;
        const Frame frame{world, entry};
        const bool acceptsAlternativeName = isFoundByName || block.state & VYR_STATE_STORED_ENCODING;
        void* const value = has(DEBUGPDU) ? readTraced(typeOf(entry), acceptsAlternativeName, call.isNested)
                                          : readPdu(typeOf(entry), acceptsAlternativeName);

        // Strict decoding lets nothing but white space follow a contained value. CXER is left out
        // of this check.
        const bool fillsInput = call.isNested && !input.isCanonical && world.decFlags & STRICT_ENCODING_DECODING_RULES;
        if (fillsInput && !input.hasOnlySpaceLeft()) input.fail(Row::containerLengthMismatch);
        return value;
    }

    int findPduByName()
    {
        // Leaves the tag read, so readPdu afterwards finds start or empty and compares the name
        // again instead of taking a tag.
        readRootTag(input);
        const VyrControlTable& table = *world.walkTable;
        // PDU numbers count from 1 and pduMap from 0: PDU 3 is pduMap[2]. The first match wins.
        // Where finding by name is not enabled the loop does not run, and the name is reported as
        // unknown.
        for (int pdu = 1; pdu <= table.pduCount && findsPdusByName(*world.block); ++pdu) {
            const std::uint16_t index = table.pduMap[pdu - 1];
            if (index < table.typeCount && !acceptedName(*this, types[index], true).empty())
                return world.presetDecFlags & VYR_PRESET_TYPE_INDEXES ? index : pdu;
        }
        input.failWithName(Row::xmlPduNameUnknown, input.name);
    }

    [[gnu::cold]] void* readTraced(const Type& type, bool acceptsAlternativeName, bool isNested)
    {
        // A nested decode goes on at the level of the outer trace, an outermost one begins at 0.
        const Restore level{world.traceLevel, isNested ? world.traceLevel : 0};
        ValueTrace lines{world};
        // Declared after lines, so the decoder's pointer is restored before the trace it points to
        // is destroyed.
        const Restore tracing{trace, &lines};
        return readPdu(type, acceptsAlternativeName);
    }
};

} // namespace
} // namespace vyr::xer::decode

using namespace vyr;
using namespace vyr::xer::decode;

void* Decoder::readPdu(const Type& type, bool acceptsAlternativeName)
{
    TagName name = type.tag;
    // The expected tag is tried first. If takeTag refuses it, the tag is read in full and compared
    // with the other names. Either way name comes from the type, since it must still be valid when
    // the end tag is compared.
    if (input.token != Token::opening || !input.takeTag(name)) {
        readRootTag(input);
        name = TagName{acceptedName(*this, type, acceptsAlternativeName)};
        if (name.text.empty()) input.failWithName(Row::xmlTagNotPdu, input.name);
    }
    return wholeValue(type, [&](std::uint8_t* place) { readElement(type, place, name); });
}

int vyr::vyrXerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
{
    static constexpr DecodeRules rules{
        .registry = Registry::xerDecoder, .identifiesPdu = [](const VyrGlobal&) { return true; }, .finished = traceTotal};
    return DecodeCall{*world, rules, *pdu, *input, *value}.run<PduDecoder>(flags);
}

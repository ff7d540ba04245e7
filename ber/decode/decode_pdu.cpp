// The entries of the decoder.
#include "ber/ber.hpp"
#include "ber/decode/decoder.hpp"
#include "coder/contents_type.hpp"
#include "coder/decode/decode_call.hpp"
#include "core/call/frame.hpp"
#include "core/table/tag_lookup.hpp"

namespace vyr {
namespace {

using namespace ber::decode;

// A negative value means that there is no list, so 0 is a valid position.
bool hasPduTags(const VyrGlobal& world) { return world.walkTable->pduTagList >= 0; }

// The number that the application gives counts where the table says so, or has no list of tags. Otherwise the tag tells.
[[gnu::always_inline]] inline int identify(const DecodeCall& call, Header header)
{
    const VyrControlTable& table = *call.world.walkTable;
    const bool isGiven = call.pdu() != 0 && (table.flags & VYR_TABLE_PDU_BEFORE_TAG);
    // Suppose the application gives 3 and none of the other conditions holds. With
    // VYR_TABLE_PDU_BEFORE_TAG the result is 3 whatever the tag; without it, the tag decides and
    // the 3 is ignored.
    if (isGiven || call.isNested || call.takesTypeIndex() || !hasPduTags(call.world)) return call.pdu();
    const unsigned pdu = findTag(table.tags, table.pduTagList, header.tag());
    if (pdu == 0) raise(call.world, Row::pduTagNotRecognized, Detail::tag(header.tag()));
    return static_cast<int>(pdu);
}

// Under IGNORE_PDU_TAG the type alone tells whether the encoding is constructed. Strings and deferred types may be either.
Header withFormOf(const Type& type, Header header)
{
    // An indefinite length exists only in constructed encodings, so such a header already tells
    // its form.
    if (type.tags.size() != 1 || kindInfo(*type.entry).isString() || isDeferred(type) || header.indefinite()) return header;
    return header.withForm(type.family == Family::structure || type.element || hasNoTagOfItsKind(type));
}

struct PduDecoder : Decoder
{
    explicit PduDecoder(DecodeCall& call) : Decoder{call.world, call.flags} {}

    [[gnu::always_inline]] void* decodeRoot(DecodeCall& call)
    {
        constexpr std::uint32_t smallestBlock = 40;
        // A block size of 0 is exempt from the minimum.
        if (world.blockSize != 0 && world.blockSize < smallestBlock) raise(world, Row::blockTooLarge, smallestBlock);

        // The header comes first because the type may depend on its tag. The frame needs the type,
        // and checkTag runs inside the frame.
        Header header = input.header();
        input.beginPdu(header);
        const Type& type = typeOf(call.identified(identify(call, header)));
        const Frame frame{world, *type.entry};
        checkTag(type, header);
        if (has(IGNORE_PDU_TAG)) {
            // Decoder::allowsObject compares against this, so the outermost value is not kept in
            // an object when its tag was ignored.
            untagged = &type;
            header = withFormOf(type, header);
        }
        return readWhole(type, header);
    }
};

} // namespace

int vyrBerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
{
    static constexpr DecodeRules rules{Registry::berDecoder, hasPduTags};
    // DecodeCall holds the arguments, and run makes the PduDecoder with these flags.
    return DecodeCall{*world, rules, *pdu, *input, *value}.run<PduDecoder>(flags);
}

int vyrBerDecodeOpenTypeValue(VyrGlobal* world, int* pdu, void** encoding, std::uint32_t* length, void** value, std::uint32_t*,
                              const VyrControlTable*, std::uint32_t flags)
{
    // The type follows from the world and *pdu alone; the last two pointers are not used.
    const VyrTypeEntry& type = contentsType(*world, *pdu);

    Decoder decoder{*world, flags};
    const StoredInput stored{*world, decoder.input, *encoding, *length, flags};
    const Header header = decoder.input.header();
    const Frame frame{*world, type};
    decoder.checkTag(decoder.typeOf(type), header);
    *value = decoder.readWhole(decoder.typeOf(type), header);
    // Closed only after the value has been read, as the decoder takes its input from stored until
    // then.
    stored.close();
    return static_cast<int>(world->firstError);
}

} // namespace vyr

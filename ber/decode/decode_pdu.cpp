// The entries of the decoder.
#include <cstdlib>
#include <optional>
#include <utility>

#include "ber/ber.hpp"
#include "ber/decode/readers.hpp"
#include "ber/decode/tags.hpp"
#include "coder/check_constraints.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/relations.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/call/frame.hpp"
#include "vyr/settings.h"

namespace vyr {
namespace {

using namespace ber;

// What a call of the decoder has begun and not ended. It lives outside of the work, which a memory fault may end anywhere.
class DecodeCall
{
public:
    DecodeCall(VyrGlobal& world, int& pdu, VyrBuf& input, void*& value)
        : world_{world}, pdu_{pdu}, input_{input}, value_{value}, state_{world.block->state}
    {
    }

    void run(Call& call);
    void cleanUp(Call& call);

private:
    void checkArguments(const Call& call) const;
    void beginValue(const Call& call);
    void openInput(const Call& call);
    void closeInput();
    int identify(const Call& call, Header header) const;
    void decode(Call& call);

    VyrGlobal& world_;
    int& pdu_;
    VyrBuf& input_;
    void*& value_;
    const Restore<std::uint32_t> state_;
    std::optional<Decoder> decoder_;
    bool ownsValue_ = false;
};

// ---- Before anything is read ----

bool isPdu(const VyrGlobal& world, int pdu)
{
    const VyrControlTable& table = *world.walkTable;
    return pdu == 0 ? table.pduTagList >= 0 : findContentsPdu(world, table, pdu) != nullptr;
}

void DecodeCall::checkArguments(const Call& call) const
{
    const auto requireSize = [&](std::uint32_t size) {
        if (size > INT32_MAX) raise(world_, Row::negativeLength, static_cast<std::int32_t>(size));
    };
    if (call.flags & BUFFER_PROVIDED) requireSize(world_.decLength);
    if (!input_.value) raise(world_, Row::nullArgument);
    requireSize(input_.length);
}

// Input that the application has opened as a file belongs to the outermost call, and to the open types that it decodes later.
void DecodeCall::openInput(const Call& call)
{
    const bool isDeferred = (world_.block->state & VYR_STATE_DEFERRED_NESTED) && (call.flags & SMART_POINTER);
    const std::uint32_t object = !call.nested || isDeferred ? SMART_POINTER : 0;
    const Restore flags{world_.decFlags, world_.decFlags | object};
    decoder_->openInput(input_.value, input_.length);
}

void DecodeCall::beginValue(const Call& call)
{
    if (call.nested) return;
    const std::uint32_t room = std::exchange(world_.decLength, 0);
    const bool isInArea = (call.flags & BUFFER_PROVIDED) != 0;
    memory::beginDecodeMemory(world_, isInArea ? value_ : nullptr, isInArea ? room : input_.length,
                              call.flags & RESTRAIN ? &room : nullptr);
    ownsValue_ = true;
    if (!isInArea) value_ = nullptr;
}

// ---- The PDU ----

// The number that the application gives counts where the table says so, or has no list of tags. Otherwise the tag tells.
int DecodeCall::identify(const Call& call, Header header) const
{
    const VyrControlTable& table = *world_.walkTable;
    const bool isGiven = pdu_ != 0 && (table.flags & VYR_TABLE_PDU_BEFORE_TAG);
    if (isGiven || call.nested || table.pduTagList < 0) return pdu_;
    const unsigned pdu = findTag(table.tags, table.pduTagList, header.tag());
    if (pdu == 0) raise(world_, Row::pduTagNotRecognized, Detail::tag(header.tag()));
    return static_cast<int>(pdu);
}

// Without a look at the tag, the type alone tells which form an encoding has. Strings may have either, and so may a type that
// is kept encoded.
Header withFormOf(const Decoder& decoder, const VyrTypeEntry& type, Header header)
{
    const KindInfo& kind = kindInfo(type);
    const bool isKept = kind.family == Family::openType && type.kind != VYR_KIND_OPEN_TYPE;
    if (decoder.table.tags[type.tagIndex] != 1 || kind.isString() || isKept || header.indefinite()) return header;
    const bool isConstructed = kind.family == Family::structure || kind.isList() || hasNoTagOfItsKind(type);
    return {header.tag(), isConstructed, header.length()};
}

void DecodeCall::decode(Call& call)
{
    Decoder& decoder = *decoder_;
    Header header = decoder.input.header();
    decoder.input.beginPdu(header.length());
    const int pdu = identify(call, header);
    call.top.number = world_.pduNumber = pdu;
    const VyrTypeEntry* const type = findContentsPdu(world_, decoder.table, pdu);
    if (!type) raise(world_, Row::badPduNumber, pdu);

    const Frame frame{world_, *type};
    decoder.checkTag(*type, header);
    if (decoder.has(IGNORE_PDU_TAG)) {
        decoder.untagged = type;
        header = withFormOf(decoder, *type, header);
    }
    value_ = decoder.wholeValue(*type, header);
    pdu_ = pdu;
}

// ---- The call ----

void DecodeCall::closeInput()
{
    void* behind = nullptr;
    const std::int32_t left = decoder_->input.close(&behind);
    world_.bytesRead = left < 0 ? UINT32_MAX : static_cast<std::uint32_t>(std::abs(std::int64_t{input_.length} - left));
    if (left < 0 || !(world_.presetDecFlags & VYR_PRESET_UPDATE_INPUT)) return;
    input_ = {static_cast<std::uint32_t>(left), static_cast<unsigned char*>(behind)};
}

void DecodeCall::run(Call& call)
{
    world_.bytesRead = 0;
    vyrResetNesting(&world_);
    pdu_ = pduToDecode(world_, pdu_);
    if (!isPdu(world_, pdu_)) raise(world_, Row::badPduNumber, pdu_);
    if (!call.nested) checkArguments(call);

    const bool isRelaxed = call.flags & VYR_RELAXED && world_.encRules == VYR_BER;
    world_.internalFlags = (world_.internalFlags & ~std::uint32_t{VYR_IF_RELAXED}) | (isRelaxed ? VYR_IF_RELAXED : 0);
    constexpr unsigned automatic = VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS;
    if (!(world_.controlTable->flags & automatic)) call.flags &= ~std::uint32_t{AUTOMATIC_ENCDEC};
    const Restore decFlags{world_.decFlags};
    const Restore nestedFlags{world_.nestedDecFlags, call.flags & ~std::uint32_t{STRICT_CONSTRAINT_CHECKING}};

    if (call.flags & DEBUGPDU) world_.internalFlags |= VYR_IF_TRACING;
    decoder_.emplace(world_, call.flags);
    openInput(call);
    beginValue(call);
    constexpr std::uint32_t smallestBlock = 40;
    if (world_.blockSize != 0 && world_.blockSize < smallestBlock) raise(world_, Row::blockTooLarge, smallestBlock);

    decode(call);
    closeInput();
    decoder_.reset();
    if (!call.nested && followsRelations(world_)) decodeOpenTypes(world_);
    if (world_.firstError) unwind(static_cast<int>(world_.firstError));
    checkConstraints(call, pdu_, value_);
    if (call.nested) return;

    vyrCloseDecodeContaining(&world_);
    world_.decLength = memory::memoryUsed(world_, &value_);
    ownsValue_ = false;
    vyrFreeEncodedTypesList(&world_, 1);
}

// The first message of a call tells best what is wrong with its input.
void DecodeCall::cleanUp(Call& call)
{
    if (world_.firstError) call.code = static_cast<int>(world_.firstError);
    if (decoder_ && decoder_->input.isOpen()) closeInput();
    decoder_.reset();
    if (call.nested) return;
    vyrFreeScopeStack(&world_);
    vyrCloseDecodeContaining(&world_);
    vyrFreeEncodedTypesList(&world_, 0);
    if (!std::exchange(ownsValue_, false)) return;
    memory::freePartial(world_, world_.pduNumber, value_);
    world_.decLength = memory::memoryUsed(world_, &value_);
    if (!(call.flags & BUFFER_PROVIDED)) value_ = nullptr;
}

} // namespace

int vyrBerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
{
    static constexpr CallKind kind{Registry::berDecoder, Direction::decode};
    DecodeCall decode{*world, *pdu, *input, *value};
    return runCall(
        *world, kind, flags, [&](Call& call) { decode.run(call); }, [&](Call& call) { decode.cleanUp(call); });
}

int vyrBerDecodeOpenTypeValue(VyrGlobal* world, int* pdu, void** encoding, std::uint32_t* length, void** value, std::uint32_t*,
                              const VyrControlTable*, std::uint32_t flags)
{
    const VyrTypeEntry* const type = findContentsPdu(*world, *world->walkTable, *pdu);
    if (!type) raise(*world, Row::badOpenTypePdu, *pdu);

    // What an open type holds is never compressed.
    VyrWorldBlock& block = *world->block;
    const Restore state{block.state, block.state | (world->decFlags & COMPRESS ? VYR_STATE_STORED_ENCODING : 0)};
    const Restore decFlags{world->decFlags, world->decFlags & ~std::uint32_t{COMPRESS}};
    block.keepEncoding = 0;

    Decoder decoder{*world, flags};
    {
        const Restore object{world->decFlags, (world->decFlags & ~std::uint32_t{SMART_POINTER}) | (flags & SMART_POINTER)};
        decoder.openInput(*encoding, *length);
    }
    const Header header = decoder.input.header();
    const Frame frame{*world, *type};
    decoder.checkTag(*type, header);
    *value = decoder.wholeValue(*type, header);
    const std::int32_t left = decoder.input.close(encoding);
    *length = left < 0 ? 0 : static_cast<std::uint32_t>(left);
    return static_cast<int>(world->firstError);
}

} // namespace vyr

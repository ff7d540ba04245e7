#include "coder/encode/contained.hpp"

#include <algorithm>
#include <cstring>
#include <limits>
#include <utility>

#include "coder/check_constraints.hpp"
#include "coder/nested/path_for_nested.hpp"
#include "core/base/errors.hpp"
#include "core/call/deep_calls.hpp"
#include "core/memory/call_array.hpp"
#include "core/memory/manager.hpp"
#include "core/model/facts.hpp"
#include "core/world/life.hpp"
#include "core/world/program_settings.hpp"
#include "vyr/coding.h"
#include "vyr/flags.h"
#include "vyr/memory_handles.h"
#include "vyr/world_block.h"

namespace vyr {
namespace {

// A duplicate world for one nested call: the outer encoder's world is in the middle of an output.
class WorldForNested
{
public:
    WorldForNested(VyrGlobal& outer, std::int32_t rules)
        : outer_{outer}, settings_{outer}, memory_{outer, 1}, world_{*memory_.data()}
    {
        const int code = duplicateWorld(outer, world_, currentSettings(outer));
        if (code == VYR_RC_OUT_OF_MEMORY) raise(outer, Row::outOfMemory, sizeof(VyrWorldBlock));
        if (code) raise(outer, Row::memoryManagerFailed, code);
        // The outer world frees the nested call's output, so both must use the same memory handle.
        vyrSetActiveMemoryHandle(&world_, vyrGetActiveMemoryHandle(&outer));

        VyrWorldBlock& block = *world_.block;
        // The depth, for encodings that grow at each level.
        block.nestedCall = static_cast<std::uint8_t>(std::min(outer.block->nestedCall + 1, 255));
        block.outerFrames = outer.frames;
        block.pduOverride = &outer.pduNumber;
        world_.traceLevel = outer.traceLevel + 1;
        world_.traceWindow = outer.traceWindow;
        world_.tempTraceFile = outer.tempTraceFile;
        world_.printBufScratch = outer.printBufScratch;
        world_.programSettings = outer.programSettings;
        world_.apiFlags &= ~std::uint32_t{VYR_API_TYPE_INDEXES}; // the number of the contents comes from the table
        world_.encFlags &= ~std::uint32_t{BUFFER_PROVIDED | DETERMINE_ENC_LENGTH | COMPRESS};
        if (rules != -1)
            world_.encRules = static_cast<std::uint32_t>(rules);
        else if (outer.internalFlags & VYR_IF_DER_COUNT)
            world_.encRules = VYR_DER;
    }
    ~WorldForNested()
    {
        world_.tempTraceFile = nullptr;
        vyrterm(&world_);
    }
    WorldForNested(const WorldForNested&) = delete;
    WorldForNested& operator=(const WorldForNested&) = delete;

    VyrBuf encode(int pdu, const void* value)
    {
        VyrBuf encoding{};
        int code = 0;
        goDeeper(outer_, [&] { code = vyrEncode(&world_, pdu, value, &encoding); });
        if (code) fail(code);
        return encoding;
    }
    std::uint32_t paddingBits() const { return world_.block->paddingBits & 7; }

private:
    // The outer call ends with the message and the code of the nested one.
    [[noreturn]] void fail(int code)
    {
        std::memcpy(outer_.errMsg, world_.errMsg, sizeof outer_.errMsg);
        free_ext_errMsg(&outer_);
        outer_.block->extErrMsg = std::exchange(world_.block->extErrMsg, nullptr);
        outer_.block->lastMessage = world_.block->lastMessage;
        if (outer_.firstError == 0) outer_.firstError = static_cast<std::uint32_t>(code);
        unwind(code);
    }

    VyrGlobal& outer_;
    const KeepSettings settings_;
    CallArray<VyrGlobal> memory_; // not the stack: contained values nest
    VyrGlobal& world_;
};

VyrBuf encodeContents(VyrGlobal& world, const ContainedParts& parts, const void* decoded, std::uint32_t& paddingBits)
{
    const bool isXml = parts.rules == VYR_XER || parts.rules == VYR_CXER || parts.rules == VYR_EXER;
    // XML stands in other XML as digits or BASE64, so each level multiplies the text, with all layout that it adds.
    constexpr int deepestXml = 16;
    if (isXml && world.block->nestedCall >= deepestXml) raise(world, Row::seqSetNesting);
    const Restore frameKind{world.frames->kind, isXml ? std::int32_t{VYR_FRAME_PDU} : world.frames->kind};
    const Restore frameField{world.frames->field, isXml ? world.frames->field : parts.decoded};
    const PathForNested path{world};
    WorldForNested nested{world, parts.rules};
    const VyrBuf encoding = nested.encode(parts.pdu, decoded);
    paddingBits = nested.paddingBits();
    return encoding;
}

std::uint64_t largestLength(const VyrTypeEntry& string)
{
    return string.lenWidth < 8 ? (std::uint64_t{1} << 8 * string.lenWidth) - 1 : std::numeric_limits<std::uint64_t>::max();
}

} // namespace

ContainedEncoding::ContainedEncoding(const Value& value) : world_{value.world}
{
    const VyrControlTable& table = value.table();
    const ContainedParts parts = containedParts(table, value.type);
    // Contents with rules of their own came by these, so nothing in them is converted.
    std::uint32_t& state = world_.block->state;
    const Restore keptState{state, parts.rules == -1 ? state : state & ~std::uint32_t{VYR_STATE_CONVERTING}};
    std::uint32_t paddingBits = 0;
    const VyrBuf encoding = encodeContents(world_, parts, loadPointer(value.at + parts.decoded->offset), paddingBits);
    world_.block->pendingContained = encoding.value;
    data_ = encoding.value;
    length_ = encoding.length;

    const VyrTypeEntry& string = table.types[parts.encoded->type];
    if (string.kind == VYR_KIND_BIT_STRING_UNBND) {
        length_ = length_ * 8 - (length_ ? paddingBits : 0);
    } else if (length_ == 0) {
        // X.691 11.1.3: the encoding of a value is never empty.
        static constexpr std::uint8_t zero = 0;
        data_ = &zero;
        length_ = 1;
    }
    const bool isShort = isTooShort(world_, string, length_, world_.encFlags);
    if (!isShort && length_ <= largestLength(string)) return;
    dropContainedEncoding(world_);
    raise(world_, isShort ? Row::sizeOfString : Row::sizeTooLong, length_);
}

ContainedEncoding::ContainedEncoding(VyrGlobal& world, int pdu, const void* decoded) : world_{world}
{
    std::uint32_t paddingBits = 0;
    const ContainedParts parts{.rules = static_cast<std::int32_t>(world.encRules), .pdu = pdu};
    const VyrBuf encoding = encodeContents(world, parts, decoded, paddingBits);
    world.block->pendingContained = encoding.value;
    data_ = encoding.value;
    length_ = encoding.length;
}

ContainedEncoding::~ContainedEncoding() { dropContainedEncoding(world_); }

void dropContainedEncoding(VyrGlobal& world)
{
    void* const encoding = world.block ? std::exchange(world.block->pendingContained, nullptr) : nullptr;
    if (encoding) quietly(world, [&] { memory::freeDeferred(world, encoding); });
}

} // namespace vyr

// What every decoder does around its walk: arguments, PDU number, opening and closing the input, value memory, open types that
// are decoded late, the constraint check, clean-up.
//
//     struct Decoder
//     {
//         explicit Decoder(DecodeCall& call) : input{call.world}, ...
//         void* decodeRoot(DecodeCall& call)
//         {
//             const VyrTypeEntry& type = call.identified(call.pdu());
//             const Frame frame{call.world, type};
//             return builder.wholeValue(plan.of(type), [&](std::uint8_t* place) { ... });
//         }
//         Input input;
//     };
//
//     int vyrOerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
//     {
//         static constexpr DecodeRules rules{Registry::oerDecoder};
//         return DecodeCall{*world, rules, *pdu, *input, *value}.run<Decoder>(flags);
//     }
//
// The decoder is made before the input is opened and destroyed right after it is closed, also when a memory fault ended the
// walk. So its members may own working memory; a Restore must not be among them.
#pragma once

#include <cstdint>
#include <memory>
#include <new>
#include <utility>

#include "coder/check_constraints.hpp"
#include "coder/decode/budgets.hpp"
#include "coder/decode/input.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/relations.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/world/program_settings.hpp"
#include "vyr/settings.h"

namespace vyr {

class DecodeCall;

struct DecodeRules
{
    Registry registry;
    bool (*identifiesPdu)(const VyrGlobal& world) = nullptr; // whether the caller may pass 0; else: never
    void (*finished)(DecodeCall& call) = nullptr; // the value is complete and bytesRead is set; the check is still to come
    IsChecked isChecked = nullptr;
};

class DecodeCall
{
public:
    DecodeCall(VyrGlobal& world, const DecodeRules& rules, int& pdu, VyrBuf& input, void*& value)
        : world{world},
          rules_{rules},
          pdu_{pdu},
          buffer_{input},
          value_{value},
          outerState_{world.block->state},
          outerFlags_{world.decFlags},
          outerNestedFlags_{world.nestedDecFlags}
    {
    }
    ~DecodeCall() { world.block->state = outerState_; }
    DecodeCall(const DecodeCall&) = delete;
    DecodeCall& operator=(const DecodeCall&) = delete;

    template <class Decoder>
    int run(std::uint32_t callFlags);

    // The caller's number, which names a type unless it is 0 and the rules identify PDUs.
    int pdu() const { return pdu_; }

    // The caller's number is a type index, as it is for the encoders and vyrFreePDU. Then the input's tag does not select the
    // PDU.
    bool takesTypeIndex() const { return !isNested && world.apiFlags & VYR_API_TYPE_INDEXES; }

    // The PDU that is decoded, for messages and for the caller. Raises Row::badPduNumber.
    const VyrTypeEntry& identified(int pdu)
    {
        if (takesTypeIndex()) pdu = pdu_;
        identified_ = call_->top.number = world.pduNumber = pdu;
        type = pdu == pdu_ ? givenType_ : findContentsPdu(world, *world.walkTable, pdu);
        if (!type) raise(world, Row::badPduNumber, pdu);
        return *type;
    }

    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }

    VyrGlobal& world;
    std::uint32_t flags = 0;
    bool isNested = false;              // decodes the contents of a CONTAINING value, or an open type after the PDU
    const VyrTypeEntry* type = nullptr; // once it is identified
    std::uint64_t octetsRead = 0;       // once the input is closed; unlike bytesRead also known for files

private:
    // Like std::optional, which g++ would zero first: too slow for an object as large as a decoder.
    template <class Decoder>
    struct Slot
    {
        Slot() {}
        ~Slot() { reset(); }
        void reset()
        {
            if (std::exchange(isFilled, false)) std::destroy_at(&decoder);
        }

        bool isFilled = false;
        union
        {
            Decoder decoder;
        };
    };

    // In the order in which run calls them.
    void begin(Call& call, const DecodeRules& rules);
    void checkArguments(const DecodeRules& rules);
    void openInput(Input& input);
    void beginValue();
    void closeInput(Input& input);
    void forgetPosition() const;
    void finish(Call& call, const DecodeRules& rules);
    void restoreFlags() const;

    // input: nullptr when there is no decoder.
    void cleanUp(Call& call, Input* input, Step destroyDecoder);

    const DecodeRules& rules_;
    int& pdu_;
    VyrBuf& buffer_;
    void*& value_;
    const std::uint32_t outerState_;
    const std::uint32_t outerFlags_;
    const std::uint32_t outerNestedFlags_;
    int identified_ = 0;
    Call* call_ = nullptr;
    const VyrTypeEntry* givenType_ = nullptr; // of the caller's number
    bool ownsValue_ = false;
};

template <class Decoder>
[[gnu::always_inline]] inline int DecodeCall::run(std::uint32_t callFlags)
{
    Slot<Decoder> slot;

    // Captured, the rules are a constant to the compiler; as a member they are not.
    const auto work = [ this, &rules = rules_, &slot ](Call & call) __attribute__((always_inline))
    {
        begin(call, rules);
        Decoder& decoder = *new (&slot.decoder) Decoder{*this};
        slot.isFilled = true;
        openInput(decoder.input);
        if (!isNested) beginValue();
        value_ = decoder.decodeRoot(*this);
        pdu_ = call.top.number = world.pduNumber = identified_;
        closeInput(decoder.input);
        slot.reset();
        forgetPosition();
        finish(call, rules);
        restoreFlags();
    };
    return runCall(world, {rules_.registry, Direction::decode}, callFlags, work, [this, &slot](Call& call) {
        auto destroyDecoder = [&](Call&) { slot.reset(); };
        cleanUp(call, slot.isFilled ? &slot.decoder.input : nullptr, Step{destroyDecoder});
    });
}

[[gnu::always_inline]] inline void DecodeCall::begin(Call& call, const DecodeRules& rules)
{
    call_ = &call;
    flags = call.flags = allowedFlags(world, call.flags);
    isNested = call.nested;
    world.bytesRead = 0;
    resetNesting(*world.block);
    checkArguments(rules);

    world.internalFlags &= ~std::uint32_t{VYR_IF_RELAXED};
    if (has(VYR_RELAXED | DEBUGPDU)) [[unlikely]] {
        if (!isNested) world.traceLevel = 0; // a failed call may have left any
        if (has(VYR_RELAXED) && world.encRules != VYR_DER && world.encRules != VYR_CER) world.internalFlags |= VYR_IF_RELAXED;
        if (has(DEBUGPDU)) world.internalFlags |= VYR_IF_TRACING;
    }
    world.nestedDecFlags = flags & ~std::uint32_t{STRICT_CONSTRAINT_CHECKING};
}

[[gnu::always_inline]] inline void DecodeCall::checkArguments(const DecodeRules& rules)
{
    if (takesTypeIndex()) [[unlikely]] {
        givenType_ = typeAt(*world.walkTable, pdu_);
        if (!givenType_) raise(world, Row::badPduNumber, pdu_);
    } else {
        const int pdu = pdu_ = pduToDecode(world, pdu_);
        givenType_ = findContentsPdu(world, *world.walkTable, pdu);
        if (!givenType_ && !(pdu == 0 && rules.identifiesPdu && rules.identifiesPdu(world)))
            raise(world, Row::badPduNumber, pdu);
    }
    if (isNested) return;

    const auto requireSize = [&](std::uint32_t size) {
        if (size > INT32_MAX) raise(world, Row::negativeLength, static_cast<std::int32_t>(size));
    };
    if (has(BUFFER_PROVIDED)) requireSize(world.decLength);
    if (!buffer_.value) raise(world, Row::nullArgument);
    requireSize(buffer_.length);
}

// Input that the application has opened as a file belongs to the outermost call, and to the open types that it decodes later.
[[gnu::always_inline]] inline void DecodeCall::openInput(Input& input)
{
    const std::uint32_t decFlags = world.decFlags; // after a failure restoreFlags sets them back
    if (!isNested || ((world.block->state & VYR_STATE_DEFERRED_NESTED) && has(SMART_POINTER))) world.decFlags |= SMART_POINTER;
    input.open(buffer_.value, buffer_.length);
    world.decFlags = decFlags;
}

[[gnu::always_inline]] inline void DecodeCall::beginValue()
{
    const std::uint32_t room = std::exchange(world.decLength, 0);
    const bool isInArea = has(BUFFER_PROVIDED);
    if (has(BUFFER_PROVIDED | RESTRAIN)) [[unlikely]] {
        memory::beginDecodeMemory(world, isInArea ? value_ : nullptr, isInArea ? room : buffer_.length,
                                  has(RESTRAIN) ? &room : nullptr);
        resetBudgets(world, buffer_.length, room);
        if (!isInArea) value_ = nullptr;
    } else {
        memory::beginDecodeMemory(world, nullptr, buffer_.length, nullptr);
        resetBudgets(world, buffer_.length, noMemoryLimit);
        value_ = nullptr;
    }
    ownsValue_ = true;
}

[[gnu::always_inline]] inline void DecodeCall::closeInput(Input& input)
{
    if (!input.isOpen()) return;
    octetsRead = input.position();
    void* behind = nullptr;
    const std::int32_t left = input.close(&behind);
    if (left < 0) [[unlikely]] {
        const bool isKnown = octetsRead < UINT32_MAX && !has(COMPRESS);
        world.bytesRead = isKnown ? static_cast<std::uint32_t>(octetsRead) : UINT32_MAX;
        return;
    }
    const auto rest = static_cast<std::uint32_t>(left);
    world.bytesRead = rest <= buffer_.length ? buffer_.length - rest : rest - buffer_.length;
    if (world.presetDecFlags & VYR_PRESET_UPDATE_INPUT) buffer_ = {rest, static_cast<unsigned char*>(behind)};
}

// Later messages of the call are not about a position in the input.
inline void DecodeCall::forgetPosition() const
{
    if (!isNested) world.block->errorLine = world.block->errorColumn = 0;
}

[[gnu::always_inline]] inline void DecodeCall::finish(Call& call, const DecodeRules& rules)
{
    if (!isNested && followsRelations(world)) decodeOpenTypes(world);
    if (world.firstError) unwind(static_cast<int>(world.firstError));
    if (rules.finished) rules.finished(*this);
    checkConstraints(call, pdu_, value_, rules.isChecked);
    if (isNested) return;

    const bool hasNotes = world.block->notes != nullptr;
    if (hasNotes) vyrCloseDecodeContaining(&world);
    world.reportedLength = world.decLength = memory::memoryUsed(world, &value_);
    ownsValue_ = false;
    if (hasNotes) vyrFreeEncodedTypesList(&world, 1);
}

inline void DecodeCall::restoreFlags() const
{
    world.decFlags = outerFlags_;
    world.nestedDecFlags = outerNestedFlags_;
}

// For DecodeRules.finished: the last line of a trace whose lengths are in octets.
void traceTotal(DecodeCall& call);

// For the routines of vyrOpenTypeDecoders: the stored encoding of an open type as input, inside a running call.
//
//     const StoredInput stored{world, input, *encoding, *length, flags};
//     *value = ...;
//     stored.close();
class StoredInput
{
public:
    StoredInput(VyrGlobal& world, Input& input, void*& encoding, std::uint32_t& length, std::uint32_t flags);
    void close() const; // encoding and length then tell what is left

private:
    const KeepSettings settings_;
    const Restore<std::uint32_t> state_;
    const Restore<std::uint32_t> decFlags_;
    Input& input_;
    void*& encoding_;
    std::uint32_t& length_;
};

} // namespace vyr

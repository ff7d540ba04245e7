// What every decoder does around its walk: arguments, PDU number, opening and closing the input, value memory, the open types
// that wait, the constraint check, clean-up.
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
#include <optional>

#include "coder/check_constraints.hpp"
#include "coder/decode/input.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"

namespace vyr {

class DecodeCall;

struct DecodeRules
{
    Registry registry;
    bool (*identifiesPdu)(const VyrGlobal& world) = nullptr; // whether the caller may pass 0; else: never
    void (*finished)(DecodeCall& call) = nullptr; // the value is complete and bytesRead is set; the check is still to come
    IsChecked isChecked = nullptr;
    bool decodesWaiting = true; // open types whose key comes behind them; else they stay encoded
};

class DecodeCall
{
public:
    DecodeCall(VyrGlobal& world, const DecodeRules& rules, int& pdu, VyrBuf& input, void*& value)
        : world{world}, rules_{rules}, pdu_{pdu}, buffer_{input}, value_{value}, state_{world.block->state}
    {
    }

    template <class Decoder>
    int run(std::uint32_t callFlags)
    {
        std::optional<Decoder> decoder;
        auto begin = [&](Call&) { input_ = &decoder.emplace(*this).input; };
        auto decode = [&](Call&) { value_ = decoder->decodeRoot(*this); };
        auto end = [&](Call&) { decoder.reset(); };
        return runSteps(callFlags, {Step{begin}, Step{decode}, Step{end}});
    }

    // The caller's number, which names a type unless it is 0 and the rules identify PDUs.
    int pdu() const { return pdu_; }

    // The caller's number is a type index, as it is for the encoders and vyrFreePDU. Then the input has no say in it.
    bool takesTypeIndex() const { return !isNested && world.apiFlags & VYR_API_TYPE_INDEXES; }

    // The PDU that is decoded, for messages and for the caller. Raises row 3.
    const VyrTypeEntry& identified(int pdu);

    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }

    VyrGlobal& world;
    std::uint32_t flags = 0;
    bool isNested = false;              // the contents of a CONTAINING value or of an open type that waited
    const VyrTypeEntry* type = nullptr; // once it is identified
    std::uint64_t octetsRead = 0;       // once the input is closed; unlike bytesRead also known for files

private:
    struct Steps
    {
        Step begin;
        Step decode;
        Step end;
    };

    int runSteps(std::uint32_t callFlags, const Steps& steps);
    void decode(Call& call, const Steps& steps);
    void cleanUp(Call& call, const Steps& steps);
    void checkArguments() const;
    void openInput();
    void beginValue();
    void closeInput(Call& call, const Steps& steps);

    const DecodeRules& rules_;
    int& pdu_;
    VyrBuf& buffer_;
    void*& value_;
    const Restore<std::uint32_t> state_;
    Call* call_ = nullptr;
    Input* input_ = nullptr;
    int identified_ = 0;
    bool ownsValue_ = false;
};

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
    const Restore<std::uint32_t> state_;
    const Restore<std::uint32_t> decFlags_;
    Input& input_;
    void*& encoding_;
    std::uint32_t& length_;
};

} // namespace vyr

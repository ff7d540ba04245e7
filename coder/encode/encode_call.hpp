// What every encoder does around its walk: PDU number, constraint check, opening and closing the output, clean-up.
//
//     int vyrOerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags)
//     {
//         static constexpr EncodeRules rules{Registry::oerEncoder};
//         return EncodeCall{*world, rules, pdu, value, *buffer}.run(flags, [](EncodeCall& call) {
//             Output out{call.world, call.blocks};
//             write(out, *call.type, call.place);
//             return out.finish();
//         });
//     }
//
// During the step the world's encFlags are the call's flags, and the root value has its frame.
#pragma once

#include <cstdint>

#include "coder/check_constraints.hpp"
#include "coder/encode/output.hpp"
#include "core/call/call.hpp"
#include "core/call/frame.hpp"

namespace vyr {

struct EncodeRules
{
    Registry registry;
    bool (*writesForward)(const VyrGlobal& world, const VyrTypeEntry& type, std::uint32_t flags) = nullptr; // else: always
    IsChecked isChecked = nullptr;
};

class EncodeCall
{
public:
    EncodeCall(VyrGlobal& world, const EncodeRules& rules, int pdu, const void* value, VyrBuf& buffer)
        : world{world}, pdu{pdu}, blocks{buffer.value, buffer.length}, rules_{rules}, value_{value}, buffer_{buffer}
    {
    }

    // write(*this) encodes the root value and returns what Output::finish gave. failed() runs first in the clean-up.
    template <class Write, class Failed>
    int run(std::uint32_t callFlags, Write&& write, Failed&& failed)
    {
        auto writeStep = [&](Call&) { buffer_.length = static_cast<std::uint32_t>(write(*this)); };
        auto failedStep = [&](Call&) { failed(); };
        return runSteps(callFlags, Step{writeStep}, Step{failedStep});
    }
    template <class Write>
    int run(std::uint32_t callFlags, Write&& write)
    {
        return run(callFlags, write, [] {});
    }

    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }

    VyrGlobal& world;
    const int pdu;
    OutputBlocks blocks;
    std::uint32_t flags = 0;
    bool isNested = false; // the contents of a CONTAINING value
    bool isForward = true;
    const VyrTypeEntry* type = nullptr;
    const std::uint8_t* place = nullptr; // holds the root value, or the pointer to it

private:
    int runSteps(std::uint32_t callFlags, Step write, Step failed);
    void encode(Call& call, Step write);
    void cleanUp();

    const EncodeRules& rules_;
    const void* const value_;
    VyrBuf& buffer_;
    bool isWalking_ = false;
};

} // namespace vyr

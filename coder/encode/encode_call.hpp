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
        : world{world},
          pdu{pdu},
          blocks{buffer.value, buffer.length},
          rules_{rules},
          value_{value},
          buffer_{buffer},
          outerFlags_{world.encFlags}
    {
    }

    // write(*this) encodes the root value and returns what Output::finish gave. failed() runs first in the clean-up.
    template <class Write, class Failed>
    [[gnu::always_inline]] int run(std::uint32_t callFlags, Write&& write, Failed&& failed)
    {
        // Captured, the rules are a constant to the compiler; as a member they are not.
        const auto work = [ this, &rules = rules_, &write ](Call & call) __attribute__((always_inline))
        {
            begin(call, rules);
            {
                const Frame frame{world, *type};
                buffer_.length = static_cast<std::uint32_t>(write(*this));
            }
            end();
        };
        return runCall(world, {rules_.registry, Direction::encode}, callFlags, work, [this, &failed](Call&) {
            world.encFlags = outerFlags_;
            buffer_.length = 0;
            try {
                failed();
            } catch (...) {
                attempt([&] { cleanUp(); });
                throw;
            }
            cleanUp();
        });
    }
    template <class Write>
    [[gnu::always_inline]] int run(std::uint32_t callFlags, Write&& write)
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
    // Tells the clean-up what there is to undo.
    enum class Stage : std::uint8_t
    {
        checking,
        opening,
        walking
    };

    [[gnu::always_inline]] void begin(Call& call, const EncodeRules& rules)
    {
        type = &resolvePdu(world, pdu);
        call.top.number = pdu;
        isNested = call.nested;
        world.encFlags = flags = call.flags = allowedFlags(world, call.flags); // nested calls use them too
        checkConstraints(call, pdu, value_, rules.isChecked);

        if (rules.writesForward) isForward = rules.writesForward(world, *type, flags);
        outerDecFlags_ = world.decFlags;
        stage_ = Stage::opening;
        if (!isNested) world.decFlags |= SMART_POINTER; // the memory manager may send the outermost encoding into a file
        blocks.begin(call, !rules.writesForward || isForward);
        world.decFlags = outerDecFlags_;
        stage_ = Stage::walking;
        const auto size = static_cast<std::uint32_t>(placeSize(*type));
        place = static_cast<const std::uint8_t*>(memory::beginValueWalk(world, value_, size));
    }
    [[gnu::always_inline]] void end()
    {
        if (!blocks.isCounted) buffer_.value = static_cast<unsigned char*>(blocks.handle);
        memory::endValueWalk(world, value_);
        world.encFlags = outerFlags_;
    }
    void cleanUp();

    const EncodeRules& rules_;
    const void* const value_;
    VyrBuf& buffer_;
    const std::uint32_t outerFlags_;
    std::uint32_t outerDecFlags_ = 0;
    Stage stage_ = Stage::checking;
};

} // namespace vyr

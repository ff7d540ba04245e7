// A coder as small as can be: all that the library does around one, and for one, can be tried out on it.
//
//     World world(t.pdu(note), SmallCoder::link);       // serves as the BER coder
//     SmallCoder::atValue = [](VyrGlobal& world) { raise(world, Row::badCharacter, 'x'); };
//     EXPECT_EQ(vyrEncode(&world, 1, &value, &encoding), 17);
//
// It knows SEQUENCE, INTEGER and text of up to 255 octets behind a pointer. An encoding is its components one after the other:
// INTEGERs in 8 octets, a text behind its length, and before a component that may be absent an octet that says whether it is
// there.
#pragma once

#include <functional>

#include "vyr/world_block.h"

namespace vyr::test {

struct SmallCoder
{
    static void link(VyrGlobal* world);

    // Called where a value that has no components is coded, and before the clean-up of a call that failed. Each thread has its
    // own; a test that sets one begins with Hooks.
    static thread_local std::function<void(VyrGlobal&)> atValue;
    static thread_local std::function<void(VyrGlobal&)> atCleanUp;

    // Forgets the hooks at the end of a scope.
    struct Hooks
    {
        Hooks() = default;
        ~Hooks() { atValue = atCleanUp = nullptr; }
        Hooks(const Hooks&) = delete;
        Hooks& operator=(const Hooks&) = delete;
    };
};

} // namespace vyr::test

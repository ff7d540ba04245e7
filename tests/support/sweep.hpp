// What must hold for any value under any rules, however input, output and memory come.
//
//     Sweep sweep{types, rulesNamed("OER")};
//     sweep.samples = {{"a person", personPdu, &person}};
//     sweep.all();
//
// tests/coder/sweeps_test.cpp runs this on values of every kind; coder_cases.hpp on a coder's own cases.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "tests/support/line.hpp"
#include "tests/support/rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {

struct Sweep
{
    struct Sample
    {
        std::string what;
        int pdu;
        const void* value;
        std::optional<Octets> octets = {}; // without them, whatever the encoder writes
        bool isOurs = true;                // else the octets are another sender's, and only decoded
        Line line = Line::here();
    };

    // With either memory manager and blocks of 1 and 3 octets: the value gives the octets, and they give the value.
    void roundTrips() const;
    // Cut off behind any octet, an encoding is refused.
    void cuts() const;
    // With any octet changed there is a value, or a code and a message: the same whatever the blocks.
    void damage() const;
    // Each allocation fails in turn: VYR_RC_OUT_OF_MEMORY, nothing is left, and the world works afterwards.
    void failingAllocations() const;
    // A buffer that is too small by one octet gives VYR_RC_BUFFER_TOO_SMALL, and nothing is written behind it.
    void callersBuffer() const;
    // The same for the area that a value is decoded into.
    void callersArea() const;
    // Values lie in a memory handle, also after it was cleaned and after a failure.
    void memoryHandle() const;

    void all() const;

    TableBuilder& types;
    const Rules& rules;
    std::vector<Sample> samples = {};
    std::uint32_t encodingFlags = 0; // beside those of the rules
    std::uint32_t decodingFlags = 0;
    std::function<void(World&)> setUp = {}; // what else a world needs
};

// A world that is set up for a sweep. Encodings that fail tell why in Octets::failure.
class SweepWorld : public World
{
public:
    explicit SweepWorld(const Sweep& sweep);

    int encodeInto(int pdu, const void* value, VyrBuf& buffer);
    Octets encoded(int pdu, const void* value);
    int decodeInto(int pdu, const Octets& input, void*& value);

    const Sweep& sweep;
};

} // namespace vyr::test

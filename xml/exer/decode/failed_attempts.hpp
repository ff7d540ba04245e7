// Remembers which attempts have failed inside of another one. When that fails too, the document is read again from where it
// began, and what is known to fail is passed over. So n ambiguous elements within each other are read about n times, not 2^n
// times.
//
// An attempt is known by the component or alternative that was tried, by the scanner's place in the document, and by what else
// decides about its result.
#pragma once

#include <cstdint>

#include "coder/scratch.hpp"
#include "vyr/exer_decoder.h"
#include "xml/scanner/arena.hpp"
#include "xml/scanner/hash_table.hpp"

namespace vyr::exer::decode {

struct Component;

class FailedAttempts
{
public:
    explicit FailedAttempts(VyrGlobal& world) : key_{world}, keys_{world}, failed_{world} {}

    // candidate: a part of the frame's value. offset: Scanner::documentOffset where the attempt begins, which is now.
    bool contains(const VyrExerDecFrame& whole, const Component& candidate, std::uint64_t offset);
    void add(const VyrExerDecFrame& whole, const Component& candidate, std::uint64_t offset);

    bool areAllBefore(std::uint64_t offset) const { return last_ < offset; }

private:
    xml::HashTable::Key keyOf(const VyrExerDecFrame& whole, const Component& candidate, std::uint64_t offset);

    Scratch key_; // of the last look-up
    xml::Arena keys_;
    xml::HashTable failed_;
    std::uint64_t memory_ = 0; // about
    std::uint64_t last_ = 0;   // the highest offset
};

} // namespace vyr::exer::decode

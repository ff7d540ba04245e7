// The open scopes of component relations, and the open types that wait for a referenced component in them.
//
// Each scope has a number, by which its components are looked up. An element scope is one element of a list; it has its own
// number inside the enclosing scope.
//
// Waiting open types are decoded in the order in which their scopes ended; within a scope, last first.
#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "core/notes/waiting.hpp"

namespace vyr {

// Not a vector, which has two copies of them as it grows.
using WaitingOpenTypes = std::deque<WaitingOpenType>;

class Scopes
{
public:
    static constexpr std::uint32_t none = UINT32_MAX;

    // type: of the SET, SEQUENCE or CHOICE that begins or ends; nullptr: a scope without components.
    void begin(VyrGlobal& world, const VyrTypeEntry* type);
    void end(VyrGlobal& world, const VyrTypeEntry* type);

    bool anyOpen() const { return !open_.empty(); }
    std::size_t depth() const { return open_.size(); }
    void endTo(std::size_t depth); // closes scopes left open by a memory fault; their open types stay encoded

    // Scope numbers: of the innermost scope; of the current element (outside elements, of the scope); of the element that lies
    // `levels` outside the innermost one.
    std::uint32_t number() const { return open_.back().number; }
    std::uint32_t elementNumber(const VyrGlobal& world) const { return world.elementScope ? world.elementScope : number(); }
    std::uint32_t elementNumber(std::size_t levels) const;

    // The open type becomes ready when the innermost scope ends, or at once if inScope is false.
    void wait(const WaitingOpenType& openType, bool inScope);

    std::uint32_t firstReady() const { return ready_.first; }
    WaitingOpenTypes& openTypes() { return openTypes_; }
    void shorten(std::size_t count); // forgets the later open types; no scope that began after them is still open
    void clear();

private:
    struct List
    {
        std::uint32_t first = none;
        std::uint32_t last = none;
    };
    struct Scope
    {
        std::uint32_t number;
        std::size_t firstElement;
        List waiting;
    };

    void makeReady(const List& list);

    std::vector<Scope> open_;
    std::vector<std::uint32_t> elements_; // numbers of the open element scopes, across all scopes
    WaitingOpenTypes openTypes_;
    List ready_;
    std::vector<std::uint32_t> formerEnds_; // ready_.last before each list that was appended
};

} // namespace vyr

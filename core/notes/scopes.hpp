// The scopes of component relations that are open, and the open types that wait for a component in them.
//
// Scopes have numbers; components are known by the number of the scope that they belong to. An element scope is one element of
// a list: it has a number of its own inside the scope around it.
//
// What waits is decoded in this order: scopes as they ended, and in each of them the last open type first.
#pragma once

#include <cstdint>
#include <vector>

#include "core/notes/waiting.hpp"

namespace vyr {

class Scopes
{
public:
    static constexpr std::uint32_t none = UINT32_MAX;

    // type: of the SET, SEQUENCE or CHOICE that begins or ends; nullptr: a scope without components.
    void begin(VyrGlobal& world, const VyrTypeEntry* type);
    void end(VyrGlobal& world, const VyrTypeEntry* type);

    bool anyOpen() const { return !open_.empty(); }
    std::size_t depth() const { return open_.size(); }
    void endTo(std::size_t depth); // what a call left open that ended by a memory fault: what waits there waits for ever

    // Numbers for components: of the innermost scope, of the element in hand or, outside of elements, the scope; of the element
    // that lies some levels around the innermost one.
    std::uint32_t number() const { return open_.back().number; }
    std::uint32_t elementNumber(const VyrGlobal& world) const { return world.elementScope ? world.elementScope : number(); }
    std::uint32_t elementNumber(std::size_t levels) const;

    // The open type waits until its scope ends; with no scope of its own, until now.
    void wait(const WaitingOpenType& openType, bool inScope);

    std::uint32_t firstReady() const { return ready_.first; }
    std::vector<WaitingOpenType>& openTypes() { return openTypes_; }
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
    std::vector<std::uint32_t> elements_; // numbers of the element scopes that are open, of all scopes
    std::vector<WaitingOpenType> openTypes_;
    List ready_;
    std::vector<std::uint32_t> formerEnds_; // ready_.last before each list that was appended
};

} // namespace vyr

// The open scopes of component relations, and the open types that wait for a referenced component in them.
//
// Each scope has a number, by which its components are looked up. An element scope is one element of a list; it has its own
// number inside the enclosing scope.
//
// When a scope ends, open types that wait for one of its components are told its place: nobody looks it up after that.
//
// Waiting open types are decoded in the order in which their scopes ended; within a scope, last first.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <vector>

#include "core/notes/references.hpp"
#include "core/notes/waiting.hpp"

namespace vyr {

// By number, in the order in which they were met. Not in a vector, which has two copies of them as it grows.
class WaitingOpenTypes
{
public:
    std::size_t size() const { return dropped_ + kept_.size(); }
    WaitingOpenType& operator[](std::size_t number) { return kept_[number - dropped_]; }

    WaitingOpenType& add(const WaitingOpenType& openType) { return kept_.emplace_back(openType); }
    void shorten(std::size_t size) { kept_.resize(size - dropped_); }

    // For one that needs no note any more. Its memory is freed once no earlier or no later one is left; numbers of later ones
    // are given again.
    void drop(std::size_t number)
    {
        (*this)[number].isDropped = true;
        for (; !kept_.empty() && kept_.front().isDropped; ++dropped_) kept_.pop_front();
        while (!kept_.empty() && kept_.back().isDropped) kept_.pop_back();
    }
    std::size_t dropped() const { return dropped_; } // the number of the first one that is left
    void clear()
    {
        kept_.clear();
        dropped_ = 0;
    }

private:
    std::deque<WaitingOpenType> kept_;
    std::size_t dropped_ = 0;
};

class Scopes
{
public:
    static constexpr std::uint32_t none = UINT32_MAX;

    // type: of the SET, SEQUENCE or CHOICE that begins or ends; nullptr: a scope without components.
    void begin(VyrGlobal& world, const VyrTypeEntry* type);
    void end(VyrGlobal& world, const VyrTypeEntry* type, References& references);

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

    std::optional<WaitingOpenType> takeReady(); // the next one to decode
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

    struct Element
    {
        std::uint32_t number;
        std::uint32_t lastBefore; // the open type that waited last when the element began
        bool isCounted;           // as a level for relations that reach several levels outwards
    };

    void findKeys(const References& references, std::uint32_t scope, std::uint32_t lastBefore);
    void makeReady(const List& list);

    std::vector<Scope> open_;
    std::vector<Element> elements_; // the open element scopes, across all scopes
    WaitingOpenTypes openTypes_;
    List ready_;
};

} // namespace vyr

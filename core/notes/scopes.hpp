// The open scopes of component relations, and the open types that wait for a referenced component in them.
//
// Each scope has a number, by which its components are looked up. An element scope is one element of a list; it has its own
// number inside the enclosing scope.
//
// When a scope ends, open types that wait for one of its components are told its place: nobody looks it up after that.
//
// Waiting open types are decoded in the order in which their scopes ended; within a scope, last first.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <vector>

#include "core/notes/references.hpp"
#include "core/notes/waiting.hpp"

namespace vyr {

// By number, in the order in which they were met. A message may have one of them in two octets, so each octet of a note counts:
// what open types have in common is kept once, and vectors would have two copies of it all as they grow.
class WaitingOpenTypes
{
public:
    static constexpr std::uint32_t none = UINT32_MAX;

    struct [[gnu::packed, gnu::aligned(4)]] Note
    {
        Place place;
        Place key;
        std::uint32_t element;
        std::uint32_t context; // none: the open type needs no note any more
        std::uint32_t next;    // in the order of decoding
    };

    std::size_t size() const { return taken_ + notes_.size(); }
    Note& operator[](std::size_t number) { return notes_[number - taken_]; }
    const OpenTypeContext& contextOf(const Note& note) const { return contexts_[note.context]; }

    void add(const WaitingOpenType& openType, std::uint32_t next);

    // Changes number to that of the next one. The memory of a note is freed once no earlier or no later one is left; numbers of
    // later ones are given again.
    WaitingOpenType take(std::uint32_t& number);
    std::size_t taken() const { return taken_; } // the number of the first one that is left

    std::size_t contexts() const { return contexts_.size(); }
    void shorten(std::size_t size, std::size_t contexts);
    void clear();

private:
    std::uint32_t numberOf(const OpenTypeContext& context);

    std::deque<Note> notes_;
    std::deque<OpenTypeContext> contexts_;
    std::array<std::uint32_t, 256> latest_{}; // the number of the latest context with that hash, if it is still there
    std::size_t taken_ = 0;
};

class Scopes
{
public:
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

    bool anyReady() const { return ready_.first != none; }
    WaitingOpenType takeReady(); // the next one to decode
    WaitingOpenTypes& openTypes() { return openTypes_; }
    void clear();

    // Forgets the open types that were met after the mark. No scope that began after it is still open.
    OpenTypesMark mark() const;
    void shorten(const OpenTypesMark& mark);

private:
    static constexpr std::uint32_t none = WaitingOpenTypes::none;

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

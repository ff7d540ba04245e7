/*
 * Tracks which scopes and list elements are open while a value is decoded, and queues open types
 * until their keys can be known. Calls to begin and end must nest. An open type joins the list of
 * the innermost scope; when an element or scope ends, keys that name its number are looked up, and
 * the end of the scope moves its whole list to the ready queue. The lists are threaded through the
 * notes by number, so moving one copies nothing.
 */
#include "core/notes/scopes.hpp"

#include <functional>
#include <string_view>

namespace vyr {
namespace {

bool isElement(const VyrTypeEntry* type) { return type && type->flags & VYR_TYPE_ELEMENT_SCOPE; }
// A type with both flags is an element here; its scope flag then just makes it count as a level.
bool isScope(const VyrTypeEntry* type) { return !type || (type->flags & VYR_TYPE_SCOPE && !isElement(type)); }

} // namespace

// ---- Notes of open types ----

// Where components take turns, each has a context of its own.
[[gnu::noinline]] std::uint32_t WaitingOpenTypes::numberOf(const OpenTypeContext& context)
{
    const std::string_view octets{reinterpret_cast<const char*>(&context), sizeof context};
    std::uint32_t& latest = latest_[std::hash<std::string_view>{}(octets) % latest_.size()];
    // Slots of latest_ outlive clear() and shorten() and are shared by contexts with the same
    // remainder, so the number is checked against the table and the content compared. A collision
    // costs a duplicate context, not a wrong one.
    if (latest < contexts_.size() && contexts_[latest] == context) return latest;
    latest = static_cast<std::uint32_t>(contexts_.size());
    contexts_.push_back(context);
    return latest;
}

inline void WaitingOpenTypes::add(const WaitingOpenType& openType, std::uint32_t next)
{
    const bool isAsBefore = !contexts_.empty() && contexts_.back() == openType;
    const std::uint32_t context = isAsBefore ? static_cast<std::uint32_t>(contexts_.size() - 1) : numberOf(openType);
    notes_.push_back({openType.place, openType.key, openType.element, context, next});
}

inline WaitingOpenType WaitingOpenTypes::take(std::uint32_t& number)
{
    Note& note = (*this)[number];
    const WaitingOpenType openType{contextOf(note), note.place, note.key, note.element};
    number = note.next;
    note.context = none;
    // Of notes 0, 1 and 2, taking 1 frees nothing yet. Taking 0 then frees both 0 and 1 and sets
    // taken_ to 2, so number 2 is still found, now at index 0. Freeing at the back leaves taken_
    // alone, and size() shrinks instead.
    for (; !notes_.empty() && notes_.front().context == none; ++taken_) notes_.pop_front();
    while (!notes_.empty() && notes_.back().context == none) notes_.pop_back();
    return openType;
}

void WaitingOpenTypes::shorten(std::size_t size, std::size_t contexts)
{
    notes_.resize(size - taken_);
    contexts_.resize(contexts);
}

void WaitingOpenTypes::clear()
{
    notes_.clear();
    contexts_.clear();
    taken_ = 0;
}

// ---- Scopes ----

void Scopes::begin(VyrGlobal& world, const VyrTypeEntry* type)
{
    if (isElement(type)) {
        world.elementScope = world.scopeCounter++;
        if (!anyOpen()) return;
        const bool isCounted = (type->flags & VYR_TYPE_SCOPE) != 0;
        elements_.push_back({world.elementScope, open_.back().waiting.first, isCounted});
    } else if (isScope(type)) {
        open_.push_back({type ? world.scopeCounter : 0, elements_.size(), {}});
        if (!type) return;
        ++world.scopeCounter;
        world.elementScope = 0;
    }
}

void Scopes::end(VyrGlobal& world, const VyrTypeEntry* type, References& references)
{
    if (isElement(type)) {
        world.elementScope = 0;
        // An element that began before this scope, or outside any, has no entry of this scope to
        // remove.
        if (!anyOpen() || elements_.size() == open_.back().firstElement) return;
        const Element element = elements_.back();
        elements_.pop_back();
        // Keys must be found before endScope(), which may drop the components they refer to.
        if (open_.back().waiting.first != element.lastBefore) findKeys(references, element.number, element.lastBefore);
        references.endScope(element.number);
    } else if (isScope(type) && anyOpen()) {
        const Scope& scope = open_.back();
        if (scope.waiting.first != none) {
            if (type) findKeys(references, scope.number, none);
            // Open types whose key was not found become ready too, with the key still unknown.
            makeReady(scope.waiting);
        }
        if (type) references.endScope(scope.number);
        endTo(open_.size() - 1);
    }
}

void Scopes::endTo(std::size_t depth)
{
    if (depth >= open_.size()) return;
    // The outermost scope to close knows where its elements start, and those of the scopes inside
    // it lie behind them.
    elements_.resize(open_[depth].firstElement);
    open_.resize(depth);
}

std::uint32_t Scopes::elementNumber(std::size_t levels) const
{
    // With open elements 4, 5 and 6, of which 5 is not counted, level 0 gives 6, level 1 gives 4,
    // and level 2 runs out of elements and gives the number of the scope.
    for (std::size_t i = elements_.size(); i-- > open_.back().firstElement;)
        if (elements_[i].isCounted && levels-- == 0) return elements_[i].number;
    return number();
}

// The scope ends. Only open types that began to wait after lastBefore can refer to it.
[[gnu::noinline]] void Scopes::findKeys(const References& references, std::uint32_t scope, std::uint32_t lastBefore)
{
    for (std::uint32_t i = open_.back().waiting.first; i != none && i != lastBefore; i = openTypes_[i].next) {
        WaitingOpenTypes::Note& openType = openTypes_[i];
        // A key with a block is known already; one without names the scope in its offset.
        if (openType.key.block || openType.key.offset != scope) continue;
        const std::uint32_t found = references.find(scope, openTypes_.contextOf(openType).field);
        if (found != References::none) openType.key = references[found];
    }
}

void Scopes::wait(const WaitingOpenType& openType, bool inScope)
{
    const auto number = static_cast<std::uint32_t>(openTypes_.size());
    // New ones go to the front: 0, 1 and 2 waiting in one scope are linked as 2, 1, 0, with last
    // staying at 0.
    openTypes_.add(openType, inScope ? open_.back().waiting.first : none);
    if (!inScope) return makeReady({number, number});

    List& waiting = open_.back().waiting;
    waiting.first = number;
    if (waiting.last == none) waiting.last = number;
}

void Scopes::makeReady(const List& list)
{
    if (ready_.first == none)
        ready_.first = list.first;
    else
        openTypes_[ready_.last].next = list.first;
    ready_.last = list.last;
}

WaitingOpenType Scopes::takeReady()
{
    const WaitingOpenType openType = openTypes_.take(ready_.first);
    // Otherwise last would go on naming a note that has been taken.
    if (ready_.first == none) ready_ = {};
    return openType;
}

OpenTypesMark Scopes::mark() const
{
    return {static_cast<std::uint32_t>(openTypes_.size()), static_cast<std::uint32_t>(openTypes_.contexts()), ready_.last};
}

void Scopes::shorten(const OpenTypesMark& mark)
{
    if (anyOpen()) {
        // Only the innermost scope can have gained open types since the mark, and its newest come
        // first, so dropping from the front is enough.
        List& waiting = open_.back().waiting;
        while (waiting.first != none && waiting.first >= mark.count) waiting.first = openTypes_[waiting.first].next;
        if (waiting.first == none) waiting = {};
    }
    ready_.last = mark.lastReady;
    if (ready_.last == none)
        ready_ = {};
    else
        openTypes_[ready_.last].next = none;
    // Comes last, because the steps above still read the links of the notes that go.
    openTypes_.shorten(mark.count, mark.contexts);
}

void Scopes::clear()
{
    open_.clear();
    elements_.clear();
    openTypes_.clear();
    ready_ = {};
}

} // namespace vyr

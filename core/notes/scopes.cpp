#include "core/notes/scopes.hpp"

namespace vyr {
namespace {

bool isElement(const VyrTypeEntry* type) { return type && type->flags & VYR_TYPE_ELEMENT_SCOPE; }
bool isScope(const VyrTypeEntry* type) { return !type || (type->flags & VYR_TYPE_SCOPE && !isElement(type)); }

// Whether the element counts as a level for relations that reach several levels outwards.
bool isCounted(const VyrTypeEntry* type) { return isElement(type) && type->flags & VYR_TYPE_SCOPE; }

} // namespace

void Scopes::begin(VyrGlobal& world, const VyrTypeEntry* type)
{
    if (isElement(type)) {
        world.elementScope = world.scopeCounter++;
        if (isCounted(type) && anyOpen()) elements_.push_back(world.elementScope);
    } else if (isScope(type)) {
        open_.push_back({type ? world.scopeCounter : 0, elements_.size(), {}});
        if (!type) return;
        ++world.scopeCounter;
        world.elementScope = 0;
    }
}

void Scopes::end(VyrGlobal& world, const VyrTypeEntry* type)
{
    if (isElement(type)) {
        world.elementScope = 0;
        if (isCounted(type) && anyOpen() && elements_.size() > open_.back().firstElement) elements_.pop_back();
    } else if (isScope(type) && anyOpen()) {
        makeReady(open_.back().waiting);
        endTo(open_.size() - 1);
    }
}

void Scopes::endTo(std::size_t depth)
{
    if (depth >= open_.size()) return;
    elements_.resize(open_[depth].firstElement);
    open_.resize(depth);
}

std::uint32_t Scopes::elementNumber(std::size_t levels) const
{
    const std::size_t count = elements_.size() - open_.back().firstElement;
    return levels < count ? elements_[elements_.size() - 1 - levels] : number();
}

void Scopes::wait(const WaitingOpenType& openType, bool inScope)
{
    const auto number = static_cast<std::uint32_t>(openTypes_.size());
    openTypes_.push_back(openType);
    openTypes_.back().next = none;
    if (!inScope) return makeReady({number, number});

    List& waiting = open_.back().waiting;
    openTypes_.back().next = waiting.first;
    waiting.first = number;
    if (waiting.last == none) waiting.last = number;
}

void Scopes::makeReady(const List& list)
{
    if (list.first == none) return;
    formerEnds_.push_back(ready_.last);
    if (ready_.first == none)
        ready_.first = list.first;
    else
        openTypes_[ready_.last].next = list.first;
    ready_.last = list.last;
}

void Scopes::shorten(std::size_t count)
{
    const auto isLater = [count](std::uint32_t number) { return number != none && number >= count; };
    if (anyOpen()) {
        List& waiting = open_.back().waiting;
        while (isLater(waiting.first)) waiting.first = openTypes_[waiting.first].next;
        if (waiting.first == none) waiting = {};
    }
    for (; isLater(ready_.last); formerEnds_.pop_back()) ready_.last = formerEnds_.back();
    if (ready_.last == none)
        ready_ = {};
    else
        openTypes_[ready_.last].next = none;
    openTypes_.resize(count);
}

void Scopes::clear()
{
    formerEnds_.clear();
    open_.clear();
    elements_.clear();
    openTypes_.clear();
    ready_ = {};
}

} // namespace vyr

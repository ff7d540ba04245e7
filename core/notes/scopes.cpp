#include "core/notes/scopes.hpp"

namespace vyr {
namespace {

bool isElement(const VyrTypeEntry* type) { return type && type->flags & VYR_TYPE_ELEMENT_SCOPE; }
bool isScope(const VyrTypeEntry* type) { return !type || (type->flags & VYR_TYPE_SCOPE && !isElement(type)); }

} // namespace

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
        if (!anyOpen() || elements_.size() == open_.back().firstElement) return;
        const Element element = elements_.back();
        elements_.pop_back();
        if (open_.back().waiting.first != element.lastBefore) findKeys(references, element.number, element.lastBefore);
        references.endScope(element.number);
    } else if (isScope(type) && anyOpen()) {
        const Scope& scope = open_.back();
        if (scope.waiting.first != none) {
            if (type) findKeys(references, scope.number, none);
            makeReady(scope.waiting);
        }
        if (type) references.endScope(scope.number);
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
    for (std::size_t i = elements_.size(); i-- > open_.back().firstElement;)
        if (elements_[i].isCounted && levels-- == 0) return elements_[i].number;
    return number();
}

// The scope ends. Only open types that began to wait after lastBefore can refer to it.
[[gnu::noinline]] void Scopes::findKeys(const References& references, std::uint32_t scope, std::uint32_t lastBefore)
{
    for (std::uint32_t i = open_.back().waiting.first; i != none && i != lastBefore; i = openTypes_[i].next) {
        WaitingOpenType& openType = openTypes_[i];
        if (!openType.isKeyBehind || openType.scope != scope) continue;
        const std::uint32_t found = references.find(scope, openType.field);
        if (found != References::none) openType.key = references[found];
    }
}

void Scopes::wait(const WaitingOpenType& openType, bool inScope)
{
    const auto number = static_cast<std::uint32_t>(openTypes_.size());
    WaitingOpenType& added = openTypes_.add(openType);
    added.next = none;
    if (!inScope) return makeReady({number, number});

    List& waiting = open_.back().waiting;
    added.next = waiting.first;
    waiting.first = number;
    if (waiting.last == none) waiting.last = number;
}

void Scopes::makeReady(const List& list)
{
    openTypes_[list.last].ready = ready_.last;
    if (ready_.first == none)
        ready_.first = list.first;
    else
        openTypes_[ready_.last].next = list.first;
    ready_.last = list.last;
}

std::optional<WaitingOpenType> Scopes::takeReady()
{
    const std::uint32_t number = ready_.first;
    if (number == none) return std::nullopt;
    std::optional<WaitingOpenType> openType{openTypes_[number]};
    ready_.first = openType->next;
    if (ready_.first == none) ready_ = {};
    openTypes_.drop(number);
    return openType;
}

void Scopes::shorten(std::size_t count)
{
    const auto isLater = [count](std::uint32_t number) { return number != none && number >= count; };
    if (anyOpen()) {
        List& waiting = open_.back().waiting;
        while (isLater(waiting.first)) waiting.first = openTypes_[waiting.first].next;
        if (waiting.first == none) waiting = {};
    }
    while (isLater(ready_.last)) ready_.last = openTypes_[ready_.last].ready;
    if (ready_.last == none)
        ready_ = {};
    else
        openTypes_[ready_.last].next = none;
    openTypes_.shorten(count);
}

void Scopes::clear()
{
    open_.clear();
    elements_.clear();
    openTypes_.clear();
    ready_ = {};
}

} // namespace vyr

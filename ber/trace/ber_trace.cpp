#include "ber/trace/ber_trace.hpp"

#include <cstring>
#include <memory>
#include <new>
#include <utility>

#include "ber/trace/printer.hpp"
#include "ber/trace/value_text.hpp"
#include "core/memory/manager.hpp"
#include "vyr/print.h"

namespace vyr {
namespace {

// All of this belongs to the memory manager's call, so that a call may end anywhere.
void* callBlock(VyrGlobal& world, std::size_t size) { return memory::lockHandle(world, memory::allocHandle(world, size)); }

constexpr VyrTypeEntry skippedType = [] {
    VyrTypeEntry type{};
    type.kind = VYR_KIND_SKIPPED;
    return type;
}();

// All tags of a CHOICE, an ANY or an open type stand around another element, whose own they are not.
bool isTagless(const VyrTypeEntry& type)
{
    const Family family = kindInfo(type).family;
    return family == Family::choice || family == Family::any || family == Family::openType;
}

} // namespace

// A value whose parts are on their way.
struct BerTrace::Level
{
    Level* outer;
    std::uint32_t lines; // that its tags and its type take
};

// A line, with its tags and its text after it.
struct BerTrace::Kept
{
    Kept* before;
    TraceRecord record;
};

constinit thread_local BerTrace* BerTrace::around = nullptr;

// Nested calls go on below the value that holds theirs.
BerTrace::BerTrace(VyrGlobal& world, Order order)
    : world_{world}, order_{order}, around_{keepsForAround() ? around : nullptr}, text_{world}
{
    const bool isBelow = world.block->nestedCall && !(world.block->state & VYR_STATE_DEFERRED_NESTED);
    if (!isBelow) world.traceLevel = 0;
}

void BerTrace::enter(const TracedElement& element)
{
    const auto lines = static_cast<std::uint32_t>(element.tags.size() + (isTagless(element.type) || element.tags.empty()));
    inner_ = new (callBlock(world_, sizeof(Level))) Level{inner_, lines};
    world_.traceLevel += lines;
}

// Gives the lines of the value that has ended.
std::uint32_t BerTrace::leave()
{
    const Level ended = *inner_;
    inner_ = ended.outer;
    world_.traceLevel -= ended.lines;
    return ended.lines;
}

void BerTrace::begin(const TracedElement& element)
{
    add(element, "");
    enter(element);
}

void BerTrace::end(int endsOfContents)
{
    const std::uint32_t lines = leave();
    for (auto i = static_cast<std::uint32_t>(endsOfContents); i != 0; --i) printEnd(world_.traceLevel + std::min(i, lines) - 1);
}

void BerTrace::beginParts(const TracedElement& element) { enter(element); }

void BerTrace::endParts(const TracedElement& element)
{
    leave();
    add(element, "");
}

void BerTrace::simple(const TracedElement& element, const Value& value, std::uint64_t skipped)
{
    const char* const text = value ? ber::valueText(text_, value) : "";
    if (skipped == 0) return addWhole(element, text);
    const std::size_t size = std::strlen(text);
    constexpr std::size_t longestNote = 50;
    TextOut out{{static_cast<char*>(callBlock(world_, size + longestNote)), size + longestNote}};
    out << text << "  <" << skipped << " element" << (skipped == 1 ? " is" : "s are") << " skipped>";
    addWhole(element, out.text().data());
}

void BerTrace::encoding(const TracedElement& element, Octets octets) { addWhole(element, text_.hex(octets)); }

void BerTrace::addWhole(const TracedElement& element, const char* text)
{
    add(element, text);
    for (std::size_t i = element.tags.size(); i-- != 0;)
        if (element.tags[i].length < 0) printEnd(world_.traceLevel + static_cast<std::uint32_t>(i));
}

void BerTrace::printEnd(std::uint32_t level) { vyrPrint(&world_, "%*s\n", static_cast<int>(2 * level + 3), "EOC"); }

void BerTrace::skipped(const TracedTag& tag, bool constructed)
{
    TraceRecord record;
    record.kindName = vyr_typename(&skippedType);
    record.level = world_.traceLevel;
    record.tags = {&tag, 1};
    record.isPrimitive = !constructed;
    record.text = "<skipped>";
    add(record);
    if (tag.length < 0) printEnd(world_.traceLevel);
}

void BerTrace::add(const TracedElement& element, const char* text)
{
    const VyrTypeEntry& type = element.type;
    TraceRecord record = describeValue(world_, type);
    record.tags = element.tags;
    record.isTagless = isTagless(type);
    record.isPrimitive = !element.constructed;
    record.isImplicit = isDeferred(type) && type.dataOffset & 1;
    record.text = text;
    add(record);
}

void BerTrace::add(const TraceRecord& record) { order_ == Order::forward ? printTrace(world_, record) : keep(record); }

void BerTrace::keep(const TraceRecord& record)
{
    const std::size_t textSize = std::strlen(record.text) + 1;
    auto* const block = static_cast<char*>(callBlock(world_, sizeof(Kept) + record.tags.size_bytes() + textSize));
    kept_ = new (block) Kept{kept_, record};
    auto* const tags = reinterpret_cast<TracedTag*>(block + sizeof(Kept));
    std::uninitialized_copy(record.tags.begin(), record.tags.end(), tags);
    kept_->record.tags = {tags, record.tags.size()};
    kept_->record.text = static_cast<const char*>(std::memcpy(tags + record.tags.size(), record.text, textSize));
}

void BerTrace::printKept()
{
    Kept* line = std::exchange(kept_, nullptr);
    if (!around_) {
        for (; line; line = line->before) printTrace(world_, line->record);
        return;
    }
    // The line to be printed last is kept first.
    Kept* last = nullptr;
    while (line) {
        Kept* const next = std::exchange(line->before, last);
        last = std::exchange(line, next);
    }
    for (; last; last = last->before) around_->keep(last->record);
}

} // namespace vyr

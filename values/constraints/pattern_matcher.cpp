#include "values/constraints/pattern_matcher.hpp"

#include <algorithm>
#include <bit>
#include <utility>

namespace vyr {
namespace {

enum ElementKind : std::uint32_t
{
    character = 1,
    characterRange = 2,
    anyCharacter = 3,
    wordBoundary = 4,
    repetition = 5,
    endOfPass = 6,
    nothing = 7
};

constexpr std::uint32_t endOfPattern = UINT32_MAX;
constexpr std::uint32_t noLimit = UINT32_MAX;
constexpr std::uint32_t none = UINT32_MAX;
constexpr std::uint32_t dropped = UINT32_MAX; // in place of the state of a point that another one dominates

constexpr std::size_t wordsOf(std::uint32_t kind)
{
    switch (kind) {
        case character: return 3;
        case characterRange: return 4;
        case repetition: return 5;
        case anyCharacter:
        case wordBoundary:
        case endOfPass:
        case nothing: return 2;
        default: return 1;
    }
}

constexpr bool isWordCharacter(std::optional<std::uint32_t> character)
{
    if (!character) return false;
    const std::uint32_t lower = *character | 0x20;
    return (*character >= '0' && *character <= '9') || (lower >= 'a' && lower <= 'z');
}

// One walk of a text through a program. A point is a state together with the passes that each repetition has made so far.
class Run
{
public:
    Run(PatternMemory& memory, const std::uint32_t* program) : memory_{memory}, program_{program} { readStates(); }

    bool matches(Characters text)
    {
        memory_.reached.clear();
        beginPosition();
        memory_.draft.assign(size(), 0);
        enter(memory_.states.empty() ? endOfPattern : 0);
        std::optional<std::uint32_t> previous;
        for (;;) {
            const std::optional<std::uint32_t> current = text.next();
            spread(isWordCharacter(previous) != isWordCharacter(current));
            if (!current) return hasEnded_;
            if (memory_.reached.empty()) return false;

            beginPosition();
            for (std::size_t at = 0; at < memory_.left.size(); at += size()) step(&memory_.left[at], *current);
            previous = current;
        }
    }

private:
    void readStates()
    {
        memory_.states.clear();
        memory_.counters.clear();
        memory_.required.assign(1, none); // the state comes first in a point, and always has to be the same
        std::size_t at = 1;
        for (std::uint32_t state = 0; state < program_[0]; ++state) {
            const bool repeats = program_[at] == repetition;
            memory_.states.push_back(static_cast<std::uint32_t>(at));
            memory_.counters.push_back(repeats ? static_cast<std::uint32_t>(size()) : 0);
            if (repeats) memory_.required.push_back(std::max(program_[at + 3], std::uint32_t{1}) - 1);
            while (program_[at] != 0) at += wordsOf(program_[at]);
            ++at;
        }
    }

    // ---- Points ----

    std::size_t size() const { return memory_.required.size(); }
    std::uint32_t count() const { return static_cast<std::uint32_t>(memory_.links.size()); }
    std::uint32_t* point(std::uint32_t number) const { return &memory_.reached[number * size()]; }

    void beginPosition()
    {
        std::swap(memory_.left, memory_.reached);
        memory_.reached.clear();
        memory_.links.clear();
        memory_.buckets.assign(std::bit_ceil(memory_.left.size() / size() + 8), none);
        hasEnded_ = false;
    }

    // Whether a can take every path that b can: it has made the same passes, or fewer that are enough to leave the repetition.
    bool dominates(const std::uint32_t* a, const std::uint32_t* b) const
    {
        for (std::size_t i = 0; i < size(); ++i)
            if (a[i] != b[i] && (a[i] > b[i] || a[i] < memory_.required[i])) return false;
        return true;
    }

    // The same for all points of which one may dominate another.
    std::uint32_t& bucketOf(const std::uint32_t* words) const
    {
        std::uint64_t hash = 0;
        for (std::size_t i = 0; i < size(); ++i) hash = (hash ^ std::min(words[i], memory_.required[i])) * 0x9E3779B97F4A7C15u;
        return memory_.buckets[(hash >> 32) & (memory_.buckets.size() - 1)];
    }

    void link(std::uint32_t number)
    {
        if (point(number)[0] != dropped) memory_.links[number] = std::exchange(bucketOf(point(number)), number);
    }

    // Goes on at a state, with the passes in draft.
    void enter(std::uint32_t state)
    {
        if (state == endOfPattern) hasEnded_ = true;
        if (state >= memory_.states.size()) return;
        std::vector<std::uint32_t>& draft = memory_.draft;
        draft[0] = state;
        for (std::uint32_t* number = &bucketOf(draft.data()); *number != none;) {
            std::uint32_t* const other = point(*number);
            if (dominates(other, draft.data())) return;
            if (dominates(draft.data(), other)) {
                other[0] = dropped;
                *number = memory_.links[*number];
            } else {
                number = &memory_.links[*number];
            }
        }

        memory_.reached.insert(memory_.reached.end(), draft.begin(), draft.end());
        memory_.links.push_back(none);
        if (count() <= memory_.buckets.size()) return link(count() - 1);
        memory_.buckets.assign(2 * memory_.buckets.size(), none);
        for (std::uint32_t number = 0; number < count(); ++number) link(number);
    }

    // ---- Elements ----

    // Follows the elements that take no character, and those of the points that they lead to.
    void spread(bool isBoundary)
    {
        for (std::uint32_t number = 0; number < count(); ++number) {
            const std::uint32_t state = point(number)[0];
            if (state == dropped) continue;
            const std::uint32_t* element = program_ + memory_.states[state];
            for (; *element != 0; element += wordsOf(*element)) {
                if (*element < wordBoundary || *element > nothing) continue;
                memory_.draft.assign(point(number), point(number) + size());
                if (*element == repetition)
                    repeat(state, 0);
                else if (*element == endOfPass)
                    repeat(element[1], memory_.draft[counterOf(element[1])] + 1);
                else if (*element == nothing || isBoundary)
                    enter(element[1]);
            }
        }
    }

    // A repetition is the first element of its state. 0: there is none.
    std::uint32_t counterOf(std::uint32_t state) const { return state < memory_.counters.size() ? memory_.counters[state] : 0; }

    // After some passes of the repetition in a state: one more, or on to what follows it.
    void repeat(std::uint32_t state, std::uint32_t passes)
    {
        if (counterOf(state) == 0) return;
        const std::uint32_t* const element = program_ + memory_.states[state];
        const std::uint32_t least = element[3];
        const std::uint32_t most = element[4];
        std::uint32_t& counter = memory_.draft[counterOf(state)];
        if (most == noLimit || passes < most) {
            counter = most == noLimit ? std::min(passes, memory_.required[counterOf(state)]) : passes;
            enter(element[1]);
        }
        if (passes < least) return;
        counter = 0;
        enter(element[2]);
    }

    void step(const std::uint32_t* from, std::uint32_t read)
    {
        if (from[0] == dropped) return;
        const std::uint32_t* element = program_ + memory_.states[from[0]];
        for (; *element != 0; element += wordsOf(*element)) {
            const bool fits = *element == anyCharacter || (*element == character && element[2] == read) ||
                              (*element == characterRange && element[2] <= read && read <= element[3]);
            if (!fits) continue;
            memory_.draft.assign(from, from + size());
            enter(element[1]);
        }
    }

    PatternMemory& memory_;
    const std::uint32_t* program_;
    bool hasEnded_ = false; // the end of the pattern was reached at the current position
};

} // namespace

bool matchesPattern(PatternMemory& memory, const std::uint32_t* program, Characters text)
{
    return Run{memory, program}.matches(text);
}

} // namespace vyr

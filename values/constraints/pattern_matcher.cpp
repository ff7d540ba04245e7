#include "values/constraints/pattern_matcher.hpp"

#include <algorithm>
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

// One walk of a text through a program. A point is a state together with the passes that each repetition has made so far:
// points that are alike in both have the same future, and one of them is enough. Each point gets a number when it is first
// reached.
class Run
{
public:
    Run(PatternMemory& memory, const std::uint32_t* program) : memory_{memory}, program_{program}
    {
        readStates();
        memory_.points.clear();
        memory_.seen.clear();
        memory_.links.clear();
        memory_.buckets.assign(counterCount_ != 0 ? 64 : 0, none);
        if (counterCount_ != 0) return;
        for (std::uint32_t state = 0; state < memory_.states.size(); ++state) addPoint(&state);
    }

    bool matches(Characters text)
    {
        memory_.reached.clear();
        memory_.draft.assign(size(), 0);
        enter(memory_.states.empty() ? endOfPattern : 0);
        std::optional<std::uint32_t> previous;
        for (;;) {
            const std::optional<std::uint32_t> current = text.next();
            spread(isWordCharacter(previous) != isWordCharacter(current));
            if (!current) return ended_ == position_;
            if (memory_.reached.empty()) return false;

            std::swap(memory_.left, memory_.reached);
            memory_.reached.clear();
            ++position_;
            for (const std::uint32_t point : memory_.left) step(point, *current);
            previous = current;
        }
    }

private:
    void readStates()
    {
        memory_.states.clear();
        memory_.counters.clear();
        std::size_t at = 1;
        for (std::uint32_t state = 0; state < program_[0]; ++state) {
            memory_.states.push_back(static_cast<std::uint32_t>(at));
            memory_.counters.push_back(program_[at] == repetition ? ++counterCount_ : 0);
            while (program_[at] != 0) at += wordsOf(program_[at]);
            ++at;
        }
    }

    // ---- Points ----

    std::size_t size() const { return 1 + counterCount_; }
    const std::uint32_t* point(std::uint32_t number) const { return &memory_.points[number * size()]; }

    std::uint32_t addPoint(const std::uint32_t* words)
    {
        memory_.points.insert(memory_.points.end(), words, words + size());
        memory_.seen.push_back(0);
        return static_cast<std::uint32_t>(memory_.seen.size() - 1);
    }

    std::size_t bucketOf(const std::uint32_t* words) const
    {
        std::uint64_t hash = 0;
        for (std::size_t i = 0; i < size(); ++i) hash = (hash ^ words[i]) * 0x9E3779B97F4A7C15u;
        return (hash >> 32) & (memory_.buckets.size() - 1);
    }

    void link(std::uint32_t number)
    {
        std::uint32_t& bucket = memory_.buckets[bucketOf(point(number))];
        memory_.links[number] = std::exchange(bucket, number);
    }

    // The number of the point in draft.
    std::uint32_t numberOfDraft()
    {
        const std::vector<std::uint32_t>& draft = memory_.draft;
        if (counterCount_ == 0) return draft[0];
        std::uint32_t number = memory_.buckets[bucketOf(draft.data())];
        while (number != none && !std::equal(draft.begin(), draft.end(), point(number))) number = memory_.links[number];
        if (number != none) return number;

        number = addPoint(draft.data());
        memory_.links.push_back(none);
        if (memory_.links.size() <= memory_.buckets.size()) {
            link(number);
        } else {
            memory_.buckets.assign(2 * memory_.buckets.size(), none);
            for (std::uint32_t i = 0; i <= number; ++i) link(i);
        }
        return number;
    }

    // Goes on at a state, with the passes in draft.
    void enter(std::uint32_t state)
    {
        if (state == endOfPattern) {
            ended_ = position_;
            return;
        }
        if (state >= memory_.states.size()) return;
        memory_.draft[0] = state;
        const std::uint32_t number = numberOfDraft();
        if (std::exchange(memory_.seen[number], position_) != position_) memory_.reached.push_back(number);
    }

    // ---- Elements ----

    // Follows the elements that take no character, and those of the points that they lead to.
    void spread(bool isBoundary)
    {
        for (std::size_t i = 0; i < memory_.reached.size(); ++i) {
            const std::uint32_t number = memory_.reached[i];
            const std::uint32_t state = point(number)[0];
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
            counter = most == noLimit ? std::min(passes, least) : passes;
            enter(element[1]);
        }
        if (passes < least) return;
        counter = 0;
        enter(element[2]);
    }

    void step(std::uint32_t number, std::uint32_t read)
    {
        const std::uint32_t* element = program_ + memory_.states[point(number)[0]];
        for (; *element != 0; element += wordsOf(*element)) {
            const bool fits = *element == anyCharacter || (*element == character && element[2] == read) ||
                              (*element == characterRange && element[2] <= read && read <= element[3]);
            if (!fits) continue;
            memory_.draft.assign(point(number), point(number) + size());
            enter(element[1]);
        }
    }

    PatternMemory& memory_;
    const std::uint32_t* program_;
    std::uint32_t counterCount_ = 0;
    std::uint64_t position_ = 1; // in the text, from 1 on
    std::uint64_t ended_ = 0;    // the last position that the end of the pattern was reached at
};

} // namespace

bool matchesPattern(PatternMemory& memory, const std::uint32_t* program, Characters text)
{
    return Run{memory, program}.matches(text);
}

} // namespace vyr

// SET (X.690 8.11): components in any order, also under DER and CER.
#include <array>

#include "ber/decode/structure.hpp"
#include "core/table/fields.hpp"
#include "core/table/tag_lookup.hpp"

namespace vyr::ber::decode {
namespace {

// A bit for each component that has come, by its number.
class Seen
{
public:
    using Few = std::array<std::uint32_t, 4>;
    // Few has 128 bits, and bit 0 belongs to no component, so 127 components are the most that
    // fit.
    static bool isLarge(const Type& type) { return type.componentCount >= 8 * sizeof(Few); }

    // Doesn't own the words, which must be zeroed and outlive it. Copies share them: that is how a
    // bit set in SetMismatches is seen by readComponents.
    explicit Seen(void* zeroed) : words_{static_cast<std::uint32_t*>(zeroed)} {}

    // Number 37 is bit 5 of word 1.
    bool has(unsigned number) const { return (words_[number / 32] >> number % 32 & 1) != 0; }
    void add(unsigned number) const { words_[number / 32] |= std::uint32_t{1} << number % 32; }

private:
    std::uint32_t* words_;
};

// Made anew for each mismatch and once more at the end, so it must hold nothing of its own between
// calls. What has to last is in the shared words of Seen and in Kept.
class SetMismatches : Mismatches
{
public:
    SetMismatches(const Mismatches& base, Seen seen) : Mismatches{base}, seen_{seen} {}

    [[gnu::noinline]] unsigned lookUp(Header header);
    [[gnu::noinline]] void finish();

    [[gnu::cold]] void refuseRepeated(const Component& component, Header header)
    {
        // The value that came first stays. Where report returns, the repeated element is skipped
        // so that reading can go on behind it.
        report(Row::fieldRepeated, component);
        skip(header);
    }

private:
    static constexpr unsigned skippedAddition = 0; // in seen_, where no component has this number

    bool isMissing(unsigned number) const { return !seen_.has(number) && !component(number).mayBeLeftOut; }
    void checkAdditions();

    const Seen seen_;
};

// 0: the element belongs to no component, and has been skipped, kept or refused.
unsigned SetMismatches::lookUp(Header header)
{
    if (const unsigned number = findTag(decoder_.table.tags, type_.entry->subKind, header.tag())) return number;
    if (count() == 1 && !type_.holder && !component(1).isRemoved && component(1).ber->hasAnyTag) return 1;
    if (header.isStrayEnd()) {
        skip(header);
    } else if (!type_.isExtensible) {
        refuse(header);
    } else if (type_.holder) {
        // Marks the holder as present. As lookUp then returns 0, further unknown elements are kept
        // too and don't count as repetitions of the holder.
        seen_.add(type_.holder->number);
        keep(header);
    } else {
        skip(header);
        // A skipped element leaves no other trace, but checkAdditions must know that the sender
        // has additions beyond the known ones.
        seen_.add(skippedAddition);
    }
    return 0;
}

void SetMismatches::finish()
{
    const OutsideParts outside{part_};
    if (kept_ && *kept_) (*kept_)->finish();
    // Additions are left to checkAdditions, since a sender with an older version may rightly omit
    // them.
    for (unsigned number = 1; number <= count(); ++number)
        if (isMissing(number) && !component(number).isAddition) report(Row::fieldOmitted, component(number));
    checkAdditions();
}

// Whoever sends an addition knows those before it, and one member of a group comes with all others.
void SetMismatches::checkAdditions()
{
    // Suppose additions 2, 3 and 4 stand alone, only 3 is optional, and only 4 has come. Then 2 is
    // remembered here, passes 3 unreported, and is reported at 4. Had 4 not come either, nothing
    // would be reported.
    unsigned firstMissing = 0; // and not reported
    for (unsigned first = 1, last; first <= count(); first = last + 1) {
        last = first;
        if (!component(first).isAddition) continue;
        const bool isGroup = (component(first).field->flags & VYR_FIELD_GROUP) != 0;
        while (last < count() && continuesGroup(*component(last).field, *component(last + 1).field)) ++last;

        // Read before the loop below can set firstMissing: it tells a gap that begins in this
        // group from one left by earlier additions, which gets the other message.
        const bool isFirstHere = firstMissing == 0;
        bool isPresent = seen_.has(skippedAddition);
        for (unsigned number = first; number <= last; ++number) {
            isPresent |= seen_.has(number);
            if (firstMissing == 0 && isMissing(number)) firstMissing = number;
        }
        // firstMissing is kept when nothing of this addition or group has come, for a later one
        // may still show that the sender knew it.
        if (!isPresent || firstMissing == 0) continue;
        const Row row = isGroup && isFirstHere ? Row::groupFieldMissing : Row::mandatoryExtensionMissing;
        // The range may reach back over components that are no additions; finish has already
        // reported those.
        for (unsigned number = firstMissing; number <= last; ++number)
            if (isMissing(number) && component(number).isAddition) report(row, component(number));
        firstMissing = 0;
    }
}

[[gnu::always_inline]] inline void readComponents(Decoder& decoder, const Type& type, Header header, std::uint8_t* value,
                                                  Seen seen, Kept* kept)
{
    Level level{decoder, header};
    NoUnwind<Frame> part{decoder.world, VYR_FRAME_FIELD};
    const auto mismatches = [&] { return SetMismatches{{decoder, type, value, *part, kept}, seen}; };
    // Lowered once for each mandatory component that comes. At 0 none is missing, and the search
    // in finish is saved.
    std::uint32_t missing = type.mandatoryCount;
    while (const Header element = level.next(*part)) {
        unsigned number = type.numberOf(element.tag());
        if (number == 0 && (number = mismatches().lookUp(element)) == 0) continue;
        const Component& component = type.berComponents[number - 1];
        if (seen.has(number)) [[unlikely]] {
            mismatches().refuseRepeated(component, element);
            // Repetitions must not reach the subtraction below, or one component sent twice would
            // hide another that is missing.
            continue;
        }
        seen.add(number);
        missing -= !component.mayBeLeftOut;
        readComponent(decoder, component, element, value, *part);
    }
    for (unsigned number = 1; type.setsDefaults && number <= type.componentCount; ++number)
        if (!seen.has(number) && type.berComponents[number - 1].setsDefault)
            setDefault(decoder.world, type.berComponents[number - 1], value);
    // Kept additions need finish even when nothing is missing, because it also completes them.
    if (missing != 0 || (kept && *kept)) mismatches().finish();
    part.end();
    level.leave();
}

void readSet(Decoder& decoder, const Type& type, Header header, std::uint8_t* value)
{
    Seen::Few few{};
    // No Kept is needed: setReader sends types with a holder to the other routine, and lookUp
    // keeps elements only for a holder.
    readComponents(decoder, type, header, value, Seen{few.data()}, nullptr);
}

// For a SET that needs working memory: it has many components, or a holder of unknown additions.
void readSetWithMemory(Decoder& decoder, const Type& type, Header header, std::uint8_t* value)
{
    Seen::Few few{};
    Scratch many{decoder.world};
    Kept kept;
    // Numbers run from 0 to componentCount inclusive, hence the extra word: 128 components need
    // bit 128, which is in the fifth word.
    const Seen seen = Seen::isLarge(type) ? Seen{many.extend(4 * (type.componentCount / 32 + 1))} : Seen{few.data()};
    readComponents(decoder, type, header, value, seen, &kept);
}

} // namespace

Reader* setReader(const Type& type)
{
    return type.holder || Seen::isLarge(type) ? scoped<readSetWithMemory>(type) : scoped<readSet>(type);
}

} // namespace vyr::ber::decode

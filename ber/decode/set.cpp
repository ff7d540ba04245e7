// SET (X.690 8.11): components in any order, also under DER and CER.
#include <array>

#include "ber/decode/structure.hpp"
#include "core/table/tag_lookup.hpp"

namespace vyr::ber::decoding {
namespace {

// A bit for each component that has come, by its number.
using FewSeen = std::array<std::uint8_t, 16>;

class SetReader : StructureReader
{
public:
    using StructureReader::StructureReader;

    // seen: zeroed.
    [[gnu::always_inline]] void read(std::uint8_t* seen)
    {
        seen_ = seen;
        std::uint32_t missing = type_.mandatoryCount;
        while (const Header header = level_.next()) {
            unsigned number = type_.numberOf(header.tag());
            if (number == 0 && (number = lookUp(header)) == 0) continue;
            const Component& found = component(number);
            if (hasSeen(number)) [[unlikely]] {
                report(Row::fieldRepeated, found);
                skip(header);
                continue;
            }
            markSeen(number);
            missing -= !found.mayBeLeftOut;
            readComponent(found, header);
        }
        for (unsigned number = 1; type_.hasDefaults && number <= type_.componentCount; ++number)
            if (!hasSeen(number)) fillDefault(component(number));
        if (missing != 0 || kept_) finishSlowPath();
        level_.leave();
    }

private:
    bool hasSeen(unsigned number) const { return (seen_[number / 8] >> number % 8 & 1) != 0; }
    void markSeen(unsigned number) { seen_[number / 8] |= static_cast<std::uint8_t>(1 << number % 8); }
    bool isMissing(unsigned number) const { return !hasSeen(number) && !component(number).mayBeLeftOut; }

    [[gnu::noinline]] unsigned lookUp(Header header);
    [[gnu::noinline]] void finishSlowPath();
    void checkAdditions();

    std::uint8_t* seen_;
    bool hasSkippedAddition_ = false;
};

// 0: the element belongs to no component, and has been skipped, kept or refused.
unsigned SetReader::lookUp(Header header)
{
    if (const unsigned number = findTag(decoder_.table.tags, type_.entry->subKind, header.tag())) return number;
    if (type_.componentCount == 1 && !type_.holder && !component(1).isRemoved && component(1).ber->hasAnyTag) return 1;
    if (header.isStrayEnd()) {
        skip(header);
    } else if (!type_.isExtensible) {
        refuse(header);
    } else if (type_.holder) {
        markSeen(type_.holder->number);
        keep(header);
    } else {
        skip(header);
        hasSkippedAddition_ = true;
    }
    return 0;
}

void SetReader::finishSlowPath()
{
    const OutsideParts outside{level_.part()};
    finishKept();
    for (unsigned number = 1; number <= type_.componentCount; ++number)
        if (isMissing(number) && !component(number).isAddition) report(Row::fieldOmitted, component(number));
    checkAdditions();
}

// Whoever sends an addition knows those before it, and one member of a group comes with all others.
void SetReader::checkAdditions()
{
    unsigned firstMissing = 0; // and not reported
    for (unsigned first = 1, last; first <= type_.componentCount; first = last + 1) {
        last = first;
        if (!component(first).isAddition) continue;
        const bool isGroup = (component(first).field->flags & VYR_FIELD_GROUP) != 0;
        while (isGroup && last < type_.componentCount && belongTogether(component(last), component(last + 1))) ++last;

        const bool isFirstHere = firstMissing == 0;
        bool isPresent = hasSkippedAddition_;
        for (unsigned number = first; number <= last; ++number) {
            isPresent |= hasSeen(number);
            if (firstMissing == 0 && isMissing(number)) firstMissing = number;
        }
        if (!isPresent || firstMissing == 0) continue;
        const Row row = isGroup && isFirstHere ? Row::groupFieldMissing : Row::mandatoryExtensionMissing;
        for (unsigned number = firstMissing; number <= last; ++number)
            if (isMissing(number) && component(number).isAddition) report(row, component(number));
        firstMissing = 0;
    }
}

bool isLarge(const Type& type) { return type.componentCount >= 8 * sizeof(FewSeen); }

void readSet(Decoder& decoder, const Type& type, Header header, std::uint8_t* value)
{
    FewSeen seen{};
    SetReader{decoder, type, header, value}.read(seen.data());
}

// For a SET that needs working memory: it has many components, or a holder of unknown additions.
void readSetWithMemory(Decoder& decoder, const Type& type, Header header, std::uint8_t* value)
{
    FewSeen few{};
    Scratch many{decoder.world};
    std::optional<KeptAdditions> kept;
    SetReader{decoder, type, header, value, &kept}.read(isLarge(type) ? many.extend(type.componentCount / 8 + 1) : few.data());
}

} // namespace

Reader* setReader(const Type& type)
{
    return type.holder || isLarge(type) ? scoped<readSetWithMemory>(type) : scoped<readSet>(type);
}

} // namespace vyr::ber::decoding

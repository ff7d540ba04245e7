// SET (X.690 8.11): components in any order, also under DER and CER.
#include <algorithm>
#include <array>

#include "ber/decode/structure.hpp"
#include "ber/decode/tags.hpp"

namespace vyr::ber {
namespace {

// Which components have come.
class Seen
{
public:
    Seen(VyrGlobal& world, unsigned count) : more_{world}
    {
        if (count > 8 * few_.size()) bits_ = more_.extend(count / 8 + 1);
    }

    bool has(unsigned number) const { return (bits_[number / 8] >> number % 8 & 1) != 0; }
    void add(unsigned number) { bits_[number / 8] |= static_cast<std::uint8_t>(1 << number % 8); }

private:
    std::array<std::uint8_t, 16> few_{};
    Scratch more_;
    std::uint8_t* bits_ = few_.data();
};

class SetReader : StructureReader
{
public:
    SetReader(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* value)
        : StructureReader{decoder, type, header, value}, seen_{decoder.world, type.count + 1}
    {
    }

    void read()
    {
        Header header;
        while (next(header)) {
            const unsigned number = find(header);
            if (number == 0) continue;
            if (seen_.has(number)) {
                report(Row::fieldRepeated, number);
                skip(header);
                continue;
            }
            seen_.add(number);
            component(number, header);
        }
        const OutsideParts outside{part_};
        for (unsigned number = 1; number <= type_.count; ++number)
            if (!seen_.has(number)) fillDefault(number);
        finishUnknown();
        for (unsigned number = 1; number <= type_.count; ++number)
            if (isMissing(number) && !isAddition(field(number))) report(Row::fieldOmitted, number);
        checkAdditions();
    }

private:
    // 0: the element belongs to no component, and was dealt with.
    unsigned find(Header header)
    {
        if (const unsigned number = findTag(decoder_.table.tags, type_.subKind, header.tag())) return number;
        const VyrFieldEntry* const unknown = unknownHolder(decoder_.table, type_);
        if (type_.count == 1 && !unknown && !isRemoved(field(1)) && hasAnyTag(decoder_.table, typeOf(field(1)))) return 1;
        if (header.tag() == 0 && !header.constructed()) { // reported already
            skip(header);
        } else if (!isExtensible()) {
            refuse(header);
        } else if (unknown) {
            const auto holder = static_cast<unsigned>(unknown - fields_) + 1;
            seen_.add(holder);
            addUnknown(holder, header);
        } else {
            skip(header);
            hasUnknown_ = true;
        }
        return 0;
    }

    bool isMissing(unsigned number) const { return !seen_.has(number) && !mayBeLeftOut(field(number)); }
    void checkAdditions();

    Seen seen_;
    bool hasUnknown_ = false;
};

// Whoever sends an addition knows those before it, and one member of a group comes with all others.
void SetReader::checkAdditions()
{
    unsigned firstMissing = 0; // and not reported
    for (unsigned first = 1, last; first <= type_.count; first = last + 1) {
        last = first;
        if (!isAddition(field(first))) continue;
        const bool isGroup = (field(first).flags & VYR_FIELD_GROUP) != 0;
        while (isGroup && last < type_.count && belongTogether(last, last + 1)) ++last;

        const bool isFirstHere = firstMissing == 0;
        bool isPresent = hasUnknown_;
        for (unsigned number = first; number <= last; ++number) {
            isPresent |= seen_.has(number);
            if (firstMissing == 0 && isMissing(number)) firstMissing = number;
        }
        if (!isPresent || firstMissing == 0) continue;
        const Row row = isGroup && isFirstHere ? Row::groupFieldMissing : Row::mandatoryExtensionMissing;
        for (unsigned number = firstMissing; number <= last; ++number)
            if (isMissing(number) && isAddition(field(number))) report(row, number);
        firstMissing = 0;
    }
}

} // namespace

void readSet(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    readStructure<SetReader>(decoder, type, header, place);
}

} // namespace vyr::ber

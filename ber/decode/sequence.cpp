// SEQUENCE (X.690 8.9 and 8.10).
#include "ber/decode/structure.hpp"
#include "ber/decode/tags.hpp"
#include "vyr/world_block.h"

namespace vyr::ber {
namespace {

class SequenceReader : StructureReader
{
public:
    using StructureReader::StructureReader;

    // number: of the component that may come next. hasGaps: some before it may have been left out.
    void read(unsigned number = 1, bool hasGaps = false)
    {
        if (hasGaps) fillEarlierDefaults(number);
        next_ = unseen_ = number;
        Header header;
        while (next(header)) {
            const unsigned number = find(header);
            if (number == 0) continue;
            while (unseen_ < number) fillDefault(unseen_++);
            next_ = unseen_ = number + 1;
            component(number, header);
        }
        if (unseen_ <= type_.count) complete();
        finishUnknown();
    }

private:
    bool hasLists() const { return hasTagLists(type_); }
    const std::uint16_t* componentTags() const { return world_.block->extParms->componentTags + type_.subKind; }

    // The component that an element belongs to. 0: to none, and it was dealt with.
    unsigned find(Header header);
    unsigned findUnusual(Header header);
    unsigned search(unsigned position, std::uint16_t tag) const;
    unsigned searchComponentTags(unsigned position, std::uint16_t tag) const;
    bool passesForComponent(std::uint16_t tag, unsigned holder) const;
    void passUnknown(Header header, unsigned holder);
    void refuseAt(unsigned position, Header header);

    // A component, if there is only one, and its tag, if it has only one.
    struct Expected
    {
        unsigned number = 0;
        std::uint16_t tag = 0;
    };
    Expected expectedAt(unsigned position) const;

    unsigned holder() const;
    unsigned insertionPoint(unsigned holder) const;

    void fillEarlierDefaults(unsigned end);
    void complete();

    // Where the list of each component begins, of what may come when it is the next.
    const std::uint16_t* lists() const { return decoder_.table.tags + type_.subKind; }

    unsigned next_ = 1;
    unsigned unseen_ = 1; // behind the last component that came
};

// ---- Whose element is it ----

unsigned SequenceReader::find(Header header)
{
    // The first tag that may come next is mostly the one that comes.
    if (next_ <= type_.count && hasLists() && lists()[next_ - 1] != 0) {
        const std::uint16_t* const list = decoder_.table.tags + lists()[next_ - 1];
        if (list[0] != 0 && list[1] == header.tag() && list[2] != 0) return list[2];
    }
    return findUnusual(header);
}

unsigned SequenceReader::findUnusual(Header header)
{
    if (header.tag() == 0 && !header.constructed()) { // reported already
        skip(header);
        return 0;
    }
    const unsigned holder = this->holder();
    if (next_ == holder) ++next_;
    if (next_ <= type_.count) {
        const VyrFieldEntry& expected = field(next_);
        if (!isRemoved(expected) && hasAnyTag(decoder_.table, typeOf(expected))) return next_;
        if (const unsigned number = search(next_, header.tag())) return number;
    }
    if (isExtensible()) {
        passUnknown(header, holder);
    } else {
        refuseAt(next_, header);
    }
    return 0;
}

unsigned SequenceReader::search(unsigned position, std::uint16_t tag) const
{
    return hasLists() ? findTag(decoder_.table.tags, lists()[position - 1], tag) : searchComponentTags(position, tag);
}

// An addition that must be there ends the additions that an older version knows.
unsigned SequenceReader::searchComponentTags(unsigned position, std::uint16_t tag) const
{
    const std::uint16_t* const tags = componentTags();
    bool additionsEnd = false;
    for (unsigned number = position; number <= type_.count; ++number) {
        const VyrFieldEntry& candidate = field(number);
        if (isAddition(candidate) && additionsEnd) continue;
        if (tags[number - 1] == tag) return number;
        if (mayBeLeftOut(candidate)) continue;
        if (!isAddition(candidate)) return 0;
        additionsEnd = true;
    }
    return 0;
}

// X.680 25.6 and 52.7: no addition has the tag of an optional component directly before it. One that is kept would be taken for
// that component when the value is encoded without it, as DER does with a DEFAULT value.
bool SequenceReader::passesForComponent(std::uint16_t tag, unsigned holder) const
{
    unsigned first = holder;
    while (first > 1 && mayBeLeftOut(field(first - 1))) --first;
    if (first == holder) ++first;
    const unsigned number = first <= type_.count ? search(first, tag) : 0;
    return number != 0 && number != holder;
}

void SequenceReader::passUnknown(Header header, unsigned holder)
{
    const unsigned insertionPoint = this->insertionPoint(holder);
    const bool isStrict = decoder_.has(STRICT_ENCODING_DECODING_RULES);
    bool keeps = holder != 0;
    if (next_ > type_.count) {
        constexpr std::uint32_t keepsBehindAll = 0x4000;
        const bool isExpected = next_ <= insertionPoint || (keeps && !isStrict && world_.compatFlags & keepsBehindAll);
        if (!isExpected) return refuseAt(next_, header);
    } else if (next_ > insertionPoint) {
        if (isStrict) return refuse(header);
        keeps = false;
    } else {
        for (unsigned number = next_; number < insertionPoint; ++number) {
            if (mayBeLeftOut(field(number)) || number == holder) continue;
            next_ = number;
            return refuseAt(number, header);
        }
        next_ = insertionPoint;
    }
    if (!keeps) return skip(header);
    if (passesForComponent(header.tag(), holder)) return refuse(header);
    addUnknown(holder, header);
}

unsigned SequenceReader::holder() const
{
    const VyrFieldEntry* const field = type_.kind == VYR_KIND_SEQUENCE ? unknownHolder(decoder_.table, type_) : nullptr;
    return field ? static_cast<unsigned>(field - fields_) + 1 : 0;
}

// The component before which newer versions add theirs.
unsigned SequenceReader::insertionPoint(unsigned holder) const
{
    if (holder != 0) return holder + 1;
    if (!hasLists()) return componentTags()[type_.count];
    return lists()[0] != type_.subKind + type_.count ? lists()[type_.count] : type_.count + 1;
}

// Tells what was expected when only one component can come.
void SequenceReader::refuseAt(unsigned position, Header header)
{
    const Expected expected = expectedAt(position);
    if (expected.number == 0) return refuse(header);
    const VyrFieldEntry& field = this->field(expected.number);
    part_.enter(&field, expected.number, typeOf(field));
    vyr::report(world_, expected.tag ? Row::tagMismatch : Row::tagNotRecognized, Detail::tag(header.tag(), expected.tag));
    skip(header);
}

SequenceReader::Expected SequenceReader::expectedAt(unsigned position) const
{
    if (position > type_.count) return {};
    if (!hasLists()) {
        const std::uint16_t tag = mayBeLeftOut(field(position)) ? 0 : componentTags()[position - 1];
        return tag ? Expected{position, tag} : Expected{};
    }
    const std::uint16_t* const list = decoder_.table.tags + lists()[position - 1];
    if (lists()[position - 1] == 0 || list[0] == 0) return {};
    for (unsigned pair = 1; pair < list[0]; ++pair)
        if (list[2 * pair + 2] != list[2]) return {};
    return {list[2], list[0] == 1 ? list[1] : std::uint16_t{0}};
}

// ---- What did not come ----

// Components that were read before this reader took over tell by the value whether they came.
void SequenceReader::fillEarlierDefaults(unsigned end)
{
    for (unsigned number = 1; number < end; ++number)
        if (!isPresent(valueAt(world_, type_, value_), field(number))) fillDefault(number);
}

void SequenceReader::complete()
{
    const OutsideParts outside{part_};
    while (unseen_ <= type_.count) fillDefault(unseen_++);
    unsigned number = next_;
    const bool inGroup = isExtensible() && number > 1 && number <= type_.count && field(number).flags & VYR_FIELD_GROUP;
    if (inGroup && belongTogether(number - 1, number)) {
        const unsigned last = number - 1;
        for (; number <= type_.count && belongTogether(last, number); ++number)
            if (!mayBeLeftOut(field(number))) report(Row::groupFieldMissing, number);
    }
    for (; number <= type_.count; ++number)
        if (!mayBeLeftOut(field(number)) && !isAddition(field(number))) report(Row::fieldOmitted, number);
}

} // namespace

void readSequence(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    readStructure<SequenceReader>(decoder, type, header, place);
}

void readRest(Decoder& decoder, const VyrTypeEntry& type, std::uint32_t length, std::uint8_t* value, unsigned number,
              bool hasGaps)
{
    SequenceReader{decoder, type, {0, true, static_cast<std::int32_t>(length)}, value}.read(number, hasGaps);
}

} // namespace vyr::ber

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
        next_ = number;
        hasGaps_ = hasGaps;
        Header header;
        while (next(header)) {
            const unsigned number = find(header);
            if (number == 0) continue;
            hasGaps_ |= number != next_;
            next_ = number + 1;
            component(number, header);
        }
        if (hasGaps_ || next_ <= type_.count) complete();
        finishUnknown();
    }

private:
    bool hasLists() const { return hasTagLists(type_); }
    const std::uint16_t* componentTags() const { return world_.block->extParms->componentTags + type_.subKind; }

    // The component that an element belongs to. 0: to none, and it was dealt with.
    unsigned find(Header header);
    unsigned findUnusual(Header header);
    unsigned search(std::uint16_t tag) const;
    unsigned searchComponentTags(std::uint16_t tag) const;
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

    void complete();

    // Where the list of each component begins, of what may come when it is the next.
    const std::uint16_t* lists() const { return decoder_.table.tags + type_.subKind; }

    unsigned next_ = 1;
    bool hasGaps_ = false;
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
        if (const unsigned number = search(header.tag())) return number;
    }
    if (isExtensible()) {
        passUnknown(header, holder);
    } else {
        refuseAt(next_, header);
    }
    return 0;
}

unsigned SequenceReader::search(std::uint16_t tag) const
{
    return hasLists() ? findTag(decoder_.table.tags, lists()[next_ - 1], tag) : searchComponentTags(tag);
}

// An addition that must be there ends the additions that an older version knows.
unsigned SequenceReader::searchComponentTags(std::uint16_t tag) const
{
    const std::uint16_t* const tags = componentTags();
    bool additionsEnd = false;
    for (unsigned number = next_; number <= type_.count; ++number) {
        const VyrFieldEntry& candidate = field(number);
        if (isAddition(candidate) && additionsEnd) continue;
        if (tags[number - 1] == tag) return number;
        if (mayBeLeftOut(candidate)) continue;
        if (!isAddition(candidate)) return 0;
        additionsEnd = true;
    }
    return 0;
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
        hasGaps_ |= next_ != insertionPoint;
        next_ = insertionPoint;
    }
    if (keeps) return addUnknown(holder, header);
    skip(header);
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

void SequenceReader::complete()
{
    const OutsideParts outside{part_};
    fillDefaults();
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

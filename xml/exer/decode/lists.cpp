// SET OF and SEQUENCE OF. Their items stand in one of three ways:
//
//     <INTEGER>1</INTEGER><INTEGER>2</INTEGER>     each in an element; or UNTAGGED, as its own elements
//     <true/><false/>                              bare: the value is an element by itself (X.680 26.5)
//     1 2 3                                        as words: LIST (X.693 27)
#include <algorithm>

#include "coder/decode/nesting.hpp"
#include "coder/decode/placed_list.hpp"
#include "core/call/frame.hpp"
#include "xml/exer/decode/match.hpp"
#include "xml/exer/decode/owner.hpp"
#include "xml/exer/decode/parts.hpp"
#include "xml/exer/decode/text.hpp"

namespace vyr::exer::decode {
namespace {

class ListReader
{
public:
    explicit ListReader(ValueFrame& frame)
        : frame_{frame},
          decoder_{frame.decoder},
          scanner_{decoder_.scanner},
          type_{frame.type},
          item_{*type_.element},
          limit_{limitOf(frame)},
          nested_{decoder_.world},
          part_{decoder_.world, VYR_FRAME_ELEMENT},
          list_{decoder_.builder, *type_.plan, frame.place, PlacedList::unknownCount}
    {
        const std::uint32_t field = type_.entry().subKind;
        field_ = field != 0 ? &decoder_.world.walkTable->fields[field - 1] : nullptr;
        part_.enter(nullptr, 0, item_.entry());
    }

    // False: a candidate does not fit. See ValueFrame::fits.
    [[nodiscard]] bool read()
    {
        if (!(hasWords(type_) ? readWords() : readElements())) return false;
        if (item_.info.has(VYR_EXER_MAY_BE_EMPTY) && type_.entry().flags & VYR_TYPE_TRUNCATE) addEmptyItems();
        list_.finish();
        return true;
    }

private:
    std::uint8_t* next()
    {
        const std::uint64_t number = list_.count() + 1;
        if (number > limit_) [[unlikely]] {
            const OutsideParts outside{part_};
            scanner_.fail(Row::sizeOfList, number);
        }
        if (scanner_.hasUsedEntities()) [[unlikely]]
            scanner_.chargeValue(type_.plan->stride);
        part_.name(field_, static_cast<std::int64_t>(number));
        return list_.next();
    }
    void complete() { part_.name(field_, -static_cast<std::int64_t>(list_.count())); }

    [[nodiscard]] bool readWords()
    {
        for (scanner_.skipSpace(); scanner_.isCharacter(); scanner_.nextNonSpace()) {
            if (!ValueFrame{decoder_, item_, next(), nullptr, isItem}.fits(frame_.isCandidate)) return false;
            complete();
            if (!scanner_.isSpace()) break;
        }
        return true;
    }

    bool isAtStartTag() const
    {
        if (!scanner_.isTag()) scanner_.skipSpace();
        return scanner_.isStartTag();
    }

    [[nodiscard]] bool readElements()
    {
        const bool isBare = item_.info.has(VYR_EXER_BARE_ITEM);
        const bool isNamed =
            isBare ? item_.plan->family == Family::null : !item_.info.is(VYR_EXER_UNTAGGED, VYR_EXER_ANY_ELEMENT);
        const std::string_view itemName = isNamed ? itemNameOf(decoder_, type_) : std::string_view{};

        // An UNTAGGED list that is full leaves the next element to the enclosing value.
        std::uint64_t most = UINT64_MAX;
        if (!type_.hasElement && type_.entry().bound >= 0) most = std::min<std::uint64_t>(limit_, type_.entry().bound);

        const ValueFrame items{.decoder = decoder_,
                               .type = type_,
                               .place = nullptr,
                               .isCandidate = frame_.isCandidate,
                               .embedded = frame_.embedded,
                               .around = frame_.around};
        while (isAtStartTag() && list_.count() != most) {
            const xml::Name& name = scanner_.tag().name;
            if (isNamed ? !name.is(item_.namespaceName, itemName) : !mayBegin(name)) [[unlikely]] {
                const Owner owner = ownerOf(items);
                if (owner.what == Owner::extension) {
                    decoder_.skipElement();
                    decoder_.skipText();
                    continue;
                }
                if (owner.what != Owner::component) return !type_.hasElement || frame_.refuse(Row::xmlComponentUnknown, name);
            }
            const std::uint64_t before = decoder_.elementsRead;
            if (isBare) {
                ValueFrame item{.decoder = decoder_, .type = item_, .place = next(), .flags = isItem, .around = &items};
                if (!item.fits(frame_.isCandidate)) return false;
                complete();
                if (frame_.embedded) frame_.embedded->addText();
            } else {
                if (!readPart(items, item_, next())) return false;
                complete();
                passPart(items, item_);
            }
            // An item that consumed no element would repeat for ever.
            if (decoder_.elementsRead == before) return frame_.refuse(Row::xmlComponentUnknown, scanner_.tag().name);
        }
        return true;
    }

    // In a list with its own element, the item is asked whether it takes an unknown one.
    bool mayBegin(const xml::Name& name) const
    {
        if (item_.info.is(VYR_EXER_ANY_ELEMENT)) return isAllowed(item_, name);
        if (type_.hasElement && !decoder_.has(VYR_SKIP_UNKNOWN_XML)) return true;
        const VyrExerListInfo* const info = type_.info.listInfo();
        return info && info->names ? lookUp(*info->names, name) != none : contentBeginsWith(decoder_, type_, name);
    }

    // Items that are encoded as nothing can't be counted in the document: the size constraint says how many there are.
    [[gnu::noinline]] void addEmptyItems()
    {
        const VyrExerListInfo* const info = type_.info.listInfo();
        if (!info || list_.count() >= info->leastCount) return;
        const EmptyContent nothing{scanner_};
        while (list_.count() < info->leastCount) {
            scanner_.charge(std::max<std::uint32_t>(type_.plan->stride, 16));
            ValueFrame{decoder_, item_, next()}.read();
        }
    }

    ValueFrame& frame_;
    Decoder& decoder_;
    xml::Scanner& scanner_;
    const Type& type_;
    const Type& item_;
    const VyrFieldEntry* field_; // where the items have an identifier
    const std::uint64_t limit_;
    const NestedStructure nested_;
    Frame part_;
    PlacedList list_;
};

void readList(ValueFrame& frame)
{
    if (frame.type.hasDefaultForEmpty && hasWords(frame.type) && takesDefault(frame)) return;
    frame.isRefused = !ListReader{frame}.read();
}

} // namespace

bool hasWords(const Type& list)
{
    const Info item = list.element->info;
    return list.info.is(VYR_EXER_LIST) ||
           (item.has(VYR_EXER_BARE_ITEM) && (item.is(VYR_EXER_USE_NUMBER) || item.has(VYR_EXER_TEXT)));
}

} // namespace vyr::exer::decode

using vyr::exer::decode::readList;

void _vyr_dex_unbnd_seqof(VyrExerDecFrame* frame) { readList(*frame); }
void _vyr_dex_normal_link_sof(VyrExerDecFrame* frame) { readList(*frame); }
void _vyr_dex_link_seqof(VyrExerDecFrame* frame) { readList(*frame); }
[[gnu::alias("_vyr_dex_link_seqof")]] void _vyr_dex_dlink_seqof(VyrExerDecFrame* frame);

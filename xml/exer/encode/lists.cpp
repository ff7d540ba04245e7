// SET OF and SEQUENCE OF in all forms: items as elements, as a LIST (X.693 27), or as ANY-ATTRIBUTES (18).
#include <array>

#include "xml/exer/encode/element.hpp"
#include "xml/text/type_names.hpp"

namespace vyr::exer::encode {
namespace {

// How many elements a list may have.
std::uint64_t limitOf(const ValueFrame& list)
{
    const VyrTypeEntry& entry = *list.type.entry;
    if (checksSize(list)) return static_cast<std::uint64_t>(entry.bound);
    return list.type.plan->form == Form::varying ? roomInPlace(entry) : UINT64_MAX;
}

// Empty: the items have no element around them.
std::string_view itemElementName(const ValueFrame& list)
{
    const Type& item = *list.type.element;
    if (item.lacksElement) return {};
    const bool areTagged = list.info().has(VYR_EXER_TAGGED_ITEMS), isBare = item.info.has(VYR_EXER_BARE_ITEM);
    const bool hasOwnName = item.info.has(VYR_EXER_OWN_NAME);
    if (!list.type.itemName.empty() && !(areTagged && isBare)) return hasOwnName ? item.name : list.type.itemName;
    if ((!areTagged || isBare) && item.plan->family != Family::null) return {};
    return item.name;
}

// Bare items that are character data would run together.
bool isTextItem(const Type& item)
{
    const Family family = item.plan->family;
    return (family == Family::boolean || family == Family::enumerated) &&
           (item.info.namesAreText() || item.info.is(VYR_EXER_USE_NUMBER));
}

class ItemWriter
{
public:
    explicit ItemWriter(ValueFrame& list) : list_{list}, out_{list.encoder.out}, item_{*list.type.element}
    {
        const Info info = list.info();
        const bool isList = info.is(VYR_EXER_LIST), holdsQNames = info.has(VYR_EXER_HOLDS_QNAMES);
        const bool areAttributes = info.is(VYR_EXER_ANY_ATTRIBUTES) && list.stands(inAttribute);
        context_ = isListElement | (list.context & (inAttribute | inMixedContent)) | (isList ? inList : 0u) |
                   (areAttributes ? isAnyAttribute : 0u);
        isText_ = isList || holdsQNames || list.stands(inAttribute);
        if (!isText_) name_ = itemElementName(list);
        if (item_.hasNameAttribute && name_.data() == item_.name.data()) takeProgramsName();
        isSpaced_ = isList || (!isText_ && name_.empty() && isTextItem(item_));

        const bool hasLines = mayBreakLines(list) && !holdsQNames && !list.stands(inAttribute);
        const bool isBare = item_.info.has(VYR_EXER_BARE_ITEM) && item_.plan->family != Family::choice;
        startsLines_ = hasLines && !isList && info.has(VYR_EXER_TAGGED_ITEMS) && !isBare;
        fillsLines_ = hasLines && !startsLines_;
        endsLine_ = hasLines && (isList || !list.name.empty());
    }

    void writeAll()
    {
        Encoder& encoder = list_.encoder;
        const std::uint64_t limit = limitOf(list_);
        const bool isCounted = list_.type.plan->links == Links::none;
        if (isCounted && list_.value().length() > limit) encoder.fail(Row::sizeExceeded, list_.value().length());
        const Elements elements{list_.value()};
        if (elements.missing()) encoder.fail(Row::nullInInput);

        const std::uint32_t indent = out_.indent;
        if (fillsLines_) out_.beginOwnLines();
        Frame part{encoder.world, VYR_FRAME_ELEMENT};
        const VyrTypeEntry& entry = *list_.type.entry;
        part.enter(entry.subKind ? &encoder.world.walkTable->fields[entry.subKind - 1] : nullptr, 0, *item_.entry);
        std::uint64_t count = 0;
        for (auto element = elements.begin(); element != elements.end(); ++element) {
            if (++count > limit) {
                const OutsideParts outside{part};
                encoder.fail(Row::sizeExceeded, elements.count());
            }
            if (count > 1 && (fillsLines_ || isSpaced_)) separate();
            part.enterNextElement();
            write(element.place());
        }
        out_.indent = indent;
        if (endsLine_) out_.newLine();
    }

private:
    [[gnu::noinline]] void takeProgramsName()
    {
        const auto text = typeAttribute(list_.encoder.world, *item_.entry, TypeAttribute::elementName);
        if (item_.info.has(VYR_EXER_OWN_NAME) || !text || !*text) return;
        name_ = reinterpret_cast<const char*>(*text);
        paddedName_ = {};
        if (name_.size() < nameRoom) name_ = {paddedName_.data(), name_.copy(paddedName_.data(), nameRoom)};
    }

    void separate()
    {
        if (fillsLines_ && out_.column() >= out_.lineLimit())
            out_.newLine();
        else if (isSpaced_)
            out_.put(' ');
    }

    void write(const std::uint8_t* place)
    {
        ValueFrame frame{list_, item_, place, context_};
        if (isText_) {
            const std::size_t before = out_.written();
            writeContent(frame);
            if (context_ & inList && out_.written() == before) list_.encoder.fail(Row::exerEmptyListItem);
            return;
        }
        frame.name = name_;
        frame.embedded = list_.embedded;
        list_.hasChildElements |= writeElement(frame, startsLines_);
    }

    ValueFrame& list_;
    XmlWriter& out_;
    const Type& item_;
    std::string_view name_;
    std::array<char, nameRoom> paddedName_;
    unsigned context_;
    bool isText_, isSpaced_;
    bool startsLines_; // each item on a line of its own
    bool fillsLines_;  // as many as fit
    bool endsLine_;
};

} // namespace
} // namespace vyr::exer::encode

using namespace vyr::exer::encode;

void _vyr_eex_unbnd_seqof(VyrExerEncFrame* frame) { ItemWriter{*frame}.writeAll(); }
void _vyr_eex_link_seqof(VyrExerEncFrame* frame) { _vyr_eex_unbnd_seqof(frame); }
void _vyr_eex_dlink_seqof(VyrExerEncFrame* frame) { _vyr_eex_unbnd_seqof(frame); }

// CHOICE (X.690 8.13).
#include "ber/decode/capture.hpp"
#include "ber/decode/readers.hpp"
#include "ber/decode/tags.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/relations.hpp"
#include "core/call/frame.hpp"
#include "core/model/components.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber {
namespace {

class ChoiceReader
{
public:
    ChoiceReader(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* place)
        : decoder_{decoder},
          world_{decoder.world},
          type_{type},
          fields_{decoder.table.fields + type.index},
          nested_{world_, type.kind},
          target_{decoder, type, place},
          scope_{world_, type},
          part_{world_, VYR_FRAME_FIELD}
    {
    }

    // header: of the alternative.
    void read(Header header)
    {
        const unsigned number = findTag(decoder_.table.tags, type_.subKind, header.tag());
        if (number == 0) return readUnknown(header);
        const VyrFieldEntry& field = fields_[number - 1];
        const VyrTypeEntry& type = decoder_.table.types[field.type];
        if (isRemoved(field)) [[unlikely]] {
            const OutsideParts outside{part_};
            part_.name(&field, number);
            report(world_, Row::removedFieldValue);
            return decoder_.skip(header);
        }
        select(number);
        std::uint8_t* const place = target_.at() + type_.dataOffset;
        part_.enter(&field, number, type);
        decoder_.value(type, header, place);
        noteComponent(world_, field, type, decoder_.block.handle, static_cast<std::uint32_t>(place - decoder_.block.at));
    }

private:
    void select(unsigned number) { storeUnsigned(world_, target_.at(), type_.lenWidth, number, Row::sizeTooLong); }

    [[gnu::cold]] void readUnknown(Header header)
    {
        if (const VyrFieldEntry* const holder = unknownHolder(decoder_.table, type_)) return keep(*holder, header);
        const OutsideParts outside{part_};
        if (!(type_.flags & VYR_TYPE_EXTENSIBLE) || isBeforeAdditions(header))
            report(world_, Row::tagNotRecognized, Detail::tag(header.tag()));
        decoder_.skip(header);
    }

    // Under strict rules: newer versions add alternatives with greater tags only.
    bool isBeforeAdditions(Header header) const
    {
        if (!decoder_.has(STRICT_ENCODING_DECODING_RULES) || type_.count == 0) return false;
        const VyrFieldEntry& last = fields_[type_.count - 1];
        constexpr unsigned number = 0x3FFF;
        return last.flags & VYR_FIELD_ADDITION &&
               (header.tag() & number) < (outermostTag(decoder_.table, decoder_.table.types[last.type]) & number);
    }

    // The last alternative holds the tag of the unknown one and its whole encoding.
    void keep(const VyrFieldEntry& holder, Header header)
    {
        select(type_.count);
        const VyrTypeEntry& type = decoder_.table.types[holder.type];
        const VyrFieldEntry* const parts = decoder_.table.fields + type.index;
        const VyrTypeEntry& encodingType = decoder_.table.types[parts[1].type];
        part_.enter(&holder, type_.count, type);
        const Encoding encoding = keepElement(decoder_, header);
        if (decoder_.trace) decoder_.traceKept(encodingType, header, encoding.handle, encoding.length);

        const Target held{decoder_, type, target_.at() + type_.dataOffset};
        storeUnsigned(world_, held.at() + parts[0].offset, decoder_.table.types[parts[0].type].lenWidth, header.tag());
        std::uint8_t* const kept = held.at() + parts[1].offset;
        storeUnsigned(world_, kept, encodingType.lenWidth, encoding.length, Row::sizeTooLong);
        store<void*>(kept + encodingType.dataOffset, encoding.handle);
    }

    Decoder& decoder_;
    VyrGlobal& world_;
    const VyrTypeEntry& type_;
    const VyrFieldEntry* const fields_;
    const NestedValue nested_;
    const Target target_;
    const RelationScope scope_;
    Frame part_;
};

} // namespace

void readChoice(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const auto read = [&](Header alternative) { ChoiceReader{decoder, type, place}.read(alternative); };
    if (decoder.table.tags[type.tagIndex] == 0) return read(header);
    decoder.inside(header, read);
}

} // namespace vyr::ber

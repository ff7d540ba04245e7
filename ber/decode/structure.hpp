// What SEQUENCE and SET have in common: components in their places, DEFAULT values, additions of newer versions.
#pragma once

#include <cstdint>
#include <optional>

#include "ber/decode/readers.hpp"
#include "coder/decode/kept_additions.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/relations.hpp"
#include "core/call/frame.hpp"
#include "core/model/components.hpp"
#include "core/model/defaults.hpp"
#include "core/table/fields.hpp"
#include "vyr/values.h"

namespace vyr::ber {

class StructureReader
{
public:
    // value: where it lies.
    StructureReader(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* value)
        : decoder_{decoder},
          world_{decoder.world},
          type_{type},
          fields_{decoder.table.fields + type.index},
          value_{value},
          nested_{world_, type.kind},
          contents_{decoder.input, constructedLength(decoder, header)},
          part_{world_, VYR_FRAME_FIELD}
    {
    }

protected:
    // Components have numbers from 1 on, as in the lookup lists.
    const VyrFieldEntry& field(unsigned number) const { return fields_[number - 1]; }
    const VyrTypeEntry& typeOf(const VyrFieldEntry& field) const { return decoder_.table.types[field.type]; }
    bool belongTogether(unsigned a, unsigned b) const // members of a group of additions that stand side by side
    {
        constexpr unsigned marks = VYR_FIELD_GROUP | VYR_FIELD_ADDITION;
        return ((field(a).flags ^ field(b).flags) & marks) == 0;
    }
    bool isExtensible() const { return (type_.flags & VYR_TYPE_EXTENSIBLE) != 0; }

    // The header of the next element.
    bool next(Header& header)
    {
        if (decoder_.input.readPlain(header)) return true;
        if (contents_.isRead()) return false;
        const OutsideParts outside{part_};
        return contents_.next(header);
    }

    void component(unsigned number, Header header)
    {
        const VyrFieldEntry& field = this->field(number);
        if (isSpecial(field)) return specialComponent(field, number, header);
        const VyrTypeEntry& type = typeOf(field);
        part_.enter(&field, number, type);
        decoder_.value(type, header, value_ + field.offset);
    }

    void report(Row row, unsigned number)
    {
        const OutsideParts outside{part_};
        part_.name(&field(number), number);
        vyr::report(world_, row, number);
    }

    // An element that belongs to no component. Additions of newer versions are kept where there is a place for them.
    void refuse(Header header);
    void skip(Header header);
    void addUnknown(unsigned holder, Header header);

    // For a component that has not come. The value can't tell that: a linked list that came empty is NULL too.
    void fillDefault(unsigned number)
    {
        if (defaultSlot(decoder_.table, field(number))) setDefault(world_, decoder_.table, field(number), value_);
    }

    // When all contents have been read.
    void finishUnknown()
    {
        if (unknown_) [[unlikely]]
            unknown_->finish();
    }

    Decoder& decoder_;
    VyrGlobal& world_;
    const VyrTypeEntry& type_;
    const VyrFieldEntry* const fields_;
    std::uint8_t* const value_;

private:
    const NestedValue nested_;

protected:
    Contents contents_;
    Frame part_;

private:
    static std::int32_t constructedLength(Decoder& decoder, Header header)
    {
        if (!header.constructed()) [[unlikely]]
            raise(decoder.world, Row::constructedExpected);
        return header.length();
    }

    void specialComponent(const VyrFieldEntry& field, unsigned number, Header header);
    void markPresent(const VyrFieldEntry& field)
    {
        if (field.presenceBit < 0) return;
        setPresenceBit(value_, static_cast<unsigned>(field.presenceBit), type_.lenWidth);
    }

    std::optional<KeptAdditions> unknown_;
};

template <class Reader>
[[gnu::noinline]] void readInPlace(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* value)
{
    Reader{decoder, type, header, value}.read();
}

// Reads a value with one of the readers above. Most lie in place and hold nothing that other components refer to.
template <class Reader>
void readStructure(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (!Target::needsBlock(type, place) && !RelationScope::isNeeded(type)) [[likely]]
        return readInPlace<Reader>(decoder, type, header, place);
    const Target target{decoder, type, place};
    const RelationScope scope{decoder.world, type};
    readInPlace<Reader>(decoder, type, header, target.at());
}

} // namespace vyr::ber

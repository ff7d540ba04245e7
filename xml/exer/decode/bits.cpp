// BIT STRING: as "0" and "1", or by the names of the bits that are set, which are empty elements or, with TEXT, words.
#include <algorithm>

#include "coder/decode/placed_string.hpp"
#include "core/table/constraint_nodes.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/type_names.hpp"

namespace vyr::dex {
namespace {

class BitsReader
{
public:
    explicit BitsReader(ValueFrame& frame)
        : frame_{frame},
          decoder_{frame.decoder},
          scanner_{decoder_.scanner},
          type_{*frame.type.plan},
          names_{frame.type.info.namedValues()},
          limit_{limitOf(frame)},
          bits_{decoder_.octets}
    {
    }

    void read()
    {
        bits_.clear();
        scanner_.skipSpace();
        const bool hasWords = names_ && frame_.type.info.namesAreText();
        if (scanner_.isStartTag() && !hasWords)
            readElements();
        else if (hasWords && !scanner_.is('0') && !scanner_.is('1'))
            readWords();
        else
            readDigits();

        // Trailing zeros may be left out where bits have names (X.680 22.7).
        if (hasNamedBits())
            count_ = std::max(count_, std::min(sizeBounds(*decoder_.world.walkTable, *type_.entry).lower, limit_));
        placeString(decoder_.builder, type_, frame_.place, count_, [&](std::uint8_t* data) {
            const auto size = static_cast<std::size_t>(octetsOf(Unit::bit, count_));
            std::fill(std::copy_n(bits_.data(), std::min(size, bits_.size()), data), data + size, std::uint8_t{0});
        });
        decoder_.requireEndOfValue();
    }

private:
    bool hasNamedBits() const { return type_.entry->index != 0; }

    void set(std::uint64_t index, unsigned bits)
    {
        if (index >= Collected::workingRoom(decoder_.world))
            scanner_.fail(Row::outputBufferTooSmall, decoder_.world.block->budgets.memoryLimit);
        const auto octet = static_cast<std::size_t>(index);
        if (octet >= bits_.size()) {
            const std::size_t more = octet + 1 - bits_.size();
            clearShort(bits_.extend(more), more);
        }
        bits_.data()[octet] |= static_cast<std::uint8_t>(bits);
    }

    // Bits beyond the limit are dropped where that loses nothing, or where the type is extensible.
    void setCount(std::uint64_t count, bool losesBits)
    {
        if (losesBits && !type_.isExtensible) scanner_.fail(Row::sizeOfString, count);
        count_ = std::min(count, limit_);
    }

    void readDigits()
    {
        std::uint64_t count = 0;
        bool losesOnes = false;
        unsigned octet = 0; // the bits since the last full one
        const auto flush = [&](std::uint64_t first) {
            const unsigned fitting = first + 8 <= limit_ ? 0xFF : first < limit_ ? 0xFF00 >> (limit_ - first) & 0xFF : 0;
            losesOnes |= (octet & ~fitting) != 0;
            if (octet & fitting) set(first / 8, octet & fitting);
            octet = 0;
        };
        const auto add = [&](unsigned digit) {
            octet = octet << 1 | (digit & 1);
            if (++count % 8 == 0) flush(count - 8);
        };
        while (scanner_.is('0') || scanner_.is('1')) {
            add(scanner_.character());
            const std::string_view ahead = scanner_.ahead();
            std::size_t taken = 0;
            for (; taken < ahead.size() && (ahead[taken] | 1) == '1'; ++taken) add(static_cast<unsigned>(ahead[taken]));
            scanner_.pass(taken);
            scanner_.nextAscii();
            if (!frame_.has(isItem)) scanner_.skipSpace();
        }
        octet <<= 8 - count % 8;
        flush(count - count % 8);
        setCount(count, losesOnes || (count > limit_ && !hasNamedBits()));
    }

    void setNamed(const xml::Text& name)
    {
        const std::optional<std::uint64_t> position = exer::valueNamed(names_, name.text);
        if (!position) scanner_.fail(Row::exerNamedValueUnknown, name, xml::NameCheck::noColon);
        if (*position < limit_) set(*position / 8, 0x80 >> *position % 8);
        count_ = std::max(count_, std::min<std::uint64_t>(*position, INT64_MAX - 1) + 1);
    }

    void readElements()
    {
        if (!names_) scanner_.fail(Row::exerNamedValueForbidden, ownOrXmlTypeName(decoder_.world, *type_.entry));
        for (; scanner_.isStartTag(); scanner_.skipSpace()) {
            setNamed(scanner_.tag().name);
            decoder_.passEmptyElement();
        }
        setCount(count_, count_ > limit_);
    }

    void readWords()
    {
        while (scanner_.isCharacter()) {
            setNamed(readToken(frame_, true));
            if (frame_.has(isItem)) break;
            scanner_.skipSpace();
        }
        setCount(count_, count_ > limit_);
    }

    ValueFrame& frame_;
    Decoder& decoder_;
    xml::Scanner& scanner_;
    const TypePlan& type_;
    const VyrExerNamedValues* const names_;
    const std::uint64_t limit_;
    Scratch& bits_; // up to the last one that is set
    std::uint64_t count_ = 0;
};

} // namespace
} // namespace vyr::dex

void _vyr_dex_unbnd_bit(VyrExerDecFrame* frame)
{
    if (!vyr::dex::takesDefault(*frame)) vyr::dex::BitsReader{*frame}.read();
}

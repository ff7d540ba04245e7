// BIT STRING: as "0" and "1", or by the names of the bits that are set, which are empty elements or, with TEXT, words.
#include <algorithm>

#include "coder/decode/placed_string.hpp"
#include "core/table/constraint_nodes.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/digit_reading.hpp"
#include "xml/text/type_names.hpp"

namespace vyr::exer::decode {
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
        placeString(decoder_.builder, type_, frame_.place, count_, [this](std::uint8_t* data) {
            const auto size = static_cast<std::size_t>(octetsOf(Unit::bit, count_));
            const std::size_t known = std::min(size, bits_.size());
            copyShort(data, bits_.data(), known);
            if (known != size) std::memset(data + known, 0, size - known);
        });
        decoder_.requireEndOfValue();
    }

private:
    bool hasNamedBits() const { return type_.entry->index != 0; }

    void set(std::uint64_t index, unsigned bits)
    {
        if (index >= Collected::workingRoom(decoder_.world))
            scanner_.fail(Row::outputBufferTooSmall, decoder_.world.block->budgets.memoryLimit);
        *reach(static_cast<std::size_t>(index), 1) |= static_cast<std::uint8_t>(bits);
    }

    // The place of count octets from an index on. Those that are added before it, and the first of them, are 0.
    std::uint8_t* reach(std::size_t index, std::size_t count)
    {
        const std::size_t size = bits_.size();
        if (index + count > size) bits_.extend(index + count - size);
        if (index > size) std::memset(bits_.data() + size, 0, index - size);
        if (index >= size) bits_.data()[index] = 0;
        return bits_.data() + index;
    }

    // Bits beyond the limit are dropped where that loses nothing, or where the type is extensible.
    void setCount(std::uint64_t count, bool losesBits)
    {
        if (losesBits && !type_.isExtensible) scanner_.fail(Row::sizeOfString, count);
        count_ = std::min(count, limit_);
    }

    // Digits go into the value a run at a time. Only those after a run that ends inside an octet, or beyond the limit, go
    // singly.
    void readDigits()
    {
        const std::uint64_t room = std::min(limit_, 8 * Collected::workingRoom(decoder_.world));
        std::uint64_t count = 0;
        bool losesOnes = false;
        while (scanner_.is('0') || scanner_.is('1')) {
            Octets digits = scanner_.atHand();
            digits = digits.first(runLength(digits, binaryDigits));
            const std::size_t length = digits.size();
            for (; !digits.empty() && (count % 8 != 0 || count + digits.size() > room); digits = digits.subspan(1), ++count) {
                if (digits[0] == '0') continue;
                count < limit_ ? set(count / 8, 0x80 >> count % 8) : void(losesOnes = true);
            }
            if (!digits.empty()) packBits(digits, reach(static_cast<std::size_t>(count / 8), (digits.size() + 7) / 8));
            count += digits.size();
            scanner_.pass(length - 1);
            scanner_.nextAscii();
            if (!frame_.has(isItem)) scanner_.skipSpace();
        }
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
    Scratch& bits_; // at least up to the last one that is set
    std::uint64_t count_ = 0;
};

} // namespace
} // namespace vyr::exer::decode

void _vyr_dex_unbnd_bit(VyrExerDecFrame* frame)
{
    if (!vyr::exer::decode::takesDefault(*frame)) vyr::exer::decode::BitsReader{*frame}.read();
}

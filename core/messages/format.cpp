#include "core/messages/format.hpp"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdlib>
#include <string_view>
#include <utility>

#include "core/base/access.hpp"
#include "core/base/text_out.hpp"
#include "core/model/components.hpp"
#include "core/table/tag_lookup.hpp"
#include "vyr/flags.h"
#include "vyr/values.h"
#include "vyr/world_block.h"

namespace vyr {

InputPosition (*scannerPosition)(const void* scanner) = nullptr;

namespace {

constexpr std::string_view cutEnding = "....\n";
constexpr std::size_t shownOfLongText = 40;

struct Hex
{
    std::uint32_t number;
};
TextOut& operator<<(TextOut& out, Hex hex) { return out.number(hex.number, 16); }

// A message that grows part by part. A part is written whole or not at all; after the first that does not fit, the others are
// only measured.
class MessageText
{
public:
    MessageText(std::span<char> buffer, Letter letter, std::string_view text)
        : buffer_{buffer}, out_{buffer.first(buffer.size() - cutEnding.size())}
    {
        if (text.starts_with('0')) add(static_cast<char>(letter));
        add(text);
    }

    template <class... Pieces>
    void add(const Pieces&... pieces)
    {
        const std::size_t before = out_.size();
        (out_ << ... << pieces);
        length_ += out_.size() - before + out_.missing();
        if (!cut_ && !out_.cut()) return;
        out_.shorten(before);
        cut_ = true;
    }

    // Ends the text and returns the room that all of it takes.
    std::size_t finish()
    {
        TextOut{buffer_.subspan(out_.size())} << (cut_ ? cutEnding : ".\n");
        return length_ + cutEnding.size() + 1;
    }

    std::size_t room() const { return out_.room(); }

private:
    std::span<char> buffer_;
    TextOut out_;
    std::size_t length_ = 0;
    bool cut_ = false;
};

// ---- The detail ----

void addQuoted(MessageText& message, std::string_view text, std::size_t longest)
{
    if (text.size() <= longest) {
        message.add("'", text, "'");
    } else {
        message.add("'", text.substr(0, shownOfLongText), "...'");
    }
}

void addReal(MessageText& message, double number)
{
    char digits[330]; // the greatest double has 309 digits before the point
    const char* const end = std::to_chars(digits, digits + sizeof digits, number, std::chars_format::fixed, 6).ptr;
    message.add(std::string_view{digits, end});
}

void addTag(MessageText& message, std::string_view before, std::uint16_t tag, std::string_view after, std::uint32_t number = 0)
{
    static constexpr std::string_view classes[] = {"UNIVERSAL ", "APPLICATION ", "", "PRIVATE "};
    message.add(before, "[", classes[tag >> 14], std::max<std::uint32_t>(tagNumber(tag), number), after);
}

void addCharacter(MessageText& message, std::uint64_t character)
{
    if (character < 256 && (_vyrCharFlags[character] & VYR_CHAR_PRINTABLE)) {
        message.add("'", static_cast<char>(character), "'");
        return;
    }
    const auto octet = [&](int shift) { return static_cast<unsigned>(character >> shift & 0xFF); };
    message.add("{", octet(24), ",", octet(16), ",", octet(8), ",", octet(0), "}");
}

const VyrControlTable* tableOf(const VyrGlobal& world) { return world.walkTable ? world.walkTable : world.controlTable; }

// Constraints look at a duration as if it were a SEQUENCE, for which the table may have no names.
std::string_view partOfDuration(const VyrFrame& frame)
{
    static constexpr std::string_view parts[] = {"years", "months",  "weeks",   "days",
                                                 "hours", "minutes", "seconds", "fractional-part"};
    static constexpr std::string_view partsOfFraction[] = {"number-of-digits", "fractional-value"};
    const auto isTime = [](const VyrFrame* value) { return value && value->type && value->type->kind == VYR_KIND_TIME; };
    const auto part = static_cast<std::size_t>(frame.number - 1);
    if (isTime(&frame)) return part < std::size(parts) ? parts[part] : "";
    return isTime(frame.parent) && part < std::size(partsOfFraction) ? partsOfFraction[part] : "";
}

std::string_view nameOfField(const VyrGlobal& world, const VyrFrame& frame)
{
    if (frame.field)
        if (const std::string_view part = partOfDuration(frame); !part.empty()) return part;
    const VyrControlTable* const table = tableOf(world);
    const char* const name = frame.field && table ? fieldName(*table, *frame.field) : nullptr;
    return name ? name : std::string_view{};
}

void addNameOrNumber(MessageText& message, const VyrGlobal& world, std::int64_t number)
{
    const std::string_view name = world.frames ? nameOfField(world, *world.frames) : std::string_view{};
    if (name.empty()) {
        message.add("#", number);
    } else if (name.size() + 2 < messageRoom) {
        message.add(name);
    } else {
        message.add(name.substr(0, shownOfLongText), "...");
    }
}

void addDetail(MessageText& message, const VyrGlobal& world, std::uint32_t kind, const void* detail)
{
    switch (kind) {
        case VYR_DETAIL_NAME_OR_NUMBER: return addNameOrNumber(message, world, load<std::int64_t>(detail));
        case VYR_DETAIL_TAG: {
            const auto tags = load<std::array<std::uint16_t, 2>>(detail);
            // The OER decoder gives the whole number behind the tags.
            const bool isCut = tagNumber(tags[0]) == highestTagNumber;
            addTag(message, "", tags[0], "]", isCut ? load<std::uint32_t>(static_cast<const char*>(detail) + sizeof tags) : 0);
            if (tags[1] != 0) addTag(message, " (expected tag ", tags[1], "])");
            return;
        }
        case VYR_DETAIL_SIGNED: return message.add(load<std::int64_t>(detail));
        case VYR_DETAIL_UNSIGNED: return message.add(load<std::uint64_t>(detail));
        case VYR_DETAIL_REAL: return addReal(message, load<double>(detail));
        case VYR_DETAIL_TEXT:
        case VYR_DETAIL_TEXT_TOO: return addQuoted(message, static_cast<const char*>(detail), 127);
        case VYR_DETAIL_CHARACTER: return addCharacter(message, load<std::uint64_t>(detail));
    }
}

// ---- The path ----

bool isTop(const VyrFrame& frame) { return frame.kind == VYR_FRAME_TOP; }

std::string_view nameOfType(const VyrFrame& frame)
{
    if (!frame.type) return {};
    const bool named = frame.type->name && !(frame.type->flags & VYR_TYPE_NO_NAME);
    const char* const name = named ? name_of(frame.type->name) : vyr_typename(frame.type);
    return name ? name : std::string_view{};
}

// Whether a frame only passes its value on, with no component to name.
bool isMute(const VyrGlobal& world, const VyrFrame& frame) { return frame.number == 0 && nameOfField(world, frame).empty(); }

void addStep(MessageText& message, const VyrGlobal& world, const VyrFrame& frame)
{
    if (frame.kind == VYR_FRAME_FIELD && isMute(world, frame)) return;
    if (frame.kind == VYR_FRAME_PDU) {
        const bool numbered = world.decoding || (world.internalFlags & VYR_IF_NO_POSITION);
        if (numbered) message.add(" PDU #", frame.number);
        return;
    }
    const std::string_view what = frame.kind == VYR_FRAME_ELEMENT ? " element" : " field";
    const std::string_view name = nameOfField(world, frame);
    if (name.empty()) {
        message.add(what, " #", std::abs(std::int64_t{frame.number}));
    } else {
        message.add(what, " '", name, "'");
    }
}

// A frame stands for a value and names its current component. So the path to the failure begins outside the innermost frame,
// and a component's type is that of the next frame inwards.
void addPath(MessageText& message, const VyrGlobal& world, Row row)
{
    const VyrFrame* inner = world.frames;
    const VyrFrame* frame = inner && !isTop(*inner) ? inner->parent : inner;

    message.add("; check");
    if (row == Row::paddingNotZero) {
        message.add(" the data before");
    } else if (frame && !isTop(*frame) && frame->number < 0) {
        message.add(" the data after");
    }

    // At the top of a nested call the path goes on in the call around it.
    const VyrFrame* around = world.block ? world.block->outerFrames : nullptr;
    const auto passOn = [&](const VyrFrame* next) {
        return next && isTop(*next) && around && !isTop(*around) ? std::exchange(around, nullptr) : next;
    };
    for (frame = passOn(frame); frame && !isTop(*frame); inner = frame, frame = passOn(frame->parent)) {
        if (frame->kind != VYR_FRAME_PDU && isMute(world, *frame)) continue;
        addStep(message, world, *frame);
        if (const std::string_view type = nameOfType(*inner); !type.empty()) message.add(" (type: ", type, ")");
        message.add(" of");
    }

    message.add(" PDU #", frame && world.decoding && frame->number != 0 ? frame->number : world.pduNumber);
    const std::string_view type = inner ? nameOfType(*inner) : std::string_view{};
    if (!type.empty()) message.add(" '", type, "'");
}

// ---- The position ----

InputPosition positionOf(const VyrGlobal& world)
{
    const VyrWorldBlock& block = *world.block;
    const bool known = block.errorLine != 0 || block.errorColumn != 0;
    const bool scanning = world.encRules == VYR_EXER && world.decoding && block.exerScanner && scannerPosition;
    return known || !scanning ? InputPosition{block.errorLine, block.errorColumn} : scannerPosition(block.exerScanner);
}

void addPosition(MessageText& message, VyrGlobal& world)
{
    VyrWorldBlock* const block = world.block;
    if (!block) return;
    if (world.decoding && (world.internalFlags & VYR_IF_NO_POSITION)) {
        block->errorLine = block->errorColumn = 0;
        return;
    }
    const InputPosition position = positionOf(world);
    if (position.line == 0 && position.column == 0) return;
    if (world.pduNumber == 0) message.add("; check PDU");
    if (position.line != 0) {
        message.add(" at line ", position.line, " position ", position.column);
    } else {
        message.add(" at position ", position.column, " (0x", Hex{position.column}, ")");
    }
}

} // namespace

std::size_t formatMessage(std::span<char> buffer, VyrGlobal& world, Row row, const void* detail)
{
    const VyrMessageRow& entry = vyrErrMsgs[static_cast<int>(row)];
    MessageText message{buffer, world.decoding ? Letter::decoder : Letter::encoder, entry.text};
    if (detail) addDetail(message, world, entry.flags & VYR_MSG_DETAIL_MASK, detail);
    if (world.pduNumber != 0 && !(entry.flags & VYR_MSG_NO_PATH)) addPath(message, world, row);
    addPosition(message, world);
    return message.finish();
}

void formatApiMessage(std::span<char> buffer, Letter letter, Row row, const void* detail)
{
    const VyrMessageRow& entry = vyrErrMsgs[static_cast<int>(row)];
    MessageText message{buffer, letter, entry.text};
    if (detail) {
        switch (entry.flags & VYR_MSG_DETAIL_MASK) {
            case VYR_DETAIL_SIGNED: message.add(load<std::int64_t>(detail)); break;
            case VYR_DETAIL_REAL: addReal(message, load<double>(detail)); break;
            case VYR_DETAIL_TEXT: addQuoted(message, static_cast<const char*>(detail), message.room() - 2); break;
        }
    }
    message.finish();
}

} // namespace vyr

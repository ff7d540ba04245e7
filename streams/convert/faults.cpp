/*
 * Turns the failures of a conversion into a message in world.errMsg and a return code.
 * reportConversion serves faults that the conversion finds itself, and returns to its caller.
 * failConversion is the error routine for the memory manager's rows: it picks text and code
 * through replyOf and leaves by unwind, so it never returns. Both drop an earlier extended message
 * before they write.
 */
#include "streams/convert/faults.hpp"

#include <algorithm>
#include <string_view>

#include "core/base/access.hpp"
#include "core/base/errors.hpp"
#include "core/base/text_out.hpp"

namespace vyr {
namespace {

// By ConversionFault.
constexpr struct
{
    std::string_view text;
    int code;
} replies[] = {
    {"Out of memory", VYR_RC_OUT_OF_MEMORY},
    {"Output buffer too small", VYR_RC_BUFFER_TOO_SMALL},
    {"Invalid sequence of octets in the input buffer", VYR_RC_INVALID_ENCODING},
    {"Failed to allocate memory due to too small 'vyrblock' value", VYR_RC_SERIOUS_ERROR},
    {"Unknown data format was requested", VYR_RC_BAD_REPRESENTATION},
};

// The manager's rows that get a code and wording of their own here. withPosition adds the input
// position after the text and its detail.
constexpr struct ManagerReply
{
    Row row;
    int code;
    bool withPosition;
    std::string_view text; // a detail that is a text follows
} managerReplies[] = {
    {Row::outputBufferTooSmall, VYR_RC_BUFFER_TOO_SMALL, true, "Output buffer too small"},
    {Row::outOfMemory, VYR_RC_OUT_OF_MEMORY, true, "Out of memory"},
    {Row::endOfInput, VYR_RC_INPUT_TOO_SHORT, true, "Unexpected end of input buffer reached"},
    {Row::zeroBytesRequested, VYR_RC_SERIOUS_ERROR, true, "Zero bytes of memory requested"},
    {Row::blockTooLarge, VYR_RC_SERIOUS_ERROR, true, "Failed to allocate memory due to too small 'vyrblock' value"},
    {Row::endOfInputFile, VYR_RC_BEYOND_INPUT_FILE, true, "Unexpected end of input file detected: "},
    {Row::unknownMemoryObject, VYR_RC_SERIOUS_ERROR, false, "Unrecognized memory object"},
    {Row::inputFileNotOpened, VYR_RC_NO_INPUT_DATA, false, "Can not open input file: "},
    {Row::stackTooSmall, VYR_RC_SERIOUS_ERROR, false, "Undefined memory-management error"},
    {Row::stackInconsistent, VYR_RC_SERIOUS_ERROR, false, "Undefined memory-management error"},
};

// Any other row has its own text, without the number in front of it.
ManagerReply replyOf(int row)
{
    // Returns a copy of the entry. Rows that aren't listed fall through to their text in
    // vyrErrMsgs.
    const auto known = std::ranges::find(managerReplies, static_cast<Row>(row), &ManagerReply::row);
    if (known != std::end(managerReplies)) return *known;
    // Only the length of this sample matters: the first 7 characters of the text are cut off. A
    // text shorter than that would make substr throw. Row::noMessage marks the reply as taken from
    // the general table.
    constexpr std::string_view number = "0087S: ";
    return {Row::noMessage, VYR_RC_SERIOUS_ERROR, false, std::string_view{vyrErrMsgs[row].text}.substr(number.size())};
}

} // namespace

int reportConversion(VyrGlobal& world, ConversionFault fault, std::uint64_t position)
{
    // The enumerator is the index, without a check of its range, so replies has to keep the order
    // of ConversionFault.
    const auto& reply = replies[static_cast<int>(fault)];
    free_ext_errMsg(&world);
    TextOut out{world.errMsg};
    out << reply.text;
    // An unknown form is found before anything is read, so it has no position. Others read like
    // "Output buffer too small.  Input position 0."
    if (fault != ConversionFault::unknownForm) out << ".  Input position " << position;
    out << ".\n";
    return reply.code;
}

int failConversion(VyrGlobal* world, int row, const void* detail)
{
    const ManagerReply is = replyOf(row);
    const std::uint32_t kind = vyrErrMsgs[row].flags & VYR_MSG_DETAIL_MASK;

    free_ext_errMsg(world);
    TextOut out{world->errMsg};
    out << is.text;
    // A text detail goes after any reply, which is why some texts above end in a colon. A number
    // is added only to texts from the general table, as the wordings above leave no place for one;
    // a missing number shows as 0.
    if (kind == VYR_DETAIL_TEXT && detail)
        out << static_cast<const char*>(detail);
    else if (is.row == Row::noMessage && (kind == VYR_DETAIL_SIGNED || kind == VYR_DETAIL_UNSIGNED))
        out << (detail ? load<std::int64_t>(detail) : 0);
    if (is.withPosition) out << " at input position " << world->octetCount;
    out << ".\n";
    // Carries the code to the enclosing attempt or runCall; nothing after it runs.
    unwind(is.code);
}

} // namespace vyr

// UTCTime and GeneralizedTime that are held as numbers (X.680 46 and 47).
#include "values/time/clock_time.hpp"
#include "xml/exer/decode/text.hpp"

using namespace vyr;
using namespace vyr::exer::decode;

void _vyr_dex_utc_time(VyrExerDecFrame* frame)
{
    if (takesDefault(*frame)) return;
    constexpr std::size_t longest = 64;
    Decoder& decoder = frame->decoder;
    decoder.scanner.skipSpace();
    // One character more than allowed is asked for, so that a text of 65 is noticed as too long
    // and not cut to a valid one of 64.
    std::string_view text = readAsciiWord(decoder, longest + 1);
    if (text.size() > longest) decoder.scanner.fail(Row::timeTextTooLong, longest);

    VyrTimeStruct time;
    // takeTime moves the view past what it has read, so anything left over is an error.
    if (!takeTime(text, timeTypeOfStruct(frame->type.entry()), time) || !text.empty()) decoder.fail(frame->type);
    if (const auto fault = findFieldFault(fieldsOf(time)); fault && !decoder.has(NOCONSTRAIN))
        decoder.scanner.fail(fault->row, fault->value);
    decoder.requireEndOfValue();

    // The value gets its place only after all tests have passed.
    const Target target{decoder.builder, *frame->type.plan, frame->place};
    store<VyrTimeStruct>(target.at(), time);
}

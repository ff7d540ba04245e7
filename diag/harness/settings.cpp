/*
 * Keeps the harness's settings in one global object and fills it from texts of keywords separated
 * by colons. A text comes from a direct call, from program arguments or from the environment; the
 * entry functions first reset older choices, each in its own way, and then run a Parser that looks
 * the items up in the keywords table. The same table gives the default steps and the flag names
 * that FlagsText prints. Once VYR_TEST_FINAL is set, vyrSetTestFlags and vyrParseEnvironment
 * change nothing more, while vyrParseString still does.
 */
#include "diag/harness/settings.hpp"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <string_view>

#include "core/base/text_out.hpp"

namespace vyr::harness {

constinit Settings settings;

namespace {

// What a keyword acts on.
enum Effect : std::uint8_t
{
    step = 0x1,
    encoder = 0x2,
    decoder = 0x4,
    coders = encoder | decoder,
    inverse = 0x8, // the keyword clears its coder flag, and NO in front sets it
    checks = 0x10
};

struct Keyword
{
    std::string_view name;
    unsigned effect;
    // Zero in rows without a coder flag; FlagsText passes over these, as no flags match it.
    std::uint32_t coderFlag;
    std::uint32_t value; // a step code, or test flags
};

// The order decides what an abbreviation means, and vyrParseString returns a row's number.
constexpr Keyword keywords[] = {
    {"BER", step, 0, 0},
    {"IBER", step, 0, 1},
    {"DER", step, 0, 2},
    {"PER", step, 0, 3},
    {"UPER", step, 0, 4},
    {"XER", step, 0, 5},
    {"CXER", step, 0, 6},
    {"CER", step, 0, 7},
    {"EXER", step, 0, 8},
    {"OER", step, 0, 10},
    {"ALT", checks, 0, VYR_TEST_BRIEF},
    {"TRACE", checks | coders, DEBUGPDU, VYR_TEST_TRACE},
    {"PPDU", checks, 0, VYR_TEST_PRINT},
    {"COPY", checks, 0, VYR_TEST_COPY},
    {"CC", checks | encoder | inverse, NOCONSTRAIN, VYR_TEST_CONSTRAINTS},
    {"BUF", checks, 0, VYR_TEST_BUFFERS},
    {"BUFFER_PROVIDED", coders, BUFFER_PROVIDED},
    {"RESTRAIN", coders, RESTRAIN},
    {"STRICT_PER_ENCODING_OF_DEFAULT_VALUES", encoder, STRICT_PER_ENCODING_OF_DEFAULT_VALUES},
    {"COMPACT_XER_ENCODING", encoder, COMPACT_XER_ENCODING},
    {"_XML_DECLARATION", encoder | inverse, NO_XML_DECLARATION},
    {"VYR_RELAXED", decoder, VYR_RELAXED},
    {"TRAPPING", coders | inverse, TRAPPING},
    {"STRICT_CONSTRAINT_CHECKING", coders, STRICT_CONSTRAINT_CHECKING},
    {"DEFAULT_ALIGN", checks | encoder, 0, VYR_TEST_BUFFERS},
    {"IGNORE_PDU_TAG", decoder, IGNORE_PDU_TAG},
    {"DETERMINE_ENC_LENGTH", encoder, DETERMINE_ENC_LENGTH},
    {"VYR_AUTO_ENCODE_WITHOUT_CHECKING_CONSTRAINT", encoder, VYR_AUTO_ENCODE_WITHOUT_CHECKING_CONSTRAINT},
    {"OBJECT_HANDLE", decoder, OBJECT_HANDLE},
    {"DONT_FREE_ENCODED", decoder, DONT_FREE_ENCODED},
    {"DONT_DO_ENCODED", decoder, DONT_DO_ENCODED},
    {"DONT_DO_DECODED", decoder, DONT_DO_DECODED},
    {"SMART_POINTER", decoder, SMART_POINTER},
    {"DEFINITE", encoder, DEFINITE},
    {"INDEFINITE", encoder, INDEFINITE},
    {"FRONT_ALIGN", checks | encoder, FRONT_ALIGN, VYR_TEST_BUFFERS},
    {"BACK_ALIGN", checks | encoder, BACK_ALIGN, VYR_TEST_BUFFERS},
    {"DEFER", coders | inverse, DEFER},
    {"IGNORE_DEFER_DECODING", coders, IGNORE_DEFER_DECODING},
    {"CONSTRAIN", checks | coders | inverse, NOCONSTRAIN},
    {"AUTOMATIC_ENCDEC", coders, AUTOMATIC_ENCDEC},
    {"DEBUGPDU", checks | coders, DEBUGPDU, VYR_TEST_TRACE},
    {"COMPRESS", checks | coders, COMPRESS, VYR_TEST_ONLY_COMPRESSED},
    {"STRICT_ENCODING_DECODING_RULES", coders, STRICT_ENCODING_DECODING_RULES},
    {"ASN1CHOP", checks, 0, VYR_TEST_CHOP},
    {"#T", checks, 0, defaultChecks},
};

// Whether a text begins with another, whatever the case of their letters.
bool beginsWith(std::string_view text, std::string_view start)
{
    const auto capital = [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; };
    // The substr is clipped to the text, so a text shorter than start compares unequal.
    return std::ranges::equal(text.substr(0, start.size()), start, {}, capital, capital);
}

bool takePrefix(std::string_view& text, std::string_view prefix)
{
    if (!beginsWith(text, prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

// Also adjusts the flags that would contradict the changed one.
void changeCoderFlag(std::uint32_t& flags, std::uint32_t flag, bool set)
{
    flags = set ? flags | flag : flags & ~flag;
    // TRAPPING and VYR_TRAP_ACCESS_VIOLATIONS exclude each other: setting one clears the other,
    // and clearing TRAPPING sets the other.
    if (flag == TRAPPING) flags = set ? flags & ~VYR_TRAP_ACCESS_VIOLATIONS : flags | VYR_TRAP_ACCESS_VIOLATIONS;
    if (flag == VYR_RELAXED && set) flags &= ~STRICT_ENCODING_DECODING_RULES;
}

// Reads one text from left to right. "BER:NOTRACE:3" adds step 0, clears the trace flags of the
// checks and of both coders, and selects run 3.
class Parser
{
public:
    // The row of the last keyword that is no step, or 0.
    int parse(std::string_view text)
    {
        while (!text.empty()) {
            const std::string_view item = text.substr(0, text.find(':'));
            // Removes the colon as well; the minimum covers the last item, which has none.
            text.remove_prefix(std::min(item.size() + 1, text.size()));
            if (item.empty()) continue;
            item[0] >= '0' && item[0] <= '9' ? takeNumber(item) : takeKeyword(item);
        }
        return lastRow_;
    }

private:
    void takeNumber(std::string_view item)
    {
        int number = std::numeric_limits<int>::max(); // stays when the digits are too many
        // Parsing stops at the first character that is no digit, so 12ab counts as 12.
        std::from_chars(item.data(), item.data() + item.size(), number);
        (awaitsChopCount_ ? settings.chopCount : settings.selectedRun) = number;
        awaitsChopCount_ = false;
    }

    void takeKeyword(std::string_view item)
    {
        const bool keepsDefaults = takePrefix(item, "+");
        // Taken after the plus sign, so "+NOTRACE" is understood and "NO+TRACE" is not.
        // NO_XML_DECLARATION is also split here, which is why its row begins with an underscore.
        const bool negated = takePrefix(item, "NO");
        // The item may be any beginning of a name, and the first row that fits wins: "C" means
        // CXER, and "CO" means COPY rather than CONSTRAIN or COMPRESS. Unknown items are ignored.
        const auto keyword = std::ranges::find_if(keywords, [&](const Keyword& row) { return beginsWith(row.name, item); });
        if (keyword == std::end(keywords)) return;
        if (keyword->effect & step) return settings.addStep(static_cast<std::int32_t>(keyword->value));

        lastRow_ = static_cast<int>(keyword - keywords);
        // The first keyword that is no step replaces the default checks, and one with a plus sign
        // adds to them. The mark goes in both cases, so later keywords only add or remove their
        // own.
        if (settings.has(VYR_TEST_DEFAULTS)) settings.testFlags &= ~(VYR_TEST_DEFAULTS | (keepsDefaults ? 0 : defaultChecks));
        if (keyword->effect & checks) {
            settings.testFlags = negated ? settings.testFlags & ~keyword->value : settings.testFlags | keyword->value;
            // After "ASN1CHOP" the next number is the chop count; without it, a number selects the
            // run.
            if (!negated) awaitsChopCount_ = keyword->value == VYR_TEST_CHOP;
        }
        // RESTRAIN sets its flag and NORESTRAIN clears it. For an inverse row it is the other way
        // round: CC clears NOCONSTRAIN, and NOCC sets it.
        const bool set = negated == ((keyword->effect & inverse) != 0);
        if (keyword->effect & encoder) changeCoderFlag(settings.encodingFlags, keyword->coderFlag, set);
        if (keyword->effect & decoder) changeCoderFlag(settings.decodingFlags, keyword->coderFlag, set);
    }

    // Row 0 is a step and is never stored here, so 0 is free to mean that no such keyword came.
    int lastRow_ = 0;
    bool awaitsChopCount_ = false;
};

} // namespace

void Settings::addStep(std::int32_t code)
{
    // A negative count marks steps of an earlier text, which the first new step replaces.
    stepCount = std::max(stepCount, 0);
    // Steps beyond the limit are dropped without notice. The end mark goes behind the last step,
    // so the array needs one place more than maxSteps.
    if (stepCount >= maxSteps) return;
    steps[stepCount++] = code;
    steps[stepCount] = endOfSteps;
}

void Settings::addDefaultSteps()
{
    for (const Keyword& keyword : keywords) {
        if (keyword.effect & step) addStep(static_cast<std::int32_t>(keyword.value));
    }
}

const char* rulesName(std::uint32_t rules)
{
    // Indexed by the number of the rules. Number 4 has no name here, and it and numbers from 10 on
    // give the fallback.
    constexpr const char* names[] = {"BER", "PER ALIGNED", "PER UNALIGNED", "DER",  nullptr,
                                     "XER", "CXER",        "CER",           "EXER", "OER"};
    return rules < std::size(names) && names[rules] ? names[rules] : "UNKNOWN RULE";
}

// Of two keywords for one flag, the later row names it.
FlagsText::FlagsText(std::uint32_t flags)
{
    TextOut text{room_};
    for (auto keyword = std::rbegin(keywords); keyword != std::rend(keywords); ++keyword) {
        if (!(flags & keyword->coderFlag)) continue;
        // Cleared once named, so a flag appears only once: DEBUGPDU is shown under that name and
        // not as TRACE.
        flags &= ~keyword->coderFlag;
        text << (text.text().empty() ? "" : "+") << (keyword->effect & inverse ? "NO" : "") << keyword->name;
    }
    if (text.text().empty()) text << "NO FLAGS"; // some flags have no keyword
}

} // namespace vyr::harness

using namespace vyr::harness;

const int vyrEncoderDecoderType = 0;

int vyrParseString(const char* text) { return text ? Parser{}.parse(text) : 0; }

int vyrSetTestFlags(const char* text)
{
    if (settings.has(VYR_TEST_FINAL)) return 0;
    // Keeps the old steps unless the text names new ones. A count of 3 becomes -3; "COPY" leaves
    // it so and the 3 steps return below, while "DER" starts again at 0 and ends with 1.
    settings.stepCount = -settings.stepCount;
    settings.testFlags = defaultTestFlags;
    const int row = vyrParseString(text);
    settings.stepCount = std::abs(settings.stepCount);
    return row != 0;
}

int vyrSetTestFlagsEx(int argc, char** argv)
{
    settings.stepCount = 0;
    settings.testFlags = defaultTestFlags;
    int highestRow = 0;
    for (int i = 1; argv && i < argc; ++i) highestRow = std::max(highestRow, vyrParseString(argv[i]));
    // Arguments that name only steps give row 0, so the environment can still replace them.
    if (highestRow != 0) settings.testFlags |= VYR_TEST_FINAL;
    return highestRow;
}

int vyrParseEnvironment()
{
    const char* const text = settings.has(VYR_TEST_FINAL) ? nullptr : std::getenv("VYR_TEST_RULES");
    if (!text) return 0;
    settings.stepCount = 0;
    // VYR_TEST_FINAL is set here too, so the next vyrTest doesn't parse the variable again. If the
    // text names no step, the count stays 0 and vyrTest adds the default steps.
    settings.testFlags = defaultTestFlags | VYR_TEST_FINAL;
    return vyrParseString(text) != 0;
}

std::uint32_t vyrGetTestEnv(int* run, int* stepCount, VyrTestEnv** record)
{
    // These point into the live settings, so a change made through the record takes effect; run
    // and stepCount are handed out as copies. Being static, the record stays valid after the
    // return.
    static VyrTestEnv pointers{settings.steps.data(), &settings.encodingFlags, &settings.decodingFlags,
                               &settings.extraFlags,  &settings.chopCount,     &settings.quiet};
    if (run) *run = settings.selectedRun;
    if (stepCount) *stepCount = settings.stepCount;
    if (record) *record = &pointers;
    return settings.testFlags;
}

/*
 * Checks how ISO 8601 texts are compared part by part, written in canonical form into a buffer of
 * fixed size, examined for what is not canonical, and how a duration loses its zero parts. Mostly
 * a table of texts drives one function, and a failing row prints its text. Findings come back
 * through the error routine of the world, so a listener collects them in the order of their
 * arrival.
 */
#include "values/time/iso_time.hpp"

#include <gtest/gtest.h>

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/errors.hpp"
#include "values/time/iso_parts.hpp"

namespace vyr::test {
namespace {

// Nothing is converted before comparing: 2024-060 is the 29th of February (31 + 29 = 60) and
// 12:00Z is the same moment as 13:00+01, yet both pairs differ. Spelling without meaning is
// ignored, such as a plus before the year or a comma for the stop. A text that cannot be read
// still equals itself.
TEST(IsoTime, ValuesAreTheSameWhenTheirPartsAre)
{
    const struct
    {
        const char* a;
        const char* b;
        bool same;
    } cases[] = {
        {"nonsense", "nonsense", true},
        {"nonsense", "2024", false},
        {"2024-13", "2024-13-01", false},
        {"+2024", "2024", true},
        {"2024", "2025", false},
        {"2024", "-2024", false},
        {"2024", "2024-01", false},
        {"2024-01", "2024-W01", false},
        {"2024-060", "2024-02-29", false},
        {"20C", "2000", false},
        {"12:00Z", "13:00+01", false},
        {"12:00Z", "12:00+00", false},
        {"12:00+00", "12:00-00:00", true},
        {"12:00+01", "12:00+01:00", true},
        {"12:00+01", "12:00-01", false},
        {"12:00", "12:00Z", false},
        {"12:00,5", "12:00.5", true},
        {"12:00.5", "12:00.50", false},
        {"12:00.5", "12:00.05", false},
        {"24:00", "00:00", false},
        {"P1M", "P0Y1M", true},
        {"P1M", "PT1M", false},
        {"P1W", "P7D", false},
        {"PT1.5H", "PT1,5H", true},
        {"PT1.5H", "PT1H0.5M", false},
        {"PT0S", "P0Y", false},
        {"10:00+01/11:00", "10:00+01:00/11:00+01", true},
        {"10:00+01/11:00", "10:00+01/11:00-01", false},
        {"10:00+01/11:00", "10:00/11:00", false},
        {"2024/P1Y0M", "+2024/P1Y0M", true},
        {"2024/P1Y", "2024/P2Y", false},
        {"2024/P1Y", "P1Y/2024", false},
        {"R5/P1Y", "R5/P1Y0M", false},
        {"R5/P1Y", "R6/P1Y", false},
        {"R/P1Y", "P1Y", false},
    };
    for (const auto& [a, b, same] : cases) {
        // Both orders are asked, since the answer must not depend on which text comes first.
        EXPECT_EQ(sameTime(a, b), same) << a << " " << b;
        EXPECT_EQ(sameTime(b, a), same) << b << " " << a;
    }
}

TEST(IsoTime, CanonicalTextsKeepWithinTheirRoom)
{
    VyrGlobal world{};
    world.encRules = VYR_DER;
    std::array<char, 256> room;
    const auto canonical = [&](std::string_view text) {
        TextOut out{room};
        return writeCanonicalTime(world, text, out) ? std::string{out.text()} : "none";
    };
    // Four changes at once: the plus goes, the comma becomes a stop, +01:00 becomes +01, and P0Y1M
    // loses its zero years.
    EXPECT_EQ(canonical("+2024-01-01T10:00,5+01:00/P0Y1M"), "2024-01-01T10:00.5+01/P1M");
    EXPECT_EQ(canonical("R5/10:00-01/11:00-01"), "R5/10:00-01/11:00");
    EXPECT_EQ(canonical("T10"), "none");
    EXPECT_EQ(canonical("2024-13"), "none");
    // A room of 256 holds 255 characters of text: 3 + 252 fit, 3 + 253 do not.
    EXPECT_EQ(canonical("12." + std::string(252, '0')), "12." + std::string(252, '0'));
    EXPECT_EQ(canonical("12." + std::string(253, '0')), "none");
    EXPECT_EQ(canonical("12." + std::string(5000, '0')), "none");
}

// Derives from the world so that the error routine, a lambda that can capture nothing, gets back
// to its own text by casting the world pointer it receives.
struct Listener : VyrGlobal
{
    Listener() : VyrGlobal{}
    {
        errorRoutine = [](VyrGlobal* world, int row, const void* detail) {
            static_cast<Listener*>(world)->heard +=
                static_cast<Row>(row) == Row::timeOutOfRange ? "no time;" : static_cast<const char*>(detail) + std::string{";"};
            return 0;
        };
    }
    std::string heard;
};

TEST(IsoTime, TellsWhatIsNotCanonical)
{
    const std::string sign = "full stops should be used as decimal signs;";
    const std::string minutes =
        "the minutes digits for all time difference components that are an integral number of hours shall be removed;";
    const std::string zeros =
        "all zero time components except the least significant time component of the duration value should have been removed;";
    const std::string difference =
        "the time difference component of the end point should be removed if it is the same as the time difference component "
        "of "
        "start point;";
    // Findings are listed in the order in which they are told. In 10,5+01:00/11,5+01 the sign is
    // told once for two commas, and the differences count as the same although their spelling
    // differs.
    const struct
    {
        const char* text;
        std::string findings;
    } cases[] = {
        {"2024-02-29T10:00:00.5+01:30", ""},
        {"P0Y", ""},
        {"P1YT0.5S", ""},
        {"10:00+01/11:00", ""},
        {"10:00+01/11:00+02", ""},
        {"10:00Z/11:00Z", ""},
        {"10:00,5", sign},
        {"10:00+01:00", minutes},
        {"10:00+01:00/11:00+02:00", minutes + minutes},
        {"P1Y0M1D", zeros},
        {"R5/2024/PT0H1S", zeros},
        {"10:00+01/11:00+01", difference},
        {"10,5+01:00/11,5+01", sign + minutes + difference},
        {"2024-13", "no time;"},
        {"T10", "no time;"},
        {"", "no time;"},
        {"10:00+01:00x", "no time;" + minutes},
    };
    for (const auto& [text, findings] : cases) {
        Listener world;
        checkCanonicalTime(world, text);
        EXPECT_EQ(world.heard, findings) << text;
    }
}

TEST(IsoTime, ADurationKeepsItsLastPartWhenZerosGo)
{
    const auto partsWithoutZeros = [](std::string_view text) {
        VyrDuration duration;
        EXPECT_TRUE(take(text, duration));
        return withoutZeros(duration).flags;
    };
    // The zero days stay because they come last, while the zero years go. Likewise 0.5 hours stay
    // with their fraction, and a lone P0W stays whole.
    EXPECT_EQ(partsWithoutZeros("P0Y1M0D"), VYR_DURATION_MONTHS | VYR_DURATION_DAYS);
    EXPECT_EQ(partsWithoutZeros("P0YT0.5H"), VYR_DURATION_HOURS | VYR_DURATION_FRACTION);
    EXPECT_EQ(partsWithoutZeros("P0W"), VYR_DURATION_WEEKS);
}

} // namespace
} // namespace vyr::test

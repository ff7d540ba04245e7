// The settings of the test harness, and the keywords that change them. vyr/test_harness.h explains them.
#pragma once

#include <array>
#include <cstdint>

#include "vyr/flags.h"
#include "vyr/test_harness.h"

namespace vyr::harness {

constexpr std::uint32_t defaultChecks = VYR_TEST_TRACE | VYR_TEST_PRINT | VYR_TEST_COPY | VYR_TEST_CONSTRAINTS;
constexpr std::uint32_t defaultTestFlags = VYR_TEST_DEFAULTS | defaultChecks;
constexpr std::uint32_t defaultCoderFlags = COMPRESS | VYR_TRAP_ACCESS_VIOLATIONS | AUTOMATIC_ENCDEC | DEBUGPDU;

struct Step
{
    std::uint32_t rules;
    std::uint32_t encodingFlags;
};

// By step code.
constexpr Step stepTable[] = {
    {VYR_BER, DEFINITE}, {VYR_BER, INDEFINITE}, {VYR_DER}, {VYR_PER_ALIGNED},    {VYR_PER_UNALIGNED},
    {VYR_XER, DEFINITE}, {VYR_CXER, DEFINITE},  {VYR_CER}, {VYR_EXER, DEFINITE}, {255}, // no rules have step code 9
    {VYR_OER},
};

struct Settings
{
    static constexpr int maxSteps = 22;
    static constexpr std::int32_t endOfSteps = 255;

    std::uint32_t testFlags = defaultTestFlags;
    std::uint32_t encodingFlags = defaultCoderFlags;
    std::uint32_t decodingFlags = defaultCoderFlags;
    std::uint32_t extraFlags = 0;
    std::int32_t chopCount = 35;
    std::int32_t quiet = 0;
    int selectedRun = 0;
    int stepCount = 0; // negative while a text is parsed whose first step is to replace the list
    std::array<std::int32_t, maxSteps + 1> steps{};

    bool has(std::uint32_t testFlag) const { return (testFlags & testFlag) != 0; }
    void addStep(std::int32_t code); // ignored when the list is full
    void addDefaultSteps();
};

extern constinit Settings settings;

const char* rulesName(std::uint32_t rules);

// Encoding or decoding flags by their keywords: "DEBUGPDU+AUTOMATIC_ENCDEC+NOTRAPPING".
class FlagsText
{
public:
    explicit FlagsText(std::uint32_t flags);
    const char* get() const { return room_.data(); }

private:
    std::array<char, 640> room_{};
};

} // namespace vyr::harness

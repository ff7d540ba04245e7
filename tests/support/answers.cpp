/*
 * Decodes octets and turns the outcome into text, so that two decodes can be compared as strings.
 * answersToDamaged runs answer on cut and altered copies of one input, and isAmidFilling spares it
 * positions inside long repetition.
 */
#include "tests/support/answers.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <tuple>

namespace vyr::test {

bool isAmidFilling(const Octets& input, std::size_t i)
{
    // From i - 8 to i + 7, each octet must equal the one two places on, so a run of one octet or
    // of two in turn passes. With i = 8 that reads up to index 17 and needs 18 octets.
    constexpr std::size_t margin = 8;
    return i >= margin && i + margin + 2 <= input.size() &&
           std::equal(&input[i - margin], &input[i + margin], &input[i - margin + 2]);
}

std::string answer(World& world, int pdu, const Octets& input, std::uint32_t rules)
{
    Octets octets = input; // of exactly this size, so that reading on is noticed
    if (octets.empty()) octets.reserve(1);
    VyrBuf buffer{static_cast<std::uint32_t>(input.size()), octets.data()};
    void* value = nullptr;
    int decoded = pdu;
    vyrSetEncodingRules(&world, rules);
    const auto words = [&] { return std::tuple{world.decFlags, world.encRules, world.block->state, world.block->nestedCall}; };
    const auto before = words();
    const int code = vyrDecode(&world, &decoded, &buffer, &value);
    EXPECT_EQ(words(), before) << "the call left the world changed";
    if (code != 0) {
        EXPECT_EQ(value, nullptr) << "a decode that failed left a value";
        EXPECT_FALSE(world.message().empty());
        return std::to_string(code) + " " + world.message();
    }

    VyrBuf encoding{};
    // DER gives a value a single encoding, so values decoded from different BER forms come out as
    // the same text.
    vyrSetEncodingRules(&world, VYR_DER);
    vyrSetEncodingFlags(&world, NOCONSTRAIN | DEFER | AUTOMATIC_ENCDEC);
    const int encoded = vyrEncode(&world, decoded, value, &encoding);
    const std::string text = encoded == 0 ? testing::PrintToString(Octets(encoding.value, encoding.length))
                                          : "a value that can't be encoded: " + world.message();
    vyrFreeBuf(&world, encoding.value);
    EXPECT_EQ(vyrFreePDU(&world, decoded, value), 0);
    return text;
}

std::vector<std::string> answersToDamaged(World& world, int pdu, const Octets& input)
{
    std::vector<std::string> answers;
    for (std::size_t i = 0; i < input.size(); ++i) {
        if (isAmidFilling(input, i)) continue;
        answers.push_back(answer(world, pdu, Octets(input.data(), i)));
        const std::uint8_t octet = input[i];
        for (const int other : {0x00, 0x7F, 0x80, 0x84, 0xFF, octet ^ 0x20, octet + 1, octet - 1}) {
            Octets damaged = input;
            // The cast wraps: 0xFF + 1 becomes 0x00, and 0x00 - 1 becomes 0xFF.
            damaged[i] = static_cast<std::uint8_t>(other);
            answers.push_back(answer(world, pdu, damaged));
        }
    }
    return answers;
}

} // namespace vyr::test

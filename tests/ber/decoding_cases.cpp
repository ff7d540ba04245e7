#include "tests/ber/decoding_cases.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <tuple>

namespace vyr::test {
namespace {

// Long strings are one or two octets over and over. Damage does the same anywhere among them.
bool isAmidFilling(const Octets& input, std::size_t i)
{
    constexpr std::size_t margin = 8;
    return i >= margin && i + margin + 2 <= input.size() &&
           std::equal(&input[i - margin], &input[i + margin], &input[i - margin + 2]);
}

} // namespace

std::string answer(World& world, int pdu, const Octets& input)
{
    Octets octets = input; // of exactly this size, so that reading on is noticed
    if (octets.empty()) octets.reserve(1);
    VyrBuf buffer{static_cast<std::uint32_t>(input.size()), octets.data()};
    void* value = nullptr;
    int decoded = pdu;
    vyrSetEncodingRules(&world, VYR_BER);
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
            damaged[i] = static_cast<std::uint8_t>(other);
            answers.push_back(answer(world, pdu, damaged));
        }
    }
    return answers;
}

void DecodingCases::run(std::uint32_t flags, const std::function<void(World&)>& setUp) const
{
    std::vector<std::vector<std::string>> answers;
    TableBuilder& table = const_cast<TableBuilder&>(types);
    inAnyMemory([&] {
        if (testing::Test::HasFailure()) return; // would only be repeated
        World world(table, vyrLinkBer, vyrLinkBerReal, vyrLinkDer, vyrLinkCer);
        if (setUp) setUp(world);
        vyrSetDecodingFlags(&world, flags);
        for (const Refusal& one : refusals_) {
            SCOPED_TRACE(one.what);
            EXPECT_THAT(answer(world, one.pdu, one.input), testing::StartsWith(std::to_string(one.code) + " " + one.message));
        }
        const bool isFirst = answers.empty();
        for (std::size_t i = 0; i < cases_.size(); ++i) {
            const Case& one = cases_[i];
            SCOPED_TRACE(one.what);
            EXPECT_EQ(answer(world, one.pdu, one.input), testing::PrintToString(one.der));
            const std::vector<std::string> damaged = answersToDamaged(world, one.pdu, one.input);
            if (isFirst) {
                answers.resize(cases_.size());
                answers[i] = damaged;
            } else {
                EXPECT_EQ(damaged, answers[i]);
            }
        }
    });
}

} // namespace vyr::test

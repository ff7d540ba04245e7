/*
 * Plays the stored inputs through a new World in each memory set-up that inAnyMemory brings,
 * refusals before cases. A refusal must answer with its code and message, a case with its DER.
 * What damaged inputs yield in the first pass is kept in answers, and later passes must yield the
 * same.
 */
#include "tests/ber/decoding_cases.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace vyr::test {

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
            const testing::ScopedTrace trace{one.line.file, one.line.number, one.what};
            EXPECT_THAT(answer(world, one.pdu, one.input), testing::StartsWith(std::to_string(one.code) + " " + one.message));
        }
        // Asked before the loop, because the resize for the first case would make empty() false
        // for the rest of the same pass.
        const bool isFirst = answers.empty();
        for (std::size_t i = 0; i < cases_.size(); ++i) {
            const Case& one = cases_[i];
            const testing::ScopedTrace trace{one.line.file, one.line.number, one.what};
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

/*
 * Encodes the collected values in four ways, compares the octets with the expected ones, and then
 * lets the decoder read those same octets. For each way, run first has the encoder supply the
 * memory, then has intoBuffer repeat the encoding in buffers of chosen sizes, and then tries the
 * values that must be refused. Decoding comes last in the same world. All this is repeated by
 * inAnyMemory, and the answers to damaged input from the first round are the measure for later
 * ones.
 */
#include "tests/ber/encoding_cases.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <set>

#include "tests/ber/decoding_cases.hpp"

namespace vyr::test {
namespace {

struct Way
{
    const char* name;
    std::uint32_t rules;
    std::uint32_t flags;
    // Points to the member of Expected that holds the octets for this way.
    std::string Expected::*octets;
    // Taken instead when that member is empty. The BER ways have none, so an empty text there
    // stands for an empty encoding.
    std::string Expected::*otherwise;
};

constexpr Way ways[] = {
    {"BER, definite", VYR_BER, DEFINITE, &Expected::definite, nullptr},
    {"BER, indefinite", VYR_BER, INDEFINITE, &Expected::indefinite, nullptr},
    {"DER", VYR_DER, 0, &Expected::der, &Expected::definite},
    {"CER", VYR_CER, 0, &Expected::cer, &Expected::indefinite},
};

// With an empty buffer the encoder supplies the memory, and the caller has to free it. A failure
// comes back as empty octets that carry code and message, so that a failed comparison can show the
// reason.
Octets encode(World& world, int pdu, const void* value, VyrBuf& buffer)
{
    const int code = vyrEncode(&world, pdu, value, &buffer);
    if (code == 0) return Octets(buffer.value, buffer.length);
    Octets none;
    none.failure = "code " + std::to_string(code) + ": " + world.message();
    return none;
}

// The caller's buffer takes the encoding at either end. The encoder stores whole words, but none beyond the buffer.
void intoBuffer(World& world, int pdu, const void* value, const Octets& octets, std::uint32_t flags)
{
    constexpr std::size_t guard = 8;
    constexpr std::uint8_t untouched = 0xA5;
    for (const std::uint32_t align : {FRONT_ALIGN, BACK_ALIGN, 0}) {
        SCOPED_TRACE("into a buffer, alignment " + std::to_string(align));
        vyrSetEncodingFlags(&world, flags | align);
        VyrBuf buffer{};
        // The spare room lies below, at and above a word of eight octets. For 4 octets and 5 more,
        // room has 8 + 9 + 8 = 25 octets and the buffer is the middle 9.
        for (const std::size_t more : {0, 5, 7, 8, 15}) {
            Octets room(guard + octets.size() + more + guard, untouched);
            std::uint8_t* const start = room.data() + guard;
            // Set anew each time, because encoding changes both members: value may come back as
            // start + more.
            buffer = {static_cast<std::uint32_t>(octets.size() + more), start};
            EXPECT_EQ(encode(world, pdu, value, buffer), octets);
            EXPECT_TRUE(buffer.value == start || buffer.value == start + more);
            EXPECT_THAT(std::vector(room.begin(), room.begin() + guard), testing::Each(untouched));
            EXPECT_THAT(std::vector(room.end() - guard, room.end()), testing::Each(untouched));
        }

        Octets full(octets.size(), 0);
        buffer = {static_cast<std::uint32_t>(full.size()), full.data()};
        EXPECT_EQ(encode(world, pdu, value, buffer), octets);
        // An empty encoding has no smaller buffer: 0 - 1 would wrap round to a huge length.
        if (octets.empty()) continue;
        buffer = {static_cast<std::uint32_t>(full.size() - 1), full.data()};
        EXPECT_EQ(vyrEncode(&world, pdu, value, &buffer), VYR_RC_BUFFER_TOO_SMALL);
        EXPECT_EQ(buffer.length, 0u);
    }
}

} // namespace

void EncodingCases::run(std::uint32_t flags, const std::function<void(World&)>& setUp)
{
    types.flags(VYR_TABLE_PDU_BEFORE_TAG);
    // Lives outside the lambda, so that it outlasts the world of each round.
    std::vector<std::vector<std::string>> firstAnswers;
    inAnyMemory([&] {
        if (testing::Test::HasFailure()) return; // would only be repeated
        World world(types, vyrLinkBer, vyrLinkBerReal, vyrLinkDer, vyrLinkCer);
        if (setUp) setUp(world);
        for (const Way& way : ways) {
            SCOPED_TRACE(way.name);
            vyrSetEncodingRules(&world, way.rules);
            for (const Case& one : cases_) {
                const testing::ScopedTrace trace{one.line.file, one.line.number, one.what};
                // An empty DER or CER text means that it equals the definite or indefinite one.
                const bool differs = !(one.expected.*way.octets).empty();
                const Octets octets = hex(one.expected.*(differs || !way.otherwise ? way.octets : way.otherwise));
                vyrSetEncodingFlags(&world, flags | way.flags);
                VyrBuf buffer{};
                EXPECT_EQ(encode(world, one.pdu, one.value.get(), buffer), octets);
                vyrFreeBuf(&world, buffer.value);
                intoBuffer(world, one.pdu, one.value.get(), octets, flags | way.flags);
            }
            for (const Refusal& one : refusals_) {
                // A refusal for VYR_BER is tried twice, with definite and with indefinite lengths.
                if (one.rules >= 0 && one.rules != static_cast<int>(way.rules)) continue;
                const testing::ScopedTrace trace{one.line.file, one.line.number, one.what};
                vyrSetEncodingFlags(&world, flags | way.flags);
                VyrBuf buffer{};
                EXPECT_EQ(vyrEncode(&world, one.pdu, one.value.get(), &buffer), one.code);
                EXPECT_THAT(world.message(), testing::HasSubstr(one.message));
                // A refusal must leave nothing behind that the caller would have to free.
                EXPECT_EQ(buffer.value, nullptr);
                EXPECT_EQ(buffer.length, 0u);
            }
        }

        // The decoder gets the same octets, whole and damaged.
        vyrSetInternalFlags(&world, VYR_API_FREE_BOUND_ENCODINGS);
        vyrSetDecodingFlags(&world, flags & NOCONSTRAIN);
        std::vector<std::vector<std::string>> answers;
        for (const Case& one : cases_) {
            const testing::ScopedTrace trace{one.line.file, one.line.number, one.what};
            // ANY in place can't be decoded, and one in nodes may hold several encodings.
            const auto kind = world.controlTable->types[world.controlTable->pduMap[one.pdu - 1]].kind;
            if (kind == VYR_KIND_ANY_VARYING || kind == VYR_KIND_ANY_LINK) continue;
            const Expected& expected = one.expected;
            // Whichever encoding is decoded, the answer has to be the DER octets as text.
            const std::string der = testing::PrintToString(hex(expected.der.empty() ? expected.definite : expected.der));
            // The set drops equal encodings, so each is decoded once, and its sorted order is the
            // same in each round.
            for (const std::string& digits : std::set{expected.definite, expected.indefinite, expected.der, expected.cer}) {
                if (digits.empty()) continue;
                EXPECT_EQ(answer(world, one.pdu, hex(digits)), der);
                answers.push_back(answersToDamaged(world, one.pdu, hex(digits)));
            }
        }
        // The first round is compared with itself, and later ones must give the same answers in
        // the same order.
        if (firstAnswers.empty()) firstAnswers = answers;
        EXPECT_EQ(answers, firstAnswers);
    });
}

} // namespace vyr::test

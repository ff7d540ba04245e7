// Values of every kind, in every form, there and back.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/table/kind.hpp"
#include "tests/ber/decoding_cases.hpp"
#include "tests/support/all_kinds.hpp"

namespace vyr::test {
namespace {

struct Way
{
    const char* name;
    std::uint32_t rules;
    std::uint32_t flags;
};

constexpr Way ways[] = {
    {"BER, definite", VYR_BER, DEFINITE},
    {"BER, indefinite", VYR_BER, INDEFINITE},
    {"DER", VYR_DER, 0},
    {"CER", VYR_CER, 0},
};

constexpr const Way& der = ways[2];

Octets encode(World& world, const Way& way, int pdu, const void* value)
{
    vyrSetEncodingFlags(&world, way.flags | AUTOMATIC_ENCDEC | DEFER);
    vyrSetEncodingRules(&world, way.rules);
    VyrBuf buffer{};
    const int code = vyrEncode(&world, pdu, value, &buffer);
    Octets octets(buffer.value, buffer.length);
    if (code != 0) octets.failure = std::to_string(code) + " " + world.message();
    vyrFreeBuf(&world, buffer.value);
    return octets;
}

// The type, or that of the elements in a SET OF.
const VyrTypeEntry& innerType(TableBuilder& types, const KindSample& sample)
{
    const VyrTypeEntry& type = types.entry(sample.type);
    return kindInfo(type).isList() ? types.table().types[type.index] : type;
}

// ANY in place can't be decoded, and there is no PER here.
bool isDecodable(const VyrTypeEntry& type)
{
    const bool isForPer = type.kind == VYR_KIND_CONTAINING && type.bound == VYR_PER_UNALIGNED;
    return type.kind != VYR_KIND_ANY_VARYING && !isForPer;
}

class BerRoundTrips : public testing::Test
{
protected:
    BerRoundTrips() : kinds_{cases_.types} { cases_.types.flags(VYR_TABLE_AUTO_OPEN_TYPES); }

    DecodingCases cases_;
    const AllKinds kinds_;
};

TEST_F(BerRoundTrips, giveTheSameValue)
{
    TableBuilder& types = cases_.types;
    int count = 0;
    inAnyMemory([&] {
        World world(types, vyrLinkBer, vyrLinkBerReal, vyrLinkDer, vyrLinkCer);
        for (const Way& way : ways) {
            SCOPED_TRACE(way.name);
            vyrSetDecodingFlags(&world, IGNORE_DEFER_DECODING | (way.rules == VYR_DER ? IGNORE_PDU_TAG : 0));
            for (const KindSample& sample : kinds_.samples()) {
                SCOPED_TRACE(sample.name);
                const VyrTypeEntry& type = innerType(types, sample);
                if (!isDecodable(type)) continue;
                Octets octets = encode(world, way, sample.pdu, sample.value);
                if (!octets.failure.empty()) continue; // such as a local time in DER
                VyrBuf input{static_cast<std::uint32_t>(octets.size()), octets.data()};
                void* value = nullptr;
                int pdu = sample.pdu;
                ASSERT_EQ(vyrDecode(&world, &pdu, &input, &value), 0) << world.message() << testing::PrintToString(octets);
                // What an open type holds may be encoded on one side only.
                const bool isComparable = kindInfo(type).family != Family::openType;
                EXPECT_TRUE(!isComparable || vyrCmpValue(&world, pdu, sample.value, value) == 0)
                    << testing::PrintToString(octets);
                EXPECT_EQ(encode(world, der, pdu, value), encode(world, der, pdu, sample.value));
                EXPECT_EQ(vyrFreePDU(&world, pdu, value), 0);
                ++count;
            }
        }
    });
    EXPECT_GT(count, 2000);
}

// Each octet changed, and the end missing: DecodingCases does that.
TEST_F(BerRoundTrips, endCleanlyWhenDamaged)
{
    {
        World world(cases_.types, vyrLinkBer, vyrLinkBerReal, vyrLinkDer, vyrLinkCer);
        for (const KindSample& sample : kinds_.samples()) {
            if (!isDecodable(innerType(cases_.types, sample))) continue;
            const Octets canonical = encode(world, der, sample.pdu, sample.value);
            if (!canonical.failure.empty()) continue;
            for (const Way& way : {ways[0], ways[1]})
                cases_.add(sample.name + ", " + way.name, sample.pdu, encode(world, way, sample.pdu, sample.value), canonical);
        }
    }
    const auto setUp = [](World& world) { vyrSetInternalFlags(&world, VYR_API_FREE_BOUND_ENCODINGS); };
    cases_.run(0, setUp);
    cases_.run(VYR_PRINT_MESSAGES, setUp); // the decoder goes on after most messages
}

} // namespace
} // namespace vyr::test

// Strings whose data lie in a file that the application has marked.
#include <gmock/gmock.h>

#include <cstdio>
#include <fstream>

#include "tests/support/for_all_rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

class MarkedFiles : public UnderRules
{
};

// The rules that can't read them say so: an empty string, or nothing, would be another value.
TEST_P(MarkedFiles, AreEncodedOrRefused)
{
    using Bytes = Counted<std::uint8_t>;
    const std::string file = testing::TempDir() + "/string_under_" + rules().name;
    std::ofstream{file} << "1234";
    TableBuilder t;
    for (const Type& type : {t.octetString(), t.bitString(), t.utf8String(), t.ia5String(), t.objectIdentifier(), t.integer()})
        t.requirePdu(type.named("Held").with(VYR_TYPE_OBJECT_HANDLE).as<Bytes>());
    World world{t, linkOf(rules(), t)};
    vyrSetEncodingFlags(&world, rules().flags);

    std::uint8_t octets[] = {'1', '2', '3', '4'};
    void* const object = vyrMarkObj(&world, VYR_FILE, const_cast<char*>(file.c_str()));
    for (int pdu = 1; pdu <= world.controlTable->pduCount; ++pdu) {
        SCOPED_TRACE(pdu);
        const Octets expected = world.encode(rules().number, Bytes{4, octets}, pdu);
        ASSERT_EQ(world.code(), 0) << world.message();
        const Octets encoding = world.encode(rules().number, Bytes{4, static_cast<std::uint8_t*>(object)}, pdu);
        if (world.code() == 0)
            EXPECT_EQ(encoding, expected);
        else
            EXPECT_EQ(world.code(), VYR_RC_BAD_REPRESENTATION) << world.message();
    }
    std::remove(file.c_str());
}

INSTANTIATE_TEST_SUITE_P(, MarkedFiles, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

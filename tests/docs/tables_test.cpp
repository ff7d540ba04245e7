// The hand-written table of docs/tables.md works under all rules. The octets are worked out by hand from the standards.
#include <gmock/gmock.h>

#include <algorithm>
#include <functional>

#include "tests/docs/weather_world.hpp"

namespace vyr::test {
namespace {

using testing::HasSubstr;

Octets text(std::string_view characters) { return {characters.data(), characters.size()}; }

TEST(WeatherTable, givesTheOctetsOfTheStandards)
{
    const Octets definite = hex("30 1A 13 04 45444448 0A 01 02 81 01 12 30 09 02 01 FE 02 01 04 02 01 07 82 01 50");
    const Octets xml = text(
        "<Report><station>EDDH</station><sky><rain/></sky><wind><knots>18</knots></wind><temperatures><Celsius>-2</Celsius>"
        "<Celsius>4</Celsius><Celsius>7</Celsius></temperatures><humidity>80</humidity></Report>");
    const std::pair<std::uint32_t, Octets> cases[] = {
        {VYR_BER, definite},
        {VYR_DER, definite},
        {VYR_CER, hex("30 80 13 04 45444448 0A 01 02 81 01 12 30 80 02 01 FE 02 01 04 02 01 07 00 00 82 01 50 00 00")},
        {VYR_PER_ALIGNED, hex("EC 45444448 A2 22 58 5E 61 01 01 A0")},
        {VYR_PER_UNALIGNED, hex("EE 2C 48 92 28 88 96 17 98 40 40 68 00")},
        {VYR_OER, hex("E0 04 45444448 02 81 12 01 03 FE 04 07 02 07 80 01 50")},
        {VYR_XER, xml},
        {VYR_CXER, xml},
        {VYR_EXER, xml},
    };
    for (const auto& [rules, octets] : cases) {
        SCOPED_TRACE(rules);
        WeatherWorld world{rules};
        EXPECT_EQ(world.encode(fullReport, COMPACT_XER_ENCODING | NO_XML_DECLARATION), octets);
        ASSERT_EQ(world.decode(octets), 0) << vyrGetErrMsg(&world);
        EXPECT_EQ(vyrCmpValue(&world, Report_PDU, &fullReport, world.decoded()), 0);
    }
}

// Between them these values use every pair of the lookup lists.
TEST(WeatherTable, takesAnyComponentsThatMayBeAbsent)
{
    for (const std::uint32_t rules : nineRules) {
        WeatherWorld world{rules};
        for (unsigned variant = 0; variant < 16; ++variant) {
            SCOPED_TRACE(testing::Message() << "rules " << rules << ", variant " << variant);
            Report report = fullReport;
            report.present = static_cast<std::uint8_t>(variant << 5);
            report.wind.choice = variant & 8 ? Wind_calm : Wind_knots;
            ASSERT_EQ(world.decode(world.encode(report)), 0) << vyrGetErrMsg(&world);
            EXPECT_EQ(vyrCmpValue(&world, Report_PDU, &report, world.decoded()), 0);
            EXPECT_EQ(world.decoded()->sky, report.present & Report_sky_present ? Sky_rain : Sky_clear);
        }
    }
}

TEST(WeatherTable, skipsTheAdditionsOfANewerVersion)
{
    WeatherWorld world{VYR_BER};
    EXPECT_EQ(world.decode(hex("30 0E 13 01 41 30 03 02 01 00 82 01 50 83 01 FF")), 0) << vyrGetErrMsg(&world);
    EXPECT_NE(world.decode(hex("30 0B 13 01 41 83 01 FF 30 03 02 01 00")), 0) << "not at the insertion point";
}

const std::pair<const char*, std::function<void(Report&)>> violations[] = {
    {"station", [](Report& report) { report.station = ""; }},
    {"station", [](Report& report) { report.station = "ABCDEFGHI"; }},
    {"station", [](Report& report) { report.station = "A*"; }},
    {"sky", [](Report& report) { report.sky = 3; }},
    {"knots", [](Report& report) { report.wind.u.knots = 201; }},
    {"temperatures", [](Report& report) { report.temperatures.count = 0; }},
    {"temperatures", [](Report& report) { report.temperatures.value[2] = -91; }},
    {"humidity", [](Report& report) { report.humidity = 101; }},
};

TEST(WeatherTable, hasItsConstraintsChecked)
{
    for (const std::uint32_t rules : nineRules) {
        WeatherWorld world{rules};
        for (const auto& [component, violate] : violations) {
            SCOPED_TRACE(testing::Message() << "rules " << rules << ", " << component);
            Report report = fullReport;
            violate(report);
            EXPECT_THAT(world.encode(report).failure, HasSubstr(component));

            // Not every violation can be encoded, even on request.
            const Octets unchecked = world.encode(report, NOCONSTRAIN);
            if (!unchecked.failure.empty()) continue;
            EXPECT_NE(world.decode(unchecked), 0);
        }
    }
}

// vyrLinkConstraint, the third condition, holds for the whole process once any test has called it.
TEST(WeatherTable, isNotCheckedWithoutEitherFlag)
{
    Report report = fullReport;
    report.humidity = 101;

    VyrControlTable table = weatherTable;
    table.flags &= ~VYR_TABLE_CONSTRAINTS;
    EXPECT_EQ(WeatherWorld(VYR_DER, table).encode(report).failure, "");

    std::vector<VyrTypeEntry> types(weatherTable.types, weatherTable.types + weatherTable.typeCount);
    for (VyrTypeEntry& type : types) type.flags &= ~VYR_TYPE_CONSTRAINED;
    table = weatherTable;
    table.types = types.data();
    EXPECT_EQ(WeatherWorld(VYR_DER, table).encode(report).failure, "");
}

// ---- The table with information objects ----

class SignallingTable : public testing::Test
{
protected:
    SignallingTable()
    {
        EXPECT_EQ(vyrinit(&world_, &signallingTable), 0);
        vyrSetEncodingRules(&world_, VYR_PER_ALIGNED);
        vyrSetEncodingFlags(&world_, VYR_AUTOMATIC_ENCDEC | VYR_AUTO_ENCODE_WITHOUT_CHECKING_CONSTRAINT);
        vyrSetDecodingFlags(&world_, VYR_AUTOMATIC_ENCDEC);
    }
    ~SignallingTable() override { vyrterm(&world_); }

    // The type and the first octet of the only item's value; the message after a failure.
    std::string valueIn(Octets message)
    {
        VyrBuf input = bufferOf(message);
        int pdu = SetupRequest_PDU;
        void* decoded = nullptr;
        if (vyrDecode(&world_, &pdu, &input, &decoded) != 0) return vyrGetErrMsg(&world_);
        const VyrOpenTypeValue value = static_cast<SetupRequest*>(decoded)->items.value[0].value;
        const void* const shown = value.decoded ? value.decoded : value.encoding;
        const std::string result =
            std::to_string(value.pduNumber) + ' ' + std::to_string(*static_cast<const unsigned char*>(shown));
        vyrFreePDU(&world_, pdu, decoded);
        return result;
    }

    VyrGlobal world_;
};

TEST_F(SignallingTable, givesTheOctetsOfTheStandard)
{
    CellId cell = 4711;
    CellName name{5, "North"};
    const CellInfo neighbour{4712, 1};
    unsigned char newer[] = {0x80};
    Item items[] = {{21, Criticality_reject, {CellId_PDU, 0, nullptr, &cell}},
                    {82, Criticality_ignore, {CellName_PDU, 0, nullptr, &name}},
                    {99, Criticality_ignore, {0, 1, newer, nullptr}}};
    const SetupRequest request{SetupRequest_neighbour_present, {3, items}, {0, nullptr, &neighbour}};
    VyrBuf output{};
    ASSERT_EQ(vyrEncode(&world_, SetupRequest_PDU, &request, &output), 0) << vyrGetErrMsg(&world_);
    EXPECT_EQ(Octets(output.value, output.length),
              hex("90 0015 00 03 40 1267  0052 40 06 05 4E6F727468  0063 40 01 80  04 40 1268 80"));
    vyrFreeBuf(&world_, output.value);
}

TEST_F(SignallingTable, takesTheTypeOfAValueFromItsId)
{
    EXPECT_EQ(valueIn(hex("00 0015 00 02 00 07")), "2 7");
    EXPECT_EQ(valueIn(hex("00 0063 40 01 80")), "0 128") << "an unknown id";
    EXPECT_THAT(valueIn(hex("00 0015 00 05 C0 10000000")), HasSubstr("field 'value'")) << "no CellId";
}

} // namespace
} // namespace vyr::test

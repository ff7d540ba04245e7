// A world for the hand-written table of docs/tables.md.
#pragma once

#include <gtest/gtest.h>

#include "tests/support/hex.hpp"
#include "vyrapi.h"

extern "C" {
#include "examples/signalling_table.h"
#include "examples/untrusted.h"
#include "examples/weather_table.h"
}

namespace vyr::test {

inline constexpr std::uint32_t nineRules[] = {VYR_BER, VYR_DER, VYR_CER,  VYR_PER_ALIGNED, VYR_PER_UNALIGNED,
                                              VYR_OER, VYR_XER, VYR_CXER, VYR_EXER};

inline constexpr Report fullReport{.present = Report_sky_present | Report_wind_present | Report_humidity_present,
                                   .station = "EDDH",
                                   .sky = Sky_rain,
                                   .wind = {Wind_knots, {.knots = 18}},
                                   .temperatures = {3, {-2, 4, 7}},
                                   .humidity = 80};

inline VyrBuf bufferOf(Octets& octets) { return {static_cast<std::uint32_t>(octets.size()), octets.data()}; }

class WeatherWorld : public VyrGlobal
{
public:
    explicit WeatherWorld(std::uint32_t rules, const VyrControlTable& table = weatherTable)
    {
        EXPECT_EQ(vyrinit(this, &table), 0);
        EXPECT_EQ(vyrSetEncodingRules(this, rules), 0);
    }
    ~WeatherWorld()
    {
        release();
        vyrterm(this);
    }
    WeatherWorld(const WeatherWorld&) = delete;
    WeatherWorld& operator=(const WeatherWorld&) = delete;

    Octets encode(const Report& report, std::uint32_t flags = 0)
    {
        vyrSetEncodingFlags(this, flags);
        VyrBuf buffer{};
        const int code = vyrEncode(this, Report_PDU, &report, &buffer);
        Octets octets{buffer.value, buffer.length};
        if (code != 0) octets.failure = vyrGetErrMsg(this);
        vyrFreeBuf(this, buffer.value);
        return octets;
    }

    // Both return the code, and keep the value until the next decode.
    int decode(Octets input)
    {
        release();
        int pdu = Report_PDU;
        VyrBuf buffer = bufferOf(input);
        return vyrDecode(this, &pdu, &buffer, &value_);
    }
    int decodeByRecipe(Octets input)
    {
        release();
        return decodeUntrusted(this, Report_PDU, bufferOf(input), &value_);
    }

    const Report* decoded() const { return static_cast<const Report*>(value_); }

private:
    void release()
    {
        if (value_) vyrFreePDU(this, Report_PDU, value_);
        value_ = nullptr;
    }

    void* value_ = nullptr;
};

} // namespace vyr::test

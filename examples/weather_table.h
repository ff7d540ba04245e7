/* The C types of weather.asn, and its control table. docs/tables.md explains how both were written. */
#ifndef WEATHER_TABLE_H
#define WEATHER_TABLE_H

#include <vyrapi.h>

enum { Sky_clear, Sky_cloudy, Sky_rain };
typedef int32_t Sky;
typedef int8_t Celsius;

enum { Wind_calm = 1, Wind_knots = 2 };
typedef struct Wind
{
    uint16_t choice;
    union
    {
        char calm;
        uint8_t knots;
    } u;
} Wind;

typedef struct Temperatures
{
    uint16_t count;
    Celsius value[24];
} Temperatures;

enum { Report_sky_present = 0x80, Report_wind_present = 0x40, Report_humidity_present = 0x20 };
typedef struct Report
{
    uint8_t present;
    const char *station;
    Sky sky;
    Wind wind;
    Temperatures temperatures;
    uint8_t humidity;
} Report;

enum { Report_PDU = 1 };
extern const VyrControlTable weatherTable;

#endif

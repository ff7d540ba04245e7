/* Dates, times and durations: from text to numbers and back.
 *
 * There are three families of formats, each with a section below:
 *
 *     2024-02-29T10:30Z, P1Y2M, R5/2024-01-01/P1M     TIME (X.680), which takes ISO 8601's extended format
 *     20240229103000.5Z, 2402291030Z                  GeneralizedTime and UTCTime
 *     2024-02-29T10:30:00.5+01:00, P1Y2M, --02-29     the date and time types of XML Schema
 *
 * Functions return 0, or VYR_RC_TIME_RANGE for any error: a NULL argument, a number out of range, a malformed string, out of
 * memory. Only the CalTime functions have separate codes for the first and the last. After a failure the outputs are
 * undefined.
 */
#ifndef VYR_TIME_H
#define VYR_TIME_H

#include "values.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- TIME ---- */

/* The form of a TIME value. */
enum VyrTimeKind
{
    VYR_TIME_POINT = 0,
    VYR_TIME_DURATION = 1,
    VYR_TIME_START_END = 2, /* an interval: start/end */
    VYR_TIME_START_DURATION = 3,
    VYR_TIME_DURATION_END = 4,
    VYR_TIME_REC_DURATION = 5, /* a recurring interval: Rn/... */
    VYR_TIME_REC_START_END = 6,
    VYR_TIME_REC_START_DURATION = 7,
    VYR_TIME_REC_DURATION_END = 8,
    VYR_TIME_NONE = 9
};

/* Returns a VyrTimeKind. It looks at a few characters only and does not validate the string. */
VYR_API int vyrGetTimeKind(VyrGlobal *world, const char *text);

/* A date, a time of day, or both. flags (VYR_POINT_...) says which members are present. */
typedef struct VyrTimePoint
{
    uint16_t flags;
    int32_t century;
    int32_t year;
    uint16_t week;  /* 1 to 53 */
    uint16_t month; /* 1 to 12 */
    uint16_t day;   /* of the month, of the week or, without these, of the year */
    uint16_t hour;  /* 0 to 24 */
    uint16_t minute;
    uint16_t second;         /* 0 to 60 */
    uint32_t fractionDigits; /* the fraction .05 has two digits, */
    uint32_t fraction;       /* and is 5 */
    uint8_t zoneFlags;       /* VYR_ZONE_MINUTES */
    uint16_t zoneHours;      /* ahead of UTC: 0 to 15 */
    uint16_t zoneMinutes;
    uint8_t zoneNegative; /* 1: behind UTC */
} VyrTimePoint;

#define VYR_POINT_CENTURY 0x8000 /* only a century: 20C */
#define VYR_POINT_YEAR 0x4000
#define VYR_POINT_WEEK 0x2000
#define VYR_POINT_MONTH 0x1000
#define VYR_POINT_DAY 0x0800
#define VYR_POINT_HOUR 0x0400
#define VYR_POINT_MINUTE 0x0200
#define VYR_POINT_SECOND 0x0100
#define VYR_POINT_UTC 0x0080        /* Z */
#define VYR_POINT_FRACTION 0x0040   /* of the hour, the minute or the second, whichever comes last */
#define VYR_POINT_DIFFERENCE 0x0020 /* from UTC */

#define VYR_ZONE_MINUTES 0x80 /* the time difference was given with minutes; ignored when formatting */

/* A duration. flags (VYR_DURATION_...) says which members are present; a fraction belongs to the last of them. */
typedef struct VyrDuration
{
    uint32_t flags;
    uint32_t years;
    uint32_t months;
    uint32_t weeks; /* not combined with other members */
    uint32_t days;
    uint32_t hours;
    uint32_t minutes;
    uint32_t seconds;
    uint32_t fractionDigits;
    uint32_t fraction;
} VyrDuration;

#define VYR_DURATION_YEARS 0x80000000u
#define VYR_DURATION_MONTHS 0x40000000u
#define VYR_DURATION_WEEKS 0x20000000u
#define VYR_DURATION_DAYS 0x10000000u
#define VYR_DURATION_HOURS 0x08000000u
#define VYR_DURATION_MINUTES 0x04000000u
#define VYR_DURATION_SECONDS 0x02000000u
#define VYR_DURATION_FRACTION 0x01000000u

/* Parsing. The end of an interval may omit its difference from UTC: it then has that of the start. The number of recurrences is
 * -1 when there is no limit. */
VYR_API int vyrStringToTimePoint(VyrGlobal *world, const char *text, VyrTimePoint *point);
VYR_API int vyrStringToDurationInterval(VyrGlobal *world, const char *text, VyrDuration *duration);
VYR_API int vyrStringToStartPointEndPointInterval(VyrGlobal *world, const char *text, VyrTimePoint *start, VyrTimePoint *end);
VYR_API int vyrStringToStartPointDurationInterval(VyrGlobal *world, const char *text, VyrTimePoint *start,
                                                  VyrDuration *duration);
VYR_API int vyrStringToDurationEndPointInterval(VyrGlobal *world, const char *text, VyrDuration *duration, VyrTimePoint *end);
VYR_API int vyrStringToDurationRecInterval(VyrGlobal *world, const char *text, VyrDuration *duration, int32_t *recurrences);
VYR_API int vyrStringToStartPointEndPointRecInterval(VyrGlobal *world, const char *text, VyrTimePoint *start, VyrTimePoint *end,
                                                     int32_t *recurrences);
VYR_API int vyrStringToStartPointDurationRecInterval(VyrGlobal *world, const char *text, VyrTimePoint *start,
                                                     VyrDuration *duration, int32_t *recurrences);
VYR_API int vyrStringToDurationEndPointRecInterval(VyrGlobal *world, const char *text, VyrDuration *duration, VyrTimePoint *end,
                                                   int32_t *recurrences);

/* Formatting. *text is a buffer that must be large enough; if it is NULL, the library allocates one, to be freed with vyrFree.
 * While the world's rules are DER, CER or CXER, the string is in their canonical form. */
VYR_API int vyrTimePointToString(VyrGlobal *world, const VyrTimePoint *point, char **text);
VYR_API int vyrDurationIntervalToString(VyrGlobal *world, const VyrDuration *duration, char **text);
VYR_API int vyrStartPointEndPointIntervalToString(VyrGlobal *world, const VyrTimePoint *start, const VyrTimePoint *end,
                                                  char **text);
VYR_API int vyrStartPointDurationIntervalToString(VyrGlobal *world, const VyrTimePoint *start, const VyrDuration *duration,
                                                  char **text);
VYR_API int vyrDurationEndPointIntervalToString(VyrGlobal *world, const VyrDuration *duration, const VyrTimePoint *end,
                                                char **text);
VYR_API int vyrDurationRecIntervalToString(VyrGlobal *world, const VyrDuration *duration, int32_t recurrences, char **text);
VYR_API int vyrStartPointEndPointRecIntervalToString(VyrGlobal *world, const VyrTimePoint *start, const VyrTimePoint *end,
                                                     int32_t recurrences, char **text);
VYR_API int vyrStartPointDurationRecIntervalToString(VyrGlobal *world, const VyrTimePoint *start, const VyrDuration *duration,
                                                     int32_t recurrences, char **text);
VYR_API int vyrDurationEndPointRecIntervalToString(VyrGlobal *world, const VyrDuration *duration, const VyrTimePoint *end,
                                                   int32_t recurrences, char **text);

/* Write decimal digits without a NUL, and return the end of the digits. The first writes the last count digits of number, with
 * leading zeros. The second writes all its digits, padded with zeros to width; for 0 only the padding. */
VYR_API char *_vyrUintToStrLimited(char *out, uint32_t count, uint32_t number);
VYR_API char *_vyrUintToStrUnlimited(char *out, uint32_t width, uint32_t number);

/* ---- GeneralizedTime and UTCTime ---- */

/* The zone is the difference from UTC in minutes, with two special values: 1 is "Z", and a GeneralizedTime with zone 0 is local
 * time. UTCTime always has a zone: 0 writes "Z" as well. Its year has two digits.
 *
 * The fraction belongs to the second. Under DER and CER the canonical form applies to parsing and formatting: seconds and "Z"
 * are required, and a fraction has no trailing zeros. Strings are written into the caller's buffer: 21 octets and the digits of
 * the fraction for a GeneralizedTime, 18 for a UTCTime. */
VYR_API int vyrIntsToGeneralizedTime(VyrGlobal *world, int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute,
                                     int32_t second, int32_t fraction, int32_t fractionDigits, int32_t zone, char *text);
VYR_API int vyrGeneralizedTimeToInts(VyrGlobal *world, const char *text, int32_t *year, int32_t *month, int32_t *day,
                                     int32_t *hour, int32_t *minute, int32_t *second, int32_t *fraction,
                                     uint16_t *fractionDigits, int32_t *zone);
VYR_API int vyrGeneralizedTimeToShorts(VyrGlobal *world, const char *text, uint16_t *year, uint16_t *month, uint16_t *day,
                                       uint16_t *hour, uint16_t *minute, uint16_t *second, uint32_t *fraction,
                                       uint16_t *fractionDigits, int32_t *zone);
VYR_API int vyrIntsToUTCTime(VyrGlobal *world, int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute,
                             int32_t second, int32_t zone, char *text);
VYR_API int vyrUTCTimeToInts(VyrGlobal *world, const char *text, int32_t *year, int32_t *month, int32_t *day, int32_t *hour,
                             int32_t *minute, int32_t *second, int32_t *zone);
VYR_API int vyrUTCTimeToShorts(VyrGlobal *world, const char *text, uint16_t *year, uint16_t *month, uint16_t *day,
                               uint16_t *hour, uint16_t *minute, uint16_t *second, int32_t *zone);

/* Calendar time counts the seconds since 1970-01-01T00:00:00Z, from 0 to 2147483647. offset is the local time's difference from
 * UTC in minutes, less than a day. UTCTime years from 50 on mean 1950 to 1999. Local time is taken as UTC.
 *
 * The result is written to *time or *text; if that is NULL, the library allocates it, to be freed with vyrFreeMemory. Strings
 * take at most 20 octets. These functions also return VYR_RC_BAD_ARGUMENT for a NULL argument and VYR_RC_OUT_OF_MEMORY when out
 * of memory. */
VYR_API int vyrUTCTimeStructToCalTime(VyrGlobal *world, const VyrTimeStruct *time, int64_t *calendarTime);
VYR_API int vyrUTCTimeStringToCalTime(VyrGlobal *world, const char *text, int64_t *calendarTime);
VYR_API int vyrGenTimeStructToCalTime(VyrGlobal *world, const VyrTimeStruct *time, int64_t *calendarTime);
VYR_API int vyrGenTimeStringToCalTime(VyrGlobal *world, const char *text, int64_t *calendarTime);
VYR_API int vyrCalTimeToUTCTimeStruct(VyrGlobal *world, int64_t calendarTime, int32_t offset, VyrTimeStruct **time);
VYR_API int vyrCalTimeToUTCTimeString(VyrGlobal *world, int64_t calendarTime, int32_t offset, char **text);
VYR_API int vyrCalTimeToGenTimeStruct(VyrGlobal *world, int64_t calendarTime, int32_t offset, VyrTimeStruct **time);
VYR_API int vyrCalTimeToGenTimeString(VyrGlobal *world, int64_t calendarTime, int32_t offset, char **text);

/* ---- XML Schema ---- */

/* The zone argument: the difference from UTC in minutes, at most 840 either way, or one of these. */
#define VYR_XSD_UTC 2147483647     /* Z */
#define VYR_XSD_NO_ZONE 2147483646 /* no time zone */

/* A year is never 0; years before 1 are negative. The fraction of the second is a string of digits, of length 0 when there is
 * none; the parsing functions return a pointer into their input. Parsing stops after the last valid part: anything after a zone
 * or a duration is ignored.
 *
 * The formatting functions write to the buffer *text, or allocate one if it is NULL, as those for TIME do. */
VYR_API int vyrIntsToDateTime(VyrGlobal *world, int32_t year, int32_t month, int32_t day, int32_t hours, int32_t minutes,
                              int32_t seconds, const char *fraction, uint32_t fractionLength, int32_t zone, char **text);
VYR_API int vyrDateTimeToInts(VyrGlobal *world, const char *text, int32_t *year, int32_t *month, int32_t *day, int32_t *hours,
                              int32_t *minutes, int32_t *seconds, const char **fraction, uint32_t *fractionLength,
                              int32_t *zone);
VYR_API int vyrIntsToTime(VyrGlobal *world, int32_t hours, int32_t minutes, int32_t seconds, const char *fraction,
                          uint32_t fractionLength, int32_t zone, char **text);
VYR_API int vyrTimeToInts(VyrGlobal *world, const char *text, int32_t *hours, int32_t *minutes, int32_t *seconds,
                          const char **fraction, uint32_t *fractionLength, int32_t *zone);
VYR_API int vyrIntsToDate(VyrGlobal *world, int32_t year, int32_t month, int32_t day, int32_t zone, char **text);
VYR_API int vyrDateToInts(VyrGlobal *world, const char *text, int32_t *year, int32_t *month, int32_t *day, int32_t *zone);
VYR_API int vyrIntsToGYearMonth(VyrGlobal *world, int32_t year, int32_t month, int32_t zone, char **text);
VYR_API int vyrGYearMonthToInts(VyrGlobal *world, const char *text, int32_t *year, int32_t *month, int32_t *zone);
VYR_API int vyrIntsToGYear(VyrGlobal *world, int32_t year, int32_t zone, char **text);
VYR_API int vyrGYearToInts(VyrGlobal *world, const char *text, int32_t *year, int32_t *zone);
VYR_API int vyrIntsToGMonthDay(VyrGlobal *world, int32_t month, int32_t day, int32_t zone, char **text);
VYR_API int vyrGMonthDayToInts(VyrGlobal *world, const char *text, int32_t *month, int32_t *day, int32_t *zone);
VYR_API int vyrIntsToGMonth(VyrGlobal *world, int32_t month, int32_t zone, char **text);
VYR_API int vyrGMonthToInts(VyrGlobal *world, const char *text, int32_t *month, int32_t *zone);
VYR_API int vyrIntsToGDay(VyrGlobal *world, int32_t day, int32_t zone, char **text);
VYR_API int vyrGDayToInts(VyrGlobal *world, const char *text, int32_t *day, int32_t *zone);
VYR_API int vyrIntsToDuration(VyrGlobal *world, uint8_t negative, int32_t years, int32_t months, int32_t days, int32_t hours,
                              int32_t minutes, int32_t seconds, const char *fraction, uint32_t fractionLength, char **text);
VYR_API int vyrDurationToInts(VyrGlobal *world, const char *text, uint8_t *negative, int32_t *years, int32_t *months,
                              int32_t *days, int32_t *hours, int32_t *minutes, int32_t *seconds, const char **fraction,
                              uint32_t *fractionLength);

#ifdef __cplusplus
}
#endif
#endif

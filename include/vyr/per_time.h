/* The time types of X.680 in PER: TIME, DATE, TIME-OF-DAY, DATE-TIME, DURATION.
 *
 * Values are ISO 8601 strings. PER encodes their fields as numbers, in a different way for each combination of property
 * settings (X.691 32). Each combination has a number, its slot. VyrControlTable.initFunc links the routines of the settings
 * that its types have; a value of any other fails with VYR_RC_BAD_REPRESENTATION:
 *
 *     static const uint32_t slots[] = {7, 21, 33};
 *     static const VyrRoutine encoders[] = {(VyrRoutine)_vyr_ept_date, (VyrRoutine)_vyr_ept_time_of_day,
 *                                           (VyrRoutine)_vyr_ept_date_time};
 *     vyrLink_EPerTime(world, 3, slots, encoders);
 *
 * In the entry of a time type, count is the slot of its setting. For a combination of date and time, or an interval, the low
 * octet of index is the slot of the time and the high octet that of the date; these must be linked as well. bound is the index
 * of the number of fraction digits in the table of vyrLinkPropertySettingsConstraint, or -1 for one digit.
 */
#ifndef VYR_PER_TIME_H
#define VYR_PER_TIME_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* routines[i] handles slots[i]; slots above 54 are ignored. The arrays are copied; if that runs out of memory, vyrinit fails
 * with VYR_RC_OUT_OF_MEMORY. */
VYR_API void vyrLink_EPerTime(VyrGlobal *world, uint16_t count, const uint32_t *slots, const VyrRoutine *routines);
VYR_API void vyrLink_DPerTime(VyrGlobal *world, uint16_t count, const uint32_t *slots, const VyrRoutine *routines);

/* Encodes or decodes the current value. Only the PER coder calls it. */
typedef void VyrPerTimeRoutine(VyrGlobal *world);

/* Each slot with an example value, its encoder and its decoder. */
/* clang-format off */
/*  0  any of those below */
VYR_API VyrPerTimeRoutine _vyr_ept_mixed, _vyr_dpt_mixed;
/*  1  20C */
VYR_API VyrPerTimeRoutine _vyr_ept_century, _vyr_dpt_century;
/*  2  +123C */
VYR_API VyrPerTimeRoutine _vyr_ept_any_century, _vyr_dpt_any_century;
/*  3  2024 */
VYR_API VyrPerTimeRoutine _vyr_ept_year, _vyr_dpt_year;
/*  4  -0044 */
VYR_API VyrPerTimeRoutine _vyr_ept_any_year, _vyr_dpt_any_year;
/*  5  2024-02 */
VYR_API VyrPerTimeRoutine _vyr_ept_year_month, _vyr_dpt_year_month;
/*  6  +12024-02 */
VYR_API VyrPerTimeRoutine _vyr_ept_any_year_month, _vyr_dpt_any_year_month;
/*  7  2024-02-29 */
VYR_API VyrPerTimeRoutine _vyr_ept_date, _vyr_dpt_date;
/*  8  +12024-02-29 */
VYR_API VyrPerTimeRoutine _vyr_ept_any_date, _vyr_dpt_any_date;
/*  9  2024-060 */
VYR_API VyrPerTimeRoutine _vyr_ept_year_day, _vyr_dpt_year_day;
/* 10  +12024-060 */
VYR_API VyrPerTimeRoutine _vyr_ept_any_year_day, _vyr_dpt_any_year_day;
/* 11  2024-W09 */
VYR_API VyrPerTimeRoutine _vyr_ept_year_week, _vyr_dpt_year_week;
/* 12  +12024-W09 */
VYR_API VyrPerTimeRoutine _vyr_ept_any_year_week, _vyr_dpt_any_year_week;
/* 13  2024-W09-4 */
VYR_API VyrPerTimeRoutine _vyr_ept_year_week_day, _vyr_dpt_year_week_day;
/* 14  +12024-W09-4 */
VYR_API VyrPerTimeRoutine _vyr_ept_any_year_week_day, _vyr_dpt_any_year_week_day;
/* 15  10 */
VYR_API VyrPerTimeRoutine _vyr_ept_hours, _vyr_dpt_hours;
/* 16  10Z */
VYR_API VyrPerTimeRoutine _vyr_ept_hours_utc, _vyr_dpt_hours_utc;
/* 17  10+01 */
VYR_API VyrPerTimeRoutine _vyr_ept_hours_and_diff, _vyr_dpt_hours_and_diff;
/* 18  10:30 */
VYR_API VyrPerTimeRoutine _vyr_ept_minutes, _vyr_dpt_minutes;
/* 19  10:30Z */
VYR_API VyrPerTimeRoutine _vyr_ept_minutes_utc, _vyr_dpt_minutes_utc;
/* 20  10:30+05:30 */
VYR_API VyrPerTimeRoutine _vyr_ept_minutes_and_diff, _vyr_dpt_minutes_and_diff;
/* 21  10:30:15 */
VYR_API VyrPerTimeRoutine _vyr_ept_time_of_day, _vyr_dpt_time_of_day;
/* 22  10:30:15Z */
VYR_API VyrPerTimeRoutine _vyr_ept_time_of_day_utc, _vyr_dpt_time_of_day_utc;
/* 23  10:30:15-08 */
VYR_API VyrPerTimeRoutine _vyr_ept_time_of_day_and_diff, _vyr_dpt_time_of_day_and_diff;
/* 24  10.5 */
VYR_API VyrPerTimeRoutine _vyr_ept_hours_and_fraction, _vyr_dpt_hours_and_fraction;
/* 25  10.5Z */
VYR_API VyrPerTimeRoutine _vyr_ept_hours_utc_and_fraction, _vyr_dpt_hours_utc_and_fraction;
/* 26  10.5+01 */
VYR_API VyrPerTimeRoutine _vyr_ept_hours_and_diff_and_fraction, _vyr_dpt_hours_and_diff_and_fraction;
/* 27  10:30.5 */
VYR_API VyrPerTimeRoutine _vyr_ept_minutes_and_fraction, _vyr_dpt_minutes_and_fraction;
/* 28  10:30.5Z */
VYR_API VyrPerTimeRoutine _vyr_ept_minutes_utc_and_fraction, _vyr_dpt_minutes_utc_and_fraction;
/* 29  10:30.5+01 */
VYR_API VyrPerTimeRoutine _vyr_ept_minutes_and_diff_and_fraction, _vyr_dpt_minutes_and_diff_and_fraction;
/* 30  10:30:15.5 */
VYR_API VyrPerTimeRoutine _vyr_ept_time_of_day_and_fraction, _vyr_dpt_time_of_day_and_fraction;
/* 31  10:30:15.5Z */
VYR_API VyrPerTimeRoutine _vyr_ept_time_of_day_utc_and_fraction, _vyr_dpt_time_of_day_utc_and_fraction;
/* 32  10:30:15.5+01 */
VYR_API VyrPerTimeRoutine _vyr_ept_time_of_day_and_diff_and_fraction, _vyr_dpt_time_of_day_and_diff_and_fraction;
/* 33  2024-02-29T10:30 */
VYR_API VyrPerTimeRoutine _vyr_ept_date_time, _vyr_dpt_date_time;
/* 34  2024/2025 */
VYR_API VyrPerTimeRoutine _vyr_ept_start_end_date_interval, _vyr_dpt_start_end_date_interval;
/* 35  10:30/11:00 */
VYR_API VyrPerTimeRoutine _vyr_ept_start_end_time_interval, _vyr_dpt_start_end_time_interval;
/* 36  2024-02-29T10/2024-03-01T12 */
VYR_API VyrPerTimeRoutine _vyr_ept_start_end_date_time_interval, _vyr_dpt_start_end_date_time_interval;
/* 37  P1Y2M */
VYR_API VyrPerTimeRoutine _vyr_ept_duration_interval, _vyr_dpt_duration_interval;
/* 38  2024/P1Y */
VYR_API VyrPerTimeRoutine _vyr_ept_start_date_duration_interval, _vyr_dpt_start_date_duration_interval;
/* 39  10:30/PT1H */
VYR_API VyrPerTimeRoutine _vyr_ept_start_time_duration_interval, _vyr_dpt_start_time_duration_interval;
/* 40  2024-02-29T10/P1D */
VYR_API VyrPerTimeRoutine _vyr_ept_start_date_time_duration_interval, _vyr_dpt_start_date_time_duration_interval;
/* 41  P1Y/2025 */
VYR_API VyrPerTimeRoutine _vyr_ept_duration_end_date_interval, _vyr_dpt_duration_end_date_interval;
/* 42  PT1H/11:00 */
VYR_API VyrPerTimeRoutine _vyr_ept_duration_end_time_interval, _vyr_dpt_duration_end_time_interval;
/* 43  P1D/2024-03-01T12 */
VYR_API VyrPerTimeRoutine _vyr_ept_duration_end_date_time_interval, _vyr_dpt_duration_end_date_time_interval;
/* 44  R5/2024/2025 */
VYR_API VyrPerTimeRoutine _vyr_ept_rec_start_end_date_interval, _vyr_dpt_rec_start_end_date_interval;
/* 45  R5/10:30/11:00 */
VYR_API VyrPerTimeRoutine _vyr_ept_rec_start_end_time_interval, _vyr_dpt_rec_start_end_time_interval;
/* 46  R5/2024-02-29T10/2024-03-01T12 */
VYR_API VyrPerTimeRoutine _vyr_ept_rec_start_end_date_time_interval, _vyr_dpt_rec_start_end_date_time_interval;
/* 47  R5/P1Y2M */
VYR_API VyrPerTimeRoutine _vyr_ept_rec_duration_interval, _vyr_dpt_rec_duration_interval;
/* 48  R5/2024/P1Y */
VYR_API VyrPerTimeRoutine _vyr_ept_rec_start_date_duration_interval, _vyr_dpt_rec_start_date_duration_interval;
/* 49  R5/10:30/PT1H */
VYR_API VyrPerTimeRoutine _vyr_ept_rec_start_time_duration_interval, _vyr_dpt_rec_start_time_duration_interval;
/* 50  R5/2024-02-29T10/P1D */
VYR_API VyrPerTimeRoutine _vyr_ept_rec_start_date_time_duration_interval, _vyr_dpt_rec_start_date_time_duration_interval;
/* 51  R5/P1Y/2025 */
VYR_API VyrPerTimeRoutine _vyr_ept_rec_duration_end_date_interval, _vyr_dpt_rec_duration_end_date_interval;
/* 52  R5/PT1H/11:00 */
VYR_API VyrPerTimeRoutine _vyr_ept_rec_duration_end_time_interval, _vyr_dpt_rec_duration_end_time_interval;
/* 53  R5/P1D/2024-03-01T12 */
VYR_API VyrPerTimeRoutine _vyr_ept_rec_duration_end_date_time_interval, _vyr_dpt_rec_duration_end_date_time_interval;
/* clang-format on */

#ifdef __cplusplus
}
#endif
#endif

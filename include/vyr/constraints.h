/* Checking values against subtype constraints: ranges, sizes, permitted alphabets, patterns, inner subtyping, table
 * constraints.
 *
 * Encoders check a value before they encode it, and decoders after they have decoded it, unless their flags have NOCONSTRAIN.
 * The control table must enable this (see constraint_nodes.h); otherwise the check is skipped without an error. A program can
 * also check a value directly:
 *
 *     if (vyrCheckConstraints(&world, Person_PDU, &person) != 0) ...
 */
#ifndef VYR_CONSTRAINTS_H
#define VYR_CONSTRAINTS_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Returns 0 when the value and all its components satisfy their constraints, or when the table lacks VYR_TABLE_CONSTRAINTS.
 * Otherwise the code of the violated constraint (VYR_RC_TYPE_CONSTRAINT to VYR_RC_USER_CONSTRAINT, VYR_RC_PATTERN_CONSTRAINT,
 * VYR_RC_BAD_OID_IRI, VYR_RC_SINGLE_OTHER; VYR_RC_CONSTRAINT_VIOLATED for the others), or:
 *   VYR_RC_BAD_ARGUMENT      world is NULL
 *   VYR_RC_BAD_PDU_NUMBER    no such PDU
 *   VYR_RC_NULL_IN_INPUT     a NULL pointer in the value, where a NULL list is an empty one
 *   VYR_RC_ACCESS_VIOLATION  a memory fault, under VYR_TRAP_ACCESS_VIOLATIONS
 *
 * This function sets no error message. With VYR_API_CONSTRAINT_PATHS, vyrGetErrMsg gives the path of the offending value:
 * "5.2.3" is the third element of the second component of PDU 5. */
VYR_API int vyrCheckConstraints(VyrGlobal *world, int pdu, const void *value);

/* The same check for code that runs inside a library call, such as an encoder: a violation ends that call. */
VYR_API int vyrConstrain(VyrGlobal *world, int pdu, const void *value, const VyrControlTable *table);

/* ---- Link functions, called by VyrControlTable.initFunc ---- */

/* vyrLinkConstraint enables the whole checker, vyrLinkUserConstraint only the application's own constraint functions. The
 * longer names are synonyms. vyrLinkConstraint takes effect for every world of the process whose table enables checking. */
VYR_API void vyrLinkConstraint(VyrGlobal *world);
VYR_API void vyrLinkConstraintKestrinAware8(VyrGlobal *world);
VYR_API void vyrLinkUserConstraint(VyrGlobal *world);
VYR_API void vyrLinkUserConstraintKestrinAware8(VyrGlobal *world);

/* Constraints on REAL values. vyrLinkBerReal and the other link functions for REAL call it. */
VYR_API void vyrLinkConstraintReal(VyrGlobal *world);

/* PATTERN constraints. Without this call, checking a value against a PATTERN fails with VYR_RC_PATTERN_NOT_LINKED. */
VYR_API void vyrLinkPatternConstraint(VyrGlobal *world);

/* The table of property settings (X.680 38.4), which must outlive the world. Without it a TIME or DATE may have any form.
 *
 *     static const uint32_t settings[] = {
 *         0x1302,                 index 0: DATE
 *         0x784,                        1: TIME-OF-DAY
 *         0x8, 0x1302, 0x784,           2: DATE-TIME, in three entries
 *         0x110};                       5: DURATION
 *
 * A constraint node names the number of entries and the index of the first: {VYR_OP_END, VYR_CONSTRAINT_TIME_SETTINGS, 0,
 * VYR_INDEX_PAIR(1, 0)} checks a DATE, and VYR_INDEX_PAIR(3, 2) a DATE-TIME. values/constraints/time_reader.cpp has the bits of
 * other settings. */
VYR_API void vyrLinkPropertySettingsConstraint(VyrGlobal *world, const uint32_t *settings);

#ifdef __cplusplus
}
#endif
#endif

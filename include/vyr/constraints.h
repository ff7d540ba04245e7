/* Constraints: is this value allowed?
 *
 * ASN.1 says more of a type than "an INTEGER": ranges, sizes, alphabets, patterns, single values, what components may hold. When
 * the control table brings constraints, encoders check a value before they write it and decoders what they have built, unless
 * NOCONSTRAIN is among their flags. A program can also ask itself:
 *
 *     if (vyrCheckConstraints(&world, Person_PDU, &person) != 0) ...
 */
#ifndef VYR_CONSTRAINTS_H
#define VYR_CONSTRAINTS_H

#include "world_block.h"

#ifdef __cplusplus
extern "C" {
#endif

/* 0 when the value meets the constraints of its type and of all its parts, or when the table has none. Else the code of the
 * constraint that it breaks (66 to 83, 100, 122, 123; 17 for those without a code of their own), or: 6 world is NULL; 3 no such
 * PDU; 11 a NULL pointer in the value; 14 a memory fault, under VYR_TRAP_ACCESS_VIOLATIONS.
 *
 * With VYR_API_CONSTRAINT_PATHS vyrGetErrMsg then tells the place in numbers: "5.2.3" is the third element of the second
 * component of PDU 5. */
VYR_API int vyrCheckConstraints(VyrGlobal *world, int pdu, const void *value);

/* The same for code that runs inside a call, a coder's for example: a violation ends that call. */
VYR_API int vyrConstrain(VyrGlobal *world, int pdu, const void *value, const VyrControlTable *table);

/* ---- Link functions: what a control table's start-up calls ---- */

/* The checker; or only the constraint functions that the application wrote itself. */
VYR_API void vyrLinkConstraint(VyrGlobal *world);
VYR_API void vyrLinkConstraintKestrinAware8(VyrGlobal *world);
VYR_API void vyrLinkUserConstraint(VyrGlobal *world);
VYR_API void vyrLinkUserConstraintKestrinAware8(VyrGlobal *world);

/* Constraints on REAL values. The link functions for REAL call it. */
VYR_API void vyrLinkConstraintReal(VyrGlobal *world);

/* Constraints by regular expressions: PATTERN "[a-z]+". Without it a value under such a constraint is refused with 101. */
VYR_API void vyrLinkPatternConstraint(VyrGlobal *world);

/* The table of property settings for the type TIME, which must outlive the world. Without it a TIME may have any form. */
VYR_API void vyrLinkPropertySettingsConstraint(VyrGlobal *world, const uint32_t *settings);

#ifdef __cplusplus
}
#endif
#endif

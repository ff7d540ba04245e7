/* What the ASN.1 compiler writes for the personnel record of X.690, Annex A: one C type for each ASN.1 type, a number for
 * each PDU, and the control table that tells the library how these types lie in memory.
 *
 *     PersonnelRecord ::= [APPLICATION 0] IMPLICIT SET {
 *         name         Name,
 *         title        [0] VisibleString,
 *         number       EmployeeNumber,
 *         dateOfHire   [1] Date,
 *         nameOfSpouse [2] Name,
 *         children     [3] IMPLICIT SEQUENCE OF ChildInformation DEFAULT {} }
 *
 *     ChildInformation ::= SET { name Name, dateOfBirth [0] Date }
 *     Name             ::= [APPLICATION 1] IMPLICIT SEQUENCE { givenName, initial, familyName VisibleString }
 *     EmployeeNumber   ::= [APPLICATION 2] IMPLICIT INTEGER
 *     Date             ::= [APPLICATION 3] IMPLICIT VisibleString -- YYYYMMDD
 */
#ifndef PERSONNEL_TABLE_H
#define PERSONNEL_TABLE_H

#include <vyrapi.h>

typedef int32_t EmployeeNumber;
typedef char *Date;

typedef struct Name
{
    char *givenName;
    char *initial;
    char *familyName;
} Name;

typedef struct ChildInformation
{
    Name name;
    Date dateOfBirth;
} ChildInformation;

typedef struct PersonnelRecord_children
{
    uint32_t count;
    ChildInformation *value;
} PersonnelRecord_children;

typedef struct PersonnelRecord
{
    uint8_t present; /* PersonnelRecord_..._present of the components that may be absent */
    Name name;
    char *title;
    EmployeeNumber number;
    Date dateOfHire;
    Name nameOfSpouse;
    PersonnelRecord_children children;
} PersonnelRecord;

#define PersonnelRecord_children_present 0x80

#define PersonnelRecord_PDU 1

extern const VyrControlTable personnelTable;

#endif

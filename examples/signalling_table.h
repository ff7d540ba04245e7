/* The C types of signalling.asn, and its control table for PER. */
#ifndef SIGNALLING_TABLE_H
#define SIGNALLING_TABLE_H

#include <vyrapi.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef uint32_t CellId;

typedef struct CellName
{
    uint32_t length;
    const char *value;
} CellName;

typedef struct CellInfo
{
    CellId cell;
    char barred;
} CellInfo;

enum { Criticality_reject, Criticality_ignore, Criticality_notify };
typedef int32_t Criticality;

typedef struct Item
{
    uint16_t id;
    Criticality criticality;
    VyrOpenTypeValue value;
} Item;

typedef struct Items
{
    uint16_t count;
    Item *value;
} Items;

/* A length other than 0 selects encoding and 0 selects decoded, so set it to 0 whenever decoded is
   to be sent. */
typedef struct Neighbour
{
    uint32_t length; /* 0: encode the decoded value */
    const unsigned char *encoding;
    const CellInfo *decoded;
} Neighbour;

/* Only neighbour has a bit in present; items has none and belongs to every request. */
enum { SetupRequest_neighbour_present = 0x80 };
typedef struct SetupRequest
{
    uint8_t present;
    Items items;
    Neighbour neighbour;
} SetupRequest;

/* PDU numbers run on from 1, so CellId_PDU is 2 and CellInfo_PDU is 4. */
enum { SetupRequest_PDU = 1, CellId_PDU, CellName_PDU, CellInfo_PDU };
extern const VyrControlTable signallingTable;

#ifdef __cplusplus
}
#endif
#endif

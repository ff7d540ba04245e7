/* Decoding input that anyone may have sent. docs/security.md explains it. */
#ifndef UNTRUSTED_H
#define UNTRUSTED_H

#include <vyrapi.h>

/* Decodes one whole message with the world's encoding rules, and replaces the world's decoding flags. Returns 0 and a value
 * for vyrFreePDU, or a return code and NULL. */
int decodeUntrusted(VyrGlobal *world, int expectedPdu, VyrBuf input, void **value);

/* Whether input is exactly what the world's encoding rules make of the value that was decoded from it. */
int isCanonical(VyrGlobal *world, int pdu, const void *value, VyrBuf input);

#endif

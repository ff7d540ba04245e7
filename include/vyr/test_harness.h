/* The test harness: one call takes a value through all encoding rules that are linked, and reports what fails.
 *
 *     vyrSetUserPrint(&world, stdout, NULL);       the report is printed, see print.h and trace_window.h
 *     vyrSetTestFlags("der:uper:copy");            optional
 *     if (vyrTest(&world, Person_PDU, &person) != 0) ...
 *
 * A step is one way of encoding. In each step the value is printed, checked against its constraints, encoded and decoded; what
 * was decoded is printed, copied, and compared with the value.
 *
 * Settings are strings of keywords and numbers, separated by colons. Case does not matter, and keywords may be abbreviated.
 *
 *     BER IBER DER PER UPER XER CXER CER EXER OER   the steps, at most 22; without any, all ten. IBER: indefinite lengths
 *     TRACE PPDU COPY CC                            the checks: trace, print the values, copy and compare, check constraints
 *     #T                                            these four, which is the default
 *     BUF                                           each step once more, in buffers of exactly the sizes needed
 *     ALT                                           brief titles
 *     ASN1CHOP:n                                    truncate strings in traces and printed values after n characters (35)
 *     COMPRESS                                      only compressed; by default, a world that can compress does both
 *     RESTRAIN, AUTOMATIC_ENCDEC, ...               a flag of flags.h for all steps; also TRAPPING and CONSTRAIN
 *     n                                             run only the n-th call of vyrTest
 *
 * NO in front of a keyword negates it. The first keyword that is no step replaces the default checks, unless it has a + in
 * front: "+buf". To count its calls, vyrTest needs VyrGlobal.userVar to be the address of an int; else that must be 0.
 *
 * The settings are global, so only one thread at a time may use the harness.
 */
#ifndef VYR_TEST_HARNESS_H
#define VYR_TEST_HARNESS_H

#include "world.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Running ---- */

/* Steps whose rules are not linked are skipped. Returns 0, or the code of the last failure; 1 also when the decoded value
 * differs, except under E-XER; VYR_RC_BAD_ARGUMENT when world is NULL. The world's rules and flags are restored. */
VYR_API int vyrTest(VyrGlobal *world, int pdu, const void *value);

/* Decodes with the world's rules and passes the value to vyrTest. encoding then describes what follows the decoded octets.
 * Returns the code of the decoder or of vyrTest; 0 when the rules are not linked. The world traps memory faults from then
 * on. */
VYR_API int vyrTestEncoding(VyrGlobal *world, int pdu, VyrBuf *encoding);

/* vyrTestEncoding for each of several encodings. Returns how many failed. */
VYR_API int vyrTestMultipleEncodings(VyrGlobal *world, int pdu, VyrBuf *encodings, int count);

/* vyrTestEncoding for concatenated encodings, until one fails or the buffer is used up. */
VYR_API void vyrTestConcatenatedEncodings(VyrGlobal *world, int pdu, VyrBuf *encodings);

/* Prints an XML encoding with control characters as \x1B, and no more than 1024 characters between two tags. */
VYR_API void vyrPrintXmlEncodedMessage(VyrGlobal *world, const char *text, uint32_t length);

/* ---- Settings ---- */

/* Applies a settings string on top of the current settings. Returns non-zero if it has a keyword that is not a step. Unknown
 * words are ignored. */
VYR_API int vyrParseString(const char *text);

/* Like vyrParseString, but starts from the default checks, and steps in the string replace the earlier ones. Returns 1 if it
 * has a keyword that is not a step. Does nothing and returns 0 once vyrSetTestFlagsEx or vyrParseEnvironment has made the
 * settings final. */
VYR_API int vyrSetTestFlags(const char *text);

/* Settings from a program's arguments. Returns as vyrParseString does; a non-zero result makes the settings final. */
VYR_API int vyrSetTestFlagsEx(int argc, char **argv);

/* Final settings from the environment variable VYR_TEST_RULES, if it exists and none are final yet. vyrTest calls this. */
VYR_API int vyrParseEnvironment(void);

enum VyrTestFlags
{
    VYR_TEST_BRIEF = 0x200,
    VYR_TEST_TRACE = 0x400,
    VYR_TEST_PRINT = 0x800,
    VYR_TEST_COPY = 0x1000,
    VYR_TEST_CONSTRAINTS = 0x2000,
    VYR_TEST_BUFFERS = 0x4000,
    VYR_TEST_ONLY_COMPRESSED = 0x2000000,
    VYR_TEST_CHOP = 0x20000000,
    VYR_TEST_DEFAULTS = 0x40000000 /* no keyword has changed the checks yet */
};
#define VYR_TEST_FINAL 0x80000000u

/* The settings that a program may read and write directly. */
typedef struct VyrTestEnv
{
    int32_t *steps;          /* 0 to 8 in the order of the keywords above, 10 OER; at most 22, then 255 */
    uint32_t *encodingFlags; /* added to those of each step */
    uint32_t *decodingFlags;
    uint32_t *extraFlags; /* not used by the library */
    int32_t *chopCount;
    int32_t *quiet; /* not 0: steps only encode, and print less */
} VyrTestEnv;

/* Returns the VyrTestFlags, and through the arguments that are not NULL the selected call (0: all), the number of steps and the
 * VyrTestEnv. */
VYR_API uint32_t vyrGetTestEnv(int *run, int *stepCount, VyrTestEnv **record);

/* Always 0. It is there for programs that refer to it; the library never reads it. */
extern VYR_API const int vyrEncoderDecoderType;

#ifdef __cplusplus
}
#endif
#endif

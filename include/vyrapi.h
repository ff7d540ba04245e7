/* vyr: encodes, decodes, checks, copies, compares, prints and frees ASN.1 values.
 *
 * The library reads no ASN.1. It works from C structs and a control table that describes them (vyr/control_table.h); an ASN.1
 * compiler generates both, or you write them by hand. A program then needs:
 *
 *     VyrGlobal world;
 *     vyrinit(&world, controlTable);         initialize     vyr/world.h
 *     vyrSetEncodingRules(&world, VYR_DER);  optional       vyr/settings.h, vyr/flags.h
 *     vyrEncode(...); vyrDecode(...);        code values    vyr/coding.h
 *     vyrFreePDU(...); vyrFreeBuf(...);      free results   vyr/memory.h
 *     vyrterm(&world);                       clean up
 *
 * Functions that can fail return 0 for success, else a return code. vyr/messages.h lists the codes, vyrDescribeReturnCode
 * explains one, and vyrGetErrMsg gives the error message of the last call. Only vyrCheckConstraints sets none, unless the world
 * has VYR_API_CONSTRAINT_PATHS.
 *
 * A few names of the API have no prefix: encode, decode, COMPRESS and others. If they clash with names of yours, define
 * VYR_PREFIXED_NAMES_ONLY before you include any header of vyr. That hides them; the flags remain available as VYR_COMPRESS and
 * so on. One name stays taken: the library exports the variable pointerTbl, and the dynamic linker would put a variable of
 * yours in its place, for the library to overwrite. Make yours static, or give it hidden visibility.
 */
#ifndef VYRAPI_H
#define VYRAPI_H

/* Every program */
#include "vyr/coding.h"
#include "vyr/flags.h"
#include "vyr/memory.h"
#include "vyr/messages.h"
#include "vyr/settings.h"
#include "vyr/world.h"

/* Values */
#include "vyr/build.h"
#include "vyr/compare_copy.h"
#include "vyr/constraints.h"
#include "vyr/convert.h"
#include "vyr/memory_handles.h"
#include "vyr/object_sets.h"
#include "vyr/oid.h"
#include "vyr/open_types.h"
#include "vyr/print.h"
#include "vyr/print_value.h"
#include "vyr/real.h"
#include "vyr/time.h"
#include "vyr/values.h"
#include "vyr/xml.h"

/* Finding errors, compression */
#include "vyr/compression.h"
#include "vyr/debug.h"
#include "vyr/test_harness.h"
#include "vyr/trace_window.h"

/* Only control tables and generated code */
#include "vyr/alphabets.h"
#include "vyr/constraint_nodes.h"
#include "vyr/control_table.h"
#include "vyr/exer_decoder.h"
#include "vyr/exer_encoder.h"
#include "vyr/exer_table.h"
#include "vyr/link.h"
#include "vyr/oer.h"
#include "vyr/per.h"
#include "vyr/per_time.h"
#include "vyr/xer_decoder.h"
#include "vyr/xer_encoder.h"

/* Only memory managers */
#include "vyr/memory_manager.h"
#include "vyr/world_block.h"

#endif

/* vyr: encodes, decodes, checks, copies, compares, prints and frees ASN.1 values.
 *
 * A compiler has turned an ASN.1 specification into C structs and a control table. A program then needs:
 *
 *     VyrGlobal world;
 *     vyrinit(&world, controlTable);         set up         vyr/world.h
 *     vyrSetEncodingRules(&world, VYR_DER);  optional       vyr/settings.h, vyr/flags.h
 *     vyrEncode(...); vyrDecode(...);        work           vyr/coding.h
 *     vyrFreePDU(...); vyrFreeBuf(...);      free results   vyr/memory.h
 *     vyrterm(&world);                       end
 *
 * Functions that can fail return 0 for success, else a return code: vyr/messages.h lists them, vyrDescribeReturnCode
 * explains one, vyrGetErrMsg tells what went wrong where.
 */
#ifndef VYRAPI_H
#define VYRAPI_H

#include "vyr/alphabets.h"
#include "vyr/base.h"
#include "vyr/build.h"
#include "vyr/coding.h"
#include "vyr/compare_copy.h"
#include "vyr/compression.h"
#include "vyr/constraints.h"
#include "vyr/control_table.h"
#include "vyr/convert.h"
#include "vyr/debug.h"
#include "vyr/exer_decoder.h"
#include "vyr/exer_encoder.h"
#include "vyr/exer_table.h"
#include "vyr/flags.h"
#include "vyr/link.h"
#include "vyr/memory.h"
#include "vyr/memory_handles.h"
#include "vyr/memory_manager.h"
#include "vyr/messages.h"
#include "vyr/object_sets.h"
#include "vyr/oer.h"
#include "vyr/oid.h"
#include "vyr/open_types.h"
#include "vyr/per.h"
#include "vyr/per_time.h"
#include "vyr/print.h"
#include "vyr/print_value.h"
#include "vyr/real.h"
#include "vyr/settings.h"
#include "vyr/test_harness.h"
#include "vyr/time.h"
#include "vyr/trace_window.h"
#include "vyr/values.h"
#include "vyr/world.h"
#include "vyr/world_block.h"
#include "vyr/xer_decoder.h"
#include "vyr/xer_encoder.h"
#include "vyr/xml.h"

#endif

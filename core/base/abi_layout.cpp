// The public records are a binary interface: generated code and memory managers are compiled apart from the library. These are
// the sizes and offsets that a 32-bit program relies on; on 64 bits the same records grow with their pointers.
#include <cstddef>
#include <type_traits>

#include "vyr/exer_table.h"
#include "vyr/link.h"
#include "vyr/memory_manager.h"
#include "vyr/messages.h"
#include "vyr/values.h"
#include "vyr/world_block.h"

// Worlds are copied octet by octet.
static_assert(std::is_trivially_copyable_v<VyrGlobal> && std::is_standard_layout_v<VyrGlobal>);
static_assert(std::is_trivially_copyable_v<VyrWorldBlock> && std::is_standard_layout_v<VyrCallState>);

// A slot of the memory manager's table is known by its number.
static_assert(offsetof(VyrMemMgrTable, allocDecoded) == 9 * sizeof(void*));
static_assert(offsetof(VyrMemMgrTable, freePDU) == 18 * sizeof(void*));
static_assert(offsetof(VyrMemMgrTable, beginOutput) == 23 * sizeof(void*));
static_assert(offsetof(VyrMemMgrTable, markObj) == 35 * sizeof(void*));
static_assert(offsetof(VyrMemMgrTable, term) == 40 * sizeof(void*));
static_assert(offsetof(VyrMemMgrTable, getUserRoutines) == 51 * sizeof(void*));
static_assert(offsetof(VyrMemMgrTable, chainKind) == 63 * sizeof(void*));

static_assert(sizeof(VyrTimeStruct) == 18);

#if UINTPTR_MAX == UINT32_MAX
static_assert(sizeof(VyrGlobal) == 1776);
static_assert(offsetof(VyrGlobal, errMsg) == 256);
static_assert(offsetof(VyrGlobal, byteOffset) == 768);
static_assert(offsetof(VyrGlobal, mmPrivate) == 800);
static_assert(offsetof(VyrGlobal, errorRoutine) == 992);
static_assert(offsetof(VyrGlobal, block) == 1760);
static_assert(offsetof(VyrGlobal, unused) == 1764);
static_assert(sizeof(VyrWorldBlock) == 696);

static_assert(sizeof(VyrControlTable) == 60);
static_assert(offsetof(VyrControlTable, pduTagList) == 4);
static_assert(offsetof(VyrControlTable, version) == 8);
static_assert(offsetof(VyrControlTable, flags) == 10);
static_assert(offsetof(VyrControlTable, pduCount) == 12);
static_assert(offsetof(VyrControlTable, typeCount) == 14);
static_assert(offsetof(VyrControlTable, pduMap) == 16);
static_assert(offsetof(VyrControlTable, types) == 20);
static_assert(offsetof(VyrControlTable, fields) == 24);
static_assert(offsetof(VyrControlTable, values) == 28);
static_assert(offsetof(VyrControlTable, tags) == 32);
static_assert(offsetof(VyrControlTable, constraints) == 36);
static_assert(offsetof(VyrControlTable, componentConstraints) == 40);
static_assert(offsetof(VyrControlTable, namedOids) == 44);
static_assert(offsetof(VyrControlTable, namedOidCount) == 48);
static_assert(offsetof(VyrControlTable, objectSets) == 52);
static_assert(offsetof(VyrControlTable, objectSetCount) == 56);

static_assert(sizeof(VyrTypeEntry) == 40);
static_assert(offsetof(VyrTypeEntry, tagIndex) == 4);
static_assert(offsetof(VyrTypeEntry, subKind) == 8);
static_assert(offsetof(VyrTypeEntry, name) == 12);
static_assert(offsetof(VyrTypeEntry, size) == 16);
static_assert(offsetof(VyrTypeEntry, count) == 20);
static_assert(offsetof(VyrTypeEntry, lenWidth) == 24);
static_assert(offsetof(VyrTypeEntry, dataOffset) == 26);
static_assert(offsetof(VyrTypeEntry, flags) == 28);
static_assert(offsetof(VyrTypeEntry, index) == 30);
static_assert(offsetof(VyrTypeEntry, kind) == 32);
static_assert(offsetof(VyrTypeEntry, constraint) == 36);

static_assert(sizeof(VyrFieldEntry) == 12);
static_assert(offsetof(VyrFieldEntry, type) == 4);
static_assert(offsetof(VyrFieldEntry, presenceBit) == 6);
static_assert(offsetof(VyrFieldEntry, valueSlot) == 8);
static_assert(offsetof(VyrFieldEntry, flags) == 10);

static_assert(sizeof(VyrConstraintNode) == 8);
static_assert(offsetof(VyrConstraintNode, data) == 4);
static_assert(offsetof(VyrAlphabetWithBase, offsets) == 8);
static_assert(sizeof(VyrOuterReference) == 6);
static_assert(sizeof(VyrNamedOidEntry) == 12);
static_assert(sizeof(VyrComponentConstraint) == 6);
static_assert(sizeof(VyrInfoObject) == 16);
static_assert(sizeof(VyrInfoObjectSet) == 28);
static_assert(offsetof(VyrInfoObjectSet, keys) == 8);
static_assert(offsetof(VyrInfoObjectSet, keyCount) == 12);
static_assert(offsetof(VyrInfoObjectSet, count) == 24);
static_assert(sizeof(VyrMessageRow) == 12);
static_assert(sizeof(VyrOpenTypeValue) == 16);
static_assert(offsetof(VyrExtParms, countOffset) == 24);
static_assert(offsetof(VyrExtParms, tailOffset) == 28);
static_assert(offsetof(VyrExtParms, componentTags) == 32);
static_assert(sizeof(VyrExerNamespace) == 12);
static_assert(sizeof(VyrExerTable) == 48);
static_assert(offsetof(VyrExerTable, nsCount) == 16);
static_assert(offsetof(VyrExerTable, rootNames) == 32);
static_assert(offsetof(VyrExerTable, basePrefix) == 40);
static_assert(sizeof(VyrExerTypeInfo) == 32 && offsetof(VyrExerTypeInfo, extra) == 20);
static_assert(sizeof(VyrExerTypeExtra) == 32 && offsetof(VyrExerTypeExtra, nilIndex) == 24);
static_assert(sizeof(VyrExerNameTable) == 8 && sizeof(VyrExerName) == 8 && sizeof(VyrExerHashedName) == 8);
static_assert(offsetof(VyrExerQualifiedNames, emptyName) == 14);
static_assert(sizeof(VyrExerNamedValue64) == 12 && sizeof(VyrExerPosition) == 12);
#endif

/*
 * Translates between names and numbers by the E-XER table: names to values, values back to names,
 * and a root element to its PDU. A plain name table is a single name, a sorted array or a hash
 * table, and its kind picks the search. Qualified names, named values, restrictions and root
 * elements build on that look-up. A miss travels as none through the 16-bit look-ups, and the
 * outer functions turn it into nullopt or -1.
 */
#include "xml/exer/name_tables.hpp"

#include <algorithm>
#include <cstring>

#include "vyr/messages.h"

namespace vyr::exer {
namespace {

// The cast is unchecked. What data points to follows from the table's kind or flags, so callers
// must test those first.
template <class Record>
const Record& dataOf(const auto& table)
{
    return *static_cast<const Record*>(table.data);
}

std::span<const VyrExerName> entriesOf(const VyrExerSortedNames& sorted) { return {sorted.entries, sorted.count}; }

std::uint16_t lookUpSorted(const VyrExerSortedNames& sorted, std::string_view name)
{
    const auto entries = entriesOf(sorted);
    // Compares only name.size() characters, since name need not end in NUL. For "ab" among "a",
    // "ab", "abc" the search stops at "ab"; were that absent, it would stop at "abc", which isName
    // then rejects. An empty name can match the first entry only.
    const auto isBefore = [name](const VyrExerName& entry) {
        return !name.empty() && (!entry.name || std::strncmp(entry.name, name.data(), name.size()) < 0);
    };
    const auto found = std::ranges::partition_point(entries, isBefore);
    return found != entries.end() && isName(found->name, name) ? found->value : none;
}

std::uint16_t lookUpHashed(const VyrExerHashedNames& hashed, std::string_view name)
{
    if (hashed.size == 0) return none;
    // With seed 0, size 10 and the name "ab", the hash goes from 2 to 4 ^ 97 = 101 and then to 202
    // ^ 98 = 168, so the chain starts at entry 8. The cast of each octet keeps the result the same
    // whether or not char is signed.
    std::uint32_t hash = hashed.seed + static_cast<std::uint32_t>(name.size());
    for (const char octet : name) hash = hash * 2 ^ static_cast<std::uint8_t>(octet);
    for (std::uint32_t at = hash % hashed.size; at != none; at = hashed.entries[at].next)
        if (isName(hashed.entries[at].name, name)) return hashed.entries[at].value;
    return none;
}

template <class Entry>
std::span<const Entry> entriesOf(const VyrExerNamedValues& named)
{
    return {static_cast<const Entry*>(named.entries), named.count};
}

std::uint64_t valueOf(const VyrExerNamedValue64& entry) { return std::uint64_t{entry.high} << 32 | entry.low; }

} // namespace

std::uint16_t lookUp(const VyrExerNameTable& table, std::string_view name)
{
    switch (table.kind) {
        case VYR_EXER_ONE_NAME: return isName(dataOf<VyrExerName>(table).name, name) ? dataOf<VyrExerName>(table).value : none;
        case VYR_EXER_SORTED_NAMES: return lookUpSorted(dataOf<VyrExerSortedNames>(table), name);
        case VYR_EXER_HASHED_NAMES: return lookUpHashed(dataOf<VyrExerHashedNames>(table), name);
        default: return none;
    }
}

std::uint16_t lookUp(const VyrExerQualifiedNames& table, std::string_view uri, std::string_view localName)
{
    if (localName.empty()) return table.emptyName;
    if (table.flags & VYR_EXER_BY_NAMESPACE) {
        const auto& list = dataOf<VyrExerNamespaceList>(table);
        // The first entry with this namespace decides. Kind 0 gives its value whatever the local
        // name is; with kind 1 the value is the index of the name table to search.
        for (const VyrExerListedNamespace& entry : std::span{list.entries, list.count}) {
            if (!isNamespace(entry.name, uri)) continue;
            if (entry.kind == 0) return entry.value;
            return entry.kind == 1 && entry.value != none ? lookUp(list.names[entry.value], localName) : none;
        }
        return table.otherNamespace;
    }
    if (table.flags & VYR_EXER_ONE_NAMESPACE)
        return isNamespace(table.namespaceName, uri) ? lookUp(dataOf<VyrExerNameTable>(table), localName)
                                                     : table.otherNamespace;

    const auto& distinct = dataOf<VyrExerDistinctNames>(table);
    // Here a local name has one meaning at most. If that belongs to another namespace the result
    // is none, not otherNamespace.
    const std::uint16_t index = lookUp(distinct.names, localName);
    if (index == none || !isNamespace(distinct.meanings[index].namespaceName, uri)) return none;
    return static_cast<std::uint16_t>(distinct.meanings[index].value);
}

std::optional<std::uint64_t> valueNamed(const VyrExerNamedValues* named, std::string_view name)
{
    // The index is used below without a test against count, so the name table may hold only
    // indexes of existing entries.
    const std::uint16_t index = named ? lookUp(named->names, name) : none;
    if (index == none) return std::nullopt;
    switch (named->form) {
        case VYR_EXER_VALUES_BY_INDEX: return index;
        case VYR_EXER_VALUES_32: return entriesOf<VyrExerNamedValue32>(*named)[index].value;
        case VYR_EXER_VALUES_64: return valueOf(entriesOf<VyrExerNamedValue64>(*named)[index]);
        default: return std::nullopt;
    }
}

const char* nameOfValue(const VyrExerNamedValues* named, std::uint64_t value)
{
    if (!named) return nullptr;
    if (named->form == VYR_EXER_VALUES_BY_INDEX) return value < named->count ? entriesOf<const char*>(*named)[value] : nullptr;
    // Entries have 32 bits but value has 64, so both extensions are tried: an entry of 0xFFFFFFFF
    // matches 4294967295 as well as -1. The first match wins.
    if (named->form == VYR_EXER_VALUES_32) {
        for (const VyrExerNamedValue32& entry : entriesOf<VyrExerNamedValue32>(*named))
            if (value == entry.value || static_cast<std::int64_t>(value) == static_cast<std::int32_t>(entry.value))
                return entry.name;
    } else if (named->form == VYR_EXER_VALUES_64) {
        for (const VyrExerNamedValue64& entry : entriesOf<VyrExerNamedValue64>(*named))
            if (value == valueOf(entry)) return entry.name;
    }
    return nullptr;
}

bool allows(const VyrExerRestriction* restriction, std::string_view uri)
{
    if (!restriction) return true;
    const VyrExerNameTable& table = restriction->namespaces;

    // An array of namespaces need not be sorted.
    const auto lists = [uri](const VyrExerName& entry) { return entry.value != none && isNamespace(entry.name, uri); };
    const bool listed = table.kind == VYR_EXER_SORTED_NAMES
                            ? std::ranges::any_of(entriesOf(dataOf<VyrExerSortedNames>(table)), lists)
                            : lookUp(table, uri) != none;
    // Without EXCEPT a listed namespace is allowed; with it, an unlisted one is.
    return listed != ((restriction->flags & VYR_EXER_EXCEPT) != 0);
}

std::uint16_t findNamespace(std::span<const VyrExerNamespace> namespaces, std::string_view uri)
{
    const auto found = std::ranges::find_if(namespaces, [uri](const auto& entry) { return isNamespace(entry.name, uri); });
    return found == namespaces.end() ? none : static_cast<std::uint16_t>(found - namespaces.begin());
}

int findPdu(const VyrControlTable& types, const VyrExerTable& table, std::string_view uri, std::string_view localName)
{
    if (table.rootNames) {
        const std::uint16_t pdu = lookUp(*table.rootNames, uri, localName);
        // As an int, the 16-bit none would look like a valid PDU number, hence the change to -1.
        return pdu == none ? -1 : pdu;
    }
    if (!(table.flags & VYR_EXER_SEARCH_ROOT_NAMES)) return -1;
    // PDU numbers start at 1, so a match at pduMap[0] returns 1. Without a root name table this
    // goes through the PDUs one by one.
    for (int i = 0; i < types.pduCount; ++i) {
        if (types.pduMap[i] == VYR_NO_TYPE) continue;
        const Info info = infoOf(table, types.pduMap[i]);
        if (isName(info->name, localName) && isNamespace(namespaceName(table, info->nsIndex), uri)) return i + 1;
    }
    return -1;
}

} // namespace vyr::exer

int vyrIdentifyPDUByEXERName(VyrGlobal* world, const char* namespaceName, const char* localName, int* pdu)
{
    using namespace vyr::exer;
    const VyrExerTable* const table = world ? exerTableOf(*world) : nullptr;
    if (!table || !localName || !*localName || !pdu) return VYR_RC_BAD_ARGUMENT;
    *pdu = findPdu(*world->controlTable, *table, viewOf(namespaceName), localName);
    // *pdu is written even when the call fails. Both -1 and a 0 that came from the table count as
    // no PDU.
    return *pdu < 1 ? VYR_RC_INVALID_ENCODING : 0;
}

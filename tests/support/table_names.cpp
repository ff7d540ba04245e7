/*
 * Builds the lookup tables that lead from XML names to 16-bit values. qualifiedNames sorts the
 * names by namespace, chooses one of three layouts and has nameTable build the tables of local
 * names, which are hashed, single or sorted. Inner arrays are copied into the records before the
 * structures that point to them.
 */
#include "tests/support/table_names.hpp"

namespace vyr::test {
namespace {

using Names = std::map<std::string, std::uint16_t>;

// As many buckets as names; those that collide follow behind them.
const VyrExerHashedNames* hashedNames(TableRecords& records, const Names& names)
{
    // The names must not be empty, as their number is the divisor; nameTable sees to that.
    constexpr std::uint32_t seed = 7;
    std::vector<VyrExerHashedName> entries(names.size(), {nullptr, VYR_EXER_NONE, VYR_EXER_NONE});
    for (const auto& [name, value] : names) {
        auto hash = static_cast<std::uint32_t>(seed + name.size());
        for (const unsigned char octet : name) hash = hash * 2 ^ octet;
        const std::size_t bucket = hash % names.size();
        std::uint16_t next = VYR_EXER_NONE;
        // The newcomer takes the bucket and the earlier entry moves to the end, keeping its own
        // link. With "a" and "c" the hashes are 113 and 115, both in bucket 1 of 2: "a" moves to
        // index 2, "c" links to it, and bucket 0 keeps its null name.
        if (entries[bucket].name) {
            next = static_cast<std::uint16_t>(entries.size());
            entries.push_back(entries[bucket]);
        }
        entries[bucket] = {records.text(name), next, value};
    }
    return kept(records, VyrExerHashedNames{kept(records, entries), seed, static_cast<std::uint16_t>(names.size())});
}

} // namespace

VyrExerNameTable nameTable(TableRecords& records, const Names& names, bool hashed)
{
    if (hashed && !names.empty()) return {VYR_EXER_HASHED_NAMES, hashedNames(records, names)};
    std::vector<VyrExerName> entries;
    // The map hands out its names in ascending order, which the sorted form relies on.
    for (const auto& [name, value] : names) entries.push_back({records.text(name), value});
    if (entries.size() == 1) return {VYR_EXER_ONE_NAME, kept(records, entries)};
    return {VYR_EXER_SORTED_NAMES,
            kept(records, VyrExerSortedNames{static_cast<std::uint16_t>(entries.size()), kept(records, entries)})};
}

const VyrExerQualifiedNames* qualifiedNames(TableRecords& records, const std::map<QualifiedName, std::uint16_t>& names,
                                            bool hashed)
{
    // Keyed by address and not by text, so equal namespaces must come as the same pointer.
    std::map<const char*, Names> byNamespace;
    Names distinct;
    std::vector<VyrExerNameMeaning> meanings;
    for (const auto& [name, value] : names) {
        byNamespace[name.first][name.second] = value;
        // The value here is an index into meanings. A local name in two namespaces overwrites its
        // first index, which leaves distinct smaller than names and rules out the shared table
        // below.
        distinct[name.second] = static_cast<std::uint16_t>(meanings.size());
        meanings.push_back({name.first, value});
    }

    VyrExerQualifiedNames table{.otherNamespace = VYR_EXER_NONE, .emptyName = VYR_EXER_NONE};
    if (byNamespace.size() == 1) {
        table.flags = VYR_EXER_ONE_NAMESPACE;
        table.namespaceName = byNamespace.begin()->first;
        table.data = kept(records, nameTable(records, byNamespace.begin()->second, hashed));
    } else if (hashed && distinct.size() == names.size()) {
        table.data = kept(records, VyrExerDistinctNames{nameTable(records, distinct, hashed), kept(records, meanings)});
    } else {
        std::vector<VyrExerListedNamespace> entries;
        std::vector<VyrExerNameTable> tables;
        for (const auto& [namespaceName, localNames] : byNamespace) {
            entries.push_back({namespaceName, 1, static_cast<std::uint16_t>(tables.size())});
            tables.push_back(nameTable(records, localNames, hashed));
        }
        table.flags = VYR_EXER_BY_NAMESPACE;
        table.data = kept(records, VyrExerNamespaceList{static_cast<std::uint32_t>(entries.size()), kept(records, entries),
                                                        kept(records, tables)});
    }
    return kept(records, table);
}

} // namespace vyr::test

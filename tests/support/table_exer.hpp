// The E-XER table that a compiler would write for the types of a TableBuilder, with or without encoding instructions.
//
//     const Type price = t.sequence<Price>("Price", {
//         t.field("currency", t.utf8String().attribute(), &Price::currency),
//         t.field("amount", t.real().decimal().untagged(), &Price::amount),
//     }).inNamespace("urn:shop", "s");
//     t.exer().modifiedEncodings = true;                      // table_instructions.hpp
//     World world(t.pdu(price), linkOf(rulesNamed("E-XER"), t));
//
// Components find their roles as X.693 orders them: the embedded values come first, then the order; the component of USE-NIL
// is the last one that is no attribute. An UNTAGGED component with character data is the content of its SEQUENCE. The
// enumerators of an order are called like the components.
//
// A root value has its record at the PDU number, all others at their type index. The builder numbers types as they come, so the
// world gets a copy of the types and fields in which nothing refers to the indexes 1 to pduCount. There each list has an
// element type of its own, because what its record says depends on the list. Reach these types through the world's pduMap.
#pragma once

#include <set>
#include <span>
#include <vector>

#include "tests/support/table_names.hpp"
#include "tests/support/table_types.hpp"

namespace vyr::test {

class ExerTableWriter
{
public:
    // described: the type of each entry of the table.
    ExerTableWriter(TableRecords& records, std::span<const Type> described, const ExerOptions& options);

    // Changes the types, fields and PDU map of table; the map is the builder's own copy.
    const VyrExerTable& write(VyrControlTable& table);

private:
    using Index = std::uint16_t;

    struct Entry
    {
        VyrTypeEntry type;
        const Type* described;
        const Type* list = nullptr; // that it is the element of
    };

    struct Member
    {
        const VyrFieldEntry* field;
        Index type;
        std::string name; // the identifier
    };

    // The elements with which a value may begin.
    struct Start
    {
        void add(const Start& other);
        bool overlaps(const Start& other) const;

        std::set<QualifiedName> names;
        bool isAny = false;
    };

    // table_exer.cpp
    void renumber(const VyrControlTable& table);
    void listNamespaces();
    Index addNamespace(const ExerOptions::Namespace& entry);
    Index namespaceIndex(const std::string& name) const;
    const char* namespaceText(const std::string& name) const;
    const VyrExerQualifiedNames* rootNames() const;

    VyrExerTypeInfo record(Index type) const;
    void describeSequence(Index type, VyrExerTypeInfo& record, VyrExerTypeExtra& extra) const;
    void describeOrder(Index type, VyrExerTypeInfo& record, VyrExerTypeExtra& extra) const;
    void describeChoice(Index type, VyrExerTypeInfo& record, VyrExerTypeExtra& extra) const;
    const VyrExerNamedValues* namedValues(Index type) const;
    const VyrExerRestriction* restriction(const Namespaces& allowed) const;

    // table_exer_content.cpp: what follows from the instructions
    const Instructions& instructions(Index type) const { return entries_[type].described->instructions; }
    bool is(Index type, std::uint32_t flags0) const { return (instructions(type).flags0 & flags0) != 0; }
    bool isModified(Index type) const { return options_.modifiedEncodings || is(type, VYR_EXER_MODIFIED_ENCODINGS); }
    bool isAttribute(Index type) const { return is(type, VYR_EXER_ATTRIBUTE | VYR_EXER_ANY_ATTRIBUTES); }
    bool isHashed() const { return options_.lookups == ExerOptions::Lookups::hashed; }
    std::vector<Member> members(Index type) const;
    std::vector<NamedNumber> identifiers(Index type) const;
    std::string typeName(Index type) const;
    QualifiedName elementName(Index type, const std::string& identifier) const;
    bool isCharacterData(Index type) const;
    bool isBareItem(Index type) const;
    bool isElementContent(Index parent, std::size_t index) const;
    Index contentIndex(Index type) const;
    std::uint32_t leastCount(Index type) const;
    bool contentMayBeEmpty(Index type, std::set<Index> path = {}) const;
    bool mayBeNothing(Index type, std::set<Index> path = {}) const;
    bool holdsQNames(Index type, std::set<Index> path = {}) const;
    bool ownsBlocks(Index type) const;
    bool isOrdered(Index type) const;
    Start startOf(Index type, const std::string& identifier, std::set<Index> path = {}) const;
    Start startOfContent(Index type, std::set<Index> path) const;
    std::vector<std::size_t> candidates(Index type, std::size_t first, bool inAnyOrder, const std::set<Index>& path = {}) const;
    std::pair<std::uint32_t, const VyrExerQualifiedNames*> matching(Index type,
                                                                    const std::vector<std::size_t>& candidates) const;
    const void* matchingRecord(Index type) const;

    TableRecords& records_;
    const ExerOptions& options_;
    std::vector<Entry> entries_;
    std::vector<VyrFieldEntry> fields_;
    std::vector<Index> pdus_;
    std::vector<VyrExerNamespace> namespaces_;
    Index controlNs_ = VYR_EXER_NONE, rootNs_ = VYR_EXER_NONE;
};

} // namespace vyr::test

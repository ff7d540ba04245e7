/*
 * Holds the table of encoding rules that tests run over, and what they need to use a row of it.
 * rows() builds the table once; allRules() and rulesNamed() hand out pointers and references into
 * it, so it must not change afterwards. Each row joins the number and flags of the rules to a link
 * function from rules_links, a predicate for the types served, and the differences accepted
 * between encoder and decoder. linkOf() turns a row into the start-up function of a world, and
 * hasPart() searches a type and its parts with a predicate.
 */
#include "tests/support/rules.hpp"

#include <memory>
#include <set>
#include <string>

#include "core/table/kind.hpp"
#include "tests/support/rules_links.hpp"

namespace vyr::test {
namespace {

using enum Rules::Trait;

// Takes in every kind numbered from the first of these to the last, so it depends on the order of
// the VYR_KIND_ constants.
bool isSegmented(const VyrTypeEntry& type)
{
    return type.kind >= VYR_KIND_OCTET_STRING_LINK_UNBND && type.kind <= VYR_KIND_ANY_DLINK;
}

bool isDeferred(const VyrTypeEntry& type)
{
    return type.kind == VYR_KIND_OPEN_TYPE_REF_A || type.kind == VYR_KIND_OPEN_TYPE_REF_B;
}

// An extensible structure or choice counts as well, as it may keep additions that it does not know
// in their encoded form.
bool holdsEncoding(const VyrTypeEntry& type)
{
    const Family family = kindInfo(type).family;
    const bool keepsUnknown = (family == Family::structure || family == Family::choice) && type.flags & VYR_TYPE_EXTENSIBLE;
    return family == Family::any || family == Family::openType || keepsUnknown;
}

bool berServes(const VyrTypeEntry& type) { return type.kind != VYR_KIND_ANY_VARYING; }
bool perServes(const VyrTypeEntry& type) { return !isSegmented(type) && !isDeferred(type); }
bool oerServes(const VyrTypeEntry& type) { return !isSegmented(type); }
bool xmlServes(const VyrTypeEntry& type) { return !isSegmented(type) && type.kind != VYR_KIND_ANY_VARYING; }

// What the binary rules have in common. OER gets no more than this, while BER and PER add traits
// of their own.
constexpr unsigned binary = refusesAnyCut | countsOctets | fillsBuffer;
constexpr unsigned berTraits = binary | knowsLength | hasTags | decodesWaiting | containsOtherRules;
constexpr unsigned perTraits = binary | knowsLength | decodesWaiting | containsOtherRules;
constexpr unsigned xmlTraits = isXml | decodesWaiting | containsOtherRules;

const std::vector<Rules>& rows()
{
    // These static lists are built in the order in which they stand, and later ones copy entries
    // of earlier ones by position. An entry put in front of others changes what ofBer[2], ofOer[0]
    // or ofXer[1] mean below.
    static const std::vector<Rules::Difference> ofBer = {
        {"only the encoder looks at the size of a string in segments", "E0016", isSegmented},
        {"only the encoder checks UTF-8 that is held as octets", "E0120"},
        {"and an OID-IRI", "OID internationalized resource identifier value"},
        {"and the fields of a time", "E0012", [](const VyrTypeEntry& type) { return type.kind == VYR_KIND_TIME; }},
    };

    // The fourth entry of ofBer is not taken over: here E0012 is accepted whatever types the value
    // has, not only with a time in it.
    static const std::vector<Rules::Difference> ofCanonicalBer = {
        ofBer[0],
        ofBer[1],
        ofBer[2],
        {"CER cuts long strings into segments, of which no object is made", "D0165"},
        {"the text of a time is read only to make it canonical", "E0012"},
        {"times must be in UTC (X.690 11.7.1, 11.8.1)", "E0013"},
    };

    static const std::vector<Rules::Difference> ofPer = {
        {"only the decoder limits an identifier, to 225 octets and to 40 arcs in an array", "D0015"},
        {"only the encoder checks the fields of a time", "E0012",
         [](const VyrTypeEntry& type) { return type.kind == VYR_KIND_TIME; }},
        {"only the encoder checks the first arcs, and that there are any", "E0010"},
        {"only the encoder refuses surrogates, U+FFFE and U+FFFF in a wide UTF8String", "E0119"},
    };

    static const std::vector<Rules::Difference> ofOer = {
        {"a REAL that may be text comes back as text", "",
         [](const VyrTypeEntry& type) { return type.kind == VYR_KIND_REAL_MIXED; }},
        {"only the encoder looks at the third arc below {0 0}", "Bad OBJECT IDENTIFIER: 2"},
        {"an identifier in a linked list has at most 20 arcs", "E0016",
         [](const VyrTypeEntry& type) { return type.kind == VYR_KIND_OBJID_LINK; }},
        {"only the encoder refuses surrogates, U+FFFE and U+FFFF in a wide UTF8String", "E0119"},
        {"only the decoder holds an OCTET STRING in a block of its own to the bound of its array", "D0063",
         [](const VyrTypeEntry& type) { return type.kind == VYR_KIND_OCTET_STRING_VARYING && type.flags & VYR_TYPE_POINTER; }},
    };

    static const std::vector<Rules::Difference> ofXer = {
        ofOer[0],
        {"all numbers without an enumerator are written with one identifier", "",
         [](const VyrTypeEntry& type) {
             return kindInfo(type).family == Family::enumerated && type.flags & VYR_TYPE_EXTENSION_ENUM;
         }},
        {"a deferred value <T></T> comes back as <T/>", "", isDeferred},
        {"kept additions and deferred values are checked more closely when they are written", "E0037", holdsEncoding},
        {"their tags, too, which may have neither attributes nor prefixes", "E016", holdsEncoding},
        {"so are their references to characters, under CXER", "invalid escape sequence", holdsEncoding},
        {"an encoding that is no well-formed element needs hexadecimal digits", "OpenTypes in HEX", holdsEncoding},
        {"which CXER does not allow for a contained value", "for contained type should have been used"},
        {"decoders may leave the text of a time unchecked, and the encoder rewrites it", "E0012"},
        {"under CXER times must be in UTC (X.693 9.10, 9.11)", "E0013"},
        {"only the encoder refuses surrogates and code points that XML lacks", "E0175"},
    };

    static const std::vector<Rules::Difference> ofExer = {
        ofOer[0],
        ofXer[1],
        {"the decoder does not check the names and characters inside an element that it keeps", "E0256"},
        {"nor those of a kept attribute; a kept extension that is no element is taken for one", "E0247"},
        {"nor whether a kept attribute is repeated", "E0218"},
        {"nor end tags in a deferred value", "E0037", isDeferred},
        {"only the encoder refuses U+FFFE, U+FFFF, and control characters in the elements of mixed content", "E0175"},
        {"BASE64 skips foreign characters (RFC 2045 6.8), so an item of a LIST may come out empty", "E0237",
         [](const VyrTypeEntry& type) { return kindInfo(type).family == Family::octetString; }},
        {"control characters in the unchecked text of a time go out as elements, which no time may hold", "Expecting XML",
         [](const VyrTypeEntry& type) { return type.kind == VYR_KIND_TIME; }},
    };

    // Each row takes a copy of its list of differences, so the lists must be complete before this
    // line.
    static const std::vector<Rules> table = {
        {"BER", VYR_BER, DEFINITE, berTraits, linkBer, berServes, ofBer},
        {"BER-indefinite", VYR_BER, INDEFINITE, berTraits, linkBer, berServes, ofBer},
        {"DER", VYR_DER, 0, berTraits & ~knowsLength, linkBer, berServes, ofCanonicalBer}, // it is counted as BER
        {"CER", VYR_CER, 0, berTraits, linkBer, berServes, ofCanonicalBer},

        {"PER", VYR_PER_ALIGNED, 0, perTraits, linkPer, perServes, ofPer},
        {"UPER", VYR_PER_UNALIGNED, 0, perTraits, linkPer, perServes, ofPer},

        {"OER", VYR_OER, 0, binary, linkOer, oerServes, ofOer},

        {"XER", VYR_XER, 0, xmlTraits, linkXer, xmlServes, ofXer},
        {"CXER", VYR_CXER, 0, xmlTraits, linkXer, xmlServes, ofXer},

        {"E-XER", VYR_EXER, COMPACT_XER_ENCODING | VYR_CHECK_STORED_XML, xmlTraits, linkExer, xmlServes, ofExer},
    };
    return table;
}

} // namespace

const std::vector<const Rules*>& allRules()
{
    // Points to the rows themselves, not to copies, and can be kept because the table is static.
    static const std::vector<const Rules*> all = [] {
        std::vector<const Rules*> pointers;
        for (const Rules& rules : rows()) pointers.push_back(&rules);
        return pointers;
    }();
    return all;
}

const Rules& rulesNamed(std::string_view name)
{
    for (const Rules& rules : rows())
        if (rules.name == name) return rules;
    // No return follows this call, so cannot must not come back.
    cannot("no rules are called " + std::string{name});
}

// The function returned refers to rules and types instead of copying them, so both must live as
// long as it may be called. Copies of the function share one Written through the shared pointer.
LinkFunction linkOf(const Rules& rules, TableBuilder& types)
{
    // The E-XER table takes long to write, and fuzz targets start many worlds with one control table.
    struct Written
    {
        const VyrTypeEntry* types;
        const void* exerTable;
    };
    return [&rules, &types, last = std::make_shared<Written>()](VyrGlobal* world) {
        // Both members start as null, so the first world with types finds no table here and
        // linkExer writes one. The next world with the same array of types gets that table before
        // linkExer looks for it. Only the latest array is remembered: worlds that alternate
        // between two arrays have the table written again each time.
        if (last->types == world->controlTable->types) world->block->exerTable = last->exerTable;
        if (rules.link != linkBer) linkBer(world, types);
        rules.link(world, types);
        // Of the link functions only linkExer sets a table; a new one is remembered with the array
        // that it was written for.
        if (world->block->exerTable != last->exerTable) *last = {world->controlTable->types, world->block->exerTable};
    };
}

bool hasPart(const VyrControlTable& table, const VyrTypeEntry& type, const std::function<bool(const VyrTypeEntry&)>& isSuch)
{
    // Types may contain themselves, so an index is put on the stack once at most. Say type 3 is a
    // SEQUENCE with a component of type 5, a list of type 3: the search takes 3, then 5, then 3
    // again, since the start was given without its index. It then finds 5 already seen and ends.
    std::set<std::uint16_t> seen;
    std::vector<const VyrTypeEntry*> waiting = {&type};
    const auto visit = [&](std::uint16_t index) {
        if (seen.insert(index).second) waiting.push_back(&table.types[index]);
    };
    while (!waiting.empty()) {
        const VyrTypeEntry& part = *waiting.back();
        waiting.pop_back();
        if (isSuch(part)) return true;
        const KindInfo& kind = kindInfo(part);
        // For a list, index is the number of the element's type. For the families below it is the
        // place of the first of count consecutive fields, each of which names a type.
        if (kind.isList()) visit(part.index);
        if (kind.family == Family::structure || kind.family == Family::choice || kind.family == Family::containing)
            for (std::uint32_t i = 0; i < part.count; ++i) visit(table.fields[part.index + i].type);
    }
    return false;
}

} // namespace vyr::test

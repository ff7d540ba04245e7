// The encoding rules as tests, fuzz targets and benchmarks know them: one row for each, in rules.cpp.
//
//     const Rules& per = rulesNamed("PER");
//     World world(types, linkOf(per, types));
//     EXPECT_EQ(world.encode(per.number, value), hex("..."));
//
// Each row of allRules() runs through tests/coder/sweeps_test.cpp, fuzz/ and bench/.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "tests/support/table_builder.hpp"

namespace vyr::test {

struct Rules
{
    enum Trait : unsigned
    {
        refusesAnyCut = 0x1,       // no encoding is the start of another one
        knowsLength = 0x2,         // vyrDetermineEncodingLength is exact
        countsOctets = 0x4,        // vyrGetBytesReadByDecoder is the length of the encoding
        fillsBuffer = 0x8,         // a caller's buffer of just that length is enough
        isXml = 0x10,              // so what an open type or ANY holds is XML too
        hasTags = 0x20,            // BER and its subsets: what an open type or ANY holds is a tag, a length and contents
        decodesWaiting = 0x40,     // an open type is decoded also when its key comes behind it
        containsOtherRules = 0x80, // CONTAINING ... ENCODED BY may name rules other than these
        encodesOnly = 0x100
    };

    // Why, by design, a decoded value may be refused by the encoder or come back as another one. Beside the reasons that all
    // rules share: fuzz/excuses.cpp.
    struct Difference
    {
        const char* why;
        std::string_view message;                        // the encoder or the decoder fails with a message that holds this
        bool (*concerns)(const VyrTypeEntry&) = nullptr; // only values with a part of such a type. Without message: it changes
    };

    bool has(Trait trait) const { return (traits & trait) != 0; }

    const char* name;
    std::uint32_t number; // VyrEncodingRules
    std::uint32_t flags;  // for the encoder
    unsigned traits;
    void (*link)(VyrGlobal*, TableBuilder&); // the coder with all its routines, as generated code would
    bool (*serves)(const VyrTypeEntry&);     // values of this type are encoded and decoded, if its parts are
    std::vector<Difference> differences = {};
};

const std::vector<const Rules*>& allRules();
const Rules& rulesNamed(std::string_view name);

// For World and TableBuilder::table, whose start-up then also allows the rules' numbers in vyrSetEncodingRules. The BER coder
// comes with all: values are compared by their DER, and CONTAINING may name it.
LinkFunction linkOf(const Rules& rules, TableBuilder& types);

// Whether a type, or a component, element or contained type anywhere within it, is such a one.
bool hasPart(const VyrControlTable& table, const VyrTypeEntry& type, const std::function<bool(const VyrTypeEntry&)>& isSuch);

} // namespace vyr::test

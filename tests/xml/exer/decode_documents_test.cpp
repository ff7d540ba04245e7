// What the encoder's tests write is read back: as it stands, and as other XML tools would rewrite it.
#include <gtest/gtest.h>

#include <regex>

#include "core/table/kind.hpp"
#include "tests/xml/exer/documents.hpp"
#include "tests/xml/exer/xmllint.hpp"
#include "xml/exer/type_info.hpp"

namespace vyr::test {
namespace {

// Kept XML is part of the value as it is spelt. So is white space among embedded texts.
bool dependsOnSpelling(const VyrControlTable& types, const VyrExerTable& table, int pdu, std::string_view option)
{
    return hasPart(types, types.types[types.pduMap[pdu - 1]], [&](const VyrTypeEntry& type) {
        const exer::Info info = exer::infoOf(table, static_cast<std::size_t>(&type - types.types));
        const Family family = kindInfo(type).family;
        if (info.is(VYR_EXER_ANY_ELEMENT, VYR_EXER_ANY_ATTRIBUTES) || family == Family::openType || family == Family::any)
            return true;
        return option == "--format" && info.is(VYR_EXER_EMBED_VALUES);
    });
}

class ExerReadBack : public testing::TestWithParam<DocumentGroup>
{
protected:
    ExerReadBack() { GetParam().describe(documents); }

    Documents documents;
};

TEST_P(ExerReadBack, PassesTheSweeps) { documents.sweep(rulesNamed("E-XER")).all(); }

// Canonical XML has other tags for empty elements, another order of attributes, and other escapes.
TEST_P(ExerReadBack, AlsoWhenAnotherToolHasRewrittenIt)
{
    const Sweep sweep = documents.sweep(rulesNamed("E-XER"));
    SweepWorld world{sweep};
    for (const std::string option : {"--c14n", "--format"}) {
        for (const Sweep::Sample& sample : sweep.samples) {
            if (dependsOnSpelling(*world.controlTable, *exer::exerTableOf(world), sample.pdu, option)) continue;
            const std::string written{sample.octets->begin(), sample.octets->end()};
            // The tool indents the element of a control character, and leaves "&" in a namespace name unescaped.
            if (std::regex_search(written, std::regex{option == "--format" ? "<(\\w+:)?bel" : "xmlns[^>]*&"})) continue;
            const std::string text = xmllint("--nowarning " + option, {written});
            const testing::ScopedTrace trace{sample.line.file, sample.line.number, sample.what + ": " + text};
            void* value = nullptr;
            ASSERT_EQ(world.decodeInto(sample.pdu, Octets{text.data(), text.size()}, value), 0) << world.message();
            EXPECT_EQ(vyrCmpValue(&world, sample.pdu, sample.value, value), 0);
            vyrFreePDU(&world, sample.pdu, value);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Groups, ExerReadBack, testing::ValuesIn(documentGroups()),
                         [](const auto& info) { return std::string{info.param.name}; });

} // namespace
} // namespace vyr::test

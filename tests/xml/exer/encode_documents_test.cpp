// Each encoding instruction: the documents of documents.hpp, and the values that must be refused.
#include <gmock/gmock.h>

#include "tests/xml/exer/documents.hpp"
#include "tests/xml/exer/xmllint.hpp"

namespace vyr::test {
namespace {

// The constructor runs the group's describe() on a new Documents for each test, so a test may
// change documents or rules without affecting the next one.
struct ExerEncoder : testing::TestWithParam<DocumentGroup>
{
    ExerEncoder()
    {
        GetParam().describe(documents);
        rules.traits |= Rules::encodesOnly;
    }

    Documents documents;
    Rules rules = rulesNamed("E-XER");
};

TEST_P(ExerEncoder, WritesTheDocuments)
{
    // The sweep outlives the world that is made from it. The inner block ends that world before
    // sweep.all() is called.
    const Sweep sweep = documents.sweep(rules);
    {
        SweepWorld world{sweep};
        for (const Documents::Document& document : documents.all) {
            const testing::ScopedTrace trace{document.line.file, document.line.number, document.what};
            const Octets written = world.encoded(document.pdu, document.value);
            // The failure text is put before the octets, so an encoding that fails shows its
            // message in the mismatch instead of an empty string.
            EXPECT_EQ(written.failure + std::string(written.begin(), written.end()), document.text);
        }
    }
    if (!HasFailure()) sweep.all();
}

TEST_P(ExerEncoder, RefusesWithoutLeavingABlock)
{
    const Sweep sweep = documents.sweep(rules);
    inAnyMemory([&] {
        // If a pass has already failed, a further one returns at once and does not report the same
        // mismatch again.
        if (HasFailure()) return;
        SweepWorld world{sweep};
        for (const Documents::Refusal& refusal : documents.refusals) {
            const testing::ScopedTrace trace{refusal.line.file, refusal.line.number, refusal.what};
            VyrBuf output{};
            EXPECT_EQ(world.encodeInto(refusal.pdu, refusal.value, output), refusal.code);
            EXPECT_THAT(world.message(), testing::HasSubstr(refusal.message));
            // A refusal must leave neither a pointer nor a length in the output, so the caller has
            // nothing to free.
            EXPECT_TRUE(!output.value && output.length == 0);
        }
    });
}

// Also with the other layout. It tells of a namespace that is not declared without failing, so it must say nothing at all.
TEST_P(ExerEncoder, IsWellFormedForXmllint)
{
    std::vector<std::string> texts;
    for (const bool isCompact : {true, false}) {
        documents.isCompact = isCompact;
        const Sweep sweep = documents.sweep(rules);
        SweepWorld world{sweep};
        for (const Documents::Document& document : documents.all) {
            const Octets written = world.encoded(document.pdu, document.value);
            texts.emplace_back(written.begin(), written.end());
        }
    }
    // An empty result means both that nothing was printed and that the exit code was 0, since
    // xmllint() appends "failed" otherwise.
    EXPECT_EQ(xmllint("--noout --nowarning", texts), "");
}

// The group's name becomes the end of the test's name, so it must be unique among the groups and
// hold only what GoogleTest allows there.
INSTANTIATE_TEST_SUITE_P(, ExerEncoder, testing::ValuesIn(documentGroups()), [](const auto& info) { return info.param.name; });

} // namespace
} // namespace vyr::test

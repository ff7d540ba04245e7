// What the encoder's tests write is read back: as it stands, and as other XML tools would rewrite it.
#include <gtest/gtest.h>

#include "tests/xml/exer/documents.hpp"

namespace vyr::test {
namespace {

class ExerReadBack : public testing::TestWithParam<DocumentGroup>
{
protected:
    ExerReadBack() { GetParam().describe(documents); }

    Documents documents;
};

TEST_P(ExerReadBack, PassesTheSweeps) { documents.sweep(rulesNamed("E-XER")).all(); }

INSTANTIATE_TEST_SUITE_P(Groups, ExerReadBack, testing::ValuesIn(documentGroups()),
                         [](const auto& info) { return std::string{info.param.name}; });

} // namespace
} // namespace vyr::test

/*
 * Tries a coder's cases under each of the named rules. Cases gather in one list through addCase,
 * and run then takes the rules in the order they were named. For each it first makes the calls
 * that must be refused, then hands the remaining cases to a Sweep as samples. Cases have to be
 * added before run, which reads the list as it stands.
 */
#include "tests/support/coder_cases.hpp"

#include <gmock/gmock.h>

#include "tests/support/sweep.hpp"

namespace vyr::test {

Encodings::Encodings(const char* forAll) : all_{One{forAll}} {}
Encodings::Encodings(const std::string& forAll) : all_{One{forAll}} {}
Encodings::Encodings(const Octets& forAll) : all_{One{forAll}} {}
Encodings::Encodings(std::initializer_list<One> forEach) : all_{forEach} {}
Encodings::Encodings(const Encodings&) = default;
Encodings::~Encodings() = default;

Octets Encodings::of(const Rules& rules, std::size_t row) const
{
    // A lone encoding serves any row. Otherwise there must be one for each of the rules, as at()
    // throws beyond the end: of {"02 61 62", "02 C3 88"}, row 1 gets "02 C3 88".
    const One& one = all_.at(all_.size() == 1 ? 0 : row);
    if (one.octets) return *one.octets;
    return rules.has(Rules::isXml) ? Octets(one.text.data(), one.text.size()) : hex(one.text);
}

struct CoderCases::Case
{
    Use use;
    std::string what;
    int pdu;
    const void* value;
    Encodings encodings;
    int code;
    std::string message;
    Line line;
};

CoderCases::CoderCases(std::initializer_list<const char*> rules)
{
    for (const char* const name : rules) rules_.push_back(&rulesNamed(name));
    types.flags(VYR_TABLE_PDU_BEFORE_TAG);
}

// Defined here because the header only declares Case, and a vector of it can be destroyed only
// where it is complete.
CoderCases::~CoderCases() = default;

void CoderCases::addCase(Use use, const std::string& what, const Type& type, const void* value, std::size_t size,
                         const Encodings& encodings, Line line, int code, const std::string& message)
{
    // The caller's value may be a temporary that is gone before run, so the case keeps a copy;
    // refuse has no value and stays null.
    const void* const copy = value ? types.records().copy(value, size) : nullptr;
    cases_.push_back({use, what, types.requirePdu(type), copy, encodings, code, message, line});
}

void CoderCases::run(std::uint32_t encodingFlags, std::uint32_t decodingFlags, const std::function<void(World&)>& setUp)
{
    for (std::size_t row = 0; row < rules_.size(); ++row) {
        const Rules& rules = *rules_[row];
        Sweep sweep{types, rules, {}, encodingFlags, decodingFlags, setUp};
        inAnyMemory([&] {
            if (testing::Test::HasFailure()) return; // would only be repeated
            SweepWorld world{sweep};
            for (const Case& one : cases_) {
                if (one.use != Use::badInput && one.use != Use::badValue) continue;
                const testing::ScopedTrace trace{one.line.file, one.line.number, std::string{rules.name} + ", " + one.what};
                VyrBuf output{};
                void* value = nullptr;
                const int code = one.use == Use::badValue ? world.encodeInto(one.pdu, one.value, output)
                                                          : world.decodeInto(one.pdu, one.encodings.of(rules, row), value);
                EXPECT_EQ(code, one.code) << world.message();
                // An empty message is part of any text, so such a case checks the code alone.
                EXPECT_THAT(world.message(), testing::HasSubstr(one.message));
                EXPECT_TRUE(!value && !output.value && output.length == 0) << "the call left a result";
                // Only a call that wrongly left a result has something to free here.
                if (value) vyrFreePDU(&world, one.pdu, value);
                if (output.value) vyrFreeBuf(&world, output.value);
            }
        });
        // Samples of add are marked true, to be encoded as well; those of accept are only decoded.
        for (const Case& one : cases_)
            if (one.use == Use::both || one.use == Use::decoded)
                sweep.samples.push_back(
                    {one.what, one.pdu, one.value, one.encodings.of(rules, row), one.use == Use::both, one.line});
        sweep.all();
    }
}

} // namespace vyr::test

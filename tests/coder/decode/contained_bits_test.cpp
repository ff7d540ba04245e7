// BIT STRING (CONTAINING ...): under PER its length counts the bits of the contents, under other rules whole octets.
// Only a strict decoder asks whether the contents fill the string.
#include <gtest/gtest.h>

#include "tests/per/fields.hpp"

namespace vyr::test {
namespace {

using Digit = Contained<std::uint8_t>;

Type digitIn(TableBuilder& t) { return t.containing(t.bitString(), t.integer().range(0, 9).named("Digit").as<std::uint8_t>()); }

TEST(ContainedBits, AreWholeOctetsUnderBerAndOer)
{
    CoderCases cases{"BER", "DER", "OER"};
    std::uint8_t five = 5;
    const Type digit = digitIn(cases.types);
    cases.add("a digit", digit, Digit{{}, &five}, {"03 04 00 020105", "03 04 00 020105", "02 00 05"});
    cases.refuse<Digit>("an octet behind it", digit, {"03 05 00 020105 00", "03 05 00 020105 00", "03 00 05 00"}, "0355S");
    cases.refuse<Digit>("a bit is missing", digit, {"03 04 01 020104", "03 04 01 020104", "02 01 04"}, "0355S");
    cases.run(AUTOMATIC_ENCDEC, AUTOMATIC_ENCDEC | STRICT_ENCODING_DECODING_RULES);
}

// Our encoder leaves the padding out. X.691 11.1.1 has it in every encoding, and so do others.
TEST(ContainedBits, MayBePaddedUnderPer)
{
    CoderCases cases{"PER", "UPER"};
    TableBuilder& t = cases.types;
    std::uint8_t five = 5;
    const Type digit = digitIn(t);
    addBetween(cases, "a digit", digit, Digit{{}, &five}, "| x04 0101");
    cases.accept("whole octets", digit, Digit{{}, &five}, both("x08 01010000"));
    cases.refuse<Digit>("a bit behind it", digit, both("x05 01010"), "0355S");
    cases.refuse<Digit>("a bit is missing", digit, both("x03 010"), "0355S");
    const Type onlyFive = t.containing(t.bitString(), t.integer().range(5, 5).as<std::uint8_t>());
    cases.add("a value without bits", onlyFive, Digit{{}, &five}, both("x00"));
    cases.run(AUTOMATIC_ENCDEC, AUTOMATIC_ENCDEC | STRICT_ENCODING_DECODING_RULES);
}

} // namespace
} // namespace vyr::test

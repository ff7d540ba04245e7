// 64-bit length fields with numbers that wrap around to a few when they are converted to octets or bits.
#include "tests/support/for_all_rules.hpp"
#include "tests/support/kept_values.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

// Values that claim an enormous length but own a single unit of data, so code that trusts the
// length runs off their end. Both fixtures below take their cases from here.
struct HugeValues : KeptValues
{
    struct Case
    {
        const char* what;
        int pdu;
        const void* value;
        const void* twin; // equal, with data of its own
    };

    HugeValues()
    {
        TableBuilder& t = types;
        t.flags(VYR_TABLE_CONSTRAINTS);
        constexpr std::uint64_t one = 1;
        // Rounding this up to octets wraps: adding 7 gives 6, and a division by 8 leaves 0 octets.
        add<std::uint8_t>("BIT STRING", t.bitString(), UINT64_MAX);
        add<std::uint8_t>("named bits", t.bitString().names({{"a", 0}}), UINT64_MAX);
        // Times 8 this is 2 to the power of 64 plus 8, which wraps to 8 bits, the size of the one
        // octet that is there.
        add<std::uint8_t>("OCTET STRING", t.octetString(), (one << 61) + 1);
        add<std::uint8_t>("INTEGER", t.integer(), (one << 61) + 1);
        add<char>("IA5String", t.ia5String(), (one << 63) + 1);
        add<char16_t>("BMPString", t.bmpString(), (one << 63) + 1);
        // With four octets a character, the product wraps to 4 octets, just one character. The
        // lists of 32-bit numbers below do the same.
        add<char32_t>("UniversalString", t.universalString(), (one << 62) + 1);
        add<char32_t>("wide UTF8String", t.utf8String(), (one << 62) + 1);
        add<std::int32_t>("SEQUENCE OF", t.sequenceOf(t.integer()), (one << 62) + 1);
        add<std::int32_t>("SET OF", t.setOf(t.integer()), (one << 62) + 1);
    }

    template <class Unit>
    void add(const char* what, const Type& type, std::uint64_t length)
    {
        using Value = Counted<Unit, std::uint64_t>;
        types.pdu(type.as<Value>());
        // The twin has the same length and contents at another address, so a comparison can't be
        // settled by equal pointers.
        cases.push_back({what, types.pduCount(), keep(Value{length, keep(Unit{'a'})}), keep(Value{length, keep(Unit{'a'})})});
    }

    TableBuilder types;
    std::vector<Case> cases;
};

class HugeLengths : public UnderRules, protected HugeValues
{
};

TEST_P(HugeLengths, areNotEncoded)
{
    World world(types, linkOf(rules(), types));
    vyrSetEncodingRules(&world, rules().number);
    for (const Case& one : cases) {
        // The second round switches constraints off, so the refusal can't depend on their check.
        for (const std::uint32_t flags : {0u, unsigned{NOCONSTRAIN}}) {
            vyrSetEncodingFlags(&world, rules().flags | flags);
            VyrBuf encoding{};
            EXPECT_EQ(vyrEncode(&world, one.pdu, one.value, &encoding), VYR_RC_LIMIT_EXCEEDED) << one.what << world.message();
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, HugeLengths, testing::ValuesIn(allRules()), nameOfRules);

// The world is a member here and HugeValues a base, so the types are complete before the world is
// built from them.
class HugeLengthsInServices : public testing::Test, protected HugeValues
{
protected:
    template <class Call>
    void expectFailures(Call call)
    {
        // The error may differ from service to service, but it has to be one that the service
        // reports itself, not a fault in reading memory.
        for (const Case& one : cases) {
            const int code = call(one);
            EXPECT_NE(code, 0) << one.what;
            EXPECT_NE(code, VYR_RC_ACCESS_VIOLATION) << one.what;
        }
    }

    World world{types, vyrLinkBer, vyrLinkDer, vyrLinkConstraint, vyrLinkCpyValue, vyrLinkCmpValue};
};

TEST_F(HugeLengthsInServices, areNotCopied)
{
    void* copy = nullptr;
    expectFailures([&](const Case& one) { return vyrCpyValue(&world, one.pdu, one.value, &copy); });
}

TEST_F(HugeLengthsInServices, areNotEqual)
{
    // The twins are equal as far as their data go, yet the length can't be real, so the answer
    // must not be 0.
    expectFailures([&](const Case& one) { return vyrCmpValue(&world, one.pdu, one.value, one.twin); });
}

TEST_F(HugeLengthsInServices, areNotPrinted)
{
    expectFailures([&](const Case& one) {
        int code;
        printedBy(world, [&] { code = vyrPrintPDU(&world, one.pdu, one.value); });
        return code;
    });
}

// The checker reads only what a constraint is about.
TEST_F(HugeLengthsInServices, areCheckedWithoutAFault)
{
    for (const Case& one : cases) {
        // Unlike in the other services, 0 is accepted here as well.
        EXPECT_NE(vyrCheckConstraints(&world, one.pdu, one.value), VYR_RC_ACCESS_VIOLATION) << one.what;
    }
}

} // namespace
} // namespace vyr::test

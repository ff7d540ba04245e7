// The fast paths of PER and OER against the general ones, which traced calls take: at every bit offset, at the edges of lengths
// and values, and on damaged encodings.
#include <cstring>

#include "tests/support/for_all_rules.hpp"
#include "tests/support/kept_values.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

using Bits = Counted<std::uint8_t>;
using Text = Counted<char>;

// The lead puts the value at a chosen bit offset. T is the type in which the application holds the
// value.
template <class T>
struct Shifted
{
    std::uint8_t lead;
    T value;
    std::uint64_t tail; // keeps the value away from the end of the input, where fast paths give up
};

struct Extended
{
    std::uint8_t present;
    Bits added;
};

// The cases refer to their values by plain pointers, so the values are handed to KeptValues, which
// is a base to keep them as long as the fixture.
class FastPaths : public UnderRules, KeptValues
{
protected:
    struct Case
    {
        std::string what;
        int pdu;
        const void* value;
    };

    // Member: holds the first octets of a value.
    template <class T, class Member = T>
    void add(const std::string& what, const Type& type, const std::vector<T>& values, std::uint32_t characterBits = 0)
    {
        using S = Shifted<Member>;
        // OER works in whole octets, so it has a single offset to try.
        for (unsigned offset = 0; offset < (rules().number == VYR_OER ? 1 : 8); ++offset) {
            // A range from 0 to lead takes just offset bits: for 3 the lead is 7 and fills three
            // bits, and for 0 the range has one value and takes none.
            const std::uint8_t lead = (1 << offset) - 1;
            const Type shifted = t.sequence<S>(
                "Shifted", {t.field("lead", t.integer().range(0, lead), &S::lead), t.field("value", type, &S::value),
                            t.field("tail", t.integer().range(0, UINT64_MAX), &S::tail)});
            t.pdu(shifted);
            // Changes the finished table: the record after that of lead describes the value, and
            // the count of its type is replaced by characterBits.
            if (characterBits != 0)
                t.records().types[t.records().fields[t.entry(shifted).index + 1].type].count = characterBits;
            for (std::size_t i = 0; i < values.size(); ++i) {
                S* const value = keep(S{lead, {}, UINT64_MAX});
                // Member can be an array of fewer octets than T, as in addBits, so the first
                // octets are copied instead of assigning the value.
                std::memcpy(&value->value, &values[i], sizeof(Member));
                // The type was registered just above, so the current count of PDUs is its number.
                cases.push_back({what + " #" + std::to_string(i) + " at bit " + std::to_string(offset), t.pduCount(), value});
            }
        }
    }

    // Strings of these lengths that run through the units.
    template <class Unit>
    std::vector<Counted<Unit>> strings(std::string_view units, std::initializer_list<std::uint32_t> lengths)
    {
        std::vector<Counted<Unit>> all;
        for (const std::uint32_t length : lengths) {
            // One unit more than the length gives even an empty string some data to point to.
            std::vector<Unit> data(length + 1);
            // The start moves with the length, so strings of different lengths begin differently:
            // from the units " ~a", length 2 gives "a " and length 3 gives " ~a".
            for (std::size_t i = 0; i < data.size(); ++i) data[i] = static_cast<Unit>(units[(i + length) % units.size()]);
            all.push_back({length, listOf<Unit>(data).elements});
        }
        return all;
    }

    void addTexts()
    {
        // The sizes lie around powers of two, where a character needs another bit: 16 characters
        // fit in 4 bits and 17 need 5. Counting down from '~', 95 characters reach the space.
        for (const int size : {1, 2, 3, 5, 16, 17, 33, 64, 65, 95}) {
            std::string alphabet;
            for (int i = 0; i < size; ++i) alphabet += static_cast<char>('~' - i);
            add("alphabet of " + std::to_string(size), t.ia5String().from(alphabet), strings<char>(alphabet, {1, 8, 9, 17}));
        }
        // 127 is the last length that PER and OER write in one octet; 128 takes two.
        const auto edges = strings<char>(" ~a", {0, 1, 2, 3, 4, 7, 8, 9, 16, 17, 127, 128});
        add("VisibleString", t.visibleString(), edges);
        add("8 bits a character", t.visibleString().named("Octets"), edges, 8);
        add("two characters", t.visibleString().size(2), strings<char>(" ~", {2}));
        // Length 3 breaks the size, so both paths must also fail alike.
        add("up to two characters", t.ia5String().size(0, 2), strings<char>("\x7F\x01", {0, 1, 2, 3}));
        // Length 21 lies outside an extensible size. With length 1 the string is "b", within the
        // alphabet, while with length 8 it begins with 7F, outside it.
        add("outside the alphabet", t.visibleString().size(1, 20).extensible(), strings<char>("abcdefgh\x7F", {1, 8, 9, 21}));
        add<char*>("C string", t.ia5String(), {const_cast<char*>(""), const_cast<char*>("@bcdefgh@")});
        add<Text>("UTCTime", t.utcTime(), {pointingTo("991231235959Z"), pointingTo("9912312359+0100"), pointingTo("")});
        add<char*>("GeneralizedTime", t.generalizedTime(), {const_cast<char*>("20240229120000.5Z")});
    }

    void addBits()
    {
        for (const int size : {1, 7, 8}) add<std::uint8_t>("bits in 8", t.bitString().size(size), {0x80, 0xFF});
        for (const int size : {16, 17, 32}) add<std::uint32_t>("bits in 32", t.bitString().size(size), {0xA5C3F00F, ~0u});
        for (const int size : {33, 56, 57, 58, 64})
            add<std::uint64_t>("bits in 64", t.bitString().size(size), {0xA5C3F00F12345679, UINT64_MAX});
        const std::vector<std::uint64_t> patterns = {0xA5C3F00F12345679, UINT64_MAX};
        add<std::uint64_t, std::uint8_t[1]>("bits in 1 octet", t.bitString().size(3), patterns);
        add<std::uint64_t, std::uint8_t[2]>("bits in 2 octets", t.bitString().size(16), patterns);
        add<std::uint64_t, std::uint8_t[3]>("bits in 3 octets", t.bitString().size(17), patterns);
        add<std::uint64_t, std::uint8_t[5]>("bits in 5 octets", t.bitString().size(39), patterns);
        // At bit offset 7, 57 bits just fill a 64-bit word, and 58 no longer fit in one.
        for (const int size : {57, 58})
            add<std::uint64_t, std::uint8_t[8]>("bits in 8 octets", t.bitString().size(size), patterns);
        for (const std::uint32_t size : {1, 16, 17, 56, 57, 58})
            add("fixed bits", t.bitString().size(size), strings<std::uint8_t>("\xA5\xFF", {size}));
        // OER counts the octet for the unused bits as well: 1008 bits make 126 + 1 = 127 octets,
        // the last length in short form, and 1009 bits make 128.
        add("bits", t.bitString(), strings<std::uint8_t>("\xA5\xFF", {0, 1, 8, 25, 32, 33, 56, 57, 58, 127, 128, 1008, 1009}));
        const Type named = t.bitString().names({{"first", 0}, {"tenth", 9}});
        // The explicit length keeps the zero octet, at which a plain literal would end. The
        // strings need it for their trailing zero bits, which carry no meaning in a BIT STRING
        // with named bits.
        const auto withZeros = strings<std::uint8_t>({"\xA4\0", 2}, {0, 1, 2, 3, 4, 6, 8, 9, 14, 16});
        add("named bits", named, withZeros);
        add("named bits with a size", named.size(3, 14), withZeros);
    }

    void addNumbers()
    {
        for (const int bits : {16, 17, 24, 25, 32, 33, 56, 57}) {
            // From -5 to last there are exactly 2 to the power of bits values. For 16 bits last is
            // 65530, which makes 65536 of them.
            const std::int64_t last = (std::int64_t{1} << bits) - 6;
            // The first and the last value lie just outside the range. Less the lower bound, 250
            // and 251 become 255 and 256, and 65530 and 65531 become 65535 and 65536, where one
            // more octet is needed.
            add<std::int64_t>("range of " + std::to_string(bits) + " bits", t.integer().range(-5, last),
                              {-6, -5, 250, 251, 65530, 65531, last, last + 1});
        }
        // The range has 65537 values, one too many for 16 bits. 0 and 65538 lie outside the root
        // and go the way of extensions.
        add<std::uint32_t>("extensible range", t.integer().range(1, 65537).extensible(), {0, 1, 257, 65537, 65538});
        add<std::int32_t>("all of the field", t.integer().range(INT32_MIN, INT32_MAX), {INT32_MIN, -1, 0, INT32_MAX});
        const std::vector<NamedNumber> gaps = {{"a", -129}, {"b", 0}, {"c", 127}, {"d", 128}, {"e", 70000}};
        // 1 isn't in the list, so both paths have to treat it alike.
        add<std::int32_t>("gaps", t.enumerated(gaps), {-129, 0, 1, 127, 128, 70000});
        add<std::int32_t>("gaps and additions", t.enumerated(gaps, {{"f", 70002}}), {-129, 70000, 70002});
    }

    void addOthers()
    {
        using Arcs = Counted<std::uint32_t, std::uint16_t>;
        std::vector<Arcs> identifiers;
        // Arcs are written with seven bits to an octet: 127 takes one, 128 two, 16384 three, and
        // the last two values five.
        for (const std::uint32_t arc : {0u, 127u, 128u, 16384u, 1u << 28, UINT32_MAX}) {
            for (const std::uint16_t count : {3, 9, 33}) {
                std::vector<std::uint32_t> arcs(count, arc);
                // The first two arcs share one number, 40 times the first plus the second. Only
                // under 2 may the second exceed 39, so 999 gives 1079.
                arcs[0] = 2;
                arcs[1] = std::min(arc, 999u);
                identifiers.push_back({count, listOf<std::uint32_t>(arcs).elements});
            }
        }
        add("arcs", t.objectIdentifier(), identifiers);

        std::vector<Extended> extended = {{}};
        // An addition travels with a length around it. 126 octets and their own length octet make
        // 127, and 127 make 128, so the outer length passes its edge before the inner one does.
        for (const Bits& octets : strings<std::uint8_t>("ab", {0, 1, 125, 126, 127, 128})) extended.push_back({0x80, octets});
        add("addition",
            t.sequence<Extended>("Extended", {t.more(), t.field("added", t.octetString(), &Extended::added).optional(0x80)}),
            extended);
    }

    TableBuilder t;
    std::vector<Case> cases;
};

// A decoded value as its BER encoding, or why there is none.
Octets decoded(World& world, std::uint32_t rules, int pdu, const Octets& input)
{
    // The type of one octet only names the start of the value; the PDU number tells the coder what
    // really lies there. Values hold pointers, so they are compared by their encodings, and
    // failures by their messages.
    const auto value = world.decode<std::uint8_t>(rules, input, pdu);
    if (value) return world.encode(VYR_BER, *value, pdu);
    Octets none;
    none.failure = world.message();
    return none;
}

TEST_P(FastPaths, agreeWithTheGeneralOnes)
{
    // The cases add their types to the table, so they come before the worlds that are built from
    // it.
    addTexts();
    addBits();
    addNumbers();
    addOthers();
    World fast(t.withoutPduTags(), linkOf(rules(), t));
    World general(t, linkOf(rules(), t));
    general.printStream = nullptr;
    vyrSetFlags(&fast, 0);
    vyrSetFlags(&general, DEBUGPDU);

    const std::uint32_t number = rules().number;
    for (const auto& [what, pdu, value] : cases) {
        const auto& place = *static_cast<const std::uint8_t*>(value);
        const Octets encoding = fast.encode(number, place, pdu);
        ASSERT_EQ(encoding, general.encode(number, place, pdu)) << what;
        // Both worlds have failed in the same way here, and there is no encoding to damage.
        if (fast.code() != 0) continue;

        // Each bit where the value begins is flipped in turn, and then none.
        constexpr std::size_t flips = 24;
        for (std::size_t bit = 0; bit <= flips; ++bit) {
            Octets input = encoding;
            // Bits count from the highest of the first octet: bit 10 is 0x20 in the second. The
            // tail alone takes eight octets, so the 24 bits always lie within the input.
            if (bit != flips) input[bit / 8] ^= 0x80 >> bit % 8;
            const Octets result = decoded(fast, number, pdu, input);
            ASSERT_EQ(result, decoded(general, number, pdu, input)) << what << ", flipped " << bit;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, FastPaths, testing::Values(&rulesNamed("PER"), &rulesNamed("UPER"), &rulesNamed("OER")),
                         nameOfRules);

} // namespace
} // namespace vyr::test

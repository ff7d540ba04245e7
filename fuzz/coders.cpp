// The coders under random types and random octets. What a decoder accepts must encode again, and decode to the same value;
// excuses.cpp tells when it need not. Memory and time must be in proportion: proportion.hpp.
//
// Each encoding is decoded in several ways, which must agree: ways.hpp. trial.hpp tells what an
// input consists of. It is tried under each of the rules that VYR_FUZZ_RULES names ("PER,UPER"), else under all.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <ctime>
#include <map>
#include <optional>
#include <string_view>

#include "fuzz/answer.hpp"
#include "fuzz/excuses.hpp"
#include "fuzz/mutations.hpp"
#include "fuzz/proportion.hpp"
#include "fuzz/random_encoding.hpp"
#include "fuzz/random_types.hpp"
#include "fuzz/target.hpp"
#include "fuzz/ways.hpp"

namespace vyr::fuzz {
namespace {

using test::Rules;
using Octets = std::vector<std::uint8_t>;

const std::vector<const Rules*>& chosenRules()
{
    static const std::vector<const Rules*> chosen = [] {
        std::vector<const Rules*> some;
        const char* const variable = std::getenv("VYR_FUZZ_RULES");
        for (std::string_view names = variable ? variable : ""; !names.empty();) {
            const std::string_view name = names.substr(0, names.find(','));
            some.push_back(&test::rulesNamed(name));
            names.remove_prefix(std::min(name.size() + 1, names.size()));
        }
        if (!some.empty()) return some;
        for (const Rules* const rules : test::allRules())
            if (!rules->has(Rules::encodesOnly) && (some.empty() || some.back()->number != rules->number))
                some.push_back(rules);
        return some;
    }();
    return chosen;
}

class Table
{
public:
    Table(std::uint32_t seed, const Rules& rules)
        : seed{seed},
          random_{seed},
          types_{builder_.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags().anyOrder(), random_, rules}
    {
        types_.addPdu();
        listOfPdus = types_.addListOfPdus();
        table_ = &builder_.table({linkOf(rules, builder_), vyrLinkConstraint});
    }

    const VyrControlTable& operator*() const { return *table_; }
    bool hasObjectHandles() const { return types_.hasObjectHandles(); }

    const std::uint32_t seed;
    int listOfPdus;

private:
    Random random_;
    test::TableBuilder builder_;
    RandomTypes types_;
    const VyrControlTable* table_;
};

// A table takes much longer to make than to try, so the last one is kept.
const Table& tableOf(std::uint32_t seed, const Rules& rules)
{
    static std::map<const Rules*, std::optional<Table>> tables;
    std::optional<Table>& last = tables[&rules];
    if (!last || last->seed != seed) last.emplace(seed, rules);
    return *last;
}

// ---- Rules without a maker of random encodings ----

// The value is decoded as far as can be: what stays encoded is BER.
std::optional<Octets> encodingOfValue(const Table& table, const Rules& rules, Trial trial)
{
    trial.options = undeferred;
    Decoding decoding{*table, test::rulesNamed("BER"), trial};
    decoding.decode(trial.encoding);
    const std::clock_t start = std::clock();
    std::optional<Octets> encoding = decoding.encodedBy(rules);
    const double seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    checkProportionOfEncoding(rules, trial.encoding.size(), encoding ? encoding->size() : 0, seconds);
    return encoding;
}

// Many small values in a SET OF, in two orders.
void checkServices(const Table& table, const Rules& rules, std::uint32_t seed)
{
    std::vector<Octets> values;
    for (std::uint32_t i = 0; i < 16; ++i) values.push_back(berOfValue(*table, Random{seed + i}, Random{seed}, false));
    std::ranges::sort(values, {}, &Octets::size);
    values.resize(4);

    Octets encoding{0x31, 0x80}, other = encoding;
    constexpr std::size_t enough = 20'000;
    for (Random random{seed}; encoding.size() < enough;) {
        const Octets& value = random.among(values);
        encoding.insert(encoding.end(), value.begin(), value.end());
        other.insert(other.begin() + 2, value.begin(), value.end());
    }
    for (Octets* const list : {&encoding, &other}) list->insert(list->end(), {0, 0});
    checkProportionOfServices(*table, rules, table.listOfPdus, encoding, other);
}

void mutate(Octets& octets, const Rules& rules, Random random)
{
    if (random.chance(25)) return;
    if (rules.has(Rules::isXml)) return mutateXml(octets, random);
    return rules.has(Rules::hasTags) ? damage(octets, random) : mutatePacked(octets, random);
}

void check(const Rules& rules, Trial trial, Campaign& campaign)
{
    const Table& table = tableOf(trial.seed, rules);
    if (trial.mutationSeed % 16 == 0) checkServices(table, rules, trial.mutationSeed); // each takes as long as many trials
    std::optional<Octets> encoding;
    if (rules.number != VYR_BER && trial.has(isValue)) {
        encoding = encodingOfValue(table, rules, trial);
        if (!encoding) return;
        mutate(*encoding, rules, Random{trial.mutationSeed});
        trial.encoding = *encoding;
    }
    campaign.count(rules, checkEncoding(*table, rules, trial, table.hasObjectHandles()));
}

bool isBerOfValue(const Table& table, const Octets& input)
{
    Trial trial{input};
    trial.options = undeferred;
    Decoding decoding{*table, test::rulesNamed("BER"), trial};
    decoding.decode(trial.encoding);
    return decoding.discard().code == 0;
}

} // namespace

std::vector<std::uint8_t> randomInput(Random& random)
{
    std::array<std::uint8_t, Trial::headerSize> header;
    for (std::uint8_t& octet : header) octet = static_cast<std::uint8_t>(random.below(256));
    std::uint16_t options = random.chance(20) ? goesOn : 0;
    for (unsigned option = 1; option <= UINT16_MAX; option <<= 1)
        if (random.chance(15)) options |= static_cast<std::uint16_t>(option);
    options = random.chance(90) ? options | isValue : options & ~isValue;
    store<std::uint16_t>(&header[Trial::optionsAt], options);

    // Several inputs in a row have the same types.
    static std::uint32_t seed = Trial{header}.seed;
    if (random.chance(8)) seed = Trial{header}.seed;
    store<std::uint32_t>(header.data(), seed);

    const Rules& rules = *random.among(chosenRules());
    const Table& table = tableOf(seed, rules);
    const bool wantsValue = rules.number != VYR_BER && options & isValue;
    for (int triesLeft = 10;; --triesLeft) {
        Octets input = randomBer(*table, random, rules.has(Rules::isXml));
        if (!wantsValue && random.chance(40)) damage(input, random);
        input.insert(input.begin(), header.begin(), header.end());
        if (!wantsValue || triesLeft == 0 || isBerOfValue(table, input)) return input;
    }
}

} // namespace vyr::fuzz

int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    using namespace vyr::fuzz;
    static const Table anyTable{0, vyr::test::rulesNamed("BER")};
    static Campaign campaign{*anyTable};
    if (size < Trial::headerSize) return 0;
    for (const auto* const rules : chosenRules()) check(*rules, Trial{{data, size}}, campaign);
    return 0;
}

// E-XER under random encoding instructions. An input is a Trial whose seed names a RandomSchema, and whose encoding is a
// document.
//
// With the option isValue the document only names a value: the encoder writes that, and a mutator changes what it wrote. Then
// all holds that coders.cpp demands. A document that random_schema.cpp has written must also be accepted, and what the
// encoder wrote must mean the same in another spelling.
#include <cstdio>
#include <cstdlib>
#include <optional>

#include "fuzz/answer.hpp"
#include "fuzz/mutations.hpp"
#include "fuzz/random_schema.hpp"
#include "fuzz/respelling.hpp"
#include "fuzz/target.hpp"
#include "fuzz/ways.hpp"

namespace vyr::fuzz {
namespace {

using Octets = std::vector<std::uint8_t>;

class Table
{
public:
    explicit Table(std::uint32_t seed) : seed{seed}, random_{seed}, schema{builder_, random_}, rules{test::rulesNamed("E-XER")}
    {
        if (random_.chance(30)) rules.flags &= ~std::uint32_t{COMPACT_XER_ENCODING}; // with line ends and indentation
        auto& differences = rules.differences;
        if (schema.changesValues()) differences.push_back({"a document may stand for several values", ""});
        if (schema.keepsXml())
            differences.push_back({"a kept element gains the declarations in force, and needs more room", "D0199"});
        if (schema.isAmbiguous()) differences.push_back({"an element may be taken for another component's", "D0"});
        table_ = &builder_.table({linkOf(rules, builder_), vyrLinkConstraint});
    }

    const VyrControlTable& operator*() const { return *table_; }

    const std::uint32_t seed;

private:
    Random random_;
    test::TableBuilder builder_;
    const VyrControlTable* table_;

public:
    const RandomSchema schema;
    test::Rules rules;
};

// A table takes much longer to make than to try, so the last one is kept.
const Table& tableOf(std::uint32_t seed)
{
    static std::optional<Table> last;
    if (!last || last->seed != seed) last.emplace(seed);
    return *last;
}

Answer answerTo(const Table& table, Trial trial)
{
    trial.options = 0;
    Decoding decoding{*table, table.rules, trial};
    decoding.decode(trial.encoding);
    return decoding.answer();
}

// The encoder's document and another spelling of it are the same value.
void checkRespelled(const Table& table, Trial trial, const Octets& written)
{
    Random random{trial.mutationSeed};
    const std::string other = respelled({written.begin(), written.end()}, table.schema.freedom(), random);
    trial.encoding = written;
    const Answer usual = answerTo(table, trial);
    trial.encoding = {reinterpret_cast<const std::uint8_t*>(other.data()), other.size()};
    const Answer answer = answerTo(table, trial);
    if (answer.code == usual.code && answer.value == usual.value && answer.encodings == usual.encodings) return;
    std::fprintf(stderr, "under the types of seed %u, another value for\n%s\n", table.seed, other.c_str());
    usual.print();
    answer.print();
    std::abort();
}

} // namespace

std::vector<std::uint8_t> randomInput(Random& random)
{
    Octets input(Trial::headerSize);
    for (std::uint8_t& octet : input) octet = static_cast<std::uint8_t>(random.below(256));
    std::uint16_t options = random.chance(70) ? isValue : 0;
    for (const Option option : {strict, unconstrained, exactSizes, compressed, shallow})
        if (random.chance(15)) options |= option;
    store<std::uint16_t>(&input[Trial::optionsAt], options);

    // Several inputs in a row have the same types.
    static std::uint32_t seed = Trial{input}.seed;
    if (random.chance(8)) seed = Trial{input}.seed;
    store<std::uint32_t>(input.data(), seed);

    const Table& table = tableOf(seed);
    std::string text = table.schema.document(random);
    if (random.chance(50)) text = respelled(text, table.schema.freedom(), random);
    Octets document{text.begin(), text.end()};
    if (!table.schema.changesValues()) {
        Trial trial{input};
        trial.encoding = document;
        trial.options = 0;
        Decoding decoding{*table, table.rules, trial};
        decoding.decode(document);
        if (const Answer answer = decoding.discard(); answer.code != 0 && answer.code != VYR_RC_CONSTRAINT_VIOLATED) {
            std::fprintf(stderr, "refused under the types of seed %u: %s%s\n", seed, answer.message.c_str(), text.c_str());
            std::abort();
        }
    }
    if (!(options & isValue) && random.chance(70)) mutateXml(document, random);
    input.insert(input.end(), document.begin(), document.end());
    return input;
}

} // namespace vyr::fuzz

int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    using namespace vyr::fuzz;
    static const Table anyTable{0};
    static Campaign campaign{*anyTable};
    if (size < Trial::headerSize) return 0;
    Trial trial{{data, size}};
    const Table& table = tableOf(trial.seed);

    Octets written;
    if (trial.has(isValue)) {
        const Answer answer = answerTo(table, trial);
        if (answer.code != 0) return 0;
        written = answer.encodings.front();
        if (!written.empty() && !table.schema.keepsXml()) checkRespelled(table, trial, written);
        if (Random random{trial.mutationSeed}; !written.empty() && random.chance(85)) mutateXml(written, random);
        trial.encoding = written;
    }
    campaign.count(table.rules, checkEncoding(*table, table.rules, trial));
    return 0;
}

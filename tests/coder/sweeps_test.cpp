// What holds under all rules, tried on values of every kind in every form, on extensions, and on encodings within encodings.
#include <numeric>

#include "core/table/kind.hpp"
#include "tests/support/all_kinds.hpp"
#include "tests/support/for_all_rules.hpp"
#include "tests/support/kept_values.hpp"
#include "tests/support/sweep.hpp"

namespace vyr::test {
namespace {

using Bytes = Counted<std::uint8_t>;

struct Extended
{
    std::uint8_t present;
    bool flag;
    std::int32_t level;
    Counted<char> added;
    std::uint16_t grouped;
    Bytes* alsoGrouped;
    std::int32_t colour;
    std::int8_t last;
};

struct Either
{
    std::uint16_t choice;
    union
    {
        Extended* added;
        std::uint8_t nothing;
    };
};

struct Entry
{
    std::int32_t code;
    std::uint16_t type;
};

struct Keyed
{
    std::int32_t code;
    VyrOpenTypeValue content;
};

struct Wrapped
{
    bool before;
    Contained<Keyed> contained;
    bool behind;
};

class Sweeps : public UnderRules, KeptValues
{
protected:
    Sweeps()
    {
        t.flags(VYR_TABLE_AUTO_OPEN_TYPES);
        addKinds();
        addExtensions();
        addLongValues();
        addEncodings();
    }

    TableBuilder t;
    const AllKinds kinds{t};
    Sweep sweep{t, rules(), {}, AUTOMATIC_ENCDEC | DEFER, AUTOMATIC_ENCDEC | IGNORE_DEFER_DECODING};

private:
    template <class T>
    void add(const char* what, const Type& type, const T& value, Line line = Line::here())
    {
        sweep.samples.push_back({what, t.requirePdu(type.as<T>()), keep(value), {}, true, line});
    }

    // The encodings that samples hold are BER, whatever their type says. Binary rules pass them on unread.
    bool fits(const KindSample& sample, const VyrControlTable& table)
    {
        const bool holdsBer = sample.name.find("encoded") != std::string::npos ||
                              sample.name.find("deferred") != std::string::npos ||
                              sample.name.find("SET OF open type with a layout") != std::string::npos;
        const bool decodesItsBer = sample.name.ends_with("CONTAINING") && !rules().has(Rules::hasTags);
        const bool comesBackAsText =
            sample.name.ends_with("but is none") && (rules().number == VYR_OER || rules().has(Rules::isXml));
        if (decodesItsBer || comesBackAsText) return false;
        return !hasPart(table, t.entry(sample.type), [&](const VyrTypeEntry& part) {
            const Family family = kindInfo(part).family;
            if (!rules().serves(part) || (family == Family::containing && part.bound == VYR_PER_UNALIGNED)) return true;
            return rules().has(Rules::isXml) && (family == Family::any || (family == Family::openType && holdsBer));
        });
    }

    // Some samples are there to differ from others, and are no valid values; some are none that canonical rules take.
    void addKinds()
    {
        const bool isPlainBer = rules().number == VYR_BER;
        const Sweep reference{t, rulesNamed(isPlainBer ? "BER" : "DER"), {}, sweep.encodingFlags};
        SweepWorld world{reference};
        for (const KindSample& sample : kinds.samples())
            if (fits(sample, *world.controlTable) && world.encoded(sample.pdu, sample.value).failure.empty())
                sweep.samples.push_back({sample.name, sample.pdu, sample.value});
        EXPECT_GT(sweep.samples.size(), kinds.samples().size() / 2);
    }

    void addExtensions()
    {
        extended_.fields({
            t.field("flag", t.boolean(), &Extended::flag),
            t.field("level", t.integer().range(-3, 300).extensible(), &Extended::level).defaultsTo(7).present(0x80),
            t.more(),
            t.field("added", t.ia5String().size(1, 4).extensible(), &Extended::added).optional(0x40),
            t.group({t.field("grouped", t.integer().range(1, 1000), &Extended::grouped).present(0x20),
                     t.field("alsoGrouped", t.bitString().size(0, 20), &Extended::alsoGrouped).optional()}),
            t.field("colour", t.enumerated({{"red", 0}}, {{"blue", 4}}), &Extended::colour).optional(0x10),
            t.more(),
            t.field("last", t.integer().range(-1, 1), &Extended::last),
        });
        const Extended root{.present = 0x80, .flag = true, .level = 300, .last = -1};
        const Extended all{
            0xF0, true, 70000, pointingTo("beyond"), 999, keep(Bytes{11, pointingTo<std::uint8_t>("\xAB\xC0").elements}), 4, 1};
        add("no additions", extended_, root);
        add("all additions, beyond their roots", extended_, all);
        add("a group alone", extended_, Extended{.present = 0xA0, .level = 0, .grouped = 1});

        const Type either = t.choice<Either>(
            "Either", {t.field("nothing", t.null(), &Either::nothing), t.more(), t.field("added", extended_, &Either::added)});
        add("additions in an added alternative", either, Either{2, {keep(all)}});
        add("a list of alternatives", t.sequenceOf(either).size(1, 2).extensible().named("Eithers"),
            Varying<Either, 3>{3, {{1, {}}, {2, {keep(root)}}, {1, {}}}});
        add("a few letters", t.printableString().size(3).from("ABC").named("Letters"), pointingTo("CAB"));
    }

    // Longer than a block of the memory manager, a segment of CER and a fragment of PER.
    void addLongValues()
    {
        add("a long string", t.octetString().named("Long"), pointingTo<std::uint8_t>(longText_));
        std::iota(numbers_.begin(), numbers_.end(), std::int16_t{-200});
        add("a long list", t.sequenceOf(t.integer()).named("Numbers"),
            Counted<std::int16_t>{static_cast<std::uint32_t>(numbers_.size()), numbers_.data()});
    }

    void addEncodings()
    {
        const Type entryClass = t.objectClass<Entry>("ENTRY").fields(
            {t.field("code", t.integer(), &Entry::code).with(VYR_FIELD_UNIQUE), t.field("Type", t.typeField(), &Entry::type)});
        const ObjectSet entries = t.objectSet(entryClass, {&entries_[0], &entries_[1]});
        const auto keyed = [&](const char* name, bool keyComesFirst) {
            const Type type = t.sequence<Keyed>(name);
            const Field code = t.field("code", t.integer().constrained(memberOf(entries, "code")), &Keyed::code);
            const Field content = t.field(
                "content", t.openType().constrained(selectedBy(entries, "Type", {{type, "code", "code"}})), &Keyed::content);
            return keyComesFirst ? type.fields({code, content}) : type.fields({content, code});
        };
        const Type message = keyed("Message", true);
        entries_[0] = {1, static_cast<std::uint16_t>(t.requirePdu(extended_))};
        entries_[1] = {2, static_cast<std::uint16_t>(t.requirePdu(message))};

        const Extended content{.present = 0xC0, .level = 1, .added = pointingTo("ab")};
        const Keyed inner{1, {entries_[0].type, 0, nullptr, keep(content)}};
        const Keyed outer{2, {entries_[1].type, 0, nullptr, keep(inner)}};
        add("an open type behind its key", message, inner);
        add("an open type in an open type", message, outer);
        add("a list of open types", t.sequenceOf(message).named("Messages"), Varying<Keyed, 2>{2, {outer, inner}});
        if (rules().has(Rules::decodesWaiting)) add("an open type before its key", keyed("Letter", false), inner);

        const auto wrapped = [&](const char* name, const Type& containing) {
            return t.sequence<Wrapped>(
                name, {t.field("before", t.boolean(), &Wrapped::before), t.field("contained", containing, &Wrapped::contained),
                       t.field("behind", t.boolean(), &Wrapped::behind)});
        };
        const Wrapped value{true, {{}, keep(inner)}, true};
        add("OCTET STRING CONTAINING an open type", wrapped("InOctets", t.containing(t.octetString(), message)), value);
        add("BIT STRING CONTAINING an open type", wrapped("InBits", t.containing(t.bitString(), message)), value);
        if (rules().has(Rules::containsOtherRules))
            add("CONTAINING, encoded by DER", wrapped("InDer", t.containing(t.octetString(), message, VYR_DER)), value);
    }

    const Type extended_ = t.sequence<Extended>("Extended");
    const std::string longText_ = std::string(17000, 'x');
    std::vector<std::int16_t> numbers_ = std::vector<std::int16_t>(700);
    Entry entries_[2] = {};
};

TEST_P(Sweeps, valuesComeBackInBlocksOfAnySize) { sweep.roundTrips(); }
TEST_P(Sweeps, cutEncodingsAreRefused) { sweep.cuts(); }
TEST_P(Sweeps, damagedEncodingsEndAlikeInAnyBlocks) { sweep.damage(); }
TEST_P(Sweeps, anyAllocationMayFail) { sweep.failingAllocations(); }
TEST_P(Sweeps, encodingsStayInTheCallersBuffer) { sweep.callersBuffer(); }
TEST_P(Sweeps, valuesStayInTheCallersArea) { sweep.callersArea(); }
TEST_P(Sweeps, valuesLieInMemoryHandles) { sweep.memoryHandle(); }

INSTANTIATE_TEST_SUITE_P(, Sweeps, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

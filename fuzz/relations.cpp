// What must hold between the encodings of a value, whatever they look like: it is the same by way of other rules, of a copy, of
// an older peer, and of another spelling; and an open type means the same wherever its key stands. Nothing is lost when
// elements change places, what an encoder takes its decoder reads, and what was kept encoded adds no component.
//
// An input is two numbers, the seeds of the types and of a value. excuses.cpp and the rules' rows tell when a relation needn't
// hold.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <optional>
#include <set>
#include <string>

#include "core/base/access.hpp"
#include "core/table/kind.hpp"
#include "fuzz/binary_spelling.hpp"
#include "fuzz/excuses.hpp"
#include "fuzz/kept_parts.hpp"
#include "fuzz/mutations.hpp"
#include "fuzz/peers.hpp"
#include "fuzz/respelling.hpp"
#include "fuzz/target.hpp"
#include "tests/support/printed_by.hpp"

namespace vyr::fuzz {
namespace {

constexpr std::pair<bool, bool> otherKeys[] = {{true, false}, {false, true}, {true, true}}; // for Peers::withKeys

// All relations of one value.
class Relations
{
public:
    Relations(Peers& peers, std::uint32_t seed) : peers_{peers}, seed_{seed}, newest_{peers.newest()} {}

    void check(Campaign& campaign)
    {
        const Rules& home = newest_.home();
        const bool mayBeWrong = seed_ % 8 == 0;
        const Value value =
            forOtherRules(newest_.receive(home, newest_.message(seed_, 0, mayBeWrong), usual | (mayBeWrong ? NOCONSTRAIN : 0)));
        campaign.count(home, static_cast<bool>(value));
        if (!value) return;
        value_ = &value;
        const bool isValid = vyrCheckConstraints(&newest_.world(), pdu, &*value) == 0;
        if (mayBeWrong && !isValid) badContents();
        if (mayBeWrong || !isValid) return;
        answer_.value = imageOf(newest_.world(), pdu, &*value);
        answer_.isValid = true;
        if (answer_.value.hasSkippedAlternative) return; // which no encoder takes, but beside a kept encoding
        // What equals its DEFAULT may be sent or not in contents that are to be BER, whatever the rules around them.
        if (newest_.holdsBer() && answer_.value.hasSharedDefault) return;

        for (const Rules* const rules : test::allRules())
            if (newest_.knows(*rules)) start(*rules);
        for (const auto& [rules, octets] : encodings_) {
            campaign.count(*rules, true);
            relay(*rules, octets);
            copy(*rules, octets);
            if (isForeign(*rules)) continue;
            if (newest_.passesOnAdditions(*rules)) olderPeers(*rules, octets);
            gateway(*rules, octets);
            // A kept encoding has its keys where these types have them.
            if (!answer_.value.hasBothForms) keys(*rules);
        }
        for (std::uint32_t i = 1; i < 4; ++i) respell(i);
        for (const Rules* const rules : {&xer, &exer})
            if (newest_.knows(*rules)) reorder(*rules);
        if (newest_.home().number == VYR_BER) forget();
    }

private:
    // ---- Relations ----

    // Rules that can't carry the value are left out.
    void start(const Rules& rules)
    {
        const Excuses excuses = excusesOf(rules);
        const Octets octets = newest_.send(rules, *value_);
        if (!octets.failure.empty())
            return require(isForeign(rules) || excuses.forEncoder(newest_.world().message()), "not encoded", rules, octets);
        const Value again = newest_.receive(rules, octets);
        if (!again)
            require(isForeign(rules) || mayMisread(rules) || excuses.forDecoder(newest_.world().message()), "refused", rules,
                    octets);
        else if (isSame(rules, newest_, again, octets))
            encodings_[&rules] = octets;
        else
            require(isForeign(rules) || isExcused(rules, newest_, again, octets), "another value", rules, octets);
    }

    // Whether what a value holds encoded may be sent on by other rules. Beside a decoded value it goes out unchanged. Under OER
    // it may be an open type whose key came behind it. BER refuses XML, and XML coders change white space.
    static bool mayPass(const ValueImage& value, const Rules& from, const Rules& to)
    {
        if (!value.hasEncodings || from.number == to.number) return true;
        return !value.hasBothForms && from.has(Rules::decodesWaiting) && !from.has(Rules::isXml) && !to.has(Rules::isXml);
    }
    bool isForeign(const Rules& rules) const { return !mayPass(answer_.value, newest_.home(), rules); }

    // Whether an element may be taken for another component's.
    bool mayMisread(const Rules& rules) const { return &rules == &exer && newest_.schema() && newest_.schema()->isAmbiguous(); }

    // On under other rules, with open types decoded or as they came.
    void relay(const Rules& rules, const Octets& octets)
    {
        arrives("sent again", rules, newest_, newest_.send(rules, newest_.receive(rules, octets)));
        const Value received = forOtherRules(newest_.receive(rules, octets));
        const ValueImage image = imageOf(newest_.world(), pdu, &*received);
        const bool isOtherForm = !isEqual(newest_, received); // as of a mixed REAL
        for (const auto& [others, unused] : encodings_)
            if (!isOtherForm && mayPass(image, rules, *others))
                arrives("relay", *others, newest_, newest_.send(*others, received), &rules);
        const Value undecoded = newest_.receive(rules, octets, 0);
        // AUTOMATIC_ENCDEC refuses an empty open type, so without it one may be taken where another alternative was meant.
        require(undecoded || mayMisread(rules), "refused undecoded", rules, octets);
        if (!undecoded) return;
        const Octets sent = newest_.send(rules, undecoded);
        if (sent.failure.empty() || !excusesOf(rules).forEncoder(newest_.world().message()))
            arrives("relay undecoded", rules, newest_, sent);
    }

    void respell(std::uint32_t spelling)
    {
        Random random{spelling};
        // Stored encodings keep their spelling, contents that are to be BER may, and no object is made of segments.
        if (&newest_.home() == &ber && !hasEncodings(*value_) && !newest_.holdsBer() && !newest_.hasObjectHandles())
            arrives("another spelling", ber, newest_, newest_.message(seed_, spelling));
        for (const auto& [rules, octets] : encodings_) {
            if (rules->number == VYR_CXER) continue; // has one spelling
            if (rules->has(Rules::isXml)) {
                const RandomSchema* const schema = newest_.schema();
                if (schema && schema->keepsXml()) continue;
                const XmlFreedom freedom = rules->number == VYR_XER ? XmlFreedom::betweenElements
                                           : schema                 ? schema->freedom()
                                                                    : XmlFreedom::everywhere;
                const std::string document = respelled({octets.begin(), octets.end()}, freedom, random);
                arrives("another spelling", *rules, newest_, {document.data(), document.size()});
            } else if (rules->number == VYR_OER) {
                test::World& world = newest_.world();
                const oer::Type& type = oer::typesOf(world)[world.controlTable->pduMap[pdu - 1]];
                const auto other = respelledOer(octets, type, random);
                arrives("another spelling", *rules, newest_, {other.data(), other.size()});
                const auto empty = respelledOer(octets, type, random, EmptyContents::withoutOctets);
                keepsWhatItDecodes(*rules, {empty.data(), empty.size()});
            }
        }
    }

    // The contents of an open type get the same verdict when their encoding is kept too. If they are right, they may stay
    // encoded.
    void keepsWhatItDecodes(const Rules& rules, const Octets& octets)
    {
        const bool isRight = static_cast<bool>(newest_.receive(rules, octets));
        const bool isRightKept = static_cast<bool>(newest_.receive(rules, octets, usual | DONT_FREE_ENCODED));
        require(isRight == isRightKept, "another verdict when encodings are kept", rules, octets);
        if (!isRight) return;
        const Value undecoded = newest_.receive(rules, octets, 0);
        require(static_cast<bool>(undecoded), "decoded, but not kept", rules, octets);
        arrives("kept", rules, newest_, newest_.send(rules, undecoded));
    }

    // Elements in another order are refused, unless all of them are read.
    void reorder(const Rules& rules)
    {
        if (newest_.schema() && newest_.schema()->isAmbiguous()) return;
        const Octets octets = newest_.send(rules, *value_);
        // Without white space: an open type that came before its key has none around it.
        const auto sizeOf = [](const Octets& message) { return std::ranges::count_if(message, [](int c) { return c > ' '; }); };
        const auto sizeThrough = [&](const Octets& message) {
            const Value value = newest_.receive(rules, message);
            return value ? sizeOf(newest_.send(rules, value)) : 0;
        };
        if (octets.empty() || sizeThrough(octets) != sizeOf(octets)) return;
        Random random{seed_};
        for (int i = 0; i < 3; ++i) {
            const auto other = withSwappedElements(octets, random);
            const Octets swapped{other.data(), other.size()};
            const auto size = other.empty() ? 0 : sizeThrough(swapped);
            require(size == 0 || size >= sizeOf(octets), "lost in another order", rules, swapped);
        }
    }

    // An application may leave out any component. What an encoder takes all the same, the decoder reads.
    void forget()
    {
        const VyrControlTable& table = *newest_.world().controlTable;
        const VyrTypeEntry& type = table.types[table.pduMap[pdu - 1]];
        const auto isOpenType = [](const VyrTypeEntry* one) { return kindInfo(*one).family == Family::openType; };
        if (std::ranges::any_of(answer_.value.types, isOpenType)) return; // whose key may be left out
        if (type.kind != VYR_KIND_SEQUENCE && type.kind != VYR_KIND_SET) return;
        std::uint8_t* const presence = &**value_;
        const auto all = load<std::uint32_t>(presence);
        std::map<const Rules*, Octets> messages;
        store<std::uint32_t>(presence, all & Random{seed_}.below(UINT32_MAX));
        if (vyrCheckConstraints(&newest_.world(), pdu, presence) == 0)
            for (const auto& [rules, unused] : encodings_) messages[rules] = newest_.send(*rules, *value_);
        store<std::uint32_t>(presence, all);
        for (const auto& [rules, octets] : messages)
            if (octets.failure.empty())
                require(static_cast<bool>(newest_.receive(*rules, octets)), "refused without some components", *rules, octets);
    }

    void copy(const Rules& rules, const Octets& octets)
    {
        const Value received = newest_.receive(rules, octets);
        for (const Value* const original : {value_, &received}) {
            const Octets sent = newest_.send(rules, *original);
            const std::optional<Value> copied = newest_.copy(*original);
            require(copied.has_value(), "can't be copied", rules, octets);
            const Octets again = newest_.send(rules, *copied);
            // A DEFAULT value that the original shares with the table is one of its own in the copy, and may be sent.
            // So it is in contents that are to be BER whatever the rules.
            if (!imageOf(newest_.world(), pdu, &**original).hasSharedDefault)
                require(again == sent, "a copy is encoded otherwise", rules, again);
            else if (!newest_.holdsBer())
                arrives("a copy", rules, newest_, again);
        }
    }

    // An older peer reads what it knows, and sends on what it keeps.
    void olderPeers(const Rules& rules, const Octets& octets)
    {
        Peer& older = peers_.older();
        const Value known = older.receive(rules, octets);
        require(static_cast<bool>(known), "refused by an older peer", rules, octets);
        const ValueImage image = imageOf(older.world(), pdu, &*known);
        const bool staysEncoded = image.hasEncodings && !rules.has(Rules::decodesWaiting); // with all additions
        const bool isSameOrExcused = isSame(rules, older, known, octets) || isExcused(rules, older, known, octets);
        require(staysEncoded || image.hasSkippedAlternative || older.dropsTexts(rules) || isSameOrExcused,
                "another value for an older peer", rules, octets);

        if (rules.has(Rules::isXml) && !image.hasSkippedAlternative) {
            const Value skipping = older.receive(rules, octets, usual | VYR_SKIP_UNKNOWN_XML);
            require(skipping && imageOf(older.world(), pdu, &*skipping) == image, "another value when unknown XML is skipped",
                    rules, octets);
        }

        Peer& keeping = peers_.keeping();
        const Value kept = keeping.receive(rules, octets);
        require(static_cast<bool>(kept), "refused by an older peer that keeps additions", rules, octets);
        arrives("sent on by an older peer", rules, newest_, keeping.send(rules, kept));
        const std::optional<Value> copied = keeping.copy(kept);
        require(copied.has_value(), "an older peer can't copy", rules, octets);
        arrives("sent on by an older peer as a copy", rules, newest_, keeping.send(rules, *copied));
    }

    // A gateway sends on by all rules what it has kept encoded, or refuses. Its octets may have been chosen for that. To
    // whoever knows all types the message has the components that it had for the gateway.
    void gateway(const Rules& rules, const Octets& octets)
    {
        Random random{seed_ + rules.number};
        Peer& older = peers_.older();
        Peer& relay = random.chance(70) ? peers_.keeping() : older;
        const std::uint32_t flags = random.oneOf({usual, std::uint32_t{0}});
        const Value held = relay.receive(rules, octets, flags);
        if (!held) return;
        if (random.chance(60))
            for (const auto encoding : keptEncodings(relay.world(), pdu, &*held)) forge(encoding, relay.world(), random);

        const std::string known = knownParts(relay.world(), pdu, &*held);
        const RandomSchema* const schema = newest_.schema();
        const bool changesXml = schema && (schema->changesValues() || schema->isAmbiguous() || older.dropsTexts(exer));
        before_ = rules.name;
        for (const Rules* const others : test::allRules()) {
            if (!relay.knows(*others) || (others == &exer && changesXml)) continue;
            const Octets sent = relay.send(*others, held);
            if (!sent.failure.empty()) continue;
            const Value received = newest_.receive(*others, sent, flags);
            if (!received) { // for what is wrong with the kept parts, which others pass over
                require(!others->has(Rules::hasTags) || older.receive(*others, sent, 0), "unreadable", *others, sent);
                continue;
            }
            const std::string there = knownParts(older.world(), pdu, &*received);
            difference_ = known + "\nbecame\n" + there;
            require(there == known, "what a gateway has kept becomes a component", *others, sent);
        }
        before_ = "";
        difference_.clear();
    }

    void keys(const Rules& rules)
    {
        if (!rules.has(Rules::decodesWaiting)) defaultKeys(rules);
        for (const auto& [areMoved, areDefault] : otherKeys) {
            Peer& other = peers_.withKeys(areMoved, areDefault);
            arrives(areDefault ? "with a DEFAULT key" : "with its key elsewhere", rules, other, other.send(rules, *value_));
        }
    }

    // Under OER an open type stays encoded if its key stands behind it, but not because the key has its DEFAULT value.
    void defaultKeys(const Rules& rules)
    {
        const auto staysEncoded = [&](Peer& peer) {
            const Value value = peer.receive(rules, peer.send(rules, *value_));
            return value && hasEncodings(value, peer);
        };
        for (const bool areMoved : {false, true}) {
            Peer& usual = areMoved ? peers_.withKeys(true, false) : newest_;
            const bool isLeft = staysEncoded(peers_.withKeys(areMoved, true)) && !staysEncoded(usual);
            require(!isLeft, "left encoded for its DEFAULT key", rules, {});
        }
    }

    // A value beyond its constraints gets the same code wherever the keys of its open types stand.
    void badContents()
    {
        if (hasEncodings(*value_)) return; // which have their keys where these types have them
        // The order of a SET OF under canonical rules depends on the keys in it, and decoders drop the last elements where a
        // size is extensible.
        const ValueImage image = imageOf(newest_.world(), pdu, &**value_);
        const bool hasSetOf =
            std::ranges::any_of(image.types, [](const VyrTypeEntry* type) { return kindInfo(*type).family == Family::setOf; });
        for (const Rules* const rules : test::allRules()) {
            const bool mayReorder =
                hasSetOf && (rules->number == VYR_DER || rules->number == VYR_CER || rules->number == VYR_CXER);
            if (!rules->has(Rules::decodesWaiting) || mayReorder) continue;
            const Octets octets = newest_.send(*rules, *value_, NOCONSTRAIN);
            if (!octets.failure.empty()) continue;
            newest_.receive(*rules, octets);
            const int code = newest_.world().code();
            for (const auto& [areMoved, areDefault] : otherKeys) {
                Peer& other = peers_.withKeys(areMoved, areDefault);
                const Octets sent = other.send(*rules, *value_, NOCONSTRAIN);
                other.receive(*rules, sent);
                require(other.world().code() == code, "another code for bad contents with other keys", *rules, sent);
            }
        }
    }

    // ---- Findings ----

    void arrives(const char* how, const Rules& rules, Peer& peer, const Octets& octets, const Rules* before = nullptr)
    {
        if (before) before_ = before->name;
        require(octets.failure.empty(), how, rules, octets);
        const Value value = peer.receive(rules, octets);
        require(value || mayMisread(rules), how, rules, octets);
        require(!value || isSame(rules, peer, value, octets) || isExcused(rules, peer, value, octets), how, rules, octets);
        before_ = "";
    }

    // octets: that the value came from. Encodings that it holds may have other rules than DER, and go out as they came.
    bool isSame(const Rules& rules, Peer& peer, const Value& value, const Octets& octets)
    {
        const ValueImage image = imageOf(peer.world(), pdu, &*value);
        if (image.lacksZeros) return false; // which no encoder and no comparison minds
        if (isEqual(peer, value)) return true;
        return image.hasEncodings && (peer.send(rules, value) == octets || means(rules, peer, value));
    }

    bool isEqual(Peer& peer, const Value& value)
    {
        if (means(der, peer, value) || vyrCmpValue(&peer.world(), pdu, &**value_, &*value) == 0) return true;
        // DER refuses local times, and to the comparison a DEFAULT value differs from none.
        return !peer.send(der, *value_).failure.empty() && peer.knows(per) && means(per, peer, value);
    }

    // Another value came by design.
    bool isExcused(const Rules& rules, Peer& peer, const Value& value, const Octets& octets)
    {
        if (&rules == &exer && newest_.schema() && newest_.schema()->changesValues()) return true;
        const Octets again = peer.send(rules, value);
        const Excuses excuses = excusesOf(rules);
        return again == octets ? excuses.forOtherForm() : excuses.forChange(octets, again);
    }

    bool means(const Rules& rules, Peer& peer, const Value& value)
    {
        const Octets expected = peer.send(rules, *value_), octets = peer.send(rules, value);
        if (octets != expected) difference_ = testing::PrintToString(expected) + "\nbecame\n" + testing::PrintToString(octets);
        return octets.failure.empty() && octets == expected;
    }

    // Without the encodings that open types have beside their decoded values, and that would go out as they came.
    Value forOtherRules(Value value)
    {
        if (!value || !imageOf(newest_.world(), pdu, &*value).hasBothForms) return value;
        std::optional<Value> copy = newest_.copy(value, DONT_DO_ENCODED);
        return copy && !imageOf(newest_.world(), pdu, &**copy).hasNoForm ? std::move(*copy) : std::move(value);
    }

    bool hasEncodings(const Value& value) { return hasEncodings(value, newest_); }
    static bool hasEncodings(const Value& value, Peer& peer) { return imageOf(peer.world(), pdu, &*value).hasEncodings; }

    void require(bool holds, const char* what, const Rules& rules, const Octets& octets)
    {
        if (holds) return;
        std::fprintf(stderr, "types %u, value %u: %s, %s %s: ", peers_.seed, seed_, what, before_, rules.name);
        peers_.forEach([](Peer& peer) { std::fprintf(stderr, "%s; ", peer.world().message().c_str()); });
        std::fprintf(stderr, "\n%s\ndifference: %s\n", testing::PrintToString(octets).c_str(), difference_.c_str());
        const auto print = [&] { vyrPrintPDU(&newest_.world(), pdu, &**value_); };
        std::fputs(test::printedBy(newest_.world(), print).c_str(), stderr);
        std::abort();
    }

    Excuses excusesOf(const Rules& rules)
    {
        static constexpr std::uint8_t zeros[Trial::headerSize] = {};
        static const Trial noOptions{zeros};
        return {*newest_.world().controlTable, rules, noOptions, answer_};
    }

    Peers& peers_;
    const std::uint32_t seed_;
    Peer& newest_;
    const Value* value_ = nullptr;
    Answer answer_;
    std::map<const Rules*, Octets> encodings_;
    const char* before_ = "";
    std::string difference_; // of the last value that came back as another
};

// A long string or list means the same in fragments of any size. Its units take whole octets under PER, too.
template <class Unit>
void checkFragments(const test::Type& type, test::TableBuilder& types, Random& random)
{
    using List = test::Counted<Unit>;
    const std::uint32_t count = 16384 * (1 + random.below(9)) + random.oneOf({0, 1, 127, 128, 16383});
    std::vector<Unit> units(count, 'a');
    test::World world{types.pdu(type.as<List>()), linkOf(rulesNamed("PER"), types)};
    for (const VyrEncodingRules rules : {VYR_PER_ALIGNED, VYR_PER_UNALIGNED}) {
        const auto octets = respelledPer(world.encode(rules, List{count, units.data()}), sizeof(Unit), random);
        const auto list = world.decode<List>(rules, {octets.data(), octets.size()});
        if (list && std::ranges::equal(elementsOf(*list), units)) continue;
        std::fprintf(stderr, "%u units of %zu octets in other fragments: %s\n", count, sizeof(Unit), world.message().c_str());
        std::abort();
    }
}

void checkFragments(Random random)
{
    test::TableBuilder types;
    switch (random.below(4)) {
        case 0: return checkFragments<std::uint8_t>(types.octetString(), types, random);
        case 1: return checkFragments<char>(types.utf8String(), types, random);
        case 2: return checkFragments<std::uint16_t>(types.bmpString(), types, random);
        default: return checkFragments<std::uint8_t>(types.sequenceOf(types.integer().range(0, 255)), types, random);
    }
}

// An enumerator is itself to an older peer that knows it, else no known one, whether the peer holds numbers or positions.
void checkEnumerators(Random random)
{
    // An octet holds what is unknown as 127 or a little less.
    std::set<std::int32_t> numbers;
    for (std::uint32_t left = 4 + random.below(10); left != 0; --left)
        numbers.insert(static_cast<std::int32_t>(random.chance(30) ? random.below(127) : 115 + random.below(12)));
    std::vector<test::NamedNumber> root, additions;
    for (const std::int32_t number : numbers)
        (root.empty() || random.chance(40) ? root : additions).push_back({"e" + std::to_string(number), number});
    std::vector<test::NamedNumber> known = additions;
    known.resize(random.below(static_cast<std::uint32_t>(additions.size() + 1)));

    test::TableBuilder newer, older;
    const bool arePositions = random.chance(50);
    if (arePositions) older.flags(VYR_TABLE_ENUM_INDEXES);
    test::World sender{newer.pdu(newer.enumerated(root, additions).as<std::int32_t>()), linksOf(newer)};
    test::World receiver{older.pdu(older.enumerated(root, known).as<std::uint8_t>()), linksOf(older)};
    known.insert(known.begin(), root.begin(), root.end());

    for (const Rules* const rules : test::allRules()) {
        vyrSetEncodingFlags(&sender, rules->flags);
        for (const std::int32_t number : numbers) {
            const auto held = receiver.decode<std::uint8_t>(rules->number, sender.encode(rules->number, number));
            const auto isHeld = [&](const test::NamedNumber& one) {
                return *held == (arePositions ? &one - known.data() : one.number);
            };
            const auto found = std::ranges::find(known, number, &test::NamedNumber::number);
            if (held && std::ranges::find_if(known, isHeld) == found) continue;
            std::fprintf(stderr, "%s: enumerator %d is %d to an older peer: %s\n", rules->name, number, held ? *held : -1,
                         receiver.message().c_str());
            std::abort();
        }
    }
}

} // namespace

std::vector<std::uint8_t> randomInput(Random& random)
{
    // Several inputs in a row have the same types.
    static std::uint32_t types = random.below(UINT32_MAX);
    if (random.chance(5)) types = random.below(UINT32_MAX);
    std::vector<std::uint8_t> input(8);
    store<std::uint32_t>(input.data(), types);
    store<std::uint32_t>(input.data() + 4, random.below(UINT32_MAX));
    return input;
}

} // namespace vyr::fuzz

int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    using namespace vyr::fuzz;
    if (size < 8) return 0;
    static std::optional<Peers> peers;
    const auto types = vyr::load<std::uint32_t>(data);
    if (!peers || peers->seed != types) peers.emplace(types);
    static Campaign campaign{*peers->newest().world().controlTable};
    const auto value = vyr::load<std::uint32_t>(data + 4);
    if (value % 64 == 0) checkFragments(Random{value});
    if (value % 16 == 1) checkEnumerators(Random{value});
    Relations{*peers, value}.check(campaign);
    return 0;
}

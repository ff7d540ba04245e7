// The peers that exchange messages in relations.cpp: random types in several variants, each with a world that knows all rules.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "fuzz/answer.hpp"
#include "fuzz/random_encoding.hpp"
#include "fuzz/random_schema.hpp"
#include "fuzz/random_types.hpp"
#include "fuzz/variant.hpp"
#include "fuzz/ways.hpp"
#include "tests/support/world.hpp"

namespace vyr::fuzz {

using test::Octets;
using test::Rules;
using test::rulesNamed;
using Value = test::Decoded<std::uint8_t>;

inline const Rules& ber = rulesNamed("BER");
inline const Rules& der = rulesNamed("DER");
inline const Rules& per = rulesNamed("PER");
inline const Rules& xer = rulesNamed("XER");
inline const Rules& exer = rulesNamed("E-XER");

inline constexpr std::uint32_t usual = AUTOMATIC_ENCDEC | IGNORE_DEFER_DECODING; // for decoders

inline std::vector<test::LinkFunction> linksOf(test::TableBuilder& types)
{
    std::vector<test::LinkFunction> links{vyrLinkConstraint};
    for (const char* const rules : {"PER", "OER", "XER", "E-XER"}) links.push_back(linkOf(rulesNamed(rules), types));
    return links;
}

// One side of a connection: the types in one variant, and a world that knows all rules.
class Peer
{
public:
    Peer(std::uint32_t seed, const Variant& variant) : random_{seed}
    {
        if (random_.chance(30)) {
            schema_.emplace(builder_, random_, variant);
        } else {
            builder_.flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS).withoutPduTags().anyOrder();
            const Rules& kinds = *random_.among(test::allRules());
            types_.emplace(builder_, random_, kinds, variant);
            types_->addPdu();
        }
        table_ = &builder_.table();
        world_.emplace(builder_, linksOf(builder_));
        static constexpr std::uint16_t extensible = VYR_SET_EXTENSIBLE;
        vyrInitObjectSetInfo(&*world_, &extensible);
        vyrSetInternalFlags(&*world_, VYR_API_FREE_BOUND_ENCODINGS);
    }

    // What the encodings are that message() makes.
    const Rules& home() const { return schema_ ? exer : ber; }

    Octets message(std::uint32_t value, std::uint32_t spelling, bool mayBeWrong = false) const
    {
        if (types_) {
            const auto octets = berOfValue(*table_, Random{value}, Random{spelling}, mayBeWrong);
            return {octets.data(), octets.size()};
        }
        Random random{value};
        const std::string document = schema_->document(random);
        return {document.data(), document.size()};
    }

    Octets send(const Rules& rules, const Value& value, std::uint32_t flags = 0)
    {
        // Without the last flag they refuse what decoders take: a key that no object of an extensible set has.
        constexpr std::uint32_t forEncoders = AUTOMATIC_ENCDEC | DEFER | VYR_AUTO_ENCODE_WITHOUT_CHECKING_CONSTRAINT;
        vyrSetEncodingFlags(&*world_, rules.flags | forEncoders | flags);
        return world_->encode(rules.number, *value, pdu);
    }

    Value receive(const Rules& rules, const Octets& octets, std::uint32_t flags = usual)
    {
        vyrSetDecodingFlags(&*world_, flags);
        return world_->decode<std::uint8_t>(rules.number, octets, pdu);
    }

    // flags: DONT_DO_ENCODED leaves encodings out.
    std::optional<Value> copy(const Value& value, std::uint32_t flags = 0)
    {
        vyrSetDecodingFlags(&*world_, flags);
        void* copy = nullptr;
        if (vyrCpyValue(&*world_, pdu, &*value, &copy) != 0) return std::nullopt;
        return std::make_optional<Value>(*world_, pdu, copy);
    }

    // Whether there are routines for all its types.
    bool knows(const Rules& rules) const
    {
        return std::all_of(table_->types, table_->types + table_->typeCount, [&](const VyrTypeEntry& type) {
            const bool namesRules = type.kind == VYR_KIND_CONTAINING && type.bound >= 0;
            return rules.serves(type) && (!namesRules || rules.has(Rules::containsOtherRules));
        });
    }

    const RandomSchema* schema() const { return schema_ ? &*schema_ : nullptr; }

    // Of the elements of an UNTAGGED alternative, an older peer takes one for the alternative. Attributes in kept XML have no
    // order. An unknown element may pass for a known one where names are ambiguous.
    bool passesOnAdditions(const Rules& rules) const
    {
        if (rules.number != VYR_EXER || !schema_) return true;
        return !schema_->hidesAdditions() && !schema_->keepsXml() && !schema_->isAmbiguous();
    }

    // An unknown element that is dropped takes an embedded text with it.
    bool dropsTexts(const Rules& rules) const
    {
        return rules.number == VYR_EXER && schema_ && schema_->freedom() == XmlFreedom::butNoSpace;
    }

    // Whether there are strings with contents ENCODED BY BER.
    bool holdsBer() const
    {
        return std::any_of(table_->types, table_->types + table_->typeCount,
                           [](const VyrTypeEntry& type) { return type.kind == VYR_KIND_CONTAINING && type.bound == VYR_BER; });
    }

    bool hasObjectHandles() const { return types_ && types_->hasObjectHandles(); }
    test::World& world() { return *world_; }

private:
    Random random_;
    test::TableBuilder builder_;
    std::optional<RandomTypes> types_;
    std::optional<RandomSchema> schema_;
    std::optional<test::World> world_;
    const VyrControlTable* table_;
};

// The peers that may meet, each made when it is needed.
class Peers
{
public:
    explicit Peers(std::uint32_t seed) : seed{seed} {}

    Peer& newest() { return peer(0, {Variant::Unknown::dropped}); }
    Peer& older() { return peer(1, {Variant::Unknown::dropped, true}); }
    Peer& keeping() { return peer(2, {Variant::Unknown::kept, true}); }
    Peer& withKeys(bool areMoved, bool areDefault)
    {
        return peer(3 + areMoved + 2 * areDefault, {Variant::Unknown::dropped, false, areMoved, areDefault});
    }

    void forEach(const auto& use)
    {
        for (std::optional<Peer>& peer : peers_)
            if (peer) use(*peer);
    }

    const std::uint32_t seed;

private:
    Peer& peer(std::size_t place, Variant variant)
    {
        variant.hasDefaults = true;
        if (!peers_[place]) peers_[place].emplace(seed, variant);
        return *peers_[place];
    }

    std::array<std::optional<Peer>, 7> peers_;
};

} // namespace vyr::fuzz

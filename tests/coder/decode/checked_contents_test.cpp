// The sender has no say in what is checked: an open type gets the same verdict and the same value whether its key was sent or
// has its DEFAULT, wherever the key stands, and whether its encoding is kept or not.
#include "tests/support/for_all_rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

// Both entries made of this map a key to the PDU number of Cause, so key 1, which is the DEFAULT,
// and key 2 select the same type.
struct Entry
{
    std::int32_t id;
    std::uint16_t type;
};

// Cause ::= SEQUENCE { code INTEGER (5 | 7), text OCTET STRING }
struct Cause
{
    std::int32_t code;
    Counted<std::uint8_t> text;
};

// SEQUENCE or SET { id INTEGER DEFAULT 1, value FIELDS.&Type ({Fields}{@id}) }, in any order
struct Item
{
    std::uint8_t present;
    std::int32_t id;
    VyrOpenTypeValue value;
};

using Items = Counted<Item>;

// SEQUENCE { header SEQUENCE { id INTEGER DEFAULT 1 } OPTIONAL, value FIELDS.&Type ({Fields}{@header.id}) }
struct Header
{
    std::uint8_t present;
    std::int32_t id;
};

struct Headed
{
    std::uint8_t present;
    Header header;
    VyrOpenTypeValue value;
};

// The constructor builds the PDU types; expect() then encodes the same contents into each holder,
// with the encoder's constraint checks off, and compares the code that the decoder gives. Each
// test runs once for each of the rules from allRules().
class CheckedContents : public UnderRules
{
protected:
    CheckedContents()
    {
        t.automaticTags().withoutPduTags().flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS);
        const Type integer = t.integer();
        // 6 is not allowed but lies between the allowed values: rules that code an INTEGER by its
        // range, such as PER, can carry it, so only the constraint check can refuse it.
        cause =
            t.requirePdu(t.sequence<Cause>("Cause", {t.field("code", integer.constrained(value(5) | value(7)), &Cause::code),
                                                     t.field("text", t.octetString(), &Cause::text)}));
        entries_[0] = {1, static_cast<std::uint16_t>(cause)};
        entries_[1] = {2, static_cast<std::uint16_t>(cause)};
        const Type fields = t.objectClass<Entry>("FIELDS").fields(
            {t.field("id", integer, &Entry::id).with(VYR_FIELD_UNIQUE), t.field("Type", t.typeField(), &Entry::type)});
        const ObjectSet all = t.objectSet(fields, {&entries_[0], &entries_[1]});
        // The constraint names the type that holds the key, hence sequence() or set() comes first
        // and fields() adds the components afterwards.
        const auto selectedIn = [&](const Type& type) { return selectedBy(all, "Type", {{type, "id", "id"}}); };
        const auto holder = [&](const Type& type, bool keyComesFirst, const Constraint& constraint) {
            const Field id = t.field("id", integer, &Item::id).defaultsTo(1).present(0x80);
            const Field content = t.field("value", t.openType().constrained(constraint), &Item::value);
            return keyComesFirst ? type.fields({id, content}) : type.fields({content, id});
        };
        const Type before = t.sequence<Item>("Before"), inSet = t.set<Item>("InSet"), twice = t.sequence<Item>("Twice");
        // The third holder puts a plain membership constraint in front of the one with the key, so
        // the decoder has to look beyond the first operand.
        holders = {{"in front", t.requirePdu(holder(before, true, selectedIn(before)))},
                   {"in a SET", t.requirePdu(holder(inSet, true, selectedIn(inSet)))},
                   {"in front, its constraint behind another",
                    t.requirePdu(holder(twice, true, memberOf(all, "Type") & selectedIn(twice)))}};
        const Type behind = t.sequence<Item>("Behind");
        // Here the contents come before the key that selects their type, so the rules must be able
        // to hold them back until the key or its DEFAULT is known.
        if (rules().has(Rules::decodesWaiting))
            holders.push_back({"behind", t.requirePdu(holder(behind, false, selectedIn(behind)))});
        list = t.requirePdu(t.sequenceOf(before).named("List").as<Items>());

        const Type keyless = t.sequence<Item>("Keyless");
        keyless.fields({t.field("id", integer, &Item::id).optional(0x80),
                        t.field("value", t.openType().constrained(selectedIn(keyless)), &Item::value)});
        withoutDefault = t.requirePdu(keyless);
        const Type header = t.sequence<Header>("Header", {t.field("id", integer, &Header::id).defaultsTo(1).present(0x80)});
        headed = t.requirePdu(
            t.sequence<Headed>("Headed", {t.field("header", header, &Headed::header).optional(0x80),
                                          t.field("value", t.openType().constrained(selectedIn(header)), &Headed::value)})
                .with(VYR_TYPE_SCOPE));
        header.parts->scopeFlags = 0; // the scope is the outermost type
    }

    struct CheckingWorld : World
    {
        CheckingWorld(TableBuilder& types, const Rules& rules, std::uint32_t flags, bool isExtensible = false)
            : World{types, linkOf(rules, types)}
        {
            static constexpr std::uint16_t closed[] = {0}, extensible[] = {VYR_SET_EXTENSIBLE};
            vyrLinkConstraint(this);
            vyrInitObjectSetInfo(this, isExtensible ? extensible : closed);
            // NOCONSTRAIN lets the encoder write contents that break their constraint. The decoder
            // is not given that flag, so it has to find the violation itself.
            vyrSetEncodingFlags(this, rules.flags | AUTOMATIC_ENCDEC | NOCONSTRAIN);
            vyrSetDecodingFlags(this, AUTOMATIC_ENCDEC | flags);
        }
    };

    // An open type with these contents is decoded with this code, wherever it stands.
    void expect(int code, const VyrOpenTypeValue& contents)
    {
        for (const std::uint32_t flags : {0, DONT_FREE_ENCODED, STRICT_ENCODING_DECODING_RULES}) {
            CheckingWorld world{t, rules(), flags};
            // Runs on whatever value a decode hands back, so a 6 that was refused and still came
            // back would fail here. The length may differ from zero only under DONT_FREE_ENCODED.
            const auto check = [&](const Item& item) {
                const bool hasValue = item.value.decoded && static_cast<const Cause*>(item.value.decoded)->code == 7;
                EXPECT_TRUE(hasValue);
                EXPECT_EQ(item.value.length != 0, flags == DONT_FREE_ENCODED);
            };
            // The first item sends key 2, with its present bit set. The second has that bit clear
            // and id 1, the DEFAULT, so its key is left out.
            for (Item item : {Item{0x80, 2, contents}, Item{0, 1, contents}}) {
                SCOPED_TRACE(testing::Message() << "flags " << flags << (item.present ? ", the key is sent" : ", the DEFAULT"));
                for (const auto& [where, pdu] : holders) {
                    const Octets encoding = withReplaced(world.encode(rules().number, item, pdu));
                    ASSERT_EQ(encoding.failure, "");
                    const auto value = world.decode<Item>(rules().number, encoding, pdu);
                    EXPECT_EQ(world.code(), code) << "the key stands " << where << ": " << world.message();
                    if (value) check(*value);
                }
                Item two[] = {item, item};
                const Octets encoding = withReplaced(world.encode(rules().number, Items{2, two}, list));
                const auto values = world.decode<Items>(rules().number, encoding, list);
                EXPECT_EQ(world.code(), code) << "in a list: " << world.message();
                if (values) check(values->elements[1]);
            }
        }
    }

    TableBuilder t;
    int cause = 0, list = 0, withoutDefault = 0, headed = 0;
    std::vector<std::pair<const char*, int>> holders;

    // Contents that an encoder refuses, and others of their length that it takes: expect() replaces these in its messages.
    Octets refused, taken;

private:
    Octets withReplaced(Octets message) const
    {
        // An empty pattern would be found at once and copying nothing would not move on, so the
        // loop below would never end.
        if (taken.empty()) return message;
        // Both must have the same length, since the lengths already written around the contents
        // stay as they are. The search resumes behind each replacement and so reaches the second
        // item of a list too.
        for (auto at = message.begin(); (at = std::search(at, message.end(), taken.begin(), taken.end())) != message.end();)
            at = std::copy(refused.begin(), refused.end(), at);
        return message;
    }

    // The object set is given the addresses of these, so they must live as long as the table.
    Entry entries_[2] = {};
};

TEST_P(CheckedContents, fitOrAreRefused)
{
    Cause good{7, {}}, bad{6, {}};
    expect(0, {cause, 0, nullptr, &good});
    expect(VYR_RC_CONSTRAINT_VIOLATED, {cause, 0, nullptr, &bad});
}

// Under XML the document would be ill-formed. Under BER a length that reaches beyond the open type may ask for more input.
TEST_P(CheckedContents, fillTheOpenType)
{
    if (rules().has(Rules::isXml)) return;
    CheckingWorld world{t, rules(), 0};
    Octets whole = world.encode(rules().number, Cause{7, {}}, cause);
    Octets cut{whole.data(), whole.size() - 1};
    Octets longer = whole + hex("05 00");
    const auto holding = [](Octets& contents) {
        // The result points into the Octets it is given, so those must outlive the call of
        // expect().
        return VyrOpenTypeValue{0, static_cast<std::uint32_t>(contents.size()), contents.data(), nullptr};
    };
    if (!rules().has(Rules::hasTags)) {
        for (Octets* const contents : {&longer, &cut}) expect(VYR_RC_INVALID_ENCODING, holding(*contents));
        return;
    }
    refused = longer;
    taken = Octets(longer.size(), 0x55);
    // An OCTET STRING as long as the refused octets. If Cause is 30 05 80 01 07 81 00, longer has
    // 9 octets and taken is 04 07 with seven times 0x55. The single length octet holds at most
    // 127.
    taken[0] = 0x04;
    taken[1] = static_cast<std::uint8_t>(longer.size() - 2);
    expect(VYR_RC_INVALID_ENCODING, holding(taken));
}

TEST_P(CheckedContents, needAKeyThatNamesTheirType)
{
    CheckingWorld world{t, rules(), 0};
    Cause good{7, {}};
    // The contents fit and the encoder is told their PDU number, but the message has no key and
    // the type no DEFAULT for it, so the decoder cannot choose a type.
    const Octets encoding = world.encode(rules().number, Item{0, 0, {cause, 0, nullptr, &good}}, withoutDefault);
    ASSERT_EQ(encoding.failure, "");
    EXPECT_FALSE(world.decode<Item>(rules().number, encoding, withoutDefault));
    EXPECT_EQ(world.code(), VYR_RC_OPEN_TYPE_AUTO) << world.message();
}

// The set is extensible, so no object need match. But what was decoded by the DEFAULT of the key has been checked.
TEST_P(CheckedContents, areCheckedIfTheirKeyIsAbsentWithTheComponentAroundIt)
{
    CheckingWorld world{t, rules(), 0, true};
    for (Cause contents : {Cause{7, {}}, Cause{6, {}}}) {
        // The present bit of Headed is clear, so the header is missing as a whole, and only the
        // DEFAULT inside it could select a type.
        const Octets encoding = world.encode(rules().number, Headed{0, {}, {cause, 0, nullptr, &contents}}, headed);
        ASSERT_EQ(encoding.failure, "");
        const auto value = world.decode<Headed>(rules().number, encoding, headed);
        // A refused decode gives no value and so does not count as left encoded. For 6, rules that
        // decode waiting contents must report the violation, while the others hand back the octets
        // with code 0.
        const bool staysEncoded = value && !value->value.decoded;
        EXPECT_EQ(staysEncoded, !rules().has(Rules::decodesWaiting));
        EXPECT_EQ(world.code(), contents.code == 7 || staysEncoded ? 0 : VYR_RC_CONSTRAINT_VIOLATED) << world.message();
    }
}

INSTANTIATE_TEST_SUITE_P(, CheckedContents, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

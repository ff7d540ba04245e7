// What a decoder has kept encoded, sent on by other rules: the receiver gets the same value, or the encoder refuses.
#include "tests/support/for_all_rules.hpp"
#include "tests/support/world.hpp"
#include "tests/xml/exer/small_types.hpp"

namespace vyr::test {
namespace {

using documents::Either;
using documents::Nillable;
using documents::Pair;

using Bytes = Counted<std::uint8_t>;

// With an attribute under E-XER, which the others write as an element.
struct Point
{
    std::int32_t x, y;
};

// Relay sends a value by the rules under test, decodes it with its deferred parts kept encoded,
// and sends the result on by other rules. What arrives there is compared with the original through
// DER.
class RelayedEncodings : public UnderRules
{
protected:
    // PER and OER can't tell what they copy.
    static bool showsItsRules(const Rules& rules) { return rules.has(Rules::isXml) || rules.has(Rules::hasTags); }

    // value: decoded throughout.
    template <class T>
    void relay(const char* what, const Type& type, const T& value)
    {
        SCOPED_TRACE(what);
        const int pdu = t.requirePdu(type.named("T").as<T>());
        World world{t, linkOf(rulesNamed("OER"), t), linkOf(rulesNamed("XER"), t), linkOf(rulesNamed("E-XER"), t)};
        // The flags belong to the world and not to a call, so they are set anew before each
        // encoding.
        const auto send = [&](const Rules& by, const T& of) {
            vyrSetEncodingFlags(&world, (by.flags & ~std::uint32_t{VYR_CHECK_STORED_XML}) | DEFER);
            return world.encode(by.number, of, pdu);
        };
        const Rules& der = rulesNamed("DER");
        // DER has one encoding for each value, so image can stand for the value itself in the
        // comparison at the end. The variable sent is what the peer would have sent.
        const Octets image = send(der, value), sent = send(rules(), value);
        ASSERT_EQ(image.failure + sent.failure, "");
        // The decoding flags don't include IGNORE_DEFER_DECODING yet, so deferred values stay as
        // the octets that came in.
        const auto kept = world.decode<T>(rules().number, sent, pdu);
        ASSERT_TRUE(kept) << world.message();

        for (const Rules* const others : allRules()) {
            // PER and OER are tried only as their own target, and skipped when the value came by
            // other rules.
            if (others != &rules() && !showsItsRules(*others)) continue;
            SCOPED_TRACE(others->name);
            const Octets relayed = send(*others, *kept);
            if (!relayed.failure.empty()) {
                // A refusal is a fair answer to foreign rules only. The numbers are compared and
                // not the objects, so two sets of rules that share a number have to accept each
                // other's encodings as well.
                EXPECT_NE(others->number, rules().number) << relayed.failure;
                continue;
            }
            // The receiver decodes deferred values too, so that the DER encoding below is made
            // from the values and not from copied octets.
            vyrSetDecodingFlags(&world, IGNORE_DEFER_DECODING);
            const auto received = world.decode<T>(others->number, relayed, pdu);
            vyrSetDecodingFlags(&world, 0);
            const std::string text{relayed.begin(), relayed.end()};
            ASSERT_TRUE(received) << world.message() << text;
            EXPECT_EQ(send(der, *received), image) << text;
        }
    }

    TableBuilder t;
};

TEST_P(RelayedEncodings, OfDeferredTypesBringTheirValueOrAreRefused)
{
    if (!showsItsRules(rules()) && rules().number != VYR_OER) return; // PER has no deferred types
    std::int32_t five = 5;
    // In groups of six bits these octets are 000000 000001 000010 000011, the numbers 0 to 3,
    // which BASE64 writes as A to D. All four are also hexadecimal digits, so the text alone
    // doesn't tell which of the two it is.
    std::uint8_t octets[] = {0x00, 0x10, 0x83}; // "ABCD" in BASE64
    Bytes photo{3, octets};
    Point point{1, 2};
    const Type integer = t.integer(), number = t.deferred(integer.named("Number").as<std::int32_t>());
    // Only the decoded pointer is set; length and encoding stay zero. The first encoding has to
    // start from the value, and stored octets appear only after the decoding in relay.
    const auto holding = [](void* value) { return VyrOpenTypeValue{.decoded = value}; };
    // The integer behind the deferred value shows whether the copy ended in the right place.
    const auto pairOf = [&](const Type& type, void* value, const char* what) {
        relay(what, documents::pair<VyrOpenTypeValue, int>(t, type, integer), Pair<VyrOpenTypeValue, int>{holding(value), 1});
    };
    pairOf(number, &five, "a component");
    pairOf(number.explicitTag(1), &five, "a tagged component");
    if (rules().number != VYR_EXER) // XER can't tell what that has kept from hexadecimal digits
        pairOf(t.deferred(t.octetString().base64().named("Photo").as<Bytes>()), &photo, "BASE64");
    const Type pointType =
        t.sequence<Point>("Point", {t.field("x", integer.attribute(), &Point::x), t.field("y", integer, &Point::y)});
    pairOf(t.deferred(pointType), &point, "a value with an attribute");
    pairOf(number.attribute(), &five, "an attribute");

    VyrOpenTypeValue content = holding(&five);
    relay("content of an element", documents::nillable<VyrOpenTypeValue>(t, number), Nillable<VyrOpenTypeValue>{1, &content});
    // The address of the single value serves as a list of one item, here and for the words below.
    relay("items", t.sequenceOf(number), Counted<VyrOpenTypeValue>{1, &content});
    relay("words", t.sequenceOf(number).list(), Counted<VyrOpenTypeValue>{1, &content});
    const Type either = documents::either<VyrOpenTypeValue, bool>(t, number, t.boolean());
    relay("an alternative", either, documents::firstOf<VyrOpenTypeValue, bool>(content));
    relay("one by its type", either.useType(), documents::firstOf<VyrOpenTypeValue, bool>(content));
    relay("one of a union", documents::either<VyrOpenTypeValue, bool>(t, number, t.boolean().text()).useUnion(),
          documents::firstOf<VyrOpenTypeValue, bool>(content));
}

// An encoding whose contents nobody knows arrives as it was, in hexadecimal digits if need be.
TEST_P(RelayedEncodings, OfOpenTypesArriveAsTheyWereOrAreRefused)
{
    const std::string xml = "<x>1</x>";
    // 02 01 05 is the INTEGER 5 in BER. No decoder runs first in this test: the holder is filled
    // by hand with what one would have kept.
    const Octets encoding = rules().has(Rules::isXml) ? Octets(xml.data(), xml.size()) : hex("02 01 05");
    using Holder = Pair<VyrOpenTypeValue, int>;
    for (const Type& type : {t.openType(), t.openType().untagged()}) {
        const int pdu = t.requirePdu(documents::pair<VyrOpenTypeValue, int>(t, type, t.integer()).as<Holder>());
        for (const Rules* const others : allRules()) {
            // Stored XML isn't offered to PER or OER, while stored binary octets are offered to
            // all the rules.
            if (rules().has(Rules::isXml) && !showsItsRules(*others)) continue;
            SCOPED_TRACE(others->name);
            World world{t, linkOf(*others, t)};
            vyrSetEncodingFlags(&world, others->flags & ~std::uint32_t{VYR_CHECK_STORED_XML});
            const Holder holder{
                {.length = static_cast<std::uint32_t>(encoding.size()), .encoding = const_cast<std::uint8_t*>(encoding.data())},
                1};
            const Octets relayed = world.encode(others->number, holder, pdu);
            if (!relayed.failure.empty()) {
                // Refusing is allowed only between XML and binary rules. Within either group the
                // octets must get through.
                EXPECT_NE(others->has(Rules::isXml), rules().has(Rules::isXml)) << relayed.failure;
                continue;
            }
            const auto received = world.decode<Holder>(others->number, relayed, pdu);
            ASSERT_TRUE(received) << world.message();
            // Compares the octets themselves, since no type is known by which their contents could
            // be decoded.
            EXPECT_EQ(Octets(received->a.encoding, received->a.length), encoding);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, RelayedEncodings, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

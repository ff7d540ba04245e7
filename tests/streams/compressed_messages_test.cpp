// Encoding and decoding with COMPRESS.
#include <gtest/gtest.h>

#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

struct Child
{
    Counted<char> name;
    Counted<char> dateOfBirth;
};

struct Person
{
    Counted<char> name;
    Counted<char> title;
    std::int32_t number;
    Counted<Child> children;
};

// The members are built in the order they are declared, and each uses those before it: the person
// needs the child type, the value points into children_, and the world needs the finished person.
// Keep that order.
class CompressedMessages : public testing::Test
{
protected:
    TableBuilder types_;
    Type child_ = types_.sequence<Child>("ChildInformation")
                      .fields({
                          types_.field("name", types_.visibleString(), &Child::name),
                          types_.field("dateOfBirth", types_.visibleString(), &Child::dateOfBirth),
                      });
    Type person_ = types_.sequence<Person>("PersonnelRecord")
                       .fields({
                           types_.field("name", types_.visibleString(), &Person::name),
                           types_.field("title", types_.visibleString(), &Person::title),
                           types_.field("number", types_.integer(), &Person::number),
                           types_.field("children", types_.sequenceOf(child_), &Person::children),
                       });
    Child children_[2] = {{pointingTo("Ralph Smith"), pointingTo("19571111")},
                          {pointingTo("Susan Jones"), pointingTo("19590717")}};
    Person value_{pointingTo("John Smith"), pointingTo("Director"), 51, {2, children_}};
    // The three encoding rules and the compression are linked separately, and the tests need all
    // four.
    World world_{types_.pdu(person_), vyrLinkBer, vyrLinkDer, vyrLinkCer, vyrLinkZlib};
};

TEST_F(CompressedMessages, DecodeToTheSameValue)
{
    for (const std::uint32_t rules : {VYR_BER, VYR_DER, VYR_CER}) {
        for (const std::uint32_t form : {DEFINITE, INDEFINITE}) {
            // The strings alone take 56 octets, so a block size of 40 is smaller than any encoding
            // of this value.
            for (const std::uint32_t blockSize : {0, 40}) {
                SCOPED_TRACE(rules);
                world_.blockSize = blockSize;
                vyrSetFlags(&world_, form);
                // The same value without COMPRESS, only to learn how long the plain encoding is.
                const Octets plain = world_.encode(rules, value_);
                vyrSetFlags(&world_, form | COMPRESS);
                const Octets compressed = world_.encode(rules, value_);
                ASSERT_FALSE(compressed.empty()) << compressed.failure;
                // One octet can be compared with the whole length only while the record stays
                // small. A longer value would need another check.
                EXPECT_EQ(compressed[0], plain.size()) << "the length of the plain encoding comes first";

                const auto decoded = world_.decode<Person>(rules, compressed);
                ASSERT_TRUE(decoded) << world_.message();
                EXPECT_EQ(vyrCmpValue(&world_, 1, &value_, &*decoded), 0);
            }
        }
    }
}

TEST_F(CompressedMessages, ThatWereCutOrChangedAreRefused)
{
    vyrSetFlags(&world_, COMPRESS);
    const Octets whole = world_.encode(VYR_BER, value_);
    ASSERT_GT(whole.size(), 20u);
    for (std::size_t place = 0; place < whole.size(); ++place) {
        Octets changed = whole;
        // The mask is not zero, so the octet is sure to differ from the original.
        changed[place] ^= 0x21;
        // Each place gives two inputs: the octets before it, and the full message with this one
        // octet changed. At place 0 the first is empty and is skipped.
        for (const Octets& input : {Octets{whole.data(), place}, changed}) {
            if (input.empty()) continue;
            EXPECT_FALSE(world_.decode<Person>(VYR_BER, input)) << "octet " << place;
            EXPECT_NE(world_.code(), 0);
            EXPECT_NE(world_.message(), "");
        }
    }
}

TEST_F(CompressedMessages, ThatGrowBeyondTheDecodingLengthAreStopped)
{
    const std::string name(5000000, 'x');
    // The value only points to the local string, which has to live until the encoding is done.
    value_.name = pointingTo(name);
    vyrSetFlags(&world_, COMPRESS | RESTRAIN);
    const Octets bomb = world_.encode(VYR_BER, value_);
    EXPECT_LT(bomb.size(), 10000u);
    // The limit lies between the two sizes: the input has fewer than 10000 octets, but the name
    // alone grows to 5000000. With 6000000 the same input fits, so it was the limit that stopped
    // it.
    vyrSetDecodingLength(&world_, 100000);
    EXPECT_FALSE(world_.decode<Person>(VYR_BER, bomb));
    EXPECT_EQ(world_.code(), VYR_RC_BUFFER_TOO_SMALL) << world_.message();
    vyrSetDecodingLength(&world_, 6000000);
    EXPECT_TRUE(world_.decode<Person>(VYR_BER, bomb)) << world_.message();
}

} // namespace
} // namespace vyr::test

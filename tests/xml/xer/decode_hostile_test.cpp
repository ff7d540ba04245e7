// Documents that are made to cost the XER decoder more than their length.
#include <gmock/gmock.h>

#include "core/base/undo.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/heap_use.hpp"
#include "tests/xml/xer/decode_cases.hpp"

namespace vyr::test {
namespace {

using testing::HasSubstr;

std::string repeated(std::string_view text, std::size_t count)
{
    std::string all;
    while (count-- != 0) all += text;
    return all;
}

struct Object
{
    int key;
    std::uint16_t type;
};

struct Keyed
{
    VyrOpenTypeValue contents;
    int key;
};

// K ::= SEQUENCE {a OPEN ({set}{@b}), b INTEGER}, and the key 7 selects K itself.
TEST(XerHostile, OpenTypesThatWaitInEachOtherHoldTwoCopiesAtMost)
{
    TableBuilder t;
    t.flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS);
    const Object object{7, 1};
    const ObjectSet set =
        t.objectSet(t.objectClass<Object>("C").fields({t.field("key", t.integer(), &Object::key).with(VYR_FIELD_UNIQUE),
                                                       t.field("Type", t.typeField(), &Object::type)}),
                    {&object});
    const Type keyed = t.sequence<Keyed>("K");
    keyed.fields({t.field("a", t.openType().constrained(selectedBy(set, "Type", {{keyed, "b", "key"}})), &Keyed::contents),
                  t.field("b", t.integer(), &Keyed::key)});
    World world{t.pdu(keyed), linkOf(rulesNamed("XER"), t), vyrLinkConstraint};
    static constexpr std::uint16_t closed[1] = {};
    vyrInitObjectSetInfo(&world, closed);
    vyrSetDecodingFlags(&world, AUTOMATIC_ENCDEC);

    const Octets document = xml(repeated("<K><a>", 1000) + repeated("<x/>", 100'000) + repeated("</a><b>7</b></K>", 1000));
    const HeapUse heap{world};
    EXPECT_FALSE(world.decode<Keyed>(VYR_XER, document));
    EXPECT_THAT(world.message(), HasSubstr("0185E"));
    EXPECT_LT(heap.most(), 7 * document.size() / 2); // a third copy is the input itself
}

// The first block is the whole of the caller's buffer, which looks like a document that lies in one piece.
TEST(XerHostile, AKeptElementGoesOnInTheNextBlock)
{
    using Bytes = Counted<char>;
    TableBuilder t;
    World world{t.pdu(t.any().named("T").as<Bytes>()), linkOf(rulesNamed("XER"), t)};
    static Octets rest;
    rest = xml("def</x></T>");
    VyrMemMgrTable manager = *world.memMgr;
    manager.nextInputBlock = [](VyrGlobal*, void**, std::uint32_t* size) {
        *size = static_cast<std::uint32_t>(rest.size());
        return rest.data();
    };
    const Restore inUse{world.memMgr, &manager};

    const auto value = world.decode<Bytes>(VYR_XER, xml("<T><x>abc"));
    ASSERT_TRUE(value) << world.message();
    ASSERT_EQ(value->count, 13u);
    EXPECT_EQ(std::string_view(value->elements, value->count), "<x>abcdef</x>");
}

TEST(XerHostile, ARestrainedDecodeStopsGatheringFromAStream)
{
    const BlockManager::InUse manager;
    BlockManager::inputBlock = 1000;
    using Bytes = Counted<std::uint8_t>;
    TableBuilder t;
    for (const Type& type : {t.bitString(), t.octetString(), t.utf8String(), t.objectIdentifier(), t.any()})
        t.pdu(type.named("T").as<Bytes>());
    World world{t, linkOf(rulesNamed("XER"), t)};
    vyrSetDecodingFlags(&world, RESTRAIN);
    const auto decodes = [&](int pdu, const std::string& document) {
        vyrSetDecodingLength(&world, 20'000);
        return static_cast<bool>(world.decode<Bytes>(VYR_XER, xml(document), pdu));
    };

    // None of them ends, so one that is read to its end gets another message.
    const std::string digits = repeated("10", 500'000);
    int pdu = 0;
    for (const std::string& content : {digits, digits, digits, "1" + repeated(".1", 500'000), "<x>" + digits}) {
        EXPECT_FALSE(decodes(++pdu, "<T>" + content));
        EXPECT_THAT(world.message(), HasSubstr("0001S")) << pdu;
    }
    EXPECT_TRUE(decodes(1, "<T>" + digits.substr(0, 8 * 19'000) + "</T>")) << world.message();
}

} // namespace
} // namespace vyr::test

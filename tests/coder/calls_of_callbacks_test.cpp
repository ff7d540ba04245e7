// A call that a callback makes on its world is a call of its own: it takes up nothing of the running one, and leaves that as it
// was. callbacks_test.cpp tells what callbacks may do.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <functional>
#include <utility>

#include "tests/support/for_all_rules.hpp"
#include "tests/support/world.hpp"
#include "vyrapi.h"

namespace vyr::test {
namespace {

// What every callback does. Callbacks of the calls that it makes do nothing.
std::function<void(VyrGlobal*)> action;
void act(VyrGlobal* world)
{
    if (const auto now = std::exchange(action, nullptr)) now(world), action = now;
}
int constraint(VyrGlobal* world, const void*, void**) { return act(world), 0; }
int print(VyrGlobal* world, const char*, std::va_list) { return act(world), 0; }
void* allocate(VyrGlobal* world, std::size_t size) { return act(world), std::malloc(size); }
void release(VyrGlobal*, void* block) { std::free(block); }

struct Entry
{
    std::int32_t code;
    std::uint16_t type;
};
struct Letter
{
    VyrOpenTypeValue content;
    std::int32_t code;
};
using Letters = Counted<Letter>;

enum Pdu
{
    low = 1,
    high,
    letters,
    checked,
    text
};

// Letter ::= SEQUENCE { content ENTRY.&Type ({Entries}{@code}), code INTEGER }
class CallsOfCallbacks : public UnderRules
{
protected:
    CallsOfCallbacks()
    {
        types.automaticTags().flags(VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS).withoutPduTags();
        const Type entries =
            types.objectClass<Entry>("ENTRY").fields({types.field("code", types.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
                                                      types.field("Type", types.typeField(), &Entry::type)});
        const Type letter = types.sequence<Letter>("Letter");
        const Constraint selected = selectedBy(types.objectSet(entries, {&ofLow, &ofHigh}), "Type", {{letter, "code", "code"}});
        letter.fields({types.field("content", types.openType().constrained(selected), &Letter::content),
                       types.field("code", types.integer(), &Letter::code)});
        types.pdu(types.integer().range(0, 255).as<std::int32_t>());
        types.pdu(types.integer().range(100, 355).as<std::int32_t>());
        types.pdu(types.sequenceOf(letter).as<Letters>());
        types.pdu(types.integer().constrained(userConstraint(constraint)).as<std::int32_t>());
        types.pdu(types.octetString().as<Counted<std::uint8_t>>());
    }
    ~CallsOfCallbacks() override { action = nullptr; }

    void begin(World& world, std::uint32_t flags = 0)
    {
        vyrInitObjectSetInfo(&world, &setFlags);
        vyrSetEncodingFlags(&world, rules().flags | AUTOMATIC_ENCDEC | flags);
        vyrSetDecodingFlags(&world, AUTOMATIC_ENCDEC | flags);
    }

    // The number that an encoding of PDU low holds, or the negative code.
    static std::int32_t numberIn(VyrGlobal* world, void* octets, std::size_t length)
    {
        VyrBuf input{static_cast<std::uint32_t>(length), static_cast<unsigned char*>(octets)};
        int pdu = low;
        void* value = nullptr;
        if (const int code = vyrDecode(world, &pdu, &input, &value)) return -code;
        const std::int32_t number = *static_cast<std::int32_t*>(value);
        vyrFreePDU(world, pdu, value);
        return number;
    }

    // The work gives the same in a constraint function as outside of calls.
    void inBoth(World& world, const std::function<void(VyrGlobal*)>& work)
    {
        const Octets outer = world.encode(rules().number, std::int32_t{1}, checked);
        ASSERT_EQ(world.code(), 0) << world.message();
        work(&world);
        int calls = 0;
        action = [&](VyrGlobal* own) { work(own), ++calls; };
        EXPECT_TRUE(world.decode<std::int32_t>(rules().number, outer, checked)) << world.message();
        action = nullptr;
        EXPECT_NE(calls, 0);
    }

    const std::uint16_t setFlags = 0;
    const Entry ofLow{1, low}, ofHigh{2, high};
    std::int32_t seven = 7, more = 107;
    Letter two[2] = {{{low, 0, nullptr, &seven}, 1}, {{high, 0, nullptr, &more}, 2}};
    TableBuilder types;
};

// Whatever the inner call does, the running one finds the world as it left it: compared octet by octet, but for the report.
TEST_P(CallsOfCallbacks, leaveTheWorldAsItWas)
{
    World world(types, linkOf(rules(), types), vyrLinkConstraint, vyrLinkZlib);
    begin(world);
    Octets list = world.encode(rules().number, Letters{2, two}, letters);
    ASSERT_EQ(world.code(), 0) << world.message();
    const auto decodeList = [&](VyrGlobal* own, std::size_t length) {
        VyrBuf input{static_cast<std::uint32_t>(length), list.data()};
        int pdu = letters;
        void* value = nullptr;
        const int code = vyrDecode(own, &pdu, &input, &value);
        if (value) vyrFreePDU(own, pdu, value);
        return code;
    };
    struct
    {
        const char* what;
        std::function<void(VyrGlobal*)> work;
    } const calls[] = {
        {"decode", [&](VyrGlobal* own) { EXPECT_EQ(decodeList(own, list.size()), 0) << vyrGetErrMsg(own); }},
        {"decode what is cut off", [&](VyrGlobal* own) { EXPECT_NE(decodeList(own, list.size() - 1), 0); }},
        {"encode",
         [&](VyrGlobal* own) {
             const Letters value{2, two};
             VyrBuf output{};
             EXPECT_EQ(vyrEncode(own, letters, &value, &output), 0) << vyrGetErrMsg(own);
             vyrFreeBuf(own, output.value);
         }},
        {"copy and compare",
         [&](VyrGlobal* own) {
             const Letters value{2, two};
             void* copy = nullptr;
             EXPECT_EQ(vyrCpyValue(own, letters, &value, &copy), 0);
             EXPECT_EQ(vyrCmpValue(own, letters, &value, copy), 0);
             vyrFreePDU(own, letters, copy);
         }},
        {"encode what can't be read",
         [&](VyrGlobal* own) {
             const Counted<std::uint8_t> value{5, reinterpret_cast<std::uint8_t*>(8)};
             VyrBuf output{};
             EXPECT_EQ(vyrEncode(own, text, &value, &output), VYR_RC_ACCESS_VIOLATION) << vyrGetErrMsg(own);
         }},
        {"check", [&](VyrGlobal* own) { EXPECT_EQ(vyrCheckConstraints(own, low, &seven), 0); }},
        {"skip padding",
         [](VyrGlobal* own) {
             unsigned char octets[] = {0, 0, 5};
             VyrBuf rest{sizeof octets, octets};
             EXPECT_EQ(vyrSkipPadBytes(own, &rest, 0), 0);
             EXPECT_EQ(rest.length, 1u);
         }},
        {"compress",
         [&](VyrGlobal* own) {
             VyrBuf input{static_cast<std::uint32_t>(list.size()), list.data()}, output{};
             EXPECT_EQ(vyrCompress(own, &input, &output, 0), 0);
             vyrFreeBuf(own, output.value);
         }},
    };

    begin(world, VYR_TRAP_ACCESS_VIOLATIONS);
    vyrSetUserMallocFreeRealloc(&world, allocate, release, nullptr);
    for (const auto& [what, work] : calls) {
        SCOPED_TRACE(what);
        action = [&](VyrGlobal* own) {
            VyrGlobal before;
            VyrWorldBlock block;
            std::memcpy(static_cast<void*>(&before), own, sizeof before);
            std::memcpy(static_cast<void*>(&block), own->block, sizeof block);
            work(own);
            std::memcpy(before.errMsg, own->errMsg, sizeof before.errMsg);
            before.bytesRead = own->bytesRead;
            before.decLength = own->decLength;
            before.reportedLength = own->reportedLength;
            block.paddingBits = own->block->paddingBits;
            EXPECT_EQ(std::memcmp(&before, own, sizeof before), 0);
            EXPECT_EQ(std::memcmp(&block, own->block, sizeof block), 0);
        };
        const auto value = world.decode<Letters>(rules().number, list, letters);
        action = nullptr;
        ASSERT_TRUE(value) << world.message();
        if (!rules().has(Rules::decodesWaiting)) continue;
        const VyrOpenTypeValue& second = value->elements[1].content; // each letter's own code selects its type (X.682 10)
        ASSERT_TRUE(second.decoded);
        EXPECT_EQ(*static_cast<std::int32_t*>(second.decoded), more);
    }
}

// A conversion reads its arguments outside of the decode and the encode that it consists of.
TEST_P(CallsOfCallbacks, leaveTheWorldAsItWasAfterAFaultBetweenTwo)
{
    World world(types, linkOf(rules(), types), vyrLinkBer, vyrLinkXer, vyrLinkConstraint);
    vyrSetXMLEncodingRules(&world, VYR_XER);
    begin(world, VYR_TRAP_ACCESS_VIOLATIONS);
    const Octets outer = world.encode(rules().number, std::int32_t{1}, checked);
    VyrGlobal before;
    action = [&](VyrGlobal* own) {
        std::memcpy(static_cast<void*>(&before), own, sizeof before);
        VyrBuf output{};
        vyrBinary2XML(own, low, VYR_BER, reinterpret_cast<VyrBuf*>(8), &output);
    };
    EXPECT_FALSE(world.decode<std::int32_t>(rules().number, outer, checked));
    action = nullptr;
    EXPECT_EQ(world.code(), VYR_RC_ACCESS_VIOLATION);
    EXPECT_EQ(world.block->outerManager, nullptr);
    EXPECT_TRUE(std::ranges::equal(world.mmPrivate, before.mmPrivate));
}

// Inputs are known by their addresses, and one address may hold several messages in turn.
TEST_P(CallsOfCallbacks, readWhatTheyAreGiven)
{
    World world(types, linkOf(rules(), types), vyrLinkConstraint, vyrLinkZlib);
    begin(world);
    Octets plain = world.encode(rules().number, std::int32_t{4}, low);
    begin(world, COMPRESS);
    const Octets five = world.encode(rules().number, std::int32_t{5}, low);
    const Octets six = world.encode(rules().number, std::int32_t{6}, low);
    inBoth(world, [&](VyrGlobal* own) {
        unsigned char buffer[200];
        std::memcpy(buffer, five.data(), five.size());
        EXPECT_EQ(numberIn(own, buffer, five.size()), 5);
        std::memcpy(buffer, six.data(), six.size());
        EXPECT_EQ(numberIn(own, buffer, six.size()), 6);
        EXPECT_LT(numberIn(own, plain.data(), plain.size()), 0) << "not compressed";
        const std::uint32_t flags = own->decFlags;
        vyrSetDecodingFlags(own, flags & ~std::uint32_t{COMPRESS});
        EXPECT_EQ(numberIn(own, plain.data(), plain.size()), 4);
        vyrSetDecodingFlags(own, flags);
    });

    // And what they write is compressed, whether or not the running call's input was.
    vyrSetUserMallocFreeRealloc(&world, allocate, release, nullptr);
    inBoth(world, [&](VyrGlobal* own) {
        const std::int32_t value = 5;
        VyrBuf output{};
        EXPECT_EQ(vyrEncode(own, low, &value, &output), 0);
        EXPECT_EQ(Octets(output.value, output.length), five);
        vyrFreeBuf(own, output.value);
    });
}

// Open types that wait for their key are decoded without COMPRESS, which is not the program's setting.
TEST_P(CallsOfCallbacks, mayExpandOnADuplicate)
{
    World world(types, linkOf(rules(), types), vyrLinkZlib);
    begin(world, COMPRESS);
    Octets five = world.encode(rules().number, std::int32_t{5}, low);
    const Octets list = world.encode(rules().number, Letters{2, two}, letters);
    vyrSetUserMallocFreeRealloc(&world, allocate, release, nullptr);
    int calls = 0;
    action = [&](VyrGlobal* own) {
        VyrGlobal duplicate;
        ASSERT_EQ(vyrDupWorld(own, &duplicate), 0);
        EXPECT_EQ(numberIn(&duplicate, five.data(), five.size()), 5);
        vyrterm(&duplicate);
        ++calls;
    };
    EXPECT_TRUE(world.decode<Letters>(rules().number, list, letters)) << world.message();
    action = nullptr;
    EXPECT_GT(calls, 1);
}

TEST_P(CallsOfCallbacks, readAMarkedFileFromItsStart)
{
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    begin(world);
    const Octets five = world.encode(rules().number, std::int32_t{5}, low);
    std::string name = testing::TempDir() + "marked_under_" + rules().name;
    std::ofstream{name}.write(reinterpret_cast<const char*>(five.data()), static_cast<std::streamsize>(five.size()));
    inBoth(world, [&](VyrGlobal* own) {
        void* const file = vyrMarkObj(own, VYR_FILE, name.data());
        EXPECT_EQ(numberIn(own, file, five.size()), 5);
        EXPECT_EQ(numberIn(own, file, five.size()), 5);
        vyrUnmarkObj(own, file);
    });
    std::remove(name.c_str());
}

// The messages of an open input file are for calls outside of callbacks, whatever runs: a decoder, an encoder, the printer.
TEST_P(CallsOfCallbacks, leaveTheInputFileAlone)
{
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    begin(world);
    Octets five = world.encode(rules().number, std::int32_t{5}, low);
    const std::string name = testing::TempDir() + "input_under_" + rules().name;
    std::ofstream file{name};
    std::vector<std::uint8_t> octets(100'000); // several blocks of the file
    for (octets[0] = 1; octets[0] <= 3; ++octets[0]) {
        const Octets message = world.encode(rules().number, Counted<std::uint8_t>{100'000, octets.data()}, text);
        file.write(reinterpret_cast<const char*>(message.data()), static_cast<std::streamsize>(message.size()));
    }
    file.close();

    begin(world, DEBUGPDU);
    vyrSetUserVprint(&world, stdout, print);
    vyrSetDebugFlags(&world, VYR_DEBUG_ENCODER_OUTPUT | VYR_DEBUG_DECODED_VALUE);
    int calls = 0;
    action = [&](VyrGlobal* own) {
        ++calls;
        EXPECT_EQ(numberIn(own, five.data(), five.size()), 5);
    };
    ASSERT_EQ(vyrOpenDecoderInputFile(&world, name.c_str()), 0);
    for (std::uint8_t number = 1; number <= 3; ++number) {
        unsigned char unused = 0;
        VyrBuf input{1, &unused};
        int pdu = text;
        void* value = nullptr;
        ASSERT_EQ(vyrDecode(&world, &pdu, &input, &value), 0) << "message " << int{number} << ": " << vyrGetErrMsg(&world);
        EXPECT_EQ(static_cast<Counted<std::uint8_t>*>(value)->elements[0], number);
        vyrFreePDU(&world, pdu, value);
        const int before = calls;
        EXPECT_EQ(world.encode(rules().number, std::int32_t{5}, low), five);
        EXPECT_EQ(vyrPrintPDU(&world, low, &seven), 0);
        EXPECT_GT(calls, before);
    }
    action = nullptr;
    vyrCloseDecoderInputFile(&world);
    std::remove(name.c_str());
}

// What a callback has decoded or copied is the program's, in any memory, and stays when the running call fails.
TEST_P(CallsOfCallbacks, giveTheirValuesAway)
{
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    begin(world);
    Octets list = world.encode(rules().number, Letters{2, two}, letters);
    const Octets outer = world.encode(rules().number, std::int32_t{1}, checked);
    alignas(8) char room[2000];
    for (const char* const memory : {"plain", "handle", "area"}) {
        SCOPED_TRACE(memory);
        const bool isHandle = memory == std::string_view{"handle"}, isArea = memory == std::string_view{"area"};
        VyrMemoryHandle* const handle = isHandle ? vyrCreateMemoryHandle(&world, 0) : nullptr;
        void* value = nullptr;
        void* copy = nullptr;
        action = [&](VyrGlobal* own) {
            VyrBuf input{static_cast<std::uint32_t>(list.size()), list.data()};
            int pdu = letters;
            if (isArea) value = room, vyrSetDecodingLength(own, sizeof room);
            EXPECT_EQ(vyrDecode(own, &pdu, &input, &value), 0) << vyrGetErrMsg(own);
            if (isArea) return static_cast<void>(vyrFreePDU(own, letters, value)); // does nothing for the newest one
            const Letters whole{2, two};
            EXPECT_EQ(vyrCpyValue(own, letters, &whole, &copy), 0);
            throw 1;
        };
        if (isArea) {
            EXPECT_TRUE(world.decode<std::int32_t>(rules().number, outer, checked)) << world.message();
            continue;
        }
        EXPECT_THROW(world.decode<std::int32_t>(rules().number, outer, checked), int);
        EXPECT_EQ(static_cast<Letters*>(value)->elements[1].code, 2);
        const bool isWhole = rules().has(Rules::decodesWaiting); // else the contents stay encoded
        EXPECT_EQ(vyrCmpValue(&world, letters, value, copy), isWhole ? 0 : 1);
        vyrFreePDU(&world, letters, value);
        vyrFreePDU(&world, letters, copy);
        if (handle) vyrDeleteMemoryHandle(&world, handle);
    }
    action = nullptr;
}

INSTANTIATE_TEST_SUITE_P(, CallsOfCallbacks, testing::ValuesIn(allRules()), nameOfRules);

} // namespace
} // namespace vyr::test

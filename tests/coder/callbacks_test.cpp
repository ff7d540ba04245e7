// The program's functions use the library themselves, on the world that they are handed or on a duplicate, and throw.
#include <gtest/gtest.h>

#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <functional>
#include <iterator>
#include <set>
#include <stdexcept>
#include <utility>

#include "coder/nested/error_hook.hpp"
#include "tests/support/for_all_rules.hpp"
#include "tests/support/heap_use.hpp"
#include "tests/support/world.hpp"
#include "vyrapi.h"

namespace vyr::test {
namespace {

struct Inner
{
    std::int32_t number;
    Counted<char> text;
};

struct Message
{
    std::int32_t id;
    Counted<char> name;
    Contained<Inner> inner;
};

Inner small{7, pointingTo("seven")};
const Message hello{5, pointingTo("hello"), {{}, &small}};

// What every callback does, and what the constraint functions answer. Callbacks of the calls that it makes do nothing.
std::function<void(VyrGlobal*)> action;
int verdict = 0;

void act(VyrGlobal* world)
{
    if (const auto now = std::exchange(action, nullptr)) now(world), action = now;
}
int constraint(VyrGlobal* world, const void*, void**) { return act(world), action ? verdict : 0; }
int print(VyrGlobal* world, const char*, std::va_list) { return act(world), 0; }

std::set<void*> blocks;
int wrongFrees = 0;
void* allocate(VyrGlobal*, std::size_t size) { return *blocks.insert(std::malloc(size)).first; }
void* allocateAndAct(VyrGlobal* world, std::size_t size) { return act(world), allocate(world, size); }
void release(VyrGlobal*, void* block) { blocks.erase(block) != 0 ? std::free(block) : static_cast<void>(++wrongFrees); }

// ---- What callbacks do ----

void encodeSmall(VyrGlobal* world)
{
    VyrBuf encoding{};
    EXPECT_EQ(vyrEncode(world, 2, &small, &encoding), 0) << vyrGetErrMsg(world);
    EXPECT_NE(encoding.length, 0u);
    if (encoding.value) vyrFreeBuf(world, encoding.value);
}
void countSmall(VyrGlobal* world) { EXPECT_NE(vyrDetermineEncodingLength(world, 2, &small), 0u); }
void copySmall(VyrGlobal* world)
{
    void* copy = nullptr;
    EXPECT_EQ(vyrCpyValue(world, 2, &small, &copy), 0);
    EXPECT_EQ(vyrCmpValue(world, 2, &small, copy), 0);
    vyrFreePDU(world, 2, copy);
}
void decodeCutOff(VyrGlobal* world)
{
    unsigned char octet = 0x30;
    VyrBuf input{1, &octet};
    int pdu = 2;
    void* value = nullptr;
    if (vyrDecode(world, &pdu, &input, &value) == 0) vyrFreePDU(world, pdu, value);
}
void printAndCheckSmall(VyrGlobal* world)
{
    EXPECT_EQ(vyrPrintPDU(world, 2, &small), 0);
    EXPECT_EQ(vyrCheckConstraints(world, 2, &small), 0);
}
void codeOnADuplicate(VyrGlobal* world)
{
    VyrGlobal duplicate;
    ASSERT_EQ(vyrDupWorld(world, &duplicate), 0);
    encodeSmall(&duplicate);
    copySmall(&duplicate);
    decodeCutOff(&duplicate);
    vyrterm(&duplicate);
}

// Calls whose own callbacks encode, on their world and on a duplicate.
void encodeTwice(VyrGlobal* world)
{
    encodeSmall(world);
    codeOnADuplicate(world);
}
void checkAndEncode(VyrGlobal* world)
{
    action = encodeTwice;
    EXPECT_EQ(vyrCheckConstraints(world, 1, &hello), 0);
    action = nullptr;
}
void copyAndEncode(VyrGlobal* world)
{
    action = encodeTwice;
    copySmall(world);
    action = nullptr;
}
void decodeAndEncode(VyrGlobal* world)
{
    VyrGlobal duplicate;
    VyrBuf encoding{};
    ASSERT_EQ(vyrDupWorld(world, &duplicate), 0);
    ASSERT_EQ(vyrEncode(&duplicate, 1, &hello, &encoding), 0);
    VyrBuf input = encoding;
    int pdu = 1;
    void* value = nullptr;
    action = encodeTwice;
    EXPECT_EQ(vyrDecode(world, &pdu, &input, &value), 0) << vyrGetErrMsg(world);
    action = nullptr;
    if (value) vyrFreePDU(world, pdu, value);
    vyrFreeBuf(&duplicate, encoding.value);
    vyrterm(&duplicate);
}

class Callbacks : public UnderRules
{
protected:
    Callbacks()
    {
        types.automaticTags().flags(VYR_TABLE_CONSTRAINTS);
        const Type inner = types.sequence<Inner>("Inner", {types.field("number", types.integer(), &Inner::number),
                                                           types.field("text", types.ia5String(), &Inner::text)});
        types.pdu(types.sequence<Message>(
            "Message", {types.field("id", types.integer().constrained(userConstraint(constraint)), &Message::id),
                        types.field("name", types.utf8String(), &Message::name),
                        types.field("inner", types.containing(types.octetString(), inner), &Message::inner)}));
        types.pdu(inner);
        action = nullptr;
        verdict = wrongFrees = 0;
        blocks.clear();
    }
    ~Callbacks() override { action = nullptr; }

    int decode(World& world, const Octets& input)
    {
        Octets octets = input;
        VyrBuf buffer{static_cast<std::uint32_t>(octets.size()), octets.data()};
        int pdu = 1;
        void* value = nullptr;
        const int code = vyrDecode(&world, &pdu, &buffer, &value);
        if (code == 0) vyrFreePDU(&world, pdu, value);
        return code;
    }

    TableBuilder types;
    const Message& message = hello;
};

// Constraint functions, print routines and allocators all act, in the middle of an encode and of a decode.
TEST_P(Callbacks, mayUseTheirWorld)
{
    struct
    {
        const char* what;
        void (*work)(VyrGlobal*);
    } const actions[] = {{"encode", encodeSmall},
                         {"count", countSmall},
                         {"copy", copySmall},
                         {"decode", decodeCutOff},
                         {"print", printAndCheckSmall},
                         {"use a duplicate", codeOnADuplicate},
                         {"check", checkAndEncode},
                         {"copy and encode", copyAndEncode},
                         {"decode and encode", decodeAndEncode}};
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    vyrSetUserMallocFreeRealloc(&world, allocateAndAct, release, nullptr);
    vyrSetUserVprint(&world, stdout, print);
    vyrSetEncodingFlags(&world, rules().flags | DEBUGPDU);
    vyrSetDecodingFlags(&world, DEBUGPDU);
    const Octets expected = world.encode(rules().number, message);
    const std::uint32_t padBits = vyrDetermineNumberOfPadBits(&world);
    ASSERT_EQ(decode(world, expected), 0) << world.message();
    const std::uint32_t used = vyrGetDecodingLength(&world);
    for (const auto& [what, work] : actions) {
        SCOPED_TRACE(what);
        action = work;
        EXPECT_EQ(world.encode(rules().number, message), expected) << world.message();
        EXPECT_EQ(vyrDetermineNumberOfPadBits(&world), padBits);
        EXPECT_EQ(decode(world, expected), 0) << world.message();
        action = nullptr;
        EXPECT_EQ(vyrGetBytesReadByDecoder(&world), expected.size());
        EXPECT_EQ(vyrGetDecodingLength(&world), used);
        EXPECT_EQ(blocks.size(), 0u);
        EXPECT_EQ(wrongFrees, 0);
    }
}

// A call with code 0 has no message, though one that a constraint function made has failed.
TEST_P(Callbacks, keepTheirMessagesToThemselves)
{
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    vyrSetEncodingFlags(&world, rules().flags);
    action = decodeCutOff;
    const Octets encoding = world.encode(rules().number, message);
    EXPECT_EQ(world.message(), "");
    EXPECT_EQ(decode(world, encoding), 0);
    EXPECT_EQ(world.message(), "");
}

// The file holds the running encoder's output and nothing else.
TEST_P(Callbacks, encodeIntoMemoryBesideAnOutputFile)
{
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    vyrSetEncodingFlags(&world, rules().flags);
    const Octets expected = world.encode(rules().number, message);
    const std::string path = testing::TempDir() + "output_under_" + rules().name;
    ASSERT_EQ(vyrOpenEncoderOutputFile(&world, path.c_str()), 0);
    int inMemory = 0;
    action = [&](VyrGlobal* own) {
        VyrBuf encoding{};
        EXPECT_EQ(vyrEncode(own, 2, &small, &encoding), 0) << vyrGetErrMsg(own);
        inMemory += encoding.value != nullptr;
        vyrFreeBuf(own, encoding.value);
    };
    VyrBuf output{};
    EXPECT_EQ(vyrEncode(&world, 1, &message, &output), 0) << world.message();
    action = nullptr;
    EXPECT_EQ(vyrCloseEncoderOutputFile(&world), 0);
    EXPECT_EQ(inMemory, 1);
    std::ifstream file{path, std::ios::binary};
    const std::string written{std::istreambuf_iterator{file}, {}};
    EXPECT_EQ(Octets(written.data(), written.size()), expected);
    std::remove(path.c_str());
}

TEST_P(Callbacks, leaveNothingOfARefusedValue)
{
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    vyrSetUserMallocFreeRealloc(&world, allocate, release, nullptr);
    vyrSetEncodingFlags(&world, rules().flags);
    const Octets encoding = world.encode(rules().number, message);
    verdict = 1;
    for (const auto work : {copySmall, decodeCutOff}) {
        action = work;
        EXPECT_EQ(decode(world, encoding), VYR_RC_CONSTRAINT_VIOLATED) << "4 would ask for more input";
        EXPECT_EQ(blocks.size(), 0u);
    }
}

// A print routine that logs a message may first make a call that fails, and so may an allocator in the clean-up.
TEST_P(Callbacks, leaveACallItsMessage)
{
    static std::string printed;
    const auto printLater = [](VyrGlobal* world, const char* format, std::va_list arguments) {
        act(world);
        char text[2000];
        std::vsnprintf(text, sizeof text, format, arguments);
        printed += text;
        return 0;
    };
    const auto actAndRelease = [](VyrGlobal* world, void* block) { act(world), release(world, block); };
    for (const std::size_t nameLength : {5, 250}) { // short and long messages lie in different places
        TableBuilder t;
        const std::string name(nameLength, 'n');
        const Type id = t.integer().constrained(userConstraint([](VyrGlobal*, const void*, void**) { return 1; }));
        t.flags(VYR_TABLE_CONSTRAINTS);
        t.pdu(t.sequence<Inner>(name, {t.field("text", t.ia5String(), &Inner::text), t.field(name, id, &Inner::number)}));
        t.pdu(t.boolean().as<bool>());
        World world(t, linkOf(rules(), t), vyrLinkConstraint);
        vyrSetEncodingFlags(&world, rules().flags | NOCONSTRAIN);
        const Octets encoding = world.encode(rules().number, small);
        vyrSetUserMallocFreeRealloc(&world, allocate, actAndRelease, nullptr);
        vyrSetUserVprint(&world, stdout, printLater);
        const auto expectItsMessage = [&](const char* from, auto call) {
            SCOPED_TRACE(from);
            call();
            const std::string expected = vyrGetErrMsg(&world);
            EXPECT_GT(expected.size(), 2 * nameLength);
            printed.clear();
            action = decodeCutOff;
            call();
            action = nullptr;
            EXPECT_EQ(vyrGetErrMsg(&world), expected);
            EXPECT_NE(printed.find(expected), std::string::npos) << printed; // beside the messages of the other calls
        };
        const auto decodeIt = [&] { world.decode<Inner>(rules().number, encoding); };
        vyrSetDecodingFlags(&world, VYR_PRINT_MESSAGES);
        expectItsMessage("the decoder", decodeIt);
        vyrSetDecodingFlags(&world, 0);
        vyrSetDebugFlags(&world, VYR_DEBUG_MESSAGES);
        expectItsMessage("the debug output", decodeIt);
        vyrSetDebugFlags(&world, 0);
        Octets octets = encoding;
        VyrBuf input{static_cast<std::uint32_t>(octets.size()), octets.data()};
        expectItsMessage("the harness, of a decoder", [&] { vyrTestEncoding(&world, 1, &input); });
        expectItsMessage("the harness, of an encoder", [&] { vyrTest(&world, 1, &small); });

        vyrSetEncodingFlags(&world, rules().flags | NOCONSTRAIN | DEBUGPDU);
        const auto encodeInto = [&](std::size_t size) {
            Octets room(size);
            VyrBuf output{static_cast<std::uint32_t>(size), room.data()};
            EXPECT_EQ(vyrEncode(&world, 1, &small, &output), VYR_RC_BUFFER_TOO_SMALL);
            return std::string{vyrGetErrMsg(&world)};
        };
        for (std::size_t size = 1; size < encoding.size(); size += 5) {
            const std::string message = encodeInto(size);
            action = decodeCutOff;
            EXPECT_EQ(encodeInto(size), message);
            action = nullptr;
        }
    }
}

// Services that are about no PDU, or about another one.
TEST_P(Callbacks, leaveThePathInACallsMessage)
{
    const auto skipPadding = [](VyrGlobal* world) {
        unsigned char octets[] = {0, 0, 5};
        VyrBuf rest{sizeof octets, octets};
        EXPECT_EQ(vyrSkipPadBytes(world, &rest, 0), 0);
    };
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    vyrSetInternalFlags(&world, VYR_API_CONSTRAINT_PATHS);
    vyrSetEncodingFlags(&world, rules().flags);
    const Octets encoding = world.encode(rules().number, message);
    verdict = 1;
    action = [](VyrGlobal*) {};
    EXPECT_EQ(decode(world, encoding), VYR_RC_CONSTRAINT_VIOLATED);
    const std::string expected = vyrGetErrMsg(&world);
    for (const auto work : {+skipPadding, printAndCheckSmall}) {
        action = work;
        EXPECT_EQ(decode(world, encoding), VYR_RC_CONSTRAINT_VIOLATED);
        EXPECT_EQ(vyrGetErrMsg(&world), expected);
    }
}

TEST_P(Callbacks, thatExpandAnEncodingMayDecode)
{
    const auto copy = [](VyrGlobal* world, unsigned char* output, std::uint32_t* outputLength, const unsigned char* input,
                         std::uint32_t inputLength, std::uintptr_t*) {
        act(world);
        std::memcpy(output, input, *outputLength = inputLength);
        return 0;
    };
    World world(types, linkOf(rules(), types));
    vyrSetCompressDecompressFunctions(&world, copy, copy);
    vyrSetEncodingFlags(&world, rules().flags | COMPRESS);
    const Octets encoding = world.encode(rules().number, message);
    Octets other = world.encode(rules().number, small, 2);
    vyrSetDecodingFlags(&world, COMPRESS | RESTRAIN);
    vyrSetDecodingLength(&world, 1000);
    action = [&](VyrGlobal* own) {
        VyrBuf input{static_cast<std::uint32_t>(other.size()), other.data()};
        int pdu = 2;
        void* value = nullptr;
        vyrSetDecodingLength(own, 100);
        EXPECT_EQ(vyrDecode(own, &pdu, &input, &value), 0) << vyrGetErrMsg(own);
        vyrFreePDU(own, pdu, value);
    };
    EXPECT_EQ(decode(world, encoding), 0) << world.message();
}

// A duplicate gets the program's settings, not what the running call makes of them.
TEST_P(Callbacks, mayEncodeOnADuplicate)
{
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    vyrSetEncodingRules(&world, rules().number);
    vyrSetEncodingFlags(&world, rules().flags);
    const Octets expected = world.encode(rules().number, small, 2);
    Octets encoding;
    action = [&](VyrGlobal* own) {
        VyrGlobal duplicate;
        VyrBuf buffer{};
        ASSERT_EQ(vyrDupWorld(own, &duplicate), 0);
        EXPECT_EQ(vyrEncode(&duplicate, 2, &small, &buffer), 0);
        if (buffer.value) encoding = Octets(buffer.value, buffer.length);
        vyrFreeBuf(&duplicate, buffer.value);
        vyrterm(&duplicate);
    };
    EXPECT_NE(vyrDetermineEncodingLength(&world, 1, &message), 0u);
    EXPECT_EQ(encoding, expected);
}

// Nor what contents with rules of their own make of them, while they are checked, copied, printed and encoded.
TEST_P(Callbacks, getTheProgramsRulesForADuplicate)
{
    TableBuilder t;
    t.flags(VYR_TABLE_CONSTRAINTS).withoutPduTags();
    const Type number = t.integer().constrained(userConstraint(constraint)).as<std::int32_t>();
    const int others = rules().number == VYR_BER ? VYR_DER : VYR_BER;
    t.pdu(t.containing(t.octetString(), number, others).as<Contained<std::int32_t>>());
    World world(t, linkOf(rules(), t), vyrLinkConstraint);
    vyrSetEncodingRules(&world, rules().number);
    vyrSetUserMallocFreeRealloc(&world, allocateAndAct, release, nullptr);
    vyrSetUserVprint(&world, stdout, print);
    std::int32_t five = 5;
    const Contained<std::int32_t> value{{}, &five};
    int calls = 0;
    action = [&](VyrGlobal* own) {
        VyrGlobal duplicate;
        ASSERT_EQ(vyrDupWorld(own, &duplicate), 0);
        EXPECT_EQ(duplicate.encRules, rules().number);
        vyrterm(&duplicate);
        ++calls;
    };
    void* copy = nullptr;
    EXPECT_EQ(vyrCheckConstraints(&world, 1, &value), 0);
    EXPECT_EQ(std::exchange(calls, 0), 1);
    EXPECT_EQ(vyrCpyValue(&world, 1, &value, &copy), 0);
    EXPECT_GT(std::exchange(calls, 0), 1);
    EXPECT_EQ(vyrPrintPDU(&world, 1, &value), 0);
    EXPECT_GT(std::exchange(calls, 0), 1);
    VyrBuf encoding{};
    vyrEncode(&world, 1, &value, &encoding); // checks the value first; then OER refuses the contents
    EXPECT_GT(calls, 0);
    action = nullptr;
    vyrFreeBuf(&world, encoding.value);
    vyrFreePDU(&world, 1, copy);
}

TEST_P(Callbacks, mayThrow)
{
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    vyrSetEncodingFlags(&world, rules().flags | DEBUGPDU);
    vyrSetDecodingFlags(&world, DEBUGPDU);
    const std::string name(3000, 'n');
    const Message longer{5, pointingTo(name), {{}, &small}};
    const Octets encoding = world.encode(rules().number, longer);
    for (const std::uint32_t trap : {std::uint32_t{0}, std::uint32_t{VYR_TRAP_ACCESS_VIOLATIONS}}) {
        vyrSetUserMallocFreeRealloc(&world, allocate, release, nullptr);
        vyrSetEncodingFlags(&world, rules().flags | DEBUGPDU | trap);
        vyrSetDecodingFlags(&world, DEBUGPDU | trap);
        const auto throws = [](VyrGlobal*) { throw std::runtime_error("no"); };
        action = throws;
        EXPECT_THROW(world.encode(rules().number, longer), std::runtime_error);
        action = throws;
        EXPECT_THROW(decode(world, encoding), std::runtime_error);
        action = nullptr;
        EXPECT_EQ(blocks.size(), 0u);
        EXPECT_EQ(world.encode(rules().number, longer), encoding);

        // Working memory ends with each call again. (Under a sanitizer malloc tells nothing.)
        const HeapUse heap{world};
        for (int i = 0; i < 100; ++i) decode(world, world.encode(rules().number, longer));
        EXPECT_LT(heap.most(), 200'000u);
    }
}

// What was begun for the failed message ends with it: the next ones arrive in one buffer, and each is read.
TEST_P(Callbacks, mayThrowWhileAFailureIsTraced)
{
    const Inner unreadable{1, {5, nullptr}};
    for (int last = 1; last < 30; ++last) {
        World world(types, linkOf(rules(), types), vyrLinkZlib);
        vyrSetEncodingFlags(&world, rules().flags | DEBUGPDU);
        vyrSetUserVprint(&world, stdout, print);
        int left = last;
        action = [&](VyrGlobal*) {
            if (--left == 0) throw std::runtime_error("no");
        };
        try {
            world.encode(rules().number, unreadable, 2);
        } catch (const std::runtime_error&) {
        }
        action = nullptr;
        if (left > 0) break;

        vyrSetFlags(&world, rules().flags | COMPRESS);
        unsigned char buffer[1000];
        for (const std::int32_t number : {1, 2}) {
            const Octets encoding = world.encode(rules().number, Inner{number, pointingTo("good")}, 2);
            std::memcpy(buffer, encoding.data(), encoding.size());
            VyrBuf input{static_cast<std::uint32_t>(encoding.size()), buffer};
            int pdu = 2;
            void* value = nullptr;
            ASSERT_EQ(vyrDecode(&world, &pdu, &input, &value), 0) << vyrGetErrMsg(&world);
            EXPECT_EQ(static_cast<Inner*>(value)->number, number) << "after an exception from print " << last;
            vyrFreePDU(&world, pdu, value);
        }
    }
}

TEST_P(Callbacks, mayThrowWhileAResultIsPrinted)
{
    World world(types, linkOf(rules(), types));
    vyrSetUserMallocFreeRealloc(&world, allocate, release, nullptr);
    vyrSetEncodingRules(&world, rules().number);
    vyrSetEncodingFlags(&world, rules().flags);
    Octets encoding = world.encode(rules().number, message);
    vyrSetUserVprint(&world, stdout, print);
    vyrSetDebugFlags(&world, VYR_DEBUG_ENCODER_OUTPUT | VYR_DEBUG_DECODED_VALUE);
    const auto throws = [](VyrGlobal*) { throw std::runtime_error("no"); };

    VyrBuf output{};
    action = throws;
    EXPECT_THROW(vyrEncode(&world, 1, &message, &output), std::runtime_error);
    EXPECT_EQ(output.value, nullptr);

    VyrBuf input{static_cast<std::uint32_t>(encoding.size()), encoding.data()};
    int pdu = 1;
    void* value = nullptr;
    action = throws;
    EXPECT_THROW(vyrDecode(&world, &pdu, &input, &value), std::runtime_error);
    EXPECT_EQ(value, nullptr);
    EXPECT_EQ(blocks.size(), 0u);
}

TEST_P(Callbacks, mayOnlyHearOfErrors)
{
    World world(types, linkOf(rules(), types));
    vyrSetEncodingFlags(&world, rules().flags);
    const Octets encoding = world.encode(rules().number, message);
    ErrorHook listener{.error = [](VyrGlobal*, int, const void*) { return 0; }};
    world.errorHookObject = &listener;
    EXPECT_EQ(decode(world, encoding), 0) << world.message();
}

TEST_P(Callbacks, mayHearOfErrorsAndUseTheLibrary)
{
    World world(types, linkOf(rules(), types));
    vyrSetEncodingFlags(&world, rules().flags);
    Message damaged = message;
    damaged.inner = {pointingTo<std::uint8_t>("damaged"), nullptr};
    const Octets encoding = world.encode(rules().number, damaged);
    ErrorHook listener{.error = [](VyrGlobal* own, int, const void*) { return act(own), 0; }};
    world.errorHookObject = &listener;
    const int code = decode(world, encoding);
    EXPECT_NE(code, 0);
    const std::string expected = world.message();
    for (const auto work : {encodeSmall, decodeCutOff}) {
        action = work;
        EXPECT_EQ(decode(world, encoding), code);
        EXPECT_EQ(world.message(), expected);
        action = nullptr;
    }
}

// The contents that such a routine decodes lie in the running call's memory. Nothing else that it does takes place there.
TEST_P(Callbacks, mayDecodeContentsAndUseTheLibrary)
{
    static int decoded;
    decoded = 0;
    ErrorHook decoder{.decodeNested = [](VyrGlobal* world, int* pdu, VyrBuf* encoding, void** value) {
        ++decoded;
        act(world);
        const int code = vyrDecode(world, pdu, encoding, value);
        act(world);
        return code;
    }};
    World world(types, linkOf(rules(), types), vyrLinkConstraint);
    vyrSetEncodingFlags(&world, rules().flags);
    Octets encoding = world.encode(rules().number, message);
    vyrSetUserMallocFreeRealloc(&world, allocate, release, nullptr);
    world.errorHookObject = &decoder;
    ASSERT_EQ(decode(world, encoding), 0) << world.message();
    const std::uint32_t used = vyrGetDecodingLength(&world);
    for (const auto work : {copySmall, encodeSmall, printAndCheckSmall, codeOnADuplicate}) {
        action = work;
        EXPECT_EQ(decode(world, encoding), 0) << world.message();
        EXPECT_EQ(vyrGetDecodingLength(&world), used);
        EXPECT_NE(decode(world, Octets(encoding.data(), encoding.size() - 1)), 0);
        EXPECT_EQ(blocks.size(), 0u);

        alignas(8) char area[1000];
        void* value = area;
        vyrSetDecodingLength(&world, sizeof area);
        VyrBuf input{static_cast<std::uint32_t>(encoding.size()), encoding.data()};
        int pdu = 1;
        EXPECT_EQ(vyrDecode(&world, &pdu, &input, &value), 0) << world.message();
        EXPECT_EQ(vyrCmpValue(&world, 1, value, &message), 0);
        EXPECT_EQ(blocks.size(), 0u);
        action = nullptr;
    }
    EXPECT_EQ(decoded != 0, rules().has(Rules::hasTags)) << "other decoders read contents by the same rules themselves";
}

// A trace prints why the contents are refused, while the value around them is being built.
TEST(PrintRoutine, mayCopyAValueWhenTheRulesOfContentsAreNotLinked)
{
    TableBuilder t;
    const Type inner = t.sequence<Inner>(
        "Inner", {t.field("number", t.integer(), &Inner::number), t.field("text", t.ia5String(), &Inner::text)});
    t.pdu(t.containing(t.octetString(), inner, VYR_XER).as<Contained<Inner>>()).pdu(inner);
    World world(t, vyrLinkBer);
    vyrSetUserMallocFreeRealloc(&world, allocate, release, nullptr);
    vyrSetUserVprint(&world, stdout, print);
    vyrSetDecodingFlags(&world, DEBUGPDU);
    action = copySmall;
    EXPECT_FALSE(world.decode<Contained<Inner>>(VYR_BER, hex("04 01 41")));
    action = nullptr;
    EXPECT_EQ(world.code(), VYR_RC_RULES_NOT_LINKED) << world.message();
    EXPECT_EQ(blocks.size(), 0u);
}

INSTANTIATE_TEST_SUITE_P(, Callbacks, testing::ValuesIn(allRules()), nameOfRules);

// ---- While the E-XER decoder tries an alternative ----

struct Item
{
    std::uint16_t choice;
    union
    {
        std::int32_t number;
        Counted<char> text;
    };
};

class ExerAttempts : public testing::Test
{
protected:
    ExerAttempts()
    {
        types.automaticTags().flags(VYR_TABLE_CONSTRAINTS);
        const Type number = types.integer().constrained(userConstraint(constraint));
        types.pdu(types
                      .choice<Item>("Item", {types.field("number", number, &Item::number),
                                             types.field("text", types.utf8String(), &Item::text)})
                      .useUnion());
        types.pdu(types.sequence<Inner>("Inner", {types.field("number", types.integer(), &Inner::number),
                                                  types.field("text", types.ia5String(), &Inner::text)}));
        verdict = wrongFrees = 0;
    }
    ~ExerAttempts() override { action = nullptr; }

    TableBuilder types;
    const std::string document = "<Item>13</Item>";
    const Octets input{document.begin(), document.end()};
};

TEST_F(ExerAttempts, freeNoBlocksOfAConstraintFunction)
{
    for (const auto work : {copySmall, decodeCutOff, encodeSmall, codeOnADuplicate}) {
        World world(types, linkOf(rulesNamed("E-XER"), types), vyrLinkConstraint);
        vyrSetUserMallocFreeRealloc(&world, allocate, release, nullptr);
        vyrSetDecodingFlags(&world, RESTRAIN);
        vyrSetDecodingLength(&world, 100'000);
        verdict = 1; // 13 is no number then, but a text
        action = work;
        const auto item = world.decode<Item>(VYR_EXER, input);
        action = nullptr;
        ASSERT_TRUE(item) << world.message();
        EXPECT_EQ(textOf(item->text), "13");
        EXPECT_EQ(wrongFrees, 0);
    }
}

TEST_F(ExerAttempts, leaveADuplicateItsMemoryManager)
{
    World world(types, linkOf(rulesNamed("E-XER"), types), vyrLinkConstraint);
    VyrGlobal kept{};
    action = [&](VyrGlobal* own) {
        if (!kept.controlTable) vyrDupWorld(own, &kept);
    };
    EXPECT_TRUE(world.decode<Item>(VYR_EXER, input)) << world.message();
    action = nullptr;
    EXPECT_EQ(kept.memMgr, world.memMgr);
    EXPECT_EQ(kept.block->allocHooks.allocValue, world.block->allocHooks.allocValue);
    copySmall(&kept);
    vyrterm(&kept);
}

// ---- Services that write an output ----

class Services : public testing::Test
{
protected:
    Services()
    {
        t.pdu(t.boolean().as<bool>());
        t.pdu(t.sequence<Inner>(
            "Inner", {t.field("number", t.integer(), &Inner::number), t.field("text", t.ia5String(), &Inner::text)}));
    }
    ~Services() override { action = nullptr; }

    TableBuilder t;
};

// A BER decoder that prints its messages goes on after one, and with it the callbacks.
TEST_F(Services, leaveADecoderThatGoesOnItsMessage)
{
    World world(t, vyrLinkBer);
    vyrSetUserMallocFreeRealloc(&world, allocateAndAct, release, nullptr);
    vyrSetUserVprint(&world, stdout, print);
    vyrSetDecodingFlags(&world, VYR_PRINT_MESSAGES);
    const Octets tooLong = hex("30 0E 02 05 01 02 03 04 05 16 05 73 65 76 65 6E");
    const auto messageOf = [&](void (*work)(VyrGlobal*)) {
        int calls = 0;
        if (work) action = [&, work](VyrGlobal* own) { work(own), ++calls; };
        world.decode<Inner>(VYR_BER, tooLong, 2);
        action = nullptr;
        EXPECT_EQ(calls > 1, work != nullptr) << "also after the message was printed";
        return std::string{world.message()};
    };
    const std::string expected = messageOf(nullptr);
    EXPECT_NE(expected, "");
    for (const auto work : {copySmall, decodeCutOff}) EXPECT_EQ(messageOf(work), expected);
}

// What vyrDecode refuses is reported and printed outside of any call.
TEST_F(Services, leaveARefusalItsMessage)
{
    World world(t, vyrLinkBer);
    vyrSetUserVprint(&world, stdout, print);
    vyrSetDecodingFlags(&world, DEBUGPDU);
    VyrBuf none{};
    int pdu = 2;
    void* value = nullptr;
    action = decodeCutOff;
    EXPECT_EQ(vyrDecode(&world, &pdu, &none, &value), VYR_RC_BAD_ARGUMENT);
    action = nullptr;
    EXPECT_NE(world.message().find("D0006S"), std::string::npos) << world.message();
    EXPECT_EQ(vyrGetBytesReadByDecoder(&world), 0u);
}

TEST_F(Services, keepTheirOutputWhileACallbackEncodes)
{
    World world(t, vyrLinkBer, vyrLinkZlib);
    const std::string plain = "some text that is longer than what the callback encodes";
    VyrBuf input{static_cast<std::uint32_t>(plain.size()), pointingTo<std::uint8_t>(plain).elements}, packed{}, text{};
    ASSERT_EQ(vyrCompress(&world, &input, &packed, 0), 0);
    ASSERT_EQ(vyrConvertData(&world, &input, VYR_FORM_BINARY, &text, VYR_FORM_HEX), 0);
    decodeCutOff(&world); // else the world still knows that the last call was an encoder
    vyrSetUserMallocFreeRealloc(&world, allocateAndAct, release, nullptr);
    action = encodeSmall;
    VyrBuf expanded{}, binary{};
    EXPECT_EQ(vyrUnCompress(&world, &packed, &expanded, 0), 0) << vyrGetErrMsg(&world);
    EXPECT_EQ(textOf(Counted<unsigned char>{expanded.length, expanded.value}), plain);
    decodeCutOff(&world);
    EXPECT_EQ(vyrConvertData(&world, &text, VYR_FORM_HEX, &binary, VYR_FORM_BINARY), 0) << vyrGetErrMsg(&world);
    EXPECT_EQ(textOf(Counted<unsigned char>{binary.length, binary.value}), plain);
    vyrFreeBuf(&world, expanded.value);
    vyrFreeBuf(&world, binary.value);
    vyrSetUserMallocFreeRealloc(&world, nullptr, nullptr, nullptr);
    vyrFreeBuf(&world, packed.value);
    vyrFreeBuf(&world, text.value);
}

TEST_F(Services, leaveNothingWhenACallbackThrows)
{
    World world(t, linkOf(rulesNamed("XER"), t));
    Octets document = world.encode(VYR_XER, small, 2);
    vyrSetUserMallocFreeRealloc(&world, allocate, release, nullptr);
    vyrSetUserVprint(&world, stdout, print);
    vyrSetEncodingFlags(&world, DEBUGPDU); // only the encoder prints
    VyrBuf input{static_cast<std::uint32_t>(document.size()), document.data()}, output{};
    action = [](VyrGlobal*) { throw std::runtime_error("no"); };
    EXPECT_THROW(vyrXML2Binary(&world, 2, VYR_BER, &input, &output), std::runtime_error);
    EXPECT_EQ(blocks.size(), 0u);
}

// ---- User functions of the XER encoder and of the copier ----

int writeNumber(VyrGlobal* world, const void*, VyrXerUserText* text, VyrXerUserAlloc allocateText)
{
    act(world);
    text->length = 1;
    *static_cast<char*>(allocateText(world, text)) = '5';
    return 0;
}

bool encodesADeclaration(VyrGlobal* world)
{
    VyrBuf encoding{};
    EXPECT_EQ(vyrEncode(world, 2, &small, &encoding), 0);
    const bool result = encoding.length > 5 && std::memcmp(encoding.value, "<?xml", 5) == 0;
    vyrFreeBuf(world, encoding.value);
    return result;
}

TEST(UserEncodingFunctions, mayEncodeOrThrow)
{
    struct One
    {
        std::int32_t number;
    };
    TableBuilder t;
    const Type one = t.sequence<One>("One", {t.field("number", t.integer().named("\x08\x01N"), &One::number)});
    t.pdu(one);
    t.pdu(t.sequence<Inner>("Inner",
                            {t.field("number", t.integer(), &Inner::number), t.field("text", t.ia5String(), &Inner::text)}));
    struct Holder
    {
        Contained<One> one;
    };
    const int holder =
        t.requirePdu(t.sequence<Holder>("Holder", {t.field("one", t.containing(t.octetString(), one, VYR_XER), &Holder::one)}));
    World world(t, linkOf(rulesNamed("XER"), t));
    static const VyrRoutine functions[] = {nullptr, reinterpret_cast<VyrRoutine>(writeNumber)};
    vyrInitUserFunctions(&world, functions);
    const Octets expected = world.encode(VYR_XER, One{5});
    for (const auto work : {encodeSmall, countSmall, codeOnADuplicate}) {
        action = work;
        EXPECT_EQ(world.encode(VYR_XER, One{5}), expected) << world.message();
    }
    action = [](VyrGlobal* own) {
        EXPECT_FALSE(encodesADeclaration(own)) << "inside of a document";
        VyrGlobal duplicate;
        ASSERT_EQ(vyrDupWorld(own, &duplicate), 0);
        EXPECT_TRUE(encodesADeclaration(&duplicate));
        vyrterm(&duplicate);
    };
    EXPECT_EQ(world.encode(VYR_XER, One{5}), expected) << world.message();
    One five{5};
    action = [](VyrGlobal* own) { EXPECT_FALSE(encodesADeclaration(own)) << "inside of a contained document"; };
    EXPECT_EQ(world.encode(VYR_BER, Holder{{{}, &five}}, holder).failure, "");
    action = [](VyrGlobal*) { throw std::runtime_error("no"); };
    EXPECT_THROW(world.encode(VYR_XER, One{5}), std::runtime_error);
    action = nullptr;
    EXPECT_EQ(world.encode(VYR_XER, One{5}), expected) << "with its XML declaration";
}

// Once the declaration is written, what any callback encodes goes without.
TEST(XmlDeclaration, isNotRepeatedByCallbacks)
{
    TableBuilder t;
    t.pdu(t.sequence<Inner>("Inner",
                            {t.field("number", t.integer(), &Inner::number), t.field("text", t.ia5String(), &Inner::text)}));
    const std::string text(100'000, 't');
    for (const char* const rules : {"XER", "E-XER"}) {
        World world(t, linkOf(rulesNamed(rules), t));
        vyrSetUserMallocFreeRealloc(&world, allocateAndAct, release, nullptr);
        std::uint32_t flags = 0;
        action = [&](VyrGlobal* own) { flags = vyrGetEncodingFlags(own); }; // last, for more room in the output
        EXPECT_EQ(world.encode(rulesNamed(rules).number, Inner{7, pointingTo(text)}).failure, "");
        action = nullptr;
        EXPECT_TRUE(flags & NO_XML_DECLARATION) << rules;
        EXPECT_FALSE(vyrGetEncodingFlags(&world) & NO_XML_DECLARATION) << rules;
    }
}

// The application's own member of an open type is a value too, so its copier calls vyrCpyValue.
TEST(UserFieldCopy, mayCopyAValue)
{
    struct Two
    {
        VyrOpenTypeValue open;
        Counted<char> last;
    };
    TableBuilder t;
    t.automaticTags().pdu(
        t.sequence<Two>("Two", {t.field("open", t.openType(), &Two::open), t.field("last", t.ia5String(), &Two::last)}));
    t.pdu(t.sequence<Inner>("Inner",
                            {t.field("number", t.integer(), &Inner::number), t.field("text", t.ia5String(), &Inner::text)}));
    World world(t);
    vyrSetUserFieldCpyCmp(
        &world, reinterpret_cast<VyrRoutine>(+[](VyrGlobal* w, const void*, void*) { return copySmall(w), 0; }), nullptr);
    const Two value{{2, 0, nullptr, &small}, pointingTo("last")};
    alignas(8) char room[512];
    void* copy = room;
    vyrSetDecodingLength(&world, sizeof room);
    ASSERT_EQ(vyrCpyValue(&world, 1, &value, &copy), 0);
    char* const last = static_cast<Two*>(copy)->last.elements;
    EXPECT_TRUE(last >= room && last < std::end(room)) << "the copy is not wholly in the caller's buffer";
}

} // namespace
} // namespace vyr::test

// The BER decoder under random types and random octets. What it accepts must encode again by all three rules, and decode to the
// same value.
//
// An input begins with the seed of the types (4 octets) and an octet of options; the encoding follows.
#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <span>

#include "core/model/access.hpp"
#include "fuzz/random_encoding.hpp"
#include "fuzz/random_types.hpp"
#include "fuzz/target.hpp"
#include "vyrapi.h"

namespace vyr::fuzz {
namespace {

constexpr std::size_t headerSize = 5;
constexpr int pdu = 1;

enum Option : std::uint8_t
{
    relaxed = 1,
    goesOn = 2, // prints messages, and so decodes on after the lesser ones
    automatic = 4,
    strict = 8
};

void require(VyrGlobal& world, bool holds, const char* what, std::uint32_t rules)
{
    if (holds) return;
    std::fprintf(stderr, "%s, rules %u: %s\n", what, rules, vyrGetErrMsg(&world));
    std::abort();
}

// From a copy of exactly that size, so that a sanitizer notices reading beyond it.
int decode(VyrGlobal& world, std::span<const std::uint8_t> octets, void*& value)
{
    const auto copy = std::make_unique<std::uint8_t[]>(octets.size());
    std::copy(octets.begin(), octets.end(), copy.get());
    VyrBuf input{static_cast<std::uint32_t>(octets.size()), copy.get()};
    int number = pdu;
    value = nullptr;
    return vyrDecode(&world, &number, &input, &value);
}

// Encodings of the world's memory manager.
class Encoding
{
public:
    Encoding(VyrGlobal& world, const void* value) : world_{world}, code_{vyrEncode(&world, pdu, value, &buffer_)} {}
    ~Encoding() { vyrFreeBuf(&world_, buffer_.value); }
    Encoding(const Encoding&) = delete;
    Encoding& operator=(const Encoding&) = delete;

    explicit operator bool() const { return code_ == 0; }
    std::span<const std::uint8_t> octets() const { return {buffer_.value, buffer_.length}; }

private:
    VyrGlobal& world_;
    VyrBuf buffer_{};
    int code_;
};

// isOwn: the value keeps to all rules of the standard, so its encoding must decode.
void encodeAgain(VyrGlobal& world, const void* value, std::uint32_t rules, bool isOwn)
{
    vyrSetEncodingRules(&world, rules);
    const Encoding first{world, value};
    if (!first) return; // decoders accept more than encoders write
    void* again = nullptr;
    const bool isDecoded = decode(world, first.octets(), again) == 0;
    require(world, isDecoded || !isOwn, "can't decode our own encoding", rules);
    if (!isDecoded) return;
    const Encoding second{world, again};
    require(world, second && std::ranges::equal(first.octets(), second.octets()), "another value comes back", rules);
    vyrFreePDU(&world, pdu, again);
}

struct Types
{
    explicit Types(std::uint32_t seed) : random{seed}, types{builder, random}
    {
        builder.withoutPduTags().pdu(types.make());
        table = &builder.table({vyrLinkBer, vyrLinkDer, vyrLinkCer, vyrLinkBerReal, linkCer});
    }

    // CER is none of the rules that a table has from the start.
    static void linkCer(VyrGlobal* world)
    {
        static std::uint32_t rules = 0x89;
        vyrPrivateSetMoreFlags(world, 7, &rules);
    }

    Random random;
    test::TableBuilder builder;
    RandomTypes types;
    const VyrControlTable* table;
};

} // namespace

std::vector<std::uint8_t> randomInput(Random& random)
{
    std::array<std::uint8_t, headerSize> header;
    for (std::uint8_t& octet : header) octet = static_cast<std::uint8_t>(random.below(256));
    const Types types{load<std::uint32_t>(header.data())};
    std::vector<std::uint8_t> input = randomBer(*types.table, types.table->types[types.table->pduMap[0]], random);
    if (random.chance(60)) damage(input, random);
    input.insert(input.begin(), header.begin(), header.end());
    return input;
}

} // namespace vyr::fuzz

int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    using namespace vyr::fuzz;
    if (size < headerSize) return 0;
    const Types types{vyr::load<std::uint32_t>(data)};
    const std::uint8_t options = data[4];

    VyrGlobal world;
    if (vyrinit(&world, types.table) != 0) std::abort();
    std::uint32_t flags = 0;
    if (options & relaxed) flags |= VYR_RELAXED;
    if (options & goesOn) flags |= VYR_PRINT_MESSAGES;
    if (options & automatic) flags |= AUTOMATIC_ENCDEC;
    if (options & strict) flags |= STRICT_ENCODING_DECODING_RULES;
    vyrSetDecodingFlags(&world, flags);

    vyrSetEncodingRules(&world, VYR_BER);
    void* value = nullptr;
    if (decode(world, {data + headerSize, size - headerSize}, value) == 0) {
        for (const std::uint32_t rules : {VYR_BER, VYR_DER, VYR_CER}) encodeAgain(world, value, rules, !(options & relaxed));
        vyrFreePDU(&world, pdu, value);
    } else if (value) {
        std::abort();
    }
    vyrterm(&world);
    return 0;
}

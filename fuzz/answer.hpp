// A world that decodes the encoding of a trial, and all that an application could see of the result.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "fuzz/trial.hpp"
#include "fuzz/value_image.hpp"
#include "tests/support/rules.hpp"
#include "vyrapi.h"

namespace vyr::fuzz {

constexpr int pdu = 1; // of every random table

struct Answer
{
    int code = 0;
    std::string message;
    std::string printed; // every message and the trace, when they are asked for

    // Of a success:
    std::uint32_t octetsRead = 0;
    std::uint32_t deepest = 0;
    ValueImage value;
    bool isValid = false;                             // within its constraints
    std::vector<std::vector<std::uint8_t>> encodings; // by each of the rules that share the coder; empty where there is none

    bool operator==(const Answer&) const = default;
    void print() const;
};

// The BER decoder serves DER and CER too, so what it accepts is encoded by all of them.
std::vector<const test::Rules*> relativesOf(const test::Rules& rules);

class Decoding
{
public:
    Decoding(const VyrControlTable& table, const test::Rules& rules, const Trial& trial);
    ~Decoding() { vyrterm(&world); }
    Decoding(const Decoding&) = delete;
    Decoding& operator=(const Decoding&) = delete;

    // Decodes, into the area if there is one. The value stays until answer() has looked at it.
    void decode(std::span<const std::uint8_t> encoding, std::uint32_t moreFlags = 0, std::span<std::uint8_t> area = {});

    void* value() const { return answer_.code == 0 ? value_ : nullptr; }

    // Aborts when the value does not come back from its own encodings.
    Answer answer();

    // Frees the value unseen, and gives the code and the message.
    Answer discard();

    // Of a decoding by BER: the value's encoding by other rules, if it is valid and they have one. Aborts as answer() does.
    std::optional<std::vector<std::uint8_t>> encodedBy(const test::Rules& other);

    VyrGlobal world;

private:
    int decodeCopy(std::span<const std::uint8_t> octets, void*& value);
    void look();
    void use(const test::Rules& rules);
    std::optional<std::vector<std::uint8_t>> encode(const void* value);
    std::vector<std::uint8_t> encodeAndBack(const test::Rules& rules);
    void comeBack(const test::Rules& rules, const std::vector<std::uint8_t>& encoding);
    void require(bool holds, const char* what, std::initializer_list<std::vector<std::uint8_t>> encodings = {});

    const test::Rules& rules_;
    const Trial& trial_;
    Answer answer_;
    void* value_ = nullptr;
    bool isInArea_ = false;
};

} // namespace vyr::fuzz

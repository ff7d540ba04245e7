// A world for a test: set up from a table builder, ended with the test.
//
//     World world(t.pdu(person), vyrLinkBer);
//     EXPECT_EQ(world.encode(VYR_BER, Person{...}), hex("30 ..."));
//
//     const auto value = world.decode<Person>(VYR_BER, hex("30 ..."));
//     ASSERT_TRUE(value) << world.message();
//     EXPECT_EQ(value->age, 41);
//
//     EXPECT_FALSE(world.decode<Person>(VYR_BER, hex("30 05")));
//     EXPECT_EQ(world.code(), VYR_RC_INPUT_TOO_SHORT);
//
// It is a VyrGlobal, so everything that takes a world takes &world. The PDU follows from the C++ type; name its number where
// two PDUs are held alike. A value held through a pointer is coded as that pointer: encode(rules, &person).
//
// Worlds use the default memory manager, or BlockManager while a test has it in use. inAnyMemory runs a test with both.
#pragma once

#include <concepts>
#include <functional>
#include <string>
#include <utility>

#include "tests/support/hex.hpp"
#include "tests/support/table_builder.hpp"
#include "vyrapi.h"

namespace vyr::test {

class World;

// A decoded value, freed at the end. False when decoding failed.
template <class T>
class Decoded
{
public:
    Decoded(World& world, int pdu, void* value) : world_{&world}, pdu_{pdu}, value_{static_cast<T*>(value)} {}
    Decoded(Decoded&& other) noexcept : world_{other.world_}, pdu_{other.pdu_}, value_{std::exchange(other.value_, nullptr)} {}
    Decoded& operator=(Decoded&&) = delete;
    ~Decoded();

    explicit operator bool() const { return value_ != nullptr; }
    T& operator*() const { return *value_; }
    T* operator->() const { return value_; }
    int pdu() const { return pdu_; }

private:
    World* world_;
    int pdu_;
    T* value_;
};

class World : public VyrGlobal
{
public:
    // links: what the table's start-up calls, such as vyrLinkBer, or a lambda for link functions with more arguments.
    template <std::convertible_to<LinkFunction>... Links>
    explicit World(TableBuilder& types, Links... links) : World(types, std::vector<LinkFunction>{links...})
    {
    }
    World(TableBuilder& types, std::vector<LinkFunction> links);
    ~World();
    World(const World&) = delete;
    World& operator=(const World&) = delete;

    template <class T>
    Octets encode(std::uint32_t rules, const T& value, int pdu = 0)
    {
        return encodeValue(rules, pdu != 0 ? pdu : pduFor(shapeOf<T>), &value);
    }

    template <class T>
    Decoded<T> decode(std::uint32_t rules, const Octets& input, int pdu = 0)
    {
        int decoded = pdu != 0 ? pdu : pduFor(shapeOf<T>);
        void* const value = decodeValue(rules, input, decoded);
        return {*this, decoded, value};
    }

    // Of the last call.
    int code() const { return code_; }
    std::string message();

    TableBuilder& types() { return types_; }

private:
    int pduFor(const Shape& shape) const;
    Octets encodeValue(std::uint32_t rules, int pdu, const void* value);
    void* decodeValue(std::uint32_t rules, const Octets& input, int& pdu);

    TableBuilder& types_;
    int code_ = 0;
};

void freeValue(VyrGlobal& world, int pdu, void* value);

template <class T>
Decoded<T>::~Decoded()
{
    if (value_) freeValue(*world_, pdu_, value_);
}

// Runs a test with the default memory manager, then with BlockManager and blocks of one octet, of three and of many.
void inAnyMemory(const std::function<void()>& test);

} // namespace vyr::test

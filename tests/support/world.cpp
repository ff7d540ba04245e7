/*
 * Carries a test's values to and from the C coding interface. The constructor starts the world on
 * the builder's table with vyrinit, and the destructor ends it with vyrterm. In between,
 * encodeValue and decodeValue set the rules, run the coder and keep its answer in code_, so code()
 * speaks of the latest call alone.
 */
#include "tests/support/world.hpp"

#include <gtest/gtest.h>

#include "tests/support/block_manager.hpp"
#include "vyr/coding.h"
#include "vyr/memory.h"
#include "vyr/messages.h"
#include "vyr/settings.h"

namespace vyr::test {

World::World(TableBuilder& types, std::vector<LinkFunction> links) : VyrGlobal{}, types_{types}
{
    code_ = vyrinit(this, &types.table(std::move(links)));
    if (code_ != 0) cannot("vyrinit answers " + std::to_string(code_));
}

World::~World() { vyrterm(this); }

std::string World::message()
{
    const char* const text = vyrGetErrMsg(this);
    return text ? text : "";
}

int World::pduFor(const Shape& shape) const
{
    const int pdu = types_.pduNumber(shape);
    if (pdu == 0) cannot("no PDU is held in this C++ type");
    return pdu;
}

Octets World::encodeValue(std::uint32_t rules, int pdu, const void* value)
{
    VyrBuf encoding{};
    code_ = vyrSetEncodingRules(this, rules);
    if (code_ == 0) code_ = vyrEncode(this, pdu, value, &encoding);
    if (code_ != 0) {
        Octets none;
        none.failure = "code " + std::to_string(code_) + ": " + message();
        return none;
    }
    // The library's buffer goes back here, so a caller has only the Octets to look after.
    const Octets octets(encoding.value, encoding.length);
    vyrFreeBuf(this, encoding.value);
    return octets;
}

// pdu goes in as the number asked for and may come back changed. Decoded keeps the number that
// comes back and frees the value with it.
void* World::decodeValue(std::uint32_t rules, const Octets& input, int& pdu)
{
    Octets octets = input; // of exactly this size, so that reading on is noticed
    VyrBuf buffer{static_cast<std::uint32_t>(octets.size()), octets.data()};
    void* value = nullptr;
    code_ = vyrSetEncodingRules(this, rules);
    if (code_ == 0) code_ = vyrDecode(this, &pdu, &buffer, &value);
    if (code_ == 0) return value;
    EXPECT_EQ(value, nullptr) << "a decode that failed left a value";
    return nullptr;
}

void freeValue(VyrGlobal& world, int pdu, void* value) { EXPECT_EQ(vyrFreePDU(&world, pdu, value), 0); }

void inAnyMemory(const std::function<void()>& test)
{
    test();
    for (const std::size_t size : {0, 1, 3}) {
        SCOPED_TRACE("BlockManager with blocks of " + (size == 0 ? "any size" : std::to_string(size)));
        // Lives for one round. A test has to make and end its world inside the function, so that
        // all its blocks come from one manager.
        const BlockManager::InUse manager;
        BlockManager::inputBlock = BlockManager::outputBlock = size;
        test();
    }
}

} // namespace vyr::test

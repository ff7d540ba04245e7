// A world that codes one message by one of the rules. What fails ends the program: figures would mean nothing.
#pragma once

#include <cstdint>
#include <vector>

#include "bench/messages.hpp"
#include "vyrapi.h"

namespace vyr::bench {

struct Setting
{
    const Message& message;
    const Rules& rules;
    bool isLinked = false;  // the message's second form in memory
    bool isChecked = false; // constraints are checked
};

class Coder
{
public:
    explicit Coder(const Setting& setting);
    ~Coder();
    Coder(const Coder&) = delete;
    Coder& operator=(const Coder&) = delete;

    static constexpr int pdu = 1;

    VyrGlobal* world() { return &world_; }
    const Rules& rules() const { return setting_.rules; }
    const void* value() const { return value_; }
    std::uint32_t valueCount(); // with SEQUENCEs, CHOICEs and lists; 0 when the message does not count them

    // The encoding lies in the coder's buffer.
    VyrBuf encode()
    {
        VyrBuf encoding{static_cast<std::uint32_t>(buffer_.size()), buffer_.data()};
        expect(vyrEncode(&world_, pdu, value_, &encoding));
        return encoding;
    }
    void encodeAllocating()
    {
        VyrBuf encoding{};
        expect(vyrEncode(&world_, pdu, value_, &encoding));
        vyrFreeBuf(&world_, encoding.value);
    }
    int tryDecode(VyrBuf encoding, void*& value)
    {
        int number = pdu;
        return vyrDecode(&world_, &number, &encoding, &value);
    }
    void* decode(VyrBuf encoding)
    {
        void* value = nullptr;
        expect(tryDecode(encoding, value));
        return value;
    }
    void free(void* value) { expect(vyrFreePDU(&world_, pdu, value)); }

    void expect(int code)
    {
        if (code != 0) [[unlikely]]
            fail(code);
    }

private:
    [[noreturn]] void fail(int code);
    void use(const Rules& rules);
    std::vector<unsigned char> der();

    const Setting setting_;
    TableBuilder types_;
    VyrGlobal world_{};
    const void* value_;
    std::vector<unsigned char> buffer_ = std::vector<unsigned char>(1 << 20);
};

} // namespace vyr::bench

// SipHash-1-3: a quick hash that nobody can predict without the key. A sender who could would make values that collide.
//
//     KeyedHash hash{key};
//     hash.add(number);
//     KeyedHash::String string{hash};
//     for (const Octets piece : pieces) string.add(piece);
//     string.end();
//     use(hash.result());
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

#include "core/base/access.hpp"
#include "core/base/octets.hpp"

namespace vyr {

class KeyedHash
{
public:
    explicit KeyedHash(std::uint64_t key)
        : a_{key ^ 0x736F6D6570736575},
          b_{~key ^ 0x646F72616E646F6D},
          c_{key ^ 0x6C7967656E657261},
          d_{~key ^ 0x7465646279746573}
    {
    }

    void add(std::uint64_t word)
    {
        d_ ^= word;
        mix();
        a_ ^= word;
    }

    std::uint64_t result() const
    {
        KeyedHash end = *this;
        end.c_ ^= 0xFF;
        for (int i = 0; i < 3; ++i) end.mix();
        return end.a_ ^ end.b_ ^ end.c_ ^ end.d_;
    }

    // A string in any pieces: the hash doesn't depend on where they begin.
    class String
    {
    public:
        explicit String(KeyedHash& hash) : hash_{hash} {}

        void add(Octets piece)
        {
            const std::uint8_t* next = piece.data();
            const std::uint8_t* const end = next + piece.size();
            while (next != end && used_ != 0) add(*next++);
            for (; end - next >= wordSize; next += wordSize) hash_.add(load<std::uint64_t>(next));
            while (next != end) add(*next++);
        }
        void add(std::uint8_t octet)
        {
            begun_[used_++] = octet;
            if (used_ == wordSize) addWord();
        }
        void end() // behind the last piece
        {
            begun_.back() = static_cast<std::uint8_t>(used_);
            addWord();
        }

    private:
        static constexpr std::ptrdiff_t wordSize = sizeof(std::uint64_t);

        void addWord()
        {
            hash_.add(load<std::uint64_t>(begun_.data()));
            begun_ = {};
            used_ = 0;
        }

        KeyedHash& hash_;
        std::array<std::uint8_t, wordSize> begun_{}; // octets that don't fill a word yet
        unsigned used_ = 0;
    };

private:
    void mix()
    {
        a_ += b_, b_ = std::rotl(b_, 13) ^ a_, a_ = std::rotl(a_, 32);
        c_ += d_, d_ = std::rotl(d_, 16) ^ c_;
        a_ += d_, d_ = std::rotl(d_, 21) ^ a_;
        c_ += b_, b_ = std::rotl(b_, 17) ^ c_, c_ = std::rotl(c_, 32);
    }

    std::uint64_t a_, b_, c_, d_;
};

} // namespace vyr

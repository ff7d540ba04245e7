// Encodes the contents of a CONTAINING value that has only their decoded form.
//
//     const ContainedEncoding contents{value};
//     put({contents.data(), contents.length()});
//
// The application's value stays as it is, so several threads may encode it at once.
#pragma once

#include <cstdint>

#include "core/model/value.hpp"

namespace vyr {

class ContainedEncoding
{
public:
    // value: of VYR_KIND_CONTAINING, with a decoded form and no encoded one. A failure ends the call with its own code.
    explicit ContainedEncoding(const Value& value);

    // For an open type that holds only a decoded value: the octets of its PDU under the XML rules of the call.
    ContainedEncoding(VyrGlobal& world, int pdu, const void* decoded);
    ~ContainedEncoding();
    ContainedEncoding(const ContainedEncoding&) = delete;
    ContainedEncoding& operator=(const ContainedEncoding&) = delete;

    const std::uint8_t* data() const { return data_; }
    std::uint64_t length() const { return length_; } // in the unit of the string that holds them: octets or bits

private:
    VyrGlobal& world_;
    const std::uint8_t* data_ = nullptr;
    std::uint64_t length_ = 0;
};

// For the clean-up of an encoder: frees the encoding that a memory fault left behind.
void dropContainedEncoding(VyrGlobal& world);

} // namespace vyr

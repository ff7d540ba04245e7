// What the constraint checker says of one value.
//
//     EXPECT_EQ(verdict(t.integer().range(0, 10), Int{11}), "77: value = 11");
//
// That is the code of vyrCheckConstraints and the detail in an encoder's message; "ok" for a value that both let pass.
#pragma once

#include <gtest/gtest.h>

#include "tests/support/world.hpp"
#include "vyr/constraints.h"

namespace vyr::test {

using Int = std::int32_t;

inline std::string detailOf(const std::string& message)
{
    const std::size_t start = message.find("violated");
    std::string detail = message.substr(start == message.npos ? 0 : start + 8);
    detail.resize(std::min(detail.size(), detail.find("; check")));
    detail.erase(0, detail.find_first_not_of(", :"));
    return detail;
}

// A table of its own for each question.
class Judge
{
public:
    template <class T>
    std::string operator()(const Type& type, const T& value, std::uint32_t flags = 0)
    {
        types.pdu(type.as<T>());
        return judge(types.pduCount(), value, flags);
    }
    template <class T>
    std::string judge(int pdu, const T& value, std::uint32_t flags = 0)
    {
        World world(types, vyrLinkBer, vyrLinkBerReal, vyrLinkConstraint);
        vyrSetEncodingFlags(&world, flags);
        const int code = vyrCheckConstraints(&world, pdu, &value);
        world.encode(VYR_BER, value, pdu);
        if (code == 0) return world.code() == 0 ? "ok" : "ok, but " + world.message();
        return std::to_string(code) + ": " + detailOf(world.message());
    }

    TableBuilder types;

    Judge() { types.flags(VYR_TABLE_CONSTRAINTS).withoutPduTags(); }
};

} // namespace vyr::test

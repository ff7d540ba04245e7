#include "core/base/text_out.hpp"

#include <gtest/gtest.h>

#include <array>

namespace vyr::test {
namespace {

// Messages quote strings of values, and an empty one has no address. The sanitizer minds that in memcpy.
TEST(TextOut, takesATextWithoutAddress)
{
    std::array<char, 8> room;
    TextOut out{room};
    out << "a" << std::string_view{} << "b";
    EXPECT_EQ(out.text(), "ab");
}

} // namespace
} // namespace vyr::test

// Puts several variables back at the end of a scope. Cheaper than as many Restore guards, but not run after a trapped fault.
//
//     const Saved report{world.bytesRead, world.decLength};
#pragma once

#include <tuple>

namespace vyr {

template <class... Variables>
class Saved
{
public:
    explicit Saved(Variables&... variables) : variables_{variables...}, values_{variables...} {}
    ~Saved() { variables_ = values_; }
    Saved(const Saved&) = delete;
    Saved& operator=(const Saved&) = delete;

private:
    std::tuple<Variables&...> variables_;
    const std::tuple<Variables...> values_;
};

} // namespace vyr

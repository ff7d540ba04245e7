// Saved frame paths of values that are decoded later, for the error messages of that later decode.
//
//     const Paths::Path path = paths.keep(world);
//     ...
//     VyrFrame value = paths.open(path, type);            the frames as they were then
//     const Restore frames{world.frames, &value};
//
// A long list has as many paths as elements, which differ in nothing but numbers. So frames are kept once for all paths, and
// the numbers of the elements on a path apart: memory grows with the table's types and with 8 octets for each element.
// Many lists have a single one, so first elements take none.
#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <unordered_set>
#include <vector>

#include "vyr/world.h"

namespace vyr {

class Paths
{
public:
    struct [[gnu::packed, gnu::aligned(4)]] Path
    {
        VyrFrame* around = nullptr;   // the value
        std::uint32_t element = none; // the elements on the path, in the form that is told below
    };

    // Saves the frames around that of the innermost value, including those of the calls around a nested one. Valid until
    // clear().
    Path keep(const VyrGlobal& world);

    // Returns a new frame for the value. The frames around it are valid until the next call.
    VyrFrame open(const Path& path, const VyrTypeEntry& type);

    // Makes a saved path the common prefix of the paths that are saved next.
    void continueFrom(const Path& path) { start_ = path; }

    std::size_t size() const { return frames_.size() + elements_.size(); }
    void clear(); // keeps the frames, which are likely to come again

    // For paths that are no longer needed.
    std::size_t elements() const { return elements_.size(); }
    void shorten(std::size_t elements);

private:
    // Path::element: the lower 29 bits are the index in elements_ of the innermost element that is listed there, or none. The
    // upper 3 count the first elements inside it, which are not listed.
    static constexpr std::uint32_t first = 1u << 29;
    static constexpr std::uint32_t mostFirst = 7 * first;
    static constexpr std::uint32_t none = first - 1;

    struct Element
    {
        std::uint32_t around; // those in which its list lies, as in Path::element
        std::int32_t number;
        bool operator==(const Element&) const = default;
    };
    struct Hash
    {
        std::size_t operator()(const VyrFrame& frame) const;
    };
    struct Equal
    {
        bool operator()(const VyrFrame& a, const VyrFrame& b) const;
    };

    Path inside(const Path& path, const VyrFrame& frame, const Path& last);

    std::unordered_set<VyrFrame, Hash, Equal> frames_; // all but the numbers of elements
    std::deque<Element> elements_;
    Path start_;
    std::vector<Path> last_; // the path saved last, from start_ inwards, and each path around it
    std::vector<const VyrFrame*> now_;
};

} // namespace vyr

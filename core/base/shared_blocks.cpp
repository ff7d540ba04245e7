#include "core/base/shared_blocks.hpp"

#include <cstdint>
#include <mutex>
#include <new>
#include <unordered_map>

#include "core/base/globals.hpp"

namespace vyr {
namespace {

// Reference counts, less one. Never destroyed, because worlds may end while the program exits.
using OtherHolders = std::unordered_map<const void*, std::uint32_t>;
OtherHolders* otherHolders;

} // namespace

bool share(std::span<const void* const> things)
{
    const std::lock_guard guard{libraryLock()};
    try {
        if (!otherHolders) otherHolders = new OtherHolders;
        for (const void* thing : things) {
            if (thing) otherHolders->try_emplace(thing, 0);
        }
    } catch (const std::bad_alloc&) {
        return false;
    }
    for (const void* thing : things) {
        if (thing) ++otherHolders->find(thing)->second;
    }
    return true;
}

bool letGo(const void* thing)
{
    const std::lock_guard guard{libraryLock()};
    if (!otherHolders) return true;
    const auto found = otherHolders->find(thing);
    if (found == otherHolders->end()) return true;
    const bool last = found->second == 0; // a failed share() leaves entries of 0
    if (last || --found->second == 0) otherHolders->erase(found);
    return last;
}

} // namespace vyr

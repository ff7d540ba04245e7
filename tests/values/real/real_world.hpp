// A world with REAL types for every C++ type that holds a REAL: double, float, char*, char[N], MixedReal.
#pragma once

#include <cstdlib>

#include "core/model/value.hpp"
#include "tests/support/listening_world.hpp"
#include "tests/support/table_builder.hpp"

namespace vyr::test {

struct RealWorld : ListeningWorld
{
    RealWorld()
    {
        mmPlainHandles = 1;
        memMgr = &manager_;
        // The lambdas capture nothing, as they must convert to plain function pointers, so the
        // failure switch travels in the world's userVar.
        manager_.getUserRoutines = [](VyrGlobal*, VyrUserMalloc* allocate, VyrUserFree* release, VyrUserRealloc*) {
            *allocate = [](VyrGlobal* world, std::size_t size) { return world->userVar ? nullptr : std::malloc(size); };
            *release = [](VyrGlobal*, void* block) { std::free(block); };
            return 0;
        };
    }

    // Only later allocations fail; blocks obtained before can still be released.
    void failAllocations() { userVar = 1; }

    template <class T>
    const VyrTypeEntry& typeOf(const T&)
    {
        return types_.entry(types_.real().as<T>());
    }

    // Uses the address of real itself, which must therefore live as long as the Value is used.
    template <class T>
    Value valueOf(const T& real)
    {
        return valueIn(*this, typeOf(real), &real);
    }

private:
    TableBuilder types_;
    VyrMemMgrTable manager_{};
};

// The zeroed selector already means the number.
inline MixedReal mixed(double number)
{
    MixedReal real{};
    real.number = number;
    return real;
}

// Keeps the caller's pointer without a copy; null is allowed.
inline MixedReal mixed(const char* text)
{
    MixedReal real{};
    real.selector = 1;
    real.text = const_cast<char*>(text);
    return real;
}

} // namespace vyr::test

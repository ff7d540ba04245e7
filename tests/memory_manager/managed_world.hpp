// A world that has a memory manager and nothing else, and small coders that use it as the real ones do.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/errors.hpp"
#include "core/call/call.hpp"
#include "core/memory/manager_loading.hpp"
#include "vyr/flags.h"
#include "vyr/memory.h"
#include "vyr/world_block.h"

namespace vyr::test {

struct ManagedWorld : VyrGlobal
{
    ManagedWorld() : VyrGlobal{}
    {
        block = &ownBlock;
        if (!vyrLoadMemoryManager(this, 0, nullptr)) throw std::runtime_error("no memory manager");
        mm = memMgr;
    }
    ~ManagedWorld() { endManager(*this); }
    ManagedWorld(const ManagedWorld&) = delete;
    ManagedWorld& operator=(const ManagedWorld&) = delete;

    // Runs work as a call does. Its code: 0, or that of the failure that ended it.
    template <class Work>
    int call(Work&& work)
    {
        errorRoutine = failSilently;
        mm->beginCall(this);
        const int code = attempt(work);
        mm->endCall(this);
        errorRoutine = nullptr;
        return code;
    }

    // The octets to write a block's contents to.
    char* at(void* handle) { return static_cast<char*>(mm->lockHandle(this, handle)); }

    VyrWorldBlock ownBlock{};
    const VyrMemMgrTable* mm;
};

// Writes an encoding, forward or from its end to its front; then parts are put in the reverse order, too.
class Writer
{
public:
    Writer(ManagedWorld& world, bool forward, void* buffer = nullptr, std::uint32_t size = 0)
        : world_{world}, forward_{forward}, handle_{buffer}, size_{size}
    {
        start(world.mm->beginOutput(&world, &handle_, &size_, forward));
    }

    void put(std::string_view octets)
    {
        while (!octets.empty()) {
            if (room() == 0) start(world_.mm->flushOutputBlock(&world_, &handle_, used(), &size_));
            const std::size_t count = std::min<std::size_t>(octets.size(), room());
            if (forward_) {
                std::memcpy(block_ + position_, octets.data(), count);
                octets.remove_prefix(count);
                position_ += static_cast<std::uint32_t>(count);
            } else {
                position_ -= static_cast<std::uint32_t>(count);
                std::memcpy(block_ + position_, octets.data() + octets.size() - count, count);
                octets.remove_suffix(count);
            }
        }
    }

    void putObject(void* object, std::uint32_t count)
    {
        std::uint32_t cell = used();
        unsigned char* const block = world_.mm->copyObjectContents(&world_, object, &handle_, &cell, count);
        size_ = cell;
        start(block);
    }

    void beginParts() { start(world_.mm->sortBegin(&world_, &handle_, used(), &size_)); }
    void nextPart() { start(world_.mm->sortNext(&world_, &handle_, used(), &size_)); }
    void endParts(int mask)
    {
        handle_ = world_.mm->sortFinish(&world_, handle_, used());
        world_.mm->sortOrder(&world_, handle_, mask);
        start(world_.mm->sortResume(&world_, &handle_, handle_, &size_));
    }

    // The encoding as the manager delivers it.
    std::string_view finish(int keep = 1)
    {
        const std::uint32_t length = world_.mm->finishOutput(&world_, &handle_, used(), keep);
        return {static_cast<const char*>(handle_), length};
    }

private:
    void start(unsigned char* block)
    {
        block_ = block;
        position_ = forward_ ? 0 : size_;
    }
    std::uint32_t room() const { return forward_ ? size_ - position_ : position_; }
    std::uint32_t used() const { return forward_ ? position_ : size_ - position_; }

    ManagedWorld& world_;
    bool forward_;
    void* handle_;
    std::uint32_t size_;
    unsigned char* block_ = nullptr;
    std::uint32_t position_ = 0;
};

// Reads decoder input octet by octet.
class Reader
{
public:
    Reader(ManagedWorld& world, const void* input, std::size_t size)
        : world_{world}, handle_{const_cast<void*>(input)}, size_{static_cast<std::uint32_t>(size)}
    {
        block_ = world.mm->openDecoderInput(&world, &handle_, &size_);
    }

    // Up to count octets; fewer at the end of the input.
    std::string read(std::size_t count)
    {
        std::string octets;
        while (octets.size() < count) {
            if (position_ == size_) {
                block_ = world_.mm->nextInputBlock(&world_, &handle_, &size_);
                position_ = 0;
                if (!block_) break;
            }
            octets += static_cast<char>(block_[position_++]);
        }
        return octets;
    }

    // Hands octets over without reading them, into object.
    void take(void*& object, std::uint32_t count)
    {
        block_ = world_.mm->takeSegment(&world_, &handle_, &object, &position_, &count);
        size_ = count;
    }

    // The octets left, as the manager says; where they begin, in rest.
    std::int32_t close(const void*& rest)
    {
        const std::int32_t left = world_.mm->closeDecoderInput(&world_, &handle_, position_);
        rest = handle_;
        return left;
    }
    std::int32_t close()
    {
        const void* rest;
        return close(rest);
    }

private:
    ManagedWorld& world_;
    void* handle_;
    std::uint32_t size_;
    unsigned char* block_;
    std::uint32_t position_ = 0;
};

} // namespace vyr::test

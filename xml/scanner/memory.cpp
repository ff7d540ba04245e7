#include "xml/scanner/memory.hpp"

#include <utility>

#include "xml/scanner/scanner.hpp"

namespace vyr::xml {
namespace {

DecoderMemory& memoryOf(VyrGlobal* world) { return static_cast<Scanner*>(world->block->exerScanner)->memory(); }

} // namespace

const decltype(VyrWorldBlock::allocHooks) DecoderMemory::hooks = {
    [](VyrGlobal* world, std::size_t size, int root) { return memoryOf(world).allocValue(size, root != 0); },
    [](VyrGlobal* world, std::size_t size) { return memoryOf(world).allocHandle(size); },
    [](VyrGlobal* world, void* handle, int freeIt) {
        return freeIt ? memoryOf(world).free(handle) : memory::endAccess(*world, handle);
    }};

void* DecoderMemory::allocHandle(std::size_t size)
{
    void* const handle = memory::allocHandle(world_, size);
    if (current_) current_->blocks_[{.address = handle}] = handle;
    return handle;
}

void DecoderMemory::free(void* handle)
{
    if (current_) {
        constexpr int neverRecorded = 201;
        AllocationFrame* frame = current_;
        while (frame && !frame->blocks_.find({.address = handle})) frame = frame->outer_;
        if (!frame) raise(world_, Row::memoryManagerFailed, neverRecorded);
        frame->blocks_[{.address = handle}] = nullptr;
    }
    memory::freeHandle(world_, handle);
}

AllocationFrame::~AllocationFrame()
{
    if (!blocks_.entries().empty()) quietly(memory_.world_, [&] { freeAll(); });
    close();
}

void AllocationFrame::freeAll()
{
    for (HashTable::Entry& entry : blocks_.entries())
        if (entry.value) memory::freeHandle(memory_.world_, std::exchange(entry.value, nullptr));
    blocks_.clear();
    memory_.current_ = this;
}

} // namespace vyr::xml

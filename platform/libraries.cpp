#include "platform/libraries.hpp"

#include <dlfcn.h>

#include <new>
#include <string>

namespace vyr::platform {
namespace {

struct FileName
{
    std::string_view name;
    const char* file;
};

// The libraries that vyr itself asks for.
constexpr FileName knownFiles[] = {
    {"vyrdmem.dll", "libvyrdmem.so"},
    {"zlib1.dll", "libz.so.1"},
};

void* open(const std::string& file) { return dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL); }

// A file beside the library (or the program) that this code is part of.
void* openBeside(const std::string& file)
{
    Dl_info self;
    if (!dladdr(reinterpret_cast<const void*>(&openBeside), &self) || !self.dli_fname) return nullptr;
    const std::string_view path{self.dli_fname};
    const auto slash = path.rfind('/');
    return slash == path.npos ? nullptr : open(std::string{path.substr(0, slash + 1)} + file);
}

} // namespace

void* loadLibrary(std::string_view name)
try {
    if (name.empty()) return nullptr; // dlopen would answer with the program itself
    for (const FileName& known : knownFiles) {
        if (known.name != name) continue;
        void* const beside = openBeside(known.file);
        return beside ? beside : open(known.file);
    }
    const std::string file{name};
    void* const asNamed = open(file);
    return asNamed || file.find('/') != file.npos ? asNamed : openBeside(file);
} catch (const std::bad_alloc&) {
    return nullptr;
}

void releaseLibrary(void* handle)
{
    if (handle) dlclose(handle);
}

void* findSymbol(void* handle, const char* name) { return handle ? dlsym(handle, name) : nullptr; }

} // namespace vyr::platform

#include "platform/libraries.hpp"

#include <dlfcn.h>

#include <climits>
#include <cstdlib>
#include <cstring>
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
    {"vyrdmem.dll", "libvyrdmem.so"}, {"vyrfmem.dll", "libvyrfmem.so"}, {"vyrsmem.dll", "libvyrsmem.so"},
    {"vyromem.dll", "libvyromem.so"}, {"vyrpmem.dll", "libvyrpmem.so"}, {"vyrwin.dll", "libvyrwin.so"}, {"zlib1.dll", "libz.so.1"},
};

void* open(const std::string& file) { return dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL); }

// The folder of the library (or the program) that this code is part of, with its last slash; empty when it is not known.
const char* findOwnFolder()
{
    static char path[PATH_MAX];
    Dl_info self;
    if (!dladdr(reinterpret_cast<const void*>(&findOwnFolder), &self) || !self.dli_fname) return "";
    if (!std::strchr(self.dli_fname, '/') || !realpath(self.dli_fname, path)) return "";
    std::strrchr(path, '/')[1] = '\0';
    return path;
}

// The loader may know the library by a relative path, which means something else once the program has changed its working
// directory. So it is resolved at load time, before the program's own constructors.
const char* ownFolder = "";
[[gnu::constructor(101)]] void noteOwnFolder() { ownFolder = findOwnFolder(); }

void* openBeside(const std::string& file) { return *ownFolder ? open(ownFolder + file) : nullptr; }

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

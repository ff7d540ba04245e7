// Shared libraries that are loaded while the program runs.
//
// The API names them by their DLL names ("vyrdmem.dll"); this layer finds this system's file
// ("libvyrdmem.so"), beside our own library first.
#pragma once

#include <string_view>

namespace vyr::platform {

// NULL when no such library is found. Loading one twice gives the same handle, to be released as often.
void* loadLibrary(std::string_view name);
void releaseLibrary(void* handle);

// NULL when the library has no such symbol.
void* findSymbol(void* handle, const char* name);

} // namespace vyr::platform

// What loaders and installers call. A program that only uses the library needs none of it.

#pragma once

#include <cstdint>

#include "zeph/Types.h"

namespace ZEPH {

enum class ModuleEvent : uint32_t { ProcessDetach, ProcessAttach, ThreadAttach, ThreadDetach };

extern "C" {
// The library prepares itself on first use and notices the end of a thread, whether it is told or not. Answers 1.
ZEPH_API int32_t DllMain(void* module, ModuleEvent event, void* reserved);

// Write and remove the entries of all classes in the registry: the file $ZEPH_REGISTRY, or else zephgeometry/registry
// below the user's configuration folder.
ZEPH_API HRESULT zephDllRegisterServer();
ZEPH_API HRESULT zephDllUnregisterServer();

// For installers that call them on every library. They do nothing.
ZEPH_API HRESULT DllRegisterServer();
ZEPH_API HRESULT DllUnregisterServer();
}

}  // namespace ZEPH

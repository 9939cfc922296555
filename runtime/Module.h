// The library's own life within a process, and its entries in the registry.

#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "zeph/Types.h"

namespace ZEPH {

// Runs once, before the library's first object: tells the projections where their data files are.
void AttachOnce();

// From the end of the process on, no thread gets an environment of its own any more.
bool IsShuttingDown();

// Frees what the library keeps for the calling thread. Runs by itself when a thread ends.
void EndThreadState();

// Keys of the maker's software lie below a key of this installation: "Software\ZEPH\Quarnsettle" becomes
// "Software\ZEPH\1.0\Quarnsettle". Nothing for a path that is not one of these or already lies there.
std::optional<std::string> VersionedRegistryPath(std::string_view path);

// The folder of the projection data as the registry names it; empty when it names none.
std::filesystem::path RegisteredDataFolder();

enum class ModuleEvent : uint32_t { ProcessDetach, ProcessAttach, ThreadAttach, ThreadDetach };

extern "C" {
// What a loader tells the library. Everything here also happens by itself.
ZEPH_API int32_t DllMain(void* module, ModuleEvent event, void* reserved);

ZEPH_API HRESULT zephDllRegisterServer();
ZEPH_API HRESULT zephDllUnregisterServer();
ZEPH_API HRESULT DllRegisterServer();
ZEPH_API HRESULT DllUnregisterServer();
}

}  // namespace ZEPH

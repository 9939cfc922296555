// The library's own life within a process, and where it finds its data.

#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace ZEPH {

// Runs once, before the library's first object: tells the projections where their data files are.
void AttachOnce();

// From the end of the process on, no thread keeps an environment any more.
bool IsShuttingDown();

// Frees what the library keeps for the calling thread. Runs by itself when a thread ends.
void EndThreadState();

// Keys of the maker's software lie below a key of this installation: "Software\ZEPH\Quarnsettle" becomes
// "Software\ZEPH\1.0\Quarnsettle". Nothing for a path that is not one of these or already lies there.
std::optional<std::string> VersionedRegistryPath(std::string_view path);

// The folder of the projection data as the registry names it; empty when it names none.
std::filesystem::path RegisteredDataFolder();

}  // namespace ZEPH

// What a folder holds, and where the library lies.

#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

namespace ZEPH {

// All that it holds, sorted. Nothing where it cannot be read.
std::vector<std::filesystem::path> EntriesOf(const std::filesystem::path& folder);

// The plain files whose names end in the extension, with its point and in either case; sorted, so that results repeat.
std::vector<std::filesystem::path> FilesIn(const std::filesystem::path& folder, std::string_view extension);

// The full path of this library, or of the program that it is a part of. Found when it is loaded: the loader may know it
// by a path from the folder that the program was in then. Empty where nobody tells.
const std::filesystem::path& LibraryFile();

}  // namespace ZEPH

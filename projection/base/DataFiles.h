// Where the library's data files are.

#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace ZEPH::projection {

// A folder that is searched before the installed and the built one. Files that were
// read before stay as they were read, so set it before anything else is used.
void SetDataFolder(const std::filesystem::path& folder);

// In the order of the search; some may not exist.
std::vector<std::filesystem::path> DataFolders();

// A file that the program itself has named by its full path. From then on, FindDataFile knows it by that.
void AllowDataFile(const std::filesystem::path& file);

// The full path of a data file, or an empty one. Names come from documents: but for files that the program has allowed,
// only a plain name (no folder, no "..") is looked for, and only in the data folders and those directly below them.
std::filesystem::path FindDataFile(std::string_view base, std::string_view extension = {});

// The first of them that is there. Faster than one search after another.
std::filesystem::path FindDataFile(std::span<const std::string> names);

}  // namespace ZEPH::projection

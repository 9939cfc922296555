// What a folder holds.

#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

namespace ZEPH {

// The plain files whose names end in the extension, with its point and in either case; sorted, so that results repeat.
// None where the folder cannot be read.
std::vector<std::filesystem::path> FilesIn(const std::filesystem::path& folder, std::string_view extension);

}  // namespace ZEPH

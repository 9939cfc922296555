// What a folder holds.

#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

namespace ZEPH {

// All that it holds, sorted. Nothing where it cannot be read.
std::vector<std::filesystem::path> EntriesOf(const std::filesystem::path& folder);

// The plain files whose names end in the extension, with its point and in either case; sorted, so that results repeat.
std::vector<std::filesystem::path> FilesIn(const std::filesystem::path& folder, std::string_view extension);

}  // namespace ZEPH

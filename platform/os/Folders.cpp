#include "platform/os/Folders.h"

#include <dirent.h>
#include <strings.h>

#include <algorithm>
#include <memory>

namespace ZEPH {

static bool EndsIn(std::string_view name, std::string_view extension) {
    return name.size() > extension.size() &&
           strncasecmp(&name[name.size() - extension.size()], extension.data(), extension.size()) == 0;
}

// The standard library's iterator ends the process when memory runs out.
std::vector<std::filesystem::path> FilesIn(const std::filesystem::path& folder, std::string_view extension) {
    const auto close = [](DIR* open) { closedir(open); };
    const std::unique_ptr<DIR, decltype(close)> entries(opendir(folder.c_str()), close);
    if (!entries) return {};
    std::vector<std::filesystem::path> files;
    while (const dirent* const entry = readdir(entries.get())) {
        if (!EndsIn(entry->d_name, extension)) continue;
        std::filesystem::path file = folder / entry->d_name;
        std::error_code unreadable;
        if (is_regular_file(file, unreadable)) files.push_back(std::move(file));
    }
    std::ranges::sort(files);
    return files;
}

}  // namespace ZEPH

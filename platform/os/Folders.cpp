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

// The standard library's iterators end the process when memory runs out.
std::vector<std::filesystem::path> EntriesOf(const std::filesystem::path& folder) {
    const auto close = [](DIR* open) { closedir(open); };
    const std::unique_ptr<DIR, decltype(close)> open(opendir(folder.c_str()), close);
    if (!open) return {};
    std::vector<std::filesystem::path> entries;
    while (const dirent* const entry = readdir(open.get())) {
        const std::string_view name = entry->d_name;
        if (name != "." && name != "..") entries.push_back(folder / name);
    }
    std::ranges::sort(entries);
    return entries;
}

std::vector<std::filesystem::path> FilesIn(const std::filesystem::path& folder, std::string_view extension) {
    std::vector<std::filesystem::path> files = EntriesOf(folder);
    std::erase_if(files, [&](const std::filesystem::path& file) {
        std::error_code unreadable;
        return !EndsIn(file.filename().native(), extension) || !is_regular_file(file, unreadable);
    });
    return files;
}

}  // namespace ZEPH

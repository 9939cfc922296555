/*
 * Lists folders with the system's own calls and finds the file that this code was loaded from.
 * FilesIn filters what EntriesOf has sorted, so its order holds. LibraryFile searches once and
 * keeps the answer for the whole process.
 */
#include "platform/os/Folders.h"

#include <dirent.h>
#include <dlfcn.h>
#include <strings.h>

#include <algorithm>
#include <memory>

namespace ZEPH {

static bool EndsIn(std::string_view name, std::string_view extension) {
    // The name must be longer than the extension, so ".prj" alone does not match ".prj", and the
    // index cannot fall below zero.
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
        // The entry is valid only until the next readdir, so the name is copied into a path at
        // once.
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
        // The name is tested first, which spares asking the system about other files.
        return !EndsIn(file.filename().native(), extension) || !is_regular_file(file, unreadable);
    });
    return files;
}

static std::filesystem::path FindLibraryFile() {
    Dl_info loaded{};
    if (!dladdr(reinterpret_cast<const void*>(&LibraryFile), &loaded) || !loaded.dli_fname) return {};
    std::error_code error;
    return std::filesystem::absolute(loaded.dli_fname, error);
}

const std::filesystem::path& LibraryFile() {
    // Never deleted, so that code running while the program ends can still use it.
    static const std::filesystem::path& file = *new std::filesystem::path(FindLibraryFile());
    return file;
}

// Before the program can change its folder
[[maybe_unused]] static const std::filesystem::path& foundAtLoad = LibraryFile();

}  // namespace ZEPH

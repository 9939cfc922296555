/*
 * Finds data files by name, first in a folder that the program may have set, then in the library's
 * own. FindDataFile takes the names in order and tries one in all folders before it turns to the
 * next; a full path counts only after AllowDataFile. The settings sit behind one mutex, held just
 * while they are read or changed and not while the disk is searched.
 */
#include "projection/base/DataFiles.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/os/Folders.h"

namespace ZEPH::projection {

namespace fs = std::filesystem;

namespace {

// By the program.
struct GivenPaths {
    std::mutex mutex;
    fs::path folder;
    std::set<fs::path> files;
};

GivenPaths& Given() {
    // Never deleted, so that code running while the program's statics are destroyed can still use
    // it.
    static GivenPaths& given = *new GivenPaths;
    return given;
}

bool IsAllowed(const fs::path& file) {
    std::lock_guard lock(Given().mutex);
    return Given().files.contains(file);
}

bool IsPlainName(std::string_view name) {
    // The leading dot rules out .. and hidden names with it.
    if (name.empty() || name.size() > 255 || name.front() == '.') return false;
    return std::ranges::none_of(name, [](unsigned char c) { return c < ' ' || c == '/' || c == '\\' || c == ':'; });
}

bool IsFile(const fs::path& path) {
    std::error_code error;
    return fs::is_regular_file(path, error);
}

// Wherever the library was installed, its data lies in the same place beside it. What runs in the folder in which it was
// built takes the sources' data.
fs::path OwnFolder() {
    if (LibraryFile().empty()) return {};
    std::error_code error;
    const fs::path folder = fs::canonical(LibraryFile(), error).parent_path();
    const fs::path built = fs::canonical(ZEPH_BUILD_FOLDER, error);
    // Links are resolved in both, or one folder could look like two. Where the build folder does
    // not exist, error is set and the installed place is taken.
    return !error && folder == built ? fs::path(ZEPH_SOURCE_DATA) : folder / ZEPH_DATA_FROM_LIBRARY;
}

bool EqualWithoutCase(std::string_view a, std::string_view b) {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c | 0x20) : c; };
    return std::ranges::equal(a, b, {}, lower, lower);
}

// All that the folder and those directly below it hold.
std::vector<fs::path> EntriesWithin(const fs::path& folder) {
    std::vector<fs::path> entries = EntriesOf(folder);
    // The count is fixed before anything is added, so the appended entries are not opened in their
    // turn and the search stays one level deep.
    for (size_t i = 0, count = entries.size(); i < count; ++i) {
        std::error_code unreadable;
        if (!fs::is_directory(entries[i], unreadable)) continue;
        const std::vector<fs::path> below = EntriesOf(entries[i]);
        entries.insert(entries.end(), below.begin(), below.end());
    }
    return entries;
}

}  // namespace

void SetDataFolder(const fs::path& folder) {
    std::lock_guard lock(Given().mutex);
    Given().folder = folder;
}

void AllowDataFile(const fs::path& file) {
    std::lock_guard lock(Given().mutex);
    // A relative path is ignored without an error.
    if (file.is_absolute()) Given().files.insert(file);
}

std::vector<fs::path> DataFolders() {
    std::vector<fs::path> folders{OwnFolder()};
    std::lock_guard lock(Given().mutex);
    if (!Given().folder.empty()) folders.insert(folders.begin(), Given().folder);
    return folders;
}

fs::path FindDataFile(std::string_view base, std::string_view extension) {
    std::string name(base);
    if (!extension.empty()) name.append(1, '.').append(extension);
    return FindDataFile({&name, 1});
}

fs::path FindDataFile(std::span<const std::string> names) {
    struct Searched {
        fs::path folder;
        std::optional<std::vector<fs::path>> entries{};  // see EntriesWithin; read when needed
    };
    std::vector<Searched> folders;
    for (fs::path& folder : DataFolders()) folders.push_back({std::move(folder)});
    for (const std::string& name : names) {
        if (IsAllowed(name) && IsFile(name)) return name;
        if (!IsPlainName(name)) continue;
        for (auto& [folder, entries] : folders) {
            if (IsFile(folder / name)) return folder / name;
            // Listed at most once for each folder in a call, and only after the direct look has
            // failed.
            if (!entries) entries = EntriesWithin(folder);
            // In order of name, so that two files of one name give the same answer every time
            std::set<fs::path> found;
            for (const fs::path& entry : *entries) {
                if (EqualWithoutCase(entry.filename().native(), name) && IsFile(entry)) found.insert(entry);
            }
            // Exact case wins over order: for a.txt, y/a.txt is taken before x/A.TXT, which would
            // come first in the set.
            const auto exact = std::ranges::find(found, fs::path(name), &fs::path::filename);
            if (!found.empty()) return exact != found.end() ? *exact : *found.begin();
        }
    }
    return {};
}

}  // namespace ZEPH::projection

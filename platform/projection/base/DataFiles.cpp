/*
 * Finds data files by name in a short list of folders: the one set by the caller, if any, then the
 * one beside the installed library, then the one fixed at build time. The set folder is the only
 * shared state and is guarded by a mutex.
 */
#include "platform/projection/base/DataFiles.h"

#include <dlfcn.h>

#include <algorithm>
#include <mutex>
#include <set>
#include <string>
#include <vector>

namespace ZEPH::projection {

namespace fs = std::filesystem;

namespace {

struct GivenFolder {
    std::mutex mutex;
    fs::path path;
};

// Never deleted, so that code running while the program exits can still lock the mutex.
GivenFolder& Given() {
    static GivenFolder& given = *new GivenFolder;
    return given;
}

// Refuses separators and a leading dot, so a name such as "../x" can't lead out of the folder.
// Bytes are taken as unsigned, since those of UTF-8 above 127 could otherwise be negative and
// count as control characters.
bool IsPlainName(std::string_view name) {
    if (name.empty() || name.size() > 255 || name.front() == '.') return false;
    return std::ranges::none_of(name, [](unsigned char c) { return c < ' ' || c == '/' || c == '\\' || c == ':'; });
}

bool IsFile(const fs::path& path) {
    std::error_code error;
    return fs::is_regular_file(path, error);
}

// Wherever the library was installed, its data lies in the same place beside it.
fs::path InstalledFolder() {
    Dl_info library{};
    if (!dladdr(reinterpret_cast<const void*>(&SetDataFolder), &library) || !library.dli_fname) return {};
    std::error_code error;
    return fs::canonical(library.dli_fname, error).parent_path() / ZEPH_DATA_FROM_LIBRARY;
}

}  // namespace

void SetDataFolder(const fs::path& folder) {
    std::lock_guard lock(Given().mutex);
    Given().path = folder;
}

std::vector<fs::path> DataFolders() {
    std::vector<fs::path> folders{InstalledFolder(), ZEPH_BUILT_DATA};
    std::lock_guard lock(Given().mutex);
    if (!Given().path.empty()) folders.insert(folders.begin(), Given().path);
    return folders;
}

fs::path FindDataFile(std::string_view base, std::string_view extension) {
    std::string name(base);
    if (!extension.empty()) name.append(1, '.').append(extension);
    if (!IsPlainName(name)) return {};
    // An earlier folder wins even if it has the file only one level down and a later one has it
    // directly. A folder that can't be opened just yields no entries.
    for (const fs::path& folder : DataFolders()) {
        if (IsFile(folder / name)) return folder / name;
        std::error_code error;
        std::set<fs::path> below;  // in order of name, so that two files of one name give the same answer every time
        for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
            if (IsFile(entry->path() / name)) below.insert(entry->path() / name);
        }
        if (!below.empty()) return *below.begin();
    }
    return {};
}

}  // namespace ZEPH::projection

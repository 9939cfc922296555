// The datum transformations that a user has saved, each in a file.

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "platform/foundation/Containers.h"
#include "platform/os/Folders.h"
#include "spatialref/systems/CoordinateSystem.h"
#include "spatialref/systems/ObjectFiles.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

namespace ZEPH {

namespace {

using std::filesystem::path;

constexpr char kExtension[] = ".gtf";

path FolderBelow(const path& root) { return root / "Brindlecot" / "CustomTransformations"; }

path UserFolder() {
    if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data) return FolderBelow(data);
    const char* home = std::getenv("HOME");
    return home && *home ? FolderBelow(path(home) / ".local/share") : path();
}

// All users share the system's folder for temporary files, so each has a folder of its own there.
path FallbackFolder() {
    std::error_code error;
    const path root = std::filesystem::temp_directory_path(error);
    return error ? path() : FolderBelow(root / ("user-" + std::to_string(geteuid())));
}

// Whether the folder is the user's, and nobody else can put files into it.
bool IsPrivate(const path& folder) {
    struct stat status {};
    return lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
           !(status.st_mode & (S_IWGRP | S_IWOTH));
}

bool MakeWritable(const path& folder) {
    std::error_code error;
    if (folder.empty()) return false;
    std::filesystem::create_directories(folder, error);
    return !error && access(folder.c_str(), W_OK | X_OK) == 0;
}

bool MakeFallbackWritable(const path& folder) {
    const path own = folder.parent_path().parent_path();
    mkdir(own.c_str(), 0700);
    return IsPrivate(own) && MakeWritable(folder);
}

}  // namespace

HRESULT SpatialReferenceEnvironment::GetCustomTransformations(IObjectArray** transformations) {
    return GiveObject(transformations, [&] {
        const auto all = ComPtr<IObjectArray>::Adopt(new ObjectArray);
        std::vector<path> files = FilesIn(UserFolder(), kExtension);
        const path fallback = FallbackFolder();
        if (IsPrivate(fallback.parent_path().parent_path())) {
            for (path& file : FilesIn(fallback, kExtension)) files.push_back(std::move(file));
        }
        for (const path& file : files) {
            ComPtr<IGeoTransformation> transformation;
            Check(LoadCustomTransformation(ToUtf16(file.string()).c_str(), transformation.Receive()));
            Check(all->Add(transformation.Get()));
        }
        return all;
    });
}

HRESULT SpatialReferenceEnvironment::GetCustomTransformationPath(const char16_t* name, BSTR* path) {
    if (!path) return E_POINTER;
    *path = nullptr;
    return AtBoundary([&]() -> HRESULT {
        const std::u16string_view file = name ? std::u16string_view(name) : u"";
        if (file.empty() || file.find_first_of(u"/\\") != file.npos) return E_INVALIDARG;  // it stays in the folder
        std::filesystem::path folder = UserFolder();
        if (!MakeWritable(folder)) {
            folder = FallbackFolder();
            if (!MakeFallbackWritable(folder)) return E_ACCESSDENIED;
        }
        *path = NewText(ToUtf16((folder / (ToUtf8(file) + kExtension)).string()));
        return S_OK;
    });
}

HRESULT SpatialReferenceEnvironment::SaveCustomTransformation(IGeoTransformation* transformation) {
    if (!transformation) return E_POINTER;
    return AtBoundary([&] {
        TextHolder name, path;
        Check(transformation->GetName(name.Receive()));
        Check(GetCustomTransformationPath(name.Get(), path.Receive()));
        SaveObjectToFile(transformation, ToUtf8(path.View()));
        return S_OK;
    });
}

HRESULT SpatialReferenceEnvironment::LoadCustomTransformation(const char16_t* path,
                                                              IGeoTransformation** transformation) {
    return GiveObject(transformation, [&] {
        if (!path) throw FailedCall{E_POINTER};
        auto loaded = Query<IGeoTransformation>(LoadObjectFromFile(ToUtf8(path)));
        if (!loaded) throw FailedCall{E_FAIL};
        return loaded;
    });
}

}  // namespace ZEPH

// Datum transformations by code and text, the ones that a program chooses, and those that its user has saved.

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "platform/foundation/Containers.h"
#include "spatialref/CoordinateSystem.h"
#include "spatialref/ObjectFiles.h"
#include "spatialref/SpatialReferenceEnvironment.h"
#include "transform/CompositeGeoTransformation.h"
#include "transform/HeightTransformations.h"

namespace ZEPH {

using projection::GeogTran;

// By code and text

template <class I>
static HRESULT GiveTransformation(GeogTranHandle definition, I** transformation) {
    // An empty definition, as from a code or text that yields none, becomes a posted error here,
    // so both callers can pass on whatever they looked up.
    if (!definition) {
        return PostError(SpatialReferenceEnvironment::kClass, ISpatialReferenceFactory::Id, InvalidArgument(407));
    }
    *transformation = NewGeoTransformation(std::move(definition)).Detach();
    // The reference has been detached into the caller's pointer by now, and the caller must
    // release it. A null one means that no object could be made for a definition that does exist.
    return *transformation ? S_OK : E_FAIL;
}

HRESULT SpatialReferenceEnvironment::CreateGeoTransformation(int32_t code, ITransformation** transformation) {
    if (!transformation) return E_POINTER;
    *transformation = nullptr;
    return AtBoundary([&] { return GiveTransformation(projection::ByCode<GeogTran>(code), transformation); });
}

HRESULT SpatialReferenceEnvironment::CreateGeoTransformationFromText(const char16_t* text,
                                                                     IGeoTransformation** transformation) {
    if (!text || !transformation) return E_POINTER;
    *transformation = nullptr;
    return AtBoundary(
        [&] { return GiveTransformation(projection::FromText<GeogTran>(ToUtf8(text)), transformation); });
}

// Lists

HRESULT SpatialReferenceEnvironment::CreatePredefinedGeoTransformations(IObjectSet** transformations) {
    return GiveObject(transformations, [&] {
        const auto all = ComPtr<IObjectSet>::Adopt(new ObjectSet);
        for (const int code : projection::Codes(projection::kGeographicTransformation)) {
            const auto transformation = NewGeoTransformation(projection::ByCode<GeogTran>(code));
            // A code for which no object can be made is left out, and the rest of the list still
            // comes.
            if (transformation) Check(all->Add(transformation.Get()));
        }
        ComPtr<IObjectArray> custom;
        int32_t count = 0;
        // The user's files are optional here. If reading them fails, count stays 0 and the set
        // holds the predefined transformations alone. GetCustomTransformations fails as a whole
        // when one file does not load, so either all of them join the set or none.
        if (Succeeded(GetCustomTransformations(custom.Receive()))) custom->GetCount(&count);
        for (int32_t i = 0; i < count; ++i) {
            ComPtr<IUnknown> transformation;
            Check(custom->GetElement(i, transformation.Receive()));
            Check(all->Add(transformation.Get()));
        }
        return all;
    });
}

HRESULT SpatialReferenceEnvironment::GetCachedGeoTransformations(IObjectSet** transformations) {
    return GiveObject(transformations, [&] {
        StayWithThread();
        // The set is built on the first call, which reads the user's folders too, and is then
        // handed out again as it stands. A transformation saved later does not appear in it as
        // long as this set is kept.
        if (!geoTransformations_) Check(CreatePredefinedGeoTransformations(geoTransformations_.Receive()));
        // All callers share this one set and its position, so it is wound back before it is handed
        // out. Without this a second caller would start where the first one stopped.
        geoTransformations_->Reset();
        return geoTransformations_;
    });
}

// Between two systems

namespace {

// The geographic systems below the two references. Choices and defaults are looked up by these, so
// two projected references on the same geographic systems get the same answer.
struct Ends {
    GeogCSHandle from, to;
};

Ends EndsOf(ISpatialReference* from, ISpatialReference* to) {
    Ends ends{GeographicOf(SystemsOf(from)), GeographicOf(SystemsOf(to))};
    // Throws instead of returning a half-filled pair, so the callers can use both handles without
    // a test. The error is posted before the throw, and AtBoundary turns the throw into the
    // result.
    if (!ends.from || !ends.to) {
        throw FailedCall{PostError(SpatialReferenceEnvironment::kClass, ISpatialReferenceFactoryImpl::Id,
                                   InvalidArgument(447))};
    }
    return ends;
}

bool HasHeights(ISpatialReference* reference) { return static_cast<bool>(SystemsOf(reference).vertical); }

// As one that runs forward.
ComPtr<IGeoTransformation> Forward(const DirectedTransformation& found) {
    // GetDefaultGeoTransformation has no way to tell its caller a direction. A transformation
    // found in reverse is therefore wrapped as the single step of a chain, and the chain as a
    // whole runs forward. A null one passes through unchanged and ends as S_FALSE.
    if (!found.transformation || found.direction == TransformDirection::Forward) return found.transformation;
    const auto chain = Create<CompositeGeoTransformation>();
    Check(chain->Add(found.direction, found.transformation.Get()));
    return chain;
}

}  // namespace

HRESULT SpatialReferenceEnvironment::GetGeoTransformationBetween(VARIANT_BOOL vertical, ISpatialReference* from,
                                                                 ISpatialReference* to, IUnknown*,
                                                                 ITransformation** transformation,
                                                                 TransformDirection* direction) {
    if (!transformation || !direction) return E_POINTER;
    *transformation = nullptr;
    *direction = TransformDirection::Forward;
    return AtBoundary([&] {
        const auto [start, end] = EndsOf(from, to);
        // Heights come first, but only if the caller asks for them and both references have a
        // vertical system. If nothing is found for them, the search goes on with the geographic
        // systems alone.
        if (vertical && HasHeights(from) && HasHeights(to)) {
            *transformation = HeightTransformationBetween(from, to, *direction).Detach();
            if (*transformation) return S_OK;
        }
        // What the program has chosen for this pair goes before the default. The pair is ordered:
        // a choice from A to B says nothing here about B to A.
        const DirectedTransformation* chosen = choices_.FindChosen(start, end);
        // A chosen transformation without steps is a decision to use none. It ends the search with
        // S_FALSE and must not fall through to the default.
        if (chosen && HasNoSteps(chosen->transformation.Get())) return S_FALSE;
        // This has to be a copy: the Detach below empties it, and on the stored entry that would
        // wipe out the program's choice.
        DirectedTransformation found = chosen ? *chosen : TransformationChoices::NewDefault(start, end);
        *direction = found.direction;
        *transformation = found.transformation.Detach();
        return *transformation ? S_OK : S_FALSE;
    });
}

HRESULT SpatialReferenceEnvironment::GetDefaultGeoTransformation(ISpatialReference* from, ISpatialReference* to,
                                                                 IGeoTransformation** transformation) {
    if (!from || !to || !transformation) return E_POINTER;
    *transformation = nullptr;
    return AtBoundary([&] {
        const auto [start, end] = EndsOf(from, to);
        *transformation = Forward(TransformationChoices::NewDefault(start, end)).Detach();
        return *transformation ? S_OK : S_FALSE;
    });
}

// What the program has chosen

HRESULT SpatialReferenceEnvironment::GetOperationSet(IGeoTransformationOperationSet** operations) {
    // Gives the live set, the one that GetGeoTransformationBetween consults, so what the caller
    // changes in it takes effect at once. GetOperationSetCopy gives a separate set for callers
    // that only want to look or to prepare changes.
    return GiveObject(operations, [&] {
        StayWithThread();
        return ComPtr<IGeoTransformationOperationSet>(&choices_.Chosen());
    });
}

HRESULT SpatialReferenceEnvironment::GetOperationSetCopy(IGeoTransformationOperationSet** operations) {
    return GiveObject(operations, [&] {
        auto copy = Create<GeoTransformationOperationSet>();
        Check(choices_.Chosen().CopyTo(copy.Get()));
        return copy;
    });
}

HRESULT SpatialReferenceEnvironment::SetOperationSetCopy(IGeoTransformationOperationSet* operations) {
    if (!operations) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        StayWithThread();
        // CopyTo belongs to the second interface, so a set that offers only the first cannot be
        // taken over.
        const auto source = Query<IGeoTransformationOperationSet2>(operations);
        if (!source) return E_NOINTERFACE;
        // The live set cannot be its own source; it is refused before anything is cleared.
        if (Own<GeoTransformationOperationSet>(operations) == &choices_.Chosen()) return E_FAIL;
        const auto copy = Create<GeoTransformationOperationSet>();
        // The source is read into a set of our own before the live one is cleared. If it fails
        // halfway, Check leaves the function and the present choices remain as they were.
        Check(source->CopyTo(copy.Get()));
        choices_.Chosen().RemoveAll();
        return copy->CopyTo(&choices_.Chosen());
    });
}

// The user's own transformations, each in a file

namespace {

using std::filesystem::path;

path FolderBelow(const path& root) { return root / "Brindlecot" / "CustomTransformations"; }

path UserFolder() {
    // An empty variable counts as unset. With XDG_DATA_HOME unset and HOME as /home/u, the root is
    // /home/u/.local/share. With neither there is no folder: the path is empty, FilesIn finds
    // nothing in it and MakeWritable refuses it.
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
    struct stat status{};
    // lstat does not follow links, so a symbolic link in place of the folder fails the S_ISDIR
    // test even if it leads to a folder of the user's.
    return lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
           !(status.st_mode & (S_IWGRP | S_IWOTH));
}

bool MakeWritable(const path& folder) {
    std::error_code error;
    if (folder.empty()) return false;
    // An existing folder is no error here. Whether files can be created in it is asked separately,
    // which takes both write and search permission.
    std::filesystem::create_directories(folder, error);
    return !error && access(folder.c_str(), W_OK | X_OK) == 0;
}

bool MakeFallbackWritable(const path& folder) {
    // Two levels up from the folder is the user's own one, such as user-1000 in the temporary
    // folder. This must stay in step with the two levels that FolderBelow adds.
    const path own = folder.parent_path().parent_path();
    // The result is ignored because the folder may exist already. IsPrivate then judges whatever
    // is there, and nothing is created below it until it has passed.
    mkdir(own.c_str(), 0700);
    return IsPrivate(own) && MakeWritable(folder);
}

std::vector<path> FilesIn(const path& folder) {
    std::vector<path> files;
    std::error_code error;
    // A folder that is missing or cannot be read sets error and ends the loop, so it counts as one
    // without files.
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const std::string extension = entry->path().extension().string();
        if (EqualNoCase(std::string_view(extension), ".gtf")) files.push_back(entry->path());
    }
    // The order in which a directory lists its files is unspecified; sorting gives the same list
    // on each call.
    std::ranges::sort(files);
    return files;
}

}  // namespace

HRESULT SpatialReferenceEnvironment::GetCustomTransformations(IObjectArray** transformations) {
    return GiveObject(transformations, [&] {
        const auto all = ComPtr<IObjectArray>::Adopt(new ObjectArray);
        std::vector<path> files = FilesIn(UserFolder());
        const path fallback = FallbackFolder();
        // Files from the shared temporary folder are loaded only if the user's folder there passes
        // the same test as before saving.
        if (IsPrivate(fallback.parent_path().parent_path())) {
            for (path& file : FilesIn(fallback)) files.push_back(std::move(file));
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
        // The name becomes a file name, so one with a separator is refused: it would lead to
        // another folder. A null name counts as empty and is refused too.
        if (file.empty() || file.find_first_of(u"/\\") != file.npos) return E_INVALIDARG;
        std::filesystem::path folder = UserFolder();
        // Asking for a path also creates its folder. The fallback serves only when the user's data
        // folder cannot be written, and GetCustomTransformations reads both places, so a file is
        // found again wherever it went.
        if (!MakeWritable(folder)) {
            folder = FallbackFolder();
            if (!MakeFallbackWritable(folder)) return E_ACCESSDENIED;
        }
        *path = NewText(ToUtf16((folder / (ToUtf8(file) + ".gtf")).string()));
        return S_OK;
    });
}

HRESULT SpatialReferenceEnvironment::SaveCustomTransformation(IGeoTransformation* transformation) {
    if (!transformation) return E_POINTER;
    return AtBoundary([&] {
        TextHolder name, path;
        Check(transformation->GetName(name.Receive()));
        // The transformation's name decides the file, so two with the same name share one path,
        // and a name that cannot be a file name makes saving fail.
        Check(GetCustomTransformationPath(name.Get(), path.Receive()));
        SaveObjectToFile(transformation, ToUtf8(path.View()));
        return S_OK;
    });
}

HRESULT SpatialReferenceEnvironment::LoadCustomTransformation(const char16_t* path,
                                                              IGeoTransformation** transformation) {
    if (!path) return E_POINTER;
    return GiveObject(transformation, [&] {
        auto loaded = Query<IGeoTransformation>(LoadObjectFromFile(ToUtf8(path)));
        // A file may hold an object of some other kind, which is a failure and not an empty
        // result.
        if (!loaded) throw FailedCall{E_FAIL};
        return loaded;
    });
}

}  // namespace ZEPH

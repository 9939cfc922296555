#include "runtime/Module.h"

#include <atomic>

#include "platform/com/Boundary.h"
#include "platform/base/Text.h"
#include "platform/os/Registry.h"
#include "projection/base/DataFiles.h"
#include "zeph/Module.h"

namespace ZEPH {

static constexpr std::string_view kMakersKey = "SOFTWARE\\ZEPH";
static constexpr std::string_view kInstallationKey = "\\1.0";

static std::atomic<bool> shuttingDown{false};

bool IsShuttingDown() { return shuttingDown.load(std::memory_order_relaxed); }

// Whether the path is that key or lies below it.
static bool LeadsThrough(std::string_view path, std::string_view key) {
    return EqualNoCase(path.substr(0, key.size()), key) && (path.size() == key.size() || path[key.size()] == '\\');
}

std::optional<std::string> VersionedRegistryPath(std::string_view path) {
    const size_t start = path.starts_with('\\') ? 1 : 0;
    if (!LeadsThrough(path.substr(start), kMakersKey)) return std::nullopt;
    const size_t end = start + kMakersKey.size();
    if (LeadsThrough(path.substr(end), kInstallationKey)) return std::nullopt;
    return std::string(path).insert(end, kInstallationKey);
}

std::filesystem::path RegisteredDataFolder() {
    const Registry registry;
    const std::string key = VersionedRegistryPath("Software\\ZEPH\\Quarnsettle").value();
    for (const char* root : {"HKEY_LOCAL_MACHINE\\", "HKEY_CURRENT_USER\\"}) {
        if (!registry.HasKey(root + key)) continue;
        const auto text = [&](std::string_view name) -> std::optional<std::filesystem::path> {
            const auto value = registry.Get(root + key, name);
            if (!value || value->type == RegistryValue::Number) return std::nullopt;
            return value->text;
        };
        if (const auto folder = text("rqdata")) return *folder;
        if (const auto installation = text("InstallDir")) return *installation / "Resources" / "rqdata";
        return {};
    }
    return {};
}

void AttachOnce() {
    [[maybe_unused]] static const bool isAttached = [] {
        if (const auto folder = RegisteredDataFolder(); !folder.empty()) projection::SetDataFolder(folder);
        return true;
    }();
}

extern "C" {

int32_t DllMain(void*, ModuleEvent event, void*) {
    switch (event) {
        case ModuleEvent::ProcessAttach:
            AtBoundary([] {  // what fails here is tried again for the first object
                AttachOnce();
                return S_OK;
            });
            break;
        case ModuleEvent::ThreadAttach: break;
        case ModuleEvent::ThreadDetach: EndThreadState(); break;
        case ModuleEvent::ProcessDetach:
            shuttingDown = true;
            EndThreadState();
            break;
    }
    return 1;
}

HRESULT DllRegisterServer() { return S_OK; }
HRESULT DllUnregisterServer() { return S_OK; }

}  // extern "C"

}  // namespace ZEPH

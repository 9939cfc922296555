#include "runtime/Module.h"

#include <atomic>
#include <mutex>

#include "platform/os/Registry.h"
#include "platform/projection/DataFiles.h"
#include "zeph/Module.h"

namespace ZEPH {

static constexpr std::string_view kMakersKey = "SOFTWARE\\ZEPH";
static constexpr std::string_view kInstallationKey = "1.0";

static std::atomic<bool> shuttingDown{false};

bool IsShuttingDown() { return shuttingDown.load(std::memory_order_relaxed); }

static bool StartsWithoutCase(std::string_view text, std::string_view start) {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; };
    if (text.size() < start.size()) return false;
    for (size_t i = 0; i < start.size(); ++i) {
        if (lower(text[i]) != lower(start[i])) return false;
    }
    return true;
}

std::optional<std::string> VersionedRegistryPath(std::string_view path) {
    const size_t slash = path.starts_with('\\') ? 1 : 0;
    const std::string_view rest = path.substr(slash);
    if (!StartsWithoutCase(rest, kMakersKey)) return std::nullopt;
    const std::string_view below = rest.substr(kMakersKey.size());
    if (!below.empty() && below[0] != '\\') return std::nullopt;   // another maker, whose name begins alike
    const std::string inserted = '\\' + std::string(kInstallationKey);
    if (StartsWithoutCase(below, inserted) && (below.size() == inserted.size() || below[inserted.size()] == '\\')) {
        return std::nullopt;
    }
    return std::string(path.substr(0, slash + kMakersKey.size())) + inserted + std::string(below);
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
    static std::once_flag once;
    std::call_once(once, [] {
        if (const auto folder = RegisteredDataFolder(); !folder.empty()) projection::SetDataFolder(folder);
    });
}

extern "C" {

int32_t DllMain(void*, ModuleEvent event, void*) {
    switch (event) {
    case ModuleEvent::ProcessAttach: AttachOnce(); break;
    case ModuleEvent::ThreadAttach: break;
    case ModuleEvent::ThreadDetach: EndThreadState(); break;
    case ModuleEvent::ProcessDetach:
        shuttingDown = true;
        EndThreadState();
        break;
    }
    return 1;
}

// Programs find the classes through the class table. These two are there for installers that call them.
HRESULT DllRegisterServer() { return S_OK; }
HRESULT DllUnregisterServer() { return S_OK; }

}  // extern "C"

}  // namespace ZEPH

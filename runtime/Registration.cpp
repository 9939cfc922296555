// The classes' entries in the registry, for installers and for programs that look there.

#include <dlfcn.h>

#include <cstdio>
#include <string>

#include "platform/os/Registry.h"
#include "runtime/ClassTable.h"
#include "zeph/Module.h"

namespace ZEPH {

static constexpr HRESULT kNotWritten = Result(0x80040201);
static constexpr const char* kTypeLibrary = "{111A779D-364C-42DC-88A7-DD680144B82C}";
static constexpr const char* kProgrammable = "{40FC6ED5-2438-11CF-A3DB-080036F12502}";   // any program may use the class

static std::string ToText(const GUID& id) {
    char text[40];
    std::snprintf(text, sizeof text, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", id.data1, id.data2, id.data3,
                  id.data4[0], id.data4[1], id.data4[2], id.data4[3], id.data4[4], id.data4[5], id.data4[6], id.data4[7]);
    return text;
}

namespace {

struct ClassKeys {
    std::string classId, progId, versioned;

    explicit ClassKeys(const ClassEntry& entry) : classId(ToText(entry.classId)), progId("zephGeometry.") {
        for (const char16_t* c = entry.name; *c; ++c) progId += static_cast<char>(*c);
        versioned = progId + ".1";
    }
};

}  // namespace

static std::string Below(const std::string& key) { return "HKEY_CLASSES_ROOT\\" + key; }

static void Remove(Registry& registry, const ClassKeys& keys) {
    registry.DeleteTree(Below("CLSID\\" + keys.classId));
    registry.DeleteTree(Below(keys.progId));
    registry.DeleteTree(Below(keys.versioned));
}

extern "C" {

HRESULT zephDllRegisterServer() {
    return AtBoundary([] {
        Dl_info library{};
        if (!dladdr(reinterpret_cast<void*>(&zephDllRegisterServer), &library) || !library.dli_fname) return kNotWritten;

        Registry registry;
        const auto put = [&](const std::string& key, const char* name, const std::string& text) {
            registry.Put(Below(key), name, {RegistryValue::Text, text});
        };
        for (const ClassEntry& entry : ClassTable()) {
            const ClassKeys keys(entry);
            const std::string ofClass = "CLSID\\" + keys.classId;
            Remove(registry, keys);
            put(ofClass, "", keys.progId);
            put(ofClass + "\\InprocServer32", "", library.dli_fname);
            put(ofClass + "\\InprocServer32", "ThreadingModel", "Apartment");
            put(keys.progId, "", keys.progId);
            put(keys.progId + "\\CLSID", "", keys.classId);
            put(keys.progId + "\\CurVer", "", keys.versioned);
            put(keys.versioned, "", keys.progId);
            put(keys.versioned + "\\CLSID", "", keys.classId);
            put(ofClass + "\\VersionIndependentProgID", "", keys.progId);
            put(ofClass + "\\ProgID", "", keys.versioned);
            put(ofClass + "\\TypeLib", "", kTypeLibrary);
            registry.CreateKey(Below(ofClass + "\\Implemented Categories\\" + kProgrammable));
        }
        return registry.Save() ? S_OK : kNotWritten;
    });
}

HRESULT zephDllUnregisterServer() {
    return AtBoundary([] {
        Registry registry;
        for (const ClassEntry& entry : ClassTable()) Remove(registry, ClassKeys(entry));
        return registry.Save() ? S_OK : kNotWritten;
    });
}

}  // extern "C"

}  // namespace ZEPH

// The classes' entries in the registry, for installers and for programs that look there.

#include <algorithm>
#include <cstdio>
#include <string>

#include "platform/base/Text.h"
#include "platform/os/Folders.h"
#include "platform/os/Registry.h"
#include "runtime/ClassTable.h"
#include "zeph/Module.h"

namespace ZEPH {

// Returned by both entry points when the registry cannot be saved, by registration also when the
// library's own path is unknown, and by unregistration also when a class was not removed in full.
static constexpr HRESULT kNotWritten = Result(0x80040201);
static constexpr const char* kTypeLibrary = "{111A779D-364C-42DC-88A7-DD680144B82C}";
static constexpr const char* kProgrammable = "{40FC6ED5-2438-11CF-A3DB-080036F12502}";  // the category of every class

// The first three fields are printed as numbers and the last eight bytes singly, in memory order,
// two before the final dash and six after it. That makes 38 characters with the braces, so the 40
// bytes also hold the terminator.
static std::string ToText(const GUID& id) {
    const uint8_t* const last = id.data4;
    char text[40];
    std::snprintf(text, sizeof text, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", id.data1, id.data2, id.data3,
                  last[0], last[1], last[2], last[3], last[4], last[5], last[6], last[7]);
    return text;
}

static std::string KeyOf(const std::string& name) { return "HKEY_CLASSES_ROOT\\" + name; }
static std::string KeyOf(const ClassEntry& entry) { return KeyOf("CLSID\\" + ToText(entry.classId)); }

// Removes what is registered for the class, under whatever prefix an earlier installation has given its name. False
// when a part of that is missing.
static bool Remove(Registry& registry, const ClassEntry& entry) {
    // Read before the deletions, since this value lies inside the first tree that goes. With
    // "old.GMLPoint.1" the text up to the first point gives "old.", and the names to delete become
    // "old.GMLPoint" and "old.GMLPoint.1". Without a ProgID, or without a point in it, nothing is
    // deleted and the answer is true.
    const auto registered = registry.Get(KeyOf(entry) + "\\ProgID");
    const size_t point = registered ? registered->text.find('.') : std::string::npos;
    if (point == std::string::npos) return true;
    const std::string progId = registered->text.substr(0, point + 1) + ToUtf8(entry.name);
    return registry.DeleteTree(KeyOf(entry)) && registry.DeleteTree(KeyOf(progId)) &&
           registry.DeleteTree(KeyOf(progId + ".1"));
}

static void Add(Registry& registry, const ClassEntry& entry, const std::string& library) {
    const std::string ofClass = KeyOf(entry), classId = ToText(entry.classId);
    const std::string progId = "zephGeometry." + ToUtf8(entry.name), versioned = progId + ".1";
    // The entries refer to each other: the class's key names its programmatic IDs, and the keys of
    // both IDs lead back to the class ID. Remove depends on the ProgID entry to find the other two
    // trees.
    const struct {
        std::string key, name, text;
    } values[] = {
        {ofClass, "", progId},
        {ofClass + "\\InprocServer32", "", library},
        {ofClass + "\\InprocServer32", "ThreadingModel", "Apartment"},
        {ofClass + "\\VersionIndependentProgID", "", progId},
        {ofClass + "\\ProgID", "", versioned},
        {ofClass + "\\TypeLib", "", kTypeLibrary},
        {KeyOf(progId), "", progId},
        {KeyOf(progId) + "\\CLSID", "", classId},
        {KeyOf(progId) + "\\CurVer", "", versioned},
        {KeyOf(versioned), "", progId},
        {KeyOf(versioned) + "\\CLSID", "", classId},
    };
    for (const auto& [key, name, text] : values) registry.Put(key, name, {RegistryValue::Text, text});
    // A key without a value: its mere presence puts the class in the category.
    registry.CreateKey(ofClass + "\\Implemented Categories\\" + kProgrammable);
}

extern "C" {

HRESULT zephDllRegisterServer() {
    return AtBoundary([] {
        // Checked before the registry is touched, so an unknown path leaves an earlier
        // registration as it was.
        if (LibraryFile().empty()) return kNotWritten;
        const std::string library = LibraryFile().lexically_normal();

        Registry registry;
        for (const ClassEntry& entry : ClassTable()) {
            // Has to precede Add, which overwrites the ProgID. Afterwards the keys under an
            // earlier prefix could no longer be found.
            Remove(registry, entry);  // as far as it is there
            Add(registry, entry, library);
        }
        return registry.Save() ? S_OK : kNotWritten;
    });
}

HRESULT zephDllUnregisterServer() {
    return AtBoundary([] {
        Registry registry;
        const bool removed = std::ranges::all_of(ClassTable(), [&](auto& entry) { return Remove(registry, entry); });
        // Save stands first so that it runs even when removed is false, and the deletions already
        // made are still written.
        return registry.Save() && removed ? S_OK : kNotWritten;
    });
}

}  // extern "C"

}  // namespace ZEPH

// A small tree of keys and values in one file of the user's configuration.
//
// The file is $ZEPH_REGISTRY, or zephgeometry/registry below the user's configuration folder. Keys are
// named from their root on, "HKEY_LOCAL_MACHINE\Software\...", and compared without case.

#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace ZEPH {

struct RegistryValue {
    enum Type : uint32_t { Text = 1, ExpandableText = 2, Number = 4 };

    Type type;
    std::string text;  // UTF-8; a number in decimal digits
};

class Registry {
public:
    // What the file holds now. A missing file is an empty registry; lines that make no sense are passed over.
    Registry();

    // Writes everything aside and puts it in the file's place. False when that fails, or when the file could not be
    // read; it is then as it was.
    bool Save() const;

    bool HasKey(std::string_view key) const;  // also one that only leads to others
    void CreateKey(std::string_view key);
    bool DeleteTree(std::string_view key);  // false when there is no such key

    // The unnamed value is the key's default one.
    std::optional<RegistryValue> Get(std::string_view key, std::string_view name = "") const;
    void Put(std::string_view key, std::string_view name, RegistryValue value);  // makes the key, too

private:
    struct WithoutCase {
        using is_transparent = void;
        bool operator()(std::string_view a, std::string_view b) const;
    };
    using Values = std::map<std::string, RegistryValue, WithoutCase>;
    using Keys = std::map<std::string, Values, WithoutCase>;

    void Parse(std::string_view content);
    std::pair<Keys::const_iterator, Keys::const_iterator> Tree(std::string_view key) const;

    Keys keys_;
    bool isUnreadable_ = false;
};

}  // namespace ZEPH

// JSON as a tree of plain values, for documents that are looked up by name instead of read through.

#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace ZEPH {

class JsonReader;
class JsonWriter;
struct JsonMember;
struct JsonValue;

using JsonArray = std::vector<JsonValue>;
bool ReadArray(JsonReader& reader, JsonArray& items);  // the array at the reader's position; false when that fails

// Members keep their order. Names are compared exactly.
class JsonObject {
public:
    // Read an object at the reader's position, or write one; false when that fails.
    bool Read(JsonReader& reader);
    bool Write(JsonWriter& writer, std::string_view name = {}) const;

    bool HasMember(std::string_view name) const { return Find(name) != nullptr; }

    // For bool, int32_t, double, std::string, JsonObject and JsonArray. Absent and null members are
    // not found and leave `value` as it is. False if the member is of another kind, or a number that
    // is no 32-bit integer.
    template <class T>
    bool TryGet(std::string_view name, T& value, bool& found) const;

    // Replaces a member of that name.
    void Add(std::string_view name, JsonValue value);

private:
    const JsonValue* Find(std::string_view name) const;

    std::vector<JsonMember> members_;
};

struct JsonValue {
    std::variant<std::monostate, bool, double, std::string, JsonArray, JsonObject> content;  // null first

    bool Read(JsonReader& reader);
    bool Write(JsonWriter& writer, std::string_view name = {}) const;
};

struct JsonMember {
    std::string name;
    JsonValue value;
};

template <class T>
bool JsonObject::TryGet(std::string_view name, T& value, bool& found) const {
    const JsonValue* const member = Find(name);
    found = member && !std::holds_alternative<std::monostate>(member->content);
    if (!found) return true;
    const T* const content = std::get_if<T>(&member->content);
    if (content) value = *content;
    return content != nullptr;
}

template <>
bool JsonObject::TryGet(std::string_view name, int32_t& value, bool& found) const;

}  // namespace ZEPH

/*
 * Turns JSON text into a tree of values and back, by recursion along the nesting. JsonValue::Read
 * picks the kind from the current token, and objects and arrays call it again for what they hold.
 * Write mirrors this and hands each member's name down. A failure in the reader or writer ends the
 * whole chain with false, and a tree being read then keeps the part it has got so far.
 */
#include "platform/json/JsonValue.h"

#include <cmath>
#include <limits>

#include "platform/json/JsonReader.h"
#include "platform/json/JsonWriter.h"

namespace ZEPH {

// Reader and writer limit the depth of these mutual calls.

bool JsonObject::Read(JsonReader& reader) {
    members_.clear();
    if (!reader.ExpectToken(JsonToken::StartOfObject)) return false;
    while (reader.PeekToken() != JsonToken::EndOfObject) {
        std::string_view name;
        if (!reader.ReadMemberName(name)) return false;
        // Stored with a null value first and then read in place, so the subtree need not be built
        // elsewhere. Repeated names are kept side by side.
        members_.push_back({std::string(name), {}});
        if (!members_.back().value.Read(reader)) return false;
    }
    return reader.SkipToken();
}

bool JsonObject::Write(JsonWriter& writer, std::string_view name) const {
    if (!writer.StartObject(name)) return false;
    for (const JsonMember& member : members_) {
        // A std::string gives a view with non-null data even when it is empty, so a member named
        // "" still counts as named for the writer.
        if (!member.value.Write(writer, member.name)) return false;
    }
    return writer.EndObject();
}

bool ReadArray(JsonReader& reader, JsonArray& items) {
    items.clear();
    if (!reader.ExpectToken(JsonToken::StartOfArray)) return false;
    while (reader.PeekToken() != JsonToken::EndOfArray) {
        if (!items.emplace_back().Read(reader)) return false;
    }
    return reader.SkipToken();
}

static bool WriteArray(JsonWriter& writer, std::string_view name, const JsonArray& items) {
    if (!writer.StartArray(name)) return false;
    for (const JsonValue& item : items) {
        if (!item.Write(writer)) return false;
    }
    return writer.EndArray();
}

bool JsonValue::Read(JsonReader& reader) {
    switch (reader.PeekToken()) {
        case JsonToken::StartOfObject: return content.emplace<JsonObject>().Read(reader);
        case JsonToken::StartOfArray: return ReadArray(reader, content.emplace<JsonArray>());
        case JsonToken::Boolean: return reader.ReadBoolean(content.emplace<bool>());
        case JsonToken::Number: return reader.ReadDouble(content.emplace<double>());
        case JsonToken::String: {
            std::string_view text;
            if (!reader.ReadString(text)) return false;
            // text points into the reader's buffer, so the tree takes its own copy.
            content.emplace<std::string>(text);
            return true;
        }
        default: content.emplace<std::monostate>(); return reader.ExpectToken(JsonToken::Null);
    }
}

bool JsonValue::Write(JsonWriter& writer, std::string_view name) const {
    const struct {
        JsonWriter& writer;
        std::string_view name;
        bool operator()(std::monostate) const { return writer.WriteNull(name); }
        bool operator()(bool value) const { return writer.WriteBoolean(name, value); }
        bool operator()(double value) const { return writer.WriteDouble(name, value); }
        bool operator()(const std::string& value) const { return writer.WriteString(name, value); }
        bool operator()(const JsonArray& items) const { return WriteArray(writer, name, items); }
        bool operator()(const JsonObject& object) const { return object.Write(writer, name); }
    } write{writer, name};
    return std::visit(write, content);
}

// Of members that were read twice, the later one counts.
const JsonValue* JsonObject::Find(std::string_view name) const {
    // Runs from the end, so the first match is the latest. The pointer returned goes into members_
    // and may dangle once that changes.
    for (size_t i = members_.size(); i-- > 0;) {
        if (members_[i].name == name) return &members_[i].value;
    }
    return nullptr;
}

void JsonObject::Add(std::string_view name, JsonValue value) {
    // Removes repeats of the name as well. The new member goes to the end: after x and y, adding x
    // gives y, x.
    std::erase_if(members_, [&](auto& member) { return member.name == name; });
    members_.push_back({std::string(name), std::move(value)});
}

template <>
bool JsonObject::TryGet(std::string_view name, int32_t& value, bool& found) const {
    using Limits = std::numeric_limits<int32_t>;
    double number = 0;
    // An absent member leaves number at 0, which passes the check below, so the answer is true
    // with found false. A member that is true fails here, being held as a bool and not a double.
    if (!TryGet(name, number, found)) return false;
    if (number != std::trunc(number) || number < Limits::min() || number > Limits::max()) return false;
    if (found) value = static_cast<int32_t>(number);
    return true;
}

}  // namespace ZEPH

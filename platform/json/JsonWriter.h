// Writes JSON text, without blanks.

#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>

namespace ZEPH {

// Why something does not fit in its place.
inline constexpr const char16_t* kMisplacedJson =
    u"The writer has no place for this: members of objects need a name, all else has none, there is one outermost "
    u"value, and levels end at 100.";

// The members of an object are written with a name, the items of an array and the outermost value
// with none ({}, which is not the empty name ""). What does not fit in its place answers false and
// writes nothing, so the text is always the start of sound JSON.
class JsonWriter {
public:
    void Reset();  // starts over and keeps the memory
    std::string_view Text() const { return {buffer_.get(), size_}; }

    // Where the text stands between two values. Going back takes away all that was written since.
    struct Mark {
        size_t size, depth;
        bool isFirst;
    };
    Mark Here() const { return {size_, closings_.size(), isFirst_}; }
    void GoBack(const Mark& mark);

    bool StartObject(std::string_view name = {}) { return Open(name, '{', '}'); }
    bool EndObject() { return Close('}'); }
    bool StartArray(std::string_view name = {}) { return Open(name, '[', ']'); }
    bool EndArray() { return Close(']'); }

    bool WriteString(std::string_view name, std::string_view value);
    bool WriteBoolean(std::string_view name, bool value) { return Write(name, value ? "true" : "false"); }
    bool WriteInteger(std::string_view name, int32_t value);
    bool WriteDouble(std::string_view name, double value);  // null for NaN and infinity
    bool WriteNull(std::string_view name) { return Write(name, "null"); }

    bool WriteBooleanValue(bool value) { return WriteBoolean({}, value); }
    bool WriteIntegerValue(int32_t value) { return WriteInteger({}, value); }
    bool WriteDoubleValue(double value) { return WriteDouble({}, value); }
    bool WriteNullValue() { return WriteNull({}); }

    // At most `precision` digits after the point, without trailing zeros. Below 0: all digits.
    bool WriteDoublePrecise(std::string_view name, double value, int32_t precision);
    bool WriteDoubleValuePrecise(double value, int32_t precision) { return WriteDoublePrecise({}, value, precision); }

private:
    struct Free {
        void operator()(char* memory) const { std::free(memory); }
    };

    char* Room(size_t size);
    void Append(char c) {
        *Room(1) = c;
        ++size_;
    }
    void Append(std::string_view text);
    void AppendQuoted(std::string_view text);
    bool Begin(std::string_view name);
    bool Write(std::string_view name, std::string_view value);
    bool Open(std::string_view name, char bracket, char closing);
    bool Close(char closing);

    std::unique_ptr<char, Free> buffer_;
    size_t size_ = 0, capacity_ = 0;
    std::string closings_;  // brackets that the open levels still need
    bool isFirst_ = true;   // nothing stands on the current level yet
};

}  // namespace ZEPH

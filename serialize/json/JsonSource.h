// Reading and writing JSON in a straight line: what cannot go on throws FailedCall, and has told the caller why.

#pragma once

#include <string_view>

#include "platform/com/Boundary.h"
#include "platform/json/JsonObjects.h"
#include "runtime/ErrorReporter.h"
#include "zeph/ClassIds.h"
#include "zeph/Coordinates.h"

namespace ZEPH {

inline constexpr ClassInfo kJsonConverter{CLSID_JSONConverterGeometry, u"JSONConverterGeometry",
                                          u"\"zeph.JSONConverterGeometry\""};

// For text that is sound JSON, but not what should stand there. `reason` ends the sentence that tells so.
[[noreturn]] void ThrowSyntaxError(std::u16string_view reason);

class JsonSource {
public:
    explicit JsonSource(JsonReader& reader) : reader_(reader) {}

    // The caller's reader. Only the library's own can be read from: that is what makes it fast.
    template <class I>
    static JsonSource Of(I* reader) {
        if (!reader) throw FailedCall{E_POINTER};
        JsonReader* const plain = PlainOf<JsonReader>(reader);
        if (!plain) throw FailedCall{E_INVALIDARG};
        return JsonSource(*plain);
    }

    JsonReader& Reader() { return reader_; }
    JsonToken Peek() const { return reader_.PeekToken(); }
    bool IsObjectStart() const { return reader_.IsObjectStart(); }

    void Expect(JsonToken token) {
        if (reader_.PeekToken() == token) Require(reader_.SkipToken());
        else Require(reader_.ExpectToken(token));  // which says what stands there instead
    }
    bool SkipNull() {
        if (!reader_.IsNull()) return false;
        Require(reader_.SkipToken());
        return true;
    }
    void SkipValue() { Require(reader_.SkipValue()); }

    double ReadDouble() {  // NaN for null
        double value = kNoValue;
        Require(reader_.ReadDouble(value));
        return value;
    }
    int32_t ReadInteger() {
        int32_t value = 0;
        Require(reader_.ReadInteger(value));
        return value;
    }
    bool ReadBoolean() {
        bool value = false;
        Require(reader_.ReadBoolean(value));
        return value;
    }
    std::string_view ReadString() {
        std::string_view value;
        Require(reader_.ReadString(value));
        return value;
    }

    // The object that stands here: `read(name)` takes the value of each member.
    template <class Read>
    void ReadObject(Read&& read) {
        Expect(JsonToken::StartOfObject);
        while (Peek() != JsonToken::EndOfObject) {
            std::string_view name;
            Require(reader_.ReadMemberName(name));
            read(name);
        }
        Expect(JsonToken::EndOfObject);
    }
    // The array that stands here: `read()` takes each item.
    template <class Read>
    void ReadArray(Read&& read) {
        Expect(JsonToken::StartOfArray);
        while (Peek() != JsonToken::EndOfArray) read();
        Expect(JsonToken::EndOfArray);
    }

    void Require(bool wasRead) {
        if (!wasRead) ThrowUnread();
    }

private:
    [[noreturn]] void ThrowUnread();  // the reader has failed

    JsonReader& reader_;
};

// The caller's writer.
template <class I>
JsonWriter& WriterOf(I* writer) {
    if (!writer) throw FailedCall{E_POINTER};
    JsonWriter* const plain = PlainOf<JsonWriter>(writer);
    if (!plain) throw FailedCall{E_INVALIDARG};
    return *plain;
}

// A value that starts may not fit where the caller has put it, or lie too deep. What stands within it then fits.
[[noreturn]] void ThrowMisplaced();
inline void Begun(bool started) {
    if (!started) ThrowMisplaced();
}

}  // namespace ZEPH

// The JSON reader, writer, object and array as programs meet them: shells around the plain classes. The library's own
// code works with what is inside: PlainOf<JsonReader>(reader).

#pragma once

#include "platform/com/PlainObject.h"
#include "platform/com/Shell.h"
#include "platform/json/JsonReader.h"
#include "platform/json/JsonValue.h"
#include "platform/json/JsonWriter.h"
#include "zeph/Json.h"

namespace ZEPH {

// An id for each of the three plain classes that a shell below gives out through Inside. JSONArray
// is no IShell, so there is none for JsonArray.
template <>
inline constexpr GUID kShellId<JsonReader> = Uuid("5A5E5633-38D0-554F-AFA7-65C115BA3AB8");
template <>
inline constexpr GUID kShellId<JsonWriter> = Uuid("9C02E92D-07F4-55EE-BDE3-1A06350BF780");
template <>
inline constexpr GUID kShellId<JsonObject> = Uuid("C9A062A2-E12A-512E-AE2B-A111B021EB49");

// The COM side of a JsonReader that lives in it by value. The shell has no state besides it, so
// calls through the interface and code that works on Inside move the same reader and see the same
// error.
class JSONReader final : public PlainObject<JSONReader, IJSONStringReader, IShell<JsonReader>> {
public:
    HRESULT SetText(const char16_t* text) override;
    HRESULT SkipToken() override;
    HRESULT PeekToken(JsonToken* token) override;
    HRESULT IsArrayStart(VARIANT_BOOL* isStart) override;
    HRESULT IsObjectStart(VARIANT_BOOL* isStart) override;
    HRESULT IsNull(VARIANT_BOOL* isNull) override;
    // By the rules of COM the BSTR belongs to the caller, who frees it; the same holds for
    // ReadString.
    HRESULT ReadMemberName(BSTR* name) override;
    HRESULT ReadString(BSTR* value) override;
    HRESULT ReadInteger(int32_t* value) override;
    HRESULT ReadDouble(double* value) override;
    HRESULT ReadBoolean(VARIANT_BOOL* value) override;
    HRESULT SkipArray() override;
    HRESULT SkipObject() override;

    // The reference is good only while the shell lives.
    JsonReader& Inside() override { return reader_; }

private:
    // Turns the reader's true or false into an HRESULT, and leaves its error text for the calling
    // thread when it is false.
    HRESULT Answer(bool succeeded) const;
    template <class T>
    HRESULT Tell(T* answer, T value) const;

    JsonReader reader_;
};

// Both writer interfaces lead to the one writer_, so calls through either add to the same text and
// may be mixed. Each method that writes goes through Write, directly or by way of its named form.
class JSONWriter final : public PlainObject<JSONWriter, IJSONWriter, IJSONPrecisionWriter, IShell<JsonWriter>> {
public:
    HRESULT Reset() override;
    HRESULT GetBuffer(SAFEARRAY** utf8) override;
    HRESULT StartObject(const char16_t* name) override;
    HRESULT EndObject() override;
    HRESULT StartArray(const char16_t* name) override;
    HRESULT EndArray() override;
    HRESULT WriteString(const char16_t* name, const char16_t* value) override;
    HRESULT WriteBoolean(const char16_t* name, VARIANT_BOOL value) override;
    HRESULT WriteInteger(const char16_t* name, int32_t value) override;
    HRESULT WriteDouble(const char16_t* name, double value) override;
    HRESULT WriteNull(const char16_t* name) override;
    // The forms without a name pass null and not an empty text, since Write takes the empty text
    // for a name.
    HRESULT WriteBooleanValue(VARIANT_BOOL value) override { return WriteBoolean(nullptr, value); }
    HRESULT WriteIntegerValue(int32_t value) override { return WriteInteger(nullptr, value); }
    HRESULT WriteDoubleValue(double value) override { return WriteDouble(nullptr, value); }
    HRESULT WriteNullValue() override { return WriteNull(nullptr); }

    HRESULT WriteDoubleValuePrecise(double value, int32_t precision) override {
        return WriteDoublePrecise(nullptr, value, precision);
    }
    HRESULT WriteDoublePrecise(const char16_t* name, double value, int32_t precision) override;
    // The same as Reset under the name that the other interface has for it.
    HRESULT Clear() override { return Reset(); }

    JsonWriter& Inside() override { return writer_; }

private:
    // The template's body is in the .cpp, so it can be used only there; the inline methods above
    // call named forms instead.
    template <class Work>
    HRESULT Write(const char16_t* name, Work&& work);

    JsonWriter writer_;
};

// Owns a JsonObject by value. Those that TryGetObject gives out are shells of their own, and
// adding to one goes to its own object_.
class JSONObject final : public PlainObject<JSONObject, IJSONObject, IShell<JsonObject>> {
public:
    JSONObject() = default;
    // Takes the object by value, so that the caller chooses: TryGetObject moves one in, and
    // VariantOf copies one that stays in its array.
    explicit JSONObject(JsonObject object) : object_(std::move(object)) {}

    HRESULT Parse(const char16_t* text) override;
    HRESULT HasMember(const char16_t* name, VARIANT_BOOL* hasMember) override;
    HRESULT TryGetBoolean(const char16_t* name, VARIANT_BOOL* value, VARIANT_BOOL* found) override;
    HRESULT TryGetInteger(const char16_t* name, int32_t* value, VARIANT_BOOL* found) override;
    HRESULT TryGetDouble(const char16_t* name, double* value, VARIANT_BOOL* found) override;
    HRESULT TryGetString(const char16_t* name, BSTR* value, VARIANT_BOOL* found) override;
    HRESULT TryGetObject(const char16_t* name, IJSONObject** value, VARIANT_BOOL* found) override;
    HRESULT TryGetArray(const char16_t* name, IJSONArray** value, VARIANT_BOOL* found) override;
    HRESULT AddDouble(const char16_t* name, double value) override;
    HRESULT AddString(const char16_t* name, const char16_t* value) override;
    HRESULT AddObject(const char16_t* name, IJSONObject* object) override;
    HRESULT ToText(int32_t reserved, BSTR* text) override;

    JsonObject& Inside() override { return object_; }

private:
    // Shared by the TryGet methods for each type: `store` brings the plain value into the
    // program's form and is called only if the member was found. The callers check both pointers
    // before, as `found` is written at once.
    template <class Plain, class Store>
    HRESULT TryGet(const char16_t* name, VARIANT_BOOL* found, Store&& store) const;

    JsonObject object_;
};

// A list to read from: items come in through Load or the constructor, and no method adds or
// changes a single one.
class JSONArray final : public PlainObject<JSONArray, IJSONArray> {
public:
    JSONArray() = default;
    explicit JSONArray(JsonArray items) : items_(std::move(items)) {}

    HRESULT Load(IJSONReader* reader) override;
    HRESULT GetCount(int32_t* count) override;
    HRESULT GetItem(int32_t index, VARIANT* item) override;

private:
    // Load replaces it as a whole, and only after success. GetItem wraps copies of nested objects
    // and arrays, so shells given out earlier outlast a new Load.
    JsonArray items_;
};

}  // namespace ZEPH

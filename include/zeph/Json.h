// JSON texts as the library reads, writes and looks things up in them.
//
//     auto reader = CreateObject<IJSONReader>(CLSID_JSONReader);
//     reader->SetText(u"{\"x\":1,\"y\":2}");
//
// Texts that go in end with a zero; null is an empty one.

#pragma once

#include <cstdint>

#include "zeph/Types.h"

namespace ZEPH {

struct SAFEARRAY;
struct VARIANT;

inline constexpr GUID CLSID_JSONReader = Uuid("B4578901-05DE-4BDA-AAEB-849EC52102B1");
inline constexpr GUID CLSID_JSONWriter = Uuid("BEC303DC-37AE-4EB3-92F5-397E5B6E7509");
inline constexpr GUID CLSID_JSONObject = Uuid("DB25E387-8D9F-4D79-B1DF-8F65694465F0");
inline constexpr GUID CLSID_JSONArray = Uuid("7F763998-814E-45BD-9EBD-28CDA2A10FC6");

enum class JsonToken : int32_t {
    Undefined = 0,  // the text has ended, or a call has failed
    String = 1,     // a text or the name of a member
    Number = 2,
    Boolean = 3,
    Null = 4,
    StartOfObject = 5,
    EndOfObject = 6,
    StartOfArray = 7,
    EndOfArray = 8,
    PropertyValueDelimiter = 9,  // the reader passes over both delimiters; errors name them
    ValueDelimiter = 10,
};

// Reads a text token by token. Each call that reads or skips consumes what it reads and makes the next token current.
// After the first failure all further calls fail. A failure's error information says what stands where in the text.
struct IJSONReader : Interface<IJSONReader> {
    static constexpr GUID Id = Uuid("2C573605-C449-47E3-A483-F441192840FA");

    virtual HRESULT SetText(const char16_t* text) = 0;
    virtual HRESULT Unused4() { return E_NOTIMPL; }  // unused slots keep the others where callers expect them
    virtual HRESULT Unused5() { return E_NOTIMPL; }
    virtual HRESULT SkipToken() = 0;
    virtual HRESULT PeekToken(JsonToken* token) = 0;  // without consuming it
    virtual HRESULT IsArrayStart(VARIANT_BOOL* isStart) = 0;
    virtual HRESULT Unused9() { return E_NOTIMPL; }
    virtual HRESULT IsObjectStart(VARIANT_BOOL* isStart) = 0;
    virtual HRESULT Unused11() { return E_NOTIMPL; }
    virtual HRESULT IsNull(VARIANT_BOOL* isNull) = 0;
    virtual HRESULT Unused13() { return E_NOTIMPL; }
    virtual HRESULT Unused14() { return E_NOTIMPL; }
    virtual HRESULT Unused15() { return E_NOTIMPL; }
    virtual HRESULT Unused16() { return E_NOTIMPL; }
    virtual HRESULT ReadMemberName(BSTR* name) = 0;   // fails where a value stands
    virtual HRESULT ReadString(BSTR* value) = 0;      // null reads as a null text
    virtual HRESULT ReadInteger(int32_t* value) = 0;  // also 1 for true and 0 for false
    virtual HRESULT ReadDouble(double* value) = 0;    // null and "NaN" leave the value as it is
    virtual HRESULT ReadBoolean(VARIANT_BOOL* value) = 0;
    virtual HRESULT Unused22() { return E_NOTIMPL; }
    virtual HRESULT Unused23() { return E_NOTIMPL; }
    virtual HRESULT Unused24() { return E_NOTIMPL; }
    virtual HRESULT SkipArray() = 0;
    virtual HRESULT SkipObject() = 0;
};

// The same reader by its other name.
struct IJSONStringReader : Interface<IJSONStringReader, IJSONReader> {
    static constexpr GUID Id = Uuid("48105A80-E0DC-4D69-BB61-3DF74CAFA52C");
};

// Writes a text without blanks, numbers in the shortest form that reads back exactly. A null name writes the item of an
// array or the outermost value. What does not fit in its place fails and writes nothing.
struct IJSONWriter : Interface<IJSONWriter> {
    static constexpr GUID Id = Uuid("408CD30C-B7A6-4793-A07C-4181035C66E7");

    virtual HRESULT Reset() = 0;
    virtual HRESULT GetBuffer(SAFEARRAY** utf8) = 0;
    virtual HRESULT StartObject(const char16_t* name) = 0;
    virtual HRESULT EndObject() = 0;
    virtual HRESULT StartArray(const char16_t* name) = 0;
    virtual HRESULT EndArray() = 0;
    virtual HRESULT WriteString(const char16_t* name, const char16_t* value) = 0;
    virtual HRESULT WriteBoolean(const char16_t* name, VARIANT_BOOL value) = 0;
    virtual HRESULT WriteInteger(const char16_t* name, int32_t value) = 0;
    virtual HRESULT WriteDouble(const char16_t* name, double value) = 0;  // null for NaN and infinity
    virtual HRESULT WriteNull(const char16_t* name) = 0;
    virtual HRESULT WriteBooleanValue(VARIANT_BOOL value) = 0;
    virtual HRESULT WriteIntegerValue(int32_t value) = 0;
    virtual HRESULT WriteDoubleValue(double value) = 0;
    virtual HRESULT WriteNullValue() = 0;
};

// The same writer. `precision` is the most digits after the point; zeros at the end are left out.
struct IJSONPrecisionWriter : Interface<IJSONPrecisionWriter> {
    static constexpr GUID Id = Uuid("677FCBB1-C272-4616-B476-2CA3DCE8D292");

    virtual HRESULT WriteDoubleValuePrecise(double value, int32_t precision) = 0;
    virtual HRESULT WriteDoublePrecise(const char16_t* name, double value, int32_t precision) = 0;
    virtual HRESULT Clear() = 0;  // as Reset
};

struct IJSONArray;

// An object whose members are looked up by name. Absent and null members are not found; members of another kind fail.
// Objects go in and out as copies.
struct IJSONObject : Interface<IJSONObject> {
    static constexpr GUID Id = Uuid("EEA70515-FA6B-4DEE-AB79-D7935BF3A838");

    virtual HRESULT Parse(const char16_t* text) = 0;  // keeps its members when the text is no object
    virtual HRESULT HasMember(const char16_t* name, VARIANT_BOOL* hasMember) = 0;  // null or not
    virtual HRESULT TryGetBoolean(const char16_t* name, VARIANT_BOOL* value, VARIANT_BOOL* found) = 0;
    virtual HRESULT TryGetInteger(const char16_t* name, int32_t* value, VARIANT_BOOL* found) = 0;
    virtual HRESULT TryGetDouble(const char16_t* name, double* value, VARIANT_BOOL* found) = 0;
    virtual HRESULT TryGetString(const char16_t* name, BSTR* value, VARIANT_BOOL* found) = 0;
    virtual HRESULT TryGetObject(const char16_t* name, IJSONObject** value, VARIANT_BOOL* found) = 0;
    virtual HRESULT TryGetArray(const char16_t* name, IJSONArray** value, VARIANT_BOOL* found) = 0;
    virtual HRESULT AddDouble(const char16_t* name, double value) = 0;
    virtual HRESULT AddString(const char16_t* name, const char16_t* value) = 0;
    virtual HRESULT AddObject(const char16_t* name, IJSONObject* object) = 0;
    virtual HRESULT ToText(int32_t reserved, BSTR* text) = 0;  // reserved: 0
};

struct IJSONArray : Interface<IJSONArray> {
    static constexpr GUID Id = Uuid("4ABE3BC0-6D3C-4FBA-9C55-C9AC7C32D9B1");

    virtual HRESULT Load(IJSONReader* reader) = 0;  // the whole array that stands there
    virtual HRESULT GetCount(int32_t* count) = 0;
    virtual HRESULT GetItem(int32_t index, VARIANT* item) = 0;  // objects and arrays as IUnknown
};

}  // namespace ZEPH

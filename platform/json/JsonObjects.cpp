/*
 * Puts COM interfaces around the plain JSON classes: texts turn from UTF-16 to UTF-8 on the way in
 * and back on the way out, and failures become HRESULTs. The conversions run in callbacks given to
 * AtBoundary. Reading methods report a bad text through SyntaxError, while the writer posts fixed
 * words for a call in the wrong place. JSONObject parses and prints with a plain reader or writer
 * made for that one call, whereas JSONArray loads from the reader that the program hands it.
 */
#include "platform/json/JsonObjects.h"

#include <emmintrin.h>

#include <bit>
#include <cstring>
#include <utility>

#include "platform/com/Boundary.h"
#include "platform/com/ErrorWords.h"
#include "platform/com/Give.h"
#include "platform/com/Holders.h"
#include "platform/base/Text.h"
#include "zeph/Errors.h"

namespace ZEPH {

static std::string Utf8(const char16_t* text) { return ToUtf8(ViewOrEmpty(text)); }

// Eight characters at a time, for long texts. A block that is aligned lies in one page of memory with the text's end, so
// that what is read behind the end is there.
__attribute__((no_sanitize("address"))) static size_t LengthOf(const char16_t* text) {
    const char16_t* at = text;
    // _mm_load_si128 needs an address that is a multiple of 16. Characters lie at even addresses,
    // so at most seven single steps lead there.
    for (; reinterpret_cast<uintptr_t>(at) % sizeof(__m128i) != 0; ++at) {
        if (!*at) return static_cast<size_t>(at - text);
    }
    for (;; at += 8) {
        const __m128i block = _mm_load_si128(reinterpret_cast<const __m128i*>(at));
        const int ends = _mm_movemask_epi8(_mm_cmpeq_epi16(block, _mm_setzero_si128()));
        // Each character that is zero sets two bits. If the fourth of a block is the end, bits 6
        // and 7 are set, countr_zero gives 6, and 6 / 2 = 3 characters are added.
        if (ends) return static_cast<size_t>(at - text) + static_cast<size_t>(std::countr_zero(unsigned(ends))) / 2;
    }
}

// Leaves the text as the calling thread's error information.
static HRESULT SyntaxError(const GUID& interfaceId, const std::string& text) {
    ComPtr<ICreateErrorInfo> error;
    // If no error object can be made, only the description is lost: the code returned is the same.
    if (Succeeded(CreateErrorInfo(error.Receive()))) {
        error->SetGUID(interfaceId);
        error->SetSource(u"\"zeph.JSONReader\"");
        error->SetDescription(ToUtf16(text).c_str());
        SetErrorInfo(0, Query<IErrorInfo>(error).Get());
    }
    return GEOMETRY_E_JSON_SYNTAX;
}

// IJSONReader

HRESULT JSONReader::Answer(bool succeeded) const {
    // The reader's error text is fetched only for a failure, and goes out under the interface id
    // of IJSONReader.
    return succeeded ? S_OK : SyntaxError(IJSONReader::Id, reader_.Error());
}

HRESULT JSONReader::SetText(const char16_t* text) {
    // A null text is read as an empty one; LengthOf must not see it, as it reads from the pointer
    // at once.
    return AtBoundary([&] { return Answer(reader_.SetText(text ? ToUtf8({text, LengthOf(text)}) : std::string())); });
}

HRESULT JSONReader::SkipToken() {
    return AtBoundary([&] { return Answer(reader_.SkipToken()); });
}
HRESULT JSONReader::SkipArray() {
    return AtBoundary([&] { return Answer(reader_.SkipArray()); });
}
HRESULT JSONReader::SkipObject() {
    return AtBoundary([&] { return Answer(reader_.SkipObject()); });
}

// A question consumes nothing, and fails when a call before it has.
template <class T>
HRESULT JSONReader::Tell(T* answer, T value) const {
    if (!answer) return E_POINTER;
    *answer = value;
    // The answer has been stored by now, so it is there even if the result tells of an earlier
    // error. An empty error text is the sign that none has happened.
    return AtBoundary([&] { return Answer(reader_.Error().empty()); });
}

HRESULT JSONReader::PeekToken(JsonToken* token) { return Tell(token, reader_.PeekToken()); }
HRESULT JSONReader::IsArrayStart(VARIANT_BOOL* isStart) { return Tell(isStart, ToVariantBool(reader_.IsArrayStart())); }
HRESULT JSONReader::IsNull(VARIANT_BOOL* isNull) { return Tell(isNull, ToVariantBool(reader_.IsNull())); }

HRESULT JSONReader::IsObjectStart(VARIANT_BOOL* isStart) {
    return Tell(isStart, ToVariantBool(reader_.IsObjectStart()));
}

HRESULT JSONReader::ReadMemberName(BSTR* name) {
    // Clearing the result before any work means that a failure leaves null and no stale pointer
    // that a program might free.
    if (!name) return E_POINTER;
    *name = nullptr;
    return AtBoundary([&] {
        std::string_view text;
        if (!reader_.ReadMemberName(text)) return Answer(false);
        *name = NewText(ToUtf16(text));
        return S_OK;
    });
}

HRESULT JSONReader::ReadString(BSTR* value) {
    if (!value) return E_POINTER;
    *value = nullptr;
    return AtBoundary([&] {
        std::string_view text;
        if (!reader_.ReadString(text)) return Answer(false);
        // A view without data leaves the result null, while an empty text that has data still
        // becomes a BSTR. So the two stay apart for the program.
        if (text.data()) *value = NewText(ToUtf16(text));
        return S_OK;
    });
}

HRESULT JSONReader::ReadInteger(int32_t* value) {
    if (!value) return E_POINTER;
    // The reader writes straight into the program's variable, so what stands there after a failure
    // is up to ReadInteger. ReadDouble works the same way.
    return AtBoundary([&] { return Answer(reader_.ReadInteger(*value)); });
}

HRESULT JSONReader::ReadDouble(double* value) {
    if (!value) return E_POINTER;
    return AtBoundary([&] { return Answer(reader_.ReadDouble(*value)); });
}

HRESULT JSONReader::ReadBoolean(VARIANT_BOOL* value) {
    if (!value) return E_POINTER;
    return AtBoundary([&] {
        // VARIANT_BOOL is a 16-bit number and no bool, so the reader needs a flag of its own to
        // fill. After a failure *value is as it was.
        bool flag = false;
        if (!reader_.ReadBoolean(flag)) return Answer(false);
        *value = ToVariantBool(flag);
        return S_OK;
    });
}

// IJSONWriter

// A null name is none; the empty name is one.
template <class Work>
HRESULT JSONWriter::Write(const char16_t* name, Work&& work) {
    return AtBoundary([&] {
        // Has to outlive the call of `work`, which gets a view into it.
        const std::string text = Utf8(name);
        // `text` cannot show whether a name was given, so the pointer decides. A default view has
        // null data and one of an empty string has not, though both have length 0.
        if (work(name ? std::string_view(text) : std::string_view())) return S_OK;
        PostWords(kMisplacedJson);
        return E_UNEXPECTED;
    });
}

HRESULT JSONWriter::Reset() {
    writer_.Reset();
    return S_OK;
}

HRESULT JSONWriter::GetBuffer(SAFEARRAY** utf8) {
    if (!utf8) return E_POINTER;
    *utf8 = nullptr;
    const std::string_view text = writer_.Text();
    // The array counts its elements in 32 bits, and the cast below would cut a longer text short
    // without notice.
    if (text.size() > UINT32_MAX) return E_OUTOFMEMORY;
    *utf8 = SafeArrayCreateVector(VT_UI1, 0, static_cast<uint32_t>(text.size()));
    if (!*utf8) return E_OUTOFMEMORY;
    // The bytes are copied, so the array stays as it is when the writer goes on or is reset. It
    // holds exactly the text, with no zero at the end.
    if (!text.empty()) std::memcpy((*utf8)->data, text.data(), text.size());
    return S_OK;
}

HRESULT JSONWriter::StartObject(const char16_t* name) {
    return Write(name, [&](auto text) { return writer_.StartObject(text); });
}

HRESULT JSONWriter::StartArray(const char16_t* name) {
    return Write(name, [&](auto text) { return writer_.StartArray(text); });
}

HRESULT JSONWriter::EndObject() {
    // An end has no name: null is passed for it, and the lambda ignores the view.
    return Write(nullptr, [&](auto) { return writer_.EndObject(); });
}
HRESULT JSONWriter::EndArray() {
    return Write(nullptr, [&](auto) { return writer_.EndArray(); });
}

HRESULT JSONWriter::WriteString(const char16_t* name, const char16_t* value) {
    // The converted value is a temporary that lives until the writer's call has returned.
    return Write(name, [&](auto text) { return writer_.WriteString(text, Utf8(value)); });
}

HRESULT JSONWriter::WriteBoolean(const char16_t* name, VARIANT_BOOL value) {
    // Any number but 0 counts as true, so 1 does as well as VARIANT_TRUE, which is -1.
    return Write(name, [&](auto text) { return writer_.WriteBoolean(text, value != VARIANT_FALSE); });
}

HRESULT JSONWriter::WriteInteger(const char16_t* name, int32_t value) {
    return Write(name, [&](auto text) { return writer_.WriteInteger(text, value); });
}

HRESULT JSONWriter::WriteDouble(const char16_t* name, double value) {
    return Write(name, [&](auto text) { return writer_.WriteDouble(text, value); });
}

HRESULT JSONWriter::WriteNull(const char16_t* name) {
    return Write(name, [&](auto text) { return writer_.WriteNull(text); });
}

HRESULT JSONWriter::WriteDoublePrecise(const char16_t* name, double value, int32_t precision) {
    return Write(name, [&](auto text) { return writer_.WriteDoublePrecise(text, value, precision); });
}

// IJSONObject

HRESULT JSONObject::Parse(const char16_t* text) {
    return AtBoundary([&] {
        JsonReader reader(Utf8(text));
        // Reading goes into a fresh object that replaces the old one only when it is complete, so
        // a bad text leaves the members as they were.
        JsonObject object;
        if (!object.Read(reader)) return SyntaxError(IJSONObject::Id, reader.Error());
        object_ = std::move(object);
        return S_OK;
    });
}

HRESULT JSONObject::HasMember(const char16_t* name, VARIANT_BOOL* hasMember) {
    if (!hasMember) return E_POINTER;
    *hasMember = VARIANT_FALSE;
    return AtBoundary([&] {
        *hasMember = ToVariantBool(object_.HasMember(Utf8(name)));
        return S_OK;
    });
}

// Has three outcomes: a member that fits gives S_OK and a true `found`, a missing one S_OK and
// false, and one that TryGet of the plain object rejects gives DISP_E_TYPEMISMATCH and false.
// `Plain` is the type looked for and must be named by the caller, as no argument shows it.
template <class Plain, class Store>
HRESULT JSONObject::TryGet(const char16_t* name, VARIANT_BOOL* found, Store&& store) const {
    *found = VARIANT_FALSE;
    return AtBoundary([&] {
        Plain value{};
        bool isFound = false;
        if (!object_.TryGet(Utf8(name), value, isFound)) return DISP_E_TYPEMISMATCH;
        // Comes before `found` is set, so that if storing throws, `found` is still false.
        if (isFound) store(std::move(value));
        *found = ToVariantBool(isFound);
        return S_OK;
    });
}

HRESULT JSONObject::TryGetBoolean(const char16_t* name, VARIANT_BOOL* value, VARIANT_BOOL* found) {
    if (!value || !found) return E_POINTER;
    return TryGet<bool>(name, found, [&](bool flag) { *value = ToVariantBool(flag); });
}

// For a missing member *value keeps what it had, so `found` has to be looked at first. Strings,
// objects and arrays are set to null beforehand instead.
HRESULT JSONObject::TryGetInteger(const char16_t* name, int32_t* value, VARIANT_BOOL* found) {
    if (!value || !found) return E_POINTER;
    return TryGet<int32_t>(name, found, [&](int32_t number) { *value = number; });
}

HRESULT JSONObject::TryGetDouble(const char16_t* name, double* value, VARIANT_BOOL* found) {
    if (!value || !found) return E_POINTER;
    return TryGet<double>(name, found, [&](double number) { *value = number; });
}

HRESULT JSONObject::TryGetString(const char16_t* name, BSTR* value, VARIANT_BOOL* found) {
    if (!value || !found) return E_POINTER;
    *value = nullptr;
    return TryGet<std::string>(name, found, [&](const std::string& text) { *value = NewText(ToUtf16(text)); });
}

HRESULT JSONObject::TryGetObject(const char16_t* name, IJSONObject** value, VARIANT_BOOL* found) {
    if (!value || !found) return E_POINTER;
    *value = nullptr;
    // The new shell takes over the object that TryGet filled, by moving it.
    return TryGet<JsonObject>(name, found, [&](JsonObject&& object) { *value = new JSONObject(std::move(object)); });
}

HRESULT JSONObject::TryGetArray(const char16_t* name, IJSONArray** value, VARIANT_BOOL* found) {
    if (!value || !found) return E_POINTER;
    *value = nullptr;
    return TryGet<JsonArray>(name, found, [&](JsonArray&& items) { *value = new JSONArray(std::move(items)); });
}

HRESULT JSONObject::AddDouble(const char16_t* name, double value) {
    return AtBoundary([&] {
        object_.Add(Utf8(name), {value});
        return S_OK;
    });
}

HRESULT JSONObject::AddString(const char16_t* name, const char16_t* value) {
    return AtBoundary([&] {
        object_.Add(Utf8(name), {Utf8(value)});
        return S_OK;
    });
}

HRESULT JSONObject::AddObject(const char16_t* name, IJSONObject* object) {
    // An interface pointer says nothing of what is behind it, so one in which PlainOf finds no
    // JsonObject is refused.
    const JsonObject* const plain = PlainOf<JsonObject>(object);
    if (!plain) return E_INVALIDARG;
    return AtBoundary([&] {
        // Makes a copy before Add runs, so the other shell keeps its object, and an object can
        // even be added to itself.
        object_.Add(Utf8(name), {*plain});
        return S_OK;
    });
}

// The number has no effect on the text.
HRESULT JSONObject::ToText(int32_t, BSTR* text) {
    if (!text) return E_POINTER;
    *text = nullptr;
    return AtBoundary([&] {
        JsonWriter writer;
        if (!object_.Write(writer)) return E_UNEXPECTED;  // nested too deeply
        *text = NewText(ToUtf16(writer.Text()));
        return S_OK;
    });
}

// IJSONArray

HRESULT JSONArray::Load(IJSONReader* reader) {
    // This is the reader inside the program's own shell and no copy, so loading moves it on, and
    // later calls on that shell go on from there.
    JsonReader* const plain = PlainOf<JsonReader>(reader);
    if (!plain) return E_INVALIDARG;
    return AtBoundary([&] {
        JsonArray items;
        // As in Parse, the old items stay unless the whole array could be read. The error text
        // comes from the reader but goes out under the id of IJSONArray.
        if (!ReadArray(*plain, items)) return SyntaxError(IJSONArray::Id, plain->Error());
        items_ = std::move(items);
        return S_OK;
    });
}

HRESULT JSONArray::GetCount(int32_t* count) { return Give(count, static_cast<int32_t>(items_.size())); }

static VARIANT VariantOf(const JsonValue& item) {
    VARIANT variant{};
    // Sets field and type together, so that vt always names the field that holds the value.
    const auto put = [&](VariantType type, auto& field, auto value) {
        field = value;
        variant.vt = type;
    };
    if (const auto* flag = std::get_if<bool>(&item.content)) {
        put(VT_BOOL, variant.boolVal, ToVariantBool(*flag));
    } else if (const auto* number = std::get_if<double>(&item.content)) {
        // Numbers are kept as double, so a whole number such as 3 comes out as VT_R8 too.
        put(VT_R8, variant.dblVal, *number);
    } else if (const auto* text = std::get_if<std::string>(&item.content)) {
        put(VT_BSTR, variant.bstrVal, NewText(ToUtf16(*text)));
    } else if (const auto* array = std::get_if<JsonArray>(&item.content)) {
        put(VT_UNKNOWN, variant.punkVal, new JSONArray(*array));
    } else if (const auto* object = std::get_if<JsonObject>(&item.content)) {
        // JSONObject has two interfaces, and the cast names the one that leads to IUnknown.
        // JSONArray has one, so it needs no cast. Both shells are made around copies of the items.
        put(VT_UNKNOWN, variant.punkVal, static_cast<IJSONObject*>(new JSONObject(*object)));
    } else {
        variant.vt = VT_NULL;
    }
    return variant;
}

HRESULT JSONArray::GetItem(int32_t index, VARIANT* item) {
    if (!item) return E_POINTER;
    // Leaves an empty VARIANT for a bad index. It frees nothing, so a value that `item` still owns
    // must be cleared by the caller before.
    VariantInit(item);
    // With 3 items, 0 to 2 are valid, while 3 and -1 give DISP_E_BADINDEX.
    if (index < 0 || static_cast<size_t>(index) >= items_.size()) return DISP_E_BADINDEX;
    return AtBoundary([&] { return Give(item, VariantOf(items_[index])); });
}

}  // namespace ZEPH

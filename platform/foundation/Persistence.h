// What every persistent class needs to write itself to a stream and to read itself back. Nothing
// that a stream holds is believed: counts are checked against the bytes that are left.
//
// A call that cannot do its work throws FailedCall.

#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "platform/com/Boundary.h"
#include "zeph/ComPtr.h"
#include "zeph/Streams.h"

namespace ZEPH {

// Exactly `size` bytes.
void ReadBytes(IStream& stream, void* bytes, size_t size);
void WriteBytes(IStream& stream, const void* bytes, size_t size);

// Less than `size` only when the stream ends; 0 is its clean end.
size_t ReadUpTo(IStream& stream, void* bytes, size_t size);

// For a record that breaks off.
[[noreturn]] void ThrowStreamEnded();

template <class T>
concept TriviallyCopyable = std::is_trivially_copyable_v<T>;

template <TriviallyCopyable T>
T Read(IStream& stream) {
    T value;
    ReadBytes(stream, &value, sizeof value);
    return value;
}

template <TriviallyCopyable T>
void Write(IStream& stream, const T& value) {
    WriteBytes(stream, &value, sizeof value);
}

// `count` records, of which a damaged stream may hold fewer: memory grows as they arrive.
template <TriviallyCopyable T>
std::vector<T> ReadMany(IStream& stream, uint64_t count) {
    constexpr uint64_t kBlock = std::max<uint64_t>(1, (1 << 20) / sizeof(T));
    std::vector<T> records;
    while (records.size() < count) {
        const size_t read = records.size();
        const size_t more = static_cast<size_t>(std::min(std::max<uint64_t>(kBlock, read), count - read));
        records.resize(read + more);
        ReadBytes(stream, records.data() + read, more * sizeof(T));
    }
    return records;
}

// A text is its length in bytes (32 bits), then its UTF-16 characters.
std::u16string ReadText(IStream& stream);
void WriteText(IStream& stream, std::u16string_view text);

// The version of the document that the stream belongs to. A plain stream counts as the newest.
int32_t DocumentVersion(IStream& stream);

// A class lists the version of its record for each document version from 0 on; the last entry holds
// for all newer ones. -1: the class cannot be stored there.
int16_t SaveVersion(IStream& stream, std::initializer_list<int16_t> versions);

// An object within a stream: its class ID, a 32-bit word, its own bytes. Null is allowed. Objects
// within objects are limited to a depth of 100. One that the document is too old for is refused
// before anything is written.
void SaveObject(IStream& stream, IUnknown* object, bool clearDirty = false);
ComPtr<IUnknown> LoadObject(IStream& stream);

// Where a stream stood before a record. Going back also takes away what was added at its end.
class StreamMark {
public:
    explicit StreamMark(IStream& stream);
    void GoBack() const;

private:
    IStream& stream_;
    uint64_t position_ = 0, size_ = 0;
    bool canGoBack_;
};

// For IPersistStream::Save of what holds other objects: should one of these fail, nothing of the record stays.
template <class Work>
HRESULT SaveWhole(IStream* stream, Work&& work) {
    if (!stream) return E_POINTER;
    const StreamMark before(*stream);
    const HRESULT result = AtBoundary(std::forward<Work>(work));
    if (Failed(result)) before.GoBack();
    return result;
}

// For GetSizeMax: exactly what Save writes into a document of today. It answers failures instead of throwing them.
HRESULT GiveSavedSize(IPersistStream& object, uint64_t* size);

// An object that does not answer the interface is a damaged stream.
template <class I>
ComPtr<I> LoadObject(IStream& stream) {
    const ComPtr<IUnknown> object = LoadObject(stream);
    if (!object) return nullptr;
    auto asked = Query<I>(object);
    if (!asked) throw FailedCall{E_NOINTERFACE};
    return asked;
}

}  // namespace ZEPH

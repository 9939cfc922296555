// For tests: bytes written out by hand, and those that geometries write.

#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "geometry/formats/ShapeBytes.h"
#include "zeph/ComPtr.h"
#include "zeph/Streams.h"

namespace ZEPH {

using ByteList = std::vector<uint8_t>;

// Little-endian, each as wide as its type.
template <class... T>
ByteList Bytes(T... values) {
    // The widths come from the argument types: Bytes(uint8_t{1}, 2.0) gives 1 + 8 = 9 bytes, while
    // a bare 1 is an int and takes four. At least one value is needed, as a fold over + has no
    // result for none.
    ByteList bytes((sizeof values + ...));
    ByteWriter writer(bytes.data());
    (writer.Put(values), ...);
    return bytes;
}

template <class... T>
ByteList BigEndian(T... values) {
    // Swapped first and then written little-endian, the highest byte comes first: uint32_t{1} ends
    // up as 00 00 00 01.
    return Bytes(WithBytesSwapped(values)...);
}

inline ByteList operator+(ByteList first, const ByteList& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// Round brackets make this twenty zero bytes; braces would make it one byte of value 20.
inline const ByteList kSavedNull(20);  // what stands in a stream for no object

inline ByteList ShapeOf(IZEPHShape3& shape, uint32_t exportFlags = 0) {
    int64_t size = 0;
    // Without a buffer the writer only reports the size, which the second call then gets as its
    // exact length.
    EXPECT_EQ(shape.WriteShapeEx(exportFlags, 0, nullptr, &size), S_OK);
    ByteList bytes(static_cast<size_t>(size));
    EXPECT_EQ(shape.WriteShapeEx(exportFlags, size, bytes.data(), &size), S_OK);
    return bytes;
}

// From memory that ends with the bytes, so that reading on would be noticed.
inline HRESULT ReadShapeOf(IZEPHShape3& shape, const ByteList& bytes, size_t length = SIZE_MAX) {
    const ByteList exact(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(std::min(length, bytes.size())));
    int64_t read = 0;
    // The data of an empty vector may be null. When a list is cut to length 0, the pointer of the
    // uncut list is passed, so that the length is tested and not a null pointer.
    const HRESULT result = shape.ReadShapeEx(0, std::ssize(exact), exact.empty() ? bytes.data() : exact.data(), &read);
    if (Failed(result)) { EXPECT_EQ(read, 0); }
    return result;
}

inline ByteList WkbOf(IWkb& geometry) {
    uint32_t size = 0;
    EXPECT_EQ(geometry.QueryWkbSize(&size), S_OK);
    ByteList bytes(size);
    EXPECT_EQ(geometry.WriteWkb(&size, bytes.data()), S_OK);
    return bytes;
}

inline ByteList RecordOf(IPersistStream& object) {
    ComPtr<IStream> stream;
    uint64_t size = 0;
    CreateMemoryStream(stream.Receive());
    EXPECT_EQ(object.Save(stream.Get(), false), S_OK);
    // Moving by nothing tells the position after saving, which is the length of the record as the
    // stream began empty.
    stream->Seek(0, SeekOrigin::Current, &size);
    stream->Seek(0, SeekOrigin::Begin, nullptr);
    ByteList bytes(size);
    stream->Read(bytes.data(), static_cast<uint32_t>(size), nullptr);
    return bytes;
}

inline HRESULT LoadRecord(IPersistStream& object, const ByteList& bytes) {
    ComPtr<IStream> stream;
    CreateMemoryStream(stream.Receive());
    if (!bytes.empty()) stream->Write(bytes.data(), static_cast<uint32_t>(bytes.size()), nullptr);
    // Writing leaves the position at the end, where Load would find nothing to read.
    stream->Seek(0, SeekOrigin::Begin, nullptr);
    return object.Load(stream.Get());
}

}  // namespace ZEPH

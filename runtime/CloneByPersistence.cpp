/*
 * Turns an object into the bytes it saves and bytes into a stream ready for loading.
 */
#include "runtime/CloneByPersistence.h"

namespace ZEPH {

std::vector<std::byte> SavedBytes(IUnknown* object) {
    ComPtr<IStream> stream;
    Check(CreateMemoryStream(stream.Receive()));
    SaveObject(*stream, object);
    uint64_t size;
    // After saving, the position equals the number of bytes written; the stream must be rewound
    // before reading.
    Check(stream->Seek(0, SeekOrigin::Current, &size));
    Check(stream->Seek(0, SeekOrigin::Begin, nullptr));
    return ReadMany<std::byte>(*stream, size);
}

ComPtr<IStream> StreamOf(const std::vector<std::byte>& bytes) {
    ComPtr<IStream> stream;
    Check(CreateMemoryStream(stream.Receive()));
    WriteBytes(*stream, bytes.data(), bytes.size());
    Check(stream->Seek(0, SeekOrigin::Begin, nullptr));
    return stream;
}

}  // namespace ZEPH

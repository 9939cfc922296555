/*
 * Objects pass through a stream in memory on their way to and from a file, so an object that fails
 * to save does not touch the file. Loading first reads the class ID to create an empty object,
 * then lets it read the rest, so both functions must keep to the same order.
 */
#include "spatialref/systems/ObjectFiles.h"

#include "platform/foundation/Persistence.h"
#include "platform/os/Files.h"
#include "zeph/Library.h"

namespace ZEPH {

void SaveObjectToFile(IUnknown* object, const std::filesystem::path& path) {
    const auto persistent = Query<IPersistStream>(object);
    if (!persistent) throw FailedCall{E_FAIL};
    ComPtr<IStream> stream;
    GUID classId;
    Check(CreateMemoryStream(stream.Receive()));
    Check(persistent->GetClassID(&classId));
    Write(*stream, classId);
    Check(persistent->Save(stream.Get(), false));

    // The position after the last write is the size: 16 bytes of class ID and 100 of the object
    // make 116.
    uint64_t size = 0;
    Check(stream->Seek(0, SeekOrigin::Current, &size));
    Check(stream->Seek(0, SeekOrigin::Begin, nullptr));
    std::string content(size, '\0');
    ReadBytes(*stream, content.data(), content.size());
    try {
        ReplaceFile(path, content);
    } catch (const std::system_error& error) { throw FailedCall{ResultOf(error)}; }
}

ComPtr<IUnknown> LoadObjectFromFile(const std::filesystem::path& path) {
    // The limit of 16777216 bytes bounds what is read into memory.
    constexpr size_t kMostBytes = 1 << 24;
    std::string content;
    try {
        content = ReadFile(path, kMostBytes);
    } catch (const std::system_error& error) { throw FailedCall{ResultOf(error)}; }
    ComPtr<IStream> stream;
    Check(CreateMemoryStream(stream.Receive()));
    WriteBytes(*stream, content.data(), content.size());
    Check(stream->Seek(0, SeekOrigin::Begin, nullptr));
    const auto persistent = CreateObject<IPersistStream>(Read<GUID>(*stream));
    if (!persistent) throw FailedCall{E_FAIL};
    Check(persistent->Load(stream.Get()));
    return Query<IUnknown>(persistent);
}

}  // namespace ZEPH

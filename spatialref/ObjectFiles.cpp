/*
 * Collects the class ID and the object's own data in a memory stream and hands the bytes to
 * ReplaceFile at the end, so a failing save throws before the file is touched.
 */
#include "spatialref/ObjectFiles.h"

#include "platform/foundation/Persistence.h"
#include "platform/os/Files.h"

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

    // The position after saving is the length of the content, so it is taken before the rewind.
    uint64_t size = 0;
    Check(stream->Seek(0, SeekOrigin::Current, &size));
    Check(stream->Seek(0, SeekOrigin::Begin, nullptr));
    std::string content(size, '\0');
    ReadBytes(*stream, content.data(), content.size());
    // Turns file errors into the one exception type that callers expect.
    try {
        ReplaceFile(path, content);
    } catch (const std::system_error& error) {
        throw FailedCall{ResultOf(error)};
    }
}

}  // namespace ZEPH

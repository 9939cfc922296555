/*
 * Moves bytes, texts and whole objects to and from a stream, with failures thrown as FailedCall.
 * SaveObject and LoadObject call into the object's own Save and Load, which may come back here for
 * the objects inside it. A count of such nested saves, kept for each thread, lets only the
 * outermost StreamMark undo a failed record.
 */
#include "platform/foundation/Persistence.h"

#include "platform/com/DepthLimit.h"
#include "platform/com/ErrorWords.h"
#include "zeph/Library.h"
#include "zeph/Xml.h"

namespace ZEPH {

size_t ReadUpTo(IStream& stream, void* bytes, size_t size) {
    size_t done = 0;
    while (done < size) {
        // The stream counts in 32 bits, so larger sizes go in parts of at most 1 GiB.
        const auto part = static_cast<uint32_t>(std::min<size_t>(size - done, 1u << 30));
        uint32_t read = 0;
        Check(stream.Read(static_cast<char*>(bytes) + done, part, &read));
        // A count above what was asked for would carry done past the buffer's size, so it ends the
        // reading as 0 does.
        if (read == 0 || read > part) break;
        done += read;
    }
    return done;
}

void ThrowStreamEnded() {
    PostWords(u"The stream has ended early.");
    throw FailedCall{E_FAIL};
}

void ReadBytes(IStream& stream, void* bytes, size_t size) {
    if (ReadUpTo(stream, bytes, size) < size) ThrowStreamEnded();
}

void WriteBytes(IStream& stream, const void* bytes, size_t size) {
    size_t done = 0;
    while (done < size) {
        const auto part = static_cast<uint32_t>(std::min<size_t>(size - done, 1u << 30));
        uint32_t written = 0;
        Check(stream.Write(static_cast<const char*>(bytes) + done, part, &written));
        // Without this, a stream that takes nothing and reports success would keep the loop
        // running for ever.
        if (written == 0 || written > part) throw FailedCall{E_FAIL};
        done += written;
    }
}

std::u16string ReadText(IStream& stream) {
    const auto bytes = Read<uint32_t>(stream);
    // The length counts bytes: 6 stands for three characters, and an odd number cannot be a text.
    if (bytes % sizeof(char16_t)) throw FailedCall{E_FAIL};
    const auto text = ReadMany<char16_t>(stream, bytes / sizeof(char16_t));
    return {text.begin(), text.end()};
}

void WriteText(IStream& stream, std::u16string_view text) {
    const size_t bytes = text.size() * sizeof(char16_t);
    // Checked before the length goes out, so a text that is too long leaves the stream untouched.
    if (bytes > INT32_MAX) throw FailedCall{E_FAIL};
    Write(stream, static_cast<uint32_t>(bytes));
    WriteBytes(stream, text.data(), bytes);
}

int32_t DocumentVersion(IStream& stream) {
    int32_t version = INT32_MAX;
    if (const auto document = Query<IDocumentVersion>(&stream)) Check(document->GetVersion(&version));
    return version;
}

int16_t SaveVersion(IStream& stream, std::initializer_list<int16_t> versions) {
    const auto last = static_cast<int32_t>(versions.size()) - 1;
    // With versions {1, 2, 5}, document 1 gives 2 and document 7 gives 5, as does a plain stream
    // with its INT32_MAX. The list must not be empty, or clamp would get an upper bound of -1.
    return versions.begin()[std::clamp(DocumentVersion(stream), 0, last)];
}

// In a document too old for it an object writes nothing, and readers would take what follows for its record.
template <class I>
static bool IsTooOldFor(IUnknown& object, int32_t documentVersion) {
    const auto support = Query<I>(&object);
    VARIANT_BOOL isSupported = VARIANT_TRUE;
    // An object without the interface sets no limits and counts as supported.
    if (support) Check(support->IsSupportedAtVersion(documentVersion, &isSupported));
    return isSupported == VARIANT_FALSE;
}

// How many objects are being saved within others. The outermost takes back what fails, for all of them.
static constinit thread_local int inner = 0;

void SaveObject(IStream& stream, IUnknown* object, bool clearDirty) {
    const DepthLimit within;  // an object may hold itself
    GUID classId{};
    ComPtr<IPersistStream> persistent;
    if (object) {
        persistent = Query<IPersistStream>(object);
        if (!persistent) throw FailedCall{E_NOINTERFACE};
        const int32_t document = DocumentVersion(stream);
        if (IsTooOldFor<IDocumentVersionSupport>(*object, document) ||
            IsTooOldFor<IDocumentVersionSupportGEN>(*object, document)) {
            throw FailedCall{E_FAIL};
        }
        Check(persistent->GetClassID(&classId));
    }
    // For null the ID is still all zeros, which LoadObject reads back as null.
    Write(stream, classId);
    Write(stream, uint32_t{0});
    if (!persistent) return;
    ++inner;
    const HRESULT result = persistent->Save(&stream, clearDirty);
    // Lowered before Check can throw, or later marks on this thread would take themselves for
    // nested ones.
    --inner;
    Check(result);
}

StreamMark::StreamMark(IStream& stream) : stream_(stream) {
    constexpr uint32_t kWithoutName = 1;
    StreamStatus status{};
    // A nested mark never goes back; neither does one whose stream cannot tell its position or
    // size.
    canGoBack_ = inner == 0 && Succeeded(stream.Seek(0, SeekOrigin::Current, &position_)) &&
                 Succeeded(stream.Stat(&status, kWithoutName));
    size_ = status.size;
}

void StreamMark::GoBack() const {
    // The size is put back only once the position is, so a failed seek cuts nothing off.
    if (canGoBack_ && Succeeded(stream_.Seek(static_cast<int64_t>(position_), SeekOrigin::Begin, nullptr))) {
        stream_.SetSize(size_);
    }
}

HRESULT GiveSavedSize(IPersistStream& object, uint64_t* size) {
    if (!size) return E_POINTER;
    return AtBoundary([&] {
        ComPtr<IStream> stream;
        Check(CreateMemoryStream(stream.Receive()));
        // A real save into memory, whose end position is the size. Passing false keeps the object
        // marked as changed.
        Check(object.Save(stream.Get(), false));
        return stream->Seek(0, SeekOrigin::Current, size);
    });
}

ComPtr<IUnknown> LoadObject(IStream& stream) {
    // Also stops a damaged stream that nests objects without end.
    const DepthLimit within;
    const auto classId = Read<GUID>(stream);
    Read<uint32_t>(stream);
    if (classId == GUID{}) return nullptr;

    ComPtr<IPersistStream> object;
    Check(CoCreateInstance(classId, nullptr, IPersistStream::Id, reinterpret_cast<void**>(object.Receive())));
    const HRESULT loaded = object->Load(&stream);
    Check(loaded);
    // S_FALSE is a success code and passes Check, but after a class ID a record must follow.
    if (loaded == S_FALSE) ThrowStreamEnded();  // geometries take a clean end for an empty one
    return ComPtr<IUnknown>(object);
}

}  // namespace ZEPH

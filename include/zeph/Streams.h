// Streams of bytes, and objects that live in them.

#pragma once

#include <cstdint>

#include "zeph/Types.h"

namespace ZEPH {

struct ISequentialStream : Interface<ISequentialStream> {
    static constexpr GUID Id = Uuid("0C733A30-2A1C-11CE-ADE5-00AA0044773D");

    // At the end, fewer bytes than asked for (S_OK) or none (S_FALSE).
    virtual HRESULT Read(void* bytes, uint32_t size, uint32_t* read) = 0;
    virtual HRESULT Write(const void* bytes, uint32_t size, uint32_t* written) = 0;
};

enum class SeekOrigin : uint32_t { Begin, Current, End };

struct StreamStatus {
    char16_t* name;  // released with CoTaskMemFree; null unless asked for
    uint32_t kind;   // 2: a stream
    uint64_t size;
    uint64_t modified, created, accessed;
    uint32_t mode, locksSupported;
    GUID classId;
    uint32_t stateBits, reserved;
};

struct IStream : Interface<IStream, ISequentialStream> {
    static constexpr GUID Id = Uuid("0000000C-0000-0000-C000-000000000046");

    virtual HRESULT Seek(int64_t offset, SeekOrigin origin, uint64_t* position) = 0;
    virtual HRESULT SetSize(uint64_t size) = 0;
    virtual HRESULT CopyTo(IStream* target, uint64_t size, uint64_t* read, uint64_t* written) = 0;
    virtual HRESULT Commit(uint32_t flags) = 0;
    virtual HRESULT Revert() = 0;
    virtual HRESULT LockRegion(uint64_t offset, uint64_t size, uint32_t kind) = 0;
    virtual HRESULT UnlockRegion(uint64_t offset, uint64_t size, uint32_t kind) = 0;
    virtual HRESULT Stat(StreamStatus* status, uint32_t flags) = 0;
    virtual HRESULT Clone(IStream** stream) = 0;
};

struct IPersist : Interface<IPersist> {
    static constexpr GUID Id = Uuid("0000010C-0000-0000-C000-000000000046");

    virtual HRESULT GetClassID(GUID* classId) = 0;
};

struct IPersistStream : Interface<IPersistStream, IPersist> {
    static constexpr GUID Id = Uuid("00000109-0000-0000-C000-000000000046");

    virtual HRESULT IsDirty() = 0;
    virtual HRESULT Load(IStream* stream) = 0;  // of a stream that has ended, geometries become empty: S_FALSE
    virtual HRESULT Save(IStream* stream, int32_t clearDirty) = 0;  // without the class: write GetClassID before it
    virtual HRESULT GetSizeMax(uint64_t* size) = 0;
};

// The version of a stream's document, by which objects choose their form. Into old ones some write nothing (ask
// IDocumentVersionSupport), and spatial references below 2 no grid. Without this interface a stream has the newest.
struct IDocumentVersion : Interface<IDocumentVersion> {
    static constexpr GUID Id = Uuid("8ED71EDD-4F35-550E-B8B4-23968C7678F0");

    virtual HRESULT GetVersion(int32_t* version) = 0;  // 100 and above are the newest, as at first
    virtual HRESULT PutVersion(int32_t version) = 0;
};

extern "C" {
// A growing stream in memory.
ZEPH_API HRESULT CreateMemoryStream(IStream** stream);
// A stream over a file, named in UTF-8. `mode`: "r" reads, "w" makes the file new, "x" makes it and fails
// when it exists.
ZEPH_API HRESULT CreateFileStream(const char* path, const char* mode, IStream** stream);
}

}  // namespace ZEPH

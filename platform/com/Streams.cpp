/*
 * Serves bytes held in memory or in a file as streams, through one class for both. The two
 * exported functions pick the storage and wrap it in a ByteStream, which keeps a position and a
 * document version and reaches the bytes through ReadAt, WriteAt, Size and Resize. Clones hold the
 * same storage by shared_ptr, so a write or a new size made through one is seen by the others,
 * while position and version belong to each stream alone. Work on the bytes runs inside OnBytes,
 * so that a failure of the system comes out as an HRESULT.
 */
#include <fcntl.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/com/Boundary.h"
#include "platform/com/Give.h"
#include "platform/com/PlainObject.h"
#include "platform/os/Files.h"
#include "zeph/Streams.h"

namespace ZEPH {

namespace {

// The version of a stream that has been told none; no int32_t is higher.
constexpr int32_t kNewestDocument = INT32_MAX;

// Bytes in memory, which answer to the same calls as those of a File.
class MemoryBytes {
public:
    // Returns how many bytes it could give: with 4 bytes held, a read of 2 at position 3 gives 1.
    size_t ReadAt(uint64_t position, void* bytes, size_t size) const {
        // A position behind the end has to leave here, or the subtraction below would wrap to a
        // huge count.
        if (position >= bytes_.size() || size == 0) return 0;
        const size_t there = std::min<size_t>(size, bytes_.size() - position);
        std::memcpy(bytes, bytes_.data() + position, there);
        return there;
    }
    void WriteAt(uint64_t position, const void* bytes, size_t size) {
        if (size == 0) return;
        // Grows but never shrinks, so a write in the middle keeps what follows it. One byte
        // written at position 3 of 2 bytes makes the size 4, and resize puts a zero in the gap.
        if (position + size > bytes_.size()) Resize(position + size);
        std::memcpy(bytes_.data() + position, bytes, size);
    }
    uint64_t Size() const { return bytes_.size(); }
    void Resize(uint64_t size) {
        // Tested beforehand, as resize would throw a length_error instead, and a size_t of 32 bits
        // would first cut the size down.
        if (size > bytes_.max_size()) throw std::bad_alloc();
        bytes_.resize(size);
    }

private:
    std::vector<char> bytes_;
};

// The boundary for work on bytes, which tells what the system said of a file.
template <class Work>
HRESULT OnBytes(Work&& work) {
    return AtBoundary([&] {
        // This catch must lie inside AtBoundary, so that a system_error gets its result from
        // ResultOf before the outer boundary sees it.
        try {
            return work();
        } catch (const std::system_error& error) { return ResultOf(error); }
    });
}

template <class Bytes>
class ByteStream final : public PlainObject<ByteStream<Bytes>, IStream, IDocumentVersion> {
public:
    explicit ByteStream(std::shared_ptr<Bytes> bytes, uint64_t position = 0, int32_t version = kNewestDocument)
        : bytes_(std::move(bytes)), position_(position), version_(version) {}

    HRESULT Read(void* bytes, uint32_t size, uint32_t* read) override {
        // Set before anything can fail, so that the caller finds 0 with every error.
        if (read) *read = 0;
        if (!bytes && size) return E_POINTER;
        return OnBytes([&] {
            const size_t moved = bytes_->ReadAt(position_, bytes, size);
            position_ += moved;
            if (read) *read = static_cast<uint32_t>(moved);
            // S_FALSE needs a read that asked for something and got nothing; a short read, or one
            // of zero bytes, is S_OK.
            return moved == 0 && size ? S_FALSE : S_OK;
        });
    }

    HRESULT Write(const void* bytes, uint32_t size, uint32_t* written) override {
        if (written) *written = 0;
        if (!bytes && size) return E_POINTER;
        return OnBytes([&] {
            bytes_->WriteAt(position_, bytes, size);
            // Reached only if WriteAt did not throw, so a failed write leaves the position where
            // it was.
            position_ += size;
            if (written) *written = size;
            return S_OK;
        });
    }

    // Also beyond the end: writing there fills the gap with zeros.
    HRESULT Seek(int64_t offset, SeekOrigin origin, uint64_t* position) override {
        if (origin > SeekOrigin::End) return E_INVALIDARG;
        return OnBytes([&] {
            // Unsigned sums wrap without undefined behaviour. At position 4 an offset of -1 gives
            // 3, while -5 gives 2^64 - 1, which the range test refuses.
            uint64_t target = static_cast<uint64_t>(offset);
            if (origin != SeekOrigin::Begin) target += origin == SeekOrigin::Current ? position_ : bytes_->Size();
            if (target > INT64_MAX) return E_INVALIDARG;  // before the start, or beyond what a file can hold
            position_ = target;
            if (position) *position = target;
            return S_OK;
        });
    }

    HRESULT SetSize(uint64_t size) override {
        return OnBytes([&] {
            bytes_->Resize(size);
            return S_OK;
        });
    }

    HRESULT CopyTo(IStream* target, uint64_t size, uint64_t* read, uint64_t* written) override {
        if (read) *read = 0;
        if (written) *written = 0;
        if (!target) return E_POINTER;
        return OnBytes([&] {
            // The target may write to the same bytes, and so move the end away.
            const uint64_t end = bytes_->Size();
            char block[16384];
            // UINT64_MAX as size thus means all that is left. The inner min turns a position
            // beyond the end into a count of 0 rather than a wrapped difference.
            for (uint64_t left = std::min(size, end - std::min(position_, end)); left > 0;) {
                uint32_t taken = 0, given = 0;
                Check(Read(block, static_cast<uint32_t>(std::min<uint64_t>(left, sizeof block)), &taken));
                // The bytes may have become fewer since the end was taken; without this the loop
                // would go on forever.
                if (taken == 0) break;
                if (read) *read += taken;
                const HRESULT writing = target->Write(block, taken, &given);
                // Counted before the result is checked, so the caller learns what arrived even if
                // the write failed.
                if (written) *written += given;
                Check(writing);
                if (given != taken) return E_FAIL;
                left -= taken;
            }
            return S_OK;
        });
    }

    // This class holds no writes back, so there is nothing left to commit.
    HRESULT Commit(uint32_t) override { return S_OK; }
    HRESULT Revert() override { return S_OK; }
    HRESULT LockRegion(uint64_t, uint64_t, uint32_t) override { return E_NOTIMPL; }
    HRESULT UnlockRegion(uint64_t, uint64_t, uint32_t) override { return E_NOTIMPL; }

    HRESULT Stat(StreamStatus* status, uint32_t) override {
        if (!status) return E_POINTER;
        *status = {};
        status->kind = 2;
        return OnBytes([&] { return Give(&status->size, bytes_->Size()); });
    }

    // The clone shares the bytes and has a position of its own.
    HRESULT Clone(IStream** stream) override {
        if (!stream) return E_POINTER;
        *stream = new (std::nothrow) ByteStream(bytes_, position_, version_);
        // No boundary surrounds this call, hence the new that gives null instead of throwing.
        return *stream ? S_OK : E_OUTOFMEMORY;
    }

    HRESULT GetVersion(int32_t* version) override { return Give(version, version_); }
    HRESULT PutVersion(int32_t version) override {
        version_ = version;
        return S_OK;
    }

private:
    std::shared_ptr<Bytes> bytes_;
    // Seek keeps it at or below INT64_MAX, but it may lie beyond the end.
    uint64_t position_;
    int32_t version_;
};

}  // namespace

extern "C" {

HRESULT CreateMemoryStream(IStream** stream) {
    if (!stream) return E_POINTER;
    *stream = nullptr;
    return AtBoundary([&] { return Give(stream, new ByteStream(std::make_shared<MemoryBytes>())); });
}

HRESULT CreateFileStream(const char* path, const char* mode, IStream** stream) {
    if (!stream) return E_POINTER;
    *stream = nullptr;
    if (!path || !mode) return E_POINTER;
    static constexpr struct {
        std::string_view name;
        int flags;
    } kModes[] = {
        {"r", O_RDONLY},
        {"w", O_RDWR | O_CREAT | O_TRUNC},
        {"x", O_RDWR | O_CREAT | O_EXCL},
    };
    for (const auto& [name, flags] : kModes) {
        // The whole mode must match, so "rb" is refused like any unknown word.
        if (name != mode) continue;
        return OnBytes([&] { return Give(stream, new ByteStream(std::make_shared<File>(path, flags))); });
    }
    return E_INVALIDARG;
}

}  // extern "C"

}  // namespace ZEPH

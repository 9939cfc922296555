#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/com/PlainObject.h"
#include "platform/os/Files.h"
#include "zeph/Automation.h"
#include "zeph/ComPtr.h"
#include "zeph/Streams.h"

namespace ZEPH {

namespace {

constexpr int32_t kNewestDocument = INT32_MAX;

// Where the two kinds of streams keep their bytes. Both answer how many they moved, or -1.
class MemoryBytes {
public:
    int64_t ReadAt(uint64_t position, void* bytes, uint32_t size) const {
        if (position >= bytes_.size()) return 0;
        const size_t there = std::min<size_t>(size, bytes_.size() - position);
        std::memcpy(bytes, bytes_.data() + position, there);
        return static_cast<int64_t>(there);
    }
    int64_t WriteAt(uint64_t position, const void* bytes, uint32_t size) {
        if (position > SIZE_MAX / 4) return -1;
        if (position + size > bytes_.size()) bytes_.resize(position + size);
        if (size) std::memcpy(bytes_.data() + position, bytes, size);
        return size;
    }
    uint64_t Size() const { return bytes_.size(); }
    bool Resize(uint64_t size) { return size <= SIZE_MAX / 4 && (bytes_.resize(size), true); }

private:
    std::vector<char> bytes_;
};

class FileBytes {
public:
    explicit FileBytes(int file) : file_(file) {}
    FileBytes(const FileBytes&) = delete;
    ~FileBytes() { close(file_); }

    int64_t ReadAt(uint64_t position, void* bytes, uint32_t size) const {
        uint32_t done = 0;
        while (done < size) {
            const ssize_t moved = pread(file_, static_cast<char*>(bytes) + done, size - done, static_cast<off_t>(position + done));
            if (moved < 0 && errno == EINTR) continue;
            if (moved < 0) return -1;
            if (moved == 0) break;
            done += static_cast<uint32_t>(moved);
        }
        return done;
    }
    int64_t WriteAt(uint64_t position, const void* bytes, uint32_t size) {
        uint32_t done = 0;
        while (done < size) {
            const ssize_t moved = pwrite(file_, static_cast<const char*>(bytes) + done, size - done, static_cast<off_t>(position + done));
            if (moved < 0 && errno == EINTR) continue;
            if (moved <= 0) return -1;
            done += static_cast<uint32_t>(moved);
        }
        return done;
    }
    uint64_t Size() const {
        struct stat status;
        return fstat(file_, &status) == 0 ? static_cast<uint64_t>(status.st_size) : 0;
    }
    bool Resize(uint64_t size) { return ftruncate(file_, static_cast<off_t>(size)) == 0; }

private:
    int file_;
};

template <class Bytes>
class ByteStream final : public PlainObject<ByteStream<Bytes>, IStream, IDocumentVersion> {
public:
    explicit ByteStream(std::shared_ptr<Bytes> bytes, uint64_t position = 0, int32_t version = kNewestDocument)
        : bytes_(std::move(bytes)), position_(position), version_(version) {}

    HRESULT Read(void* bytes, uint32_t size, uint32_t* read) override {
        if (read) *read = 0;
        if (!bytes && size) return E_POINTER;
        const int64_t moved = bytes_->ReadAt(position_, bytes, size);
        if (moved < 0) return E_FAIL;
        position_ += static_cast<uint64_t>(moved);
        if (read) *read = static_cast<uint32_t>(moved);
        return moved == 0 && size ? S_FALSE : S_OK;
    }

    HRESULT Write(const void* bytes, uint32_t size, uint32_t* written) override {
        if (written) *written = 0;
        if (!bytes && size) return E_POINTER;
        try {
            const int64_t moved = bytes_->WriteAt(position_, bytes, size);
            if (moved < 0) return E_FAIL;
            position_ += static_cast<uint64_t>(moved);
            if (written) *written = static_cast<uint32_t>(moved);
            return S_OK;
        } catch (const std::bad_alloc&) {
            return E_OUTOFMEMORY;
        }
    }

    HRESULT Seek(int64_t offset, SeekOrigin origin, uint64_t* position) override {
        const uint64_t from = origin == SeekOrigin::Begin ? 0 : origin == SeekOrigin::Current ? position_ : bytes_->Size();
        const uint64_t target = from + static_cast<uint64_t>(offset);
        if (offset < 0 ? target > from : target < from) return E_INVALIDARG;
        position_ = target;
        if (position) *position = target;
        return S_OK;
    }

    HRESULT SetSize(uint64_t size) override {
        try {
            return bytes_->Resize(size) ? S_OK : E_FAIL;
        } catch (const std::bad_alloc&) {
            return E_OUTOFMEMORY;
        }
    }

    HRESULT CopyTo(IStream* target, uint64_t size, uint64_t* read, uint64_t* written) override {
        if (!target) return E_POINTER;
        if (read) *read = 0;
        if (written) *written = 0;
        // The target may write to the same bytes, and so move the end away.
        const uint64_t end = bytes_->Size();
        size = std::min(size, end - std::min(position_, end));
        char block[16384];
        while (size) {
            uint32_t taken = 0, given = 0;
            const HRESULT reading = Read(block, static_cast<uint32_t>(std::min<uint64_t>(size, sizeof block)), &taken);
            if (Failed(reading)) return reading;
            if (!taken) break;
            if (read) *read += taken;
            const HRESULT writing = target->Write(block, taken, &given);
            if (written) *written += given;
            if (Failed(writing)) return writing;
            if (given != taken) return E_FAIL;
            size -= taken;
        }
        return S_OK;
    }

    HRESULT Commit(uint32_t) override { return S_OK; }
    HRESULT Revert() override { return S_OK; }
    HRESULT LockRegion(uint64_t, uint64_t, uint32_t) override { return E_NOTIMPL; }
    HRESULT UnlockRegion(uint64_t, uint64_t, uint32_t) override { return E_NOTIMPL; }

    HRESULT Stat(StreamStatus* status, uint32_t) override {
        if (!status) return E_POINTER;
        *status = {};
        status->kind = 2;
        status->size = bytes_->Size();
        return S_OK;
    }

    // The clone shares the bytes and has a position of its own.
    HRESULT Clone(IStream** stream) override {
        if (!stream) return E_POINTER;
        *stream = new (std::nothrow) ByteStream(bytes_, position_, version_);
        return *stream ? S_OK : E_OUTOFMEMORY;
    }

    HRESULT GetVersion(int32_t* version) override {
        if (!version) return E_POINTER;
        *version = version_;
        return S_OK;
    }
    HRESULT PutVersion(int32_t version) override {
        version_ = version;
        return S_OK;
    }

private:
    std::shared_ptr<Bytes> bytes_;
    uint64_t position_;
    int32_t version_;
};

}  // namespace

extern "C" {

HRESULT CreateMemoryStream(IStream** stream) {
    if (!stream) return E_POINTER;
    *stream = nullptr;
    try {
        *stream = new ByteStream<MemoryBytes>(std::make_shared<MemoryBytes>());
        return S_OK;
    } catch (const std::bad_alloc&) {
        return E_OUTOFMEMORY;
    }
}

HRESULT CreateFileStream(const char* path, const char* mode, IStream** stream) {
    if (!path || !mode || !stream) return E_POINTER;
    *stream = nullptr;
    const std::string_view how = mode;
    const int flags = how == "r" ? O_RDONLY : how == "w" ? O_RDWR | O_CREAT | O_TRUNC : how == "x" ? O_RDWR | O_CREAT | O_EXCL : -1;
    if (flags < 0) return E_INVALIDARG;
    const int file = open(path, flags | O_CLOEXEC, 0666);
    if (file < 0) return ResultOf(std::error_code(errno, std::generic_category()));
    std::shared_ptr<FileBytes> bytes;
    try {
        bytes = std::make_shared<FileBytes>(file);
        *stream = new ByteStream<FileBytes>(bytes);
        return S_OK;
    } catch (const std::bad_alloc&) {
        if (!bytes) close(file);
        return E_OUTOFMEMORY;
    }
}

}  // extern "C"

}  // namespace ZEPH

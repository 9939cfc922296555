#include "platform/os/Files.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>

namespace ZEPH {

namespace {

[[noreturn]] void Fail(int error = errno) { throw std::system_error(error, std::generic_category()); }

class File {
public:
    explicit File(int descriptor) : descriptor_(descriptor) {
        if (descriptor < 0) Fail();
    }
    File(const File&) = delete;
    ~File() { close(descriptor_); }

    int Get() const { return descriptor_; }

private:
    int descriptor_;
};

}  // namespace

std::string ReadFile(const std::filesystem::path& path, size_t mostBytes) {
    const File file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    std::string content;
    char block[4096];
    for (;;) {
        const ssize_t size = read(file.Get(), block, sizeof block);
        if (size < 0 && errno == EINTR) continue;
        if (size < 0) Fail();
        if (size == 0) return content;
        content.append(block, static_cast<size_t>(size));
        if (content.size() > mostBytes) Fail(EFBIG);
    }
}

HRESULT ResultOf(const std::error_code& error) {
    switch (error.value()) {
    case ENOENT: case ENOTDIR: return Result(0x80070002);
    case EACCES: case EPERM: case EROFS: case EISDIR: return Result(0x80070005);
    case ENOSPC: case EDQUOT: return Result(0x80070070);
    default: return E_FAIL;
    }
}

void ReplaceFile(const std::filesystem::path& path, std::string_view content) {
    static std::atomic<unsigned> count{0};
    const std::string aside = path.string() + '.' + std::to_string(getpid()) + '-' + std::to_string(++count);
    const File file(open(aside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
    try {
        while (!content.empty()) {
            const ssize_t size = write(file.Get(), content.data(), content.size());
            if (size < 0 && errno == EINTR) continue;
            if (size < 0) Fail();
            content.remove_prefix(static_cast<size_t>(size));
        }
        std::filesystem::rename(aside, path);
    } catch (...) {
        unlink(aside.c_str());
        throw;
    }
}

}  // namespace ZEPH

/*
 * Wraps the system's file calls so that their failures are thrown with the errno they left. Calls
 * on an open file go through Completed, which repeats them after a signal and hands other failures
 * to Fail. File owns one descriptor, and ReadFile and ReplaceFile are built on it. IsOwnFile does
 * not throw but answers false.
 */
#include "platform/os/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <optional>

namespace ZEPH {

// Looks at the number alone and not at its category, so the error must carry an errno value. What
// is not listed, such as EFBIG from ReadFile, becomes E_FAIL.
HRESULT ResultOf(const std::error_code& error) {
    switch (error.value()) {
        case ENOENT:
        case ENOTDIR: return Result(0x80070002);
        case EACCES:
        case EPERM:
        case EROFS:
        case EISDIR:
        case EBADF: return E_ACCESSDENIED;
        case EEXIST: return Result(0x80070050);
        case ENOSPC:
        case EDQUOT: return Result(0x80070070);
        default: return E_FAIL;
    }
}

[[noreturn]] static void Fail(int error) { throw std::system_error(error, std::generic_category()); }

// A call of the system, made again when a signal has broken it off.
template <class Call>
static auto Completed(Call&& call) {
    for (;;) {
        const auto result = call();
        if (result >= 0) return result;
        if (errno != EINTR) Fail(errno);
    }
}

// When open fails, the constructor throws and no destructor runs, so there is never an invalid
// descriptor to close.
File::File(const std::filesystem::path& path, int flags)
    : descriptor_(Completed([&] { return open(path.c_str(), flags | O_CLOEXEC, 0666); })) {}

// Not repeated after a signal: Linux has released the descriptor even then, and a second close
// could hit one that another thread has just opened.
File::~File() { close(descriptor_); }

size_t File::ReadAt(uint64_t position, void* bytes, size_t size) const {
    // The system may move fewer bytes than asked for. Reading 4096 bytes at 8192 from a file of
    // 10000 gives 1808, then 0, which means the end.
    size_t done = 0;
    while (done < size) {
        const ssize_t moved = Completed(
            [&] { return pread(descriptor_, static_cast<char*>(bytes) + done, size - done, position + done); });
        if (moved == 0) break;
        done += moved;
    }
    return done;
}

void File::WriteAt(uint64_t position, const void* bytes, size_t size) {
    for (size_t done = 0; done < size;) {
        const ssize_t moved = Completed(
            [&] { return pwrite(descriptor_, static_cast<const char*>(bytes) + done, size - done, position + done); });
        // Without this, a write that moves nothing would be tried for ever.
        if (moved == 0) Fail(ENOSPC);
        done += moved;
    }
}

uint64_t File::Size() const {
    struct stat status;
    Completed([&] { return fstat(descriptor_, &status); });
    return status.st_size;
}

void File::Resize(uint64_t size) {
    Completed([&] { return ftruncate(descriptor_, size); });
}
void File::Flush() {
    Completed([&] { return fsync(descriptor_); });
}

bool IsOwnFile(const std::filesystem::path& path) {
    struct stat file {};
    return lstat(path.c_str(), &file) == 0 && S_ISREG(file.st_mode) && file.st_uid == geteuid();
}

std::string ReadFile(const std::filesystem::path& path, size_t mostBytes) {
    const File file(path, O_RDONLY);
    std::string content;
    char block[4096];
    while (const size_t size = file.ReadAt(content.size(), block, sizeof block)) {
        content.append(block, size);
        // Checked after each block, so at most one block too many is held. Exactly `mostBytes` is
        // still allowed.
        if (content.size() > mostBytes) Fail(EFBIG);
    }
    return content;
}

void ReplaceFile(const std::filesystem::path& path, std::string_view content) {
    static std::atomic<unsigned> count{0};
    std::filesystem::path aside;
    std::optional<File> file;
    while (!file) {
        // In the same folder, so that the rename stays within one file system.
        aside = path.string() + '.' + std::to_string(getpid()) + '-' + std::to_string(++count);
        try {
            file.emplace(aside, O_WRONLY | O_CREAT | O_EXCL);
        } catch (const std::system_error& failure) {
            // Another machine's process may have the same number, or one that died may have left its file.
            if (failure.code().value() != EEXIST) throw;
        }
    }
    try {
        // Who may read the old file may read the new one, and nobody else.
        std::error_code none;
        const auto old = std::filesystem::status(path, none);
        // Before any content is written, so that it never lies there with wider rights.
        if (is_regular_file(old)) permissions(aside, old.permissions());
        file->WriteAt(0, content.data(), content.size());
        // Before the rename, or a crash could leave the new name with incomplete content.
        file->Flush();
        std::filesystem::rename(aside, path);
    } catch (...) {
        unlink(aside.c_str());
        throw;
    }
}

}  // namespace ZEPH

// Files. Whatever fails here throws std::system_error with what the system said.

#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <system_error>

#include "zeph/Types.h"

namespace ZEPH {

// The result by which callers know the failure.
HRESULT ResultOf(const std::error_code& error);
inline HRESULT ResultOf(const std::system_error& error) { return ResultOf(error.code()); }

// Open as long as it lives.
class File {
public:
    File(const std::filesystem::path& path, int flags);  // the flags of open()
    File(const File&) = delete;
    ~File();

    size_t ReadAt(uint64_t position, void* bytes, size_t size) const;  // fewer only at the end
    void WriteAt(uint64_t position, const void* bytes, size_t size);
    uint64_t Size() const;
    void Resize(uint64_t size);
    void Flush();  // waits until the disk has all of it

private:
    int descriptor_;
};

// Whether it is a plain file that belongs to the process's own user, and no link: others cannot have put it there.
bool IsOwnFile(const std::filesystem::path& path);

// `mostBytes` guards against files that are none of those expected: what is larger fails as too large.
std::string ReadFile(const std::filesystem::path& path, size_t mostBytes);

// Puts a new file into the place of the old one, which stays whole until then.
void ReplaceFile(const std::filesystem::path& path, std::string_view content);

}  // namespace ZEPH

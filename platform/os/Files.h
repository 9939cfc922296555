// Whole files, small ones.

#pragma once

#include <cstddef>
#include <filesystem>
#include <string>
#include <string_view>
#include <system_error>

#include "zeph/Types.h"

namespace ZEPH {

// Both throw std::system_error with what the system said.

// `mostBytes` guards against files that are none of those expected: what is larger fails as too large.
std::string ReadFile(const std::filesystem::path& path, size_t mostBytes);

// The result by which callers know the failure.
HRESULT ResultOf(const std::error_code& error);
inline HRESULT ResultOf(const std::system_error& error) { return ResultOf(error.code()); }

// Puts a new file into the place of the old one, which stays whole until then.
void ReplaceFile(const std::filesystem::path& path, std::string_view content);

}  // namespace ZEPH

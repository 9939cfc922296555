// The MD5 digest (RFC 1321), by which files are told apart. It is no protection against somebody who wants two files to
// have the same one.

#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace ZEPH {

std::array<uint8_t, 16> Md5(std::span<const uint8_t> bytes);

}  // namespace ZEPH

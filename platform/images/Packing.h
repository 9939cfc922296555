// Bytes made smaller without loss, by zlib.

#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace ZEPH::images {

std::vector<uint8_t> Pack(std::span<const uint8_t> bytes);

// Throws FailedCall unless exactly `size` bytes come out. No memory is taken for a size that the packed ones cannot hold.
std::vector<uint8_t> Unpack(std::span<const uint8_t> packed, size_t size);

}  // namespace ZEPH::images

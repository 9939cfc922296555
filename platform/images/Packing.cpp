/*
 * Packs bytes with zlib and unpacks them. The packed form does not tell the original size, so it
 * has to be kept beside it for Unpack.
 */
#include "platform/images/Packing.h"

#include <zlib.h>

#include <new>

#include "platform/com/Boundary.h"

namespace ZEPH::images {

std::vector<uint8_t> Pack(std::span<const uint8_t> bytes) {
    std::vector<uint8_t> packed(compressBound(bytes.size()));
    // Goes in as the room there is and comes out as the length used.
    uLongf size = packed.size();
    if (compress(packed.data(), &size, bytes.data(), bytes.size()) != Z_OK) throw std::bad_alloc();
    packed.resize(size);
    return packed;
}

std::vector<uint8_t> Unpack(std::span<const uint8_t> packed, size_t size) {
    constexpr size_t kMostGrowth = 1100;  // the format reaches no more than 1032
    // For 10 packed bytes, sizes from 12100 on are refused.
    if (size / kMostGrowth > packed.size()) throw FailedCall{E_INVALIDARG};
    std::vector<uint8_t> bytes(size);
    uLongf written = size;
    const int result = uncompress(bytes.data(), &written, packed.data(), packed.size());
    if (result == Z_MEM_ERROR) throw std::bad_alloc();
    if (result != Z_OK || written != size) throw FailedCall{E_INVALIDARG};
    return bytes;
}

}  // namespace ZEPH::images

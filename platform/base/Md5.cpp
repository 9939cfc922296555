/*
 * Digests bytes that all lie in memory. Md5 sends full blocks to AddBlock straight from the input,
 * then pads the remainder in a buffer of its own and sends that. The four state words carry over
 * from block to block, so the order counts. Words are copied as they lie in memory, the standard's
 * order on little-endian processors.
 */
#include "platform/base/Md5.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace ZEPH {

static constexpr size_t kBlockBytes = 64;

// The standard takes its constants from the sines of 1 to 64.
static const std::array<uint32_t, 64> kSines = [] {
    std::array<uint32_t, 64> sines;
    for (size_t i = 0; i < sines.size(); ++i) {
        // The conversion drops the fraction: for i = 0, sin(1) * 2^32 gives 0xD76AA478.
        sines[i] = static_cast<uint32_t>(std::abs(std::sin(static_cast<double>(i + 1))) * 0x1p32);
    }
    return sines;
}();

using State = std::array<uint32_t, 4>;

static void AddBlock(State& state, const uint8_t* block) {
    static constexpr int kTurns[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
    uint32_t words[16];
    std::memcpy(words, block, sizeof words);
    auto [a, b, c, d] = state;
    for (uint32_t i = 0; i < 64; ++i) {
        uint32_t mixed = 0, word = 0;
        switch (i / 16) {
            case 0: mixed = (b & c) | (~b & d), word = i; break;
            case 1: mixed = (b & d) | (c & ~d), word = 5 * i + 1; break;
            case 2: mixed = b ^ c ^ d, word = 3 * i + 5; break;
            default: mixed = c ^ (b | ~d), word = 7 * i; break;
        }
        // The remainder keeps the word number within the block: i = 17 gives 5 * 17 + 1 = 86, so
        // word 6.
        const uint32_t sum = a + mixed + kSines[i] + words[word % 16];
        a = d;
        d = c;
        c = b;
        b += std::rotl(sum, kTurns[i / 16][i % 4]);
    }
    state[0] += a;
    state[1] += b;
    state[2] += c;
    state[3] += d;
}

std::array<uint8_t, 16> Md5(std::span<const uint8_t> bytes) {
    State state{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
    const uint64_t bitCount = uint64_t{bytes.size()} * 8;
    for (; bytes.size() >= kBlockBytes; bytes = bytes.subspan(kBlockBytes)) AddBlock(state, bytes.data());

    // A bit, zeros, and in the last eight bytes of a block the length.
    std::array<uint8_t, 2 * kBlockBytes> end{};
    std::ranges::copy(bytes, end.begin());
    end[bytes.size()] = 0x80;
    // The 9 bytes are the 0x80 and the length: 55 bytes left over still fit one block, 56 take
    // two.
    const size_t size = bytes.size() + 9 <= kBlockBytes ? kBlockBytes : end.size();
    std::memcpy(&end[size - sizeof bitCount], &bitCount, sizeof bitCount);
    for (size_t at = 0; at < size; at += kBlockBytes) AddBlock(state, &end[at]);
    return std::bit_cast<std::array<uint8_t, 16>>(state);
}

}  // namespace ZEPH

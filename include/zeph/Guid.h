// Identifiers of interfaces and classes, made while compiling.

#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace ZEPH {

// Builds 128-bit identifiers during compilation, either from their written form or from a name,
// and compares them. Uuid cuts the text at its dashes and has ReadHex turn each piece into a
// field. NameUuid puts a fixed prefix before the name, has Sha1 digest the whole and fills the
// fields from the digest, so the same name gives the same identifier in each build. Both are
// consteval, so a throw reached on the way stops the build instead of raising an exception at run
// time.
struct GUID {
    uint32_t data1;
    uint16_t data2, data3;
    uint8_t data4[8];

    friend constexpr bool operator==(const GUID& a, const GUID& b) {
        using Halves = std::array<uint64_t, 2>;
        // The bit_cast needs a GUID as large as two uint64_t and free of padding: 4 + 2 + 2 + 8
        // bytes make 16.
        const auto x = std::bit_cast<Halves>(a), y = std::bit_cast<Halves>(b);
        return ((x[0] ^ y[0]) | (x[1] ^ y[1])) == 0;
    }
};
static_assert(sizeof(GUID) == 16);

namespace detail {

constexpr uint64_t ReadHex(std::string_view digits) {
    uint64_t value = 0;
    for (char c : digits) {
        const int digit = c >= '0' && c <= '9' ? c - '0' : c >= 'A' && c <= 'F' ? c - 'A' + 10 : c - 'a' + 10;
        if (digit < 0 || digit > 15) throw "not a hexadecimal digit";
        value = value << 4 | static_cast<uint64_t>(digit);
    }
    return value;
}

constexpr std::array<uint8_t, 20> Sha1(std::string_view text) {
    std::array<uint8_t, 128> block{};
    // The mark 0x80 and the 8-byte length field must still fit into two blocks: 119 + 1 + 8 = 128.
    if (text.size() > 119) throw "too long";
    for (size_t i = 0; i < text.size(); ++i) block[i] = static_cast<uint8_t>(text[i]);
    block[text.size()] = 0x80;
    // One block holds at most 55 bytes of text, since 55 + 1 + 8 = 64; from 56 on a second one is
    // needed.
    const size_t length = text.size() < 56 ? 64 : 128;
    block[length - 2] = static_cast<uint8_t>(text.size() * 8 >> 8);
    block[length - 1] = static_cast<uint8_t>(text.size() * 8);

    std::array<uint32_t, 5> hash{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
    for (size_t start = 0; start < length; start += 64) {
        std::array<uint32_t, 80> w{};
        for (size_t i = 0; i < 64; ++i) w[i / 4] = w[i / 4] << 8 | block[start + i];
        for (size_t i = 16; i < 80; ++i) w[i] = std::rotl(w[i - 3] ^ w[i - 8] ^ w[i - 14] ^ w[i - 16], 1);
        // These are copies: the rounds change them, while hash keeps the values that are added
        // afterwards.
        auto [a, b, c, d, e] = hash;
        for (size_t i = 0; i < 80; ++i) {
            const uint32_t f = i < 20   ? (b & c) | (~b & d)
                               : i < 40 ? b ^ c ^ d
                               : i < 60 ? (b & c) | (b & d) | (c & d)
                                        : b ^ c ^ d;
            constexpr uint32_t k[] = {0x5A827999, 0x6ED9EBA1, 0x8F1BBCDC, 0xCA62C1D6};
            const uint32_t next = std::rotl(a, 5) + f + e + k[i / 20] + w[i];
            e = d, d = c, c = std::rotl(b, 30), b = a, a = next;
        }
        hash = {hash[0] + a, hash[1] + b, hash[2] + c, hash[3] + d, hash[4] + e};
    }
    std::array<uint8_t, 20> digest{};
    // Highest byte first whatever the machine: i = 5 takes word 1 shifted right by 16.
    for (size_t i = 0; i < 20; ++i) digest[i] = static_cast<uint8_t>(hash[i / 4] >> (24 - i % 4 * 8));
    return digest;
}

}  // namespace detail

// Uuid("9BFF8AEB-E415-11D0-943C-080009EEBECB")
consteval GUID Uuid(std::string_view text) {
    if (text.size() != 36 || text[8] != '-' || text[13] != '-' || text[18] != '-' || text[23] != '-') {
        throw "not a GUID";
    }
    using detail::ReadHex;
    GUID id{static_cast<uint32_t>(ReadHex(text.substr(0, 8))),
            static_cast<uint16_t>(ReadHex(text.substr(9, 4))),
            static_cast<uint16_t>(ReadHex(text.substr(14, 4))),
            {}};
    for (size_t i = 0; i < 8; ++i) {
        // For i = 1 this gives 21, and for i = 2 it gives 24, past the dash at 23.
        const size_t start = (i < 2 ? 19 : 20) + i * 2;  // a dash follows the second byte
        id.data4[i] = static_cast<uint8_t>(ReadHex(text.substr(start, 2)));
    }
    return id;
}

// The identifier of an interface or a class that is known by its name only. It costs the compiler 8 ms, so headers hold
// the result (tools/name-uuid) and only source files call this.
consteval GUID NameUuid(std::string_view name) {
    // The prefix takes 13 characters, which leaves 87 for the name; a longer one writes past the
    // array and so does not compile.
    std::array<char, 100> text{};
    constexpr std::string_view space = "zephgeometry:";
    size_t length = 0;
    for (char c : space) text[length++] = c;
    for (char c : name) text[length++] = c;
    const auto h = detail::Sha1({text.data(), length});
    GUID id{uint32_t{h[0]} << 24 | uint32_t{h[1]} << 16 | uint32_t{h[2]} << 8 | h[3],
            static_cast<uint16_t>(h[4] << 8 | h[5]),
            static_cast<uint16_t>((h[6] & 0x0F) << 8 | 0x5000 | h[7]),
            {}};
    // Takes digest bytes 8 to 15; the last four of the 20 are dropped.
    for (size_t i = 0; i < 8; ++i) id.data4[i] = h[8 + i];
    id.data4[0] = static_cast<uint8_t>((id.data4[0] & 0x3F) | 0x80);  // version 5, the RFC's own variant
    return id;
}

}  // namespace ZEPH

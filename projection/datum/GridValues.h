// The numbers in grid files. A large grid is held once, as it stands in its file, and its numbers are read when they are
// asked for.

#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <limits>
#include <memory>

namespace ZEPH::projection {

// `isSwapped`: the bytes stand the other way round than on this machine.
template <class T>
T NumberAt(const char* bytes, bool isSwapped) {
    std::array<char, sizeof(T)> own;
    std::memcpy(own.data(), bytes, sizeof(T));
    if (isSwapped) std::reverse(own.begin(), own.end());
    return std::bit_cast<T>(own);
}

// One component of all nodes of a table.
struct GridValues {
    enum class Format : uint8_t { Float, Unsigned16 };

    std::shared_ptr<const char> first{};        // of the southwestern node; it keeps the file's content
    ptrdiff_t toNextColumn = 0, toNextRow = 0;  // in bytes
    bool isSwapped = false;
    Format format = Format::Float;
    float none = std::numeric_limits<float>::quiet_NaN();  // stands where a node has no value
    double offset = 0, scale = 1;                          // of integers

    // NaN for none.
    double At(size_t row, size_t column) const {
        const char* const at =
            first.get() + static_cast<ptrdiff_t>(row) * toNextRow + static_cast<ptrdiff_t>(column) * toNextColumn;
        if (format == Format::Unsigned16) return offset + scale * NumberAt<uint16_t>(at, isSwapped);
        const auto value = NumberAt<float>(at, isSwapped);
        return value == none ? std::numeric_limits<double>::quiet_NaN() : value;
    }
};

}  // namespace ZEPH::projection

// Textures as baseline JPEG images, by libjpeg. Pixels are rows from the top, of 1 (grey) or 3 (red, green, blue) bytes.

#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace ZEPH::images {

// The upper left part of an image that may be larger. Pixels of four bytes get 255 in the last; there are none of more.
// Throws FailedCall for a damaged image. Memory stays in proportion to the image's bytes, whatever size they claim.
std::vector<uint8_t> DecodeJpeg(std::span<const uint8_t> image, uint16_t width, uint16_t height, uint8_t channels);

// Nothing for pixels of another number of bytes, and when the image would not be smaller than its pixels.
std::vector<uint8_t> EncodeJpeg(std::span<const uint8_t> pixels, uint16_t width, uint16_t height, uint8_t channels,
                                int quality);

// Every side divided by the scale, at least one pixel; each new pixel is the mean of those it covers.
struct Picture {
    uint16_t width, height;
    std::vector<uint8_t> pixels;
};
Picture Shrink(std::span<const uint8_t> pixels, uint16_t width, uint16_t height, uint8_t channels, double scale);

}  // namespace ZEPH::images

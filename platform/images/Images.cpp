#include "platform/images/Images.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

#include "platform/com/Boundary.h"

namespace ZEPH::images {

namespace {

// libjpeg tells of errors by a jump out of its own functions. Nothing that has a destructor may lie between.
struct ErrorExit {
    jpeg_error_mgr manager;
    std::jmp_buf back;

    jpeg_error_mgr* Prepare() {
        jpeg_std_error(&manager);
        manager.error_exit = [](j_common_ptr job) { std::longjmp(reinterpret_cast<ErrorExit*>(job->err)->back, 1); };
        manager.output_message = [](j_common_ptr) {};
        return &manager;
    }
};

// A header may claim any size. But even a plain surface takes a quarter of a byte for each 64 pixels.
bool CanHold(std::span<const uint8_t> image, uint64_t width, uint64_t height) {
    constexpr uint64_t kMostPixelsPerByte = 512;
    return width * height <= kMostPixelsPerByte * image.size();
}

}  // namespace

// `pixels` has room for the size asked for, `row` for one row of the image.
static bool Decode(std::span<const uint8_t> image, uint32_t width, uint32_t height, uint32_t channels, uint8_t* pixels,
                   std::vector<uint8_t>& row) {
    jpeg_decompress_struct job{};
    ErrorExit errors{};
    job.err = errors.Prepare();
    jpeg_create_decompress(&job);
    if (setjmp(errors.back)) {
        jpeg_destroy_decompress(&job);
        return false;
    }
    jpeg_mem_src(&job, image.data(), image.size());
    jpeg_read_header(&job, TRUE);
    if (!CanHold(image, job.image_width, job.image_height)) {
        jpeg_destroy_decompress(&job);
        return false;
    }
    job.out_color_space = channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_start_decompress(&job);
    const uint32_t stored = job.output_components;
    const bool isLargeEnough = job.output_width >= width && job.output_height >= height;
    if (isLargeEnough) {
        row.resize(size_t{job.output_width} * stored);
        uint8_t* next = pixels;
        for (uint32_t y = 0; y < height; ++y) {
            JSAMPROW line = row.data();
            jpeg_read_scanlines(&job, &line, 1);
            for (uint32_t x = 0; x < width; ++x) {
                for (uint32_t c = 0; c < channels; ++c) *next++ = c < stored ? line[x * stored + c] : 255;
            }
        }
    }
    jpeg_destroy_decompress(&job);  // the rows below are of no interest
    return isLargeEnough;
}

std::vector<uint8_t> DecodeJpeg(std::span<const uint8_t> image, uint16_t width, uint16_t height, uint8_t channels) {
    if (!CanHold(image, width, height)) throw FailedCall{E_FAIL};
    std::vector<uint8_t> pixels(size_t{width} * height * channels), row;
    if (!Decode(image, width, height, channels, pixels.data(), row)) throw FailedCall{E_FAIL};
    return pixels;
}

static bool Encode(const uint8_t* pixels, uint32_t width, uint32_t height, uint32_t channels, int quality,
                   uint8_t** out, unsigned long* size) {
    jpeg_compress_struct job{};
    ErrorExit errors{};
    job.err = errors.Prepare();
    jpeg_create_compress(&job);
    if (setjmp(errors.back)) {
        jpeg_destroy_compress(&job);
        return false;
    }
    jpeg_mem_dest(&job, out, size);
    job.image_width = width;
    job.image_height = height;
    job.input_components = static_cast<int>(channels);
    job.in_color_space = channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_set_defaults(&job);
    jpeg_set_quality(&job, quality, TRUE);
    jpeg_start_compress(&job, TRUE);
    while (job.next_scanline < height) {
        JSAMPROW line = const_cast<uint8_t*>(pixels) + size_t{job.next_scanline} * width * channels;
        jpeg_write_scanlines(&job, &line, 1);
    }
    jpeg_finish_compress(&job);
    jpeg_destroy_compress(&job);
    return true;
}

std::vector<uint8_t> EncodeJpeg(std::span<const uint8_t> pixels, uint16_t width, uint16_t height, uint8_t channels,
                                int quality) {
    const bool isKnown = (channels == 1 || channels == 3) && width > 0 && height > 0;
    if (!isKnown || pixels.size() < size_t{width} * height * channels) return {};
    uint8_t* buffer = nullptr;
    unsigned long size = 0;
    const bool isDone = Encode(pixels.data(), width, height, channels, quality, &buffer, &size);
    const std::unique_ptr<uint8_t, decltype(&std::free)> owner(buffer, &std::free);
    return isDone ? std::vector<uint8_t>(buffer, buffer + size) : std::vector<uint8_t>();
}

Picture Shrink(std::span<const uint8_t> pixels, uint16_t width, uint16_t height, uint8_t channels, double scale) {
    const auto shorter = [scale](uint16_t side) {
        return static_cast<uint16_t>(std::clamp(side / std::max(scale, 1.0), 1.0, 65535.0));
    };
    Picture picture{shorter(width), shorter(height), {}};
    picture.pixels.reserve(size_t{picture.width} * picture.height * channels);
    for (uint32_t y = 0; y < picture.height; ++y) {
        const uint32_t top = y * height / picture.height, bottom = (y + 1) * height / picture.height;
        for (uint32_t x = 0; x < picture.width; ++x) {
            const uint32_t left = x * width / picture.width, right = (x + 1) * width / picture.width;
            for (uint32_t c = 0; c < channels; ++c) {
                uint64_t sum = 0;
                for (uint32_t i = top; i < bottom; ++i) {
                    for (uint32_t k = left; k < right; ++k) sum += pixels[(size_t{i} * width + k) * channels + c];
                }
                const uint64_t count = uint64_t{bottom - top} * (right - left);
                picture.pixels.push_back(static_cast<uint8_t>((sum + count / 2) / count));
            }
        }
    }
    return picture;
}

}  // namespace ZEPH::images

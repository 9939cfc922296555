/*
 * Turns pixels into JPEG and back through libjpeg, and shrinks pictures by averaging. DecodeJpeg
 * and EncodeJpeg check the sizes and own the vectors, while Decode and Encode make the library
 * calls on plain memory, so that a jump passes no destructor. Both of these set the target of the
 * jump in their ErrorExit before the first call that may fail. Shrink needs no libjpeg.
 */
#include "platform/images/Images.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>

#include <jerror.h>
#include <jpeglib.h>

#include "platform/com/Boundary.h"

namespace ZEPH::images {

namespace {

// libjpeg tells of errors by a jump out of its own functions. Nothing that has a destructor may lie between.
struct ErrorExit {
    // Must stay the first member: libjpeg knows only this one, and error_exit casts its address
    // back to the whole ErrorExit.
    jpeg_error_mgr manager;
    std::jmp_buf back;

    // jpeg_std_error has to come first, as it fills in all handlers, with an error_exit that would
    // end the process. The job keeps the returned pointer, so the ErrorExit must live as long as
    // the job.
    jpeg_error_mgr* Prepare() {
        jpeg_std_error(&manager);
        manager.error_exit = [](j_common_ptr job) { std::longjmp(reinterpret_cast<ErrorExit*>(job->err)->back, 1); };
        // It would go on with grey where data is missing, and call that a warning.
        manager.emit_message = [](j_common_ptr job, int) {
            static constexpr int kMissingData[] = {JWRN_HIT_MARKER, JWRN_HUFF_BAD_CODE, JWRN_JPEG_EOF,
                                                   JWRN_MUST_RESYNC};
            const bool isMissing = std::ranges::find(kMissingData, job->err->msg_code) != std::end(kMissingData);
            if (isMissing) job->err->error_exit(job);
        };
        return &manager;
    }
};

// A header may claim any size. But even a plain surface takes a quarter of a byte for each 64 pixels.
bool CanHold(std::span<const uint8_t> image, uint64_t width, uint64_t height) {
    // This is twice the 256 pixels that a byte of a plain surface covers. An image of 64 by 64 has
    // 4096 pixels and so needs at least 8 bytes. The sides come as 64 bits, so that the product of
    // two 32-bit ones cannot overflow.
    constexpr uint64_t kMostPixelsPerByte = 512;
    return width * height <= kMostPixelsPerByte * image.size();
}

}  // namespace

// `pixels` has room for the size asked for.
static bool Decode(std::span<const uint8_t> image, uint32_t width, uint32_t height, uint32_t channels,
                   uint8_t* pixels) {
    jpeg_decompress_struct job{};
    ErrorExit errors{};
    job.err = errors.Prepare();
    // Returns 0 at first, and 1 when error_exit jumps back here out of one of the calls below.
    if (setjmp(errors.back)) {
        jpeg_destroy_decompress(&job);
        return false;
    }
    jpeg_create_decompress(&job);
    jpeg_mem_src(&job, image.data(), image.size());
    jpeg_read_header(&job, TRUE);
    const bool isLargeEnough = job.image_width >= width && job.image_height >= height;
    // Has to come before jpeg_start_decompress, which takes memory by the size that the header
    // claims.
    if (!isLargeEnough || !CanHold(image, job.image_width, job.image_height)) {
        jpeg_destroy_decompress(&job);
        return false;
    }
    job.out_color_space = channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_start_decompress(&job);
    const uint32_t stored = job.output_components;
    // The row has the image's full width even if fewer pixels are wanted. It belongs to the job's
    // pool, so destroying the job frees it after a jump as well.
    const JSAMPARRAY row =
        job.mem->alloc_sarray(reinterpret_cast<j_common_ptr>(&job), JPOOL_IMAGE, job.output_width * stored, 1);
    uint8_t* next = pixels;
    for (uint32_t y = 0; y < height; ++y) {
        jpeg_read_scanlines(&job, row, 1);
        for (uint32_t x = 0; x < width; ++x) {
            // For 4 channels libjpeg stores 3, so c = 3 gets 255.
            for (uint32_t c = 0; c < channels; ++c) *next++ = c < stored ? row[0][x * stored + c] : 255;
        }
    }
    // jpeg_finish_decompress is left out because it fails while rows are unread.
    jpeg_destroy_decompress(&job);  // the rows below are of no interest
    return true;
}

std::vector<uint8_t> DecodeJpeg(std::span<const uint8_t> image, uint16_t width, uint16_t height, uint8_t channels) {
    // Tests the size asked for before the vector below takes memory for it; Decode tests the size
    // in the header.
    if (channels > 4 || !CanHold(image, width, height)) throw FailedCall{E_FAIL};
    std::vector<uint8_t> pixels(size_t{width} * height * channels);
    if (!Decode(image, width, height, channels, pixels.data())) throw FailedCall{E_FAIL};
    return pixels;
}

// The size of the image, or 0 when it does not fit into `room`.
static size_t Encode(const uint8_t* pixels, uint32_t width, uint32_t height, uint32_t channels, int quality,
                     std::span<uint8_t> room) {
    jpeg_compress_struct job{};
    ErrorExit errors{};
    job.err = errors.Prepare();
    if (setjmp(errors.back)) {
        jpeg_destroy_compress(&job);
        return 0;
    }
    jpeg_create_compress(&job);
    jpeg_destination_mgr target{};
    target.next_output_byte = room.data();
    target.free_in_buffer = room.size();
    target.init_destination = target.term_destination = [](j_compress_ptr) {};
    // Called when the room is full, which means that the image is too large: the jump makes Encode
    // return 0.
    target.empty_output_buffer = [](j_compress_ptr full) -> boolean {
        full->err->error_exit(reinterpret_cast<j_common_ptr>(full));
        return FALSE;
    };
    job.dest = &target;
    job.image_width = width;
    job.image_height = height;
    job.input_components = static_cast<int>(channels);
    job.in_color_space = channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_set_defaults(&job);
    jpeg_set_quality(&job, quality, TRUE);
    jpeg_start_compress(&job, TRUE);
    while (job.next_scanline < height) {
        // jpeg_write_scanlines moves next_scanline on. The size_t keeps the offset from
        // overflowing 32 bits in large pictures.
        JSAMPROW line = const_cast<uint8_t*>(pixels) + size_t{job.next_scanline} * width * channels;
        jpeg_write_scanlines(&job, &line, 1);
    }
    // Writes out the last bytes, so free_in_buffer is final only after it.
    jpeg_finish_compress(&job);
    jpeg_destroy_compress(&job);
    return room.size() - target.free_in_buffer;
}

std::vector<uint8_t> EncodeJpeg(std::span<const uint8_t> pixels, uint16_t width, uint16_t height, uint8_t channels,
                                int quality) {
    const size_t size = size_t{width} * height * channels;
    if ((channels != 1 && channels != 3) || size == 0 || pixels.size() < size) return {};
    // One byte less than the pixels, so that an image which is not smaller finds no room. Size 0
    // was refused above, or this would wrap.
    std::vector<uint8_t> image(size - 1);
    image.resize(Encode(pixels.data(), width, height, channels, quality, image));
    image.shrink_to_fit();
    return image;
}

// Both sides must be at least 1, and `pixels` must hold width * height * channels bytes. A scale
// below 1 counts as 1.
Picture Shrink(std::span<const uint8_t> pixels, uint16_t width, uint16_t height, uint8_t channels, double scale) {
    const auto shorter = [scale](uint16_t side) {
        return static_cast<uint16_t>(std::clamp(side / std::max(scale, 1.0), 1.0, 65535.0));
    };
    Picture picture{shorter(width), shorter(height), {}};
    picture.pixels.reserve(size_t{picture.width} * picture.height * channels);
    for (uint32_t y = 0; y < picture.height; ++y) {
        // Neighbours share their bounds, so that no pixel is left out or counted twice: 5 columns
        // made into 2 are split at 0, 2 and 5. No range is empty, as the new side is never longer
        // than the old.
        const uint32_t top = y * height / picture.height, bottom = (y + 1) * height / picture.height;
        for (uint32_t x = 0; x < picture.width; ++x) {
            const uint32_t left = x * width / picture.width, right = (x + 1) * width / picture.width;
            for (uint32_t c = 0; c < channels; ++c) {
                uint64_t sum = 0;
                for (uint32_t i = top; i < bottom; ++i) {
                    for (uint32_t k = left; k < right; ++k) sum += pixels[(size_t{i} * width + k) * channels + c];
                }
                const uint64_t count = uint64_t{bottom - top} * (right - left);
                // Half the count is added to round to the nearest: 363 over 9 pixels is (363 + 4)
                // / 9 = 40.
                picture.pixels.push_back(static_cast<uint8_t>((sum + count / 2) / count));
            }
        }
    }
    return picture;
}

}  // namespace ZEPH::images

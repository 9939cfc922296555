/*
 * Spoils one good image in several ways to see that decoding refuses it, and compares Shrink with
 * means worked out by hand.
 */
#include "platform/images/Images.h"

#include <gtest/gtest.h>

#include "platform/com/Boundary.h"

namespace ZEPH::images {

TEST(Images, DamagedImagesFail) {
    const std::vector<uint8_t> grey(64 * 64, 100);
    std::vector<uint8_t> image = EncodeJpeg(grey, 64, 64, 1, 90);
    ASSERT_FALSE(image.empty());
    const std::vector<uint8_t> decoded = DecodeJpeg(image, 64, 64, 1);
    // JPEG is not exact, so the grey may be off by one.
    EXPECT_NEAR(decoded[0], 100, 1);
    EXPECT_EQ(decoded.size(), grey.size());
    EXPECT_THROW(DecodeJpeg(std::span(image).first(image.size() - 10), 64, 64, 1), FailedCall) << "cut";
    EXPECT_THROW(DecodeJpeg(image, 64, 64, 255), FailedCall) << "bytes that no pixel has";

    // A claimed size takes no memory. The frame's header: a marker, its length, the bits of a sample, height and width.
    constexpr uint8_t kFrame[] = {0xFF, 0xC0};
    const auto frame = std::search(image.begin(), image.end(), std::begin(kFrame), std::end(kFrame));
    ASSERT_NE(frame, image.end());
    // Height and width begin after 2 bytes of marker, 2 of length and 1 of sample bits; the image
    // now claims 65535 by 65535.
    std::fill_n(frame + 5, 4, uint8_t{0xFF});
    EXPECT_THROW(DecodeJpeg(image, 64, 64, 1), FailedCall);
    // Here the size asked for is refused too, which would take about 16 GiB.
    EXPECT_THROW(DecodeJpeg(image, 65535, 65535, 4), FailedCall);
}

TEST(Images, ShrinksToTheMeanOfWhatIsCovered) {
    const std::vector<uint8_t> pixels{0, 10, 20, 30, 90, 40, 50, 60, 70, 90, 1, 1, 1, 1, 1};  // 5 by 3
    const Picture half = Shrink(pixels, 5, 3, 1, 2);
    EXPECT_EQ(half.width, 2);
    EXPECT_EQ(half.height, 1);
    // Columns 0 and 1 sum to 102 over 6 pixels, columns 2 to 4 to 363 over 9.
    EXPECT_EQ(half.pixels, (std::vector<uint8_t>{17, 40}));
    EXPECT_EQ(Shrink(pixels, 5, 3, 1, 1).pixels, pixels);
    // Both sides stop at one pixel, the mean of all: 465 / 15.
    EXPECT_EQ(Shrink(pixels, 5, 3, 1, 10).pixels, std::vector<uint8_t>{31});
}

}  // namespace ZEPH::images

#include "platform/images/Images.h"

#include <gtest/gtest.h>

#include "platform/com/Boundary.h"

namespace ZEPH::images {

TEST(Images, AClaimedSizeTakesNoMemory) {
    const std::vector<uint8_t> grey(64 * 64, 100);
    std::vector<uint8_t> image = EncodeJpeg(grey, 64, 64, 1, 90);
    ASSERT_FALSE(image.empty());
    const std::vector<uint8_t> decoded = DecodeJpeg(image, 64, 64, 1);
    EXPECT_NEAR(decoded[0], 100, 1);
    EXPECT_EQ(decoded.size(), grey.size());

    // The frame's header: a marker, its length, the bits of a sample, then height and width.
    constexpr uint8_t kFrame[] = {0xFF, 0xC0};
    const auto frame = std::search(image.begin(), image.end(), std::begin(kFrame), std::end(kFrame));
    ASSERT_NE(frame, image.end());
    std::fill_n(frame + 5, 4, uint8_t{0xFF});
    EXPECT_THROW(DecodeJpeg(image, 64, 64, 1), FailedCall);
    EXPECT_THROW(DecodeJpeg(image, 65535, 65535, 4), FailedCall);
}

}  // namespace ZEPH::images

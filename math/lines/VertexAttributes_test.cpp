/*
 * Checks the comparisons, the merging, the interpolation and the search for values on small
 * records whose results can be worked out by hand. The same few shapes return: a rising segment, a
 * level one and one with a value at one end only.
 */
#include "math/lines/VertexAttributes.h"

#include <gtest/gtest.h>

namespace ZEPH {

// Values for both tolerances are given each time, but only those named in the mask are in force.
static Tolerances InForce(uint32_t attributes, double z, double m) {
    Tolerances tolerances;
    tolerances.attributes = attributes;
    tolerances.z = z;
    tolerances.m = m;
    return tolerances;
}

TEST(VertexAttributes, Comparing) {
    EXPECT_EQ(CompareTolerant(1.0, 1.05, 0.1), 0);
    // 0.125 has an exact binary form, so the difference equals the tolerance to the last bit.
    EXPECT_EQ(CompareTolerant(1.0, 1.125, 0.125), -1);  // a difference as large as the tolerance counts
    EXPECT_EQ(CompareAttributeValues(kNoValue, 3, 0), -1);
    EXPECT_EQ(CompareAttributeValues(kNoValue, kNoValue, 0), 0);

    const VertexAttributeRecord height{5, kNoValue, 0, kVertexZ}, measure{kNoValue, 7, 0, kVertexM};
    const VertexAttributeRecord both{5.5, 7, 0, kVertexZ | kVertexM}, withId{9, 9, 3, kVertexZ | kVertexID};
    EXPECT_TRUE(EqualsTolerant(height, measure, {}));  // nothing in common
    EXPECT_FALSE(EqualsExact(height, measure));
    EXPECT_EQ(Compare(height, both), -1);
    EXPECT_TRUE(EqualsTolerant(height, both, InForce(kVertexZ, 1, kNoValue)));
    // The height tolerance of 1 is set but not in force, so 5 and 5.5 are compared exactly.
    EXPECT_FALSE(EqualsTolerant(height, both, InForce(kVertexM, 1, kNoValue)));
    // By height alone the answer would be 1, as 9 is above 0.
    EXPECT_EQ(Compare(withId, {0, 0, 4, kVertexZ | kVertexID}), -1);  // the ID decides before the height
}

TEST(VertexAttributes, EachFillsWhatTheOtherLacks) {
    // All presence masks are 0: filling goes by the values alone.
    VertexAttributeRecord a{1, kNoValue, 0, 0}, b{kNoValue, 2, 7, 0};
    const FilledRecords filled = FillMissingAttributes(a, b);
    EXPECT_TRUE(filled.first && filled.second);
    const VertexAttributeRecord expected{1, 2, 7, 0};
    EXPECT_TRUE(EqualsExact(a, expected) && EqualsExact(b, expected));
    // After the first call both records have everything, so a second one has nothing to change.
    EXPECT_FALSE(FillMissingAttributes(a, b).first);
}

TEST(VertexAttributes, Interpolating) {
    const SegmentAttributeBlock rising{{0, 10, 4, 0xD0}, {10, 20, 9, 0xD0}};
    const SegmentAttributeBlock half{{3, kNoValue, 0, 0x80}, {kNoValue, kNoValue, 0, 0x80}};
    EXPECT_EQ(InterpolateAttribute(rising, kVertexZ, 0.25, {}), 2.5);
    // 2.5 is less than 3 away from the value at the start, which therefore holds.
    EXPECT_EQ(InterpolateAttribute(rising, kVertexZ, 0.25, InForce(kVertexZ, 3, 3)), 0);
    // IDs are averaged here as measures are, (4 + 9) / 2, whereas Interpolate below gives 0 for
    // the same place.
    EXPECT_EQ(InterpolateAttribute(rising, kVertexID, 0.5, {}), 6.5);
    EXPECT_EQ(InterpolateAttribute(half, kVertexZ, 0, {}), 3);
    EXPECT_FALSE(HasValue(InterpolateAttribute(half, kVertexZ, 0.25, {})));

    const VertexAttributeRecord middle = Interpolate(rising, 0.5, kVertexID | kVertexM);
    // The height was not asked for and stays missing, though both ends have one.
    EXPECT_TRUE(EqualsExact(middle, {kNoValue, 15, 0, 0xD0}));
    EXPECT_EQ(Interpolate(rising, 1, kVertexID).id, 9);
}

TEST(VertexAttributes, FindingValues) {
    const double infinity = std::numeric_limits<double>::infinity();
    const SegmentAttributeBlock rising{{kNoValue, 10}, {kNoValue, 20}}, level{{kNoValue, 10}, {kNoValue, 10}};
    const SegmentAttributeBlock half{{kNoValue, 10}, {}};
    EXPECT_EQ(RatioForValue(rising, kVertexM, 15, {}), 0.5);
    EXPECT_EQ(RatioForValue(rising, kVertexM, 25, {}), std::nullopt);
    // 20.5 lies beyond the end but within the tolerance of it, hence ratio 1 and not 1.05.
    EXPECT_EQ(RatioForValue(rising, kVertexM, 20.5, InForce(kVertexM, 0, 1)), 1);
    EXPECT_EQ(RatioForValue(level, kVertexM, 10, {}), infinity);
    EXPECT_EQ(RatioForValue(half, kVertexM, 10, {}), 0);
    EXPECT_EQ(RatioForValue(half, kVertexM, 11, {}), std::nullopt);
    EXPECT_EQ(RatioForValue(rising, kVertexM, kNoValue, {}), std::nullopt);

    // Bounds in falling order must give falling ratios. The bound 30 is cut to the end of the
    // segment, and 12 to 15 misses the level of 10 altogether.
    const struct {
        SegmentAttributeBlock block;
        double first, second;
        std::optional<RatioRange> range;
    } cases[] = {
        {rising, 12, 30, RatioRange{0.2, 1}}, {rising, 30, 12, RatioRange{1, 0.2}}, {rising, 21, 30, std::nullopt},
        {rising, 12, 12, std::nullopt},       {level, 12, 5, RatioRange{1, 0}},     {level, 12, 15, std::nullopt},
        {half, 5, 15, std::nullopt},
    };
    for (const auto& c : cases) {
        const auto range = RatiosForRange(c.block, kVertexM, c.first, c.second, {});
        ASSERT_EQ(range.has_value(), c.range.has_value()) << c.first << " to " << c.second;
        // Both are empty here, as the assertion above has made sure that they agree, and an empty
        // one must not be read.
        if (!range) continue;
        EXPECT_EQ(range->first, c.range->first);
        EXPECT_EQ(range->second, c.range->second);
    }
}

}  // namespace ZEPH

#include "geometry/points/EnvelopeProjection.h"

#include <gtest/gtest.h>

#include "geometry/points/Envelope.h"
#include "geometry/formats/TestGeometries.h"
#include "math/base/Envelopes.h"
#include "spatialref/projecting/PointProjection.h"
#include "spatialref/systems/TestReferences.h"
#include "zeph/Collections.h"

namespace ZEPH {

// A projected rectangle reaches as far as the farthest of its sides, which bulge between their ends.
TEST(EnvelopeProjection, ReachesTheBulgeOfItsSides) {
    const WKSEnvelopeZ box{-20, 30, kNoValue, 40, 60, kNoValue};
    std::vector<WKSEnvelopeZ> covering;
    ASSERT_EQ(ProjectBox(box, *Reference(4326), *Reference(3035), TransformDirection::Forward, nullptr,
                         ProjectionHintDefault, &covering),
              S_OK);
    ASSERT_EQ(covering.size(), 1u);
    std::vector<WKSPoint> rim;
    for (int i = 0; i <= 60000; ++i) {
        const double x = -20 + i / 1000., y = 30 + i / 2000.;
        rim.insert(rim.end(), {{x, 30}, {x, 60}, {-20, y}, {40, y}});
    }
    PointProjection(Reference(4326).Get(), Reference(3035).Get()).Run(rim);
    const WKSEnvelope expected = EnvelopeOf(rim), found = InPlane(covering[0]);
    for (const auto side : {&WKSEnvelope::xMin, &WKSEnvelope::yMin, &WKSEnvelope::xMax, &WKSEnvelope::yMax}) {
        EXPECT_NEAR(found.*side, expected.*side, 0.01);
    }
    ASSERT_EQ(ProjectBox({170, 0, kNoValue, 190, 10, kNoValue}, *Reference(4326), *Reference(4269),
                         TransformDirection::Forward, nullptr, ProjectionHintDefault, &covering),
              S_OK);
    EXPECT_EQ(covering.size(), 2u);
}

// The boxes of the two halves of Russia's north on a map that is torn between them, or one box when no more may be made.
TEST(EnvelopeProjection, CoversATornAreaWithSeveralBoxes) {
    const auto box = Create<Envelope>();
    ASSERT_EQ(box->PutCoords(160, 60, 200, 70), S_OK);
    ASSERT_EQ(box->PutSpatialReference(Reference(4326).Get()), S_OK);
    for (const int32_t most : {8, 1}) {
        ComPtr<IGeometryBag> bag;
        ASSERT_EQ(box->ProjectToEnvelopeBag(0, most, Reference(4269).Get(), TransformDirection::Forward, nullptr,
                                            bag.Receive()),
                  S_OK);
        int32_t count = 0;
        double area = 0;
        ASSERT_EQ(Query<IGeometryCollection>(bag)->GeometryCount(&count), S_OK);
        EXPECT_EQ(count, std::min(most, 2));
        for (int32_t i = 0; i < count; ++i) {
            ComPtr<IGeometry> part;
            ASSERT_EQ(Query<IGeometryCollection>(bag)->GetGeometry(i, part.Receive()), S_OK);
            area += Area(ExtentOf(part.Get()));
        }
        EXPECT_NEAR(area, most == 1 ? 360 * 10 : 40 * 10, 1e-6);
    }
    EXPECT_EQ(box->Rectangle(), (WKSEnvelope{160, 60, 200, 70})) << "a question changes nothing";
}

}  // namespace ZEPH

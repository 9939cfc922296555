/*
 * Runs ITransform2D::Transform on geometries built from text and checks the HRESULT together with
 * the coordinates left behind. One test drives a table of cases through a 3D scale and compares
 * text, the other applies a datum shift to projected coordinates and compares the extent within
 * tolerances.
 */
#include "geometry/base/VertexTransform.h"

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "transform/AffineTransformation3D.h"

namespace ZEPH {

// Lines and areas without heights go as though these were 0; points and those with some heights missing are refused.
TEST(TransformPositions, OfSpaceWithoutHeights) {
    const struct {
        const char *before, *after;
        // Rows that leave this out expect success. The refused rows repeat the input as the
        // output, so a refusal has to leave the geometry untouched.
        HRESULT result = S_OK;
    } cases[] = {
        {"LINESTRING (1 2, 3 4)", "LINESTRING (2 6, 6 12)"},
        {"POLYGON ((0 0, 0 1, 1 0, 0 0))", "POLYGON ((0 0, 0 3, 2 0, 0 0))"},
        {"LINESTRING Z (1 2 0, 3 4 nan)", "LINESTRING Z (1 2 0, 3 4 nan)", GEOMETRY_E_MISSING_Z},
        {"POINT (1 2)", "POINT (1 2)", GEOMETRY_E_MISSING_Z},
    };
    const auto scale = Create<AffineTransformation3D>();
    // (1 2) becomes (1 * 2, 2 * 3) = (2 6). The factor 4 acts on heights and does not show in the
    // results.
    Check(scale->Scale3D(2, 3, 4));
    for (const auto& c : cases) {
        const auto geometry = FromText(c.before);
        EXPECT_EQ(RequiredInterface<ITransform2D>(geometry)->Transform(TransformDirection::Forward, scale.Get()),
                  c.result);
        EXPECT_EQ(ToText(geometry), c.after);
    }
}

// A map over grads from Paris, moved by a transformation that runs in degrees from Greenwich.
TEST(TransformPositions, AChangeOfDatumCountsInItsOwnUnits) {
    auto& environment = SpatialReferenceEnvironment::OfThread();
    ComPtr<ISpatialReference> lambert;
    ComPtr<ITransformation> shift;
    Check(environment.CreateSpatialReference(27572, lambert.Receive()));
    Check(environment.CreateGeoTransformation(1193, shift.Receive()));
    for (const char* const text : {"POINT (600000 2400000)", "LINESTRING (600000 2400000, 600100 2400000)"}) {
        const auto geometry = FromText(text, lambert.Get());
        EXPECT_EQ(Query<ITransform2D>(geometry)->Transform(TransformDirection::Forward, shift.Get()), S_OK);
        // The line starts at the point's position and runs 100 east, so both texts share one
        // expected corner.
        const WKSEnvelope extent = ExtentOf(geometry.Get());
        EXPECT_NEAR(extent.xMin, 2.33650927, 1e-8) << text;
        EXPECT_NEAR(extent.yMin, 48.5986724, 1e-6) << text;
    }
}

}  // namespace ZEPH

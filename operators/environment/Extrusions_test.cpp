/*
 * Checks extruded points by their text, the floor setting by the parts of an extruded square, and
 * the packing of normals and texture coordinates by a round trip through one measure. The
 * environment is reached through its interfaces, as a caller would do it.
 */
#include <gtest/gtest.h>

#include "geometry/multipatch/TestSurfaces.h"
#include "transform/Vector3D.h"
#include "zeph/Library.h"
#include "zeph/MultiPatches.h"

namespace ZEPH {

TEST(Extrusions, PointsBecomeUprightLines) {
    const auto extrude = CreateObject<IExtrude2>(CLSID_GeometryEnvironment);
    const auto points = FromText("MULTIPOINT Z (1 2 5, 3 4 6)");
    ComPtr<IGeometry> result;
    EXPECT_EQ(extrude->ExtrudeByHeight(10, points.Get(), result.Receive()), S_OK);
    EXPECT_EQ(ToText(result), "MULTILINESTRING Z ((1 2 5, 1 2 15), (3 4 6, 3 4 16))");
    // By height, the foot is the point's own z, so a point without one is refused. Between two
    // fixed heights it isn't needed.
    EXPECT_EQ(extrude->ExtrudeByHeight(10, FromText("POINT (1 2)").Get(), result.Receive()), GEOMETRY_E_MISSING_Z);
    EXPECT_EQ(extrude->ExtrudeBetweenHeights(1, 2, FromText("POINT (1 2)").Get(), result.Receive()), S_OK);
    EXPECT_EQ(ToText(result), "LINESTRING Z (1 2 1, 1 2 2)");
    const auto line = CreateObject<ILine>(CLSID_Line);
    const auto from = FromText("POINT Z (0 0 7)"), to = FromText("POINT Z (3 4 9)");
    line->PutCoords(Query<IPoint>(from).Get(), Query<IPoint>(to).Get());
    EXPECT_EQ(extrude->ExtrudeAlongLine(line.Get(), FromText("POINT (1 2)").Get(), result.Receive()), S_OK);
    EXPECT_EQ(ToText(result), "LINESTRING Z (1 2 7, 4 6 9)");

    const auto slope = SlopeOf(0, 1);
    // Base and top are the same surface, so both ends get its height, 1 and 3, and the points' own
    // z of 5 and 6 don't show.
    EXPECT_EQ(extrude->ExtrudeBetweenSurfaces(slope.Get(), slope.Get(), points.Get(), result.Receive()), S_OK);
    EXPECT_EQ(ToText(result), "MULTILINESTRING Z ((1 2 1, 1 2 1), (3 4 3, 3 4 3))");

    EXPECT_EQ(extrude->PutOmitFloors(VARIANT_TRUE), S_OK);
    const auto square = FromText("POLYGON ((0 0, 0 4, 4 4, 4 0, 0 0))");
    EXPECT_EQ(extrude->ExtrudeBetweenHeights(1, 2, square.Get(), result.Receive()), S_OK);
    // The setting belongs to the thread and would otherwise carry over into later tests.
    extrude->PutOmitFloors(VARIANT_FALSE);
    EXPECT_EQ(Own<MultiPatch>(result)->Columns().PartCount(), 2u);
}

TEST(Extrusions, MeasuresCarryNormalsAndTextures) {
    const auto packer = CreateObject<IEncode3DProperties>(CLSID_GeometryEnvironment);
    const WKSPointZ normals[] = {{0, 0, 1}, {0, 0, -1}, {1, 0, 0}, {0.6, 0, 0.8}};
    for (const WKSPointZ& normal : normals) {
        double m = 12.5, u = 0, v = 0;  // a measure gives way
        WKSPointZ back;
        VARIANT_BOOL found = VARIANT_FALSE;
        const auto vector = Create<Vector3D>(normal), unpacked = Create<Vector3D>();
        EXPECT_EQ(packer->PackNormal(vector.Get(), &m), S_OK);
        EXPECT_EQ(packer->PackTextureCoordinate(0.25, -1, &m), S_OK);
        EXPECT_EQ(packer->UnpackNormal(m, unpacked.Get(), &found), S_OK);
        unpacked->QueryComponents(&back.x, &back.y, &back.z);
        // Steps of 1/255 are about 0.004 wide, and z is worked out from the rounded x and y, so
        // the tolerance leaves room for both.
        EXPECT_NEAR(Length(back - normal), 0, 0.01);
        EXPECT_EQ(packer->UnpackTextureCoordinate(m, &u, &v, &found), S_OK);
        EXPECT_NEAR(u, 0.25, 1e-4);
        // -1 is step 0 and comes back exactly, unlike values between steps.
        EXPECT_EQ(v, -1);
    }
    // An ordinary measure carries nothing. `found` may be null, as the HRESULT gives the answer
    // too.
    EXPECT_EQ(packer->UnpackNormal(12.5, Create<Vector3D>().Get(), nullptr), S_FALSE);
}

}  // namespace ZEPH

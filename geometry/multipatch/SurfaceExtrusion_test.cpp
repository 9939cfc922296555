/*
 * Builds bodies and walls between sloping planes and heaps and compares the number of walls and
 * the volume with values worked out by hand. The cases share one table and one loop, which also
 * tests that the faces of a body cancel out. Two more tests cover a very narrow hole and the codes
 * returned for unusable input.
 */
#include <gtest/gtest.h>

#include "geometry/multipatch/TestSurfaces.h"
#include "math/surfaces/TriangleMeasures.h"
#include "spatialref/systems/TestReferences.h"

namespace ZEPH {

// Each case sets off one decision of the extrusion, such as which surface is the upper one, where
// an item ends or which sides have no wall. The heights of the planes depend on x alone: "on a
// slope" has 5 + 0.5 x below 10 + x, which are 12.5 apart on average, thus 1250 over 100 units of
// area.
TEST(SurfaceExtrusion, BodiesBetweenSurfacesAreClosed) {
    const struct {
        const char* name;
        const char* geometry;
        ComPtr<IUnknown> base, top;
        // Sides with a wall, not triangles. Where the surfaces touch at x = 20, that side has no
        // height and only 3 of 4 are left.
        size_t walls;
        // Items add up without regard to up or down: the lot dug out is 15 deep on average and the
        // filled one 15 high, which makes 1500 + 1500. A negative value marks lines, which have no
        // body.
        double volume;
    } cases[] = {
        {"house", "POLYGON ((10 10, 10 20, 20 20, 20 10, 10 10))", SlopeOf(0, 0), SlopeOf(10, 0), 4, 1000},
        {"on a slope", "POLYGON ((10 10, 10 20, 20 20, 20 10, 10 10))", SlopeOf(5, 0.5), SlopeOf(10, 1), 4, 1250},
        {"downwards", "POLYGON ((10 10, 10 20, 20 20, 20 10, 10 10))", SlopeOf(10, 0), SlopeOf(5, 0), 4, 500},
        {"surfaces that cross count against each other", "POLYGON ((10 10, 10 20, 20 20, 20 10, 10 10))", SlopeOf(0, 1),
         SlopeOf(14, 0), 4, 100},
        {"a heap that starts and ends a little too low", "POLYGON ((10 10, 10 20, 20 20, 20 10, 10 10))", SlopeOf(0, 1),
         SlopeOf(-1e-4, 1, 2), 4, 99.99},
        {"surfaces that touch", "POLYGON ((10 10, 10 20, 20 20, 20 10, 10 10))", SlopeOf(0, 1), SlopeOf(20, 0), 3, 500},
        {"courtyard", "POLYGON ((10 10, 10 20, 20 20, 20 10, 10 10), (14 14, 16 14, 16 16, 14 16, 14 14))",
         SlopeOf(0, 0), SlopeOf(10, 0), 8, 960},
        {"courtyard that touches the wall",
         "POLYGON ((10 10, 10 15, 10 20, 20 20, 20 10, 10 10), (10 15, 16 14, 16 16, 10 15))", SlopeOf(0, 0),
         SlopeOf(10, 0), 8, 940},
        {"two houses with a common corner",
         "MULTIPOLYGON (((10 10, 10 20, 20 20, 20 10, 10 10)), ((20 20, 20 30, 30 30, 30 20, 20 20)))", SlopeOf(0, 0),
         SlopeOf(1, 0), 8, 200},
        {"one lot dug out, the next one filled",
         "MULTIPOLYGON (((10 10, 10 20, 20 20, 20 10, 10 10)), ((40 10, 40 20, 50 20, 50 10, 40 10)))", SlopeOf(0, 0),
         SlopeOf(-30, 1), 8, 3000},
        {"surfaces that cross at a vertex of both", "POLYGON ((10 10, 10 20, 20 20, 20 10, 10 10))", SlopeOf(0, 1),
         SlopeOf(25, -1), 4, 500},
        {"cut off where the surface ends", "POLYGON ((90 10, 90 20, 120 20, 120 10, 90 10))", SlopeOf(0, 0),
         SlopeOf(1, 0), 4, 100},
        {"lines have walls alone", "MULTILINESTRING ((10 10, 20 10, 20 20), (30 30, 40 30), (50 50, 60 50))",
         SlopeOf(0, 0), SlopeOf(1, 0), 4, -1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto body = Create<MultiPatch>();
        ASSERT_EQ(body->ExtrudeBetweenSurfaces(c.base.Get(), c.top.Get(), FromText(c.geometry).Get()), S_OK);
        const auto& words = body->Columns().words;
        // Walls are counted by their kind. This works as long as the test surfaces do not give
        // their patches as plain triangles.
        EXPECT_EQ(std::ranges::count(words, static_cast<uint32_t>(MultiPatchPartType::Triangles)), c.walls);
        // Lines must have nothing but walls, and areas must have at least one more part.
        EXPECT_EQ(words.size() == c.walls, c.volume < 0);
        if (c.volume < 0) continue;
        EXPECT_NEAR(Volume(body->Triangles()), c.volume, 1e-6);
        // Closed: the faces of a closed surface cancel out.
        WKSPointZ sum{};
        // Each cross product is twice the area of a face, pointing along its normal. Without its
        // roof, the flat house would leave a vector of length 200.
        for (const auto& [p] : body->Triangles()) sum = sum + Cross(p[1] - p[0], p[2] - p[0]);
        EXPECT_NEAR(Length(sum), 0, 1e-6);
    }
}

// A hole as narrow as the gaps between the triangles of a surface.
TEST(SurfaceExtrusion, ALotMayHaveACrack) {
    // The hole is 6 wide and 0.0011 deep, an area of 0.0033, so the volume is 99.9967 and within
    // the 0.01 allowed below. What matters is that the call succeeds although the hole may vanish
    // from the patch.
    const auto lot = FromText("POLYGON ((10 10, 10 20, 20 20, 20 10, 10 10), (12 15, 18 15, 15 15.0011, 12 15))");
    Check(lot->PutSpatialReference(Reference(25832).Get()));
    const auto body = Create<MultiPatch>();
    ASSERT_EQ(body->ExtrudeBetweenSurfaces(SlopeOf(0, 0).Get(), SlopeOf(1, 0).Get(), lot.Get()), S_OK);
    EXPECT_NEAR(Volume(body->Triangles()), 100, 0.01);
}

// Bad arguments are told apart by their codes, and an area that no surface covers is a failure
// rather than an empty body.
TEST(SurfaceExtrusion, Failures) {
    const auto flat = SlopeOf(0, 0), higher = SlopeOf(1, 0);
    const auto house = FromText("POLYGON ((10 10, 10 20, 20 20, 20 10, 10 10))");
    const auto body = Create<MultiPatch>();
    EXPECT_EQ(body->ExtrudeBetweenSurfaces(flat.Get(), nullptr, house.Get()), E_POINTER);
    // The polygon is an object, but it does not offer ISurfaceInterpolation.
    EXPECT_EQ(body->ExtrudeBetweenSurfaces(flat.Get(), house.Get(), house.Get()), E_NOTIMPL) << "not a surface";
    EXPECT_EQ(body->ExtrudeBetweenSurfaces(flat.Get(), higher.Get(), FromText("POINT (1 1)").Get()),
              GEOMETRY_E_WRONG_KIND);
    // Starts at x = 110, past the end of the surfaces, so nothing is left of it after clipping.
    // The empty item still gets draped, which fails.
    const auto beside = FromText("POLYGON ((110 10, 110 20, 120 20, 120 10, 110 10))");
    EXPECT_EQ(body->ExtrudeBetweenSurfaces(flat.Get(), higher.Get(), beside.Get()), E_FAIL);
}

}  // namespace ZEPH

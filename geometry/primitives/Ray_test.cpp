/*
 * Checks what a ray meets and in what order, which spatial reference its hits end up in, and how
 * it treats planes, copies and directions. The helpers turn plain coordinates into z-aware objects
 * and pass them on as IGeometry, so that a case fits on one row. The main test sends one ray along
 * the x axis through a table of geometries and asks of each whether it is hit, where, and where
 * first.
 */
#include "geometry/primitives/Ray.h"

#include <gtest/gtest.h>

#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/TestReferences.h"
#include "zeph/Library.h"
#include "zeph/Vectors.h"

namespace ZEPH {

namespace {

ComPtr<Point> At(const WKSPointZ& p) {
    auto point = Create<Point>(WKSPoint{p.x, p.y});
    point->PutZAware(VARIANT_TRUE);
    point->PutZ(p.z);
    return point;
}

ComPtr<Ray> RayFrom(const WKSPointZ& origin, const WKSPointZ& direction) {
    auto ray = Create<Ray>();
    const auto vector = CreateObject<IVector3D>(CLSID_Vector3D);
    vector->PutComponents(direction.x, direction.y, direction.z);
    ray->PutOrigin(At(origin).Get());
    ray->PutVector(vector.Get());
    return ray;
}

ComPtr<Multipoint> Points(std::vector<WKSPointZ> positions) {
    auto points = Create<Multipoint>();
    points->PutZAware(VARIANT_TRUE);
    points->Points().Assign(VertexArrays(std::span<const WKSPointZ>(positions)));
    return points;
}

template <class Geometry>
ComPtr<IGeometry> Any(const ComPtr<Geometry>& geometry) {
    return Query<IGeometry>(static_cast<IClone*>(geometry.Get()));
}

}  // namespace

TEST(Ray, WhatItHits) {
    constexpr double kMargin = 1e-5;  // a box counts with its tolerance
    const auto ray = RayFrom({0, 0, 0}, {2, 0, 0});
    const auto box = Create<Envelope>();
    box->PutCoords(1, -1, 3, 1);
    box->PutZAware(VARIANT_TRUE);
    box->PutZMin(-1);
    box->PutZMax(1);
    // The ray starts at 0 and runs along x, so a hit's x is also its distance. The bounds of the
    // points nearly hit reach from y -5 to 0.01, and the ray crosses them at x = 10 without
    // touching a point. In the next row the bounds begin at y 0.01, and the ray passes beside
    // them.
    const struct {
        const char* name;
        ComPtr<IGeometry> geometry;
        HRESULT result;
        std::vector<double> distances;
        double first;
    } cases[] = {
        {"in order, each once", Any(Points({{5, 0, 0}, {2, 0, 0}, {5, 0, 0}})), S_OK, {2, 5}, 2},
        {"nearly hit", Any(Points({{10, 0.01, 0}, {10, -5, 0}})), S_OK, {}, 10},
        {"near to a corner of a solid box, but beside it", Any(Points({{10, 0.01, 0}, {11, 5, 5}})), S_FALSE, {}, 0},
        {"behind", Any(Points({{-1, 0, 0}})), S_FALSE, {}, 0},
        {"a point alone", Any(At({4, 0, 0})), S_OK, {4}, 4},
        {"in and out of a box", Any(box), S_OK, {1, 3}, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto hits = Create<Multipoint>();
        VARIANT_BOOL isHit;
        EXPECT_EQ(ray->Intersects(c.geometry.Get(), &isHit), c.result);
        EXPECT_EQ(ray->Intersect(c.geometry.Get(), hits.Get()), c.result);
        // An assertion, because the loop below indexes the positions by the expected count.
        ASSERT_EQ(hits->Points().Count(), c.distances.size());
        for (size_t i = 0; i < c.distances.size(); ++i) {
            EXPECT_NEAR(hits->Points().Vertices().positions[i].x, c.distances[i], kMargin);
        }
        const auto first = Create<Point>();
        EXPECT_EQ(ray->QueryFirstIntersection(c.geometry.Get(), first.Get()), c.result);
        if (c.result == S_OK) EXPECT_NEAR(first->Position().x, c.first, kMargin);
        else EXPECT_TRUE(IsEmpty(first->Position()));
    }
    VARIANT_BOOL isHit;
    // A ray that was given neither origin nor vector hits nothing, not even a point at zero.
    EXPECT_EQ(Create<Ray>()->Intersects(Any(At({0, 0, 0})).Get(), &isHit), S_FALSE);
    const auto circle = CreateObject<ISegmentCollection>(CLSID_Polyline);
    // Centre 8 and radius 3 cross the x axis at 5 and 11.
    circle->SetCircle(At({8, 0, 0}).Get(), 3);
    EXPECT_EQ(ray->Intersects(Query<IGeometry>(circle).Get(), &isHit), S_OK);
}

TEST(Ray, AnswersInItsOwnReference) {
    const auto ray = RayFrom({565000, 5934000, 0}, {1, 0, 0});
    Check(ray->PutSpatialReference(Reference(25832).Get()));
    const auto hits = Create<Multipoint>();
    // The hits start in a different reference, so the match at the end shows that Intersect
    // replaced it.
    Check(hits->PutSpatialReference(Reference(4258).Get()));
    ASSERT_EQ(ray->Intersect(Any(At({565009, 5934000, 0})).Get(), hits.Get()), S_OK);
    EXPECT_TRUE(SpatialReferencesMatch(Any(hits).Get(), Any(ray).Get()));
}

TEST(Ray, PlanesCopiesAndDirections) {
    const auto ray = RayFrom({0, 0, 4}, {0, 0, -2}), copy = Create<Ray>();
    const auto point = Create<Point>();
    const WKSPointZ up{0, 0, 1}, aside{1, 0, 0};
    // Going down from z = 4, the ray meets z = 1 at (0, 0, 1). The plane z = 5 lies behind its
    // origin, and x = 1 runs parallel to it.
    EXPECT_EQ(ray->QueryPlaneIntersection(&up, 1, point.Get()), S_OK);
    EXPECT_EQ(point->PositionZ(), (WKSPointZ{0, 0, 1}));
    EXPECT_EQ(ray->QueryPlaneIntersection(&up, 5, point.Get()), S_FALSE);
    EXPECT_EQ(ray->QueryPlaneIntersection(&aside, 1, point.Get()), S_FALSE);

    VARIANT_BOOL equal;
    EXPECT_EQ(copy->IsEqual(ray.Get(), &equal), S_FALSE);
    EXPECT_EQ(copy->Assign(ray.Get()), S_OK);
    EXPECT_EQ(copy->IsEqual(ray.Get(), &equal), S_OK);
    // One unit back from z = 4 is 5. Counted in lengths of the vector, which is 2 long, it would
    // be 6.
    copy->QueryPointByDistance(-1, point.Get());
    EXPECT_EQ(point->PositionZ(), (WKSPointZ{0, 0, 5}));

    for (double y = 1; y < 20; ++y) {  // some of these change in their last digit when made unit vectors twice
        // The lengths are roots of 10 + y * y, such as that of 11 for y = 1. None is a whole
        // number.
        const auto slanted = RayFrom({0, 0, 0}, {1, y, 3});
        copy->Assign(slanted.Get());
        EXPECT_EQ(slanted->IsEqual(copy.Get(), &equal), S_OK) << y;
    }
}

}  // namespace ZEPH

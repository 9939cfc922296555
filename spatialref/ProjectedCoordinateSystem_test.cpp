/*
 * Tests a projected coordinate system through its interfaces: points projected and brought back,
 * parameters, streams, definition from parts and the description of the map. System builds the
 * object under test from registry codes. Several tests look at Held(), the definition behind the
 * object, whose code shows whether it still is the registry's own: it turns to 0 once a parameter
 * is changed.
 */
#include "spatialref/ProjectedCoordinateSystem.h"

#include <gtest/gtest.h>

#include "spatialref/MapProjection.h"
#include "spatialref/Parameter.h"
#include "zeph/Library.h"

namespace ZEPH {

namespace {

// The default of 0 is for systems without heights.
ComPtr<ProjectedCoordinateSystem> System(int code, int heights = 0) {
    return Create<ProjectedCoordinateSystem>(projection::SystemPair{
        projection::ByCode<projection::ProjCS>(code), projection::ByCode<projection::VertCS>(heights)});
}

}  // namespace

TEST(ProjectedCoordinateSystem, ProjectsInPlace) {
    const auto utm = System(32633);
    // The central meridian of this zone is 15 degrees with a false easting of 500000, so the first
    // point lands on exactly that. Latitude 100 does not exist: its point is emptied and the call
    // answers S_FALSE, while the points on both sides of it are still converted.
    WKSPoint points[] = {{15, 0}, {15, 100}, {15, 45}};
    EXPECT_EQ(utm->Forward(3, points), S_FALSE);
    EXPECT_NEAR(points[0].x, 500000, 1e-8);
    EXPECT_NEAR(points[0].y, 0, 1e-8);
    EXPECT_TRUE(IsEmpty(points[1]));
    // Takes the third point back from the map coordinates that the call above left in it.
    EXPECT_EQ(utm->Inverse(1, points + 2), S_OK);
    EXPECT_NEAR(points[2].x, 15, 1e-11);
    EXPECT_NEAR(points[2].y, 45, 1e-11);

    // A left edge of -180 asks for longitudes about 0, so the middle of the map comes back as 150.
    WKSPoint pacific{0, 0};
    EXPECT_EQ(System(3832)->InverseFromLongitude(-180, 1, &pacific), S_OK);      // a map round 150 degrees
    EXPECT_NEAR(pacific.x, 150, 1e-11);
    // A negative count is refused as an argument, not taken as an empty list.
    EXPECT_EQ(utm->Forward(-1, points), E_INVALIDARG);
}

TEST(ProjectedCoordinateSystem, NamesItsParametersByItsProjection) {
    const auto utm = System(32633), twin = System(32633);
    double value = 7;
    // This projection has no standard parallel. The failing getter has to leave the caller's value
    // alone, which the 7 shows.
    EXPECT_EQ(utm->GetStandardParallel1(&value), SPATIALREF_E_WRONG_PARAMETER);
    EXPECT_EQ(value, 7);
    EXPECT_EQ(utm->GetScaleFactor(&value), S_OK);
    EXPECT_EQ(value, 0.9996);
    // Moving the meridian makes the system a different one from the registry's. The twin, built
    // from the same code, has to keep its own definition, so the change must not reach anything
    // the two share.
    EXPECT_EQ(utm->PutCentralMeridian(VARIANT_TRUE, 14), S_OK);
    EXPECT_EQ(utm->GetCentralMeridian(VARIANT_TRUE, &value), S_OK);
    EXPECT_EQ(value, 14);
    EXPECT_EQ(utm->IsEqual(twin.Get(), nullptr), S_FALSE);
    EXPECT_EQ(twin->Held()->code, 32633);
    EXPECT_EQ(utm->Held()->code, 0);
}

TEST(ProjectedCoordinateSystem, ReadsWhatItWrites) {
    const auto system = System(2263, 6360);                                      // New York, in feet, with heights
    // A tolerance that the registry's definition does not have. Streams before version 2 lose it,
    // so there the loaded system has the same definition but is not exactly equal.
    system->PutXYTolerance(0.01);
    for (const int32_t version : {0, 1, 2, 3, 100}) {
        ComPtr<IStream> stream;
        CreateMemoryStream(stream.Receive());
        // Set before saving, because the version of the stream decides what is written.
        Query<IDocumentVersion>(stream)->PutVersion(version);
        ASSERT_EQ(system->Save(stream.Get(), false), S_OK);
        stream->Seek(0, SeekOrigin::Begin, nullptr);
        const auto loaded = Create<ProjectedCoordinateSystem>();
        ASSERT_EQ(loaded->Load(stream.Get()), S_OK);
        EXPECT_EQ(loaded->Held(), system->Held()) << version;
        EXPECT_EQ(loaded->IsExactlyEqual(static_cast<IClone*>(system.Get()), nullptr), version >= 2 ? S_OK : S_FALSE);
    }
}

// Loads every beginning of the stream, from nothing to all of it. Just the full length may
// succeed, and after each failure the same object must still be the system it was before, so a
// load may not change it piece by piece.
TEST(ProjectedCoordinateSystem, StaysAsItIsWhenAStreamIsCut) {
    ComPtr<IStream> whole;
    CreateMemoryStream(whole.Receive());
    ASSERT_EQ(System(2263, 6360)->Save(whole.Get(), false), S_OK);
    uint64_t size;
    whole->Seek(0, SeekOrigin::Current, &size);
    const auto utm = System(32633);
    for (uint64_t cut = 0; cut <= size; ++cut) {
        ComPtr<IStream> part;
        CreateMemoryStream(part.Receive());
        whole->Seek(0, SeekOrigin::Begin, nullptr);
        whole->CopyTo(part.Get(), cut, nullptr, nullptr);
        part->Seek(0, SeekOrigin::Begin, nullptr);
        EXPECT_EQ(utm->Load(part.Get()) == S_OK, cut == size) << cut;
        EXPECT_EQ(utm->Held()->code, cut == size ? 2263 : 32633) << cut;
    }
}

TEST(ProjectedCoordinateSystem, DefinesItselfFromParts) {
    const auto made = Create<ProjectedCoordinateSystem>(), utm = System(32633);
    // A name alone is not enough; the geographic system, the unit and the projection are missing.
    EXPECT_EQ(made->Define(u"Mine", nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr),
              SPATIALREF_E_UNDEFINED);
    IParameter* parameters[kMaxParameters];
    ASSERT_EQ(utm->GetParameters(parameters), S_OK);
    ComPtr<IGeographicCoordinateSystem> geographic;
    ComPtr<IProjection> projection;
    ComPtr<ILinearUnit> unit;
    utm->GetGeographicCoordinateSystem(geographic.Receive());
    utm->GetProjection(projection.Receive());
    utm->GetCoordinateUnit(unit.Receive());
    EXPECT_EQ(made->Define(u"Mine", nullptr, nullptr, nullptr, nullptr, geographic.Get(), unit.Get(), projection.Get(),
                           parameters), S_OK);
    // The references in the array belong to the caller, and slots without a parameter are null.
    // The comparisons come after the release, so the new system has to keep what it needs by
    // itself.
    for (IParameter* parameter : parameters) {
        if (parameter) parameter->Release();
    }
    // The name is the one difference between the two, so just the comparison that skips names
    // calls them equal.
    EXPECT_EQ(made->IsEqual(utm.Get(), nullptr), S_FALSE);
    EXPECT_EQ(made->IsEqualExceptNames(utm.Get(), nullptr), S_OK);

    // The geographic side cannot be turned against its map.
    EXPECT_FALSE(Query<IGeographicCoordinateSystemEdit>(geographic));
    EXPECT_EQ(Query<IClone>(geographic)->Assign(Query<IClone>(geographic).Get()), E_FAIL);
}

TEST(ProjectedCoordinateSystem, DescribesItsMap) {
    // The cases cover a north pole at infinity, as a point and as a line on the rim, and maps that
    // repeat sideways or do not.
    const struct { int code; PoleKind north; PoleShape northShape; bool repeats; double centre; } cases[] = {
        {3857, PoleKind::None, PoleShape::Infinite, true, 0},
        {3031, PoleKind::None, PoleShape::Infinite, false, 0},                   // the Antarctic
        {32633, PoleKind::Rim, PoleShape::Point, false, 15},
        {4087, PoleKind::Rim, PoleShape::Line, true, 0},                         // equidistant cylindrical
    };
    for (const auto& c : cases) {
        const auto system = System(c.code);
        PoleKind kind;
        PoleShape shape;
        VARIANT_BOOL repeats;
        double centre;
        WKSEnvelope horizon;
        VARIANT_BOOL included;
        ComPtr<IGeometry> polygon;
        EXPECT_EQ(system->GetNorthPoleKind(&kind), S_OK);
        EXPECT_EQ(system->GetNorthPoleShape(&shape), S_OK);
        system->IsRepeating(&repeats);
        EXPECT_EQ(system->GetCentralLongitude(&centre), S_OK);
        EXPECT_EQ(system->GetGeographicHorizon(&horizon, &included, polygon.Receive()), S_OK);
        EXPECT_TRUE(kind == c.north && shape == c.northShape && (repeats != VARIANT_FALSE) == c.repeats) << c.code;
        EXPECT_NEAR(centre, c.centre, 1e-13);
        // The horizon lies evenly about the central longitude in each case, also where the map
        // does not repeat.
        EXPECT_NEAR((horizon.xMin + horizon.xMax) / 2, c.centre, 1e-6);
    }
    WKSPoint rome{12, 42};
    double angle;
    // The angle is asked for at a point of the map, so Rome is projected first. It lies 3 degrees
    // west of the central meridian, where true north leans to the right of grid north; counted
    // clockwise this comes out negative.
    System(32633)->Forward(1, &rome);
    EXPECT_EQ(System(32633)->GetConvergenceAngle(&rome, VARIANT_TRUE, &angle), S_OK);
    EXPECT_NEAR(angle, -2.008, 2e-3);                                            // atan(tan -3 * sin 42)
}

TEST(ProjectedCoordinateSystem, EverySystemOfTheRegistryHasAGrid) {
    for (const int code : projection::Codes(projection::kProjectedSystem)) {
        const auto system = System(code);
        ASSERT_TRUE(system->Held()) << code;
        const auto& shape = ShapeOf(*system->Held());
        ASSERT_TRUE(shape) << code;
        // Dividing by the unit's factor brings the extent into the units of the system: with
        // 0.3048, a bound of 304.8 becomes 1000. The lower left corner shows whether the grid
        // begins low enough.
        WKSPoint corner{shape->extent.xMin / system->Held()->unit->factor,
                        shape->extent.yMin / system->Held()->unit->factor};
        EXPECT_EQ(system->SnapPoints(1, &corner), S_OK) << code;
    }
}

}  // namespace ZEPH

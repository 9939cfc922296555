#include <gtest/gtest.h>

#include <numbers>

#include "geometry/curves/BezierCurve.h"
#include "geometry/points/Point.h"
#include "geometry/segments/CircularArc.h"
#include "geometry/segments/Line.h"
#include "geometry/segments/SegmentPairs.h"
#include "spatialref/projecting/PointProjection.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

namespace ZEPH {

static ComPtr<ISpatialReference> Reference(int code) {
    ComPtr<ISpatialReference> reference;
    EXPECT_EQ(SpatialReferenceEnvironment::OfThread().CreateSpatialReference(code, reference.Receive()), S_OK) << code;
    return reference;
}

TEST(SegmentProjection, LinesStayInOnePiece) {
    const struct {
        const char* name;
        int from, to;
        LineCore line;  // in geographic coordinates
        double toX;     // where it must end
    } cases[] = {
        {"short, across the 180th meridian", 32660, 4326, {{179.5, 50}, {-179.5, 50}}, 180.5},
        {"the other way", 32660, 4326, {{-179.5, 50}, {179.5, 50}}, -180.5},
        {"long, through the middle of the map", 3857, 4326, {{-170, 10}, {170, 20}}, 170},
        {"past the pole", 3995, 4326, {{170, 80}, {-60, 80}}, 300},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        LineCore mapped = c.line;
        const PointProjection toMap(Reference(c.to).Get(), Reference(c.from).Get());
        EXPECT_EQ(toMap.Run({&mapped.from, 1}) + toMap.Run({&mapped.to, 1}), 2u);
        const auto line = Create<Line>(mapped, Reference(c.from).Get());
        EXPECT_EQ(line->Project(Reference(c.to).Get()), S_OK);
        WKSPoint from, to;
        line->QueryCoordsWKS(&from, &to);
        EXPECT_NEAR(from.x, c.line.from.x, 1e-9);
        EXPECT_NEAR(to.x, c.toX, 1e-9);
    }
}

TEST(SegmentProjection, WhatCannotBeProjected) {
    const auto line = Create<Line>(LineCore{{0, 0}, {0, 95}}, Reference(4326).Get());
    EXPECT_EQ(line->Project(Reference(4258).Get()), GEOMETRY_E_NEEDS_DATUM_TRANSFORMATION);
    EXPECT_EQ(line->Project(Reference(32631).Get()), S_FALSE);
    VARIANT_BOOL isEmpty;
    EXPECT_EQ(line->IsEmpty(&isEmpty), S_OK);
}

TEST(SegmentProjection, HeightsChangeTheirUnits) {
    auto& environment = SpatialReferenceEnvironment::OfThread();
    const auto withHeights = [&](int code, int heightCode) {
        ComPtr<IVerticalCoordinateSystem> heights;
        EXPECT_EQ(environment.CreateVerticalCoordinateSystem(heightCode, heights.Receive()), S_OK);
        const auto reference = Reference(code);
        Query<ISpatialReference3>(reference)->PutVerticalCoordinateSystem(heights.Get());
        return reference;
    };
    environment.SetVerticalCSAware(VARIANT_TRUE);
    for (const int to : {4269, 26918}) {
        const auto line = Create<Line>(LineCore{{-75, 40}, {-75, 41}}, withHeights(4269, 5703).Get());  // metres
        line->PutAttributeAwareness(kVertexZ);
        line->PutZs(100, 200);
        EXPECT_EQ(line->Project(withHeights(to, 6360).Get()), S_OK);  // US feet
        double from, end;
        line->QueryZs(&from, &end);
        EXPECT_NEAR(from, 100 * 3937 / 1200., 1e-9);
        EXPECT_NEAR(end, 200 * 3937 / 1200., 1e-9);
    }
    environment.SetVerticalCSAware(VARIANT_FALSE);
}

TEST(SegmentProjection, ArcsStayArcs) {
    const auto arc =
        Create<CircularArc>(ArcThrough({500e3, 5600e3}, {501e3, 5601e3}, {502e3, 5600e3}), Reference(32632).Get());
    EXPECT_EQ(arc->Project(Reference(32633).Get()), S_OK);
    WKSPoint positions[] = {{500e3, 5600e3}, {501e3, 5601e3}, {502e3, 5600e3}}, middle;
    PointProjection(Reference(32632).Get(), Reference(32633).Get()).Run(positions);
    const auto point = Create<Point>();
    arc->QueryPoint(0, 0.5, VARIANT_TRUE, point.Get());
    middle = point->Position();
    EXPECT_LT(Distance(middle, positions[1]), 0.1);  // half the way is elsewhere on another map
    arc->QueryToWKSPoint(&middle);
    EXPECT_LT(Distance(middle, positions[2]), 1e-9);
}

// In degrees the circle through the same three points is quite another one.
TEST(SegmentProjection, ArcsComeBackFromTheGlobe) {
    for (const CircularArcCore& before :
         {ArcOverChord({500e3, 5600e3}, {502e3, 5601e3}, 2), ArcOverChord({500e3, 5600e3}, {500010, 5600e3}, 0.4)}) {
        const auto arc = Create<CircularArc>(before, Reference(32632).Get());
        EXPECT_EQ(arc->Project(Reference(4326).Get()), S_OK);
        EXPECT_EQ(arc->Project(Reference(32632).Get()), S_OK);
        EXPECT_TRUE(arc->Core().Equals(before, {.xy = 1e-6})) << before.Length();
    }
}

// Two segments that work together do so on one map.
TEST(SegmentProjection, PairsFromTwoMaps) {
    const auto west = Reference(32632), east = Reference(32633);
    const auto street = Create<Line>(LineCore{{500e3, 5600e3}, {500100, 5600e3}}, west.Get()),
               lane = Create<Line>(LineCore{{500090, 5599990}, {500090, 5600090}}, west.Get());
    EXPECT_EQ(lane->Project(east.Get()), S_OK);

    uint16_t crossings = 0;
    const auto crossing = Create<Point>();
    IPoint* const points[] = {crossing.Get()};
    EXPECT_EQ(
        operators::IntersectSegments(street.Get(), 0, lane.Get(), 0, 1, &crossings, points, nullptr, nullptr, nullptr),
        S_OK);
    EXPECT_LT(Distance(crossing->Position(), {500090, 5600e3}), 1e-3);

    // The result counts in the reference of the first, whatever it had before.
    for (const auto& reference : {west, east, Reference(4326)}) {
        const auto fillet = Create<CircularArc>(CircularArcCore{}, reference.Get());
        EXPECT_EQ(fillet->ConstructFilletWithRadius(street.Get(), lane.Get(), 10,
                                                    Create<Point>(WKSPoint{500085, 5600005}, west.Get()).Get()),
                  S_OK);
        EXPECT_EQ(fillet->Project(west.Get()), S_OK);
        EXPECT_LT(Distance(fillet->Core().center, {500080, 5600010}), 0.1);  // the scales of both maps differ
        const auto ramp = Create<CircularArc>(CircularArcCore{}, reference.Get());
        EXPECT_EQ(ramp->ConstructTangentRadiusLength(lane.Get(), VARIANT_FALSE, VARIANT_TRUE, 10, 5), S_OK);
        EXPECT_EQ(ramp->Project(west.Get()), S_OK);
        EXPECT_LT(Distance(ramp->Core().from, {500090, 5600090}), 1e-3);
        const auto bend = Create<BezierCurve>(BezierCore{}, reference.Get());
        EXPECT_EQ(bend->ConstructFromTangents(street.Get(), lane.Get()), S_OK);
        EXPECT_EQ(bend->Project(west.Get()), S_OK);
        EXPECT_LT(Distance(bend->Core().from, {500e3, 5600e3}) + Distance(bend->Core().to, {500090, 5600090}), 1e-3);
    }
}

// What is new counts in the reference of the first point.
TEST(SegmentProjection, PointsFromTwoMaps) {
    const auto west = Reference(32632);
    const auto from = Create<Point>(WKSPoint{500e3, 5600e3}, west.Get()),
               to = Create<Point>(WKSPoint{500100, 5600e3}, west.Get()),
               top = Create<Point>(WKSPoint{500050, 5600050}, west.Get());
    EXPECT_EQ(to->Project(Reference(4326).Get()), S_OK);
    const auto line = Create<Line>();
    const auto arc = Create<CircularArc>();
    const auto crossing = Create<Point>();
    EXPECT_EQ(line->PutCoords(from.Get(), to.Get()), S_OK);
    EXPECT_EQ(arc->ConstructThroughThreePoints(from.Get(), top.Get(), to.Get(), VARIANT_FALSE), S_OK);
    EXPECT_EQ(
        crossing->ConstructAngleIntersection(from.Get(), 0.25 * std::numbers::pi, to.Get(), 0.75 * std::numbers::pi),
        S_OK);
    EXPECT_LT(Distance(line->Core().to, {500100, 5600e3}), 1e-3);
    EXPECT_LT(Distance(arc->Core().center, {500050, 5600e3}), 1e-3);
    EXPECT_LT(Distance(crossing->Position(), {500050, 5600050}), 1e-3);
}

TEST(SegmentProjection, ArcsSnapByTheirEnds) {
    const WKSPoint from{500000.00001, 5600000.00001}, to{500100.00001, 5600000.00001};
    for (const auto& [sweep, snapped] : {std::pair{1.0, 1.0}, {-5.0, -5.0}, {1e-5, 0.0}}) {  // the last is too flat
        const auto arc = Create<CircularArc>(ArcOverChord(from, to, sweep), Reference(32632).Get());
        EXPECT_EQ(arc->SnapToSpatialReference(), S_OK);
        EXPECT_LT(Distance(arc->Core().to, {500100, 5600000}), 1e-8);
        EXPECT_NEAR(arc->Core().sweep, snapped, 1e-6);
    }
}

}  // namespace ZEPH

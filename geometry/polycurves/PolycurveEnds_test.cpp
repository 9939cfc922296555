// What holds at the corners and ends of lines, whatever kinds of segments meet there.

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "geometry/paths/Path.h"
#include "math/curves/EllipticArcFitting.h"
#include "spatialref/systems/TestReferences.h"
#include "zeph/Enumerators.h"

namespace ZEPH {

// One of each kind, which bends by little.
static std::array<AnySegment, 4> KindsBetween(const WKSPoint& from, const WKSPoint& to) {
    const WKSPoint third = from + (1.0 / 3) * (to - from), bend = 0.02 * LeftNormal(to - from);
    const CircularArcCore arc = ArcThrough(from, Midpoint(from, to) + bend, to);
    EllipticArcCore ellipse = EllipticArcOf(ArcThrough({0, 0}, {0.5, 0.1}, {1, 0}));
    ellipse.Map(Affine2::Scale(1, 0.3));
    return {LineCore{from, to}, arc, BezierCore{from, third + bend, to - (third - from) + bend, to, false, false},
            WithEnds(ellipse, from, to)};
}

static ComPtr<PolyBase> Corner(const AnySegment& first, const AnySegment& second, bool isRepeated) {
    PolycurveData data;
    data.StartPart();
    std::visit([&](const auto& core) { data.Add(core.from); }, first);
    if (isRepeated) data.Add(data.points.back());
    data.AddCurve(first);
    if (isRepeated) data.Add(data.points.back() + WKSPoint{0, 1e-9});  // nearly, as rounding leaves it
    data.AddCurve(second);
    return NewPolycurve(std::move(data), nullptr);
}

TEST(PolycurveEnds, OneSideOfACornerWhoeverAsks) {
    const WKSPoint tip{10, 0};
    for (const WKSPoint& end : {WKSPoint{0, 3}, WKSPoint{0, -3}}) {
        const bool isRight = end.y > 0;  // outside of a left turn
        for (const AnySegment& first : KindsBetween({0, 0}, tip)) {
            for (const AnySegment& second : KindsBetween(tip, end)) {
                for (int choice = 0; choice < 8; ++choice) {
                    const uint32_t extension = choice & 1 ? ExtendBothTangents : ExtendNowhere;
                    const auto line = Corner(first, second, choice & 2);
                    const auto query = Create<Point>(WKSPoint{12, choice & 4 ? -0.5 : 0.5});
                    SCOPED_TRACE(testing::Message() << first.index() << ' ' << second.index() << ' ' << choice);
                    VARIANT_BOOL right = VARIANT_FALSE;
                    ASSERT_EQ(line->QueryPointAndDistance(extension, query.Get(), VARIANT_FALSE, nullptr, nullptr,
                                                          nullptr, &right),
                              S_OK);
                    EXPECT_EQ(right != VARIANT_FALSE, isRight);
                    ComPtr<IEnumPointAndDistance> all;
                    ComPtr<IPoint> point;
                    int32_t part = 0, segment = 0;
                    ASSERT_EQ(line->QueryPointsAndDistances(extension, -1, query.Get(), VARIANT_FALSE, nullptr,
                                                            all.Receive()),
                              S_OK);
                    ASSERT_EQ(all->Next(point.Receive(), &part, &segment), S_OK);
                    all->IsRightSide(&right);
                    EXPECT_EQ(right != VARIANT_FALSE, isRight);
                }
            }
        }
    }
}

// Above the tip of an ogee arch, whose sides may cross there once its corners are rounded.
TEST(PolycurveEnds, OutsideOfATip) {
    const WKSPoint tip{691000.1, 5335000.2};
    for (const double turn : {-0.001, 0.0, 0.001}) {
        const auto at = [&](double x, double y) { return tip + Rotate({x, y}, turn); };
        const auto arch =
            Corner(ArcAbout(at(-2, 0), at(-1, -std::sqrt(3)), tip, true, true),
                   ArcAbout(tip + WKSPoint{2, 0}, tip, tip + WKSPoint{1, -std::sqrt(3)}, true, true), false);
        for (const double aside : {-0.001, 0.0, 0.001}) {
            VARIANT_BOOL right = VARIANT_TRUE;
            const auto query = Create<Point>(tip + WKSPoint{aside, 0.2});
            arch->QueryPointAndDistance(ExtendNowhere, query.Get(), VARIANT_FALSE, nullptr, nullptr, nullptr, &right);
            EXPECT_FALSE(right) << turn << ' ' << aside;
        }
    }
}

// A track and its branch, which leaves it tangentially.
TEST(PolycurveEnds, OutsideOfACusp) {
    const WKSPoint tip{412345.678, 5712345.678};
    for (const double side : {1, -1}) {
        const WKSPoint center = tip + WKSPoint{5, side * 12}, end = center + WKSPoint{-12, side * -5};
        const WKSPoint start = tip + WKSPoint{-60, side * 25};  // along the tangent
        const auto line = Corner(LineCore{start, tip}, ArcAbout(center, tip, end, side < 0, true), false);
        for (const double beyond : {-0.5, 0.5}) {
            VARIANT_BOOL right = VARIANT_FALSE;
            const auto query = Create<Point>(tip + WKSPoint{2, beyond});
            line->QueryPointAndDistance(ExtendNowhere, query.Get(), VARIANT_FALSE, nullptr, nullptr, nullptr, &right);
            EXPECT_EQ(right != VARIANT_FALSE, side > 0) << beyond;
        }
    }
}

// Extended, the second arc's circle runs through the first one as well.
TEST(PolycurveEnds, PlacesOnABendAreNotBeyondIt) {
    const auto at = [](double angle) { return WKSPoint{5 * std::cos(angle), 5 * std::sin(angle)}; };
    const auto bend = Corner(ArcThrough(at(0), at(0.5), at(1)), ArcThrough(at(1), at(1.5), at(2)), false);
    for (double angle = 0.05; angle < 2; angle += 0.1) {
        double along = 0;
        EXPECT_EQ(bend->QueryPointAndDistance(ExtendBothCurves, Create<Point>(1.05 * at(angle)).Get(), VARIANT_FALSE,
                                              nullptr, &along, nullptr, nullptr),
                  S_OK);
        EXPECT_NEAR(along, 5 * angle, 1e-5);
    }
}

// Both stops lie outside of the corner where the line begins and ends.
TEST(PolycurveEnds, ACircularLineHasOneSideAtItsTerminus) {
    const auto line = FromText("LINESTRING (0 0, 100 100, 0 100, 1e-9 0)");
    for (const WKSPoint& stop : {WKSPoint{-1, -20}, WKSPoint{-10, -5}}) {
        VARIANT_BOOL right = VARIANT_FALSE;
        ASSERT_EQ(Query<ICurve>(line)->QueryPointAndDistance(ExtendNowhere, Create<Point>(stop).Get(), VARIANT_FALSE,
                                                             nullptr, nullptr, nullptr, &right),
                  S_OK);
        EXPECT_TRUE(right);
    }
}

TEST(PolycurveEnds, RepeatedEndsLeadOn) {
    for (const char* text : {"LINESTRING Z (0 0 1, 0 0 1, 4 3 1, 4 3 1)", "LINESTRING Z (0 0 1, 4 3 1)"}) {
        const auto line = FromText(text);
        const auto point = Create<Point>();
        const auto tangent = CreateObject<ILine>(CLSID_Line);
        double angle = 0;
        for (const auto& [distance, expected] : {std::pair(-5.0, WKSPoint{-4, -3}), {10.0, {8, 6}}}) {
            EXPECT_EQ(Query<ICurve>(line)->QueryPoint(ExtendBothCurves, distance, VARIANT_FALSE, point.Get()), S_OK);
            EXPECT_LE(Distance(point->Position(), expected), 1e-14) << text;
            EXPECT_EQ(Query<ICurve3D>(line)->QueryPoint3D(ExtendBothCurves, distance, VARIANT_FALSE, point.Get()),
                      S_OK);
            EXPECT_LE(Distance(point->Position(), expected), 1e-14) << text;
        }
        for (const double distance : {0.0, 5.0}) {
            EXPECT_EQ(Query<ICurve>(line)->QueryTangent(0, distance, VARIANT_FALSE, 1, tangent.Get()), S_OK) << text;
            EXPECT_EQ(tangent->Angle(&angle), S_OK);
            EXPECT_DOUBLE_EQ(angle, std::atan2(3, 4));
        }
    }
    // A double click leaves a side below the tolerance, which has no direction either.
    const auto clicked = FromText("LINESTRING (500000 0, 500004 3, 500004.0006 2.9995)", Reference(25832).Get());
    const auto point = Create<Point>();
    EXPECT_EQ(Query<ICurve>(clicked)->QueryPoint(ExtendTangentAtEnd, 10, VARIANT_FALSE, point.Get()), S_OK);
    EXPECT_LE(Distance(point->Position(), {500008, 6}), 0.002);
}

TEST(PolycurveEnds, StretchedCurvesFollowTheirExactImage) {
    const auto origin = Create<Point>(WKSPoint{0, 0});
    const auto kinds = KindsBetween({0, 0}, {10, 5});
    std::vector<AnySegment> curves(kinds.begin(), kinds.end());
    curves.push_back(
        ArcThrough({0, 0}, {4.998, 2.504}, {10, 5}));  // so flat that a circle is near, whatever it becomes
    for (const AnySegment& first : curves) {
        const auto line = Corner(first, LineCore{{10, 5}, {0, 9}}, false);
        const PolycurveData before = CopyOf(line->View());
        ASSERT_EQ(line->Scale(origin.Get(), 3, 0.5), S_OK);
        for (double parameter = 0.1; parameter < 1; parameter += 0.2) {
            const WKSPoint p = std::visit([&](const auto& core) { return core.PointAt(parameter); }, first);
            const auto query = Create<Point>(WKSPoint{3 * p.x, 0.5 * p.y});
            double distance = 1;
            line->QueryPointAndDistance(0, query.Get(), VARIANT_FALSE, nullptr, nullptr, &distance, nullptr);
            EXPECT_LE(distance, 1e-11) << first.index();
        }
        ASSERT_EQ(line->Scale(origin.Get(), 1 / 3.0, 2), S_OK);
        const PolycurveView after = line->View();
        ASSERT_EQ(after.curves.size(), before.curves.size());
        if (after.HasCurves()) { EXPECT_EQ(after.curves[0].Kind(), before.curves[0].Kind()); }
    }
}

TEST(PolycurveEnds, SpaceNeedsHeights) {
    const char* const text = "LINESTRING ZM (0 0 0 1, 10 0 0 2, 20 0 0 3)";
    const auto line = FromText(text);
    Query<ITopologicalOperator2>(line)->PutIsKnownSimple(VARIANT_TRUE);
    const auto points = FromText("MULTIPOINT M (2 0 5, 18 0 50)"), point = FromText("POINT (2 2)");
    ComPtr<IEnumVertex> vertices;
    Query<IPointCollection>(points)->GetEnumVertices(vertices.Receive());
    ComPtr<IEnumSplitPoint> splits;
    EXPECT_EQ(Query<IMSegmentation4>(line)->CalibrateByDistanceAtPoints3D(vertices.Get(), 7, VARIANT_FALSE, -1,
                                                                          splits.Receive()),
              GEOMETRY_E_MISSING_Z);
    double along = 0, distance = 0;
    EXPECT_EQ(Query<ICurve3D>(line)->QueryPointAndDistance3D(0, Query<IPoint>(point).Get(), VARIANT_FALSE, nullptr,
                                                             &along, &distance),
              GEOMETRY_E_MISSING_Z);
    EXPECT_EQ(Query<IProximityOperator3D>(line)->ReturnDistance3D(point.Get(), &distance), GEOMETRY_E_MISSING_Z);
    EXPECT_EQ(Query<IMSegmentation2>(line)->SetMsAsDistanceFromPoint(Create<Point>().Get(), 1, 0, VARIANT_FALSE),
              GEOMETRY_E_UNSUITABLE_ARGUMENTS);
    EXPECT_EQ(ToText(line), text);

    // What lies between two heights is enough.
    const auto partly = FromText("LINESTRING Z (0 0 0, 10 0 nan, 20 0 0, 30 0 0)");
    const auto above = FromText("POINT Z (25 0 2)"), nearest = FromText("POINT EMPTY");
    EXPECT_EQ(Query<ICurve3D>(partly)->QueryPointAndDistance3D(0, Query<IPoint>(above).Get(), VARIANT_FALSE,
                                                               Query<IPoint>(nearest).Get(), nullptr, &distance),
              S_OK);
    EXPECT_EQ(distance, 2);
}

}  // namespace ZEPH

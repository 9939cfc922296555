#include <gtest/gtest.h>

#include "geometry/paths/PathBase.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "spatialref/systems/TestReferences.h"
#include "transform/AffineTransformation3D.h"
#include "transform/ProjectiveTransformation2D.h"

namespace ZEPH {

// Wherever a point of a curve goes by itself, the curve goes.
TEST(CurveTransform, PassesTheImagesOfItsPoints) {
    const auto photo = Create<ProjectiveTransformation2D>(), steep = Create<ProjectiveTransformation2D>();
    Check(photo->PutCoefficients(TransformDirection::Forward, std::array{1., 0., 3., 0., 1., 0., 0.01, 0.004}.data()));
    Check(steep->PutCoefficients(TransformDirection::Forward, std::array{1., 0., 0., 0., 1., 0., 0., 0.09}.data()));
    const auto stretched = Create<AffineTransformation3D>();
    Check(stretched->Scale3D(1, 3, 1));
    const struct {
        const char* name;
        ITransformation& transformation;
        WKSPoint (*map)(const WKSPoint&);
    } cases[] = {
        {"onto a photo", *photo,
         [](const WKSPoint& p) {
             return 1 / (1 + 0.01 * p.x + 0.004 * p.y) * WKSPoint{p.x + 3, p.y};
         }},
        {"an arc whose circle reaches beyond the horizon", *steep,
         [](const WKSPoint& p) { return 1 / (1 + 0.09 * p.y) * p; }},
        {"stretched in space", *stretched,
         [](const WKSPoint& p) {
             return WKSPoint{p.x, 3 * p.y};
         }},
    };
    const AnySegment curves[] = {
        ArcThrough({0, 0}, {5, 2}, {10, 0}),
        ArcOfAngles({10, 5}, 5, 3 * std::numbers::pi / 2, 2 * std::numbers::pi),
        BezierCore{{10, 0}, {20, 5}, {20, -5}, {30, 0}},
    };
    PolycurveData data;
    data.StartPart();
    data.Add({0, 0});
    for (const AnySegment& curve : curves) data.AddCurve(curve);
    for (const auto& c : cases) {
        const auto part = NewPart(data, nullptr, 0);
        const auto there = NewPolycurve(data, nullptr);
        ASSERT_EQ(part->Transform(TransformDirection::Forward, &c.transformation), S_OK) << c.name;
        ASSERT_EQ(there->Transform(TransformDirection::Forward, &c.transformation), S_OK) << c.name;
        const auto back = NewPolycurve(CopyOf(part->View()), nullptr);
        ASSERT_EQ(back->Transform(TransformDirection::Reverse, &c.transformation), S_OK) << c.name;
        for (const AnySegment& curve : curves) {
            for (const double parameter : {0.1, 0.3, 0.6, 0.95}) {
                const WKSPoint p = std::visit([&](const auto& core) { return core.PointAt(parameter); }, curve);
                double aside = -1, asideBack = -1;
                Check(there->ReturnDistance(Create<Point>(c.map(p))->This(), &aside));
                Check(back->ReturnDistance(Create<Point>(p)->This(), &asideBack));
                EXPECT_NEAR(aside, 0, 1e-4) << c.name << ", curve " << curve.index() << " at " << parameter;
                EXPECT_NEAR(asideBack, 0, 1e-4) << c.name << ", curve " << curve.index() << " at " << parameter;
            }
        }
    }
}

// A plan in millimetres becomes one in metres: a round column rises by less than the tolerance then.
TEST(CurveTransform, RoundWallsStayRoundInAnotherUnit) {
    const auto plan = Reference(25832);
    Check(Query<ISpatialReferenceTolerance>(plan)->PutXYTolerance(1));
    PolycurveData column{.areas = true};
    column.StartPart();
    column.Add({25, 0});
    column.AddCurve(ArcOfAngles({0, 0}, 25, 0, -std::numbers::pi));
    column.Add({25, 0});
    const auto polygon = NewPolycurve(std::move(column), plan.Get());
    Check(polygon->Scale(Create<Point>(WKSPoint{0, 0}, plan.Get()).Get(), 0.001, 0.001));
    double area = 0;
    Check(polygon->GetArea(&area));
    EXPECT_NEAR(area, std::numbers::pi * 0.025 * 0.025 / 2, 1e-9);
}

}  // namespace ZEPH

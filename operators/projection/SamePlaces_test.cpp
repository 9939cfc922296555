// The same points come to the same places, whatever kind of geometry they are in.

#include <gtest/gtest.h>

#include <functional>

#include "geometry/formats/TestGeometries.h"
#include "geometry/segments/CircularArc.h"
#include "spatialref/systems/NewReference.h"
#include "zeph/ClassIds.h"
#include "zeph/DatumTransformations.h"
#include "zeph/Library.h"
#include "zeph/Paths.h"

namespace ZEPH {

namespace {

using Points = std::vector<WKSPoint>;

ComPtr<ISpatialReference> Reference(int code) {
    return Query<ISpatialReference>(NewReference({projection::ByCode<projection::CoordSys>(code), nullptr}));
}

const Points kSquare{{500000, 5500000}, {500000, 5500100}, {500100, 5500100}, {500100, 5500000}, {500000, 5500000}};

ComPtr<IGeometry> OfPoints(const GUID& classId) {
    auto geometry = CreateObject<IGeometry>(classId);
    Check(Query<IPointCollection4>(geometry)->SetWKSPoints(static_cast<int32_t>(kSquare.size()), kSquare.data()));
    return geometry;
}

// Its corners are those of the square.
ComPtr<IGeometry> OfArcs(const GUID& classId) {
    auto geometry = CreateObject<IGeometry>(classId);
    for (size_t i = 1; i < kSquare.size(); ++i) {
        const WKSPoint &from = kSquare[i - 1], &to = kSquare[i], side = to - from;
        const auto arc =
            Create<CircularArc>(ArcThrough(from, 0.5 * (from + to) + 0.2 * WKSPoint{-side.y, side.x}, to, {}));
        Check(Query<ISegmentCollection>(geometry)->AddSegment(Query<ISegment>(arc).Get(), nullptr, nullptr));
    }
    return geometry;
}

ComPtr<IGeometry> Surface() {
    const auto ring = CreateObject<IGeometry>(CLSID_Ring);
    std::vector<WKSPointZ> points;
    for (const WKSPoint& p : kSquare) points.push_back({p.x, p.y, 0});
    Check(Query<IZAware>(ring)->PutZAware(VARIANT_TRUE));
    Check(Query<IPointCollection4>(ring)->SetWKSPointZs(static_cast<int32_t>(points.size()), points.data()));
    auto surface = CreateObject<IGeometry>(CLSID_MultiPatch);
    Check(Query<IGeometryCollection>(surface)->AddGeometry(ring.Get(), nullptr, nullptr));
    return surface;
}

ComPtr<IGeometry> Bag() {
    auto bag = CreateObject<IGeometry>(CLSID_GeometryBag);
    Check(Query<IGeometryCollection>(bag)->AddGeometry(OfPoints(CLSID_Polygon).Get(), nullptr, nullptr));
    return bag;
}

Points VerticesOf(IGeometry& geometry) {
    if (const auto point = Query<IPoint>(&geometry)) return {PositionOf(point.Get())};
    const auto points = Query<IPointCollection>(&geometry);
    if (!points) {
        ComPtr<IGeometry> member;
        Check(Query<IGeometryCollection>(&geometry)->GetGeometry(0, member.Receive()));
        return VerticesOf(*member);
    }
    int32_t count = 0;
    Check(points->PointCount(&count));
    Points vertices;
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IPoint> point;
        Check(points->GetPoint(i, point.Receive()));
        vertices.push_back(PositionOf(point.Get()));
    }
    return vertices;
}

const struct {
    const char* name;
    std::function<ComPtr<IGeometry>()> make;
} kKinds[] = {
    {"point", [] { return ComPtr<IGeometry>(Create<Point>(kSquare[0])->This()); }},
    {"multipoint", [] { return OfPoints(CLSID_Multipoint); }},
    {"path", [] { return OfPoints(CLSID_Path); }},
    {"ring", [] { return OfPoints(CLSID_Ring); }},
    {"polyline", [] { return OfPoints(CLSID_Polyline); }},
    {"polygon", [] { return OfPoints(CLSID_Polygon); }},
    {"path of arcs", [] { return OfArcs(CLSID_Path); }},
    {"polygon of arcs", [] { return OfArcs(CLSID_Polygon); }},
    {"surface", Surface},
    {"triangles", [] { return OfPoints(CLSID_TriangleStrip); }},
    {"bag", Bag},
};

}  // namespace

TEST(EveryGeometry, ComesToTheSamePlaces) {
    const auto datums = CreateObject<IGeoTransformation>(CLSID_GeocentricTranslation);
    ASSERT_EQ(datums->PutSpatialReferences(Reference(4326).Get(), Reference(4230).Get()), S_OK);
    const struct {
        const char* name;
        std::function<HRESULT(IGeometry&)> run;
        int reference;  // afterwards
    } operations[] = {
        {"Project", [](IGeometry& g) { return g.Project(Reference(3035).Get()); }, 3035},
        {"Project to degrees", [](IGeometry& g) { return g.Project(Reference(4326).Get()); }, 4326},
        {"Move", [](IGeometry& g) { return Query<ITransform2D>(&g)->Move(10, 20); }, 32633},
        {"Transform by a change of datum",
         [&](IGeometry& g) {
             return Query<ITransform2D>(&g)->Transform(TransformDirection::Forward,
                                                       Query<ITransformation>(datums).Get());
         },
         4230},
    };
    for (const auto& operation : operations) {
        Points expected;
        for (const WKSPoint& p : kSquare) {
            const ComPtr<IGeometry> point(Create<Point>(p, Reference(32633).Get())->This());
            ASSERT_EQ(operation.run(*point), S_OK);
            expected.push_back(PositionOf(Query<IPoint>(point).Get()));
        }
        for (const auto& kind : kKinds) {
            for (const bool looksAtSegment : {false, true}) {
                SCOPED_TRACE(std::string(operation.name) + " of a " + kind.name +
                             (looksAtSegment ? ", looked at" : ""));
                const auto geometry = kind.make();
                ASSERT_EQ(geometry->PutSpatialReference(Reference(32633).Get()), S_OK);
                ComPtr<ISegment> segment;
                const auto segments = Query<ISegmentCollection>(geometry);
                if (looksAtSegment && segments) Check(segments->GetSegment(1, segment.Receive()));
                ASSERT_EQ(operation.run(*geometry), S_OK);

                ComPtr<ISpatialReference> reference;
                int32_t code = 0;
                geometry->GetSpatialReference(reference.Receive());
                reference->GetFactoryCode(&code);
                EXPECT_EQ(code, operation.reference);
                // Curves may have become lines, with vertices between the corners.
                const Points vertices = VerticesOf(*geometry);
                for (const WKSPoint& corner : kind.name == std::string("point") ? Points{expected[0]} : expected) {
                    const auto isThere = [&](const WKSPoint& p) {
                        return Distance(p, corner) < 1e-12 * Length(corner);
                    };
                    EXPECT_TRUE(std::ranges::any_of(vertices, isThere));
                }
            }
        }
    }
}

// A trial only tells, and one hint empties.
TEST(EveryGeometry, FollowsTheHintsOfAProjection) {
    for (const auto& kind : kKinds) {
        SCOPED_TRACE(kind.name);
        const auto geometry = Query<IGeometry4>(kind.make());
        if (!geometry) continue;  // paths and rings only project
        ASSERT_EQ(geometry->PutSpatialReference(Reference(32633).Get()), S_OK);
        const Points before = VerticesOf(*geometry);
        EXPECT_EQ(geometry->ProjectWithHint(Reference(3035).Get(), ProjectionHintTrial), S_OK);
        EXPECT_EQ(VerticesOf(*geometry), before);
        EXPECT_EQ(geometry->ProjectWithHint(Reference(3035).Get(), ProjectionHintEmpty), S_OK);
        VARIANT_BOOL isEmpty = VARIANT_FALSE;
        geometry->IsEmpty(&isEmpty);
        EXPECT_TRUE(isEmpty);
    }
}

}  // namespace ZEPH

// New shapes made from given ones: convex hulls and offset curves.

#include <cmath>

#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"
#include "service/operations/Units.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Operators.h"

namespace ZEPH {

// Convex hull

// Of all vertices, and of those that replace curves.
static ComPtr<IGeometry> ConvexHullOf(const PreparedReference& reference, const Geometries& geometries) {
    const auto vertices = NewObject<IPointCollection>(CLSID_Multipoint);
    const auto multipoint = Query<IGeometry>(vertices);
    Check(multipoint->PutSpatialReference(reference));
    ForEach(geometries, reference, [&](IGeometry& geometry) {
        if (!Query<IPoint>(&geometry) && !Query<IPolycurve>(&geometry) && !Query<IMultipoint>(&geometry)) {
            throw FailedCall{E_INVALIDARG};
        }
        ComPtr<IGeometry> source = &geometry;
        VARIANT_BOOL hasCurves = VARIANT_FALSE;
        if (const auto segments = Query<ISegmentCollection>(source)) Check(segments->HasNonLinearSegments(&hasCurves));
        // Of long curves only the outermost stretches count, which their own hull knows.
        if (hasCurves) Check(Query<ITopologicalOperator>(&geometry)->ConvexHull(source.Receive()));
        if (Query<IPoint>(source)) {  // a copy, as it takes over what the multipoint is aware of
            return Check(vertices->AddPoint(Query<IPoint>(CopyOf(*source)).Get(), nullptr, nullptr));
        }
        Check(vertices->AddPointCollection(Require<IPointCollection>(source, kWrongGeometryKind).Get()));
    });
    ComPtr<IGeometry> hull;
    Check(Query<ITopologicalOperator>(vertices)->ConvexHull(hull.Receive()));
    Check(hull->PutSpatialReference(nullptr));
    return hull;
}

HRESULT GeometryServer::ConvexHull(ISpatialReference* reference, IGeometryArray* geometries, IGeometry** hull) {
    if (!reference || !geometries || !hull) return MissingArgument(reference);
    return AtBoundary([&] {
        *hull = ConvexHullOf(reference, ElementsOf(*geometries)).Detach();
        return S_OK;
    });
}

void RestConvexHull(RestRequest& request) {
    Geometries geometries;
    ComPtr<ISpatialReference> reference;
    request.Read({{"geometries", geometries, kRequired}, {"sr", reference, kRequired}});
    request.WriteTyped(*ConvexHullOf(reference.Get(), geometries));
}

// Offset

struct OffsetOrder {
    double distance;
    ILinearUnit* unit;
    int32_t how;  // OffsetHow, and 1 to simplify
    double bevelRatio;
};

static Geometries OffsetAll(const PreparedReference& reference, const Geometries& geometries,
                            const OffsetOrder& order) {
    const double distance = order.distance * UnitsPerUnit(order.unit, reference);
    double tolerance = kNoValue;
    if (const auto holder = Query<ISpatialReferenceTolerance>(reference)) Check(holder->GetXYTolerance(&tolerance));
    const ToleranceScope inForce(tolerance, Enclosing::Replace);
    const double maxDeviation = std::isnan(tolerance) ? 0.01 * distance : 10 * tolerance;

    Geometries results;
    ForEach(geometries, reference, [&](IGeometry& geometry) {
        const GeometryTypeCode type = TypeOf(geometry);
        if (type != GeometryTypeCode::Polygon && type != GeometryTypeCode::Polyline) Fail(kNeitherLineNorPolygon);
        const auto result = NewObject<IGeometry>(type == GeometryTypeCode::Polygon ? CLSID_Polygon : CLSID_Polyline);
        Check(Require<IConstructCurve4>(result, kNeitherLineNorPolygon)
                  ->ConstructOffsetEx(Query<IPolycurve>(&geometry).Get(), distance, maxDeviation,
                                      static_cast<OffsetHow>(order.how & ~1), order.how & 1, order.bevelRatio));
        results.push_back(result);
    });
    PutReference(results, nullptr);
    return results;
}

HRESULT GeometryServer::Offset(ISpatialReference* reference, IGeometryArray* geometries, double distance,
                               ILinearUnit* unit, int32_t offsetHow, double bevelRatio, IGeometryArray** results) {
    if (!reference || !geometries || !results) return MissingArgument(reference);
    return AtBoundary([&] {
        const OffsetOrder order{distance, unit, offsetHow, bevelRatio};
        *results = ListOf<IGeometryArray>(OffsetAll(reference, ElementsOf(*geometries), order)).Detach();
        return S_OK;
    });
}

void RestOffset(RestRequest& request) {
    Geometries geometries;
    ComPtr<ISpatialReference> reference;
    std::optional<double> distance;
    ComPtr<IUnit> unit;
    OffsetHow how = OffsetMitered;
    double bevelRatio = 0;
    bool simplifies = false;
    request.Read({{"geometries", geometries, kRequired},
                  {"sr", reference, kRequired},
                  {"offsetDistance", distance},
                  {"offsetUnit", unit},
                  {"offsetHow", how, kRequired},
                  {"bevelRatio", bevelRatio},
                  {"simplifyResult", simplifies}});
    if (!distance) FailMissingElement(u"offsetDistance");
    const auto linear = Query<ILinearUnit>(unit);
    if (unit && !linear) Fail(kWrongUnitKind, IRESTRequestHandler::Id);
    Simplify(geometries, reference.Get());
    request.WriteTyped(OffsetAll(reference.Get(), geometries, {*distance, linear.Get(), how | simplifies, bevelRatio}));
}

}  // namespace ZEPH

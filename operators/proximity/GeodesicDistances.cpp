// Distances on the spheroid, between geometries in longitudes and latitudes.

#include "geometry/base/GeometryObject.h"
#include "geometry/base/PolycurveProjection.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/editing/Densify.h"
#include "geometry/polycurves/measures/OnGlobe.h"
#include "math/polycurves/Longitudes.h"
#include "math/polycurves/PolycurveData.h"
#include "operators/environment/EnvironmentBodies.h"
#include "operators/proximity/GeodesicSearch.h"
#include "operators/proximity/NearestPointPairs.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/projecting/PointProjection.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/ProjectionPairs.h"

namespace ZEPH::operators {

using Type = GeometryTypeCode;

static bool IsServed(Type type) { return (type >= Type::Point && type <= Type::Polygon) || type == Type::Line; }

static GeodesicTree TreeOf(const GeodeticFrame& frame, const Operand& operand, projection::CurveType type) {
    std::vector<GeodeticSegment> segments;
    if (operand.ArePoints()) {
        for (const WKSPoint& p : operand.Points()) {
            const WKSPoint position = frame.ToRadians(p);
            segments.push_back({position, position, type});
        }
    } else {
        for (const PolySegment& segment : Segments(operand.View())) {
            segments.push_back({frame.ToRadians(segment.from), frame.ToRadians(segment.to), type});
        }
    }
    return GeodesicTree(frame.Ellipsoid(), std::move(segments));
}

// A geometry without a reference is in that of the question. Curves become lines that stray by no more than the tolerance.
static ComPtr<IGeometry> OnGlobe(IGeometry& geometry, Type type, ISpatialReference& reference,
                                 ISpatialReference& globe) {
    const auto stated = SpatialReferenceOf(geometry);
    ISpatialReference& own = stated ? *stated : reference;
    const bool isThere = SpatialReferencesEqual(&own, &globe) || IsEmptyGeometry(geometry);
    if (type != Type::Point && type != Type::Multipoint) {
        const PolycurveView& view = ViewOf(geometry);
        if (isThere && !view.HasCurves()) return ComPtr(&geometry);
        const ToleranceScope tolerances(&own, kNoValue, 0, Enclosing::Replace);
        const PolycurveData lines = CurvesAsLines(view, {.maxDeviation = tolerances.xy}, tolerances);
        return ComPtr<IGeometry>(NewPolycurve(ZEPH::OnGlobe(lines.View(), own, globe), &globe)->This());
    }
    if (isThere) return ComPtr(&geometry);
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&geometry)->Clone(copy.Receive()));
    const auto projected = RequiredInterface<IGeometry>(copy);
    Check(projected->PutSpatialReference(&own));
    Check(projected->Project(&globe));
    return projected;
}

// The sides of areas as they run on the spheroid, drawn in longitudes and latitudes.
static PolycurveData Densified(const GeodeticFrame& frame, const PolycurveView& view, projection::CurveType type) {
    constexpr double kStep = 1000;  // metres
    PolycurveData data{.areas = view.areas};
    std::vector<GeodeticVertex> line;
    double lastX = kNoValue;
    for (const PolySegment& segment : Segments(view)) {
        if (segment.index == 0) {
            data.StartPart();
            lastX = kNoValue;
        }
        line.clear();
        DensifyGeodetic(frame, segment.from, segment.to, type, kStep, lastX, line);
        if (!line.empty() && !segment.isLast) line.pop_back();  // the next segment begins there
        for (const GeodeticVertex& vertex : line) data.Add(vertex.point);
    }
    return data;
}

// Whether longitudes leave the usual turn, or jump from one of its ends to the other.
static bool LeavesTurn(Operand& operand, double half) {
    const WKSEnvelope& extent = operand.Extent();
    if (extent.xMin < -half || extent.xMax > half) return true;
    if (operand.ArePoints() || !(Width(extent) > half)) return false;
    for (const PolySegment& segment : Segments(operand.View())) {
        if (std::abs(segment.to.x - segment.from.x) > half) return true;
    }
    return false;
}

// All of it in the usual turn. Lines that reach beyond it come once more, a turn aside.
static void FoldDrawing(PolycurveData& drawing, bool arePoints, ISpatialReference& globe, double half) {
    if (arePoints) {
        for (WKSPoint& p : drawing.points) p.x = std::remainder(p.x, 2 * half);
        return;
    }
    FoldIntoTurn(drawing, globe, nullptr, 0);
    const WKSEnvelope extent = EnvelopeOf(drawing.points);
    const double aside = extent.xMax > half ? -2 * half : extent.xMin < -half ? 2 * half : 0;
    if (drawing.areas || aside == 0) return;
    PolycurveData again = drawing;
    for (WKSPoint& p : again.points) p.x += aside;
    drawing.Append(again.View());
}

// A point that they share when drawn, areas with their insides.
static std::optional<WKSPoint> SharedPosition(const GeodeticFrame& frame, ISpatialReference& globe, Operand& a,
                                              Operand& b, bool densify, projection::CurveType type,
                                              const Tolerances& tolerances) {
    if (!a.AreAreas() && !b.AreAreas()) return std::nullopt;
    const ApproachGoal contact{tolerances.XYInForceOr(0), true};
    const double half = HalfCircle(frame.RadiansPerUnit());
    const bool mustFold = LeavesTurn(a, half) || LeavesTurn(b, half);
    Approach found;
    if (densify || mustFold) {
        const auto draw = [&](Operand& operand) {
            if (operand.ArePoints()) {
                PolycurveData points{.points = {operand.Points().begin(), operand.Points().end()}};
                if (mustFold) FoldDrawing(points, true, globe, half);
                return points;
            }
            PolycurveData drawing = mustFold ? ZEPH::OnGlobe(operand.View(), globe, globe) : PolycurveData{};
            for (size_t part = 0; part < drawing.partStarts.size(); ++part) {
                const PolycurveView view = drawing.View();
                const size_t start = view.PartStart(part), count = view.Part(part).size();
                RunOnAcrossAntimeridian(std::span(drawing.points).subspan(start, count), half);
            }
            if (densify) drawing = Densified(frame, mustFold ? drawing.View() : operand.View(), type);
            if (mustFold) FoldDrawing(drawing, false, globe, half);
            return drawing;
        };
        const PolycurveData drawnA = draw(a), drawnB = draw(b);
        const PolycurveView viewA = drawnA.View(), viewB = drawnB.View();
        const auto treeOf = [&](const Operand& operand, const PolycurveView& view) {
            return operand.ArePoints() ? SegmentTree(view.points) : SegmentTree(view, tolerances);
        };
        const SegmentTree treeA = treeOf(a, viewA), treeB = treeOf(b, viewB);
        found = ClosestApproach({viewA, treeA, a.GetKind()}, {viewB, treeB, b.GetKind()}, contact, tolerances);
    } else {
        found = ClosestApproach(a.Shape(tolerances), b.Shape(tolerances), contact, tolerances);
    }
    return found ? std::optional(found.onA) : std::nullopt;
}

HRESULT GeodesicDistance(double searchBound, ISpatialReference* reference, IGeometry* a, IGeometry* b,
                         int32_t disjointHint, IPoint* onA, IPoint* onB, bool densify, GeodeticType segmentType,
                         GeodeticType distanceType, double* distance) {
    constexpr int32_t kUnknown = -1, kDisjoint = 1;
    if (!reference || !a || !b || !distance) return E_POINTER;
    for (const GeodeticType type : {segmentType, distanceType}) {
        if (type != GeodeticType::Geodesic && type != GeodeticType::GreatEllipse) return E_INVALIDARG;
    }
    return AtBoundary([&]() -> HRESULT {
        const Type typeA = GeometryTypeOf(*a), typeB = GeometryTypeOf(*b);
        if (!IsServed(typeA) || !IsServed(typeB)) return PostOperatorError(IProximityOperator::Id, kWrongGeometryKind);
        const auto geographic = GeographicSystemOf(reference);
        if (!geographic) return GEOMETRY_E_NO_SPATIAL_REFERENCE;
        const auto globe = Query<ISpatialReference>(geographic);
        const auto onGlobeA = OnGlobe(*a, typeA, *reference, *globe), onGlobeB = OnGlobe(*b, typeB, *reference, *globe);
        const GeodeticFrame frame = GeodeticFrame::Of(geographic.Get());
        const auto segments = static_cast<projection::CurveType>(segmentType);
        const auto way = static_cast<projection::CurveType>(distanceType);
        const PlanarForm formA(*onGlobeA), formB(*onGlobeB);
        Operand first(formA), second(formB);
        const ToleranceScope tolerances = CommonReference(formA, formB).Tolerances();
        // In the coordinates of the geometry that it lies on.
        const auto putPosition = [&](IPoint* point, WKSPoint position, IGeometry& geometry, IGeometry& onGlobe) {
            if (!point || IsEmpty(position)) return;
            if (&geometry != &onGlobe) {
                const auto own = SpatialReferenceOf(geometry);
                PointProjection(globe.Get(), own ? own.Get() : reference).Run({&position, 1});
            }
            Check(point->PutCoords(position.x, position.y));
        };
        const auto give = [&](double length, const WKSPoint& positionA, const WKSPoint& positionB) {
            putPosition(onA, positionA, *a, *onGlobeA);
            putPosition(onB, positionB, *b, *onGlobeB);
            return Give(distance, length);
        };

        const bool hasAreas = first.AreAreas() || second.AreAreas();
        if (hasAreas && disjointHint != kDisjoint) {
            const auto shared = SharedPosition(frame, *globe, first, second, densify, segments, tolerances);
            if (shared || disjointHint != kUnknown) {
                const bool isPoint = first.ArePoints() || second.ArePoints();
                const WKSPoint any = shared.value_or(kEmptyPoint);
                const WKSPoint position = !(onA || onB) || isPoint ? any : SharedPoint(*onGlobeA, *onGlobeB, any);
                return give(0, position, position);
            }
        }
        const double limit = searchBound >= 0 ? searchBound : kNoLimit;
        if (hasAreas && limit == 0) return give(kNoLimit, kEmptyPoint, kEmptyPoint);
        const auto found = NearestOnEllipsoid(frame.Ellipsoid(), TreeOf(frame, first, segments),
                                              TreeOf(frame, second, segments), way, limit);
        const auto back = [&](const WKSPoint& p) { return IsEmpty(p) ? p : frame.FromRadians(p); };
        return give(found.distance, back(found.first), back(found.second));
    });
}

}  // namespace ZEPH::operators

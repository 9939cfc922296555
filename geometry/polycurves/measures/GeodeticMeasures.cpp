// Polylines and polygons on the globe: lengths and areas along it, and lines and ellipses made on it. Straight segments
// stand for the geodetic curves between their ends, whatever reference the polycurve is in.

#include <cmath>
#include <numbers>

#include "geometry/base/PolycurveProjection.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/measures/OnGlobe.h"
#include "math/base/Envelopes.h"
#include "math/base/KahanSum.h"
#include "math/base/Rings.h"
#include "math/polycurves/Longitudes.h"
#include "geometry/polycurves/editing/Densify.h"
#include "projection/geodesy/GeodeticAreas.h"
#include "runtime/GeometryAccess.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/systems/SharedSystems.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

namespace {

projection::CurveType CurveOf(GeodeticType type) {
    const auto number = static_cast<int32_t>(type);
    return number >= 0 && number <= 3 ? projection::CurveType{number} : projection::CurveType::Geodesic;
}

double MetersIn(ILinearUnit* unit) {
    double meters = 1;
    if (unit) Check(unit->GetMetersPerUnit(&meters));
    return meters;
}

// Without a unit, lengths count in that of the map.
double MetersIn(ILinearUnit* unit, ISpatialReference* reference) {
    const auto map = unit ? nullptr : Query<IProjectedCoordinateSystem>(reference);
    if (!map) return MetersIn(unit);
    ComPtr<ILinearUnit> own;
    Check(map->GetCoordinateUnit(own.Receive()));
    return MetersIn(own.Get());
}

constexpr Failure kNeedsReference = kNoSpatialReference;
// A geometry without a spatial reference has no globe to be measured on; the result is that of a missing argument.
constexpr Failure kNoGlobe{E_POINTER, kNoSpatialReference.text},
    kUnknownSystem = InvalidArgument(502), kEmptyEnd = InvalidArgument(kEmptyGeometry.text),
    kBeyondMap = InvalidArgument(kOutOfBounds.text), kNoNumbers = InvalidArgument(kUnsuitableParameters.text),
    kNoRadius{GEOMETRY_E_UNSUITABLE_RADIUS, 241};

}  // namespace

ComPtr<ISpatialReference> GlobeOf(ISpatialReference* reference) {
    return Query<ISpatialReference>(GeographicSystemOf(reference));
}

PolycurveData OnGlobe(const PolycurveView& view, ISpatialReference& reference, ISpatialReference& globe) {
    const ToleranceScope tolerances(&reference, kNoValue);
    PolycurveData data = view.HasCurves() ? CurvesAsLines(view, tolerances) : CopyOf(view);
    const std::vector<WKSPoint> positions = data.points;
    const PointProjection projection(&reference, &globe, {.hint = ProjectionHintDefault, .keepsRange = false});
    if (projection.Run(data.points) == data.points.size()) return data;
    data.points = positions;
    bool isKnownSimple = false;
    // Longitudes run on: the sides of a cut would count.
    ProjectPolycurve(data, isKnownSimple, reference, globe, {.hint = ProjectionHintDefault & ~ProjectionHintNormalize});
    return data;
}

namespace {

struct RingOnGlobe {
    std::vector<WKSPoint> vertices;  // in radians
    bool jumps;                      // from one edge of the world to the other
};

// Sides that lead round more than half the world, along a pole or a parallel, get vertices in between: from their ends alone,
// they would take the shorter way.
RingOnGlobe BringToGlobe(const GeodeticFrame& frame, std::span<const WKSPoint> vertices) {
    constexpr int kSteps = 360;
    constexpr double kHalfTurn = std::numbers::pi * (1 + 1e-9);
    std::vector<WKSPoint> corners, ring;
    corners.reserve(vertices.size());
    for (const WKSPoint& vertex : vertices) corners.push_back(frame.ToRadians(vertex));
    const bool jumps = RunOnAcrossAntimeridian(corners, std::numbers::pi);
    const auto isWide = [&](const WKSPoint& from, const WKSPoint& to) { return std::abs(to.x - from.x) > kHalfTurn; };
    if (std::ranges::adjacent_find(corners, isWide) == corners.end()) return {corners, jumps};
    for (const WKSPoint& corner : corners) {
        const WKSPoint start = ring.empty() ? corner : ring.back();
        for (int i = 1; i < kSteps && isWide(start, corner); ++i) {
            ring.push_back(start + static_cast<double>(i) / kSteps * (corner - start));
        }
        ring.push_back(corner);
    }
    return {ring, jumps};
}

// What a ring holds on a sphere of radius 1, if its sides were straight in longitude and latitude: positive for a clockwise
// one. Angles are in radians. Nothing for a ring round a pole, which does not close there.
double AreaOnSphere(const RingOnGlobe& onGlobe) {
    constexpr double kTurn = 2 * std::numbers::pi;
    const std::span<const WKSPoint> ring = onGlobe.vertices;
    const auto isPole = [](const WKSPoint& p) { return std::abs(p.y) > kTurn / 4 - 1e-12; };
    const auto beside = std::ranges::find_if_not(ring, isPole);
    if (beside == ring.end()) return 4 / kTurn * RingArea(ring);  // between two meridians, or the whole world
    const double base = std::sin(beside->y);  // a small parcel's area would cancel to nothing above the equator
    // Whatever longitude the first vertex at a pole has, the ring reaches it on the meridian of the vertex before, and turns
    // there: as far as the next ones at the pole say, and then on to the meridian of the vertex after them. Only a ring that
    // jumps leaves open which way round.
    double longitude = 0, last = 0, meridian = beside->x, pole = kNoValue, longitudeAtPole = 0;
    bool isAtPole = false;
    KahanSum area;
    const auto add = [&](const WKSPoint& p) {
        const double next = std::sin(p.y) - base;
        double step = 0;
        if (!isPole(p)) step = onGlobe.jumps ? std::remainder(p.x - meridian, kTurn) : p.x - meridian;
        else if (isAtPole) step = p.x - longitudeAtPole;
        longitude += step;
        area += step * (isAtPole ? last : (last + next) / 2);
        last = next;
        meridian = isPole(p) ? meridian + step : p.x;
        isAtPole = isPole(p);
        if (!isAtPole) return;
        pole = next;
        longitudeAtPole = p.x;
    };
    for (auto p = beside + 1; p != ring.end(); ++p) add(*p);
    for (auto p = ring.begin() + 1; p <= beside; ++p) add(*p);
    if (std::abs(longitude) < 1) return area.Value();
    return HasValue(pole) ? area.Value() - longitude * pole : kNoValue;  // it turns there by more than half a turn
}

// The same of a whole polygon in the units of the globe, whichever way its rings run.
double AreaOnSphere(PolycurveData polygon, ISpatialReference& globe, const GeodeticFrame& frame) {
    FoldIntoTurn(polygon, globe, nullptr, 0);
    KahanSum area;
    for (size_t part = 0; part < polygon.partStarts.size(); ++part) {
        area += AreaOnSphere(BringToGlobe(frame, polygon.View().Part(part)));
    }
    return area.Value();
}

// The rings of a polygon that run round a pole in longitude and latitude, where they do not close, and no plane tells which side
// is meant. They part the surface in zones, of which the polygon has every other one.
class PolarRings {
public:
    explicit PolarRings(double surface) : surface_(surface) {}

    void Add(std::span<const WKSPoint> ring, double areaToTheRight) {
        const bool isEastward = ring.back().x > ring.front().x;
        fromSouthPole_.push_back(isEastward ? areaToTheRight : surface_ - areaToTheRight);
        turns_ += isEastward ? 1 : -1;
    }
    double Area() const {
        std::vector<double> areas = fromSouthPole_;
        std::ranges::sort(areas);
        double sum = 0;
        for (const double area : areas) sum = area - sum;
        if (areas.size() % 2 == 0) return sum;
        const double right = turns_ > 0 ? sum : surface_ - sum;
        return right > kLargestSide * surface_ ? surface_ - right : right;
    }

private:
    double surface_;
    std::vector<double> fromSouthPole_;  // up to each ring
    int turns_ = 0;
};

// Of a ring on a map, with sides that follow the lines there. Far from the map's centre, the geodesics between their ends can
// lie on the other side of the world.
double AreaAsDrawn(std::span<const WKSPoint> ring, ISpatialReference& map, ISpatialReference& globe, bool isClockwise) {
    constexpr int kPieces = 64;
    std::vector<WKSPoint> points;
    for (size_t i = 0; i + 1 < ring.size(); ++i) {
        for (int k = 0; k < kPieces; ++k) {
            points.push_back(ring[i] + static_cast<double>(k) / kPieces * (ring[i + 1] - ring[i]));
        }
    }
    PointProjection(&map, &globe, {.hint = ProjectionHintDefault, .keepsRange = false}).Run(points);
    std::erase_if(points, [](const WKSPoint& p) { return ZEPH::IsEmpty(p); });
    const GeodeticFrame frame = GeodeticFrame::Of(&globe);
    for (WKSPoint& p : points) p = frame.ToRadians(p);
    const auto run = isClockwise ? projection::RingRun::Clockwise : projection::RingRun::CounterClockwise;
    return projection::GeodeticArea(frame.Ellipsoid(), points, projection::CurveType::Geodesic, run);
}

// Of lines alone, in square metres.
double GeodeticAreaOf(const PolycurveView& view, ISpatialReference& reference, ISpatialReference& globe,
                      projection::CurveType curve, bool isKnownSimple) {
    const GeodeticFrame frame = GeodeticFrame::Of(&globe);
    const PolycurveData data = OnGlobe(view, reference, globe);
    // A cut changes the vertices, or takes empty parts out.
    const bool isWhole = data.points.size() == view.points.size() && data.partStarts.size() == view.PartCount();
    const PolycurveView plane = isWhole ? view : data.View();
    const auto map = isWhole ? MapOf(SystemsOf(&reference)) : nullptr;
    const auto shape = map ? ShapeOf(*map) : nullptr;
    constexpr uint32_t kPolesInside = projection::kPoleInside | projection::kPoleInside << projection::kSouthShift;
    const bool isRoundPoint = shape && (shape->flags & kPolesInside);
    const double surface = projection::SurfaceArea(frame.Ellipsoid());
    // A ring with a side of more than half the world turns the other way on the globe, where sides are the shorter way.
    // Simple polygons have their shells clockwise in the plane; others are taken by whichever makes them larger.
    KahanSum byPlane, byGlobe;
    PolarRings polar(surface);
    PolycurveData ringsRoundPole{.areas = true};
    for (size_t part = 0; part < plane.PartCount(); ++part) {
        const RingOnGlobe ring = BringToGlobe(frame, data.View().Part(part));
        const double onSphere = AreaOnSphere(ring);
        if (!map && !HasValue(onSphere)) {
            constexpr auto kRight = projection::RingRun::Clockwise;
            polar.Add(ring.vertices, projection::GeodeticArea(frame.Ellipsoid(), ring.vertices, curve, kRight));
            ringsRoundPole.AppendParts(data.View(), part, part + 1);
            continue;
        }
        const double inPlane = RingArea(plane.Part(part));
        const bool isClockwiseInPlane = inPlane >= 0, isClockwise = map ? isClockwiseInPlane : onSphere >= 0;
        const auto areaFor = [&](bool runsClockwise) {
            const auto run = runsClockwise ? projection::RingRun::Clockwise : projection::RingRun::CounterClockwise;
            return projection::GeodeticArea(frame.Ellipsoid(), ring.vertices, curve, run);
        };
        double held = areaFor(isClockwise);
        // A ring has two sides, and the way that it runs in its own plane does not always tell which is meant: on a map whose
        // coordinates count to the west it runs the other way round, and of a sliver between two long geodesics, these can
        // change sides. Then the area would be all the world but the ring.
        const auto isOtherSide = [&] {
            if (isRoundPoint) {  // only there, the plane alone tells what lies round the far side of the world
                if (held <= kLargestSide * surface) return false;
                const double onMap = std::abs(inPlane) * map->unit->factor * map->unit->factor;
                if (onMap < 0.01 * surface) return true;
                const double drawn = AreaAsDrawn(plane.Part(part), reference, globe, isClockwise);
                return std::abs(surface - held - drawn) < std::abs(held - drawn);
            }
            const double expected = std::abs(onSphere) / (4 * std::numbers::pi) * surface;
            return std::abs(surface - held - expected) < std::abs(held - expected);
        };
        // Either way answers 0 for the whole world.
        if (isOtherSide()) held = held == 0 ? surface : areaFor(!isClockwise);
        byPlane += isClockwiseInPlane ? held : -held;
        byGlobe += isClockwise ? held : -held;
    }
    double held = polar.Area() + (isKnownSimple ? byPlane.Value() : std::max(byPlane.Value(), byGlobe.Value()));
    // Beside a ring round a pole, neither direction tells holes from islands. The ring may be a hole itself.
    if (0 < ringsRoundPole.partStarts.size() && ringsRoundPole.partStarts.size() < data.partStarts.size()) {
        const double share = surface / (4 * std::numbers::pi);
        const double all = share * AreaOnSphere(data, globe, frame);
        const double round = share * AreaOnSphere(ringsRoundPole, globe, frame);
        double least = HUGE_VAL;
        for (const double others : {byPlane.Value(), byGlobe.Value()}) {
            for (const double sign : {1, -1}) {
                const double off = std::abs(others + sign * round - all);
                if (off < least) held = others + sign * polar.Area();
                least = std::min(least, off);
            }
        }
    }
    return held;
}

// Lines beside a curve measure less than it does. Halved, they miss a quarter as much, so that both tell the rest
// (Richardson's extrapolation). Curves become lines before they leave their map: on a polar one, the plane tells how a ring
// runs, and not its longitudes.
template <class Measure>
double MeasureWithCurves(const PolycurveView& view, ISpatialReference& reference, const Measure& measure) {
    if (!view.HasCurves()) return measure(view);
    const ToleranceScope tolerances(&reference, kNoValue);
    std::vector<DrawnCurve> curves;
    const PolycurveData lines = CurvesAsLines(view, tolerances, curves, false);
    const double coarse = measure(lines.View()), fine = measure(HalveCurveLines(lines, curves).View());
    // A sliver may turn over between the two, and hold the other side of the world.
    constexpr double kMostChange = 0.01;
    return std::abs(fine - coarse) <= kMostChange * std::abs(fine) ? fine + (fine - coarse) / 3 : fine;
}

}  // namespace

// IPolycurveGeodetic, IAreaGeodetic

HRESULT PolyBase::GetGeodeticLength(GeodeticType type, ILinearUnit* unit, double* length) {
    if (!length) return E_POINTER;
    if (!reference_) return Report<IPolycurveGeodetic>(kNoGlobe);
    *length = 0;
    return AtBoundary([&] {
        const auto globe = GlobeOf(reference_.Get());
        if (!globe) return Report<IPolycurveGeodetic>(kUnknownSystem);
        const GeodeticFrame frame = GeodeticFrame::Of(globe.Get());
        const double meters = MeasureWithCurves(View(), *reference_, [&](const PolycurveView& view) {
            const PolycurveData data = OnGlobe(view, *reference_, *globe);
            KahanSum sum;
            for (size_t part = 0; part < data.partStarts.size(); ++part) {
                WKSPoint last = kEmptyPoint;
                for (const WKSPoint& vertex : data.View().Part(part)) {
                    const WKSPoint next = frame.ToRadians(vertex);
                    if (!ZEPH::IsEmpty(last))
                        sum += GeodeticInverse(frame.Ellipsoid(), last, next, CurveOf(type)).length;
                    last = next;
                }
            }
            return sum.Value();
        });
        return Give(length, meters / MetersIn(unit, reference_.Get()));
    });
}

HRESULT PolyBase::GetGeodeticArea(GeodeticType type, ILinearUnit* unit, double* area) {
    if (!area) return E_POINTER;
    if (!reference_) return Report<IAreaGeodetic>(kNoGlobe);
    *area = 0;
    return AtBoundary([&] {
        const auto globe = GlobeOf(reference_.Get());
        if (!globe) return Report<IAreaGeodetic>(kUnknownSystem);
        const double held = MeasureWithCurves(View(), *reference_, [&](const PolycurveView& view) {
            return GeodeticAreaOf(view, *reference_, *globe, CurveOf(type), store_.IsMarkedSimple());
        });
        const double meters = MetersIn(unit, reference_.Get());
        return Give(area, held / (meters * meters));
    });
}

// IConstructGeodetic. The polycurve takes the reference of the point that it starts from, if that has one.

HRESULT PolyBase::ConstructGeodeticLineFromPoints(GeodeticType type, IPoint* from, IPoint* to, ILinearUnit* unit,
                                                  GeodeticDensifyMethod method, double limit) {
    if (isPolygon_) return E_NOTIMPL;
    if (!from || !to) return E_POINTER;
    return AtBoundary([&] {
        ComPtr<ISpatialReference> home, there;
        Check(from->GetSpatialReference(home.Receive()));
        Check(to->GetSpatialReference(there.Receive()));
        WKSPoint ends[] = {PositionOf(from), PositionOf(to)};
        const VertexAttributeRecord values[] = {AttributesOf(from), AttributesOf(to)};
        SetEmpty();
        if (ZEPH::IsEmpty(ends[0]) || ZEPH::IsEmpty(ends[1])) return Report<IConstructGeodetic>(kEmptyEnd);
        if (home) Check(PutSpatialReference(home.Get()));
        if (there && reference_ && PointProjection(there.Get(), reference_.Get()).Run({&ends[1], 1}) == 0) {
            return Report<IConstructGeodetic>(kBeyondMap);
        }
        PolycurveData line{.attributes = Awareness()};
        line.StartPart();
        line.Add(ends[0], values[0]);
        line.Add(ends[1], values[1]);
        Become(std::move(line));
        const HRESULT result = DensifyGeodetic(type, unit, method, limit);
        if (Failed(result)) SetEmpty();
        return result;
    });
}

namespace {

// Where a construction starts: in the globe's coordinates.
struct Start {
    ComPtr<ISpatialReference> home, globe;
    WKSPoint position;
    double height = kNoValue;
};

Start StartAt(PolyBase& polycurve, IPoint& point) {
    Start start{nullptr, nullptr, PositionOf(&point)};
    Check(point.GetSpatialReference(start.home.Receive()));
    start.height = PositionZOf(&point).z;
    if (!start.home) start.home = polycurve.Reference();
    Check(polycurve.SetEmpty());
    start.globe = GlobeOf(start.home.Get());
    if (!start.globe) throw FailedCall{PostOperatorError(IGeometry::Id, kNeedsReference)};
    Check(polycurve.PutSpatialReference(start.home.Get()));
    const auto require = [&](bool holds, const Failure& failure) {
        if (!holds) throw FailedCall{PostError(polycurve.kClass, IConstructGeodetic::Id, failure)};
    };
    require(!IsEmpty(start.position), kEmptyEnd);
    require(PointProjection(start.home.Get(), start.globe.Get()).Run({&start.position, 1}) > 0, kBeyondMap);
    return start;
}

// What has been made on the globe goes to where it started.
HRESULT BringHome(PolyBase& made, const Start& start, projection::CurveType curve) {
    PolycurveData data = CopyOf(made.View());
    DivideOverPoles(data, *start.globe, *start.home, curve);
    made.Become(std::move(data));
    return made.Project(start.home.Get());
}

}  // namespace

HRESULT PolyBase::ConstructGeodeticLineFromDistance(GeodeticType type, IPoint* from, ILinearUnit* unit, double distance,
                                                    double azimuth, GeodeticDensifyMethod method, double limit) {
    if (isPolygon_) return E_NOTIMPL;
    if (!from) return E_POINTER;
    if (!std::isfinite(distance + azimuth)) return Report<IConstructGeodetic>(kNoNumbers);
    return AtBoundary([&] {
        const Start start = StartAt(*this, *from);
        const GeodeticFrame frame = GeodeticFrame::Of(start.globe.Get());
        const WKSPoint end = frame.FromRadians(GeodeticDirect(frame.Ellipsoid(), frame.ToRadians(start.position),
                                                              distance * MetersIn(unit),
                                                              azimuth * frame.RadiansPerUnit(), CurveOf(type)));
        if (ZEPH::IsEmpty(end)) return Report<IConstructGeodetic>(kNoNumbers);
        PolycurveData line;
        line.StartPart();
        line.Add(start.position);
        line.Add(end);
        const uint32_t awareness = Awareness();
        Check(PutSpatialReference(start.globe.Get()));
        Become(std::move(line));
        Check(DensifyForMap(start.home.Get(), type, unit, method, limit));
        store_.PutAwareness(awareness);
        if (awareness & kVertexZ) Check(SetConstantZ(start.height));
        return BringHome(*this, start, CurveOf(type));
    });
}

HRESULT PolyBase::ConstructGeodeticCircle(IPoint* center, ILinearUnit* unit, double radius,
                                          GeodeticDensifyMethod method, double limit) {
    return ConstructGeodeticEllipse(center, unit, radius, radius, 0, method, limit);
}

HRESULT PolyBase::ConstructGeodeticEllipse(IPoint* center, ILinearUnit* unit, double semiAxis1, double semiAxis2,
                                           double rotation, GeodeticDensifyMethod method, double limit) {
    if (!center) return E_POINTER;
    const bool byAngle = method == GeodeticDensifyMethod::Angle;
    if (!byAngle && method != GeodeticDensifyMethod::Deviation) {
        return PostError(kClass, IConstructGeodetic::Id, E_INVALIDARG,
                         u"An angle or a deviation limits the steps of circles and ellipses.");
    }
    if (!std::isfinite(semiAxis1 + semiAxis2 + rotation) || !(limit > 0)) {
        return Report<IConstructGeodetic>(kNoNumbers);
    }
    if (semiAxis1 == 0 || semiAxis2 == 0) return Report<IConstructGeodetic>(kNoRadius);
    return AtBoundary([&] {
        const Start start = StartAt(*this, *center);
        GeodeticFrame frame = GeodeticFrame::Of(start.globe.Get());
        frame.DrawOn(MapOf(SystemsOf(start.home.Get())));
        const double meters = MetersIn(unit), step = limit * frame.RadiansPerUnit();
        const bool isRing = !byAngle || step * 2.5 <= 2 * std::numbers::pi;  // of three steps or more
        if (!isRing) return Report<IConstructGeodetic>(kInvalidAngle);
        const GeodesicEllipse ellipse{start.position, semiAxis1 * meters, semiAxis2 * meters,
                                      rotation * frame.RadiansPerUnit(), !isPolygon_};
        const GeodesicOutline outline =
            byAngle ? OutlineInSteps(frame, ellipse, step) : OutlineByDeviation(frame, ellipse, limit * meters);
        PolycurveData made{.attributes = Awareness(), .areas = isPolygon_};
        if (outline.isOutside) {  // the ring is what the ellipse leaves of the world
            const double half = HalfCircle(frame.RadiansPerUnit());
            const double middle = frame.FromRadians({0, 0}).x;
            made.StartPart();
            for (const WKSPoint& p : CornerRing({middle - half, -half / 2, middle + half, half / 2})) made.Add(p);
        }
        made.StartPart();
        for (const WKSPoint& p : outline.ring) made.Add(p);
        if (isPolygon_ && !outline.isOutside && RingArea(outline.ring) < 0) { std::ranges::reverse(made.points); }
        Check(PutSpatialReference(start.globe.Get()));
        Become(std::move(made));
        return BringHome(*this, start, projection::CurveType::Geodesic);
    });
}

}  // namespace ZEPH

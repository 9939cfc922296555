// Areas, lengths and label points: in the plane of the map, along geodesics, or of the shapes as the map shows them.

#include <cmath>

#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/base/Points.h"
#include "math/polycurves/PolycurveView.h"
#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"
#include "service/operations/Units.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Areas.h"

namespace ZEPH {

namespace {

// Measures lists of polygons and polylines and finds label points, for the server's methods and
// for REST requests alike. A MeasureOrder says how to measure and in which units; MeasureAll
// builds one Measurer from it, which works out the unit factors once and then measures shape by
// shape. Planar measures start in coordinate units, the others in metres, and the factors turn
// both into the unit of the answer. Where the shape on the map counts, geodesic measures are taken
// of ever finer divisions until they agree. The order holds bare pointers, so its caller must keep
// reference and units alive.
struct MeasureOrder {
    ISpatialReference* reference = nullptr;
    CalculationType type = CalculationType::Planar;
    IUnit* lengthUnit = nullptr;
    IUnit* areaUnit = nullptr;  // a linear one stands for its square
    // Counts only where no usable areaUnit is given, since AreaFactor looks at the unit first.
    AreaUnitCode areaCode = AreaUnitCode::None;

    bool IsPlanar() const { return type == CalculationType::Planar; }
};

// From coordinate units (planar) or metres to the unit of the answer.
double LengthFactor(const MeasureOrder& order) {
    if (order.IsPlanar()) return 1 / UnitsPerUnit(order.lengthUnit, order.reference);
    if (order.lengthUnit) return 1 / MetersPerUnit(Query<ILinearUnit>(order.lengthUnit).Get());
    return Query<IProjectedCoordinateSystem>(order.reference) ? 1 / UnitFactor(order.reference) : 1;
}

// Units are tried in the order angular (planar only), area, linear, then code. An order without
// any of them leaves planar areas in squared coordinate units.
double AreaFactor(const MeasureOrder& order) {
    if (order.IsPlanar()) {
        if (!order.areaUnit && order.areaCode == AreaUnitCode::None) return 1;
        // Angles have no fixed size in metres, so this case must be settled before the way through
        // metres below.
        if (Query<IAngularUnit>(order.areaUnit)) return std::pow(UnitsPerUnit(order.areaUnit, order.reference), -2);
    }
    // Metres per unit of what was measured; geodesic areas are in square metres already, hence 1.
    // With coordinates in feet of 0.3048 m and an area unit of 10000 square metres, the factor is
    // 0.3048 * 0.3048 / 10000, about 9.29e-6.
    const double side = order.IsPlanar() ? MetersPerCoordinateUnit(order.reference) : 1;
    if (const auto area = Query<IAreaUnit>(order.areaUnit)) {
        double squareMeters = 1;
        Check(area->GetSquareMetersPerUnit(&squareMeters));
        return side * side / squareMeters;
    }
    if (const auto linear = Query<ILinearUnit>(order.areaUnit)) {
        // A linear unit is squared here: with coordinates in metres and a unit of 1000 m the
        // factor is 1e-6, so 2000000 square metres become 2.
        return std::pow(side / MetersPerUnit(linear.Get()), 2);
    }
    if (order.areaCode != AreaUnitCode::None) return side * side / SquareMetersPer(order.areaCode);
    return Query<IProjectedCoordinateSystem>(order.reference) ? std::pow(UnitFactor(order.reference), -2) : 1;
}

// Lines along each segment: as many as it has of the length, but more along a curve, and that many times as many.
PolycurveData Divided(const PolycurveView& shape, double length, int times, const Tolerances& tolerances) {
    constexpr double kLeastOfCurve = 8;
    PolycurveData divided{.areas = shape.areas};
    for (size_t part = 0; part < shape.PartCount(); ++part) {
        // Started even for an empty part, so that the parts keep their number and order.
        divided.StartPart();
        if (shape.Part(part).empty()) continue;
        // Only the first point is added here, as each segment then adds its own end.
        divided.Add(shape.Part(part)[0]);
        for (const PolySegment& segment : Segments(shape, part, part + 1)) {
            const auto divide = [&](const auto& core) {
                // A segment of no length still counts as one line, or as eight if it is a curve,
                // so lines is never zero.
                const double lines = std::fmax(std::ceil(core.Length() / length), segment.IsLine() ? 1 : kLeastOfCurve);
                for (double k = 1; k < lines * times; ++k) divided.Add(core.PointAt(k / (lines * times)));
            };
            std::visit(divide, CoreOf(segment, tolerances));
            // The end is copied from the segment, not calculated, so the original vertices come
            // through exactly.
            divided.Add(segment.to);
        }
    }
    return divided;
}

// Lines that are straight on the map are no geodesics, but short pieces of them nearly are. The error falls with the
// square of the pieces' length, so that two measures tell the next one (Richardson's extrapolation).
template <class Measure>
double MeasureOnMap(IGeometry& geometry, ISpatialReference* reference, const Measure& measure) {
    double length = 0;
    Check(Require<ICurve>(&geometry, kWrongGeometryKind)->Length(&length));
    // Written this way round so that NaN is caught as well. A length of zero would give pieces of
    // length zero, and Divided divides by that.
    if (!(length > 0)) return measure(geometry);
    // Long lines are cut first: one among many short ones would need more pieces than all the others can have.
    constexpr double kPieces = 256;
    const GeometryView shape = ViewOf(geometry);
    const ToleranceScope tolerances(reference, kNoValue);
    double vertices = 0;  // of the last division
    const auto measureDivided = [&](int times) {
        // The pieces are set by the length of the whole shape: at a length of 1000 they are about
        // 3.9 long, so a segment of 500 gets 128 lines and one of 2 gets a single line.
        PolycurveData divided = Divided(shape, length / kPieces, times, tolerances);
        vertices = static_cast<double>(divided.points.size());
        return measure(*NewPolycurve(std::move(divided), reference)->This());
    };
    double coarse = measureDivided(1), before = coarse;
    for (int pieces = 2;; pieces *= 2) {
        // The next division has twice the lines of the last, so its cost is announced before it is
        // built.
        WorkLimits::Current().Expect(2 * vertices);
        WorkLimits::Current().GoOn();
        // Halving the pieces leaves a quarter of the error. If the true value is 100 and coarse is
        // 104, fine is 101, and 101 + (101 - 104) / 3 gives 100.
        const double fine = measureDivided(pieces), estimate = fine + (fine - coarse) / 3;
        constexpr double kAgreement = 1e-9;
        constexpr int kMostPieces = 1 << 10;
        // The agreement is relative, and "<=" lets an estimate of exactly zero end the loop. Where
        // the estimates never agree, the one at 1024 times the lines is returned as it is, without
        // a failure.
        if (std::abs(estimate - before) <= kAgreement * std::abs(estimate) || pieces >= kMostPieces) return estimate;
        coarse = fine;
        before = estimate;
    }
}

// Turns one shape into numbers in the units of the answer. It keeps a reference to the order,
// which must therefore outlive it and must have its final spatial reference before the factors are
// calculated here.
class Measurer {
public:
    Measurer(const GeometryServer& server, const MeasureOrder& order)
        : order_(order), lengthFactor_(LengthFactor(order)), areaFactor_(AreaFactor(order)) {
        constexpr int32_t kMeter = 9001;
        ComPtr<IUnit> unit;
        // Geodesic measures are asked for in metres whatever the caller wants, since the factors
        // start from metres.
        Check(server.Environment().CreateUnit(kMeter, unit.Receive()));
        meter_ = Query<ILinearUnit>(unit);
    }

    double Length(IGeometry& geometry) const {
        return lengthFactor_ *
               Measure(geometry, order_.IsPlanar() ? &Measurer::PlanarLength : &Measurer::GeodesicLength);
    }
    double Area(IGeometry& geometry) const {
        return areaFactor_ * Measure(geometry, order_.IsPlanar() ? &Measurer::PlanarArea : &Measurer::GeodesicArea);
    }

private:
    // PreserveShape is not planar, so Length and Area pass the geodesic measure for it too. The
    // difference is that the measure is then applied to the divisions, not to the shape itself.
    double Measure(IGeometry& geometry, double (Measurer::*measure)(IGeometry&) const) const {
        const auto measureShape = [&](IGeometry& shape) { return (this->*measure)(shape); };
        return order_.type == CalculationType::PreserveShape ? MeasureOnMap(geometry, order_.reference, measureShape)
                                                             : measureShape(geometry);
    }
    double PlanarLength(IGeometry& shape) const {
        double length = 0;
        Check(Require<ICurve>(&shape, kWrongGeometryKind)->Length(&length));
        return length;
    }
    double GeodesicLength(IGeometry& shape) const {
        double length = 0;
        const auto curve = Require<IPolycurveGeodetic>(&shape, kWrongGeometryKind);
        Check(curve->GetGeodeticLength(GeodeticType::Geodesic, meter_.Get(), &length));
        return length;
    }
    double PlanarArea(IGeometry& shape) const {
        double area = 0;
        Check(Require<IArea>(&shape, kWrongGeometryKind)->GetArea(&area));
        return area;
    }
    double GeodesicArea(IGeometry& shape) const {
        double area = 0;
        const auto surface = Require<IAreaGeodetic>(&shape, kWrongGeometryKind);
        Check(surface->GetGeodeticArea(GeodeticType::Geodesic, meter_.Get(), &area));
        return area;
    }

    // Declared first, but the factors don't read it: they are calculated from the constructor's
    // argument.
    const MeasureOrder& order_;
    double lengthFactor_, areaFactor_;
    ComPtr<ILinearUnit> meter_;
};

struct Measures {
    std::vector<double> areas, lengths;
};

// What was measured before a failure stays in the measures.
void MeasureAll(const GeometryServer& server, const Geometries& geometries, MeasureOrder order, bool withAreas,
                Measures& measures) {
    const PreparedReference reference(order.reference);
    // The order was passed by value, so the prepared reference replaces the caller's in this copy
    // only. It has to be in place before the Measurer is made.
    order.reference = reference;
    const bool isUnknown = static_cast<bool>(Query<IUnknownCoordinateSystem>(reference));
    // Without a known system there are no geodesics to measure along. An empty list needs none and
    // still gives empty results.
    if (order.type == CalculationType::PreserveShape && isUnknown && !geometries.empty()) Fail(kUnknownSystem);
    const Measurer measurer(server, order);
    for (const auto& geometry : geometries) {
        WorkLimits::Current().GoOn();
        // Null elements have been let through up to here, so that the shapes before them are
        // measured first and their results kept.
        if (!geometry) Fail(withAreas ? kNullPolygon : kNullPolyline);
        // Lines keep their own reference where they are measured along geodesics.
        const bool isKept = order.type == CalculationType::Geodesic && !withAreas;
        // The next line changes the reference of the shape, so a copy is taken where the original
        // must keep its own. Otherwise shape is the very object from the list.
        const ComPtr<IGeometry> shape = isKept ? CopyOf(*geometry) : geometry;
        Check(shape->PutSpatialReference(reference));
        // Both are measured before either is stored. If the length fails, the area is not stored
        // either, and the two lists stay equally long.
        const double area = withAreas ? measurer.Area(*shape) : 0, length = measurer.Length(*shape);
        if (withAreas) measures.areas.push_back(area);
        measures.lengths.push_back(length);
    }
}

// Of polygons, areas too. A failure hands out what came before it.
template <class Array>
HRESULT GiveMeasures(const GeometryServer& server, Array* shapes, const MeasureOrder& order, IDoubleArray** lengths,
                     IDoubleArray** areas = nullptr) {
    // The type of the array decides at compile time whether areas are measured; with polygons a
    // null areas pointer is refused, with polylines it is the normal case.
    constexpr bool kWithAreas = std::is_same_v<Array, IPolygonArray>;
    if (!order.reference || !shapes || !lengths || (kWithAreas && !areas)) return MissingArgument(order.reference);
    *lengths = nullptr;
    if (areas) *areas = nullptr;
    Measures measures;
    const HRESULT result = AtBoundary([&] {
        MeasureAll(server, ElementsOf(*shapes, kKeptAsNull), order, kWithAreas, measures);
        return S_OK;
    });
    // Runs even if measuring failed, behind a boundary of its own. With a null as the third of
    // five polygons, the caller gets a failure together with two areas and two lengths.
    const HRESULT given = AtBoundary([&] {
        // Both lists exist before the first is handed out, or neither is handed out: from there on
        // only Detach is called.
        auto areaList = kWithAreas ? ListOf(measures.areas) : nullptr;
        *lengths = ListOf(measures.lengths).Detach();
        if (areas) *areas = areaList.Detach();
        return S_OK;
    });
    // A failure to measure takes precedence over one in handing out the lists.
    return Failed(result) ? result : given;
}

}  // namespace

// Polygons

HRESULT GeometryServer::GetAreasAndLengths(ISpatialReference* reference, IPolygonArray* polygons, IDoubleArray** areas,
                                           IDoubleArray** lengths) {
    // Lengths and areas change places here: the server's methods take areas first, GiveMeasures
    // takes them last because they are optional.
    return GiveMeasures(*this, polygons, {reference}, lengths, areas);
}

HRESULT GeometryServer::GetAreasAndLengths2(ISpatialReference* reference, IPolygonArray* polygons, IUnit* lengthUnit,
                                            IUnit* areaUnit, AreaUnitCode areaCode, IDoubleArray** areas,
                                            IDoubleArray** lengths) {
    return GiveMeasures(*this, polygons, {reference, CalculationType::Planar, lengthUnit, areaUnit, areaCode}, lengths,
                        areas);
}

HRESULT GeometryServer::GetAreasAndLengthsGeodesic(ISpatialReference* reference, IPolygonArray* polygons,
                                                   ILinearUnit* lengthUnit, ILinearUnit* areaUnit,
                                                   AreaUnitCode areaCode, IDoubleArray** areas,
                                                   IDoubleArray** lengths) {
    return GiveMeasures(*this, polygons, {reference, CalculationType::Geodesic, lengthUnit, areaUnit, areaCode},
                        lengths, areas);
}

HRESULT GeometryServer::GetAreasAndLengthsPreserveShape(ISpatialReference* reference, IPolygonArray* polygons,
                                                        ILinearUnit* lengthUnit, ILinearUnit* areaUnit,
                                                        AreaUnitCode areaCode, IDoubleArray** areas,
                                                        IDoubleArray** lengths) {
    return GiveMeasures(*this, polygons, {reference, CalculationType::PreserveShape, lengthUnit, areaUnit, areaCode},
                        lengths, areas);
}

// Polylines

HRESULT GeometryServer::GetLengths(ISpatialReference* reference, IPolylineArray* polylines, IDoubleArray** lengths) {
    // An order with nothing but a reference is planar and without units, so lengths come in the
    // default unit of LengthFactor.
    return GiveMeasures(*this, polylines, {reference}, lengths);
}

HRESULT GeometryServer::GetLengths2(ISpatialReference* reference, IPolylineArray* polylines, IUnit* unit,
                                    IDoubleArray** lengths) {
    return GiveMeasures(*this, polylines, {reference, CalculationType::Planar, unit}, lengths);
}

HRESULT GeometryServer::GetLengthsGeodesic(ISpatialReference* reference, IPolylineArray* polylines, ILinearUnit* unit,
                                           IDoubleArray** lengths) {
    return GiveMeasures(*this, polylines, {reference, CalculationType::Geodesic, unit}, lengths);
}

HRESULT GeometryServer::GetLengthsPreserveShape(ISpatialReference* reference, IPolylineArray* polylines,
                                                ILinearUnit* unit, IDoubleArray** lengths) {
    return GiveMeasures(*this, polylines, {reference, CalculationType::PreserveShape, unit}, lengths);
}

// Label points

// An empty polygon has an empty point, so that callers can pair the two lists.
static Geometries LabelPoints(const PreparedReference& reference, const Geometries& polygons) {
    // One point is pushed for each polygon visited, in their order, and that keeps the lists in
    // step.
    Geometries points;
    ForEach(polygons, reference, [&](IGeometry& polygon) {
        ComPtr<IPoint> point = NewPoint();
        const auto area = Require<IArea>(&polygon, kWrongGeometryKind);
        // GetLabelPoint is not asked about an empty polygon; the new, empty point stands in its
        // place.
        if (!IsEmptyGeometry(polygon)) Check(area->GetLabelPoint(point.Receive()));
        points.push_back(std::move(point));
    });
    // The points go out without a reference of their own.
    PutReference(points, nullptr);
    return points;
}

HRESULT GeometryServer::GetLabelPoints(ISpatialReference* reference, IPolygonArray* polygons, IPointArray** points) {
    if (!reference || !polygons || !points) return MissingArgument(reference);
    return AtBoundary([&] {
        *points = ListOf<IPointArray>(LabelPoints(reference, ElementsOf(*polygons, kNullPolygon))).Detach();
        return S_OK;
    });
}

void RestLabelPoints(RestRequest& request) {
    Geometries polygons;
    ComPtr<ISpatialReference> reference;
    const auto readPolygons = [&] { request.ReadPolygons(polygons); };
    request.Read({{"polygons", readPolygons, kRequired}, {"sr", reference, kRequired}});
    // Requests bring rings as the client drew them, so they are simplified first. GetLabelPoints
    // leaves this to its caller.
    Simplify(polygons, reference.Get());
    request.Write("labelPoints", LabelPoints(reference.Get(), polygons));
}

// Requests for areas and lengths

static void Measure(RestRequest& request, const Geometries& geometries, const MeasureOrder& order, bool withAreas) {
    // Geodesic measures start from metres, so a unit of angle can't serve them; a planar measure
    // may use one. The check comes before the costly work.
    if (!order.IsPlanar()) {
        for (IUnit* unit : {order.areaUnit, order.lengthUnit}) {
            if (unit && !Query<ILinearUnit>(unit)) Fail(kWrongUnitKind, IRESTRequestHandler::Id);
        }
    }
    // Rings may run either way in a request, and areas must not hang on it.
    if (withAreas || !order.IsPlanar()) {
        const bool isGeodesic = order.type == CalculationType::Geodesic;
        isGeodesic ? SimplifyForGeodesics(geometries, order.reference) : Simplify(geometries, order.reference);
    }
    Measures measures;
    // Throws on failure, so that nothing is written then: a request gets no partial lists, unlike
    // the callers of GiveMeasures.
    MeasureAll(request.Server(), geometries, order, withAreas, measures);
    if (withAreas) request.Write("areas", measures.areas);
    request.Write("lengths", measures.lengths);
}

// "calculationType" holds over "geodesic", which says less.
static CalculationType TypeOf(const std::optional<CalculationType>& type, bool isGeodesic) {
    return type.value_or(isGeodesic ? CalculationType::Geodesic : CalculationType::Planar);
}

void RestAreasAndLengths(RestRequest& request) {
    Geometries polygons;
    ComPtr<ISpatialReference> reference;
    ComPtr<IUnit> lengthUnit, areaUnit;
    AreaUnitCode areaCode = AreaUnitCode::None;
    std::optional<CalculationType> type;
    bool isGeodesic = false;
    const auto readPolygons = [&] { request.ReadPolygons(polygons); };
    // The code of a unit, or an object whose only member names one.
    const auto readAreaUnit = [&] {
        // A plain value fills areaUnit and an object fills areaCode, so one request sets just one
        // of the two, and AreaFactor takes whichever is there.
        if (!request.Reader().IsObjectStart()) return request.ReadValue(areaUnit);
        request.Expect(JsonToken::StartOfObject);
        std::string_view name;
        request.Expect(request.Reader().ReadMemberName(name));
        request.ReadValue(areaCode);
        // The object has to end after its first member.
        request.Expect(JsonToken::EndOfObject);
    };
    request.Read({{"polygons", readPolygons, kRequired},
                  {"sr", reference, kRequired},
                  {"lengthUnit", lengthUnit},
                  {"areaUnit", readAreaUnit},
                  {"calculationType", type},
                  {"geodesic", isGeodesic}});
    // The readers above have filled the locals by now; the order borrows its pointers from them,
    // and they live until the measuring is done.
    Measure(request, polygons, {reference.Get(), TypeOf(type, isGeodesic), lengthUnit.Get(), areaUnit.Get(), areaCode},
            true);
}

void RestLengths(RestRequest& request) {
    Geometries polylines;
    ComPtr<ISpatialReference> reference;
    ComPtr<IUnit> unit;
    std::optional<CalculationType> type;
    bool isGeodesic = false;
    const auto readPolylines = [&] { request.ReadPolylines(polylines); };
    request.Read({{"polylines", readPolylines, kRequired},
                  {"sr", reference, kRequired},
                  {"lengthUnit", unit},
                  {"calculationType", type},
                  {"geodesic", isGeodesic}});
    // Without areas there is no area unit to read, and the order keeps its defaults for both area
    // fields.
    Measure(request, polylines, {reference.Get(), TypeOf(type, isGeodesic), unit.Get()}, false);
}

}  // namespace ZEPH

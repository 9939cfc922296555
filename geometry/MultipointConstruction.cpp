// Multipoints made of the points of curves. Each construction begins with an empty multipoint, which is aware of what
// the curve is aware of and lies in its spatial reference.

#include <array>
#include <cmath>

#include "geometry/Line.h"
#include "geometry/Multipoint.h"
#include "platform/com/Holders.h"
#include "runtime/ToleranceScopes.h"
#include "zeph/Enumerators.h"

namespace ZEPH {

// What callers have room for.
static constexpr int kMostIntersections = 9;

// Has to run before store_ is asked for its awareness: ConstructSegmentIntersection uses what is
// set here for its tolerances and to decide whether to interpolate attributes.
static void BeginLike(IGeometry* multipoint, ICurve* curve) {
    ComPtr<ISpatialReference> reference;
    Check(curve->GetSpatialReference(reference.Receive()));
    PrepareResult(multipoint, reference.Get(), AttributeAwareness(curve));
}

static VertexRecord VertexOf(const Point& point) {
    const auto& [x, y] = point.Position();
    const VertexAttributeRecord values = point.Attributes();
    return {x, y, values.z, values.m, values.id};
}

// Tangents

HRESULT Multipoint::ConstructTangentPoints(ICurve* curve, IPoint* point) {
    if (!curve || !point) return E_POINTER;
    return AtBoundary([&] {
        BeginLike(This(), curve);
        const HRESULT result = operators::ConstructTangentPoints(This(), curve, point);
        return Failed(result) ? Report<IConstructMultipoint>({result, 0}) : result;
    });
}

// Divisions

HRESULT Multipoint::ConstructEqualDivision(ICurve* curve, int32_t count) {
    if (!curve) return E_POINTER;
    double length = kNoValue;
    curve->Length(&length);
    // count is the number of points between the ends: a length of 12 and a count of 3 give a
    // separation of 3, so points at 3, 6 and 9 join the two ends. A negative count is taken as 0.
    // Adding 1.0 and not 1 keeps the largest count from overflowing.
    return ConstructDivisionByLength(curve, length / (std::max(count, 0) + 1.0));
}

// Calls visit(point) for the points of the curve at one time, two times, ... the separation.
template <class Visit>
static void ForEachPointAlong(ICurve* curve, double separation, int count, Visit&& visit) {
    // Of many segments, a walk finds the next one faster than the curve finds each place from its start.
    ComPtr<IEnumCurve> walk;
    if (const auto segments = Query<ISegmentCollection>(curve)) Check(segments->GetEnumCurve(walk.Receive()));
    const auto point = Create<Point>();
    for (int i = 1; i <= count; ++i) {
        // Multiplied anew each time, so rounding errors do not add up along the curve.
        double distance = i * separation;
        ComPtr<ISegment> segment;
        if (walk) {
            Check(walk->MoveTo(distance));
            Check(walk->GetSegment(segment.Receive()));
            // Turns distance from one along the whole curve into one within the segment found,
            // which is what the query below needs once place is that segment.
            Check(walk->GetDistanceInSegment(&distance));
        }
        ICurve* const place = segment ? segment.Get() : curve;
        Check(place->QueryPoint(Extension::None, distance, VARIANT_FALSE, point.Get()));
        // The same Point is passed on each round, so visit must copy what it wants to keep.
        visit(*point);
    }
}

HRESULT Multipoint::ConstructDivisionByLength(ICurve* curve, double separation) {
    static constexpr Failure kTooSmall{GEOMETRY_E_TOO_SMALL, 323};
    if (!curve) return E_POINTER;
    return AtBoundary([&] {
        VARIANT_BOOL isEmpty = VARIANT_FALSE;
        double length = 0;
        Check(curve->IsEmpty(&isEmpty));
        // Tested before the separation, because ConstructEqualDivision derives that from the
        // length: an empty curve is reported as empty and not as a bad parameter.
        if (isEmpty) return Report<IConstructMultipoint>(kEmptyGeometry);
        // Written as a negation so that NaN is refused along with zero and negative separations.
        if (!(separation > 0)) return Report<IConstructMultipoint>(kUnsuitableParameters);
        BeginLike(This(), curve);
        Check(curve->Length(&length));
        // The last gap takes in what is left over when that is no more than a tenth. The rounding of lengths loses no
        // end.
        const double further = length / separation - 1;
        // inner is the number of points between the ends. Length 10 and separation 3 make further
        // 2.33: three points at 3, 6 and 9, and a last gap of 1. Length 10.2 and separation 5 make
        // it 1.04: one point at 5 and a last gap of 5.2. The 1e-9 matters when the separation
        // comes out a hair longer than the curve: further is then just below 0, and rounding down
        // to -1 would lose the end.
        const double inner = std::fmod(further, 1) > 0.1 ? std::ceil(further) : std::floor(further + 1e-9);
        // Also catches the infinity that a tiny separation can lead to. The cast to int below
        // needs the bound, and refusing the largest int itself lets the loop counter step past the
        // last point without overflow.
        if (inner >= 2147483647.0) return Report<IConstructMultipoint>(kTooSmall);

        std::vector<VertexRecord> vertices;
        const auto end = Create<Point>();
        Check(curve->QueryFromPoint(end.Get()));
        vertices.push_back(VertexOf(*end));
        // inner is -1 when the separation clearly exceeds the length, as with 5 on a curve of 4.
        // The start is then the only point.
        if (inner >= 0) {
            ForEachPointAlong(curve, separation, static_cast<int>(inner),
                              [&](const Point& point) { vertices.push_back(VertexOf(point)); });
            Check(curve->QueryToPoint(end.Get()));
            vertices.push_back(VertexOf(*end));
        }
        store_.Assign(VertexArrays(vertices));
        return S_OK;
    });
}

// Arcs

// The ends, the centre, and where the tangents at the ends meet. What there is not is an empty point.
HRESULT Multipoint::ConstructArcPoints(ICircularArc* arc) {
    if (!arc) return E_POINTER;
    return AtBoundary([&] {
        BeginLike(This(), arc);
        const auto from = Create<Point>(), to = Create<Point>(), center = Create<Point>();
        Check(arc->QueryFromPoint(from.Get()));
        Check(arc->QueryToPoint(to.Get()));
        Check(arc->QueryCenterPoint(center.Get()));
        const ToleranceScope tolerances(arc);
        const auto tangentEnd = [&](const Point& end) {
            // A second point on the tangent: the radius turned by a right angle and laid off from
            // the end. For an arc about (0, 0) from (1, 0) to (0, 1) the tangents are x = 1 and y
            // = 1, and the corner is (1, 1).
            return end.Position() + RightNormal(end.Position() - center->Position());
        };
        const LineIntersection corner =
            IntersectLines(from->Position(), tangentEnd(*from), Extension::BothTangents, to->Position(),
                           tangentEnd(*to), Extension::BothTangents, tolerances);
        // The tangents of a half circle are parallel and have no corner. The fourth vertex is
        // stored all the same, which keeps each vertex at a fixed index.
        const bool exists = corner.word & IntersectionWord::CountMask;
        const WKSPoint place = exists ? corner.point : kEmptyPoint;
        store_.Assign(VertexArrays(std::vector<VertexRecord>{
            VertexOf(*from), VertexOf(*to), VertexOf(*center), {place.x, place.y, kNoValue, kNoValue, 0}}));
        return S_OK;
    });
}

// Intersections

static bool IsAmbiguous(uint32_t extension) { return (extension & 3) == 3 || (extension & 12) == 12; }

HRESULT Multipoint::ConstructSegmentIntersection(ISegment* first, uint32_t firstExtension, ISegment* second,
                                                 uint32_t secondExtension, double* firstRatios, double* secondRatios,
                                                 uint32_t* touches) {
    if (!first || !second) return E_POINTER;
    // Bits 1 and 2 exclude each other, as do 4 and 8: an extension of 3 or 12 is refused, 5
    // passes. The multipoint has not been touched yet and keeps its points.
    if (IsAmbiguous(firstExtension) || IsAmbiguous(secondExtension))
        return Report<IConstructMultipoint>(kUnsuitableParameters);
    return AtBoundary([&] {
        BeginLike(This(), first);
        const ToleranceScope tolerances(first, second, store_.Awareness());
        std::array<ComPtr<Point>, kMostIntersections> points;
        std::array<IPoint*, kMostIntersections> places;
        for (int i = 0; i < kMostIntersections; ++i) {
            points[i] = Create<Point>();
            places[i] = points[i].Get();
        }
        // Kept here because the caller may pass no firstRatios while the interpolation of
        // attributes still needs the values.
        double ratios[kMostIntersections];
        uint16_t found = 0;
        const HRESULT result =
            operators::IntersectSegments(first, firstExtension, second, secondExtension, kMostIntersections, &found,
                                         places.data(), ratios, secondRatios, touches);
        if (Failed(result)) return result;
        std::vector<VertexRecord> vertices;
        for (int i = 0; i < std::min<int>(found, kMostIntersections); ++i) {
            // Attributes come from the first segment alone, read at the ratio where the
            // intersection lies on it.
            if (store_.Awareness()) Check(first->InterpolatePointAttributes(ratios[i], VARIANT_TRUE, places[i]));
            if (firstRatios) firstRatios[i] = ratios[i];
            vertices.push_back(VertexOf(*points[i]));
        }
        store_.Assign(VertexArrays(vertices));
        return result;
    });
}

// value(i) for each of so many elements; nothing when the caller left the argument out.
template <class T, class Value>
static void PutArray(VARIANT* out, VariantType type, int32_t count, Value&& value) {
    if (!out || out->vt == VT_ERROR) return;
    ArrayHolder array(type, static_cast<uint32_t>(count));
    for (int32_t i = 0; i < count; ++i) static_cast<T*>(array->data)[i] = value(i);
    out->vt = VT_ARRAY | type;
    out->parray = array.Detach();
}

HRESULT Multipoint::ConstructSegmentIntersectionVariants(ISegment* first, uint32_t firstExtension, ISegment* second,
                                                         uint32_t secondExtension, VARIANT* firstRatios,
                                                         VARIANT* secondRatios, VARIANT* touches) {
    return AtBoundary([&] {
        double onFirst[kMostIntersections], onSecond[kMostIntersections];
        uint32_t touchBits = 0;
        const HRESULT result = ConstructSegmentIntersection(first, firstExtension, second, secondExtension, onFirst,
                                                            onSecond, &touchBits);
        // ConstructSegmentIntersection adds one vertex for each ratio it puts into onFirst, so the
        // count of vertices is also the number of filled elements. With none, the VARIANTs stay as
        // they came.
        const auto count = static_cast<int32_t>(store_.Count());
        if (Failed(result) || count == 0) return Failed(result) ? result : S_OK;
        PutArray<double>(firstRatios, VT_R8, count, [&](int32_t i) { return onFirst[i]; });
        PutArray<double>(secondRatios, VT_R8, count, [&](int32_t i) { return onSecond[i]; });
        // Bit i stands for intersection i: touchBits of 5 gives true, false, true.
        PutArray<VARIANT_BOOL>(touches, VT_BOOL, count, [&](int32_t i) { return ToVariantBool(touchBits >> i & 1); });
        return S_OK;
    });
}

}  // namespace ZEPH

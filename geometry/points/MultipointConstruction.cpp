// Multipoints made of the points of curves. Each construction begins with an empty multipoint, which is aware of what
// the curve is aware of and lies in its spatial reference.

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "geometry/segments/Line.h"
#include "geometry/points/Multipoint.h"
#include "platform/com/Holders.h"
#include "runtime/WorkLimits.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Enumerators.h"

namespace ZEPH {

// What callers have room for.
static constexpr int kMostIntersections = 9;

void Multipoint::BeginLike(ICurve& curve) { BeginAnew(AttributeAwareness(&curve), SpatialReferenceOf(curve).Get()); }

static VertexRecord VertexOf(const Point& point) {
    const auto& [x, y] = point.Position();
    const VertexAttributeRecord values = point.Attributes();
    return {x, y, values.z, values.m, values.id};
}

// Tangents

HRESULT Multipoint::ConstructTangentPoints(ICurve* curve, IPoint* point) {
    if (!curve || !point) return E_POINTER;
    return AtBoundary([&] {
        BeginLike(*curve);
        return operators::ConstructTangentPoints(This(), curve, point);
    });
}

// Divisions

HRESULT Multipoint::ConstructEqualDivision(ICurve* curve, int32_t count) {
    if (!curve) return E_POINTER;
    return AtBoundary([&] {
        if (IsEmptyGeometry(*curve)) return Report<IConstructMultipoint>(kEmptyGeometry);
        double length = 0;
        Check(curve->Length(&length));
        return ConstructDivisionByLength(curve, length / (std::max(count, 0) + 1.0));
    });
}

// Calls visit(point) for the points of the curve at one time, two times, ... the separation.
template <class Visit>
static void ForEachPointAlong(ICurve* curve, double separation, int count, Visit&& visit) {
    // Of many segments, a walk finds the next one faster than the curve finds each point from its start.
    ComPtr<IEnumCurve> walk;
    if (const auto segments = Query<ISegmentCollection>(curve)) Check(segments->GetEnumCurve(walk.Receive()));
    const auto walker = Query<IEnumCurve2>(walk);
    const auto point = Create<Point>();
    for (int i = 1; i <= count; ++i) {
        const double distance = i * separation;
        if (walker) Check(walker->QueryPointAt(distance, VARIANT_FALSE, point.Get()));
        else Check(curve->QueryPoint(ExtendNowhere, distance, VARIANT_FALSE, point.Get()));
        visit(*point);
    }
}

// How many points stand between the ends; -1 when not even the end is a whole separation away. The last gap takes in
// what is left over, when that is no more than a tenth.
static double PointsBetween(double length, double separation) {
    constexpr double kSliver = 0.1, kRounding = 1e-9;
    const double further = length / separation - 1;
    return std::fmod(further, 1) > kSliver ? std::ceil(further) : std::floor(further + kRounding);
}

HRESULT Multipoint::ConstructDivisionByLength(ICurve* curve, double separation) {
    if (!curve) return E_POINTER;
    return AtBoundary([&] {
        if (IsEmptyGeometry(*curve)) return Report<IConstructMultipoint>(kEmptyGeometry);
        if (!(separation > 0)) return Report<IConstructMultipoint>(kUnsuitableParameters);  // NaN too
        BeginLike(*curve);
        double length = 0;
        Check(curve->Length(&length));
        const double between = length > 0 ? PointsBetween(length, separation) : -1;
        if (!(between + 2 <= INT32_MAX)) return Report<IConstructMultipoint>(kTooSmall);

        WorkLimits::Current().Expect(between);
        std::vector<VertexRecord> vertices;
        vertices.reserve(static_cast<size_t>(between + 2));
        const auto append = [&](const Point& point) { vertices.push_back(VertexOf(point)); };
        const auto end = Create<Point>();
        Check(curve->QueryFromPoint(end.Get()));
        append(*end);
        if (between >= 0) {
            ForEachPointAlong(curve, separation, static_cast<int>(between), append);
            Check(curve->QueryToPoint(end.Get()));
            append(*end);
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
        BeginLike(*arc);
        const auto from = Create<Point>(), to = Create<Point>(), center = Create<Point>();
        Check(arc->QueryFromPoint(from.Get()));
        Check(arc->QueryToPoint(to.Get()));
        Check(arc->QueryCenterPoint(center.Get()));
        const ToleranceScope tolerances(arc);
        const auto tangentEnd = [&](const Point& end) {
            return end.Position() + RightNormal(end.Position() - center->Position());
        };
        const LineIntersection corner = IntersectLines(from->Position(), tangentEnd(*from), ExtendBothTangents,
                                                       to->Position(), tangentEnd(*to), ExtendBothTangents, tolerances);
        const bool exists = corner.word & IntersectionWord::CountMask;
        const WKSPoint position = exists ? corner.point : kEmptyPoint;
        store_.Assign(VertexArrays(std::vector<VertexRecord>{
            VertexOf(*from), VertexOf(*to), VertexOf(*center), {position.x, position.y, kNoValue, kNoValue, 0}}));
        return S_OK;
    });
}

// Intersections

// An end goes on along its tangent or along its curve, not both.
static bool IsAmbiguous(uint32_t extension) {
    const auto hasAll = [&](uint32_t bits) { return (extension & bits) == bits; };
    return hasAll(ExtendTangentAtStart | ExtendCurveAtStart) || hasAll(ExtendTangentAtEnd | ExtendCurveAtEnd);
}

HRESULT Multipoint::ConstructSegmentIntersection(ISegment* first, uint32_t firstExtension, ISegment* second,
                                                 uint32_t secondExtension, double* firstRatios, double* secondRatios,
                                                 uint32_t* touches) {
    if (!first || !second) return E_POINTER;
    if (IsAmbiguous(firstExtension) || IsAmbiguous(secondExtension)) {
        return Report<IConstructMultipoint>(kUnsuitableParameters);
    }
    return AtBoundary([&] {
        BeginLike(*first);
        const ToleranceScope tolerances(first, second, Awareness());
        std::array<ComPtr<Point>, kMostIntersections> points;
        std::array<IPoint*, kMostIntersections> positions;
        for (int i = 0; i < kMostIntersections; ++i) {
            points[i] = Create<Point>();
            positions[i] = points[i].Get();
        }
        double ratios[kMostIntersections];
        uint16_t found = 0;
        const HRESULT result =
            operators::IntersectSegments(first, firstExtension, second, secondExtension, kMostIntersections, &found,
                                         positions.data(), ratios, secondRatios, touches);
        Check(result);
        std::vector<VertexRecord> vertices;
        for (int i = 0; i < std::min<int>(found, kMostIntersections); ++i) {
            if (Awareness()) Check(first->InterpolatePointAttributes(ratios[i], VARIANT_TRUE, positions[i]));
            if (firstRatios) firstRatios[i] = ratios[i];
            vertices.push_back(VertexOf(*points[i]));
        }
        store_.Assign(VertexArrays(vertices));
        return result;
    });
}

namespace {

// An array for an optional argument. It is made beforehand, so that the caller gets all of them or none.
class OptionalArray {
public:
    template <class T>
    OptionalArray(VARIANT* argument, VariantType type, std::span<const T> values) : argument_(argument), type_(type) {
        if (!argument || argument->vt == VT_ERROR) return;  // left out
        array_.emplace(type, static_cast<uint32_t>(values.size()));
        std::ranges::copy(values, static_cast<T*>(array_->Get()->data));
    }
    void HandOver() {
        if (!array_) return;
        argument_->vt = VT_ARRAY | type_;
        argument_->parray = array_->Detach();
    }

private:
    VARIANT* argument_;
    VariantType type_;
    std::optional<ArrayHolder> array_;
};

}  // namespace

// Without any intersection the arguments stay as they are.
HRESULT Multipoint::ConstructSegmentIntersectionVariants(ISegment* first, uint32_t firstExtension, ISegment* second,
                                                         uint32_t secondExtension, VARIANT* firstRatios,
                                                         VARIANT* secondRatios, VARIANT* touches) {
    return Done([&] {
        double onFirst[kMostIntersections], onSecond[kMostIntersections];
        uint32_t touchBits = 0;
        Check(ConstructSegmentIntersection(first, firstExtension, second, secondExtension, onFirst, onSecond,
                                           &touchBits));
        const size_t count = store_.Count();
        if (count == 0) return;
        VARIANT_BOOL isTouch[kMostIntersections];
        for (size_t i = 0; i < count; ++i) isTouch[i] = ToVariantBool(touchBits >> i & 1);
        OptionalArray arrays[] = {{firstRatios, VT_R8, std::span<const double>(onFirst, count)},
                                  {secondRatios, VT_R8, std::span<const double>(onSecond, count)},
                                  {touches, VT_BOOL, std::span<const VARIANT_BOOL>(isTouch, count)}};
        for (OptionalArray& array : arrays) array.HandOver();
    });
}

}  // namespace ZEPH

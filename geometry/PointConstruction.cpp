// Points found from curves, angles and distances. The point itself may be among the arguments: all is read before it
// changes.

#include <cmath>
#include <numbers>

#include "geometry/Line.h"
#include "operators/LineConstructions.h"
#include "runtime/ToleranceScopes.h"
#include "zeph/Collections.h"

namespace ZEPH {

using std::numbers::pi;

// The angle is in radians, counted from the x axis towards the y axis. The result has length 1, so
// callers can scale it by a distance or add it to a point to get a second point of a line.
static WKSPoint Direction(double angle) { return {std::cos(angle), std::sin(angle)}; }

// The attributes go before the new coordinates come, so heights, measures and IDs of the old place
// do not stay with the new one. Callers that want attributes must take them after this call.
static void PutPlace(Point& point, const WKSPoint& place) {
    point.DropAttributeBlock();
    point.PutCoords(place.x, place.y);
}

// Those that the curve has next to the point.
static void TakeAttributes(Point& point, ICurve* curve, uint32_t extension) {
    // The point must already have its new place, because the curve is searched from there. A curve
    // that does not answer IAttributeAwareness leaves both masks at zero, and the point stays as
    // PutPlace left it.
    VertexAttributeRecord record;
    uint32_t aware = 0, withValues = 0;
    if (const auto awareness = Query<IAttributeAwareness>(curve)) {
        awareness->GetAttributeAwareness(&aware);
        awareness->QueryAttributesWithValues(&withValues);
    }
    if (!aware) return;
    if (withValues) {
        // A second point receives what the curve finds, so that only its attributes are used and
        // the coordinates just constructed stay. Without values on the curve the search is spared
        // and the record keeps its defaults.
        const auto nearest = Create<Point>();
        curve->QueryPointAndDistance(extension, &point, VARIANT_TRUE, nearest.Get(), nullptr, nullptr, nullptr);
        record = nearest->Attributes();
    }
    // The point becomes aware of just what the curve is aware of, whatever presence the nearest
    // point brought along.
    record.presence = static_cast<uint8_t>(aware);
    point.PutAttributes(VARIANT_TRUE, VARIANT_TRUE, &record);
}

static LineCore EndsOf(ILine* line) {
    LineCore ends;
    if (const auto segment = Query<ISegment>(line)) ReadSegment(segment.Get(), ends);
    return ends;
}

// IPoint

HRESULT Point::ConstrainDistance(double distance, IPoint* anchor) {
    if (!anchor) return E_POINTER;
    // The anchor is copied first, for it may be this very point. The distance is then 0 and the
    // test below returns without a change.
    const WKSPoint start = PositionOf(anchor);
    const double present = Distance(start, p_);
    const ToleranceScope tolerances(reference_.Get(), present);
    // Within the tolerance there is no direction to keep, and the division below could be by zero.
    // The negated comparison also returns here when the distance is NaN.
    if (!(present > tolerances.XYInForceOr(0))) return S_OK;
    // Scales the way from the anchor. With the anchor at (0, 0), the point at (3, 4) and a
    // distance of 10, the present distance is 5, the factor 2 and the new place (6, 8). A negative
    // distance leads to the other side of the anchor.
    p_ = start + (distance / present) * (p_ - start);
    changed_ = true;
    return S_OK;
}

HRESULT Point::ConstrainAngle(double angle, IPoint* anchor, VARIANT_BOOL bothDirections) {
    if (!anchor) return E_POINTER;
    const WKSPoint start = PositionOf(anchor);
    const uint32_t extension = bothDirections ? Extension::BothCurves : Extension::CurveAtEnd;
    // The line given here is only one unit long and serves for its direction. The extension
    // decides whether the projection may also fall behind the anchor.
    p_ = ProjectPointOnLine(p_, start, start + Direction(angle), extension, CurrentTolerances()).point;
    changed_ = true;
    return S_OK;
}

// IConstructPoint

HRESULT Point::ConstructAlong(ICurve* curve, uint32_t extension, double distance, VARIANT_BOOL asRatio) {
    if (!curve) return E_POINTER;
    const HRESULT result = curve->QueryPoint(extension, distance, asRatio, this);
    // The curve writes straight into this point, so after a failure it is emptied and does not
    // pass for a result.
    if (Failed(result)) SetEmpty();
    return result;
}

HRESULT Point::ConstructAngleDistance(IPoint* start, double angle, double distance) {
    if (!start) return E_POINTER;
    // Copied before SetEmpty or PutCoords can change it, since the start may be this point. From
    // (1, 2) with the angle pi / 2 and the distance 3 the place is (1, 5).
    const WKSPoint from = PositionOf(start);
    if (ZEPH::IsEmpty(from)) {
        SetEmpty();
        return Report<IConstructPoint>(kEmptyGeometry);
    }
    const WKSPoint place = from + distance * Direction(angle);
    return PutCoords(place.x, place.y);
}

HRESULT Point::ConstructFromCurveOperation(ILine* baseLine, double distance, double angle) {
    if (!baseLine) return E_POINTER;
    return AtBoundary([&] {
        // The ends are read as values before PutPlace. The attributes come last, as they are
        // looked up from the new place and PutPlace would drop them again.
        const LineCore base = EndsOf(baseLine);
        PutPlace(*this, PointAtAngle(base.from, base.to, distance, angle));
        TakeAttributes(*this, baseLine, Extension::BothCurves);
        return S_OK;
    });
}

static WKSPoint WhereDirectionsMeet(const WKSPoint& p, double angleAtP, const WKSPoint& q, double angleAtQ,
                                    const Tolerances& tolerances) {
    // Both lines are one unit long and extended both ways, so the meeting point may also lie
    // behind p or q.
    const LineIntersection found = IntersectLines(p, p + Direction(angleAtP), Extension::BothCurves, q,
                                                  q + Direction(angleAtQ), Extension::BothCurves, tolerances);
    // Parallel directions do not meet and coincident ones meet everywhere. Either way the answer
    // is the empty point, which the callers put in place without reporting a failure.
    const bool once = (found.word & IntersectionWord::CountMask) == 1 && !(found.word & IntersectionWord::Overlap);
    return once ? found.point : kEmptyPoint;
}

HRESULT Point::ConstructFromBaseAngles(ILine* baseLine, double fromAngle, double toAngle, VARIANT_BOOL otherSide) {
    if (!baseLine) return E_POINTER;
    // These are the inner angles of a triangle on the base line. If they add up to pi or more, the
    // sides do not meet on the chosen side. The negated form turns away NaN as well.
    if (!(fromAngle > 0 && toAngle > 0 && fromAngle + toAngle < pi)) {
        SetEmpty();
        return Report<IConstructPoint>(kInvalidAngle);
    }
    return AtBoundary([&] {
        const LineCore base = EndsOf(baseLine);
        const double along = Angle(base.to - base.from), side = otherSide ? -1 : 1;
        const ToleranceScope tolerances(reference_.Get(), base.Length());
        // The angle at the far end is measured back from the base line, hence pi - toAngle. For a
        // base from (0, 0) to (2, 0) and two angles of pi / 4 the directions are pi / 4 and 3 pi /
        // 4, which meet at (1, 1). With otherSide both turn the other way and meet at (1, -1).
        PutPlace(*this, WhereDirectionsMeet(base.from, along + side * fromAngle, base.to, along + side * (pi - toAngle),
                                            tolerances));
        TakeAttributes(*this, baseLine, Extension::BothCurves);
        return S_OK;
    });
}

// The centre of the circle on which the way from p to q appears under the angle, which is positive when q is seen to
// the right of p.
static WKSPoint CenterOfSight(const WKSPoint& p, const WKSPoint& q, double angle) {
    // For p = (0, 0), q = (2, 0) and an angle of pi / 4 the centre is (1, -1), as the angle at the
    // centre is twice the one on the circle. The tangent must not be zero, so the caller sifts out
    // angles near 0 and pi first.
    return Midpoint(p, q) - 0.5 / std::tan(angle) * LeftNormal(q - p);
}

HRESULT Point::ConstructResection(IPoint* a, double angleAB, IPoint* b, double angleBC, IPoint* c, double* quality) {
    if (!a || !b || !c || !quality) return E_POINTER;
    *quality = 0;
    const ToleranceScope tolerances(a);
    const WKSPoint atA = PositionOf(a), atB = PositionOf(b), atC = PositionOf(c);
    // Near 0 and pi the observer stands on the line through the two points, and the circle has no
    // finite centre.
    const auto usable = [](double angle) { return std::abs(angle) >= 1e-12 && std::abs(angle) <= pi - 1e-12; };
    if (usable(angleAB) && usable(angleBC)) {
        // Both circles pass through b; their other common point mirrors it.
        const WKSPoint first = CenterOfSight(atA, atB, angleAB), second = CenterOfSight(atB, atC, angleBC);
        const WKSPoint place = Reflect(atB, first, second);
        // A circle holds points on both sides of its chord, but the sign of the angle fits only
        // one. From (0, 0), p = (-1, 1) and q = (1, 1) give a cross product of -2: q is to the
        // right, which agrees with a positive angle.
        const auto seenFrom = [&](const WKSPoint& p, const WKSPoint& q, double angle) {
            return Cross(p - place, q - place) * angle < 0;
        };
        // Coinciding centres mean one circle through all three points, on which every place would
        // do. A place at b itself has no direction towards b.
        if (Distance(first, second) > tolerances.XYInForceOr(0) && Distance(place, atB) > tolerances.XYInForceOr(0) &&
            seenFrom(atA, atB, angleAB) && seenFrom(atB, atC, angleBC)) {
            const WKSPoint toFirst = first - place, toSecond = second - place;
            // The radii at the place enclose the angle at which the circles cross, folded into 0
            // to pi / 2: 2.5 becomes about 0.64. Near pi / 2 the place is well fixed, near 0 small
            // errors in the angles move it far.
            const double between = std::abs(std::atan2(Cross(toFirst, toSecond), Dot(toFirst, toSecond)));
            *quality = between > pi / 2 ? pi - between : between;
            PutPlace(*this, place);
            return S_OK;
        }
    }
    SetEmpty();
    return Report<IConstructPoint>(kInvalidAngle);
}

HRESULT Point::ConstructOffset(ICurve* curve, uint32_t extension, double distance, VARIANT_BOOL asRatio,
                               double offset) {
    if (!curve) return E_POINTER;
    return AtBoundary([&] {
        // The normal has the offset as its length, so its far end is the wanted point.
        const auto normal = Create<Line>();
        const HRESULT result = curve->QueryNormal(extension, distance, asRatio, offset, normal.Get());
        if (Failed(result)) {
            SetEmpty();
            return result;
        }
        return normal->QueryToPoint(this);
    });
}

HRESULT Point::ConstructParallel(ICurve* curve, uint32_t extension, IPoint* reference, double distance) {
    if (!curve || !reference) return E_POINTER;
    VARIANT_BOOL isEmpty = VARIANT_TRUE;
    const WKSPoint from = PositionOf(reference);
    // IsEmpty tells its answer by the return code too: S_OK means empty. On this way out the point
    // keeps what it had.
    if (curve->IsEmpty(&isEmpty) == S_OK || ZEPH::IsEmpty(from)) return Report<IConstructPoint>(kEmptyGeometry);
    return AtBoundary([&] {
        double along;
        const auto tangent = Create<Line>();
        Check(curve->QueryPointAndDistance(extension, reference, VARIANT_FALSE, nullptr, &along, nullptr, nullptr));
        Check(curve->QueryTangent(extension, along, VARIANT_FALSE, distance, tangent.Get()));
        ComPtr<ISpatialReference> itsReference;
        Check(reference->GetSpatialReference(itsReference.Receive()));
        PutSpatialReference(itsReference.Get());
        // Only the direction and length of the tangent count; it is laid off from the reference
        // point. A tangent from (5, 0) to (8, 0) and a reference at (1, 4) give (4, 4).
        PutPlace(*this, from + (tangent->Core().to - tangent->Core().from));
        TakeAttributes(*this, curve, Extension::BothTangents);
        return S_OK;
    });
}

HRESULT Point::ConstructFromThreePoints(IPoint* a, IPoint* vertex, IPoint* c, double distance, VARIANT_BOOL inside) {
    if (!a || !vertex || !c) return E_POINTER;
    // The three positions are read while the arguments are formed, before PutPlace changes
    // anything, so this point may be one of them.
    PutPlace(*this, PointOnBisector(PositionOf(a), PositionOf(vertex), PositionOf(c), distance,
                                    inside ? BisectorSide::Inside : BisectorSide::Right, CurrentTolerances()));
    return S_OK;
}

HRESULT Point::ConstructPerpendicular(ICurve* curve, uint32_t extension, IPoint* reference, double distance,
                                      VARIANT_BOOL useSide) {
    if (!curve || !reference) return E_POINTER;
    return AtBoundary([&] {
        double length, ratio;
        VARIANT_BOOL right;
        Check(curve->Length(&length));
        if (length == 0) return Report<IConstructPoint>({GEOMETRY_E_UNDEFINED, 214});
        const ToleranceScope tolerances(curve, Attributes().presence);
        const WKSPoint from = PositionOf(reference);
        const auto nearest = Create<Point>();
        Check(curve->QueryPointAndDistance(extension, reference, VARIANT_TRUE, nearest.Get(), &ratio, nullptr, &right));
        // Closer than a hundred tolerances the reference counts as lying on the curve, and the
        // direction to its nearest point would be mostly rounding. The normal at that point takes
        // its place.
        if (100 * tolerances.xy >= Distance(from, nearest->Position())) {
            // On the curve there is no way towards it.
            const auto normal = Create<Line>();
            Check(curve->QueryNormal(extension, ratio, VARIANT_TRUE, distance, normal.Get()));
            PutPlace(*this, normal->Core().to);
        } else {
            // Goes from the reference towards the curve. With useSide, a reference on the right
            // goes away from it instead, so that references on both sides move the same way, to
            // the right of the curve.
            PutPlace(*this, PointAtDistance(from, nearest->Position(), useSide && right ? -distance : distance,
                                            Extension::BothCurves));
        }
        // A segment works out its attributes at the ratio found above. Other curves are searched
        // from the new place.
        if (const auto segment = Query<ISegment>(curve)) {
            return segment->InterpolatePointAttributes(ratio, VARIANT_TRUE, this);
        }
        TakeAttributes(*this, curve, extension);
        return S_OK;
    });
}

HRESULT Point::ConstructAngleIntersection(IPoint* first, double firstAngle, IPoint* second, double secondAngle) {
    if (!first || !second) return E_POINTER;
    const WKSPoint p = PositionOf(first), q = PositionOf(second);
    const ToleranceScope tolerances(reference_.Get(), Distance(p, q));
    PutPlace(*this, WhereDirectionsMeet(p, firstAngle, q, secondAngle, tolerances));
    return S_OK;
}

// IConstructPoint2

HRESULT Point::ConstructWeightedAverage(IPointCollection* points, VertexAttributeType weight) {
    if (!points) return E_POINTER;
    const Failure* notAware = weight == kVertexID ? &kNotIdAware : weight == kVertexM ? &kNotMAware
                              : weight == kVertexZ ? &kNotZAware : nullptr;
    // No weight at all is allowed and gives the plain average. Any other value must be exactly one
    // of the three types.
    if (weight && !notAware) return Report<IConstructPoint2>(InvalidArgument(379));
    return AtBoundary([&] {
        int32_t count = 0;
        uint32_t aware = 0;
        Check(points->PointCount(&count));
        // A single point is taken over whole, with its attributes, and its weight is not looked
        // at.
        if (count == 1) {
            ComPtr<IPoint> only;
            Check(points->GetPoint(0, only.Receive()));
            return Assign(Query<IClone>(only).Get());
        }
        if (const auto awareness = Query<IAttributeAwareness>(points)) awareness->GetAttributeAwareness(&aware);
        if (count > 0 && weight && !(aware & weight)) return Report<IConstructPoint2>(*notAware);

        struct Average {
            double sum = 0, weights = 0;
            // Each value keeps its own sum of weights, so a point without a height does not pull
            // down the average height. Heights 10 and 30 with weight 1 and a third point without
            // one give 40 / 2 = 20.
            void Add(double value, double itsWeight) {
                if (!HasValue(value)) return;
                sum += value * itsWeight;
                weights += itsWeight;
            }
            // Weights may cancel out, as 2 and -2 do, or nothing may have been added. The average
            // then has no value.
            double Value() const { return weights != 0 ? sum / weights : kNoValue; }
        };
        Average x, y, z, m;
        for (int32_t i = 0; i < count; ++i) {
            ComPtr<IPoint> point;
            Check(points->GetPoint(i, point.Receive()));
            const WKSPoint place = PositionOf(point.Get());
            const VertexAttributeRecord attributes = AttributesOf(point.Get());
            const double itsWeight = weight ? ValueOf(attributes, weight) : 1;
            if (!HasValue(itsWeight) || itsWeight == 0 || ZEPH::IsEmpty(place)) continue;
            x.Add(place.x, itsWeight);
            y.Add(place.y, itsWeight);
            z.Add(attributes.z, itsWeight);
            m.Add(attributes.m, itsWeight);
        }
        // Written only after the loop, because this point may be in the collection. IDs are not
        // averaged, though the awareness of them is passed on.
        PutPlace(*this, {x.Value(), y.Value()});
        VertexAttributeRecord average;
        average.presence = static_cast<uint8_t>(aware);
        if (aware & kVertexZ) average.z = z.Value();
        if (aware & kVertexM) average.m = m.Value();
        return PutAttributes(VARIANT_TRUE, VARIANT_TRUE, &average);
    });
}

}  // namespace ZEPH

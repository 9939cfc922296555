// Points found from curves, angles and distances. The point itself may be among the arguments: all is read before it
// changes.

#include <cmath>
#include <numbers>

#include "geometry/base/PointAnswers.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/segments/Line.h"
#include "geometry/points/Point.h"
#include "math/lines/LineConstructions.h"
#include "math/base/KahanSum.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Collections.h"

namespace ZEPH {

using std::numbers::pi;

// Directions that differ by less, in radians, differ by rounding alone.
static constexpr double kStraight = 1e-12;

// The unit vector at an angle counted counterclockwise from the x axis, so pi / 2 gives (0, 1) but
// for rounding. Multiplying it by a distance gives a way of that length, and a dot product with it
// gives a signed length.
static WKSPoint Direction(double angle) { return {std::cos(angle), std::sin(angle)}; }

// What the point carried belonged to its old position.
static void PutPosition(Point& point, const WKSPoint& position) {
    Check(point.DropAttributeBlock());
    Check(point.PutCoords(position.x, position.y));
}

// Found on a curve or line, whose reference the position counts in.
static void PutPositionOf(IGeometry& source, Point& point, const WKSPoint& position) {
    // With a reference, position, attributes and reference change together through Become. Without
    // one, only the attributes and coordinates are replaced, and no reference is handed to the
    // point.
    const auto reference = SpatialReferenceOf(source);
    if (reference) point.Become(position, {}, reference.Get());
    else PutPosition(point, position);
}

// For constructions that may find nothing, which is no failure.
static HRESULT PutPositionIfAny(Point& point, const WKSPoint& position) {
    // An empty position still returns the result of SetEmpty, so a caller tells "nothing found"
    // from success by looking at the point, not at the HRESULT.
    if (IsEmpty(position)) return point.SetEmpty();
    PutPosition(point, position);
    return S_OK;
}

// Those that the curve has next to the point.
static void TakeAttributesFrom(ICurve& curve, uint32_t extension, Point& point) {
    const uint32_t awareness = AttributeAwareness(&curve);
    if (!awareness) return;
    // An empty point has no nearest place on the curve, so it takes over the awareness alone.
    if (!IsEmpty(point.Position())) {
        // The curve answers into a point of its own, because the constructed position must stay
        // where it is and only the attributes are wanted.
        const auto nearest = Create<Point>();
        Check(curve.QueryPointAndDistance(extension, &point, VARIANT_TRUE, nearest.Get(), nullptr, nullptr, nullptr));
        Check(point.PutAttributes(VARIANT_TRUE, VARIANT_FALSE, &nearest->Attributes()));
    }
    Check(point.PutAttributeAwareness(awareness));
}

// Those of an empty line are empty.
static LineSegment EndsOf(ILine& line) {
    if (IsEmptyGeometry(line)) return {kEmptyPoint, kEmptyPoint};
    const auto from = Create<Point>(), to = Create<Point>();
    Check(line.QueryFromPoint(from.Get()));
    Check(line.QueryToPoint(to.Get()));
    return {from->Position(), to->Position()};
}

// A construction that fails leaves nothing that looks like a result.
template <class Work>
static HRESULT EmptyUnlessDone(Point& point, Work&& work) {
    // The point is emptied after the work and not before it, since it may itself be one of the
    // arguments that the work reads.
    const HRESULT result = AtBoundary(work);
    if (Failed(result)) point.SetEmpty();  // which cannot fail
    return result;
}

// IPoint. An empty point stays as it is.

HRESULT Point::ConstrainDistance(double distance, IPoint* anchor) {
    return !anchor ? E_POINTER : AtBoundary([&] {
        // The point moves along the ray from the anchor through itself: its way is scaled by
        // distance / present. From (0, 0), the point (3, 4) has a present distance of 5, so a
        // distance of 10 doubles the way and gives (6, 8).
        const WKSPoint start = PositionOf(anchor, reference_.Get()), way = Position() - start;
        const double present = Length(way);
        const ToleranceScope tolerances(reference_.Get(), 0);
        // At the anchor itself, or within the tolerance of it, the ray has no reliable direction
        // and the division could blow up. The comparison is also false for NaN, which therefore
        // changes nothing either.
        const bool hasDirection = present > tolerances.xy;
        if (!hasDirection) return S_OK;
        const WKSPoint position = start + distance / present * way;
        return PutCoords(position.x, position.y);
    });
}

// Drops the point perpendicularly onto the line through the anchor at the given angle. Unless both
// directions are allowed, a point that would land behind the anchor is put on the anchor.
HRESULT Point::ConstrainAngle(double angle, IPoint* anchor, VARIANT_BOOL bothDirections) {
    return !anchor ? E_POINTER : AtBoundary([&] {
        const WKSPoint start = PositionOf(anchor, reference_.Get()), direction = Direction(angle);
        // The anchor is looked at before the point, so an empty anchor is an error even when the
        // point is empty too. The point keeps its position in that case.
        if (ZEPH::IsEmpty(start)) return Report<IPoint>(kEmptyGeometry);
        if (empty_) return S_OK;
        // The signed length of the projection. For the point (6, 8), the anchor (0, 0) and the
        // angle pi it is -6, which is behind the anchor.
        const double along = Dot(position_ - start, direction);
        const WKSPoint position = along < 0 && !bothDirections ? start : start + along * direction;
        return PutCoords(position.x, position.y);
    });
}

// IConstructPoint

HRESULT Point::ConstructAlong(ICurve* curve, uint32_t extension, double distance, VARIANT_BOOL asRatio) {
    // A null argument is turned away before EmptyUnlessDone, so it leaves the point untouched,
    // while a failure inside the work empties it.
    if (!curve) return E_POINTER;
    return EmptyUnlessDone(*this, [&] {
        Check(curve->QueryPoint(extension, distance, asRatio, this));
        return S_OK;
    });
}

HRESULT Point::ConstructAngleDistance(IPoint* start, double angle, double distance) {
    if (!start) return E_POINTER;
    return EmptyUnlessDone(*this, [&] {
        // The reference has to be settled first, because the next line reads the start in
        // reference_.
        const AdoptedReference adopted(reference_, true, {start});
        const WKSPoint from = PositionOf(start, reference_.Get()), position = from + distance * Direction(angle);
        // PutCoords is reached only with a start that has a position. From (0, 0), the angle pi /
        // 2 and the distance 2 lead to (0, 2).
        return ZEPH::IsEmpty(from) ? Report<IConstructPoint>(kEmptyGeometry) : PutCoords(position.x, position.y);
    });
}

HRESULT Point::ConstructFromCurveOperation(ILine* baseLine, double distance, double angle) {
    if (!baseLine) return E_POINTER;
    return AtBoundary([&] {
        const LineSegment base = EndsOf(*baseLine);
        PutPositionOf(*baseLine, *this, PointAtAngle(base.from, base.to, distance, angle));
        // Must follow the new position: the attributes are looked up at the place on the line
        // nearest to where the point is now.
        TakeAttributesFrom(*baseLine, ExtendBothCurves, *this);
        return S_OK;
    });
}

// Empty when they are parallel.
static WKSPoint WhereDirectionsMeet(const WKSPoint& p, double angleAtP, const WKSPoint& q, double angleAtQ) {
    const WKSPoint u = Direction(angleAtP), v = Direction(angleAtQ);
    // From p + s * u = q + t * v, the cross product with v removes t and leaves s = Cross(q - p,
    // v) / Cross(u, v). For p (0, 0) at pi / 4 and q (2, 0) at 3 * pi / 4 the sine is 1 and s is
    // 1.414, which gives (1, 1). Only the difference q - p enters the products, so large
    // coordinates cost no digits there.
    const double sine = Cross(u, v);
    // The sine is near 0 for opposite directions as well as equal ones. As s may be negative, the
    // lines also meet behind p or q.
    return std::abs(sine) > kStraight ? p + Cross(q - p, v) / sine * u : kEmptyPoint;
}

HRESULT Point::ConstructFromBaseAngles(ILine* baseLine, double fromAngle, double toAngle, VARIANT_BOOL otherSide) {
    if (!baseLine) return E_POINTER;
    return EmptyUnlessDone(*this, [&] {
        // The third angle of the triangle is what the two leave of pi, so it must be more than 0.
        // Two right angles, for instance, make parallel sides and are refused.
        const bool makeTriangle = fromAngle > 0 && toAngle > 0 && fromAngle + toAngle < pi;
        if (!makeTriangle) return Report<IConstructPoint>(kInvalidAngle);
        const auto [from, to] = EndsOf(*baseLine);
        // Turning both angles by the same sign mirrors the triangle in the base. On the base from
        // (0, 0) to (2, 0), two angles of pi / 4 give (1, 1), or (1, -1) for the other side.
        const double along = Angle(to - from), side = otherSide ? -1 : 1;
        PutPositionOf(*baseLine, *this,
                      WhereDirectionsMeet(from, along + side * fromAngle, to, along + side * (pi - toAngle)));
        TakeAttributesFrom(*baseLine, ExtendBothCurves, *this);
        return S_OK;
    });
}

// The centre of the circle on which the way from p to q appears under the angle, which is positive when q is seen to
// the right of p.
static WKSPoint CenterOfSight(const WKSPoint& p, const WKSPoint& q, double angle) {
    // By the inscribed angle theorem the centre lies |q - p| / (2 * tan(angle)) away from the
    // middle, square to the way. For p (0, 0), q (2, 0) and pi / 4 it is (1, -1), below the way,
    // from where q is on the right. An obtuse angle has a negative tangent and puts the centre on
    // the other side.
    return Midpoint(p, q) - 0.5 / std::tan(angle) * LeftNormal(q - p);
}

// The result of a resection, with the position in the same coordinates as the three known points.
struct Station {
    WKSPoint position;
    double quality;  // the angle at which the two circles cross: near 0, a small error moves the point far
};

// From where a and b are seen under one angle, and b and c under the other.
static std::optional<Station> Resect(const WKSPoint& a, double angleAB, const WKSPoint& b, double angleBC,
                                     const WKSPoint& c, double tolerance) {
    const auto isUsable = [](double angle) {
        // At 0 and at pi the circle widens into the straight line through both points and has no
        // centre, so CenterOfSight could not divide by the tangent.
        return std::abs(angle) >= kStraight && std::abs(angle) <= pi - kStraight;
    };
    if (!isUsable(angleAB) || !isUsable(angleBC)) return std::nullopt;

    // Counted from b, through which both circles pass; their other common point mirrors it.
    const WKSPoint atA = a - b, atB{0, 0}, atC = c - b;
    const WKSPoint first = CenterOfSight(atA, atB, angleAB), second = CenterOfSight(atB, atC, angleBC);
    // Two circles are symmetric about the line through their centres, so mirroring one common
    // point in it yields the other.
    const WKSPoint position = Reflect(atB, first, second);
    // With one centre for both, the circles coincide and each point of them would fit, so there is
    // no single answer. A position that falls on b means that the circles only touch there.
    const bool cross = Distance(first, second) > tolerance && Length(position) > tolerance;
    // From the rest of each circle the angle is another one.
    const auto sees = [&](const WKSPoint& p, const WKSPoint& q, double angle) {
        // The cross product is negative when q is to the right of p, where the angle has to be
        // positive. The sign is enough: the other arc of the same circle sees the way under the
        // angle less pi, which has the opposite sign.
        return Cross(p - position, q - position) * angle < 0;
    };
    if (!cross || !sees(atA, atB, angleAB) || !sees(atB, atC, angleBC)) return std::nullopt;

    const WKSPoint toFirst = first - position, toSecond = second - position;
    // The radii to the crossing meet at the same angle as the circles do. The absolute values fold
    // it into 0 to pi / 2, where pi / 2 is the best.
    return Station{b + position, std::atan2(std::abs(Cross(toFirst, toSecond)), std::abs(Dot(toFirst, toSecond)))};
}

HRESULT Point::ConstructResection(IPoint* a, double angleAB, IPoint* b, double angleBC, IPoint* c, double* quality) {
    if (!a || !b || !c || !quality) return E_POINTER;
    *quality = 0;
    // The quality is already 0 at this point, so a refused resection leaves the caller a defined
    // value along with an empty point.
    return EmptyUnlessDone(*this, [&] {
        const AdoptedReference adopted(reference_, true, {a, b, c});
        const auto at = [&](IPoint* point) { return PositionOf(point, reference_.Get()); };
        const WKSPoint atA = at(a), atB = at(b), atC = at(c);
        const ToleranceScope tolerances(SpatialReferenceOf(*a).Get(), Distance(atA, atB) + Distance(atB, atC));
        const auto station = Resect(atA, angleAB, atB, angleBC, atC, tolerances.xy);
        if (!station) return Report<IConstructPoint>(kInvalidAngle);
        PutPosition(*this, station->position);
        return Give(quality, station->quality);
    });
}

HRESULT Point::ConstructOffset(ICurve* curve, uint32_t extension, double distance, VARIANT_BOOL asRatio,
                               double offset) {
    if (!curve) return E_POINTER;
    return EmptyUnlessDone(*this, [&] {
        // The normal starts on the curve and is as long as the offset, so its far end is the
        // wanted point. A positive offset goes to the right: 2 along an eastward line from (0, 0),
        // an offset of 1 gives (2, -1).
        const auto normal = Create<Line>();
        Check(curve->QueryNormal(extension, distance, asRatio, offset, normal.Get()));
        return normal->QueryToPoint(this);
    });
}

HRESULT Point::ConstructParallel(ICurve* curve, uint32_t extension, IPoint* given, double distance) {
    if (!curve || !given) return E_POINTER;
    return AtBoundary([&] {
        const auto reference = PointIn(given, SpatialReferenceOf(*curve).Get());
        const WKSPoint from = PositionOf(reference.Get());
        if (IsEmptyGeometry(*curve) || ZEPH::IsEmpty(from)) return Report<IConstructPoint>(kEmptyGeometry);
        double along = 0;
        // The normal tells the way on everywhere. Tangents of circular arcs point back before the start, and have no
        // length of 0.
        const auto normal = Create<Line>();
        // The place is asked for and passed on as a length, not as a ratio; both calls must agree
        // on that.
        Check(
            curve->QueryPointAndDistance(extension, reference.Get(), VARIANT_FALSE, nullptr, &along, nullptr, nullptr));
        Check(curve->QueryNormal(extension, along, VARIANT_FALSE, distance, normal.Get()));
        const LineSegment right = EndsOf(*normal);
        // The normal points right and is as long as the distance, so a quarter turn to the left
        // gives the way on. Beside an eastward line the distance 2 makes the normal (0, -2), the
        // way (2, 0), and takes (3, 4) to (5, 4). A distance of 0 gives the given point back.
        Become(from + LeftNormal(right.to - right.from), kNoAttributes, SpatialReferenceOf(*reference).Get());
        TakeAttributesFrom(*curve, ExtendBothTangents, *this);
        return S_OK;
    });
}

HRESULT Point::ConstructFromThreePoints(IPoint* a, IPoint* vertex, IPoint* c, double distance, VARIANT_BOOL inside) {
    if (!a || !vertex || !c) return E_POINTER;
    const BisectorSide side = inside ? BisectorSide::Inside : BisectorSide::Right;
    return MakeFrom({a, vertex, c}, reference_, [&] {
        const auto at = [&](IPoint* point) { return PositionOf(point, reference_.Get()); };
        // At the corner (0, 0) between (1, 0) and (0, 1), the distance sqrt(2) on the inside gives
        // (1, 1).
        return PutPositionIfAny(*this, PointOnBisector(at(a), at(vertex), at(c), distance, side, CurrentTolerances()));
    });
}

HRESULT Point::ConstructPerpendicular(ICurve* curve, uint32_t extension, IPoint* reference, double distance,
                                      VARIANT_BOOL useSide) {
    constexpr Failure kCurveWithoutLength{GEOMETRY_E_UNDEFINED, 214};
    constexpr double kOnCurveInTolerances = 100;
    if (!curve || !reference) return E_POINTER;
    return AtBoundary([&] {
        double length = 0, ratio = 0;
        VARIANT_BOOL right = VARIANT_FALSE;
        Check(curve->Length(&length));
        // A curve without length has no direction, and so no perpendicular.
        if (length == 0) return Report<IConstructPoint>(kCurveWithoutLength);
        const ToleranceScope tolerances(curve, Awareness());
        const WKSPoint from = PositionOf(reference, SpatialReferenceOf(*curve).Get());
        const auto nearest = Create<Point>();
        Check(curve->QueryPointAndDistance(extension, reference, VARIANT_TRUE, nearest.Get(), &ratio, nullptr, &right));
        // So close to the curve, the short way to it is mostly rounding and would give a random
        // direction. With a tolerance of 0.001, everything within 0.1 counts as on the curve and
        // takes the direction of its normal.
        if (kOnCurveInTolerances * tolerances.xy >= Distance(from, nearest->Position())) {
            // On the curve there is no way towards it.
            const auto normal = Create<Line>();
            Check(curve->QueryNormal(extension, ratio, VARIANT_TRUE, distance, normal.Get()));
            PutPositionOf(*curve, *this, EndsOf(*normal).to);
        } else {
            const double towards = useSide && right ? -distance : distance;
            PutPositionOf(*curve, *this, PointAtDistance(from, nearest->Position(), towards, ExtendBothCurves));
        }
        // The attributes are those at the foot of the perpendicular, not at the place nearest to
        // the result.
        return AttributeAwareness(curve) ? ChangeAttributes(nearest->Attributes()) : S_OK;
    });
}

HRESULT Point::ConstructAngleIntersection(IPoint* first, double firstAngle, IPoint* second, double secondAngle) {
    if (!first || !second) return E_POINTER;
    return MakeFrom({first, second}, reference_, [&] {
        const WKSPoint p = PositionOf(first, reference_.Get()), q = PositionOf(second, reference_.Get());
        return PutPositionIfAny(*this, WhereDirectionsMeet(p, firstAngle, q, secondAngle));
    });
}

// IConstructPoint2

namespace {

// Passes over missing values. The others count from the first one, so that large coordinates lose no digits.
class WeightedAverage {
public:
    // Each ordinate keeps its own total of weights, so a point without a z still counts in x and
    // y.
    void Add(double value, double weight) {
        if (!HasValue(value)) return;
        if (!HasValue(first_)) first_ = value;
        sum_ += (value - first_) * weight;
        weights_ += weight;
    }
    // Adds the weighted mean of the differences back to the first value: 1 and 3 with the weights
    // 1 and 3 give 1 + 6 / 4 = 2.5. Weights that cancel out, or no values at all, give no value
    // instead of a division by 0.
    double Value() const { return weights_.Value() != 0 ? first_ + sum_.Value() / weights_.Value() : kNoValue; }

private:
    double first_ = kNoValue;
    KahanSum sum_, weights_;
};

}  // namespace

// Into a point of the caller's: a multipoint would keep an object for each one that it handed out.
static void QueryPointOf(IPointCollection& points, int32_t index, IPoint* point) {
    Check(points.QueryPoints(index, 1, &point));
}

// Empty when the weights come to nothing.
static WKSPoint AverageOf(IPointCollection& points, int32_t count, VertexAttributeType weightType,
                          VertexAttributeRecord& attributes) {
    WeightedAverage x, y, z, m;
    const auto point = Create<Point>();
    for (int32_t i = 0; i < count; ++i) {
        QueryPointOf(points, i, point.Get());
        const double weight = weightType ? ValueOf(point->Attributes(), weightType) : 1;
        // Such a point is left out as a whole, so its z and m do not count either.
        if (!HasValue(weight) || weight == 0 || IsEmpty(point->Position())) continue;
        x.Add(point->Position().x, weight);
        y.Add(point->Position().y, weight);
        z.Add(point->Attributes().z, weight);
        m.Add(point->Attributes().m, weight);
    }
    if (attributes.presence & kVertexZ) attributes.z = z.Value();
    if (attributes.presence & kVertexM) attributes.m = m.Value();
    return {x.Value(), y.Value()};
}

HRESULT Point::ConstructWeightedAverage(IPointCollection* points, VertexAttributeType weight) {
    constexpr Failure kInvalidWeight = InvalidArgument(379);
    if (!points) return E_POINTER;
    if (weight && !IsVertexAttribute(weight)) return Report<IConstructPoint2>(kInvalidWeight);
    return AtBoundary([&] {
        int32_t count = 0;
        Check(points->PointCount(&count));
        // A single point is taken over as it is, whatever its weight, even when it lacks the
        // attribute to weigh by.
        if (count == 1) {
            QueryPointOf(*points, 0, this);
            return S_OK;
        }
        VertexAttributeRecord attributes;
        if (count > 0) attributes.presence = static_cast<uint8_t>(AttributeAwareness(points));
        // An empty collection is not asked for the attribute. It runs on to an average without a
        // value, which succeeds with an empty point.
        if (count > 0 && weight && !(attributes.presence & weight)) return Report<IConstructPoint2>(NotAwareOf(weight));
        const WKSPoint position = AverageOf(*points, count, weight, attributes);
        KeepAttributes(attributes);
        if (const auto reference = SpatialReferenceOf(*Query<IGeometry>(points))) {
            Check(PutSpatialReference(reference.Get()));
        }
        TakePosition(position);
        return S_OK;
    });
}

}  // namespace ZEPH

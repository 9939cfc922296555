// Offsets and clothoids for callers of the environment.

#include "geometry/base/MixedReferences.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/segments/Line.h"
#include "math/curves/Clothoid.h"
#include "operators/environment/GeometryEnvironment.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Automation.h"

namespace ZEPH {

// IConstructCurveImpl

HRESULT GeometryEnvironment::ConstructOffset(IPolycurve* target, IPolycurve* source, double distance, int32_t offsetHow,
                                             double bevelRatio) {
    if (!target || !source) return E_POINTER;
    return AtBoundary([&] {
        // The target does the work and takes the result. Its interface wants the two options as
        // VARIANTs; these hold plain numbers, so nothing has to be cleared afterwards.
        VARIANT how{}, ratio{};
        how.vt = VT_I4;
        how.lVal = offsetHow;
        ratio.vt = VT_R8;
        ratio.dblVal = bevelRatio;
        return RequiredInterface<IConstructCurve>(target)->ConstructOffset(source, distance, &how, &ratio);
    });
}

// IConstructClothoid

// Whole turns that a caller could ask for by a number alone would keep a thread busy for good.
static constexpr double kMostRadians = 1e5;

// Tells how the extent of a clothoid is given. Only ClothoidOf looks at it, and past that point
// there is always a length.
enum class ClothoidExtent : uint8_t { Length, Angle };

// Checks the arguments and builds the curve for both the constructing and the querying methods, so
// that the same arguments describe the same clothoid in each. Curvatures come without a sign, and
// toRight alone decides the side. What cannot be used leaves as a FailedCall.
static Clothoid ClothoidOf(IPoint& from, IPoint& towards, VARIANT_BOOL toRight, double fromCurvature,
                           double toCurvature, ClothoidExtent kind, double extent) {
    // One curvature may be 0, but not both, as a straight line has no angle to convert. NaN fails
    // these comparisons too.
    const bool isCurved = fromCurvature >= 0 && toCurvature >= 0 && fromCurvature + toCurvature > 0;
    // The whole turn is the mean curvature times the length. Curvatures 0.01 and 0.03 with an
    // angle of 2 give 2 * 2 / 0.04 = 100. Two zero curvatures divide by zero here, which yields no
    // finite length and is refused below.
    const double length = kind == ClothoidExtent::Length ? extent : 2 * extent / (fromCurvature + toCurvature);
    // The last term is the turn in radians, tested for both kinds of extent, since a great length
    // with a strong curvature turns just as often as a great angle.
    const bool isUsable =
        isCurved && extent > 0 && std::isfinite(length) && length * (fromCurvature + toCurvature) / 2 <= kMostRadians;
    if (!isUsable) throw FailedCall{E_INVALIDARG};
    const auto reference = SpatialReferenceOf(from);
    // The second point is read in the reference of the first, so that the difference is taken
    // within one coordinate system.
    const WKSPoint start = PositionOf(&from), way = PositionOf(&towards, reference.Get()) - start;
    const ToleranceScope tolerances(reference.Get(), Length(way), 0, Enclosing::Replace);
    // Written as a negation so that a NaN length is refused as well. Without a tolerance in force
    // the limit is 0, and only points that coincide fail. Unit below relies on this check, as it
    // needs a length to divide by.
    if (!(Length(way) > tolerances.XYInForceOr(0))) {
        throw FailedCall{PostError(GeometryEnvironment::kClass, IConstructClothoid::Id, kVectorWithoutLength)};
    }
    // Left turns are positive. Any value but VARIANT_FALSE means right, so a caller's 1 counts
    // like VARIANT_TRUE, which is -1.
    return {start, Unit(way), toRight != VARIANT_FALSE ? -1.0 : 1.0, fromCurvature, toCurvature, length};
}

// The unit of step depends on the sampling: an angle, a deviation or a length. Values outside the
// enumeration can come in from callers and are sampled by length.
static std::vector<WKSPoint> PointsOf(const Clothoid& clothoid, ClothoidSampling sampling, double step) {
    switch (sampling) {
        case ClothoidSampling::ByAngle: return PointsByTurn(clothoid, step);
        case ClothoidSampling::ByDeviation: return PointsByDeviation(clothoid, step);
        default: return PointsByLength(clothoid, step);
    }
}

// Common body of the two constructing methods. The curve is checked before the step, and the
// polyline gets the reference of the starting point.
static HRESULT Construct(IPoint* from, IPoint* towards, VARIANT_BOOL toRight, double fromCurvature, double toCurvature,
                         ClothoidExtent kind, double extent, ClothoidSampling sampling, double step,
                         IPolyline** polyline) {
    if (!from || !towards || !polyline) return E_POINTER;
    return GiveMade(polyline, [&] {
        const Clothoid clothoid = ClothoidOf(*from, *towards, toRight, fromCurvature, toCurvature, kind, extent);
        // Refuses NaN along with zero and negative steps, with which the sampling could not
        // advance.
        if (!(step > 0)) throw FailedCall{E_INVALIDARG};
        const auto reference = SpatialReferenceOf(*from);
        // Steps by length or deviation are distances, and are raised to the tolerance: 0.0001
        // becomes 0.001 where that is the tolerance. An angle cannot be compared with a distance
        // and stays as given.
        if (sampling != ClothoidSampling::ByAngle && reference) {
            const ToleranceScope tolerances(reference.Get(), clothoid.length, 0, Enclosing::Replace);
            step = std::max(step, tolerances.XYInForceOr(0));
        }
        PolycurveData data;
        data.StartPart();
        data.points = PointsOf(clothoid, sampling, step);
        return Query<IPolyline>(NewPolycurve(std::move(data), reference.Get()));
    });
}
HRESULT GeometryEnvironment::ConstructClothoidByLength(IPoint* from, IPoint* towards, VARIANT_BOOL toRight,
                                                       double fromCurvature, double toCurvature, double length,
                                                       ClothoidSampling sampling, double step, IPolyline** clothoid) {
    return Construct(from, towards, toRight, fromCurvature, toCurvature, ClothoidExtent::Length, length, sampling, step,
                     clothoid);
}
// The angle is the whole turn between the two ends, in radians, and is converted to a length
// before anything is sampled.
HRESULT GeometryEnvironment::ConstructClothoidByAngle(IPoint* from, IPoint* towards, VARIANT_BOOL toRight,
                                                      double fromCurvature, double toCurvature, double angle,
                                                      ClothoidSampling sampling, double step, IPolyline** clothoid) {
    return Construct(from, towards, toRight, fromCurvature, toCurvature, ClothoidExtent::Angle, angle, sampling, step,
                     clothoid);
}

// The way has turned by this much since the curvature was 0. A circle has no such point, and counts from its start.
static double SpiralAngleAt(const Clothoid& clothoid, double distance) {
    // The size of the change, so that curves that flatten out give a positive angle like those
    // that tighten.
    const double change = std::abs(clothoid.endCurvature - clothoid.startCurvature);
    const double curvature = clothoid.CurvatureAt(distance);
    // Curvature grows evenly, so it was 0 at curvature * length / change before this point, and
    // the turn since then is half the curvature times that distance. From 0.01 to 0.03 over 100,
    // the start already has 0.0001 * 100 / 0.04 = 0.25. Without a change this would divide by
    // zero, hence the other branch.
    return change > 0 ? curvature * curvature * clothoid.length / (2 * change) : clothoid.TurnAt(distance);
}

// Common body of the two querying methods: finds the place on the clothoid nearest to the query
// point, and reports the curvature, distance, spiral angle and tangent there.
static HRESULT QueryNearest(IPoint* query, IPoint* from, IPoint* towards, VARIANT_BOOL toRight, double fromCurvature,
                            double toCurvature, ClothoidExtent kind, double extent, double* curvature,
                            double* distanceAlong, double* spiralAngle, ILine** tangent) {
    if (!query || !from || !towards || !curvature || !distanceAlong || !spiralAngle || !tangent) return E_POINTER;
    return GiveMade(tangent, [&] {
        const Clothoid clothoid = ClothoidOf(*from, *towards, toRight, fromCurvature, toCurvature, kind, extent);
        const auto reference = SpatialReferenceOf(*from);
        const WKSPoint p = PositionOf(query, reference.Get());
        // A point without usable coordinates has no nearest place, so it is refused before the
        // search.
        if (!IsFinite(p)) throw FailedCall{E_INVALIDARG};
        const double distance = NearestDistanceAlong(clothoid, p);
        const WKSPoint nearest = clothoid.PointAt(distance);
        // The tangent starts at the nearest point and runs one direction vector onwards. It is
        // made before the three numbers are written, so a failure up to here leaves the caller's
        // values as they were.
        auto line = Create<Line>(LineCore{nearest, nearest + clothoid.DirectionAt(distance)}, reference.Get());
        *curvature = clothoid.CurvatureAt(distance);
        *distanceAlong = distance;
        *spiralAngle = SpiralAngleAt(clothoid, distance);
        return Query<ILine>(line);
    });
}
HRESULT GeometryEnvironment::QueryClothoidByLength(IPoint* query, IPoint* from, IPoint* towards, VARIANT_BOOL toRight,
                                                   double fromCurvature, double toCurvature, double length,
                                                   double* curvature, double* distanceAlong, double* spiralAngle,
                                                   ILine** tangent) {
    return QueryNearest(query, from, towards, toRight, fromCurvature, toCurvature, ClothoidExtent::Length, length,
                        curvature, distanceAlong, spiralAngle, tangent);
}
// Distances along are still lengths here; only the extent of the clothoid is given as an angle.
HRESULT GeometryEnvironment::QueryClothoidByAngle(IPoint* query, IPoint* from, IPoint* towards, VARIANT_BOOL toRight,
                                                  double fromCurvature, double toCurvature, double angle,
                                                  double* curvature, double* distanceAlong, double* spiralAngle,
                                                  ILine** tangent) {
    return QueryNearest(query, from, towards, toRight, fromCurvature, toCurvature, ClothoidExtent::Angle, angle,
                        curvature, distanceAlong, spiralAngle, tangent);
}

}  // namespace ZEPH

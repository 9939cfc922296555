/*
 * Carries points from one spatial reference to another, in place. The constructor works out the
 * whole way once: the source map to undo, the step between the geographic systems, the target map
 * to apply, and the areas outside which points become empty. Run then sends the points along it
 * block by block, and RunBlock keeps to that order, since each area is given in the units of its
 * own stage. Points that fail are emptied and not removed, so positions in the span stay the same.
 */
#include "operators/PointProjection.h"

#include <algorithm>
#include <cmath>

#include "platform/projection/MapShape.h"
#include "spatialref/Comparison.h"
#include "spatialref/CoordinateSystem.h"
#include "spatialref/GeodeticFrame.h"
#include "spatialref/ProjectionPairs.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

using projection::HorizonKind;

namespace {

// A map shows what lies on its rim, whatever rounding has made of it.
constexpr double kRim = 1e-6, kRimMeters = 0.5;

WKSEnvelope Grow(const WKSEnvelope& e, double by) { return {e.xMin - by, e.yMin - by, e.xMax + by, e.yMax + by}; }

// Round maps end where their formulas do.
const std::vector<WKSPoint>* RectangleOf(const projection::Horizon& horizon) {
    // The pointer leads into the horizon's own record and lasts no longer than that does.
    const bool isRectangle = !horizon.records.empty() && horizon.records[0].kind == HorizonKind::Rectangle;
    return isRectangle ? &horizon.records[0].points : nullptr;
}

WKSEnvelope Scaled(const std::vector<WKSPoint>& corners, double unit) {
    return {corners[0].x / unit, corners[0].y / unit, corners[1].x / unit, corners[1].y / unit};
}

void KeepWithin(const WKSEnvelope& area, std::span<WKSPoint> points) {
    // An area without a finite xMin sets no bounds. A coordinate that is not a number fails the
    // comparisons below and empties its point.
    if (!std::isfinite(area.xMin)) return;
    for (WKSPoint& p : points) {
        const bool isWithin = (p.x >= area.xMin) & (p.x <= area.xMax) & (p.y >= area.yMin) & (p.y <= area.yMax);
        if (!isWithin) p = kEmptyPoint;
    }
}

bool IsUnknown(ISpatialReference* reference) { return static_cast<bool>(Query<IUnknownCoordinateSystem>(reference)); }

}  // namespace

struct PointProjection::Side {
    GeogCSHandle geographic;
    std::shared_ptr<const projection::ProjCS> map;

    explicit Side(ISpatialReference* reference) {
        const projection::SystemPair systems = SystemsOf(reference);
        geographic = GeographicOf(systems);
        map = MapOf(systems);
        // Later code divides by this unit without asking, so a reference without one is refused
        // here.
        if (!geographic || !geographic->unit) throw FailedCall{E_INVALIDARG};
    }
};

PointProjection::PointProjection(ISpatialReference* from, ISpatialReference* to, const ProjectionChoices& choices) {
    if (!from || !to || choices.hint == ProjectionHintAssignOnly || IsUnknown(from) || IsUnknown(to) ||
        SpatialReferencesEqual(from, to, kLongitudeRange)) {
        return;
    }
    const Side source(from), target(to);
    changes_ = true;
    source_ = source.map;
    target_ = target.map;
    FindStep(source, target, choices);

    if (source_ && choices.hint & ProjectionHintClip) {
        if (const auto& shape = ShapeOf(*source_)) {
            if (const auto* map = RectangleOf(shape->projected)) {
                // The shape's corners are divided by the unit to match the points: with a factor
                // of 0.3048, 304.8 becomes 1000. The rim is converted likewise.
                const double unit = source_->unit->factor;
                sourceMap_ = Grow(Scaled(*map, unit), kRimMeters / unit);
            } else if (const auto* globe = RectangleOf(shape->geographic)) {
                const double unit = source.geographic->unit->factor;
                sourceGlobe_ = Grow(Scaled(*globe, unit), kRim / unit);
            }
        }
    }
    const double unit = target.geographic->unit->factor, halfCircle = HalfCircle(unit);
    if (target_ && choices.hint & ProjectionHintNormalize) {
        // In degrees half a circle is 180, so the pole is at 90 and a turn is 360.
        pole_ = halfCircle / 2;
        poleGap_ = kSmallAngle / unit;
        const auto& shape = ShapeOf(*target_);
        const auto* globe = shape ? RectangleOf(shape->geographic) : nullptr;
        if (globe) {
            targetGlobe_ = Grow(Scaled(*globe, unit), kRim / unit);
            turn_ = 2 * halfCircle;
        }
    } else if (!target_ && choices.keepsRange) {
        const auto range = Query<IGeographicCoordinateSystem2>(to);
        double left;
        if (range && Succeeded(range->GetLeftLongitude(VARIANT_FALSE, &left))) {
            turn_ = 2 * halfCircle;
            // Only the bounds in x are set, which is enough: RunBlock returns before KeepWithin
            // when there is no target map. With left at -180, a longitude of 180 lies past xMax
            // and becomes -180.
            targetGlobe_.xMin = left;
            targetGlobe_.xMax = std::nextafter(left + turn_, left);    // where the next turn begins is no more of this one
        }
    }
}

void PointProjection::FindStep(const Side& from, const Side& to, const ProjectionChoices& choices) {
    // This hint takes the transformation as it is, even between equal geographic systems and with
    // no check that it fits them.
    if (choices.hint & ProjectionHintGivenTransformation) {
        step_ = {choices.direction, Query<ITransformation>(choices.transformation)};
        return;
    }
    if (Equal(*from.geographic, *to.geographic)) return;
    if (choices.transformation) {
        const auto given = StepGiven(choices.transformation, choices.direction, *from.geographic, *to.geographic);
        if (given) {
            step_ = *given;
            return;
        }
    }
    // Without this hint no step is set, and coordinates pass between the two geographic systems
    // unshifted.
    if (choices.hint & ProjectionHintDefaultTransformation) step_ = StepBetween(from.geographic, to.geographic);
}

// As many as stay in the processor's cache on their whole way.
size_t PointProjection::Run(std::span<WKSPoint> points) const {
    // 40000 points go as 16384, 16384 and 7232. If a block throws, those before it have already
    // been overwritten.
    constexpr size_t kBlock = 1 << 14;
    size_t arrived = 0;
    for (; !points.empty(); points = points.subspan(std::min(kBlock, points.size()))) {
        arrived += RunBlock(points.first(std::min(kBlock, points.size())));
    }
    return arrived;
}

size_t PointProjection::RunBlock(std::span<WKSPoint> points) const {
    if (source_) {
        // The first area is in map units and must be tested before Inverse, the second in
        // geographic units after it.
        KeepWithin(sourceMap_, points);
        Inverse(*source_, points);
        KeepWithin(sourceGlobe_, points);
    }
    if (step_.transformation) {
        // The points are handed over as one run of numbers, x and y in turn, and the results
        // overwrite them.
        double* const numbers = &points.data()->x;
        Check(step_.transformation->TransformCoordinates(step_.direction, static_cast<int32_t>(points.size()), numbers,
                                                         numbers));
    }
    // For a turn of 360 this is 3.6e-10.
    const double rounding = 1e-12 * turn_;
    size_t arrived = 0;
    for (WKSPoint& p : points) {
        // So near to a pole, a place is moved a little away from it, where its longitude still counts.
        if (std::abs(std::abs(p.y) - pole_) <= poleGap_) p.y = std::copysign(pole_ - poleGap_, p.y);
        // What rounding has put beyond the western edge belongs there, and not on the other side of the world.
        if (p.x < targetGlobe_.xMin) p.x = p.x >= targetGlobe_.xMin - rounding ? targetGlobe_.xMin : p.x + turn_;
        else if (p.x > targetGlobe_.xMax) p.x -= turn_;
        arrived += !IsEmpty(p);
    }
    // With a target map the count comes from Forward instead, since points can still be lost on
    // the way into the map.
    if (!target_) return arrived;
    KeepWithin(targetGlobe_, points);
    return Forward(*target_, points);
}

size_t ProjectPlaces(ISpatialReference& from, ISpatialReference& to, const ProjectionChoices& choices,
                     std::span<WKSPoint> places, std::span<double> heights) {
    // Heights are touched only on this branch; the plain way below leaves them as they were.
    if (choices.hint & ProjectionHintVertical || NeedsHeights(&from, &to, choices.transformation)) {
        return ProjectWithHeights(from, to, choices, places, heights);
    }
    return PointProjection(&from, &to, choices).Run(places);
}

}  // namespace ZEPH

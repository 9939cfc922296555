#include "spatialref/projecting/PointProjection.h"

#include <algorithm>

#include "runtime/ErrorReporter.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/CoordinateSystem.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/projecting/AllOrNothing.h"
#include "spatialref/projecting/ProjectionStep.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/ProjectionOverride.h"

namespace ZEPH {

// The library's own systems are known, and sooner asked for what they answer than for what they do not.
static bool IsKnown(ISpatialReference* reference) {
    return reference && (Query<ISystemSource>(reference) || !Query<IUnknownCoordinateSystem>(reference));
}

bool AreKnown(ISpatialReference* from, ISpatialReference* to) { return IsKnown(from) && IsKnown(to); }

static DatumStep FindStep(const DatumEnds& systems, const ProjectionChoices& choices) {
    const bool takesGivenOnly = choices.hint & ProjectionHintGivenTransformation;
    if (takesGivenOnly && choices.transformation) {
        return {choices.direction, Query<ITransformation>(choices.transformation)};
    }
    if (Equal(*systems.from, *systems.to)) return {};
    if (auto given = StepGiven(choices.transformation, choices.direction, systems)) return *std::move(given);
    const bool looksUp = !takesGivenOnly && choices.hint & ProjectionHintDefaultTransformation;
    return looksUp ? StepBetween(systems) : UnitAndMeridianChange(systems);
}

static constexpr Failure kUndefined = InvalidArgument(492);

std::shared_ptr<const projection::ProjCS> MapToDraw(const projection::SystemPair& systems) {
    auto map = MapOf(systems);
    if (map && !ProjectorOf(*map)) {
        throw FailedCall{PostOperatorError(IGeometry::Id, kUndefined.result,
                                           u"This map cannot be drawn: its parameters make no map, or its spheroid is "
                                           u"flattened by more than a tenth.")};
    }
    return map;
}

void RequireDefined(const projection::GeogCS* system) {
    if (!system || !system->unit) throw FailedCall{PostOperatorError(IGeometry::Id, kUndefined)};
}

DatumStep StepOf(const DatumEnds& systems, const ProjectionChoices& choices) {
    RequireDefined(systems.from.get());
    RequireDefined(systems.to.get());
    DatumStep step = FindStep(systems, choices);
    if (step.transformation) RequirePlane(*step.transformation);
    return step;
}

static std::optional<LongitudeBand> RangeOf(ISpatialReference* reference, const projection::GeogCS& system) {
    const auto geographic = Query<IGeographicCoordinateSystem2>(reference);
    if (!geographic) return std::nullopt;
    double left = kNoValue;
    Check(geographic->GetLeftLongitude(VARIANT_FALSE, &left));
    return LongitudeBand::From(left, 2 * HalfCircle(system.unit->factor));
}

PointProjection::PointProjection(ISpatialReference* from, ISpatialReference* to, const ProjectionChoices& choices) {
    if (choices.hint == ProjectionHintAssignOnly || !AreKnown(from, to)) return;
    if (SpatialReferencesEqual(from, to, kLongitudeRange)) return;
    const projection::SystemPair source = SystemsOf(from), target = SystemsOf(to);
    source_ = MapToDraw(source);
    target_ = MapToDraw(target);
    const DatumEnds systems{GeographicOf(source), GeographicOf(target)};
    step_ = StepOf(systems, choices);

    if (source_ && choices.hint & ProjectionHintClip) sourceLimits_.emplace(*source_);
    if (target_ && choices.hint & ProjectionHintNormalize) targetLimits_.emplace(*target_);
    if (!target_ && choices.keepsRange) targetRange_ = RangeOf(to, *systems.to);
}

// As many at a time as stay in the processor's cache on their whole way.
size_t PointProjection::Run(std::span<WKSPoint> points) const {
    constexpr size_t kBlock = 1 << 11;
    if (points.empty()) return 0;
    size_t arrived = 0;
    AllOrNothing(step_.transformation.Get(), points, [&](std::span<WKSPoint> rest) {
        do {
            const size_t count = std::min(kBlock, rest.size());
            arrived += RunBlock(rest.first(count));
            rest = rest.subspan(count);
        } while (!rest.empty());
    });
    return arrived;
}

size_t PointProjection::RunBlock(std::span<WKSPoint> points) const {
    if (sourceLimits_) sourceLimits_->KeepOnMap(points);
    if (source_) Inverse(*source_, points);
    if (sourceLimits_) sourceLimits_->KeepOnGlobe(points);

    if (step_.transformation) Check(TransformInPlace(*step_.transformation, step_.direction, points));

    if (targetLimits_) targetLimits_->Fit(points);
    if (target_) return Forward(*target_, points);
    if (targetRange_) {
        for (WKSPoint& p : points) p.x = targetRange_->Wrap(p.x);
    }
    return static_cast<size_t>(std::ranges::count_if(points, [](const WKSPoint& p) { return !IsEmpty(p); }));
}

size_t ProjectPositions(ISpatialReference& from, ISpatialReference& to, const ProjectionChoices& choices,
                        std::span<WKSPoint> positions, std::span<double> heights) {
    if (NeedsHeights(&from, &to, choices.transformation, choices.hint) && AreKnown(&from, &to))
        return ProjectWithHeights(from, to, choices, positions, heights);
    return PointProjection(&from, &to, choices).Run(positions);
}

bool ProjectsItself(ISpatialReference* reference) { return static_cast<bool>(Query<IProjectionOverride>(reference)); }

HRESULT ProjectByOverride(IGeometry5& geometry, ISpatialReference& to, const ProjectionChoices& choices) {
    ComPtr<ISpatialReference> from, reached;
    Check(geometry.GetSpatialReference(from.Receive()));
    if (Query<IUnknownCoordinateSystem>(from) || SpatialReferencesEqual(from.Get(), &to)) {
        return geometry.PutSpatialReference(&to);
    }
    if (const auto target = Query<IProjectionOverride>(&to)) {
        return target->Project(TransformDirection::Forward, &geometry);
    }
    if (const auto source = Query<IProjectionOverride>(from)) {
        Check(source->Project(TransformDirection::Reverse, &geometry));
        Check(geometry.GetSpatialReference(reached.Receive()));
        if (reached == from) return E_FAIL;  // it would be asked again without end
    }
    return geometry.ProjectEx(&to, choices.direction, choices.transformation, VARIANT_FALSE, 0, 0, choices.hint);
}

}  // namespace ZEPH

/*
 * Projects points together with their heights. ProjectWithHeights takes them to the globe, runs a
 * HeightStep there and goes on to the target, all on copies that reach the caller's spans only at
 * the end, so an exception leaves these unchanged. The constructor of HeightStep settles on one of
 * three ways: a set of default transformations, a single transformation in space, or a shift in
 * the plane with heights converted separately. Run follows that choice.
 */
#include "spatialref/projecting/HeightProjection.h"

#include <algorithm>

#include "platform/base/Text.h"
#include "runtime/ErrorReporter.h"
#include "spatialref/datum/HVCompositeDatumTransformation.h"
#include "spatialref/datum/HeightTransformations.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/projecting/ProjectionStep.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/ProjectionPairs.h"

namespace ZEPH {

using projection::HeightSystem;

static AxisConventions ConventionsOf(const HeightSystem& system) {
    return {system.geographic.get(), system.vertical.get()};
}

HeightStep::HeightStep(ISpatialReference& from, ISpatialReference& to, const ProjectionChoices& choices) {
    const HeightSystem source = HeightSystemOf(&from), target = HeightSystemOf(&to);
    // The hint counts even without a transformation: it then says that none is to be used, and no
    // default is looked for.
    const bool isGiven = choices.hint & ProjectionHintGivenTransformation || choices.transformation;
    step_ = {choices.direction, Query<ITransformation>(choices.transformation)};
    if (!isGiven && choices.hint & ProjectionHintDefaultTransformation && source.vertical && target.vertical) {
        HeightsInUse found = HeightTransformationInUse(&from, &to);
        defaults_ = std::move(found.defaults);
        // Run looks at defaults_ first, so the other members need no values.
        if (defaults_) return;
        step_ = std::move(found.chosen);
        // Only remembered here, because points without heights can still be projected. Run raises
        // the error once it meets a height that has a value.
        if (!step_.transformation) withoutGeoid_ = HeightsThatNeedGeoid(&from, &to);
    }
    isSpatial_ = step_.transformation && DimensionOf(*step_.transformation) == 3;
    if (isSpatial_) {
        from_ = ConventionsOf(source);
        to_ = ConventionsOf(target);
        // A composite transformation expects the units and axes of its own end systems, which may
        // differ from those of `from` and `to`. Run in reverse, it starts at its far end, hence
        // the swap.
        if (const auto composite = Query<IHVCompositeDatumTransformation>(step_.transformation)) {
            const HeightChain chain = ChainBehind(*composite);
            start_ = ConventionsOf(chain.from.Definitions());
            end_ = ConventionsOf(chain.to.Definitions());
            if (!IsForward(step_.direction)) std::swap(start_, end_);
        }
        return;
    }
    // The points take the plain way then, and heights change their units.
    step_ = PointProjection(&from, &to, choices).Step();
    // No geographic system is passed, so Convert has only the vertical side to deal with.
    from_ = AxisConventions(nullptr, source.vertical.get());
    to_ = AxisConventions(nullptr, target.vertical.get());
}

// Leaves the text both with the thread's environment and as the posted error, and returns the code
// for the caller to throw.
static HRESULT ReportUnknownGeoid(const projection::VertCS& heights) {
    const std::u16string text = u"No geoid is known for " + ToUtf16(heights.name) +
                                u". Heights above the ellipsoid need a transformation of your own.";
    SpatialReferenceEnvironment::OfThread().PutPendingError(text);
    return PostError(HVCompositeDatumTransformation::kClass, IGeoTransformation::Id, TRANSFORMATION_E_DATA_FILE,
                     text.c_str());
}

void HeightStep::Run(std::span<WKSPoint> positions, std::span<double> heights, bool sparesPoles) const {
    // Heights that stay as they were look right.
    if (withoutGeoid_ && std::ranges::any_of(heights, HasValue)) throw FailedCall{ReportUnknownGeoid(*withoutGeoid_)};
    if (defaults_ || isSpatial_) return RunInSpace(positions, heights);
    // Shifts the points in place, so a failure in here may leave them half done.
    // ProjectWithHeights passes copies for that reason.
    if (step_.transformation) { Check(ShiftPositions(*step_.transformation, step_.direction, positions, sparesPoles)); }
    Convert(from_, to_, positions, heights);
}

// `heights` is either empty or has an entry for each point, since it is read by the same index.
// Work is done on copies, and the spans are written only after the last call that can throw.
void HeightStep::RunInSpace(std::span<WKSPoint> positions, std::span<double> heights) const {
    std::vector<WKSPoint> images(positions.begin(), positions.end());
    std::vector<double> newHeights(heights.begin(), heights.end());
    if (defaults_) {
        defaults_->Run(images, newHeights);
    } else {
        // Into the conventions that the transformation expects, and after it from those it
        // delivers into the target's.
        Convert(from_, start_, images, newHeights);
        std::vector<WKSPointZ> points(images.size());
        for (size_t i = 0; i < images.size(); ++i) {
            // Without heights the transformation gets points whose z has no value, and nothing is
            // copied back from z.
            points[i] = {images[i].x, images[i].y, heights.empty() ? kNoValue : newHeights[i]};
        }
        Check(TransformInPlace(*step_.transformation, step_.direction, std::span(points)));
        for (size_t i = 0; i < images.size(); ++i) {
            images[i] = {points[i].x, points[i].y};
            if (!heights.empty()) newHeights[i] = points[i].z;
        }
        Convert(end_, to_, images, newHeights);
    }
    std::ranges::copy(images, positions.begin());
    std::ranges::copy(newHeights, heights.begin());
}

// To the globe, from datum to datum, and onto the map: only the middle of the way is about heights.
size_t ProjectWithHeights(ISpatialReference& from, ISpatialReference& to, const ProjectionChoices& choices,
                          std::span<WKSPoint> positions, std::span<double> heights) {
    const bool isSame = SpatialReferencesEqual(&from, &to, kVerticalSystem | kLongitudeRange);
    // Nothing is moved here, so the count takes in every point, even empty ones.
    if (choices.hint == ProjectionHintAssignOnly || positions.empty() || isSame) return positions.size();
    const HeightStep step(from, to, choices);
    const auto source = Query<ISpatialReference>(GeographicSystemOf(&from));
    const auto target = Query<ISpatialReference>(GeographicSystemOf(&to));
    ProjectionChoices plain = choices;
    // Without a transformation but with the hint set, the first and last stages look for no shift
    // between datums. Otherwise it could be applied again outside the middle step.
    plain.transformation = nullptr;
    plain.hint |= ProjectionHintGivenTransformation;

    std::vector<WKSPoint> images(positions.begin(), positions.end());
    std::vector<double> newHeights(heights.begin(), heights.end());
    PointProjection(&from, source.Get(), plain).Run(images);
    step.Run(images, newHeights);
    PointProjection(target.Get(), &to, plain).Run(images);
    if (const auto globe = Query<IGeographicCoordinateSystem2>(&to); globe && choices.keepsRange) {
        double left = kNoValue;
        Check(globe->GetLeftLongitude(VARIANT_FALSE, &left));
        const auto system = HeightSystemOf(&to).geographic;
        // Must come before the unit is read from the definition in the next line.
        RequireDefined(system.get());
        // The band is a full circle wide in the system's own unit. In degrees with the left edge
        // at -180, a longitude of 190 becomes -170.
        const auto range = LongitudeBand::From(left, 2 * HalfCircle(system->unit->factor));
        for (WKSPoint& p : images) p.x = range.Wrap(p.x);
    }
    std::ranges::copy(images, positions.begin());
    std::ranges::copy(newHeights, heights.begin());
    // Points that are empty after the projection do not count, so the result can be smaller than
    // the number passed in.
    return static_cast<size_t>(std::ranges::count_if(positions, [](const WKSPoint& p) { return !IsEmpty(p); }));
}

}  // namespace ZEPH

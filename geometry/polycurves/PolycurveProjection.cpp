// Polylines and polygons in other spatial references.

#include "geometry/base/PolycurveProjection.h"

#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/PolycurveTopology.h"
#include "geometry/polycurves/editing/Densify.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/ProjectionPairs.h"

namespace ZEPH {

// What the thread's program has set for all its projections.
static std::optional<ShapePreservation> PreservationOfThread() {
    return SpatialReferenceEnvironment::OfThread().Preservation();
}

// Changes the arrays in place, and brings them back when that fails. Layers hold thousands of small polygons, so the memory
// of the copy is kept for the next one.
template <class Change>
static void OrAsItWas(PolycurveData& data, Change&& change) {
    constexpr size_t kMostVerticesKept = 1 << 14;
    thread_local PolycurveData kept;
    PolycurveData original = std::move(kept);
    original = data;
    try {
        change();
    } catch (...) {
        data = std::move(original);
        throw;
    }
    if (original.points.size() <= kMostVerticesKept) kept = std::move(original);
}

// A projection that fails leaves the polycurve as it was, and so does a trial.
HRESULT PolyBase::ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                            VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation, uint32_t hint) {
    return AtBoundary([&]() -> HRESULT {
        const ComPtr<ISpatialReference> source(reference_);
        const bool isTrial = hint == ProjectionHintTrial, isForced = !isTrial && hint & ProjectionHintForce;
        const auto assign = [&] { return isTrial ? S_OK : PutSpatialReference(target); };
        if (hint == ProjectionHintEmpty) {
            store_.Clear();
            return PutSpatialReference(target);
        }
        const bool isSame = Query<IUnknown>(source) == Query<IUnknown>(target);
        if (isSame && !isForced) return S_OK;
        if (hint == ProjectionHintAssignOnly || !source || !target || store_.PointCount() == 0) { return assign(); }
        const bool needsHeights = NeedsHeights(source.Get(), target, transformation, hint);
        const uint32_t parts = kLongitudeRange | (needsHeights ? kVerticalSystem : ReferenceParts{});
        const bool isEqual = isSame || SpatialReferencesEqual(source.Get(), target, parts);
        if (isEqual && (!isForced || Query<IProjectedCoordinateSystem>(source))) return assign();

        const auto preservation = isTrial ? std::nullopt : PreservationOfThread();
        // Shapes can be kept only where they are clipped and cut.
        const uint32_t cuts = preservation ? ProjectionHintClip | ProjectionHintNormalize : 0;
        const ProjectionChoices choices{direction, transformation, hint | cuts};
        if (ProjectsItself(source.Get()) || ProjectsItself(target)) return ProjectByOverride(*this, *target, choices);
        if (!AreKnown(source.Get(), target)) return assign();

        if (maxSegmentLength == 0) maxSegmentLength = ThreadSettings::Current().defaultProjectDensification;
        ProjectDensification densification{maxSegmentLength, maxDeviation, byAngle != VARIANT_FALSE};
        // Kept shapes get vertices where they need them, and from globe to globe lines hardly bend.
        const auto isMap = [](ISpatialReference* r) { return static_cast<bool>(Query<IProjectedCoordinateSystem>(r)); };
        if (densification.IsWanted() && (preservation || !(isMap(source.Get()) || isMap(target)))) densification = {};
        const Simplicity simplicity = store_.GetSimplicity();
        bool isKnownSimple = simplicity != Simplicity::Unknown;
        const bool hadCurves = View().HasCurves();
        if (isTrial) {
            constexpr HRESULT kTrialAnswers = 628;
            PolycurveData trial = CopyOf(View());
            const ProjectionReport report = ProjectPolycurve(trial, isKnownSimple, *source, *target, choices);
            return report == ProjectionReport::Whole ? S_OK : kTrialAnswers + static_cast<HRESULT>(report);
        }
        store_.EditData(PolycurveChange::Anything, [&](PolycurveData& data) {
            OrAsItWas(data, [&] {
                ProjectPolycurve(data, isKnownSimple, *source, *target, choices, densification, preservation);
            });
        });
        store_.PutSimplicity(!isKnownSimple                      ? Simplicity::Unknown
                             : simplicity == Simplicity::Unknown ? Simplicity::Known
                                                                 : simplicity);
        const HRESULT result = PutSpatialReference(target);
        if (hadCurves) operators::DoubtBentCurves(*this);
        return result;
    });
}

// ITopologicalOperator3

HRESULT PolyBase::SnapEx(ISpatialReference* reference, double distance) {
    if (!reference_) return PostOperatorError(IGeometry::Id, kNoSpatialReference);
    if (store_.PointCount() == 0) return GEOMETRY_S_EMPTY;
    return AtBoundary([&] {
        if (!Query<IGeographicCoordinateSystem>(reference_)) return E_INVALIDARG;
        store_.EditData(PolycurveChange::Anything, [&](PolycurveData& data) {
            if (data.View().HasCurves()) {
                const ToleranceScope tolerances(reference_.Get(), kNoValue);
                data = CurvesAsLines(data.View(), tolerances);
            }
            FoldIntoTurn(data, *reference_, reference, distance);
        });
        return S_OK;
    });
}

}  // namespace ZEPH

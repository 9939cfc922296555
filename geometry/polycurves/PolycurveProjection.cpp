// Polylines and polygons in other spatial references.

#include "geometry/base/PolycurveProjection.h"

#include "geometry/polycurves/editing/DensifyLimits.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/editing/Densify.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/systems/SharedSystems.h"

namespace ZEPH {

// What the thread's program has set for all its projections.
static std::optional<ShapePreservation> PreservationOfThread() {
    return SpatialReferenceEnvironment::OfThread().Preservation();
}

HRESULT PolyBase::Project(ISpatialReference* target) { return ProjectWithHint(target, ProjectionHintDefault); }

HRESULT PolyBase::ProjectWithHint(ISpatialReference* target, uint32_t hint) {
    return ProjectEx(target, TransformDirection::Forward, nullptr, VARIANT_FALSE, 0, 0, hint);
}

HRESULT PolyBase::ProjectWithTransformation(ISpatialReference* target, TransformDirection direction,
                                            IUnknown* transformation, VARIANT_BOOL byAngle, double maxSegmentLength,
                                            double maxDeviation) {
    return ProjectEx(target, direction, transformation, byAngle, maxSegmentLength, maxDeviation, ProjectionHintDefault);
}

// A projection that fails half-way leaves an empty polycurve in the target's reference: no one can take what is in
// neither system for good coordinates.
HRESULT PolyBase::ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                            VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation, uint32_t hint) {
    return AtBoundary([&]() -> HRESULT {
        const ComPtr<ISpatialReference> source(reference_);
        const bool isForced = hint != ProjectionHintTrial && hint & ProjectionHintForce;
        if (hint == ProjectionHintEmpty) {
            store_.Clear();
            return PutSpatialReference(target);
        }
        const bool isSame = Query<IUnknown>(source) == Query<IUnknown>(target);
        if (isSame && !isForced) return S_OK;
        if (hint == ProjectionHintAssignOnly || !source || !target || store_.PointCount() == 0) {
            return PutSpatialReference(target);
        }
        const bool needsHeights = NeedsHeights(source.Get(), target, transformation, hint);
        const uint32_t parts = kLongitudeRange | (needsHeights ? kVerticalSystem : ReferenceParts{});
        const bool isEqual = isSame || SpatialReferencesEqual(source.Get(), target, parts);
        if (isEqual && (!isForced || Query<IProjectedCoordinateSystem>(source))) return PutSpatialReference(target);

        const auto preservation = hint == ProjectionHintTrial ? std::nullopt : PreservationOfThread();
        const uint32_t kept = ProjectionHintDefault | (hint & ProjectionHintVertical);
        const ProjectionChoices choices{direction, transformation, preservation ? kept : hint};
        if (ProjectsItself(source.Get()) || ProjectsItself(target)) return ProjectByOverride(*this, *target, choices);
        if (!AreKnown(source.Get(), target)) return PutSpatialReference(target);
        for (ISpatialReference* const end : {source.Get(), target}) RequiredGeographicOf(SystemsOf(end));

        if (maxSegmentLength == 0) maxSegmentLength = ThreadSettings::Current().defaultProjectDensification;
        ProjectDensification densification{maxSegmentLength, maxDeviation, byAngle != VARIANT_FALSE};
        // Kept shapes get vertices where they need them, and from globe to globe lines hardly bend.
        const auto isMap = [](ISpatialReference* r) { return static_cast<bool>(Query<IProjectedCoordinateSystem>(r)); };
        if (densification.IsWanted() && (preservation || !(isMap(source.Get()) || isMap(target)))) densification = {};
        HRESULT result = S_OK;
        ProjectionReport report = ProjectionReport::Whole;
        bool isKnownSimple = store_.knownSimple;
        store_.EditData(PolycurveChange::Anything, [&](PolycurveData& data) {
            result = AtBoundary([&] {
                report = ProjectPolycurve(data, isKnownSimple, *source, *target, choices, densification, preservation);
                return S_OK;
            });
            if (Failed(result)) data.Clear();
        });
        store_.knownSimple = isKnownSimple;
        if (hint != ProjectionHintTrial) {
            Check(PutSpatialReference(target));
            return result;
        }
        // A trial answers with a number of its own, and leaves the polycurve on the globe.
        constexpr HRESULT kTrialAnswers = 628;
        Check(PutSpatialReference(GeographicSystemOf(target).Get()));
        if (Failed(result) || report == ProjectionReport::Whole) return result;
        return kTrialAnswers + static_cast<HRESULT>(report);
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
                data = CurvesAsLines(data.View(), FinenessFor(0, 0, false, tolerances), tolerances);
            }
            FoldIntoTurn(data, *reference_, reference, distance);
        });
        return S_OK;
    });
}

}  // namespace ZEPH

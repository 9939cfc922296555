// Polylines and polygons in other spatial references.

#include "geometry/base/PolycurveProjection.h"

#include <map>

#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/RingGaps.h"
#include "geometry/polycurves/editing/Densify.h"
#include "platform/os/ThreadEnd.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/precision/Precision.h"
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
    PolycurveData& kept = OnePerThread<PolycurveData>::Get();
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

// Ends and middle of the longest line. Its image bends most.
static std::array<WKSPoint, 3> LongestLine(const PolycurveView& view, double maxLength) {
    std::array<WKSPoint, 2> ends{};
    double squaredLength = -1;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const std::span<const WKSPoint> points = view.Part(part);
        for (size_t i = 1; i < points.size(); ++i) {
            const double squared = SquaredDistance(points[i - 1], points[i]);
            if (!(squared > squaredLength)) continue;
            squaredLength = squared;
            ends = {points[i - 1], points[i]};
        }
    }
    const double share = maxLength > 0 ? std::min(1.0, maxLength / std::sqrt(squaredLength)) : 1;
    const WKSPoint end = ends[0] + share * (ends[1] - ends[0]);
    return {ends[0], Midpoint(ends[0], end), end};
}

// A projection that fails leaves the polycurve as it was, and so does a trial.
HRESULT PolyBase::ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                            VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation, uint32_t hint) {
    return AtBoundary([&]() -> HRESULT {
        const auto source = SpatialReferenceOf(*This());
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
        if (isTrial) {
            constexpr HRESULT kTrialAnswers = 628;
            PolycurveData trial = CopyOf(WithoutGaps(*this).View());
            const ProjectionReport report = ProjectPolycurve(trial, isKnownSimple, *source, *target, choices);
            return report == ProjectionReport::Whole ? S_OK : kTrialAnswers + static_cast<HRESULT>(report);
        }
        if (&WithoutGaps(*this) != this) {  // rings may be cut on the way
            return EditWholeCopy(*this, [&](PolyBase& whole) {
                return whole.ProjectEx(target, direction, transformation, byAngle, maxSegmentLength, maxDeviation,
                                       hint);
            });
        }
        bool keepsForm = !View().HasCurves();
        std::array<WKSPoint, 3> longest = LongestLine(View(), densification.maxSegmentLength);
        // Shorter lines bend by less than a millimetre: coordinates grow with the Earth.
        const bool hasLongLines = SquaredDistance(longest[0], longest[2]) > 1e-10 * SquaredLength(longest[0]);
        if (keepsForm && hasLongLines) {  // this can fail, and so comes first
            ProjectPositions(*source, *target, choices, longest, {});
            const double bend = std::sqrt(ProjectOnLine(longest[1], longest[0], longest[2]).squaredDistance);
            keepsForm = PrecisionOf(target).Tolerance(Ordinate::XY) >= bend;
        }
        const auto project = [&](PolycurveData& data) {
            OrAsItWas(data, [&] {
                ProjectPolycurve(data, isKnownSimple, *source, *target, choices, densification, preservation);
            });
            reference_ = Query<ISpatialReference2>(target);  // segments that callers hold need its tolerance
        };
        store_.EditData(PolycurveChange::Anything, project,
                        [&](PolycurveData& ends) { ProjectPath(ends, *source, *target); });
        // Lines and curves whose images bend otherwise may have come across their neighbours: whoever asks has to look.
        store_.PutSimplicity(!isKnownSimple                                 ? Simplicity::Unknown
                             : simplicity == Simplicity::Unknown            ? Simplicity::Known
                             : simplicity >= Simplicity::Seen && !keepsForm ? Simplicity::Assumed
                                                                            : simplicity);
        return PutSpatialReference(target);
    });
}

// ITopologicalOperator3

// Parts of the normalized lines that only stand some turns from where they were become what they were drawn from, curves and all.
static PolycurveData WithCurvesAgain(const PolycurveData& normalized, const PolycurveView& lines,
                                     const PolycurveView& source, double turn, const Tolerances& tolerances) {
    std::multimap<std::pair<size_t, double>, size_t> parts;  // by the count of vertices and the first latitude
    const auto keyOf = [](std::span<const WKSPoint> part) { return std::pair(part.size(), part[0].y); };
    for (size_t part = 0; part < source.PartCount(); ++part) {
        const bool isCurved = !source.CurvesFrom(source.PartStart(part), source.PartEnd(part)).empty();
        if (isCurved) parts.emplace(keyOf(lines.Part(part)), part);
    }
    PolycurveData result{.attributes = normalized.attributes, .areas = normalized.areas};
    for (size_t i = 0; i < normalized.partStarts.size(); ++i) {
        const std::span<const WKSPoint> now = normalized.View().Part(i);
        if (now.empty()) continue;
        double step = 0;
        const auto [first, end] = parts.equal_range(keyOf(now));
        const auto same = std::find_if(first, end, [&](const auto& entry) {
            const std::span<const WKSPoint> before = lines.Part(entry.second);
            step = turn * std::round((now[0].x - before[0].x) / turn);
            return std::ranges::equal(now, before, [&](const WKSPoint& a, const WKSPoint& b) {
                return a.y == b.y && std::abs(a.x - b.x - step) <= 1e-12 * turn;
            });
        });
        if (same == end) {
            result.AppendParts(normalized.View(), i, i + 1);
            continue;
        }
        PolycurveData part = CopyOf(source.PartView(same->second));
        const auto stepFrom = [=](double) { return step; };
        if (step != 0) MoveEastwards(part, stepFrom, tolerances);
        result.Append(part.View());
        parts.erase(same);
    }
    return result;
}

HRESULT PolyBase::SnapEx(ISpatialReference* reference, double distance) {
    if (!Reference()) return PostOperatorError(IGeometry::Id, kNoSpatialReference);
    if (store_.PointCount() == 0) return GEOMETRY_S_EMPTY;
    return AtBoundary([&] {
        if (!Query<IGeographicCoordinateSystem>(Reference())) return E_INVALIDARG;
        const auto normalize = [&](PolycurveData& data) {
            const ToleranceScope tolerances(Reference(), kNoValue);
            if (data.areas) data = WithRingsClosed(data.View());  // the last side may be the one that jumps
            const bool hasCurves = data.View().HasCurves();
            const PolycurveData lines = hasCurves ? CurvesAsLines(data.View(), tolerances) : PolycurveData();
            PolycurveData normalized = hasCurves ? lines : data;
            NormalizeLongitudes(normalized, *Reference(), reference ? reference : Reference(), distance);
            if (hasCurves) {
                const double turn = 2 * LongitudesOf(Reference())->halfCircle;
                normalized = WithCurvesAgain(normalized, lines.View(), data.View(), turn, tolerances);
            }
            data = std::move(normalized);
        };
        BridgeGaps(*this);
        store_.EditData(PolycurveChange::Anything, normalize, [](PolycurveData&) {});
        return S_OK;
    });
}

}  // namespace ZEPH

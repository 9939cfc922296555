#include "operators/topologybridge/TopologySimplify.h"

#include "math/polycurves/PolycurveMeasures.h"
#include "math/search/IndexedShape.h"
#include "operators/topologybridge/CurveContacts.h"
#include "topology/base/Grid.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

static NonSimpleReason ReasonOf(topology::Validity validity) {
    switch (validity) {
        case topology::Validity::Simple: return NonSimpleReason::None;
        case topology::Validity::TooShort: return NonSimpleReason::NoLength;
        case topology::Validity::NotSimple: return NonSimpleReason::Crossing;
    }
    return NonSimpleReason::Crossing;
}

// Each run of lines is a path of its own, and so is each vertex between two curves.
static std::vector<topology::Path> PathsBesideCurves(const PolycurveView& shape) {
    std::vector<topology::Path> paths;
    for (size_t part = 0; part < shape.PartCount(); ++part) {
        size_t first = shape.PartStart(part);
        const size_t end = shape.PartEnd(part);
        for (const CurveRecord& curve : shape.CurvesFrom(first, end)) {
            const size_t next = shape.CurveStart(curve) + 1;
            paths.push_back({shape.points.subspan(first, next - first)});
            first = next;
        }
        paths.push_back({shape.points.subspan(first, end - first)});
    }
    return paths;
}

static bool ComesBack(const std::span<const WKSPoint> ring, const topology::Grid& grid) {
    std::vector<topology::GridPoint> corners(ring.size() - 1);
    std::ranges::transform(ring.first(corners.size()), corners.begin(),
                           [&](const WKSPoint& p) { return grid.ToGrid(p); });
    std::ranges::sort(corners, topology::LeftOf);
    return std::ranges::adjacent_find(corners) != corners.end();
}

// Of rings that are known to meet in vertices only: whether each has its inside on the right, by the odd rule, and comes to
// no vertex twice.
static bool AreRingsSound(const PolycurveView& rings, const topology::Frame& frame, const Tolerances& tolerances) {
    constexpr double kAside = 0.05;  // in tolerances
    const SegmentTree tree(rings, tolerances);
    const IndexedShape areas(rings, tree);
    const topology::Grid grid(frame);
    for (size_t part = 0; part < rings.PartCount(); ++part) {
        if (ComesBack(rings.Part(part), grid)) return false;
        // The middle of the longest segment has the most room beside it.
        PointAndDirection middle{kEmptyPoint, kEmptyPoint};
        double longest = 0;
        for (const PolySegment& segment : Segments(rings, part, part + 1)) {
            VisitCore(segment, tolerances, [&](const auto& core) {
                if (const double length = core.Size(); length > longest) {
                    longest = length;
                    middle = {core.PointAt(0.5), core.DirectionAt(0.5)};
                }
            });
        }
        const WKSPoint right{middle.direction.y, -middle.direction.x};
        const WKSPoint beside = middle.point + kAside * tolerances.xy * right;
        if (Locate(areas, beside, {.xy = 0, .xyInForce = true}) != Location::Interior) return false;
    }
    return true;
}

static bool HasShortCurve(const PolycurveView& shape, const Tolerances& tolerances) {
    return std::ranges::any_of(shape.curves, [&](const CurveRecord& curve) {
        return VisitCore(SegmentFrom(shape, shape.CurveStart(curve)), tolerances,
                         [&](const auto& core) { return core.IsNoLongerThan(tolerances.xy); });
    });
}

static NonSimpleReason ValidateWithCurves(const PolycurveView& shape, const topology::Frame& frame) {
    const Tolerances tolerances{.xy = ToleranceOf(frame), .xyInForce = true};
    const std::vector<topology::Path> paths = PathsBesideCurves(shape);
    const NonSimpleReason reason =
        ReasonOf(topology::Validate(frame, {topology::Kind::Lines, paths}, TopologyProgress()));
    if (reason != NonSimpleReason::None) return reason;
    if (HasShortCurve(shape, tolerances)) return NonSimpleReason::NoLength;
    const bool isSound =
        !HasCurveContact(shape, tolerances.xy) && (!shape.areas || AreRingsSound(shape, frame, tolerances));
    return isSound ? NonSimpleReason::None : NonSimpleReason::Crossing;
}

NonSimpleReason TopologyValidateShape(const PolycurveView& shape, ISpatialReference* reference) {
    if (shape.HasCurves()) return ValidateWithCurves(shape, TopologyFrame(PrecisionOf(reference), EnvelopeOf(shape)));
    const TopologyOperand operand(shape);
    const TopologyJob job(reference, {&operand, 1}, 0);
    return ReasonOf(topology::Validate(job.Frame(), job.Features()[0], job.Progress()));
}

std::optional<PolycurveData> TopologySimplifyShape(const PolycurveView& shape, ISpatialReference* reference,
                                                   topology::Joining joining) {
    // With curves it is for them to say whether the shape is simple, not for the lines in their place.
    const bool isKnownNotSimple = shape.HasCurves();
    if (isKnownNotSimple && TopologyValidateShape(shape, reference) == NonSimpleReason::None) return std::nullopt;
    const TopologyOperand operand(shape);
    const TopologyJob job(reference, {&operand, 1}, shape.Attributes());
    std::optional<topology::Shape> simple =
        topology::Simplify(job.Frame(), job.Features()[0], job.Progress(), joining, isKnownNotSimple);
    if (!simple) return std::nullopt;
    return job.Take(std::move(*simple), operand.kind);
}

}  // namespace ZEPH::operators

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
class RingCheck {
public:
    RingCheck(const PolycurveView& rings, const topology::Frame& frame, const Tolerances& tolerances)
        : rings_(rings), grid_(frame), tolerances_(tolerances), tree_(rings, tolerances), areas_(rings, tree_) {}

    bool AreSound() const {
        for (size_t part = 0; part < rings_.PartCount(); ++part) {
            if (ComesBack(rings_.Part(part), grid_) || !HasInsideOnRight(part)) return false;
        }
        return true;
    }

private:
    static constexpr double kRoom = 0.35, kAside = 0.05;  // in tolerances

    // Near their common ends, curves may be so close to each other that a point beside one lies beyond the next.
    bool HasInsideOnRight(size_t part) const {
        for (const PolySegment& segment : Segments(rings_, part, part + 1)) {
            const AnySegment core = CoreOf(segment, tolerances_);
            for (const double parameter : {0.5, 0.25, 0.75}) {
                const auto [point, direction] = std::visit(
                    [&](const auto& own) {
                        return PointAndDirection{own.PointAt(parameter), own.DirectionAt(parameter)};
                    },
                    core);
                if (!HasRoom(point, segment.vertex)) continue;
                const WKSPoint right{direction.y, -direction.x};
                const Location beside =
                    Locate(areas_, point + kAside * tolerances_.xy * right, {.xy = 0, .xyInForce = true});
                return beside == Location::Interior;
            }
        }
        return true;
    }

    bool HasRoom(const WKSPoint& point, uint32_t ownSegment) const {
        const double room = kRoom * tolerances_.xy;
        return std::ranges::none_of(
            ElementsNear(areas_, Expanded(EnvelopeOf(point, point), room)), [&](uint32_t other) {
                return other != ownSegment && VisitCore(areas_.Element(other), tolerances_, [&](const auto& core) {
                           return core.Nearest(point, ExtendNowhere, Tolerances{}).distance < room;
                       });
            });
    }

    const PolycurveView& rings_;
    const topology::Grid grid_;
    const Tolerances tolerances_;
    const SegmentTree tree_;
    const IndexedShape areas_;
};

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
        !HasCurveContact(shape, tolerances.xy) && (!shape.areas || RingCheck(shape, frame, tolerances).AreSound());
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

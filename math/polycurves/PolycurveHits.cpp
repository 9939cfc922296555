/*
 * Finds the vertex, segment middle, part end or boundary position nearest to a point within a
 * radius, and gathers its attributes. The boundary goes through NearestPointOn and HitOnBoundary.
 * The other targets feed candidates one by one to a Search, whose limit shrinks with each hit, so
 * the order in which they are offered decides between equals.
 */
#include "math/polycurves/PolycurveHits.h"

#include <cmath>

namespace ZEPH {

namespace {

class Search {
public:
    Search(const PolycurveView& view, const WKSPointZ& p, double radius, Measure measure)
        : view_(view), p_(p), inSpace_(measure == Measure::Space), limit_(radius * radius) {}

    // Squared distances save most candidates a root.
    void Consider(const WKSPointZ& candidate, size_t part, size_t index, const auto& findAttributes) {
        const double dx = candidate.x - p_.x, dy = candidate.y - p_.y, dz = inSpace_ ? candidate.z - p_.z : 0;
        const double squared = dx * dx + dy * dy + dz * dz;
        // The radius itself still counts for the first hit, and from then on only what is strictly
        // nearer. With radius 5, a candidate at offset (3, 4) gives 25 <= 25 and is taken; a
        // second at 25 is not. The negation also drops a NaN distance, as from a missing height.
        if (!(hit_ ? squared < limit_ : squared <= limit_)) return;
        limit_ = squared;
        // Attributes are looked up only here, for candidates that are accepted.
        hit_ = {candidate, findAttributes(), std::sqrt(squared), static_cast<uint32_t>(part),
                static_cast<uint32_t>(index)};
    }
    // `vertex` counts through the whole view, while `index` is what the hit reports within the
    // part: a vertex, or a segment when ends are asked for.
    void ConsiderVertex(size_t part, size_t vertex, size_t index) {
        Consider(view_.PointZ(vertex), part, index, [&] { return view_.AttributesAt(vertex); });
    }

    std::optional<PolycurveHit> Hit() const { return hit_; }

private:
    const PolycurveView& view_;
    const WKSPointZ p_;
    const bool inSpace_;
    double limit_;
    std::optional<PolycurveHit> hit_;
};

}  // namespace

static WKSPointZ WithHeight(const WKSPoint& p, const VertexAttributeRecord& attributes) {
    return {p.x, p.y, attributes.z};
}

PolycurveHit HitOnVertex(const PolycurveView& view, size_t vertex, double distance) {
    const size_t part = view.PartOfVertex(vertex);
    return {view.PointZ(vertex), view.AttributesAt(vertex), distance, static_cast<uint32_t>(part),
            static_cast<uint32_t>(vertex - view.PartStart(part))};
}

// The height comes from the interpolated attributes, since the position found has only x and y.
PolycurveHit HitOnBoundary(const PolycurveView& view, const NearestOnPolycurve& position) {
    const auto attributes = Interpolate(AttributesOf(view, position.segment), position.ratio, view.Attributes());
    return {WithHeight(position.point, attributes),
            attributes,
            position.distance,
            position.segment.part,
            position.segment.index,
            position.right};
}

std::optional<PolycurveHit> FindNearest(const PolycurveView& view, HitTarget target, const WKSPointZ& p, double radius,
                                        Measure measure, const Tolerances& tolerances) {
    if (target == HitTarget::Boundary) {
        const auto found = NearestPointOn(view, p, ExtendNowhere, measure, tolerances);
        // Written so that a NaN distance, as in space without heights, is no hit either.
        if (!found || !(found->distance <= radius)) return std::nullopt;
        return HitOnBoundary(view, *found);
    }
    Search search(view, p, radius, measure);
    if (target == HitTarget::Midpoint) {
        for (const PolySegment& segment : Segments(view)) {
            // The middle of a curve lies on the curve at half its length, not on its chord.
            const WKSPoint middle =
                segment.IsLine()
                    ? Midpoint(segment.from, segment.to)
                    : VisitCore(segment, tolerances, [](const auto& core) { return PointAtRatio(core, 0.5); });
            const auto attributes = Interpolate(AttributesOf(view, segment), 0.5, view.Attributes());
            search.Consider(WithHeight(middle, attributes), segment.part, segment.index, [&] { return attributes; });
        }
        return search.Hit();
    }
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const size_t start = view.PartStart(part), end = view.PartEnd(part);
        // Without vertices, end - 1 would name a vertex of another part or none.
        if (start == end) continue;
        if (target == HitTarget::Vertex) {
            for (size_t vertex = start; vertex < end; ++vertex) search.ConsiderVertex(part, vertex, vertex - start);
        } else {
            search.ConsiderVertex(part, start, 0);
            // An end is reported with its segment: 5 vertices have segments 0 to 3, so the last
            // vertex reports 3. A lone vertex reports 0. In a closed part the start was offered
            // first and wins the tie.
            search.ConsiderVertex(part, end - 1, end - start > 1 ? end - start - 2 : 0);
        }
    }
    return search.Hit();
}

}  // namespace ZEPH

#include "operators/proximity/GeodesicSearch.h"

#include <algorithm>
#include <cmath>

#include "platform/projection/geodesy/Geocentric.h"

namespace ZEPH {

using projection::Ellipsoid;

static constexpr uint32_t kFanOut = 8;

// A curve of length l between ends at distance c stays within the ellipsoid of revolution whose foci these are: it strays
// from the chord by no more than the half of sqrt(l² - c²).
static WKSEnvelopeZ BoxAround(const Ellipsoid& ellipsoid, const GeodeticSegment& segment) {
    const projection::Geocentric space(ellipsoid);
    const WKSPointZ from = space.FromGeographic({segment.from.x, segment.from.y, 0});
    const WKSPointZ to = space.FromGeographic({segment.to.x, segment.to.y, 0});
    const double chord = Distance(from, to);
    // Short curves are hardly longer than their chords. The ellipsoid is nowhere rounder than a sphere of nine tenths.
    const double turn = chord / (0.9 * ellipsoid.semiMajor);
    const bool isShort = turn < 0.1 && segment.type != projection::CurveType::RhumbLine;
    const double length = isShort ? chord * (1 + turn * turn / 20)
                                  : GeodeticInverse(ellipsoid, segment.from, segment.to, segment.type).length;
    const double stray = std::sqrt(std::max(length * length - chord * chord, 0.0)) / 2 + 1e-6;
    return {std::min(from.x, to.x) - stray, std::min(from.y, to.y) - stray, std::min(from.z, to.z) - stray,
            std::max(from.x, to.x) + stray, std::max(from.y, to.y) + stray, std::max(from.z, to.z) + stray};
}

GeodesicTree::GeodesicTree(const Ellipsoid& ellipsoid, std::vector<GeodeticSegment> segments)
    : segments_(std::move(segments)), boxes_(segments_.size()) {
    std::ranges::transform(segments_, boxes_.begin(),
                           [&](const auto& segment) { return BoxAround(ellipsoid, segment); });
    for (size_t first = 0; first < segments_.size(); first += kFanOut) {
        const size_t count = std::min<size_t>(kFanOut, segments_.size() - first);
        WKSEnvelopeZ box = boxes_[first];
        for (size_t i = 1; i < count; ++i) box = Union(box, boxes_[first + i]);
        nodes_.push_back({box, static_cast<uint32_t>(first), static_cast<uint16_t>(count), true});
    }
    for (size_t levelStart = 0; nodes_.size() - levelStart > 1;) {
        const size_t levelEnd = nodes_.size();
        for (size_t first = levelStart; first < levelEnd; first += kFanOut) {
            const size_t count = std::min<size_t>(kFanOut, levelEnd - first);
            WKSEnvelopeZ box = nodes_[first].box;
            for (size_t i = 1; i < count; ++i) box = Union(box, nodes_[first + i].box);
            nodes_.push_back({box, static_cast<uint32_t>(first), static_cast<uint16_t>(count), false});
        }
        levelStart = levelEnd;
    }
}

namespace {

class Walk {
public:
    Walk(const Ellipsoid& ellipsoid, const GeodesicTree& a, const GeodesicTree& b, projection::CurveType way,
         double limit)
        : ellipsoid_(ellipsoid), a_(a), b_(b), way_(way), limit_(limit) {}

    NearestPoints Run() {
        Visit(a_.Root(), b_.Root());
        return best_;
    }

private:
    using Node = GeodesicTree::Node;
    static constexpr double kNone = std::numeric_limits<double>::infinity();

    void Visit(const Node& a, const Node& b) {
        if (a.isLeaf && b.isLeaf) return Compare(a, b);
        const auto sizeOf = [](const Node& node) {
            return std::max(
                {node.box.xMax - node.box.xMin, node.box.yMax - node.box.yMin, node.box.zMax - node.box.zMin});
        };
        const bool openA = !a.isLeaf && (b.isLeaf || sizeOf(a) >= sizeOf(b));
        const Node& closed = openA ? b : a;
        struct Entry {
            double distance;
            const Node* child;
        };
        std::array<Entry, kFanOut> entries;
        size_t count = 0;
        for (const Node& child : openA ? a_.Children(a) : b_.Children(b)) {
            entries[count++] = {Distance(child.box, closed.box), &child};
        }
        std::sort(entries.begin(), entries.begin() + static_cast<ptrdiff_t>(count),
                  [](const Entry& x, const Entry& y) { return x.distance < y.distance; });
        for (size_t i = 0; i < count && entries[i].distance <= limit_ && best_.distance > 0; ++i) {
            openA ? Visit(*entries[i].child, b) : Visit(a, *entries[i].child);
        }
    }

    void Compare(const Node& a, const Node& b) {
        for (uint32_t i = a.first; i < a.first + a.count; ++i) {
            if (Distance(a_.BoxOf(i), b.box) > limit_) continue;
            for (uint32_t k = b.first; k < b.first + b.count; ++k) {
                if (Distance(a_.BoxOf(i), b_.BoxOf(k)) > limit_) continue;
                const NearestPoints found = Measure(a_.Segment(i), b_.Segment(k));
                if (!(found.distance < best_.distance && found.distance <= limit_)) continue;
                best_ = found;
                limit_ = found.distance;
            }
        }
    }

    NearestPoints Measure(const GeodeticSegment& a, const GeodeticSegment& b) const {
        if (a.from == a.to && b.from == b.to) {
            return {GeodeticInverse(ellipsoid_, a.from, b.from, way_).length, a.from, b.from};
        }
        if (a.from == a.to) {
            const NearestPoint found = NearestOnSegment(ellipsoid_, a.from, b, way_);
            return {found.distance, a.from, found.point};
        }
        if (b.from == b.to) {
            const NearestPoint found = NearestOnSegment(ellipsoid_, b.from, a, way_);
            return {found.distance, found.point, b.from};
        }
        return NearestOnSegments(ellipsoid_, a, b, way_);
    }

    const Ellipsoid& ellipsoid_;
    const GeodesicTree &a_, &b_;
    const projection::CurveType way_;
    double limit_;
    NearestPoints best_{kNone, kEmptyPoint, kEmptyPoint};
};

}  // namespace

NearestPoints NearestOnEllipsoid(const Ellipsoid& ellipsoid, const GeodesicTree& a, const GeodesicTree& b,
                                 projection::CurveType way, double limit) {
    if (a.IsEmpty() || b.IsEmpty()) { return {std::numeric_limits<double>::infinity(), kEmptyPoint, kEmptyPoint}; }
    return Walk(ellipsoid, a, b, way, limit).Run();
}

}  // namespace ZEPH

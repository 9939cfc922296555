/*
 * Reads the points of a geometry into plain vertex arrays, writes such arrays back as a point or a
 * multipoint, and finds the points of one set that recur in another within a tolerance. The mask
 * of attributes travels beside the arrays, and adding points to a set leaves it unchanged. The
 * search sorts indices of the second set rather than its vertices, first by position and then by
 * attributes. Each point of the first set then reaches its candidates by binary search.
 */
#include "operators/topological/PointSets.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "math/base/Points.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH::operators {

PointSet::PointSet(IGeometry& geometry) : awareness(AttributeAwareness(&geometry)) {
    if (Multipoint* const own = Own<Multipoint>(&geometry)) {
        vertices = own->Points().Vertices();
        return;
    }
    std::vector<ComPtr<IPoint>> points;
    if (const auto single = Query<IPoint>(&geometry)) {
        // An empty point gives an empty set, not one vertex without coordinates. Points of a
        // collection are taken as they come, so an empty one among them does become a vertex, and
        // FindShared has to skip it.
        if (!IsEmptyGeometry(geometry)) points.push_back(single);
    } else {
        const auto collection = Query<IPointCollection>(&geometry);
        if (!collection) throw FailedCall{GEOMETRY_E_WRONG_KIND};
        int32_t count = 0;
        Check(collection->PointCount(&count));
        for (int32_t i = 0; i < count; ++i) Check(collection->GetPoint(i, points.emplace_back().Receive()));
    }
    vertices = VerticesOf(points);
}

void PointSet::Add(const PointSet& source, size_t point) {
    const VertexRecord vertex = source.vertices[point];
    // Replacing zero vertices at Count() inserts behind the last one. The local record gives the
    // span one element to refer to during the call.
    vertices.Replace(Count(), 0, VertexArrays(std::span(&vertex, 1)));
}

void PointSet::Append(const PointSet& source) { vertices.Replace(Count(), 0, source.vertices); }

ComPtr<IGeometry> PointSet::ToPoint(ISpatialReference* reference) const {
    VertexAttributeRecord attributes{.presence = static_cast<uint8_t>(awareness)};
    // Without points, the record still names the attributes the set is aware of, so the empty
    // point gets the same awareness as a filled one.
    if (Count() > 0) attributes = vertices.AttributesAt(0, awareness);
    const ComPtr<Point> point = Create<Point>(Count() > 0 ? vertices.Position(0) : kEmptyPoint, attributes, reference);
    return ComPtr<IGeometry>(point->This());
}

ComPtr<IGeometry> PointSet::ToMultipoint(ISpatialReference* reference) const {
    const ComPtr<Multipoint> points = Create<Multipoint>();
    Check(points->PutSpatialReference(reference));
    points->Points().PutAwareness(awareness);
    points->Points().Assign(vertices);
    return ComPtr<IGeometry>(points->This());
}

std::vector<int32_t> SortedByPosition(const PointSet& points) {
    std::vector<int32_t> order(points.Count());
    std::iota(order.begin(), order.end(), 0);
    // Stable, so points at one position keep the order of their indices. None is dropped:
    // duplicates stand side by side.
    std::ranges::stable_sort(order, [&](int32_t a, int32_t b) {
        return LexicographicLess(points.vertices.positions[a], points.vertices.positions[b]);
    });
    return order;
}

std::vector<bool> FindShared(const PointSet& first, const PointSet& second, const Tolerances& tolerances) {
    // A tolerance that is zero, negative or not a number becomes 0, which leaves only points at
    // exactly the same place.
    const double reach = tolerances.xy > 0 ? tolerances.xy : 0;
    const std::vector<WKSPoint>& positions = second.vertices.positions;
    std::vector<int32_t> order = SortedByPosition(second);
    std::erase_if(order, [&](int32_t i) { return IsEmpty(positions[i]); });
    // Those at one position are in the order of their attributes, for a binary search: there may be thousands. Behind heights,
    // which need not agree to the last digit, measures have no order.
    const uint32_t common = first.awareness & second.awareness;
    // If both sets have heights, measures and ids, the order goes by height and id, and the
    // measures are left to EqualsTolerant in holdEqual. Without common heights, measures take part
    // in the order.
    const uint32_t sorted = common & kVertexZ ? common & ~kVertexM : common;
    const auto sortedAttributes = [&](int32_t i) {
        return second.vertices.AttributesAt(static_cast<size_t>(i), sorted);
    };
    if (sorted) {
        // Position must stay the first key, as firstFrom searches this same order by position
        // alone.
        std::ranges::sort(order, [&](int32_t a, int32_t b) {
            if (positions[a] != positions[b]) return LexicographicLess(positions[a], positions[b]);
            return Compare(sortedAttributes(a), sortedAttributes(b)) < 0;
        });
    }
    const auto holdEqual = [&](std::span<const int32_t> atOnePosition, const VertexAttributeRecord& wanted) {
        const auto compare = [&](int32_t i) { return Compare(sortedAttributes(i), wanted, tolerances); };
        // Skips those whose attributes lie below the wanted ones, then looks only at the run that
        // agrees within tolerance. Each of that run is compared again with all its attributes.
        auto i = std::ranges::partition_point(atOnePosition, [&](int32_t k) { return compare(k) < 0; });
        for (; i != atOnePosition.end() && compare(*i) == 0; ++i) {
            const auto theirs = second.vertices.AttributesAt(static_cast<size_t>(*i), second.awareness);
            if (EqualsTolerant(wanted, theirs, tolerances)) return true;
        }
        return false;
    };
    const auto firstFrom = [&](double x, double y) {
        return std::ranges::lower_bound(order, WKSPoint{x, y}, LexicographicLess,
                                        [&](int32_t k) { return positions[k]; });
    };
    const auto isShared = [&](size_t i) {
        const WKSPoint p = first.vertices.positions[i];
        if (IsEmpty(p)) return false;
        const VertexAttributeRecord attributes = first.vertices.AttributesAt(i, first.awareness);
        // For p = (10, 5) and a reach of 1 this starts at the first point from (9, 4) on and ends
        // behind x = 11. In a column at x = 9.5 it jumps from (9.5, 0) to the first point from
        // (9.5, 4) on, and leaves the column once y exceeds 6.
        auto near = firstFrom(p.x - reach, p.y - reach);
        while (near != order.end() && positions[*near].x <= p.x + reach) {
            const WKSPoint& q = positions[*near];
            // Points may stand in a column: those above and below are not looked at one by one.
            if (q.y < p.y - reach) {
                near = firstFrom(q.x, p.y - reach);
                continue;
            }
            if (q.y > p.y + reach) {
                // The next larger double is needed to leave the column: a search from q.x itself
                // would land in it again and never end.
                near = firstFrom(std::nextafter(q.x, INFINITY), p.y - reach);
                continue;
            }
            auto next = near + 1;
            // The binary search for the end of the group is spared where the next point already
            // lies elsewhere.
            if (next != order.end() && positions[*next] == q) {
                next = std::upper_bound(next, order.end(), q, [&](const WKSPoint& position, int32_t i) {
                    return LexicographicLess(position, positions[i]);
                });
            }
            // The box has corners beyond reach: with a reach of 1, an offset of (0.9, 0.9) is
            // about 1.27 away. If the attributes differ, the search goes on, as another position
            // within reach may still match.
            if ((p == q || reach >= Distance(p, q)) && holdEqual({near, next}, attributes)) return true;
            near = next;
        }
        return false;
    };
    std::vector<bool> shared(first.Count());
    for (size_t i = 0; i < shared.size(); ++i) shared[i] = isShared(i);
    return shared;
}

}  // namespace ZEPH::operators

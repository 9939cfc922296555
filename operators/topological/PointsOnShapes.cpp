/*
 * Sorts points by whether they touch a polyline or polygon. An index over the segments is built
 * once per call, with a raster in front of it if there are many points, and each point is then
 * asked for its contact: a segment, the inside of an area, or none. PointsOn keeps the points with
 * a contact, PointsBeside those without, so for the same input the two divide the set between
 * them.
 */
#include "operators/topological/PointsOnShapes.h"

#include <algorithm>

#include "geometry/polycurves/ViewOf.h"
#include "math/attributes/MissingHeights.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/search/AreaRaster.h"

namespace ZEPH::operators {

namespace {

class ShapeUnderPoints {
public:
    // An area with open rings is replaced by a closed one, so element numbers refer to view_ and
    // not to the view passed in.
    ShapeUnderPoints(const PolycurveView& view, size_t points, const Tolerances& tolerances)
        : view_(view.areas && !AllPartsClosed(view) ? GeometryView(WithRingsClosed(view)) : GeometryView(view)),
          tolerances_(tolerances),
          tree_(view_, tolerances),
          shape_(view_, tree_) {
        // A raster has to pay for itself: for a shape of 16000 points it takes more than 2000
        // points to look up.
        const bool isWorthARaster = points > 1000 + view.points.size() / 16;
        if (view.areas && !tree_.IsEmpty() && isWorthARaster) raster_.emplace(shape_, tolerances);
    }

    // The element that a point lies on, none beside the shape, and kInside for the inside of an area.
    static constexpr uint32_t kInside = 0xFFFFFFFF;
    // As constructed, it means the inside of an area, with no position of its own. AttributesAt
    // needs a contact that names a real element.
    struct Contact {
        uint32_t element = kInside;
        WKSPoint position = kEmptyPoint;
        double parameter = 0;
    };
    std::optional<Contact> ContactOf(const WKSPoint& p) const {
        if (IsEmpty(p)) return std::nullopt;
        const double reach = std::max(tolerances_.xy, 0.0);
        // The raster settles a point only where its cell is known. Unknown cells, and shapes
        // without a raster, go on to the exact search.
        if (const auto cell = raster_ ? raster_->At(p, reach) : Cell::Unknown; cell != Cell::Unknown) {
            return cell == Cell::Interior ? std::optional(Contact{}) : std::nullopt;
        }
        const NearestElement nearest = FindNearest(shape_, p, reach, tolerances_);
        // The boundary is tried before the inside, so a point within reach of a segment gets that
        // segment even if it lies in the area.
        if (nearest) return Contact{nearest.element, nearest.point, nearest.parameter};
        const bool isInside = view_.areas && Locate(shape_, p, tolerances_) != Location::Exterior;
        return isInside ? std::optional(Contact{}) : std::nullopt;
    }

    // As the segment has them at the point.
    VertexAttributeRecord AttributesAt(const Contact& contact, uint32_t types) const {
        const PolySegment segment = shape_.Element(contact.element);
        const double ratio =
            VisitCore(segment, tolerances_, [&](const auto& core) { return core.RatioAt(contact.parameter); });
        return Interpolate(AttributesOf(view_, segment), ratio, types);
    }

private:
    using Cell = AreaRaster::Cell;

    // Members are built in this order, and it matters: the tree reads view_, and shape_ reads
    // both. The tolerances are only referred to and must outlive the object.
    const GeometryView view_;
    const Tolerances& tolerances_;
    SegmentTree tree_;
    IndexedShape shape_;
    std::optional<AreaRaster> raster_;  // tells for most points that no line is near
};

}  // namespace

PointSet PointsOn(const PolycurveView& shape, const PointSet& points, uint32_t shapeAwareness, bool asOfShape,
                  const Tolerances& tolerances) {
    const ShapeUnderPoints under(shape, points.Count(), tolerances);
    // Found once for all points. For lines, and where points keep their own attributes, there is
    // no value and the height is left alone.
    const double lowestZ = asOfShape && shape.areas ? LowestHeight(shape.zs) : kNoValue;
    PointSet result(asOfShape ? shapeAwareness : points.awareness);
    std::vector<VertexRecord> found;
    for (size_t i = 0; i < points.Count(); ++i) {
        const auto contact = under.ContactOf(points.vertices.positions[i]);
        if (!contact) continue;
        VertexRecord vertex = points.vertices[i];
        // On a segment the point moves to the nearest place there and takes the values
        // interpolated at it. Inside an area it keeps its place and only its height changes: with
        // a lowest height of 3, (2, 2) at height 8 becomes (2, 2) at height 3.
        if (asOfShape && shapeAwareness && contact->element != ShapeUnderPoints::kInside) {
            const VertexAttributeRecord values = under.AttributesAt(*contact, shapeAwareness);
            vertex = {contact->position.x, contact->position.y, values.z, values.m, values.id};
        } else if (HasValue(lowestZ)) {
            vertex.z = lowestZ;
        }
        found.push_back(vertex);
    }
    result.vertices = VertexArrays(found);
    if (!result.awareness) result.vertices.Clear(kAllVertexAttributes);
    return result;
}

PointSet PointsBeside(const PolycurveView& shape, const PointSet& points, const Tolerances& tolerances) {
    const ShapeUnderPoints under(shape, points.Count(), tolerances);
    std::vector<int32_t> beside;
    for (size_t i = 0; i < points.Count(); ++i) {
        // A point without coordinates has no contact either, so it is kept here and left out by
        // PointsOn. Indices are gathered in ascending order.
        if (!under.ContactOf(points.vertices.positions[i])) beside.push_back(static_cast<int32_t>(i));
    }
    PointSet result(points.awareness);
    result.vertices = points.vertices.Pick(beside);
    return result;
}

}  // namespace ZEPH::operators

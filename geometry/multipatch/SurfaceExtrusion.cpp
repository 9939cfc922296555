// Bodies and walls between two surfaces, such as the ground and the rock below it. The geometry is draped on both; walls
// join the two outlines, and what the surfaces have over an area becomes its floor and its roof.

#include <numeric>

#include "geometry/base/SurfaceHeights.h"
#include "geometry/multipatch/Extrusion.h"
#include "geometry/multipatch/Footprint.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/multipatch/ProfileWalls.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/polycurves/RingGroups.h"
#include "math/search/PointIndex.h"
#include "math/surfaces/SurfaceBoundary.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Automation.h"

namespace ZEPH {

namespace {

// One part of the multipatch to be built, not yet joined to the others. The kind decides how the
// vertices are read: as a ring, or as triangles in the order of a strip, a fan or a plain list.
struct SurfacePart {
    MultiPatchPartType kind;
    std::vector<WKSPointZ> vertices;
};
using SurfaceParts = std::vector<SurfacePart>;

// What is draped at a time: a path of a polyline, or an exterior ring of a polygon with its holes. The top may lie above the
// base in one of them, and below it in the next. An empty geometry is an item too, which no surface can drape.
std::vector<PolycurveData> ItemsOf(const PolycurveView& view, const Tolerances& tolerances) {
    // Only areas of several parts need their rings grouped. A single part, or rings without any
    // owner, go on as one item that is a copy of the whole view.
    const RingGroups rings = view.areas && view.PartCount() > 1 ? GroupRings(view, tolerances) : RingGroups();
    if (view.PartCount() < 2 || (view.areas && rings.owners.empty())) return {CopyOf(view)};
    std::vector<PolycurveData> items;
    if (!view.areas) {
        for (size_t part = 0; part < view.PartCount(); ++part) items.push_back(CopyOf(view.PartView(part)));
        return items;
    }
    // A hole is added to the item begun last, so this order has to give each exterior ring ahead
    // of its own holes.
    for (const uint32_t ring : rings.Order()) {
        if (!rings.IsHole(ring)) items.push_back({.attributes = view.Attributes(), .areas = true});
        items.back().AppendParts(view, ring, ring + 1);
    }
    return items;
}

// What a surface has along an outline and, for areas, within it.
struct Draped {
    PolycurveData line;
    SurfaceParts patch;
    // Stays at kNoValue for lines, which makes ExtrudeBetweenSurfaces compare the ranges of
    // heights instead.
    double meanHeight = kNoValue;  // of an area, where it has heights
};

// Looks at x and y alone, so an upright triangle has no area here, however high it is.
bool HasArea(const TriangleZ& triangle) {
    const auto& [a, b, c] = triangle.corners;
    return Orientation({a.x, a.y}, {b.x, b.y}, {c.x, c.y}) != 0;
}
// Rings only need three vertices to pass. Other kinds need at least one triangle with an area in
// plan, so a strip stays whole even if some of its triangles have shrunk to lines.
bool ShowsFromAbove(const SurfacePart& part) {
    if (IsRing(part.kind)) return part.vertices.size() > 2;
    bool shows = false;
    ForEachTriangle(part.kind, 0, part.vertices.size(), [&](size_t a, size_t b, size_t c) {
        shows = shows || HasArea({{part.vertices[a], part.vertices[b], part.vertices[c]}});
    });
    return shows;
}

// A part runs up to the start of the next one, and the last part up to the count of vertices.
// Parts that cannot be seen from above are dropped, since they add nothing to a floor or a roof.
SurfaceParts PartsOf(MultiPatch& surface) {
    SurfaceParts parts;
    const PatchColumns& columns = surface.Columns();
    for (size_t index = 0; index < columns.PartCount(); ++index) {
        const size_t first = columns.Start(index, 0), end = columns.Start(index + 1, surface.Vertices().Count());
        SurfacePart part{columns.Kind(index), {}};
        for (size_t i = first; i < end; ++i) part.vertices.push_back(surface.Vertices().PositionZ(i));
        if (ShowsFromAbove(part)) parts.push_back(std::move(part));
    }
    return parts;
}

// The outline itself with the corners that lie on it, where the sides of the triangles do not tell it. Vertices take the
// height of the nearest corner.
PolycurveData DrapedOutline(const PolycurveView& outline, std::span<const TriangleZ> triangles, double tolerance) {
    // Corners shared by several triangles are in here once for each of them. The loop over the
    // stops below skips these repeats.
    PolycurveData corners{.attributes = kVertexZ};
    for (const TriangleZ& triangle : triangles) {
        for (const WKSPointZ& p : triangle.corners) corners.Add({p.x, p.y}, {.z = p.z});
    }
    const PointIndex index(corners.points);
    PolycurveData draped{.attributes = kVertexZ, .areas = true};
    std::vector<std::pair<double, uint32_t>> stops;  // how far along the side, and the corner
    for (size_t part = 0; part < outline.PartCount(); ++part) {
        const std::span<const WKSPoint> ring = outline.Part(part);
        draped.StartPart();
        // Each side adds its first vertex and the stops after it, but not its end, which is the
        // first vertex of the next side. ClosePart then closes the ring.
        for (size_t i = 1; i < ring.size(); ++i) {
            const WKSPoint &from = ring[i - 1], way = ring[i] - from;
            const double length = Length(way);
            stops.clear();
            for (const uint32_t corner : index.In(Expanded(EnvelopeOf(from, ring[i]), tolerance))) {
                const WKSPoint offset = corners.points[corner] - from;
                // The cross product divided by the length is the distance from the line through
                // the side. With a length of 10 and a tolerance of 0.001, products up to 0.01
                // pass.
                if (std::abs(Cross(way, offset)) <= tolerance * length)
                    stops.emplace_back(Dot(way, offset) / length, corner);
            }
            // The index returns corners in no order to rely on, while the line has to run from one
            // end of the side to the other.
            std::ranges::sort(stops);
            draped.Add(from, {.z = corners.zs[index.NearestTo(from)]});
            double last = 0;
            for (const auto& [distance, corner] : stops) {
                // Leaves out corners at either end of the side and those that repeat the last
                // stop. On a side of 10 with stops at 0, 4, 4 and 10, only the first 4 is added.
                if (distance - last <= tolerance || length - distance <= tolerance) continue;
                draped.Add(corners.points[corner], {.z = corners.zs[corner]});
                last = distance;
            }
        }
        draped.ClosePart();
    }
    return draped;
}

// Weighs the height of each triangle by its area in plan. The sizes are twice the areas, which
// cancels out in the division: areas of 1 at height 2 and of 3 at height 6 give (2 * 2 + 6 * 6) /
// (2 + 6) = 5. Without any triangle that has heights, the result is 0 / 0, a NaN.
double MeanHeight(std::span<const TriangleZ> triangles) {
    double volume = 0, area = 0;
    for (const auto& [p] : triangles) {
        const double size =
            std::abs(Cross(WKSPoint{p[1].x - p[0].x, p[1].y - p[0].y}, {p[2].x - p[0].x, p[2].y - p[0].y}));
        const double height = (p[0].z + p[1].z + p[2].z) / 3;
        if (!HasValue(height)) continue;  // at the surface's end
        area += size;
        volume += size * height;
    }
    return volume / area;
}

// Takes the patch that the surface has over the area, and derives from its triangles the line for
// the walls and the mean height. Everything comes from the same snapped copy, so that the walls
// end at the corners of the floor and the roof.
Draped DrapedArea(ISurfaceInterpolation& surface, PolyBase& area) {
    ComPtr<IGeometry> found;
    Check(surface.GetPatch(Query<IPolygon>(area.This()).Get(), 0, found.Receive()));
    // A surface may report success and still give nothing, which counts as a failure here.
    if (!found) throw FailedCall{E_FAIL};
    const auto patch = Create<MultiPatch>();
    Check(patch->Assign(RequiredInterface<IClone>(found).Get()));
    // The reference has to be there before the vertices are snapped, because it holds the grid
    // they are snapped to.
    Check(patch->PutSpatialReference(area.Reference()));
    Check(patch->SnapToSpatialReference());
    std::vector<TriangleZ> triangles;  // without those that have shrunk to a line
    std::ranges::copy_if(patch->Triangles(), std::back_inserter(triangles), HasArea);
    const double tolerance = CurrentTolerances().XYInForceOr(0);
    // WallsBetween wants as many parts as the outline has. A boundary with more or fewer, as when
    // a narrow hole is lost among the triangles, is replaced by the outline itself with heights
    // from the corners.
    const auto isMissed = [&](const auto& found) {
        return !found || found->partStarts.size() != area.View().PartCount();
    };
    auto boundary = BoundaryOf(triangles, tolerance);
    if (isMissed(boundary)) boundary = DrapedOutline(area.View(), triangles, tolerance);
    return {std::move(*boundary), PartsOf(*patch), MeanHeight(triangles)};
}

// Lets the surface add the vertices where the line crosses its triangles, but takes the heights
// anew afterwards. There is no patch and no mean height.
Draped DrapedLine(ISurfaceInterpolation& surface, PolyBase& line) {
    VARIANT noStepSize{};
    // A variant of type VT_ERROR in place of a number, so that no step size is given.
    noStepSize.vt = VT_ERROR;
    ComPtr<IGeometry> found;
    Check(surface.InterpolateShape(Query<IPolyline>(line.This()).Get(), found.Receive(), &noStepSize));
    if (!found) throw FailedCall{E_FAIL};
    const auto draped = NewPolycurve(CopyOf(ViewOf(*found)), line.Reference());
    Check(draped->SnapToSpatialReference());
    PolycurveData data = CopyOf(draped->View());
    data.PutAttributes(kVertexZ);
    // Snapping may have moved the points, so their heights are read where they are now. This also
    // replaces the heights that came with the shape.
    data.zs = HeightsOn(&surface, line.Reference(), data.points);
    return {std::move(data), {}};
}

// The lowest and the highest known height along the draped line. The range starts inside out, from
// infinity down to minus infinity, and is still so if no vertex has a height, which throws. A
// single height is enough and gives low == high.
struct HeightRange {
    double low = std::numeric_limits<double>::infinity(), high = -low;

    explicit HeightRange(const Draped& draped) {
        for (const double z : draped.line.zs) {
            if (!HasValue(z)) continue;
            low = std::min(low, z);
            high = std::max(high, z);
        }
        if (low > high) throw FailedCall{E_FAIL};
    }
};

// Gives the same height to the gaps in the line and in the patch, so that walls and faces still
// meet there.
void FillHeights(Draped& draped, double z) {
    const auto fill = [z](double& height) {
        if (!HasValue(height)) height = z;
    };
    std::ranges::for_each(draped.line.zs, fill);
    for (SurfacePart& part : draped.patch) {
        for (WKSPointZ& p : part.vertices) fill(p.z);
    }
}

// Positive where the parts turn clockwise when seen from above.
double ClockwiseArea(const SurfaceParts& parts) {
    // Adds up twice the signed area of each triangle. A cross product points up for a
    // counterclockwise turn, hence the subtraction: (0 0), (0 1), (1 0) has -1 and counts as +1.
    double area = 0;
    for (const auto& [kind, vertices] : parts) {
        const auto add = [&](size_t a, size_t b, size_t c) {
            area -= Cross(vertices[b] - vertices[a], vertices[c] - vertices[a]).z;
        };
        // Rings are cut into triangles from their first vertex. Those outside of a concave ring
        // have the opposite sign and cancel out, and a closing vertex adds 0.
        if (!IsRing(kind)) ForEachTriangle(kind, 0, vertices.size(), add);
        else
            for (size_t i = 2; i < vertices.size(); ++i) add(0, i - 1, i);
    }
    return area;
}

// Turns all parts or none, judged by their sum, so that parts keep their sense relative to each
// other.
SurfaceParts Turned(SurfaceParts parts, bool clockwise) {
    if ((ClockwiseArea(parts) > 0) == clockwise) return parts;
    for (auto& [kind, vertices] : parts) {
        std::vector<WKSPointZ> turned;
        // Reading the vertices backwards would not do for each kind: a strip of four, 0 1 2 3, has
        // the triangles 0 1 2 and 1 3 2, and so has 3 2 1 0, with the same sense.
        for (const int32_t i : OrderTurnedRound(kind, vertices.size()))
            turned.push_back(vertices[static_cast<size_t>(i)]);
        vertices = std::move(turned);
    }
    return parts;
}

void Append(SurfaceParts& all, SurfaceParts more) {
    all.insert(all.end(), std::move_iterator(more.begin()), std::move_iterator(more.end()));
}

}  // namespace

// With the default resolution: surfaces are finer than what most references of outlines keep.
static ComPtr<ISpatialReference> ReferenceFor(IGeometry& geometry) {
    // The resolution is changed on a clone, because the reference belongs to the geometry. Without
    // a reference the result is null, and coordinates are used as they are.
    const auto reference = SpatialReferenceOf(geometry);
    if (!reference) return nullptr;
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(reference)->Clone(copy.Receive()));
    Check(RequiredInterface<ISpatialReferenceResolution>(copy)->SetDefaultXYResolution());
    return RequiredInterface<ISpatialReference>(copy);
}

// The part of the geometry where the surface has heights.
static ComPtr<IGeometry> Covered(IGeometry& geometry, IUnknown* surface, ISpatialReference* reference) {
    ComPtr<IGeometry> domain, covered;
    Check(RequiredInterface<ISurface>(surface)->GetDomain(domain.Receive()));
    if (!domain) throw FailedCall{E_INVALIDARG};
    // Projects a copy, since Project changes a geometry in place and the domain is the surface's.
    // If either side lacks a reference, both are taken to have the same coordinates.
    if (reference && SpatialReferenceOf(*domain)) {
        ComPtr<IClone> copy;
        Check(RequiredInterface<IClone>(domain)->Clone(copy.Receive()));
        domain = RequiredInterface<IGeometry>(copy);
        Check(domain->Project(reference));
    }
    const bool isArea = GeometryTypeOf(geometry) == GeometryTypeCode::Polygon;
    // The dimension is that of the input: where a polygon only touches the domain along a line,
    // nothing is left of it.
    Check(RequiredInterface<ITopologicalOperator>(&geometry)->Intersect(
        domain.Get(), isArea ? GeometryDimension::Areas : GeometryDimension::Curves, covered.Receive()));
    return covered;
}

// Clips the geometry to both surfaces, splits it into items and drapes each on base and top. For
// each item it decides which surface is the upper one, fills missing heights, builds walls from
// the lower to the upper line and turns the two patches outwards. The parts are collected in local
// lists and only put into this object at the end, so a failure before that leaves its vertices as
// they were.
HRESULT MultiPatch::ExtrudeBetweenSurfaces(IUnknown* base, IUnknown* top, IGeometry* geometry) {
    if (!base || !top || !geometry) return E_POINTER;
    return AtBoundary([&] {
        if (!IsExtrudable(*geometry)) return Report<IConstructMultiPatch>(kWrongGeometryKind);
        const auto floor = Query<ISurfaceInterpolation>(base), roof = Query<ISurfaceInterpolation>(top);
        if (!floor || !roof) return E_NOTIMPL;  // by the caller's surfaces

        ComPtr<IGeometry> input = PreparedForExtrusion(*geometry, nullptr, HeightsFrom::Surfaces).geometry;
        const auto reference = ReferenceFor(*input);
        // Each pass clips what the one before has left, so that only the area common to both
        // surfaces remains.
        for (IUnknown* const surface : {base, top}) input = Covered(*input, surface, reference.Get());
        // Has to outlive the loop: ItemsOf groups rings with these tolerances, and DrapedArea asks
        // for those in force.
        const ToleranceScope tolerances(input.Get());

        SurfaceParts walls, basePatches, topPatches;
        const GeometryView view = ViewOf(*input);
        for (PolycurveData& data : ItemsOf(view, tolerances)) {
            const auto item = NewPolycurve(std::move(data), reference.Get(), PolyBase::Simplicity::Known);
            // Snapped before it is draped, so that the outline lies on the same grid as the lines
            // that WallsBetween matches with it.
            Check(item->SnapToSpatialReference());
            const auto drape = view.areas ? DrapedArea : DrapedLine;
            Draped below = drape(*floor, *item), above = drape(*roof, *item);
            // Taken before FillHeights, which needs the ends of the known heights. Throws if one
            // of the surfaces has no height along the outline.
            const HeightRange baseZ(below), topZ(above);
            const bool isHigher = topZ.low > baseZ.low && topZ.high > baseZ.high;
            const bool isDeeper = topZ.low < baseZ.low && topZ.high < baseZ.high;
            // A heap ends where its surfaces meet, so that its outline tells nothing.
            const bool hasMeans = HasValue(above.meanHeight) && HasValue(below.meanHeight);
            // Mean heights decide for areas. Otherwise the top is up if both ends of its range are
            // higher, and down if both are lower. When one range lies within the other, their
            // middles count: a base from 0 to 10 and a top from 3 to 8 give 11 >= 10, thus up.
            const bool isUp = hasMeans ? above.meanHeight >= below.meanHeight
                                       : isHigher || (!isDeeper && topZ.low + topZ.high >= baseZ.low + baseZ.high);
            // Gaps take the end of the range that is nearer to the other surface. With a base from
            // 0 to 4 and a top from 6 to 9, a gap in the base becomes 4 and one in the top 6, so
            // the filled places do not stick out of the body.
            FillHeights(below, isUp ? baseZ.high : baseZ.low);
            FillHeights(above, isUp ? topZ.low : topZ.high);
            Draped& lower = isUp ? below : above;
            const Draped& upper = isUp ? above : below;
            // Walls face outwards only if they go from the lower line to the upper one, whichever
            // of them is the base.
            for (const auto& triangles : WallsBetween(item->View(), lower.line.View(), upper.line.View())) {
                SurfacePart& wall = walls.emplace_back(SurfacePart{MultiPatchPartType::Triangles, {}});
                for (const auto& [corners] : triangles) {
                    wall.vertices.insert(wall.vertices.end(), std::begin(corners), std::end(corners));
                }
            }
            // Clockwise for those who look at the body from outside.
            if (omitsFloor_) lower.patch.clear();
            // Seen from above, the upper patch has to turn clockwise and the lower one
            // counterclockwise. If the top lies below the base, the base is the roof and the two
            // senses are swapped.
            Append(basePatches, Turned(std::move(below.patch), !isUp));
            Append(topPatches, Turned(std::move(above.patch), isUp));
        }
        // The order of the parts is all walls, then what lies on the base, then what lies on the
        // top, over all items.
        Append(walls, std::move(basePatches));
        Append(walls, std::move(topPatches));

        VertexArrays vertices;
        PatchColumns columns;
        for (const auto& [kind, corners] : walls) {
            // The count before the corners are added is the index of the part's first vertex.
            columns.starts.push_back(static_cast<int32_t>(vertices.Count()));
            columns.words.push_back(static_cast<uint32_t>(kind));
            for (const WKSPointZ& p : corners) {
                vertices.positions.push_back({p.x, p.y});
                vertices.zs.push_back(p.z);
            }
        }
        // Starts are 32-bit, so a greater count would have wrapped them above. The test comes
        // before Become, and such columns never reach this object.
        if (vertices.Count() > INT32_MAX) return E_OUTOFMEMORY;
        Become(std::move(vertices), std::move(columns), kVertexZ);
        return reference ? PutSpatialReference(reference.Get()) : S_OK;
    });
}

}  // namespace ZEPH

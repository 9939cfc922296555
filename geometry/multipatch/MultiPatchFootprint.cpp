// What a surface covers, seen from above or along any other direction, and all that is asked of that polygon.

#include "geometry/base/OperatorBodies.h"
#include "geometry/multipatch/Footprint.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/RectanglePolygon.h"
#include "math/base/KahanSum.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/surfaces/SurfaceBoundary.h"
#include "math/surfaces/TriangleMeasures.h"
#include "topology/tessellation/Triangulation.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/precision/Precision.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

using FlatTriangles = std::vector<TriangleZ>;  // without heights

// What triangles cover that lie side by side. Nothing when some of them overlap.
static std::optional<PolycurveData> CoveredBySheet(const FlatTriangles& triangles) {
    // The outline alone does not prove that the triangles lie side by side. So its inside is
    // triangulated afresh and measured against the sum of the given triangles.
    auto boundary = BoundaryOf(triangles);
    if (!boundary) return std::nullopt;
    // The comparison and the result are flat, so attributes of the boundary are dropped first.
    boundary->PutAttributes(0);
    const auto inside = tessellation::TriangulateSimple(boundary->points, boundary->partStarts);
    if (!inside) return std::nullopt;
    KahanSum twiceArea;  // where the sheet lies twofold, the boundary leaves a hole
    for (const auto& [a, b, c] : *inside) {
        twiceArea += Cross(boundary->points[b] - boundary->points[a], boundary->points[c] - boundary->points[a]);
    }
    const double area = Area(triangles);
    // If a sheet covers 10 and 2 of that twice, the triangles sum to 12 but the boundary encloses
    // 8, and the sheet is refused. The tolerance is relative, and equality passes so that no area
    // at all is accepted as well.
    return std::abs(twiceArea.Value() / 2 - area) <= 1e-9 * area ? boundary : std::nullopt;
}

// One outline for the whole sheet where that works, or else an area for each triangle. Overlaps
// among those do no harm, as the caller forms the union.
static void AddCovered(const FlatTriangles& triangles, std::vector<PolycurveData>& areas) {
    if (triangles.empty()) return;
    if (auto sheet = CoveredBySheet(triangles)) {
        areas.push_back(std::move(*sheet));
        return;
    }
    for (const auto& [corners] : triangles) {
        PolycurveData& area = areas.emplace_back(PolycurveData{.areas = true});
        area.StartPart();
        for (const WKSPointZ& p : corners) area.Add({p.x, p.y});
        area.ClosePart();
    }
}

// Areas whose union the surface covers in the plane that `flatten` maps to: one for each face, and for triangles as few
// as they need. Upright triangles cover nothing, and neither do inner rings without an outer one.
template <class Flatten>
static std::vector<PolycurveData> CoveredAreas(MultiPatch& surface, Flatten&& flatten) {
    // These may overlap one another, so they are not yet a footprint: AreaBelow has to unite them.
    std::vector<PolycurveData> areas;
    const VertexArrays& vertices = surface.Vertices();
    const PatchColumns& columns = surface.Columns();
    const auto position = [&](size_t vertex) { return flatten(vertices.PositionZ(vertex)); };
    std::vector<FlatTriangles> sheets;  // of a part each
    for (size_t part = 0; part < columns.PartCount(); ++part) {
        const size_t first = columns.Start(part, 0), end = columns.Start(part + 1, vertices.Count());
        const MultiPatchPartType kind = columns.Kind(part);
        // Inner rings that belong to a face are consumed with it further down, so one that turns
        // up here has no outer ring.
        if (kind == MultiPatchPartType::InnerRing) continue;
        if (!IsRing(kind)) {
            FlatTriangles& sheet = sheets.emplace_back();
            ForEachTriangle(kind, first, end - first, [&](size_t i, size_t j, size_t k) {
                const WKSPoint a = position(i), b = position(j), c = position(k);
                // Three points in a line after flattening mean a triangle seen edge-on. The
                // heights are set to zero because the plane has none.
                if (Orientation(a, b, c) != 0) sheet.push_back({{{a.x, a.y, 0}, {b.x, b.y, 0}, {c.x, c.y, 0}}});
            });
            continue;
        }
        PolycurveData face{.areas = true};
        // Taken before the inner loop, which moves `part` on.
        const size_t last = part + columns.FollowerCount(part);
        for (; part <= last; ++part) {
            const size_t from = columns.Start(part, 0), to = columns.Start(part + 1, vertices.Count());
            // Fewer than three vertices enclose nothing, so such a ring adds no part to the face.
            if (to - from < 3) continue;
            face.StartPart();
            for (size_t i = from; i < to; ++i) face.Add(position(i));
            face.ClosePart();
        }
        // The inner loop ends one past the last ring and the outer one adds another. A ring at 4
        // with two followers leaves 7, goes back to 6, and the next part looked at is 7.
        part = last;
        // A face can be empty when all its rings were too short. One seen edge-on is still added,
        // and it is the union that shows it covers nothing.
        if (!face.IsEmpty()) areas.push_back(std::move(face));
    }
    // The triangles of several parts may lie side by side, too.
    FlatTriangles all;
    for (const FlatTriangles& sheet : sheets) all.insert(all.end(), sheet.begin(), sheet.end());
    // If the parts overlap, each is tried alone, so one bad part does not break up the sheets of
    // the others.
    if (auto sheet = CoveredBySheet(all)) {
        if (!sheet->IsEmpty()) areas.push_back(std::move(*sheet));
    } else {
        for (const FlatTriangles& part : sheets) AddCovered(part, areas);
    }
    return areas;
}

// Seen edge-on a surface still covers a narrow strip.
static WKSEnvelope Strip(const WKSEnvelope& extent, double tolerance) {
    // An extent of 100 by 0 with a tolerance of 0.001 needs at least 0.1, so just its height is
    // expanded. If neither side is too narrow the extent comes back unchanged, which AreaBelow
    // tests for.
    const double width = Width(extent), height = Height(extent);
    const double least = std::max(tolerance, std::hypot(width, height) * tolerance);
    return Expanded(extent, least > width ? least : 0, least > height ? least : 0);
}

// The sides of all faces in the plane that `flatten` maps to, each once.
template <class Flatten>
static std::vector<LineCore> SidesOf(MultiPatch& surface, Flatten&& flatten) {
    std::vector<LineCore> sides;
    const VertexArrays& vertices = surface.Vertices();
    const PatchColumns& columns = surface.Columns();
    const auto add = [&](size_t i, size_t j) {
        const WKSPoint a = flatten(vertices.PositionZ(i)), b = flatten(vertices.PositionZ(j));
        // The smaller end comes first, so that a side shared by two faces looks the same from
        // both. Sides that shrink to a point in the plane are left out.
        if (a != b) sides.push_back(LexicographicLess(a, b) ? LineCore{a, b} : LineCore{b, a});
    };
    for (size_t part = 0; part < columns.PartCount(); ++part) {
        const size_t first = columns.Start(part, 0), end = columns.Start(part + 1, vertices.Count());
        const MultiPatchPartType kind = columns.Kind(part);
        if (IsRing(kind)) {
            // The last vertex is joined to the first. If the ring repeats its first vertex at the
            // end, that side has no length and is dropped.
            for (size_t i = first; i < end; ++i) add(i, i + 1 < end ? i + 1 : first);
        } else {
            ForEachTriangle(kind, first, end - first, [&](size_t a, size_t b, size_t c) {
                add(a, b);
                add(b, c);
                add(c, a);
            });
        }
    }
    // Equal sides must be neighbours for unique to find them, so the order takes in both ends.
    std::ranges::sort(sides, [](const LineCore& a, const LineCore& b) {
        return a.from != b.from ? LexicographicLess(a.from, b.from) : LexicographicLess(a.to, b.to);
    });
    const auto again = std::ranges::unique(
        sides, [](const LineCore& a, const LineCore& b) { return a.from == b.from && a.to == b.to; });
    sides.erase(again.begin(), again.end());
    return sides;
}

// The corners must follow one another around the ring. The first is not repeated, since closing
// the part does that.
static PolycurveData RingAround(const std::array<WKSPoint, 4>& corners) {
    PolycurveData ring{.areas = true};
    ring.StartPart();
    for (const WKSPoint& corner : corners) ring.Add(corner);
    ring.ClosePart();
    return ring;
}

// The strip runs past both ends of the side, so that strips of sides that meet overlap and unite
// into one piece.
static PolycurveData StripAlong(const LineCore& side, double halfWidth) {
    const WKSPoint along = Scale(side.to - side.from, halfWidth), across = LeftNormal(along);
    const WKSPoint from = side.from - along, to = side.to + along;
    return RingAround({from - across, from + across, to + across, to - across});
}

// What the surface covers, or a narrow strip along each side of one that is upright all over.
template <class Flatten>
static ComPtr<PolyBase> AreaBelow(MultiPatch& surface, const WKSEnvelope& extent, Flatten&& flatten) {
    // Marked as simple already, which holds because what comes here is empty, a single rectangle
    // or the result of a union. Something else would need to be simplified first.
    const auto made = [&](PolycurveData&& area) {
        return NewPolycurve(std::move(area), surface.Reference(), PolyBase::Simplicity::Known);
    };
    if (ZEPH::IsEmpty(extent)) return made({.areas = true});
    if (const std::vector<PolycurveData> areas = CoveredAreas(surface, flatten); !areas.empty()) {
        // Faces seen edge-on can leave this empty although there were areas, and then the strips
        // below take over.
        PolycurveData covered = operators::UnionOf(areas, surface.Reference());
        if (!covered.IsEmpty()) return made(std::move(covered));
    }
    double tolerance = ToleranceScope(surface.This()).xy;
    // Written this way round, the test also catches a tolerance that is not a number.
    if (!(tolerance > 0)) tolerance = 0.001;
    const WKSEnvelope strip = Strip(extent, tolerance);
    // A wall at a slant has an extent with both width and height, so Strip leaves it alone, and a
    // rectangle around it would cover far too much. It gets strips along its sides instead.
    if (strip != extent) return made(RingAround(Corners(strip)));  // it runs along an axis
    // An extent of 300 by 400 has a diagonal of 500, which gives 0.5 at a tolerance of 0.001.
    // Below a diagonal of 2 it stays at twice the tolerance.
    const double halfWidth = std::max(2.0, std::hypot(Width(extent), Height(extent))) * tolerance;
    std::vector<PolycurveData> strips;
    for (const LineCore& side : SidesOf(surface, flatten)) strips.push_back(StripAlong(side, halfWidth));
    return made(operators::UnionOf(strips, surface.Reference()));
}

// Made at the first question and kept for the later ones. The surface goes on owning what is
// returned, so callers who hand it out must copy it, as ProjectToPlane does.
IGeometry& MultiPatch::Footprint() {
    if (footprint_) return *footprint_;
    ComPtr<IGeometry> made;
    // The setting counts at the moment the footprint is made. A change of it has no effect on one
    // that is already kept.
    if (ThreadSettings::Current().showsTinyShapes) {
        Check(GetEnvelopeFootprint(made.Receive()));
    } else {
        const auto flatten = [](const WKSPointZ& p) { return WKSPoint{p.x, p.y}; };
        made = ComPtr<IGeometry>(AreaBelow(*this, store_.Extent(), flatten)->This());
    }
    // Stored when it is complete, so a failure on the way leaves none behind and the next question
    // tries again.
    footprint_ = std::move(made);
    return *footprint_;
}

// IMultiPatch2

// A wall as seen from above has some width all the same, in proportion to its length.
static WKSEnvelope WithWidth(WKSEnvelope extent) {
    constexpr double kLeastWidth = 1e-6, kWidthToLength = 0.001;
    // Both are measured before anything is moved. A wall 50 long and 0 wide gets a width of 0.05,
    // and a single point gets the least width both ways.
    const double width = Width(extent), height = Height(extent);
    if (width == 0) extent.xMax += height > 0 ? height * kWidthToLength : kLeastWidth;
    if (height == 0) extent.yMax += width > 0 ? width * kWidthToLength : kLeastWidth;
    return extent;
}

// Makes a new rectangle at each call and leaves the kept footprint alone. Without vertices the
// envelope is never given coordinates.
HRESULT MultiPatch::GetEnvelopeFootprint(IGeometry** rectangle) {
    return GiveMade(rectangle, [&] {
        const auto extent = NewEnvelope();
        Check(extent->PutSpatialReference(reference_.Get()));
        if (store_.Count() > 0) {
            const WKSEnvelope area = WithWidth(store_.Extent());
            Check(extent->PutWKSCoords(&area));
        }
        return ComPtr<IGeometry>(PolygonAround(*extent)->This());
    });
}
// The next question makes the footprint anew, so this has to follow a change of the vertices that
// does not move the footprint along.
HRESULT MultiPatch::InvalidateFootprint() {
    footprint_ = nullptr;
    return S_OK;
}
HRESULT MultiPatch::PutFootprint(IGeometry* polygon) {
    // The old one goes first, whatever comes after: a null polygon returns to the computed
    // footprint, and so does a refused one.
    footprint_ = nullptr;
    return !polygon ? S_OK : Done([&] {
        if (GeometryTypeOf(*polygon) != GeometryTypeCode::Polygon) {
            throw FailedCall{Report<IMultiPatch>(kWrongGeometryKind)};
        }
        ComPtr<IClone> copy;  // which moves with the surface, and has no heights
        Check(RequiredInterface<IClone>(polygon)->Clone(copy.Receive()));
        Check(RequiredInterface<IAttributeAwareness>(copy)->DropAttributeBlock());
        // Set after the copy has lost its attributes, so a failure in between does not leave a
        // footprint with heights.
        footprint_ = RequiredInterface<IGeometry>(copy);
    });
}

// Asked of the footprint

template <class I, class... Parameters, class... Arguments>
HRESULT MultiPatch::AskFootprint(HRESULT (I::*method)(Parameters...), Arguments... arguments) {
    // The footprint may have to be made first, which can throw, so that happens inside the
    // boundary. The arguments have types of their own and convert at the call, and the interface
    // pointer lives until the call is over.
    return AtBoundary([&] { return (RequiredInterface<I>(&Footprint()).Get()->*method)(arguments...); });
}

// The area in the plane, not that of the faces: a wall has next to none.
HRESULT MultiPatch::GetArea(double* area) { return AskFootprint(&IArea::GetArea, area); }
HRESULT MultiPatch::GetCentroid(IPoint** centroid) { return AskFootprint(&IArea::GetCentroid, centroid); }
HRESULT MultiPatch::GetLabelPoint(IPoint** labelPoint) { return AskFootprint(&IArea::GetLabelPoint, labelPoint); }
HRESULT MultiPatch::QueryCentroid(IPoint* centroid) { return AskFootprint(&IArea::QueryCentroid, centroid); }
HRESULT MultiPatch::QueryLabelPoint(IPoint* labelPoint) { return AskFootprint(&IArea::QueryLabelPoint, labelPoint); }

// The part and segment indices count in the footprint polygon, so they cannot be used for the
// parts of the surface.
HRESULT MultiPatch::HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint,
                            double* hitDistance, int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide,
                            VARIANT_BOOL* hit) {
    return AskFootprint(&IHitTest::HitTest, query, searchRadius, hitParts, hitPoint, hitDistance, partIndex,
                        segmentIndex, rightSide, hit);
}
// The flat footprint is asked here as well. This form has no argument for the side, so null is
// passed on.
HRESULT MultiPatch::HitTest3D(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint,
                              double* hitDistance, int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    return HitTest(query, searchRadius, hitParts, hitPoint, hitDistance, partIndex, segmentIndex, nullptr, hit);
}

HRESULT MultiPatch::Buffer(double distance, IGeometry** buffer) {
    return AskFootprint(&ITopologicalOperator::Buffer, distance, buffer);
}
// Here and in the methods like it the footprint takes the place of the surface, while the other
// geometry is passed on as it came.
HRESULT MultiPatch::Intersect(IGeometry* other, GeometryDimension dimension, IGeometry** result) {
    return AskFootprint(&ITopologicalOperator::Intersect, other, dimension, result);
}
HRESULT MultiPatch::UniteFootprint(IGeometry* other, IGeometry** result) {
    return AskFootprint(&ITopologicalOperator::Union, other, result);
}
HRESULT MultiPatch::Difference(IGeometry* other, IGeometry** result) {
    return AskFootprint(&ITopologicalOperator::Difference, other, result);
}
HRESULT MultiPatch::SymmetricDifference(IGeometry* other, IGeometry** result) {
    return AskFootprint(&ITopologicalOperator::SymmetricDifference, other, result);
}
// A surface cannot be clipped in place. Its footprint must not be, as that is kept for later questions.
HRESULT MultiPatch::Clip(IEnvelope* envelope) { return envelope ? E_NOTIMPL : E_POINTER; }
// The segment length plays no part, since there is no clipping in either form.
HRESULT MultiPatch::ClipDense(IEnvelope* envelope, double) { return Clip(envelope); }
HRESULT MultiPatch::ClipToDomain() {
    const Grid grid = PrecisionOf(reference_.Get()).grid;
    // Succeeds where there is nothing to cut off: no grid in X and Y, no vertices, or an extent
    // within the domain. Otherwise the surface would have to be clipped in place.
    return !grid.HasXY() || store_.Count() == 0 || ZEPH::Contains(grid.XYDomain(), ExtentOf(This())) ? S_OK : E_NOTIMPL;
}
// The clipped area goes into the caller's geometry, so the kept footprint can be asked without
// being changed.
HRESULT MultiPatch::QueryClipped(IEnvelope* envelope, IGeometry* result) {
    return AskFootprint(&ITopologicalOperator::QueryClipped, envelope, result);
}
HRESULT MultiPatch::QueryClippedDense(IEnvelope* envelope, double maxSegmentLength, IGeometry* result) {
    return AskFootprint(&ITopologicalOperator::QueryClippedDense, envelope, maxSegmentLength, result);
}
HRESULT MultiPatch::Cut(IPolyline* cutter, IGeometry** left, IGeometry** right) {
    return AskFootprint(&ITopologicalOperator::Cut, cutter, left, right);
}
HRESULT MultiPatch::Boundary(IGeometry** boundary) { return AskFootprint(&ITopologicalOperator::Boundary, boundary); }
HRESULT MultiPatch::QueryTzShape(void** shape) { return AskFootprint(&ITopologicalOperator::QueryTzShape, shape); }
HRESULT MultiPatch::BufferMany(int32_t count, const double* distances, IEnumGeometry** buffers) {
    // These two methods belong to the second interface, so that is the one requested from the
    // footprint.
    return AskFootprint(&ITopologicalOperator2::BufferMany, count, distances, buffers);
}
HRESULT MultiPatch::IntersectToBag(IGeometry* other, IGeometry** result) {
    return AskFootprint(&ITopologicalOperator2::IntersectToBag, other, result);
}

// ITransform3D

static constexpr Failure kPlaneOfNaN = InvalidArgument(375), kZeroVector = InvalidArgument(376);

static WKSPointZ ComponentsOf(IVector3D& vector) {
    WKSPointZ v;
    Check(vector.QueryComponents(&v.x, &v.y, &v.z));
    return v;
}

// Without a plane it is the one of X and Y. The x axis of any other is the projection of `xAxis`.
HRESULT MultiPatch::ProjectToPlane(IPoint* origin, IVector3D* xAxis, IVector3D* normal, IGeometry** projected) {
    if (!projected) return E_POINTER;
    *projected = nullptr;
    // The plane is given whole or not at all. One or two of the three arguments are an error.
    if ((origin || xAxis || normal) && !(origin && xAxis && normal)) return E_POINTER;
    return AtBoundary([&] {
        if (!origin) {
            // The caller may change what it gets, so it must not be the kept footprint itself.
            ComPtr<IClone> copy;
            Check(RequiredInterface<IClone>(&Footprint())->Clone(copy.Receive()));
            *projected = RequiredInterface<IGeometry>(copy).Detach();
            return S_OK;
        }
        const WKSPointZ o = PositionZOf(origin, reference_.Get()), u = ComponentsOf(*xAxis), n = ComponentsOf(*normal);
        // If one of the nine numbers is NaN, so is the sum, and a single test covers them all.
        const WKSPointZ sum = o + u + n;
        if (!HasValue(sum.x + sum.y + sum.z)) return Report<ITransform3D>(kPlaneOfNaN);
        // Directions have no unit that a tolerance could be told in. No more than a thousandth off a right angle passes.
        if (!(Length(u) > 0) || !(Length(n) > 0)) return Report<ITransform3D>(kZeroVector);
        const ToleranceScope tolerances(This());
        // With unit vectors the dot product below is the cosine of the angle, whatever lengths
        // were given. For a normal (0, 0, 1) and an x axis (1, 0, 0) the y axis is (0, 1, 0).
        const WKSPointZ x = Unit(u), z = Unit(n), y = Cross(z, x);
        // A cosine of 0.0005 passes at a tolerance of 0.001 but not at 0.0001. The negated form
        // also refuses a tolerance that is NaN.
        if (!(std::min(tolerances.xy, 0.001) >= std::abs(Dot(x, z))))
            return Report<ITransform3D>(kUnsuitableParameters);
        // With the axes above and the origin (1, 2, 3), the point (5, 7, 9) lands on (4, 5).
        const auto flatten = [&](const WKSPointZ& p) { return WKSPoint{Dot(p - o, x), Dot(p - o, y)}; };
        // AreaBelow chooses between areas and strips by the extent in the target plane, and the
        // stored one is in X and Y. So every vertex is flattened once for this, and the result is
        // not kept for later calls.
        std::vector<WKSPoint> shadows;
        for (size_t i = 0; i < store_.Count(); ++i) shadows.push_back(flatten(Vertices().PositionZ(i)));
        *projected = ComPtr<IGeometry>(AreaBelow(*this, EnvelopeOf(shadows), flatten)->This()).Detach();
        return S_OK;
    });
}

}  // namespace ZEPH

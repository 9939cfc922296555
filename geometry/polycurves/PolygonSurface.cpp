// A polygon as a surface in space: its triangles, and what is measured on them.

#include "geometry/base/HitAnswers.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/points/Envelope.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/RingGaps.h"
#include "geometry/polycurves/SurfaceOf.h"
#include "geometry/polycurves/editing/Densify.h"
#include "math/surfaces/TriangleMeasures.h"
#include "topology/tessellation/Triangulation.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

enum class BareSides : bool { LeftOut, Added };

static std::vector<TriangleZ> TrianglesOf(const PolycurveView& view, BareSides bareSides) {
    std::vector<double> heights(view.zs.begin(), view.zs.end());
    std::ranges::replace_if(
        heights, [](double z) { return !HasValue(z); }, 0.0);
    std::vector<TriangleZ> triangles;
    const tessellation::Rings rings = tessellation::RingsOnGround(view.points, heights, view.partStarts);
    tessellation::Triangulate(rings, triangles);
    if (bareSides == BareSides::Added) tessellation::AddBareSides(rings, 0, triangles);
    return triangles;
}

static std::vector<TriangleZ> TrianglesOf(PolyBase& polygon, BareSides bareSides = BareSides::LeftOut) {
    const PolycurveView& view = WithoutGaps(polygon).View();
    if (!view.HasCurves()) return TrianglesOf(view, bareSides);
    const ToleranceScope tolerances(polygon.This());
    const PolycurveData lines = LinesForSurface(view, tolerances);
    return TrianglesOf(lines.View(), bareSides);
}

std::vector<TriangleZ> SurfaceOf(IGeometry& geometry) {
    PolyBase* const own = OwnPolycurve(&geometry);
    if (own && own->IsPolygon()) return TrianglesOf(*own, BareSides::Added);
    const auto source = Query<ITriangulatedShape>(&geometry);
    if (!source) throw FailedCall{GEOMETRY_E_WRONG_KIND};
    int32_t count = 0;
    uint32_t size = 0;
    TriangleZ* triangles = nullptr;
    VARIANT_BOOL allocated = VARIANT_FALSE;
    Check(source->QueryTriangles(&count, &triangles, &size, &allocated));
    const std::unique_ptr<TriangleZ, decltype(&CoTaskMemFree)> owner(allocated ? triangles : nullptr, &CoTaskMemFree);
    std::vector<TriangleZ> copied(triangles, triangles + count);
    for (auto& [corners] : copied) {
        for (WKSPointZ& corner : corners) corner.z = HasValue(corner.z) ? corner.z : 0;
    }
    return copied;
}

namespace {

struct KeptSurface final : PartStore::Companion {
    explicit KeptSurface(std::vector<TriangleZ> triangles) : surface(std::move(triangles)) {}

    const IndexedTriangles surface;
};

}  // namespace

IndexedSurface::IndexedSurface(IGeometry& geometry) {
    MultiPatch* const multiPatch = Own<MultiPatch>(&geometry);
    PolyBase* const polygon = OwnPolycurve(&geometry);
    if (multiPatch && multiPatch->HasValid(kVertexZ)) {
        tree_ = &multiPatch->Tree();
    } else if (polygon && polygon->IsPolygon() && !polygon->View().HasCurves()) {  // how finely those go may change
        auto& kept = polygon->Parts().InSpace();
        if (!kept) kept = std::make_unique<const KeptSurface>(SurfaceOf(geometry));
        tree_ = &static_cast<const KeptSurface&>(*kept).surface.tree;
    } else {
        made_ = std::make_unique<const IndexedTriangles>(SurfaceOf(geometry));
        tree_ = &made_->tree;
    }
}

std::optional<Sighting> SeeSurface(const SightLine& line, double maxAngle, const TriangleTree& surface,
                                   const Tolerances& tolerances) {
    if (ZEPH::IsEmpty(line.origin)) return std::nullopt;
    if (const auto met = FirstHit(surface, line.origin, line.direction, tolerances)) {
        return Sighting{0, *met, Distance(line.origin, *met)};
    }
    const auto beside = NearestEdge(surface, line.origin, line.direction, TangentOf(maxAngle), tolerances);
    return beside ? std::optional(Sighting{0, beside->onSegment, beside->miss}) : std::nullopt;
}

// ITriangulatedShape

// An upper bound: holes are cut open, and each vertex adds one triangle.
HRESULT PolyBase::QueryTrianglesSize(uint32_t* size) {
    if (!size) return S_OK;
    return AtBoundary([&] {
        const PolycurveView& view = WithoutGaps(*this).View();
        const size_t count = view.points.size() + view.PartCount();
        return Give(size, static_cast<uint32_t>(count < 4 ? 0 : (count - 4) * sizeof(TriangleZ)));
    });
}

HRESULT PolyBase::QueryTriangles(int32_t* triangleCount, TriangleZ** triangles, uint32_t* size,
                                 VARIANT_BOOL* allocated) {
    if (!triangleCount || !triangles || !size || !allocated) return E_POINTER;
    *triangleCount = 0;
    *allocated = VARIANT_FALSE;
    if (!IsPolygon()) return E_FAIL;
    return AtBoundary([&] {
        const std::vector<TriangleZ> made = TrianglesOf(*this);
        if (made.empty()) return S_OK;
        const size_t needed = made.size() * sizeof(TriangleZ);
        if (needed > INT32_MAX) return E_OUTOFMEMORY;
        if (needed > *size || !*triangles) {
            auto* const block = static_cast<TriangleZ*>(CoTaskMemAlloc(needed));
            if (!block) return E_OUTOFMEMORY;
            *triangles = block;
            *size = static_cast<uint32_t>(needed);
            *allocated = VARIANT_TRUE;
        }
        std::ranges::copy(made, *triangles);
        return Give(triangleCount, static_cast<int32_t>(made.size()));
    });
}

// IArea3D

HRESULT PolyBase::GetArea3D(double* area) {
    if (!area) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IArea3D>(kNotZAware);
    return Done([&] { *area = Area(TrianglesOf(*this)); });
}

HRESULT PolyBase::GetCentroid3D(IPoint** centroid) {
    return GiveMade(centroid, [&] {
        auto made = Create<Point>();
        Check(QueryCentroid3D(made.Get()));
        return made;
    });
}
HRESULT PolyBase::QueryCentroid3D(IPoint* centroid) {
    if (!centroid) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IArea3D>(kNotZAware);
    return Done([&] { PutPositionZ(*centroid, Centroid(TrianglesOf(*this)), Reference()); });
}

// The label point in the plane, at the greatest height.
HRESULT PolyBase::GetLabelPoint3D(IPoint** labelPoint) {
    return GiveMade(labelPoint, [&] {
        auto made = Create<Point>();
        Check(QueryLabelPoint3D(made.Get()));
        return made;
    });
}
HRESULT PolyBase::QueryLabelPoint3D(IPoint* labelPoint) {
    if (!labelPoint) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IArea3D>(kNotZAware);
    return Done([&] {
        Check(QueryLabelPoint(labelPoint));
        double highest = kNoValue;
        for (const double z : View().zs) highest = highest >= z ? highest : z;
        Check(RequiredInterface<IZAware>(labelPoint)->PutZAware(VARIANT_TRUE));
        Check(labelPoint->PutZ(highest));
    });
}

}  // namespace ZEPH

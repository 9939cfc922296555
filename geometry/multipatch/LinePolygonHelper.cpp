#include "geometry/multipatch/MultiPatch.h"
#include "geometry/polycurves/ViewOf.h"
#include "topology/tessellation/Triangulation.h"
#include "runtime/ClassTable.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

namespace {

class LinePolygonHelper final : public Object<LinePolygonHelper, ILinePolygonHelper> {
public:
    static constexpr ClassInfo kClass{CLSID_LinePolygonHelper, u"LinePolygonHelper", u""};

    HRESULT TriangulateToMultiPatch(IPolygon* polygon, IMultiPatch** multiPatch, VARIANT_BOOL* done) override;
};

}  // namespace

// Heights count only where every vertex has one.
static std::vector<TriangleZ> TrianglesOf(const PolycurveView& view) {
    const bool hasHeights = !view.zs.empty() && std::ranges::all_of(view.zs, HasValue);
    const std::span<const double> heights = hasHeights ? view.zs : std::span<const double>();
    std::vector<TriangleZ> triangles;
    tessellation::Triangulate(tessellation::RingsOnGround(view.points, heights, view.partStarts), triangles);
    return triangles;
}

HRESULT LinePolygonHelper::TriangulateToMultiPatch(IPolygon* polygon, IMultiPatch** multiPatch, VARIANT_BOOL* done) {
    if (!polygon || !multiPatch) return E_POINTER;
    if (*multiPatch) (*multiPatch)->Release();
    *multiPatch = nullptr;
    if (done) *done = VARIANT_FALSE;
    return AtBoundary([&] {
        Check(polygon->Close());
        const GeometryView view = ViewOf(*polygon);
        if (view.HasCurves()) return S_FALSE;
        const std::vector<TriangleZ> triangles = TrianglesOf(view);
        if (done) *done = VARIANT_TRUE;
        if (triangles.empty()) return S_OK;
        VertexArrays vertices;
        for (const auto& [corners] : triangles) {
            for (const WKSPointZ& corner : corners) {
                vertices.positions.push_back({corner.x, corner.y});
                vertices.zs.push_back(corner.z);
            }
        }
        PatchColumns columns;
        columns.starts = {0};
        columns.words = {static_cast<uint32_t>(MultiPatchPartType::Triangles)};
        const auto made = Create<MultiPatch>();
        made->Become(std::move(vertices), std::move(columns), kVertexZ);
        Check(made->PutSpatialReference(SpatialReferenceOf(*polygon).Get()));
        *multiPatch = ComPtr<IMultiPatch>(made->This()).Detach();
        return S_OK;
    });
}

const ClassRow kLinePolygonHelperClass = RowOf<LinePolygonHelper>();

}  // namespace ZEPH

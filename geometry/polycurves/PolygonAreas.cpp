// Area, centroid and label point of polygons, and the centroid of polylines.

#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/RingGaps.h"
#include "math/polycurves/InnerPoint.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

static constexpr uint32_t kLinesForCurves = 0x80000004;  // of a shape export with all parts

static void PutPosition(IPoint& point, const WKSPoint& position, ISpatialReference* reference) {
    Check(point.PutSpatialReference(reference));
    Check(point.SetEmpty());
    if (!IsEmpty(position)) Check(point.PutCoords(position.x, position.y));
}

// Curves need the tolerances of their polygon, which cost more than the area of a parcel.
const AreaAndCentroid& PolyBase::MeasuredArea() {
    if (PolyBase& whole = WithoutGaps(*this); &whole != this) return whole.MeasuredArea();
    if (!View().HasCurves()) return store_.MeasuredArea();
    const ToleranceScope tolerances(This());
    return store_.MeasuredArea();
}

namespace {

struct ClosedCopy final : PartStore::Companion {
    explicit ClosedCopy(ComPtr<PolyBase> polygon) : polygon(std::move(polygon)) {}
    const ComPtr<PolyBase> polygon;
};

}  // namespace

PolyBase& PolyBase::AsArea() {
    if (!isPolygon_ || (store_.AreRingsClosed() && !store_.HasGaps())) return *this;
    std::unique_ptr<const PartStore::Companion>& closed = store_.Closed();
    if (!closed) {
        const auto whole = NewPolycurve(WholeRings(*this), Reference(), store_.GetSimplicity());
        whole->store_.PutAwareness(Awareness());
        closed = std::make_unique<const ClosedCopy>(whole);
    }
    return *static_cast<const ClosedCopy&>(*closed).polygon;
}

WKSPoint PolyBase::LabelPoint() {
    const auto lines = ExportedCopy(kLinesForCurves);
    return InnerPoint((lines ? *lines : *this).AsArea().View());
}

// IArea

HRESULT PolyBase::GetArea(double* area) {
    return !area ? E_POINTER : Done([&] { *area = MeasuredArea().area; });
}

HRESULT PolyBase::GetCentroid(IPoint** centroid) {
    if (!centroid) return E_POINTER;
    *centroid = nullptr;
    return AtBoundary([&] {
        if (!isPolygon_) {
            const auto lines = ExportedCopy(kLinesForCurves);
            const WKSPoint position = CentroidOfLines((lines ? *lines : *this).View());
            *centroid = Create<Point>(position, Reference()).Detach();
            return S_OK;
        }
        isEditForm_ = true;
        const WKSPoint position = MeasuredArea().centroid;
        const bool isEmpty = store_.PointCount() == 0;
        if (!isEmpty && ZEPH::IsEmpty(position)) return Report<IArea>(kDegenerate);
        *centroid = Create<Point>(position, Reference()).Detach();
        return isEmpty ? Report<IArea>(kEmptyGeometry) : S_OK;
    });
}
HRESULT PolyBase::QueryCentroid(IPoint* centroid) {
    isEditForm_ = true;
    return !centroid ? E_POINTER : Done([&] { PutPosition(*centroid, MeasuredArea().centroid, Reference()); });
}

HRESULT PolyBase::GetLabelPoint(IPoint** labelPoint) {
    return GiveMade(labelPoint, [&] {
        auto made = Create<Point>();
        Check(QueryLabelPoint(made.Get()));
        return made;
    });
}
HRESULT PolyBase::QueryLabelPoint(IPoint* labelPoint) {
    isEditForm_ = true;
    return !labelPoint ? E_POINTER : AtBoundary([&] {
        const WKSPoint position = LabelPoint();
        PutPosition(*labelPoint, position, Reference());
        if (!ZEPH::IsEmpty(position)) return S_OK;
        return Report<IArea>(store_.PointCount() == 0 ? kEmptyGeometry : kDegenerate);
    });
}

// IPolygon5

HRESULT PolyBase::FillsEnvelope(VARIANT_BOOL* fillsEnvelope) {
    if (!fillsEnvelope) return E_POINTER;
    *fillsEnvelope = VARIANT_FALSE;
    return AtBoundary([&] {
        if (!store_.IsMarkedSimple()) return Report<IPolygon>(kNotSimple);
        const ToleranceScope tolerances(This(), 0, Enclosing::Replace);
        const double area = store_.MeasuredArea().area;
        const double gap = std::abs(area - Area(store_.Extent()));
        return Answer(fillsEnvelope, 0.5 * std::sqrt(area) * tolerances.xy >= gap);
    });
}

}  // namespace ZEPH

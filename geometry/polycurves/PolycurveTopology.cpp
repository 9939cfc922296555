// Simplicity of polylines and polygons, and what can be made of one of them; overlays with others are the common
// operator bodies'.

#include "geometry/polycurves/PolycurveTopology.h"

#include <cmath>

#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/RingGaps.h"
#include "geometry/polycurves/ViewOf.h"
#include "geometry/polycurves/editing/HullCandidates.h"
#include "math/base/ConvexHull.h"
#include "math/polycurves/ClipLines.h"
#include "spatialref/precision/Precision.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Containers.h"

namespace ZEPH {

// Simplicity

// Where nobody has looked yet, whatever files have said, this does. The mark stays, as operations ask for it.
HRESULT PolyBase::IsSimpleEx(NonSimpleReason* reason, VARIANT_BOOL* isSimple) {
    if (!isSimple) return E_POINTER;
    if (reason) *reason = NonSimpleReason::None;
    return AtBoundary([&] {
        if (store_.GetSimplicity() >= Simplicity::Seen) return Answer(isSimple, true);
        if (store_.fault == NonSimpleReason::None) {
            store_.fault =
                store_.HasGaps() ? NonSimpleReason::Gap : operators::FindNonSimpleReason(View(), Reference());
            const bool isOfChains = store_.GetSimplicity() == Simplicity::OfChains;
            if (store_.fault == NonSimpleReason::None) {
                store_.PutSimplicity(isOfChains ? Simplicity::Known : Simplicity::Seen);
            }
        }
        if (reason) *reason = store_.fault;
        return Answer(isSimple, store_.fault == NonSimpleReason::None);
    });
}

// What an edit has made of all values, in new parts. The awareness stays.
static void TakeOver(PolyBase& polycurve, PolycurveData data, Simplicity simplicity) {
    const uint32_t awareness = polycurve.Awareness();
    data.PutAttributes(data.attributes | awareness);
    polycurve.Parts().Assign(std::move(data));
    polycurve.Parts().PutAwareness(awareness);
    polycurve.Parts().PutSimplicity(simplicity);
}

// On failure it stays as it was.
static void SimplifyPlanar(PolyBase& polycurve) {
    PartStore& parts = polycurve.Parts();
    if (parts.PartCount() > 0 && polycurve.View().IsEmpty()) {
        return polycurve.Become({.attributes = polycurve.Awareness(), .areas = polycurve.View().areas},
                                Simplicity::Known);
    }
    if (parts.GetSimplicity() >= Simplicity::Seen) {
        parts.JoinSegments();
        return parts.PutSimplicity(Simplicity::Known);
    }
    PolycurveData joined;
    PolycurveView view = parts.ViewOfAll();
    if (view.areas && parts.HasGaps()) {
        // Segments of a ring may have been drawn one by one, whichever way they run.
        joined = WholeRings(polycurve);
        view = joined.View();
    }
    std::optional<PolycurveData> simple = operators::SimpleFormOf(view, polycurve.Reference());
    if (!simple && !joined.IsEmpty()) simple = std::move(joined);
    if (simple) return TakeOver(polycurve, std::move(*simple), Simplicity::Known);
    parts.MakeRunsParts();
    parts.JoinSegments();
    parts.PutSimplicity(Simplicity::Known);
}

namespace {

struct SimpleCopy final : PartStore::Companion {
    explicit SimpleCopy(ComPtr<PolyBase> polycurve) : polycurve(std::move(polycurve)) {}
    const ComPtr<PolyBase> polycurve;
};

}  // namespace

// The polycurve itself does not count as known to be simple after this: that would change what is made of it later.
PolyBase& PolyBase::AsSimple() {
    if (store_.GetSimplicity() >= Simplicity::Seen) return *this;
    std::unique_ptr<const PartStore::Companion>& simple = store_.Simple();
    if (!simple) {
        ComPtr<IClone> clone;
        Check(Clone(clone.Receive()));
        ComPtr<PolyBase> copy(OwnPolycurve(clone.Get()));
        SimplifyPlanar(*copy);
        simple = std::make_unique<const SimpleCopy>(std::move(copy));
    }
    return *static_cast<const SimpleCopy&>(*simple).polycurve;
}

HRESULT PolyBase::Simplify() {
    return isPolygon_ ? Done([&] { SimplifyPlanar(*this); }) : PolyBase::SimplifyEx(!(Awareness() & kVertexM));
}

// Lines with measures are routes, which may cross themselves and run back.
HRESULT PolyBase::SimplifyEx(VARIANT_BOOL planar) {
    return planar ? Done([&] { SimplifyPlanar(*this); }) : SimplifyNonPlanar();
}

// IPolygon, IPolygon3. Rings keep their start where the simple form has a vertex there.

static void TurnToStarts(PolycurveData& rings, std::span<const WKSPoint> sortedStarts) {
    const PolycurveView view = rings.View();
    PolycurveData turned{.attributes = rings.attributes, .areas = true};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const size_t first = view.PartStart(part), count = view.SegmentCountOfPart(part);
        if (count == 0) continue;
        const auto isStart = [&](const WKSPoint& p) {
            return std::ranges::binary_search(sortedStarts, p, LexicographicLess);
        };
        const std::span<const WKSPoint> ring = view.points.subspan(first, count);
        const auto start = static_cast<size_t>(std::ranges::find_if(ring, isStart) - ring.begin()) % count;
        if (start == 0) {  // the last vertex may have another measure than the first
            turned.AppendParts(view, part, part + 1);
            continue;
        }
        turned.StartPart();
        for (size_t i = 0; i <= count; ++i) {
            const size_t vertex = first + (start + i) % count;
            if (const CurveRecord* const curve = i < count ? view.CurveAt(vertex) : nullptr) {
                turned.curves.push_back(*curve);
                turned.curves.back().start = static_cast<int32_t>(turned.points.size());
            }
            turned.Add(view.points[vertex], view.AttributesAt(vertex));
        }
    }
    rings = std::move(turned);
}

HRESULT PolyBase::SimplifyEx(VARIANT_BOOL preserveFromPoints, VARIANT_BOOL) {
    return Done([&] {
        if (!preserveFromPoints || store_.GetSimplicity() >= Simplicity::Seen) return SimplifyPlanar(*this);
        std::vector<WKSPoint> starts;
        const PolycurveView& view = View();
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (view.PartStart(part) < view.PartEnd(part)) starts.push_back(view.points[view.PartStart(part)]);
        }
        std::ranges::sort(starts, LexicographicLess);
        SimplifyPlanar(*this);
        PolycurveData turned = CopyOf(store_.ViewOfAll());
        TurnToStarts(turned, starts);
        TakeOver(*this, std::move(turned), Simplicity::Known);
    });
}
HRESULT PolyBase::SimplifyPreserveFromTo() { return SimplifyEx(VARIANT_TRUE, VARIANT_TRUE); }
HRESULT PolyBase::SimplifyPlain() { return SimplifyEx(VARIANT_FALSE, VARIANT_FALSE); }

HRESULT PolyBase::SimplifyWithZ() {
    if (Awareness() & kVertexZ) {
        if (const HRESULT filled = CalculateNonSimpleZs(); Failed(filled)) return filled;
    }
    return isPolygon_ ? SimplifyPreserveFromTo() : SimplifyNonPlanarKeepParts();
}

// Buffers

namespace {

// A polygon that is not known to be simple is buffered as a simple copy.
class SimpleView {
public:
    explicit SimpleView(PolyBase& polycurve) : view_(WithoutGaps(polycurve).View()) {
        VARIANT_BOOL isSimple = VARIANT_FALSE;
        if (!polycurve.IsPolygon() || polycurve.IsSimpleEx(nullptr, &isSimple) == S_OK) return;
        simple_ = operators::SimpleFormOf(view_, polycurve.Reference());
        if (simple_) view_ = simple_->View();
    }
    const PolycurveView& Get() const { return view_; }

private:
    PolycurveView view_;
    std::optional<PolycurveData> simple_;
};

}  // namespace

void operators::ClipToDomainOf(PolyBase& buffer, const WKSEnvelope& source) {
    const Grid grid = PrecisionOf(buffer.Reference()).grid;
    if (grid.HasXY() && Contains(grid.XYDomain(), source)) Check(buffer.ClipToDomain());
}

HRESULT PolyBase::Buffer(double distance, IGeometry** buffer) {
    return GiveMade(buffer, [&] {
        const SimpleView simple(*this);
        PolycurveData around{.areas = true};
        if (!simple.Get().IsEmpty()) around = operators::BufferOf(simple.Get(), distance, Reference());
        const auto polygon = NewPolycurve(std::move(around), Reference(), Simplicity::Known);
        operators::ClipToDomainOf(*polygon, Extent());
        return ComPtr<IGeometry>(polygon->This());
    });
}

HRESULT PolyBase::BufferMany(int32_t count, const double* distances, IEnumGeometry** buffers) {
    if (!buffers || (count > 0 && !distances)) return E_POINTER;
    *buffers = nullptr;
    return GiveMade(buffers, [&] {
        if (!store_.IsMarkedSimple()) throw FailedCall{Report<ITopologicalOperator>(kNotSimple)};
        const auto bag = NewGeometry(CLSID_GeometryBag, Reference());
        const auto members = RequiredInterface<IGeometryCollection>(bag);
        for (int32_t i = 0; i < count; ++i) {
            ComPtr<IGeometry> buffer;
            Check(Buffer(distances[i], buffer.Receive()));
            Check(members->AddGeometry(buffer.Get(), nullptr, nullptr));
        }
        return RequiredInterface<IEnumGeometry>(bag);
    });
}

// Hull and boundary

static PolycurveData Pick(const PolycurveView& view, std::span<const int32_t> vertices, bool areas) {
    PolycurveData picked{.attributes = view.Attributes(), .areas = areas};
    picked.StartPart();
    for (int32_t i : vertices) {
        picked.Add(view.points[static_cast<size_t>(i)], view.AttributesAt(static_cast<size_t>(i)));
    }
    return picked;
}

// A polygon, the line between the ends of a row of points, or the point at which all lie.
HRESULT PolyBase::ConvexHull(IGeometry** hull) {
    if (!hull) return E_POINTER;
    *hull = nullptr;
    if (store_.PointCount() == 0) return GEOMETRY_S_EMPTY;
    return GiveMade(hull, [&]() -> ComPtr<IGeometry> {
        const ToleranceScope tolerances(This(), 0, Enclosing::Replace);
        PolycurveData lines;
        PolycurveView view = View();
        if (view.HasCurves()) {
            // With the whole tolerance, rounding alone could leave a curve outside of its hull.
            lines = CandidatesForHull(view, tolerances.xy / 2, tolerances);
            view = lines.View();
        }
        std::vector<WKSPoint> positions(view.points.begin(), view.points.end());
        std::vector<int32_t> order(positions.size());
        const size_t corners = ZEPH::ConvexHull(positions, order, std::sqrt(8) * tolerances.xy);
        if (corners == 0) throw FailedCall{Report<ITopologicalOperator>(kEmptyGeometry)};
        if (corners == 1) {
            const auto vertex = static_cast<size_t>(order[0]);
            const auto point = Create<Point>(view.points[vertex], view.AttributesAt(vertex), Reference());
            return ComPtr<IGeometry>(point->This());
        }
        order.resize(corners);
        if (corners > 2) order.push_back(order[0]);
        const auto outline = NewPolycurve(Pick(view, order, corners > 2), Reference(), Simplicity::Known);
        return ComPtr<IGeometry>(outline->This());
    });
}

// The rings of a polygon as lines; the ends of a polyline, where an odd number of them meet.
HRESULT PolyBase::Boundary(IGeometry** boundary) {
    if (!boundary) return E_POINTER;
    *boundary = nullptr;
    return GiveMade(boundary, [&]() -> ComPtr<IGeometry> {
        if (!isPolygon_ && !store_.IsMarkedSimple()) throw FailedCall{Report<IPolygon>(kNotSimple)};
        const PolycurveView& view = WithoutGaps(*this).View();
        if (isPolygon_) {
            PolycurveData lines = CopyOf(view);
            lines.areas = false;
            return ComPtr<IGeometry>(NewPolycurve(std::move(lines), Reference())->This());
        }
        const auto ends = Create<Multipoint>();
        Check(ends->PutSpatialReference(Reference()));
        Check(ends->PutAttributeAwareness(Awareness()));
        VertexArrays vertices;
        std::vector<VertexRecord> records;
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (view.PartEnd(part) == view.PartStart(part)) continue;
            for (size_t vertex : {view.PartStart(part), view.PartEnd(part) - 1}) {
                const VertexAttributeRecord values = view.AttributesAt(vertex);
                records.push_back({view.points[vertex].x, view.points[vertex].y, values.z, values.m, values.id});
            }
        }
        ends->Points().Assign(VertexArrays(records));
        Check(ends->Simplify());
        return ComPtr<IGeometry>(ends->This());
    });
}

// Clips

// Nothing when all of it lies within the window.
static std::optional<PolycurveData> Clipped(PolyBase& polycurve, const WKSEnvelope& window, double maxSegmentLength,
                                            bool keepsBoundary) {
    const ToleranceScope tolerances(polycurve.This(), polycurve.Awareness());
    const PolycurveView view = WithoutGaps(polycurve).Parts().ViewOfAll();
    const WKSEnvelope& extent = polycurve.Extent();
    const double boundary = view.areas || keepsBoundary ? 0 : std::max(tolerances.xy, 0.0);
    if (Contains(Expanded(window, -boundary), extent)) return std::nullopt;
    if (!Intersects(window, extent)) return PolycurveData{.attributes = view.Attributes(), .areas = view.areas};
    if (!view.areas) return ClipLines(view, window, keepsBoundary, tolerances);
    // A window may be as wide as the spatial reference, and the topology engine would have to compute with its corners.
    const WKSEnvelope near = Intersection(window, Expanded(extent, Width(extent) + Height(extent)));
    return operators::ClippedArea(view, near, maxSegmentLength, polycurve.Reference());
}

static HRESULT ClipInto(PolyBase& polycurve, IEnvelope* envelope, IGeometry* target, double maxSegmentLength = 0,
                        bool keepsBoundary = false) {
    if (!envelope || !target) return E_POINTER;
    if (!SpatialReferencesMatch(polycurve.This(), envelope)) return GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
    return AtBoundary([&]() -> HRESULT {
        constexpr Failure kNoArea{GEOMETRY_E_UNDEFINED, 214};
        const WKSEnvelope window = Normalized(RectOf(envelope));
        const bool hasArea = (window.xMax - window.xMin) * (window.yMax - window.yMin) > 0;
        if (!hasArea) {
            const Failure& failure = IsEmpty(window) ? kEmptyGeometry : kNoArea;
            return PostError(polycurve.kClass, ITopologicalOperator::Id, failure);
        }
        const bool isInPlace = OwnPolycurve(target) == &polycurve;
        std::optional<PolycurveData> clipped = Clipped(polycurve, window, std::fabs(maxSegmentLength), keepsBoundary);
        if (!clipped) return isInPlace ? S_OK : RequiredInterface<IClone>(target)->Assign(&polycurve);
        const auto simplicity = polycurve.IsPolygon() ? PolyBase::Simplicity::Known : PolyBase::Simplicity::Unknown;
        if (isInPlace) {
            TakeOver(polycurve, std::move(*clipped), simplicity);
            return S_OK;
        }
        clipped->PutAttributes(polycurve.Awareness());
        const auto result = NewPolycurve(std::move(*clipped), polycurve.Reference(), simplicity);
        return RequiredInterface<IClone>(target)->Assign(result.Get());
    });
}

HRESULT PolyBase::Clip(IEnvelope* envelope) { return ClipInto(*this, envelope, This()); }
HRESULT PolyBase::ClipDense(IEnvelope* envelope, double maxSegmentLength) {
    return ClipInto(*this, envelope, This(), maxSegmentLength);
}
HRESULT PolyBase::QueryClipped(IEnvelope* envelope, IGeometry* result) { return ClipInto(*this, envelope, result); }
HRESULT PolyBase::QueryClippedDense(IEnvelope* envelope, double maxSegmentLength, IGeometry* result) {
    return ClipInto(*this, envelope, result, maxSegmentLength);
}
HRESULT PolyBase::ClipWithBoundary(IEnvelope* envelope, VARIANT_BOOL keepBoundary) {
    return isPolygon_ ? E_NOTIMPL : ClipInto(*this, envelope, This(), 0, keepBoundary != VARIANT_FALSE);
}

// To what the spatial reference can hold, with a margin.
HRESULT PolyBase::ClipToDomain() {
    static constexpr double kMarginInSteps = 100;
    return AtBoundary([&] {
        const Grid grid = PrecisionOf(Reference()).grid;
        if (!grid.HasXY()) return S_OK;
        const WKSEnvelope domain = Expanded(grid.XYDomain(), -kMarginInSteps / grid.xyScale);
        if (store_.PointCount() == 0 || ZEPH::Contains(domain, Extent())) return S_OK;
        return Clip(Create<Envelope>(domain).Get());
    });
}

// Cuts

HRESULT PolyBase::CutIntoPieces(IPolyline* cutter, IGeometryCollection** pieces) {
    if (!isPolygon_) return E_NOTIMPL;
    if (!cutter || !pieces) return E_POINTER;
    *pieces = nullptr;
    if (!SpatialReferencesMatch(This(), cutter)) return GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
    return AtBoundary([&]() -> HRESULT {
        if (!store_.IsMarkedSimple()) return Report<IPolygon>(kNotSimple);
        const GeometryView lines = ViewOf(*cutter);
        if (lines.SegmentCount() == 0) return Report<IPolygon>(kEmptyGeometry);
        if (ZEPH::Length(lines) == 0) return Report<ITopologicalOperator4>(kNotDivided);
        std::vector<PolycurveData> found = operators::PiecesOf(View(), lines, Reference());
        const auto bag = RequiredInterface<IGeometryCollection>(NewGeometry(CLSID_GeometryBag, Reference()));
        const bool isDivided = found.size() > 1;
        for (PolycurveData& piece : found) {
            piece.PutAttributes(Awareness());
            const auto polygon = NewPolycurve(std::move(piece), Reference(), Simplicity::Known);
            Check(bag->AddGeometry(polygon->This(), nullptr, nullptr));
        }
        *pieces = ComPtr<IGeometryCollection>(bag).Detach();  // also when it has just one
        return isDivided ? S_OK : Report<ITopologicalOperator4>(kNotDivided);
    });
}

// Overlays

// The same points, whatever their vertices and the order of their parts.
HRESULT PolyBase::Equals(IGeometry* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    const bool isItself = Query<IUnknown>(other) == Query<IUnknown>(This());
    *equal = ToVariantBool(isItself);
    if (isItself) return S_OK;
    return AtBoundary([&] {
        if (GeometryTypeOf(*other) != GeometryTypeOf(*This())) return S_FALSE;
        ComPtr<ISpatialReference> reference;
        if (!SpatialReferencesMatch(This(), other, &reference)) return S_OK;
        const ToleranceScope tolerances(This(), other);
        const double reach = std::max(tolerances.xy, 0.0);
        const WKSEnvelope grown = Expanded(Extent(), reach), theirs = ExtentOf(other);
        const bool areBothEmpty = IsEmptyGeometry(*This()) && IsEmptyGeometry(*other);
        if (!areBothEmpty && !(ZEPH::Contains(grown, theirs) && ZEPH::Contains(Expanded(theirs, 2 * reach), grown)))
            return S_FALSE;
        return Answer(equal, areBothEmpty || operators::CoverTheSame(ViewOf(*This()), ViewOf(*other), reference.Get()));
    });
}

// The index over its segments, which belongs to the polycurve.
HRESULT PolyBase::QueryTzShape(void** shape) {
    if (!shape) return E_POINTER;
    *shape = nullptr;
    if (!allowsIndexing_) return E_FAIL;
    return AtBoundary([&] {
        const ToleranceScope tolerances(This());
        *shape = const_cast<SegmentTree*>(&store_.Index().For(View(), tolerances));
        return S_OK;
    });
}

HRESULT PolyBase::ConstructUnionEx(IEnumGeometry* geometries, VARIANT_BOOL leaveCut) {
    return operators::ConstructUnion(leaveCut, This(), geometries);
}
HRESULT PolyBase::IntersectEx(IGeometry* other, VARIANT_BOOL leaveCut, GeometryDimension dimension,
                              IGeometry** result) {
    return operators::Intersect(leaveCut, This(), other, dimension, result);
}
HRESULT PolyBase::UnionEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    return operators::Union(leaveCut, This(), other, result);
}
HRESULT PolyBase::IntersectToBagEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    return operators::IntersectToBag(leaveCut, This(), other, result);
}
HRESULT PolyBase::DifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    return operators::Difference(leaveCut, This(), other, result);
}
HRESULT PolyBase::SymmetricDifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    return operators::SymmetricDifference(leaveCut, This(), other, result);
}

}  // namespace ZEPH

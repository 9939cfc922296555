// Polylines whose parts may cross: every part a single chain of segments, which all run the same way.

#include "geometry/paths/PathBase.h"
#include "geometry/polycurves/PolyBase.h"
#include "math/polycurves/JoinedParts.h"
#include "math/polycurves/LooseSegments.h"
#include "spatialref/precision/Precision.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// Of all that the operation does, two steps of the grid, whatever the caller's tolerance.
static Tolerances ChainTolerances(const Precision& precision, Tolerances tolerances) {
    if (precision.grid.HasXY()) {
        tolerances.xy = precision.MinimumTolerance(Ordinate::XY);
        tolerances.xyInForce = true;
    }
    return tolerances;
}

// The parts as chains. Only segments that callers have brought or held can have come apart.
static PolycurveData ChainsOf(PolyBase& polyline, ChainFault& fault) {
    PartStore& store = polyline.Parts();
    const PolycurveView& view = polyline.View();
    if (!store.HasObjects()) return CopyOf(view);
    PolycurveData chains{.attributes = polyline.Awareness()};
    for (size_t part = 0; part < store.PartCount(); ++part) {
        const auto path = store.PartAt(part);
        SegmentStore& segments = path->Store();
        if (!segments.HasLooseEnds()) {
            if (segments.PointCount() > 0) chains.Append(path->View());
            else chains.StartPart();
            continue;
        }
        std::vector<LooseSegment> loose;
        loose.reserve(segments.SegmentCount());
        for (size_t i = 0; i < segments.SegmentCount(); ++i) {
            loose.push_back({segments.ShapeAt(i), segments.AttributesOfSegment(i)});
        }
        const auto meet = [&](const WKSPoint& a, const WKSPoint& b) { return segments.Meet(a, b); };
        const ChainFault found = AppendChains(chains, std::move(loose), meet);
        if (found != ChainFault::None && (fault == ChainFault::None || found != ChainFault::MissingValue))
            fault = found;
    }
    return chains;
}

// What the grid does not reach is snapped to one that begins at its corner.
static HRESULT SnapXY(PolycurveData& data, Precision precision) {
    Grid& grid = precision.grid;
    if (!grid.HasXY() || !precision.usesGrid) return S_OK;
    if (Succeeded(grid.Snap(data.points, data.zs))) return S_OK;
    const WKSEnvelope extent = EnvelopeOf(data.View());
    grid.x = extent.xMin;
    grid.y = extent.yMin;
    return grid.Snap(data.points, data.zs);
}

static HRESULT MakeChains(PolyBase& polyline, bool keepParts) {
    if (polyline.IsPolygon()) return E_NOTIMPL;
    PartStore& store = polyline.Parts();
    return AtBoundary([&]() -> HRESULT {
        if (store.GetSimplicity() >= Simplicity::OfChains) return S_OK;
        const ToleranceScope scope(polyline.This(), polyline.Awareness());
        const Precision precision = PrecisionOf(polyline.Reference());
        const Tolerances tolerances = ChainTolerances(precision, scope);
        ChainFault fault = ChainFault::None;
        PolycurveData chains = ChainsOf(polyline, fault);
        if (Failed(SnapXY(chains, precision))) return PostError(polyline.kClass, IGeometry::Id, kOutOfBounds);
        if (HasShortSegments(chains.View(), tolerances)) chains = WithoutShortSegments(chains.View(), tolerances);
        if (!keepParts && chains.partStarts.size() > 1) chains = WithPartsJoined(chains.View(), tolerances);
        chains.PutAttributes(polyline.Awareness());
        if (store.HasGaps()) store.Assign(std::move(chains));  // they divide parts
        else store.PutData(std::move(chains), PolycurveChange::Anything);
        store.PutSimplicity(Simplicity::OfChains);
        return S_OK;
    });
}
HRESULT PolyBase::SimplifyNonPlanar() { return MakeChains(*this, false); }
HRESULT PolyBase::SimplifyNonPlanarKeepParts() { return MakeChains(*this, true); }

HRESULT PolyBase::IsSimpleNonPlanar(NonSimpleReason* reason, VARIANT_BOOL* isSimple) {
    if (!reason || !isSimple) return E_POINTER;
    *reason = NonSimpleReason::None;
    *isSimple = VARIANT_FALSE;
    if (isPolygon_) return E_NOTIMPL;
    return AtBoundary([&]() -> HRESULT {
        if (store_.GetSimplicity() >= Simplicity::OfChains) return Answer(isSimple, true);
        const ToleranceScope scope(This(), Awareness());
        const Precision precision = PrecisionOf(reference_.Get());
        const Tolerances tolerances = ChainTolerances(precision, scope);
        if (precision.grid.HasXY() && !ZEPH::Contains(precision.grid.XYDomain(), Extent())) {
            return Report<IGeometry>(kOutOfBounds);
        }
        ChainFault fault = ChainFault::None;
        const PolycurveData chains = ChainsOf(*this, fault);
        if (HasShortSegments(chains.View(), tolerances)) *reason = NonSimpleReason::NoLength;
        else if (fault == ChainFault::AgainstPart) *reason = NonSimpleReason::Gap;
        else if (fault == ChainFault::MissingValue) *reason = NonSimpleReason::MissingValue;
        else if (fault == ChainFault::Gap) *reason = NonSimpleReason::Disconnected;
        return Answer(isSimple, *reason == NonSimpleReason::None);
    });
}

}  // namespace ZEPH

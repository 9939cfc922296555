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
    // Without an XY grid the caller's tolerances pass through as they are. With one, the XY
    // tolerance is replaced by the grid's minimum and marked as in force, so the later steps
    // compare against the same value.
    if (precision.grid.HasXY()) {
        tolerances.xy = precision.MinimumTolerance(Ordinate::XY);
        tolerances.xyInForce = true;
    }
    return tolerances;
}

// The parts as chains, with all values.
struct Chains {
    PolycurveData data;
    uint8_t hidden;
    ChainFault fault = ChainFault::None;

    PolycurveView View() const {
        PolycurveView view = data.View();
        view.hidden = hidden;
        return view;
    }
};

// Only segments that callers have brought or held can have come apart.
static Chains ChainsOf(PolyBase& polyline) {
    // Builds separate data from the stored parts and notes the worst fault met on the way. A store
    // without segment objects is copied whole, with no fault. Otherwise each path is taken by
    // itself: one without loose ends is appended as it stands, and only the others are taken apart
    // into segments and chained anew.
    PartStore& store = polyline.Parts();
    const PolycurveView view = store.ViewOfAll();
    if (!store.HasObjects()) return {CopyOf(view), view.hidden};
    Chains chains{{.attributes = view.Attributes()}, view.hidden};
    for (size_t part = 0; part < store.PartCount(); ++part) {
        const auto path = store.PartAt(part);
        SegmentStore& segments = path->Store();
        if (!segments.HasLooseEnds()) {
            // An empty path still starts a part of its own, so it is not lost from the result.
            if (segments.PointCount() > 0) chains.data.Append(path->ViewOfAll());
            else chains.data.StartPart();
            continue;
        }
        std::vector<LooseSegment> loose;
        loose.reserve(segments.SegmentCount());
        for (size_t i = 0; i < segments.SegmentCount(); ++i) {
            loose.push_back({segments.ShapeAt(i), segments.AttributesOfSegment(i)});
        }
        // Whether two ends meet is left to the path's own store, not to the tolerances of the
        // operation.
        const auto meet = [&](const WKSPoint& a, const WKSPoint& b) { return segments.Meet(a, b); };
        const ChainFault found = AppendChains(chains.data, std::move(loose), meet);
        // One fault stands for all parts. A missing value is noted only while there is no other
        // fault, whereas any other kind replaces what was found before: missing value, gap,
        // missing value in three parts gives a gap.
        if (found != ChainFault::None && (chains.fault == ChainFault::None || found != ChainFault::MissingValue))
            chains.fault = found;
    }
    return chains;
}

// What the grid does not reach is snapped to one that begins at its corner.
static HRESULT SnapXY(Chains& chains, Precision precision) {
    // The precision is passed by value, so moving the grid's corner below changes neither the
    // caller's copy nor the spatial reference. Hidden heights are held back by passing an empty
    // span.
    Grid& grid = precision.grid;
    if (!grid.HasXY() || !precision.usesGrid) return S_OK;
    const std::span<double> heights = chains.hidden & kVertexZ ? std::span<double>() : chains.data.zs;
    if (Succeeded(grid.Snap(chains.data.points, heights))) return S_OK;
    // The second try keeps the grid but puts its origin at the lower left of the data. Only if
    // that fails too does the caller see an error.
    const WKSEnvelope extent = EnvelopeOf(chains.View());
    grid.x = extent.xMin;
    grid.y = extent.yMin;
    return grid.Snap(chains.data.points, heights);
}

// Whether there is nothing to be done. That nothing crosses does not tell it.
static bool IsOfChains(PartStore& store) {
    const Simplicity simplicity = store.GetSimplicity();
    return simplicity == Simplicity::OfChains || simplicity == Simplicity::Known;
}

// The order matters. Snapping can pull the ends of a segment together, so short segments are
// looked for after it, and parts are joined only once those are gone. Until the store is written,
// all work is on separate data, so a polyline that is out of bounds keeps its points.
static HRESULT MakeChains(PolyBase& polyline, bool keepParts) {
    if (polyline.IsPolygon()) return E_NOTIMPL;
    PartStore& store = polyline.Parts();
    return AtBoundary([&]() -> HRESULT {
        if (IsOfChains(store)) return S_OK;
        const ToleranceScope scope(polyline.This(), polyline.Awareness());
        const Precision precision = PrecisionOf(polyline.Reference());
        const Tolerances tolerances = ChainTolerances(precision, scope);
        Chains chains = ChainsOf(polyline);
        if (Failed(SnapXY(chains, precision))) return PostError(polyline.kClass, IGeometry::Id, kOutOfBounds);
        if (HasShortSegments(chains.View(), tolerances)) chains.data = WithoutShortSegments(chains.View(), tolerances);
        if (!keepParts && chains.data.partStarts.size() > 1) chains.data = WithPartsJoined(chains.View(), tolerances);
        store.MakeRunsParts();
        store.PutData(std::move(chains.data), PolycurveChange::Anything);
        // The state is put after the data that it describes, and lets the next call return at
        // once.
        store.PutSimplicity(Simplicity::OfChains);
        return S_OK;
    });
}
HRESULT PolyBase::SimplifyNonPlanar() { return MakeChains(*this, false); }
HRESULT PolyBase::SimplifyNonPlanarKeepParts() { return MakeChains(*this, true); }

// Only tells, and stores nothing. Both answers are set before any work, so a failure leaves no
// reason and a false result.
HRESULT PolyBase::IsSimpleNonPlanar(NonSimpleReason* reason, VARIANT_BOOL* isSimple) {
    if (!reason || !isSimple) return E_POINTER;
    *reason = NonSimpleReason::None;
    *isSimple = VARIANT_FALSE;
    if (isPolygon_) return E_NOTIMPL;
    return AtBoundary([&]() -> HRESULT {
        if (IsOfChains(store_)) return Answer(isSimple, true);
        const ToleranceScope scope(This(), Awareness());
        const Precision precision = PrecisionOf(Reference());
        const Tolerances tolerances = ChainTolerances(precision, scope);
        // Nothing is snapped here; the extent is held against the grid's domain instead, and
        // lengths are measured on the points as they are.
        if (precision.grid.HasXY() && !ZEPH::Contains(precision.grid.XYDomain(), Extent())) {
            return Report<IGeometry>(kOutOfBounds);
        }
        const Chains chains = ChainsOf(*this);
        // A short segment is told before any fault of the chains, since just one reason can be
        // given.
        if (HasShortSegments(chains.View(), tolerances)) *reason = NonSimpleReason::NoLength;
        else if (chains.fault == ChainFault::AgainstPart) *reason = NonSimpleReason::Gap;
        else if (chains.fault == ChainFault::MissingValue) *reason = NonSimpleReason::MissingValue;
        else if (chains.fault == ChainFault::Gap) *reason = NonSimpleReason::Disconnected;
        return Answer(isSimple, *reason == NonSimpleReason::None);
    });
}

}  // namespace ZEPH

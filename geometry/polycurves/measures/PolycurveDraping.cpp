// Heights that a polyline or polygon takes from a surface.

#include "geometry/base/SurfaceHeights.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "geometry/polycurves/editing/PolycurveEditing.h"
#include "math/search/TreeSlot.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"

namespace ZEPH {

// The stretches of a line that lie on an area. An overlay would keep one of two passes where the line runs back on itself.
static PolycurveData StretchesOn(const PolycurveView& area, const PolycurveView& line, ISpatialReference* reference,
                                 const Tolerances& tolerances) {
    std::vector<SplitRequest> crossings;
    for (const auto& intersection : operators::IntersectionsAlong(line, area, reference)) {
        crossings.push_back(intersection.onPath);
    }
    PolycurveData split = CopyOf(line);
    const double tolerance = std::max(tolerances.XYInForceOr(0), 0.0);
    std::vector<size_t> cuts;
    for (const SplitResult& cut : SplitAt(split, std::move(crossings), false, tolerance, tolerances)) {
        cuts.push_back(static_cast<size_t>(split.partStarts[cut.part]) + cut.vertex);
    }
    std::ranges::sort(cuts);

    const PolycurveView whole = split.View();
    PolycurveData stretches{.attributes = split.attributes};
    TreeSlot index;
    for (size_t part = 0; part < whole.PartCount(); ++part) {
        if (whole.SegmentCountOfPart(part) == 0) continue;
        const size_t first = whole.PartStart(part), last = whole.PartEnd(part) - 1;
        size_t start = first;  // of the stretch that goes on
        for (size_t from = first, to = first; from < last; from = to) {
            const auto cut = std::ranges::upper_bound(cuts, from);
            to = cut == cuts.end() ? last : std::min(*cut, last);
            const PolySegment middle = SegmentAt(whole, part, (from + to) / 2 - first);
            const WKSPoint inside = VisitCore(middle, tolerances, [](const auto& core) { return core.PointAt(0.5); });
            const bool isOn = index.Locate(area, inside, tolerances) != Location::Exterior;
            const size_t end = isOn ? to : from;
            if (start < end && (!isOn || to == last)) stretches.Append(RunOf(whole, start, end + 1).View());
            if (!isOn) start = to;
        }
    }
    return stretches;
}

// Only what lies on the surface stays.
HRESULT PolyBase::InterpolateZsFromSurface(ISurface* surface) {
    if (!surface) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IZ>(kNotZAware);
    return Done([&] {
        ComPtr<IGeometry> domain, covered;
        Check(surface->GetDomain(domain.Receive()));
        if (!domain) throw FailedCall{E_POINTER};
        if (!SpatialReferencesMatch(This(), domain.Get())) throw FailedCall{Report<IZ>(kDifferentSpatialReferences)};
        PolycurveData data;
        if (isPolygon_) {
            Check(Intersect(domain.Get(), GeometryDimension::Areas, covered.Receive()));
            data = CopyOf(ViewOf(*covered));
        } else {
            data = StretchesOn(ViewOf(*domain), View(), Reference(), ToleranceScope(This(), Awareness()));
        }
        data.PutAttributes(Awareness());

        data.zs = HeightsOn(surface, Reference(), data.points);
        Become(std::move(data), isPolygon_ ? Simplicity::Known : Simplicity::Unknown);
        VARIANT_BOOL isSimple;
        Check(IsSimple(&isSimple));  // and remembers it
    });
}

}  // namespace ZEPH

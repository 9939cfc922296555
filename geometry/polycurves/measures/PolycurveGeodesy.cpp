// More vertices along the globe, so that the lines between them follow a geodetic curve.

#include "geometry/polycurves/PolyBase.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

static constexpr Failure kNotGeographic = InvalidArgument(339);

HRESULT PolyBase::DensifyGeodeticByLength(double maxSegmentLength) {
    return DensifyGeodetic(GeodeticType::Geodesic, nullptr, GeodeticDensifyMethod::Length, maxSegmentLength);
}

static PolycurveData DensifiedOnGlobe(const PolycurveView& view, const GeodeticFrame& frame, GeodeticType type,
                                      GeodeticDensifyMethod method, double limit, const Tolerances& tolerances) {
    const auto curve = static_cast<projection::CurveType>(type);
    PolycurveData dense{.attributes = view.Attributes(), .areas = view.areas};
    std::vector<GeodeticVertex> line;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        dense.StartPart();
        double lastX = kNoValue;
        for (const PolySegment& segment : Segments(view, part, part + 1)) {
            line.clear();
            if (method == GeodeticDensifyMethod::Length) {
                ZEPH::DensifyGeodetic(frame, segment.from, segment.to, curve, limit, lastX, line);
            } else {
                DensifyGeodeticByDeviation(frame, segment.from, segment.to, curve, limit, lastX, line);
            }
            // The next segment starts where this one ends.
            const size_t count = line.size() - (segment.isLast || line.size() < 2 ? 0 : 1);
            const SegmentAttributeBlock ends = AttributesOf(view, segment);
            for (size_t i = 0; i < count; ++i) {
                dense.Add(line[i].point, Interpolate(ends, line[i].ratio, view.Attributes(), tolerances));
            }
        }
    }
    return dense;
}

// A projected polycurve goes by its geographic system, and back.
HRESULT PolyBase::DensifyGeodetic(GeodeticType type, ILinearUnit* unit, GeodeticDensifyMethod method, double limit) {
    if (method == GeodeticDensifyMethod::Angle) return E_INVALIDARG;
    const ComPtr<ISpatialReference> own = reference_;
    const bool isProjected = Query<IProjectedCoordinateSystem>(own) != nullptr;
    if (!isProjected && !Query<IGeographicCoordinateSystem>(own)) return Report<IPolycurve4>(kNotGeographic);
    return AtBoundary([&]() -> HRESULT {
        double metersPerUnit = 1;
        if (unit) Check(unit->GetMetersPerUnit(&metersPerUnit));
        constexpr double kUsualStep = 50000;
        const bool isByLength = method == GeodeticDensifyMethod::Length;
        const double meters = limit > 0 ? limit * metersPerUnit : isByLength ? kUsualStep : 0;
        if (isProjected) Check(Project(GeographicSystemOf(own.Get()).Get()));
        isEditForm_ = true;
        const GeodeticFrame frame = GeodeticFrame::Of(reference_.Get());
        const ToleranceScope tolerances(This(), Awareness());
        store_.PutData(DensifiedOnGlobe(View(), frame, type, method, meters, tolerances), PolycurveChange::Anything);
        return isProjected ? Project(own.Get()) : S_OK;
    });
}

}  // namespace ZEPH

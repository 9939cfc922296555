#include "geometry/SegmentProjection.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "operators/PointProjection.h"
#include "platform/com/PlainObject.h"
#include "platform/foundation/Points.h"
#include "spatialref/Comparison.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

namespace {

constexpr HRESULT kHasNoPlace = GEOMETRY_E_EMPTY;

// A projection in the form in which segments are transformed.
class WayOfSegments final : public PlainObject<WayOfSegments, ITransformation> {
public:
    WayOfSegments(ISpatialReference* from, ISpatialReference* to) : projection_(from, to) {
        const auto globe = Query<IGeographicCoordinateSystem>(to);
        double smallAngle;
        if (globe) Check(globe->GetUnitExtents(&halfCircle_, &smallAngle));
    }

    HRESULT TransformCoordinates(TransformDirection, int32_t count, const double* in, double* out) override {
        return AtBoundary([&] {
            const auto* const places = reinterpret_cast<const WKSPoint*>(in);
            std::vector<WKSPoint> images(places, places + count);
            if (projection_.Run(images) < images.size()) return kHasNoPlace;
            for (size_t i = 1; i < images.size(); ++i) images[i].x += TurnTowards(places[0], images[0], places[i], images[i]);
            std::ranges::copy(images, reinterpret_cast<WKSPoint*>(out));
            return S_OK;
        });
    }
    HRESULT TransformToDevicePoints(TransformDirection, int32_t, const double*, int32_t*) override { return E_NOTIMPL; }

private:
    // From a map to the globe, a segment can come out torn: one end in the east and one in the west. Whether it runs
    // through the middle of the map or round the back shows on the way.
    double TurnTowards(const WKSPoint& from, const WKSPoint& fromImage, const WKSPoint& to, const WKSPoint& toImage) const {
        constexpr int kSteps = 32;
        constexpr double kSuspicious = 100. / 180;
        const double turn = 2 * halfCircle_, difference = toImage.x - fromImage.x;
        if (!(turn > 0) || !(std::abs(difference) > kSuspicious * halfCircle_)) return 0;
        double way = 0, before = fromImage.x;
        for (int i = 1; i <= kSteps; ++i) {
            WKSPoint place = from + (double(i) / kSteps) * (to - from);
            if (i == kSteps) place = toImage;
            else if (!projection_.Run({&place, 1})) continue;     // a gap in the map
            way += std::remainder(place.x - before, turn);
            before = place.x;
        }
        return turn * std::round((way - difference) / turn);
    }

    PointProjection projection_;
    double halfCircle_ = 0;             // of a geographic target
};

}  // namespace

bool ChangesCoordinates(ISpatialReference* from, ISpatialReference* to) {
    return from && to && !Query<IUnknownCoordinateSystem>(from) && !Query<IUnknownCoordinateSystem>(to) &&
           !SpatialReferencesEqual(from, to, kLongitudeRange);
}

HRESULT ProjectSegment(ITransform2D& segment, ISpatialReference* from, ISpatialReference* to) {
    return AtBoundary([&] {
        const auto way = ComPtr<WayOfSegments>::Adopt(new WayOfSegments(from, to));
        const HRESULT result = segment.Transform(TransformDirection::Forward, way.Get());
        return result == kHasNoPlace ? S_FALSE : result;
    });
}

}  // namespace ZEPH

#include "geometry/segments/SegmentProjection.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "spatialref/projecting/PointProjection.h"
#include "platform/com/PlainObject.h"
#include "math/base/Points.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

namespace {

constexpr HRESULT kHasNoPosition = GEOMETRY_E_EMPTY;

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
            const auto* const positions = reinterpret_cast<const WKSPoint*>(in);
            std::vector<WKSPoint> images(positions, positions + count);
            if (projection_.Run(images) < images.size()) return kHasNoPosition;
            for (size_t i = 1; i < images.size(); ++i) {
                images[i].x += TurnsBetween(positions[0], positions[i], images[0].x, images[i].x);
            }
            std::ranges::copy(images, reinterpret_cast<WKSPoint*>(out));
            return S_OK;
        });
    }
    // No map is a screen.
    HRESULT TransformToDevicePoints(TransformDirection, int32_t, const double*, int32_t*) override { return E_FAIL; }

private:
    // From a map to the globe, a segment can come out torn: one end in the east and one in the west. Whether it runs
    // through the middle of the map or round the back shows on the way. Answers the whole turns that the end lacks.
    double TurnsBetween(const WKSPoint& from, const WKSPoint& to, double fromLongitude, double toLongitude) const {
        constexpr int kSteps = 32;
        constexpr double kSuspicious = 100. / 180;
        const double turn = 2 * halfCircle_;
        if (!(turn > 0) || !(std::abs(toLongitude - fromLongitude) > kSuspicious * halfCircle_)) return 0;
        double reached = fromLongitude;
        for (int i = 1; i < kSteps; ++i) {
            WKSPoint position = from + (static_cast<double>(i) / kSteps) * (to - from);
            const bool isOnMap = projection_.Run({&position, 1}) == 1;
            if (isOnMap) reached += std::remainder(position.x - reached, turn);
        }
        return turn * std::round((reached - toLongitude) / turn);
    }

    PointProjection projection_;
    double halfCircle_ = 0;  // of a geographic target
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
        return result == kHasNoPosition ? S_FALSE : result;
    });
}

void ProjectHeights(const WKSPoint (&ends)[2], double (&heights)[2], ISpatialReference* from, ISpatialReference* to) {
    if (!from || !to || !ConvertsHeights(from, to)) return;
    WKSPoint positions[] = {ends[0], ends[1]};
    ProjectPositions(*from, *to, {}, positions, heights);
}

}  // namespace ZEPH

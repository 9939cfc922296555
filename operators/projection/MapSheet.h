// What projections of whole geometries ask of a map: what it shows, where it is torn, and the way back to the globe. All in
// the units of its system.

#pragma once

#include <cmath>
#include <vector>

#include "math/base/Envelopes.h"
#include "projection/definitions/Definitions.h"
#include "spatialref/projecting/PointProjectionLimits.h"
#include "spatialref/systems/GeodeticFrame.h"

namespace ZEPH::operators {

// Longitudes and latitudes of a geographic system.
struct GlobeAngles {
    double half;  // half a turn
    double gap;   // below this, two are the same

    explicit GlobeAngles(const projection::GeogCS& system);

    double FromRadians(double radians) const;  // whole degrees come out whole, as poles and the edges of maps must
    double Pole() const { return half / 2; }
    bool IsAtPole(double latitude) const { return std::abs(latitude) >= Pole() - gap; }
};

inline bool IsRectangle(const projection::Horizon& horizon) {
    return !horizon.records.empty() && horizon.records[0].kind == projection::HorizonKind::Rectangle;
}

class MapSheet {
public:
    explicit MapSheet(std::shared_ptr<const projection::ProjCS> system);  // throws FailedCall when it has no shape

    const projection::ProjCS& System() const { return *system_; }
    const projection::MapShape& Shape() const { return *facts_->shape; }
    const GlobeAngles& Angles() const { return angles_; }
    double CentralLongitude() const { return angles_.FromRadians(Shape().centralLongitude); }

    WKSEnvelope Extent() const;  // of all that the map can hold
    // Of maps whose horizon is one: on the map, and on the globe.
    WKSEnvelope Rectangle() const;
    WKSEnvelope GlobeRectangle() const;
    std::vector<double> Seams() const;  // longitudes at which the map is torn within its horizon

    bool Repeats() const { return Shape().flags & projection::kRepeats; }  // it goes on beside itself
    // Its longitudes run round the pole.
    bool ShowsPoleInside() const {
        return Shape().flags & (projection::kPoleInside | projection::kPoleInside << projection::kSouthShift);
    }
    // Neighbours on the globe can lie at opposite edges of the map.
    bool IsTorn() const { return IsRectangle(Shape().geographic) && !Repeats() && !ShowsPoleInside(); }
    // Round a point, and all but the close surroundings of the point opposite, which its rim then draws out.
    bool ShowsNearlyAllRound() const {
        constexpr double kNearlyHalfTurn = 3.1;
        return !IsRectangle(Shape().geographic) || (ShowsPoleInside() && Height(GlobeExtent()) > kNearlyHalfTurn);
    }
    // Of maps round a point, on the globe.
    WKSPoint Centre() const;
    WKSPoint OppositeCentre() const;
    // A line on it can cross the antimeridian, or run round a pole.
    bool MeetsItsFarSide() const { return !IsTorn() && !Repeats(); }
    // How far a torn map ends before its antimeridian and its other seams, so that each vertex has a side to lie on.
    double SeamGap() const;
    // Vertices at an edge go onto the seam itself, where those of the other side lie too. Answers whether there are any at
    // a seam within the map.
    bool PutOntoSeams(std::span<WKSPoint> onGlobe) const;
    bool IsMirrored() const { return facts_->isMirrored; }  // a few grids count westwards, and turn every ring round

    bool ShowsAsPole(const WKSPoint& onGlobe) const;  // a pole that is a point on the map
    // From the Earth's centre, with Greenwich on the first axis: the same for all maps. Its length is 1.
    WKSPointZ DirectionOf(const WKSPoint& onGlobe) const;

    const WKSEnvelope& GlobeExtent() const { return facts_->globeExtent; }  // in radians
    const GlobePart& Globe() const { return facts_->globe; }                // with a little room about its rim

    // In place, and as projection::Inverse but for maps that repeat: there longitudes go on too.
    size_t ToGlobe(std::span<WKSPoint> points) const;

private:
    // Small polygons come by the thousand, and these take as long to find as one takes to project.
    struct Facts {
        std::shared_ptr<const projection::MapShape> shape;
        WKSEnvelope globeExtent;
        GlobePart globe;
        bool isMirrored;
    };
    static std::shared_ptr<const Facts> FactsOf(const projection::ProjCS& system);

    std::shared_ptr<const projection::ProjCS> system_;
    std::shared_ptr<const Facts> facts_;
    GlobeAngles angles_;
};

}  // namespace ZEPH::operators

// The shape of a map: which part of the world it shows, what becomes of the poles, and where it is torn.

#pragma once

#include <optional>
#include <vector>

#include "projection/base/Projector.h"

namespace ZEPH::projection {

enum class HorizonKind : int32_t {
    Rectangle,  // two points, lower left and upper right
    Ring,       // clockwise, the first point repeated at the end
    Seam,       // two points: a line inside the horizon along which the map is torn
};

struct HorizonRecord {
    HorizonKind kind;
    std::vector<WKSPoint> points;
};

struct Horizon {
    // Whether the rings surround what the map shows. A ring around what it cannot show also stands a
    // whole turn to the west and to the east.
    bool surrounds = true;
    std::vector<HorizonRecord> records;  // rectangle or ring first, then the seams
};

// The flags word: for each pole how the map shows it and what it looks like, then properties.
enum MapFlags : uint32_t {
    kPoleOnRim = 1,
    kPoleInside = 2,  // the longitudes wind round it
    kPolePoint = 1 << 2,
    kPoleLine = 2 << 2,
    kPoleAtInfinity = 3 << 2,
    kSouthShift = 4,  // the same for the south pole

    kRepeats = 0x100,  // beyond half a turn from the centre the map goes on beside itself
    kWholeWorld = 0x400,
    kStraightMeridian = 0x1000,  // the central meridian is an upright line
};

struct MapShape {
    double centralLongitude;  // radians
    uint32_t flags;
    Horizon geographic;  // radians
    Horizon projected;   // metres: the image of the other
    // In metres. No coordinate that Forward gives for the horizon lies outside, and for a map that
    // repeats none within three half turns from its centre.
    WKSEnvelope extent;
};

double CentralLongitude(int method, const ParameterValues&);

// Of the map that MakeProjector made from the same constants. None when they leave no room for one.
std::optional<MapShape> ShapeOf(int method, const ParameterValues&, const Ellipsoid&, const Projector&);

}  // namespace ZEPH::projection

// The shortest distance on an ellipsoid from a point or a segment to a segment. Points are longitudes and latitudes in
// radians. A segment is the curve of its type between its ends; the way between the nearest points has its own type.

#pragma once

#include "projection/geodesy/Geodesics.h"

namespace ZEPH {

struct GeodeticSegment {
    WKSPoint from, to;
    projection::CurveType type;
};

struct NearestPoint {
    double distance;
    WKSPoint point;
};
NearestPoint NearestOnSegment(const projection::Ellipsoid& ellipsoid, const WKSPoint& point,
                              const GeodeticSegment& segment, projection::CurveType way);

struct NearestPoints {
    double distance;
    WKSPoint first, second;
};
NearestPoints NearestOnSegments(const projection::Ellipsoid& ellipsoid, const GeodeticSegment& first,
                                const GeodeticSegment& second, projection::CurveType way);

}  // namespace ZEPH

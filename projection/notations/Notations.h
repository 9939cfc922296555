// Points as text: grid references (MGRS, USNG, UTM, GARS, GEOREF) and degrees (DD, DDM, DMS). The first three are
// laid out for a figure of the earth's size. What has no text, or is none, gives an empty result.

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "projection/definitions/Definitions.h"

namespace ZEPH::projection {

inline constexpr size_t kMaxNotation = 63;  // bytes of a text that is read

// Bits that callers pass. Without one of the first two, the ellipsoid decides on the letters: grids on
// the figures of Bessel and Clarke have old ones.
enum MgrsMode : uint32_t {
    kNewLetters = 0x100,
    kOldLetters = 0x200,
    kMeridian180InZone1 = 0x1000,  // and not in zone 60
};

enum class Hemisphere { FromBand, NorthOrSouth };  // what the letter after a UTM zone means
enum class Corner { LowerLeft, Centre };           // of a GARS cell

struct UtmPosition {
    int zone;  // 0: a polar grid
    bool north;
    double easting, northing;
};

class Notations {
public:
    explicit Notations(const GeogCS&);

    // `digits` is the number for each coordinate; `rounded` takes the nearest reference, not the one whose
    // square holds the point. Reading a reference gives the lower left corner of its square.
    std::string ToMgrs(WKSPoint, int digits, bool rounded, bool spaced, uint32_t mode) const;
    std::string ToUsng(WKSPoint, int digits, bool rounded, bool spaced) const;
    std::string ToUtm(WKSPoint, Hemisphere, bool spaced = true) const;
    std::string ToGars(WKSPoint) const;
    std::string ToGeoref(WKSPoint, int digits, bool rounded) const;
    std::optional<WKSPoint> FromMgrs(std::string_view, uint32_t mode) const;
    std::optional<WKSPoint> FromUsng(std::string_view) const;
    std::optional<WKSPoint> FromUtm(std::string_view, Hemisphere) const;
    std::optional<WKSPoint> FromGars(std::string_view, Corner) const;
    std::optional<WKSPoint> FromGeoref(std::string_view) const;

    // Degrees, degrees and minutes, or degrees, minutes and seconds, with `decimals` behind the last of them.
    // Latitude comes first, unless a text says otherwise by its letters.
    std::string ToDegrees(WKSPoint, int decimals) const;
    std::string ToMinutes(WKSPoint, int decimals) const;
    std::string ToSeconds(WKSPoint, int decimals) const;
    std::optional<WKSPoint> FromDegrees(std::string_view) const;
    std::optional<WKSPoint> FromMinutes(std::string_view) const;
    std::optional<WKSPoint> FromSeconds(std::string_view) const;

    std::optional<UtmPosition> UtmOf(WKSPoint) const;

private:
    // In degrees. Grids count longitudes from Greenwich, degree texts from the system's own meridian.
    std::optional<WKSPoint> Global(WKSPoint) const;
    WKSPoint FromGlobal(WKSPoint) const;
    std::string Angles(WKSPoint, int fields, int decimals) const;
    std::optional<WKSPoint> FromAngles(std::string_view, int fields) const;

    Ellipsoid ellipsoid_;
    double degreesPerUnit_, meridian_;
};

}  // namespace ZEPH::projection

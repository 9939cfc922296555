// What the library keeps for each thread that calls it: the tolerances in force for the operation
// under way, and the settings that the thread's geometry environment offers as properties.

#pragma once

#include <cstdint>
#include <limits>

#include "zeph/ComPtr.h"
#include "zeph/Types.h"

namespace ZEPH {

struct ThreadSettings {
    static constexpr double kNone = std::numeric_limits<double>::quiet_NaN();

    // The calling thread's record, made on first use and freed when the thread ends.
    static ThreadSettings& Current();

    // Tolerances in force. NaN: none. Only the scopes of ToleranceScopes.h write them.
    double xyToleranceInForce = kNone;
    double zToleranceInForce = 0;
    double mToleranceInForce = 0;
    double zToXYRatioInForce = 1;
    uint32_t zmToleranceBits = 0;  // which of Z (0x80) and M (0x40) a scope has put in force

    // While a geometry snaps its M values, the vertex-attribute routines move M where they otherwise move Z.
    bool mSnapInProgress = false;

    // Densification, for callers that leave the choice to the library by passing a negative value.
    double defaultMaxSegmentLength = 0;
    double defaultMaxDeviation = 0;
    double defaultMaxDeviationAngle = 0.17453292519943295;  // 10 degrees
    double defaultProjectDensification = 0;

    // Drawing of large polygons.
    int32_t cMaxNoDiceLimit = 20000;
    bool dicePolygons = true;
    bool useOwnPolygonSplit = true;

    VARIANT_BOOL lenientOperands = VARIANT_TRUE;  // relations answer false for unfit operands, instead of failing
    bool showsTinyShapes = false;              // what is smaller than a point of the display; surfaces by their boxes
    VARIANT_BOOL spareSetting = VARIANT_TRUE;  // kept for callers; nothing reads it
    bool omitsFloors = false;                  // of extruded areas

    ComPtr<IUnknown> spatialReferenceEnvironment;

    bool HasXYTolerance() const { return xyToleranceInForce == xyToleranceInForce; }
};

}  // namespace ZEPH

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
    bool densifyByAngle = false;

    // Drawing of large polygons.
    int32_t cMaxNoDiceLimit = 20000;
    bool dicePolygons = true;
    bool useOwnPolygonSplit = true;

    VARIANT_BOOL lenientOperands = VARIANT_TRUE;    // relations answer false for unfit operands, instead of failing
    VARIANT_BOOL environmentFlag13 = VARIANT_TRUE;  // kept for callers; nothing reads it
    bool environmentFlag19 = false;
    bool extrudeFlag = false;

    // Set by a projection under way for the transformations and segments below it.
    double projectionHalfCircle = 0;
    double projectionSmallAngle = 0;
    double projectionSpan = kNone;
    bool projectionFlag = false;
    bool shapePreservingFlag = false;
    bool shapePreservingFlag2 = false;

    ComPtr<IUnknown> spatialReferenceEnvironment;

    bool HasXYTolerance() const { return xyToleranceInForce == xyToleranceInForce; }
};

}  // namespace ZEPH

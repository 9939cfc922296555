#include "geometry/polycurves/editing/DensifyLimits.h"

#include "runtime/ThreadSettings.h"

namespace ZEPH {

double SegmentLengthFor(double maxSegmentLength) {
    return maxSegmentLength < 0 ? ThreadSettings::Current().defaultMaxSegmentLength : maxSegmentLength;
}

Fineness FinenessFor(double maxSegmentLength, double maxDeviation, bool byAngle, const Tolerances& tolerances) {
    const ThreadSettings& settings = ThreadSettings::Current();
    maxSegmentLength = SegmentLengthFor(maxSegmentLength);
    if (maxDeviation < 0) maxDeviation = byAngle ? settings.defaultMaxDeviationAngle : settings.defaultMaxDeviation;
    constexpr double kFineTurn = 0.1;
    const double tolerance = HasValue(tolerances.xy) ? tolerances.xy : 0;
    if (maxSegmentLength == 0 && maxDeviation == 0) maxDeviation = byAngle ? kFineTurn : 100 * tolerance;
    else if (!byAngle && maxDeviation > 0) maxDeviation = std::max(maxDeviation, tolerance / 2);

    Fineness fineness{.mostLines = kMostLinesOfCurve};
    if (maxSegmentLength > 0) fineness.maxLength = maxSegmentLength;
    if (maxDeviation > 0) (byAngle ? fineness.maxTurn : fineness.maxDeviation) = maxDeviation;
    return fineness;
}

}  // namespace ZEPH

#include "math/attributes/MeasureSteps.h"

#include "zeph/VertexAttributes.h"

namespace ZEPH {

MeasureSteps StepsOf(std::span<const double> ms, double tolerance) {
    MeasureSteps steps;
    for (const double m : ms) {
        if (!HasValue(m)) {
            steps.monotonicity |= SomeMsMissing;
            continue;
        }
        if (HasValue(steps.last)) {
            const int step = CompareTolerant(m, steps.last, tolerance);
            steps.monotonicity |= step > 0 ? SomeMsRise : step < 0 ? SomeMsFall : SomeMsStay;
        } else {
            steps.first = m;
        }
        steps.last = m;
    }
    return steps;
}

}  // namespace ZEPH

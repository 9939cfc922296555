// Work on large arrays that is done in place, and yet leaves them as they were when it fails.

#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "zeph/Coordinates.h"
#include "zeph/Transformations.h"

namespace ZEPH {

// The library's own transformations of the plane fail before they have moved a point or not at all, and they fail for
// no points as for any. Of others nothing is known.
bool FailsEarly(ITransformation& transformation);

// `work` takes a span of points, and throws where the transformation in it fails, which may be null. A copy is made
// only where it must be: fresh memory for a million points takes longer than their projection.
template <class Work>
void AllOrNothing(ITransformation* transformation, std::span<WKSPoint> positions, Work&& work) {
    if (!transformation || FailsEarly(*transformation)) {
        work(positions.first(0));
        work(positions);
        return;
    }
    std::vector<WKSPoint> images(positions.begin(), positions.end());
    work(std::span(images));
    std::ranges::copy(images, positions.begin());
}

}  // namespace ZEPH

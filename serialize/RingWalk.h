// The rings of a polygon as other formats list them: each exterior one, followed by its holes.

#pragma once

#include <vector>

#include "math/polycurves/RingGroups.h"

namespace ZEPH {

struct WalkedRing {
    size_t part;
    bool isExterior, isClockwise;
};

// Where it is not clear whose the holes are, every ring counts as an exterior one. Rings without vertices are left out: other
// formats have none, and readers refuse them.
inline std::vector<WalkedRing> RingsInOrder(const PolycurveView& view) {
    RingGroups groups = GroupRings(view, {});
    if (groups.owners.empty()) {
        for (uint32_t ring = 0; ring < view.PartCount(); ++ring) groups.owners.push_back(ring);
    }
    std::vector<WalkedRing> rings;
    for (const uint32_t ring : groups.Order()) {
        if (!view.Part(ring).empty()) rings.push_back({ring, groups.owners[ring] == ring, groups.areas[ring] > 0});
    }
    return rings;
}

}  // namespace ZEPH

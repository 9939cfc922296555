// The rings of a polygon as other formats list them: each exterior one, followed by its holes.

#pragma once

#include <vector>

#include "geometry/polycurves/ViewOf.h"
#include "math/polycurves/RingGroups.h"
#include "zeph/Operators.h"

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

// The polygon itself, or a simplified copy: as programs draw them, rings do not yet tell by their direction which of them
// are holes.
inline ComPtr<IGeometry> WithSortedRings(IGeometry& polygon) {
    const auto operators = RequiredInterface<ITopologicalOperator>(&polygon);
    VARIANT_BOOL isSimple = VARIANT_FALSE;
    Check(operators->IsKnownSimple(&isSimple));
    if (isSimple || ViewOf(polygon).PartCount() < 2) return ComPtr<IGeometry>(&polygon);
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&polygon)->Clone(copy.Receive()));
    Check(RequiredInterface<ITopologicalOperator>(copy)->Simplify());
    return RequiredInterface<IGeometry>(copy);
}

}  // namespace ZEPH

// The rings of a polygon as other formats list them: each exterior one, followed by its holes.

#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/polycurves/RingGroups.h"
#include "zeph/Operators.h"

namespace ZEPH {

struct WalkedRing {
    size_t part;
    bool isExterior, isClockwise;
};

// Other formats know no ring of fewer than four positions, the last of which repeats the first, and readers refuse
// them.
inline bool IsRingElsewhere(std::span<const WKSPoint> ring) {
    return std::ranges::count_if(ring, [](const WKSPoint& p) { return !IsEmpty(p); }) >= 4;
}

// Where it is not clear whose the holes are, every ring counts as an exterior one. What is no ring elsewhere is left
// out.
inline std::vector<WalkedRing> RingsInOrder(const PolycurveView& view) {
    RingGroups groups = GroupRings(view, {});
    if (groups.owners.empty()) {
        for (uint32_t ring = 0; ring < view.PartCount(); ++ring) groups.owners.push_back(ring);
    }
    std::vector<WalkedRing> rings;
    for (const uint32_t ring : groups.Order()) {
        if (!IsRingElsewhere(view.Part(ring))) continue;
        const bool isExterior = groups.owners[ring] == ring || rings.empty();  // its owner may have been left out
        rings.push_back({ring, isExterior, groups.areas[ring] > 0});
    }
    return rings;
}

// The polygon itself, or a copy whose rings are closed. Holes are told by their direction, which means nothing in a
// polygon that is not known to be simple: with several rings, its copy is simplified.
inline ComPtr<IGeometry> WithSortedRings(IGeometry& polygon) {
    const auto operators = RequiredInterface<ITopologicalOperator>(&polygon);
    VARIANT_BOOL isSimple = VARIANT_FALSE;
    Check(operators->IsKnownSimple(&isSimple));
    if (isSimple || ViewOf(polygon).PartCount() < 2) {
        PolyBase* const own = OwnPolycurve(&polygon);
        return ComPtr<IGeometry>(own ? own->AsArea().This() : &polygon);
    }
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&polygon)->Clone(copy.Receive()));
    Check(RequiredInterface<ITopologicalOperator>(copy)->Simplify());
    return RequiredInterface<IGeometry>(copy);
}

}  // namespace ZEPH

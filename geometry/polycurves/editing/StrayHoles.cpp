#include "geometry/polycurves/editing/StrayHoles.h"

#include <optional>

#include "geometry/polycurves/PolycurveTopology.h"
#include "math/polycurves/RingGroups.h"
#include "math/search/ClosestApproach.h"

namespace ZEPH {

namespace {

class Shell {
public:
    Shell(const PolycurveView& ring, const Tolerances& tolerances)
        : ring_(ring), tree_(ring_, tolerances), tolerances_(tolerances) {}

    const PolycurveView& Ring() const { return ring_; }
    bool Holds(const WKSPoint& p) const {
        return Locate(IndexedShape(ring_, tree_), p, tolerances_) == Location::Interior;
    }
    bool Surrounds(const PolycurveView& hole) const {
        const SegmentTree tree(hole, tolerances_);
        constexpr auto kLines = IndexedShape::Kind::Curves;
        return Holds(hole.points[0]) &&
               !Meet(IndexedShape(ring_, tree_, kLines), IndexedShape(hole, tree, kLines), tolerances_);
    }

private:
    const PolycurveView ring_;
    const SegmentTree tree_;
    const Tolerances& tolerances_;
};

}  // namespace

void CutStrayHoles(const PolycurveView& before, std::span<const uint32_t> sources, PolycurveData& rings,
                   ISpatialReference* reference, const Tolerances& tolerances) {
    const RingGroups groups = GroupRings(before, tolerances);
    if (groups.owners.empty() || groups.exteriorCount == before.PartCount()) return;

    const PolycurveView after = rings.View();
    std::vector<std::optional<Shell>> shells(before.PartCount()), shellsBefore(before.PartCount());
    const auto shellOf = [&](uint32_t hole) -> const Shell* {
        const uint32_t owner = groups.owners[hole];
        const auto ring = std::ranges::lower_bound(sources, owner);
        if (ring == sources.end() || *ring != owner) return nullptr;  // nothing is left of it
        if (!shells[owner]) shells[owner].emplace(after.PartView(ring - sources.begin()), tolerances);
        return &*shells[owner];
    };
    // A ring that has never lain within the other one is an island that runs the wrong way round.
    const auto wasHole = [&](uint32_t ring) {
        std::optional<Shell>& shell = shellsBefore[groups.owners[ring]];
        if (!shell) shell.emplace(before.PartView(groups.owners[ring]), tolerances);
        return std::ranges::any_of(before.Part(ring), [&](const WKSPoint& p) { return shell->Holds(p); });
    };
    PolycurveData kept{.attributes = rings.attributes, .areas = true};
    size_t next = 0;  // the first ring that has not been looked at
    for (size_t i = 0; i < sources.size(); ++i) {
        if (!groups.IsHole(sources[i])) continue;
        const Shell* const shell = shellOf(sources[i]);
        const PolycurveView hole = after.PartView(i);
        if ((shell && shell->Surrounds(hole)) || !wasHole(sources[i])) continue;
        kept.AppendParts(after, std::exchange(next, i + 1), i);
        if (!shell) continue;
        const PolycurveData inside = operators::IntersectionOf(hole, shell->Ring(), reference);
        kept.Append(Reversed(inside.View(), tolerances).View());
    }
    if (next == 0) return;
    kept.AppendParts(after, next, sources.size());
    rings = std::move(kept);
}

}  // namespace ZEPH

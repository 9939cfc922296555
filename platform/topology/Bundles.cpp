#include "platform/topology/Bundles.h"

#include <array>

#include "platform/topology/Arrays.h"
#include "platform/topology/Box.h"

namespace ZEPH::topology {

namespace {

constexpr size_t kFew = 16;             // edges that are quicker tested than parted
constexpr size_t kTries = 8;            // of cuts for one bundle
constexpr double kMostPairs = 0.9;      // the share of a bundle's pairs that a cut may leave
constexpr size_t kLeastTold = 64;       // bundles below this part of all tell no progress

// What is left of an edge in a bundle, from 0 at its start to 1 at its end.
struct Stretch {
    uint32_t edge;
    double from = 0, to = 1;
};

using Bundle = std::vector<Stretch>;

// Adds the part of a stretch that lies above 0, given the heights of its edge's ends.
void AddAbove(Bundle& bundle, Stretch stretch, double start, double end) {
    if (start < 0 && end < 0) return;
    if (start < 0) stretch.from = std::max(stretch.from, start / (start - end));
    if (end < 0) stretch.to = std::min(stretch.to, start / (start - end));
    if (stretch.from <= stretch.to) bundle.push_back(stretch);
}

struct Parting {
    const Net& net;
    double margin;      // the tolerance, and what rounding can add
    size_t total;
    const BundleVisit& visit;

    bool EndsAt(const Stretch& s, uint32_t node) const {
        return net.edges[s.edge].from == node || net.edges[s.edge].to == node;
    }
    double RoomRound(uint32_t hub, const Bundle&) const;
    void ClearHub(uint32_t hub, Bundle&) const;
    std::array<Bundle, 2> SidesOf(const Edge& cut, const Bundle&) const;
    void Part(Bundle, const Watch&) const;
};

// How far it is from a node to the nearest thing that is not one of its own edges.
double Parting::RoomRound(uint32_t hub, const Bundle& bundle) const {
    const GridPoint centre = net.points[hub];
    double room2 = HUGE_VAL;
    for (const Stretch& stretch : bundle) {
        const GridPoint a = net.points[net.edges[stretch.edge].from], b = net.points[net.edges[stretch.edge].to];
        const double t = a == b ? 0 : std::clamp(Dot(centre - a, b - a) / SquaredDistance(a, b), 0.0, 1.0);
        room2 = std::min(room2, SquaredLength(EndsAt(stretch, hub) ? b - a : centre - a - t * (b - a)));
    }
    return std::sqrt(room2);
}

// All edges of a fan would lie on both sides of a cut through its hub. But nothing happens to them near to it.
void Parting::ClearHub(uint32_t hub, Bundle& bundle) const {
    const size_t spokes = std::ranges::count_if(bundle, [&](const Stretch& s) { return EndsAt(s, hub); });
    if (spokes < kFew / 2) return;
    const double room = RoomRound(hub, bundle) - 2 * margin;
    if (room <= 0) return;
    for (Stretch& stretch : bundle) {
        if (!EndsAt(stretch, hub)) continue;
        const Edge& edge = net.edges[stretch.edge];
        const double share = room / Distance(net.points[edge.from], net.points[edge.to]);
        if (edge.from == hub) stretch.from = std::max(stretch.from, share);
        if (edge.to == hub) stretch.to = std::min(stretch.to, 1 - share);
    }
}

std::array<Bundle, 2> Parting::SidesOf(const Edge& cut, const Bundle& bundle) const {
    const GridPoint origin = net.points[cut.from], along = Unit(net.points[cut.to] - origin);
    std::array<Bundle, 2> sides;
    for (const Stretch& stretch : bundle) {
        const Edge& edge = net.edges[stretch.edge];
        const double start = Cross(along, net.points[edge.from] - origin);
        const double end = Cross(along, net.points[edge.to] - origin);
        AddAbove(sides[0], stretch, margin + start, margin + end);
        AddAbove(sides[1], stretch, margin - start, margin - end);
    }
    return sides;
}

void Parting::Part(Bundle bundle, const Watch& watch) const {
    if (bundle.size() >= total / kLeastTold) watch.At(0);
    const auto pairsOf = [](const Bundle& b) { return static_cast<double>(b.size() * b.size()); };
    for (size_t attempt = 0; attempt < kTries && bundle.size() > kFew; ++attempt) {
        // The middle one first, then others all over the bundle.
        const size_t eighths = (kTries / 2 + 3 * attempt) % kTries;
        const Edge& cut = net.edges[bundle[eighths * bundle.size() / kTries].edge];
        if (cut.from == cut.to) continue;
        for (uint32_t hub : {cut.from, cut.to}) ClearHub(hub, bundle);
        std::array<Bundle, 2> sides = SidesOf(cut, bundle);
        if (pairsOf(sides[0]) + pairsOf(sides[1]) > kMostPairs * pairsOf(bundle)) continue;
        Release(bundle);
        Part(std::move(sides[0]), watch.Part(0, 0.5));
        Part(std::move(sides[1]), watch.Part(0.5, 1));
        return;
    }
    std::vector<uint32_t> numbers(bundle.size());
    std::ranges::transform(bundle, numbers.begin(), &Stretch::edge);
    visit(numbers, 4 * bundle.size() > total ? watch : Watch());
}

}  // namespace

void ForEachBundle(const Net& net, std::span<const uint32_t> numbers, double tolerance, const Watch& watch,
                   const BundleVisit& visit) {
    constexpr double kRounding = 0x1p-48;
    Bundle all;
    Box box = Box::Empty();
    for (uint32_t edge : numbers) {
        all.push_back({edge});
        box.Add(Box::Round(net.points[net.edges[edge].from], net.points[net.edges[edge].to], 0));
    }
    const double margin = tolerance + kRounding * (box.x1 - box.x0 + box.y1 - box.y0);
    Parting{net, margin, numbers.size(), visit}.Part(std::move(all), watch);
}

}  // namespace ZEPH::topology

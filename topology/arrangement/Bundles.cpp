#include "topology/arrangement/Bundles.h"

#include <array>

#include "topology/base/Arrays.h"
#include "topology/base/Box.h"

namespace ZEPH::topology {

namespace {

constexpr size_t kFew = 16;         // edges that are quicker tested than parted
constexpr size_t kTries = 8;        // of cuts for one bundle
constexpr double kMostTests = 0.9;  // the share of a bundle's tests that a cut may leave

// What is left of an edge in a bundle, from 0 at its start to 1 at its end.
struct Stretch {
    uint32_t edge;
    double from = 0, to = 1;
};

struct Bundle {
    std::vector<Stretch> stretches;
    std::vector<uint32_t> nodes;  // that lay near to a cut, and may have lost their edges to its other side

    double Tests() const { return static_cast<double>(stretches.size() * (stretches.size() + nodes.size())); }
};

// Adds the part of a stretch that lies above 0, given the heights of its edge's ends.
void AddAbove(std::vector<Stretch>& stretches, Stretch stretch, double start, double end) {
    if (start < 0 && end < 0) return;
    if (start < 0) stretch.from = std::max(stretch.from, start / (start - end));
    if (end < 0) stretch.to = std::min(stretch.to, start / (start - end));
    if (stretch.from <= stretch.to) stretches.push_back(stretch);
}

struct Parting {
    const Net& net;
    double rounding, reach;  // how far beyond a cut a stretch counts, and a node
    const BundleVisit& visit;

    std::array<Bundle, 2> SidesOf(const Edge& cut, const Bundle&) const;
    void Part(Bundle, const Watch&) const;
};

// Near to a hub all spokes are within the tolerance of each other. So only nodes reach across a cut, and not edges.
std::array<Bundle, 2> Parting::SidesOf(const Edge& cut, const Bundle& bundle) const {
    const GridPoint origin = net.points[cut.from], along = Unit(net.points[cut.to] - origin);
    const auto heightOf = [&](uint32_t node) { return Cross(along, net.points[node] - origin); };
    const auto isEndOfCut = [&](uint32_t node) { return node == cut.from || node == cut.to; };
    std::array<Bundle, 2> sides;
    for (Bundle& side : sides) side.stretches.reserve(bundle.stretches.size());
    std::vector<uint32_t> nodes = bundle.nodes;
    for (const Stretch& stretch : bundle.stretches) {
        const Edge& edge = net.edges[stretch.edge];
        double start = heightOf(edge.from), end = heightOf(edge.to);
        if (stretch.from == 0 && std::fabs(start) <= reach) nodes.push_back(edge.from);
        if (stretch.to == 1 && std::fabs(end) <= reach) nodes.push_back(edge.to);
        // An edge from a node of the cut lies wholly on the side of its other end.
        if (isEndOfCut(edge.from)) start = end;
        if (isEndOfCut(edge.to)) end = start;
        AddAbove(sides[0].stretches, stretch, rounding + start, rounding + end);
        AddAbove(sides[1].stretches, stretch, rounding - start, rounding - end);
    }
    SortUnique(nodes);
    for (uint32_t node : nodes) {
        if (heightOf(node) >= -reach) sides[0].nodes.push_back(node);
        if (heightOf(node) <= reach) sides[1].nodes.push_back(node);
    }
    return sides;
}

void Parting::Part(Bundle bundle, const Watch& watch) const {
    watch.At(0);
    const size_t size = bundle.stretches.size();
    for (size_t attempt = 0; attempt < kTries && size > kFew; ++attempt) {
        // The middle one first, then others all over the bundle.
        const size_t eighths = (kTries / 2 + 3 * attempt) % kTries;
        const Edge& cut = net.edges[bundle.stretches[eighths * size / kTries].edge];
        if (cut.from == cut.to) continue;
        watch.Spend(size);
        std::array<Bundle, 2> sides = SidesOf(cut, bundle);
        if (sides[0].Tests() + sides[1].Tests() > kMostTests * bundle.Tests()) continue;
        bundle = {};
        Part(std::move(sides[0]), watch.Part(0, 0.5));
        Part(std::move(sides[1]), watch.Part(0.5, 1));
        return;
    }
    std::vector<uint32_t> numbers(size);
    std::ranges::transform(bundle.stretches, numbers.begin(), &Stretch::edge);
    visit(numbers, bundle.nodes, watch);
}

}  // namespace

void ForEachBundle(const Net& net, std::span<const uint32_t> numbers, double tolerance, const Watch& watch,
                   const BundleVisit& visit) {
    constexpr double kRounding = 0x1p-48;
    Bundle all;
    Box box = Box::Empty();
    for (uint32_t edge : numbers) {
        all.stretches.push_back({edge});
        box.Add(Box::Round(net.points[net.edges[edge].from], net.points[net.edges[edge].to], 0));
    }
    const double rounding = kRounding * (box.x1 - box.x0 + box.y1 - box.y0);
    Parting{net, rounding, tolerance + 2 * rounding, visit}.Part(std::move(all), watch);
}

}  // namespace ZEPH::topology

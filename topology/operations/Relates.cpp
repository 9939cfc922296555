// Questions that one firm crossing answers, so that the millions of others are never looked for.

#include <algorithm>

#include "topology/base/Buckets.h"
#include "topology/base/Raster.h"
#include "topology/base/Watch.h"
#include "topology/operations/Relate.h"

namespace ZEPH::topology {

namespace {

// Clustering moves a line by six tolerances at most. Two lines whose ends lie farther than that beyond each other
// therefore still cross afterwards.
constexpr double kFirm = 8;

struct Line {
    GridPoint from, to;
};

struct Linework {
    std::vector<Line> lines;
    std::vector<GridPoint> ends;  // of paths that are lines
    Box extent = Box::Empty();

    Linework(const Grid& grid, std::span<const Feature> features) {
        for (const Feature& feature : features) {
            if (feature.kind == Kind::Points) continue;
            for (const Path& path : feature.paths) Add(grid, path.points, feature.kind);
        }
    }

private:
    void Add(const Grid& grid, std::span<const WKSPoint> points, Kind kind) {
        if (!std::ranges::all_of(points, IsFinite)) throw kOutOfBounds;
        for (size_t i = 1; i < points.size(); ++i) {
            lines.push_back({grid.ToGrid(points[i - 1]), grid.ToGrid(points[i])});
            extent.Add(Box::Round(lines.back().from, lines.back().to, 0));
        }
        if (kind == Kind::Lines && !points.empty()) {
            ends.push_back(grid.ToGrid(points.front()));
            ends.push_back(grid.ToGrid(points.back()));
        }
    }
};

bool PassesFirmly(const Line& line, const Line& across, double margin) {
    const GridPoint along = line.to - line.from;
    const double from = Cross(along, across.from - line.from), to = Cross(along, across.to - line.from);
    const double least2 = margin * margin * SquaredLength(along);
    return (from > 0) != (to > 0) && from * from > least2 && to * to > least2;
}

class CrossingSearch {
public:
    CrossingSearch(const Grid& grid, std::span<const Feature> first, std::span<const Feature> second)
        : margin_(kFirm * grid.Tolerance()), first_(grid, first), second_(grid, second) {}

    // Whether there is a firm crossing; if it must be inside both, then away from all ends of lines.
    bool Finds(bool insideBoth, const Watch& watch) const {
        const Box &a = first_.extent, &b = second_.extent;
        const Box common{std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1), std::min(a.y1, b.y1)};
        if (!(common.x0 <= common.x1 && common.y0 <= common.y1)) return false;
        const Raster raster(common, static_cast<double>(second_.lines.size()), margin_);
        const auto forEachCell = [&](const Line& line, auto visit) {
            if (Box::Round(line.from, line.to, 0).Meets(common)) raster.ForEachCell(line.from, line.to, 1, visit);
        };
        Buckets cells;
        cells.Fill(raster.Cells(), [&](auto put) {
            for (uint32_t i = 0; i < second_.lines.size(); ++i) {
                watch.Spend(1);
                forEachCell(second_.lines[i], [&](size_t cell) { put(cell, i); });
            }
        });
        bool found = false;
        for (size_t i = 0; i < first_.lines.size() && !found; ++i) {
            forEachCell(first_.lines[i], [&](size_t cell) {
                if (found) return;
                watch.Spend(cells[cell].size());
                found = std::ranges::any_of(cells[cell], [&](uint32_t other) {
                    return CrossFirmly(first_.lines[i], second_.lines[other], insideBoth);
                });
            });
        }
        return found;
    }

private:
    bool CrossFirmly(const Line& a, const Line& b, bool insideBoth) const {
        if (!PassesFirmly(a, b, margin_) || !PassesFirmly(b, a, margin_)) return false;
        if (!insideBoth) return true;
        const GridPoint along = b.to - b.from;
        const GridPoint position = CrossingOf(a.from, a.to, Cross(along, a.from - b.from), Cross(along, a.to - b.from));
        const auto isNear = [&](GridPoint end) { return SquaredDistance(end, position) <= margin_ * margin_; };
        return std::ranges::none_of(first_.ends, isNear) && std::ranges::none_of(second_.ends, isNear);
    }

    double margin_;
    Linework first_, second_;
};

Kind HighestKindOf(std::span<const Feature> features) {
    Kind kind = Kind::Points;
    for (const Feature& feature : features) kind = std::max(kind, feature.kind);
    return kind;
}

size_t PointsOf(std::span<const Feature> features) {
    size_t points = 0;
    for (const Feature& feature : features) {
        for (const Path& path : feature.paths) points += path.points.size();
    }
    return points;
}

}  // namespace

bool Relates(const Frame& frame, Relation relation, std::span<const Feature> first, std::span<const Feature> second,
             const Progress& progress) {
    constexpr size_t kWorthALook = 1000;  // points; fewer are arranged as quickly
    const Kind a = HighestKindOf(first), b = HighestKindOf(second);
    const bool areLines = a == Kind::Lines && b == Kind::Lines;
    // What a crossing says, and whether that needs the insides of both to meet there.
    const struct {
        Relation relation;
        bool answer, insideBoth;
    } proofs[] = {{Relation::Intersects, true, false},      {Relation::Disjoint, false, false},
                  {Relation::InteriorsMeet, true, true},    {Relation::Touches, false, true},
                  {Relation::TouchesAtPoints, false, true}, {Relation::TouchesAlongLines, false, true}};
    const auto proof = std::ranges::find(proofs, relation, [](const auto& p) { return p.relation; });
    const Watch watch(progress);
    if (proof != std::end(proofs) && (areLines || !proof->insideBoth) &&
        PointsOf(first) + PointsOf(second) >= kWorthALook) {
        Grid grid(frame);
        for (const Feature& feature : first) {
            if (!feature.paths.empty() && !feature.paths[0].points.empty()) grid.SetCorner(feature.paths[0].points[0]);
        }
        if (CrossingSearch(grid, first, second).Finds(proof->insideBoth, watch)) return proof->answer;
    }
    return Holds(relation, Relate(frame, first, second, progress), a, b);
}

}  // namespace ZEPH::topology

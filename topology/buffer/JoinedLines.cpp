/*
 * Joins open lines that meet end to end into longer ones, turning some round where needed.
 * FindPartners pairs the ends, then Join lets Follow walk from line to line while Append copies
 * points and curve runs into shared arrays. The feature that Join answers with views these arrays,
 * so it holds only until the next call.
 */
#include "topology/buffer/JoinedLines.h"

#include <algorithm>
#include <tuple>

namespace ZEPH::topology {

// False if no two lines are to be joined.
bool JoinedLines::FindPartners(std::span<const Path> lines) {
    ends_.clear();
    for (uint32_t i = 0; i < lines.size(); ++i) {
        const std::span<const WKSPoint> points = lines[i].points;
        if (points.size() < 2 || points.front() == points.back()) continue;
        // Line i has the ends 2i and 2i + 1, so end / 2 is the line, an odd number its last point,
        // and end ^ 1 its other end.
        ends_.push_back({points.front(), 2 * i});
        ends_.push_back({points.back(), 2 * i + 1});
    }
    std::ranges::sort(ends_, {}, [](const End& end) { return std::tuple(end.at.x, end.at.y, end.number); });
    partners_.assign(2 * lines.size(), kNone);
    bool areFound = false;
    for (size_t first = 0, last; first < ends_.size(); first = last) {
        for (last = first + 1; last < ends_.size() && ends_[last].at == ends_[first].at;) ++last;
        // Where three or more ends meet, it is open which go together, so none are joined.
        if (last - first != 2) continue;
        const uint32_t one = ends_[first].number, other = ends_[first + 1].number;
        partners_[one] = other;
        partners_[other] = one;
        areFound = true;
    }
    return areFound;
}

void JoinedLines::Append(const Path& line, bool backwards) {
    const bool goesOn = points_.size() > firstPoints_.back();
    // The common point is already there and is not repeated. After a path of 4 points, the next
    // line's runs are shifted by 3.
    const auto first = static_cast<uint32_t>(points_.size() - firstPoints_.back() - goesOn);
    const auto lines = static_cast<uint32_t>(line.points.size() - 1);
    if (backwards) {
        points_.insert(points_.end(), line.points.rbegin() + goesOn, line.points.rend());
        for (size_t i = line.curves.size(); i-- > 0;) {
            const CurveRun& run = line.curves[i];
            runs_.push_back({first + lines - run.first - run.count, run.count, run.curve});
        }
    } else {
        points_.insert(points_.end(), line.points.begin() + goesOn, line.points.end());
        for (const CurveRun& run : line.curves) runs_.push_back({first + run.first, run.count, run.curve});
    }
}

// Appends all lines that go on in each other, from an end of the first one.
void JoinedLines::Follow(std::span<const Path> lines, uint32_t end) {
    firstPoints_.push_back(points_.size());
    firstRuns_.push_back(runs_.size());
    // Enters a line at `end`, leaves at the other one and goes on at its partner. In a closed
    // chain, isDone_ stops it back at the first line.
    for (; end != kNone && !isDone_[end / 2]; end = partners_[end ^ 1]) {
        isDone_[end / 2] = true;
        Append(lines[end / 2], end % 2 != 0);
    }
}

Feature JoinedLines::Join(const Feature& feature) {
    const std::span<const Path> lines = feature.paths;
    if (lines.size() < 2 || !FindPartners(lines)) return feature;
    points_.clear();
    runs_.clear();
    firstPoints_.clear();
    firstRuns_.clear();
    paths_.clear();
    isDone_.assign(lines.size(), false);
    for (uint32_t i = 0; i < lines.size(); ++i) {
        if (lines[i].points.empty()) isDone_[i] = true;
    }
    // Chains start at a free end; begun in the middle, they would be cut in two.
    for (uint32_t end = 0; end < partners_.size(); ++end) {
        if (partners_[end] == kNone && !isDone_[end / 2]) Follow(lines, end);
    }
    for (uint32_t i = 0; i < lines.size(); ++i) {  // those that are left lead round
        if (!isDone_[i]) Follow(lines, 2 * i);
    }
    firstPoints_.push_back(points_.size());
    firstRuns_.push_back(runs_.size());
    // Views are made only now, as growing arrays may move.
    for (size_t i = 0; i + 1 < firstPoints_.size(); ++i) {
        paths_.push_back({.points = std::span(points_).subspan(firstPoints_[i], firstPoints_[i + 1] - firstPoints_[i]),
                          .curves = std::span(runs_).subspan(firstRuns_[i], firstRuns_[i + 1] - firstRuns_[i])});
    }
    return {feature.kind, paths_, feature.simple};
}

}  // namespace ZEPH::topology

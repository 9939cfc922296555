// Buffers on one side of a line: along the side, and back along the line itself.

#include <algorithm>
#include <ranges>

#include "topology/base/Arrays.h"
#include "topology/buffer/BufferWork.h"

namespace ZEPH::topology {

void Buffers::Work::SketchOneSide() {
    std::vector<WKSPoint>& line = line_.points;
    curves_.BeginGroup();
    sketch_->DrawLeftSide(line);
    if (line.front() == line.back()) curves_.CloseRing();
    curves_.points.insert(curves_.points.end(), line.rbegin(), line.rend());
    curves_.CloseRing();
}

// To the right of a line at one of its points, between the normals of the segments that meet there.
static Direction RightAt(std::span<const WKSPoint> line, size_t point, bool isClosed) {
    const size_t last = line.size() - 1;
    const size_t before = point > 0 ? point - 1 : isClosed ? last - 1 : 0;
    const size_t after = point < last ? point : isClosed ? 0 : last - 1;
    const Direction in = Unit(line[before + 1] - line[before]), out = Unit(line[after + 1] - line[after]);
    const Direction across = RightNormal(in) + RightNormal(out);
    return across == Direction{} ? in : Unit(across);
}

// The widest gap between two segments over the length that they have beside each other. Infinite if that is hardly any.
static double GapBeside(WKSPoint a, WKSPoint b, WKSPoint c, WKSPoint d, double shortest) {
    const Direction along = Unit(b - a);
    const double fromC = Dot(along, c - a), fromD = Dot(along, d - a), asideC = Cross(along, c - a),
                 asideD = Cross(along, d - a);
    const double start = std::max(0.0, std::min(fromC, fromD)), end = std::min(Length(b - a), std::max(fromC, fromD));
    if (!(end - start > shortest)) return HUGE_VAL;
    const auto asideAt = [&](double at) {
        return std::fabs(std::lerp(asideC, asideD, (at - fromC) / (fromD - fromC)));
    };
    return std::max(asideAt(start), asideAt(end));
}

// Whether the way back comes to itself. Corners that lie on another of its lines are moved by far less than the tolerance, so
// that it crosses itself there or keeps apart. Other points there are left out: it passes them straight on.
//
// Corners move towards the wanted side, which is on the right. So where the line goes there and back, as along a dead end,
// each way has its own side next to it, and not the other way. Where it comes back within the tolerance of where it went, but
// not exactly there, an arrangement has to make one way of the two.
bool Buffers::Work::MeetsItself(LineStore& store) {
    std::vector<WKSPoint>& line = store.points;
    constexpr size_t kMostTests = 64;  // for each line; beyond that it surely does
    constexpr double kShortest = 8;    // tolerances
    const double near = 0.01 * Tolerance(), step = 0.05 * Tolerance();
    const auto count = static_cast<uint32_t>(line.size() - 1);
    const bool isClosed = line.front() == line.back();
    boxes_.clear();
    for (uint32_t i = 0; i < count; ++i) boxes_.push_back(Box::Round(line[i], line[i + 1], Tolerance() / 2));
    tree_.Build(boxes_);

    std::vector<uint32_t> touching;  // points
    const auto areBeside = [&](uint32_t i, uint32_t other) {
        const Direction along = Unit(line[other + 1] - line[other]);
        const double start = Cross(along, line[i] - line[other]), end = Cross(along, line[i + 1] - line[other]);
        if (std::fabs(start) <= near) touching.push_back(i);
        if (std::fabs(end) <= near) touching.push_back(i + 1);
        return (start > 0) == (end > 0);
    };
    const auto leadBack = [&](uint32_t i, uint32_t j) {  // over each other, from their common point
        const WKSPoint p = line[i + 1] - line[i], q = line[j + 1] - line[j];
        return Dot(p, q) < 0 && std::fabs(Cross(p, q)) <= near * std::max(Length(p), Length(q));
    };
    size_t testsLeft = kMostTests * count;
    bool crosses = false;
    const bool isTested = tree_.AllPairs([&](uint32_t i, uint32_t j) {
        const double gap = GapBeside(line[i], line[i + 1], line[j], line[j + 1], kShortest * Tolerance());
        isEntwined_ |= gap > near && gap <= Tolerance();
        const bool areNeighbours = j == i + 1 || (isClosed && i == 0 && j + 1 == count);
        if (!areNeighbours) crosses |= !(areBeside(i, j) | areBeside(j, i));
        else if (leadBack(i, j)) touching.insert(touching.end(), {i, i + 1, j, j + 1});
        return --testsLeft > 0;
    });
    SortUnique(touching);
    const auto isCorner = [&](uint32_t i) {
        if (i == 0 || i + 1 == line.size() || !store.arcs.empty()) return true;
        const WKSPoint in = line[i] - line[i - 1], out = line[i + 1] - line[i];
        return Dot(in, out) <= 0 || std::fabs(Cross(in, out)) > near * Length(in + out);
    };
    for (uint32_t point : std::views::reverse(touching)) {
        if (isCorner(point)) line[point] = line[point] + Varied(step) * RightAt(line, point, isClosed);
        else line.erase(line.begin() + point);
    }
    if (isClosed) line.back() = line.front();
    return crosses || !touching.empty() || !isTested;
}

// The left or right side, and back along the line itself. A wheel leaves out what other pieces hide on both sides; where the
// line comes back to itself, those may lie on the other one. The way back is that of the line as it was given: points moved by
// chance would not keep to their side.
void Buffers::Work::DrawOneSide() {
    const SourceLine line = line_;
    const bool isWhole = MeetsItself(back_);
    const bool isClosed = line.points.front() == line.points.back();
    curves_.BeginGroup();
    if (isClosed) {
        DrawRoundRing(line, isWhole);
        curves_.CloseRing();
    } else {
        stops_.clear();
        RollAlong(line, BufferStyle::End::Flat, isWhole);
        Stop &start = stops_.front(), &end = stops_.back();
        const bool isRound = style_.ends == BufferStyle::End::Round;
        start.in = isRound ? LeftNormal(start.out) : start.out;
        end.out = isRound ? RightNormal(end.in) : end.in;
        start.corner = end.corner = isRound ? Corner::RoundEnd : Corner::FlatEnd;
        DrawStops(stops_);
    }
    curves_.divider = curves_.points.size();
    DrawAlong(back_);
    curves_.CloseRing();
}

}  // namespace ZEPH::topology

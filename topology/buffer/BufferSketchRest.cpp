// Finds and draws what a sketch lacks.

#include "topology/buffer/BufferSketch.h"
#include "topology/buffer/OutlineTree.h"

namespace ZEPH::topology {

void BufferSketch::ForgetHidden(const Shape& result, bool shrinks, double tolerance) {
    if (missing_.empty()) return;
    // The lines of a result's arcs lie within their circles. What was left out for lying within these circles is tried
    // that much smaller, and with finer arcs.
    const double sag = IsRound() ? pen_.Steps().Sag() * pen_.Radius() : 0, radius = pen_.Radius() - 1.05 * sag;
    const ArcSteps steps = IsRound() ? ArcSteps(radius, 0.25 * sag) : pen_.Steps();
    RawCurves trial;
    PlanePen smallPen(pen_.Style(), radius, steps, {radius}, trial);
    PlanePen fullPen(pen_.Style(), pen_.Radius(), steps, {pen_.Radius()}, trial);

    const OutlineTree outline(result, tolerance);
    const auto hidden = shrinks ? OutlineTree::Location::Outside : OutlineTree::Location::Inside;
    std::erase_if(missing_, [&](const Piece& piece) {
        const Stop &from = stops_[piece.number / 2], &to = stops_[(piece.number + 1) / 2];
        PlanePen& pen = piece.isDrawn ? fullPen : smallPen;
        trial.Clear();
        pen.Pass(from.at);
        if (piece.number % 2) {
            pen.Add(from.at, from.out);
            pen.Add(to.at, to.in);
            pen.Pass(to.at);
        } else if (from.corner == Corner::Inner) {
            pen.FillGap(from);
        } else {
            pen.Piece(from);
        }
        return outline.Locate(trial.points) == hidden;
    });
}

// The strips between two stops and the corners between those; at an end of the path, that too.
void BufferSketch::DrawLines(size_t first, size_t last) {
    pen_.BeginGroup();
    pen_.Pass(stops_[first].at);
    for (size_t i = first; i <= last; ++i) {
        const Stop& stop = stops_[i];
        if (i > first && i < last) {
            pen_.Turn(stop);
        } else if ((IsFirst(i) || IsLast(i)) && HasPiece(i)) {
            pen_.Piece(stop);
        } else {
            pen_.Add(stop.at, i == first ? stop.out : stop.in);
        }
    }
    for (size_t i = last; i > first; --i) pen_.Pass(stops_[i].at);
    pen_.Close();
    for (size_t i = first + 1; i < last; ++i) {
        if (HasGap(i)) pen_.FillGap(stops_[i]);
    }
}

void BufferSketch::DrawMissing(bool sampleWillDo) {
    constexpr size_t kCrowd = 4;  // pieces that follow closely
    constexpr size_t kSample = 32, kLeastStride = 3;
    const size_t stride = sampleWillDo ? std::max(missing_.size() / kSample, kLeastStride) : 1;
    std::vector<size_t> now;
    std::vector<Piece> later;
    for (size_t i = 0; i < missing_.size(); ++i) {
        const size_t number = missing_[i].number;
        const bool inCrowd = i + kCrowd < missing_.size() && missing_[i + kCrowd].number <= number + 2 * kCrowd;
        inCrowd&& i % stride ? later.push_back(missing_[i]) : now.push_back(number);
    }
    missing_ = std::move(later);

    // With a line more on both sides, pieces overlap their neighbours and leave no seam.
    constexpr size_t kMostLines = 5;  // whose spokes are drawn together
    const auto stopBefore = [&](size_t piece) { return piece / 2 - !IsFirst(piece / 2); };
    const auto stopAfter = [&](size_t piece) { return (piece + 1) / 2 + !IsLast((piece + 1) / 2); };
    for (auto piece = now.begin(); piece != now.end();) {
        const size_t first = stopBefore(*piece);
        size_t last = stopAfter(*piece);
        while (++piece != now.end() && stopBefore(*piece) < last && last < first + kMostLines) last = stopAfter(*piece);
        DrawLines(first, last);
    }
}

}  // namespace ZEPH::topology

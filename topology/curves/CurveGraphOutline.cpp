// The rings round what a rule keeps.

#include <algorithm>

#include "topology/curves/CurveGraph.h"

namespace ZEPH::topology {

// The side that goes on round the same places, which lie on its right.
uint32_t CurveGraph::NextOf(uint32_t side) const {
    const Star star = stars_[NodeOf(side ^ 1)];
    uint32_t rank = ranks_[side ^ 1];
    do {
        if (++rank == star.end) rank = star.first;
    } while (!IsOutline(sides_[rank].number));
    return sides_[rank].number;
}

bool CurveGraph::GoesOnTo(const Piece& piece, const Piece& next) const {
    if (piece.segment != next.segment || (piece.start < piece.end) != (next.start < next.end)) return false;
    const double step = std::fabs(piece.end - next.start);
    return step == 0 || (step == 1 && segments_[piece.segment].next == piece.segment);
}

// Appends the parts of a side to those of its ring.
void CurveGraph::AddSide(uint32_t side) {
    const size_t first = pieces_.size();
    ForEachPiece(side / 2, [&](uint32_t segment, double start, double end) {
        const auto [from, to] = std::visit([](const auto& core) { return std::pair(core.from, core.to); }, segments_[segment].core);
        pieces_.push_back({segment, start, end, from, to});
    });
    pieces_[first].from = points_[stops_[side / 2].node];
    pieces_.back().to = points_[stops_[stretches_[side / 2].next].node];
    if (side % 2 == 0) return;
    std::reverse(pieces_.begin() + static_cast<ptrdiff_t>(first), pieces_.end());
    for (size_t i = first; i < pieces_.size(); ++i) {
        std::swap(pieces_[i].start, pieces_[i].end);
        std::swap(pieces_[i].from, pieces_[i].to);
    }
}

// Where one segment goes on through a node at which no other part of the outline is, it stays whole.
void CurveGraph::AddRing(std::span<const uint32_t> sides, PolycurveData& result) {
    pieces_.clear();
    const auto outlinesAt = [&](uint32_t side) {
        const Star star = stars_[NodeOf(side)];
        return std::count_if(sides_.begin() + star.first, sides_.begin() + star.end,
                             [&](const Side& own) { return stretches_[own.number / 2].course != Course::Hidden; });
    };
    for (uint32_t side : sides) {
        size_t next = pieces_.size();
        AddSide(side);
        if (next == 0 || outlinesAt(side) > 2 || !GoesOnTo(pieces_[next - 1], pieces_[next])) continue;
        Piece& piece = pieces_[next - 1];
        piece.end += pieces_[next].end - pieces_[next].start;
        piece.to = pieces_[next].to;
        pieces_.erase(pieces_.begin() + static_cast<ptrdiff_t>(next));
    }
    if (pieces_.size() > 1 && outlinesAt(sides[0]) == 2 && GoesOnTo(pieces_.back(), pieces_.front())) {
        Piece& piece = pieces_.front();
        piece.start -= pieces_.back().end - pieces_.back().start;
        piece.from = pieces_.back().from;
        pieces_.pop_back();
    }
    result.StartPart();
    result.Add(pieces_.front().from);
    for (const Piece& piece : pieces_) AddPiece(piece, result);
}

void CurveGraph::AddPiece(const Piece& piece, PolycurveData& result) const {
    constexpr double kShortestArc = 10;  // tolerances; what spans no more becomes a line
    std::visit(
        [&](const auto& core) {
            const bool isWhole = piece.start == 0 && piece.end == 1 && piece.from == core.from && piece.to == core.to;
            if (isWhole) return result.AddCurve(core);
            const auto part = core.Stretch({piece.start, piece.from}, {piece.end, piece.to});
            if (part.IsNoLongerThan(kShortestArc * tolerances_.xy)) return result.Add(piece.to);
            result.AddCurve(part);
        },
        segments_[piece.segment].core);
}

PolycurveData CurveGraph::Trace() {
    PolycurveData result{.areas = true};
    haveSlivers_ = false;
    std::vector<bool> isTraced(stretches_.size());
    std::vector<uint32_t> path, positions(points_.size(), kNone);  // by node: where the path has left it
    for (uint32_t stretch = 0; stretch < stretches_.size(); ++stretch) {
        const Course course = stretches_[stretch].course;
        if (course == Course::Hidden || isTraced[stretch]) continue;
        uint32_t side = 2 * stretch + (course == Course::Backward);
        do {
            isTraced[side / 2] = true;
            positions[NodeOf(side)] = static_cast<uint32_t>(path.size());
            path.push_back(side);
            // Where the outline comes back to a node, what lies between is a ring of its own.
            if (const uint32_t position = positions[NodeOf(side ^ 1)]; position != kNone) {
                const std::span ring = std::span(path).subspan(position);
                AddRing(ring, result);
                for (uint32_t own : ring) positions[NodeOf(own)] = kNone;
                path.resize(position);
            }
            side = NextOf(side);
        } while (side / 2 != stretch);
    }
    return result;
}

}  // namespace ZEPH::topology

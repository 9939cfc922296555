#include "platform/topology/FaceGraph.h"

#include <algorithm>
#include <numeric>

#include "platform/topology/SideBelow.h"
#include "platform/topology/Arrays.h"

namespace ZEPH::topology {

void FaceGraph::Build(std::span<const GridPoint> points, std::span<const Edge> edges) {
    points_ = points;
    edges_ = edges;
    LinkSides();
    FindLoops();
    FindPieces();
    PlacePieces();
}

// Round the compass from the west by the south.
static bool Before(GridPoint a, GridPoint b) {
    const bool upperA = a.y > 0 || (a.y == 0 && a.x > 0), upperB = b.y > 0 || (b.y == 0 && b.x > 0);
    return upperA != upperB ? upperB : Cross(a, b) > 0;
}

void FaceGraph::LinkSides() {
    const size_t sides = edges_.size() * 2;
    starts_.assign(points_.size() + 2, 0);
    for (const Edge& edge : edges_) ++starts_[edge.from + 2], ++starts_[edge.to + 2];
    for (size_t i = 2; i < starts_.size(); ++i) starts_[i] += starts_[i - 1];
    SetSize(star_, sides);
    for (uint32_t side = 0; side < sides; ++side) star_[starts_[Origin(side) + 1]++] = side;

    SetSize(next_, sides);
    for (size_t node = 0; node < points_.size(); ++node) {
        const std::span<uint32_t> star(star_.data() + starts_[node], star_.data() + starts_[node + 1]);
        if (star.size() > 2) {
            const GridPoint centre = points_[node];
            SortFew(star.begin(), star.end(), [&](uint32_t a, uint32_t b) { return Before(points_[Target(a)] - centre, points_[Target(b)] - centre); });
        }
        for (size_t i = 0; i < star.size(); ++i) next_[star[i] ^ 1] = star[i + 1 < star.size() ? i + 1 : 0];
    }
}

void FaceGraph::FindLoops() {
    face_.assign(next_.size(), kNone);
    loops_.clear();
    for (uint32_t side = 0; side < next_.size(); ++side) {
        if (face_[side] != kNone) continue;
        const auto loop = static_cast<uint32_t>(loops_.size());
        loops_.push_back({side, kNone, {0, 0}});
        for (uint32_t s = side; face_[s] == kNone; s = next_[s]) face_[s] = loop;
    }
}

// The side that leaves a piece's leftmost node at the right hand of whoever comes from outside.
uint32_t FaceGraph::FirstOutward(uint32_t node) const {
    uint32_t first = star_[starts_[node]];
    for (uint32_t i = starts_[node] + 1; i < starts_[node + 1]; ++i) {
        if (Before(points_[Target(star_[i])] - points_[node], points_[Target(first)] - points_[node])) first = star_[i];
    }
    return first;
}

void FaceGraph::FindPieces() {
    pieces_.clear();
    order_.clear();
    constexpr uint32_t kFound = kNone - 1;
    for (uint32_t seed = 0; seed < loops_.size(); ++seed) {
        if (loops_[seed].face != kNone) continue;
        const auto first = static_cast<uint32_t>(order_.size());
        uint32_t leftmost = Origin(loops_[seed].side);
        loops_[seed].face = kFound;
        order_.push_back(seed);
        for (size_t i = first; i < order_.size(); ++i) {
            const Loop loop = loops_[order_[i]];
            uint32_t side = loop.side;
            do {
                if (LeftOf(points_[Origin(side)], points_[leftmost])) leftmost = Origin(side);
                Loop& other = loops_[face_[side ^ 1]];
                if (other.face == kNone) {
                    const Edge& edge = edges_[side >> 1];
                    const int sign = side & 1 ? 1 : -1;
                    other.face = kFound;
                    other.cover = {loop.cover[0] + sign * edge.cover[0], loop.cover[1] + sign * edge.cover[1]};
                    order_.push_back(face_[side ^ 1]);
                }
                side = next_[side];
            } while (side != loop.side);
        }
        pieces_.push_back({leftmost, face_[FirstOutward(leftmost)], first});
    }
}

std::vector<uint32_t> FaceGraph::FacesRound(std::span<const uint32_t> nodes) const {
    std::vector<uint32_t> faces(nodes.size(), 0);
    if (nodes.empty() || edges_.empty()) return faces;
    const SideBelow below(points_, edges_);
    for (size_t i = 0; i < nodes.size(); ++i) {
        const uint32_t side = below(points_[nodes[i]], [](uint32_t) { return false; });
        if (side != kNone) faces[i] = face_[side];
    }
    return faces;
}

void FaceGraph::PlacePieces() {
    covers_.assign(1, {0, 0});
    auto place = [&](size_t piece, uint32_t around) {
        const size_t end = piece + 1 < pieces_.size() ? pieces_[piece + 1].firstLoop : order_.size();
        const Cover outside = covers_[around], own = loops_[pieces_[piece].outer].cover;
        for (size_t i = pieces_[piece].firstLoop; i < end; ++i) {
            Loop& loop = loops_[order_[i]];
            if (order_[i] == pieces_[piece].outer) {
                loop.face = around;
                continue;
            }
            loop.face = static_cast<uint32_t>(covers_.size());
            covers_.push_back({outside[0] + loop.cover[0] - own[0], outside[1] + loop.cover[1] - own[1]});
        }
    };
    if (pieces_.size() == 1) {
        place(0, 0);
    } else if (!pieces_.empty()) {
        // From left to right, so that whatever lies round a piece has its faces before it.
        std::vector<uint32_t> leftToRight(pieces_.size()), pieceOf(loops_.size());
        std::iota(leftToRight.begin(), leftToRight.end(), 0);
        std::sort(leftToRight.begin(), leftToRight.end(), [&](uint32_t a, uint32_t b) { return LeftOf(points_[pieces_[a].leftmost], points_[pieces_[b].leftmost]); });
        for (uint32_t piece = 0, i = 0; i < order_.size(); ++i) {
            if (piece + 1 < pieces_.size() && i == pieces_[piece + 1].firstLoop) ++piece;
            pieceOf[order_[i]] = piece;
        }
        const SideBelow below(points_, edges_);
        for (uint32_t piece : leftToRight) {
            const uint32_t side = below(points_[pieces_[piece].leftmost], [&](uint32_t e) { return pieceOf[face_[2 * e]] == piece; });
            place(piece, side == kNone ? 0 : loops_[face_[side]].face);
        }
    }
    for (uint32_t& face : face_) face = loops_[face].face;
}

}  // namespace ZEPH::topology

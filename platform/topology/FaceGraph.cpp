/*
 * Works out the faces into which a net of edges cuts the plane, and the cover of each. Edge e has
 * two sides, 2e and 2e + 1, that run opposite ways, and a side's face lies at its right hand.
 * Sides are linked into loops, loops that share edges into pieces, and each piece is then set into
 * the face round it. Each step of Build needs the one before, and until the last one ends `face_`
 * holds numbers of loops, not of faces.
 */
#include "platform/topology/FaceGraph.h"

#include <algorithm>
#include <numeric>

#include "platform/topology/SideBelow.h"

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
    // The lower half of the plane, with due west, comes before the upper half, with due east;
    // within a half the cross product decides. So (-1, 0) comes first, then (0, -1), (1, 0) and
    // (0, 1).
    const bool upperA = a.y > 0 || (a.y == 0 && a.x > 0), upperB = b.y > 0 || (b.y == 0 && b.x > 0);
    return upperA != upperB ? upperB : Cross(a, b) > 0;
}

void FaceGraph::LinkSides() {
    const size_t sides = edges_.size() * 2;
    // Counts are kept two places up, so that filling `star_` moves starts_[node + 1] from the
    // beginning of the node's sides to their end. Afterwards a node's sides stand from
    // starts_[node] to starts_[node + 1].
    starts_.assign(points_.size() + 2, 0);
    for (const Edge& edge : edges_) ++starts_[edge.from + 2], ++starts_[edge.to + 2];
    for (size_t i = 2; i < starts_.size(); ++i) starts_[i] += starts_[i - 1];
    star_.resize(sides);
    for (uint32_t side = 0; side < sides; ++side) star_[starts_[Origin(side) + 1]++] = side;

    next_.resize(sides);
    for (size_t node = 0; node < points_.size(); ++node) {
        const std::span<uint32_t> star(star_.data() + starts_[node], star_.data() + starts_[node + 1]);
        if (star.size() > 2) {
            const GridPoint centre = points_[node];
            std::sort(star.begin(), star.end(),
                      [&](uint32_t a, uint32_t b) { return Before(points_[Target(a)] - centre, points_[Target(b)] - centre); });
        }
        // Whoever arrives along the twin of star[i] goes on by the next side counterclockwise, the
        // sharpest turn to the right. At a node with a single side that is the way back.
        for (size_t i = 0; i < star.size(); ++i) next_[star[i] ^ 1] = star[i + 1 < star.size() ? i + 1 : 0];
    }
}

void FaceGraph::FindLoops() {
    face_.assign(next_.size(), kNone);
    loopSide_.clear();
    for (uint32_t side = 0; side < next_.size(); ++side) {
        if (face_[side] != kNone) continue;
        const auto loop = static_cast<uint32_t>(loopSide_.size());
        loopSide_.push_back(side);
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
    loopPiece_.assign(loopSide_.size(), kNone);
    loopCover_.resize(loopSide_.size());
    std::vector<uint32_t> waiting;
    for (uint32_t seed = 0; seed < loopSide_.size(); ++seed) {
        if (loopPiece_[seed] != kNone) continue;
        const auto piece = static_cast<uint32_t>(pieces_.size());
        uint32_t leftmost = Origin(loopSide_[seed]);
        loopPiece_[seed] = piece;
        // Covers are relative to the seed's loop for now; PlacePieces shifts them once the
        // surroundings are known.
        loopCover_[seed] = {0, 0};
        waiting.push_back(seed);
        while (!waiting.empty()) {
            const uint32_t loop = waiting.back();
            waiting.pop_back();
            uint32_t side = loopSide_[loop];
            do {
                const uint32_t node = Origin(side), other = face_[side ^ 1];
                if (LeftOf(points_[node], points_[leftmost])) leftmost = node;
                if (loopPiece_[other] == kNone) {
                    const Edge& edge = edges_[side >> 1];
                    // The loop of an even side has the edge's cover more than the loop of its odd
                    // twin.
                    const int sign = side & 1 ? 1 : -1;
                    loopPiece_[other] = piece;
                    loopCover_[other] = {loopCover_[loop][0] + sign * edge.cover[0], loopCover_[loop][1] + sign * edge.cover[1]};
                    waiting.push_back(other);
                }
                side = next_[side];
            } while (side != loopSide_[loop]);
        }
        pieces_.push_back({leftmost, face_[FirstOutward(leftmost)]});
    }
}

std::vector<uint32_t> FaceGraph::FacesRound(std::span<const uint32_t> nodes) const {
    std::vector<uint32_t> faces(nodes.size(), 0);
    if (nodes.empty() || edges_.empty()) return faces;
    const SideBelow below(points_, edges_);
    for (size_t i = 0; i < nodes.size(); ++i) {
        // No edge is passed over here. A node with nothing below it stays in face 0.
        const uint32_t side = below(points_[nodes[i]], [](uint32_t) { return false; });
        if (side != kNone) faces[i] = face_[side];
    }
    return faces;
}

void FaceGraph::PlacePieces() {
    // From left to right, so that whatever lies round a piece has its faces before it.
    std::vector<uint32_t> order(pieces_.size());
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(), [&](uint32_t a, uint32_t b) { return LeftOf(points_[pieces_[a].leftmost], points_[pieces_[b].leftmost]); });

    std::vector<uint32_t> loopFace(loopSide_.size(), kNone);
    covers_.assign(1, {0, 0});
    const auto below = pieces_.size() > 1 ? std::make_unique<SideBelow>(points_, edges_) : nullptr;

    // Loops in the order of their pieces.
    std::vector<uint32_t> starts(pieces_.size() + 2, 0), loops(loopSide_.size());
    for (uint32_t piece : loopPiece_) ++starts[piece + 2];
    for (size_t i = 2; i < starts.size(); ++i) starts[i] += starts[i - 1];
    for (uint32_t loop = 0; loop < loops.size(); ++loop) loops[starts[loopPiece_[loop] + 1]++] = loop;

    for (uint32_t piece : order) {
        uint32_t around = 0;
        if (below) {
            // The piece's own edges are passed over, as some of them begin at this very node. Any
            // other edge below it reaches at least as far to the left, so the piece of that edge
            // already has its faces.
            const uint32_t side = (*below)(points_[pieces_[piece].leftmost], [&](uint32_t e) { return loopPiece_[face_[2 * e]] == piece; });
            if (side != kNone) around = loopFace[face_[side]];
        }
        const Cover outside = covers_[around], own = loopCover_[pieces_[piece].outer];
        for (uint32_t i = starts[piece]; i < starts[piece + 1]; ++i) {
            const uint32_t loop = loops[i];
            if (loop == pieces_[piece].outer) {
                // The outer loop is no face of its own but one more rim of the face around.
                loopFace[loop] = around;
                continue;
            }
            const Cover& cover = loopCover_[loop];
            loopFace[loop] = static_cast<uint32_t>(covers_.size());
            // Shifts the covers so that the outer loop would get that of the face around. With 0
            // for the seed, -1 for the outer loop and 0 outside, the seed's face has 0 + 0 - (-1)
            // = 1.
            covers_.push_back({outside[0] + cover[0] - own[0], outside[1] + cover[1] - own[1]});
        }
    }
    // Comes last, since the search above still reads `face_` as loops.
    for (uint32_t& face : face_) face = loopFace[face];
}

}  // namespace ZEPH::topology

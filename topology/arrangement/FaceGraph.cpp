/*
 * Walks the sides of a net into closed loops, joins these into connected pieces, and numbers the
 * faces between them with the cover of each. Build takes its steps in a fixed order, each from the
 * results of the former: links, loops, pieces, and at last the places of the pieces within one
 * another. Until the end of that last step face_ holds numbers of loops, afterwards numbers of
 * faces. Face 0 is the outside, with no cover.
 */
#include "topology/arrangement/FaceGraph.h"

#include <algorithm>
#include <numeric>

#include "topology/arrangement/SideBelow.h"

namespace ZEPH::topology {

void FaceGraph::Build(std::span<const GridPoint> points, std::span<const Edge> edges, const Watch& work) {
    work_ = work;
    points_ = points;
    edges_ = edges;
    LinkSides();
    FindLoops();
    FindPieces();
    PlacePieces();
    // Only the steps of Build read these three; queries need the links, faces and covers alone. A
    // small graph keeps them for the next Build.
    if (edges.size() <= Net::kLarge) return;
    Release(loops_);
    Release(pieces_);
    Release(order_);
}

// Of two sides from one node, round the compass from the west by the south.
bool FaceGraph::IsBefore(uint32_t side, uint32_t other) const {
    const GridPoint centre = points_[Origin(side)];
    const GridPoint a = points_[Target(side)] - centre, b = points_[Target(other)] - centre;
    // Due west counts as lower and due east as upper, so two sides of the same half are less than
    // a half turn apart, and the cross product can order them.
    const bool upperA = a.y > 0 || (a.y == 0 && a.x > 0), upperB = b.y > 0 || (b.y == 0 && b.x > 0);
    return upperA != upperB ? upperB : Cross(a, b) > 0;
}

void FaceGraph::LinkSides() {
    stars_.Fill(points_.size(), [&](auto put) {
        for (uint32_t e = 0; e < edges_.size(); ++e) {
            work_.Spend(1);
            put(edges_[e].from, 2 * e);
            put(edges_[e].to, 2 * e + 1);
        }
    });
    SetSize(next_, 2 * edges_.size());
    for (size_t node = 0; node < points_.size(); ++node) {
        const std::span<uint32_t> star = stars_[node];
        work_.Spend(star.size());
        if (star.size() > 2) SortFew(star.begin(), star.end(), [&](uint32_t a, uint32_t b) { return IsBefore(a, b); });
        // Whoever arrives goes on with the side counterclockwise after the way back, which keeps
        // the same face on the right. With a star of 1, 4, 7, side 0 leads to 4, 5 to 7 and 6 to
        // 1. At a dead end the walk turns back.
        for (size_t i = 0; i < star.size(); ++i) next_[star[i] ^ 1] = star[i + 1 < star.size() ? i + 1 : 0];
    }
}

void FaceGraph::FindLoops() {
    SetAll(face_, next_.size(), kNone);
    loops_.clear();
    for (uint32_t side = 0; side < next_.size(); ++side) {
        work_.Spend(1);
        if (face_[side] != kNone) continue;
        const auto loop = static_cast<uint32_t>(loops_.size());
        loops_.push_back({side, kNone, {0, 0}});
        // Each side is the next of exactly one side, so a walk can only close where it began.
        for (uint32_t s = side; face_[s] == kNone; s = next_[s]) face_[s] = loop;
    }
}

// The side that leaves a piece's leftmost node at the right hand of whoever comes from outside.
uint32_t FaceGraph::FirstOutward(uint32_t node) const {
    // A minimum, not the star's first entry, because LinkSides leaves stars of two unsorted.
    return std::ranges::min(Star(node), [&](uint32_t a, uint32_t b) { return IsBefore(a, b); });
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
        // The row is queue and result at once: it grows while it is walked, hence the index.
        for (size_t i = first; i < order_.size(); ++i) {
            const Loop loop = loops_[order_[i]];
            uint32_t side = loop.side;
            do {
                work_.Spend(1);
                if (LeftOf(points_[Origin(side)], points_[leftmost])) leftmost = Origin(side);
                Loop& other = loops_[face_[side ^ 1]];
                if (other.face == kNone) {
                    const Edge& edge = edges_[side >> 1];
                    // An edge's cover is what its right has more than its left. From the right of
                    // an even side across to its left it is taken away, as from {1, 0} over {1, 0}
                    // to {0, 0}; from an odd side it is added.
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
    if (nodes.empty()) return {};
    std::vector<uint32_t> faces = SidesBelow(points_, edges_, nodes, work_);
    for (uint32_t& side : faces) side = side == kNone ? 0 : face_[side];
    return faces;
}

std::span<const uint32_t> FaceGraph::LoopsOf(uint32_t piece) const {
    const size_t end = piece + 1 < pieces_.size() ? pieces_[piece + 1].firstLoop : order_.size();
    return {order_.data() + pieces_[piece].firstLoop, order_.data() + end};
}

// Its outer loop belongs to the face round it, and each other loop makes a new face.
void FaceGraph::PlacePiece(uint32_t piece, uint32_t faceAround) {
    // Copies, as covers_ grows below. A loop's cover counts from the piece's first loop, so the
    // outer loop's is subtracted: with 2 outside, -1 for the outer loop and 0 for another, the new
    // face has 2 + 0 + 1 = 3.
    const Cover outside = covers_[faceAround], own = loops_[pieces_[piece].outer].cover;
    for (uint32_t number : LoopsOf(piece)) {
        Loop& loop = loops_[number];
        if (number == pieces_[piece].outer) {
            loop.face = faceAround;
            continue;
        }
        loop.face = static_cast<uint32_t>(covers_.size());
        covers_.push_back({outside[0] + loop.cover[0] - own[0], outside[1] + loop.cover[1] - own[1]});
    }
}

void FaceGraph::PlacePieces() {
    covers_.assign(1, {0, 0});
    if (pieces_.size() == 1) {
        PlacePiece(0, 0);
    } else if (!pieces_.empty()) {
        // From left to right, so that whatever lies round a piece has its faces before it.
        std::vector<uint32_t> leftToRight(pieces_.size()), leftmost(pieces_.size());
        std::iota(leftToRight.begin(), leftToRight.end(), 0);
        std::ranges::sort(leftToRight, LeftOf, [&](uint32_t piece) { return points_[pieces_[piece].leftmost]; });
        std::ranges::transform(leftToRight, leftmost.begin(), [&](uint32_t piece) { return pieces_[piece].leftmost; });
        const std::vector<uint32_t> below = SidesBelow(points_, edges_, leftmost, work_);
        for (size_t i = 0; i < below.size(); ++i) {
            PlacePiece(leftToRight[i], below[i] == kNone ? 0 : loops_[face_[below[i]]].face);
        }
    }
    // Has to come last, since the search for what lies below still reads face_ as loops.
    for (uint32_t& face : face_) face = loops_[face].face;
}

}  // namespace ZEPH::topology

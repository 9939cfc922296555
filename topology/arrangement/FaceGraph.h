// Half-edges round their nodes, the faces that they enclose, and how often each operand covers each face.

#pragma once

#include "topology/arrangement/Arrangement.h"
#include "topology/base/Buckets.h"
#include "topology/arrangement/Net.h"

namespace ZEPH::topology {

// Edge e has two sides, 2e from its `from` to its `to` and 2e + 1 back, each with its face on the right.
class FaceGraph {
public:
    // Edges must not be points. Both spans have to stay as they are.
    void Build(std::span<const GridPoint> points, std::span<const Edge> edges, const Watch& = {});

    // Is told of the work on the graph, and on results that are taken from it.
    const Watch& Work() const { return work_; }

    uint32_t Origin(uint32_t side) const { return side & 1 ? edges_[side >> 1].to : edges_[side >> 1].from; }
    uint32_t Target(uint32_t side) const { return Origin(side ^ 1); }
    uint32_t Next(uint32_t side) const { return next_[side]; }
    uint32_t FaceOf(uint32_t side) const { return face_[side]; }
    const Cover& CoverOf(uint32_t face) const { return covers_[face]; }
    const Cover& CoverRightOf(uint32_t side) const { return covers_[face_[side]]; }

    uint32_t Sides() const { return static_cast<uint32_t>(next_.size()); }
    uint32_t Faces() const { return static_cast<uint32_t>(covers_.size()); }
    std::span<const GridPoint> Points() const { return points_; }
    std::span<const Edge> Edges() const { return edges_; }

    // The sides that begin at a node, counterclockwise.
    std::span<const uint32_t> Star(uint32_t node) const { return stars_[node]; }

    // The faces in which points lie that no edge touches.
    std::vector<uint32_t> FacesRound(std::span<const uint32_t> nodes) const;

private:
    struct Piece {           // of the graph, connected through its edges
        uint32_t leftmost;   // node; of several, the lowest
        uint32_t outer;      // the loop round it
        uint32_t firstLoop;  // of a row in order_
    };
    struct Loop {
        uint32_t side;  // one of its own
        uint32_t face;
        Cover cover;  // beside the first loop of the same piece
    };

    bool IsBefore(uint32_t side, uint32_t other) const;
    void LinkSides();
    void FindLoops();
    void FindPieces();
    void PlacePieces();
    void PlacePiece(uint32_t piece, uint32_t faceAround);
    std::span<const uint32_t> LoopsOf(uint32_t piece) const;
    uint32_t FirstOutward(uint32_t node) const;

    Watch work_;
    std::span<const GridPoint> points_;
    std::span<const Edge> edges_;
    Buckets stars_;                      // sides by origin, counterclockwise
    std::vector<uint32_t> next_, face_;  // face_ holds loops until these have their faces
    std::vector<Cover> covers_;
    std::vector<Loop> loops_;
    std::vector<Piece> pieces_;
    std::vector<uint32_t> order_;  // loops by piece, while these are being found
};

}  // namespace ZEPH::topology

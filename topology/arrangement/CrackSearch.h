// The search for intersections that noding needs, cell by cell of a raster: finds where edges have to be cut, at
// vertices beside them, and where two of them cross.

#pragma once

#include <optional>

#include "topology/arrangement/Net.h"
#include "topology/arrangement/NodeIndex.h"

namespace ZEPH::topology {

// A vertex cuts an edge when it lies within so many tolerances of it.
struct Reach {
    double any;
    double inCorners;   // where the edge is short, and the vertex a neighbour of one of its ends
    bool ofGivenLines;  // or of the line as it was given, before its ends became other vertices
};

class CrackSearch {
public:
    // Answers with the cracks; new nodes come into the net. In a crowd, where there are more cracks for each node than
    // the limit, the search is left incomplete.
    std::vector<uint64_t>& Run(Net&, Reach, size_t limit, const Watch&);
    bool HasMetCrowd() const { return hasSown_ || IsOverLimit(); }

    // After a run, the same without crossings and without a limit.
    std::vector<uint64_t>& RunAtNodes(Net&, double reach, const NodeIndex&);

private:
    static constexpr size_t kFewestNodes = 10'000;  // a smaller net counts for so many

    // What an edge has to be tested against. Lists of edges are in this order.
    enum Need : uint8_t {
        kAll,
        kFresh,       // a part of a tested edge: all that are not tested, and neighbours
        kNeighbours,  // a tested edge beside one of the former
        kUntested,
    };

    bool IsOverLimit() const { return cracks_.size() > limit_ * std::max(net_->points.size(), kFewestNodes); }
    void Begin(Net&, double reach);
    void SortByNeed();

    // Each looks for the cracks inside a cell only; edges that pass through several cells meet there
    // again and again.
    void Divide(std::span<const uint32_t> edges, const Box& cell, const Watch&);
    bool Sow(std::span<const uint32_t> edges, const Box& cell, const Watch&);
    void TestAll(std::span<const uint32_t> edges, const Box& cell);
    void TestMany(std::span<const uint32_t> edges, const Box& cell, const Watch&);
    void TestNodes(std::span<const uint32_t> nodes, std::span<const uint32_t> edges, const Box& cell, const Watch&);
    void TestPair(uint32_t i, uint32_t j, const Box& cell);
    void TestApart(uint32_t i, uint32_t j, const Box& cell);  // edges without a common node
    void TestEnds(uint32_t i, uint32_t beside, const Box& cell);
    void TestNode(uint32_t node, uint32_t edge);

    std::optional<GridPoint> PlainCrossing(uint32_t i, uint32_t j, const Box& cell) const;
    uint32_t NodeAt(GridPoint);
    double Cross(GridPoint, GridPoint) const;
    bool IsWithin(double reach2, GridPoint p, GridPoint a, GridPoint b) const;
    bool IsBeside(GridPoint p, GridPoint a, GridPoint b) const { return IsWithin(reach2_, p, a, b); }
    bool IsOnGivenLine(uint32_t stretch, uint32_t end, uint32_t border) const;
    void Crack(uint32_t edge, uint32_t node) { cracks_.push_back(CrackOf(edge, node)); }
    template <class Visit>
    void ForEachCell(uint32_t edge, const Raster&, Visit&&) const;

    Net* net_ = nullptr;
    const Edge* edges_ = nullptr;  // the net's
    const GridPoint* points_ = nullptr;
    double tolerance_ = 0, reach2_ = 0, cornerReach2_ = 0;
    bool wide_ = false, hasSown_ = false, looksAtGiven_ = false;
    size_t limit_ = 0;
    std::vector<Box> boxes_;        // by edge, a little wider than half the tolerance
    std::vector<Need> needs_;       // by edge
    std::vector<uint32_t> order_;   // edges by need
    std::vector<uint8_t> touched_;  // nodes of edges that are not tested
    std::vector<uint64_t> cracks_;
};

}  // namespace ZEPH::topology

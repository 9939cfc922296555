// Finds where the edges of a net have to be cut: at vertices beside them, and where two of them cross.

#pragma once

#include "platform/topology/Buckets.h"
#include "platform/topology/Net.h"
#include "platform/topology/Raster.h"

namespace ZEPH::topology {

class CrackSearch {
public:
    // A vertex cuts an edge when it lies within `reach` tolerances of it. Each crack is the edge's
    // number, in the upper half, and the node's. New nodes come into the net.
    std::vector<uint64_t>& Run(Net&, double reach, const Watch&);

    // The same without crossings: `nodes` has its nodes by cell of the raster.
    std::vector<uint64_t>& RunAtNodes(Net&, const Raster&, const Buckets& nodes);

private:
    // What an edge has to be tested against. Lists of edges are in this order.
    enum Need : uint8_t {
        kAll,
        kFresh,                 // a part of a tested edge: all that are not tested, and neighbours
        kNeighbours,            // a tested edge beside one of the former
        kUntested,
    };

    void Begin(Net&, double reach);
    void SortByNeed();

    // Each looks for the cracks inside a cell only; edges that pass through several cells meet there
    // again and again.
    void Divide(std::span<const uint32_t> edges, const Box& cell, const Watch& = {});
    void TestAll(std::span<const uint32_t> edges, const Box& cell);
    void TestMany(std::span<const uint32_t> edges, const Box& cell);
    void TestPair(uint32_t i, uint32_t j, const Box& cell);
    void TestApart(uint32_t i, uint32_t j, const Box& cell);        // edges without a common node
    void TestEnds(uint32_t i, uint32_t beside, const Box& cell);

    double Cross(GridPoint, GridPoint) const;
    bool IsBeside(GridPoint p, GridPoint a, GridPoint b) const;
    void Crack(uint32_t edge, uint32_t node) { cracks_.push_back(uint64_t{edge} << 32 | node); }
    template <class Visit> void ForEachCell(uint32_t edge, const Raster&, Visit&&) const;

    Net* net_ = nullptr;
    const Edge* edges_ = nullptr;       // the net's
    const GridPoint* points_ = nullptr;
    double tolerance_ = 0, reach2_ = 0;
    bool wide_ = false;
    std::vector<Box> boxes_;            // by edge, a little wider than half the tolerance
    std::vector<Need> needs_;           // by edge
    std::vector<uint32_t> order_;       // edges by need
    std::vector<uint8_t> touched_;      // nodes of edges that are not tested
    std::vector<uint64_t> cracks_;
};

}  // namespace ZEPH::topology

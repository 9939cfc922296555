// Noding with snap rounding: edges between vertices are cut wherever they meet, pass after pass, until nothing changes.
// This turns loose lines into a planar graph.

#pragma once

#include <memory>

#include "topology/arrangement/VertexStore.h"
#include "topology/base/Watch.h"

namespace ZEPH::topology {

// How much is known about an edge from earlier passes.
enum class Tested : uint8_t {
    No,
    AsPart,  // of a longer edge, which it follows to within a grid unit
    Yes,
};

struct Edge {
    uint32_t from, to;  // a point is an edge that ends where it begins
    int32_t cover[2];   // how many more times each operand covers the right side than the left
    uint32_t source;    // the first input line that runs here, or a list in SourceLists
    uint8_t marks;      // what else than rings runs here
    Tested tested = Tested::No;
    uint16_t cohort = 0;  // edges of one cohort, other than 0, are known not to meet
};

// A node at which an edge is to be cut. Cracks sort by their edges.
inline uint64_t CrackOf(uint32_t edge, uint32_t node) { return uint64_t{edge} << 32 | node; }

enum Mark : uint8_t { kLine0 = 1, kLine1 = 2, kPoint0 = 4, kPoint1 = 8 };

// The input lines that share an edge. Numbers below the first list's are single lines.
class SourceLists {
public:
    struct Item {
        uint32_t line;
        uint32_t next : 31, reversed : 1;
    };
    static constexpr uint32_t kEnd = 0x7FFFFFFF;

    void Reset(uint32_t lines) {
        lines_ = lines;
        items_.clear();
    }
    uint32_t Join(uint32_t first, uint32_t second, bool opposed);

    bool IsList(uint32_t source) const { return source >= lines_; }
    uint32_t AnyLineOf(uint32_t source) const { return IsList(source) ? items_[source - lines_].line : source; }
    bool IsShorter(uint32_t first, uint32_t second) const;

    // visit(line, reversed)
    template <class Visit>
    void ForEach(uint32_t source, Visit&& visit) const {
        if (source < lines_) return visit(source, false);
        for (uint32_t i = source - lines_; i != kEnd; i = items_[i].next) {
            visit(items_[i].line, items_[i].reversed != 0);
        }
    }

private:
    uint32_t lines_ = 0;
    std::vector<Item> items_;
};

class CrackSearch;
class Inputs;

class Net {
public:
    Net(const Inputs&, VertexStore&);
    ~Net();

    // With lists, edges keep all their sources and none is dropped; without, edges that separate
    // nothing vanish as soon as they are merged.
    void KeepSources(SourceLists* lists) { lists_ = lists; }

    // Merging and cutting tell of their work too, also before and after settling.
    void Tell(const Watch& work) { work_ = work; }

    std::vector<GridPoint> points;   // the nodes
    std::vector<uint32_t> vertices;  // where they are in the store
    std::vector<Edge> edges;         // between nodes

    // Takes edges between vertices of the store, and leaves one between any two.
    void Load(std::vector<Edge>& edges);

    // The same for edges that are not to be loaded yet.
    void MergeLoose(std::vector<Edge>& edges);

    // Cuts the edges until no vertex lies within 0.7 tolerances of an edge that it does not belong to,
    // and no two edges cross. At first a vertex cuts what it has within the whole tolerance. Edges stay within
    // three tolerances of their input lines, and in crowds within about six.
    void Settle(const Watch& watch) { SettleFrom(0, watch); }
    bool IsSettled(const Watch&);

    // Whether settling has taken an edge off its line by more than rounding does.
    bool HasBent() const { return hasBent_; }

    // Cuts a settled net once more.
    void Cut(std::vector<uint64_t>& cracks, const Watch&);

    static constexpr double kSettledReach = 0.7;
    static constexpr size_t kLarge = 1 << 16;  // edges from which on memory is worth giving back

private:
    friend class CrackSearch;

    void CutAtNodes(uint32_t stride, double reach, const Watch&);
    void ThinCrowds(double reach, const Watch&);
    void SettleFrom(int pass, Watch);
    void CutTested(std::vector<uint64_t>& cracks, bool followsClosely);
    void HoldToLine(uint32_t edge, std::span<uint64_t> cracks);
    void SortCracks(std::vector<uint64_t>& cracks) const;
    void HoldToLines(std::vector<uint64_t>& cracks);
    void Compact();
    void Merge(size_t nodes);
    void MergeSorted();
    void Split(std::vector<uint64_t>& cracks, bool followsClosely);
    uint32_t NodeOf(uint32_t vertex);
    uint32_t NodeAt(GridPoint);
    void ReleaseScratch();

    const Inputs& inputs_;
    VertexStore& store_;
    SourceLists* lists_ = nullptr;
    Watch work_;
    bool hasBent_ = false;
    std::vector<uint32_t> nodeOf_;  // by vertex of the store
    std::vector<uint32_t> heads_, chain_;
    std::vector<Edge> spare_;
    std::vector<std::pair<double, uint32_t>> stops_;  // nodes along an edge
    std::unique_ptr<CrackSearch> search_;
};

}  // namespace ZEPH::topology

// All pairs of two collections, tile by tile. One arrangement of everything would spend most of its time on getting
// and fetching memory; that of a tile stays in the cache and serves the next. Plain pairs need none at all.

#include <algorithm>
#include <deque>

#include "topology/base/Buckets.h"
#include "topology/operations/PlainPair.h"
#include "topology/operations/Relator.h"

namespace ZEPH::topology {

namespace {

constexpr size_t kTilePoints = 1 << 13;
constexpr double kMostGrowth = 1.25;   // of a tile's points by halving it, as both halves get what lies between
constexpr size_t kPairsForPoint = 32;  // so many boxes are compared in the time that a point is arranged

struct Member {
    Box box;          // as far as clustering can move it
    uint32_t number;  // in its collection
    uint32_t points;
};

using Members = std::vector<Member>;
using Tile = std::array<Members, 2>;  // each pair that may meet is in just one tile

Members MembersOf(std::span<const Feature> features, double margin) {
    Members members;
    members.reserve(features.size());
    for (uint32_t f = 0; f < features.size(); ++f) {
        Member member{Box::Empty(), f, 0};
        for (const Path& path : features[f].paths) {
            if (!std::ranges::all_of(path.points, IsFinite)) throw kOutOfBounds;
            member.box.Add(Box::Round(path.points, margin));
            member.points += static_cast<uint32_t>(path.points.size());
        }
        if (member.points > 0) members.push_back(member);
    }
    return members;
}

Box BoxOf(std::span<const Member> members) {
    Box box = Box::Empty();
    for (const Member& member : members) box.Add(member.box);
    return box;
}

size_t PointsOf(const Members& members) {
    size_t points = 0;
    for (const Member& member : members) points += member.points;
    return points;
}

size_t PointsOf(const Tile& tile) { return PointsOf(tile[0]) + PointsOf(tile[1]); }

// Some members of one collection, and those of the other that come near to them.
Tile TileOf(int collection, std::span<const Member> own, const Members& others) {
    Tile tile;
    tile[collection].assign(own.begin(), own.end());
    const Box box = BoxOf(own);
    const auto isNear = [&](const Member& other) { return other.box.Meets(box); };
    std::ranges::copy_if(others, std::back_inserter(tile[1 - collection]), isNear);
    return tile;
}

// Parts the collection that has more points, across its longer side.
std::array<Tile, 2> HalvesOf(const Tile& tile) {
    const int parted = tile[0].size() == 1 || (tile[1].size() > 1 && PointsOf(tile[1]) > PointsOf(tile[0]));
    Members own = tile[parted];
    const Box box = BoxOf(own);
    const bool wide = box.x1 - box.x0 > box.y1 - box.y0;
    const auto positionOf = [&](const Member& m) { return wide ? m.box.x0 + m.box.x1 : m.box.y0 + m.box.y1; };
    const size_t half = own.size() / 2;
    std::ranges::nth_element(own, own.begin() + half, {}, positionOf);
    return {TileOf(parted, std::span(own).first(half), tile[1 - parted]),
            TileOf(parted, std::span(own).subspan(half), tile[1 - parted])};
}

// The members that one collection has in a tile, each loaded as a ring when it is first asked for.
class Rings {
public:
    void Reset(size_t members) {
        rings_.resize(std::max(rings_.size(), members));  // they keep their memory
        isPlain_.assign(members, std::nullopt);
    }

    // Null for a member that is no plain ring.
    const PlainRing* At(uint32_t position, const Grid& grid, const Feature& feature) {
        if (!isPlain_[position]) isPlain_[position] = rings_[position].Load(grid, feature, PlainRing::Trust::Nothing);
        return *isPlain_[position] ? &rings_[position] : nullptr;
    }

private:
    std::vector<PlainRing> rings_;
    std::vector<std::optional<bool>> isPlain_;
};

class Tiling {
public:
    Tiling(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second)
        : frame_(frame), features_{first, second} {}

    std::deque<RelatedPair> Run(const Watch& watch) {
        const double margin = grid_.Tolerance() / frame_.units;
        Divide({MembersOf(features_[0], margin), MembersOf(features_[1], margin)}, watch);
        return std::move(pairs_);
    }

private:
    void Divide(const Tile&, const Watch&);
    void DivideHeap(const Tile&, const Watch&);
    bool RelateRings(const Tile&, uint32_t a, uint32_t b);
    Tile RelatePlainly(const Tile&, const Watch&);
    void RelateByArrangement(Tile, const Watch&);

    const Frame frame_;
    const std::array<std::span<const Feature>, 2> features_;
    Grid grid_{frame_};  // with its corner at the tile
    std::array<Rings, 2> rings_;
    PlainPair plain_;
    std::vector<RelatedPair> found_;  // by index in the tile
    Arrangement arrangement_{frame_};
    std::deque<RelatedPair> pairs_;  // a vector would get its memory several times over
};

void Tiling::Divide(const Tile& tile, const Watch& watch) {
    watch.At(0);
    if (tile[0].empty() || tile[1].empty()) return;
    const size_t points = PointsOf(tile), pairs = tile[0].size() * tile[1].size();
    if (points > kTilePoints && pairs > 1) {
        const std::array<Tile, 2> halves = HalvesOf(tile);
        const double first = PointsOf(halves[0]), both = first + PointsOf(halves[1]);
        if (both <= kMostGrowth * points) {
            Divide(halves[0], watch.Part(0, first / both));
            Divide(halves[1], watch.Part(first / both, 1));
            return;
        }
    }
    const bool comparesBoxes = points <= kTilePoints && pairs <= kPairsForPoint * points;
    if (!comparesBoxes) return RelateByArrangement(tile, watch);
    RelateByArrangement(RelatePlainly(tile, watch.Part(0, 0.5)), watch.Part(0.5, 1));
}

// Whatever the halves have in common, small tiles are quicker than all of a heap at once.
void Tiling::DivideHeap(const Tile& tile, const Watch& watch) {
    if (tile[0].size() * tile[1].size() <= kFewPairs) return Divide(tile, watch);
    const std::array<Tile, 2> halves = HalvesOf(tile);
    DivideHeap(halves[0], watch.Part(0, 0.5));
    DivideHeap(halves[1], watch.Part(0.5, 1));
}

// Whether the two at these indexes of the tile are a plain pair.
bool Tiling::RelateRings(const Tile& tile, uint32_t a, uint32_t b) {
    const Feature &first = features_[0][tile[0][a].number], &second = features_[1][tile[1][b].number];
    if (first.kind != Kind::Area || second.kind != Kind::Area) return false;
    const PlainRing* const one = rings_[0].At(a, grid_, first);
    const PlainRing* const other = one ? rings_[1].At(b, grid_, second) : nullptr;
    if (!other) return false;
    const std::optional<Matrix> matrix = plain_.Relate(*one, *other);
    if (matrix && Holds(Relation::Intersects, *matrix, Kind::Area, Kind::Area)) found_.push_back({a, b, *matrix});
    return matrix.has_value();
}

// Answers with the members that have other pairs than plain ones; all pairs among these are left to do.
Tile Tiling::RelatePlainly(const Tile& tile, const Watch& watch) {
    grid_.SetCorner({tile[0][0].box.x0, tile[0][0].box.y0});
    for (int collection : {0, 1}) rings_[collection].Reset(tile[collection].size());
    std::array isLeft{std::vector<bool>(tile[0].size()), std::vector<bool>(tile[1].size())};
    BoxRow boxes;
    boxes.Resize(tile[1].size());
    for (size_t b = 0; b < tile[1].size(); ++b) boxes.Set(b, tile[1][b].box);
    found_.clear();
    for (uint32_t a = 0; a < tile[0].size(); ++a) {
        watch.At(static_cast<double>(a) / tile[0].size());
        boxes.AllThatMeet(tile[0][a].box, [&](uint32_t b) {
            if (!tile[0][a].box.Meets(tile[1][b].box) || (isLeft[0][a] && isLeft[1][b])) return true;
            if (!RelateRings(tile, a, b)) isLeft[0][a] = isLeft[1][b] = true;
            return true;
        });
    }
    for (const auto& [a, b, matrix] : found_) {
        if (!isLeft[0][a] || !isLeft[1][b]) pairs_.push_back({tile[0][a].number, tile[1][b].number, matrix});
    }
    Tile rest;
    for (int collection : {0, 1}) {
        for (size_t i = 0; i < tile[collection].size(); ++i) {
            if (isLeft[collection][i]) rest[collection].push_back(tile[collection][i]);
        }
    }
    return rest;
}

void Tiling::RelateByArrangement(Tile tile, const Watch& watch) {
    if (tile[0].empty()) return;
    std::vector<Feature> features;
    for (int collection : {0, 1}) {
        std::ranges::sort(tile[collection], {}, &Member::number);  // points cluster round the earliest
        for (const Member& member : tile[collection]) features.push_back(features_[collection][member.number]);
    }
    const auto split = static_cast<uint32_t>(tile[0].size());
    const auto related = RelateInOneArrangement(arrangement_, frame_, features, split, watch.Part(0, 0.5));
    if (!related) return DivideHeap(tile, watch.Part(0.5, 1));
    for (const auto& [a, b, matrix] : *related) pairs_.push_back({tile[0][a].number, tile[1][b].number, matrix});
}

std::vector<RelatedPair> InOrder(const std::deque<RelatedPair>& pairs, size_t firsts) {
    Buckets byFirst;
    byFirst.Fill(firsts, [&](auto put) {
        for (uint32_t i = 0; i < pairs.size(); ++i) put(pairs[i].first, i);
    });
    std::vector<RelatedPair> sorted;
    sorted.reserve(pairs.size());
    for (size_t first = 0; first < firsts; ++first) {
        const std::span<uint32_t> own = byFirst[first];
        SortFew(own.begin(), own.end(), [&](uint32_t i, uint32_t j) { return pairs[i].second < pairs[j].second; });
        for (uint32_t i : own) sorted.push_back(pairs[i]);
    }
    return sorted;
}

}  // namespace

std::vector<RelatedPair> RelateAll(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second,
                                   const Progress& progress) {
    return InOrder(Tiling(frame, first, second).Run(Watch(progress)), first.size());
}

}  // namespace ZEPH::topology

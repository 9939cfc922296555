// Every face, edge and node tells which geometries meet there; what a geometry has outside another one follows
// from counting.

#include "topology/operations/Relator.h"

#include <algorithm>

#include "topology/operations/Collections.h"
#include "topology/operations/CoverWalk.h"

namespace ZEPH::topology {

namespace {

// A geometry's own faces, edges or nodes: those of its interior that have its dimension, and its boundary.
struct Extent {
    uint32_t interior = 0, boundary = 0;
};

struct Contact {
    uint32_t first, second;
    std::array<int8_t, 4> dimensions{-1, -1, -1, -1};  // interiors and boundaries with each other
    std::array<Extent, 2> shared;                      // how much of each lies in the other

    std::pair<uint32_t, uint32_t> Pair() const { return {first, second}; }
};

// The contacts by their pair of geometries.
class Contacts {
public:
    Contacts() : slots_(1024, kNone) {}

    Contact& operator()(uint32_t first, uint32_t second) {
        // What meets along one edge mostly meets along the next.
        if (last_ < all_.size() && all_[last_].Pair() == std::pair(first, second)) return all_[last_];
        uint32_t slot = SlotOf(first, second);
        if (slots_[slot] == kNone) {
            if (all_.size() * 2 >= slots_.size()) {
                slots_.assign(slots_.size() * 2, kNone);
                for (uint32_t i = 0; i < all_.size(); ++i) slots_[SlotOf(all_[i].first, all_[i].second)] = i;
                slot = SlotOf(first, second);
            }
            slots_[slot] = static_cast<uint32_t>(all_.size());
            all_.push_back({first, second, {-1, -1, -1, -1}, {}});
        }
        last_ = slots_[slot];
        return all_[last_];
    }

    std::span<const Contact> All() const { return all_; }

private:
    uint32_t SlotOf(uint32_t first, uint32_t second) const {
        const uint64_t hash = (uint64_t{first} << 32 | second) * 0x9E3779B97F4A7C15;
        const auto mask = static_cast<uint32_t>(slots_.size() - 1);
        uint32_t slot = static_cast<uint32_t>(hash >> 32) & mask;
        while (slots_[slot] != kNone && all_[slots_[slot]].Pair() != std::pair(first, second)) slot = (slot + 1) & mask;
        return slot;
    }

    std::vector<uint32_t> slots_;
    std::vector<Contact> all_;
    uint32_t last_ = 0;
};

struct Heaped {};

class Relator {
public:
    // The arrangement has the features as they count; `given` has them as they came. Throws Heaped.
    Relator(const Arrangement::State&, std::span<const Feature> given, std::span<const Feature> features,
            uint32_t split, const Watch&);

    bool HasVanished(uint32_t geometry) const { return extents_[geometry].interior == 0; }
    std::vector<RelatedPair> Pairs() const;

private:
    struct Part {
        uint32_t geometry;
        bool boundary;
    };
    struct End {
        uint32_t vertex, geometry;
        auto operator<=>(const End&) const = default;
    };

    void FindEnds(std::span<const Feature> given);
    std::vector<bool> VerticesWithEnds() const;
    void AddEndsAlongOthers();
    void FindNodes();
    bool IsEnd(uint32_t vertex, uint32_t geometry) const {
        return std::ranges::binary_search(ends_, End{vertex, geometry});
    }
    bool IsSecond(uint32_t geometry) const { return geometry >= split_; }
    void Count(size_t contacts);
    void AddPartsOf(uint32_t edge);
    void MeetOnFace(std::span<const uint32_t> covering);
    void MeetOnEdge(uint32_t edge, std::span<const uint32_t> covering);
    void MeetAtNode(uint32_t node, std::span<const uint32_t> covering);
    void MeetEachOther(int dimension, std::span<const uint32_t> covering, uint32_t edge = kNone);
    std::optional<ShortContact> ContactOn(uint32_t edge, uint32_t first, uint32_t second) const;
    Matrix MatrixOf(const Contact&) const;

    const Arrangement::State& state_;
    const Watch& watch_;
    uint32_t split_;  // the first geometry of the second collection
    std::vector<Kind> kinds_;
    std::vector<Extent> extents_;
    std::vector<uint32_t> geometryOf_;  // by input line
    Buckets nodes_;                     // where more happens than that a boundary goes on, by a face beside them
    std::vector<End> ends_;             // of lines, by vertex
    Contacts contacts_;
    std::vector<Part> parts_;        // what runs along the edge or through the node at hand, by geometry
    std::vector<uint32_t> seconds_;  // the areas of the second collection that cover the face at hand
    size_t heapIntersections_ = 0;
};

Relator::Relator(const Arrangement::State& state, std::span<const Feature> given, std::span<const Feature> features,
                 uint32_t split, const Watch& watch)
    : state_(state), watch_(watch), split_(split), extents_(features.size()), geometryOf_(state.inputs.PointCount()) {
    for (const Feature& feature : features) kinds_.push_back(feature.kind);
    for (const Inputs::Entry& entry : state_.inputs.Entries()) {
        std::fill_n(geometryOf_.begin() + entry.first, entry.Size(), entry.feature);
    }
    FindEnds(given);
    AddEndsAlongOthers();
    FindNodes();
    const auto visit = [&](uint32_t face, std::span<const uint32_t> covering, std::span<const uint32_t> sides) {
        MeetOnFace(covering);
        for (uint32_t side : sides) {
            if (!(side & 1)) MeetOnEdge(side >> 1, covering);
        }
        for (uint32_t node : nodes_[face]) MeetAtNode(node, covering);
    };
    WalkCovers(state_, static_cast<uint32_t>(kinds_.size()), watch, visit);
}

std::vector<RelatedPair> Relator::Pairs() const {
    std::vector<RelatedPair> pairs;
    for (const Contact& contact : contacts_.All()) {
        pairs.push_back({contact.first, contact.second - split_, MatrixOf(contact)});
    }
    return pairs;
}

void Relator::FindEnds(std::span<const Feature> given) {
    for (const Inputs::Entry& entry : state_.inputs.Entries()) {
        if (given[entry.feature].kind != Kind::Lines || entry.Size() == 0) continue;
        for (uint32_t point : {entry.first, entry.Last()}) {
            ends_.push_back({state_.inputs.VertexOf(point), entry.feature});
        }
    }
    // Where an even number of its parts end, a line goes on.
    std::sort(ends_.begin(), ends_.end());
    size_t kept = 0;
    for (size_t i = 0, next = 0; i < ends_.size(); i = next) {
        while (next < ends_.size() && ends_[next] == ends_[i]) ++next;
        if ((next - i) % 2) ends_[kept++] = ends_[i];
    }
    ends_.resize(kept);
}

std::vector<bool> Relator::VerticesWithEnds() const {
    std::vector<bool> isEnd(state_.store.Size());
    for (const End& end : ends_) isEnd[end.vertex] = true;
    return isEnd;
}

// Where a line ends on another one and is drawn along it for a moment, all of that is its end.
void Relator::AddEndsAlongOthers() {
    const std::vector<bool> isEnd = VerticesWithEnds();
    const std::span<const uint32_t> vertices = state_.net.vertices;
    const double longest = kLongestCrossing * state_.store.Tolerance();
    for (uint32_t e = 0; e < state_.net.edges.size(); ++e) {
        const Edge& edge = state_.net.edges[e];
        const bool isLast = isEnd[vertices[edge.from]] || isEnd[vertices[edge.to]];
        if (!isLast || !state_.lists.IsList(edge.source)) continue;
        if (Distance(state_.net.points[edge.from], state_.net.points[edge.to]) > longest) continue;
        parts_.clear();
        AddPartsOf(e);
        for (const Part& a : parts_) {
            for (const Part& b : parts_) {
                if (IsSecond(a.geometry) || !IsSecond(b.geometry)) continue;
                const std::optional<ShortContact> contact = ContactOn(e, a.geometry, b.geometry);
                if (!contact || !contact->endingLine) continue;
                const uint32_t geometry = *contact->endingLine == 0 ? a.geometry : b.geometry;
                for (const uint32_t node : contact->nodes) ends_.push_back({vertices[node], geometry});
            }
        }
    }
    std::ranges::sort(ends_);
}

void Relator::FindNodes() {
    const std::vector<bool> isEnd = VerticesWithEnds();

    const FaceGraph& graph = state_.graph;
    const auto mayTurnBack = [&](uint32_t side) {  // a line that runs there and back has no end at its tip
        const Edge& edge = graph.Edges()[side >> 1];
        return edge.marks && state_.lists.IsList(edge.source);
    };
    std::vector<uint32_t> lone, faces(state_.net.points.size(), kNone);
    for (uint32_t n = 0; n < faces.size(); ++n) {
        const auto star = graph.Star(n);
        if (star.empty()) {
            if (state_.nodeMarks[n]) lone.push_back(n);
        } else if (star.size() != 2 || state_.nodeMarks[n] || isEnd[state_.net.vertices[n]] ||
                   std::ranges::any_of(star, mayTurnBack)) {
            faces[n] = graph.FaceOf(star[0]);
        }
    }
    const std::vector<uint32_t> around = graph.FacesRound(lone);
    for (size_t i = 0; i < lone.size(); ++i) faces[lone[i]] = around[i];

    nodes_.Fill(graph.Faces(), [&](auto put) {
        for (uint32_t n = 0; n < faces.size(); ++n) {
            if (faces[n] != kNone) put(faces[n], n);
        }
    });
}

// In a heap of features the same pairs meet again in point after point, and there are as many points as pairs.
void Relator::Count(size_t contacts) {
    constexpr size_t kMostRepeats = 8;
    watch_.Spend(contacts);
    if (contacts <= kFewPairs) return;
    if (heapIntersections_ > kMostRepeats * contacts_.All().size() + state_.net.edges.size()) throw Heaped();
    heapIntersections_ += contacts;
}

void Relator::MeetOnFace(std::span<const uint32_t> covering) {
    seconds_.clear();
    std::ranges::copy_if(covering, std::back_inserter(seconds_), [&](uint32_t area) { return IsSecond(area); });
    Count((covering.size() - seconds_.size()) * seconds_.size());
    for (uint32_t a : covering) {
        ++extents_[a].interior;
        if (IsSecond(a)) continue;
        for (uint32_t b : seconds_) {
            Contact& contact = contacts_(a, b);
            contact.dimensions[0] = 2;
            for (Extent& extent : contact.shared) ++extent.interior;
        }
    }
}

// An area that has an edge twice has no boundary there.
void Relator::AddPartsOf(uint32_t edge) {
    const size_t before = parts_.size();
    state_.lists.ForEach(state_.net.edges[edge].source, [&](uint32_t line, bool) {
        const uint32_t geometry = geometryOf_[line];
        parts_.push_back({geometry, kinds_[geometry] == Kind::Area});
    });
    std::ranges::sort(std::span(parts_).subspan(before), {}, &Part::geometry);
    size_t kept = before;
    for (size_t next = before; next < parts_.size(); ++next) {
        if (kept == before || parts_[kept - 1].geometry != parts_[next].geometry) {
            parts_[kept++] = parts_[next];
        } else if (parts_[next].boundary) {
            --kept;
        }
    }
    parts_.resize(kept);
}

void Relator::MeetOnEdge(uint32_t edge, std::span<const uint32_t> covering) {
    parts_.clear();
    AddPartsOf(edge);
    MeetEachOther(1, covering, edge);
}

void Relator::MeetAtNode(uint32_t node, std::span<const uint32_t> covering) {
    parts_.clear();
    const uint32_t vertex = state_.net.vertices[node];
    for (uint32_t side : state_.graph.Star(node)) AddPartsOf(side >> 1);
    if (state_.nodeMarks[node]) {
        const auto here = std::ranges::lower_bound(state_.points, node, {}, &Arrangement::State::PointAt::node);
        const auto add = [&](uint32_t point, bool) { parts_.push_back({geometryOf_[point], false}); };
        state_.lists.ForEach(here->source, add);
    }
    std::ranges::sort(parts_, {}, &Part::geometry);
    parts_.erase(std::ranges::unique(parts_, {}, &Part::geometry).begin(), parts_.end());
    for (Part& part : parts_) part.boundary |= kinds_[part.geometry] == Kind::Lines && IsEnd(vertex, part.geometry);
    MeetEachOther(0, covering);
}

// Of two geometries that both run along an edge.
std::optional<ShortContact> Relator::ContactOn(uint32_t edge, uint32_t first, uint32_t second) const {
    if (kinds_[first] != Kind::Lines || kinds_[second] != Kind::Lines) return std::nullopt;
    const auto linesOn = [&](uint32_t e) {
        std::array<bool, 2> on{};
        state_.lists.ForEach(state_.net.edges[e].source, [&](uint32_t line, bool) {
            on[0] |= geometryOf_[line] == first;
            on[1] |= geometryOf_[line] == second;
        });
        return on;
    };
    const auto ownerOf = [&](uint32_t line) {
        return geometryOf_[line] == first ? 0 : geometryOf_[line] == second ? 1 : 2;
    };
    return ShortContactSearch(state_, linesOn, ownerOf).Find(edge);
}

// Whatever runs here meets the parts of the other collection, and its areas that cover the point.
void Relator::MeetEachOther(int dimension, std::span<const uint32_t> covering, uint32_t edge) {
    auto counts = [&](const Part& part) {
        return static_cast<int>(kinds_[part.geometry]) - part.boundary == dimension;
    };
    auto meet = [&](const Part& a, const Part& b) {
        if (edge != kNone && ContactOn(edge, a.geometry, b.geometry)) return;
        Contact& contact = contacts_(a.geometry, b.geometry);
        int8_t& entry = contact.dimensions[a.boundary * 2 + b.boundary];
        entry = std::max(entry, static_cast<int8_t>(dimension));
        if (counts(a)) ++(a.boundary ? contact.shared[0].boundary : contact.shared[0].interior);
        if (counts(b)) ++(b.boundary ? contact.shared[1].boundary : contact.shared[1].interior);
    };
    const auto secondParts = std::span(std::ranges::lower_bound(parts_, split_, {}, &Part::geometry), parts_.end());
    watch_.Spend(parts_.size() * (1 + covering.size()));
    Count((parts_.size() - secondParts.size()) * secondParts.size());
    for (const Part& part : parts_) {
        if (counts(part)) ++(part.boundary ? extents_[part.geometry].boundary : extents_[part.geometry].interior);
        const bool second = IsSecond(part.geometry);
        if (!second) {
            for (const Part& other : secondParts) meet(part, other);
        }
        for (uint32_t area : covering) {
            if (IsSecond(area) == second) continue;
            const bool runsHere = std::ranges::binary_search(parts_, area, {}, &Part::geometry);
            if (!runsHere) second ? meet({area, false}, part) : meet(part, {area, false});
        }
    }
}

Matrix Relator::MatrixOf(const Contact& contact) const {
    auto outside = [&](int i) {  // of what the geometry's interior and boundary have outside the other one
        const uint32_t geometry = i ? contact.second : contact.first;
        const Extent& whole = extents_[geometry];
        const auto kind = static_cast<int8_t>(kinds_[geometry]);
        const int8_t interior = whole.interior > contact.shared[i].interior ? kind : -1;
        const int8_t boundary = whole.boundary > contact.shared[i].boundary ? kind - 1 : -1;
        return std::array{interior, boundary};
    };
    const auto& d = contact.dimensions;
    const auto first = outside(0), second = outside(1);
    return {{d[0], d[1], first[0], d[2], d[3], first[1], second[0], second[1], 2}};
}

}  // namespace

std::optional<std::vector<RelatedPair>> RelateInOneArrangement(Arrangement& arrangement, const Frame& frame,
                                                               std::span<const Feature> given, uint32_t split,
                                                               Watch watch) try {
    std::vector<Feature> features(given.begin(), given.end());
    for (;; watch = watch.Part(1, 1)) {
        arrangement.Reset(frame, Sources::All);
        for (uint32_t f = 0; f < features.size(); ++f) {
            const DividedFeatures divided(frame, {&features[f], 1});
            for (const Feature& part : divided.All()) arrangement.Add(f >= split, part, f);
        }
        arrangement.Inner().Build(watch);
        const Relator relator(arrangement.Inner(), given, features, split, watch);
        if (!LowerVanished(features, [&](uint32_t f) { return relator.HasVanished(f); })) return relator.Pairs();
    }
} catch (Heaped) { return std::nullopt; }

}  // namespace ZEPH::topology

// Two collections in one arrangement. Each covers what any of its areas covers, an area by itself being
// read by the odd rule.

#pragma once

#include <deque>

#include "topology/arrangement/ArrangementState.h"
#include "topology/base/Box.h"
#include "topology/operations/Overlay.h"
#include "topology/operations/ShortContacts.h"

namespace ZEPH::topology {

// A line that is shorter than the tolerance leaves no edge in an arrangement, and an area that is thinner leaves no
// face. They are still somewhere: such an area relates as a line without ends, and such a line as a point.
// `hasVanished(number)` tells which they are. Answers whether any feature has changed its kind.
template <class HasVanished>
bool LowerVanished(std::span<Feature> features, HasVanished&& hasVanished) {
    const auto hasPoints = [](const Path& path) { return !path.points.empty(); };
    bool any = false;
    for (uint32_t f = 0; f < features.size(); ++f) {
        Feature& feature = features[f];
        if (feature.kind == Kind::Points || !hasVanished(f) || std::ranges::none_of(feature.paths, hasPoints)) continue;
        feature.kind = feature.kind == Kind::Area ? Kind::Lines : Kind::Points;
        any = true;
    }
    return any;
}

// Features by their parts: one that is no longer than the tolerance is a point, also beside longer ones.
class DividedFeatures {
public:
    DividedFeatures(const Frame&, std::span<const Feature>);
    DividedFeatures(const DividedFeatures&) = delete;

    std::span<const Feature> All() const { return features_; }

private:
    std::vector<Feature> features_;
    std::deque<std::vector<Path>> paths_;  // of features that have been divided
};

Box ExtentOf(std::span<const Feature> features);

class Collections {
public:
    using Inside = std::array<bool, 2>;  // of each collection

    // Where an operand has a window, nothing is asked about it outside.
    using Windows = std::array<std::optional<WKSEnvelope>, 2>;

    // Outside of where each operand can matter, its lines need no care.
    static Windows WindowsFor(Operation operation, std::span<const Feature> first, std::span<const Feature> second);

    // With all sources, lines that cancel each other still take part in clustering.
    explicit Collections(Sources least = Sources::One) : least_(least) {}
    void KeepSources(Sources least) { least_ = least; }

    // One pair after another uses the same memory. Features are numbered through both collections.
    void Load(const Frame&, std::span<const Feature> first, std::span<const Feature> second, const Windows&,
              const Watch&);

    const Arrangement& Graph() const { return arrangement_; }
    const Arrangement::State& State() const { return arrangement_.Inner(); }

    Inside OnFace(uint32_t face) const { return faces_[face]; }
    Inside OnEdge(uint32_t edge) const {  // or on the boundary of a face
        const Inside right = faces_[State().graph.FaceOf(2 * edge)], left = faces_[State().graph.FaceOf(2 * edge + 1)];
        const uint8_t marks = State().net.edges[edge].marks;
        return {right[0] || left[0] || marks & kLine0, right[1] || left[1] || marks & kLine1};
    }
    // Along an edge of lines of both.
    std::optional<ShortContact> ContactOn(uint32_t edge) const;
    // The collection that an input line belongs to, or 2 if it is no more than a side of an area.
    int OwnerOf(uint32_t line) const {
        const Inputs::Entry& entry = State().inputs.EntryOf(line);
        return entry.kind == PathKind::Line ? entry.operand : 2;
    }
    Inside PointsOn(uint32_t node) const {
        const uint8_t marks = State().nodeMarks[node];
        return {(marks & kPoint0) != 0, (marks & kPoint1) != 0};
    }

    // Nodes that no edge touches, and the face round each.
    struct Lone {
        uint32_t node, face;
    };
    std::vector<Lone> LoneNodes() const;

    // Whether an area covers a face, or a line has an edge. Needs all sources.
    bool HasSurvived(uint32_t feature) const { return survivors_[feature]; }

private:
    Sources least_;
    Arrangement arrangement_{{}};
    std::vector<Inside> faces_;
    std::vector<bool> survivors_;
};

}  // namespace ZEPH::topology

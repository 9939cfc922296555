// Two collections in one arrangement. Each covers what any of its areas covers, an area by itself being
// read by the odd rule.

#pragma once

#include "platform/topology/ArrangementState.h"

namespace ZEPH::topology {

// A line or an area that lies within the tolerance of its first point has no edge in an arrangement. It is still
// somewhere, and relates as that point.
Feature AsItRelates(const Frame&, const Feature&);

class Collections {
public:
    using Inside = std::array<bool, 2>;     // of each collection

    // Where an operand has a window, nothing is asked about it outside.
    using Windows = std::array<std::optional<WKSEnvelope>, 2>;
    Collections(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second,
                const Progress& progress = {}) {
        Load(frame, first, second, {}, progress);
    }

    // For one pair after another in the same memory.
    Collections() = default;
    void Load(const Frame&, std::span<const Feature> first, std::span<const Feature> second, const Windows&,
              const Progress&);

    const Arrangement& Graph() const { return arrangement_; }
    const Arrangement::State& State() const { return arrangement_.Inner(); }

    Inside OnFace(uint32_t face) const { return faces_[face]; }
    Inside OnEdge(uint32_t edge) const {            // or on the border of a face
        const Inside right = faces_[State().graph.FaceOf(2 * edge)], left = faces_[State().graph.FaceOf(2 * edge + 1)];
        const uint8_t marks = State().net.edges[edge].marks;
        return {right[0] || left[0] || marks & kLine0, right[1] || left[1] || marks & kLine1};
    }
    Inside PointsOn(uint32_t node) const {
        const uint8_t marks = State().nodeMarks[node];
        return {(marks & kPoint0) != 0, (marks & kPoint1) != 0};
    }

    // Nodes that no edge touches, and the face round each.
    struct Lone { uint32_t node, face; };
    std::vector<Lone> LoneNodes() const;

private:
    Arrangement arrangement_{{}};
    std::vector<Inside> faces_;
};

}  // namespace ZEPH::topology

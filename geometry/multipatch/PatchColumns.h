// What a multipatch holds beside the points, heights, measures and IDs of its vertices: its parts, normals, texture
// coordinates and materials, as one column each.

#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "geometry/base/ElementRange.h"
#include "zeph/MultiPatches.h"

namespace ZEPH {

// The type word of a part has its kind in the lowest bits, a number that tells which of two faces in one place is
// drawn, and its material.
constexpr MultiPatchPartType KindOfPart(uint32_t word) { return static_cast<MultiPatchPartType>(word & 0xF); }
constexpr uint32_t WithKind(uint32_t word, MultiPatchPartType kind) {
    return (word & ~0xFu) | static_cast<uint32_t>(kind);
}
constexpr int16_t MaterialOfPart(uint32_t word) { return static_cast<int16_t>(word >> 16); }
constexpr uint32_t WithMaterial(uint32_t word, int32_t material) {
    return (word & 0xFFFF) | static_cast<uint32_t>(material) << 16;
}
constexpr bool IsRing(MultiPatchPartType kind) {
    return kind >= MultiPatchPartType::OuterRing && kind <= MultiPatchPartType::Ring;
}
// Whether a ring of this kind belongs to the face that a ring of the other kind has begun.
constexpr bool Follows(MultiPatchPartType kind, MultiPatchPartType beginning) {
    return (beginning == MultiPatchPartType::OuterRing && kind == MultiPatchPartType::InnerRing) ||
           (beginning == MultiPatchPartType::FirstRing && kind == MultiPatchPartType::Ring);
}

// Calls visit(a, b, c) with the vertices of each triangle of a strip, a fan or a list. All turn the same way.
template <class Visit>
void ForEachTriangle(MultiPatchPartType kind, size_t first, size_t count, Visit&& visit) {
    const size_t step = kind == MultiPatchPartType::Triangles ? 3 : 1;
    for (size_t i = 2; i < count; i += step) {
        const size_t last = first + i;
        if (kind == MultiPatchPartType::TriangleFan) visit(first, last - 1, last);
        else if (kind == MultiPatchPartType::TriangleStrip && i % 2 == 1) visit(last - 1, last - 2, last);
        else visit(last - 2, last - 1, last);
    }
}

// The vertices of a part in the order in which it turns round the other way. Every other triangle of a strip turns back, so an even
// strip would be the same from its other end: it gets its first vertex twice.
std::vector<int32_t> OrderTurnedRound(MultiPatchPartType kind, size_t vertexCount);

using VertexNormal = std::array<float, 3>;

// All numbers and bytes as shape buffers have them. Material i has the records from offsets[i] to offsets[i + 1].
struct MaterialBlock {
    uint32_t format = 3;  // of textures
    std::vector<int32_t> offsets;
    std::vector<uint8_t> records;

    int32_t Count() const { return offsets.empty() ? 0 : static_cast<int32_t>(offsets.size()) - 1; }
};

struct PatchColumns {
    std::vector<int32_t> starts;  // the first vertex of each part
    std::vector<uint32_t> words;
    bool hasNormals = false;
    std::vector<VertexNormal> normals;  // one for each vertex when there are normals
    int32_t textureDimension = 0;       // numbers for each vertex; 0 without textures
    std::vector<float> textures;
    MaterialBlock materials;

    size_t PartCount() const { return starts.size(); }
    size_t Start(size_t part, size_t vertexCount) const {
        return part < starts.size() ? static_cast<size_t>(starts[part]) : vertexCount;
    }
    size_t PartOfVertex(size_t vertex) const;  // the last one that begins there or before
    MultiPatchPartType Kind(size_t part) const { return KindOfPart(words[part]); }
    size_t FollowerCount(size_t beginning) const;  // rings of the same face

    // After this, changes up to these numbers cannot fail.
    void MakeRoomFor(size_t partCount, size_t vertexCount);
    // Those of another surface, behind so many vertices: of the same kinds, if it has any vertices. Once there is room for its
    // parts, vertices and materials, this cannot fail.
    void Append(PatchColumns more, size_t vertexCount) noexcept;
    // New vertices have no normal yet and the texture coordinate 0. Starts stay as they are.
    void ReplaceVertices(size_t first, size_t removed, size_t inserted) noexcept;
    // Each part loses its own vertices of the range, and one of them, which begins before it, gets the new ones.
    void ReplaceVerticesIn(size_t part, ElementRange range, size_t inserted) noexcept;
    // The normals and texture coordinates of these vertices in this order, as new columns. For -1, as of a new vertex.
    PatchColumns PickVertices(std::span<const int32_t> order) const;
    // One part after the other, from these numbers of vertices.
    void CountStarts(std::span<const size_t> vertexCounts);

    // The words with a first ring wherever a plain one begins a face, and no materials where there are none.
    std::vector<uint32_t> NormalizedWords() const;
};

}  // namespace ZEPH

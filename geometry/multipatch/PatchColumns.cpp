#include "geometry/multipatch/PatchColumns.h"

#include <algorithm>

#include "geometry/base/Splice.h"

namespace ZEPH {

size_t PatchColumns::PartOfVertex(size_t vertex) const {
    const auto after = std::ranges::upper_bound(starts, static_cast<int32_t>(vertex));
    return after == starts.begin() ? 0 : static_cast<size_t>(after - starts.begin()) - 1;
}

size_t PatchColumns::FollowerCount(size_t beginning) const {
    size_t end = beginning + 1;
    while (end < PartCount() && Follows(Kind(end), Kind(beginning))) ++end;
    return end - beginning - 1;
}

void PatchColumns::ReplaceVertices(size_t first, size_t removed, size_t inserted) {
    if (hasNormals) Splice(normals, first, removed, std::vector<VertexNormal>(inserted));
    if (const auto size = static_cast<size_t>(textureDimension); size > 0) {
        Splice(textures, first * size, removed * size, std::vector<float>(inserted * size));
    }
}

void PatchColumns::CountStarts(std::span<const size_t> vertexCounts) {
    starts.resize(vertexCounts.size());
    size_t start = 0;
    for (size_t part = 0; part < vertexCounts.size(); ++part) {
        starts[part] = static_cast<int32_t>(start);
        start += vertexCounts[part];
    }
}

void PatchColumns::NormalizeRings() {
    bool inFace = false;
    for (uint32_t& word : words) {
        const MultiPatchPartType kind = KindOfPart(word);
        if (kind == MultiPatchPartType::Ring && !inFace) word = WithKind(word, MultiPatchPartType::FirstRing);
        if (kind != MultiPatchPartType::Ring) inFace = kind == MultiPatchPartType::FirstRing;
        if (materials.Count() == 0) word = WithMaterial(word, 0);
    }
}

}  // namespace ZEPH

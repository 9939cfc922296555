#include "geometry/multipatch/PatchColumns.h"

#include <algorithm>
#include <numeric>

#include "geometry/base/Splice.h"
#include "geometry/multipatch/Materials.h"

namespace ZEPH {

std::vector<int32_t> OrderTurnedRound(MultiPatchPartType kind, size_t vertexCount) {
    std::vector<int32_t> order(vertexCount);
    std::iota(order.begin(), order.end(), 0);
    if (kind == MultiPatchPartType::Triangles) {
        for (size_t i = 2; i < vertexCount; i += 3) std::swap(order[i - 1], order[i]);
    } else if (kind == MultiPatchPartType::TriangleFan) {
        std::reverse(order.begin() + (vertexCount > 0), order.end());
    } else if (kind == MultiPatchPartType::TriangleStrip && vertexCount > 0 && vertexCount % 2 == 0) {
        order.insert(order.begin(), 0);
    } else {
        std::ranges::reverse(order);
    }
    return order;
}

size_t PatchColumns::PartOfVertex(size_t vertex) const {
    const auto after = std::ranges::upper_bound(starts, static_cast<int32_t>(vertex));
    return after == starts.begin() ? 0 : static_cast<size_t>(after - starts.begin()) - 1;
}

size_t PatchColumns::FollowerCount(size_t beginning) const {
    size_t end = beginning + 1;
    while (end < PartCount() && Follows(Kind(end), Kind(beginning))) ++end;
    return end - beginning - 1;
}

void PatchColumns::MakeRoomFor(size_t partCount, size_t vertexCount) {
    MakeRoom(starts, partCount);
    MakeRoom(words, partCount);
    if (hasNormals) MakeRoom(normals, vertexCount);
    MakeRoom(textures, vertexCount * static_cast<size_t>(textureDimension));
}

void PatchColumns::Append(PatchColumns more, size_t vertexCount) noexcept {
    // What had no material must not take on one of the other surface.
    const int32_t count = materials.Count(), added = more.materials.Count(), none = count + added > 0 ? -1 : 0;
    if (count == 0 && added > 0) {
        for (uint32_t& word : words) word = WithMaterial(word, none);
    }
    for (uint32_t& word : more.words) {
        const int16_t material = MaterialOfPart(word);
        word = WithMaterial(word, added > 0 && material >= 0 ? material + count : none);
    }
    const auto append = [](auto& all, const auto& some) { all.insert(all.end(), some.begin(), some.end()); };
    for (const int32_t start : more.starts) starts.push_back(start + static_cast<int32_t>(vertexCount));
    append(words, more.words);
    append(normals, more.normals);
    append(textures, more.textures);
    ZEPH::Append(materials, std::move(more.materials));
}

template <class T>
static void Replace(std::vector<T>& column, size_t first, size_t removed, size_t inserted) {
    const size_t both = std::min(removed, inserted);
    const auto start = column.begin() + static_cast<std::ptrdiff_t>(first);
    const auto rest = std::fill_n(start, both, T{});
    if (removed > both) column.erase(rest, start + static_cast<std::ptrdiff_t>(removed));
    else column.insert(rest, inserted - both, T{});
}

void PatchColumns::ReplaceVertices(size_t first, size_t removed, size_t inserted) noexcept {
    if (hasNormals) Replace(normals, first, removed, inserted);
    if (const auto size = static_cast<size_t>(textureDimension); size > 0) {
        Replace(textures, first * size, removed * size, inserted * size);
    }
}

void PatchColumns::ReplaceVerticesIn(size_t part, ElementRange range, size_t inserted) noexcept {
    const auto first = static_cast<int32_t>(range.first), removed = static_cast<int32_t>(range.count);
    for (size_t i = part + 1; i < PartCount(); ++i) {
        const int32_t lost = std::clamp(starts[i] - first, 0, removed);
        starts[i] += static_cast<int32_t>(inserted) - lost;
    }
    ReplaceVertices(range.first, range.count, inserted);
}

PatchColumns PatchColumns::PickVertices(std::span<const int32_t> order) const {
    PatchColumns picked;
    picked.hasNormals = hasNormals;
    picked.textureDimension = textureDimension;
    const auto pick = [&](const auto& from, auto& to, size_t size) {
        to.resize(order.size() * size);
        for (size_t i = 0; i < order.size(); ++i) {
            if (order[i] < 0) continue;
            std::copy_n(from.begin() + static_cast<ptrdiff_t>(static_cast<size_t>(order[i]) * size), size,
                        to.begin() + static_cast<ptrdiff_t>(i * size));
        }
    };
    pick(normals, picked.normals, hasNormals ? 1 : 0);
    pick(textures, picked.textures, static_cast<size_t>(textureDimension));
    return picked;
}

void PatchColumns::CountStarts(std::span<const size_t> vertexCounts) {
    starts.resize(vertexCounts.size());
    size_t start = 0;
    for (size_t part = 0; part < vertexCounts.size(); ++part) {
        starts[part] = static_cast<int32_t>(start);
        start += vertexCounts[part];
    }
}

std::vector<uint32_t> PatchColumns::NormalizedWords() const {
    std::vector<uint32_t> normalized = words;
    bool inFace = false;
    for (uint32_t& word : normalized) {
        const MultiPatchPartType kind = KindOfPart(word);
        if (kind == MultiPatchPartType::Ring && !inFace) word = WithKind(word, MultiPatchPartType::FirstRing);
        if (kind != MultiPatchPartType::Ring) inFace = kind == MultiPatchPartType::FirstRing;
        if (materials.Count() == 0) word = WithMaterial(word, 0);
    }
    return normalized;
}

}  // namespace ZEPH

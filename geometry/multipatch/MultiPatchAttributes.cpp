// What the vertices of a multipatch carry besides their heights.

#include <algorithm>
#include <cmath>

#include "geometry/multipatch/MultiPatch.h"

namespace ZEPH {

// Measures and IDs stay when the multipatch is no longer aware of them, and come back with the awareness.
HRESULT MultiPatch::PutAttributeAwareness(uint32_t mask) {
    if (mask > kLargestAttributeMask) return Report<IAttributeAwareness>(kInvalidAwareness);
    if (!(mask & kVertexZ)) return Report<IZAware>(kMultiPatchNeedsZ);
    if ((mask & kAllVertexAttributes) == Awareness()) return S_OK;
    PointsChange();
    return MultiPatchLayers::PutAttributeAwareness(mask);
}
// Its heights stay, as ClearZs has it.
HRESULT MultiPatch::ClearAttributeValues(uint32_t mask) {
    const HRESULT result = MultiPatchLayers::ClearAttributeValues(mask & (kVertexM | kVertexID));
    return result == S_OK && mask & kVertexZ ? S_FALSE : result;
}
HRESULT MultiPatch::PutZAware(VARIANT_BOOL aware) { return aware ? S_OK : Report<IZAware>(kMultiPatchNeedsZ); }

// IVertexAttribute, IZCollection, IMCollection

HRESULT MultiPatch::MultiplyZs(double factor) {
    return store_.Count() == 0 || factor == 1 ? S_OK : MultiplyAttribute(kVertexZ, factor);
}
HRESULT MultiPatch::OffsetZs(double offset) {
    return store_.Count() == 0 || offset == 0 ? S_OK : OffsetAttribute(kVertexZ, offset);
}
HRESULT MultiPatch::GetMMin(double* mMin) {
    return IsAwareOf(kVertexM) ? QueryAttributeLow(kVertexM, mMin) : Report<IMCollection>(kNotMAware);
}
HRESULT MultiPatch::GetMMax(double* mMax) {
    return IsAwareOf(kVertexM) ? QueryAttributeHigh(kVertexM, mMax) : Report<IMCollection>(kNotMAware);
}
HRESULT MultiPatch::MultiplyMs(double factor) {
    if (!IsAwareOf(kVertexM)) return Report<IMCollection>(kNotMAware);
    return store_.Count() == 0 || factor == 1 ? S_OK : MultiplyAttribute(kVertexM, factor);
}
HRESULT MultiPatch::OffsetMs(double offset) {
    if (!IsAwareOf(kVertexM)) return Report<IMCollection>(kNotMAware);
    return store_.Count() == 0 || offset == 0 ? S_OK : OffsetAttribute(kVertexM, offset);
}

// ITextureAware

static constexpr Failure kNoTextures = GeneralFailure(473), kInvalidTextureDimension = InvalidArgument(377);
static constexpr int32_t kDefaultTextureDimension = 2;

HRESULT MultiPatch::GetTextureAware(VARIANT_BOOL* aware) {
    return AnswerOptional(aware, columns_.textureDimension > 0);
}
HRESULT MultiPatch::PutTextureAware(VARIANT_BOOL aware) {
    if (bool(aware) == (columns_.textureDimension > 0)) return S_OK;
    return Done([&] {
        const int32_t dimension = aware ? kDefaultTextureDimension : 0;
        columns_.textures.assign(store_.Count() * static_cast<size_t>(dimension), 0);
        columns_.textureDimension = dimension;
        PointsChange();
    });
}

// Callers name the dimension by twice what is stored.
HRESULT MultiPatch::GetTextureDimension(int32_t* dimension) {
    if (!dimension) return E_POINTER;
    const int32_t stored = columns_.textureDimension;
    if (stored == 0) return Report<ITextureAware>(kNoTextures);
    *dimension = stored <= 3 ? 2 * stored : 1;
    return stored <= 3 ? S_OK : E_UNEXPECTED;
}
HRESULT MultiPatch::PutTextureDimension(int32_t dimension) {
    if (columns_.textureDimension == 0) return Report<ITextureAware>(kNoTextures);
    if (dimension != 2 && dimension != 4 && dimension != 6) return Report<ITextureAware>(kInvalidTextureDimension);
    return Done([&] {
        const auto before = static_cast<size_t>(columns_.textureDimension), now = static_cast<size_t>(dimension / 2);
        std::vector<float> textures(store_.Count() * now);
        for (size_t i = 0; i < store_.Count(); ++i) {
            std::copy_n(columns_.textures.data() + i * before, std::min(before, now), textures.data() + i * now);
        }
        columns_.textures = std::move(textures);
        columns_.textureDimension = dimension / 2;
        PointsChange();
    });
}

HRESULT MultiPatch::HasValidTextures(VARIANT_BOOL* valid) {
    if (columns_.textureDimension == 0) return Report<ITextureAware>(kNoTextures);
    return AnswerOptional(valid, std::ranges::none_of(columns_.textures, [](float f) { return std::isnan(f); }));
}
HRESULT MultiPatch::RequireTextures() {
    return columns_.textureDimension > 0 ? S_OK : Report<ITextureAware>(kNoTextures);
}

// INormalAware

static constexpr Failure kNoNormals = GeneralFailure(474);

HRESULT MultiPatch::GetNormalAware(VARIANT_BOOL* aware) { return Answer(aware, columns_.hasNormals); }
HRESULT MultiPatch::PutNormalAware(VARIANT_BOOL aware) {
    if (bool(aware) == columns_.hasNormals) return S_OK;
    return Done([&] {
        columns_.normals.assign(aware ? store_.Count() : 0, VertexNormal{0, 0, 1});
        columns_.hasNormals = aware != VARIANT_FALSE;
        PointsChange();
    });
}
HRESULT MultiPatch::HasValidNormals(VARIANT_BOOL* valid) {
    if (!valid) return E_POINTER;
    if (!columns_.hasNormals) return Report<INormalAware>(kNoNormals);
    return Answer(valid, std::ranges::none_of(columns_.normals,
                                              [](const VertexNormal& n) { return std::isnan(n[0] + n[1] + n[2]); }));
}
HRESULT MultiPatch::RequireNormals() { return columns_.hasNormals ? S_OK : Report<INormalAware>(kNoNormals); }

}  // namespace ZEPH

// How a thread writes textures into shape buffers.

#include "runtime/Answers.h"
#include "runtime/ClassTable.h"
#include "zeph/ClassIds.h"
#include "zeph/MultiPatches.h"

namespace ZEPH {

namespace {

constexpr Failure kInvalidTextureScale = InvalidArgument(413);

class TexturePersistenceProperties final : public Object<TexturePersistenceProperties, ITexturePersistenceProperties> {
public:
    static constexpr ClassInfo kClass{CLSID_TexturePersistenceProperties, u"TexturePersistenceProperties", u""};

    HRESULT PutDownsampleTextures(VARIANT_BOOL downsample) override {
        downsamples_ = downsample;
        return S_OK;
    }
    HRESULT GetDownsampleTextures(VARIANT_BOOL* downsample) override { return Give(downsample, downsamples_); }
    HRESULT PutTextureScale(double scale) override {
        // Both ends of the range are allowed, and a refused scale leaves the former one in force.
        if (scale < 1 || scale > 10) return Report<ITexturePersistenceProperties>(kInvalidTextureScale);
        scale_ = scale;
        return S_OK;
    }
    HRESULT GetTextureScale(double* scale) override { return Give(scale, scale_); }

private:
    // The scale counts only while this is VARIANT_TRUE: a scale of 2 alone shrinks nothing.
    VARIANT_BOOL downsamples_ = VARIANT_FALSE;
    double scale_ = 1;
};

}  // namespace

const ClassRow kTexturePersistencePropertiesClass = [] {
    ClassRow row = RowOf<TexturePersistenceProperties>();
    // One object for each thread carries the settings from the program to the writing code:
    // TextureScale creates the class again on the same thread and so reads what the program has
    // set there.
    row.refusesOuter = row.onePerThread = true;
    return row;
}();

}  // namespace ZEPH

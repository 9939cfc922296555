// How textures go into shape buffers: pixels as JPEG images where the materials ask for those, and all of them smaller
// when the thread asks for it (ITexturePersistenceProperties).

#pragma once

#include <optional>

#include "geometry/multipatch/PatchColumns.h"

namespace ZEPH {

// Nothing when every texture stays as it is. One stays that would not take fewer bytes, or that cannot be read.
std::optional<MaterialBlock> StoredTextures(const MaterialBlock& materials);

}  // namespace ZEPH

// Objects in files of their own: the ID of the class, then what the object saves of itself.

#pragma once

#include <filesystem>

#include "zeph/Types.h"

namespace ZEPH {

// The old file stays as it is until the object has saved itself. Throws FailedCall.
void SaveObjectToFile(IUnknown* object, const std::filesystem::path& path);

}  // namespace ZEPH

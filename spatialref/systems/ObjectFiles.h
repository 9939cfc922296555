// Objects in files of their own: the ID of the class, then what the object saves of itself.

#pragma once

#include <filesystem>

#include "zeph/ComPtr.h"

namespace ZEPH {

// Both throw FailedCall. The old file stays as it is until the object has saved itself.
void SaveObjectToFile(IUnknown* object, const std::filesystem::path& path);
ComPtr<IUnknown> LoadObjectFromFile(const std::filesystem::path& path);

}  // namespace ZEPH

// Which class reads an XML type.

#pragma once

#include <string_view>

#include "zeph/Types.h"

namespace ZEPH {

// Null for a name that no class of the library answers to. Documents cannot name any other class.
const GUID* ClassOfXmlType(std::string_view typeName);

}  // namespace ZEPH

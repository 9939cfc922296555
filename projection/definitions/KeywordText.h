// The older form of projection files, with a keyword and its value on each line:
//
//     Projection    ALBERS
//     Datum         NAD83
//     Units         METERS
//     Parameters
//     29 30  0.0 /* 1st standard parallel
//     45 30  0.0 /* 2nd standard parallel
//     ...

#pragma once

#include <optional>
#include <string_view>

#include "projection/definitions/Definitions.h"

namespace ZEPH::projection {

// None when the text has not this form, a null system when it has and defines nothing that the library knows.
std::optional<std::shared_ptr<const CoordSys>> FromKeywordText(std::string_view text);

}  // namespace ZEPH::projection

// The projection methods: their names in definition texts, their parameters and the place of each.

#pragma once

#include <span>
#include <string_view>

#include "platform/projection/Projector.h"

namespace ZEPH::projection {

// Codes for what the registry lacks.
enum : int {
    kAzimuthalEquidistant = 43032,   // true distances and azimuths from the centre, over the whole globe
    kXScaleCode = 100030,
    kYScaleCode = 100031,
    kRotationCode = 100032,
};

struct MethodParameter {
    int code;                // the registry's parameter, or one of the library's own codes
    Place place;
    std::string_view name;   // as definition texts write it; compare without regard to case
    double fallback;         // what a definition means that leaves the parameter out; radians, metres, ratios
};

// Several methods can share one name. They differ in their parameters (Lambert conformal conic
// with one or two standard parallels) or in the fallback values (the axes of Krovak's grid).
struct Method {
    int code;
    std::string_view name;
    std::span<const MethodParameter> parameters;
};

// Other names in use for a method. A text that writes a parameter of the method at another place
// has `from` and `to`, equal where there is nothing to move.
struct MethodAlias {
    std::string_view name;
    int code;
    Place from, to;
};

// In the order in which a text's name is to be tried: the first method that has every parameter of
// the text, or lacks only such as stand at their neutral value, is meant.
std::span<const Method> Methods();
std::span<const MethodAlias> MethodAliases();

const Method* FindMethod(int code);                         // null when unknown
std::span<const MethodParameter> ParametersOf(int method);  // empty when unknown
Places DefaultsOf(int method);

}  // namespace ZEPH::projection

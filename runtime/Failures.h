// Failures that more than one class reports: what a caller gets, and the number of the text that
// explains it. A failure of one class alone stands in that class's file.

#pragma once

#include <cstdint>

#include "zeph/Errors.h"
#include "zeph/Types.h"

namespace ZEPH {

struct Failure {
    HRESULT result;
    uint16_t text;  // 0: no error information is posted
};

constexpr Failure InvalidArgument(uint16_t text) { return {E_INVALIDARG, text}; }
constexpr Failure GeneralFailure(uint16_t text) { return {E_FAIL, text}; }

// Success codes: the answer is written, and the error information tells what is special about it.
inline constexpr Failure kPropertyUndefined{GEOMETRY_S_UNDEFINED, 214};

inline constexpr Failure kEmptyGeometry{GEOMETRY_E_EMPTY, 219};
inline constexpr Failure kUnsuitableParameters{GEOMETRY_E_UNSUITABLE_ARGUMENTS, 230};
inline constexpr Failure kWrongGeometryKind{GEOMETRY_E_WRONG_KIND, 285};
inline constexpr Failure kInvalidAngle{GEOMETRY_E_INVALID_ANGLE, 235};
inline constexpr Failure kDifferentSpatialReferences{GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES, 231};
inline constexpr Failure kNoSpatialReference{GEOMETRY_E_NO_SPATIAL_REFERENCE, 280};
inline constexpr Failure kNotZAware{GEOMETRY_E_NOT_Z_AWARE, 267};
inline constexpr Failure kNotMAware{GEOMETRY_E_NOT_M_AWARE, 265};
inline constexpr Failure kMissingZ{GEOMETRY_E_MISSING_Z, 268};
inline constexpr Failure kMissingM{GEOMETRY_E_MISSING_M, 266};
inline constexpr Failure kNotIdAware{GEOMETRY_E_NOT_ID_AWARE, 264};
inline constexpr Failure kOutOfBounds{GEOMETRY_E_OUT_OF_BOUNDS, 270};
inline constexpr Failure kInternalError{GEOMETRY_E_INTERNAL, 234};
inline constexpr Failure kNotAVector3D{GEOMETRY_E_NOT_A_VECTOR3D, 260};
inline constexpr Failure kDegenerate{GEOMETRY_E_DEGENERATE, 215};
inline constexpr Failure kIndexOutOfRange{GEOMETRY_E_INDEX, 239};
inline constexpr Failure kBadIndexArgument = InvalidArgument(239);
inline constexpr Failure kInvalidAwareness = InvalidArgument(343);
inline constexpr Failure kInvalidModifier = InvalidArgument(336);
inline constexpr Failure kInvalidExportFlags = InvalidArgument(337);
inline constexpr Failure kInvalidImportFlags = InvalidArgument(352);
inline constexpr Failure kStreamTooNew = GeneralFailure(452);

}  // namespace ZEPH

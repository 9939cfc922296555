// Failures that more than one class reports: what a caller gets, and the number of the text that
// explains it. A failure of one class alone stands in that class's file.

#pragma once

#include <cstdint>

#include "zeph/Types.h"

namespace ZEPH {

struct Failure {
    HRESULT result;
    uint16_t text;   // 0: no error information is posted
};

constexpr Failure MakeFailure(uint32_t result, uint16_t text) { return {Result(result), text}; }
constexpr Failure InvalidArgument(uint16_t text) { return {E_INVALIDARG, text}; }
constexpr Failure GeneralFailure(uint16_t text) { return {E_FAIL, text}; }

// Success codes: the answer is written, and the error information tells what is special about it.
inline constexpr Failure kPropertyUndefined = MakeFailure(0x00040201, 214);

inline constexpr Failure kEmptyGeometry = MakeFailure(0x80040202, 219);
inline constexpr Failure kUnsuitableParameters = MakeFailure(0x80040203, 230);
inline constexpr Failure kWrongGeometryKind = MakeFailure(0x8004020A, 285);
inline constexpr Failure kInvalidAngle = MakeFailure(0x8004020D, 235);
inline constexpr Failure kDifferentSpatialReferences = MakeFailure(0x80040215, 231);
inline constexpr Failure kNoSpatialReference = MakeFailure(0x80040227, 280);
inline constexpr Failure kNotZAware = MakeFailure(0x80040234, 267);
inline constexpr Failure kNotMAware = MakeFailure(0x80040235, 265);
inline constexpr Failure kNotIdAware = MakeFailure(0x80040240, 264);
inline constexpr Failure kOutOfBounds = MakeFailure(0x80040238, 270);
inline constexpr Failure kInternalError = MakeFailure(0x80040239, 234);
inline constexpr Failure kNotAVector3D = MakeFailure(0x80040252, 260);
inline constexpr Failure kDegenerate = MakeFailure(0x80040253, 215);
inline constexpr Failure kIndexOutOfRange = MakeFailure(0x80040585, 239);
inline constexpr Failure kBadIndexArgument = InvalidArgument(239);
inline constexpr Failure kStreamTooNew = GeneralFailure(452);

}  // namespace ZEPH

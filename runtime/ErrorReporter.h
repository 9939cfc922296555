// Error information: what a failed method tells its caller besides the result.

#pragma once

#include "runtime/Failures.h"
#include "zeph/Types.h"

namespace ZEPH {

inline constexpr const char16_t* kGeometryHelp = u"\"Geometry.hlp\"";
inline constexpr const char16_t* kSpatialReferenceHelp = u"\"SpatialReference.hlp\"";

// What a class says of itself. The quotation marks are part of the texts.
struct ClassInfo {
    GUID classId;
    const char16_t* name;
    const char16_t* errorSource = nullptr;  // null: the class posts no error information
    const char16_t* helpFile = kGeometryHelp;
    HRESULT withheld = E_NOINTERFACE;  // the answer to a request for an interface that an object withholds
};

// Each posts error information for the calling thread and answers the failure's result, whether
// posting succeeded or not. A failure without a text leaves the thread's error information alone.
HRESULT PostError(const ClassInfo& source, const GUID& interfaceId, const Failure& failure);
HRESULT PostError(const ClassInfo& source, const GUID& interfaceId, HRESULT result, const char16_t* text);

// For the operator bodies, which report under one name whatever geometry was asked.
HRESULT PostOperatorError(const GUID& interfaceId, const Failure& failure);
HRESULT PostOperatorError(const GUID& interfaceId, HRESULT result, const char16_t* text);

}  // namespace ZEPH

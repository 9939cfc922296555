// What a thread's projections take is handed out as a copy: callers may change what they get.

#pragma once

#include "spatialref/datum/DatumShift.h"

namespace ZEPH {

inline ComPtr<ITransformation> CopyForCaller(const ComPtr<ITransformation>& transformation) {
    const auto own = Query<IDatumShift>(transformation);
    return own ? Query<ITransformation>(own->Twin()) : transformation;
}

}  // namespace ZEPH

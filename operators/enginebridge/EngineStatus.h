// What callers get when the planar core cannot go on.

#pragma once

#include "platform/com/Boundary.h"
#include "platform/topology/base/Records.h"
#include "runtime/Failures.h"

namespace ZEPH::operators {

Failure FailureOf(const topology::Status& status);

// Work that uses the planar core: its statuses leave as failures, with their texts posted for the interface.
HRESULT PostEngineFailure(const GUID& interfaceId, const topology::Status& status);

template <class I, class Work>
auto InEngine(Work&& work) {
    try {
        return work();
    } catch (const topology::Status& status) { throw FailedCall{PostEngineFailure(I::Id, status)}; }
}

}  // namespace ZEPH::operators

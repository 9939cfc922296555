// What callers get when the topology engine cannot go on.

#pragma once

#include "platform/com/Boundary.h"
#include "topology/base/Records.h"
#include "runtime/Failures.h"

namespace ZEPH::operators {

Failure FailureOf(const topology::Status& status);

// Work that uses the topology engine: its statuses leave as failures, with their texts posted for the interface.
HRESULT PostTopologyFailure(const GUID& interfaceId, const topology::Status& status);

template <class I, class Work>
auto InTopology(Work&& work) {
    try {
        return work();
    } catch (const topology::Status& status) { throw FailedCall{PostTopologyFailure(I::Id, status)}; }
}

}  // namespace ZEPH::operators

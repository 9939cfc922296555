#include "operators/topologybridge/TopologyStatus.h"

#include <algorithm>

#include "topology/buffer/Buffer.h"
#include "runtime/ErrorReporter.h"
#include "runtime/WorkLimits.h"

namespace ZEPH::operators {

Failure FailureOf(const topology::Status& status) {
    if (status == topology::kTooManyNodes) WorkLimits::Current().reached = WorkLimits::Kind::Vertices;
    static constexpr struct {
        topology::Status status;
        Failure failure;
    } kFailures[] = {
        {topology::kWrongKind, kWrongGeometryKind},
        {topology::kToleranceTooLarge, {GEOMETRY_E_CLUSTER_TOLERANCE, 316}},
        {topology::kOutOfBounds, kOutOfBounds},
        {topology::kBothPoles, {GEOMETRY_E_BUFFER_COVERS_POLES, 525}},
        {topology::kBeyondGlobe, {GEOMETRY_E_OUTSIDE_GLOBE, 526}},
        {topology::kTooManyNodes, {E_INVALIDARG, 0}},
        {topology::kNegativeDistance, {GEOMETRY_E_NEGATIVE_BUFFER, 531}},
        {topology::kCancelled, {GEOMETRY_E_CANCELLED, 0}},
    };
    const auto found = std::ranges::find(kFailures, status, [](const auto& row) { return row.status; });
    if (found != std::end(kFailures)) return found->failure;
    return {status.category == -1 ? status.code : E_FAIL, 0};
}

HRESULT PostTopologyFailure(const GUID& interfaceId, const topology::Status& status) {
    return PostOperatorError(interfaceId, FailureOf(status));
}

}  // namespace ZEPH::operators

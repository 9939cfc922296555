// What one request may cost.

#pragma once

#include <cstdint>
#include <limits>
#include <string>

#include "platform/com/Boundary.h"
#include "runtime/WorkLimits.h"

namespace ZEPH {

struct RequestLimits {
    double seconds = std::numeric_limits<double>::infinity();
    uint32_t vertices = UINT32_MAX;
    std::string urlPrefix;  // empty: nothing is fetched
};

// Puts the limits in force on the thread for as long as a request lasts.
class RequestLimitScope {
public:
    explicit RequestLimitScope(const RequestLimits& limits) : limits_(limits), before_(WorkLimits::Current()) {
        using Seconds = std::chrono::duration<double>;
        WorkLimits& current = WorkLimits::Current();
        current = {.mostVertices = limits.vertices};
        if (limits.seconds < 1e9) {
            current.deadline = WorkLimits::Clock::now() +
                               std::chrono::duration_cast<WorkLimits::Clock::duration>(Seconds(limits.seconds));
        }
    }
    RequestLimitScope(const RequestLimitScope&) = delete;
    ~RequestLimitScope() { WorkLimits::Current() = before_; }

    // Names the limit that the request has run into; empty when it has met none.
    std::u16string Complaint() const;

private:
    const RequestLimits& limits_;
    const WorkLimits before_;
};

}  // namespace ZEPH

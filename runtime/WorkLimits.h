// How much work the calling thread may do at a time. A server sets limits for the length of a request; otherwise there
// are none. Operators whose time or memory a caller's geometry decides ask here while they work:
//
//     WorkLimits& limits = WorkLimits::Current();
//     frame.mostNodes = limits.mostVertices;
//     const auto progress = [&](double) { return !limits.IsTimeUp(); };

#pragma once

#include <chrono>
#include <cstdint>

#include "platform/com/Boundary.h"
#include "zeph/Errors.h"

namespace ZEPH {

struct WorkLimits {
    using Clock = std::chrono::steady_clock;
    enum class Kind : uint8_t { None, Time, Vertices };

    Clock::time_point deadline = Clock::time_point::max();
    uint32_t mostVertices = UINT32_MAX;  // of the input, of crossings, or of the result
    double made = 0;                     // so many vertices
    Kind reached = Kind::None;           // tells the server why the work has ended

    static WorkLimits& Current() {
        static constinit thread_local WorkLimits limits;
        return limits;
    }

    bool HasDeadline() const { return deadline != Clock::time_point::max(); }

    bool IsTimeUp() {
        if (!HasDeadline() || Clock::now() < deadline) return false;
        reached = Kind::Time;
        return true;
    }

    // Before a loop whose length the caller's numbers decide. The count may be a guess, and infinite.
    void Expect(double vertices) {
        if (vertices <= mostVertices) return;
        reached = Kind::Vertices;
        throw FailedCall{E_INVALIDARG};
    }

    // What is made for one request counts together, for however many geometries it is. Asks for the clock too.
    void Add(double vertices) {
        if (mostVertices != UINT32_MAX) Expect(made += vertices);
        GoOn();
    }

    // Before bytes are unpacked, which may become a thousand times as many. They count as the vertices they could hold.
    void ExpectBytes(uint64_t bytes) {
        constexpr double kBytesOfVertex = 64;  // with measure, ID, normal and texture coordinates
        Expect(static_cast<double>(bytes) / kBytesOfVertex);
    }

    void GoOn() {
        if (IsTimeUp()) throw FailedCall{GEOMETRY_E_CANCELLED};
    }
};

}  // namespace ZEPH

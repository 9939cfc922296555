// The plain coordinate and rectangle records that every interface and every kernel shares.

#pragma once

#include <cstdint>

namespace ZEPH {

// Empty is NaN in any coordinate.
struct WKSPoint {
    double x, y;

    friend bool operator==(const WKSPoint&, const WKSPoint&) = default;
};

struct WKSPointZ {
    double x, y, z;

    friend bool operator==(const WKSPointZ&, const WKSPointZ&) = default;
};

// Empty is NaN in any coordinate; an inverted rectangle is not empty.
struct WKSEnvelope {
    double xMin, yMin, xMax, yMax;

    friend bool operator==(const WKSEnvelope&, const WKSEnvelope&) = default;
};

struct WKSEnvelopeZ {
    double xMin, yMin, zMin, xMax, yMax, zMax;

    friend bool operator==(const WKSEnvelopeZ&, const WKSEnvelopeZ&) = default;
};

static_assert(sizeof(WKSPoint) == 16 && sizeof(WKSPointZ) == 24);
static_assert(sizeof(WKSEnvelope) == 32 && sizeof(WKSEnvelopeZ) == 48);

}  // namespace ZEPH

// Vertices as JSON numbers: x and y as exactly as asked for, heights and measures with all their digits.

#pragma once

#include <cmath>

#include "serialize/json/JsonSettings.h"
#include "serialize/json/JsonSource.h"
#include "zeph/Coordinates.h"

namespace ZEPH {

// Turns points into whole numbers on the grid, each as the step from the one before it.
class StepEncoder {
public:
    explicit StepEncoder(const JsonSettings& settings) : grid_(&settings.grid) {}

    WKSPoint OnGrid(const WKSPoint& position) const {
        const WKSPoint mapped = grid_->Map(position);
        return {std::round(mapped.x) + 0.0, std::round(mapped.y) + 0.0};  // no negative zero
    }
    WKSPoint Next(const WKSPoint& position) {
        const WKSPoint at = OnGrid(position), step = at - last_;
        last_ = at;
        return step;
    }

private:
    const Affine2* grid_;
    WKSPoint last_{0, 0};
};

inline void WriteAwareness(JsonWriter& writer, uint32_t attributes) {
    if (attributes & kVertexZ) writer.WriteBoolean("hasZ", true);
    if (attributes & kVertexM) writer.WriteBoolean("hasM", true);
}

// [x, y] with the attributes of the mask.
inline void WriteVertex(JsonWriter& writer, const JsonSettings& settings, const WKSPoint& position, double z, double m,
                        uint32_t attributes) {
    Begun(writer.StartArray());
    writer.WriteDoubleValuePrecise(position.x, settings.precision);
    writer.WriteDoubleValuePrecise(position.y, settings.precision);
    if (attributes & kVertexZ) writer.WriteDoubleValue(z);
    if (attributes & kVertexM) writer.WriteDoubleValue(m);
    writer.EndArray();
}

}  // namespace ZEPH

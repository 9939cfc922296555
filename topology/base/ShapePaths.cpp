/*
 * Lends a shape's arrays out as one path per part without copying points or attributes; just the
 * curve runs are stored anew.
 */
#include "topology/base/ShapePaths.h"

namespace ZEPH::topology {

template <class Value>
static std::span<const Value> ValuesOf(const std::vector<Value>& values, const Part& part) {
    // An attribute the shape lacks has an empty array, from which no part could be cut.
    return values.empty() ? std::span<const Value>() : std::span(values).subspan(part.first, part.count);
}

ShapePaths::ShapePaths(const Shape& shape) {
    runs_.reserve(shape.curves.size());  // the paths view them
    paths_.reserve(shape.parts.size());
    auto piece = shape.curves.begin();
    for (const Part& part : shape.parts) {
        const size_t firstRun = runs_.size();
        // The iterator never goes back, so parts and pieces both have to come in rising order of
        // their first points.
        for (; piece != shape.curves.end() && piece->first < part.first + part.count; ++piece) {
            runs_.push_back({piece->first - part.first, piece->count, piece->curve});
        }
        paths_.push_back({ValuesOf(shape.points, part), ValuesOf(shape.z, part), ValuesOf(shape.m, part),
                          ValuesOf(shape.ids, part), std::span(runs_).subspan(firstRun)});
    }
}

}  // namespace ZEPH::topology

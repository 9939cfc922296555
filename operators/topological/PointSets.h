// Points as plain values, and what two sets of them have in common.

#pragma once

#include "geometry/base/VertexArrays.h"
#include "zeph/ComPtr.h"
#include "zeph/Geometry.h"

namespace ZEPH::operators {

struct PointSet {
    VertexArrays vertices;
    uint32_t awareness = 0;  // mask of VertexAttributeType

    explicit PointSet(uint32_t awareness = 0) : awareness(awareness) {}
    explicit PointSet(IGeometry& geometry);  // any geometry of points, or the vertices of another one

    size_t Count() const { return vertices.Count(); }
    void Add(const PointSet& source, size_t point);
    void Append(const PointSet& source);

    ComPtr<IGeometry> ToPoint(ISpatialReference* reference) const;  // the first; empty without any
    ComPtr<IGeometry> ToMultipoint(ISpatialReference* reference) const;
};

// For each point of the first set, whether the second has it too. Attributes count as far as both are aware of them.
std::vector<bool> FindShared(const PointSet& first, const PointSet& second, const Tolerances& tolerances);

// Points by position, as a simple multipoint has them, and each once.
std::vector<int32_t> SortedByPosition(const PointSet& points);

}  // namespace ZEPH::operators

// The vertices of a geometry as plain arrays: what stands behind geometries of many vertices, and what their bytes are
// made of.

#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "geometry/base/VertexAwareness.h"
#include "math/lines/VertexAttributes.h"
#include "zeph/Collections.h"

namespace ZEPH {

// Heights, measures and IDs have an array only once a vertex has one. An empty vertex, without x or y, keeps what it
// has, but shows nothing of it until it gets a position again.
struct VertexArrays {
    std::vector<WKSPoint> positions;
    std::vector<double> zs, ms;  // empty, or as long as `positions`
    std::vector<int32_t> ids;

    VertexArrays() = default;
    explicit VertexArrays(std::vector<WKSPoint> some) : positions(std::move(some)) {}
    explicit VertexArrays(std::span<const WKSPoint> some) : positions(some.begin(), some.end()) {}
    explicit VertexArrays(std::span<const WKSPointZ> some);
    explicit VertexArrays(std::span<const VertexRecord> some);

    size_t Count() const { return positions.size(); }

    // As others see the vertex.
    VertexRecord operator[](size_t i) const;
    WKSPoint Position(size_t i) const { return IsEmpty(positions[i]) ? kEmptyPoint : positions[i]; }
    WKSPointZ PositionZ(size_t i) const { return {Position(i).x, Position(i).y, Z(i)}; }
    double Z(size_t i) const { return zs.empty() || IsEmpty(positions[i]) ? kNoValue : zs[i]; }
    double M(size_t i) const { return ms.empty() || IsEmpty(positions[i]) ? kNoValue : ms[i]; }
    int32_t ID(size_t i) const { return ids.empty() || IsEmpty(positions[i]) ? 0 : ids[i]; }

    VertexAttributeRecord AttributesAt(size_t i, uint32_t awareness = 0) const;  // of an empty vertex too
    void PutAttribute(size_t i, VertexAttributeType type, double value);
    void PutAttributes(size_t i, const VertexAttributeRecord& values);
    // From then on, to put such an attribute cannot fail. Answers whether there was anything to do.
    bool MakeColumns(uint32_t attributes);

    // Puts other vertices in the place of some. Nothing has changed when memory runs out.
    void Replace(size_t first, size_t removed, VertexArrays inserted);
    VertexArrays Pick(std::span<const int32_t> indexes) const;

    void Clear(uint32_t attributes);  // every vertex loses these
    // Vertices that have no value get none.
    void Multiply(VertexAttributeType type, double factor);
    void Offset(VertexAttributeType type, double offset);
};

struct AttributeSummary {
    EnvelopeAttributeBlock ranges;          // of heights and measures
    uint32_t some = 0;                      // mask of the attributes that any vertex has
    uint32_t every = kAllVertexAttributes;  // of those that none lacks
};
AttributeSummary Summarize(const VertexArrays& vertices);

// Vertex by vertex, with the attributes of a mask.
bool AreEqual(const VertexArrays& a, const VertexArrays& b, uint32_t attributes, const Tolerances& tolerances);

}  // namespace ZEPH

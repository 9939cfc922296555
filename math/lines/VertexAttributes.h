// Heights, measures and IDs of vertices: comparing, merging and interpolating them.
//
// An attribute is present in two senses: the vertex is aware of it (the record's presence mask), or it has a value
// (neither NaN nor, for an ID, 0).

#pragma once

#include <cstdint>
#include <optional>

#include "math/base/Tolerances.h"
#include "zeph/Coordinates.h"

namespace ZEPH {

// 0 when the values differ by less than the tolerance, else 1 or -1.
constexpr int CompareTolerant(double a, double b, double tolerance) {
    if (a == b || (a < b ? b - a : a - b) < tolerance) return 0;
    return a > b ? 1 : -1;
}

// The same, with a missing value before every number.
constexpr int CompareAttributeValues(double a, double b, double tolerance) {
    if (!HasValue(a) || !HasValue(b)) return static_cast<int>(HasValue(a)) - static_cast<int>(HasValue(b));
    return CompareTolerant(a, b, tolerance);
}

// The value as a number, missing or not.
constexpr double ValueOf(const VertexAttributeRecord& record, VertexAttributeType type) {
    return type == kVertexZ ? record.z : type == kVertexM ? record.m : record.id;
}

// Mask of the attributes that have a value.
constexpr uint32_t AttributesWithValues(const VertexAttributeRecord& record) {
    return kVertexZ * HasValue(record.z) | kVertexM * HasValue(record.m) | kVertexID * (record.id != 0);
}

// Gives each record the values that only the other one has.
struct FilledRecords {
    bool first, second;  // which of them changed
};
FilledRecords FillMissingAttributes(VertexAttributeRecord& first, VertexAttributeRecord& second);

// Only attributes that both are aware of are compared.
bool EqualsTolerant(const VertexAttributeRecord& a, const VertexAttributeRecord& b, const Tolerances& tolerances);
bool EqualsExact(const VertexAttributeRecord& a, const VertexAttributeRecord& b);
// -1, 0 or 1 by ID, then height, then measure. Exact without tolerances.
int Compare(const VertexAttributeRecord& a, const VertexAttributeRecord& b, const Tolerances& tolerances = {});

// Segments

// The greater and the smaller end value; the only one when one end has none.
double MaxValue(const SegmentAttributeBlock& block, VertexAttributeType type);
double MinValue(const SegmentAttributeBlock& block, VertexAttributeType type);

// The value at a ratio of the segment. An end's value also holds for its surroundings, as far as it differs by less
// than the tolerance. Where one end has no value, none is between them: NaN, or 0 for an ID. IDs are interpolated like
// measures.
double InterpolateAttribute(const SegmentAttributeBlock& block, VertexAttributeType type, double ratio,
                            const Tolerances& tolerances);

// All attributes of `types` at once, and without tolerances: a gentle slope that is cut again and again would else keep the
// height of its start. Here an ID holds at its own end, or when both ends have the same.
VertexAttributeRecord Interpolate(const SegmentAttributeBlock& block, double ratio, uint32_t types);

// Where the segment has the value; infinity when it has that value all along.
std::optional<double> RatioForValue(const SegmentAttributeBlock& block, VertexAttributeType type, double value,
                                    const Tolerances& tolerances);

// The stretch of the segment whose values lie between the two.
struct RatioRange {
    double first, second;  // in the order of the values asked for
};
std::optional<RatioRange> RatiosForRange(const SegmentAttributeBlock& block, VertexAttributeType type,
                                         double firstValue, double secondValue, const Tolerances& tolerances);

}  // namespace ZEPH

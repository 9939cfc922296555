// Heights, measures and IDs of a path.

#include "geometry/paths/PathBase.h"
#include "geometry/points/PointListAttributes.h"
#include "math/attributes/MeasureSteps.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// Awareness

HRESULT PathBase::PutAttributeAwareness(uint32_t mask) {
    if (mask > kLargestAttributeMask) return Report<IAttributeAwareness>(kInvalidAwareness);
    mask &= kAllVertexAttributes;
    if (mask == Awareness()) return S_OK;
    return AtBoundary([&] {
        NoticeChanges();  // segments that callers have projected would seem to have changed since
        store_.PutAwareness(mask);
        return S_OK;
    });
}

HRESULT PathBase::QueryAttributesWithValues(uint32_t* mask) {
    return AtBoundary([&] { return AnswerMask(mask, Awareness() ? Summary().some : 0); });
}
HRESULT PathBase::QueryAttributesWithValuesAtBothEnds(uint32_t* mask) {
    return AtBoundary([&] { return AnswerMask(mask, Awareness() ? Summary().every : 0); });
}

HRESULT PathBase::ClearAttributeValues(uint32_t mask) {
    if (mask & kNoVertexAttribute) return Report<IAttributeAwareness>(kInvalidAttributesToClear);
    return Change<IAttributeAwareness>(PathChange::Attributes, [&] {
        store_.EditAttributes([mask](VertexArrays& vertices) { vertices.Clear(mask); });
    });
}

HRESULT PathBase::DropAttributeBlock() {
    return Change<IAttributeAwareness>(PathChange::Attributes, [&] {
        store_.EditAttributes([](VertexArrays& vertices) { vertices.Clear(kAllVertexAttributes); });
        store_.PutAwareness(0);
    });
}

// IVertexAttribute

HRESULT PathBase::HasValidAttributes(VertexAttributeType type, VARIANT_BOOL* valid) {
    return AtBoundary([&] { return Answer(valid, HasValid(type)); });
}

// IDs have no range.
static double EndOf(const VertexAttributeRecord& end, VertexAttributeType type) {
    return PlainType(type) == kVertexM ? end.m : PlainType(type) == kVertexID ? kNoValue : end.z;
}

HRESULT PathBase::QueryAttributeLow(VertexAttributeType type, double* low) {
    return AtBoundary([&] {
        if (!Awareness()) return Give(low, type == kVertexID ? 0 : kNoValue);
        return Give(low, EndOf(Summary().ranges.low, type));
    });
}
HRESULT PathBase::QueryAttributeHigh(VertexAttributeType type, double* high) {
    return AtBoundary([&] {
        if (!Awareness()) return Give(high, type == kVertexID ? 0 : kNoValue);
        return Give(high, EndOf(Summary().ranges.high, type));
    });
}

HRESULT PathBase::MultiplyAttribute(VertexAttributeType type, double factor) {
    if (!HasValue(factor)) return S_OK;
    if (const HRESULT result = UsableFactors(factor); Failed(result)) return result;
    return Change<IVertexAttribute>(PathChange::Attributes, [&] {
        store_.EditAttributes([=](VertexArrays& vertices) { vertices.Multiply(PlainType(type), factor); });
    });
}
HRESULT PathBase::OffsetAttribute(VertexAttributeType type, double offset) {
    if (!HasValue(offset)) return S_OK;
    if (const HRESULT result = UsableFactors(offset); Failed(result)) return result;
    return Change<IVertexAttribute>(PathChange::Attributes, [&] {
        store_.EditAttributes([=](VertexArrays& vertices) { vertices.Offset(PlainType(type), offset); });
    });
}

// IMSegmentationInternal

static MeasureSteps StepsAlong(PathBase& path) {
    const ToleranceScope tolerances(path.AsGeometry(), kVertexM);
    return StepsOf(path.View().ms, tolerances.ForAttribute(kVertexM));
}

HRESULT PathBase::GetMMonotonicity(uint32_t* monotonicity) {
    if (!IsAwareOf(kVertexM)) return Report<IMSegmentationInternal>(kNotMAware);
    return AtBoundary([&] { return Give(monotonicity, StepsAlong(*this).monotonicity); });
}

HRESULT PathBase::QueryFirstLastM(double* first, double* last) {
    if (!IsAwareOf(kVertexM)) return Report<IMSegmentationInternal>(kNotMAware);
    return AtBoundary([&] {
        const MeasureSteps steps = StepsAlong(*this);
        if (first) *first = steps.first;
        if (last) *last = steps.last;
        return S_OK;
    });
}

HRESULT PathBase::OrientByMs() {
    if (!IsAwareOf(kVertexM)) return Report<IMSegmentationInternal>(kNotMAware);
    return AtBoundary([&] {
        const uint32_t steps = StepsAlong(*this).monotonicity;
        return steps & SomeMsFall && !(steps & SomeMsRise) ? ReverseOrientation() : S_OK;
    });
}

}  // namespace ZEPH

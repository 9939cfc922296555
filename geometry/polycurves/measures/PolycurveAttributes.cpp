// Heights, measures and IDs of a polyline or polygon.

#include "geometry/paths/PathBase.h"
#include "geometry/points/PointListAttributes.h"
#include "geometry/polycurves/PolyBase.h"
#include "math/base/Numbers.h"
#include "math/attributes/MeasureSteps.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// IAttributeAwareness, IZAware, IMAware, IPointIDAware

HRESULT PolyBase::PutAttributeAwareness(uint32_t mask) {
    if (mask > kLargestAttributeMask) return Report<IAttributeAwareness>(kInvalidAwareness);
    return Done([&] { store_.PutAwareness(mask & kAllVertexAttributes); });
}

HRESULT PolyBase::QueryAttributesWithValues(uint32_t* mask) {
    return AtBoundary([&] { return AnswerMask(mask, store_.Summary().some & Awareness()); });
}
HRESULT PolyBase::QueryAttributesWithValuesAtBothEnds(uint32_t* mask) {
    return AtBoundary([&] { return AnswerMask(mask, store_.Summary().every & Awareness()); });
}

bool PolyBase::HasValid(VertexAttributeType type) { return (store_.Summary().every & Awareness() & type) != 0; }

template <class I>
HRESULT PolyBase::AnswerValid(VertexAttributeType type, VARIANT_BOOL* valid) {
    return IsAwareOf(type) ? HasValidAttributes(type, valid) : Report<I>(NotAwareOf(type));
}
HRESULT PolyBase::HasValidZs(VARIANT_BOOL* valid) { return AnswerValid<IZAware>(kVertexZ, valid); }
HRESULT PolyBase::HasValidMs(VARIANT_BOOL* valid) { return AnswerValid<IMAware>(kVertexM, valid); }
HRESULT PolyBase::HasValidIDs(VARIANT_BOOL* valid) { return AnswerValid<IPointIDAware>(kVertexID, valid); }

template <class T>
static void Fill(std::vector<T>& column, T value) {
    std::ranges::fill(column, value);
}

HRESULT PolyBase::ClearAttributeValues(uint32_t mask) {
    if (mask & kNoVertexAttribute) return Report<IAttributeAwareness>(kInvalidAttributesToClear);
    return EditValues([mask](PolycurveData& data) {
        if (mask & kVertexZ) Fill(data.zs, kNoValue);
        if (mask & kVertexM) Fill(data.ms, kNoValue);
        if (mask & kVertexID) Fill(data.ids, 0);
    });
}
HRESULT PolyBase::DropAttributeBlock() {
    return Done([&] { store_.DropAttributes(); });
}

// IVertexAttribute

HRESULT PolyBase::HasValidAttributes(VertexAttributeType type, VARIANT_BOOL* valid) {
    return AtBoundary([&] { return Answer(valid, HasValid(type)); });
}

// IDs have no range.
static double EndOf(const VertexAttributeRecord& end, VertexAttributeType type) {
    return PlainType(type) == kVertexM ? end.m : PlainType(type) == kVertexID ? kNoValue : end.z;
}
HRESULT PolyBase::QueryAttributeLow(VertexAttributeType type, double* low) {
    return AtBoundary([&] { return Give(low, EndOf(store_.Summary().ranges.low, type)); });
}
HRESULT PolyBase::QueryAttributeHigh(VertexAttributeType type, double* high) {
    return AtBoundary([&] { return Give(high, EndOf(store_.Summary().ranges.high, type)); });
}

// Values change, and nothing else. Objects that callers hold stay the parts.
template <class Edit>
HRESULT PolyBase::EditValues(Edit&& edit) {
    return Done([&] { store_.EditData(PolycurveChange::Attributes, edit, edit); });
}

// Of the vertices that have a value. An ID of 0 is none, and stays so.
template <class Map>
static void MapValues(PolycurveData& data, VertexAttributeType type, Map&& map) {
    if (PlainType(type) == kVertexZ) std::ranges::transform(data.zs, data.zs.begin(), map);
    if (PlainType(type) == kVertexM) std::ranges::transform(data.ms, data.ms.begin(), map);
    if (PlainType(type) == kVertexID) {
        for (int32_t& id : data.ids) id = id == 0 ? 0 : ToInt32(map(id));
    }
}
HRESULT PolyBase::MultiplyAttribute(VertexAttributeType type, double factor) {
    if (!HasValue(factor)) return S_OK;
    if (const HRESULT result = UsableFactors(factor); Failed(result)) return result;
    return EditValues(
        [=](PolycurveData& data) { MapValues(data, type, [=](double value) { return value * factor; }); });
}
HRESULT PolyBase::OffsetAttribute(VertexAttributeType type, double offset) {
    if (!HasValue(offset)) return S_OK;
    if (const HRESULT result = UsableFactors(offset); Failed(result)) return result;
    return EditValues(
        [=](PolycurveData& data) { MapValues(data, type, [=](double value) { return value + offset; }); });
}

// IZCollection, IZ, IZ2, IMCollection

template <class I, VertexAttributeType kType, class Work>
HRESULT PolyBase::WhenAware(Work&& work) {
    return IsAwareOf(kType) ? work() : Report<I>(NotAwareOf(kType));
}

HRESULT PolyBase::GetZMin(double* zMin) {
    return WhenAware<IZCollection, kVertexZ>([&] { return QueryAttributeLow(kVertexZ, zMin); });
}
HRESULT PolyBase::GetZMax(double* zMax) {
    return WhenAware<IZCollection, kVertexZ>([&] { return QueryAttributeHigh(kVertexZ, zMax); });
}
HRESULT PolyBase::MultiplyZs(double factor) {
    return WhenAware<IZCollection, kVertexZ>([&] { return MultiplyAttribute(kVertexZ, factor); });
}
HRESULT PolyBase::OffsetZs(double offset) {
    return WhenAware<IZCollection, kVertexZ>([&] { return OffsetAttribute(kVertexZ, offset); });
}
HRESULT PolyBase::GetMMin(double* mMin) {
    return WhenAware<IMCollection, kVertexM>([&] { return QueryAttributeLow(kVertexM, mMin); });
}
HRESULT PolyBase::GetMMax(double* mMax) {
    return WhenAware<IMCollection, kVertexM>([&] { return QueryAttributeHigh(kVertexM, mMax); });
}
HRESULT PolyBase::MultiplyMs(double factor) {
    return WhenAware<IMCollection, kVertexM>([&] { return MultiplyAttribute(kVertexM, factor); });
}
HRESULT PolyBase::OffsetMs(double offset) {
    return WhenAware<IMCollection, kVertexM>([&] { return OffsetAttribute(kVertexM, offset); });
}

// A segment that only rises.
HRESULT PolyBase::GetZVertical(VARIANT_BOOL* hasVerticalSegments) {
    if (!hasVerticalSegments) return E_POINTER;
    return WhenAware<IZ, kVertexZ>([&] {
        return AtBoundary([&] {
            const PolycurveView& view = View();
            const auto isVertical = [&](const PolySegment& s) {
                return s.IsLine() && s.from == s.to && std::abs(view.zs[s.vertex] - view.zs[s.vertex + 1]) > 0;
            };
            for (const PolySegment& segment : Segments(view)) {
                if (isVertical(segment)) return Answer(hasVerticalSegments, true);
            }
            return Answer(hasVerticalSegments, false);
        });
    });
}

// A height may be missing, but none is infinite.
HRESULT PolyBase::SetConstantZ(double z) {
    return WhenAware<IZ2, kVertexZ>([&] {
        if (std::isinf(z)) return Report<IZ2>(kUnsuitableParameters);
        return EditValues([z](PolycurveData& data) { Fill(data.zs, z); });
    });
}
HRESULT PolyBase::SetNonSimpleZs(double z) {
    return WhenAware<IZ2, kVertexZ>([&] {
        if (std::isinf(z)) return Report<IZ2>(kUnsuitableParameters);
        return EditValues([z](PolycurveData& data) {
            std::ranges::replace_if(
                data.zs, [](double value) { return !HasValue(value); }, z);
        });
    });
}

// IMSegmentation2, IMSegmentation3

static MeasureSteps StepsAlong(PolyBase& polycurve) {
    const ToleranceScope tolerances(polycurve.This(), kVertexM);
    return StepsOf(polycurve.View().ms, tolerances.ForAttribute(kVertexM));
}

HRESULT PolyBase::GetMMonotonicity(uint32_t* monotonicity) {
    return WhenAware<IMSegmentation2, kVertexM>(
        [&] { return AtBoundary([&] { return Give(monotonicity, StepsAlong(*this).monotonicity); }); });
}
HRESULT PolyBase::QueryFirstLastM(double* first, double* last) {
    return WhenAware<IMSegmentation3, kVertexM>([&] {
        return Done([&] {
            const MeasureSteps steps = StepsAlong(*this);
            if (first) *first = steps.first;
            if (last) *last = steps.last;
        });
    });
}

}  // namespace ZEPH

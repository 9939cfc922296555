// Heights, measures and IDs of vertices from those of their neighbours along the way.

#include "geometry/paths/PathBase.h"
#include "geometry/points/PointListAttributes.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/attributes/MissingHeights.h"
#include "math/attributes/ValuesAlong.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

static constexpr Failure kNoSegmentToExtrapolate{GEOMETRY_E_NO_SEGMENT_TO_EXTRAPOLATE, 290},
    kRingWithoutZ{GEOMETRY_E_PART_WITHOUT_Z, 289};
static constexpr VertexAttributeType kTypes[] = {kVertexZ, kVertexM, kVertexID};

template <class I>
static HRESULT Refuse(const PolyBase& polycurve, const Failure& failure) {
    return PostError(polycurve.kClass, I::Id, failure);
}

static HRESULT CheckAware(const PolyBase& polycurve, VertexAttributeType type, const GUID& interfaceId) {
    return polycurve.Awareness() & type ? S_OK : PostError(polycurve.kClass, interfaceId, NotAwareOf(type));
}
static HRESULT CheckMsInSpace(PolyBase& polycurve) {
    if (const HRESULT aware = CheckAware(polycurve, kVertexZ, IMSegmentation4::Id); Failed(aware)) return aware;
    if (polycurve.View().HasCurves()) return Refuse<IMSegmentation4>(polycurve, kCurvesIn3D);
    return CheckAware(polycurve, kVertexM, IMSegmentation4::Id);
}

namespace {

// Two vertices by part and index, in order along the way.
struct Stretch {
    size_t from, to;
};

}  // namespace

static std::optional<size_t> VertexAt(PartStore& parts, int32_t part, int32_t vertex) {
    const PartStore::Position position{static_cast<size_t>(part), static_cast<size_t>(vertex)};
    if (part < 0 || vertex < 0 || position.part >= parts.PartCount()) return std::nullopt;
    if (position.index >= parts.PointCountOfPart(position.part)) return std::nullopt;
    parts.View();
    return parts.VertexInView(position);
}

// Only attributes of which both ends have a value.
static HRESULT Interpolate(PolyBase& polycurve, uint32_t types, std::optional<size_t> from, std::optional<size_t> to,
                           Measure measure) {
    const PolycurveView& view = polycurve.View();
    if (view.PartCount() == 0 || types == 0) return S_OK;
    if (!from || !to) return Refuse<IVertexAttribute>(polycurve, kIndexOutOfRange);
    const Stretch stretch{std::min(*from, *to), std::max(*from, *to)};
    types &=
        AttributesWithValues(view.AttributesAt(stretch.from)) & AttributesWithValues(view.AttributesAt(stretch.to));
    if (types == 0) return Refuse<IVertexAttribute>(polycurve, kUnsuitableParameters);
    if (stretch.to - stretch.from < 2) return S_OK;
    const ToleranceScope tolerances(polycurve.This());
    const std::vector<double> distances = DistancesOfVertices(view, measure, tolerances);
    polycurve.Parts().EditData(PolycurveChange::Attributes, [&](PolycurveData& data) {
        for (const VertexAttributeType type : kTypes) {
            if (!(types & type)) continue;
            std::vector<double> values = ValuesOf(data.View(), type);
            InterpolateBetween(values, distances, stretch.from, stretch.to);
            // An ID between two others would mean another vertex.
            if (type == kVertexID) std::fill(&values[stretch.from + 1], &values[stretch.to], kNoValue);
            PutValues(data, type, values);
        }
    });
    return S_OK;
}

static HRESULT Extrapolate(PolyBase& polycurve, VertexAttributeType type, Extrapolation direction,
                           std::optional<size_t> from, std::optional<size_t> to, Measure measure) {
    const PolycurveView& view = polycurve.View();
    if (view.PartCount() == 0) return S_OK;
    if (!from || !to || *from >= *to) return Refuse<IVertexAttribute>(polycurve, kIndexOutOfRange);
    std::vector<double> values = ValuesOf(view, type);
    if (!HasValue(values[*from]) || !HasValue(values[*to])) {
        return Refuse<IVertexAttribute>(polycurve, kUnsuitableParameters);
    }
    const ToleranceScope tolerances(polycurve.This());
    const std::vector<double> distances = DistancesOfVertices(view, measure, tolerances);
    ExtrapolateBeyond(values, distances, *from, *to, direction);
    polycurve.Parts().EditData(PolycurveChange::Attributes,
                               [&](PolycurveData& data) { PutValues(data, type, values); });
    return S_OK;
}

// IVertexAttribute, IVertexAttribute2

HRESULT PolyBase::InterpolateAttributesBetween(VertexAttributeType type, int32_t fromPart, int32_t fromVertex,
                                               int32_t toPart, int32_t toVertex) {
    return AtBoundary([&] {
        return Interpolate(*this, type, VertexAt(store_, fromPart, fromVertex), VertexAt(store_, toPart, toVertex),
                           Measure::Plane);
    });
}
HRESULT PolyBase::ExtrapolateAttributes(VertexAttributeType type, Extrapolation direction, int32_t fromPart,
                                        int32_t fromVertex, int32_t toPart, int32_t toVertex) {
    return AtBoundary([&] {
        return Extrapolate(*this, PlainType(type), direction, VertexAt(store_, fromPart, fromVertex),
                           VertexAt(store_, toPart, toVertex), Measure::Plane);
    });
}

namespace {

// The first and the last vertex that has a value. Where none has, the first is past the end.
struct KnownValues {
    size_t first, last;

    explicit KnownValues(std::span<const double> values) {
        const auto hasValue = [](double value) { return HasValue(value); };
        first = static_cast<size_t>(std::ranges::find_if(values, hasValue) - values.begin());
        last = std::max<size_t>(values.size(), 1) - 1;
        while (last > first && !HasValue(values[last])) --last;
    }
};

// Up to the next gap on the map, or the end of the ring.
size_t EndOfRun(const PolycurveView& view, size_t start, double tolerance) {
    size_t end = view.PartEnd(view.PartOfVertex(start));
    while (!view.areas && end < view.points.size() && tolerance >= Distance(view.points[end - 1], view.points[end])) {
        end = view.PartEnd(view.PartOfVertex(end));
    }
    return end;
}

// What runs on from part to part is filled from its own heights: those of a contour line say nothing about the next one.
// Runs without any stay.
void FillHeightsOfRuns(const PolycurveView& view, std::span<double> zs, std::span<const double> distances,
                       bool extrapolatesFromNeighbours, double tolerance) {
    for (size_t start = 0, end; start < zs.size(); start = end) {
        end = EndOfRun(view, start, tolerance);
        const std::span<double> own = zs.subspan(start, end - start);
        const std::span<const double> along = distances.subspan(start, end - start);
        const auto [first, last] = KnownValues(own);
        if (first == own.size()) continue;
        if (first == last) {
            std::ranges::fill(own, own[first]);
            continue;
        }
        InterpolateGaps(own, along, first, last);
        ExtrapolateBeyond(own, along, first, extrapolatesFromNeighbours ? first + 1 : last, Extrapolation::Before);
        ExtrapolateBeyond(own, along, extrapolatesFromNeighbours ? last - 1 : first, last, Extrapolation::After);
    }
}

}  // namespace

// All gaps between vertices with a value, then what lies before the first and after the last of them.
HRESULT PolyBase::CalculateNonSimpleAttributesEx(VertexAttributeType type, VARIANT_BOOL extrapolateFromNeighbours,
                                                 VARIANT_BOOL fillFromSingleValue) {
    return AtBoundary([&] {
        if (store_.PointCount() == 0) return S_OK;
        std::vector<double> values = ValuesOf(View(), type);
        const auto put = [&] {
            store_.EditData(PolycurveChange::Attributes, [&](PolycurveData& data) { PutValues(data, type, values); });
            return S_OK;
        };
        if (const auto [first, last] = KnownValues(values); first == values.size()) {
            return S_FALSE;
        } else if (first == last) {
            if (!fillFromSingleValue) return S_OK;
            std::ranges::fill(values, values[first]);
            return put();
        }
        const ToleranceScope tolerances(This());
        const PolycurveView& view = View();
        const std::vector<double> distances = DistancesOfVertices(view, Measure::Plane, tolerances);
        if (type == kVertexZ) {
            FillHeightsOfRuns(view, values, distances, extrapolateFromNeighbours != VARIANT_FALSE,
                              tolerances.XYInForceOr(0));
        }
        const auto [first, last] = KnownValues(values);
        if (type != kVertexID) InterpolateGaps(values, distances, first, last);
        const bool lacksFirst = first > 0, lacksLast = last + 1 < values.size();
        if (!extrapolateFromNeighbours) {
            ExtrapolateBeyond(values, distances, first, last, Extrapolation::Both);
            return put();
        }
        const bool hasNext = first + 1 < view.PartEnd(view.PartOfVertex(first)),
                   hasPrevious = last > view.PartStart(view.PartOfVertex(last));
        if (lacksFirst && hasNext) ExtrapolateBeyond(values, distances, first, first + 1, Extrapolation::Before);
        if (lacksLast && hasPrevious) ExtrapolateBeyond(values, distances, last - 1, last, Extrapolation::After);
        put();
        const bool isComplete = (!lacksFirst || hasNext) && (!lacksLast || hasPrevious);
        return isComplete ? S_OK : Report<IVertexAttribute2>(kNoSegmentToExtrapolate);
    });
}
HRESULT PolyBase::CalculateNonSimpleAttributes(VertexAttributeType type) {
    return CalculateNonSimpleAttributesEx(type, VARIANT_FALSE, VARIANT_FALSE);
}

HRESULT PolyBase::ReplaceAttributeValues(VertexAttributeType type, double oldValue, double newValue) {
    if (std::isinf(newValue)) return Report<IVertexAttribute2>(kUnsuitableParameters);
    return Done([&] {
        std::vector<double> values = ValuesOf(store_.ViewOfAll(), type);
        const bool replacesMissing = !HasValue(oldValue) || (type == kVertexID && oldValue == 0);
        for (double& value : values) {
            if (replacesMissing ? !HasValue(value) : value == oldValue) value = newValue;
        }
        store_.EditData(PolycurveChange::Attributes, [&](PolycurveData& data) { PutValues(data, type, values); });
    });
}

// What the source is not aware of, the vertices keep.
HRESULT PolyBase::InterpolateAttributesFromCurve(ICurve* source) {
    return !source ? E_POINTER : AtBoundary([&] {
        const ToleranceScope tolerances(This());
        if (!(store_.Length(Measure::Plane) > 0)) return S_OK;
        const GeometryView curve = ViewOf(*source);
        if (curve.IsEmpty()) return Report<ICurve>(kEmptyGeometry);
        const std::vector<VertexAttributeRecord> records = AttributesFrom(curve, View(), tolerances);
        store_.EditData(PolycurveChange::Attributes, [&](PolycurveData& data) {
            for (size_t i = 0; i < records.size(); ++i) {
                const uint32_t types = records[i].presence;
                if (types & kVertexZ && !data.zs.empty()) data.zs[i] = records[i].z;
                if (types & kVertexM && !data.ms.empty()) data.ms[i] = records[i].m;
                if (types & kVertexID && !data.ids.empty()) data.ids[i] = records[i].id;
            }
        });
        return S_OK;
    });
}

// IZ

HRESULT PolyBase::InterpolateZsBetween(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex) {
    const HRESULT aware = CheckAware(*this, kVertexZ, IZ::Id);
    return Failed(aware) ? aware : InterpolateAttributesBetween(kVertexZ, fromPart, fromVertex, toPart, toVertex);
}
// A ring is a closed way, where heights are missing only between others.
HRESULT PolyBase::CalculateNonSimpleZs() {
    const HRESULT aware = CheckAware(*this, kVertexZ, IZ::Id);
    if (Failed(aware) || !isPolygon_) return Failed(aware) ? aware : CalculateNonSimpleAttributes(kVertexZ);
    return AtBoundary([&] {
        const PolycurveView& view = View();
        for (size_t part = 0; part < view.PartCount(); ++part) {
            const size_t start = view.PartStart(part), count = view.PartEnd(part) - start;
            const std::span<const double> zs = view.zs.subspan(start, count);
            const bool hasHeights = std::ranges::any_of(zs, [](double z) { return HasValue(z); });
            if (!hasHeights && count > 0) return Report<IZ>(kRingWithoutZ);
        }
        store_.EditData(PolycurveChange::Attributes, [](PolycurveData& data) { FillMissingHeights(data, kNoValue); });
        return S_OK;
    });
}

// IMSegmentation, IMSegmentation4

HRESULT PolyBase::InterpolateMsBetween(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex) {
    const HRESULT aware = CheckAware(*this, kVertexM, IMSegmentation::Id);
    return Failed(aware) ? aware : InterpolateAttributesBetween(kVertexM, fromPart, fromVertex, toPart, toVertex);
}
HRESULT PolyBase::ExtrapolateMs(Extrapolation direction, int32_t fromPart, int32_t fromVertex, int32_t toPart,
                                int32_t toVertex) {
    const HRESULT aware = CheckAware(*this, kVertexM, IMSegmentation::Id);
    return Failed(aware) ? aware : ExtrapolateAttributes(kVertexM, direction, fromPart, fromVertex, toPart, toVertex);
}
HRESULT PolyBase::CalculateNonSimpleMs() {
    const HRESULT aware = CheckAware(*this, kVertexM, IMSegmentation::Id);
    return Failed(aware) ? aware : CalculateNonSimpleAttributes(kVertexM);
}

HRESULT PolyBase::InterpolateMsBetween3D(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex) {
    return AtBoundary([&] {
        Check(CheckMsInSpace(*this));
        return Interpolate(*this, kVertexM, VertexAt(store_, fromPart, fromVertex), VertexAt(store_, toPart, toVertex),
                           Measure::Space);
    });
}
HRESULT PolyBase::ExtrapolateMs3D(Extrapolation direction, int32_t fromPart, int32_t fromVertex, int32_t toPart,
                                  int32_t toVertex) {
    return AtBoundary([&] {
        Check(CheckMsInSpace(*this));
        return Extrapolate(*this, kVertexM, direction, VertexAt(store_, fromPart, fromVertex),
                           VertexAt(store_, toPart, toVertex), Measure::Space);
    });
}

}  // namespace ZEPH

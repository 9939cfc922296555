// Points that have a measure (M), and measures from distances along the way.

#include "geometry/bag/GeometryBag.h"
#include "geometry/points/Multipoint.h"
#include "geometry/paths/PathBase.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/segments/Line.h"
#include "math/attributes/MeasureIndex.h"
#include "math/attributes/MeasureSteps.h"
#include "math/lines/AttributeJumps.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/attributes/ValuesAlong.h"
#include "platform/com/Holders.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Vectors.h"

namespace ZEPH {

// What every method here needs; `I` is the interface that an error names in the plane.
template <class I>
static void RequireMs(PolyBase& polycurve, Measure measure = Measure::Plane) {
    const bool inSpace = measure == Measure::Space;
    const auto require = [&](bool holds, const Failure& failure) {
        if (!holds) throw FailedCall{PostError(polycurve.kClass, inSpace ? IMSegmentation4::Id : I::Id, failure)};
    };
    if (inSpace) {
        require(polycurve.Awareness() & kVertexZ, kNotZAware);
        require(!polycurve.View().HasCurves(), kCurvesIn3D);
    }
    require(polycurve.Awareness() & kVertexM, kNotMAware);
}

static HRESULT GiveNumbers(VARIANT* out, std::span<const double> numbers) {
    ArrayHolder array(VT_R8, static_cast<uint32_t>(numbers.size()));
    std::ranges::copy(numbers, static_cast<double*>(array->data));
    VariantInit(out);
    out->vt = VT_ARRAY | VT_R8;
    out->parray = array.Detach();
    return S_OK;
}

// By distance

// The segments that may have a measure from the range, in order.
static std::vector<PolySegment> SegmentsWithMs(PolyBase& polycurve, double low, double high,
                                               const Tolerances& tolerances) {
    const PolycurveView& view = polycurve.View();
    const double tolerance = tolerances.ForAttribute(kVertexM);
    constexpr size_t kFewVertices = 100;
    const std::vector<size_t> starts =
        view.ms.size() < kFewVertices
            ? SegmentsWithin(view.ms, low - tolerance, high + tolerance)
            : polycurve.Parts().Measures().SegmentsWithin(view.ms, low - tolerance, high + tolerance);
    std::vector<PolySegment> segments;
    for (const size_t start : starts) {
        if (start + 1 != view.PartEnd(view.PartOfVertex(start))) segments.push_back(SegmentFrom(view, start));
    }
    return segments;
}

// Where two parts meet in the distance, the measures of both.
static HRESULT MsAtDistance(PolyBase& polycurve, double distance, VARIANT_BOOL asRatio, Measure measure, VARIANT* ms) {
    if (!ms) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        RequireMs<IMSegmentation>(polycurve, measure);
        const PolycurveView& view = polycurve.View();
        if (!HasValue(distance) || view.SegmentCount() == 0) return GiveNumbers(ms, {});
        const ToleranceScope tolerances(polycurve.This(), kVertexM);
        const double length = polycurve.Parts().Length(measure);
        if (asRatio) distance *= length;
        // Whoever has added up the sides may be beyond the end by the last digits.
        if (distance > length && distance <= length * (1 + 1e-12)) distance = length;
        if (!(distance >= 0 && distance <= length)) {
            return PostError(polycurve.kClass, IMSegmentation::Id, kUnsuitableParameters);
        }
        const auto [segment, along, ownLength] =
            polycurve.Parts().Distances().PositionAt(view, distance, measure, tolerances);
        const double ratio = ownLength > 0 ? std::clamp(along / ownLength, 0.0, 1.0) : 0;
        std::vector<double> found{InterpolateAttribute(AttributesOf(view, segment), kVertexM, ratio, tolerances)};
        const double tolerance = tolerances.XYInForceOr(0);
        if (segment.index == 0 && segment.vertex > 0 && along <= tolerance) {
            found.insert(found.begin(), view.ms[segment.vertex - 1]);
        } else if (segment.isLast && segment.vertex + 2 < view.points.size() && ownLength - along <= tolerance) {
            found.push_back(view.ms[segment.vertex + 2]);
        }
        return GiveNumbers(ms, found);
    });
}
HRESULT PolyBase::GetMsAtDistance(double distance, VARIANT_BOOL asRatio, VARIANT* ms) {
    return MsAtDistance(*this, distance, asRatio, Measure::Plane, ms);
}
HRESULT PolyBase::GetMsAtDistance3D(double distance, VARIANT_BOOL asRatio, VARIANT* ms) {
    return MsAtDistance(*this, distance, asRatio, Measure::Space, ms);
}

static HRESULT DistancesAtM(PolyBase& polycurve, VARIANT_BOOL asRatio, double m, Measure measure, VARIANT* distances) {
    if (!distances) return E_POINTER;
    return AtBoundary([&] {
        RequireMs<IMSegmentation>(polycurve, measure);
        const bool hasMs = polycurve.Parts().Summary().some & kVertexM;
        if (!HasValue(m) || !hasMs) return GiveNumbers(distances, {});
        const PolycurveView& view = polycurve.View();
        const ToleranceScope tolerances(polycurve.This(), kVertexM, Enclosing::Replace);
        const double length = polycurve.Parts().Length(measure);
        const double unit = asRatio && length > 0 ? length : 1;
        std::vector<double> found;
        const auto add = [&](double distance) {
            if (found.empty() || distance / unit > found.back()) found.push_back(distance / unit);
        };
        std::optional<DistanceIndex> ofFew;
        const DistanceIndex* along = polycurve.Parts().Distances().Index(view, measure, tolerances);
        if (!along) along = &ofFew.emplace(view, measure, tolerances);
        for (const PolySegment& segment : SegmentsWithMs(polycurve, m, m, tolerances)) {
            const auto ratio = RatioForValue(AttributesOf(view, segment), kVertexM, m, tolerances);
            if (!ratio) continue;
            const SegmentSpan span{along->OfVertex(segment.vertex), along->OfVertex(segment.vertex + 1),
                                   LengthOf(view, segment, measure, tolerances)};
            add(std::isinf(*ratio) ? span.start : span.At(*ratio));
            if (std::isinf(*ratio)) add(span.end);
        }
        return GiveNumbers(distances, found);
    });
}
HRESULT PolyBase::GetDistancesAtM(VARIANT_BOOL asRatio, double m, VARIANT* distances) {
    return DistancesAtM(*this, asRatio, m, Measure::Plane, distances);
}
HRESULT PolyBase::GetDistancesAtM3D(VARIANT_BOOL asRatio, double m, VARIANT* distances) {
    return DistancesAtM(*this, asRatio, m, Measure::Space, distances);
}

// Both sides of a point where one part ends and the next begins get the measure.
static void PutMAtSplit(PartStore& parts, double m, bool createdPart, size_t part, size_t vertex) {
    const PolycurveView& view = parts.View();
    const size_t position = view.PartStart(part) + vertex;
    const bool beginsPart = createdPart || (vertex == 0 && part > 0),
               endsPart = position + 1 == view.PartEnd(part) && part + 1 < view.PartCount();
    parts.PutAttribute(position, kVertexM, m);
    if (beginsPart && position > 0) parts.PutAttribute(position - 1, kVertexM, m);
    else if (endsPart) parts.PutAttribute(position + 1, kVertexM, m);
}
HRESULT PolyBase::InsertMAtDistance(double m, double distance, VARIANT_BOOL asRatio, VARIANT_BOOL createPart,
                                    VARIANT_BOOL* splitHappened, int32_t* newPartIndex, int32_t* newSegmentIndex) {
    if (!splitHappened || !newPartIndex || !newSegmentIndex) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        RequireMs<IMSegmentation>(*this);
        if (std::isinf(m)) return Report<IMSegmentation>(kUnsuitableParameters);
        Check(SplitAt(distance, asRatio, createPart, Measure::Plane, splitHappened, newPartIndex, newSegmentIndex));
        PutMAtSplit(store_, m, createPart && *splitHappened, static_cast<size_t>(*newPartIndex),
                    static_cast<size_t>(*newSegmentIndex));
        return S_OK;
    });
}
HRESULT PolyBase::InsertMAtDistance3D(double m, double distance, VARIANT_BOOL asRatio, VARIANT_BOOL createPart,
                                      VARIANT_BOOL* splitHappened, int32_t* newPartIndex, int32_t* newSegmentIndex) {
    if (!splitHappened || !newPartIndex || !newSegmentIndex) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        RequireMs<IMSegmentation4>(*this, Measure::Space);
        if (std::isinf(m)) return Report<IMSegmentation4>(kUnsuitableParameters);
        Check(SplitAt(distance, asRatio, createPart, Measure::Space, splitHappened, newPartIndex, newSegmentIndex));
        PutMAtSplit(store_, m, createPart && *splitHappened, static_cast<size_t>(*newPartIndex),
                    static_cast<size_t>(*newSegmentIndex));
        return S_OK;
    });
}

// From distances

static HRESULT PutMsFromTo(PolyBase& polycurve, double fromM, double toM, Measure measure) {
    if (measure == Measure::Space) RequireMs<IMSegmentation4>(polycurve);  // told before missing heights
    RequireMs<IMSegmentation>(polycurve, measure);
    if (!std::isfinite(fromM) || !std::isfinite(toM)) {
        return PostError(polycurve.kClass, measure == Measure::Plane ? IMSegmentation::Id : IMSegmentation4::Id,
                         kUnsuitableParameters);
    }
    const PolycurveView& view = polycurve.View();
    if (view.IsEmpty()) return S_OK;
    const ToleranceScope tolerances(polycurve.This());
    const std::vector<double> distances = DistancesOfVertices(view, measure, tolerances);
    polycurve.Parts().EditData(PolycurveChange::Attributes, [&](PolycurveData& data) {
        data.ms.front() = fromM;
        data.ms.back() = toM;
        InterpolateBetween(data.ms, distances, 0, data.ms.size() - 1);
    });
    return S_OK;
}
static HRESULT PutMsAsDistance(PolyBase& polycurve, VARIANT_BOOL asRatio, Measure measure) {
    RequireMs<IMSegmentation>(polycurve, measure);
    return PutMsFromTo(polycurve, 0, asRatio ? 1 : polycurve.Parts().Length(measure), measure);
}

HRESULT PolyBase::SetMsFromTo(double fromM, double toM) {
    return AtBoundary([&] { return PutMsFromTo(*this, fromM, toM, Measure::Plane); });
}
HRESULT PolyBase::SetMsFromTo3D(double fromM, double toM) {
    return AtBoundary([&] { return PutMsFromTo(*this, fromM, toM, Measure::Space); });
}
HRESULT PolyBase::SetMsAsDistance(VARIANT_BOOL asRatio) {
    return AtBoundary([&] { return PutMsAsDistance(*this, asRatio, Measure::Plane); });
}
HRESULT PolyBase::SetMsAsDistance3D(VARIANT_BOOL asRatio) {
    return AtBoundary([&] { return PutMsAsDistance(*this, asRatio, Measure::Space); });
}

// Order

HRESULT PolyBase::GetMMonotonic(int32_t* direction) {
    if (!direction) return E_POINTER;
    return Done([&] {
        RequireMs<IMSegmentation>(*this);
        const ToleranceScope tolerances(This(), kVertexM);
        const uint32_t steps = StepsOf(View().ms, tolerances.ForAttribute(kVertexM)).monotonicity;
        *direction = steps == SomeMsRise ? 1 : steps == SomeMsFall ? -1 : 0;
    });
}

HRESULT PolyBase::ReverseMsOrder() {
    return Done([&] {
        RequireMs<IMSegmentation>(*this);
        store_.EditData(PolycurveChange::Attributes, [](PolycurveData& data) { std::ranges::reverse(data.ms); });
    });
}

// A part that both rises and falls has no position in an order, and then all parts keep theirs.
HRESULT PolyBase::OrientByMs() {
    return Done([&] {
        RequireMs<IMSegmentation3>(*this);
        const ToleranceScope tolerances(This(), kVertexM);
        store_.MakeRunsParts();
        const PolycurveView& view = View();
        const uint32_t slopes =
            StepsOf(view.ms, tolerances.ForAttribute(kVertexM)).monotonicity & (SomeMsRise | SomeMsFall);
        if (slopes == SomeMsRise) return;
        if (slopes == SomeMsFall) return void(Check(ReverseOrientation()));
        std::vector<MeasureSteps> steps;
        bool isSortable = true;
        for (size_t part = 0; part < view.PartCount(); ++part) {
            const size_t start = view.PartStart(part);
            steps.push_back(
                StepsOf(view.ms.subspan(start, view.PartEnd(part) - start), tolerances.ForAttribute(kVertexM)));
            isSortable &= !(steps[part].monotonicity & SomeMsRise && steps[part].monotonicity & SomeMsFall);
        }
        const auto isFalling = [](const MeasureSteps& of) {
            return (of.monotonicity & (SomeMsRise | SomeMsFall)) == SomeMsFall;
        };
        if (std::ranges::any_of(steps, isFalling)) {
            store_.ReverseParts([&](size_t part) { return isFalling(steps[part]); }, tolerances);
        }
        if (!isSortable) return;
        std::vector<uint32_t> order;
        for (uint32_t part = 0; part < steps.size(); ++part) {
            if (isFalling(steps[part])) std::swap(steps[part].first, steps[part].last);
            order.push_back(part);
        }
        std::ranges::stable_sort(order, [&](uint32_t a, uint32_t b) {
            const int byLast = CompareAttributeValues(steps[a].last, steps[b].last, 0);
            return (byLast ? byLast : CompareAttributeValues(steps[a].first, steps[b].first, 0)) < 0;
        });
        store_.PutPartsInOrder(order);
    });
}

// By measure

namespace {

struct PointWithM {
    WKSPoint point, right;  // a unit vector across the way
    VertexAttributeRecord values;
    size_t vertex = SIZE_MAX;  // when it is one
    size_t next = 0;           // the vertex at the end of its segment
};

}  // namespace

// A doubled vertex: such a segment is one position, and has no direction.
static bool IsDoubledVertex(const PolycurveView& view, const PolySegment& segment, const Tolerances& tolerances) {
    const SegmentAttributeBlock ends = AttributesOf(view, segment);
    return segment.IsLine() && std::fmax(tolerances.xy, 0) >= Distance(segment.from, segment.to) &&
           !(JumpsBetween(ends.from, ends.to, tolerances) & kVertexZ);
}

static WKSPoint RightAt(const PolycurveView& view, const PolySegment& segment, double parameter,
                        const Tolerances& tolerances) {
    if (IsDoubledVertex(view, segment, tolerances)) return {0, 0};
    return VisitCore(segment, tolerances, [&](const auto& core) { return RightNormal(core.DirectionAt(parameter)); });
}

static WKSPoint Bisector(const WKSPoint& before, const WKSPoint& after) {
    const WKSPoint middle = Midpoint(before, after);
    return Length(middle) > 1e-9 ? Unit(middle) : before;  // where the way turns back, the segment before decides
}

// Of the segments with a direction that are nearest to a vertex on both sides.
static WKSPoint RightAround(const PolycurveView& view, size_t vertex, const Tolerances& tolerances) {
    const size_t part = view.PartOfVertex(vertex);
    WKSPoint before{0, 0}, after{0, 0};
    for (size_t i = vertex; i > view.PartStart(part) && before == WKSPoint{0, 0}; --i)
        before = RightAt(view, SegmentFrom(view, i - 1), 1, tolerances);
    for (size_t i = vertex; i + 1 < view.PartEnd(part) && after == WKSPoint{0, 0}; ++i)
        after = RightAt(view, SegmentFrom(view, i), 0, tolerances);
    return Bisector(before, after);
}

// A vertex where two segments have the measure counts once. What lies beside it lies beside the turn as a whole.
static std::vector<PointWithM> PointsWithM(PolyBase& polycurve, double m) {
    std::vector<PointWithM> positions;
    if (!HasValue(m)) return positions;
    const ToleranceScope tolerances(polycurve.This(), kVertexM | kVertexZ, Enclosing::Replace);
    const PolycurveView& view = polycurve.View();
    for (const PolySegment& segment : SegmentsWithMs(polycurve, m, m, tolerances)) {
        const SegmentAttributeBlock ends = AttributesOf(view, segment);
        const auto found = RatioForValue(ends, kVertexM, m, tolerances);
        if (!found) continue;
        const bool isDoubled = IsDoubledVertex(view, segment, tolerances);
        const double both[] = {0, 1};
        for (const double ratio : std::isinf(*found) ? std::span(both).subspan(isDoubled) : std::span(&*found, 1)) {
            PointWithM position;
            position.values = Interpolate(ends, ratio, view.Attributes());
            const double parameter = VisitCore(segment, tolerances, [&](const auto& core) {
                const double at = core.ParameterAt(ratio);
                position.point = core.PointAt(at);
                return at;
            });
            position.right = RightAt(view, segment, parameter, tolerances);
            position.values.m = m;
            position.next = segment.vertex + 1;
            if (isDoubled || ratio == 0 || ratio == 1) position.vertex = segment.vertex + (isDoubled || ratio == 1);
            const size_t joint = isDoubled ? segment.vertex : position.vertex;
            if (!positions.empty() && joint != SIZE_MAX && positions.back().vertex == joint) {
                position.right = Bisector(positions.back().right, position.right);
                positions.pop_back();
            }
            positions.push_back(position);
        }
    }
    for (PointWithM& position : positions) {
        if (position.right == WKSPoint{0, 0}) position.right = RightAround(view, position.next, tolerances);
    }
    return positions;
}

static HRESULT GivePoints(PolyBase& polycurve, double m, double lateralOffset, const WKSPointZ& move, Measure measure,
                          IMultipoint** points) {
    return GiveMade(points, [&] {
        if (measure == Measure::Space) RequireMs<IMSegmentation4>(polycurve);
        RequireMs<IMSegmentation>(polycurve, measure);
        auto made = Create<Multipoint>();
        Check(made->PutAttributeAwareness(polycurve.Awareness()));
        Check(made->PutSpatialReference(polycurve.Reference()));
        for (PointWithM& position : PointsWithM(polycurve, m)) {
            position.values.z += move.z;
            const WKSPoint p = position.point + lateralOffset * position.right + WKSPoint{move.x, move.y};
            Check(made->AddPoint(Create<Point>(p, position.values, nullptr).Get(), nullptr, nullptr));
        }
        return made;
    });
}
HRESULT PolyBase::GetPointsAtM(double m, double lateralOffset, IMultipoint** points) {
    return GivePoints(*this, m, lateralOffset, {0, 0, 0}, Measure::Plane, points);
}
HRESULT PolyBase::GetPointsAtM3D(double m, IVector3D* offset, IMultipoint** points) {
    WKSPointZ move{0, 0, 0};
    if (points && offset) {
        if (const HRESULT result = offset->QueryComponents(&move.x, &move.y, &move.z); Failed(result)) return result;
    }
    return GivePoints(*this, m, 0, move, Measure::Space, points);
}

HRESULT PolyBase::GetSegmentsAtM(double m, double lateralOffset, IGeometryBag** segments) {
    return GiveMade(segments, [&] {
        RequireMs<IMSegmentation>(*this);
        auto bag = Create<GeometryBag>(Reference());
        for (const PointWithM& position : PointsWithM(*this, m)) {
            const LineCore across{position.point, position.point + lateralOffset * position.right};
            bag->Adopt(Query<IGeometry>(
                Create<Line>(across, Reference(), SegmentAttributeBlock{position.values, position.values})));
        }
        return ComPtr<IGeometryBag>(bag->This());
    });
}

// Stretches

namespace {

// Of one segment: from a lower to a higher ratio.
struct PieceOfSegment {
    PolySegment segment;
    double from, to;
    bool isReversed;  // the measures asked for run against the way
};

}  // namespace

static PolycurveData AsPart(const PolycurveView& view, std::span<const PieceOfSegment> pieces,
                            const Tolerances& tolerances) {
    PolycurveData part{.attributes = view.Attributes()};
    part.StartPart();
    for (const auto& [segment, from, to, isReversed] : pieces) {
        const SegmentAttributeBlock ends = AttributesOf(view, segment);
        const auto valuesAt = [&](double ratio) {
            return ratio == 0 ? ends.from : ratio == 1 ? ends.to : Interpolate(ends, ratio, view.Attributes());
        };
        VisitCore(segment, tolerances, [&](const auto& core) {
            const auto positionAt = [&](double ratio) {
                const double parameter = core.ParameterAt(ratio);
                return SegmentPosition{parameter, core.PointAt(parameter)};
            };
            const SegmentPosition start = positionAt(from);
            if (part.IsEmpty()) part.Add(start.point, valuesAt(from));
            part.AddCurve(from == 0 && to == 1 ? core : core.Stretch(start, positionAt(to)), valuesAt(to));
        });
    }
    return part;
}

static PolycurveData StretchesBetween(PolyBase& polycurve, double fromM, double toM, const Tolerances& tolerances) {
    const PolycurveView& view = polycurve.View();
    PolycurveData stretches{.attributes = view.Attributes()};
    std::vector<PieceOfSegment> pieces;
    bool areLevel = false;  // all of them
    const auto finish = [&] {
        if (pieces.empty()) return;
        const PolycurveData part = AsPart(view, pieces, tolerances);
        if (pieces.front().isReversed) stretches.AppendReversedPart(part.View(), 0, tolerances);
        else stretches.Append(part.View());
        pieces.clear();
    };
    for (const PolySegment& segment :
         SegmentsWithMs(polycurve, std::min(fromM, toM), std::max(fromM, toM), tolerances)) {
        const auto range = RatiosForRange(AttributesOf(view, segment), kVertexM, fromM, toM, tolerances);
        if (!range) continue;
        PieceOfSegment piece{segment, std::min(range->first, range->second), std::max(range->first, range->second),
                             range->first > range->second};
        const bool follows = !pieces.empty() && pieces.back().segment.vertex + 1 == segment.vertex &&
                             pieces.back().to == 1 && piece.from == 0;
        // A level segment runs as its neighbour does: the one before it, or else the one after it.
        const bool isLevel = CompareTolerant(view.ms[segment.vertex], view.ms[segment.vertex + 1],
                                             tolerances.ForAttribute(kVertexM)) == 0;
        if (follows && isLevel) piece.isReversed = pieces.back().isReversed;
        else if (follows && areLevel) pieces.front().isReversed = pieces.back().isReversed = piece.isReversed;
        if (!follows || piece.isReversed != pieces.back().isReversed) finish();
        areLevel = isLevel && (pieces.empty() || areLevel);
        pieces.push_back(piece);
    }
    finish();
    return stretches;
}

static HRESULT SubcurveBetweenMs(PolyBase& polycurve, double fromM, double toM, Measure measure, uint32_t* fromPosition,
                                 uint32_t* toPosition, IPolyline** subcurve) {
    uint32_t from = 0, to = 0;
    const HRESULT result = GiveMade(subcurve, [&] {
        RequireMs<IMSegmentation>(polycurve, measure);
        const ToleranceScope tolerances(polycurve.This(), kVertexM | kVertexZ, Enclosing::Replace);
        PolycurveData stretches{.attributes = polycurve.Awareness()};
        const EnvelopeAttributeBlock& ranges = polycurve.Parts().Summary().ranges;
        const auto positionOf = [&](double m) -> uint32_t {
            if (polycurve.View().IsEmpty()) return MOfEmptyGeometry;
            if (!HasValue(ranges.low.m)) return MOfGeometryWithoutMs;
            const double tolerance = tolerances.ForAttribute(kVertexM);
            return CompareTolerant(m, ranges.high.m, tolerance) > 0  ? MAboveRange
                   : CompareTolerant(m, ranges.low.m, tolerance) < 0 ? MBelowRange
                                                                     : MWithinRange;
        };
        if (HasValue(fromM) && HasValue(toM)) {
            from = positionOf(fromM);
            to = positionOf(toM);
            const bool isOutside = from == to && from != MWithinRange;
            if (!isOutside) stretches = StretchesBetween(polycurve, fromM, toM, tolerances);
        }
        return Query<IPolyline>(NewPolycurve(std::move(stretches), polycurve.Reference()));
    });
    if (fromPosition) *fromPosition = from;
    if (toPosition) *toPosition = to;
    return result;
}
HRESULT PolyBase::GetSubcurveBetweenMs(double fromM, double toM, IPolyline** subcurve) {
    return SubcurveBetweenMs(*this, fromM, toM, Measure::Plane, nullptr, nullptr, subcurve);
}
HRESULT PolyBase::GetSubcurveBetweenMsEx(double fromM, double toM, uint32_t* fromPosition, uint32_t* toPosition,
                                         IPolyline** subcurve) {
    return SubcurveBetweenMs(*this, fromM, toM, Measure::Plane, fromPosition, toPosition, subcurve);
}
HRESULT PolyBase::GetSubcurveBetweenMs3D(double fromM, double toM, IPolyline** subcurve) {
    return SubcurveBetweenMs(*this, fromM, toM, Measure::Space, nullptr, nullptr, subcurve);
}
HRESULT PolyBase::GetSubcurveBetweenMsEx3D(double fromM, double toM, uint32_t* fromPosition, uint32_t* toPosition,
                                           IPolyline** subcurve) {
    return SubcurveBetweenMs(*this, fromM, toM, Measure::Space, fromPosition, toPosition, subcurve);
}

}  // namespace ZEPH

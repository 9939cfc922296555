#include "operators/topologybridge/TopologyShapes.h"

#include <cmath>

namespace ZEPH::operators {

namespace {

class Straightener {
public:
    Straightener(const PolycurveView& view, std::span<const CurveBreak> breaks, double deviation,
                 TopologyCurves& curves, TopologyShape::Straightened& result)
        : view_(view), breaks_(breaks), deviation_(deviation), curves_(curves), result_(result) {}

    void Run() {
        for (size_t part = 0; part < view_.PartCount(); ++part) {
            lines_.StartPart();
            if (const size_t first = view_.PartStart(part); first < view_.PartEnd(part)) {
                lines_.Add(view_.points[first], view_.AttributesAt(first));
            }
            for (const PolySegment& segment : Segments(view_, part, part + 1)) {
                result_.segments.resize(lines_.points.size() - 1);
                Add(segment);
                result_.segments.resize(lines_.points.size() - 1, segment.vertex);
            }
            result_.runEnds.push_back(result_.runs.size());
        }
    }

private:
    void Add(const PolySegment& segment) {
        size_t count = 0;
        while (count < breaks_.size() && breaks_[count].vertex == segment.vertex) ++count;
        const std::span<const CurveBreak> own = breaks_.first(count);
        breaks_ = breaks_.subspan(count);
        if (segment.IsLine()) {
            for (const CurveBreak& at : own) lines_.Add(at.point, ValuesAt(segment, at.parameter));
            lines_.Add(segment.to, view_.AttributesAt(segment.vertex + 1));
            return;
        }
        VisitCore(segment, Tolerances{}, [&](const auto& whole) {
            SegmentPosition start{0, whole.from};
            for (const CurveBreak& at : own) {
                const SegmentPosition end{at.parameter, at.point};
                AddCurve(segment, whole.Stretch(start, end), start.parameter, end.parameter);
                start = end;
            }
            if (own.empty()) return AddCurve(segment, whole, 0, 1);
            AddCurve(segment, whole.Stretch(start, {1, whole.to}), start.parameter, 1);
        });
    }

    template <class Core>
    void AddCurve(const PolySegment& segment, const Core& curve, double from, double to) {
        const size_t first = lines_.points.size() - 1;
        Densify(curve, Fineness{.maxDeviation = deviation_}, [&](const SegmentPosition& position) {
            if (position.parameter == 0) return;  // is there already
            const double parameter = from + position.parameter * (to - from);
            const bool isEnd = position.parameter == 1 && to == 1;
            lines_.Add(position.point, isEnd ? view_.AttributesAt(segment.vertex + 1) : ValuesAt(segment, parameter));
        });
        constexpr bool goesRound = std::is_same_v<Core, CircularArcCore> || std::is_same_v<Core, EllipticArcCore>;
        const auto inPart = static_cast<uint32_t>(first - lines_.partStarts.back());
        const auto count = static_cast<uint32_t>(lines_.points.size() - 1 - first);
        result_.runs.push_back(
            {inPart, count, static_cast<int32_t>(curves_.size()), goesRound && curve.from == curve.to});
        curves_.push_back(curve);
    }

    // New vertices have no ID.
    VertexAttributeRecord ValuesAt(const PolySegment& segment, double parameter) const {
        VertexAttributeRecord values = view_.AttributesAt(segment.vertex);
        const VertexAttributeRecord end = view_.AttributesAt(segment.vertex + 1);
        values.z += parameter * (end.z - values.z);
        values.m += parameter * (end.m - values.m);
        values.id = 0;
        return values;
    }

    const PolycurveView& view_;
    std::span<const CurveBreak> breaks_;
    const double deviation_;
    TopologyCurves& curves_;
    TopologyShape::Straightened& result_;
    PolycurveData& lines_ = result_.lines;
};

// Puts the curves back that a result was made from.
class Restorer {
public:
    Restorer(const topology::Shape& shape, const TopologyCurves& curves, PolycurveData& result)
        : shape_(shape), curves_(curves), result_(result) {}

    void Run() {
        auto piece = shape_.curves.begin();
        for (const topology::Part& part : shape_.parts) {
            result_.StartPart();
            const uint32_t end = part.first + part.count;
            for (uint32_t i = part.first; i < end; ++i) {
                AddVertex(i);
                if (piece == shape_.curves.end() || piece->first != i || i + piece->count >= end) continue;
                if (AddCurve(*piece)) i += piece->count - 1;
                ++piece;
            }
        }
    }

private:
    void AddVertex(uint32_t i) {
        VertexAttributeRecord values;
        if (!shape_.z.empty()) values.z = shape_.z[i];
        if (!shape_.m.empty()) values.m = shape_.m[i];
        if (!shape_.ids.empty()) values.id = shape_.ids[i];
        result_.Add(shape_.points[i], values);
    }

    // From the last vertex; its end is added as the next one.
    bool AddCurve(const topology::CurvePiece& piece) {
        const WKSPoint from = shape_.points[piece.first], to = shape_.points[piece.first + piece.count];
        return std::visit(
            [&](const auto& source) {
                const bool isAsGiven = piece.from == 0 && piece.to == 1 && source.from == from && source.to == to;
                const auto curve = isAsGiven ? source : source.Stretch({piece.from, from}, {piece.to, to});
                if (curve.IsEmpty()) return false;
                if constexpr (std::decay_t<decltype(source)>::kType != GeometryTypeCode::Line) {
                    result_.curves.push_back(RecordOf(curve, result_.points.size() - 1));
                }
                return true;
            },
            curves_[static_cast<size_t>(piece.curve)]);
    }

    const topology::Shape& shape_;
    const TopologyCurves& curves_;
    PolycurveData& result_;
};

}  // namespace

TopologyShape::TopologyShape(const PolycurveView& view, uint32_t attributes, std::span<const CurveBreak> breaks,
                             double deviation, TopologyCurves& curves) {
    if (!view.HasCurves() && breaks.empty()) {
        AddPaths(view, attributes);
        return;
    }
    straightened_.lines.attributes = view.Attributes() & attributes;
    Straightener(view, breaks, deviation, curves, straightened_).Run();
    AddPaths(straightened_.lines.View(), attributes);
}

void TopologyShape::AddPaths(const PolycurveView& view, uint32_t attributes) {
    paths_.reserve(view.PartCount());
    size_t firstRun = 0;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const size_t first = view.PartStart(part), count = view.PartEnd(part) - first;
        const size_t endRun = straightened_.runEnds.empty() ? 0 : straightened_.runEnds[part];
        const auto cut = [&](auto column, VertexAttributeType type) {
            return column.empty() || !(attributes & type) ? decltype(column){} : column.subspan(first, count);
        };
        paths_.push_back({view.points.subspan(first, count), cut(view.zs, kVertexZ), cut(view.ms, kVertexM),
                          cut(view.ids, kVertexID),
                          std::span(straightened_.runs).subspan(firstRun, endRun - firstRun)});
        firstRun = endRun;
    }
}

PolycurveData FromTopology(topology::Shape&& shape, const TopologyCurves& curves, uint32_t attributes, bool areas) {
    PolycurveData result{.attributes = attributes, .areas = areas};
    if (!shape.curves.empty()) {
        Restorer(shape, curves, result).Run();
        return result;
    }
    const size_t count = shape.points.size();
    result.points = std::move(shape.points);
    result.partStarts.reserve(shape.parts.size());
    for (const topology::Part& part : shape.parts) result.partStarts.push_back(static_cast<int32_t>(part.first));
    const auto take = [&](auto& column, auto& source, VertexAttributeType type, auto none) {
        if (!(attributes & type)) return;
        column = std::move(source);
        column.resize(count, none);
    };
    take(result.zs, shape.z, kVertexZ, kNoValue);
    take(result.ms, shape.m, kVertexM, kNoValue);
    take(result.ids, shape.ids, kVertexID, 0);
    return result;
}

}  // namespace ZEPH::operators

#include "operators/topologybridge/TopologyShapes.h"

#include <cmath>

namespace ZEPH::operators {

namespace {

class Straightener {
public:
    Straightener(const PolycurveView& view, std::span<const CurveVertex> newVertices, TopologyCurves& curves,
                 TopologyShape::Straightened& result)
        : view_(view), newVertices_(newVertices), curves_(curves), result_(result) {}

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
        const double* positions = result_.positions.data();
        for (topology::CurveRun& run : result_.runs) {
            run.positions = {positions, run.count + size_t{1}};
            positions += run.count + 1;
        }
    }

private:
    void Add(const PolySegment& segment) {
        size_t count = 0;
        while (count < newVertices_.size() && newVertices_[count].segment == segment.vertex) ++count;
        const std::span<const CurveVertex> own = newVertices_.first(count);
        newVertices_ = newVertices_.subspan(count);
        if (segment.IsLine()) {
            for (const CurveVertex& vertex : own) lines_.Add(vertex.point, ValuesAt(segment, vertex.parameter));
            lines_.Add(segment.to, view_.AttributesAt(segment.vertex + 1));
            return;
        }
        VisitCore(segment, Tolerances{}, [&](const auto& curve) {
            using Curve = std::decay_t<decltype(curve)>;
            constexpr bool goesRound = std::is_same_v<Curve, CircularArcCore> || std::is_same_v<Curve, EllipticArcCore>;
            const bool isClosed = goesRound && curve.from == curve.to;
            StartRun();
            for (const CurveVertex& vertex : own) {
                lines_.Add(vertex.point, ValuesAt(segment, vertex.parameter));
                result_.positions.push_back(vertex.parameter);
                if (!vertex.isBreak) continue;
                EndRun(false);
                StartRun(vertex.parameter);
            }
            lines_.Add(segment.to, view_.AttributesAt(segment.vertex + 1));
            result_.positions.push_back(1);
            EndRun(isClosed && runStart_ == 0);
            curves_.push_back(curve);
        });
    }

    // A run leads from one break to the next, so that both sides of a break can part.
    void StartRun(double position = 0) {
        runStart_ = position;
        firstLine_ = lines_.points.size() - 1;
        result_.positions.push_back(position);
    }
    void EndRun(bool isClosed) {
        const auto inPart = static_cast<uint32_t>(firstLine_ - lines_.partStarts.back());
        const auto count = static_cast<uint32_t>(lines_.points.size() - 1 - firstLine_);
        result_.runs.push_back({inPart, count, static_cast<int32_t>(curves_.size()), isClosed});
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
    std::span<const CurveVertex> newVertices_;
    TopologyCurves& curves_;
    TopologyShape::Straightened& result_;
    PolycurveData& lines_ = result_.lines;
    double runStart_ = 0;
    size_t firstLine_ = 0;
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

TopologyShape::TopologyShape(const PolycurveView& view, uint32_t attributes, std::span<const CurveVertex> newVertices,
                             TopologyCurves& curves) {
    if (!view.HasCurves() && newVertices.empty()) {
        AddPaths(view, attributes);
        return;
    }
    straightened_.lines.attributes = view.Attributes() & attributes;
    Straightener(view, newVertices, curves, straightened_).Run();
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

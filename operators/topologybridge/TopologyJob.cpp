#include "operators/topologybridge/TopologyJob.h"

#include <algorithm>
#include <unordered_map>

#include "math/attributes/CommonHeights.h"
#include "math/polycurves/PartsAtJumps.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "runtime/WorkLimits.h"
#include "spatialref/precision/DefaultReferences.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "topology/base/Grid.h"

namespace ZEPH::operators {

topology::Frame TopologyFrame(const Precision& given, const WKSEnvelope& extent) {
    const bool fits = given.grid.HasXY() && (IsEmpty(extent) || Contains(given.grid.XYDomain(), extent));
    double tolerance = given.Tolerance(Ordinate::XY);
    // A single vertex of "no data", such as -3.4e38, would make one point of all others. Who asks for a tolerance of 0 means
    // the finest there is.
    constexpr double kMostCoarser = 1e6;
    double sensible = std::fmax(tolerance, given.MinimumTolerance(Ordinate::XY));
    if (!(sensible > 0)) sensible = DefaultXYTolerance(extent);
    if (LeastToleranceFor(extent) > kMostCoarser * sensible) throw topology::kOutOfBounds;
    if (!HasValue(tolerance)) tolerance = fits ? given.MinimumTolerance(Ordinate::XY) : DefaultXYTolerance(extent);
    tolerance = std::max(tolerance, LeastToleranceFor(extent));
    if (!fits) return topology::FrameFor(extent, tolerance);
    // The finest steps that a domain has room for would leave none for what reaches over most of it. Every second of them
    // belongs to the same grid.
    double units = given.grid.xyScale;
    const double size = Width(extent) + Height(extent);
    while (size * units > topology::kFarthest / 2) units /= 2;
    return {given.grid.x, given.grid.y, units, std::max(tolerance, given.MinimumTolerance(Ordinate::XY))};
}

std::vector<int32_t> PartStartsAtJumps(const PolycurveView& line, uint32_t types, ISpatialReference* reference) {
    types &= line.Awareness() & (kVertexZ | kVertexM);
    if (types == 0) return {line.partStarts.begin(), line.partStarts.end()};
    const WKSEnvelope extent = EnvelopeOf(line);
    const ToleranceScope scope(reference, std::hypot(Width(extent), Height(extent)), types);
    Tolerances tolerances = scope;
    // Without a tolerance, vertices become one within that of TopologyFrame.
    const bool hasOwn = HasValue(PrecisionOf(reference).Tolerance(Ordinate::XY));
    if (!hasOwn) tolerances.xy = std::fmax(tolerances.xy, DefaultXYTolerance(extent));
    return PartStartsWithJumps(line, types, tolerances);
}

topology::Progress TopologyProgress() {
    WorkLimits& limits = WorkLimits::Current();
    if (limits.deadline == WorkLimits::Clock::time_point::max()) return {};
    return [&limits](double) { return !limits.IsTimeUp(); };
}

static WKSEnvelope ExtentOf(std::span<const topology::Operand> operands) {
    WKSEnvelope extent = kEmptyEnvelope;
    for (const topology::Operand& operand : operands) extent = Union(extent, EnvelopeOf(operand.view));
    return extent;
}

// Whether so wide a tolerance makes one of vertices that are apart by themselves, and leaves no more than two places.
static bool IsLost(std::span<const WKSPoint> vertices, double tolerance, const Precision& precision) {
    const auto isApart = [&](const WKSPoint& a, const WKSPoint& b) { return Distance(a, b) > tolerance; };
    const auto second = std::ranges::find_if(vertices, [&](const WKSPoint& p) { return isApart(vertices[0], p); });
    bool isLess = false;
    for (const WKSPoint& p : vertices) {
        const WKSPoint& place = isApart(vertices[0], p) ? *second : vertices[0];
        if (isApart(place, p)) return false;
        isLess = isLess || Distance(place, p) > TopologyFrame(precision, EnvelopeOf(place, p)).tolerance;
    }
    return isLess;
}

// The last digits of the farthest vertex widen the tolerance for all others. Where these would be lost, it is out of bounds.
static topology::Frame FrameThatHolds(std::span<const topology::Operand> operands, const Precision& precision,
                                      double margin) {
    const WKSEnvelope extent = ExtentOf(operands);
    const topology::Frame frame = TopologyFrame(precision, Expanded(extent, margin));
    if (!(frame.tolerance <= LeastToleranceFor(extent))) return frame;
    for (const topology::Operand& operand : operands) {
        const PolycurveView& view = operand.view;
        for (size_t part = 0; part < view.PartCount(); ++part) {
            const size_t first = view.PartStart(part);
            const auto vertices = view.points.subspan(first, view.PartEnd(part) - first);
            if (IsLost(vertices, frame.tolerance, precision)) throw topology::kOutOfBounds;
        }
    }
    return frame;
}

TopologyJob::TopologyJob(ISpatialReference* reference, std::span<const topology::Operand> operands, uint32_t attributes,
                         double margin, double mostDeviation)
    : TopologyJob(FrameThatHolds(operands, PrecisionOf(reference), margin), operands, attributes, margin,
                  mostDeviation) {}

TopologyJob::TopologyJob(const topology::Frame& frame, std::span<const topology::Operand> operands, uint32_t attributes,
                         double margin, double mostDeviation)
    : attributes_(attributes), frame_(frame) {
    frame_.mostNodes = WorkLimits::Current().mostVertices;
    progress_ = TopologyProgress();
    topology::CurveVertices lines(operands.size());
    if (std::ranges::any_of(operands, [](const topology::Operand& operand) { return operand.view.HasCurves(); })) {
        lines = topology::DivideCurves(frame_, operands, topology::Watch(progress_),
                                       std::max(mostDeviation, frame_.tolerance), kWiderThanBuffer * margin);
        for (const auto& own : lines) WorkLimits::Current().Add(static_cast<double>(own.size()));
    }
    shapes_.reserve(operands.size());
    features_.reserve(operands.size());
    for (size_t i = 0; i < operands.size(); ++i) {
        shapes_.emplace_back(operands[i].view, attributes, lines[i], curves_);
        // The lines that follow a curve may cross where it comes close to itself.
        const bool isSimple = operands[i].isSimple && !operands[i].view.HasCurves();
        features_.push_back({operands[i].kind, shapes_.back().Paths(), isSimple});
    }
}

static void Append(topology::Shape& shape, const topology::Shape& source, const topology::Part& part) {
    const auto shift = static_cast<uint32_t>(shape.points.size());
    const auto append = [&](auto& column, const auto& values) {
        if (!values.empty()) column.insert(column.end(), &values[part.first], &values[part.first] + part.count);
    };
    append(shape.points, source.points);
    append(shape.z, source.z);
    append(shape.m, source.m);
    append(shape.ids, source.ids);
    shape.parts.push_back({shift, part.count, part.label, part.hole});
    const auto first = std::ranges::lower_bound(source.curves, part.first, {}, &topology::CurvePiece::first);
    for (auto piece = first; piece != source.curves.end() && piece->first < part.first + part.count; ++piece) {
        shape.curves.push_back(*piece);
        shape.curves.back().first += shift - part.first;
    }
}

std::vector<std::pair<uint32_t, PolycurveData>> TopologyJob::TakeByLabel(const topology::Shape& areas,
                                                                         double otherwise) const {
    std::vector<std::pair<uint32_t, topology::Shape>> shapes;
    std::unordered_map<uint32_t, size_t> shapeOf;
    for (const topology::Part& part : areas.parts) {
        const auto [known, isNew] = shapeOf.emplace(part.label, shapes.size());
        if (isNew) shapes.push_back({part.label, {}});
        Append(shapes[known->second].second, areas, part);
    }
    std::vector<std::pair<uint32_t, PolycurveData>> taken;
    for (auto& [label, shape] : shapes) taken.emplace_back(label, Take(std::move(shape), topology::Kind::Area));
    std::vector<PolycurveData*> neighbours;
    for (auto& [label, piece] : taken) neighbours.push_back(&piece);
    FillCommonHeights(neighbours, otherwise);
    return taken;
}

}  // namespace ZEPH::operators

#include "operators/projection/GlobeCuts.h"

#include <cmath>
#include <numeric>
#include <optional>

#include "math/base/Envelopes.h"
#include "math/polycurves/HalfPlaneClip.h"
#include "math/polycurves/RingGroups.h"
#include "operators/topologybridge/TopologyOverlays.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

void CleanAreas(PolycurveData& polygon, ISpatialReference* reference) {
    if (polygon.IsEmpty()) return;
    InTopology<IGeometry>([&] {
        const TopologyOperand operand(polygon.View());
        const TopologyJob job(reference, {&operand, 1}, polygon.attributes);
        auto simple = topology::Simplify(job.Frame(), job.Features()[0], job.Progress());
        if (simple) polygon = job.Take(std::move(*simple), topology::Kind::Area);
    });
}

void CloseRings(PolycurveData& data) {
    if (!data.areas) return;
    const PolycurveView view = data.View();
    for (size_t part = 0; part < view.PartCount(); ++part) data.points[view.PartEnd(part) - 1] = view.Part(part)[0];
}

PolycurveData CutByRing(const PolycurveData& data, const projection::Horizon& horizon, RingSide side, double scale,
                        double shift, int piecesPerSide) {
    PolycurveData ring{.areas = true};
    ring.StartPart();
    const auto& corners = horizon.records[0].points;
    for (size_t i = 0; i + 1 < corners.size(); ++i) {
        for (int k = 0; k < piecesPerSide; ++k) {
            const WKSPoint p = corners[i] + (double(k) / piecesPerSide) * (corners[i + 1] - corners[i]);
            ring.Add({p.x * scale + shift, p.y * scale});
        }
    }
    ring.ClosePart();
    const auto operation =
        side == RingSide::Inside ? topology::Operation::Intersection : topology::Operation::Difference;
    const TopologyOverlay overlay{operation, data.areas ? GeometryDimension::Areas : GeometryDimension::Curves, false,
                                  data.attributes, data.attributes};
    return InTopology<IGeometry>(
        [&] { return OverlayOf(overlay, nullptr, TopologyOperand(data.View()), TopologyOperand(ring.View())); });
}

PolycurveData CutOut(const PolycurveView& view, const WKSEnvelope& window) {
    if (auto clipped = ClipToWindow(view, window)) return *std::move(clipped);
    PolycurveData simple = CopyOf(view);
    CleanAreas(simple, nullptr);
    if (auto clipped = ClipToWindow(simple.View(), window)) return *std::move(clipped);
    throw FailedCall{E_FAIL};
}

static void Move(PolycurveData& data, double dx) {
    for (WKSPoint& p : data.points) p.x += dx;
}

// Beyond, longitudes have lost the digits that tell one place from the next.
static constexpr double kFarthestTurn = 1e6;
// What would get more is refused before.
static constexpr size_t kMostVertices = 20'000'000;

[[noreturn]] static void RefuseFarOut() {
    constexpr Failure kTooFarOut = InvalidArgument(kOutOfBounds.text);
    throw FailedCall{PostOperatorError(IGeometry::Id, kTooFarOut)};
}

void CheckFinite(const WKSEnvelope& extent) {
    if (!std::isfinite(Width(extent) + Height(extent))) RefuseFarOut();
}

void CheckTurns(const PolycurveData& data, const WKSEnvelope& extent, double turn) {
    CheckFinite(extent);
    const double most = data.areas ? 10 : 1000;
    if (!(Width(extent) < most * turn && std::abs(Center(extent).x) < kFarthestTurn * turn)) RefuseFarOut();
}

namespace {

// Joins what several windows have cut out of lines, in the order in which it lay along them.
class LinePieces {
public:
    explicit LinePieces(const PolycurveData& lines)
        : counted_{.attributes = kVertexM, .points = lines.points, .partStarts = lines.partStarts} {
        counted_.ms.resize(lines.points.size());
        std::iota(counted_.ms.begin(), counted_.ms.end(), 0.);
    }

    void Add(const WKSEnvelope& window, PolycurveData cutOut) {
        const PolycurveData counted = CutOut(counted_.View(), window);
        for (size_t part = 0; part < counted.partStarts.size(); ++part) {
            pieces_.push_back({counted.ms[static_cast<size_t>(counted.partStarts[part])], cutOuts_.size(), part});
        }
        cutOuts_.push_back(std::move(cutOut));
    }

    void AppendTo(PolycurveData& result) {
        std::ranges::sort(pieces_, {}, &Piece::start);
        for (const auto& [start, window, part] : pieces_) result.AppendParts(cutOuts_[window].View(), part, part + 1);
    }

private:
    struct Piece {
        double start;  // in vertices along all lines
        size_t window, part;
    };

    PolycurveData counted_;
    std::vector<PolycurveData> cutOuts_;
    std::vector<Piece> pieces_;
};

}  // namespace

bool MoveIntoWindows(PolycurveData& data, const WKSEnvelope& extent, std::span<const WKSEnvelope> windows, double turn,
                     double inset) {
    CheckTurns(data, extent, turn);
    const auto moveInto = [&](PolycurveData& piece, const WKSEnvelope& window, double dx) {
        if (dx != 0) Move(piece, dx);
        if (inset == 0) return;
        for (WKSPoint& p : piece.points) p.x = std::clamp(p.x, window.xMin + inset, window.xMax - inset);
    };
    for (const WKSEnvelope& window : windows) {
        if (!Contains(window, extent)) continue;
        moveInto(data, window, 0);
        return false;
    }

    // Each window looks at all vertices, and cuts each line that runs across it.
    double turns = 0;
    for (const PolySegment& s : Segments(data.View())) turns += std::abs(s.to.x - s.from.x) / turn;
    const double looks = Width(extent) / turn * static_cast<double>(windows.size() * data.points.size());
    if (turns > kMostVertices || looks > 50. * kMostVertices) RefuseFarOut();

    PolycurveData result{.attributes = data.attributes, .areas = data.areas};
    std::optional<LinePieces> lines;
    bool isCut = false;
    for (const WKSEnvelope& window : windows) {
        // What only touches a window leaves nothing in it, but for a meridian that is its edge, up to rounding.
        const bool isMeridian = extent.xMin == extent.xMax;
        const WKSEnvelope reached = Expanded(window, isMeridian ? inset : 0, 0);
        const double toEast = (extent.xMin - reached.xMax) / turn, toWest = (extent.xMax - reached.xMin) / turn;
        const double first = isMeridian ? std::ceil(toEast) : std::floor(toEast) + 1;
        const double last = isMeridian ? std::floor(toWest) : std::ceil(toWest) - 1;
        if (!(std::abs(first) < kFarthestTurn)) RefuseFarOut();
        for (double k = first; k <= last; ++k) {
            const WKSEnvelope there = Moved(reached, k * turn, 0);
            if (Contains(there, extent)) {
                moveInto(data, window, -k * turn);
                return true;
            }
            if (Disjoint(there, extent)) continue;
            PolycurveData piece = CutOut(data.View(), there);
            moveInto(piece, window, -k * turn);
            isCut = true;
            if (data.areas) {
                result.Append(piece.View());
            } else {
                if (!lines) lines.emplace(data);
                lines->Add(there, std::move(piece));
            }
        }
    }
    if (lines) lines->AppendTo(result);
    data = std::move(result);
    if (isCut && data.areas) PutHolesBehindShells(data);
    return true;
}

// `ratiosOf` appends where a line between two points gets new vertices, in their order.
static void DivideAt(PolycurveData& data,
                     const std::function<void(const WKSPoint&, const WKSPoint&, std::vector<double>&)>& ratiosOf) {
    const PolycurveView view = data.View();
    std::vector<double> ratios;
    PolycurveData result{.attributes = data.attributes, .areas = data.areas};
    for (const PolySegment& segment : Segments(view)) {
        const auto& [from, to] = AttributesOf(view, segment);
        if (segment.index == 0) {
            result.StartPart();
            result.Add(segment.from, from);
        }
        ratios.clear();
        ratiosOf(segment.from, segment.to, ratios);
        for (const double ratio : ratios) {
            VertexAttributeRecord values = from;
            values.z += ratio * (to.z - from.z);
            values.m += ratio * (to.m - from.m);
            values.id = 0;
            result.Add(segment.from + ratio * (segment.to - segment.from), values);
        }
        result.Add(segment.to, to);
    }
    data = std::move(result);
}

void Divide(PolycurveData& data, const std::function<int(const WKSPoint&, const WKSPoint&)>& pieces) {
    size_t added = 0;
    for (const PolySegment& s : Segments(data.View())) {
        added += static_cast<size_t>(pieces(s.from, s.to)) - 1;
        if (added > kMostVertices) RefuseFarOut();
    }
    if (added == 0) return;
    DivideAt(data, [&](const WKSPoint& from, const WKSPoint& to, std::vector<double>& ratios) {
        const int count = pieces(from, to);
        for (int i = 1; i < count; ++i) ratios.push_back(static_cast<double>(i) / count);
    });
}

void DivideAtPlace(PolycurveData& data, const WKSPoint& place, double reach) {
    if (!Contains(Expanded(EnvelopeOf(data.points), reach), place)) return;
    // The same both ways, as neighbours go on sharing the line.
    const std::function<double(const WKSPoint&, const WKSPoint&)> ratioAt = [&](const WKSPoint& from,
                                                                                const WKSPoint& to) -> double {
        if (std::pair(to.x, to.y) < std::pair(from.x, from.y)) {
            const double back = ratioAt(to, from);
            return back > 0 ? 1 - back : 0;
        }
        const WKSPoint way = to - from;
        const double ratio = Dot(place - from, way) / SquaredLength(way);
        const bool passes = ratio > 0 && ratio < 1 && Distance(place, from + ratio * way) <= reach &&
                            Distance(place, from) > reach && Distance(place, to) > reach;
        return passes ? ratio : 0;
    };
    const auto passes = [&](const PolySegment& s) { return ratioAt(s.from, s.to) > 0; };
    if (std::ranges::none_of(Segments(data.View()), passes)) return;
    DivideAt(data, [&](const WKSPoint& from, const WKSPoint& to, std::vector<double>& ratios) {
        if (const double ratio = ratioAt(from, to); ratio > 0) ratios.push_back(ratio);
    });
}

void MatchSidesOfSeam(PolycurveData& polygon, double seam, double turn, double tolerance) {
    const auto isOnSeam = [&](const WKSPoint& p) { return std::abs(std::remainder(p.x - seam, turn)) <= tolerance; };
    std::vector<double> latitudes;
    for (const WKSPoint& p : polygon.points) {
        if (isOnSeam(p)) latitudes.push_back(p.y);
    }
    std::ranges::sort(latitudes);
    const auto isSame = [&](double a, double b) { return b - a <= tolerance; };
    latitudes.erase(std::unique(latitudes.begin(), latitudes.end(), isSame), latitudes.end());
    if (latitudes.size() <= 2) return;
    DivideAt(polygon, [&](const WKSPoint& from, const WKSPoint& to, std::vector<double>& ratios) {
        if (!isOnSeam(from) || !isOnSeam(to) || std::abs(to.x - from.x) > tolerance) return;
        const auto [low, high] = std::minmax(from.y, to.y);
        const auto first = std::ranges::upper_bound(latitudes, low + tolerance);
        const auto last = std::ranges::lower_bound(latitudes, high - tolerance);
        for (auto y = first; y < last; ++y) ratios.push_back((*y - from.y) / (to.y - from.y));
        if (to.y < from.y) std::ranges::reverse(ratios);
    });
}

void DensifyAlongSides(PolycurveData& data, const WKSEnvelope& extent, const WKSEnvelope& window, double tolerance,
                       double step) {
    const bool isClearOfSides = extent.xMin > window.xMin + tolerance && extent.xMax < window.xMax - tolerance &&
                                extent.yMin > window.yMin + tolerance && extent.yMax < window.yMax - tolerance;
    if (isClearOfSides) return;
    const auto follows = [&](const WKSPoint& a, const WKSPoint& b) {
        const auto lieOn = [&](double at, double WKSPoint::*axis) {
            return std::abs(a.*axis - at) <= tolerance && std::abs(b.*axis - at) <= tolerance;
        };
        return lieOn(window.xMin, &WKSPoint::x) || lieOn(window.xMax, &WKSPoint::x) ||
               lieOn(window.yMin, &WKSPoint::y) || lieOn(window.yMax, &WKSPoint::y);
    };
    const auto pieces = [&](const WKSPoint& a, const WKSPoint& b) {
        const double length = std::max(std::abs(b.x - a.x), std::abs(b.y - a.y));
        return length > step && follows(a, b) ? static_cast<int>(std::ceil(length / step - 1e-9)) : 1;
    };
    Divide(data, pieces);
}

void DensifyWideLines(PolycurveData& data, const WKSEnvelope& extent, double widest, double step) {
    if (!(Width(extent) > widest)) return;
    Divide(data, [&](const WKSPoint& a, const WKSPoint& b) {
        const double width = std::abs(b.x - a.x);
        return width > widest ? static_cast<int>(std::ceil(width / step - 1e-9)) : 1;
    });
}

void PutHolesBehindShells(PolycurveData& polygon) {
    const PolycurveView view = polygon.View();
    const RingGroups groups = GroupRings(view, {});
    if (groups.owners.empty() || groups.AreGrouped()) return;
    PolycurveData grouped{.attributes = polygon.attributes, .areas = true};
    for (const uint32_t ring : groups.Order()) grouped.AppendParts(view, ring, ring + 1);
    polygon = std::move(grouped);
}

}  // namespace ZEPH::operators

#include "operators/projection/GlobeCuts.h"

#include <cmath>

#include "math/base/Envelopes.h"
#include "math/polycurves/HalfPlaneClip.h"
#include "math/polycurves/RingGroups.h"
#include "math/search/ClosestApproach.h"
#include "operators/projection/AddedVertices.h"
#include "operators/topologybridge/NearbyParts.h"
#include "operators/topologybridge/TopologyOverlays.h"
#include "operators/topologybridge/TopologySimplify.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

void CleanAreas(PolycurveData& polygon, ISpatialReference* reference) {
    if (polygon.IsEmpty()) return;
    auto simple = InTopology<IGeometry>([&] { return TopologySimplifyShape(polygon.View(), reference); });
    if (simple) polygon = *std::move(simple);
}

void CloseRings(PolycurveData& data) {
    if (!data.areas) return;
    const PolycurveView view = data.View();
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (!view.Part(part).empty()) data.points[view.PartEnd(part) - 1] = view.Part(part)[0];
    }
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
        [&] { return OverlayOf(overlay, nullptr, topology::Operand(data.View()), topology::Operand(ring.View())); });
}

PolycurveData CutOut(const PolycurveView& view, const WKSEnvelope& window) {
    if (auto clipped = ClipToWindow(view, window)) return *std::move(clipped);
    PolycurveData simple = ShortenedBeyond(view, window);
    CleanAreas(simple, nullptr);
    if (auto clipped = ClipToWindow(simple.View(), window)) return *std::move(clipped);
    throw FailedCall{E_FAIL};
}

static void Move(PolycurveData& data, double dx) {
    for (WKSPoint& p : data.points) p.x += dx;
}

// Beyond, longitudes have lost the digits that tell one place from the next.
static constexpr double kFarthestTurn = 1e6;
void CheckFinite(const WKSEnvelope& extent) {
    if (!std::isfinite(Width(extent) + Height(extent))) RefuseFarOut();
}

void CheckTurns(const PolycurveData& data, const WKSEnvelope& extent, double turn) {
    CheckFinite(extent);
    const double most = data.areas ? 10 : 100'000;
    if (!(Width(extent) < most * turn && std::abs(Center(extent).x) < kFarthestTurn * turn)) RefuseFarOut();
}

namespace {

// The upright sides of windows, or whole turns beside them, that a line crosses, in its direction.
void FindSides(std::span<const WKSEnvelope> windows, double turn, double from, double to, std::vector<double>& sides) {
    sides.clear();
    const auto [west, east] = std::minmax(from, to);
    const double start = windows.front().xMin;
    for (double k = std::floor((west - start) / turn); start + k * turn < east; ++k) {
        for (const WKSEnvelope& window : windows) {
            for (const double side : {window.xMin + k * turn, window.xMax + k * turn}) {
                if (west < side && side < east && (sides.empty() || sides.back() < side)) sides.push_back(side);
            }
        }
    }
    if (to < from) std::ranges::reverse(sides);
}

// Cuts lines at the sides of windows and moves what lies in each of these there, in the order along the lines. One walk
// does, however often they run round the globe.
class LineCutter {
public:
    LineCutter(const PolycurveData& lines, std::span<const WKSEnvelope> windows, double turn, double inset)
        : lines_(lines.View()),
          windows_(windows),
          turn_(turn),
          inset_(inset),
          result_{.attributes = lines.attributes} {}

    PolycurveData Run() {
        for (const PolySegment& line : Segments(lines_)) {
            if (line.index == 0) open_ = {};
            AddLine(line);
        }
        return std::move(result_);
    }

private:
    // A window some turns away.
    struct Place {
        const WKSEnvelope* window = nullptr;
        double turns = 0;

        bool operator==(const Place&) const = default;
    };

    // A side belongs to the window to the right of it.
    Place PlaceOf(double x) const {
        const double quotient = std::floor((x - windows_.front().xMin) / turn_);
        for (const double turns : {quotient, quotient - 1}) {  // a last digit before a side, it is rounded up
            for (const WKSEnvelope& window : windows_) {
                if (window.xMin + turns * turn_ <= x && x < window.xMax + turns * turn_) return {&window, turns};
            }
        }
        return {};
    }

    void AddLine(const PolySegment& line) {
        FindSides(windows_, turn_, line.from.x, line.to.x, sides_);
        const SegmentAttributeBlock values = AttributesOf(lines_, line);
        WKSPoint from = line.from;
        VertexAttributeRecord fromValues = values.from;
        for (size_t i = 0; i <= sides_.size(); ++i) {
            WKSPoint to = line.to;
            VertexAttributeRecord toValues = values.to;
            if (i < sides_.size()) {
                const double ratio = (sides_[i] - line.from.x) / (line.to.x - line.from.x);
                to = {sides_[i], line.from.y + ratio * (line.to.y - line.from.y)};
                toValues.z = values.from.z + ratio * (values.to.z - values.from.z);
                toValues.m = values.from.m + ratio * (values.to.m - values.from.m);
                toValues.id = 0;
            }
            const Place place = PlaceOf((from.x + to.x) / 2);
            if (place.window) {
                if (place != open_) {
                    result_.StartPart();
                    Add(from, fromValues, place);
                }
                Add(to, toValues, place);
            }
            open_ = place;
            from = to;
            fromValues = toValues;
        }
    }

    void Add(const WKSPoint& p, const VertexAttributeRecord& values, const Place& place) {
        const double x = p.x - place.turns * turn_;
        result_.Add({std::clamp(x, place.window->xMin + inset_, place.window->xMax - inset_), p.y}, values);
    }

    const PolycurveView lines_;
    const std::span<const WKSEnvelope> windows_;
    const double turn_, inset_;
    PolycurveData result_;
    Place open_;                 // where the last vertex of the result lies, unless the lines have left it
    std::vector<double> sides_;  // of one line
};

// Whether two pieces may cover the same place, by their extents alone. Holes do not count: one can stand a turn aside of its
// shell, behind which it comes later.
bool ExtentsMeet(std::span<const PolycurveData> pieces) {
    std::vector<WKSEnvelope> shells;
    for (const PolycurveData& piece : pieces) {
        const PolycurveView view = piece.View();
        const size_t before = shells.size();
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (!(RingArea(view.Part(part)) > 0)) continue;
            const WKSEnvelope own = EnvelopeOf(view.Part(part));
            const auto meets = [&](const WKSEnvelope& other) { return Intersects(own, other) && !Touches(own, other); };
            if (std::any_of(shells.begin(), shells.begin() + static_cast<ptrdiff_t>(before), meets)) return true;
            shells.push_back(own);
        }
    }
    return false;
}

// Mostly no two pieces meet where their extents do, so only there the sides are asked.
bool Meet(std::span<const PolycurveData> pieces, double tolerance) {
    if (!ExtentsMeet(pieces)) return false;
    std::vector<PolycurveView> views;
    std::vector<SegmentTree> trees;
    for (const PolycurveData& piece : pieces) trees.emplace_back(views.emplace_back(piece.View()), Tolerances{});
    for (size_t i = 0; i < pieces.size(); ++i) {
        for (size_t k = 0; k < i; ++k) {
            if (ClosestApproach({views[k], trees[k]}, {views[i], trees[i]}, {tolerance, true}, {})) return true;
        }
    }
    return false;
}

// What covers a place several times covers it.
PolycurveData United(std::span<const PolycurveData> areas, uint32_t attributes) {
    std::vector<topology::Operand> operands;
    for (const PolycurveData& area : areas) operands.emplace_back(area.View());
    return InTopology<IGeometry>([&] { return UnionOf(operands, nullptr, attributes); });
}

// What will step back to the inset must lie on the side itself when it is cut. Left beyond it, a vertex would come back as a
// spike along the cut.
void PutOntoSides(PolycurveData& data, std::span<const WKSEnvelope> windows, double turn, double inset) {
    if (inset == 0) return;
    for (WKSPoint& p : data.points) {
        for (const WKSEnvelope& window : windows) {
            const double side = window.xMin + turn * std::round((p.x - window.xMin) / turn);
            if (std::abs(p.x - side) <= inset) p.x = side;
        }
    }
}

}  // namespace

bool MoveIntoWindows(PolycurveData& data, const WKSEnvelope& extent, std::span<const WKSEnvelope> windows, double turn,
                     double inset, const MeridianCrossing& crossing) {
    CheckTurns(data, extent, turn);
    const auto moveInto = [&](PolycurveData& piece, const WKSEnvelope& window, double dx) {
        if (dx != 0) Move(piece, dx);
        if (inset == 0) return;
        for (WKSPoint& p : piece.points) p.x = std::clamp(p.x, window.xMin + inset, window.xMax - inset);
    };
    // What reaches over a side by less than the inset, as rounded longitudes do, would have no width beyond it.
    const auto holds = [&](const WKSEnvelope& window, double dx) {
        return Contains(Expanded(Moved(window, dx, 0), inset, 0), extent);
    };
    for (const WKSEnvelope& window : windows) {
        if (!holds(window, 0)) continue;
        moveInto(data, window, 0);
        return false;
    }

    for (const WKSEnvelope& window : windows) {
        const double k = std::floor((extent.xMin + inset - window.xMin) / turn);
        if (!holds(window, k * turn)) continue;
        moveInto(data, window, -k * turn);
        return false;
    }
    PutOntoSides(data, windows, turn, inset);
    const auto divideAtSides = [&] {
        if (!crossing) return;
        std::vector<double> sides;
        DivideLines(data, [&](const WKSPoint& from, const WKSPoint& to, std::vector<GeodeticVertex>& vertices) {
            FindSides(windows, turn, from.x, to.x, sides);
            for (const double side : sides) vertices.push_back(crossing(from, to, side));
        });
    };
    if (!data.areas) {
        double turns = 0;  // at each of which lines are cut
        for (const PolySegment& s : Segments(data.View())) turns += std::abs(s.to.x - s.from.x) / turn;
        if (turns * static_cast<double>(windows.size()) > kMostVertices) RefuseFarOut();
        divideAtSides();
        data = LineCutter(data, windows, turn, inset).Run();
        return true;
    }

    divideAtSides();
    PolycurveData result{.attributes = data.attributes, .areas = true};
    for (const WKSEnvelope& window : windows) {
        const double first = std::floor((extent.xMin - window.xMax) / turn) + 1;
        const double last = std::ceil((extent.xMax - window.xMin) / turn) - 1;
        std::vector<PolycurveData> pieces;
        for (double k = first; k <= last; ++k) {
            const WKSEnvelope there = Moved(window, k * turn, 0);
            if (Disjoint(there, extent)) continue;
            PolycurveData piece = CutOut(data.View(), there);
            if (piece.IsEmpty()) continue;
            moveInto(piece, window, -k * turn);
            pieces.push_back(std::move(piece));
        }
        if (Width(extent) > turn && Meet(pieces, 1e-9 * turn)) pieces = {United(pieces, data.attributes)};
        for (const PolycurveData& piece : pieces) result.Append(piece.View());
    }
    data = std::move(result);
    PutHolesBehindShells(data);
    return true;
}

}  // namespace ZEPH::operators

// Where rectangles come to lie. Their sides become curves, whose farthest points seldom are among the vertices: each is
// found by a search along the side.

#include "geometry/points/EnvelopeProjection.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "geometry/base/PolycurveProjection.h"
#include "geometry/points/Envelope.h"
#include "math/base/Envelopes.h"
#include "math/base/Rings.h"
#include "spatialref/precision/Precision.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/systems/SharedSystems.h"
#include "zeph/Collections.h"
#include "runtime/Creation.h"

namespace ZEPH {

namespace {

// Clockwise, the first vertex repeated. A side without length has one piece.
PolycurveData Outline(const WKSEnvelope& box, int piecesPerSide) {
    PolycurveData ring{.areas = true};
    ring.StartPart();
    const auto corners = CornerRing(box);
    for (size_t side = 0; side < 4; ++side) {
        for (int i = 0; i < piecesPerSide; ++i) {
            ring.Add(corners[side] + (static_cast<double>(i) / piecesPerSide) * (corners[side + 1] - corners[side]));
        }
    }
    ring.ClosePart();
    return ring;
}

// Projects points in place and answers how many have arrived.
using PointsOnTheirWay = std::function<size_t(std::span<WKSPoint>)>;

// Pushes one side of the image out to the farthest image of the outline near the vertex that lies farthest: a golden
// section search between its neighbours.
class ExtremeSearch {
public:
    ExtremeSearch(const PointsOnTheirWay& project, std::span<const WKSPoint> source, std::span<const WKSPoint> image)
        : project_(project), source_(source.first(source.size() - 1)), image_(image.first(source.size() - 1)) {}

    double Farthest(double WKSPoint::*axis, double sign) const {
        const auto reach = [&](const WKSPoint& p) { return sign * (p.*axis); };
        const auto best = std::ranges::max_element(image_, {}, reach);
        const auto at = static_cast<size_t>(best - image_.begin());
        double farthest = reach(*best);
        const size_t count = source_.size();
        for (const size_t neighbour : {(at + 1) % count, (at + count - 1) % count}) {
            constexpr double kGolden = 0.6180339887498949;
            const auto value = [&](double ratio) {
                WKSPoint p = source_[at] + ratio * (source_[neighbour] - source_[at]);
                const double found = project_({&p, 1}) == 1 ? reach(p) : -HUGE_VAL;
                farthest = std::max(farthest, found);
                return found;
            };
            double low = 0, high = 1, a = 1 - kGolden, b = kGolden, atA = value(a), atB = value(b);
            for (int i = 0; i < 30; ++i) {
                if (atA > atB) {
                    high = b;
                    b = a;
                    atB = atA;
                    a = high - kGolden * (high - low);
                    atA = value(a);
                } else {
                    low = a;
                    a = b;
                    atA = atB;
                    b = low + kGolden * (high - low);
                    atB = value(b);
                }
            }
        }
        return sign * farthest;
    }

private:
    const PointsOnTheirWay& project_;
    std::span<const WKSPoint> source_, image_;
};

// The shells' rectangles, of which those that lie within others are dropped.
std::vector<WKSEnvelope> CoveringOf(const PolycurveData& image) {
    std::vector<WKSEnvelope> covering;
    const PolycurveView view = image.View();
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.PartCount() > 1 && RingArea(view.Part(part)) <= 0) continue;
        const WKSEnvelope own = EnvelopeOf(view.Part(part));
        if (std::ranges::any_of(covering, [&](const WKSEnvelope& other) { return Contains(other, own); })) continue;
        std::erase_if(covering, [&](const WKSEnvelope& other) { return Contains(own, other); });
        covering.push_back(own);
    }
    return covering;
}

std::vector<WKSEnvelope> ProjectRectangle(const WKSEnvelope& box, ISpatialReference& source, ISpatialReference& target,
                                          const ProjectionChoices& choices) {
    PointsOnTheirWay points;
    if (NeedsHeights(&source, &target, choices.transformation, choices.hint)) {
        points = [&](std::span<WKSPoint> some) { return ProjectPositions(source, target, choices, some, {}); };
    } else {
        points = [projection = PointProjection(&source, &target, choices)](std::span<WKSPoint> some) {
            return projection.Run(some);
        };
    }
    if (MaxDimension(box) == 0) {
        WKSPoint position{box.xMin, box.yMin};
        if (points({&position, 1}) == 0) return {};
        return {{position.x, position.y, position.x, position.y}};
    }
    constexpr int kPieces = 64, kFinePieces = 1024;
    const bool isLine = MinDimension(box) == 0;  // which has no area to project
    const auto project = [&](PolycurveData& outline) {
        bool isSimple = !isLine;
        return ProjectPolycurve(outline, isSimple, source, target, choices);
    };
    if (!isLine) {
        const PolycurveData outline = Outline(box, kPieces);
        PolycurveData image = outline;
        const ProjectionReport report = project(image);
        if (image.IsEmpty()) return {};
        std::vector<WKSEnvelope> covering = CoveringOf(image);
        const bool isWhole = report == ProjectionReport::Whole && image.points.size() == outline.points.size();
        if (isWhole && covering.size() == 1) {
            const ExtremeSearch search(points, outline.points, image.points);
            const WKSEnvelope refined{search.Farthest(&WKSPoint::x, -1), search.Farthest(&WKSPoint::y, -1),
                                      search.Farthest(&WKSPoint::x, 1), search.Farthest(&WKSPoint::y, 1)};
            // Single points come into the turn of a geographic target, where the outline may run on.
            if (Width(refined) <= 1.5 * Width(covering[0])) covering[0] = Union(covering[0], refined);
            return covering;
        }
    }
    // What is cut has new sides, along which there is nothing to search: many vertices do instead.
    PolycurveData image = Outline(box, kFinePieces);
    if (isLine) {
        image.areas = false;
        image.points.resize(2 * kFinePieces + 1);
    }
    project(image);
    if (image.IsEmpty()) return {};
    return image.areas ? CoveringOf(image) : std::vector{EnvelopeOf(image.points)};
}

}  // namespace

HRESULT ProjectBox(const WKSEnvelopeZ& box, ISpatialReference& source, ISpatialReference& target,
                   TransformDirection direction, IUnknown* transformation, uint32_t hint,
                   std::vector<WKSEnvelopeZ>* covering) {
    covering->clear();
    const WKSEnvelope rectangle = InPlane(box);
    if (IsEmpty(rectangle)) return S_FALSE;
    const bool needsHeights = NeedsHeights(&source, &target, transformation, hint);
    const uint32_t parts = kLongitudeRange | (needsHeights ? kVerticalSystem : ReferenceParts{});
    if (hint == ProjectionHintAssignOnly || !AreKnown(&source, &target) ||
        SpatialReferencesEqual(&source, &target, parts)) {
        covering->push_back(box);
        return S_FALSE;
    }
    const ProjectionChoices choices{direction, transformation, hint};
    WKSPoint centre = Center(rectangle);
    double low = box.zMin, high = box.zMax;
    if (needsHeights && HasValue(low)) {
        // Heights change little from place to place: the corners and the centre stand for all.
        std::vector<WKSPoint> positions{centre};
        for (const WKSPoint& corner : Corners(rectangle)) positions.push_back(corner);
        const size_t count = positions.size();
        positions.insert(positions.end(), positions.begin(), positions.begin() + static_cast<ptrdiff_t>(count));
        std::vector<double> heights(count, low);
        heights.insert(heights.end(), count, high);
        ProjectPositions(source, target, choices, positions, heights);
        std::erase_if(heights, [](double z) { return !HasValue(z); });
        if (!heights.empty()) std::tie(low, high) = std::pair(std::ranges::min(heights), std::ranges::max(heights));
    }
    for (const WKSEnvelope& part : ProjectRectangle(rectangle, source, target, choices)) {
        covering->push_back(WithHeights(part, low, high));
    }
    return S_OK;
}

// Of all that the target can show and its grid can hold, whichever is less.
static double AreaOf(ISpatialReference& target) {
    const Grid grid = PrecisionOf(&target).grid;
    double area = grid.HasXY() ? Area(grid.XYDomain()) : HUGE_VAL;
    const projection::SystemPair systems = SystemsOf(&target);
    if (const auto map = MapOf(systems)) {
        const double unit = map->unit->factor;
        if (const auto& shape = ShapeOf(*map)) area = std::min(area, Area(shape->extent) / (unit * unit));
    } else if (const auto globe = GeographicOf(systems)) {
        const double half = HalfCircle(globe->unit->factor);
        area = std::min(area, 2 * half * half);
    }
    return area;
}

HRESULT Envelope::ProjectToEnvelopeBag(double maxWaste, int32_t maxCount, ISpatialReference* target,
                                       TransformDirection direction, IUnknown* transformation,
                                       IGeometryBag** envelopes) {
    if (!envelopes) return E_POINTER;
    *envelopes = nullptr;
    if (!target) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        auto bag = NewObject<IGeometryBag>(CLSID_GeometryBag);
        if (!bag) return E_NOTIMPL;
        Check(Query<IGeometry>(bag)->PutSpatialReference(target));
        std::vector<WKSEnvelopeZ> covering;
        if (!Empty() && reference_) {
            Check(ProjectBox(Box(), *reference_, *target, direction, transformation, ProjectionHintDefault, &covering));
        }
        std::vector<WKSEnvelope> rectangles;
        for (const WKSEnvelopeZ& part : covering) rectangles.push_back(InPlane(part));
        if (rectangles.size() > 1) {
            Combine(rectangles, AreaOf(*target), maxWaste, static_cast<size_t>(std::max(maxCount, 1)));
        }
        const auto collection = Query<IGeometryCollection>(bag);
        for (const WKSEnvelope& rectangle : rectangles) {
            const auto element = NewEnvelope();
            Check(element->PutWKSCoords(&rectangle));
            Check(element->PutSpatialReference(target));
            Check(collection->AddGeometry(element.Get(), nullptr, nullptr));
        }
        *envelopes = bag.Detach();
        return S_OK;
    });
}

}  // namespace ZEPH

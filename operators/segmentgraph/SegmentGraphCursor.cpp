#include "geometry/base/MixedReferences.h"
#include "geometry/polycurves/PolyBase.h"
#include "math/lines/AttributeJumps.h"
#include "operators/segmentgraph/SegmentGraph.h"
#include "runtime/GeometryAccess.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"

namespace ZEPH {

using operators::EdgeNetwork;

SegmentGraphCursor::SegmentGraphCursor(SegmentGraph& graph) : graph_(&graph), load_(graph.LoadNumber()) {}
SegmentGraphCursor::~SegmentGraphCursor() = default;

// Points

static double DistanceTo(const EdgeNetwork& network, uint32_t edge, const WKSPoint& p) {
    return std::visit([&](const auto& core) { return core.Nearest(p, ExtendNowhere, {}).distance; },
                      network.ShapeOf(edge));
}

SegmentGraphCursor::Location SegmentGraphCursor::NearestOn(uint32_t edge, const WKSPoint& p) const {
    return std::visit(
        [&](const auto& core) -> Location {
            const NearestPosition nearest = core.Nearest(p, ExtendNowhere, {});
            return {edge, core.RatioAt(nearest.parameter), nearest.point, nearest.distance};
        },
        graph_->Network().ShapeOf(edge));
}

ComPtr<Point> SegmentGraphCursor::PointHere() const {
    const EdgeNetwork& network = graph_->Network();
    const VertexAttributeRecord values =
        Interpolate(network.ValuesOf(current_.edge), current_.ratio, network.Data().attributes);
    return Create<Point>(current_.point, values, graph_->Reference());
}

HRESULT SegmentGraphCursor::GetLocation(IPoint** location) {
    if (load_ != graph_->LoadNumber()) return Report<ISegmentGraphCursor>(kEmptyGeometry);
    return GiveMade(location, [&] { return ComPtr<IPoint>(PointHere()); });
}

HRESULT SegmentGraphCursor::QueryLocation(IPoint* location) {
    if (load_ != graph_->LoadNumber()) return Report<ISegmentGraphCursor>(kEmptyGeometry);
    if (!location) return E_POINTER;
    return AtBoundary([&] { return RequiredInterface<IClone>(location)->Assign(PointHere().Get()); });
}

// Calls work() with the point's position, and moves the cursor to where its edge is nearest to that.
template <class Work>
HRESULT SegmentGraphCursor::Walk(IPoint* point, Work&& work) {
    if (load_ != graph_->LoadNumber()) return Report<ISegmentGraphCursor>(kEmptyGeometry);
    if (!point) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        const WKSPoint p = PositionOf(point, graph_->Reference());
        if (ZEPH::IsEmpty(p)) return E_INVALIDARG;
        work(p);
        current_ = NearestOn(current_.edge, p);
        return S_OK;
    });
}

HRESULT SegmentGraphCursor::RestartAt(IPoint* point) {
    return Walk(point, [&](const WKSPoint& p) {
        const auto reference = SpatialReferenceOf(*point);
        if (!SpatialReferencesEqual(reference.Get(), graph_->Reference())) {
            throw FailedCall{Report<ISegmentGraphCursor>({E_INVALIDARG, kDifferentSpatialReferences.text})};
        }
        Location best;
        for (const uint32_t edge : graph_->Network().EdgesAbout(p)) {
            const Location here = NearestOn(edge, p);
            if (!HasValue(best.distance) || here.distance < best.distance) best = here;
        }
        steps_.clear();
        start_ = current_ = best;
    });
}

// Steps

double SegmentGraphCursor::WayThrough(const Step& step, const WKSPoint& p) const {
    const auto lengthOf = [&](const Location& location, End end) {
        const auto length = [](const auto& core) { return core.Length(); };
        return std::abs((end & 1) - location.ratio) * std::visit(length, graph_->Network().ShapeOf(location.edge));
    };
    return lengthOf(current_, step.left) + lengthOf(NearestOn(step.entered / 2, p), step.entered);
}

// The edge at either end of the present one that is nearer to the point than that. The first of several; and one that lies at
// both ends by the shorter way.
SegmentGraphCursor::Choice SegmentGraphCursor::NearestNeighbour(const WKSPoint& p) const {
    const EdgeNetwork& network = graph_->Network();
    Choice best{{kNone, kNone}};
    double distance = DistanceTo(network, current_.edge, p);
    for (const End left : {2 * current_.edge, 2 * current_.edge + 1}) {
        int count = 1;
        bool isHere = false;
        for (End end = network.NextAtNode(left); end != left; end = network.NextAtNode(end)) {
            ++count;
            if (end / 2 == current_.edge) continue;
            const double other = DistanceTo(network, end / 2, p);
            const bool isKnown = best.step.left != kNone && end / 2 == best.step.entered / 2;
            if (!(isKnown ? WayThrough({left, end}, p) < WayThrough(best.step, p) : other < distance)) continue;
            distance = other;
            best.step = {left, end};
            isHere = true;
        }
        if (isHere) best.isJunction = count > 2;
    }
    return best;
}

// A step there and the next one back through the same node are none. Through another node they lead round.
void SegmentGraphCursor::Enter(const Step& step) {
    current_.edge = step.entered / 2;
    if (steps_.size() < 2) return;
    const Step& before = steps_[steps_.size() - 2];
    if (before.From() != current_.edge || before.entered != step.left) return;
    steps_.resize(steps_.size() - 2);
}

HRESULT SegmentGraphCursor::MoveTo(IPoint* point, VARIANT_BOOL* isComplete) {
    if (!isComplete) return E_POINTER;
    *isComplete = VARIANT_FALSE;
    return Walk(point, [&](const WKSPoint& p) {
        if (IsPending()) steps_.pop_back();
        const Choice choice = NearestNeighbour(p);
        if (choice.step.left != kNone) {
            steps_.push_back(choice.isJunction ? Step{choice.step.left, kNone} : choice.step);
            if (!choice.isJunction) Enter(choice.step);
        }
        // Whoever leaves an edge through the node that he came by has not been on it.
        if (steps_.size() >= 2 && steps_.back().left == steps_[steps_.size() - 2].entered) {
            const End entered = steps_.back().entered;
            steps_.pop_back();
            steps_.back().entered = entered;
            current_.edge = entered == kNone ? steps_.back().From() : entered / 2;
        }
        *isComplete = IsPending() ? VARIANT_FALSE : VARIANT_TRUE;
    });
}

HRESULT SegmentGraphCursor::FinishMoveTo(IPoint* point) {
    constexpr Failure kNotMoving{GEOMETRY_E_CURSOR_NOT_MOVING, 261};
    if (load_ == graph_->LoadNumber() && !IsPending()) return Report<ISegmentGraphCursor>(kNotMoving);
    return Walk(point, [&](const WKSPoint& p) {
        const Choice choice = NearestNeighbour(p);
        steps_.pop_back();
        if (choice.step.left == kNone) return;
        steps_.push_back(choice.step);
        Enter(choice.step);
    });
}

// The way

HRESULT SegmentGraphCursor::GetTracePolyline(IPolyline** trace) {
    if (load_ != graph_->LoadNumber()) return Report<ISegmentGraphCursor>(kEmptyGeometry);
    return GiveMade(trace, [&] {
        const EdgeNetwork& network = graph_->Network();
        PolycurveData way{.attributes = network.Data().attributes};
        const ToleranceScope tolerances(graph_->Reference(), 0, way.attributes);
        const auto add = [&](uint32_t edge, double from, double to, double shortest) {
            const SegmentAttributeBlock values = network.ValuesOf(edge);
            std::visit(
                [&](const auto& core) {
                    if (std::abs(to - from) * core.Length() <= shortest) return;
                    const auto positionAt = [&](double ratio) {
                        const double parameter = core.ParameterAt(ratio);
                        return SegmentPosition{parameter, core.PointAt(parameter)};
                    };
                    const auto valuesAt = [&](double ratio) { return Interpolate(values, ratio, way.attributes); };
                    const SegmentPosition start = positionAt(from);
                    const VertexAttributeRecord first = valuesAt(from);
                    if (way.IsEmpty()) {
                        way.StartPart();
                        way.Add(start.point, first);
                    } else if (JumpsBetween(way.View().AttributesAt(way.points.size() - 1), first, tolerances)) {
                        way.Add(way.points.back(), first);
                    }
                    way.AddCurve(core.Stretch(start, positionAt(to)), valuesAt(to));
                },
                network.ShapeOf(edge));
        };
        constexpr double kAnyLength = -1;
        const size_t count = steps_.size() - IsPending();
        if (count == 0) add(start_.edge, start_.ratio, current_.ratio, kAnyLength);
        for (size_t i = 0; i < count; ++i) {
            const Step& step = steps_[i];
            const double end = step.left & 1;
            if (i == 0) add(step.From(), start_.ratio, end, graph_->Tolerance());
            else add(step.From(), 1 - end, end, kAnyLength);
        }
        if (count > 0) {
            const End entered = steps_[count - 1].entered;
            add(entered / 2, entered & 1, current_.ratio, graph_->Tolerance());
        }
        return RequiredInterface<IPolyline>(NewPolycurve(std::move(way), graph_->Reference()));
    });
}

}  // namespace ZEPH

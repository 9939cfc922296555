/*
 * Checks, repairs, buffers and compares polylines and polygons by handing them to the topology
 * functions. Each call goes through InTopology, which is told the interface it works for. Cases
 * that need no topology are settled first: empty parts, open rings, buffers of no width and shapes
 * with equal segments.
 */
#include "geometry/polycurves/PolycurveTopology.h"

#include <cmath>

#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/PolycurveRelations.h"
#include "operators/topologybridge/TopologyBuffers.h"
#include "operators/topologybridge/TopologyOverlays.h"
#include "operators/topologybridge/TopologySimplify.h"
#include "operators/topologybridge/TopologyStatus.h"

namespace ZEPH::operators {

static bool HasEmptyPart(const PolycurveView& view) {
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.SegmentCountOfPart(part) == 0) return true;
    }
    return false;
}

NonSimpleReason FindNonSimpleReason(const PolycurveView& view, ISpatialReference* reference) {
    // The order counts: the validation behind these two checks only sees shapes whose parts all
    // have segments and whose rings are closed.
    if (HasEmptyPart(view)) return NonSimpleReason::EmptyPart;
    if (view.areas && !AllPartsClosed(view)) return NonSimpleReason::OpenRing;
    return InTopology<ITopologicalOperator>([&] { return TopologyValidateShape(view, reference); });
}

// Without parts that have no segment, and with closed rings.
static PolycurveData Completed(const PolycurveView& view) {
    PolycurveData completed{.attributes = view.Attributes(), .areas = view.areas};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.SegmentCountOfPart(part) == 0) continue;
        completed.AppendParts(view, part, part + 1);
        if (view.areas) completed.ClosePart();
    }
    return completed;
}

// Returns nothing only if the shape went to the simplification as given and that had nothing to
// return. Any change made here beforehand yields a result.
std::optional<PolycurveData> SimpleFormOf(const PolycurveView& given, ISpatialReference* reference) {
    PolycurveView view = given;
    std::vector<int32_t> partStarts;
    if (!view.areas) {
        // Lines are divided where heights or measures jump. The starts are declared outside this
        // block so that they live as long as the view that uses them.
        partStarts = PartStartsAtJumps(view, kVertexZ | kVertexM, reference);
        view.partStarts = partStarts;
    }
    const auto simplify = [&](const PolycurveView& shape) {
        return InTopology<ITopologicalOperator>([&] { return TopologySimplifyShape(shape, reference); });
    };
    // If a jump divides one given part into two, the count rises from 1 to 2, and the divided
    // shape must be returned even if nothing else changes.
    const bool isDivided = view.PartCount() > given.PartCount();
    if (!isDivided && !HasEmptyPart(view) && (!view.areas || AllPartsClosed(view))) return simplify(view);
    // Once only: a vertex without coordinates leaves its ring open for good.
    PolycurveData completed = Completed(view);
    std::optional<PolycurveData> simple = simplify(completed.View());
    // With no simpler form, the completed shape is itself the answer, since it already differs
    // from the given one.
    return simple ? std::move(simple) : std::move(completed);
}

// At no distance, areas are their own buffers, and lines have none.
PolycurveData BufferOf(const PolycurveView& view, double distance, ISpatialReference* reference) {
    // Negative distances count by their size: with a tolerance of 0.001, a distance of -0.0005 is
    // none at all.
    const bool isNone = distance == 0 || PrecisionOf(reference).Tolerance(Ordinate::XY) >= std::fabs(distance);
    if (isNone) return view.areas ? CopyOf(view) : PolycurveData{.areas = true};
    const topology::Operand operand(view, true);
    return InTopology<ITopologicalOperator>([&] {
        return TopologyBuffer({&operand, 1}, {&distance, 1}, reference, {.arcs = true});
    });
}

PolycurveData DiscsAbout(std::span<const WKSPoint> centers, double radius, ISpatialReference* reference) {
    std::vector<PolycurveData> discs;
    std::vector<topology::Operand> operands;
    for (const WKSPoint& center : centers) {
        PolycurveData& disc = discs.emplace_back(PolycurveData{.areas = true});
        disc.StartPart();
        // Each disc is one ring that starts at its top and returns there by a single curve. For
        // the center (2, 3) and a radius of 5, that is (2, 8).
        disc.Add({center.x, center.y + radius});
        disc.AddCurve(FullCircle(center, disc.points.front(), false));
        operands.emplace_back(disc.View(), true);
    }
    return InTopology<ITopologicalOperator>([&] { return UnionOf(operands, reference, 0); });
}

// To the last digit, whatever their attributes.
static bool HaveEqualSegments(PolycurveView a, PolycurveView b) {
    // Both views are passed by value, so dropping the attributes here leaves those of the caller
    // as they were.
    for (PolycurveView* view : {&a, &b}) {
        view->zs = view->ms = {};
        view->ids = {};
    }
    return AreEqual(a, b, {});
}

bool CoverTheSame(const PolycurveView& a, const PolycurveView& b, ISpatialReference* reference) {
    // An overlay of two copies takes the square of the vertices where a line crosses itself all the time.
    if (HaveEqualSegments(a, b)) return true;
    // The dimension is taken from the first shape alone, so both must be of the same kind.
    const auto dimension = a.areas ? GeometryDimension::Areas : GeometryDimension::Curves;
    return InTopology<IRelationalOperator>([&] {
        // What lies in just one of the two is left over. A line from (0, 0) to (10, 0) and the
        // same with a vertex at (5, 0) leave nothing, so they cover the same.
        const TopologyOverlay rest{topology::Operation::SymmetricDifference, dimension};
        return OverlayOf(rest, reference, topology::Operand(a), topology::Operand(b)).IsEmpty();
    });
}

}  // namespace ZEPH::operators

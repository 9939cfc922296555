#include "geometry/segments/SegmentsOfOthers.h"

#include "geometry/curves/EllipticArc.h"

namespace ZEPH {

// For each kind: the shape of a curve that is not empty, between the ends that it has told.

static bool ReadShape(ICurve*, const LineCore& ends, LineCore& core) {
    core = ends;
    return true;
}

static bool ReadShape(ICurve* curve, const LineCore& ends, CircularArcCore& core) {
    const auto arc = Query<ICircularArc>(curve);
    if (!arc) return false;
    VARIANT_BOOL isLine = VARIANT_FALSE, isCounterClockwise = VARIANT_FALSE, isMinor = VARIANT_FALSE;
    Check(arc->IsLine(&isLine));
    if (isLine) {
        core = StraightArc(ends.from, ends.to);
        return true;
    }
    double radius = kNoValue, fromAngle = 0, sweep = 0;
    Check(arc->GetRadius(&radius));
    if (radius == 0) {
        Check(arc->GetFromAngle(&fromAngle));
        Check(arc->GetCentralAngle(&sweep));
        core = PointArc(ends.from, fromAngle, sweep);
        return true;
    }
    const auto center = Create<Point>(), end = Create<Point>();
    Check(arc->QueryCoordsOfArc(center.Get(), end.Get(), end.Get(), &isCounterClockwise, &isMinor));
    core = ArcAbout(center->Position(), ends.from, ends.to, isCounterClockwise, isMinor);
    return true;
}

static bool ReadShape(ICurve* curve, const LineCore& ends, BezierCore& core) {
    const auto bezier = Query<IBezierCurve>(curve);
    if (!bezier) return false;
    int32_t degree = 0;
    Check(bezier->GetDegree(&degree));
    if (degree != 3) return false;
    const auto first = Create<Point>(), second = Create<Point>();
    Check(bezier->QueryControlPoint(1, first.Get()));
    Check(bezier->QueryControlPoint(2, second.Get()));
    core = {ends.from, first->Position(), second->Position(), ends.to};
    return true;
}

// Its angles are those that callers see, so an arc of our own is told them as by a caller.
static bool ReadShape(ICurve* curve, const LineCore& ends, EllipticArcCore& core) {
    const auto arc = Query<IEllipticArc>(curve);
    if (!arc) return false;
    const auto center = Create<Point>();
    const auto own = Create<EllipticArc>();
    double fromAngle = 0, sweep = 0, rotation = 0, semiMajor = 0, ratio = 0;
    Check(arc->QueryCoordsByAngle(VARIANT_TRUE, center.Get(), &fromAngle, &sweep, &rotation, &semiMajor, &ratio));
    Check(own->PutCoordsByAngle(VARIANT_TRUE, center.Get(), fromAngle, sweep, rotation, semiMajor, ratio));
    core = own->Core();
    core.PutEnds(ends.from, ends.to);
    return true;
}

template <class Core>
bool ReadForeignSegment(IUnknown* source, Core& core, SegmentAttributeBlock& attributes) {
    const auto curve = Query<ICurve>(source);
    if (!curve || GeometryTypeOf(*curve) != Core::kType) return false;
    Core shape;
    const auto from = Create<Point>(), to = Create<Point>();
    if (!IsEmptyGeometry(*curve)) {
        Check(curve->QueryFromPoint(from.Get()));
        Check(curve->QueryToPoint(to.Get()));
        if (!ReadShape(curve.Get(), {from->Position(), to->Position()}, shape)) return false;
    }
    core = shape;
    const auto segment = Query<ISegment>(source);
    attributes = segment ? AttributesOf(segment.Get()) : SegmentAttributeBlock{from->Attributes(), to->Attributes()};
    return true;
}

template bool ReadForeignSegment(IUnknown*, LineCore&, SegmentAttributeBlock&);
template bool ReadForeignSegment(IUnknown*, CircularArcCore&, SegmentAttributeBlock&);
template bool ReadForeignSegment(IUnknown*, BezierCore&, SegmentAttributeBlock&);
template bool ReadForeignSegment(IUnknown*, EllipticArcCore&, SegmentAttributeBlock&);

}  // namespace ZEPH

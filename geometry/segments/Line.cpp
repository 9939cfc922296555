/*
 * Holds a straight segment as two end positions in core_ and a block of values per end in
 * attributes_, on top of what SegmentObject shares out. Setters that take points bring them into
 * the line's own reference with PointIn, then store position and values together. Edits to both
 * ends work on local copies and write core_ back only on success. SetEmpty marks emptiness in the
 * x of the from end alone, so PutEnd, PutCoords and Transform call it as soon as one end turns out
 * empty.
 */
#include "geometry/segments/Line.h"

#include "geometry/base/MixedReferences.h"
#include "geometry/base/BlockCache.h"
#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kLineClass = RowOf<Line>();

Line::Line() = default;
Line::Line(const LineCore& core, ISpatialReference* reference, const SegmentAttributeBlock& attributes)
    : SegmentObject(core, reference, attributes) {}
Line::~Line() = default;

ComPtr<ILine> NewLine(const LineCore& line, ISpatialReference* reference, const SegmentAttributeBlock& attributes) {
    return Create<Line>(line, reference, attributes);
}

// The size argument can be ignored because the class is final, so each request is for exactly
// sizeof(Line). Take and Give must name the same block size.
void* Line::operator new(size_t) { return BlockCache<sizeof(Line)>::Take(); }
void Line::operator delete(void* memory) { BlockCache<sizeof(Line)>::Give(memory); }

// IGeometry

// The other three numbers stay, and can still be read as plain coordinates.
HRESULT Line::SetEmpty() {
    core_.from.x = kNoValue;
    // The position is dropped first, so the line is already empty whatever this returns.
    return ClearAttributeValues(kVertexZ | kVertexM | kVertexID);
}

HRESULT Line::SnapToSpatialReference() {
    WKSPoint ends[] = {core_.from, core_.to};
    // Works on copies, so a failure leaves both ends as they were.
    const HRESULT result = SnapVertices(ends);
    if (Succeeded(result)) core_ = {ends[0], ends[1]};
    return result;
}

// ICurve3

HRESULT Line::PutEnd(IPoint* given, bool movesFrom) {
    return !given ? E_POINTER : AtBoundary([&] {
        const auto point = PointIn(given, reference_.Get());
        const WKSPoint p = PositionOf(point.Get());
        // One empty point empties the whole line, not just the end being put.
        if (ZEPH::IsEmpty(p)) return SetEmpty();
        // Moving only the to end would leave the empty mark in from.x, so both ends go to the
        // point. Putting (3, 4) into an empty line gives (3, 4) to (3, 4), and a later PutToPoint
        // of (7, 4) gives (3, 4) to (7, 4).
        if (core_.IsEmpty()) return PutCoords(point.Get(), point.Get());
        (movesFrom ? core_.from : core_.to) = p;
        PutValues(movesFrom ? attributes_.from : attributes_.to, AttributesOf(point.Get()));
        return S_OK;
    });
}
HRESULT Line::PutFromPoint(IPoint* point) { return PutEnd(point, true); }
HRESULT Line::PutToPoint(IPoint* point) { return PutEnd(point, false); }

// ISegment, ITopologicalSegment

// Not even an empty line bends.
HRESULT Line::QueryCurvature(double distance, VARIANT_BOOL asRatio, double* curvature, ILine* unitNormal) {
    if (!curvature) return E_POINTER;
    *curvature = 0;
    // The normal is optional and has length 1. Curvature is already written by then, so it holds 0
    // even if the normal fails.
    return unitNormal ? QueryNormal(ExtendBothCurves, distance, asRatio, 1, unitNormal) : S_OK;
}

HRESULT Line::Densify(int32_t count, double, int32_t* outCount, ILine** lines) {
    if (!outCount || !lines) return E_POINTER;
    *outCount = 0;
    // The deviation is ignored, as a straight line has none. Counts below 1 become 1, and an empty
    // line reports an error with *outCount at 0.
    return core_.IsEmpty() ? ReportEmpty()
                           : PutLines([&] { return EvenPositions(std::max(1, count)); }, outCount, lines);
}

// However near: a line always tells its distance.
HRESULT Line::QueryMaxOffsetFromLine(const WKSPoint* a, const WKSPoint* b, double, double start, double end,
                                     double* distance, double* position, WKSPoint* farthest) {
    // The caller's threshold is dropped for -1, which no distance can fall below.
    return SegmentObject::QueryMaxOffsetFromLine(a, b, -1, start, end, distance, position, farthest);
}

HRESULT Line::ShiftAcrossPeriod(double longitude) {
    WKSPoint ends[] = {core_.from, core_.to};
    const HRESULT result = ShiftVertices(ends, longitude);
    if (Succeeded(result)) core_ = {ends[0], ends[1]};
    return result;
}

// ITransform2D

HRESULT Line::Transform(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    const WKSPoint ends[] = {core_.from, core_.to};
    WKSPoint images[2];
    // The images go to their own array, so core_ is untouched if this fails.
    const HRESULT result = TransformVertices(direction, transformation, ends, images);
    if (Failed(result)) return result;
    core_ = {images[0], images[1]};
    // A success can still bring back an empty image. If only the to end were empty, from.x would
    // not show it, so SetEmpty sets the mark there and clears the values.
    if (ZEPH::IsEmpty(core_.from) || ZEPH::IsEmpty(core_.to)) SetEmpty();  // half a line is none
    return result;
}

// ILine, ILine2

HRESULT Line::PutCoords(IPoint* from, IPoint* to) {
    return !from || !to ? E_POINTER : MakeFrom({from, to}, reference_, [&] {
        // Both points are converted and read before any field changes, so an empty one is found
        // while the old line is still whole.
        const auto start = PointIn(from, reference_.Get()), end = PointIn(to, reference_.Get());
        const LineCore line{PositionOf(start.Get()), PositionOf(end.Get())};
        if (ZEPH::IsEmpty(line.from) || ZEPH::IsEmpty(line.to)) return SetEmpty();
        core_ = line;
        PutValues(attributes_.from, AttributesOf(start.Get()));
        PutValues(attributes_.to, AttributesOf(end.Get()));
        return S_OK;
    });
}

HRESULT Line::QueryCoords(IPoint* from, IPoint* to) {
    if (!from || !to) return E_POINTER;
    // The to point is written only once the from point has succeeded; if the second fails, the
    // first has already been filled.
    const HRESULT result = QueryFromPoint(from);
    return Failed(result) ? result : QueryToPoint(to);
}

HRESULT Line::Angle(double* angle) {
    if (!angle) return E_POINTER;
    *angle = core_.IsEmpty() ? kNoValue : ZEPH::Angle(core_.to - core_.from);
    // An empty line gives both kNoValue and an error, so callers may test either.
    return core_.IsEmpty() ? Report<ILine>(kEmptyGeometry) : S_OK;
}

HRESULT Line::PutCoordsWKS(const WKSPoint* from, const WKSPoint* to) {
    if (!from || !to) return E_POINTER;
    core_ = {*from, *to};
    // Bare coordinates bring no values, and the old ones belonged to the old ends, so the block
    // goes back to its defaults. PutCoords, by contrast, takes values from its points.
    attributes_ = {};
    return S_OK;
}

HRESULT Line::QueryCoordsWKS(WKSPoint* from, WKSPoint* to) {
    if (!from || !to) return E_POINTER;
    *from = core_.from;
    *to = core_.to;
    // Emptiness is not an error here; the caller sees it in from->x.
    return S_OK;
}

// IConstructLine

HRESULT Line::ConstructAngleBisector(IPoint* a, IPoint* vertex, IPoint* c, double length, VARIANT_BOOL inside) {
    if (!a || !vertex || !c) return E_POINTER;
    return MakeFrom({vertex, a, c}, reference_, [&] {
        const WKSPoint from = PositionOf(vertex, reference_.Get());
        const WKSPoint to = PointOnBisector(PositionOf(a, reference_.Get()), from, PositionOf(c, reference_.Get()),
                                            length, inside ? BisectorSide::Inside : BisectorSide::Right, Scope());
        if (ZEPH::IsEmpty(to)) {
            SetEmpty();
            return S_FALSE;
        }
        // This sets both ends, with the vertex's values on each, so it must come before the far
        // end is moved. The far end keeps the vertex's values.
        PutCoords(vertex, vertex);
        core_.to = to;
        return S_OK;
    });
}

HRESULT Line::ConstructExtendedToDomain(ILine* line, uint32_t extension) {
    const auto source = Query<ISegment>(line);
    if (!source) return E_POINTER;
    LineCore core;
    ComPtr<ISpatialReference> reference;
    // Nothing of this line has changed yet, so a refused source leaves it as it was.
    if (!ReadSegment(source.Get(), core)) return Report<IConstructLine>(kWrongGeometryKind);
    const SegmentAttributeBlock attributes = AttributesOf(source.Get());
    source->GetSpatialReference(reference.Receive());

    // The source has been read into locals by now, so it may be this very line. From here on an
    // early return leaves the line empty, but with the source's reference and awareness.
    PutSpatialReference(reference.Get());
    SetEmpty();
    PutAwareness(attributes_, attributes.from.presence);
    if (core.IsEmpty()) return Report<IConstructLine>(kEmptyGeometry);
    if (!reference) return Report<IConstructLine>(kNoSpatialReference);
    // Equal ends give no direction to extend in.
    if (core.from == core.to) return Report<IConstructLine>(kDegenerate);

    WKSEnvelope domain = kEmptyEnvelope;
    const HRESULT result = reference->GetXYDomain(&domain.xMin, &domain.xMax, &domain.yMin, &domain.yMax);
    if (Failed(result)) return result;
    const ClippedLine clipped = ClipLineToEnvelope(core.from, core.to, extension, domain);
    if (!clipped.meets) return S_FALSE;
    core_ = {clipped.from, clipped.to};
    // The ratios are positions along the source, with 0 at its start and 1 at its end. If (0, 0)
    // to (10, 0) is stretched to run from x = -10 to x = 30, they are -1 and 3, and z values of 0
    // and 5 become -5 and 15.
    attributes_ = AttributesOfStretch(attributes, clipped.ratioFrom, clipped.ratioTo);  // values run on too
    return S_OK;
}

}  // namespace ZEPH

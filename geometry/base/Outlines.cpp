/*
 * Copies geometries into shapes that the program's own factory creates. Points go in batches to a
 * points shape. Lines go to a path, where parts without curves are added whole and parts with
 * curves are drawn segment by segment. Faces become one such path each, gathered in a list, and a
 * rectangle is a ring of a single part. In a path, room is reserved and heights and measures are
 * switched on before the first figure, and the extent comes last.
 */
#include "geometry/base/Outlines.h"

#include <algorithm>
#include <array>

#include "geometry/base/GeometryObject.h"
#include "math/base/Envelopes.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Outlines.h"

namespace ZEPH {

static ComPtr<IYnkShapeFactory> FactoryBehind(IUnknown* factory) {
    if (!factory) throw FailedCall{E_POINTER};
    return RequiredInterface<IYnkShapeFactory>(factory);
}

// A kilobyte at a time, so that no memory is taken however many points there are.
template <class Position, class PositionAt>
static void AddInBatches(IYnkPoints& shape, HRESULT (IYnkPoints::*add)(const Position*, int32_t), size_t count,
                         PositionAt&& positionAt) {
    // 64 points of two doubles or 42 of three fit, so 100 points go as 64 and 36, or as 42, 42 and
    // 16. With no points there is no call at all.
    std::array<Position, 1024 / sizeof(Position)> batch;
    for (size_t first = 0; first < count; first += batch.size()) {
        const size_t size = std::min(batch.size(), count - first);
        for (size_t i = 0; i < size; ++i) batch[i] = positionAt(first + i);
        Check((shape.*add)(batch.data(), static_cast<int32_t>(size)));
    }
}

ComPtr<IUnknown> OutlineOfPoints(IUnknown* factory, const VertexArrays& vertices, bool withHeights) {
    ComPtr<IYnkPoints> shape;
    Check(FactoryBehind(factory)->CreatePoints(shape.Receive()));
    if (withHeights) {
        Check(shape->UseZs());
        AddInBatches(*shape, &IYnkPoints::AddPointZs, vertices.Count(),
                     [&](size_t i) { return vertices.PositionZ(i); });
    } else {
        AddInBatches(*shape, &IYnkPoints::AddPoints, vertices.Count(), [&](size_t i) { return vertices.Position(i); });
    }
    return shape;
}

namespace {

// Unlocks the factory also when a failed call throws halfway through a path. It holds only a
// reference, so the pointer to the factory must be declared before it and outlive it. A copy would
// unlock twice.
class FactoryLock {
public:
    explicit FactoryLock(IYnkShapeFactory& factory) : factory_(factory) { factory_.Lock(); }
    FactoryLock(const FactoryLock&) = delete;
    ~FactoryLock() { factory_.Unlock(); }

private:
    IYnkShapeFactory& factory_;
};

}  // namespace

static void DrawTo(IYnkSimplePathAccess& path, const OutlineVertex& to, const LineCore&) { Check(path.LineTo(&to)); }
static void DrawTo(IYnkSimplePathAccess& path, const OutlineVertex& to, const BezierCore& curve) {
    Check(path.BezierTo(&to, &curve.fromControl, &curve.toControl));
}
template <class Arc>
static void DrawTo(IYnkSimplePathAccess& path, const OutlineVertex& to, const Arc& arc, const Ellipse& ellipse) {
    const OutlineArc record{ellipse.center,
                            ellipse.semiMajor,
                            ellipse.SemiMinor(),
                            ellipse.rotation,
                            ToVariantBool(arc.IsCounterClockwise()),
                            ToVariantBool(arc.IsMinor())};
    Check(path.ArcTo(&to, &record));
}
static void DrawTo(IYnkSimplePathAccess& path, const OutlineVertex& to, const CircularArcCore& arc) {
    // Only the form Arc is sent as an arc, its circle as an ellipse whose other fields keep their
    // defaults. The other forms still need a LineTo, or the figure would miss this vertex.
    if (arc.form != CircularArcCore::Form::Arc) Check(path.LineTo(&to));
    else DrawTo(path, to, arc, Ellipse{.center = arc.center, .semiMajor = arc.radius});
}
static void DrawTo(IYnkSimplePathAccess& path, const OutlineVertex& to, const EllipticArcCore& arc) {
    if (arc.IsLine() || arc.IsPoint()) Check(path.LineTo(&to));
    else DrawTo(path, to, arc, arc.ellipse);
}

static void DrawFigure(IYnkSimplePathAccess& path, const PolycurveView& lines, size_t part) {
    // Indices count through the whole polycurve, not from the start of the part, so PartStart and
    // segment.vertex are used as they are.
    const auto vertexAt = [&](size_t i) {
        return OutlineVertex{lines.points[i], lines.zs.empty() ? kNoValue : lines.zs[i],
                             lines.ms.empty() ? kNoValue : lines.ms[i]};
    };
    const OutlineVertex start = vertexAt(lines.PartStart(part));
    Check(path.MoveTo(&start));
    const Tolerances tolerances = CurrentTolerances();
    for (const PolySegment& segment : Segments(lines, part, part + 1)) {
        const OutlineVertex to = vertexAt(segment.vertex + 1);
        VisitCore(segment, tolerances, [&](const auto& core) { DrawTo(path, to, core); });
    }
    if (lines.areas) Check(path.CloseFigure());
}

static void Fill(IUnknown& shape, const PolycurveView& lines, const WKSEnvelope& extent, uint32_t reserve,
                 IUnknown* allocator) {
    const auto path = Query<IYnkSimplePathAccess>(&shape);
    if (!path) throw FailedCall{E_NOTIMPL};  // by the program's shape
    // A ring that repeats its first vertex counts without it: 0 0, 0 4, 4 4, 0 0 gives 3. Lines
    // keep theirs, and a ring of one vertex keeps that one, as it would otherwise count 0 and be
    // skipped below.
    const auto countOf = [&](size_t part) {
        const std::span<const WKSPoint> points = lines.Part(part);
        const bool repeatsFirst = lines.areas && points.size() > 1 && points.front() == points.back();
        return static_cast<int32_t>(points.size() - repeatsFirst);
    };
    int32_t count = 0;
    for (size_t part = 0; part < lines.PartCount(); ++part) count += countOf(part);
    Check(path->ReserveMemory(count, static_cast<int32_t>(lines.PartCount()), allocator, reserve));
    if (!lines.zs.empty()) Check(path->UseHeights());
    if (!lines.ms.empty()) Check(path->UseMeasures());
    for (size_t part = 0; part < lines.PartCount(); ++part) {
        const size_t first = lines.PartStart(part);
        // The pointers for AddFigure start at the part's own first vertex, and null stands for no
        // values.
        const auto from = [first](std::span<const double> values) {
            return values.empty() ? nullptr : values.data() + first;
        };
        if (countOf(part) == 0) continue;
        if (lines.PartView(part).HasCurves()) {
            DrawFigure(*path, lines, part);
        } else {
            Check(path->AddFigure(lines.Part(part).data(), from(lines.zs), from(lines.ms), countOf(part),
                                  ToVariantBool(lines.areas)));
        }
    }
    Check(path->PutExtent(&extent));
}

ComPtr<IUnknown> OutlineOfLines(IUnknown* factory, const PolycurveView& lines, const WKSEnvelope& extent,
                                uint32_t reserve, IUnknown* allocator) {
    const auto shapes = FactoryBehind(factory);
    ComPtr<IUnknown> shape;
    Check(shapes->CreatePath(shape.Receive()));
    const FactoryLock lock(*shapes);
    Fill(*shape, lines, extent, reserve, allocator);
    return shape;
}

ComPtr<IUnknown> OutlineOfFaces(IUnknown* factory, std::span<const PolycurveData> faces, const WKSEnvelope* clip,
                                uint32_t reserve, IUnknown* allocator) {
    const auto shapes = FactoryBehind(factory);
    ComPtr<IYnkShapeList> list;
    Check(shapes->CreateList(list.Receive()));
    const FactoryLock lock(*shapes);
    for (const PolycurveData& face : faces) {
        // Each face is tested by the box round its points, so one whose box alone touches the clip
        // may stay. The same box becomes the extent of its path. A null clip keeps every face, and
        // if none is left the list comes back empty.
        const WKSEnvelope extent = EnvelopeOf(face.points);
        if (clip && !Intersects(*clip, extent)) continue;
        ComPtr<IUnknown> shape;
        Check(shapes->CreatePath(shape.Receive()));
        Fill(*shape, face.View(), extent, reserve, allocator);
        Check(list->AddShape(shape.Get()));
    }
    return list;
}

// Clockwise from the upper left corner.
ComPtr<IUnknown> OutlineOfRectangle(IUnknown* factory, const WKSEnvelope& rectangle, uint32_t reserve,
                                    IUnknown* allocator) {
    // For the rectangle 1, 2, 3, 4 the corners are 1 4, 3 4, 3 2 and 1 2. The first is not
    // repeated, since areas marks the ring as one to close.
    const WKSPoint corners[] = {Corner(rectangle, 1), Corner(rectangle, 2), Corner(rectangle, 3), Corner(rectangle, 0)};
    // The view only borrows the corners and this start, so both must live until OutlineOfLines
    // returns.
    const int32_t start = 0;
    PolycurveView ring{.points = corners, .zs{}, .ms{}, .ids{}, .partStarts{&start, 1}, .curves{}};
    ring.areas = true;
    return OutlineOfLines(factory, ring, Normalized(rectangle), reserve, allocator);
}

}  // namespace ZEPH

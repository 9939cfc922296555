#include "geometry/polycurves/ViewOf.h"

#include "geometry/paths/PathBase.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/RingGaps.h"
#include "geometry/formats/PolycurveBytes.h"
#include "geometry/segments/AnySegment.h"
#include "geometry/segments/SegmentAttributes.h"
#include "runtime/ErrorReporter.h"
#include "runtime/GeometryAccess.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// A segment may have heights and measures without being aware of them.
static PolycurveData DataOf(ISegment& segment) {
    PolycurveData data{.attributes = AttributeAwareness(&segment) & kAllVertexAttributes};
    const auto shape = ReadSegment(&segment);
    if (!shape || IsEmpty(*shape)) return data;
    const SegmentAttributeBlock values = AttributesOf(&segment);
    if (HasValue(values.from.z) && HasValue(values.to.z)) data.attributes |= kVertexZ;
    if (HasValue(values.from.m) && HasValue(values.to.m)) data.attributes |= kVertexM;
    data.StartPart();
    std::visit([&](const auto& core) { data.Add(core.from, values.from); }, *shape);
    data.AddCurve(*shape, values.to);
    return data;
}

static PolycurveData DataOf(IEnvelope& envelope) {
    PolycurveData data{.areas = true};
    const WKSEnvelope extent = RectOf(&envelope);
    if (IsEmpty(extent)) return data;
    data.StartPart();
    for (const WKSPoint& corner : CornerRing(extent)) data.Add(corner);
    return data;
}

static PolycurveData DataOf(IPath& path) {
    const ComPtr<PathBase> copy =
        NewPart({.areas = Query<IRing>(&path) != nullptr}, nullptr, AttributeAwareness(&path) & kAllVertexAttributes);
    Check(copy->AddSegmentCollection(RequiredInterface<ISegmentCollection>(&path).Get()));
    return CopyOf(copy->View());
}

// A polycurve of others tells all that it is in its shape buffer.
static PolycurveData DataOf(IZEPHShape3& shape) {
    int64_t size = 0;
    Check(shape.WriteShapeEx(ShapeExportKeepNaN, 0, nullptr, &size));
    std::vector<uint8_t> buffer(static_cast<size_t>(size));
    Check(shape.WriteShapeEx(ShapeExportKeepNaN, size, buffer.data(), nullptr));
    ByteReader reader(buffer);
    const auto word = reader.Take<uint32_t>();
    PolycurveData data;
    if (KindOfShape(word) != 0) data = TakePolycurve(reader, word, false).data;
    data.areas = kPolygonShapes.Includes(word);
    return data;
}

GeometryView ViewOf(IGeometry& geometry) {
    if (PolyBase* const own = OwnPolycurve(&geometry)) return GeometryView(WithoutGaps(*own).View());
    if (PathBase* const own = OwnPath(&geometry)) return ViewWithoutGaps(*own);
    if (const auto path = Query<IPath>(&geometry)) return GeometryView(DataOf(*path));
    if (const auto segment = Query<ISegment>(&geometry)) return GeometryView(DataOf(*segment));
    if (const auto envelope = Query<IEnvelope>(&geometry)) return GeometryView(DataOf(*envelope));
    const bool isPolycurve = Query<IPolycurve>(&geometry) != nullptr;
    const auto shape = isPolycurve ? Query<IZEPHShape3>(&geometry) : nullptr;
    if (!shape) throw FailedCall{PostOperatorError(IGeometry::Id, kWrongGeometryKind)};
    return GeometryView(DataOf(*shape));
}

}  // namespace ZEPH

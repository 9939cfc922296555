// Geometries to JSON.

#include "geometry/bag/GeometryBag.h"
#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "serialize/json/GeometryJson.h"
#include "serialize/json/MultiPatchJson.h"
#include "serialize/json/PolycurveJson.h"
#include "serialize/json/ReferenceJson.h"
#include "serialize/json/VertexJson.h"

namespace ZEPH {

// A geometry without the interface is aware of nothing, and gives 0.
uint32_t AwarenessOf(IGeometry& geometry) {
    uint32_t awareness = 0;
    if (const auto aware = Query<IAttributeAwareness>(&geometry)) Check(aware->GetAttributeAwareness(&awareness));
    return awareness;
}

// Written is what the geometry has and the settings want: with withM off, one aware of both keeps
// kVertexZ alone.
static uint32_t WrittenAttributes(IGeometry& geometry, const JsonSettings& settings) {
    return AwarenessOf(geometry) & (kVertexZ * settings.withZ | kVertexM * settings.withM);
}

// Writes no member at all when there is no reference, rather than a null.
static void WriteReferenceOf(JsonWriter& writer, IGeometry& geometry, const JsonSettings& settings,
                             bool skipsReference) {
    const auto reference = skipsReference ? nullptr : SpatialReferenceOf(geometry);
    if (reference) WriteReference(writer, "spatialReference", *reference, settings.withPrecision);
}

static void WritePoint(JsonWriter& writer, IGeometry& geometry, const JsonSettings& settings, uint32_t attributes) {
    const auto point = RequiredInterface<IPoint>(&geometry);
    WKSPoint position = PositionOf(point.Get());
    // A point has none before it to count from, so it is only put on the grid and written whole.
    if (settings.encodesSteps) position = StepEncoder(settings).OnGrid(position);
    const VertexAttributeRecord values = AttributesOf(point.Get());
    writer.WriteDoublePrecise("x", position.x, settings.precision);
    writer.WriteDoublePrecise("y", position.y, settings.precision);
    // Heights and measures are not cut to the precision, which holds for x and y.
    if (attributes & kVertexZ) writer.WriteDouble("z", values.z);
    if (attributes & kVertexM) writer.WriteDouble("m", values.m);
}

static void WriteMultipoint(JsonWriter& writer, IGeometry& geometry, const JsonSettings& settings,
                            uint32_t attributes) {
    auto* const own = Own<Multipoint>(&geometry);
    // The library's own multipoint gives its vertices directly; one of another class is asked
    // through IPointCollection.
    const VertexArrays vertices =
        own ? own->Points().Vertices() : VerticesOf(PointsOf(*RequiredInterface<IPointCollection>(&geometry)));
    WriteAwareness(writer, attributes);
    Begun(writer.StartArray("points"));
    // One encoder for the whole array, since Next goes from vertex to vertex. It has to be called
    // once for each, in order.
    StepEncoder steps(settings);
    for (size_t i = 0; i < vertices.Count(); ++i) {
        const WKSPoint position = settings.encodesSteps ? steps.Next(vertices.Position(i)) : vertices.Position(i);
        WriteVertex(writer, settings, position, vertices.Z(i), vertices.M(i), attributes);
    }
    writer.EndArray();
}

// The sides are not put on the grid, even when other geometries are written in steps; MakeEnvelope
// does not map them back either.
static void WriteEnvelope(JsonWriter& writer, IGeometry& geometry, const JsonSettings& settings, uint32_t attributes) {
    const auto envelope = RequiredInterface<IEnvelope>(&geometry);
    const WKSEnvelope sides = RectOf(envelope.Get());
    const EnvelopeAttributeBlock ranges = RangesOf(envelope.Get());
    writer.WriteDoublePrecise("xmin", sides.xMin, settings.precision);
    writer.WriteDoublePrecise("ymin", sides.yMin, settings.precision);
    writer.WriteDoublePrecise("xmax", sides.xMax, settings.precision);
    writer.WriteDoublePrecise("ymax", sides.yMax, settings.precision);
    if (attributes & kVertexZ) {
        writer.WriteDouble("zmin", ranges.low.z);
        writer.WriteDouble("zmax", ranges.high.z);
    }
    if (attributes & kVertexM) {
        writer.WriteDouble("mmin", ranges.low.m);
        writer.WriteDouble("mmax", ranges.high.m);
    }
}

static void WritePolycurve(JsonWriter& writer, IGeometry& geometry, const JsonSettings& settings, uint32_t attributes) {
    WriteAwareness(writer, attributes);
    WriteParts(writer, ViewOf(geometry), attributes, settings);
}

// What lies in a bag has the bag's spatial reference. Without one, all bring their own.
static void WriteBag(JsonWriter& writer, IGeometry& geometry, const JsonSettings& settings, uint32_t attributes,
                     bool skipsReference) {
    // Changes the copy that goes to the members. WriteGeometry still writes the bag's own
    // reference after them, by what its caller said.
    skipsReference |= SpatialReferenceOf(geometry) != nullptr;
    const auto bag = RequiredInterface<IGeometryCollection>(&geometry);
    const auto* const own = Own<GeometryBag>(&geometry);
    int32_t count = 0;
    Check(bag->GeometryCount(&count));
    WriteAwareness(writer, attributes);
    Begun(writer.StartArray("geometries"));
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IGeometry> member;
        Check(bag->GetGeometry(i, member.Receive()));
        // The member's own reference is not written when the bag has one, so its coordinates have
        // to be in the bag's.
        if (own) member = own->InReference(member);
        // An element of an array has no name. A bag in a bag comes back here.
        WriteGeometry(writer, {}, *member, settings, skipsReference);
    }
    writer.EndArray();
}

void WriteGeometry(JsonWriter& writer, std::string_view name, IGeometry& geometry, const JsonSettings& settings,
                   bool skipsReference) {
    // Does the same around all types but multipatches: opens the object, lets the content be
    // written, adds the reference and closes. Should something throw in between, the text stays
    // unfinished, and the caller has to take it back, as WriteNamed of the converter does.
    const auto write = [&](auto&& writeContent) {
        Begun(writer.StartObject(name));
        writeContent(writer, geometry, settings, WrittenAttributes(geometry, settings));
        WriteReferenceOf(writer, geometry, settings, skipsReference);
        writer.EndObject();
    };
    switch (GeometryTypeOf(geometry)) {
        case GeometryTypeCode::Point: return write(WritePoint);
        case GeometryTypeCode::Multipoint: return write(WriteMultipoint);
        case GeometryTypeCode::Polyline:
        case GeometryTypeCode::Polygon: return write(WritePolycurve);
        case GeometryTypeCode::Envelope: return write(WriteEnvelope);
        case GeometryTypeCode::GeometryBag:
            // WriteBag needs one argument more than the others, as it passes the caller's wish on
            // to the members.
            return write([&](auto&&... written) { WriteBag(written..., skipsReference); });
        // Not inside write, since this one takes the name and the reference itself and would get a
        // second object around it.
        case GeometryTypeCode::MultiPatch: return WriteMultiPatch(writer, name, geometry, settings, skipsReference);
        default:
            throw FailedCall{PostError(kJsonConverter, IJSONSerializer::Id, E_INVALIDARG,
                                       u"Paths, rings, segments and the like have no JSON form of their own.")};
    }
}

}  // namespace ZEPH

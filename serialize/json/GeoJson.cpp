/*
 * Converts single geometries to GeoJSON and back. For writing, WriteGeoJson opens the object and
 * passes the geometry by its type to a method of GeoJsonWriter, which drops empty vertices and
 * turns rings the way GeoJSON wants them. For reading, ReadGeoJson first gathers type, coordinates
 * and crs in whatever order they come, and MakeGeometry builds the object after the type has been
 * matched with the nesting. Coordinates are kept flat meanwhile, as one list of vertices with the
 * starts of parts and polygons. Errors leave as exceptions.
 */
#include "serialize/json/GeoJson.h"

#include <charconv>
#include <optional>

#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/base/Rings.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "platform/base/Text.h"
#include "serialize/RingWalk.h"
#include "serialize/json/GeometryJson.h"
#include "spatialref/components/Described.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "zeph/JsonConverter.h"

namespace ZEPH {

// The reference that GeoJSON means when it has no "crs". The writer leaves out the member for this
// code and the reader fills it in, so both sides have to agree on it.
static constexpr int32_t kWgs84 = 4326;
static constexpr Failure kCurvesRefused{E_NOTIMPL, 528};

// Spatial references

static constexpr std::string_view kRegistryName = "urn:ogc:def:crs:EPSG::";

// A positive code becomes a name such as "urn:ogc:def:crs:EPSG::25832"; without one the exported
// text of the reference stands in. The text is settled before the object is started, so a
// reference that has neither fails without leaving half a member behind.
void WriteCrs(JsonWriter& writer, std::string_view name, ISpatialReference& reference) {
    int32_t code = -1;
    const bool hasCode = Succeeded(reference.GetFactoryCode(&code)) && code > 0;
    const std::string text = hasCode ? std::string(kRegistryName) + std::to_string(code) : ExportedText(&reference);
    if (text.empty()) throw FailedCall{E_FAIL};
    Begun(writer.StartObject(name));
    writer.WriteString("type", "name");
    Begun(writer.StartObject("properties"));
    writer.WriteString("name", text);
    writer.EndObject();
    writer.EndObject();
}

static ComPtr<ISpatialReference> ReferenceOfCode(int32_t code) {
    ComPtr<ISpatialReference> reference;
    Check(SpatialReferenceEnvironment::OfThread().CreateSpatialReference(code, reference.Receive()));
    return reference;
}

// "EPSG:25832", "urn:ogc:def:crs:EPSG::25832", "http://www.opengis.net/def/crs/EPSG/0/25832", the same with "CRS84" at
// their ends, or WKT.
static ComPtr<ISpatialReference> ReferenceNamed(std::string_view name) {
    // Without a colon or slash, sign is npos and sign + 1 wraps to 0, so last is the whole name. A
    // bare "CRS84" is therefore recognized too, but a bare number is not taken for a code.
    const size_t sign = name.find_last_of(":/");
    const std::string_view last = name.substr(sign + 1);
    if (last == "CRS84") return ReferenceOfCode(kWgs84);
    int32_t code = 0;
    // The digits must reach the end of the name: "EPSG:25832x" stops at the x and goes on as text.
    // A name that ends in the sign has nothing left to parse and passes this test, and so does a
    // number too large for int32_t; in both cases code stays 0, and the check for a positive code
    // sends them on as text.
    const bool endsWithCode = sign != name.npos && std::from_chars(last.begin(), last.end(), code).ptr == last.end();
    if (endsWithCode && code > 0) return ReferenceOfCode(code);
    ComPtr<ISpatialReference> reference;
    Check(SpatialReferenceEnvironment::OfThread().CreateSpatialReferenceFromText(ToUtf16(name).c_str(),
                                                                                 reference.Receive()));
    return reference;
}

[[noreturn]] static void ThrowNamelessCrs() {
    throw FailedCall{PostError(kJsonConverter, IGeoJSONConverterGeometry::Id, E_NOTIMPL,
                               u"The \"crs\" does not name its coordinate system.")};
}

// By name, or in an even older form {"type":"EPSG","properties":{"code":25832}}. Links are not followed.
static ComPtr<ISpatialReference> ReadReferenceProperties(JsonSource& source) {
    ComPtr<ISpatialReference> reference;
    // If both members are there, the later one wins. An object with neither, such as the
    // properties of a link, ends in the error below.
    source.ReadObject([&](std::string_view name) {
        if (name == "name") reference = ReferenceNamed(source.ReadString());
        else if (name == "code") reference = ReferenceOfCode(source.ReadInteger());
        else source.SkipValue();
    });
    if (!reference) ThrowNamelessCrs();
    return reference;
}

// Takes the crs object itself, or an object that carries one in a "crs" member, such as a geometry
// or a collection. A JSON null yields a null reference.
ComPtr<ISpatialReference> ReadCrs(JsonSource& source) {
    if (source.SkipNull()) return nullptr;
    ComPtr<ISpatialReference> reference;
    // hasCrs tells a "crs" that is null from one that is absent, as both leave reference null.
    bool isGeometry = false, hasCrs = false;
    source.ReadObject([&](std::string_view name) {
        if (name == "crs") {
            reference = ReadCrs(source);
            // Set even if the nested call returned null, so that an explicit null is not replaced
            // by the default at the end.
            hasCrs = true;
        } else if (name == "properties" && !isGeometry) {
            reference = ReadReferenceProperties(source);
        } else {
            // Once "coordinates" has been seen the object is a geometry, and a later "properties"
            // is some foreign member and not the description of a reference.
            isGeometry = isGeometry || name == "coordinates";
            source.SkipValue();
        }
    });
    // {"type":"Point","coordinates":[1,2]} yields 4326, the same with "crs":null yields null, and
    // an object without coordinates yields what its own members named, or null.
    return isGeometry && !hasCrs ? ReferenceOfCode(kWgs84) : reference;
}

// Writing

namespace {

// Writes the "type" and "coordinates" members into an object that the caller has started and will
// end. It keeps a reference to the JsonWriter and must not outlive it.
class GeoJsonWriter {
public:
    GeoJsonWriter(JsonWriter& writer, int32_t precision, bool withZ)
        : writer_(writer), precision_(precision), withZ_(withZ) {}

    // A point that has no height tells none: there is no null among coordinates.
    void WritePosition(const WKSPoint& position, double z = kNoValue) {
        Begun(writer_.StartArray());
        WriteNumbers(position, z);
        writer_.EndArray();
    }

    void WritePoint(IPoint& point) {
        const WKSPointZ position = PositionZOf(&point);
        writer_.WriteString("type", "Point");
        Begun(writer_.StartArray("coordinates"));
        // An empty point leaves "coordinates":[], which the reader accepts as a point without a
        // position.
        if (HasValue(position.x)) WriteNumbers({position.x, position.y}, position.z);
        writer_.EndArray();
    }

    void WriteMultipoint(IPointCollection& points) {
        auto* const own = Own<Multipoint>(&points);
        // A multipoint of this library gives its vertex arrays directly; another implementation of
        // the interface is read point by point into the same form.
        const VertexArrays vertices = own ? own->Points().Vertices() : VerticesOf(PointsOf(points));
        writer_.WriteString("type", "MultiPoint");
        Begun(writer_.StartArray("coordinates"));
        for (size_t i = 0; i < vertices.Count(); ++i) {
            // Empty points are dropped, so the array may hold fewer positions than the collection
            // has points.
            if (HasValue(vertices.Position(i).x)) WritePosition(vertices.Position(i), vertices.Z(i));
        }
        writer_.EndArray();
    }

    // As a polygon; its heights and measures have no place there.
    void WriteEnvelope(IEnvelope& envelope) {
        const WKSEnvelope sides = RectOf(&envelope);
        writer_.WriteString("type", "Polygon");
        Begun(writer_.StartArray("coordinates"));
        // An empty envelope gives a polygon without rings. Otherwise the ring runs
        // counter-clockwise from the lower left and repeats its first corner: for 0 1, 10 11 it is
        // [0,1], [10,1], [10,11], [0,11], [0,1].
        if (!IsEmpty(sides)) {
            Begun(writer_.StartArray());
            WritePosition({sides.xMin, sides.yMin});
            WritePosition({sides.xMax, sides.yMin});
            WritePosition({sides.xMax, sides.yMax});
            WritePosition({sides.xMin, sides.yMax});
            WritePosition({sides.xMin, sides.yMin});
            writer_.EndArray();
        }
        writer_.EndArray();
    }

    void WritePolyline(const PolycurveView& view) {
        std::vector<size_t> paths;  // those without vertices are no lines there
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (!view.Part(part).empty()) paths.push_back(part);
        }
        // No path at all counts as the multiple form, which gives a MultiLineString with an empty
        // array.
        const bool isSingle = paths.size() == 1;
        writer_.WriteString("type", isSingle ? "LineString" : "MultiLineString");
        // The array of the single path is itself "coordinates". With several paths each one is a
        // nameless array within it.
        if (isSingle) return WritePath("coordinates", view, paths[0]);
        Begun(writer_.StartArray("coordinates"));
        for (const size_t path : paths) WritePath({}, view, path);
        writer_.EndArray();
    }

    void WritePolygon(const PolycurveView& view) {
        const std::vector<WalkedRing> rings = RingsInOrder(view);
        // Zero exterior rings count as single too, so an empty polygon becomes a Polygon with an
        // empty array.
        const bool isSingle = std::ranges::count_if(rings, &WalkedRing::isExterior) <= 1;
        writer_.WriteString("type", isSingle ? "Polygon" : "MultiPolygon");
        Begun(writer_.StartArray("coordinates"));
        for (size_t i = 0; i < rings.size(); ++i) {
            // Relies on each exterior ring coming right before its holes. An exterior opens the
            // array of a new polygon and closes that of the one before, and the last is closed
            // after the loop: exterior, hole, exterior becomes [[exterior, hole], [exterior]].
            if (rings[i].isExterior && !isSingle) {
                if (i > 0) writer_.EndArray();
                Begun(writer_.StartArray());
            }
            // Reversed are clockwise exteriors and counter-clockwise holes, where both flags are
            // equal. A hole that already runs clockwise has false and true and stays as it is.
            WriteRing(view, rings[i].part, rings[i].isClockwise == rings[i].isExterior);
        }
        if (!isSingle) writer_.EndArray();
        writer_.EndArray();
    }

private:
    void WriteVertexAt(const PolycurveView& view, size_t i) {
        if (!IsEmpty(view.points[i])) WritePosition(view.points[i], view.PointZ(i).z);
    }
    void WritePath(std::string_view name, const PolycurveView& view, size_t part) {
        Begun(writer_.StartArray(name));
        for (size_t i = view.PartStart(part); i < view.PartEnd(part); ++i) WriteVertexAt(view, i);
        writer_.EndArray();
    }
    // There, exterior rings run counter-clockwise.
    void WriteRing(const PolycurveView& view, size_t part, bool isReversed) {
        if (!isReversed) return WritePath({}, view, part);
        Begun(writer_.StartArray());
        // The index is compared before it is lowered, so a part from 4 to 7 visits 6, 5, 4, and a
        // part that starts at 0 ends without the unsigned index wrapping inside the loop.
        for (size_t i = view.PartEnd(part); i-- > view.PartStart(part);) WriteVertexAt(view, i);
        writer_.EndArray();
    }

    void WriteNumbers(const WKSPoint& position, double z) {
        writer_.WriteDoubleValuePrecise(position.x, precision_);
        writer_.WriteDoubleValuePrecise(position.y, precision_);
        // The precision applies to x and y and not to the height. Positions of one geometry may
        // differ in length, because a vertex without a height gets two numbers.
        if (withZ_ && HasValue(z)) writer_.WriteDoubleValue(z);
    }

    JsonWriter& writer_;
    const int32_t precision_;
    const bool withZ_;
};

}  // namespace

void WriteGeoJson(JsonWriter& writer, std::string_view name, IGeometry& geometry, int32_t precision) {
    const GeometryTypeCode type = GeometryTypeOf(geometry);
    const auto reference = SpatialReferenceOf(geometry);
    int32_t code = 0;
    // Without a factory code, code is 0. That differs from 4326, so the reference is still written
    // below, by its exported text.
    if (reference && Failed(reference->GetFactoryCode(&code))) code = 0;

    // Before anything is written, so that the caller can densify them and go on.
    const bool isPolycurve = type == GeometryTypeCode::Polyline || type == GeometryTypeCode::Polygon;
    if (isPolycurve && ViewOf(geometry).HasCurves()) {
        throw FailedCall{PostOperatorError(IGeoJSONConverterGeometry::Id, kCurvesRefused)};
    }

    GeoJsonWriter content(writer, precision, AwarenessOf(geometry) & kVertexZ);
    Begun(writer.StartObject(name));
    switch (type) {
        case GeometryTypeCode::Point: content.WritePoint(*RequiredInterface<IPoint>(&geometry)); break;
        case GeometryTypeCode::Multipoint:
            content.WriteMultipoint(*RequiredInterface<IPointCollection>(&geometry));
            break;
        case GeometryTypeCode::Envelope: content.WriteEnvelope(*RequiredInterface<IEnvelope>(&geometry)); break;
        case GeometryTypeCode::Polyline: content.WritePolyline(ViewOf(geometry)); break;
        // The view is made and used within one statement, so that what WithSortedRings returns
        // lives until WritePolygon is done.
        case GeometryTypeCode::Polygon: content.WritePolygon(ViewOf(*WithSortedRings(geometry))); break;
        default:
            throw FailedCall{PostError(kJsonConverter, IGeoJSONConverterGeometry::Id, E_NOTIMPL,
                                       u"GeoJSON is written of points, multipoints, polylines, polygons and envelopes, "
                                       u"one by one.")};
    }
    // A geometry without a reference gets no "crs" either, and ReadGeoJson will then give it 4326.
    if (reference && code != kWgs84) WriteCrs(writer, "crs", *reference);
    writer.EndObject();
}

// Reading

namespace {

// The positions of a "coordinates" member, which may come before the type that tells what they are.
struct Coordinates {
    int levels = 0;                     // of arrays within one another: 1 for a single position
    PolycurveData parts;                // with heights once a position has one
    std::vector<size_t> polygonStarts;  // the first ring of each

    void Read(JsonSource& source) { levels = ReadLevel(source); }

    [[noreturn]] static void ThrowWronglyNested() {
        ThrowSyntaxError(u"the arrays in \"coordinates\" are not nested as the type has it");
    }

private:
    // Returns the depth of the array just read: 0 if it holds no numbers, 1 for a position, and
    // one more than its deepest element otherwise. [[0,0],[1,2]] gives 2 and records one part; a
    // Polygon gives 3, a MultiPolygon 4.
    int ReadLevel(JsonSource& source) {
        if (!source.Reader().IsArrayOfArrays()) return ReadPosition(source);
        // Noted before the elements are read, because they append to the same lists; afterwards
        // these are the indexes at which this array began.
        const size_t firstPart = parts.partStarts.size(), firstPoint = parts.points.size();
        int inner = 0;
        source.ReadArray([&] {
            const int level = ReadLevel(source);
            // Siblings must have the same depth, except that empty ones, with level 0, fit
            // anywhere. An empty part gets no entry in partStarts, so the parts recorded here have
            // at least one vertex.
            if (inner != 0 && level != 0 && level != inner) ThrowWronglyNested();
            inner = std::max(inner, level);
        });
        if (inner == 1) parts.partStarts.push_back(static_cast<int32_t>(firstPoint));
        if (inner == 2) polygonStarts.push_back(firstPart);
        if (inner > 3) ThrowWronglyNested();
        return inner == 0 ? 0 : inner + 1;
    }

    // An array without numbers may stand on any level: it is an empty geometry or part.
    int ReadPosition(JsonSource& source) {
        double numbers[4];
        size_t count = 0;
        source.Require(source.Reader().ReadNumbers(numbers, count));
        if (count == 0) return 0;
        if (count == 1 || !HasValue(numbers[0]) || !HasValue(numbers[1])) {
            ThrowSyntaxError(u"a position needs two numbers");
        }
        // Heights are switched on by the first position that has one. After [0,0,5] a position
        // [1,2] is kept with kNoValue as its height. A fourth number is read but not kept.
        if (count > 2 && !parts.attributes) parts.PutAttributes(kVertexZ);
        parts.Add({numbers[0], numbers[1]}, {.z = count > 2 ? numbers[2] : kNoValue});
        return 1;
    }
};

// The nesting alone does not tell the type, since MultiPoint and LineString both have 2 levels.
// The single and the multiple form lead to the same geometry type here.
constexpr struct {
    std::string_view name;
    GeometryTypeCode type;
    int levels;
} kTypes[] = {
    {"Point", GeometryTypeCode::Point, 1},         {"MultiPoint", GeometryTypeCode::Multipoint, 2},
    {"LineString", GeometryTypeCode::Polyline, 2}, {"MultiLineString", GeometryTypeCode::Polyline, 3},
    {"Polygon", GeometryTypeCode::Polygon, 3},     {"MultiPolygon", GeometryTypeCode::Polygon, 4},
};

}  // namespace

// Open rings are closed, and parts that are too short repeat their last vertex.
static void CompleteParts(PolycurveData& parts) {
    const PolycurveView view = parts.View();
    // A closed ring needs its first vertex, another one and the first again; a line needs two
    // ends.
    const size_t fewest = parts.areas ? 3 : 2;
    bool areWhole = !parts.areas || AllPartsClosed(view);
    for (size_t part = 0; part < view.PartCount(); ++part) areWhole = areWhole && view.Part(part).size() >= fewest;
    // The usual input is complete already and keeps its arrays without a copy.
    if (areWhole) return;
    PolycurveData whole{.attributes = parts.attributes, .areas = parts.areas};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        // Parts are carried over one at a time and in order, so their indexes do not change and
        // polygonStarts still fits for OrientRings.
        whole.AppendParts(view, part, part + 1);
        if (parts.areas) whole.ClosePart();
        // Closing comes first, as it may supply a missing vertex. The line [[1,2]] becomes 1 2, 1
        // 2.
        while (whole.View().Part(part).size() < fewest) {
            const size_t last = whole.points.size() - 1;
            // The point is copied before the call, because Add extends the very array it comes
            // from.
            whole.Add(WKSPoint(whole.points[last]), whole.View().AttributesAt(last));
        }
    }
    parts = std::move(whole);
}

// Here exterior rings run clockwise, and there the other way, or whichever way older programs left them.
static void OrientRings(Coordinates& coordinates) {
    PolycurveData& rings = coordinates.parts;
    // polygonStarts rises, so one iterator can follow the loop and moves on only when its ring is
    // met. With starts 0 and 2 and four parts, rings 0 and 2 are exteriors, 1 and 3 holes.
    auto polygon = coordinates.polygonStarts.begin();
    for (size_t part = 0; part < rings.partStarts.size(); ++part) {
        const bool isExterior = polygon != coordinates.polygonStarts.end() && *polygon == part;
        polygon += isExterior;
        const PolycurveView view = rings.View();
        const size_t start = view.PartStart(part), end = view.PartEnd(part);
        // A positive area means clockwise. The role comes from the place in the array and not from
        // the direction, so input of either direction ends up the same. Area 0 counts as not
        // clockwise, so such an exterior is reversed and such a hole is left.
        if ((RingArea(view.Part(part)) > 0) == isExterior) continue;
        // Points and heights must turn together, or heights would move to other vertices. The
        // column of heights is empty if no position had one. A closed ring stays closed, since its
        // two ends merely change places.
        const auto reverse = [&](auto& column) {
            if (!column.empty()) std::reverse(column.begin() + start, column.begin() + end);
        };
        reverse(rings.points);
        reverse(rings.zs);
    }
}

// Coordinates come by value, so that their arrays can be moved into the new geometry and not
// copied.
static ComPtr<IGeometry> MakeGeometry(GeometryTypeCode type, Coordinates coordinates, ISpatialReference* reference) {
    PolycurveData& parts = coordinates.parts;
    const uint32_t awareness = parts.attributes;
    if (type == GeometryTypeCode::Point) {
        const bool isEmpty = parts.points.empty();
        VertexAttributeRecord values{.presence = static_cast<uint8_t>(awareness)};
        // Heights are switched on just before a position is added, so if awareness is set there is
        // an element 0.
        if (awareness) values.z = parts.zs[0];
        return Query<IGeometry>(Create<Point>(isEmpty ? kEmptyPoint : parts.points[0], values, reference));
    }
    if (type == GeometryTypeCode::Multipoint) {
        VertexArrays vertices(std::move(parts.points));
        vertices.zs = std::move(parts.zs);
        const auto multipoint = Create<Multipoint>();
        Check(multipoint->PutSpatialReference(reference));
        multipoint->Points().PutAwareness(awareness);
        multipoint->Points().Assign(std::move(vertices));
        return Query<IGeometry>(multipoint);
    }
    // Must be set before CompleteParts, which takes from it whether to close the parts and how
    // many vertices they need.
    parts.areas = type == GeometryTypeCode::Polygon;
    CompleteParts(parts);
    if (parts.areas) OrientRings(coordinates);
    return ComPtr<IGeometry>(NewPolycurve(std::move(parts), reference)->This());
}

ComPtr<IGeometry> ReadGeoJson(JsonSource& source, GeometryTypeCode type) {
    std::string typeName;
    // Left unset if the member is missing, which is an error; an empty array sets it and gives an
    // empty geometry.
    std::optional<Coordinates> coordinates;
    // Has three states: unset means no "crs" and leads to 4326, a null pointer means "crs":null
    // and stays null, and anything else is the reference that was named.
    std::optional<ComPtr<ISpatialReference>> reference;
    source.ReadObject([&](std::string_view name) {
        if (name == "type") {
            typeName = source.ReadString();
        } else if (name == "coordinates") {
            coordinates.emplace().Read(source);
        } else if (name == "crs") {
            // Asked before ReadCrs consumes the value. Afterwards a null and an object that names
            // nothing would look alike, and only the latter is an error.
            const bool isNone = source.Reader().IsNull();
            reference = ReadCrs(source);
            if (!isNone && !*reference) ThrowNamelessCrs();
        } else {
            source.SkipValue();
        }
    });
    // Checked after the whole object has been read, because "type" may come last.
    for (const auto& known : kTypes) {
        if (known.name != typeName) continue;
        const bool isWanted = type == kAnyGeometryType || type == known.type;
        if (!isWanted) ThrowSyntaxError(u"a " + ToUtf16(typeName) + u" is not what was asked for");
        if (!coordinates) ThrowSyntaxError(u"there are no \"coordinates\"");
        const bool isEmpty = coordinates->parts.points.empty();
        // An empty geometry is let through whatever its depth: a Polygon with [] has level 0 and
        // not 3.
        if (coordinates->levels != known.levels && !isEmpty) Coordinates::ThrowWronglyNested();
        if (!reference) reference = ReferenceOfCode(kWgs84);
        return MakeGeometry(known.type, std::move(*coordinates), reference->Get());
    }
    // Reached if no known name matched. Besides a missing type that means names such as "Feature"
    // or "GeometryCollection", which are not single geometries.
    if (typeName.empty()) ThrowSyntaxError(u"there is no \"type\"");
    // The name comes from the input and may be of any length, so the message quotes a shortened
    // form.
    const std::u16string text = u"A \"" + ToUtf16(Cut(typeName, 40)) + u"\" is not a single geometry of GeoJSON.";
    throw FailedCall{PostError(kJsonConverter, IJSONDeserializer::Id, GEOMETRY_E_JSON_SYNTAX, text.c_str())};
}

}  // namespace ZEPH

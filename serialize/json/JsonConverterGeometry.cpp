/*
 * Carries geometries, spatial references, transformations and units between COM callers and the
 * JSON functions. A stream goes through WriteNamed or GiveRead. A JSON object is made from text or
 * turned back into it, so that the same functions serve both forms. These helpers turn thrown
 * failures into results. The calls share settings_: InitWriter and InitReader fill it from options
 * and keep the stream for WriteObject and ReadObject, while the other methods are handed a stream
 * or an object and use the same settings.
 */
#include "serialize/json/JsonConverterGeometry.h"

#include <algorithm>
#include <optional>

#include "geometry/base/GeometryObject.h"
#include "platform/base/Text.h"
#include "platform/com/Holders.h"
#include "runtime/ClassTable.h"
#include "serialize/json/GeoJson.h"
#include "serialize/json/GeometryJson.h"
#include "serialize/json/ReferenceJson.h"
#include "serialize/json/TransformationJson.h"
#include "spatialref/datum/CompositeGeoTransformation.h"
#include "zeph/MultiPatches.h"
#include "zeph/Collections.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

const ClassRow kJSONConverterGeometryClass = RowOf<JSONConverterGeometry>();

JSONConverterGeometry::JSONConverterGeometry() = default;
JSONConverterGeometry::~JSONConverterGeometry() = default;

// Between interfaces and functions

// Lets `write(writer, name)` write to the caller's writer. Of what fails nothing stays there, so that the caller can go
// on with something else.
template <class Write>
static HRESULT WriteNamed(IJSONWriter* writer, const char16_t* name, Write&& write) {
    // The outer boundary catches a writer that cannot be used, the inner one what goes wrong while
    // writing. There have to be two, since a mark can only be taken from a usable writer, and
    // going back has to happen after the failure has become a result.
    return AtBoundary([&] {
        JsonWriter& plain = WriterOf(writer);
        const JsonWriter::Mark before = plain.Here();
        const HRESULT result = AtBoundary([&] {
            const std::string text = ToUtf8(ViewOrEmpty(name));
            // A null name goes on as a view without data, which can still be told from the empty
            // name "". The view points into text, so write may not keep it.
            write(plain, name ? std::string_view(text) : std::string_view());
            return S_OK;
        });
        // Takes back all since the mark, the name and half-written levels too.
        if (Failed(result)) plain.GoBack(before);
        return result;
    });
}

// What `read(source)` answers goes to the caller.
template <class I, class Read>
static HRESULT GiveRead(IJSONReader* reader, I** out, Read&& read) {
    return GiveMade(out, [&] {
        JsonSource source = JsonSource::Of(reader);
        return read(source);
    });
}

// A null object and one of another class fail with different results. The functions below work on
// JsonObject itself, not through the interface.
static JsonObject& ObjectOf(IJSONObject* object) {
    if (!object) throw FailedCall{E_POINTER};
    JsonObject* const plain = PlainOf<JsonObject>(object);
    if (!plain) throw FailedCall{E_INVALIDARG};
    return *plain;
}

// Objects are the same text as everywhere else.
template <class Write>
static JsonObject ObjectFrom(Write&& write) {
    // Writes the text and reads it again, instead of building members one by one, so an object
    // cannot drift from what a stream gets.
    JsonWriter writer;
    write(writer, std::string_view());
    JsonReader reader{std::string(writer.Text())};
    JsonObject object;
    if (!object.Read(reader)) throw FailedCall{E_UNEXPECTED};
    return object;
}
template <class Write>
static HRESULT WriteToObject(IJSONObject* object, Write&& write) {
    return AtBoundary([&] {
        // Looks at the target first, so that a wrong one fails before anything is written.
        JsonObject& target = ObjectOf(object);
        // Replaces all members that the object had. ObjectFrom has finished by then, so a failure
        // in it leaves the object as it was.
        target = ObjectFrom(write);
        return S_OK;
    });
}
template <class Read>
static auto ReadFromObject(const JsonObject& object, Read&& read) {
    // Back to text and through the same reading functions. The source uses the reader and both end
    // here, so what read returns may not refer to them.
    JsonWriter writer;
    if (!object.Write(writer)) throw FailedCall{E_UNEXPECTED};  // nested too deeply
    JsonReader reader{std::string(writer.Text())};
    JsonSource source(reader);
    return read(source);
}
template <class I, class Read>
static HRESULT GiveReadFromObject(IJSONObject* object, I** out, Read&& read) {
    return GiveMade(out, [&] { return ReadFromObject(ObjectOf(object), read); });
}

static DefaultAwareness AwarenessFrom(VARIANT_BOOL hasZ, VARIANT_BOOL hasM) {
    // Anything but VARIANT_FALSE counts as true, so a caller's 1 does as well as VARIANT_TRUE,
    // which is -1.
    return {hasZ != VARIANT_FALSE, hasM != VARIANT_FALSE};
}

// A single transformation or a list. Whatever fails has one result, and words of its own.
static ComPtr<IGeoTransformation> ReadGeographic(JsonSource& source) {
    try {
        // What can be read but is not geographic gives null here and goes on to the words below,
        // which are thrown outside the try so that the catch does not take them.
        if (auto transformation = Query<IGeoTransformation>(ReadTransformation(source))) return transformation;
    } catch (const FailedCall&) { throw FailedCall{GEOMETRY_E_JSON_SYNTAX}; }
    ThrowSyntaxError(u"it is no geographic transformation");
}

// Options. One that is absent, or of a type that cannot be converted, leaves the value as it is.

static bool GetOption(IOptionSet* options, const char16_t* name, VariantType type, VARIANT& value) {
    // The value is converted in place, so the text "3" does for a number. The caller's holder
    // frees it, whether the conversion succeeded or not.
    return options && Succeeded(options->GetProperty(name, &value)) &&
           Succeeded(VariantChangeType(&value, &value, 0, type));
}

static void TakeOption(IOptionSet* options, const char16_t* name, bool& value) {
    VariantHolder option;
    if (GetOption(options, name, VT_BOOL, option)) value = option.boolVal != VARIANT_FALSE;
}

static void TakeOption(IOptionSet* options, const char16_t* name, int32_t& value) {
    VariantHolder option;
    if (GetOption(options, name, VT_I4, option)) value = option.lVal;
}

static void TakeOption(IOptionSet* options, const char16_t* name, std::string& value) {
    VariantHolder option;
    // A null string is an empty one, and does replace the value.
    if (GetOption(options, name, VT_BSTR, option)) value = ToUtf8(ViewOrEmpty(option.bstrVal));
}

static bool TakeGrid(IOptionSet* options, Affine2& grid) {
    VariantHolder option;
    // Without a usable transformation the grid stays as it was, and the answer tells InitReader
    // not to map back.
    if (!GetOption(options, u"deltaTransformation2D", VT_UNKNOWN, option)) return false;
    const auto transformation = Query<IAffineTransformation2D3>(option.punkVal);
    double c[6];
    if (!transformation || Failed(transformation->QueryCoefficients(TransformDirection::Forward, c))) return false;
    // Seen as two rows of three, the coefficients go in by columns: c[0] and c[3], c[1] and c[4],
    // then c[2] and c[5].
    grid = {c[0], c[3], c[1], c[4], c[2], c[5]};
    return true;
}

static DefaultAwareness AwarenessFrom(IOptionSet* options) {
    DefaultAwareness awareness;
    TakeOption(options, u"HasZs", awareness.z);
    TakeOption(options, u"HasMs", awareness.m);
    return awareness;
}

// The option of a single call goes before what InitWriter was told, and does not change it.
bool JSONConverterGeometry::SkipsReference(IOptionSet* options) const {
    bool skips = settings_.skipsReference;
    TakeOption(options, u"SkipSpatialRef", skips);
    return skips;
}

// IJSONSerializer

HRESULT JSONConverterGeometry::InitWriter(IJSONWriter* writer, IOptionSet* options) {
    return AtBoundary([&] {
        // Starts from the defaults, so nothing lingers from an earlier InitWriter or
        // PutGeometryPrecision. A local copy takes the options, and the settings in use change
        // only when all have been read.
        JsonWriteSettings settings;
        TakeOption(options, u"SkipSpatialRef", settings.skipsReference);
        TakeOption(options, u"returnGeometryZ", settings.withZ);
        TakeOption(options, u"returnGeometryM", settings.withM);
        TakeOption(options, u"writeCurves", settings.withCurves);
        TakeOption(options, u"GeometryPrecision", settings.precision);
        // The option says what to leave out and the setting what to keep. It is read as a number,
        // so anything but 0 strips the materials, and an absent one keeps them.
        int32_t stripsMaterials = 0;
        TakeOption(options, u"StripMaterials", stripsMaterials);
        settings.withMaterials = stripsMaterials == 0;
        TakeOption(options, u"ServerURL", settings.textureAddress);
        TakeOption(options, u"EncodingMaterialFolder", settings.textureFolder);
        TakeOption(options, u"writeSpatialRefParams", settings.withPrecision);
        TakeOption(options, u"writeDeltaEncoded104", settings.encodesSteps);
        Affine2 grid;
        // The answer does not matter here: without a transformation the steps are those of the
        // default grid.
        if (settings.encodesSteps) TakeGrid(options, grid);
        // Assigns the writing half alone, so what InitReader has set there stays.
        static_cast<JsonWriteSettings&>(settings_) = std::move(settings);
        // The grid is in neither half. InitWriter and InitReader share it, and the later call
        // decides it for both.
        settings_.grid = grid;
        writer_ = writer;
        return S_OK;
    });
}

HRESULT JSONConverterGeometry::GetWriter(IJSONWriter** writer) {
    // The copy adds a reference, and Detach hands it to the caller; the converter keeps its own.
    return Give(writer, ComPtr<IJSONWriter>(writer_).Detach());
}

HRESULT JSONConverterGeometry::WriteObject(IUnknown* object, IOptionSet* options) {
    const auto geometry = Query<IGeometry>(object);
    const auto reference = geometry ? nullptr : Query<ISpatialReference>(object);
    if (!geometry && !reference) return E_INVALIDARG;
    VariantHolder name;
    // Without "PropName" the value has no name, as fits an array or the top of a text.
    const bool hasName = GetOption(options, u"PropName", VT_BSTR, name);
    return WriteNamed(writer_.Get(), hasName ? name.bstrVal : nullptr, [&](JsonWriter& writer, std::string_view text) {
        if (geometry) ZEPH::WriteGeometry(writer, text, *geometry, settings_, SkipsReference(options));
        else WriteReference(writer, text, *reference, settings_.withPrecision);
    });
}

// IJSONDeserializer

HRESULT JSONConverterGeometry::InitReader(IJSONReader* reader, IOptionSet* options) {
    return AtBoundary([&] {
        // Taken before the check: a null reader fails, but also takes the place of the earlier
        // one, and the settings are back at their defaults by then.
        reader_ = reader;
        JsonReadSettings& settings = settings_;
        // Through the reference to its base, this resets the reading half and leaves the writing
        // settings alone.
        settings = {};
        settings_.grid = {};
        if (!reader) return E_POINTER;
        TakeOption(options, u"readDeltaEncoded104", settings.decodesSteps);
        // Steps can be decoded without a grid; the positions are then not mapped.
        if (settings.decodesSteps) settings.mapsBack = TakeGrid(options, settings_.grid);
        bool skipsTextures = false;
        TakeOption(options, u"SkipTextures", skipsTextures);
        settings.withTextures = !skipsTextures;
        TakeOption(options, u"DecodingMaterialFolder", settings.savedTextureFolder);
        TakeOption(options, u"DownloadTexturesFromURL", settings.downloadsTextures);
        return S_OK;
    });
}

HRESULT JSONConverterGeometry::GetReader(IJSONReader** reader) {
    return Give(reader, ComPtr<IJSONReader>(reader_).Detach());
}

// The interface asked for picks the type. IGeometry itself is not in the table, so a geometry of
// whatever type cannot be asked for here. What goes out is an IUnknown, which the caller has to
// query for that interface.
HRESULT JSONConverterGeometry::ReadObject(const GUID& interfaceId, IOptionSet* options, IUnknown** object) {
    static constexpr struct {
        GUID interfaceId;
        GeometryTypeCode type;
    } kTypes[] = {
        {IPoint::Id, GeometryTypeCode::Point},       {IMultipoint::Id, GeometryTypeCode::Multipoint},
        {IPolyline::Id, GeometryTypeCode::Polyline}, {IPolygon::Id, GeometryTypeCode::Polygon},
        {IEnvelope::Id, GeometryTypeCode::Envelope},
    };
    const auto give = [&](auto&& read) {
        return GiveRead(reader_.Get(), object, [&](JsonSource& source) { return Query<IUnknown>(read(source)); });
    };
    for (const auto& [id, type] : kTypes) {
        if (id != interfaceId) continue;
        return give([&, wanted = type](JsonSource& source) {
            return ZEPH::ReadGeometry(source, wanted, AwarenessFrom(options), settings_);
        });
    }
    if (interfaceId == ISpatialReference::Id) return give([](JsonSource& source) { return ReadReference(source); });
    if (interfaceId == IGeoTransformation::Id) return give(ReadGeographic);
    // The helpers are not reached with an unknown interface, so the out pointer is checked and
    // cleared here, as COM wants it null on failure.
    if (!object) return E_POINTER;
    *object = nullptr;
    return E_INVALIDARG;
}

// IJSONConverterGeometry2: writing

HRESULT JSONConverterGeometry::WriteSpatialReference(IJSONWriter* writer, const char16_t* name,
                                                     ISpatialReference* reference) {
    return WriteNamed(writer, name, [&](JsonWriter& plain, std::string_view text) {
        // A null reference writes nothing, not even the name, and still succeeds.
        if (reference) WriteReference(plain, text, *reference, settings_.withPrecision);
    });
}

HRESULT JSONConverterGeometry::WriteTransformations(IJSONWriter* writer, const char16_t* name, IUnknown* object) {
    return WriteNamed(writer, name, [&](JsonWriter& plain, std::string_view text) {
        // An object that is no transformation is passed over: nothing is written, and the call
        // succeeds.
        const auto transformation = Query<ITransformation>(object);
        if (transformation) WriteTransformation(plain, text, *transformation, settings_.withPrecision);
    });
}

HRESULT JSONConverterGeometry::WriteGeometry(IJSONWriter* writer, const char16_t* name, IGeometry* geometry,
                                             VARIANT_BOOL skipSpatialReference) {
    // Null is a failure here, unlike in the stream methods for references and units.
    if (!geometry) return E_POINTER;
    return WriteNamed(writer, name, [&](JsonWriter& plain, std::string_view text) {
        ZEPH::WriteGeometry(plain, text, *geometry, settings_, skipSpatialReference != VARIANT_FALSE);
    });
}

HRESULT JSONConverterGeometry::WriteUnit(IJSONWriter* writer, const char16_t* name, IUnit* unit) {
    return WriteNamed(writer, name, [&](JsonWriter& plain, std::string_view text) {
        if (unit) ZEPH::WriteUnit(plain, text, *unit);
    });
}

HRESULT JSONConverterGeometry::WriteSpatialReferenceToObject(ISpatialReference* reference, IJSONObject* object) {
    if (!reference) return E_POINTER;
    return WriteToObject(object, [&](JsonWriter& writer, std::string_view name) {
        WriteReference(writer, name, *reference, settings_.withPrecision);
    });
}

// Always as a list.
HRESULT JSONConverterGeometry::WriteGeoTransformationToObject(IGeoTransformation* transformation, IJSONObject* object) {
    if (!transformation) return E_POINTER;
    return WriteToObject(object, [&](JsonWriter& writer, std::string_view name) {
        // One that is a list already goes as it is. A single one is put into a new list, forward,
        // so that its meaning stays the same.
        ComPtr<ITransformation> list = Query<ICompositeGeoTransformation>(transformation);
        if (!list) {
            const auto made = Create<CompositeGeoTransformation>();
            Check(made->Add(TransformDirection::Forward, transformation));
            list = Query<ITransformation>(static_cast<ICompositeGeoTransformation*>(made.Get()));
        }
        WriteTransformation(writer, name, *list, settings_.withPrecision);
    });
}

// The members are added to those that the object has. Heights and measures are left out.
HRESULT JSONConverterGeometry::WriteEnvelopeToObject(IEnvelope* envelope, VARIANT_BOOL skipSpatialReference,
                                                     IJSONObject* object) {
    if (!envelope || !object) return E_INVALIDARG;
    return AtBoundary([&] {
        JsonObject& target = ObjectOf(object);
        const WKSEnvelope sides = RectOf(envelope);
        const auto reference = skipSpatialReference ? nullptr : SpatialReferenceOf(*envelope);
        // The reference is written before the target is touched, since this can fail and the sides
        // would then stand there without it.
        JsonObject members;
        if (reference) {
            members = ObjectFrom([&](JsonWriter& writer, std::string_view name) {
                WriteReference(writer, name, *reference, settings_.withPrecision);
            });
        }
        target.Add("xmin", {sides.xMin});
        target.Add("ymin", {sides.yMin});
        target.Add("xmax", {sides.xMax});
        target.Add("ymax", {sides.yMax});
        if (reference) target.Add("spatialReference", {std::move(members)});
        return S_OK;
    });
}

HRESULT JSONConverterGeometry::WriteGeometryToObject(IGeometry* geometry, VARIANT_BOOL skipSpatialReference,
                                                     IJSONObject* object) {
    if (!geometry || !object) return E_INVALIDARG;
    return WriteToObject(object, [&](JsonWriter& writer, std::string_view name) {
        ZEPH::WriteGeometry(writer, name, *geometry, settings_, skipSpatialReference != VARIANT_FALSE);
    });
}

HRESULT JSONConverterGeometry::WriteUnitToObject(IUnit* unit, IJSONObject* object) {
    if (!unit) return E_POINTER;
    return WriteToObject(object,
                         [&](JsonWriter& writer, std::string_view name) { ZEPH::WriteUnit(writer, name, *unit); });
}

// IJSONConverterGeometry2: reading

HRESULT JSONConverterGeometry::ReadSpatialReference(IJSONReader* reader, ISpatialReference** reference) {
    return GiveRead(reader, reference, [](JsonSource& source) { return ReadReference(source); });
}

HRESULT JSONConverterGeometry::ReadGeoTransformation(IJSONReader* reader, IGeoTransformation** transformation) {
    return GiveRead(reader, transformation, ReadGeographic);
}

// Leaves out the types that have no JSON form of their own, such as paths and rings, before a
// reader is touched.
static bool IsReadable(GeometryTypeCode type) {
    using Type = GeometryTypeCode;
    static constexpr Type kTypes[] = {Type::Point,    Type::Multipoint, Type::Polyline,   Type::Polygon,
                                      Type::Envelope, kAnyGeometryType, Type::MultiPatch, Type::GeometryBag};
    return std::ranges::find(kTypes, type) != std::end(kTypes);
}

HRESULT JSONConverterGeometry::ReadGeometry(IJSONReader* reader, GeometryTypeCode type, VARIANT_BOOL hasZ,
                                            VARIANT_BOOL hasM, IGeometry** geometry) {
    if (!IsReadable(type)) return E_NOTIMPL;
    return GiveRead(reader, geometry, [&](JsonSource& source) {
        return ZEPH::ReadGeometry(source, type, AwarenessFrom(hasZ, hasM), settings_);
    });
}

template <class I>
static auto ReaderOf(GeometryTypeCode type, DefaultAwareness awareness, const JsonSettings& settings) {
    // Copies the type and the defaults but keeps the settings by reference. That holds because the
    // function is used up within a call of the converter that owns them.
    return [=, &settings](JsonSource& source) {
        return RequiredInterface<I>(ReadGeometry(source, type, awareness, settings));
    };
}

// Takes no flags: a point is aware of heights when it has a "z", and likewise an envelope by its
// "zmin".
HRESULT JSONConverterGeometry::ReadPoint(IJSONReader* reader, IPoint** point) {
    return GiveRead(reader, point, ReaderOf<IPoint>(GeometryTypeCode::Point, {}, settings_));
}
// The flags are only defaults, and "hasZ" or "hasM" in the JSON go before them. The same holds for
// polygons and polylines.
HRESULT JSONConverterGeometry::ReadMultipoint(IJSONReader* reader, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                              IMultipoint** multipoint) {
    return GiveRead(reader, multipoint,
                    ReaderOf<IMultipoint>(GeometryTypeCode::Multipoint, AwarenessFrom(hasZ, hasM), settings_));
}
HRESULT JSONConverterGeometry::ReadPolygon(IJSONReader* reader, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                           IPolygon** polygon) {
    return GiveRead(reader, polygon,
                    ReaderOf<IPolygon>(GeometryTypeCode::Polygon, AwarenessFrom(hasZ, hasM), settings_));
}
HRESULT JSONConverterGeometry::ReadPolyline(IJSONReader* reader, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                            IPolyline** polyline) {
    return GiveRead(reader, polyline,
                    ReaderOf<IPolyline>(GeometryTypeCode::Polyline, AwarenessFrom(hasZ, hasM), settings_));
}
HRESULT JSONConverterGeometry::ReadEnvelope(IJSONReader* reader, IEnvelope** envelope) {
    return GiveRead(reader, envelope, ReaderOf<IEnvelope>(GeometryTypeCode::Envelope, {}, settings_));
}

HRESULT JSONConverterGeometry::ReadUnit(IJSONReader* reader, IUnit** unit) {
    return GiveRead(reader, unit, [](JsonSource& source) { return ZEPH::ReadUnit(source); });
}

// IJSONConverterGeometry2: objects

// The type that the members tell. The first that is there decides.
static std::optional<GeometryTypeCode> TypeOf(const JsonObject& object) {
    // The order matters where an object has members of several types: "x" and "points" make a
    // point here, whatever their order in the JSON. A stream read as any type goes by the last
    // such member instead. Multipatches are not told, and have to be asked for.
    static constexpr struct {
        std::string_view member;
        GeometryTypeCode type;
    } kTypes[] = {
        {"x", GeometryTypeCode::Point},
        {"points", GeometryTypeCode::Multipoint},
        {"paths", GeometryTypeCode::Polyline},
        {"rings", GeometryTypeCode::Polygon},
        {"xmin", GeometryTypeCode::Envelope},
        {"curveRings", GeometryTypeCode::Polygon},
        {"curvePaths", GeometryTypeCode::Polyline},
        {"geometries", GeometryTypeCode::GeometryBag},
    };
    const auto told = std::ranges::find_if(kTypes, [&](const auto& row) { return object.HasMember(row.member); });
    return told == std::end(kTypes) ? std::nullopt : std::optional(told->type);
}

[[noreturn]] static void ThrowUntold() {
    throw FailedCall{PostError(kJsonConverter, IJSONConverter::Id, E_NOTIMPL,
                               u"No member of the JSON object, such as \"x\" or \"rings\", tells what it is.")};
}

static ComPtr<IGeometry> GeometryFrom(const JsonObject& object, GeometryTypeCode type, DefaultAwareness awareness,
                                      const JsonSettings& settings) {
    if (type == kAnyGeometryType) {
        const auto told = TypeOf(object);
        if (!told) ThrowUntold();
        type = *told;
    }
    // Stricter than reading from a stream. There {"x":1} is a point that lacks its y; here it
    // fails with E_FAIL and words that name the member.
    const auto require = [&](std::initializer_list<std::string_view> names) {
        for (const std::string_view name : names) {
            if (object.HasMember(name)) continue;
            throw FailedCall{PostError(kJsonConverter, IJSONConverter::Id, E_FAIL,
                                       (u"The JSON object lacks the member " + ToUtf16(name) + u".").c_str())};
        }
    };
    if (type == GeometryTypeCode::Point) require({"x", "y"});
    if (type == GeometryTypeCode::Envelope) require({"xmin", "ymin", "xmax", "ymax"});
    // The type told goes on, not the wish for any, so that the reader comes to the same one and
    // skips an "xmin" in a point.
    return ReadFromObject(object, [&](JsonSource& source) { return ReadGeometry(source, type, awareness, settings); });
}

template <class I>
static HRESULT GiveGeometryFrom(IJSONObject* object, GeometryTypeCode type, DefaultAwareness awareness,
                                const JsonSettings& settings, I** out) {
    return GiveMade(out,
                    [&] { return RequiredInterface<I>(GeometryFrom(ObjectOf(object), type, awareness, settings)); });
}

HRESULT JSONConverterGeometry::ReadGeometryFromObject(IJSONObject* object, GeometryTypeCode type, VARIANT_BOOL hasZ,
                                                      VARIANT_BOOL hasM, IGeometry** geometry) {
    if (!IsReadable(type)) return E_NOTIMPL;
    return GiveGeometryFrom(object, type, AwarenessFrom(hasZ, hasM), settings_, geometry);
}
HRESULT JSONConverterGeometry::ReadMultiPatchFromObject(IJSONObject* object, VARIANT_BOOL hasM,
                                                        IMultiPatch** multipatch) {
    return GiveGeometryFrom(object, GeometryTypeCode::MultiPatch, AwarenessFrom(VARIANT_TRUE, hasM), settings_,
                            multipatch);
}
HRESULT JSONConverterGeometry::ReadEnvelopeFromObject(IJSONObject* object, IEnvelope** envelope) {
    // E_FAIL for a null object, as for points and references. The reading methods without this
    // line leave the null to ObjectOf, which throws E_POINTER.
    if (!object) return E_FAIL;
    return GiveGeometryFrom(object, GeometryTypeCode::Envelope, {}, settings_, envelope);
}
HRESULT JSONConverterGeometry::ReadPointFromObject(IJSONObject* object, IPoint** point) {
    if (!object) return E_FAIL;
    return GiveGeometryFrom(object, GeometryTypeCode::Point, {}, settings_, point);
}
HRESULT JSONConverterGeometry::ReadMultipointFromObject(IJSONObject* object, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                                        IMultipoint** multipoint) {
    return GiveGeometryFrom(object, GeometryTypeCode::Multipoint, AwarenessFrom(hasZ, hasM), settings_, multipoint);
}
HRESULT JSONConverterGeometry::ReadPolygonFromObject(IJSONObject* object, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                                     IPolygon** polygon) {
    return GiveGeometryFrom(object, GeometryTypeCode::Polygon, AwarenessFrom(hasZ, hasM), settings_, polygon);
}
HRESULT JSONConverterGeometry::ReadPolylineFromObject(IJSONObject* object, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                                      IPolyline** polyline) {
    return GiveGeometryFrom(object, GeometryTypeCode::Polyline, AwarenessFrom(hasZ, hasM), settings_, polyline);
}

HRESULT JSONConverterGeometry::ReadSpatialReferenceFromObject(IJSONObject* object, ISpatialReference** reference) {
    if (!object) return E_FAIL;
    return GiveReadFromObject(object, reference, ReadReference);
}
HRESULT JSONConverterGeometry::ReadGeoTransformationFromObject(IJSONObject* object,
                                                               IGeoTransformation** transformation) {
    return GiveReadFromObject(object, transformation, ReadGeographic);
}
HRESULT JSONConverterGeometry::ReadUnitFromObject(IJSONObject* object, IUnit** unit) {
    return GiveReadFromObject(object, unit, [](JsonSource& source) { return ZEPH::ReadUnit(source); });
}

// IJSONConverter

HRESULT JSONConverterGeometry::ToJSONObject(IUnknown* object, IOptionSet* options, IJSONObject* target) {
    if (!object || !target) return E_INVALIDARG;
    const VARIANT_BOOL skipsReference = ToVariantBool(SkipsReference(options));
    if (const auto geometry = Query<IGeometry>(object)) {
        GeometryTypeCode type{};
        geometry->GeometryType(&type);
        // Goes by the order of the codes, so a change to it would change what is accepted.
        if (type < GeometryTypeCode::Point || type > GeometryTypeCode::Envelope) return E_NOTIMPL;
        if (type != GeometryTypeCode::Envelope) return WriteGeometryToObject(geometry.Get(), skipsReference, target);
        // An envelope adds its members to the target and leaves the others there; the other types
        // replace the whole content.
        return WriteEnvelopeToObject(Query<IEnvelope>(object).Get(), skipsReference, target);
    }
    if (const auto reference = Query<ISpatialReference>(object)) {
        return WriteSpatialReferenceToObject(reference.Get(), target);
    }
    if (const auto transformation = Query<IGeoTransformation>(object)) {
        return WriteGeoTransformationToObject(transformation.Get(), target);
    }
    // Only linear units are taken; another unit answers E_NOTIMPL.
    const auto unit = Query<ILinearUnit>(object);
    return unit ? WriteUnitToObject(unit.Get(), target) : E_NOTIMPL;
}

HRESULT JSONConverterGeometry::FromJSONObject(IJSONObject* source, IOptionSet* options, IUnknown** object) {
    if (!source) return E_INVALIDARG;
    return GiveMade(object, [&]() -> ComPtr<IUnknown> {
        const JsonObject& plain = ObjectOf(source);
        // The members decide, geometry first. An object with "rings" and a "wkid" beside them is a
        // polygon.
        if (TypeOf(plain)) {
            // GeometryFrom finds the type again and checks the required members, so a lone "x"
            // fails rather than being tried as something else.
            return Query<IUnknown>(GeometryFrom(plain, kAnyGeometryType, AwarenessFrom(options), settings_));
        }
        if (plain.HasMember("uwkid")) return Query<IUnknown>(ReadFromObject(plain, ZEPH::ReadUnit));
        if (plain.HasMember("wkid") || plain.HasMember("wkt"))
            return Query<IUnknown>(ReadFromObject(plain, ReadReference));
        if (plain.HasMember("geoTransforms")) return Query<IUnknown>(ReadFromObject(plain, ReadGeographic));
        ThrowUntold();
    });
}

// IGeoJSONConverterGeometry

// Other programs may not take other names for what they are.
static void CheckName(const char16_t* name) {
    // A null or empty name passes; a letter such as an umlaut does not.
    if (std::ranges::any_of(ViewOrEmpty(name), [](char16_t c) { return c > 0x7F; })) throw FailedCall{E_INVALIDARG};
}

// Without a "crs" they would be taken for longitude and latitude.
static void RequireKnown(ISpatialReference* reference) {
    // A geometry without any reference passes, and is written without a "crs". Refused is only one
    // that says its system is unknown.
    if (!Query<IUnknownCoordinateSystem>(reference)) return;
    throw FailedCall{PostError(kJsonConverter, IGeoJSONConverterGeometry::Id, E_NOTIMPL,
                               u"GeoJSON cannot tell of coordinates that their system is unknown.")};
}

HRESULT JSONConverterGeometry::GeoJSONToGeometry(IJSONReader* reader, uint32_t, GeometryTypeCode type,
                                                 IGeometry** geometry) {
    if (!reader || !geometry) return E_POINTER;
    // Envelopes are refused, as GeoJSON has no geometry of that type to read one from.
    const bool isKnown =
        (type >= GeometryTypeCode::Point && type <= GeometryTypeCode::Polygon) || type == kAnyGeometryType;
    if (!isKnown) return E_NOTIMPL;
    return GiveRead(reader, geometry, [&](JsonSource& source) { return ReadGeoJson(source, type); });
}

HRESULT JSONConverterGeometry::GeometryToGeoJSON(IJSONWriter* writer, const char16_t* name, uint32_t,
                                                 IGeometry* geometry) {
    if (!writer || !geometry) return E_POINTER;
    return WriteNamed(writer, name, [&](JsonWriter& plain, std::string_view text) {
        // Both checks stand inside WriteNamed, since they throw and need its boundary to become
        // results.
        RequireKnown(SpatialReferenceOf(*geometry).Get());
        CheckName(name);
        // Of the settings only the precision counts in GeoJSON; withZ, withM and withCurves have
        // no say.
        WriteGeoJson(plain, text, *geometry, settings_.precision);
    });
}

HRESULT JSONConverterGeometry::GeoJSONToSpatialReference(IJSONReader* reader, uint32_t, ISpatialReference** reference) {
    return GiveRead(reader, reference, ReadCrs);
}

HRESULT JSONConverterGeometry::SpatialReferenceToGeoJSON(IJSONWriter* writer, const char16_t* name, uint32_t,
                                                         ISpatialReference* reference) {
    if (!writer || !reference) return E_POINTER;
    return WriteNamed(writer, name, [&](JsonWriter& plain, std::string_view text) {
        RequireKnown(reference);
        CheckName(name);
        WriteCrs(plain, text, *reference);
    });
}

// IJSONConverterGeometryImpl

HRESULT JSONConverterGeometry::PushGeometryPrecision() {
    return AtBoundary([&] {
        // push_back can throw when memory runs out, so this needs the boundary;
        // PutGeometryPrecision and PopGeometryPrecision throw nothing.
        savedPrecisions_.push_back(settings_.precision);
        return S_OK;
    });
}

HRESULT JSONConverterGeometry::PutGeometryPrecision(int32_t precision) {
    // Holds until the next Put, Pop or InitWriter, which brings its own precision or the default.
    settings_.precision = precision;
    return S_OK;
}

HRESULT JSONConverterGeometry::PopGeometryPrecision() {
    // A Pop without a Push fails and changes nothing. Pushing at 3, putting 6 and popping brings
    // back 3; pushes nest, and the last comes back first.
    if (savedPrecisions_.empty()) return E_FAIL;
    settings_.precision = savedPrecisions_.back();
    savedPrecisions_.pop_back();
    return S_OK;
}

HRESULT JSONConverterGeometry::WriteTransformationToObject(ITransformation* transformation, IJSONObject* object) {
    if (!transformation) return E_POINTER;
    // Written as it is, without the list that WriteGeoTransformationToObject puts around a single
    // one.
    return WriteToObject(object, [&](JsonWriter& writer, std::string_view name) {
        WriteTransformation(writer, name, *transformation, settings_.withPrecision);
    });
}

HRESULT JSONConverterGeometry::ReadTransformationFromObject(IJSONObject* object, ITransformation** transformation) {
    // Takes transformations that are not geographic too, and failures keep their own results,
    // unlike with ReadGeographic.
    return GiveReadFromObject(object, transformation, ReadTransformation);
}

HRESULT JSONConverterGeometry::WriteVerticalCoordinateSystemToObject(IVerticalCoordinateSystem* system,
                                                                     IJSONObject* object) {
    if (!system) return E_POINTER;
    return WriteToObject(object,
                         [&](JsonWriter& writer, std::string_view name) { WriteHeights(writer, name, *system); });
}

HRESULT JSONConverterGeometry::ReadVerticalCoordinateSystemFromObject(IJSONObject* object,
                                                                      IVerticalCoordinateSystem** system) {
    return GiveReadFromObject(object, system, ReadHeights);
}

}  // namespace ZEPH

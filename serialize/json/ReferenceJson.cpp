/*
 * Turns spatial references, vertical coordinate systems and units into JSON objects and back.
 * References and heights pass through ReferenceFields in both directions: writing fills it from
 * the object and WriteFields puts out what is given, while ReadFields collects the members and the
 * Create functions build the object from them. Two tables tie member names to fields and serve
 * both ways. When reading, numbers are checked first, then the system is made from its text or
 * codes, and grids and tolerances are set last. Units have a single code and do without the
 * fields.
 */
#include "serialize/json/ReferenceJson.h"

#include <cmath>
#include <initializer_list>
#include <optional>
#include <string>

#include "platform/base/Text.h"
#include "runtime/Failures.h"
#include "spatialref/components/Described.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/systems/UnknownCoordinateSystem.h"
#include "zeph/JsonConverter.h"

namespace ZEPH {

namespace {

// A spatial reference as its object tells it.
struct ReferenceFields {
    std::string text;
    int32_t code = -1, latestCode = -1, heightCode = -1, latestHeightCode = -1;  // below 1: not given
    // An empty optional means not given, which is not the same as zero: a false origin of 0 is a
    // real value.
    std::optional<double> xyTolerance, zTolerance, mTolerance;
    std::optional<double> falseX, falseY, xyScale, falseZ, zScale, falseM, mScale;
};

constexpr std::string_view kText = "wkt";

// WriteFields and ReadFields both walk this table, so a new code needs only a row here. The order
// is that of the output. "wkid" has to stay first, because WriteReference takes the name for its
// null from row 0.
constexpr struct CodeField {
    std::string_view name;
    int32_t ReferenceFields::*code;
} kCodeFields[] = {
    {"wkid", &ReferenceFields::code},
    {"latestWkid", &ReferenceFields::latestCode},
    {"vcsWkid", &ReferenceFields::heightCode},
    {"latestVcsWkid", &ReferenceFields::latestHeightCode},
};

// Works like the table of codes. The scales go by the names "xyUnits", "zUnits" and "mUnits".
constexpr struct NumberField {
    std::string_view name;
    std::optional<double> ReferenceFields::*number;
} kNumberFields[] = {
    {"xyTolerance", &ReferenceFields::xyTolerance}, {"zTolerance", &ReferenceFields::zTolerance},
    {"mTolerance", &ReferenceFields::mTolerance},   {"falseX", &ReferenceFields::falseX},
    {"falseY", &ReferenceFields::falseY},           {"xyUnits", &ReferenceFields::xyScale},
    {"falseZ", &ReferenceFields::falseZ},           {"zUnits", &ReferenceFields::zScale},
    {"falseM", &ReferenceFields::falseM},           {"mUnits", &ReferenceFields::mScale},
};

}  // namespace

// Writing

static int32_t CodeOf(ISpatialReferenceInfo& info) {
    int32_t code = -1;
    // A failing call counts as having no code, which makes the writers fall back on text.
    return Succeeded(info.GetFactoryCode(&code)) ? code : -1;
}

static ComPtr<IVerticalCoordinateSystem> HeightsOf(ISpatialReference& reference) {
    ComPtr<IVerticalCoordinateSystem> heights;
    // Null means either that the object does not offer ISpatialReference3 or that no heights are
    // set. A failing getter throws instead.
    if (const auto system = Query<ISpatialReference3>(&reference)) {
        Check(system->GetVerticalCoordinateSystem(heights.Receive()));
    }
    return heights;
}

static void PutCodes(ReferenceFields& fields, int32_t code, int32_t ReferenceFields::*earlier,
                     int32_t ReferenceFields::*latest) {
    // Both forms are filled in even where they agree: 4326 gives "wkid" and "latestWkid" of 4326.
    fields.*earlier = PreviousFactoryCode(code);
    fields.*latest = LatestFactoryCode(code);
}

static void PutText(ReferenceFields& fields, IUnknown* definition) {
    fields.text = ExportedText(definition);
    // Without this check the object would be written with neither text nor code, and ReadReference
    // would take it for an unknown coordinate system.
    if (fields.text.empty()) throw FailedCall{E_FAIL};
}

// An axis without a grid tells nothing of it.
static void PutPrecision(ReferenceFields& fields, ISpatialReference& reference) {
    double x, y, scale;
    if (const auto tolerances = Query<ISpatialReferenceTolerance>(&reference)) {
        // A tolerance that is NaN or cannot be had stays unset, so no member is written for it.
        if (Succeeded(tolerances->GetXYTolerance(&x)) && !std::isnan(x)) fields.xyTolerance = x;
        if (Succeeded(tolerances->GetZTolerance(&x)) && !std::isnan(x)) fields.zTolerance = x;
        if (Succeeded(tolerances->GetMTolerance(&x)) && !std::isnan(x)) fields.mTolerance = x;
    }
    // Origin and scale are set together or not at all, which is what CheckGrid asks for on
    // reading.
    if (Succeeded(reference.GetXYOriginAndScale(&x, &y, &scale))) {
        fields.falseX = x;
        fields.falseY = y;
        fields.xyScale = scale;
    }
    if (Succeeded(reference.GetZOriginAndScale(&x, &scale))) {
        fields.falseZ = x;
        fields.zScale = scale;
    }
    if (Succeeded(reference.GetMOriginAndScale(&x, &scale))) {
        fields.falseM = x;
        fields.mScale = scale;
    }
}

static void WriteFields(JsonWriter& writer, const ReferenceFields& fields) {
    if (!fields.text.empty()) writer.WriteString(kText, fields.text);
    for (const auto& [name, code] : kCodeFields) {
        if (fields.*code > 0) writer.WriteInteger(name, fields.*code);
    }
    for (const auto& [name, number] : kNumberFields) {
        if (fields.*number) writer.WriteDouble(name, *(fields.*number));
    }
}

void WriteReference(JsonWriter& writer, std::string_view name, ISpatialReference& reference, bool withPrecision) {
    ReferenceFields fields;
    // An unknown system has neither code nor text to give; its null "wkid" below says so.
    const bool isUnknown = static_cast<bool>(Query<IUnknownCoordinateSystem>(&reference));
    if (!isUnknown) {
        const auto heights = HeightsOf(reference);
        const int32_t code = CodeOf(reference), heightCode = heights ? CodeOf(*heights) : -1;
        // Codes are used only if they tell everything. A reference with code 4326 whose heights
        // have no code is written as text as a whole, since codes alone would lose the heights.
        if (code > 0 && (!heights || heightCode > 0)) {
            PutCodes(fields, code, &ReferenceFields::code, &ReferenceFields::latestCode);
            if (heights) PutCodes(fields, heightCode, &ReferenceFields::heightCode, &ReferenceFields::latestHeightCode);
        } else {
            PutText(fields, &reference);
        }
    }
    // All fields are gathered before the object is begun, so a failure up to here leaves nothing
    // half written.
    if (withPrecision) PutPrecision(fields, reference);
    Begun(writer.StartObject(name));
    // ReadFields takes null for absent, and without text or code CreateReference makes an unknown
    // system again.
    if (isUnknown) writer.WriteNull(kCodeFields[0].name);
    WriteFields(writer, fields);
    writer.EndObject();
}

void WriteHeights(JsonWriter& writer, std::string_view name, IVerticalCoordinateSystem& heights) {
    ReferenceFields fields;
    if (const int32_t code = CodeOf(heights); code > 0) {
        // Uses the names for heights, "vcsWkid" and "latestVcsWkid", also where the heights stand
        // alone. ReadHeights looks at no other codes.
        PutCodes(fields, code, &ReferenceFields::heightCode, &ReferenceFields::latestHeightCode);
    } else {
        PutText(fields, &heights);
    }
    Begun(writer.StartObject(name));
    WriteFields(writer, fields);
    writer.EndObject();
}

// Reading

// Members that are null count as absent.
static ReferenceFields ReadFields(JsonSource& source) {
    ReferenceFields fields;
    source.ReadObject([&](std::string_view name) {
        // Has to come before the names are compared, as the number and string reads below expect a
        // value.
        if (source.SkipNull()) return;
        // Names match in any case. If a member is repeated, the later value replaces the earlier
        // one, though a later null does not.
        if (EqualNoCase(name, kText)) {
            fields.text = source.ReadString();
            return;
        }
        for (const auto& [known, code] : kCodeFields) {
            if (EqualNoCase(name, known)) {
                fields.*code = source.ReadInteger();
                return;
            }
        }
        for (const auto& [known, number] : kNumberFields) {
            if (EqualNoCase(name, known)) {
                fields.*number = source.ReadDouble();
                return;
            }
        }
        // The value of an unknown member has to be consumed all the same, or the source would not
        // stand at the next name.
        source.SkipValue();
    });
    return fields;
}

[[noreturn]] static void ThrowUnusable(std::u16string_view what) {
    const std::u16string text = u"The spatial reference has an incomplete or unusable " + std::u16string(what) + u".";
    // Posts the message as error information before throwing, so that the caller gets a text along
    // with E_INVALIDARG.
    throw FailedCall{PostError(kJsonConverter, IJSONDeserializer::Id, E_INVALIDARG, text.c_str())};
}

// All of an axis or nothing of it; the scale comes last.
static void CheckGrid(std::initializer_list<std::optional<double>> grid) {
    size_t given = 0;
    for (const auto& number : grid) {
        if (!number) continue;
        if (!std::isfinite(*number)) ThrowUnusable(u"grid");
        ++given;
    }
    // For x and y, none or all three must be given: falseX and falseY without xyUnits make 2 of 3
    // and are refused. The scale is looked at only once all are known to be there, so the inner
    // dereference always finds a value.
    if (given && (given < grid.size() || !(**(grid.end() - 1) > 0))) ThrowUnusable(u"grid");
}

static void CheckTolerance(const std::optional<double>& tolerance) {
    // Asks for what is good and negates it, so that NaN, which fails every comparison, is refused
    // too.
    if (tolerance && !(*tolerance > 0 && std::isfinite(*tolerance))) ThrowUnusable(u"tolerance");
}

// Asks `make` for the latest code and, when that makes nothing, for the earlier one; null without a code.
template <class I, class Make>
static ComPtr<I> CreateByCode(int32_t latest, int32_t earlier, const Make& make) {
    ComPtr<I> created;
    // With 31287 as the latest code and 31297 as the earlier one, 31287 is tried first and 31297
    // only if that fails. If both fail, the error of the earlier one is thrown; the error of the
    // latest surfaces only when there is no other code.
    if (latest > 0) {
        const HRESULT result = make(latest, created.Receive());
        if (Succeeded(result)) return created;
        if (earlier < 1) throw FailedCall{result};
    }
    if (earlier > 0) Check(make(earlier, created.Receive()));
    return created;
}

static ComPtr<IVerticalCoordinateSystem> CreateHeights(const ReferenceFields& fields) {
    return CreateByCode<IVerticalCoordinateSystem>(fields.latestHeightCode, fields.heightCode,
                                                   [](int32_t code, IVerticalCoordinateSystem** heights) {
                                                       auto& factory = SpatialReferenceEnvironment::OfThread();
                                                       return factory.CreateVerticalCoordinateSystem(code, heights);
                                                   });
}

// A text tells all. Codes stand in for one that cannot be read.
static ComPtr<ISpatialReference> CreateReference(const ReferenceFields& fields) {
    auto& factory = SpatialReferenceEnvironment::OfThread();
    ComPtr<ISpatialReference> reference;
    const bool hasCode = fields.code > 0 || fields.latestCode > 0;
    if (!fields.text.empty()) {
        HRESULT result = factory.CreateSpatialReferenceFromText(ToUtf16(fields.text).c_str(), reference.Receive());
        // The factory can succeed without a reference when the text describes only a vertical
        // system. That becomes an error here, so that it is handled like a text that cannot be
        // read.
        if (Succeeded(result) && !reference) {  // heights alone
            result = PostError(SpatialReferenceEnvironment::kClass, ISpatialReferenceFactory::Id, kNoSystem);
        }
        if (reference) return reference;
        // With a code at hand the failure is dropped, and the codes below decide.
        if (!hasCode) throw FailedCall{result};
    }
    // Reached with "{}" as well as with {"wkid":null}. The domain and resolution set here are
    // defaults; a grid given in the JSON replaces them in ReferenceFrom.
    if (!hasCode) {
        const auto unknown = Create<UnknownCoordinateSystem>();
        Check(unknown->ConstructXYDomainFromHorizon());
        Check(unknown->SetDefaultXYResolution());
        return Query<ISpatialReference>(unknown);
    }
    reference = CreateByCode<ISpatialReference>(
        fields.latestCode, fields.code,
        [&](int32_t code, ISpatialReference** created) { return factory.CreateSpatialReference(code, created); });
    // Heights that the reference brought along by its own code win over those named beside it.
    // They are still created first, so a height code that cannot be used throws either way.
    if (const auto heights = CreateHeights(fields); heights && !HeightsOf(*reference)) {
        if (const auto system = Query<ISpatialReference3>(reference)) {
            Check(system->PutVerticalCoordinateSystem(heights.Get()));
        }
    }
    return reference;
}

static ComPtr<ISpatialReference> ReferenceFrom(const ReferenceFields& fields) {
    // All numbers are checked before anything is created, so bad ones fail without the cost of
    // making a system.
    CheckGrid({fields.falseX, fields.falseY, fields.xyScale});
    CheckGrid({fields.falseZ, fields.zScale});
    CheckGrid({fields.falseM, fields.mScale});
    CheckTolerance(fields.xyTolerance);
    CheckTolerance(fields.zTolerance);
    CheckTolerance(fields.mTolerance);

    auto reference = CreateReference(fields);
    // CheckGrid has made sure that a scale never comes without its origin, so testing the scale
    // alone is enough.
    if (fields.xyScale) Check(reference->PutXYOriginAndScale(*fields.falseX, *fields.falseY, *fields.xyScale));
    if (fields.zScale) Check(reference->PutZOriginAndScale(*fields.falseZ, *fields.zScale));
    if (fields.mScale) Check(reference->PutMOriginAndScale(*fields.falseM, *fields.mScale));
    // After the grids, which raise small ones. A tolerance that the reference refuses leaves it with its own.
    if (const auto tolerances = Query<ISpatialReferenceTolerance>(reference)) {
        if (fields.xyTolerance) tolerances->PutXYTolerance(*fields.xyTolerance);
        if (fields.zTolerance) tolerances->PutZTolerance(*fields.zTolerance);
        if (fields.mTolerance) tolerances->PutMTolerance(*fields.mTolerance);
    }
    return reference;
}

ComPtr<ISpatialReference> ReadReference(JsonSource& source) {
    // A null in place of the object gives no reference at all, while an object with a null "wkid"
    // gives an unknown one.
    if (source.SkipNull()) return nullptr;
    // A bare 4326 is read as if it were {"wkid":4326}. Whatever is not a number has to be an
    // object.
    if (source.Peek() != JsonToken::Number) return ReferenceFrom(ReadFields(source));
    ReferenceFields fields;
    fields.code = source.ReadInteger();
    return ReferenceFrom(fields);
}

ComPtr<IVerticalCoordinateSystem> ReadHeights(JsonSource& source) {
    if (source.SkipNull()) return nullptr;
    const ReferenceFields fields = ReadFields(source);
    // As with references, the text goes first and the codes stand in if it fails. Without either,
    // the result is null. Grids and tolerances may be present but are neither checked nor used.
    if (!fields.text.empty()) {
        ComPtr<IVerticalCoordinateSystem> heights;
        const HRESULT result = SpatialReferenceEnvironment::OfThread().CreateVerticalCoordinateSystemFromText(
            ToUtf16(fields.text).c_str(), heights.Receive());
        if (Succeeded(result)) return heights;
        if (fields.heightCode < 1 && fields.latestHeightCode < 1) throw FailedCall{result};
    }
    return CreateHeights(fields);
}

// Units

static constexpr std::string_view kUnitCode = "uwkid";

void WriteUnit(JsonWriter& writer, std::string_view name, IUnit& unit) {
    int32_t code = 0;
    // Known units are written by code alone. Where the object has none, its exported text is
    // parsed back into a unit, whose code is taken.
    Check(unit.GetFactoryCode(&code));
    // One that was loaded from a stream was not made by a code, and is a known unit all the same.
    if (code <= 0) code = projection::ValueOf(projection::FromText<projection::Unit>(ExportedText(&unit))).code;
    Begun(writer.StartObject(name));
    writer.WriteInteger(kUnitCode, code);
    writer.EndObject();
}

ComPtr<IUnit> ReadUnit(JsonSource& source) {
    if (source.SkipNull()) return nullptr;
    // Stays 0 if the member is missing or null, and the factory is asked all the same.
    int32_t code = 0;
    source.ReadObject([&](std::string_view name) {
        if (source.SkipNull()) return;
        if (EqualNoCase(name, kUnitCode)) code = source.ReadInteger();
        else source.SkipValue();
    });
    ComPtr<IUnit> unit;
    // Other failures only mean that the code names no unit, and the caller gets null. Running out
    // of memory says nothing about the code, so it must not pass for that.
    if (SpatialReferenceEnvironment::OfThread().CreateUnit(code, unit.Receive()) == E_OUTOFMEMORY) {
        throw std::bad_alloc();
    }
    return unit;
}

}  // namespace ZEPH

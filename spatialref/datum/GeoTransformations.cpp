// The classes of datum transformations and the methods that they stand for.

#include "spatialref/datum/GeoTransformation.h"

#include "platform/foundation/Persistence.h"
#include "runtime/ErrorTexts.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

namespace ZEPH {

using projection::GeogTran;

namespace {

// The code is a template argument, so that each code gives a plain function without arguments. A
// row of MethodClass can hold such a function, and the definition is looked up only when it is
// called.
template <int kCode>
GeogTranHandle Registered() {
    return projection::ByCode<GeogTran>(kCode);
}

// Between two systems by a method, with all its numbers 0.
GeogTranHandle Plain(const char* name, int from, int to, int method) {
    return projection::MakeGeogTran(name, projection::ByCode<projection::GeogCS>(from),
                                    projection::ByCode<projection::GeogCS>(to),
                                    projection::FindTransformationMethod(method), {});
}
template <int kMethod>
GeogTranHandle Undefined() {
    // A method without a registered example still needs two ends: 4267 and 4269, NAD27 and NAD83,
    // fill these places until others are set.
    return Plain("undefined", 4267, 4269, kMethod);
}

// Builds the class information from one word: GeoTransformation gives CLSID_GeoTransformation, the
// name "GeoTransformation" and the quoted text "zeph.GeoTransformation". The macro is taken back
// after the table.
#define CLASS_INFO(name) \
    { CLSID_##name, u"" #name, u"\"zeph." #name "\"", kSpatialReferenceHelp }
// The general class starts with an empty handle, so its objects have no definition until one is
// loaded. Code that gets a definition from such an object has to reckon with null.
constexpr MethodClass kAnyMethod{CLASS_INFO(GeoTransformation), 0, [] { return GeogTranHandle(); }, 0, 3};
constexpr MethodClass kGeocentricTranslation{CLASS_INFO(GeocentricTranslation), 444, Registered<1170>};
constexpr MethodClass kCoordinateFrame{CLASS_INFO(CoordinateFrameTransformation), 420, Registered<1308>};
constexpr MethodClass kPositionVector{CLASS_INFO(PositionVectorTransformation), 421, Registered<1237>};
constexpr MethodClass kMolodenskyBadekas{CLASS_INFO(MolodenskyBadekasTransformation), 422, Undefined<9636>, 1};
constexpr MethodClass kMolodensky{CLASS_INFO(MolodenskyTransformation), 423, Undefined<9604>};
constexpr MethodClass kAbridgedMolodensky{CLASS_INFO(AbridgedMolodenskyTransformation), 424, Undefined<9605>};
constexpr MethodClass kNadcon{CLASS_INFO(NADCONTransformation), 425, Registered<1241>};
constexpr MethodClass kHarn{CLASS_INFO(HARNTransformation), 426, Registered<1474>};
constexpr MethodClass kNtv2{CLASS_INFO(NTv2Transformation), 427, Registered<1313>};
constexpr MethodClass kGeocon{CLASS_INFO(GEOCONTransformation), 535, Registered<108047>, 7};
constexpr MethodClass kLongitudeRotation{CLASS_INFO(LongitudeRotationTransformation), 428, Registered<1755>};
constexpr MethodClass kNull{
    CLASS_INFO(NullTransformation), 521,
    [] { return Plain("WGS_1984_Major_Auxiliary_Sphere_To_WGS_1984", 4055, 4326, projection::kNullMethod); }, 4};
constexpr MethodClass kUnitChange{
    CLASS_INFO(UnitChangeTransformation), 522,
    [] { return Plain("Carthage_Grad_To_Carthage", 37225, 4223, projection::kUnitChangeMethod); }, 4};
constexpr MethodClass kOffsets{CLASS_INFO(Geographic2DOffsetTransformation), 523, Registered<1447>, 4};
#undef CLASS_INFO

using AnyMethod = GeoTransformation<kAnyMethod, IGeoTransformation, IDocumentVersionSupportGEN>;
using GeocentricTranslation = GeoTransformation<kGeocentricTranslation, IGeocentricTranslation>;
using CoordinateFrame = GeoTransformation<kCoordinateFrame, ICoordinateFrameTransformation>;
using PositionVector = GeoTransformation<kPositionVector, IPositionVectorTransformation>;
using MolodenskyBadekas =
    GeoTransformation<kMolodenskyBadekas, IMolodenskyBadekasTransformation, IDocumentVersionSupport>;
using Molodensky = GeoTransformation<kMolodensky, IMolodenskyTransformation>;
using AbridgedMolodensky = GeoTransformation<kAbridgedMolodensky, IMolodenskyTransformation>;
using Nadcon = GeoTransformation<kNadcon, IGridTransformation>;
using Harn = GeoTransformation<kHarn, IGridTransformation>;
using Ntv2 = GeoTransformation<kNtv2, IGridTransformation>;
using Geocon = GeoTransformation<kGeocon, IGridTransformation, IDocumentVersionSupport>;
using LongitudeRotation = GeoTransformation<kLongitudeRotation, ILongitudeRotationTransformation>;
using NullShift = GeoTransformation<kNull, INullTransformation, IDocumentVersionSupportGEN>;
using UnitChange = GeoTransformation<kUnitChange, IUnitChangeTransformation, IDocumentVersionSupportGEN>;
using Offsets = GeoTransformation<kOffsets, IGeographic2DOffsetTransformation, IDocumentVersionSupportGEN>;

struct Maker {
    std::string_view method;
    ComPtr<IGeoTransformation> (*make)(GeogTranHandle);
};

// Gives the constructors of all classes one signature, so that their addresses fit into the table
// below.
template <class Class>
ComPtr<IGeoTransformation> Make(GeogTranHandle definition) {
    return Create<Class>(std::move(definition));
}

// Leads from the name of a method in a definition to the class that stands for it. Two names may
// share a class, as Position_Vector and Bursa_Wolf do. A new class needs a row here, or
// NewGeoTransformation answers null for its method.
constexpr Maker kMakers[] = {
    {"Position_Vector", Make<PositionVector>},
    {"Bursa_Wolf", Make<PositionVector>},
    {"Geocentric_Translation", Make<GeocentricTranslation>},
    {"Coordinate_Frame", Make<CoordinateFrame>},
    {"Molodensky", Make<Molodensky>},
    {"Molodensky_Abridged", Make<AbridgedMolodensky>},
    {"Molodensky_Badekas", Make<MolodenskyBadekas>},
    {"Longitude_Rotation", Make<LongitudeRotation>},
    {"NADCON", Make<Nadcon>},
    {"HARN", Make<Harn>},
    {"NTv2", Make<Ntv2>},
    {"Null", Make<NullShift>},
    {"Unit_Change", Make<UnitChange>},
    {"Geographic_2D_Offset", Make<Offsets>},
    {"GEOCON", Make<Geocon>},
};

}  // namespace

const ClassRow kGeoTransformationClass = RowOf<AnyMethod>();
const ClassRow kGeocentricTranslationClass = RowOf<GeocentricTranslation>();
const ClassRow kCoordinateFrameTransformationClass = RowOf<CoordinateFrame>();
const ClassRow kPositionVectorTransformationClass = RowOf<PositionVector>();
const ClassRow kMolodenskyBadekasTransformationClass = RowOf<MolodenskyBadekas>();
const ClassRow kMolodenskyTransformationClass = RowOf<Molodensky>();
const ClassRow kAbridgedMolodenskyTransformationClass = RowOf<AbridgedMolodensky>();
const ClassRow kNADCONTransformationClass = RowOf<Nadcon>();
const ClassRow kHARNTransformationClass = RowOf<Harn>();
const ClassRow kNTv2TransformationClass = RowOf<Ntv2>();
const ClassRow kGEOCONTransformationClass = RowOf<Geocon>();
const ClassRow kLongitudeRotationTransformationClass = RowOf<LongitudeRotation>();
const ClassRow kNullTransformationClass = RowOf<NullShift>();
const ClassRow kUnitChangeTransformationClass = RowOf<UnitChange>();
const ClassRow kGeographic2DOffsetTransformationClass = RowOf<Offsets>();

// Null comes back both for an empty definition and for a method that no class stands for; callers
// have to check. The method name must match a row of the table exactly.
ComPtr<IGeoTransformation> NewGeoTransformation(GeogTranHandle definition) {
    if (!definition) return nullptr;
    const auto maker = std::ranges::find(kMakers, definition->method->name, &Maker::method);
    return maker == std::end(kMakers) ? nullptr : maker->make(std::move(definition));
}

// Exchanges an object of the general class for one of the class of its method: what was read as
// GeoTransformation with the method Geocentric_Translation comes back as GeocentricTranslation.
// Anything that is no single datum shift, or is still empty, is handed back as it came.
ComPtr<IUnknown> OfMethodClass(ComPtr<IUnknown> read) {
    const auto shift = Query<IDatumShift>(read);
    if (!shift || !shift->Definition()) return read;
    auto made = NewGeoTransformation(shift->Definition());
    // The definition is there, but no class stands for its method, so handing on null would lose
    // it without a word.
    if (!made) throw FailedCall{E_FAIL};
    return made;
}

// Stored forms

void SaveTransformation(IStream& stream, const GeogTranHandle& definition, const MethodClass& method) {
    // A document older than the method gets no record at all, and the caller is not told.
    if (DocumentVersion(stream) >= method.firstDocument) WriteRecord(stream, *definition, method.firstDocument);
}

// An empty text stands for a shift between the two most common systems that changes nothing.
GeogTranHandle LoadTransformation(IStream& stream, const MethodClass& method) {
    const std::string text = ReadRecord(stream, method.info);
    auto read = text.empty() ? Plain("Pseudo Transformation", 4267, 4269, projection::kNullMethod)
                             : projection::FromText<GeogTran>(text);
    // A text that yields no definition ends the call by an exception, after the error was posted
    // for the class. Callers thus get no empty handle from here.
    if (!read) throw FailedCall{PostError(method.info, IPersistStream::Id, kNoGeoTransformation)};
    return read;
}

void WriteTransformation(IXMLSerializeData& data, const GeogTranHandle& definition) {
    const XmlVersion version = DocumentVersion(data);
    // The older form of documents gets the text without the authority.
    const auto form = version >= kXmlVersion93 ? projection::TextForm::WithAuthority : projection::TextForm::Plain;
    Check(data.PutTypeName(u"GeoTransformation"));
    Check(data.PutTypeNamespace(NamespaceOfVersion(version)));
    Check(data.AddString(u"WKT", ToUtf16(DefinitionText(*definition, form)).c_str()));
    // A changed transformation has the code 0 and is written by its text alone. The reader prefers
    // a code to the text, so a code written here must stand for just this definition.
    if (definition->code > 0) Check(data.AddInteger(u"WKID", definition->code));
}

GeogTranHandle ReadTransformation(IXMLSerializeData& data, const MethodClass& method) {
    const auto text = FindString(data, u"WKT");
    const auto code = FindInteger(data, u"WKID");
    // Neither text nor code means that the element holds no transformation, which is no error.
    // Null says so, while content that cannot be understood throws below.
    if (!text && !code) return nullptr;
    GeogTranHandle read = code ? projection::ByCode<GeogTran>(*code) : nullptr;
    // The text serves when no code was written, and also when the code is unknown to the library.
    if (!read && text) read = projection::FromText<GeogTran>(ToUtf8(*text));
    if (!read) throw FailedCall{PostError(method.info, IXMLSerialize::Id, GeneralFailure(kNoGeoTransformation.text))};
    return read;
}

bool AreStoredAlike(const GeogTranHandle& a, const GeogTranHandle& b) {
    // Settles the cases without a text to compare: the same handle twice or two empty ones are
    // alike, and one empty handle beside a full one is not.
    if (!a || !b || a == b) return a == b;
    constexpr auto kForm = projection::TextForm::WithAuthority;
    // The authority is part of the text, so two definitions with the same numbers but different
    // authorities are not alike.
    return DefinitionText(*a, kForm) == DefinitionText(*b, kForm);
}

bool AreEqual(IUnknown* transformation, IUnknown* other) {
    // Single transformations are compared by their definitions, whatever their classes, so one
    // held by the general class can equal one of a special class. Chains and other objects compare
    // themselves through IClone.
    if (IsSingle(transformation)) {
        const auto theirs = Query<IDatumShift>(other);
        // IsSingle has to come first: it keeps the pointer behind it from being used when the
        // other object has no datum shift to offer.
        return IsSingle(other) &&
               AreStoredAlike(Query<IDatumShift>(transformation)->Definition(), theirs->Definition());
    }
    const auto compared = Query<IClone>(transformation);
    return compared && compared->IsEqual(Query<IClone>(other).Get(), nullptr) == S_OK;
}

// Missing data files

bool FindsGrid(const projection::Transformation& definition) {
    // An earlier failure to find the file is remembered as a state. Dropping it makes LoadGrid
    // look again, so that a file put in place since then is found. A grid that is already loaded
    // is left as it is.
    if (StateOfGrid(definition) == projection::GridState::Unavailable) UnloadGrid(definition);
    return LoadGrid(definition) != projection::GridState::Unavailable;
}

HRESULT ReportMissingFile(const ClassInfo& reporter, const projection::Transformation& definition) {
    std::u16string text = ErrorText(524);
    const auto fill = [&](std::u16string_view position, const std::string& value) {
        const size_t at = text.find(position);
        // A text without the placeholder stays as it is.
        if (at != text.npos) text.replace(at, position.size(), ToUtf16(value));
    };
    // The name goes in before the file because the file's place comes first in the text. A "%1"
    // inside the name then stands behind the real one and is not found, whereas a "%2" in a file
    // name filled in earlier would be taken for the place of the name.
    fill(u"%2", definition.name);
    fill(u"%1", GridFileOf(definition));
    std::string problem;
    // Tries to load once more only for the description of the problem; that the grid is missing is
    // already known, so the result is not used.
    LoadGrid(definition, &problem);
    text += u" " + ToUtf16(problem);
    // Kept in the environment as well as posted, so that ReportPendingTransformationError can
    // still tell of it after the call that failed.
    SpatialReferenceEnvironment::OfThread().PutPendingError(text);
    return PostError(reporter, IGeoTransformation::Id, TRANSFORMATION_E_DATA_FILE, text.c_str());
}

}  // namespace ZEPH

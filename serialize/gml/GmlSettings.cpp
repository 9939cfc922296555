#include "serialize/gml/GmlSettings.h"

#include <charconv>
#include <optional>

#include "platform/base/Text.h"
#include "platform/com/Boundary.h"
#include "platform/com/Holders.h"
#include "projection/definitions/Tables.h"
#include "platform/xml/XmlNames.h"
#include "runtime/ErrorTexts.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

namespace ZEPH {

static constexpr const char16_t* kFormat = u"geometryFormat";
static constexpr const char16_t* kSrsForm = u"requestSRSFormat";  // as SrsNameForm; None: the long one

void GmlSettings::Fail(uint16_t text, std::u16string_view more) const {
    const std::u16string words = ErrorText(text) + std::u16string(more);
    throw FailedCall{PostError(source_, IGMLGeometry::Id, E_INVALIDARG, words.c_str())};
}

// Options and flags

static std::optional<int32_t> IntegerOption(IOptionSet* options, const char16_t* name) {
    VariantHolder value;
    if (!options || Failed(options->GetProperty(name, &value)) || value.vt != VT_I4) return std::nullopt;
    return value.lVal;
}

int32_t GmlSettings::Choice(const char16_t* name, int32_t most, uint16_t complaint) const {
    const auto value = IntegerOption(options_, name);
    if (!value || *value < 0 || *value > most) Fail(complaint);
    return *value;
}

bool GmlSettings::HasFlag(const char16_t* name) const {
    VARIANT_BOOL value = VARIANT_FALSE;
    return flags_ && Succeeded(flags_->GetFlag(name, &value)) && value != VARIANT_FALSE;
}

GmlFormat GmlSettings::Format() const {
    const auto format = static_cast<GmlFormat>(IntegerOption(options_, kFormat).value_or(1));
    return format == GmlFormat::Gml3 || format == GmlFormat::Gml32 ? format : GmlFormat::Gml2;
}

bool GmlSettings::LeavesReferencesOut() const { return HasFlag(kXmlNoSpatialReferenceOption); }
bool GmlSettings::NeedsReference() const {
    const int32_t format = IntegerOption(options_, kFormat).value_or(1);
    return !LeavesReferencesOut() || format == 0 || format == 2;
}

GmlHeights GmlSettings::Heights() const {
    if (IntegerOption(options_, u"zValueMode") != 0) return {};
    return {true, static_cast<double>(IntegerOption(options_, u"ZDefaultValue").value_or(0))};
}

// Axis order

static int32_t CodeOf(ISpatialReference* reference) {
    int32_t code = 0;
    return reference && Succeeded(reference->GetFactoryCode(&code)) && code > 0 ? code : 0;
}

// Whether the registry names latitude or northing first.
static bool NamesNorthingFirst(int32_t code) {
    using namespace projection;
    constexpr size_t kGeographicAxes = 4, kProjectedAxes = 6;
    const Row geographic = Table::Of(TableFile::GeographicSystems).Find(code);
    const std::string_view axes = geographic ? geographic.Text(kGeographicAxes)
                                             : Table::Of(TableFile::ProjectedSystems).Find(code).Text(kProjectedAxes);
    return axes.starts_with('N') || axes.starts_with('S');
}

bool GmlSettings::DefaultsToNorthing() const {
    if (!options_ || !flags_) Fail(GmlFailure::NoOptions);
    return Choice(u"defaultAxisOrder", 1, GmlFailure::NoAxisOrder) == 1;
}

// With the flag, long names stand for the order of the registry and short ones for x first. Elements without a name go by
// the form that the options ask for, so that reader and writer take the same order.
bool GmlSettings::IsNorthingFirst(SrsNameForm form, bool isDefault) const {
    if (!HasFlag(u"determineAOFromSRSFormat")) return isDefault;
    return form == SrsNameForm::Long || (form != SrsNameForm::Short && isDefault);
}

bool GmlSettings::WritesNorthingFirst(ISpatialReference* reference, bool withSrsName) const {
    if (!NamesNorthingFirst(CodeOf(reference))) return false;
    const bool isDefault = DefaultsToNorthing();
    const auto form = SrsNameForm(Choice(kSrsForm, 2, GmlFailure::NoSrsFormat));
    return IsNorthingFirst(withSrsName && form == SrsNameForm::None ? SrsNameForm::Long : form, isDefault);
}

// Names of spatial references

// Only what the registry knows has a name there.
std::string GmlSettings::SrsName(ISpatialReference* reference) const {
    if (!reference) Fail(GmlFailure::WrongReference);
    if (!options_) throw FailedCall{PostError(source_, IGMLGeometry::Id, {E_POINTER, GmlFailure::NoOptions})};
    const bool isShort = SrsNameForm(Choice(kSrsForm, 2, GmlFailure::NoSrsFormat)) == SrsNameForm::Short;
    const int32_t code = CodeOf(reference);
    if (code == 0) Fail(GmlFailure::WrongReference);
    return (isShort ? "EPSG:" : "urn:ogc:def:crs:EPSG:6.9:") + std::to_string(code);
}

// "EPSG:4326", "urn:ogc:def:crs:EPSG::4326", "http://www.opengis.net/def/crs/EPSG/0/4326" and "...#4326"
static int32_t CodeIn(std::string_view name) {
    const std::string_view digits = name.substr(name.find_last_of(":#/") + 1);
    int32_t code = 0;
    const char* const end = digits.data() + digits.size();
    return std::from_chars(digits.data(), end, code).ptr == end ? code : 0;
}
static ComPtr<ISpatialReference> ReferenceOfCode(int32_t code) {
    ComPtr<ISpatialReference> reference;
    Check(SpatialReferenceEnvironment::OfThread().CreateSpatialReference(code, reference.Receive()));
    const auto resolution = Query<ISpatialReferenceResolution>(reference);
    Check(resolution->ConstructXYDomainFromHorizon());
    Check(resolution->SetDefaultXYResolution());
    Check(Query<ISpatialReferenceTolerance>(reference)->SetDefaultXYTolerance());
    return reference;
}

bool GmlReference::operator==(const GmlReference& other) const {
    VARIANT_BOOL isSame = VARIANT_FALSE;
    const auto system = Query<ICompareCoordinateSystems>(reference);
    if (system) Check(system->IsSameCoordinateSystem(other.reference.Get(), &isSame));
    return isSame && isNorthingFirst == other.isNorthingFirst;
}

GmlAttributes::GmlAttributes(IXMLReader& reader) { Check(reader.GetAttributes(attributes_.Receive())); }

bool GmlAttributes::AreNone() const {
    int32_t count = 0;
    if (attributes_) Check(attributes_->GetCount(&count));
    return count == 0;
}

std::string GmlAttributes::Get(const char16_t* name) const {
    for (const char16_t* const xmlNamespace : {kGmlNamespace, kGml32Namespace}) {
        int32_t index = -1;
        if (!attributes_ || attributes_->Find(name, xmlNamespace, &index) != S_OK) continue;
        TextHolder value;
        Check(attributes_->GetValue(index, value.Receive()));
        return ToUtf8(value.View());
    }
    return {};
}

GmlReference GmlSettings::ReadReference(IXMLReader& reader, SrsNameForm& form) const {
    GmlReference found;
    const std::string name = GmlAttributes(reader).Get(u"srsName");
    if (name.empty()) {
        VariantHolder given;
        const bool isGiven = options_ && Succeeded(options_->GetProperty(u"spatialRef", &given));
        if (isGiven && given.vt == VT_UNKNOWN) found.reference = Query<ISpatialReference>(given.punkVal);
        if (!found.reference) Fail(GmlFailure::NoReference);
    } else {
        const size_t colon = name.find(':');
        if (colon == name.npos) Fail(GmlFailure::WrongReference);
        const bool isLong = name.find(':', colon + 1) != name.npos || name.find("/def/crs/") != name.npos;
        form = isLong ? SrsNameForm::Long : SrsNameForm::Short;
        found.reference = ReferenceOfCode(CodeIn(name));
    }
    // A system that has taken the place of an old one may count its axes the other way.
    if (NamesNorthingFirst(name.empty() ? CodeOf(found.reference.Get()) : CodeIn(name))) {
        const int32_t asked = IntegerOption(options_, kSrsForm).value_or(0);
        found.isNorthingFirst = IsNorthingFirst(name.empty() ? SrsNameForm(asked) : form, DefaultsToNorthing());
    }
    return found;
}

}  // namespace ZEPH

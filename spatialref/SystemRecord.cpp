/*
 * Saves and loads a coordinate system with its labels, precision and left longitude, as a binary
 * stream or as XML. Both carry the systems as text, made by SystemText and read back by
 * ReadSystems, while SystemForm tells which version has which field and which kinds are accepted.
 * The fields of a stream have no names, so SaveSystem and LoadSystem must keep the same order and
 * the same version conditions. XML values are found by name, so there a code can stand in for a
 * text that is missing.
 */
#include "spatialref/SystemRecord.h"

#include <algorithm>

#include "platform/foundation/Persistence.h"
#include "platform/foundation/Text.h"
#include "spatialref/GeodeticFrame.h"
#include "spatialref/PrecisionXml.h"
#include "spatialref/SharedSystems.h"
#include "spatialref/Units.h"
#include "spatialref/VerticalCoordinateSystem.h"

namespace ZEPH {

using projection::SystemPair;
using projection::TextForm;

// An empty text is right for an empty pair alone. With a system present it means that no text
// could be made, and the save fails rather than lose the system.
std::string SystemText(const SystemPair& systems, TextForm form) {
    std::string text = ToText(systems, form);
    if (text.empty() && (systems.horizontal || systems.vertical)) throw FailedCall{E_FAIL};
    return text;
}

// An empty text gives an empty pair, which is a valid result, while nullopt means that the text
// has no horizontal system of the form's kinds. A vertical system alone is therefore refused.
std::optional<SystemPair> ReadSystems(std::string_view text, const SystemForm& form) {
    if (text.empty()) return SystemPair{};
    SystemPair systems = SystemsFromText(text);
    if (!systems.horizontal || !(systems.horizontal->kinds & form.kind)) return std::nullopt;
    return systems;
}

// Streams

static constexpr auto kTexts = {&Labels::alias, &Labels::abbreviation, &Labels::remarks, &Labels::usage};
static constexpr auto kAxes = {Ordinate::XY, Ordinate::Z, Ordinate::M};

void SaveSystem(IStream& stream, const SystemRecord& record, const SystemForm& form) {
    const int32_t document = DocumentVersion(stream);
    // The version of the document picks that of the record. The clamp keeps the index inside the
    // table: document 7 takes savedAs[3], document -1 takes savedAs[0].
    const int16_t version = form.savedAs[static_cast<size_t>(std::clamp(document, 0, 3))];
    SystemPair systems = record.systems;
    // This has to come before the text is made, as the heights travel inside it. Only the local
    // copy of the pair changes.
    if (version < form.heights) systems.vertical = nullptr;
    const std::string text = SystemText(systems, document >= 3 ? TextForm::WithAuthority : TextForm::Plain);

    Write(stream, version);
    Write(stream, static_cast<uint32_t>(text.size()));
    WriteBytes(stream, text.data(), text.size());
    for (const auto label : kTexts) WriteText(stream, (record.labels.*label).value_or(u""));
    Write(stream, uint8_t{0});   // where older versions kept the unit of heights
    if (version >= form.longitudes) {
        // The right longitude lies a full circle beyond the left one: where half a circle is 180,
        // a left one of -180 gives 180. A system that is not geographic has no angular unit here,
        // so kNoValue is passed on instead.
        const auto system = projection::As<projection::GeogCS>(systems.horizontal);
        Write(stream, record.leftLongitude);
        Write(stream, record.leftLongitude + 2 * HalfCircle(system ? system->unit->factor : kNoValue));
    }
    if (version >= form.grid) {
        WriteGrid(stream, record.precision.grid,
                  version >= form.gridPrecision ? GridForm::WithPrecision : GridForm::Old);
    }
    if (version >= form.tolerances) Write(stream, record.precision.tolerances);
}

SystemRecord LoadSystem(IStream& stream, const SystemForm& form) {
    const auto version = Read<int16_t>(stream);
    // The layout of a newer record is unknown, so nothing after the version can be read.
    if (version > form.newest) throw FailedCall{PostError(form.info, IPersistStream::Id, kStreamTooNew)};
    const auto size = Read<uint32_t>(stream);
    // Checked before the string is allocated, since a damaged size could ask for up to 4 GB.
    if (size > projection::kMaxText) throw FailedCall{E_FAIL};
    std::string text(size, '\0');
    ReadBytes(stream, text.data(), size);

    SystemRecord record;
    const auto systems = ReadSystems(text, form);
    if (!systems) throw FailedCall{PostError(form.info, IPersistStream::Id, GeneralFailure(459))};
    record.systems = *systems;
    if (version >= 2) {
        for (const auto label : kTexts) record.labels.*label = ReadText(stream);
        // SaveSystem writes 0 here, because its heights are in the text. Any other value means
        // that a linear unit follows, which must be read to reach the next field and which
        // replaces the vertical system from the text.
        if (Read<uint8_t>(stream)) {
            const auto unit = Create<LinearUnit>();
            Check(unit->Load(&stream));
            record.systems.vertical = VerticalCoordinateSystem::InUnit(unit->Held());
        }
    }
    if (version >= form.longitudes) {
        record.leftLongitude = Read<double>(stream);
        Read<double>(stream);    // the right one follows from it
    }
    Precision& precision = record.precision;
    if (version >= form.grid) {
        precision.grid = ReadGrid(stream, version >= form.gridPrecision ? GridForm::WithPrecision : GridForm::Old);
    }
    if (version >= form.tolerances) {
        precision.tolerances = Read<decltype(precision.tolerances)>(stream);
    } else {
        for (const Ordinate axis : kAxes) precision.Tolerance(axis) = precision.MinimumTolerance(axis);
    }
    return record;
}

// XML

namespace {

// Without a positive code neither name is written. With withLatest, a code of 4258 goes out under
// both names.
void WriteCodes(IXMLSerializeData& data, int code, const char16_t* name, const char16_t* latestName, bool withLatest) {
    if (code <= 0) return;
    Check(data.AddInteger(name, code));
    if (withLatest) Check(data.AddInteger(latestName, code));
}

std::optional<int32_t> FindCode(IXMLSerializeData& data, const char16_t* name, const char16_t* latestName) {
    const auto latest = FindInteger(data, latestName);
    return latest ? latest : FindInteger(data, name);
}

}  // namespace

void WriteSystem(IXMLSerializeData& data, const SystemRecord& record, const SystemForm& form) {
    const XmlVersion version = DocumentVersion(data);
    SystemPair systems = record.systems;
    if (version == kXmlVersion90) systems.vertical = nullptr;
    const std::string text = SystemText(systems, version >= kXmlVersion93 ? TextForm::WithAuthority : TextForm::Plain);

    Check(data.PutTypeName(form.info.name));
    Check(data.PutTypeNamespace(NamespaceOfVersion(version)));
    Check(data.AddString(u"WKT", ToUtf16(text).c_str()));
    WritePrecision(data, record.precision, version);
    // Each version adds to the one before, so the early returns cut off what older ones lack: left
    // longitude comes after 90, WKID after 92, the latest and vertical codes after 93.
    if (version == kXmlVersion90) return;

    if (form.longitudes != SystemForm::kNever) Check(data.AddDouble(u"LeftLongitude", record.leftLongitude));
    if (version == kXmlVersion92) return;

    const bool withLatest = version > kXmlVersion93;
    WriteCodes(data, projection::ValueOf(systems.horizontal).code, u"WKID", u"LatestWKID", withLatest);
    if (withLatest) {
        WriteCodes(data, projection::ValueOf(systems.vertical).code, u"VCSWKID", u"LatestVCSWKID", withLatest);
    }
}

SystemRecord ReadSystem(IXMLSerializeData& data, const SystemForm& form) {
    SystemRecord record;
    const auto text = FindString(data, u"WKT");
    const auto code = FindCode(data, u"WKID", u"LatestWKID");
    const auto heightCode = FindCode(data, u"VCSWKID", u"LatestVCSWKID");
    // Starting with an empty pair lets an element with neither text nor code load as an empty
    // record. Only a system of the wrong kind ends up as nullopt.
    std::optional<SystemPair> systems = SystemPair{};
    if (text) {
        systems = ReadSystems(ToUtf8(*text), form);
    } else if (code) {
        // The vertical code counts only together with a horizontal one; a text brings its own
        // heights.
        systems = SystemPair{projection::ByCode<projection::CoordSys>(*code),
                             projection::ByCode<projection::VertCS>(heightCode.value_or(0))};
        if (!systems->horizontal || !(systems->horizontal->kinds & form.kind)) systems = std::nullopt;
    }
    if (!systems) {
        const HRESULT result = text ? SPATIALREF_E_NOT_PROJECTED : form.notThisKind.result;
        throw FailedCall{PostError(form.info, IXMLSerialize::Id, {result, form.notThisKind.text})};
    }
    record.systems = *systems;

    record.precision = ReadPrecision(data, DocumentVersion(data) >= kXmlVersion92);
    record.leftLongitude = FindDouble(data, u"LeftLongitude").value_or(kNoValue);
    return record;
}

}  // namespace ZEPH

/*
 * Carries a record to and from streams and XML, with the text of the definition at the centre of
 * both forms. Writers get that text from SystemText, and readers check it through ReadSystems.
 * SystemForm tells from which version each part is present, so one body of code serves both
 * classes. Parts in a stream carry no names, so loading must read them in exactly the order in
 * which saving writes them. Readers fill a new record, and a failure leaves the caller's own data
 * alone.
 */
#include "spatialref/systems/SystemRecord.h"

#include <algorithm>

#include "platform/foundation/Persistence.h"
#include "platform/base/Text.h"
#include "spatialref/precision/PrecisionXml.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/systems/SharedSystems.h"
#include "spatialref/components/Units.h"
#include "spatialref/components/VerticalCoordinateSystem.h"

namespace ZEPH {

using projection::SystemPair;
using projection::TextForm;

std::string SystemText(const SystemPair& systems, TextForm form) {
    std::string text = ToText(systems, form);
    // With a horizontal system an empty text is the failure; without one, any heights are. A pair
    // with neither passes, so an empty system can be saved.
    if (systems.horizontal ? text.empty() : systems.vertical != nullptr) throw FailedCall{E_FAIL};
    return text;
}

std::optional<SystemPair> ReadSystems(std::string_view text, const SystemForm& form) {
    if (text.empty()) return SystemPair{};
    SystemPair systems = SystemsFromText(text);
    // Heights alone are refused as well, since the kind is judged by the horizontal system.
    if (!systems.horizontal || !(systems.horizontal->kinds & form.kind)) return std::nullopt;
    return systems;
}

// Streams

static constexpr auto kTexts = {&Labels::alias, &Labels::abbreviation, &Labels::remarks, &Labels::usage};

void SaveSystem(IStream& stream, const SystemRecord& record, const SystemForm& form) {
    const int32_t document = DocumentVersion(stream);
    // Documents beyond the table use its last entry: document 100 is saved like document 3.
    const int16_t version = form.savedAs[static_cast<size_t>(std::clamp(document, 0, 3))];
    SystemPair systems = record.systems;
    // Heights are part of the text, so they must go before it is made.
    if (version < form.heights) systems.vertical = nullptr;
    const std::string text = SystemText(systems, document >= 3 ? TextForm::WithAuthority : TextForm::Plain);

    Write(stream, version);
    WriteDefinitionText(stream, text);
    for (const auto label : kTexts) WriteText(stream, (record.labels.*label).value_or(u""));
    Write(stream, uint8_t{0});  // where older versions kept the unit of heights
    if (version >= form.longitudes) Write(stream, record.longitudes);
    if (version >= form.grid) {
        WriteGrid(stream, record.precision.grid,
                  version >= form.gridPrecision ? GridForm::WithPrecision : GridForm::Old);
    }
    if (version >= form.tolerances) Write(stream, record.precision.tolerances);
}

SystemRecord LoadSystem(IStream& stream, const SystemForm& form) {
    const auto version = Read<int16_t>(stream);
    // Nothing after the version can be relied on when the layout is unknown, so this check comes
    // before any other reading.
    if (version > form.newest) throw FailedCall{PostError(form.info, IPersistStream::Id, kStreamTooNew)};
    const auto systems = ReadSystems(ReadDefinitionText(stream), form);
    if (!systems) throw FailedCall{PostError(form.info, IPersistStream::Id, form.unreadable)};

    SystemRecord record;
    record.systems = *systems;
    // Records of versions 0 and 1 end after the text.
    if (version >= 2) {
        for (const auto label : kTexts) record.labels.*label = ReadText(stream).c_str();  // up to a zero in it
        // A byte other than zero announces a whole unit object right behind it. Heights in that
        // unit then replace those that the text may have given.
        if (Read<uint8_t>(stream)) {
            const auto unit = Create<LinearUnit>();
            Check(unit->Load(&stream));
            record.systems.vertical = VerticalCoordinateSystem::InUnit(unit->Held());
        }
    }
    if (version >= form.longitudes) record.longitudes = Read<LongitudeRange>(stream);
    Precision& precision = record.precision;
    if (version >= form.grid) {
        precision.grid = ReadGrid(stream, version >= form.gridPrecision ? GridForm::WithPrecision : GridForm::Old);
    }
    if (version >= form.tolerances) {
        precision.tolerances = Read<decltype(precision.tolerances)>(stream);
    } else {
        // The minimum depends on the grid, which must therefore be read first. With an XY scale of
        // 100, for example, the tolerance becomes 0.02.
        for (const Ordinate axis : kOrdinates) precision.Tolerance(axis) = precision.MinimumTolerance(axis);
    }
    return record;
}

// XML

namespace {

void WriteCodes(IXMLSerializeData& data, int code, const char16_t* name, const char16_t* latestName, bool withLatest) {
    if (code <= 0) return;
    // The plain name carries the previous code for readers that know no other, and the second name
    // the current one.
    Check(data.AddInteger(name, PreviousFactoryCode(code)));
    if (withLatest) Check(data.AddInteger(latestName, code));
}

std::optional<int32_t> FindCode(IXMLSerializeData& data, const char16_t* name, const char16_t* latestName) {
    const auto latest = FindInteger(data, latestName);
    // The latest code wins when a document has both.
    return latest ? latest : FindInteger(data, name);
}

// The text counts, else the codes. Without either the system is empty.
SystemPair FindSystems(IXMLSerializeData& data, const SystemForm& form) {
    const auto refusal = [&](HRESULT result) {
        return FailedCall{PostError(form.info, IXMLSerialize::Id, {result, form.notThisKind.text})};
    };
    if (const auto text = FindString(data, u"WKT"); text && !text->empty()) {
        const auto systems = ReadSystems(ToUtf8(*text), form);
        // A text that is present but unfit ends the reading; the codes are not tried in its place.
        if (!systems) throw refusal(SPATIALREF_E_NOT_PROJECTED);  // this result for both classes
        return *systems;
    }
    const auto code = FindCode(data, u"WKID", u"LatestWKID");
    if (!code) return {};
    const auto horizontal = projection::ByCode<projection::CoordSys>(*code);
    if (!horizontal || !(horizontal->kinds & form.kind)) throw refusal(form.notThisKind.result);
    const auto heightCode = FindCode(data, u"VCSWKID", u"LatestVCSWKID");
    // Unlike the horizontal code, a height code that finds nothing is not refused: the system just
    // has no heights.
    return {horizontal, heightCode ? projection::ByCode<projection::VertCS>(*heightCode) : nullptr};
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
    // Each return ends what that version can hold: 9.0 stops after the precision, 9.2 after the
    // left longitude, and 9.3 goes on to the plain horizontal code.
    if (version == kXmlVersion90) return;

    if (HasValue(record.longitudes.left)) Check(data.AddDouble(u"LeftLongitude", record.longitudes.left));
    if (version == kXmlVersion92) return;

    const bool withLatest = version > kXmlVersion93;
    WriteCodes(data, projection::ValueOf(systems.horizontal).code, u"WKID", u"LatestWKID", withLatest);
    if (withLatest) {
        WriteCodes(data, projection::ValueOf(systems.vertical).code, u"VCSWKID", u"LatestVCSWKID", withLatest);
    }
}

SystemRecord ReadSystem(IXMLSerializeData& data, const SystemForm& form) {
    // Labels and the right end of the longitudes are not in the XML, so they keep their initial
    // values.
    SystemRecord record;
    record.systems = FindSystems(data, form);
    record.precision = ReadPrecision(data, DocumentVersion(data) >= kXmlVersion92);
    if (form.longitudes != SystemForm::kNever) {
        record.longitudes.left = FindDouble(data, u"LeftLongitude").value_or(kNoValue);
    }
    return record;
}

}  // namespace ZEPH

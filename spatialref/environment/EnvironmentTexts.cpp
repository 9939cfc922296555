// Coordinate systems from WKT and from projection files, and back into such files.

#include <filesystem>
#include <system_error>

#include "platform/base/Text.h"
#include "platform/os/Files.h"
#include "spatialref/systems/NewReference.h"
#include "spatialref/systems/SharedSystems.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/systems/UnknownCoordinateSystem.h"
#include "spatialref/components/VerticalCoordinateSystem.h"

namespace ZEPH {

static constexpr Failure kNotAPrjText{SPATIALREF_E_NOT_A_PRJ_FILE, 286};
static constexpr Failure kBrokenText = InvalidArgument(401), kBrokenPrjText = GeneralFailure(484);

// Nothing for a text that holds half a character. A byte order mark is no part of it.
static std::optional<std::string> Narrowed(std::u16string_view text) {
    if (text.starts_with(u'\uFEFF')) text.remove_prefix(1);
    std::string narrow = ToUtf8(text);
    // Outside ASCII, UTF-8 needs more bytes than UTF-16 needs units (é takes 2 bytes for 1 unit),
    // so equal sizes prove plain ASCII and spare the way back. Other texts are converted back and
    // compared, because a lone surrogate has no UTF-8 form and does not return as it was.
    const bool isAscii = narrow.size() == text.size();
    return isAscii || ToUtf16(narrow) == text ? std::optional(std::move(narrow)) : std::nullopt;
}

// WKT 2 is told from the older form by its keywords: PROJCRS[...] instead of PROJCS[...].
static bool IsNewerWkt(std::string_view text) {
    const std::string_view keyword = text.substr(0, text.find_first_of("[("));
    // Without a bracket the keyword is the whole text, the sizes are equal and the answer is no.
    // PROJCRS[ gives the keyword PROJCRS, which ends in CRS; PROJCS[ gives PROJCS, which does not.
    return keyword.size() < text.size() && (keyword.ends_with("CRS") || keyword.ends_with("crs"));
}

// PROJECTION["..."], or nothing.
static std::string_view ProjectionIn(std::string_view text) {
    const size_t start = text.find("PROJECTION"), end = text.find_first_of("])", start);
    return start == text.npos || end == text.npos ? std::string_view() : text.substr(start, end + 1 - start);
}

// Copies the text up to each PARAMETER, then skips past its closing bracket and the commas and
// blanks behind it: A,PARAMETER["x",1],UNIT[...] becomes A,UNIT[...].
static std::string WithoutParameters(std::string_view text) {
    std::string kept;
    for (size_t start; (start = text.find("PARAMETER")) != text.npos;) {
        kept += text.substr(0, start);
        // Both limits keep the cut inside the text. With no closing bracket, end is the last
        // character, so what follows PARAMETER is dropped and the loop ends on an empty text.
        const size_t end = std::min(text.find_first_of("])", start), text.size() - 1);
        text.remove_prefix(std::min(text.find_first_not_of(" ,\r\n\t", end + 1), text.size()));
    }
    kept += text;
    return kept;
}

// What keeps a text from being a coordinate system; empty when nobody knows.
static std::u16string Fault(std::string_view text) {
    // Has to come first: PROJCRS starts with neither word of the next line, which would send it
    // off without a reason.
    if (IsNewerWkt(text)) return u"This is WKT 2, which is not read: write the coordinate system as WKT 1.";
    if (!text.starts_with("PROJCS") && !text.starts_with("GEOGCS")) return {};
    for (const std::string_view part : {"GEOGCS", "DATUM", "SPHEROID", "PRIMEM", "UNIT"}) {
        if (text.find(part) == text.npos) return ToUtf16(part) + u" is missing.";
    }
    const std::string_view projection = ProjectionIn(text);
    if (projection.empty()) return {};
    if (!projection::FromText<projection::Projection>(projection)) return ToUtf16(projection) + u" is not known.";
    // The projection itself is known by now. If the text can be read once its parameters are gone,
    // they were what stood in the way; if not, the cause stays unknown and the general message is
    // used.
    const bool suitsWithout = projection::FromText<projection::ProjCS>(WithoutParameters(text)) != nullptr;
    return suitsWithout ? ToUtf16(projection) + u" does not take these parameters." : std::u16string();
}

// Keeps failure.result in both cases, so a caller sees the same HRESULT whether the message is the
// general one or the words from Fault.
static HRESULT RefuseText(std::string_view text, const Failure& failure) {
    constexpr auto& kClass = SpatialReferenceEnvironment::kClass;
    const std::u16string fault = Fault(text);
    if (fault.empty()) return PostError(kClass, ISpatialReferenceFactory3::Id, failure);
    return PostError(kClass, ISpatialReferenceFactory3::Id, failure.result, fault.c_str());
}

static HRESULT RefuseFile(const char16_t* path, const std::error_code& error) {
    const std::u16string words = path + ToUtf16(": " + error.message());
    return PostError(SpatialReferenceEnvironment::kClass, ISpatialReferenceFactory::Id, ResultOf(error), words.c_str());
}

// Runs one of the CreateSpatialReferenceInfo methods through a member pointer and asks its result
// for ISpatialReference. A null source is left for that method to refuse. On failure *reference
// stays null.
HRESULT SpatialReferenceEnvironment::GiveReference(InfoMaker make, const char16_t* source,
                                                   ISpatialReference** reference) {
    if (!reference) return E_POINTER;
    *reference = nullptr;
    ComPtr<ISpatialReferenceInfo> made;
    const HRESULT result = (this->*make)(source, made.Receive());
    if (Succeeded(result)) *reference = Query<ISpatialReference>(made).Detach();
    return Failed(result) ? result : S_OK;
}

HRESULT SpatialReferenceEnvironment::CreateSpatialReferenceFromText(const char16_t* text,
                                                                    ISpatialReference** reference) {
    return GiveReference(&SpatialReferenceEnvironment::CreateSpatialReferenceInfoFromText, text, reference);
}

HRESULT SpatialReferenceEnvironment::CreateSpatialReferenceFromPrjText(const char16_t* text,
                                                                       ISpatialReference** reference) {
    return GiveReference(&SpatialReferenceEnvironment::CreateSpatialReferenceInfoFromPrjText, text, reference);
}

HRESULT SpatialReferenceEnvironment::CreateSpatialReferenceFromPrjFile(const char16_t* path,
                                                                       ISpatialReference** reference) {
    return GiveReference(&SpatialReferenceEnvironment::CreateSpatialReferenceInfoFromPrjFile, path, reference);
}

HRESULT SpatialReferenceEnvironment::CreateSpatialReferenceInfoFromText(const char16_t* text,
                                                                        ISpatialReferenceInfo** reference) {
    if (!text || !reference) return E_POINTER;
    *reference = nullptr;
    return AtBoundary([&] {
        const auto narrow = Narrowed(text);
        if (!narrow) return Report<ISpatialReferenceFactory>(kBrokenText);
        ComPtr<ISpatialReferenceInfo> created = NewReference(SystemsFromText(*narrow));
        if (!created && std::u16string_view(text) == UnknownCoordinateSystem::kText) {
            created = static_cast<ISpatialReference2*>(Create<UnknownCoordinateSystem>().Get());
        }
        if (!created) return RefuseText(*narrow, kNoSystem);
        *reference = created.Detach();
        return S_OK;
    });
}

HRESULT SpatialReferenceEnvironment::CreateSpatialReferenceInfoFromPrjText(const char16_t* text,
                                                                           ISpatialReferenceInfo** reference) {
    if (!text || !reference) return E_POINTER;
    *reference = nullptr;
    return AtBoundary([&] {
        const auto narrow = Narrowed(text);
        if (!narrow) return Report<ISpatialReferenceFactoryImpl>(kBrokenPrjText);
        const auto systems = SystemsFromPrjText(*narrow);
        // There are two refusals with different codes: text that cannot be read as a projection
        // file gets kNotAPrjText, and text that can be read but yields no reference object gets
        // kBrokenText below.
        if (!systems) return RefuseText(*narrow, kNotAPrjText);
        *reference = NewReference(*systems).Detach();
        return *reference ? S_OK : Report<ISpatialReferenceFactory>(kBrokenText);
    });
}

HRESULT SpatialReferenceEnvironment::CreateVerticalCoordinateSystemFromText(const char16_t* text,
                                                                            IVerticalCoordinateSystem** system) {
    if (!text || !system) return E_POINTER;
    *system = nullptr;
    return AtBoundary([&] {
        auto created = Create<VerticalCoordinateSystem>();
        uint32_t bytes;
        const HRESULT result = created->ImportText(text, &bytes);
        if (Succeeded(result)) *system = created.Detach();
        return result;
    });
}

// Files

static std::filesystem::path WithExtension(const char16_t* path) {
    std::filesystem::path file(path);
    // roads becomes roads.prj, while roads.txt stays as it is. A dot inside the name counts as an
    // extension, so roads.v2 gets nothing added.
    if (!file.has_extension()) file += ".prj";
    return file;
}

// Older files are in the code page that their makers had, mostly this one.
static std::u16string FromWindows1252(std::string_view text) {
    constexpr char16_t kHighControls[] =
        u"\u20AC\u0081\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039\u0152\u008D\u017D\u008F"
        u"\u0090\u2018\u2019\u201C\u201D\u2022\u2013\u2014\u02DC\u2122\u0161\u203A\u0153\u009D\u017E\u0178";
    std::u16string wide;
    for (const char c : text) {
        // The cast comes first because char may be signed, and 0x92 would then be negative and
        // miss the range test. Bytes from 0x80 to 0x9F go through the table, 0x92 to entry 18; the
        // others keep their number, so 0xE9 becomes U+00E9.
        const auto byte = static_cast<uint8_t>(c);
        wide += byte >= 0x80 && byte < 0xA0 ? kHighControls[byte - 0x80] : char16_t{byte};
    }
    return wide;
}

static std::u16string ReadPrjFile(const char16_t* path) {
    constexpr size_t kMostBytes = 1 << 16;
    const std::filesystem::path file = WithExtension(path);
    std::error_code error;
    // The name with .prj wins if such a file exists, otherwise the path is read as given. The
    // error argument makes exists answer false instead of throwing, so a real problem shows up
    // when the file is read.
    const std::string text =
        ReadFile(std::filesystem::exists(file, error) ? file : std::filesystem::path(path), kMostBytes);
    // UTF-8 is tested first because the Windows-1252 reading accepts any bytes at all. A lone 0xE9
    // between ASCII letters is not valid UTF-8 and falls through to it.
    return IsUtf8(text) ? ToUtf16(text) : FromWindows1252(text);
}

HRESULT SpatialReferenceEnvironment::CreateSpatialReferenceInfoFromPrjFile(const char16_t* path,
                                                                           ISpatialReferenceInfo** reference) {
    if (!path || !reference) return E_POINTER;
    *reference = nullptr;
    return AtBoundary([&] {
        try {
            const std::u16string text = ReadPrjFile(path);
            const HRESULT result = CreateSpatialReferenceInfoFromText(text.c_str(), reference);
            if (Succeeded(result)) return result;
            // Takes away the error object that the attempt as plain WKT has posted; otherwise it
            // would still be there after the second attempt succeeds. If both fail, the caller
            // gets the result of the second.
            SetErrorInfo(0, nullptr);
            return CreateSpatialReferenceInfoFromPrjText(text.c_str(), reference);
        } catch (const std::system_error& error) { return RefuseFile(path, error.code()); }
    });
}

HRESULT SpatialReferenceEnvironment::ExportToPrjFile(const char16_t* path, ISpatialReference* reference) {
    return ExportSpatialReferenceToPrjFile(path, reference);
}

HRESULT SpatialReferenceEnvironment::ExportSpatialReferenceToPrjFile(const char16_t* path, IUnknown* reference) {
    if (!path) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        TextHolder text;
        uint32_t bytes = 0;
        const auto exporter = Query<IZEPHSpatialReferenceGEN2>(reference);
        if (exporter) Check(exporter->ExportTextWithAuthority(text.Receive(), &bytes));
        const std::string content = exporter ? ToUtf8(text.View()) : ExportedText(reference);
        // Refused before ReplaceFile runs, so an existing file is not replaced by an empty one.
        if (content.empty()) return E_INVALIDARG;
        try {
            // Unlike the reading side, this does not fall back to the bare name: roads is written
            // as roads.prj, which ReadPrjFile then tries first.
            ReplaceFile(WithExtension(path), content);
            return S_OK;
        } catch (const std::system_error& error) { return RefuseFile(path, error.code()); }
    });
}

}  // namespace ZEPH

/*
 * Holds one step of a chain, whose definition is geographic, vertical or empty, and applies it in
 * place to positions and heights. Start tells which axis conventions the numbers must follow on
 * entry for a given direction, and Run expects them that way. Streams and XML both keep the
 * definition as text, which is parsed again on loading; text that cannot be parsed fails the load
 * and leaves the old definition.
 */
#include "spatialref/datum/HVDatumTransformation.h"

#include "platform/base/Text.h"
#include "platform/xml/XmlData.h"
#include "runtime/ClassTable.h"
#include "runtime/ErrorReporter.h"
#include "spatialref/datum/GeoTransformation.h"

namespace ZEPH {

const ClassRow kHVDatumTransformationClass{.make = RowOf<HVDatumTransformation>().make, .refusesOuter = true};

static constexpr Failure kNoTransformationText = InvalidArgument(407);

ComPtr<HVDatumTransformation> OwnStep(IHVDatumTransformation* step) {
    auto* const own = Own<HVDatumTransformation>(step);
    // Throwing here spares the callers a null test: what they get back is an own object.
    if (!own) throw FailedCall{E_INVALIDARG};
    return own;
}

HVDatumTransformation::HVDatumTransformation() = default;
HVDatumTransformation::HVDatumTransformation(Definition definition) : definition_(std::move(definition)) {}
HVDatumTransformation::~HVDatumTransformation() = default;

// A vertical step always does, a geographic one only if its method says so, and an empty one
// never.
bool HVDatumTransformation::ChangesHeights() const {
    return Vertical() || (Geographic() && Geographic()->method->changesHeights);
}

// Geographic transformations take and give metres above the ellipsoid.
AxisConventions HVDatumTransformation::Start(TransformDirection direction) const {
    const bool forward = IsForward(direction);
    // Positions stay in the same horizontal system both ways; only the height system depends on
    // the direction, so a reverse run starts from to.
    if (const auto* step = Vertical()) { return {step->horizontal.get(), forward ? step->from.get() : step->to.get()}; }
    const auto* step = Geographic();
    if (!step) return {};
    AxisConventions start(forward ? step->from.get() : step->to.get(), nullptr);
    // Metres are asked for only when heights take part. Otherwise Run leaves them out and their
    // unit does not matter.
    if (ChangesHeights()) start.metersPerUnit = 1;
    return start;
}

void HVDatumTransformation::Run(TransformDirection direction, std::span<WKSPoint> positions,
                                std::span<double> heights) const {
    if (!definition_) return;
    // One height with a value is enough to go on with the whole block.
    if (Vertical() && std::ranges::none_of(heights, HasValue)) return;  // and no file is missed
    if (LoadGrid(*definition_) == projection::GridState::Unavailable) {
        // Run returns nothing, so the reported code travels in the exception.
        throw FailedCall{ReportMissingFile(kClass, *definition_)};
    }
    const auto way = IsForward(direction) ? projection::Direction::Forward : projection::Direction::Reverse;
    if (const auto* step = Vertical()) {
        Apply(*step, positions, heights, way);
    } else {
        // Neither empty nor vertical, so the definition must be geographic here. The empty span
        // keeps heights untouched by methods that do not change them.
        Apply(*Geographic(), positions, ChangesHeights() ? heights : std::span<double>{}, way);
    }
}

HRESULT HVDatumTransformation::LoadConstants() const {
    // Only looks for the grid; loading is left to Run. A step without a definition needs no file
    // and succeeds.
    return !definition_ || FindsGrid(*definition_) ? S_OK : ReportMissingFile(kClass, *definition_);
}

void HVDatumTransformation::UnloadConstants() const {
    if (definition_) UnloadGrid(*definition_);
}

std::string HVDatumTransformation::Text() const {
    return definition_ ? ToText(*definition_, projection::TextForm::WithAuthority) : std::string();
}

HRESULT HVDatumTransformation::GetText(BSTR* text) {
    if (!text) return E_POINTER;
    *text = nullptr;
    return AtBoundary([&] { return definition_ ? GiveText(text, [&] { return Text(); }) : S_OK; });
}

HRESULT HVDatumTransformation::GetName(BSTR* name) {
    if (!name) return E_POINTER;
    *name = nullptr;
    return AtBoundary([&] { return definition_ ? GiveText(name, [&] { return definition_->name; }) : E_OUTOFMEMORY; });
}

// Streams: version, kind, the text with its length and its terminating zero. Documents of older releases hold nothing.

namespace {

// These numbers are written to streams, so they must keep their values.
enum StepKind : uint8_t { kGeographicStep = 0, kVerticalStep = 1, kNoStep = 255 };
constexpr uint16_t kNewestRecord = 1;

// XML stores no kind, so both parsers are tried, geographic first.
HVDatumTransformation::Definition FromStepText(std::string_view text) {
    if (auto geographic = projection::FromText<projection::GeogTran>(text)) return geographic;
    return projection::FromText<projection::VertTran>(text);
}

}  // namespace

HRESULT HVDatumTransformation::Save(IStream* stream, int32_t) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        if (SaveVersion(*stream, {-1, -1, -1, -1, -1, -1, -1, kNewestRecord}) < 0) return S_OK;
        const std::string text = Text();
        if (definition_ && text.empty()) return E_FAIL;  // too long to be read again
        Write(*stream, kNewestRecord);
        Write(*stream, static_cast<uint8_t>(!definition_ ? kNoStep : Vertical() ? kVerticalStep : kGeographicStep));
        // The length counts the terminating zero: ten characters are stored as 11, and an empty
        // step as 1.
        Write(*stream, static_cast<uint32_t>(text.size() + 1));
        WriteBytes(*stream, text.c_str(), text.size() + 1);
        return S_OK;
    });
}

HRESULT HVDatumTransformation::Load(IStream* stream) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        if (Read<uint16_t>(*stream) > kNewestRecord) return Report<IPersistStream>(kStreamTooNew);
        const auto kind = Read<uint8_t>(*stream);
        const auto length = Read<uint32_t>(*stream);
        // Checked before the string is allocated, so a damaged length cannot ask for up to 4 GB.
        if (length > projection::kMaxText + 1) return E_FAIL;
        std::string text(length, '\0');
        ReadBytes(*stream, text.data(), length);
        // Cuts at the first zero, so 4 bytes holding ABC and a zero become 3 characters; text
        // without a zero is kept whole.
        text.resize(text.find('\0') == text.npos ? text.size() : text.find('\0'));
        Definition read;
        if (kind == kGeographicStep) read = projection::FromText<projection::GeogTran>(text);
        if (kind == kVerticalStep) read = projection::FromText<projection::VertTran>(text);
        // Only kNoStep may come without a definition. An unknown kind such as 2 is parsed by
        // neither line above and fails here.
        if (!read && kind != kNoStep) return Report<IPersistStream>(kNoTransformationText);
        definition_ = std::move(read);
        return S_OK;
    });
}

// XML

HRESULT HVDatumTransformation::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        Check(data->PutTypeName(kClass.name));
        Check(data->PutTypeNamespace(NamespaceOfVersion(DocumentVersion(*data))));
        // An empty step writes empty text, which Deserialize takes as no definition.
        return data->AddString(u"WKT", ToUtf16(Text()).c_str());
    });
}

HRESULT HVDatumTransformation::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        const auto text = FindString(*data, u"WKT");
        Definition read;
        // Missing and empty text both give an empty step; only text that is present but unreadable
        // is an error.
        if (text && !text->empty()) {
            read = FromStepText(ToUtf8(*text));
            if (!read) return E_FAIL;
        }
        definition_ = std::move(read);
        return S_OK;
    });
}

HRESULT HVDatumTransformation::GetMinimumNamespace(BSTR* xmlNamespace) {
    return GiveText(xmlNamespace, std::u16string_view(NamespaceOfVersion(ZEPH::kXmlVersionNewest)));
}

}  // namespace ZEPH

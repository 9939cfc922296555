#include "spatialref/systems/UnknownCoordinateSystem.h"

#include <utility>

#include "platform/foundation/Persistence.h"
#include "platform/base/Text.h"
#include "runtime/ClassTable.h"
#include "spatialref/components/Arguments.h"
#include "spatialref/precision/DefaultReferences.h"
#include "spatialref/precision/PrecisionXml.h"
#include "zeph/Envelopes.h"

namespace ZEPH {

const ClassRow kUnknownCoordinateSystemClass = RowOf<UnknownCoordinateSystem>();

UnknownCoordinateSystem::UnknownCoordinateSystem() = default;
UnknownCoordinateSystem::UnknownCoordinateSystem(const Precision& precision) { precision_ = precision; }
UnknownCoordinateSystem::~UnknownCoordinateSystem() = default;

// ISpatialReference

static HRESULT Copy(const std::u16string& text, BSTR* copy) {
    return GiveText(copy, [&] { return std::u16string_view(text); });
}

HRESULT UnknownCoordinateSystem::GetName(BSTR* name) { return Copy(texts_.name, name); }
HRESULT UnknownCoordinateSystem::GetAlias(BSTR* alias) { return Copy(texts_.alias, alias); }
HRESULT UnknownCoordinateSystem::GetAbbreviation(BSTR* abbreviation) { return Copy(texts_.abbreviation, abbreviation); }
HRESULT UnknownCoordinateSystem::GetRemarks(BSTR* remarks) { return Copy(texts_.remarks, remarks); }
HRESULT UnknownCoordinateSystem::GetFactoryCode(int32_t* code) { return Give(code, 0); }
HRESULT UnknownCoordinateSystem::GetDefinition(const void** definition) { return Give(definition, nullptr); }

// Here the very same numbers count. Without any grid there is nothing to compare.
HRESULT UnknownCoordinateSystem::IsPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) {
    if (!other) return AnswerOptional(equal, false);
    const Grid theirs = PrecisionOf(other).grid;
    const HRESULT result = AnswerOptional(equal, precision_.grid == theirs);
    return precision_.grid.HasAnyAxis() || theirs.HasAnyAxis() ? result : SPATIALREF_E_NO_XY_PRECISION;
}

HRESULT UnknownCoordinateSystem::GetZUnit(ILinearUnit** unit) { return Give(unit, nullptr); }
HRESULT UnknownCoordinateSystem::PutZUnit(ILinearUnit* unit) { return unit ? S_OK : E_POINTER; }  // has no use for it
HRESULT UnknownCoordinateSystem::GetZToXYUnitRatio(double* ratio) { return Give(ratio, 1); }

// IClone

HRESULT UnknownCoordinateSystem::Clone(IClone** copy) {
    return GiveObject(copy, [&] {
        auto twin = Create<UnknownCoordinateSystem>(precision_);
        twin->texts_ = texts_;
        return twin;
    });
}

static constexpr Failure kNotUnknown = InvalidArgument(429);

HRESULT UnknownCoordinateSystem::Assign(IClone* source) {
    if (!source) return E_POINTER;
    if (!Query<IPersistStream>(source)) return Report<IClone>(kNotPersistent);
    const auto* other = Own<UnknownCoordinateSystem>(source);
    if (!other) return Report<IClone>(kNotUnknown);
    return AtBoundary([&] {
        Texts texts = other->texts_;
        texts_ = std::move(texts);
        precision_ = other->precision_;
        return S_OK;
    });
}

HRESULT UnknownCoordinateSystem::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    return AnswerOptional(equal, Own<UnknownCoordinateSystem>(other));
}

HRESULT UnknownCoordinateSystem::IsIdentical(IClone* other, VARIANT_BOOL* identical) {
    return AnswerOptional(identical, Own<UnknownCoordinateSystem>(other) == this);
}

// ICompareCoordinateSystems, IExactEquality

HRESULT UnknownCoordinateSystem::IsSameCoordinateSystem(ISpatialReference* other, VARIANT_BOOL* same) {
    return AnswerOptional(same, Own<UnknownCoordinateSystem>(other));
}

HRESULT UnknownCoordinateSystem::IsSameCoordinateSystemEx(ISpatialReference* other, VARIANT_BOOL, VARIANT_BOOL* same) {
    return IsSameCoordinateSystem(other, same);
}

HRESULT UnknownCoordinateSystem::IsExactlyEqual(IUnknown* other, VARIANT_BOOL* equal) {
    const auto* theirs = Own<UnknownCoordinateSystem>(other);
    return AnswerOptional(equal, theirs && texts_ == theirs->texts_ && precision_ == theirs->precision_);
}

// IZEPHSpatialReference, IZEPHSpatialReferenceGEN

HRESULT UnknownCoordinateSystem::GetTextSize(uint32_t* bytes) { return Give(bytes, sizeof kText); }

HRESULT UnknownCoordinateSystem::ImportText(const char16_t* text, uint32_t* bytesRead) {
    if (!text || !bytesRead) return E_POINTER;
    *bytesRead = 0;
    if (!EqualNoCase(text, kText)) return E_FAIL;
    return AtBoundary([&] {
        texts_ = Texts{};
        precision_.tolerances.fill(kNoValue);
        SetDefaultXYResolution();  // its minimum tolerance comes along
        SetDefaultZTolerance();
        SetDefaultMTolerance();
        SetDefaultZResolution();
        SetDefaultMResolution();
        *bytesRead = sizeof kText;
        return S_OK;
    });
}

HRESULT UnknownCoordinateSystem::ExportText(char16_t* buffer, uint32_t* bytesWritten) {
    return ExportTo(buffer, bytesWritten, [] { return std::u16string_view(kText); });
}

HRESULT UnknownCoordinateSystem::ExportText(BSTR* text, uint32_t* bytesWritten) {
    return ExportTo(text, bytesWritten, [] { return std::u16string_view(kText); });
}

// IPersistStream: a version; the texts; from version 1 on the grids, from 2 on with their precision; from 3 on the
// tolerances.

HRESULT UnknownCoordinateSystem::GetClassID(GUID* classId) { return Give(classId, kClass.classId); }

HRESULT UnknownCoordinateSystem::Load(IStream* stream) {
    if (!stream) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        const auto version = Read<int16_t>(*stream);
        if (version > 3) return Report<IPersistStream>(kStreamTooNew);
        if (version < 0) return E_FAIL;
        Texts texts;
        for (const auto text : Texts::kAll) texts.*text = ReadText(*stream);
        Precision precision = precision_;
        if (version >= 1) precision.grid = ReadGrid(*stream, version >= 2 ? GridForm::WithPrecision : GridForm::Old);
        if (version >= 3) precision.tolerances = Read<decltype(precision.tolerances)>(*stream);

        texts_ = std::move(texts);
        precision_ = precision;
        for (const Ordinate axis : kOrdinates) {
            double& tolerance = precision_.Tolerance(axis);
            const double minimum = precision_.MinimumTolerance(axis);
            if (version < 3) {
                if (HasValue(minimum)) tolerance = minimum;
            } else if (!(tolerance > 0)) {
                SetDefaultTolerance(axis);
            }
        }
        return S_OK;
    });
}

HRESULT UnknownCoordinateSystem::Save(IStream* stream, int32_t) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        const int16_t version = SaveVersion(*stream, {1, 1, 3});
        Write(*stream, version);
        for (const auto text : Texts::kAll) WriteText(*stream, texts_.*text);
        WriteGrid(*stream, precision_.grid, version >= 2 ? GridForm::WithPrecision : GridForm::Old);
        if (version >= 3) Write(*stream, precision_.tolerances);
        return S_OK;
    });
}

HRESULT UnknownCoordinateSystem::GetSizeMax(uint64_t* size) {
    uint64_t bytes = 100;  // the version, four lengths, the grids and the tolerances
    for (const auto text : Texts::kAll) bytes += (texts_.*text).size() * sizeof(char16_t);
    return Give(size, bytes);
}

// IXMLSerialize, IXMLVersionSupport: the texts are not part of it.

HRESULT UnknownCoordinateSystem::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        const XmlVersion version = DocumentVersion(*data);
        Check(data->PutTypeName(kClass.name));
        Check(data->PutTypeNamespace(NamespaceOfVersion(version)));
        WritePrecision(*data, precision_, version);
        return S_OK;
    });
}

HRESULT UnknownCoordinateSystem::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        Precision read = ReadPrecision(*data, false);
        read.usesGrid = precision_.usesGrid;
        precision_ = read;
        FillTolerances();
        return S_OK;
    });
}

HRESULT UnknownCoordinateSystem::GetMinimumNamespace(BSTR* xmlNamespace) {
    return GiveText(xmlNamespace, [] { return std::u16string_view(NamespaceOfVersion(kXmlVersion90)); });
}

HRESULT UnknownCoordinateSystem::IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) {
    return Give(isSupported, ToVariantBool(documentVersion >= 0));
}

HRESULT UnknownCoordinateSystem::ConvertToSupportedObject(int32_t, IUnknown**) { return E_NOTIMPL; }

// IConstructUnknownCoordinateSystem

HRESULT UnknownCoordinateSystem::ConstructFromEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    return AtBoundary([&] {
        WKSEnvelope extent = kEmptyEnvelope;
        Check(envelope->QueryWKSCoords(&extent));
        texts_ = Texts{};
        precision_ = DefaultPrecision(extent);
        return S_OK;
    });
}

HRESULT UnknownCoordinateSystem::EstimateMemory(VARIANT_BOOL, int32_t, uint64_t* bytes) { return Give(bytes, 256); }

}  // namespace ZEPH
